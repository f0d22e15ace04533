/*
 * Fills an area with one pixel value, or one channel of it with one element. setPixels sends
 * layouts that are written whole to fillRows, which repeats the pixel as a byte pattern, and the
 * others through mapImage. setChannel uses copyEach with a source that never moves on.
 */
#include <nmmintrin.h>

#include "copy/copy.h"
#include "frame/exports.h"
#include "frame/rows.h"
#include "vek/set.h"

namespace vek {

void fillRows(const PixelPattern& pattern, Image<void> dst, size_t rowBytes, int32_t rows) {
  // Rows without gaps are filled as one. The pattern then runs on from row to row, so rowBytes
  // must be a whole number of pixels.
  if (dst.stride == (ptrdiff_t)rowBytes) return fillPattern(pattern, dst.data, rowBytes * rows);
  // The size of the whole area decides, not that of a row, so many short rows can be streamed too.
  const bool streaming = streams(rowBytes * rows);
  for (int32_t y = 0; y < rows; ++y) (streaming ? streamPattern : fillPattern)(pattern, dst.row(y), rowBytes);
  // The fence orders the streamed stores before later ones.
  if (streaming) _mm_sfence();
}

namespace {

template <class Layout, class T>
VekStatus setPixels(const T* value, Image<T> dst, VekImageSize roi) {
  if (Check check = Check().pointers(value, dst.data).size(roi)) return check;
  if constexpr (writesAll<Layout>) {
    constexpr size_t pixelSize = Layout::channels * sizeof(T);
    fillRows({value, pixelSize}, dst, roi.width * pixelSize, roi.height);
  } else {
    mapImage<Layout>(Unchanged(), roi, dst, perChannel<Layout>(value));
  }
  return vekStatusOk;
}

template <int channels, class T>
VekStatus setChannel(T value, Image<void> dst, VekImageSize roi) {
  if (Check check = Check().pointers(dst.data).size(roi)) return check;
  // Source step and stride are both 0, so each pixel reads the same `value`. For three 16-bit
  // channels, 2 bytes are written in every 6, beginning at dst, which therefore has to point at
  // the wanted channel.
  copyEach<sizeof(T), 0, channels * sizeof(T)>({&value, 0}, dst, roi);
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define SET(type, layout)                                                                               \
  VEK_EXPORT vekiSet_##type##_##layout##R(ConstantFor<layout, Element##type> value, Element##type* dst, \
                                          int32_t dstStride, VekImageSize roi) {                        \
    return setPixels<layout>(pointerTo<Element##type>(value), {dst, dstStride}, roi);                   \
  }
#define SET_CHANNEL(type, channels)                                                                       \
  VEK_EXPORT vekiSet_##type##_C##channels##CR(Element##type value, Element##type* dst, int32_t dstStride, \
                                              VekImageSize roi) {                                         \
    return setChannel<channels>(value, {dst, dstStride}, roi);                                            \
  }
#define SET_ALL(type) VEK_LAYOUTS(SET, type) SET_CHANNEL(type, 3) SET_CHANNEL(type, 4)
SET_ALL(8u)
SET_ALL(16u)
SET_ALL(16s)
SET_ALL(32s)
SET_ALL(32f)
