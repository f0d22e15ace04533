// Images through tables: every element chooses an entry of its channel's table.
#pragma once

#include "frame/image.h"
#include "frame/lanes.h"

namespace vek {

// dst = tables[c][src & mask] for each colour. An entry may have any type; tables and images may start at any address.
template <class Layout, class S, class D>
void lookUp(Image<const S> src, Image<D> dst, VekImageSize roi, const D* const* tables, int32_t mask) {
  const D* table[Layout::colours];
  for (int c = 0; c < Layout::colours; ++c) table[c] = tables[c];
  for (ptrdiff_t y = 0; y < roi.height; ++y) {
    const S* from = src.row(y);
    D* to = dst.row(y);
    for (int32_t x = 0; x < roi.width; ++x, from += Layout::channels, to += Layout::channels)
      for (int c = 0; c < Layout::colours; ++c) storeOne(to + c, loadOne(table[c] + (loadOne(from + c) & mask)));
  }
}

}  // namespace vek
