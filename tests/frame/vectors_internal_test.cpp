/*
 * Checks the vector helpers and the floating-point scope on small inputs with known answers:
 * status codes, reversal, a complex product, the restored control register and the classification
 * of doubles.
 */
#include "frame/vectors.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <numeric>
#include <vector>

#include "frame/fp_control.h"

namespace {

using namespace vek;

TEST(Vectors, PointersAreCheckedBeforeCounts) {
  uint8_t byte = 7;
  EXPECT_EQ(copyVec8u(nullptr, &byte, 0), vekStatusNullPointer);
  // With both pointers valid the count of 0 is reported; above, the null pointer wins over the
  // same count.
  EXPECT_EQ(copyVec8u(&byte, &byte, 0), vekStatusInvalidSize);
  EXPECT_EQ(zeroVec8u(&byte, -1), vekStatusInvalidSize);
  EXPECT_EQ(reverseVec32(nullptr, nullptr, 0), vekStatusNullPointer);
  EXPECT_EQ(byte, 7);
}

TEST(Vectors, ReverseInPlaceAndNot) {
  for (int n = 1; n < 30; ++n) {
    std::vector<uint32_t> src(n), dst(n);
    std::iota(src.begin(), src.end(), 1);
    const std::vector<uint32_t> expected(src.rbegin(), src.rend());
    EXPECT_EQ(reverseVec32(src.data(), dst.data(), n), vekStatusOk);
    EXPECT_EQ(dst, expected);
    // src still holds 1 to n here, so both forms share one expected result.
    EXPECT_EQ(reverseVec32(src.data(), src.data(), n), vekStatusOk);
    EXPECT_EQ(src, expected);
  }
}

TEST(Vectors, ComplexValues) {
  std::vector<Vek32fc> dst(5);
  EXPECT_EQ(setVec32fc({1, -2}, dst.data(), 5), vekStatusOk);
  const std::vector<Vek32fc> quarterTurn(5, {0, 1});
  // (0 + 1i)(1 - 2i) = 2 + 1i, so swapped parts or a wrong sign would show.
  EXPECT_EQ(mulVec32fcInPlace(quarterTurn.data(), dst.data(), 5), vekStatusOk);
  for (const Vek32fc& z : dst) {
    EXPECT_EQ(z.re, 2);
    EXPECT_EQ(z.im, 1);
  }
}

TEST(FpControl, ScopeRestoresTheRegister) {
  const uint32_t before = getMxcsr();
  {
    FpScope scope(roundTowardZero);
    EXPECT_EQ(getMxcsr() & roundingBits, roundTowardZero);
    // volatile keeps the division at run time; folded, it would leave no flag for the scope to
    // undo.
    volatile float third = 1;
    third = third / 3;  // raises the inexact flag
  }
  EXPECT_EQ(getMxcsr(), before);
}

TEST(FpControl, NanAndInfinityByTheirBits) {
  // In order: a signalling NaN, a negative quiet NaN, infinity and the largest finite double.
  const uint64_t bits[] = {0x7FF0000000000001, 0xFFF8000000000000, 0x7FF0000000000000, 0x7FEFFFFFFFFFFFFF};
  const bool nan[] = {true, true, false, false}, finite[] = {false, false, false, true};
  for (int i = 0; i < 4; ++i) {
    double x;
    std::memcpy(&x, &bits[i], 8);
    EXPECT_EQ(isNan64f(x), nan[i]) << i;
    EXPECT_EQ(isFinite64f(x), finite[i]) << i;
  }
}

}  // namespace
