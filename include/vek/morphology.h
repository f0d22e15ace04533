/* Minimum and maximum filters: each pixel becomes the smallest or largest of those around it, channel by channel.
   Floats that are not numbers count as above all others, or below them if they have a sign. Images must not overlap. */
#ifndef VEK_MORPHOLOGY_H
#define VEK_MORPHOLOGY_H

#include "types.h"

/* The extreme of the pixels under a mask around each pixel. A mask of even width or height reaches one pixel further to
   the right or down, so that openings and closings with it move the picture by a pixel. What stands for pixels beyond
   the image's edge is the border mode's to say: vekBorderConstant, vekBorderReplicate or vekBorderFromMemory.

   The work buffer's size comes from the query, for AC4 images with 4 channels. borderValue, a pixel, is needed for
   vekBorderConstant alone. Refuses null pointers, sizes below 1 and other kinds of border. */
VEKAPI(VekStatus) vekiFilterMaxBorder_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    uint8_t borderValue, uint8_t* workBuffer);
/* borderValue is a pointer here, where the C1 forms take a plain element, because a pixel has
   three of them. Each channel picks its own largest value, so the result can be a colour that no
   source pixel has: (200, 10, 10) beside (10, 10, 200) gives (200, 10, 200). */
VEKAPI(VekStatus) vekiFilterMaxBorder_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const uint8_t* borderValue, uint8_t* workBuffer);
/* roi and maskSize count whole pixels, not elements: a mask 3 wide spans three pixels, which here
   are 12 bytes. A mask of 1 x 1 is accepted and gives back each pixel as it was, since nothing
   else lies under it. */
VEKAPI(VekStatus) vekiFilterMaxBorder_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const uint8_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMaxBorder_8u_AC4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const uint8_t* borderValue, uint8_t* workBuffer);
/* With vekBorderFromMemory the pixels that the mask reaches beyond roi must be readable. A mask 5
   wide and 3 high needs two more columns on either side and one more row above and below; one 4
   wide needs one column on the left and two on the right. */
VEKAPI(VekStatus) vekiFilterMaxBorder_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    uint16_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMaxBorder_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const uint16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMaxBorder_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const uint16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMaxBorder_16u_AC4R(const uint16_t* src, int32_t srcStride,
    uint16_t* dst, int32_t dstStride, VekImageSize roi, VekImageSize maskSize,
    VekBorderMode borderMode, const uint16_t* borderValue, uint8_t* workBuffer);
/* Values compare as signed, so with vekBorderConstant a borderValue of 0 is not neutral: in an
   area of -500 the pixels whose mask crosses the edge become 0. Only -32768 can never win over a
   pixel of the image. */
VEKAPI(VekStatus) vekiFilterMaxBorder_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    int16_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMaxBorder_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const int16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMaxBorder_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const int16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMaxBorder_16s_AC4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const int16_t* borderValue, uint8_t* workBuffer);
/* One NaN without a sign wins under every mask that covers it: a 3x3 mask turns it into a block of
   3x3 NaNs. One with a sign loses to every number, and comes out only where nothing but such
   values lies under the mask. */
VEKAPI(VekStatus) vekiFilterMaxBorder_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    float borderValue, uint8_t* workBuffer);
/* A NaN affects the channel it stands in and no other; the remaining channels of the same pixel
   still get their largest number. */
VEKAPI(VekStatus) vekiFilterMaxBorder_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const float* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMaxBorder_32f_C4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const float* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMaxBorder_32f_AC4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const float* borderValue, uint8_t* workBuffer);
/* Followed by the maximum with the same mask, this makes an opening; the other order makes a
   closing. With a mask 4 wide, which spans x - 1 to x + 2, a bright run in columns 10 to 19
   shrinks to 11 to 17 and then grows to 9 to 18: its old length, but one column to the left. */
VEKAPI(VekStatus) vekiFilterMinBorder_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    uint8_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMinBorder_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const uint8_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMinBorder_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const uint8_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMinBorder_8u_AC4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const uint8_t* borderValue, uint8_t* workBuffer);
/* For a constant border that leaves the minimum alone, borderValue must be the type's largest
   value, 65535. With 0 and a mask 5 wide, the two outermost columns on either side become 0. */
VEKAPI(VekStatus) vekiFilterMinBorder_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    uint16_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMinBorder_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const uint16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMinBorder_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const uint16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMinBorder_16u_AC4R(const uint16_t* src, int32_t srcStride,
    uint16_t* dst, int32_t dstStride, VekImageSize roi, VekImageSize maskSize,
    VekBorderMode borderMode, const uint16_t* borderValue, uint8_t* workBuffer);
/* Signedness decides the order: -1 is below 0 here, while the same bits read as 16u are 65535, the
   largest value. Signed images must therefore not be cast to the 16u form. */
VEKAPI(VekStatus) vekiFilterMinBorder_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    int16_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMinBorder_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const int16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMinBorder_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const int16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMinBorder_16s_AC4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const int16_t* borderValue, uint8_t* workBuffer);
/* The roles of the two kinds of NaN are the reverse of those in the maximum: one with a sign
   spreads to every pixel whose mask covers it, and one without gives way to any number. A constant
   border of infinity changes no result that has a number under its mask. */
VEKAPI(VekStatus) vekiFilterMinBorder_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    float borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMinBorder_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const float* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMinBorder_32f_C4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const float* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterMinBorder_32f_AC4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekBorderMode borderMode,
    const float* borderValue, uint8_t* workBuffer);
/* Ask before filtering, with the same roi, mask, element type and channel count as the filter
   call, and pass a buffer of that size as workBuffer. The size comes back through bufferSize, as
   the return value is the status. */
VEKAPI(VekStatus) vekiFilterMaxBorderGetBufferSize(VekImageSize roi, VekImageSize maskSize,
    VekElementType elementType, int32_t channelCount, int32_t* bufferSize);
/* The minimum has a query of its own; nothing here promises that its answer equals that of the
   maximum, so size a buffer shared by both filters for the larger of the two. */
VEKAPI(VekStatus) vekiFilterMinBorderGetBufferSize(VekImageSize roi, VekImageSize maskSize,
    VekElementType elementType, int32_t channelCount, int32_t* bufferSize);

/* The largest and the smallest of 3x3 pixels. Those around the image are read from memory, so srcStride must have room
   for two more pixels than a row has. */
VEKAPI(VekStatus) vekiDilate3x3_64f_C1R(const double* src, int32_t srcStride, double* dst,
    int32_t dstStride, VekImageSize roi);
/* There is no border mode, so src must point at a pixel with neighbours on all sides: a roi of 640
   x 480 reads columns -1 to 640 and rows -1 to 480, and needs a stride of at least 642 * 8 = 5136
   bytes. When the result goes on to vekiDilate3x3_64f_C1R, the ring of pixels around it has to be
   filled first, because that call reads it too. */
VEKAPI(VekStatus) vekiErode3x3_64f_C1R(const double* src, int32_t srcStride, double* dst,
    int32_t dstStride, VekImageSize roi);

#endif
