/*
 * Checks which method is chosen for the shortest side of a source. Nearest stays as it is; cubic
 * becomes nearest at 1 and linear at 2 and 3; Lanczos does the same, is Lagrange's cubic at 4 and
 * 5, and is itself at 6.
 */
#include "sampling/method.h"

#include <gtest/gtest.h>

namespace {

TEST(SmallSources, AreSampledWithTheTapsTheyHave) {
  struct Case {
    int32_t shortestSide;
    VekInterpolationMethod cubic, lanczos;
  };
  constexpr Case cases[] = {{1, vekInterpNearest, vekInterpNearest}, {2, vekInterpLinear, vekInterpLinear},
                            {3, vekInterpLinear, vekInterpLinear},   {4, vekInterpCubic, vekInterpCubicLagrange},
                            {5, vekInterpCubic, vekInterpCubicLagrange}, {6, vekInterpCubic, vekInterpLanczos}};
  for (const auto& [side, cubic, lanczos] : cases) {
    EXPECT_EQ(vek::methodFor(side, vekInterpNearest), vekInterpNearest) << side;
    EXPECT_EQ(vek::methodFor(side, vekInterpCubic), cubic) << side;
    EXPECT_EQ(vek::methodFor(side, vekInterpLanczos), lanczos) << side;
  }
}

}  // namespace
