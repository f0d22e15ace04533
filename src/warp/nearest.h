// The pixel nearest to a point.
#pragma once

#include "warp/sampler.h"

namespace vek {

// Ways to find it: from points that come half a pixel further right and down; by adding that; by rounding, which takes
// halves to even numbers unless the caller has another mode.
struct ByTruncation {
  VEK_INLINE static auto of(const auto& p) { return truncateToInt(p); }
};
struct ByHalvesUp {
  VEK_INLINE static auto of(const auto& p) { return truncateToInt(p + 0.5); }
};
struct ByRounding {
  VEK_INLINE static auto of(const auto& p) { return roundToInt(p); }
};

// Inner points lie in the bounds but for what rounding does; limits on whole numbers are enough for them.
template <int pixelSize, bool isInner, class P = double, class Rounding = ByTruncation>
void sampleNearest(const SampledImage& src, const P* x, const P* y, int count, void* dst) {
  const Bounds b = src.bounds;
  const auto stride = broadcast<4>((int32_t)src.pixels.stride);
  const auto index = [](const P* p, int32_t low, int32_t high) {
    if constexpr (isInner) return limited(Rounding::of(load<4>(p)), low, high);
    else return truncateToInt(limited(load<4>(p), low, high));
  };
  int32_t offset[pointBlock];
  for (int i = 0; i < count; i += 4)
    store(offset + i, index(y + i, b.y0, b.y1) * stride + index(x + i, b.x0, b.x1) * pixelSize);
  const uint8_t* const from = src.pixels.data;
  fetchAhead<pixelSize>(src, offset, count, from);
  uint8_t* to = static_cast<uint8_t*>(dst);
#pragma GCC unroll 4
  for (int i = 0; i < count; ++i, to += pixelSize) std::memcpy(to, from + offset[i], pixelSize);
}

template <class T, int channels>
constexpr Sampler nearestSampler() {
  constexpr int size = sizeof(T) * channels;
  constexpr SamplePoints<>* edge = sampleNearest<size, false>;
  constexpr Steps steps = sizeof(T) == 8 && channels == 1 ? Steps::foursFromFirst : Steps::pairs;
  return {sampleNearest<size, true>, edge, edge, steps, steps, 0.5};
}

}  // namespace vek
