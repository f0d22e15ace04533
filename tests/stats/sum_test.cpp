/*
 * Checks the sums and means of pictures over the kit's shapes and at the limits of their types.
 * Integer sums must be exact, while float sums must follow a fixed order of lanes in single
 * precision, which a reference here repeats element by element, unless high accuracy is asked for.
 * Means are compared exactly with values derived from the sums. Further tests cover long rows,
 * zero and negative strides, and the order of the argument checks.
 */
#include <array>

#include "kit/picture.h"
#include "vek/statistics.h"

namespace {

using Values = std::array<double, 5>;  // one more than any function writes
// Fills the outputs beforehand, so that an entry written beyond the last channel shows up.
constexpr double untouched = -7;

template <class T, int channels, class... Hint>
void expectExact(auto sum, auto mean) {
  for (const kit::Shape& shape : kit::shapes()) {
    auto src = kit::Picture<T>::random(shape, channels, 1);
    Values sums, means, expected;
    sums.fill(untouched), means.fill(untouched), expected.fill(untouched);
    // Only the entries of the channels become 0. The rest stay untouched, and comparing whole
    // arrays then also proves that nothing was written behind them.
    std::fill_n(expected.begin(), channels, 0);
    src.forEach([&](int, int, int c, T& value) { expected[c] += value; });
    EXPECT_EQ(sum(src.data(), src.stride(), shape.size(), sums.data()), vekStatusOk);
    ASSERT_EQ(sums, expected) << shape;
    const double count = shape.width * shape.height;
    // One channel is divided by the count, several are multiplied by its reciprocal. The two can
    // differ in the last bit, and the comparison is exact.
    for (int c = 0; c < channels; ++c) expected[c] = channels == 1 ? expected[c] / count : expected[c] * (1 / count);
    EXPECT_EQ(mean(src.data(), src.stride(), shape.size(), means.data()), vekStatusOk);
    ASSERT_EQ(means, expected) << shape;
  }
}

TEST(Sum, OfIntegersIsExact) {
  expectExact<uint8_t, 1>(vekiSum_8u_C1R, vekiMean_8u_C1R);
  expectExact<uint8_t, 3>(vekiSum_8u_C3R, vekiMean_8u_C3R);
  expectExact<uint8_t, 4>(vekiSum_8u_C4R, vekiMean_8u_C4R);
  expectExact<uint16_t, 1>(vekiSum_16u_C1R, vekiMean_16u_C1R);
  expectExact<uint16_t, 3>(vekiSum_16u_C3R, vekiMean_16u_C3R);
  expectExact<uint16_t, 4>(vekiSum_16u_C4R, vekiMean_16u_C4R);
  expectExact<int16_t, 1>(vekiSum_16s_C1R, vekiMean_16s_C1R);
  expectExact<int16_t, 3>(vekiSum_16s_C3R, vekiMean_16s_C3R);
  expectExact<int16_t, 4>(vekiSum_16s_C4R, vekiMean_16s_C4R);
}

// Long enough to fill every lane that an implementation might sum in.
TEST(Sum, OfTheExtremesIsExact) {
  // 400000 words of 65535 add up to 26214000000. Even spread over four lanes, each would get
  // 6553500000, more than 32 bits hold.
  constexpr int width = 400000;
  const auto expectSums = [](auto value, int channels, auto sum) {
    const std::vector<decltype(value)> row(width * channels, value);
    Values sums;
    // With a stride of 0 the same row is read seven times, which multiplies the sum without
    // needing more memory.
    for (int32_t stride : {(int32_t)(row.size() * sizeof(value)), 0}) {
      if (stride != 0) EXPECT_EQ(sum(row.data(), stride, {width, 1}, sums.data()), vekStatusOk);
      else EXPECT_EQ(sum(row.data(), stride, {width, 7}, sums.data()), vekStatusOk);
      for (int c = 0; c < channels; ++c) EXPECT_EQ(sums[c], (double)value * width * (stride != 0 ? 1 : 7));
    }
  };
  expectSums((uint8_t)255, 1, vekiSum_8u_C1R);
  expectSums((uint8_t)255, 3, vekiSum_8u_C3R);
  expectSums((uint8_t)255, 4, vekiSum_8u_C4R);
  expectSums((uint16_t)65535, 1, vekiSum_16u_C1R);
  expectSums((uint16_t)65535, 3, vekiSum_16u_C3R);
  expectSums((int16_t)-32768, 1, vekiSum_16s_C1R);
  expectSums((int16_t)-32768, 3, vekiSum_16s_C3R);
  expectSums((int16_t)32767, 4, vekiSum_16s_C4R);
}

// Which of a row's sums in single precision takes element i, of 16 for one channel, 12 for three and 8 for four.
int laneOf(int i, int length, int channels) {
  // Twelve and eight are multiples of the channel counts, so a lane never mixes channels.
  if (channels == 3) return i % 12;
  if (channels == 4) return i % 8;
  // With a length of 31, elements 0 to 15 fill the sixteen lanes, 16 to 23 go to lanes 0 to 7, 24
  // to 27 to lanes 8 to 11, 28 and 29 to lanes 12 and 13, and 30 to lane 8.
  const int whole = length / 16 * 16;
  if (i < whole) return i % 16;
  int at = i - whole, left = length - whole;
  if (left >= 8) {
    if (at < 8) return at;
    at -= 8, left -= 8;
  }
  if (left >= 4) {
    if (at < 4) return 8 + at;
    at -= 4, left -= 4;
  }
  return left >= 2 && at < 2 ? 12 + at : 8;
}

// Adds channel c of row y to total. The lanes are float and are joined in float; only the result
// meets the double total, so the brackets below are part of the expected result.
double rowInSinglePrecision(const kit::Picture<float>& src, int y, int c, double total) {
  const int channels = src.channels(), length = src.shape().width * channels;
  float s[16] = {};
  for (int i = 0; i < length; ++i) s[laneOf(i, length, channels)] += src(i / channels, y, i % channels);
  const auto quarter = [&](int i) { return (s[i] + s[i + 4]) + (s[i + 8] + s[i + 12]); };
  // Evaluated from left to right, this adds two floats to the double one after the other. The
  // other layouts add a single one.
  if (channels == 1) return total + (quarter(0) + quarter(2)) + (quarter(1) + quarter(3));
  if (channels == 3) return total + ((s[c] + s[c + 6]) + (s[c + 3] + s[c + 9]));
  return total + (s[c] + s[c + 4]);
}

template <int channels>
void expectFloatSums(auto sum, auto mean) {
  for (const kit::Shape& shape : kit::shapes()) {
    const auto src = kit::Picture<float>::random(shape, channels, 1);
    Values sums, means, expected = {}, exact = {};
    sums.fill(untouched);
    for (int y = 0; y < shape.height; ++y)
      for (int c = 0; c < channels; ++c) {
        // The total of the rows above goes in, and that with this row comes out.
        expected[c] = rowInSinglePrecision(src, y, c, expected[c]);
        for (int x = 0; x < shape.width; ++x) exact[c] += src(x, y, c);
      }
    expected[channels] = untouched;
    // These hints must all give the same bits.
    for (VekAccuracyHint fast : {0, 1, 3, -1}) {
      EXPECT_EQ(sum(src.data(), src.stride(), shape.size(), sums.data(), fast), vekStatusOk);
      for (int c = 0; c <= channels; ++c) ASSERT_EQ(sums[c], expected[c]) << shape << ", channel " << c;
    }
    EXPECT_EQ(sum(src.data(), src.stride(), shape.size(), sums.data(), vekAccuracyHigh), vekStatusOk);
    for (int c = 0; c < channels; ++c) ASSERT_NEAR(sums[c], exact[c], 1e-8) << shape << ", channel " << c;
    // At this point sums holds the results of high accuracy, from which the means of the same hint
    // must follow exactly.
    EXPECT_EQ(mean(src.data(), src.stride(), shape.size(), means.data(), vekAccuracyHigh), vekStatusOk);
    const double count = shape.width * shape.height;
    for (int c = 0; c < channels; ++c) ASSERT_EQ(means[c], channels == 1 ? sums[c] / count : sums[c] * (1 / count));
  }
}

TEST(Sum, OfFloatsHasAFixedOrder) {
  expectFloatSums<1>(vekiSum_32f_C1R, vekiMean_32f_C1R);
  expectFloatSums<3>(vekiSum_32f_C3R, vekiMean_32f_C3R);
  expectFloatSums<4>(vekiSum_32f_C4R, vekiMean_32f_C4R);
}

TEST(Sum, OfFloatsMeetsInDoublesAfterEachRow) {
  // Three rows of one pixel. In float both ones would be lost and leave 16777216.
  const float image[] = {16777216, 1, 1};
  double sum;
  EXPECT_EQ(vekiSum_32f_C1R(image, 4, {1, 3}, &sum, vekAccuracyDefault), vekStatusOk);
  EXPECT_EQ(sum, 16777218);
}

TEST(Mean, OfLongRowsOfFloatsIsThatOfShortOnes) {
  // Room for a million pixels of four channels; a stride of 0 makes both rows the same memory. A
  // float lane that gathers 500000 values gets near 50000, where floats lie 1/256 apart: each 0.1
  // would then count as 26/256, about 0.1016, far outside the tolerance.
  const std::vector<float> row(4 * 1000000, 0.1f);
  double means[4];
  for (const int width : {70000, 1000000}) {
    EXPECT_EQ(vekiMean_32f_C1R(row.data(), 0, {width, 2}, means, vekAccuracyDefault), vekStatusOk);
    EXPECT_NEAR(means[0], 0.1, 1e-5);
    EXPECT_EQ(vekiMean_32f_C3R(row.data(), 0, {width, 2}, means, vekAccuracyDefault), vekStatusOk);
    for (int c = 0; c < 3; ++c) EXPECT_NEAR(means[c], 0.1, 1e-5);
    EXPECT_EQ(vekiMean_32f_C4R(row.data(), 0, {width, 2}, means, vekAccuracyDefault), vekStatusOk);
    for (int c = 0; c < 4; ++c) EXPECT_NEAR(means[c], 0.1, 1e-5);
  }
}

TEST(Mean, OfOneChannelIsAQuotientAndOfSeveralAProduct) {
  // Both hold three ones in five pixels, the second in channel 0. In doubles 3 / 5 is 0.6, but 3 *
  // (1 / 5) is 0.6000000000000001.
  const uint8_t one[] = {1, 1, 1, 0, 0}, three[15] = {1, 0, 0, 1, 0, 0, 1};
  double means[3];
  EXPECT_EQ(vekiMean_8u_C1R(one, 5, {5, 1}, means), vekStatusOk);
  EXPECT_EQ(means[0], 0.6);
  EXPECT_EQ(vekiMean_8u_C3R(three, 15, {5, 1}, means), vekStatusOk);
  EXPECT_EQ(means[0], 0.6000000000000001);
}

TEST(Mean, TakesAnyStrideAndSize) {
  const std::vector<uint16_t> row(40000, 65535);
  double mean;
  EXPECT_EQ(vekiMean_16u_C1R(row.data(), 0, {40000, 400}, &mean), vekStatusOk);
  EXPECT_EQ(mean, 65535);
  const uint8_t upwards[] = {1, 2, 6};
  // The pointer is at the last row and the stride leads back through memory: (6 + 2 + 1) / 3 = 3.
  EXPECT_EQ(vekiMean_8u_C1R(upwards + 2, -1, {1, 3}, &mean), vekStatusOk);
  EXPECT_EQ(mean, 3);
}

TEST(Mean, PointersThenTheSize) {
  const uint8_t image[1] = {};
  double result = untouched;
  // Null pointers are reported even though the size is wrong as well, and no failing call may
  // write a result.
  EXPECT_EQ(vekiMean_8u_C1R(image, 1, {0, 1}, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiMean_8u_C1R(nullptr, 1, {0, 1}, &result), vekStatusNullPointer);
  EXPECT_EQ(vekiMean_8u_C1R(image, 1, {1, 0}, &result), vekStatusInvalidSize);
  EXPECT_EQ(vekiSum_8u_C1R(nullptr, 1, {0, 1}, &result), vekStatusNullPointer);
  EXPECT_EQ(vekiSum_8u_C1R(image, 1, {0, 1}, &result), vekStatusInvalidSize);
  EXPECT_EQ(result, untouched);
}

}  // namespace
