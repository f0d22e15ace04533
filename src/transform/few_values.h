// Transforms of a few values, which passes over longer ones are made of.
#pragma once

#include <algorithm>

#include "frame/complex.h"

namespace vek {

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

// The transform of values from get(i), which are multiplied by roots before it or behind it, if there are any. Sums are
// in an order in which eight registers do for most of them.
template <int R, int N, bool rootsFirst, class Get, class Put>
VEK_INLINE void combine(const Get& get, const Complex<N>* roots, const Put& put) {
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
    const Complex<N> a = value(0), c = value(2), sum02 = a + c, difference02 = a - c;
    const Complex<N> b = value(1), d = value(3), sum13 = b + d, difference13 = b - d;
    setQuarters(0, sum02, difference02, sum13, difference13);
  } else if constexpr (R == 3) {
    const Complex<N> b = value(1), c = value(2), sum = b + c, turned = (b - c) * 0.866025404f;
    const Complex<N> a = value(0), middle = a - sum * 0.5f;
    set(0, a + sum);
    set(1, {middle.re + turned.im, middle.im - turned.re});
    set(2, {middle.re - turned.im, middle.im + turned.re});
  } else if constexpr (R == 5) {
    const Complex<N> b = value(1), e = value(4), sum14 = b + e, difference14 = b - e;
    const Complex<N> c = value(2), d = value(3), sum23 = c + d, difference23 = c - d;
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

}  // namespace vek
