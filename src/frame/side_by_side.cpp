/*
 * Works down images in batches of short rows. Each call of next() first sends the finished batch's
 * results to the destination, then copies the following rows of all sources into one buffer,
 * behind the room for results. The caller fills results() between calls, so the last batch arrives
 * only with the call that returns false.
 */
#include "frame/side_by_side.h"

#include <cstdlib>

#include "frame/memory.h"

namespace vek {

void SideBySide::writeResults() {
  const ptrdiff_t size = resultSize_, rowSize = rowLength_ * size;
  // Otherwise three of every four elements are copied, and the fourth in the destination keeps its
  // value.
  if (writesAll_) copyRows({memory_, rowSize}, dst_, rowSize, rows_);
  else
    for (ptrdiff_t i = 0; i < rowSize; i += 4 * size)
      copyRows({memory_ + i, rowSize}, dst_.from(i, 0), 3 * size, rows_);
  dst_ = dst_.from(0, rows_);
}

bool SideBySide::next() {
  if (rows_ > 0) {
    if (resultSize_ > 0) writeResults();
    left_ -= rows_;
    rows_ = std::min(rows_, left_);
  } else {
    size_t elementSizes = resultSize_;
    for (const Source* source = sources_; source < sourcesEnd_; ++source) elementSizes += source->elementSize;
    // With 16 elements a row and three one-byte images, 2560 / 48 = 53 rows go together.
    const size_t most = std::clamp<size_t>(atOnce_ / (rowLength_ * elementSizes), 1, 256);
    // In place, rows that lie on each other are worked on in turn, as long ones are.
    const bool overlap = (size_t)std::abs(dst_.stride) < rowLength_ * resultSize_;
    rows_ = overlap ? 1 : std::min(left_, (int32_t)most);
  }
  if (rows_ == 0) return false;
  const size_t copied = rows_ * rowLength_, room = (length() + 15) & -16;
  uint8_t* copies = memory_ + room * resultSize_;
  for (Source* source = sources_; source < sourcesEnd_; ++source) {
    const size_t size = source->elementSize, rowSize = rowLength_ * size;
    if (size == 0) continue;
    const Image<const void> image = {source->data, source->stride};
    copyRows(image, {copies, (ptrdiff_t)rowSize}, rowSize, rows_);
    if (copied < least_) repeatBytes(copies, copied * size, copies, least_ * size);
    source->data = image.row(rows_);
    source->copies = copies;
    copies += room * size;
  }
  return true;
}

}  // namespace vek
