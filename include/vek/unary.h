/* Functions of every channel of one image: absolute value, square, square root, exponential, natural logarithm.

   All refuse, in this order, null pointers, empty sizes and strides below 1. Integer results (Sfs) are f(x) times 2 to
   the power of -scaleShift, rounded to the nearest integer, an even one between two, and limited to the element type;
   no scaleShift is refused. */
#ifndef VEK_UNARY_H
#define VEK_UNARY_H

#include "types.h"

/* Absolute value; the lowest 16-bit number gives the highest. */
VEKAPI(VekStatus) vekiAbs_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
/* The channel count is fixed by the function's name alone. The parameters are the same as for one
   channel, so the compiler can't notice a call with the wrong layout. */
VEKAPI(VekStatus) vekiAbs_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAbs_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
/* The parameters are exactly those of the C4R function, so either name compiles in place of the
   other and the choice must be made by the caller. */
VEKAPI(VekStatus) vekiAbs_16s_AC4R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
/* With one pointer and one stride for reading and writing, the source is lost. A second call
   changes nothing more: -5 becomes 5 and stays 5, -32768 becomes 32767 and stays so. */
VEKAPI(VekStatus) vekiAbs_16s_C1IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAbs_16s_C3IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAbs_16s_C4IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAbs_16s_AC4IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi);
/* Floats need no limit here, since the opposite of a finite float is itself a float; 16-bit
   numbers reach from -32768 to 32767 and lack that symmetry. */
VEKAPI(VekStatus) vekiAbs_32f_C1R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAbs_32f_C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAbs_32f_C4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAbs_32f_AC4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
/* As with the 16-bit numbers, the signs can't be recovered afterwards; keep a copy where they
   still matter. */
VEKAPI(VekStatus) vekiAbs_32f_C1IR(float* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAbs_32f_C3IR(float* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAbs_32f_C4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAbs_32f_AC4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi);

/* Square. */
VEKAPI(VekStatus) vekiSqr_8u_C1RSfs(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
/* With scaleShift 0, numbers from 16 on give 255, as 16 * 16 = 256 is already too large. A
   scaleShift of 8 keeps the whole range apart from the limit: 255 * 255 = 65025, divided by 256 is
   254.004, which gives 254. */
VEKAPI(VekStatus) vekiSqr_8u_C3RSfs(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
/* A negative scaleShift multiplies: with -1, 10 gives 100 * 2 = 200, and 12 gives 288, limited to
   255. */
VEKAPI(VekStatus) vekiSqr_8u_C4RSfs(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSqr_8u_AC4RSfs(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
/* Repeated calls go on squaring what the last one wrote: with scaleShift 0, 3 becomes 9, then 81,
   then 255. The scaleShift must therefore be right at the first call. */
VEKAPI(VekStatus) vekiSqr_8u_C1IRSfs(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiSqr_8u_C3IRSfs(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiSqr_8u_C4IRSfs(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiSqr_8u_AC4IRSfs(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
/* With scaleShift 0, 255 gives 65025 and numbers from 256 on give 65535. The highest square, 65535
   * 65535 = 4294836225, fits an unsigned 32-bit number but not a signed one; with scaleShift 16 it
   gives 65534. */
VEKAPI(VekStatus) vekiSqr_16u_C1RSfs(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
/* A square that falls halfway between two integers goes to the lower one, because that one is
   even: 6 with scaleShift 3 is 36 / 8 = 4.5 and gives 4, 10 is 100 / 8 = 12.5 and gives 12. */
VEKAPI(VekStatus) vekiSqr_16u_C3RSfs(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSqr_16u_C4RSfs(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSqr_16u_AC4RSfs(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
/* The result has the same 16 bits as the source, so what the limit or the rounding takes away is
   gone for good; a larger scaleShift loses small numbers, a smaller one large numbers. */
VEKAPI(VekStatus) vekiSqr_16u_C1IRSfs(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiSqr_16u_C3IRSfs(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiSqr_16u_C4IRSfs(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiSqr_16u_AC4IRSfs(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
/* Squares are never negative, so the lower half of the result's range stays unused. With
   scaleShift 0, 181 gives 32761 and 182 gives 32767, the limit. */
VEKAPI(VekStatus) vekiSqr_16s_C1RSfs(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
/* The lowest number has the largest square: -32768 gives 1073741824, which with scaleShift 15 is
   32768 and is limited to 32767, while 32767 gives 32766. */
VEKAPI(VekStatus) vekiSqr_16s_C3RSfs(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSqr_16s_C4RSfs(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSqr_16s_AC4RSfs(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
/* The sign is lost along with the source: -7 and 7 both leave 49 with scaleShift 0. */
VEKAPI(VekStatus) vekiSqr_16s_C1IRSfs(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiSqr_16s_C3IRSfs(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiSqr_16s_C4IRSfs(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiSqr_16s_AC4IRSfs(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
/* There is no scaleShift and no limit to an integer range. Magnitudes above about 1.8e19 have
   squares beyond the largest finite float. */
VEKAPI(VekStatus) vekiSqr_32f_C1R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiSqr_32f_C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiSqr_32f_C4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiSqr_32f_AC4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
/* The source is replaced, so a second call gives the fourth power: 3 becomes 9, then 81. */
VEKAPI(VekStatus) vekiSqr_32f_C1IR(float* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSqr_32f_C3IR(float* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSqr_32f_C4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSqr_32f_AC4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi);

/* Square root. Where a colour is negative, the result is 0 or, for floats, a NaN; the whole image is finished and
   vekStatusNegativeRootWarning returned. */
VEKAPI(VekStatus) vekiSqrt_8u_C1RSfs(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
/* With scaleShift 0, 0 to 255 shrink to 0 to 16. A scaleShift of -4 spreads them over the whole
   type: 255 gives 15.9687 * 16 = 255.4995, rounded to 255, and 2 gives 22.63, rounded to 23. */
VEKAPI(VekStatus) vekiSqrt_8u_C3RSfs(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
/* Halves arise only from perfect squares with a positive scaleShift, as other roots are
   irrational. With scaleShift 1, 9 gives 1.5 and becomes 2, 25 gives 2.5 and becomes 2 as well. */
VEKAPI(VekStatus) vekiSqrt_8u_AC4RSfs(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSqrt_8u_C1IRSfs(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiSqrt_8u_C3IRSfs(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiSqrt_8u_AC4IRSfs(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
/* Unsigned sources hold no negative numbers, so the warning about negative roots has no cause
   here. A scaleShift of -8 uses the whole range: 65535 gives 65535.49999, rounded to 65535. */
VEKAPI(VekStatus) vekiSqrt_16u_C1RSfs(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSqrt_16u_C3RSfs(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSqrt_16u_AC4RSfs(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSqrt_16u_C1IRSfs(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiSqrt_16u_C3IRSfs(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiSqrt_16u_AC4IRSfs(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
/* The root of 32767 is 181.02, so a scaleShift of -7 still fits with 23170, while -8 would give
   46340 and be limited to 32767. */
VEKAPI(VekStatus) vekiSqrt_16s_C1RSfs(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSqrt_16s_C3RSfs(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSqrt_16s_AC4RSfs(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
/* A negative number leaves 0, just as a true 0 does. Once the source is overwritten, the returned
   status is all that tells of it, and it doesn't say where. */
VEKAPI(VekStatus) vekiSqrt_16s_C1IRSfs(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiSqrt_16s_C3IRSfs(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiSqrt_16s_AC4IRSfs(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
/* Unlike the 0 of the integer functions, a NaN marks the place of a negative number in the result,
   but it also spreads through later arithmetic; test the status before going on. */
VEKAPI(VekStatus) vekiSqrt_32f_C1R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiSqrt_32f_C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiSqrt_32f_AC4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiSqrt_32f_C1IR(float* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSqrt_32f_C3IR(float* srcDst, int32_t srcDstStride, VekImageSize roi);
/* This is the one C4 square root declared here; the other functions for four channels are AC4. To
   keep the source, copy the image first and work on the copy. */
VEKAPI(VekStatus) vekiSqrt_32f_C4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSqrt_32f_AC4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi);

/* Exponential. Integers round half up. */
VEKAPI(VekStatus) vekiExp_8u_C1RSfs(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
/* Large numbers soon reach the limit: with scaleShift 0, 5 gives 148 and 6 gives 255, as the
   exponential is 403.4. With scaleShift 8, 10 gives 86, 11 gives 234 and 12 gives 255. */
VEKAPI(VekStatus) vekiExp_8u_C3RSfs(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
/* The rule for halves matters for a source of 0 alone, since the exponential of any other integer
   is irrational: with scaleShift 1, 0 gives 0.5 and becomes 1, where rounding to even would give
   0. */
VEKAPI(VekStatus) vekiExp_8u_C1IRSfs(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiExp_8u_C3IRSfs(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
/* With scaleShift 0, 11 gives 59874 and numbers from 12 on give 65535, so most of the source's
   range ends at the limit unless scaleShift is large. */
VEKAPI(VekStatus) vekiExp_16u_C1RSfs(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiExp_16u_C3RSfs(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiExp_16u_C1IRSfs(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiExp_16u_C3IRSfs(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
/* Negative numbers have exponentials between 0 and 1, which scaleShift 0 rounds to 0: -1 gives
   0.37. A negative scaleShift keeps them: with -10, -1 gives 376.7, rounded to 377. At scaleShift
   0, 10 gives 22026 and 11 the limit, 32767. */
VEKAPI(VekStatus) vekiExp_16s_C1RSfs(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiExp_16s_C3RSfs(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiExp_16s_C1IRSfs(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiExp_16s_C3IRSfs(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
/* Above about 88.7 the exponential exceeds the largest finite float; a source with such numbers
   must be scaled down beforehand, as there is no scaleShift here. */
VEKAPI(VekStatus) vekiExp_32f_C1R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiExp_32f_C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiExp_32f_C1IR(float* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiExp_32f_C3IR(float* srcDst, int32_t srcDstStride, VekImageSize roi);

/* Natural logarithm. Zero and negative numbers give the lowest value of an integer type; for floats, minus infinity and
   a NaN. The whole image is finished, and vekStatusLogOfZeroWarning or vekStatusLogOfNegativeWarning returned; for an
   image with both, either of them. */
VEKAPI(VekStatus) vekiLn_8u_C1RSfs(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
/* A source of 0 gives 0, the lowest value of the type, and so does 1, whose logarithm is 0. The
   warning alone tells them apart, and it speaks for the whole image, not for one channel. */
VEKAPI(VekStatus) vekiLn_8u_C3RSfs(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
/* The logarithm of 255 is 5.54, so scaleShift 0 leaves just 0 to 6. A scaleShift of -5 gives up to
   177; with -6 it would be 354, limited to 255. */
VEKAPI(VekStatus) vekiLn_8u_C1IRSfs(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiLn_8u_C3IRSfs(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
/* The highest logarithm is 11.09. A scaleShift of -12 turns it into 45426, while -13 exceeds the
   type and is limited to 65535. */
VEKAPI(VekStatus) vekiLn_16u_C1RSfs(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiLn_16u_C3RSfs(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiLn_16u_C1IRSfs(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiLn_16u_C3IRSfs(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
/* Here -32768 marks a source of 0 or below without doubt, since the logarithms of 1 and more are
   not negative. With scaleShift -11, 32767 gives 21293; with -12 the highest numbers reach the
   limit. */
VEKAPI(VekStatus) vekiLn_16s_C1RSfs(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiLn_16s_C3RSfs(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi, int32_t scaleShift);
/* Zero and negative numbers both become -32768, so after this call the image no longer shows which
   of them it held. */
VEKAPI(VekStatus) vekiLn_16s_C1IRSfs(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiLn_16s_C3IRSfs(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
/* Minus infinity and NaN keep zero and negative numbers apart in the result, and negative results
   are ordinary: they come from numbers between 0 and 1, as 0.5 gives -0.69. */
VEKAPI(VekStatus) vekiLn_32f_C1R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiLn_32f_C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
/* A second call takes the logarithm of the logarithm: 0.5 becomes -0.69, then a NaN with a
   warning. */
VEKAPI(VekStatus) vekiLn_32f_C1IR(float* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiLn_32f_C3IR(float* srcDst, int32_t srcDstStride, VekImageSize roi);

#endif
