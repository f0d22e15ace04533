#include "sampling/strips.h"

#include <cstring>
#include <iterator>

#include "frame/lanes.h"

namespace vek {

namespace {

constexpr int rowsAtOnce = 4;

// Memory for filtered rows. For small images it is on the stack: what callers are told may be too little there.
class Ring {
 public:
  static constexpr size_t smallSize = 6144;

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
  size_t size() const { return size_; }

 private:
  alignas(16) float small_[smallSize];
  float* floats_ = small_;
  size_t size_ = std::size(small_);
};

// Some columns of the destination.
class Strip {
 public:
  // Filtered rows that are held: those of a destination row, and what is filtered beyond them.
  static int slotsOf(const StripMethod& method) { return (method.copiesY ? 1 : method.y.count) + rowsAtOnce - 1; }

  static int32_t mostColumns(const StripMethod& method, size_t ringSize) {
    return (int32_t)((ringSize / slotsOf(method) & ~(size_t)3) - spareFloats) / method.channels;
  }

  // Where a strip ends that begins with this column. All are about as wide, in whole registers where there is room.
  static int32_t end(const StripMethod& method, const Ring& ring, const AxisTables& x, int32_t first) {
    if (method.columnsFirst && !method.copiesX)
      return endWithin(method, x, {first, x.count}, (int32_t)combinedFloats(ring) / method.channels);
    const int32_t most = mostColumns(method, ring.size()), left = x.count - first;
    VEK_ASSERT(most > 0);  // what callers are told has room for a column, however many taps there are
    const int32_t strips = (left + most - 1) / most, each = (left + strips - 1) / strips;
    return std::min(x.count, first + (most < 4 ? each : std::min((each + 3) & ~3, most & ~3)));
  }

  // `inner` are the image's columns whose taps all lie in the source.
  Strip(const StripMethod& method, const Ring& ring, Image<const void> src, Image<void> dst, const AxisTables& x,
        const AxisTables& y, Span columns, Span inner)
      : method_(method), src_(src), dst_(dst), x_(x), y_(y), columns_(columns), inner_(inner.within(columns)),
        pixelSize_(method.elementSize * method.channels), beforeX_(method.x.count / 2 - 1),
        tapsY_(method.copiesY ? 1 : method.y.count), beforeY_(method.copiesY ? 0 : tapsY_ / 2 - 1),
        slots_(slotsOf(method)), ring_(ring.floats()),
        pitch_(method.columnsFirst ? combinedFloats(ring) : (rowFloats() + spareFloats + 3) & ~(size_t)3) {
    if (method.columnsFirst) return;
    for (int32_t i = 0; i < slots_; ++i) std::memset(ring_ + i * pitch_ + rowFloats(), 0, spareFloats * sizeof(float));
  }

  // Destination rows with all columns of the strip. `own` is the filter of the inner ones.
  void makeRows(const StripFilter& own, Span rows) {
    if (rows.isEmpty()) return;
    const StripFilter& filter = inner_.isEmpty() ? method_.bands : own;
    if (method_.columnsFirst) return makeRowsColumnsFirst(filter, rows);
    const int32_t lastRow = nearestRow(y_.index[rows.end - 1] - beforeY_ + tapsY_ - 1);
    int32_t filtered = INT_MIN;  // all rows before this one, as far as they are needed
    for (int32_t i = rows.first; i < rows.end; ++i) {
      const int32_t top = y_.index[i] - beforeY_, first = nearestRow(top), last = nearestRow(top + tapsY_ - 1);
      for (filtered = std::max(filtered, first); filtered <= last; filtered += rowsAtOnce)
        filterRows(filter, filtered, lastRow);
      const int32_t firstSlot = FilteredRows::slot(first, slots_);
      combine(filter, i, [&](int k) {
        const int32_t slot = firstSlot + nearestRow(top + k) - first;
        return ring_ + (slot < slots_ ? slot : slot - slots_) * pitch_;
      });
    }
  }

 private:
  static constexpr int shortStaged = 3072, longStaged = 12288;  // floats: for the first cache, and for many taps
  static constexpr int spareFloats = 3;   // behind a row, where fewer than four elements may be read as four
  static constexpr int sparePixels = 16;  // that staging may write

  static const float* weightsOf(const AxisTables& axis, Taps taps, int32_t position) {
    return reinterpret_cast<const float*>(static_cast<const uint8_t*>(axis.weights) +
                                          (size_t)position * taps.weightSize);
  }

  // Whether a position lies on the second of two taps: AxisTables::onNext.
  static bool isOnNext(const AxisTables& axis, Taps taps, int32_t position) {
    return taps.count == 2 && weightsOf(axis, taps, position)[taps.weightSize / 4 - 1] == 1;
  }

  // The room for each of the rows that are combined first.
  static size_t combinedFloats(const Ring& ring) { return ring.size() / rowsAtOnce & ~(size_t)3; }

  size_t rowFloats() const { return (size_t)columns_.size() * method_.channels; }

  // Floats straight from the source.
  void makeRowsColumnsFirst(const StripFilter& filter, Span rows) {
    const auto tapsFrom = [&](int32_t column, int32_t i) {
      return [=, this](int k) {
        const int32_t row = nearestRow(y_.index[i] - beforeY_ + k);
        return static_cast<const float*>(src_.from(column, row, pixelSize_).data);
      };
    };
    if (method_.copiesX) {
      for (int32_t i = rows.first; i < rows.end; ++i) combine(filter, i, tapsFrom(x_.index[columns_.first], i));
      return;
    }
    const int32_t from = nearestColumn(x_.index[columns_.first] - beforeX_);
    const int32_t to = nearestColumn(x_.index[columns_.end - 1] - beforeX_ + method_.x.count - 1);
    for (int32_t i = rows.first; i < rows.end; i += rowsAtOnce) {
      const void* src[rowsAtOnce];
      float* dst[rowsAtOnce];
      for (int r = 0; r < rowsAtOnce; ++r) {
        const int32_t row = std::min(i + r, rows.end - 1);  // the last one stands for those that are missing
        float* const combined = ring_ + r * pitch_;
        combinePart(filter, row, tapsFrom(from, row), (size_t)(to - from + 1) * method_.channels, combined);
        src[r] = Image<const void>{combined, 0}.from(-from, 0, pixelSize_).data;
        dst[r] = static_cast<float*>(dst_.from(columns_.first, row, pixelSize_).data);
      }
      filterAlong(filter, src, dst);
    }
  }

  int32_t nearestColumn(int32_t column) const { return std::clamp(column, x_.firstTap, x_.lastTap); }
  int32_t nearestRow(int32_t row) const { return std::clamp(row, y_.firstTap, y_.lastTap); }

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
    const bool isNext = isOnNext(y_, method_.y, i);
    const int taps = isNext ? 1 : tapsY_;
    for (int k = 0; k < taps; ++k) rows[k] = tap(isNext + k);
    float few[tapsInSingle][4];
    if (elements < 4 && method_.columnsFirst)  // the source may end behind them
      for (int k = 0; k < taps; ++k) {
        for (size_t j = 0; j < 4; ++j) few[k][j] = loadOne(rows[k] + std::min(j, elements - 1));
        rows[k] = few[k];
      }
    filter.combine(rows, weights, taps, elements, dst);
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

  // Of the rows from `first` on, those up to `last` are read.
  void filterRows(const StripFilter& filter, int32_t first, int32_t last) {
    const void* src[rowsAtOnce];
    float* filtered[rowsAtOnce];
    for (int r = 0; r < rowsAtOnce; ++r) {
      src[r] = src_.row(std::min(first + r, last));
      filtered[r] = ring_ + FilteredRows::slot(first + r, slots_) * pitch_;
    }
    if (!method_.copiesX) return filterAlong(filter, src, filtered);
    for (int r = 0; r < rowsAtOnce && first + r <= last; ++r)
      method_.convert(Image<const void>{src[r], 0}.from(x_.index[columns_.first], 0, pixelSize_).data, filtered[r],
                      (size_t)columns_.size() * method_.channels);
  }

  // So many of the columns that their taps lie within so many pixels.
  static int32_t endWithin(const StripMethod& method, const AxisTables& x, Span columns, int32_t pixels) {
    const int32_t *const begin = x.index + columns.first, *const end = x.index + columns.end;
    const int32_t most = pixels - method.x.count;
    if (end[-1] - *begin <= most) return columns.end;
    return columns.first + (int32_t)(std::upper_bound(begin, end, *begin + most) - begin);
  }

  void filterAlong(const StripFilter& filter, const void* const* src, float* const* filtered) {
    const int32_t taps = method_.x.count;
    const bool isLong = taps > tapsInSingle;
    const int32_t room = (isLong ? longStaged : shortStaged) / (rowsAtOnce * method_.channels) - sparePixels;
    for (Span part = columns_; !part.isEmpty(); part = {part.end, columns_.end}) {
      const int32_t firstIndex = x_.index[part.first];
      const bool fits = taps <= room;
      part.end = fits ? endWithin(method_, x_, part, room) : part.first + 1;
      if (fits) stage(src, firstIndex - beforeX_, x_.index[part.end - 1] - beforeX_ + taps);
      if (isLong) {
        for (int32_t i = part.first; i < part.end; ++i)
          filterInPieces(inner_.has(i) ? filter : method_.bands, i, filtered, [&](int first, int count) {
            if (fits) return staged_ + (size_t)(x_.index[i] - firstIndex + first) * rowsAtOnce * method_.channels;
            const int32_t start = x_.index[i] - beforeX_ + first;
            stage(src, start, start + count);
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
      takeNextPixels(part, firstIndex, filtered);
    }
  }

  void takeNextPixels(Span columns, int32_t firstIndex, float* const* filtered) const {
    const int channels = method_.channels;
    x_.onNext.forEachIn(columns, [&](int32_t i) {
      if (!isOnNext(x_, method_.x, i)) return;
      const float* next = staged_ + (ptrdiff_t)(x_.index[i] + 1 - firstIndex) * rowsAtOnce * channels;
      const ptrdiff_t first = (ptrdiff_t)(i - columns_.first) * channels;
      for (int c = 0; c < channels; ++c, next += rowsAtOnce)
        for (int r = 0; r < rowsAtOnce; ++r) storeOne(filtered[r] + first + c, next[r]);
    });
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

  // Pixels beyond the source repeat its outermost ones.
  void stage(const void* const* rows, int32_t first, int32_t end) {
    const int32_t from = nearestColumn(first), to = nearestColumn(end - 1);
    const int32_t begin = std::clamp(from, first, end - 1), stop = begin + to - from + 1;
    // Callers may have no more of the source than their tile needs.
    const int32_t last = nearestColumn(x_.index[x_.count - 1] - beforeX_ + method_.x.count - 1);
    const int32_t readable = std::min(last, to + sparePixels);
    const size_t pixel = rowsAtOnce * method_.channels;
    const void* src[rowsAtOnce];
    for (int r = 0; r < rowsAtOnce; ++r) src[r] = Image<const void>{rows[r], 0}.from(from, 0, pixelSize_).data;
    const auto at = [&](int32_t column) { return staged_ + (size_t)(column - first) * pixel; };
    method_.stage(src, (size_t)(to - from + 1) * method_.channels, (size_t)(readable - from + 1) * method_.channels,
                  at(begin));
    for (int32_t i = first; i < begin; ++i) std::memcpy(at(i), at(begin), pixel * sizeof(float));
    for (int32_t i = stop; i < end; ++i) std::memcpy(at(i), at(stop - 1), pixel * sizeof(float));
  }

  const StripMethod& method_;
  const Image<const void> src_;
  const Image<void> dst_;
  const AxisTables &x_, &y_;
  const Span columns_, inner_;
  const int pixelSize_;  // bytes
  const int32_t beforeX_;
  const int tapsY_;
  const int32_t beforeY_;
  const int32_t slots_;
  float* const ring_;
  const size_t pitch_;
  alignas(16) float staged_[longStaged];
};

}  // namespace

bool isOneStrip(const StripMethod& method, int32_t columns) {
  return columns <= Strip::mostColumns(method, Ring::smallSize);
}

void scaleStrips(const StripMethod& method, Image<const void> src, Image<void> dst, const AxisTables& x,
                 const AxisTables& y, WorkBuffer work) {
  if (x.count <= 0 || y.count <= 0) return;
  Span innerX = {0, x.count}, innerY = {0, y.count};
  if (method.inner != method.bands) {
    innerX = innerRange(x, method.x.count);
    innerY = innerRange(y, method.y.count);
    if (innerX.isEmpty() || innerY.isEmpty()) innerX = innerY = {};
  }
  const Ring ring(work, Strip::slotsOf(method));
  for (int32_t first = 0, end; first < x.count; first = end) {
    end = Strip::end(method, ring, x, first);
    Strip strip(method, ring, src, dst, x, y, {first, end}, innerX);
    strip.makeRows(method.bands, {0, innerY.first});
    strip.makeRows(method.inner, innerY);
    strip.makeRows(method.bands, {innerY.end, y.count});
  }
}

}  // namespace vek
