// Square roots that tell whether a number was negative, and scaled ones of integers.
#pragma once

#include "frame/rows.h"

namespace vek {

template <class Layout, class T>
struct Root {
  SeenInColours<Layout, T> negative;

  template <int N>
  VEK_INLINE auto operator()(const Lanes<T, N>& x) {
    negative.template note<N>(x < 0);
    return squareRoot(x);
  }
};

// round(sqrt(x) * factor), for numbers that are not negative. Precision is float or double.
template <class Precision, int N>
VEK_INLINE Lanes<int32_t, N> scaledRoot(const Lanes<int32_t, N>& x, Precision factor) {
  constexpr int nearest = _MM_FROUND_TO_NEAREST_INT | _MM_FROUND_NO_EXC;
  return eachRegister<int32_t>([=](auto v) {
    const auto wide = (__m128i)v;
    if constexpr (std::is_same_v<Precision, float>) {
      const auto scaled = _mm_mul_ps(_mm_sqrt_ps(_mm_cvtepi32_ps(wide)), _mm_set1_ps(factor));
      return _mm_cvttps_epi32(_mm_round_ps(scaled, nearest));
    } else {
      const auto half = [=](__m128i two) {
        const auto scaled = _mm_mul_pd(_mm_sqrt_pd(_mm_cvtepi32_pd(two)), _mm_set1_pd(factor));
        return _mm_cvttpd_epi32(_mm_min_pd(_mm_round_pd(scaled, nearest), _mm_set1_pd(INT32_MAX)));
      };
      return _mm_unpacklo_epi64(half(wide), half(_mm_unpackhi_epi64(wide, wide)));
    }
  }, x);
}

}  // namespace vek
