/* Affine and perspective warps, tile by tile.

   1. A size query tells how large the spec and the buffer for its initialisation are.
   2. An initialisation fills the spec for one transform, one method and one element type and layout. Where it is
      refused, what the spec held before may be lost.
   3. vekiWarpGetBufferSize tells how large the work buffer of a tile is.
   4. The method's operation makes one tile of the destination: `dst` is the tile's first pixel, `dstOffset` its place
      in the destination. Tiles may come in any order and from several threads, each with a work buffer of its own; the
      spec is only read.

   Pixels have their centres at whole coordinates. The source ends at the centres of its outermost pixels, with a
   constant border and vekInterpNearest half a pixel further. A transform maps points from the source to the destination
   or the other way, as its direction says. Sources need 2 x 2 pixels or more.

   Borders are constant, replicated, from memory or unchanged; the last two leave the destination as it is where a pixel
   has no source, and can smooth the edge of the picture there. Only vekBorderUnchanged takes flags for sides in memory;
   on these, and on all with vekBorderFromMemory, cubic warps read one pixel beyond the source.

   A spec may begin at any address. It holds none itself, so it may then be moved, but only by multiples of 16 bytes.
   vekStatusNoDestinationOverlapWarning tells that no pixel of the destination, or of a tile, has a source. */
#ifndef VEK_WARP_H
#define VEK_WARP_H

#include "types.h"

typedef struct VekWarpSpec VekWarpSpec;

/* Which way the caller's transform maps. */
typedef int32_t VekTransformDirection;
enum { vekMapSrcToDst = 0, vekMapDstToSrc = 1 };

typedef int32_t VekWarpKind;
enum { vekWarpKindAffine = 0, vekWarpKindPerspective = 1 };

/* --- Transforms ---
   An affine matrix maps (x, y) to (c00 x + c01 y + c02, c10 x + c11 y + c12); a perspective one divides both by
   c20 x + c21 y + c22. The corners of a rectangle and their images go clockwise from the top left one, its last row and
   column included. */

/* The quadrangle that a rectangle becomes, and the box around it. Both are written also with
   vekStatusSingularTransform, which tells that the quadrangle is not convex. */
VEKAPI(VekStatus) vekiGetAffineBound(VekImageRect srcRoi, double bound[2][2], const double coeffs[2][3]);
VEKAPI(VekStatus) vekiGetAffineQuad(VekImageRect srcRoi, double quad[4][2], const double coeffs[2][3]);
VEKAPI(VekStatus) vekiGetPerspectiveBound(VekImageRect srcRoi, double bound[2][2], const double coeffs[3][3]);
VEKAPI(VekStatus) vekiGetPerspectiveQuad(VekImageRect srcRoi, double quad[4][2], const double coeffs[3][3]);

/* The transform that maps a rectangle onto a quadrangle. The affine one takes its first three corners, with
   vekStatusNotParallelogramWarning where the fourth lies elsewhere. */
VEKAPI(VekStatus) vekiGetAffineTransform(VekImageRect srcRoi, const double quad[4][2], double coeffs[2][3]);
VEKAPI(VekStatus) vekiGetPerspectiveTransform(VekImageRect srcRoi, const double quad[4][2], double coeffs[3][3]);

/* The affine matrix that turns counter-clockwise by `angle` degrees and then shifts, and the shift with which the turn
   leaves a point in its place. */
VEKAPI(VekStatus) vekiGetRotateShift(double xCenter, double yCenter, double angle, double* xShift, double* yShift);
VEKAPI(VekStatus) vekiGetRotateTransform(double angle, double xShift, double yShift, double coeffs[2][3]);

/* --- Sizes and initialisations ---
   `borderValue` has a value for each channel; only the constant border needs it. `smoothEdge` other than 0 blends the
   slanted edges of the picture with the background, for the borders from memory and unchanged, but not across the sides
   of a tile: make the picture in one piece, or take the constant border, with which linear and cubic edges are smooth
   anyway. The cubic method has the two parameters of its family: 0 and 0.5 is the Catmull-Rom spline, 1 and 0 the
   B-spline. */
VEKAPI(VekStatus) vekiWarpAffineGetSize(VekImageSize srcSize, VekImageSize dstSize, VekElementType elementType,
    const double coeffs[2][3], VekInterpolationMethod interpolation, VekTransformDirection direction,
    VekBorderMode borderMode, int32_t* specSize, int32_t* initBufferSize);
VEKAPI(VekStatus) vekiWarpAffineCubicInit(VekImageSize srcSize, VekImageSize dstSize, VekElementType elementType,
    const double coeffs[2][3], VekTransformDirection direction, int32_t channelCount, double valueB, double valueC,
    VekBorderMode borderMode, const double* borderValue, int32_t smoothEdge, VekWarpSpec* spec, uint8_t* initBuffer);
VEKAPI(VekStatus) vekiWarpAffineLinearInit(VekImageSize srcSize, VekImageSize dstSize, VekElementType elementType,
    const double coeffs[2][3], VekTransformDirection direction, int32_t channelCount, VekBorderMode borderMode,
    const double* borderValue, int32_t smoothEdge, VekWarpSpec* spec);
VEKAPI(VekStatus) vekiWarpAffineNearestInit(VekImageSize srcSize, VekImageSize dstSize, VekElementType elementType,
    const double coeffs[2][3], VekTransformDirection direction, int32_t channelCount, VekBorderMode borderMode,
    const double* borderValue, int32_t smoothEdge, VekWarpSpec* spec);

/* `srcRoi` is the region of the source that is warped. Its first pixel is the operations' `src`, but transforms count
   from the first of the whole source. Beside the region the destination stays as it is, whatever the border. The region
   with both coordinates -1073741824 and both lengths 2147483647 stands for the whole source, borders included.

   vekStatusSingularTransform also tells that c22 is 0, where the horizon leads through the point (0, 0), or that the
   product of a quarter turn's two coefficients lies within 1e-10 of 0: scale them so that c22 is 1. It tells, too, that
   the horizon crosses the region, or the destination where the border is replicated, and for the whole source with a
   constant border that it lies beside the source by no more than 0.5, 1 or 2 pixels (nearest, linear, cubic). A road
   seen from above needs a region below the horizon, or vekiWarpQuad... */
VEKAPI(VekStatus) vekiWarpPerspectiveCubicInit(VekImageSize srcSize, VekImageRect srcRoi, VekImageSize dstSize,
    VekElementType elementType, const double coeffs[3][3], VekTransformDirection direction, int32_t channelCount,
    double valueB, double valueC, VekBorderMode borderMode, const double* borderValue, int32_t smoothEdge,
    VekWarpSpec* spec, uint8_t* initBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveGetSize(VekImageSize srcSize, VekImageRect srcRoi, VekImageSize dstSize,
    VekElementType elementType, const double coeffs[3][3], VekInterpolationMethod interpolation,
    VekTransformDirection direction, VekBorderMode borderMode, int32_t* specSize, int32_t* initBufferSize);
VEKAPI(VekStatus) vekiWarpPerspectiveLinearInit(VekImageSize srcSize, VekImageRect srcRoi, VekImageSize dstSize,
    VekElementType elementType, const double coeffs[3][3], VekTransformDirection direction, int32_t channelCount,
    VekBorderMode borderMode, const double* borderValue, int32_t smoothEdge, VekWarpSpec* spec);
VEKAPI(VekStatus) vekiWarpPerspectiveNearestInit(VekImageSize srcSize, VekImageRect srcRoi, VekImageSize dstSize,
    VekElementType elementType, const double coeffs[3][3], VekTransformDirection direction, int32_t channelCount,
    VekBorderMode borderMode, const double* borderValue, int32_t smoothEdge, VekWarpSpec* spec);

/* The same for a transform that maps one quadrangle onto another. Only what lies in the quadrangle is warped. Borders
   are from memory or unchanged, without flags for sides. Smooth edges are those of the whole source: a quadrangle
   within it has sharp ones, and so has one that reaches beyond it, if only by a rounding, or with vekInterpCubic and
   vekBorderUnchanged to its outermost pixels. */
VEKAPI(VekStatus) vekiWarpQuadCubicInit(VekImageSize srcSize, const double srcQuad[4][2], VekImageSize dstSize,
    const double dstQuad[4][2], VekWarpKind transform, VekElementType elementType, int32_t channelCount, double valueB,
    double valueC, VekBorderMode borderMode, const double* borderValue, int32_t smoothEdge, VekWarpSpec* spec,
    uint8_t* initBuffer);
VEKAPI(VekStatus) vekiWarpQuadGetSize(VekImageSize srcSize, const double srcQuad[4][2], VekImageSize dstSize,
    const double dstQuad[4][2], VekWarpKind transform, VekElementType elementType, VekInterpolationMethod interpolation,
    VekBorderMode borderMode, int32_t* specSize, int32_t* initBufferSize);
VEKAPI(VekStatus) vekiWarpQuadLinearInit(VekImageSize srcSize, const double srcQuad[4][2], VekImageSize dstSize,
    const double dstQuad[4][2], VekWarpKind transform, VekElementType elementType, int32_t channelCount,
    VekBorderMode borderMode, const double* borderValue, int32_t smoothEdge, VekWarpSpec* spec);
VEKAPI(VekStatus) vekiWarpQuadNearestInit(VekImageSize srcSize, const double srcQuad[4][2], VekImageSize dstSize,
    const double dstQuad[4][2], VekWarpKind transform, VekElementType elementType, int32_t channelCount,
    VekBorderMode borderMode, const double* borderValue, int32_t smoothEdge, VekWarpSpec* spec);

/* The bytes of the work buffer for a tile of `dstSize`. */
VEKAPI(VekStatus) vekiWarpGetBufferSize(const VekWarpSpec* spec, VekImageSize dstSize, int32_t* bufferSize);

/* --- Operations ---
   The perspective operations take affine specs too. */

/* Each pixel is a copy of the source pixel nearest to its point. Of two that are equally near it is the second, but for
   roundings: these differ from tile to tile. Pictures that are only shifted, mirrored or turned by quarters keep all
   their pixels. */
VEKAPI(VekStatus) vekiWarpAffineNearest_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineNearest_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineNearest_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineNearest_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineNearest_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineNearest_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineNearest_32f_C1R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineNearest_32f_C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineNearest_32f_C4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineNearest_64f_C1R(const double* src, int32_t srcStride, double* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineNearest_64f_C3R(const double* src, int32_t srcStride, double* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineNearest_64f_C4R(const double* src, int32_t srcStride, double* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineNearest_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineNearest_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineNearest_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveNearest_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveNearest_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveNearest_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveNearest_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveNearest_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveNearest_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveNearest_32f_C1R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveNearest_32f_C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveNearest_32f_C4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveNearest_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveNearest_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveNearest_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);

/* Between the four nearest pixels. */
VEKAPI(VekStatus) vekiWarpAffineLinear_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineLinear_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineLinear_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineLinear_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineLinear_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineLinear_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineLinear_32f_C1R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineLinear_32f_C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineLinear_32f_C4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineLinear_64f_C1R(const double* src, int32_t srcStride, double* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineLinear_64f_C3R(const double* src, int32_t srcStride, double* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineLinear_64f_C4R(const double* src, int32_t srcStride, double* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineLinear_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineLinear_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineLinear_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveLinear_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveLinear_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveLinear_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveLinear_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveLinear_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveLinear_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveLinear_32f_C1R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveLinear_32f_C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveLinear_32f_C4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveLinear_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveLinear_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveLinear_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);

/* Between sixteen pixels. */
VEKAPI(VekStatus) vekiWarpAffineCubic_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineCubic_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineCubic_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineCubic_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineCubic_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineCubic_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineCubic_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineCubic_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineCubic_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineCubic_32f_C1R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize roi, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineCubic_32f_C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize roi, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineCubic_32f_C4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize roi, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineCubic_64f_C1R(const double* src, int32_t srcStride, double* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize roi, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineCubic_64f_C3R(const double* src, int32_t srcStride, double* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize roi, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpAffineCubic_64f_C4R(const double* src, int32_t srcStride, double* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize roi, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveCubic_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveCubic_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveCubic_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveCubic_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveCubic_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveCubic_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveCubic_32f_C1R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveCubic_32f_C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveCubic_32f_C4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveCubic_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveCubic_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWarpPerspectiveCubic_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer);

#endif
