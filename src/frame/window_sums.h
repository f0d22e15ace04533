// Sums of `width` neighbouring pixels of a row, channel by channel, at a cost that does not grow with the width.
//
// Integers are summed exactly, modulo the range of the sums. Floats are summed as doubles and only ever added: nothing
// of a large value, an infinity or a NaN stays behind where the window has left it.
//
// Everything works on whole registers: up to 16 bytes beyond the end of a row are read, or 4 doubles, and of its sums
// written. Of integers, the pixel before the row is read as well. No sum of a window shows what is read there, but
// floats are added up: they have to be numbers, or exceptions hidden.
#pragma once

#include <algorithm>
#include <numeric>
#include <utility>

#include "frame/image.h"
#include "frame/lanes.h"
#include "frame/spec.h"

namespace vek {

// A register of sums holds this many.
template <class Sum>
inline constexpr int sumLanes = 16 / sizeof(Sum);

template <int N, class T>
VEK_INLINE Lanes<double, N> loadDoubles(const T* from) {
  if constexpr (std::is_same_v<T, double>) return load<N>(from);
  else if constexpr (!std::is_integral_v<T>) return toDouble(load<N>(from));
  else if constexpr (N == 4) return toDouble(bitsAs<int32_t>(widen32(load<4>(from))));
  else return loadDoubles<4>(from).lo;
}

// A register of elements, in the type of their sums.
template <class Sum, class T>
VEK_INLINE Lanes<Sum, sumLanes<Sum>> loadAs(const T* from) {
  if constexpr (std::is_same_v<Sum, T>) return load<sumLanes<Sum>>(from);
  else if constexpr (std::is_floating_point_v<Sum>) return loadDoubles<2>(from);
  else if constexpr (sizeof(Sum) == 2 * sizeof(T)) return bitsAs<Sum>(widen(load<sumLanes<Sum>>(from)));
  else return bitsAs<Sum>(widen32(load<sumLanes<Sum>>(from)));
}

// A few pixels: one addition for each.
template <int Width, int Channels, class Sum, class T>
void sumFew(const T* row, Sum* sums, size_t n) {
  const auto sumAt = [row]<int... j>(size_t i, std::integer_sequence<int, j...>) {
    return (loadAs<Sum>(row + i + j * Channels) + ...);
  };
#pragma GCC unroll 2
  for (size_t i = 0; i < n; i += sumLanes<Sum>) store(sums + i, sumAt(i, std::make_integer_sequence<int, Width>()));
}

// A few pixels of floats. A conversion costs as much as an addition, so they stay in registers, converted, while they
// are under the window. A register begins with the same channel as the one a step before it: the row is passed once for
// each register in a step.
template <int Width, int Channels>
  requires(Width > 1)
void sumFew(const float* row, double* sums, size_t n) {
  constexpr int step = std::lcm(2, Channels), pixels = step / Channels;
  const auto at = [row](size_t i) { return loadDoubles<2>(row + i); };
  for (size_t first = 0; first < step; first += 2) {
    Lanes<double, 2> under[Width];
    VEK_UNROLL for (int j = pixels; j < Width; ++j) under[j] = at(first + (j - pixels) * Channels);
#pragma GCC unroll 4  // so few instructions take longer where they lie across cache lines
    for (size_t i = first; i < n; i += step) {
      VEK_UNROLL for (int j = pixels; j < Width; ++j) under[j - pixels] = under[j];
      auto sum = under[Width - 1] = at(i + (Width - 1) * Channels);
      if constexpr (Channels == 1 && Width % 2 == 1)  // between two that are there
        under[Width - 2] = {_mm_shuffle_pd(under[Width - 3].v, sum.v, 1)};
      else if constexpr (pixels == 2)
        under[Width - 2] = at(i + (Width - 2) * Channels);
      VEK_UNROLL for (int j = Width - 2; j >= 0; --j) sum += under[j];
      store(sums + i, sum);
    }
  }
}

// Any number of integers. From one pixel to the next the window gains one and loses one; these differences are added up
// within a register, and go onto the sum at the last pixel before it. The pixel before the row is read as well, but
// cancels out.
template <int Channels, class Sum, class T>
void sumMany(const T* row, Sum* sums, size_t n, int width) {
  constexpr int N = sumLanes<Sum>;
  const T* const entering = row + (ptrdiff_t)(width - 1) * Channels;
  const T* const leaving = row - Channels;

  // Where the bytes of a register's first pixel are, over and over, and those of its last one.
  constexpr int pixelSize = Channels * sizeof(Sum);
  Vector<int8_t> firstPixel;
  VEK_UNROLL for (int i = 0; i < 16; ++i) firstPixel[i] = (int8_t)(i % pixelSize);
  const auto lastPixel = firstPixel + (int8_t)(16 - pixelSize);

  Lanes<Sum, N> previous = {};
  for (const T* p = leaving; p < entering; p += Channels) previous += loadAs<Sum>(p);
  previous = shuffleBytes(previous, firstPixel);
  const auto addShifted = []<int lanes>(auto& x, std::integral_constant<int, lanes>) {
    if constexpr (lanes < N) x.v += (Vector<Sum>)_mm_slli_si128((__m128i)x.v, lanes * sizeof(Sum));
  };
#pragma GCC unroll 2
  for (size_t i = 0; i < n; i += N) {
    auto sum = loadAs<Sum>(entering + i) - loadAs<Sum>(leaving + i);
    addShifted(sum, std::integral_constant<int, Channels>());
    addShifted(sum, std::integral_constant<int, 2 * Channels>());
    addShifted(sum, std::integral_constant<int, 4 * Channels>());
    store(sums + i, sum + previous);
    // Where the next register begins with the same channel, it waits for a single addition.
    if constexpr (N % Channels == 0) previous += shuffleBytes(sum, lastPixel);
    else previous = shuffleBytes(sum + previous, lastPixel);
  }
}

// A window of floats is the end of one block of the row and the beginning of the next. A block has so many pixels. Rows
// may be cut between blocks: their sums stay the same to the last bit.
constexpr int32_t pixelsInBlock(int channels, int32_t width) {
  return channels == 1 && width > 1 ? width & ~1 : width;
}

// Any number of floats, from 2 on. They are taken in steps of one pixel, or of two where these have one channel.
template <int Channels, class T>
void sumMany(const T* row, double* sums, size_t n, int width) {
  constexpr int pixels = Channels == 1 ? 2 : 1, N = Channels <= 2 ? 2 : 4;
  constexpr size_t step = pixels * Channels;
  const size_t block = pixelsInBlock(Channels, width) * Channels;
  const auto at = [row](size_t i) { return loadDoubles<N>(row + i); };
  // The second pixel lies between registers that are there: a conversion costs as much as an addition.
  const auto sumOfStep = [](const Lanes<double, N>& first, [[maybe_unused]] const Lanes<double, N>& following) {
    if constexpr (pixels == 2) return first + Lanes<double, N>{_mm_shuffle_pd(first.v, following.v, 1)};
    else return first;
  };
  const auto sumsAt = [sums](size_t i) {
    if constexpr (Channels == 3) return Lanes<double, N>{load<2>(sums + i), {_mm_load_sd(sums + i + 2)}};
    else return load<N>(sums + i);
  };
  const auto put = [sums](size_t i, const Lanes<double, N>& sum) {
    if constexpr (Channels == 3) {
      store(sums + i, sum.lo);
      store(sums + i + 2, Lanes<double, 1>{sum.hi.v});
    } else {
      store(sums + i, sum);
    }
  };

  for (size_t begin = 0; begin < n; begin += block) {
    Lanes<double, N> end = {};
    size_t i = begin + block;
    auto following = at(i);
    const auto addStep = [&] {
      i -= step;
      const auto first = at(i);
      end += sumOfStep(first, following);
      following = first;
    };
    while (i >= n + step) addStep();  // where no window begins
#pragma GCC unroll 2
    while (i > begin) {
      addStep();
      put(i, end);
    }
  }
  const auto addBeginnings = [=](auto oneMore) {
    [[maybe_unused]] auto following = at(block);
    for (size_t begin = 0; begin < n; begin += block) {
      const size_t end = std::min(begin + block, n);
      Lanes<double, N> beginning = {};
#pragma GCC unroll 2
      for (size_t i = begin; i < end; i += step) {
        const auto next = pixels == 2 ? following : at(i + block);
        auto sum = sumsAt(i) + beginning;
        if constexpr (oneMore) sum += next;
        put(i, sum);
        if constexpr (pixels == 2) following = at(i + block + step);
        beginning += sumOfStep(next, following);
      }
    }
  };
  if (width % pixels) addBeginnings(std::true_type());
  else addBeginnings(std::false_type());
}

template <int Channels, class Sum, class T>
void sumWindows(const T* row, Sum* sums, size_t n, int width) {
  // Sums as wide as these are for masks so large that few windows are narrow.
  constexpr bool seldomNarrow = sizeof(Sum) > 2 * sizeof(T);
  if constexpr (!seldomNarrow) {
    switch (width) {
      case 2: return sumFew<2, Channels>(row, sums, n);
      case 3: return sumFew<3, Channels>(row, sums, n);
      case 4: return sumFew<4, Channels>(row, sums, n);
      case 5: return sumFew<5, Channels>(row, sums, n);
    }
  }
  if (width == 1) sumFew<1, Channels>(row, sums, n);
  else sumMany<Channels>(row, sums, n, width);
}

// --- Over the height of a window. Rows of sums begin at multiples of 16 bytes. ----------------------------------

// The window gains a row and loses one. Its totals are asked for by up to so many at a time.
inline constexpr int mostTotals = 16;

template <class Sum, class Total>
struct SlidingSum {
  Total* total;
  const Sum *entering, *leaving;

  // N totals from element i on, which are moved on by this: once for each element.
  template <int N>
  VEK_INLINE auto at(size_t i) const {
    static_assert(N <= mostTotals);
    const auto change = loadAligned<N>(entering + i) - loadAligned<N>(leaving + i);
    auto sum = loadAligned<N>(total + i);
    if constexpr (std::is_floating_point_v<Total>) sum += toDouble(change);
    else if constexpr (sizeof(Total) == sizeof(Sum)) sum += change;
    else sum += widen(bitsAs<SignedOf<Sum>>(change));
    store(total + i, sum);
    return sum;
  }
  void moveOn(size_t n) const {
    for (size_t i = 0; i < n; i += sumLanes<Sum>) at<sumLanes<Sum>>(i);
  }
};

// The rows of sums under a window, and their totals, of integers: all is exact. A total may need a wider type than the
// sums of a row; then changes from one row to another must fit theirs, with the sign.
template <class Sum, class Total>
class SlidingRows {
 public:
  // Takes memory for height + 1 rows of n sums, in whole registers, and one of totals.
  SlidingRows(WorkBuffer& memory, size_t n, int32_t height)
      : pitch_(padded(n, sumLanes<Sum>)), height_(height), places_(memory.take<Sum>((height + 1) * pitch_, 16)),
        total_(memory.take<Total>(padded(n, mostTotals), 16)) {
    std::fill_n(places_, (height + 1) * pitch_, Sum(0));
    std::fill_n(total_, padded(n, mostTotals), Total(0));
  }

  // Where the sums of the next row go. The oldest row is still there.
  Sum* next() const { return places_ + place_ * pitch_; }
  // Once they are there: the step to the window that ends with this row.
  SlidingSum<Sum, Total> slide() {
    const Sum* const entering = next();
    place_ = place_ == height_ ? 0 : place_ + 1;
    return {total_, entering, next()};
  }

 private:
  size_t pitch_;
  int32_t height_, place_ = 0;
  Sum* places_;
  Total* total_;
};

}  // namespace vek
