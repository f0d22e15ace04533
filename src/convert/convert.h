// Rows of floats to integers: the last step of operations that work in floats.
#pragma once

#include <cstdint>

#include "vek/types.h"

namespace vek {

// dst = src * 2^-scaleShift, rounded and limited to the range of the type. A float row may be converted into its own
// first bytes. Refuse null pointers and then a count below 1. A NaN becomes 0 with vekRoundToZero and
// vekRoundNearestEven.
VekStatus convertVec32fTo8u(const float* src, uint8_t* dst, int32_t count, VekRounding rounding, int32_t scaleShift);
VekStatus convertVec32fTo16u(const float* src, uint16_t* dst, int32_t count, VekRounding rounding, int32_t scaleShift);
VekStatus convertVec32fTo16s(const float* src, int16_t* dst, int32_t count, VekRounding rounding, int32_t scaleShift);

// The same for int8_t and int32_t.
template <class T>
VekStatus convertVec(const float* src, T* dst, int32_t count, VekRounding rounding, int32_t scaleShift);

}  // namespace vek
