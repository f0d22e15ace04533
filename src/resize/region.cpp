/*
 * Scales a tile by filtering source rows horizontally into a work buffer and combining as many of
 * them as there are vertical taps into each destination row. scaleTile hands the tile to
 * scaleRegion whole, or through scaleBands in up to five regions when pixels near the source's
 * edges need another filter. For each region a Region object remembers which rows the buffer
 * holds, so that neighbouring destination rows share them. Columns whose reads stay within the row
 * may be filtered straight from the source, and the rest pass through a small staging buffer with
 * edge pixels repeated. The regions use the same work buffer one after another, so they must not
 * run at the same time.
 */
#include "resize/region.h"

#include <cstring>

#include "frame/spec.h"

namespace vek {

namespace {

// Goes through an integer because some callers form addresses before the start of a row or buffer,
// which pointer arithmetic does not permit. It also drops const, so the caller has to know whether
// the memory may be written.
void* at(const void* p, ptrdiff_t bytes) {
  return reinterpret_cast<void*>(reinterpret_cast<uintptr_t>(p) + (uintptr_t)bytes);
}

// A region, made row by row. The source rows filtered last stay in the work buffer.
class Region {
 public:
  // Needs at least one column, as the first and last index are read here. stagedSteps_ leaves room
  // for the taps: pixels of 12 bytes fit 341 times into 4096, and with 4 taps the first and last
  // column may lie 337 apart. It is negative when one column's taps alone do not fit.
  Region(const TileMethod& method, const RowFilter& filter, Image<const void> src, const AxisTables& x,
         void* workBuffer)
      : method_(method), filter_(filter), src_(src), x_(x), srcPixel_(method.elementSize * method.channels),
        stagedPixel_(method.stagedSize * method.channels), filteredPixel_(method.filteredSize * method.channels),
        before_(method.x.count / 2 - 1), falling_(x.index[x.count - 1] < x.index[0]),
        stagedSteps_(stagedBytes / stagedPixel_ - method.x.count),
        step_((std::abs((double)x.index[x.count - 1] - x.index[0]) + 1) / x.count),
        rowBytes_((size_t)filteredRowBytes(method, x.count)), workBuffer_(alignUp<void>(workBuffer, 16)) {
    if (method.inPlace) chooseInPlace();
  }

  // The rows from `first` on, as many as the method takes.
  FilteredRows rows(int32_t first, const AxisTables& y) {
    // Taps beyond the source fall on its edge rows, which are filtered once. With 4 taps from row
    // -1 and a source starting at 0, rows 0 to 2 are made; the unclamped `first` goes to
    // FilteredRows along with the limits.
    const int32_t from = std::clamp(first, y.firstTap, y.lastTap);
    const int32_t end = std::clamp(first + method_.y.count - 1, y.firstTap, y.lastTap) + 1;
    // Rows held from the previous call are kept. After rows 0 to 3, a request for 1 to 4 filters
    // row 4 alone. This works in either direction, so the vertical positions may also fall.
    const bool holdsSome = from < heldEnd_ && held_ < end;
    for (int32_t row = from; row < end; ++row)
      if (!holdsSome || row < held_ || row >= heldEnd_) filterRow(row);
    held_ = from;
    heldEnd_ = end;
    return {workBuffer_, rowBytes_, method_.y.count, first, y.firstTap, y.lastTap};
  }

 private:
  static constexpr int stagedBytes = 4096;

  int32_t nearest(int32_t tap) const { return std::clamp(tap, x_.firstTap, x_.lastTap); }
  // The indices run in one direction, so the extremes of a range lie at its ends, and falling_
  // tells which end is which.
  int32_t lowest(int32_t x, int32_t end) const { return x_.index[falling_ ? end - 1 : x]; }
  int32_t highest(int32_t x, int32_t end) const { return x_.index[falling_ ? x : end - 1]; }

  // The columns whose taps, and what the filter reads beyond them, lie in the source row.
  void chooseInPlace() {
    // The smallest index whose first tap is neither before the source nor before what this region
    // uses.
    const int32_t first = nearest(lowest(0, x_.count) - before_) + before_;
    // The largest index whose taps and read slack end by the last tap used. With 4-byte pixels, 4
    // taps and a source ending at 99, the slack takes 8 pixels and the limit is 89: its taps end
    // at 91, and 32 bytes more end exactly at 99.
    const int32_t last = nearest(highest(0, x_.count) - before_ + method_.x.count - 1) + before_ -
                         (method_.x.count - 1) - (readSlack + srcPixel_ - 1) / srcPixel_;
    const int32_t *const begin = x_.index, *const end = begin + x_.count;
    const auto isBelow = [=](int32_t index) { return index < first; };
    const auto isWithin = [=](int32_t index) { return index <= last; };
    // Falling indices begin with the highest, so the upper limit decides where the range starts
    // and the lower one where it ends.
    if (falling_) {
      inPlace_ = (int32_t)(std::partition_point(begin, end, [=](int32_t i) { return !isWithin(i); }) - begin);
      inPlaceEnd_ = (int32_t)(std::partition_point(begin, end, [=](int32_t i) { return !isBelow(i); }) - begin);
    } else {
      inPlace_ = (int32_t)(std::partition_point(begin, end, isBelow) - begin);
      inPlaceEnd_ = (int32_t)(std::partition_point(begin, end, isWithin) - begin);
    }
    // An empty range is moved to 0, so that filterRow's last call stages every column and its
    // first one none.
    if (inPlace_ >= inPlaceEnd_) inPlace_ = inPlaceEnd_ = 0;
    if (!method_.plan || falling_) return;
    // The plan lies directly behind the rows, so the work buffer must have room for both. It
    // describes the columns filtered in place and no others, which is why staged columns are
    // passed null.
    void* const plan = at(workBuffer_, method_.y.count * rowBytes_);
    if (method_.plan(columns(inPlace_, inPlaceEnd_, nullptr), plan)) plan_ = plan;
  }

  void filterRow(int32_t y) {
    void* const row = at(workBuffer_, FilteredRows::slot(y, method_.y.count) * rowBytes_);
    filterStaged(y, 0, inPlace_, row);
    // The source pointer is moved back by the taps before the position, so that adding a column's
    // index leads to its first tap.
    if (inPlace_ < inPlaceEnd_)
      filter_.filter(at(src_.row(y), (ptrdiff_t)-before_ * srcPixel_), columns(inPlace_, inPlaceEnd_, plan_),
                     at(row, (ptrdiff_t)inPlace_ * filteredPixel_));
    filterStaged(y, inPlaceEnd_, x_.count, row);
  }

  // The number of columns is first estimated from the average step: 337 pixels at 2 per column
  // give 169 columns. If uneven steps make them span too much, the number is halved until they
  // fit. That ends at a single column at the latest, whose span is 0.
  void filterStaged(int32_t y, int32_t x, int32_t end, void* row) {
    while (x < end) {
      void* const filtered = at(row, (ptrdiff_t)x * filteredPixel_);
      if (stagedSteps_ < 0) {
        filterInPieces(y, x++, filtered);
        continue;
      }
      // So many columns that their source pixels fit the buffer; fewer where the steps are uneven.
      int32_t to = x + (int32_t)std::min<double>(end - x, 1 + stagedSteps_ / step_);
      while (std::abs(x_.index[to - 1] - x_.index[x]) > stagedSteps_) to = x + (to - x) / 2;
      filterStagedAtOnce(y, x, to, filtered);
      x = to;
    }
  }

  void filterStagedAtOnce(int32_t y, int32_t x, int32_t end, void* filtered) {
    const int32_t first = lowest(x, end) - before_, last = highest(x, end) - before_ + method_.x.count - 1;
    // The slack behind the pixels is there for filters that read beyond their last tap; its
    // content is not set.
    alignas(16) uint8_t staged[stagedBytes + readSlack];
    stage(y, first, last, staged);
    // The buffer starts at source pixel `first`, while the filter adds source indices. Shifting
    // the pointer back makes the lowest index, first + before_, meet the buffer's first pixel.
    filter_.filter(at(staged, -(ptrdiff_t)(first + before_) * stagedPixel_), columns(x, end, nullptr), filtered);
  }

  // One column with more taps than the buffer holds.
  void filterInPieces(int32_t y, int32_t x, void* filtered) {
    alignas(16) uint8_t staged[stagedBytes + readSlack], sums[pieceSums];
    // A piece is a multiple of 8 taps, apart from the last. With 12-byte pixels, 341 fit and 336
    // are taken, so 700 taps go in pieces of 336, 336 and 28.
    const int32_t first = x_.index[x] - before_, taps = method_.x.count, most = stagedBytes / stagedPixel_ & ~7;
    const void* const weights = columns(x, x + 1, nullptr).weights;
    for (int32_t i = 0; i < taps; i += most) {
      const int32_t count = std::min(taps - i, most);
      stage(y, first + i, first + i + count - 1, staged);
      // `sums` carries the unfinished result from piece to piece, so they must run in order. The
      // two flags mark the first piece and the last, and the weights advance by the size of one
      // weight per tap.
      filter_.filterPiece({staged, at(weights, (ptrdiff_t)i * (method_.x.weightSize / taps)), count, i == 0,
                           i + count == taps}, sums, filtered);
    }
  }

  // Brings source pixels into a buffer, with those beyond the source repeated from its edge.
  void stage(int32_t y, int32_t first, int32_t last, uint8_t* staged) const {
    const int32_t from = nearest(first), to = nearest(last);
    // Keeps at least one real pixel in the buffer even if the whole range lies outside. For
    // columns 102 to 105 of a source ending at 99, pixel 99 is staged in the place of 102 and then
    // copied to 103 to 105.
    const int32_t begin = std::clamp(from, first, last), end = begin + to - from + 1;
    const auto pixel = [&](int32_t column) { return staged + (column - first) * stagedPixel_; };
    method_.stage(at(src_.row(y), (ptrdiff_t)from * srcPixel_), pixel(begin), (size_t)(end - begin) * method_.channels);
    // The repeats copy pixels that are already staged, so they have to follow the call of stage.
    for (int32_t i = first; i < begin; ++i) std::memcpy(pixel(i), pixel(begin), stagedPixel_);
    for (int32_t i = end; i <= last; ++i) std::memcpy(pixel(i), pixel(end - 1), stagedPixel_);
  }

  DstColumns columns(int32_t x, int32_t end, const void* plan) const {
    return {(size_t)(end - x), x_.index + x, at(x_.weights, (ptrdiff_t)x * method_.x.weightSize), plan,
            method_.x.count};
  }

  // The method, filter and column tables are held by reference and must outlive the region. The
  // tables that scaleBands makes with part are temporaries, which last until scaleRegion returns.
  const TileMethod& method_;
  const RowFilter& filter_;
  const Image<const void> src_;
  const AxisTables& x_;
  const int srcPixel_, stagedPixel_, filteredPixel_;  // bytes
  const int32_t before_;                              // taps before the position's own
  const bool falling_;
  const int32_t stagedSteps_;  // source pixels from the first column to the last that are staged at once
  const double step_;          // source pixels for each column
  int32_t inPlace_ = 0, inPlaceEnd_ = 0;  // columns that are filtered without staging
  const size_t rowBytes_;
  void* const workBuffer_;
  int32_t held_ = 0, heldEnd_ = 0;  // the source rows in the work buffer
  const void* plan_ = nullptr;
};

}  // namespace

void scaleRegion(const TileMethod& method, const RowFilter& filter, Image<const void> src, Image<void> dst,
                 const AxisTables& x, const AxisTables& y, void* workBuffer) {
  // An empty region must stop here, before Region's constructor reads the first and last index.
  if (x.count <= 0 || y.count <= 0) return;
  Region region(method, filter, src, x, workBuffer);
  for (int32_t i = 0; i < y.count; ++i)
    filter.combine(region.rows(y.index[i] - (method.y.count / 2 - 1), y),
                   at(y.weights, (ptrdiff_t)i * method.y.weightSize), (size_t)x.count * method.channels, dst.row(i));
}

namespace {

// The tap limits stay those of the full axis. A band may thus use source pixels that belong to its
// neighbours, and edge pixels are repeated just where the source itself ends.
AxisTables part(const AxisTables& axis, int32_t from, int32_t to, int weightSize) {
  return {axis.index + from, at(axis.weights, (ptrdiff_t)from * weightSize), to - from, axis.firstTap, axis.lastTap};
}

}  // namespace

// Finds the positions whose taps all lie in the source; the indices must rise. With 4 taps and a
// source from 0 to 99 these are indices 1 to 97, since 97 uses 96 to 99. If the source is shorter
// than the taps, the end can come before the start. The limits are 64-bit so that extreme tap
// limits do not overflow.
InnerRange innerRange(const AxisTables& axis, int taps) {
  const int32_t *const begin = axis.index, *const end = begin + axis.count;
  const int64_t first = (int64_t)axis.firstTap + taps / 2 - 1, last = (int64_t)axis.lastTap - taps / 2;
  return {(int32_t)(std::partition_point(begin, end, [=](int32_t i) { return i < first; }) - begin),
          (int32_t)(std::partition_point(begin, end, [=](int32_t i) { return i <= last; }) - begin)};
}

// Covers the tile without overlap: a full-width band above, then left, inner and right parts, then
// a full-width band below. Each region starts without held rows, so source rows needed on both
// sides of a boundary are filtered again.
void scaleBands(const TileMethod& method, Image<const void> src, Image<void> dst, const AxisTables& x,
                const AxisTables& y, InnerRange innerX, InnerRange innerY, void* workBuffer) {
  const int pixelSize = method.elementSize * method.channels;
  const auto region = [&](const RowFilter& filter, int32_t left, int32_t top, int32_t right, int32_t bottom) {
    if (left < right && top < bottom)
      scaleRegion(method, filter, src, {at(dst.row(top), (ptrdiff_t)left * pixelSize), dst.stride},
                  part(x, left, right, method.x.weightSize), part(y, top, bottom, method.y.weightSize), workBuffer);
  };
  region(method.bands, 0, 0, x.count, innerY.first);
  region(method.bands, 0, innerY.first, innerX.first, innerY.end);
  region(method.inner, innerX.first, innerY.first, innerX.end, innerY.end);
  // Where the inner range is reversed, taking the larger bound starts this part where the left one
  // stopped, so no column is made twice. The band below does the same for rows.
  region(method.bands, std::max(innerX.first, innerX.end), innerY.first, x.count, innerY.end);
  region(method.bands, 0, std::max(innerY.first, innerY.end), x.count, y.count);
}

void scaleTile(const TileMethod& method, Image<const void> src, Image<void> dst, const AxisTables& x,
               const AxisTables& y, void* workBuffer) {
  // With equal filters the split would not change which functions run, and doing the tile whole
  // avoids filtering shared rows again. This path also takes falling indices, which innerRange
  // does not.
  if (method.bands == method.inner) scaleRegion(method, method.inner, src, dst, x, y, workBuffer);
  else scaleBands(method, src, dst, x, y, innerRange(x, method.x.count), innerRange(y, method.y.count), workBuffer);
}

}  // namespace vek
