// The smallest and the largest pixel of each block of an image.
#include <algorithm>
#include <bit>
#include <numeric>

#include "frame/exports.h"
#include "frame/extremes.h"
#include "frame/lane_moves.h"
#include "frame/rows.h"
#include "vek/minmax.h"

namespace vek {

namespace {

// So many columns of a row of blocks are worked on at once: first each column, down its pixels, then each block, along
// its columns. Narrow blocks lie in them as a whole.
constexpr int32_t maxColumns = 1024;
template <class T>
constexpr int32_t mostNarrow = 64 / sizeof(T);

// Of equal floats, which may be 0 and -0, the first one of a column is kept, and the last one of a row.
template <class T, class Extreme>
class BlockExtremes {
 public:
  // `dst` has an element for each block, or no data at all.
  BlockExtremes(Image<T> dst, int32_t imageWidth, int32_t blockWidth)
      : dst_(dst), imageWidth_(imageWidth), blockWidth_(blockWidth) {
    // In fewer columns it is quicker to take these one by one.
    const int32_t least = std::has_single_bit((uint32_t)blockWidth) ? N : 64;
    areNarrow_ = blockWidth <= mostNarrow<T> && imageWidth >= std::max(blockWidth, least);
  }

  // Columns `first` to `end` of a row of blocks that begins at `rows`. They come in the order of the blocks.
  void add(Image<const T> rows, int32_t height, int32_t blockRow, int32_t first, int32_t end) {
    alignas(16) T columns[maxColumns + mostNarrow<T> + 3 * N];
    const int32_t count = end - first;
    if constexpr (std::is_floating_point_v<T>) {
      mapRow<C1, N>(Extreme(), columns, count, RowSource<T>{rows.row(0) + first},
                    perChannel<C1>(&start).row(0));  // where there is no number
    } else {
      std::memcpy((void*)columns, (const void*)(rows.row(0) + first), count * sizeof(T));
    }
    for (ptrdiff_t y = 1; y < height; ++y)
      mapRow<C1, N>(Extreme(), columns, count, RowSource<T>{rows.row(y) + first}, RowSource<T>{columns});

    if (first == 0) block_ = blockEnd_ = 0;
    const int32_t blocks = areNarrow_ ? joinNarrow(columns, count) : joinWide(columns, first, end);
    if (blocks == 0) return;
    if (dst_.data != nullptr) {
      T* const to = dst_.row(blockRow) + block_;
      if (blocks < N) for (int32_t i = 0; i < blocks; ++i) storeOne(to + i, columns[i]);
      else copyBytes(columns, to, blocks * sizeof(T));
    }
    block_ += blocks;
    ofImage_ = Extreme()(ofImage_, ofRow(columns, blocks));
  }
  T ofImage() const { return ofImage_; }

 private:
  static constexpr int N = 16 / sizeof(T);
  static constexpr T start = weakest<Extreme, T>;

  // Both put the blocks that end here at the beginning of the columns, and tell how many these are.
  int32_t joinNarrow(T* columns, int32_t count) const {
    const int32_t blocks = (count - 1) / blockWidth_ + 1;
    const int32_t end = blocks * blockWidth_ + 2 * N;
    for (int32_t i = count; i < end; i += N) store(columns + i, broadcast<N>(start));
    int32_t width = blockWidth_;
    for (; width % 2 == 0; width /= 2) joinPairs(columns, blocks * width);
    if (width == 1) return blocks;
    // Each column is joined with those that follow, from distances that double.
    for (int32_t joined = 1, more; joined < width; joined += more) {
      more = std::min(joined, width - joined);
      mapRow<C1, N>(Extreme(), columns, blocks * width, RowSource<T>{columns}, RowSource<T>{columns + more});
    }
    for (int32_t i = 1; i < blocks; ++i) columns[i] = columns[i * width];
    return blocks;
  }
  // In whole registers.
  static void joinPairs(T* row, int32_t count) {
    for (int32_t i = 0; i < count; i += 2 * N) {
      if constexpr (std::is_floating_point_v<T>) {
        const auto x = load<2 * N>(row + i);
        store(row + i / 2, Extreme()(evenLanes(x), oddLanes(x)));
      } else {
        constexpr int bits = 8 * sizeof(T);
        const auto pairs = load<N>(reinterpret_cast<const Twice<T>*>(row + i));
        store(row + i / 2, narrow<T>(Extreme()(pairs << bits >> bits, pairs >> bits)));
      }
    }
  }
  int32_t joinWide(T* columns, int32_t first, int32_t end) {
    int32_t blocks = 0;
    for (int32_t x = first, stop; x < end; x = stop) {
      if (x == blockEnd_) blockEnd_ += std::min(blockWidth_, imageWidth_ - x), ofBlock_ = start;
      stop = std::min(end, blockEnd_);
      ofBlock_ = Extreme()(ofBlock_, ofRow(columns + (x - first), stop - x));
      if (stop == blockEnd_) columns[blocks++] = ofBlock_;
    }
    return blocks;
  }

  struct Kept {
    static constexpr bool mayRepeat = true;
    Lanes<T, 2 * N> lanes = broadcast<2 * N>(start);
    VEK_INLINE void operator()(auto, int, const Lanes<T, 2 * N>& x) { lanes = Extreme()(x, lanes); }
  };
  // Of values that are numbers.
  static T ofRow(const T* row, size_t n) {
    if (n < 2 * N) return std::accumulate(row, row + n, start, Extreme());
    Kept kept;
    scanRow<2 * N, 1>(kept, n, RowSource<T>{row});
    T lanes[N];
    store(lanes, Extreme()(kept.lanes.lo, kept.lanes.hi));
    const T value = std::accumulate(lanes, lanes + N, start, Extreme());
    if (std::is_integral_v<T> || value != 0) return value;
    while (row[n - 1] != 0) --n;
    return row[n - 1];
  }

  Image<T> dst_;
  int32_t imageWidth_, blockWidth_, block_ = 0, blockEnd_ = 0;
  bool areNarrow_;
  T ofBlock_ = {}, ofImage_ = start;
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
  const int32_t together = block.width <= mostNarrow<T> ? maxColumns / block.width * block.width : maxColumns;
  for (int32_t y = 0, blockRow = 0; y < roi.height; ++blockRow) {
    const int32_t height = std::min(block.height, roi.height - y);
    const Image<const T> rows = src.from(0, y);
    for (int32_t x = 0; x < roi.width;) {
      const int32_t end = x + std::min(together, roi.width - x);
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
