#include "resize/coverage.h"

namespace vek {

// The weights follow from each other in single precision, as sums show that callers know to the last bit. The pixels
// follow from the weights: over a long period both are a hair beside their place, but together.
void fillCoverage(int32_t srcPeriod, int32_t dstPeriod, int32_t* index, float* weights) {
  const int32_t pairs = coveragePairs((uint32_t)srcPeriod, (uint32_t)dstPeriod), last = srcPeriod - 1;
  const float size = (float)srcPeriod / (float)dstPeriod;
  // What is left over at the end is lost, as callers know it, unless white would show it: both directions together may
  // lose half of 1/65535. From some 30 pixels on, the roundings of the sums need part of that.
  const double mostLost = std::clamp(4e-6 - 1.5e-8 * pairs, 2e-6, 3.5e-6);
  const auto put = [&](int32_t pixel, float weight) { *index++ = pixel, *weights++ = weight; };
  int32_t pixel = 0;
  float left = 1;  // what the positions before leave of the pixel
  for (int32_t position = 0; position < dstPeriod; ++position) {
    put(pixel, left);
    float rest = size - left;
    int32_t count = 1;
    for (; count < pairs - 1 && rest >= 1 && pixel < last; ++count, --rest) put(++pixel, 1);
    if (pixel < last) {
      put(++pixel, std::min(rest, 1.5f));  // after 2^24 pixels, roundings leave too much
      ++count;
    } else if (rest > size * mostLost) {
      weights[-1] += rest;
    }
    for (; count < pairs; ++count) put(pixel, 0);
    left = std::max(1 - rest, 0.0f);  // roundings may have taken more than there is
  }
}

}  // namespace vek
