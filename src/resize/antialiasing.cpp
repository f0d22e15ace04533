// Resize with filters that widen where the image shrinks.
#include "frame/exports.h"
#include "resize/many_taps.h"
#include "resize/tile.h"

namespace vek {

namespace {

template <class T, class Layout>
VekStatus antialiasing(const ResizeTile& tile, VekBorderMode mode) {
  if (Check check = checkTile(tile, {antialiasingSpec}, sizeof(T))) return check;
  if (Check check = checkBorderMode(mode)) return check;
  constexpr int C = Layout::channels;
  const ResizeSpec& spec = resizeSpec(tile.spec);
  const int tapsX = 2 * spec.halfWidthX, tapsY = 2 * spec.halfWidthY;
  TileMethod method = floatRows<4, T, Layout>;
  method.x = {tapsX, tapsX * (int)sizeof(float)};
  method.y = {tapsY, tapsY * (int)sizeof(float)};
  method.inner = {tapsX == 2   ? filterTwoTaps<C>
                  : tapsX == 4 ? filterRow<4, innerZone, C, float>
                  : tapsX == 6 ? filterRow<6, innerZone, C, float>
                  : tapsX == 8 ? filterManyTaps<innerZone, C, 8>
                  : tapsX == 12 ? filterManyTaps<innerZone, C, 12> : filterManyTaps<innerZone, C>,
                  tapsY == 2   ? combineTwoRows<T>
                  : tapsY == 4 ? combineRows<4, innerZone, T, float>
                  : tapsY == 6 ? combineRows<6, innerZone, T, float>
                               : combineManyRows<innerZone, T>,
                  filterPiece<innerZone, C>};
  method.bands = {filterManyTaps<bandZone, C>, combineManyRows<bandZone, T>, filterPiece<bandZone, C>};
  return resizeTile(tile, mode, method);
}

}  // namespace

}  // namespace vek

using namespace vek;

#define ANTIALIASING(type, layout)                                                                                   \
  VEK_EXPORT vekiResizeAntialiasing_##type##_##layout##R(                                                            \
      const Element##type* src, int32_t srcStride, Element##type* dst, int32_t dstStride, VekImagePoint dstOffset,   \
      VekImageSize dstSize, VekBorderMode border, const Element##type*, const VekResizeSpec* spec, uint8_t* work) {  \
    return antialiasing<Element##type, layout>({{src, srcStride}, {dst, dstStride}, dstOffset, dstSize, spec, work}, \
                                               border);                                                              \
  }
VEK_OPAQUE_LAYOUTS(ANTIALIASING, 8u)
VEK_OPAQUE_LAYOUTS(ANTIALIASING, 16u)
VEK_OPAQUE_LAYOUTS(ANTIALIASING, 16s)
VEK_OPAQUE_LAYOUTS(ANTIALIASING, 32f)
