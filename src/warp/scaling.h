// Transforms that only scale and shift need no point for each pixel. There are two ways to make use of that. Callers
// know their last bits, so neither can do the other's work:
//
// - Strips, as in resizes, sum along rows first. They make the large parts of larger pictures, by most types: what this
//   file is about.
// - Grids (Sampler::innerGrid) sum down columns first, like points do. They make other pixels that points would make,
//   for the methods that have one.
#pragma once

#include "warp/plan.h"
#include "warp/tile.h"

namespace vek {

struct ScalingSizes {
  int64_t spec = 0, init = unusedBuffer;
};

// Puts the tables behind those of the plan where the transform is such a one. Returns what a query tells: how much
// larger they make the spec, and the whole size of the initialisation's buffer.
ScalingSizes planScaling(WarpSpec& spec, const Transform& toDst, const TablePlan& plan);

// The work buffer for a tile, as callers are told.
int64_t scalingWorkSize(const WarpSpec& spec, VekImageSize tile);

// The part of the tile that is scaled, whose width is 0 where the tile has too little of it to be worth the tables.
VekImageRect scaledPart(const WarpSpec& spec, VekImageRect tile);

// `src` is the source's first pixel, `dst` the part's.
void scalePart(const WarpSpec& spec, const StripMethod& method, VekImageRect part, Image<const void> src,
               Image<void> dst, WorkBuffer work);

}  // namespace vek
