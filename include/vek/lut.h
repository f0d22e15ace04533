/* Look-up tables: curves through points that the caller gives for each channel, and palettes.

   A curve has levels and their values. From one level up to the next, elements become the lower level's value
   (vekInterpNearest), or lie on the line between both (vekInterpLinear) or on the cubic through four points around them
   (vekInterpCubic; lines where two of the four have the same level, as at a step, or one is infinite, and in all
   channels where one has fewer than four points). Elements below the first level, from the last one up, and floats that
   are not numbers stay as they are: a curve for all of 8u ends at level 256. Of levels that don't increase, integers
   take the last interval that holds them, but stay as they are from the level given last upwards; floats take the
   first.

   Curves of floats may begin at -infinity and end at infinity, and are flat beyond their finite levels. Lines and
   cubics leave an element of -infinity as it is.

   Ask for the spec's size, initialise it, and use it in any number of operations of the same type and layout, also at
   the same time. It may start at any address, be copied and be moved. AC4 has curves for three channels; the alpha
   stays. */
#ifndef VEK_LUT_H
#define VEK_LUT_H

#include "types.h"

typedef struct VekLutSpec VekLutSpec;

/* Refuses, in this order: other interpolations, null pointers, empty sizes, other layouts, fewer than two levels, other
   types (8u, 16u, 16s and 32f are served), and specs of more than INT32_MAX bytes (vekStatusBufferSizeTooLarge). A spec
   serves regions of any size. */
VEKAPI(VekStatus) vekiLUT_GetSize(VekInterpolationMethod interpolation, VekElementType elementType,
    VekChannelCode channelCode, VekImageSize roi, const int32_t* levelCounts, int32_t* specSize);

/* Refuse, in this order: other interpolations, empty sizes, null pointers, other layouts, and channels without values
   or levels or with fewer than two of them. The spec is then left as it was. */
VEKAPI(VekStatus) vekiLUT_Init_8u(VekInterpolationMethod interpolation, VekChannelCode channelCode,
    VekImageSize roi, const int32_t* const values[], const int32_t* const levels[],
    const int32_t* levelCounts, VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_Init_16u(VekInterpolationMethod interpolation, VekChannelCode channelCode,
    VekImageSize roi, const int32_t* const values[], const int32_t* const levels[],
    const int32_t* levelCounts, VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_Init_16s(VekInterpolationMethod interpolation, VekChannelCode channelCode,
    VekImageSize roi, const int32_t* const values[], const int32_t* const levels[],
    const int32_t* levelCounts, VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_Init_32f(VekInterpolationMethod interpolation, VekChannelCode channelCode,
    VekImageSize roi, const float* const values[], const float* const levels[],
    const int32_t* levelCounts, VekLutSpec* spec);

/* Refuse, in this order: null pointers, strides below 1, empty sizes, and specs of another type or layout
   (vekStatusInvalidArgument). */
VEKAPI(VekStatus) vekiLUT_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_8u_C1IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_8u_C3IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_8u_C4IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_8u_AC4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_8u_AC4IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_16u_C1IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_16u_C3IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_16u_C4IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_16u_AC4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_16u_AC4IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_16s_C1IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_16s_C3IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_16s_C4IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_16s_AC4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_16s_AC4IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_32f_C1IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_32f_C3IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_32f_C4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_32f_C4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_32f_AC4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, const VekLutSpec* spec);
VEKAPI(VekStatus) vekiLUT_32f_AC4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    const VekLutSpec* spec);

/* Palettes: the lowest `bitSize` bits of an element choose an entry of its channel's palette. One of 24u has three
   bytes per entry.

   Refuse, in this order: null pointers, empty sizes, null palettes of channels, bit sizes below 1 or beyond the
   source's type (vekStatusNotWithinLimits), and strides shorter than a row. */
VEKAPI(VekStatus) vekiLUTPalette_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const uint8_t* palette, int32_t bitSize);
VEKAPI(VekStatus) vekiLUTPalette_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const uint8_t* const palette[3], int32_t bitSize);
VEKAPI(VekStatus) vekiLUTPalette_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const uint8_t* const palette[4], int32_t bitSize);
VEKAPI(VekStatus) vekiLUTPalette_8u_AC4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const uint8_t* const palette[3], int32_t bitSize);
VEKAPI(VekStatus) vekiLUTPalette_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const uint16_t* palette, int32_t bitSize);
VEKAPI(VekStatus) vekiLUTPalette_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const uint16_t* const palette[3], int32_t bitSize);
VEKAPI(VekStatus) vekiLUTPalette_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const uint16_t* const palette[4], int32_t bitSize);
VEKAPI(VekStatus) vekiLUTPalette_16u_AC4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const uint16_t* const palette[3], int32_t bitSize);
VEKAPI(VekStatus) vekiLUTPalette_8u24u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const uint8_t* palette, int32_t bitSize);
VEKAPI(VekStatus) vekiLUTPalette_8u32u_C1R(const uint8_t* src, int32_t srcStride, uint32_t* dst,
    int32_t dstStride, VekImageSize roi, const uint32_t* palette, int32_t bitSize);
VEKAPI(VekStatus) vekiLUTPalette_16u8u_C1R(const uint16_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const uint8_t* palette, int32_t bitSize);
VEKAPI(VekStatus) vekiLUTPalette_16u24u_C1R(const uint16_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const uint8_t* palette, int32_t bitSize);
VEKAPI(VekStatus) vekiLUTPalette_16u32u_C1R(const uint16_t* src, int32_t srcStride, uint32_t* dst,
    int32_t dstStride, VekImageSize roi, const uint32_t* palette, int32_t bitSize);

#endif
