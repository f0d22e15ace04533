/* The cosine transform of single blocks of 8 x 8 numbers, as image codecs use it, and their zigzag order.

   A block is 64 numbers, row after row; the coefficient of frequency u down and v across is number 8 * u + v. Forms
   with a stride read or write rows of eight pixels instead. A destination may be the source, but not overlap it in
   part. All functions refuse null pointers, and then strides below 1. */
#ifndef VEK_DCT8X8_H
#define VEK_DCT8X8_H

#include "types.h"

/* Forward and inverse transform of floats, orthonormal: coefficient 0 is 8 times the block's mean. */
VEKAPI(VekStatus) vekiDCT8x8Fwd_32f_C1(const float* src, float* dst);
VEKAPI(VekStatus) vekiDCT8x8Fwd_32f_C1I(float* srcDst);
VEKAPI(VekStatus) vekiDCT8x8Inv_32f_C1(const float* src, float* dst);
VEKAPI(VekStatus) vekiDCT8x8Inv_32f_C1I(float* srcDst);

/* Forward transform of integers, on the same scale: within 1 of the exact coefficients for samples from -256 to 255.
   With LS, levelShift is added to every pixel first. */
VEKAPI(VekStatus) vekiDCT8x8Fwd_16s_C1(const int16_t* src, int16_t* dst);
VEKAPI(VekStatus) vekiDCT8x8Fwd_16s_C1I(int16_t* srcDst);
VEKAPI(VekStatus) vekiDCT8x8Fwd_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst);
VEKAPI(VekStatus) vekiDCT8x8Fwd_8u16s_C1R(const uint8_t* src, int32_t srcStride, int16_t* dst);
VEKAPI(VekStatus) vekiDCT8x8FwdLS_8u16s_C1R(const uint8_t* src, int32_t srcStride, int16_t* dst,
    int16_t levelShift);

/* Inverse transform of integers. Results lie between -512 and 511, with A10 between -1024 and 1023; beyond 360 and 723
   either way, they are right in flat blocks alone. 8u results are limited to 0 to 255; with LSClip, levelShift is added
   first, and they are then limited to clipMin to clipMax. */
VEKAPI(VekStatus) vekiDCT8x8Inv_16s_C1(const int16_t* src, int16_t* dst);
VEKAPI(VekStatus) vekiDCT8x8Inv_16s_C1I(int16_t* srcDst);
VEKAPI(VekStatus) vekiDCT8x8Inv_16s_C1R(const int16_t* src, int16_t* dst, int32_t dstStride);
VEKAPI(VekStatus) vekiDCT8x8Inv_A10_16s_C1(const int16_t* src, int16_t* dst);
VEKAPI(VekStatus) vekiDCT8x8Inv_A10_16s_C1I(int16_t* srcDst);
VEKAPI(VekStatus) vekiDCT8x8Inv_16s8u_C1R(const int16_t* src, uint8_t* dst, int32_t dstStride);
VEKAPI(VekStatus) vekiDCT8x8InvLSClip_16s8u_C1R(const int16_t* src, uint8_t* dst, int32_t dstStride,
    int16_t levelShift, uint8_t clipMin, uint8_t clipMax);

/* The same where only the 2 x 2 or 4 x 4 lowest frequencies count: the others are taken for 0. */
VEKAPI(VekStatus) vekiDCT8x8Inv_2x2_16s_C1(const int16_t* src, int16_t* dst);
VEKAPI(VekStatus) vekiDCT8x8Inv_2x2_16s_C1I(int16_t* srcDst);
VEKAPI(VekStatus) vekiDCT8x8Inv_4x4_16s_C1(const int16_t* src, int16_t* dst);
VEKAPI(VekStatus) vekiDCT8x8Inv_4x4_16s_C1I(int16_t* srcDst);

/* The inverse at a smaller size: 4 x 4 or 2 x 2 numbers, each the mean of its part of the whole block; 2 x 2 ones lie
   between -256 and 255. In place they are the block's first 16 or 4, and the rest stays. */
VEKAPI(VekStatus) vekiDCT8x8To4x4Inv_16s_C1(const int16_t* src, int16_t* dst);
VEKAPI(VekStatus) vekiDCT8x8To4x4Inv_16s_C1I(int16_t* srcDst);
VEKAPI(VekStatus) vekiDCT8x8To2x2Inv_16s_C1(const int16_t* src, int16_t* dst);
VEKAPI(VekStatus) vekiDCT8x8To2x2Inv_16s_C1I(int16_t* srcDst);

/* From rows to zigzag order, low frequencies first, and back. The blocks must not overlap. */
VEKAPI(VekStatus) vekiZigzagFwd8x8_16s_C1(const int16_t* src, int16_t* dst);
VEKAPI(VekStatus) vekiZigzagInv8x8_16s_C1(const int16_t* src, int16_t* dst);

#endif
