// Volumes under a kernel of integers. The sums are exact; how they are divided and rounded depends on the kernel and on
// the width of the result, as callers know it.
#include <algorithm>
#include <cstdlib>

#include "frame/exports.h"
#include "frame/lanes.h"
#include "frame/shift_right.h"
#include "frame/spec.h"
#include "volume/volume.h"

namespace vek {
namespace {

// Sums are taken for a strip of a row at a time. The last strip is as long as it must be for each to have 8 voxels.
constexpr int stripLength = 64, block = 8, longestStrip = stripLength + block;

struct Kernel {
  const int32_t* values;
  int width, height, depth;

  Kernel(const int32_t* values, VekVolumeSize size)
      : values(values), width(size.width), height(size.height), depth(size.depth) {}

  size_t rows() const { return (size_t)height * depth; }
  size_t count() const { return rows() * width; }
  bool isCube(int side) const { return width == side && height == side && depth == side; }
};

enum class Division { ofWords, ofRowSums, ofWideSums };

struct Divisor {
  int32_t value;
  float reciprocal;
  int shift;  // of a power of 2; -1 for others

  explicit Divisor(int32_t divisor)
      : value(divisor), reciprocal(1.0f / (float)divisor), shift(shiftOf(divisor)) {}
};

Division divisionFor(const Kernel& kernel, int32_t width) {
  int64_t sum = 0;
  bool fits = width >= 16;
  for (size_t i = 0; i < kernel.count(); ++i) {
    sum += kernel.values[i];
    fits &= kernel.values[i] >= -32767 && kernel.values[i] <= 32766;
  }
  fits &= sum <= 98301;
  if (kernel.isCube(3) || kernel.isCube(5)) return fits ? Division::ofWords : Division::ofRowSums;
  return fits && std::min({kernel.width, kernel.height, kernel.depth}) >= 3 ? Division::ofWords : Division::ofWideSums;
}

// --- Sums -----------------------------------------------------------------------------------------------------
// `rows` are the rows of the source under the kernel, each from the first voxel of the first window on. The kernel is
// mirrored: its last row and its last element come first.

using Sums = Lanes<int32_t, block>;
using WideSums = Lanes<double, block>;

VEK_INLINE WideSums wide(const Sums& sums) { return toDouble(sums); }
VEK_INLINE WideSums wide(const WideSums& sums) { return sums; }

// Whether 16 bits hold each of the coefficients, and 32 every sum that they can give.
bool hasSmallSums(const int32_t* values, size_t count) {
  int64_t least = 0, most = 0;
  for (size_t i = 0; i < count; ++i) {
    if (values[i] != (int16_t)values[i]) return false;
    const int32_t a = values[i] * -32768, b = values[i] * 32767;
    least += std::min(a, b);
    most += std::max(a, b);
  }
  return least >= std::numeric_limits<int32_t>::min() && most <= std::numeric_limits<int32_t>::max();
}

// Pairs of neighbours in a row, each as often as Pair has it; a last one without a neighbour has 0 for it.
template <class Pair>
struct PackedKernel {
  const Pair* pairs = nullptr;
  int width = 0;
  size_t rows = 0;

  PackedKernel() = default;
  PackedKernel(const Kernel& kernel, WorkBuffer& work)
      : width(kernel.width), rows(kernel.rows()) {
    const auto packed = work.take<Pair>(rows * pairsInRow(), 16);
    int32_t* to = reinterpret_cast<int32_t*>(packed);
    const auto put = [&](int32_t first, int32_t second) {
      to = std::fill_n(to, sizeof(Pair) / 4, (int32_t)((uint32_t)second << 16 | (uint16_t)first));
    };
    for (size_t row = rows; row-- > 0;) {
      const int32_t* values = kernel.values + row * width;
      int i = width;
      for (; i >= 2; i -= 2) put(values[i - 1], values[i - 2]);
      if (i == 1) put(values[0], 0);
    }
    pairs = packed;
  }

  size_t pairsInRow() const { return ((size_t)width + 1) / 2; }
};
using SmallKernel = PackedKernel<int32_t[4]>;

// 8 * Blocks sums from voxel x on. The products of pairs that begin at even voxels belong to the even sums.
template <int Blocks, class Pair>
VEK_INLINE void sumBlocks(const PackedKernel<Pair>& kernel, const int16_t* const* rows, size_t x, int32_t* sums) {
  __m128i even[Blocks] = {}, odd[Blocks] = {};
  const Pair* pair = kernel.pairs;
  const bool isOdd = kernel.width % 2 != 0;
  const auto next = [&] {
    if constexpr (sizeof(Pair) == 4) return (__m128i)broadcast<4>(*pair++).v;
    else return _mm_load_si128(reinterpret_cast<const __m128i*>(pair++));
  };
  const auto add = [](__m128i& sum, __m128i voxels, __m128i weights) {
    sum = _mm_add_epi32(sum, _mm_madd_epi16(voxels, weights));
  };
  for (size_t r = 0; r < kernel.rows; ++r) {
    const int16_t* from = rows[r] + x;
    for (int i = kernel.width / 2; i > 0; --i, from += 2) {
      const __m128i weights = next();
      VEK_UNROLL for (int b = 0; b < Blocks; ++b) {
        add(even[b], readRegister(from + b * block), weights);
        add(odd[b], readRegister(from + b * block + 1), weights);
      }
    }
    if (isOdd) {
      const __m128i first = next(), second = _mm_slli_epi32(first, 16);
      VEK_UNROLL for (int b = 0; b < Blocks; ++b) {
        const __m128i voxels = readRegister(from + b * block);
        add(even[b], voxels, first);
        add(odd[b], voxels, second);
      }
    }
  }
  VEK_UNROLL for (int b = 0; b < Blocks; ++b) {
    writeRegister(sums + b * block, _mm_unpacklo_epi32(even[b], odd[b]));
    writeRegister(sums + b * block + 4, _mm_unpackhi_epi32(even[b], odd[b]));
  }
}

void sumStrip(const SmallKernel& kernel, const int16_t* const* rows, size_t x, int n, int32_t* sums) {
  int i = 0;
  for (; i + 2 * block <= n; i += 2 * block) sumBlocks<2>(kernel, rows, x + i, sums + i);
  if (i + block <= n) sumBlocks<1>(kernel, rows, x + i, sums + i), i += block;
  if (i < n) sumBlocks<1>(kernel, rows, x + n - block, sums + n - block);
}

// A kernel whose sums may need more than 32 bits. Those of a few rows at a time seldom do; where they do all the same,
// sums are formed in doubles.
struct LargeKernel {
  Kernel kernel;
  PackedKernel<int32_t> packed;
  size_t rowsAtOnce = 0;  // 0 for doubles

  explicit LargeKernel(const Kernel& kernel) : kernel(kernel) {}
  LargeKernel(const Kernel& kernel, bool hasRowSums, WorkBuffer& work) : kernel(kernel) {
    const auto areSmall = [&] {
      for (size_t end = kernel.rows(), first; end > 0; end = first) {
        first = end - std::min(end, rowsAtOnce);
        if (!hasSmallSums(kernel.values + first * kernel.width, (end - first) * kernel.width)) return false;
      }
      return true;
    };
    rowsAtOnce = hasRowSums ? 1 : kernel.rows();
    while (rowsAtOnce > 0 && !areSmall()) rowsAtOnce /= 2;
    if (rowsAtOnce > 0) packed = {kernel, work};
  }

  VEK_INLINE Sums sumPacked(const int16_t* const* rows, size_t first, size_t x) const {
    PackedKernel<int32_t> part = packed;
    part.pairs += first * part.pairsInRow();
    part.rows = std::min(rowsAtOnce, packed.rows - first);
    int32_t sums[block];
    sumBlocks<1>(part, rows + first, x, sums);
    return load<block>(sums);
  }
  VEK_INLINE WideSums sumWide(const int16_t* const* rows, size_t r, size_t x) const {
    const int32_t* const last = kernel.values + (kernel.rows() - r) * kernel.width - 1;
    const auto product = [=, from = rows[r] + x](int i) __attribute__((always_inline)) {
      const auto four = [=](int k) __attribute__((always_inline)) { return toDouble(widen(load<4>(from + i + k))); };
      return WideSums{four(0), four(4)} * (double)last[-i];
    };
    auto sum = product(0);
    for (int i = 1; i < kernel.width; ++i) sum += product(i);
    return sum;
  }
};

// S is float where each row's sum becomes one before it is added.
template <class S>
[[gnu::noinline]] void sumStrip(const LargeKernel& kernel, const int16_t* const* rows, size_t x, int n, S* to) {
  for (int i = 0; i < n; i += block) {
    const size_t at = x + std::max(0, std::min(i, n - block));
    Lanes<S, block> total = {};
    const auto add = [&](const auto& sums) __attribute__((always_inline)) {
      if constexpr (std::is_same_v<S, float>) total += toFloat(sums);
      else total += wide(sums);
    };
    const size_t count = kernel.kernel.rows();
    if (kernel.rowsAtOnce == 0) for (size_t r = 0; r < count; ++r) add(kernel.sumWide(rows, r, at));
    else for (size_t r = 0; r < count; r += kernel.rowsAtOnce) add(kernel.sumPacked(rows, r, at));
    store(to + (at - x), total);
  }
}

// Whether a double may not hold a sum.
bool hasHugeSums(const Kernel& kernel) {
  int64_t sum = 0;
  for (size_t i = 0; i < kernel.count(); ++i) sum += std::abs((int64_t)kernel.values[i]);
  return sum > (int64_t)1 << 38;  // times 16 bits
}

double wholeToDouble(int64_t x) { return (double)(int32_t)(x >> 32) * 4294967296.0 + (double)(uint32_t)x; }

void sumStrip(const Kernel& kernel, const int16_t* const* rows, size_t x, int n, double* to) {
  for (int k = 0; k < n; ++k) {
    int64_t sum = 0;
    const int32_t* weight = kernel.values + kernel.count();
    for (size_t r = 0; r < kernel.rows(); ++r)
      for (int i = 0; i < kernel.width; ++i) sum += (int64_t)*--weight * loadOne(rows[r] + x + k + i);
    to[k] = wholeToDouble(sum);
  }
}

// --- Division -------------------------------------------------------------------------------------------------

using Voxels = Lanes<int16_t, block>;

// To the nearest, halves to even whatever the caller's mode.
VEK_INLINE Voxels rounded(const WideSums& x) {
  const auto limited = min(max(x, -32768.0), 32767.0);
  return narrow<int16_t>(truncateToInt(toWhole<_MM_FROUND_TO_NEAREST_INT>(limited)));
}

VEK_INLINE Voxels shifted(const WideSums& sums, int shift) { return rounded(sums * (1.0 / (double)(1u << shift))); }
VEK_INLINE Voxels shifted(const Sums& sums, int shift) {
  if (shift == 0) return narrow<int16_t>(sums);
  const ShiftCount by(shift);
  const auto whole = sums >> by, rest = sums - (whole << by);
  const auto isUp = rest + (whole & 1) > broadcast<block>((int32_t)1 << (shift - 1));
  return narrow<int16_t>(whole - isUp);
}

// The results in place of the sums' strip, which is readable up to a whole block.
template <class S>
void divideStrip(const S* sums, int n, Division division, const Divisor& by, int16_t* to) {
  const auto each = [&](auto divide) {
    for (int i = 0; i < n; i += block) store(to + i, divide(load<block>(sums + i)));
  };
  if (by.shift >= 0)
    each([&](const auto& x) __attribute__((always_inline)) { return shifted(x, by.shift); });
  else if (division == Division::ofWords)
    each([&](const auto& x) __attribute__((always_inline)) {
      return saturateTo<int16_t>(max(toFloat(x) * by.reciprocal, -32768.0f));  // it may be below all of 32 bits
    });
  else
    each([&, divisor = (double)(float)by.value](const auto& x) __attribute__((always_inline)) {
      return rounded(wide(x) / divisor);
    });
}
void divideStrip(const float* sums, int n, Division, const Divisor& by, int16_t* to) {
  for (int i = 0; i < n; i += block) store(to + i, rounded(toDouble(load<block>(sums + i) * by.reciprocal)));
}

// --- The whole ------------------------------------------------------------------------------------------------

// The work buffer, as callers are told. It has 32 bytes for each pair of the kernel: SmallKernel takes 16 and
// LargeKernel 4; the rows' addresses and copies of narrow rows take less than the rest.
int64_t workSize(VekVolumeSize dst, VekVolumeSize kernel) {
  // In doubles first: the product of three sizes may leave 64 bits.
  const double rows = (double)kernel.height * kernel.depth;
  if (rows * kernel.width > 1e9) return std::numeric_limits<int64_t>::max() / 2;
  return ((int64_t)kernel.width + 1) / 2 * 32 * (int64_t)rows + ((int64_t)dst.width + 15) / 16 * 64 + 64;
}

VekStatus filterSize(VekVolumeSize dstSize, VekVolumeSize kernelSize, int32_t channels, int32_t* bufferSize) {
  if (Check check = Check()
                        .pointers(bufferSize)
                        .require(isVolume(dstSize) && isVolume(kernelSize), vekStatusInvalidSize)
                        .channels(channels, 1))
    return check;
  return report(workSize(dstSize, kernelSize), bufferSize, vekStatusInvalidSize);
}

VekStatus filter(Volume<const int16_t> src, Volume<int16_t> dst, VekVolumeSize size, const int32_t* values,
                 VekVolumeSize kernelSize, VekVolumePoint anchor, int32_t divisor, uint8_t* workBuffer) {
  const ptrdiff_t left = (ptrdiff_t)kernelSize.width - 1 - anchor.x, top = (ptrdiff_t)kernelSize.height - 1 - anchor.y,
                  before = (ptrdiff_t)kernelSize.depth - 1 - anchor.z;
  if (Check check = Check()
                        .require(!src.isNull() && !dst.isNull() && values, vekStatusNullPointer)
                        .require(isVolume(size) && isVolume(kernelSize) && divisor != 0, vekStatusInvalidSize)
                        .pointers(workBuffer))
    return check;
  if (!src.has(-before, (int64_t)size.depth + kernelSize.depth - 1) || !dst.has(0, size.depth))
    return vekStatusNullPointer;

  const Kernel kernel(values, kernelSize);
  const Divisor by(divisor);
  const Division division = divisionFor(kernel, size.width);
  const bool hasRowSums = division == Division::ofRowSums, isNarrow = size.width < block;
  const bool isSmall = !isNarrow && !hasRowSums && hasSmallSums(values, kernel.count());
  const bool isPlain = !hasRowSums && (size.width == 1 || hasHugeSums(kernel));

  WorkBuffer work(workBuffer, workSize(size, kernelSize));
  const auto rows = work.take<const int16_t*>(kernel.rows(), 16);
  const SmallKernel small = isSmall ? SmallKernel(kernel, work) : SmallKernel();
  const LargeKernel large = isSmall || isPlain ? LargeKernel(kernel) : LargeKernel(kernel, hasRowSums, work);
  // Narrow rows are copied to where a whole block can be read.
  const size_t readable = (size_t)kernel.width + block - 1;
  int16_t* const copied = isNarrow && !isPlain ? work.take<int16_t>(kernel.rows() * readable) : nullptr;

  union {
    alignas(16) int32_t whole[longestStrip];
    double wide[longestStrip];
    float floats[longestStrip];
  } sums = {};
  int16_t results[longestStrip];
  for (int32_t z = 0; z < size.depth; ++z)
    for (int32_t y = 0; y < size.height; ++y) {
      for (int p = 0; p < kernel.depth; ++p)
        for (int r = 0; r < kernel.height; ++r)
          rows[(size_t)p * kernel.height + r] = src.row(y - top + r, z - before + p) - left;
      for (size_t i = 0; copied && i < kernel.rows(); ++i)
        rows[i] = (int16_t*)std::memcpy(copied + i * readable, (const void*)rows[i],
                                        (kernel.width - 1 + size.width) * sizeof(int16_t));
      int16_t* const to = dst.row(y, z);
      for (int32_t x = 0, n; x < size.width; x += n) {
        n = size.width - x <= longestStrip ? size.width - x : stripLength;
        const auto make = [&](const auto& kernel, auto* sums) {
          sumStrip(kernel, rows, x, n, sums);
          divideStrip(sums, n, division, by, results);
        };
        if (isSmall) make(small, sums.whole);
        else if (isPlain) make(kernel, sums.wide);
        else if (hasRowSums) make(large, sums.floats);
        else make(large, sums.wide);
        std::memcpy((void*)(to + x), results, n * sizeof(int16_t));
      }
    }
  return vekStatusOk;
}

}  // namespace
}  // namespace vek

using namespace vek;

VEK_EXPORT vekrFilterGetBufSize(VekVolumeSize dstSize, VekVolumeSize kernelSize, int32_t channelCount,
                                int32_t* bufferSize) {
  return filterSize(dstSize, kernelSize, channelCount, bufferSize);
}

VEK_EXPORT vekrFilter_16s_C1V(const int16_t* src, int32_t srcStride, int32_t srcPlaneStride, int16_t* dst,
                              int32_t dstStride, int32_t dstPlaneStride, VekVolumeSize dstSize, const int32_t* kernel,
                              VekVolumeSize kernelSize, VekVolumePoint anchor, int32_t divisor, uint8_t* workBuffer) {
  return filter({src, srcStride, srcPlaneStride}, {dst, dstStride, dstPlaneStride}, dstSize, kernel, kernelSize, anchor,
                divisor, workBuffer);
}

VEK_EXPORT vekrFilter_16s_C1PV(const int16_t* const src[], int32_t srcStride, int16_t* const dst[], int32_t dstStride,
                               VekVolumeSize dstSize, const int32_t* kernel, VekVolumeSize kernelSize,
                               VekVolumePoint anchor, int32_t divisor, uint8_t* workBuffer) {
  return filter({src, srcStride}, {dst, dstStride}, dstSize, kernel, kernelSize, anchor, divisor, workBuffer);
}
