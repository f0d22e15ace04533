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

namespace {

// The tables of a tile's columns and rows.
struct TileAxes {
  AxisTables x, y;

  TileAxes(const ResizeTile& tile, VekBorderMode mode, int weightSizeX, int weightSizeY) {
    const Border border(mode);
    const ResizeSpec& spec = resizeSpec(tile.spec);
    const VekImageSize size = tile.sizeIn(spec.dstSize());
    x = tilePart(spec, spec.x, tile.offset.x, size.width, weightSizeX, border.isInMemory(vekBorderLeftFromMemory),
                 border.isInMemory(vekBorderRightFromMemory));
    y = tilePart(spec, spec.y, tile.offset.y, size.height, weightSizeY, border.isInMemory(vekBorderTopFromMemory),
                 border.isInMemory(vekBorderBottomFromMemory));
  }
};

}  // namespace

bool copies(const ResizeSpec& spec, const ResizeAxis& axis, int weightSize) {
  const float* const weights = reinterpret_cast<const float*>(axis.weights.in(spec));
  const int count = weightSize / (int)sizeof(float);
  const int own = count / 2 - 1;  // none where a single weight is the fraction between two taps
  for (int k = 0; k < count; ++k) if (weights[k] != (k == own)) return false;
  return axis.srcLength == axis.dstLength;
}

VekStatus resizeTile(const ResizeTile& tile, VekBorderMode mode, const RowMethod& method) {
  const TileAxes axes(tile, mode, method.weightSize, method.weightSize);
  scaleRows(method, sourceOf(tile, method.elementSize * method.channels), tile.dst, axes.x, axes.y,
            workBufferOf(tile, method.channels));
  return clippedStatus(resizeSpec(tile.spec).dstSize(), tile.size);
}

VekStatus resizeTile(const ResizeTile& tile, VekBorderMode mode, StripMethod method) {
  const ResizeSpec& spec = resizeSpec(tile.spec);
  const TileAxes axes(tile, mode, method.x.weightSize, method.y.weightSize);
  method.copiesX = copies(spec, spec.x, method.x.weightSize);
  method.copiesY = copies(spec, spec.y, method.y.weightSize);
  // First in the direction that leaves less to do in the other one. Sums down columns take less time.
  const double x = ratio(spec.x), y = ratio(spec.y);
  method.columnsFirst &= !method.copiesX && y > 1 && (y >= 2 || 4 * y > x);
  scaleStrips(method, sourceOf(tile, method.elementSize * method.channels), tile.dst, axes.x, axes.y,
              workBufferOf(tile, method.channels));
  return clippedStatus(spec.dstSize(), tile.size);
}

}  // namespace vek
