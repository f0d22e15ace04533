#include "resize/linear_rows.h"

#include <cstring>

#include "frame/lanes.h"

namespace vek {

namespace {

constexpr int taps = 2;

// Filters that don't clamp may read this many bytes beyond the taps of their columns. Filtered rows start at multiples
// of 16 bytes, and combining them may take whole registers: what means nothing there is 0, or an ordinary number.
constexpr int readSlack = 32;

void* at(const void* p, ptrdiff_t bytes) {
  return reinterpret_cast<void*>(reinterpret_cast<uintptr_t>(p) + (uintptr_t)bytes);
}

size_t filteredRowBytes(const RowMethod& method, int32_t columns) {
  return (((size_t)columns * method.channels + method.filteredSlack) * method.filteredSize + 15) & ~(size_t)15;
}
size_t planSize(const RowMethod& method, int32_t columns) {
  return method.channels == 1 ? 4 * (size_t)columns + 44 : 16 * (size_t)columns + 32;
}

// Destination rows, `count` of them: the columns in `inner` by one filter, those at its sides by another.
class Rows {
 public:
  Rows(const RowMethod& method, const RowFilter& filter, const RowFilter& sides, Span inner, Image<const void> src,
       const AxisTables& x, int32_t count, WorkBuffer work)
      : method_(method), filter_(filter), sides_(sides), inner_(inner), src_(src), x_(x),
        pixelSize_(method.elementSize * method.channels), filteredPixel_(method.filteredSize * method.channels),
        rowBytes_(filteredRowBytes(method, x.count)), filtered_(work.take<uint8_t>(taps * rowBytes_, 16)) {
    clearBehindRows(work);
    // With several channels, a plan takes as long as it saves in about 32 rows.
    if (filter.plan && !inner.isEmpty() && (method.channels == 1 || count >= 32)) {
      void* const plan = work.take<uint8_t>(planSize(method, inner.size()));
      if (filter.plan(columns(inner), plan)) plan_ = plan;
    }
    if (!method.clamps) chooseUnstaged();
  }

  void make(const AxisTables& y, Span dstRows, Image<void> dst) {
    for (int32_t i = dstRows.first; i < dstRows.end; ++i) {
      const auto tap = [&](int32_t row) { return filteredRow(std::clamp(row, y.firstTap, y.lastTap)); };
      const void *const above = tap(y.index[i]), *const below = tap(y.index[i] + 1);
      combine(above, below, at(y.weights, (ptrdiff_t)i * method_.weightSize), dst.row(i));
    }
  }

 private:
  // What the caller's memory holds there may raise floating-point exceptions. The sides may start anywhere: their last
  // register reaches into the next row, which may not have been filtered yet.
  void clearBehindRows(WorkBuffer behind) const {
    const __m128i zero = _mm_setzero_si128();
    const bool reachesOn = sides_.combine != filter_.combine;
    if (reachesOn) behind.take<uint8_t>(12);  // a plan may take their place
    for (int i = 1; i <= taps; ++i) {
      void* const end = at(filtered_, (ptrdiff_t)(i * rowBytes_));
      writeRegister(at(end, -16), zero);
      if (reachesOn) writeRegister(at(end, -4), zero);
    }
  }

  // Rows start where vectors do, so all columns go through the inner filter, and the sides once more through theirs.
  void combine(const void* above, const void* below, const void* weight, void* dst) const {
    filter_.combine(above, below, weight, (size_t)x_.count * method_.channels, dst);
    if (sides_.combine == filter_.combine) return;
    const auto side = [&](Span x) {
      const ptrdiff_t skipped = (ptrdiff_t)x.first * filteredPixel_;
      if (!x.isEmpty())
        sides_.combine(at(above, skipped), at(below, skipped), weight, (size_t)x.size() * method_.channels,
                       at(dst, (ptrdiff_t)x.first * pixelSize_));
    };
    side({0, inner_.first});
    side({inner_.end, x_.count});
  }

  // Of the last two rows, one is even.
  const void* filteredRow(int32_t y) {
    const int slot = y & 1;
    void* const row = at(filtered_, (ptrdiff_t)(slot * rowBytes_));
    if (held_[slot] != y) filterRow(y, row);
    held_[slot] = y;
    return row;
  }

  int32_t nearest(int32_t tap) const { return std::clamp(tap, x_.firstTap, x_.lastTap); }

  // The columns whose taps, and what may be read beyond them, lie in the source row need no staging.
  void chooseUnstaged() {
    const int32_t slack = (readSlack + pixelSize_ - 1) / pixelSize_;
    const int32_t first = nearest(x_.index[0]), last = nearest(x_.index[x_.count - 1] + 1) - 1 - slack;
    const auto count = [&](auto isBefore) {
      return (int32_t)(std::partition_point(x_.index, x_.index + x_.count, isBefore) - x_.index);
    };
    unstaged_ = {count([=](int32_t i) { return i < first; }), count([=](int32_t i) { return i <= last; })};
    if (unstaged_.isEmpty()) unstaged_ = {};
  }

  void filterRow(int32_t y, void* row) const {
    if (method_.clamps) return filterColumns(src_.row(y), {0, x_.count}, row);
    filterStaged(y, {0, unstaged_.first}, row);
    if (!unstaged_.isEmpty()) filterColumns(src_.row(y), unstaged_, row);
    filterStaged(y, {unstaged_.end, x_.count}, row);
  }

  // `pixels` starts at index 0.
  void filterColumns(const void* pixels, Span x, void* row) const {
    const auto part = [&](const RowFilter& filter, Span inPart) {
      const Span some = inPart.within(x);
      if (!some.isEmpty())
        filter.filter(pixels, columns(some), at(row, (ptrdiff_t)some.first * filteredPixel_));
    };
    part(sides_, {0, inner_.first});
    part(filter_, inner_);
    part(sides_, {inner_.end, x_.count});
  }

  // Columns whose taps lie within a few pixels at a side of the source.
  void filterStaged(int32_t y, Span x, void* row) const {
    if (x.isEmpty()) return;
    const Span source = {x_.index[x.first], x_.index[x.end - 1] + taps};
    alignas(16) uint8_t staged[256] = {};
    VEK_ASSERT(source.size() * pixelSize_ + readSlack <= (int)sizeof(staged));
    stage(y, source, staged);
    filterColumns(at(staged, -(ptrdiff_t)source.first * pixelSize_), x, row);
  }

  // Brings source pixels into a buffer, with those beyond the source repeated from its edge.
  void stage(int32_t y, Span pixels, uint8_t* staged) const {
    const int32_t from = nearest(pixels.first), to = nearest(pixels.end - 1);
    const int32_t begin = std::clamp(from, pixels.first, pixels.end - 1), end = begin + to - from + 1;
    const auto pixel = [&](int32_t column) { return staged + (column - pixels.first) * pixelSize_; };
    std::memcpy(pixel(begin), at(src_.row(y), (ptrdiff_t)from * pixelSize_), (size_t)(end - begin) * pixelSize_);
    for (int32_t i = pixels.first; i < begin; ++i) std::memcpy(pixel(i), pixel(begin), pixelSize_);
    for (int32_t i = end; i < pixels.end; ++i) std::memcpy(pixel(i), pixel(end - 1), pixelSize_);
  }

  RowColumns columns(Span x) const {
    return {{(size_t)x.size(), x_.index + x.first, at(x_.weights, (ptrdiff_t)x.first * method_.weightSize), taps},
            x_.firstTap, x_.lastTap, plan_};
  }

  const RowMethod& method_;
  const RowFilter &filter_, &sides_;
  const Span inner_;
  const Image<const void> src_;
  const AxisTables& x_;
  const int pixelSize_, filteredPixel_;  // bytes
  Span unstaged_{};                      // columns that are filtered from the source row itself
  const size_t rowBytes_;
  void* const filtered_;
  int32_t held_[taps] = {INT_MIN, INT_MIN};  // the source rows that were filtered last
  const void* plan_ = nullptr;               // of the columns in `inner`
};

}  // namespace

void scaleRows(const RowMethod& method, Image<const void> src, Image<void> dst, const AxisTables& x,
               const AxisTables& y, WorkBuffer work) {
  if (x.count <= 0 || y.count <= 0) return;
  const bool hasBands = method.bands != method.inner;
  const Span all = {0, x.count};
  const Span innerX = hasBands ? innerRange(x, taps) : all;
  const Span innerY = hasBands ? innerRange(y, taps) : Span{0, y.count};
  const auto makeRows = [&](const RowFilter& filter, Span columns, Span rows) {
    if (!rows.isEmpty()) Rows(method, filter, method.bands, columns, src, x, rows.size(), work).make(y, rows, dst);
  };
  if (innerX.isEmpty() || innerY.isEmpty()) return makeRows(method.bands, all, {0, y.count});
  makeRows(method.bands, innerX, {0, innerY.first});
  makeRows(method.inner, innerX, innerY);
  makeRows(method.bands, innerX, {innerY.end, y.count});
}

}  // namespace vek
