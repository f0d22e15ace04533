// Warps from one quadrangle to another: size query and initialisations.
#include <cmath>

#include "frame/exports.h"
#include "frame/fp_control.h"
#include "warp/plan.h"

namespace vek {

namespace {

// Either test is enough: an absolute one by `hair`, which also works around zero, or isNearly.
bool isSame(double mapped, double given) {
  return std::abs(mapped - given) <= hair || isNearly(mapped, given);
}

// The maps between the quadrangles in both directions. Each is built from corners, not by
// inverting the other. A perspective map can meet four corners, an affine one only three, so there
// the fourth is tested and, if need be, moved.
struct QuadMap {
  Transform toSrc, toDst;
  Quad region;  // what the source quadrangle becomes
  bool isExact = true;  // whether all corners go where the caller wants them

  QuadMap(const Quad& src, const Quad& dst, VekWarpKind kind) : region(dst) {
    if (kind == vekWarpKindPerspective) {
      toSrc = perspectiveBetween(dst, src);
      toDst = perspectiveBetween(src, dst);
      return;
    }
    toDst = affineBetween(src, dst);
    // With the first three corners of a unit square going from (0,0), (1,0), (1,1) to (0,0),
    // (2,0), (3,1), the last one, (0,1), lands on (1,1). If the caller gave (0,1) for it, the map
    // isn't exact and the region gets (1,1).
    const Point last = toDst.cornerOf(src[3]);
    if (!isSame(last.x, dst[3].x) || !isSame(last.y, dst[3].y)) {
      isExact = false;
      region[3] = last;
    }
    // Built from the region instead of `dst`, so that it goes back the way toDst came even if the
    // last corner has moved.
    toSrc = affineBetween(region, src);
  }
};

// Adds the tables of destination rows and columns to the plan: the inner one, and for cubic with
// an unchanged border also the outer one, whose points may lack taps. The query and the
// initialisation both call it, so they count the same tables.
void planQuads(WarpSpec& spec, const Quad& src, const QuadMap& map, TablePlan& plan) {
  // Comes first, because the settling below may replace this status by one about the overlap.
  if (!map.isExact) spec.status = vekStatusNotParallelogramWarning;
  const bool needsRoom = spec.interpolation == vekInterpCubic && spec.mode() == vekBorderUnchanged;
  const Box whole = boxOf(spec.src);
  // Cubic taps reach a pixel further than the two neighbours of a point, so a box from 0 to 9
  // shrinks to 1 to 8.
  const Box inner = needsRoom ? Box{1, 1, whole.x1 - 1, whole.y1 - 1} : whole;
  const Box dst = boxOf(spec.dst);
  const auto coverPart = [&](const Box& part, Span* columns) {
    Polygon polygon(src);
    // A source two pixels wide has nothing left after shrinking, and an inverted box must not get
    // to the clipping.
    if (part.x0 > part.x1 || part.y0 > part.y1) return Span{};
    polygon.clip(part);
    // Clipping is done in the source, where the part is an upright box, and only the corners that
    // remain are mapped.
    for (int i = 0; i < polygon.count; ++i) polygon.points[i] = map.toDst.cornerOf(polygon.points[i]);
    // The direction comes from the whole region, as a clipped polygon may have shrunk to a line or
    // a point without any.
    return coveredRows(polygon, isClockwise(map.region), dst, columns);
  };
  const bool isInside = isWithin(inner, src);
  // Where there is memory, `add` calls this twice, first with null for the rows and then to fill
  // the columns, so both calls must find the same rows. A quadrangle that lies inside uses the
  // region's own corners and is spared the rounding of mapped ones.
  plan.add(spec.inner, [&](Span* columns) {
    return isInside ? coveredRows(map.region, dst, columns) : coverPart(inner, columns);
  });
  // Callers know the edge as sharp where a corner lies beside the source, if only by a rounding.
  const Box reach = boundsOf(src);
  if (reach.x0 < inner.x0 || reach.y0 < inner.y0 || reach.x1 > inner.x1 || reach.y1 > inner.y1) spec.smoothEdge = 0;
  settleInner(spec);
  if (!needsRoom) return;
  plan.add(spec.outer, [&](Span* columns) { return coverPart(whole, columns); });
  settleOuter(spec);
}

constexpr bool isKind(VekWarpKind kind) { return kind == vekWarpKindAffine || kind == vekWarpKindPerspective; }
// Compares the whole value, so a border with flags for single sides is refused here, though
// isBorder would take it.
constexpr bool isPlainBorder(VekBorderMode b) { return b == vekBorderFromMemory || b == vekBorderUnchanged; }
// An unknown kind with 64f passes this test; isKind, which is checked after it, gives the status
// for that.
constexpr bool isElementOf(VekWarpKind kind, VekElementType type) {
  return isUsualElement(type) || (type == vekElement64f && kind != vekWarpKindPerspective);
}

// Plans as initQuad does but without memory, so the tables are only counted. The channel count
// isn't asked for and stays at 1, since no table depends on it.
[[gnu::noinline]]
VekStatus getQuadSize(const WarpRequest& r, const double srcQuad[4][2], const double dstQuad[4][2], VekWarpKind kind,
                      int32_t* specSize, int32_t* initBufferSize) {
  if (Check check = Check()
                        .pointers(specSize, initBufferSize, srcQuad, dstQuad)
                        .size(r.src, r.dst)
                        .require(isElementOf(kind, r.elementType), vekStatusUnsupportedDataType)
                        .require(isKind(kind), vekStatusUnknownTransformKind)
                        .require(isMethod(r.interpolation), vekStatusUnsupportedInterpolation)
                        .require(isPlainBorder(r.border), vekStatusBadBorderType)
                        .require(isSourceHeight(r.src.height, r.elementType) && isAtLeast(r.src, 2),
                                 vekStatusInvalidSize))
    return check;
  const Quad src = asQuad(srcQuad), dst = asQuad(dstQuad);
  if (!isConvex(src) || !isConvex(dst)) return vekStatusDegenerateQuad;
  WarpSpec spec = makeSpec(r, kind);
  TablePlan plan;
  planQuads(spec, src, QuadMap(src, dst, kind), plan);
  if (Check check = report({{plan.size(), specSize}, {unusedBuffer, initBufferSize}}, vekStatusInvalidSize))
    return check;
  // May be a warning, with both sizes reported all the same.
  return spec.status;
}

// The tables go straight into the caller's memory behind the place of the spec, while the spec
// itself stays local until finishSpec copies it there. Of initBuffer only the pointer is checked.
[[gnu::noinline]]
VekStatus initQuad(const WarpRequest& r, const double srcQuad[4][2], const double dstQuad[4][2], VekWarpKind kind,
                   VekWarpSpec* memory, const void* initBuffer) {
  if (Check check = Check()
                        .pointers(srcQuad, dstQuad, memory)
                        .size(r.src, r.dst)
                        .require(isElementOf(kind, r.elementType), vekStatusUnsupportedDataType)
                        .require(isPlainBorder(r.border), vekStatusBadBorderType)
                        .channels(r.channels, 1, 3, 4)
                        .require(isKind(kind), vekStatusUnknownTransformKind)
                        .require(isSourceHeight(r.src.height, r.elementType), vekStatusInvalidSize)
                        .pointers(initBuffer)
                        .require(isAtLeast(r.src, 2), vekStatusInvalidSize))
    return check;
  // Cleared before the quadrangles are judged, so a degenerate one leaves an empty spec and not
  // what was there before.
  warpSpec(memory) = {};
  const Quad src = asQuad(srcQuad), dst = asQuad(dstQuad);
  if (!isConvex(src) || !isConvex(dst)) return vekStatusDegenerateQuad;
  WarpSpec spec = makeSpec(r, kind);
  const QuadMap map(src, dst, kind);
  spec.toSrc = settled(map.toSrc, r.dst, r.interpolation == vekInterpNearest);
  TablePlan plan(memory);
  planQuads(spec, src, map, plan);
  // Callers know only the whole source's edge as smooth.
  const Box whole = boxOf(r.src);
  return finishSpec(spec, kind == vekWarpKindAffine ? quadOf(map.toDst, whole) : queriedQuadOf(map.toDst, whole),
                    memory);
}

}  // namespace

}  // namespace vek

using namespace vek;

VEK_EXPORT vekiWarpQuadGetSize(VekImageSize srcSize, const double srcQuad[4][2], VekImageSize dstSize,
                               const double dstQuad[4][2], VekWarpKind transform, VekElementType elementType,
                               VekInterpolationMethod interpolation, VekBorderMode borderMode, int32_t* specSize,
                               int32_t* initBufferSize) {
  const DefaultArithmetic scope;
  return getQuadSize({interpolation, srcSize, dstSize, elementType, borderMode}, srcQuad, dstQuad, transform, specSize,
                     initBufferSize);
}

// Nearest and linear specs need no buffer: the spec stands for it in the check. No border has a value.
#define INIT(Method)                                                                                                   \
  VEK_EXPORT vekiWarpQuad##Method##Init(VekImageSize srcSize, const double srcQuad[4][2], VekImageSize dstSize,       \
                                        const double dstQuad[4][2], VekWarpKind transform, VekElementType elementType, \
                                        int32_t channelCount, VekBorderMode borderMode, const double*,                 \
                                        int32_t smoothEdge, VekWarpSpec* spec) {                                       \
    const DefaultArithmetic scope;                                                                                     \
    return initQuad({vekInterp##Method, srcSize, dstSize, elementType, borderMode, channelCount, nullptr, smoothEdge}, \
                    srcQuad, dstQuad, transform, spec, spec);                                                          \
  }
INIT(Nearest)
INIT(Linear)

VEK_EXPORT vekiWarpQuadCubicInit(VekImageSize srcSize, const double srcQuad[4][2], VekImageSize dstSize,
                                 const double dstQuad[4][2], VekWarpKind transform, VekElementType elementType,
                                 int32_t channelCount, double valueB, double valueC, VekBorderMode borderMode,
                                 const double*, int32_t smoothEdge, VekWarpSpec* spec, uint8_t* initBuffer) {
  // Must outlive the call below, so it is a named object and not a temporary.
  const DefaultArithmetic scope;
  return initQuad({vekInterpCubic, srcSize, dstSize, elementType, borderMode, channelCount, nullptr, smoothEdge, valueB,
                   valueC},
                  srcQuad, dstQuad, transform, spec, initBuffer);
}
