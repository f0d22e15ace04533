// Linear resizes of bytes, in 16-bit integers, and of doubles: what strips of floats don't serve. Source rows are
// filtered one by one, and the last two of them make a destination row.
#pragma once

#include "frame/image.h"
#include "frame/spec.h"
#include "sampling/axis_tables.h"

namespace vek {

// Neighbouring destination columns, also with taps beyond the source.
struct RowColumns : DstColumns {
  int32_t firstTap, lastTap;  // taps beyond these source positions take their values
  const void* plan;           // what RowFilter::plan made of the columns, or null
};

struct RowFilter {
  // Makes a pixel for each column of a source row, from the first pixel on.
  void (*filter)(const void* src, const RowColumns& columns, void* filtered);
  // Makes a destination row of two filtered rows.
  void (*combine)(const void* above, const void* below, const void* weight, size_t elements, void* dst);
  // Prepares the filter for some columns; false where it can't.
  bool (*plan)(const DstColumns& columns, void* plan) = nullptr;

  bool operator==(const RowFilter&) const = default;
};

struct RowMethod {
  int channels;
  int elementSize, filteredSize, weightSize;  // bytes
  int filteredSlack;  // elements that the filter writes beyond a row
  RowFilter inner;
  // For pixels with taps beyond the source: bytes are rounded otherwise. Where it combines rows in another way than
  // `inner`, they may start anywhere.
  RowFilter bands;
  bool clamps = false;  // whether the filters themselves keep to firstTap and lastTap, and read no more than taps
};

// `src` is the source's first pixel, `dst` the first one to write. The work buffer has room for two filtered rows from
// its next multiple of 16 on, for 12 bytes, and for the filter's plan.
void scaleRows(const RowMethod& method, Image<const void> src, Image<void> dst, const AxisTables& x,
               const AxisTables& y, WorkBuffer work);

}  // namespace vek
