// Medians under small masks of any size, by minima and maxima. The pixels of a window are merged from sorted lists, and
// whatever can't be the median any more is left out:
//   - each row of the image gives a list for every window's width, which all windows share that have the row;
//   - a few windows above each other are found together: first the rows that all have are merged, then those of a half.
// Everything is unrolled for each mask: lists are registers, and the compiler drops what no median needs.
#include "filter/median_merges.h"

#include <algorithm>
#include <array>
#include <bit>
#include <utility>

#include "frame/lanes.h"

namespace vek {

namespace {

template <class V, int n>
struct List {
  V at[n];
};

template <int first, int count, int step = 1, class V, int n>
VEK_INLINE List<V, count> part(const List<V, n>& list) {
  return [&]<int... i>(std::integer_sequence<int, i...>) __attribute__((always_inline)) {
    return List<V, count>{{list.at[first + i * step]...}};
  }(std::make_integer_sequence<int, count>());
}

// Of two sorted lists, by Batcher's network: those of every other value are merged, and neighbours change places.
template <class V, int m, int n>
VEK_INLINE List<V, m + n> merged(const List<V, m>& a, const List<V, n>& b) {
  if constexpr (m == 1 && n == 1) {
    return {{min(a.at[0], b.at[0]), max(a.at[0], b.at[0])}};
  } else {
    const auto everyOther = []<int from>(const auto& a, const auto& b) __attribute__((always_inline)) {
      constexpr int fromA = (m + 1 - from) / 2, fromB = (n + 1 - from) / 2;
      if constexpr (fromA == 0) return part<from, fromB, 2>(b);
      else if constexpr (fromB == 0) return part<from, fromA, 2>(a);
      else return merged(part<from, fromA, 2>(a), part<from, fromB, 2>(b));
    };
    const auto even = everyOther.template operator()<0>(a, b);
    const auto odd = everyOther.template operator()<1>(a, b);
    constexpr int evens = (m + 1) / 2 + (n + 1) / 2, odds = m + n - evens;
    const auto at = [&]<int i>() __attribute__((always_inline)) {
      constexpr int pair = (i - 1) / 2;
      if constexpr (i == 0) return even.at[0];
      else if constexpr (pair >= odds) return even.at[pair + 1];
      else if constexpr (pair + 1 >= evens) return odd.at[pair];
      else return i % 2 == 1 ? min(odd.at[pair], even.at[pair + 1]) : max(odd.at[pair], even.at[pair + 1]);
    };
    return [&]<int... i>(std::integer_sequence<int, i...>) __attribute__((always_inline)) {
      return List<V, m + n>{{at.template operator()<i>()...}};
    }(std::make_integer_sequence<int, m + n>());
  }
}

// The medians under a mask.
template <class V, int width, int height>
struct Window {
  static constexpr int pixels = width * height, half = pixels / 2, together = windowsTogether(height);

  // So many pixels of a window, sorted, but for those that can't be its median.
  template <int size>
  struct Sorted {
    static constexpr int first = std::max(0, half - (pixels - size)), end = std::min(size, half + 1);
    List<V, end - first> list;
  };

  template <int m, int n>
  VEK_INLINE static Sorted<m + n> merged(const Sorted<m>& a, const Sorted<n>& b) {
    using A = Sorted<m>;
    using B = Sorted<n>;
    using Both = Sorted<m + n>;
    constexpr int firstA = std::max(0, Both::first - n), firstB = std::max(0, Both::first - m);
    constexpr int endA = std::min(m, Both::end), endB = std::min(n, Both::end);
    const auto all = vek::merged(part<firstA - A::first, endA - firstA>(a.list),
                                 part<firstB - B::first, endB - firstB>(b.list));
    return {part<Both::first - firstA - firstB, Both::end - Both::first>(all)};
  }

  // pixel(i) is pixel i of a row.
  template <int first = 0, int count = width>
  VEK_INLINE static Sorted<count> sorted(const auto& pixel) {
    if constexpr (count == 1) {
      return {{{pixel(first)}}};
    } else {
      constexpr int most = (int)std::bit_ceil((unsigned)count) / 2;
      return merged(sorted<first, most>(pixel), sorted<first + most, count - most>(pixel));
    }
  }

  // row(i) is row i, sorted.
  template <int first, int count>
  VEK_INLINE static Sorted<count * width> rows(const auto& row) {
    if constexpr (count == 1) {
      return row(first);
    } else {
      constexpr int most = (int)std::bit_ceil((unsigned)count) / 2;
      return merged(rows<first, most>(row), rows<first + most, count - most>(row));
    }
  }

  // put(i, median) for each of the windows from the first on.
  VEK_INLINE static void find(const auto& row, const auto& put) {
    find<0, together>(rows<together - 1, height - together + 1>(row), row, put);
  }

 private:
  // `shared` are the rows that these windows have in common.
  template <int first, int count, class Shared>
  VEK_INLINE static void find(const Shared& shared, const auto& row, const auto& put) {
    if constexpr (count == 1) {
      put(first, shared.list.at[0]);
    } else {
      constexpr int few = count / 2;
      find<first, few>(merged(shared, rows<first + few - 1, few>(row)), row, put);
      find<first + few, few>(merged(shared, rows<first + height, few>(row)), row, put);
    }
  }
};

// --- On rows ------------------------------------------------------------------------------------------------------

template <class Key, int width, int height>
struct Merges {
  static constexpr int N = 16 / sizeof(Key);
  using Window = vek::Window<Lanes<Key, N>, width, height>;
  using Row = typename Window::template Sorted<width>;

  [[gnu::flatten]] static void sort(const Key* pixels, size_t channels, Key* lists, size_t pitch, size_t n) {
    for (size_t i = 0; i < n; i += N) {
      const Key* pixel = pixels + i;
      const Row row = Window::sorted([&](int j) __attribute__((always_inline)) {
        return load<N>(pixel + j * channels);
      });
      eachRank([&](int rank, int j) __attribute__((always_inline)) {
        store(lists + rank * pitch + i, row.list.at[j]);
      });
    }
  }

  [[gnu::flatten]] static void find(const Key* const* rows, Key* medians, size_t pitch, size_t n) {
    for (size_t i = 0; i < n; i += N)
      Window::find(
          [&](int y) __attribute__((always_inline)) {
            const Key* const lists = rows[y] + i;
            Row row;
            eachRank([&](int rank, int j) __attribute__((always_inline)) {
              row.list.at[j] = load<N>(lists + rank * pitch);
            });
            return row;
          },
          [&](int y, const auto& median) __attribute__((always_inline)) { store(medians + y * pitch + i, median); });
  }

 private:
  VEK_INLINE static void eachRank(const auto& f) {
    VEK_UNROLL for (int rank = Row::first; rank < Row::end; ++rank) f(rank, rank - Row::first);
  }
};

template <class Key, int width, int height>
constexpr MedianMerges<Key> mergesOf() {
  if constexpr (!hasMerges<Key>({width, height})) return {};
  else return {Merges<Key, width, height>::sort, Merges<Key, width, height>::find};
}

}  // namespace

template <class Key>
const MedianMerges<Key>& mergesUnder(VekImageSize mask) {
  constexpr int sides = mostMergedSide / 2 + 1, lengths = mostMergedLength / 2 + 1;
  if (isLine(mask)) {
    static constexpr auto lines = []<int... i>(std::integer_sequence<int, i...>) {
      return std::array{mergesOf<Key, i * 2 + 1, 1>()..., mergesOf<Key, 1, i * 2 + 1>()...};
    }(std::make_integer_sequence<int, lengths>());
    return lines[mask.height == 1 ? mask.width / 2 : lengths + mask.height / 2];
  }
  static constexpr auto table = []<int... i>(std::integer_sequence<int, i...>) {
    return std::array{mergesOf<Key, i % sides * 2 + 1, i / sides * 2 + 1>()...};
  }(std::make_integer_sequence<int, sides * sides>());
  return table[mask.height / 2 * sides + mask.width / 2];
}
template const MedianMerges<uint8_t>& mergesUnder(VekImageSize);
template const MedianMerges<uint16_t>& mergesUnder(VekImageSize);
template const MedianMerges<int32_t>& mergesUnder(VekImageSize);
template const MedianMerges<int64_t>& mergesUnder(VekImageSize);

}  // namespace vek
