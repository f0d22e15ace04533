// Images of half the width and height: the mean of two by two pixels, without the detour over rows of sums.
#pragma once

#include "frame/fp_control.h"
#include "sampling/float_rows.h"

namespace vek {

// Pixels of a row, each channel beside that of the neighbour to the right, so that neighbouring lanes are to be added.
template <int Channels>
VEK_INLINE __m128i pixelPairs(const uint8_t* from) {
  static_assert(Channels >= 1 && Channels <= 4);
  const __m128i x = readRegister(from);
  if constexpr (Channels == 2)
    return _mm_shuffle_epi8(x, _mm_setr_epi8(0, 2, 1, 3, 4, 6, 5, 7, 8, 10, 9, 11, 12, 14, 13, 15));
  else if constexpr (Channels == 3)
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

// Of three channels, the fourth lane is of no use.
template <int Channels, class T>
VEK_INLINE Lanes<float, 4> meanOfFour(const T* above, const T* below) {
  if constexpr (std::is_same_v<T, float>) {
    constexpr int next = Channels == 1 ? 4 : Channels;
    const auto low = load<4>(above) + load<4>(below), high = load<4>(above + next) + load<4>(below + next);
    if constexpr (Channels > 1) return (low + high + 0.0f) * 0.25f;  // no -0
    else return (Lanes<float, 4>{sumPairs(low.v, high.v)} + 0.0f) * 0.25f;
  } else if constexpr (Channels > 1) {
    const auto column = [=](int i) { return widenSigned(load<4>(above + i)) + widenSigned(load<4>(below + i)); };
    return toFloat(column(0) + column(Channels)) * 0.25f;
  } else {
    // Unsigned elements are taken as signed ones, 2^15 lower.
    constexpr bool isUnsigned = std::is_same_v<T, uint16_t>;
    const auto sums = [](const T* from) {
      __m128i x = readRegister(from);
      if constexpr (isUnsigned) x = _mm_xor_si128(x, _mm_set1_epi16(-32768));
      return _mm_madd_epi16(x, _mm_set1_epi16(1));
    };
    __m128i sum = _mm_add_epi32(sums(above), sums(below));
    if constexpr (isUnsigned) sum = _mm_add_epi32(sum, _mm_set1_epi32(4 * 32768));
    return Lanes<float, 4>{_mm_cvtepi32_ps(sum)} * 0.25f;
  }
}

template <class T>
bool roundsAsHalved() { return sizeof(T) > 1 || (getMxcsr() & roundingBits) == roundToNearest; }

// `length` elements from two rows. A store of a whole register goes on into pixels that are written after it.
template <class T, int Channels>
void halveRow(const T* above, const T* below, T* dst, size_t length) {
  constexpr int lanes = 16 / sizeof(T), made = Channels == 3 ? lanes / 4 * 3 : lanes;
  size_t i = 0;
  for (; i + lanes <= length; i += made) {
    const T *const a = above + 2 * i, *const b = below + 2 * i;
    if constexpr (sizeof(T) == 1) {
      const __m128i mean = _mm_packus_epi16(meanOfFour<Channels>(a, b), meanOfFour<Channels>(a + made, b + made));
      writeRegister(dst + i, Channels == 3 ? eightToSixBytes(mean) : mean);
    } else {
      // Large pixels come too late where the processor itself reads ahead no further than to the end of a page.
      if constexpr (Channels > 1)
        for (const T* row : {a, b}) prefetchLine(reinterpret_cast<const char*>(row) + 4096);
      const auto mean = toElement<T>(registers<lanes, float>([=](size_t k) {
        const size_t from = 2 * k * made / lanes;
        return meanOfFour<Channels>(a + from, b + from);
      }, 0));
      if constexpr (Channels == 3 && sizeof(T) == 2) writeRegister(dst + i, eightToSixBytes((__m128i)mean.v));
      else store(dst + i, mean);
    }
  }
  for (; i < length; ++i) {
    const size_t at = i / Channels * 2 * Channels + i % Channels;
    const auto column = [=](size_t at) { return (float)loadOne(above + at) + (float)loadOne(below + at); };
    const float sum = column(at) + column(at + Channels);
    storeOne(dst + i, toElement<T>(broadcast<4>((sum + 0.0f) * 0.25f)).v[0]);
  }
}

}  // namespace vek
