#include "transform/chirp.h"

#include <algorithm>
#include <bit>

namespace vek {

namespace {

// A length of at least `needed` that passes are quick with: an odd number doubled a few times. More factors of 3 and 5
// would cost precision.
int32_t quickLength(int32_t needed) {
  // What a value takes for the odd number, in tenths of the time for a doubling.
  constexpr struct { int32_t odd, time; } choices[] = {{1, 0}, {3, 21}, {5, 35}, {9, 42}, {25, 70}};
  int64_t best = 0, bestTime = INT64_MAX;
  for (const auto& [odd, time] : choices) {
    const int doublings = std::max(4, (int)std::bit_width((uint32_t)(needed - 1) / odd));
    const int64_t length = (int64_t)odd << doublings, all = length * (10 * doublings + time);
    if (all >= bestTime) continue;
    best = length;
    bestTime = all;
  }
  return (int32_t)best;
}

// Every other one of eight complex values.
VEK_INLINE Complex<4> loadEvenFour(const float* from) {
  const Lanes<float, 8> pairs = {{loadPairs(from, from + 4)}, {loadPairs(from + 8, from + 12)}};
  return {evenLanes(pairs), oddLanes(pairs)};
}

template <int N>
struct RootAndSquare {
  Complex<N> root, square;
};

// Values i and i + quarter of a sequence whose other half is 0 become value i of four sequences, which are transformed
// to its values 4k, 4k + 1, 4k + 2 and 4k - 1.
template <int N>
VEK_INLINE void split(const Complex<N>& a, const Complex<N>& b, const RootAndSquare<N>& r, Complex<N> (&x)[4]) {
  x[0] = a + b;
  x[1] = multiply(Complex<N>{a.re + b.im, a.im - b.re}, r.root);
  x[2] = multiply(a - b, r.square);
  x[3] = multiplyConjugate(Complex<N>{a.re - b.im, a.im + b.re}, r.root);
}

// And back: to the values i and i + quarter of their transform, whose parts are exchanged.
template <int N>
VEK_INLINE void join(const Complex<N> (&x)[4], const RootAndSquare<N>& r, Complex<N>& a, Complex<N>& b) {
  const Complex<N> second = multiply(x[1], r.root), third = multiply(x[2], r.square);
  const Complex<N> fourth = multiplyConjugate(x[3], r.root), odd = second - fourth;
  const Complex<N> even = x[0] - third;
  a = exchanged<true>((x[0] + third) + (second + fourth));
  b = {even.im - odd.re, even.re + odd.im};
}

}  // namespace

Chirp::Chirp(int32_t length, const float* tables)
    : length_(length), quarter_(quickLength(2 * length - 1) / 4, tables, true), tableSize_(quarter_.tableSize()) {
  const auto take = [&](size_t values) {
    const size_t start = tableSize_;
    tableSize_ += 2 * values;
    return tables ? tables + start : nullptr;
  };
  roots_ = take(rootCount());
  chirp_ = take(length);
  spectrum_ = take(paddedLength());
}

// Those of value i in all lanes, or of values i to i + 3. The square of a root is the one of twice its index, or a
// quarter turn from the one that much before it.
template <int N, bool isSame>
VEK_INLINE auto Chirp::rootsOf(int32_t i) const {
  const bool isTurned = 2 * (i / 4 * 4) >= quarter();
  const float* const root = roots_ + 2 * (size_t)i;
  const float* const square = root + 2 * (ptrdiff_t)(i - (isTurned ? quarter() : 0));
  RootAndSquare<N> r;
  if constexpr (isSame) r = {inAllLanes<N>(root), inAllLanes<N>(square)};
  else r = {loadFour(root), loadEvenFour(square)};
  if (isTurned) r.square = turned(r.square);
  return r;
}

void Chirp::fill(float* tables) const {
  const Chirp filled(length_, tables);
  quarter_.fill(tables);
  float* const roots = tables + (filled.roots_ - tables);
  float* const chirp = tables + (filled.chirp_ - tables);
  float* const spectrum = tables + (filled.spectrum_ - tables);
  for (int32_t i = 0; i < rootCount(); ++i) writeRoot(i, paddedLength(), roots + 2 * (size_t)i);
  for (int64_t i = 0; i < length_; ++i) writeRoot(i * i % (2ll * length_), 2ll * length_, chirp + 2 * i);

  // The conjugate chirp lies around index 0.
  const auto value = [&](int64_t i) {
    i = std::min(i, paddedLength() - i);
    return i < length_ ? conjugate(Complex<1>::load(chirp + 2 * i)) * (1.0f / (float)paddedLength()) : Complex<1>{};
  };
  for (int32_t i = 0; i < quarter(); ++i) {
    const Complex<1> a = value(i), b = value(i + quarter()), c = value(i + 2ll * quarter());
    const Complex<1> d = value(i + 3ll * quarter());
    const RootAndSquare<1> root = filled.rootsOf<1, true>(i);
    Complex<1> even[4], odd[4];
    split(a + c, b + d, root, even);
    split(a - c, b - d, root, odd);
    for (int k = 0; k < 4; ++k) {
      const Complex<1>& x = k % 2 ? odd[k] : even[k];
      store(spectrum + 8 * (size_t)i + k, x.re);
      store(spectrum + 8 * (size_t)i + 4 + k, x.im);
    }
  }
  filled.quarter_.transform<4>(spectrum);
}

// --- One row, whose quarters are in the lanes ---------------------------------------------------------------------

namespace {

// Four values of a row that has `count` left, and zeros beyond its end.
VEK_INLINE Complex<4> loadUpTo(int32_t count, const float* from) {
  if (count >= 4) return loadFour(from);
  float values[8] = {};
  std::copy_n(from, 2 * std::max(count, 0), values);
  return loadFour(values);
}
VEK_INLINE void storeUpTo(int32_t count, float* to, const Complex<4>& x) {
  if (count >= 4) return storeFour(to, x);
  float values[8];
  storeFour(values, x);
  std::copy_n(values, 2 * std::max(count, 0), to);
}

}  // namespace

template <bool inverse>
void Chirp::transformRow(const float* from, float* to, float factor, float* memory) const {
  // Behind the chirp come numbers of the next table, for zeros.
  const auto chirp = [&](int32_t i) { return loadFour(chirp_ + 2 * (size_t)i); };
  const auto get = [&](int32_t i) {
    return multiply(exchanged<inverse>(loadUpTo(length_ - i, from + 2 * (size_t)i)), chirp(i));
  };
  const auto put = [&](int32_t i, const Complex<4>& x) {
    storeUpTo(length_ - i, to + 2 * (size_t)i, exchanged<inverse>(multiply(x, chirp(i)) * factor));
  };
  const int32_t quarter = this->quarter();
  for (int32_t i = 0; i < quarter; i += 4) {
    Complex<4> x[4];
    split(get(i), get(i + quarter), rootsOf<4, false>(i), x);
    transpose(x);
    for (int k = 0; k < 4; ++k) x[k].store(memory + 8 * (size_t)(i + k));
  }
  quarter_.thereAndBack(memory, [=, this](float* data, int32_t count) {
    const float* by = spectrum_ + (data - memory);
    for (; count > 0; --count, data += 8, by += 8)
      multiply(Complex<4>::load(data), Complex<4>::load(by)).store<true>(data);
  });
  for (int32_t i = 0; i < quarter; i += 4) {
    Complex<4> x[4], a, b;
    for (int k = 0; k < 4; ++k) x[k] = Complex<4>::load(memory + 8 * (size_t)(i + k));
    transpose(x);
    join(x, rootsOf<4, false>(i), a, b);
    put(i, a);
    put(i + quarter, b);
  }
}

template <bool inverse>
void Chirp::transformRows(Image<const float> in, Image<float> out, int count, float factor, float* memory) const {
  for (int y = 0; y < count; ++y) transformRow<inverse>(in.row(y), out.row(y), factor, memory);
}
template void Chirp::transformRows<false>(Image<const float>, Image<float>, int, float, float*) const;
template void Chirp::transformRows<true>(Image<const float>, Image<float>, int, float, float*) const;

template <>
void Chirp::transform<1>(float* data) const { transformRow<false>(data, data, 1, data + 2 * (size_t)length_); }

// --- Four sequences, whose quarters lie one behind the other --------------------------------------------------------

template <class Get, class Put>
VEK_INLINE void Chirp::transformLanes(const Get& get, const Put& put, float* memory) const {
  const int32_t quarter = this->quarter();
  const auto chirp = [&](int32_t i) { return inAllLanes<4>(chirp_ + 2 * (size_t)i); };
  const auto at = [=](int32_t i, int k) { return memory + 8 * (i + (size_t)quarter * k); };
  for (int32_t i = 0; i < quarter; ++i) {
    const int32_t next = i + quarter;
    const Complex<4> zero = {broadcast<4>(0.0f), broadcast<4>(0.0f)};
    Complex<4> x[4];
    split(multiply(get(i), chirp(i)), multiply(next < length_ ? get(next) : zero, chirp(next)), rootsOf<4, true>(i), x);
    for (int k = 0; k < 4; ++k) x[k].store(at(i, k));
  }
  for (int k = 0; k < 4; ++k) {
    quarter_.thereAndBack(at(0, k), [=, this](float* data, int32_t count) {
      const float* by = spectrum_ + (data - at(0, k)) + k;
      for (; count > 0; --count, data += 8, by += 8)
        multiply(Complex<4>::load(data), {broadcast<4>(by[0]), broadcast<4>(by[4])}).template store<true>(data);
    });
  }
  for (int32_t i = 0; i < quarter; ++i) {
    Complex<4> x[4], a, b;
    for (int k = 0; k < 4; ++k) x[k] = Complex<4>::load(at(i, k));
    join(x, rootsOf<4, true>(i), a, b);
    put(i, multiply(a, chirp(i)));
    if (i + quarter < length_) put(i + quarter, multiply(b, chirp(i + quarter)));
  }
}

template <bool inverse>
void Chirp::transformColumns(const FourColumns<const float>* in, const FourColumns<float>* out, int count, float factor,
                             float* memory) const {
  for (int i = 0; i < count; ++i)
    transformLanes([=](int32_t k) { return exchanged<inverse>(in[i].pair(k)); },
                   [=](int32_t k, const Complex<4>& x) { out[i].setPair(k, exchanged<inverse>(x * factor)); }, memory);
}
template void Chirp::transformColumns<false>(const FourColumns<const float>*, const FourColumns<float>*, int, float,
                                             float*) const;
template void Chirp::transformColumns<true>(const FourColumns<const float>*, const FourColumns<float>*, int, float,
                                            float*) const;

template <>
void Chirp::transform<4>(float* data) const {
  transformLanes([=](int32_t i) { return Complex<4>::load(data + 8 * (size_t)i); },
                 [=](int32_t i, const Complex<4>& x) { x.store(data + 8 * (size_t)i); }, data);
}

}  // namespace vek
