#include "resize/tile.h"

#include <algorithm>
#include <climits>
#include <cstring>

namespace vek {

VekStatus checkTile(const Tile& tile, ExpectedSpec expected, int elementSize) {
  if (Check check = Check()
                        .pointers(tile.src.data, tile.dst.data, tile.spec, tile.workBuffer)
                        .require(isSized(tile.dstSize), vekStatusEmptyRegionWarning))
    return check;
  const ResizeSpec& spec = resizeSpec(tile.spec);
  return Check()
      .require(spec.tag == expected.tag, vekStatusSpecMismatch)
      .size(tile.dstSize)
      .require(tile.src.stride % elementSize == 0 && tile.dst.stride % elementSize == 0, vekStatusInvalidStep)
      .require(isInDestination(spec, tile.dstOffset), vekStatusNotWithinLimits)
      .require(!spec.antialiasing && spec.interpolation == expected.interpolation, vekStatusCombinationNotImplemented)
      .require(spec.linearWeights == expected.linearWeights, vekStatusSpecMismatch);
}

VekStatus checkBorderMode(VekBorderMode mode) {
  return Check()
      .require((mode & ~0xF7) == 0, vekStatusBadBorderType)
      .require((mode & 7) == vekBorderReplicate || (mode & 7) == vekBorderFromMemory,
               vekStatusCombinationNotImplemented);
}

VekImageSize clippedSize(const Tile& tile) {
  const ResizeSpec& spec = resizeSpec(tile.spec);
  return {std::min(tile.dstSize.width, spec.x.dstLength - tile.dstOffset.x),
          std::min(tile.dstSize.height, spec.y.dstLength - tile.dstOffset.y)};
}

namespace {

void* at(const void* p, ptrdiff_t bytes) {
  return reinterpret_cast<void*>(reinterpret_cast<uintptr_t>(p) + (uintptr_t)bytes);
}

// One direction of a tile: its positions, and how many of the first and last have taps beyond the source that take the
// value of its outermost pixel.
struct Span {
  const int32_t* index;
  const uint8_t* weights;
  int32_t length, low, high;
  int32_t firstTap, lastTap;  // taps beyond these take their values

  Span(const ResizeSpec& spec, const ResizeAxis& axis, int32_t offset, int32_t length, int weightSize,
       bool lowFromMemory, bool highFromMemory)
      : index(axis.index.in(spec) + offset), weights(axis.weights.in(spec) + (size_t)offset * weightSize),
        length(length), low(lowFromMemory ? 0 : std::clamp(axis.lowEdgeCount - offset, 0, length)),
        high(highFromMemory ? 0 : std::clamp(axis.highEdgeCount - (axis.dstLength - offset - length), 0, length)),
        firstTap(low > 0 ? 0 : INT_MIN), lastTap(high > 0 ? axis.srcLength - 1 : INT_MAX) {}

  int32_t nearest(int32_t tap) const { return std::clamp(tap, firstTap, lastTap); }
};

struct Geometry {
  const TileMethod& method;
  int srcPixel, stagedPixel, filteredPixel;  // bytes
  int32_t before;                            // taps before the position's own
  Image<const uint8_t> src;                  // the whole source
  Image<void> dst;
  Span x, y;
  double ratio;
  void* workBuffer;

  Geometry(const Tile& tile, int flags, const TileMethod& method, const ResizeSpec& spec, VekImageSize size)
      : method(method), srcPixel(method.elementSize * method.channels),
        stagedPixel(method.stagedSize * method.channels), filteredPixel(method.filteredSize * method.channels),
        before(method.taps / 2 - 1), src(wholeSource(tile, srcPixel)), dst(tile.dst),
        x(spec, spec.x, tile.dstOffset.x, size.width, method.weightSize, flags & vekBorderLeftFromMemory,
          flags & vekBorderRightFromMemory),
        y(spec, spec.y, tile.dstOffset.y, size.height, method.weightSize, flags & vekBorderTopFromMemory,
          flags & vekBorderBottomFromMemory),
        ratio(vek::ratio(spec.x)), workBuffer(alignUp<void>(tile.workBuffer, 16)) {}
};

// Neighbouring columns of a tile, made row by row. The source rows filtered last stay in the work buffer, each in the
// slot that its number gives.
class Region {
 public:
  Region(const Geometry& tile, const RowFilter& filter, int32_t x, int32_t width)
      : tile_(tile), filter_(filter), x_(x), end_(x + width),
        rowBytes_(padded(((size_t)width * tile.method.channels + filteredSlack) * tile.method.filteredSize, 16)) {
    std::fill_n(held_, tile.method.taps, INT_MIN);
    // So many columns that their source pixels fit the buffer.
    const int32_t pixels = stagedBytes / tile.stagedPixel - tile.method.taps - 1;
    stagedColumns_ = 1 + (int32_t)std::min(pixels / tile.ratio, 1e9);
    if (tile.method.inPlace) chooseInPlace();
  }

  void write(int32_t y) {
    const int taps = tile_.method.taps;
    const void* rows[6];
    for (int k = 0; k < taps; ++k) rows[k] = filtered(tile_.y.nearest(tile_.y.index[y] - tile_.before + k));
    filter_.combine(rows, tile_.y.weights + (size_t)y * tile_.method.weightSize,
                    (size_t)(end_ - x_) * tile_.method.channels, at(tile_.dst.row(y), x_ * tile_.srcPixel));
  }

 private:
  static constexpr int stagedBytes = 4096;

  // The columns whose taps, and what the filter reads beyond them, lie in the source row.
  void chooseInPlace() {
    const int32_t* const index = tile_.x.index;
    const int32_t spare = readSlack / tile_.srcPixel + tile_.method.taps / 2;
    inPlace_ = std::clamp(tile_.x.low, x_, end_);
    inPlaceEnd_ = (int32_t)(std::lower_bound(index + inPlace_, index + end_, index[end_ - 1] - spare) - index);
    if (tile_.method.plan && tile_.ratio <= 2) {
      void* const plan = at(tile_.workBuffer, tile_.method.taps * rowBytes_);
      tile_.method.plan(columns(inPlace_, inPlaceEnd_, nullptr), plan);
      plan_ = plan;
    }
  }

  const void* filtered(int32_t y) {
    const int slot = (uint32_t)(y + 2 * tile_.method.taps) % tile_.method.taps;
    void* const row = at(tile_.workBuffer, slot * rowBytes_);
    if (held_[slot] == y) return row;
    held_[slot] = y;
    if (inPlace_ == inPlaceEnd_) {
      for (int32_t x = x_; x < end_; x += stagedColumns_)
        filterStaged(y, x, std::min(x + stagedColumns_, end_), at(row, (x - x_) * tile_.filteredPixel));
    } else {
      if (x_ < inPlace_) filterStaged(y, x_, inPlace_, row);
      filter_.filter(at(tile_.src.row(y), -tile_.before * tile_.srcPixel), columns(inPlace_, inPlaceEnd_, plan_),
                     at(row, (inPlace_ - x_) * tile_.filteredPixel));
      filterStaged(y, inPlaceEnd_, end_, at(row, (inPlaceEnd_ - x_) * tile_.filteredPixel));
    }
    return row;
  }

  // Brings the pixels that the columns need into a buffer, with those beyond the source repeated from its edge.
  void filterStaged(int32_t y, int32_t x, int32_t end, void* filtered) {
    const int32_t first = tile_.x.index[x] - tile_.before;
    const int32_t last = tile_.x.index[end - 1] - tile_.before + tile_.method.taps - 1;
    const int32_t from = tile_.x.nearest(first), to = tile_.x.nearest(last);
    alignas(16) uint8_t staged[stagedBytes + readSlack];
    const auto pixel = [&](int32_t column) { return staged + (column - first) * tile_.stagedPixel; };
    const size_t elements = (size_t)(to - from + 1) * tile_.method.channels;
    tile_.method.stage(at(tile_.src.row(y), from * tile_.srcPixel), pixel(from), elements);
    for (int32_t i = first; i < from; ++i) std::memcpy(pixel(i), pixel(from), tile_.stagedPixel);
    for (int32_t i = to + 1; i <= last; ++i) std::memcpy(pixel(i), pixel(to), tile_.stagedPixel);
    filter_.filter(at(staged, -tile_.x.index[x] * tile_.stagedPixel), columns(x, end, nullptr), filtered);
  }

  DstColumns columns(int32_t x, int32_t end, const void* plan) const {
    return {(size_t)(end - x), tile_.x.index + x, tile_.x.weights + (size_t)x * tile_.method.weightSize, plan};
  }

  const Geometry& tile_;
  const RowFilter& filter_;
  const int32_t x_, end_;
  int32_t stagedColumns_;
  int32_t inPlace_ = 0, inPlaceEnd_ = 0;  // columns that are filtered without staging
  const size_t rowBytes_;
  int32_t held_[6];  // the row in each slot
  const void* plan_ = nullptr;
};

void resizeRegion(const Geometry& tile, const RowFilter& filter, int32_t x, int32_t y, int32_t width, int32_t height) {
  if (width <= 0) return;
  Region region(tile, filter, x, width);
  for (const int32_t end = y + height; y < end; ++y) region.write(y);
}

}  // namespace

VekStatus resizeTile(const Tile& tile, VekBorderMode mode, const TileMethod& method) {
  const int flags = (mode & 7) == vekBorderFromMemory ? 0xF0 : mode;
  const Geometry t(tile, flags, method, resizeSpec(tile.spec), clippedSize(tile));
  const Span &x = t.x, &y = t.y;
  if (method.bands == method.inner) {
    resizeRegion(t, method.inner, 0, 0, x.length, y.length);
  } else {
    const int32_t width = x.length - x.low - x.high, height = y.length - y.low - y.high;
    resizeRegion(t, method.bands, 0, 0, x.length, y.low);
    resizeRegion(t, method.bands, 0, y.low, x.low, height);
    resizeRegion(t, method.inner, x.low, y.low, width, height);
    resizeRegion(t, method.bands, x.length - x.high, y.low, x.high, height);
    resizeRegion(t, method.bands, 0, y.length - y.high, x.length, y.high);
  }
  return clippedStatus(resizeSpec(tile.spec), tile.dstSize);
}

}  // namespace vek
