// Sums and means of the colours of pixels with alpha, which have no exported functions. Three values are written,
// whatever alpha holds. Checks: null pointers, then empty sizes.
#pragma once

#include "vek/types.h"

namespace vek {

#define VEK_SUM_AND_MEAN_OF_COLOURS(type, T, ...)                                                                 \
  VekStatus sumImage##type##AC4(const T* src, int32_t srcStride, int32_t width, int32_t height,                   \
                                double* sum __VA_ARGS__);                                                         \
  VekStatus meanImage##type##AC4(const T* src, int32_t srcStride, int32_t width, int32_t height,                  \
                                 double* mean __VA_ARGS__);
VEK_SUM_AND_MEAN_OF_COLOURS(8u, uint8_t)
VEK_SUM_AND_MEAN_OF_COLOURS(16u, uint16_t)
VEK_SUM_AND_MEAN_OF_COLOURS(16s, int16_t)
VEK_SUM_AND_MEAN_OF_COLOURS(32f, float, , VekAccuracyHint hint)
#undef VEK_SUM_AND_MEAN_OF_COLOURS

}  // namespace vek
