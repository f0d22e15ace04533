// What super-sampling depends on to the last bit: the covered parts of pixels, and the order of sums.
#include "resize/area_sums.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

namespace {

using namespace vek;

struct Table {
  std::vector<int32_t> index;
  std::vector<float> weights;

  Table(int src, int dst) : index(dst * coveragePairs(src, dst)), weights(index.size()) {
    fillCoverage(src, dst, index.data(), weights.data());
  }
};

TEST(Coverage, FollowsFromPositionToPosition) {
  const Table thirds(5, 3), eighths(8, 3), sevenths(10, 7);
  EXPECT_EQ(thirds.index, (std::vector<int32_t>{0, 1, 1, 1, 2, 3, 3, 4, 4}));
  EXPECT_EQ(thirds.weights, (std::vector<float>{1, 0.666666627f, 0, 0.333333373f, 1, 0.333333254f, 0.666666746f,
                                                0.999999881f, 0}));
  EXPECT_EQ(eighths.index, (std::vector<int32_t>{0, 1, 2, 2, 2, 3, 4, 5, 5, 6, 7, 7}));
  EXPECT_EQ(eighths.weights, (std::vector<float>{1, 1, 0.666666746f, 0, 0.333333254f, 1, 1, 0.333333492f, 0.666666508f,
                                                 1, 1, 0}));
  EXPECT_EQ(std::vector(sevenths.index.end() - 3, sevenths.index.end()), (std::vector<int32_t>{8, 9, 9}));
  EXPECT_EQ(std::vector(sevenths.weights.end() - 3, sevenths.weights.end()), (std::vector<float>{0.428571224f, 1, 0}));
  // The last pixel counts once, though roundings have dropped a little more than it has.
  const Table fourteenths(59, 14);
  EXPECT_EQ(std::vector(fourteenths.weights.end() - 3, fourteenths.weights.end()), (std::vector<float>{1, 1, 0}));
}

TEST(Coverage, CountsTheLastOfManyPixelsOnce) {
  EXPECT_LT(Table((1 << 24) + 3, 1).weights.back(), 2);
}

// Roundings move positions over a long period, but hardly, and the first pixel with them.
TEST(Coverage, StaysInPlaceOverLongPeriods) {
  for (const auto& [src, dst] : {std::pair{5923, 5921}, {8000, 7999}, {7786, 3515}, {1920, 853}, {81, 73}}) {
    const Table table(src, dst);
    for (int64_t i = 0, pairs = coveragePairs(src, dst); i < dst; ++i)
      ASSERT_NEAR(table.index[i * pairs] + 1.0 - table.weights[i * pairs], (double)(i * src) / dst, 6e-4)
          << src << " to " << dst;
    EXPECT_GE(std::ranges::min(table.weights), 0) << src << " to " << dst;
  }
}

std::vector<float> randomPixels(size_t count) {
  std::mt19937 generator(1);
  std::vector<float> pixels(count + 4);  // registers are read as a whole
  for (float& pixel : pixels) pixel = (float)(generator() % 1000000) / 997;
  return pixels;
}

// Rows of one channel take several periods at a time; those left over are summed in another order.
TEST(AreaSums, HaveOrdersOfTheirOwn) {
  const auto a = randomPixels(5 * 8);
  std::vector<float> sums(5 * 8);
  sumPeriods<4, 3, 1>(a.data(), 5, sums.data());
  for (int p = 0; p < 5; ++p) {
    const float *const s = &a[4 * p], *const d = &sums[3 * p];
    EXPECT_EQ(d[0], s[0] + s[1] * third);
    EXPECT_EQ(d[1], p < 4 ? s[1] * twoThirds + s[2] * twoThirds : (s[1] + s[2]) * twoThirds) << p;
    EXPECT_EQ(d[2], s[2] * third + s[3]);
  }
  sumPeriods<8, 3, 1>(a.data(), 5, sums.data());
  for (int p = 0; p < 5; ++p) {
    const float* const s = &a[8 * p];
    const float even = (s[3] + s[4]) + (s[2] * third + s[5] * third);
    const float odd = (s[2] * third + s[3]) + (s[4] + s[5] * third);
    EXPECT_EQ(sums[3 * p + 1], p == 4 ? (s[3] + s[4]) + (s[2] + s[5]) * third : p % 2 ? odd : even) << p;
  }
  sumPeriods<5, 2, 3>(a.data(), 2, sums.data());
  for (int c = 0; c < 3; ++c) {
    const auto s = [&](int k) { return a[15 + 3 * k + c]; };
    EXPECT_EQ(sums[9 + c], c == 0 ? (s(3) + s(4)) + s(2) * 0.5f : (s(2) * 0.5f + s(3)) + s(4)) << c;
  }
}

}  // namespace
