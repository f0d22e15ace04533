// The tables by which images are scaled: every destination column and row has a source position and weights, whoever
// made them. The index is that of the source pixel at or before the sample: of four taps, the second. Tables of four
// weights start at multiples of 16 bytes.
#pragma once

#include <algorithm>
#include <climits>
#include <cstddef>
#include <cstdint>

#include "frame/assert.h"
#include "frame/image.h"

namespace vek {

// The source pixels, an even number, that make a destination position, and the bytes of their weights.
struct Taps {
  int count, weightSize;
};

// Sums of so many products at most stay in single precision. Longer ones would go astray there, and flat images would
// not stay flat.
inline constexpr int tapsInSingle = 128;

// The taps of a filter without those at its ends that have no weight. One at least is left.
inline Span weighted(const float* weights, int32_t taps) {
  Span some = {0, taps};
  while (some.end > 1 && weights[some.end - 1] == 0) --some.end;
  while (some.first < some.end - 1 && weights[some.first] == 0) ++some.first;
  return some;
}

struct AxisTables {
  const int32_t* index;
  const void* weights;  // Taps::weightSize bytes for each position
  int32_t count;
  int32_t firstTap = INT_MIN, lastTap = INT_MAX;  // taps beyond these source positions take their values
};

// The positions whose taps all lie from firstTap to lastTap. Indices rise.
inline Span innerRange(const AxisTables& axis, int taps) {
  const int32_t *const begin = axis.index, *const end = begin + axis.count;
  VEK_ASSERT(std::is_sorted(begin, end));
  const int64_t first = (int64_t)axis.firstTap + taps / 2 - 1, last = (int64_t)axis.lastTap - taps / 2;
  return {(int32_t)(std::partition_point(begin, end, [=](int32_t i) { return i < first; }) - begin),
          (int32_t)(std::partition_point(begin, end, [=](int32_t i) { return i <= last; }) - begin)};
}

// Neighbouring destination columns.
struct DstColumns {
  size_t count;
  const int32_t* index;  // where in the source each has its first tap, in pixels
  const void* weights;
  int taps;
};

}  // namespace vek
