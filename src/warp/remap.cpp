/*
 * Fills an image with source pixels at points that two maps give, one x and one y for each
 * destination pixel. remapImage checks the arguments, picks a sampler and, for smooth edges, a
 * blend function, and binds them to the source in a PointMapping. `remap` then walks the
 * destination and hands the mapping short stretches of a row. Element type and layout are fixed at
 * compile time, the method at run time.
 */
#include "warp/remap.h"

#include <algorithm>

#include "frame/exports.h"
#include "frame/fp_control.h"
#include "sampling/method.h"
#include "warp/map_samplers.h"

namespace vek {

namespace {

// A smooth edge changes the formula for linear and Lagrange only; the other methods ignore the
// flag here. Lanczos is the default, which relies on remapImage having refused unknown methods.
template <class T, int channels>
MapSampler<MapCoordinate<T>> samplerOf(VekInterpolationMethod method, bool hasSmoothEdge) {
  switch (method) {
    case vekInterpNearest: return mappedNearest<T, channels>();
    case vekInterpLinear: return hasSmoothEdge ? mappedDifferences<T, channels>() : mappedLinear<T, channels>();
    case vekInterpCubicLagrange:
      return hasSmoothEdge ? mappedFactoredLagrange<T, channels>() : mappedLagrange<T, channels>();
    case vekInterpCubic: return mappedCatmullRom<T, channels>();
    default: return mappedLanczos<T, channels>();
  }
}

// With 100 in `other`, 200 in `changed` and a share of 0.25, the result is 100 + 100 * 0.25 = 125.
// The share of the other pixel isn't needed for this form. Only the first `colours` elements take
// part.
template <class T, int colours>
void blend(const void* other, void* changed, float share, float) {
  const auto to = loadPixel<T, colours>(other);
  storePixel<T, colours>(changed, to + (loadPixel<T, colours>(changed) - to) * share);
}

// Both forms agree when the shares add up to 1, except for rounding. The pixels go through local
// arrays because the pointers are untyped and may not be aligned for double.
template <int colours, bool takesBothShares>
void blend64f(const void* other, void* changed, double share, double otherShare) {
  double a[colours], b[colours];
  std::memcpy(a, changed, sizeof(a));
  std::memcpy(b, other, sizeof(b));
  for (int c = 0; c < colours; ++c)
    a[c] = takesBothShares ? b[c] * otherShare + a[c] * share : b[c] + (a[c] - b[c]) * share;
  std::memcpy(changed, a, sizeof(a));
}

// Only 64f depends on the method: Lanczos weighs with both shares, the others with one.
template <class T, int colours>
BlendMapped<MapCoordinate<T>>* blendOf(VekInterpolationMethod method) {
  if constexpr (sizeof(T) == 8) return method == vekInterpLanczos ? blend64f<colours, true> : blend64f<colours, false>;
  else return blend<T, colours>;
}

template <class P>
[[gnu::noinline]]
void remap(const PointMapping<P>& mapping, const Maps<P>& maps, Image<uint8_t> dst, VekImageSize size) {
  // In bytes, as the destination comes as an image of uint8_t whatever its elements are.
  const int pixelSize = mapping.channels * mapping.elementSize;
  // By parts whose source rows stay in the cache where maps turn the picture.
  constexpr int width = 4 * pointBlock, height = 64;
  for (int32_t top = 0; top < size.height; top += height) {
    // The last part may be lower: 100 rows make parts of 64 and 36. Taking the minimum of what is
    // left keeps the sum within the image height.
    const int32_t bottom = top + std::min(size.height - top, height);
    for (int32_t first = 0; first < size.width; first += width) {
      const int32_t end = first + std::min(size.width - first, width);
      // Within a part, rows go from top to bottom, each in stretches of at most pointBlock points,
      // the most that a mapping takes at once.
      for (int32_t y = top; y < bottom; ++y)
        for (int32_t x = first; x < end; x += pointBlock)
          mapping(maps.x.row(y) + x, maps.y.row(y) + x, std::min(end - x, pointBlock),
                  dst.row(y) + (ptrdiff_t)x * pixelSize);
    }
  }
}

}  // namespace

template <class Layout, class T, class P>
VekStatus remapImage(Layout, Image<const T> src, VekImageSize srcSize, VekImageRect srcRoi, const Maps<P>& maps,
                     Image<T> dst, VekImageSize dstSize, int32_t interpolation) {
  // The sign carries the wish for a smooth edge. The flag is masked out before the comparison, so
  // that the rest is a plain method.
  const bool hasSmoothEdge = interpolation < 0;
  const VekInterpolationMethod asked = interpolation & ~vekInterpSmoothEdgeFlag;
  const bool isKnown = isOneOf(asked, vekInterpNearest, vekInterpLinear, vekInterpCubicLagrange, vekInterpCubic,
                               vekInterpLanczos);
  // The test for a region beside the image comes last, so its warning is given only for arguments
  // that are otherwise valid. Nothing is written then either.
  if (Check check = Check()
                        .pointers(src.data, dst.data, maps.x.data, maps.y.data)
                        .size(srcSize, srcRoi, dstSize)
                        .require(srcRoi.x >= 0 && srcRoi.y >= 0, vekStatusInvalidSize)
                        .require(isKnown, vekStatusUnsupportedInterpolation)
                        .strides(src.stride, dst.stride, maps.x.stride, maps.y.stride)
                        .require(srcRoi.x < srcSize.width && srcRoi.y < srcSize.height,
                                 vekStatusRoiOutsideImageWarning))
    return check;
  constexpr int channels = Layout::channels, colours = Layout::colours;
  // A source may be too small for the taps of the method asked for, so its shorter side has a say.
  const VekInterpolationMethod method = methodFor(std::min(srcSize.width, srcSize.height), asked);
  // Bounds include their last pixel. In an image 100 wide, a region from 90 with a width of 20
  // keeps min(10, 20) columns and ends at 90 + 10 - 1 = 99. The width is cut before it is added,
  // so a huge one can't overflow.
  const Bounds region = {srcRoi.x, srcRoi.y, srcRoi.x + std::min(srcSize.width - srcRoi.x, srcRoi.width) - 1,
                         srcRoi.y + std::min(srcSize.height - srcRoi.y, srcRoi.height) - 1};
  const HiddenExceptions hidden;
  // Without a smooth edge the blend is null, and points beside the region get no pixels.
  const PointMapping<P> mapping(asImageOf<uint8_t>(src), srcSize, region,
                                samplerOf<T, channels>(method, hasSmoothEdge), channels, colours, sizeof(T),
                                hasSmoothEdge ? blendOf<T, colours>(method) : nullptr);
  remap(mapping, maps, asImageOf<uint8_t>(dst), dstSize);
  return vekStatusOk;
}

}  // namespace vek

using namespace vek;

// The explicit instantiation lets other sources link to remapImage, whose body is only here. The
// exported function wraps the plain pointers and strides into images and maps.
#define REMAP(type, layout)                                                                                         \
  template VekStatus vek::remapImage(layout, Image<const Element##type>, VekImageSize, VekImageRect,                \
                                     const Maps<MapCoordinate<Element##type>>&, Image<Element##type>, VekImageSize, \
                                     int32_t);                                                                      \
  VEK_EXPORT vekiRemap_##type##_##layout##R(                                                                        \
      const Element##type* src, VekImageSize srcSize, int32_t srcStride, VekImageRect srcRoi,                       \
      const MapCoordinate<Element##type>* xMap, int32_t xMapStride, const MapCoordinate<Element##type>* yMap,       \
      int32_t yMapStride, Element##type* dst, int32_t dstStride, VekImageSize dstSize, int32_t interpolation) {     \
    return remapImage(layout(), Image<const Element##type>{src, srcStride}, srcSize, srcRoi,                        \
                      Maps<MapCoordinate<Element##type>>{{xMap, xMapStride}, {yMap, yMapStride}},                   \
                      Image<Element##type>{dst, dstStride}, dstSize, interpolation);                                \
  }
VEK_LAYOUTS(REMAP, 8u)
VEK_LAYOUTS(REMAP, 16u)
VEK_LAYOUTS(REMAP, 16s)
VEK_LAYOUTS(REMAP, 32f)
VEK_LAYOUTS(REMAP, 64f)
