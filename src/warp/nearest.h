// The pixel nearest to a point, which comes half a pixel further right and down.
#pragma once

#include "warp/sampler.h"

namespace vek {

template <int pixelSize>
void sampleNearest(const SampledImage& src, const double* x, const double* y, int count, void* dst) {
  const Window w = src.window;
  const auto stride = broadcast<4>((int32_t)src.pixels.stride);
  uint8_t* to = static_cast<uint8_t*>(dst);
  for (int i = 0; i < count; i += 4) {
    const auto column = truncateToInt(limited(load<4>(x + i), w.x0, w.x1));
    const auto row = truncateToInt(limited(load<4>(y + i), w.y0, w.y1));
    int32_t offset[4];
    store(offset, row * stride + column * pixelSize);
    for (int k = 0; k < 4 && i + k < count; ++k, to += pixelSize)
      std::memcpy(to, src.pixels.data + offset[k], pixelSize);
  }
}

template <class T, int channels>
constexpr Sampler nearestSampler() {
  constexpr SamplePoints* sample = sampleNearest<sizeof(T) * channels>;
  constexpr Steps steps = sizeof(T) == 8 && channels == 1 ? Steps::foursFromFirst : Steps::pairs;
  return {sample, sample, sample, steps, steps, 0.5};
}

}  // namespace vek
