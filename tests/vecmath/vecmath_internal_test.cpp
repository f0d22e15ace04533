/*
 * Runs the vector functions for exponential, logarithm and sine over short arrays of known values,
 * then checks the results and the returned status. Results are compared for equality, so a change
 * in the last bit of a float fails.
 */
#include "vecmath/vecmath.h"

#include <gtest/gtest.h>

#include <limits>
#include <vector>

namespace {

using namespace vek;

constexpr float infinity = std::numeric_limits<float>::infinity();

struct Case {
  int32_t (*function)(const float*, float*, int32_t);
  std::vector<float> src, expected;
  // One for the whole array: {1, 100, -200} makes the exponential overflow and underflow, and the
  // underflow is what gets reported.
  int32_t status;
};

TEST(VecMath, KnownValues) {
  const Case cases[] = {
      {expVec32f, {1, 100, -200}, {2.7182817f, infinity, 0}, vecMathErrorUnderflow},
      {expVec32f, {100, 0.5f, -1}, {infinity, 1.6487213f, 0.36787942f}, vecMathErrorOverflow},
      {expVec32f, {88.72283f, infinity, -infinity}, {3.4027985e38f, infinity, 0}, 0},
      {expVec32f, {-87.33655f, -103.27894f}, {1.1754907e-38f, 0}, vecMathErrorUnderflow},
      {lnVec32f, {1, 2, 0.5f, 10, 3.4028235e38f, 0x1p-126f}, {0, 0.6931472f, -0.6931472f, 2.3025851f, 88.72284f, -87.33655f}, 0},
      {lnVec32f, {0, infinity, 0x1p-149f}, {-infinity, infinity, -103.27893f}, vecMathErrorSingularity},
      {sinVec32f, {0, 3.9443045e-31f, 1.5707964f, 3.1415927f, 10000}, {0, 3.9443045e-31f, 1, -8.742278e-8f, -0.30561438f}, 0},
      {sinVec32f, {10000.001f, 3.4028235e38f, -3.4028235e38f}, {-0.3065441f, -0.5218765f, 0.5218765f}, 0},
  };
  for (const Case& c : cases) {
    std::vector<float> dst(c.src.size());
    EXPECT_EQ(c.function(c.src.data(), dst.data(), (int32_t)dst.size()), c.status);
    EXPECT_EQ(dst, c.expected);
  }
}

}  // namespace
