// Complex numbers in lanes, in one of two forms: their parts side by side, or apart.
#pragma once

#include "frame/image.h"
#include "frame/lane_moves.h"
#include "vek/types.h"

namespace vek {

// --- Parts side by side -----------------------------------------------------------------------------------------
// They are computed in both lanes of a pair, which then takes the real part from one result and the imaginary part from
// the other.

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

// --- Parts apart, one number in each lane -------------------------------------------------------------------------

template <int N>
struct Complex {
  Lanes<float, N> re, im;

  // With `exchanged`, real and imaginary parts take each other's place.
  template <bool exchanged = false>
  VEK_INLINE static Complex load(const float* from) {
    return {vek::load<N>(from + (exchanged ? N : 0)), vek::load<N>(from + (exchanged ? 0 : N))};
  }
  template <bool exchanged = false>
  VEK_INLINE void store(float* to) const {
    vek::store(to + (exchanged ? N : 0), re);
    vek::store(to + (exchanged ? 0 : N), im);
  }
};

template <int N>
VEK_INLINE Complex<N> operator+(const Complex<N>& a, const Complex<N>& b) { return {a.re + b.re, a.im + b.im}; }
template <int N>
VEK_INLINE Complex<N> operator-(const Complex<N>& a, const Complex<N>& b) { return {a.re - b.re, a.im - b.im}; }
template <int N>
VEK_INLINE Complex<N> operator*(const Complex<N>& a, float b) { return {a.re * b, a.im * b}; }
// Times -i, and the conjugate.
template <int N>
VEK_INLINE Complex<N> turned(const Complex<N>& a) { return {a.im, a.re ^ -0.0f}; }
template <int N>
VEK_INLINE Complex<N> conjugate(const Complex<N>& a) { return {a.re, a.im ^ -0.0f}; }

template <int N>
VEK_INLINE Complex<N> multiply(const Complex<N>& a, const Complex<N>& b) {
  return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
}
template <int N>
VEK_INLINE Complex<N> multiplyConjugate(const Complex<N>& a, const Complex<N>& b) {
  return {a.re * b.re + a.im * b.im, a.im * b.re - a.re * b.im};
}

struct ComplexProduct {
  VEK_INLINE auto operator()(const auto& a, const auto& b) const { return multiply(a, b); }
};

// As elements of the row drivers, which get and give them in this form.
struct Complex32f {
  float re, im;
};
inline Image<const Complex32f> complexImage(const Vek32fc* data, ptrdiff_t stride) {
  return {reinterpret_cast<const Complex32f*>(data), stride};
}
inline Image<Complex32f> complexImage(Vek32fc* data, ptrdiff_t stride) {
  return {reinterpret_cast<Complex32f*>(data), stride};
}

template <int N>
VEK_INLINE Complex<N> load(const Complex32f* from) {
  static_assert(N == 4);
  const auto z = load<8>(reinterpret_cast<const float*>(from));
  return {evenLanes(z), oddLanes(z)};
}
template <class Layout>
VEK_INLINE void storePixels(Complex32f* to, const Complex<4>& z) {
  store(reinterpret_cast<float*>(to), interleaved(z.re, z.im));
}

}  // namespace vek
