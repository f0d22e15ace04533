#include "tables/level_finder.h"

namespace vek {

void LevelFinder::make(const float* levels, int32_t count, int32_t steps) {
  levels_ = levels;
  count_ = count;
  const auto level = [=](int32_t k) { return loadOne(levels + k); };
  float highest = lowest = 0;
  for (int32_t k = count; k-- > 0;) if (std::isfinite(level(k))) lowest = level(k);
  for (int32_t k = 0; k < count; ++k) if (std::isfinite(level(k))) highest = level(k);
  // Rounded down, the difference of equal levels is -0.
  scale = (float)(steps / std::abs((double)highest - lowest));
  last = (float)(steps + 2);

  // What is below the lowest finite level is in the first cell, and what is well above the highest in the last, so that
  // infinite levels have these to themselves.
  most_ = 0;
  int32_t made = 0;
  const auto makeUpTo = [&](int32_t end, int32_t below) {
    while (made < end) cells_[made++] = {std::numeric_limits<float>::quiet_NaN(), below};
  };
  for (int32_t k = 0; k < count; ++k) {
    const auto x = broadcast<4>(level(k));
    const int32_t cell = _mm_cvtsi128_si32((__m128i)CellOf()(x, broadcast<4>(lowest), broadcast<4>(scale),
                                                            broadcast<4>(last)).v);
    makeUpTo(cell + 1, k);
    cells_[cell].level = level(k);
    most_ = std::max(most_, k + 1 - cells_[cell].below);
  }
  makeUpTo(steps + 4, count);
}

}  // namespace vek
