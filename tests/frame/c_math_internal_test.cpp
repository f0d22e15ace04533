/*
 * Computes six values with c_math twice, once as called normally and once with the caller's
 * precision lowered, and demands exactly equal doubles, without a tolerance.
 */
#include "frame/c_math.h"

#include <gtest/gtest.h>

#include <vector>

#include "kit/low_precision.h"

namespace {

using namespace vek;

std::vector<double> values() {
  return {c_math::exp(-1.7), c_math::log(3.1), c_math::sin(2.3), c_math::cos(2.3), c_math::atan2(1.2, -3.4),
          c_math::pow(5.6, -2.5)};
}

TEST(CMath, IsPreciseWhateverTheCallersPrecision) {
  const std::vector<double> expected = values();
  std::vector<double> found;
  EXPECT_TRUE(kit::inLowPrecision([&] { found = values(); }));
  EXPECT_EQ(found, expected);
}

}  // namespace
