/* Spectra of real images in packed form, as the transforms write them: as many floats as the image has.

   Row by row, columns 2k - 1 and 2k hold the real and imaginary part of frequency k across, for k from 1 on. Column 0,
   and the last column of an even width, hold frequencies 0 and width / 2 across: in rows 2k - 1 and 2k the parts of
   frequency k down, and in row 0, and the last row of an even height, the values that are real. Each channel has a
   spectrum of its own. Regions are whole spectra.

   Phase correlation finds how far an image was moved. Multiply it and the image before by a window
   (vekiWinBartlettSep_32f_C1R), or their edges hide the move, and take the spectra `a` and `b` of these:
     vekiMulPackConj_32f_C1R            a times the conjugate of b
     vekiPhasePack_32f_C1R              the phases of these products
     vekiPolarToCart_32fc_C1R           complex numbers of these phases; the magnitude is an image of ones
     vekiCplxExtendToPack_32fc32f_C1R   the same as a packed spectrum
     vekiDFTInv_PackToR_32f_C1R         an image with its largest pixel at (x, y)
   It was moved by x pixels to the right and y down, or by width - x to the left and height - y up. */
#ifndef VEK_SPECTRUM_H
#define VEK_SPECTRUM_H

#include "types.h"

/* Products, frequency by frequency: dst = src1 * src2, and with Conj src1 times the conjugate of src2. In place, srcDst
   is the second factor. A destination may be one of the sources. Refuses null pointers, strides below 1 and empty
   sizes, in this order. */
VEKAPI(VekStatus) vekiMulPack_32f_C1R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulPack_32f_C3R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulPack_32f_C4R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulPack_32f_AC4R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulPack_32f_C1IR(const float* src, int32_t srcStride, float* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulPack_32f_C3IR(const float* src, int32_t srcStride, float* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulPack_32f_C4IR(const float* src, int32_t srcStride, float* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulPack_32f_AC4IR(const float* src, int32_t srcStride, float* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulPackConj_32f_C1R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulPackConj_32f_C3R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulPackConj_32f_C4R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulPackConj_32f_AC4R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulPackConj_32f_C1IR(const float* src, int32_t srcStride, float* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulPackConj_32f_C3IR(const float* src, int32_t srcStride, float* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulPackConj_32f_C4IR(const float* src, int32_t srcStride, float* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulPackConj_32f_AC4IR(const float* src, int32_t srcStride, float* srcDst,
    int32_t srcDstStride, VekImageSize roi);

/* A packed spectrum as one with a complex value for every frequency, and back. Those that are not stored are
   conjugates, which the way back does not read. */
VEKAPI(VekStatus) vekiPackToCplxExtend_32f32fc_C1R(const float* src, VekImageSize roi,
    int32_t srcStride, Vek32fc* dst, int32_t dstStride);
VEKAPI(VekStatus) vekiCplxExtendToPack_32fc32f_C1R(const Vek32fc* src, int32_t srcStride,
    VekImageSize roi, float* dst, int32_t dstStride);
VEKAPI(VekStatus) vekiCplxExtendToPack_32fc32f_C3R(const Vek32fc* src, int32_t srcStride,
    VekImageSize roi, float* dst, int32_t dstStride);

/* Magnitude and phase of the value at every frequency, as those of complex images (polar.h). The work buffer's size
   comes from the query. The images must not overlap. */
VEKAPI(VekStatus) vekiMagnitudePack_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiMagnitudePack_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiPhasePack_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiPhasePack_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiMagnitudePackGetBufferSize_32f(int32_t channelCount, VekImageSize roi,
    int32_t* bufferSize);
VEKAPI(VekStatus) vekiPhasePackGetBufferSize_32f(int32_t channelCount, VekImageSize roi,
    int32_t* bufferSize);

#endif
