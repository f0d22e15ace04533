// Filters that set each pixel against its neighbours: Laplace, high-pass, sharpen.
//
// Fixed for callers: the sizes they are told, and the order in which floats are added, which is that of their layout
// (`Order`).
#include "filter/derivatives.h"
#include "frame/exports.h"
#include "frame/fp_control.h"
#include "frame/spec.h"
#include "vek/edges.h"

namespace vek {

namespace {

// Each filter is a function of its window's column sums and its centre.

// factor * centre - sum, for windows of 3 x 3 pixels.
template <class Order, int factor>
struct Against {
  VEK_INLINE auto operator()(const auto& left, const auto& middle, const auto& right, const auto& centre) const {
    // The three column sums hold the centre too, so its net weight is factor - 1: with 9, eight
    // times the centre less its eight neighbours. Where all nine pixels are equal the result is 0.
    const auto x = times<factor>(toSums(centre));
    // The brackets are part of the result for floats. With x = 16777216, left = middle = -1 and
    // right = 0, C1 adds 1 twice and loses it both times, which leaves 16777216; C3 subtracts -2
    // at once and gets 16777218. Integers come out alike in any order.
    if constexpr (std::is_same_v<Order, C1>) return ((x - left) - middle) - right;
    else if constexpr (std::is_same_v<Order, C3>) return (x - (left + middle)) - right;
    else if constexpr (std::is_same_v<Order, C4>) return x - (left + (middle + right));
    else return (x - left) - (middle + right);
  }
};

template <class Order>
struct Laplace3x3 : Against<Order, 9> {};

// Sixteen times the centre less its eight neighbours, divided by 8. The weights add up to 8, so a
// flat area keeps its value: for pixels of 10, (170 - 90) / 8 = 10.
template <class Order>
struct Sharpen3x3 {
  // The types are spelled out here because the rounding depends on S, the type of the sums, while
  // the centre still has that of the pixels.
  template <class S, int N, class T>
  VEK_INLINE Lanes<S, N> operator()(const Lanes<S, N>& left, const Lanes<S, N>& middle, const Lanes<S, N>& right,
                                    const Lanes<T, N>& centre) const {
    const auto x = Against<Order, 17>()(left, middle, right, centre);
    // Adding 3 rounds all but the halves correctly; the lowest bit of the quotient adds one more
    // where that is odd. So 4 (0.5) gives 7 >> 3 = 0, and 12 (1.5) gives 16 >> 3 = 2. The shift
    // must be an arithmetic one, as x may be negative: -4 gives 0 and -12 gives -2.
    if constexpr (std::is_floating_point_v<S>) return x * 0.125f;
    else return (x + 3 + ((x >> 3) & 1)) >> 3;  // halves to the even integer
  }
};

// The centre counts 25 times and is once in the sums, so it weighs 24 against its 24 neighbours.
// For bytes no step exceeds 25 * 255 = 6375, which fits in sums of 16 bits.
template <class Order>
struct Hipass5x5 {
  VEK_INLINE auto operator()(const auto& a, const auto& b, const auto& c, const auto& d, const auto& e,
                             const auto& centre) const {
    const auto x = times<25>(toSums(centre));
    // These brackets, too, fix how floats are rounded, and must not be made alike.
    if constexpr (std::is_same_v<Order, C1>) return x - (((a + e) + (b + c)) + d);
    else if constexpr (std::is_same_v<Order, C3>) return x - ((((a + c) + b) + d) + e);
    else return x - ((((a + b) + c) + d) + e);
  }
};

// --- Laplace 5x5 ------------------------------------------------------------------------------------------------
// Its mask has three different rows. Each row of the image is multiplied with them once, and these products serve the
// windows of five rows.

// The mask's row that lies `distance` from its centre, times a row of the image.
template <class Order, int distance>
struct LaplaceRow {
  template <class S, int N>
  VEK_INLINE auto operator()(const Lanes<S, N>& a, const Lanes<S, N>& b, const Lanes<S, N>& c, const Lanes<S, N>& d,
                             const Lanes<S, N>& e) const {
    // a to e are pixels from left to right, already widened by OnSums. The mask is symmetric, so
    // equal weights are shared by adding the pixels in pairs first.
    const auto outer = Lanes<S, N>{} - (a + e), inner3 = times<3>(b + d), c3 = times<3>(c);
    if constexpr (distance == 1) {
      // Weights -3 0 6 0 -3; b and d take no part.
      return times<3>(outer) + times<2>(c3);
    } else if constexpr (distance == 2) {
      // Weights -1 -3 -4 -3 -1. The layouts differ only in how the fourfold c is split and
      // subtracted.
      if constexpr (std::is_same_v<Order, C1>) return (outer - inner3) - times<4>(c);
      else if constexpr (std::is_same_v<Order, C3>) return (outer - inner3) - (c + c3);
      else return ((outer - inner3) - c) - c3;
    } else {
      // Weights -4 6 20 6 -4, with 20 as 8 + 4 * 3. All 25 weights of the mask add up to 0: twice
      // -12, twice 0, and 24.
      if constexpr (std::is_same_v<Order, C1>)
        return (times<4>(outer) + times<2>(inner3)) + (times<8>(c) + times<4>(c3));
      const auto sides = (outer + times<3>(outer)) + times<2>(inner3);
      if constexpr (std::is_same_v<Order, C3>) return sides + (times<2>(c + c3) + times<4>(c3));
      else return sides + times<20>(c);
    }
  }
};

// The five rows' products together. Those of the centre, for integers, are twice the difference of the others.
struct LaplaceSum {
  VEK_INLINE auto operator()(const auto& above2, const auto& above, const auto& outer, const auto& inner,
                             const auto& below, const auto& below2) const {
    // inner - outer has the weights -2 3 10 3 -2, and twice that is the centre's row, -4 6 20 6
    // -4. This holds exactly for integers only; floats would be rounded differently, so they get
    // products of their own.
    return ((above2 + below2) + (above + below)) + times<2>(inner - outer);
  }
};

// The last rows of products at one distance, each kept as long as a window needs it.
template <class S, int kept>
struct ProductRows {
  S* memory;
  size_t pitch;

  // Rows share a slot when they lie `kept` apart, so writing row y discards row y - kept. The 2
  // keeps the dividend from being negative, for which % would give a negative slot.
  S* operator[](int32_t y) const { return memory + (y + 2) % kept * pitch; }  // y is -2 at least
};

template <class Layout, class Order, class T>
void filterLaplace5x5(Image<const T> src, Image<T> dst, VekImageSize roi, const Border& border, WorkBuffer memory) {
  using S = SumOf<T>;
  constexpr int N = lanesAsSums<T>;
  // The pitch is counted in elements, but padded to whole 32 bytes, so that each row starts as
  // well aligned as the first.
  const size_t n = (size_t)roi.width * Layout::channels, pitch = padded(n, 32 / sizeof(S));
  // When row y has been written, the window around y - 2 reads outer products from y - 4 on, inner
  // ones from y - 3 and the centre's at y - 2. Hence 5, 4 and 3 rows; with one less, the oldest
  // would be overwritten just before its use. Together they are the 12 rows in workBufferSize.
  const ProductRows<S, 5> outer = {memory.take<S>(5 * pitch, 32), pitch};
  const ProductRows<S, 4> inner = {memory.take<S>(4 * pitch), pitch};
  const ProductRows<S, 3> centre = {memory.take<S>(3 * pitch), pitch};
  BorderedRows<T> rows(src, roi, Layout::channels, {2, 2, 2, 2}, border, memory, 1);

  // y is the row being multiplied, and `to` the one that it completes, two above. The first four
  // turns only fill the products; a roi of one row takes five turns and writes in the last.
  for (int32_t y = -2; y < roi.height + 2; ++y) {
    RowSource<T> row[5];
    // The five sources are the same row shifted by whole pixels, so each element meets its own
    // channel in the neighbours.
    for (int j = 0; j < 5; ++j) row[j] = {rows[y] + (j - 2) * Layout::channels};
    mapRowFrom<C1, N>(OnSums<LaplaceRow<Order, 2>>(), outer[y], n, row);
    mapRowFrom<C1, N>(OnSums<LaplaceRow<Order, 1>>(), inner[y], n, row);
    const int32_t to = y - 2;
    if constexpr (std::is_floating_point_v<T>) {
      mapRowFrom<C1, N>(OnSums<LaplaceRow<Order, 0>>(), centre[y], n, row);
      if (to < 0) continue;
      // From the top row of the window to the bottom one, which is also the order in which the
      // floats reach Sum.
      const RowSource<S> products[] = {
          {outer[to - 2]}, {inner[to - 1]}, {centre[to]}, {inner[to + 1]}, {outer[to + 2]}};
      mapRowFrom<Layout, N>(LimitedTo<Sum, T>(), dst.row(to), n, products);
    } else {
      if (to < 0) continue;
      // The order is that of LaplaceSum's parameters, with both products of the centre's row in
      // the middle.
      const RowSource<S> products[] = {{outer[to - 2]}, {inner[to - 1]}, {outer[to]},
                                       {inner[to]},     {inner[to + 1]}, {outer[to + 2]}};
      mapRowFrom<Layout, N>(LimitedTo<LaplaceSum, T>(), dst.row(to), n, products);
    }
  }
}

// --- The exported functions' work ---------------------------------------------------------------------------------

enum class Filter { laplace, hipass, sharpen };

// The size that callers are told.
int64_t workBufferSize(Filter filter, VekImageSize roi, VekFixedMask mask, VekElementType type, int32_t channels) {
  // Any mask but 3x3 counts as 5x5 here, so callers must have checked it before.
  const int side = mask == vekMask3x3 ? 3 : 5, reach = side / 2;
  // The size of SumOf for the type: 16 bits for bytes, 32 for the others.
  const int sumSize = type == vekElement8u ? 2 : 4;
  const int64_t width = roi.width, height = roi.height;
  // For 640 x 480 bytes, one channel and a 3x3 mask, strips take 3 * 1 * 642 = 1926 pixels, padded
  // to 1952 bytes. The sums take 1284, padded to 1312, and with the last 32 that makes 3296.
  const bool inStrips = width > side && height > side;
  const int64_t pixels = inStrips ? 3 * reach * (std::max(width, height) + 2 * reach)
                                  : (width + 2 * reach) * (height + 2 * reach);  // one side is short
  const int64_t rows = side == 5 && filter == Filter::laplace ? 12 * padded(channels * width * sumSize, 32)
                                                              : padded(channels * (width + 2 * reach) * sumSize, 32);
  // The last 32 bytes make up for a buffer that does not start at a multiple of 32.
  return padded(pixels * elementSize(type) * channels, 32) + rows + 32;
}

template <Filter filter, class Layout, class T>
VekStatus sharpen(Layout, Image<const T> src, Image<T> dst, VekImageSize roi, VekFixedMask mask, VekBorderMode mode,
                  const T* value, void* workBuffer) {
  // These checks come before anything is computed from the arguments: the size below relies on a
  // valid mask, and the sharpen branch never looks at it, as 5x5 has been refused here.
  if (Check check = Check()
                        .pointers(src.data, dst.data, workBuffer)
                        .size(roi)
                        .require(mask == vekMask3x3 || (mask == vekMask5x5 && filter != Filter::sharpen),
                                 vekStatusInvalidMask)
                        .require(isUsualBorder(mode) && (uint32_t)mode <= 0xFF, vekStatusBadBorderType)
                        .require(!needsValue(mode) || value != nullptr, vekStatusNullPointer))
    return check;

  using Order = std::conditional_t<std::is_floating_point_v<T>, Layout, C1>;
  const Border border = borderOf<Layout>(mode, value);
  // Only a pointer comes in, so the size is worked out by the same function that callers were
  // answered with. They must have asked for the same roi, mask, type and channels.
  const WorkBuffer memory(workBuffer, workBufferSize(filter, roi, mask, elementType<T>, Layout::channels));
  // This has to live until the filters have returned, so it stays a named local in front of them.
  const HiddenExceptions hidden;  // alphas take part, and may be any floats
  if constexpr (filter == Filter::sharpen)
    filterByColumns<Layout, 3, Sum, Sharpen3x3<Order>>(src, dst, roi, border, memory);
  else if (mask == vekMask3x3)
    filterByColumns<Layout, 3, Sum, Laplace3x3<Order>>(src, dst, roi, border, memory);
  else if constexpr (filter == Filter::laplace)
    filterLaplace5x5<Layout, Order>(src, dst, roi, border, memory);
  else
    filterByColumns<Layout, 5, Sum, Hipass5x5<Order>>(src, dst, roi, border, memory);
  return vekStatusOk;
}

// Accepts 5x5 for every filter; what a single filter refuses is up to its exported function.
VekStatus reportWorkBuffer(Filter filter, VekImageSize roi, VekFixedMask mask, VekElementType srcType,
                           VekElementType dstType, int32_t channelCount, int32_t* bufferSize) {
  if (Check check = Check()
                        .pointers(bufferSize)
                        .size(roi)
                        .require(mask == vekMask3x3 || mask == vekMask5x5, vekStatusInvalidMask)
                        .require(isOneOf(srcType, vekElement8u, vekElement16s, vekElement32f) && srcType == dstType,
                                 vekStatusUnsupportedDataType)
                        .channels(channelCount, 1, 3, 4))
    return check;
  return report(workBufferSize(filter, roi, mask, srcType, channelCount), bufferSize);
}

}  // namespace

}  // namespace vek

using namespace vek;

#define SHARPEN_TYPE(name, filter, type)                                                                              \
  SHARPEN(name, filter, type, C1) SHARPEN(name, filter, type, C3) SHARPEN(name, filter, type, C4)                     \
  SHARPEN(name, filter, type, AC4)
// SHARPEN_TYPE may use this before its definition, as macros are expanded only where SHARPEN_ALL
// is used. The pasted names look like vekiFilterLaplaceBorder_8u_C1R.
#define SHARPEN(name, filter, type, layout)                                                                           \
  VEK_BORDER_FILTER(vekiFilter##name##_##type##_##layout##R, Element##type, Element##type, layout, sharpen<filter>,   \
                    (VekFixedMask, mask))
// Three types in four layouts: twelve instances for each filter.
#define SHARPEN_ALL(name, filter)                                                                                     \
  SHARPEN_TYPE(name, filter, 8u) SHARPEN_TYPE(name, filter, 16s) SHARPEN_TYPE(name, filter, 32f)
SHARPEN_ALL(LaplaceBorder, Filter::laplace)
SHARPEN_ALL(HipassBorder, Filter::hipass)
SHARPEN_ALL(SharpenBorder, Filter::sharpen)

VEK_EXPORT vekiFilterLaplaceBorderGetBufferSize(VekImageSize roi, VekFixedMask mask, VekElementType srcType,
                                                VekElementType dstType, int32_t channelCount, int32_t* bufferSize) {
  return reportWorkBuffer(Filter::laplace, roi, mask, srcType, dstType, channelCount, bufferSize);
}
// The masks of these come before everything else.
VEK_EXPORT vekiFilterHipassBorderGetBufferSize(VekImageSize roi, VekFixedMask mask, VekElementType srcType,
                                               VekElementType dstType, int32_t channelCount, int32_t* bufferSize) {
  // A bad mask is thus reported even if bufferSize is null or the roi is invalid, unlike for
  // Laplace above.
  if (mask != vekMask3x3 && mask != vekMask5x5) return vekStatusInvalidMask;
  return reportWorkBuffer(Filter::hipass, roi, mask, srcType, dstType, channelCount, bufferSize);
}
VEK_EXPORT vekiFilterSharpenBorderGetBufferSize(VekImageSize roi, VekFixedMask mask, VekElementType srcType,
                                                VekElementType dstType, int32_t channelCount, int32_t* bufferSize) {
  // reportWorkBuffer would let 5x5 pass, so this test is also what refuses it for sharpening.
  if (mask != vekMask3x3) return vekStatusInvalidMask;
  return reportWorkBuffer(Filter::sharpen, roi, mask, srcType, dstType, channelCount, bufferSize);
}
