// Rows of floats to integers: the last step of operations that work in floats.
#pragma once

#include <cstdint>

#include "vek/types.h"

namespace vek {

// dst = src * 2^-scaleShift, rounded and limited to the range of T, an integer of 8 or 16 bits or int32_t. A float row
// may be converted into its own first bytes. Refuses null pointers and then a count below 1. A NaN becomes 0 with
// vekRoundToZero and vekRoundNearestEven.
template <class T>
VekStatus convertVec(const float* src, T* dst, int32_t count, VekRounding rounding, int32_t scaleShift);

}  // namespace vek
