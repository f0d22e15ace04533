// Where floats lie among levels that don't decrease.
#pragma once

#include <algorithm>
#include <cmath>

#include "frame/lane_moves.h"
#include "frame/rows.h"

namespace vek {

// The range of a channel's finite levels is cut into equal cells. Rounding may move a level into the cell beside its
// own, but it moves elements just so: those in lower cells are below the level, and those in higher cells are not. What
// an element is left to be compared with are the levels in its own cell, mostly one or none.
class LevelFinder {
 public:
  enum Kind {
    even,    // at even distances, as most levels are: each has a cell of its own, and these need not be made
    sparse,  // no cell has two levels
    crowded  // cells have any number of levels, and the range may be cut twice; see Part
  };

  // Whether the levels are at even distances. If not, make() is called next.
  bool takeEven(const float* levels, int32_t count);
  // Returns whether the levels are sparse or crowded. The more pixels there are, the more time this takes, and saves.
  Kind make(const float* levels, int32_t count, int64_t pixels);

  struct Range {
    float least, most, scale;
  };
  // The cell of each element x; a NaN is in the first.
  struct CellOf {
    VEK_INLINE auto operator()(const auto& x, const auto& least, const auto& most, const auto& scale) const {
      return truncateToInt((min(max(x, least), most) - least) * scale);
    }
  };
  // The same for parts. The bits of floats, as integers, are as many in each octave. Adding 0 takes denormals as 0 for
  // callers who do: minima and maxima keep them.
  struct PartOf {
    VEK_INLINE static auto place(const auto& x) {
      const auto value = x + 0.0f;
      return toFloat(bitsAs<int32_t>(magnitude(value))) | signOf(value);
    }
    VEK_INLINE auto operator()(const auto& x, const auto& least, const auto& most, const auto& scale) const {
      return truncateToInt((place(min(max(x, least), most)) - place(least)) * scale);
    }
  };

  // What an element is looked up by first, with its range: its part where levels are crowded, otherwise its cell.
  template <Kind kind>
  using Op = std::conditional_t<kind == crowded, PartOf, CellOf>;
  const Range& rangeFor(Kind kind) const { return kind == crowded ? whole_ : parts_[0].range; }

  // How many levels are not above x, for which Op found this place; none where it is not a number. For infinity it may
  // be more than there are.
  template <Kind kind>
  VEK_INLINE int32_t levelsUpTo(float x, int32_t place) const {
    if constexpr (kind == even) return place + std::islessequal(loadOne(levels_ + place), x);
    else if constexpr (kind == sparse) return cells_[place].below + std::islessequal(cells_[place].level, x);
    else return countFrom(x, cells_[cellIn(parts_[place], x)].below);
  }

 private:
  static constexpr int32_t maxSteps = 1020, maxCells = maxSteps + 5, maxParts = 256;
  static constexpr int32_t window = 4;  // so many levels are compared at once

  struct Cell {
    float level;    // one that is in it, or a NaN
    int32_t below;  // how many are in the cells before
  };
  // Where levels crowd, many would share a cell. So the range is cut into parts, as many in each octave, and each part
  // into cells of its own, the more the more levels it has. Until it is, all is in the first part.
  struct Part {
    Range range;
    int32_t firstCell;
  };

  VEK_INLINE static int32_t cellIn(const Part& part, float x) {
    const auto& [least, most, scale] = part.range;
    return part.firstCell + (int32_t)((std::min(std::max(least, x), most) - least) * scale);
  }

  // The same where so many levels are in lower cells than x. Those in higher cells are above it, and may be compared.
  VEK_INLINE int32_t countFrom(float x, int32_t found) const {
    // Halving without branches, which would be mispredicted half of the time. Reads stay among the levels: if the last
    // one is not above x, none is.
    for (int32_t step = firstStep_; step >= window; step /= 2) {
      const bool isNotAbove = loadOne(levels_ + std::min(found + step, count_) - 1) <= x;
      found += step & -(int32_t)isNotAbove;
    }
    found = std::min(found, lastWindow_);
    return found + std::popcount(laneBits(load<window>(levels_ + found) <= x));
  }

  Range finiteRange(int32_t first, int32_t end) const;
  void makeCells(int32_t steps);
  void makeParts();
  void fillCells(const Part& part, int32_t cells, int32_t first, int32_t end);

  const float* levels_;
  int32_t count_, most_;  // levels, in all and in any one cell
  int32_t firstStep_, lastWindow_;
  float few_[window];  // the levels, where there are fewer than these
  Range whole_;        // that of the parts
  Part parts_[maxParts];
  Cell cells_[maxCells];
};

// The levels of all channels of an image. They may be at any address, and are read as long as this is in use.
template <class Layout>
class LevelFinders {
 public:
  LevelFinders(const float* const* levels, const int32_t* counts, VekImageSize roi) {
    int even = 0;
    while (even < Layout::colours && finders_[even].takeEven(levels[even], counts[even])) ++even;
    kind_ = even == Layout::colours ? LevelFinder::even : LevelFinder::sparse;
    if (kind_ != LevelFinder::even)
      for (int c = 0; c < Layout::colours; ++c)
        kind_ = std::max(kind_, finders_[c].make(levels[c], counts[c], areaOf(roi)));
    float least[Layout::colours], most[Layout::colours], scale[Layout::colours];
    for (int c = 0; c < Layout::colours; ++c) {
      const LevelFinder::Range& range = finders_[c].rangeFor(kind_);
      least[c] = range.least;
      most[c] = range.most;
      scale[c] = range.scale;
    }
    least_ = perChannel<Layout>(least);
    most_ = perChannel<Layout>(most);
    scale_ = perChannel<Layout>(scale);
  }

  static bool areEven(const float* const* levels, const int32_t* counts) {
    LevelFinder finder;
    for (int c = 0; c < Layout::colours; ++c)
      if (!finder.takeEven(levels[c], counts[c])) return false;
    return true;
  }

  // f(i, c, x, found) for each element x of a row of n. It is of channel c, of whose levels `found` are not above it.
  template <class F>
  void forEach(const float* row, size_t n, F f) const {
    if (kind_ == LevelFinder::even) find<LevelFinder::even>(row, n, f);
    else if (kind_ == LevelFinder::sparse) find<LevelFinder::sparse>(row, n, f);
    else find<LevelFinder::crowded>(row, n, f);
  }

 private:
  template <LevelFinder::Kind kind, class F>
  void find(const float* row, size_t n, F f) const {
    constexpr size_t piece = 768;  // whole pixels, also of three channels
    int32_t cells[piece];
    for (size_t start = 0; start < n; start += piece) {
      const size_t count = std::min(piece, n - start);
      mapRow<Layout, 4>(LevelFinder::Op<kind>(), cells, count, RowSource<float>{row + start}, least_.row(0),
                        most_.row(0), scale_.row(0));
      for (size_t i = 0; i < count; i += Layout::channels)
#pragma GCC unroll 4  // takes a fifth less time
        for (int c = 0; c < Layout::colours; ++c) {
          const float x = loadOne(row + start + i + c);
          f(start + i + c, c, x, finders_[c].template levelsUpTo<kind>(x, cells[i + c]));
        }
    }
  }

  using ChannelValues = decltype(perChannel<Layout>((const float*)nullptr));
  LevelFinder::Kind kind_;
  ChannelValues least_, most_, scale_;
  LevelFinder finders_[Layout::colours];
};

}  // namespace vek
