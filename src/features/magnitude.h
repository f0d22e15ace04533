// The length of gradients, from their components.
#pragma once

#include <cmath>

#include "frame/fp_control.h"
#include "frame/rows.h"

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

// dst = the magnitudes of any integers times 2 to the power of -scaleShift, halves to the even one, at most 32767.
inline void magnitudeL2Scaled(const int16_t* x, const int16_t* y, int16_t* dst, size_t n, int32_t scaleShift) {
  const double scale = std::ldexp(1.0, -std::clamp(scaleShift, -64, 64));
  const auto scaled = [=](const auto& a, const auto& b) {
    // The one sum that does not fit is 2 to the power of 31 with the wrong sign.
    const auto square = magnitude(toDouble(widenedProduct(a, a) + widenedProduct(b, b)));
    return narrow<int16_t>(roundToInt(min(squareRoot(square) * scale, 32767.0)));
  };
  const HiddenExceptions nearest(roundToNearest);
  mapRow<C1, 4>(scaled, dst, n, RowSource<int16_t>{x}, RowSource<int16_t>{y});
}

}  // namespace vek
