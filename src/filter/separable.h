// Filters that combine the elements in each column of their window first, and then these columns and the centre:
//
//   filterByColumns<C1, 3, Sum, Laplace3x3<C1>>(src, dst, roi, border, memory);
//
// Each column's value is made once and serves all windows that hold it. They lie on the stack, for a piece of a row.
#pragma once

#include "frame/image_rows.h"
#include "frame/rows.h"

namespace vek {

// The type in which elements are summed: twice as wide for integers, and signed.
template <class T>
using SumOf = std::conditional_t<std::is_floating_point_v<T>, T, SignedOf<Twice<T>>>;

template <class T, int N>
VEK_INLINE Lanes<SumOf<T>, N> toSums(const Lanes<T, N>& a) {
  if constexpr (std::is_floating_point_v<T>) return a;
  else return widenSigned(a);
}

// x * factor. A few shifts and additions are faster than a multiplication of 32-bit lanes.
template <int factor, class T, int N>
VEK_INLINE Lanes<T, N> times(const Lanes<T, N>& x) {
  constexpr int lowest = factor & -factor;
  if constexpr (factor == 1) return x;
  else if constexpr (factor == 2) return x + x;
  else if constexpr (std::is_floating_point_v<T>) return x * (T)factor;
  else if constexpr (factor == lowest) return x << std::countr_zero((unsigned)factor);
  else if constexpr (sizeof(T) == 2) return x * (T)factor;
  else return times<lowest>(x) + times<factor - lowest>(x);
}

// Operations on elements that are summed, and on sums whose results are elements again. As types of their own they are
// there once for all layouts.
template <class Op>
struct OnSums {
  VEK_INLINE auto operator()(const auto&... elements) const { return Op()(toSums(elements)...); }
};
template <class Op, class D>
struct LimitedTo {
  static constexpr bool takesAnyAlpha = true;  // the sums have it, too: what sums pixels of AC4 hides exceptions

  VEK_INLINE auto operator()(const auto&... sums) const { return saturateTo<D>(Op()(sums...)); }
};

// Lanes per block of a row of T that is worked on as sums.
template <class T>
inline constexpr int lanesAsSums = std::is_floating_point_v<T> ? 8 : 16;

// A row with those above and below it that a mask of taps x taps pixels covers.
template <class T, int taps, int channels>
struct RowsAround : ImageRows<T> {
  static constexpr int reach = taps / 2;

  RowsAround(Image<const T> src, VekImageSize size, const Border& border, WorkBuffer memory, bool inPlace)
      : ImageRows<T>(src, size, channels, {reach, reach, reach, reach}, border, memory, inPlace) {}

  // Those around row y, from the top; for one y after another.
  const T* row[taps];

  void moveTo(int32_t y) {
    for (int j = 0; j < taps; ++j) row[j] = (*this)[y - reach + j];
  }
};

// The columns under such a mask, for a piece of a row: down(elements...) for each.
template <class Down, class T, int taps, int channels>
class CombinedColumns {
 public:
  static constexpr int32_t piece = 768 / channels;  // pixels

  explicit CombinedColumns(const RowsAround<T, taps, channels>& rows) {
    RowSource<T> outside[taps];
    for (auto& source : outside) source = {rows.border.template pixel<T>()};
    combine(outside_, channels, outside);
  }

  // For the windows around `count` pixels from `first` on.
  void combine(const RowsAround<T, taps, channels>& rows, int32_t first, int32_t count) {
    const Span wanted = {first - reach, first + count + reach};
    const Span found = wanted.within({rows.firstColumn, rows.endColumn});
    RowSource<T> sources[taps];
    for (int j = 0; j < taps; ++j) sources[j] = {rows.row[j] + (ptrdiff_t)found.first * channels};
    combine(values_ + (found.first - wanted.first) * channels, (size_t)found.size() * channels, sources);
    rows.border.fillColumns(values_, wanted, found, rows.size.width, channels, outside_);
  }

  // dst[i] = across(columns..., more[i]...) for these windows.
  template <class Layout, class Across, class D, class... More>
  void map(Across&& across, D* dst, int32_t count, More... more) const {
    RowSource<SumOf<T>> sources[taps];
    for (int j = 0; j < taps; ++j) sources[j] = {values_ + j * channels};
    mapRowFrom<Layout, lanesAsSums<T>>(across, dst, (size_t)count * channels, sources, more...);
  }

 private:
  static constexpr int reach = taps / 2;

  static void combine(SumOf<T>* to, size_t n, const RowSource<T> (&sources)[taps]) {
    mapRowFrom<C1, lanesAsSums<T>>(OnSums<Down>(), to, n, sources);
  }

  alignas(16) SumOf<T> values_[(piece + 2 * reach) * channels];
  SumOf<T> outside_[channels];
};

// dst = across(columns..., centre), limited to the range of D.
template <class Layout, int taps, class Down, class Across, class T, class D>
void filterByColumns(Image<const T> src, Image<D> dst, VekImageSize roi, const Border& border, WorkBuffer memory) {
  constexpr int channels = Layout::channels;
  RowsAround<T, taps, channels> rows(src, roi, border, memory, (const void*)src.data == dst.data);
  CombinedColumns<Down, T, taps, channels> columns(rows);
  for (int32_t y = 0; y < roi.height; ++y) {
    rows.moveTo(y);
    for (int32_t x = 0; x < roi.width; x += columns.piece) {
      const int32_t count = std::min(columns.piece, roi.width - x);
      const size_t i = (size_t)x * channels;
      columns.combine(rows, x, count);
      columns.template map<Layout>(LimitedTo<Across, D>(), dst.row(y) + i, count,
                                    RowSource<T>{rows.row[taps / 2] + i});
    }
  }
}

}  // namespace vek
