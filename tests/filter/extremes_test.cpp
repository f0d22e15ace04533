/*
 * Compares maximum and minimum filters with borders, and the 3x3 dilation and erosion of doubles,
 * with plain searches of each window. The filters sit in typed tables; forEachFilter hands them to
 * a generic lambda together with their direction, and expectExtremes asks the library for the size
 * of the work buffer before kit::expectChosen gets a reference that picks from the window. Where
 * special floats or frames matter, the expected pixels are worked out in place instead. The
 * remaining tests pin down buffer sizes and the order in which wrong arguments are refused.
 */
#include <algorithm>
#include <cmath>

#include "kit/border_filter.h"
#include "kit/exceptions.h"
#include "vek/morphology.h"

namespace {

using kit::BorderFilter;
using kit::GuardedMemory;

// BorderFilter<T> is a different type for each sample type, so the filters can't share one array.
// The float tests below take element 0 as the filter for one channel: their strides leave room for
// one float per pixel.
const BorderFilter<uint8_t> maxima8u[] = {BORDER_FILTERS(vekiFilterMaxBorder_8u)};
const BorderFilter<uint16_t> maxima16u[] = {BORDER_FILTERS(vekiFilterMaxBorder_16u)};
const BorderFilter<int16_t> maxima16s[] = {BORDER_FILTERS(vekiFilterMaxBorder_16s)};
const BorderFilter<float> maxima32f[] = {BORDER_FILTERS(vekiFilterMaxBorder_32f)};
const BorderFilter<uint8_t> minima8u[] = {BORDER_FILTERS(vekiFilterMinBorder_8u)};
const BorderFilter<uint16_t> minima16u[] = {BORDER_FILTERS(vekiFilterMinBorder_16u)};
const BorderFilter<int16_t> minima16s[] = {BORDER_FILTERS(vekiFilterMinBorder_16s)};
const BorderFilter<float> minima32f[] = {BORDER_FILTERS(vekiFilterMinBorder_32f)};

// f(filter, whether it finds the largest)
template <class F>
void forEachFilter(F f) {
  // Generic, because the arrays differ in element type. For the same reason f has to accept a
  // BorderFilter<T> of each T in the tables.
  const auto all = [&](const auto& filters, bool largest) { for (const auto& filter : filters) f(filter, largest); };
  all(maxima8u, true), all(maxima16u, true), all(maxima16s, true), all(maxima32f, true);
  all(minima8u, false), all(minima16u, false), all(minima16s, false), all(minima32f, false);
}

// The size is queried for exactly this image, mask, element type and channel count, and goes on to
// expectChosen with the filter. A filter and its query are thus tested together.
void expectExtremes(const kit::Shape& shape, VekImageSize mask, VekBorderMode mode) {
  forEachFilter([&]<class T>(const BorderFilter<T>& filter, bool largest) {
    const kit::BufferSizeQuery query = largest ? vekiFilterMaxBorderGetBufferSize : vekiFilterMinBorderGetBufferSize;
    int32_t size = 0;
    // A failed ASSERT returns from this lambda only, so the filters after this one still run.
    ASSERT_EQ(query(shape.size(), mask, filter.element, filter.channels, &size), vekStatusOk);
    // The window must hold at least one pixel, since both searches return end() for an empty
    // range. Masks passed here have sides of 1 or more.
    kit::expectChosen<T>(filter, shape, mask, mode, size, false, [=](std::vector<T>& window) {
      return largest ? *std::max_element(window.begin(), window.end())
                     : *std::min_element(window.begin(), window.end());
    });
  });
}

TEST(FilterExtremes, FindsThemInTheWorkBufferItAskedFor) {
  int i = 0;
  for (int width : {1, 2, 3, 6, 15})
    for (int height : {1, 2, 3, 9})
      for (int maskWidth : {1, 2, 3, 5, 8, 12})
        for (int maskHeight : {1, 2, 3, 4, 7}) {
          // i goes up by one per combination, so odd ones end at the guard and even ones begin at
          // it. The innermost list has five heights, an odd number, so a given height changes
          // edges from one mask width to the next.
          const auto edge = ++i % 2 ? GuardedMemory::endsAtGuard : GuardedMemory::beginsAtGuard;
          // The gap is 0, 4 or 8, the mode's low digit 0 or 1, and the digit above it runs through
          // its 16 values. For i = 5 that is a gap of 8 and mode 0x50, for i = 7 a gap of 4 and
          // mode 0x71.
          expectExtremes({width, height, i % 3 * 4, edge}, {maskWidth, maskHeight}, i % 16 * 0x10 + i % 3 % 2);
        }
}

TEST(FilterExtremes, FindsThemInEveryWidth) {
  const VekImageSize masks[] = {{3, 3}, {5, 5}, {7, 1}, {17, 2}, {70, 6}, {4, 18}};
  int i = 0;
  // The index is raised before use, so the first shape gets the 5 x 5 mask and the sixth the 3 x 3
  // one.
  for (const kit::Shape& shape : kit::shapes()) expectExtremes(shape, masks[++i % 6], vekBorderReplicate);
  // The 16 settings of the four bits above the mode's low digit. The width grows along with them
  // from 49 to 64, so sides = 5 means 54 columns and mode 0x50 plus the low digit.
  for (int sides = 0; sides < 16; ++sides)
    for (const int side : {3, 5})
      for (const VekBorderMode mode : {vekBorderConstant, vekBorderReplicate})
        expectExtremes({49 + sides, 3, 0, GuardedMemory::endsAtGuard}, {side, side}, sides * 0x10 + mode);
  expectExtremes({700, 5, 0, GuardedMemory::endsAtGuard}, {6, 4}, vekBorderConstant);
  // At most 7 of the 4100 pixels in a window are columns of the image; the rest are repeated
  // edges.
  expectExtremes({7, 2, 0, GuardedMemory::endsAtGuard}, {4100, 1}, vekBorderReplicate);
}

TEST(FilterExtremes, FindsThemUnderEveryMask) {
  // Masks from 18 columns on are wider than the image, and those from 3 rows on are higher.
  for (int maskWidth = 1; maskWidth <= 26; ++maskWidth)
    for (int maskHeight = 1; maskHeight <= 6; ++maskHeight)
      expectExtremes({17, 2, 0, GuardedMemory::endsAtGuard}, {maskWidth, maskHeight}, vekBorderReplicate);
}

// Where the largest of many floats has a sign, too.
TEST(FilterExtremes, FindsThemAmongNegativeFloats) {
  const VekImageSize roi = {25, 6};
  std::vector<float> src(25 * 6), dst(src.size());
  // 37 and 150 have no common factor, so the 150 pixels are the numbers from -1 to -150, each
  // once; i = 5 gives 185 % 150 = 35 and so -36. A maximum that started from 0 would beat them
  // all.
  for (size_t i = 0; i < src.size(); ++i) src[i] = -1.0f - (float)(i * 37 % 150);
  for (const int side : {3, 5, 7}) {
    int32_t size = 0;
    vekiFilterMaxBorderGetBufferSize(roi, {side, side}, vekElement32f, 1, &size);
    // One buffer serves both directions, although its size is that of the maximum. The test of the
    // sizes below expects both queries to give the same answers.
    const kit::CallerMemory work(size);
    for (const bool largest : {true, false}) {
      const auto& filter = (largest ? maxima32f : minima32f)[0];
      filter.run(src.data(), 100, dst.data(), 100, roi, {side, side}, vekBorderReplicate, src.data(), work.begin());
      for (int i = 0; i < 25 * 6; ++i) {
        float expected = src[i];
        for (int j = 0; j < side * side; ++j) {
          // j counts through the window row by row from its upper left corner, and clamping
          // repeats the edges as vekBorderReplicate does. With side 3, pixel 24 and j = 2, x is 24
          // + 2 - 1 = 25 and is clamped to 24.
          const int x = i % 25 + j % side - side / 2, y = i / 25 + j / side - side / 2;
          const float other = src[std::clamp(y, 0, 5) * 25 + std::clamp(x, 0, 24)];
          expected = largest ? std::max(expected, other) : std::min(expected, other);
        }
        ASSERT_EQ(dst[i], expected) << side << ", pixel " << i;
      }
    }
  }
}

// Wherever a window lies, a NaN or a zero with a sign does the same to it.
TEST(FilterExtremes, DependOnNothingButTheWindow) {
  const VekImageSize roi = {50, 40};
  std::vector<float> src(50 * 40), dst(src.size());
  // The picture repeats every 10 columns and every 8 rows, with one NaN per tile. As 50 is even,
  // the parity of i is that of the column, so columns of 0 and -0 alternate.
  for (size_t i = 0; i < src.size(); ++i) src[i] = i % 50 % 10 == 3 && i / 50 % 8 == 3 ? NAN : i % 2 ? 0.0f : -0.0f;
  for (const VekImageSize mask : {VekImageSize{5, 4}, {3, 3}, {5, 5}}) {
    int32_t size = 0;
    vekiFilterMaxBorderGetBufferSize(roi, mask, vekElement32f, 1, &size);
    const kit::CallerMemory work(size);
    for (const auto& filter : {maxima32f[0], minima32f[0]}) {
      ASSERT_EQ(filter.run(src.data(), 200, dst.data(), 200, roi, mask, vekBorderReplicate, src.data(), work.begin()),
                vekStatusOk);
      // Columns 10 to 19 are compared with columns 20 to 29, and rows 8 to 15 and 24 to 29 also
      // with the row 8 above: row 9 is held against row 1. The windows have equal contents, so the
      // results must be equal too. memcmp is needed because == takes -0 for 0 and no NaN for equal
      // to itself.
      for (int y = 8; y < 30; ++y)
        EXPECT_EQ(std::memcmp(&dst[y * 50 + 10], &dst[(y - y / 8 % 2 * 8) * 50 + 20], 40), 0) << "row " << y;
    }
  }
}

TEST(FilterExtremes, TakesImagesUpsideDown) {
  for (const VekImageSize mask : {VekImageSize{3, 3}, {3, 7}})
    forEachFilter([&](const auto& filter, bool) {
      // The minimum filters are handed the maximum's query as well.
      kit::expectSameUpsideDown(filter, mask, vekiFilterMaxBorderGetBufferSize);
    });
}

TEST(FilterExtremes, ChecksPointersSizesMaskModeAndValueInThisOrder) {
  forEachFilter([]<class T>(const BorderFilter<T>& filter, bool) {
    T image[16] = {};
    uint8_t work[1024];
    const auto run = [&](const T* src, VekImageSize roi, VekImageSize mask, VekBorderMode mode, const T* value) {
      return filter.run(src, sizeof(image), image, sizeof(image), roi, mask, mode, value, work);
    };
    // Several arguments are wrong at once in these calls, so the status tells which check comes
    // first. Here the size, the mask and the mode would be refused too.
    EXPECT_EQ(run(nullptr, {0, 0}, {0, 0}, 2, image), vekStatusNullPointer);
    EXPECT_EQ(filter.run(image, 1, image, 1, {1, 1}, {1, 1}, 1, image, nullptr), vekStatusNullPointer);
    EXPECT_EQ(run(image, {1, 0}, {0, 0}, 2, image), vekStatusInvalidSize);
    EXPECT_EQ(run(image, {1, 1}, {1, 0}, 2, image), vekStatusInvalidMask);
    // 0xF3 has the four side bits set over a bad low digit, and 256 is a bit above them. Neither
    // may slip through.
    for (const VekBorderMode mode : {2, 3, 7, 256, 0xF3})
      EXPECT_EQ(run(image, {1, 1}, {1, 1}, mode, image), vekStatusBadBorderType);
    EXPECT_EQ(run(image, {1, 1}, {1, 1}, 0xF0, image), vekStatusOk);
    // Leaves this filter only. The null value below is tried with several channels.
    if (filter.channels == 1) return;
    // A null value is refused while only the top lies in memory, but accepted with the four side
    // bits set, when no side is left to be filled.
    EXPECT_EQ(run(image, {1, 1}, {1, 1}, vekBorderTopFromMemory, nullptr), vekStatusNullPointer);
    EXPECT_EQ(run(image, {1, 1}, {1, 1}, 0xF0, nullptr), vekStatusOk);
  });
}

TEST(FilterExtremesGetBufferSize, TellsTheSizeOrRefuses) {
  // Refused cases expect 5, which size holds before the call, so a refusal must not write it. They
  // break more than one rule: an image and a mask that are both 0 wide are refused for the image.
  const struct { VekImageSize roi, mask; VekElementType type; int channels, status, size; } cases[] = {
      {{100, 80}, {5, 5}, vekElement8u, 1, vekStatusOk, 1344},
      {{10, 10}, {12, 3}, vekElement32f, 3, vekStatusOk, 3680},
      {{64, 48}, {4, 4}, vekElement16u, 4, vekStatusOk, 4800},
      {{101, 83}, {1, 7}, vekElement8u, 1, vekStatusOk, 1888},
      {{101, 83}, {7, 1}, vekElement8u, 1, vekStatusOk, 960},
      {{101, 83}, {2, 7}, vekElement16s, 1, vekStatusOk, 3488},
      {{31, 283}, {9, 4}, vekElement16s, 3, vekStatusOk, 21472},
      {{301, 23}, {9, 4}, vekElement16s, 3, vekStatusOk, 16672},
      {{9, 83}, {9, 4}, vekElement32f, 1, vekStatusOk, 6272},
      {{101, 4}, {9, 4}, vekElement8u, 4, vekStatusOk, 4832},
      {{101, 83}, {40, 3}, vekElement32f, 1, vekStatusOk, 21568},
      {{0, 1}, {0, 1}, 2, 2, vekStatusInvalidSize, 5},
      {{1, 1}, {0, 1}, 2, 2, vekStatusInvalidMask, 5},
      {{1, 1}, {1, 1}, 2, 2, vekStatusUnsupportedChannelCount, 5},
      {{1, 1}, {1, 1}, vekElement64f, 1, vekStatusUnsupportedDataType, 5},
      // Large ones follow the use.
      {{8192, 8192}, {8192, 3}, vekElement32f, 4, vekStatusOk, 64 << 20},
      {{10000, 10000}, {1, 999}, vekElement32f, 4, vekStatusOk, 160480032},
      {{8192, 8192}, {3, 20000}, vekElement32f, 4, vekStatusBufferSizeTooLarge, 5},
  };
  for (const kit::BufferSizeQuery query : {vekiFilterMaxBorderGetBufferSize, vekiFilterMinBorderGetBufferSize}) {
    for (const auto& c : cases) {
      int32_t size = 5;
      EXPECT_EQ(query(c.roi, c.mask, c.type, c.channels, &size), c.status);
      EXPECT_EQ(size, c.size);
    }
    EXPECT_EQ(query({0, 0}, {0, 0}, 0, 0, nullptr), vekStatusNullPointer);
  }
}

// --- 3x3 pixels of doubles --------------------------------------------------------------------------------------

TEST(Morphology3x3, FindsExtremesAroundEachPixel) {
  for (const kit::Shape& shape : kit::shapes()) {
    // One more pixel on each side, because these functions take no border mode and read the
    // neighbours from memory. data(1, 1) below is the first pixel inside that frame.
    const kit::Shape withFrame = {shape.width + 2, shape.height + 2, shape.gap, shape.edge};
    const auto src = kit::Picture<double>::random(withFrame, 1, 1);
    auto dilated = kit::Picture<double>::random(shape, 1, 2), expected = dilated, eroded = dilated;
    ASSERT_EQ(vekiDilate3x3_64f_C1R(src.data(1, 1), src.stride(), dilated.data(), dilated.stride(), shape.size()), 0);
    ASSERT_EQ(vekiErode3x3_64f_C1R(src.data(1, 1), src.stride(), eroded.data(), eroded.stride(), shape.size()), 0);
    for (const bool largest : {true, false}) {
      expected.forEach([&](int x, int y, int, double& value) {
        // In the source's coordinates, which include the frame, (x, y) is the upper left corner of
        // the window and i = 4 its centre. Pixel (0, 0) thus has its centre at (1, 1). The corner
        // is the starting value, so i begins at 1.
        value = src(x, y);
        for (int i = 1; i < 9; ++i) {
          const double other = src(x + i % 3, y + i / 3);
          value = largest ? std::max(value, other) : std::min(value, other);
        }
      });
      ASSERT_EQ(largest ? dilated : eroded, expected) << shape;
    }
  }
}

// Above all numbers or below them, by their signs, wherever they lie in a window. Some rows have none.
TEST(Morphology3x3, TakesNansByTheirSigns) {
  const kit::MaskedExceptions masked;
  for (const double nan : {(double)NAN, -(double)NAN}) {
    auto src = kit::Picture<double>::random({602, 16, 0, GuardedMemory::endsAtGuard}, 1, 1);
    // NaNs lie in rows 0, 1, 7, 8, 14 and 15, so the windows of result rows 2 to 4 and 9 to 11
    // have none. They are 13 columns apart, so a window has at most one per row and low and high
    // are always set from numbers.
    src.forEach([&](int x, int y, int, double& value) { if (y % 7 < 2 && (x + y * 5) % 13 == 0) value = nan; });
    kit::Picture<double> dilated({600, 14, 0, GuardedMemory::endsAtGuard}, 1), eroded = dilated;
    vekiDilate3x3_64f_C1R(src.data(1, 1), src.stride(), dilated.data(), dilated.stride(), {600, 14});
    vekiErode3x3_64f_C1R(src.data(1, 1), src.stride(), eroded.data(), eroded.stride(), {600, 14});
    dilated.forEach([&](int x, int y, int, double& largest) {
      double low = INFINITY, high = -INFINITY;
      bool hasNan = false;
      for (int i = 0; i < 9; ++i) {
        const double value = src(x + i % 3, y + i / 3);
        if (std::isnan(value)) hasNan = true;
        else low = std::min(low, value), high = std::max(high, value);
      }
      const double smallest = eroded(x, y);
      // A positive NaN wins the dilation and leaves the erosion to the numbers; a negative one
      // does the opposite.
      ASSERT_TRUE(hasNan && !std::signbit(nan) ? std::isnan(largest) : largest == high) << x << ", " << y;
      ASSERT_TRUE(hasNan && std::signbit(nan) ? std::isnan(smallest) : smallest == low) << x << ", " << y;
    });
  }
}

TEST(Morphology3x3, ChecksPointersStridesSizesAndRoomInThisOrder) {
  double image[12] = {};
  for (const auto f : {vekiDilate3x3_64f_C1R, vekiErode3x3_64f_C1R}) {
    EXPECT_EQ(f(nullptr, 0, image, 0, {0, 0}), vekStatusNullPointer);
    EXPECT_EQ(f(image, 0, image, 1, {0, 0}), vekStatusInvalidStep);
    EXPECT_EQ(f(image, 1, image, 1, {0, 1}), vekStatusInvalidSize);
    // Two pixels need a source row of four doubles with the frame, 32 bytes, and a result row of
    // 16. Each of these two calls is one byte short in one of them.
    EXPECT_EQ(f(image, 31, image, 16, {2, 1}), vekStatusStepTooSmall);
    EXPECT_EQ(f(image, 32, image, 15, {2, 1}), vekStatusStepTooSmall);
    // 0x10000000 doubles take 2^31 bytes, one more than INT32_MAX. Computed in 32 bits, the row
    // would come out negative and seem to fit.
    EXPECT_EQ(f(image, INT32_MAX, image, INT32_MAX, {0x10000000, 1}), vekStatusStepTooSmall);
  }
}

}  // namespace
