// Elementary functions of whole arrays; source and destination may be the same array. They return 0, or the code of the
// last element that had one; a count below 1 is vekStatusInvalidSize, and then a null pointer vekStatusNullPointer.
#pragma once

#include <cstdint>

namespace vek {

// Codes of single elements, and what such an element gives.
inline constexpr int32_t vecMathErrorOverflow = 12;     // infinity
inline constexpr int32_t vecMathErrorUnderflow = 17;    // a subnormal or zero
inline constexpr int32_t vecMathErrorSingularity = 18;  // minus infinity: the logarithm of zero
inline constexpr int32_t vecMathErrorDomain = 19;       // NaN: a negative logarithm, the sine of infinity

// The standard variants, where the name says nothing else.
int32_t sinVec32f(const float* src, float* dst, int32_t n);
int32_t expVec32f(const float* src, float* dst, int32_t n);
int32_t lnVec32f(const float* src, float* dst, int32_t n);
int32_t cosVec64f(const double* src, double* dst, int32_t n);
int32_t sinVec32fAccurate(const float* src, float* dst, int32_t n);
int32_t cosVec32fAccurate(const float* src, float* dst, int32_t n);

// The angle of (src2, src1), that is atan2(src1, src2).
int32_t atan2Vec32f(const float* src1, const float* src2, float* dst, int32_t n);

// --- All variants ---------------------------------------------------------------------------------------------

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
