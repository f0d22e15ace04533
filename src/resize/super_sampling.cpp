// Super-sampling.
#include "frame/exports.h"
#include "resize/area_average.h"
#include "resize/tile.h"

namespace vek {

namespace {

// Nothing is read for the averages until checkTile has passed. Coverage is taken for the whole
// image in both directions, and the tile's part is picked later by offset and size.
template <class T, class Layout>
VekStatus super(const ResizeTile& tile) {
  if (Check check = checkTile(tile, {vekInterpSuperSampling}, sizeof(T))) return check;
  const ResizeSpec& spec = resizeSpec(tile.spec);
  const Coverage x = coverage(spec, spec.x), y = coverage(spec, spec.y);
  const Image<const T> src = asImageOf<T>(sourceOf(tile, Layout::channels * sizeof(T)));
  const VekImageSize size = tile.sizeIn(spec.dstSize());
  // This offset and size hide the tile's own, so the same lambda can make a part of the tile.
  const auto average = [&](Image<void> dst, VekImagePoint offset, VekImageSize size, bool areSmaller) {
    averageAreas<T, Layout::channels>(src, asImageOf<T>(dst), x, y, offset, size, workBufferOf(tile, Layout::channels),
                                      areSmaller);
  };
  const bool isScaled = x.isScaled() || y.isScaled();
  // Floats that are really averaged go through makeAmongMarks, which supplies areSmaller.
  // Integers, and floats that are merely copied, are made in one call with areSmaller false.
  if (std::is_same_v<T, float> && isScaled) makeAmongMarks(tile.dst, tile.offset, size, Layout::channels, average);
  else average(tile.dst, tile.offset, size, false);
  // A copy returns vekStatusOk even where the tile was clipped to the image.
  return isScaled ? clippedStatus(spec.dstSize(), tile.size) : vekStatusOk;  // a copy has no warnings
}

}  // namespace

}  // namespace vek

using namespace vek;

#define SUPER(type, layout)                                                                                          \
  VEK_EXPORT vekiResizeSuper_##type##_##layout##R(const Element##type* src, int32_t srcStride, Element##type* dst,   \
                                                  int32_t dstStride, VekImagePoint dstOffset, VekImageSize dstSize,  \
                                                  const VekResizeSpec* spec, uint8_t* workBuffer) {                  \
    return super<Element##type, layout>({{src, srcStride}, {dst, dstStride}, dstOffset, dstSize, spec, workBuffer}); \
  }
VEK_OPAQUE_LAYOUTS(SUPER, 8u)
VEK_OPAQUE_LAYOUTS(SUPER, 16u)
VEK_OPAQUE_LAYOUTS(SUPER, 16s)
VEK_OPAQUE_LAYOUTS(SUPER, 32f)
