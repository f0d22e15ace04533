/*
 * Checks the copies of one side of a region, together with the border built beyond it, into a
 * small band. Pixel values tell their row and column in the image, so each expected list shows
 * where a pixel came from; 7 is the constant.
 */
#include <gtest/gtest.h>

#include <vector>

#include "unexported/bands.h"

using namespace vek;

namespace {

// A region of 4 x 3 pixels in an image of 6 x 5.
const uint8_t image[] = {
    10, 11, 12, 13, 14, 15,  //
    20, 21, 22, 23, 24, 25,  //
    30, 31, 32, 33, 34, 35,  //
    40, 41, 42, 43, 44, 45,  //
    50, 51, 52, 53, 54, 55,
};

std::vector<int> bandOf(BandWithBorder8uC1* copy, VekBorderMode mode, VekBorderMode sides = 0) {
  const uint8_t value = 7;
  uint8_t band[18] = {};
  // The region begins at image + 7, the pixel 21, one row and one column in, so that real pixels
  // surround it.
  EXPECT_EQ(copy(image + 7, 6, band, 4, 3, 1, &value, sides, mode), vekStatusOk);
  // Top and bottom bands have 3 rows of 4 + 2 pixels, left and right ones 5 rows of 3.
  return {band, band + (copy == copyTopBandWithBorder8uC1 || copy == copyBottomBandWithBorder8uC1 ? 18 : 15)};
}

using Band = std::vector<int>;

TEST(Bands, HoldTheRowsOfASideAndWhatIsBuiltBeyond) {
  EXPECT_EQ(bandOf(copyTopBandWithBorder8uC1, vekBorderConstant),
            (Band{7, 7, 7, 7, 7, 7, 7, 21, 22, 23, 24, 7, 7, 31, 32, 33, 34, 7}));
  EXPECT_EQ(bandOf(copyTopBandWithBorder8uC1, vekBorderReplicate),
            (Band{21, 21, 22, 23, 24, 24, 21, 21, 22, 23, 24, 24, 31, 31, 32, 33, 34, 34}));
  // Sides from memory take 20 and 25 from the image, while the row above is still replicated.
  EXPECT_EQ(bandOf(copyTopBandWithBorder8uC1, vekBorderReplicate, vekBorderLeftFromMemory | vekBorderRightFromMemory),
            (Band{20, 21, 22, 23, 24, 25, 20, 21, 22, 23, 24, 25, 30, 31, 32, 33, 34, 35}));
  EXPECT_EQ(bandOf(copyBottomBandWithBorder8uC1, vekBorderReplicate, vekBorderRightFromMemory),
            (Band{31, 31, 32, 33, 34, 35, 41, 41, 42, 43, 44, 45, 41, 41, 42, 43, 44, 45}));
}

TEST(Bands, HoldTheColumnsOfASideWithTheRowsAroundThem) {
  // The rows above and below, 11 and 51, come from the image despite the mode.
  EXPECT_EQ(bandOf(copyLeftBandWithBorder8uC1, vekBorderReplicate),
            (Band{11, 11, 12, 21, 21, 22, 31, 31, 32, 41, 41, 42, 51, 51, 52}));
  EXPECT_EQ(bandOf(copyRightBandWithBorder8uC1, vekBorderMirrorSkipEdge),
            (Band{13, 14, 7, 23, 24, 7, 33, 34, 7, 43, 44, 7, 53, 54, 7}));
}

TEST(Bands, GiveTheStatusOfTheCopy) {
  uint8_t band[25] = {1};
  EXPECT_EQ(copyTopBandWithBorder8uC1(image, 6, band, 4, 3, 0, nullptr, 0, vekBorderReplicate), vekStatusInvalidSize);
  EXPECT_EQ(copyLeftBandWithBorder8uC1(image, 0, band, 4, 3, 1, nullptr, 0, vekBorderConstant), vekStatusInvalidStep);
  // Refused calls leave the band untouched.
  EXPECT_EQ(band[0], 1);
  EXPECT_EQ(copyWithBorder8uC1(image, 1, 1, 1, band, 5, 5, 2, 2, vekBorderConstant, nullptr), vekStatusOk);
  // The single pixel lands at row 2, column 2, which is 2 * 5 + 2 = 12; without a value the
  // constant border is 0.
  for (int i = 0; i < 25; ++i) EXPECT_EQ(band[i], i == 12 ? 10 : 0);
}

}  // namespace
