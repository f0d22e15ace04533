// The spec of the bilateral filter, with its tables of weights, and the sizes that callers are told.
#pragma once

#include "frame/lanes.h"
#include "vek/bilateral.h"

namespace vek {

// Lies at the first multiple of 8 beyond the caller's address, where a byte tells the distance. Its tables follow.
struct BilateralHeader {
  uint32_t tag;
  VekBilateralKind kind;
  VekNormKind distance;
  VekElementType type;
  int32_t channels, radius;
  float intensityVariance, spatialVariance;
};

// For 8u, weights by difference in colour come first; for 32f, the factor of their exponents. Spatial weights follow.
constexpr int32_t intensityEntries(VekElementType type, int32_t channels) {
  return type == vekElement8u ? 256 * channels : 1;
}

// f(y, reach) for each row of a disc: its pixels go from -reach to reach.
template <class F>
VEK_INLINE void forEachRowOfDisc(int32_t radius, F f) {
  int32_t reach = 0;
  for (int32_t y = -radius; y <= radius; ++y) {
    const int32_t square = radius * radius - y * y;
    while ((reach + 1) * (reach + 1) <= square) ++reach;
    while (reach * reach > square) --reach;
    f(y, reach);
  }
}

// As callers know them.
struct BilateralSizes {
  int64_t spec, buffer;

  BilateralSizes(VekImageSize roi, int32_t radius, VekElementType type, int32_t channels);
};

}  // namespace vek
