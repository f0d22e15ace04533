// Between the sixteen pixels around a point, with the weights of the two-parameter cubic family.
#pragma once

#include <algorithm>

#include "warp/sampler.h"

namespace vek {

// W is the type that sums are formed in. The weight of tap k, the pixel k - 1 behind the one before the point, is a
// polynomial of how far the point lies behind that one.
template <class W>
struct CubicWeights {
  W power[4][4];  // the factors of 1, t, t^2 and t^3, for each tap

  CubicWeights(double b, double c) {
    const double sixth = 0.16666666666666666 * b, slope = 0.5 * b + c;
    const double outer = -0.16666666666666666 * b - c, inner = (-1.5 * b + 2.0) - c;
    const double factors[4][4] = {{sixth, -0.3333333333333333 * b + 1.0, sixth, 0},
                                  {-slope, 0, slope, 0},
                                  {c + slope, ((b - 3.0) + b) + c, -((2.5 * b + c) + c) - -3.0, -c},
                                  {outer, inner, -inner, -outer}};
    for (int i = 0; i < 4; ++i)
      for (int k = 0; k < 4; ++k) power[i][k] = (W)factors[i][k];
  }

  VEK_INLINE Lanes<W, 4> at(W t) const {
    const W t2 = t * t, t3 = t * t2;
    const auto factors = [&](int i) { return load<4>(power[i]); };
    return ((factors(0) + factors(1) * t) + factors(2) * t2) + factors(3) * t3;
  }
};

// The orders in which four products are summed.
template <class V>
VEK_INLINE V inPairs(const V& a, const V& b, const V& c, const V& d) { return (a + b) + (c + d); }
template <class V>
VEK_INLINE V inTurn(const V& a, const V& b, const V& c, const V& d) { return ((a + b) + c) + d; }

// Pixels beyond the edge of three channels are summed like inner ones; four channels go along the rows first inside.
enum class CubicOrder { inner, edge };

template <int k>
VEK_INLINE Lanes<float, 4> lane(const Lanes<float, 4>& a) {
  return {_mm_shuffle_ps((__m128)a.v, (__m128)a.v, k * 0x55)};
}

// One pixel from the rows of its taps, each of which holds four pixels.
template <class T, int channels, CubicOrder order>
VEK_INLINE Lanes<float, 4> cubicPixel(const T* const rows[4], const Lanes<float, 4>& wx, const Lanes<float, 4>& wy) {
  const auto part = [&](int row, int k) { return toFloat(load<4>(rows[row] + 4 * k)); };
  if constexpr (channels == 4 && order == CubicOrder::inner) {
    const auto along = [&](int row) {
      return inTurn(part(row, 0) * lane<0>(wx), part(row, 1) * lane<1>(wx), part(row, 2) * lane<2>(wx),
                    part(row, 3) * lane<3>(wx));
    };
    return inPairs(along(0) * lane<0>(wy), along(1) * lane<1>(wy), along(2) * lane<2>(wy), along(3) * lane<3>(wy));
  } else {
    const auto down = [&](int k) {
      const auto a = part(0, k) * lane<0>(wy), b = part(1, k) * lane<1>(wy), c = part(2, k) * lane<2>(wy),
                 d = part(3, k) * lane<3>(wy);
      return channels == 1 ? inPairs(a, b, c, d) : inTurn(a, b, c, d);
    };
    if constexpr (channels == 1) {
      return down(0) * wx;  // whose sum in pairs remains
    } else if constexpr (channels == 3) {
      const auto a = (__m128i)down(0).v, b = (__m128i)down(1).v, c = (__m128i)down(2).v;
      const auto pixel = [](__m128i x) { return Lanes<float, 4>{(Vector<float>)x}; };
      return inPairs(pixel(a) * lane<0>(wx), pixel(_mm_alignr_epi8(b, a, 12)) * lane<1>(wx),
                     pixel(_mm_alignr_epi8(c, b, 8)) * lane<2>(wx), pixel(_mm_srli_si128(c, 4)) * lane<3>(wx));
    } else {
      return inPairs(down(0) * lane<0>(wx), down(1) * lane<1>(wx), down(2) * lane<2>(wx), down(3) * lane<3>(wx));
    }
  }
}

template <int channels>
VEK_INLINE void cubicPixel64f(const double* const rows[4], const Lanes<double, 4>& wx, const Lanes<double, 4>& wy,
                              double* result) {
  double x[4], y[4];
  store(x, wx);
  store(y, wy);
  for (int c = 0; c < channels; ++c) {
    double t[4];
    for (int k = 0; k < 4; ++k) {
      const auto tap = [&](int row) {
        double value;
        std::memcpy(&value, rows[row] + k * channels + c, sizeof(value));
        return value * y[row];
      };
      t[k] = (channels == 1 ? inPairs(tap(0), tap(1), tap(2), tap(3)) : inTurn(tap(0), tap(1), tap(2), tap(3))) * x[k];
    }
    result[c] = channels == 4 ? inPairs(t[0], t[1], t[2], t[3]) : inPairs(t[0], t[2], t[1], t[3]);
  }
}

// Writes pixels one after another from the rows of their taps.
template <class T, int channels, CubicOrder order>
class CubicPixels {
 public:
  using W = std::conditional_t<sizeof(T) == 8, double, float>;

  CubicPixels(const SampledImage& src, int count, void* dst)
      : weights_(*static_cast<const CubicWeights<W>*>(src.weights)), to_(static_cast<uint8_t*>(dst)), left_(count) {}

  VEK_INLINE void write(const T* const rows[4], double fx, double fy) {
    const auto wx = weights_.at((W)fx), wy = weights_.at((W)fy);
    if constexpr (sizeof(T) == 8) {
      double pixel[channels];
      cubicPixel64f<channels>(rows, wx, wy, pixel);
      std::memcpy(to_, pixel, sizeof(pixel));
    } else {
      auto pixel = cubicPixel<T, channels, order>(rows, wx, wy);
      if constexpr (channels == 1) {
        const auto pairs = _mm_hadd_ps((__m128)pixel.v, (__m128)pixel.v);
        pixel = {_mm_hadd_ps(pairs, pairs)};
      }
      storePixel<T, channels>(to_, toElements<T>(pixel), --left_ > 0);
    }
    to_ += channels * sizeof(T);
  }

 private:
  const CubicWeights<W>& weights_;
  uint8_t* to_;
  int left_;
};

template <class T, int channels>
void sampleCubicInner(const SampledImage& src, const double* x, const double* y, int count, void* dst) {
  constexpr int pixelSize = channels * sizeof(T);
  const Window w = src.window;
  CubicPixels<T, channels, CubicOrder::inner> pixels(src, count, dst);
  for (int i = 0; i < count; i += 4) {
    const auto px = load<4>(x + i), py = load<4>(y + i);
    const auto column = limited(truncateToInt(px), w.x0 + 1, w.x1 - 2);
    const auto row = limited(truncateToInt(py), w.y0 + 1, w.y1 - 2);
    int32_t columns[4], rows[4];
    double fx[4], fy[4];
    store(columns, column);
    store(rows, row);
    store(fx, px - toDouble(column));
    store(fy, py - toDouble(row));
    for (int k = 0; k < 4 && i + k < count; ++k) {
      const ptrdiff_t before = (ptrdiff_t)(columns[k] - 1) * pixelSize;
      const auto tapRow = [&](int r) { return reinterpret_cast<const T*>(src.pixels.row(rows[k] + r - 1) + before); };
      const T* const taps[] = {tapRow(0), tapRow(1), tapRow(2), tapRow(3)};
      pixels.write(taps, fx[k], fy[k]);
    }
  }
}

// 32f has one order of sums everywhere.
template <class T, int channels, bool hasBorder>
void sampleCubicEdge(const SampledImage& src, const double* x, const double* y, int count, void* dst) {
  constexpr int pixelSize = channels * sizeof(T);
  constexpr double farthest = 2147483640;
  const Window w = src.window;
  CubicPixels<T, channels, sizeof(T) == 4 ? CubicOrder::inner : CubicOrder::edge> pixels(src, count, dst);
  for (int i = 0; i < count; ++i) {
    const auto point = limited(Lanes<double, 2>{(Vector<double>)_mm_setr_pd(x[i], y[i])}, -farthest, farthest);
    int32_t index[4];
    if constexpr (hasBorder && sizeof(T) < 8) store(index, Lanes<int32_t, 4>{truncateToInt(Lanes<double, 2>{_mm_floor_pd((__m128d)point.v)}).v});
    else store(index, Lanes<int32_t, 4>{roundToInt(point - 0.5).v});
    T taps[4][4 * channels];
    const T* const rows[] = {taps[0], taps[1], taps[2], taps[3]};
    for (int r = 0; r < 4; ++r)
      for (int c = 0; c < 4; ++c) {
        const int32_t column = index[0] + c - 1, row = index[1] + r - 1;
        const int32_t nearestColumn = std::clamp(column, w.x0, w.x1), nearestRow = std::clamp(row, w.y0, w.y1);
        const bool isBeyond = hasBorder && (column != nearestColumn || row != nearestRow);
        std::memcpy((void*)(taps[r] + c * channels),
                    isBeyond ? src.border : src.pixels.row(nearestRow) + (ptrdiff_t)nearestColumn * pixelSize, pixelSize);
      }
    pixels.write(rows, point.v[0] - index[0], point.v[1] - index[1]);
  }
}

template <class T, int channels>
constexpr Sampler cubicSampler() {
  return {sampleCubicInner<T, channels>, sampleCubicEdge<T, channels, false>, sampleCubicEdge<T, channels, true>,
          Steps::pairs, Steps::ones, 0};
}

}  // namespace vek
