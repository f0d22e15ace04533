/* Filters of double-precision images of one channel. They make no borders: all pixels under the mask must be in memory,
   beyond the image's edge too. dst must not overlap what is read of src. */
#ifndef VEK_FILTER64_H
#define VEK_FILTER64_H

#include "types.h"

/* Convolution with the caller's kernel, whose rows follow each other without gaps: the kernel lies mirrored on the
   image, with its cell `anchor` on the pixel. The work buffer's size comes from the query; there must be one even where
   that is 0.
   Refuses null pointers, images and kernels below 1, strides that are less than a row with what the kernel reaches (or
   than a row of dst), and at last a missing work buffer. */
VEKAPI(VekStatus) vekiFilterGetBufSize_64f_C1R(VekImageSize kernelSize, int32_t roiWidth,
    int32_t* bufferSize);
VEKAPI(VekStatus) vekiFilter_64f_C1R(const double* src, int32_t srcStride, double* dst,
    int32_t dstStride, VekImageSize roi, const double* kernel, VekImageSize kernelSize,
    VekImagePoint anchor, uint8_t* workBuffer);

/* The mean of the pixels under a mask, which begins `anchor` pixels left of and above each pixel. Refuses null
   pointers, sizes below 1 and strides as above. */
VEKAPI(VekStatus) vekiFilterBox_64f_C1R(const double* src, int32_t srcStride, double* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekImagePoint anchor);

#endif
