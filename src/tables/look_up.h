// Images through tables: every element becomes the entry that it chooses.
#pragma once

#include "frame/image.h"
#include "frame/lanes.h"

namespace vek {

// dst = entryOf(c, src) for each colour c. An entry is an element of D, or a word that begins with one of three bytes.
template <class Layout, class S, class D>
void lookUp(Image<const S> src, Image<D> dst, VekImageSize roi, auto entryOf) {
  const size_t length = (size_t)roi.width * Layout::channels;
  for (ptrdiff_t y = 0; y < roi.height; ++y) {
    const S* const from = src.row(y);
    D* const to = dst.row(y);
    const auto entry = [=](size_t i, int c) __attribute__((always_inline)) {
      if constexpr (!writesAll<Layout>) if (c == Layout::colours) return loadOne(to + i + c);
      return entryOf(c, loadOne(from + i + c));
    };
    size_t i = 0;
    // Small entries are written several at a time. 12 of them are whole pixels and whole words.
    if constexpr (sizeof(D) <= 2) {
      constexpr int inWord = 4 / sizeof(D), group = 12;
      for (; i + group <= length; i += group) {
        VEK_UNROLL for (int first = 0; first < group; first += inWord) {
          uint32_t word = 0;
          VEK_UNROLL for (int k = first; k < first + inWord; ++k) {
            const int c = k % Layout::channels;
            word |= (uint32_t)(UnsignedOf<D>)entry(i + k - c, c) << (8 * sizeof(D) * (k - first));
          }
          storeOne(reinterpret_cast<uint32_t*>(to + i + first), word);
        }
      }
    } else if constexpr (sizeof(D) == 3) {
      // The fourth byte belongs to the next pixel, which is still to come.
      for (; i + 1 < length; ++i) storeOne(reinterpret_cast<uint32_t*>(to + i), entry(i, 0));
    }
    for (; i < length; i += Layout::channels)
      for (int c = 0; c < Layout::colours; ++c) {
        const auto value = entry(i, c);
        std::memcpy((void*)(to + i + c), &value, sizeof(D));
      }
  }
}

}  // namespace vek
