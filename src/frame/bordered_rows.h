// The rows of an image as if it were larger: beyond its edges lie the pixels that the border mode has there, as far as
// a filter's window reaches. What remains of the filter is its arithmetic:
//
//   BorderedRows<uint8_t> rows(src, roi, C3::channels, reachOf(mask), border, memory);
//   for (int y = 0; y < roi.height; ++y) smooth(rows[y - 1], rows[y], rows[y + 1], dst.row(y), roi.width);
//
// rows[y], for y from -top to height + bottom - 1, points to the first pixel of row y; those left of it have negative
// indices. The rows are copies, made from top to bottom as they are asked for: a filter may write row y of its own
// source once it has asked for row y + bottom. It must not write the copies, from which others may be made. Beyond the
// edges, memory is read only where the mode says so.
#pragma once

#include <cstdint>

#include "frame/border.h"
#include "frame/spec.h"

namespace vek {

class BorderedBytes {
 protected:
  BorderedBytes(Image<const void> image, VekImageSize size, size_t pixelSize, Reach reach, const Border& border,
                WorkBuffer& memory, int32_t kept, Span columns);

  const uint8_t* row(int32_t y) {
    while (newest_ < y) make(++newest_);
    return place(y) + left_;
  }
  bool repeats(int32_t y) const { return border_.row(y, size_.height) == border_.row(y - 1, size_.height); }
  Image<uint8_t> kept() const { return {memory_, (ptrdiff_t)rowSize_}; }

 private:
  uint8_t* place(int32_t y) const;
  void make(int32_t y);

  Image<const void> image_;
  VekImageSize size_;
  size_t pixelSize_;
  Border border_;
  int32_t kept_, firstColumn_, endColumn_;  // with those beyond the edges
  size_t left_, rowSize_;
  uint8_t* memory_;
  int32_t newest_, newestPlace_;
};

template <class T>
class BorderedRows : BorderedBytes {
 public:
  // Takes memory, from any address on, for the last `kept` rows that were made: (columns + left + right) pixels each. A
  // window needs as many as it is high, which is the rule where none are given. Some of the columns are enough where a
  // work buffer holds no whole rows, but not for filters in place.
  BorderedRows(Image<const T> image, VekImageSize size, int channels, Reach reach, const Border& border,
               WorkBuffer& memory, int32_t kept = 0, Span columns = {0, INT32_MAX})
      : BorderedBytes(image, size, channels * sizeof(T), reach, border, memory, kept, columns) {}

  const T* operator[](int32_t y) { return reinterpret_cast<const T*>(row(y)); }
  // Whether row y is the one before it once more, as most are beyond an edge.
  using BorderedBytes::repeats;
  // The memory of the last `kept` rows with all their columns, in an order that changes with each that is made.
  Image<T> kept() const { return asImageOf<T>(BorderedBytes::kept()); }
};

}  // namespace vek
