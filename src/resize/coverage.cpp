#include "resize/coverage.h"

namespace vek {

void fillCoverage(int32_t srcPeriod, int32_t dstPeriod, int32_t* index, float* weights) {
  const int32_t pairs = coveragePairs((uint32_t)srcPeriod, (uint32_t)dstPeriod);
  const float size = (float)srcPeriod / (float)dstPeriod;
  const auto put = [&](int32_t pixel, float weight) {
    *index++ = std::min(pixel, srcPeriod - 1);
    *weights++ = weight > 1e-7 ? weight : 0.0f;
  };
  // What the positions before left of the pixel; the weights follow from each other in single precision.
  float left = 1;
  int32_t pixel = 0;
  for (int32_t position = 0; position < dstPeriod; ++position) {
    int32_t count = 1;
    put(pixel, left);
    float rest = size - left;
    for (; count < pairs - 1 && rest >= 1; ++count, --rest) put(++pixel, 1);
    if (count < pairs) {
      ++pixel;
      // Over a long period the roundings may add up to a part of a pixel that there isn't. The last pixel takes it
      // where white would show it: both directions together may lose half of 1/65535.
      if (pixel == srcPeriod && rest > size * 3.5e-6) weights[-1] += rest;
      put(pixel, pixel < srcPeriod ? rest : 0);
      ++count;
    }
    for (; count < pairs; ++count) put(pixel, 0);
    left = std::max(1 - rest, 0.0f);  // roundings may take more than there is
  }
}

}  // namespace vek
