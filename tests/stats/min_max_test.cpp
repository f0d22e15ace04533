#include <cmath>

#include "kit/exceptions.h"
#include "kit/few_values.h"
#include "vek/statistics.h"

namespace {

template <class T>
bool same(T a, T b) { return a == b || (a != a && b != b); }

// The first of the extremes, from the top and then from the left.
template <class T>
struct Place {
  T value;
  int32_t column, row;
};
template <class T>
Place<T> placeOf(const kit::Picture<T>& src, int c, auto isBetter) {
  Place<T> best = {src(0, 0, c), 0, 0};
  for (int y = 0; y < src.shape().height; ++y)
    for (int x = 0; x < src.shape().width; ++x)
      if (isBetter(src(x, y, c), best.value)) best = {src(x, y, c), x, y};
  return best;
}

template <class T, int channels, int colours>
void expectPlaces(auto minimum, auto maximum, auto both, auto minimumPlace, auto maximumPlace) {
  for (const kit::Shape& shape : kit::shapes())
    for (const auto& src : {kit::Picture<T>::random(shape, channels, 1), kit::fewValues<T>(shape, channels, 2)}) {
      const auto expect = [&](auto place, auto isBetter, const T* values) {
        T value[5] = {7, 7, 7, 7, 7};
        int32_t column[5] = {-7, -7, -7, -7, -7}, row[5] = {-7, -7, -7, -7, -7};
        EXPECT_EQ(place(src.data(), src.stride(), shape.size(), value, column, row), vekStatusOk);
        for (int c = 0; c < colours; ++c) {
          const auto expected = placeOf(src, c, isBetter);
          ASSERT_TRUE(same(value[c], expected.value)) << shape << ", channel " << c;
          ASSERT_EQ(column[c], expected.column) << shape << ", channel " << c;
          ASSERT_EQ(row[c], expected.row) << shape << ", channel " << c;
          ASSERT_TRUE(std::is_floating_point_v<T> || values[c] == expected.value) << shape << ", channel " << c;
        }
        for (int c = colours; c < 5; ++c)
          ASSERT_TRUE(value[c] == 7 && column[c] == -7 && row[c] == -7 && values[c] == 7) << shape;
      };
      T low[5] = {7, 7, 7, 7, 7}, high[5] = {7, 7, 7, 7, 7};
      EXPECT_EQ(minimum(src.data(), src.stride(), shape.size(), low), vekStatusOk);
      EXPECT_EQ(maximum(src.data(), src.stride(), shape.size(), high), vekStatusOk);
      expect(minimumPlace, std::less<T>(), low);
      expect(maximumPlace, std::greater<T>(), high);
      T low2[5], high2[5];
      EXPECT_EQ(both(src.data(), src.stride(), shape.size(), low2, high2), vekStatusOk);
      for (int c = 0; c < colours; ++c) ASSERT_TRUE(same(low[c], low2[c]) && same(high[c], high2[c])) << shape;
    }
}

#define EXPECT_PLACES(T, type, layout, channels, colours)                                                             \
  expectPlaces<T, channels, colours>(vekiMin_##type##_##layout##R, vekiMax_##type##_##layout##R,                      \
                                     vekiMinMax_##type##_##layout##R, vekiMinIndx_##type##_##layout##R,               \
                                     vekiMaxIndx_##type##_##layout##R);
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

TEST(MinMax, FindsInfinities) {
  const float high[] = {INFINITY, INFINITY}, low[] = {1, -INFINITY};
  float value;
  int32_t column, row;
  EXPECT_EQ(vekiMinIndx_32f_C1R(high, 8, {2, 1}, &value, &column, &row), vekStatusOk);
  EXPECT_TRUE(value == INFINITY && column == 0 && row == 0);
  EXPECT_EQ(vekiMinIndx_32f_C1R(low, 8, {2, 1}, &value, &column, &row), vekStatusOk);
  EXPECT_TRUE(value == -INFINITY && column == 1 && row == 0);
  EXPECT_EQ(vekiMin_32f_C1R(high, 8, {2, 1}, &value), vekStatusOk);
  EXPECT_EQ(value, std::numeric_limits<float>::max());
}

// --- Floats that are no numbers or equal zeros: the order decides which are left -------------------------------------

constexpr float largest = std::numeric_limits<float>::max();

float keepLess(float kept, float next) { return kept < next ? kept : next; }

// The minimum of a channel. Lanes run on from row to row, twelve for three channels, else eight, of which the first
// four take the last elements of a row: four, then two, then one, each with the largest number in the lanes beside.
float minimumInLanes(const kit::Picture<float>& src, int c) {
  const int channels = src.channels(), length = src.shape().width * channels, lanes = channels == 3 ? 12 : 8;
  std::vector<float> s(lanes, largest);
  for (int y = 0; y < src.shape().height; ++y) {
    int i = 0;
    const auto take = [&](int first, int count, int registerLanes) {
      for (int lane = 0; lane < registerLanes; ++lane, i += lane <= count)
        s[first + lane] = keepLess(s[first + lane], lane < count ? src(i / channels, y, i % channels) : largest);
    };
    if (channels == 3) {
      while (i < length) take(i % 12, std::min(4, length - i), 4);
    } else {
      while (i + 8 <= length) take(0, 8, 8);
      for (int part = 4; part > 0; part /= 2) if ((length - i) & part) take(0, part, 4);
    }
  }
  if (channels == 3) {
    if (c == 0) return keepLess(keepLess(s[3], s[9]), keepLess(s[6], s[0]));
    if (c == 1) return keepLess(keepLess(s[7], s[1]), keepLess(s[10], s[4]));
    return keepLess(keepLess(s[11], s[5]), keepLess(s[2], s[8]));
  }
  for (int i = 0; i < 4; ++i) s[i] = keepLess(s[i], s[i + 4]);
  return channels == 4 ? s[c] : keepLess(keepLess(s[1], s[3]), keepLess(s[0], s[2]));
}

template <int channels>
void expectOrder(auto minimum, auto maximum) {
  for (const kit::Shape& shape : kit::shapes()) {
    auto src = kit::fewValues<float>(shape, channels, 1);
    int n = 0;
    src.forEach([&](int, int, int, float& value) { if (value == 0 && ++n % 3 == 0) value = -0.0f; });
    auto negative = src;
    negative.forEach([](int, int, int, float& value) { value = -value; });
    float low[channels], high[channels];
    EXPECT_EQ(minimum(src.data(), src.stride(), shape.size(), low), vekStatusOk);
    EXPECT_EQ(maximum(negative.data(), negative.stride(), shape.size(), high), vekStatusOk);
    for (int c = 0; c < channels; ++c) {
      const float expected = minimumInLanes(src, c);
      ASSERT_TRUE(same(low[c], expected) && same(high[c], -expected)) << shape << ", channel " << c;
      // Also the sign of a zero.
      ASSERT_TRUE(expected != 0 || std::signbit(low[c]) == std::signbit(expected)) << shape << ", channel " << c;
      ASSERT_TRUE(expected != 0 || std::signbit(high[c]) != std::signbit(expected)) << shape << ", channel " << c;
    }
  }
}

TEST(MinMax, OfFloatsHasAFixedOrder) {
  const kit::MaskedExceptions masked;
  expectOrder<1>(vekiMin_32f_C1R, vekiMax_32f_C1R);
  expectOrder<3>(vekiMin_32f_C3R, vekiMax_32f_C3R);
  expectOrder<4>(vekiMin_32f_C4R, vekiMax_32f_C4R);
}

TEST(MinMax, PointersThenTheSizeAndAnyStride) {
  const uint8_t image[] = {3, 1, 2};
  uint8_t value = 7, other = 7;
  int32_t column = -7, row;
  EXPECT_EQ(vekiMinMax_8u_C1R(image, 1, {0, 1}, &value, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiMinMax_8u_C1R(image, 1, {0, 1}, &value, &other), vekStatusInvalidSize);
  EXPECT_EQ(vekiMinIndx_8u_C1R(image, 1, {0, 1}, &value, &column, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiMinIndx_8u_C1R(image, 1, {0, 1}, &value, &column, &row), vekStatusInvalidSize);
  EXPECT_TRUE(value == 7 && other == 7 && column == -7);
  EXPECT_EQ(vekiMinIndx_8u_C1R(image + 2, -1, {1, 3}, &value, &column, &row), vekStatusOk);
  EXPECT_TRUE(value == 1 && column == 0 && row == 1);
}

}  // namespace
