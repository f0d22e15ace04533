#include "copy/copy.h"

#include <immintrin.h>

#include "frame/exports.h"
#include "frame/memory.h"
#include "vek/copy.h"

namespace vek {

void copyRows(Image<const void> src, Image<void> dst, size_t rowBytes, int32_t rows) {
  if (src.data == dst.data && src.stride == dst.stride) return;
  if (src.stride == (ptrdiff_t)rowBytes && dst.stride == (ptrdiff_t)rowBytes)
    return copyBytes(src.data, dst.data, rowBytes * rows);
  const bool streaming = streams(rowBytes * rows);
  for (int32_t y = 0; y < rows; ++y) (streaming ? streamBytes : copyBytes)(src.row(y), dst.row(y), rowBytes);
  if (streaming) _mm_sfence();
}

namespace {

VekStatus copyPixels(Image<const void> src, Image<void> dst, VekImageSize roi, size_t pixelSize) {
  if (Check check = Check().pointers(src.data, dst.data).size(roi)) return check;
  copyRows(src, dst, roi.width * pixelSize, roi.height);
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define COPY(type, layout)                                                                                        \
  VEK_EXPORT vekiCopy_##type##_##layout##R(const Pixel##type* src, int32_t srcStride, Pixel##type* dst,           \
                                           int32_t dstStride, VekImageSize roi) {                                 \
    return copyPixels({src, srcStride}, {dst, dstStride}, roi, layout::channels * sizeof(Pixel##type));           \
  }
#define COPY_ALL(type) COPY(type, C1) COPY(type, C3) COPY(type, C4)
COPY_ALL(8u)
COPY_ALL(16u)
COPY_ALL(16s)
COPY_ALL(32s)
COPY_ALL(32f)
