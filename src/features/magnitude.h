// The length of gradients, from their components.
#pragma once

#include "arith/root.h"
#include "frame/lanes.h"

namespace vek {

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

// Integers are rounded to the nearest one, in any rounding mode. Their squares' sum must be below 2 to the power of 31.
struct MagnitudeL2 {
  template <int N>
  VEK_INLINE auto operator()(const Lanes<float, N>& x, const Lanes<float, N>& y) const {
    return squareRoot(x * x + y * y);
  }
  template <int N>
  VEK_INLINE auto operator()(const Lanes<int16_t, N>& x, const Lanes<int16_t, N>& y) const {
    const auto square = widenedProduct(x, x) + widenedProduct(y, y);
    const auto root = truncateToInt(squareRoot(toFloat(square)));  // or one less, or one more
    const auto limit = widenedProduct(narrow<int16_t>(root), narrow<int16_t>(root)) + root;
    return narrow<int16_t>(root - (square > limit));
  }
};

// The same for any integers, times `scale`, a power of two; halves to the even one.
struct ScaledMagnitudeL2 {
  double scale;

  template <int N>
  VEK_INLINE auto operator()(const Lanes<int16_t, N>& x, const Lanes<int16_t, N>& y) const {
    const auto square = widenedProduct(x, x) + widenedProduct(y, y);
    // One sum does not fit; it is as good as the largest that does.
    return narrow<int16_t>(scaledRoot(square ^ (square < 0), scale));
  }
};

}  // namespace vek
