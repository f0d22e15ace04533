// Samplers for mapped points with taps beyond the image, which are its nearest pixels, and for 64f by Lanczos. Sums are
// formed in double, and halves are rounded up.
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

// --- Catmull-Rom ----------------------------------------------------------------------------------------------

template <class T, int channels, class P>
void sampleCatmullRomEdge(const SampledImage& src, const P* x, const P* y, int count, void* dst) {
  constexpr int taps = 4;
  struct Axis {
    int32_t index[taps];
    double weights[taps];

    Axis(P at, int32_t last, double lift) {
      const int32_t before = (int32_t)(at + (P)lift);
      for (int k = 0; k < taps; ++k) index[k] = std::clamp(before + k - 1, 0, last);
      const P fraction = at - (P)before;
      const double t = fraction;
      if constexpr (sizeof(P) == 8) weights[0] = ((-0.5 * t * t + t) - 0.5) * t;
      else weights[0] = (-0.5 * t * t - 0.5) * t + (double)(fraction * fraction);
      weights[1] = (1.5 * t - 2.5) * t * t + 1;
      weights[2] = ((-1.5 * t * t + (t + t)) + 0.5) * t;
      weights[3] = (t * t - t) * t * 0.5;
    }
  };
  uint8_t* to = static_cast<uint8_t*>(dst);
  for (int i = 0; i < count; ++i, to += channels * sizeof(T)) {
    const Axis columns(loadOne(x + i), src.bounds.x1, src.lift), rows(loadOne(y + i), src.bounds.y1, src.lift);
    T result[channels];
    for (int c = 0; c < channels; ++c) {
      const auto row = [&](int r) {
        const T* const p = reinterpret_cast<const T*>(src.pixels.row(rows.index[r]));
        const auto product = [&](int k) {
          return loadOne(p + (ptrdiff_t)columns.index[k] * channels + c) * columns.weights[k];
        };
        double sum = product(0);
        for (int k = 1; k < taps; ++k) sum += product(k);
        return sum * rows.weights[r];
      };
      double sum = row(taps - 1);
      for (int r = 0; r < taps - 1; ++r) sum += row(r);
      result[c] = roundedUp<T>(sum);
    }
    std::memcpy(to, (const void*)result, sizeof(result));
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

template <class T, int channels, class P>
void sampleLanczosEdge(const SampledImage& src, const P* x, const P* y, int count, void* dst) {
  uint8_t* to = static_cast<uint8_t*>(dst);
  for (int i = 0; i < count; ++i, to += channels * sizeof(T)) {
    const P px = loadOne(x + i), py = loadOne(y + i);
    const int32_t column = (int32_t)(px + (P)src.lift), row = (int32_t)(py + (P)src.lift);
    const LanczosWeights weights(twoLanes(px - (P)column, py - (P)row));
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
