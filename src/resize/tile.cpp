#include "resize/tile.h"

#include <algorithm>

#include "resize/region.h"

namespace vek {

VekStatus checkTile(const Tile& tile, ExpectedSpec expected, int elementSize) {
  if (Check check = Check()
                        .pointers(tile.src.data, tile.dst.data, tile.spec, tile.workBuffer)
                        .require(isSized(tile.dstSize), vekStatusEmptyRegionWarning))
    return check;
  const ResizeSpec& spec = resizeSpec(tile.spec);
  return Check()
      .require(spec.tag == expected.tag, vekStatusSpecMismatch)
      .size(tile.dstSize)
      .require(tile.src.stride % elementSize == 0 && tile.dst.stride % elementSize == 0, vekStatusInvalidStep)
      .require(isInDestination(spec, tile.dstOffset), vekStatusNotWithinLimits)
      .require(!spec.antialiasing && spec.interpolation == expected.interpolation, vekStatusCombinationNotImplemented)
      .require(spec.linearWeights == expected.linearWeights, vekStatusSpecMismatch);
}

VekStatus checkBorderMode(VekBorderMode mode) {
  return Check()
      .require((mode & ~0xF7) == 0, vekStatusBadBorderType)
      .require((mode & 7) == vekBorderReplicate || (mode & 7) == vekBorderFromMemory,
               vekStatusCombinationNotImplemented);
}

VekImageSize clippedSize(const Tile& tile) {
  const ResizeSpec& spec = resizeSpec(tile.spec);
  return {std::min(tile.dstSize.width, spec.x.dstLength - tile.dstOffset.x),
          std::min(tile.dstSize.height, spec.y.dstLength - tile.dstOffset.y)};
}

namespace {

// One direction of a tile: its positions, and how many of the first and last have taps beyond the source that take the
// value of its outermost pixel.
struct Span {
  AxisTables tables;
  int weightSize;
  int32_t low, high;

  Span(const ResizeSpec& spec, const ResizeAxis& axis, int32_t offset, int32_t length, int weightSize,
       bool lowFromMemory, bool highFromMemory)
      : tables{axis.index.in(spec) + offset, axis.weights.in(spec) + (size_t)offset * weightSize, length},
        weightSize(weightSize), low(lowFromMemory ? 0 : std::clamp(axis.lowEdgeCount - offset, 0, length)),
        high(highFromMemory ? 0 : std::clamp(axis.highEdgeCount - (axis.dstLength - offset - length), 0, length)) {
    if (low > 0) tables.firstTap = 0;
    if (high > 0) tables.lastTap = axis.srcLength - 1;
  }

  AxisTables part(int32_t from, int32_t count) const {
    return {tables.index + from, static_cast<const uint8_t*>(tables.weights) + (size_t)from * weightSize, count,
            tables.firstTap, tables.lastTap};
  }
};

}  // namespace

VekStatus resizeTile(const Tile& tile, VekBorderMode mode, const TileMethod& method) {
  const int flags = (mode & 7) == vekBorderFromMemory ? 0xF0 : mode;
  const ResizeSpec& spec = resizeSpec(tile.spec);
  const VekImageSize size = clippedSize(tile);
  const int pixelSize = method.elementSize * method.channels;
  const Image<const uint8_t> src = wholeSource(tile, pixelSize);
  const Span x(spec, spec.x, tile.dstOffset.x, size.width, method.x.weightSize, flags & vekBorderLeftFromMemory,
               flags & vekBorderRightFromMemory);
  const Span y(spec, spec.y, tile.dstOffset.y, size.height, method.y.weightSize, flags & vekBorderTopFromMemory,
               flags & vekBorderBottomFromMemory);
  const auto region = [&](const RowFilter& filter, int32_t left, int32_t top, int32_t width, int32_t height) {
    const Image<void> dst{static_cast<uint8_t*>(tile.dst.row(top)) + (ptrdiff_t)left * pixelSize, tile.dst.stride};
    scaleRegion(method, filter, {src.data, src.stride}, dst, x.part(left, width), y.part(top, height), tile.workBuffer);
  };
  if (method.bands == method.inner) {
    region(method.inner, 0, 0, size.width, size.height);
  } else {
    const int32_t width = size.width - x.low - x.high, height = size.height - y.low - y.high;
    region(method.bands, 0, 0, size.width, y.low);
    region(method.bands, 0, y.low, x.low, height);
    region(method.inner, x.low, y.low, width, height);
    region(method.bands, size.width - x.high, y.low, x.high, height);
    region(method.bands, 0, size.height - y.high, size.width, y.high);
  }
  return clippedStatus(spec, tile.dstSize);
}

}  // namespace vek
