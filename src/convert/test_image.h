// What the synthetic images share.
#pragma once

#include <array>

#include "frame/rows.h"

namespace vek {

// Stores n pixels whose channels all have the pixel's one value.
template <class Layout, class T>
void writePixels(T* dst, const T* values, size_t n) {
  constexpr int N = 16 / sizeof(T), channels = Layout::channels;
  static constexpr auto orders = [] {
    std::array<std::array<int8_t, 16>, channels> orders{};
    for (int i = 0; i < 16 * channels; ++i)
      orders[i / 16][i % 16] = (int8_t)(i / sizeof(T) / channels * sizeof(T) + i % sizeof(T));
    return orders;
  }();
  size_t i = 0;
  for (; i + N <= n; i += N)
    for (int j = 0; j < channels; ++j)
      storePixels<Layout>(dst + i * channels + j * N, shuffleBytes(load<N>(values + i), load<16>(orders[j].data()).v));
  for (; i < n; ++i)
    for (int c = 0; c < Layout::colours; ++c) storeOne(dst + i * channels + c, values[i]);
}

}  // namespace vek
