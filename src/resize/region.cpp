#include "resize/region.h"

#include <cstring>

#include "frame/spec.h"

namespace vek {

namespace {

void* at(const void* p, ptrdiff_t bytes) {
  return reinterpret_cast<void*>(reinterpret_cast<uintptr_t>(p) + (uintptr_t)bytes);
}

// A region, made row by row. The source rows filtered last stay in the work buffer.
class Region {
 public:
  Region(const TileMethod& method, const RowFilter& filter, Image<const void> src, const AxisTables& x,
         void* workBuffer)
      : method_(method), filter_(filter), src_(src), x_(x), srcPixel_(method.elementSize * method.channels),
        stagedPixel_(method.stagedSize * method.channels), filteredPixel_(method.filteredSize * method.channels),
        before_(method.x.count / 2 - 1), falling_(x.index[x.count - 1] < x.index[0]),
        rowBytes_((size_t)filteredRowBytes(method, x.count)), workBuffer_(alignUp<void>(workBuffer, 16)) {
    // So many columns that their source pixels fit the buffer.
    const double span = std::abs((double)x.index[x.count - 1] - x.index[0]);
    const double step = x.count > 1 ? (span + 1) / (x.count - 1) : 1;
    const int32_t pixels = stagedBytes / stagedPixel_ - method.x.count - 1;
    stagedColumns_ = 1 + (int32_t)std::min(std::max(pixels, 0) / step, 1e9);
    if (method.inPlace) chooseInPlace();
  }

  // The rows from `first` on, as many as the method takes.
  FilteredRows rows(int32_t first, const AxisTables& y) {
    const int32_t from = std::clamp(first, y.firstTap, y.lastTap);
    const int32_t end = std::clamp(first + method_.y.count - 1, y.firstTap, y.lastTap) + 1;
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
  int32_t lowest(int32_t x, int32_t end) const { return x_.index[falling_ ? end - 1 : x]; }
  int32_t highest(int32_t x, int32_t end) const { return x_.index[falling_ ? x : end - 1]; }

  // The columns whose taps, and what the filter reads beyond them, lie in the source row.
  void chooseInPlace() {
    const int32_t first = nearest(lowest(0, x_.count) - before_) + before_;
    const int32_t last = nearest(highest(0, x_.count) - before_ + method_.x.count - 1) + before_ -
                         (method_.x.count - 1) - (readSlack + srcPixel_ - 1) / srcPixel_;
    const int32_t *const begin = x_.index, *const end = begin + x_.count;
    const auto isBelow = [=](int32_t index) { return index < first; };
    const auto isWithin = [=](int32_t index) { return index <= last; };
    if (falling_) {
      inPlace_ = (int32_t)(std::partition_point(begin, end, [=](int32_t i) { return !isWithin(i); }) - begin);
      inPlaceEnd_ = (int32_t)(std::partition_point(begin, end, [=](int32_t i) { return !isBelow(i); }) - begin);
    } else {
      inPlace_ = (int32_t)(std::partition_point(begin, end, isBelow) - begin);
      inPlaceEnd_ = (int32_t)(std::partition_point(begin, end, isWithin) - begin);
    }
    if (inPlace_ >= inPlaceEnd_) inPlace_ = inPlaceEnd_ = 0;
    if (!method_.plan || falling_) return;
    void* const plan = at(workBuffer_, method_.y.count * rowBytes_);
    if (method_.plan(columns(inPlace_, inPlaceEnd_, nullptr), plan)) plan_ = plan;
  }

  void filterRow(int32_t y) {
    void* const row = at(workBuffer_, FilteredRows::slot(y, method_.y.count) * rowBytes_);
    filterStaged(y, 0, inPlace_, row);
    if (inPlace_ < inPlaceEnd_)
      filter_.filter(at(src_.row(y), (ptrdiff_t)-before_ * srcPixel_), columns(inPlace_, inPlaceEnd_, plan_),
                     at(row, (ptrdiff_t)inPlace_ * filteredPixel_));
    filterStaged(y, inPlaceEnd_, x_.count, row);
  }

  void filterStaged(int32_t y, int32_t x, int32_t end, void* row) {
    for (; x < end; x += stagedColumns_)
      filterStagedAtOnce(y, x, std::min(end - x, stagedColumns_) + x, at(row, (ptrdiff_t)x * filteredPixel_));
  }

  // Brings the pixels that the columns need into a buffer, with those beyond the source repeated from its edge.
  void filterStagedAtOnce(int32_t y, int32_t x, int32_t end, void* filtered) {
    const int32_t first = lowest(x, end) - before_, last = highest(x, end) - before_ + method_.x.count - 1;
    const int32_t from = nearest(first), to = nearest(last);
    alignas(16) uint8_t staged[stagedBytes + readSlack];
    const auto pixel = [&](int32_t column) { return staged + (column - first) * stagedPixel_; };
    const size_t elements = (size_t)(to - from + 1) * method_.channels;
    method_.stage(at(src_.row(y), (ptrdiff_t)from * srcPixel_), pixel(from), elements);
    for (int32_t i = first; i < from; ++i) std::memcpy(pixel(i), pixel(from), stagedPixel_);
    for (int32_t i = to + 1; i <= last; ++i) std::memcpy(pixel(i), pixel(to), stagedPixel_);
    filter_.filter(at(staged, -(ptrdiff_t)(first + before_) * stagedPixel_), columns(x, end, nullptr), filtered);
  }

  DstColumns columns(int32_t x, int32_t end, const void* plan) const {
    return {(size_t)(end - x), x_.index + x, at(x_.weights, (ptrdiff_t)x * method_.x.weightSize), plan,
            method_.x.count};
  }

  const TileMethod& method_;
  const RowFilter& filter_;
  const Image<const void> src_;
  const AxisTables& x_;
  const int srcPixel_, stagedPixel_, filteredPixel_;  // bytes
  const int32_t before_;                              // taps before the position's own
  const bool falling_;
  int32_t stagedColumns_;
  int32_t inPlace_ = 0, inPlaceEnd_ = 0;  // columns that are filtered without staging
  const size_t rowBytes_;
  void* const workBuffer_;
  int32_t held_ = 0, heldEnd_ = 0;  // the source rows in the work buffer
  const void* plan_ = nullptr;
};

}  // namespace

void scaleRegion(const TileMethod& method, const RowFilter& filter, Image<const void> src, Image<void> dst,
                 const AxisTables& x, const AxisTables& y, void* workBuffer) {
  if (x.count <= 0 || y.count <= 0) return;
  Region region(method, filter, src, x, workBuffer);
  for (int32_t i = 0; i < y.count; ++i)
    filter.combine(region.rows(y.index[i] - (method.y.count / 2 - 1), y),
                   at(y.weights, (ptrdiff_t)i * method.y.weightSize), (size_t)x.count * method.channels, dst.row(i));
}

}  // namespace vek
