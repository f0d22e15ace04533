// Between the four pixels around a point: along the columns, then along the row.
#pragma once

#include "warp/sampler.h"

namespace vek {

template <class V, class W>
VEK_INLINE V between(const V& topLeft, const V& topRight, const V& bottomLeft, const V& bottomRight, const W& fx,
                     const W& fy) {
  const V left = topLeft + (bottomLeft - topLeft) * fy, right = topRight + (bottomRight - topRight) * fy;
  return left + (right - left) * fx;
}

// Of the pixel at `from` and the next one, which are read and nothing else.
template <class T, int channels>
struct Neighbours {
  Lanes<float, 4> left, right;

  explicit Neighbours(const uint8_t* from) {
    const T* const p = reinterpret_cast<const T*>(from);
    left = toFloat(load<4>(p));
    if constexpr (channels == 4) right = toFloat(load<4>(p + 4));
    else right = toFloat(Lanes<T, 4>{(Vector<T>)_mm_srli_si128((__m128i)load<4>(p + 2).v, sizeof(T))});
  }
};

// The same for four points of one channel.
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
        return (int32_t)both;
      };
      const auto pairs = Lanes<int32_t, 4>{(Vector<int32_t>)_mm_setr_epi32(pair(0), pair(1), pair(2), pair(3))};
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

// Where four points lie: the pixels before them and how far they lie behind these.
struct LinearPlace {
  Lanes<int32_t, 4> index;
  Lanes<float, 4> fraction;
};

// Between the pixels `low` and `high`. A point on the last pixel lies a whole pixel behind the one before.
template <class T>
VEK_INLINE LinearPlace innerPlace(const double* p, int32_t low, int32_t high) {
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

template <class T, int channels>
void sampleLinearInner(const SampledImage& src, const double* x, const double* y, int count, void* dst) {
  constexpr int pixelSize = channels * sizeof(T);
  const Window w = src.window;
  const auto stride = broadcast<4>((int32_t)src.pixels.stride);
  uint8_t* to = static_cast<uint8_t*>(dst);
  for (int i = 0; i < count; i += 4, to += 4 * pixelSize) {
    const LinearPlace column = innerPlace<T>(x + i, w.x0, w.x1), row = innerPlace<T>(y + i, w.y0, w.y1);
    int32_t offset[4];
    store(offset, row.index * stride + column.index * pixelSize);
    const int left = count - i;
    if constexpr (channels == 1) {
      for (int k = left; k < 4; ++k) offset[k] = offset[0];
      const Neighbours<T, 1> top(src.pixels.data, offset), bottom(src.pixels.data + src.pixels.stride, offset);
      const auto result = toElements<T>(between(top.left, top.right, bottom.left, bottom.right, column.fraction,
                                                row.fraction));
      if (left >= 4) {
        store(reinterpret_cast<T*>(to), result);
      } else {
        T elements[4];
        store(elements, result);
        std::memcpy(to, elements, left * pixelSize);
      }
    } else {
      float fx[4], fy[4];
      store(fx, column.fraction);
      store(fy, row.fraction);
      for (int k = 0; k < 4 && k < left; ++k) {
        const uint8_t* const from = src.pixels.data + offset[k];
        const Neighbours<T, channels> top(from), bottom(from + src.pixels.stride);
        storePixel<T, channels>(to + k * pixelSize,
                                toElements<T>(between(top.left, top.right, bottom.left, bottom.right,
                                                      broadcast<4>(fx[k]), broadcast<4>(fy[k]))),
                                k + 1 < left);
      }
    }
  }
}

// The two pixels around a point along one axis, where they may lie beyond the window.
struct EdgePlace {
  int32_t index[2][4];
  double fraction[4];

  // Pixels beyond are the nearest of the window.
  static EdgePlace clamped(const double* p, int32_t low, int32_t high) {
    const auto at = limited(load<4>(p), low - 1, high);
    const auto index = truncateToInt(at);
    EdgePlace place;
    store(place.index[0], max(index, low));
    store(place.index[1], min(index + 1, high));
    store(place.fraction, max(at - toDouble(index), 0.0));
    return place;
  }
  static EdgePlace bordered(const double* p, int32_t low, int32_t high) {
    const auto at = limited(load<4>(p), low - 2, high + 1);
    const auto floor = eachRegister<double>([](auto x) { return _mm_floor_pd((__m128d)x); }, at);
    const auto index = truncateToInt(floor);
    EdgePlace place;
    store(place.index[0], index);
    store(place.index[1], index + 1);
    store(place.fraction, at - floor);
    return place;
  }
};

template <class T, int channels, bool hasBorder>
void sampleLinearEdge(const SampledImage& src, const double* x, const double* y, int count, void* dst) {
  constexpr int pixelSize = channels * sizeof(T);
  const Window w = src.window;
  const auto place = hasBorder ? EdgePlace::bordered : EdgePlace::clamped;
  uint8_t* to = static_cast<uint8_t*>(dst);
  for (int i = 0; i < count; i += 4) {
    const EdgePlace column = place(x + i, w.x0, w.x1), row = place(y + i, w.y0, w.y1);
    for (int k = 0; k < 4 && i + k < count; ++k, to += pixelSize) {
      const auto pixel = [&](int right, int below) -> const void* {
        const int32_t c = column.index[right][k], r = row.index[below][k];
        if (hasBorder && (c < w.x0 || c > w.x1 || r < w.y0 || r > w.y1)) return src.border;
        return src.pixels.row(r) + c * pixelSize;
      };
      if constexpr (sizeof(T) == 8) {
        double taps[4][channels], result[channels];
        for (int t = 0; t < 4; ++t) std::memcpy(taps[t], pixel(t & 1, t >> 1), pixelSize);
        for (int c = 0; c < channels; ++c)
          result[c] = between(taps[0][c], taps[1][c], taps[2][c], taps[3][c], column.fraction[k], row.fraction[k]);
        std::memcpy(to, result, pixelSize);
      } else {
        const auto tap = [&](int right, int below) { return toFloat(loadPixel<T, channels>(pixel(right, below))); };
        const auto result = between(tap(0, 0), tap(1, 0), tap(0, 1), tap(1, 1), broadcast<4>((float)column.fraction[k]),
                                    broadcast<4>((float)row.fraction[k]));
        storePixel<T, channels>(to, toElements<T>(result), i + k + 1 < count);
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
  constexpr Steps inner = channels == 1 && sizeof(T) < 8 ? Steps::fours : Steps::pairs;
  if constexpr (sizeof(T) == 8)
    return {sampleLinearInner64f<channels>, sampleLinearEdge<T, channels, false>, sampleLinearEdge<T, channels, true>,
            inner, Steps::ones, 0};
  else
    return {sampleLinearInner<T, channels>, sampleLinearEdge<T, channels, false>, sampleLinearEdge<T, channels, true>,
            inner, Steps::ones, 0};
}

}  // namespace vek
