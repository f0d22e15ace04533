#include "sampling/strips.h"

#include <cstring>
#include <iterator>
#include <utility>

#include "frame/lanes.h"

namespace vek {

namespace {

constexpr int fourRows = 4;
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
  // less where these are floats already, and more where three channels leave a lane unused, and some to begin with.
  const int64_t elements = ((int64_t)std::abs(x.index[x.count - 1] - x.index[0]) + 1) * method.channels;
  const int quarters = (method.isFloat ? 2 : 4) + (method.channels == 3 ? 2 : 0);
  return elements > (int64_t)method.x.count * x.count * quarters / 4 + 200 ? 1 : fourRows;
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

// Some columns of the destination.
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
      return endWithin(method, x, {first, x.count}, method.copiesX ? pixels : std::min(most, pixels));
    }
    const int32_t strips = (left + most - 1) / most, each = (left + strips - 1) / strips;
    return std::min(x.count, first + (most < 4 ? each : std::min((each + 3) & ~3, most & ~3)));
  }

  // `inner` are the image's columns whose taps all lie in the source.
  Strip(const StripMethod& method, int atOnce, Ring& ring, Image<const void> src, Image<void> dst, const AxisTables& x,
        const AxisTables& y, Span columns, Span inner)
      : method_(method), atOnce_(atOnce), ring_(ring), src_(src), dst_(dst), x_(x), y_(y), columns_(columns),
        inner_(inner.within(columns)), pixelSize_(method.elementSize * method.channels),
        beforeX_(method.x.count / 2 - 1), tapsY_(method.copiesY ? 1 : method.y.count),
        beforeY_(method.copiesY ? 0 : tapsY_ / 2 - 1) {
    if (!combinesFirst(method)) ring.setLength(rowFloats());
    else if (!method.copiesX && !method.copiesY) ring.setLength((size_t)sourceColumns().size() * method.channels);
    if (method.inner.filterOne && !method.copiesX) findWhole();
  }

  // Destination rows with all columns of the strip. `own` is the filter of the inner ones.
  void makeRows(const StripFilter& own, Span rows) {
    if (rows.isEmpty()) return;
    const StripFilter& filter = inner_.isEmpty() ? method_.bands : own;
    if (combinesFirst(method_)) combineAndFilter(filter, rows);
    else filterAndCombine(filter, rows);
  }

 private:
  static constexpr int shortStaged = 3072, longStaged = 12288;  // floats: for the first cache, and for many taps
  static constexpr int sparePixels = 16;  // that staging may write

  // --- Which source pixels are taps --------------------------------------------------------------------------------

  int32_t nearestColumn(int32_t column) const { return std::clamp(column, x_.firstTap, x_.lastTap); }
  int32_t nearestRow(int32_t row) const { return std::clamp(row, y_.firstTap, y_.lastTap); }

  // From the first tap of some destination columns to the last, also beyond the source.
  Span tapsOf(Span columns) const {
    const auto [low, high] = std::minmax(x_.index[columns.first], x_.index[columns.end - 1]);
    return {low - beforeX_, high - beforeX_ + method_.x.count};
  }
  // Those in the source.
  Span sourceColumns() const {
    const Span taps = tapsOf(columns_);
    return {nearestColumn(taps.first), nearestColumn(taps.end - 1) + 1};
  }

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

  // --- Down columns ------------------------------------------------------------------------------------------------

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
      combine(filter, i, [&](int k) { return ring_.row(start + nearestRow(index - beforeY_ + k) - window.first); });
    }
  }

  // A row's taps where they lie, from a source column on.
  auto tapsFrom(int32_t column, int32_t i) const {
    return [=, this](int k) {
      return static_cast<const float*>(src_.from(column, nearestRow(y_.index[i] - beforeY_ + k), pixelSize_).data);
    };
  }

  void combineAndFilter(const StripFilter& filter, Span rows) {
    if (method_.copiesX) {
      for (int32_t i = rows.first; i < rows.end; ++i) combine(filter, i, tapsFrom(x_.index[columns_.first], i));
      return;
    }
    const Span source = sourceColumns();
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
          for (int k = 0; k < tapsY_; ++k) taps[k] = tap(k);
          float* const row = ring_.row(r);
          combineRows(filter, i + r, taps, 0, (size_t)source.size() * method_.channels, row);
          combined[r] = Image<const void>{row, 0}.from(-source.first, 0, pixelSize_).data;
        }
        dst[r] = static_cast<float*>(dst_.from(columns_.first, i + r, pixelSize_).data);
      }
      filterRows(filter, combined, dst, count);
    }
  }

  // Destination row i, where tap(k) is the row of a tap. The columns at the sides are made once more by their filter.
  template <class F>
  void combine(const StripFilter& filter, int32_t i, const F& tap) const {
    const float* rows[tapsInSingle];
    const bool areMany = tapsY_ > tapsInSingle;
    for (int k = 0; k < tapsY_ && !areMany; ++k) rows[k] = tap(k);
    const auto combine = [&](const StripFilter& filter, Span part) {
      const size_t first = (size_t)(part.first - columns_.first) * method_.channels;
      const size_t elements = (size_t)part.size() * method_.channels;
      void* const dst = dst_.from(part.first, i, pixelSize_).data;
      if (areMany) combineInPieces(filter, i, tap, first, elements, dst);
      else combineRows(filter, i, rows, first, elements, dst);
    };
    combine(filter, columns_);
    if (filter.combine != method_.bands.combine) forSides(filter, [&](Span side) { combine(method_.bands, side); });
  }

  void combineRows(const StripFilter& filter, int32_t i, const float* const* rows, size_t first, size_t elements,
                   void* dst) const {
    const float* const weights = weightsOf(y_, method_.y, i);
    if (elements >= 4 || !combinesFirst(method_)) return filter.combine(rows, first, weights, tapsY_, elements, dst);
    // The source may end behind them.
    float few[tapsInSingle][4];
    const float* fewRows[tapsInSingle];
    for (int k = 0; k < tapsY_; ++k) {
      for (size_t j = 0; j < 4; ++j) few[k][j] = loadOne(rows[k] + first + std::min(j, elements - 1));
      fewRows[k] = few[k];
    }
    filter.combine(fewRows, 0, weights, tapsY_, elements, dst);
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
      for (int first = 0; first < tapsY_; first += tapsInSingle) {
        const int taps = std::min(tapsInSingle, tapsY_ - first);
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

  // f(columns) for those that are not inner ones.
  template <class F>
  void forSides(const StripFilter& filter, F f) const {
    if (filter == method_.bands) return;
    if (columns_.first < inner_.first) f({columns_.first, inner_.first});
    if (inner_.end < columns_.end) f({inner_.end, columns_.end});
  }

  // --- Along rows --------------------------------------------------------------------------------------------------

  // The next rows that are needed go to the ring, from this one on. Returns their number.
  int filterNext(const StripFilter& filter, NeededRows& needed, int first) {
    const void* src[fourRows];
    float* filtered[fourRows];
    int count = 0;
    for (; count < atOnce_ && !needed.isEmpty(); ++count) {
      src[count] = src_.row(needed.take());
      filtered[count] = ring_.row(first + count);
    }
    filterRows(filter, src, filtered, count);
    return count;
  }

  // As many as are filtered at once, or fewer.
  void filterRows(const StripFilter& filter, const void** src, float** filtered, int count) {
    const bool areFew = count < fourRows && count <= method_.channels && filter.filterOne;
    if (atOnce_ == 1 || areFew || method_.copiesX) {
      for (int r = 0; r < count; ++r) filterOne(filter, src[r], filtered[r]);
    } else {
      for (int r = count; r < fourRows; ++r) {  // the last row stands for those that are missing
        src[r] = src[r - 1];
        filtered[r] = filtered[r - 1];
      }
      filterFour(filter, src, filtered);
    }
  }

  void filterOne(const StripFilter& filter, const void* row, float* filtered) {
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
        part.end = endWithin(method_, x_, part, (int32_t)(shortStaged * sizeof(float)) / pixelSize_ - 3);
        const Span taps = tapsOf(part);
        placePixels(taps, pixelSize_, staged_, [&](Span pixels, void* to) {
          std::memcpy(to, src.from(pixels.first, 0, pixelSize_).data, (size_t)pixels.size() * pixelSize_);
        });
        std::memset(reinterpret_cast<uint8_t*>(staged_) + taps.size() * pixelSize_, 0, 3 * method_.elementSize);
        filterPart(Image<const void>{staged_, 0}.from(-taps.first, 0, pixelSize_), part);
      }
    };
    filterCopied({columns_.first, whole_.first});
    filterPart(src, whole_);
    filterCopied({whole_.end, columns_.end});
  }

  // The columns whose taps lie in the source, with three elements behind them that a filter may read.
  void findWhole() {
    const int32_t end = lastReadable_ + 1 - (method_.channels == 1 ? 3 : 1);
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
    const int32_t room = (isLong ? longStaged : shortStaged) / (fourRows * method_.channels) - sparePixels;
    for (Span part = columns_; !part.isEmpty(); part = {part.end, columns_.end}) {
      const bool fits = taps <= room;
      part.end = fits ? endWithin(method_, x_, part, room) : part.first + 1;
      const Span pixels = tapsOf(part);
      const int32_t firstIndex = pixels.first + beforeX_;
      if (fits) stage(src, pixels);
      if (isLong) {
        for (int32_t i = part.first; i < part.end; ++i)
          filterInPieces(inner_.has(i) ? filter : method_.bands, i, filtered, [&](int first, int count) {
            if (fits) return staged_ + (size_t)(x_.index[i] - firstIndex + first) * fourRows * method_.channels;
            const int32_t start = x_.index[i] - beforeX_ + first;
            stage(src, {start, start + count});
            return staged_;
          });
        continue;
      }
      const auto run = [&](const StripFilter& filter, Span columns) {
        float* out[fourRows];
        for (int r = 0; r < fourRows; ++r)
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
    float sum[fourRows][4];
    float* const out[fourRows] = {sum[0], sum[1], sum[2], sum[3]};
    double total[fourRows][4] = {};
    const size_t channels = method_.channels;
    for (int first = 0; first < method_.x.count; first += tapsInSingle) {
      const int taps = std::min(tapsInSingle, method_.x.count - first);
      filter.filter({pixels(first, taps), x_.index[i]}, dstColumns({i, i + 1}, first, taps), out);
      for (int r = 0; r < fourRows; ++r)
        for (size_t c = 0; c < channels; ++c) total[r][c] += sum[r][c];
    }
    for (int r = 0; r < fourRows; ++r)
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
    placePixels(pixels, fourRows * channels * sizeof(float), staged_, [&](Span there, void* to) {
      const void* src[fourRows];
      for (int r = 0; r < fourRows; ++r) src[r] = Image<const void>{rows[r], 0}.from(there.first, 0, pixelSize_).data;
      const int32_t readable = std::min(lastReadable_ + 1, there.end + sparePixels) - there.first;
      method_.stage(src, there.size() * channels, readable * channels, static_cast<float*>(to));
    });
  }

  static const float* weightsOf(const AxisTables& axis, Taps taps, int32_t position) {
    return reinterpret_cast<const float*>(static_cast<const uint8_t*>(axis.weights) +
                                          (size_t)position * taps.weightSize);
  }

  size_t rowFloats() const { return (size_t)columns_.size() * method_.channels; }

  const StripMethod& method_;
  const int atOnce_;
  const Ring& ring_;
  const Image<const void> src_;
  const Image<void> dst_;
  const AxisTables &x_, &y_;
  const Span columns_, inner_;
  const int pixelSize_;  // bytes
  const int32_t beforeX_;
  const int tapsY_;
  const int32_t beforeY_;
  // Callers may have no more of the source than their tile needs.
  const int32_t lastReadable_ = nearestColumn(tapsOf({0, x_.count}).end - 1);
  const bool isUpsideDown_ = y_.index[y_.count - 1] < y_.index[0];
  Span whole_{};  // columns that are filtered from the source row itself
  alignas(16) float staged_[longStaged];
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
