// Bilinear warps: what they check and ask of the geometry, in the same order as their buffer queries, and how they
// make the pixels.
#include "warp/bilinear.h"

#include <algorithm>
#include <cmath>

#include "frame/exports.h"
#include "frame/fp_control.h"
#include "frame/spec.h"
#include "sampling/method.h"
#include "sampling/tile.h"
#include "warp/bilinear_map.h"
#include "warp/map_samplers.h"
#include "warp/smooth_edge.h"

namespace vek {

namespace {

// --- Regions --------------------------------------------------------------------------------------------------

struct Regions {
  VekImageSize srcSize;
  VekImageRect srcRoi, dstRoi;

  // Adds to the check it is given and hands it back, so callers chain their own requirements
  // behind it. One minimum stands for four tests: origins of 3, 0, 5 and -1 give -1 and so
  // vekStatusInvalidSize.
  Check& check(Check& check) const {
    return check.size(srcSize, srcRoi, dstRoi)
        .require(std::min({srcRoi.x, srcRoi.y, dstRoi.x, dstRoi.y}) >= 0, vekStatusInvalidSize);
  }
  // Compares just the origins with the far edges, as negative ones are refused in check. In an
  // image 640 wide, a region that starts at column 639 still has one column; one that starts at
  // 640 has none.
  bool isInImage() const { return srcRoi.x < srcSize.width && srcRoi.y < srcSize.height; }
  // The source's part that lies in the image.
  VekImageRect source() const {
    // Needs isInImage to hold, or a width or height comes out as zero or less. In an image 640
    // wide, a region at 600 that asks for 100 columns gets min(40, 100) = 40.
    return {srcRoi.x, srcRoi.y, std::min(srcSize.width - srcRoi.x, srcRoi.width),
            std::min(srcSize.height - srcRoi.y, srcRoi.height)};
  }
};

// Boxes that touch, or miss each other by no more than hair, count as overlapping, so a rounding
// in a computed corner does not turn a warp into a warning.
bool overlap(const Box& a, const Box& b) {
  return a.x0 - hair <= b.x1 && a.y0 - hair <= b.y1 && b.x0 - hair <= a.x1 && b.y0 - hair <= a.y1;
}

// Whether what is linear in a transform leaves lines lines.
bool isSingular(const BilinearMap& m) { return isNearly(m.c[0][1] * m.c[1][2], m.c[0][2] * m.c[1][1]); }

// The picture in the destination, and the rows that have pixels of it.
struct Outline {
  Quad quad;
  Span rows;

  // Planning passes null and wants just the rows; coverOf passes an array that also takes the
  // columns. Both ask with the same quadrangle and region, so they see the same rows.
  Span cover(VekImageRect dstRoi, Span* columns) const { return coveredRows(quad, boxOf(dstRoi), columns); }
  // Refuses a quadrangle that is not convex before its rows are sought. One that reaches no row of
  // the region ends in a warning, so after vekStatusOk there is at least one row to make.
  VekStatus place(const Quad& where, VekImageRect dstRoi) {
    quad = where;
    if (!isConvex(quad)) return vekStatusSingularTransform;
    rows = cover(dstRoi, nullptr);
    return rows.isEmpty() ? vekStatusNoDestinationOverlapWarning : vekStatusOk;
  }
};

// Used by the buffer query and by the warp, which keeps the size told and the rows made in step.
// What is outlined is the picture of the source's part in the image, not of the region as asked
// for.
VekStatus planForward(const BilinearMap& map, const Regions& r, Outline& outline) {
  if (!r.isInImage()) return vekStatusRoiOutsideImageWarning;
  const VekImageRect source = r.source();
  // The box runs from the first pixel to the last, so a single column or row has no area, and the
  // way back would divide by zero. Clipping counts, too: 100 columns asked for at column 639 of
  // 640 come to one.
  if (source.width < 2 || source.height < 2) return vekStatusBadSourceRect;
  const Box box = boxOf(source);
  return outline.place(map.isAffine() ? quadOf(map.affine(), box) : quadOf(map, box), r.dstRoi);
}

// These coefficients lead from the destination to the source, so they are inverted to outline the
// source in the destination. Callers must have refused singular maps, for which g is not finite. A
// map that doubles both coordinates has g = 1/4 and inverse slopes of 2 * 1/4 = 0.5: a source box
// from 0 to 100 lies at 0 to 50.
VekStatus planBackwardAffine(const BilinearMap& map, const Regions& r, Outline& outline) {
  const auto& c = map.affine().c;
  const double g = 1 / (c[0][0] * c[1][1] - c[0][1] * c[1][0]);
  const Transform toDst = {{{c[1][1] * g, -(c[0][1] * g), (c[0][1] * c[1][2] - c[1][1] * c[0][2]) * g},
                            {-(c[1][0] * g), c[0][0] * g, (c[1][0] * c[0][2] - c[0][0] * c[1][2]) * g},
                            {0, 0, 1}}};
  return outline.place(quadOf(toDst, boxOf(r.source())), r.dstRoi);
}

// How one quadrangle is taken to the other: upright rectangles need only one map between them.
struct QuadPlan {
  // The first walks a box of destination pixels with one map from it to the source. The second
  // inverts the destination quadrangle straight into source coordinates. The third inverts it into
  // the unit square and maps on from there.
  enum Way { toRectangle, fromRectangle, throughSquare };

  Way way;
  bool isInside, isRectangle;  // the source quadrangle in its region; the destination's, upright
  VekImageRect area;           // of a destination rectangle
  // Not filled for toRectangle, which has its area instead; the area in turn is set for that way
  // alone.
  Outline outline;
};

// The corners go round the quadrangle. In the first case the side from corner 0 to 1 lies along a
// row, as in (0,0), (9,0), (9,5), (0,5); in the second along a column, as in (0,0), (0,5), (9,5),
// (9,0). Mirrored and turned rectangles therefore pass as well.
bool isUprightRectangle(const Quad& q) {
  const auto same = [&](int a, int b, double Point::*axis) { return isNearly(q[a].*axis, q[b].*axis); };
  const auto x = &Point::x, y = &Point::y;
  return (same(0, 3, x) && same(1, 2, x) && same(0, 1, y) && same(2, 3, y)) ||
         (same(0, 3, y) && same(1, 2, y) && same(0, 1, x) && same(2, 3, x));
}

// Whether the corners also come in the usual order. Neighbours may differ by a rounding where they should not.
bool isPlainRectangle(const Quad& q) {
  // isClockwise is what refuses a transposed rectangle: (0,0), (0,5), (9,5), (9,0) is upright and
  // its third corner lies beyond the first in both directions, yet it runs the other way round.
  return isUprightRectangle(q) && isClockwise(q) && q[2].x > q[0].x && q[2].y > q[0].y;
}

// Stands for the whole rectangle just where isPlainRectangle holds: corners 0 and 2 are then the
// least and the greatest.
Box diagonalOf(const Quad& q) { return {q[0].x, q[0].y, q[2].x, q[2].y}; }

// The order of the tests decides which status is returned for input with several troubles, and the
// query and warpQuad share it. The overlap is tested with bounding boxes, which is coarse: a
// slanted quadrangle can pass here and still have no row in the region, which place then finds.
VekStatus planQuads(const Quad& src, const Quad& dst, const Regions& r, QuadPlan& plan) {
  if (!isConvex(src) || !isConvex(dst)) return vekStatusDegenerateQuad;
  if (!r.isInImage()) return vekStatusRoiOutsideImageWarning;
  const Box source = boxOf(r.source()), target = boxOf(r.dstRoi);
  if (!overlap(boundsOf(src), source) || !overlap(boundsOf(dst), target)) return vekStatusNoDestinationOverlapWarning;
  plan.isInside = isWithin(source, src);
  plan.isRectangle = isUprightRectangle(dst);
  if (!isPlainRectangle(dst)) {
    // The short way from a source rectangle asks for isInside because warpQuad makes its pixels as
    // if each point lay in the source. A quadrangle that reaches out of the region has to go
    // through the square, where isInside is handed on as it is.
    plan.way = isPlainRectangle(src) && plan.isInside ? QuadPlan::fromRectangle : QuadPlan::throughSquare;
    return plan.outline.place(dst, r.dstRoi);
  }
  plan.way = QuadPlan::toRectangle;
  // A corner that rounding put just past pixel 2 would make ceil give 3 and lose a column, so
  // corners go through onPixel first. Corners at 1.2 and 5.7 that stay as they are give columns 2
  // to 5, a width of 4.
  const Point first = {onPixel(dst[0].x), onPixel(dst[0].y)}, last = {onPixel(dst[2].x), onPixel(dst[2].y)};
  const double x0 = std::ceil(std::max(first.x, target.x0)), x1 = std::floor(std::min(last.x, target.x1));
  const double y0 = std::ceil(std::max(first.y, target.y0)), y1 = std::floor(std::min(last.y, target.y1));
  // Comes before the casts. A rectangle between two pixels, say from 1.2 to 1.8, has x0 = 2 and x1
  // = 1 and holds nothing. Past this test the numbers lie within the region and fit an int32_t.
  if (x1 < x0 || y1 < y0) return vekStatusNoDestinationOverlapWarning;
  plan.area = {(int32_t)x0, (int32_t)y0, (int32_t)(x1 - x0 + 1), (int32_t)(y1 - y0 + 1)};
  return vekStatusOk;
}

// --- Buffer queries -------------------------------------------------------------------------------------------

constexpr VekInterpolationMethod methodOf(int32_t interpolation) { return interpolation & ~vekInterpSmoothEdgeFlag; }

// Wants the method without the flag. Catmull-Rom passes just where the caller allows it, which
// forward warps do for affine maps.
bool isMethod(VekInterpolationMethod method, bool hasCatmullRom = false) {
  return isOneOf(method, vekInterpNearest, vekInterpLinear, vekInterpCubicLagrange) ||
         (method == vekInterpCubic && hasCatmullRom);
}

// Work buffers. The columns of the rows are all that is kept there; the sizes that callers know have room for a row's
// coordinates, too.
int64_t coordinates(int64_t width) { return 8 * width; }
// Eight bytes a row, brought to a multiple of 32, and 64 more. Ten rows give 8 * 9 + 55 = 127, cut
// to 96, so 160 bytes for spans that take 80. Before the 64 are added there are at least 8 * rows
// + 16. The sum is made in 64 bits, as the product could pass 32 for very tall regions.
int64_t rowsAndSlack(Span rows) { return ((8 * ((int64_t)rows.size() - 1) + 55) & ~(int64_t)31) + 64; }
VekStatus reportWork(int64_t known, Span rows, int32_t* bufferSize) {
  return report(WorkSize{(double)known, (double)rowsAndSlack(rows)}.told(), bufferSize);
}

[[gnu::noinline]]
VekStatus getBufferSize(const Regions& r, VekTransformDirection direction, const double coeffs[2][4],
                        int32_t interpolation, int32_t* bufferSize) {
  Check check;
  if (r.check(check.pointers(bufferSize, coeffs))
          .require(direction == vekMapSrcToDst || direction == vekMapDstToSrc, vekStatusUnknownDirection))
    return check;
  // Has to follow the checks, since it reads through the pointer that they test for null.
  const BilinearMap map = BilinearMap::of(coeffs);
  const VekInterpolationMethod method = methodOf(interpolation);
  const bool isForward = direction == vekMapSrcToDst;
  if (!isMethod(method, isForward && map.isAffine())) return vekStatusUnsupportedInterpolation;
  const int64_t row = coordinates(r.dstRoi.width);
  Outline outline;
  if (isForward) {
    if (map.isAffine() && isSingular(map)) return vekStatusSingularTransform;
    if (Check plan = planForward(map, r, outline)) return plan;
    // Forward warps ask for a row of coordinates whatever the method is, backward affine ones just
    // for Lagrange. For a region 100 wide with 10 rows of the picture, the known part is 160 + 800
    // = 960 bytes.
    return reportWork(rowsAndSlack(outline.rows) + row, outline.rows, bufferSize);
  }
  // The region's place is tested ahead of a singular map here, while forward queries of affine
  // maps do it the other way round. The order decides which status is returned.
  if (!r.isInImage()) return vekStatusRoiOutsideImageWarning;
  if (!map.isAffine()) return report(row + 64, bufferSize);  // such warps go through the whole region
  if (isSingular(map)) return vekStatusSingularTransform;
  if (Check plan = planBackwardAffine(map, r, outline)) return plan;
  return reportWork(rowsAndSlack(outline.rows) + (method == vekInterpCubicLagrange ? row : 0), outline.rows,
                    bufferSize);
}

[[gnu::noinline]]
VekStatus getQuadBufferSize(const Regions& r, const double srcQuad[4][2], const double dstQuad[4][2],
                            int32_t interpolation, int32_t* bufferSize) {
  Check check;
  if (r.check(check.pointers(bufferSize, srcQuad, dstQuad))
          .require(isMethod(methodOf(interpolation)), vekStatusUnsupportedInterpolation))
    return check;
  QuadPlan plan;
  if (Check check = planQuads(asQuad(srcQuad), asQuad(dstQuad), r, plan)) return check;
  // A destination rectangle has the same columns in each row, so no spans are kept for it and an
  // empty one is passed. The plan's outline must not be read on this way.
  if (plan.way == QuadPlan::toRectangle)
    return reportWork(coordinates(padded(plan.area.width, 32)) + 64, {}, bufferSize);
  const Span rows = plan.outline.rows;
  // Rows count as coordinates here because both take eight bytes. 8 * (rows - 1) + 72 is the same
  // as eight bytes a row and 64 over, on top of the padded width.
  return reportWork(coordinates(padded(r.dstRoi.width, 32) + rows.size() - 1) + 72, rows, bufferSize);
}

// --- Sampling -------------------------------------------------------------------------------------------------

// Samplers of one type and layout. Most take points as floats.
struct Samplers {
  VekElementType elementType;
  int channels, elementSize;
  MapSampler<float> nearest, secondNearest, linear, lagrange, catmullRom;
  // These take the doubles of a block as they are, without the step to floats in BlockSampler.
  // affineNearest is the one without ByRounding and expects points with 0.5 already added.
  SamplePoints<> *unrounded, *affineNearest, *affineLinear;
  // How MappedRows steps for affineLinear. Both are chosen by type and channels in the table below
  // and have to be changed together.
  Steps affineLinearSteps;
};

// Rounds the result here so that halves go up whatever rounding mode is in force: 2.5 + 0.5 is cut
// to 3, where rounding to even gives 2. What is returned is whole, so a later conversion has
// nothing left to round. Cutting works as rounding down because 8-bit values are never negative.
struct RowsWithHalvesUp {
  template <class V, class W>
  VEK_INLINE static W of(const V& topLeft, const V& topRight, const V& bottomLeft, const V& bottomRight, const W& fx,
                         const W& fy) {
    const W value = RowsFirst::of(topLeft, topRight, bottomLeft, bottomRight, fx, fy) + 0.5f;
    return toFloat(truncateToInt(value));
  }
};

// The order of the branches matters. The second gets several channels of 16 or 32 bits because
// those of 8 bits have left by then, and the last gets one channel of 16 or 32 bits.
template <class T, int channels>
constexpr SamplePoints<>* affineLinear() {
  if constexpr (sizeof(T) == 1 && channels > 1) return sampleMappedLinear8u<channels, 1 << 19, double>;
  else if constexpr (channels > 1) return sampleLinearInner<T, channels, RowsFirst>;
  else if constexpr (sizeof(T) == 1) return sampleLinearInner<T, 1, RowsWithHalvesUp>;
  else return sampleLinearInner<T, 1, std::conditional_t<sizeof(T) == 2, ColumnsWeighted, RowsWeighted>>;
}

// One constant for each type and layout in use. It has static storage, so a Warp can hold a
// reference to it. The values go by position and must keep the order of the fields.
template <VekElementType type, class T, int channels>
constexpr Samplers samplers = {
    type,
    channels,
    sizeof(T),
    {sampleNearest<channels * sizeof(T), true, float, ByRounding>},
    mappedNearest<T, channels>(),
    mappedLinear<T, channels>(),
    mappedLagrange<T, channels>(),
    mappedCatmullRom<T, channels>(),
    sampleNearest<channels * sizeof(T), true, double, ByRounding>,
    sampleNearest<channels * sizeof(T), true>,
    affineLinear<T, channels>(),
    sizeof(T) == 1 && channels == 1 ? Steps::pairs : Steps::ones,
};

// Makes the pixels of blocks of points.
class BlockSampler {
 public:
  // This form passes points on as doubles. The other one keeps a pointer to its mapping, which
  // must therefore outlive the sampler.
  BlockSampler(SamplePoints<>* sample, const SampledImage& src) : sample_(sample), src_(src) {}
  BlockSampler(const PointMapping<float>& mapping, bool isInside, double shift = 0)
      : mapping_(&mapping), isInside_(isInside), shift_(shift) {}

  // A call of its own costs the quicker methods a tenth.
  VEK_INLINE void operator()(const PointBlock<>& points, int count, uint8_t* dst) const {
    if (sample_) return sample_(src_, points.x, points.y, count, dst);
    PointBlock<float> floats;
    const Bounds b = mapping_->region;
    // The shift is added while the points are still doubles; in floats a small one could vanish
    // beside a coordinate of some thousands.
    if (shift_ != 0) {
      shiftAndConvert(points.x, b.x0, b.x1, count, floats.x);
      shiftAndConvert(points.y, b.y0, b.y1, count, floats.y);
    } else {
      convert(points.x, b.x1, count, floats.x);
      convert(points.y, b.y1, count, floats.y);
    }
    const MapSampler<float>& sampler = mapping_->sampler;
    // Points that are all inside, with a sampler that has no edge form, go straight to sampleLast.
    // Otherwise the mapping's own call decides about each point.
    if (isInside_ && !sampler.sampleEdge) sampler.sampleLast(mapping_->src, floats.x, floats.y, count, dst);
    else (*mapping_)(floats.x, floats.y, count, dst);
  }

 private:
  // What rounding puts between a point and its pixel is lost in floats, but not on the first column and row: there it
  // would show next to marks such as -3.4e38.
  VEK_INLINE void convert(const double* from, int32_t high, int count, float* to) const {
    // Works in fours, so a count of 10 reads and writes 12 entries. The blocks must have that
    // room, which asks for a length that is a multiple of four.
    for (int i = 0; i < count; i += 4) {
      const auto p = toFloat(load<4>(from + i));
      // What is negative, NaN or no more than hair becomes 0, and what passes high becomes high.
      // With high at 639, -0.00001 gives 0 and 639.0001 gives 639.
      if (isInside_) store(to + i, min(p & bitsAs<float>(p > (float)hair), (float)high));
      else store(to + i, p & bitsAs<float>(~(magnitude(p) <= (float)hair)));  // a NaN stays outside
    }
  }

  // The same for points that are shifted, all within the source.
  [[gnu::noinline]] void shiftAndConvert(const double* from, int32_t low, int32_t high, int count, float* to) const {
    const bool isFloat = mapping_->elementSize == 4;
    for (int i = 0; i < count; i += 4) {
      // The limits come after the shift, so a point at the last place is not pushed beyond it.
      auto at = min(max(toFloat(load<4>(from + i) + shift_), (float)low), (float)high);
      if (isFloat) {  // which would show what is huge beside the pixel that a point lay on
        const auto pixel = toWhole<_MM_FROUND_TO_NEAREST_INT>(at);
        // A point that lay on pixel 7 comes as 7 plus the shift, which is within twice the shift,
        // and goes back to 7. Twice, so that points which rounding moved a little further are
        // caught, too.
        at = select(magnitude(at - pixel) <= (float)(2 * shift_), pixel, at);
      }
      store(to + i, at);
    }
  }

  SamplePoints<>* sample_ = nullptr;
  SampledImage src_ = {};
  const PointMapping<float>* mapping_ = nullptr;
  bool isInside_ = false;  // but for what rounding does
  double shift_ = 0;       // that points are given
};

// --- Making pixels -------------------------------------------------------------------------------------------------

struct Warp {
  Image<const uint8_t> src;
  Image<uint8_t> dst;
  Regions regions;
  // Holds the method and the flag together. The flag is the sign bit, which is why smoothEdge can
  // look for it with a comparison to 0.
  int32_t interpolation;
  // Holds the spans that coverOf stores. makeRectangle does without it, yet the checks ask for the
  // pointer there as well.
  uint8_t* workBuffer;
  const Samplers& samplers;
  bool showsSecond = false;  // of two pixels that are equally near, as affine maps always do; otherwise the even one
  // Read when the Warp is built, so the entry points must build it before DefaultArithmetic
  // changes the register. Built later, it would take the library's mode for the caller's.
  uint32_t mxcsr = getMxcsr();  // the caller's

  // Catmull-Rom, which has pixels beside the image, stays where others become linear.
  VekInterpolationMethod method() const {
    const VekInterpolationMethod asked = methodOf(interpolation);
    // The shorter side decides: an image of 1 by 500 is judged by the 1. Catmull-Rom is kept from
    // a side of 2 upwards.
    const int32_t side = std::min(regions.srcSize.width, regions.srcSize.height);
    return asked == vekInterpCubic && side > 1 ? asked : methodFor(side, asked);
  }
  // Both ends belong to the bounds: 640 columns give 0 to 639.
  Bounds image() const { return {0, 0, regions.srcSize.width - 1, regions.srcSize.height - 1}; }
  // For cubic methods, which go on beside the image.
  Bounds aroundImage() const { return {-1, -1, regions.srcSize.width, regions.srcSize.height}; }
  int pixelSize() const { return samplers.channels * samplers.elementSize; }
  // Of points between floats.
  double miss() const {
    const VekImageRect r = regions.dstRoi;
    // Nearest and the 8- and 16-bit types get 0, so MappedRows is told of no miss for them.
    const bool isBetweenFloats = samplers.elementType == vekElement32f && method() != vekInterpNearest;
    return isBetweenFloats ? missBySteps(regions.srcSize, {r.width, r.height}) : 0;
  }
};

// Warps are planned in the arithmetic that the sizes of their work buffers were told in; their pixels are made in the
// caller's.
struct CallersArithmetic : FpScope {
  // Takes the rounding mode and the two denormal switches from the caller. Hold it just while
  // pixels are made: planning under another rounding mode might find other rows than the query
  // did.
  explicit CallersArithmetic(const Warp& warp) : FpScope(warp.mxcsr, roundingBits | flushToZero | denormalsAreZero) {}
};

// The pixels that are made: some rows, and in each the columns.
struct Cover {
  Span rows;
  // Not owned: it points into the work buffer for outlines and to makeRectangle's stack for
  // rectangles, so a Cover must not outlive them.
  const Span* columns;
  bool isRectangle = false;  // all rows have the columns of the first

  // Rows count from the top of the image, the array from the first covered row: with rows.first at
  // 40, row 42 reads columns[2].
  Span of(int32_t row) const { return columns[isRectangle ? 0 : row - rows.first]; }
};

Cover coverOf(const Warp& warp, const Outline& outline) {
  // Uses the queries' own formula, so a buffer of the size they told has room for the spans. The
  // cover is worked out a second time here because planning had nowhere to put the columns.
  WorkBuffer work(warp.workBuffer, rowsAndSlack(outline.rows));
  Span* const columns = work.take<Span>(outline.rows.size());
  return {outline.cover(warp.regions.dstRoi, columns), columns};
}

// Points come by value because each start moves them on by a row, and runs of InverseRows keep a
// pointer to this copy while their rows are open. Rows have to be started in order from
// cover.rows.first, the row that the points were set up for.
template <class Points>
[[gnu::noinline]] void makeRows(const Warp& warp, const Cover& cover, Points points, const BlockSampler& sample) {
  struct Row {
    typename Points::Run run;
    uint8_t* to;
  };
  const int pixelSize = warp.pixelSize();
  const auto start = [&](Row& row, int32_t y) {
    const Span columns = cover.of(y);
    // A row without pixels may have a negative size. With a count of 0 its first call of next
    // returns 0, and the row ends with nothing written.
    points.start(row.run, columns.first, std::max(columns.size(), 0));
    row.to = warp.dst.row(y) + (ptrdiff_t)columns.first * pixelSize;
    points.advance();
  };
  makeInBands<Row>(cover.rows, start, [&](Row& row, BandPoints& band) {
    // A row longer than a block takes several calls, and the target pointer carries the place from
    // one to the next. Returning false says that the row is finished.
    const int count = band.next(row.run);
    if (count == 0) return false;
    sample(band.block, count, row.to);
    row.to += count * pixelSize;
    return true;
  });
}

// `points` are the source points of the cover's rows.
template <class Points>
void make(const Warp& warp, const Cover& cover, const Points& points, const BlockSampler& sample) {
  if (warp.method() == vekInterpNearest) return makeRows(warp, cover, points, sample);  // copies have nothing to round
  const CallersArithmetic scope(warp);
  makeRows(warp, cover, points, sample);
}

// The same with the method's usual sampler. Where `isInside`, all points lie in the source's region, but for rounding.
template <class Points>
void make(const Warp& warp, const Cover& cover, const Points& points, bool isInside) {
  const Samplers& s = warp.samplers;
  const VekInterpolationMethod method = warp.method();
  const VekImageRect source = warp.regions.source();
  Bounds region = {source.x, source.y, source.x + source.width - 1, source.y + source.height - 1};
  // A point that rounding moved from column 10 to 9.9999 would count as outside a region that
  // starts at 10. Points known to be inside are therefore held against the whole image, and
  // BlockSampler brings them back to its ends.
  if (isInside) region = method == vekInterpCubicLagrange ? warp.aroundImage() : warp.image();
  const PointMapping<float> mapping(warp.src, warp.regions.srcSize, region,
                                    method == vekInterpLinear    ? s.linear
                                    : method != vekInterpNearest ? s.lagrange
                                    : warp.showsSecond           ? s.secondNearest
                                                                 : s.nearest,
                                    s.channels, s.channels, s.elementSize);
  make(warp, cover, points, BlockSampler(mapping, isInside));
}

// The first way hands doubles to a sampler without a mapping, which needs the points to be inside.
// There showsSecond becomes an offset of hair, so 2.5 lies past the middle and goes to pixel 3.
// The last way serves maps that bend, and nearest points that may lie outside, for which make
// picks the sampler that showsSecond asks for.
void makeRectangle(const Warp& warp, VekImageRect area, const BilinearMap& map, bool isInside) {
  const Span columns = {area.x, area.x + area.width};
  const Cover cover = {{area.y, area.y + area.height}, &columns, true};
  const bool isNearest = warp.method() == vekInterpNearest;
  if (isInside && isNearest)
    make(warp, cover, MappedRows(map, area.y, Steps::ones, warp.showsSecond ? hair : 0),
         BlockSampler(warp.samplers.unrounded, {warp.src, warp.image(), nullptr, nullptr}));
  else if (map.isAffine() && !isNearest)
    make(warp, cover, MappedRows(settled(map.affine(), {}), area.y, Steps::foursInMiddle, 0, warp.miss()), isInside);
  else
    make(warp, cover, MappedRows(map, area.y, Steps::foursInMiddle), isInside);
}

[[gnu::noinline]] void makeAffine(const Warp& warp, const Outline& outline, const Transform& map) {
  const Samplers& s = warp.samplers;
  const Cover cover = coverOf(warp, outline);
  const Transform toSrc = settled(map, {}, warp.method() == vekInterpNearest);
  const auto points = [&](Steps steps, double offset = 0) {
    return MappedRows(toSrc, outline.rows.first, steps, offset, warp.miss());
  };
  const SampledImage src = {warp.src, warp.image(), nullptr, nullptr};
  switch (warp.method()) {
    // With 0.5 added, a point at 2.5 arrives as 3.0 and shows pixel 3, the second of the two that
    // are equally near.
    case vekInterpNearest: return make(warp, cover, points(Steps::ones, 0.5), BlockSampler(s.affineNearest, src));
    case vekInterpLinear: return make(warp, cover, points(s.affineLinearSteps), BlockSampler(s.affineLinear, src));
    case vekInterpCubic: {
      // Points that are moved behind the pixel just before them are not moved once more.
      MapSampler<float> sampler = s.catmullRom;
      // The lift is taken out of a copy, as the table is constant, and given to BlockSampler,
      // which adds it in doubles.
      const double shift = sampler.lift;
      sampler.lift = 0;
      const PointMapping<float> mapping(warp.src, warp.regions.srcSize, warp.aroundImage(), sampler, s.channels,
                                        s.channels, s.elementSize);
      return make(warp, cover, points(Steps::ones), BlockSampler(mapping, true, shift));
    }
    // Lagrange comes here. The points count as inside because the outline is the picture of the
    // source's box.
    default: return make(warp, cover, points(Steps::ones), true);
  }
}

[[gnu::noinline]] void blendEdge(const Warp& warp, const Quad& edge) {
  const VekImageRect r = warp.regions.dstRoi;
  const Image<uint8_t> first = warp.dst.from(r.x, r.y, warp.pixelSize());
  smoothEdge({first, r, warp.samplers.elementType, warp.samplers.channels}, edge, [](Pixel2, Pixel2) { return true; },
             true);
}

// Callers run this after the pixels are made, as it works on what the destination then holds.
void smoothEdge(const Warp& warp, const Quad& edge) {
  if (warp.interpolation >= 0) return;  // without the flag
  const CallersArithmetic scope(warp);
  blendEdge(warp, edge);
}

// --- Warps ----------------------------------------------------------------------------------------------------

// The way back from what an affine map makes of a box.
Transform affineFromQuad(const Quad& q, const Box& box) {
  // Three corners settle an affine map, so the fourth is not read, and the constants bring corner
  // 0 to the box's first corner. With a box from 0 to 10 and corners (0,0), (20,0), (20,20), g is
  // 1/400, perColumn 10/400 = 0.025 and m0 20 * 0.025 = 0.5. Quadrangles without area must be
  // refused before, as place does.
  const double g = 1 / ((q[1].x - q[0].x) * (q[2].y - q[1].y) - (q[2].x - q[1].x) * (q[1].y - q[0].y));
  const double perColumn = (box.x1 - box.x0) * g, perRow = (box.y1 - box.y0) * g;
  const double m0 = (q[2].y - q[1].y) * perColumn, m1 = -((q[2].x - q[1].x) * perColumn);
  const double m3 = -((q[1].y - q[0].y) * perRow), m4 = (q[1].x - q[0].x) * perRow;
  return {{{m0, m1, box.x0 - m0 * q[0].x - m1 * q[0].y}, {m3, m4, box.y0 - q[0].x * m3 - q[0].y * m4}, {0, 0, 1}}};
}

// Whether one quadrangle is the other, mirrored or turned by quarters. This may lead all points between two pixels, of
// which the even ones would then be shown four times and three quarters of the picture not at all.
bool isTurned(const Quad& src, const Quad& dst) {
  // A quarter turn can put the points of a row at 0.5, 1.5, 2.5 and 3.5, which rounding to even
  // takes to 0, 2, 2 and 4. The fourth corner is compared apart because three already settle the
  // affine map, and plain shifts are left out.
  const Transform toSrc = affineBetween(dst, src), move = settled(toSrc, {}, true);
  const Point last = toSrc(dst[3]);
  return isMove(move) && !(move.c[0][0] == 1 && move.c[1][1] == 1) && std::abs(last.x - src[3].x) <= hair &&
         std::abs(last.y - src[3].y) <= hair;
}

[[gnu::noinline]] VekStatus warpForward(Warp w, const double coeffs[2][4]) {
  // Stands ahead of the other checks because whether the map is affine, which needs the
  // coefficients, decides their order.
  if (!coeffs) return vekStatusNullPointer;
  const BilinearMap map = BilinearMap::of(coeffs);
  Check check;
  // Affine maps have their strides checked before the pointers, others after the regions, so the
  // two kinds can answer differently to a call with several errors.
  if (map.isAffine()) check.strides(w.src.stride, w.dst.stride);
  if (w.regions.check(check.pointers(w.src.data, w.dst.data, w.workBuffer))
          .strides(w.src.stride, w.dst.stride)
          .require(isMethod(methodOf(w.interpolation), map.isAffine()), vekStatusUnsupportedInterpolation)
          .require(!map.isAffine() || !isSingular(map), vekStatusSingularTransform))
    return check;
  Outline outline;
  if (Check plan = planForward(map, w.regions, outline)) return plan;
  const Box source = boxOf(w.regions.source());
  if (map.isAffine()) {
    // The way back is taken from the outline's corners and not by inverting the coefficients, so
    // the pixels and the rows rest on the same numbers.
    makeAffine(w, outline, affineFromQuad(outline.quad, source));
  } else {
    // Affine maps do not need this, as makeAffine shows the second pixel anyway.
    w.showsSecond = isTurned(asQuad(source), outline.quad);
    const InverseBilinear toSrc(outline.quad, source);
    make(w, coverOf(w, outline), InverseRows(toSrc, outline.rows.first), true);
  }
  smoothEdge(w, outline.quad);
  return vekStatusOk;
}

[[gnu::noinline]] VekStatus warpBackward(Warp w, const double coeffs[2][4]) {
  if (!coeffs) return vekStatusNullPointer;
  const BilinearMap map = BilinearMap::of(coeffs);
  Check check;
  if (w.regions.check(check.pointers(w.src.data, w.dst.data, w.workBuffer))
          .strides(w.src.stride, w.dst.stride)
          .require(isMethod(methodOf(w.interpolation)), vekStatusUnsupportedInterpolation)
          .require(!isSingular(map), vekStatusSingularTransform)
          .require(w.regions.isInImage(), vekStatusRoiOutsideImageWarning))
    return check;
  if (map.isAffine()) {
    Outline outline;
    if (Check plan = planBackwardAffine(map, w.regions, outline)) return plan;
    makeAffine(w, outline, map.affine());
    return vekStatusOk;
  }
  // A map that bends can give the source curved sides in the destination, which no quadrangle
  // describes. The whole region is gone through instead, and points that miss the source are left
  // to the mapping.
  const VekImageRect region = w.regions.dstRoi;
  const Quad shown = quadOf(map, boxOf(region));
  const Box source = boxOf(w.regions.source());
  const bool isLine = region.width == 1 || region.height == 1;  // which no map folds
  // A single row or column is shown as a line, which has no area and could not pass isConvex, so
  // there finite corners are enough.
  if (isLine ? !isFinite(shown) : !isConvex(shown)) return vekStatusSingularTransform;
  if (!overlap(boundsOf(shown), source)) return vekStatusNoDestinationOverlapWarning;
  if (w.method() == vekInterpNearest) {
    // Also a single row or column may be part of a picture that is turned.
    Box area = boxOf(region);
    // Gives a single column or row a neighbour so that isTurned gets a quadrangle with area. The
    // region that is warped stays as it was.
    area.x1 = std::max(area.x1, area.x0 + 1);
    area.y1 = std::max(area.y1, area.y0 + 1);
    w.showsSecond = isTurned(quadOf(map, area), asQuad(area));
  }
  // Testing four corners is enough: a bilinear map takes the points of a box to mixtures of its
  // corners' pictures, and the source box is convex.
  makeRectangle(w, region, map, isWithin(source, shown));
  return vekStatusOk;
}

[[gnu::noinline]] VekStatus warpQuad(Warp w, const double srcQuad[4][2], const double dstQuad[4][2]) {
  Check check;
  if (w.regions.check(check.pointers(srcQuad, dstQuad, w.src.data, w.dst.data, w.workBuffer))
          .strides(w.src.stride, w.dst.stride)
          .require(isMethod(methodOf(w.interpolation)), vekStatusUnsupportedInterpolation))
    return check;
  const Quad src = asQuad(srcQuad), dst = asQuad(dstQuad);
  QuadPlan plan;
  if (Check check = planQuads(src, dst, w.regions, plan)) return check;
  w.showsSecond = isTurned(src, dst);
  const Box square = {0, 0, 1, 1};
  if (plan.way == QuadPlan::toRectangle) {
    // The map leads from the destination's box to the source quadrangle, so nothing has to be
    // inverted.
    makeRectangle(w, plan.area, BilinearMap::fromBox(diagonalOf(dst), src), plan.isInside);
  } else if (plan.way == QuadPlan::fromRectangle) {
    const InverseBilinear toSrc(dst, diagonalOf(src));
    const Cover cover = coverOf(w, plan.outline);
    // If the destination is a parallelogram, the inverse is affine and can be stepped without
    // divisions or roots.
    if (toSrc.isAffine()) make(w, cover, MappedRows(toSrc.affine(), cover.rows.first, Steps::ones, 0, w.miss()), true);
    else make(w, cover, InverseRows(toSrc, cover.rows.first), true);
  } else {
    // The unit square is where the two maps meet: the first turns a destination point into shares
    // along the sides, the second takes these shares into the source quadrangle. toSrc must live
    // until make returns, as the rows keep its address.
    const InverseBilinear toSquare(dst, square);
    const BilinearMap toSrc = BilinearMap::fromBox(square, src);
    make(w, coverOf(w, plan.outline), InverseRows(toSquare, plan.outline.rows.first, &toSrc), plan.isInside);
  }
  // Where the source quadrangle leaves its region, the pixels made need not end at the sides of
  // dst, so there is no edge to smooth along them.
  if (plan.isInside && !plan.isRectangle) smoothEdge(w, dst);
  return vekStatusOk;
}

// From here on pixels are handled as bytes, and type and channels are known just by the table, so
// one compiled set of warps serves all types and layouts.
template <class Layout, class T>
Warp warpOf(Image<const T> src, Image<T> dst, const Regions& regions, int32_t interpolation, uint8_t* workBuffer) {
  return {asImageOf<uint8_t>(src), asImageOf<uint8_t>(dst), regions, interpolation, workBuffer,
          samplers<elementType<T>, T, Layout::channels>};
}

}  // namespace

VekStatus getWarpBufferSize(VekImageSize srcSize, VekImageRect srcRoi, VekImageRect dstRoi,
                            VekTransformDirection direction, const double coeffs[2][4],
                            VekInterpolationMethod interpolation, int32_t* bufferSize) {
  // Plans in the arithmetic that the warps plan in, so the caller's rounding mode cannot make the
  // two find different rows.
  const DefaultArithmetic scope;
  return getBufferSize({srcSize, srcRoi, dstRoi}, direction, coeffs, interpolation, bufferSize);
}

template <class T>
VekStatus warpBilinear(Image<const T> src, VekImageSize srcSize, VekImageRect srcRoi, Image<T> dst,
                       VekImageRect dstRoi, const double coeffs[2][4], VekInterpolationMethod interpolation,
                       uint8_t* workBuffer) {
  const Warp warp = warpOf<C1>(src, dst, {srcSize, srcRoi, dstRoi}, interpolation, workBuffer);
  const DefaultArithmetic scope;
  return warpForward(warp, coeffs);
}
#define INSTANCE(T)                                                                                        \
  template VekStatus warpBilinear(Image<const T>, VekImageSize, VekImageRect, Image<T>, VekImageRect,      \
                                  const double[2][4], VekInterpolationMethod, uint8_t*);
// The template's body is in this source, so each type that others link to has to be named here.
INSTANCE(uint8_t) INSTANCE(uint16_t) INSTANCE(float)

}  // namespace vek

using namespace vek;

VEK_EXPORT vekiWarpBilinearGetBufferSize(VekImageSize srcSize, VekImageRect srcRoi, VekImageRect dstRoi,
                                         VekTransformDirection direction, const double coeffs[2][4],
                                         VekInterpolationMethod interpolation, int32_t* bufferSize) {
  return getWarpBufferSize(srcSize, srcRoi, dstRoi, direction, coeffs, interpolation, bufferSize);
}

VEK_EXPORT vekiWarpBilinearQuadGetBufferSize(VekImageSize srcSize, VekImageRect srcRoi, const double srcQuad[4][2],
                                             VekImageRect dstRoi, const double dstQuad[4][2],
                                             VekInterpolationMethod interpolation, int32_t* bufferSize) {
  const DefaultArithmetic scope;
  return getQuadBufferSize({srcSize, srcRoi, dstRoi}, srcQuad, dstQuad, interpolation, bufferSize);
}

// Takes its arguments by name from the function around it, so the parameters in the two macros
// below must keep these names.
#define WARP(type, layout)                                                                                 \
  warpOf<layout, Element##type>({src, srcStride}, {dst, dstStride}, {srcSize, srcRoi, dstRoi},             \
                                interpolation, workBuffer)
#define BY_COEFFICIENTS(name, warp, type, layout)                                                          \
  VEK_EXPORT name##_##type##_##layout##R(                                                                  \
      const Element##type* src, VekImageSize srcSize, int32_t srcStride, VekImageRect srcRoi,              \
      Element##type* dst, int32_t dstStride, VekImageRect dstRoi, const double coeffs[2][4],               \
      VekInterpolationMethod interpolation, uint8_t* workBuffer) {                                         \
    const Warp w = WARP(type, layout);                                                                     \
    const DefaultArithmetic scope;                                                                         \
    return warp(w, coeffs);                                                                                \
  }
#define FORMS(type, layout)                                                                                \
  BY_COEFFICIENTS(vekiWarpBilinear, warpForward, type, layout)                                             \
  BY_COEFFICIENTS(vekiWarpBilinearBack, warpBackward, type, layout)                                        \
  VEK_EXPORT vekiWarpBilinearQuad_##type##_##layout##R(                                                    \
      const Element##type* src, VekImageSize srcSize, int32_t srcStride, VekImageRect srcRoi,              \
      const double srcQuad[4][2], Element##type* dst, int32_t dstStride, VekImageRect dstRoi,              \
      const double dstQuad[4][2], VekInterpolationMethod interpolation, uint8_t* workBuffer) {             \
    const Warp w = WARP(type, layout);                                                                     \
    const DefaultArithmetic scope;                                                                         \
    return warpQuad(w, srcQuad, dstQuad);                                                                  \
  }
VEK_OPAQUE_LAYOUTS(FORMS, 8u)
VEK_OPAQUE_LAYOUTS(FORMS, 16u)
VEK_OPAQUE_LAYOUTS(FORMS, 32f)
