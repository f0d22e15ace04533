/*
 * Checks that the row norms, differences and dot products add their elements in one fixed order.
 * Floating-point addition depends on the order, so a plain reference that imitates the lanes must
 * agree with the functions to the last bit. Changing the lane count or the handling of the
 * remainder in the functions breaks these tests even if the results stay accurate.
 */
#include "stats/row_norms.h"

#include <cmath>

#include "kit/picture.h"

namespace {

using namespace vek;

// In so many lanes; those behind the last whole block go to the first ones, by halves.
template <class T>
T inLanes(int lanes, int len, bool largest, auto value) {
  // Lanes start at 0, which also suits the maximum because the values are magnitudes or squares.
  const auto join = [=](T a, T b) { return !largest ? a + b : a > b ? a : b; };
  std::vector<T> s(lanes);
  int i = 0;
  // With 8 lanes and 13 elements, 0 to 7 fill all lanes, 8 to 11 go to lanes 0 to 3, and 12 goes
  // to lane 0.
  for (int part = lanes; part > 0; part = part == lanes && i + lanes <= len ? lanes : part / 2)
    if (i + part <= len) for (int lane = 0; lane < part; ++lane) s[lane] = join(s[lane], value(i++));
  // Folds the upper half onto the lower: with 8 lanes first 0 + 4, 1 + 5 and so on, then distances
  // of 2 and 1.
  for (int half = lanes / 2; half > 0; half /= 2)
    for (int lane = 0; lane < half; ++lane) s[lane] = join(s[lane], s[lane + half]);
  return s[0];
}

// A macro, since the function names are pasted together from the type. Only the first row of each
// picture is read.
#define EXPECT_ROW_NORMS(T, type, lanes)                                                                          \
  for (const kit::Shape& shape : kit::shapes()) {                                                                 \
    const int n = shape.width;                                                                                    \
    const auto a = kit::Picture<T>::random(shape, 1, 1), b = kit::Picture<T>::random(shape, 1, 2);                \
    const auto magnitude = [&](int i) { return std::fabs(a(i, 0)); };                                             \
    const auto distance = [&](int i) { return std::fabs(a(i, 0) - b(i, 0)); };                                    \
    const auto square = [](auto f) { return [=](int i) { return f(i) * f(i); }; };                                \
    ASSERT_EQ(normInfRow##type(a.data(), n), inLanes<T>(lanes, n, true, magnitude)) << n;                         \
    ASSERT_EQ(normL1Row##type(a.data(), n), inLanes<T>(lanes, n, false, magnitude)) << n;                         \
    ASSERT_EQ(sumSqrRow##type(a.data(), n), inLanes<T>(lanes, n, false, square(magnitude))) << n;                 \
    ASSERT_EQ(normDiffInfRow##type(a.data(), b.data(), n), inLanes<T>(lanes, n, true, distance)) << n;            \
    ASSERT_EQ(normDiffL1Row##type(a.data(), b.data(), n), inLanes<T>(lanes, n, false, distance)) << n;            \
    ASSERT_EQ(sumSqrDiffRow##type(a.data(), b.data(), n), inLanes<T>(lanes, n, false, square(distance))) << n;    \
  }

TEST(RowNorms, HaveAFixedOrder) {
  EXPECT_ROW_NORMS(float, 32f, 8)
  EXPECT_ROW_NORMS(double, 64f, 4)
}

TEST(RowNorms, DotProductsOfShortRowsGoInPairs) {
  // This is 2^24, from where floats lie 2 apart: adding a single 1 rounds back to 16777216.
  const float large = 16777216;
  std::vector<float> a(17), ones(17, 1);
  a[0] = large, a[1] = 1, a[2] = 1, a[3] = 1, a[14] = 1;
  // Pairs lose what is added to the large one.
  EXPECT_EQ(dotProdRow32f(a.data(), ones.data(), 15), large + 4);
  // The exact sum is 16777219, so a 1 has to be lost here.
  EXPECT_EQ(dotProdRow32f(a.data(), ones.data(), 14), large + 2);
  // Sixteen lanes keep it, but for what follows them.
  a[16] = 1;
  // Exact would be 16777221; the 1 behind the sixteen lanes is lost.
  EXPECT_EQ(dotProdRow32f(a.data(), ones.data(), 17), large + 4);
}

}  // namespace
