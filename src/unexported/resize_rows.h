// Separable resize one row at a time, for callers that walk an image themselves. A horizontal function takes, for each
// destination position, the offset of the source pixel before the sample, in elements. `Stride` elements make a pixel
// of the image, of which the first `Channels` count; filtered rows hold these alone. The others keep their value.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <type_traits>

#include "frame/image.h"

namespace vek {

// f(element of a filtered row, element of the image) for `count` pixels.
template <int Stride, int Channels, class F>
inline void forEachChannel(size_t count, F f) {
  for (size_t i = 0; i < count; ++i)
    for (int c = 0; c < Channels; ++c) f(i * Channels + c, i * Stride + c);
}

// Integers are truncated after adding a little more than a half, so that halves go up.
template <class T>
inline T elementAbove(float sum) {
  if constexpr (std::is_same_v<T, float>) {
    return sum;
  } else {
    constexpr float low = std::numeric_limits<T>::min(), high = std::numeric_limits<T>::max();
    return (T)std::clamp(sum + 0x1.000004p-1f, low, high);
  }
}

// --- Six taps, weighted --------------------------------------------------------------------------------------------

template <int Stride, int Channels, class T>
void rowSixTaps(const T* src, const int32_t* offsets, const float* weights, float* dst, size_t count) {
  for (size_t i = 0; i < count; ++i, weights += 6)
    for (int c = 0; c < Channels; ++c) {
      const T* const tap = src + offsets[i] + c;
      float sum = 0;
      for (int k = 0; k < 6; ++k) sum += (float)tap[(k - 2) * Stride] * weights[k];
      *dst++ = sum;
    }
}

template <int Stride, int Channels, class T>
void columnSixTaps(T* dst, size_t count, const float* weights, const float* const* rows) {
  forEachChannel<Stride, Channels>(count, [=](size_t from, size_t to) {
    float sum = 0;
    for (int k = 0; k < 6; ++k) sum += rows[k][from] * weights[k];
    dst[to] = elementAbove<T>(sum);
  });
}

// --- Two taps, in integers: weights of 16384 parts -----------------------------------------------------------------

// Filtered rows of bytes keep six bits behind the point.
template <class T>
using FixedRow = std::conditional_t<sizeof(T) == 1, int16_t, T>;

template <int Stride, int Channels, class T>
void rowTwoTapsFixed(const T* src, const int32_t* offsets, const FixedRow<T>* weights, FixedRow<T>* dst, size_t count) {
  constexpr int shift = sizeof(T) == 1 ? 8 : 14;
  for (size_t i = 0; i < count; ++i, weights += 2)
    for (int c = 0; c < Channels; ++c) {
      const T* const tap = src + offsets[i] + c;
      *dst++ = (FixedRow<T>)((tap[0] * weights[0] + tap[Stride] * weights[1] + (1 << (shift - 1))) >> shift);
    }
}

template <int Stride, int Channels, class T>
void columnTwoTapsFixed(T* dst, size_t count, int32_t weight, const FixedRow<T>* above, const FixedRow<T>* below) {
  constexpr int shift = sizeof(T) == 1 ? 20 : 14;
  forEachChannel<Stride, Channels>(count, [=](size_t from, size_t to) {
    const int32_t sum = (above[from] * (16384 - weight) + below[from] * weight + (1 << (shift - 1))) >> shift;
    dst[to] = (T)std::clamp<int32_t>(sum, std::numeric_limits<T>::min(), std::numeric_limits<T>::max());
  });
}

// --- The cubic through four pixels, from their differences ----------------------------------------------------------

struct LagrangeSteps {
  float first, second, third;

  explicit LagrangeSteps(float fraction)
      : first(fraction + 1), second(fraction * 0.5f * first), third((fraction - 1) * 0x1.555554p-2f * second) {}

  float operator()(float start, float d1, float d2, float d3) const {
    return (start + first * d1) + (second * d2 + third * d3);
  }
};

template <int Stride, int Channels, class T>
void rowLagrange(const T* src, const int32_t* offsets, const float* fractions, float* dst, size_t count) {
  for (size_t i = 0; i < count; ++i) {
    const LagrangeSteps at(fractions[i]);
    for (int c = 0; c < Channels; ++c) {
      const T* const tap = src + offsets[i] + c;
      const float a = tap[-Stride], b = tap[0], d = tap[Stride], e = tap[2 * Stride];
      const float d1 = b - a, d2 = (d - b) - d1;
      *dst++ = at(a, d1, d2, ((e - d) - d) + (b - d2));
    }
  }
}

template <int Stride, int Channels, class T>
void columnLagrange(T* dst, size_t count, float fraction, const float* const* rows) {
  const LagrangeSteps at(fraction);
  forEachChannel<Stride, Channels>(count, [=](size_t from, size_t to) {
    const float a = rows[0][from], b = rows[1][from], c = rows[2][from], d = rows[3][from];
    const float d1 = b - a, d2 = (c - b) - d1;
    dst[to] = elementAbove<T>(at(a, d1, d2, (d - d2) + ((b - c) - c)));
  });
}

// --- Sums of rows, from the top -------------------------------------------------------------------------------------

// The sums have the layout of the image.
template <int Stride, int Channels, class T, class Sum>
void sumRows(Image<const T> src, size_t count, int32_t rows, Sum* dst) {
  forEachChannel<Stride, Channels>(count, [=](size_t, size_t at) {
    Sum sum = 0;
    for (int32_t y = 0; y < rows; ++y) sum += (Sum)src.row(y)[at];
    dst[at] = sum;
  });
}

}  // namespace vek
