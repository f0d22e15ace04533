/*
 * Checks division of integers and floats against rules written out here, because types and layouts
 * do not all round alike. For integers, quotient divides exactly in 64 bits, fixedPoint works in
 * 16.16 and timesReciprocal multiplies by a float reciprocal. Each is bound to a scale factor, and
 * where needed a rounding, to give the helpers a function of dividend, divisor and status. Chosen
 * cases then cover halves, zero divisors, exception flags and the order of argument checks.
 * Floating-point exceptions trap by default, so tests that expect infinities or NaNs either mask
 * them or prove that the function copes.
 */
#include <cmath>

#include "arith/forms.h"
#include "kit/arithmetic.h"
#include "kit/exceptions.h"
#include "vek/divide.h"

using namespace arith;

namespace {

// n * 2^-scaleShift / d, rounded and limited. Any 64-bit number of units and halves is exact.
template <class T>
T quotient(T n, T d, VekStatus& status, int32_t scaleShift, VekRounding rounding = vekRoundNearestEven) {
  // Held in 64 bits so that the result is compared with the limits before it is narrowed.
  const int64_t lowest = std::numeric_limits<T>::min(), highest = std::numeric_limits<T>::max();
  if (d == 0) {
    status = vekStatusZeroDenominatorWarning;
    // Over 0 the dividend's sign decides: 0 gives 0, a positive number the highest value and a
    // negative one the lowest, whatever the scale factor.
    return n == 0 ? 0 : n > 0 ? highest : lowest;
  }
  // Limits the shifts so that they fit: a 16-bit number moved by 40 stays below 2^57. Larger
  // factors change nothing, as 2^40 already brings any quotient of these types to 0 or past its
  // limit.
  const int shift = std::clamp(scaleShift, -40, 40);
  const int64_t dividend = std::abs((int64_t)n) << std::max(-shift, 0);
  const int64_t divisor = std::abs((int64_t)d) << std::max(shift, 0);
  int64_t whole = dividend / divisor;
  // Twice the rest is compared with the divisor, which finds halves without fractions. For 5 / 2
  // the whole is 2 and twice the rest equals the divisor: half away gives 3, nearest even keeps 2.
  // For 7 / 2 the whole 3 is odd, and both give 4. Rounding to zero adds nothing.
  const int64_t twiceRest = dividend % divisor * 2;
  if (rounding == vekRoundHalfAway) whole += twiceRest >= divisor;
  if (rounding == vekRoundNearestEven) whole += twiceRest > divisor || (twiceRest == divisor && whole % 2 != 0);
  // The sign is put back after rounding the magnitude, so -5 / 2 goes to -3 when halves go away
  // from zero. The limits also catch -32768 / -1 = 32768, which becomes 32767.
  return (T)std::clamp((n < 0) != (d < 0) ? -whole : whole, lowest, highest);
}

template <class T>
auto exact(int32_t scaleShift, VekRounding rounding = vekRoundNearestEven) {
  return [=](T n, T d, VekStatus& status) { return quotient(n, d, status, scaleShift, rounding); };
}

// 16.16 fixed point, where an odd quotient is rounded up from a little below the half.
uint16_t fixedPoint(uint16_t n, uint16_t d, VekStatus& status, int32_t scaleShift) {
  // Must come before the test for a zero divisor, which would set the status.
  if (scaleShift > 16) return 0;  // without a warning
  // Zeros take the exact rule with a scale factor of 0, since their results do not depend on it.
  if (d == 0 || n == 0) return quotient(n, d, status, 0);
  // Even the smallest case, 1 * 2^32 / 65535, is above 65535. Leaving here also keeps the shift
  // below at 47 or less, where a 16-bit dividend still fits 64 bits.
  if (scaleShift < -31) return 65535;
  const uint64_t dividend = (uint64_t)n << (16 + std::max(-scaleShift, 0));
  const uint64_t q = dividend / ((uint64_t)d << std::max(scaleShift, 0));
  // Adds 32767 for an even whole part and 32769 for an odd one, then drops the fraction. 5 / 2 is
  // 163840, and 196607 >> 16 = 2; 7 / 2 is 229376, and 262145 >> 16 = 4.
  return (uint16_t)std::min<uint64_t>((q + 32767 + 2 * (q >> 16 & 1)) >> 16, 65535);
}
// Binds the scale factor, as exact does for quotient.
auto fixedPoint(int32_t scaleShift) {
  return [=](uint16_t n, uint16_t d, VekStatus& status) { return fixedPoint(n, d, status, scaleShift); };
}

template <class T>
auto timesReciprocal(int32_t scaleShift) {
  return [=](T n, T d, VekStatus&) {
    // The scaled reciprocal is rounded to a float before it is multiplied, so a quotient that is
    // exactly a half can land beside it. A divisor of 0 needs no branch, as DivC refuses it.
    const float q = n * (std::ldexp(1.0f, std::clamp(-scaleShift, -40, 40)) / d);
    // Limits before rounding, so the cast is always in range. nearbyint follows the current
    // rounding mode and does not raise the inexact exception.
    return (T)std::nearbyint(std::clamp<float>(q, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
  };
}

TEST(Div, EveryFormOfIntegers) {
  for (const int32_t shift : {0, -9, 3, 40}) {
    SCOPED_TRACE(shift);
    // One exact rule serves 8u and 16s. 16u is split by layout because its AC4 forms follow
    // fixedPoint.
    FORMS(expectTwoImages, Div, 8u, uint8_t, Sfs, exact<uint8_t>(shift), shift)
    FORMS(expectTwoImages, Div, 16s, int16_t, Sfs, exact<int16_t>(shift), shift)
    FORMS_IN_LAYOUT(expectTwoImages, Div, 16u, uint16_t, C1, Sfs, exact<uint16_t>(shift), shift)
    FORMS_IN_LAYOUT(expectTwoImages, Div, 16u, uint16_t, C3, Sfs, exact<uint16_t>(shift), shift)
    FORMS_IN_LAYOUT(expectTwoImages, Div, 16u, uint16_t, C4, Sfs, exact<uint16_t>(shift), shift)
    FORMS_IN_LAYOUT(expectTwoImages, Div, 16u, uint16_t, AC4, Sfs, fixedPoint(shift), shift)
  }
}

TEST(Div, EveryFormOfRoundedQuotients) {
  for (const VekRounding rounding : {vekRoundToZero, vekRoundNearestEven, vekRoundHalfAway})
    for (const int32_t shift : {2, -7}) {
      SCOPED_TRACE(testing::Message() << rounding << ", " << shift);
      // The rule takes the scale factor before the rounding, the function the other way round.
      // With a rounding given, 16u needs no split by layout.
      FORMS(expectTwoImages, Div_Round, 8u, uint8_t, Sfs, exact<uint8_t>(shift, rounding), rounding, shift)
      FORMS(expectTwoImages, Div_Round, 16u, uint16_t, Sfs, exact<uint16_t>(shift, rounding), rounding, shift)
      FORMS(expectTwoImages, Div_Round, 16s, int16_t, Sfs, exact<int16_t>(shift, rounding), rounding, shift)
    }
}

TEST(DivC, EveryForm) {
  for (const int32_t shift : {0, -9, 3, 40}) {
    SCOPED_TRACE(shift);
    // With a constant the rule depends on both type and layout: 8u is exact throughout, C1 of 16s
    // and 16u multiplies by the reciprocal, and the other layouts are exact for 16s and in fixed
    // point for 16u.
    FORMS(expectConstant, DivC, 8u, uint8_t, Sfs, exact<uint8_t>(shift), shift)
    FORMS_IN_LAYOUT(expectConstant, DivC, 16s, int16_t, C1, Sfs, timesReciprocal<int16_t>(shift), shift)
    FORMS_IN_LAYOUT(expectConstant, DivC, 16s, int16_t, C3, Sfs, exact<int16_t>(shift), shift)
    FORMS_IN_LAYOUT(expectConstant, DivC, 16s, int16_t, C4, Sfs, exact<int16_t>(shift), shift)
    FORMS_IN_LAYOUT(expectConstant, DivC, 16s, int16_t, AC4, Sfs, exact<int16_t>(shift), shift)
    FORMS_IN_LAYOUT(expectConstant, DivC, 16u, uint16_t, C1, Sfs, timesReciprocal<uint16_t>(shift), shift)
    FORMS_IN_LAYOUT(expectConstant, DivC, 16u, uint16_t, C3, Sfs, fixedPoint(shift), shift)
    FORMS_IN_LAYOUT(expectConstant, DivC, 16u, uint16_t, C4, Sfs, fixedPoint(shift), shift)
    FORMS_IN_LAYOUT(expectConstant, DivC, 16u, uint16_t, AC4, Sfs, fixedPoint(shift), shift)
  }
  // Floats are multiplied by the reciprocal too, which can differ in the last bit from n / d.
  FORMS(expectConstant, DivC, 32f, float, , [](float n, float d, VekStatus&) { return n * (1 / d); })
}

TEST(DivC, DividesByNumbersWithoutFiniteReciprocal) {
  const kit::MaskedExceptions masked;
  // The reciprocal of 1e-39 would be 1e39, beyond the largest float. Multiplying by an infinite
  // one would turn the 0 in the second channel into a NaN.
  const float divisors[] = {3, 1e-39f, -1e-39f};
  float image[] = {0, 0, 3e-39f, 5, 1e-39f, 1};
  EXPECT_EQ(vekiDivC_32f_C3IR(divisors, image, 24, {2, 1}), vekStatusOk);
  // The divisor 3 still goes by its reciprocal, while the other two channels divide, so 1e-39 over
  // itself is 1.
  const float expected[] = {0, 0, 3e-39f / -1e-39f, 5 * (1 / 3.0f), 1, -INFINITY};
  for (int i = 0; i < 6; ++i) EXPECT_EQ(image[i], expected[i]) << i;
}

TEST(Div, IsExactForEveryScaleFactorAndRounding) {
  for (const int32_t shift : scaleFactors()) {
    // Runs pairs of values through the C1 forms only; the other layouts are covered by the tests
    // of every form.
    expectPairs<uint8_t>(vekiDiv_8u_C1RSfs, exact<uint8_t>(shift), shift);
    expectPairs<uint16_t>(vekiDiv_16u_C1RSfs, exact<uint16_t>(shift), shift);
    expectPairs<int16_t>(vekiDiv_16s_C1RSfs, exact<int16_t>(shift), shift);
    for (const VekRounding rounding : {vekRoundToZero, vekRoundNearestEven, vekRoundHalfAway}) {
      expectPairs<uint8_t>(vekiDiv_Round_8u_C1RSfs, exact<uint8_t>(shift, rounding), rounding, shift);
      expectPairs<uint16_t>(vekiDiv_Round_16u_C1RSfs, exact<uint16_t>(shift, rounding), rounding, shift);
      expectPairs<int16_t>(vekiDiv_Round_16s_C1RSfs, exact<int16_t>(shift, rounding), rounding, shift);
    }
  }
}

// Only a colour's zero divisor counts.
TEST(Div, WarnsOfZeroDivisorsInColours) {
  uint16_t divisors[] = {1, 2, 3, 0}, image[] = {65535, 7, 8, 9};
  // The divisors come first in the calls in place. The only 0 is in alpha, so there is no warning.
  EXPECT_EQ(vekiDiv_16u_AC4IRSfs(divisors, 8, image, 8, {1, 1}, 0), vekStatusOk);
  divisors[1] = 0;
  // 16 is the largest factor at which fixedPoint still reports a zero divisor. 65535 / 65536
  // rounds to 1, the colour over 0 goes to the highest value, and alpha keeps its 9.
  EXPECT_EQ(vekiDiv_16u_AC4IRSfs(divisors, 8, image, 8, {1, 1}, 16), vekStatusZeroDenominatorWarning);
  EXPECT_EQ(image[0], 1);
  EXPECT_EQ(image[1], 65535);
  EXPECT_EQ(image[3], 9);
}

// Around halves, where quotients in fixed point part from the exact rule.
TEST(Div, CutsQuotientsWithAlphaToFixedPoint) {
  for (const int32_t shift : {0, 1, -1, -8})
    for (const uint16_t divisor : {1, 3, 16384, 32767, 32768, 32769, 40001, 43691, 65535})
      for (int halves = 1; halves <= 5; halves += 2)
        for (int i = -2; i <= 2; ++i) {
          // Puts the quotient at 0.5, 1.5 or 2.5 and moves the dividend by up to 2 to either side.
          // For the divisor 16384, three halves and no scaling it is 24576, which is 1.5 times the
          // divisor. The limit keeps large divisors within 16 bits.
          const uint16_t n = (uint16_t)std::min(std::ldexp(halves * divisor, shift - 1) + i, 65535.0);
          const uint16_t divisors[] = {divisor, divisor, divisor, divisor};
          uint16_t image[] = {n, n, n, n};
          VekStatus status = vekStatusOk;
          const uint16_t expected = fixedPoint(n, divisor, status, shift);
          EXPECT_EQ(vekiDiv_16u_AC4IRSfs(divisors, 8, image, 8, {1, 1}, shift), vekStatusOk);
          EXPECT_EQ(image[2], expected) << n << " / " << divisor << " with the scale factor " << shift;
        }
}

// Integers are divided as floats, which must raise no exceptions.
TEST(Div, IntegersByZeroAndBeyondTheirRange) {
  const uint8_t zeros[4] = {};
  const uint16_t zeros16[4] = {}, constants[] = {1, 2, 3};
  uint8_t bytes[] = {1, 0, 7, 9};
  uint16_t words[] = {1, 0, 7, 9}, quotients[] = {1, 0, 7, 9};
  int16_t negative = -32768;
  const VekImageSize one = {1, 1};

  // The statuses are not looked at: the calls must return without a trap and leave limited
  // results.
  vekiDiv_8u_C4IRSfs(zeros, 4, bytes, 4, one, 0);
  vekiDiv_Round_16u_C4IRSfs(zeros16, 8, words, 8, one, vekRoundHalfAway, 0);
  // Divides the results of the call before once more by 0, so the colour that was 65535 must stay
  // there.
  vekiDiv_16u_AC4IRSfs(zeros16, 8, words, 8, one, 0);
  // 7 * 2^31 / 3 is far above the range and must end at its limit, as must the negative number
  // below.
  vekiDivC_16u_AC4IRSfs(constants, quotients, 8, one, -31);
  vekiDivC_16s_C1IRSfs(1, &negative, 2, one, -31);
  EXPECT_EQ(bytes[2], 255);
  EXPECT_EQ(words[2], 65535);
  EXPECT_EQ(quotients[2], 65535);
  EXPECT_EQ(negative, -32768);
}

// The warning tells of it, and so do the flags.
TEST(Div, FloatsByZeroStopNoCaller) {
  const float divisors[] = {0, 4};
  float image[] = {5, 2};
  // Kept to compare with afterwards and to put back.
  const unsigned before = _mm_getcsr();  // divisions by zero trap
  EXPECT_EQ(vekiDiv_32f_C1IR(divisors, 8, image, 8, {2, 1}), vekStatusZeroDenominatorWarning);
  const unsigned after = _mm_getcsr();
  // Restores the register before anything is compared, so the raised flag does not outlive the
  // call under test.
  _mm_setcsr(before);
  // Exactly one flag may be added, and the masks must be as before. 2 / 4 is exact, so it raises
  // no inexact flag that would spoil this.
  EXPECT_EQ(after, before | _MM_EXCEPT_DIV_ZERO);
  EXPECT_EQ(image[0], INFINITY);
  EXPECT_EQ(image[1], 0.5f);
}

TEST(Div, FloatsFollowTheDividendsSignOverZero) {
  const kit::MaskedExceptions masked;
  const float infinity = INFINITY, nan = NAN;
  const float dividends[] = {5, 1, 1, -1, 0, 3e38f, 1, 1, nan};
  // 1 over -0 is expected to be positive infinity, where plain division gives the negative one:
  // the sign of the zero is ignored. 0 over a zero is a NaN, and still warns.
  const float divisors[] = {2, 0, -0.0f, 0, -0.0f, 3e38f, infinity, nan, 1};
  const float expected[] = {2.5f, infinity, infinity, -infinity, nan, 1, 0, nan, nan};
  for (int i = 0; i < 9; ++i) {
    float q = 0;
    // Entries 1 to 4 are those with a zero divisor, of either sign. One pixel per call ties each
    // status to its quotient.
    const VekStatus status = i >= 1 && i <= 4 ? vekStatusZeroDenominatorWarning : vekStatusOk;
    EXPECT_EQ(vekiDiv_32f_C1R(divisors + i, 4, dividends + i, 4, &q, 4, {1, 1}), status);
    if (std::isnan(expected[i])) EXPECT_TRUE(std::isnan(q));
    else EXPECT_EQ(q, expected[i]);
  }
  FORMS(expectTwoImages, Div, 32f, float, , [](float n, float d, VekStatus&) { return n / d; })
}

// Whatever rounding a caller has set: factors this large give 0, and where 16u is divided by 1, halves go to the even.
TEST(Div, TinyQuotientsAndPowersOfTwoInEachRoundingMode) {
  const uint16_t ones[] = {1, 1, 1, 1};
  kit::inEachArithmetic([&] {
    // The type comes from the pixel, so one lambda serves 8u, 16u and 16s, by constant and by
    // image.
    const auto expectZeros = [&]<class T>(auto byConstant, auto byImage, T pixel, int32_t scaleShift) {
      const T one = 1;
      for (const int32_t shift : {scaleShift, 100}) {
        T byOne = pixel, byImageOfOne = pixel;
        EXPECT_EQ(byConstant(one, &byOne, sizeof(T), {1, 1}, shift), vekStatusOk);
        EXPECT_EQ(byImage(&one, sizeof(T), &byImageOfOne, sizeof(T), {1, 1}, shift), vekStatusOk);
        EXPECT_EQ(byOne, 0) << +pixel << " at " << shift;
        EXPECT_EQ(byImageOfOne, 0) << +pixel << " at " << shift;
      }
    };
    // Each factor is the smallest that brings its pixel to a half or less: 255 / 512 = 0.498,
    // 65535 / 131072 just below 0.5, and -32768 / 65536 exactly -0.5, which goes to the even 0. A
    // caller's rounding upward or downward would give 1 or -1 for some of them.
    expectZeros(vekiDivC_8u_C1IRSfs, vekiDiv_8u_C1IRSfs, uint8_t(255), 9);
    expectZeros(vekiDivC_16u_C1IRSfs, vekiDiv_16u_C1IRSfs, uint16_t(65535), 17);
    expectZeros(vekiDivC_16s_C1IRSfs, vekiDiv_16s_C1IRSfs, int16_t(32767), 16);
    expectZeros(vekiDivC_16s_C1IRSfs, vekiDiv_16s_C1IRSfs, int16_t(-32768), 16);

    uint16_t halves[] = {5, 6, 7, 9, 10, 11}, inColours[] = {5, 6, 7, 9, 10, 11};
    // The quotients by 4 are 1.25, 1.5, 1.75, 2.25, 2.5 and 2.75, so both halves go to 2.
    const uint16_t nearest[] = {1, 2, 2, 2, 2, 3};
    EXPECT_EQ(vekiDivC_16u_C1IRSfs(1, halves, 12, {6, 1}, 2), vekStatusOk);
    EXPECT_EQ(vekiDivC_16u_C3IRSfs(ones, inColours, 12, {2, 1}, 2), vekStatusOk);
    for (int i = 0; i < 6; ++i) {
      EXPECT_EQ(halves[i], nearest[i]);
      EXPECT_EQ(inColours[i], nearest[i]);
    }
  });
}

// 6.5 rounds to the even 6 but for constants that are multiplied with, whose product lies just above.
TEST(DivC, RoundsHalvesAsTypeAndLayoutSay) {
  // The value is a number for C1 and a pointer to constants for the other layouts. Four equal
  // channels let one image serve them all, and only the first is returned.
  const auto result = [](auto function, auto value, auto pixel, int32_t scaleShift) {
    decltype(pixel) image[] = {pixel, pixel, pixel, pixel};
    EXPECT_EQ(function(value, image, 8, {1, 1}, scaleShift), vekStatusOk);
    return image[0];
  };
  const uint16_t same[] = {14, 14, 14, 14}, different[] = {14, 15, 16}, large[] = {32769, 1, 1};
  const int16_t thousands[] = {1000, 1000, 1000};
  EXPECT_EQ(result(vekiDivC_8u_C1IRSfs, uint8_t(14), uint8_t(91), 0), 6);
  EXPECT_EQ(result(vekiDivC_16u_C1IRSfs, uint16_t(14), uint16_t(91), 0), 7);
  // When all constants are equal, C3 and C4 of 16u round like C1. AC4 does not, nor does C3 with
  // different constants, though its first divisor is 14 as well.
  EXPECT_EQ(result(vekiDivC_16u_C3IRSfs, same, uint16_t(91), 0), 7);
  EXPECT_EQ(result(vekiDivC_16u_C4IRSfs, same, uint16_t(91), 0), 7);
  EXPECT_EQ(result(vekiDivC_16u_AC4IRSfs, same, uint16_t(91), 0), 6);
  EXPECT_EQ(result(vekiDivC_16u_C3IRSfs, different, uint16_t(91), 0), 6);
  // 49153 / 32769 is just below 1.5 and in 16.16 is cut to 98303. The whole part 1 is odd, so
  // 32769 is added, and 131072 >> 16 = 2.
  EXPECT_EQ(result(vekiDivC_16u_C3IRSfs, large, uint16_t(49153), 0), 2);
  // The factor -1 doubles the quotient to -62.5. C1 multiplies by a float slightly above 0.002 and
  // passes the half; C3 is exact and goes to the even -62.
  EXPECT_EQ(result(vekiDivC_16s_C1IRSfs, int16_t(1000), int16_t(-31250), -1), -63);
  EXPECT_EQ(result(vekiDivC_16s_C3IRSfs, thousands, int16_t(-31250), -1), -62);
}

TEST(Div, ChecksInEachFamilysOrder) {
  uint8_t a[8] = {}, *none = nullptr, zero[] = {1, 0, 1};
  uint16_t b[8] = {}, *none16 = nullptr;
  // 8u checks pointers, then the size, then steps, as these three calls show.
  EXPECT_EQ(vekiDiv_8u_C3RSfs(none, 1, a, 1, a, 1, {0, 1}, 0), vekStatusNullPointer);
  EXPECT_EQ(vekiDiv_8u_C3RSfs(a, 0, a, 1, a, 1, {0, 1}, 0), vekStatusInvalidSize);
  EXPECT_EQ(vekiDiv_8u_C3RSfs(a, 0, a, 1, a, 1, {1, 1}, 0), vekStatusInvalidStep);
  // For 16u the layout decides: C3 reports the size before the null pointer, C1 the pointer first.
  EXPECT_EQ(vekiDiv_16u_C3RSfs(none16, 1, b, 1, b, 1, {1, 0}, 0), vekStatusInvalidSize);
  EXPECT_EQ(vekiDiv_16u_C1RSfs(none16, 1, b, 1, b, 1, {1, 0}, 0), vekStatusNullPointer);
  // C1 of 16u takes steps of 0 and below, so the call goes through and only warns of the zero
  // divisor.
  EXPECT_EQ(vekiDiv_16u_C1RSfs(b, 0, b, -2, b, -2, {1, 1}, 0), vekStatusZeroDenominatorWarning);
  // An unknown rounding is reported only once the steps are right.
  EXPECT_EQ(vekiDiv_Round_8u_C1RSfs(a, 1, a, 1, a, 0, {1, 1}, 3, 0), vekStatusInvalidStep);
  EXPECT_EQ(vekiDiv_Round_8u_C1RSfs(a, 1, a, 1, a, 1, {1, 1}, 3, 0), vekStatusBadRoundMode);
  EXPECT_EQ(vekiDivC_8u_C3IRSfs(zero, a, 0, {1, 1}, 0), vekStatusInvalidStep);
  EXPECT_EQ(vekiDivC_8u_C3IRSfs(zero, a, 3, {1, 1}, 0), vekStatusZeroConstantDivisor);
  // -0 counts as a zero divisor, and a stride that is no multiple of a float's size does not come
  // before it.
  EXPECT_EQ(vekiDivC_32f_C1IR(-0.0f, (float*)b, 3, {1, 1}), vekStatusZeroConstantDivisor);
  // The constant is reported although the step is 0, in contrast to C3 of 8u above.
  EXPECT_EQ(vekiDivC_16u_C1IRSfs(0, b, 0, {1, 1}, 99), vekStatusZeroConstantDivisor);
}

}  // namespace
