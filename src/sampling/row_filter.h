// What a method does with rows: it brings the source pixels of a row into a buffer (stage), makes one pixel for each
// destination column (filter), and a destination row out of as many such rows as the method takes (combine).
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace vek {

// Neighbouring destination columns.
struct DstColumns {
  size_t count;
  const int32_t* index;  // where in the source each has its first tap, in pixels
  const void* weights;
  const void* plan;  // what RowFilter::plan made of the columns, or null
  int taps;
  int32_t firstTap, lastTap;  // taps beyond these source positions take their values
};

// The filtered rows that make a destination row, from the first tap on.
struct FilteredRows {
  const void* memory;
  size_t rowBytes;
  int taps;
  int32_t first, firstTap, lastTap;  // source rows; taps beyond the last two take their values
  int32_t nearest = std::clamp(first, firstTap, lastTap);
  int32_t nearestSlot = slot(nearest, taps);

  // Row y is in the slot that its number gives. It lies at most `slots` rows before the source.
  static int32_t slot(int32_t y, int slots) { return (int32_t)(((uint32_t)y + 2 * (uint32_t)slots) % (uint32_t)slots); }

  const void* operator[](int k) const {
    const int32_t at = nearestSlot + std::clamp(first + k, firstTap, lastTap) - nearest;
    return static_cast<const uint8_t*>(memory) + (size_t)(at < taps ? at : at - taps) * rowBytes;
  }
};

// Sums of so many products at most stay in single precision. Longer ones would go astray there, and flat images would
// not stay flat.
inline constexpr int tapsInSingle = 128;

struct RowFilter {
  void (*filter)(const void* src, const DstColumns& columns, void* filtered);
  void (*combine)(const FilteredRows& rows, const void* weights, size_t elements, void* dst);
  // Prepares the filter for columns whose indices rise; false where it can't. With a plan it reads the taps alone.
  bool (*plan)(const DstColumns& columns, void* plan) = nullptr;
  bool clamps = false;  // whether the filter, of two taps, itself keeps to firstTap and lastTap and reads no more

  bool operator==(const RowFilter&) const = default;
};

// The source pixels, an even number, that make a destination position, and the bytes of their weights.
struct Taps {
  int count, weightSize;
};

struct TileMethod {
  Taps x, y;
  int channels;
  int elementSize, stagedSize, filteredSize;
  int filteredSlack;  // elements that the filter writes beyond a row
  bool readsSource;  // whether the filter takes source rows as they are, where it may read beyond the taps
  void (*stage)(const void* src, void* staged, size_t elements);
  RowFilter inner;
  // For pixels with taps beyond the source: some methods round these otherwise. Where it combines rows in another way
  // than `inner`, they may start anywhere.
  RowFilter bands;
};

// Filters may read this many bytes beyond the taps of their columns. Filtered rows start at multiples of 16 bytes, and
// combining them may take whole registers: what means nothing there is 0, or an ordinary number.
inline constexpr int readSlack = 32;

}  // namespace vek
