/*
 * Copies part or all of an 8-bit image into a packed buffer and builds the pixels that are missing
 * around it. The four band functions work out where their strip starts and on which side the built
 * pixels go. They pass this through copyRowsBand() or copyColumnsBand() to copyWithBorder8uC1(),
 * which picks the replicated or the constant border.
 */
#include "unexported/bands.h"

#include "copy/border.h"

namespace vek {

VekStatus copyWithBorder8uC1(const uint8_t* src, int32_t srcStride, int32_t srcWidth, int32_t srcHeight, uint8_t* dst,
                             int32_t dstWidth, int32_t dstHeight, int32_t topBorderHeight, int32_t leftBorderWidth,
                             VekBorderMode mode, const uint8_t* borderValue) {
  const BorderGeometry geometry = {{srcWidth, srcHeight}, {dstWidth, dstHeight}, topBorderHeight, leftBorderWidth};
  const Image<const uint8_t> from = {src, srcStride};
  const Image<uint8_t> to = {dst, dstWidth};
  // This mode is matched exactly, and borderValue is not read in it. Any other mode gives a
  // constant border.
  if (mode == vekBorderReplicate) return copyReplicateBorder(from, to, geometry);
  return copyConstBorder(from, to, geometry, borderValue == nullptr ? 0 : *borderValue);
}

namespace {

// The 2 * radius rows from `src` on, with borders at their ends and `top` rows above.
VekStatus copyRowsBand(const uint8_t* src, int32_t srcStride, uint8_t* band, int32_t width, int32_t radius, int32_t top,
                       const uint8_t* borderValue, VekBorderMode sides, VekBorderMode mode) {
  // A flagged end is read from the image, so `radius` pixels must exist there. With width 10,
  // radius 2 and just the left flagged, 12 columns are read from src - 2 on, and the band's last 2
  // of 14 are built.
  const int32_t left = (sides & vekBorderLeftFromMemory) != 0 ? radius : 0;
  const int32_t right = (sides & vekBorderRightFromMemory) != 0 ? radius : 0;
  return copyWithBorder8uC1(src - left, srcStride, left + width + right, 2 * radius, band, width + 2 * radius,
                            3 * radius, top, radius - left, mode, borderValue);
}

// The 2 * radius columns from `src` on, from `radius` rows above it to as many below, with `left` columns before them.
VekStatus copyColumnsBand(const uint8_t* src, int32_t srcStride, uint8_t* band, int32_t height, int32_t radius,
                          int32_t left, const uint8_t* borderValue, VekBorderMode mode) {
  // Source and band have the same number of rows, so no border is built above or below: the
  // `radius` rows on both sides of the region must be readable.
  const int32_t rows = height + 2 * radius;
  return copyWithBorder8uC1(src - radius * srcStride, srcStride, 2 * radius, rows, band, 3 * radius, rows, 0, left,
                            mode, borderValue);
}

}  // namespace

VekStatus copyTopBandWithBorder8uC1(const uint8_t* src, int32_t srcStride, uint8_t* band, int32_t width, int32_t,
                                    int32_t radius, const uint8_t* borderValue, VekBorderMode sides,
                                    VekBorderMode mode) {
  // With `radius` rows above the copied ones, the built rows come first in the band.
  return copyRowsBand(src, srcStride, band, width, radius, radius, borderValue, sides, mode);
}

VekStatus copyBottomBandWithBorder8uC1(const uint8_t* src, int32_t srcStride, uint8_t* band, int32_t width,
                                       int32_t height, int32_t radius, const uint8_t* borderValue, VekBorderMode sides,
                                       VekBorderMode mode) {
  // Starts at the region's last 2 * radius rows: for height 10 and radius 2, at row 6. With 0 rows
  // above, the built ones come last. The height must be at least 2 * radius for the start to lie
  // in the region.
  return copyRowsBand(src + (height - 2 * radius) * srcStride, srcStride, band, width, radius, 0, borderValue, sides,
                      mode);
}

VekStatus copyLeftBandWithBorder8uC1(const uint8_t* src, int32_t srcStride, uint8_t* band, int32_t, int32_t height,
                                     int32_t radius, const uint8_t* borderValue, VekBorderMode, VekBorderMode mode) {
  return copyColumnsBand(src, srcStride, band, height, radius, radius, borderValue, mode);
}

VekStatus copyRightBandWithBorder8uC1(const uint8_t* src, int32_t srcStride, uint8_t* band, int32_t width,
                                      int32_t height, int32_t radius, const uint8_t* borderValue, VekBorderMode,
                                      VekBorderMode mode) {
  // Copies the last 2 * radius columns, 6 to 9 for width 10 and radius 2. No columns are put
  // before them, so the built ones stand at the right.
  return copyColumnsBand(src + width - 2 * radius, srcStride, band, height, radius, 0, borderValue, mode);
}

}  // namespace vek
