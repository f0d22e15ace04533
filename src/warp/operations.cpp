// The operations of all methods.
#include "frame/exports.h"
#include "sampling/strip_filters.h"
#include "warp/cubic.h"
#include "warp/linear.h"
#include "warp/nearest.h"
#include "warp/tile.h"

namespace vek {

namespace {

// All pixels of a scaled part have their taps in memory.
template <VekInterpolationMethod method, class T, class Layout>
constexpr StripMethod scalingStrips = [] {
  // Linear takes two taps a side, cubic four. `strips` is a copy, so what changes here leaves the
  // general `vek::strips` table as it is.
  StripMethod strips = vek::strips<method == vekInterpLinear ? 2 : 4, T, Layout>;
  strips.bands = strips.inner;
  return strips;
}();

// Gives null where a method has no strips: for nearest and for elements of eight bytes. The
// pointer is to a constant with static storage, so nobody has to free it.
template <VekInterpolationMethod method, class T, class Layout>
constexpr const StripMethod* scalingMethod() {
  // The discarded branch is never instantiated, so no strips are built for nearest, which would
  // otherwise count as a method of four taps.
  if constexpr (method == vekInterpNearest || sizeof(T) == 8) return nullptr;
  else return &scalingStrips<method, T, Layout>;
}

}  // namespace

}  // namespace vek

using namespace vek;

// The first braces hold what the call brings, the second what the function's name fixes at compile
// time. `sampler` is the name of a template, which gets its element type and channel count here.
#define WARP(Kind, Method, sampler, type, layout)                                                                  \
  VEK_EXPORT vekiWarp##Kind##Method##_##type##_##layout##R(                                                        \
      const Element##type* src, int32_t srcStride, Element##type* dst, int32_t dstStride, VekImagePoint dstOffset, \
      VekImageSize dstSize, const VekWarpSpec* spec, uint8_t* workBuffer) {                                        \
    return warpTile({{src, srcStride}, {dst, dstStride}, dstOffset, dstSize, spec, workBuffer},                    \
                    {vekWarpKind##Kind, vekInterp##Method, vekElement##type, layout::channels,                     \
                     sampler<Element##type, layout::channels>(),                                                   \
                     scalingMethod<vekInterp##Method, Element##type, layout>()});                                  \
  }
#define WARP_LAYOUTS(Kind, type)                                                                     \
  WARP(Kind, Nearest, nearestSampler, type, C1) WARP(Kind, Nearest, nearestSampler, type, C3)        \
  WARP(Kind, Nearest, nearestSampler, type, C4) WARP(Kind, Linear, linearSampler, type, C1)          \
  WARP(Kind, Linear, linearSampler, type, C3) WARP(Kind, Linear, linearSampler, type, C4)            \
  WARP(Kind, Cubic, cubicSampler, type, C1) WARP(Kind, Cubic, cubicSampler, type, C3)                \
  WARP(Kind, Cubic, cubicSampler, type, C4)
#define WARP_KINDS(type) WARP_LAYOUTS(Affine, type) WARP_LAYOUTS(Perspective, type)
// Four types get both kinds and 64f only the affine one: 4 * 18 + 9 = 81 functions.
WARP_KINDS(8u)
WARP_KINDS(16u)
WARP_KINDS(16s)
WARP_KINDS(32f)
WARP_LAYOUTS(Affine, 64f)
