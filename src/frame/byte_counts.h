// How often each value occurs in an image of bytes.
#pragma once

#include "frame/image.h"

namespace vek {

// counts[c][value] for each channel. Neighbours count in tables of their own: the next increment of a counter would wait
// for the last.
template <int Channels>
void countBytes(Image<const uint8_t> src, VekImageSize roi, uint32_t (*counts)[256]) {
  constexpr int tables = Channels == 1 ? 4 : Channels;
  uint32_t found[tables][256] = {};
  const size_t length = (size_t)roi.width * Channels;
  for (ptrdiff_t y = 0; y < roi.height; ++y) {
    const uint8_t* const row = src.row(y);
    size_t i = 0;
    for (; i + tables <= length; i += tables)
      for (int t = 0; t < tables; ++t) ++found[t][row[i + t]];
    for (; i < length; ++i) ++found[0][row[i]];
  }
  for (int c = 0; c < Channels; ++c)
    for (int value = 0; value < 256; ++value) {
      counts[c][value] = found[c][value];
      if constexpr (Channels == 1) counts[c][value] += found[1][value] + found[2][value] + found[3][value];
    }
}

}  // namespace vek
