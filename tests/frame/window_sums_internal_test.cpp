#include "frame/window_sums.h"

#include <gtest/gtest.h>

#include <limits>

namespace {

// Callers may let exceptions trap: what stood behind the sums must not be added to anything.
TEST(WindowSums, OfFloatsLeaveAloneWhatLiesBehind) {
  constexpr int channels = 3, width = 7;
  constexpr size_t n = 5 * channels;
  float row[n + width * channels + 4] = {};
  for (size_t i = 0; i < std::size(row); ++i) row[i] = (float)i;
  double sums[n + 4];
  std::fill_n(sums, std::size(sums), std::numeric_limits<double>::signaling_NaN());
  vek::sumWindows<channels>(row, sums, n, width);
  for (size_t i = 0; i < n; ++i) EXPECT_EQ(sums[i], width * ((double)i + channels * (width - 1) / 2));
}

}  // namespace
