// The sums under the general filter's windows in images of integers. There are several kinds, each described by one
// struct; a filter is a template on it:
//
//   sampleSize           images of elements up to this size are served
//   hold(facts)          whether no sum of such a kernel overflows
//   rowsAtOnce, pair     how many rows of the kernel go together, and 4 bytes with the coefficients of their neighbours
//   element              lanes of a prepared row from a row and the one above it: made once for all windows over them
//   Sum, sum             sums[i] = the sum under window i of n, which a quotient or a conversion makes a pixel. Up to
//                        31 more are written, to a multiple of 32 at most, and their windows read.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <iterator>

#include "filter/general_kernel.h"
#include "filter/general_rows.h"
#include "frame/lanes.h"

namespace vek {

// So many windows at a time: as many as whole registers hold.
inline constexpr size_t windowsAtOnce = 1024;

// The windows of a row of pixels, over prepared rows.
struct KernelWindows {
  const GeneralKernel& kernel;
  KernelRows rows;
  const uint8_t* first;   // sample under the first window
  int32_t channels;       // neighbours in a row are so many elements apart
  int32_t place, places;  // which row it is in its part of the image, and of how many

  template <class T>
  const T* from(size_t window) const { return reinterpret_cast<const T*>(first) + window; }
};

// --- Integers ---------------------------------------------------------------------------------------------------

// What decides which kinds hold the sums of a kernel of integers.
struct KernelFacts {
  VekElementType type;
  int64_t sum, sumOfMagnitudes;  // of all coefficients
  int32_t largest, largestPair;  // without signs; a pair are neighbours in a column
  int32_t count, shift;
};

constexpr int32_t largestSample(VekElementType type) {
  return type == vekElement8u ? 255 : type == vekElement16u ? 65535 : 32768;
}

// Products of bytes in 16 bits: signed, or unsigned where no coefficient is negative. What rounds them has room.
template <class Lane>
struct ByteSums {
  using Element = uint16_t;
  using Sum = int32_t;
  static constexpr int32_t sampleSize = 1;
  static constexpr int32_t rowsAtOnce = 2;

  static bool hold(const KernelFacts& k) {
    if (std::is_signed_v<Lane>) return k.sumOfMagnitudes <= 127;
    return k.sum == k.sumOfMagnitudes && k.sum <= 256 && k.largest <= 127 && k.largestPair <= 128;
  }
  static uint32_t pair(int32_t above, int32_t k) { return (uint8_t)above * 0x10001u + (uint8_t)k * 0x1000100u; }
  VEK_INLINE static auto element(const auto& above, const auto& x) { return joined(above, x); }
  static void sum(const KernelWindows& windows, size_t n, int32_t* sums);
  // The same, divided by a power of two up to 256. Only n pixels are written.
  static void filter(const KernelWindows& windows, size_t n, uint8_t* dst);
};

// Sums over a power of two as pixels. How those below 0 are rounded does not show.
template <class Sum>
struct ShiftSums {
  ShiftCount count;
  Lanes<Sum, 8> always, ifOdd;

  explicit ShiftSums(const GeneralKernel& kernel) : count(kernel.shift) {
    const int32_t half = (1 << kernel.shift) / 2;
    const bool toEven = kernel.rounding == vekRoundNearestEven && kernel.shift > 0;
    always = broadcast<8>((Sum)(toEven ? half - 1 : kernel.rounding == vekRoundHalfAway ? half : 0));
    ifOdd = broadcast<8>((Sum)toEven);
  }
  template <int N>
  VEK_INLINE Lanes<Sum, N> operator()(const Lanes<Sum, N>& x) const {
    if constexpr (N > 8) return {(*this)(x.lo), (*this)(x.hi)};
    else return (x + always + ((x >> count) & ifOdd)) >> count;
  }
};

// Products of 16-bit integers in 32 bits. Those of 16u are less by 32768, for which the kernel's `start` makes up.
struct WordSums {
  using Element = uint32_t;
  using Sum = int32_t;
  static constexpr int32_t sampleSize = 2;
  static constexpr int32_t rowsAtOnce = 2;

  static bool hold(const KernelFacts& k) { return k.sumOfMagnitudes * largestSample(k.type) <= INT32_MAX; }
  static uint32_t pair(int32_t above, int32_t k) { return (uint16_t)above + (uint32_t)(uint16_t)k * 0x10000u; }
  template <class T, int N>
  VEK_INLINE static auto element(const Lanes<T, N>& above, const Lanes<T, N>& x) {
    if constexpr (sizeof(T) == 1) return joined(widen(above), widen(x));
    else if constexpr (std::is_unsigned_v<T>) return joined(above ^ 0x8000, x ^ 0x8000);
    else return joined(bitsAs<uint16_t>(above), bitsAs<uint16_t>(x));
  }
  static void sum(const KernelWindows& windows, size_t n, int32_t* sums);
};

// The same products one by one, where 32 bits do not hold their sum, but only those of some neighbours.
struct DoubleSums : WordSums {
  using Sum = double;
  static constexpr int32_t rowsAtOnce = 1;

  static bool hold(const KernelFacts&) { return true; }
  static void sum(const KernelWindows& windows, size_t n, double* sums);
};

// The sums of 3, 5, 7 or 9 products over a power of two, in lanes of this type. They need no prepared rows
// (general_few.cpp), and have their coefficients as one column.
template <class L>
struct FewSums : std::conditional_t<sizeof(L) == 2, ByteSums<L>, WordSums> {
  using Lane = L;
  static constexpr int32_t mostCoefficients = 9;

  static bool hold(const KernelFacts& k) {
    if (k.count % 2 == 0 || k.count < 3 || k.count > mostCoefficients || k.shift < 0) return false;
    if constexpr (sizeof(L) == 2) return ByteSums<L>::hold(k) && k.largest <= 64 && k.shift <= 8;
    else return k.sumOfMagnitudes * largestSample(k.type) < 1 << 24;  // as floats hold them
  }
};

// The kinds for kernels of integers, the fastest first. A kernel keeps the number of the first one that holds its sums.
template <class... Kinds>
struct KindsOfSums {
  static int32_t choose(const KernelFacts& k) {
    const bool hold[] = {elementSize(k.type) <= Kinds::sampleSize && Kinds::hold(k)...};
    return (int32_t)(std::find(std::begin(hold), std::end(hold), true) - hold);
  }
  // f(kind) for the one with this number.
  static void visit(int32_t number, auto f) {
    int32_t i = 0;
    ((i++ == number ? f(Kinds()) : void()), ...);
  }
};
using IntegerSums = KindsOfSums<FewSums<int16_t>, FewSums<uint16_t>, ByteSums<int16_t>, ByteSums<uint16_t>,
                                FewSums<int32_t>, WordSums, DoubleSums>;

// --- Floats, for images of integers -----------------------------------------------------------------------------

// From left to right, row after row. Rows of windows come in pairs, whose first and last rows of the kernel stand
// alone; kernels of width 5, 9, 13, ... add the last five products of the others another way.
struct FloatSums {
  using Element = float;
  using Sum = float;
  static constexpr int32_t sampleSize = 2;

  VEK_INLINE static auto element(const auto&, const auto& x) { return toFloat(x); }
  static void sum(const KernelWindows& windows, size_t n, float* sums);
};

// For up to mostAdditions coefficients that are large beside 16-bit samples. Each row of the kernel in blocks of 8
// columns, or 4 for images with colours: those with the same place in a block are summed first.
template <int Block>
struct TreeSums : FloatSums {
  static void sum(const KernelWindows& windows, size_t n, float* sums);
};

}  // namespace vek
