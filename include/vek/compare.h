/* Comparisons, and counts of the values in a range.

   Comparisons write a mask, one byte per pixel: 255 where every channel (but the alpha of AC4) passes, else 0. A float
   that is not a number passes none. All functions refuse, in this order, null pointers, strides below 1 and empty
   sizes. */
#ifndef VEK_COMPARE_H
#define VEK_COMPARE_H

#include "types.h"

/* Compares src1 with src2. An unknown comparison is no error: the mask stays as it is. */
VEKAPI(VekStatus) vekiCompare_8u_C1R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, VekComparison comparison);
/* Three channels give one mask byte, 255 only if all pass. Inverting a mask is therefore not the
   same as the opposite comparison: (1, 5, 3) against (2, 4, 9) is neither less in every channel
   nor greater or equal in every channel, so both masks hold 0. */
VEKAPI(VekStatus) vekiCompare_8u_C3R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, VekComparison comparison);
/* Alpha counts like a colour: (1, 2, 3, 0) and (1, 2, 3, 255) are not equal and give 0. */
VEKAPI(VekStatus) vekiCompare_8u_C4R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, VekComparison comparison);
/* Alpha is stepped over but has no say: (1, 2, 3, 0) and (1, 2, 3, 255) count as equal and give
   255. The mask still has one byte per pixel, not four. */
VEKAPI(VekStatus) vekiCompare_8u_AC4R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, VekComparison comparison);
/* The mask stays 8-bit whatever the sources hold, so a tightly packed mask has a smaller stride
   than its sources, and dstStride should not be copied from theirs. */
VEKAPI(VekStatus) vekiCompare_16u_C1R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, VekComparison comparison);
VEKAPI(VekStatus) vekiCompare_16u_C3R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, VekComparison comparison);
VEKAPI(VekStatus) vekiCompare_16u_C4R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, VekComparison comparison);
VEKAPI(VekStatus) vekiCompare_16u_AC4R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, VekComparison comparison);
/* Values are compared as signed: -1 is less than 0. The same bits read as 16u are 65535, so
   casting the pointers to use the other family changes the result. */
VEKAPI(VekStatus) vekiCompare_16s_C1R(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, VekComparison comparison);
VEKAPI(VekStatus) vekiCompare_16s_C3R(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, VekComparison comparison);
VEKAPI(VekStatus) vekiCompare_16s_C4R(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, VekComparison comparison);
VEKAPI(VekStatus) vekiCompare_16s_AC4R(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, VekComparison comparison);
/* A pixel that is NaN in either image gets 0 for a comparison and for its opposite alike. To tell
   such pixels from those that merely failed, look at both masks, not at one mask inverted. */
VEKAPI(VekStatus) vekiCompare_32f_C1R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, VekComparison comparison);
VEKAPI(VekStatus) vekiCompare_32f_C3R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, VekComparison comparison);
VEKAPI(VekStatus) vekiCompare_32f_C4R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, VekComparison comparison);
/* A NaN in the alpha does not fail the pixel, as only the three colours are compared; in C4R it
   does. */
VEKAPI(VekStatus) vekiCompare_32f_AC4R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, VekComparison comparison);

/* Compares an image with constants, one per channel that counts, in the same way. */
VEKAPI(VekStatus) vekiCompareC_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekComparison comparison);
/* From here on the constants come by pointer, three for C3R, where C1R takes its one by value.
   With {10, 20, 30} and a test for equality, only pixels that match all three get 255. */
VEKAPI(VekStatus) vekiCompareC_8u_C3R(const uint8_t* src, int32_t srcStride, const uint8_t* value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekComparison comparison);
/* Four constants are read, the last for the alpha. An array meant for C3R or AC4R is one too short
   here. */
VEKAPI(VekStatus) vekiCompareC_8u_C4R(const uint8_t* src, int32_t srcStride, const uint8_t* value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekComparison comparison);
/* Three constants are enough, though pixels have four elements, because the alpha is not compared. */
VEKAPI(VekStatus) vekiCompareC_8u_AC4R(const uint8_t* src, int32_t srcStride, const uint8_t* value,
    uint8_t* dst, int32_t dstStride, VekImageSize roi, VekComparison comparison);
VEKAPI(VekStatus) vekiCompareC_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekComparison comparison);
VEKAPI(VekStatus) vekiCompareC_16u_C3R(const uint16_t* src, int32_t srcStride, const uint16_t* value,
    uint8_t* dst, int32_t dstStride, VekImageSize roi, VekComparison comparison);
VEKAPI(VekStatus) vekiCompareC_16u_C4R(const uint16_t* src, int32_t srcStride, const uint16_t* value,
    uint8_t* dst, int32_t dstStride, VekImageSize roi, VekComparison comparison);
VEKAPI(VekStatus) vekiCompareC_16u_AC4R(const uint16_t* src, int32_t srcStride, const uint16_t* value,
    uint8_t* dst, int32_t dstStride, VekImageSize roi, VekComparison comparison);
VEKAPI(VekStatus) vekiCompareC_16s_C1R(const int16_t* src, int32_t srcStride, int16_t value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekComparison comparison);
VEKAPI(VekStatus) vekiCompareC_16s_C3R(const int16_t* src, int32_t srcStride, const int16_t* value,
    uint8_t* dst, int32_t dstStride, VekImageSize roi, VekComparison comparison);
VEKAPI(VekStatus) vekiCompareC_16s_C4R(const int16_t* src, int32_t srcStride, const int16_t* value,
    uint8_t* dst, int32_t dstStride, VekImageSize roi, VekComparison comparison);
VEKAPI(VekStatus) vekiCompareC_16s_AC4R(const int16_t* src, int32_t srcStride, const int16_t* value,
    uint8_t* dst, int32_t dstStride, VekImageSize roi, VekComparison comparison);
/* A NaN as the constant passes nothing, so the mask becomes 0 throughout. It cannot be used to
   look for NaN pixels. */
VEKAPI(VekStatus) vekiCompareC_32f_C1R(const float* src, int32_t srcStride, float value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekComparison comparison);
VEKAPI(VekStatus) vekiCompareC_32f_C3R(const float* src, int32_t srcStride, const float* value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekComparison comparison);
VEKAPI(VekStatus) vekiCompareC_32f_C4R(const float* src, int32_t srcStride, const float* value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekComparison comparison);
VEKAPI(VekStatus) vekiCompareC_32f_AC4R(const float* src, int32_t srcStride, const float* value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekComparison comparison);

/* Passes where two images differ by no more than `eps`, which must not be negative. Equal infinities fail. */
VEKAPI(VekStatus) vekiCompareEqualEps_32f_C1R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, float eps);
/* The limit holds for each channel by itself, not for a distance between colours: with eps 0.5,
   (1, 2, 3) and (1.5, 2.5, 3.5) pass, since a difference of exactly eps is allowed. Equal
   infinities fail because their difference is NaN, so an eps of 0 is not quite a test for
   equality. */
VEKAPI(VekStatus) vekiCompareEqualEps_32f_C3R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, float eps);
/* One eps serves the alpha as well. If alpha runs from 0 to 1 and the colours from 0 to 255, an
   eps that suits the colours hardly tests the alpha. */
VEKAPI(VekStatus) vekiCompareEqualEps_32f_C4R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, float eps);
VEKAPI(VekStatus) vekiCompareEqualEps_32f_AC4R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi, float eps);

/* The same for an image and constants. */
VEKAPI(VekStatus) vekiCompareEqualEpsC_32f_C1R(const float* src, int32_t srcStride, float value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, float eps);
/* Three constants but a single eps: with {1, 2, 3} and eps 0.25, (1.25, 2, 3) passes and (1.5, 2,
   3) fails on its first channel. */
VEKAPI(VekStatus) vekiCompareEqualEpsC_32f_C3R(const float* src, int32_t srcStride, const float* value,
    uint8_t* dst, int32_t dstStride, VekImageSize roi, float eps);
VEKAPI(VekStatus) vekiCompareEqualEpsC_32f_C4R(const float* src, int32_t srcStride, const float* value,
    uint8_t* dst, int32_t dstStride, VekImageSize roi, float eps);
VEKAPI(VekStatus) vekiCompareEqualEpsC_32f_AC4R(const float* src, int32_t srcStride, const float* value,
    uint8_t* dst, int32_t dstStride, VekImageSize roi, float eps);

/* Counts, for each channel (but the alpha of AC4), the values from `lower` to `upper`, both included. Refuses a lower
   bound above its upper one. */
VEKAPI(VekStatus) vekiCountInRange_8u_C1R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    int32_t* counts, uint8_t lower, uint8_t upper);
/* Channels are counted apart, so counts needs room for three numbers and does not tell how many
   whole pixels lie in the range. For the pixels (10, 200, 50) and (20, 90, 60) with lower {0, 100,
   50} and upper {15, 255, 60}, the counts are {1, 1, 2}. */
VEKAPI(VekStatus) vekiCountInRange_8u_C3R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    int32_t* counts, const uint8_t* lower, const uint8_t* upper);
/* The arrays need three entries each, as the alpha has neither bounds nor a count. */
VEKAPI(VekStatus) vekiCountInRange_8u_AC4R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    int32_t* counts, const uint8_t* lower, const uint8_t* upper);
/* The bounds come by value, but the count still goes through a pointer, to one int32_t. Equal
   bounds are allowed and count the pixels with exactly that value. */
VEKAPI(VekStatus) vekiCountInRange_32f_C1R(const float* src, int32_t srcStride, VekImageSize roi,
    int32_t* counts, float lower, float upper);
/* Bounds are paired by channel, and one bad pair is enough for a refusal: lower {0, 5, 0} with
   upper {1, 4, 1} fails because 5 is above 4. */
VEKAPI(VekStatus) vekiCountInRange_32f_C3R(const float* src, int32_t srcStride, VekImageSize roi,
    int32_t* counts, const float* lower, const float* upper);
VEKAPI(VekStatus) vekiCountInRange_32f_AC4R(const float* src, int32_t srcStride, VekImageSize roi,
    int32_t* counts, const float* lower, const float* upper);

#endif
