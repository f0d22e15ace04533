// Exponentials of four floats, to about 2e-7 of their value.
#pragma once

#include <cmath>

#include "frame/lanes.h"

namespace vek {

// x = n * ln 2 + rest, with n as an integer in the low bits of `shifted`.
template <class F>
struct ExponentialParts {
  F shifted, rest;

  VEK_INLINE explicit ExponentialParts(const F& x) {
    constexpr float shifter = 0x1.8p23f;
    shifted = x * 1.4426950216293335f + shifter;
    const F n = shifted - shifter;
    rest = (x - n * 0.693145751953125f) - n * 1.428606765330187e-06f;
  }
};

// Beyond this magnitude results may not be normal floats.
inline constexpr float largestPlainExponent = 87.33654022216797f;

// For any exponent.
[[gnu::noinline]] inline float exponentialOf(float x) {
  if (std::isnan(x)) return x * x;
  if (std::isinf(x)) return x > 0 ? x : 0;
  if (x > 88.72283172607422f) return x * std::numeric_limits<float>::max();
  if (x < -103.97207641601562f) return 0;
  const ExponentialParts<float> parts(x);
  const float r = parts.rest;
  const float c[] = {1.0000001192092896f, 1.0000001192092896f,   0.49998870491981506f,
                     0.166663259267807f,  0.041917525231838226f, 0.008381112478673458f};
  const float p = c[0] + r * (c[1] + r * (c[2] + r * (c[3] + r * (c[4] + r * c[5]))));
  const int n = (int16_t)std::bit_cast<uint32_t>(parts.shifted);
  const auto powerOfTwo = [](int exponent) { return std::bit_cast<float>((exponent + 127) << 23); };
  // In two steps where the power alone does not fit; only the last one rounds.
  if (x < -largestPlainExponent) return p * powerOfTwo(n + 60) * 0x1p-60f;
  if (n > 127) return p * powerOfTwo(127) * 2;
  return p * powerOfTwo(n);
}

[[gnu::noinline]] inline Lanes<float, 4> withAnyExponents(Lanes<float, 4> x, Lanes<float, 4> plain) {
  float exponents[4], results[4];
  store(exponents, x);
  store(results, plain);
  for (int i = 0; i < 4; ++i)
    if (!(std::abs(exponents[i]) <= largestPlainExponent)) results[i] = exponentialOf(exponents[i]);
  return load<4>(results);
}

// For exponents no larger than the largest plain one.
template <int N>
VEK_INLINE Lanes<float, N> plainExponential(const Lanes<float, N>& x) {
  const ExponentialParts<Lanes<float, N>> parts(x);
  const auto& r = parts.rest;
  const auto p = ((((r * 0.008291719481348991f + 0.041873522102832794f) * r + 0.16667431592941284f) * r +
                   0.4999939203262329f) * r + 0.9999998807907104f) * r + 1.0f;
  return bitsAs<float>(bitsAs<int32_t>(p) + (bitsAs<int32_t>(parts.shifted) << 23));
}

VEK_INLINE Lanes<float, 4> exponential(const Lanes<float, 4>& x) {
  const auto result = plainExponential(x);
  const auto isPlain = magnitude(x) <= largestPlainExponent;
  if (anySet(~isPlain)) [[unlikely]] return withAnyExponents(x, result);
  return result;
}

}  // namespace vek
