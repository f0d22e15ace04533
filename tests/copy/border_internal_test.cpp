/*
 * Builds a constant and then a repeated border in place around a single pixel, for pixels of 1 to
 * 16 bytes, and compares all twelve pixels after each.
 */
#include "copy/border.h"

#include <gtest/gtest.h>

#include <cstring>

using namespace vek;

namespace {

// Filters build their borders for a pixel of any size around an image that is in place already.
TEST(Border, OfPixelsOfAnySize) {
  const BorderGeometry geometry = {{1, 1}, {4, 3}, 1, 2};
  EXPECT_EQ(geometry.right(), 1);
  EXPECT_EQ(geometry.bottom(), 1);
  const uint8_t inside[16] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16}, outside[16] = {20, 21, 22, 23};
  for (const int size : {1, 2, 3, 4, 6, 8, 12, 16}) {
    uint8_t image[12 * 16] = {};
    // Pixel 6 is row 1, column 2 of the 4 x 3 image, which matches the top of 1 and left of 2 in
    // the geometry.
    uint8_t* const centre = image + 6 * size;
    const Image<void> inner = {centre, 4 * size};
    const auto expectPixels = [&](const uint8_t* border) {
      for (int i = 0; i < 12; ++i)
        EXPECT_EQ(std::memcmp(image + i * size, i == 6 ? inside : border, size), 0) << i << ", " << size << " bytes";
    };
    std::memcpy(centre, inside, size);
    constantBorder(inner, inner, geometry, outside, size);
    expectPixels(outside);
    // Must overwrite the border that the call before has left.
    replicateBorder(inner, inner, geometry, size);
    expectPixels(inside);
  }
}

}  // namespace
