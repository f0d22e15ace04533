// Scaling by tables, with sums of floats. The image is made in strips of columns, so that their filtered rows stay in
// the second cache. Where columns lie close together, four source rows are filtered at once: they lie side by side in
// the lanes, so that columns may begin anywhere, sums need no shuffles, and all layouts take the same way. Where they
// lie far apart, rows are filtered one by one, and only the taps are read.
#pragma once

#include "frame/image.h"
#include "frame/spec.h"
#include "sampling/axis_tables.h"

namespace vek {

// Four rows side by side: element e of row r is number 4 * e + r. All start at multiples of 16 bytes.
struct StagedRows {
  const float* elements;
  int32_t firstIndex;  // the index of a column whose first tap is the first pixel
};

struct StripFilter {
  // Makes a pixel of each row for each column.
  void (*filter)(const StagedRows& pixels, const DstColumns& columns, float* const* filtered);
  // Makes a destination row of `taps` rows, from an element of these on. A single one has no weight. Of fewer than four
  // elements it reads four.
  void (*combine)(const float* const* rows, size_t first, const float* weights, int taps, size_t elements, void* dst);
  // The same to floats, for methods with more than tapsInSingle.
  void (*sum)(const float* const* rows, size_t first, const float* weights, int taps, size_t elements,
              void* sums) = nullptr;
  // Makes a pixel for each column of a source row, which starts at the first tap of index 0. It may read three elements
  // behind the taps. Methods without it always take four rows.
  void (*filterOne)(const void* row, const DstColumns& columns, void* filtered) = nullptr;

  bool operator==(const StripFilter&) const = default;
};

struct StripMethod {
  Taps x{}, y{};
  int channels, elementSize;
  bool isFloat;
  // Brings four rows side by side, of which `readable` elements may be read.
  void (*stage)(const void* const* rows, size_t elements, size_t readable, float* staged);
  void (*convert)(const void* src, void* floats, size_t elements);
  StripFilter inner{}, bands{};  // bands: for pixels with taps beyond the source
  // Whether all positions of an axis are source pixels with a weight of 1, whose neighbours have 0.
  bool copiesX = false, copiesY = false;
  // Whether floats are combined down the columns first, which is faster where the height shrinks. The bands have no
  // filters of their own then.
  bool columnsFirst = false;
};

// Indices rise. Where `inner` and `bands` are the same, they may fall, too. With up to 700 taps down a column, the work
// buffer may have any size; with more, it has room for nine floats for each. The larger it is, the fewer strips there
// are.
void scaleStrips(const StripMethod& method, Image<const void> src, Image<void> dst, const AxisTables& x,
                 const AxisTables& y, WorkBuffer work);

// The same where `inner` are the positions in innerX and innerY, and `bands` those around them.
void scaleStrips(const StripMethod& method, Image<const void> src, Image<void> dst, const AxisTables& x,
                 const AxisTables& y, Span innerX, Span innerY, WorkBuffer work);

}  // namespace vek
