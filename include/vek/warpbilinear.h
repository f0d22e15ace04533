/* Bilinear warps: a rectangle of the source becomes a quadrangle of the destination, whose sides are divided evenly.

   The transform maps (x, y) to (c00 xy + c01 x + c02 y + c03, c10 xy + c11 x + c12 y + c13). Pixels have their centres
   at whole coordinates. `src` and `dst` are the first pixels of whole images; `srcRoi` is the part of the source that
   is shown, `dstRoi` the part of the destination that may change. Pixels that show no source stay as they are.

   Methods are vekInterpNearest, vekInterpLinear and vekInterpCubicLagrange. With vekInterpSmoothEdgeFlag the slanted
   edges of the picture are blended with the background. Where the transform has a product of x and y, and in all of
   vekiWarpBilinearQuad_*, vekInterpLinear rounds 8u down: a picture gets half a level darker each time. There
   vekInterpNearest also shows the even one of two pixels that are equally near: shifted by half a pixel, a picture
   loses every other column. Warnings: vekStatusRoiOutsideImageWarning tells that `srcRoi` lies outside the image,
   vekStatusNoDestinationOverlapWarning that `dstRoi` has nothing of the picture; nothing is done then. */
#ifndef VEK_WARPBILINEAR_H
#define VEK_WARPBILINEAR_H

#include "types.h"
#include "warp.h"

/* --- Transforms --- */

/* The quadrangle that a rectangle becomes, clockwise from the top left corner, and the box around it. Both are written
   also with vekStatusSingularTransform, which tells that the quadrangle is not convex. */
VEKAPI(VekStatus) vekiGetBilinearBound(VekImageRect srcRoi, double bound[2][2], const double coeffs[2][4]);
VEKAPI(VekStatus) vekiGetBilinearQuad(VekImageRect srcRoi, double quad[4][2], const double coeffs[2][4]);

/* The transform that maps a rectangle onto a quadrangle. */
VEKAPI(VekStatus) vekiGetBilinearTransform(VekImageRect srcRoi, const double quad[4][2], double coeffs[2][4]);

/* --- Sizes of work buffers --- */

VEKAPI(VekStatus) vekiWarpBilinearGetBufferSize(VekImageSize srcSize, VekImageRect srcRoi, VekImageRect dstRoi,
    VekTransformDirection direction, const double coeffs[2][4], VekInterpolationMethod interpolation,
    int32_t* bufferSize);
VEKAPI(VekStatus) vekiWarpBilinearQuadGetBufferSize(VekImageSize srcSize, VekImageRect srcRoi,
    const double srcQuad[4][2], VekImageRect dstRoi, const double dstQuad[4][2], VekInterpolationMethod interpolation,
    int32_t* bufferSize);

/* --- Warps from the source to the destination ---
   Where the transform has no product of x and y, vekInterpCubic (the Catmull-Rom spline) is a method too. */

VEKAPI(VekStatus) vekiWarpBilinear_16u_C1R(const uint16_t* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, uint16_t* dst, int32_t dstStride, VekImageRect dstRoi, const double coeffs[2][4],
    VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpBilinear_16u_C3R(const uint16_t* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, uint16_t* dst, int32_t dstStride, VekImageRect dstRoi, const double coeffs[2][4],
    VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpBilinear_16u_C4R(const uint16_t* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, uint16_t* dst, int32_t dstStride, VekImageRect dstRoi, const double coeffs[2][4],
    VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpBilinear_32f_C1R(const float* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, float* dst, int32_t dstStride, VekImageRect dstRoi, const double coeffs[2][4],
    VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpBilinear_32f_C3R(const float* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, float* dst, int32_t dstStride, VekImageRect dstRoi, const double coeffs[2][4],
    VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpBilinear_32f_C4R(const float* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, float* dst, int32_t dstStride, VekImageRect dstRoi, const double coeffs[2][4],
    VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpBilinear_8u_C1R(const uint8_t* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, uint8_t* dst, int32_t dstStride, VekImageRect dstRoi, const double coeffs[2][4],
    VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpBilinear_8u_C3R(const uint8_t* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, uint8_t* dst, int32_t dstStride, VekImageRect dstRoi, const double coeffs[2][4],
    VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpBilinear_8u_C4R(const uint8_t* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, uint8_t* dst, int32_t dstStride, VekImageRect dstRoi, const double coeffs[2][4],
    VekInterpolationMethod interpolation, uint8_t* workBuffer);

/* --- Warps by the transform from the destination to the source ---
   They have no smooth edge; the flag does nothing. */

VEKAPI(VekStatus) vekiWarpBilinearBack_16u_C1R(const uint16_t* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, uint16_t* dst, int32_t dstStride, VekImageRect dstRoi, const double coeffs[2][4],
    VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpBilinearBack_16u_C3R(const uint16_t* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, uint16_t* dst, int32_t dstStride, VekImageRect dstRoi, const double coeffs[2][4],
    VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpBilinearBack_16u_C4R(const uint16_t* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, uint16_t* dst, int32_t dstStride, VekImageRect dstRoi, const double coeffs[2][4],
    VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpBilinearBack_32f_C1R(const float* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, float* dst, int32_t dstStride, VekImageRect dstRoi, const double coeffs[2][4],
    VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpBilinearBack_32f_C3R(const float* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, float* dst, int32_t dstStride, VekImageRect dstRoi, const double coeffs[2][4],
    VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpBilinearBack_32f_C4R(const float* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, float* dst, int32_t dstStride, VekImageRect dstRoi, const double coeffs[2][4],
    VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpBilinearBack_8u_C1R(const uint8_t* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, uint8_t* dst, int32_t dstStride, VekImageRect dstRoi, const double coeffs[2][4],
    VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpBilinearBack_8u_C3R(const uint8_t* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, uint8_t* dst, int32_t dstStride, VekImageRect dstRoi, const double coeffs[2][4],
    VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpBilinearBack_8u_C4R(const uint8_t* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, uint8_t* dst, int32_t dstStride, VekImageRect dstRoi, const double coeffs[2][4],
    VekInterpolationMethod interpolation, uint8_t* workBuffer);

/* --- Warps from one quadrangle to another ---
   Corners go to corners in their order. */

VEKAPI(VekStatus) vekiWarpBilinearQuad_16u_C1R(const uint16_t* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, const double srcQuad[4][2], uint16_t* dst, int32_t dstStride, VekImageRect dstRoi,
    const double dstQuad[4][2], VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpBilinearQuad_16u_C3R(const uint16_t* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, const double srcQuad[4][2], uint16_t* dst, int32_t dstStride, VekImageRect dstRoi,
    const double dstQuad[4][2], VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpBilinearQuad_16u_C4R(const uint16_t* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, const double srcQuad[4][2], uint16_t* dst, int32_t dstStride, VekImageRect dstRoi,
    const double dstQuad[4][2], VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpBilinearQuad_32f_C1R(const float* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, const double srcQuad[4][2], float* dst, int32_t dstStride, VekImageRect dstRoi,
    const double dstQuad[4][2], VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpBilinearQuad_32f_C3R(const float* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, const double srcQuad[4][2], float* dst, int32_t dstStride, VekImageRect dstRoi,
    const double dstQuad[4][2], VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpBilinearQuad_32f_C4R(const float* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, const double srcQuad[4][2], float* dst, int32_t dstStride, VekImageRect dstRoi,
    const double dstQuad[4][2], VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpBilinearQuad_8u_C1R(const uint8_t* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, const double srcQuad[4][2], uint8_t* dst, int32_t dstStride, VekImageRect dstRoi,
    const double dstQuad[4][2], VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpBilinearQuad_8u_C3R(const uint8_t* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, const double srcQuad[4][2], uint8_t* dst, int32_t dstStride, VekImageRect dstRoi,
    const double dstQuad[4][2], VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpBilinearQuad_8u_C4R(const uint8_t* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, const double srcQuad[4][2], uint8_t* dst, int32_t dstStride, VekImageRect dstRoi,
    const double dstQuad[4][2], VekInterpolationMethod interpolation, uint8_t* workBuffer);

#endif
