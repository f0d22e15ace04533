/*
 * Checks sums and norms of rows and images. Since floating-point addition depends on its order,
 * the row norms are compared exactly with a scalar model that adds in the same lanes, and the dot
 * product is given numbers that expose the order. Sums of squared integer differences must be
 * exact, and sums of colours must leave the fourth channel out.
 */
#include "unexported/sums.h"

#include <cmath>

#include "kit/picture.h"
#include "unexported/row_norms.h"

namespace {

using namespace vek;

// In so many lanes; those behind the last whole block go to the first ones, by halves.
template <class T>
T inLanes(int lanes, int len, bool largest, auto value) {
  const auto join = [=](T a, T b) { return !largest ? a + b : a > b ? a : b; };
  // Zeros also serve as the start for the largest value, because no magnitude is below them.
  std::vector<T> s(lanes);
  int i = 0;
  // lanes must be a power of two. With 8 lanes and 21 values, two blocks of 8 go in, then four
  // values to lanes 0 to 3, no pair, and the last value to lane 0.
  for (int part = lanes; part > 0; part = part == lanes && i + lanes <= len ? lanes : part / 2)
    if (i + part <= len) for (int lane = 0; lane < part; ++lane) s[lane] = join(s[lane], value(i++));
  for (int half = lanes / 2; half > 0; half /= 2)
    for (int lane = 0; lane < half; ++lane) s[lane] = join(s[lane], s[lane + half]);
  return s[0];
}

// A macro, because type is pasted into the function names. The comparison is exact, so a kernel
// that adds in another order may fail even if it is no less accurate.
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
  // This is 2^24. Floats from here on lie two apart, so large + 1 falls back to large and large +
  // 3 goes to large + 4. The exact sum of fourteen products is large + 3, so a result of large + 2
  // shows that a 1 was lost on the way.
  const float large = 16777216;
  std::vector<float> a(17), ones(17, 1);
  a[0] = large, a[1] = 1, a[2] = 1, a[3] = 1, a[14] = 1;
  // Pairs lose what is added to the large one.
  EXPECT_EQ(dotProdRow32f(a.data(), ones.data(), 15), large + 4);
  EXPECT_EQ(dotProdRow32f(a.data(), ones.data(), 14), large + 2);
  // Sixteen lanes keep it, but for what follows them.
  EXPECT_EQ(dotProdRow32f(a.data(), ones.data(), 16), large + 4);
  a[16] = 1;
  EXPECT_EQ(dotProdRow32f(a.data(), ones.data(), 17), large + 4);
}

TEST(Sums, OfSquaredDifferencesAreExact) {
  const std::vector<int16_t> low(70000, -32768), high(70000, 32767);
  // The difference 65535 does not fit int16_t, nor its square int32_t, and the sum of 70000
  // squares needs more than 32 bits.
  EXPECT_EQ(sumSqrDiffRow16s(low.data(), high.data(), 70000), 70000 * 4294836225ull);
  EXPECT_EQ(sumSqrDiffRow16s(high.data(), low.data(), 1), 4294836225ull);
}

template <class T, class... Hint>
void expectColours(auto sum, auto mean, Hint... hint) {
  // Alpha would show in a sum that took it in: it is NaN for floats, and -1 or the largest value
  // for integers.
  const auto max = (T)200, alpha = std::is_floating_point_v<T> ? (T)NAN : (T)-1;
  const T image[12] = {1, 0, max, alpha, 2, 0, max, alpha, 2, 0, max, alpha};
  // -7 stands where a fourth result would go and must survive both calls.
  double results[4] = {0, 0, 0, -7};
  EXPECT_EQ(sum(image, 12 * sizeof(T), 3, 1, results, hint...), vekStatusOk);
  EXPECT_EQ(results[0], 5);
  EXPECT_EQ(results[2], 3.0 * max);
  EXPECT_EQ(mean(image, 12 * sizeof(T), 3, 1, results, hint...), vekStatusOk);
  EXPECT_EQ(results[0], 1.6666666666666665);  // times a third
  EXPECT_EQ(results[1], 0);
  EXPECT_EQ(results[3], -7);
  // With a null pointer and a width of 0 together, the pointer is reported.
  EXPECT_EQ(mean(nullptr, 0, 0, 1, results, hint...), vekStatusNullPointer);
  EXPECT_EQ(mean(image, 0, 0, 1, results, hint...), vekStatusInvalidSize);
}

TEST(Sums, OfColoursLeaveAlphaOut) {
  expectColours<uint8_t>(sumImage8uAC4, meanImage8uAC4);
  expectColours<uint16_t>(sumImage16uAC4, meanImage16uAC4);
  expectColours<int16_t>(sumImage16sAC4, meanImage16sAC4);
  expectColours<float>(sumImage32fAC4, meanImage32fAC4, 1);
  expectColours<float>(sumImage32fAC4, meanImage32fAC4, vekAccuracyHigh);
}

}  // namespace
