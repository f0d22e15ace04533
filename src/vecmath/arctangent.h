// The angle of the point (x, y) in floats: from -pi to pi, with the sign of y.
#pragma once

#include <cmath>

#include "vecmath/map_vec.h"

namespace vek {

template <Variant variant>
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
    if constexpr (variant == Variant::standard) {
      const auto even = polynomial(w, 0.0027187317609786987f, 0.041934505105018616f, 0.1061486303806305f,
                                   0.1999192088842392f, 1.0f);
      const auto odd = polynomial(w, -0.015573070384562016f, -0.07444412261247635f, -0.1419752836227417f,
                                  -0.3333304226398468f);
      return even + z * odd;
    } else {
      return polynomial(w, 0.15457193553447723f, 0.999775230884552f) +
             z * polynomial(w, -0.0435258150100708f, -0.3255053460597992f);
    }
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
      forLanes(others, result, [](float y, float x) { return (float)std::atan2((double)y, (double)x); }, y, x);
    return broadcast<4>(0);
  }
};

// One of five angles, those with the tangents 0, 1/2, 1, 2 and infinity, and the rest from there.
template <>
struct Arctangent<Variant::accurate> {
  VEK_INLINE static Floats value(const Floats& y, const Floats& x) {
    static constexpr float tangent[] = {0, 0.5f, 1, 2, 0};
    static constexpr float angleHead[] = {0, 0.46364760398864746f, 0.785398006439209f, 1.1071491241455078f,
                                          1.570796012878418f};
    static constexpr float angleTail[] = {0, 5.01215779991071e-09f, 1.569582082083798e-07f, -4.0635131881572306e-07f,
                                          3.139164164167596e-07f};
    const auto a = magnitude(y), b = magnitude(x);
    const auto steep = a > b * 2.6875f;
    const auto nearest = broadcast<4>(0) -
                         (steep + (a >= b * 1.75f) + (a >= b * 0.7200000286102295f) + (a >= b * 0.375f));
    const auto c = lookUp(tangent, nearest);
    const auto numerator = select(steep, b ^ broadcast<4>(-0.0f), a - c * b), denominator = select(steep, a, c * a + b);

    const auto t = toDouble(numerator) / toDouble(denominator);
    const auto exactHead = bitsAs<double>(bitsAs<uint64_t>(t) & broadcast<4>(0xFFFFFFFFE0000000));
    const auto head = toFloat(exactHead), z = head * head, w = z * z;
    const auto series = (w * -0.13994714617729187f + -0.33333146572113037f) +
                        (w * 0.08499748259782791f + 0.1998681277036667f) * z;
    const auto left = x < 0.0f;
    auto sum = toFloat(t - exactHead) + lookUp(angleTail, nearest);
    sum = sum + where(left, 1.279515686292143e-06f);  // pi is that much less than its head
    sum = head + (sum + z * series * head);
    sum = lookUp(angleHead, nearest) + sum;
    return ((sum | signOf(x)) + where(left, 3.1415939331054688f)) | signOf(y);
  }

  VEK_INLINE static Mask<float, 4> isSpecial(const Floats& y, const Floats& x) {
    return Arctangent<Variant::standard>::isSpecial(y, x);
  }
  VEK_INLINE static Group<int32_t> mend(const Floats& y, const Floats& x, const Mask<float, 4>& mask, Floats& result) {
    return Arctangent<Variant::standard>::mend(y, x, mask, result);
  }
};

}  // namespace vek
