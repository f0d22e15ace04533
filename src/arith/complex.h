// Complex numbers in pairs of lanes. Their parts are computed in both lanes of a pair, which then takes the real part
// from one result and the imaginary part from the other.
#pragma once

#include "frame/lanes.h"

namespace vek {

template <class T, int N>
VEK_INLINE Lanes<T, N> realParts(const Lanes<T, N>& z) {
  return eachRegister<T>([](auto v) { return _mm_shuffle_epi32((__m128i)v, sizeof(T) == 4 ? 0xA0 : 0x44); }, z);
}
template <class T, int N>
VEK_INLINE Lanes<T, N> imaginaryParts(const Lanes<T, N>& z) {
  return eachRegister<T>([](auto v) { return _mm_shuffle_epi32((__m128i)v, sizeof(T) == 4 ? 0xF5 : 0xEE); }, z);
}
template <class T, int N>
VEK_INLINE Lanes<T, N> swapPairs(const Lanes<T, N>& z) {
  return eachRegister<T>([](auto v) { return _mm_shuffle_epi32((__m128i)v, sizeof(T) == 4 ? 0xB1 : 0x4E); }, z);
}
template <class T, int N>
VEK_INLINE Lanes<T, N> complex(const Lanes<T, N>& re, const Lanes<T, N>& im) {
  return eachRegister<T>([](auto r, auto i) {
    return _mm_blend_epi16((__m128i)r, (__m128i)i, sizeof(T) == 4 ? 0xCC : 0xF0);
  }, re, im);
}

}  // namespace vek
