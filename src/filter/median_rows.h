// Medians under a mask, row by row. Windows begin at their first pixel: the one of dst[i] has element i of the rows in
// its first column, and its columns lie `channels` elements apart.
#pragma once

#include <cstring>

#include "filter/median_networks.h"
#include "filter/sorted_tile.h"
#include "frame/image.h"
#include "frame/rows.h"

namespace vek {

// --- Masks of few pixels ----------------------------------------------------------------------------------------

struct Median {
  VEK_INLINE auto operator()(const auto&... x) const { return medianOf(x...); }
};

// Columns of a square mask, each sorted once for all the windows that it is in. `Rows` rows of windows, one or two, are
// looked at together, whose columns share the sorting of what they have in common.
template <class T, int Size, int Rows = 1>
class SortedColumns {
  static constexpr int N = 16 / sizeof(T), heights = Size + Rows - 1;

 public:
  static constexpr size_t capacity = 2048 / sizeof(T), reach = (Size - 1) * 4;

  // n elements of the image's rows from `begin` on become those from `to` on.
  [[gnu::flatten, gnu::noinline]] void sort(const T* const* rows, size_t begin, size_t to, size_t n) {
    // The row drivers read at least a register.
    if (n < reach + N) for (auto& row : ranks_) for (auto& rank : row) std::fill_n(rank, reach + N, T(0));
    if (n >= N) {
      const T* from[heights];
      std::copy_n(rows, heights, from);
      for (size_t i = 0; i < n - N; i += N) sortAt(from, begin + i, to + i);
      return sortAt(from, begin + n - N, to + n - N);
    }
    typename RowSource<T>::template Padded<N> copies[heights];
    const T* padded[heights];
    for (int j = 0; j < heights; ++j) {
      copies[j] = RowSource<T>{rows[j] + begin}.template first<N>(n);
      padded[j] = copies[j].elements;
    }
    sortAt(padded, 0, to);
  }

  // Columns of the border: of one value, or else like the nearest one.
  void fill(size_t begin, size_t end, const T* value, size_t nearest, size_t channels) {
    for (auto& row : ranks_)
      for (auto& rank : row)
        for (size_t i = begin; i < end; i += channels) std::copy_n(value ? value : rank + nearest, channels, rank + i);
  }

  using Ranks = T[Size][capacity + reach + N];
  const Ranks& ranks(int row) const { return ranks_[row]; }

 private:
  VEK_INLINE void sortAt(const T* const* rows, size_t from, size_t to) {
    Lanes<T, N> column[Size];
    if constexpr (Rows == 1) {
      VEK_UNROLL for (int j = 0; j < Size; ++j) column[j] = load<N>(rows[j] + from);
      vek::sort(column);
      VEK_UNROLL for (int j = 0; j < Size; ++j) store(ranks_[0][j] + to, column[j]);
    } else {
      static_assert(Size == 3 && Rows == 2);
      // The rows that are new come from memory while the medians of this piece are found.
      for (int row : {2, 3}) _mm_prefetch((const char*)(rows[row] + from + capacity), _MM_HINT_T0);
      auto low = load<N>(rows[1] + from), high = load<N>(rows[2] + from);
      exchange(low, high);
      VEK_UNROLL for (int row = 0; row < 2; ++row) {
        column[0] = load<N>(rows[3 * row] + from), column[1] = low, column[2] = high;
        exchange(column[0], column[1]), exchange(column[1], column[2]);
        VEK_UNROLL for (int j = 0; j < 3; ++j) store(ranks_[row][j] + to, column[j]);
      }
    }
  }

  alignas(16) Ranks ranks_[Rows];
};

// The medians of sorted columns, as a source for the row drivers.
template <class T, int Size>
struct MediansOfColumns {
  const typename SortedColumns<T, Size>::Ranks& ranks;
  size_t channels;

  template <int N>
  VEK_INLINE auto at(size_t i) const {
    const auto sorted = [&](int rank, int column) { return load<N>(ranks[rank] + i + column * channels); };
    if constexpr (Size == 3) return medianOfColumns3<Lanes<T, N>>(sorted);
    else return medianOfColumns5<Lanes<T, N>>(sorted);
  }
  template <int N>
  VEK_INLINE auto block(size_t i, int) const { return at<N>(i); }
  template <int N>
  VEK_INLINE MediansOfColumns held() const { return *this; }
  template <int N>
  MediansOfColumns first(size_t) const { return *this; }
};

// How many columns the border makes on either side of a row, and of what.
template <class T>
struct MadeColumns {
  size_t left = 0, right = 0;
  const T* value = nullptr;
};

// The medians of `count` rows, up to `Rows`, of n elements each.
template <class Layout, int Size, int Rows = 1, class T>
void squareMedians(const T* const* rows, Image<T> dst, int count, size_t n, MadeColumns<T> made = {}) {
  using Columns = SortedColumns<T, Size, Rows>;
  constexpr size_t channels = Layout::channels, piece = Columns::capacity / 12 * 12, reach = (Size - 1) * channels;
  const size_t left = made.left * channels, right = n + reach - made.right * channels;
  Columns columns;
  for (size_t i = 0; i < n; i += piece) {
    const size_t length = std::min(piece, n - i);
    const size_t begin = std::max(i, left), end = std::min(i + length + reach, right);
    columns.sort(rows, begin - left, begin - i, end - begin);
    if (begin > i) columns.fill(0, left - i, made.value, left - i, channels);
    if (end < i + length + reach) columns.fill(end - i, length + reach, made.value, end - i - channels, channels);
    for (int row = 0; row < count; ++row)
      mapRow<Layout, 16 / sizeof(T)>(Unchanged(), dst.row(row) + i, length,
                                     MediansOfColumns<T, Size>{columns.ranks(row), channels});
  }
}

// Masks that have a way of their own.
constexpr bool isFixed(VekImageSize mask) {
  const auto few = [](int32_t n) { return n == 3 || n == 5; };
  return (mask.width == 1 && few(mask.height)) || (mask.height == 1 && few(mask.width)) ||
         (mask.width == mask.height && few(mask.width));
}

// The medians of n elements under such a mask.
template <class Layout, class T>
void fixedMedians(VekImageSize mask, const T* const* rows, T* dst, size_t n) {
  const auto of = [=](auto... x) { mapRow<Layout, 16 / sizeof(T)>(Median(), dst, n, RowSource<T>{x}...); };
  constexpr int c = Layout::channels;
  const T* const row = rows[0];
  if (mask.width == 1) {
    if (mask.height == 3) of(row, rows[1], rows[2]);
    else of(row, rows[1], rows[2], rows[3], rows[4]);
  } else if (mask.height == 1) {
    if (mask.width == 3) of(row, row + c, row + 2 * c);
    else of(row, row + c, row + 2 * c, row + 3 * c, row + 4 * c);
  } else {
    if (mask.width == 3) squareMedians<Layout, 3>(rows, Image<T>{dst, 0}, 1, n);
    else squareMedians<Layout, 5>(rows, Image<T>{dst, 0}, 1, n);
  }
}

// --- Masks of any size --------------------------------------------------------------------------------------------

// The rows of an image under a row of windows, in any order.
template <class T>
using RowsUnderMask = Image<const T>;

// One row of medians of bytes: a histogram of the window follows it along the row.
template <class Layout>
void anyMedians(VekImageSize mask, RowsUnderMask<uint8_t> rows, uint8_t* dst, int32_t width) {
  constexpr int channels = Layout::channels;
  const int64_t half = (int64_t)mask.width * mask.height / 2;
  const ptrdiff_t next = (ptrdiff_t)mask.width * channels;
  for (int c = 0; c < Layout::colours; ++c) {
    int32_t count[256] = {};
    for (int32_t j = 0; j < mask.height; ++j) {
      const uint8_t* const row = rows.row(j) + c;
      for (ptrdiff_t i = 0; i < next; i += channels) ++count[row[i]];
    }
    int64_t below = 0;  // how many are smaller than the median
    int32_t median = 0;
    for (int32_t x = 0;; ++x) {
      while (below > half) below -= count[--median];
      while (below + count[median] <= half) below += count[median++];
      dst[(ptrdiff_t)x * channels + c] = (uint8_t)median;
      if (x == width - 1) break;
      const uint8_t* from = rows.data + (ptrdiff_t)x * channels + c;
      for (int32_t j = 0; j < mask.height; ++j, from += rows.stride) {
        const uint8_t leaving = from[0], entering = from[next];
        --count[leaving], ++count[entering];
        below += (entering < median) - (leaving < median);
      }
    }
  }
}

// The same for wider elements: byte by byte from the first, by histograms of those that agree so far.
template <class Layout, class T>
  requires(sizeof(T) > 1)
void anyMedians(VekImageSize mask, RowsUnderMask<T> rows, T* dst, int32_t width) {
  using Key = UnsignedOf<T>;
  constexpr int channels = Layout::channels;
  for (ptrdiff_t x = 0; x < width; ++x)
    for (int c = 0; c < Layout::colours; ++c) {
      Key known = 0, median = 0;
      int64_t rank = (int64_t)mask.width * mask.height / 2;
      for (int shift = 8 * (sizeof(T) - 1); shift >= 0; shift -= 8) {
        int32_t count[256] = {};
        for (int32_t j = 0; j < mask.height; ++j) {
          const T* element = rows.row(j) + x * channels + c;
          for (int32_t i = 0; i < mask.width; ++i, element += channels) {
            const Key key = keyOf(element);
            if (((key ^ median) & known) == 0) ++count[key >> shift & 255];
          }
        }
        int byte = 0;
        for (; rank >= count[byte]; ++byte) rank -= count[byte];
        median |= (Key)byte << shift;
        known |= (Key)255 << shift;
      }
      putKey(median, dst + x * channels + c);
    }
}

}  // namespace vek
