/*
 * Checks that scaling a vector by one copies it bit for bit, that scaling by zero clears it, and
 * that a null pointer is reported before a bad length.
 */
#include "arith/scale_vec.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>

using namespace vek;

namespace {

template <class T, class F>
void expectScaled(F scale) {
  const T src[] = {1, -2, T(-0.0), INFINITY, NAN, 3, 7};
  T dst[7];
  EXPECT_EQ(scale(src, 1, dst, 7), vekStatusOk);
  EXPECT_EQ(std::memcmp(dst, src, sizeof(src)), 0);
  // Multiplying would give NaN for the infinity and the NaN, and zeros of either sign; here every
  // element must become +0.
  EXPECT_EQ(scale(src, T(-0.0), dst, 7), vekStatusOk);
  for (T x : dst) EXPECT_TRUE(x == 0 && !std::signbit(x));
  EXPECT_EQ(scale(src, 0.5, dst, 7), vekStatusOk);
  EXPECT_EQ(dst[1], -1);
  EXPECT_EQ(dst[6], T(3.5));
  EXPECT_EQ(scale(src, 2, dst, 0), vekStatusInvalidSize);
  EXPECT_EQ(scale(nullptr, 2, dst, 0), vekStatusNullPointer);
}

TEST(ScaleVec, TreatsZeroAndOneApart) {
  expectScaled<float>(scaleVec<float>);
  expectScaled<double>(scaleVec<double>);
}

}  // namespace
