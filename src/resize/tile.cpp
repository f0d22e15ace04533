/*
 * Checks a tile's arguments against its spec, cuts the spec's tables down to the tile's columns
 * and rows, and hands them to a row or strip scaler. Callers run checkTile, and checkBorderMode
 * where they take a border mode, before resizeTile, which checks nothing itself. Source pointers
 * are moved back to the image's first pixel, because the tables count from there, while
 * destination pointers stay at the tile. Float strips that could overflow take another route,
 * where samples shrink before the first sum.
 */
#include "resize/tile.h"

#include "frame/border.h"
#include "resize/marks.h"
#include "sampling/strip_filters.h"

namespace vek {

VekStatus checkTile(const ResizeTile& tile, ExpectedSpec expected, int elementSize) {
  // Pointers and an empty size are dealt with first, since the checks further down read fields of
  // the spec.
  if (Check check = Check()
                        .pointers(tile.src.data, tile.dst.data, tile.spec, tile.workBuffer)
                        .require(isSized(tile.size), vekStatusEmptyRegionWarning))
    return check;
  const ResizeSpec& spec = resizeSpec(tile.spec);
  // An antialiasing spec passes just where antialiasingSpec is expected, whatever its filter.
  // Elsewhere its flag must be off and the method must match.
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
  // The index moves by entries and the weights by bytes: offset 10 with weights of 16 bytes skips
  // 10 entries and 160 bytes. INT_MIN or INT_MAX as a limit lets taps run past that side.
  return {axis.index.in(spec) + offset, axis.weights.in(spec) + (size_t)offset * weightSize, count,
          lowFromMemory ? INT_MIN : 0, highFromMemory ? INT_MAX : axis.srcLength - 1};
}

namespace {

// The tables of a tile's columns and rows.
struct TileAxes {
  AxisTables x, y;

  TileAxes(const ResizeSpec& spec, VekImagePoint offset, VekImageSize size, VekBorderMode mode, int weightSizeX,
           int weightSizeY) {
    const Border border(mode);
    x = tilePart(spec, spec.x, offset.x, size.width, weightSizeX, border.isInMemory(vekBorderLeftFromMemory),
                 border.isInMemory(vekBorderRightFromMemory));
    y = tilePart(spec, spec.y, offset.y, size.height, weightSizeY, border.isInMemory(vekBorderTopFromMemory),
                 border.isInMemory(vekBorderBottomFromMemory));
  }
};

}  // namespace

bool copies(const ResizeSpec& spec, const ResizeAxis& axis, int weightSize) {
  const float* const weights = reinterpret_cast<const float*>(axis.weights.in(spec));
  const int count = weightSize / (int)sizeof(float);
  // Weights of 16 bytes give count 4 and own 1, so the first position must weigh 0, 1, 0, 0. A
  // single weight gives own -1, which no k equals, so the fraction must be 0.
  const int own = count / 2 - 1;  // none where a single weight is the fraction between two taps
  for (int k = 0; k < count; ++k) if (weights[k] != (k == own)) return false;
  return axis.srcLength == axis.dstLength;
}

VekStatus resizeTile(const ResizeTile& tile, VekBorderMode mode, const RowMethod& method) {
  const ResizeSpec& spec = resizeSpec(tile.spec);
  const TileAxes axes(spec, tile.offset, tile.sizeIn(spec.dstSize()), mode, method.weightSize, method.weightSize);
  scaleRows(method, sourceOf(tile, method.elementSize * method.channels), tile.dst, axes.x, axes.y,
            workBufferOf(tile, method.channels));
  return clippedStatus(spec.dstSize(), tile.size);
}

namespace {

void stageSmaller(const void* const* rows, size_t elements, size_t readable, float* staged) {
  stageFourRows<float>(rows, elements, readable, staged);
  for (size_t i = 0; i < elements; ++i) store(staged + 4 * i, load<4>(staged + 4 * i) * muchSmaller);
}
void convertSmaller(const void* src, void* floats, size_t elements) {
  std::memcpy(floats, src, elements * sizeof(float));
  for (size_t i = 0; i < elements; ++i) static_cast<float*>(floats)[i] *= muchSmaller;
}

// Floats become much smaller on their way to the first sum, whose order is then the same everywhere.
void takeSmallerFloats(StripMethod& method) {
  method.stage = stageSmaller;
  method.convert = convertSmaller;
  method.inner.filterOne = nullptr;
  if (method.inner.combine == combineFloats) method.inner.combine = method.inner.sum;  // takes less stack
  method.bands = method.inner;
  method.isFloat = method.columnsFirst = false;
}

}  // namespace

VekStatus resizeTile(const ResizeTile& tile, VekBorderMode mode, StripMethod method) {
  const ResizeSpec& spec = resizeSpec(tile.spec);
  method.copiesX = copies(spec, spec.x, method.x.weightSize);
  method.copiesY = copies(spec, spec.y, method.y.weightSize);
  // First in the direction that leaves less to do in the other one. Sums down columns take less time.
  const double x = ratio(spec.x), y = ratio(spec.y);
  // With y = 1.5 and x = 5, 4 * y is 6 and columns go first; with x = 7 they don't. From y = 2 on,
  // x no longer matters.
  method.columnsFirst &= !method.copiesX && y > 1 && (y >= 2 || 4 * y > x);
  const Image<const void> src = sourceOf(tile, method.elementSize * method.channels);
  const VekImageSize size = tile.sizeIn(spec.dstSize());
  const auto scale = [&](Image<void> dst, VekImagePoint offset, VekImageSize size, bool areSmaller) {
    // The method is captured by reference, so this change stays in force for later calls within
    // the tile.
    if (areSmaller) takeSmallerFloats(method);
    const TileAxes axes(spec, offset, size, mode, method.x.weightSize, method.y.weightSize);
    scaleStrips(method, src, dst, axes.x, axes.y, workBufferOf(tile, method.channels));
  };
  const bool isBetweenTwo = method.x.weightSize == sizeof(float);  // which never overflows
  // Where both directions copy, nothing is summed, and the plain route will do.
  const bool mayOverflow = method.isFloat && !isBetweenTwo && !(method.copiesX && method.copiesY);
  if (mayOverflow) makeAmongMarks(tile.dst, tile.offset, size, method.channels, scale);
  else scale(tile.dst, tile.offset, size, false);
  return clippedStatus(spec.dstSize(), tile.size);
}

}  // namespace vek
