// A part of the destination, as callers of resizes and warps describe it.
#pragma once

#include <algorithm>

#include "frame/image.h"

namespace vek {

template <class Spec>
struct Tile {
  Image<const void> src;
  Image<void> dst;  // from the tile's first pixel on
  VekImagePoint offset;
  VekImageSize size;
  const Spec* spec;
  void* workBuffer;

  // Of a tile that reaches beyond the destination, only the part inside counts.
  VekImageSize sizeIn(VekImageSize dst) const {
    return {std::min(size.width, dst.width - offset.x), std::min(size.height, dst.height - offset.y)};
  }
};

constexpr bool isAtLeast(VekImageSize size, int32_t side) { return size.width >= side && size.height >= side; }

constexpr bool contains(VekImageSize image, VekImagePoint p) {
  return p.x >= 0 && p.y >= 0 && p.x < image.width && p.y < image.height;
}

// For a tile of this size, wherever it lies.
constexpr VekStatus clippedStatus(VekImageSize dst, VekImageSize tile) {
  return tile.width > dst.width || tile.height > dst.height ? vekStatusRegionClippedWarning : vekStatusOk;
}

}  // namespace vek
