// Where floats lie among levels that don't decrease.
#pragma once

#include <algorithm>
#include <cmath>

#include "frame/rows.h"

namespace vek {

// The range of a channel's finite levels is cut into equal cells. Rounding may move a level into the cell beside its
// own, but it moves elements just so: those in lower cells are below the level, and those in higher cells are not. What
// an element is left to be compared with are the levels in its own cell, mostly one or none.
//
// Levels at even distances, which most are, have a cell each, and these need not be made.
class LevelFinder {
 public:
  static constexpr int32_t maxSteps = 1020;

  // Whether the levels are at even distances. If not, make() is called next.
  bool takeEven(const float* levels, int32_t count);
  void make(const float* levels, int32_t count, int32_t steps);

  // The cell of each element x; a NaN is in the first.
  struct CellOf {
    VEK_INLINE auto operator()(const auto& x, const auto& least, const auto& most, const auto& scale) const {
      return truncateToInt((min(max(x, least), most) - least) * scale);
    }
  };
  float least, most, scale;

  // How many levels the cells have: each one, some one and others none, or any number.
  enum Kind { even, sparse, dense };
  Kind kind() const { return most_ <= 1 ? sparse : dense; }

  // How many levels are not above x; none where it is not a number.
  template <Kind kind>
  VEK_INLINE int32_t levelsUpTo(float x, int32_t cell) const {
    if constexpr (kind == even) return cell + std::islessequal(loadOne(levels_ + cell), x);
    int32_t found = cells_[cell].below;
    if constexpr (kind == sparse) return found + std::islessequal(cells_[cell].level, x);
    // Halving without branches, which would be mispredicted half of the time. Reads stay among the levels.
    const int32_t end = cells_[cell + 1].below;
    for (int32_t step = (int32_t)std::bit_floor((uint32_t)most_); step > 0; step /= 2) {
      const int32_t next = found + step;
      const bool isNotAbove = loadOne(levels_ + std::min(next, count_) - 1) <= x;
      found += step & -(int32_t)((next <= end) & isNotAbove);
    }
    return found;
  }

 private:
  struct Cell {
    float level;    // one that is in it, or a NaN
    int32_t below;  // how many are in the cells before
  };

  const float* levels_;
  int32_t count_, most_;  // levels, in all and in any one cell
  Cell cells_[maxSteps + 5];
};

// The levels of all channels of an image. They may be at any address, and are read as long as this is in use.
template <class Layout>
class LevelFinders {
 public:
  LevelFinders(const float* const* levels, const int32_t* counts, VekImageSize roi) {
    int even = 0;
    while (even < Layout::colours && finders_[even].takeEven(levels[even], counts[even])) ++even;
    kind_ = even == Layout::colours ? LevelFinder::even : LevelFinder::sparse;
    // For few pixels it does not pay to make many cells.
    const int64_t pixels = areaOf(roi);
    float least[Layout::colours], most[Layout::colours], scale[Layout::colours];
    for (int c = 0; c < Layout::colours; ++c) {
      LevelFinder& finder = finders_[c];
      if (kind_ != LevelFinder::even) {
        const int64_t steps = std::min<int64_t>({4 * (int64_t)counts[c], pixels / 4 + 1, finder.maxSteps});
        finder.make(levels[c], counts[c], (int32_t)steps);
        kind_ = std::max(kind_, finder.kind());
      }
      least[c] = finder.least;
      most[c] = finder.most;
      scale[c] = finder.scale;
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
    else find<LevelFinder::dense>(row, n, f);
  }

 private:
  template <LevelFinder::Kind kind, class F>
  void find(const float* row, size_t n, F f) const {
    constexpr size_t piece = 768;  // whole pixels, also of three channels
    int32_t cells[piece];
    for (size_t start = 0; start < n; start += piece) {
      const size_t count = std::min(piece, n - start);
      mapRow<Layout, 4>(LevelFinder::CellOf(), cells, count, RowSource<float>{row + start}, least_.row(0),
                        most_.row(0), scale_.row(0));
      for (size_t i = 0; i < count; i += Layout::channels)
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
