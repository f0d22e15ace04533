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

// The first ones and the second ones of pairs side by side, and the pairs again, those of smaller lanes too.
template <class T>
VEK_INLINE Lanes<T, 4> evenLanes(const Lanes<T, 8>& x) {
  return {(Vector<T>)_mm_shuffle_ps((__m128)x.lo.v, (__m128)x.hi.v, 0x88)};
}
template <class T>
VEK_INLINE Lanes<T, 4> oddLanes(const Lanes<T, 8>& x) {
  return {(Vector<T>)_mm_shuffle_ps((__m128)x.lo.v, (__m128)x.hi.v, 0xDD)};
}
template <class T, int N>
VEK_INLINE Lanes<T, 2 * N> interleaved(const Lanes<T, N>& even, const Lanes<T, N>& odd) {
  static_assert(sizeof(T) <= 4 && N * sizeof(T) == 16);
  const auto a = (__m128i)even.v, b = (__m128i)odd.v;
  if constexpr (sizeof(T) == 1)
    return {{(Vector<T>)_mm_unpacklo_epi8(a, b)}, {(Vector<T>)_mm_unpackhi_epi8(a, b)}};
  else if constexpr (sizeof(T) == 2)
    return {{(Vector<T>)_mm_unpacklo_epi16(a, b)}, {(Vector<T>)_mm_unpackhi_epi16(a, b)}};
  else
    return {{(Vector<T>)_mm_unpacklo_ps((__m128)a, (__m128)b)}, {(Vector<T>)_mm_unpackhi_ps((__m128)a, (__m128)b)}};
}

// Four registers of four lanes of 32 bits, as rows that become columns. Integers and floats each have instructions of
// their own, and lose time in the others'.
VEK_INLINE void transpose(Lanes<float, 4>* rows) {
  _MM_TRANSPOSE4_PS(rows[0].v, rows[1].v, rows[2].v, rows[3].v);
}
// Of two doubles, as two columns of four that fill two registers each.
VEK_INLINE void transpose(Lanes<double, 2>* rows) {
  const __m128d a = rows[0].v, b = rows[1].v, c = rows[2].v, d = rows[3].v;
  rows[0] = {_mm_unpacklo_pd(a, b)};
  rows[1] = {_mm_unpacklo_pd(c, d)};
  rows[2] = {_mm_unpackhi_pd(a, b)};
  rows[3] = {_mm_unpackhi_pd(c, d)};
}
VEK_INLINE void transpose(__m128i* rows) {
  const __m128i a = _mm_unpacklo_epi32(rows[0], rows[1]), b = _mm_unpacklo_epi32(rows[2], rows[3]);
  const __m128i c = _mm_unpackhi_epi32(rows[0], rows[1]), d = _mm_unpackhi_epi32(rows[2], rows[3]);
  rows[0] = _mm_unpacklo_epi64(a, b);
  rows[1] = _mm_unpackhi_epi64(a, b);
  rows[2] = _mm_unpacklo_epi64(c, d);
  rows[3] = _mm_unpackhi_epi64(c, d);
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
VEK_INLINE void unite(Lanes<float, 4> (&x)[3]) {
  // Each element comes to its place in a register. Then every register of pixels has one of the three in each place.
  const __m128 a = _mm_shuffle_ps(x[0].v, x[0].v, _MM_SHUFFLE(1, 2, 3, 0));
  const __m128 b = _mm_shuffle_ps(x[1].v, x[1].v, _MM_SHUFFLE(2, 3, 0, 1));
  const __m128 c = _mm_shuffle_ps(x[2].v, x[2].v, _MM_SHUFFLE(3, 0, 1, 2));
  x[0].v = _mm_blend_ps(_mm_blend_ps(a, b, 0b0010), c, 0b0100);
  x[1].v = _mm_blend_ps(_mm_blend_ps(b, c, 0b0010), a, 0b0100);
  x[2].v = _mm_blend_ps(_mm_blend_ps(c, a, 0b0010), b, 0b0100);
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
VEK_INLINE void separate(const uint8_t* pixels, Lanes<uint8_t, 16> (&channels)[3]) {
  // A shuffle brings the channels of four pixels together.
  __m128i fours[] = {readRegister(pixels), readRegister(pixels + 12), readRegister(pixels + 24),
                     _mm_srli_si128(readRegister(pixels + 32), 4)};
  const __m128i order = _mm_setr_epi8(0, 3, 6, 9, 1, 4, 7, 10, 2, 5, 8, 11, -1, -1, -1, -1);
  VEK_UNROLL for (__m128i& four : fours) four = _mm_shuffle_epi8(four, order);
  transpose(fours);
  VEK_UNROLL for (int c = 0; c < 3; ++c) channels[c].v = (Vector<uint8_t>)fours[c];
}
template <class T, int N>
VEK_INLINE void unite(Lanes<T, N> (&x)[3]) {  // in the same way as floats
  struct Order {
    alignas(16) uint8_t bytes[3][16];
    constexpr Order() : bytes{} {
      for (size_t i = 0; i < 3 * N; ++i)
        for (size_t k = 0; k < sizeof(T); ++k) bytes[i % 3][i % N * sizeof(T) + k] = i / 3 * sizeof(T) + k;
    }
  };
  static constexpr Order order;
  __m128i placed[3];
  VEK_UNROLL for (int c = 0; c < 3; ++c) placed[c] = _mm_shuffle_epi8((__m128i)x[c].v, readRegister(order.bytes[c]));
  VEK_UNROLL
  for (int k = 0; k < 3; ++k) {
    const __m128i a = placed[k * N % 3], b = placed[(k * N + 1) % 3], c = placed[(k * N + 2) % 3];
    if constexpr (sizeof(T) == 2) {
      x[k].v = (Vector<T>)_mm_blend_epi16(_mm_blend_epi16(a, b, 0x92), c, 0x24);
    } else {
      const __m128i isB = _mm_setr_epi8(0, -1, 0, 0, -1, 0, 0, -1, 0, 0, -1, 0, 0, -1, 0, 0);
      x[k].v = (Vector<T>)_mm_blendv_epi8(_mm_blendv_epi8(a, b, isB), c, _mm_slli_si128(isB, 1));
    }
  }
}

// The same for four channels.
template <class T, int N>
VEK_INLINE void separate(const T* pixels, Lanes<T, N> (&channels)[4]) {
  __m128i x[4];
  VEK_UNROLL for (int k = 0; k < 4; ++k) x[k] = readRegister(pixels + k * N);
  if constexpr (sizeof(T) < 4) {
    const __m128i order = sizeof(T) == 1 ? _mm_setr_epi8(0, 4, 8, 12, 1, 5, 9, 13, 2, 6, 10, 14, 3, 7, 11, 15)
                                         : _mm_setr_epi8(0, 1, 8, 9, 2, 3, 10, 11, 4, 5, 12, 13, 6, 7, 14, 15);
    VEK_UNROLL for (__m128i& some : x) some = _mm_shuffle_epi8(some, order);
  }
  transpose(x);
  VEK_UNROLL for (int c = 0; c < 4; ++c) channels[c].v = (Vector<T>)x[c];
}
template <class T, int N>
VEK_INLINE void unite(Lanes<T, N> (&x)[4]) {
  const auto even = interleaved(x[0], x[2]), odd = interleaved(x[1], x[3]);
  const auto low = interleaved(even.lo, odd.lo), high = interleaved(even.hi, odd.hi);
  x[0] = low.lo, x[1] = low.hi, x[2] = high.lo, x[3] = high.hi;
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
