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

int32_t sinVec32f(const float* src, float* dst, int32_t n);
int32_t cosVec64f(const double* src, double* dst, int32_t n);

// The angle of (src2, src1), that is atan2(src1, src2).
int32_t atan2Vec32f(const float* src1, const float* src2, float* dst, int32_t n);

}  // namespace vek
