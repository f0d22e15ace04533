// Remapping as exported, also for volumes of one plane.
#pragma once

#include "frame/image.h"
#include "vek/remap.h"

namespace vek {

// The places of pixels in the source: doubles for images of doubles, and floats for others.
template <class P>
struct Maps {
  Image<const P> x, y;
};

template <class Layout, class T, class P>
VekStatus remapImage(Layout, Image<const T> src, VekImageSize srcSize, VekImageRect srcRoi, const Maps<P>& maps,
                     Image<T> dst, VekImageSize dstSize, int32_t interpolation);

}  // namespace vek
