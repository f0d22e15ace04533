// Arrays times a number. A null pointer is vekStatusNullPointer, a length below 1 vekStatusInvalidSize. Source and
// destination may be the same array. T is float or double.
#pragma once

#include <cstdint>

#include "vek/types.h"

namespace vek {

// A value of 1 copies the bits, and one of 0 gives zeros whatever the source holds.
template <class T>
VekStatus scaleVec(const T* src, T value, T* dst, int32_t len);

// dst[i] += src[i] * value, where no value is special.
template <class T>
VekStatus addProductVec(const T* src, T value, T* dst, int32_t len);

}  // namespace vek
