// The natural logarithm of floats.
#pragma once

#include "frame/c_math.h"
#include "vecmath/map_vec.h"

namespace vek {

struct Logarithm {
  template <int N>
  VEK_INLINE static Lanes<float, N> value(const Lanes<float, N>& x) {
    const auto [e, f] = partsOf(x);
    const auto series = polynomial(f, -0.15177205f, 0.16964881f, -0.16462457f, 0.19822504f, -0.25004664f, 0.33336565f,
                                   -0.5f);  // (ln(1 + f) - f) / f^2
    return (f + series * f * f) + e * 0.6931472f;
  }

  // x = 2^e * (1 + f) with 1 + f from 2/3 to 4/3, both straight from its bits.
  template <int N>
  struct Parts {
    Lanes<float, N> e, f;
  };
  template <int N>
  VEK_INLINE static Parts<N> partsOf(const Lanes<float, N>& x) {
    constexpr int32_t twoThirds = 0x3F2AAAAB;
    const auto bits = bitsAs<int32_t>(x) - twoThirds;
    return {toFloat(bits >> 23), bitsAs<float>((bits & broadcast<N>(0x007FFFFF)) + twoThirds) - 1.0f};
  }

  // All but the positive normal numbers.
  template <int N>
  VEK_INLINE static Mask<float, N> isSpecial(const Lanes<float, N>& x) {
    return bitsAs<int32_t>(x) + 0x00800000 < 0x01000000;
  }

  VEK_INLINE static Group<int32_t> mend(const Floats& x, const Mask<float, 4>& mask, Floats& y) {
    const auto zero = x == 0.0f, negative = x < 0.0f, subnormal = (x > 0.0f) & (x < 0x1p-126f);
    auto special = x * x;  // infinity, and a NaN that stays one
    special = select(zero, broadcast<4>(-std::numeric_limits<float>::infinity()), special);
    special = select(negative, broadcast<4>(std::bit_cast<float>(0xFFC00000)), special);
    if (anySet(subnormal)) forLanes(subnormal, special, [](float a) { return (float)c_math::log((double)a); }, x);
    y = select(mask, special, y);
    return where(zero, vecMathErrorSingularity) | where(negative, vecMathErrorDomain);
  }
};

}  // namespace vek
