// Short rows of images, side by side in copies. What is read right after it was written in smaller parts has to wait
// for the writes: here that happens once for many rows, not in each.
#pragma once

#include <cstddef>
#include <cstdint>

#include "frame/image.h"

namespace vek {

// Goes down images, some rows at a time. The images may coincide, and no byte outside their rows is touched.
class SideBySide {
 public:
  // Longer rows are as quick by themselves.
  static constexpr size_t mostBytes = 64;
  // Whether images of these elements may go together.
  template <class... Elements>
  static constexpr bool hasRoomFor = (... + sizeof(Elements)) <= 64;

  struct Source {
    const void* data = nullptr;
    ptrdiff_t stride = 0;
    size_t elementSize = 0;        // 0 for what is no image, and needs no copies
    const void* copies = nullptr;  // of the present rows
  };

  // `rowCount` rows of `length` elements.
  template <size_t sourceCount>
  SideBySide(size_t length, int32_t rowCount, Source (&sources)[sourceCount])
      : rowLength_(length), sources_(sources), sourcesEnd_(sources + sourceCount), left_(rowCount) {}

  // With results: all of them belong to the image, or the first three of every four. There is always room for `least`
  // elements, up to 16, and sources have as many: behind the last rows the same come again.
  template <size_t sourceCount, class D>
  SideBySide(size_t length, int32_t rowCount, Source (&sources)[sourceCount], Image<D> dst, bool writesAll,
             size_t least)
      : SideBySide(length, rowCount, sources) {
    dst_ = dst;
    resultSize_ = sizeof(D);
    writesAll_ = writesAll;
    least_ = least;
  }

  // Brings results to their place, and the next rows side by side; false where there are none.
  bool next();

  size_t length() const { return std::max(rows_ * rowLength_, least_); }
  void* results() { return memory_; }

 private:
  void writeResults();

  const size_t rowLength_;
  Source *const sources_, *const sourcesEnd_;
  int32_t left_, rows_ = 0;
  Image<void> dst_ = {};
  size_t resultSize_ = 0, least_ = 0;
  bool writesAll_ = true;
  // So many bytes are still in the first cache when the results go to their place. Each image gets room for a multiple
  // of 16 elements.
  static constexpr size_t atOnce_ = 2560;
  alignas(16) uint8_t memory_[atOnce_ + 16 * 64];
};

}  // namespace vek
