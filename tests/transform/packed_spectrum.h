#pragma once

#include <complex>

#include "kit/picture.h"

// The value of frequency (u, v) in a packed spectrum, u across and v down.
inline std::complex<float> packedValue(const kit::Picture<float>& packed, int u, int v, int channel) {
  const auto [width, height] = packed.shape().size();
  if (2 * u > width || ((u == 0 || 2 * u == width) && 2 * v > height))
    return std::conj(packedValue(packed, (width - u) % width, (height - v) % height, channel));
  if (u > 0 && 2 * u < width) return {packed(2 * u - 1, v, channel), packed(2 * u, v, channel)};
  const int column = u == 0 ? 0 : width - 1;
  if (v == 0) return packed(column, 0, channel);
  if (2 * v == height) return packed(column, height - 1, channel);
  return {packed(column, 2 * v - 1, channel), packed(column, 2 * v, channel)};
}
