// Bands along the sides of an 8u region, for filters that look `radius` pixels around: the 2 * radius rows or columns
// next to a side and the `radius` ones beyond it, which are built. A filter runs on the band in place of the image.
#pragma once

#include "vek/types.h"

namespace vek {

// `src` is the region's first pixel. The band is packed, its stride its width: top and bottom bands are
// width + 2 * radius wide and 3 * radius high, left and right ones 3 * radius wide and height + 2 * radius high.
//
// What lies beyond is replicated in the mode vekBorderReplicate, and otherwise `*borderValue`, or 0 for null. The ends
// of a top or bottom band are built as well, but for the `sides` that are flagged as from memory; those of a left or
// right band are always read.
using BandWithBorder8uC1 = VekStatus(const uint8_t* src, int32_t srcStride, uint8_t* band, int32_t width,
                                     int32_t height, int32_t radius, const uint8_t* borderValue, VekBorderMode sides,
                                     VekBorderMode mode);
BandWithBorder8uC1 copyTopBandWithBorder8uC1;
BandWithBorder8uC1 copyBottomBandWithBorder8uC1;
BandWithBorder8uC1 copyLeftBandWithBorder8uC1;
BandWithBorder8uC1 copyRightBandWithBorder8uC1;

// A whole image with its border, packed, for regions that are smaller than the neighbourhood.
VekStatus copyWithBorder8uC1(const uint8_t* src, int32_t srcStride, int32_t srcWidth, int32_t srcHeight, uint8_t* dst,
                             int32_t dstWidth, int32_t dstHeight, int32_t topBorderHeight, int32_t leftBorderWidth,
                             VekBorderMode mode, const uint8_t* borderValue);

}  // namespace vek
