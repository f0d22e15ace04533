// Pixels that are no part of the picture: NaNs, infinities, and numbers as large as the marks for no data. A Fourier
// transform would spread them over a whole block. So zeros take their place in the block, and results with a gap under
// their window are marked when all are there.
#pragma once

#include "correlation/overlay.h"
#include "frame/spec.h"

namespace vek {

// Whether there is any among n pixels: what is no number, or one of `least` and more, whatever its sign.
bool haveGaps(const float* pixels, size_t n, float least);

// The same, and puts a 0 in the place of each.
bool closeGaps(float* pixels, size_t n, float least);

// dst = NaN where a result has a gap under its window. The first window has its top left pixel at (x, y), which may lie
// outside the image. The time does not grow with the windows, if the memory has room for an integer for each pixel in a
// row of one.
void markGaps(const ZeroBordered<float>& image, float least, VekImageSize window, int32_t x, int32_t y,
              Image<float> dst, VekImageSize size, WorkBuffer memory);

}  // namespace vek
