/*
 * Checks sums and means over four-channel images whose last channel has to be ignored, using three
 * pixels with known totals and an alpha that would spoil any sum it entered. The hint is passed on
 * only for floats.
 */
#include "stats/means.h"

#include <cmath>

#include "kit/picture.h"

namespace {

using namespace vek;

template <class T, class... Hint>
void expectColours(auto sum, auto mean, Hint... hint) {
  const auto max = (T)200, alpha = std::is_floating_point_v<T> ? (T)NAN : (T)-1;
  const T image[12] = {1, 0, max, alpha, 2, 0, max, alpha, 2, 0, max, alpha};
  // The last entry must keep its -7. The others become 1 + 2 + 2 = 5, 0 and 3 * 200 = 600.
  double results[4] = {0, 0, 0, -7};
  EXPECT_EQ(sum(image, 12 * sizeof(T), 3, 1, results, hint...), vekStatusOk);
  EXPECT_EQ(results[0], 5);
  EXPECT_EQ(results[2], 3.0 * max);
  EXPECT_EQ(mean(image, 12 * sizeof(T), 3, 1, results, hint...), vekStatusOk);
  // Compared exactly: dividing 5 by 3 would give 1.6666666666666667 instead.
  EXPECT_EQ(results[0], 1.6666666666666665);  // times a third
  EXPECT_EQ(results[1], 0);
  EXPECT_EQ(results[3], -7);
  EXPECT_EQ(mean(nullptr, 0, 0, 1, results, hint...), vekStatusNullPointer);
  EXPECT_EQ(mean(image, 0, 0, 1, results, hint...), vekStatusInvalidSize);
}

TEST(Means, OfColoursLeaveAlphaOut) {
  expectColours<uint8_t>(sumImage8uAC4, meanImage8uAC4);
  expectColours<uint16_t>(sumImage16uAC4, meanImage16uAC4);
  expectColours<int16_t>(sumImage16sAC4, meanImage16sAC4);
  expectColours<float>(sumImage32fAC4, meanImage32fAC4, 1);
  expectColours<float>(sumImage32fAC4, meanImage32fAC4, vekAccuracyHigh);
}

}  // namespace
