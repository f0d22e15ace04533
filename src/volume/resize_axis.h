// One axis of a resized volume, and what the methods of resizing share.
#pragma once

#include <algorithm>

#include "frame/rows.h"
#include "sampling/positions.h"
#include "sampling/rounding.h"

namespace vek {

struct VolumeAxis {
  int32_t size;            // of the source
  int32_t first, count;    // voxels written
  double step, start;      // as in sampling/positions.h
  bool isExact = false;    // whether a place beside a voxel by a hair is the voxel's

  // The centre of written voxel i among the source's: a voxel outside at most.
  double place(int32_t i) const {
    const double at = std::min(std::max(-1.0, samplePosition((double)first + i, step, start)), (double)size);
    return isExact ? onPixel(at) : at;
  }
  // The voxel that holds it.
  int32_t nearest(int32_t i) const {
    return (int32_t)std::min(std::max(0.0, nearestPosition((double)first + i, step, start)), size - 1.0);
  }
  int32_t within(int32_t voxel) const { return std::clamp(voxel, 0, size - 1); }
};

// The written voxels at places from `low` to before `high`.
inline Span placesOf(const VolumeAxis& axis, double low, double high) {
  Span s = {0, axis.count};
  while (!s.isEmpty() && axis.place(s.first) < low) ++s.first;
  while (!s.isEmpty() && axis.place(s.end - 1) >= high) --s.end;
  return s;
}

// Voxels are rounded near the faces of the source and truncated within.
template <class T>
T roundedVoxel(float x) {
  if constexpr (std::is_same_v<T, float>) return x;
  else return (T)std::clamp(halvesUp(x), 0, (int32_t)std::numeric_limits<T>::max());
}
template <class T, int N>
VEK_INLINE Lanes<T, N> roundedVoxels(const Lanes<float, N>& x) {
  if constexpr (std::is_same_v<T, float>) return x;
  else return saturateTo<T>(halvesUp(x));
}
template <class T, int N>
VEK_INLINE Lanes<T, N> truncatedVoxels(const Lanes<float, N>& x) {
  if constexpr (std::is_same_v<T, float>) return x;
  else return saturateTo<T>(truncateToInt(x));
}

}  // namespace vek
