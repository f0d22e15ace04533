// Whole pixels as the elements of the row drivers, for operations that look at all channels of a pixel at once:
//
//   mapPixels(op, roi, mask, asPixels<3>(src));
//
// The operation gets 16 pixels of each source, as a pointer to their first element: three or four channels of them do
// not fit the registers together, so it reads them part by part.
#pragma once

#include "frame/lane_moves.h"
#include "frame/rows.h"

namespace vek {

template <class T, int Channels>
struct Pixel {
  T channel[Channels];
};

template <int N, class T, int Channels>
VEK_INLINE const T* load(const Pixel<T, Channels>* from) {
  return reinterpret_cast<const T*>(from);
}

template <int Channels, class T>
auto asPixels(Image<T> image) {
  return asImageOf<Pixel<std::remove_const_t<T>, Channels>>(image);
}

// 16 pixels as results.
template <class T, int Channels>
struct Pixels {
  Lanes<T, 16> part[Channels];
};

template <class Layout, class T, int Channels>
VEK_INLINE void storePixels(Pixel<T, Channels>* to, const Pixels<T, Channels>& a) {
  for (int i = 0; i < Channels; ++i) store(reinterpret_cast<T*>(to) + i * 16, a.part[i]);
}

template <class Op, class D, class... S>
void mapPixels(Op&& op, VekImageSize roi, Image<D> dst, const S&... source) {
  mapImageInBlocks<C1, 16>(op, roi, dst, asSource(source)...);
}

// --- Masks of 16 pixels ---------------------------------------------------------------------------------------

// One byte for each element: that of a mask, or any that is 0 where the element is.
template <class T>
VEK_INLINE Mask<uint8_t, 16> byteMask(const Lanes<T, 16>& elements) {
  const auto bits = bitsAs<SignedOf<T>>(elements);
  if constexpr (sizeof(T) == 1) return bits;
  else if constexpr (sizeof(T) == 2) return narrow<int8_t>(bits);
  else return narrow<int8_t>(narrow<int16_t>(bits));
}

// One byte for each pixel, set where all of its elements are 0; of four, only those count that are set in `counted`.
// part(i) gives the bytes of elements 16 * i on.
template <int Channels>
VEK_INLINE Mask<uint8_t, 16> zeroPixels(auto part, __m128i counted = _mm_set1_epi32(-1)) {
  if constexpr (Channels == 1) {
    return part(0) == 0;
  } else {
    const auto allZero = [](__m128i pixels) {
      return Lanes<int32_t, 4>{(Vector<int32_t>)_mm_cmpeq_epi32(pixels, _mm_setzero_si128())};
    };
    const auto bytes = [=](int i) { return (__m128i)part(i).v; };
    Lanes<int32_t, 16> pixels;
    if constexpr (Channels == 4) {
      const auto four = [=](int i) { return allZero(_mm_and_si128(bytes(i), counted)); };
      pixels = {{four(0), four(1)}, {four(2), four(3)}};
    } else {
      const auto four = [=](__m128i x) { return allZero(threeToFourBytes(x)); };
      const auto a = bytes(0), b = bytes(1), c = bytes(2);
      pixels = {{four(a), four(_mm_alignr_epi8(b, a, 12))},
                {four(_mm_alignr_epi8(c, b, 8)), four(_mm_srli_si128(c, 4))}};
    }
    return byteMask(pixels);
  }
}

// Back from pixels of three channels to the elements 16 * part on, of type T.
template <class T>
VEK_INLINE Mask<T, 16> elementMask(const Mask<uint8_t, 16>& pixels, int part) {
  alignas(16) static constexpr int8_t pixelOf[48] = {
      0,  0,  0,  1,  1,  1,  2,  2,  2,  3,  3,  3,  4,  4,  4,  5,   //
      5,  5,  6,  6,  6,  7,  7,  7,  8,  8,  8,  9,  9,  9,  10, 10,  //
      10, 11, 11, 11, 12, 12, 12, 13, 13, 13, 14, 14, 14, 15, 15, 15};
  const auto bytes = shuffleBytes(pixels, (Vector<int8_t>)_mm_load_si128((const __m128i*)(pixelOf + 16 * part)));
  if constexpr (sizeof(T) == 1) return bytes;
  else return widen(bytes);
}

}  // namespace vek
