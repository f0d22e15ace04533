// Resize with filters that widen where the image shrinks.
#include "frame/exports.h"
#include "resize/tile.h"
#include "sampling/strip_filters.h"

namespace vek {

namespace {

// Starts from the strips for this type and number of channels, then replaces their filters by ones
// that suit the tap counts. Both counts come from the caller as twice a half width, so they are
// even.
template <class T, class Layout>
StripMethod methodFor(int tapsX, int tapsY) {
  constexpr int C = Layout::channels;
  constexpr bool isFloat = std::is_same_v<T, float>;
  StripMethod method = stripsOf<T, C>;
  // The second number is the size of that many float weights in bytes: 24 for 6 taps.
  method.x = {tapsX, tapsX * (int)sizeof(float)};
  method.y = {tapsY, tapsY * (int)sizeof(float)};
  // The argument carries only its type, so that one call sets both the filter for four rows and
  // the one for a single row to the same way of summing.
  const auto along = [&]<class Sum>(Sum) {
    method.inner.filter = filterFourRows<Sum, innerZone, C>;
    method.inner.filterOne = filterRow<Sum, innerZone, C, T>;
  };
  if (tapsX == 2) along(BetweenTwo<2>());
  else if (tapsX == 4) along(SumOfFour());
  else if (tapsX == 6) along(SumOfSix());
  else along(SumOfMany());
  // Only 2, 4 and 6 taps have code of their own; floats with other counts have a separate
  // function, too.
  method.inner.combine = tapsY == 2   ? combineTwoTaps<2, T>
                         : tapsY == 4 ? combineFewTaps<4, innerZone, T>
                         : tapsY == 6 ? combineFewTaps<6, innerZone, T>
                         : isFloat    ? combineFloats : combineAnyTaps<innerZone, T>;
  method.inner.sum = combineAnyTaps<innerZone, T, float>;
  // Floats use the same filters in the bands as inside. Other types get the `bandZone` versions,
  // which take any number of taps.
  method.bands = isFloat ? method.inner
                         : StripFilter{filterFourRows<SumOfMany, bandZone, C>, combineAnyTaps<bandZone, T>,
                                       combineAnyTaps<bandZone, T, float>, filterRow<SumOfMany, bandZone, C, T>};
  // Has to follow the assignments above, because it overrides them. Only the taps along x matter
  // here.
  if (tapsX > tapsInSingle) {  // always by four rows
    method.inner.filter = filterFourRows<SumOfPieces, innerZone, C>;
    method.bands.filter = filterFourRows<SumOfPieces, isFloat ? innerZone : bandZone, C>;
    method.inner.filterOne = method.bands.filterOne = nullptr;
  }
  // A single long axis is enough to rule this out, even for floats.
  method.columnsFirst = isFloat && std::max(tapsX, tapsY) <= tapsInSingle;
  return method;
}

template <class T, class Layout>
VekStatus antialiasing(const ResizeTile& tile, VekBorderMode mode) {
  // The spec is checked here before `resizeSpec` reads it below for the half widths.
  if (Check check = checkTile(tile, {antialiasingSpec}, sizeof(T))) return check;
  if (Check check = checkBorderMode(mode)) return check;
  const ResizeSpec& spec = resizeSpec(tile.spec);
  // Half widths of 3 and 2, for example, ask for 6 taps along x and 4 along y, which selects
  // SumOfSix and the combination of four rows.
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
