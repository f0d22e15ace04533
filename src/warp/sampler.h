// How a method makes pixels out of points in the source. Warps bring the points, a block at a time; every sampler takes
// them as two arrays of doubles, which may be read up to the next multiple of four.
#pragma once

#include "frame/image.h"
#include "frame/lanes.h"

namespace vek {

// The pixels that may be read, by column and row.
struct Window {
  int32_t x0, y0, x1, y1;
};

struct SampledImage {
  Image<const uint8_t> pixels;  // from the first, which lies in column 0 and row 0
  Window window;
  const void* border;   // a pixel, for points that reach beyond the window with vekBorderConstant
  const void* weights;  // of the method
};

using SamplePoints = void(const SampledImage& src, const double* x, const double* y, int count, void* dst);

// How a row's points follow one another where they lie on a line: a point is the sum of an earlier one and a step. The
// last bits of the sums decide which of two pixels an equally near point takes.
enum class Steps { ones, pairs, fours, foursFromFirst };

struct Sampler {
  SamplePoints* inner;     // for points between the window's pixels
  SamplePoints* clamped;   // for any points; pixels beyond the window are its nearest
  SamplePoints* bordered;  // for any points; pixels beyond the window are the border
  Steps innerSteps, edgeSteps;
  double offset;  // that the points have been given
};

// --- Parts of samplers ----------------------------------------------------------------------------------------

// Points within limits; a NaN gets the lower one.
template <int N>
VEK_INLINE Lanes<double, N> limited(const Lanes<double, N>& p, double low, double high) {
  return min(max(p, low), high);
}
template <int N>
VEK_INLINE Lanes<int32_t, N> limited(const Lanes<int32_t, N>& p, int32_t low, int32_t high) {
  return min(max(p, low), high);
}

// Pixels of one, three or four channels in the first lanes. Addresses need no alignment.
template <class T, int channels>
VEK_INLINE Lanes<T, 4> loadPixel(const void* from) {
  const T* const p = static_cast<const T*>(from);
  if constexpr (channels == 4) {
    return load<4>(p);
  } else {
    T pixel[4] = {};
    std::memcpy((void*)pixel, from, channels * sizeof(T));
    return load<4>(pixel);
  }
}

// `mayPass` allows it to write a fourth channel where there are three.
template <class T, int channels>
VEK_INLINE void storePixel(void* to, const Lanes<T, 4>& pixel, bool mayPass) {
  if (channels == 4 || (channels == 3 && mayPass)) {
    store(static_cast<T*>(to), pixel);
  } else {
    T elements[4];
    store(elements, pixel);
    std::memcpy(to, (const void*)elements, channels * sizeof(T));
  }
}

// Sums as elements, rounded in the caller's mode and limited; what has no integer becomes the least.
template <class T, int N>
VEK_INLINE Lanes<T, N> toElements(const Lanes<float, N>& sums) {
  if constexpr (std::is_same_v<T, float>) return sums;
  else if constexpr (sizeof(T) == 2) return narrow<T>(roundToInt(sums));
  else return narrow<T>(narrow<int16_t>(roundToInt(sums)));
}

}  // namespace vek
