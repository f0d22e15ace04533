// Pairs of neighbours in a row, taken from four places at once.
#pragma once

#include <cstring>
#include <type_traits>

#include "frame/float_pairs.h"

namespace vek {

// Pairs of integers, as integers of twice the width.
template <class T>
VEK_INLINE int loadPair(const T* from) {
  std::conditional_t<sizeof(T) == 1, uint16_t, uint32_t> both;
  std::memcpy(&both, (const void*)from, sizeof(both));
  return (int)both;
}

// The voxels at four places, and those behind them.
template <class T>
VEK_INLINE void loadNeighbours(const T* a, const T* b, const T* c, const T* d, Lanes<float, 4>& left,
                               Lanes<float, 4>& right) {
  if constexpr (std::is_same_v<T, float>) {
    const __m128 first = loadPairs(a, b), second = loadPairs(c, d);
    left = {_mm_shuffle_ps(first, second, 0x88)};
    right = {_mm_shuffle_ps(first, second, 0xDD)};
  } else {
    const __m128i pairs = _mm_setr_epi32(loadPair(a), loadPair(b), loadPair(c), loadPair(d));
    constexpr int bits = 8 * sizeof(T);
    left = {_mm_cvtepi32_ps(_mm_and_si128(pairs, _mm_set1_epi32((1 << bits) - 1)))};
    right = {_mm_cvtepi32_ps(_mm_srli_epi32(pairs, bits))};
  }
}

}  // namespace vek
