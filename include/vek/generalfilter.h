/* General filter: each pixel becomes the sum of the pixels around it, each times a coefficient of the caller's own
   kernel. The kernel is not flipped; a side of even length reaches one pixel further to the right or down.

   Where a large kernel is a column times a row, as a Gaussian is, filter with the one and then with the other: that
   takes a small part of the time, a twentieth for 61 x 61 coefficients. Integers are rounded twice then. */
#ifndef VEK_GENERALFILTER_H
#define VEK_GENERALFILTER_H

#include "types.h"

/* The prepared kernel, a block of the caller's memory. */
typedef struct VekFilterBorderSpec VekFilterBorderSpec;

/* Added to the rounding of an initialisation: quotients of integers are exact, but for the kernels that
   vekiFilterBorderInit_* names. */
enum { vekRoundAccurateFlag = 0x10 };

/* The sizes in bytes of the spec and of the work buffer, for images of this element type and size. The kernel's type is
   vekElement16s or vekElement32f, by the initialisation to come. */
VEKAPI(VekStatus) vekiFilterBorderGetSize(VekImageSize kernelSize, VekImageSize roi,
    VekElementType elementType, VekElementType kernelType, int32_t channelCount, int32_t* specSize,
    int32_t* bufferSize);

/* Prepare a kernel of kernelSize coefficients, row by row. Integers are divided by the divisor, which must not be 0;
   without vekRoundAccurateFlag, a quotient within 0.005 of a whole number or a half may be one off. Kernels of floats,
   those for 16u, and those for 16s with 3 and 4 channels or of 1 or 2 columns are summed in floats: they give
   vekStatusAccuracyHintIgnoredWarning for the flag, and are exact only if the divisor is a power of 2 and the largest
   pixel times the sum of the coefficients' magnitudes stays below 2^24. The spec can't be moved.

   For means, round to the nearest: vekRoundToZero cuts off a level where a quotient or a sum of floats just misses a
   whole number. Under 5 x 5 ones with a divisor of 25, flat ground of 1, 2 and 255 becomes 0, 1 and 254, or 1, 2 and
   254 where floats are summed. */
VEKAPI(VekStatus) vekiFilterBorderInit_16s(const int16_t* kernel, VekImageSize kernelSize,
    int32_t divisor, VekElementType elementType, int32_t channelCount, VekRounding rounding,
    VekFilterBorderSpec* spec);
VEKAPI(VekStatus) vekiFilterBorderInit_32f(const float* kernel, VekImageSize kernelSize,
    VekElementType elementType, int32_t channelCount, VekRounding rounding,
    VekFilterBorderSpec* spec);

/* Filter an image with a spec and a work buffer of their own sizes. Many threads may share a spec, but no work buffer.
   src and dst must not overlap. borderValue, a pixel, is always needed, though only vekBorderConstant looks at it.
   Refuse null pointers, empty images, strides (of dst, those shorter than a row), border modes other than
   vekBorderConstant, vekBorderReplicate and vekBorderFromMemory, with flags for single sides, and specs that hold no
   kernel or one of integers for another element type. */
VEKAPI(VekStatus) vekiFilterBorder_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekBorderMode borderMode, const uint8_t* borderValue,
    const VekFilterBorderSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBorder_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekBorderMode borderMode, const uint8_t* borderValue,
    const VekFilterBorderSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBorder_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekBorderMode borderMode, const uint8_t* borderValue,
    const VekFilterBorderSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBorder_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, VekBorderMode borderMode, const uint16_t* borderValue,
    const VekFilterBorderSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBorder_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, VekBorderMode borderMode, const uint16_t* borderValue,
    const VekFilterBorderSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBorder_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, VekBorderMode borderMode, const uint16_t* borderValue,
    const VekFilterBorderSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBorder_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekBorderMode borderMode, const int16_t* borderValue,
    const VekFilterBorderSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBorder_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekBorderMode borderMode, const int16_t* borderValue,
    const VekFilterBorderSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBorder_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekBorderMode borderMode, const int16_t* borderValue,
    const VekFilterBorderSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBorder_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekBorderMode borderMode, const float* borderValue,
    const VekFilterBorderSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBorder_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekBorderMode borderMode, const float* borderValue,
    const VekFilterBorderSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBorder_32f_C4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekBorderMode borderMode, const float* borderValue,
    const VekFilterBorderSpec* spec, uint8_t* workBuffer);

#endif
