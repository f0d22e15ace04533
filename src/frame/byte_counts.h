// How often each value occurs in an image of bytes.
#pragma once

#include <algorithm>

#include "frame/image.h"
#include "frame/lanes.h"

namespace vek {

// counts[c][value] for each channel. Neighbours count in tables of their own: the next increment of a counter would
// wait for the last. Small counters touch fewer cache lines; they are emptied before they can overflow.
template <int Channels>
void countBytes(Image<const uint8_t> src, VekImageSize roi, uint32_t (*counts)[256]) {
  constexpr int tables = Channels == 1 ? 4 : Channels;
  constexpr size_t group = 12, most = 65535 / group * group;  // whole pixels
  uint16_t found[tables][256] = {};
  std::fill_n(counts[0], Channels * 256, 0);
  const auto empty = [&] {
    for (int t = 0; t < tables; ++t) {
      for (int value = 0; value < 256; ++value) counts[t % Channels][value] += found[t][value];
      std::fill_n(found[t], 256, 0);
    }
  };
  const size_t length = (size_t)roi.width * Channels;
  size_t room = most;
  for (ptrdiff_t y = 0; y < roi.height; ++y)
    for (size_t x = 0, n; x < length; x += n, room -= n) {
      if (room == 0) {
        empty();
        room = most;
      }
      n = std::min(length - x, room);
      const uint8_t* const from = src.row(y) + x;
      size_t i = 0;
      for (; i + group <= n; i += group) VEK_UNROLL for (size_t k = 0; k < group; ++k) ++found[k % tables][from[i + k]];
      for (; i < n; ++i) ++found[i % tables][from[i]];
    }
  empty();
}

}  // namespace vek
