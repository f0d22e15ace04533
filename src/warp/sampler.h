// How a method makes pixels out of points in the source. Warps and remaps bring the points, a block at a time.
#pragma once

#include "frame/image.h"
#include "frame/lane_moves.h"
#include "sampling/positions.h"
#include "sampling/rounding.h"

namespace vek {

// The first and the last column and row of some pixels.
struct Bounds {
  int32_t x0, y0, x1, y1;
};

struct SampledImage {
  Image<const uint8_t> pixels;  // from the first, which lies in column 0 and row 0
  Bounds bounds;                // of the pixels that may be read
  const void* border;           // a pixel, for points that reach beyond the bounds with vekBorderConstant
  const void* weights;          // of the method
  int32_t onlyColumn = -1;      // that counts where the bounds had to hold two
  double lift = 0;              // how close before a pixel a point counts as on it
  bool isLarge = false;         // more than the caches hold: fetchAhead() counts
};

inline constexpr int pointBlock = 64;  // how many points there are at most
constexpr uint64_t allPoints(int count) { return ~(uint64_t)0 >> (pointBlock - count); }  // a bit for each

// Room for so many, of doubles or floats. Samplers may begin at any of them, and read up to three behind the last.
template <class P = double>
struct PointBlock {
  alignas(16) P x[pointBlock + 4], y[pointBlock + 4];
};

// Makes pixels side by side for neighbouring points. These may lie at any address.
template <class P = double>
using SamplePoints = void(const SampledImage& src, const P* x, const P* y, int count, void* dst);

// How a row's points follow one another where they lie on a line: a point is the sum of an earlier one and a step. The
// last bits of the sums decide which of two pixels an equally near point takes, and whether one on a border is inside.
enum class Steps {
  ones,            // from the point before
  pairs,           // from the one two before
  fours,           // from the one four before; in the first four and the last few, the second two from the first two
  foursFromFirst,  // the same, but all of the first four from the first
  foursInMiddle    // as many one by one as the row lacks to whole fours, then fours, and what is left one by one
};

// Makes rows of pixels for points that lie as these do: x are those of all rows, and y those of all columns. From one
// column to the next it is no more than a pixel.
using SampleGrid = void(const SampledImage& src, const double* x, int columns, const double* y, int rows,
                        Image<uint8_t> dst);

struct Sampler {
  SamplePoints<>* inner;     // for points between pixels within the bounds
  SamplePoints<>* clamped;   // for any points; pixels beyond the bounds are the nearest within
  SamplePoints<>* bordered;  // for any points; pixels beyond the bounds are the border
  Steps innerSteps, edgeSteps;
  double offset;  // that the points have been given
  SampleGrid* innerGrid = nullptr;  // the same as `inner`, where the method has it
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

// Coordinates, or the pixels that they lie beside by less than `distance`.
template <int N>
VEK_INLINE Lanes<double, N> onPixel(const Lanes<double, N>& p, double distance = hair) {
  const auto pixel = toWhole<_MM_FROUND_TO_NEAREST_INT>(p);
  return select(magnitude(p - pixel) < distance, pixel, p);
}

// Asks for the pixels of a block, in all of the rows, before the first is made: by itself, the processor waits for one
// after the other. For smaller pixels this takes longer than it saves.
template <int pixelSize, class... Row>
VEK_INLINE void fetchAhead(const SampledImage& src, const int32_t* offset, int count, const Row*... row) {
  if (pixelSize < 12 || !src.isLarge) return;
  for (int i = 0; i < count; ++i) (prefetchLine(row + offset[i]), ...);
}

// The channels of a pixel, and nothing beside it; there are four lanes for one and three of them too.
template <class T, int channels>
VEK_INLINE Lanes<float, 4> loadPixel(const void* from) {
  return toFloat(Lanes<T, 4>{(Vector<T>)readPixel<channels * sizeof(T)>(from)});
}

template <class T, int channels>
VEK_INLINE void storePixel(void* to, const Lanes<float, 4>& sums) {
  T elements[4];
  store(elements, toElement<T>(sums));
  std::memcpy(to, (const void*)elements, channels * sizeof(T));
}

// The same of three or four doubles. Three fill two registers with the second one in both.
template <int channels>
VEK_INLINE Lanes<double, 4> loadPixel64f(const double* from) { return {load<2>(from), load<2>(from + channels - 2)}; }
template <int channels>
VEK_INLINE void storePixel64f(double* to, const Lanes<double, 4>& pixel) {
  store(to, pixel.lo);
  store(to + channels - 2, pixel.hi);
}

// Four results of one channel.
template <class T>
VEK_INLINE void storeSingles(void* to, const Lanes<float, 4>& sums) { store(static_cast<T*>(to), toElement<T>(sums)); }

// make(i, to) writes the pixels of the points i to i + 3; of the last four only those that count are kept.
template <int pixelSize, class F>
VEK_INLINE void sampleFours(int count, void* dst, F make) {
  uint8_t* to = static_cast<uint8_t*>(dst);
  for (int i = 0; i < count; i += 4, to += 4 * pixelSize) {
    uint8_t last[4 * pixelSize];
    const bool areAll = count - i >= 4;
    make(i, areAll ? to : last);
    if (!areAll) std::memcpy(to, last, (count - i) * pixelSize);
  }
}

// Four pixels side by side, of three or four channels, from lanes for four.
template <class T, int channels>
VEK_INLINE void storeElements(void* to, const Lanes<T, 16>& elements) {
  T* const p = static_cast<T*>(to);
  if constexpr (channels == 4) {
    store(p, elements);
  } else if constexpr (sizeof(T) == 1) {
    const auto pixels = (__m128i)shuffleBytes(elements, Vector<int8_t>{0, 1, 2, 4, 5, 6, 8, 9, 10, 12, 13, 14}).v;
    _mm_storel_epi64((__m128i*)to, pixels);
    const int32_t last = _mm_extract_epi32(pixels, 2);
    std::memcpy(p + 8, &last, 4);
  } else if constexpr (sizeof(T) == 2) {
    const auto pairs = shuffleBytes(elements, Vector<int8_t>{0, 1, 2, 3, 4, 5, 8, 9, 10, 11, 12, 13, -1, -1, -1, -1});
    const auto first = (__m128i)pairs.lo.v, second = (__m128i)pairs.hi.v;
    writeRegister(p, _mm_or_si128(first, _mm_slli_si128(second, 12)));
    _mm_storel_epi64((__m128i*)(p + 8), _mm_srli_si128(second, 4));
  } else {
    // Each pixel's fourth lane gives way to the next pixel.
    store(p, elements.lo.lo);
    store(p + 3, elements.lo.hi);
    store(p + 6, elements.hi.lo);
    const auto last = (__m128i)elements.hi.hi.v;
    const int32_t third = _mm_extract_epi32(last, 2);
    _mm_storel_epi64((__m128i*)(p + 9), last);
    std::memcpy((void*)(p + 11), &third, 4);
  }
}

template <class T, int channels>
VEK_INLINE void storeRounded(void* to, const Lanes<float, 16>& sums) {
  storeElements<T, channels>(to, toElement<T>(sums));
}

}  // namespace vek
