/*
 * Checks the absolute value, square, square root, exponential and logarithm of images, in place
 * and out of place. The exported functions are wrapped in Forms, which hides the scale factor, so
 * that the same helpers serve integers and floats. One test ties each layout and shape to the
 * one-channel function on a single pixel; the integer tests then run that one-channel function
 * over every value of its type and compare with double arithmetic. The rest covers rounding modes,
 * the caller's floating-point state, warnings and the order of refusals.
 */
#include <nmmintrin.h>

#include <cmath>
#include <functional>
#include <limits>

#include "kit/arithmetic.h"
#include "kit/exceptions.h"
#include "kit/forms.h"
#include "vek/unary.h"

namespace {

// Exported functions of one image with all arguments but the images bound.
template <class T>
struct Forms {
  // Both take their arguments in the order of the exported functions, with steps in bytes; a scale
  // factor, if there is one, is already captured.
  std::function<VekStatus(const T*, int32_t, T*, int32_t, VekImageSize)> outOfPlace;
  std::function<VekStatus(T*, int32_t, VekImageSize)> inPlace;
};

#define UNSCALED(name, type, layout) \
  Forms<T>{veki##name##_##type##_##layout##R, veki##name##_##type##_##layout##IR}
#define SCALED(name, type, layout, scaleShift)                                                \
  Forms<T>{[=](auto... a) { return veki##name##_##type##_##layout##RSfs(a..., scaleShift); }, \
           [=](auto... a) { return veki##name##_##type##_##layout##IRSfs(a..., scaleShift); }}

// A pixel's result depends on nothing but the pixel: whatever the shape, it is that of an image of one element.
template <class T>
void expectSameAsAlone(const Forms<T>& forms, const Forms<T>& alone, int channels, int colours) {
  // Any warning will do here.
  const auto warned = [](const auto& form) {
    // Relies on errors being below vekStatusOk and warnings above it: warnings become vekStatusOk,
    // errors pass through. The returned lambda refers to form, which must outlive it; here forms
    // does.
    return [&](auto... arguments) { return std::min<VekStatus>(form(arguments...), vekStatusOk); };
  };
  kit::expectOneImage<T>(warned(forms.outOfPlace), warned(forms.inPlace), {channels, colours}, [&](T x, int) {
    // The reference for one value is the one-channel function itself on a 1 by 1 image, so this
    // shows consistency only. Whether the values are right is left to the tests below.
    T result;
    alone.outOfPlace(&x, sizeof(T), &result, sizeof(T), {1, 1});
    return result;
  });
}

TEST(Unary, NoPixelDependsOnItsPlace) {
  // Roots and logarithms of negative numbers are invalid operations, so the guard stays for the
  // whole test.
  const kit::MaskedExceptions masked;
#define EXPECT_SAME(name, type, layout, channels, colours) \
  expectSameAsAlone<T>(UNSCALED(name, type, layout), UNSCALED(name, type, C1), channels, colours);
#define EXPECT_SAME_SFS(name, type, layout, channels, colours, scaleShift) \
  expectSameAsAlone<T>(SCALED(name, type, layout, scaleShift), SCALED(name, type, C1, scaleShift), channels, colours);
#define EXPECT_SAME_INTEGER(type)                  \
  EXPECT_SAME_SFS(Sqr, type, C1, 1, 1, 3)          \
  EXPECT_SAME_SFS(Sqr, type, C3, 3, 3, 0)          \
  EXPECT_SAME_SFS(Sqr, type, C3, 3, 3, 9)          \
  EXPECT_SAME_SFS(Sqr, type, C3, 3, 3, -1)         \
  EXPECT_SAME_SFS(Sqr, type, C4, 4, 4, 0)          \
  EXPECT_SAME_SFS(Sqr, type, C4, 4, 4, 9)          \
  EXPECT_SAME_SFS(Sqr, type, C4, 4, 4, -1)         \
  EXPECT_SAME_SFS(Sqr, type, AC4, 4, 3, 0)         \
  EXPECT_SAME_SFS(Sqr, type, AC4, 4, 3, 9)         \
  EXPECT_SAME_SFS(Sqr, type, AC4, 4, 3, -1)        \
  EXPECT_SAME_SFS(Sqrt, type, C1, 1, 1, -2)        \
  EXPECT_SAME_SFS(Sqrt, type, C3, 3, 3, 0)         \
  EXPECT_SAME_SFS(Sqrt, type, C3, 3, 3, -7)        \
  EXPECT_SAME_SFS(Sqrt, type, AC4, 4, 3, 0)        \
  EXPECT_SAME_SFS(Sqrt, type, AC4, 4, 3, -7)       \
  EXPECT_SAME_SFS(Exp, type, C1, 1, 1, 0)          \
  EXPECT_SAME_SFS(Exp, type, C3, 3, 3, -1)         \
  EXPECT_SAME_SFS(Ln, type, C1, 1, 1, -3)          \
  EXPECT_SAME_SFS(Ln, type, C3, 3, 3, -3)
  {
    using T = uint8_t;
    // The macros use the T of the enclosing block, so each block must declare the type that
    // matches its suffix.
    EXPECT_SAME_INTEGER(8u)
  }
  {
    using T = uint16_t;
    EXPECT_SAME_INTEGER(16u)
  }
  {
    using T = int16_t;
    EXPECT_SAME_INTEGER(16s)
    EXPECT_SAME(Abs, 16s, C1, 1, 1)
    EXPECT_SAME(Abs, 16s, C3, 3, 3)
    EXPECT_SAME(Abs, 16s, C4, 4, 4)
    EXPECT_SAME(Abs, 16s, AC4, 4, 3)
  }
  {
    using T = float;
    EXPECT_SAME(Abs, 32f, C1, 1, 1)
    EXPECT_SAME(Abs, 32f, C3, 3, 3)
    EXPECT_SAME(Abs, 32f, C4, 4, 4)
    EXPECT_SAME(Abs, 32f, AC4, 4, 3)
    EXPECT_SAME(Sqr, 32f, C1, 1, 1)
    EXPECT_SAME(Sqr, 32f, C3, 3, 3)
    EXPECT_SAME(Sqr, 32f, C4, 4, 4)
    EXPECT_SAME(Sqr, 32f, AC4, 4, 3)
    EXPECT_SAME(Sqrt, 32f, C1, 1, 1)
    EXPECT_SAME(Sqrt, 32f, C3, 3, 3)
    EXPECT_SAME(Sqrt, 32f, AC4, 4, 3)
    EXPECT_SAME(Exp, 32f, C1, 1, 1)
    EXPECT_SAME(Exp, 32f, C3, 3, 3)
    EXPECT_SAME(Ln, 32f, C1, 1, 1)
    EXPECT_SAME(Ln, 32f, C3, 3, 3)
  }
}

// f(x) for every x that the type has.
template <class T, class Expect>
void forEveryValue(const Forms<T>& forms, Expect expect) {
  // 256 or 65536 values in a single row. For signed types the cast below wraps the upper half to
  // the negative values.
  const int count = 1 << 8 * sizeof(T);
  std::vector<T> src(count), dst(count);
  for (int i = 0; i < count; ++i) src[i] = (T)i;
  // Warnings are let through, since the full range includes negative numbers and zero, for which
  // roots and logarithms warn.
  EXPECT_GE(forms.outOfPlace(src.data(), count * sizeof(T), dst.data(), count * sizeof(T), {count, 1}), vekStatusOk);
  for (int i = 0; i < count; ++i) expect(src[i], dst[i]);
}

// Caps at the top only, so x must not be below the range of T. Infinity becomes the largest value.
template <class T>
T limited(double x) {
  return (T)std::min<double>(x, std::numeric_limits<T>::max());
}

// Squares fit a double exactly and ldexp only moves the exponent, so nearbyint does the only
// rounding, with halves to even: 3 squared at shift 1 is 4.5 and must give 4.
TEST(Unary, IntegerSquaresAreExact) {
#define EXPECT_SQUARES(type, T)                                                                          \
  for (int shift : {-40, -16, -15, -8, -7, -2, -1, 0, 1, 2, 3, 9, 15, 16, 17, 18, 30, 31, 32, 33, 40})   \
    forEveryValue<T>(SCALED(Sqr, type, C1, shift), [=](T x, T result) {                                  \
      const double square = std::ldexp((double)x * x, -shift);                                           \
      ASSERT_EQ(result, limited<T>(std::nearbyint(square))) << +x << " squared at " << shift;            \
    });
  { using T = uint8_t; EXPECT_SQUARES(8u, T) }
  { using T = uint16_t; EXPECT_SQUARES(16u, T) }
  { using T = int16_t; EXPECT_SQUARES(16s, T) }
}

// Negative values count as zero and so have the root 0. Halves go to even: the root of 25 at shift
// 1 is 2.5 and must give 2, that of 9 is 1.5 and also gives 2.
TEST(Unary, IntegerRootsAreExact) {
#define EXPECT_ROOTS(type, T)                                                                            \
  for (int shift : {-40, -16, -15, -14, -9, -8, -4, -3, -2, -1, 0, 1, 2, 3, 8, 9, 40})                   \
    forEveryValue<T>(SCALED(Sqrt, type, C1, shift), [=](T x, T result) {                                 \
      const double root = std::sqrt((double)std::max<T>(x, 0)) * std::ldexp(1.0, -shift);                \
      ASSERT_EQ(result, limited<T>(std::nearbyint(root))) << "root of " << +x << " at " << shift;        \
    });
  { using T = uint8_t; EXPECT_ROOTS(8u, T) }
  { using T = uint16_t; EXPECT_ROOTS(16u, T) }
  { using T = int16_t; EXPECT_ROOTS(16s, T) }
}

// Unlike squares and roots, a half goes up here: exp(0) at shift 1 is 0.5 and must give 1, where
// halves to even would give 0. Large exponents overflow to infinity in double, which limited turns
// into the largest value.
TEST(Unary, IntegerExponentialsRoundHalfUp) {
  const kit::MaskedExceptions masked;
#define EXPECT_EXPONENTIALS(type, T)                                                                     \
  for (int shift : {-1023, -40, -17, -16, -15, -8, -7, -6, -1, 0, 1, 2, 9, 16, 17, 300, 1000})           \
    forEveryValue<T>(SCALED(Exp, type, C1, shift), [=](T x, T result) {                                  \
      const double value = std::exp((double)x) * std::ldexp(1.0, -shift);                                \
      ASSERT_EQ(result, limited<T>(std::floor(value + 0.5))) << "exp " << +x << " at " << shift;         \
    });
  { using T = uint8_t; EXPECT_EXPONENTIALS(8u, T) }
  { using T = uint16_t; EXPECT_EXPONENTIALS(16u, T) }
  { using T = int16_t; EXPECT_EXPONENTIALS(16s, T) }

  // Shift -1023 is the last for which 2^-shift is finite in double, so the formula above cannot
  // serve for INT32_MIN. This case stands alone: exp(0) is 1 and saturates.
  uint8_t zero = 0;
  EXPECT_EQ(vekiExp_8u_C1IRSfs(&zero, 1, {1, 1}, INT32_MIN), vekStatusOk);
  EXPECT_EQ(zero, 255);
}

// The smallest value of the type stands for a missing logarithm: 0 if unsigned, -32768 if signed.
// Elsewhere the result may miss the nearest integer by a little, as the allowance above one half
// grows with the size of the logarithm.
TEST(Unary, IntegerLogarithms) {
#define EXPECT_LOGARITHMS(type, T)                                                                          \
  for (int shift : {-40, -17, -16, -15, -14, -13, -8, -4, -3, -2, -1, 0, 1, 2, 3, 4, 5, 40})                \
    forEveryValue<T>(SCALED(Ln, type, C1, shift), [=](T x, T result) {                                      \
      if (x <= 0) {                                                                                         \
        ASSERT_EQ(result, std::numeric_limits<T>::lowest());                                                \
        return;                                                                                             \
      }                                                                                                     \
      const double value = std::log((double)x) * std::ldexp(1.0, -shift);                                   \
      const double exact = std::min<double>(value, std::numeric_limits<T>::max());                          \
      ASSERT_LE(std::abs(result - exact), 0.5 + 1e-6 * exact) << "ln " << +x << " at " << shift;            \
    });
  { using T = uint8_t; EXPECT_LOGARITHMS(8u, T) }
  { using T = uint16_t; EXPECT_LOGARITHMS(16u, T) }
  { using T = int16_t; EXPECT_LOGARITHMS(16s, T) }

  // Single precision decides next to a tie.
  const uint16_t src[] = {938, 1808, 1809};
  uint16_t dst[3];
  vekiLn_16u_C1RSfs(src, 6, dst, 6, {1, 1}, -4);
  EXPECT_EQ(dst[0], 110);
  vekiLn_16u_C1RSfs(src + 1, 6, dst + 1, 6, {2, 1}, 0);
  EXPECT_EQ(dst[1], 7);
  EXPECT_EQ(dst[2], 8);
}

// Only where 16 bits hold many levels do logarithms follow the rounding that a caller has set.
TEST(Unary, IntegerLogarithmsInEachRoundingMode) {
  const auto logarithms = [](const auto& forms) {
    std::vector<int> results;
    forEveryValue(forms, [&](auto, auto result) { results.push_back(result); });
    return results;
  };
  // Takes the results in the current mode as the reference, then requires the same ones in every
  // arithmetic that the kit sets.
  const auto expectNearest = [&](const auto& forms, int shift) {
    const auto nearest = logarithms(forms);
    kit::inEachArithmetic([&] { EXPECT_EQ(logarithms(forms), nearest) << shift; });
  };
#define EXPECT_NEAREST(type, ...) \
  for (int shift : {__VA_ARGS__}) expectNearest(SCALED(Ln, type, C1, shift), shift);
  { using T = uint8_t; EXPECT_NEAREST(8u, -8, -3, -1, 0, 2, 4) }
  { using T = uint16_t; EXPECT_NEAREST(16u, -16, -15, -1, 0, 3, 5) }
  { using T = int16_t; EXPECT_NEAREST(16s, -15, -14, 0, 1, 4, 40) }

  // These shifts are next to ones listed above: -14 and -2 lie just inside -15 and -1 for unsigned
  // values, -13 and -1 just inside -14 and 0 for signed. Here rounding up must show: ln(5) * 2^14
  // is about 26369.03 and gives 26370, ln(3) * 4 is about 4.39 and gives 5.
  const kit::Arithmetic up(_MM_ROUND_UP);
  uint16_t lowest = 5, highest = 3;
  int16_t lowestSigned = 2, highestSigned = 3;
  vekiLn_16u_C1IRSfs(&lowest, 2, {1, 1}, -14);
  vekiLn_16u_C1IRSfs(&highest, 2, {1, 1}, -2);
  vekiLn_16s_C1IRSfs(&lowestSigned, 2, {1, 1}, -13);
  vekiLn_16s_C1IRSfs(&highestSigned, 2, {1, 1}, -1);
  EXPECT_EQ(lowest, 26370);
  EXPECT_EQ(highest, 5);
  EXPECT_EQ(lowestSigned, 5679);
  EXPECT_EQ(highestSigned, 3);
}

// From subnormal numbers to infinity, and where the results are.
TEST(Unary, ExponentialsAndLogarithmsOfFloats) {
  const kit::MaskedExceptions masked;
  // The type of the parameter exact picks the double overload of std::exp and std::log.
  const auto check = [](auto function, double (*exact)(double), const std::vector<float>& src) {
    std::vector<float> dst(src.size());
    const int32_t stride = (int32_t)(src.size() * sizeof(float));
    ASSERT_EQ(function(src.data(), stride, dst.data(), stride, {(int)src.size(), 1}), vekStatusOk);
    for (size_t i = 0; i < src.size(); ++i) {
      const double expected = exact(src[i]);
      if (std::isinf((float)expected)) ASSERT_EQ(dst[i], INFINITY) << src[i];
      else ASSERT_NEAR(dst[i], expected, std::abs(expected) * 0x1p-22 + 0x1p-149) << src[i];
    }
  };
  std::vector<float> exponents, numbers;
  // Runs from results that underflow to zero, below about -104, to results that overflow, above
  // about 88.7.
  for (float x = -110; x < 95; x += 0.01f) exponents.push_back(x);
  // x has to be a double: in single precision 2^-149 times 1.01 rounds back to 2^-149 and the loop
  // would never end.
  for (double x = 0x1p-149; x < 3e38; x *= 1.01) numbers.push_back((float)x);
  check(vekiExp_32f_C1R, std::exp, exponents);
  check(vekiLn_32f_C1R, std::log, numbers);
}

TEST(Unary, SquaresAndRootsOfFloatsAreRoundedOnce) {
  // The bounds keep the squares between about 1e-36 and 1e36, within the normal range of float.
  // The square is exact in double, so the conversion to float is its only rounding.
  for (float x = 1e-18f; x < 1e18f; x *= 1.7f) {
    float square = x, root = x;
    vekiSqr_32f_C1IR(&square, 4, {1, 1});
    vekiSqrt_32f_C1IR(&root, 4, {1, 1});
    EXPECT_EQ(square, (float)((double)x * x));
    EXPECT_EQ(root, (float)std::sqrt((double)x));
  }
}

TEST(Unary, AbsoluteValueKeepsBits) {
  // Minus zero, minus infinity, a NaN with a payload and a negative subnormal number. They are
  // compared as integers, because NaN equals nothing and a lost payload would go unnoticed.
  const uint32_t src[] = {0x80000000, 0xFF800000, 0xFFC12345, 0x80000001};
  uint32_t dst[4];
  vekiAbs_32f_C1R((const float*)src, 16, (float*)dst, 16, {4, 1});
  for (int i = 0; i < 4; ++i) EXPECT_EQ(dst[i], src[i] & 0x7FFFFFFF);
  // The magnitude 32768 does not fit, so the result saturates.
  int16_t lowest = -32768;
  vekiAbs_16s_C1IR(&lowest, 2, {1, 1});
  EXPECT_EQ(lowest, 32767);
}

// Whatever a caller has set: rounding, exceptions that trap, flags.
TEST(Unary, CallersKeepTheirFloatingPointState) {
  const VekImageSize one = {1, 1};
  uint16_t root = 36840;
  int16_t exponential = 3, logarithm = 3;
  float negative = -1;

  const unsigned before = _mm_getcsr(), upward = _MM_ROUND_UP;  // all exceptions trap
  // With no exception masked, even an inexact result would trap unless the functions mask
  // exceptions themselves.
  _mm_setcsr(upward);
  vekiSqrt_16u_C1IRSfs(&root, 2, one, -3);
  vekiExp_16s_C1IRSfs(&exponential, 2, one, 0);
  vekiLn_16s_C1IRSfs(&logarithm, 2, one, -3);
  vekiSqrt_32f_C1IR(&negative, 4, one);
  const unsigned after = _mm_getcsr();
  // Restored before the first expectation, so that no test framework code runs with traps enabled.
  _mm_setcsr(before);
  // Equality also shows that no exception flag was left behind.
  EXPECT_EQ(after, upward);
  // The root of 36840 times 8 is just below 1535.5, and exp(3) is about 20.09. Rounding up, as the
  // caller has set, would give 1536 and 21.
  EXPECT_EQ(root, 1535);
  EXPECT_EQ(exponential, 20);
  EXPECT_EQ(logarithm, 9);
  EXPECT_TRUE(std::isnan(negative));
}

// Warnings leave no pixel undone, and alpha raises none.
TEST(Unary, Warnings) {
  const kit::MaskedExceptions masked;
  int16_t roots[] = {9, -4, 16, 25, 36, 49, 64, -81};
  EXPECT_EQ(vekiSqrt_16s_C1IRSfs(roots, 8, {4, 2}, 0), vekStatusNegativeRootWarning);
  EXPECT_EQ(roots[1], 0);
  EXPECT_EQ(roots[6], 8);
  int16_t alpha[] = {9, 4, 16, -1, 36, 49, 64, -81};
  // Both negative values are alpha, which this layout neither reads as a colour nor warns about.
  EXPECT_EQ(vekiSqrt_16s_AC4IRSfs(alpha, 16, {2, 1}, 0), vekStatusOk);
  float negative[] = {4, 4, 4, -4, 9, -9, 9, 9};
  EXPECT_EQ(vekiSqrt_32f_AC4IR(negative, 16, {1, 1}), vekStatusOk);
  // The first pixel goes through a second time, its colours now 2, so the warning can come only
  // from the -9 in the second. Alpha keeps its 9.
  EXPECT_EQ(vekiSqrt_32f_AC4IR(negative, 32, {2, 1}), vekStatusNegativeRootWarning);
  EXPECT_TRUE(std::isnan(negative[5]));
  EXPECT_EQ(negative[7], 9);
  float opaque[] = {4, 9, 16, 25, 4, 9, 16, -25};
  EXPECT_EQ(vekiSqrt_32f_C4IR(opaque, 16, {1, 1}), vekStatusOk);
  EXPECT_EQ(opaque[3], 5);
  // With four colours the last channel counts, so -25 causes a warning.
  EXPECT_EQ(vekiSqrt_32f_C4IR(opaque, 32, {2, 1}), vekStatusNegativeRootWarning);
  // Neither NaN nor minus zero counts as a negative number.
  float nan = NAN, minusZero = -0.0f;
  EXPECT_EQ(vekiSqrt_32f_C1IR(&nan, 4, {1, 1}), vekStatusOk);
  EXPECT_EQ(vekiSqrt_32f_C1IR(&minusZero, 4, {1, 1}), vekStatusOk);

  // Of integers the first element without a logarithm is reported, of floats the last in its row.
  const struct { int a, b; VekStatus integer, real; } cases[] = {
      {0, -1, vekStatusLogOfZeroWarning, vekStatusLogOfNegativeWarning},
      {-1, 0, vekStatusLogOfNegativeWarning, vekStatusLogOfZeroWarning},
      {1, 2, vekStatusOk, vekStatusOk}};
  for (const auto& c : cases) {
    int16_t integers[] = {5, (int16_t)c.a, (int16_t)c.b, 0, -1, 5};
    float reals[] = {5, (float)c.a, (float)c.b, 1, 1, 5};
    // The second row holds 0 and -1, so the case that expects no warning uses only the first. In
    // the others it must not replace the status found in the first.
    EXPECT_EQ(vekiLn_16s_C1IRSfs(integers, 6, {3, c.integer == vekStatusOk ? 1 : 2}, -1), c.integer);
    EXPECT_EQ(vekiLn_32f_C1IR(reals, 12, {3, 2}), c.real);
    // Both are ln(5): the row after the one with the warning must still be done.
    EXPECT_EQ(reals[5], reals[0]);
  }
  // Between rows the first one counts, so -1 decides although the zero comes later.
  float column[] = {1, 5, -1, 0};  // the first row that has one
  EXPECT_EQ(vekiLn_32f_C1IR(column, 4, {1, 4}), vekStatusLogOfNegativeWarning);
  uint8_t zero[] = {1, 0, 255};
  EXPECT_EQ(vekiLn_8u_C1IRSfs(zero, 3, {3, 1}, 0), vekStatusLogOfZeroWarning);
  EXPECT_EQ(zero[2], 6);
}

TEST(Unary, RefusesInOrder) {
  int16_t x = 4;
  // Everything is wrong at once here, so this fixes that pointers come first; the next call does
  // the same for size before step.
  EXPECT_EQ(vekiAbs_16s_C1R(nullptr, 0, &x, 0, {0, 0}), vekStatusNullPointer);
  EXPECT_EQ(vekiSqr_16s_C3IRSfs(&x, 0, {0, 1}, 0), vekStatusInvalidSize);
  EXPECT_EQ(vekiSqrt_16s_AC4RSfs(&x, 2, &x, 0, {1, 1}, 0), vekStatusInvalidStep);
  // Negative steps are refused here.
  EXPECT_EQ(vekiExp_16s_C1IRSfs(&x, -2, {1, 1}, 0), vekStatusInvalidStep);
  EXPECT_EQ(vekiLn_16s_C1IRSfs(nullptr, 2, {1, 1}, 0), vekStatusNullPointer);
  EXPECT_EQ(x, 4);
}

}  // namespace
