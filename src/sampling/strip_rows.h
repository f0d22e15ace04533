// What strips do along rows: source rows are filtered for some columns of the destination, one where it lies, of which
// only the taps are read, or four side by side.
#pragma once

#include <cstdlib>
#include <cstring>

#include "frame/lanes.h"
#include "sampling/strips.h"

namespace vek {

inline constexpr int fourRows = 4;

inline const float* weightsOf(const AxisTables& axis, Taps taps, int32_t position) {
  return reinterpret_cast<const float*>(static_cast<const uint8_t*>(axis.weights) +
                                        (size_t)position * taps.weightSize);
}

class StripRows {
 public:
  // So many of the columns that their taps lie within so many pixels.
  static int32_t endWithin(const StripMethod& method, const AxisTables& x, Span columns, int32_t pixels) {
    const int32_t *const begin = x.index + columns.first, *const end = x.index + columns.end;
    const auto fits = [=, most = pixels - method.x.count](int32_t index) { return std::abs(index - *begin) <= most; };
    return fits(end[-1]) ? columns.end : columns.first + (int32_t)(std::partition_point(begin, end, fits) - begin);
  }

  // `inner` are the image's columns whose taps all lie in the source.
  StripRows(const StripMethod& method, const AxisTables& x, Span columns, Span inner)
      : method_(method), x_(x), columns_(columns), inner_(inner.within(columns)),
        pixelSize_(method.elementSize * method.channels), beforeX_(method.x.count / 2 - 1) {
    if (method.inner.filterOne && !method.copiesX) findWhole();
  }

  bool hasInner() const { return !inner_.isEmpty(); }
  size_t floats() const { return (size_t)columns_.size() * method_.channels; }

  // From the first tap to the last, in the source.
  Span sourceColumns() const {
    const Span taps = tapsOf(columns_);
    return {nearest(taps.first), nearest(taps.end - 1) + 1};
  }

  // run(filter, columns) for those columns of a part that are inner ones, and for those beside them.
  template <class F>
  void forColumns(const StripFilter& filter, Span part, F run) const {
    const auto runSome = [&](const StripFilter& filter, Span columns) {
      if (const Span some = columns.within(part); !some.isEmpty()) run(filter, some);
    };
    const Span own = filter == method_.bands ? part : inner_;
    runSome(method_.bands, {part.first, own.first});
    runSome(filter, own);
    runSome(method_.bands, {own.end, part.end});
  }

  // Up to four rows. It may change the lists.
  void filter(const StripFilter& filter, const void** src, float** filtered, int count) {
    const bool areFew = count < fourRows && count <= method_.channels && filter.filterOne;
    if (areFew || method_.copiesX) {
      for (int r = 0; r < count; ++r) filterOne(filter, src[r], filtered[r]);
    } else {
      for (int r = count; r < fourRows; ++r) {  // the last row stands for those that are missing
        src[r] = src[r - 1];
        filtered[r] = filtered[r - 1];
      }
      filterFour(filter, src, filtered);
    }
  }

 private:
  static constexpr int shortStaged = 3072, longStaged = 12288;  // floats: for the first cache, and for many taps
  static constexpr int sparePixels = 16;  // that staging may write

  int32_t nearest(int32_t column) const { return std::clamp(column, x_.firstTap, x_.lastTap); }

  // From the first tap of some destination columns to the last, also beyond the source.
  Span tapsOf(Span columns) const {
    const auto [low, high] = std::minmax(x_.index[columns.first], x_.index[columns.end - 1]);
    return {low - beforeX_, high - beforeX_ + method_.x.count};
  }

  void filterOne(const StripFilter& filter, const void* row, float* filtered) {
    const Image<const void> src{row, 0};
    if (method_.copiesX)
      return method_.convert(src.from(x_.index[columns_.first], 0, pixelSize_).data, filtered, floats());
    // `pixels` starts at index 0.
    const auto filterPart = [&](Image<const void> pixels, Span part) {
      forColumns(filter, part, [&](const StripFilter& filter, Span columns) {
        filter.filterOne(pixels.from(-beforeX_, 0, pixelSize_).data, dstColumns(columns, 0, method_.x.count),
                         filtered + (size_t)(columns.first - columns_.first) * method_.channels);
      });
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
    const int32_t room = (taps > tapsInSingle ? longStaged : shortStaged) / (fourRows * method_.channels) - sparePixels;
    if (taps > room) return filterInPieces(filter, src, filtered);
    for (Span part = columns_; !part.isEmpty(); part = {part.end, columns_.end}) {
      part.end = endWithin(method_, x_, part, room);
      const Span pixels = tapsOf(part);
      stage(src, pixels);
      forColumns(filter, part, [&](const StripFilter& filter, Span columns) {
        float* out[fourRows];
        for (int r = 0; r < fourRows; ++r)
          out[r] = filtered[r] + (size_t)(columns.first - columns_.first) * method_.channels;
        filter.filter({staged_, pixels.first + beforeX_}, dstColumns(columns, 0, taps), out);
      });
    }
  }

  // Where there is no room for the taps of a column: as many at a time as single precision bears.
  void filterInPieces(const StripFilter& filter, const void* const* src, float* const* filtered) {
    const size_t channels = method_.channels;
    for (int32_t i = columns_.first; i < columns_.end; ++i) {
      const StripFilter& own = inner_.has(i) ? filter : method_.bands;
      float sum[fourRows][4];
      float* const out[fourRows] = {sum[0], sum[1], sum[2], sum[3]};
      double total[fourRows][4] = {};
      for (int first = 0; first < method_.x.count; first += tapsInSingle) {
        const int taps = std::min(tapsInSingle, method_.x.count - first);
        const int32_t start = x_.index[i] - beforeX_ + first;
        stage(src, {start, start + taps});
        own.filter({staged_, x_.index[i]}, dstColumns({i, i + 1}, first, taps), out);
        for (int r = 0; r < fourRows; ++r)
          for (size_t c = 0; c < channels; ++c) total[r][c] += sum[r][c];
      }
      for (int r = 0; r < fourRows; ++r)
        for (size_t c = 0; c < channels; ++c)
          storeOne(filtered[r] + (size_t)(i - columns_.first) * channels + c, (float)total[r][c]);
    }
  }

  // With `taps` of their taps, from `first` on.
  DstColumns dstColumns(Span columns, int first, int taps) const {
    return {(size_t)columns.size(), x_.index + columns.first, weightsOf(x_, method_.x, columns.first) + first, taps};
  }

  // Brings source pixels to `to`, where each takes `size` bytes: place(pixels, to) those that there are. Pixels beyond
  // the source repeat its outermost ones.
  template <class F>
  void placePixels(Span pixels, size_t size, void* to, F place) const {
    const Span there = {nearest(pixels.first), nearest(pixels.end - 1) + 1};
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

  const StripMethod& method_;
  const AxisTables& x_;
  const Span columns_, inner_;
  const int pixelSize_;  // bytes
  const int32_t beforeX_;
  // Callers may have no more of the source than their tile needs.
  const int32_t lastReadable_ = nearest(tapsOf({0, x_.count}).end - 1);
  Span whole_{};  // columns that are filtered from the source row itself
  alignas(16) float staged_[longStaged];
};

}  // namespace vek
