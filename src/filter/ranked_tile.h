// Medians under large masks. A tile's pixels are sorted once; a window is then a bit for each of them, in their order.
// It moves by one row or column of pixels at a time, and the median is found from where the last one was.
#pragma once

#include "filter/sorted_tile.h"

namespace vek {

// The memory for a tile, from any address on.
constexpr auto rankedTileSize(auto pixels, int elementSize, int placeSize) {
  return 16 + pixels * (elementSize + 2 * placeSize) + pixels / 32 * 4;
}

// `Place` holds the number of a pixel in the tile.
template <class T, class Place>
class RankedTile {
 public:
  static constexpr int64_t mostPixels = 1ll << std::min<size_t>(8 * sizeof(Place), 30);

  static constexpr int64_t sizeFor(int64_t pixels) { return rankedTileSize(pixels, sizeof(T), sizeof(Place)); }

  RankedTile(WorkBuffer memory, int64_t pixels) {
    keys_ = memory.take<Key>(pixels, 8);
    window_ = memory.take<uint32_t>(pixels / 32 + 1, 4);
    order_ = memory.take<Place>(pixels);
    ranks_ = memory.take<Place>(pixels);
  }

  // rowAt(i) is the first element of row i; others follow `step` elements apart. The mask will move across its shorter
  // side, where fewer pixels enter and leave: for a high one, the tile's rows become its columns.
  void sort(VekImageSize size, VekImageSize mask, int step, auto rowAt) {
    isTurned_ = mask.height > mask.width;
    size_ = turned(size), mask_ = turned(mask);
    for (int i = 0; i < size.height; ++i) {
      const T* const row = rowAt(i);
      Key* const keys = keys_ + (isTurned_ ? i * size_.height : i);
      const int next = isTurned_ ? 1 : size_.height;
      for (int j = 0; j < size.width; ++j) keys[j * next] = keyOf(row + j * step);
    }
    rank();
  }

  // The medians of all windows in the tile, which go to and fro. Those of a row lie `step` elements apart.
  [[gnu::noinline]] void findMedians(Image<T> dst, int step) {
    const int last = size_.width - mask_.width;
    const uint32_t half = (uint32_t)mask_.width * mask_.height / 2;
    std::memset(window_, 0, (pixels() / 32 + 1) * sizeof(uint32_t));
    word_ = before_ = 0;
    for (int j = 0; j < mask_.width; ++j) change<1>(placeOf(j, 0), mask_.height, 1);
    for (int x = 0, y = 0;; ++y) {
      for (const int end = last - x;;) {
        putKey(find(half), isTurned_ ? dst.row(x) + y * step : dst.row(y) + x * step);
        if (x == end) break;
        const int left = x < end ? x : x - 1;
        const int outer[] = {placeOf(left, y), placeOf(left + mask_.width, y)};
        change<-1>(outer[x > end], mask_.height, 1);
        change<1>(outer[x < end], mask_.height, 1);
        x += x < end ? 1 : -1;
      }
      if (y + mask_.height == size_.height) return;
      change<-1>(placeOf(x, y), mask_.width, size_.height);
      change<1>(placeOf(x, y + mask_.height), mask_.width, size_.height);
    }
  }

 private:
  using Key = UnsignedOf<T>;

  [[gnu::noinline]] void rank() {
    const int count = pixels();
    for (int i = 0; i < count; ++i) order_[i] = (Place)i;
    sortPlaces(keys_, order_, ranks_, count);
    for (int i = 0; i < count; ++i) ranks_[order_[i]] = (Place)i;
  }

  VekImageSize turned(VekImageSize size) const {
    return isTurned_ ? VekImageSize{size.height, size.width} : size;
  }
  int pixels() const { return size_.width * size_.height; }
  int placeOf(int column, int row) const { return column * size_.height + row; }

  // Pixels that enter or leave the window.
  template <int by>
  void change(int place, int count, int step) {
    const uint32_t first = 32 * word_;
    uint32_t smaller = 0;
    for (const Place* rank = ranks_ + place; count > 0; --count, rank += step) {
      window_[*rank / 32] ^= 1u << *rank % 32;
      smaller += *rank < first;
    }
    before_ += by * smaller;
  }

  // The key with this rank in the window.
  Key find(uint32_t rank) {
    while (before_ > rank) before_ -= __builtin_popcount(window_[--word_]);
    for (uint32_t count; before_ + (count = __builtin_popcount(window_[word_])) <= rank; ++word_) before_ += count;
    uint32_t bits = window_[word_];
    for (uint32_t i = before_; i < rank; ++i) bits &= bits - 1;
    return keys_[order_[32 * word_ + __builtin_ctz(bits)]];
  }

  Key* keys_;
  Place *order_, *ranks_;  // places by rank, and ranks by place
  uint32_t* window_;
  bool isTurned_ = false;
  VekImageSize size_ = {}, mask_ = {};
  uint32_t word_ = 0, before_ = 0;  // where the median is, and how many of the window are before that word
};

}  // namespace vek
