/* Volumes: images with a third dimension, as scanners make them, of one channel. The filter takes only 16s, all else
   8u, 16u or 32f.

   A volume is one block with a distance between its rows and one between its planes (C1V), or an array of planes that
   have the same distance between their rows (C1PV). Distances are in bytes and are not checked: they may be odd, 0 or
   negative.

   Voxels have their centres at whole coordinates. Boxes name the part of a volume that is read or written; where one
   begins beyond the source, vekStatusVolumeOutsideWarning tells so and nothing is written. */
#ifndef VEK_VOLUME_H
#define VEK_VOLUME_H

#include "types.h"

typedef struct VekVolumeSize {
  int32_t width;
  int32_t height;
  int32_t depth;
} VekVolumeSize;

typedef struct VekVolumePoint {
  int32_t x;
  int32_t y;
  int32_t z;
} VekVolumePoint;

typedef struct VekVolumeBox {
  int32_t x;
  int32_t y;
  int32_t z;
  int32_t width;
  int32_t height;
  int32_t depth;
} VekVolumeBox;

/* --- Filter ---
   Convolves with a kernel of integers, x fastest, and divides by `divisor`, rounding to the nearest. `anchor` is the
   element of the kernel that weighs the voxel at the place of the result. `dst` is the first voxel of the result and
   `src` its place in the source; all that the kernel reaches around it must exist, planes before the first entry of
   `src` included. */
VEKAPI(VekStatus) vekrFilterGetBufSize(VekVolumeSize dstSize, VekVolumeSize kernelSize, int32_t channelCount,
    int32_t* bufferSize);
VEKAPI(VekStatus) vekrFilter_16s_C1PV(const int16_t* const src[], int32_t srcStride, int16_t* const dst[],
    int32_t dstStride, VekVolumeSize dstSize, const int32_t* kernel, VekVolumeSize kernelSize, VekVolumePoint anchor,
    int32_t divisor, uint8_t* workBuffer);
VEKAPI(VekStatus) vekrFilter_16s_C1V(const int16_t* src, int32_t srcStride, int32_t srcPlaneStride, int16_t* dst,
    int32_t dstStride, int32_t dstPlaneStride, VekVolumeSize dstSize, const int32_t* kernel, VekVolumeSize kernelSize,
    VekVolumePoint anchor, int32_t divisor, uint8_t* workBuffer);

/* --- Resize ---
   A voxel at (x, y, z) of the source goes to (xFactor * x + xShift, ...) where voxels are boxes that begin at whole
   coordinates. `src` and `dst` are the first voxels of whole volumes. Written is what `dstVoi` shares with the image of
   `srcVoi`; vekStatusEmptyRegionWarning tells that this is nothing. Methods are vekInterpNearest, vekInterpLinear and
   the four cubic ones. Results between two integers are rounded down, so that a volume gets up to half a level darker
   each time; only 8u by vekInterpLinear keeps its brightness, and so do voxels beside the edges of the source's
   planes. */

/* The box that `srcBox` becomes. */
VEKAPI(VekStatus) vekrGetResizeCuboid(VekVolumeBox srcBox, VekVolumeBox* dstCuboid, double xFactor, double yFactor,
    double zFactor, double xShift, double yShift, double zShift, VekInterpolationMethod interpolation);
VEKAPI(VekStatus) vekrResizeGetBufSize(VekVolumeBox srcVoi, VekVolumeBox dstVoi, int32_t channelCount,
    VekInterpolationMethod interpolation, int32_t* bufferSize);
VEKAPI(VekStatus) vekrResize_16u_C1PV(const uint16_t* const src[], VekVolumeSize srcSize, int32_t srcStride,
    VekVolumeBox srcVoi, uint16_t* const dst[], int32_t dstStride, VekVolumeBox dstVoi, double xFactor, double yFactor,
    double zFactor, double xShift, double yShift, double zShift, VekInterpolationMethod interpolation,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekrResize_16u_C1V(const uint16_t* src, VekVolumeSize srcSize, int32_t srcStride,
    int32_t srcPlaneStride, VekVolumeBox srcVoi, uint16_t* dst, int32_t dstStride, int32_t dstPlaneStride,
    VekVolumeBox dstVoi, double xFactor, double yFactor, double zFactor, double xShift, double yShift, double zShift,
    VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekrResize_32f_C1PV(const float* const src[], VekVolumeSize srcSize, int32_t srcStride,
    VekVolumeBox srcVoi, float* const dst[], int32_t dstStride, VekVolumeBox dstVoi, double xFactor, double yFactor,
    double zFactor, double xShift, double yShift, double zShift, VekInterpolationMethod interpolation,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekrResize_32f_C1V(const float* src, VekVolumeSize srcSize, int32_t srcStride,
    int32_t srcPlaneStride, VekVolumeBox srcVoi, float* dst, int32_t dstStride, int32_t dstPlaneStride,
    VekVolumeBox dstVoi, double xFactor, double yFactor, double zFactor, double xShift, double yShift, double zShift,
    VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekrResize_8u_C1PV(const uint8_t* const src[], VekVolumeSize srcSize, int32_t srcStride,
    VekVolumeBox srcVoi, uint8_t* const dst[], int32_t dstStride, VekVolumeBox dstVoi, double xFactor, double yFactor,
    double zFactor, double xShift, double yShift, double zShift, VekInterpolationMethod interpolation,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekrResize_8u_C1V(const uint8_t* src, VekVolumeSize srcSize, int32_t srcStride,
    int32_t srcPlaneStride, VekVolumeBox srcVoi, uint8_t* dst, int32_t dstStride, int32_t dstPlaneStride,
    VekVolumeBox dstVoi, double xFactor, double yFactor, double zFactor, double xShift, double yShift, double zShift,
    VekInterpolationMethod interpolation, uint8_t* workBuffer);

/* --- Remap and affine warp ---
   `src` and `dst` are the first voxels of whole volumes. Voxels whose place in the source lies outside `srcVoi` stay as
   they are. A rounding is forgiven only beside the volume's own faces, and along axes that a warp mirrors or turns by
   90 degrees, so a warp that enlarges a box may leave out its last voxels. To have them all, name a box that is one
   voxel larger on each side where the volume goes on, and limit the result by `dstVoi`. Methods are vekInterpNearest,
   vekInterpLinear and the four cubic ones; cubic methods become linear where a side of the source is shorter than 4
   voxels, and all of them nearest where one is shorter than 2.

   Of two voxels that are equally near, vekInterpNearest takes the one with the even index, and the second along axes
   that a warp mirrors or turns by 90 degrees. Cubic methods also read the voxels before the box, and take its last ones
   for those behind it; where it begins with the volume, they read the first three at least. Their weights come from
   tables here and are off by up to 6e-5, up to 15 levels of 65,535.

   A source of one plane is remapped by vekiRemap_ and warped by vekiWarpBilinear_, with their checks and warnings, by
   vekInterpNearest, vekInterpLinear, vekInterpCubicLagrange or vekInterpCubic alone, into one plane: the first when
   remapped, plane `dstVoi.z` when warped. */

/* The maps tell for each voxel of the destination where in the source it comes from. Where one holds a NaN, the voxel
   stays as it is, or becomes 0 with cubic methods. */
VEKAPI(VekStatus) vekrRemap_16u_C1PV(const uint16_t* const src[], VekVolumeSize srcVolume, int32_t srcStride,
    VekVolumeBox srcVoi, const float* const xMap[], const float* const yMap[], const float* const zMap[],
    int32_t mapStride, uint16_t* const dst[], int32_t dstStride, VekVolumeSize dstVolume,
    VekInterpolationMethod interpolation);
VEKAPI(VekStatus) vekrRemap_16u_C1V(const uint16_t* src, VekVolumeSize srcVolume, int32_t srcStride,
    int32_t srcPlaneStride, VekVolumeBox srcVoi, const float* xMap, const float* yMap, const float* zMap,
    int32_t mapStride, int32_t mapPlaneStride, uint16_t* dst, int32_t dstStride, int32_t dstPlaneStride,
    VekVolumeSize dstVolume, VekInterpolationMethod interpolation);
VEKAPI(VekStatus) vekrRemap_32f_C1PV(const float* const src[], VekVolumeSize srcVolume, int32_t srcStride,
    VekVolumeBox srcVoi, const float* const xMap[], const float* const yMap[], const float* const zMap[],
    int32_t mapStride, float* const dst[], int32_t dstStride, VekVolumeSize dstVolume,
    VekInterpolationMethod interpolation);
VEKAPI(VekStatus) vekrRemap_32f_C1V(const float* src, VekVolumeSize srcVolume, int32_t srcStride,
    int32_t srcPlaneStride, VekVolumeBox srcVoi, const float* xMap, const float* yMap, const float* zMap,
    int32_t mapStride, int32_t mapPlaneStride, float* dst, int32_t dstStride, int32_t dstPlaneStride,
    VekVolumeSize dstVolume, VekInterpolationMethod interpolation);
VEKAPI(VekStatus) vekrRemap_8u_C1PV(const uint8_t* const src[], VekVolumeSize srcVolume, int32_t srcStride,
    VekVolumeBox srcVoi, const float* const xMap[], const float* const yMap[], const float* const zMap[],
    int32_t mapStride, uint8_t* const dst[], int32_t dstStride, VekVolumeSize dstVolume,
    VekInterpolationMethod interpolation);
VEKAPI(VekStatus) vekrRemap_8u_C1V(const uint8_t* src, VekVolumeSize srcVolume, int32_t srcStride,
    int32_t srcPlaneStride, VekVolumeBox srcVoi, const float* xMap, const float* yMap, const float* zMap,
    int32_t mapStride, int32_t mapPlaneStride, uint8_t* dst, int32_t dstStride, int32_t dstPlaneStride,
    VekVolumeSize dstVolume, VekInterpolationMethod interpolation);

/* `coeffs` maps places in the source to places in the destination: x' = c00 x + c01 y + c02 z + c03 and so on. Where
   c00, c11 and c22 are all 0, as where all three axes change places, it is refused as singular: take two warps. Only a
   source of one plane needs a work buffer; for others its size is 0. */
VEKAPI(VekStatus) vekrWarpAffineGetBufSize(VekVolumeSize srcVolume, VekVolumeBox srcVoi, VekVolumeBox dstVoi,
    const double coeffs[3][4], int32_t channelCount, VekInterpolationMethod interpolation, int32_t* size);
VEKAPI(VekStatus) vekrWarpAffine_16u_C1PV(const uint16_t* const src[], VekVolumeSize srcVolume, int32_t srcStride,
    VekVolumeBox srcVoi, uint16_t* const dst[], int32_t dstStride, VekVolumeBox dstVoi, const double coeffs[3][4],
    VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekrWarpAffine_16u_C1V(const uint16_t* src, VekVolumeSize srcVolume, int32_t srcStride,
    int32_t srcPlaneStride, VekVolumeBox srcVoi, uint16_t* dst, int32_t dstStride, int32_t dstPlaneStride,
    VekVolumeBox dstVoi, const double coeffs[3][4], VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekrWarpAffine_32f_C1PV(const float* const src[], VekVolumeSize srcVolume, int32_t srcStride,
    VekVolumeBox srcVoi, float* const dst[], int32_t dstStride, VekVolumeBox dstVoi, const double coeffs[3][4],
    VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekrWarpAffine_32f_C1V(const float* src, VekVolumeSize srcVolume, int32_t srcStride,
    int32_t srcPlaneStride, VekVolumeBox srcVoi, float* dst, int32_t dstStride, int32_t dstPlaneStride,
    VekVolumeBox dstVoi, const double coeffs[3][4], VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekrWarpAffine_8u_C1PV(const uint8_t* const src[], VekVolumeSize srcVolume, int32_t srcStride,
    VekVolumeBox srcVoi, uint8_t* const dst[], int32_t dstStride, VekVolumeBox dstVoi, const double coeffs[3][4],
    VekInterpolationMethod interpolation, uint8_t* workBuffer);
VEKAPI(VekStatus) vekrWarpAffine_8u_C1V(const uint8_t* src, VekVolumeSize srcVolume, int32_t srcStride,
    int32_t srcPlaneStride, VekVolumeBox srcVoi, uint8_t* dst, int32_t dstStride, int32_t dstPlaneStride,
    VekVolumeBox dstVoi, const double coeffs[3][4], VekInterpolationMethod interpolation, uint8_t* workBuffer);

#endif
