// The rows of an image as if it were larger: beyond its edges lie the pixels that the border mode has there, as far as
// a filter's window reaches. What remains of the filter is its arithmetic:
//
//   BorderedRows<uint8_t> rows(src, roi, C3::channels, reachOf(mask), {borderMode, borderValue}, workBuffer);
//   for (int y = 0; y < roi.height; ++y) smooth(rows[y - 1], rows[y], rows[y + 1], dst.row(y), roi.width);
//
// rows[y], for y from -top to height + bottom - 1, points to the first pixel of row y; those left of it have negative
// indices. The rows are copies, made from top to bottom as they are asked for: a filter may write row y of its own
// source once it has asked for row y + bottom. It must not write the copies, from which others may be made. Beyond the
// edges, memory is read only where the mode says so.
#pragma once

#include <cstdint>
#include <cstring>

#include "frame/image.h"

namespace vek {

// How many pixels a window reaches from its own.
struct Reach {
  int32_t left, top, right, bottom;
};

// A mask lies around its pixel; one of an even size reaches a pixel further to the right or down.
inline Reach reachOf(VekImageSize mask) {
  return {(mask.width - 1) / 2, (mask.height - 1) / 2, mask.width / 2, mask.height / 2};
}

struct Border {
  VekBorderMode mode;  // with its flags; modes that mirror are for windows that reach as far to both sides
  const void* value;   // a pixel, for vekBorderConstant
};

// The mode without its flags, and whether no pixel has to be made.
constexpr int32_t kindOf(VekBorderMode mode) { return mode & 15; }
constexpr bool isAllInMemory(VekBorderMode mode) { return kindOf(mode) == vekBorderFromMemory || (mode & 0xF0) == 0xF0; }

// Where in memory the border finds a row or a column of an image, or noSource where its value stands for these.
inline constexpr int32_t noSource = INT32_MIN;
int32_t sourceRow(int32_t y, int32_t height, VekBorderMode mode);
int32_t sourceColumn(int32_t x, int32_t width, VekBorderMode mode);

// A caller's border value as a whole pixel: alpha that is left alone has none. Without a value all is 0.
template <class Layout, class T>
struct BorderPixel {
  T channel[4] = {};

  explicit BorderPixel(const T* value) {
    if (value != nullptr) std::memcpy((void*)channel, (const void*)value, Layout::colours * sizeof(T));
  }
};

// Some of an image's columns, for work buffers that hold no whole rows. They are not for filters in place.
struct Columns {
  int32_t first = 0, count = INT32_MAX;
};

class BorderedBytes {
 protected:
  BorderedBytes(Image<const void> image, VekImageSize size, size_t pixelSize, Reach reach, Border border, void* memory,
                int32_t kept, Columns columns);

  const uint8_t* row(int32_t y) {
    while (newest_ < y) make(++newest_);
    return place(y) + left_;
  }

 private:
  uint8_t* place(int32_t y) const;
  void make(int32_t y);

  Image<const void> image_;
  VekImageSize size_;
  size_t pixelSize_;
  Border border_;
  uint8_t* memory_;
  int32_t kept_, firstColumn_, endColumn_;  // with those beyond the edges
  size_t left_, rowSize_;
  int32_t newest_, newestPlace_;
};

template <class T>
class BorderedRows : BorderedBytes {
 public:
  // `memory` holds the last `kept` rows that were made, (columns + left + right) pixels each. A window needs as many
  // as it is high, which is the rule where none are given.
  BorderedRows(Image<const T> image, VekImageSize size, int channels, Reach reach, Border border, void* memory,
               int32_t kept = 0, Columns columns = {})
      : BorderedBytes({image.data, image.stride}, size, channels * sizeof(T), reach, border, memory, kept, columns) {}

  const T* operator[](int32_t y) { return reinterpret_cast<const T*>(row(y)); }
};

}  // namespace vek
