/* Smaller and larger values: of two images, of the blocks of one, and the one between of three planes. */
#ifndef VEK_MINMAX_H
#define VEK_MINMAX_H

#include "types.h"

/* Keeps, element by element, the smaller or the larger of two images. The in-place forms (IR) put the result in the
   place of the second; the alpha of AC4 stays. Where either float is not a number, the second image's is kept.

   Refuses, in this order, null pointers, empty sizes and strides below 1. */
VEKAPI(VekStatus) vekiMinEvery_8u_C1R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMinEvery_8u_C1IR(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMinEvery_8u_C3IR(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMinEvery_8u_C4IR(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMinEvery_8u_AC4IR(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMinEvery_16u_C1R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMinEvery_16u_C1IR(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMinEvery_16u_C3IR(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMinEvery_16u_C4IR(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMinEvery_16u_AC4IR(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMinEvery_16s_C1IR(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMinEvery_16s_C3IR(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMinEvery_16s_C4IR(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMinEvery_16s_AC4IR(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMinEvery_32f_C1R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMinEvery_32f_C1IR(const float* src, int32_t srcStride, float* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMinEvery_32f_C3IR(const float* src, int32_t srcStride, float* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMinEvery_32f_C4IR(const float* src, int32_t srcStride, float* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMinEvery_32f_AC4IR(const float* src, int32_t srcStride, float* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMaxEvery_8u_C1R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMaxEvery_8u_C1IR(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMaxEvery_8u_C3IR(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMaxEvery_8u_C4IR(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMaxEvery_8u_AC4IR(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMaxEvery_16u_C1R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMaxEvery_16u_C1IR(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMaxEvery_16u_C3IR(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMaxEvery_16u_C4IR(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMaxEvery_16u_AC4IR(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMaxEvery_16s_C1IR(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMaxEvery_16s_C3IR(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMaxEvery_16s_C4IR(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMaxEvery_16s_AC4IR(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMaxEvery_32f_C1R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMaxEvery_32f_C1IR(const float* src, int32_t srcStride, float* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMaxEvery_32f_C3IR(const float* src, int32_t srcStride, float* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMaxEvery_32f_C4IR(const float* src, int32_t srcStride, float* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMaxEvery_32f_AC4IR(const float* src, int32_t srcStride, float* srcDst,
    int32_t srcDstStride, VekImageSize roi);

/* Cuts the region into blocks and writes the smallest pixel of each to dstMin, the largest to dstMax: images of one
   element per block, where blocks at the right and bottom edges may be smaller. Either image may be null, but not both.
   The extremes of the whole region go to globalMin and globalMax, where these are not null.

   Floats that are not numbers are passed over. Without any number, infinity is the smallest and -infinity the largest.

   Refuses, in this order, null pointers, empty regions and blocks, and strides that do not cover a row. */
VEKAPI(VekStatus) vekiBlockMinMax_8u_C1R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint8_t* dstMin, int32_t dstMinStride, uint8_t* dstMax, int32_t dstMaxStride, VekImageSize blockSize,
    uint8_t* globalMin, uint8_t* globalMax);
VEKAPI(VekStatus) vekiBlockMinMax_16u_C1R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    uint16_t* dstMin, int32_t dstMinStride, uint16_t* dstMax, int32_t dstMaxStride, VekImageSize blockSize,
    uint16_t* globalMin, uint16_t* globalMax);
VEKAPI(VekStatus) vekiBlockMinMax_16s_C1R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    int16_t* dstMin, int32_t dstMinStride, int16_t* dstMax, int32_t dstMaxStride, VekImageSize blockSize,
    int16_t* globalMin, int16_t* globalMax);
VEKAPI(VekStatus) vekiBlockMinMax_32f_C1R(const float* src, int32_t srcStride, VekImageSize roi,
    float* dstMin, int32_t dstMinStride, float* dstMax, int32_t dstMaxStride, VekImageSize blockSize,
    float* globalMin, float* globalMax);

/* The median of the three samples at each position, one from each plane. The planes share a stride. Refuses, in this
   order, a null src or dst, empty sizes and null planes. */
VEKAPI(VekStatus) vekiMedian_8u_P3C1R(const uint8_t* const src[3], int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi);

#endif
