/* Local binary patterns: for each pixel a code with a bit for each neighbour on a ring, set where the neighbour is not
   below the pixel. */
#ifndef VEK_LBP_H
#define VEK_LBP_H

#include "types.h"

/* Which bit belongs to which neighbour: where bit 0 starts, "Left" being the left neighbour and "First" the next one
   clockwise, and which way the others follow. */
typedef int32_t VekLbpMode;
enum {
  vekLbpFromFirstCounterClockwise = 0,
  vekLbpFromFirstClockwise = 1,
  vekLbpFromLeftCounterClockwise = 2,
  vekLbpFromLeftClockwise = 3
};

/* In 5x5 pixels the ring takes those two steps away straight and one step diagonally; for 16-bit codes, also those a
   knight's move away. Of the mode only the two lowest bits count. Sides are taken from memory by mode or flag, and
   replicated in every other case; borderValue is not used. Strides may be any. Not for images in place. Refuses null
   pointers and sizes below 1. */
VEKAPI(VekStatus) vekiLBPImageMode3x3_32f8u_C1R(const float* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekLbpMode mode, VekBorderMode borderMode,
    float borderValue);
VEKAPI(VekStatus) vekiLBPImageMode3x3_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekLbpMode mode, VekBorderMode borderMode,
    uint8_t borderValue);
VEKAPI(VekStatus) vekiLBPImageMode5x5_32f16u_C1R(const float* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, VekLbpMode mode, VekBorderMode borderMode,
    float borderValue);
VEKAPI(VekStatus) vekiLBPImageMode5x5_32f8u_C1R(const float* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekLbpMode mode, VekBorderMode borderMode,
    float borderValue);
VEKAPI(VekStatus) vekiLBPImageMode5x5_8u16u_C1R(const uint8_t* src, int32_t srcStride,
    uint16_t* dst, int32_t dstStride, VekImageSize roi, VekLbpMode mode, VekBorderMode borderMode,
    uint8_t borderValue);
VEKAPI(VekStatus) vekiLBPImageMode5x5_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekLbpMode mode, VekBorderMode borderMode,
    uint8_t borderValue);

/* How far two images of codes differ: the number of differing bits in the 5 x 5 pixels around each pixel of src1 and
   around the one `shift` columns to its right in src2; a shift of more than the region's width, to either side, counts
   as the width. The rest is as above. A side in memory is read as far as the shift reaches. */
VEKAPI(VekStatus) vekiLBPImageHorizCorr_16u_C1R(const uint16_t* src1, int32_t src1Stride,
    const uint16_t* src2, int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi,
    int32_t shift, VekBorderMode borderMode, uint16_t borderValue);
VEKAPI(VekStatus) vekiLBPImageHorizCorr_8u_C1R(const uint8_t* src1, int32_t src1Stride,
    const uint8_t* src2, int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi,
    int32_t shift, VekBorderMode borderMode, uint8_t borderValue);

#endif
