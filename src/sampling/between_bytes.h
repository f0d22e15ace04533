// Linear interpolation between bytes, eight at a time. The weight of the second of two values, in units of 1/16384, is
// kept as its double below 0, which 16 bits hold even for the whole, and multiplied with the first less the second.
#pragma once

#include "frame/lanes.h"

namespace vek {

constexpr int16_t byteWeight(double fraction) { return (int16_t)(-2 * (int32_t)(fraction * 16384 + 1e-7)); }

// From pairs of bytes, in units of 1/unit, halves up.
template <int unit>
VEK_INLINE __m128i betweenBytes(__m128i pairs, __m128i weights) {
  const __m128i first = _mm_maddubs_epi16(pairs, _mm_set1_epi16(unit));
  const __m128i difference = _mm_maddubs_epi16(pairs, _mm_set1_epi16(unit - (unit << 8)));  // bytes unit and -unit
  return _mm_add_epi16(first, _mm_mulhrs_epi16(difference, weights));
}

// Between two rows of values that are in units of 1/64: whole ones, halves up.
template <int N>
VEK_INLINE Lanes<int16_t, N> betweenRows(const Lanes<int16_t, N>& a, const Lanes<int16_t, N>& b, int16_t weight) {
  const __m128i w = _mm_set1_epi16(weight);
  const auto difference = a - b;
  return (a + eachRegister<int16_t>([=](auto x) { return _mm_mulhi_epi16((__m128i)x, w); }, difference + difference) +
          32) >> 6;
}

}  // namespace vek
