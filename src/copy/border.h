// Borders around an image that lies in a larger one.
#pragma once

#include <cstddef>

#include "frame/image.h"

namespace vek {

// An image of size `inner`, `top` rows below the first of one of size `outer` and `left` pixels after its first.
struct BorderGeometry {
  VekImageSize inner, outer;
  int32_t top, left;

  int32_t right() const { return outer.width - left - inner.width; }
  int32_t bottom() const { return outer.height - top - inner.height; }
  bool isValid() const {
    return inner.width >= 1 && inner.height >= 1 && top >= 0 && left >= 0 &&
           (int64_t)left + inner.width <= outer.width && (int64_t)top + inner.height <= outer.height;
  }
};

// These copy `src` to `inner`, the place of its first pixel in the larger image, and write the border around it. Pixels
// that are already in place are given as both. A pixel has 1, 2, 3, 4, 6, 8, 12 or 16 bytes.
void replicateBorder(Image<const void> src, Image<void> inner, const BorderGeometry& geometry, size_t pixelSize);
void constantBorder(Image<const void> src, Image<void> inner, const BorderGeometry& geometry, const void* pixel,
                    size_t pixelSize);

// The same for bytes, from the first pixel of the larger image on and with the checks of the exported functions.
VekStatus copyReplicateBorder(Image<const uint8_t> src, Image<uint8_t> dst, const BorderGeometry& geometry);
VekStatus copyConstBorder(Image<const uint8_t> src, Image<uint8_t> dst, const BorderGeometry& geometry, uint8_t value);

}  // namespace vek
