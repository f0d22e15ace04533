// How often each value occurs in an image of bytes.
#pragma once

#include "frame/image.h"
#include "frame/lanes.h"

namespace vek {

// counts[c][value] for each channel. Neighbours count in tables of their own: the next increment of a counter would wait
// for the last.
template <int Channels>
void countBytes(Image<const uint8_t> src, VekImageSize roi, uint32_t (*counts)[256]) {
  constexpr int tables = Channels == 1 ? 4 : Channels, group = 12;  // whole pixels and whole words
  uint32_t found[tables][256] = {};
  const size_t length = (size_t)roi.width * Channels;
  for (ptrdiff_t y = 0; y < roi.height; ++y) {
    const uint8_t* const row = src.row(y);
    size_t i = 0;
    for (; i + group <= length; i += group)
      VEK_UNROLL for (int k = 0; k < group; k += 4) {
        const uint32_t four = loadOne(reinterpret_cast<const uint32_t*>(row + i + k));
        VEK_UNROLL for (int b = 0; b < 4; ++b) ++found[(k + b) % tables][(uint8_t)(four >> 8 * b)];
      }
    for (; i < length; ++i) ++found[i % Channels][row[i]];
  }
  for (int c = 0; c < Channels; ++c)
    for (int value = 0; value < 256; ++value) {
      counts[c][value] = found[c][value];
      if constexpr (Channels == 1) counts[c][value] += found[1][value] + found[2][value] + found[3][value];
    }
}

}  // namespace vek
