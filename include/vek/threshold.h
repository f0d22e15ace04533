/* Thresholds: fixed ones, the level that Otsu's method finds, and adaptive ones that follow the picture.

   Fixed thresholds compare each channel (but the alpha of AC4) with a level of its own. Levels and values come by value
   for one channel, else as an array of one for each colour. What equals its level stays as it is. Unless a family says
   otherwise, all refuse, in this order, null images, empty sizes, strides below 1 and null arrays. */
#ifndef VEK_THRESHOLD_H
#define VEK_THRESHOLD_H

#include "types.h"

/* Limits an image: what is above the level (vekCompareGreater) or below it (vekCompareLess) becomes the level. So does
   a float that is not a number. Other comparisons are refused last, with vekStatusCombinationNotImplemented. */
VEKAPI(VekStatus) vekiThreshold_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, uint8_t threshold, VekComparison comparison);
/* Works in place, with one pointer and one stride for reading and writing. The values beyond the
   level are lost, so keep a copy where they are needed again. */
VEKAPI(VekStatus) vekiThreshold_8u_C1IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint8_t threshold, VekComparison comparison);
/* `threshold` points to three levels, in the order of the channels. With levels of 50 throughout,
   (10, 200, 30) becomes (10, 50, 30) under vekCompareGreater and (50, 200, 50) under
   vekCompareLess. One channel may change while its neighbours stay, so the hue can shift. */
VEKAPI(VekStatus) vekiThreshold_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const uint8_t* threshold, VekComparison comparison);
/* Since the comparison is looked at last, a null `threshold` is reported before a comparison that
   is not supported. In the Val family further down, it is the other way round. */
VEKAPI(VekStatus) vekiThreshold_8u_C3IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint8_t* threshold, VekComparison comparison);
/* Three levels are enough, as the alpha is not compared. A fourth entry in the array has no
   effect. */
VEKAPI(VekStatus) vekiThreshold_8u_AC4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const uint8_t* threshold, VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_8u_AC4IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint8_t* threshold, VekComparison comparison);
/* Source and destination have strides of their own, so their rows may be padded differently; each
   must be 1 or more. A bottom-up image described by a negative stride is refused. */
VEKAPI(VekStatus) vekiThreshold_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, uint16_t threshold, VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_16u_C1IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint16_t threshold, VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const uint16_t* threshold, VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_16u_C3IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint16_t* threshold, VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_16u_AC4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const uint16_t* threshold, VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_16u_AC4IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint16_t* threshold, VekComparison comparison);
/* Levels are signed like the pixels: under vekCompareLess, a level of 0 turns -5 into 0 and leaves
   7 alone, which cuts off the negative half. */
VEKAPI(VekStatus) vekiThreshold_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, int16_t threshold, VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_16s_C1IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int16_t threshold, VekComparison comparison);
/* Each channel can be held to a different range: with the levels (-100, 0, 100) and
   vekCompareLess, the pixel (-200, -1, 50) becomes (-100, 0, 100). */
VEKAPI(VekStatus) vekiThreshold_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const int16_t* threshold, VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_16s_C3IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const int16_t* threshold, VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_16s_AC4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const int16_t* threshold, VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_16s_AC4IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const int16_t* threshold, VekComparison comparison);
/* Either comparison clears an image of NaN: with a level of 1 and vekCompareGreater, NaN and 2.5
   both become 1, and 0.5 stays. An infinity is limited only on the side compared: plus infinity
   becomes 1 here, but minus infinity stays. */
VEKAPI(VekStatus) vekiThreshold_32f_C1R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi, float threshold, VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_32f_C1IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    float threshold, VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_32f_C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi, const float* threshold, VekComparison comparison);
/* A NaN is replaced by the level of the channel it is in, and the other channels of that pixel are
   judged by their own values. With the levels (1, 2, 3) and vekCompareGreater, (NaN, 5, 0) becomes
   (1, 2, 0). */
VEKAPI(VekStatus) vekiThreshold_32f_C3IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    const float* threshold, VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_32f_AC4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi, const float* threshold, VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_32f_AC4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    const float* threshold, VekComparison comparison);

/* The same with the comparison in the name: GT limits what is above the level, LT what is below. */
VEKAPI(VekStatus) vekiThreshold_GT_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, uint8_t threshold);
/* The same as vekiThreshold_8u_C1IR with vekCompareGreater, but with no comparison that could be
   refused. A level of 255 changes nothing, as no uint8_t is above it. */
VEKAPI(VekStatus) vekiThreshold_GT_8u_C1IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint8_t threshold);
/* Followed by the LT form with a lower level, this holds an image within a range: GT at 200 and LT
   at 20 turn 250 into 200 and 5 into 20. The order of the two calls does not matter as long as the
   lower level is not above the upper. With GT at 50 and then LT at 100, every colour value ends up
   as 100. */
VEKAPI(VekStatus) vekiThreshold_GT_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const uint8_t* threshold);
VEKAPI(VekStatus) vekiThreshold_GT_8u_C3IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint8_t* threshold);
VEKAPI(VekStatus) vekiThreshold_GT_8u_AC4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const uint8_t* threshold);
VEKAPI(VekStatus) vekiThreshold_GT_8u_AC4IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint8_t* threshold);
VEKAPI(VekStatus) vekiThreshold_GT_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, uint16_t threshold);
/* A level of 4095 holds 16-bit data to twelve bits: 5000 becomes 4095, and 4095 itself stays. */
VEKAPI(VekStatus) vekiThreshold_GT_16u_C1IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint16_t threshold);
VEKAPI(VekStatus) vekiThreshold_GT_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const uint16_t* threshold);
VEKAPI(VekStatus) vekiThreshold_GT_16u_C3IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint16_t* threshold);
VEKAPI(VekStatus) vekiThreshold_GT_16u_AC4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const uint16_t* threshold);
VEKAPI(VekStatus) vekiThreshold_GT_16u_AC4IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint16_t* threshold);
/* The level may be negative: at -1, everything from 0 up becomes -1, and -2 stays. */
VEKAPI(VekStatus) vekiThreshold_GT_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, int16_t threshold);
VEKAPI(VekStatus) vekiThreshold_GT_16s_C1IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int16_t threshold);
VEKAPI(VekStatus) vekiThreshold_GT_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const int16_t* threshold);
VEKAPI(VekStatus) vekiThreshold_GT_16s_C3IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const int16_t* threshold);
VEKAPI(VekStatus) vekiThreshold_GT_16s_AC4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const int16_t* threshold);
VEKAPI(VekStatus) vekiThreshold_GT_16s_AC4IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const int16_t* threshold);
/* A NaN becomes the level here, although it is not above it. That is the difference from
   vekiThreshold_GTVal_32f_C1R, which counts it as below and so leaves it in the image. Do not swap
   one for the other on data that may hold NaN. */
VEKAPI(VekStatus) vekiThreshold_GT_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, float threshold);
VEKAPI(VekStatus) vekiThreshold_GT_32f_C1IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    float threshold);
VEKAPI(VekStatus) vekiThreshold_GT_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, const float* threshold);
VEKAPI(VekStatus) vekiThreshold_GT_32f_C3IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    const float* threshold);
VEKAPI(VekStatus) vekiThreshold_GT_32f_AC4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, const float* threshold);
VEKAPI(VekStatus) vekiThreshold_GT_32f_AC4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    const float* threshold);
VEKAPI(VekStatus) vekiThreshold_LT_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, uint8_t threshold);
/* For unsigned pixels a level of 0 changes nothing, as no value is below it. A level of 16 lifts 3
   to 16 and leaves 16 and 17 as they are. */
VEKAPI(VekStatus) vekiThreshold_LT_8u_C1IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint8_t threshold);
VEKAPI(VekStatus) vekiThreshold_LT_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const uint8_t* threshold);
VEKAPI(VekStatus) vekiThreshold_LT_8u_C3IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint8_t* threshold);
VEKAPI(VekStatus) vekiThreshold_LT_8u_AC4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const uint8_t* threshold);
VEKAPI(VekStatus) vekiThreshold_LT_8u_AC4IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint8_t* threshold);
VEKAPI(VekStatus) vekiThreshold_LT_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, uint16_t threshold);
VEKAPI(VekStatus) vekiThreshold_LT_16u_C1IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint16_t threshold);
VEKAPI(VekStatus) vekiThreshold_LT_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const uint16_t* threshold);
VEKAPI(VekStatus) vekiThreshold_LT_16u_C3IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint16_t* threshold);
VEKAPI(VekStatus) vekiThreshold_LT_16u_AC4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const uint16_t* threshold);
VEKAPI(VekStatus) vekiThreshold_LT_16u_AC4IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint16_t* threshold);
/* To switch the limit off for signed pixels, the level has to be -32768; a 0, which does so for
   the unsigned types, would wipe out all negative values. */
VEKAPI(VekStatus) vekiThreshold_LT_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, int16_t threshold);
VEKAPI(VekStatus) vekiThreshold_LT_16s_C1IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int16_t threshold);
VEKAPI(VekStatus) vekiThreshold_LT_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const int16_t* threshold);
VEKAPI(VekStatus) vekiThreshold_LT_16s_C3IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const int16_t* threshold);
VEKAPI(VekStatus) vekiThreshold_LT_16s_AC4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const int16_t* threshold);
VEKAPI(VekStatus) vekiThreshold_LT_16s_AC4IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const int16_t* threshold);
/* With a level of 0, the pixels NaN, -0.5 and 0.25 become 0, 0 and 0.25. This makes an image fit
   for steps that take neither negative values nor NaN, such as a square root. */
VEKAPI(VekStatus) vekiThreshold_LT_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, float threshold);
VEKAPI(VekStatus) vekiThreshold_LT_32f_C1IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    float threshold);
VEKAPI(VekStatus) vekiThreshold_LT_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, const float* threshold);
VEKAPI(VekStatus) vekiThreshold_LT_32f_C3IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    const float* threshold);
VEKAPI(VekStatus) vekiThreshold_LT_32f_AC4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, const float* threshold);
/* The array holds levels for the three colours only, and the alpha has none. There is no C4 form
   in this family, so a fourth channel of data cannot be limited along with the others. */
VEKAPI(VekStatus) vekiThreshold_LT_32f_AC4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    const float* threshold);

/* What is above the level (vekCompareGreater) or below it (vekCompareLess) becomes `value`. A float that is not a
   number counts as below. Other comparisons are refused first, with vekStatusCombinationNotImplemented. */
VEKAPI(VekStatus) vekiThreshold_Val_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, uint8_t threshold, uint8_t value, VekComparison comparison);
/* The new value need not lie near the level. With a threshold of 100, a value of 0 and
   vekCompareGreater, 150 becomes 0 while 100 stays, so the brightest pixels end up darker than the
   rest. vekiThreshold would have made them 100. */
VEKAPI(VekStatus) vekiThreshold_Val_8u_C1IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint8_t threshold, uint8_t value, VekComparison comparison);
/* An unsupported comparison is reported before anything else is checked, even if the images are
   null as well. vekiThreshold checks the same thing last, so the same faulty call can return
   different statuses in the two families. */
VEKAPI(VekStatus) vekiThreshold_Val_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const uint8_t* threshold, const uint8_t* value,
    VekComparison comparison);
/* Thresholds and values are paired by channel. With thresholds of 100 throughout, the values (0,
   128, 255) and vekCompareGreater, (150, 90, 101) becomes (0, 90, 255). Both arrays need three
   entries. */
VEKAPI(VekStatus) vekiThreshold_Val_8u_C3IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint8_t* threshold, const uint8_t* value, VekComparison comparison);
/* Both arrays hold entries for the three colours. The alpha takes no part in the comparison, so a
   pixel's opacity does not decide whether its colours are replaced. */
VEKAPI(VekStatus) vekiThreshold_Val_8u_AC4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const uint8_t* threshold, const uint8_t* value,
    VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_Val_8u_AC4IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint8_t* threshold, const uint8_t* value, VekComparison comparison);
/* What equals the threshold is replaced under neither comparison. To catch 1000 as well under
   vekCompareGreater, pass 999, which for integers means the same as "1000 or more". */
VEKAPI(VekStatus) vekiThreshold_Val_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, uint16_t threshold, uint16_t value, VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_Val_16u_C1IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint16_t threshold, uint16_t value, VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_Val_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const uint16_t* threshold, const uint16_t* value,
    VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_Val_16u_C3IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint16_t* threshold, const uint16_t* value, VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_Val_16u_AC4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const uint16_t* threshold, const uint16_t* value,
    VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_Val_16u_AC4IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint16_t* threshold, const uint16_t* value, VekComparison comparison);
/* Threshold and value are both signed: with vekCompareLess, a threshold of 0 and a value of
   -32768, all negative pixels take one common mark that the untouched ones, at 0 or above, cannot
   have. */
VEKAPI(VekStatus) vekiThreshold_Val_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, int16_t threshold, int16_t value, VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_Val_16s_C1IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int16_t threshold, int16_t value, VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_Val_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const int16_t* threshold, const int16_t* value,
    VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_Val_16s_C3IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const int16_t* threshold, const int16_t* value, VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_Val_16s_AC4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const int16_t* threshold, const int16_t* value,
    VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_Val_16s_AC4IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const int16_t* threshold, const int16_t* value, VekComparison comparison);
/* Counting as below, a NaN is replaced under vekCompareLess and left alone under
   vekCompareGreater. With a threshold of 0 and a value of -1, the pixels NaN, -3 and 2 become -1,
   -1 and 2 in the first case, and NaN, -3 and -1 in the second. */
VEKAPI(VekStatus) vekiThreshold_Val_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, float threshold, float value, VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_Val_32f_C1IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    float threshold, float value, VekComparison comparison);
/* A channel that is not a number does not touch the others of its pixel: with thresholds of 0,
   values of 9 and vekCompareLess, (NaN, 1, -1) becomes (9, 1, 9). */
VEKAPI(VekStatus) vekiThreshold_Val_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, const float* threshold, const float* value,
    VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_Val_32f_C3IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    const float* threshold, const float* value, VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_Val_32f_AC4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, const float* threshold, const float* value,
    VekComparison comparison);
VEKAPI(VekStatus) vekiThreshold_Val_32f_AC4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    const float* threshold, const float* value, VekComparison comparison);

/* The same with the comparison in the name. */
VEKAPI(VekStatus) vekiThreshold_GTVal_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, uint8_t threshold, uint8_t value);
/* One call leaves everything up to the threshold as it was, so it does not make a two-valued
   image. For that, follow it with the LT form one step higher: GTVal at 100 with 255, then LTVal
   at 101 with 0, turn 150 into 255 and 100 into 0. */
VEKAPI(VekStatus) vekiThreshold_GTVal_8u_C1IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint8_t threshold, uint8_t value);
VEKAPI(VekStatus) vekiThreshold_GTVal_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const uint8_t* threshold, const uint8_t* value);
VEKAPI(VekStatus) vekiThreshold_GTVal_8u_C3IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint8_t* threshold, const uint8_t* value);
/* Here the fourth channel has a threshold and a value of its own, so both arrays need four
   entries. The C4 forms exist only in the families with GTVal and LTVal in the name; the ones that
   take a comparison have C1, C3 and AC4. */
VEKAPI(VekStatus) vekiThreshold_GTVal_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const uint8_t* threshold, const uint8_t* value);
VEKAPI(VekStatus) vekiThreshold_GTVal_8u_C4IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint8_t* threshold, const uint8_t* value);
/* Takes the same kinds of argument as the C4 form but needs only three entries in each array.
   Going over from this one to C4 therefore calls for longer arrays, which the compiler does not
   check. */
VEKAPI(VekStatus) vekiThreshold_GTVal_8u_AC4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const uint8_t* threshold, const uint8_t* value);
VEKAPI(VekStatus) vekiThreshold_GTVal_8u_AC4IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint8_t* threshold, const uint8_t* value);
/* A threshold of 65535 switches the replacement off, as nothing is above it. With 60000 and a
   value of 0, 60001 becomes 0 and 60000 stays. */
VEKAPI(VekStatus) vekiThreshold_GTVal_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, uint16_t threshold, uint16_t value);
VEKAPI(VekStatus) vekiThreshold_GTVal_16u_C1IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint16_t threshold, uint16_t value);
VEKAPI(VekStatus) vekiThreshold_GTVal_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const uint16_t* threshold, const uint16_t* value);
VEKAPI(VekStatus) vekiThreshold_GTVal_16u_C3IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint16_t* threshold, const uint16_t* value);
VEKAPI(VekStatus) vekiThreshold_GTVal_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const uint16_t* threshold, const uint16_t* value);
VEKAPI(VekStatus) vekiThreshold_GTVal_16u_C4IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint16_t* threshold, const uint16_t* value);
VEKAPI(VekStatus) vekiThreshold_GTVal_16u_AC4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const uint16_t* threshold, const uint16_t* value);
VEKAPI(VekStatus) vekiThreshold_GTVal_16u_AC4IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint16_t* threshold, const uint16_t* value);
/* Signed order applies: with a threshold of -10 and a value of 0, the pixels -5 and 300 both
   become 0, while -10 and -20 stay. */
VEKAPI(VekStatus) vekiThreshold_GTVal_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, int16_t threshold, int16_t value);
VEKAPI(VekStatus) vekiThreshold_GTVal_16s_C1IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int16_t threshold, int16_t value);
VEKAPI(VekStatus) vekiThreshold_GTVal_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const int16_t* threshold, const int16_t* value);
VEKAPI(VekStatus) vekiThreshold_GTVal_16s_C3IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const int16_t* threshold, const int16_t* value);
VEKAPI(VekStatus) vekiThreshold_GTVal_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const int16_t* threshold, const int16_t* value);
VEKAPI(VekStatus) vekiThreshold_GTVal_16s_C4IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const int16_t* threshold, const int16_t* value);
VEKAPI(VekStatus) vekiThreshold_GTVal_16s_AC4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const int16_t* threshold, const int16_t* value);
VEKAPI(VekStatus) vekiThreshold_GTVal_16s_AC4IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const int16_t* threshold, const int16_t* value);
/* A NaN is not replaced here, as it counts as below; plus infinity is, whatever finite threshold
   is given. To be rid of NaN as well, call vekiThreshold_LTVal_32f_C1R, or use the form with two
   thresholds. */
VEKAPI(VekStatus) vekiThreshold_GTVal_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, float threshold, float value);
VEKAPI(VekStatus) vekiThreshold_GTVal_32f_C1IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    float threshold, float value);
VEKAPI(VekStatus) vekiThreshold_GTVal_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, const float* threshold, const float* value);
VEKAPI(VekStatus) vekiThreshold_GTVal_32f_C3IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    const float* threshold, const float* value);
/* All four channels are judged alike, so a NaN in the fourth stays just as it would in a colour.
   Use AC4 where that channel is an alpha that should not be compared. */
VEKAPI(VekStatus) vekiThreshold_GTVal_32f_C4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, const float* threshold, const float* value);
VEKAPI(VekStatus) vekiThreshold_GTVal_32f_C4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    const float* threshold, const float* value);
VEKAPI(VekStatus) vekiThreshold_GTVal_32f_AC4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, const float* threshold, const float* value);
VEKAPI(VekStatus) vekiThreshold_GTVal_32f_AC4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    const float* threshold, const float* value);
/* With a threshold of 30 and a value of 0, sensor noise up to 29 becomes black, and 30 is the
   darkest grey that survives. A threshold of 0 replaces nothing. */
VEKAPI(VekStatus) vekiThreshold_LTVal_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, uint8_t threshold, uint8_t value);
VEKAPI(VekStatus) vekiThreshold_LTVal_8u_C1IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint8_t threshold, uint8_t value);
VEKAPI(VekStatus) vekiThreshold_LTVal_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const uint8_t* threshold, const uint8_t* value);
/* Each channel is replaced by itself: with thresholds of 30 and values of 0, (10, 200, 40) becomes
   (0, 200, 40). A pixel is not blacked out as a whole because one of its channels is low. */
VEKAPI(VekStatus) vekiThreshold_LTVal_8u_C3IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint8_t* threshold, const uint8_t* value);
VEKAPI(VekStatus) vekiThreshold_LTVal_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const uint8_t* threshold, const uint8_t* value);
VEKAPI(VekStatus) vekiThreshold_LTVal_8u_C4IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint8_t* threshold, const uint8_t* value);
VEKAPI(VekStatus) vekiThreshold_LTVal_8u_AC4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const uint8_t* threshold, const uint8_t* value);
VEKAPI(VekStatus) vekiThreshold_LTVal_8u_AC4IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint8_t* threshold, const uint8_t* value);
/* The value may be above the threshold: 100 and 65535 make everything below 100 white, which marks
   the underexposed parts and leaves the rest to be seen. */
VEKAPI(VekStatus) vekiThreshold_LTVal_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, uint16_t threshold, uint16_t value);
VEKAPI(VekStatus) vekiThreshold_LTVal_16u_C1IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint16_t threshold, uint16_t value);
VEKAPI(VekStatus) vekiThreshold_LTVal_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const uint16_t* threshold, const uint16_t* value);
VEKAPI(VekStatus) vekiThreshold_LTVal_16u_C3IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint16_t* threshold, const uint16_t* value);
/* Needs four thresholds and four values. To leave one channel alone, give it a threshold of 0:
   nothing unsigned is below that, so its value is not used. */
VEKAPI(VekStatus) vekiThreshold_LTVal_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const uint16_t* threshold, const uint16_t* value);
VEKAPI(VekStatus) vekiThreshold_LTVal_16u_C4IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint16_t* threshold, const uint16_t* value);
VEKAPI(VekStatus) vekiThreshold_LTVal_16u_AC4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const uint16_t* threshold, const uint16_t* value);
VEKAPI(VekStatus) vekiThreshold_LTVal_16u_AC4IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint16_t* threshold, const uint16_t* value);
/* To leave a signed image unchanged the threshold must be -32768. At 0 with a value of 0, the
   result is the same as that of vekiThreshold_LT at 0, since the value equals the level. */
VEKAPI(VekStatus) vekiThreshold_LTVal_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, int16_t threshold, int16_t value);
VEKAPI(VekStatus) vekiThreshold_LTVal_16s_C1IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int16_t threshold, int16_t value);
VEKAPI(VekStatus) vekiThreshold_LTVal_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const int16_t* threshold, const int16_t* value);
VEKAPI(VekStatus) vekiThreshold_LTVal_16s_C3IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const int16_t* threshold, const int16_t* value);
VEKAPI(VekStatus) vekiThreshold_LTVal_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const int16_t* threshold, const int16_t* value);
VEKAPI(VekStatus) vekiThreshold_LTVal_16s_C4IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const int16_t* threshold, const int16_t* value);
VEKAPI(VekStatus) vekiThreshold_LTVal_16s_AC4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const int16_t* threshold, const int16_t* value);
VEKAPI(VekStatus) vekiThreshold_LTVal_16s_AC4IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const int16_t* threshold, const int16_t* value);
/* This is the form that replaces NaN by a value of choice: with a threshold of 0 and a value of
   0.5, NaN and -2 become 0.5, and 0 and 3 stay. Minus infinity goes the same way, plus infinity
   stays. */
VEKAPI(VekStatus) vekiThreshold_LTVal_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, float threshold, float value);
VEKAPI(VekStatus) vekiThreshold_LTVal_32f_C1IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    float threshold, float value);
VEKAPI(VekStatus) vekiThreshold_LTVal_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, const float* threshold, const float* value);
VEKAPI(VekStatus) vekiThreshold_LTVal_32f_C3IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    const float* threshold, const float* value);
VEKAPI(VekStatus) vekiThreshold_LTVal_32f_C4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, const float* threshold, const float* value);
/* Works in place on four channels, the last included. Where that is an alpha, low opacities would
   be replaced along with the colours; the AC4 form does not compare them. */
VEKAPI(VekStatus) vekiThreshold_LTVal_32f_C4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    const float* threshold, const float* value);
VEKAPI(VekStatus) vekiThreshold_LTVal_32f_AC4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, const float* threshold, const float* value);
VEKAPI(VekStatus) vekiThreshold_LTVal_32f_AC4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    const float* threshold, const float* value);

/* What is below thresholdLT becomes valueLT, and what is above thresholdGT valueGT. A float that is not a number counts
   as below. Refuses, last, a thresholdGT below its thresholdLT, with vekStatusThresholdsReversed. */
VEKAPI(VekStatus) vekiThreshold_LTValGTVal_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, uint8_t thresholdLT, uint8_t valueLT, uint8_t thresholdGT,
    uint8_t valueGT);
/* Not quite the same as an LTVal call followed by a GTVal call. With 50 to 200 and 150 to 0, a
   pixel of 10 becomes 200 here, but two calls would turn it into 200 and then, as that is above
   150, into 0. Each pixel is judged once, by the value it had. */
VEKAPI(VekStatus) vekiThreshold_LTValGTVal_8u_C1IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint8_t thresholdLT, uint8_t valueLT, uint8_t thresholdGT, uint8_t valueGT);
/* The order of the thresholds is a matter of each channel: the pairs (10, 20), (30, 30) and (50,
   40) are refused because of the third alone. Equal thresholds pass, as only a thresholdGT below
   its thresholdLT counts as reversed. */
VEKAPI(VekStatus) vekiThreshold_LTValGTVal_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const uint8_t* thresholdLT, const uint8_t* valueLT,
    const uint8_t* thresholdGT, const uint8_t* valueGT);
VEKAPI(VekStatus) vekiThreshold_LTValGTVal_8u_C3IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint8_t* thresholdLT, const uint8_t* valueLT, const uint8_t* thresholdGT, const uint8_t* valueGT);
/* Each of the four arrays holds an entry for each of the three colours. The alpha has no pair of
   thresholds and so cannot cause a refusal. */
VEKAPI(VekStatus) vekiThreshold_LTValGTVal_8u_AC4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const uint8_t* thresholdLT, const uint8_t* valueLT,
    const uint8_t* thresholdGT, const uint8_t* valueGT);
VEKAPI(VekStatus) vekiThreshold_LTValGTVal_8u_AC4IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const uint8_t* thresholdLT, const uint8_t* valueLT, const uint8_t* thresholdGT, const uint8_t* valueGT);
/* Both thresholds belong to the band that stays. With 1000 to 0 and 2000 to 65535, the pixels 500,
   1000, 1500, 2000 and 3000 become 0, 1000, 1500, 2000 and 65535. */
VEKAPI(VekStatus) vekiThreshold_LTValGTVal_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, uint16_t thresholdLT, uint16_t valueLT, uint16_t thresholdGT,
    uint16_t valueGT);
VEKAPI(VekStatus) vekiThreshold_LTValGTVal_16u_C1IR(uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, uint16_t thresholdLT, uint16_t valueLT, uint16_t thresholdGT, uint16_t valueGT);
VEKAPI(VekStatus) vekiThreshold_LTValGTVal_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const uint16_t* thresholdLT, const uint16_t* valueLT,
    const uint16_t* thresholdGT, const uint16_t* valueGT);
/* Null arrays are refused before the thresholds are compared, as these have to be read for it. A
   refusal for reversed thresholds thus tells that images, sizes, strides and arrays have passed. */
VEKAPI(VekStatus) vekiThreshold_LTValGTVal_16u_C3IR(uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, const uint16_t* thresholdLT, const uint16_t* valueLT, const uint16_t* thresholdGT,
    const uint16_t* valueGT);
VEKAPI(VekStatus) vekiThreshold_LTValGTVal_16u_AC4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const uint16_t* thresholdLT, const uint16_t* valueLT,
    const uint16_t* thresholdGT, const uint16_t* valueGT);
VEKAPI(VekStatus) vekiThreshold_LTValGTVal_16u_AC4IR(uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, const uint16_t* thresholdLT, const uint16_t* valueLT, const uint16_t* thresholdGT,
    const uint16_t* valueGT);
/* With both thresholds at 0 and the values -1 and 1, this gives the sign of each pixel: -300
   becomes -1, 0 stays 0, and 45 becomes 1. */
VEKAPI(VekStatus) vekiThreshold_LTValGTVal_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, int16_t thresholdLT, int16_t valueLT, int16_t thresholdGT,
    int16_t valueGT);
VEKAPI(VekStatus) vekiThreshold_LTValGTVal_16s_C1IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int16_t thresholdLT, int16_t valueLT, int16_t thresholdGT, int16_t valueGT);
VEKAPI(VekStatus) vekiThreshold_LTValGTVal_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const int16_t* thresholdLT, const int16_t* valueLT,
    const int16_t* thresholdGT, const int16_t* valueGT);
/* Thresholds may be negative as long as their order holds: -100 and -50 is a proper pair, -50 and
   -100 is reversed, though its second number has the larger magnitude. */
VEKAPI(VekStatus) vekiThreshold_LTValGTVal_16s_C3IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const int16_t* thresholdLT, const int16_t* valueLT, const int16_t* thresholdGT, const int16_t* valueGT);
VEKAPI(VekStatus) vekiThreshold_LTValGTVal_16s_AC4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const int16_t* thresholdLT, const int16_t* valueLT,
    const int16_t* thresholdGT, const int16_t* valueGT);
VEKAPI(VekStatus) vekiThreshold_LTValGTVal_16s_AC4IR(int16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, const int16_t* thresholdLT, const int16_t* valueLT, const int16_t* thresholdGT,
    const int16_t* valueGT);
/* With the thresholds 0 and 1 and the same numbers as values, this limits an image to that range
   in one pass: -0.2 becomes 0, 0.4 stays, 1.7 becomes 1. A NaN takes valueLT, here 0, so none is
   left in the result unless a value is one itself. */
VEKAPI(VekStatus) vekiThreshold_LTValGTVal_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, float thresholdLT, float valueLT, float thresholdGT,
    float valueGT);
VEKAPI(VekStatus) vekiThreshold_LTValGTVal_32f_C1IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    float thresholdLT, float valueLT, float thresholdGT, float valueGT);
VEKAPI(VekStatus) vekiThreshold_LTValGTVal_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, const float* thresholdLT, const float* valueLT,
    const float* thresholdGT, const float* valueGT);
/* A NaN takes the valueLT of its own channel: with valueLT at (1, 2, 3), thresholds of 0 and 10
   throughout and valueGT at 99, (NaN, 5, 20) becomes (1, 5, 99). */
VEKAPI(VekStatus) vekiThreshold_LTValGTVal_32f_C3IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    const float* thresholdLT, const float* valueLT, const float* thresholdGT, const float* valueGT);
VEKAPI(VekStatus) vekiThreshold_LTValGTVal_32f_AC4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, const float* thresholdLT, const float* valueLT,
    const float* thresholdGT, const float* valueGT);
VEKAPI(VekStatus) vekiThreshold_LTValGTVal_32f_AC4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    const float* thresholdLT, const float* valueLT, const float* thresholdGT, const float* valueGT);

/* The level that parts the pixels best into those up to it and those above: the one with the largest variance between
   the two classes. An image of one value gives 0. The stride must cover a row. */
VEKAPI(VekStatus) vekiComputeThreshold_Otsu_8u_C1R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint8_t* threshold);

/* Adaptive thresholds: a pixel becomes valueGreater where it is above the mean of the pixels around it less `delta`,
   else valueLessEqual. The mask around a pixel is square, with an odd side. What stands for pixels beyond the edges is
   the border mode's to say: vekBorderConstant (borderValue), vekBorderReplicate or vekBorderFromMemory, and flags.

   Strides are taken as they are, negative ones too. The sizes of the work buffer (and the spec) come from the queries,
   which refuse what needs more than INT32_MAX bytes with vekStatusBufferSizeTooLarge. */
VEKAPI(VekStatus) vekiThresholdAdaptiveBoxGetBufferSize(VekImageSize roi, VekImageSize maskSize,
    VekElementType elementType, int32_t channelCount, int32_t* bufferSize);
/* With a mean of 110 and a delta of 5 the level is 105: a pixel of 120 becomes valueGreater, one
   of 105 valueLessEqual, as it is not above. A negative delta raises the level: at -15 it is 125,
   and the 120 falls below. On flat ground the pixel equals its mean, so there a positive delta
   gives valueGreater and a negative one valueLessEqual. */
VEKAPI(VekStatus) vekiThresholdAdaptiveBox_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, float delta, uint8_t valueGreater,
    uint8_t valueLessEqual, VekBorderMode borderMode, uint8_t borderValue, uint8_t* workBuffer);
/* A constant border goes into the mean. On a flat image of 90 with a borderValue of 0 and a mask
   of 3 by 3, five of the nine pixels around a corner lie outside, so the mean is 4 * 90 / 9 = 40
   and the corner stands out as bright. vekBorderReplicate gives 90 there. vekBorderFromMemory
   takes real pixels around the roi, which must be readable: for a side of 15, that is 7 on each
   side. */
VEKAPI(VekStatus) vekiThresholdAdaptiveBox_8u_C1IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    VekImageSize maskSize, float delta, uint8_t valueGreater, uint8_t valueLessEqual,
    VekBorderMode borderMode, uint8_t borderValue, uint8_t* workBuffer);

/* The same with the mean weighted by a Gaussian of standard deviation `sigma`; of 0 and below, by one that suits the
   mask. This mean is rounded: where delta is 0, its last bit decides whether flat ground is above it, for each grey
   anew. A delta of 0.1 or -0.1 decides for all of them. The spec holds the weights. It is only read once initialised,
   and may be copied and moved. */
typedef struct VekAdaptiveGaussSpec VekAdaptiveGaussSpec;
/* Comes first in a fixed order: ask for the two sizes, allocate the spec and the work buffer, fill
   the spec with vekiThresholdAdaptiveGaussInit, then run the threshold. Use the same roi, mask,
   type and channel count for the query and the initialisation, since the memory is sized for
   these. */
VEKAPI(VekStatus) vekiThresholdAdaptiveGaussGetBufferSize(VekImageSize roi, VekImageSize maskSize,
    VekElementType elementType, int32_t channelCount, int32_t* specSize, int32_t* bufferSize);
/* The spec's type is incomplete, so sizeof does not work on it, and it cannot be declared as a
   variable: `spec` must point to memory of the specSize reported. The mask and sigma go in here
   and are not asked for again, so changing either takes another initialisation. */
VEKAPI(VekStatus) vekiThresholdAdaptiveGaussInit(VekImageSize roi, VekImageSize maskSize,
    VekElementType elementType, int32_t channelCount, float sigma, VekAdaptiveGaussSpec* spec);
/* The spec is const and may serve several calls, also at the same time, but the work buffer is
   written to, so each call running at once needs its own. On flat ground of 100, a delta of 0.1
   puts the level near 99.9 and gives valueGreater; -0.1 puts it near 100.1 and gives
   valueLessEqual. Both keep well clear of the rounding of the mean. */
VEKAPI(VekStatus) vekiThresholdAdaptiveGauss_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, float delta, uint8_t valueGreater, uint8_t valueLessEqual,
    VekBorderMode borderMode, uint8_t borderValue, const VekAdaptiveGaussSpec* spec, uint8_t* workBuffer);
/* Takes no mask size, unlike the box form, as the spec brings it along. The roi should be the one
   that spec and work buffer were made for. With vekBorderConstant, borderValue is weighted like a
   pixel and pulls the mean towards it near the edges; the other two modes take their pixels from
   the image or its surroundings. */
VEKAPI(VekStatus) vekiThresholdAdaptiveGauss_8u_C1IR(uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, float delta, uint8_t valueGreater, uint8_t valueLessEqual, VekBorderMode borderMode,
    uint8_t borderValue, const VekAdaptiveGaussSpec* spec, uint8_t* workBuffer);

#endif
