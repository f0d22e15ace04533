// Linear, cubic and Lanczos resize.
#include "frame/exports.h"
#include "resize/byte_rows.h"
#include "resize/double_rows.h"
#include "resize/tile.h"
#include "sampling/strip_filters.h"

namespace vek {

namespace {

template <class T, class Layout>
VekStatus linear(const ResizeTile& tile, VekBorderMode mode) {
  // The tag and the kind of weights go to checkTile() as what this type expects of the spec:
  // doubles have a tag of their own, and bytes use fixed-point weights. Both must agree with the
  // row functions chosen below.
  constexpr uint32_t tag = sizeof(T) == 8 ? resize64fTag : resizeTag;
  constexpr auto weights = sizeof(T) == 1 ? LinearWeights::fixed : LinearWeights::floating;
  if (Check check = checkTile(tile, {vekInterpLinear, tag, weights}, sizeof(T))) return check;
  // The tile is checked first, so its status is the one returned if the border mode is wrong too.
  if (Check check = checkBorderMode(mode)) return check;
  if constexpr (sizeof(T) == 1) {
    return resizeTile(tile, mode, byteRows<Layout>);
  } else if constexpr (sizeof(T) == 8) {
    const ResizeSpec& spec = resizeSpec(tile.spec);
    // Unlike the others, the method for doubles depends on the spec: it is told for each axis
    // whether source and destination have the same length. The spec may be read here because
    // checkTile() has passed.
    return resizeTile(tile, mode, doubleRows<Layout>(spec.x.srcLength == spec.x.dstLength,
                                                     spec.y.srcLength == spec.y.dstLength));
  } else {
    return resizeTile(tile, mode, strips<2, T, Layout>);
  }
}

// The same steps as linear(), but all types go through strips, with 4 for the taps.
template <class T, class Layout>
VekStatus cubic(const ResizeTile& tile, VekBorderMode mode) {
  if (Check check = checkTile(tile, {vekInterpCubic}, sizeof(T))) return check;
  if (Check check = checkBorderMode(mode)) return check;
  return resizeTile(tile, mode, strips<4, T, Layout>);
}

template <class T, class Layout>
VekStatus lanczos(const ResizeTile& tile, VekBorderMode mode) {
  if (Check check = checkTile(tile, {vekInterpLanczos}, sizeof(T))) return check;
  if (Check check = checkBorderMode(mode)) return check;
  // A half width of 3 needs 2 * 3 = 6 taps; otherwise the filter has 4. The width in x decides for
  // both axes.
  const bool threeLobes = resizeSpec(tile.spec).halfWidthX == 3;
  return resizeTile(tile, mode, threeLobes ? strips<6, T, Layout> : strips<4, T, Layout>);
}

}  // namespace

}  // namespace vek

using namespace vek;

// `Method` goes into the exported name and `method` is the function template above: Linear,
// linear, 8u and C1 give vekiResizeLinear_8u_C1R. The pointer without a name is part of the
// signature, but isn't read.
#define RESIZE(Method, method, type, layout)                                                                         \
  VEK_EXPORT vekiResize##Method##_##type##_##layout##R(                                                              \
      const Element##type* src, int32_t srcStride, Element##type* dst, int32_t dstStride, VekImagePoint dstOffset,   \
      VekImageSize dstSize, VekBorderMode borderMode, const Element##type*, const VekResizeSpec* spec,               \
      uint8_t* workBuffer) {                                                                                         \
    return method<Element##type, layout>({{src, srcStride}, {dst, dstStride}, dstOffset, dstSize, spec, workBuffer}, \
                                         borderMode);                                                                \
  }
#define RESIZE_LAYOUTS(Method, method, type) \
  RESIZE(Method, method, type, C1) RESIZE(Method, method, type, C3) RESIZE(Method, method, type, C4)
#define RESIZE_ALL(Method, method)                                           \
  RESIZE_LAYOUTS(Method, method, 8u) RESIZE_LAYOUTS(Method, method, 16u)     \
  RESIZE_LAYOUTS(Method, method, 16s) RESIZE_LAYOUTS(Method, method, 32f)
// Only linear has 64f; the other two methods are exported for the four types of RESIZE_ALL.
RESIZE_ALL(Linear, linear)
RESIZE_LAYOUTS(Linear, linear, 64f)
RESIZE_ALL(Cubic, cubic)
RESIZE_ALL(Lanczos, lanczos)
