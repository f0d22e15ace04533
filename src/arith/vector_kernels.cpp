/*
 * Computes squares, roots and absolute values of arrays, with `mapVec` running an operation over
 * the elements as one row. Most complex kernels go through `mapComplex`, which treats the pairs as
 * twice as many parts; `OnDoubles` then splits them into real and imaginary lanes of doubles,
 * applies the formula and converts back. For 16-bit parts that last step limits and rounds in the
 * caller's mode, so a formula that needs another rounding must do it first.
 */
#include "arith/vector_kernels.h"

#include <cmath>

#include "arith/root.h"
#include "frame/complex.h"
#include "frame/rows.h"

namespace vek {

namespace {

template <class D, class T, class Op>
void mapVec(const T* src, D* dst, int32_t len, Op&& op) {
  // `op` is passed on as the caller's own object, so a flag noted during the map can be read
  // afterwards.
  mapRow<C1, lanesFor<T, D>>(op, dst, len, RowSource<T>{src});
}

template <int mode, int N>
VEK_INLINE Lanes<double, N> round(const Lanes<double, N>& x) {
  return eachRegister<double>([](auto v) { return _mm_round_pd((__m128d)v, mode | _MM_FROUND_NO_EXC); }, x);
}

// Limited to 16 bits, rounded in the caller's mode.
template <int N>
VEK_INLINE Lanes<int16_t, N> toInt16(const Lanes<double, N>& x) {
  // Rounding happens in doubles, before the step to float: 1.4999999999 would become 1.5 as a
  // float and then round to 2 instead of 1. Whole numbers of 16 bits pass through a float
  // unchanged.
  return saturateTo<int16_t>(toFloat(round<_MM_FROUND_CUR_DIRECTION>(max(min(x, 32767), -32768))));
}

// The parts of z squared, and of its principal root; a real part that is zero counts as positive.
struct Square {
  VEK_INLINE auto operator()(const auto& re, const auto& im) const {
    return complex(re * re - im * im, re * im + re * im);
  }
};

template <int N>
VEK_INLINE Lanes<double, N> rootWithParts(const Lanes<double, N>& re, const Lanes<double, N>& im,
                                          const Lanes<double, N>& larger, const Lanes<double, N>& smaller) {
  const auto isRight = re >= 0, isBelow = im < 0;
  const auto sign = bitsAs<double>(isBelow) & broadcast<N>(-0.0);
  // On the left half-plane the parts change places, and the imaginary one takes the sign of `im`.
  // For -3-4i, with 2 and 1 as the larger and smaller part, this gives 1-2i.
  return complex(select(isRight, larger, smaller), select(isRight, smaller, larger) ^ sign);
}

struct PrincipalRoot {
  template <int N>
  VEK_INLINE auto operator()(const Lanes<double, N>& re, const Lanes<double, N>& im) const {
    const auto a = re * 0.5, b = im * 0.5;
    // For -3-4i, a = -1.5 and b = -2: the inner root is 2.5, `larger` is the root of 4, and the
    // smaller part is 2 / 2 = 1. Dividing avoids the difference of two close numbers. For z = 0
    // the select keeps 0 in place of 0 / 0.
    const auto larger = squareRoot(magnitude(a) + squareRoot(a * a + b * b));
    return rootWithParts(re, im, larger, select(larger > 0, magnitude(b) / larger, larger));
  }
};

// |z| of integers, where 2 to the power of 31 counts as one less.
template <int N>
VEK_INLINE Lanes<double, N> absolute(const Lanes<double, N>& re, const Lanes<double, N>& im) {
  return squareRoot(min(re * re + im * im, INT32_MAX));
}

// f(real parts, imaginary parts) on doubles, for complex numbers with parts of type T.
template <class T, class F>
struct OnDoubles {
  F f;

  template <int N>
  VEK_INLINE auto operator()(const Lanes<T, N>& z) const {
    if constexpr (std::is_same_v<T, int16_t>) return toInt16(parts(toDouble(widen(z))));
    else if constexpr (std::is_same_v<T, float>) return toFloat(parts(toDouble(z)));
    else return parts(z);
  }
  VEK_INLINE auto parts(const auto& z) const { return f(realParts(z), imaginaryParts(z)); }
};

template <class T, class Z, class F>
void mapComplex(const Z* src, Z* dst, int32_t len, F f) {
  mapVec(reinterpret_cast<const T*>(src), reinterpret_cast<T*>(dst), 2 * len, OnDoubles<T, F>{f});
}

struct ScaledRoot32s16s {
  SeenInColours<C1, int32_t> negative;
  double factor;

  template <int N>
  VEK_INLINE auto operator()(const Lanes<int32_t, N>& x) {
    negative.template note<N>(x < 0);
    // `scaledRoot` caps its result at INT32_MAX before converting, which matters here because the
    // factor can be as large as 2^100.
    return narrow<int16_t>(scaledRoot(max(x, 0), factor));
  }
};

// Far enough out for results of 16 bits to be settled, yet finite: 0 times the factor stays 0,
// where an infinity would make a NaN.
double powerOfTwo(int32_t exponent) { return std::ldexp(1.0, std::clamp(exponent, -100, 100)); }

}  // namespace

void absVec64f(const double* src, double* dst, int32_t len) {
  mapVec(src, dst, len, [](const auto& x) { return magnitude(x); });
}
void absVec32s(const int32_t* src, int32_t* dst, int32_t len) {
  // The lowest number is its own negative; turning its bits gives the highest.
  mapVec(src, dst, len, [](const auto& x) {
    // For every other number the shift gives 0, and the exclusive or changes nothing.
    const auto positive = max(x, x * -1);
    return positive ^ (positive >> 31);
  });
}
void convertVec8sTo32f(const int8_t* src, float* dst, int32_t len) {
  mapVec(src, dst, len, [](const auto& x) { return toFloat(x); });
}

void sqrVec64f(const double* src, double* dst, int32_t len) {
  mapVec(src, dst, len, [](const auto& x) { return x * x; });
}
void sqrVec32fc(const Vek32fc* src, Vek32fc* dst, int32_t len) {
  mapVec(&src->re, &dst->re, 2 * len, [](const auto& z) { return Square()(realParts(z), imaginaryParts(z)); });
}
void sqrVec64fc(const Complex64f* src, Complex64f* dst, int32_t len) { mapComplex<double>(src, dst, len, Square()); }
void sqrVec16scSfs(const Complex16s* src, Complex16s* dst, int32_t len, int32_t scaleShift) {
  mapComplex<int16_t>(src, dst, len, [factor = powerOfTwo(-scaleShift)](const auto& re, const auto& im) {
    // Rounded here so that the caller's mode finds only whole numbers later. With a scaleShift of
    // 1, 3+4i squares to -7+24i and gives -4+12i, as -3.5 goes to the even number.
    return round<_MM_FROUND_TO_NEAREST_INT>(Square()(re, im) * factor);
  });
}

int32_t sqrtVec64f(const double* src, double* dst, int32_t len) {
  Root<C1, double> op;
  mapVec(src, dst, len, op);
  return (bool)op.negative;
}
int32_t sqrtVec32s16sSfs(const int32_t* src, int16_t* dst, int32_t len, int32_t scaleShift) {
  ScaledRoot32s16s op;
  op.factor = powerOfTwo(-scaleShift);
  mapVec(src, dst, len, op);
  return (bool)op.negative;
}

void sqrtVec32fc(const Vek32fc* src, Vek32fc* dst, int32_t len) { mapComplex<float>(src, dst, len, PrincipalRoot()); }
void sqrtVec64fc(const Complex64f* src, Complex64f* dst, int32_t len) {
  mapComplex<double>(src, dst, len, PrincipalRoot());
}
void sqrtVec16sc(const Complex16s* src, Complex16s* dst, int32_t len) {
  mapComplex<int16_t>(src, dst, len, [](const auto& re, const auto& im) {
    const auto whole = round<_MM_FROUND_TO_NEAREST_INT>(absolute(re, im));
    // Halves go up before the root is taken. For 0+1i the magnitude is 1, both parts get 0.5,
    // raised to 1, and the result is 1+1i.
    const auto part = [&](const auto& twice) { return squareRoot(round<_MM_FROUND_TO_POS_INF>(twice * 0.5)); };
    const auto sign = bitsAs<double>(im < 0) & (im ^ magnitude(im));
    return complex(part(whole + re), part(whole - re) ^ sign);
  });
}
void sqrtVec16scSfs(const Complex16s* src, Complex16s* dst, int32_t len, int32_t scaleShift) {
  // The factor acts under the root: 2^-1 is the formula's half, and 2^(-2 * scaleShift) comes out
  // as 2^-scaleShift. For 48+64i and a scaleShift of 1, (80 + 48) / 8 = 16 and (80 - 48) / 8 = 4
  // give 4+2i.
  mapComplex<int16_t>(src, dst, len, [factor = powerOfTwo(-1 - 2 * scaleShift)](const auto& re, const auto& im) {
    const auto whole = absolute(re, im);
    const auto sign = bitsAs<double>(im < 0) & (im ^ magnitude(im));
    return complex(squareRoot((whole + re) * factor), squareRoot((whole - re) * factor) ^ sign);
  });
}
void sqrtVec16scSfsDiv(const Complex16s* src, Complex16s* dst, int32_t len, int32_t scaleShift) {
  mapComplex<int16_t>(src, dst, len, [factor = powerOfTwo(-1 - 2 * scaleShift)](const auto& re, const auto& im) {
    const auto larger = squareRoot((absolute(re, im) + magnitude(re)) * factor);
    // `larger` already holds 2^-scaleShift, so dividing the fully scaled `im` by it leaves that
    // scale once: for 48+64i and a scaleShift of 1, 64 / 8 / 4 = 2.
    return rootWithParts(re, im, larger, select(larger > 0, magnitude(im) * factor / larger, larger));
  });
}

}  // namespace vek
