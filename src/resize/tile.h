// One tile of a resized image: the checks and the walk that all methods share.
#pragma once

#include "frame/checks.h"
#include "frame/image.h"
#include "resize/spec.h"
#include "sampling/region.h"

namespace vek {

// A tile as the caller describes it.
struct Tile {
  Image<const void> src;  // from the pixel that srcOffset() names
  Image<void> dst;
  VekImagePoint dstOffset;
  VekImageSize dstSize;
  const VekResizeSpec* spec;
  void* workBuffer;
};

// The spec that an operation accepts.
struct ExpectedSpec {
  VekInterpolationMethod interpolation;
  uint32_t tag = resizeTag;
  LinearWeights linearWeights = LinearWeights::floating;
};

// Antialiasing takes any spec of its own, whatever the filter.
inline constexpr VekInterpolationMethod antialiasingSpec = -1;

VekStatus checkTile(const Tile& tile, ExpectedSpec expected, int elementSize);
VekStatus checkBorderMode(VekBorderMode mode);

// The source from its first pixel on.
inline Image<const uint8_t> wholeSource(const Tile& tile, int pixelSize) {
  const ResizeSpec& spec = resizeSpec(tile.spec);
  const ptrdiff_t before = srcOffset(spec, spec.y, tile.dstOffset.y) * tile.src.stride +
                           srcOffset(spec, spec.x, tile.dstOffset.x) * pixelSize;
  return {reinterpret_cast<const uint8_t*>((uintptr_t)tile.src.data - (uintptr_t)before), tile.src.stride};
}

// The part of the tile inside the destination.
VekImageSize clippedSize(const Tile& tile);

// The positions of a tile in one direction. Taps beyond the source take its outermost pixel, or are read from memory.
AxisTables tilePart(const ResizeSpec& spec, const ResizeAxis& axis, int32_t offset, int32_t count, int weightSize,
                    bool lowFromMemory, bool highFromMemory);

// After the checks.
VekStatus resizeTile(const Tile& tile, VekBorderMode mode, const TileMethod& method);

}  // namespace vek
