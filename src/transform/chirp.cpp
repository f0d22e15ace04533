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

VEK_INLINE void transposeFour(Complex<4> (&x)[4]) {
  Lanes<float, 4> re[] = {x[0].re, x[1].re, x[2].re, x[3].re}, im[] = {x[0].im, x[1].im, x[2].im, x[3].im};
  transpose(re);
  transpose(im);
  VEK_UNROLL
  for (int i = 0; i < 4; ++i) x[i] = {re[i], im[i]};
}

}  // namespace

Chirp::Chirp(int32_t length, const float* tables)
    : length_(length), quarter_(quickLength(2 * length - 1) / 4, tables, false), tableSize_(quarter_.tableSize()) {
  const auto take = [&](size_t values) {
    const size_t start = tableSize_;
    tableSize_ += 2 * values;
    return tables ? tables + start : nullptr;
  };
  roots_ = take(quarter() + 7);
  chirp_ = take(length);
  spectrum_ = take(paddedLength());
}

// Of value i in all lanes, or of values i to i + 3. Their squares come at twice the index, a quarter turn less from the
// second half on.
template <int N, bool isSame>
VEK_INLINE auto Chirp::rootsOf(int32_t i) const {
  const bool isTurned = 2 * i >= quarter();
  const float *const root = roots_ + 2 * (size_t)i, *const square = roots_ + 4 * (size_t)i - (isTurned ? 2 * quarter() : 0);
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
  for (int32_t i = 0; i < quarter() + 7; ++i) writeRoot(i, paddedLength(), roots + 2 * (size_t)i);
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

template <bool inverse>
void Chirp::transformRow(const float* from, float* to, float factor, float* memory) const {
  const auto four = [&](int32_t i) {
    float rest[8] = {};
    if (i + 4 > length_) std::copy(from + 2 * (size_t)std::min(i, length_), from + 2 * (size_t)length_, rest);
    const Complex<4> x = exchanged<inverse>(loadFour(i + 4 > length_ ? rest : from + 2 * (size_t)i));
    return multiply(x, loadFour(chirp_ + 2 * (size_t)i));
  };
  for (int32_t i = 0; i < quarter(); i += 4) {
    Complex<4> x[4];
    split(four(i), four(i + quarter()), rootsOf<4, false>(i), x);
    transposeFour(x);
    for (int k = 0; k < 4; ++k) x[k].store(memory + 8 * (size_t)(i + k));
  }
  quarter_.thereAndBack(memory, [=, this](float* data, int32_t count) {
    const float* spectrum = spectrum_ + (data - memory);
    for (; count > 0; --count, data += 8, spectrum += 8)
      multiply(Complex<4>::load(data), Complex<4>::load(spectrum)).store<true>(data);
  });
  const auto put = [&](int32_t i, const Complex<4>& x) {
    const Complex<4> result = exchanged<inverse>(multiply(x, loadFour(chirp_ + 2 * (size_t)i)) * factor);
    if (i + 4 <= length_) return storeFour(to + 2 * (size_t)i, result);
    float rest[8];
    storeFour(rest, result);
    std::copy_n(rest, 2 * std::max(0, length_ - i), to + 2 * (size_t)i);
  };
  for (int32_t i = 0; i < quarter(); i += 4) {
    Complex<4> x[4], a, b;
    for (int k = 0; k < 4; ++k) x[k] = Complex<4>::load(memory + 8 * (size_t)(i + k));
    transposeFour(x);
    join(x, rootsOf<4, false>(i), a, b);
    put(i, a);
    put(i + quarter(), b);
  }
}

template <class Get, class Put>
VEK_INLINE void Chirp::transformLanes(const Get& get, const Put& put, float* memory) const {
  const auto chirp = [&](int32_t i) { return inAllLanes<4>(chirp_ + 2 * (size_t)i); };
  const size_t distance = 8 * (size_t)quarter();
  for (int32_t i = 0; i < quarter(); ++i) {
    const int32_t next = i + quarter();
    const Complex<4> zero = {broadcast<4>(0.0f), broadcast<4>(0.0f)};
    Complex<4> x[4];
    split(multiply(get(i), chirp(i)), next < length_ ? multiply(get(next), chirp(next)) : zero,
          rootsOf<4, true>(i), x);
    for (int k = 0; k < 4; ++k) x[k].store(memory + 8 * (size_t)i + distance * k);
  }
  for (int k = 0; k < 4; ++k) {
    float* const start = memory + distance * k;
    quarter_.thereAndBack(start, [=, this](float* data, int32_t count) {
      const float* spectrum = spectrum_ + (data - start) + k;
      for (; count > 0; --count, data += 8, spectrum += 8) {
        const Complex<4> by = {broadcast<4>(spectrum[0]), broadcast<4>(spectrum[4])};
        multiply(Complex<4>::load(data), by).store<true>(data);
      }
    });
  }
  for (int32_t i = 0; i < quarter(); ++i) {
    Complex<4> x[4], a, b;
    for (int k = 0; k < 4; ++k) x[k] = Complex<4>::load(memory + 8 * (size_t)i + distance * k);
    join(x, rootsOf<4, true>(i), a, b);
    put(i, multiply(a, chirp(i)));
    if (i + quarter() < length_) put(i + quarter(), multiply(b, chirp(i + quarter())));
  }
}

template <>
void Chirp::transform<1>(float* data) const { transformRow<false>(data, data, 1, data + 2 * (size_t)length_); }

template <>
void Chirp::transform<4>(float* data) const {
  transformLanes([=](int32_t i) { return Complex<4>::load(data + 8 * (size_t)i); },
                 [=](int32_t i, const Complex<4>& x) { x.store(data + 8 * (size_t)i); }, data);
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

template <bool inverse>
void Chirp::transformRows(Image<const float> in, Image<float> out, int count, float factor, float* memory) const {
  for (int y = 0; y < count; ++y) transformRow<inverse>(in.row(y), out.row(y), factor, memory);
}
template void Chirp::transformRows<false>(Image<const float>, Image<float>, int, float, float*) const;
template void Chirp::transformRows<true>(Image<const float>, Image<float>, int, float, float*) const;

}  // namespace vek
