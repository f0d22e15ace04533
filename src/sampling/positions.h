// Which point of the source a destination pixel shows where an image or a volume gets another size. Pixels are boxes:
// the edges of one image fall on those of the other. Warps take centres to centres instead: warp/geometry.h.
#pragma once

#include <cmath>

namespace vek {

// The centre of destination pixel i, where the source's centres lie at whole numbers. `step` is the source's size over
// the destination's, `start` where the destination begins in the source; adding -0 takes no instruction.
constexpr double samplePosition(double i, double step, double start = -0.0) {
  return (i + 0.5) * step + (start - 0.5);
}

// The whole part of this is the nearest pixel; of two that are equally near, the first.
constexpr double nearestPosition(double i, double step, double start = -0.0) {
  return ((i + 0.5) * step + start) - 1e-10;
}

// What rounding may put between a point and the pixel, side or corner that it is meant to lie on.
inline constexpr double hair = 1e-9;

// A coordinate, or the pixel that it lies beside by no more than a hair. Infinite ones raise no exception.
inline double onPixel(double x) {
  const double pixel = std::floor(x + 0.5);
  return pixel - hair < x && x < pixel + hair ? pixel : x;
}

}  // namespace vek
