#include "sampling/strips.h"

#include <cstring>
#include <iterator>
#include <utility>

#include "frame/lanes.h"

namespace vek {

namespace {

// In which order rows are filtered and combined.
enum class Way {
  combineOnly,   // floats whose width stays, where they lie
  combineFirst,  // floats where they lie, then four of these rows are filtered
  rowByRow,      // a source row is filtered where it lies, of which only the taps are read
  fourRows       // four source rows are brought side by side and filtered
};
constexpr int rowsAtOnce = 4;

// Sums decide between the first two and the others, and time alone between those.
Way wayFor(const StripMethod& method, const AxisTables& x) {
  if (method.copiesX && method.isFloat && method.y.count <= tapsInSingle) return Way::combineOnly;
  if (method.columnsFirst) return Way::combineFirst;
  if (method.copiesX) return Way::rowByRow;
  if (!method.inner.filterOne) return Way::fourRows;
  // To bring an element side by side takes about as long as to filter a tap, and to begin a row as long as 100 of them.
  const int64_t between = ((int64_t)std::abs(x.index[x.count - 1] - x.index[0]) + 1) * method.channels;
  const int64_t taps = (int64_t)method.x.count * x.count;
  // Long rows of floats come from memory, which likes them one after another, and two taps leave little else to do.
  const bool isLong = method.isFloat && method.x.count == 2 && (int64_t)x.count * method.channels > 1000;
  return between > taps + 100 || isLong ? Way::rowByRow : Way::fourRows;
}

// Filtered rows that are held: those of a destination row, and what is filtered beyond them.
int slotsOf(const StripMethod& method, Way way) {
  return (method.copiesY ? 1 : method.y.count) + (way == Way::rowByRow ? 0 : rowsAtOnce - 1);
}

// Memory for filtered rows. For small images it is on the stack: what callers are told may be too little there.
class Ring {
 public:
  Ring(WorkBuffer work, int slots) {
    // More than the second cache holds only where strips would become too narrow.
    const size_t most = std::max<size_t>(65536, (size_t)slots * 256);
    const size_t room = work.size() < 16 ? 0 : std::min((work.size() - 15) / sizeof(float), most);
    if (room <= std::size(small_)) return;
    floats_ = work.take<float>(room, 16);
    size_ = room;
  }
  Ring(const Ring&) = delete;

  float* floats() const { return floats_; }
  // The room for each of so many rows, in whole registers.
  size_t rowSize(int rows) const { return size_ / rows & ~(size_t)3; }

 private:
  alignas(16) float small_[6144];
  float* floats_ = small_;
  size_t size_ = std::size(small_);
};

// Some columns of the destination.
class Strip {
 public:
  // Where a strip ends that begins with this column. All are about as wide, in whole registers where there is room.
  static int32_t end(const StripMethod& method, Way way, const Ring& ring, const AxisTables& x, int32_t first) {
    if (way == Way::combineOnly) return x.count;
    if (way == Way::combineFirst)
      return endWithin(method, x, {first, x.count}, (int32_t)ring.rowSize(rowsAtOnce) / method.channels);
    const int32_t most = (int32_t)(ring.rowSize(slotsOf(method, way)) - spareFloats) / method.channels;
    const int32_t left = x.count - first;
    VEK_ASSERT(most > 0);  // what callers are told has room for a column, however many taps there are
    const int32_t strips = (left + most - 1) / most, each = (left + strips - 1) / strips;
    return std::min(x.count, first + (most < 4 ? each : std::min((each + 3) & ~3, most & ~3)));
  }

  // `inner` are the image's columns whose taps all lie in the source.
  Strip(const StripMethod& method, Way way, const Ring& ring, Image<const void> src, Image<void> dst,
        const AxisTables& x, const AxisTables& y, Span columns, Span inner)
      : method_(method), way_(way), src_(src), dst_(dst), x_(x), y_(y), columns_(columns),
        inner_(inner.within(columns)), pixelSize_(method.elementSize * method.channels),
        beforeX_(method.x.count / 2 - 1), tapsY_(method.copiesY ? 1 : method.y.count),
        beforeY_(method.copiesY ? 0 : tapsY_ / 2 - 1), slots_(slotsOf(method, way)), ring_(ring.floats()),
        pitch_(combinesSource() ? ring.rowSize(rowsAtOnce) : (rowFloats() + spareFloats + 3) & ~(size_t)3) {
    if (combinesSource()) return;
    for (int32_t i = 0; i < slots_; ++i) std::memset(slot(i) + rowFloats(), 0, spareFloats * sizeof(float));
    if (way == Way::rowByRow && !method.copiesX) findWhole();
  }

  // Destination rows with all columns of the strip. `own` is the filter of the inner ones.
  void makeRows(const StripFilter& own, Span rows) {
    if (rows.isEmpty()) return;
    const StripFilter& filter = inner_.isEmpty() ? method_.bands : own;
    if (way_ == Way::combineOnly) combineSource(filter, rows);
    else if (way_ == Way::combineFirst) combineAndFilter(filter, rows);
    else filterAndCombine(filter, rows);
  }

 private:
  static constexpr int shortStaged = 3072, longStaged = 12288;  // floats: for the first cache, and for many taps
  static constexpr int spareFloats = 3;   // behind a row, where fewer than four elements may be read as four
  static constexpr int sparePixels = 16;  // that staging may write
  static constexpr int mostCopied = 24;   // pixels of a row that can't be filtered where it lies

  bool combinesSource() const { return way_ == Way::combineOnly || way_ == Way::combineFirst; }

  // --- Which source pixels are taps --------------------------------------------------------------------------------

  int32_t nearestColumn(int32_t column) const { return std::clamp(column, x_.firstTap, x_.lastTap); }
  int32_t nearestRow(int32_t row) const { return std::clamp(row, y_.firstTap, y_.lastTap); }

  // From the first tap of some destination columns to the last, also beyond the source.
  Span tapsOf(Span columns) const {
    const auto [low, high] = std::minmax(x_.index[columns.first], x_.index[columns.end - 1]);
    return {low - beforeX_, high - beforeX_ + method_.x.count};
  }
  // Callers may have no more of the source than their tile needs.
  int32_t lastReadable() const { return nearestColumn(tapsOf({0, x_.count}).end - 1); }

  // So many of the columns that their taps lie within so many pixels.
  static int32_t endWithin(const StripMethod& method, const AxisTables& x, Span columns, int32_t pixels) {
    const int32_t *const begin = x.index + columns.first, *const end = x.index + columns.end;
    const auto fits = [=, most = pixels - method.x.count](int32_t index) { return std::abs(index - *begin) <= most; };
    return fits(end[-1]) ? columns.end : columns.first + (int32_t)(std::partition_point(begin, end, fits) - begin);
  }

  // The source rows of a destination row.
  Span windowOf(int32_t i) const {
    const int32_t top = y_.index[i] - beforeY_;
    return {nearestRow(top), nearestRow(top + tapsY_ - 1) + 1};
  }

  // Destination rows are made in the order in which their source rows lie.
  int32_t firstOf(Span rows) const { return isUpsideDown_ ? rows.end - 1 : rows.first; }
  void dropFirst(Span& rows) const { isUpsideDown_ ? --rows.end : ++rows.first; }

  // The source rows that destination rows need, one after another.
  struct NeededRows {
    const Strip& strip;
    Span dst;                                              // destination rows that need more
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

  // --- Down columns ------------------------------------------------------------------------------------------------

  // Rows that lie in the ring, each of them filtered once.
  void filterAndCombine(const StripFilter& filter, Span rows) {
    NeededRows needed{*this, rows};
    Span window = windowOf(firstOf(rows));
    int32_t start = 0, held = 0;  // the slot of the window's first row, and how many rows there are from it on
    for (; !rows.isEmpty(); dropFirst(rows)) {
      const int32_t i = firstOf(rows), top = y_.index[i] - beforeY_;
      const Span last = std::exchange(window, windowOf(i));
      const int32_t left = std::min(window.first, last.end) - last.first;
      held -= left;
      start += left;
      if (start >= slots_) start -= slots_;
      while (held < window.size()) held += filterRows(filter, needed, start + held);
      combine(filter, i, [&](int k) { return slot(start + nearestRow(top + k) - window.first); });
    }
  }

  // A row's taps where they lie, from a source column on.
  auto tapsFrom(int32_t column, int32_t i) const {
    return [=, this](int k) {
      return static_cast<const float*>(src_.from(column, nearestRow(y_.index[i] - beforeY_ + k), pixelSize_).data);
    };
  }

  void combineSource(const StripFilter& filter, Span rows) const {
    for (int32_t i = rows.first; i < rows.end; ++i) combine(filter, i, tapsFrom(x_.index[columns_.first], i));
  }

  void combineAndFilter(const StripFilter& filter, Span rows) {
    const Span taps = tapsOf(columns_);
    const int32_t from = nearestColumn(taps.first), to = nearestColumn(taps.end - 1);
    for (int32_t i = rows.first; i < rows.end; i += rowsAtOnce) {
      const void* src[rowsAtOnce];
      float* dst[rowsAtOnce];
      for (int r = 0; r < rowsAtOnce; ++r) {
        if (i + r >= rows.end) {  // the last row stands for those that are missing
          src[r] = src[r - 1];
          dst[r] = dst[r - 1];
          continue;
        }
        combinePart(filter, i + r, tapsFrom(from, i + r), (size_t)(to - from + 1) * method_.channels, slot(r));
        src[r] = Image<const void>{slot(r), 0}.from(-from, 0, pixelSize_).data;
        dst[r] = static_cast<float*>(dst_.from(columns_.first, i + r, pixelSize_).data);
      }
      filterFour(filter, src, dst);
    }
  }

  // Destination row i, where tap(k) is the filtered row of a tap. The columns at the sides are made once more by their
  // own filter.
  template <class F>
  void combine(const StripFilter& filter, int32_t i, F tap) const {
    const auto combine = [&](const StripFilter& filter, Span part) {
      const size_t skipped = (size_t)(part.first - columns_.first) * method_.channels;
      combinePart(filter, i, [&](int k) { return tap(k) + skipped; }, (size_t)part.size() * method_.channels,
                  dst_.from(part.first, i, pixelSize_).data);
    };
    combine(filter, columns_);
    if (filter.combine != method_.bands.combine) forSides(filter, [&](Span side) { combine(method_.bands, side); });
  }

  template <class F>
  void combinePart(const StripFilter& filter, int32_t i, F tap, size_t elements, void* dst) const {
    const float* const weights = weightsOf(y_, method_.y, i);
    const float* rows[tapsInSingle];
    if (tapsY_ > tapsInSingle) return combineInPieces(filter, weights, tap, elements, dst);
    for (int k = 0; k < tapsY_; ++k) rows[k] = tap(k);
    float few[tapsInSingle][4];
    if (elements < 4 && combinesSource())  // the source may end behind them
      for (int k = 0; k < tapsY_; ++k) {
        for (size_t j = 0; j < 4; ++j) few[k][j] = loadOne(rows[k] + std::min(j, elements - 1));
        rows[k] = few[k];
      }
    filter.combine(rows, weights, tapsY_, elements, dst);
  }

  // More taps than single precision bears.
  template <class F>
  void combineInPieces(const StripFilter& filter, const float* weights, F tap, size_t elements, void* dst) const {
    constexpr size_t atOnce = 64;
    for (size_t start = 0; start < elements; start += atOnce) {
      const size_t count = std::min(atOnce, elements - start);
      alignas(16) float sum[atOnce] = {};
      double total[atOnce] = {};
      for (int first = 0; first < tapsY_; first += tapsInSingle) {
        const int taps = std::min(tapsInSingle, tapsY_ - first);
        const float* rows[tapsInSingle];
        for (int k = 0; k < taps; ++k) rows[k] = tap(first + k) + start;
        filter.sum(rows, weights + first, taps, count, sum);
        for (size_t j = 0; j < count; ++j) total[j] += sum[j];
      }
      for (size_t j = 0; j < count; ++j) sum[j] = (float)total[j];
      const float* const row = sum;
      filter.combine(&row, nullptr, 1, count, static_cast<uint8_t*>(dst) + start * method_.elementSize);
    }
  }

  // f(columns) for those that are not inner ones.
  template <class F>
  void forSides(const StripFilter& filter, F f) const {
    if (filter == method_.bands) return;
    if (columns_.first < inner_.first) f({columns_.first, inner_.first});
    if (inner_.end < columns_.end) f({inner_.end, columns_.end});
  }

  // --- Along rows --------------------------------------------------------------------------------------------------

  // The next rows that are needed, from this slot on. Returns their number.
  int filterRows(const StripFilter& filter, NeededRows& needed, int32_t first) {
    if (way_ == Way::rowByRow) {
      filterOne(filter, src_.row(needed.take()), slot(first));
      return 1;
    }
    const void* src[rowsAtOnce];
    float* to[rowsAtOnce];
    int count = 0;
    for (int r = 0; r < rowsAtOnce; ++r) {
      to[r] = slot(first + r);
      if (needed.isEmpty()) src[r] = src[r - 1];  // the last row stands for those that are missing
      else src[r] = src_.row(needed.take()), ++count;
    }
    filterFour(filter, src, to);
    return count;
  }

  void filterOne(const StripFilter& filter, const void* row, float* filtered) const {
    const Image<const void> src{row, 0};
    if (method_.copiesX)
      return method_.convert(src.from(x_.index[columns_.first], 0, pixelSize_).data, filtered, rowFloats());
    // `pixels` starts at index 0.
    const auto filterPart = [&](Image<const void> pixels, Span part) {
      const auto run = [&](const StripFilter& filter, Span columns) {
        if (const Span some = columns.within(part); !some.isEmpty())
          filter.filterOne(pixels.from(-beforeX_, 0, pixelSize_).data, dstColumns(some, 0, method_.x.count),
                           filtered + (size_t)(some.first - columns_.first) * method_.channels);
      };
      run(method_.bands, {part.first, inner_.first});
      run(filter, inner_);
      run(method_.bands, {inner_.end, part.end});
    };
    const auto filterCopied = [&](Span columns) {
      for (Span part = columns; !part.isEmpty(); part = {part.end, columns.end}) {
        part.end = endWithin(method_, x_, part, mostCopied);
        const Span taps = tapsOf(part);
        alignas(16) uint8_t copied[(mostCopied + 3) * 4 * sizeof(float)];
        placePixels(taps, pixelSize_, copied, [&](Span pixels, void* to) {
          std::memcpy(to, src.from(pixels.first, 0, pixelSize_).data, (size_t)pixels.size() * pixelSize_);
        });
        std::memset(copied + taps.size() * pixelSize_, 0, 3 * method_.elementSize);
        filterPart(Image<const void>{copied, 0}.from(-taps.first, 0, pixelSize_), part);
      }
    };
    filterCopied({columns_.first, whole_.first});
    filterPart(src, whole_);
    filterCopied({whole_.end, columns_.end});
  }

  // The columns whose taps lie in the source, with three elements behind them that a filter may read.
  void findWhole() {
    const int32_t end = lastReadable() - 2;
    const auto isWhole = [&](int32_t i) {
      const Span taps = tapsOf({i, i + 1});
      return taps.first >= x_.firstTap && taps.end <= end;
    };
    whole_ = columns_;
    while (!whole_.isEmpty() && !isWhole(whole_.first)) ++whole_.first;
    while (!whole_.isEmpty() && !isWhole(whole_.end - 1)) --whole_.end;
  }

  void filterFour(const StripFilter& filter, const void* const* src, float* const* filtered) {
    const int32_t taps = method_.x.count;
    const bool isLong = taps > tapsInSingle;
    const int32_t room = (isLong ? longStaged : shortStaged) / (rowsAtOnce * method_.channels) - sparePixels;
    for (Span part = columns_; !part.isEmpty(); part = {part.end, columns_.end}) {
      const bool fits = taps <= room;
      part.end = fits ? endWithin(method_, x_, part, room) : part.first + 1;
      const Span pixels = tapsOf(part);
      const int32_t firstIndex = pixels.first + beforeX_;
      if (fits) stage(src, pixels);
      if (isLong) {
        for (int32_t i = part.first; i < part.end; ++i)
          filterInPieces(inner_.has(i) ? filter : method_.bands, i, filtered, [&](int first, int count) {
            if (fits) return staged_ + (size_t)(x_.index[i] - firstIndex + first) * rowsAtOnce * method_.channels;
            const int32_t start = x_.index[i] - beforeX_ + first;
            stage(src, {start, start + count});
            return staged_;
          });
        continue;
      }
      const auto run = [&](const StripFilter& filter, Span columns) {
        float* out[rowsAtOnce];
        for (int r = 0; r < rowsAtOnce; ++r)
          out[r] = filtered[r] + (size_t)(columns.first - columns_.first) * method_.channels;
        filter.filter({staged_, firstIndex}, dstColumns(columns, 0, taps), out);
      };
      run(filter, part);
      forSides(filter, [&](Span side) {
        if (const Span some = side.within(part); !some.isEmpty()) run(method_.bands, some);
      });
    }
  }

  // A column with more taps than single precision bears; pixels(first, count) are those of some.
  template <class F>
  void filterInPieces(const StripFilter& filter, int32_t i, float* const* filtered, F pixels) {
    float sum[rowsAtOnce][4];
    float* const out[rowsAtOnce] = {sum[0], sum[1], sum[2], sum[3]};
    double total[rowsAtOnce][4] = {};
    const size_t channels = method_.channels;
    for (int first = 0; first < method_.x.count; first += tapsInSingle) {
      const int taps = std::min(tapsInSingle, method_.x.count - first);
      filter.filter({pixels(first, taps), x_.index[i]}, dstColumns({i, i + 1}, first, taps), out);
      for (int r = 0; r < rowsAtOnce; ++r)
        for (size_t c = 0; c < channels; ++c) total[r][c] += sum[r][c];
    }
    for (int r = 0; r < rowsAtOnce; ++r)
      for (size_t c = 0; c < channels; ++c)
        storeOne(filtered[r] + (size_t)(i - columns_.first) * channels + c, (float)total[r][c]);
  }

  // With `taps` of their taps, from `first` on.
  DstColumns dstColumns(Span columns, int first, int taps) const {
    return {(size_t)columns.size(), x_.index + columns.first, weightsOf(x_, method_.x, columns.first) + first, nullptr,
            taps, x_.firstTap, x_.lastTap};
  }

  // Brings source pixels to `to`, where each takes `size` bytes: place(pixels, to) those that there are. Pixels beyond
  // the source repeat its outermost ones.
  template <class F>
  void placePixels(Span pixels, size_t size, void* to, F place) const {
    const Span there = {nearestColumn(pixels.first), nearestColumn(pixels.end - 1) + 1};
    const int32_t begin = std::clamp(there.first, pixels.first, pixels.end - 1), end = begin + there.size();
    const auto at = [=](int32_t column) { return static_cast<uint8_t*>(to) + (column - pixels.first) * size; };
    place(there, at(begin));
    for (int32_t i = pixels.first; i < begin; ++i) std::memcpy(at(i), at(begin), size);
    for (int32_t i = end; i < pixels.end; ++i) std::memcpy(at(i), at(end - 1), size);
  }

  void stage(const void* const* rows, Span pixels) {
    const size_t channels = method_.channels;
    placePixels(pixels, rowsAtOnce * channels * sizeof(float), staged_, [&](Span there, void* to) {
      const void* src[rowsAtOnce];
      for (int r = 0; r < rowsAtOnce; ++r) src[r] = Image<const void>{rows[r], 0}.from(there.first, 0, pixelSize_).data;
      const int32_t readable = std::min(lastReadable() + 1, there.end + sparePixels) - there.first;
      method_.stage(src, there.size() * channels, readable * channels, static_cast<float*>(to));
    });
  }

  static const float* weightsOf(const AxisTables& axis, Taps taps, int32_t position) {
    return reinterpret_cast<const float*>(static_cast<const uint8_t*>(axis.weights) +
                                          (size_t)position * taps.weightSize);
  }

  size_t rowFloats() const { return (size_t)columns_.size() * method_.channels; }
  // Behind the last one comes the first one again.
  float* slot(int32_t i) const { return ring_ + (i < slots_ ? i : i - slots_) * pitch_; }

  const StripMethod& method_;
  const Way way_;
  const Image<const void> src_;
  const Image<void> dst_;
  const AxisTables &x_, &y_;
  const Span columns_, inner_;
  const int pixelSize_;  // bytes
  const int32_t beforeX_;
  const int tapsY_;
  const int32_t beforeY_;
  const bool isUpsideDown_ = y_.index[y_.count - 1] < y_.index[0];
  const int32_t slots_;
  float* const ring_;
  const size_t pitch_;
  Span whole_{};  // columns that are filtered from the source row itself
  alignas(16) float staged_[longStaged];
};

}  // namespace

void scaleStrips(const StripMethod& method, Image<const void> src, Image<void> dst, const AxisTables& x,
                 const AxisTables& y, WorkBuffer work) {
  if (x.count <= 0 || y.count <= 0) return;
  Span innerX = {0, x.count}, innerY = {0, y.count};
  if (method.inner != method.bands) {
    innerX = innerRange(x, method.x.count);
    innerY = innerRange(y, method.y.count);
    if (innerX.isEmpty() || innerY.isEmpty()) innerX = innerY = {};
  }
  const Way way = wayFor(method, x);
  const Ring ring(work, slotsOf(method, way));
  for (int32_t first = 0, end; first < x.count; first = end) {
    end = Strip::end(method, way, ring, x, first);
    Strip strip(method, way, ring, src, dst, x, y, {first, end}, innerX);
    strip.makeRows(method.bands, {0, innerY.first});
    strip.makeRows(method.inner, innerY);
    strip.makeRows(method.bands, {innerY.end, y.count});
  }
}

}  // namespace vek
