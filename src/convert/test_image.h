// What the synthetic images share.
#pragma once

#include <array>

#include "frame/rows.h"

namespace vek {

// Pixels that fill a register with one value each.
template <class T>
inline constexpr int pixelsAtOnce = 16 / sizeof(T);

// Stores pixels whose channels all have the pixel's one value.
template <class Layout, class T, int N>
VEK_INLINE void storeGrey(T* dst, const Lanes<T, N>& values) {
  constexpr int channels = Layout::channels;
  if constexpr (N > pixelsAtOnce<T>) {
    storeGrey<Layout>(dst, values.lo);
    storeGrey<Layout>(dst + N / 2 * channels, values.hi);
  } else {
    static constexpr auto orders = [] {
      std::array<std::array<int8_t, 16>, channels> orders{};
      for (int i = 0; i < 16 * channels; ++i)
        orders[i / 16][i % 16] = (int8_t)(i / sizeof(T) / channels * sizeof(T) + i % sizeof(T));
      return orders;
    }();
    VEK_UNROLL for (int j = 0; j < channels; ++j)
      storePixels<Layout>(dst + j * N, shuffleBytes(values, load<16>(orders[j].data()).v));
  }
}

// The same for any number of pixels.
template <class Layout, class T>
void writePixels(T* dst, const T* values, int n) {
  constexpr int N = pixelsAtOnce<T>, channels = Layout::channels;
  int i = 0;
  for (; n - i >= N; i += N) storeGrey<Layout>(dst + i * channels, load<N>(values + i));
  for (; i < n; ++i)
    for (int c = 0; c < Layout::colours; ++c) storeOne(dst + i * channels + c, values[i]);
}

}  // namespace vek
