/* Norms: how large an image is, how far two images lie apart, and that in relation to the second one.

   Each channel is measured alone, the fourth of C4 too: Inf gives the largest magnitude, L1 the sum of magnitudes, L2
   the root of the sum of squares. Inf passes over NaNs, and gives a NaN where there is nothing else.

   Floats are summed in single precision, which is fast and may be off by 3e-4 of the sum, or, where the hint is
   vekAccuracyHigh, in doubles. Without this hint squares must fit single precision, too: an L2 norm is infinite from
   about 1.8e19 on, loses its digits where no value reaches 1e-20, and is 0 where none reaches 2.6e-23.

   All functions refuse null pointers, empty sizes and strides below 1; those of 16u look at strides before sizes. */
#ifndef VEK_NORMS_H
#define VEK_NORMS_H

#include "types.h"

/* The norm of an image. */
VEKAPI(VekStatus) vekiNorm_Inf_16s_C1R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
/* As each channel is measured alone, norm must have room for three doubles. The pixels (-5, 3, 0)
   and (4, -7, 0) give 5, 7 and 0. A channel of -32768 gives 32768, which int16_t could not hold. */
VEKAPI(VekStatus) vekiNorm_Inf_16s_C3R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
/* Room for four doubles is needed. If the fourth channel is of no interest, ignore its result, but
   do not pass a shorter array. */
VEKAPI(VekStatus) vekiNorm_Inf_16s_C4R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
/* Where both the stride and the size are invalid, the order of the tests decides which of the two
   errors is reported, so it differs here from the signed form. */
VEKAPI(VekStatus) vekiNorm_Inf_16u_C1R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
/* Without a sign the magnitude is the value itself, so each result is simply the maximum of its
   channel. */
VEKAPI(VekStatus) vekiNorm_Inf_16u_C3R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
VEKAPI(VekStatus) vekiNorm_Inf_16u_C4R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
/* There is no accuracy hint, since a maximum needs no sum. The values 1, NaN and -3 give 3. Only
   an image made of nothing but NaNs gives a NaN, so a plain number does not prove that the image
   is free of them. */
VEKAPI(VekStatus) vekiNorm_Inf_32f_C1R(const float* src, int32_t srcStride, VekImageSize roi,
    double* norm);
/* NaNs affect only their own channel: if the second channel holds nothing else, its result is a
   NaN, while the first and third still give their largest magnitudes. */
VEKAPI(VekStatus) vekiNorm_Inf_32f_C3R(const float* src, int32_t srcStride, VekImageSize roi,
    double* norm);
VEKAPI(VekStatus) vekiNorm_Inf_32f_C4R(const float* src, int32_t srcStride, VekImageSize roi,
    double* norm);
/* The result lies between 0 and 255, and 0 means that the whole region is black. */
VEKAPI(VekStatus) vekiNorm_Inf_8u_C1R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
VEKAPI(VekStatus) vekiNorm_Inf_8u_C3R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
VEKAPI(VekStatus) vekiNorm_Inf_8u_C4R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
/* Magnitudes are summed, so opposite signs do not cancel: -3, 4 and -5 give 12, not -4. */
VEKAPI(VekStatus) vekiNorm_L1_16s_C1R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
VEKAPI(VekStatus) vekiNorm_L1_16s_C3R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
VEKAPI(VekStatus) vekiNorm_L1_16s_C4R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
/* The sum grows with the region and is not divided by the number of pixels: 100 x 100 pixels of 10
   give 100000. Divide by width times height for the mean. */
VEKAPI(VekStatus) vekiNorm_L1_16u_C1R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
VEKAPI(VekStatus) vekiNorm_L1_16u_C3R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
VEKAPI(VekStatus) vekiNorm_L1_16u_C4R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
/* The hint decides between speed and accuracy: without vekAccuracyHigh a sum of 1e6 may be off by
   about 300, which matters where close results are compared. */
VEKAPI(VekStatus) vekiNorm_L1_32f_C1R(const float* src, int32_t srcStride, VekImageSize roi,
    double* norm, VekAccuracyHint hint);
/* One hint holds for all three sums. The error is relative to each channel's own sum, so a dark
   channel does not suffer from a bright one. */
VEKAPI(VekStatus) vekiNorm_L1_32f_C3R(const float* src, int32_t srcStride, VekImageSize roi,
    double* norm, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiNorm_L1_32f_C4R(const float* src, int32_t srcStride, VekImageSize roi,
    double* norm, VekAccuracyHint hint);
/* For unsigned pixels this is the plain sum of the image, so a mask of 0 and 1 gives the number of
   pixels set. */
VEKAPI(VekStatus) vekiNorm_L1_8u_C1R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
VEKAPI(VekStatus) vekiNorm_L1_8u_C3R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
VEKAPI(VekStatus) vekiNorm_L1_8u_C4R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
/* The root is taken once, after all squares are summed: 3 and -4 give the root of 25, which is 5.
   It is no mean: four pixels of 10 give 20. Divide by the root of the number of pixels for the
   root mean square. */
VEKAPI(VekStatus) vekiNorm_L2_16s_C1R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
/* The three results can be joined into one norm for all channels by squaring, adding and taking
   the root again: 2, 3 and 6 give the root of 49, which is 7. Adding them directly would give 11. */
VEKAPI(VekStatus) vekiNorm_L2_16s_C3R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
VEKAPI(VekStatus) vekiNorm_L2_16s_C4R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
/* Large values weigh more than in the L1 norm: 0 and 10 give 10, while 5 and 5 give about 7.07,
   though both have an L1 norm of 10. */
VEKAPI(VekStatus) vekiNorm_L2_16u_C1R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
VEKAPI(VekStatus) vekiNorm_L2_16u_C3R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
VEKAPI(VekStatus) vekiNorm_L2_16u_C4R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
/* Without vekAccuracyHigh a single value of 2e19 is enough for an infinite result, as its square,
   4e38, is above the largest float, about 3.4e38. In doubles the square fits easily. */
VEKAPI(VekStatus) vekiNorm_L2_32f_C1R(const float* src, int32_t srcStride, VekImageSize roi,
    double* norm, VekAccuracyHint hint);
/* Tiny values fail the other way: the square of 1e-23 is 1e-46, which single precision turns into
   0, so however many such pixels there are, the sum stays 0. A result of 0 proves a black channel
   only with values of ordinary size. */
VEKAPI(VekStatus) vekiNorm_L2_32f_C3R(const float* src, int32_t srcStride, VekImageSize roi,
    double* norm, VekAccuracyHint hint);
/* The upper limit concerns the whole sum, not just each square: a million pixels of 1e17 have
   squares of only 1e34, but these add up to 1e40, and the norm of 1e20 comes out infinite without
   vekAccuracyHigh. */
VEKAPI(VekStatus) vekiNorm_L2_32f_C4R(const float* src, int32_t srcStride, VekImageSize roi,
    double* norm, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiNorm_L2_8u_C1R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
VEKAPI(VekStatus) vekiNorm_L2_8u_C3R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);
VEKAPI(VekStatus) vekiNorm_L2_8u_C4R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    double* norm);

/* The norm of the difference of two images. */
VEKAPI(VekStatus) vekiNormDiff_Inf_16s_C1R(const int16_t* src1, int32_t src1Stride,
    const int16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
/* The difference needs more range than the pixels have: -32768 against 32767 gives 65535. */
VEKAPI(VekStatus) vekiNormDiff_Inf_16s_C3R(const int16_t* src1, int32_t src1Stride,
    const int16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormDiff_Inf_16s_C4R(const int16_t* src1, int32_t src1Stride,
    const int16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
/* The magnitude counts, so the sources may be swapped: 3 against 10 gives 7 either way, not the
   65529 of a 16-bit subtraction that wraps round. */
VEKAPI(VekStatus) vekiNormDiff_Inf_16u_C1R(const uint16_t* src1, int32_t src1Stride,
    const uint16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormDiff_Inf_16u_C3R(const uint16_t* src1, int32_t src1Stride,
    const uint16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormDiff_Inf_16u_C4R(const uint16_t* src1, int32_t src1Stride,
    const uint16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
/* A pixel that is NaN in either image has no difference and is passed over: (1, NaN) against (1,
   5) gives 0. A result of 0 therefore does not prove that the images are equal. */
VEKAPI(VekStatus) vekiNormDiff_Inf_32f_C1R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormDiff_Inf_32f_C3R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormDiff_Inf_32f_C4R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, VekImageSize roi, double* norm);
/* This suits a test against a tolerance: a result of 2 means that no pixel differs by more than 2,
   however large the image is. */
VEKAPI(VekStatus) vekiNormDiff_Inf_8u_C1R(const uint8_t* src1, int32_t src1Stride,
    const uint8_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormDiff_Inf_8u_C3R(const uint8_t* src1, int32_t src1Stride,
    const uint8_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormDiff_Inf_8u_C4R(const uint8_t* src1, int32_t src1Stride,
    const uint8_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
/* It is not the difference of the two norms: (5, 1) against (2, 4) gives 3 + 3 = 6, though both
   images have an L1 norm of 6. */
VEKAPI(VekStatus) vekiNormDiff_L1_16s_C1R(const int16_t* src1, int32_t src1Stride,
    const int16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormDiff_L1_16s_C3R(const int16_t* src1, int32_t src1Stride,
    const int16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormDiff_L1_16s_C4R(const int16_t* src1, int32_t src1Stride,
    const int16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
/* For the mean absolute difference, divide by width times height, as the sum covers the whole
   region. */
VEKAPI(VekStatus) vekiNormDiff_L1_16u_C1R(const uint16_t* src1, int32_t src1Stride,
    const uint16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormDiff_L1_16u_C3R(const uint16_t* src1, int32_t src1Stride,
    const uint16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormDiff_L1_16u_C4R(const uint16_t* src1, int32_t src1Stride,
    const uint16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
/* The possible error without vekAccuracyHigh is relative to the sum of the differences, not to the
   brightness of the images. */
VEKAPI(VekStatus) vekiNormDiff_L1_32f_C1R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, VekImageSize roi, double* norm, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiNormDiff_L1_32f_C3R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, VekImageSize roi, double* norm, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiNormDiff_L1_32f_C4R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, VekImageSize roi, double* norm, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiNormDiff_L1_8u_C1R(const uint8_t* src1, int32_t src1Stride,
    const uint8_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormDiff_L1_8u_C3R(const uint8_t* src1, int32_t src1Stride,
    const uint8_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormDiff_L1_8u_C4R(const uint8_t* src1, int32_t src1Stride,
    const uint8_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
/* Pixels are compared place by place: (1, 5) against (4, 1) has differences of 3 and 4 and gives
   5. */
VEKAPI(VekStatus) vekiNormDiff_L2_16s_C1R(const int16_t* src1, int32_t src1Stride,
    const int16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormDiff_L2_16s_C3R(const int16_t* src1, int32_t src1Stride,
    const int16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormDiff_L2_16s_C4R(const int16_t* src1, int32_t src1Stride,
    const int16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormDiff_L2_16u_C1R(const uint16_t* src1, int32_t src1Stride,
    const uint16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormDiff_L2_16u_C3R(const uint16_t* src1, int32_t src1Stride,
    const uint16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormDiff_L2_16u_C4R(const uint16_t* src1, int32_t src1Stride,
    const uint16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
/* The squares that must fit single precision are those of the differences. Two images with large
   values may thus still give a finite result where the norm of either alone would be infinite. */
VEKAPI(VekStatus) vekiNormDiff_L2_32f_C1R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, VekImageSize roi, double* norm, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiNormDiff_L2_32f_C3R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, VekImageSize roi, double* norm, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiNormDiff_L2_32f_C4R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, VekImageSize roi, double* norm, VekAccuracyHint hint);
/* The mean squared error follows from the result squared, divided by width times height: 100
   pixels that each differ by 2 give 20, and 400 / 100 is 4. */
VEKAPI(VekStatus) vekiNormDiff_L2_8u_C1R(const uint8_t* src1, int32_t src1Stride,
    const uint8_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormDiff_L2_8u_C3R(const uint8_t* src1, int32_t src1Stride,
    const uint8_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormDiff_L2_8u_C4R(const uint8_t* src1, int32_t src1Stride,
    const uint8_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);

/* The norm of the difference over that of src2. Where the latter is 0, the result is infinite, or no number if there is
   no difference either, and the function returns vekStatusZeroDenominatorWarning. A NaN there counts as 0, but in
   vekiNormRel_Inf_32f_C1R, which passes it on. */
VEKAPI(VekStatus) vekiNormRel_Inf_16s_C1R(const int16_t* src1, int32_t src1Stride,
    const int16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
/* The sources cannot be swapped, as src2 is the reference: (3, 5) against (4, 10) gives 5 / 10 =
   0.5, the other way round 5 / 5 = 1. */
VEKAPI(VekStatus) vekiNormRel_Inf_16s_C3R(const int16_t* src1, int32_t src1Stride,
    const int16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
/* Each channel has its own divisor. If only one channel of src2 is black, the warning is returned
   for the whole call, yet the quotients of the other channels still hold. */
VEKAPI(VekStatus) vekiNormRel_Inf_16s_C4R(const int16_t* src1, int32_t src1Stride,
    const int16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormRel_Inf_16u_C1R(const uint16_t* src1, int32_t src1Stride,
    const uint16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
/* The largest difference and the largest reference value may come from different pixels: (0, 100)
   against (10, 100) gives 10 / 100 = 0.1, though the first pixel is off by all of its value. */
VEKAPI(VekStatus) vekiNormRel_Inf_16u_C3R(const uint16_t* src1, int32_t src1Stride,
    const uint16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormRel_Inf_16u_C4R(const uint16_t* src1, int32_t src1Stride,
    const uint16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
/* If src2 is nothing but NaNs, its norm is a NaN and so is the result. Test the result itself
   here, since the zero-denominator warning is for a norm of 0. */
VEKAPI(VekStatus) vekiNormRel_Inf_32f_C1R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, VekImageSize roi, double* norm);
/* Unlike the form for one channel, a channel of src2 that holds only NaNs counts as a zero divisor
   here and leads to the warning. Code that handles both forms must expect either sign of such
   input. */
VEKAPI(VekStatus) vekiNormRel_Inf_32f_C3R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormRel_Inf_32f_C4R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, VekImageSize roi, double* norm);
/* The result may exceed 1: a src1 of 255 against a src2 of 1 gives 254. */
VEKAPI(VekStatus) vekiNormRel_Inf_8u_C1R(const uint8_t* src1, int32_t src1Stride,
    const uint8_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormRel_Inf_8u_C3R(const uint8_t* src1, int32_t src1Stride,
    const uint8_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormRel_Inf_8u_C4R(const uint8_t* src1, int32_t src1Stride,
    const uint8_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
/* Both sums are taken over the same pixels, so the size of the region cancels out and results of
   different sizes can be compared: (8, 12) against (10, 10) gives 4 / 20 = 0.2. */
VEKAPI(VekStatus) vekiNormRel_L1_16s_C1R(const int16_t* src1, int32_t src1Stride,
    const int16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormRel_L1_16s_C3R(const int16_t* src1, int32_t src1Stride,
    const int16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormRel_L1_16s_C4R(const int16_t* src1, int32_t src1Stride,
    const int16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormRel_L1_16u_C1R(const uint16_t* src1, int32_t src1Stride,
    const uint16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormRel_L1_16u_C3R(const uint16_t* src1, int32_t src1Stride,
    const uint16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormRel_L1_16u_C4R(const uint16_t* src1, int32_t src1Stride,
    const uint16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
/* Without vekAccuracyHigh both the difference and the divisor may be off by 3e-4, so the quotient
   may be off by about 6e-4 of its value. */
VEKAPI(VekStatus) vekiNormRel_L1_32f_C1R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, VekImageSize roi, double* norm, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiNormRel_L1_32f_C3R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, VekImageSize roi, double* norm, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiNormRel_L1_32f_C4R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, VekImageSize roi, double* norm, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiNormRel_L1_8u_C1R(const uint8_t* src1, int32_t src1Stride,
    const uint8_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormRel_L1_8u_C3R(const uint8_t* src1, int32_t src1Stride,
    const uint8_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormRel_L1_8u_C4R(const uint8_t* src1, int32_t src1Stride,
    const uint8_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
/* A src1 of zeros gives 1 for any src2 that is not all 0: against (3, 4) both norms are 5. Values
   above 1 mean that src1 is a worse match than an empty image. */
VEKAPI(VekStatus) vekiNormRel_L2_16s_C1R(const int16_t* src1, int32_t src1Stride,
    const int16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormRel_L2_16s_C3R(const int16_t* src1, int32_t src1Stride,
    const int16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormRel_L2_16s_C4R(const int16_t* src1, int32_t src1Stride,
    const int16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormRel_L2_16u_C1R(const uint16_t* src1, int32_t src1Stride,
    const uint16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormRel_L2_16u_C3R(const uint16_t* src1, int32_t src1Stride,
    const uint16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormRel_L2_16u_C4R(const uint16_t* src1, int32_t src1Stride,
    const uint16_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
/* The limits of single precision hold for both norms. Where src2 has only values of about 1e-23,
   its norm becomes 0 and the warning is returned, though the image is not empty. Where both norms
   become infinite, their quotient is no number. */
VEKAPI(VekStatus) vekiNormRel_L2_32f_C1R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, VekImageSize roi, double* norm, VekAccuracyHint hint);
/* One channel out of range is reason enough for vekAccuracyHigh, as the hint cannot be chosen for
   each channel. */
VEKAPI(VekStatus) vekiNormRel_L2_32f_C3R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, VekImageSize roi, double* norm, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiNormRel_L2_32f_C4R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, VekImageSize roi, double* norm, VekAccuracyHint hint);
/* The result converts to a signal-to-noise ratio in decibels as -20 times its decimal logarithm,
   with src2 as the signal: 0.1 is 20 dB. Equal images give 0, which has no logarithm. */
VEKAPI(VekStatus) vekiNormRel_L2_8u_C1R(const uint8_t* src1, int32_t src1Stride,
    const uint8_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
VEKAPI(VekStatus) vekiNormRel_L2_8u_C3R(const uint8_t* src1, int32_t src1Stride,
    const uint8_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);
/* All four quotients are written, so a constant fourth channel that is equal in both images gives
   0, or no number and the warning if it is 0 throughout. */
VEKAPI(VekStatus) vekiNormRel_L2_8u_C4R(const uint8_t* src1, int32_t src1Stride,
    const uint8_t* src2, int32_t src2Stride, VekImageSize roi, double* norm);

#endif
