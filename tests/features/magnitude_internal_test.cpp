/*
 * Runs the row kernel for L2 magnitudes over 4096 pairs of 16-bit numbers and compares each result
 * with std::hypot, taken in double precision and rounded.
 */
#include "features/magnitude.h"

#include <gtest/gtest.h>

#include <random>

#include "frame/rows.h"

namespace {

using namespace vek;

constexpr int count = 4096;

// Pairs whose length is next to a half, and any others.
void fill(int16_t* x, int16_t* y, int largest) {
  std::mt19937 generator(1);
  for (int i = 0; i < count; ++i) {
    x[i] = (int16_t)((int)(generator() % (2 * largest + 1)) - largest);
    // Beside a long x, a short y adds about y * y / (2 * x): 12240 and 110 give 0.494, just short
    // of a half.
    y[i] = (int16_t)(i % 2 ? (int)(generator() % 300) - 150 : (int)(generator() % (2 * largest + 1)) - largest);
  }
  x[0] = y[0] = 0;
  x[1] = y[1] = (int16_t)-largest;
  x[2] = (int16_t)-largest, y[2] = 0;
}

TEST(MagnitudeL2, IsTheNearestInteger) {
  int16_t x[count], y[count], result[count];
  fill(x, y, 12240);
  mapRow<C1, 8>(MagnitudeL2(), result, count, RowSource<int16_t>{x}, RowSource<int16_t>{y});
  for (int i = 0; i < count; ++i) ASSERT_EQ(result[i], std::lrint(std::hypot(x[i], y[i]))) << x[i] << ", " << y[i];
}

}  // namespace
