// The smallest and the largest pixel of each block of an image.
#include <algorithm>

#include "frame/exports.h"
#include "frame/rows.h"
#include "vek/minmax.h"

namespace vek {

namespace {

// The running value comes first: of floats, one that is not a number yields to the next.
struct Smaller {
  VEK_INLINE auto operator()(auto running, auto next) const { return min(running, next); }
  template <class T>
  static T of(T running, T next) { return running < next ? running : next; }
};
struct Larger {
  VEK_INLINE auto operator()(auto running, auto next) const { return max(running, next); }
  template <class T>
  static T of(T running, T next) { return running > next ? running : next; }
};

// So many columns of a row of blocks are worked on at once: first each column, down its pixels, then each block, along
// its columns.
constexpr int32_t maxColumns = 1024;

template <class T, class Extreme>
class BlockExtremes {
 public:
  // `dst` may be null.
  BlockExtremes(Image<T> dst, T firstPixel) : dst_(dst), ofImage_(firstPixel) {}

  // Columns `first` to `end` of the blocks in row `blockRow`, which are `width` wide. Columns come from left to right.
  void add(Image<const T> rows, int32_t height, int32_t first, int32_t end, int32_t blockRow, int32_t width,
           int32_t imageWidth) {
    constexpr int N = lanesFor<T>;
    alignas(16) T columns[maxColumns];
    const size_t count = end - first;
    std::memcpy((void*)columns, (const void*)(rows.row(0) + first), count * sizeof(T));
    for (ptrdiff_t y = 1; y < height; ++y)
      mapRow<C1, N>(Extreme(), columns, count, RowSource<T>{columns}, RowSource<T>{rows.row(y) + first});

    for (int32_t x = first; x < end;) {
      const int32_t block = x / width, blockEnd = std::min<int64_t>((block + (int64_t)1) * width, imageWidth);
      if (x % width == 0) ofBlock_ = columns[x++ - first];
      for (const int32_t stop = std::min(end, blockEnd); x < stop; ++x)
        ofBlock_ = Extreme::of(ofBlock_, columns[x - first]);
      if (x < blockEnd) return;
      if (dst_.data != nullptr) std::memcpy((void*)(dst_.row(blockRow) + block), &ofBlock_, sizeof(T));
      ofImage_ = Extreme::of(ofImage_, ofBlock_);
    }
  }
  T ofImage() const { return ofImage_; }

 private:
  Image<T> dst_;
  T ofBlock_ = {}, ofImage_;
};

template <class T>
VekStatus blockMinMax(Image<const T> src, VekImageSize roi, Image<T> dstMin, Image<T> dstMax, VekImageSize block,
                      T* globalMin, T* globalMax) {
  if (Check check = Check()
                        .pointers(src.data)
                        .require(dstMin.data != nullptr || dstMax.data != nullptr, vekStatusNullPointer)
                        .size(roi, block)) return check;
  const auto covers = [](const auto& image, int64_t width) { return image.stride >= width * (int64_t)sizeof(T); };
  const int32_t blocksPerRow = (roi.width - 1) / block.width + 1;
  if (Check check = Check()
                        .require(covers(src, roi.width), vekStatusInvalidStep)
                        .require(dstMin.data == nullptr || covers(dstMin, blocksPerRow), vekStatusInvalidStep)
                        .require(dstMax.data == nullptr || covers(dstMax, blocksPerRow), vekStatusInvalidStep))
    return check;

  T firstPixel;
  std::memcpy(&firstPixel, (const void*)src.data, sizeof(T));
  BlockExtremes<T, Smaller> smallest(dstMin, firstPixel);
  BlockExtremes<T, Larger> largest(dstMax, firstPixel);
  for (int32_t y = 0, blockRow = 0; y < roi.height; ++blockRow) {
    const int32_t height = std::min(block.height, roi.height - y);
    const Image<const T> rows = {src.row(y), src.stride};
    for (int32_t x = 0; x < roi.width;) {
      const int32_t end = x + std::min(maxColumns, roi.width - x);
      if (dstMin.data != nullptr || globalMin != nullptr)
        smallest.add(rows, height, x, end, blockRow, block.width, roi.width);
      if (dstMax.data != nullptr || globalMax != nullptr)
        largest.add(rows, height, x, end, blockRow, block.width, roi.width);
      x = end;
    }
    y += height;
  }
  if (globalMin != nullptr) *globalMin = smallest.ofImage();
  if (globalMax != nullptr) *globalMax = largest.ofImage();
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define BLOCK_MIN_MAX(type)                                                                                         \
  VEK_EXPORT vekiBlockMinMax_##type##_C1R(const Pixel##type* src, int32_t srcStride, VekImageSize roi,              \
                                          Pixel##type* dstMin, int32_t dstMinStride, Pixel##type* dstMax,           \
                                          int32_t dstMaxStride, VekImageSize blockSize, Pixel##type* globalMin,     \
                                          Pixel##type* globalMax) {                                                 \
    return blockMinMax<Pixel##type>({src, srcStride}, roi, {dstMin, dstMinStride}, {dstMax, dstMaxStride}, blockSize, \
                                    globalMin, globalMax);                                                          \
  }
BLOCK_MIN_MAX(8u)
BLOCK_MIN_MAX(16u)
BLOCK_MIN_MAX(16s)
BLOCK_MIN_MAX(32f)
