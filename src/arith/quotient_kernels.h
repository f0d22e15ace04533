// Quotients of arrays that images have no function for: complex numbers, and one number divided by many. They check
// nothing; source and destination may be the same array. Those that return a number return whether a divisor was zero.
#pragma once

#include <cstdint>

#include "vek/types.h"

namespace vek {

// Complex numbers of 16-bit integers are pairs, the real part first; `len` counts the pairs. A zero divisor gives 0.
int32_t divVec16scSfs(const int16_t* src1, const int16_t* src2, int16_t* dst, int32_t len, int32_t scaleShift);
void divCVec16scSfs(const int16_t* src, const int16_t* value, int16_t* dst, int32_t len, int32_t scaleShift);

// A zero divisor, or one whose square vanishes, gives NaNs.
int32_t divVec32fc(const Vek32fc* src1, const Vek32fc* src2, Vek32fc* dst, int32_t len);

// value / src; a zero divisor gives the largest integer, or an infinity of the value's sign.
int32_t divConstByVec16u(const uint16_t* src, uint16_t value, uint16_t* dst, int32_t len);
int32_t divConstByVec32f(const float* src, const float* value, float* dst, int32_t len);

}  // namespace vek
