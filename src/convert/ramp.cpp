// The ramp test image.
#include <algorithm>
#include <limits>

#include "convert/test_image.h"
#include "copy/copy.h"
#include "frame/exports.h"
#include "frame/fp_control.h"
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

template <class Layout, class T>
VEK_INLINE void fill(T* dst, int n, const Lanes<T, 4>& value) {
  T pixel[4];
  store(pixel, value);
  mapImage<Layout>(Unchanged(), {n, 1}, Image<T>{dst, 0}, perChannel<Layout>(pixel));
}

// Sums for 16u are so much lower than their pixels.
template <class T>
inline constexpr float sumsBelow = std::is_same_v<T, uint16_t> ? 32768 : 0;

// Sums as pixels, rounded in the caller's mode; 0 for a NaN.
template <class T, int N>
VEK_INLINE Lanes<T, N> pixelsOf(const Lanes<float, N>& sums) {
  if constexpr (std::is_same_v<T, float>) {
    return sums;
  } else {
    using Signed = std::conditional_t<std::is_same_v<T, uint16_t>, int16_t, T>;
    const auto numbers = select(sums == sums, sums, broadcast<N>(-sumsBelow<T>));
    const auto limited = saturateTo<Signed>(max(numbers, (float)std::numeric_limits<Signed>::min()));
    return bitsAs<T>(limited) ^ (T)sumsBelow<T>;
  }
}

// Pixels from `start` on, each `slope` above the one before. Callers know the running sums to the last bit: `lead`
// single ones, then 16 side by side, and the last few one by one from the first of the 16 on.
template <class Layout, class T>
void drawSums(T* dst, int n, int lead, float start, float slope) {
  constexpr int atOnce = 16;
  float singles[atOnce + 3] = {};
  const auto drawSingles = [&](int i, int count) __attribute__((always_inline)) {
    T pixels[atOnce];
    store(pixels, pixelsOf<T>(load<atOnce>(singles)));
    writePixels<Layout>(dst + i * Layout::channels, pixels, count);
  };
  const float base = start - sumsBelow<T>, four[] = {0 * slope, slope, 2 * slope, 3 * slope};
  auto steps = load<4>(four);
  int i = std::min(lead, n);
  for (int k = 0; k < i; ++k, steps = steps + slope) store(singles + k, steps + base);  // of which the first one stays
  if (i > 0) drawSingles(0, i);
  Lanes<float, atOnce> sums;
  for (Lanes<float, 4>* part : {&sums.lo.lo, &sums.lo.hi, &sums.hi.lo, &sums.hi.hi}) {
    *part = steps + base;
    steps = steps + 4 * slope;
  }
  for (; i + atOnce <= n; i += atOnce, sums = sums + 16 * slope)
    storeGrey<Layout>(dst + i * Layout::channels, pixelsOf<T>(sums));
  store(singles, sums);
  for (int k = 1; k < n - i; ++k) singles[k] = singles[k - 1] + slope;
  if (i < n) drawSingles(i, n - i);
}

// How many pixels lie before a position on the row.
int countBefore(float position) {
  if (!(position >= 0)) return 0;
  return position < 0x1p31f ? (int)position : INT32_MAX;
}

// Runs beyond an integer's range are filled, and the sums begin behind the first of them. Single ones lead to the next
// 16 bytes of a row of one channel that begins at such a place.
template <class Layout, class T>
void drawRun(T* dst, int n, float start, float slope) {
  if constexpr (std::is_same_v<T, float>) {
    drawSums<Layout>(dst, n, 0, start, slope);
  } else {
    T first = std::numeric_limits<T>::min(), last = std::numeric_limits<T>::max();
    if (slope < 0) std::swap(first, last);
    const float inverse = 1 / slope;
    const int lastFrom = countBefore((last - start) * inverse + 1);
    const int firstCount = countBefore((first - start) * inverse + 1);
    if (lastFrom > 0 && lastFrom < n) {
      fill<Layout>(dst + lastFrom * Layout::channels, n - lastFrom, broadcast<4>(last));
      n = lastFrom;
    }
    const int count = std::min(firstCount, n);
    if (count > 0) {
      fill<Layout>(dst, count, broadcast<4>(first));
      start = start + (float)count * slope;
    }
    if (count < n)
      drawSums<Layout>(dst + count * Layout::channels, n - count, -count & (pixelsAtOnce<T> - 1), start, slope);
  }
}

// A row. Beside an alpha, the sums begin anew every so many pixels.
template <class Layout, class T>
[[gnu::noinline]] void drawSlope(T* dst, int width, float start, float slope) {
  if constexpr (!writesAll<Layout>) {
    constexpr int block = 1024 / sizeof(T);
    for (; width > block; width -= block, dst += block * Layout::channels, start = start + block * slope)
      drawRun<Layout>(dst, block, start, slope);
  }
  drawRun<Layout>(dst, width, start, slope);
}

// The first row is drawn, and the others are copies of it.
template <class Layout, class T>
void drawAlongX(Image<T> dst, VekImageSize roi, float offset, float slope) {
  if (slope == 0) {
    fill<Layout>(dst.data, roi.width, quantise<T>(broadcast<4>(0 * slope + offset)));
  } else if constexpr (std::is_same_v<T, float>) {
    drawSlope<Layout>(dst.data, roi.width, offset, slope);
  } else {
    const HiddenExceptions scope;
    drawSlope<Layout>(dst.data, roi.width, offset, slope);
  }
  const Image<const T> first = {dst.data, 0};
  const Image<T> others = dst.from(0, 1);
  if constexpr (writesAll<Layout>)
    copyRows(first, others, (size_t)roi.width * Layout::channels * sizeof(T), roi.height - 1);
  else if (roi.height > 1)
    mapImage<Layout>(Unchanged(), {roi.width, roi.height - 1}, others, first);
}

template <class Layout, class T>
void drawAlongY(Image<T> dst, VekImageSize roi, float offset, float slope) {
  for (int y = 0; y < roi.height; ++y)
    fill<Layout>(dst.row(y), roi.width, quantise<T>(broadcast<4>((float)y * slope + offset)));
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
