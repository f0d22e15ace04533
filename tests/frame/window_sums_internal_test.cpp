/*
 * Compares sumWindows with a plain loop: sum i must add `width` elements from i onwards,
 * `channels` apart, so that a window runs forward from its pixel and stays within its channel.
 */
#include "frame/window_sums.h"

#include <gtest/gtest.h>

#include <limits>
#include <vector>

namespace {

template <class Sum, class T, int channels>
void expectSums() {
  for (int width = 1; width <= 9; ++width)
    for (size_t pixels = 1; pixels <= 21; pixels += 4) {
      // The pixel before the first, those under the masks, and what may be read behind them.
      const size_t n = pixels * channels;
      std::vector<T> row(n + (width + 1) * channels + 16);
      // Values stay within 0 to 250 and so fit every T; nine of them make at most 2250, which
      // uint16_t holds.
      for (size_t i = 0; i < row.size(); ++i) row[i] = (T)(i * i * 7919 % 251);
      const T* const first = &row[channels];
      std::vector<Sum> sums(n + 16);
      vek::sumWindows<channels>(first, sums.data(), n, width);
      for (size_t i = 0; i < n; ++i) {
        Sum sum = 0;
        for (int j = 0; j < width; ++j) sum += first[i + j * channels];
        ASSERT_EQ(sums[i], sum) << channels << " channels, " << width << " from " << i << " of " << n;
      }
    }
}

TEST(WindowSums, AddEveryWidth) {
  const auto expectAll = []<class Sum, class T>(Sum, T) {
    expectSums<Sum, T, 1>(), expectSums<Sum, T, 2>(), expectSums<Sum, T, 3>(), expectSums<Sum, T, 4>();
  };
  expectAll(uint16_t(), uint8_t()), expectAll(int32_t(), uint8_t());
  expectAll(int32_t(), int16_t()), expectAll(uint32_t(), uint16_t()), expectAll(int32_t(), int32_t());
  expectAll(double(), float()), expectAll(double(), double()), expectAll(double(), uint8_t());
}

// Callers may let exceptions trap: what stood behind the sums must not be added to anything.
TEST(WindowSums, OfFloatsLeaveAloneWhatLiesBehind) {
  constexpr int channels = 3, width = 7;
  constexpr size_t n = 5 * channels;
  float row[n + width * channels + 4] = {};
  for (size_t i = 0; i < std::size(row); ++i) row[i] = (float)i;
  double sums[n + 4];
  // Arithmetic on a signalling NaN raises the invalid exception, which traps where it is unmasked.
  std::fill_n(sums, std::size(sums), std::numeric_limits<double>::signaling_NaN());
  vek::sumWindows<channels>(row, sums, n, width);
  // The window adds i, i + 3, up to i + 18: for i = 0 that is 63 = 7 * (3 * 6 / 2). As width is
  // odd, the integer division loses nothing.
  for (size_t i = 0; i < n; ++i) EXPECT_EQ(sums[i], width * ((double)i + channels * (width - 1) / 2));
}

}  // namespace
