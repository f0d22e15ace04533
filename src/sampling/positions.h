// Which point of the source a destination pixel shows where an image or a volume gets another size. Pixels are boxes:
// the edges of one image fall on those of the other. Warps take centres to centres instead: warp/geometry.h.
#pragma once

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

}  // namespace vek
