#include "transform/axis.h"

#include <bit>
#include <cmath>

#include "frame/c_math.h"

namespace vek {

namespace {

// Powers of two from here on have no room for all roots of the split.
constexpr int32_t longAxis = 1 << 20;

}  // namespace

Axis::Axis(AxisKind kind, int32_t length, const float* tables)
    : kind_(kind), length_(length),
      plan_(kind != AxisKind::complex && length % 2 == 0 ? length / 2 : length, tables), tableSize_(plan_.tableSize()),
      scaleOfMean_((float)(1 / std::sqrt((double)length))) {
  const auto take = [&](size_t values) -> const float* {
    const size_t start = tableSize_;
    tableSize_ += 2 * values;
    return tables && values > 0 ? tables + start : nullptr;
  };
  const bool isSplit = kind != AxisKind::complex && length % 2 == 0;
  const bool isLong = isSplit && length >= longAxis && std::has_single_bit((uint32_t)length);
  splitRoots_ = take(!isSplit ? 0 : isLong ? 1024 : length / 4 + 1);
  coarseRoots_ = take(isLong ? length / 4096 + 1 : 0);
  cosineRoots_ = take(kind == AxisKind::cosine ? length / 2 + 1 : 0);
}

void Axis::fill(float* tables, float* memory) const {
  plan_.fill(tables, memory);
  const Axis axis(kind_, length_, tables);
  // Roots from `from` up to the table that follows.
  const auto write = [&](const float* from, size_t count, int64_t distance, int64_t n) {
    float* to = tables + (from - tables);
    for (size_t k = 0; k < count; ++k, to += 2) writeRoot(distance * (int64_t)k, n, to);
  };
  if (axis.coarseRoots_) {
    write(axis.splitRoots_, 1024, 1, length_);
    write(axis.coarseRoots_, length_ / 4096 + 1, 1024, length_);
  } else if (axis.splitRoots_) {
    write(axis.splitRoots_, length_ / 4 + 1, 1, length_);
  }
  if (axis.cosineRoots_) {
    const double scale = 1 / std::sqrt(2.0 * length_), angle = 1.57079632679489661923 / length_;
    float* to = tables + (axis.cosineRoots_ - tables);
    for (int32_t k = 0; k <= length_ / 2; ++k, to += 2) {
      to[0] = (float)(scale * c_math::cos(angle * k));
      to[1] = (float)(-scale * c_math::sin(angle * k));
    }
  }
}

// --- Rows of real values ------------------------------------------------------------------------------------------

namespace {

// Four complex values from the last one back.
VEK_INLINE Complex<4> loadReversed(const float* from) {
  const __m128 a = load<4>(from).v, b = load<4>(from + 4).v;
  return {{_mm_shuffle_ps(b, a, _MM_SHUFFLE(0, 2, 0, 2))}, {_mm_shuffle_ps(b, a, _MM_SHUFFLE(1, 3, 1, 3))}};
}
VEK_INLINE void storeReversed(float* to, const Complex<4>& z) { storeFour(to, {reversed(z.re), reversed(z.im)}); }

}  // namespace

// f(k) for values k to k + 3 of the pairs' spectrum and those that mirror them, which are split and merged as single
// ones are. The last may come twice.
template <class F>
VEK_INLINE void Axis::forPairs(const F& f) const {
  const int32_t last = pairsOf(length_ / 2);
  for (int32_t k = 1; k <= last; k += 4) f(std::min(k, last - 3));
}

void Axis::forwardRealRows(Image<const float> in, Image<float> out, int count, float factor, float* memory) const {
  const int32_t half = length_ / 2;
  float* const spectra = memory + plan_.memorySize(count);
  const Image<float> pairs = {spectra, (ptrdiff_t)sizeof(float) * length_};
  plan_.transformRows<false>(in, pairs, count, 1, memory);
  factor *= 0.5f;
  for (int y = 0; y < count; ++y) {
    const float* const from = pairs.row(y);
    float* const to = out.row(y) - 1;  // value k goes to 2 * k
    forPairs([&](int32_t k) {
      const auto a = loadFour(from + 2 * k), b = loadReversed(from + 2 * (half - k - 3));
      const auto re = a.re + b.re, im = a.im - b.im;
      const auto turned = multiply(Complex<4>{a.re - b.re, a.im + b.im}, loadFour(splitRoots_ + 2 * k));
      storeFour(to + 2 * k, Complex<4>{re + turned.im, im - turned.re} * factor);
      storeReversed(to + 2 * (half - k - 3), {(re - turned.im) * factor, (im + turned.re) * -factor});
    });
    if (half % 2 == 0) (conjugate(Complex<1>::load(from + half)) * 2 * factor).store(to + half);
    const auto first = Complex<1>::load(from) * 2;
    store(to + 1, (first.re + first.im) * factor);
    store(to + length_, (first.re - first.im) * factor);
  }
}

void Axis::inverseRealRows(Image<const float> in, Image<float> out, int count, float factor, float* memory) const {
  const int32_t half = length_ / 2;
  float* const spectra = memory + plan_.memorySize(count);
  const Image<float> pairs = {spectra, (ptrdiff_t)sizeof(float) * length_};
  for (int y = 0; y < count; ++y) {
    const float* const from = in.row(y) - 1;
    float* const to = pairs.row(y);
    forPairs([&](int32_t k) {
      const auto a = loadFour(from + 2 * k), b = loadReversed(from + 2 * (half - k - 3));
      const auto re = a.re + b.re, im = a.im - b.im;
      const auto turned = multiplyConjugate(Complex<4>{a.re - b.re, a.im + b.im}, loadFour(splitRoots_ + 2 * k));
      storeFour(to + 2 * k, {re - turned.im, im + turned.re});
      storeReversed(to + 2 * (half - k - 3), {re + turned.im, turned.re - im});
    });
    const auto first = load<1>(from + 1), last = load<1>(from + length_);
    Complex<1>{first + last, first - last}.store(to);
    if (half % 2 == 0) (conjugate(Complex<1>::load(from + half)) * 2).store(to + half);
  }
  plan_.transformRows<true>(pairs, out, count, factor, memory);
}

}  // namespace vek
