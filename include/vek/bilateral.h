/* The bilateral filter: takes noise out of 8u and 32f images with one or three channels, and keeps their edges. Each
   pixel becomes a weighted mean of the disc around it, where pixels count the less, the further away they are and the
   more their colour differs. */
#ifndef VEK_BILATERAL_H
#define VEK_BILATERAL_H

#include "types.h"

typedef int32_t VekBilateralKind;
enum { vekBilateralGaussian = 100 };

/* The filter's kind is vekBilateralGaussian, its distance of colours vekNormKindL1, the element type vekElement8u or
   vekElement32f. The query tells the sizes of the spec and, for images of this size, of the work buffer. The variances
   are those of the difference in colour, summed over the channels, and of the distance in pixels; they are not checked,
   and must be above 0. A spec serves images of any size, and any number of threads.
   Refuses null pointers, empty images, radii below 1 (vekStatusInvalidMask), other kinds and distances
   (vekStatusCombinationNotImplemented), types and channels, and sizes beyond 31 bits (vekStatusInvalidSize). */
typedef struct VekBilateralSpec VekBilateralSpec;
VEKAPI(VekStatus) vekiFilterBilateralBorderGetBufferSize(VekBilateralKind filterKind,
    VekImageSize roi, int32_t radius, VekElementType elementType, int32_t channelCount,
    VekNormKind distanceMethod, int32_t* specSize, int32_t* bufferSize);
VEKAPI(VekStatus) vekiFilterBilateralBorderInit(VekBilateralKind filterKind, VekImageSize roi,
    int32_t radius, VekElementType elementType, int32_t channelCount, VekNormKind distanceMethod,
    float intensityVariance, float spatialVariance, VekBilateralSpec* spec);

/* Filters an image, also in place. The border mode is vekBorderConstant, where a null pointer stands for 0,
   vekBorderReplicate or vekBorderFromMemory, with flags for single sides. Each thread needs a work buffer of its own.
   Refuses null pointers, empty images, other modes (vekStatusBadBorderType), and specs of another kind, type or number
   of channels. */
VEKAPI(VekStatus) vekiFilterBilateralBorder_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekBorderMode borderMode, const float* borderValue,
    const VekBilateralSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBilateralBorder_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekBorderMode borderMode, const float* borderValue,
    const VekBilateralSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBilateralBorder_8u_C1R(const uint8_t* src, int32_t srcStride,
    uint8_t* dst, int32_t dstStride, VekImageSize roi, VekBorderMode borderMode,
    const uint8_t* borderValue, const VekBilateralSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterBilateralBorder_8u_C3R(const uint8_t* src, int32_t srcStride,
    uint8_t* dst, int32_t dstStride, VekImageSize roi, VekBorderMode borderMode,
    const uint8_t* borderValue, const VekBilateralSpec* spec, uint8_t* workBuffer);

#endif
