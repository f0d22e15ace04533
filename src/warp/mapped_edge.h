// Samplers for mapped points with taps beyond the image, which are its nearest pixels. Sums are formed in double, and
// halves are rounded up.
#pragma once

#include <algorithm>
#include <cmath>
#include <limits>

#include "frame/c_math.h"
#include "warp/mapping.h"

namespace vek {

struct CatmullRomEdge {
  static constexpr int taps = 4;

  template <class P>
  static void weights(P fraction, double (&w)[taps]) {
    const double t = fraction;
    if constexpr (sizeof(P) == 8) w[0] = ((-0.5 * t * t + t) - 0.5) * t;
    else w[0] = (-0.5 * t * t - 0.5) * t + (double)(fraction * fraction);
    w[1] = (1.5 * t - 2.5) * t * t + 1;
    w[2] = ((-1.5 * t * t + (t + t)) + 0.5) * t;
    w[3] = (t * t - t) * t * 0.5;
  }
};

struct LanczosEdge {
  static constexpr int taps = 6;

  static double sinc(double x) {
    const double angle = x * 3.141592653589793;
    return angle == 0 ? 1 : c_math::sin(angle) / angle;
  }
  template <class P>
  static void weights(P fraction, double (&w)[taps]) {
    P distance = -2 - fraction;
    double sum = 0;
    for (double& weight : w) {
      weight = distance > -3 && distance < 3 ? sinc(distance) * sinc(distance / 3) : 0;
      sum += weight;
      distance += 1;
    }
    for (double& weight : w) weight /= sum;
  }
};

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

template <class T, int channels, class Method, class P>
void sampleMappedEdge(const SampledImage& src, const P* x, const P* y, int count, void* dst) {
  constexpr int taps = Method::taps;
  struct Axis {
    int32_t index[taps];
    double weights[taps];

    Axis(P at, int32_t last, double lift) {
      const int32_t before = (int32_t)(at + (P)lift);
      for (int k = 0; k < taps; ++k) index[k] = std::clamp(before + k + 1 - taps / 2, 0, last);
      Method::weights(at - (P)before, weights);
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

}  // namespace vek
