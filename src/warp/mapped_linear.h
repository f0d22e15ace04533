// Linear samplers for mapped points: along the rows, then down the column.
#pragma once

#include "warp/linear.h"
#include "warp/mapping.h"

namespace vek {

struct RowsWeighted {
  template <class V>
  VEK_INLINE static V of(const V& topLeft, const V& topRight, const V& bottomLeft, const V& bottomRight, const V& fx,
                         const V& fy) {
    const V one = broadcast<4>(1.0f), gx = one - fx, gy = one - fy;
    return (topLeft * gx + topRight * fx) * gy + (bottomLeft * gx + bottomRight * fx) * fy;
  }
};

struct ColumnsWeighted {
  template <class V>
  VEK_INLINE static V of(const V& topLeft, const V& topRight, const V& bottomLeft, const V& bottomRight, const V& fx,
                         const V& fy) {
    return RowsWeighted::of(topLeft, bottomLeft, topRight, bottomRight, fy, fx);
  }
};

// The pixels before four points, and how far the points lie behind them. A point on the last pixel lies a whole pixel
// behind the one before, if there is one.
template <class P>
struct MappedPlace {
  Lanes<int32_t, 4> index;
  Lanes<P, 4> fraction;

  VEK_INLINE MappedPlace(const P* p, int32_t low, int32_t high) {
    const auto at = load<4>(p);
    index = max(min(truncateToInt(at), high - 1), low);
    if constexpr (sizeof(P) == 8) fraction = at - toDouble(index);
    else fraction = at - toFloat(index);
  }
};

// Where four points have their pixels, in two rows that are one where the window has no other.
template <int pixelSize, class P>
struct MappedCell {
  const uint8_t *top, *bottom;
  int32_t offset[4];
  Lanes<P, 4> fx, fy;

  VEK_INLINE MappedCell(const SampledImage& src, const P* x, const P* y) {
    const Window w = src.window;
    const MappedPlace column(x, w.x0, w.x1), row(y, w.y0, w.y1);
    top = src.pixels.data;
    bottom = w.y0 < w.y1 ? top + src.pixels.stride : top;
    store(offset, row.index * (int32_t)src.pixels.stride + column.index * pixelSize);
    fx = column.fraction;
    fy = row.fraction;
  }
};

template <class T, int channels, class Order>
void sampleMappedLinear(const SampledImage& src, const float* x, const float* y, int count, void* dst) {
  constexpr int pixelSize = channels * sizeof(T);
  uint8_t* to = static_cast<uint8_t*>(dst);
  for (int i = 0; i < count; i += 4, to += 4 * pixelSize) {
    const MappedCell<pixelSize, float> cell(src, x + i, y + i);
    linearFour<T, channels, Order>({cell.top, cell.offset}, {cell.bottom, cell.offset}, cell.fx, cell.fy,
                                   [&](auto& pair, auto) __attribute__((always_inline)) {
      // Integers are the same with any weightless neighbour.
      if (!std::is_same_v<T, float> || src.onlyColumn < 0) return;
      if (src.onlyColumn == src.window.x0) pair.right = pair.left;
      else pair.left = pair.right;
    }, to, count - i);
  }
}

template <int channels>
void sampleMappedLinear64f(const SampledImage& src, const double* x, const double* y, int count, void* dst) {
  constexpr int pixelSize = channels * sizeof(double);
  sampleFours<pixelSize>(count, dst, [&](int i, uint8_t* to) {
    const MappedCell<pixelSize, double> cell(src, x + i, y + i);
    double fx[4], fy[4];
    store(fx, cell.fx);
    store(fy, cell.fy);
    for (int k = 0; k < 4; ++k, to += pixelSize) {
      double top[2 * channels], bottom[2 * channels], result[channels];
      std::memcpy(top, cell.top + cell.offset[k], sizeof(top));
      std::memcpy(bottom, cell.bottom + cell.offset[k], sizeof(bottom));
      for (int c = 0; c < channels; ++c)
        result[c] = RowsFirst::of(top[c], top[channels + c], bottom[c], bottom[channels + c], fx[k], fy[k]);
      std::memcpy(to, result, pixelSize);
    }
  });
}

// --- 8u in whole numbers: weights have 14 bits ------------------------------------------------------------------

// A point's two weights, side by side for products of neighbours.
template <class P>
VEK_INLINE Lanes<int32_t, 4> weightPairs(const Lanes<P, 4>& fraction) {
  const auto second = roundToInt(fraction * 16384);
  return (second << 16) - second + 16384;
}

VEK_INLINE __m128i pairSums(__m128i neighbours, const Lanes<int32_t, 4>& weights) {
  return _mm_madd_epi16(neighbours, (__m128i)weights.v);
}

// `rounding` is added before the last 20 bits go.
template <int rounding>
VEK_INLINE __m128i betweenRows(__m128i top, __m128i bottom, const Lanes<int32_t, 4>& weights) {
  const auto rows = _mm_blend_epi16(_mm_srli_epi32(top, 8), _mm_slli_epi32(bottom, 8), 0xAA);
  return _mm_srli_epi32(_mm_add_epi32(pairSums(rows, weights), _mm_set1_epi32(rounding)), 20);
}

// The channels of two neighbouring pixels, in pairs of 16 bits.
template <int channels>
VEK_INLINE __m128i channelPairs(const uint8_t* from) {
  if constexpr (channels == 4) {
    return _mm_shuffle_epi8(_mm_loadl_epi64((const __m128i*)from),
                            _mm_setr_epi8(0, -1, 4, -1, 1, -1, 5, -1, 2, -1, 6, -1, 3, -1, 7, -1));
  } else {
    const auto both = _mm_unpacklo_epi32((__m128i)load<4>(from).v, (__m128i)load<4>(from + 2).v);
    return _mm_shuffle_epi8(both, _mm_setr_epi8(0, -1, 5, -1, 1, -1, 6, -1, 2, -1, 7, -1, -1, -1, -1, -1));
  }
}

template <int k>
VEK_INLINE Lanes<int32_t, 4> lane(const Lanes<int32_t, 4>& a) {
  return {(Vector<int32_t>)_mm_shuffle_epi32((__m128i)a.v, k * 0x55)};
}

template <int channels, int rounding, class P>
VEK_INLINE void linearFour8u(const MappedCell<channels, P>& cell, uint8_t* to) {
  const auto wx = weightPairs(cell.fx), wy = weightPairs(cell.fy);
  if constexpr (channels == 1) {
    const auto row = [&](const uint8_t* from) {
      const auto pair = [=](int k) {
        uint16_t both;
        std::memcpy(&both, from + cell.offset[k], 2);
        return both;
      };
      auto pairs = _mm_cvtsi32_si128(pair(0));
      pairs = _mm_insert_epi16(pairs, pair(1), 1);
      pairs = _mm_insert_epi16(pairs, pair(2), 2);
      pairs = _mm_insert_epi16(pairs, pair(3), 3);
      return pairSums(_mm_cvtepu8_epi16(pairs), wx);
    };
    const Lanes<int32_t, 4> result = {(Vector<int32_t>)betweenRows<rounding>(row(cell.top), row(cell.bottom), wy)};
    store(to, narrow<uint8_t>(narrow<int16_t>(result)));
  } else {
    const auto pixel = [&]<int k>(std::integral_constant<int, k>) __attribute__((always_inline)) {
      const auto row = [&](const uint8_t* from) __attribute__((always_inline)) {
        return pairSums(channelPairs<channels>(from + cell.offset[k]), lane<k>(wx));
      };
      return Lanes<int32_t, 4>{(Vector<int32_t>)betweenRows<rounding>(row(cell.top), row(cell.bottom), lane<k>(wy))};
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
  sampleFours<channels>(count, dst, [&](int i, uint8_t* to) __attribute__((always_inline)) {
    linearFour8u<channels, rounding>(MappedCell<channels, P>(src, x + i, y + i), to);
  });
}

}  // namespace vek
