// Colour medians: of the pixels in a window, the one with the least sum of differences from all of them. Many windows
// in a row are looked at together.
//
// Fixed for callers: of pixels with equal sums, row by row, the first one is taken; and the order in which differences
// of floats are added.
#include <algorithm>

#include "frame/exports.h"
#include "frame/lane_moves.h"
#include "frame/rows.h"
#include "vek/median.h"

namespace vek {

namespace {

// --- Integers -----------------------------------------------------------------------------------------------------
// The difference of two channels is 2 * max(a, b) - a - b, so that a pixel's sum of differences is, but for an amount
// that all pixels of the window have in common,
//   the sum of 2 * max(pixel, other) over all pixels of the window - their number * pixel.

// Pixels in as many lanes.
template <class T>
struct Colors {
  using Lane = std::conditional_t<sizeof(T) == 1, uint16_t, int32_t>;
  static constexpr int N = 16 / sizeof(Lane), half = N / 2;

  Lanes<Lane, N> two, third;  // the first two channels side by side, and twice the third one

  // `half` of them, from and to memory.
  template <class Layout>
  VEK_INLINE static void split(const T* from, Lane* two, Lane* third) {
    constexpr int c = Layout::channels;
    const __m128i pixels = c == 3 ? (__m128i)loadThree((const float*)from).v : readRegister(from);
    const __m128i order =
        sizeof(T) == 1 ? _mm_setr_epi8(0, 1, c, c + 1, 2 * c, 2 * c + 1, 3 * c, 3 * c + 1,  //
                                       -1, 2, -1, c + 2, -1, 2 * c + 2, -1, 3 * c + 2)
                       : _mm_setr_epi8(0, 1, 2, 3, 2 * c, 2 * c + 1, 2 * c + 2, 2 * c + 3,  //
                                       -1, -1, 4, 5, -1, -1, 2 * c + 4, 2 * c + 5);
    const __m128i x = _mm_shuffle_epi8(pixels, order);
    store(two, Lanes<Lane, half>{(Vector<Lane>)x});
    store(third, Lanes<Lane, half>{(Vector<Lane>)_mm_unpackhi_epi64(x, x)} >> (8 * (int)sizeof(T) - 1));
  }
  template <class Layout>
  VEK_INLINE void join(T* to) const {
    const auto a = (__m128i)two.v, b = (__m128i)(third >> 1).v;
    const auto write = [=](__m128i pixels, T* to) {
      const __m128i colours = sizeof(T) == 1 ? fourToThreeBytes(pixels) : eightToSixBytes(pixels);
      if (Layout::channels == 3) storeThree((float*)to, {(Vector<float>)colours});
      else storeColours(to, Lanes<T, 2 * N>{(Vector<T>)pixels});
    };
    write(sizeof(T) == 1 ? _mm_unpacklo_epi16(a, b) : _mm_unpacklo_epi32(a, b), to);
    write(sizeof(T) == 1 ? _mm_unpackhi_epi16(a, b) : _mm_unpackhi_epi32(a, b), to + half * Layout::channels);
  }
};

// For windows in a row, which goes down the image: rows enter one after another, and all windows that hold two rows
// share what comes of comparing them.
template <class T, int Size>
class ColorMedians {
  using Pixels = Colors<T>;
  using Sum = typename Pixels::Lane;
  static constexpr int N = Pixels::N, reach = Size - 1;

 public:
  static constexpr int capacity = (Size == 3 ? 256 : 128) / sizeof(Sum);

  // A row with the pixels of `count` windows takes the place of the first.
  template <class Layout>
  void enter(const T* pixels, int count) {
    constexpr int c = Layout::channels, half = Pixels::half;
    newest_ = (newest_ + 1) % Size;
    Row& row = rows_[newest_];
    const int end = count + reach;
    int i = 0;
    for (; i + half <= end; i += half)
      Pixels::template split<Layout>(pixels + i * c, row.two + reach + i, row.third + reach + i);
    if (i < end) {
      T rest[half * c];
      std::memcpy((void*)rest, (const void*)(pixels + i * c), (end - i) * c * sizeof(T));
      Pixels::template split<Layout>(rest, row.two + reach + i, row.third + reach + i);
    }
    for (int other = 0; other < Size; ++other)
      if (other != newest_) compare<false>(other, newest_, end);
    compare<true>(newest_, newest_, end);
  }

  // The medians of `count` windows.
  template <class Layout>
  [[gnu::flatten, gnu::noinline]] void choose(int count, T* dst) const {
    int i = 0;
    for (; i + N <= count; i += N) chooseAt(i).template join<Layout>(dst + i * Layout::channels);
    if (i == count) return;
    T rest[N * Layout::channels] = {};
    chooseAt(i).template join<Layout>(rest);
    for (int j = 0; i < count; ++i, j += Layout::channels)
      std::memcpy((void*)(dst + i * Layout::channels), (const void*)(rest + j), 3 * sizeof(T));
  }

 private:
  // With room for the pixels beside the windows, which are never looked at.
  static constexpr int width = capacity + 3 * reach + N;
  struct Row {
    Sum two[width], third[width];
  };

  VEK_INLINE static Pixels pixelsAt(const Row& row, int i) {
    return {load<N>(row.two + reach + i), load<N>(row.third + reach + i)};
  }

  VEK_INLINE Pixels chooseAt(int i) const {
    Lanes<Sum, N> least;
    Pixels median;
    VEK_UNROLL for (int j = 0, row = newest_; j < Size; ++j) {
      row = row + 1 == Size ? 0 : row + 1;
      const Row& pixels = rows_[row];
      const Sum* const sums = sums_[row][0][0] + i;
      VEK_UNROLL for (int column = 0; column < Size; ++column) {
        const Pixels next = pixelsAt(pixels, i + column);
        const auto of = [&](int other) { return load<N>(sums + (other * Size + column) * width + column); };
        auto sum = of(0);
        VEK_UNROLL for (int other = 1; other < Size; ++other) sum += of(other);
        if (j + column == 0) {
          least = sum, median = next;
          continue;
        }
        const auto smaller = min(sum, least);
        const auto isKept = smaller == least;
        median = {select(isKept, median.two, next.two), select(isKept, median.third, next.third)};
        least = smaller;
      }
    }
    return median;
  }

  VEK_INLINE static Lanes<Sum, N> sumOfPairs(Vector<Sum> x, int factor) {
    if constexpr (sizeof(T) == 1) return {(Vector<Sum>)_mm_maddubs_epi16((__m128i)x, _mm_set1_epi8((char)factor))};
    else return {(Vector<Sum>)_mm_madd_epi16((__m128i)x, _mm_set1_epi16((int16_t)factor))};
  }

  // sums_[a][b] and sums_[b][a].
  template <bool isSame>
  [[gnu::flatten, gnu::noinline]] void compare(int a, int b, int count) {
    const auto sumUp = [&](Sum (&to)[Size][width], int i, auto start, auto at) {
      Lanes<Sum, N> sums[Size];
      VEK_UNROLL for (auto& sum : sums) sum = start;
      VEK_UNROLL for (int d = -reach; d <= reach; ++d) {
        const auto x = at(d);
        VEK_UNROLL for (int column = 0; column < Size; ++column)
          if (-column <= d && d <= reach - column) sums[column] += x;
      }
      VEK_UNROLL for (int column = 0; column < Size; ++column) store(to[column] + i, sums[column]);
    };
    for (int i = 0; i < count; i += N) {
      const Pixels pixel = pixelsAt(rows_[a], i);
      auto start = broadcast<N>(Sum(0));
      if (isSame) start = start - sumOfPairs(pixel.two.v, Size * Size) - (pixel.third >> 1) * (Sum)(Size * Size);
      sumUp(sums_[a][b], i, start, [&](int d) {
        const Pixels other = pixelsAt(rows_[b], i + d);
        const auto larger = max(Lanes<T, 2 * N>{(Vector<T>)pixel.two.v}, Lanes<T, 2 * N>{(Vector<T>)other.two.v});
        const auto x = sumOfPairs((Vector<Sum>)larger.v, 2) + max(pixel.third, other.third);
        store(larger_[reach + d] + reach + i, x);
        return x;
      });
    }
    if (isSame) return;
    for (int i = 0; i < count; i += N)
      sumUp(sums_[b][a], i, broadcast<N>(Sum(0)), [&](int d) { return load<N>(larger_[reach - d] + reach + i + d); });
  }

  Row rows_[Size] = {};
  int newest_ = 0;
  // [reach + d][reach + i]: of pixel i of one row and pixel i + d of another.
  Sum larger_[2 * Size - 1][width] = {};
  // [a][b][column][i]: of pixel i of row a, in this column of a window, and the window's pixels of row b.
  Sum sums_[Size][Size][Size][width] = {};
};

template <class Layout, int Size, class T>
void filterColors(Image<const T> src, Image<T> dst, VekImageSize roi) {
  using Medians = ColorMedians<T, Size>;
  constexpr int reach = Size / 2;
  for (int32_t x = 0; x < roi.width; x += Medians::capacity) {
    const int count = std::min(Medians::capacity, roi.width - x);
    const ptrdiff_t first = (ptrdiff_t)x * Layout::channels;
    Medians medians;
    for (int32_t y = -reach; y < roi.height + reach; ++y) {
      medians.template enter<Layout>(src.row(y) + first - reach * Layout::channels, count);
      if (y >= reach) medians.template choose<Layout>(count, dst.row(y - reach) + first);
    }
  }
}

// --- Floats -------------------------------------------------------------------------------------------------------
// Each window has sums of its own, formed in one order: the pixels' differences are all that windows share.

template <int N>
VEK_INLINE Lanes<double, N> distance(const Lanes<float, N> (&a)[3], const Lanes<float, N> (&b)[3]) {
  return toDouble(magnitude(a[0] - b[0])) + toDouble(magnitude(a[1] - b[1])) + toDouble(magnitude(a[2] - b[2]));
}

// For up to `capacity` windows in a row, which goes down the image.
template <int Size>
class FloatColorMedians {
  static constexpr int reach = Size - 1;

 public:
  static constexpr int capacity = 32;

  // A row with the pixels of `count` windows takes the place of the first.
  void enter(const float* pixel, int channels, int count) {
    const int row = next_++ % Size;
    for (int i = 0; i < count + reach; ++i, pixel += channels)
      for (int c = 0; c < 3; ++c) rows_[row][c][reach + i] = loadOne(pixel + c);
    for (int32_t older = std::max(next_ - Size, 0); older < next_ - 1; ++older)
      compare<-reach>(older % Size, row, count + reach);
    compare<1>(row, row, count + reach);
  }

  // places[i] = which pixel of window i is the median, counted row by row.
  [[gnu::flatten, gnu::noinline]] void choose(int count, int32_t* places) const {
    const Distances* pairs[Size][Size];
    for (int a = 0; a < Size; ++a)
      for (int b = 0; b < Size; ++b)
        pairs[a][b] = &distances_[pairOf((next_ + a) % Size, (next_ + b) % Size)];
    for (int i = 0; i < count; i += 2) {
      Choice median = chooseInRow(0, pairs[0], i);
      VEK_UNROLL for (int row = 1; row < Size; ++row) median = better(median, chooseInRow(row, pairs[row], i));
      int64_t result[2];
      store(result, median.place);
      std::copy_n(result, 2, places + i);
    }
  }

 private:
  static constexpr int N = 4, width = capacity + reach + N;
  // [reach + d][i]: of pixel i of one row and pixel i + d of another that is not above it.
  using Distances = double[2 * Size - 1][width];

  static constexpr int pairOf(int a, int b) { return a > b ? a * (a + 1) / 2 + b : b * (b + 1) / 2 + a; }

  // Of two windows.
  struct Choice {
    Lanes<double, 2> sum;
    Lanes<int64_t, 2> place;
  };
  // Any number is less than a NaN.
  VEK_INLINE static Choice better(const Choice& first, const Choice& next) {
    const auto isKept = (first.sum <= next.sum) | (next.sum != next.sum);
    return {select(isKept, first.sum, next.sum), select(isKept, first.place, next.place)};
  }

  // The best in a row of both windows, whose pixels are compared with those of each row. Order matters.
  VEK_INLINE static Choice chooseInRow(int row, const Distances* const* with, int i) {
    Lanes<double, 2> sums[Size] = {};
    // Between two columns: from the pixel that comes first, row by row, to the other.
    const auto add = [&](int column, int other, int first, int next) __attribute__((always_inline)) {
      sums[column] += load<2>((*with[other])[reach + next - first] + i + first);
    };
    for (int other = 0; other < row; ++other)
      VEK_UNROLL for (int j = 0; j < Size; ++j)
        VEK_UNROLL for (int column = 0; column < Size; ++column) add(column, other, j, column);
    VEK_UNROLL for (int j = 0; j < Size; ++j)
      VEK_UNROLL for (int column = 0; column < Size; ++column)
        if (j != column) add(column, row, std::min(j, column), std::max(j, column));
    for (int other = row + 1; other < Size; ++other)
      VEK_UNROLL for (int j = 0; j < Size; ++j)
        VEK_UNROLL for (int column = 0; column < Size; ++column) add(column, other, column, j);
    const auto at = [&](int column) __attribute__((always_inline)) {
      return Choice{sums[column], broadcast<2>(int64_t(row * Size + column))};
    };
    Choice best = better(at(0), at(1));
    if constexpr (Size == 3) return better(best, at(2));
    else return better(better(best, better(at(2), at(3))), at(4));
  }

  // Pixels of one row with those of another from `first` columns farther on.
  template <int first>
  [[gnu::flatten, gnu::noinline]] void compare(int row, int other, int count) {
    Distances& distances = distances_[pairOf(row, other)];
    const auto get = [](const Row& row, int i, Lanes<float, N> (&pixel)[3]) __attribute__((always_inline)) {
      VEK_UNROLL for (int c = 0; c < 3; ++c) pixel[c] = load<N>(row[c] + reach + i);
    };
    for (int i = 0; i < count; i += N) {
      Lanes<float, N> a[3], b[3];
      get(rows_[row], i, a);
      for (int d = first; d <= reach; ++d) {
        get(rows_[other], i + d, b);
        store(distances[reach + d] + i, distance(a, b));
      }
    }
  }

  // With room for the pixels beside the windows, which are never looked at.
  using Row = float[3][width + 2 * reach];
  Row rows_[Size] = {};
  int32_t next_ = 0;  // row y is rows_[y % Size]
  Distances distances_[Size * (Size + 1) / 2];
};

template <class Layout, int Size>
void filterColors(Image<const float> src, Image<float> dst, VekImageSize roi) {
  using Medians = FloatColorMedians<Size>;
  constexpr int channels = Layout::channels, reach = Size / 2;
  for (int32_t x = 0; x < roi.width; x += Medians::capacity) {
    const int count = std::min(Medians::capacity, roi.width - x);
    const Image<const float> first = src.from(x - reach, -reach, channels);
    Medians medians;
    for (int32_t y = 0; y < roi.height + 2 * reach; ++y) {
      medians.enter(first.row(y), channels, count);
      const int32_t top = y - 2 * reach;
      if (top < 0) continue;
      int32_t places[Medians::capacity];
      medians.choose(count, places);
      for (int i = 0; i < count; ++i) {
        const float* const median = first.row(top + places[i] / Size) + (ptrdiff_t)(i + places[i] % Size) * channels;
        std::memcpy((void*)(dst.row(top) + (ptrdiff_t)(x + i) * channels), (const void*)median, 3 * sizeof(float));
      }
    }
  }
}

template <class Layout, class T>
VekStatus filterMedianColor(Layout, Image<const T> src, Image<T> dst, VekImageSize roi, VekFixedMask mask) {
  if (Check check = Check()
                        .pointers(src.data, dst.data)
                        .size(roi)
                        .strides(src.stride, dst.stride)
                        .require(mask == vekMask3x3 || mask == vekMask5x5, vekStatusInvalidMask))
    return check;
  if (mask == vekMask3x3) filterColors<Layout, 3>(src, dst, roi);
  else filterColors<Layout, 5>(src, dst, roi);
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define MEDIAN_COLOR(type, layout)                                                                     \
  VEK_IMAGE_TO_IMAGE(vekiFilterMedianColor_##type##_##layout##R, Element##type, Element##type, layout, \
                     filterMedianColor, (VekFixedMask, mask))
MEDIAN_COLOR(8u, C3)
MEDIAN_COLOR(8u, AC4)
MEDIAN_COLOR(16s, C3)
MEDIAN_COLOR(16s, AC4)
MEDIAN_COLOR(32f, C3)
MEDIAN_COLOR(32f, AC4)
