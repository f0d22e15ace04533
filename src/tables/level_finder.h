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
//
// Levels at even distances, which most are, have a cell each, and these need not be made. Where levels crowd, many
// would share one. Then the range is first cut into parts, as many in each octave, and each part into cells of its own,
// the more the more levels it has.
class LevelFinder {
 public:
  static constexpr int32_t maxSteps = 1020;

  // Whether the levels are at even distances. If not, make() is called next.
  bool takeEven(const float* levels, int32_t count);
  void make(const float* levels, int32_t count, int32_t steps);

  // Whether parts, which are made after the cells, save more time than they take.
  bool wantsParts(int64_t pixels) const {
    return pixels * std::bit_width((uint32_t)(most_ - 1) / window) > 1000 + count_;
  }
  void makeParts();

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

  // How many levels the cells have: each one, some one and others none, or any number.
  enum Kind { even, sparse, crowded };
  Kind kind() const { return most_ <= 1 ? sparse : crowded; }

  // What the cells of elements are found by; the parts where levels are crowded.
  const Range& rangeFor(Kind kind) const { return kind == crowded ? whole_ : parts_[0].range; }
  template <Kind kind>
  using Op = std::conditional_t<kind == crowded, PartOf, CellOf>;

  // How many levels are not above x, which is in this cell, or part; none where it is not a number. Where all are, it
  // may be more than there are.
  template <Kind kind>
  VEK_INLINE int32_t levelsUpTo(float x, int32_t cell) const {
    if constexpr (kind == even) return cell + std::islessequal(loadOne(levels_ + cell), x);
    else if constexpr (kind == sparse) return cells_[cell].below + std::islessequal(cells_[cell].level, x);
    else return crowdedUpTo(x, cellIn(parts_[cell], x));
  }

 private:
  static constexpr int32_t maxParts = 256, maxCells = maxSteps + 5;
  static constexpr int32_t window = 4;  // so many levels are compared at once

  struct Cell {
    float level;    // one that is in it, or a NaN
    int32_t below;  // how many are in the cells before
  };
  struct Part {
    Range range;
    int32_t firstCell;
  };

  VEK_INLINE static int32_t cellIn(const Part& part, float x) {
    const auto& [least, most, scale] = part.range;
    return part.firstCell + (int32_t)((std::min(std::max(least, x), most) - least) * scale);
  }

  VEK_INLINE int32_t crowdedUpTo(float x, int32_t cell) const {
    int32_t found = cells_[cell].below;
    // Halving without branches, which would be mispredicted half of the time. Levels of later cells are above x. Reads
    // stay among the levels: if the last one is not above x, none is.
    for (int32_t step = firstStep_; step >= window; step /= 2) {
      const bool isNotAbove = loadOne(levels_ + std::min(found + step, count_) - 1) <= x;
      found += step & -(int32_t)isNotAbove;
    }
    found = std::min(found, lastWindow_);
    return found + std::popcount(laneBits(load<window>(levels_ + found) <= x));
  }

  float levelAt(int32_t k) const { return loadOne(levels_ + k); }
  Range finiteRange(int32_t first, int32_t end) const;
  void fillCells(const Part& part, int32_t cells, int32_t first, int32_t end);

  const float* levels_;
  int32_t count_, most_;  // levels, in all and in any one cell
  int32_t firstStep_, lastWindow_;
  float few_[window];  // the levels, where there are fewer than these
  Range whole_;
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
    // For few pixels it does not pay to make many cells.
    const int64_t pixels = areaOf(roi);
    if (kind_ != LevelFinder::even) {
      const auto mostSteps = (int32_t)std::min<int64_t>(pixels / 4 + 1, LevelFinder::maxSteps);
      for (int c = 0; c < Layout::colours; ++c) {
        const auto make = [&](int32_t steps) { finders_[c].make(levels[c], counts[c], steps); };
        const auto steps = (int32_t)std::min<int64_t>(4 * (int64_t)counts[c], mostSteps);
        make(steps);
        // For many pixels it pays to try whether smaller cells have one level each.
        if (finders_[c].kind() == LevelFinder::crowded && steps < mostSteps) make(mostSteps);
        kind_ = std::max(kind_, finders_[c].kind());
      }
      for (LevelFinder& finder : finders_) if (finder.wantsParts(pixels)) finder.makeParts();
    }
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
