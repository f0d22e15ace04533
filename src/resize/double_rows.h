// Linear resize of doubles.
#pragma once

#include "resize/linear_rows.h"
#include "sampling/float_rows.h"

namespace vek {

// Has the parameters of combineDoubles() so that either can stand in a RowFilter; the second row
// and the weight are ignored.
inline void copyDoubles(const void* above, const void*, const void*, size_t elements, void* dst) {
  std::memcpy(dst, above, elements * sizeof(double));
}

inline void combineDoubles(const void* first, const void* second, const void* weight, size_t elements, void* dst) {
  const auto *const above = static_cast<const double*>(first), *const below = static_cast<const double*>(second);
  // One weight for the whole row, in both lanes.
  const auto fraction = broadcast<2>(*static_cast<const double*>(weight));
  storeRow<double, 8>(static_cast<double*>(dst), elements, [=](size_t i) {
    return between(load<2>(above + i), load<2>(below + i), fraction);
  });
}

template <int Channels>
void filterDoubles(const void* row, const RowColumns& columns, void* filtered) {
  filterRow<BetweenTwo<1>, innerZone, Channels, double, double>(row, columns, filtered);
}

template <int Channels>
void copyColumns(const void* row, const RowColumns& columns, void* filtered) {
  // Where the width is kept the columns are consecutive, so only the first index is read. The cast
  // comes before the product, which could otherwise overflow 32 bits.
  std::memcpy(filtered, static_cast<const double*>(row) + (ptrdiff_t)columns.index[0] * Channels,
              columns.count * Channels * sizeof(double));
}

// Directions that keep their size are copied.
template <class Layout>
RowMethod doubleRows(bool keepsWidth, bool keepsHeight) {
  constexpr int C = Layout::channels;
  // Each direction is chosen by itself. Filtered rows are plain doubles in every case, so any
  // filter goes with any combine, and the bands can share the pair.
  const RowFilter filter = {keepsWidth ? copyColumns<C> : filterDoubles<C>, keepsHeight ? copyDoubles : combineDoubles};
  return {.channels = C, .elementSize = sizeof(double), .filteredSize = sizeof(double), .weightSize = sizeof(double),
          .filteredSlack = 0, .inner = filter, .bands = filter};
}

}  // namespace vek
