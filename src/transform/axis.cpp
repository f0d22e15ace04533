/*
 * Lays out and fills the tables of roots for one axis, and transforms whole rows with them. Cosine
 * rows are reordered and handed to the real ones. Real rows of even length pass through the plan
 * as half as many complex values, while two rows of odd length travel as the parts of a single
 * complex one. An axis made without tables tells their size; after fill(), one made with them can
 * transform. Scratch memory is shared out from the front, each method passing on what it does not
 * use itself.
 */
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
  // Reserves room for complex values and counts it even without tables, which is how sizes are
  // asked. The order of the calls below fixes the layout after the plan's part. Null stands for a
  // table that is absent.
  const auto take = [&](size_t values) -> const float* {
    const size_t start = tableSize_;
    tableSize_ += 2 * values;
    return tables && values > 0 ? tables + start : nullptr;
  };
  const bool isSplit = kind != AxisKind::complex && length % 2 == 0;
  // A long axis keeps 1024 fine roots and one coarse root for every 1024 of the quarter: at 2^20
  // that is 1024 + 256 instead of 262144.
  const bool isLong = isSplit && length >= longAxis && std::has_single_bit((uint32_t)length);
  splitRoots_ = take(!isSplit ? 0 : isLong ? 1024 : length / 4);
  coarseRoots_ = take(isLong ? length / 4096 : 0);
  cosineRoots_ = take(kind == AxisKind::cosine ? length / 2 + 1 : 0);
}

void Axis::fill(float* tables) const {
  plan_.fill(tables);
  // This object may have been made without tables, so a second one finds the places by the
  // constructor's own layout. Offsets from `tables` then give pointers that can be written
  // through.
  const Axis axis(kind_, length_, tables);
  if (axis.splitRoots_) {
    float* to = tables + (axis.splitRoots_ - tables);
    // Fine roots run from 1 to 1024 and coarse ones from 0, to suit splitRoot(): k = 1024 is fine
    // 1024 times coarse 0, and k = 1025 is fine 1 times coarse 1024.
    for (int32_t k = 1; k <= (axis.coarseRoots_ ? 1024 : length_ / 4); ++k, to += 2) writeRoot(k, length_, to);
    if (axis.coarseRoots_) for (int32_t k = 0; k < length_ / 4; k += 1024, to += 2) writeRoot(k, length_, to);
  }
  if (axis.cosineRoots_) {
    // The scale is part of the roots, so that one multiplication both turns and normalises. Root 0
    // is stored too, which lets k be the index; split roots begin at 1.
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

// f(i) for values i to i + 3, from `first` up to `end`. The last may come twice.
template <class F>
VEK_INLINE void forFours(int32_t first, int32_t end, const F& f) {
  // From 1 up to 8, f gets 1 and then 4, so value 4 is done twice. Hence f must not overwrite what
  // it reads, and a range that is not empty must hold at least four values, or f would start
  // before `first`.
  for (int32_t i = first; i < end; i += 4) f(std::min(i, end - 4));
}

}  // namespace

void Axis::forwardTwoRows(Image<const float> in, Image<float> out, float factor, float* memory) const {
  float* const both = memory + plan_.rowMemorySize(1);
  forFours(0, length_, [&](int32_t i) { storeFour(both + 2 * i, {load<4>(in.row(0) + i), load<4>(in.row(1) + i)}); });
  // A stride of 0 will do, as there is just one row. Its value 0 holds the sum of the first row as
  // real part and that of the second as imaginary part.
  plan_.transformRows<false>({both, 0}, {both, 0}, 1, 1, memory);
  for (int y = 0; y < 2; ++y) storeOne(out.row(y), both[y] * factor);
  float *const first = out.row(0) - 1, *const second = out.row(1) - 1;  // value k goes to 2 * k
  forFours(1, pairsOf(length_) + 1, [&](int32_t k) {
    // Values k and length - k together separate the rows: half their sum, one conjugated, belongs
    // to the first, and half their difference, turned, to the second. With length 9 and k = 1, b
    // holds values 8, 7, 6 and 5.
    const auto a = loadFour(both + 2 * k), b = conjugate(loadReversed(both + 2 * (length_ - k - 3)));
    storeFour(first + 2 * k, (a + b) * 0.5f * factor);
    storeFour(second + 2 * k, turned(a - b) * 0.5f * factor);
  });
}

void Axis::inverseTwoRows(Image<const float> in, Image<float> out, float factor, float* memory) const {
  float* const both = memory + plan_.rowMemorySize(1);
  const float *const first = in.row(0) - 1, *const second = in.row(1) - 1;
  for (int y = 0; y < 2; ++y) both[y] = loadOne(in.row(y));
  forFours(1, pairsOf(length_) + 1, [&](int32_t k) {
    // b is the second spectrum times i, so a + b is value k of both rows together, and the
    // conjugate of a - b is value length - k.
    const auto a = loadFour(first + 2 * k), b = conjugate(turned(conjugate(loadFour(second + 2 * k))));
    storeFour(both + 2 * k, a + b);
    storeReversed(both + 2 * (length_ - k - 3), conjugate(a - b));
  });
  plan_.transformRows<true>({both, 0}, {both, 0}, 1, factor, memory);
  forFours(0, length_, [&](int32_t i) {
    const auto values = loadFour(both + 2 * i);
    store(out.row(0) + i, values.re);
    store(out.row(1) + i, values.im);
  });
}

void Axis::forwardRealRows(Image<const float> in, Image<float> out, int count, float factor, float* memory) const {
  // Odd lengths cannot be halved. Apart from a pair of rows, only the row at in.data is
  // transformed, so count must be 1 or 2 here.
  if (!isEven()) {
    if (count == 2) return forwardTwoRows(in, out, factor, memory);
    const OneSequence<const float> row = {in.data, 4, 8};
    const OneSequence<float> to = {out.data, 4, 8};
    return forwardReal(AsParts{row, row, true}, AsParts{to, to, true}, factor, memory);
  }
  const int32_t half = length_ / 2;
  float* const spectra = memory + plan_.rowMemorySize(count);
  const Image<float> pairs = {spectra, (ptrdiff_t)sizeof(float) * length_};
  plan_.transformRows<false>(in, pairs, count, 1, memory);
  // The split below yields twice the spectrum, which this makes up for.
  factor *= 0.5f;
  for (int y = 0; y < count; ++y) {
    const float* const from = pairs.row(y);
    float* const to = out.row(y) - 1;  // value k goes to 2 * k
    // Each step gives values k and half - k. With length 32, fours start at 1 and 4 and fill 1 to
    // 7 and 15 down to 9; value 8 is its own partner, and 0 and 16 both come from value 0 of the
    // pairs.
    forFours(1, pairsOf(half) + 1, [&](int32_t k) {
      const auto a = loadFour(from + 2 * k), b = loadReversed(from + 2 * (half - k - 3));
      const auto re = a.re + b.re, im = a.im - b.im;
      const auto turned = multiply(Complex<4>{a.re - b.re, a.im + b.im}, splitRoot<4, true>(k));
      storeFour(to + 2 * k, Complex<4>{re + turned.im, im - turned.re} * factor);
      storeReversed(to + 2 * (half - k - 3), {(re - turned.im) * factor, (im + turned.re) * -factor});
    });
    // In the middle the split root is -i, which leaves just the conjugate. An odd half has no such
    // value.
    if (half % 2 == 0) (conjugate(Complex<1>::load(from + half)) * 2 * factor).store(to + half);
    // The first and last values of the spectrum are real, so they are stored as single floats at
    // the two ends of the row.
    const auto first = Complex<1>::load(from) * 2;
    store(to + 1, (first.re + first.im) * factor);
    store(to + length_, (first.re - first.im) * factor);
  }
}

void Axis::inverseRealRows(Image<const float> in, Image<float> out, int count, float factor, float* memory) const {
  if (!isEven()) {
    if (count == 2) return inverseTwoRows(in, out, factor, memory);
    const OneSequence<const float> row = {in.data, 4, 8};
    const OneSequence<float> to = {out.data, 4, 8};
    return inverseReal(AsParts{row, row, true}, AsParts{to, to, true}, factor, memory);
  }
  const int32_t half = length_ / 2;
  float* const spectra = memory + plan_.rowMemorySize(count);
  const Image<float> pairs = {spectra, (ptrdiff_t)sizeof(float) * length_};
  for (int y = 0; y < count; ++y) {
    const float* const from = in.row(y) - 1;
    float* const to = pairs.row(y);
    forFours(1, pairsOf(half) + 1, [&](int32_t k) {
      const auto a = loadFour(from + 2 * k), b = loadReversed(from + 2 * (half - k - 3));
      const auto re = a.re + b.re, im = a.im - b.im;
      // Undoes the forward split with conjugate roots. The spectrum comes out twice as large, as
      // an inverse of the full length needs when only half as many values are summed; so `factor`
      // is not halved here.
      const auto turned = multiplyConjugate(Complex<4>{a.re - b.re, a.im + b.im}, splitRoot<4, true>(k));
      storeFour(to + 2 * k, {re - turned.im, im + turned.re});
      storeReversed(to + 2 * (half - k - 3), {re + turned.im, turned.re - im});
    });
    const auto first = load<1>(from + 1), last = load<1>(from + length_);
    Complex<1>{first + last, first - last}.store(to);
    if (half % 2 == 0) (conjugate(Complex<1>::load(from + half)) * 2).store(to + half);
  }
  plan_.transformRows<true>(pairs, out, count, factor, memory);
}

// --- Rows of cosine transforms ------------------------------------------------------------------------------------

void Axis::forwardCosineRows(Image<const float> in, Image<float> out, int count, float* memory) const {
  const int32_t half = length_ / 2;
  const Image<float> values = {memory, (ptrdiff_t)sizeof(float) * length_};
  for (int y = 0; y < count; ++y) {
    const float* const from = in.row(y);
    float* const to = values.row(y);
    // Even indices go to the front and odd ones to the back in reverse: 0 1 2 3 4 5 6 7 becomes 0
    // 2 4 6 7 5 3 1. This needs an even length.
    forFours(0, half, [&](int32_t i) {
      const auto pairs = loadFour(from + 2 * i);
      store(to + i, pairs.re);
      store(to + length_ - i - 4, reversed(pairs.im));
    });
  }
  // The roots hold 1 / sqrt(2 length), but results need sqrt(2 / length), hence the factor 2.
  // Values 0 and half, which skip the roots, take it back with 0.5f below.
  forwardRealRows(values, values, count, 2, memory + (size_t)length_ * count);
  for (int y = 0; y < count; ++y) {
    const float* const from = values.row(y) - 1;  // value k comes from 2 * k
    float* const to = out.row(y);
    forFours(1, half, [&](int32_t k) {
      // One product gives two results: its real part is result k, and its negated imaginary part
      // is result length - k.
      const auto value = conjugate(multiply(loadFour(from + 2 * k), loadFour(cosineRoots_ + 2 * k)));
      store(to + k, value.re);
      store(to + length_ - k - 3, reversed(value.im));
    });
    storeOne(to, from[1] * (scaleOfMean_ * 0.5f));
    storeOne(to + half, from[length_] * (scaleOfMean_ * 0.5f));
  }
}

void Axis::inverseCosineRows(Image<const float> in, Image<float> out, int count, float* memory) const {
  const int32_t half = length_ / 2;
  const Image<float> values = {memory, (ptrdiff_t)sizeof(float) * length_};
  for (int y = 0; y < count; ++y) {
    const float* const from = in.row(y);
    float* const to = values.row(y) - 1;  // value k goes to 2 * k
    forFours(1, half, [&](int32_t k) {
      // Results k and length - k become the parts of one value again, from which the root restores
      // value k of the spectrum.
      const Complex<4> value = {load<4>(from + k), reversed(load<4>(from + length_ - k - 3))};
      storeFour(to + 2 * k, conjugate(multiply(value, loadFour(cosineRoots_ + 2 * k))));
    });
    to[1] = loadOne(from) * scaleOfMean_;
    to[length_] = loadOne(from + half) * scaleOfMean_;
  }
  inverseRealRows(values, values, count, 1, memory + (size_t)length_ * count);
  for (int y = 0; y < count; ++y) {
    const float* const from = values.row(y);
    float* const to = out.row(y);
    // Puts the values back in order: the front half fills the even indices, and the back half,
    // read from its end, the odd ones.
    forFours(0, half, [&](int32_t i) {
      storeFour(to + 2 * i, {load<4>(from + i), reversed(load<4>(from + length_ - i - 4))});
    });
  }
}

}  // namespace vek
