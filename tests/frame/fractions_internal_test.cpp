/*
 * Multiplies 32-bit fractions in lanes and compares the results with exact 64-bit division, which
 * truncates toward zero for both signs.
 */
#include "frame/fractions.h"

#include <gtest/gtest.h>

namespace {

using namespace vek;

// Also where a product is just below a multiple of the full scale.
TEST(Fractions, Of32BitsAreRoundedTowardZero) {
  using F = Fractions<int32_t>;
  for (const int64_t a : {1, 2, 3, 1000, 12345678, 1 << 30, F::one - 1})
    for (const int64_t multiple : {(int64_t)1, a / 3, a / 2, a - 1})
      for (int64_t distance = -1; distance <= 1; ++distance)
        for (const int sign : {-1, 1}) {
          // Puts a * b close to multiple * F::one: the division rounds down, and distance then
          // moves the product to either side of the step.
          const int64_t b = multiple * F::one / a + distance;
          if (b < 0 || b > F::one) continue;
          const auto x = F::widen(broadcast<4>((int32_t)(sign * a))), y = F::widen(broadcast<4>((int32_t)b));
          int32_t result[4];
          store(result, F::narrow(F::product(x, y), false));
          for (const int32_t fraction : result) EXPECT_EQ(fraction, sign * a * b / F::one) << a << " * " << b;
        }
}

}  // namespace
