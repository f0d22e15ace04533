// Transposition of images of any pixel.
#pragma once

#include <cstddef>

#include "frame/image.h"

namespace vek {

// Pixels of 1, 2, 3, 4, 6, 8, 12 or 16 bytes; `size` is the source's. The images must not overlap.
void transposeImage(Image<const void> src, Image<void> dst, VekImageSize size, size_t pixelSize);

}  // namespace vek
