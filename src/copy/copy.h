// Copies and fills of whole pixels and of parts of them, for every family that moves pixels.
#pragma once

#include <cstddef>
#include <cstring>

#include "frame/image.h"
#include "frame/memory.h"

namespace vek {

void fillRows(const PixelPattern& pattern, Image<void> dst, size_t rowBytes, int32_t rows);

// Copies the first `size` bytes of every pixel. The steps are the bytes from one pixel to the next; a source step of 0
// repeats one pixel. What lies between is not written, so other threads may write it.
template <size_t size, size_t srcStep, size_t dstStep>
void copyEach(Image<const void> src, Image<void> dst, VekImageSize roi) {
  for (int32_t y = 0; y < roi.height; ++y) {
    const char* const from = static_cast<const char*>(src.row(y));
    char* const to = static_cast<char*>(dst.row(y));
#pragma GCC unroll 4
    for (size_t x = 0; x < (size_t)roi.width; ++x) std::memcpy(to + x * dstStep, from + x * srcStep, size);
  }
}

}  // namespace vek
