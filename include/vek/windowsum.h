/* Sums of neighbouring pixels: along the columns or the rows of an image, channel by channel. */
#ifndef VEK_WINDOWSUM_H
#define VEK_WINDOWSUM_H

#include "types.h"

/* Each pixel of dst is the exact sum of the maskSize pixels around the one in its place, rounded once: those above and
   below it in its column, or left and right of it in its row. The window begins `anchor` pixels before the pixel. All
   pixels under it must be in memory, beyond the image's edge too. dst must not overlap src.
   Refuses null pointers, masks below 1 and anchors outside the mask; of 16-bit images also empty ones, where rows of
   16u or columns of three channels are summed. Other empty images are done at once. */
VEKAPI(VekStatus) vekiSumWindowColumn_16s32f_C1R(const int16_t* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, int32_t maskSize, int32_t anchor);
VEKAPI(VekStatus) vekiSumWindowColumn_16s32f_C3R(const int16_t* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, int32_t maskSize, int32_t anchor);
VEKAPI(VekStatus) vekiSumWindowColumn_16s32f_C4R(const int16_t* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, int32_t maskSize, int32_t anchor);
VEKAPI(VekStatus) vekiSumWindowColumn_16u32f_C1R(const uint16_t* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, int32_t maskSize, int32_t anchor);
VEKAPI(VekStatus) vekiSumWindowColumn_16u32f_C3R(const uint16_t* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, int32_t maskSize, int32_t anchor);
VEKAPI(VekStatus) vekiSumWindowColumn_16u32f_C4R(const uint16_t* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, int32_t maskSize, int32_t anchor);
VEKAPI(VekStatus) vekiSumWindowColumn_8u32f_C1R(const uint8_t* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, int32_t maskSize, int32_t anchor);
VEKAPI(VekStatus) vekiSumWindowColumn_8u32f_C3R(const uint8_t* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, int32_t maskSize, int32_t anchor);
VEKAPI(VekStatus) vekiSumWindowColumn_8u32f_C4R(const uint8_t* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, int32_t maskSize, int32_t anchor);
VEKAPI(VekStatus) vekiSumWindowRow_16s32f_C1R(const int16_t* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, int32_t maskSize, int32_t anchor);
VEKAPI(VekStatus) vekiSumWindowRow_16s32f_C3R(const int16_t* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, int32_t maskSize, int32_t anchor);
VEKAPI(VekStatus) vekiSumWindowRow_16s32f_C4R(const int16_t* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, int32_t maskSize, int32_t anchor);
VEKAPI(VekStatus) vekiSumWindowRow_16u32f_C1R(const uint16_t* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, int32_t maskSize, int32_t anchor);
VEKAPI(VekStatus) vekiSumWindowRow_16u32f_C3R(const uint16_t* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, int32_t maskSize, int32_t anchor);
VEKAPI(VekStatus) vekiSumWindowRow_16u32f_C4R(const uint16_t* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, int32_t maskSize, int32_t anchor);
VEKAPI(VekStatus) vekiSumWindowRow_8u32f_C1R(const uint8_t* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, int32_t maskSize, int32_t anchor);
VEKAPI(VekStatus) vekiSumWindowRow_8u32f_C3R(const uint8_t* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, int32_t maskSize, int32_t anchor);
VEKAPI(VekStatus) vekiSumWindowRow_8u32f_C4R(const uint8_t* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, int32_t maskSize, int32_t anchor);

#endif
