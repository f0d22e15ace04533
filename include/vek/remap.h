/* Remapping: two maps say for each pixel of the destination which point of the source it shows. Any distortion that can
   be written into maps can be made or undone so.

   `src` and `srcSize` are the whole source image, whose pixels have their centres at whole coordinates. Points in
   `srcRoi`, its last row and column included, are interpolated, also from pixels beside the region; where a point lies
   elsewhere, if only by a rounding, or is not a number, the destination keeps its pixel. So limit places that are
   computed, such as those of a quarter turn or an enlargement, to the region. The maps are as large as the destination.

   Methods are vekInterpNearest, vekInterpLinear, vekInterpCubicLagrange, vekInterpCubic (the Catmull-Rom spline) and
   vekInterpLanczos (three lobes); for small images Lanczos gives way to vekInterpCubicLagrange, that and vekInterpCubic
   to linear, and linear to nearest. With vekInterpSmoothEdgeFlag, points up to a pixel beside the region blend its edge
   into what the destination holds. Without the flag, vekInterpLinear rounds 8u down: a picture gets half a level darker
   each time.

   vekStatusRoiOutsideImageWarning tells that the region lies outside the image and nothing was done. */
#ifndef VEK_REMAP_H
#define VEK_REMAP_H

#include "types.h"

VEKAPI(VekStatus) vekiRemap_16s_AC4R(const int16_t* src, VekImageSize srcSize, int32_t srcStride, VekImageRect srcRoi,
    const float* xMap, int32_t xMapStride, const float* yMap, int32_t yMapStride, int16_t* dst, int32_t dstStride,
    VekImageSize dstSize, int32_t interpolation);
VEKAPI(VekStatus) vekiRemap_16s_C1R(const int16_t* src, VekImageSize srcSize, int32_t srcStride, VekImageRect srcRoi,
    const float* xMap, int32_t xMapStride, const float* yMap, int32_t yMapStride, int16_t* dst, int32_t dstStride,
    VekImageSize dstSize, int32_t interpolation);
VEKAPI(VekStatus) vekiRemap_16s_C3R(const int16_t* src, VekImageSize srcSize, int32_t srcStride, VekImageRect srcRoi,
    const float* xMap, int32_t xMapStride, const float* yMap, int32_t yMapStride, int16_t* dst, int32_t dstStride,
    VekImageSize dstSize, int32_t interpolation);
VEKAPI(VekStatus) vekiRemap_16s_C4R(const int16_t* src, VekImageSize srcSize, int32_t srcStride, VekImageRect srcRoi,
    const float* xMap, int32_t xMapStride, const float* yMap, int32_t yMapStride, int16_t* dst, int32_t dstStride,
    VekImageSize dstSize, int32_t interpolation);
VEKAPI(VekStatus) vekiRemap_16u_AC4R(const uint16_t* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, const float* xMap, int32_t xMapStride, const float* yMap, int32_t yMapStride, uint16_t* dst,
    int32_t dstStride, VekImageSize dstSize, int32_t interpolation);
VEKAPI(VekStatus) vekiRemap_16u_C1R(const uint16_t* src, VekImageSize srcSize, int32_t srcStride, VekImageRect srcRoi,
    const float* xMap, int32_t xMapStride, const float* yMap, int32_t yMapStride, uint16_t* dst, int32_t dstStride,
    VekImageSize dstSize, int32_t interpolation);
VEKAPI(VekStatus) vekiRemap_16u_C3R(const uint16_t* src, VekImageSize srcSize, int32_t srcStride, VekImageRect srcRoi,
    const float* xMap, int32_t xMapStride, const float* yMap, int32_t yMapStride, uint16_t* dst, int32_t dstStride,
    VekImageSize dstSize, int32_t interpolation);
VEKAPI(VekStatus) vekiRemap_16u_C4R(const uint16_t* src, VekImageSize srcSize, int32_t srcStride, VekImageRect srcRoi,
    const float* xMap, int32_t xMapStride, const float* yMap, int32_t yMapStride, uint16_t* dst, int32_t dstStride,
    VekImageSize dstSize, int32_t interpolation);
VEKAPI(VekStatus) vekiRemap_32f_AC4R(const float* src, VekImageSize srcSize, int32_t srcStride, VekImageRect srcRoi,
    const float* xMap, int32_t xMapStride, const float* yMap, int32_t yMapStride, float* dst, int32_t dstStride,
    VekImageSize dstSize, int32_t interpolation);
VEKAPI(VekStatus) vekiRemap_32f_C1R(const float* src, VekImageSize srcSize, int32_t srcStride, VekImageRect srcRoi,
    const float* xMap, int32_t xMapStride, const float* yMap, int32_t yMapStride, float* dst, int32_t dstStride,
    VekImageSize dstSize, int32_t interpolation);
VEKAPI(VekStatus) vekiRemap_32f_C3R(const float* src, VekImageSize srcSize, int32_t srcStride, VekImageRect srcRoi,
    const float* xMap, int32_t xMapStride, const float* yMap, int32_t yMapStride, float* dst, int32_t dstStride,
    VekImageSize dstSize, int32_t interpolation);
VEKAPI(VekStatus) vekiRemap_32f_C4R(const float* src, VekImageSize srcSize, int32_t srcStride, VekImageRect srcRoi,
    const float* xMap, int32_t xMapStride, const float* yMap, int32_t yMapStride, float* dst, int32_t dstStride,
    VekImageSize dstSize, int32_t interpolation);
VEKAPI(VekStatus) vekiRemap_64f_AC4R(const double* src, VekImageSize srcSize, int32_t srcStride, VekImageRect srcRoi,
    const double* xMap, int32_t xMapStride, const double* yMap, int32_t yMapStride, double* dst, int32_t dstStride,
    VekImageSize dstSize, int32_t interpolation);
VEKAPI(VekStatus) vekiRemap_64f_C1R(const double* src, VekImageSize srcSize, int32_t srcStride, VekImageRect srcRoi,
    const double* xMap, int32_t xMapStride, const double* yMap, int32_t yMapStride, double* dst, int32_t dstStride,
    VekImageSize dstSize, int32_t interpolation);
VEKAPI(VekStatus) vekiRemap_64f_C3R(const double* src, VekImageSize srcSize, int32_t srcStride, VekImageRect srcRoi,
    const double* xMap, int32_t xMapStride, const double* yMap, int32_t yMapStride, double* dst, int32_t dstStride,
    VekImageSize dstSize, int32_t interpolation);
VEKAPI(VekStatus) vekiRemap_64f_C4R(const double* src, VekImageSize srcSize, int32_t srcStride, VekImageRect srcRoi,
    const double* xMap, int32_t xMapStride, const double* yMap, int32_t yMapStride, double* dst, int32_t dstStride,
    VekImageSize dstSize, int32_t interpolation);
VEKAPI(VekStatus) vekiRemap_8u_AC4R(const uint8_t* src, VekImageSize srcSize, int32_t srcStride, VekImageRect srcRoi,
    const float* xMap, int32_t xMapStride, const float* yMap, int32_t yMapStride, uint8_t* dst, int32_t dstStride,
    VekImageSize dstSize, int32_t interpolation);
VEKAPI(VekStatus) vekiRemap_8u_C1R(const uint8_t* src, VekImageSize srcSize, int32_t srcStride, VekImageRect srcRoi,
    const float* xMap, int32_t xMapStride, const float* yMap, int32_t yMapStride, uint8_t* dst, int32_t dstStride,
    VekImageSize dstSize, int32_t interpolation);
VEKAPI(VekStatus) vekiRemap_8u_C3R(const uint8_t* src, VekImageSize srcSize, int32_t srcStride, VekImageRect srcRoi,
    const float* xMap, int32_t xMapStride, const float* yMap, int32_t yMapStride, uint8_t* dst, int32_t dstStride,
    VekImageSize dstSize, int32_t interpolation);
VEKAPI(VekStatus) vekiRemap_8u_C4R(const uint8_t* src, VekImageSize srcSize, int32_t srcStride, VekImageRect srcRoi,
    const float* xMap, int32_t xMapStride, const float* yMap, int32_t yMapStride, uint8_t* dst, int32_t dstStride,
    VekImageSize dstSize, int32_t interpolation);

#endif
