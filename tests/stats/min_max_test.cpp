/*
 * Checks three related families against one plain search: the extreme alone, both extremes
 * together, and an extreme with its position. Every picture goes through all of them, so their
 * answers are also compared with each other. They differ on purpose for NaNs and infinities, where
 * the position functions return the pixel itself and the others a finite limit. Result arrays are
 * longer than needed and prefilled, which reveals writes to alpha or beyond the channels.
 */
#include <array>
#include <cmath>

#include "kit/exceptions.h"
#include "kit/few_values.h"
#include "vek/statistics.h"

namespace {

// Lets two NaNs count as equal, which == does not.
template <class T>
bool same(T a, T b) { return a == b || (a != a && b != b); }

// The first of the extremes, from the top and then from the left, or the first pixel where there is no number.
template <class T>
struct Place {
  T value;
  int32_t column, row;
};
// A strict isBetter keeps the first of equal values. It is false whenever a NaN takes part, so the
// second condition lets the first number replace a NaN. In a 2 x 2 image of NAN, 3, 1, NAN the
// minimum moves from (0, 0) to (1, 0) and then to (0, 1).
template <class T>
Place<T> placeOf(const kit::Picture<T>& src, int c, auto isBetter) {
  Place<T> best = {src(0, 0, c), 0, 0};
  for (int y = 0; y < src.shape().height; ++y)
    for (int x = 0; x < src.shape().width; ++x)
      if (isBetter(src(x, y, c), best.value) || (best.value != best.value && src(x, y, c) == src(x, y, c)))
        best = {src(x, y, c), x, y};
  return best;
}

// The picture has `channels` values per pixel, of which the first `colours` get results; the two
// differ for AC4 only.
template <class T, int channels, int colours>
void expectPlaces(auto minimum, auto maximum, auto both, auto minimumPlace, auto maximumPlace) {
  for (const kit::Shape& shape : kit::shapes())
    for (const auto& src : {kit::Picture<T>::random(shape, channels, 1), kit::fewValues<T>(shape, channels, 2)}) {
      // Tests one position function. `values` holds what the matching plain function found, and
      // `ofNone` is what that one gives for a channel without any number.
      const auto expect = [&](auto place, auto isBetter, const T* values, T ofNone) {
        T value[5] = {7, 7, 7, 7, 7};
        int32_t column[5] = {-7, -7, -7, -7, -7}, row[5] = {-7, -7, -7, -7, -7};
        EXPECT_EQ(place(src.data(), src.stride(), shape.size(), value, column, row), vekStatusOk);
        for (int c = 0; c < colours; ++c) {
          const auto expected = placeOf(src, c, isBetter);
          ASSERT_TRUE(same(value[c], expected.value)) << shape << ", channel " << c;
          ASSERT_EQ(column[c], expected.column) << shape << ", channel " << c;
          ASSERT_EQ(row[c], expected.row) << shape << ", channel " << c;
          // The self-comparison fails for NaN alone, and then the plain function must have given
          // its limit.
          ASSERT_EQ(values[c], value[c] == value[c] ? value[c] : ofNone) << shape << ", " << c;
        }
        // Covers alpha as well as the entry behind four channels.
        for (int c = colours; c < 5; ++c)
          ASSERT_TRUE(value[c] == 7 && column[c] == -7 && row[c] == -7 && values[c] == 7) << shape;
      };
      T low[5] = {7, 7, 7, 7, 7}, high[5] = {7, 7, 7, 7, 7};
      EXPECT_EQ(minimum(src.data(), src.stride(), shape.size(), low), vekStatusOk);
      EXPECT_EQ(maximum(src.data(), src.stride(), shape.size(), high), vekStatusOk);
      expect(minimumPlace, std::less<T>(), low, std::numeric_limits<T>::max());
      expect(maximumPlace, std::greater<T>(), high, std::numeric_limits<T>::lowest());
      T low2[5], high2[5];
      EXPECT_EQ(both(src.data(), src.stride(), shape.size(), low2, high2), vekStatusOk);
      for (int c = 0; c < colours; ++c) ASSERT_TRUE(same(low[c], low2[c]) && same(high[c], high2[c])) << shape;
    }
}

#define EXPECT_PLACES(T, type, layout, channels, colours)                                                             \
  expectPlaces<T, channels, colours>(vekiMin_##type##_##layout##R, vekiMax_##type##_##layout##R,                      \
                                     vekiMinMax_##type##_##layout##R, vekiMinIndx_##type##_##layout##R,               \
                                     vekiMaxIndx_##type##_##layout##R);
// The last two numbers are channels and colours, so AC4 steps over four values but expects three
// results.
#define EXPECT_PLACES_IN_EVERY_LAYOUT(T, type) \
  EXPECT_PLACES(T, type, C1, 1, 1)             \
  EXPECT_PLACES(T, type, C3, 3, 3)             \
  EXPECT_PLACES(T, type, C4, 4, 4)             \
  EXPECT_PLACES(T, type, AC4, 4, 3)

TEST(MinMax, FindsTheFirstExtremeOfEachChannel) {
  const kit::MaskedExceptions masked;
  EXPECT_PLACES_IN_EVERY_LAYOUT(uint8_t, 8u)
  EXPECT_PLACES_IN_EVERY_LAYOUT(uint16_t, 16u)
  EXPECT_PLACES_IN_EVERY_LAYOUT(int16_t, 16s)
  EXPECT_PLACES_IN_EVERY_LAYOUT(float, 32f)
}

// As they stand, but for the extremes alone: these are limited to finite numbers.
TEST(MinMax, OfInfinitiesAndOfNoNumbers) {
  const kit::MaskedExceptions masked;
  constexpr float inf = INFINITY, max = std::numeric_limits<float>::max();
  // The positions are 2 * row + column in a 2 x 2 image. For four infinities the least is the
  // largest finite float, not infinity, while its position stays 0.
  const struct { float image[4], least; int leastAt; float most; int mostAt; } cases[] = {
      {{inf, inf, inf, inf}, max, 0, inf, 0},     {{-inf, -inf, -inf, -inf}, -inf, 0, -max, 0},
      {{1, inf, -inf, 2}, -inf, 2, inf, 1},       {{NAN, NAN, NAN, inf}, max, 3, inf, 3},
      {{NAN, NAN, -inf, NAN}, -inf, 2, -max, 2},  {{NAN, NAN, NAN, NAN}, max, 0, -max, 0},
      {{NAN, 3, 1, NAN}, 1, 2, 3, 1},             {{1, 3, NAN, 2}, 1, 0, 3, 1},
  };
  for (const auto& c : cases) {
    float low, high;
    EXPECT_EQ(vekiMinMax_32f_C1R(c.image, 8, {2, 2}, &low, &high), vekStatusOk);
    EXPECT_EQ(low, c.least);
    EXPECT_EQ(high, c.most);
    // What the search begins with lies beside the region, too.
    const auto beside = [&](float x) {
      // Makes a 3 x 3 image with the case in its upper left corner and x in the last column and
      // row. Hence the stride of 12 bytes, and a search that strays past the region would meet x.
      return std::array{c.image[0], c.image[1], x, c.image[2], c.image[3], x, x, x, x};
    };
    int32_t column, row;
    EXPECT_EQ(vekiMinIndx_32f_C1R(beside(inf).data(), 12, {2, 2}, &low, &column, &row), vekStatusOk);
    EXPECT_EQ(2 * row + column, c.leastAt);
    // `low` now comes from the position function, so it is the pixel unchanged, be it infinite or
    // NaN.
    EXPECT_TRUE(same(low, c.image[c.leastAt]));
    EXPECT_EQ(vekiMaxIndx_32f_C1R(beside(-inf).data(), 12, {2, 2}, &high, &column, &row), vekStatusOk);
    EXPECT_EQ(2 * row + column, c.mostAt);
    EXPECT_TRUE(same(high, c.image[c.mostAt]));
  }
}

TEST(MinMax, PointersThenTheSizeAndAnyStride) {
  const uint8_t image[] = {3, 1, 2};
  uint8_t value = 7, other = 7;
  int32_t column = -7, row;
  EXPECT_EQ(vekiMinMax_8u_C1R(image, 1, {0, 1}, &value, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiMinMax_8u_C1R(image, 1, {0, 1}, &value, &other), vekStatusInvalidSize);
  EXPECT_EQ(vekiMinIndx_8u_C1R(image, 1, {0, 1}, &value, &column, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiMinIndx_8u_C1R(image, 1, {0, 1}, &value, &column, &row), vekStatusInvalidSize);
  // The refused calls have left their outputs alone.
  EXPECT_TRUE(value == 7 && other == 7 && column == -7);
  // Begins at the last byte and walks backwards through 2, 1, 3, so the least value is in row 1.
  EXPECT_EQ(vekiMinIndx_8u_C1R(image + 2, -1, {1, 3}, &value, &column, &row), vekStatusOk);
  EXPECT_TRUE(value == 1 && column == 0 && row == 1);
}

}  // namespace
