/*
 * Computes conjugates, magnitudes, products, squares, roots and quotients of complex arrays, whose
 * real and imaginary parts alternate in memory. Where parts are handled singly, the array is
 * mapped as 2 * len plain numbers; where a result needs a whole number per lane, a complex value
 * travels as one wider element. mapComplex() converts the parts to double, applies a function of
 * real and imaginary parts, and converts back. Quotients note zero divisors in their function
 * object as the row runs, and two of the three functions return that note. Except for
 * mulVec32fcInPlace(), pointers and lengths are used as given.
 */
#include "unexported/complex.h"

#include "arith/quotient.h"
#include "arith/root.h"
#include "frame/checks.h"
#include "frame/complex.h"
#include "unexported/map_array.h"

namespace vek {

namespace {

// --- Squares and roots --------------------------------------------------------------------------------------------

// Limited to 16 bits, rounded in the caller's mode.
template <int N>
VEK_INLINE Lanes<int16_t, N> toInt16(const Lanes<double, N>& x) {
  // Limiting comes before the conversions, so 40000 ends as 32767. Whole numbers of this size are
  // exact as floats, so the way through float doesn't round a second time.
  return saturateTo<int16_t>(toFloat(toWhole<_MM_FROUND_CUR_DIRECTION>(max(min(x, 32767), -32768))));
}

// The parts of z squared, and of its principal root; a real part that is zero counts as positive.
struct Square {
  VEK_INLINE auto operator()(const auto& re, const auto& im) const {
    // complex() takes the real lanes of its first argument and the imaginary lanes of its second.
    // For 3 + 4i they hold 9 - 16 = -7 and 12 + 12 = 24.
    return complex(re * re - im * im, re * im + re * im);
  }
};

template <int N>
VEK_INLINE Lanes<double, N> rootWithParts(const Lanes<double, N>& re, const Lanes<double, N>& im,
                                          const Lanes<double, N>& larger, const Lanes<double, N>& smaller) {
  // The real part gets the larger value when re is not negative, else the smaller one, and the
  // imaginary part takes the sign of im. For -3 - 4i, with 2 and 1 given, the root is 1 - 2i.
  const auto isRight = re >= 0, isBelow = im < 0;
  const auto sign = bitsAs<double>(isBelow) & broadcast<N>(-0.0);
  return complex(select(isRight, larger, smaller), select(isRight, smaller, larger) ^ sign);
}

// The smaller part is a quotient by the larger one, or the same where that is not positive.
template <int N>
VEK_INLINE Lanes<double, N> smallerPart(const Lanes<double, N>& dividend, const Lanes<double, N>& larger) {
  const auto positive = larger > 0;
  // Lanes that are not positive divide by 1, which avoids 0 / 0, and then return `larger` itself:
  // 0 stays 0 and a NaN stays a NaN.
  return select(positive, dividend / select(positive, larger, broadcast<N>(1.0)), larger);
}

struct PrincipalRoot {
  template <int N>
  VEK_INLINE auto operator()(const Lanes<double, N>& re, const Lanes<double, N>& im) const {
    const auto a = re * 0.5, b = im * 0.5;
    // This is the root of (|re| + |z|) / 2, a sum without cancellation; the other part follows by
    // division. For 3 + 4i it is the root of 1.5 + 2.5, so 2, and the smaller part is 2 / 2 = 1.
    const auto larger = squareRoot(magnitude(a) + squareRoot(a * a + b * b));
    return rootWithParts(re, im, larger, smallerPart(magnitude(b), larger));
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
    // 16-bit parts are limited and rounded here, after f, so f may return values out of range or
    // with a fraction.
    if constexpr (std::is_same_v<T, int16_t>) return toInt16(parts(toDouble(widen(z))));
    else if constexpr (std::is_same_v<T, float>) return toFloat(parts(toDouble(z)));
    else return parts(z);
  }
  VEK_INLINE auto parts(const auto& z) const { return f(realParts(z), imaginaryParts(z)); }
};

template <class T, class Z, class F>
void mapComplex(const Z* src, Z* dst, int32_t len, F f) {
  // Counts parts, not complex numbers, hence 2 * len.
  mapArray(OnDoubles<T, F>{f}, reinterpret_cast<T*>(dst), 2 * len, reinterpret_cast<const T*>(src));
}

// --- Magnitudes and quotients -------------------------------------------------------------------------------------

// Complex numbers of integers as single elements.
const int32_t* wholes(const Complex16s* z) { return reinterpret_cast<const int32_t*>(z); }
int32_t* wholes(Complex16s* z) { return reinterpret_cast<int32_t*>(z); }

// The sum of the squared parts; 2 to the power of 31 counts as one less.
template <int N>
VEK_INLINE Lanes<int32_t, N> squareOfIntegers(const Lanes<int32_t, N>& z) {
  const auto square = eachRegister<int32_t>([](auto v) { return _mm_madd_epi16((__m128i)v, (__m128i)v); }, z);
  // The sum overflows just when both parts are -32768: it wraps to the lowest int32_t, and
  // flipping all its bits gives the highest.
  return square ^ (square < 0);
}

// n times the conjugate of d, and the square of d's magnitude in both lanes.
template <class T, int N>
VEK_INLINE Lanes<T, N> timesConjugate(const Lanes<T, N>& n, const Lanes<T, N>& d) {
  // For n = 3 + 4i and d = 1 + 2i, `straight` is 3 and 8, with the sum 11, and `crossed` is 6 and
  // 4, with the difference 4 - 6 = -2. So the product is 11 - 2i.
  const auto straight = n * d, crossed = n * swapPairs(d);
  return complex(straight + swapPairs(straight), crossed - swapPairs(crossed));
}
template <class T, int N>
VEK_INLINE Lanes<T, N> squaredMagnitude(const Lanes<T, N>& d) {
  const auto squares = d * d;
  return squares + swapPairs(squares);
}

// Divides 16-bit complex numbers, four at a time, scaled by `factor`. zeroDivisor gathers over the
// whole row whether a divisor was 0.
struct Quotient16sc {
  double factor;
  SeenInColours<C1, double> zeroDivisor{};

  VEK_INLINE Lanes<int32_t, 4> operator()(const Lanes<int32_t, 4>& n, const Lanes<int32_t, 4>& d) {
    const auto divisor = parts(d), square = squaredMagnitude(divisor);
    const auto zero = square == 0;
    zeroDivisor.note(zero);
    // Both lanes of `square` hold the same value, so one factor scales both parts. (3 + 4i) / (1 +
    // 2i) with factor 1 gives 11 / 5 = 2.2 and -2 / 5 = -0.4 before rounding.
    const auto q = timesConjugate(parts(n), divisor) * (broadcast<8>(factor) / square);
    const auto limited = max(min(q, 32767), -32768);
    // With a zero divisor the quotient is infinite or NaN; the mask makes both parts 0 before they
    // are converted to integers.
    return {(Vector<int32_t>)narrow<int16_t>(roundToInt(bitsAs<double>(~zero) & limited)).v};
  }
  VEK_INLINE static Lanes<double, 8> parts(const Lanes<int32_t, 4>& z) {
    return toReal<double>(Lanes<int16_t, 8>{(Vector<int16_t>)z.v});
  }
};

struct Quotient32fc {
  SeenInColours<C1, float> zeroDivisor{};

  VEK_INLINE Lanes<double, 2> operator()(const Lanes<double, 2>& n, const Lanes<double, 2>& d) {
    const auto divisor = parts(d), square = squaredMagnitude(divisor);
    const auto zero = square == 0;
    zeroDivisor.note(zero);
    // The mask sets all bits where the divisor is 0, so both parts become NaN there.
    return {(Vector<double>)(timesConjugate(parts(n), divisor) / square | bitsAs<float>(zero)).v};
  }
  // A double is just the carrier of a complex number's 64 bits here; no arithmetic is done on it
  // as a double.
  VEK_INLINE static Lanes<float, 4> parts(const Lanes<double, 2>& z) { return {(Vector<float>)z.v}; }
};

}  // namespace

void conjVec32fc(const Vek32fc* src, Vek32fc* dst, int32_t len) {
  // The XOR flips the sign bit, so an imaginary 0 becomes -0.
  mapArray([](const auto& z) { return complex(z, z ^ -0.0f); }, &dst->re, 2 * len, &src->re);
}
void conjVec64fc(const Complex64f* src, Complex64f* dst, int32_t len) {
  mapArray([](const auto& z) { return complex(z, z ^ -0.0); }, &dst->re, 2 * len, &src->re);
}
void conjVec16sc(const Complex16s* src, Complex16s* dst, int32_t len) {
  const auto conjugate = [](const Lanes<int16_t, 8>& z) {
    // Subtracting with saturation turns an imaginary -32768 into 32767, where a plain negation
    // would leave it negative.
    const auto negative = subSaturated(Lanes<int16_t, 8>{}, z);
    // The mask 0xAA takes the odd lanes, the imaginary parts, from the negated register.
    return Lanes<int16_t, 8>{(Vector<int16_t>)_mm_blend_epi16((__m128i)z.v, (__m128i)negative.v, 0xAA)};
  };
  mapArray(conjugate, &dst->re, 2 * len, &src->re);
}

void magnitudeVec64fc(const Complex64f* src, double* dst, int32_t len) {
  for (int32_t i = 0; i < len; ++i) {
    const double re = loadOne(&src[i].re), im = loadOne(&src[i].im);
    storeOne(dst + i, std::sqrt(re * re + im * im));
  }
}
void magnitudeVec16sc32f(const Complex16s* src, float* dst, int32_t len) {
  // Each complex number is one int32_t lane that gives one float, so both sides count `len`
  // elements. 3 + 4i gives the root of 25, so 5.
  mapArray([](const auto& z) { return squareRoot(toFloat(squareOfIntegers(z))); }, dst, len, wholes(src));
}
void magnitudeVec16scSfs(const Complex16s* src, int16_t* dst, int32_t len, int32_t scaleShift) {
  const auto magnitude = [factor = powerOfTwo(-scaleShift)](const auto& z) {
    return narrow<int16_t>(scaledRoot(squareOfIntegers(z), factor));
  };
  mapArray(magnitude, dst, len, wholes(src));
}

VekStatus mulVec32fcInPlace(const Vek32fc* src, Vek32fc* srcDst, int32_t len) {
  if (Check check = Check().pointers(src, srcDst).require(len >= 1, vekStatusInvalidSize)) return check;
  mapArray([](const auto& a, const auto& b) { return multiply(a, b); }, &srcDst->re, 2 * len, &srcDst->re, &src->re);
  return vekStatusOk;
}

void sqrVec32fc(const Vek32fc* src, Vek32fc* dst, int32_t len) {
  mapArray([](const auto& z) { return Square()(realParts(z), imaginaryParts(z)); }, &dst->re, 2 * len, &src->re);
}
void sqrVec64fc(const Complex64f* src, Complex64f* dst, int32_t len) { mapComplex<double>(src, dst, len, Square()); }
void sqrVec16scSfs(const Complex16s* src, Complex16s* dst, int32_t len, int32_t scaleShift) {
  mapComplex<int16_t>(src, dst, len, [factor = powerOfTwo(-scaleShift)](const auto& re, const auto& im) {
    // Halves go to the even number here, whatever the caller's mode; toInt16() then finds whole
    // numbers and just limits them. 3 + 4i with scaleShift 1 gives -3.5 and 12, so -4 and 12.
    return toWhole<_MM_FROUND_TO_NEAREST_INT>(Square()(re, im) * factor);
  });
}

// As the work is done in double, the squares of the largest floats don't overflow.
void sqrtVec32fc(const Vek32fc* src, Vek32fc* dst, int32_t len) { mapComplex<float>(src, dst, len, PrincipalRoot()); }
void sqrtVec64fc(const Complex64f* src, Complex64f* dst, int32_t len) {
  mapComplex<double>(src, dst, len, PrincipalRoot());
}
void sqrtVec16sc(const Complex16s* src, Complex16s* dst, int32_t len) {
  mapComplex<int16_t>(src, dst, len, [](const auto& re, const auto& im) {
    // |z| is rounded before it is used. It can't fall below |re|, which is whole, so neither root
    // gets a negative argument.
    const auto whole = toWhole<_MM_FROUND_TO_NEAREST_INT>(absolute(re, im));
    // Half of the sum is rounded up before the root. For 3i both sums are 3, which gives 1.5, then
    // 2, then a root of 1.41 that toInt16() rounds in the caller's mode.
    const auto part = [&](const auto& twice) { return squareRoot(toWhole<_MM_FROUND_TO_POS_INF>(twice * 0.5)); };
    const auto sign = bitsAs<double>(im < 0) & (im ^ magnitude(im));
    return complex(part(whole + re), part(whole - re) ^ sign);
  });
}
void sqrtVec16scSfs(const Complex16s* src, Complex16s* dst, int32_t len, int32_t scaleShift) {
  // The factor stands under the root: its 1/2 belongs to the formula, and 2 to the power of -2 *
  // scaleShift comes out as -scaleShift. For 3 + 4i and scaleShift 1 it is 1/8, and the roots of
  // 8/8 and 2/8 are 1 and 0.5.
  mapComplex<int16_t>(src, dst, len, [factor = powerOfTwo(-1 - 2 * scaleShift)](const auto& re, const auto& im) {
    const auto whole = absolute(re, im);
    const auto sign = bitsAs<double>(im < 0) & (im ^ magnitude(im));
    return complex(squareRoot((whole + re) * factor), squareRoot((whole - re) * factor) ^ sign);
  });
}
// Has the same scale as sqrtVec16scSfs(), but finds the smaller part by division and not from a
// difference. For 3 + 4i and scaleShift 1, `larger` is 1 and the other part is 4 / 8 / 1 = 0.5.
void sqrtVec16scSfsDiv(const Complex16s* src, Complex16s* dst, int32_t len, int32_t scaleShift) {
  mapComplex<int16_t>(src, dst, len, [factor = powerOfTwo(-1 - 2 * scaleShift)](const auto& re, const auto& im) {
    const auto larger = squareRoot((absolute(re, im) + magnitude(re)) * factor);
    return rootWithParts(re, im, larger, smallerPart(magnitude(im) * factor, larger));
  });
}

int32_t divVec16scSfs(const Complex16s* src1, const Complex16s* src2, Complex16s* dst, int32_t len,
                      int32_t scaleShift) {
  Quotient16sc op{std::ldexp(1.0, -scaleShift)};
  // src1 holds the divisors: the operator takes the dividend first, so the result is src2 / src1.
  mapRow<C1, 4>(op, wholes(dst), (size_t)len, RowSource<int32_t>{wholes(src2)}, RowSource<int32_t>{wholes(src1)});
  return (bool)op.zeroDivisor;
}

void divCVec16scSfs(const Complex16s* src, const Complex16s* value, Complex16s* dst, int32_t len, int32_t scaleShift) {
  Quotient16sc op{std::ldexp(1.0, -scaleShift)};
  // Read before the row is written, so the divisor stays the same even if dst covers `value`. If
  // it is 0, the results are 0.
  const int32_t divisor = loadOne(wholes(value));
  mapRow<C1, 4>(op, wholes(dst), (size_t)len, RowSource<int32_t>{wholes(src)}, perChannel<C1>(&divisor).row(0));
}

int32_t divVec32fc(const Vek32fc* src1, const Vek32fc* src2, Vek32fc* dst, int32_t len) {
  const auto numbers = [](const Vek32fc* z) { return RowSource<double>{reinterpret_cast<const double*>(z)}; };
  Quotient32fc op;
  // As in divVec16scSfs(), the result is src2 / src1. Each register holds two complex numbers.
  mapRow<C1, 2>(op, reinterpret_cast<double*>(dst), (size_t)len, numbers(src2), numbers(src1));
  return (bool)op.zeroDivisor;
}

}  // namespace vek
