/* Deconvolution: undoes a known blur of 32f images with one or three channels, by a square kernel for each channel.
   Three kernels are interleaved, as the channels of pixels are. A kernel lies as for vekiConv; one for vekiFilterBorder
   needs a half turn. Of vekiConv's full result, the image begins in column and row kernelSize / 2 for vekiDeconvFFT_*,
   and (kernelSize - 1) / 2 for vekiDeconvLR_*. What lies beyond the image's edge is made up from its edge pixels, for
   symmetric kernels about as if the sharp picture had stood on black.

   A photograph goes on beyond its edges, and where these are bright, they ring over the whole picture. So give it a
   replicated border, three kernels wide, which is cut off afterwards; for vekiDeconvFFT_* the border must fade to black
   by half a cosine.

   Centre the kernel in its square. With vekiDeconvLR_*, kernels beside the middle take up to 20 times as long, and
   spoil the corners of a picture without a border. Kernels should have a sum of 1: vekiDeconvFFT_* divides by it.
   vekiDeconvLR_* keeps the image's brightness, whatever the sum. Results whose magnitude is no larger than the
   threshold become 0; thresholds from about a quarter of the kernel's sum on also change the picture near its edges. A
   spec is written to: no two threads may share it. */
#ifndef VEK_DECONVOLUTION_H
#define VEK_DECONVOLUTION_H

#include "types.h"

/* --- In one step, by division of spectra --- */

/* The spec, of the size that the query tells, holds a square of 2^fftOrder pixels a side, which must have room for the
   image and kernelSize - 1 pixels more. Each order takes four times the memory of the one before: 1024 pixels a side
   need order 11, kernelSize - 1 fewer only order 10. In the kernel's spectrum, real and imaginary parts below the
   threshold count as 0, each for itself. Frequencies of which neither is larger are left as they are in the image, but
   come out kernelSize / 2 pixels further right and down. 0.01 to 0.03 suits pictures of 8 bits; 0 makes noise of any
   smooth blur. A single NaN or infinity in the image makes NaNs of all.
   Refuses null pointers, kernels below 1 pixel or larger than the square, thresholds below 0 (vekStatusInvalidArgument)
   and squares whose spec would be too large (vekStatusTransformOrderTooLarge). */
typedef struct VekDeconvFftSpec VekDeconvFftSpec;
VEKAPI(VekStatus) vekiDeconvFFTGetSize_32f(int32_t channelCount, int32_t kernelSize,
    int32_t fftOrder, int32_t* specSize);
VEKAPI(VekStatus) vekiDeconvFFTInit_32f_C1R(VekDeconvFftSpec* spec, const float* kernel,
    int32_t kernelSize, int32_t fftOrder, float threshold);
VEKAPI(VekStatus) vekiDeconvFFTInit_32f_C3R(VekDeconvFftSpec* spec, const float* kernel,
    int32_t kernelSize, int32_t fftOrder, float threshold);

/* Restores an image, also in place. Refuses null pointers, specs of another kind, images that are empty or too large
   for the spec, strides below a row, and strides that are no multiple of 4 (vekStatusMisalignedStep). */
VEKAPI(VekStatus) vekiDeconvFFT_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekDeconvFftSpec* spec);
VEKAPI(VekStatus) vekiDeconvFFT_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekDeconvFftSpec* spec);

/* --- Step by step, by the method of Lucy and Richardson --- */

/* The spec serves images that are kernelSize - 1 pixels smaller than maxRoi, or less. Where the blurred estimate is no
   larger than the threshold, the result becomes 0. Infinities and NaNs count as 0, and so do pixels below 0 where
   others are above, unless the kernel has only one pixel. Refuses as above, and kernels larger than maxRoi. */
typedef struct VekDeconvLrSpec VekDeconvLrSpec;
VEKAPI(VekStatus) vekiDeconvLRGetSize_32f(int32_t channelCount, int32_t kernelSize,
    VekImageSize maxRoi, int32_t* specSize);
VEKAPI(VekStatus) vekiDeconvLRInit_32f_C1R(VekDeconvLrSpec* spec, const float* kernel,
    int32_t kernelSize, VekImageSize maxRoi, float threshold);
VEKAPI(VekStatus) vekiDeconvLRInit_32f_C3R(VekDeconvLrSpec* spec, const float* kernel,
    int32_t kernelSize, VekImageSize maxRoi, float threshold);

/* Restores an image as above, in so many steps, 1 or more (vekStatusInvalidArgument). */
VEKAPI(VekStatus) vekiDeconvLR_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, int32_t iterations, VekDeconvLrSpec* spec);
VEKAPI(VekStatus) vekiDeconvLR_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, int32_t iterations, VekDeconvLrSpec* spec);

#endif
