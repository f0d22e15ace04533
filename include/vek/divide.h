/* Quotients of images. Of two images the first is the divisor: dst = src2 / src1; in place, srcDst = srcDst / src.
   Integer quotients are multiplied by 2 to the power of -scaleShift, rounded and limited to the range of the type;
   every scaleShift will do. All functions refuse null pointers and empty sizes, and strides below 1 but where 16-bit
   unsigned images are divided without a rounding of the caller's choice. A destination may be one of the sources.

   Where a divisor is zero, the result is the limit of the type that has the dividend's sign, or 0 for 0 / 0; for floats
   it is an infinity or a NaN. That NaN has a sign, which minima and maxima of windows tell apart (morphology.h). The
   whole image is written, and vekStatusZeroDenominatorWarning returned. */
#ifndef VEK_DIVIDE_H
#define VEK_DIVIDE_H

#include "types.h"

/* dst = src2 / src1, halves rounded to the even integer. 16-bit unsigned quotients with alpha: one that is within
   1/65536 of a half may go either way; where scaleShift is above 16 all are 0, without a warning of zero divisors. */
VEKAPI(VekStatus) vekiDiv_8u_C1RSfs(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* The quotient is scaled before it is rounded, and limited last. With a divisor of 4 and
   scaleShift 0, a dividend of 10 gives 2.5 and so 2, and 14 gives 3.5 and so 4. With scaleShift -3
   the same 10 gives 2.5 * 8 = 20, which keeps the fraction, but 200 gives 400 and is cut to 255. */
VEKAPI(VekStatus) vekiDiv_8u_C3RSfs(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* The divisor may be overwritten as well: pass src1 as dst too, and the quotients replace the
   divisors. To overwrite the dividend, the in-place forms save an argument. */
VEKAPI(VekStatus) vekiDiv_8u_C4RSfs(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* The forms for three channels, four channels and alpha take the same parameter types, so the
   compiler can't tell when an image is handed to the wrong one. The suffix has to match the layout
   of all three images. */
VEKAPI(VekStatus) vekiDiv_8u_AC4RSfs(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* The image that is kept is the divisor, and the one that is overwritten the dividend. With 4 in
   src and 20 in srcDst, srcDst becomes 5; with the arguments swapped, 4 / 20 is rounded to 0. */
VEKAPI(VekStatus) vekiDiv_8u_C1IRSfs(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
/* Each channel is divided by its own number of the divisor's pixel. A divisor of (0, 2, 5) turns
   (9, 9, 9) into (255, 4, 2): the zero gives the limit, 4.5 goes to the even 4, and 1.8 is rounded
   up. One zero in one channel is enough for the warning. */
VEKAPI(VekStatus) vekiDiv_8u_C3IRSfs(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_8u_C4IRSfs(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
/* A second call divides the results of the first, which were already rounded. 11 / 2 gives 5.5 and
   so 6, and 6 / 4 gives 1.5 and so 2, whereas 11 / 8 in one step gives 1. */
VEKAPI(VekStatus) vekiDiv_8u_AC4IRSfs(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
/* This is the case in which strides below 1 aren't refused. A caller who counts on the status to
   catch a zero or negative stride must test it beforehand; the forms of vekiDiv_Round_16u do
   refuse it. */
VEKAPI(VekStatus) vekiDiv_16u_C1RSfs(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* Ratios near 1 need a negative scaleShift to keep their fraction. With -15, 1 / 3 becomes
   10922.67 and so 10923, and quotients just below 2 still fit; 2 itself would be 65536 and is cut
   to 65535. */
VEKAPI(VekStatus) vekiDiv_16u_C3RSfs(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_16u_C4RSfs(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* For divisors other than zero, the zeros above a scaleShift of 16 are what rounding gives anyway:
   the largest quotient, 65535, times 2 to the power of -17 is just below 0.5. At 16 it is still
   0.99998 and so 1. Zero divisors are where this form differs: with scaleShift 17, 7 / 0 gives 0
   here, but 65535 in the forms without alpha. */
VEKAPI(VekStatus) vekiDiv_16u_AC4RSfs(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_16u_C1IRSfs(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_16u_C3IRSfs(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_16u_C4IRSfs(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
/* What is said of 16-bit quotients with alpha holds in place too, so a missing warning doesn't
   prove that src was free of zeros once scaleShift is above 16. */
VEKAPI(VekStatus) vekiDiv_16u_AC4IRSfs(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
/* Halves go to the even integer on both sides of zero: -5 / 2 gives -2 and -7 / 2 gives -4. A zero
   divisor gives 32767 for 5 and -32768 for -5. -32768 / -1 would be 32768, one more than the type
   holds, and becomes 32767. */
VEKAPI(VekStatus) vekiDiv_16s_C1RSfs(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_16s_C3RSfs(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_16s_C4RSfs(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_16s_AC4RSfs(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* The sign at a zero divisor comes from srcDst, the dividend, and is read before the quotient
   replaces it. Afterwards a -32768 may be a limit or a true quotient, and the image alone doesn't
   tell which. */
VEKAPI(VekStatus) vekiDiv_16s_C1IRSfs(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_16s_C3IRSfs(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_16s_C4IRSfs(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_16s_AC4IRSfs(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
/* There is no scaleShift, and nothing is limited: 1 / 0 is an infinity, -1 / 0 a negative one, and
   0 / 0 a NaN. The warning still comes with a complete image, so callers shouldn't treat it like a
   refusal. */
VEKAPI(VekStatus) vekiDiv_32f_C1R(const float* src1, int32_t src1Stride, const float* src2, int32_t src2Stride,
    float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiDiv_32f_C3R(const float* src1, int32_t src1Stride, const float* src2, int32_t src2Stride,
    float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiDiv_32f_C4R(const float* src1, int32_t src1Stride, const float* src2, int32_t src2Stride,
    float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiDiv_32f_AC4R(const float* src1, int32_t src1Stride, const float* src2, int32_t src2Stride,
    float* dst, int32_t dstStride, VekImageSize roi);
/* Infinities and NaNs stay in srcDst and enter whatever is computed next. A later division leaves
   a NaN a NaN, whatever the divisor. */
VEKAPI(VekStatus) vekiDiv_32f_C1IR(const float* src, int32_t srcStride, float* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiDiv_32f_C3IR(const float* src, int32_t srcStride, float* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiDiv_32f_C4IR(const float* src, int32_t srcStride, float* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiDiv_32f_AC4IR(const float* src, int32_t srcStride, float* srcDst, int32_t srcDstStride,
    VekImageSize roi);

/* dst = src2 / src1, rounded as `rounding` says; refuses any other value. */
VEKAPI(VekStatus) vekiDiv_Round_16s_C1RSfs(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, VekRounding rounding,
    int32_t scaleShift);
/* Unlike vekiDiv_16u_C1RSfs, this refuses strides below 1, so changing a call from one to the
   other can turn a stride that passed into an error. */
VEKAPI(VekStatus) vekiDiv_Round_16u_C1RSfs(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, VekRounding rounding,
    int32_t scaleShift);
/* The chosen rounding is applied once, to the scaled quotient. 11 / 2 with scaleShift 2 is 1.375,
   which the nearest integer makes 1; rounding 5.5 to 6 first and then scaling to 1.5 could end at
   2. */
VEKAPI(VekStatus) vekiDiv_Round_8u_C1RSfs(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, VekRounding rounding,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_Round_16s_C3RSfs(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, VekRounding rounding,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_Round_16u_C3RSfs(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, VekRounding rounding,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_Round_8u_C3RSfs(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, VekRounding rounding,
    int32_t scaleShift);
/* The rounding matters where the scaled quotient isn't whole: -7 / 2 is -3.5 and may become -4 or
   -3, but -8 / 2 is -4 under any rounding. */
VEKAPI(VekStatus) vekiDiv_Round_16s_C4RSfs(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, VekRounding rounding,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_Round_16u_C4RSfs(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, VekRounding rounding,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_Round_8u_C4RSfs(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, VekRounding rounding,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_Round_16s_AC4RSfs(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, VekRounding rounding,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_Round_16u_AC4RSfs(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, VekRounding rounding,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_Round_8u_AC4RSfs(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, VekRounding rounding,
    int32_t scaleShift);
/* The rounding stands before scaleShift here, too. When a call of vekiDiv_16s_C1IRSfs is changed
   to this one, the new argument goes in between and not at the end. */
VEKAPI(VekStatus) vekiDiv_Round_16s_C1IRSfs(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_Round_16u_C1IRSfs(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);
/* Zero divisors don't depend on the rounding: 5 / 0 is 255 and 0 / 0 is 0, whichever is chosen. */
VEKAPI(VekStatus) vekiDiv_Round_8u_C1IRSfs(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_Round_16s_C3IRSfs(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_Round_16u_C3IRSfs(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_Round_8u_C3IRSfs(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_Round_16s_C4IRSfs(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_Round_16u_C4IRSfs(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_Round_8u_C4IRSfs(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_Round_16s_AC4IRSfs(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_Round_16u_AC4IRSfs(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);
VEKAPI(VekStatus) vekiDiv_Round_8u_AC4IRSfs(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);

/* dst = src / value; in place, srcDst = srcDst / value. Refuses a zero constant. Floats are multiplied by its
   reciprocal: 21 / 7 gives 3.0000002. Halves go to the even integer, but a quotient of 16-bit images that is a half or
   very close to one may go either way. */
VEKAPI(VekStatus) vekiDivC_8u_C1RSfs(const uint8_t* src, int32_t srcStride, uint8_t value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* value points to three divisors, one for each channel, where the form for one channel takes the
   number itself. A zero constant is an error here and not a warning, unlike a zero in a divisor
   image. */
VEKAPI(VekStatus) vekiDivC_8u_C3RSfs(const uint8_t* src, int32_t srcStride, const uint8_t* value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDivC_8u_C4RSfs(const uint8_t* src, int32_t srcStride, const uint8_t* value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDivC_8u_AC4RSfs(const uint8_t* src, int32_t srcStride, const uint8_t* value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* The divisor comes first, as in the in-place forms of vekiDiv. Together with scaleShift it
   reaches divisors that the type can't hold: 150 with scaleShift 1 divides by 300, and 5 with
   scaleShift -1 divides by 2.5, so that 10 gives 4. */
VEKAPI(VekStatus) vekiDivC_8u_C1IRSfs(uint8_t value, uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiDivC_8u_C3IRSfs(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDivC_8u_C4IRSfs(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDivC_8u_AC4IRSfs(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
/* 5 / 2 may give 2 or 3 here, while vekiDivC_8u_C1RSfs gives 2. Tests shouldn't expect a certain
   result for halves. */
VEKAPI(VekStatus) vekiDivC_16u_C1RSfs(const uint16_t* src, int32_t srcStride, uint16_t value, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDivC_16u_C3RSfs(const uint16_t* src, int32_t srcStride, const uint16_t* value,
    uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDivC_16u_C4RSfs(const uint16_t* src, int32_t srcStride, const uint16_t* value,
    uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDivC_16u_AC4RSfs(const uint16_t* src, int32_t srcStride, const uint16_t* value,
    uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDivC_16u_C1IRSfs(uint16_t value, uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiDivC_16u_C3IRSfs(const uint16_t* value, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDivC_16u_C4IRSfs(const uint16_t* value, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDivC_16u_AC4IRSfs(const uint16_t* value, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
/* The freedom with halves holds for signed images as well: -5 / 2 may give -2 or -3. Dividing by
   -1 turns -32768 into 32767, the limit. */
VEKAPI(VekStatus) vekiDivC_16s_C1RSfs(const int16_t* src, int32_t srcStride, int16_t value, int16_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDivC_16s_C3RSfs(const int16_t* src, int32_t srcStride, const int16_t* value, int16_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDivC_16s_C4RSfs(const int16_t* src, int32_t srcStride, const int16_t* value, int16_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDivC_16s_AC4RSfs(const int16_t* src, int32_t srcStride, const int16_t* value,
    int16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDivC_16s_C1IRSfs(int16_t value, int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiDivC_16s_C3IRSfs(const int16_t* value, int16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDivC_16s_C4IRSfs(const int16_t* value, int16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiDivC_16s_AC4IRSfs(const int16_t* value, int16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
/* Two roundings take place, of the reciprocal and of the product. As a float, 1 / 7 is slightly
   too large, and 21 times it lands on the next float above 3. For a constant such as 4, whose
   reciprocal 0.25 is exact, the result is that of a true division. Compare results with a
   tolerance. */
VEKAPI(VekStatus) vekiDivC_32f_C1R(const float* src, int32_t srcStride, float value, float* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiDivC_32f_C3R(const float* src, int32_t srcStride, const float* value, float* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiDivC_32f_C4R(const float* src, int32_t srcStride, const float* value, float* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiDivC_32f_AC4R(const float* src, int32_t srcStride, const float* value, float* dst,
    int32_t dstStride, VekImageSize roi);
/* Multiplying by value again needn't bring the old image back: 21 divided by 7 is 3.0000002, and 7
   times that is 21.000002. */
VEKAPI(VekStatus) vekiDivC_32f_C1IR(float value, float* srcDst, int32_t srcDstStride, VekImageSize roi);
/* Constants of (1, 2, 4) turn a pixel of (8, 8, 8) into (8, 4, 2). */
VEKAPI(VekStatus) vekiDivC_32f_C3IR(const float* value, float* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiDivC_32f_C4IR(const float* value, float* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiDivC_32f_AC4IR(const float* value, float* srcDst, int32_t srcDstStride, VekImageSize roi);

#endif
