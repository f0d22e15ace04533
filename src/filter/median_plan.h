// How medians are found: a plan is made from the mask and the memory that callers were told to bring.
//
// Fixed for callers: the sizes they are told (borderBufferSize, anchoredBufferSize). The plan is free.
#pragma once

#include <algorithm>

#include "filter/median_counts.h"
#include "filter/median_merges.h"
#include "filter/median_rows.h"
#include "filter/ranked_tile.h"
#include "filter/sorted_tile.h"
#include "frame/assert.h"
#include "frame/image.h"
#include "frame/spec.h"

namespace vek {

enum class MedianMethod {
  network,         // few pixels: minima and maxima
  merges,          // small masks: minima and maxima, which windows above and beside each other share
  countedColumns,  // bytes: each column of the windows knows how many it has of each value
  sortedTile,      // wider elements: the same of their ranks in a tile
  rankedTile16,    // a bit for each pixel of a tile that can be a median, by ranks that take 16 bits
  rankedTile32,    //   or 32
  rowByRow         // bytes: a histogram follows the window. Needs no memory
};

// How the medians under a mask are found: in parts of so many windows, which may share a tile, or one row at a time.
struct MedianPlan {
  MedianMethod method = MedianMethod::rowByRow;
  VekImageSize part = {1, 1};
  int64_t tileSize = 0;  // in memory

  // Small tiles need no work buffer.
  static constexpr int64_t localSize = 48 << 10;
  bool isTileLocal() const { return tileSize <= localSize; }
};

// What callers were told to bring, and what a row with its border takes of it where rows are copied.
struct MedianMemory {
  int64_t told, rowSize;
};

// The pixels under a part's windows.
constexpr VekImageSize tileOf(VekImageSize part, VekImageSize mask) {
  return {part.width + mask.width - 1, part.height + mask.height - 1};
}

inline bool hasRoom(const MedianPlan& plan, VekImageSize mask, MedianMemory memory) {
  const int64_t rows = memory.rowSize * tileOf(plan.part, mask).height;
  return rows + (plan.isTileLocal() ? 0 : plan.tileSize) <= memory.told;
}

// Makes the parts smaller until there is memory for them, down to `least`. Where there is none even then, the plan goes
// row by row, which is for bytes alone.
MedianPlan fitted(MedianPlan plan, VekImageSize least, VekImageSize mask, MedianMemory memory, auto tileSizeFor) {
  for (;;) {
    plan.tileSize = tileSizeFor(tileOf(plan.part, mask));
    if (hasRoom(plan, mask, memory)) return plan;
    if (plan.part.width <= least.width && plan.part.height <= least.height) return {};
    plan.part.width = std::max((int32_t)(plan.part.width * 7ll / 8), least.width);
    plan.part.height = std::max((int32_t)(plan.part.height * 7ll / 8), least.height);
  }
}

// The parts that take the least time, among those that there is memory for. Most of it is for the pixels of all tiles.
// As measured, each row of a tile takes as long as 8 more pixels, no tile less than 150 of them, and the way to each
// median as long as 1/50000 of its tile.
template <class T>
MedianPlan planRanks(VekImageSize windows, VekImageSize mask, MedianMemory memory) {
  const auto quotientUp = [](int32_t x, int32_t by) { return (x - 1) / by + 1; };
  MedianPlan best;
  int64_t leastTime = INT64_MAX;
  for (int32_t down = 1, height = 0; height != 1; down += (down + 7) / 8) {
    height = quotientUp(windows.height, down);
    for (int32_t across = 1, width = 0; width != 1; across += (across + 7) / 8) {
      width = quotientUp(windows.width, across);
      const VekImageSize tile = tileOf({width, height}, mask);
      const int64_t tileTime = std::max<int64_t>(areaOf({tile.width + 8, tile.height}), 150);
      const int64_t time = (areaOf({across, down}) + areaOf(windows) / 50000) * tileTime;
      if (time >= leastTime) continue;
      const bool isShort = RankedTile<T, uint16_t>::canRank(tile, mask);
      const MedianPlan plan = {
          isShort ? MedianMethod::rankedTile16 : MedianMethod::rankedTile32, {width, height},
          isShort ? RankedTile<T, uint16_t>::sizeFor(tile, mask) : RankedTile<T, uint32_t>::sizeFor(tile, mask)};
      if (hasRoom(plan, mask, memory)) best = plan, leastTime = time;
    }
  }
  VEK_ASSERT(leastTime < INT64_MAX);  // there is always room for one window
  return best;
}

// Merges are faster under 5x5 pixels, if these are no doubles and there are some rows of them.
template <class T>
constexpr bool takesNetwork(VekImageSize roi, VekImageSize mask) {
  return hasNetwork(mask) && (sizeof(T) == 8 || areaOf(mask) < 25 || roi.height < 12);
}

// Each mask takes the method that was measured to be the fastest for it: counts of columns take time for the mask's
// width, a histogram that follows the window for its height, ranked tiles for its shorter side.
template <class T>
MedianPlan makePlan(VekImageSize roi, VekImageSize mask, MedianMemory memory) {
  if (takesNetwork<T>(roi, mask)) return {MedianMethod::network};
  // Down a few columns of bytes, a histogram is faster under high masks.
  const bool areFewBytes = sizeof(T) == 1 && mask.height > 9 && roi.width < 4;
  if (hasMerges<T>(mask) && !areFewBytes) {
    // All rows of a part go to the network where one of them shows its order.
    int64_t rows = hasNetwork(mask) ? std::min(roi.height, 64) : roi.height;
    if (memory.rowSize > 0) {
      const int64_t most = memory.told / memory.rowSize - mask.height + 1, together = windowsTogether(mask.height);
      rows = std::min(rows, most < together ? most : most / together * together);
    }
    VEK_ASSERT(rows > 0);
    return {MedianMethod::merges, {roi.width, (int32_t)rows}};
  }
  const auto isLong = [](int64_t side, int64_t other) { return 2 * side > 3 * other + 30; };
  const bool isWide = isLong(mask.width, mask.height), isHigh = isLong(mask.height, mask.width);
  using Counts = ColumnCounts<uint16_t, uint16_t>;
  const bool countsColumns = Counts::canCount(mask) && !isWide && (sizeof(T) == 1 || !isHigh);
  const int32_t windows = countsColumns ? Counts::windowsAtOnce(mask.width) : 0;

  if constexpr (sizeof(T) == 1) {
    if (!countsColumns) return {};
    return fitted({MedianMethod::countedColumns, {windows, roi.height}}, {windows, 1}, mask, memory,
                  [](VekImageSize) { return 0; });
  } else {
    // One or two medians are found each alone, instead of in a tile that is sorted for both.
    if (areaOf(roi) <= 2) return planRanks<T>({1, 1}, mask, memory);
    using Tile = SortedTile<T>;
    // A tile that is hardly higher than the mask is sorted for few results.
    const int32_t least = std::min(roi.height, mask.height);
    int32_t most = std::min(roi.height, Tile::mostRows - mask.height + 1);
    // Under small masks, a tile whose parts are one register each saves more than a high one.
    const int32_t few = countsColumns ? Tile::fewPixels / tileOf({windows, 1}, mask).width - mask.height + 1 : 0;
    if (few >= mask.height) most = std::min(most, few);
    if (countsColumns && least <= most) {
      const MedianPlan plan = fitted({MedianMethod::sortedTile, {windows, most}}, {windows, least}, mask, memory,
                                     [](VekImageSize tile) { return Tile::sizeFor(tile.height); });
      if (plan.method == MedianMethod::sortedTile) return plan;
    }
    return planRanks<T>(roi, mask, memory);
  }
}

// --- What callers are told ----------------------------------------------------------------------------------------
// In double precision, where no product overflows.

inline double borderBufferSize(VekImageSize roi, VekImageSize mask, VekElementType type, int32_t channels) {
  const double width = roi.width, height = roi.height, maskWidth = mask.width, maskHeight = mask.height;
  const double allColumns = width + maskWidth - 1, allRows = height + maskHeight - 1, area = maskWidth * maskHeight;
  const double right = mask.width / 2, bottom = mask.height / 2;
  const int elementSize = vek::elementSize(type);
  const bool small = mask.width >= roi.width || mask.height >= roi.height;
  const bool isSimple = hasNetwork(mask) || area == 1;

  if (channels > 1) {
    const double bands = std::max(allColumns * (height + bottom - 1), allRows * (width + right - 1));
    const double window = isSimple || elementSize == 1 ? 0 : 8 * area, pixelSize = channels * elementSize;
    const double known = padded((small ? allColumns * allRows : bands) * pixelSize, 32) + window;
    if (known <= mostKeptSize) return known;
    // Twice the rows under the mask are enough.
    return std::max<double>(mostKeptSize, allColumns * std::min(2 * maskHeight, allRows) * pixelSize + window);
  }

  double window = 0;
  if (!isSimple && type != vekElement32f) {
    window = padded((elementSize == 1 ? 4 : 8) * area, 32);
  } else if (!isSimple) {
    if (mask.width == 1 || mask.height == 1) window = 4 * area;
    else if (area < 625) window = 12 * padded(area, 16) + 4 * padded(std::max(maskWidth, maskHeight), 16);
    else window = 28672 + 8 * padded(area, 16);
    if (area >= 51 && area < 625) window += 24576 + 4 * area;
    window = padded(window, 32);
  }
  if (small) return window + padded(allColumns * allRows * elementSize, 32);
  return window + 2 * maskHeight * padded(width * elementSize, 32) + 2 * padded(width * bottom * elementSize, 32) +
         2 * padded(height * right * elementSize, 32) +
         padded(std::max(allColumns * (maskHeight + bottom), allRows * (maskWidth + right)) * elementSize, 32);
}

template <class T>
double anchoredBufferSize(VekImageSize mask) {
  const double area = (double)mask.width * mask.height;
  return std::is_same_v<T, double> ? 136 * (area + 1) : 4 * area;
}

}  // namespace vek
