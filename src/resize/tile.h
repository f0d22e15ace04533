// One tile of a resized image: the checks and the walk that all methods share.
#pragma once

#include "frame/checks.h"
#include "frame/image.h"
#include "resize/linear_rows.h"
#include "resize/spec.h"
#include "sampling/strips.h"
#include "sampling/tile.h"

namespace vek {

using ResizeTile = Tile<VekResizeSpec>;  // whose source begins at the pixel that srcOffset() names

// The spec that an operation accepts.
struct ExpectedSpec {
  VekInterpolationMethod interpolation;
  uint32_t tag = resizeTag;
  LinearWeights linearWeights = LinearWeights::floating;
};

// Antialiasing takes any spec of its own, whatever the filter.
inline constexpr VekInterpolationMethod antialiasingSpec = -1;

VekStatus checkTile(const ResizeTile& tile, ExpectedSpec expected, int elementSize);
VekStatus checkBorderMode(VekBorderMode mode);

// The source from its first pixel on.
inline Image<const uint8_t> sourceOf(const ResizeTile& tile, int pixelSize) {
  const ResizeSpec& spec = resizeSpec(tile.spec);
  return asImageOf<uint8_t>(tile.src).from(-srcOffset(spec, spec.x, tile.offset.x),
                                           -srcOffset(spec, spec.y, tile.offset.y), pixelSize);
}

// With the size that callers are told for pixels of so many channels.
inline WorkBuffer workBufferOf(const ResizeTile& tile, int channels) {
  return WorkBuffer(tile.workBuffer, workSize(resizeSpec(tile.spec), tile.size, channels));
}

// The positions of a tile in one direction. Taps beyond the source take its outermost pixel, or are read from memory.
AxisTables tilePart(const ResizeSpec& spec, const ResizeAxis& axis, int32_t offset, int32_t count, int weightSize,
                    bool lowFromMemory, bool highFromMemory);

// Whether the positions are the source's pixels, and the filter, as most do, leaves these as they are. Its weights are
// floats.
bool copies(const ResizeSpec& spec, const ResizeAxis& axis, int weightSize);

// After the checks.
VekStatus resizeTile(const ResizeTile& tile, VekBorderMode mode, const RowMethod& method);
VekStatus resizeTile(const ResizeTile& tile, VekBorderMode mode, StripMethod method);

}  // namespace vek
