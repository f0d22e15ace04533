#include "filter/general_sums.h"

#include <algorithm>

#include "frame/rows.h"

namespace vek {

namespace {

// --- Forms of rows ----------------------------------------------------------------------------------------------

// a[0], b[0], a[1], b[1], ... as lanes of twice the width.
template <class T, int N>
VEK_INLINE Lanes<UnsignedOf<Twice<T>>, N> interleave(const Lanes<T, N>& a, const Lanes<T, N>& b) {
  using W = UnsignedOf<Twice<T>>;
  if constexpr (!oneRegister<T, N>) {
    return {interleave(a.lo, b.lo), interleave(a.hi, b.hi)};
  } else {
    const auto x = (__m128i)a.v, y = (__m128i)b.v;
    const auto low = sizeof(T) == 1 ? _mm_unpacklo_epi8(x, y) : _mm_unpacklo_epi16(x, y);
    const auto high = sizeof(T) == 1 ? _mm_unpackhi_epi8(x, y) : _mm_unpackhi_epi16(x, y);
    if constexpr (oneRegister<W, N>) return {(Vector<W>)low};
    else return {{(Vector<W>)low}, {(Vector<W>)high}};
  }
}

struct ToFloats {
  VEK_INLINE auto operator()(auto x) const { return toFloat(x); }
};

struct ToBytes {
  VEK_INLINE auto operator()(auto above, auto x) const { return interleave(above, x); }
};

// As signed words; those of 16u are less by 32768.
struct ToWords {
  template <class T, int N>
  VEK_INLINE auto operator()(const Lanes<T, N>& above, const Lanes<T, N>& x) const {
    if constexpr (sizeof(T) == 1) return interleave(widen(above), widen(x));
    else if constexpr (std::is_unsigned_v<T>) return interleave(above ^ 0x8000, x ^ 0x8000);
    else return interleave(above, x);
  }
};

}  // namespace

template <class T>
void RowForms<T>::toFloats(const T*, const T* row, void* to, size_t n) {
  mapRow<C1, 16>(ToFloats(), static_cast<float*>(to), n, RowSource<T>{row});
}
template <class T>
void RowForms<T>::toWords(const T* above, const T* row, void* to, size_t n) {
  mapRow<C1, 16>(ToWords(), static_cast<uint32_t*>(to), n, RowSource<T>{above}, RowSource<T>{row});
}
template <>
void RowForms<uint8_t>::toBytes(const uint8_t* above, const uint8_t* row, void* to, size_t n) {
  mapRow<C1, 16>(ToBytes(), static_cast<uint16_t*>(to), n, RowSource<uint8_t>{above}, RowSource<uint8_t>{row});
}
template struct RowForms<uint8_t>;
template struct RowForms<uint16_t>;
template struct RowForms<int16_t>;

// --- Sums of floats ---------------------------------------------------------------------------------------------

AdditionOrder::AdditionOrder(const GeneralKernel& kernel, bool byTrees, int32_t i, int32_t n)
    : byTrees(byTrees), firstPaired(0), endPaired(0) {
  // Rows come in pairs, whose first and last rows stand alone.
  const bool isAlone = i == n - 1 && i % 2 == 0;
  if (kernel.size.width < 5 || kernel.size.width % 4 != 1 || isAlone) return;
  firstPaired = i % 2 == 0;
  endPaired = kernel.size.height - i % 2;
}

namespace {

// The product of column c under 16 windows.
struct Products {
  const float *weights, *samples;
  int32_t channels;

  VEK_INLINE auto operator()(int32_t c) const {
    const auto weight = load<4>(weights + 4 * c);
    return eachRegister<float>([=](auto x) { return x * weight.v; }, load<16>(samples + (ptrdiff_t)c * channels));
  }
};

template <int Width>
void sumFromLeft(const GeneralKernel& kernel, const WindowRows& rows, int32_t channels, const AdditionOrder& order,
                 size_t first, size_t n, float* sums) {
  const int32_t width = Width > 0 ? Width : kernel.size.width, height = kernel.size.height;
  for (size_t i = 0; i < n; i += 16) {
    auto sum = broadcast<16>(-0.0f);
    Products product{kernel.weights.in(kernel), reinterpret_cast<const float*>(rows.first) + first + i, channels};
    for (int32_t r = 0; r < height; ++r) {
      const bool isPaired = r >= order.firstPaired && r < order.endPaired;
      int32_t c = 0;
      for (const int32_t end = isPaired ? width - 5 : width; c < end; ++c) sum += product(c);
      if (isPaired) sum = product(c) + product(c + 1) + product(c + 2) + sum + product(c + 3) + product(c + 4);
      product.weights += 4 * width;
      product.samples = rows.below(product.samples, 1);
    }
    store(sums + i, sum);
  }
}

// Each row of the kernel in blocks of 8 columns, or 4 of coloured images: the columns with the same place in a block are
// summed first.
template <int Block>
void sumByTrees(const GeneralKernel& kernel, const WindowRows& rows, int32_t channels, size_t first, size_t n,
                float* sums) {
  const int32_t width = kernel.size.width, blocks = width / Block * Block;
  for (size_t i = 0; i < n; i += 16) {
    auto sum = broadcast<16>(0.0f);
    Products product{kernel.weights.in(kernel), reinterpret_cast<const float*>(rows.first) + first + i, channels};
    for (int32_t r = 0; r < kernel.size.height; ++r) {
      const auto place = [&](int32_t begin) {
        auto ofPlace = begin == 0 ? sum : broadcast<16>(0.0f);
        for (int32_t c = begin; c < blocks; c += Block) ofPlace += product(c);
        return ofPlace;
      };
      if (blocks > 0) {
        if constexpr (Block == 4) sum = (place(0) + place(2)) + (place(1) + place(3));
        else sum = ((place(0) + place(4)) + (place(2) + place(6))) + ((place(1) + place(5)) + (place(3) + place(7)));
      }
      for (int32_t c = blocks; c < width; ++c) sum += product(c);
      product.weights += 4 * width;
      product.samples = rows.below(product.samples, 1);
    }
    store(sums + i, sum);
  }
}

}  // namespace

void sumFloats(const GeneralKernel& kernel, const WindowRows& rows, int32_t channels, AdditionOrder order, size_t first,
               size_t n, float* sums) {
  if (order.byTrees && channels == 1) return sumByTrees<8>(kernel, rows, channels, first, n, sums);
  if (order.byTrees) return sumByTrees<4>(kernel, rows, channels, first, n, sums);
  if (kernel.size.width == 3) return sumFromLeft<3>(kernel, rows, channels, order, first, n, sums);
  if (kernel.size.width == 5) return sumFromLeft<5>(kernel, rows, channels, order, first, n, sums);
  sumFromLeft<0>(kernel, rows, channels, order, first, n, sums);
}

// --- Sums of integers -------------------------------------------------------------------------------------------

namespace {

// Two products and their sum in each lane of 32 bits, or of 16 bits for bytes.
VEK_INLINE auto multiplyPairs(const Lanes<int32_t, 16>& samples, __m128i pairs) {
  return eachRegister<int32_t>([=](auto x) { return _mm_madd_epi16((__m128i)x, pairs); }, samples);
}
VEK_INLINE auto multiplyPairs(const Lanes<uint16_t, 16>& samples, __m128i pairs) {
  return eachRegister<uint16_t>([=](auto x) { return _mm_maddubs_epi16((__m128i)x, pairs); }, samples);
}

template <class Sum, int Width>
VEK_INLINE Lanes<Sum, 16> sumPairs(const GeneralKernel& kernel, const WindowRows& rows, int32_t channels, size_t first) {
  const int32_t width = Width > 0 ? Width : kernel.size.width, height = kernel.size.height;
  const auto* pairs = reinterpret_cast<const __m128i*>(kernel.pairs.in(kernel));
  const Sum* row = reinterpret_cast<const Sum*>(rows.first) + first;
  if (height % 2 == 0) row = rows.below(row, 1);
  auto sum = broadcast<16>((Sum)(sizeof(Sum) == 2 ? -kernel.start : kernel.start));
  for (int32_t r = 0; r < height; r += 2) {
    const Sum* sample = row;
    for (int32_t c = 0; c < width; ++c, sample += channels) sum += multiplyPairs(load<16>(sample), *pairs++);
    row = rows.below(row, 2);
  }
  return sum;
}

template <class Sum, int Width>
void sumIntegers(const GeneralKernel& kernel, const WindowRows& rows, int32_t channels, size_t first, size_t n,
                 int32_t* sums) {
  for (size_t i = 0; i < n; i += 16) {
    const auto sum = sumPairs<Sum, Width>(kernel, rows, channels, first + i);
    if constexpr (sizeof(Sum) == 2) store(sums + i, bitsAs<int32_t>(widen(sum)) + kernel.start);
    else store(sums + i, sum);
  }
}

template <class Sum>
void sumIntegers(const GeneralKernel& kernel, const WindowRows& rows, int32_t channels, size_t first, size_t n,
                 int32_t* sums) {
  if (kernel.size.width == 3) return sumIntegers<Sum, 3>(kernel, rows, channels, first, n, sums);
  if (kernel.size.width == 5) return sumIntegers<Sum, 5>(kernel, rows, channels, first, n, sums);
  sumIntegers<Sum, 0>(kernel, rows, channels, first, n, sums);
}

}  // namespace

void sumBytes(const GeneralKernel& kernel, const WindowRows& rows, int32_t channels, size_t first, size_t n,
              int32_t* sums) {
  sumIntegers<uint16_t>(kernel, rows, channels, first, n, sums);
}
void sumWords(const GeneralKernel& kernel, const WindowRows& rows, int32_t channels, size_t first, size_t n,
              int32_t* sums) {
  sumIntegers<int32_t>(kernel, rows, channels, first, n, sums);
}

void sumDoubles(const GeneralKernel& kernel, const WindowRows& rows, int32_t channels, size_t first, size_t n,
                double* sums) {
  for (size_t i = 0; i < n; i += 16) {
    const auto* pairs = reinterpret_cast<const __m128i*>(kernel.pairs.in(kernel));
    const int32_t* row = reinterpret_cast<const int32_t*>(rows.first) + first + i;
    auto sum = broadcast<16>(0.0);
    for (int32_t r = 0; r < kernel.size.height; ++r) {
      for (int32_t c = 0; c < kernel.size.width; ++c)
        sum += toDouble(multiplyPairs(load<16>(row + (ptrdiff_t)c * channels), *pairs++));
      row = rows.below(row, 1);
    }
    store(sums + i, sum);
  }
}

// --- Images of floats -------------------------------------------------------------------------------------------

namespace {

// A kernel's columns are added in groups of eight, and then those that remain. This is the running sum `a` with the n
// products p(0) to p(n - 1) of a group; each layout has an order of its own.
template <int Channels, int n>
VEK_INLINE auto addGroup(auto a, auto p) {
  if constexpr (n == 1) return a + p(0);
  else if constexpr (n == 2) return a + p(0) + p(1);
  else if constexpr (Channels == 1) {
    if constexpr (n == 3) return (a + p(0)) + (p(1) + p(2));
    else {
      auto group = (p(0) + p(3)) + (p(1) + p(2));
      if constexpr (n >= 6) group = group + p(4) + p(5);
      if constexpr (n == 5) a = a + p(4);
      if constexpr (n == 8) a = a + p(7);
      if constexpr (n >= 7) a = a + p(6);
      return a + group;
    }
  } else if constexpr (Channels == 3) {
    if constexpr (n == 3) return (a + p(0)) + (p(1) + p(2));
    else if constexpr (n == 5) return (a + p(0) + p(4) + p(3)) + (p(1) + p(2));
    else {
      a = (a + p(0) + p(3)) + (p(1) + p(2));
      if constexpr (n >= 6) a = a + p(4) + p(5);
      if constexpr (n == 7) a = a + p(6);
      if constexpr (n == 8) a = a + (p(6) + p(7));
      return a;
    }
  } else {
    if constexpr (n == 3) return a + p(0) + p(1) + p(2);
    else if constexpr (n == 4) return (a + p(0) + p(1)) + (p(2) + p(3));
    else {
      a = ((p(0) + p(1)) + (p(2) + p(3))) + a;
      if constexpr (n == 5) return a + p(4);
      else {
        if constexpr (n == 8) a = a + p(7);
        if constexpr (n >= 7) a = a + p(6);
        return a + (p(4) + p(5));
      }
    }
  }
}

// Sums under N windows, register by register: four in a row keep the processor's adders busy.
template <int Channels, int N, int n>
VEK_INLINE void addGroupTo(Lanes<float, N>& sum, const float* weights, const float* samples) {
  if constexpr (N > 4) {
    addGroupTo<Channels, N / 2, n>(sum.lo, weights, samples);
    addGroupTo<Channels, N / 2, n>(sum.hi, weights, samples + N / 2);
  } else {
    sum = addGroup<Channels, n>(sum, [=](int c) {
      return load<N>(samples + c * Channels) * Lanes<float, N>{load<4>(weights + 4 * c).v};
    });
  }
}

template <int Channels, int N, int Rest>
VEK_INLINE void sumWindows(const GeneralKernel& kernel, const WindowRows& rows, const float* samples, float* to) {
  const int32_t width = kernel.size.width, height = kernel.size.height, blocks = width / 8 * 8;
  auto sum = broadcast<N>(-0.0f);
  if (blocks > 0) {
    const float *row = samples, *weights = kernel.weights.in(kernel);
    for (int32_t r = 0; r < height; ++r, weights += 4 * width, row = rows.below(row, 1))
      for (int32_t c = 0; c < blocks; c += 8) addGroupTo<Channels, N, 8>(sum, weights + 4 * c, row + c * Channels);
  }
  if constexpr (Rest > 0) {
    const float *row = samples + blocks * Channels, *weights = kernel.weights.in(kernel) + 4 * blocks;
    for (int32_t r = 0; r < height; ++r, weights += 4 * width, row = rows.below(row, 1))
      addGroupTo<Channels, N, Rest>(sum, weights, row);
  }
  store(to, sum);
}

template <int Channels, int Rest>
void sumRow(const GeneralKernel& kernel, const WindowRows& rows, size_t n, float* sums) {
  const auto* samples = reinterpret_cast<const float*>(rows.first);
  size_t i = 0;
  for (; i + 16 <= n; i += 16) sumWindows<Channels, 16, Rest>(kernel, rows, samples + i, sums + i);
  for (; i + 4 <= n; i += 4) sumWindows<Channels, 4, Rest>(kernel, rows, samples + i, sums + i);
  for (; i < n; ++i) sumWindows<Channels, 1, Rest>(kernel, rows, samples + i, sums + i);
}

}  // namespace

template <int Channels>
void sumImageFloats(const GeneralKernel& kernel, const WindowRows& rows, size_t n, float* sums) {
  constexpr decltype(&sumRow<Channels, 0>) byRest[] = {
      sumRow<Channels, 0>, sumRow<Channels, 1>, sumRow<Channels, 2>, sumRow<Channels, 3>,
      sumRow<Channels, 4>, sumRow<Channels, 5>, sumRow<Channels, 6>, sumRow<Channels, 7>};
  byRest[kernel.size.width % 8](kernel, rows, n, sums);
}
template void sumImageFloats<1>(const GeneralKernel&, const WindowRows&, size_t, float*);
template void sumImageFloats<3>(const GeneralKernel&, const WindowRows&, size_t, float*);
template void sumImageFloats<4>(const GeneralKernel&, const WindowRows&, size_t, float*);

}  // namespace vek
