// Arrays times a number, with the checks of frame/vectors.h. Source and destination may be the same array.
#pragma once

#include <cstdint>

#include "vek/types.h"

namespace vek {

// A value of 1 copies the bits, and one of 0 gives zeros whatever the source holds.
VekStatus scaleVec32f(const float* src, float value, float* dst, int32_t len);
VekStatus scaleVec64f(const double* src, double value, double* dst, int32_t len);

}  // namespace vek
