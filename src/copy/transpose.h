// Transposition of images, for mirror images about a diagonal.
#pragma once

#include <cstddef>

#include "frame/image.h"

namespace vek {

// Pixels of 1, 2 or 4 bytes; `size` is the source's. The images must not overlap.
void transposeImage(Image<const void> src, Image<void> dst, VekImageSize size, size_t pixelSize);

}  // namespace vek
