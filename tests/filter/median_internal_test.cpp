/*
 * Checks that plans made within the memory callers are told to bring handle more than one pixel at
 * a time. The size functions give a number of bytes, makePlan turns it into a plan, and the tests
 * look at the plan's part without filtering an image.
 */
#include "filter/median_plan.h"

#include <gtest/gtest.h>

namespace {

// Each pixel for itself takes a hundred times as long.
template <class T>
void expectParts(VekImageSize roi, VekImageSize mask, vek::MedianMemory memory) {
  const vek::MedianPlan plan = vek::makePlan<T>(roi, mask, memory);
  EXPECT_GT(vek::areaOf(plan.part), 1) << roi.width << " x " << roi.height << " pixels of " << sizeof(T)
                                       << " bytes under " << mask.width << " x " << mask.height;
}

template <class T>
void expectParts(VekImageSize roi, VekImageSize mask, int channels) {
  const int64_t told = vek::ToldSize(vek::borderBufferSize(roi, mask, vek::elementType<T>, channels)).bytes;
  // Braces with two values can't become an int, so these calls reach the overload that takes the
  // memory. The second adds the bytes of one row with the mask's overhang: 100 pixels under a
  // width of 7 in 3 channels of uint16_t are 106 * 3 * 2 = 636.
  expectParts<T>(roi, mask, {told, 0});
  expectParts<T>(roi, mask, {told, (int64_t)(roi.width + mask.width - 1) * channels * (int64_t)sizeof(T)});
}

TEST(MedianPlan, FindsPixelsTogetherInWhatCallersAreTold) {
  const int sides[] = {1, 7, 31, 67, 111, 181, 401, 2001};
  for (const int width : sides)
    for (const int height : sides)
      for (const VekImageSize roi : {VekImageSize{3, 3}, {100, 100}, {1000, 5}, {5, 1000}, {3000, 3000}}) {
        const VekImageSize mask = {width, height};
        if (width * height == 1) continue;
        for (const int channels : {1, 3, 4}) expectParts<uint16_t>(roi, mask, channels);
        expectParts<float>(roi, mask, 1);
        expectParts<float>(roi, mask, {(int64_t)vek::anchoredBufferSize<float>(mask), 0});
        expectParts<double>(roi, mask, {(int64_t)vek::anchoredBufferSize<double>(mask), 0});
      }
}

// Together they take a quarter of the time, also where their number is a prime.
TEST(MedianPlan, FindsNarrowRowsTogether) {
  constexpr VekImageSize mask = {33, 1};
  const vek::MedianMemory memory = {(int64_t)vek::anchoredBufferSize<double>(mask), 0};
  EXPECT_GT(vek::makePlan<double>({5, 647}, mask, memory).part.height, 10);
}

}  // namespace
