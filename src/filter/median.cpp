// Median filters. A plan says which method finds the medians, and in what parts. Those of the smallest squares read the
// image where it lies; all others are the same for rows with the border that the mode makes, and rows that are in
// memory.
//
// Fixed for callers: the order in which minima and maxima of floats are taken under masks of 3 and 5, which decides the
// sign of a zero, and which of several NaNs comes out.
#include <algorithm>

#include "filter/median_counts.h"
#include "filter/median_merges.h"
#include "filter/median_plan.h"
#include "filter/median_rows.h"
#include "filter/ranked_tile.h"
#include "filter/sorted_tile.h"
#include "frame/exports.h"
#include "frame/fp_control.h"
#include "frame/image_rows.h"
#include "frame/spec.h"
#include "vek/median.h"

namespace vek {

namespace {

// Medians are pixels as they were: nobody expects floating-point exceptions of them, nor of sizes in double precision.
[[gnu::always_inline]] inline void withoutExceptions(auto filter) {
  // This must be a named object, so that it lives until the filter has returned; a temporary would
  // be gone before the call.
  const HiddenExceptions hidden;
  filter();
}

// With odd sides the mask has an odd number of pixels, so the median is one of them and needs no
// mean of two. Zero and negative sides are refused too.
constexpr bool isOdd(VekImageSize mask) {
  return mask.width >= 1 && mask.height >= 1 && mask.width % 2 == 1 && mask.height % 2 == 1;
}

// --- The medians, as planned --------------------------------------------------------------------------------------

// The rows under the masks, where they lie in memory or as copies with their border.
template <class T>
class RowsUnderMasks {
 public:
  // `first` starts at the first pixel under the first window, not at the first pixel of the image.
  explicit RowsUnderMasks(Image<const T> first) : first_(first) {}
  // With a reach of 2 and three channels, row(0) becomes row -2 of the copies, from 6 elements
  // before the first pixel on.
  RowsUnderMasks(BorderedRows<T>& copies, Reach reach, int channels)
      : copies_(&copies), top_(reach.top), left_(reach.left * channels) {}

  // Row i of the image from the first pixel of the first window on, where the mask's first row is row 0.
  const T* row(int32_t i) { return copies_ == nullptr ? first_.row(i) : (*copies_)[i - top_] - left_; }
  // Those under the windows of row y, in any order, for plans of single rows.
  Image<const T> windows(int32_t y) {
    if (copies_ == nullptr) return first_.from(0, y);
    // The returned pointer is not needed, but the call is: it asks for the last row under the
    // windows, so that kept() has them all.
    row(y + 2 * top_);
    return copies_->kept();
  }

 private:
  // While `copies_` is null, rows come straight from `first_`, and the two offsets stay 0.
  Image<const T> first_ = {};
  BorderedRows<T>* copies_ = nullptr;
  int32_t top_ = 0, left_ = 0;
};

// Carries out one plan for one image. The methods differ in how they cut the image up, but all
// take rows from `source_`, where row y is the first under the windows of row y, and write to
// `dst_`. `T` is the element; `Row` says which channels are written.
template <class Row, class T>
class Medians {
 public:
  Medians(const MedianPlan& plan, int channels, RowsUnderMasks<T> source, Image<T> dst, VekImageSize roi,
          VekImageSize mask)
      : plan_(plan), channels_(channels), source_(source), dst_(dst), roi_(roi), mask_(mask) {}

  // `memory` has room for the tile.
  [[gnu::noinline]] void find(WorkBuffer memory) {
    // Networks and merges serve all types. Of the rest, bytes are counted directly while wider
    // elements need a tile, and `if constexpr` keeps the tile classes from being instantiated for
    // bytes. A local tile lies on the stack and leaves `memory` alone.
    if (plan_.method == MedianMethod::network) findByNetwork();
    else if (plan_.method == MedianMethod::merges) findInStrips();
    else if constexpr (sizeof(T) == 1) plan_.method == MedianMethod::rowByRow ? findRowByRow() : findInColumns();
    else if (plan_.isTileLocal()) findInLocalTiles();
    else findInTiles(memory);
  }

 private:
  void findByNetwork() { findByNetwork(0, roi_.width * channels_, {0, roi_.height}); }
  // Of `count` elements in some rows, from `first` on.
  void findByNetwork(int32_t first, int32_t count, Span inRows) {
    CareForNans<T> withCareForNans;
    for (int32_t y = inRows.first; y < inRows.end; ++y) {
      // Room for masks of up to 5 rows. As findInStrips() falls back on this method, masks planned
      // for merges must keep to that as well.
      const T* rows[5] = {};
      for (int32_t j = 0; j < mask_.height; ++j) rows[j] = source_.row(y + j) + first;
      networkMedians<Row>(mask_, rows, dst_.row(y) + first, count, channels_, withCareForNans);
    }
  }

  // Goes through bands of rows, each cut into strips as wide as the strip object can take. Widths
  // here count elements, not pixels, so all channels go through together.
  [[gnu::noinline]] void findInStrips() {
    MedianStrip<T> strip(mask_, channels_);
    const int32_t width = roi_.width * channels_;
    for (int32_t y = 0; y < roi_.height; y += plan_.part.height) {
      const int32_t height = std::min(plan_.part.height, roi_.height - y);
      // The windows of rows y to y + height - 1 reach mask_.height - 1 rows further: with y = 0, 4
      // rows and a mask of height 5, the last is row 7. When filtering in place, later copies
      // would otherwise be made of pixels already replaced by medians.
      source_.row(y + height + mask_.height - 2);  // the last one: all are there before anything is written
      for (int32_t x = 0, count; x < width; x += count) {
        count = std::min(strip.capacity(), width - x);
        const auto rowAt = [&](int32_t i) { return source_.row(y + i) + x; };
        // When find() fails, the network does this strip again and the rest of the band with it.
        // The `break` leaves only the loop over x, so the next band tries strips again.
        if (strip.template find<Row>(rowAt, dst_.from(x, y), count, height)) continue;
        findByNetwork(x, width - x, {y, y + height});  // the next strips are likely to end as early
        break;
      }
    }
  }

  void findRowByRow() {
    for (int32_t y = 0; y < roi_.height; ++y)
      byteMedians(mask_, source_.windows(y), dst_.row(y), roi_.width, channels_, colours());
  }

  // f(part, rowAt, dst) for one channel after another of each part: rowAt(i) and dst.row(i) are those of its first
  // window's first pixel.
  void forEachPart(auto f) {
    // Parts at the right and lower edges may be smaller than planned, so callees must use the size
    // they are given and not that of the plan.
    for (int32_t y = 0; y < roi_.height; y += plan_.part.height) {
      const int32_t height = std::min(plan_.part.height, roi_.height - y);
      source_.row(y + height + mask_.height - 2);  // the last one: all are there before anything is written
      for (int c = 0; c < colours(); ++c)
        for (int32_t x = 0; x < roi_.width; x += plan_.part.width) {
          const ptrdiff_t first = (ptrdiff_t)x * channels_ + c;
          // `rowAt` refers to variables of these loops, so f must not keep it after it returns.
          f(VekImageSize{std::min(plan_.part.width, roi_.width - x), height},
            [&](int32_t i) { return source_.row(y + i) + first; }, dst_.from(first, y));
        }
    }
  }

  // put(row, window, byte, rank) as from ColumnCounts, for rows of windows whose bytes lie at rowAt(i), `step` apart.
  template <class Count, class Sum>
  void findBytesBy(VekImageSize part, int step, auto rowAt, auto put) {
    // The last argument is the number of samples below the median: a 3x3 mask has 9, and 9 / 2 = 4
    // lie on either side.
    ColumnCounts<Count, Sum> counts(mask_.width, part.width, (int32_t)(areaOf(mask_) / 2));
    for (int32_t i = 0; i < mask_.height; ++i) counts.add(rowAt(i), step);
    for (int32_t i = 0;; ++i) {
      counts.find([&](int window, int byte, int rank) { put(i, window, byte, rank); });
      // Returns before the exchange, because the row after the last window's may not exist.
      if (i == part.height - 1) return;
      // Moves the windows down by one row. With a mask of height 5, row 0 leaves and row 5 enters,
      // instead of all 5 being counted again.
      counts.exchange(rowAt(i), rowAt(i + mask_.height), step);
    }
  }
  void findBytes(VekImageSize part, int step, auto rowAt, auto put) {
    // Counts in bytes leave room on the stack for a local tile; beside one in memory they are no faster.
    const bool areSmall = plan_.isTileLocal() && ColumnCounts<uint8_t, uint16_t>::canCount(mask_);
    // The narrowest counters come first, and each kind is taken only if its canCount() accepts the
    // mask; the last one is the fallback for all others.
    if (ColumnCounts<uint8_t, uint8_t>::canCount(mask_)) findBytesBy<uint8_t, uint8_t>(part, step, rowAt, put);
    else if (areSmall) findBytesBy<uint8_t, uint16_t>(part, step, rowAt, put);
    else findBytesBy<uint16_t, uint16_t>(part, step, rowAt, put);
  }

  // For bytes the value that the counts find is the median itself, so the rank is not needed. Both
  // source and result step by `channels_`, which keeps to one channel.
  void findInColumns() {
    forEachPart([&](VekImageSize part, auto rowAt, Image<T> dst) {
      findBytes(part, channels_, rowAt, [&](int32_t i, int window, int byte, int) {
        dst.row(i)[window * channels_] = (uint8_t)byte;
      });
    });
  }

  // Not inlined, so that the stack holds this array only while a local tile is in use. The plan
  // must have sized its parts to fit it.
  [[gnu::noinline]] void findInLocalTiles() {
    alignas(16) uint8_t memory[MedianPlan::localSize];
    findInTiles(WorkBuffer(memory, sizeof(memory)));
  }
  void findInTiles(WorkBuffer memory) {
    if (plan_.method == MedianMethod::sortedTile) findInSortedTiles(memory);
    else if (plan_.method == MedianMethod::rankedTile16) findInRankedTiles<uint16_t>(memory);
    else findInRankedTiles<uint32_t>(memory);
  }

  // Finds medians in two steps. After tile.sort(), each sample has a byte in tile.parts(), and
  // counting these bytes as for an image of bytes tells which byte the median has. tile.find()
  // then uses the rank that the counts report to get the element itself.
  [[gnu::noinline]] void findInSortedTiles(WorkBuffer memory) {
    SortedTile<T> tile(memory, plan_.part.height + mask_.height - 1);
    forEachPart([&](VekImageSize part, auto rowAt, Image<T> dst) {
      tile.sort(tileOf(part, mask_), channels_, rowAt);
      // The step is 1 and not `channels_`, because the tile holds the bytes of a single channel;
      // only the result goes back between the other channels.
      findBytes(part, 1, [&](int32_t i) { return tile.parts(i); }, [&](int32_t i, int window, int rankPart, int rank) {
        putKey(tile.find(rankPart, rank, window, i, mask_), dst.row(i) + window * channels_);
      });
    });
  }

  template <class Place>
  [[gnu::noinline]] void findInRankedTiles(WorkBuffer memory) {
    // Made once for the largest part, then sorted anew for each part and channel. Smaller parts at
    // the edges fit into the same memory.
    RankedTile<T, Place> tile(memory, tileOf(plan_.part, mask_), mask_);
    forEachPart([&](VekImageSize part, auto rowAt, Image<T> dst) {
      tile.sort(tileOf(part, mask_), mask_, channels_, rowAt);
      tile.findMedians(dst, channels_);
    });
  }

  // Layouts that do not write all channels have their last one skipped: it is neither filtered nor
  // copied.
  int colours() const { return writesAll<Row> ? channels_ : 3; }

  // Only a reference, so the plan must outlive this object.
  const MedianPlan& plan_;
  int channels_;
  RowsUnderMasks<T> source_;
  Image<T> dst_;
  VekImageSize roi_, mask_;
};

// --- With borders -------------------------------------------------------------------------------------------------

template <class Row, int Size, class T>
void filterSquares(int channels, Image<const T> src, Image<T> dst, VekImageSize roi, const Border& border,
                   WorkBuffer memory) {
  constexpr int reach = Size / 2;
  ImageRows<T> source(src, roi, channels, {reach, reach, reach, reach}, border, memory);
  // The columns that the rows really have. The pointers below start at the first of them, and
  // squareMedians() gets the border for whatever the windows need beyond.
  const Span there = {source.firstColumn, source.endColumn};
  CareForNans<T> withCareForNans;
  for (int32_t y = 0; y < roi.height; ++y) {
    const T* rows[Size];
    // For size 3 and y = 0 these are rows -1, 0 and 1; the source supplies those outside the
    // image.
    for (int32_t j = 0; j < Size; ++j) rows[j] = source[y + j - reach] + there.first * channels;
    squareMedians<Row, Size>(rows, there, dst.row(y), roi.width, channels, border, withCareForNans);
  }
}

// For 3x3 integers.
template <class Layout, class T>
void filterStrips(Image<const T> src, Image<T> dst, VekImageSize roi, const Border& border, void* workBuffer) {
  using Strip = MedianStrip3x3<Layout, T>;
  constexpr int32_t channels = Layout::channels, least = Strip::least, most = Strip::most / channels;
  WorkBuffer memory(workBuffer, borderBufferSize(roi, {3, 3}, elementType<T>, channels));
  ImageRows<T> source(src, roi, channels, {1, 1, 1, 1}, border, memory);
  // Each strip runs down the whole image before the next one starts, and that one still reads
  // columns of this one. So src and dst must differ, which filterMedianBorder() checks.
  for (int32_t x = 0, width; x < roi.width; x += width) {
    width = roi.width - x;
    // If a strip took at most 100 columns and at least 10, 105 columns would be split into 95 and
    // 10, not into 100 and a rest of 5 that is too narrow.
    if (width > most) width = std::min(most, width - least);  // leaves enough for another one
    const size_t n = (size_t)width * channels;
    // The columns on either side of the strip. Within the image they are ordinary neighbours;
    // beyond it the border names the column to use, or none if it has a fixed pixel.
    const int32_t before = border.column(x - 1, roi.width), after = border.column(x + width, roi.width);
    const auto rowAt = [&](int32_t y) {
      const T* const row = source[y];
      const auto at = [&](int32_t column) {
        return column == noSource ? border.pixel<T>() : row + (ptrdiff_t)column * channels;
      };
      return typename Strip::Row(at(x), n, at(before), at(after));
    };
    // Takes the rows that the strip yields above and below the image. It has room for the widest
    // strip.
    T unwanted[Strip::most];
    const auto to = [&](int32_t y) {
      return 0 <= y && y < roi.height ? dst.row(y) + (ptrdiff_t)x * channels : unwanted;
    };
    Strip strip;
    // Two rows enter and two rows of medians leave: rows y + 1 and y + 2 complete the windows of y
    // and y + 1. The first round only fills the strip. With height 3, the last round has y = 2 and
    // gets row 3 twice, since the border reaches no further, and its second result is unwanted.
    for (int32_t y = -2; y < roi.height; y += 2)
      strip.add(rowAt(y + 1), rowAt(std::min(y + 2, roi.height)), n, to(y), to(y + 1));
  }
}

// Chooses where the rows come from: small squares read the source directly, other filters read the
// image's surroundings where they lie if they can, and the rest, including all filtering in place,
// work on copies.
template <class Row, class T>
[[gnu::noinline]] void filterWithBorder(int channels, Image<const T> src, Image<T> dst, VekImageSize roi,
                                        VekImageSize mask, const Border& border, void* workBuffer) {
  // The caller passes no length for the buffer, so it is computed again just as
  // vekiFilterMedianBorderGetBufferSize reports it. The two must stay in step.
  const int64_t told = ToldSize(borderBufferSize(roi, mask, elementType<T>, channels)).bytes;
  WorkBuffer memory(workBuffer, told);
  const bool inPlace = src.data == dst.data;
  if (!inPlace && mask.width == mask.height && takesNetwork<T>(roi, mask)) {
    // takesNetwork() must accept no squares but 3x3 and 5x5, as every width other than 3 is
    // treated as 5 here.
    if (mask.width == 3) return filterSquares<Row, 3>(channels, src, dst, roi, border, memory);
    return filterSquares<Row, 5>(channels, src, dst, roi, border, memory);
  }
  const Reach reach = reachOf(mask);
  const auto find = [&](const MedianPlan& plan, RowsUnderMasks<T> rows) {
    Medians<Row, T>(plan, channels, rows, dst, roi, mask).find(memory);
  };
  // In place this is ruled out even if the border is in memory, because windows further down would
  // read medians instead of pixels. Without copies, the plan gets a row size of 0.
  if (!inPlace && border.isInMemory()) {
    const RowsUnderMasks<T> rows(src.from(-reach.left, -reach.top, channels));
    return find(makePlan<T>(roi, mask, {told, 0}), rows);
  }
  // Bytes of one copied row: 100 pixels under a mask of width 5, with three channels of 16 bits,
  // take 104 * 3 * 2 = 624. The cast comes first, so that the product does not overflow 32 bits.
  const int64_t rowSize = ((int64_t)roi.width + mask.width - 1) * channels * sizeof(T);
  const MedianPlan plan = makePlan<T>(roi, mask, {told, rowSize});
  // Comes after the plan, whose parts decide how many rows must be kept at the same time.
  BorderedRows<T> copies(src, roi, channels, reach, border, memory, tileOf(plan.part, mask).height);
  find(plan, RowsUnderMasks<T>(copies, reach, channels));
}

template <class Layout, class T>
VekStatus filterMedianBorder(Layout, Image<const T> src, Image<T> dst, VekImageSize roi, VekImageSize mask,
                             VekBorderMode mode, const T* value, void* workBuffer) {
  // Only images of one channel have their strides checked. Joining the two with | finds a wrong
  // bit in either: for floats, strides 1024 and 1026 give 1026 & 3 = 2, which is refused.
  const bool aligned = Layout::channels > 1 || ((src.stride | dst.stride) & (sizeof(T) - 1)) == 0;
  if (Check check = Check()
                        .pointers(src.data, dst.data, workBuffer)
                        .size(roi)
                        .require(aligned, vekStatusMisalignedStep)
                        .require(isOdd(mask), vekStatusInvalidMask)
                        .require(isUsualBorder(mode), vekStatusBadBorderType)
                        .require(!needsValue(mode) || value, vekStatusNullPointer))
    return check;

  // The median of a single pixel is that pixel, so neither border nor buffer is used, although the
  // buffer's pointer is checked above.
  if (mask.width == 1 && mask.height == 1) {
    mapImage<Layout>(Unchanged(), roi, dst, src);
  } else {
    const Border border = borderOf<Layout>(mode, value);
    const auto filter = [&] {
      // Keeps MedianStrip3x3 from being instantiated for floats. Integers that it cannot serve go
      // on to filterWithBorder().
      if constexpr (std::is_integral_v<T>)
        if (src.data != dst.data && MedianStrip3x3<Layout, T>::canFind(roi, mask))
          return filterStrips<Layout>(src, dst, roi, border, workBuffer);
      filterWithBorder<RowLayout<Layout>>(Layout::channels, src, dst, roi, mask, border, workBuffer);
    };
    // A mask with a network runs without hidden exceptions only if src and dst differ; in place,
    // any mask has them hidden.
    hasNetwork(mask) && src.data != dst.data ? filter() : withoutExceptions(filter);
  }
  return vekStatusOk;
}

// --- With an anchor -----------------------------------------------------------------------------------------------

template <class Layout, class T>
VekStatus filterMedianAnchored(Layout, Image<const T> src, Image<T> dst, VekImageSize roi, VekImageSize mask,
                               VekImagePoint anchor, void* workBuffer) {
  constexpr bool isDouble = std::is_same_v<T, double>;
  // Bytes that the windows of one row read. 100 float pixels with three channels under a mask of
  // width 5 need 104 * 3 * 4 = 1248, and a smaller source stride is refused, except for doubles.
  const int64_t rowSize = ((int64_t)roi.width + mask.width - 1) * Layout::channels * sizeof(T);
  const bool isCopy = mask.width == 1 && mask.height == 1;
  // Doubles need a work buffer whatever the mask. Floats may pass null if the mask is 1x1 or has a
  // network.
  if (Check check = Check()
                        .pointers(src.data, dst.data)
                        .require(!isDouble || workBuffer, vekStatusNullPointer)
                        .size(roi)
                        .strides(src.stride, dst.stride)
                        .require(isOdd(mask), vekStatusInvalidMask)
                        .require(anchor.x >= 0 && anchor.x < mask.width && anchor.y >= 0 && anchor.y < mask.height,
                                 vekStatusAnchorOutsideMask)
                        .require(isDouble || src.stride >= rowSize, vekStatusInvalidStep)
                        .require(isCopy || hasNetwork(mask) || workBuffer, vekStatusNullPointer))
    return check;

  // Steps back from the anchor to the mask's first pixel: anchor (1, 1) starts one row up and one
  // pixel to the left. No border is made here, so the caller must have all pixels under the
  // windows in memory.
  const Image<const T> first = src.from(-anchor.x, -anchor.y, Layout::channels);
  if (isCopy) {
    mapImage<Layout>(Unchanged(), roi, dst, src);
  } else {
    const auto filter = [&] {
      // Must be the size that getAnchoredSize() reports, as the buffer comes without its length.
      const WorkBuffer memory(workBuffer, anchoredBufferSize<T>(mask));
      const MedianPlan plan = makePlan<T>(roi, mask, {(int64_t)memory.size(), 0});
      Medians<RowLayout<Layout>, T>(plan, Layout::channels, RowsUnderMasks<T>(first), dst, roi, mask).find(memory);
    };
    hasNetwork(mask) ? filter() : withoutExceptions(filter);
  }
  return vekStatusOk;
}

// The size depends on the element type and the mask alone; the image's size and the channels are
// only checked.
template <class T>
VekStatus getAnchoredSize(VekImageSize roi, VekImageSize mask, int32_t channels, int32_t* size) {
  if (Check check = Check()
                        .pointers(size)
                        .size(roi)
                        .require(isOdd(mask), vekStatusInvalidMask)
                        .channels(channels, 1, 3, 4))
    return check;
  return report(anchoredBufferSize<T>(mask), size);
}

// --- Crosses, and windows whose middle counts several times -------------------------------------------------------

template <class Layout, class T>
VekStatus filterMedianCross(Layout, Image<const T> src, Image<T> dst, VekImageSize roi, VekFixedMask mask) {
  // Takes the median of the middle pixel and its neighbours in the same row and column: 5 pixels
  // for 3x3, 9 for 5x5. There is no border, so 1 or 2 pixels around the image must be readable.
  if (Check check = Check()
                        .pointers(src.data, dst.data)
                        .size(roi)
                        .strides(src.stride, dst.stride)
                        .require(mask == vekMask3x3 || mask == vekMask5x5, vekStatusInvalidMask))
    return check;
  // Neighbours in a row are this many elements apart, so row - c is the same channel of the pixel
  // to the left.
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
  // Stands for sorting the 8 neighbours together with `weight` copies of the middle. Neighbours 1
  // to 8, a middle of 9 and weight 3 give min(max(9, 3), 6) = 6, which is also the sixth of the 11
  // values 1 to 8, 9, 9, 9. The weight must be odd and at most 7, or the indices leave the array.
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
    // The pixel at (0, 0) has to come first, as the functor takes its first argument for the
    // middle. The others may come in any order, because they are sorted.
    mapRow<C1, 16>(WeightedMedian<weight>(), dst.row(y), roi.width, at(0, 0), at(-1, -1), at(0, -1), at(1, -1),
                   at(-1, 0), at(1, 0), at(-1, 1), at(0, 1), at(1, 1));
  }
}

}  // namespace

}  // namespace vek

using namespace vek;

// Makes one exported function for an element type and a layout. A new type must also be admitted
// by vekiFilterMedianBorderGetBufferSize.
#define MEDIAN_BORDER(type, layout)                                                                                   \
  VEK_BORDER_FILTER(vekiFilterMedianBorder_##type##_##layout##R, Element##type, Element##type, layout,                \
                    filterMedianBorder, (VekImageSize, maskSize))
VEK_LAYOUTS(MEDIAN_BORDER, 8u)
VEK_LAYOUTS(MEDIAN_BORDER, 16u)
VEK_LAYOUTS(MEDIAN_BORDER, 16s)
MEDIAN_BORDER(32f, C1)

VEK_EXPORT vekiFilterMedianBorderGetBufferSize(VekImageSize roi, VekImageSize maskSize, VekElementType elementType,
                                               int32_t channelCount, int32_t* bufferSize) {
  // Floats pass with one channel only, like the functions made above.
  const bool hasType = elementType == vekElement8u || elementType == vekElement16u || elementType == vekElement16s ||
                       (elementType == vekElement32f && channelCount == 1);
  if (Check check = Check()
                        .pointers(bufferSize)
                        .size(roi)
                        .require(isOdd(maskSize), vekStatusInvalidMask)
                        .channels(channelCount, 1, 3, 4)
                        .require(hasType, vekStatusUnsupportedDataType))
    return check;
  return report(borderBufferSize(roi, maskSize, elementType, channelCount), bufferSize);
}

// These functions take an anchor instead of a border mode, and a work buffer whose size the two
// functions below report.
#define MEDIAN(type, layout)                                                                      \
  VEK_IMAGE_TO_IMAGE(vekiFilterMedian_##type##_##layout##R, Element##type, Element##type, layout, \
                     filterMedianAnchored, (VekImageSize, maskSize), (VekImagePoint, anchor), (uint8_t*, workBuffer))
MEDIAN(32f, C3)
MEDIAN(32f, C4)
MEDIAN(64f, C1)

VEK_EXPORT vekiFilterMedianGetBufferSize_32f(VekImageSize roi, VekImageSize maskSize, int32_t channelCount,
                                             int32_t* bufferSize) {
  return getAnchoredSize<float>(roi, maskSize, channelCount, bufferSize);
}
VEK_EXPORT vekiFilterMedianGetBufferSize_64f(VekImageSize roi, VekImageSize maskSize, int32_t channelCount,
                                             int32_t* bufferSize) {
  return getAnchoredSize<double>(roi, maskSize, channelCount, bufferSize);
}

#define MEDIAN_CROSS(type, layout)                                                                     \
  VEK_IMAGE_TO_IMAGE(vekiFilterMedianCross_##type##_##layout##R, Element##type, Element##type, layout, \
                     filterMedianCross, (VekFixedMask, mask))
// The layout AC4 filters three channels and leaves the fourth of dst as it is.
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
  // Even weights are treated as the odd one below: 4 filters as 3 does. From 9 on the middle
  // outnumbers its 8 neighbours and is always the median, so the image is copied.
  if (weight <= 2) filterMedianWeighted<1>(from, to, roi);
  else if (weight <= 4) filterMedianWeighted<3>(from, to, roi);
  else if (weight <= 6) filterMedianWeighted<5>(from, to, roi);
  else if (weight <= 8) filterMedianWeighted<7>(from, to, roi);
  else mapImage<C1>(Unchanged(), roi, to, from);
  // The warning comes with a finished image: the filter has run with the lower weight.
  return weight % 2 == 0 ? vekStatusEvenWeightWarning : vekStatusOk;
}
