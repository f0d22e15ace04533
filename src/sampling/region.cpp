#include "sampling/region.h"

#include <cstring>

#include "frame/lanes.h"

namespace vek {

namespace {

void* at(const void* p, ptrdiff_t bytes) {
  return reinterpret_cast<void*>(reinterpret_cast<uintptr_t>(p) + (uintptr_t)bytes);
}

// A region, made row by row: the columns in `inner` by one filter, those at its sides by another. The source rows
// filtered last stay in the work buffer.
class Region {
 public:
  Region(const TileMethod& method, const RowFilter& filter, const RowFilter& sides, Span inner,
         Image<const void> src, const AxisTables& x, WorkBuffer work)
      : method_(method), filter_(filter), sides_(sides), inner_(inner), src_(src), x_(x),
        srcPixel_(method.elementSize * method.channels), stagedPixel_(method.stagedSize * method.channels),
        filteredPixel_(method.filteredSize * method.channels), before_(method.x.count / 2 - 1),
        falling_(x.index[x.count - 1] < x.index[0]),
        stagedSteps_(stagedBytes / stagedPixel_ - method.x.count),
        step_((std::abs((double)x.index[x.count - 1] - x.index[0]) + 1) / x.count),
        rowBytes_((size_t)filteredRowBytes(method, x.count)),
        workBuffer_(work.take<uint8_t>(regionWorkSize(method, x.count), 16)) {
    VEK_ASSERT(method.x.weightSize != 16 || (uintptr_t)x.weights % 16 == 0);
    clearBehindRows(work);
    if (!method.readsSource) return;
    if (filter.plan && !falling_) {
      chooseUnstaged(0);
      if (!unstaged_.isEmpty()) {
        void* const plan = work.take<uint8_t>(planSize(method, unstaged_.size()));
        if (filter.plan(columns(unstaged_, nullptr), plan)) plan_ = plan;
      }
    }
    if (!plan_) chooseUnstaged((readSlack + srcPixel_ - 1) / srcPixel_);
  }

  void makeRows(const AxisTables& y, Span dstRows, Image<void> dst) {
    for (int32_t i = dstRows.first; i < dstRows.end; ++i)
      combine(rows(y.index[i] - (method_.y.count / 2 - 1), y), at(y.weights, (ptrdiff_t)i * method_.y.weightSize),
              dst.row(i));
  }

 private:
  static constexpr int stagedBytes = 4096;

  // What the caller's memory holds there may raise floating-point exceptions. The sides may start anywhere: their last
  // register reaches into the next row, which may not have been filtered yet.
  void clearBehindRows(WorkBuffer behind) const {
    const __m128i zero = _mm_setzero_si128();
    for (int32_t i = 1; i <= method_.y.count; ++i) {
      void* const end = at(workBuffer_, (ptrdiff_t)(i * rowBytes_));
      writeRegister(at(end, -16), zero);
      if (sides_.combine != filter_.combine) writeRegister(at(end, -4), zero);
    }
    if (sides_.combine != filter_.combine) behind.take<uint8_t>(12);  // a plan may take their place
  }

  // Rows start where vectors do, so all columns go through the inner filter, and the sides once more through theirs.
  void combine(const FilteredRows& rows, const void* weights, void* dst) const {
    filter_.combine(rows, weights, (size_t)x_.count * method_.channels, dst);
    if (sides_.combine == filter_.combine) return;
    const auto side = [&](Span x) {
      if (x.isEmpty()) return;
      FilteredRows part = rows;
      part.memory = at(rows.memory, (ptrdiff_t)x.first * filteredPixel_);
      sides_.combine(part, weights, (size_t)x.size() * method_.channels, at(dst, (ptrdiff_t)x.first * srcPixel_));
    };
    side({0, inner_.first});
    side({inner_.end, x_.count});
  }

  // The rows from `first` on, as many as the method takes.
  FilteredRows rows(int32_t first, const AxisTables& y) {
    const Span needed = {std::clamp(first, y.firstTap, y.lastTap),
                         std::clamp(first + method_.y.count - 1, y.firstTap, y.lastTap) + 1};
    for (int32_t row = needed.first; row < needed.end; ++row)
      if (!held_.has(row)) filterRow(row);
    held_ = needed;
    return {workBuffer_, rowBytes_, method_.y.count, first, y.firstTap, y.lastTap};
  }

  int32_t nearest(int32_t tap) const { return std::clamp(tap, x_.firstTap, x_.lastTap); }
  int32_t lowest(Span x) const { return x_.index[falling_ ? x.end - 1 : x.first]; }
  int32_t highest(Span x) const { return x_.index[falling_ ? x.first : x.end - 1]; }

  // The columns whose taps, and `slack` pixels beyond them, lie in the source row need no staging.
  void chooseUnstaged(int32_t slack) {
    const int32_t first = nearest(lowest({0, x_.count}) - before_) + before_;
    const int32_t last = nearest(highest({0, x_.count}) - before_ + method_.x.count - 1) + before_ -
                         (method_.x.count - 1) - slack;
    const auto count = [&](auto isBefore) {
      return (int32_t)(std::partition_point(x_.index, x_.index + x_.count, isBefore) - x_.index);
    };
    if (falling_)
      unstaged_ = {count([=](int32_t i) { return i > last; }), count([=](int32_t i) { return i >= first; })};
    else
      unstaged_ = {count([=](int32_t i) { return i < first; }), count([=](int32_t i) { return i <= last; })};
    if (unstaged_.isEmpty()) unstaged_ = {};
  }

  void filterRow(int32_t y) {
    void* const row = at(workBuffer_, FilteredRows::slot(y, method_.y.count) * rowBytes_);
    // Nothing need be staged.
    if (sides_.clamps && (plan_ || filter_.clamps))
      return filterColumns(at(src_.row(y), (ptrdiff_t)-before_ * srcPixel_), {0, x_.count}, plan_, row);
    filterStaged(y, {0, unstaged_.first}, row);
    if (!unstaged_.isEmpty())
      filterColumns(at(src_.row(y), (ptrdiff_t)-before_ * srcPixel_), unstaged_, plan_, row);
    filterStaged(y, {unstaged_.end, x_.count}, row);
  }

  // `pixels` starts at the first tap of index 0. Columns with a plan are all inner ones.
  void filterColumns(const void* pixels, Span x, const void* plan, void* row) const {
    const auto part = [&](const RowFilter& filter, Span inPart) {
      const Span some = inPart.within(x);
      if (!some.isEmpty())
        filter.filter(pixels, columns(some, plan), at(row, (ptrdiff_t)some.first * filteredPixel_));
    };
    part(sides_, {0, inner_.first});
    part(filter_, inner_);
    part(sides_, {inner_.end, x_.count});
    if (x_.onNext.first < x.end && method_.x.count == 2) takeNextPixels(pixels, x, row);
  }

  [[gnu::noinline]] void takeNextPixels(const void* pixels, Span x, void* row) const {
    x_.onNext.forEachIn(x, [&](int32_t i) {
      const void* const weight = at(x_.weights, (ptrdiff_t)i * method_.x.weightSize);
      const bool isNext = method_.x.weightSize == sizeof(double) ? loadOne(static_cast<const double*>(weight)) == 1
                                                                 : loadOne(static_cast<const float*>(weight)) == 1;
      if (isNext)
        std::memcpy(at(row, (ptrdiff_t)i * filteredPixel_), at(pixels, (ptrdiff_t)(x_.index[i] + 1) * stagedPixel_),
                    filteredPixel_);
    });
  }

  void filterStaged(int32_t y, Span x, void* row) {
    while (!x.isEmpty()) {
      const auto fits = [&](int32_t end) { return std::abs(x_.index[end - 1] - x_.index[x.first]) <= stagedSteps_; };
      int32_t end = x.end;
      // So many columns that their source pixels fit the buffer; fewer where the steps are uneven.
      if (!fits(end)) end = x.first + (int32_t)std::min<double>(x.size(), 1 + stagedSteps_ / step_);
      while (!fits(end)) end = x.first + (end - x.first) / 2;
      filterStagedAtOnce(y, {x.first, end}, row);
      x.first = end;
    }
  }

  void filterStagedAtOnce(int32_t y, Span x, void* row) {
    const int32_t first = lowest(x) - before_, last = highest(x) - before_ + method_.x.count - 1;
    alignas(16) uint8_t staged[stagedBytes + readSlack];
    stage(y, first, last, staged);
    clearSlack(staged, last + 1 - first);
    filterColumns(at(staged, -(ptrdiff_t)(first + before_) * stagedPixel_), x, nullptr, row);
  }

  // What filters read beyond so many staged pixels.
  void clearSlack(uint8_t* staged, int32_t pixels) const { std::memset(staged + pixels * stagedPixel_, 0, readSlack); }

  // Brings source pixels into a buffer, with those beyond the source repeated from its edge.
  void stage(int32_t y, int32_t first, int32_t last, uint8_t* staged) const {
    const int32_t from = nearest(first), to = nearest(last);
    const int32_t begin = std::clamp(from, first, last), end = begin + to - from + 1;
    const auto pixel = [&](int32_t column) { return staged + (column - first) * stagedPixel_; };
    method_.stage(at(src_.row(y), (ptrdiff_t)from * srcPixel_), pixel(begin), (size_t)(end - begin) * method_.channels);
    for (int32_t i = first; i < begin; ++i) std::memcpy(pixel(i), pixel(begin), stagedPixel_);
    for (int32_t i = end; i <= last; ++i) std::memcpy(pixel(i), pixel(end - 1), stagedPixel_);
  }

  DstColumns columns(Span x, const void* plan) const {
    return {(size_t)x.size(), x_.index + x.first, at(x_.weights, (ptrdiff_t)x.first * method_.x.weightSize), plan,
            method_.x.count, x_.firstTap, x_.lastTap};
  }

  const TileMethod& method_;
  const RowFilter &filter_, &sides_;
  const Span inner_;
  const Image<const void> src_;
  const AxisTables& x_;
  const int srcPixel_, stagedPixel_, filteredPixel_;  // bytes
  const int32_t before_;                              // taps before the position's own
  const bool falling_;
  const int32_t stagedSteps_;  // source pixels from the first column to the last that are staged at once
  const double step_;          // source pixels for each column
  Span unstaged_{};            // columns that are filtered from the source row itself
  const size_t rowBytes_;
  void* const workBuffer_;
  Span held_{};  // the source rows in the work buffer
  const void* plan_ = nullptr;
};

}  // namespace

void scaleRegion(const TileMethod& method, const RowFilter& filter, Image<const void> src, Image<void> dst,
                 const AxisTables& x, const AxisTables& y, WorkBuffer work) {
  if (x.count <= 0 || y.count <= 0) return;
  Region(method, filter, filter, {0, x.count}, src, x, work).makeRows(y, {0, y.count}, dst);
}

Span innerRange(const AxisTables& axis, int taps) {
  const int32_t *const begin = axis.index, *const end = begin + axis.count;
  VEK_ASSERT(std::is_sorted(begin, end));
  const int64_t first = (int64_t)axis.firstTap + taps / 2 - 1, last = (int64_t)axis.lastTap - taps / 2;
  return {(int32_t)(std::partition_point(begin, end, [=](int32_t i) { return i < first; }) - begin),
          (int32_t)(std::partition_point(begin, end, [=](int32_t i) { return i <= last; }) - begin)};
}

void scaleBands(const TileMethod& method, Image<const void> src, Image<void> dst, const AxisTables& x,
                const AxisTables& y, Span innerX, Span innerY, WorkBuffer work) {
  if (x.count <= 0) return;
  if (innerX.isEmpty() || innerY.isEmpty()) return scaleRegion(method, method.bands, src, dst, x, y, work);
  const auto makeRows = [&](const RowFilter& filter, Span rows) {
    if (!rows.isEmpty()) Region(method, filter, method.bands, innerX, src, x, work).makeRows(y, rows, dst);
  };
  makeRows(method.bands, {0, innerY.first});
  makeRows(method.inner, innerY);
  makeRows(method.bands, {innerY.end, y.count});
}

void scaleTile(const TileMethod& method, Image<const void> src, Image<void> dst, const AxisTables& x,
               const AxisTables& y, WorkBuffer work) {
  if (method.bands == method.inner) scaleRegion(method, method.inner, src, dst, x, y, work);
  else scaleBands(method, src, dst, x, y, innerRange(x, method.x.count), innerRange(y, method.y.count), work);
}

}  // namespace vek
