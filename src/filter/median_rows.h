// Medians under a mask, row by row. Windows begin at their first pixel: the one of dst[i] has element i of the rows in
// its first column, and its columns lie `channels` elements apart.
#pragma once

#include "filter/median_networks.h"
#include "frame/border.h"
#include "frame/extremes.h"
#include "frame/fp_control.h"
#include "frame/image.h"
#include "frame/rows.h"

namespace vek {

// --- Masks of few pixels ----------------------------------------------------------------------------------------

// A strip of an image, whose medians of 3x3 integers are found two rows at a time from top to bottom. Each element is
// sorted with its neighbours on both sides once, for the three windows that they are in, and windows above each other
// share the work on the two rows that both have.
template <class Layout, class T>
class MedianStrip3x3 {
  static constexpr size_t N = 16 / sizeof(T), channels = Layout::channels;
  using V = Lanes<T, N>;

 public:
  static constexpr size_t least = N, most = 2048 / sizeof(T);

  static constexpr bool canFind(VekImageSize roi, VekImageSize mask) {
    return mask.width == 3 && mask.height == 3 && roi.width * channels >= least;
  }

  // From `least` to `most` elements of a row between two pixels. These may be the border's, hence copies of both ends.
  class Row {
   public:
    Row(const T* first, size_t n, const T* before, const T* after) : first_(first), last_(n - N) {
      std::memcpy(start_, (const void*)before, channels * sizeof(T));
      store(start_ + channels, load<N>(first));
      store(end_, load<N>(first + last_));
      std::memcpy(end_ + N, (const void*)after, channels * sizeof(T));
    }

    // N elements from i on, and their neighbours.
    VEK_INLINE V at(size_t i) const { return load<N>(first_ + i); }
    VEK_INLINE V before(size_t i) const {
      if (i < channels) [[unlikely]] return load<N>(start_ + i);
      return load<N>(first_ + i - channels);
    }
    VEK_INLINE V after(size_t i) const {
      if (i + channels > last_) [[unlikely]] return load<N>(end_ + (i + channels - last_));
      return load<N>(first_ + i + channels);
    }

   private:
    const T* first_;
    size_t last_;
    T start_[channels + N], end_[N + channels];
  };

  // Two more rows of n elements. The medians around the row before them go to dst, those around `row` to dstBelow. What
  // the first two rows give is of no use.
  [[gnu::flatten, gnu::noinline]] void add(const Row& row, const Row& below, size_t n, T* dst, T* dstBelow) {
    auto* previous = previous_;
    for (size_t i = 0;; i = std::min(i + N, n - N), ++previous) {
      const Sorted middle = previous->below, here = sorted(row, i);
      storePixels<Layout>(dst + i, median(middle, here, previous->row));
      previous->row = here;
      previous->below = sorted(below, i);
      storePixels<Layout>(dstBelow + i, median(middle, here, previous->below));
      if (i == n - N) return;
    }
  }

 private:
  struct Sorted {
    V value[3];
  };
  VEK_INLINE static Sorted sorted(const Row& row, size_t i) {
    Sorted x = {{row.before(i), row.at(i), row.after(i)}};
    sort(x.value);
    return x;
  }
  // The compiler sees what two medians share if it comes first.
  VEK_INLINE static V median(const Sorted& a, const Sorted& b, const Sorted& c) {
    return medianOfColumns3<V>([&](int rank, int i) { return (i == 0 ? a : i == 1 ? b : c).value[rank]; });
  }

  // The two rows before, N elements at a time.
  struct {
    Sorted row, below;
  } previous_[most / N + 1];
};

// What floats that are no numbers count as: nothing where there are none, an infinity, or more than that.
enum class Nans { none, infinite, last };
template <Nans nans>
using NansAs = std::integral_constant<Nans, nans>;

// Columns of a square mask, each sorted once for all the windows that it is in.
template <class T, int Size>
class SortedColumns {
  static constexpr int N = 16 / sizeof(T);

 public:
  static constexpr size_t capacity = 2048 / sizeof(T), reach = (Size - 1) * 4;

  // n elements of the image's rows from `begin` on become those from `to` on.
  template <Nans nans>
  [[gnu::flatten, gnu::noinline]] void sort(const T* const* rows, size_t begin, size_t to, size_t n) {
    // The row drivers read at least a register.
    if (n < reach + N) for (auto& rank : ranks_) std::fill_n(rank, reach + N, T(0));
    if (n >= N) {
      const T* from[Size];
      std::copy_n(rows, Size, from);
      for (size_t i = 0; i < n - N; i += N) sortAt<nans>(from, begin + i, to + i);
      return sortAt<nans>(from, begin + n - N, to + n - N);
    }
    typename RowSource<T>::template Padded<N> copies[Size];
    const T* padded[Size];
    for (int j = 0; j < Size; ++j) {
      copies[j] = RowSource<T>{rows[j] + begin}.template first<N>(n);
      padded[j] = copies[j].elements;
    }
    sortAt<nans>(padded, 0, to);
  }

  // The `wanted` columns that were not `found` are those that the border repeats, or its pixel.
  template <Nans nans>
  [[gnu::noinline]] void fillBeyond(Span wanted, Span found, int32_t width, int channels, const Border& border) {
    const auto fill = [&](int32_t x) {
      const int32_t source = border.column(x, width);
      for (auto& rank : ranks_) {
        const auto at = [&](int32_t x) { return rank + (ptrdiff_t)(x - wanted.first) * channels; };
        const T* const from = source == noSource ? border.pixel<T>() : at(source);
        for (int c = 0; c < channels; ++c)
          at(x)[c] = nans == Nans::infinite ? Smaller()(from[c], std::numeric_limits<T>::infinity()) : from[c];
      }
    };
    for (int32_t x = wanted.first; x < found.first; ++x) fill(x);
    for (int32_t x = found.end; x < wanted.end; ++x) fill(x);
  }

  using Ranks = T[Size][capacity + reach + N];
  Ranks& ranks() { return ranks_; }

 private:
  template <Nans nans>
  VEK_INLINE void sortAt(const T* const* rows, size_t from, size_t to) {
    Sortable<nans == Nans::last, T, N> column[Size];
    VEK_UNROLL for (int j = 0; j < Size; ++j) {
      column[j] = {load<N>(rows[j] + from)};
      if constexpr (nans == Nans::infinite) column[j] = min(column[j], std::numeric_limits<T>::infinity());
    }
    vek::sort(column);
    VEK_UNROLL for (int j = 0; j < Size; ++j) store(ranks_[j] + to, column[j]);
  }

  alignas(16) Ranks ranks_;
};

// The medians of sorted columns, as a source for the row drivers.
template <class T, int Size, bool amongNans>
struct MediansOfColumns {
  const typename SortedColumns<T, Size>::Ranks& ranks;
  size_t channels;

  template <int N>
  VEK_INLINE auto at(size_t i) const {
    using V = Sortable<amongNans, T, N>;
    const auto sorted = [&](int rank, int column) { return V{load<N>(ranks[rank] + i + column * channels)}; };
    if constexpr (Size == 3) return medianOfColumns3<V>(sorted);
    else return medianOfColumns5<V>(sorted);
  }
  template <int N>
  VEK_INLINE auto block(size_t i, int) const { return at<N>(i); }
  template <int N>
  VEK_INLINE MediansOfColumns held() const { return *this; }
  template <int N>
  MediansOfColumns repeated(size_t) const { return *this; }
};

// Medians take so many instructions that a loop over them has them once.
struct FoundMedians : Unchanged {
  static constexpr bool needsAllRegisters = true;
};

template <class T>
struct Infinities {
  static constexpr int N = 32 / sizeof(T);
  static constexpr bool mayRepeat = true;
  Mask<T, N> found = {};

  VEK_INLINE void operator()(auto, int, const Lanes<T, N>& x) { found |= x == std::numeric_limits<T>::infinity(); }
};

// The medians of a row, from rows that begin with the first column that is there; the others are the border's.
template <class Row, int Size, class T>
void squareMedians(const T* const* rows, Span there, T* dst, int32_t width, int channels, const Border& border,
                   CareForNans<T>& withCareForNans) {
  using Columns = SortedColumns<T, Size>;
  constexpr int N = 16 / sizeof(T), reach = Size / 2;
  const int32_t piece = Columns::capacity / 12 * 12 / channels;
  const auto elements = [=](int32_t columns) { return (size_t)columns * channels; };
  Columns columns;
  for (int32_t x = 0; x < width; x += piece) {
    const int32_t count = std::min(piece, width - x);
    const Span wanted = {x - reach, x + count + reach};
    const Span found = wanted.within(there);
    const auto sort = [&]<Nans nans>(NansAs<nans>) {
      columns.template sort<nans>(rows, elements(found.first - there.first), elements(found.first - wanted.first),
                                  elements(found.size()));
      columns.template fillBeyond<nans>(wanted, found, width, channels, border);
    };
    T* const medians = dst + elements(x);
    const auto find = [&](auto amongNans) {
      mapRow<Row, N>(FoundMedians(), medians, elements(count),
                     MediansOfColumns<T, Size, amongNans>{columns.ranks(), (size_t)channels});
    };
    withCareForNans([&](auto amongNans) {
      if constexpr (!amongNans) {
        sort(NansAs<Nans::none>());
        find(std::false_type());
      } else {
        // As infinities, NaNs take hardly any time. Medians that are infinite then may be NaNs after all.
        sort(NansAs<Nans::infinite>());
        find(std::false_type());
        Infinities<T> infinities;
        scanRow<Infinities<T>::N, 1>(infinities, elements(count), RowSource<T>{medians});
        if (!anySet(infinities.found)) return;
        sort(NansAs<Nans::last>());
        find(std::true_type());
      }
    });
  }
}

// The medians of n elements of c channels under such a mask.
template <class Row, class T>
void networkMedians(VekImageSize mask, const T* const* rows, T* dst, int32_t n, int c,
                    CareForNans<T>& withCareForNans) {
  const auto of = [=, &withCareForNans](auto... x) {
    withCareForNans([=](auto amongNans) {
      mapRow<Row, 16 / sizeof(T)>(Median<amongNans>(), dst, n, RowSource<T>{x}...);
    });
  };
  const T* const row = rows[0];
  if (mask.width == 1) {
    if (mask.height == 3) of(row, rows[1], rows[2]);
    else of(row, rows[1], rows[2], rows[3], rows[4]);
  } else if (mask.height == 1) {
    if (mask.width == 3) of(row, row + c, row + 2 * c);
    else of(row, row + c, row + 2 * c, row + 3 * c, row + 4 * c);
  } else {
    const int32_t width = n / c, reach = mask.width / 2;
    const Span there = {-reach, width + reach};
    if (mask.width == 3) squareMedians<Row, 3>(rows, there, dst, width, c, Border::inMemory(), withCareForNans);
    else squareMedians<Row, 5>(rows, there, dst, width, c, Border::inMemory(), withCareForNans);
  }
}

// --- Masks of any size --------------------------------------------------------------------------------------------

// One row of medians of bytes: a histogram of the window follows it along the row. `rows` are those under the windows,
// in any order.
inline void byteMedians(VekImageSize mask, Image<const uint8_t> rows, uint8_t* dst, int32_t width, int channels,
                        int colours) {
  const int64_t half = areaOf(mask) / 2;
  const ptrdiff_t next = (ptrdiff_t)mask.width * channels;
  for (int c = 0; c < colours; ++c) {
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

}  // namespace vek
