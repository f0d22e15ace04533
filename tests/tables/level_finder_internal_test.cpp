#include "tables/level_finder.h"

#include <gtest/gtest.h>

#include <limits>
#include <vector>

namespace {

// Levels without end share no cell with others, nor do the largest floats, which curves put in their place.
TEST(LevelFinder, CellsAreForFiniteLevels) {
  using Limits = std::numeric_limits<float>;
  for (const float lowest : {-Limits::infinity(), Limits::lowest()})
    for (const float highest : {Limits::infinity(), Limits::max()}) {
      std::vector<float> levels = {lowest};
      for (int k = 0; k < 64; ++k) levels.push_back((float)k / 63);
      levels.push_back(highest);
      vek::LevelFinder finder;
      EXPECT_FALSE(finder.takeEven(levels.data(), (int32_t)levels.size()));
      EXPECT_EQ(finder.make(levels.data(), (int32_t)levels.size(), 1000), vek::LevelFinder::sparse)
          << lowest << ", " << highest;
    }
}

}  // namespace
