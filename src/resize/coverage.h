// Which source pixels a smaller destination pixel covers in one direction, and how much of each.
#pragma once

#include <algorithm>
#include <cstdint>

namespace vek {

// One period of an axis. Position after position, `pairs` source pixels, counted from the first of the period, and the
// covered part of each; those that fill a position up have the weight 0.
struct Coverage {
  int32_t srcPeriod, dstPeriod, pairs;
  const int32_t* index;
  const float* weights;

  bool isScaled() const { return srcPeriod != dstPeriod; }
  int32_t pixel(int32_t position, int32_t pair) const {
    return position / dstPeriod * srcPeriod + index[position % dstPeriod * pairs + pair];
  }
  int32_t first(int32_t position) const { return pixel(position, 0); }
  int32_t last(int32_t position) const { return pixel(position, pairs - 1); }
};

// The most source pixels that a destination pixel touches.
constexpr int32_t coveragePairs(uint32_t srcPeriod, uint32_t dstPeriod) {
  return (int32_t)(srcPeriod / dstPeriod + std::min(srcPeriod % dstPeriod, 2u));
}

// What averageAreas() takes of a work buffer for so many positions, wherever they begin: the pixels that they cover. Of
// very wide images callers are told a few more.
constexpr int64_t coveredRowSize(uint32_t srcPeriod, uint32_t dstPeriod, int64_t positions, int32_t channels) {
  const int64_t covered = positions * srcPeriod / dstPeriod + 3;
  return 4 * channels * (covered + (covered >> 21)) + 32;
}

// The lengths have no common divisor, and the source is no shorter.
void fillCoverage(int32_t srcPeriod, int32_t dstPeriod, int32_t* index, float* weights);

}  // namespace vek
