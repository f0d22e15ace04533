/*
 * Checks the row and column passes of resizing on a few pixels each, with results worked out by
 * hand. A call with <4, 3> steps over pixels of four channels and writes three of them.
 */
#include "unexported/resize_rows.h"

#include <gtest/gtest.h>

#include <array>

namespace {

using namespace vek;

TEST(ResizeSingleRows, WeighSixTaps) {
  const uint8_t src[] = {0, 0, 10, 20, 90, 40, 50, 60, 99, 99, 99, 99};
  const int32_t offsets[] = {4};
  const float weights[] = {0, 0.25f, 0.5f, 0.25f, 0, 0};
  float row[4] = {};
  // The six taps begin two pixels before the offset, so the weight 0.5 meets src[4]: 5 + 45 + 10 =
  // 60.
  rowSixTaps<1, 1>(src, offsets, weights, row, 1);
  EXPECT_EQ(row[0], 20 * 0.25f + 90 * 0.5f + 40 * 0.25f);

  // one takes the first row alone, so only the conversion shows: 254.5 goes up to 255 and -3 is
  // held at 0.
  const float low[] = {254.49998f, 254.5f, -3, 254.49998f}, none[4] = {}, one[] = {1, 0, 0, 0, 0, 0};
  const float* const rows[] = {low, none, none, none, none, none};
  uint8_t bytes[] = {7, 7, 7, 7};
  columnSixTaps<4, 3>(bytes, 1, one, rows);
  EXPECT_EQ(std::to_array(bytes), (std::array<uint8_t, 4>{254, 255, 0, 7}));  // the fourth channel is left alone
  // The results fit adding a half and cutting toward zero: -1.2 becomes -0.7 and so 0, -1.6
  // becomes -1.1 and so -1.
  const float negative[] = {-1.2f, -1.6f, 40000, -40000};
  const float* const more[] = {negative, none, none, none, none, none};
  int16_t integers[4];
  columnSixTaps<1, 1>(integers, 4, one, more);
  EXPECT_EQ(std::to_array(integers), (std::array<int16_t, 4>{0, -1, 32767, -32768}));
}

TEST(ResizeSingleRows, BlendTwoTapsInIntegers) {
  const uint8_t src[] = {100, 0, 0, 9, 103, 255, 0, 9};
  const int32_t offsets[] = {0};
  const int16_t weights[] = {8192, 8192};
  int16_t row[3];
  rowTwoTapsFixed<4, 3>(src, offsets, weights, row, 1);
  // Weights are in units of 1/16384 and the row keeps six fraction bits: (100 + 103) / 2 = 101.5
  // is stored as 6496. The column pass below reads this row.
  EXPECT_EQ(std::to_array(row), (std::array<int16_t, 3>{101 * 64 + 32, 127 * 64 + 32, 0}));
  const int16_t below[] = {102 * 64, 0, 64};
  uint8_t bytes[3];
  columnTwoTapsFixed<3, 3>(bytes, 1, 8192, row, below);
  EXPECT_EQ(std::to_array(bytes), (std::array<uint8_t, 3>{102, 64, 1}));
  const uint16_t a[] = {65535}, b[] = {65534};
  uint16_t wide[1];
  columnTwoTapsFixed<1, 1>(wide, 1, 8192, a, b);
  EXPECT_EQ(wide[0], 65535);
}

TEST(ResizeSingleRows, FollowTheCubicThroughFourPixels) {
  const uint8_t src[] = {0, 255, 255, 0};
  const int32_t offsets[] = {1, 1, 1};
  const float fractions[] = {0, 0.5f, 1};
  float row[3];
  rowLagrange<1, 1>(src, offsets, fractions, row, 3);
  // Midway the four pixels weigh -1/16, 9/16, 9/16 and -1/16, so the result is 255 * 18 / 16 =
  // 286.875. The row keeps what lies above 255; the column pass cuts it off.
  EXPECT_EQ(std::to_array(row), (std::array<float, 3>{255, 286.875f, 255}));
  const float line[][2] = {{10, 0}, {20, 255}, {30, 255}, {40, 0}};
  const float* const rows[] = {line[0], line[1], line[2], line[3]};
  uint8_t bytes[2];
  columnLagrange<1, 1>(bytes, 2, 0.5f, rows);
  EXPECT_EQ(bytes[0], 25);
  EXPECT_EQ(bytes[1], 255);
}

TEST(ResizeSingleRows, AddRowsFromTheTop) {
  const uint8_t bytes[2][4] = {{200, 1, 2, 3}, {100, 4, 5, 6}};
  // The first three must be replaced, not added to, and the fourth must stay.
  int32_t sums[] = {-1, -1, -1, -1};
  sumRows<4, 3>(Image<const uint8_t>{bytes[0], 4}, 1, 2, sums);
  EXPECT_EQ(std::to_array(sums), (std::array<int32_t, 4>{300, 5, 7, -1}));
  // From the top, 1 is lost in 2^24 and the sum is 0; from the bottom it would be 1.
  const float floats[] = {1, 0x1p24f, -0x1p24f};
  float sum;
  sumRows<1, 1>(Image<const float>{floats, 4}, 1, 3, &sum);
  EXPECT_EQ(sum, 0);
}

}  // namespace
