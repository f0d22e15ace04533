/*
 * Calls the division kernels directly on short vectors and compares quotients and return values
 * with results worked out by hand. The vector kernels take the divisors before the numerators, the
 * constant-divisor kernel the other way round. A return value of 1 tells that a divisor was zero,
 * 0 that none was; saturation is not reported.
 */
#include "arith/quotient_kernels.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

using namespace vek;

namespace {

using Pairs = std::vector<int16_t>;

TEST(QuotientKernels, DivideComplexIntegers) {
  const struct { Pairs n, d; int32_t scaleShift; Pairs q; } cases[] = {
      {{10, 20}, {1, 2}, 0, {10, 0}},
      {{25, 0}, {3, 4}, 0, {3, -4}},
      {{5, 7}, {0, 1}, 0, {7, -5}},
      {{-32768, -32768}, {-32768, -32768}, 0, {1, 0}},
      {{-49, 0}, {-7, -7}, 0, {3, -3}},  // 3.5, but the reciprocal of the squared magnitude was rounded down
      {{3, 5}, {1, 0}, 1, {2, 2}},
      {{1, 1}, {1, -1}, -1, {0, 2}},
      {{1000, -1000}, {1, 0}, -20, {32767, -32768}},
  };
  for (const auto& c : cases)
    for (int len = 1; len <= 9; ++len) {
      // One case is repeated for each length from 1 to 9, so every position must give the same
      // quotient.
      Pairs n, d, dst(2 * len), expected;
      for (int i = 0; i < len; ++i) {
        n.insert(n.end(), c.n.begin(), c.n.end());
        d.insert(d.end(), c.d.begin(), c.d.end());
        expected.insert(expected.end(), c.q.begin(), c.q.end());
      }
      EXPECT_EQ(divVec16scSfs(d.data(), n.data(), dst.data(), len, c.scaleShift), 0);
      EXPECT_EQ(dst, expected);
      // Works in place and overwrites n, so it has to follow the call that reads n as numerators.
      divCVec16scSfs(n.data(), d.data(), n.data(), len, c.scaleShift);
      EXPECT_EQ(n, expected);
      // Only the last divisor becomes zero. As d is also the numerator below, that element is 0/0.
      d[2 * len - 2] = d[2 * len - 1] = 0;
      EXPECT_EQ(divVec16scSfs(d.data(), d.data(), dst.data(), len, c.scaleShift), 1);
      EXPECT_EQ(dst[2 * len - 1], 0);
    }
}

TEST(QuotientKernels, DivideComplexFloats) {
  const Vek32fc n[] = {{5, 10}, {1, 1}, {3, 0}}, d[] = {{1, 2}, {0, 0}, {0, 1}};
  Vek32fc q[3];
  EXPECT_EQ(divVec32fc(d, n, q, 3), 1);
  EXPECT_EQ(q[0].re, 5);
  EXPECT_EQ(q[0].im, 0);
  EXPECT_TRUE(std::isnan(q[1].re) && std::isnan(q[1].im));
  EXPECT_EQ(q[2].re, 0);
  EXPECT_EQ(q[2].im, -3);
  // The zero divisor lies beyond the length, so it must not count.
  EXPECT_EQ(divVec32fc(d, n, q, 1), 0);
}

TEST(QuotientKernels, DivideOneNumberByMany) {
  const std::vector<uint16_t> divisors = {1, 0, 2, 3, 16, 60000, 5, 7, 65535, 4};
  std::vector<uint16_t> q(10);
  EXPECT_EQ(divConstByVec16u(divisors.data(), 40000, q.data(), 10), 1);
  // Quotients are rounded to nearest, as 40000 / 60000 gives 1, and a zero divisor gives the
  // largest value.
  EXPECT_EQ(q, (std::vector<uint16_t>{40000, 65535, 20000, 13333, 2500, 1, 8000, 5714, 1, 10000}));
  EXPECT_EQ(divConstByVec16u(divisors.data() + 2, 0, q.data(), 8), 0);
  EXPECT_EQ(q[0], 0);

  const float floats[] = {2, 0, -0.0f, 0.5f, 4}, minusOne = -1;
  float f[5];
  // Two divisors are zero, yet the result is 1: a flag, not a count. The sign of a zero divisor is
  // ignored, so -1 / -0.0 is also minus infinity.
  EXPECT_EQ(divConstByVec32f(floats, &minusOne, f, 5), 1);
  EXPECT_EQ(f[0], -0.5f);
  EXPECT_EQ(f[1], -INFINITY);
  EXPECT_EQ(f[2], -INFINITY);
  EXPECT_EQ(f[3], -2);
  EXPECT_EQ(f[4], -0.25f);
}

}  // namespace
