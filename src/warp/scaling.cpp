/*
 * Plans and makes the part of a warp whose transform only scales and shifts, from one table of
 * source positions and weights for its columns and another for its rows. planScaling() measures in
 * a query, and writes the tables behind the plan's others once it has memory. Later scaledPart()
 * cuts the planned part to a tile, and scalePart() finds that share's entries in the tables and
 * hands them to scaleStrips(). Both need spec.scaling to be set, and scalePart() needs a part that
 * lies in the planned one.
 */
#include "warp/scaling.h"

#include <algorithm>
#include <cmath>

#include "frame/fp_control.h"
#include "frame/lanes.h"
#include "sampling/weights.h"
#include "warp/linear.h"

namespace vek {

namespace {

bool isCubic(const WarpSpec& spec) { return spec.interpolation == vekInterpCubic; }
int weightsFor(const WarpSpec& spec) { return isCubic(spec) ? 4 : 1; }

// The scale from which on a resize has the method's quality.
double leastScale(const WarpSpec& spec) {
  const bool is64f = spec.elementType == vekElement64f;
  if (spec.interpolation == vekInterpLinear && !is64f && spec.elementType != vekElement8u) return 1;
  // Infinity fails the comparison in planScaling() for finite scales, so doubles, 8-bit linear and
  // methods other than linear and cubic get no tables.
  return isCubic(spec) && !is64f ? 0.6666666666666666 : std::numeric_limits<double>::infinity();
}

// One direction: destination = source * scale + shift.
struct AxisMap {
  double scale, shift;
  int32_t srcLength, dstLength;
  int32_t low, high;  // the first source pixel that may come before a point, and the last

  // Linear needs the pixel before a point and the next one. Cubic needs one more on either side,
  // unless memory beyond that side may be read: a source of 100 pixels without such flags has
  // `low` 1 and `high` 97, whose taps are 0 to 99.
  AxisMap(const WarpSpec& spec, double scale, double shift, int32_t srcLength, int32_t dstLength, VekBorderMode lowSide,
          VekBorderMode highSide)
      : scale(scale), shift(shift), srcLength(srcLength), dstLength(dstLength),
        low(isCubic(spec) && !(spec.border & lowSide)),
        high(srcLength - 2 - (isCubic(spec) && !(spec.border & highSide))) {}

  // The destination positions between source positions that have all taps. A short source has none.
  Span part(bool highIsOpen, bool isCubic) const {
    // With a linear scale of 2, no shift, 100 source pixels and an open high side, `to` is 98 * 2
    // = 196, so the part is 0 to 196 and its end 197. A negative scale changes the two ends round.
    const double from = low * scale + shift;
    const double to = (srcLength - 1 - (isCubic ? 2 * highIsOpen : highIsOpen)) * scale + shift;
    // Clamped while still a double, so that the conversion stays in range however far the ends lie
    // outside the destination.
    const auto inDst = [&](double position) { return (int32_t)std::clamp<double>(position, 0, dstLength); };
    return {inDst(std::ceil(scale > 0 ? from : to)), inDst(std::floor(scale > 0 ? to : from) + 1)};
  }
};

// Goes back from destination to source for four pixels at a time, but stores just those of the
// last four that the part has. onPixel() comes before the split into pixel and fraction, so that a
// point which rounding left a hair beside a pixel counts as on it.
[[gnu::noinline]] void fillAxis(const WarpSpec& spec, const AxisMap& map, const WarpScaling::Axis& axis, int32_t* index,
                                float* weights) {
  const double inverse = 1 / map.scale;
  for (int32_t d = axis.part.first; d < axis.part.end; d += 4) {
    const auto position = (toDouble(Lanes<int32_t, 4>{Vector<int32_t>{0, 1, 2, 3}} + d) - map.shift) * inverse;
    int32_t before[4];
    float fraction[4];
    store(before, placeBefore(onPixel(position), map.low, map.high, fraction));
    for (int i = 0; i < std::min(4, axis.part.end - d); ++i) {
      *index++ = before[i];
      if (isCubic(spec)) {
        const auto taps = cubicWeights(fraction[i], (float)spec.cubicB, (float)spec.cubicC);
        weights = std::copy(taps.begin(), taps.end(), weights);
      } else {
        *weights++ = fraction[i];
      }
    }
  }
}

// One direction of a scaled part. Strides are those from one of its pixels to the next.
struct Line {
  AxisTables tables;
  Image<const void> src;
  Image<void> dst;
};

// Where a float is huge, a + (b - a) * 1 is not b. So the column whose points lie on the source's last one is made once
// more, of that one alone; or the row, with directions that have changed places.
void makeLast(int channels, const Line& across, const Line& down) {
  const float* const fractions = static_cast<const float*>(across.tables.weights);
  // With a positive scale the source's last pixel comes at the end of the table, with a negative
  // one at its beginning.
  const int32_t last = fractions[0] == 1 ? 0 : across.tables.count - 1;  // no other can lie there
  if (fractions[last] != 1) return;
  // The index is that of the pixel before, so one more leads to the last pixel itself. From there
  // the other direction's stride follows the column, or the row.
  const Image<const void> src = {across.src.row(across.tables.index[last] + 1), down.src.stride};
  const Image<void> dst = {across.dst.row(last), down.dst.stride};
  for (int32_t i = 0; i < down.tables.count; ++i) {
    const int32_t before = down.tables.index[i];
    const float fraction = static_cast<const float*>(down.tables.weights)[i];
    for (int c = 0; c < channels; ++c) {
      const float a = loadOne(static_cast<const float*>(src.row(before)) + c);
      const float b = loadOne(static_cast<const float*>(src.row(before + 1)) + c);
      // With a = 1e8 and b = 1 the difference rounds to -1e8, and the sum would be 0 instead of 1.
      // A fraction of 0 takes `a` as it is, since an infinite `b` would turn the sum into a NaN.
      storeOne(static_cast<float*>(dst.row(i)) + c, fraction == 0 ? a : fraction == 1 ? b : a + (b - a) * fraction);
    }
  }
}

}  // namespace

ScalingSizes planScaling(WarpSpec& spec, const Transform& toDst, const TablePlan& plan) {
  const auto& c = toDst.c;
  // Both directions have to reach the least scale, by magnitude, so mirrored pictures can have
  // tables too.
  if (c[0][1] != 0 || c[1][0] != 0 || !(leastScale(spec) <= std::min(std::abs(c[0][0]), std::abs(c[1][1])))) return {};
  const AxisMap x(spec, c[0][0], c[0][2], spec.src.width, spec.dst.width, vekBorderLeftFromMemory,
                  vekBorderRightFromMemory);
  const AxisMap y(spec, c[1][1], c[1][2], spec.src.height, spec.dst.height, vekBorderTopFromMemory,
                  vekBorderBottomFromMemory);
  WarpScaling scaling = {};
  scaling.x.part = x.part(!(spec.border & vekBorderRightFromMemory), isCubic(spec));
  scaling.y.part = y.part(!(spec.border & vekBorderBottomFromMemory), isCubic(spec));
  if (scaling.x.part.isEmpty() || scaling.y.part.isEmpty()) return {};
  const int64_t columns = scaling.x.part.size(), rows = scaling.y.part.size();
  const int64_t positions = padded(columns, 32) + padded(rows, 32);
  ScalingSizes sizes;
  sizes.spec = sizeof(WarpScaling) + 128 + 4 * positions;
  if (isCubic(spec)) {
    // Rounds the bytes of `count` floats up to a multiple of 32 and adds 96: a count of 100 gives
    // 416 + 96 = 512.
    const auto weights = [](int64_t count) { return (4 * count + 127) / 32 * 32; };
    sizes.spec += 4 * (weights(columns) + weights(rows));
    sizes.init += 4 * positions;
  } else {
    sizes.spec += 4 * positions;
  }
  WarpSpec* const memory = plan.memory();
  // Nothing has been written up to here, so a query can end with the sizes.
  if (!memory) return sizes;

  spec.scaling = (uint32_t)plan.end();
  Parts parts(spec.scaling + sizeof(WarpScaling), plan.size() + sizes.spec, specAlignment);
  scaling.y.index = parts.take<int32_t>(rows);
  scaling.x.index = parts.take<int32_t>(columns);
  scaling.y.weights = parts.take<float>(rows * weightsFor(spec), specAlignment);
  scaling.x.weights = parts.take<float>(columns * weightsFor(spec));
  // Copied after all four tables have been given their places, because the header holds these.
  Table<WarpScaling>{spec.scaling}.in(*memory)[0] = scaling;
  const TinyIsZero scope;
  fillAxis(spec, y, scaling.y, scaling.y.index.in(*memory), scaling.y.weights.in(*memory));
  fillAxis(spec, x, scaling.x, scaling.x.index.in(*memory), scaling.x.weights.in(*memory));
  return sizes;
}

int64_t scalingWorkSize(const WarpSpec& spec, VekImageSize tile) {
  const int taps = isCubic(spec) ? 4 : 2;
  // Beside four bytes for each row and column, there are as many rows of floats as taps: for a
  // linear tile 100 pixels wide with 3 channels, 2 rows of 1200 bytes before padding.
  return padded(4 * (int64_t)tile.height, 32) + padded(4 * (int64_t)tile.width, 32) +
         taps * padded(4 * (int64_t)spec.channels * tile.width, 32) + 64;
}

VekImageRect scaledPart(const WarpSpec& spec, VekImageRect tile) {
  const WarpScaling& scaling = Table<WarpScaling>{spec.scaling}.in(spec)[0];
  const Span columns = scaling.x.part.within({tile.x, tile.x + tile.width});
  const Span rows = scaling.y.part.within({tile.y, tile.y + tile.height});
  const int32_t least = isCubic(spec) ? 33 : 65;
  if (columns.size() < least || rows.size() < least) return {};
  return {columns.first, rows.first, columns.size(), rows.size()};
}

void scalePart(const WarpSpec& spec, const StripMethod& method, VekImageRect part, Image<const void> src,
               Image<void> dst, WorkBuffer work) {
  const WarpScaling& scaling = Table<WarpScaling>{spec.scaling}.in(spec)[0];
  const auto tables = [&](const WarpScaling::Axis& axis, int32_t first, int32_t count) {
    // The tables begin with the planned part, not with the tile. If the plan starts at column 2
    // and this part at 64, 62 positions are skipped, and with cubic 248 weights.
    const ptrdiff_t skipped = first - axis.part.first;
    return AxisTables{axis.index.in(spec) + skipped, axis.weights.in(spec) + skipped * weightsFor(spec), count};
  };
  const AxisTables x = tables(scaling.x, part.x, part.width), y = tables(scaling.y, part.y, part.height);
  scaleStrips(method, src, dst, x, y, work);
  // Linear floats go over their last column and row again. That has to follow scaleStrips(), which
  // writes these pixels too.
  if (spec.elementType != vekElement32f || isCubic(spec)) return;
  const int pixelSize = method.elementSize * method.channels;
  const Line across{x, {src.data, pixelSize}, {dst.data, pixelSize}}, down{y, src, dst};
  makeLast(spec.channels, across, down);
  makeLast(spec.channels, down, across);
}

}  // namespace vek
