// Resize with filters that widen where the image shrinks.
#include "frame/exports.h"
#include "resize/tile.h"
#include "sampling/strip_filters.h"

namespace vek {

namespace {

template <class T, class Layout>
StripMethod methodFor(int tapsX, int tapsY) {
  constexpr int C = Layout::channels;
  StripMethod method = stripsOf<T, C>;
  method.x = {tapsX, tapsX * (int)sizeof(float)};
  method.y = {tapsY, tapsY * (int)sizeof(float)};
  method.inner = {tapsX == 2   ? filterFourRows<BetweenTwo<2>, innerZone, C>
                  : tapsX == 4 ? filterFourRows<SumOfFour, innerZone, C>
                  : tapsX == 6 ? filterFourRows<SumOfSix, innerZone, C> : filterFourRows<SumOfMany, innerZone, C>,
                  tapsY == 2   ? combineTwoTaps<2, T>
                  : tapsY == 4 ? combineFewTaps<4, innerZone, T>
                  : tapsY == 6 ? combineFewTaps<6, innerZone, T> : combineAnyTaps<innerZone, T>,
                  combineAnyTaps<innerZone, T, float>};
  method.columnsFirst = std::is_same_v<T, float> && std::max(tapsX, tapsY) <= tapsInSingle;
  if (std::is_same_v<T, float>) method.bands = method.inner;
  else method.bands = {filterFourRows<SumOfMany, bandZone, C>, combineAnyTaps<bandZone, T>,
                       combineAnyTaps<bandZone, T, float>};
  return method;
}

template <class T, class Layout>
VekStatus antialiasing(const ResizeTile& tile, VekBorderMode mode) {
  if (Check check = checkTile(tile, {antialiasingSpec}, sizeof(T))) return check;
  if (Check check = checkBorderMode(mode)) return check;
  const ResizeSpec& spec = resizeSpec(tile.spec);
  return resizeTile(tile, mode, methodFor<T, Layout>(2 * spec.halfWidthX, 2 * spec.halfWidthY));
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
