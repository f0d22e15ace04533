/* Fourier and cosine transforms of whole images: of powers of two (FFT) and of any size (DFT, DCT), single precision.

   The sizes of a spec, of memory for its initialisation and of the work buffer come from the query. The initialisation
   fills the spec; its memory may be null where the size is 0, and is free afterwards. A spec serves any number of
   transforms, also at a time, each with a work buffer of its own.
   Images may be transformed in place (dst equal to src, with equal strides). */
#ifndef VEK_FOURIER_H
#define VEK_FOURIER_H

#include "types.h"

typedef struct VekFftSpec VekFftSpec;
typedef struct VekDftSpec VekDftSpec;
typedef struct VekDct2DSpec VekDct2DSpec;

/* Which direction divides by the number of pixels. */
typedef int32_t VekTransformScaling;
enum {
  vekScaleForwardByN = 1,
  vekScaleInverseByN = 2,
  vekScaleBothBySqrtN = 4, /* each by its square root */
  vekScaleNone = 8
};

/* --- Fourier transforms --- */

/* Specs for complex and for real images. The FFT takes the base-2 logarithms of width and height, the DFT any size. The
   hint has no effect.
   Refuse unknown scalings, and sizes for which a block would exceed 2^31 - 1 bytes: with
   vekStatusTransformOrderTooLarge or, for the DFT, also with vekStatusInvalidSize. */
VEKAPI(VekStatus) vekiFFTGetSize_C_32fc(int32_t orderX, int32_t orderY, VekTransformScaling flag,
    VekAccuracyHint hint, int32_t* specSize, int32_t* initBufferSize, int32_t* bufferSize);
VEKAPI(VekStatus) vekiFFTGetSize_R_32f(int32_t orderX, int32_t orderY, VekTransformScaling flag,
    VekAccuracyHint hint, int32_t* specSize, int32_t* initBufferSize, int32_t* bufferSize);
VEKAPI(VekStatus) vekiFFTInit_C_32fc(int32_t orderX, int32_t orderY, VekTransformScaling flag,
    VekAccuracyHint hint, VekFftSpec* spec, uint8_t* initBuffer);
VEKAPI(VekStatus) vekiFFTInit_R_32f(int32_t orderX, int32_t orderY, VekTransformScaling flag,
    VekAccuracyHint hint, VekFftSpec* spec, uint8_t* initBuffer);
VEKAPI(VekStatus) vekiDFTGetSize_C_32fc(VekImageSize roi, VekTransformScaling flag,
    VekAccuracyHint hint, int32_t* specSize, int32_t* initBufferSize, int32_t* bufferSize);
VEKAPI(VekStatus) vekiDFTGetSize_R_32f(VekImageSize roi, VekTransformScaling flag,
    VekAccuracyHint hint, int32_t* specSize, int32_t* initBufferSize, int32_t* bufferSize);
VEKAPI(VekStatus) vekiDFTInit_C_32fc(VekImageSize roi, VekTransformScaling flag,
    VekAccuracyHint hint, VekDftSpec* spec, uint8_t* initBuffer);
VEKAPI(VekStatus) vekiDFTInit_R_32f(VekImageSize roi, VekTransformScaling flag,
    VekAccuracyHint hint, VekDftSpec* spec, uint8_t* initBuffer);

/* Complex images, to and from their spectrum: dst(u, v) is the sum of src(x, y) * exp(-+2 pi i (u x / width +
   v y / height)), with the minus sign forward. */
VEKAPI(VekStatus) vekiFFTFwd_CToC_32fc_C1IR(Vek32fc* srcDst, int32_t srcDstStride,
    const VekFftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFFTFwd_CToC_32fc_C1R(const Vek32fc* src, int32_t srcStride, Vek32fc* dst,
    int32_t dstStride, const VekFftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFFTInv_CToC_32fc_C1IR(Vek32fc* srcDst, int32_t srcDstStride,
    const VekFftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFFTInv_CToC_32fc_C1R(const Vek32fc* src, int32_t srcStride, Vek32fc* dst,
    int32_t dstStride, const VekFftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDFTFwd_CToC_32fc_C1IR(Vek32fc* srcDst, int32_t srcDstStride,
    const VekDftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDFTFwd_CToC_32fc_C1R(const Vek32fc* src, int32_t srcStride, Vek32fc* dst,
    int32_t dstStride, const VekDftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDFTInv_CToC_32fc_C1IR(Vek32fc* srcDst, int32_t srcDstStride,
    const VekDftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDFTInv_CToC_32fc_C1R(const Vek32fc* src, int32_t srcStride, Vek32fc* dst,
    int32_t dstStride, const VekDftSpec* spec, uint8_t* workBuffer);

/* Real images, to and from the packed spectrum, which takes an image of the same size. Half of a real image's spectrum
   X(u, v) is the conjugate of the other half. In each channel
     columns 2k - 1 and 2k hold the parts of X(k, v) in row v, for 0 < k < width / 2;
     column 0, and for even widths the last, hold X(0, v) and X(width / 2, v) from top to bottom: first the value for
     v = 0, which is real, then the parts of those for 0 < v < height / 2 one below the other, and for even heights that
     for v = height / 2, which is real.
   Forms for AC4 leave the fourth channel alone. */
VEKAPI(VekStatus) vekiFFTFwd_RToPack_32f_C1IR(float* srcDst, int32_t srcDstStride,
    const VekFftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFFTFwd_RToPack_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, const VekFftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFFTInv_PackToR_32f_C1IR(float* srcDst, int32_t srcDstStride,
    const VekFftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFFTInv_PackToR_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, const VekFftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFFTFwd_RToPack_32f_AC4IR(float* srcDst, int32_t srcDstStride,
    const VekFftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFFTFwd_RToPack_32f_AC4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, const VekFftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFFTFwd_RToPack_32f_C3IR(float* srcDst, int32_t srcDstStride,
    const VekFftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFFTFwd_RToPack_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, const VekFftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFFTFwd_RToPack_32f_C4IR(float* srcDst, int32_t srcDstStride,
    const VekFftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFFTFwd_RToPack_32f_C4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, const VekFftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFFTInv_PackToR_32f_AC4IR(float* srcDst, int32_t srcDstStride,
    const VekFftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFFTInv_PackToR_32f_AC4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, const VekFftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFFTInv_PackToR_32f_C3IR(float* srcDst, int32_t srcDstStride,
    const VekFftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFFTInv_PackToR_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, const VekFftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFFTInv_PackToR_32f_C4IR(float* srcDst, int32_t srcDstStride,
    const VekFftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFFTInv_PackToR_32f_C4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, const VekFftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDFTFwd_RToPack_32f_AC4IR(float* srcDst, int32_t srcDstStride,
    const VekDftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDFTFwd_RToPack_32f_AC4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, const VekDftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDFTFwd_RToPack_32f_C1IR(float* srcDst, int32_t srcDstStride,
    const VekDftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDFTFwd_RToPack_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, const VekDftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDFTFwd_RToPack_32f_C3IR(float* srcDst, int32_t srcDstStride,
    const VekDftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDFTFwd_RToPack_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, const VekDftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDFTFwd_RToPack_32f_C4IR(float* srcDst, int32_t srcDstStride,
    const VekDftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDFTFwd_RToPack_32f_C4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, const VekDftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDFTInv_PackToR_32f_AC4IR(float* srcDst, int32_t srcDstStride,
    const VekDftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDFTInv_PackToR_32f_AC4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, const VekDftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDFTInv_PackToR_32f_C1IR(float* srcDst, int32_t srcDstStride,
    const VekDftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDFTInv_PackToR_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, const VekDftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDFTInv_PackToR_32f_C3IR(float* srcDst, int32_t srcDstStride,
    const VekDftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDFTInv_PackToR_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, const VekDftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDFTInv_PackToR_32f_C4IR(float* srcDst, int32_t srcDstStride,
    const VekDftSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDFTInv_PackToR_32f_C4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, const VekDftSpec* spec, uint8_t* workBuffer);

/* --- Cosine transforms: orthonormal, so that the inverse gives the image back and both keep the sum of squares --- */

VEKAPI(VekStatus) vekiDCTFwdGetSize_32f(VekImageSize roi, int32_t* specSize,
    int32_t* initBufferSize, int32_t* bufferSize);
VEKAPI(VekStatus) vekiDCTFwdInit_32f(VekDct2DSpec* spec, VekImageSize roi, uint8_t* initBuffer);
VEKAPI(VekStatus) vekiDCTInvGetSize_32f(VekImageSize roi, int32_t* specSize,
    int32_t* initBufferSize, int32_t* bufferSize);
VEKAPI(VekStatus) vekiDCTInvInit_32f(VekDct2DSpec* spec, VekImageSize roi, uint8_t* initBuffer);

VEKAPI(VekStatus) vekiDCTFwd_32f_AC4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, const VekDct2DSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDCTFwd_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, const VekDct2DSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDCTFwd_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, const VekDct2DSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDCTFwd_32f_C4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, const VekDct2DSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDCTInv_32f_AC4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, const VekDct2DSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDCTInv_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, const VekDct2DSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDCTInv_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, const VekDct2DSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiDCTInv_32f_C4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, const VekDct2DSpec* spec, uint8_t* workBuffer);

#endif
