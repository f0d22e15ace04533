// The spec that all warps share.
#pragma once

#include "frame/border.h"
#include "frame/image.h"
#include "frame/spec.h"
#include "vek/warp.h"
#include "warp/geometry.h"

namespace vek {

// The pixels of the destination whose points lie in some part of the source.
struct CoverTable {
  Span rows;
  Table<Span> columns;  // of each of the rows

  // No columns for other rows.
  template <class Spec>
  Span at(const Spec& spec, int32_t row) const {
    return rows.has(row) ? columns.in(spec)[row - rows.first] : Span{};
  }
};

struct WarpSpec {
  Transform toSrc;
  double cubicB, cubicC;
  double borderValue[4];
  Quad edge;  // the picture's outline in the destination, for smoothEdge
  VekImageSize src, dst;
  VekImageRect roi;  // of the source
  VekInterpolationMethod interpolation;  // 0 in a spec whose initialisation failed
  VekWarpKind kind;
  VekElementType elementType;
  int32_t channels;
  VekBorderMode border;  // with the flags of all sides for vekBorderFromMemory, and nowhere else
  VekStatus status;      // of the planning; in a finished spec what every operation returns, where it isn't vekStatusOk
  int32_t smoothEdge;
  int32_t roiGiven;
  int32_t isShift, shiftX, shiftY;  // whether the destination is the source moved by whole pixels, and how far
  CoverTable outer;  // points near enough to the source to take part of it; empty where the border mode needs no table
  CoverTable inner;  // points that need no pixel beyond it
  uint32_t scaling;  // the distance of a WarpScaling, or 0

  int32_t mode() const { return Border(border).kind(); }
};

// What a spec has beside where its transform only scales and shifts: the part of the destination whose taps all lie in
// the source, and for each of that part's columns and rows the source position and the weights.
struct WarpScaling {
  struct Axis {
    Span part;
    Table<int32_t> index;
    Table<float> weights;
  };
  Axis x, y;
};

// The size that callers know has room for a spec that begins, wherever they put it, at a multiple of 16 bytes. The
// tables follow.
inline constexpr int32_t headerSize = 304, specAlignment = 16;
static_assert(sizeof(WarpSpec) + specAlignment - 1 <= headerSize);

inline WarpSpec& warpSpec(VekWarpSpec* caller) { return *alignUp<WarpSpec>(caller, specAlignment); }
inline const WarpSpec& warpSpec(const VekWarpSpec* caller) { return *alignUp<const WarpSpec>(caller, specAlignment); }

}  // namespace vek
