// Filters that combine the elements in each column of their window first, and then these columns along the row:
//
//   filterByColumns<C1, 3, Smooth, Fall>(src, dst, roi, border, workBuffer);
//
// Each column's value is made once and serves all windows that hold it. They lie on the stack, a piece of a row at a time.
#pragma once

#include "frame/bordered_rows.h"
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

// Lanes per block of a row of T that is worked on as sums.
template <class T>
inline constexpr int windowLanes = std::is_floating_point_v<T> ? 4 : 8;

// A piece of a row, as the columns of its windows.
template <class T, int taps, int channels>
class WindowColumns {
 public:
  static constexpr size_t piece = 768;  // whole pixels, also of three channels

  // down(elements...) for the windows around `count` elements from `first` on; rows[0] is the window's top row.
  template <class Down>
  void combine(const T* const (&rows)[taps], size_t first, size_t count) {
    RowSource<T> sources[taps];
    for (int j = 0; j < taps; ++j) sources[j] = {rows[j] + (ptrdiff_t)first - taps / 2 * channels};
    const auto down = [](const auto&... elements) { return Down()(toSums(elements)...); };
    mapRowFrom<C1, windowLanes<T>>(down, values_, count + (taps - 1) * channels, sources);
  }

  // dst[i] = across(columns..., more[i]...) for the windows from `first` on.
  template <class Layout, class Across, class D, class... More>
  void map(Across&& across, D* dst, size_t count, More... more) const {
    RowSource<SumOf<T>> sources[taps];
    for (int j = 0; j < taps; ++j) sources[j] = {values_ + j * channels};
    mapRowFrom<Layout, windowLanes<T>>(across, dst, count, sources, more...);
  }

 private:
  alignas(16) SumOf<T> values_[piece + (taps - 1) * channels];
};

// The rows of a window around row y, from the top.
template <int taps, class T>
struct WindowRows {
  const T* rows[taps];
  WindowRows(BorderedRows<T>& image, int32_t y) {
    for (int j = 0; j < taps; ++j) rows[j] = image[y - taps / 2 + j];
  }
};

template <int taps>
inline constexpr Reach reachOfTaps = {taps / 2, taps / 2, taps / 2, taps / 2};

// dst = across(columns..., centre), limited to the range of D.
template <class Layout, int taps, class Down, class Across, class T, class D>
void filterByColumns(Image<const T> src, Image<D> dst, VekImageSize roi, Border border, void* workBuffer) {
  BorderedRows<T> rows(src, roi, Layout::channels, reachOfTaps<taps>, border, workBuffer);
  WindowColumns<T, taps, Layout::channels> columns;
  const auto across = [](const auto&... x) { return saturateTo<D>(Across()(x...)); };
  const size_t n = (size_t)roi.width * Layout::channels;
  for (int32_t y = 0; y < roi.height; ++y) {
    const WindowRows<taps, T> window(rows, y);
    for (size_t i = 0; i < n; i += columns.piece) {
      const size_t count = std::min(columns.piece, n - i);
      columns.template combine<Down>(window.rows, i, count);
      columns.template map<Layout>(across, dst.row(y) + i, count, RowSource<T>{window.rows[taps / 2] + i});
    }
  }
}

}  // namespace vek
