/*
 * Checks that the floating-point scopes give the caller's control register back unchanged, and
 * that arithmetic inside DefaultArithmetic ignores its settings.
 */
#include "frame/fp_control.h"

#include <gtest/gtest.h>

namespace {

using namespace vek;

TEST(FpControl, ScopeRestoresTheRegister) {
  const uint32_t before = getMxcsr();
  {
    FpScope scope(roundTowardZero);
    EXPECT_EQ(getMxcsr() & roundingBits, roundTowardZero);
    volatile float third = 1;
    third = third / 3;  // raises the inexact flag
  }
  EXPECT_EQ(getMxcsr(), before);
}

TEST(FpControl, DefaultArithmeticDependsOnNothingOfTheCallers) {
  volatile float tiny = 0x1p-126f, result = 0;
  // 2^-126 / 6 is inexact and below the normal floats, so flushing to zero, rounding up or a trap
  // would each show.
  const float expected = tiny / 6;
  const uint32_t before = getMxcsr();
  restoreMxcsr(roundUp | flushToZero | denormalsAreZero);  // and every exception traps
  {
    const DefaultArithmetic scope;
    result = tiny / 6;
  }
  const uint32_t after = getMxcsr();
  // Restored before the checks, which would otherwise run with traps on.
  restoreMxcsr(before);
  EXPECT_EQ(result, expected);
  EXPECT_EQ(after, roundUp | flushToZero | denormalsAreZero);
}

}  // namespace
