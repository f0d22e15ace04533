/* Median filters: each pixel becomes the middle one of those around it, which removes noise and leaves edges sharp.
   Channels are filtered one by one, but for the colour medians. Among the others, floats that are not numbers count as
   the largest; those with a sign as the smallest, but not under masks of 3x3 or 5x5 pixels, or 3 or 5 in a line. */
#ifndef VEK_MEDIAN_H
#define VEK_MEDIAN_H

#include "types.h"

/* The median of the pixels under a mask of odd width and height around each pixel. What stands for pixels beyond the
   image's edge is the border mode's to say: vekBorderConstant, vekBorderReplicate or vekBorderFromMemory.

   The work buffer's size comes from the query, for AC4 images with 4 channels. borderValue, a pixel, is needed for
   vekBorderConstant alone. Images of one channel may be filtered in place (dst equal to src, with the same stride).
   Refuses null pointers, sizes below 1, even masks and other kinds of border; for one channel of more than a byte also
   strides that are no multiple of the element's size. */
VEKAPI(VekStatus) vekiFilterMedianBorder_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    uint8_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMedianBorder_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const uint8_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMedianBorder_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const uint8_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMedianBorder_8u_AC4R(const uint8_t* src, int32_t srcStride,
    uint8_t* dst, int32_t dstStride, VekImageSize roi, VekImageSize maskSize,
    VekBorderMode borderMode, const uint8_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMedianBorder_16u_C1R(const uint16_t* src, int32_t srcStride,
    uint16_t* dst, int32_t dstStride, VekImageSize roi, VekImageSize maskSize,
    VekBorderMode borderMode, uint16_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMedianBorder_16u_C3R(const uint16_t* src, int32_t srcStride,
    uint16_t* dst, int32_t dstStride, VekImageSize roi, VekImageSize maskSize,
    VekBorderMode borderMode, const uint16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMedianBorder_16u_C4R(const uint16_t* src, int32_t srcStride,
    uint16_t* dst, int32_t dstStride, VekImageSize roi, VekImageSize maskSize,
    VekBorderMode borderMode, const uint16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMedianBorder_16u_AC4R(const uint16_t* src, int32_t srcStride,
    uint16_t* dst, int32_t dstStride, VekImageSize roi, VekImageSize maskSize,
    VekBorderMode borderMode, const uint16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMedianBorder_16s_C1R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekImageSize maskSize,
    VekBorderMode borderMode, int16_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMedianBorder_16s_C3R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekImageSize maskSize,
    VekBorderMode borderMode, const int16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMedianBorder_16s_C4R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekImageSize maskSize,
    VekBorderMode borderMode, const int16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMedianBorder_16s_AC4R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekImageSize maskSize,
    VekBorderMode borderMode, const int16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMedianBorder_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    float borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMedianBorderGetBufferSize(VekImageSize roi, VekImageSize maskSize,
    VekElementType elementType, int32_t channelCount, int32_t* bufferSize);

/* Medians that read the pixels around the image from memory, and are wrong in place. The mask's pixel `anchor`, counted
   from its first, lies on the pixel that gets the median. Even masks are refused. The 32f functions need a work buffer
   only for masks other than 1x1, 3x1, 5x1, 1x3, 1x5, 3x3 and 5x5, and refuse a srcStride shorter than the image and the
   mask's reach together. */
VEKAPI(VekStatus) vekiFilterMedian_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekImagePoint anchor,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMedian_32f_C4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekImagePoint anchor,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMedian_64f_C1R(const double* src, int32_t srcStride, double* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekImagePoint anchor,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMedianGetBufferSize_32f(VekImageSize roi, VekImageSize maskSize,
    int32_t channelCount, int32_t* bufferSize);
VEKAPI(VekStatus) vekiFilterMedianGetBufferSize_64f(VekImageSize roi, VekImageSize maskSize,
    int32_t channelCount, int32_t* bufferSize);

/* The median of the pixel and its neighbours above, below, left and right, which are read from memory: one in each
   direction for vekMask3x3, two for vekMask5x5. Wrong in place. */
VEKAPI(VekStatus) vekiFilterMedianCross_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask);
VEKAPI(VekStatus) vekiFilterMedianCross_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask);
VEKAPI(VekStatus) vekiFilterMedianCross_8u_AC4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask);
VEKAPI(VekStatus) vekiFilterMedianCross_16u_C1R(const uint16_t* src, int32_t srcStride,
    uint16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask);
VEKAPI(VekStatus) vekiFilterMedianCross_16u_C3R(const uint16_t* src, int32_t srcStride,
    uint16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask);
VEKAPI(VekStatus) vekiFilterMedianCross_16u_AC4R(const uint16_t* src, int32_t srcStride,
    uint16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask);
VEKAPI(VekStatus) vekiFilterMedianCross_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask);
VEKAPI(VekStatus) vekiFilterMedianCross_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask);
VEKAPI(VekStatus) vekiFilterMedianCross_16s_AC4R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask);

/* Of the pixels under a mask of vekMask3x3 or vekMask5x5, the one whose colour is nearest to all the others: that with
   the least sum of differences in its three colours, the first one of several; the mask's first pixel where a float
   under it is not a number. The pixels around the image are read from memory. Wrong in place. */
VEKAPI(VekStatus) vekiFilterMedianColor_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask);
VEKAPI(VekStatus) vekiFilterMedianColor_8u_AC4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask);
VEKAPI(VekStatus) vekiFilterMedianColor_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask);
VEKAPI(VekStatus) vekiFilterMedianColor_16s_AC4R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask);
VEKAPI(VekStatus) vekiFilterMedianColor_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask);
VEKAPI(VekStatus) vekiFilterMedianColor_32f_AC4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask);

/* The median of 3x3 pixels of which the one in the middle counts `weight` times, an odd number. An even one is lowered
   by one, with vekStatusEvenWeightWarning. The pixels around the image are read from memory. Wrong in place. */
VEKAPI(VekStatus) vekiFilterMedianWeightedCenter3x3_8u_C1R(const uint8_t* src, int32_t srcStride,
    uint8_t* dst, int32_t dstStride, VekImageSize roi, int32_t weight);

#endif
