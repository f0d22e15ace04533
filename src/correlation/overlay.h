// A small image, the kernel, laid over a larger one. Both convolution and correlation add up products under it; for a
// convolution the kernel is turned by 180 degrees.
#pragma once

#include <algorithm>

#include "frame/rows.h"

namespace vek {

// An image with zeros all around it.
template <class T>
struct ZeroBordered {
  Image<const T> image;
  VekImageSize size;
  int32_t channels = 1;

  // Which of `count` rows from row y on there are, counted from y; and columns from x on.
  Span rowsFrom(int64_t y, int32_t count) const { return within(y, count, size.height); }
  Span columnsFrom(int64_t x, int32_t count) const { return within(x, count, size.width); }

  // `count` pixels of row y, which there must be, from column x on, as elements of type D.
  template <class D>
  void read(int64_t x, int32_t y, int32_t count, D* to) const {
    const Span inside = columnsFrom(x, count);
    std::fill(to, to + (size_t)inside.first * channels, D(0));
    if (!inside.isEmpty())
      mapRow<C1, 16>([](auto value) { return saturateTo<D>(value); }, to + (size_t)inside.first * channels,
                     (size_t)inside.size() * channels,
                     RowSource<T>{image.row(y) + (x + inside.first) * channels});
    std::fill(to + (size_t)inside.end * channels, to + (size_t)count * channels, D(0));
  }

 private:
  static Span within(int64_t position, int32_t count, int32_t size) {
    const int64_t first = std::clamp<int64_t>(-position, 0, count);
    return {(int32_t)first, (int32_t)std::clamp<int64_t>(size - position, first, count)};
  }
};

// An image with a kernel to lay over it: each position has a window, the pixels under the kernel.
template <class T, class K = T>
struct Overlay {
  ZeroBordered<T> image;
  Image<const K> kernel;
  VekImageSize kernelSize;
  bool isTurned;
  bool fromRight;  // the order in which a row's columns are added

  // What a window's pixel (column, row) is multiplied by, for each channel.
  const K* coefficients(int32_t column, int32_t row) const {
    if (!isTurned) return kernel.row(row) + (ptrdiff_t)column * image.channels;
    return kernel.row(kernelSize.height - 1 - row) + (ptrdiff_t)(kernelSize.width - 1 - column) * image.channels;
  }
  int32_t column(int32_t place) const { return fromRight ? kernelSize.width - 1 - place : place; }
};

// f(x, y, size) for each tile of an image.
template <class F>
void forEachTile(VekImageSize size, VekImageSize tile, F f) {
  for (int64_t y = 0; y < size.height; y += tile.height)
    for (int64_t x = 0; x < size.width; x += tile.width)
      f((int32_t)x, (int32_t)y, VekImageSize{(int32_t)std::min<int64_t>(tile.width, size.width - x),
                                             (int32_t)std::min<int64_t>(tile.height, size.height - y)});
}

}  // namespace vek
