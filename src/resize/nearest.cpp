// Nearest resize.
#include "frame/exports.h"
#include "frame/memory.h"
#include "resize/tile.h"
#include "sampling/gather.h"

namespace vek {

namespace {

// Pixels are copied whole, so only their size in bytes matters; elementSize serves the check
// alone.
template <int PixelSize>
VekStatus nearest(const ResizeTile& tile, int elementSize) {
  // This comes before anything is read from the spec or the work buffer.
  if (Check check = checkTile(tile, {vekInterpNearest}, elementSize)) return check;
  const ResizeSpec& spec = resizeSpec(tile.spec);
  const VekImageSize size = tile.sizeIn(spec.dstSize());
  // Shifted by the tile's offset, so that y[i] belongs to row i of the tile.
  const int32_t* const y = spec.y.index.in(spec) + tile.offset.y;
  // A row of 100 two-byte pixels takes 200 bytes of the work buffer; pixels of more than 2 bytes
  // take none.
  const size_t orders = PixelSize <= 2 ? size.width * PixelSize : 0;  // that the gather needs
  const Gather<PixelSize> gather(spec.x.index.in(spec) + tile.offset.x, size.width, ratio(spec.x),
                                 workBufferOf(tile, 1).take<uint8_t>(orders, 16), PixelSize);
  const Image<const uint8_t> src = sourceOf(tile, PixelSize);
  const Image<uint8_t> dst = asImageOf<uint8_t>(tile.dst);
  for (int32_t i = 0; i < size.height; ++i) {
    // When enlarging, neighbouring rows often come from the same source row, and the finished one
    // above is copied. Row 0 is always gathered: the row above it is outside the tile.
    if (i > 0 && y[i] == y[i - 1]) copyBytes(dst.row(i - 1), dst.row(i), (size_t)size.width * PixelSize);
    else gather.row(src.row(y[i]), dst.row(i));
  }
  return clippedStatus(spec.dstSize(), tile.size);
}

}  // namespace

}  // namespace vek

using namespace vek;

// Types of equal size share their code: four channels of 8u and one of 32f are both pixels of 4
// bytes.
#define NEAREST(type, layout)                                                                                      \
  VEK_EXPORT vekiResizeNearest_##type##_##layout##R(                                                               \
      const Element##type* src, int32_t srcStride, Element##type* dst, int32_t dstStride, VekImagePoint dstOffset, \
      VekImageSize dstSize, const VekResizeSpec* spec, uint8_t* workBuffer) {                                      \
    return nearest<sizeof(Element##type) * layout::channels>(                                                      \
        {{src, srcStride}, {dst, dstStride}, dstOffset, dstSize, spec, workBuffer}, sizeof(Element##type));        \
  }
VEK_OPAQUE_LAYOUTS(NEAREST, 8u)
VEK_OPAQUE_LAYOUTS(NEAREST, 16u)
VEK_OPAQUE_LAYOUTS(NEAREST, 16s)
VEK_OPAQUE_LAYOUTS(NEAREST, 32f)
