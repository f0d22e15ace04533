// The ramp test image.
#include <algorithm>
#include <limits>

#include "convert/test_image.h"
#include "copy/copy.h"
#include "frame/exports.h"
#include "vek/testimage.h"

namespace vek {
namespace {

// 0 for a NaN.
template <int N>
VEK_INLINE Lanes<float, N> numberOf(const Lanes<float, N>& value) {
  return select(value == value, value, broadcast<N>(0.0f));
}

// A value as a pixel, halves away from zero.
template <class T, int N>
VEK_INLINE Lanes<T, N> quantise(const Lanes<float, N>& value) {
  if constexpr (std::is_same_v<T, float>) {
    return value;
  } else {
    const auto x = min(numberOf(value), (float)std::numeric_limits<T>::max());
    return saturateTo<T>(truncateToInt(x + (signOf(x) | 0.5f)));
  }
}
// The same in the caller's rounding mode.
template <class T, int N>
VEK_INLINE Lanes<T, N> round(const Lanes<float, N>& value) {
  if constexpr (std::is_same_v<T, float>) return value;
  else return saturateTo<T>(max(numberOf(value), (float)std::numeric_limits<T>::min()));
}

// pixelsAt(columns) gives the values of four pixels.
template <class Layout, class T>
void drawRow(T* row, int width, const auto& pixelsAt) {
  constexpr int block = 256, atOnce = 4;
  static constexpr int32_t lane[atOnce] = {0, 1, 2, 3};
  for (int x = 0; x < width; x += block) {
    const int n = std::min(block, width - x);
    T values[block];
    for (int i = 0; i < n; i += atOnce) store(values + i, pixelsAt(load<atOnce>(lane) + (x + i)));
    writePixels<Layout>(row + x * Layout::channels, values, n);
  }
}

// The first row is drawn, and the others are copies of it.
template <class Layout, class T>
void drawAlongX(Image<T> dst, VekImageSize roi, float offset, float slope) {
  drawRow<Layout>(dst.data, roi.width, [=](const auto& columns) {
    const auto value = toFloat(columns) * slope + offset;
    return slope == 0 ? quantise<T>(value) : round<T>(value);
  });
  const Image<const T> first = {dst.data, 0};
  const Image<T> others = dst.from(0, 1);
  if constexpr (writesAll<Layout>)
    copyRows(first, others, (size_t)roi.width * Layout::channels * sizeof(T), roi.height - 1);
  else if (roi.height > 1)
    mapImage<Layout>(Unchanged(), {roi.width, roi.height - 1}, others, first);
}

template <class Layout, class T>
void drawAlongY(Image<T> dst, VekImageSize roi, float offset, float slope) {
  for (int y = 0; y < roi.height; ++y) {
    T pixel[4];
    store(pixel, quantise<T>(broadcast<4>((float)y * slope + offset)));
    mapImage<Layout>(Unchanged(), {roi.width, 1}, Image<T>{dst.row(y), 0}, perChannel<Layout>(pixel));
  }
}

template <class Layout, class T>
void drawAlongXY(Image<T> dst, VekImageSize roi, float offset, float slope) {
  for (int y = 0; y < roi.height; ++y)
    drawRow<Layout>(dst.row(y), roi.width, [=](const auto& columns) {
      return quantise<T>(toFloat(columns * y) * slope + offset);
    });
}

template <class Layout, class T>
VekStatus drawRamp(Layout, Image<T> dst, VekImageSize roi, float offset, float slope, VekRampAxis axis) {
  if (Check check = Check().pointers(dst.data).strides(dst.stride).size(roi)) return check;
  if (axis == vekRampAlongX) drawAlongX<Layout>(dst, roi, offset, slope);
  if (axis == vekRampAlongY) drawAlongY<Layout>(dst, roi, offset, slope);
  if (axis == vekRampAlongXY) drawAlongXY<Layout>(dst, roi, offset, slope);
  return vekStatusOk;
}

}  // namespace
}  // namespace vek

using namespace vek;

#define RAMP(type, layout)                                                                                           \
  VEK_IN_IMAGE(vekiImageRamp_##type##_##layout##R, Element##type, layout, drawRamp, (float, offset), (float, slope), \
               (VekRampAxis, axis))
VEK_LAYOUTS(RAMP, 8u)
VEK_LAYOUTS(RAMP, 16u)
VEK_LAYOUTS(RAMP, 16s)
VEK_LAYOUTS(RAMP, 32f)
