/*
 * Checks functions on plain numbers at their edges: signed zeros, the ends of the integer ranges,
 * roots of negative numbers and zero divisors. A nonzero status tells of a negative radicand or a
 * zero divisor, while the other elements are still computed.
 */
#include "unexported/numbers.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <vector>

#include "kit/exceptions.h"
#include "unexported/repeated.h"

namespace {

using namespace vek;

TEST(Numbers, MagnitudesSquaresAndRoots) {
  const kit::MaskedExceptions masked;
  for (int count : {1, 3, 17}) {
    const auto last = [=](auto f, auto value) { return repeated<decltype(value)>(f, value, count).back(); };
    EXPECT_FALSE(std::signbit(last(absVec64f, -0.0)));
    EXPECT_EQ(last(absVec64f, -INFINITY * 1.0), INFINITY);
    EXPECT_EQ(last(absVec32s, INT32_MIN), INT32_MAX);
    EXPECT_EQ(last(absVec32s, -INT32_MAX), INT32_MAX);
    EXPECT_EQ(last(absVec32s, -5), 5);
    EXPECT_EQ(last(sqrVec64f, -3.0), 9);
    EXPECT_EQ(last(sqrtVec64f, 4.0), 2);
    EXPECT_EQ(repeated<float>(convertVec8sTo32f, (int8_t)-128, count).back(), -128);
    EXPECT_EQ(repeated<double>(convertVec32sTo64f, INT32_MAX, count).back(), INT32_MAX);
  }
  const double threes[] = {3, 0, -3}, fours[] = {-4, 0, 4};
  double fives[3];
  magnitudeL2Vec64f(threes, fours, fives, 3);
  EXPECT_EQ(fives[0] + fives[1] + fives[2], 10);

  double roots[] = {1, 9, -1, 25, -0.0};
  EXPECT_NE(sqrtVec64f(roots, roots, 5), 0);
  EXPECT_TRUE(std::isnan(roots[2]));
  EXPECT_EQ(roots[3], 5);
  // Starting at roots + 3 leaves the NaN out, and -0 does not count as negative, so there is no
  // error.
  EXPECT_EQ(sqrtVec64f(roots + 3, roots + 3, 2), 0);

  // The shift applies to the root, not to x: 25 with shift 1 is 5 / 2 = 2.5 and gives 2, halves
  // going to even; 2 with shift -14 is 1.41421 * 16384 = 23170.47.
  const struct { int32_t x, shift; int16_t root; bool negative; } cases[] = {
      {INT32_MAX, 0, 32767, false}, {9, 1, 2, false}, {25, 1, 2, false}, {-5, 0, 0, true}, {2, -14, 23170, false}};
  for (const auto& c : cases) {
    int16_t root;
    EXPECT_EQ(sqrtVec32s16sSfs(&c.x, &root, 1, c.shift) != 0, c.negative) << c.x;
    EXPECT_EQ(root, c.root) << c.x;
  }
}

TEST(Numbers, DivideOneNumberByMany) {
  const kit::MaskedExceptions masked;
  const std::vector<uint16_t> divisors = {1, 0, 2, 3, 16, 60000, 5, 7, 65535, 4};
  std::vector<uint16_t> q(10);
  // The divisors come first. 40000 / 0 is held at 65535 and sets the status; 40000 / 60000 = 0.67
  // is rounded to 1.
  EXPECT_EQ(divConstByVec16u(divisors.data(), 40000, q.data(), 10), 1);
  EXPECT_EQ(q, (std::vector<uint16_t>{40000, 65535, 20000, 13333, 2500, 1, 8000, 5714, 1, 10000}));
  EXPECT_EQ(divConstByVec16u(divisors.data() + 2, 0, q.data(), 8), 0);
  EXPECT_EQ(q[0], 0);

  const float floats[] = {2, 0, -0.0f, 0.5f, 4}, minusOne = -1;
  float f[5];
  EXPECT_EQ(divConstByVec32f(floats, &minusOne, f, 5), 1);
  EXPECT_EQ(f[0], -0.5f);
  EXPECT_EQ(f[1], -INFINITY);
  // The sign of a zero divisor does not count: -1 / -0 gives -infinity, where plain division gives
  // infinity.
  EXPECT_EQ(f[2], -INFINITY);
  EXPECT_EQ(f[3], -2);
  EXPECT_EQ(f[4], -0.25f);
}

TEST(Numbers, AreNoNumbersByTheirBits) {
  // In order: a NaN with only the lowest fraction bit set, a quiet NaN, infinity and the largest
  // finite number. Infinity differs from the first by that one bit.
  const uint64_t bits[] = {0x7FF0000000000001, 0xFFF8000000000000, 0x7FF0000000000000, 0x7FEFFFFFFFFFFFFF};
  for (const uint64_t x : bits) EXPECT_EQ(isNan64f(std::bit_cast<double>(x)), x == bits[0] || x == bits[1]) << x;
}

}  // namespace
