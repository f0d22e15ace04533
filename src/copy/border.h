// Borders around an image that lies in a larger one.
#pragma once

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

// Copy `src` into the larger image and write the border around it, as the exported functions do for bytes.
VekStatus copyReplicateBorder(Image<const uint8_t> src, Image<uint8_t> dst, const BorderGeometry& geometry);
VekStatus copyConstBorder(Image<const uint8_t> src, Image<uint8_t> dst, const BorderGeometry& geometry, uint8_t value);

}  // namespace vek
