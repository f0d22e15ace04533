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

template <int N>
VEK_INLINE void transform4(Complex<N>& a, Complex<N>& b, Complex<N>& c, Complex<N>& d) {
  const Complex<N> sum02 = a + c, difference02 = a - c, sum13 = b + d, turned13 = turned(b - d);
  a = sum02 + sum13;
  b = difference02 + turned13;
  c = sum02 - sum13;
  d = difference02 - turned13;
}

template <int N>
VEK_INLINE void transform8(Complex<N> (&x)[8]) {
  transform4(x[1], x[3], x[5], x[7]);
  constexpr float half = 0.707106781f;
  x[3] = {(x[3].re + x[3].im) * half, (x[3].im - x[3].re) * half};
  x[5] = turned(x[5]);
  x[7] = {(x[7].im - x[7].re) * half, (x[7].re + x[7].im) * -half};
  transform4(x[0], x[2], x[4], x[6]);
  const Complex<N> even[] = {x[0], x[2], x[4], x[6]}, odd[] = {x[1], x[3], x[5], x[7]};
  VEK_UNROLL
  for (int i = 0; i < 4; ++i) {
    x[i] = even[i] + odd[i];
    x[i + 4] = even[i] - odd[i];
  }
}

// The parts of exp(2 pi i k / P), for k up to P / 2.
template <int P>
inline constexpr float cosines[] = {0};
template <int P>
inline constexpr float sines[] = {0};
template <> inline constexpr float cosines<3>[] = {1, -0.5f};
template <> inline constexpr float sines<3>[] = {0, 0.866025404f};
template <> inline constexpr float cosines<5>[] = {1, 0.309016994f, -0.809016994f};
template <> inline constexpr float sines<5>[] = {0, 0.951056516f, 0.587785252f};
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
    transform2(x[i], x[P - i]);
    total = total + x[i];
  }
  Complex<N> result[P];
  VEK_UNROLL
  for (int k = 1; k <= half; ++k) {
    Complex<N> even = x[0], odd = {};
    VEK_UNROLL
    for (int i = 1; i <= half; ++i) {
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

template <int R, int N>
VEK_INLINE void transformShort(Complex<N> (&x)[R]) {
  if constexpr (R == 2) transform2(x[0], x[1]);
  else if constexpr (R == 4) transform4(x[0], x[1], x[2], x[3]);
  else if constexpr (R == 8) transform8(x);
  else transformOdd<R>(x);
}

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
    for (int32_t i = 1, turn = k; i <= half; ++i) {
      even = even + x[i] * roots[2 * turn];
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

// Blocks of R * span values become R blocks of `span`, or the other way round in the inverse.
struct Pass {
  int32_t span, blocks;
  const float* twiddles;   // R - 1 for each column
  ptrdiff_t twiddleStep;   // floats from one column to the next
};

// One column of each block; the factors are null for the first, where they are 1.
template <int R, int N, bool inverse>
VEK_INLINE void runColumn(const Pass& p, const float* twiddles, float* at) {
  const size_t distance = (size_t)2 * N * p.span;
  Complex<N> roots[R - 1] = {};
  const auto multiplyAll = [&](Complex<N>(&x)[R]) {
    if (!twiddles) return;
    VEK_UNROLL
    for (int i = 1; i < R; ++i) x[i] = multiply(x[i], roots[i - 1]);
  };
  if (twiddles) {
    VEK_UNROLL
    for (int i = 0; i < R - 1; ++i) roots[i] = inAllLanes<N>(twiddles + 2 * i);
  }
  for (int32_t block = 0; block < p.blocks; ++block, at += R * distance) {
    Complex<N> x[R];
    VEK_UNROLL
    for (int i = 0; i < R; ++i) x[i] = Complex<N>::template load<inverse>(at + i * distance);
    if (inverse) multiplyAll(x);
    transformShort<R>(x);
    if (!inverse) multiplyAll(x);
    VEK_UNROLL
    for (int i = 0; i < R; ++i) x[i].template store<inverse>(at + i * distance);
  }
}

template <int R, int N, bool inverse>
void runPass(const Pass& p, float* data) {
  runColumn<R, N, inverse>(p, nullptr, data);
  const float* twiddles = p.twiddles;
  for (int32_t column = 1; column < p.span; ++column)
    runColumn<R, N, inverse>(p, twiddles += p.twiddleStep, data += 2 * N);
}

template <int N>
void runOddPass(const Pass& p, int32_t radix, const float* rootsOfRadix, float* data) {
  const size_t distance = (size_t)2 * N * p.span;
  for (int32_t block = 0; block < p.blocks; ++block) {
    for (int32_t column = 0; column < p.span; ++column) {
      const float* const twiddle = p.twiddles + column * p.twiddleStep;
      float* const at = data + block * radix * distance + (size_t)2 * N * column;
      Complex<N> x[longestRadix];
      x[0] = Complex<N>::load(at);
      for (int32_t i = 1; i < radix; ++i) x[i] = Complex<N>::load(at + i * distance);
      transformOdd(x, radix, rootsOfRadix);
      for (int32_t i = 0; i < radix; ++i) {
        if (p.span > 1 && i > 0) x[i] = multiply(x[i], inAllLanes<N>(twiddle + 2 * (i - 1)));
        x[i].store(at + i * distance);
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
  int twos = std::countr_zero((uint32_t)n);
  if (isLarge(n)) {
    for (; twos > 0; --twos) radix_[radixCount_++] = 2;
    return;
  }
  n >>= twos;
  if (twos == 1) radix_[radixCount_++] = 2;
  else for (; twos % 3 != 0; twos -= 2) radix_[radixCount_++] = 4;
  if (twos > 1) for (; twos > 0; twos -= 3) radix_[radixCount_++] = 8;
  for (int32_t d = 3; n > 1; d += 2) {
    if (d * (int64_t)d > n) d = n;
    for (; n % d == 0; n /= d) radix_[radixCount_++] = d;
  }
}

Plan::Plan(int32_t length, const float* tables) : length_(length), paddedLength_(length) {
  if (!isSmooth(length)) paddedLength_ = convolutionLength(length);
  appendFactors(paddedLength_);
  const auto take = [&](size_t count) {
    const size_t start = tableSize_;
    tableSize_ += count;
    return tables ? tables + start : nullptr;
  };
  twiddles_ = take(isLarge() ? paddedLength_
                             : radixCount_ > 0 ? 2 * (size_t)(paddedLength_ - radix_[radixCount_ - 1]) : 0);
  size_t rootCount = 0;
  for (int i = 0; i < radixCount_; ++i)
    if (hasRoots(radix_[i]) && (i == 0 || radix_[i] != radix_[i - 1])) rootCount += radix_[i];
  roots_ = take(2 * rootCount);
  chirp_ = take(isConvolution() ? 2 * (size_t)length : 0);
  chirpSpectrum_ = take(isConvolution() ? 2 * (size_t)paddedLength_ : 0);
}

void Plan::fill(float* tables) const {
  const Plan plan(length_, tables);
  float* to = tables;
  if (isLarge()) {
    for (int32_t i = 0; i < paddedLength_ / 2; ++i, to += 2) writeRoot(i, paddedLength_, to);
  } else {
    int32_t n = paddedLength_;
    for (int i = 0; i < radixCount_ - 1; ++i) {
      const int32_t span = n / radix_[i];
      for (int32_t column = 0; column < span; ++column)
        for (int32_t value = 1; value < radix_[i]; ++value, to += 2) writeRoot((int64_t)column * value, n, to);
      n = span;
    }
  }
  for (int i = 0; i < radixCount_; ++i)
    if (hasRoots(radix_[i]) && (i == 0 || radix_[i] != radix_[i - 1]))
      for (int32_t k = 0; k < radix_[i]; ++k, to += 2) writeRoot(k, radix_[i], to);
  if (!isConvolution()) return;

  // The spectrum of the conjugate chirp, which lies around index 0.
  float* const spectrum = to + 2 * (size_t)length_;
  std::fill_n(spectrum, 2 * (size_t)paddedLength_, 0.0f);
  for (int64_t i = 0; i < length_; ++i) {
    float* const root = to + 2 * i;
    writeRoot(i * i % (2ll * length_), 2ll * length_, root);
    for (const int64_t at : {i, (paddedLength_ - i) % paddedLength_}) {
      spectrum[2 * at] = root[0];
      spectrum[2 * at + 1] = -root[1];
    }
  }
  plan.passes<1, false>(spectrum);
  const float factor = 1.0f / (float)paddedLength_;
  for (size_t i = 0; i < 2 * (size_t)paddedLength_; ++i) spectrum[i] *= factor;
}

// --- Transforms ---------------------------------------------------------------------------------------------------

template <int N, bool inverse>
void Plan::pass(int i, int32_t length, int32_t blocks, const float* twiddles, float* data) const {
  const int32_t radix = radix_[i];
  const Pass pass = {length / radix, blocks, twiddles,
                     isLarge() ? 2 * (ptrdiff_t)(paddedLength_ / length) : 2 * (radix - 1)};
  switch (radix) {
    case 2: return runPass<2, N, inverse>(pass, data);
    case 3: return runPass<3, N, inverse>(pass, data);
    case 4: return runPass<4, N, inverse>(pass, data);
    case 5: return runPass<5, N, inverse>(pass, data);
    case 8: return runPass<8, N, inverse>(pass, data);
  }
  // Convolutions alone are transformed back, and their lengths have no other factors.
  if constexpr (!inverse) {
    switch (radix) {
      case 7: return runPass<7, N, inverse>(pass, data);
      case 11: return runPass<11, N, inverse>(pass, data);
      case 13: return runPass<13, N, inverse>(pass, data);
    }
    const float* roots = roots_;
    for (int k = 0; k < i; ++k) if (hasRoots(radix_[k]) && radix_[k] != radix_[k + 1]) roots += 2 * radix_[k];
    runOddPass<N>(pass, radix, roots, data);
  }
}

template <int N, bool inverse>
void Plan::passes(int first, int32_t length, int32_t blocks, const float* twiddles, float* data) const {
  if (first == radixCount_) return;
  const int32_t radix = radix_[first], span = length / radix;
  const float* const next = isLarge() ? twiddles : twiddles + 2 * (size_t)span * (radix - 1);
  if (!inverse) pass<N, inverse>(first, length, blocks, twiddles, data);
  // Blocks that fill the nearest cache are finished one by one, smaller ones together, as they share their factors.
  constexpr int32_t nearCache = 16384 / (8 * N);
  if (length * (int64_t)blocks <= nearCache) {
    passes<N, inverse>(first + 1, span, blocks * radix, next, data);
  } else {
    for (int32_t i = 0; i < radix; ++i)
      passes<N, inverse>(first + 1, span, 1, next, data + (size_t)2 * N * span * i);
  }
  if (inverse) pass<N, inverse>(first, length, blocks, twiddles, data);
}

template <int N>
void Plan::transform(float* data) const {
  if (!isConvolution()) return passes<N, false>(data);
  const auto multiplyBy = [&](const float* by, int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
      float* const at = data + (size_t)2 * N * i;
      multiply(Complex<N>::load(at), inAllLanes<N>(by + 2 * (size_t)i)).store(at);
    }
  };
  multiplyBy(chirp_, length_);
  std::fill(data + (size_t)2 * N * length_, data + (size_t)2 * N * paddedLength_, 0.0f);
  passes<N, false>(data);
  multiplyBy(chirpSpectrum_, paddedLength_);
  passes<N, true>(data);
  multiplyBy(chirp_, length_);
}

template void Plan::transform<1>(float* data) const;
template void Plan::transform<4>(float* data) const;

Places::Places(const Plan& plan) : count_(plan.isConvolution() ? 1 : plan.radixCount_) {
  size_t step = plan.length_;
  for (int i = 0; i < count_; ++i) {
    radix_[i] = plan.isConvolution() ? plan.length_ : plan.radix_[i];
    step_[i] = step /= radix_[i];
  }
}

}  // namespace vek
