// What arrays and images come to, where there is no exported function for it.
#pragma once

#include <cstdint>

#include "vek/types.h"

namespace vek {

// --- Arrays -------------------------------------------------------------------------------------------------------
// They check nothing.

// In their own precision and a fixed order, that of row_norms.h. Of the largest magnitudes, one that is no number
// gives way to the next.
#define VEK_ROW_NORMS(type, T)                                                    \
  T normInfRow##type(const T* src, int32_t len);                                  \
  T normL1Row##type(const T* src, int32_t len);                                   \
  T normDiffInfRow##type(const T* src1, const T* src2, int32_t len);              \
  T normDiffL1Row##type(const T* src1, const T* src2, int32_t len);               \
  T sumSqrDiffRow##type(const T* src1, const T* src2, int32_t len);
VEK_ROW_NORMS(32f, float)
VEK_ROW_NORMS(64f, double)
#undef VEK_ROW_NORMS
double sumSqrRow64f(const double* src, int32_t len);

uint64_t sumSqrDiffRow16s(const int16_t* src1, const int16_t* src2, int32_t len);  // exact

// --- The colours of pixels with alpha -----------------------------------------------------------------------------
// Three values are written, whatever alpha holds. Checks: null pointers, then empty sizes.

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
