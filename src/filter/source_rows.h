// The rows of an image where they lie in memory, and above and below it those that the border makes. What is left and
// right of them is the filter's affair, which spares it a copy of the image. Not for filters in place.
#pragma once

#include "frame/bordered_rows.h"
#include "frame/memory.h"

namespace vek {

template <class T>
class SourceRows {
 public:
  // `constants` has room for a row with its border, from `left` on.
  SourceRows(Image<const T> src, int32_t height, size_t channels, Border border, T* constants, size_t length,
             size_t left)
      : src_(src), height_(height), border_(border), constants_(constants + left) {
    if (isAllInMemory(border.mode)) border_.mode |= 0xF0;
    if (!replicates()) fillPattern({border.value, channels * sizeof(T)}, constants, length * sizeof(T));
  }

  bool isInMemory(int side) const { return (border_.mode & side) != 0; }
  bool replicates() const { return kindOf(border_.mode) == vekBorderReplicate; }
  const T* constants() const { return constants_; }

  const T* operator[](int32_t y) const {
    const bool isAbove = y < 0 && !isInMemory(vekBorderTopFromMemory);
    const bool isBelow = y >= height_ && !isInMemory(vekBorderBottomFromMemory);
    if ((isAbove || isBelow) && !replicates()) return constants_;
    return src_.row(isAbove ? 0 : isBelow ? height_ - 1 : y);
  }

 private:
  Image<const T> src_;
  int32_t height_;
  Border border_;
  const T* constants_;
};

}  // namespace vek
