// Copies of whole pixels, for every family that moves rows.
#pragma once

#include <cstddef>

#include "frame/image.h"

namespace vek {

// Copies rows of `rowBytes` bytes, top row first. Source and destination may be the same image.
void copyRows(Image<const void> src, Image<void> dst, size_t rowBytes, int32_t rows);

}  // namespace vek
