// Medians under large masks. A tile's pixels are sorted once; a window is then a bit for each of them, in their order.
// It moves by one row or column of pixels at a time, and the median is found from where the last one was.
//
// Half of a window's pixels come before its median, and half of them behind it. So in the order of the whole tile, only
// as many pixels can be medians as lie beside a window, and one more. These are sorted; the others are just counted.
#pragma once

#include <limits>

#include "filter/sorted_tile.h"

namespace vek {

// `Place` holds the rank of a pixel.
template <class T, class Place>
class RankedTile {
  using Key = UnsignedOf<T>;

  // Pixels that are not sorted have bits, too, in so many words before the others and as many behind. Nobody reads
  // these; they spare a branch. In a single word, each change would wait for the last one.
  static constexpr uint32_t beside = 4;

  // An eighth more than can be medians, so that their limits need not be known to the last byte.
  static constexpr int64_t roomFor(VekImageSize tile, VekImageSize mask) {
    const int64_t others = areaOf(tile) - areaOf(mask);
    return others + others / 8;
  }
  static constexpr int64_t wordsFor(int64_t sorted) { return sorted / 32 + 1 + 2 * beside; }

 public:
  // Whether `Place` can hold all ranks.
  static constexpr bool canRank(VekImageSize tile, VekImageSize mask) {
    return 32 * wordsFor(roomFor(tile, mask)) <= std::numeric_limits<Place>::max();
  }
  // The memory for a tile, from any address on.
  static constexpr int64_t sizeFor(VekImageSize tile, VekImageSize mask) {
    const int64_t sorted = roomFor(tile, mask);
    return 16 + (sorted + 1) * (int64_t)sizeof(Key) + 4 * wordsFor(sorted) +
           (areaOf(tile) + 2 * (sorted + 2 * beside)) * (int64_t)sizeof(Place);
  }

  RankedTile(WorkBuffer memory, VekImageSize tile, VekImageSize mask) {
    const int64_t sorted = roomFor(tile, mask);
    keys_ = memory.take<Key>(sorted + 1, 8);
    window_ = memory.take<uint32_t>(wordsFor(sorted), 4);
    ranks_ = memory.take<Place>(areaOf(tile));
    order_ = memory.take<Place>(sorted + 2 * beside);
    spare_ = memory.take<Place>(sorted + 2 * beside);
  }

  // rowAt(i) is the first element of row i; others follow `step` elements apart. The mask will move across its shorter
  // side, where fewer pixels enter and leave: for a high one, the tile's rows become its columns.
  void sort(VekImageSize size, VekImageSize mask, int step, auto rowAt) {
    const bool isTurned = isTurned_ = mask.height > mask.width;
    size_ = turned(size), mask_ = turned(mask);
    const auto forEachKey = [=, height = size_.height](auto f) {  // f(place, key)
      for (int i = 0; i < size.height; ++i) {
        const T* const row = rowAt(i);
        int place = isTurned ? i * height : i;
        for (int j = 0; j < size.width; ++j, place += isTurned ? 1 : height) f(place, keyOf(row + j * step));
      }
    };
    const auto [first, last] = findLimits(roomFor(size, mask), forEachKey);
    if (least_ == most_) return;

    // Pixels get numbers, those to be sorted from 2 * beside on.
    uint32_t count = 0;
    forEachKey([&count, first = first, last = last, keys = keys_, numbers = ranks_](int place, Key key) {
      const bool isBehind = key > last, isSorted = (key >= first) & !isBehind;
      const uint32_t other = place % beside + isBehind * beside, sorted = 2 * beside + count;
      numbers[place] = (Place)(other ^ ((other ^ sorted) & -(uint32_t)isSorted));  // instead of a branch
      keys[count] = key;
      count += isSorted;
    });
    rank(count);
    // Where there was room for all pixels, their order shows whether all medians are alike.
    if ((int)count == pixels()) {
      const Key least = keys_[order_[half()]], most = keys_[order_[pixels() - 1 - half()]];
      if (least == most) least_ = most_ = least;
    }
  }

  // The medians of all windows in the tile, which go to and fro. Those of a row lie `step` elements apart.
  [[gnu::noinline]] void findMedians(Image<T> dst, int step) {
    const int last = size_.width - mask_.width;
    const auto put = [&](int x, int y, Key median) {
      putKey(median, isTurned_ ? dst.row(x) + y * step : dst.row(y) + x * step);
    };
    if (least_ == most_) {
      for (int y = 0; y <= size_.height - mask_.height; ++y) for (int x = 0; x <= last; ++x) put(x, y, least_);
      return;
    }
    std::memset(window_, 0, (end_ + beside) * sizeof(uint32_t));
    word_ = beside, before_ = 0;
    for (int j = 0; j < mask_.width; ++j) change<1>(placeOf(j, 0), mask_.height, 1);
    for (int x = 0, y = 0;; ++y) {
      for (const int end = last - x;;) {
        put(x, y, find(half()));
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
  // The key with some rank in the tile, found byte by byte from the first.
  struct Limit {
    int64_t rank;
    int64_t alike;       // pixels that agree in the bytes found so far
    int64_t before = 0;  // pixels before these
    Key key = 0;

    void refine(const int32_t* counts, int shift) {
      int byte = 0;
      for (; before + counts[byte] <= rank; ++byte) before += counts[byte];
      alike = counts[byte];
      key |= (Key)byte << shift;
    }
  };

  // Finds the least and the largest key that a median can have, byte by byte until there is room for the pixels from
  // one to the other. Returns the first and the last key to be sorted.
  [[gnu::always_inline]] std::pair<Key, Key> findLimits(int64_t room, auto forEachKey) {
    Limit least = {half(), pixels()}, most = {pixels() - 1 - half(), pixels()};
    Key known = 0;
    for (int shift = 8 * sizeof(Key); most.before + most.alike - least.before > room;) {
      if (shift == 0) {  // so many have these very keys that they are counted, too
        least_ = least.key, most_ = most.key;
        return {(Key)(least_ + 1), (Key)(most_ - 1)};
      }
      shift -= 8;
      int32_t counts[2][256] = {};
      if (least.key == most.key) {
        forEachKey([&counts, known, shift, least = least.key](int, Key key) {
          if (((key ^ least) & known) == 0) ++counts[0][key >> shift & 255];
        });
        std::memcpy(counts[1], counts[0], sizeof(counts[0]));
      } else {
        forEachKey([&counts, known, shift, least = least.key, most = most.key](int, Key key) {
          const int byte = key >> shift & 255;
          counts[0][byte] += ((key ^ least) & known) == 0;
          counts[1][byte] += ((key ^ most) & known) == 0;
        });
      }
      least.refine(counts[0], shift);
      most.refine(counts[1], shift);
      known |= (Key)255 << shift;
    }
    least_ = least.key, most_ = most.key | (Key)~known;
    return {least_, most_};
  }

  // Turns the pixels' numbers into their ranks.
  [[gnu::noinline]] void rank(uint32_t count) {
    // Sorting leaves equal pixels in this order. It spreads them, so that any window has some of the first and the last
    // ones: where its median goes to and fro between two values, as in stripes, it has not far to go. The step is a
    // prime, as some windows have none where it shares a factor with the tile's sides.
    constexpr uint32_t step = 61;
    for (uint32_t first = 0, i = 0; first < step; ++first)
      for (uint32_t number = first; number < count; number += step) order_[i++] = (Place)number;
    if (count > 0) sortPlaces(keys_, order_, spare_, (int)count);
    end_ = beside + count / 32 + 1;
    Place* const ranks = spare_;
    for (uint32_t i = 0; i < beside; ++i) {
      ranks[i] = (Place)(32 * i);
      ranks[beside + i] = (Place)(32 * (end_ + i));
    }
    for (uint32_t i = 0; i < count; ++i) ranks[2 * beside + order_[i]] = (Place)(32 * beside + i);
    for (int i = 0; i < pixels(); ++i) ranks_[i] = ranks[ranks_[i]];
  }

  VekImageSize turned(VekImageSize size) const {
    return isTurned_ ? VekImageSize{size.height, size.width} : size;
  }
  int pixels() const { return size_.width * size_.height; }
  int half() const { return mask_.width * mask_.height / 2; }  // of a window's pixels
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
    while (before_ > rank) {
      if (word_ == beside) return least_;
      before_ -= __builtin_popcount(window_[--word_]);
    }
    for (uint32_t count; before_ + (count = __builtin_popcount(window_[word_])) <= rank; ++word_) {
      if (word_ == end_ - 1) return most_;
      before_ += count;
    }
    uint32_t bits = window_[word_];
    for (uint32_t i = before_; i < rank; ++i) bits &= bits - 1;
    return keys_[order_[32 * (word_ - beside) + __builtin_ctz(bits)]];
  }

  Key* keys_;                       // of the sorted pixels
  uint32_t* window_;                // a bit for each rank
  Place *ranks_, *order_, *spare_;  // ranks by place, and the sorted pixels by rank
  bool isTurned_ = false;
  VekImageSize size_ = {}, mask_ = {};
  Key least_ = 0, most_ = 0;        // what medians are that are not sorted
  uint32_t end_ = 0;                // the word behind those of the sorted pixels
  uint32_t word_ = 0, before_ = 0;  // where the median is, and how many of the window are before that word
};

}  // namespace vek
