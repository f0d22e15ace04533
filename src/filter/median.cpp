// Median filters. Rows with the border that the mode makes, or rows as they lie in memory, go through the same medians.
#include <algorithm>
#include <cmath>

#include "filter/median_counts.h"
#include "filter/median_rows.h"
#include "filter/ranked_tile.h"
#include "frame/exports.h"
#include "frame/fp_control.h"
#include "frame/source_rows.h"
#include "frame/spec.h"
#include "vek/median.h"

namespace vek {

namespace {

// Medians are pixels as they were, but for most masks the filter computes sizes in double precision.
[[gnu::always_inline]] inline void withoutExceptions(auto filter) {
  const HiddenExceptions hidden;
  filter();
}

constexpr bool isOdd(VekImageSize mask) {
  return mask.width >= 1 && mask.height >= 1 && mask.width % 2 == 1 && mask.height % 2 == 1;
}

// --- Rows under the masks -----------------------------------------------------------------------------------------
// Both have
//   row(i)      row i of the image from the first pixel of the first window on, where the mask's first row is row 0
//   windows(y)  the rows under the windows of row y, in any order
//   band        how many rows of windows there can be at a time; row(i) is there until one of a later band is asked for

template <class T>
struct RowsInMemory {
  Image<const T> first;
  int32_t band;

  const T* row(int32_t i) { return first.row(i); }
  RowsUnderMask<T> windows(int32_t y) { return {first.row(y), first.stride}; }
};

template <class Layout, class T>
class RowsWithBorder {
 public:
  // `memory` holds the rows of `band` rows of windows.
  RowsWithBorder(Image<const T> src, VekImageSize roi, VekImageSize mask, const Border& border,
                 WorkBuffer memory, int32_t band)
      : band(band), reach_(reachOf(mask)),
        kept_{memory.take<T>(0, 1), (ptrdiff_t)((roi.width + mask.width - 1) * pixelSize)},
        rows_(src, roi, Layout::channels, reach_, border, memory, band + mask.height - 1) {}

  static constexpr size_t pixelSize = Layout::channels * sizeof(T);
  const int32_t band;

  const T* row(int32_t i) { return rows_[i - reach_.top] - reach_.left * Layout::channels; }
  // For a band of one row, all the rows that are kept.
  RowsUnderMask<T> windows(int32_t y) {
    row(y + 2 * reach_.top);
    return kept_;
  }

 private:
  Reach reach_;
  RowsUnderMask<T> kept_;
  BorderedRows<T> rows_;
};

constexpr int64_t areaOf(VekImageSize mask) { return (int64_t)mask.width * mask.height; }

// Whether the windows' bytes, or the parts of their tile, are counted column by column.
template <class T>
constexpr bool countsColumns(VekImageSize mask) {
  const bool fitsTile = sizeof(T) == 1 || mask.height <= SortedTile<T>::mostRows;
  return !isFixed(mask) && mask.width <= ByteCounts<uint16_t>::widestMask && areaOf(mask) <= UINT16_MAX && fitsTile;
}

// put(row, window, byte, rank) as from ByteCounts, for rows of windows whose bytes lie at rowAt(i), `step` apart.
template <class Count>
void countBytes(VekImageSize mask, int windows, int32_t rows, int step, auto rowAt, auto put) {
  ByteCounts<Count> counts(mask.width, windows, (int32_t)(areaOf(mask) / 2));
  for (int32_t i = 0; i < mask.height; ++i) counts.add(rowAt(i), step);
  for (int32_t i = 0;; ++i) {
    counts.find([&](int window, int byte, int rank) { put(i, window, byte, rank); });
    if (i == rows - 1) return;
    counts.exchange(rowAt(i), rowAt(i + mask.height), step);
  }
}
void findBytes(VekImageSize mask, int windows, int32_t rows, int step, auto rowAt, auto put) {
  if (areaOf(mask) <= UINT8_MAX) countBytes<uint8_t>(mask, windows, rows, step, rowAt, put);
  else countBytes<uint16_t>(mask, windows, rows, step, rowAt, put);
}

// f(y, height, x, windows, channel) for parts of the image of this size or less, from top to bottom.
template <class Layout>
void forEachPart(auto& source, VekImageSize roi, VekImageSize mask, VekImageSize part, auto f) {
  for (int32_t y = 0; y < roi.height; y += part.height) {
    const int32_t height = std::min(part.height, roi.height - y);
    source.row(y + height + mask.height - 2);
    for (int c = 0; c < Layout::colours; ++c)
      for (int32_t x = 0; x < roi.width; x += part.width) f(y, height, x, std::min(part.width, roi.width - x), c);
  }
}

template <class Layout>
void countedMedians(auto& source, Image<uint8_t> dst, VekImageSize roi, VekImageSize mask) {
  constexpr int channels = Layout::channels;
  const VekImageSize part = {ByteCounts<uint8_t>::windowsAtOnce(mask.width), source.band};
  forEachPart<Layout>(source, roi, mask, part, [&](int32_t y, int32_t height, int32_t x, int windows, int c) {
    const ptrdiff_t first = (ptrdiff_t)x * channels + c;
    findBytes(mask, windows, height, channels, [&](int32_t i) { return source.row(y + i) + first; },
              [&](int32_t i, int window, int byte, int) {
                dst.row(y + i)[first + window * channels] = (uint8_t)byte;
              });
  });
}

// Part of a work buffer.
struct Memory {
  void* start;
  size_t size;
};

// False where the tiles have no room.
template <class Layout, class T>
[[gnu::noinline]] bool tiledMedians(auto& source, Image<T> dst, VekImageSize roi, VekImageSize mask, Memory memory) {
  using Tile = SortedTile<T>;
  constexpr int channels = Layout::channels;
  alignas(16) uint8_t local[48 << 10];
  if (memory.size < sizeof(local) + 16) memory = {local, sizeof(local) + 16};
  const int32_t rows = (int32_t)std::min<size_t>((memory.size - 16) / Tile::rowSize, Tile::mostRows);
  const int32_t band = std::min(source.band, rows - mask.height + 1);
  if (band < 1) return false;

  Tile tile(memory.start, band + mask.height - 1);
  const VekImageSize part = {ByteCounts<uint8_t>::windowsAtOnce(mask.width), band};
  forEachPart<Layout>(source, roi, mask, part, [&](int32_t y, int32_t height, int32_t x, int windows, int c) {
    const ptrdiff_t first = (ptrdiff_t)x * channels + c;
    tile.sort(windows + mask.width - 1, height + mask.height - 1, channels,
              [&](int32_t i) { return source.row(y + i) + first; });
    findBytes(mask, windows, height, 1, [&](int32_t i) { return tile.parts(i); },
              [&](int32_t i, int window, int part, int rank) {
                putKey(tile.find(part, rank, window, i, mask), dst.row(y + i) + first + window * channels);
              });
  });
  return true;
}

// The pixels of a ranked tile are numbered in as few bits as will do.
constexpr bool fitsSmallTile(VekImageSize mask) { return areaOf(mask) <= 1 << 15; }
template <class T>
constexpr double rankedPixelSize(VekImageSize mask) {
  return fitsSmallTile(mask) ? RankedTile<T, uint16_t>::pixelSize : RankedTile<T, uint32_t>::pixelSize;
}

// How many rows of windows a ranked tile has where each of its rows needs another `rowSize` bytes of the memory. It is
// up to twice as large as the mask, and larger by the same in both directions.
int32_t rankedBand(VekImageSize mask, double pixelSize, double rowSize, double memorySize) {
  const double rows = std::sqrt(memorySize * mask.height / (pixelSize * mask.width + rowSize));
  return (int32_t)std::clamp(rows - mask.height + 1, 1.0, (double)mask.height);
}

// False where a tile has no room.
template <class Layout, class Place, class T>
[[gnu::noinline]] bool rankedMedians(auto& source, Image<T> dst, VekImageSize roi, VekImageSize mask, Memory memory) {
  using Tile = RankedTile<T, Place>;
  constexpr int channels = Layout::channels;
  constexpr double most = std::numeric_limits<Place>::max() + 1.0;
  const double pixels = std::min(most, ((double)memory.size - rankedSlack) / Tile::pixelSize);
  const int32_t band = std::min(source.band, rankedBand(mask, 1, 0, std::max(pixels, 0.0)));
  const double columns = std::min(pixels / (band + mask.height - 1.0), 2.0 * mask.width);
  if (columns < mask.width) return false;

  Tile tile(memory.start, (size_t)pixels);
  const VekImageSize part = {(int32_t)columns - mask.width + 1, band};
  forEachPart<Layout>(source, roi, mask, part, [&](int32_t y, int32_t height, int32_t x, int windows, int c) {
    const ptrdiff_t first = (ptrdiff_t)x * channels + c;
    tile.sort(windows + mask.width - 1, height + mask.height - 1, channels,
              [&](int32_t i) { return source.row(y + i) + first; });
    tile.findMedians(mask, {dst.row(y) + first, dst.stride}, channels);
  });
  return true;
}

template <class Layout, class T>
[[gnu::noinline]] void filterMedian(auto source, Image<T> dst, VekImageSize roi, VekImageSize mask, Memory memory) {
  if (isFixed(mask)) {
    for (int32_t y = 0; y < roi.height; ++y) {
      const T* rows[5] = {};
      for (int32_t j = 0; j < mask.height; ++j) rows[j] = source.row(y + j);
      fixedMedians<Layout>(mask, rows, dst.row(y), (size_t)roi.width * Layout::channels);
    }
    return;
  }
  // The first ones need a band of rows, the last one a single row.
  if constexpr (sizeof(T) == 1) {
    if (countsColumns<T>(mask)) return countedMedians<Layout>(source, dst, roi, mask);
  } else {
    if (countsColumns<T>(mask) && tiledMedians<Layout>(source, dst, roi, mask, memory)) return;
    if (fitsSmallTile(mask) ? rankedMedians<Layout, uint16_t>(source, dst, roi, mask, memory)
                            : rankedMedians<Layout, uint32_t>(source, dst, roi, mask, memory))
      return;
  }
  for (int32_t y = 0; y < roi.height; ++y) anyMedians<Layout>(mask, source.windows(y), dst.row(y), roi.width);
}

// --- With borders -------------------------------------------------------------------------------------------------

// Square masks that have a way of their own, not in place.
template <class Layout, int Size, class T>
void filterSquare(Image<const T> src, Image<T> dst, VekImageSize roi, const Border& border, void* workBuffer) {
  constexpr int channels = Layout::channels, reach = Size / 2;
  const size_t n = (size_t)roi.width * channels;
  WorkBuffer memory(workBuffer);
  SourceRows<T> source(src, roi, channels, {reach, reach, reach, reach}, border, memory);
  const size_t left = border.isInMemory(vekBorderLeftFromMemory) ? 0 : reach;
  const size_t right = border.isInMemory(vekBorderRightFromMemory) ? 0 : reach;
  const MadeColumns<T> made = {left, right, border.replicates() ? nullptr : border.pixel<T>()};
  for (int32_t y = 0; y < roi.height; ++y) {
    const T* rows[Size];
    for (int32_t j = 0; j < Size; ++j) rows[j] = source[y + j - reach] - (reach - left) * channels;
    squareMedians<Layout, Size>(rows, dst.row(y), n, made);
  }
}

// The size that callers are told. In double precision, where no product overflows.
double workBufferSize(VekImageSize roi, VekImageSize mask, VekElementType type, int32_t channels) {
  const auto roundUp = [](double n, int unit = 32) { return std::ceil(n / unit) * unit; };
  const double width = roi.width, height = roi.height, maskWidth = mask.width, maskHeight = mask.height;
  const double allColumns = width + maskWidth - 1, allRows = height + maskHeight - 1, area = maskWidth * maskHeight;
  const double right = mask.width / 2, bottom = mask.height / 2;
  const int elementSize = type == vekElement32f ? 4 : type == vekElement8u ? 1 : 2;
  const bool small = mask.width >= roi.width || mask.height >= roi.height;
  const bool fixed = isFixed(mask) || area == 1;

  if (channels > 1) {
    const double bands = std::max(allColumns * (height + bottom - 1), allRows * (width + right - 1));
    return roundUp((small ? allColumns * allRows : bands) * channels * elementSize) +
           (fixed || elementSize == 1 ? 0 : 8 * area);
  }

  double window = 0;
  if (!fixed && type != vekElement32f) {
    window = roundUp((elementSize == 1 ? 4 : 8) * area);
  } else if (!fixed) {
    if (mask.width == 1 || mask.height == 1) window = 4 * area;
    else if (area < 625) window = 12 * roundUp(area, 16) + 4 * roundUp(std::max(maskWidth, maskHeight), 16);
    else window = 28672 + 8 * roundUp(area, 16);
    if (area >= 51 && area < 625) window += 24576 + 4 * area;
    window = roundUp(window);
  }
  if (small) return window + roundUp(allColumns * allRows * elementSize);
  return window + 2 * maskHeight * roundUp(width * elementSize) + 2 * roundUp(width * bottom * elementSize) +
         2 * roundUp(height * right * elementSize) +
         roundUp(std::max(allColumns * (maskHeight + bottom), allRows * (maskWidth + right)) * elementSize);
}

template <class Layout, class T>
[[gnu::noinline]] void filterWithBorder(Image<const T> src, Image<T> dst, VekImageSize roi, VekImageSize mask,
                                        const Border& border, void* workBuffer) {
  constexpr VekElementType type = sizeof(T) == 1 ? vekElement8u : sizeof(T) == 2 ? vekElement16u : vekElement32f;
  const double size = workBufferSize(roi, mask, type, Layout::channels);
  if (border.isInMemory() && src.data != dst.data) {
    const Reach reach = reachOf(mask);
    const Image<const T> first = {src.row(-reach.top) - reach.left * Layout::channels, src.stride};
    filterMedian<Layout>(RowsInMemory<T>{first, roi.height}, dst, roi, mask, {workBuffer, (size_t)size});
  } else if (isFixed(mask) && mask.width == mask.height && src.data != dst.data) {
    const auto filter = mask.width == 3 ? filterSquare<Layout, 3, T> : filterSquare<Layout, 5, T>;
    filter(src, dst, roi, border, workBuffer);
  } else {
    // The rows of as many rows of windows as there is memory for, and tiles of the same height.
    using Rows = RowsWithBorder<Layout, T>;
    const double rowSize = (roi.width + mask.width - 1.0) * Rows::pixelSize;
    int32_t band = 1;
    if (countsColumns<T>(mask)) {
      const double rows = size / (rowSize + (sizeof(T) == 1 ? 0 : SortedTile<T>::rowSize));
      band = (int32_t)std::clamp(rows - mask.height + 1, 1.0, (double)roi.height);
    } else if (sizeof(T) > 1) {
      band = std::min(roi.height, rankedBand(mask, rankedPixelSize<T>(mask), rowSize, size - rankedSlack));
    }
    const size_t kept = (size_t)(rowSize * (band + mask.height - 1));
    filterMedian<Layout>(Rows(src, roi, mask, border, WorkBuffer(workBuffer), band), dst, roi, mask,
                         {static_cast<uint8_t*>(workBuffer) + kept, (size_t)size - kept});
  }
}

template <class Layout, class T>
VekStatus filterMedianBorder(Layout, Image<const T> src, Image<T> dst, VekImageSize roi, VekImageSize mask,
                             VekBorderMode mode, const T* value, void* workBuffer) {
  const bool aligned = Layout::channels > 1 || ((src.stride | dst.stride) & (sizeof(T) - 1)) == 0;
  if (Check check = Check()
                        .pointers(src.data, dst.data, workBuffer)
                        .size(roi)
                        .require(aligned, vekStatusMisalignedStep)
                        .require(isOdd(mask), vekStatusInvalidMask)
                        .require(isUsualBorder(mode), vekStatusBadBorderType)
                        .require(!needsValue(mode) || value, vekStatusNullPointer))
    return check;

  if (mask.width == 1 && mask.height == 1) {
    mapImage<Layout>(Unchanged(), roi, dst, src);
  } else {
    const Border border = borderOf<Layout>(mode, value);
    const auto filter = [&] { filterWithBorder<Layout>(src, dst, roi, mask, border, workBuffer); };
    isFixed(mask) && src.data != dst.data ? filter() : withoutExceptions(filter);
  }
  return vekStatusOk;
}

VekStatus reportSize(double size, int32_t* to) { return report((int64_t)std::min(size, 1e18), to); }

// --- With an anchor -----------------------------------------------------------------------------------------------

template <class Layout, class T>
VekStatus filterMedianAnchored(Layout, Image<const T> src, Image<T> dst, VekImageSize roi, VekImageSize mask,
                               VekImagePoint anchor, void* workBuffer) {
  constexpr bool isDouble = std::is_same_v<T, double>;
  const int64_t rowSize = ((int64_t)roi.width + mask.width - 1) * Layout::channels * sizeof(T);
  const bool isCopy = mask.width == 1 && mask.height == 1;
  if (Check check = Check()
                        .pointers(src.data, dst.data)
                        .require(!isDouble || workBuffer, vekStatusNullPointer)
                        .size(roi)
                        .strides(src.stride, dst.stride)
                        .require(isOdd(mask), vekStatusInvalidMask)
                        .require(anchor.x >= 0 && anchor.x < mask.width && anchor.y >= 0 && anchor.y < mask.height,
                                 vekStatusAnchorOutsideMask)
                        .require(isDouble || src.stride >= rowSize, vekStatusInvalidStep)
                        .require(isCopy || isFixed(mask) || workBuffer, vekStatusNullPointer))
    return check;

  const Image<const T> first = {src.row(-anchor.y) - anchor.x * Layout::channels, src.stride};
  const Memory memory = {workBuffer, isDouble ? 136 * (size_t)(areaOf(mask) + 1) : 0};
  if (isCopy) {
    mapImage<Layout>(Unchanged(), roi, dst, src);
  } else {
    const auto filter = [&] { filterMedian<Layout>(RowsInMemory<T>{first, roi.height}, dst, roi, mask, memory); };
    isFixed(mask) ? filter() : withoutExceptions(filter);
  }
  return vekStatusOk;
}

VekStatus getAnchoredSize(VekImageSize roi, VekImageSize mask, int32_t channels, int32_t* size, double perPixel,
                          double fixed) {
  if (Check check = Check()
                        .pointers(size)
                        .size(roi)
                        .require(isOdd(mask), vekStatusInvalidMask)
                        .require(channels == 1 || channels == 3 || channels == 4, vekStatusUnsupportedChannelCount))
    return check;
  return reportSize(perPixel * mask.width * mask.height + fixed, size);
}

// --- Crosses, and windows whose middle counts several times -------------------------------------------------------

template <class Layout, class T>
VekStatus filterMedianCross(Layout, Image<const T> src, Image<T> dst, VekImageSize roi, VekFixedMask mask) {
  if (Check check = Check()
                        .pointers(src.data, dst.data)
                        .size(roi)
                        .strides(src.stride, dst.stride)
                        .require(mask == vekMask3x3 || mask == vekMask5x5, vekStatusInvalidMask))
    return check;
  constexpr int c = Layout::channels;
  const size_t n = (size_t)roi.width * c;
  for (int32_t y = 0; y < roi.height; ++y) {
    const T* const row = src.row(y);
    const auto of = [&](auto... x) {
      mapRow<Layout, 16 / sizeof(T)>(Median(), dst.row(y), n, RowSource<T>{row}, RowSource<T>{x}...);
    };
    if (mask == vekMask3x3) of(src.row(y - 1), row - c, row + c, src.row(y + 1));
    else of(src.row(y - 2), src.row(y - 1), row - 2 * c, row - c, row + c, row + 2 * c, src.row(y + 1), src.row(y + 2));
  }
  return vekStatusOk;
}

// The middle pixel, limited to a range of its neighbours.
template <int weight>
struct WeightedMedian {
  VEK_INLINE auto operator()(const auto& middle, const auto&... neighbour) const {
    std::remove_cvref_t<decltype(middle)> sorted[] = {neighbour...};
    sort(sorted);
    return min(max(middle, sorted[(7 - weight) / 2]), sorted[(7 + weight) / 2]);
  }
};

template <int weight>
void filterMedianWeighted(Image<const uint8_t> src, Image<uint8_t> dst, VekImageSize roi) {
  for (int32_t y = 0; y < roi.height; ++y) {
    const auto at = [&](int column, int row) { return RowSource<uint8_t>{src.row(y + row) + column}; };
    mapRow<C1, 16>(WeightedMedian<weight>(), dst.row(y), roi.width, at(0, 0), at(-1, -1), at(0, -1), at(1, -1),
                   at(-1, 0), at(1, 0), at(-1, 1), at(0, 1), at(1, 1));
  }
}

}  // namespace

}  // namespace vek

using namespace vek;

#define MEDIAN_BORDER(type, layout)                                                                                   \
  VEK_BORDER_FILTER(vekiFilterMedianBorder_##type##_##layout##R, Pixel##type, Pixel##type, layout,                    \
                    filterMedianBorder, (VekImageSize, maskSize))
VEK_LAYOUTS(MEDIAN_BORDER, 8u)
VEK_LAYOUTS(MEDIAN_BORDER, 16u)
VEK_LAYOUTS(MEDIAN_BORDER, 16s)
MEDIAN_BORDER(32f, C1)

VEK_EXPORT vekiFilterMedianBorderGetBufferSize(VekImageSize roi, VekImageSize maskSize, VekElementType elementType,
                                               int32_t channelCount, int32_t* bufferSize) {
  const bool hasType = elementType == vekElement8u || elementType == vekElement16u || elementType == vekElement16s ||
                       (elementType == vekElement32f && channelCount == 1);
  if (Check check = Check()
                        .pointers(bufferSize)
                        .size(roi)
                        .require(isOdd(maskSize), vekStatusInvalidMask)
                        .require(channelCount == 1 || channelCount == 3 || channelCount == 4,
                                 vekStatusUnsupportedChannelCount)
                        .require(hasType, vekStatusUnsupportedDataType))
    return check;
  return reportSize(workBufferSize(roi, maskSize, elementType, channelCount), bufferSize);
}

#define MEDIAN(type, layout)                                                                                          \
  VEK_EXPORT vekiFilterMedian_##type##_##layout##R(                                                                   \
      const Pixel##type* src, int32_t srcStride, Pixel##type* dst, int32_t dstStride, VekImageSize roi,               \
      VekImageSize maskSize, VekImagePoint anchor, uint8_t* workBuffer) {                                             \
    return filterMedianAnchored(layout(), Image<const Pixel##type>{src, srcStride},                                   \
                                Image<Pixel##type>{dst, dstStride}, roi, maskSize, anchor, workBuffer);               \
  }
MEDIAN(32f, C3)
MEDIAN(32f, C4)
MEDIAN(64f, C1)

VEK_EXPORT vekiFilterMedianGetBufferSize_32f(VekImageSize roi, VekImageSize maskSize, int32_t channelCount,
                                             int32_t* bufferSize) {
  return getAnchoredSize(roi, maskSize, channelCount, bufferSize, 4, 0);
}
VEK_EXPORT vekiFilterMedianGetBufferSize_64f(VekImageSize roi, VekImageSize maskSize, int32_t channelCount,
                                             int32_t* bufferSize) {
  return getAnchoredSize(roi, maskSize, channelCount, bufferSize, 136, 136);
}

#define MEDIAN_CROSS(type, layout)                                                                                    \
  VEK_EXPORT vekiFilterMedianCross_##type##_##layout##R(const Pixel##type* src, int32_t srcStride, Pixel##type* dst,  \
                                                        int32_t dstStride, VekImageSize roi, VekFixedMask mask) {     \
    return filterMedianCross(layout(), Image<const Pixel##type>{src, srcStride}, Image<Pixel##type>{dst, dstStride},  \
                             roi, mask);                                                                              \
  }
#define MEDIAN_CROSSES(type) MEDIAN_CROSS(type, C1) MEDIAN_CROSS(type, C3) MEDIAN_CROSS(type, AC4)
MEDIAN_CROSSES(8u)
MEDIAN_CROSSES(16u)
MEDIAN_CROSSES(16s)

VEK_EXPORT vekiFilterMedianWeightedCenter3x3_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
                                                    int32_t dstStride, VekImageSize roi, int32_t weight) {
  if (Check check = Check()
                        .pointers(src, dst)
                        .size(roi)
                        .strides(srcStride, dstStride)
                        .require(weight >= 1, vekStatusWeightTooSmall))
    return check;
  const Image<const uint8_t> from = {src, srcStride};
  const Image<uint8_t> to = {dst, dstStride};
  if (weight <= 2) filterMedianWeighted<1>(from, to, roi);
  else if (weight <= 4) filterMedianWeighted<3>(from, to, roi);
  else if (weight <= 6) filterMedianWeighted<5>(from, to, roi);
  else if (weight <= 8) filterMedianWeighted<7>(from, to, roi);
  else mapImage<C1>(Unchanged(), roi, to, from);
  return weight % 2 == 0 ? vekStatusEvenWeightWarning : vekStatusOk;
}
