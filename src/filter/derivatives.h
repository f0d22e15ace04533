// Derivatives of an image: a difference along one direction, smoothed along the other. Each function combines three or
// five neighbours; for floats their order is part of the result.
#pragma once

#include "filter/separable.h"

namespace vek {

// Weights 1, 2, 1 and 1, 4, 6, 4, 1.
struct Smooth {
  VEK_INLINE auto operator()(auto a, auto b, auto c) const { return (a + c) + times<2>(b); }
  VEK_INLINE auto operator()(auto a, auto b, auto c, auto d, auto e) const {
    return ((a + e) + times<6>(c)) + times<4>(b + d);
  }
};

// Weights 3, 10, 3.
struct SmoothScharr {
  VEK_INLINE auto operator()(auto a, auto b, auto c) const { return times<10>(b) + times<3>(a + c); }
};

struct Sum {
  VEK_INLINE auto operator()(const auto&... x) const { return (... + x); }
};

// Later minus earlier, and the other way round.
struct Rise {
  VEK_INLINE auto operator()(auto a, auto, auto c) const { return c - a; }
  VEK_INLINE auto operator()(auto a, auto b, auto, auto d, auto e) const { return (e - a) + times<2>(d - b); }
};
struct Fall {
  VEK_INLINE auto operator()(auto a, auto b, auto c) const { return Rise()(c, b, a); }
  VEK_INLINE auto operator()(auto a, auto b, auto c, auto d, auto e) const { return Rise()(e, d, c, b, a); }
};

// The second derivative.
struct Bend {
  VEK_INLINE auto operator()(auto a, auto b, auto c) const { return (a + c) - times<2>(b); }
  VEK_INLINE auto operator()(auto a, auto, auto c, auto, auto e) const { return (a + e) - times<2>(c); }
};

}  // namespace vek
