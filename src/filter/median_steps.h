// Medians under small masks of any size, by minima and maxima of whole rows of pixels. The pixels of a window are merged
// from sorted lists, which neighbouring windows share, and what can't be the median any more is not computed:
//   - each row of the image gives one list for every window's width;
//   - these are merged for a few windows above each other at once: first the rows that all have, then those of one half.
// The steps are worked out for a mask when it is used.
#pragma once

#include <algorithm>
#include <bit>
#include <type_traits>

#include "frame/image.h"
#include "frame/lanes.h"
#include "frame/rows.h"

namespace vek {

// Minima and maxima of rows. Rows have numbers: first those that are given, then those of the results.
class MedianSteps {
 public:
  static constexpr int mostPixels = 81, mostSteps = 1100;
  static constexpr uint16_t nowhere = UINT16_MAX;

  // Of row `a` and of what begins `shift` pixels later in row `b`. A result that goes nowhere is not wanted.
  struct Step {
    uint16_t a, b, shift, smaller, larger;
  };

  // A row of elements that begins `shift` pixels later.
  struct Value {
    uint16_t row = nowhere, shift = 0;
  };
  // By rank. Values that can't be the median are missing.
  struct Sorted {
    int size = 0;
    Value at[mostPixels];
  };

  MedianSteps(int pixels, int given) : pixels_(pixels), given_(given) {}

  // Of two sorted lists, by Batcher's network.
  Sorted merged(const Sorted& a, const Sorted& b) {
    if (a.size == 0) return b;
    Sorted all = {a.size + b.size, {}};
    const Span ranks = possible(all.size), fromA = among(ranks, a.size, b.size), fromB = among(ranks, b.size, a.size);
    // Both halves have places left at their ends, for values larger than any other.
    const int half = (int)std::bit_ceil((unsigned)std::max(fromA.size(), fromB.size()));
    Value values[2 * std::bit_ceil((unsigned)mostPixels)];
    std::copy(a.at + fromA.first, a.at + fromA.end, values);
    std::copy(b.at + fromB.first, b.at + fromB.end, values + half);
    for (int i = 0; i < half; ++i) exchange(values[i], values[half + i]);
    for (int distance = half / 2; distance > 0; distance /= 2)
      for (int i = distance; i + distance < 2 * half; i += 2 * distance)
        for (int j = i; j < i + distance; ++j) exchange(values[j], values[j + distance]);
    std::copy_n(values + ranks.first - fromA.first - fromB.first, ranks.size(), all.at + ranks.first);
    return all;
  }

  // Ends the steps: drops what none of the results needs, and gives rows that are no longer needed to others. The
  // results' own rows are told in their place.
  void finish(Value* results, int count);

  const Step* begin() const { return steps_; }
  const Step* end() const { return steps_ + count_; }
  int rowCount() const { return rowCount_; }

 private:
  // Ranks of so many pixels that can be the median of all.
  Span possible(int size) const {
    return {std::max(0, pixels_ / 2 - (pixels_ - size)), std::min(size, pixels_ / 2 + 1)};
  }
  // Those of a list that can have them when it is merged with another.
  static Span among(Span ranks, int size, int other) {
    return {std::max(0, ranks.first - other), std::min(size, ranks.end)};
  }

  void exchange(Value& a, Value& b) {
    if (b.row == nowhere) return;
    if (a.row == nowhere) return std::swap(a, b);
    if (a.shift > b.shift) std::swap(a, b);
    VEK_ASSERT(count_ < mostSteps);
    const uint16_t result = (uint16_t)(given_ + 2 * count_), shift = a.shift;
    steps_[count_++] = {a.row, b.row, (uint16_t)(b.shift - shift), result, (uint16_t)(result + 1)};
    a = {result, shift}, b = {(uint16_t)(result + 1), shift};
  }

  int pixels_, given_, count_ = 0, rowCount_ = 0;
  Step steps_[mostSteps];
};

inline void MedianSteps::finish(Value* results, int count) {
  constexpr int mostRows = 2 * mostSteps + 2 * mostPixels;
  uint16_t lastUse[mostRows] = {};  // counted from 1
  for (int i = 0; i < count; ++i) lastUse[results[i].row] = nowhere;
  for (int i = count_; i > 0; --i) {
    const Step& step = steps_[i - 1];
    if (lastUse[step.smaller] == 0 && lastUse[step.larger] == 0) continue;
    for (const uint16_t row : {step.a, step.b})
      if (lastUse[row] == 0) lastUse[row] = (uint16_t)i;
  }

  uint16_t place[mostRows], free[mostRows];
  int freeCount = 0, wanted = 0;
  for (int i = 0; i < given_; ++i) place[i] = (uint16_t)i;
  rowCount_ = given_;
  for (int i = 1; i <= count_; ++i) {
    const Step step = steps_[i - 1];
    if (lastUse[step.smaller] == 0 && lastUse[step.larger] == 0) continue;
    const auto release = [&](uint16_t row) {
      if (row >= given_ && lastUse[row] == i) free[freeCount++] = place[row];
    };
    release(step.a);
    if (step.b != step.a) release(step.b);
    for (const uint16_t row : {step.smaller, step.larger})
      place[row] = lastUse[row] == 0 ? nowhere : freeCount > 0 ? free[--freeCount] : (uint16_t)rowCount_++;
    steps_[wanted++] = {place[step.a], place[step.b], step.shift, place[step.smaller], place[step.larger]};
  }
  count_ = wanted;
  for (int i = 0; i < count; ++i) results[i].row = place[results[i].row];
}

// The medians of windows above and beside each other.
template <class T>
class MedianStrip {
  // Floats as integers in the same order: whole numbers alone are compared.
  using Key = std::conditional_t<std::is_floating_point_v<T>, SignedOf<T>, T>;
  static constexpr int N = 16 / sizeof(T), mostSide = 9;
  static constexpr int rowSize = 256, mostRows = 190;

 public:
  static constexpr bool fits(VekImageSize mask) { return mask.width <= mostSide && mask.height <= mostSide; }

  // Windows go together in groups of 1, 2 or 4, no more than the mask is high.
  static constexpr int groupFor(VekImageSize mask, int32_t rows) {
    return (int)std::bit_floor((unsigned)std::min({4, mask.height, rows}));
  }

  MedianStrip(VekImageSize mask, int group, int channels)
      : mask_(mask), group_(group), channels_(channels), sorting_(areaOf(mask), 1),
        merging_(areaOf(mask), mask.width * (mask.height + group - 1)) {
    planSorting();
    planMerging();
  }

  // The elements of a row whose medians are found at once.
  int capacity() const { return rowSize / (int)sizeof(T) - (mask_.width - 1) * channels_; }

  // For n elements of `height` rows, at least a group. rowAt(i) is the first element of row i.
  template <class Layout>
  void find(auto rowAt, Image<T> dst, int n, int32_t height) {
    const int32_t held = mask_.height + group_ - 1;
    for (int32_t y = 0, sorted = 0; y < height; y += group_) {
      y = std::min(y, height - group_);
      for (; sorted < y + held; ++sorted) sort(rowAt(sorted), n, sorted % held);
      Key* rows[mostRows];
      for (int i = 0; i < held * mask_.width; ++i)
        rows[i] = row((y % held * mask_.width + i) % (held * mask_.width));
      for (int i = held * mask_.width; i < merging_.rowCount(); ++i) rows[i] = row(i);
      run(merging_, rows, n);
      for (int i = 0; i < group_; ++i)
        mapRow<Layout, N>(FromKeys(), dst.row(y + i), n, RowSource<Key>{rows[medians_[i].row]});
    }
  }

 private:
  using Sorted = MedianSteps::Sorted;
  using Value = MedianSteps::Value;

  struct ToKeys {
    VEK_INLINE auto operator()(const auto& x) const {
      if constexpr (std::is_floating_point_v<T>) return sortKeys(x);
      else return x;
    }
  };
  struct FromKeys {
    VEK_INLINE auto operator()(const auto& x) const {
      if constexpr (std::is_floating_point_v<T>) return fromSortKeys<T>(x);
      else return x;
    }
  };

  // Of a window's pixels in one row, from those of half its width and so on.
  void planSorting() {
    Sorted part = {1, {{0, 0}}}, all;
    for (int width = 1;; width *= 2) {
      const auto from = [&](int first) {
        Sorted later = part;
        for (Value& value : later.at) value.shift = (uint16_t)(value.shift + first);
        return later;
      };
      if (mask_.width & width) all = sorting_.merged(all, from(mask_.width & -2 * width));
      if (2 * width > mask_.width) break;
      part = sorting_.merged(part, from(width));
    }
    std::copy_n(all.at, mask_.width, sortedRow_);
    const int first = mask_.height == 1 ? mask_.width / 2 : 0;
    sorting_.finish(sortedRow_ + first, mask_.height == 1 ? 1 : mask_.width);
  }

  void planMerging() {
    addWindows(rowsFrom(group_ - 1, mask_.height - group_ + 1), 0, group_);
    merging_.finish(medians_, group_);
  }
  Sorted rowsFrom(int first, int count) {
    if (count == 1) {
      Sorted row = {mask_.width, {}};
      for (int i = 0; i < mask_.width; ++i) row.at[i] = {(uint16_t)(first * mask_.width + i), 0};
      return row;
    }
    const int most = (int)std::bit_ceil((unsigned)count) / 2;
    return merging_.merged(rowsFrom(first, most), rowsFrom(first + most, count - most));
  }
  // `shared` are the pixels that all of these windows have.
  void addWindows(const Sorted& shared, int first, int count) {
    if (count == 1) {
      medians_[first] = shared.at[areaOf(mask_) / 2];
      return;
    }
    const int half = count / 2;
    addWindows(merging_.merged(shared, rowsFrom(first + half - 1, half)), first, half);
    addWindows(merging_.merged(shared, rowsFrom(first + mask_.height, half)), first + half, half);
  }

  void sort(const T* from, int n, int place) {
    Key* rows[mostRows];
    for (int i = 0; i < sorting_.rowCount(); ++i) rows[i] = row(merging_.rowCount() + i);
    for (int i = 0; i < mask_.width; ++i)
      if (mask_.height > 1 || i == mask_.width / 2) rows[sortedRow_[i].row] = row(place * mask_.width + i);
    const int length = n + (mask_.width - 1) * channels_;
    mapRow<C1, N>(ToKeys(), rows[0], length, RowSource<T>{from});
    run(sorting_, rows, length);
  }

  [[gnu::flatten, gnu::noinline]] void run(const MedianSteps& steps, Key* const* rows, int n) const {
    for (const auto& step : steps) {
      const Key *const a = rows[step.a], *const b = rows[step.b] + step.shift * channels_;
      const auto each = [&](auto f) __attribute__((always_inline)) {
        for (int i = 0; i < n; i += 2 * N) f(i), f(i + N);
      };
      if (step.larger == MedianSteps::nowhere) {
        Key* const smaller = rows[step.smaller];
        each([=](int i) { store(smaller + i, min(load<N>(a + i), load<N>(b + i))); });
      } else if (step.smaller == MedianSteps::nowhere) {
        Key* const larger = rows[step.larger];
        each([=](int i) { store(larger + i, max(load<N>(a + i), load<N>(b + i))); });
      } else {
        Key *const smaller = rows[step.smaller], *const larger = rows[step.larger];
        each([=](int i) {
          const auto x = load<N>(a + i), y = load<N>(b + i);
          store(smaller + i, min(x, y));
          store(larger + i, max(x, y));
        });
      }
    }
  }

  Key* row(int i) { return rows_[i]; }

  VekImageSize mask_;
  int group_, channels_;
  MedianSteps sorting_, merging_;
  Value sortedRow_[mostSide], medians_[4];
  alignas(16) Key rows_[mostRows + 1][rowSize / sizeof(T)];
};

}  // namespace vek
