/*
 * Makes one tile of a warped picture from a finished spec. After the checks, makeTile() cuts the
 * tile to the destination and splits it: a large part of a mere scaling goes to scalePart(), and
 * the bands around it, or else the whole tile, get a TileWalk each. A walk copies pixels where the
 * warp is a shift by whole ones. Otherwise it takes each row's columns from the spec's cover
 * tables, makes upright inner rectangles as grids and the rest from blocks of points. Smoothing
 * follows, since it blends pixels that are already in the destination.
 */
#include "warp/tile.h"

#include <algorithm>
#include <cstring>

#include "frame/checks.h"
#include "frame/fp_control.h"
#include "frame/memory.h"
#include "warp/cubic.h"
#include "warp/points.h"
#include "warp/scaling.h"
#include "warp/smooth_edge.h"

namespace vek {

namespace {

// A size with a negative side isn't empty even if the other side is 0, so it goes on to the size
// checks instead of ending with the warning for empty tiles.
bool isEmpty(VekImageSize s) { return s.width >= 0 && s.height >= 0 && (s.width == 0 || s.height == 0); }

// The spec is read only after its pointer has been checked. Perspective operations look at the
// size before they compare the spec, and they take affine specs too, while affine operations
// refuse perspective ones.
Check checkTile(const WarpTile& tile, const WarpOperation& op) {
  if (Check check = Check()
                        .pointers(tile.src.data, tile.dst.data, tile.spec, tile.workBuffer)
                        .require(!isEmpty(tile.size), vekStatusEmptyRegionWarning))
    return check;
  Check check;
  if (op.kind == vekWarpKindPerspective) check.size(tile.size);
  const WarpSpec& spec = warpSpec(tile.spec);
  const int element = elementSize(op.elementType);
  return check
      .require(spec.interpolation == op.interpolation && (spec.kind == vekWarpKindAffine || spec.kind == op.kind) &&
                   spec.elementType == op.elementType && spec.channels == op.channels,
               vekStatusSpecMismatch)
      .size(tile.size)
      .require(tile.src.stride % element == 0 && tile.dst.stride % element == 0, vekStatusInvalidStep)
      .require(contains(spec.dst, tile.offset), vekStatusNotWithinLimits);
}

// --- Pixels of any type ---------------------------------------------------------------------------------------

template <class T>
void convertPixel(const double* value, int channels, void* pixel) {
  using Limits = std::numeric_limits<T>;
  // All four elements are written, whatever the number of channels, so `pixel` needs room for 32
  // bytes with doubles. Those without a channel are 0.
  T elements[4] = {};
  for (int c = 0; c < channels; ++c) {
    if constexpr (Limits::is_integer) {
      // In the caller's rounding mode.
      const double least = Limits::min(), greatest = Limits::max(), x = value[c];
      // The order of the comparisons gives a NaN the least value. For unsigned 8 bits, 300 becomes
      // 255 and -3 becomes 0.
      elements[c] = (T)_mm_cvtsd_si32(_mm_set_sd(x > greatest ? greatest : x > least ? x : least));
    } else {
      elements[c] = (T)value[c];
    }
  }
  std::memcpy(pixel, elements, sizeof(elements));
}

void convertPixel(const WarpSpec& spec, void* pixel) {
  switch (spec.elementType) {
    case vekElement8u: return convertPixel<uint8_t>(spec.borderValue, spec.channels, pixel);
    case vekElement16u: return convertPixel<uint16_t>(spec.borderValue, spec.channels, pixel);
    case vekElement16s: return convertPixel<int16_t>(spec.borderValue, spec.channels, pixel);
    case vekElement32f: return convertPixel<float>(spec.borderValue, spec.channels, pixel);
    default: return convertPixel<double>(spec.borderValue, spec.channels, pixel);
  }
}

// --- The walk -------------------------------------------------------------------------------------------------

class TileWalk {
 public:
  // `src` is the first pixel of the spec's region, `dst` that of `place`.
  TileWalk(const WarpSpec& spec, const WarpOperation& op, Image<const void> src, Image<uint8_t> dst, VekImageRect place)
      : spec_(spec), op_(op), pixelSize_(op.channels * elementSize(op.elementType)), place_(place), dst_(dst),
        weights_(spec_.cubicB, spec_.cubicC, pointOf(0).miss > 0),
        weights64f_(spec_.cubicB, spec_.cubicC, weights_.keepsPixels) {
    // Points count from the source's first pixel, but `src` is the region's. With a region at
    // column 10 and row 5 this goes back 10 pixels and 5 rows.
    src_.pixels = asImageOf<uint8_t>(src).from(-spec_.roi.x, -spec_.roi.y, pixelSize_);
    src_.bounds = {0, 0, spec_.src.width - 1, spec_.src.height - 1};
    if (isCubic()) {
      // Cubic taps may come from one pixel beyond each side whose flag is set: a source 100 pixels
      // wide with both flags has columns -1 to 100.
      src_.bounds.x0 -= (spec_.border & vekBorderLeftFromMemory) != 0;
      src_.bounds.y0 -= (spec_.border & vekBorderTopFromMemory) != 0;
      src_.bounds.x1 += (spec_.border & vekBorderRightFromMemory) != 0;
      src_.bounds.y1 += (spec_.border & vekBorderBottomFromMemory) != 0;
    }
    convertPixel(spec_, border_);
    src_.isLarge = (int64_t)src.stride * spec_.src.height >= (int64_t)leastPrefetched;
    // This and the weights are pointers into the walk itself, so a copy of it would still read
    // those of the walk it came from.
    src_.border = border_;
    src_.weights = op.elementType == vekElement64f ? (const void*)&weights64f_ : &weights_;
  }

  VekStatus copyShifted();
  VekStatus sample();
  void smooth();

 private:
  // A destination row on its way from left to right. Its columns are those near an edge of the source, inner ones, and
  // again those near an edge.
  struct Row {
    RowPoint start;
    PointRun points;
    uint8_t* to;
    int32_t column, end;
    // `{end, end}` where the row has no inner columns.
    Span inner;
    // Whether makeInnerGrid() has written the inner columns, so that writeBlock() steps over them.
    bool innerIsMade;

    bool isInner() const { return inner.has(column); }
    // With columns 0 to 99, of which 20 to 79 are inner, the stretches end at 20, 80 and 100.
    // Where startRow() has put an empty inner span at the row's end, there is a single stretch.
    int32_t stretchEnd() const { return column < inner.first ? inner.first : column < inner.end ? inner.end : end; }
  };

  bool isCubic() const { return op_.interpolation == vekInterpCubic; }
  // The constructor calls this to make weights_, so it may use only members declared before that
  // one.
  RowPoint pointOf(int32_t row) const {
    const bool isBetweenFloats =
        isOneOf(op_.elementType, vekElement32f, vekElement64f) && op_.interpolation != vekInterpNearest;
    return {spec_.toSrc, row, isBetweenFloats ? missBySteps(spec_.src, spec_.dst) : 0};
  }
  bool isConstant() const { return spec_.mode() == vekBorderConstant; }
  int32_t right() const { return place_.x + place_.width; }  // the column after the last
  int32_t bottom() const { return place_.y + place_.height; }

  uint8_t* at(int32_t column, int32_t row) const {
    return dst_.row(row - place_.y) + (ptrdiff_t)(column - place_.x) * pixelSize_;
  }
  // Columns whose cubic taps cannot lie in the source are not inner ones, whatever the table says.
  bool hasInner() const {
    // Four taps need four columns and four rows, which is a difference of 3 between the last and
    // the first.
    const Bounds b = src_.bounds;
    return !isCubic() || (b.x1 - b.x0 >= 3 && b.y1 - b.y0 >= 3);
  }
  void fill(int32_t column, int32_t end, int32_t row, const void* pixel) const;
  void startRow(Row& row, const RowPoint& point, int32_t y, const CoverTable* table) const;
  void writeBlock(Row& row, BandPoints& points) const;
  Span makeInnerGrid(Span rows) const;

  // Members are initialised in this order, and it matters: weights_ needs spec_ and op_, and
  // weights64f_ needs weights_.
  const WarpSpec& spec_;
  const WarpOperation& op_;
  const int pixelSize_;
  const VekImageRect place_;
  const Image<uint8_t> dst_;
  // Room for four doubles, because convertPixel() writes four elements even for one channel.
  alignas(16) uint8_t border_[32];
  const CubicWeights<float> weights_;
  const CubicWeights<double> weights64f_;
  SampledImage src_;
};

void TileWalk::fill(int32_t column, int32_t end, int32_t row, const void* pixel) const {
  if (column >= end) return;
  repeatPixel(pixel, pixelSize_, at(column, row), (size_t)(end - column));
}

VekStatus TileWalk::copyShifted() {
  const VekImageSize src = spec_.src;
  const auto inTile = [](int64_t shifted, int32_t first, int32_t end) {
    return (int32_t)std::clamp<int64_t>(shifted, first, end);
  };
  // With a shift of 10, a wide source and a tile of columns 0 to 63, `first` is 10 and `end` is
  // 64. A source wholly to one side of the tile puts both at that side, and one of the two fills
  // below covers the row.
  const int32_t first = inTile(spec_.shiftX, place_.x, right());
  const int32_t end = inTile((int64_t)spec_.shiftX + src.width, place_.x, right());
  bool isWritten = false;
  for (int32_t y = place_.y; y < bottom(); ++y) {
    // `row` is the nearest row of the source, which a replicated border copies. Where it differs
    // from `shifted`, the destination row lies above or below the source.
    const int64_t shifted = (int64_t)y - spec_.shiftY, row = std::clamp<int64_t>(shifted, 0, src.height - 1);
    const uint8_t* const from = src_.pixels.row((ptrdiff_t)row);
    const auto pixel = [&](int64_t column) { return from + (ptrdiff_t)column * pixelSize_; };
    if (row != shifted && isConstant()) {
      fill(place_.x, right(), y, border_);
    } else if (row == shifted || spec_.mode() == vekBorderReplicate) {
      if (first < end)
        std::memcpy(at(first, y), pixel((int64_t)first - spec_.shiftX), (size_t)(end - first) * pixelSize_);
      isWritten |= first < end;
      // Other border modes leave the pixels beside the source as they are.
      if (!isConstant() && spec_.mode() != vekBorderReplicate) continue;
      fill(place_.x, first, y, isConstant() ? border_ : pixel(0));
      fill(end, right(), y, isConstant() ? border_ : pixel(src.width - 1));
    }
  }
  // A constant or replicated border writes every pixel of the tile, so it doesn't matter whether
  // the source overlaps it.
  const bool isWhole = isConstant() || spec_.mode() == vekBorderReplicate;
  return isWhole || isWritten ? vekStatusOk : vekStatusNoDestinationOverlapWarning;
}

void TileWalk::startRow(Row& row, const RowPoint& point, int32_t y, const CoverTable* table) const {
  row.start = point;
  row.column = place_.x;
  row.end = right();
  row.inner = {};
  if (table) {
    const Span covered = table->at(spec_, y);
    row.column = std::clamp(covered.first, place_.x, right());
    // The end is kept from falling before row.column, so a span that misses the tile gives an
    // empty row.
    row.end = std::clamp(covered.end, row.column, right());
  }
  row.to = at(row.column, y);
  if (hasInner()) row.inner = spec_.inner.at(spec_, y).within({row.column, row.end});
  if (row.inner.isEmpty()) row.inner = {row.end, row.end};
}

// Where the transform is upright, the inner pixels of some rows lie in a rectangle. Makes them if the sampler has a way
// for that, and returns these rows.
Span TileWalk::makeInnerGrid(Span rows) const {
  const Sampler& sampler = op_.sampler;
  const Transform& t = spec_.toSrc;
  const bool isUpright = spec_.kind == vekWarpKindAffine && t.c[0][1] == 0 && t.c[1][0] == 0;
  // Samplers take grids whose columns are no more than a pixel apart in the source, hence the
  // limit on the scale.
  if (!sampler.innerGrid || !isUpright || std::abs(t.c[0][0]) > 1 || !hasInner()) return {};
  // A grid is one rectangle, so the inner rows must all have the same columns. If one differs from
  // the first, they are all left to points.
  const Span inner = spec_.inner.rows.within(rows), covered = spec_.inner.at(spec_, inner.first);
  const Span columns = covered.within({place_.x, right()});
  for (int32_t y = inner.first; y < inner.end; ++y)
    if (spec_.inner.at(spec_, y) != covered) return {};
  // Rows of 16 bits that don't fill a register are quicker made point by point. Others would get other last bits.
  if (columns.isEmpty() || (elementSize(op_.elementType) == 2 && columns.size() * op_.channels < 4)) return {};
  // Begins at the same row as sample() and advances one row at a time, so that the sums get the
  // same last bits as those of rows made from points.
  RowPoint point = pointOf(rows.first);
  for (int32_t y = rows.first; y < inner.first; ++y) point.advance(t);
  for (int32_t top = inner.first; top < inner.end; top += pointBlock) {
    const int height = std::min(inner.end - top, pointBlock);
    PointBlock<> down, along;
    PointRun points;
    // In an upright transform x doesn't depend on the row, so one run serves the whole block of
    // rows. It starts before the next loop moves `point` on.
    points.startAffine(t, point, columns.first, columns.size(), sampler.innerSteps, sampler.offset);
    for (int i = 0; i < height; ++i, point.advance(t)) down.y[i] = point.y;
    // Whole fours fit even at the end: 61 rows go up to y[63]. With a miss of 0 no distance is
    // less than that, and the coordinates stay as they are.
    for (int i = 0; i < height; i += 4) store(down.y + i, onPixel(load<4>(down.y + i), point.miss));
    for (int32_t column = columns.first; column < columns.end;) {
      const int width = points.next(along);
      sampler.innerGrid(src_, along.x, width, down.y, height, {at(column, top), dst_.stride});
      column += width;
    }
  }
  return inner;
}

void TileWalk::writeBlock(Row& row, BandPoints& points) const {
  const Sampler& sampler = op_.sampler;
  // Columns that a grid has made are skipped in a step of their own. An affine run ends with its
  // stretch, so row.column meets the first of them exactly.
  if (row.innerIsMade && row.column == row.inner.first) {
    row.column = row.inner.end;
    row.to += (ptrdiff_t)row.inner.size() * pixelSize_;
    return;
  }
  if (row.points.left() == 0) {
    // An affine run covers one stretch, because inner and edge points may be summed in different
    // steps. A perspective run covers the rest of the row, so its blocks can cross from one
    // stretch into the next, and the loop below cuts them there.
    if (spec_.kind == vekWarpKindAffine)
      row.points.startAffine(spec_.toSrc, row.start, row.column, row.stretchEnd() - row.column,
                             row.isInner() ? sampler.innerSteps : sampler.edgeSteps, sampler.offset);
    else
      row.points.startPerspective(spec_.toSrc, row.start, row.column, row.end - row.column, sampler.offset);
  }
  const int count = points.next(row.points);
  for (int i = 0; i < count;) {
    const int part = std::min(count - i, row.stretchEnd() - row.column);
    // Near the source's edge, a constant border supplies the pixels beyond the bounds; the other
    // modes take the nearest ones within.
    SamplePoints<>* const sample = row.isInner() ? sampler.inner : isConstant() ? sampler.bordered : sampler.clamped;
    sample(src_, points.block.x + i, points.block.y + i, part, row.to);
    i += part;
    row.column += part;
    row.to += (ptrdiff_t)part * pixelSize_;
  }
}

VekStatus TileWalk::sample() {
  const int mode = spec_.mode();
  // A replicated border needs no table, as each pixel of the tile is made. A constant one, and
  // cubic with unchanged borders, also make points that lie partly beyond the source. The other
  // modes keep to inner points.
  const CoverTable* const table = mode == vekBorderReplicate                                  ? nullptr
                                  : isConstant() || (mode == vekBorderUnchanged && isCubic()) ? &spec_.outer
                                                                                              : &spec_.inner;
  Span rows = {place_.y, bottom()};
  if (table) rows = table->rows.within(rows);
  // Pixels outside the table get the border, unless a region was given: then they stay as they
  // are.
  const bool fills = isConstant() && !spec_.roiGiven;
  if (fills)
    for (int32_t y = place_.y; y < bottom(); ++y)
      if (!rows.has(y)) fill(place_.x, right(), y, border_);
  bool isWritten = false;
  const Span gridRows = makeInnerGrid(rows);
  RowPoint point = pointOf(rows.first);
  // Each call moves the shared `point` on by one row, so rows must be started from top to bottom,
  // and each of them once.
  const auto start = [&](Row& row, int32_t y) {
    startRow(row, point, y, table);
    row.innerIsMade = gridRows.has(y);
    point.advance(spec_.toSrc);
    isWritten |= row.column < row.end;
    if (fills) {
      fill(place_.x, row.column, y, border_);
      fill(row.end, right(), y, border_);
    }
  };
  makeInBands<Row>(rows, start, [&](Row& row, BandPoints& points) {
    if (row.column == row.end) return false;
    writeBlock(row, points);
    return true;
  });
  return isWritten || isConstant() || mode == vekBorderReplicate ? vekStatusOk : vekStatusNoDestinationOverlapWarning;
}

void TileWalk::smooth() {
  // Where `outer` has no table its distance is 0, and `inner` tells what is covered. A pixel is
  // blended only if the table leaves it out and has its neighbour on the picture's side, so pixels
  // made from points are not changed.
  const CoverTable& table = spec_.outer.columns.distance ? spec_.outer : spec_.inner;
  const auto isCovered = [&](Pixel2 p) { return table.at(spec_, p.y).has(p.x); };
  smoothEdge({dst_, place_, op_.elementType, op_.channels}, spec_.edge,
             [&](Pixel2 picture, Pixel2 background) { return isCovered(picture) && !isCovered(background); });
}

[[gnu::noinline]] VekStatus sample(TileWalk& walk, bool smooths) {
  const VekStatus status = walk.sample();
  if (smooths) walk.smooth();
  return status;
}

VekStatus warpPart(TileWalk&& walk, const WarpSpec& spec) {
  // Pictures that are moved by whole pixels return here and are not smoothed.
  if (spec.isShift) return walk.copyShifted();
  // The edge of a perspective cubic warp is blended with the same treatment of tiny numbers as its pixels.
  const bool isPerspective = spec.kind == vekWarpKindPerspective;
  const uint32_t bits = spec.interpolation == vekInterpCubic ? flushToZero : 0;
  VekStatus status;
  {
    const FpScope scope(bits, bits);
    status = sample(walk, spec.smoothEdge && isPerspective);
  }
  // Outside the block above, so affine edges are blended after the scope for tiny numbers has
  // ended.
  if (spec.smoothEdge && !isPerspective) walk.smooth();
  return status;
}

[[gnu::noinline]] VekStatus makeTile(const WarpTile& tile, const WarpSpec& spec, const WarpOperation& op) {
  // A tile of 64 columns that begins at column 80 of a destination 100 wide is cut to 20. Its
  // pixels are made as usual, and the result is the clipping warning unless the walk reports
  // something else.
  const VekImageSize size = tile.sizeIn(spec.dst);
  const VekImageRect whole = {tile.offset.x, tile.offset.y, size.width, size.height};
  const bool isClipped = whole.width < tile.size.width || whole.height < tile.size.height;
  const auto from = [&](VekImageRect part) {
    return asImageOf<uint8_t>(tile.dst).from(part.x - whole.x, part.y - whole.y,
                                             op.channels * elementSize(op.elementType));
  };
  const auto warp = [&](VekImageRect part) -> VekStatus {
    // Bands above or below a scaled part may have no rows, and then no walk is made.
    if (part.width <= 0 || part.height <= 0) return vekStatusOk;
    return warpPart(TileWalk(spec, op, tile.src, from(part), part), spec);
  };
  VekStatus status = vekStatusOk;
  const VekImageRect scaled = spec.scaling && !spec.isShift ? scaledPart(spec, whole) : VekImageRect{};
  if (scaled.width > 0) {
    // The bands beside the part have its outermost columns too, if there are any.
    const int32_t right = scaled.x + scaled.width - 1, bottom = scaled.y + scaled.height;
    // In a tile of columns 0 to 199 with a part of 2 to 198, `right` is 198 and one column is left
    // over. The bands beside the part are then columns 0 to 2 and 198 to 199.
    const int32_t leftOver = whole.x + whole.width - 1 - right;
    // Has to come before the bands, which write the part's outermost columns again with pixels of
    // their own.
    scalePart(spec, *op.scaling, scaled, tile.src, from(scaled),
              WorkBuffer(tile.workBuffer, scalingWorkSize(spec, tile.size)));
    // What the bands return is dropped: the part has pixels of the picture in it, so a warning
    // that nothing overlaps would be wrong for the tile.
    warp({whole.x, whole.y, whole.width, scaled.y - whole.y});
    if (scaled.x > whole.x) warp({whole.x, scaled.y, scaled.x - whole.x + 1, scaled.height});
    if (leftOver > 0) warp({right, scaled.y, leftOver + 1, scaled.height});
    warp({whole.x, bottom, whole.width, whole.y + whole.height - bottom});
  } else {
    status = warp(whole);
  }
  return status != vekStatusOk ? status : isClipped ? vekStatusRegionClippedWarning : vekStatusOk;
}

}  // namespace

VekStatus warpTile(const WarpTile& tile, const WarpOperation& op) {
  if (Check check = checkTile(tile, op)) return check;
  const WarpSpec& spec = warpSpec(tile.spec);
  // A spec can match the operation and still hold a status from its planning. Then that is
  // returned, and nothing is written.
  if (spec.status != vekStatusOk) return spec.status;
  const HiddenExceptions hidden;
  return makeTile(tile, spec, op);
}

}  // namespace vek
