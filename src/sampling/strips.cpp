#include "sampling/strips.h"

#include <cstring>
#include <iterator>
#include <utility>

#include "frame/lanes.h"
#include "sampling/strip_rows.h"

namespace vek {

namespace {

constexpr int32_t secondCache = 131072;  // floats

// Whether rows are combined where they lie, and then filtered. This shows in the last bits, but for floats that keep
// their width or height, which have only one of the two to do.
bool combinesFirst(const StripMethod& method) {
  const bool keepsWidth = method.copiesX && method.y.count <= tapsInSingle;
  return method.columnsFirst || (method.isFloat && (keepsWidth || method.copiesY));
}

// How many rows are filtered at once: one where it lies, of which only the taps are read, or four side by side. This is
// a matter of time alone.
int rowsAtOnce(const StripMethod& method, const AxisTables& x) {
  if (method.copiesX || !method.inner.filterOne) return fourRows;
  // Four rows take their time for every element between the first tap and the last. One row takes it for every tap,
  // less where these are floats already, and more where three channels leave a lane unused. It also takes some to begin
  // with, which grows with the taps of small filters.
  const int64_t elements = ((int64_t)std::abs(x.index[x.count - 1] - x.index[0]) + 1) * method.channels;
  const int quarters = (method.isFloat ? 2 : 4) + (method.channels == 3 ? 2 : 0);
  const int64_t taps = (int64_t)method.x.count * x.count;
  const int beginning = 150 + 10 * std::min(method.x.count, 8) * method.channels;
  return elements > taps * quarters / 4 + beginning ? 1 : fourRows;
}

// Rows of floats that take turns in the work buffer. For small images they are on the stack: what callers are told may
// be too little there.
class Ring {
 public:
  Ring(WorkBuffer work, int slots) : slots_(slots) {
    // More than half the second cache only where strips would become too narrow.
    const size_t most = std::max<size_t>(secondCache / 2, (size_t)slots * 256);
    const size_t room = work.size() < 16 ? 0 : std::min((work.size() - 15) / sizeof(float), most);
    if (room <= std::size(small_)) return;
    floats_ = work.take<float>(room, 16);
    size_ = room;
  }
  Ring(const Ring&) = delete;

  int slots() const { return slots_; }
  size_t longestRow() const { return (size_ / slots_ & ~(size_t)3) - spare; }

  // All rows have so many floats from here on, and behind them a few that are 0, where more may be read.
  void setLength(size_t floats) {
    pitch_ = (floats + spare + 3) & ~(size_t)3;
    VEK_ASSERT(pitch_ * slots_ <= size_);
    for (int i = 0; i < slots_; ++i) std::memset(row(i) + floats, 0, spare * sizeof(float));
  }
  // Behind the last one comes the first one again.
  float* row(int i) const { return floats_ + (i < slots_ ? i : i - slots_) * pitch_; }

 private:
  static constexpr size_t spare = 3;

  alignas(16) float small_[6144];
  float* floats_ = small_;
  size_t size_ = std::size(small_), pitch_ = 0;
  const int slots_;
};

// Makes some columns of the destination.
class Strip {
 public:
  // Rows that are held: those of a destination row, and what is filtered beyond them.
  static int slots(const StripMethod& method, int atOnce) {
    return combinesFirst(method) ? atOnce : (method.copiesY ? 1 : method.y.count) + atOnce - 1;
  }

  // Where a strip ends that begins with this column. All are about as wide, in whole registers where there is room.
  static int32_t end(const StripMethod& method, const Ring& ring, const AxisTables& x, int32_t first) {
    const int32_t most = (int32_t)ring.longestRow() / method.channels, left = x.count - first;
    VEK_ASSERT(most > 0);  // what callers are told has room for a column, however many taps there are
    if (combinesFirst(method)) {
      if (method.copiesY) return x.count;
      // The next row finds most of its taps in the cache, unless strips were so narrow that many are read for two.
      const int32_t held = secondCache / (method.y.count * method.channels);
      const int32_t pixels = held < 12 * method.x.count ? INT_MAX : held;
      return StripRows::endWithin(method, x, {first, x.count}, method.copiesX ? pixels : std::min(most, pixels));
    }
    const int32_t strips = (left + most - 1) / most, each = (left + strips - 1) / strips;
    return std::min(x.count, first + (most < 4 ? each : std::min((each + 3) & ~3, most & ~3)));
  }

  // `inner` are the image's columns whose taps all lie in the source.
  Strip(const StripMethod& method, int atOnce, Ring& ring, Image<const void> src, Image<void> dst, const AxisTables& x,
        const AxisTables& y, Span columns, Span inner)
      : method_(method), atOnce_(atOnce), ring_(ring), src_(src), dst_(dst), x_(x), y_(y), columns_(columns),
        rows_(method, x, columns, inner), pixelSize_(method.elementSize * method.channels),
        taps_(method.copiesY ? 1 : method.y.count), before_(method.copiesY ? 0 : taps_ / 2 - 1) {
    if (!combinesFirst(method)) ring.setLength((size_t)columns.size() * method.channels);
    else if (!method.copiesX && !method.copiesY) ring.setLength((size_t)rows_.sourceColumns().size() * method.channels);
  }

  // Destination rows with all columns of the strip. `own` is the filter of the inner ones.
  void makeRows(const StripFilter& own, Span rows) {
    if (rows.isEmpty()) return;
    const StripFilter& filter = rows_.hasInner() ? own : method_.bands;
    if (combinesFirst(method_)) combineAndFilter(filter, rows);
    else filterAndCombine(filter, rows);
  }

 private:
  int32_t nearest(int32_t row) const { return std::clamp(row, y_.firstTap, y_.lastTap); }

  // The source rows of a destination row.
  Span windowOf(int32_t i) const {
    const int32_t top = y_.index[i] - before_;
    return {nearest(top), nearest(top + taps_ - 1) + 1};
  }

  // Destination rows are made in the order in which their source rows lie.
  int32_t firstOf(Span rows) const { return isUpsideDown_ ? rows.end - 1 : rows.first; }
  void dropFirst(Span& rows) const { isUpsideDown_ ? --rows.end : ++rows.first; }

  // The source rows that destination rows need, one after another.
  struct NeededRows {
    const Strip& strip;
    Span dst;                                        // destination rows that need more
    Span next = strip.windowOf(strip.firstOf(dst));  // what the first of them needs

    bool isEmpty() const { return next.isEmpty(); }
    int32_t take() {
      const int32_t row = next.first++;
      while (next.isEmpty()) {
        strip.dropFirst(dst);
        if (dst.isEmpty()) break;
        const Span window = strip.windowOf(strip.firstOf(dst));
        next = {std::max(window.first, next.first), window.end};
      }
      return row;
    }
  };

  // The next rows that are needed go to the ring, from this one on. Returns their number.
  int filterNext(const StripFilter& filter, NeededRows& needed, int first) {
    const void* src[fourRows];
    float* filtered[fourRows];
    int count = 0;
    for (; count < atOnce_ && !needed.isEmpty(); ++count) {
      src[count] = src_.row(needed.take());
      filtered[count] = ring_.row(first + count);
    }
    rows_.filter(filter, src, filtered, count);
    return count;
  }

  // Rows that lie in the ring, each of them filtered once.
  void filterAndCombine(const StripFilter& filter, Span rows) {
    NeededRows needed{*this, rows};
    Span window = needed.next;
    int32_t start = 0, held = 0;  // the slot of the window's first row, and how many rows there are from it on
    for (int32_t index = INT_MIN; !rows.isEmpty(); dropFirst(rows)) {
      const int32_t i = firstOf(rows);
      if (y_.index[i] != index) {
        index = y_.index[i];
        const Span last = std::exchange(window, windowOf(i));
        const int32_t left = std::min(window.first, last.end) - last.first;
        held -= left;
        start += left;
        if (start >= ring_.slots()) start -= ring_.slots();
        while (held < window.size()) held += filterNext(filter, needed, start + held);
      }
      combine(filter, i, [&](int k) { return ring_.row(start + nearest(index - before_ + k) - window.first); });
    }
  }

  // A row's taps where they lie, from a source column on.
  auto tapsFrom(int32_t column, int32_t i) const {
    return [=, this](int k) {
      return static_cast<const float*>(src_.from(column, nearest(y_.index[i] - before_ + k), pixelSize_).data);
    };
  }

  void combineAndFilter(const StripFilter& filter, Span rows) {
    if (method_.copiesX) {
      for (int32_t i = rows.first; i < rows.end; ++i) combine(filter, i, tapsFrom(x_.index[columns_.first], i));
      return;
    }
    const Span source = rows_.sourceColumns();
    for (int32_t i = rows.first; i < rows.end; i += atOnce_) {
      const int count = std::min(atOnce_, rows.end - i);
      const void* combined[fourRows];
      float* dst[fourRows];
      for (int r = 0; r < count; ++r) {
        if (method_.copiesY) {
          combined[r] = src_.row(y_.index[i + r]);
        } else {
          const auto tap = tapsFrom(source.first, i + r);
          const float* taps[tapsInSingle];
          for (int k = 0; k < taps_; ++k) taps[k] = tap(k);
          float* const row = ring_.row(r);
          combineRows(filter, i + r, taps, 0, (size_t)source.size() * method_.channels, row);
          combined[r] = Image<const void>{row, 0}.from(-source.first, 0, pixelSize_).data;
        }
        dst[r] = static_cast<float*>(dst_.from(columns_.first, i + r, pixelSize_).data);
      }
      rows_.filter(filter, combined, dst, count);
    }
  }

  // Destination row i, where tap(k) is the row of a tap. All columns go through one filter, since rows begin where
  // registers do, and those at the sides once more through theirs.
  template <class F>
  void combine(const StripFilter& filter, int32_t i, const F& tap) const {
    const float* rows[tapsInSingle];
    const bool areMany = taps_ > tapsInSingle;
    for (int k = 0; k < taps_ && !areMany; ++k) rows[k] = tap(k);
    const auto combine = [&](const StripFilter& filter, Span part) {
      const size_t first = (size_t)(part.first - columns_.first) * method_.channels;
      const size_t elements = (size_t)part.size() * method_.channels;
      void* const dst = dst_.from(part.first, i, pixelSize_).data;
      if (areMany) combineInPieces(filter, i, tap, first, elements, dst);
      else combineRows(filter, i, rows, first, elements, dst);
    };
    combine(filter, columns_);
    rows_.forColumns(filter, columns_, [&](const StripFilter& own, Span part) {
      if (own.combine != filter.combine) combine(own, part);
    });
  }

  void combineRows(const StripFilter& filter, int32_t i, const float* const* rows, size_t first, size_t elements,
                   void* dst) const {
    const float* const weights = weightsOf(y_, method_.y, i);
    if (elements >= 4 || !combinesFirst(method_)) return filter.combine(rows, first, weights, taps_, elements, dst);
    // The source may end behind them.
    float few[tapsInSingle][4];
    const float* fewRows[tapsInSingle];
    for (int k = 0; k < taps_; ++k) {
      for (size_t j = 0; j < 4; ++j) few[k][j] = loadOne(rows[k] + first + std::min(j, elements - 1));
      fewRows[k] = few[k];
    }
    filter.combine(fewRows, 0, weights, taps_, elements, dst);
  }

  // More taps than single precision bears.
  template <class F>
  void combineInPieces(const StripFilter& filter, int32_t i, const F& tap, size_t start, size_t elements,
                       void* dst) const {
    constexpr size_t atOnce = 64;
    const float* const weights = weightsOf(y_, method_.y, i);
    for (size_t done = 0; done < elements; done += atOnce) {
      const size_t count = std::min(atOnce, elements - done);
      alignas(16) float sum[atOnce] = {};
      double total[atOnce] = {};
      for (int first = 0; first < taps_; first += tapsInSingle) {
        const int taps = std::min(tapsInSingle, taps_ - first);
        const float* rows[tapsInSingle];
        for (int k = 0; k < taps; ++k) rows[k] = tap(first + k);
        filter.sum(rows, start + done, weights + first, taps, count, sum);
        for (size_t j = 0; j < count; ++j) total[j] += sum[j];
      }
      for (size_t j = 0; j < count; ++j) sum[j] = (float)total[j];
      const float* const row = sum;
      filter.combine(&row, 0, nullptr, 1, count, static_cast<uint8_t*>(dst) + done * method_.elementSize);
    }
  }

  const StripMethod& method_;
  const int atOnce_;
  const Ring& ring_;
  const Image<const void> src_;
  const Image<void> dst_;
  const AxisTables &x_, &y_;
  const Span columns_;
  StripRows rows_;
  const int pixelSize_;   // bytes
  const int taps_;        // down a column
  const int32_t before_;  // of them, above the row that a position names
  const bool isUpsideDown_ = y_.index[y_.count - 1] < y_.index[0];
};

}  // namespace

void scaleStrips(const StripMethod& method, Image<const void> src, Image<void> dst, const AxisTables& x,
                 const AxisTables& y, WorkBuffer work) {
  const bool hasBands = method.inner != method.bands;
  scaleStrips(method, src, dst, x, y, hasBands ? innerRange(x, method.x.count) : Span{0, x.count},
              hasBands ? innerRange(y, method.y.count) : Span{0, y.count}, work);
}

void scaleStrips(const StripMethod& method, Image<const void> src, Image<void> dst, const AxisTables& x,
                 const AxisTables& y, Span innerX, Span innerY, WorkBuffer work) {
  if (x.count <= 0 || y.count <= 0) return;
  if (innerX.isEmpty() || innerY.isEmpty()) innerX = innerY = {};
  const int atOnce = rowsAtOnce(method, x);
  Ring ring(work, Strip::slots(method, atOnce));
  for (int32_t first = 0, end; first < x.count; first = end) {
    end = Strip::end(method, ring, x, first);
    Strip strip(method, atOnce, ring, src, dst, x, y, {first, end}, innerX);
    strip.makeRows(method.bands, {0, innerY.first});
    strip.makeRows(method.inner, innerY);
    strip.makeRows(method.bands, {innerY.end, y.count});
  }
}

}  // namespace vek
