#include "resize/tile.h"

#include <algorithm>

namespace vek {

VekStatus checkTile(const Tile& tile, ExpectedSpec expected, int elementSize) {
  if (Check check = Check()
                        .pointers(tile.src.data, tile.dst.data, tile.spec, tile.workBuffer)
                        .require(isSized(tile.dstSize), vekStatusEmptyRegionWarning))
    return check;
  const ResizeSpec& spec = resizeSpec(tile.spec);
  const bool isExpected = expected.interpolation == antialiasingSpec
                              ? spec.antialiasing : !spec.antialiasing && spec.interpolation == expected.interpolation;
  return Check()
      .require(spec.tag == expected.tag, vekStatusSpecMismatch)
      .size(tile.dstSize)
      .require(tile.src.stride % elementSize == 0 && tile.dst.stride % elementSize == 0, vekStatusInvalidStep)
      .require(isInDestination(spec, tile.dstOffset), vekStatusNotWithinLimits)
      .require(isExpected, vekStatusCombinationNotImplemented)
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

AxisTables tilePart(const ResizeSpec& spec, const ResizeAxis& axis, int32_t offset, int32_t count, int weightSize,
                    bool lowFromMemory, bool highFromMemory) {
  return {axis.index.in(spec) + offset, axis.weights.in(spec) + (size_t)offset * weightSize, count,
          lowFromMemory ? INT_MIN : 0, highFromMemory ? INT_MAX : axis.srcLength - 1};
}

VekStatus resizeTile(const Tile& tile, VekBorderMode mode, const TileMethod& method) {
  const int flags = (mode & 7) == vekBorderFromMemory ? 0xF0 : mode;
  const ResizeSpec& spec = resizeSpec(tile.spec);
  const VekImageSize size = clippedSize(tile);
  const Image<const uint8_t> src = wholeSource(tile, method.elementSize * method.channels);
  scaleTile(method, {src.data, src.stride}, tile.dst,
            tilePart(spec, spec.x, tile.dstOffset.x, size.width, method.x.weightSize, flags & vekBorderLeftFromMemory,
                     flags & vekBorderRightFromMemory),
            tilePart(spec, spec.y, tile.dstOffset.y, size.height, method.y.weightSize, flags & vekBorderTopFromMemory,
                     flags & vekBorderBottomFromMemory),
            tile.workBuffer);
  return clippedStatus(spec, tile.dstSize);
}

}  // namespace vek
