// What arrays come to, in their own precision. The order is fixed: two registers of lanes, of which the first ones take
// what is left behind the last whole block. Of the largest magnitudes, one that is no number gives way to the next.
#pragma once

#include <cstdint>

namespace vek {

float dotProdRow32f(const float* src1, const float* src2, int32_t len);

#define VEK_ROW_NORMS(type, T)                                                    \
  T normInfRow##type(const T* src, int32_t len);                                  \
  T normL1Row##type(const T* src, int32_t len);                                   \
  T sumSqrRow##type(const T* src, int32_t len);                                   \
  T normDiffInfRow##type(const T* src1, const T* src2, int32_t len);              \
  T normDiffL1Row##type(const T* src1, const T* src2, int32_t len);               \
  T sumSqrDiffRow##type(const T* src1, const T* src2, int32_t len);
VEK_ROW_NORMS(32f, float)
VEK_ROW_NORMS(64f, double)
#undef VEK_ROW_NORMS

}  // namespace vek
