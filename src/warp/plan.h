// What size queries and initialisations share: a query plans the same spec, without memory for its tables.
#pragma once

#include "frame/checks.h"
#include "sampling/tile.h"
#include "warp/spec.h"

namespace vek {

// What the caller asked for.
struct WarpRequest {
  VekInterpolationMethod interpolation;
  VekImageSize src, dst;
  VekElementType elementType;
  VekBorderMode border;
  int32_t channels = 1;
  const double* borderValue = nullptr;
  int32_t smoothEdge = 0;
  double cubicB = 0, cubicC = 0;

  bool isBorder(VekBorderMode mode) const { return Border(border).kind() == mode; }
};

// What the requests are checked for, in the order of each family.
constexpr bool isMethod(VekInterpolationMethod m) {
  return isOneOf(m, vekInterpNearest, vekInterpLinear, vekInterpCubic);
}
constexpr bool isDirection(VekTransformDirection d) { return d == vekMapSrcToDst || d == vekMapDstToSrc; }
constexpr bool isBorder(VekBorderMode b) {
  return isOneOf(b, vekBorderConstant, vekBorderReplicate) ||
         isOneOf(b & ~Border::allSides, vekBorderFromMemory, vekBorderUnchanged);
}
constexpr bool isSourceHeight(int32_t height, VekElementType type) {
  return (int64_t)height * elementSize(type) < 1 << 30;
}

// Lays out the tables of a spec behind it, and fills them where the spec has memory.
class TablePlan {
 public:
  TablePlan() = default;
  explicit TablePlan(VekWarpSpec* memory) : memory_(&warpSpec(memory)) {}

  // rows = cover(columns), where `columns` may be null.
  template <class F>
  void add(CoverTable& table, F cover) {
    table.rows = cover(nullptr);
    const int64_t count = table.rows.size();
    size_ += (count == 0 ? 3 : count + 2) * sizeof(Span);
    if (!memory_) return;
    table.columns = Parts(end_, size_, specAlignment).take<Span>(count);
    end_ += count * sizeof(Span);
    if (count > 0) cover(table.columns.in(*memory_));
  }

  WarpSpec* memory() const { return memory_; }
  int64_t end() const { return end_; }    // of the tables; only where there is memory
  int64_t size() const { return size_; }  // as the queries report it

 private:
  WarpSpec* memory_ = nullptr;
  int64_t end_ = sizeof(WarpSpec), size_ = headerSize;
};

// The spec but for transform and tables.
WarpSpec makeSpec(const WarpRequest& request, VekWarpKind kind);

// What the tables mean for the status, each after it was made. The outer one also takes rows from the inner one that it
// has not itself.
void settleInner(WarpSpec& spec);
void settleOuter(WarpSpec& spec);

// Writes the finished spec; `edge` is the outline of its region in the destination. Returns the planning's status.
VekStatus finishSpec(WarpSpec& spec, const Quad& edge, VekWarpSpec* memory);

// What queries tell for the buffer of an initialisation, or more. It is never touched.
inline constexpr int64_t unusedBuffer = 64;

}  // namespace vek
