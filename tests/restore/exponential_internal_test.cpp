/*
 * Compares a four-lane exponential with std::exp, over a sweep of floats and at the edges of its
 * range. A helper puts each argument in one lane beside three fixed neighbours, checks that these
 * still come out right, and returns the lane asked for.
 */
#include "restore/exponential.h"

#include <gtest/gtest.h>

#include <cmath>

#include "kit/exceptions.h"

namespace {

using vek::exponential;

float exponentialAmongOthers(float x, int lane) {
  float lanes[4] = {1, 0, -5, 20};
  lanes[lane] = x;
  float results[4];
  vek::store(results, exponential(vek::load<4>(lanes)));
  for (int i = 0; i < 4; ++i)
    if (i != lane) {
      EXPECT_NEAR(results[i] / std::exp(lanes[i]), 1, 3e-7);
    }
  return results[lane];
}

TEST(Exponential, IsRightForAllFloats) {
  const kit::MaskedExceptions masked;
  int lane = 0;
  for (float x = -110; x < 90; x += 0.0371f) {
    // The lane moves on with each step, so the sweep passes through all four.
    const float result = exponentialAmongOthers(x, lane = (lane + 1) % 4), expected = (float)std::exp((double)x);
    // Infinity less infinity is NaN, which no tolerance admits, so overflow is compared exactly.
    // The 1.5e-45 allows one denormal step where the relative part vanishes.
    if (std::isinf(expected)) EXPECT_EQ(result, expected) << x;
    else EXPECT_NEAR(result, expected, 5e-7 * expected + 1.5e-45) << x;
  }
  EXPECT_EQ(exponentialAmongOthers(0, 0), 1);
  // The result is about 2^-150, half the smallest denormal: here it still rounds up to that, one
  // float lower to 0.
  EXPECT_EQ(exponentialAmongOthers(-103.97207641601562f, 0), std::numeric_limits<float>::denorm_min());
  EXPECT_EQ(exponentialAmongOthers(std::nextafter(-103.97207641601562f, -200.0f), 1), 0);
  EXPECT_LT(exponentialAmongOthers(88.72283172607422f, 2), INFINITY);
  EXPECT_EQ(exponentialAmongOthers(std::nextafter(88.72283172607422f, 100.0f), 3), INFINITY);
  EXPECT_EQ(exponentialAmongOthers(INFINITY, 0), INFINITY);
  EXPECT_EQ(exponentialAmongOthers(-INFINITY, 1), 0);
  EXPECT_TRUE(std::isnan(exponentialAmongOthers(NAN, 2)));
}

}  // namespace
