/* Sums and differences of images. Integer results are multiplied by 2 to the power of -scaleShift, rounded to the
   nearest integer (halves to the even one) and limited to the range of the type; every scaleShift will do. Float
   results are neither scaled nor limited. Constants come by value for one channel, else as an array of one for each
   colour. All functions refuse null pointers and empty sizes. Strides are not tested: 0 repeats a row, a negative one
   walks upward. A destination may be one of the sources. */
#ifndef VEK_ADD_H
#define VEK_ADD_H

#include "types.h"

/* dst = src1 + src2; in place, srcDst = srcDst + src. */
VEKAPI(VekStatus) vekiAdd_8u_C1RSfs(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* The three channels lie side by side, so a row of the region takes three bytes per pixel, and the
   stride has to count those bytes, not pixels. Each channel is summed by itself: 200 + 101 = 301
   gives 255 with scaleShift 0, and with scaleShift 1 it is 150.5, which goes to the even neighbour
   150. */
VEKAPI(VekStatus) vekiAdd_8u_C3RSfs(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* The fourth channel is summed like the other three. If it holds alpha, two opaque pixels give 255
   + 255 = 510, limited to 255 with scaleShift 0 and again 255 with scaleShift 1; half-transparent
   ones (128 + 128) become opaque with scaleShift 0. Where alpha has to survive, the AC4 form is
   the one to take. */
VEKAPI(VekStatus) vekiAdd_8u_C4RSfs(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* The alpha that dst already holds stays there; that of src1 or src2 is not carried over. A
   freshly allocated dst therefore needs its alpha filled by other means. As the old alpha may be
   read and written back, no other thread may change it in the meantime. */
VEKAPI(VekStatus) vekiAdd_8u_AC4RSfs(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* The sum is scaled as a whole, with what srcDst held before. Adding image after image with
   scaleShift 1 therefore fades the older ones: 100, then 50 added gives 75, then 50 again gives
   62.5, stored as 62. With srcDst one row below src in the same image and scaleShift 0, rows of 1,
   2, 3 become 1, 3, 6, until 255 is reached. */
VEKAPI(VekStatus) vekiAdd_8u_C1IRSfs(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
/* Passing the same image as src and srcDst doubles it, for each pixel is made from the one in its
   place: 100 becomes 200, and 130 stops at 255. */
VEKAPI(VekStatus) vekiAdd_8u_C3IRSfs(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
/* Each image has its own stride, so a bottom-up src can be added to a top-down srcDst: src then
   points to the row shown first and srcStride is negative. This needs two separate images, for
   within one image the rows would be read after they had changed. */
VEKAPI(VekStatus) vekiAdd_8u_C4IRSfs(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAdd_8u_AC4IRSfs(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
/* Strides stay in bytes although the pointers are to 16-bit elements: a packed row of 640 pixels
   has a stride of 1280. The limit is now 65535, so 40000 + 30000 gives 65535 with scaleShift 0 and
   35000 with scaleShift 1. */
VEKAPI(VekStatus) vekiAdd_16u_C1RSfs(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAdd_16u_C3RSfs(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* A negative scaleShift multiplies. With -2 the sum is taken times 4, so 10 + 20 = 30 is stored as
   120, and sums above 16383 end at 65535. */
VEKAPI(VekStatus) vekiAdd_16u_C4RSfs(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAdd_16u_AC4RSfs(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* With a srcStride of 0 one row of src is added to all rows of srcDst, which suits an offset that
   differs from column to column. The stride of srcDst must not be 0 for this, or the sums would
   pile up in a single row. */
VEKAPI(VekStatus) vekiAdd_16u_C1IRSfs(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAdd_16u_C3IRSfs(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAdd_16u_C4IRSfs(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
/* Three of the four elements of a pixel change, yet src and srcDst both keep a step of eight bytes
   per pixel. The alpha of src has no effect on the result. */
VEKAPI(VekStatus) vekiAdd_16u_AC4IRSfs(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
/* Signed results are limited at both ends: -20000 + -20000 gives -32768 with scaleShift 0 and
   -20000 with scaleShift 1. Scaling is not a plain arithmetic shift, which would round downward: a
   sum of -5 with scaleShift 1 is -2.5 and becomes -2, where a shift would give -3. */
VEKAPI(VekStatus) vekiAdd_16s_C1RSfs(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAdd_16s_C3RSfs(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAdd_16s_C4RSfs(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAdd_16s_AC4RSfs(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* A signed src lets the same call raise some pixels and lower others, for instance to apply a
   correction image: 500 with -30 gives 470. A limited result can't be taken back: 32000 + 1000 is
   stored as 32767, and adding -1000 then gives 31767. */
VEKAPI(VekStatus) vekiAdd_16s_C1IRSfs(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAdd_16s_C3IRSfs(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAdd_16s_C4IRSfs(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAdd_16s_AC4IRSfs(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
/* There is no scaleShift, and nothing holds the result to 0..1 or another range: 0.75 + 0.5 is
   stored as 1.25. A conversion to integers later has to deal with such values. A NaN in either
   source makes the result NaN. */
VEKAPI(VekStatus) vekiAdd_32f_C1R(const float* src1, int32_t src1Stride, const float* src2, int32_t src2Stride,
    float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAdd_32f_C3R(const float* src1, int32_t src1Stride, const float* src2, int32_t src2Stride,
    float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAdd_32f_C4R(const float* src1, int32_t src1Stride, const float* src2, int32_t src2Stride,
    float* dst, int32_t dstStride, VekImageSize roi);
/* Only the three colours are summed, and dst keeps its own alpha. This matters with floats too,
   where the C4 form would turn two alphas of 1 into 2, since nothing limits the result. */
VEKAPI(VekStatus) vekiAdd_32f_AC4R(const float* src1, int32_t src1Stride, const float* src2, int32_t src2Stride,
    float* dst, int32_t dstStride, VekImageSize roi);
/* This can accumulate many frames without the limit of the integer forms, but single precision has
   24 significant bits: from 16777216 on, adding 1 no longer changes the sum. Long accumulations of
   large values lose small contributions in this way. */
VEKAPI(VekStatus) vekiAdd_32f_C1IR(const float* src, int32_t srcStride, float* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAdd_32f_C3IR(const float* src, int32_t srcStride, float* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAdd_32f_C4IR(const float* src, int32_t srcStride, float* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAdd_32f_AC4IR(const float* src, int32_t srcStride, float* srcDst, int32_t srcDstStride,
    VekImageSize roi);

/* dst = src2 - src1, the second image less the first; in place, srcDst = srcDst - src. */
VEKAPI(VekStatus) vekiSub_8u_C1RSfs(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* The order of the arguments decides what survives in unsigned images. With 50 in src1 and 80 in
   src2 the result is 30; exchanged, it would be -30 and is stored as 0. An absolute difference
   thus can't be had from a single call. */
VEKAPI(VekStatus) vekiSub_8u_C3RSfs(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* The fourth channel is subtracted as well. If it is alpha, two opaque images give 255 - 255 = 0,
   a fully transparent result, which may look like an empty picture when it is shown. */
VEKAPI(VekStatus) vekiSub_8u_C4RSfs(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* Unlike the C4 form, this doesn't turn the alpha of two opaque images into 0: dst keeps the alpha
   it had before the call, which must thus be valid already. */
VEKAPI(VekStatus) vekiSub_8u_AC4RSfs(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* Here src stands where src1 stands in the other form, and srcDst is both src2 and dst. So the
   image that is changed is the one subtracted from, as for a background taken off a picture: 90 in
   srcDst less 20 in src leaves 70. */
VEKAPI(VekStatus) vekiSub_8u_C1IRSfs(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSub_8u_C3IRSfs(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSub_8u_C4IRSfs(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSub_8u_AC4IRSfs(const uint8_t* src, int32_t srcStride, uint8_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
/* Scaling comes after the subtraction and before the limit. A difference of 5 with scaleShift 1 is
   2.5 and gives 2, one of 7 is 3.5 and gives 4. Negative differences become 0 whatever the shift. */
VEKAPI(VekStatus) vekiSub_16u_C1RSfs(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSub_16u_C3RSfs(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSub_16u_C4RSfs(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSub_16u_AC4RSfs(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSub_16u_C1IRSfs(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSub_16u_C3IRSfs(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSub_16u_C4IRSfs(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSub_16u_AC4IRSfs(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
/* The difference of two 16-bit values can need 17 bits: 30000 - (-10000) = 40000 is limited to
   32767 with scaleShift 0. With scaleShift 1 any difference fits, here as 20000, at the cost of
   the lowest bit. */
VEKAPI(VekStatus) vekiSub_16s_C1RSfs(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSub_16s_C3RSfs(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSub_16s_C4RSfs(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSub_16s_AC4RSfs(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, int16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* Within one image the direction matters. For rows of 10, 30, 60, srcDst at the first row and src
   at the second give -20, -30 and an untouched 60, plain differences of neighbours. With src at
   the first row and srcDst at the second, each row uses the result above: 10, 20, 40. Both take
   one row less than the image has. */
VEKAPI(VekStatus) vekiSub_16s_C1IRSfs(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSub_16s_C3IRSfs(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSub_16s_C4IRSfs(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSub_16s_AC4IRSfs(const int16_t* src, int32_t srcStride, int16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi, int32_t scaleShift);
/* Negative differences are kept, so src1 and src2 exchanged merely change the sign. Equal
   infinities in both images give NaN, not 0. */
VEKAPI(VekStatus) vekiSub_32f_C1R(const float* src1, int32_t src1Stride, const float* src2, int32_t src2Stride,
    float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSub_32f_C3R(const float* src1, int32_t src1Stride, const float* src2, int32_t src2Stride,
    float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSub_32f_C4R(const float* src1, int32_t src1Stride, const float* src2, int32_t src2Stride,
    float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSub_32f_AC4R(const float* src1, int32_t src1Stride, const float* src2, int32_t src2Stride,
    float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSub_32f_C1IR(const float* src, int32_t srcStride, float* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiSub_32f_C3IR(const float* src, int32_t srcStride, float* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiSub_32f_C4IR(const float* src, int32_t srcStride, float* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiSub_32f_AC4IR(const float* src, int32_t srcStride, float* srcDst, int32_t srcDstStride,
    VekImageSize roi);

/* dst = src + value; in place, srcDst = srcDst + value. */
VEKAPI(VekStatus) vekiAddC_8u_C1RSfs(const uint8_t* src, int32_t srcStride, uint8_t value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* value points to three elements, in the order in which the channels lie in memory; for pixels
   stored blue first, value[0] is added to blue. Being unsigned, the constants can't darken an
   image; vekiSubC_* does that. */
VEKAPI(VekStatus) vekiAddC_8u_C3RSfs(const uint8_t* src, int32_t srcStride, const uint8_t* value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAddC_8u_C4RSfs(const uint8_t* src, int32_t srcStride, const uint8_t* value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* Three constants are enough, one for each colour, since alpha takes no part. The C4 form needs a
   fourth element in the array. */
VEKAPI(VekStatus) vekiAddC_8u_AC4RSfs(const uint8_t* src, int32_t srcStride, const uint8_t* value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* A value of 0 leaves just the scaling, so this can halve or double an image in place: with
   scaleShift 1, 101 becomes 50.5 and is stored as 50; with scaleShift -1, 100 becomes 200 and 128
   or more becomes 255. */
VEKAPI(VekStatus) vekiAddC_8u_C1IRSfs(uint8_t value, uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiAddC_8u_C3IRSfs(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAddC_8u_C4IRSfs(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAddC_8u_AC4IRSfs(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
/* The constant is added before the scaling and so is in units of the source: 1000 + 24 = 1024 with
   scaleShift 2 gives 256. To add 24 to the scaled result instead, value would have to be 96. */
VEKAPI(VekStatus) vekiAddC_16u_C1RSfs(const uint16_t* src, int32_t srcStride, uint16_t value, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAddC_16u_C3RSfs(const uint16_t* src, int32_t srcStride, const uint16_t* value,
    uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAddC_16u_C4RSfs(const uint16_t* src, int32_t srcStride, const uint16_t* value,
    uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAddC_16u_AC4RSfs(const uint16_t* src, int32_t srcStride, const uint16_t* value,
    uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAddC_16u_C1IRSfs(uint16_t value, uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiAddC_16u_C3IRSfs(const uint16_t* value, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAddC_16u_C4IRSfs(const uint16_t* value, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAddC_16u_AC4IRSfs(const uint16_t* value, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
/* A negative value is allowed and does the work of a subtraction. The two differ at one constant:
   -32768 has no positive counterpart in 16 bits, so adding 32768 can only be asked for as
   vekiSubC_* with -32768. */
VEKAPI(VekStatus) vekiAddC_16s_C1RSfs(const int16_t* src, int32_t srcStride, int16_t value, int16_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAddC_16s_C3RSfs(const int16_t* src, int32_t srcStride, const int16_t* value, int16_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAddC_16s_C4RSfs(const int16_t* src, int32_t srcStride, const int16_t* value, int16_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAddC_16s_AC4RSfs(const int16_t* src, int32_t srcStride, const int16_t* value,
    int16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAddC_16s_C1IRSfs(int16_t value, int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiAddC_16s_C3IRSfs(const int16_t* value, int16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAddC_16s_C4IRSfs(const int16_t* value, int16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiAddC_16s_AC4IRSfs(const int16_t* value, int16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
/* With large pixels a small constant can vanish in the rounding of single precision, and taking it
   off again need not restore the exact pixel. */
VEKAPI(VekStatus) vekiAddC_32f_C1R(const float* src, int32_t srcStride, float value, float* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAddC_32f_C3R(const float* src, int32_t srcStride, const float* value, float* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAddC_32f_C4R(const float* src, int32_t srcStride, const float* value, float* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAddC_32f_AC4R(const float* src, int32_t srcStride, const float* value, float* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAddC_32f_C1IR(float value, float* srcDst, int32_t srcDstStride, VekImageSize roi);
/* From here on value is a pointer, where the one-channel form takes a plain float; it must not be
   null, even if nothing is to be added. */
VEKAPI(VekStatus) vekiAddC_32f_C3IR(const float* value, float* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAddC_32f_C4IR(const float* value, float* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAddC_32f_AC4IR(const float* value, float* srcDst, int32_t srcDstStride, VekImageSize roi);

/* dst = src - value; in place, srcDst = srcDst - value. */
VEKAPI(VekStatus) vekiSubC_8u_C1RSfs(const uint8_t* src, int32_t srcStride, uint8_t value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* Here src is what is subtracted from, whereas in vekiSub_* the first image is the one taken away.
   No function of this group computes value - src. Each channel has its own constant: {10, 20, 30}
   turns a pixel of 100, 100, 100 into 90, 80, 70. */
VEKAPI(VekStatus) vekiSubC_8u_C3RSfs(const uint8_t* src, int32_t srcStride, const uint8_t* value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSubC_8u_C4RSfs(const uint8_t* src, int32_t srcStride, const uint8_t* value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSubC_8u_AC4RSfs(const uint8_t* src, int32_t srcStride, const uint8_t* value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
/* Pixels below value become 0, so adding the constant again doesn't restore them: 20 - 30 is
   stored as 0, and + 30 then gives 30. */
VEKAPI(VekStatus) vekiSubC_8u_C1IRSfs(uint8_t value, uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiSubC_8u_C3IRSfs(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSubC_8u_C4IRSfs(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSubC_8u_AC4IRSfs(const uint8_t* value, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
/* A negative scaleShift removes an offset and widens the range in one step. With value 1000 and
   scaleShift -2, 5000 becomes 4000 * 4 = 16000, 900 becomes 0, and pixels from 17384 on reach
   65535. */
VEKAPI(VekStatus) vekiSubC_16u_C1RSfs(const uint16_t* src, int32_t srcStride, uint16_t value, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSubC_16u_C3RSfs(const uint16_t* src, int32_t srcStride, const uint16_t* value,
    uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSubC_16u_C4RSfs(const uint16_t* src, int32_t srcStride, const uint16_t* value,
    uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSubC_16u_AC4RSfs(const uint16_t* src, int32_t srcStride, const uint16_t* value,
    uint16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSubC_16u_C1IRSfs(uint16_t value, uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiSubC_16u_C3IRSfs(const uint16_t* value, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSubC_16u_C4IRSfs(const uint16_t* value, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSubC_16u_AC4IRSfs(const uint16_t* value, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
/* Subtracting a negative constant raises the pixels and can meet the upper limit: 100 - (-32768) =
   32868 is stored as 32767, and with scaleShift 1 as 16434. */
VEKAPI(VekStatus) vekiSubC_16s_C1RSfs(const int16_t* src, int32_t srcStride, int16_t value, int16_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSubC_16s_C3RSfs(const int16_t* src, int32_t srcStride, const int16_t* value, int16_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSubC_16s_C4RSfs(const int16_t* src, int32_t srcStride, const int16_t* value, int16_t* dst,
    int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSubC_16s_AC4RSfs(const int16_t* src, int32_t srcStride, const int16_t* value,
    int16_t* dst, int32_t dstStride, VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSubC_16s_C1IRSfs(int16_t value, int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int32_t scaleShift);
VEKAPI(VekStatus) vekiSubC_16s_C3IRSfs(const int16_t* value, int16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSubC_16s_C4IRSfs(const int16_t* value, int16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
VEKAPI(VekStatus) vekiSubC_16s_AC4IRSfs(const int16_t* value, int16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, int32_t scaleShift);
/* Results below 0 are kept, so taking the mean off an image leaves values on both sides of 0, and
   the offset may be removed before any scaling without losing the dark pixels. */
VEKAPI(VekStatus) vekiSubC_32f_C1R(const float* src, int32_t srcStride, float value, float* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSubC_32f_C3R(const float* src, int32_t srcStride, const float* value, float* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSubC_32f_C4R(const float* src, int32_t srcStride, const float* value, float* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSubC_32f_AC4R(const float* src, int32_t srcStride, const float* value, float* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSubC_32f_C1IR(float value, float* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSubC_32f_C3IR(const float* value, float* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSubC_32f_C4IR(const float* value, float* srcDst, int32_t srcDstStride, VekImageSize roi);
/* value needs three floats, as alpha is left as it is. The C4 form above reads a fourth one and
   would shift alpha too, below 0 if the constant is larger than the alpha. */
VEKAPI(VekStatus) vekiSubC_32f_AC4IR(const float* value, float* srcDst, int32_t srcDstStride, VekImageSize roi);

#endif
