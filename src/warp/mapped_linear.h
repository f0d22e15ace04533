// Linear samplers for mapped points: along the rows, then down the column.
#pragma once

#include "warp/linear.h"
#include "warp/mapping.h"

namespace vek {

// Joins left and right by fx in both rows, then the two rows by fy. Floats are rounded after each
// operation, so the other order can give other last bits.
struct RowsWeighted {
  static constexpr bool isWeighted = true;  // by the shares of both neighbours, of which 0 and 1 are exact

  template <class V, class W>
  VEK_INLINE static W of(const V& topLeft, const V& topRight, const V& bottomLeft, const V& bottomRight, const W& fx,
                         const W& fy) {
    // At fx = 0 the left neighbour is multiplied by exactly 1 and the right one by 0. A finite
    // right neighbour then leaves no trace, but an infinite one or a NaN makes the result NaN.
    const W one = broadcast<4>(1.0f), gx = one - fx, gy = one - fy;
    return (toFloat(topLeft) * gx + toFloat(topRight) * fx) * gy +
           (toFloat(bottomLeft) * gx + toFloat(bottomRight) * fx) * fy;
  }
};

// Swapping two corners and the two fractions mirrors the cell along its diagonal, so RowsWeighted
// joins top and bottom by fy first, and the columns by fx afterwards.
struct ColumnsWeighted {
  static constexpr bool isWeighted = true;

  template <class V, class W>
  VEK_INLINE static W of(const V& topLeft, const V& topRight, const V& bottomLeft, const V& bottomRight, const W& fx,
                         const W& fy) {
    return RowsWeighted::of(topLeft, bottomLeft, topRight, bottomRight, fy, fx);
  }
};

template <class T, int channels, class Order, bool toLast = false>
void sampleMappedLinear(const SampledImage& src, const float* x, const float* y, int count, void* dst) {
  const Cells<channels * sizeof(T), float> cells(src, x, y, count, readPoints);
  makePixels<toLast, channels>(cells, count, dst, [&]() __attribute__((always_inline)) {
    linearPixels<T, channels, Order>(cells, count, dst, [&](auto& pair, auto) __attribute__((always_inline)) {
      // Integers are the same with any weightless neighbour.
      if (!std::is_same_v<T, float> || src.onlyColumn < 0) return;
      // A region of one column still gets cells of two. The column outside it has no weight, but
      // an infinity or a NaN there would spoil a float result, so the region's own column replaces
      // it. With an image's last column at 9, a region at column 5 has the bounds 5 to 6 and keeps
      // the left one; a region at 9 has 8 to 9 and keeps the right one.
      if (src.onlyColumn == src.bounds.x0) pair.right = pair.left;
      else pair.left = pair.right;
    });
  });
}

// --- 8u in whole numbers: weights have 14 bits ------------------------------------------------------------------

// A point's two weights, side by side for products of neighbours.
template <class P>
VEK_INLINE Lanes<int32_t, 4> weightPairs(const Lanes<P, 4>& fraction) {
  // The low 16 bits become 16384 - second and the high ones second: 0.25 gives 12288 and 4096. For
  // fractions from 0 to 1 neither is negative, so the low half borrows nothing from the high one,
  // and both fit the signed 16 bits that _mm_madd_epi16 multiplies.
  const auto second = roundToInt(fraction * 16384);
  return (second << 16) - second + 16384;
}

// Each lane becomes left * (16384 - second) + right * second, for bytes at most 255 * 16384.
VEK_INLINE __m128i pairSums(__m128i neighbours, const Lanes<int32_t, 4>& weights) {
  return _mm_madd_epi16(neighbours, (__m128i)weights.v);
}

// The sum of two rows' sums by their weights; `rounding` is added before the last 20 bits go.
template <int rounding>
VEK_INLINE __m128i weighRows(__m128i top, __m128i bottom, const Lanes<int32_t, 4>& weights) {
  // Without its last 8 bits a row's sum is at most 16320 and fits 16 signed bits. The top row goes
  // into the low halves and the bottom row into the high ones, as weightPairs() has its weights.
  // Of twice 14 bits of weight, 20 remain to be shifted out: 125 in both rows is 8000 here, and
  // 8000 * 16384 >> 20 is 125 again.
  const auto rows = _mm_blend_epi16(_mm_srli_epi32(top, 8), _mm_slli_epi32(bottom, 8), 0xAA);
  return _mm_srli_epi32(_mm_add_epi32(pairSums(rows, weights), _mm_set1_epi32(rounding)), 20);
}

// The channels of two neighbouring pixels, in pairs of 16 bits.
template <int channels>
VEK_INLINE __m128i channelPairs(const uint8_t* from) {
  if constexpr (channels == 4) {
    // An index of -1 gives a zero byte, which widens the channel before it to 16 bits.
    return _mm_shuffle_epi8(_mm_loadl_epi64((const __m128i*)from),
                            _mm_setr_epi8(0, -1, 4, -1, 1, -1, 5, -1, 2, -1, 6, -1, 3, -1, 7, -1));
  } else {
    // Two overlapping loads read just the six bytes of two pixels with three channels. The second
    // starts at byte 2, so the right pixel's first channel, byte 3, is found at 5. The fourth lane
    // stays 0.
    const auto both = _mm_unpacklo_epi32((__m128i)load<4>(from).v, (__m128i)load<4>(from + 2).v);
    return _mm_shuffle_epi8(both, _mm_setr_epi8(0, -1, 5, -1, 1, -1, 6, -1, 2, -1, 7, -1, -1, -1, -1, -1));
  }
}

// With one channel, a register holds four points, each lane with its own weights. Otherwise it
// holds the channels of one point, and lane<k> gives them all that point's weights.
template <int channels, int rounding, class P>
VEK_INLINE void linearFour8u(const Cells<channels, P>& cells, int i, uint8_t* to) {
  const auto wx = weightPairs(load<4>(cells.fx + i)), wy = weightPairs(load<4>(cells.fy + i));
  const int32_t* const offset = cells.offset + i;
  if constexpr (channels == 1) {
    const auto row = [&](const uint8_t* from) {
      const auto pair = [=](int k) { return loadPair(from + offset[k]); };
      auto pairs = _mm_cvtsi32_si128(pair(0));
      pairs = _mm_insert_epi16(pairs, pair(1), 1);
      pairs = _mm_insert_epi16(pairs, pair(2), 2);
      pairs = _mm_insert_epi16(pairs, pair(3), 3);
      return pairSums(_mm_cvtepu8_epi16(pairs), wx);
    };
    const Lanes<int32_t, 4> result = {(Vector<int32_t>)weighRows<rounding>(row(cells.top), row(cells.bottom), wy)};
    store(to, narrow<uint8_t>(narrow<int16_t>(result)));
  } else {
    const auto pixel = [&]<int k>(std::integral_constant<int, k>) __attribute__((always_inline)) {
      const auto row = [&](const uint8_t* from) __attribute__((always_inline)) {
        return pairSums(channelPairs<channels>(from + offset[k]), lane<k>(wx));
      };
      return Lanes<int32_t, 4>{(Vector<int32_t>)weighRows<rounding>(row(cells.top), row(cells.bottom), lane<k>(wy))};
    };
    const Lanes<int32_t, 16> pixels = {
        {pixel(std::integral_constant<int, 0>()), pixel(std::integral_constant<int, 1>())},
        {pixel(std::integral_constant<int, 2>()), pixel(std::integral_constant<int, 3>())}};
    storeElements<uint8_t, channels>(to, narrow<uint8_t>(narrow<int16_t>(pixels)));
  }
}

// With 33 as rounding, results are rounded down.
template <int channels, int rounding, class P>
void sampleMappedLinear8u(const SampledImage& src, const P* x, const P* y, int count, void* dst) {
  const Cells<channels, P> cells(src, x, y, count, readPoints);
  sampleFours<channels>(count, dst, [&](int i, uint8_t* to) __attribute__((always_inline)) {
    linearFour8u<channels, rounding>(cells, i, to);
  });
}

}  // namespace vek
