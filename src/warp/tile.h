// One tile of a warped image: the checks and the walk that all methods share.
#pragma once

#include "frame/image.h"
#include "sampling/strips.h"
#include "sampling/tile.h"
#include "warp/sampler.h"
#include "warp/spec.h"

namespace vek {

using WarpTile = Tile<VekWarpSpec>;

// The operation that it is for. Those for affine warps take no other specs.
struct WarpOperation {
  VekWarpKind kind;
  VekInterpolationMethod interpolation;
  VekElementType elementType;
  int channels;
  Sampler sampler;
  const StripMethod* scaling;  // the strips of a resize by the same method, where there are some
};

VekStatus warpTile(const WarpTile& tile, const WarpOperation& operation);

}  // namespace vek
