#include "frame/fp_control.h"

#include <gtest/gtest.h>

#include <bit>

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

TEST(FpControl, FiniteByTheBits) {
  const uint64_t bits[] = {0x7FF0000000000001, 0xFFF8000000000000, 0x7FF0000000000000, 0x7FEFFFFFFFFFFFFF};
  for (const uint64_t x : bits) EXPECT_EQ(isFinite64f(std::bit_cast<double>(x)), x == bits[3]) << x;
}

}  // namespace
