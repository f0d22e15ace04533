// What a method does with rows. The tile operation brings the source pixels of a row into a buffer of its own (stage),
// makes one pixel for each destination column (filter), and a destination row out of `taps` such rows (combine).
#pragma once

#include <cstddef>
#include <cstdint>

namespace vek {

// Neighbouring destination columns.
struct DstColumns {
  size_t count;
  const int32_t* index;  // where in the source each has its first tap, in pixels
  const void* weights;
  const void* plan;  // what TileMethod::plan made of the columns, or null
};

struct RowFilter {
  void (*filter)(const void* src, const DstColumns& columns, void* filtered);
  void (*combine)(const void* const* filtered, const void* weights, size_t elements, void* dst);

  bool operator==(const RowFilter&) const = default;
};

struct TileMethod {
  int taps, channels;
  int elementSize, stagedSize, filteredSize;
  int weightSize;  // of a destination position
  bool inPlace;    // whether the filter takes source rows as they are, where it may read beyond the taps
  void (*stage)(const void* src, void* staged, size_t elements);
  void (*plan)(const DstColumns& columns, void* plan);  // for columns at most two source pixels apart; may be null
  RowFilter inner;
  RowFilter bands;  // for pixels with taps beyond the source: some methods round these otherwise
};

// Filters may read this many bytes beyond the taps of their columns, and write so many elements beyond a filtered row.
// Filtered rows start at multiples of 16 bytes.
inline constexpr int readSlack = 32, filteredSlack = 3;

}  // namespace vek
