// The method of warps, remaps and volumes whose source is smaller than a method's taps.
#pragma once

#include "vek/types.h"

namespace vek {

constexpr VekInterpolationMethod methodFor(int32_t shortestSide, VekInterpolationMethod asked) {
  if (shortestSide == 1) return vekInterpNearest;
  if (shortestSide < 4 && asked != vekInterpNearest) return vekInterpLinear;
  return shortestSide < 6 && asked == vekInterpLanczos ? vekInterpCubicLagrange : asked;
}

}  // namespace vek
