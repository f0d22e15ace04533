/*
 * Makes the rows of the enlarged image in rising order and keeps the last `kept_` of them in a
 * ring in the work buffer. Asking for a row makes those up to it: from the border's pixel, from a
 * kept copy, or from the image with both sides extended. Older rows have been overwritten and must
 * not be asked for.
 */
#include "frame/bordered_rows.h"

#include <algorithm>

#include "frame/memory.h"

namespace vek {

BorderedBytes::BorderedBytes(Image<const void> image, VekImageSize size, size_t pixelSize, Reach reach,
                             const Border& border, WorkBuffer& memory, int32_t kept, Span columns)
    : image_(image), size_(size), pixelSize_(pixelSize), border_(border),
      kept_(kept > 0 ? kept : reach.top + 1 + reach.bottom), firstColumn_(columns.first - reach.left),
      endColumn_(std::min(columns.end, size.width) + reach.right),
      left_(reach.left * pixelSize), rowSize_((endColumn_ - firstColumn_) * pixelSize),
      memory_(memory.take<uint8_t>(kept_ * rowSize_)), newest_(-reach.top - 1), newestPlace_(-1) {}

uint8_t* BorderedBytes::place(int32_t y) const {
  // With 3 rows kept, newest_ 5 in place 1 and y 3, i is -1 and wraps to place 2.
  const int32_t i = newestPlace_ - (newest_ - y);
  return memory_ + (i < 0 ? i + kept_ : i) * rowSize_;
}

void BorderedBytes::make(int32_t y) {
  // With room for one row, a repeat of it is there already. newestPlace_ is -1 until a first row
  // has been made.
  if (kept_ == 1 && newestPlace_ == 0 && repeats(y)) return;
  if (++newestPlace_ == kept_) newestPlace_ = 0;
  uint8_t* const to = place(y);
  const int32_t source = border_.row(y, size_.height);
  if (source == noSource) return fillPattern({border_.pixel<void>(), pixelSize_}, to, rowSize_);
  if (source < y && source >= y - kept_) {
    // Row `source` of the image may have been written since. Its copy may lie in this very place.
    if (source > y - kept_) copyBytes(place(source), to, rowSize_);
    return;
  }

  const auto* const from = static_cast<const uint8_t*>(image_.row(source));
  const int32_t first = border_.isInMemory(vekBorderLeftFromMemory) ? firstColumn_ : std::max(firstColumn_, 0);
  const int32_t end = border_.isInMemory(vekBorderRightFromMemory) ? endColumn_ : std::min(endColumn_, size_.width);
  const auto at = [=, this](int32_t column) { return from + (ptrdiff_t)column * (ptrdiff_t)pixelSize_; };
  const auto fill = [&](int32_t x, int32_t last) {
    const bool mirrors = border_.kind() >= vekBorderMirrorSkipEdge;
    while (x < last) {
      const int32_t column = border_.column(x, size_.width);
      const void* const pixel = column == noSource ? border_.pixel<void>() : at(column);
      // Replicated and constant borders have the same pixel all along a side, so one call fills
      // it; mirrored columns each have their own source.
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
