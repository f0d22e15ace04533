// Scaling by tables: every destination column and row has a source position and weights, whoever made them. A caller
// describes both directions and hands over a method, for instance floatRows<4, uint16_t, C3>:
//
//   const AxisTables x{columnIndex, columnWeights, width}, y{rowIndex, rowWeights, height};
//   scaleRegion(method, method.inner, src, dst, x, y, workBuffer);
//
// The index is that of the source pixel at or before the sample: of four taps, the second. Indices rise or fall (then
// the image is mirrored) in even steps, as positions do that were scaled by one factor and rounded. `src` is the source
// pixel with the indices 0 and 0, `dst` the first pixel to write. Taps lie in memory, or beyond firstTap and lastTap.
// Tables of four weights start at multiples of 16 bytes.
#pragma once

#include <climits>

#include "frame/image.h"
#include "frame/spec.h"
#include "sampling/row_filter.h"

namespace vek {

// Some positions of an axis: `first`, and each that is a multiple of `step` behind it.
struct EvenPositions {
  int32_t first = INT_MAX, step = 1;

  // f(i) for those in a span.
  template <class F>
  void forEachIn(Span span, F f) const {
    if (first >= span.end) return;
    int64_t i = first;
    if (i < span.first) i += ((int64_t)span.first - i + step - 1) / step * step;
    for (; i < span.end; i += step) f((int32_t)i);
  }
};

struct AxisTables {
  const int32_t* index;
  const void* weights;  // Taps::weightSize bytes for each position
  int32_t count;
  int32_t firstTap = INT_MIN, lastTap = INT_MAX;  // taps beyond these source positions take their values
  // Where the fraction between two taps may be 1. The second is the result there, though the first may be huge.
  EvenPositions onNext = {};
};

// The work buffer has room for regionWorkSize() bytes from its next multiple of 16 on. Where the filter makes a plan,
// planSize() bytes follow.
void scaleRegion(const TileMethod& method, const RowFilter& filter, Image<const void> src, Image<void> dst,
                 const AxisTables& x, const AxisTables& y, WorkBuffer work);

// The same by two filters: `inner` for the positions in innerX and innerY, `bands` around them. These may use another
// 12 bytes of the work buffer.
void scaleBands(const TileMethod& method, Image<const void> src, Image<void> dst, const AxisTables& x,
                const AxisTables& y, Span innerX, Span innerY, WorkBuffer work);

// The positions whose taps all lie from firstTap to lastTap. Indices rise.
Span innerRange(const AxisTables& axis, int taps);

// The same where `bands` are the pixels with taps beyond firstTap or lastTap. Indices rise.
void scaleTile(const TileMethod& method, Image<const void> src, Image<void> dst, const AxisTables& x,
               const AxisTables& y, WorkBuffer work);

constexpr int64_t filteredRowBytes(const TileMethod& method, int32_t columns) {
  return (((int64_t)columns * method.channels + method.filteredSlack) * method.filteredSize + 15) & ~(int64_t)15;
}
constexpr int64_t regionWorkSize(const TileMethod& method, int32_t columns) {
  return method.y.count * filteredRowBytes(method, columns);
}
constexpr int64_t planSize(const TileMethod& method, int32_t columns) {
  return method.channels == 1 ? 4 * (int64_t)columns + 44 : 16 * (int64_t)columns + 32;
}

}  // namespace vek
