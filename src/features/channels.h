// Gradients of three channels that become one.
#pragma once

#include "features/magnitude.h"

namespace vek {

// A register of each channel, from three registers of pixels.
template <class T>
class Planes {
 public:
  static constexpr int N = 16 / sizeof(T);

  explicit Planes(const T* pixels)
      : part_{readRegister(pixels), readRegister(pixels + N), readRegister(pixels + 2 * N)} {}

  template <int channel>
  VEK_INLINE Lanes<T, N> get() const {
    // In each place, one of the three registers has this channel.
    const auto any = _mm_blend_epi16(_mm_blend_epi16(part_[0], part_[1], (places<channel, 1>)), part_[2],
                                     (places<channel, 2>));
    return {(Vector<T>)_mm_shuffle_epi8(any, readRegister(order<channel>.bytes))};
  }

 private:
  template <int channel, int part>
  static constexpr int places = [] {
    int mask = 0;
    for (int i = 0; i < 8; ++i) mask |= ((N * part + i * 2 / (int)sizeof(T)) % 3 == channel) << i;
    return mask;
  }();
  struct Order {
    alignas(16) uint8_t bytes[16];
  };
  template <int channel>
  static constexpr Order order = [] {
    Order order{};
    for (int i = 0; i < 16; ++i)
      order.bytes[i] = (uint8_t)((i / sizeof(T) * 3 + channel) % N * sizeof(T) + i % sizeof(T));
    return order;
  }();

  __m128i part_[3];
};

// Of each pixel's three gradients the longest, and the first of equals. Works in place, in whole registers: up to 16
// bytes beyond the n results are written, and 48 beyond the n pixels read.
template <class T>
[[gnu::flatten]] inline void takeLongest(const T* x3, const T* y3, T* x, T* y, size_t n) {
  constexpr int N = Planes<T>::N;
  for (size_t i = 0; i < n; i += N) {
    const Planes<T> xs(x3 + 3 * i), ys(y3 + 3 * i);
    auto bestX = xs.template get<0>(), bestY = ys.template get<0>();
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
    compare(xs.template get<1>(), ys.template get<1>());
    compare(xs.template get<2>(), ys.template get<2>());
    store(x + i, bestX);
    store(y + i, bestY);
  }
}

}  // namespace vek
