/*
 * Transforms complex sequences, also of lengths with large prime factors. Lengths with small
 * factors go through passes of one radix each, after which four parts, if there are any, are
 * joined; for the others the values are multiplied by a chirp, padded with zeros and convolved by
 * two transforms of a friendlier length. The constructor chooses padding and factors and deals out
 * one table, which fill() writes in the same order and which has to be filled before a transform
 * runs. Values in memory end up in the order that Places walks through, those of images in their
 * natural one.
 */
#include "transform/plan.h"

#include <algorithm>
#include <bit>

#include "frame/c_math.h"
#include "frame/lanes.h"
#include "transform/block_sizes.h"
#include "transform/sequences.h"

namespace vek {

namespace {

// --- Transforms of a few values, in their order -------------------------------------------------------------------

template <int N>
VEK_INLINE void transform2(Complex<N>& a, Complex<N>& b) {
  const Complex<N> sum = a + b;
  b = a - b;
  a = sum;
}

// The parts of exp(2 pi i k / P), for k up to P / 2.
template <int P>
inline constexpr float cosines[] = {0};
template <int P>
inline constexpr float sines[] = {0};
// Half of the circle is enough: the cosine for turn P - k is that for k, and the sine is its
// negative. So 7 has four entries, and turn 5 is read from entry 2.
template <> inline constexpr float cosines<7>[] = {1, 0.623489802f, -0.222520934f, -0.900968868f};
template <> inline constexpr float sines<7>[] = {0, 0.781831482f, 0.974927912f, 0.433883739f};
template <> inline constexpr float cosines<11>[] = {1, 0.841253533f, 0.415415013f, -0.142314838f, -0.654860734f,
                                                    -0.959492974f};
template <> inline constexpr float sines<11>[] = {0, 0.540640817f, 0.909631995f, 0.989821442f, 0.755749574f,
                                                  0.281732557f};
template <> inline constexpr float cosines<13>[] = {1, 0.885456026f, 0.568064747f, 0.12053668f, -0.354604887f,
                                                    -0.748510748f, -0.970941817f};
template <> inline constexpr float sines<13>[] = {0, 0.464723172f, 0.822983866f, 0.992708874f, 0.935016243f,
                                                  0.663122658f, 0.239315664f};

// Odd lengths: values k and P - k come from the same sums over the sums and differences of inputs i and P - i.
template <int P, int N>
VEK_INLINE void transformOdd(Complex<N> (&x)[P]) {
  constexpr int half = P / 2;
  Complex<N> total = x[0];
  VEK_UNROLL
  for (int i = 1; i <= half; ++i) {
    // From here on x[1] to x[half] hold the sums, and x[P - i] the differences.
    transform2(x[i], x[P - i]);
    total = total + x[i];
  }
  Complex<N> result[P];
  VEK_UNROLL
  for (int k = 1; k <= half; ++k) {
    Complex<N> even = x[0], odd = {};
    VEK_UNROLL
    for (int i = 1; i <= half; ++i) {
      // With P = 7, i = 2 and k = 3 the turn is 6, which reads entry 1 of the cosines and entry 1
      // of the sines, negated.
      const int turn = i * k % P;
      const float cosine = cosines<P>[std::min(turn, P - turn)];
      const float sine = turn <= half ? sines<P>[turn] : -sines<P>[P - turn];
      even = even + x[i] * cosine;
      odd = i == 1 ? x[P - 1] * sine : odd + x[P - i] * sine;
    }
    result[k] = even + turned(odd);
    result[P - k] = even - turned(odd);
  }
  x[0] = total;
  VEK_UNROLL
  for (int k = 1; k < P; ++k) x[k] = result[k];
}

// Arrays on the stack, here and in runOddPass(), have room for this many values, so no radix may
// be larger.
constexpr int32_t longestRadix = 149;

// Any odd length, with its roots of unity.
template <int N>
void transformOdd(Complex<N>* x, int32_t length, const float* roots) {
  const int32_t half = length / 2;
  Complex<N> total = x[0], result[longestRadix];
  for (int32_t i = 1; i <= half; ++i) {
    transform2(x[i], x[length - i]);
    total = total + x[i];
  }
  for (int32_t k = 1; k <= half; ++k) {
    Complex<N> even = x[0], odd = {broadcast<N>(0.0f), broadcast<N>(0.0f)};
    // `turn` is i * k modulo the length, kept up by adding k. As k is at most half the length, one
    // subtraction is enough to bring it back.
    for (int32_t i = 1, turn = k; i <= half; ++i) {
      even = even + x[i] * roots[2 * turn];
      // The table has forward roots, whose imaginary parts are the sines negated. Subtracting
      // therefore gives the same sums as in the transform above.
      odd = odd - x[length - i] * roots[2 * turn + 1];
      turn += k;
      if (turn >= length) turn -= length;
    }
    result[k] = even + turned(odd);
    result[length - k] = even - turned(odd);
  }
  x[0] = total;
  std::copy(result + 1, result + length, x + 1);
}

// --- Passes -------------------------------------------------------------------------------------------------------

// Blocks of R * span elements become R blocks of `span`. An element is as many values as go `together`, with the same
// factors.
struct Pass {
  int32_t span, blocks, together;
  const float* twiddles;   // R - 1 for each column
  // It is 2 * (R - 1) where each pass has a table of its own. A large plan has one table for its
  // passes: with 32 values in all, a block of 8 takes every fourth root, a step of 8 floats.
  ptrdiff_t twiddleStep;   // floats from one column to the next
};

// Values in a transform's memory.
template <int N>
struct InMemory {
  const float* data;
  VEK_INLINE Complex<N> operator()(size_t i) const { return Complex<N>::load(data + 2 * N * i); }
};

template <bool isExchanged, int N>
VEK_INLINE Complex<N> exchanged(const Complex<N>& z) {
  // A forward transform between two such exchanges is the inverse one, unscaled, so the inverse
  // needs no roots of its own.
  if constexpr (isExchanged) return {z.im, z.re};
  else return z;
}

// The transform of values from get(i), which are multiplied by roots before it or behind it, if there are any. Sums are
// in an order in which eight registers do for most of them.
template <int R, int N, bool rootsFirst, class Get, class Put>
VEK_INLINE void combine(const Get& get, const Complex<N>* roots, const Put& put) {
  // For each R all inputs are read before the first output is put, so that `get` and `put` may
  // refer to the same memory. The factor of value 0 is 1 and is not in `roots`, hence i - 1.
  const auto value = [&](int i) { return rootsFirst && roots && i > 0 ? multiply(get(i), roots[i - 1]) : get(i); };
  const auto set = [&](int i, const Complex<N>& x) {
    put(i, !rootsFirst && roots && i > 0 ? multiply(x, roots[i - 1]) : x);
  };
  // The last steps of a transform of four: values i, i + R / 4 and so on.
  const auto setQuarters = [&](int i, const Complex<N>& sum02, const Complex<N>& difference02, const Complex<N>& sum13,
                               const Complex<N>& difference13) {
    set(i, sum02 + sum13);
    set(i + R / 2, sum02 - sum13);
    set(i + R / 4, {difference02.re + difference13.im, difference02.im - difference13.re});
    set(i + R / 4 * 3, {difference02.re - difference13.im, difference02.im + difference13.re});
  };
  if constexpr (R == 4) {
    // The inputs 0, 1, 0, 0 make sum13 and difference13 1 and the other two 0, so the outputs are
    // 1, -i, -1 and i, the powers of -i.
    const Complex<N> a = value(0), c = value(2), sum02 = a + c, difference02 = a - c;
    const Complex<N> b = value(1), d = value(3), sum13 = b + d, difference13 = b - d;
    setQuarters(0, sum02, difference02, sum13, difference13);
  } else if constexpr (R == 3) {
    // The sine of 120 degrees is 0.866, and its cosine is the -0.5 that goes into `middle`.
    const Complex<N> b = value(1), c = value(2), sum = b + c, turned = (b - c) * 0.866025404f;
    const Complex<N> a = value(0), middle = a - sum * 0.5f;
    set(0, a + sum);
    set(1, {middle.re + turned.im, middle.im - turned.re});
    set(2, {middle.re - turned.im, middle.im + turned.re});
  } else if constexpr (R == 5) {
    const Complex<N> b = value(1), e = value(4), sum14 = b + e, difference14 = b - e;
    const Complex<N> c = value(2), d = value(3), sum23 = c + d, difference23 = c - d;
    // The cosines of 72 and 144 degrees, 0.309 and -0.809, are -0.25 plus and minus 0.559. So
    // `middle` and `apart` serve for both pairs of outputs: their sum is `near`, their difference
    // `far`.
    const Complex<N> sum = sum14 + sum23, apart = (sum14 - sum23) * 0.559016994f;
    const Complex<N> a = value(0), middle = a - sum * 0.25f;
    set(0, a + sum);
    const Complex<N> near = middle + apart, turned1 = difference14 * 0.951056516f + difference23 * 0.587785252f;
    set(1, {near.re + turned1.im, near.im - turned1.re});
    set(4, {near.re - turned1.im, near.im + turned1.re});
    const Complex<N> far = middle - apart, turned2 = difference14 * 0.587785252f - difference23 * 0.951056516f;
    set(2, {far.re + turned2.im, far.im - turned2.re});
    set(3, {far.re - turned2.im, far.im + turned2.re});
  } else if constexpr (R == 8) {
    // The sums lead to values 0, 2, 4 and 6, the differences to 1, 3, 5 and 7, and setQuarters()
    // finishes either half as a transform of four.
    Complex<N> sum[4], odd[4];
    VEK_UNROLL
    for (int i = 0; i < 4; ++i) {
      const Complex<N> a = value(i), b = value(i + 4);
      sum[i] = a + b;
      odd[i] = a - b;
    }
    setQuarters(0, sum[0] + sum[2], sum[0] - sum[2], sum[1] + sum[3], sum[1] - sum[3]);
    // Values 1 and 3 are turned by an eighth and by three of them, and scaled together.
    constexpr float half = 0.707106781f;
    // A value turned by an eighth is (re + im, im - re) times 0.7071. The factor waits until a and
    // b are combined, where four products are enough for both.
    const Complex<N> a = {odd[1].re + odd[1].im, odd[1].im - odd[1].re};
    const Complex<N> b = {odd[3].im - odd[3].re, odd[3].re + odd[3].im};  // the imaginary part has the other sign
    setQuarters(1, {odd[0].re + odd[2].im, odd[0].im - odd[2].re}, {odd[0].re - odd[2].im, odd[0].im + odd[2].re},
                Complex<N>{a.re + b.re, a.im - b.im} * half, Complex<N>{a.re - b.re, a.im + b.im} * half);
  } else {
    Complex<N> x[R];
    VEK_UNROLL
    for (int i = 0; i < R; ++i) x[i] = value(i);
    if constexpr (R == 2) transform2(x[0], x[1]);
    else transformOdd<R>(x);
    VEK_UNROLL
    for (int i = 0; i < R; ++i) set(i, x[i]);
  }
}

// One column of each block. Without roots, which are 1 for the first, nothing is multiplied.
template <int R, int N, bool rootsFirst, bool hasRoots>
VEK_INLINE void runColumn(const Pass& p, const Complex<N>* roots, float* at) {
  // With R = 2, span 4, together 4 and N = 1, the two inputs lie 16 values apart. After a column's
  // 4 values, 8 floats, another (32 - 4) * 2 = 56 lead to the same column of the next block.
  const size_t together = p.together, distance = p.span * together, toNextBlock = (R * distance - together) * 2 * N;
  for (int32_t block = p.blocks; block > 0; --block, at += toNextBlock) {
    for (size_t i = together; i > 0; --i, at += 2 * N) {
      combine<R, N, rootsFirst>([=](int k) { return InMemory<N>{at}(distance * k); }, hasRoots ? roots : nullptr,
                                [=](int k, const Complex<N>& x) { x.store(at + 2 * N * distance * k); });
    }
  }
}

template <int R, int N, bool rootsFirst = false>
void runPass(const Pass& pass, float* data) {
  const Pass p = pass;
  runColumn<R, N, rootsFirst, false>(p, nullptr, data);
  const float* twiddles = p.twiddles;
  for (int32_t column = 1; column < p.span; ++column) {
    twiddles += p.twiddleStep;
    Complex<N> roots[R - 1];
    VEK_UNROLL
    for (int i = 0; i < R - 1; ++i) roots[i] = inAllLanes<N>(twiddles + 2 * i);
    runColumn<R, N, rootsFirst, true>(p, roots, data += 2 * N * p.together);
  }
}

// The first pass from an image to memory: value i of source k goes to data + i * next + k * size.
struct FirstPass {
  int32_t span, together;
  const FourColumns<const float>* sources;
  int count;
  float* data;
  size_t next, size;
};

template <int R, bool inverse, bool hasRoots>
VEK_INLINE void runFirstColumn(const FirstPass& p, const Complex<4>* roots, int32_t column) {
  const size_t first = (size_t)column * p.together, distance = (size_t)p.span * p.together;
  for (size_t i = first; i < first + p.together; ++i) {
    for (int k = 0; k < p.count; ++k) {
      const FourColumns<const float> from = p.sources[k].from(i);
      float* const to = p.data + p.next * i + p.size * k;
      const ptrdiff_t fromStep = from.step * (ptrdiff_t)distance;
      const size_t toStep = p.next * distance;
      combine<R, 4, false>([=](int i) { return exchanged<inverse>(from.at(fromStep * i)); }, hasRoots ? roots : nullptr,
                           [=](int i, const Complex<4>& x) { x.store(to + toStep * i); });
    }
  }
}

template <int R, bool inverse>
void runFirstPass(const FirstPass& pass, const float* twiddles) {
  const FirstPass p = pass;
  runFirstColumn<R, inverse, false>(p, nullptr, 0);
  for (int32_t column = 1; column < p.span; ++column) {
    // This step fits tables written for each pass, not the shared one of a large plan, whose
    // transforms go through allPasses().
    twiddles += 2 * (R - 1);
    Complex<4> roots[R - 1];
    VEK_UNROLL
    for (int i = 0; i < R - 1; ++i) roots[i] = inAllLanes<4>(twiddles + 2 * i);
    runFirstColumn<R, inverse, true>(p, roots, column);
  }
}

template <int N>
void runOddPass(const Pass& p, int32_t radix, const float* rootsOfRadix, float* data) {
  const size_t distance = (size_t)2 * N * p.span * p.together;
  for (int32_t block = 0; block < p.blocks; ++block) {
    for (int32_t i = 0; i < p.span * p.together; ++i) {
      const int32_t column = i / p.together;
      const float* const twiddles = p.twiddles + column * p.twiddleStep;
      float* const at = data + block * radix * distance + (size_t)2 * N * i;
      Complex<N> x[longestRadix];
      x[0] = Complex<N>::load(at);
      for (int32_t k = 1; k < radix; ++k) x[k] = Complex<N>::load(at + k * distance);
      transformOdd(x, radix, rootsOfRadix);
      for (int32_t k = 0; k < radix; ++k) {
        if (column > 0 && k > 0) x[k] = multiply(x[k], inAllLanes<N>(twiddles + 2 * (k - 1)));
        x[k].store(at + k * distance);
      }
    }
  }
}

constexpr bool hasRoots(int32_t radix) { return radix > 13; }

}  // namespace

// --- Tables -------------------------------------------------------------------------------------------------------

void writeRoot(int64_t index, int64_t n, float* to) {
  // From the first eighth of the circle, so that roots that mirror each other are the same to the bit.
  index %= n;
  // Index 3 of 8 gives eighth 3 and rest 0. It is mirrored, so the angle is the full 45 degrees,
  // and the one quarter turn makes it 135. The index must not be negative.
  const int64_t eighth = 8 * index / n, rest = 8 * index % n;
  const bool mirrored = eighth % 2;
  const double angle = 0.78539816339744830962 * ((double)(mirrored ? n - rest : rest) / (double)n);
  float x = (float)c_math::cos(angle), y = (float)c_math::sin(angle);
  if (mirrored) std::swap(x, y);
  for (int64_t quarter = eighth / 2; quarter > 0; --quarter) {
    std::swap(x, y);
    x = -x;
  }
  to[0] = x;
  to[1] = -y;
}

void Plan::appendFactors(int32_t n) {
  // With 16 values or more a part has at least the four that are joined at a time. As parts_ is
  // set here, partLength() holds good only after this call.
  if (n % 4 == 0 && n >= 16 && !isLarge()) {
    parts_ = 4;
    n /= 4;
  }
  int twos = std::countr_zero((uint32_t)n);
  n >>= twos;
  const auto append = [&](int32_t radix) { radix_[passCount_++] = radix; };
  if (isLarge()) {
    // The padded length of a large plan is a power of two, so nothing is left behind these. pass()
    // relies on radix 2 throughout when it goes back.
    for (; twos > 0; --twos) append(2);
    return;
  }
  if (twos == 1) append(2);
  else if (twos % 2 == 1) append(8), twos -= 3;
  for (; twos >= 2; twos -= 2) append(4);
  for (int32_t d = 3; n > 1; d += 2) {
    if (d * (int64_t)d > n) d = n;
    for (; n % d == 0; n /= d) append(d);
  }
}

namespace {

// A length of at least `needed` that passes are quick with: an odd number doubled a few times. More factors of 3 and 5
// would cost precision.
int32_t quickLength(int32_t needed) {
  // What a value takes for the odd number, in tenths of the time for a doubling.
  constexpr struct { int32_t odd, time; } choices[] = {{1, 0}, {3, 21}, {5, 35}, {9, 42}, {25, 70}};
  int64_t best = 0, bestTime = INT64_MAX;
  for (const auto& [odd, time] : choices) {
    // The fewest doublings that reach `needed`, but no fewer than 4: the length is then a multiple
    // of 16 and gets the four parts that transformByParts() works with.
    const int doublings = std::max(4, (int)std::bit_width((uint32_t)(needed - 1) / odd));
    const int64_t length = (int64_t)odd << doublings, all = length * (10 * doublings + time);
    // For 301 the lengths are 512, 384, 320, 576 and 400, and their times 46080, 34944, 30400,
    // 58752 and 44000, so 320 wins, which is 5 doubled six times. At equal times the earlier
    // choice stays.
    if (all >= bestTime) continue;
    best = length;
    bestTime = all;
  }
  return (int32_t)best;
}

}  // namespace

Plan::Plan(int32_t length, const float* tables, int32_t mostQuicklyConvolved)
    : length_(length), paddedLength_(length), mostQuicklyConvolved_(mostQuicklyConvolved) {
  if (!isSmooth(length)) {
    // The convolution needs the chirp at distances from -(length - 1) to length - 1. With this
    // many places the two ends don't run into each other.
    const int32_t needed = 2 * length - 1;
    paddedLength_ = length > mostQuicklyConvolved ? std::bit_ceil((uint32_t)needed) : quickLength(needed);
  }
  appendFactors(paddedLength_);
  // Each call sets aside the next range, and fill() has to write the ranges in the order of these
  // calls. Without tables only the size adds up.
  const auto take = [&](size_t count) {
    const size_t start = tableSize_;
    tableSize_ += count;
    return tables && count > 0 ? tables + start : nullptr;
  };
  const int32_t part = partLength();
  joiningRoots_ = take(parts_ > 1 ? 24 * ((size_t)(part + 3) / 4) : 0);
  // A large plan has half as many roots as values, at two floats each, hence `part` floats.
  // Otherwise the passes need block length less span roots each, which adds up to the part less
  // the last radix.
  twiddles_ = take(isLarge() ? part : passCount_ > 0 ? 2 * (size_t)(part - radix_[passCount_ - 1]) : 0);
  size_t rootCount = 0;
  for (int i = 0; i < passCount_; ++i)
    if (hasRoots(radix_[i]) && (i == 0 || radix_[i] != radix_[i - 1])) rootCount += radix_[i];
  roots_ = take(2 * rootCount);
  chirp_ = take(isConvolution() ? 2 * (size_t)length : 0);
  chirpSpectrum_ = take(isConvolution() ? 2 * (size_t)paddedLength_ : 0);
}

void Plan::fill(float* tables, float* memory) const {
  // This plan may have been made without tables. The second one points into `tables` and runs the
  // transform of the chirp below, by which time the ranges that this reads are written.
  const Plan plan(length_, tables, mostQuicklyConvolved_);
  float* to = tables;
  int32_t n = partLength();
  if (plan.joiningRoots_) {
    for (int32_t k = 0; k < n; k += 4, to += 24) {
      const int32_t first = firstOfFour(k);
      for (int32_t lane = 0; lane < 4; ++lane)
        for (int i = 0; i < 3; ++i) {
          float root[2];
          writeRoot((i + 1ll) * (first + lane), paddedLength_, root);
          to[8 * i + lane] = root[0];
          to[8 * i + 4 + lane] = root[1];
        }
    }
  }
  if (isLarge()) {
    // Half of the circle is enough, as the columns of the first pass, which has radix 2, end at n
    // / 2 - 1.
    for (int32_t i = 0; i < n / 2; ++i, to += 2) writeRoot(i, n, to);
  } else {
    for (int i = 0; i < passCount_ - 1; ++i) {
      const int32_t span = n / radix_[i];
      // Column 0 gets its factors of 1 too, so that columns keep equal steps. The last pass has no
      // other column and gets nothing.
      for (int32_t column = 0; column < span; ++column)
        for (int32_t value = 1; value < radix_[i]; ++value, to += 2) writeRoot((int64_t)column * value, n, to);
      n = span;
    }
  }
  for (int i = 0; i < passCount_; ++i)
    if (hasRoots(radix_[i]) && (i == 0 || radix_[i] != radix_[i - 1]))
      for (int32_t k = 0; k < radix_[i]; ++k, to += 2) writeRoot(k, radix_[i], to);
  if (!isConvolution()) return;

  // The spectrum of the conjugate chirp, which lies around index 0.
  float* const spectrum = to + 2 * (size_t)length_;
  // The chirp reaches length_ - 1 places to either side of index 0, and the places between its
  // ends have to be zero.
  std::fill_n(spectrum, 2 * (size_t)paddedLength_, 0.0f);
  for (int64_t i = 0; i < length_; ++i) {
    float* const root = to + 2 * i;
    // Value i of the chirp turns by i * i / (2 * length_) of a circle.
    writeRoot(i * i % (2ll * length_), 2ll * length_, root);
    // Negative indices wrap around: with 320 places, value 3 goes to 3 and to 317. The remainder
    // keeps the mirror image of index 0 at 0 instead of one past the end.
    for (const int64_t at : {i, (paddedLength_ - i) % paddedLength_}) {
      spectrum[2 * at] = root[0];
      spectrum[2 * at + 1] = -root[1];
    }
  }
  // The two unscaled transforms of a convolution multiply by paddedLength_. Dividing the spectrum
  // once makes up for that in every use.
  const float factor = 1.0f / (float)paddedLength_;
  if (isLarge()) {
    // The spectrum stays in the order of the passes, which is the one in which convolveInPlace()
    // meets that of its data.
    plan.allPasses<1>(spectrum);
    for (size_t i = 0; i < 2 * (size_t)paddedLength_; ++i) spectrum[i] *= factor;
    return;
  }
  // The passes have read the whole chirp into `memory` before the first four values are put, so
  // these can overwrite it. They come in natural order, as convolve() expects.
  plan.transformByParts<false>({spectrum, 0}, 1, memory, [=](int, int32_t k, const Complex<4>& x) {
    storeFour(spectrum + 2 * (size_t)k, x * factor);
  });
}

// --- Passes of a plan ---------------------------------------------------------------------------------------------

template <int N, bool back>
void Plan::pass(int i, const Block& block, float* data) const {
  const int32_t radix = radix_[i];
  const Pass pass = {block.length / radix, block.count, block.together, block.twiddles,
                     isLarge() ? 2 * (ptrdiff_t)(paddedLength_ / block.length) : 2 * (radix - 1)};
  // Only convolveInPlace() asks for this, on large plans, whose radices are all 2.
  if constexpr (back) return runPass<2, N, true>(pass, data);
  switch (radix) {
    case 2: return runPass<2, N>(pass, data);
    case 3: return runPass<3, N>(pass, data);
    case 4: return runPass<4, N>(pass, data);
    case 5: return runPass<5, N>(pass, data);
    case 7: return runPass<7, N>(pass, data);
    case 8: return runPass<8, N>(pass, data);
    case 11: return runPass<11, N>(pass, data);
    case 13: return runPass<13, N>(pass, data);
  }
  const float* roots = roots_;
  // Equal radices share one table. With radices 17 and 19 the second pass begins 34 floats in.
  for (int k = 0; k < i; ++k) if (hasRoots(radix_[k]) && radix_[k] != radix_[k + 1]) roots += 2 * radix_[k];
  runOddPass<N>(pass, radix, roots, data);
}

template <int N, bool back>
void Plan::passesBehind(int first, const Block& block, float* data) const {
  if (first + 1 == passCount_) return;
  const int32_t radix = radix_[first], span = block.length / radix;
  // The factors of the next pass follow this one's, span * (radix - 1) roots further on. A large
  // plan stays at the start of its one table and changes the step instead.
  Block next = {span, block.count * radix, block.together,
                isLarge() ? block.twiddles : block.twiddles + 2 * (size_t)span * (radix - 1)};
  // Going back, the deeper passes run first, so that the whole sequence of passes is reversed.
  const auto run = [&](float* data) {
    if (!back) pass<N>(first + 1, next, data);
    passesBehind<N, back>(first + 1, next, data);
    if (back) pass<N, true>(first + 1, next, data);
  };
  // Blocks that fill the nearest cache are finished one by one, smaller ones together, as they share their factors.
  const int32_t nearCache = 16384 / (8 * N * block.together);
  // With N = 4 and four values together the limit is 16384 / 128 = 128 elements. A pass leaves
  // length * count as it is, so what is within the limit stays so. Beyond it `count` is still 1,
  // which is why the loop below has just the `radix` blocks of a single one to visit.
  if (block.length * (int64_t)block.count <= nearCache) return run(data);
  next.count = 1;
  for (int32_t i = 0; i < radix; ++i) run(data + (size_t)2 * N * span * block.together * i);
}

template <int N, bool back>
void Plan::allPasses(float* data) const {
  const Block whole = {partLength(), 1, parts_, twiddles_};
  if (!back) pass<N>(0, whole, data);
  passesBehind<N, back>(0, whole, data);
  if (back) pass<N, true>(0, whole, data);
}

// f(k, where it lies) for the values of a part.
template <class F>
VEK_INLINE void Plan::forEachOfPart(const F& f) const {
  // With length 96 a part of 24 has radices 8 and 3: values 0 to 7 lie at 0, 12 and so on up to
  // 84, and value 8 at 4. The inner loop runs through the first radix and `place` through the
  // others.
  const int32_t count = partLength(), radix = radix_[0];
  const size_t step = (size_t)(count / radix) * parts_;
  Places place(*this, 1);
  for (int32_t k = 0; k < count; ++place) {
    size_t at = *place;
    for (int32_t i = 0; i < radix; ++i, ++k, at += step) f(k, at);
  }
}

template <int N>
VEK_INLINE void Plan::rootsToJoin(int32_t k, Complex<N> (&roots)[3]) const {
  // For a part of 6, value 5 is lane 3 of the second four, which begins at value 2.
  const float* const at = joiningRoots_ + 24 * (size_t)(k / 4) + (k - firstOfFour(k));
  VEK_UNROLL
  for (int i = 0; i < 3; ++i) roots[i] = {broadcast<N>(at[8 * i]), broadcast<N>(at[8 * i + 4])};
}

// Value k of the four parts lies side by side, and becomes value k of each quarter of the whole.
template <int N>
void Plan::join(float* data) const {
  // The results replace the four inputs, so value k + i * partLength() is found at place + i. That
  // is why parts_ is the last digit of Places, with step 1.
  forEachOfPart([&](int32_t k, size_t place) {
    float* const at = data + 2 * N * place;
    Complex<N> roots[3];
    rootsToJoin(k, roots);
    combine<4, N, true>(InMemory<N>{at}, roots, [=](int i, const Complex<N>& x) { x.store(at + 2 * N * i); });
  });
}

// The passes of `count` rows, which lie side by side in memory, or of as many times four columns, one behind the other.
template <bool inverse>
void Plan::passesFrom(const FourColumns<const float>* sources, int count, bool areRows, float* data) const {
  const int pieces = areRows ? 1 : count;
  // The size for columns uses length_, not the padded length: convolutions come here with rows
  // only.
  const size_t next = areRows ? 8 * (size_t)count : 8, size = areRows ? 8 : 8 * (size_t)length_;
  const Block block = {partLength(), 1, areRows ? count : parts_, twiddles_};
  // runFirstColumn() goes through the sources itself, so rows are not counted here again, though
  // for the passes behind they are values that go together.
  const int32_t together = areRows ? 1 : parts_;
  const FirstPass first = {block.length / radix_[0], together, sources, count, data, next, size};
  switch (radix_[0]) {
    case 2: runFirstPass<2, inverse>(first, twiddles_); break;
    case 3: runFirstPass<3, inverse>(first, twiddles_); break;
    case 4: runFirstPass<4, inverse>(first, twiddles_); break;
    case 5: runFirstPass<5, inverse>(first, twiddles_); break;
    case 8: runFirstPass<8, inverse>(first, twiddles_); break;
    default:
      for (int32_t i = 0; i < block.length * together; ++i)
        for (int k = 0; k < count; ++k) exchanged<inverse>(sources[k].pair(i)).store(data + next * i + size * k);
      for (int i = 0; i < pieces; ++i) pass<4>(0, block, data + size * i);
  }
  for (int i = 0; i < pieces; ++i) passesBehind<4>(0, block, data + size * i);
}

// f(how to scale values): by 1 there is nothing to do.
template <class F>
VEK_INLINE void withScale(float factor, const F& f) {
  if (factor == 1) f([](const Complex<4>& x) { return x; });
  else f([=](const Complex<4>& x) { return x * factor; });
}

template <bool inverse>
void Plan::transformColumns(const FourColumns<const float>* in, const FourColumns<float>* out, int count, float factor,
                            float* memory) const {
  if (isConvolution()) return convolveColumns<inverse>(in, out, count, factor, memory);
  // This reads the whole input into memory before an output is written, so columns can go back to
  // where they came from.
  passesFrom<inverse>(in, count, false, memory);
  withScale(factor, [&](const auto& scaled) {
    forEachOfPart([&](int32_t k, size_t place) {
      Complex<4> roots[3];
      rootsToJoin(k, roots);
      for (int i = 0; i < count; ++i) {
        const InMemory<4> from = {memory + 8 * ((size_t)length_ * i + place)};
        const FourColumns<float> to = out[i].from(k);
        const ptrdiff_t step = to.step * partLength();
        combine<4, 4, true>(from, roots, [=](int i, const Complex<4>& x) {
          to.set(i * step, exchanged<inverse>(scaled(x)));
        });
      }
    });
  });
}
template void Plan::transformColumns<false>(const FourColumns<const float>*, const FourColumns<float>*, int, float,
                                            float*) const;
template void Plan::transformColumns<true>(const FourColumns<const float>*, const FourColumns<float>*, int, float,
                                           float*) const;

// put(row, k, values k to k + 3 of its transform)
template <bool inverse, class Put>
void Plan::transformByParts(Image<const float> in, int count, float* memory, const Put& put) const {
  // Registers hold the same value of the four parts; those of the rows lie side by side.
  FourColumns<const float> rows[mostRows];
  // A step of 32 bytes is four complex values, so register j holds values 4j to 4j + 3 of a row:
  // value j of each of the four parts.
  for (int y = 0; y < count; ++y) rows[y] = {in.row(y), 8 * sizeof(float)};
  passesFrom<inverse>(rows, count, true, memory);

  const int32_t part = partLength();
  const float* joiningRoots = joiningRoots_;
  Places place(*this, 0);
  const float* at[4];
  for (int32_t k = 0; k < part; k += 4, joiningRoots += 24) {
    const int fresh = std::min(4, part - k);
    // With a part of 9 the last round, k = 8, has one fresh value. The places of values 5 to 7
    // move to the front, and put() gets these values a second time, unchanged.
    for (int i = 0; i < 4 - fresh; ++i) at[i] = at[i + fresh];
    for (int i = 4 - fresh; i < 4; ++i, ++place) at[i] = memory + 2 * count * *place;
    const int32_t first = firstOfFour(k);
    for (int y = 0; y < count; ++y) {
      // Value k of part i goes from lane i of register k to lane k of register i.
      Lanes<float, 4> re[4], im[4];
      VEK_UNROLL
      for (int i = 0; i < 4; ++i) re[i] = load<4>(at[i] + 8 * y);
      transpose(re);
      VEK_UNROLL
      for (int i = 0; i < 4; ++i) im[i] = load<4>(at[i] + 8 * y + 4);
      transpose(im);
      Complex<4> roots[3];
      VEK_UNROLL
      for (int i = 0; i < 3; ++i) roots[i] = InMemory<4>{joiningRoots}(i);
      combine<4, 4, true>([&](int i) { return Complex<4>{re[i], im[i]}; }, roots,
                          [=](int i, const Complex<4>& x) { put(y, first + i * part, x); });
    }
  }
}

template <bool inverse>
void Plan::transformRows(Image<const float> in, Image<float> out, int count, float factor, float* memory) const {
  if (isConvolution()) {
    // The memory is taken up by one sequence and the scratch for its passes, so rows take turns.
    for (int y = 0; y < count; ++y) convolve<inverse>(in.row(y), 8, out.row(y), 8, factor, memory);
  } else {
    withScale(factor, [&](const auto& scaled) {
      transformByParts<inverse>(in, count, memory, [=](int y, int32_t k, const Complex<4>& x) {
        storeFour(out.row(y) + 2 * (size_t)k, exchanged<inverse>(scaled(x)));
      });
    });
  }
}
template void Plan::transformRows<false>(Image<const float>, Image<float>, int, float, float*) const;
template void Plan::transformRows<true>(Image<const float>, Image<float>, int, float, float*) const;

// --- Convolutions with a chirp ------------------------------------------------------------------------------------

namespace {

// f(value, factor) for all of a sequence, whose values lie in fours, each a step of floats from the four before.
template <class F>
void mapValues(const F& f, const float* from, ptrdiff_t fromStep, const float* factors, int32_t count, float* to,
               ptrdiff_t toStep) {
  for (; count >= 4; count -= 4, from += fromStep, factors += 8, to += toStep)
    storeFour(to, f(loadFour(from), loadFour(factors)));
  // The last values, fewer than four, lie side by side whatever the steps are, as they would
  // within a full four.
  for (; count > 0; --count, from += 2, factors += 2, to += 2)
    f(Complex<1>::load(from), Complex<1>::load(factors)).store(to);
}

// Four values of four lanes become four values of each sequence, one sequence behind the other; or back.
template <bool back>
void transposeFours(float* data, int32_t count) {
  // Fours are exchanged whole, so that up to three values past `count` are read and written too;
  // there has to be room for them.
  for (int32_t i = 0; i < count; i += 4, data += 32) {
    Lanes<float, 4> re[4], im[4];
    for (int k = 0; k < 4; ++k) {
      // Towards sequences, value k comes as four real and four imaginary parts, one for each lane,
      // and the transposition makes it four successive values of sequence k. The next four of that
      // sequence lie 32 floats further on, hence the step of 8 * N in convolveLanes().
      const Complex<4> x = back ? loadFour(data + 8 * k) : Complex<4>::load(data + 8 * k);
      re[k] = x.re;
      im[k] = x.im;
    }
    transpose(re);
    transpose(im);
    for (int k = 0; k < 4; ++k) {
      const Complex<4> x = {re[k], im[k]};
      if (back) x.store(data + 8 * k);
      else storeFour(data + 8 * k, x);
    }
  }
}

}  // namespace

template <bool inverse>
void Plan::convolve(const float* from, ptrdiff_t fromStep, float* to, ptrdiff_t toStep, float factor,
                    float* memory) const {
  // The padded sequence takes the first 2 * paddedLength_ floats of `memory`, and the passes as
  // many again from `end` on.
  const Image<float> row = {memory, 0};
  float* const end = memory + 2 * (size_t)paddedLength_;
  // `from` is read in full here, and `to` is written only at the very end, so the two can be the
  // same sequence.
  mapValues([](const auto& x, const auto& root) { return multiply(exchanged<inverse>(x), root); }, from, fromStep,
            chirp_, length_, memory, 8);
  std::fill(memory + 2 * (size_t)length_, end, 0.0f);
  // Multiplying the spectra convolves the sequences. Parts are exchanged here and once more behind
  // the second transform, which makes that the inverse one, whatever `inverse` says.
  transformByParts<false>(row, 1, end, [=, this](int, int32_t k, const Complex<4>& x) {
    storeFour(memory + 2 * (size_t)k, exchanged<true>(multiply(x, loadFour(chirpSpectrum_ + 2 * (size_t)k))));
  });
  transformByParts<false>(row, 1, end, [=](int, int32_t k, const Complex<4>& x) {
    storeFour(memory + 2 * (size_t)k, exchanged<true>(x));
  });
  // A second product with the chirp turns the convolution into the transform. The division by
  // paddedLength_ is already in the chirp's spectrum, so `factor` is just the caller's.
  mapValues([=](const auto& x, const auto& root) { return exchanged<inverse>(multiply(x, root) * factor); }, memory, 8,
            chirp_, length_, to, toStep);
}

template <int N>
void Plan::convolveLanes(float* data) const {
  if constexpr (N == 1) {
    convolve<false>(data, 8, data, 8, 1, data);
  } else {
    transposeFours<false>(data, length_);
    // The sequences stay at the front of the data, and the last memorySize(1) floats serve each in
    // turn as working memory.
    float* const memory = data + memorySize(N) - memorySize(1);
    for (int i = 0; i < N; ++i) convolve<false>(data + 8 * i, 8 * N, data + 8 * i, 8 * N, 1, memory);
    transposeFours<true>(data, length_);
  }
}

template <int N>
void Plan::convolveInPlace(float* data) const {
  const auto at = [=](int32_t i) { return data + (size_t)2 * N * i; };
  const auto root = [](const float* roots, int32_t i) { return inAllLanes<N>(roots + 2 * (size_t)i); };
  for (int32_t i = 0; i < length_; ++i) multiply(Complex<N>::load(at(i)), root(chirp_, i)).store(at(i));
  // What the memory holds behind the sequence must be cleared, or it would be convolved as well.
  std::fill(at(length_), at(paddedLength_), 0.0f);
  allPasses<N>(data);
  // Both spectra are in the order that the passes leave, so they can be multiplied place by place
  // without sorting. The passes back start from that order and end in the natural one. store<true>
  // and load<true> stand where convolve() exchanges the parts.
  for (int32_t i = 0; i < paddedLength_; ++i)
    multiply(Complex<N>::load(at(i)), root(chirpSpectrum_, i)).template store<true>(at(i));
  allPasses<N, true>(data);
  for (int32_t i = 0; i < length_; ++i)
    multiply(Complex<N>::template load<true>(at(i)), root(chirp_, i)).store(at(i));
}

template <bool inverse>
void Plan::convolveColumns(const FourColumns<const float>* in, const FourColumns<float>* out, int count, float factor,
                           float* memory) const {
  // The first memorySize(1) floats are working memory for convolve(). Behind them the 4 * count
  // columns lie as rows, without gaps.
  const Image<float> rows = {memory + memorySize(1), (ptrdiff_t)(2 * sizeof(float)) * length_};
  const auto four = [&](int i) {
    return FourOfPairs<float>{{{rows.row(4 * i), rows.row(4 * i + 1), rows.row(4 * i + 2), rows.row(4 * i + 3)}, 4, 8}};
  };
  // All columns are copied before the first result is written, so `in` and `out` may be the same.
  // They are copied as they are, since convolve() does the exchanges of the inverse.
  for (int32_t k = 0; k < length_; ++k)
    for (int i = 0; i < count; ++i) four(i).setPair(k, in[i].pair(k));
  for (int y = 0; y < 4 * count; ++y) convolve<inverse>(rows.row(y), 8, rows.row(y), 8, factor, memory);
  for (int32_t k = 0; k < length_; ++k)
    for (int i = 0; i < count; ++i) out[i].setPair(k, four(i).pair(k));
}

// --- Transforms in place ------------------------------------------------------------------------------------------

template <int N>
void Plan::transform(float* data) const {
  if (isConvolution()) return isLarge() ? convolveInPlace<N>(data) : convolveLanes<N>(data);
  // A length of 1 has no factors and needs no pass: its value is its own transform.
  if (passCount_ > 0) allPasses<N>(data);
  if (parts_ > 1) join<N>(data);
}

template void Plan::transform<1>(float* data) const;
template void Plan::transform<4>(float* data) const;

Places::Places(const Plan& plan) : Places(plan, 0) {
  // Convolutions leave their values in natural order, so one digit with step 1 replaces those of
  // the passes. The passes within a convolution still need their own order, so transformByParts()
  // and forEachOfPart() call the other constructor.
  if (!plan.isConvolution()) return;
  count_ = 1;
  digit_[0] = 0;
  radix_[0] = plan.length_;
  step_[0] = 1;
}

Places::Places(const Plan& plan, int firstDigit) {
  size_t step = plan.paddedLength_;
  const auto append = [&](int32_t radix) {
    step /= radix;
    // The step is divided even for digits left out, as the later passes work within the blocks of
    // the earlier ones.
    if (firstDigit-- > 0) return;
    digit_[count_] = 0;
    radix_[count_] = radix;
    step_[count_++] = step;
  };
  for (int i = 0; i < plan.passCount_; ++i) append(plan.radix_[i]);
  if (plan.parts_ > 1) append(plan.parts_);
}

}  // namespace vek
