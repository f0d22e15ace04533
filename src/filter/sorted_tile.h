// A tile of pixels of any type, sorted once for all the windows in it. It is cut into up to 256 parts by rank, so that
// a window's median is found as that of bytes, which are the pixels' parts, and then among the few pixels of one part.
#pragma once

#include <cstring>
#include <utility>

#include "frame/image.h"
#include "frame/lane_moves.h"
#include "frame/spec.h"

namespace vek {

// Elements as unsigned integers in the same order, with -0 below +0 and NaNs at the ends; and back.
template <class T>
UnsignedOf<T> keyOf(const T* element) {
  using Key = UnsignedOf<T>;
  constexpr Key top = Key(1) << (8 * sizeof(T) - 1);
  Key key;
  std::memcpy(&key, (const void*)element, sizeof(T));
  if constexpr (std::is_floating_point_v<T>) return key & top ? ~key : key | top;
  else return std::is_signed_v<T> ? key ^ top : key;
}

template <class T>
void putKey(UnsignedOf<T> key, T* element) {
  using Key = UnsignedOf<T>;
  constexpr Key top = Key(1) << (8 * sizeof(T) - 1);
  if constexpr (std::is_floating_point_v<T>) key = key & top ? key ^ top : ~key;
  else if (std::is_signed_v<T>) key ^= top;
  std::memcpy((void*)element, &key, sizeof(T));
}

// Puts places in the order of their keys, byte by byte from the last. There is room for as many in `spare`.
template <class Key, class Place>
void sortPlaces(const Key* keys, Place*& places, Place*& spare, int count) {
  int32_t starts[sizeof(Key)][256] = {};
  for (int i = 0; i < count; ++i)
    VEK_UNROLL for (size_t byte = 0; byte < sizeof(Key); ++byte) ++starts[byte][keys[places[i]] >> 8 * byte & 255];
  for (size_t byte = 0; byte < sizeof(Key); ++byte) {
    const size_t shift = 8 * byte;
    if (starts[byte][keys[places[0]] >> shift & 255] == count) continue;
    int32_t start = 0;
    for (int32_t& next : starts[byte]) {
      const int32_t size = next;
      next = start;
      start += size;
    }
    for (int i = 0; i < count; ++i) spare[starts[byte][keys[places[i]] >> shift & 255]++] = places[i];
    std::swap(places, spare);
  }
}

template <class T>
class SortedTile {
  static constexpr int N = 8;

 public:
  // A pixel's place is 128 * row + column.
  static constexpr int pitch = 128, mostRows = 512;
  // Up to so many pixels have parts of one register each.
  static constexpr int fewPixels = 256 * N;

  // The memory for a tile, from any address on.
  static constexpr int64_t sizeFor(int64_t rows) {
    return 16 + rows * pitch * (int64_t)(sizeof(T) + 2 * sizeof(uint16_t) + 1);
  }

  SortedTile(WorkBuffer memory, int rows) {
    keys_ = memory.take<Key>(rows * pitch);
    order_ = memory.take<uint16_t>(rows * pitch);
    spare_ = memory.take<uint16_t>(rows * pitch);
    part_ = memory.take<uint8_t>(rows * pitch);
  }

  // rowAt(i) is the first element of row i; others follow `step` elements apart. The last column stays free.
  void sort(VekImageSize size, int step, auto rowAt) {
    int count = 0;
    for (int i = 0; i < size.height; ++i) {
      const T* const row = rowAt(i);
      for (int j = 0; j < size.width; ++j) {
        const int place = i * pitch + j;
        keys_[place] = keyOf(row + j * step);
        order_[count++] = (uint16_t)place;
      }
    }
    sortPlaces(keys_, order_, spare_, count);

    // Parts are whole registers; the last one is filled with places that are in no window.
    partSize_ = (int)padded((count + 255) / 256, N);
    for (int i = 0; i < count; ++i) part_[order_[i]] = (uint8_t)(i / partSize_);
    for (int i = count; i % N != 0; ++i) order_[i] = UINT16_MAX;
  }

  // The pixels' parts, row by row.
  const uint8_t* parts(int row) const { return part_ + row * pitch; }

  // The key of the pixel with this rank among those of a part that are under the mask at (column, row).
  UnsignedOf<T> find(int part, int rank, int column, int row, VekImageSize mask) const {
    const auto isBelow = [](const auto& x, int limit) { return min(x, (uint16_t)(limit - 1)) == x; };
    for (const uint16_t* members = order_ + part * partSize_;; members += N) {
      const auto place = load<N>(members);
      const auto under = isBelow((place & (pitch - 1)) - (uint16_t)column, mask.width) &
                         isBelow((place >> 7) - (uint16_t)row, mask.height);
      unsigned bits = laneBits(under);
      const int count = __builtin_popcount(bits);
      if (rank >= count) {
        rank -= count;
        continue;
      }
      for (; rank > 0; --rank) bits &= bits - 1;
      return keys_[members[__builtin_ctz(bits)]];
    }
  }

 private:
  using Key = UnsignedOf<T>;

  Key* keys_;
  uint16_t *order_, *spare_;
  uint8_t* part_;
  int partSize_ = 0;
};

}  // namespace vek
