/* Synthetic images for tests. Every channel of a pixel gets the same value. Refused, in this order: null pointers,
   strides below 1, empty sizes. */
#ifndef VEK_TESTIMAGE_H
#define VEK_TESTIMAGE_H

#include "types.h"

/* Rings about the image's centre that grow finer towards its edges: the sine of an angle that goes with the squared
   distance. Floats lie between 0.5 and 1.5; in 8u, the upper half of the wave is clipped. */
VEKAPI(VekStatus) vekiImageJaehne_8u_C1R(uint8_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiImageJaehne_8u_C3R(uint8_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiImageJaehne_8u_C4R(uint8_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiImageJaehne_8u_AC4R(uint8_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiImageJaehne_16u_C1R(uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiImageJaehne_16u_C3R(uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiImageJaehne_16u_C4R(uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiImageJaehne_16u_AC4R(uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiImageJaehne_16s_C1R(int16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiImageJaehne_16s_C3R(int16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiImageJaehne_16s_C4R(int16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiImageJaehne_16s_AC4R(int16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiImageJaehne_32f_C1R(float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiImageJaehne_32f_C3R(float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiImageJaehne_32f_C4R(float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiImageJaehne_32f_AC4R(float* dst, int32_t dstStride, VekImageSize roi);

/* What a ramp's value grows with. */
typedef int32_t VekRampAxis;
enum {
  vekRampAlongX = 0,
  vekRampAlongY = 1,
  vekRampAlongXY = 2 /* x * y */
};

/* offset + slope * x, y or x * y, of integers rounded and limited to the type's range. Along x the slope is added up,
   which may round otherwise than the product. Any other axis draws nothing. */
VEKAPI(VekStatus) vekiImageRamp_8u_C1R(uint8_t* dst, int32_t dstStride, VekImageSize roi, float offset,
    float slope, VekRampAxis axis);
VEKAPI(VekStatus) vekiImageRamp_8u_C3R(uint8_t* dst, int32_t dstStride, VekImageSize roi, float offset,
    float slope, VekRampAxis axis);
VEKAPI(VekStatus) vekiImageRamp_8u_C4R(uint8_t* dst, int32_t dstStride, VekImageSize roi, float offset,
    float slope, VekRampAxis axis);
VEKAPI(VekStatus) vekiImageRamp_8u_AC4R(uint8_t* dst, int32_t dstStride, VekImageSize roi, float offset,
    float slope, VekRampAxis axis);
VEKAPI(VekStatus) vekiImageRamp_16u_C1R(uint16_t* dst, int32_t dstStride, VekImageSize roi, float offset,
    float slope, VekRampAxis axis);
VEKAPI(VekStatus) vekiImageRamp_16u_C3R(uint16_t* dst, int32_t dstStride, VekImageSize roi, float offset,
    float slope, VekRampAxis axis);
VEKAPI(VekStatus) vekiImageRamp_16u_C4R(uint16_t* dst, int32_t dstStride, VekImageSize roi, float offset,
    float slope, VekRampAxis axis);
VEKAPI(VekStatus) vekiImageRamp_16u_AC4R(uint16_t* dst, int32_t dstStride, VekImageSize roi, float offset,
    float slope, VekRampAxis axis);
VEKAPI(VekStatus) vekiImageRamp_16s_C1R(int16_t* dst, int32_t dstStride, VekImageSize roi, float offset,
    float slope, VekRampAxis axis);
VEKAPI(VekStatus) vekiImageRamp_16s_C3R(int16_t* dst, int32_t dstStride, VekImageSize roi, float offset,
    float slope, VekRampAxis axis);
VEKAPI(VekStatus) vekiImageRamp_16s_C4R(int16_t* dst, int32_t dstStride, VekImageSize roi, float offset,
    float slope, VekRampAxis axis);
VEKAPI(VekStatus) vekiImageRamp_16s_AC4R(int16_t* dst, int32_t dstStride, VekImageSize roi, float offset,
    float slope, VekRampAxis axis);
VEKAPI(VekStatus) vekiImageRamp_32f_C1R(float* dst, int32_t dstStride, VekImageSize roi, float offset,
    float slope, VekRampAxis axis);
VEKAPI(VekStatus) vekiImageRamp_32f_C3R(float* dst, int32_t dstStride, VekImageSize roi, float offset,
    float slope, VekRampAxis axis);
VEKAPI(VekStatus) vekiImageRamp_32f_C4R(float* dst, int32_t dstStride, VekImageSize roi, float offset,
    float slope, VekRampAxis axis);
VEKAPI(VekStatus) vekiImageRamp_32f_AC4R(float* dst, int32_t dstStride, VekImageSize roi, float offset,
    float slope, VekRampAxis axis);

#endif
