#include "resize/tile.h"

#include "frame/border.h"

namespace vek {

VekStatus checkTile(const ResizeTile& tile, ExpectedSpec expected, int elementSize) {
  if (Check check = Check()
                        .pointers(tile.src.data, tile.dst.data, tile.spec, tile.workBuffer)
                        .require(isSized(tile.size), vekStatusEmptyRegionWarning))
    return check;
  const ResizeSpec& spec = resizeSpec(tile.spec);
  const bool isExpected = expected.interpolation == antialiasingSpec
                              ? spec.antialiasing : !spec.antialiasing && spec.interpolation == expected.interpolation;
  return Check()
      .require(spec.tag == expected.tag, vekStatusSpecMismatch)
      .size(tile.size)
      .require(tile.src.stride % elementSize == 0 && tile.dst.stride % elementSize == 0, vekStatusInvalidStep)
      .require(contains(spec.dstSize(), tile.offset), vekStatusNotWithinLimits)
      .require(isExpected, vekStatusCombinationNotImplemented)
      .require(spec.linearWeights == expected.linearWeights, vekStatusSpecMismatch);
}

VekStatus checkBorderMode(VekBorderMode mode) {
  return Check()
      .require((mode & ~(Border::allSides | 7)) == 0, vekStatusBadBorderType)
      .require(isOneOf(Border(mode).kind(), vekBorderReplicate, vekBorderFromMemory),
               vekStatusCombinationNotImplemented);
}

AxisTables tilePart(const ResizeSpec& spec, const ResizeAxis& axis, int32_t offset, int32_t count, int weightSize,
                    bool lowFromMemory, bool highFromMemory) {
  return {axis.index.in(spec) + offset, axis.weights.in(spec) + (size_t)offset * weightSize, count,
          lowFromMemory ? INT_MIN : 0, highFromMemory ? INT_MAX : axis.srcLength - 1};
}

VekStatus resizeTile(const ResizeTile& tile, VekBorderMode mode, const TileMethod& method) {
  const Border border(mode);
  const ResizeSpec& spec = resizeSpec(tile.spec);
  const VekImageSize size = tile.sizeIn(spec.dstSize());
  const Image<const uint8_t> src = sourceOf(tile, method.elementSize * method.channels);
  scaleTile(method, src, tile.dst,
            tilePart(spec, spec.x, tile.offset.x, size.width, method.x.weightSize,
                     border.isInMemory(vekBorderLeftFromMemory), border.isInMemory(vekBorderRightFromMemory)),
            tilePart(spec, spec.y, tile.offset.y, size.height, method.y.weightSize,
                     border.isInMemory(vekBorderTopFromMemory), border.isInMemory(vekBorderBottomFromMemory)),
            workBufferOf(tile, method.channels));
  return clippedStatus(spec.dstSize(), tile.size);
}

}  // namespace vek
