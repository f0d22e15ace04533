// The length of gradients, from their components.
#pragma once

#include "frame/lanes.h"

namespace vek {

// x * x + y * y. The sum of integers must fit; only that of -32768 twice does not.
template <int N>
VEK_INLINE Lanes<float, N> squaredLength(const Lanes<float, N>& x, const Lanes<float, N>& y) { return x * x + y * y; }
template <int N>
VEK_INLINE Lanes<int32_t, N> squaredLength(const Lanes<int16_t, N>& x, const Lanes<int16_t, N>& y) {
  const auto pairs = joined(bitsAs<uint16_t>(x), y);
  return eachRegister<int32_t>([](auto pair) { return _mm_madd_epi16((__m128i)pair, (__m128i)pair); }, pairs);
}

struct MagnitudeL1 {
  template <int N>
  VEK_INLINE auto operator()(const Lanes<float, N>& x, const Lanes<float, N>& y) const {
    return magnitude(x) + magnitude(y);
  }
  template <int N>
  VEK_INLINE auto operator()(const Lanes<int16_t, N>& x, const Lanes<int16_t, N>& y) const {
    return max(x, Lanes<int16_t, N>{} - x) + max(y, Lanes<int16_t, N>{} - y);
  }
};

// Integers are rounded to the nearest one, in any rounding mode; none may be above 32767.
struct MagnitudeL2 {
  template <int N>
  VEK_INLINE auto operator()(const Lanes<float, N>& x, const Lanes<float, N>& y) const {
    return squareRoot(squaredLength(x, y));
  }
  template <int N>
  VEK_INLINE auto operator()(const Lanes<int16_t, N>& x, const Lanes<int16_t, N>& y) const {
    const auto square = squaredLength(x, y);
    const auto root = truncateToInt(squareRoot(toFloat(square)));  // or one less, or one more
    // The square of the next half is root * root + root and a quarter.
    const auto limit = eachRegister<int32_t>(
        [](auto r) { return _mm_madd_epi16((__m128i)r, (__m128i)(r + 1)); }, root);
    return narrow<int16_t>(root - (square > limit));
  }
};

}  // namespace vek
