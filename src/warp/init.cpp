// Size queries and initialisations of affine and perspective warps.
#include <emmintrin.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "frame/exports.h"
#include "frame/fp_control.h"
#include "warp/plan.h"
#include "warp/scaling.h"

namespace vek {

namespace {

// --- Tables ---------------------------------------------------------------------------------------------------

// What the two tables cover in the source.
struct TableAreas {
  // The order of these two matters: the constructor starts `outer` as a copy of `inner`, so
  // `inner` has to be declared, and so initialised, first.
  Box inner, outer;
  bool hasOuter;

  // Both boxes start as the region. A border can then push `outer` outwards, and a cubic method
  // can pull `inner` inwards, so that the ring between them holds the points whose surrounding
  // pixels are partly missing.
  explicit TableAreas(const WarpSpec& spec) : inner(boxOf(spec.roi)), outer(inner) {
    const bool isConstant = spec.mode() == vekBorderConstant, isCubic = spec.interpolation == vekInterpCubic;
    // A cubic warp with an unchanged border has an outer table even without reach beyond the
    // region, since leaveRoom() may shrink the inner one. Nearest and linear need one only where a
    // constant colour shows around the whole source.
    hasOuter = isCubic ? isConstant || spec.mode() == vekBorderUnchanged : isConstant && !spec.roiGiven;
    if (isConstant && !spec.roiGiven) {
      // How far beyond the outermost pixel centres a point can still take something from the
      // source. For a source 640 wide, whose centres lie at 0 to 639, a linear warp covers -1 to
      // 640 and a cubic one -2 to 641.
      const double reach = isCubic ? 2 : spec.interpolation == vekInterpLinear ? 1 : 0.5;
      outer = {inner.x0 - reach, inner.y0 - reach, inner.x1 + reach, inner.y1 + reach};
    }
    // Has to follow the widening above, because leaveRoom() judges by `outer` whether there is
    // room already.
    if (isCubic) leaveRoom(spec);
  }

 private:
  // So that a cubic point has a pixel more on all sides that are not in memory.
  void leaveRoom(const WarpSpec& spec) {
    // The last column and row that still have a neighbour behind them: 638 for a width of 640.
    const double right = spec.src.width - 2, bottom = spec.src.height - 2;
    // A region that keeps clear of all four sides loses nothing. With a constant border around the
    // whole source this never returns, as `outer` then starts at -2.
    if (outer.x0 >= 1 && outer.x1 <= right && outer.y0 >= 1 && outer.y1 <= bottom) return;
    const auto isOpen = [&](VekBorderMode side) { return !(spec.border & side); };
    // Each comparison adds or takes 1 or 0. In a source 640 wide, columns 0 to 639 become 1 to 638
    // where both sides are open. Narrow sources may end up with no width or turned inside out,
    // which planTables() has to expect.
    inner.x0 += inner.x0 <= 1 && isOpen(vekBorderLeftFromMemory);
    inner.y0 += inner.y0 <= 1 && isOpen(vekBorderTopFromMemory);
    inner.x1 -= inner.x1 > right && isOpen(vekBorderRightFromMemory);
    inner.y1 -= inner.y1 > bottom && isOpen(vekBorderBottomFromMemory);
  }
};

// Plans the destination rows and columns whose points fall into the two areas. Size queries pass a
// plan without memory and initialisations one with it, but both come through here, so that the
// size told and the size used follow from the same steps. Errors are left in `spec.status`, which
// callers must look at before they go on.
void planTables(WarpSpec& spec, const Transform& toDst, TablePlan& plan) {
  const TableAreas areas(spec);
  const bool isCubic = spec.interpolation == vekInterpCubic;
  const Quad inner = quadOf(toDst, areas.inner), outer = quadOf(toDst, areas.outer);
  const bool isSound = isConvex(inner);
  // For nearest and linear methods a degenerate inner quadrangle means a useless transform. A
  // cubic one may merely have lost its area in leaveRoom(): a source 3 wide with open sides
  // shrinks from 0 to 2 down to 1 to 1. That is no error, and the inner table just stays empty.
  if ((!isSound && (!isCubic || spec.mode() == vekBorderFromMemory)) || (areas.hasOuter && !isConvex(outer))) {
    spec.status = vekStatusSingularTransform;
    return;
  }
  plan.add(spec.inner, [&](Span* columns) {
    // Convexity alone is not enough: a source 2 wide shrinks to a box from 1 to 0, whose image is
    // mirrored but still convex. hasArea() rejects it.
    return isSound && areas.inner.hasArea() ? coveredRows(inner, boxOf(spec.dst), columns) : Span{};
  });
  settleInner(spec);
  if (!areas.hasOuter) return;
  plan.add(spec.outer, [&](Span* columns) { return coveredRows(outer, boxOf(spec.dst), columns); });
  settleOuter(spec);
}

// What both kinds of initialisations check in the same order.
Check checkPixels(const WarpRequest& r, const void* initBuffer) {
  // The border value is needed only for a constant border. Smooth edges are refused together with
  // constant and replicated borders.
  return Check()
      .require(isBorder(r.border), vekStatusBadBorderType)
      .require(!r.isBorder(vekBorderConstant) || r.borderValue, vekStatusNullPointer)
      .channels(r.channels, 1, 3, 4)
      .require(!r.smoothEdge || (!r.isBorder(vekBorderConstant) && !r.isBorder(vekBorderReplicate)),
               vekStatusCombinationNotImplemented)
      .pointers(initBuffer)
      .require(isAtLeast(r.src, 2), vekStatusInvalidSize);
}

// --- Affine ---------------------------------------------------------------------------------------------------

// The caller's transform in both directions.
struct AffineMap {
  // One of `toSrc` and `toDst` is `given` to the last bit and the other its computed inverse. Both
  // are left unset if `isSound` is false, so that has to be tested before either is read.
  Transform given, toSrc, toDst;
  bool isSound;

  AffineMap(const double coeffs[2][3], VekTransformDirection direction) : given(Transform::affine(coeffs)) {
    const auto& c = given.c;
    Transform inverse;
    // Compares the two products of the determinant instead of testing their difference against 0,
    // so that the scale of the coefficients matters less. Rows (2, 4) and (1, 2) give 4 and 4 and
    // are refused. invertAffine() comes last, as it writes `inverse` only on success.
    isSound = !isNearly(c[0][0] * c[1][1], c[0][1] * c[1][0]) && isFinite(given) && invertAffine(given, inverse);
    if (!isSound) return;
    toDst = direction == vekMapSrcToDst ? given : inverse;
    toSrc = direction == vekMapSrcToDst ? inverse : given;
  }
};

// Looks for a move by whole pixels, for which every method copies.
bool findShift(WarpSpec& spec, const Transform& given, VekTransformDirection direction) {
  const auto& c = given.c;
  // This conversion yields INT32_MIN for NaN and for values out of range, where a cast would be
  // undefined. Comparing the result with the original then rejects these as well as fractions: 2.5
  // becomes 2, which differs.
  const int32_t x = _mm_cvtsd_si32(_mm_set_sd(c[0][2])), y = _mm_cvtsd_si32(_mm_set_sd(c[1][2]));
  if (x != c[0][2] || y != c[1][2] || c[0][0] != 1 || c[0][1] != 0 || c[1][0] != 0 || c[1][1] != 1) return false;
  // The spec holds the shift towards the destination, so one given the other way is negated: 5
  // becomes -5. INT32_MIN has no negative, hence the limit. It becomes INT32_MAX, which lies
  // beyond any destination just as the true value would.
  const auto toDst = [=](int32_t shift) { return direction == vekMapSrcToDst ? shift : -std::max(shift, -INT32_MAX); };
  spec.isShift = 1;
  spec.shiftX = toDst(x);
  spec.shiftY = toDst(y);
  // Source columns 0 to src - 1 land on shift to shift + src - 1. With a width of 100, a shift of
  // -99 still leaves one column in view and -100 none. The sum is made in 64 bits because it can
  // exceed 32.
  const auto overlaps = [](int64_t shift, int32_t src, int32_t dst) { return shift < dst && shift + src > 0; };
  // A copy found before any planning skips planTables(), which would otherwise have called
  // settleInner(), so the case without common pixels is settled here.
  if (!overlaps(spec.shiftX, spec.src.width, spec.dst.width) ||
      !overlaps(spec.shiftY, spec.src.height, spec.dst.height))
    settleInner(spec);
  return true;
}

// Goes through the planning of initAffine() on a temporary spec and a plan without memory, and
// reports what that would take. Whatever changes the tables there has to change them here too, or
// callers would allocate the wrong size.
[[gnu::noinline]]
VekStatus getAffineSize(const WarpRequest& r, const double coeffs[2][3], VekTransformDirection direction,
                        int32_t* specSize, int32_t* initBufferSize) {
  if (Check check = Check()
                        .pointers(specSize, initBufferSize, coeffs)
                        .size(r.src, r.dst)
                        .require(isUsualElement(r.elementType) || r.elementType == vekElement64f,
                                 vekStatusUnsupportedDataType)
                        .require(isMethod(r.interpolation), vekStatusUnsupportedInterpolation)
                        .require(isDirection(direction), vekStatusUnknownDirection))
    return check;
  // Reads `coeffs`, so it has to come after the null check. The checks are split around it because
  // a singular transform is reported before a bad border or a source that is too small.
  const AffineMap map(coeffs, direction);
  if (Check check = Check()
                        .require(map.isSound, vekStatusSingularTransform)
                        .require(isBorder(r.border), vekStatusBadBorderType)
                        .require(isAtLeast(r.src, 2) && isSourceHeight(r.src.height, r.elementType),
                                 vekStatusInvalidSize))
    return check;
  WarpSpec spec = makeSpec(r, vekWarpKindAffine);
  TablePlan plan;
  ScalingSizes scaling;
  // Whether a cubic warp may copy depends on its parameters, which this query is not told.
  if (r.interpolation == vekInterpCubic || !findShift(spec, map.given, direction)) {
    planTables(spec, map.toDst, plan);
    if (spec.status < vekStatusOk) return spec.status;
    scaling = planScaling(spec, map.toDst, plan);
  }
  if (Check check = report({{plan.size() + scaling.spec, specSize}, {scaling.init, initBufferSize}},
                           vekStatusInvalidSize))
    return check;
  return spec.status;
}

// The method is not checked, since the exported functions below fix it. The caller's memory stays
// untouched until all arguments have passed.
[[gnu::noinline]]
VekStatus initAffine(const WarpRequest& r, const double coeffs[2][3], VekTransformDirection direction,
                     VekWarpSpec* memory, const void* initBuffer) {
  if (Check check = Check()
                        .pointers(memory, coeffs)
                        .size(r.src, r.dst)
                        .require(isUsualElement(r.elementType) || r.elementType == vekElement64f,
                                 vekStatusUnsupportedDataType)
                        .require(isDirection(direction), vekStatusUnknownDirection))
    return check;
  const AffineMap map(coeffs, direction);
  if (!map.isSound) return vekStatusSingularTransform;
  if (Check check = checkPixels(r, initBuffer)) return check;
  // From here on a failure leaves a cleared spec in the caller's memory, not the one of an earlier
  // initialisation.
  warpSpec(memory) = {};
  WarpSpec spec = makeSpec(r, vekWarpKindAffine);
  // Takes the destination's size because `toSrc` is applied to destination pixels. The tables
  // below still follow the unsettled `toDst`.
  spec.toSrc = settled(map.toSrc, r.dst, r.interpolation == vekInterpNearest);
  // Callers were told sizes for the transform as it came, and are still to be told one.
  const bool mayCopy = r.interpolation != vekInterpCubic || r.cubicB == 0;
  // With B = 0 the cubic weights at a whole pixel are 0, 1, 0, 0, so a shift is a plain copy. With
  // B = 1 they would be 1/6, 4/6, 1/6, 0, which blurs even an unmoved picture, so such warps have
  // to be computed.
  if (!mayCopy || !findShift(spec, map.given, direction)) {
    TablePlan plan(memory);
    planTables(spec, map.toDst, plan);
    if (spec.status < vekStatusOk) return spec.status;
    planScaling(spec, map.toDst, plan);
    // The tables are in place by now, so the size told holds whatever comes of this. A shift that
    // had missed whole pixels only by rounding can still be marked as a copy. If it is none, the
    // spec stays as planned, so the result needs no look.
    if (mayCopy) findShift(spec, settled(map.given, r.dst), direction);
  }
  return finishSpec(spec, quadOf(map.toDst, boxOf(spec.roi)), memory);
}

// --- Perspective ----------------------------------------------------------------------------------------------

bool isWholeSource(VekImageRect r) {
  // A rectangle with exactly these values stands for no region at all. isInSource() has to ask for
  // it first, since its negative start would fail the ordinary test.
  constexpr int32_t start = -1073741824, length = std::numeric_limits<int32_t>::max();
  return r.x == start && r.y == start && r.width == length && r.height == length;
}

// Only the start has to lie within the source. A region may run past the right and bottom sides,
// and planPerspective() cuts it.
bool isInSource(VekImageRect r, VekImageSize src) {
  return isWholeSource(r) ||
         (r.x >= 0 && r.y >= 0 && r.x < src.width && r.y < src.height && r.width >= 1 && r.height >= 1);
}

// Whether it counts as one that can be inverted. The limits are those that callers know, whatever factor the
// coefficients have in common: the product of a quarter turn's two must lie more than 1e-10 from 0, and a last
// coefficient of 0 is refused in any case.
bool isSound(const Transform& t) {
  const auto& c = t.c;
  // The determinant without the part that the last coefficient multiplies. If the upper left
  // products cancel, this is all that is left of it. Rows (1, 0, 0), (0, 0, 1) and (0, 1, 1) have
  // products 0 and 0, but a rest of -1, so they pass.
  const double rest =
      (c[0][1] * c[1][2] - c[1][1] * c[0][2]) * c[2][0] - (c[0][0] * c[1][2] - c[0][2] * c[1][0]) * c[2][1];
  if (isNearly(c[0][0] * c[1][1], c[0][1] * c[1][0]) && std::abs(rest) < 1e-10) return false;
  // The adjugate is tested as well because finite coefficients can have infinite products: 1e200
  // times 1e200 overflows.
  return std::abs(c[2][2]) > 1e-200 && isFinite(t) && isFinite(adjugate(t));
}

// Whether every pixel of the destination has a point, on the same side of the horizon.
bool hasPoints(const Transform& toSrc, VekImageSize dst) {
  constexpr double beyond = 1e-10;
  const Box box = {-beyond, -beyond, (dst.width - 1) + beyond, (dst.height - 1) + beyond};
  // The denominator is linear in x and y, so over the box it is extreme at the corners. One sign
  // at all four means that it is 0 nowhere between them. With a last row of (-0.01, 0, 1) and a
  // width of 200 it runs from 1 to about -0.99, and the transform is refused. NaN fails both
  // tests.
  const auto denominator = [&](double x, double y) { return toSrc.c[2][0] * x + toSrc.c[2][1] * y + toSrc.c[2][2]; };
  const double w[] = {denominator(box.x0, box.y0), denominator(box.x0, box.y1), denominator(box.x1, box.y1),
                      denominator(box.x1, box.y0)};
  const auto isPositive = [](double d) { return d > 0; };
  const auto isNegative = [](double d) { return d < 0; };
  return (std::all_of(w, w + 4, isPositive) || std::all_of(w, w + 4, isNegative)) && isConvex(quadOf(toSrc, box));
}

// Returns the transform to the destination.
Transform planPerspective(WarpSpec& spec, VekImageRect roi, const Transform& given, VekTransformDirection direction,
                          TablePlan& plan) {
  // All of this has to precede the planning, since TableAreas reads the region, `roiGiven` and the
  // border mode.
  if (!isWholeSource(roi)) {
    spec.roiGiven = 1;
    // At least one pixel remains, because isInSource() has made sure of the start. With a source
    // 640 wide, a region from 600 with a width of 100 keeps 40 columns and raises the warning.
    spec.roi = {roi.x, roi.y, std::min(roi.width, spec.src.width - roi.x),
                std::min(roi.height, spec.src.height - roi.y)};
    if (spec.roi.width < roi.width || spec.roi.height < roi.height) spec.status = vekStatusRegionClippedWarning;
    // Pixels beside the region are not its border.
    if (spec.interpolation != vekInterpCubic || spec.mode() == vekBorderReplicate) spec.border = vekBorderUnchanged;
  }
  const Transform toSrc = direction == vekMapDstToSrc ? given : adjugate(given);
  spec.toSrc = settled(toSrc, spec.dst, spec.interpolation == vekInterpNearest);
  const Transform toDst = direction == vekMapSrcToDst ? given : adjugate(given);
  // A replicated border fills the whole destination, so every pixel there needs a point in the
  // source. Other modes can do without, as their tables leave out pixels that have none.
  if (spec.mode() == vekBorderReplicate && !hasPoints(toSrc, spec.dst)) spec.status = vekStatusSingularTransform;
  else planTables(spec, toDst, plan);
  return toDst;
}

[[gnu::noinline]]
VekStatus getPerspectiveSize(const WarpRequest& r, VekImageRect roi, const double coeffs[3][3],
                             VekTransformDirection direction, int32_t* specSize, int32_t* initBufferSize) {
  if (Check check = Check()
                        .pointers(specSize, initBufferSize, coeffs)
                        .size(r.src, r.dst)
                        .require(isInSource(roi, r.src), vekStatusBadSourceRect)
                        .require(isUsualElement(r.elementType), vekStatusUnsupportedDataType)
                        .require(isMethod(r.interpolation), vekStatusUnsupportedInterpolation)
                        .require(isDirection(direction), vekStatusUnknownDirection)
                        .require(isBorder(r.border & ~Border::allSides), vekStatusBadBorderType)
                        .require(isAtLeast(r.src, 2), vekStatusInvalidSize))
    return check;
  // The transform is judged after all other arguments, so its error shows only if these are in
  // order.
  if (!isSound(Transform::perspective(coeffs))) return vekStatusSingularTransform;
  WarpSpec spec = makeSpec(r, vekWarpKindPerspective);
  TablePlan plan;
  planPerspective(spec, roi, Transform::perspective(coeffs), direction, plan);
  if (spec.status < vekStatusOk) return spec.status;
  if (Check check = report({{plan.size(), specSize}, {unusedBuffer, initBufferSize}}, vekStatusInvalidSize))
    return check;
  // A query keeps quiet about a clipped region. Only this warning is dropped; others are passed
  // on.
  return spec.status == vekStatusRegionClippedWarning ? vekStatusOk : spec.status;
}

// Unlike initAffine(), this checks border, channels and buffer before the transform. The order
// decides which status callers get when several arguments are wrong.
[[gnu::noinline]]
VekStatus initPerspective(const WarpRequest& r, VekImageRect roi, const double coeffs[3][3],
                          VekTransformDirection direction, VekWarpSpec* memory, const void* initBuffer) {
  if (Check check = Check()
                        .pointers(memory, coeffs)
                        .size(r.src, r.dst)
                        .require(isInSource(roi, r.src), vekStatusBadSourceRect)
                        .require(isUsualElement(r.elementType), vekStatusUnsupportedDataType)
                        .require(isDirection(direction), vekStatusUnknownDirection))
    return check;
  if (Check check = checkPixels(r, initBuffer)) return check;
  if (!isSound(Transform::perspective(coeffs))) return vekStatusSingularTransform;
  warpSpec(memory) = {};
  WarpSpec spec = makeSpec(r, vekWarpKindPerspective);
  TablePlan plan(memory);
  const Transform toDst = planPerspective(spec, roi, Transform::perspective(coeffs), direction, plan);
  if (spec.status < vekStatusOk) return spec.status;
  // The corners come from cornerOf() here but from the plain transform in initAffine(). The two
  // orders of sums differ in their last bits and should not be exchanged.
  return finishSpec(spec, queriedQuadOf(toDst, boxOf(spec.roi)), memory);
}

// --- Work buffers ---------------------------------------------------------------------------------------------

VekStatus getBufferSize(const VekWarpSpec* caller, VekImageSize tile, int32_t* bufferSize) {
  // An empty tile returns before `bufferSize` is written, so the caller's value stays as it was.
  // Negative sizes are errors and are tested first.
  if (Check check = Check()
                        .pointers(caller, bufferSize)
                        .require(tile.width >= 0 && tile.height >= 0, vekStatusInvalidSize)
                        .require(tile.width != 0 && tile.height != 0, vekStatusEmptyRegionWarning))
    return check;
  const WarpSpec& spec = warpSpec(caller);
  int64_t size = *bufferSize = 64;  // which stays where the next checks fail
  // 512 bytes for each four pixels of a row, with the width padded so that the last group is
  // whole, and 128 more: a tile 8 wide takes 1152. Its height does not matter, and width beyond
  // the destination is not counted.
  if (spec.kind == vekWarpKindPerspective) size = 512 * (padded(std::min(tile.width, spec.dst.width), 4) / 4) + 128;
  else if (spec.kind != vekWarpKindAffine) return vekStatusSpecMismatch;
  else if (spec.scaling) size = scalingWorkSize(spec, tile);
  if (Check check = report(size, bufferSize, vekStatusInvalidSize)) return check;
  return clippedStatus(spec.dst, tile);
}

}  // namespace

}  // namespace vek

using namespace vek;

VEK_EXPORT vekiWarpGetBufferSize(const VekWarpSpec* spec, VekImageSize dstSize, int32_t* bufferSize) {
  return getBufferSize(spec, dstSize, bufferSize);
}

VEK_EXPORT vekiWarpAffineGetSize(VekImageSize srcSize, VekImageSize dstSize, VekElementType elementType,
                                 const double coeffs[2][3], VekInterpolationMethod interpolation,
                                 VekTransformDirection direction, VekBorderMode borderMode, int32_t* specSize,
                                 int32_t* initBufferSize) {
  // Lives until the result has been made. Sums and the conversion in findShift() depend on the
  // rounding mode in force, and a query has to come to the same decisions as the initialisation
  // after it.
  const DefaultArithmetic scope;
  return getAffineSize({interpolation, srcSize, dstSize, elementType, borderMode}, coeffs, direction, specSize,
                       initBufferSize);
}

VEK_EXPORT vekiWarpPerspectiveGetSize(VekImageSize srcSize, VekImageRect srcRoi, VekImageSize dstSize,
                                      VekElementType elementType, const double coeffs[3][3],
                                      VekInterpolationMethod interpolation, VekTransformDirection direction,
                                      VekBorderMode borderMode, int32_t* specSize, int32_t* initBufferSize) {
  const DefaultArithmetic scope;
  return getPerspectiveSize({interpolation, srcSize, dstSize, elementType, borderMode}, srcRoi, coeffs, direction,
                            specSize, initBufferSize);
}

// Nearest and linear specs need no buffer: the spec stands for it in the check.
#define INIT(Method)                                                                                                  \
  VEK_EXPORT vekiWarpAffine##Method##Init(VekImageSize srcSize, VekImageSize dstSize, VekElementType elementType,     \
                                          const double coeffs[2][3], VekTransformDirection direction,                 \
                                          int32_t channelCount, VekBorderMode borderMode, const double* borderValue,  \
                                          int32_t smoothEdge, VekWarpSpec* spec) {                                    \
    const DefaultArithmetic scope;                                                                                    \
    return initAffine({vekInterp##Method, srcSize, dstSize, elementType, borderMode, channelCount, borderValue,       \
                       smoothEdge},                                                                                   \
                      coeffs, direction, spec, spec);                                                                 \
  }                                                                                                                   \
  VEK_EXPORT vekiWarpPerspective##Method##Init(                                                                       \
      VekImageSize srcSize, VekImageRect srcRoi, VekImageSize dstSize, VekElementType elementType,                    \
      const double coeffs[3][3], VekTransformDirection direction, int32_t channelCount, VekBorderMode borderMode,     \
      const double* borderValue, int32_t smoothEdge, VekWarpSpec* spec) {                                             \
    const DefaultArithmetic scope;                                                                                    \
    return initPerspective({vekInterp##Method, srcSize, dstSize, elementType, borderMode, channelCount, borderValue,  \
                            smoothEdge},                                                                              \
                           srcRoi, coeffs, direction, spec, spec);                                                    \
  }
// Each use makes an affine and a perspective function. The cubic ones are written out below
// because they also take B, C and a buffer of their own.
INIT(Nearest)
INIT(Linear)

VEK_EXPORT vekiWarpAffineCubicInit(VekImageSize srcSize, VekImageSize dstSize, VekElementType elementType,
                                   const double coeffs[2][3], VekTransformDirection direction, int32_t channelCount,
                                   double valueB, double valueC, VekBorderMode borderMode, const double* borderValue,
                                   int32_t smoothEdge, VekWarpSpec* spec, uint8_t* initBuffer) {
  const DefaultArithmetic scope;
  // `initBuffer` goes no further than the null check in checkPixels(). Callers have to pass one
  // even where the warp turns out to be a copy.
  return initAffine({vekInterpCubic, srcSize, dstSize, elementType, borderMode, channelCount, borderValue, smoothEdge,
                     valueB, valueC},
                    coeffs, direction, spec, initBuffer);
}

VEK_EXPORT vekiWarpPerspectiveCubicInit(VekImageSize srcSize, VekImageRect srcRoi, VekImageSize dstSize,
                                        VekElementType elementType, const double coeffs[3][3],
                                        VekTransformDirection direction, int32_t channelCount, double valueB,
                                        double valueC, VekBorderMode borderMode, const double* borderValue,
                                        int32_t smoothEdge, VekWarpSpec* spec, uint8_t* initBuffer) {
  const DefaultArithmetic scope;
  return initPerspective({vekInterpCubic, srcSize, dstSize, elementType, borderMode, channelCount, borderValue,
                          smoothEdge, valueB, valueC},
                         srcRoi, coeffs, direction, spec, initBuffer);
}
