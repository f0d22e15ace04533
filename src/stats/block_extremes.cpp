// The smallest and the largest pixel of each block of an image.
#include <algorithm>

#include "frame/exports.h"
#include "frame/extremes.h"
#include "frame/rows.h"
#include "vek/minmax.h"

namespace vek {

namespace {

// So many columns of a row of blocks are worked on at once: first each column, down its pixels, then each block, along
// its columns.
constexpr int32_t maxColumns = 1024;

template <class T, class Extreme>
class BlockExtremes {
 public:
  // `dst` has an element for each block, or no data at all.
  BlockExtremes(Image<T> dst, int32_t imageWidth, int32_t blockWidth)
      : dst_(dst), imageWidth_(imageWidth), blockWidth_(blockWidth) {}

  // Columns `first` to `end` of a row of blocks that begins at `rows`. They come in the order of the blocks.
  void add(Image<const T> rows, int32_t height, int32_t blockRow, int32_t first, int32_t end) {
    alignas(16) T columns[maxColumns];
    const size_t count = end - first;
    if constexpr (std::is_floating_point_v<T>) {
      constexpr T start = weakest<Extreme, T>;  // where there is no number
      mapRow<C1, lanesFor<T>>(Extreme(), columns, count, RowSource<T>{rows.row(0) + first},
                              perChannel<C1>(&start).row(0));
    } else {
      std::memcpy((void*)columns, (const void*)(rows.row(0) + first), count * sizeof(T));
    }
    for (ptrdiff_t y = 1; y < height; ++y)
      mapRow<C1, lanesFor<T>>(Extreme(), columns, count, RowSource<T>{rows.row(y) + first}, RowSource<T>{columns});

    if (first == 0) block_ = blockEnd_ = 0;
    for (int32_t x = first; x < end;) {
      if (x == blockEnd_) {
        blockEnd_ += std::min(blockWidth_, imageWidth_ - x);
        ofBlock_ = columns[x++ - first];
      }
      for (const int32_t stop = std::min(end, blockEnd_); x < stop; ++x)
        ofBlock_ = Extreme()(ofBlock_, columns[x - first]);
      if (x == blockEnd_) finishBlock(blockRow);
    }
  }
  T ofImage() const { return ofImage_; }

 private:
  void finishBlock(int32_t blockRow) {
    if (dst_.data != nullptr) storeOne(dst_.row(blockRow) + block_, ofBlock_);
    ofImage_ = Extreme()(ofImage_, ofBlock_);
    ++block_;
  }

  Image<T> dst_;
  int32_t imageWidth_, blockWidth_, block_ = 0, blockEnd_ = 0;
  T ofBlock_ = {}, ofImage_ = weakest<Extreme, T>;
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

  BlockExtremes<T, Smaller> smallest(dstMin, roi.width, block.width);
  BlockExtremes<T, Larger> largest(dstMax, roi.width, block.width);
  const bool wantsMin = dstMin.data != nullptr || globalMin != nullptr;
  const bool wantsMax = dstMax.data != nullptr || globalMax != nullptr;
  for (int32_t y = 0, blockRow = 0; y < roi.height; ++blockRow) {
    const int32_t height = std::min(block.height, roi.height - y);
    const Image<const T> rows = src.from(0, y);
    for (int32_t x = 0; x < roi.width;) {
      const int32_t end = x + std::min(maxColumns, roi.width - x);
      if (wantsMin) smallest.add(rows, height, blockRow, x, end);
      if (wantsMax) largest.add(rows, height, blockRow, x, end);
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

#define BLOCK_MIN_MAX(type)                                                                                       \
  VEK_EXPORT vekiBlockMinMax_##type##_C1R(const Element##type* src, int32_t srcStride, VekImageSize roi,          \
                                          Element##type* dstMin, int32_t dstMinStride, Element##type* dstMax,     \
                                          int32_t dstMaxStride, VekImageSize blockSize, Element##type* globalMin, \
                                          Element##type* globalMax) {                                             \
    return blockMinMax<Element##type>({src, srcStride}, roi, {dstMin, dstMinStride}, {dstMax, dstMaxStride},      \
                                      blockSize, globalMin, globalMax);                                           \
  }
BLOCK_MIN_MAX(8u)
BLOCK_MIN_MAX(16u)
BLOCK_MIN_MAX(16s)
BLOCK_MIN_MAX(32f)
