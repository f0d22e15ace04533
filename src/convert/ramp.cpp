// The ramp test image.
#include <algorithm>
#include <limits>

#include "convert/test_image.h"
#include "copy/copy.h"
#include "frame/exports.h"
#include "vek/testimage.h"

namespace vek {
namespace {

// A value as a pixel, halves away from zero; a NaN is 0.
template <class T, int N>
VEK_INLINE Lanes<T, N> quantise(const Lanes<float, N>& value) {
  if constexpr (std::is_same_v<T, float>) {
    return value;
  } else {
    const auto x = min(select(value == value, value, broadcast<N>(0.0f)), (float)std::numeric_limits<T>::max());
    return saturateTo<T>(truncateToInt(x + (signOf(x) | 0.5f)));
  }
}

// Values from `start` on, each `slope` above the one before. They come from running sums, 16 side by side, and integers
// are rounded in the caller's mode. Sums for 16u are 32768 lower.
template <class T>
void sumRamp(T* dst, int n, float start, float slope) {
  constexpr float origin = std::is_same_v<T, uint16_t> ? 32768 : 0;
  const float four[] = {0 * slope, 1 * slope, 2 * slope, 3 * slope};
  Lanes<float, 16> sum;
  auto lanes = load<4>(four);
  for (Lanes<float, 4>* part : {&sum.lo.lo, &sum.lo.hi, &sum.hi.lo, &sum.hi.hi}) {
    *part = lanes + (start - origin);
    lanes = lanes + 4 * slope;
  }
  for (int i = 0; i < n; i += 16) {
    Lanes<T, 16> pixels;
    if constexpr (std::is_same_v<T, float>) {
      pixels = sum;
    } else {
      const auto number = select(sum == sum, sum, broadcast<16>(-origin));
      if constexpr (std::is_same_v<T, uint16_t>) pixels = bitsAs<T>(saturateTo<int16_t>(number)) ^ 0x8000;
      else pixels = saturateTo<T>(number);
    }
    if (i + 16 <= n) store(dst + i, pixels);
    else std::memcpy((void*)(dst + i), &pixels, (n - i) * sizeof(T));
    sum = sum + 16 * slope;
  }
}

template <class T>
void fill(T* dst, int n, T value) { fillPattern({&value, sizeof(T)}, dst, n * sizeof(T)); }

// How many pixels lie before a position on the row.
int countBefore(float position) {
  if (!(position >= 0)) return 0;
  return position < 2147483648.0f ? (int)position : INT32_MAX;
}

// n pixels along x. Runs beyond the type's range are filled, and the sums start after the first of them.
template <class T>
void drawRow(T* dst, int n, float start, float slope) {
  if constexpr (!std::is_same_v<T, float>) {
    if (slope == 0) {
      T value[4];
      store(value, quantise<T>(broadcast<4>(start)));
      return fill(dst, n, value[0]);
    }
    T first = std::numeric_limits<T>::min(), last = std::numeric_limits<T>::max();
    if (slope < 0) std::swap(first, last);
    const float inverse = 1 / slope;
    const int lastFrom = countBefore((last - start) * inverse + 1);
    const int firstCount = countBefore((first - start) * inverse + 1);
    if (lastFrom > 0 && lastFrom < n) {
      fill(dst + lastFrom, n - lastFrom, last);
      n = lastFrom;
    }
    if (firstCount > 0) {
      const int count = std::min(firstCount, n);
      fill(dst, count, first);
      dst += count;
      n -= count;
      start = start + (float)count * slope;
    }
  }
  if (n > 0) sumRamp(dst, n, start, slope);
}

// The first row is drawn and the others are copies of it. One with alpha starts its sums anew every so many pixels.
template <class Layout, class T>
void drawAlongX(Image<T> dst, VekImageSize roi, float offset, float slope) {
  constexpr int channels = Layout::channels;
  const Image<T> others = dst.from(0, 1);
  T* const row = dst.data;
  if constexpr (!writesAll<Layout>) {
    constexpr int block = 1024 / sizeof(T);
    for (int x = 0; x < roi.width; x += block) {
      const int n = std::min(block, roi.width - x);
      T values[block];
      drawRow(values, n, offset, slope);
      writePixels<Layout>(row + x * channels, values, n);
      offset = offset + (float)n * slope;
    }
    if (roi.height > 1) mapImage<Layout>(Unchanged(), {roi.width, roi.height - 1}, others, Image<const T>{row, 0});
  } else {
    drawRow(row, roi.width, offset, slope);
    if constexpr (channels > 1)
      for (int x = roi.width - 1; x >= 0; --x) {
        const T value = loadOne(row + x);
        for (int c = 0; c < channels; ++c) storeOne(row + x * channels + c, value);
      }
    copyRows({row, 0}, others, roi.width * channels * sizeof(T), roi.height - 1);
  }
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
  constexpr int block = 256;
  const auto lane = load<4>(std::array{0, 1, 2, 3}.data());
  for (int y = 0; y < roi.height; ++y)
    for (int x = 0; x < roi.width; x += block) {
      const int n = std::min(block, roi.width - x);
      T values[block];
      for (int i = 0; i < n; i += 4)
        store(values + i, quantise<T>(toFloat((lane + (x + i)) * y) * slope + offset));
      writePixels<Layout>(dst.row(y) + x * Layout::channels, values, n);
    }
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
