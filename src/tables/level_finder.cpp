#include "tables/level_finder.h"

namespace vek {

bool LevelFinder::takeEven(const float* levels, int32_t count) {
  levels_ = levels;
  const double lowest = loadOne(levels), highest = loadOne(levels + count - 1);
  constexpr double farthest = 0x1p100;
  if (lowest < -farthest || highest > farthest || highest - lowest < count / farthest) return false;
  const double step = (highest - lowest) / (count - 1);
  // Each level is in the middle of its cell. The largest elements stay below the end of the last one.
  auto& [least, most, scale] = parts_[0].range;
  least = (float)(lowest - 0.5 * step);
  most = (float)(highest + 0.25 * step);
  scale = (float)(1 / step);
  const auto cellsOf = [&](const Lanes<float, 4>& x) {
    return CellOf()(x, broadcast<4>(least), broadcast<4>(most), broadcast<4>(scale));
  };
  auto wanted = Lanes<int32_t, 4>{{0, 1, 2, 3}};
  int32_t k = 0;
  for (; k + 4 <= count; k += 4, wanted += broadcast<4>(4))
    if (anySet(cellsOf(load<4>(levels + k)) != wanted)) return false;
  for (; k < count; ++k)
    if (cellsOf(broadcast<4>(loadOne(levels + k))).v[0] != k) return false;
  return cellsOf(broadcast<4>(most)).v[0] == count - 1;
}

LevelFinder::Kind LevelFinder::make(const float* levels, int32_t count, int64_t pixels) {
  levels_ = levels;
  count_ = count;
  if (count < window) {
    std::fill_n(few_, window, std::numeric_limits<float>::infinity());
    std::memcpy(few_, (const void*)levels, count * sizeof(float));
    levels_ = few_;
  }
  lastWindow_ = std::max(count - window, 0);

  // Many cells pay for many pixels, and then where fewer have several levels.
  const auto mostSteps = (int32_t)std::min<int64_t>(pixels / 4 + 1, maxSteps);
  const auto steps = (int32_t)std::min<int64_t>(4 * (int64_t)count, mostSteps);
  makeCells(steps);
  if (most_ > 1 && steps < mostSteps) makeCells(mostSteps);
  const Kind kind = most_ > 1 ? crowded : sparse;
  // Parts pay for the halvings that they save.
  if (pixels * std::bit_width((uint32_t)(most_ - 1) / window) > 1000 + count) makeParts();
  firstStep_ = (int32_t)std::bit_floor((uint32_t)(most_ - 1));
  return kind;
}

// The lowest and the highest finite level of these, or 0. The largest floats count as infinite: they stand for that.
VEK_INLINE LevelFinder::Range LevelFinder::finiteRange(int32_t first, int32_t end) const {
  const auto isFinite = [=, this](int32_t k) {
    return std::isless(std::abs(loadOne(levels_ + k)), std::numeric_limits<float>::max());
  };
  while (first < end && !isFinite(first)) ++first;
  while (first < end && !isFinite(end - 1)) --end;
  if (first == end) return {0, 0, 0};
  return {loadOne(levels_ + first), loadOne(levels_ + end - 1), 0};
}

// Puts the levels from `first` up to `end` into a part's cells.
VEK_INLINE void LevelFinder::fillCells(const Part& part, int32_t cells, int32_t first, int32_t end) {
  int32_t made = part.firstCell, most = most_;
  const auto makeUpTo = [&](int32_t cell, int32_t below) {
    while (made < cell) cells_[made++] = {std::numeric_limits<float>::quiet_NaN(), below};
  };
  for (int32_t k = first; k < end; ++k) {
    const float level = loadOne(levels_ + k);
    const int32_t cell = cellIn(part, level);
    makeUpTo(cell + 1, k);
    cells_[cell].level = level;
    most = std::max(most, k + 1 - cells_[cell].below);
  }
  makeUpTo(part.firstCell + cells, end);
  most_ = most;
}

void LevelFinder::makeCells(int32_t steps) {
  whole_ = finiteRange(0, count_);
  // A cell and a half on either side, so that infinite levels have the first and the last cell to themselves. There is
  // some distance even between equal levels, and none that a float does not hold.
  constexpr double farthest = 0x1p126;
  const double lowest = whole_.least, highest = whole_.most;
  const double margin = 1.5 * (highest - lowest) / steps + 0x1p-22 * (std::abs(lowest) + std::abs(highest)) + 0x1p-100;
  auto& [least, most, scale] = parts_[0].range;
  least = (float)std::clamp(lowest - margin, -farthest, 0.5 * farthest);
  most = (float)std::clamp(highest + margin, -0.5 * farthest, farthest);
  scale = (float)((steps + 3) / ((double)most - least));
  parts_[0].firstCell = 0;
  most_ = 0;
  fillCells(parts_[0], steps + 5, 0, count_);
}

void LevelFinder::makeParts() {
  const auto place = [](float x) { return PartOf::place(broadcast<4>(x)).v[0]; };
  const float length = place(whole_.most) - place(whole_.least);
  if (!(length > 0)) return;
  whole_.scale = (maxParts - 0.5f) / length;
  const auto partOf = [&](int32_t k) {
    if (k == count_) return maxParts;
    return PartOf()(broadcast<4>(loadOne(levels_ + k)), broadcast<4>(whole_.least), broadcast<4>(whole_.most),
                    broadcast<4>(whole_.scale)).v[0];
  };
  const float cellsPerLevel = (float)(maxCells - maxParts) / count_;  // beside the one that each part has
  int32_t k = 0, next = partOf(0), cell = 0;
  most_ = 0;
  for (int32_t i = 0; i < maxParts; ++i) {
    const int32_t first = k;
    while (next == i) next = partOf(++k);
    const int32_t cells = 1 + (int32_t)((k - first) * cellsPerLevel);
    parts_[i] = {finiteRange(first, k), cell};
    auto& [least, most, scale] = parts_[i].range;
    if (most - least > 0x1p-100f) scale = (cells - 0.5f) / (most - least);
    fillCells(parts_[i], cells, first, k);
    cell += cells;
  }
}

}  // namespace vek
