// Gradients of three channels that become one.
#pragma once

#include "features/magnitude.h"
#include "frame/lane_moves.h"

namespace vek {

// Of each pixel's three gradients the longest, and the first of equals. Works in place, in whole registers: up to 16
// bytes beyond the n results are written, and 48 beyond the n pixels read.
template <class T>
[[gnu::flatten]] inline void takeLongest(const T* x3, const T* y3, T* x, T* y, size_t n) {
  constexpr int N = 16 / sizeof(T);
  for (size_t i = 0; i < n; i += N) {
    Lanes<T, N> xs[3], ys[3];
    separate(x3 + 3 * i, xs);
    separate(y3 + 3 * i, ys);
    auto bestX = xs[0], bestY = ys[0];
    auto longest = squaredLength(bestX, bestY);
    const auto compare = [&](const auto& otherX, const auto& otherY) {
      const auto length = squaredLength(otherX, otherY);
      const auto isLonger = length > longest;
      longest = max(length, longest);  // the old one where either is no number
      Mask<T, N> taken;
      if constexpr (sizeof(T) == 2) taken = narrow<int16_t>(isLonger);
      else taken = isLonger;
      bestX = select(taken, otherX, bestX);
      bestY = select(taken, otherY, bestY);
    };
    compare(xs[1], ys[1]);
    compare(xs[2], ys[2]);
    store(x + i, bestX);
    store(y + i, bestY);
  }
}

}  // namespace vek
