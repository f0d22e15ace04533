// The rows under a filter's window without copies: where they lie in the image, and beyond its edges where the border
// finds them, or a row of its pixel. What is left and right of them is the filter's affair. For filters in place, the
// rows are those of BorderedRows after all.
//
//   ImageRows<uint8_t> rows(src, roi, C3::channels, reachOf(mask), border, memory, src.data == dst.data);
//
// rows[y] points to the first pixel of row y, which has the columns from rows.firstColumn to before rows.endColumn.
#pragma once

#include "frame/bordered_rows.h"
#include "frame/memory.h"

namespace vek {

template <class T>
class ImageRows {
 public:
  // Takes memory, from any address on, for a row with its border, or in place as BorderedRows do.
  ImageRows(Image<const T> image, VekImageSize size, int channels, Reach reach, const Border& border,
            WorkBuffer& memory, bool inPlace = false)
      : size(size), border(border),
        firstColumn(inPlace || border.isInMemory(vekBorderLeftFromMemory) ? -reach.left : 0),
        endColumn(size.width + (inPlace || border.isInMemory(vekBorderRightFromMemory) ? reach.right : 0)),
        image_(image), inPlace_(inPlace), copies_(image, size, channels, reach, border, memory, inPlace ? 0 : 1),
        constantRow_(copies_.kept().data + reach.left * channels) {
    if (inPlace || border.kind() != vekBorderConstant || border.isInMemory()) return;
    const size_t length = ((size_t)reach.left + size.width + reach.right) * channels;
    fillPattern({border.pixel<T>(), channels * sizeof(T)}, constantRow_ - reach.left * channels, length * sizeof(T));
  }

  const VekImageSize size;
  const Border border;
  const int32_t firstColumn, endColumn;

  const T* operator[](int32_t y) {
    if (inPlace_) return copies_[y];
    const int32_t source = border.row(y, size.height);
    return source == noSource ? constantRow_ : image_.row(source);
  }
  // The border's pixel over and over, for borders that have it.
  const T* constantRow() const { return constantRow_; }

 private:
  Image<const T> image_;
  bool inPlace_;
  BorderedRows<T> copies_;
  T* constantRow_;  // in the memory of copies, which are only made in place
};

}  // namespace vek
