/*
 * Adds up the products under the windows of a general filter's kernel, for one row of windows per
 * call. The float kinds keep to fixed orders of addition, because rounding makes the result depend
 * on them. The integer kinds choose a function by the kernel's width, which goes through the
 * windows in blocks of whole registers and lets sumPairs() walk down the prepared rows. DoubleSums
 * instead adds small groups of products in 32 bits and collects them as doubles. Since blocks are
 * whole, sums need room beyond n; only ByteSums::filter cuts its last block.
 */
#include "filter/general_sums.h"

#include <algorithm>
#include <cstdlib>

#include "filter/general_products.h"
#include "frame/accurate_sums.h"
#include "frame/rows.h"

namespace vek {

// --- Sums of floats ---------------------------------------------------------------------------------------------

namespace {

// How products join a sum: from left to right; or the first three of five are added up before.
template <int Columns>
struct FromLeft {
  VEK_INLINE auto operator()(auto a, auto p) const {
    auto sum = a + p(0);
    VEK_UNROLL for (int c = 1; c < Columns; ++c) sum += p(c);
    return sum;
  }
};
// Float addition is not associative, so the order shows: with a = 16777216 and products 1, 1, 1,
// 0, 0, FromLeft gives 16777216, as each single 1 is rounded away, but 3 added at once gives
// 16777220.
struct ThreeBefore {
  VEK_INLINE auto operator()(auto a, auto p) const { return a + (p(0) + p(1) + p(2)) + p(3) + p(4); }
};

// Cuts each row of the kernel into blocks of four columns and a rest, except that five left over
// go together: width 13 gives 4, 4, 5 and width 7 gives 4, 3. Each block continues the sums of the
// one before.
template <int Channels>
void sumFromLeft(const KernelWindows& windows, int32_t firstPaired, int32_t endPaired, size_t n, float* sums) {
  constexpr decltype(&addColumns<Channels, 1, FromLeft<1>>) add[] = {
      nullptr, addColumns<Channels, 1, FromLeft<1>>, addColumns<Channels, 2, FromLeft<2>>,
      addColumns<Channels, 3, FromLeft<3>>, addColumns<Channels, 4, FromLeft<4>>, addColumns<Channels, 5, FromLeft<5>>};
  const VekImageSize size = windows.kernel.size;
  const auto* weights = weightsOf(windows.kernel);
  const float* samples = windows.from<float>(0);
  const float* earlier = nullptr;
  Totals<windowsAtOnce> totals;
  for (int32_t r = 0; r < size.height; ++r, weights += size.width, samples = windows.rows.below(samples, 1))
    for (int32_t c = 0, columns; c < size.width; c += columns, earlier = sums) {
      const int32_t left = size.width - c;
      columns = left == 5 ? 5 : std::min(left, 4);
      // A null `earlier` means that the block continues no sums. That holds for the first block,
      // and again whenever take() returns true, so finish() has to follow the last block.
      if (totals.take(columns, sums, n)) earlier = nullptr;
      const bool arePaired = left == 5 && firstPaired <= r && r < endPaired;
      const auto addNext = arePaired ? addColumns<Channels, 5, ThreeBefore> : add[columns];
      addNext(weights + c, samples + c * Channels, Channels, earlier, sums, n);
    }
  totals.finish(sums, n);
}

}  // namespace

void FloatSums::sum(const KernelWindows& windows, size_t n, float* sums) {
  const VekImageSize size = windows.kernel.size;
  if (size.width <= 2 && areaOf(size) <= mostAdditions)
    return addInTurn({size, weightsOf(windows.kernel), size.width, windows.from<float>(0), windows.rows,
                      windows.channels}, nullptr, padded(n, 4), sums, sums);
  // Even places open a pair of rows of windows and odd ones close it. A last row at an even place
  // has no partner, and adds everything from left to right.
  const bool isSecond = windows.place % 2 != 0, isAlone = !isSecond && windows.place == windows.places - 1;
  const bool hasPairs = size.width % 4 == 1 && !isAlone;
  // The range covers the rows of samples that both windows of a pair share. With height 3 they are
  // kernel rows 1 and 2 for the first window, 0 and 1 for the second. An end of 0 leaves the range
  // empty.
  const int32_t firstPaired = isSecond ? 0 : 1, endPaired = hasPairs ? size.height - isSecond : 0;
  const auto sum = windows.channels == 1 ? sumFromLeft<1> : windows.channels == 3 ? sumFromLeft<3> : sumFromLeft<4>;
  sum(windows, firstPaired, endPaired, padded(n, 4), sums);
}

template <int Block>
void TreeSums<Block>::sum(const KernelWindows& windows, size_t n, float* sums) {
  const GeneralKernel& kernel = windows.kernel;
  const auto [width, height] = kernel.size;
  const int32_t blocks = width / Block * Block, channels = windows.channels;
  for (size_t i = 0; i < n; i += 4) {
    auto sum = broadcast<4>(0.0f);
    const Weight* weights = weightsOf(kernel);
    const float* samples = windows.from<float>(i);
    for (int32_t r = 0; r < height; ++r, weights += width, samples = windows.rows.below(samples, 1)) {
      const auto product = [=](int32_t c) { return load<4>(samples + (ptrdiff_t)c * channels) * weights[c]; };
      // Only place(0) carries on the sum of the rows above, so that it enters the tree once. With
      // blocks of 4 and width 10, place(0) is sum + p0 + p4 and place(1) is p1 + p5; p8 and p9
      // follow one by one after the tree.
      const auto place = [&](int32_t begin) {
        auto ofPlace = begin == 0 ? sum : broadcast<4>(0.0f);
        for (int32_t c = begin; c < blocks; c += Block) ofPlace += product(c);
        return ofPlace;
      };
      if (blocks > 0) {
        // The brackets are part of the result: regrouped, the sums could round differently.
        if constexpr (Block == 4) sum = (place(0) + place(2)) + (place(1) + place(3));
        else sum = ((place(0) + place(4)) + (place(2) + place(6))) + ((place(1) + place(5)) + (place(3) + place(7)));
      }
      for (int32_t c = blocks; c < width; ++c) sum += product(c);
    }
    store(sums + i, sum);
  }
}
// The member's body is not in the header, so other files can link only to the block sizes
// instantiated here.
template struct TreeSums<4>;
template struct TreeSums<8>;

// --- Sums of integers -------------------------------------------------------------------------------------------

namespace {

// Two products and their sum in each lane of 32 bits, or of 16 bits for bytes.
VEK_INLINE Lanes<int32_t, 4> multiplyPairs(const Lanes<int32_t, 4>& samples, __m128i pairs) {
  return {(Vector<int32_t>)_mm_madd_epi16((__m128i)samples.v, pairs)};
}
// The instruction takes unsigned bytes first and signed ones second, so the operands cannot be
// exchanged. It saturates at 32767, which ByteSums::hold() rules out: a pair of coefficients is at
// most 128, and 255 * 128 = 32640.
VEK_INLINE Lanes<uint16_t, 8> multiplyPairs(const Lanes<uint16_t, 8>& samples, __m128i pairs) {
  return {(Vector<uint16_t>)_mm_maddubs_epi16((__m128i)samples.v, pairs)};
}
VEK_INLINE Lanes<int16_t, 8> multiplyPairs(const Lanes<int16_t, 8>& samples, __m128i pairs) {
  return {(Vector<int16_t>)_mm_maddubs_epi16((__m128i)samples.v, pairs)};
}

// One register after another: there are too few to load all at once.
template <class Sum, int N>
VEK_INLINE void addPairs(Lanes<Sum, N>& sum, const Sum* samples, __m128i pairs) {
  if constexpr (oneRegister<Sum, N>) {
    sum += multiplyPairs(load<N>(samples), pairs);
    asm("" : "+x"(sum.v));  // sums would be regrouped, and then run out of registers
  } else {
    // Splits the lanes until one register is left. A pair of samples is as wide as its sum, so the
    // upper half starts N / 2 elements on.
    addPairs(sum.lo, samples, pairs);
    addPairs(sum.hi, samples + N / 2, pairs);
  }
}

// N sums from window i on, best four registers. Were they returned, they would live in memory. `Width` is the kernel's,
// or 0 for any.
template <class Sum, int N, int Width>
VEK_INLINE void sumPairs(const KernelWindows& windows, size_t i, Lanes<Sum, N>& sum) {
  const GeneralKernel& kernel = windows.kernel;
  const int32_t width = Width > 0 ? Width : kernel.size.width, height = kernel.size.height;
  const ptrdiff_t channels = windows.channels;
  const auto* pairs = reinterpret_cast<const __m128i*>(kernel.pairs.in(kernel));
  const Sum* row = windows.from<Sum>(i);
  // A prepared row joins a row with the one above it. Height 4 takes prepared rows 1 and 3, which
  // hold rows 0 to 3. Height 3 takes 0 and 2, which hold rows -1 to 2, so `pairs` must give row -1
  // no weight.
  if (height % 2 == 0) row = windows.rows.below(row, 1);
  sum = broadcast<N>((Sum)kernel.start);
  for (int32_t r = 0; r < height; r += 2) {
    if constexpr (Width > 0) {
      VEK_UNROLL for (int32_t c = 0; c < Width; ++c) addPairs(sum, row + c * channels, pairs[c]);
    } else {
      const Sum* sample = row;
#pragma GCC unroll 2
      for (int32_t c = 0; c < width; ++c, sample += channels) addPairs(sum, sample, pairs[c]);
    }
    pairs += width;
    row = windows.rows.below(row, 2);
  }
}

// Functions of their own for each width: inlined into one, they would keep their sums in memory.
template <class Sum, int Width>
[[gnu::noinline]] void sumIntegers(const KernelWindows& windows, size_t n, int32_t* sums) {
  // 32 windows for sums of 16 bits, 16 for those of 32. Both reading and writing go on to a
  // multiple of that.
  constexpr int N = 64 / sizeof(Sum);
  for (size_t i = 0; i < n; i += N) {
    Lanes<Sum, N> sum;
    sumPairs<Sum, N, Width>(windows, i, sum);
    if constexpr (sizeof(Sum) == 2) store(sums + i, bitsAs<int32_t>(widen(sum)));
    else store(sums + i, sum);
  }
}
template <class Sum>
constexpr auto sumIntegersFor(int32_t width) {
  return width == 3 ? sumIntegers<Sum, 3> : width == 5 ? sumIntegers<Sum, 5> : sumIntegers<Sum, 0>;
}

template <class Sum, int Width>
[[gnu::noinline]] void filterIntegers(const KernelWindows& windows, size_t n, uint8_t* dst) {
  // Halves can go to even: with a shift of 2, a sum of 6 becomes (6 + 1 + 1) >> 2 = 2, and 10
  // becomes (10 + 1) >> 2 = 2.
  const ShiftSums<Sum> quotient(windows.kernel);
  for (size_t i = 0; i < n; i += 32) {
    Lanes<Sum, 32> sum;
    sumPairs<Sum, 32, Width>(windows, i, sum);
    const auto pixels = narrow<uint8_t>(quotient(sum));
    if (i + 32 <= n) {
      store(dst + i, pixels);
    } else {
      // With n = 40, the second block has 32 pixels of which 8 are wanted; the detour keeps the
      // other 24 out of dst.
      uint8_t last[32];
      store(last, pixels);
      std::copy_n(last, n - i, dst + i);
    }
  }
}

}  // namespace

// Right only for kernels that hold() accepts: unsigned lanes then reach 255 * 256 = 65280 at most,
// signed ones 255 * 127 = 32385.
template <class Lane>
void ByteSums<Lane>::sum(const KernelWindows& windows, size_t n, int32_t* sums) {
  sumIntegersFor<Lane>(windows.kernel.size.width)(windows, n, sums);
}
template <class Lane>
void ByteSums<Lane>::filter(const KernelWindows& windows, size_t n, uint8_t* dst) {
  const int32_t width = windows.kernel.size.width;
  const auto filter = width == 3   ? filterIntegers<Lane, 3>
                      : width == 5 ? filterIntegers<Lane, 5>
                                   : filterIntegers<Lane, 0>;
  filter(windows, n, dst);
}
template struct ByteSums<int16_t>;
template struct ByteSums<uint16_t>;

void WordSums::sum(const KernelWindows& windows, size_t n, int32_t* sums) {
  sumIntegersFor<int32_t>(windows.kernel.size.width)(windows, n, sums);
}

namespace {

template <int N>
VEK_INLINE void addTo(double* sums, const Lanes<int32_t, N>& x) {
  if constexpr (N == 4) store(sums, load<4>(sums) + toDouble(x));
  else addTo(sums, x.lo), addTo(sums + N / 2, x.hi);
}

// Adds the products of some neighbours in a row, whose sums fit 32 bits.
[[gnu::noinline]] void addExact(const __m128i* pairs, int32_t columns, const int32_t* samples, ptrdiff_t channels,
                                size_t n, double* sums) {
  for (size_t i = 0; i < n; i += 16) {
    auto sum = broadcast<16>(0);
    const int32_t* sample = samples + i;
    for (int32_t c = 0; c < columns; ++c, sample += channels) addPairs(sum, sample, pairs[c]);
    addTo(sums + i, sum);
  }
}

}  // namespace

void DoubleSums::sum(const KernelWindows& windows, size_t n, double* sums) {
  const GeneralKernel& kernel = windows.kernel;
  const int32_t width = kernel.size.width;
  const auto* pairs = reinterpret_cast<const __m128i*>(kernel.pairs.in(kernel));
  const int32_t* row = windows.from<int32_t>(0);
  // The padding has to be zero as well, because addExact() adds to whole blocks of 16 sums.
  std::fill_n(sums, padded(n, 16), 0.0);
  for (int32_t r = 0; r < kernel.size.height; ++r, pairs += width, row = windows.rows.below(row, 1))
    for (int32_t c = 0, end; c < width; c = end) {
      // The upper 16 bits of a pair are the coefficient of the row itself, as WordSums::pair()
      // puts it there; the shift keeps its sign.
      const auto magnitude = [=](int32_t c) { return std::abs(_mm_cvtsi128_si32(pairs[c]) >> 16); };
      int32_t sum = magnitude(c);
      // Prepared samples are at most 32768 without their sign, and 65535 * 32768 = 2147450880
      // still fits 32 bits. Magnitudes 30000, 30000, 10000 make two groups, since all three come
      // to 70000. A group has at least one column, so the loop always advances.
      for (end = c + 1; end < width && sum + magnitude(end) <= UINT16_MAX; ++end) sum += magnitude(end);
      addExact(pairs + c, end - c, row + (ptrdiff_t)c * windows.channels, windows.channels, n, sums);
    }
}

}  // namespace vek
