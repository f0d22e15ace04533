#include "filter/general_sums.h"

#include <algorithm>
#include <cstdlib>

#include "frame/accurate_sums.h"
#include "frame/fp_control.h"
#include "frame/rows.h"

namespace vek {

// --- Sums of floats ---------------------------------------------------------------------------------------------

namespace {

// A coefficient in all lanes. The tables are aligned, so that it may be an operand in memory.
VEK_INLINE Lanes<float, 4> weightAt(const float* weights, int32_t c) {
  return {reinterpret_cast<const Vector<float>*>(weights)[c]};
}

// f(sum, elements at `from`), one register after another: there are too few to load all at once. More elements may come
// from other places.
template <class T, int N, class... More>
VEK_INLINE void updateEach(Lanes<T, N>& sum, auto f, const T* from, const More*... more) {
  if constexpr (oneRegister<T, N>) {
    f(sum, load<N>(from), load<N>(more)...);
    // Sums of integers would be regrouped, and then run out of registers.
    asm("" : "+x"(sum.v));
  } else {
    updateEach(sum.lo, f, from, more...);
    updateEach(sum.hi, f, from + N / 2, (more + N / 2)...);
  }
}

// A coefficient for several registers. In 32-bit code it would otherwise be read from memory again for each.
VEK_INLINE Vector<float> inRegister(Vector<float> weight) {
  asm("" : "+x"(weight));
  return weight;
}

// The product of column c under a register of windows.
struct Products {
  const float *weights, *samples;
  int32_t channels;

  VEK_INLINE auto operator()(int32_t c) const {
    return load<4>(samples + (ptrdiff_t)c * channels) * weightAt(weights, c);
  }
};

// The samples under N windows side by side, `offset` elements on.
template <int N>
struct Samples {
  const float* samples;
  VEK_INLINE Lanes<float, N> operator[](int offset) const { return load<N>(samples + offset); }
};

// The same with fewer loads, which take most of the time: what lies under four windows and under the next four serves
// three offsets, and then the next four.
struct SharedSamples {
  const float* samples;
  Lanes<float, 4> here, next;

  VEK_INLINE Lanes<float, 4> operator[](int offset) const {
    if (offset == 0) return here;
    if (offset == 2) return {_mm_shuffle_ps(here.v, next.v, _MM_SHUFFLE(1, 0, 3, 2))};
    if (offset == 4) return next;
    return load<4>(samples + offset);
  }
};

// f(i, product) for n windows, some at a time: product(c) is what column c of a row adds to those from window i on. The
// columns' coefficients stay in registers.
template <int Channels, int Columns>
VEK_INLINE void forEachWindow(const Lanes<float, 4>* weights, const float* samples, size_t n, auto f) {
  Vector<float> held[Columns];
  VEK_UNROLL for (int c = 0; c < Columns; ++c) held[c] = weights[c].v;
  const auto run = [&](size_t i, const auto& windows) {
    f(i, [&](int c) { return decltype(windows[0]){windows[c * Channels].v * held[c]}; });
  };
  size_t i = 0;
  if (n >= 12) {
    auto here = load<4>(samples);
    for (; i + 12 <= n; i += 8) {
      const auto next = load<4>(samples + i + 4);
      run(i, SharedSamples{samples + i, here, next});
      here = load<4>(samples + i + 8);
      run(i + 4, SharedSamples{samples + i + 4, next, here});
    }
  }
  for (; i + 4 <= n; i += 4) run(i, Samples<4>{samples + i});
  for (; i < n; ++i) run(i, Samples<1>{samples + i});
}

// The sums of earlier columns, in aligned memory so that they may be operands there; or none.
struct EarlierSums {
  const float* sums;
  template <int N>
  VEK_INLINE void addTo(Lanes<float, N>& x, size_t i) const {
    if constexpr (N == 4) x.v += *reinterpret_cast<const Vector<float>*>(sums + i);
    else x += load<N>(sums + i);
  }
};
struct NoSums {
  VEK_INLINE void addTo(auto&, size_t) const {}
};
VEK_INLINE void withEarlier(const float* sums, auto f) {
  if (sums == nullptr) f(NoSums());
  else f(EarlierSums{sums});
}

const Lanes<float, 4>* weightsOf(const GeneralKernel& kernel) {
  return reinterpret_cast<const Lanes<float, 4>*>(kernel.weights.in(kernel));
}

// to = n sums with the products of some columns of a row, from left to right. Of paired ones, the first three are added
// up before.
template <int Channels, int Columns, bool arePaired = false>
[[gnu::noinline, gnu::flatten]] void addFromLeft(const Lanes<float, 4>* weights, const float* samples,
                                                 const float* sums, float* to, size_t n) {
  withEarlier(sums, [=](auto earlier) {
    forEachWindow<Channels, Columns>(weights, samples, n, [=](size_t i, auto product) {
      constexpr int own = arePaired ? 3 : 1;
      auto sum = product(0);
      VEK_UNROLL for (int c = 1; c < own; ++c) sum += product(c);
      earlier.addTo(sum, i);
      VEK_UNROLL for (int c = own; c < Columns; ++c) sum += product(c);
      store(to + i, sum);
    });
  });
}

// The same for some rows of a kernel of one column.
template <int Rows>
[[gnu::noinline, gnu::flatten]] void addFromTop(const Lanes<float, 4>* weights, const float* const* samples,
                                                const float* sums, float* to, size_t n) {
  const float* row[Rows];
  Vector<float> held[Rows];
  VEK_UNROLL for (int r = 0; r < Rows; ++r) row[r] = samples[r], held[r] = weights[r].v;
  withEarlier(sums, [=](auto earlier) {
    const auto add = [=]<int N>(std::integral_constant<int, N>, size_t i) {
      const auto product = [=](int r) { return Lanes<float, N>{load<N>(row[r] + i).v * held[r]}; };
      auto sum = product(0);
      earlier.addTo(sum, i);
      VEK_UNROLL for (int r = 1; r < Rows; ++r) sum += product(r);
      store(to + i, sum);
    };
    size_t i = 0;
#pragma GCC unroll 2
    for (; i + 4 <= n; i += 4) add(std::integral_constant<int, 4>(), i);
    for (; i < n; ++i) add(std::integral_constant<int, 1>(), i);
  });
}

// All of such a kernel, whose order is the same for all images. `memory` is aligned, and has room for the sums.
void sumFromTop(const Lanes<float, 4>* weights, int32_t height, const KernelRows& rows, size_t n, float* memory,
                float* dst) {
  constexpr int32_t most = 5;
  constexpr decltype(&addFromTop<1>) add[] = {nullptr, addFromTop<1>, addFromTop<2>, addFromTop<3>, addFromTop<4>,
                                              addFromTop<5>};
  const float *samples[most], *earlier = nullptr, *next = reinterpret_cast<const float*>(rows.first);
  for (int32_t r = 0, count; r < height; r += count, earlier = memory) {
    const int32_t left = height - r;
    count = left <= most ? left : left < 2 * most ? (left + 1) / 2 : most;
    for (int32_t j = 0; j < count; ++j, next = rows.below(next, 1)) samples[j] = next;
    add[count](weights + r, samples, earlier, left == count ? dst : memory, n);
  }
}

template <int Channels>
void sumFromLeft(const KernelWindows& windows, int32_t firstPaired, int32_t endPaired, size_t n, float* sums) {
  constexpr decltype(&addFromLeft<Channels, 1>) add[] = {
      nullptr, addFromLeft<Channels, 1>, addFromLeft<Channels, 2>, addFromLeft<Channels, 3>, addFromLeft<Channels, 4>,
      addFromLeft<Channels, 5>};
  const VekImageSize size = windows.kernel.size;
  const auto* weights = weightsOf(windows.kernel);
  const float* samples = windows.from<float>(0);
  const float* earlier = nullptr;
  Totals<windowsAtOnce> totals;
  for (int32_t r = 0; r < size.height; ++r, weights += size.width, samples = windows.rows.below(samples, 1))
    for (int32_t c = 0, columns; c < size.width; c += columns, earlier = sums) {
      const int32_t left = size.width - c;
      columns = left == 5 ? 5 : std::min(left, 4);
      if (totals.take(columns, sums, n)) earlier = nullptr;
      const bool arePaired = left == 5 && firstPaired <= r && r < endPaired;
      const auto addColumns = arePaired ? addFromLeft<Channels, 5, true> : add[columns];
      addColumns(weights + c, samples + c * Channels, earlier, sums, n);
    }
  totals.finish(sums, n);
}

}  // namespace

void FloatSums::sum(const KernelWindows& windows, size_t n, float* sums) {
  const VekImageSize size = windows.kernel.size;
  if (size.width == 1 && size.height <= mostAdditions)
    return sumFromTop(weightsOf(windows.kernel), size.height, windows.rows, padded(n, 4), sums, sums);
  const bool isSecond = windows.place % 2 != 0, isAlone = !isSecond && windows.place == windows.places - 1;
  const bool hasPairs = size.width % 4 == 1 && !isAlone;
  const int32_t firstPaired = isSecond ? 0 : 1, endPaired = hasPairs ? size.height - isSecond : 0;
  const auto sum = windows.channels == 1 ? sumFromLeft<1> : windows.channels == 3 ? sumFromLeft<3> : sumFromLeft<4>;
  sum(windows, firstPaired, endPaired, padded(n, 4), sums);
}

template <int Block>
void TreeSums<Block>::sum(const KernelWindows& windows, size_t n, float* sums) {
  const GeneralKernel& kernel = windows.kernel;
  const int32_t width = kernel.size.width, blocks = width / Block * Block;
  for (size_t i = 0; i < n; i += 4) {
    auto sum = broadcast<4>(0.0f);
    Products product{kernel.weights.in(kernel), windows.from<float>(i), windows.channels};
    for (int32_t r = 0; r < kernel.size.height; ++r) {
      const auto place = [&](int32_t begin) {
        auto ofPlace = begin == 0 ? sum : broadcast<4>(0.0f);
        for (int32_t c = begin; c < blocks; c += Block) ofPlace += product(c);
        return ofPlace;
      };
      if (blocks > 0) {
        if constexpr (Block == 4) sum = (place(0) + place(2)) + (place(1) + place(3));
        else sum = ((place(0) + place(4)) + (place(2) + place(6))) + ((place(1) + place(5)) + (place(3) + place(7)));
      }
      for (int32_t c = blocks; c < width; ++c) sum += product(c);
      product.weights += 4 * width;
      product.samples = windows.rows.below(product.samples, 1);
    }
    store(sums + i, sum);
  }
}
template struct TreeSums<4>;
template struct TreeSums<8>;

// --- Sums of integers -------------------------------------------------------------------------------------------

namespace {

// Two products and their sum in each lane of 32 bits, or of 16 bits for bytes.
VEK_INLINE Lanes<int32_t, 4> multiplyPairs(const Lanes<int32_t, 4>& samples, __m128i pairs) {
  return {(Vector<int32_t>)_mm_madd_epi16((__m128i)samples.v, pairs)};
}
VEK_INLINE Lanes<uint16_t, 8> multiplyPairs(const Lanes<uint16_t, 8>& samples, __m128i pairs) {
  return {(Vector<uint16_t>)_mm_maddubs_epi16((__m128i)samples.v, pairs)};
}
VEK_INLINE Lanes<int16_t, 8> multiplyPairs(const Lanes<int16_t, 8>& samples, __m128i pairs) {
  return {(Vector<int16_t>)_mm_maddubs_epi16((__m128i)samples.v, pairs)};
}

template <class Sum, int N>
VEK_INLINE void addPairs(Lanes<Sum, N>& sum, const Sum* samples, __m128i pairs) {
  updateEach(sum, [=](auto& sum, auto x) { sum += multiplyPairs(x, pairs); }, samples);
}

// N sums from window i on, best four registers. Were they returned, they would live in memory. `Width` is the kernel's,
// or 0 for any.
template <class Sum, int N, int Width>
VEK_INLINE void sumPairs(const KernelWindows& windows, size_t i, Lanes<Sum, N>& sum) {
  const GeneralKernel& kernel = windows.kernel;
  const int32_t width = Width > 0 ? Width : kernel.size.width, height = kernel.size.height;
  const ptrdiff_t channels = windows.channels;
  const auto* pairs = reinterpret_cast<const __m128i*>(kernel.pairs.in(kernel));
  const Sum* row = windows.from<Sum>(i);
  if (height % 2 == 0) row = windows.rows.below(row, 1);
  sum = broadcast<N>((Sum)kernel.start);
  for (int32_t r = 0; r < height; r += 2) {
    if constexpr (Width > 0) {
      VEK_UNROLL for (int32_t c = 0; c < Width; ++c) addPairs(sum, row + c * channels, pairs[c]);
    } else {
      const Sum* sample = row;
#pragma GCC unroll 2
      for (int32_t c = 0; c < width; ++c, sample += channels) addPairs(sum, sample, pairs[c]);
    }
    pairs += width;
    row = windows.rows.below(row, 2);
  }
}

// Functions of their own for each width: inlined into one, they would keep their sums in memory.
template <class Sum, int Width>
[[gnu::noinline]] void sumIntegers(const KernelWindows& windows, size_t n, int32_t* sums) {
  constexpr int N = 64 / sizeof(Sum);
  for (size_t i = 0; i < n; i += N) {
    Lanes<Sum, N> sum;
    sumPairs<Sum, N, Width>(windows, i, sum);
    if constexpr (sizeof(Sum) == 2) store(sums + i, bitsAs<int32_t>(widen(sum)));
    else store(sums + i, sum);
  }
}
template <class Sum>
constexpr auto sumIntegersFor(int32_t width) {
  return width == 3 ? sumIntegers<Sum, 3> : width == 5 ? sumIntegers<Sum, 5> : sumIntegers<Sum, 0>;
}

// Sums over a power of two as pixels. How those below 0 are rounded does not show.
template <class Sum>
struct ShiftSums {
  ShiftCount count;
  Lanes<Sum, 8> always, ifOdd;

  ShiftSums(int32_t shift, VekRounding rounding) : count(shift) {
    const int32_t half = (1 << shift) / 2;
    const bool toEven = rounding == vekRoundNearestEven && shift > 0;
    always = broadcast<8>((Sum)(toEven ? half - 1 : rounding == vekRoundHalfAway ? half : 0));
    ifOdd = broadcast<8>((Sum)toEven);
  }
  VEK_INLINE Lanes<Sum, 8> operator()(const Lanes<Sum, 8>& x) const {
    return (x + always + ((x >> count) & ifOdd)) >> count;
  }
};

template <class Sum, int Width>
[[gnu::noinline]] void filterIntegers(const KernelWindows& windows, size_t n, uint8_t* dst) {
  const ShiftSums<Sum> quotient(windows.kernel.shift, windows.kernel.rounding);
  for (size_t i = 0; i < n; i += 32) {
    Lanes<Sum, 32> sum;
    sumPairs<Sum, 32, Width>(windows, i, sum);
    const Lanes<uint8_t, 32> pixels = {narrow<uint8_t>(Lanes<Sum, 16>{quotient(sum.lo.lo), quotient(sum.lo.hi)}),
                                       narrow<uint8_t>(Lanes<Sum, 16>{quotient(sum.hi.lo), quotient(sum.hi.hi)})};
    if (i + 32 <= n) {
      store(dst + i, pixels);
    } else {
      uint8_t last[32];
      store(last, pixels);
      std::copy_n(last, n - i, dst + i);
    }
  }
}

}  // namespace

template <class Lane>
void ByteSums<Lane>::sum(const KernelWindows& windows, size_t n, int32_t* sums) {
  sumIntegersFor<Lane>(windows.kernel.size.width)(windows, n, sums);
}
template <class Lane>
void ByteSums<Lane>::filter(const KernelWindows& windows, size_t n, uint8_t* dst) {
  const int32_t width = windows.kernel.size.width;
  const auto filter = width == 3   ? filterIntegers<Lane, 3>
                      : width == 5 ? filterIntegers<Lane, 5>
                                   : filterIntegers<Lane, 0>;
  filter(windows, n, dst);
}
template struct ByteSums<int16_t>;
template struct ByteSums<uint16_t>;

void WordSums::sum(const KernelWindows& windows, size_t n, int32_t* sums) {
  sumIntegersFor<int32_t>(windows.kernel.size.width)(windows, n, sums);
}

namespace {

template <int N>
VEK_INLINE void addTo(double* sums, const Lanes<int32_t, N>& x) {
  if constexpr (N == 4) store(sums, load<4>(sums) + toDouble(x));
  else addTo(sums, x.lo), addTo(sums + N / 2, x.hi);
}

// Adds the products of some neighbours in a row, whose sums fit 32 bits.
[[gnu::noinline]] void addExact(const __m128i* pairs, int32_t columns, const int32_t* samples, ptrdiff_t channels,
                                size_t n, double* sums) {
  for (size_t i = 0; i < n; i += 16) {
    auto sum = broadcast<16>(0);
    const int32_t* sample = samples + i;
    for (int32_t c = 0; c < columns; ++c, sample += channels) addPairs(sum, sample, pairs[c]);
    addTo(sums + i, sum);
  }
}

}  // namespace

void DoubleSums::sum(const KernelWindows& windows, size_t n, double* sums) {
  const GeneralKernel& kernel = windows.kernel;
  const int32_t width = kernel.size.width;
  const auto* pairs = reinterpret_cast<const __m128i*>(kernel.pairs.in(kernel));
  const int32_t* row = windows.from<int32_t>(0);
  std::fill_n(sums, padded(n, 16), 0.0);
  for (int32_t r = 0; r < kernel.size.height; ++r, pairs += width, row = windows.rows.below(row, 1))
    for (int32_t c = 0, end; c < width; c = end) {
      const auto magnitude = [=](int32_t c) { return std::abs(_mm_cvtsi128_si32(pairs[c]) >> 16); };
      int32_t sum = magnitude(c);
      for (end = c + 1; end < width && sum + magnitude(end) <= UINT16_MAX; ++end) sum += magnitude(end);
      addExact(pairs + c, end - c, row + (ptrdiff_t)c * windows.channels, windows.channels, n, sums);
    }
}

// --- Images of floats -------------------------------------------------------------------------------------------

namespace {

// What changes no number that is added to it, not even the sign of a 0.
float nothingToAdd() { return (getMxcsr() & roundingBits) == roundDown ? 0.0f : -0.0f; }

constexpr size_t mostSums = 1920;  // at once

// Some rows of a kernel, or some columns of one row.
struct KernelPart {
  const Lanes<float, 4>* weights;
  VekImageSize size;
};

// Columns are added in groups of eight, and then the n that remain. Each layout has an order of its own; the products
// in `own` are added up before they join the running sum.

// Row after row of the kernel for all windows, where it pays more to keep coefficients in registers than sums:
// add(columns, weights, samples, earlier sums, memory for sums, to) for each group of columns.
template <int Channels>
VEK_INLINE void sumByRows(const KernelPart& kernel, const KernelRows& rows, float* dst, auto add) {
  const int32_t width = kernel.size.width, height = kernel.size.height, blocks = width / 8 * 8;
  alignas(16) float memory[mostSums];
  const float* sums = nullptr;
  const auto addGroups = [&](int32_t first, int32_t end, int32_t columns) {
    const auto* weights = kernel.weights;
    const auto* samples = reinterpret_cast<const float*>(rows.first);
    for (int32_t r = 1; r <= height; ++r, weights += width, samples = rows.below(samples, 1))
      for (int32_t c = first; c < end; c += columns, sums = memory) {
        const bool isLast = r == height && c + columns == width;
        add(columns, weights + c, samples + c * Channels, sums, memory, isLast ? dst : memory);
      }
  };
  addGroups(0, blocks, 8);
  addGroups(blocks, width, width - blocks);
}

// --- Colours

// One row of a group of the kernel's columns: what it adds to the running sums of some windows.
template <int Channels>
struct Group {
  const Lanes<float, 4>* weights;
  const float* samples;

  template <int N>
  VEK_INLINE void add(Lanes<float, N>& sum, int c) const {
    const auto weight = weightFor<N>(c);
    updateEach(sum, [&](auto& sum, auto x) { sum.v += x.v * weight; }, samples + c * Channels);
  }
  // The sum of two products.
  template <int N>
  VEK_INLINE void addPair(Lanes<float, N>& sum, int c, int d) const {
    updateByPair(sum, c, d, [](auto& sum, auto pair) { sum += pair; });
  }
  template <int N>
  VEK_INLINE Lanes<float, N> pair(int c, int d) const {
    Lanes<float, N> result;
    updateByPair(result, c, d, [](auto& result, auto pair) { result = pair; });
    return result;
  }

 private:
  template <int N>
  VEK_INLINE Vector<float> weightFor(int c) const {
    if constexpr (N > 4) return inRegister(weights[c].v);
    else return weights[c].v;
  }
  template <int N>
  VEK_INLINE void updateByPair(Lanes<float, N>& sum, int c, int d, auto update) const {
    const auto first = weightFor<N>(c), second = weightFor<N>(d);
    updateEach(sum, [&](auto& sum, auto x, auto y) { update(sum.v, x.v * first + y.v * second); },
               samples + c * Channels, samples + d * Channels);
  }
};

template <int n, int N>
VEK_INLINE void addGroup(Lanes<float, N>& sum, const Group<3>& group) {
  group.add(sum, 0);
  if constexpr (n == 2) group.add(sum, 1);
  if constexpr (n == 5) group.add(sum, 4);
  if constexpr (n >= 4) group.add(sum, 3);
  if constexpr (n >= 3) group.addPair(sum, 1, 2);
  if constexpr (n >= 6) group.add(sum, 4);
  if constexpr (n >= 6) group.add(sum, 5);
  if constexpr (n == 7) group.add(sum, 6);
  if constexpr (n == 8) group.addPair(sum, 6, 7);
}
template <int n, int N>
VEK_INLINE void addGroup(Lanes<float, N>& sum, const Group<4>& group) {
  if constexpr (n <= 4) {
    group.add(sum, 0);
    if constexpr (n >= 2) group.add(sum, 1);
    if constexpr (n == 3) group.add(sum, 2);
    if constexpr (n == 4) group.addPair(sum, 2, 3);
  } else {
    auto own = group.template pair<N>(0, 1);
    group.addPair(own, 2, 3);
    sum += own;
    if constexpr (n == 5) group.add(sum, 4);
    if constexpr (n == 8) group.add(sum, 7);
    if constexpr (n >= 7) group.add(sum, 6);
    if constexpr (n >= 6) group.addPair(sum, 4, 5);
  }
}

// Adds the kernel's columns from `first` to `end`, in groups of so many, to n sums; the first ones make these.
template <int Channels, int Columns>
[[gnu::noinline, gnu::flatten]] void addColumns(KernelPart kernel, const KernelRows& rows, int32_t first,
                                                int32_t end, size_t n, float* dst) {
  const Group<Channels> group = {kernel.weights + first,
                                 reinterpret_cast<const float*>(rows.first) + first * Channels};
  // A group with a sum of its own has registers for fewer windows.
  constexpr int windows = Channels == 4 && Columns >= 5 ? 8 : 16;
  const float nothing = nothingToAdd();
  const auto add = [&]<int N>(std::integral_constant<int, N>, size_t i) {
    auto sum = first == 0 ? broadcast<N>(nothing) : load<N>(dst + i);
    Group<Channels> row = {group.weights, group.samples + i};
    for (int32_t r = 0; r < kernel.size.height; ++r) {
      for (int32_t c = 0; c < (Columns == 8 ? end : 1); c += 8)
        addGroup<Columns>(sum, Group<Channels>{row.weights + c, row.samples + c * Channels});
      row = {row.weights + kernel.size.width, rows.below(row.samples, 1)};
    }
    store(dst + i, sum);
  };
  size_t i = 0;
  for (; i + windows <= n; i += windows) add(std::integral_constant<int, windows>(), i);
  for (; i + 4 <= n; i += 4) add(std::integral_constant<int, 4>(), i);
  for (; i < n; ++i) add(std::integral_constant<int, 1>(), i);
}

void sumColumn(const KernelPart& kernel, const KernelRows& rows, size_t n, float* dst) {
  alignas(16) float memory[mostSums];
  sumFromTop(kernel.weights, kernel.size.height, rows, n, memory, dst);
}

// The same row after row. Groups of more than five columns come in two parts.
enum class Part { whole, firstFour, rest };

// The sum of some columns' products and of earlier ones, in the order of each layout.
template <int Columns, Part part>
VEK_INLINE auto sumOfPart(C3, auto product, auto addEarlierTo) {
  auto sum = product(0);
  addEarlierTo(sum);
  if constexpr (part == Part::rest) {
    sum += product(1);
    if constexpr (Columns == 3) sum += product(2);
    if constexpr (Columns == 4) sum += product(2) + product(3);
  } else {
    if constexpr (Columns == 2) sum += product(1);
    if constexpr (Columns == 5) sum += product(4);
    if constexpr (Columns >= 4) sum += product(3);
    if constexpr (Columns >= 3) sum += product(1) + product(2);
  }
  return sum;
}
template <int Columns, Part part>
VEK_INLINE auto sumOfPart(C4, auto product, auto addEarlierTo) {
  if constexpr (part == Part::rest) {
    auto sum = product(Columns - 1);
    if constexpr (Columns == 2) sum += product(0);
    addEarlierTo(sum);
    if constexpr (Columns == 4) sum += product(2);
    if constexpr (Columns > 2) sum += product(0) + product(1);
    return sum;
  } else if constexpr (part == Part::firstFour || Columns == 5) {
    auto sum = product(0) + product(1);
    sum += product(2) + product(3);
    addEarlierTo(sum);
    if constexpr (Columns == 5) sum += product(4);
    return sum;
  } else {
    auto sum = product(0);
    addEarlierTo(sum);
    if constexpr (Columns >= 2) sum += product(1);
    if constexpr (Columns == 3) sum += product(2);
    if constexpr (Columns == 4) sum += product(2) + product(3);
    return sum;
  }
}

template <class Layout, int Columns, Part part>
[[gnu::noinline, gnu::flatten]] void addPart(const Lanes<float, 4>* weights, const float* samples, const float* sums,
                                             float* to, size_t n) {
  withEarlier(sums, [=](auto earlier) {
    forEachWindow<Layout::channels, Columns>(weights, samples, n, [=](size_t i, auto product) {
      store(to + i, sumOfPart<Columns, part>(Layout(), product, [=](auto& sum) { earlier.addTo(sum, i); }));
    });
  });
}

template <int Channels>
void sumPieceByRows(const KernelPart& kernel, const KernelRows& rows, size_t n, float* dst) {
  using Layout = std::conditional_t<Channels == 3, C3, C4>;
  constexpr decltype(&addPart<Layout, 1, Part::whole>) whole[] = {
      nullptr, addPart<Layout, 1, Part::whole>, addPart<Layout, 2, Part::whole>, addPart<Layout, 3, Part::whole>,
      addPart<Layout, 4, Part::whole>, addPart<Layout, 5, Part::whole>};
  constexpr decltype(&addPart<Layout, 1, Part::whole>) rest[] = {
      addPart<Layout, 2, Part::rest>, addPart<Layout, 3, Part::rest>, addPart<Layout, 4, Part::rest>};
  sumByRows<Channels>(kernel, rows, dst, [&](int32_t columns, const auto* weights, const float* samples,
                                             const float* earlier, float* memory, float* to) {
    if (columns <= 5) return whole[columns](weights, samples, earlier, to, n);
    addPart<Layout, 4, Part::firstFour>(weights, samples, earlier, memory, n);
    rest[columns - 6](weights + 4, samples + 4 * Channels, memory, to, n);
  });
}

template <int Channels>
void sumPiece(const KernelPart& kernel, const KernelRows& rows, size_t n, float* dst) {
  if (kernel.size.width == 1) return sumColumn(kernel, rows, n, dst);
  // There a window's sum is soon complete, and not worth a register.
  if (kernel.size.width == 4 || kernel.size.height == 1) return sumPieceByRows<Channels>(kernel, rows, n, dst);
  constexpr decltype(&addColumns<Channels, 1>) add[] = {
      nullptr, addColumns<Channels, 1>, addColumns<Channels, 2>, addColumns<Channels, 3>, addColumns<Channels, 4>,
      addColumns<Channels, 5>, addColumns<Channels, 6>, addColumns<Channels, 7>};
  const int32_t width = kernel.size.width, rest = width % 8, blocks = width - rest;
  if (blocks > 0) addColumns<Channels, 8>(kernel, rows, 0, blocks, n, dst);
  if (rest > 0) add[rest](kernel, rows, blocks, width, n, dst);
}

// --- One channel

// to = n sums with the products of up to seven columns of a row.
template <int Columns>
VEK_INLINE void addProducts(const Lanes<float, 4>* weights, const float* samples, auto earlier, float* to, size_t n) {
  forEachWindow<1, Columns>(weights, samples, n, [=](size_t i, auto product) {
    if constexpr (Columns <= 3) {
      auto sum = product(0);
      earlier.addTo(sum, i);
      if constexpr (Columns == 2) sum += product(1);
      if constexpr (Columns == 3) sum += product(1) + product(2);
      store(to + i, sum);
    } else {
      auto own = product(0) + product(3);
      own += product(1) + product(2);
      if constexpr (Columns >= 6) own += product(4);
      if constexpr (Columns >= 6) own += product(5);
      if constexpr (Columns % 2 == 0) {
        earlier.addTo(own, i);
        store(to + i, own);
      } else {
        auto sum = product(Columns - 1);
        earlier.addTo(sum, i);
        store(to + i, sum + own);
      }
    }
  });
}

// Eight columns in halves: registers do not hold all their coefficients.
VEK_INLINE void addEight(const Lanes<float, 4>* weights, const float* samples, auto earlier, float* to, size_t n) {
  alignas(16) float halves[mostSums];
  addProducts<4>(weights, samples, NoSums(), halves, n);
  forEachWindow<1, 4>(weights + 4, samples + 4, n, [&](size_t i, auto product) {
    auto own = product(0), sum = product(3);
    EarlierSums{halves}.addTo(own, i);
    own += product(1);
    earlier.addTo(sum, i);
    sum += product(2);
    store(to + i, sum + own);
  });
}

template <int Columns>
[[gnu::noinline, gnu::flatten]] void addRow(const Lanes<float, 4>* weights, const float* samples, const float* sums,
                                            float* to, size_t n) {
  withEarlier(sums, [=](auto earlier) {
    if constexpr (Columns == 8) addEight(weights, samples, earlier, to, n);
    else addProducts<Columns>(weights, samples, earlier, to, n);
  });
}

// Here it always pays more to keep coefficients in registers than sums.
template <>
void sumPiece<1>(const KernelPart& kernel, const KernelRows& rows, size_t n, float* dst) {
  if (kernel.size.width == 1) return sumColumn(kernel, rows, n, dst);
  constexpr decltype(&addRow<1>) add[] = {addRow<8>, addRow<1>, addRow<2>, addRow<3>,
                                          addRow<4>, addRow<5>, addRow<6>, addRow<7>};
  sumByRows<1>(kernel, rows, dst, [&](int32_t columns, const auto* weights, const float* samples, const float* earlier,
                                      float*, float* to) {
    add[columns % 8](weights, samples, earlier, to, n);
  });
}

// Kernels of any size, part by part.
template <int Channels>
[[gnu::noinline]] void sumParts(const KernelPart& kernel, const KernelRows& rows, size_t n, float* dst) {
  double totals[mostSums];
  std::fill_n(totals, n, (double)nothingToAdd());
  const VekImageSize size = kernel.size;
  const VekImageSize most = {std::min(size.width, mostAdditions), std::max(mostAdditions / size.width, 1)};
  for (int32_t r = 0; r < size.height; r += most.height)
    for (int32_t c = 0; c < size.width; c += most.width) {
      const KernelPart part = {kernel.weights + (size_t)r * size.width + c,
                               {std::min(most.width, size.width - c), std::min(most.height, size.height - r)}};
      const uint8_t* const first = rows.below(rows.first, r) + (size_t)c * Channels * sizeof(float);
      sumPiece<Channels>(part, {first, rows.pitch, rows.end, rows.ring}, n, dst);
      for (size_t i = 0; i < n; ++i) totals[i] += loadOne(dst + i);
    }
  for (size_t i = 0; i < n; ++i) storeOne(dst + i, (float)totals[i]);
}

}  // namespace

template <int Channels>
void sumImageFloats(const GeneralKernel& kernel, const KernelRows& rows, size_t n, float* dst) {
  const KernelPart whole = {weightsOf(kernel), kernel.size};
  const auto sum = areaOf(kernel.size) <= mostAdditions ? sumPiece<Channels> : sumParts<Channels>;
  // The first cache holds them with the rows under them, if these are not too many.
  const size_t piece = std::clamp<size_t>(7680 / kernel.size.height, 640, mostSums) / 16 * 16;
  for (size_t i = 0; i < n; i += piece)
    sum(whole, {rows.first + i * sizeof(float), rows.pitch, rows.end, rows.ring}, std::min(piece, n - i), dst + i);
}
template void sumImageFloats<1>(const GeneralKernel&, const KernelRows&, size_t, float*);
template void sumImageFloats<3>(const GeneralKernel&, const KernelRows&, size_t, float*);
template void sumImageFloats<4>(const GeneralKernel&, const KernelRows&, size_t, float*);

}  // namespace vek
