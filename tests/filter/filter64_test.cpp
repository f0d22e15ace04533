/*
 * Checks the convolution of doubles with a kernel and the mean under a mask against plain loops.
 * The pictures hold whole numbers, so their sums are exact and the results can be compared for
 * equality whatever the order of additions; one test uses numbers that cancel to pin that order
 * down. Sources have just the pixels that the windows cover, and the pointer passed is moved in by
 * the part of the window before the anchor. Other tests cover sizes, refusals, flushed results and
 * infinities.
 */
#include "vek/filter64.h"

#include <cmath>
#include <limits>

#include "kit/arithmetic.h"
#include "kit/picture.h"

namespace {

constexpr auto atEnd = kit::GuardedMemory::endsAtGuard;

// Whole numbers, whose sums are exact in any order. The source has just the pixels under the windows.
kit::Picture<double> wholeNumbers(kit::Shape shape) {
  // random gives fractions, which would make the sums depend on the order, so they are rounded
  // before use.
  auto picture = kit::Picture<double>::random(shape, 1, 1);
  picture.forEach([](int, int, int, double& value) { value = std::round(value); });
  return picture;
}

TEST(Filter64f, ConvolvesWithAnyKernel) {
  for (const int kernelWidth : {1, 2, 3, 4, 5, 6, 7, 9, 10, 12, 15, 17, 27})
    for (const int kernelHeight : {1, 2, 3, 5, 8})
      for (const int width : {1, 7, 8, 27}) {
        const VekImagePoint anchor = {kernelWidth / 3, kernelHeight - 1};
        const kit::Shape shape = {width, 3, 1, atEnd};
        const auto src = wholeNumbers({width + kernelWidth - 1, 3 + kernelHeight - 1, 3, atEnd});
        const auto kernel = wholeNumbers({kernelWidth, kernelHeight, 0, atEnd});
        auto dst = kit::Picture<double>::random(shape, 1, 2), expected = dst;
        int32_t size = -1;
        ASSERT_EQ(vekiFilterGetBufSize_64f_C1R({kernelWidth, kernelHeight}, width, &size), vekStatusOk);
        const kit::CallerMemory buffer(size);
        // The kernel is applied mirrored, so the anchor counts from the window's far end. A width
        // of 7 has its anchor at 2, which leaves 4 columns to the left and 2 to the right.
        const int left = kernelWidth - 1 - anchor.x, above = kernelHeight - 1 - anchor.y;
        ASSERT_EQ(vekiFilter_64f_C1R(src.data(left, above), src.stride(), dst.data(), dst.stride(), shape.size(),
                                     kernel.data(), {kernelWidth, kernelHeight}, anchor, buffer.begin()), vekStatusOk);
        expected.forEach([&](int x, int y, int, double& value) {
          value = 0;
          for (int j = 0; j < kernelHeight; ++j)
            for (int i = 0; i < kernelWidth; ++i)
              value += kernel(i, j) * src(x + kernelWidth - 1 - i, y + kernelHeight - 1 - j);
        });
        ASSERT_EQ(dst, expected) << kernelWidth << " x " << kernelHeight << ", " << shape;
      }
}

// Where products cancel, the order of additions shows.
TEST(Filter64f, AddsInItsOrder) {
  // Doubles near 2^60 are 256 apart, so 1 or 3 added to big is lost. It survives only if big and
  // -big have met before.
  const double big = 0x1p60, kernel[7] = {1, 1, 1, 1, 1, 1, 1}, src[7] = {big, 1, -big, 3, 0, 0, 0};
  double dst;
  uint8_t buffer[2000];
  const auto filter = [&](int32_t width, int32_t height) {
    // With the anchor in the last column and row nothing lies left of or above the pixel, so src
    // itself is where the window starts.
    EXPECT_EQ(vekiFilter_64f_C1R(src, 8 * width, &dst, 8, {1, 1}, kernel, {width, height}, {width - 1, height - 1},
                                 buffer), vekStatusOk);
    return dst;
  };
  EXPECT_EQ(filter(3, 1), 1);  // the middle one last
  // (big + 1) + (-big + 3) loses both small numbers.
  EXPECT_EQ(filter(4, 1), 0);  // in pairs
  // ((big + 1) - big) + 3 loses just the 1.
  EXPECT_EQ(filter(1, 4), 3);  // one after another
  // The exact sum, so neither 1 nor 3 may be added to big alone.
  EXPECT_EQ(filter(7, 1), 4);
}

TEST(Filter64f, SizesAndRefusals) {
  int32_t size = 7;
  const struct { VekImageSize kernel; int32_t roiWidth, size; } cases[] = {
      {{1, 3}, 16, 96}, {{1, 3}, 15, 0}, {{1, 2}, 16, 0}, {{3, 3}, 1, 243}, {{2, 2}, 1, 159}, {{5, 5}, 1, 595},
      {{4, 1}, 1, 127}};
  for (const auto& c : cases) {
    EXPECT_EQ(vekiFilterGetBufSize_64f_C1R(c.kernel, c.roiWidth, &size), vekStatusOk);
    EXPECT_EQ(size, c.size);
  }
  EXPECT_EQ(vekiFilterGetBufSize_64f_C1R({1 << 30, 1 << 30}, 1, &size), vekStatusInvalidSize);
  EXPECT_EQ(vekiFilterGetBufSize_64f_C1R({0, 1}, 1, nullptr), vekStatusNullPointer);
  // Still the size of the last case above: the two refusals didn't write it.
  EXPECT_EQ(size, 127);

  const double pixels[9] = {};
  double dst = 7;
  uint8_t buffer[300];
  // 23 bytes are neither a whole number of doubles nor room for the three under the kernel. The
  // null buffer is noticed only once the step is right, as the next call shows.
  EXPECT_EQ(vekiFilter_64f_C1R(pixels, 23, &dst, 8, {1, 1}, pixels, {3, 3}, {2, 2}, nullptr), vekStatusInvalidStep);
  EXPECT_EQ(vekiFilter_64f_C1R(pixels, 24, &dst, 8, {1, 1}, pixels, {3, 3}, {2, 2}, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiFilter_64f_C1R(pixels, 24, &dst, 8, {1, 1}, pixels, {3, 0}, {2, 2}, buffer), vekStatusInvalidSize);
  // 2^29 doubles take 2^32 bytes, which would be 0 in 32 bits.
  EXPECT_EQ(vekiFilter_64f_C1R(pixels, 24, &dst, 8, {1 << 29, 1}, pixels, {3, 3}, {2, 2}, buffer),
            vekStatusInvalidStep);
  EXPECT_EQ(vekiFilterBox_64f_C1R(pixels, 23, &dst, 8, {1, 1}, {3, 3}, {0, 0}), vekStatusInvalidStep);
  EXPECT_EQ(vekiFilterBox_64f_C1R(pixels, 24, &dst, 8, {1, 1}, {3, 0}, {0, 0}), vekStatusInvalidSize);
  EXPECT_EQ(dst, 7);
}

TEST(FilterBox64f, TakesTheMeanUnderTheMask) {
  for (const int maskWidth : {1, 2, 3, 16, 17, 40, 600})
    for (const int maskHeight : {1, 2, 4, 9})
      for (const int width : {1, 8, 35, maskWidth < 100 ? 4100 : 513}) {
        const kit::Shape shape = {width, 6, 1, atEnd};
        const auto src = wholeNumbers({width + maskWidth - 1, 6 + maskHeight - 1, 3, atEnd});
        auto dst = kit::Picture<double>::random(shape, 1, 2), expected = dst;
        ASSERT_EQ(vekiFilterBox_64f_C1R(src.data(maskWidth / 3, maskHeight / 2), src.stride(), dst.data(), dst.stride(),
                                        shape.size(), {maskWidth, maskHeight}, {maskWidth / 3, maskHeight / 2}),
                  vekStatusOk);
        expected.forEach([&](int x, int y, int, double& value) {
          value = 0;
          for (int j = 0; j < maskHeight; ++j)
            for (int i = 0; i < maskWidth; ++i) value += src(x + i, y + j);
          // The sum is multiplied by the rounded reciprocal. Dividing by the area instead could
          // differ in the last bit and fail the comparison.
          value *= 1.0 / (maskWidth * maskHeight);
        });
        ASSERT_EQ(dst, expected) << maskWidth << " x " << maskHeight << ", " << shape;
      }
}

TEST(FilterBox64f, AFlushedPixelIsAPlainZero) {
  const kit::Arithmetic flushing(_MM_FLUSH_ZERO_ON);
  // Below the smallest normal double, about 2.2e-308, so it is flushed while flushing is in force.
  // A negative number would leave -0, which the comparison with 0 accepts; hence the look at the
  // sign.
  const double src = -1e-310;
  double dst = 7;
  ASSERT_EQ(vekiFilterBox_64f_C1R(&src, 8, &dst, 8, {1, 1}, {1, 1}, {0, 0}), vekStatusOk);
  EXPECT_EQ(dst, 0);
  EXPECT_FALSE(std::signbit(dst));
}

TEST(FilterBox64f, AnInfinityStaysInItsWindows) {
  for (const int maskWidth : {3, 20}) {
    auto src = wholeNumbers({60, 20, 0, atEnd});
    // A running sum that took the infinity in and subtracted it again would be NaN from there on.
    // With 3 columns only pixels 28 to 30 of rows 7 to 10 may be affected.
    src.set(30, 10, 0, std::numeric_limits<double>::infinity());
    std::vector<double> dst(40 * 16);
    ASSERT_EQ(vekiFilterBox_64f_C1R(src.data(), src.stride(), dst.data(), 320, {40, 16}, {maskWidth, 4}, {0, 0}),
              vekStatusOk);
    for (int y = 0; y < 16; ++y)
      for (int x = 0; x < 40; ++x)
        ASSERT_EQ(std::isfinite(dst[y * 40 + x]), !(x <= 30 && 30 < x + maskWidth && y <= 10 && 10 < y + 4))
            << x << " " << y;
  }
}

}  // namespace
