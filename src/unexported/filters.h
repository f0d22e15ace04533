// Filters in forms that have no exported functions.
#pragma once

#include "frame/border.h"
#include "frame/image.h"
#include "vek/convolution.h"

namespace vek {

// vekiConv_..._C4R for colours: the fourth channel of `dst` keeps its value. Needs memory for a whole result, and gives
// vekStatusNullPointer where there is none.
#define VEK_CONVOLVE_COLOURS(type, T, ...)                                                                            \
  VekStatus convolve##type##AC4(const T* src1, int32_t src1Stride, VekImageSize src1Size, const T* src2,              \
                                int32_t src2Stride, VekImageSize src2Size, T* dst, int32_t dstStride __VA_ARGS__,     \
                                VekAlgorithmMode algorithmMode, uint8_t* workBuffer);
VEK_CONVOLVE_COLOURS(8u, uint8_t, , int32_t divisor)
VEK_CONVOLVE_COLOURS(16s, int16_t, , int32_t divisor)
VEK_CONVOLVE_COLOURS(32f, float)
#undef VEK_CONVOLVE_COLOURS

// What vekiFilterBorder_8u_... divides by its kernel's divisor: the exact sums under windows of kernelSize pixels. They
// must fit 32 bits. `memory` is for as many rows as the kernel has, each of roi.width + kernelSize.width - 1 pixels.
void sumFiltered8u(const int16_t* coefficients, VekImageSize kernelSize, Image<const uint8_t> src, int32_t channels,
                   Image<int32_t> sums, VekImageSize roi, const Border& border, void* memory);

// And its fast quotient: sums * (1 / divisor) as floats, each step rounded in the mode in force, or for a power of 2
// the exact one, with halves to the even number.
void divideSums(const int32_t* sums, uint8_t* dst, int32_t count, int32_t divisor);

}  // namespace vek
