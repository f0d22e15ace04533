/* Products of images. Constants come by value for one channel, else as an array of one for each colour. All functions
   refuse null pointers and empty sizes. A destination may be one of the sources. */
#ifndef VEK_MULTIPLY_H
#define VEK_MULTIPLY_H

#include "types.h"

/* dst = src1 * src2; in place, srcDst = src * srcDst. Integer results are multiplied by 2 to the power of -scaleShift,
   rounded to the nearest integer (halves to the even one) and limited to the range of the type; every scaleShift will
   do. Strides are not tested: 0 repeats a row, a negative one walks upward. */
VEKAPI(VekStatus) vekiMul_8u_C1RSfs(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* Products of two bytes reach 255 * 255 = 65025, so with scaleShift 0 anything above 255 ends as
   255. A scaleShift of 8 brings the whole range back into a byte: 65025 / 256 is about 254.004 and
   gives 254, not 255. */
VEKAPI(VekStatus) vekiMul_8u_C3RSfs(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* Halves go to the even neighbour, so they do not drift upward over an image: with scaleShift 1 a
   product of 5 is 2.5 and gives 2, while 7 is 3.5 and gives 4. */
VEKAPI(VekStatus) vekiMul_8u_C4RSfs(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* A negative scaleShift enlarges the product before it is limited: with -2, 10 * 3 = 30 becomes
   120, but 10 * 7 = 70 becomes 280 and ends as 255. */
VEKAPI(VekStatus) vekiMul_8u_AC4RSfs(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* The second factor is lost, as the result takes its place. A repeated call multiplies again: with
   src 2 and scaleShift 0, a 3 in srcDst becomes 6, then 12. */
VEKAPI(VekStatus) vekiMul_8u_C1IRSfs(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
/* With srcStride 0 a single row of factors serves the whole image, for example one weight for each
   column, without a full-size src. */
VEKAPI(VekStatus) vekiMul_8u_C3IRSfs(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
/* For an image that is walked upward, the pointer must name the row where the walk begins, which
   is the one highest in memory, together with the negative stride. */
VEKAPI(VekStatus) vekiMul_8u_C4IRSfs(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiMul_8u_AC4IRSfs(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
/* The largest product, 65535 * 65535 = 4294836225, fits an unsigned 32-bit integer but not a
   signed one. A scaleShift of 16 turns it into 65534. */
VEKAPI(VekStatus) vekiMul_16u_C1RSfs(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* The choice of scaleShift decides whether bright pixels are cut off: 40000 * 40000 = 1600000000
   gives 48828 with 15, but with 14 it would be 97656 and ends as 65535. */
VEKAPI(VekStatus) vekiMul_16u_C3RSfs(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* Large shifts are valid and simply leave nothing: from 33 on even the largest product is below
   one half and each result is 0, while 32 still rounds that product to 1. */
VEKAPI(VekStatus) vekiMul_16u_C4RSfs(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* At the other end, a scaleShift of -16 or less drives each product but 0 to 65535, since even 1
   becomes 65536. A product of 0 stays 0. */
VEKAPI(VekStatus) vekiMul_16u_AC4RSfs(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* This gives the same result as the form with three images where dst is the same image as src2.
   The order of the factors does not matter to the product. */
VEKAPI(VekStatus) vekiMul_16u_C1IRSfs(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiMul_16u_C3IRSfs(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiMul_16u_C4IRSfs(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiMul_16u_AC4IRSfs(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
/* One pair of values exceeds the range even with scaleShift 15: -32768 * -32768 = 1073741824
   becomes 32768 and is limited to 32767. The product of -32768 and 32767 becomes -32767 and fits. */
VEKAPI(VekStatus) vekiMul_16s_C1RSfs(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* Negative halves go to the even neighbour too: with scaleShift 1, -3 is -1.5 and gives -2, and -5
   is -2.5 and also gives -2. A plain arithmetic right shift would give -3 for the latter, so it
   cannot replace the rounding. */
VEKAPI(VekStatus) vekiMul_16s_C3RSfs(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* Results are limited at both ends: 300 * -200 = -60000 ends as -32768 with scaleShift 0, but with
   1 it is -30000 and keeps its value. */
VEKAPI(VekStatus) vekiMul_16s_C4RSfs(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiMul_16s_AC4RSfs(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiMul_16s_C1IRSfs(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
/* From scaleShift 31 on each result is 0: the largest magnitude, 1073741824, is then exactly one
   half, and the even neighbour of one half is 0. */
VEKAPI(VekStatus) vekiMul_16s_C3IRSfs(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiMul_16s_C4IRSfs(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiMul_16s_AC4IRSfs(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
/* Floats have no scaleShift, as the scaling and rounding of the integer forms do not apply.
   Nothing is limited either: 1e20 * 1e20 is beyond single precision and becomes infinite. */
VEKAPI(VekStatus) vekiMul_32f_C1R(const float* src1, int32_t src1Stride, const float* src2, int32_t src2Stride,
    float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMul_32f_C3R(const float* src1, int32_t src1Stride, const float* src2, int32_t src2Stride,
    float* dst, int32_t dstStride, VekImageSize roi);
/* The usual rules for floats hold for each element: a NaN in either source gives a NaN, and so
   does 0 times infinity. A mask of zeros therefore does not clear such pixels. */
VEKAPI(VekStatus) vekiMul_32f_C4R(const float* src1, int32_t src1Stride, const float* src2, int32_t src2Stride,
    float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMul_32f_AC4R(const float* src1, int32_t src1Stride, const float* src2, int32_t src2Stride,
    float* dst, int32_t dstStride, VekImageSize roi);
/* With a src of zeros and ones this works as a mask on finite pixels: those under a 1 keep their
   exact value, those under a 0 become 0, or -0 where they were negative. */
VEKAPI(VekStatus) vekiMul_32f_C1IR(const float* src, int32_t srcStride, float* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiMul_32f_C3IR(const float* src, int32_t srcStride, float* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiMul_32f_C4IR(const float* src, int32_t srcStride, float* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiMul_32f_AC4IR(const float* src, int32_t srcStride, float* srcDst, int32_t srcDstStride,
    VekImageSize roi);

/* dst = src * value; in place, srcDst = srcDst * value. Scaled and checked as above. */
VEKAPI(VekStatus) vekiMulC_8u_C1RSfs(const uint8_t* src, int32_t srcStride, uint8_t value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* The array holds three constants, in the order of the channels: with {2, 1, 0} and scaleShift 0,
   the pixel (10, 20, 30) becomes (20, 20, 0). */
VEKAPI(VekStatus) vekiMulC_8u_C3RSfs(const uint8_t* src, int32_t srcStride, const uint8_t* value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiMulC_8u_C4RSfs(const uint8_t* src, int32_t srcStride, const uint8_t* value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiMulC_8u_AC4RSfs(const uint8_t* src, int32_t srcStride, const uint8_t* value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* A gain with a fraction is made of value and scaleShift together: 1.5 is value 3 with scaleShift
   1, so a pixel of 101 gives 303 / 2 = 151.5 and, rounded to even, 152. */
VEKAPI(VekStatus) vekiMulC_8u_C1IRSfs(uint8_t value, uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
/* Here the constants come through a pointer, so a null value is refused like a null image. The
   form for one channel has no such case. */
VEKAPI(VekStatus) vekiMulC_8u_C3IRSfs(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
/* One scaleShift serves all the constants, so they need a common scale: gains of 0.5, 1 and 1.5
   become 1, 2 and 3 with scaleShift 1. */
VEKAPI(VekStatus) vekiMulC_8u_C4IRSfs(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiMulC_8u_AC4IRSfs(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
/* The wider constant allows finer gains: 0.75 as 49152 with scaleShift 16 turns 1001 into 750.75,
   rounded to 751. */
VEKAPI(VekStatus) vekiMulC_16u_C1RSfs(const uint16_t* src, int32_t srcStride, uint16_t value, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiMulC_16u_C3RSfs(const uint16_t* src, int32_t srcStride, const uint16_t* value,
    uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* A constant of 2 to the power of scaleShift leaves its channel as it is, for example 256 with
   scaleShift 8. Use it for channels that should keep their values. */
VEKAPI(VekStatus) vekiMulC_16u_C4RSfs(const uint16_t* src, int32_t srcStride, const uint16_t* value,
    uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiMulC_16u_AC4RSfs(const uint16_t* src, int32_t srcStride, const uint16_t* value,
    uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiMulC_16u_C1IRSfs(uint16_t value, uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiMulC_16u_C3IRSfs(const uint16_t* value, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiMulC_16u_C4IRSfs(const uint16_t* value, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiMulC_16u_AC4IRSfs(const uint16_t* value, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
/* A value of -1 with scaleShift 0 negates the image, except that -32768 has no counterpart and
   becomes 32767. Negating twice thus turns -32768 into -32767. */
VEKAPI(VekStatus) vekiMulC_16s_C1RSfs(const int16_t* src, int32_t srcStride, int16_t value, int16_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* Signs may differ between the constants: with {1, -1, 2} and scaleShift 0, the pixel (100, 100,
   20000) becomes (100, -100, 32767), the last one limited from 40000. */
VEKAPI(VekStatus) vekiMulC_16s_C3RSfs(const int16_t* src, int32_t srcStride, const int16_t* value, int16_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiMulC_16s_C4RSfs(const int16_t* src, int32_t srcStride, const int16_t* value, int16_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiMulC_16s_AC4RSfs(const int16_t* src, int32_t srcStride, const int16_t* value,
    int16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiMulC_16s_C1IRSfs(int16_t value, int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiMulC_16s_C3IRSfs(const int16_t* value, int16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiMulC_16s_C4IRSfs(const int16_t* value, int16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiMulC_16s_AC4IRSfs(const int16_t* value, int16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
/* The gain is given directly, so there is no scaleShift to agree with it: 0.5 halves each pixel. */
VEKAPI(VekStatus) vekiMulC_32f_C1R(const float* src, int32_t srcStride, float value, float* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulC_32f_C3R(const float* src, int32_t srcStride, const float* value, float* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulC_32f_C4R(const float* src, int32_t srcStride, const float* value, float* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulC_32f_AC4R(const float* src, int32_t srcStride, const float* value, float* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulC_32f_C1IR(float value, float* srcDst, int32_t srcDstStride, VekImageSize roi);
/* Each constant is a plain factor for its own channel, so {1, 1, 0} clears finite values of the
   third and keeps the first two. */
VEKAPI(VekStatus) vekiMulC_32f_C3IR(const float* value, float* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulC_32f_C4IR(const float* value, float* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulC_32f_AC4IR(const float* value, float* srcDst, int32_t srcDstStride, VekImageSize roi);

/* dst = src1 * src2 / 255, for 16-bit images / 65535, without the fraction: the largest value of the type stands for 1.
   In place, srcDst = src * srcDst / 255. Strides must be positive. */
VEKAPI(VekStatus) vekiMulScale_8u_C1R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* Unlike a product with scaleShift 8, this keeps white white: 255 * 255 / 255 is 255. The fraction
   is dropped, not rounded: 254 * 254 / 255 is about 253.004 and gives 253, and 254 * 1 / 255 gives
   0. */
VEKAPI(VekStatus) vekiMulScale_8u_C3R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* No limiting is needed, because the quotient never exceeds the smaller factor: 200 with 128 gives
   100. */
VEKAPI(VekStatus) vekiMulScale_8u_C4R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* A single row cannot be repeated with a stride of 0 here, nor an image walked upward, as vekiMul
   allows. */
VEKAPI(VekStatus) vekiMulScale_8u_AC4R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* Repeated calls lose a fraction each time: with 254 in src, 100 becomes 99, then 98. Only a
   factor of 255 leaves all pixels unchanged. */
VEKAPI(VekStatus) vekiMulScale_8u_C1IR(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulScale_8u_C3IR(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulScale_8u_C4IR(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulScale_8u_AC4IR(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
/* The divisor is 65535, not 65536: 32768 * 32768 / 65535 is 16384.25 and gives 16384. */
VEKAPI(VekStatus) vekiMulScale_16u_C1R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi);
/* The scale follows the type, not the content. In images that use only 0 to 4095, the brightest
   product is 4095 * 4095 / 65535, about 255.9, and gives 255, so such images come out much darker. */
VEKAPI(VekStatus) vekiMulScale_16u_C3R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulScale_16u_C4R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulScale_16u_AC4R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulScale_16u_C1IR(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulScale_16u_C3IR(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulScale_16u_C4IR(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulScale_16u_AC4IR(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);

/* dst = src * value / 255, for 16-bit images / 65535; in place, srcDst = srcDst * value / 255. */
VEKAPI(VekStatus) vekiMulCScale_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi);
/* With {255, 128, 0} the pixel (200, 200, 200) becomes (200, 100, 0): the middle one is 25600 /
   255, about 100.4, without its fraction. */
VEKAPI(VekStatus) vekiMulCScale_8u_C3R(const uint8_t* src, int32_t srcStride, const uint8_t* value,
    uint8_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulCScale_8u_C4R(const uint8_t* src, int32_t srcStride, const uint8_t* value,
    uint8_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulCScale_8u_AC4R(const uint8_t* src, int32_t srcStride, const uint8_t* value,
    uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* A value of 255 keeps the image and 0 clears it. Dimming in several calls loses more than one
   call would, as each drops its own fraction: with 128, a pixel of 3 becomes 1, then 0. */
VEKAPI(VekStatus) vekiMulCScale_8u_C1IR(uint8_t value, uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulCScale_8u_C3IR(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiMulCScale_8u_C4IR(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiMulCScale_8u_AC4IR(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
/* Half brightness is about 32768 here, not 128, which would leave next to nothing: 1001 * 32768 /
   65535 is about 500.5 and gives 500. */
VEKAPI(VekStatus) vekiMulCScale_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t value, uint16_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulCScale_16u_C3R(const uint16_t* src, int32_t srcStride, const uint16_t* value,
    uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulCScale_16u_C4R(const uint16_t* src, int32_t srcStride, const uint16_t* value,
    uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulCScale_16u_AC4R(const uint16_t* src, int32_t srcStride, const uint16_t* value,
    uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMulCScale_16u_C1IR(uint16_t value, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
/* Constants made for 8-bit images can be carried over by a factor of 257, since 255 * 257 = 65535:
   128 becomes 32896. */
VEKAPI(VekStatus) vekiMulCScale_16u_C3IR(const uint16_t* value, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiMulCScale_16u_C4IR(const uint16_t* value, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiMulCScale_16u_AC4IR(const uint16_t* value, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);

#endif
