/* Frames of video: made smaller along one axis, and put together from two fields. */
#ifndef VEK_VIDEO_H
#define VEK_VIDEO_H

#include "types.h"

/* How much of a row or a column remains. */
typedef int32_t VekDecimationRatio;
enum {
  vekKeepHalf = 0,
  vekKeepThreeFifths = 1,
  vekKeepTwoThirds = 2,
  vekKeepSevenTenths = 3,
  vekKeepThreeQuarters = 4
};

/* Makes rows or columns shorter, by filters of 7 to 10 taps that leave little fine detail to alias; but
   vekKeepThreeQuarters leaves 16 % of stripes of single columns, which come back as waves, and the taps of
   vekKeepThreeFifths lie a sixth of a source pixel too far to the left, or too high. Only whole groups of pixels count:
   2, 5, 3, 10 or 4 of them become 1, 3, 2, 7 or 3. Up to 4 pixels before and behind each row or column are read
   as well. dst must not overlap src.
   Refuses null pointers, strides and sizes below 1, in this order, and ratios other than these. */
VEKAPI(VekStatus) vekiDecimateFilterColumn_8u_C1R(const uint8_t* src, int32_t srcStride,
    VekImageSize srcRoi, uint8_t* dst, int32_t dstStride, VekDecimationRatio fraction);
VEKAPI(VekStatus) vekiDecimateFilterRow_8u_C1R(const uint8_t* src, int32_t srcStride,
    VekImageSize srcRoi, uint8_t* dst, int32_t dstStride, VekDecimationRatio fraction);

/* Makes a whole frame of two fields that were taken one after the other: rows 0, 2, 4 ... stay, each row between them
   becomes a blend of the rows around it. Where 4 * |2 * pixel - the pixels two rows above and below| is less than
   `threshold`, the result stays between the pixels above and below it. dst must not overlap src.
   Refuses null pointers, then widths below 1 and heights that are odd or below 8. */
VEKAPI(VekStatus) vekiDeinterlaceFilterCAVT_8u_C1R(const uint8_t* src, int32_t srcStride,
    uint8_t* dst, int32_t dstStride, uint16_t threshold, VekImageSize roi);

#endif
