/* Gradient vectors: the derivatives of an image in x and y, with their length and direction. A result of the image's
   own type may take its place. */
#ifndef VEK_GRADIENT_H
#define VEK_GRADIENT_H

#include "types.h"

/* Each result is written where its pointer is not null:
     gx      left minus right columns for Sobel and Prewitt, right minus left for Scharr
     gy      lower minus upper rows; both with the weights that edges.h tells
     mag     the length of (gx, gy) by the norm given; integers are rounded to the nearest one
     angle   that of (gx, gy), from -pi to pi; for directions in the picture's own axes take Scharr
   C3C1 forms take, of each pixel, the channel with the longest gradient by vekNormKindL2, the first of equals.
   Lengths by vekNormKindL2 are formed of squares in single precision: below about 1e-22 they are 0, from about 1e19 on
   infinite, and C3C1 forms don't find the longest gradient there.

   The work buffer's size comes from the query. Masks are vekMask3x3 and, for Sobel, vekMask5x5. Border modes are
   vekBorderConstant, vekBorderReplicate and vekBorderFromMemory, and flags. borderValue is for the first alone; C3C1
   forms take a pointer to three values, which they refuse to miss in any mode. Strides below 1 are refused. */
VEKAPI(VekStatus) vekiGradientVectorPrewitt_16s32f_C1R(const int16_t* src, int32_t srcStride,
    float* gx, int32_t gxStride, float* gy, int32_t gyStride, float* mag, int32_t magStride,
    float* angle, int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, int16_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiGradientVectorPrewitt_16s32f_C3C1R(const int16_t* src, int32_t srcStride,
    float* gx, int32_t gxStride, float* gy, int32_t gyStride, float* mag, int32_t magStride,
    float* angle, int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, const int16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiGradientVectorPrewitt_16u32f_C1R(const uint16_t* src, int32_t srcStride,
    float* gx, int32_t gxStride, float* gy, int32_t gyStride, float* mag, int32_t magStride,
    float* angle, int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, uint16_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiGradientVectorPrewitt_16u32f_C3C1R(const uint16_t* src, int32_t srcStride,
    float* gx, int32_t gxStride, float* gy, int32_t gyStride, float* mag, int32_t magStride,
    float* angle, int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, const uint16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiGradientVectorPrewitt_32f_C1R(const float* src, int32_t srcStride, float* gx,
    int32_t gxStride, float* gy, int32_t gyStride, float* mag, int32_t magStride, float* angle,
    int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, float borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiGradientVectorPrewitt_32f_C3C1R(const float* src, int32_t srcStride,
    float* gx, int32_t gxStride, float* gy, int32_t gyStride, float* mag, int32_t magStride,
    float* angle, int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, const float* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiGradientVectorPrewitt_8u16s_C1R(const uint8_t* src, int32_t srcStride,
    int16_t* gx, int32_t gxStride, int16_t* gy, int32_t gyStride, int16_t* mag, int32_t magStride,
    float* angle, int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, uint8_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiGradientVectorPrewitt_8u16s_C3C1R(const uint8_t* src, int32_t srcStride,
    int16_t* gx, int32_t gxStride, int16_t* gy, int32_t gyStride, int16_t* mag, int32_t magStride,
    float* angle, int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, const uint8_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiGradientVectorScharr_16s32f_C1R(const int16_t* src, int32_t srcStride,
    float* gx, int32_t gxStride, float* gy, int32_t gyStride, float* mag, int32_t magStride,
    float* angle, int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, int16_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiGradientVectorScharr_16s32f_C3C1R(const int16_t* src, int32_t srcStride,
    float* gx, int32_t gxStride, float* gy, int32_t gyStride, float* mag, int32_t magStride,
    float* angle, int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, const int16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiGradientVectorScharr_16u32f_C1R(const uint16_t* src, int32_t srcStride,
    float* gx, int32_t gxStride, float* gy, int32_t gyStride, float* mag, int32_t magStride,
    float* angle, int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, uint16_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiGradientVectorScharr_16u32f_C3C1R(const uint16_t* src, int32_t srcStride,
    float* gx, int32_t gxStride, float* gy, int32_t gyStride, float* mag, int32_t magStride,
    float* angle, int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, const uint16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiGradientVectorScharr_32f_C1R(const float* src, int32_t srcStride, float* gx,
    int32_t gxStride, float* gy, int32_t gyStride, float* mag, int32_t magStride, float* angle,
    int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, float borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiGradientVectorScharr_32f_C3C1R(const float* src, int32_t srcStride, float* gx,
    int32_t gxStride, float* gy, int32_t gyStride, float* mag, int32_t magStride, float* angle,
    int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, const float* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiGradientVectorScharr_8u16s_C1R(const uint8_t* src, int32_t srcStride,
    int16_t* gx, int32_t gxStride, int16_t* gy, int32_t gyStride, int16_t* mag, int32_t magStride,
    float* angle, int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, uint8_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiGradientVectorScharr_8u16s_C3C1R(const uint8_t* src, int32_t srcStride,
    int16_t* gx, int32_t gxStride, int16_t* gy, int32_t gyStride, int16_t* mag, int32_t magStride,
    float* angle, int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, const uint8_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiGradientVectorSobel_16s32f_C1R(const int16_t* src, int32_t srcStride,
    float* gx, int32_t gxStride, float* gy, int32_t gyStride, float* mag, int32_t magStride,
    float* angle, int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, int16_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiGradientVectorSobel_16s32f_C3C1R(const int16_t* src, int32_t srcStride,
    float* gx, int32_t gxStride, float* gy, int32_t gyStride, float* mag, int32_t magStride,
    float* angle, int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, const int16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiGradientVectorSobel_16u32f_C1R(const uint16_t* src, int32_t srcStride,
    float* gx, int32_t gxStride, float* gy, int32_t gyStride, float* mag, int32_t magStride,
    float* angle, int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, uint16_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiGradientVectorSobel_16u32f_C3C1R(const uint16_t* src, int32_t srcStride,
    float* gx, int32_t gxStride, float* gy, int32_t gyStride, float* mag, int32_t magStride,
    float* angle, int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, const uint16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiGradientVectorSobel_32f_C1R(const float* src, int32_t srcStride, float* gx,
    int32_t gxStride, float* gy, int32_t gyStride, float* mag, int32_t magStride, float* angle,
    int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, float borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiGradientVectorSobel_32f_C3C1R(const float* src, int32_t srcStride, float* gx,
    int32_t gxStride, float* gy, int32_t gyStride, float* mag, int32_t magStride, float* angle,
    int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, const float* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiGradientVectorSobel_8u16s_C1R(const uint8_t* src, int32_t srcStride,
    int16_t* gx, int32_t gxStride, int16_t* gy, int32_t gyStride, int16_t* mag, int32_t magStride,
    float* angle, int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, uint8_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiGradientVectorSobel_8u16s_C3C1R(const uint8_t* src, int32_t srcStride,
    int16_t* gx, int32_t gxStride, int16_t* gy, int32_t gyStride, int16_t* mag, int32_t magStride,
    float* angle, int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,
    VekBorderMode borderMode, const uint8_t* borderValue, uint8_t* workBuffer);

VEKAPI(VekStatus) vekiGradientVectorGetBufferSize(VekImageSize roi, VekFixedMask mask,
    VekElementType elementType, int32_t channelCount, int32_t* bufferSize);

#endif
