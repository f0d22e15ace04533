// The elementary functions of vecmath/vecmath.h and three more, each in three variants: the standard one, one whose
// last bit is more often right, and a faster one. Arguments and results are as told there.
#pragma once

#include "vecmath/vecmath.h"

namespace vek {

int32_t expVec32f(const float* src, float* dst, int32_t n);
int32_t lnVec32f(const float* src, float* dst, int32_t n);
int32_t sinVec32fAccurate(const float* src, float* dst, int32_t n);
int32_t cosVec32fAccurate(const float* src, float* dst, int32_t n);

template <class T>
using VecMathKernel = int32_t (*)(const T* src, T* dst, int32_t n);
using VecMathKernel2 = int32_t (*)(const float* src1, const float* src2, float* dst, int32_t n);

// One function with the cost of its variants, relative to each other.
template <class Kernel>
struct VecMathEntry {
  Kernel standard, accurate, fast;
  float standardCost, accurateCost, fastCost;
};

struct VecMathTable {
  VecMathEntry<VecMathKernel<float>> sin32f;
  VecMathEntry<VecMathKernel2> atan2of32f;
  VecMathEntry<VecMathKernel<float>> exp32f;
  VecMathEntry<VecMathKernel<double>> cos64f;
  VecMathEntry<VecMathKernel<float>> ln32f, cos32f;
};
extern const VecMathTable vecMathTable;

}  // namespace vek
