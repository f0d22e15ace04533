// Gradients of three channels that become one.
#pragma once

#include "frame/lanes.h"

namespace vek {

// One register of each channel, from three of whole pixels.
template <class T>
struct Planes {
  static constexpr int N = 16 / sizeof(T);
  Lanes<T, N> channel[3];

  explicit Planes(const T* pixels) {
    const __m128i part[3] = {readRegister(pixels), readRegister(pixels + N), readRegister(pixels + 2 * N)};
    VEK_UNROLL for (int c = 0; c < 3; ++c) {
      auto plane = _mm_setzero_si128();
      VEK_UNROLL for (int i = 0; i < 3; ++i)
        plane = _mm_or_si128(plane, _mm_shuffle_epi8(part[i], readRegister(order.bytes[c][i])));
      channel[c] = {(Vector<T>)plane};
    }
  }

 private:
  // Where the bytes of each plane are in each part.
  struct Order {
    alignas(16) uint8_t bytes[3][3][16] = {};
    constexpr Order() {
      for (int c = 0; c < 3; ++c)
        for (int part = 0; part < 3; ++part)
          for (int i = 0; i < 16; ++i) {
            const int from = (i / (int)sizeof(T) * 3 + c) * (int)sizeof(T) + i % (int)sizeof(T) - 16 * part;
            bytes[c][part][i] = from >= 0 && from < 16 ? (uint8_t)from : 0x80;
          }
    }
  };
  static constexpr Order order = {};
};

// The square of a gradient's length; exact for integers whose sum fits.
template <class T, int N>
VEK_INLINE auto squaredLength(const Lanes<T, N>& x, const Lanes<T, N>& y) {
  if constexpr (std::is_integral_v<T>) return widenedProduct(x, x) + widenedProduct(y, y);
  else return x * x + y * y;
}

// Of each pixel's three gradients the longest, and the first of equals. Works in place, in whole registers: up to 16
// bytes beyond the n results are written, and 48 beyond the n pixels read.
template <class T>
[[gnu::flatten]] inline void takeLongest(const T* x3, const T* y3, T* x, T* y, size_t n) {
  constexpr int N = Planes<T>::N;
  for (size_t i = 0; i < n; i += N) {
    const Planes<T> xs(x3 + 3 * i), ys(y3 + 3 * i);
    auto bestX = xs.channel[0], bestY = ys.channel[0];
    auto longest = squaredLength(bestX, bestY);
    VEK_UNROLL for (int c = 1; c < 3; ++c) {
      const auto length = squaredLength(xs.channel[c], ys.channel[c]);
      const auto isLonger = length > longest;
      longest = select(isLonger, length, longest);
      Mask<T, N> taken;
      if constexpr (sizeof(T) == 2) taken = narrow<int16_t>(isLonger);
      else taken = isLonger;
      bestX = select(taken, xs.channel[c], bestX);
      bestY = select(taken, ys.channel[c], bestY);
    }
    store(x + i, bestX);
    store(y + i, bestY);
  }
}

}  // namespace vek
