// Images of half the width and height: the mean of two by two pixels, without the detour over rows of sums.
#pragma once

#include "frame/fp_control.h"
#include "sampling/float_rows.h"

namespace vek {

// 1, 2 or 3 pixels of a row and its neighbour to the right side by side, so that neighbouring lanes are to be added.
template <int Channels>
VEK_INLINE __m128i pixelPairs(const uint8_t* from) {
  const __m128i x = readRegister(from);
  if constexpr (Channels == 3)
    return _mm_shuffle_epi8(x, _mm_setr_epi8(0, 3, 1, 4, 2, 5, 6, 9, 7, 10, 8, 11, -1, -1, -1, -1));
  else if constexpr (Channels == 4)
    return _mm_shuffle_epi8(x, _mm_setr_epi8(0, 4, 1, 5, 2, 6, 3, 7, 8, 12, 9, 13, 10, 14, 11, 15));
  else
    return x;
}

// Rounded to the nearest, ties to even: the thread's mode has to be the default for bytes.
template <int Channels>
VEK_INLINE __m128i meanOfFour(const uint8_t* above, const uint8_t* below) {
  const __m128i ones = _mm_set1_epi8(1);
  const Lanes<uint16_t, 8> sum{(Vector<uint16_t>)_mm_add_epi16(_mm_maddubs_epi16(pixelPairs<Channels>(above), ones),
                                                               _mm_maddubs_epi16(pixelPairs<Channels>(below), ones))};
  return (__m128i)((sum + ((sum >> 2) & 1) + 1) >> 2).v;
}

template <int Channels, class T>
VEK_INLINE Lanes<float, 4> meanOfFour(const T* above, const T* below) {
  if constexpr (std::is_same_v<T, float>) {
    const auto low = load<4>(above) + load<4>(below), high = load<4>(above + 4) + load<4>(below + 4);
    if constexpr (Channels == 4) return (low + high + 0.0f) * 0.25f;  // no -0
    else return (Lanes<float, 4>{_mm_shuffle_ps(low.v, high.v, 0x88)} +
                 Lanes<float, 4>{_mm_shuffle_ps(low.v, high.v, 0xDD)} + 0.0f) * 0.25f;
  } else {
    // Unsigned elements are taken as signed ones, 2^15 lower.
    constexpr bool isUnsigned = std::is_same_v<T, uint16_t>;
    const auto sums = [](const T* from) {
      __m128i x = readRegister(from);
      if constexpr (isUnsigned) x = _mm_xor_si128(x, _mm_set1_epi16(-32768));
      if constexpr (Channels == 4) x = _mm_unpacklo_epi16(x, _mm_unpackhi_epi64(x, x));
      return _mm_madd_epi16(x, _mm_set1_epi16(1));
    };
    __m128i sum = _mm_add_epi32(sums(above), sums(below));
    if constexpr (isUnsigned) sum = _mm_add_epi32(sum, _mm_set1_epi32(4 * 32768));
    return Lanes<float, 4>{_mm_cvtepi32_ps(sum)} * 0.25f;
  }
}

template <class T, int Channels>
inline constexpr bool canHalve = Channels == 1 || Channels == 4 || (Channels == 3 && sizeof(T) == 1);

template <class T>
bool roundsAsHalved() { return sizeof(T) > 1 || (getMxcsr() & roundingBits) == roundToNearest; }

// `length` elements from two rows.
template <class T, int Channels>
void halveRow(const T* above, const T* below, T* dst, size_t length) {
  size_t i = 0;
  if constexpr (sizeof(T) == 1) {
    constexpr size_t made = Channels == 3 ? 12 : 16;
    for (; i + 16 <= length; i += made) {
      const uint8_t *const a = above + 2 * i, *const b = below + 2 * i;
      const __m128i mean = _mm_packus_epi16(meanOfFour<Channels>(a, b), meanOfFour<Channels>(a + made, b + made));
      const __m128i joined = _mm_setr_epi8(0, 1, 2, 3, 4, 5, 8, 9, 10, 11, 12, 13, -1, -1, -1, -1);
      writeRegister(dst + i, Channels == 3 ? _mm_shuffle_epi8(mean, joined) : mean);
    }
  } else {
    constexpr size_t made = 16 / sizeof(T);
    for (; i + made <= length; i += made)
      store(dst + i, toElement<T>(registers<(int)made, float>(
                         [=](size_t k) { return meanOfFour<Channels>(above + 2 * k, below + 2 * k); }, i)));
  }
  for (; i < length; ++i) {
    const size_t at = i / Channels * 2 * Channels + i % Channels;
    const float left = (float)above[at] + (float)below[at];
    const float sum = left + ((float)above[at + Channels] + (float)below[at + Channels]);
    dst[i] = toElement<T>(broadcast<4>((sum + 0.0f) * 0.25f)).v[0];
  }
}

}  // namespace vek
