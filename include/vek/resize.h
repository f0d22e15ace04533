/* Resize, tile by tile.

   1. vekiResizeGetSize_... tells how large the spec and the buffer for its initialisation are.
   2. An initialisation fills the spec for one source size, one destination size and one method. It needs the buffer
      only while it runs.
   3. vekiResizeGetBufferSize_... tells how large the work buffer of a tile is.
   4. The method's operation makes one tile of the destination. Tiles may come in any order and from several threads,
      each with a work buffer of its own; the spec is only read.

   Destination column x shows the source at (x + 0.5) * srcWidth / dstWidth - 0.5, where whole numbers are the centres
   of pixels; so do rows.

   Marks for no data, such as -3.4028235e38 in an elevation model, stay finite. A pixel that they reach lies far beyond
   any height, but may be another number than the mark.

   A spec may begin at any address. It holds none, so it may then be moved by multiples of 64 bytes. A width or height
   of 0 does nothing and returns vekStatusEmptyRegionWarning, also where a size was asked for, which stays unwritten; in
   vekiResizeGetSrcRoi_..., vekiResizeFilter* and vekiResizeYCbCr422* it is an error. */
#ifndef VEK_RESIZE_H
#define VEK_RESIZE_H

#include "types.h"

typedef struct VekResizeSpec VekResizeSpec;

/* The bytes of a spec and of the buffer for its initialisation. `antialiasing` other than 0 asks for the filters that
   widen where the image shrinks: linear, cubic and Lanczos. Linear needs a source of 2 x 2 pixels or more, cubic and
   Lanczos of 4 x 4, super-sampling one no smaller than the destination; 64f has linear alone. */
VEKAPI(VekStatus) vekiResizeGetSize_8u(VekImageSize srcSize, VekImageSize dstSize, VekInterpolationMethod interpolation,
    int32_t antialiasing, int32_t* specSize, int32_t* initBufferSize);
VEKAPI(VekStatus) vekiResizeGetSize_16u(VekImageSize srcSize, VekImageSize dstSize,
    VekInterpolationMethod interpolation, int32_t antialiasing, int32_t* specSize, int32_t* initBufferSize);
VEKAPI(VekStatus) vekiResizeGetSize_16s(VekImageSize srcSize, VekImageSize dstSize,
    VekInterpolationMethod interpolation, int32_t antialiasing, int32_t* specSize, int32_t* initBufferSize);
VEKAPI(VekStatus) vekiResizeGetSize_32f(VekImageSize srcSize, VekImageSize dstSize,
    VekInterpolationMethod interpolation, int32_t antialiasing, int32_t* specSize, int32_t* initBufferSize);
VEKAPI(VekStatus) vekiResizeGetSize_64f(VekImageSize srcSize, VekImageSize dstSize,
    VekInterpolationMethod interpolation, int32_t antialiasing, int32_t* specSize, int32_t* initBufferSize);

/* Nearest: each destination pixel is a copy of one source pixel, to the last bit: the 32f operations serve labels of 32
   bits, too. Of two pixels that are equally near, the left or upper one is taken. */
VEKAPI(VekStatus) vekiResizeNearestInit_8u(VekImageSize srcSize, VekImageSize dstSize, VekResizeSpec* spec);
VEKAPI(VekStatus) vekiResizeNearestInit_16u(VekImageSize srcSize, VekImageSize dstSize, VekResizeSpec* spec);
VEKAPI(VekStatus) vekiResizeNearestInit_16s(VekImageSize srcSize, VekImageSize dstSize, VekResizeSpec* spec);
VEKAPI(VekStatus) vekiResizeNearestInit_32f(VekImageSize srcSize, VekImageSize dstSize, VekResizeSpec* spec);

/* Linear: between the two nearest rows and columns. The 8u, 16-bit and 32f, and 64f operations each need a spec from
   their own initialisation. */
VEKAPI(VekStatus) vekiResizeLinearInit_8u(VekImageSize srcSize, VekImageSize dstSize, VekResizeSpec* spec);
VEKAPI(VekStatus) vekiResizeLinearInit_16u(VekImageSize srcSize, VekImageSize dstSize, VekResizeSpec* spec);
VEKAPI(VekStatus) vekiResizeLinearInit_16s(VekImageSize srcSize, VekImageSize dstSize, VekResizeSpec* spec);
VEKAPI(VekStatus) vekiResizeLinearInit_32f(VekImageSize srcSize, VekImageSize dstSize, VekResizeSpec* spec);
VEKAPI(VekStatus) vekiResizeLinearInit_64f(VekImageSize srcSize, VekImageSize dstSize, VekResizeSpec* spec);

/* Cubic: four rows and columns, weighted by the two-parameter family of Mitchell and Netravali. (0, 0.5) is the
   Catmull-Rom spline, (1, 0) the B-spline. */
VEKAPI(VekStatus) vekiResizeCubicInit_8u(VekImageSize srcSize, VekImageSize dstSize, float cubicB, float cubicC,
    VekResizeSpec* spec, uint8_t* initBuffer);
VEKAPI(VekStatus) vekiResizeCubicInit_16u(VekImageSize srcSize, VekImageSize dstSize, float cubicB, float cubicC,
    VekResizeSpec* spec, uint8_t* initBuffer);
VEKAPI(VekStatus) vekiResizeCubicInit_16s(VekImageSize srcSize, VekImageSize dstSize, float cubicB, float cubicC,
    VekResizeSpec* spec, uint8_t* initBuffer);
VEKAPI(VekStatus) vekiResizeCubicInit_32f(VekImageSize srcSize, VekImageSize dstSize, float cubicB, float cubicC,
    VekResizeSpec* spec, uint8_t* initBuffer);

/* Lanczos: `lobes` is 2 (four rows and columns) or 3 (six; the source must then be 6 x 6 pixels or more). The weights
   come from a table and are off by up to 5e-5, a few levels of 65,535. Antialiasing has exact ones, and is the same
   filter where the image grows. */
VEKAPI(VekStatus) vekiResizeLanczosInit_8u(VekImageSize srcSize, VekImageSize dstSize, uint32_t lobes,
    VekResizeSpec* spec, uint8_t* initBuffer);
VEKAPI(VekStatus) vekiResizeLanczosInit_16u(VekImageSize srcSize, VekImageSize dstSize, uint32_t lobes,
    VekResizeSpec* spec, uint8_t* initBuffer);
VEKAPI(VekStatus) vekiResizeLanczosInit_16s(VekImageSize srcSize, VekImageSize dstSize, uint32_t lobes,
    VekResizeSpec* spec, uint8_t* initBuffer);
VEKAPI(VekStatus) vekiResizeLanczosInit_32f(VekImageSize srcSize, VekImageSize dstSize, uint32_t lobes,
    VekResizeSpec* spec, uint8_t* initBuffer);

/* Super-sampling: the mean of the source area that a destination pixel covers. The destination is no larger than the
   source in either direction. One spec serves every element type. */
VEKAPI(VekStatus) vekiResizeSuperInit_8u(VekImageSize srcSize, VekImageSize dstSize, VekResizeSpec* spec);
VEKAPI(VekStatus) vekiResizeSuperInit_16u(VekImageSize srcSize, VekImageSize dstSize, VekResizeSpec* spec);
VEKAPI(VekStatus) vekiResizeSuperInit_16s(VekImageSize srcSize, VekImageSize dstSize, VekResizeSpec* spec);
VEKAPI(VekStatus) vekiResizeSuperInit_32f(VekImageSize srcSize, VekImageSize dstSize, VekResizeSpec* spec);

/* The filters that widen where the image shrinks, so that each source pixel counts. The size query is to be called with
   `antialiasing` set. One spec serves every element type. `valueB` and `valueC` are those of cubic, `lobes` is 2 or
   3. */
VEKAPI(VekStatus) vekiResizeAntialiasingCubicInit(VekImageSize srcSize, VekImageSize dstSize, float valueB,
    float valueC, VekResizeSpec* spec, uint8_t* initBuffer);
VEKAPI(VekStatus) vekiResizeAntialiasingLanczosInit(VekImageSize srcSize, VekImageSize dstSize, int32_t lobes,
    VekResizeSpec* spec, uint8_t* initBuffer);
VEKAPI(VekStatus) vekiResizeAntialiasingLinearInit(VekImageSize srcSize, VekImageSize dstSize, VekResizeSpec* spec,
    uint8_t* initBuffer);

/* The bytes of the work buffer for tiles up to the given size. */
VEKAPI(VekStatus) vekiResizeGetBufferSize_8u(const VekResizeSpec* spec, VekImageSize dstSize, int32_t channelCount,
    int32_t* bufferSize);
VEKAPI(VekStatus) vekiResizeGetBufferSize_16u(const VekResizeSpec* spec, VekImageSize dstSize, int32_t channelCount,
    int32_t* bufferSize);
VEKAPI(VekStatus) vekiResizeGetBufferSize_16s(const VekResizeSpec* spec, VekImageSize dstSize, int32_t channelCount,
    int32_t* bufferSize);
VEKAPI(VekStatus) vekiResizeGetBufferSize_32f(const VekResizeSpec* spec, VekImageSize dstSize, int32_t channelCount,
    int32_t* bufferSize);
VEKAPI(VekStatus) vekiResizeGetBufferSize_64f(const VekResizeSpec* spec, VekImageSize dstSize, int32_t channelCount,
    int32_t* bufferSize);

/* How far the method reads beyond the source region of a tile. */
VEKAPI(VekStatus) vekiResizeGetBorderSize_8u(const VekResizeSpec* spec, VekBorderWidths* borderSize);
VEKAPI(VekStatus) vekiResizeGetBorderSize_16u(const VekResizeSpec* spec, VekBorderWidths* borderSize);
VEKAPI(VekStatus) vekiResizeGetBorderSize_16s(const VekResizeSpec* spec, VekBorderWidths* borderSize);
VEKAPI(VekStatus) vekiResizeGetBorderSize_32f(const VekResizeSpec* spec, VekBorderWidths* borderSize);
VEKAPI(VekStatus) vekiResizeGetBorderSize_64f(const VekResizeSpec* spec, VekBorderWidths* borderSize);

/* The source pixel that the operations expect their `src` to point at, for the tile at `dstOffset`. */
VEKAPI(VekStatus) vekiResizeGetSrcOffset_8u(const VekResizeSpec* spec, VekImagePoint dstOffset,
    VekImagePoint* srcOffset);
VEKAPI(VekStatus) vekiResizeGetSrcOffset_16u(const VekResizeSpec* spec, VekImagePoint dstOffset,
    VekImagePoint* srcOffset);
VEKAPI(VekStatus) vekiResizeGetSrcOffset_16s(const VekResizeSpec* spec, VekImagePoint dstOffset,
    VekImagePoint* srcOffset);
VEKAPI(VekStatus) vekiResizeGetSrcOffset_32f(const VekResizeSpec* spec, VekImagePoint dstOffset,
    VekImagePoint* srcOffset);
VEKAPI(VekStatus) vekiResizeGetSrcOffset_64f(const VekResizeSpec* spec, VekImagePoint dstOffset,
    VekImagePoint* srcOffset);

/* The same, with the size of the source region from there to the last pixel that the tile's positions lie at; a side
   may be 0. A tile needs that region and, around it, the method's border. */
VEKAPI(VekStatus) vekiResizeGetSrcRoi_8u(const VekResizeSpec* spec, VekImageRect dstRoi, VekImagePoint* srcOffset,
    VekImageSize* srcSize);
VEKAPI(VekStatus) vekiResizeGetSrcRoi_16u(const VekResizeSpec* spec, VekImageRect dstRoi, VekImagePoint* srcOffset,
    VekImageSize* srcSize);
VEKAPI(VekStatus) vekiResizeGetSrcRoi_16s(const VekResizeSpec* spec, VekImageRect dstRoi, VekImagePoint* srcOffset,
    VekImageSize* srcSize);
VEKAPI(VekStatus) vekiResizeGetSrcRoi_32f(const VekResizeSpec* spec, VekImageRect dstRoi, VekImagePoint* srcOffset,
    VekImageSize* srcSize);
VEKAPI(VekStatus) vekiResizeGetSrcRoi_64f(const VekResizeSpec* spec, VekImageRect dstRoi, VekImagePoint* srcOffset,
    VekImageSize* srcSize);

/* The operations write the tile of `dstSize` pixels whose first pixel lies at `dstOffset` in the whole destination;
   `dst` points at that pixel. `src` points at the source pixel that vekiResizeGetSrcOffset_... names; the rest of the
   source image must lie around it. A tile that reaches past the destination's right or lower edge is clipped, and one
   larger than the destination returns vekStatusRegionClippedWarning as well.

   `borderMode` is vekBorderReplicate, with any of the flags for sides whose pixels are in memory, or
   vekBorderFromMemory. It says what lies beyond the whole source, and is the same for every tile. `borderValue` is not
   read and may be null. Integer results are rounded in the thread's rounding mode, but for 8u linear, which rounds half
   up. */
VEKAPI(VekStatus) vekiResizeNearest_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeNearest_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeNearest_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeNearest_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeNearest_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeNearest_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeNearest_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeNearest_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeNearest_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeNearest_32f_C1R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeNearest_32f_C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeNearest_32f_C4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer);

VEKAPI(VekStatus) vekiResizeLinear_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const uint8_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLinear_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const uint8_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLinear_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const uint8_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLinear_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const uint16_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLinear_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const uint16_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLinear_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const uint16_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLinear_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const int16_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLinear_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const int16_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLinear_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const int16_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLinear_32f_C1R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const float* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLinear_32f_C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const float* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLinear_32f_C4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const float* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLinear_64f_C1R(const double* src, int32_t srcStride, double* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const double* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLinear_64f_C3R(const double* src, int32_t srcStride, double* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const double* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLinear_64f_C4R(const double* src, int32_t srcStride, double* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const double* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);

VEKAPI(VekStatus) vekiResizeCubic_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const uint8_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeCubic_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const uint8_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeCubic_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const uint8_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeCubic_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const uint16_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeCubic_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const uint16_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeCubic_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const uint16_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeCubic_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const int16_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeCubic_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const int16_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeCubic_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const int16_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeCubic_32f_C1R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const float* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeCubic_32f_C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const float* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeCubic_32f_C4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const float* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);

VEKAPI(VekStatus) vekiResizeLanczos_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const uint8_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLanczos_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const uint8_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLanczos_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const uint8_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLanczos_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const uint16_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLanczos_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const uint16_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLanczos_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const uint16_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLanczos_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const int16_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLanczos_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const int16_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLanczos_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const int16_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLanczos_32f_C1R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const float* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLanczos_32f_C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const float* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeLanczos_32f_C4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const float* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);

/* Super-sampling needs no pixels around the source, so it has no border mode. Where both images have the same size it
   copies, and does not warn of a tile that is too large. */
VEKAPI(VekStatus) vekiResizeSuper_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeSuper_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeSuper_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeSuper_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeSuper_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeSuper_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeSuper_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeSuper_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeSuper_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeSuper_32f_C1R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeSuper_32f_C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeSuper_32f_C4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer);

/* Antialiasing, with a spec of any of its three initialisations. Integer pixels whose filter reaches beyond the source
   and takes its outermost pixels there are truncated, not rounded. */
VEKAPI(VekStatus) vekiResizeAntialiasing_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const uint8_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeAntialiasing_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const uint8_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeAntialiasing_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const uint8_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeAntialiasing_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode,
    const uint16_t* borderValue, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeAntialiasing_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode,
    const uint16_t* borderValue, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeAntialiasing_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode,
    const uint16_t* borderValue, const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeAntialiasing_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const int16_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeAntialiasing_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const int16_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeAntialiasing_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const int16_t* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeAntialiasing_32f_C1R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const float* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeAntialiasing_32f_C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const float* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeAntialiasing_32f_C4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const float* borderValue,
    const VekResizeSpec* spec, uint8_t* workBuffer);

/* 4:2:0 images: a plane of luma, and a plane of half the width and height with a pair of chroma bytes in each pixel.
   They follow the protocol above, with super-sampling or Lanczos. Sources for Lanczos have 8 x 8 pixels or more with
   two lobes, and 12 x 12 with three. Widths, heights and offsets are even; of an odd size the last column or row takes
   no part, and the functions return vekStatusRegionClippedWarning. The source planes begin at the pixel that
   vekiResizeYUV420GetSrcOffset names, for chroma at half of it. Border sizes count each plane's own pixels.
   Who has only a band of the source in memory needs, of each plane, the rows up to the next band's source offset, the
   border's and two more.
   `borderMode` is vekBorderReplicate or vekBorderFromMemory; `borderValue` is not read. */
typedef struct VekResizeYuv420Spec VekResizeYuv420Spec;

VEKAPI(VekStatus) vekiResizeYUV420GetBorderSize(const VekResizeYuv420Spec* spec, VekBorderWidths* borderSize);
VEKAPI(VekStatus) vekiResizeYUV420GetBufferSize(const VekResizeYuv420Spec* spec, VekImageSize dstSize,
    int32_t* bufferSize);
VEKAPI(VekStatus) vekiResizeYUV420GetSize(VekImageSize srcSize, VekImageSize dstSize,
    VekInterpolationMethod interpolation, int32_t antialiasing, int32_t* specSize, int32_t* initBufferSize);
VEKAPI(VekStatus) vekiResizeYUV420GetSrcOffset(const VekResizeYuv420Spec* spec, VekImagePoint dstOffset,
    VekImagePoint* srcOffset);
VEKAPI(VekStatus) vekiResizeYUV420LanczosInit(VekImageSize srcSize, VekImageSize dstSize, int32_t lobes,
    VekResizeYuv420Spec* spec, uint8_t* initBuffer);
VEKAPI(VekStatus) vekiResizeYUV420SuperInit(VekImageSize srcSize, VekImageSize dstSize, VekResizeYuv420Spec* spec);
VEKAPI(VekStatus) vekiResizeYUV420Lanczos_8u_P2R(const uint8_t* srcY, int32_t srcYStride, const uint8_t* srcUV,
    int32_t srcUVStride, uint8_t* dstY, int32_t dstYStride, uint8_t* dstUV, int32_t dstUVStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const uint8_t* borderValue,
    const VekResizeYuv420Spec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeYUV420Super_8u_P2R(const uint8_t* srcY, int32_t srcYStride, const uint8_t* srcUV,
    int32_t srcUVStride, uint8_t* dstY, int32_t dstYStride, uint8_t* dstUV, int32_t dstUVStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeYuv420Spec* spec, uint8_t* workBuffer);

/* 4:2:2 images: every two pixels are the bytes luma, chroma, luma, chroma. The same protocol, with nearest or linear,
   which needs a source of 4 x 2 pixels or more. Widths and horizontal offsets are even; an odd last column of the
   destination takes no part. */
typedef struct VekResizeYuv422Spec VekResizeYuv422Spec;

VEKAPI(VekStatus) vekiResizeYUV422GetBorderSize(const VekResizeYuv422Spec* spec, VekBorderWidths* borderSize);
VEKAPI(VekStatus) vekiResizeYUV422GetBufSize(const VekResizeYuv422Spec* spec, VekImageSize dstSize,
    int32_t* bufferSize);
VEKAPI(VekStatus) vekiResizeYUV422GetSize(VekImageSize srcSize, VekImageSize dstSize,
    VekInterpolationMethod interpolation, int32_t antialiasing, int32_t* specSize, int32_t* initBufferSize);
VEKAPI(VekStatus) vekiResizeYUV422GetSrcOffset(const VekResizeYuv422Spec* spec, VekImagePoint dstOffset,
    VekImagePoint* srcOffset);
VEKAPI(VekStatus) vekiResizeYUV422Linear_8u_C2R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode, const uint8_t* borderValue,
    const VekResizeYuv422Spec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeYUV422LinearInit(VekImageSize srcSize, VekImageSize dstSize, VekResizeYuv422Spec* spec);
VEKAPI(VekStatus) vekiResizeYUV422Nearest_8u_C2R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImagePoint dstOffset, VekImageSize dstSize, const VekResizeYuv422Spec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeYUV422NearestInit(VekImageSize srcSize, VekImageSize dstSize, VekResizeYuv422Spec* spec);

/* A region of a 4:2:2 image in one call, with nearest, linear, vekInterpCubicLagrange, vekInterpCubic (the Catmull-Rom
   spline) or three-lobe Lanczos. `src` points at the image's first pixel. What of the region lies beyond the right and
   the bottom edge of the image is cut off, and the rest stretched over the destination; on the left and above, the
   image's outermost pixels are repeated, in faint stripes where a cubic method or Lanczos mixes in their neighbours. A
   region outside returns vekStatusRoiOutsideImageWarning. Odd widths and an odd left edge return
   vekStatusOddSizeWarning: pairs of pixels stay whole. */
VEKAPI(VekStatus) vekiResizeYCbCr422_8u_C2R(const uint8_t* src, VekImageSize srcSize, int32_t srcStride,
    VekImageRect srcRoi, uint8_t* dst, int32_t dstStride, VekImageSize dstSize, VekInterpolationMethod interpolation,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiResizeYCbCr422GetBufSize(VekImageRect srcRoi, VekImageSize dstSize,
    VekInterpolationMethod interpolation, int32_t* bufferSize);

/* The older resize of a whole image: a windowed sinc of three lobes in both directions, in integers. Where it shrinks
   the image, the outermost taps may be missing, with weights of up to 0.02. The size query tells how large the spec is,
   which the operation also works in: one call at a time. The images have the sizes of the initialisation; of smaller
   ones, what there is counts. */
typedef int32_t VekResizeFilterKind;
enum { vekResizeKernelHannSinc = 0, vekResizeKernelLanczos3 = 1 };
typedef struct VekResizeFilterSpec VekResizeFilterSpec;

VEKAPI(VekStatus) vekiResizeFilterGetSize_8u_C1R(VekImageSize srcSize, VekImageSize dstSize, VekResizeFilterKind kind,
    int32_t* size);
VEKAPI(VekStatus) vekiResizeFilterInit_8u_C1R(VekResizeFilterSpec* spec, VekImageSize srcSize, VekImageSize dstSize,
    VekResizeFilterKind kind);
VEKAPI(VekStatus) vekiResizeFilter_8u_C1R(const uint8_t* src, int32_t srcStride, VekImageSize srcSize, uint8_t* dst,
    int32_t dstStride, VekImageSize dstSize, VekResizeFilterSpec* spec);

#endif
