// Elements that change places within registers and between them; single pixels; masks as bits.
#pragma once

#include "frame/lanes.h"

namespace vek {

// One lane in all of them, by an instruction that needs no copy of its source. Lanes have 32 bits, here and below.
template <int k, class T>
VEK_INLINE Lanes<T, 4> lane(const Lanes<T, 4>& x) {
  return {(Vector<T>)_mm_shuffle_epi32((__m128i)x.v, k * 0x55)};
}

// The second lane comes first, and the first one last.
template <class T>
VEK_INLINE Lanes<T, 4> rotated(const Lanes<T, 4>& x) {
  return {(Vector<T>)_mm_shuffle_epi32((__m128i)x.v, 0x39)};
}

// The last lane comes first.
template <class T>
VEK_INLINE Lanes<T, 4> reversed(const Lanes<T, 4>& x) {
  return {(Vector<T>)_mm_shuffle_epi32((__m128i)x.v, 0x1B)};
}

// Four lanes of two registers side by side, from the k-th on.
template <int k, class T>
VEK_INLINE Lanes<T, 4> lanesFrom(const Lanes<T, 4>& a, const Lanes<T, 4>& b) {
  if constexpr (std::is_same_v<T, float> && k == 2) return {_mm_shuffle_ps(a.v, b.v, _MM_SHUFFLE(1, 0, 3, 2))};
  else return {(Vector<T>)_mm_alignr_epi8((__m128i)b.v, (__m128i)a.v, 4 * k)};
}

// The first ones and the second ones of pairs side by side, and the pairs again.
template <class T>
VEK_INLINE Lanes<T, 4> evenLanes(const Lanes<T, 8>& x) {
  return {(Vector<T>)_mm_shuffle_ps((__m128)x.lo.v, (__m128)x.hi.v, 0x88)};
}
template <class T>
VEK_INLINE Lanes<T, 4> oddLanes(const Lanes<T, 8>& x) {
  return {(Vector<T>)_mm_shuffle_ps((__m128)x.lo.v, (__m128)x.hi.v, 0xDD)};
}
template <class T>
VEK_INLINE Lanes<T, 8> interleaved(const Lanes<T, 4>& even, const Lanes<T, 4>& odd) {
  return {{(Vector<T>)_mm_unpacklo_ps((__m128)even.v, (__m128)odd.v)},
          {(Vector<T>)_mm_unpackhi_ps((__m128)even.v, (__m128)odd.v)}};
}

// Registers of pixels with three channels, as a register of each channel; and back.
VEK_INLINE void separate(const float* pixels, Lanes<float, 4> (&channels)[3]) {
  const __m128 a = load<4>(pixels).v, b = load<4>(pixels + 4).v, c = load<4>(pixels + 8).v;
  const __m128 ab = _mm_shuffle_ps(a, b, _MM_SHUFFLE(1, 0, 2, 1));  // channels 1 and 2 of pixel 0, then of pixel 1
  const __m128 bc = _mm_shuffle_ps(b, c, _MM_SHUFFLE(2, 1, 3, 2));  // channels 0 and 1 of pixel 2, then of pixel 3
  channels[0] = {_mm_shuffle_ps(a, bc, _MM_SHUFFLE(2, 0, 3, 0))};
  channels[1] = {_mm_shuffle_ps(ab, bc, _MM_SHUFFLE(3, 1, 2, 0))};
  channels[2] = {_mm_shuffle_ps(ab, c, _MM_SHUFFLE(3, 0, 3, 1))};
}
VEK_INLINE void unite(const Lanes<float, 4> (&channels)[3], float* pixels) {
  const __m128 a = channels[0].v, b = channels[1].v, c = channels[2].v;
  const __m128 low = _mm_unpacklo_ps(a, b), high = _mm_unpackhi_ps(a, b);  // a0 b0 a1 b1, a2 b2 a3 b3
  const __m128 c0a1 = _mm_shuffle_ps(c, a, _MM_SHUFFLE(1, 1, 0, 0));
  const __m128 b1c1 = _mm_shuffle_ps(b, c, _MM_SHUFFLE(1, 1, 1, 1));
  const __m128 c2a3 = _mm_shuffle_ps(c, a, _MM_SHUFFLE(3, 3, 2, 2));
  const __m128 b3c3 = _mm_shuffle_ps(b, c, _MM_SHUFFLE(3, 3, 3, 3));
  store(pixels, Lanes<float, 4>{_mm_shuffle_ps(low, c0a1, _MM_SHUFFLE(2, 0, 1, 0))});
  store(pixels + 4, Lanes<float, 4>{_mm_shuffle_ps(b1c1, high, _MM_SHUFFLE(1, 0, 2, 0))});
  store(pixels + 8, Lanes<float, 4>{_mm_shuffle_ps(c2a3, b3c3, _MM_SHUFFLE(2, 0, 2, 0))});
}
VEK_INLINE void separate(const int16_t* pixels, Lanes<int16_t, 8> (&channels)[3]) {
  const __m128i a = readRegister(pixels), b = readRegister(pixels + 8), c = readRegister(pixels + 16);
  // In each place, one of the three has the channel.
  const __m128i first = _mm_blend_epi16(_mm_blend_epi16(a, b, 0x92), c, 0x24);
  const __m128i second = _mm_blend_epi16(_mm_blend_epi16(a, b, 0x24), c, 0x49);
  const __m128i third = _mm_blend_epi16(_mm_blend_epi16(a, b, 0x49), c, 0x92);
  const auto ordered = [](__m128i x, __m128i order) { return (Vector<int16_t>)_mm_shuffle_epi8(x, order); };
  channels[0] = {ordered(first, _mm_setr_epi8(0, 1, 6, 7, 12, 13, 2, 3, 8, 9, 14, 15, 4, 5, 10, 11))};
  channels[1] = {ordered(second, _mm_setr_epi8(2, 3, 8, 9, 14, 15, 4, 5, 10, 11, 0, 1, 6, 7, 12, 13))};
  channels[2] = {ordered(third, _mm_setr_epi8(4, 5, 10, 11, 0, 1, 6, 7, 12, 13, 2, 3, 8, 9, 14, 15))};
}

// Four registers of four lanes of 32 bits, as rows that become columns. Integers and floats each have instructions of
// their own, and lose time in the others'.
VEK_INLINE void transpose(Lanes<float, 4>* rows) {
  _MM_TRANSPOSE4_PS(rows[0].v, rows[1].v, rows[2].v, rows[3].v);
}
VEK_INLINE void transpose(__m128i* rows) {
  const __m128i a = _mm_unpacklo_epi32(rows[0], rows[1]), b = _mm_unpacklo_epi32(rows[2], rows[3]);
  const __m128i c = _mm_unpackhi_epi32(rows[0], rows[1]), d = _mm_unpackhi_epi32(rows[2], rows[3]);
  rows[0] = _mm_unpacklo_epi64(a, b);
  rows[1] = _mm_unpackhi_epi64(a, b);
  rows[2] = _mm_unpacklo_epi64(c, d);
  rows[3] = _mm_unpackhi_epi64(c, d);
}

// A register of each of four rows, as floats whose elements take turns: a0, b0, c0, d0, a1 and so on.
template <class T>
VEK_INLINE void storeInTurn(const T* a, const T* b, const T* c, const T* d, float* to) {
  if constexpr (std::is_same_v<T, float>) {
    Lanes<float, 4> pixels[] = {load<4>(a), load<4>(b), load<4>(c), load<4>(d)};
    transpose(pixels);
    VEK_UNROLL
    for (int i = 0; i < 4; ++i) store(to + 4 * i, pixels[i]);
  } else {
    constexpr int N = 16 / sizeof(T);
    const auto storeHalf = [](float* to, __m128i ab, __m128i cd) __attribute__((always_inline)) {
      const auto four = [](__m128i x) __attribute__((always_inline)) { return toFloat(Lanes<T, N>{(Vector<T>)x}); };
      store(to, four(sizeof(T) == 1 ? _mm_unpacklo_epi16(ab, cd) : _mm_unpacklo_epi32(ab, cd)));
      store(to + N, four(sizeof(T) == 1 ? _mm_unpackhi_epi16(ab, cd) : _mm_unpackhi_epi32(ab, cd)));
    };
    const __m128i w = readRegister(a), x = readRegister(b), y = readRegister(c), z = readRegister(d);
    if constexpr (sizeof(T) == 1) {
      storeHalf(to, _mm_unpacklo_epi8(w, x), _mm_unpacklo_epi8(y, z));
      storeHalf(to + 2 * N, _mm_unpackhi_epi8(w, x), _mm_unpackhi_epi8(y, z));
    } else {
      storeHalf(to, _mm_unpacklo_epi16(w, x), _mm_unpacklo_epi16(y, z));
      storeHalf(to + 2 * N, _mm_unpackhi_epi16(w, x), _mm_unpackhi_epi16(y, z));
    }
  }
}

// The first lanes of four registers.
VEK_INLINE __m128i firstLanes(__m128i a, __m128i b, __m128i c, __m128i d) {
  return _mm_unpacklo_epi64(_mm_unpacklo_epi32(a, b), _mm_unpacklo_epi32(c, d));
}

// A pixel of up to 16 bytes, and nothing beside it.
template <int size>
VEK_INLINE __m128i readPixel(const void* from) {
  const auto at = [=]<class T>(T value, int offset) {
    std::memcpy(&value, static_cast<const uint8_t*>(from) + offset, sizeof(T));
    return value;
  };
  if constexpr (size == 1) return _mm_cvtsi32_si128(at(uint8_t(), 0));
  else if constexpr (size == 2) return _mm_cvtsi32_si128(at(uint16_t(), 0));
  else if constexpr (size == 3) return _mm_cvtsi32_si128(at(uint16_t(), 0) | at(uint8_t(), 2) << 16);
  else if constexpr (size == 4) return _mm_cvtsi32_si128(at(int32_t(), 0));
  else if constexpr (size == 6) return _mm_insert_epi16(readPixel<4>(from), at(uint16_t(), 4), 2);
  else if constexpr (size == 8) return _mm_loadl_epi64((const __m128i*)from);
  else if constexpr (size == 12) return _mm_insert_epi32(readPixel<8>(from), at(int32_t(), 8), 2);
  else { static_assert(size == 16); return readRegister(from); }
}

// The two integers at each of two places. For floats: float_pairs.h.
template <class T>
  requires std::is_integral_v<T>
VEK_INLINE Lanes<T, 4> loadPairs(const T* a, const T* b) {
  const __m128i x = readPixel<2 * sizeof(T)>(a), y = readPixel<2 * sizeof(T)>(b);
  return {(Vector<T>)(sizeof(T) == 1 ? _mm_unpacklo_epi16(x, y) : _mm_unpacklo_epi32(x, y))};
}

// Four pixels of three bytes get a fourth one, which is 0, or lose it.
VEK_INLINE __m128i threeToFourBytes(__m128i pixels) {
  return _mm_shuffle_epi8(pixels, _mm_setr_epi8(0, 1, 2, -1, 3, 4, 5, -1, 6, 7, 8, -1, 9, 10, 11, -1));
}
VEK_INLINE __m128i fourToThreeBytes(__m128i pixels) {
  return _mm_shuffle_epi8(pixels, _mm_setr_epi8(0, 1, 2, 4, 5, 6, 8, 9, 10, 12, 13, 14, -1, -1, -1, -1));
}
// The first six of each eight bytes.
VEK_INLINE __m128i eightToSixBytes(__m128i pixels) {
  return _mm_shuffle_epi8(pixels, _mm_setr_epi8(0, 1, 2, 3, 4, 5, 8, 9, 10, 11, 12, 13, -1, -1, -1, -1));
}

// A register from this byte of `first` on, and the rest from `next`.
template <int byte, class T, int N>
VEK_INLINE Lanes<T, N> joinedAt(const Lanes<T, N>& first, const Lanes<T, N>& next) {
  return {(Vector<T>)_mm_alignr_epi8((__m128i)next.v, (__m128i)first.v, byte)};
}

// A mask as a number: lane i is bit i.
template <class T, int N>
VEK_INLINE uint32_t laneBits(const Lanes<T, N>& mask) {
  if constexpr (!oneRegister<T, N>) {
    if constexpr (sizeof(T) == 4) return laneBits(narrow<int16_t>(mask));
    else if constexpr (sizeof(T) == 2) return laneBits(narrow<int8_t>(mask));
    else return laneBits(mask.lo) | laneBits(mask.hi) << N / 2;
  } else {
    const auto x = (__m128i)mask.v;
    uint32_t bits;
    if constexpr (sizeof(T) == 8) bits = _mm_movemask_pd((__m128d)x);
    else if constexpr (sizeof(T) == 4) bits = _mm_movemask_ps((__m128)x);
    else if constexpr (sizeof(T) == 2) bits = _mm_movemask_epi8(_mm_packs_epi16(x, _mm_setzero_si128()));
    else bits = _mm_movemask_epi8(x);
    return N * sizeof(T) == 16 ? bits : bits & ((1u << N) - 1);
  }
}

}  // namespace vek
