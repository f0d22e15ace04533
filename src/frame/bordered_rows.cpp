#include "frame/bordered_rows.h"

#include <algorithm>

#include "frame/memory.h"

namespace vek {

namespace {

// The same along any side of n pixels.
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
        return noSource;
    }
  }
}

void repeatPixel(const void* pixel, size_t pixelSize, uint8_t* to, size_t count) {
  copyBytes(pixel, to, pixelSize);
  const size_t size = count * pixelSize;
  for (size_t done = pixelSize; done < size; done *= 2) copyBytes(to, to + done, std::min(done, size - done));
}

}  // namespace

int32_t sourceRow(int32_t y, int32_t height, VekBorderMode mode) {
  return sourceOf(y, height, mode, vekBorderTopFromMemory, vekBorderBottomFromMemory);
}
int32_t sourceColumn(int32_t x, int32_t width, VekBorderMode mode) {
  return sourceOf(x, width, mode, vekBorderLeftFromMemory, vekBorderRightFromMemory);
}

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
  const int32_t source = sourceRow(y, size_.height, mode);
  if (source == noSource) return fillPattern({border_.value, pixelSize_}, to, rowSize_);
  if (source < y && source >= y - kept_) {
    // Row `source` of the image may have been written since. Its copy may lie in this very place.
    if (source > y - kept_) copyBytes(place(source), to, rowSize_);
    return;
  }

  const auto* const from = static_cast<const uint8_t*>(image_.row(source));
  const int32_t first = mode & vekBorderLeftFromMemory ? firstColumn_ : std::max(firstColumn_, 0);
  const int32_t end = mode & vekBorderRightFromMemory ? endColumn_ : std::min(endColumn_, size_.width);
  const auto at = [=, this](int32_t column) { return from + (ptrdiff_t)column * (ptrdiff_t)pixelSize_; };
  const auto fill = [&](int32_t x, int32_t last) {
    const bool mirrors = (mode & 15) >= vekBorderMirrorSkipEdge;
    while (x < last) {
      const int32_t column = sourceColumn(x, size_.width, mode);
      const void* const pixel = column == noSource ? border_.value : at(column);
      const int32_t count = mirrors ? 1 : last - x;
      repeatPixel(pixel, pixelSize_, to + (x - firstColumn_) * pixelSize_, count);
      x += count;
    }
  };
  fill(firstColumn_, first);
  copyBytes(at(first), to + (first - firstColumn_) * pixelSize_, (end - first) * pixelSize_);
  fill(end, endColumn_);
}

}  // namespace vek
