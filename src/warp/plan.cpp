/*
 * Builds a spec in steps around the tables that the caller adds. makeSpec fills in what the
 * request alone decides, settleInner and settleOuter each follow the table they judge, and
 * finishSpec comes last, as it copies the local spec to the caller's memory.
 */
#include "warp/plan.h"

#include <algorithm>

namespace vek {

WarpSpec makeSpec(const WarpRequest& r, VekWarpKind kind) {
  WarpSpec spec = {};
  spec.cubicB = r.cubicB;
  spec.cubicC = r.cubicC;
  spec.src = r.src;
  spec.dst = r.dst;
  spec.roi = {0, 0, r.src.width, r.src.height};
  spec.interpolation = r.interpolation;
  spec.kind = kind;
  spec.elementType = r.elementType;
  spec.channels = r.channels;
  spec.smoothEdge = r.smoothEdge;
  spec.border = Border(r.border).isInMemory() ? vekBorderFromMemory | Border::allSides : r.border;
  if (spec.mode() == vekBorderConstant && r.borderValue) std::copy_n(r.borderValue, r.channels, spec.borderValue);
  return spec;
}

void settleInner(WarpSpec& spec) {
  if (spec.inner.rows.isEmpty() && spec.border != vekBorderConstant && spec.border != vekBorderReplicate)
    spec.status = vekStatusNoDestinationOverlapWarning;
}

void settleOuter(WarpSpec& spec) {
  const bool isCubic = spec.interpolation == vekInterpCubic;
  Span& inner = spec.inner.rows;
  const Span outer = spec.outer.rows;
  if (outer.isEmpty()) {
    if (isCubic)
      spec.status = spec.mode() == vekBorderUnchanged ? vekStatusNoDestinationOverlapWarning : vekStatusOk;
  } else if (inner.isEmpty()) {
    if (isCubic) spec.status = vekStatusOk;
  } else {
    // Rows cut off at the top must be skipped in the table too: with inner rows from 3 and outer
    // rows from 5, the columns start two spans later.
    spec.inner.columns.distance += std::max(0, outer.first - inner.first) * sizeof(Span);
    inner = inner.within(outer);
  }
}

VekStatus finishSpec(WarpSpec& spec, const Quad& edge, VekWarpSpec* memory) {
  const VekStatus status = spec.status;
  // Other warnings are returned once but not kept in the spec.
  if (status != vekStatusNoDestinationOverlapWarning) spec.status = vekStatusOk;
  spec.edge = edge;
  if (!isFinite(edge)) spec.smoothEdge = 0;
  warpSpec(memory) = spec;
  return status;
}

}  // namespace vek
