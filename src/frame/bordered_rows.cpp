#include "frame/bordered_rows.h"

#include <algorithm>
#include <cstring>

#include "frame/memory.h"

namespace vek {

namespace {

constexpr int32_t constant = INT32_MIN;

// Where in memory the border finds the pixel at i, along a side of n pixels; or `constant`.
int32_t sourceOf(int32_t i, int32_t n, VekBorderMode mode, int before, int after) {
  const bool inMemoryBefore = mode & before, inMemoryAfter = mode & after;
  for (;;) {
    const bool isBefore = i < 0 && !inMemoryBefore, isAfter = i >= n && !inMemoryAfter;
    if (!isBefore && !isAfter) return i;
    switch (mode & 15) {
      case vekBorderReplicate:
        return isBefore ? 0 : n - 1;
      case vekBorderMirrorSkipEdge:
        if (n == 1 && !inMemoryBefore && !inMemoryAfter) return 0;
        i = isBefore ? -i : 2 * n - 2 - i;
        break;
      case vekBorderMirrorWithEdge:
        i = isBefore ? -1 - i : 2 * n - 1 - i;
        break;
      default:
        return constant;
    }
  }
}

}  // namespace

BorderedBytes::BorderedBytes(Image<const void> image, VekImageSize size, size_t pixelSize, Reach reach, Border border,
                             void* memory, int32_t kept, Columns columns)
    : image_(image), size_(size), pixelSize_(pixelSize), border_(border), memory_(static_cast<uint8_t*>(memory)),
      kept_(kept > 0 ? kept : reach.top + 1 + reach.bottom), firstColumn_(columns.first - reach.left),
      endColumn_(columns.first + std::min(columns.count, size.width - columns.first) + reach.right),
      left_(reach.left * pixelSize), rowSize_((endColumn_ - firstColumn_) * pixelSize), newest_(-reach.top - 1),
      newestPlace_(-1) {
  if ((border.mode & 15) == vekBorderFromMemory) border_.mode |= 0xF0;
}

uint8_t* BorderedBytes::place(int32_t y) const {
  const int32_t i = newestPlace_ - (newest_ - y);
  return memory_ + (i < 0 ? i + kept_ : i) * rowSize_;
}

void BorderedBytes::make(int32_t y) {
  if (++newestPlace_ == kept_) newestPlace_ = 0;
  uint8_t* const to = place(y);
  const VekBorderMode mode = border_.mode;
  const int32_t source = sourceOf(y, size_.height, mode, vekBorderTopFromMemory, vekBorderBottomFromMemory);
  if (source == constant) return fillPattern({border_.value, pixelSize_}, to, rowSize_);
  if (source < y && source >= y - kept_) {
    // Row `source` of the image may have been written since. Its copy may lie in this very place.
    if (source > y - kept_) copyBytes(place(source), to, rowSize_);
    return;
  }

  const auto* const from = static_cast<const uint8_t*>(image_.row(source));
  const int32_t first = mode & vekBorderLeftFromMemory ? firstColumn_ : std::max(firstColumn_, 0);
  const int32_t end = mode & vekBorderRightFromMemory ? endColumn_ : std::min(endColumn_, size_.width);
  const auto make = [&](int32_t x) {
    const int32_t column = sourceOf(x, size_.width, mode, vekBorderLeftFromMemory, vekBorderRightFromMemory);
    const auto* pixel = static_cast<const uint8_t*>(border_.value);
    if (column != constant) pixel = from + (ptrdiff_t)column * (ptrdiff_t)pixelSize_;
    uint8_t* const copy = to + (x - firstColumn_) * pixelSize_;
    for (size_t i = 0; i < pixelSize_; ++i) copy[i] = pixel[i];
  };
  for (int32_t x = firstColumn_; x < first; ++x) make(x);
  copyBytes(from + (ptrdiff_t)first * (ptrdiff_t)pixelSize_, to + (first - firstColumn_) * pixelSize_, (end - first) * pixelSize_);
  for (int32_t x = end; x < endColumn_; ++x) make(x);
}

}  // namespace vek
