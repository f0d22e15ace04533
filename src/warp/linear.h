// Between the four pixels around a point.
#pragma once

#include "warp/sampler.h"

namespace vek {

// Along the columns, then along the row.
template <class V, class W>
VEK_INLINE V between(const V& topLeft, const V& topRight, const V& bottomLeft, const V& bottomRight, const W& fx,
                     const W& fy) {
  const V left = topLeft + (bottomLeft - topLeft) * fy, right = topRight + (bottomRight - topRight) * fy;
  return left + (right - left) * fx;
}

// The orders of sums.
struct ColumnsFirst {
  template <class V, class W>
  VEK_INLINE static V of(const V& topLeft, const V& topRight, const V& bottomLeft, const V& bottomRight, const W& fx,
                         const W& fy) {
    return between(topLeft, topRight, bottomLeft, bottomRight, fx, fy);
  }
};
struct RowsFirst {
  template <class V, class W>
  VEK_INLINE static V of(const V& topLeft, const V& topRight, const V& bottomLeft, const V& bottomRight, const W& fx,
                         const W& fy) {
    return between(topLeft, bottomLeft, topRight, bottomRight, fy, fx);
  }
};

// Neighbouring pixels of one row, and nothing beside them: one such pair of three or four channels ...
template <class T, int channels>
struct Neighbours {
  Lanes<float, 4> left, right;

  explicit Neighbours(const uint8_t* from) {
    const T* const p = reinterpret_cast<const T*>(from);
    left = toFloat(load<4>(p));
    if constexpr (channels == 4) right = toFloat(load<4>(p + 4));
    else right = {(Vector<float>)_mm_shuffle_epi32((__m128i)toFloat(load<4>(p + 2)).v, 0x39)};
  }
};

// ... or four pairs of one channel.
template <class T>
struct Neighbours<T, 1> {
  Lanes<float, 4> left, right;

  Neighbours(const uint8_t* from, const int32_t offset[4]) {
    if constexpr (sizeof(T) == 4) {
      const auto pair = [=](int i) { return _mm_loadl_epi64((const __m128i*)(from + offset[i])); };
      const auto a = (__m128)_mm_unpacklo_epi64(pair(0), pair(1)), b = (__m128)_mm_unpacklo_epi64(pair(2), pair(3));
      left = {_mm_shuffle_ps(a, b, 0x88)};
      right = {_mm_shuffle_ps(a, b, 0xDD)};
    } else {
      using Pair = std::conditional_t<sizeof(T) == 1, uint16_t, int32_t>;
      const auto pair = [=](int i) {
        Pair both;
        std::memcpy(&both, from + offset[i], sizeof(both));
        return both;
      };
      Lanes<int32_t, 4> pairs;
      if constexpr (sizeof(T) == 1) {
        auto words = _mm_cvtsi32_si128(pair(0));
        words = _mm_insert_epi16(words, pair(1), 2);
        words = _mm_insert_epi16(words, pair(2), 4);
        pairs = {(Vector<int32_t>)_mm_insert_epi16(words, pair(3), 6)};
      } else {
        pairs = {(Vector<int32_t>)_mm_setr_epi32(pair(0), pair(1), pair(2), pair(3))};
      }
      constexpr int bits = 8 * sizeof(T);
      if constexpr (std::is_signed_v<T>) {
        left = toFloat((pairs << bits) >> bits);
        right = toFloat(pairs >> bits);
      } else {
        left = toFloat(pairs & ((1 << bits) - 1));
        right = toFloat(bitsAs<int32_t>(bitsAs<uint32_t>(pairs) >> bits));
      }
    }
  }
};

// --- Places along one axis, of four points --------------------------------------------------------------------

// The pixel before a point, and how far the point lies behind it. A point on the last pixel lies a whole pixel behind
// the one before.
struct InnerPlace {
  Lanes<int32_t, 4> index;
  Lanes<float, 4> fraction;
};

template <class T>
VEK_INLINE InnerPlace innerPlace(const double* p, int32_t low, int32_t high) {
  const auto at = load<4>(p);
  if constexpr (sizeof(T) == 1) {
    const auto rounded = toFloat(at);
    const auto index = limited(truncateToInt(rounded), low, high - 1);
    return {index, rounded - toFloat(index)};
  } else {
    const auto index = limited(truncateToInt(at), low, high - 1);
    return {index, toFloat(at - toDouble(index))};
  }
}

// The pixels on both sides of a point, which may lie beyond the window.
struct EdgePlace {
  Lanes<int32_t, 4> before, after;
  Lanes<double, 4> fraction;
};

// Pixels beyond are the nearest of the window.
VEK_INLINE EdgePlace clampedPlace(const double* p, int32_t low, int32_t high) {
  const auto at = limited(load<4>(p), low - 1, high);
  const auto index = truncateToInt(at);
  return {max(index, low), min(index + 1, high), max(at - toDouble(index), 0.0)};
}

VEK_INLINE EdgePlace borderedPlace(const double* p, int32_t low, int32_t high) {
  const auto at = limited(load<4>(p), low - 2, high + 1);
  const auto floor = eachRegister<double>([](auto x) { return _mm_floor_pd((__m128d)x); }, at);
  const auto index = truncateToInt(floor);
  return {index, index + 1, at - floor};
}

// --- Samplers -------------------------------------------------------------------------------------------------

// Where four points have their pixels in a row.
struct RowOffsets {
  const uint8_t* from;
  const int32_t* offset;
};

// Four points between pixels of two rows. select(pair, k) may change the pixels of point k, or of all points of one
// channel.
template <class T, int channels, class Order = ColumnsFirst, class F>
VEK_INLINE void linearFour(const RowOffsets& top, const RowOffsets& bottom, const Lanes<float, 4>& fx,
                           const Lanes<float, 4>& fy, F select, void* to, int count) {
  if constexpr (channels == 1) {
    Neighbours<T, 1> high(top.from, top.offset), low(bottom.from, bottom.offset);
    select(high, std::integral_constant<int, 0>());
    select(low, std::integral_constant<int, 0>());
    storeSingles<T>(to, Order::of(high.left, high.right, low.left, low.right, fx, fy), count);
  } else {
    const auto pixel = [&]<int k>(std::integral_constant<int, k> point) __attribute__((always_inline)) {
      Neighbours<T, channels> high(top.from + top.offset[k]), low(bottom.from + bottom.offset[k]);
      select(high, point);
      select(low, point);
      return Order::of(high.left, high.right, low.left, low.right, lane<k>(fx), lane<k>(fy));
    };
    const Lanes<float, 16> pixels = {
        {pixel(std::integral_constant<int, 0>()), pixel(std::integral_constant<int, 1>())},
        {pixel(std::integral_constant<int, 2>()), pixel(std::integral_constant<int, 3>())}};
    if (count >= 4) {
      storePixels<T, channels>(to, pixels);
    } else {
      T elements[4 * channels];
      storePixels<T, channels>(elements, pixels);
      std::memcpy(to, (const void*)elements, count * channels * sizeof(T));
    }
  }
}

// Points behind the last were read from memory that holds anything; their places are limited all the same.
template <class T, int channels, class Order = ColumnsFirst>
void sampleLinearInner(const SampledImage& src, const double* x, const double* y, int count, void* dst) {
  constexpr int pixelSize = channels * sizeof(T);
  const Window w = src.window;
  const auto stride = broadcast<4>((int32_t)src.pixels.stride);
  uint8_t* to = static_cast<uint8_t*>(dst);
  for (int i = 0; i < count; i += 4, to += 4 * pixelSize) {
    const InnerPlace column = innerPlace<T>(x + i, w.x0, w.x1), row = innerPlace<T>(y + i, w.y0, w.y1);
    int32_t offset[4];
    store(offset, row.index * stride + column.index * pixelSize);
    linearFour<T, channels, Order>({src.pixels.data, offset}, {src.pixels.data + src.pixels.stride, offset},
                                   column.fraction, row.fraction, [](auto&, auto) {}, to, count - i);
  }
}

// Pixels beyond the window are its outermost. They are read like inner ones, and where both are the same one it stands
// for the other.
template <class T, int channels>
void sampleLinearClamped(const SampledImage& src, const double* x, const double* y, int count, void* dst) {
  constexpr int pixelSize = channels * sizeof(T);
  const Window w = src.window;
  const auto stride = broadcast<4>((int32_t)src.pixels.stride);
  uint8_t* to = static_cast<uint8_t*>(dst);
  for (int i = 0; i < count; i += 4, to += 4 * pixelSize) {
    const EdgePlace column = clampedPlace(x + i, w.x0, w.x1), row = clampedPlace(y + i, w.y0, w.y1);
    const auto base = min(column.before, w.x1 - 1), inRow = base * pixelSize;
    const auto isBehind = bitsAs<float>(column.before > base), isBefore = bitsAs<float>(column.after == column.before);
    int32_t offset[2][4];
    store(offset[0], row.before * stride + inRow);
    store(offset[1], row.after * stride + inRow);
    const auto clamp = [&]<int k>(auto& pair, std::integral_constant<int, k>) __attribute__((always_inline)) {
      const auto mask = [](const Lanes<float, 4>& m) { return bitsAs<int32_t>(channels == 1 ? m : lane<k>(m)); };
      pair.left = select(mask(isBehind), pair.right, pair.left);
      pair.right = select(mask(isBefore), pair.left, pair.right);
    };
    linearFour<T, channels>({src.pixels.data, offset[0]}, {src.pixels.data, offset[1]}, toFloat(column.fraction),
                            toFloat(row.fraction), clamp, to, count - i);
  }
}

template <class T, int channels, bool hasBorder>
void sampleLinearEdge(const SampledImage& src, const double* x, const double* y, int count, void* dst) {
  constexpr int pixelSize = channels * sizeof(T);
  const Window w = src.window;
  const auto place = hasBorder ? borderedPlace : clampedPlace;
  uint8_t* to = static_cast<uint8_t*>(dst);
  for (int i = 0; i < count; i += 4) {
    const EdgePlace column = place(x + i, w.x0, w.x1), row = place(y + i, w.y0, w.y1);
    int32_t columns[2][4], rows[2][4];
    double fx[4], fy[4];
    store(columns[0], column.before);
    store(columns[1], column.after);
    store(rows[0], row.before);
    store(rows[1], row.after);
    store(fx, column.fraction);
    store(fy, row.fraction);
    for (int k = 0; k < 4 && i + k < count; ++k, to += pixelSize) {
      const auto pixel = [&](int right, int below) -> const void* {
        const int32_t c = columns[right][k], r = rows[below][k];
        if (hasBorder && (c < w.x0 || c > w.x1 || r < w.y0 || r > w.y1)) return src.border;
        return src.pixels.row(r) + c * pixelSize;
      };
      if constexpr (sizeof(T) == 8) {
        double taps[4][channels], result[channels];
        for (int t = 0; t < 4; ++t) std::memcpy(taps[t], pixel(t & 1, t >> 1), pixelSize);
        for (int c = 0; c < channels; ++c)
          result[c] = between(taps[0][c], taps[1][c], taps[2][c], taps[3][c], fx[k], fy[k]);
        std::memcpy(to, result, pixelSize);
      } else {
        const auto tap = [&](int right, int below) { return loadPixel<T, channels>(pixel(right, below)); };
        storePixel<T, channels>(to, between(tap(0, 0), tap(1, 0), tap(0, 1), tap(1, 1), broadcast<4>((float)fx[k]),
                                            broadcast<4>((float)fy[k])));
      }
    }
  }
}

template <int channels>
void sampleLinearInner64f(const SampledImage& src, const double* x, const double* y, int count, void* dst) {
  constexpr int pixelSize = channels * sizeof(double);
  const Window w = src.window;
  uint8_t* to = static_cast<uint8_t*>(dst);
  for (int i = 0; i < count; i += 4) {
    const auto px = load<4>(x + i), py = load<4>(y + i);
    const auto column = limited(truncateToInt(px), w.x0, w.x1 - 1), row = limited(truncateToInt(py), w.y0, w.y1 - 1);
    int32_t columns[4], rows[4];
    double fx[4], fy[4];
    store(columns, column);
    store(rows, row);
    store(fx, px - toDouble(column));
    store(fy, py - toDouble(row));
    for (int k = 0; k < 4 && i + k < count; ++k, to += pixelSize) {
      double top[2 * channels], bottom[2 * channels], result[channels];
      std::memcpy(top, src.pixels.row(rows[k]) + columns[k] * pixelSize, sizeof(top));
      std::memcpy(bottom, src.pixels.row(rows[k] + 1) + columns[k] * pixelSize, sizeof(bottom));
      for (int c = 0; c < channels; ++c)
        result[c] = between(top[c], top[channels + c], bottom[c], bottom[channels + c], fx[k], fy[k]);
      std::memcpy(to, result, pixelSize);
    }
  }
}

template <class T, int channels>
constexpr Sampler linearSampler() {
  if constexpr (sizeof(T) == 8) {
    return {sampleLinearInner64f<channels>, sampleLinearEdge<T, channels, false>, sampleLinearEdge<T, channels, true>,
            Steps::pairs, Steps::ones, 0};
  } else {
    constexpr Steps steps = channels == 1 ? Steps::fours : Steps::pairs;
    // Where no rounding to integers shows the last bits of points, edges have the quicker steps too.
    constexpr Steps edgeSteps = std::is_same_v<T, float> ? steps : Steps::ones;
    return {sampleLinearInner<T, channels>, sampleLinearClamped<T, channels>, sampleLinearEdge<T, channels, true>,
            steps, edgeSteps, 0};
  }
}

}  // namespace vek
