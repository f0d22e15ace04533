#include "resize/coverage.h"

namespace vek {

void fillCoverage(int32_t srcPeriod, int32_t dstPeriod, int32_t* index, float* weights) {
  const int32_t pairs = coveragePairs((uint32_t)srcPeriod, (uint32_t)dstPeriod);
  const float size = (float)srcPeriod / (float)dstPeriod;
  // In short periods the weights follow from each other in single precision, which shows in the last bit of sums as
  // callers know them. Over long ones the roundings would move the image.
  const bool isShort = dstPeriod <= 40;
  float left = 1;  // what the positions before left of the pixel
  for (int32_t position = 0; position < dstPeriod; ++position) {
    const int64_t start = (int64_t)position * srcPeriod;  // in parts of a pixel, of which it has dstPeriod
    const int32_t first = (int32_t)(start / dstPeriod), last = (int32_t)((start + srcPeriod - 1) / dstPeriod);
    if (!isShort) left = (float)(dstPeriod - start % dstPeriod) / (float)dstPeriod;
    float rest = size;
    for (int32_t k = 0; k < pairs; ++k) {
      const int32_t pixel = first + k;
      const float part = pixel > last ? 0 : k == 0 ? left : k + 1 < pairs ? std::min(rest, 1.0f) : rest;
      *index++ = std::min(pixel, last);
      *weights++ = part;
      rest -= part;
      if (pixel == last) left = 1 - part;
    }
  }
}

}  // namespace vek
