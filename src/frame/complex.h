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

// a * b, and a times the conjugate of b: four rounded products, then one rounded sum for each part.
template <class T, int N>
VEK_INLINE Lanes<T, N> addCrossed(const Lanes<T, N>& straight, const Lanes<T, N>& crossed) {
  return eachRegister<T>([](auto s, auto c) {
    if constexpr (sizeof(T) == 4) return _mm_addsub_ps((__m128)s, (__m128)c);
    else return _mm_addsub_pd((__m128d)s, (__m128d)c);
  }, straight, crossed);
}
template <class T, int N>
VEK_INLINE Lanes<T, N> multiply(const Lanes<T, N>& a, const Lanes<T, N>& b) {
  return addCrossed(realParts(a) * b, imaginaryParts(a) * swapPairs(b));
}
template <class T, int N>
VEK_INLINE Lanes<T, N> multiplyConjugate(const Lanes<T, N>& a, const Lanes<T, N>& b) {
  return addCrossed(a * realParts(b), (swapPairs(a) * imaginaryParts(b)) ^ (T)-0.0);
}

// A complex number in each lane, its parts apart; the products are the same.
template <class T, int N>
struct Parted {
  Lanes<T, N> re, im;
};
template <class T, int N>
VEK_INLINE Parted<T, N> multiply(const Parted<T, N>& a, const Parted<T, N>& b) {
  return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
}
template <class T, int N>
VEK_INLINE Parted<T, N> multiplyConjugate(const Parted<T, N>& a, const Parted<T, N>& b) {
  return {a.re * b.re + a.im * b.im, a.im * b.re - a.re * b.im};
}

}  // namespace vek
