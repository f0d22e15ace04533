#include "tables/level_finder.h"

namespace vek {

bool LevelFinder::takeEven(const float* levels, int32_t count) {
  levels_ = levels;
  const double lowest = loadOne(levels), highest = loadOne(levels + count - 1);
  constexpr double farthest = 0x1p100;
  if (lowest < -farthest || highest > farthest || highest - lowest < count / farthest) return false;
  const double step = (highest - lowest) / (count - 1);
  // Each level is in the middle of its cell. The largest elements stay below the end of the last one.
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

void LevelFinder::make(const float* levels, int32_t count, int32_t steps) {
  levels_ = levels;
  count_ = count;
  const auto level = [=](int32_t k) { return loadOne(levels + k); };
  int32_t first = 0, end = count;
  while (first < end && !std::isfinite(level(first))) ++first;
  while (first < end && !std::isfinite(level(end - 1))) --end;
  const double lowest = first < end ? level(first) : 0, highest = first < end ? level(end - 1) : 0;

  // A cell and a half on either side, so that infinite levels have the first and the last cell to themselves. There is
  // some distance even between equal levels, and none that a float does not hold.
  constexpr double farthest = 0x1p126;
  const double margin = 1.5 * (highest - lowest) / steps + 0x1p-22 * (std::abs(lowest) + std::abs(highest)) + 0x1p-100;
  least = (float)std::clamp(lowest - margin, -farthest, 0.5 * farthest);
  most = (float)std::clamp(highest + margin, -0.5 * farthest, farthest);
  scale = (float)((steps + 3) / ((double)most - least));

  most_ = 0;
  int32_t made = 0;
  const auto makeUpTo = [&](int32_t end, int32_t below) {
    while (made < end) cells_[made++] = {std::numeric_limits<float>::quiet_NaN(), below};
  };
  for (int32_t k = 0; k < count; ++k) {
    const auto x = broadcast<4>(level(k));
    const int32_t cell =
        _mm_cvtsi128_si32((__m128i)CellOf()(x, broadcast<4>(least), broadcast<4>(most), broadcast<4>(scale)).v);
    makeUpTo(cell + 1, k);
    cells_[cell].level = level(k);
    most_ = std::max(most_, k + 1 - cells_[cell].below);
  }
  makeUpTo(steps + 5, count);
}

}  // namespace vek
