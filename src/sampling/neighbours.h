// Pairs of neighbours in a row, taken from four places at once.
#pragma once

#include <cstring>
#include <type_traits>

#include "frame/float_pairs.h"
#include "frame/lane_moves.h"

namespace vek {

// Pairs of integers, as integers of twice the width.
template <class T>
VEK_INLINE int loadPair(const T* from) {
  std::conditional_t<sizeof(T) == 1, uint16_t, uint32_t> both;
  std::memcpy(&both, (const void*)from, sizeof(both));
  return (int)both;
}

// Elements as they are subtracted: integers have room for every difference.
template <class T>
using Minuend = std::conditional_t<std::is_same_v<T, float>, float, int32_t>;

// The elements at four places, and those behind them.
template <class T>
VEK_INLINE void loadNeighbours(const T* a, const T* b, const T* c, const T* d, Lanes<Minuend<T>, 4>& left,
                               Lanes<Minuend<T>, 4>& right) {
  if constexpr (std::is_same_v<T, float>) {
    const Lanes<float, 8> pairs = {{loadPairs(a, b)}, {loadPairs(c, d)}};
    left = evenLanes(pairs);
    right = oddLanes(pairs);
  } else {
    Lanes<int32_t, 4> pairs;
    if constexpr (sizeof(T) == 1) {
      auto words = _mm_cvtsi32_si128(loadPair(a));
      words = _mm_insert_epi16(words, loadPair(b), 2);
      words = _mm_insert_epi16(words, loadPair(c), 4);
      pairs = {(Vector<int32_t>)_mm_insert_epi16(words, loadPair(d), 6)};
    } else {
      pairs = {(Vector<int32_t>)_mm_setr_epi32(loadPair(a), loadPair(b), loadPair(c), loadPair(d))};
    }
    constexpr int bits = 8 * sizeof(T);
    if constexpr (std::is_signed_v<T>) {
      left = (pairs << bits) >> bits;
      right = pairs >> bits;
    } else {
      left = pairs & ((1 << bits) - 1);
      right = bitsAs<int32_t>(bitsAs<uint32_t>(pairs) >> bits);
    }
  }
}

}  // namespace vek
