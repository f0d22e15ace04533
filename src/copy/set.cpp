#include <nmmintrin.h>

#include "copy/copy.h"
#include "frame/exports.h"
#include "frame/rows.h"
#include "vek/set.h"

namespace vek {

void fillRows(const PixelPattern& pattern, Image<void> dst, size_t rowBytes, int32_t rows) {
  if (dst.stride == (ptrdiff_t)rowBytes) return fillPattern(pattern, dst.data, rowBytes * rows);
  const bool streaming = streams(rowBytes * rows);
  for (int32_t y = 0; y < rows; ++y) (streaming ? streamPattern : fillPattern)(pattern, dst.row(y), rowBytes);
  if (streaming) _mm_sfence();
}

namespace {

VekStatus setPixels(const void* pixel, size_t pixelSize, Image<void> dst, VekImageSize roi) {
  if (Check check = Check().pointers(pixel, dst.data).size(roi)) return check;
  fillRows({pixel, pixelSize}, dst, roi.width * pixelSize, roi.height);
  return vekStatusOk;
}

template <class T>
VekStatus setColours(const T* value, Image<T> dst, VekImageSize roi) {
  if (Check check = Check().pointers(value, dst.data).size(roi)) return check;
  mapImage<AC4>(Unchanged(), roi, dst, perChannel<AC4>(value));
  return vekStatusOk;
}

template <int channels, class T>
VekStatus setChannel(T value, Image<void> dst, VekImageSize roi) {
  if (Check check = Check().pointers(dst.data).size(roi)) return check;
  copyEach<sizeof(T), 0, channels * sizeof(T)>({&value, 0}, dst, roi);
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define SET_VALUE(type, layout, ...)                                                              \
  VEK_EXPORT vekiSet_##type##_##layout##R(Pixel##type value, Pixel##type* dst, int32_t dstStride, \
                                          VekImageSize roi) {                                     \
    return __VA_ARGS__;                                                                           \
  }
#define SET_PIXEL(type, layout, ...)                                                                     \
  VEK_EXPORT vekiSet_##type##_##layout##R(const Pixel##type* value, Pixel##type* dst, int32_t dstStride, \
                                          VekImageSize roi) {                                            \
    return __VA_ARGS__;                                                                                  \
  }
#define SET_ALL(type)                                                              \
  SET_VALUE(type, C1, setPixels(&value, sizeof(value), {dst, dstStride}, roi))     \
  SET_PIXEL(type, C3, setPixels(value, 3 * sizeof(*value), {dst, dstStride}, roi)) \
  SET_PIXEL(type, C4, setPixels(value, 4 * sizeof(*value), {dst, dstStride}, roi)) \
  SET_PIXEL(type, AC4, setColours<Pixel##type>(value, {dst, dstStride}, roi))      \
  SET_VALUE(type, C3C, setChannel<3>(value, {dst, dstStride}, roi))                \
  SET_VALUE(type, C4C, setChannel<4>(value, {dst, dstStride}, roi))
SET_ALL(8u)
SET_ALL(16u)
SET_ALL(16s)
SET_ALL(32s)
SET_ALL(32f)
