// The angle of the point (x, y) in floats: from -pi to pi, with the sign of y.
#pragma once

#include "frame/c_math.h"
#include "vecmath/map_vec.h"

namespace vek {

struct Arctangent {
  static constexpr float pi = 3.1415927410125732f, halfPi = 1.5707963705062866f;

  VEK_INLINE static Floats value(const Floats& y, const Floats& x) {
    const auto a = magnitude(y), b = magnitude(x);
    const auto below = a < b;  // the angle of (b, a) is under 45 degrees
    const auto t = (min(a, b) ^ where(~below, -0.0f)) / max(a, b);
    return toQuadrant(t * series(t * t) + where(~below, halfPi), y, x);
  }

  // atan(t) / t, from z = t * t
  VEK_INLINE static Floats series(const Floats& z) {
    const auto w = z * z;
    const auto even = polynomial(w, 0.0027187317609786987f, 0.041934505105018616f, 0.1061486303806305f,
                                 0.1999192088842392f, 1.0f);
    const auto odd = polynomial(w, -0.015573070384562016f, -0.07444412261247635f, -0.1419752836227417f,
                                -0.3333304226398468f);
    return even + z * odd;
  }

  // From the first quadrant to that of (x, y).
  VEK_INLINE static Floats toQuadrant(const Floats& angle, const Floats& y, const Floats& x) {
    return ((angle | signOf(x)) + where(bitsAs<int32_t>(x) >> 31, pi)) | signOf(y);
  }

  // Where a magnitude is below 2^-125, or 2^123 and more.
  VEK_INLINE static Mask<float, 4> isSpecial(const Floats& y, const Floats& x) {
    // Moves the bits from 2^-125 on to the lowest integer, so that one comparison does for both ends.
    const auto moved = [](const Floats& a) { return bitsAs<int32_t>(magnitude(a)) + 0x7F000000; };
    return max(moved(y), moved(x)) >= (int32_t)0xFC000000;
  }

  VEK_INLINE static Group<int32_t> mend(const Floats& y, const Floats& x, const Mask<float, 4>& mask, Floats& result) {
    const auto a = magnitude(y), b = magnitude(x);
    const auto nan = (x != x) | (y != y), zero = ((a == 0.0f) | (b == 0.0f)) & ~nan;
    result = select(zero, toQuadrant(where(a > b, halfPi), y, x), result);
    result = select(nan, select(y != y, y + y, x + x), result);
    const auto others = mask & ~zero & ~nan;
    if (anySet(others))
      forLanes(others, result, [](float y, float x) { return (float)c_math::atan2((double)y, (double)x); }, y, x);
    return broadcast<4>(0);
  }
};

}  // namespace vek
