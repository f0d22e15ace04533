/* Filters: each pixel becomes a function of the pixels around it. What stands for those beyond the image's edge is the
   border mode's to say; with a flag or mode "from memory" they are read, as far as the mask reaches. */
#ifndef VEK_FILTER_H
#define VEK_FILTER_H

#include "types.h"

/* Box filter: the mean of the pixels under a mask around each pixel. A mask of even width or height reaches one pixel
   further to the right or down.

   Under a mask of an even number of pixels, means may lie halfway between two integers. These usually go to the even
   one in 8u C4 and AC4, 16u C1 and 16s C1, and else up (16s C3: away from 0): there, twenty passes under 2x2 brighten a
   picture by two or three levels.

   The work buffer's size comes from the query, for AC4 images with 4 channels. borderValue, a pixel, is needed for
   vekBorderConstant alone. The image may be filtered in place (dst equal to src; then dstStride holds for both).
   Refuses null pointers, strides, images and masks below 1 and modes other than vekBorderConstant, vekBorderReplicate
   and vekBorderFromMemory, with or without flags. When a mode is refused, an image in place is as it was,
   but another dst may hold means already: of pixels whose mask lies within the image, and beside sides in memory. */
VEKAPI(VekStatus) vekiFilterBoxBorder_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const uint8_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBoxBorder_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const uint8_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBoxBorder_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const uint8_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBoxBorder_8u_AC4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const uint8_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBoxBorder_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const uint16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBoxBorder_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const uint16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBoxBorder_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const uint16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBoxBorder_16u_AC4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const uint16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBoxBorder_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const int16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBoxBorder_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const int16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBoxBorder_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const int16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBoxBorder_16s_AC4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const int16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBoxBorder_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const float* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBoxBorder_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const float* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBoxBorder_32f_C4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const float* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBoxBorder_32f_AC4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const float* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBoxBorderGetBufferSize(VekImageSize roi, VekImageSize maskSize,
    VekElementType elementType, int32_t channelCount, int32_t* bufferSize);

#endif
