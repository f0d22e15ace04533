// Sums of a row's values in doubles, for callers who ask for accuracy. Each has an order of its own, which decides the
// last bits: several lanes per channel, of which the first goes on from the sum before. The rows start with sums of 0.
//
//   addInPairs(sums, width, [=](size_t i) { return (double)row[i]; });
//
// Where all values belong to one channel, two sums may be those of the even and of the odd columns.
#pragma once

#include <algorithm>
#include <cstddef>

#include "frame/lanes.h"

namespace vek {

// Sums in single precision are emptied into doubles after so many additions. That keeps them right to 1e-4 of their
// value, however many there are.
inline constexpr int32_t mostAdditions = 4096;

// Up to `Most` sums that grow side by side, and what they were emptied into.
template <size_t Most>
class Totals {
 public:
  // Asked before so many additions more to each of n sums: whether these were emptied, and begin anew.
  bool take(int32_t additions, const float* sums, size_t n) {
    added_ += additions;
    if (added_ <= mostAdditions) return false;
    added_ = additions;
    add(sums, n);
    return true;
  }
  // The sums become the totals.
  void finish(float* sums, size_t n) {
    if (!hasAny_) return;
    add(sums, n);
    for (size_t i = 0; i < n; ++i) storeOne(sums + i, (float)totals_[i]);
  }

 private:
  void add(const float* sums, size_t n) {
    if (!hasAny_) std::fill_n(totals_, n, 0.0);
    hasAny_ = true;
    for (size_t i = 0; i < n; ++i) totals_[i] += loadOne(sums + i);
  }

  int32_t added_ = 0;
  bool hasAny_ = false;
  double totals_[Most];
};

// From here on, floats do not hold the squares of numbers. Where these are summed such pixels are gaps in the picture,
// whatever their sign, like infinities and NaNs.
inline constexpr float leastGap = 0x1p64f;
inline constexpr double squareOfGap = 0x1p128;

// The pixels from `from` on, `count` of them, which is a multiple of `lanes`. The last channel may have fewer lanes.
// From one pixel to the next it is `pitch` elements, if there are more than channels that are summed.
template <int lanes, int lanesOfLast = lanes, int pitch = 0, int Channels>
VEK_INLINE size_t addInLanes(double (&sums)[Channels], size_t from, size_t count, auto value) {
  double partial[lanes][Channels] = {};
  for (int c = 0; c < Channels; ++c) partial[0][c] = sums[c];
  const size_t end = from + count;
  for (size_t x = from; x < end; x += lanes)
    VEK_UNROLL for (int lane = 0; lane < lanes; ++lane)
      VEK_UNROLL for (int c = 0; c < Channels; ++c)
        partial[c == Channels - 1 ? lane % lanesOfLast : lane][c] += value((x + lane) * std::max(pitch, Channels) + c);
  for (int half = lanes / 2; half > 0; half /= 2)
    for (int lane = 0; lane < half; ++lane)
      for (int c = 0; c < Channels; ++c) partial[lane][c] += partial[lane + half][c];
  for (int c = 0; c < Channels; ++c) sums[c] = partial[0][c];
  return end;
}

template <int Channels>
VEK_INLINE void addInPairs(double (&sums)[Channels], size_t width, auto value) {
  const size_t x = addInLanes<2>(sums, 0, width / 2 * 2, value);
  addInLanes<1>(sums, x, width % 2, value);
}

// The same, but whole groups of eight pixels first.
template <int pitch = 0, int Channels>
VEK_INLINE void addInEights(double (&sums)[Channels], size_t width, auto value) {
  size_t x = addInLanes<2, 2, pitch>(sums, 0, width / 8 * 8, value);
  x = addInLanes<2, 2, pitch>(sums, x, width % 8 / 2 * 2, value);
  addInLanes<1, 1, pitch>(sums, x, width % 2, value);
}

VEK_INLINE void addInQuads(double (&sums)[1], size_t width, auto value) {
  const size_t x = addInLanes<4>(sums, 0, width / 4 * 4, value);
  addInLanes<1>(sums, x, width % 4, value);
}

// Even and odd columns.
VEK_INLINE void addColumns(double (&sums)[2], size_t width, auto value) {
  const size_t pairs = width / 2, pair = addInLanes<4>(sums, 0, pairs / 4 * 4, value);
  addInLanes<1>(sums, pair, pairs % 4, value);
  if (width % 2 != 0) sums[0] += value(width - 1);
}

// The same with fewer lanes for the odd ones.
VEK_INLINE void addColumnsUnevenly(double (&sums)[2], size_t width, auto value) {
  const size_t pairs = width / 2;
  size_t pair = addInLanes<4, 2>(sums, 0, pairs / 8 * 8, value);
  pair = addInLanes<2>(sums, pair, pairs % 8 / 2 * 2, value);
  addInLanes<1>(sums, pair, pairs % 2, value);
  if (width % 2 != 0) sums[0] += value(width - 1);
}

}  // namespace vek
