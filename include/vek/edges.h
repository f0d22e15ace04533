/* Filters with fixed kernels that find edges and sharpen: derivatives, Laplace, high-pass. What stands for the pixels
   beyond the image's edge is the border mode's to say; with a flag or mode "from memory" they are read, as far as the
   mask reaches.

   The work buffer's size comes from the query of the filter's own name, for the same region and mask; AC4 images have 4
   channels there. Its address needs no alignment. All filters work in place, too. */
#ifndef VEK_EDGES_H
#define VEK_EDGES_H

#include "types.h"

/* Derivatives of one-channel images. "Vert" filters find vertical edges: they give left minus right for Sobel and
   Prewitt, right minus left for Scharr and "SobelNegVert". "Horiz" filters give lower minus upper rows. "Second" ones
   are second derivatives. Weights across an edge, and along it:
     Prewitt           1 0 -1 and 1 1 1
     Scharr            1 0 -1 and 3 10 3
     Sobel             1 0 -1 and 1 2 1    5x5: 1 2 0 -2 -1 and 1 4 6 4 1
     Sobel "Second"    1 -2 1 and 1 2 1    5x5: 1 0 -2 0 1 and 1 4 6 4 1
   Roberts gives each pixel minus its neighbour on the upper left ("Down") or upper right ("Up"). 16-bit results are
   limited to their range.

   Masks are vekMask3x3 and, for Sobel, vekMask5x5. All border modes but vekBorderUnchanged are taken; borderValue is
   for vekBorderConstant alone. Refuses, in this order: null pointers, sizes below 1, strides that are no multiple of
   the element size (8u sources may have any), other masks and other modes. */
VEKAPI(VekStatus) vekiFilterPrewittHorizBorder_16s_C1R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    int16_t borderValue, uint8_t* workBuffer);
/* A float stride has to be a multiple of 4, so 642 is refused though the 16s variant takes it.
   Results are not limited to a range, and a flat area gives 0 because the weights across the edge
   cancel. */
VEKAPI(VekStatus) vekiFilterPrewittHorizBorder_32f_C1R(const float* src, int32_t srcStride,
    float* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    float borderValue, uint8_t* workBuffer);
/* Only the source may have an odd stride: srcStride 641 is taken, dstStride 1283 is refused
   because the destination holds 16-bit elements. The largest result is 3 * 255 = 765 either way,
   so the limit to 16 bits never acts. */
VEKAPI(VekStatus) vekiFilterPrewittHorizBorder_8u16s_C1R(const uint8_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    uint8_t borderValue, uint8_t* workBuffer);
/* Left minus right means that brightness rising to the right gives a negative result: columns of
   10, 10 and 50 give 3 * (10 - 50) = -120. The horizontal filter gives +120 for rows of 10, 10 and
   50. Full-scale 16-bit steps go far beyond the range and end at -32768 or 32767. */
VEKAPI(VekStatus) vekiFilterPrewittVertBorder_16s_C1R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    int16_t borderValue, uint8_t* workBuffer);
/* With a border mode from memory the 3x3 mask reads one pixel beyond the region on each side, so
   `src` must then point at least one row and one column inside the allocated image, and the region
   must end as far before its other edges. */
VEKAPI(VekStatus) vekiFilterPrewittVertBorder_32f_C1R(const float* src, int32_t srcStride,
    float* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    float borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterPrewittVertBorder_8u16s_C1R(const uint8_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    uint8_t borderValue, uint8_t* workBuffer);
/* Only one neighbour counts, yet the mask argument must still be vekMask3x3. A pixel of 20000 with
   -20000 on its upper left would give 40000 and is limited to 32767. */
VEKAPI(VekStatus) vekiFilterRobertsDownBorder_16s_C1R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    int16_t borderValue, uint8_t* workBuffer);
/* The neighbour lies outside the image for the top row and the left column. With vekBorderConstant
   and a borderValue of 0 those pixels come out unchanged; with vekBorderReplicate the upper left
   corner is compared with itself and gives 0. */
VEKAPI(VekStatus) vekiFilterRobertsDownBorder_32f_C1R(const float* src, int32_t srcStride,
    float* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    float borderValue, uint8_t* workBuffer);
/* Results lie between -255 and 255, so none is cut off. */
VEKAPI(VekStatus) vekiFilterRobertsDownBorder_8u16s_C1R(const uint8_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    uint8_t borderValue, uint8_t* workBuffer);
/* This is the mirrored counterpart of the "Down" filter: here the top row and the right column
   need the border. */
VEKAPI(VekStatus) vekiFilterRobertsUpBorder_16s_C1R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    int16_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterRobertsUpBorder_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    float borderValue, uint8_t* workBuffer);
/* A pixel of 30 with 200 on its upper right gives -170; the signed destination keeps the direction
   of the change. */
VEKAPI(VekStatus) vekiFilterRobertsUpBorder_8u16s_C1R(const uint8_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    uint8_t borderValue, uint8_t* workBuffer);
/* The weights along the edge sum to 3 + 10 + 3 = 16, so rows of 10, 10 and 50 give 16 * 40 = 640.
   A step of 2048 gives 32768 and is already limited to 32767, so images with strong contrast lose
   detail here sooner than with Prewitt. */
VEKAPI(VekStatus) vekiFilterScharrHorizMaskBorder_16s_C1R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    int16_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterScharrHorizMaskBorder_32f_C1R(const float* src, int32_t srcStride,
    float* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    float borderValue, uint8_t* workBuffer);
/* The largest result is 16 * 255 = 4080 in either direction, well within 16 bits. */
VEKAPI(VekStatus) vekiFilterScharrHorizMaskBorder_8u16s_C1R(const uint8_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    uint8_t borderValue, uint8_t* workBuffer);
/* The sign is opposite to that of Prewitt and Sobel: columns of 10, 10 and 50 give +640 here and
   -120 with vekiFilterPrewittVertBorder. Code that exchanges one filter for another must change
   the sign as well as any threshold, as the gain is 16 instead of 3. */
VEKAPI(VekStatus) vekiFilterScharrVertMaskBorder_16s_C1R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    int16_t borderValue, uint8_t* workBuffer);
/* Results are not cut off at the 16-bit range, so this variant suits steps of 2048 and more that
   the 16s one would flatten. */
VEKAPI(VekStatus) vekiFilterScharrVertMaskBorder_32f_C1R(const float* src, int32_t srcStride,
    float* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    float borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterScharrVertMaskBorder_8u16s_C1R(const uint8_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    uint8_t borderValue, uint8_t* workBuffer);
/* The two masks differ in gain. Rows of 10 above and 50 below give 4 * 40 = 160 with vekMask3x3.
   With vekMask5x5 the two upper rows at 10 and the two lower at 50 give (3 * 50 - 3 * 10) * 16 =
   1920. A step of 683 is then enough to reach the limit, since 48 * 683 = 32784. */
VEKAPI(VekStatus) vekiFilterSobelHorizBorder_16s_C1R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    int16_t borderValue, uint8_t* workBuffer);
/* Thresholds do not carry over between the masks: the same full step comes out 12 times as large
   with vekMask5x5, 48 times the step instead of 4 times. */
VEKAPI(VekStatus) vekiFilterSobelHorizBorder_32f_C1R(const float* src, int32_t srcStride,
    float* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    float borderValue, uint8_t* workBuffer);
/* Even the 5x5 mask stays within 16 bits: 48 * 255 = 12240, against 1020 for 3x3. */
VEKAPI(VekStatus) vekiFilterSobelHorizBorder_8u16s_C1R(const uint8_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    uint8_t borderValue, uint8_t* workBuffer);
/* The second derivative answers to a change of slope, not to the slope. Rows of 10, 20 and 30 give
   0, whereas a bright line with rows of 10, 50 and 10 gives (10 - 100 + 10) * 4 = -320. Bright
   lines come out negative and dark ones positive. */
VEKAPI(VekStatus) vekiFilterSobelHorizSecondBorder_32f_C1R(const float* src, int32_t srcStride,
    float* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    float borderValue, uint8_t* workBuffer);
/* The largest magnitude is 2 * 255 * 4 = 2040 for 3x3 and 2 * 255 * 16 = 8160 for 5x5, so nothing
   is cut off. */
VEKAPI(VekStatus) vekiFilterSobelHorizSecondBorder_8u16s_C1R(const uint8_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    uint8_t borderValue, uint8_t* workBuffer);
/* The weights are those of vekiFilterSobelVertBorder with the sign turned: columns of 10, 10 and
   50 give +160 here and -160 there. */
VEKAPI(VekStatus) vekiFilterSobelNegVertBorder_32f_C1R(const float* src, int32_t srcStride,
    float* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    float borderValue, uint8_t* workBuffer);
/* As no 8-bit source can reach the 16-bit limits, the result is the exact negative of
   vekiFilterSobelVertBorder_8u16s_C1R for the same image, mask and border. */
VEKAPI(VekStatus) vekiFilterSobelNegVertBorder_8u16s_C1R(const uint8_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    uint8_t borderValue, uint8_t* workBuffer);
/* To get right minus left from this variant the result has to be negated afterwards. A value
   limited to -32768 has no positive counterpart in int16_t, so widen it before negating. */
VEKAPI(VekStatus) vekiFilterSobelVertBorder_16s_C1R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    int16_t borderValue, uint8_t* workBuffer);
/* With vekMask5x5 and a border mode from memory, two pixels on each side are read. To filter a 100
   x 80 image without reading outside it, start at column 2, row 2 and pass a region of 96 x 76. */
VEKAPI(VekStatus) vekiFilterSobelVertBorder_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    float borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterSobelVertBorder_8u16s_C1R(const uint8_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    uint8_t borderValue, uint8_t* workBuffer);
/* The weights are symmetric, so mirroring the image left to right leaves the sign alone, unlike
   with the first derivatives. Columns of 10, 50 and 10 give -320 with vekMask3x3. */
VEKAPI(VekStatus) vekiFilterSobelVertSecondBorder_32f_C1R(const float* src, int32_t srcStride,
    float* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    float borderValue, uint8_t* workBuffer);
/* With vekMask5x5 the columns next to the pixel have the weight 0, so the centre column is weighed
   against those two away. A line one pixel wide therefore answers at its own column and, with the
   opposite sign, two columns to each side. */
VEKAPI(VekStatus) vekiFilterSobelVertSecondBorder_8u16s_C1R(const uint8_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    uint8_t borderValue, uint8_t* workBuffer);

/* srcType and dstType are the element types of the filter, channelCount is 1. */
VEKAPI(VekStatus) vekiFilterPrewittHorizBorderGetBufferSize(VekImageSize roi, VekFixedMask mask,
    VekElementType srcType, VekElementType dstType, int32_t channelCount, int32_t* bufferSize);
/* Ask for the size first, allocate, then filter. For vekiFilterPrewittVertBorder_8u16s_C1R,
   srcType is the type of uint8_t and dstType that of int16_t; the destination's type must not be
   given for both. */
VEKAPI(VekStatus) vekiFilterPrewittVertBorderGetBufferSize(VekImageSize roi, VekFixedMask mask,
    VekElementType srcType, VekElementType dstType, int32_t channelCount, int32_t* bufferSize);
VEKAPI(VekStatus) vekiFilterRobertsDownBorderGetBufferSize(VekImageSize roi, VekFixedMask mask,
    VekElementType srcType, VekElementType dstType, int32_t channelCount, int32_t* bufferSize);
/* A buffer meant to serve both Roberts filters in turn needs the larger of the two sizes that
   their queries report. */
VEKAPI(VekStatus) vekiFilterRobertsUpBorderGetBufferSize(VekImageSize roi, VekFixedMask mask,
    VekElementType srcType, VekElementType dstType, int32_t channelCount, int32_t* bufferSize);
VEKAPI(VekStatus) vekiFilterScharrHorizMaskBorderGetBufferSize(VekImageSize roi, VekFixedMask mask,
    VekElementType srcType, VekElementType dstType, int32_t channelCount, int32_t* bufferSize);
VEKAPI(VekStatus) vekiFilterScharrVertMaskBorderGetBufferSize(VekImageSize roi, VekFixedMask mask,
    VekElementType srcType, VekElementType dstType, int32_t channelCount, int32_t* bufferSize);
/* Pass the mask that the filter will get: a size asked for with vekMask3x3 says nothing about a
   vekMask5x5 call. */
VEKAPI(VekStatus) vekiFilterSobelHorizBorderGetBufferSize(VekImageSize roi, VekFixedMask mask,
    VekElementType srcType, VekElementType dstType, int32_t channelCount, int32_t* bufferSize);
VEKAPI(VekStatus) vekiFilterSobelHorizSecondBorderGetBufferSize(VekImageSize roi, VekFixedMask mask,
    VekElementType srcType, VekElementType dstType, int32_t channelCount, int32_t* bufferSize);
/* The negated filter has a query of its own; use it instead of the one for
   vekiFilterSobelVertBorder, although the weights differ only in sign. */
VEKAPI(VekStatus) vekiFilterSobelNegVertBorderGetBufferSize(VekImageSize roi, VekFixedMask mask,
    VekElementType srcType, VekElementType dstType, int32_t channelCount, int32_t* bufferSize);
VEKAPI(VekStatus) vekiFilterSobelVertBorderGetBufferSize(VekImageSize roi, VekFixedMask mask,
    VekElementType srcType, VekElementType dstType, int32_t channelCount, int32_t* bufferSize);
/* The size depends on the region too, so ask again when a larger region is to be filtered with the
   same buffer. */
VEKAPI(VekStatus) vekiFilterSobelVertSecondBorderGetBufferSize(VekImageSize roi, VekFixedMask mask,
    VekElementType srcType, VekElementType dstType, int32_t channelCount, int32_t* bufferSize);

/* The magnitude of the Sobel derivatives of one-channel images, by the norm given. That by vekNormKindL2 is formed of
   squares in single precision: below about 1e-22 it is 0, from about 1e19 on infinite. Masks are vekMask3x3 and
   vekMask5x5, border modes vekBorderConstant, vekBorderReplicate and vekBorderFromMemory. Strides below 1 are
   refused. */
VEKAPI(VekStatus) vekiFilterSobelGetBufferSize(VekImageSize roi, VekFixedMask mask,
    VekNormKind norm, VekElementType srcType, VekElementType dstType, int32_t channelCount,
    int32_t* bufferSize);
/* Derivatives of 300 and 400 give 500 by vekNormKindL2. The sign is lost, so the result tells how
   strong an edge is but not which side is brighter. As the destination is float, a full 16-bit
   step of 65535 gives about 4 * 65535 = 262140 with vekMask3x3 instead of being limited. */
VEKAPI(VekStatus) vekiFilterSobel_16s32f_C1R(const int16_t* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, int16_t borderValue, uint8_t* workBuffer);
/* The derivatives may be negative even though the source is unsigned; only their magnitude is
   written. The norm passed here should be the one given to vekiFilterSobelGetBufferSize, which
   takes it as an argument. */
VEKAPI(VekStatus) vekiFilterSobel_16u32f_C1R(const uint16_t* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, uint16_t borderValue, uint8_t* workBuffer);
/* Derivatives of 1e-23 have squares of 1e-46, below the smallest float, and vanish; a derivative
   of 2e19 has the square 4e38, above the largest float of about 3.4e38. Scale images with such
   values before the call if vekNormKindL2 is used. */
VEKAPI(VekStatus) vekiFilterSobel_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, float borderValue, uint8_t* workBuffer);
/* The 16-bit destination is wide enough: with vekMask5x5 each derivative is at most 12240, and
   even the sum of both, 24480, stays below 32767. A border mode that the single derivatives take
   may be refused here, because fewer modes are allowed. */
VEKAPI(VekStatus) vekiFilterSobel_8u16s_C1R(const uint8_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, uint8_t borderValue, uint8_t* workBuffer);

/* Each pixel against its neighbours, channel by channel; integer results are limited to their type's range.
     Laplace and high-pass, 3x3   8 times the pixel minus its 8 neighbours
     high-pass, 5x5               24 times the pixel minus its 24 neighbours
     Laplace, 5x5                 rows -1 -3 -4 -3 -1, -3 0 6 0 -3, -4 6 20 6 -4, -3 0 6 0 -3, -1 -3 -4 -3 -1
     sharpen, 3x3                 16 times the pixel minus its 8 neighbours, over 8, halves to the even integer

   Border modes are vekBorderConstant, vekBorderReplicate and vekBorderFromMemory; borderValue, needed for the first
   alone, has a value for each channel that is filtered. Refuses, in this order: null pointers, sizes below 1, other
   masks and modes, a missing borderValue. Strides may be any. */
VEKAPI(VekStatus) vekiFilterHipassBorder_16s_AC4R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const int16_t* borderValue, uint8_t* workBuffer);
/* A pixel of 50 among neighbours of 10 gives 8 * 50 - 80 = 320 with vekMask3x3, and a flat area
   gives 0. borderValue is passed by value here, so the refusal for a missing one concerns only the
   variants that take a pointer. */
VEKAPI(VekStatus) vekiFilterHipassBorder_16s_C1R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    int16_t borderValue, uint8_t* workBuffer);
/* borderValue points to three values, read for vekBorderConstant; it may be null with the other
   two modes. */
VEKAPI(VekStatus) vekiFilterHipassBorder_16s_C3R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const int16_t* borderValue, uint8_t* workBuffer);
/* Alpha is filtered like a colour, so a constant alpha becomes 0 inside the image. Use the AC4
   variant when alpha is not to be filtered. */
VEKAPI(VekStatus) vekiFilterHipassBorder_16s_C4R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const int16_t* borderValue, uint8_t* workBuffer);
/* borderValue needs three values, not four, since alpha is not filtered. */
VEKAPI(VekStatus) vekiFilterHipassBorder_32f_AC4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const float* borderValue, uint8_t* workBuffer);
/* Negative results are kept: a pixel of 10 among neighbours of 50 gives 80 - 400 = -320. */
VEKAPI(VekStatus) vekiFilterHipassBorder_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    float borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterHipassBorder_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const float* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterHipassBorder_32f_C4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const float* borderValue, uint8_t* workBuffer);
/* The counts differ on purpose of the layout: three border values, but a channelCount of 4 for the
   buffer query. */
VEKAPI(VekStatus) vekiFilterHipassBorder_8u_AC4R(const uint8_t* src, int32_t srcStride,
    uint8_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const uint8_t* borderValue, uint8_t* workBuffer);
/* The range cuts on both sides. A pixel of 50 among neighbours of 10 would give 320 and becomes
   255; a pixel of 10 among neighbours of 50 would give -320 and becomes 0. Dark details are lost
   this way, so use a signed type where they matter. */
VEKAPI(VekStatus) vekiFilterHipassBorder_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    uint8_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterHipassBorder_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const uint8_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterHipassBorder_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const uint8_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterLaplaceBorder_16s_AC4R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const int16_t* borderValue, uint8_t* workBuffer);
/* With vekMask3x3 the result equals that of vekiFilterHipassBorder; the two part only at
   vekMask5x5. There a pixel 100 above a flat surrounding gives 20 * 100 = 2000 at its own place,
   600 at its four direct neighbours and 0 at the diagonal ones. */
VEKAPI(VekStatus) vekiFilterLaplaceBorder_16s_C1R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    int16_t borderValue, uint8_t* workBuffer);
/* The scale depends on filter and mask: a lone pixel 100 above its surroundings gives 800 with
   3x3, 2000 with the 5x5 Laplace and 2400 with the 5x5 high-pass. */
VEKAPI(VekStatus) vekiFilterLaplaceBorder_16s_C3R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const int16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterLaplaceBorder_16s_C4R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const int16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterLaplaceBorder_32f_AC4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const float* borderValue, uint8_t* workBuffer);
/* The border value can create edges of its own. In a flat image of 100 with vekBorderConstant and
   0, vekMask3x3 gives 800 - 300 = 500 at a corner and 800 - 500 = 300 along a side, but 0 inside.
   vekBorderReplicate gives 0 throughout. */
VEKAPI(VekStatus) vekiFilterLaplaceBorder_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    float borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterLaplaceBorder_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const float* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterLaplaceBorder_32f_C4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const float* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterLaplaceBorder_8u_AC4R(const uint8_t* src, int32_t srcStride,
    uint8_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const uint8_t* borderValue, uint8_t* workBuffer);
/* The 5x5 weights sum to 0 like the 3x3 ones, so flat areas turn black whatever their brightness,
   and negative answers become 0 as well. */
VEKAPI(VekStatus) vekiFilterLaplaceBorder_8u_C1R(const uint8_t* src, int32_t srcStride,
    uint8_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    uint8_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterLaplaceBorder_8u_C3R(const uint8_t* src, int32_t srcStride,
    uint8_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const uint8_t* borderValue, uint8_t* workBuffer);
/* A constant alpha of 255 comes out as 0 inside the image, which makes the result transparent
   where alpha is used as opacity. */
VEKAPI(VekStatus) vekiFilterLaplaceBorder_8u_C4R(const uint8_t* src, int32_t srcStride,
    uint8_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const uint8_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterSharpenBorder_16s_AC4R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const int16_t* borderValue, uint8_t* workBuffer);
/* The weights sum to 16 - 8 = 8 and are divided by 8, so flat areas keep their value. A pixel of 2
   whose neighbours sum to 12 gives 20 / 8 = 2.5 and becomes 2; a pixel of 3 with a sum of 20 gives
   28 / 8 = 3.5 and becomes 4. */
VEKAPI(VekStatus) vekiFilterSharpenBorder_16s_C1R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    int16_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterSharpenBorder_16s_C3R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const int16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterSharpenBorder_16s_C4R(const int16_t* src, int32_t srcStride,
    int16_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const int16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterSharpenBorder_32f_AC4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const float* borderValue, uint8_t* workBuffer);
/* Overshoot is kept: a pixel of 10 among neighbours of 50 gives (160 - 400) / 8 = -30, where the
   8u variant writes 0. */
VEKAPI(VekStatus) vekiFilterSharpenBorder_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    float borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterSharpenBorder_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const float* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterSharpenBorder_32f_C4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const float* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterSharpenBorder_8u_AC4R(const uint8_t* src, int32_t srcStride,
    uint8_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const uint8_t* borderValue, uint8_t* workBuffer);
/* A pixel of 50 among neighbours of 10 becomes (800 - 80) / 8 = 90. A pixel of 200 among
   neighbours of 100 would become 300 and is limited to 255. */
VEKAPI(VekStatus) vekiFilterSharpenBorder_8u_C1R(const uint8_t* src, int32_t srcStride,
    uint8_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    uint8_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterSharpenBorder_8u_C3R(const uint8_t* src, int32_t srcStride,
    uint8_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const uint8_t* borderValue, uint8_t* workBuffer);
/* Alpha is sharpened too. Where it is constant it keeps its value, unlike with the high-pass and
   Laplace filters, but soft transitions in it become steeper. */
VEKAPI(VekStatus) vekiFilterSharpenBorder_8u_C4R(const uint8_t* src, int32_t srcStride,
    uint8_t* dst, int32_t dstStride, VekImageSize roi, VekFixedMask mask, VekBorderMode borderMode,
    const uint8_t* borderValue, uint8_t* workBuffer);

/* Source and destination have the same type in this family. For vekiFilterHipassBorder_8u_C3R pass
   the type of uint8_t twice and a channelCount of 3. */
VEKAPI(VekStatus) vekiFilterHipassBorderGetBufferSize(VekImageSize roi, VekFixedMask mask,
    VekElementType srcType, VekElementType dstType, int32_t channelCount, int32_t* bufferSize);
VEKAPI(VekStatus) vekiFilterLaplaceBorderGetBufferSize(VekImageSize roi, VekFixedMask mask,
    VekElementType srcType, VekElementType dstType, int32_t channelCount, int32_t* bufferSize);
/* Sharpening has a 3x3 kernel only, so vekMask3x3 is the mask to ask with; the filter refuses
   vekMask5x5. */
VEKAPI(VekStatus) vekiFilterSharpenBorderGetBufferSize(VekImageSize roi, VekFixedMask mask,
    VekElementType srcType, VekElementType dstType, int32_t channelCount, int32_t* bufferSize);

#endif
