// Complex numbers by their magnitude and phase: the operations, on lanes.
#pragma once

#include "frame/complex.h"

namespace vek {

struct Magnitude {
  template <int N>
  VEK_INLINE auto operator()(const Complex<N>& z) const {
    return squareRoot(z.re * z.re + z.im * z.im);
  }
};

// The angle from -pi to pi; where both parts are zero, that of their signs.
struct Phase {
  template <int N>
  VEK_INLINE auto operator()(const Complex<N>& z) const {
    // Magnitudes compared as integers: a NaN is the larger one.
    const auto x = bitsAs<uint32_t>(magnitude(z.re)), y = bitsAs<uint32_t>(magnitude(z.im));
    const auto steep = bitsAs<int32_t>(y) > bitsAs<int32_t>(x);
    auto larger = max(x, y), smaller = min(x, y);

    constexpr uint32_t infinity = 0x7F800000;
    if (anySet(larger - 1 >= infinity - 1)) [[unlikely]] {  // or zero
      const auto one = bitsAs<uint32_t>(broadcast<N>(1.0f)), zero = broadcast<N>(0u);
      const auto infinite = larger == infinity;
      smaller = select(infinite, select(smaller == larger, one, zero), smaller);
      larger = select(infinite | (larger == 0), one, larger);
    }
    const auto t = bitsAs<float>(smaller) / bitsAs<float>(larger), t2 = t * t;
    const auto numerator = t * polynomial(t2, 0.00856118929f, 0.280504555f, 1.12023401f, 1.0f);
    const auto angle = numerator / polynomial(t2, 0.0490175895f, 0.565030992f, 1.45356715f, 1.0f);

    // Each difference is a distance, so that its sign does not matter.
    const auto fromXAxis = magnitude(where(steep, 1.57079637f) - angle);
    const auto left = bitsAs<int32_t>(z.re) >> 31;
    return magnitude(where(left, 3.14159274f) - fromXAxis) | signOf(z.im);
  }
};

// x - n * pi, with pi in five parts.
template <int N>
VEK_INLINE auto lessHalfTurns(const Lanes<float, N>& x, const Lanes<float, N>& n) {
  return ((((x - n * 3.140625f) - n * 0.000967502594f) - n * 1.50990672e-07f) - n * 5.1159077e-12f) -
         n * 1.07806051e-14f;
}
// The sine, from -pi/2 to pi/2.
template <int N>
VEK_INLINE auto sineNearZero(const Lanes<float, N>& x) {
  const auto x2 = x * x;
  return x + polynomial(x2, 2.6300338e-06f, -0.000198206646f, 0.00833321549f, -0.166666657f) * (x2 * x);
}

// An angle by its half turns: how many to the nearest one, and how many whole ones lie between it and zero.
template <int N>
struct HalfTurns {
  Lanes<float, N> nearest, whole;

  VEK_INLINE explicit HalfTurns(const Lanes<float, N>& angle) {
    const auto turns = angle * 0.318309873f;
    nearest = toWhole<_MM_FROUND_TO_NEAREST_INT>(turns);
    whole = toFloat(truncateToInt(turns));
  }
  // The sign of the angle's cosine, and of its sine beside that of the rest.
  VEK_INLINE auto flip() const { return bitsAs<float>(truncateToInt(nearest) << 31); }
};

struct FromPolar {
  template <int N>
  VEK_INLINE Complex<N> operator()(const Lanes<float, N>& length, Lanes<float, N> angle) const {
    // From here on, floats are more than half a turn apart, and what is left of an angle may lie so far beside the
    // polynomial's range that lengths would explode. Such angles count as 0.
    if (const auto tooLarge = magnitude(angle) >= 0x1p25f; anySet(tooLarge)) [[unlikely]]
      angle = angle & ~bitsAs<float>(tooLarge);
    const HalfTurns<N> turns(angle);
    const auto sine = sineNearZero(lessHalfTurns(angle, turns.nearest));
    // The sine from the cosine's zero on. Callers know it with the nearest half turn's sign, which is a guess close to
    // the zero.
    const auto fromZero = lessHalfTurns(magnitude(angle), magnitude(turns.whole) + 0.5f);
    const auto cosine = sineNearZero(magnitude(fromZero));
    return {length * (cosine ^ turns.flip()), length * (sine ^ turns.flip())};
  }
};

}  // namespace vek
