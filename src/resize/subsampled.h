// Tiles of images with fewer chroma pixels than luma pixels: 4:2:0 and 4:2:2. They begin and end between chroma pixels,
// and what is left over of a width or height takes no part.
#pragma once

#include "resize/tile.h"

namespace vek {

struct Subsampling {
  uint32_t tag;  // of the family's specs
  int32_t rows;  // of luma that a row of chroma stands for; it has half the columns

  VekImageSize whole(VekImageSize size) const { return {size.width & ~1, size.height & -rows}; }
  VekImagePoint whole(VekImagePoint p) const { return {p.x & ~1, p.y & -rows}; }
  bool isWhole(VekImageSize size) const { return size.width % 2 == 0 && size.height % rows == 0; }

  // --- Queries and initialisations ---------------------------------------------------------------------------------

  Check checkSizes(VekImageSize src, VekImageSize dst) const {
    return Check()
        .require(isSized(src) && isSized(dst), vekStatusEmptyRegionWarning)
        .require(holdsPixel(src) && holdsPixel(dst), vekStatusInvalidSize);
  }
  Check checkMethod(VekImageSize src, VekImageSize dst, VekInterpolationMethod method, bool isServed) const {
    return checkSizes(src, dst)
        .require(isResizeMethod(method), vekStatusUnsupportedInterpolation)
        .require(isServed, vekStatusCombinationNotImplemented);
  }
  VekStatus sizesStatus(VekImageSize src, VekImageSize dst) const {
    return isWhole(src) && isWhole(dst) ? vekStatusOk : vekStatusRegionClippedWarning;
  }

  // bytes(spec) is the size.
  template <class F>
  VekStatus getBufferSize(const void* caller, VekImageSize tile, int32_t* bufferSize, F bytes) const {
    if (Check check = Check().pointers(caller, bufferSize).require(isSized(tile), vekStatusEmptyRegionWarning))
      return check;
    const ResizeSpec& spec = resizeSpec(caller);
    if (Check check = Check()
                          .require(spec.tag == tag, vekStatusSpecMismatch)
                          .require(holdsPixel(tile), vekStatusInvalidSize))
      return check;
    if (Check check = report(bytes(spec), bufferSize, vekStatusInvalidSize)) return check;
    return tileStatus(spec, tile);
  }

  VekStatus getSrcOffset(const void* caller, VekImagePoint dstOffset, VekImagePoint* offset) const {
    if (Check check = Check().pointers(caller, offset)) return check;
    const ResizeSpec& spec = resizeSpec(caller);
    if (Check check = checkSpec(spec, true, dstOffset)) return check;
    *offset = srcOffsetOf(spec, dstOffset);
    return vekStatusOk;
  }

  // --- Operations --------------------------------------------------------------------------------------------------

  template <class Spec, class... P>
  Check checkTile(const Tile<Spec>& tile, VekInterpolationMethod method, const P*... otherPlanes) const {
    if (Check check = Check()
                          .require(isSized(tile.size), vekStatusEmptyRegionWarning)
                          .require(holdsPixel(tile.size), vekStatusInvalidSize)
                          .pointers(tile.spec, tile.src.data, tile.dst.data, tile.workBuffer, otherPlanes...))
      return check;
    const ResizeSpec& spec = resizeSpec(tile.spec);
    return checkSpec(spec, spec.interpolation == method, tile.offset);
  }
  // There are no flags for single sides.
  static Check checkBorder(VekBorderMode mode) {
    return Check(checkBorderMode(mode)).require(mode < 8, vekStatusCombinationNotImplemented);
  }

  // The pixel that `src` points at, and the part of the tile that is written.
  VekImagePoint srcOffsetOf(const ResizeSpec& spec, VekImagePoint dst) const {
    return whole(VekImagePoint{srcOffset(spec, spec.x, dst.x), srcOffset(spec, spec.y, dst.y)});
  }
  template <class Spec>
  VekImageSize clipped(const Tile<Spec>& tile) const { return whole(tile.sizeIn(resizeSpec(tile.spec).dstSize())); }
  VekStatus tileStatus(const ResizeSpec& spec, VekImageSize tile) const {
    return isWhole(tile) ? clippedStatus(spec.dstSize(), tile) : vekStatusRegionClippedWarning;
  }

 private:
  bool holdsPixel(VekImageSize size) const { return size.width >= 2 && size.height >= rows; }

  Check checkSpec(const ResizeSpec& spec, bool isExpected, VekImagePoint offset) const {
    return Check()
        .require(spec.tag == tag && isExpected, vekStatusSpecMismatch)
        .require(contains(spec.dstSize(), offset), vekStatusNotWithinLimits)
        .require(offset.x % 2 == 0 && offset.y % rows == 0, vekStatusOffsetNotEven);
  }
};

}  // namespace vek
