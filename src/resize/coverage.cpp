#include "resize/coverage.h"

namespace vek {

void fillCoverage(int32_t srcPeriod, int32_t dstPeriod, int32_t* index, float* weights) {
  const int32_t pairs = coveragePairs((uint32_t)srcPeriod, (uint32_t)dstPeriod);
  const float size = (float)srcPeriod / (float)dstPeriod;
  // In short periods the weights follow from each other in single precision, which shows in the last bit of sums as
  // callers know them. Over long ones the roundings would move the image.
  const bool isShort = dstPeriod <= 40;
  constexpr float mostOfLast = 1.5f;  // it takes what roundings leave over: too much after 2^24 pixels
  float left = 1;  // what the positions before left of the pixel
  int32_t first = 0;    // the position's first pixel
  uint32_t before = 0;  // how much of it the positions before cover, in parts of which a pixel has dstPeriod
  for (int32_t position = 0; position < dstPeriod; ++position) {
    const uint32_t end = before + (uint32_t)srcPeriod, after = end % (uint32_t)dstPeriod;
    const int32_t next = first + (int32_t)(end / (uint32_t)dstPeriod), last = after ? next : next - 1;
    if (!isShort) left = (float)(dstPeriod - (int32_t)before) / (float)dstPeriod;
    float rest = size;
    for (int32_t k = 0; k < pairs; ++k) {
      const int32_t pixel = first + k;
      const float part = pixel > last ? 0 : k == 0 ? left : std::min(rest, k + 1 < pairs ? 1.0f : mostOfLast);
      *index++ = std::min(pixel, last);
      *weights++ = part;
      rest -= part;
      if (pixel == last) left = 1 - part;
    }
    first = next;
    before = after;
  }
}

}  // namespace vek
