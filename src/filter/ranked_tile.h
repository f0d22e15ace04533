// Medians under large masks. A tile's pixels are sorted once; a window is then a bit for each of them, in their order.
// It moves by one row or column of pixels at a time, and the median is found from where the last one was.
#pragma once

#include "filter/sorted_tile.h"

namespace vek {

// For the whole tile, beside what its pixels need.
inline constexpr size_t rankedSlack = 16;

// `Place` holds the number of a pixel in the tile.
template <class T, class Place>
class RankedTile {
 public:
  static constexpr double pixelSize = sizeof(T) + 2 * sizeof(Place) + 0.125;  // in memory

  RankedTile(void* memory, size_t pixels) {
    WorkBuffer parts(memory);
    keys_ = parts.take<Key>(pixels, 8);
    window_ = parts.take<uint32_t>(pixels / 32 + 1, 4);
    order_ = parts.take<Place>(pixels);
    ranks_ = parts.take<Place>(pixels);
  }

  // rowAt(i) is the first element of row i; others follow `step` elements apart.
  void sort(int columns, int rows, int step, auto rowAt) {
    columns_ = columns, rows_ = rows;
    for (int i = 0; i < rows; ++i) {
      const T* const row = rowAt(i);
      for (int j = 0; j < columns; ++j) keys_[placeOf(j, i)] = keyOf(row + j * step);
    }
    rank();
  }

  // The medians of all windows in the tile, which go to and fro. Those of a row lie `step` elements apart.
  [[gnu::noinline]] void findMedians(VekImageSize mask, Image<T> dst, int step) {
    const int last = columns_ - mask.width;
    const uint32_t half = (uint32_t)mask.width * mask.height / 2;
    std::memset(window_, 0, (columns_ * rows_ / 32 + 1) * sizeof(uint32_t));
    word_ = before_ = 0;
    for (int j = 0; j < mask.width; ++j) change<1>(placeOf(j, 0), mask.height, 1);
    for (int x = 0, y = 0;; ++y) {
      for (const int end = last - x;;) {
        putKey(find(half), dst.row(y) + x * step);
        if (x == end) break;
        const int left = x < end ? x : x - 1;
        const int outer[] = {placeOf(left, y), placeOf(left + mask.width, y)};
        change<-1>(outer[x > end], mask.height, 1);
        change<1>(outer[x < end], mask.height, 1);
        x += x < end ? 1 : -1;
      }
      if (y + mask.height == rows_) return;
      change<-1>(placeOf(x, y), mask.width, rows_);
      change<1>(placeOf(x, y + mask.height), mask.width, rows_);
    }
  }

 private:
  using Key = UnsignedOf<T>;

  [[gnu::noinline]] void rank() {
    const int count = columns_ * rows_;
    for (int i = 0; i < count; ++i) order_[i] = (Place)i;
    sortPlaces(keys_, order_, ranks_, count);
    for (int i = 0; i < count; ++i) ranks_[order_[i]] = (Place)i;
  }

  int placeOf(int column, int row) const { return column * rows_ + row; }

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
  int columns_ = 0, rows_ = 0;
  uint32_t word_ = 0, before_ = 0;  // where the median is, and how many of the window are before that word
};

}  // namespace vek
