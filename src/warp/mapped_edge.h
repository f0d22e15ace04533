// Samplers for mapped points with taps beyond the image, which are its nearest pixels. Sums are formed in double, and
// halves are rounded up.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "warp/mapping.h"

namespace vek {

template <class T>
T roundedUp(double value) {
  if constexpr (std::is_integral_v<T>) {
    const double least = std::numeric_limits<T>::min(), greatest = std::numeric_limits<T>::max();
    return (T)(value > greatest ? greatest : value < least ? least : std::floor(value + 0.5));
  } else if constexpr (sizeof(T) == 4) {
    return std::abs(value) < std::numeric_limits<float>::min() ? 0.0f : (float)value;
  } else {
    return value;
  }
}

// The channels of a pixel side by side, or the only one.
template <class T, int channels>
VEK_INLINE auto loadWide(const T* from) {
  if constexpr (channels == 1) {
    return (double)loadOne(from);
  } else if constexpr (std::is_integral_v<T>) {
    return toDouble(bitsAs<int32_t>(widen32(Lanes<T, 4>{(Vector<T>)readPixel<channels * sizeof(T)>(from)})));
  } else {
    const auto first = load<2>(from);
    const Lanes<T, 2> last = {load<channels - 2>(from + 2).v};
    if constexpr (sizeof(T) == 4) return Lanes<double, 4>{toDouble(first), toDouble(last)};
    else return Lanes<double, 4>{first, last};
  }
}

template <class T, int channels, class V>
VEK_INLINE void storeHalvesUp(T* to, const V& sum) {
  if constexpr (channels == 1) {
    storeOne(to, roundedUp<T>(sum));
  } else if constexpr (std::is_integral_v<T>) {
    storePixel<T, channels>(to, toFloat(toWhole<_MM_FROUND_TO_NEG_INF>(sum + 0.5)));
  } else if constexpr (sizeof(T) == 4) {
    const auto isTiny = magnitude(sum) < (double)std::numeric_limits<float>::min();
    storePixel<T, channels>(to, toFloat(select(isTiny, broadcast<4>(0.0), sum)));
  } else {
    store(to, sum.lo);
    store(to + 2, Lanes<double, channels - 2>{sum.hi.v});
  }
}

// --- Catmull-Rom ----------------------------------------------------------------------------------------------

template <class T, int channels, class P>
void sampleCatmullRomEdge(const SampledImage& src, const P* x, const P* y, int count, void* dst) {
  struct Axis {
    int32_t index[4];
    double weights[4];
    int first = 0, last = 3;  // of the taps that count

    Axis(P at, int32_t end, double lift) {
      const int32_t before = (int32_t)(at + (P)lift);
      for (int k = 0; k < 4; ++k) index[k] = std::clamp(before + k - 1, 0, end);
      const P fraction = at - (P)before;
      const double t = fraction;
      if constexpr (sizeof(P) == 8) weights[0] = ((-0.5 * t * t + t) - 0.5) * t;
      else weights[0] = (-0.5 * t * t - 0.5) * t + (double)(fraction * fraction);
      weights[1] = (1.5 * t - 2.5) * t * t + 1;
      weights[2] = ((-1.5 * t * t + (t + t)) + 0.5) * t;
      weights[3] = (t * t - t) * t * 0.5;
      if (std::is_integral_v<T> && t == 0) first = last = 1;
    }
  };
  T* to = static_cast<T*>(dst);
  for (int i = 0; i < count; ++i, to += channels) {
    const Axis columns(loadOne(x + i), src.bounds.x1, src.lift), rows(loadOne(y + i), src.bounds.y1, src.lift);
    const auto row = [&](int r) __attribute__((always_inline)) {
      const T* const p = reinterpret_cast<const T*>(src.pixels.row(rows.index[r]));
      const auto product = [&](int k) __attribute__((always_inline)) {
        return loadWide<T, channels>(p + (ptrdiff_t)columns.index[k] * channels) * columns.weights[k];
      };
      auto sum = product(columns.first);
      for (int k = columns.first + 1; k <= columns.last; ++k) sum += product(k);
      return sum * rows.weights[r];
    };
    auto sum = row(rows.last);
    for (int r = rows.first; r < rows.last; ++r) sum += row(r);
    storeHalvesUp<T, channels>(to, sum);
  }
}

// --- Lanczos --------------------------------------------------------------------------------------------------

// The weights of the six taps around a point, each for the column and for the row. With t from the pixel before the
// point, tap m lies at m - t, and its weight is sinc(m - t) * sinc((m - t) / 3). Expanded, all have sin(pi * t) / t as
// a factor, which goes as they are divided by their sum. What is left divides nothing by 0, and is exactly 0 or 1 where
// the point lies on a pixel.
struct LanczosWeights {
  using Both = Lanes<double, 2>;
  Both of[6];

  LanczosWeights() = default;
  explicit LanczosWeights(const Both& t) {
    const Both tt = t * t, sine = evenSeries<1>(tt), cosine = evenSeries<0>(tt) * (1 / third);
    const Both last = sine * t, half = last * 0.5, high = cosine * 0.8660254037844386;  // the sine of 60 degrees
    const Both smaller = (high - half) * t, larger = (high + half) * t;
    const auto over = [&](const Both& x, double distance) {
      const Both d = broadcast<2>(distance) - t;
      return x / (d * d);
    };
    of[0] = over(smaller, -2);
    of[1] = over(larger, -1) * -1;
    of[2] = sine;
    of[3] = over(smaller, 1);
    of[4] = over(larger, 2) * -1;
    of[5] = over(last * t, 3);
    const Both share = broadcast<2>(1.0) / (((of[0] + of[5]) + (of[1] + of[4])) + (of[2] + of[3]));
    for (Both& weight : of) weight *= share;
  }

 private:
  static constexpr double third = 1.0471975511965976;  // of pi

  // cos(third * t), or with `odd` sin(third * t) / (third * t), for t from 0 to 1; tt is its square.
  template <int odd>
  static Both evenSeries(const Both& tt) {
    static constexpr auto terms = [] {
      std::array<double, 10> terms;
      double term = 1;
      for (int k = 0; k < 10; term *= -third * third / ((2 * k + 1 + odd) * (2 * k + 2 + odd)), ++k) terms[k] = term;
      return terms;
    }();
    const Both square = tt * tt;  // two short sums side by side
    return polynomial(square, terms[8], terms[6], terms[4], terms[2], terms[0]) +
           polynomial(square, terms[9], terms[7], terms[5], terms[3], terms[1]) * tt;
  }
};

// Between integers in one column or row: other taps have no weight. Sums have the order of sampleLanczosEdge().
template <class T, int channels>
[[gnu::noinline]]
void sampleLanczosLine(const SampledImage& src, int32_t column, int32_t row, const Lanes<double, 2>& behind, T* to) {
  const bool isColumn = behind.v[0] == 0;
  const LanczosWeights weights(behind);
  decltype(loadWide<T, channels>(to)) p[6];
  for (int k = 0; k < 6; ++k) {
    // Floats don't hold every index from 2^24 on: the line itself may come to lie behind the last one, too.
    const int32_t x = std::clamp(isColumn ? column : column + k - 2, 0, src.bounds.x1);
    const int32_t y = std::clamp(isColumn ? row + k - 2 : row, 0, src.bounds.y1);
    const T* const pixel = reinterpret_cast<const T*>(src.pixels.row(y)) + (ptrdiff_t)x * channels;
    p[k] = loadWide<T, channels>(pixel) * weights.of[k].v[isColumn];
  }
  storeHalvesUp<T, channels>(to, isColumn ? ((((p[0] + p[1]) + p[2]) + p[3]) + p[4]) + p[5]
                                          : ((p[0] + p[2]) + p[4]) + ((p[1] + p[3]) + p[5]));
}

template <class T, int channels>
void sampleLanczosEdge(const SampledImage& src, const float* x, const float* y, int count, void* dst) {
  uint8_t* to = static_cast<uint8_t*>(dst);
  for (int i = 0; i < count; ++i, to += channels * sizeof(T)) {
    const float px = loadOne(x + i), py = loadOne(y + i);
    const int32_t column = (int32_t)(px + (float)src.lift), row = (int32_t)(py + (float)src.lift);
    const auto behind = twoLanes(px - (float)column, py - (float)row);
    if (std::is_integral_v<T> && (behind.v[0] == 0 || behind.v[1] == 0)) {
      sampleLanczosLine<T, channels>(src, column, row, behind, reinterpret_cast<T*>(to));
      continue;
    }
    const LanczosWeights weights(behind);
    double wx[6];
    int32_t columns[6];
    for (int k = 0; k < 6; ++k) {
      wx[k] = weights.of[k].v[0];
      columns[k] = std::clamp(column + k - 2, 0, src.bounds.x1) * channels;
    }
    T result[channels];
    for (int c = 0; c < channels; ++c) {
      Lanes<double, 2> sums[3] = {};  // of pairs of columns
      VEK_UNROLL for (int r = 0; r < 6; ++r) {
        const T* const p = reinterpret_cast<const T*>(src.pixels.row(std::clamp(row + r - 2, 0, src.bounds.y1))) + c;
        const auto wy = broadcast<2>(weights.of[r].v[1]);
        const auto tap = [&](int k) { return (double)loadOne(p + columns[k]); };
        VEK_UNROLL for (int k = 0; k < 3; ++k)
          sums[k] += twoLanes(tap(2 * k), tap(2 * k + 1)) * wy;
      }
      const auto all = (sums[0] * load<2>(wx) + sums[1] * load<2>(wx + 2)) + sums[2] * load<2>(wx + 4);
      result[c] = roundedUp<T>(all.v[0] + all.v[1]);
    }
    std::memcpy(to, (const void*)result, sizeof(result));
  }
}

}  // namespace vek
