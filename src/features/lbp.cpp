// Local binary patterns: how each pixel compares with the ring of its neighbours, a bit for each. Images are read where
// they lie; only pixels whose neighbours lie beyond a side that is not in memory are worked on one by one.
//
// Fixed for callers: which neighbour has which bit (neighbourFor), that a NaN, as neighbour or centre, leaves the bit
// unset, and that sides not in memory are replicated whatever the mode and its value.
#include <algorithm>
#include <bit>
#include <concepts>
#include <iterator>

#include "frame/border.h"
#include "frame/exports.h"
#include "frame/rows.h"
#include "vek/lbp.h"

namespace vek {

namespace {

// For sides that are not in memory, all modes mean the nearest pixel.
Border nearestPixels(VekBorderMode mode) {
  const Border border(mode);
  return border.isInMemory() ? border : Border(vekBorderReplicate | (mode & Border::allSides));
}

// --- Patterns -----------------------------------------------------------------------------------------------------

struct Offset {
  int8_t x, y;
};

// Clockwise, from the neighbour after the left one to the left one.
struct Ring3x3 {
  static constexpr int reach = 1;
  static constexpr Offset offsets[] = {{-1, -1}, {0, -1}, {1, -1}, {1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}};
};
struct Ring5x5 {
  static constexpr int reach = 2;
  static constexpr Offset offsets[] = {{-1, -1}, {0, -2}, {1, -1}, {2, 0}, {1, 1}, {0, 2}, {-1, 1}, {-2, 0}};
};
struct WideRing5x5 {
  static constexpr int reach = 2;
  static constexpr Offset offsets[] = {{-2, -1}, {-1, -1}, {-1, -2}, {0, -2}, {1, -2}, {1, -1}, {2, -1}, {2, 0},
                                       {2, 1},   {1, 1},   {1, 2},   {0, 2},  {-1, 2}, {-1, 1}, {-2, 1}, {-2, 0}};
};

// Which neighbour of a ring of `size` fills the bit.
int neighbourFor(int bit, int size, VekLbpMode mode) {
  switch (mode & 3) {
    case vekLbpFromFirstCounterClockwise: return (size - bit) % size;
    case vekLbpFromFirstClockwise: return bit;
    case vekLbpFromLeftCounterClockwise: return size - 1 - bit;
    default: return (bit + size - 1) % size;
  }
}

template <int N>
VEK_INLINE auto isAtLeast(const Lanes<uint8_t, N>& a, const Lanes<uint8_t, N>& b) { return max(a, b) == a; }
template <int N>
VEK_INLINE auto isAtLeast(const Lanes<float, N>& a, const Lanes<float, N>& b) { return b <= a; }

// A bit for each neighbour that is not below the centre, from the lowest.
struct Pattern {
  template <class T, int N>
  VEK_INLINE auto operator()(const Lanes<T, N>& centre, const std::same_as<Lanes<T, N>> auto&... neighbours) const {
    const Lanes<T, N> ring[] = {neighbours...};
    const auto low = eightBits(centre, ring);
    if constexpr (sizeof...(neighbours) == 8) return saturateTo<uint8_t>(low);
    else return saturateTo<uint16_t>(low) | saturateTo<uint16_t>(eightBits(centre, ring + 8)) << 8;
  }

 private:
  template <class T, int N>
  VEK_INLINE static auto eightBits(const Lanes<T, N>& centre, const Lanes<T, N>* ring) {
    using Bits = UnsignedOf<T>;
    Lanes<Bits, N> bits = {};
    VEK_UNROLL for (int i = 0; i < 8; ++i) bits |= bitsAs<Bits>(isAtLeast(ring[i], centre)) & (Bits)(1 << i);
    return bits;
  }
};

template <class Ring, class T, class D>
VekStatus findPatterns(Image<const T> src, Image<D> dst, VekImageSize roi, VekLbpMode mode, VekBorderMode borderMode) {
  if (Check check = Check().pointers(src.data, dst.data).size(roi)) return check;
  constexpr int bits = 8 * sizeof(D), reach = Ring::reach;
  static_assert(std::size(Ring::offsets) == bits);
  Offset offsets[bits];
  for (int bit = 0; bit < bits; ++bit) offsets[bit] = Ring::offsets[neighbourFor(bit, bits, mode)];

  const Border border = nearestPixels(borderMode);
  // The columns around which `reach` columns to either side are in memory.
  const int32_t first = border.isInMemory(vekBorderLeftFromMemory) ? 0 : std::min(reach, roi.width);
  const int32_t end = border.isInMemory(vekBorderRightFromMemory) ? roi.width : std::max(roi.width - reach, first);
  for (int32_t y = 0; y < roi.height; ++y) {
    const T *const centres = src.row(y), *neighbours[bits];
    for (int bit = 0; bit < bits; ++bit) neighbours[bit] = src.row(border.row(y + offsets[bit].y, roi.height));
    D* const to = dst.row(y);
    if (first < end) {
      RowSource<T> sources[1 + bits] = {{centres + first}};
      for (int bit = 0; bit < bits; ++bit) sources[1 + bit] = {neighbours[bit] + first + offsets[bit].x};
      mapRowFrom<C1, sizeof(T) == 1 ? 16 : 8>(Pattern(), to + first, end - first, sources);
    }
    for (int32_t x = 0; x < roi.width; ++x) {
      if (x == first) x = end;
      if (x == roi.width) break;
      const T centre = loadOne(centres + x);
      uint32_t pattern = 0;
      for (int bit = 0; bit < bits; ++bit)
        pattern |= (uint32_t)(loadOne(neighbours[bit] + border.column(x + offsets[bit].x, roi.width)) >= centre) << bit;
      storeOne(to + x, (D)pattern);
    }
  }
  return vekStatusOk;
}

// --- Correlation --------------------------------------------------------------------------------------------------

// The bits in which pairs of elements differ.
struct DifferingBits {
  VEK_INLINE auto operator()(const auto& a0, const auto& b0, const auto& a1, const auto& b1, const auto& a2,
                             const auto& b2, const auto& a3, const auto& b3, const auto& a4, const auto& b4) const {
    return total(((count(a0 ^ b0) + count(a1 ^ b1)) + (count(a2 ^ b2) + count(a3 ^ b3))) + count(a4 ^ b4));
  }

 private:
  // Of each byte.
  template <class T, int N>
  VEK_INLINE static Lanes<T, N> count(const Lanes<T, N>& x) {
    return eachRegister<T>([](auto v) {
      const auto ofFour = _mm_setr_epi8(0, 1, 1, 2, 1, 2, 2, 3, 1, 2, 2, 3, 2, 3, 3, 4), four = _mm_set1_epi8(15);
      const auto low = _mm_and_si128((__m128i)v, four), high = _mm_and_si128(_mm_srli_epi16((__m128i)v, 4), four);
      return _mm_add_epi8(_mm_shuffle_epi8(ofFour, low), _mm_shuffle_epi8(ofFour, high));
    }, x);
  }
  template <int N>
  VEK_INLINE static auto total(const Lanes<uint8_t, N>& x) { return x; }
  template <int N>
  VEK_INLINE static auto total(const Lanes<uint16_t, N>& x) { return (x & 0xFF) + (x >> 8); }
};

// The sum over windows of 5 x 5 pixels, by columns.
template <class T>
VekStatus correlate(Image<const T> src1, Image<const T> src2, Image<T> dst, VekImageSize roi, int32_t shift,
                    VekBorderMode mode) {
  if (Check check = Check().pointers(src1.data, src2.data, dst.data).size(roi)) return check;
  constexpr int32_t piece = 1024;
  constexpr int N = 16 / sizeof(T);
  const Border border = nearestPixels(mode);
  const int32_t width = roi.width;
  shift = std::clamp(shift, -width, width);
  // The columns that are in memory in both images.
  const int32_t begin = border.isInMemory(vekBorderLeftFromMemory) ? -2 : std::max(0, -shift);
  const int32_t end = border.isInMemory(vekBorderRightFromMemory) ? width + 2 : std::min(width, width - shift);
  // Those of the first image that lie beside the second, whose last pixel stands for all of these. A few are not worth
  // the copies.
  const int32_t last = shift < 0 ? 0 : width - 1;
  Span beside = shift < 0 ? Span{0, begin} : Span{end, width};
  if (beside.size() < N) beside = {begin, begin};
  const Span known = {std::min(begin, beside.first), std::max(end, beside.end)};

  for (int32_t y = 0; y < roi.height; ++y) {
    const T* rows[10];
    for (int j = 0; j < 5; ++j) {
      const int32_t row = border.row(y + j - 2, roi.height);
      rows[2 * j] = src1.row(row);
      rows[2 * j + 1] = src2.row(row);
    }
    for (int32_t first = 0; first < width; first += piece) {
      const int32_t count = std::min(piece, width - first);
      const Span wanted = {first - 2, first + count + 2}, found = known.within(wanted);
      T columns[piece + 4], edges[5][piece + 4];
      RowSource<T> sources[10];
      const auto compare = [&](Span span) {
        mapRowFrom<C1, N>(DifferingBits(), columns + (span.first - wanted.first), span.size(), sources);
      };
      if (const Span inner = Span{begin, end}.within(wanted); !inner.isEmpty()) {
        for (int j = 0; j < 10; ++j) sources[j] = {rows[j] + inner.first + (j % 2 ? shift : 0)};
        compare(inner);
      }
      if (const Span outer = beside.within(wanted); !outer.isEmpty()) {
        for (int j = 0; j < 5; ++j) {
          repeatPixel(rows[2 * j + 1] + last, sizeof(T), edges[j], outer.size());
          sources[2 * j] = {rows[2 * j] + outer.first};
          sources[2 * j + 1] = {edges[j]};
        }
        compare(outer);
      }
      for (int32_t x = wanted.first; x < wanted.end; ++x) {
        if (x == found.first && !found.isEmpty()) x = found.end;
        if (x == wanted.end) break;
        const int32_t column1 = border.column(x, width), column2 = border.column(x + shift, width);
        int bits = 0;
        for (int j = 0; j < 10; j += 2)
          bits += std::popcount((T)(loadOne(rows[j] + column1) ^ loadOne(rows[j + 1] + column2)));
        columns[x - wanted.first] = (T)bits;
      }
      RowSource<T> windows[5];
      for (int j = 0; j < 5; ++j) windows[j] = {columns + j};
      const auto sum = [](const auto&... x) { return (... + x); };
      mapRowFrom<C1, N>(sum, dst.row(y) + first, count, windows);
    }
  }
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define LBP_IMAGE(mask, Ring, S, D, types)                                                                            \
  VEK_EXPORT vekiLBPImageMode##mask##_##types##_C1R(const S* src, int32_t srcStride, D* dst, int32_t dstStride,       \
                                                    VekImageSize roi, VekLbpMode mode, VekBorderMode borderMode,      \
                                                    S) {                                                              \
    return findPatterns<Ring, S, D>({src, srcStride}, {dst, dstStride}, roi, mode, borderMode);                       \
  }
LBP_IMAGE(3x3, Ring3x3, uint8_t, uint8_t, 8u)
LBP_IMAGE(3x3, Ring3x3, float, uint8_t, 32f8u)
LBP_IMAGE(5x5, Ring5x5, uint8_t, uint8_t, 8u)
LBP_IMAGE(5x5, Ring5x5, float, uint8_t, 32f8u)
LBP_IMAGE(5x5, WideRing5x5, uint8_t, uint16_t, 8u16u)
LBP_IMAGE(5x5, WideRing5x5, float, uint16_t, 32f16u)

#define LBP_CORRELATION(type)                                                                                          \
  VEK_EXPORT vekiLBPImageHorizCorr_##type##_C1R(                                                                       \
      const Element##type* src1, int32_t src1Stride, const Element##type* src2, int32_t src2Stride,                    \
      Element##type* dst, int32_t dstStride, VekImageSize roi, int32_t shift, VekBorderMode borderMode,                \
      Element##type) {                                                                                                 \
    return correlate<Element##type>({src1, src1Stride}, {src2, src2Stride}, {dst, dstStride}, roi, shift, borderMode); \
  }
LBP_CORRELATION(8u)
LBP_CORRELATION(16u)
