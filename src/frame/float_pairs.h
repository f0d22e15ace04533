// Pairs of neighbouring floats, and sums of the floats in a register.
#pragma once

#include "frame/lanes.h"

namespace vek {

// The two floats at each of two places.
VEK_INLINE __m128 loadPairs(const float* a, const float* b) {
  return _mm_loadh_pi((__m128)load<2>(a).v, reinterpret_cast<const __m64*>(b));
}

VEK_INLINE void storePairs(__m128 pairs, float* a, float* b) {
  _mm_storel_pi(reinterpret_cast<__m64*>(a), pairs);
  _mm_storeh_pi(reinterpret_cast<__m64*>(b), pairs);
}

// a0 + a1, a2 + a3, b0 + b1, b2 + b3: what one instruction does in twice the time.
VEK_INLINE __m128 sumPairs(__m128 a, __m128 b) {
  return _mm_add_ps(_mm_shuffle_ps(a, b, 0x88), _mm_shuffle_ps(a, b, 0xDD));
}

// a0 + a1, b0 + b1.
VEK_INLINE Lanes<double, 2> sumPairs(const Lanes<double, 2>& a, const Lanes<double, 2>& b) {
  return {_mm_add_pd(_mm_unpacklo_pd(a.v, b.v), _mm_unpackhi_pd(a.v, b.v))};
}

// a0 + a2, a1 + a3, b0 + b2, b1 + b3.
VEK_INLINE __m128 sumHalves(__m128 a, __m128 b) { return _mm_add_ps(_mm_movelh_ps(a, b), _mm_movehl_ps(b, a)); }

// (a0 + a2) + (a1 + a3), in the first lane.
VEK_INLINE __m128 sumOfFour(__m128 a) {
  const __m128 halves = _mm_add_ps(a, _mm_movehl_ps(a, a));
  return _mm_add_ss(halves, _mm_shuffle_ps(halves, halves, 1));
}

}  // namespace vek
