// Exponentials of floats, to about 2e-7 of their value.
#pragma once

#include "vecmath/exponential.h"

namespace vek {

// Where the result is a normal float.
template <int N>
VEK_INLINE Lanes<float, N> plainExponential(const Lanes<float, N>& x) {
  // x = n * ln 2 + r, with n as an integer in the low bits of `shifted`.
  constexpr float shifter = 0x1.8p23f;
  const auto shifted = x * 1.4426950216293335f + shifter, n = shifted - shifter;
  const auto r = (x - n * 0.693145751953125f) - n * 1.428606765330187e-06f;
  const auto p = polynomial(r, 0.008291719481348991f, 0.041873522102832794f, 0.16667431592941284f, 0.4999939203262329f,
                            0.9999998807907104f, 1.0f);
  return bitsAs<float>(bitsAs<int32_t>(p) + (bitsAs<int32_t>(shifted) << 23));
}

VEK_INLINE Lanes<float, 4> exponential(const Lanes<float, 4>& x) {
  auto result = plainExponential(x);
  const auto isSpecial = Exponential::isSpecial(x);
  if (anySet(isSpecial)) [[unlikely]] Exponential::mendBySeries(x, isSpecial, result);
  return result;
}

}  // namespace vek
