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
  return value & bitsAs<float>(value == value);
}

// A value as a pixel, halves away from zero.
template <class T, int N>
VEK_INLINE Lanes<T, N> quantise(const Lanes<float, N>& value) {
  if constexpr (std::is_same_v<T, float>) {
    return value;
  } else {
    constexpr std::numeric_limits<T> limits;
    const auto x = max(min(numberOf(value), (float)limits.max()), (float)limits.min());
    return saturateTo<T>(truncateToInt(x + (signOf(x) | 0.5f)));
  }
}
// The same in the caller's rounding mode.
template <class T, int N>
VEK_INLINE Lanes<T, N> round(const Lanes<float, N>& value) {
  if constexpr (std::is_same_v<T, float>) return value;
  else return saturateTo<T>(max(numberOf(value), (float)std::numeric_limits<T>::min()));
}

// Where pixels are that lie side by side, also where several rows meet in a register.
template <int N>
struct Places {
  Lanes<int32_t, N> columns, rows;

  // The first N of an image.
  explicit Places(int width) {
    int32_t x[N], y[N];
    for (int i = 0, column = 0, row = 0; i < N; ++i) {
      x[i] = column, y[i] = row;
      if (++column == width) column = 0, ++row;
    }
    columns = load<N>(x), rows = load<N>(y);
  }

  VEK_INLINE void advance(int width) {
    columns = columns + N % width;
    const auto isBeyond = columns > width - 1;
    columns = columns - (isBeyond & width);
    rows = rows + N / width - isBeyond;
  }
};

// valuesAt(columns, rows) gives the values of pixels, and is asked for no others than the image has.
template <class Layout, class T>
void drawNarrow(Image<T> dst, VekImageSize roi, const auto& valuesAt) {
  constexpr int N = pixelsAtOnce<T>, channels = Layout::channels, block = 256;
  using Whole = std::conditional_t<writesAll<Layout>, Layout, C4>;
  const Places<N> first(roi.width);
  for (int y = 0, height; y < roi.height; y += height) {
    height = std::min(roi.height - y, block / roi.width);
    T pixels[(block + N) * channels];
    auto places = first;
    for (int i = 0; i < height * roi.width; i += N, places.advance(roi.width))
      storeGrey<Whole>(pixels + i * channels, valuesAt(places.columns, min(places.rows + y, roi.height - 1)));
    const Image<const T> drawn = {pixels, (ptrdiff_t)(roi.width * channels * sizeof(T))};
    mapImage<Layout>(Unchanged(), {roi.width, height}, dst.from(0, y), drawn);
  }
}

template <class Layout, class T>
void draw(Image<T> dst, VekImageSize roi, const auto& valuesAt) {
  constexpr int N = pixelsAtOnce<T>, channels = Layout::channels;
  if (roi.width < N) return drawNarrow<Layout>(dst, roi, valuesAt);
  const auto first = Places<N>(roi.width).columns;
  for (int y = 0; y < roi.height; ++y) {
    const auto row = broadcast<N>(y);
    const auto drawFrom = [&](int x) { storeGrey<Layout>(dst.row(y) + x * channels, valuesAt(first + x, row)); };
    for (int x = 0; x < roi.width - N; x += N) drawFrom(x);
    drawFrom(roi.width - N);
  }
}

// The first row is drawn, and the others are copies of it.
template <class Layout, class T>
void drawAlongX(Image<T> dst, VekImageSize roi, float offset, float slope) {
  draw<Layout>(dst, {roi.width, 1}, [=](const auto& columns, const auto&) {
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
  draw<Layout>(dst, roi, [=](const auto& columns, const auto& rows) {
    return quantise<T>(toFloat(columns * rows) * slope + offset);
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
