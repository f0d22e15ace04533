/* Composition of two images by their transparency or by a colour key.

   Alpha runs from 0, transparent, to full scale, opaque: the element type's largest value, or 1 for floats. Here AC4
   and AP4 have alpha in their last channel or plane, and AC1 is an image of nothing but alpha. */
#ifndef VEK_ALPHA_H
#define VEK_ALPHA_H

#include "types.h"

/* How colours and alphas are composed, with fractions a and b for the alphas of A (src1) and B (src2). Straight colours
   are multiplied by their alpha first; premultiplied ones have been. The result is premultiplied in either case. Each
   product of integers is rounded down, of 32s towards 0, so that a colour over itself may lose a level. */
typedef int32_t VekCompositeOp;
enum {
  vekCompositeOver = 0, /* A + B (1 - a) */
  vekCompositeIn = 1,   /* A b */
  vekCompositeOut = 2,  /* A (1 - b) */
  vekCompositeAtop = 3, /* A b + B (1 - a) */
  vekCompositeXor = 4,  /* A (1 - b) + B (1 - a) */
  vekCompositePlus = 5, /* A + B; floats have no limit: alphas of 0.9 and 0.9 give 1.8 */
  vekCompositeOverPremultiplied = 6,
  vekCompositeInPremultiplied = 7,
  vekCompositeOutPremultiplied = 8,
  vekCompositeAtopPremultiplied = 9,
  vekCompositeXorPremultiplied = 10,
  vekCompositePlusPremultiplied = 11
};

/* Copies src1, but src2 where a pixel of src1 equals the key in every channel. Refuses null pointers, empty sizes and
   strides below 1, in this order. */
VEKAPI(VekStatus) vekiCompColorKey_8u_C1R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, uint8_t colorKey);
VEKAPI(VekStatus) vekiCompColorKey_8u_C3R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, const uint8_t* colorKey);
VEKAPI(VekStatus) vekiCompColorKey_8u_C4R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, const uint8_t* colorKey);
VEKAPI(VekStatus) vekiCompColorKey_16u_C1R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, uint16_t colorKey);
VEKAPI(VekStatus) vekiCompColorKey_16u_C3R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, const uint16_t* colorKey);
VEKAPI(VekStatus) vekiCompColorKey_16u_C4R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, const uint16_t* colorKey);
VEKAPI(VekStatus) vekiCompColorKey_16s_C1R(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, int16_t colorKey);
VEKAPI(VekStatus) vekiCompColorKey_16s_C3R(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, const int16_t* colorKey);
VEKAPI(VekStatus) vekiCompColorKey_16s_C4R(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, const int16_t* colorKey);

/* Multiplies colours by their pixel's own alpha, rounding down, and copies the alpha. Refuses null pointers and empty
   sizes; strides are not tested. */
VEKAPI(VekStatus) vekiAlphaPremul_8u_AC4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremul_8u_AP4R(const uint8_t* const src[4], int32_t srcStride, uint8_t* const dst[4],
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremul_8u_AC4IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremul_8u_AP4IR(uint8_t* const srcDst[4], int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremul_16u_AC4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremul_16u_AP4R(const uint16_t* const src[4], int32_t srcStride,
    uint16_t* const dst[4], int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremul_16u_AC4IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremul_16u_AP4IR(uint16_t* const srcDst[4], int32_t srcDstStride, VekImageSize roi);

/* Multiplies every channel by a constant alpha, rounding down; AC4 and AP4 get the constant as their alpha. Refuses
   null pointers and empty sizes; strides are not tested. */
VEKAPI(VekStatus) vekiAlphaPremulC_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t alpha, uint8_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremulC_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t alpha, uint8_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremulC_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t alpha, uint8_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremulC_8u_AC4R(const uint8_t* src, int32_t srcStride, uint8_t alpha, uint8_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremulC_8u_AP4R(const uint8_t* const src[4], int32_t srcStride, uint8_t alpha,
    uint8_t* const dst[4], int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremulC_8u_C1IR(uint8_t alpha, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremulC_8u_C3IR(uint8_t alpha, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremulC_8u_C4IR(uint8_t alpha, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremulC_8u_AC4IR(uint8_t alpha, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremulC_8u_AP4IR(uint8_t alpha, uint8_t* const srcDst[4], int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremulC_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t alpha,
    uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremulC_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t alpha,
    uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremulC_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t alpha,
    uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremulC_16u_AC4R(const uint16_t* src, int32_t srcStride, uint16_t alpha,
    uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremulC_16u_AP4R(const uint16_t* const src[4], int32_t srcStride, uint16_t alpha,
    uint16_t* const dst[4], int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremulC_16u_C1IR(uint16_t alpha, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremulC_16u_C3IR(uint16_t alpha, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremulC_16u_C4IR(uint16_t alpha, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremulC_16u_AC4IR(uint16_t alpha, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAlphaPremulC_16u_AP4IR(uint16_t alpha, uint16_t* const srcDst[4], int32_t srcDstStride,
    VekImageSize roi);

/* Composes two images by the alphas that they carry. The destination gets the composed alpha, too. Refuses null
   pointers, empty sizes and unknown operators, in this order; strides are not tested. */
VEKAPI(VekStatus) vekiAlphaComp_8u_AC1R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaComp_8u_AC4R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaComp_8u_AP4R(const uint8_t* const src1[4], int32_t src1Stride,
    const uint8_t* const src2[4], int32_t src2Stride, uint8_t* const dst[4], int32_t dstStride,
    VekImageSize roi, VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaComp_16u_AC1R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaComp_16u_AC4R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaComp_16u_AP4R(const uint16_t* const src1[4], int32_t src1Stride,
    const uint16_t* const src2[4], int32_t src2Stride, uint16_t* const dst[4], int32_t dstStride,
    VekImageSize roi, VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaComp_16s_AC1R(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaComp_16s_AC4R(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaComp_32u_AC1R(const uint32_t* src1, int32_t src1Stride, const uint32_t* src2,
    int32_t src2Stride, uint32_t* dst, int32_t dstStride, VekImageSize roi, VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaComp_32u_AC4R(const uint32_t* src1, int32_t src1Stride, const uint32_t* src2,
    int32_t src2Stride, uint32_t* dst, int32_t dstStride, VekImageSize roi, VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaComp_32s_AC1R(const int32_t* src1, int32_t src1Stride, const int32_t* src2,
    int32_t src2Stride, int32_t* dst, int32_t dstStride, VekImageSize roi, VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaComp_32s_AC4R(const int32_t* src1, int32_t src1Stride, const int32_t* src2,
    int32_t src2Stride, int32_t* dst, int32_t dstStride, VekImageSize roi, VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaComp_32f_AC1R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, float* dst, int32_t dstStride, VekImageSize roi, VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaComp_32f_AC4R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, float* dst, int32_t dstStride, VekImageSize roi, VekCompositeOp operation);

/* Composes two images by one alpha for all of src1 and one for all of src2. The destination's own alpha (AC4, AP4) is
   left alone. Refuses what vekiAlphaComp refuses. */
VEKAPI(VekStatus) vekiAlphaCompC_8u_C1R(const uint8_t* src1, int32_t src1Stride, uint8_t alpha1,
    const uint8_t* src2, int32_t src2Stride, uint8_t alpha2, uint8_t* dst, int32_t dstStride, VekImageSize roi,
    VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaCompC_8u_C3R(const uint8_t* src1, int32_t src1Stride, uint8_t alpha1,
    const uint8_t* src2, int32_t src2Stride, uint8_t alpha2, uint8_t* dst, int32_t dstStride, VekImageSize roi,
    VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaCompC_8u_C4R(const uint8_t* src1, int32_t src1Stride, uint8_t alpha1,
    const uint8_t* src2, int32_t src2Stride, uint8_t alpha2, uint8_t* dst, int32_t dstStride, VekImageSize roi,
    VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaCompC_8u_AC4R(const uint8_t* src1, int32_t src1Stride, uint8_t alpha1,
    const uint8_t* src2, int32_t src2Stride, uint8_t alpha2, uint8_t* dst, int32_t dstStride, VekImageSize roi,
    VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaCompC_8u_AP4R(const uint8_t* const src1[4], int32_t src1Stride, uint8_t alpha1,
    const uint8_t* const src2[4], int32_t src2Stride, uint8_t alpha2, uint8_t* const dst[4], int32_t dstStride,
    VekImageSize roi, VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaCompC_16u_C1R(const uint16_t* src1, int32_t src1Stride, uint16_t alpha1,
    const uint16_t* src2, int32_t src2Stride, uint16_t alpha2, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaCompC_16u_C3R(const uint16_t* src1, int32_t src1Stride, uint16_t alpha1,
    const uint16_t* src2, int32_t src2Stride, uint16_t alpha2, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaCompC_16u_C4R(const uint16_t* src1, int32_t src1Stride, uint16_t alpha1,
    const uint16_t* src2, int32_t src2Stride, uint16_t alpha2, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaCompC_16u_AC4R(const uint16_t* src1, int32_t src1Stride, uint16_t alpha1,
    const uint16_t* src2, int32_t src2Stride, uint16_t alpha2, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaCompC_16u_AP4R(const uint16_t* const src1[4], int32_t src1Stride, uint16_t alpha1,
    const uint16_t* const src2[4], int32_t src2Stride, uint16_t alpha2, uint16_t* const dst[4],
    int32_t dstStride, VekImageSize roi, VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaCompC_16s_C1R(const int16_t* src1, int32_t src1Stride, int16_t alpha1,
    const int16_t* src2, int32_t src2Stride, int16_t alpha2, int16_t* dst, int32_t dstStride, VekImageSize roi,
    VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaCompC_32u_C1R(const uint32_t* src1, int32_t src1Stride, uint32_t alpha1,
    const uint32_t* src2, int32_t src2Stride, uint32_t alpha2, uint32_t* dst, int32_t dstStride,
    VekImageSize roi, VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaCompC_32s_C1R(const int32_t* src1, int32_t src1Stride, int32_t alpha1,
    const int32_t* src2, int32_t src2Stride, int32_t alpha2, int32_t* dst, int32_t dstStride, VekImageSize roi,
    VekCompositeOp operation);
VEKAPI(VekStatus) vekiAlphaCompC_32f_C1R(const float* src1, int32_t src1Stride, float alpha1, const float* src2,
    int32_t src2Stride, float alpha2, float* dst, int32_t dstStride, VekImageSize roi,
    VekCompositeOp operation);

/* The same, but pixels of src1 that equal the key in all four channels are transparent: src2's colours take their place
   as they are. Takes the operators on straight colours only. */
VEKAPI(VekStatus) vekiAlphaCompColorKey_8u_AC4R(const uint8_t* src1, int32_t src1Stride, uint8_t alpha1,
    const uint8_t* src2, int32_t src2Stride, uint8_t alpha2, uint8_t* dst, int32_t dstStride, VekImageSize roi,
    const uint8_t* colorKey, VekCompositeOp operation);

#endif
