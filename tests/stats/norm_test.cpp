/*
 * Checks the largest-magnitude, L1 and L2 norms of an image, of a difference and of a difference
 * relative to a reference. Integer results are compared exactly with totals in doubles. Float sums
 * depend on the order of additions, so two models replay that order, one in single precision by
 * lanes and one in doubles by columns, and the results must match to the last bit. The rest covers
 * overflow, NaNs, very large images, references of zero and argument errors. Several tests use
 * strides far shorter than a row, so that a small buffer of equal values serves as a huge image.
 */
#include <array>
#include <cmath>
#include <limits>

#include "kit/exceptions.h"
#include "kit/picture.h"
#include "vek/norms.h"

namespace {

// These names are also pasted into function names by EXPECT_FLOATS, so renaming one breaks the
// macro.
enum Norm { Inf, L1, L2 };

// No norm is negative, so this value cannot be mistaken for a result.
constexpr double untouched = -7;
using Norms = std::array<double, 5>;  // one more than any function writes

// --- Integers -------------------------------------------------------------------------------------------------------

double join(Norm norm, double total, double magnitude) {
  // Adds one magnitude to a running total. For L2 the total is of squares, and the caller takes
  // the root at the end.
  return norm == Inf ? std::max(total, magnitude) : total + (norm == L1 ? magnitude : magnitude * magnitude);
}

// `b` is the reference: `of` measures it alone, and the relative norm divides by its norm.
// `rootOfQuotient` matters for L2 only, since root() changes nothing for the others.
template <class T, int channels>
void expectExact(Norm norm, bool rootOfQuotient, auto of, auto difference, auto relative) {
  for (const kit::Shape& shape : kit::shapes()) {
    auto a = kit::Picture<T>::random(shape, channels, 1);
    const auto b = kit::Picture<T>::random(shape, channels, 2);
    double distance[channels] = {}, reference[channels] = {};
    a.forEach([&](int x, int y, int c, T& value) {
      distance[c] = join(norm, distance[c], std::abs((double)value - b(x, y, c)));
      reference[c] = join(norm, reference[c], std::abs((double)b(x, y, c)));
    });
    Norms norms, expected;
    // Whole arrays are compared, so the entries behind the last channel must stay untouched.
    norms.fill(untouched), expected.fill(untouched);
    const auto root = [=](double x) { return norm == L2 ? std::sqrt(x) : x; };
    std::transform(reference, reference + channels, expected.begin(), root);
    EXPECT_EQ(of(b.data(), b.stride(), shape.size(), norms.data()), vekStatusOk);
    ASSERT_EQ(norms, expected) << shape;
    std::transform(distance, distance + channels, expected.begin(), root);
    EXPECT_EQ(difference(a.data(), a.stride(), b.data(), b.stride(), shape.size(), norms.data()), vekStatusOk);
    ASSERT_EQ(norms, expected) << shape;
    // One root of the quotient and the quotient of two roots can differ in the last bit, and the
    // comparison is exact.
    for (int c = 0; c < channels; ++c)
      expected[c] = rootOfQuotient ? root(distance[c] / reference[c]) : root(distance[c]) / root(reference[c]);
    const VekStatus status =
        relative(a.data(), a.stride(), b.data(), b.stride(), shape.size(), norms.data());
    // A zero reference brings a warning and possibly NaN, which equals nothing. That case has a
    // test of its own under NormRel.
    if (*std::min_element(reference, reference + channels) == 0) continue;
    EXPECT_EQ(status, vekStatusOk);
    ASSERT_EQ(norms, expected) << shape;
  }
}

// Inf and L1 pass false because they take no root; the flag given to the macro concerns L2 alone.
#define EXPECT_EXACT(T, type, channels, rootOfQuotient)                                                               \
  expectExact<T, channels>(Inf, false, vekiNorm_Inf_##type##_C##channels##R, vekiNormDiff_Inf_##type##_C##channels##R, \
                           vekiNormRel_Inf_##type##_C##channels##R);                                                  \
  expectExact<T, channels>(L1, false, vekiNorm_L1_##type##_C##channels##R, vekiNormDiff_L1_##type##_C##channels##R,   \
                           vekiNormRel_L1_##type##_C##channels##R);                                                   \
  expectExact<T, channels>(L2, rootOfQuotient, vekiNorm_L2_##type##_C##channels##R,                                   \
                           vekiNormDiff_L2_##type##_C##channels##R, vekiNormRel_L2_##type##_C##channels##R);

TEST(Norm, OfIntegersIsExact) {
  EXPECT_EXACT(uint8_t, 8u, 1, true)
  EXPECT_EXACT(uint8_t, 8u, 3, false)
  EXPECT_EXACT(uint8_t, 8u, 4, false)
  EXPECT_EXACT(uint16_t, 16u, 1, true)
  EXPECT_EXACT(uint16_t, 16u, 3, true)
  EXPECT_EXACT(uint16_t, 16u, 4, true)
  EXPECT_EXACT(int16_t, 16s, 1, true)
  EXPECT_EXACT(int16_t, 16s, 3, false)
  EXPECT_EXACT(int16_t, 16s, 4, false)
}

// Long enough to fill every lane that an implementation might sum in.
TEST(Norm, OfTheExtremesIsExact) {
  // With bytes the squares already add up to 255 * 255 * 300000, about 1.95e10, which is more than
  // 32 bits hold.
  constexpr int width = 300000;
  const auto expectNorms = [](auto low, auto high, int channels, auto inf, auto l1, auto l2) {
    using T = decltype(low);
    const std::vector<T> a(width * channels, low), b(width * channels, high);
    const auto expect = [&](auto difference, double expected) {
      Norms norms;
      // With a single row a stride of 1 byte is accepted, although the row is much longer.
      EXPECT_EQ(difference(a.data(), 1, b.data(), 1, {width, 1}, norms.data()), vekStatusOk);
      for (int c = 0; c < channels; ++c) EXPECT_EQ(norms[c], expected);
    };
    // The subtraction is done in int, so int16_t gives 65535. Even then the squares total about
    // 1.29e15, below 2^53, and the expected value is exact before its root.
    const double distance = high - low;
    expect(inf, distance);
    expect(l1, distance * width);
    expect(l2, std::sqrt(distance * distance * width));
  };
#define EXPECT_NORMS(T, type, channels)                                                                               \
  expectNorms(std::numeric_limits<T>::min(), std::numeric_limits<T>::max(), channels,                                 \
              vekiNormDiff_Inf_##type##_C##channels##R, vekiNormDiff_L1_##type##_C##channels##R,                      \
              vekiNormDiff_L2_##type##_C##channels##R);
  EXPECT_NORMS(uint8_t, 8u, 1)
  EXPECT_NORMS(uint8_t, 8u, 3)
  EXPECT_NORMS(uint8_t, 8u, 4)
  EXPECT_NORMS(uint16_t, 16u, 3)
  EXPECT_NORMS(int16_t, 16s, 1)
}

TEST(Norm, OfTheLowestSignedValue) {
  // The magnitude 32768 does not fit int16_t, and the two squares of 2^30 add up to 2^31, which
  // does not fit int32_t.
  const int16_t image[2] = {-32768, -32768};
  double norm;
  EXPECT_EQ(vekiNorm_Inf_16s_C1R(image, 4, {2, 1}, &norm), vekStatusOk);
  EXPECT_EQ(norm, 32768);
  EXPECT_EQ(vekiNorm_L2_16s_C1R(image, 4, {2, 1}, &norm), vekStatusOk);
  EXPECT_EQ(norm, std::sqrt(2147483648.0));
}

TEST(Norm, OfWideImagesOfBytesRoundsByColumns) {
  // The row splits into pieces of 32768, 32768 and 4464 columns.
  constexpr int width = 70000, piece = 32768;
  std::vector<uint8_t> image(width);
  // The product wraps at 32 bits and its top eight bits become the pixel: x = 1 gives 158.
  for (int x = 0; x < width; ++x) image[x] = (uint8_t)(x * 2654435761u >> 24);
  double total = 0;
  for (int x = 0; x < width; x += piece) {
    double squares = 0;
    // The factor 2 stands for two equal rows: a piece is summed over both of them before the next
    // piece begins.
    for (int i = x; i < std::min(x + piece, width); ++i) squares += 2.0 * image[i] * image[i];
    // Taking the root and squaring it again is not a round trip in doubles. The rounding it leaves
    // is part of the expected result.
    total += std::sqrt(squares) * std::sqrt(squares);
  }
  double norm;
  EXPECT_EQ(vekiNorm_L2_8u_C1R(image.data(), width, {width, 1}, &norm), vekStatusOk);
  // A single row has half the squares but rounds differently, hence a tolerance here and exact
  // equality for two rows.
  EXPECT_NEAR(norm * norm, total / 2, 1e-4);
  const VekImageSize roi = {width, 2};
  std::vector<uint8_t> twice = image;
  twice.insert(twice.end(), image.begin(), image.end());
  EXPECT_EQ(vekiNorm_L2_8u_C1R(twice.data(), width, roi, &norm), vekStatusOk);
  EXPECT_EQ(norm, std::sqrt(total));
}

// Bands whose squares would fill 64 bits meet in doubles.
TEST(Norm, OfTheLargestImageOf16Bits) {
  // A stride of 2 bytes starts each row one pixel after the last, so about 98000 equal values
  // stand for 65536 x 32770 pixels.
  const std::vector<uint16_t> rows(65536 + 32770, 65535);
  double norm;
  EXPECT_EQ(vekiNorm_L2_16u_C1R(rows.data(), 2, {65536, 32770}, &norm), vekStatusOk);
  // The band is 32769 rows of 65536 pixels. Its sum of squares is just below 2^63, and one more
  // row would pass that, so the last row is summed apart.
  const double band = (double)(2147549184 * 4294836225), last = 65536.0 * 4294836225;
  EXPECT_EQ(norm, std::sqrt(band + last));
}

// --- Floats ---------------------------------------------------------------------------------------------------------

// In single precision: so many lanes for all channels, which run on from row to row. A row's last elements go in groups
// of four, or of twelve for three channels, with zeros behind them.
double inLanes(Norm norm, VekImageSize size, int channels, int lanes, int channel, auto magnitude) {
  // Rows are walked by elements rather than pixels, so an element's lane and its channel are both
  // found from its index.
  const int length = size.width * channels;
  std::vector<float> s(lanes);
  for (int y = 0; y < size.height; ++y)
    for (int i = 0; i < length;) {
      // With 8 lanes and 10 elements, one group of eight is followed by a group of four that holds
      // two values and two zeros, in lanes 0 to 3. Twelve lanes never shrink, since groups of four
      // would mix up three channels.
      const int group = i + lanes <= length || lanes == 12 ? lanes : 4;
      for (int lane = 0; lane < group; ++lane, ++i) {
        const float v = i < length ? magnitude(i / channels, y, i % channels) : 0;
        s[lane] += norm == L2 ? v * v : v;
      }
    }
  // Folds the upper four lanes onto the lower ones. The brackets in the returns below are part of
  // the order being tested, because float addition is not associative.
  if (lanes == 8) for (int i = 0; i < 4; ++i) s[i] += s[i + 4];
  if (channels == 1) return (s[0] + s[2]) + (s[1] + s[3]);
  if (channels == 4) return s[channel];
  // Lane numbers that are equal modulo 3 belong to the same channel.
  return ((s[channel] + s[channel + 3]) + s[channel + 6]) + s[channel + 9];
}

// In doubles, one channel, by the order that each function has.
enum Order { eightLanes, sixLanes, quads, pairs, eightsOfPairs };

// `a` and `b` last from row to row; in the orders that use both, `a` gathers even columns and `b`
// odd ones. All other partial sums start from 0 in each row and join them at fixed points.
double inDoubles(Order order, VekImageSize size, auto value) {
  double a = 0, b = 0;
  for (int y = 0; y < size.height; ++y) {
    const int width = size.width;
    const auto v = [&](int x) -> double { return value(x, y); };
    // Every `step`th of the columns from `first` on, below `end`.
    const auto run = [&](double sum, int first, int step, int end) {
      for (int x = first; x < end; x += step) sum += v(x);
      return sum;
    };
    // Even columns go straight onto `a`, while odd ones are summed separately and then added.
    const auto pairStage = [&](int first, int end) { a = run(a, first, 2, end) + run(0, first + 1, 2, end); };
    int x = 0;
    if (order == eightLanes) {
      // For a width of 11, columns 0 to 7 go into eight sums, and the last loop puts 8 and 10 on
      // `a` and 9 on `b`.
      x = width / 8 * 8;
      a = (run(a, 0, 8, x) + run(0, 4, 8, x)) + (run(0, 2, 8, x) + run(0, 6, 8, x));
      b = (run(b, 1, 8, x) + run(0, 5, 8, x)) + (run(0, 3, 8, x) + run(0, 7, 8, x));
    } else if (order == sixLanes) {
      // Odd columns have two sums here where even ones have four. A width of 23 takes 16 columns
      // this way, then four in steps of four, and leaves three for the last loop.
      x = width / 16 * 16;
      a = (run(a, 0, 8, x) + run(0, 4, 8, x)) + (run(0, 2, 8, x) + run(0, 6, 8, x));
      b = run(b, 1, 4, x) + run(0, 3, 4, x);
      const int end = x + (width - x) / 4 * 4;
      a = run(a, x, 4, end) + run(0, x + 2, 4, end);
      b = run(b, x + 1, 4, end) + run(0, x + 3, 4, end);
      x = end;
    } else if (order == quads) {
      x = width / 4 * 4;
      a = (run(a, 0, 4, x) + run(0, 2, 4, x)) + (run(0, 1, 4, x) + run(0, 3, 4, x));
    } else {
      // The assignment inside the call also sets where the next stage begins. For `pairs`, x is
      // still 0 and that stage takes the whole row.
      if (order == eightsOfPairs) pairStage(0, x = width / 8 * 8);
      pairStage(x, width / 2 * 2);
      x = width / 2 * 2;
    }
    for (; x < width; ++x) ((order == eightLanes || order == sixLanes) && x % 2 != 0 ? b : a) += v(x);
  }
  return b + a;
}

// What the functions make of two channels' values, of which the L2 norms are the roots.
double quotient(Norm norm, bool rootOfQuotient, double distance, double reference) {
  if (norm != L2) return distance / reference;
  return rootOfQuotient ? std::sqrt(distance / reference) : std::sqrt(distance) / std::sqrt(reference);
}

// `how` says how each of the three functions adds: numbers of lanes in single precision, or values
// of Order for vekAccuracyHigh. A negative third entry means that the relative norm is made from
// the other two.
template <int channels>
void expectFloats(Norm norm, VekAccuracyHint hint, std::array<int, 3> how, auto of, auto difference, auto relative) {
  for (const kit::Shape& shape : kit::shapes()) {
    const VekImageSize size = shape.size();
    const auto a = kit::Picture<float>::random(shape, channels, 1), b = kit::Picture<float>::random(shape, channels, 2);
    const auto magnitude = [&](int x, int y, int c) { return std::fabs(b(x, y, c)); };
    const auto distance = [&](int x, int y, int c) { return std::fabs(a(x, y, c) - b(x, y, c)); };
    const auto gathered = [&](int how, int c, bool two) {
      if (hint != vekAccuracyHigh) {
        return two ? inLanes(norm, size, channels, how, c, distance) : inLanes(norm, size, channels, how, c, magnitude);
      }
      return inDoubles((Order)how, size, [&](int x, int y) -> double {
        if (norm == L1) return two ? distance(x, y, c) : magnitude(x, y, c);
        // For L2 the difference is taken in doubles, whereas L1 widens a float difference. Either
        // way the rounding has to match.
        const double v = (two ? (double)a(x, y, c) : 0) - b(x, y, c);
        return v * v;
      });
    };
    const auto root = [=](double x) { return norm == L2 ? std::sqrt(x) : x; };
    Norms norms;
    norms.fill(untouched);
    EXPECT_EQ(of(b.data(), b.stride(), size, norms.data(), hint), vekStatusOk);
    for (int c = 0; c < channels; ++c) ASSERT_EQ(norms[c], root(gathered(how[0], c, false))) << shape << ", " << c;
    EXPECT_EQ(difference(a.data(), a.stride(), b.data(), b.stride(), size, norms.data(), hint), vekStatusOk);
    for (int c = 0; c < channels; ++c) ASSERT_EQ(norms[c], root(gathered(how[1], c, true))) << shape << ", " << c;
    EXPECT_EQ(relative(a.data(), a.stride(), b.data(), b.stride(), size, norms.data(), hint), vekStatusOk);
    // Either in a pass of its own, or from the other two functions.
    const bool own = how[2] >= 0;
    for (int c = 0; c < channels; ++c)
      ASSERT_EQ(norms[c], quotient(norm, own, gathered(own ? how[2] : how[1], c, true),
                                   gathered(own ? how[2] : how[0], c, false))) << shape << ", channel " << c;
    EXPECT_EQ(norms[channels], untouched);
  }
}

// The variable arguments fill the array `how`, so three values must follow the hint.
#define EXPECT_FLOATS(norm, channels, hint, ...)                                                                     \
  expectFloats<channels>(norm, hint, {__VA_ARGS__}, vekiNorm_##norm##_32f_C##channels##R,                            \
                         vekiNormDiff_##norm##_32f_C##channels##R, vekiNormRel_##norm##_32f_C##channels##R);

TEST(Norm, OfFloatsHasAFixedOrder) {
  constexpr int fromBoth = -1;
  // All four hints must lead to the same single-precision sums.
  for (VekAccuracyHint fast : {0, 1, 3, -1}) {
    // Four lanes for the norm, eight for the difference, four for the relative one.
    EXPECT_FLOATS(L1, 1, fast, 4, 8, 4)
    EXPECT_FLOATS(L1, 3, fast, 12, 12, fromBoth)
    EXPECT_FLOATS(L1, 4, fast, 4, 8, 4)
    EXPECT_FLOATS(L2, 1, fast, 8, 8, 4)
    EXPECT_FLOATS(L2, 3, fast, 12, 12, fromBoth)
    EXPECT_FLOATS(L2, 4, fast, 8, 8, 4)
  }
}

TEST(Norm, OfFloatsInDoublesHasAFixedOrder) {
  constexpr int fromBoth = -1;
  EXPECT_FLOATS(L1, 1, vekAccuracyHigh, eightLanes, eightLanes, quads)
  EXPECT_FLOATS(L1, 3, vekAccuracyHigh, eightsOfPairs, pairs, fromBoth)
  EXPECT_FLOATS(L1, 4, vekAccuracyHigh, pairs, pairs, fromBoth)
  EXPECT_FLOATS(L2, 1, vekAccuracyHigh, sixLanes, quads, quads)
  EXPECT_FLOATS(L2, 3, vekAccuracyHigh, pairs, pairs, fromBoth)
  EXPECT_FLOATS(L2, 4, vekAccuracyHigh, pairs, pairs, fromBoth)
}

// The largest magnitudes, with some that are no numbers among them.
template <int channels>
void expectLargest(auto of, auto difference, auto relative) {
  for (const kit::Shape& shape : kit::shapes()) {
    auto a = kit::Picture<float>::random(shape, channels, 1), b = kit::Picture<float>::random(shape, channels, 2);
    int n = 0;
    // Makes elements 5, 16, 27 and so on NaN, counted across all channels.
    b.forEach([&](int, int, int, float& value) { if (++n % 11 == 5) value = NAN; });
    float distance[channels] = {}, reference[channels] = {};
    b.forEach([&](int x, int y, int c, float& value) {
      // A NaN in the reference drops the pixel's channel from the difference as well.
      if (std::isnan(value)) return;
      distance[c] = std::max(distance[c], std::fabs(a(x, y, c) - value));
      reference[c] = std::max(reference[c], std::fabs(value));
    });
    Norms norms;
    EXPECT_EQ(of(b.data(), b.stride(), shape.size(), norms.data()), vekStatusOk);
    for (int c = 0; c < channels; ++c) ASSERT_EQ(norms[c], reference[c]) << shape << ", channel " << c;
    EXPECT_EQ(difference(a.data(), a.stride(), b.data(), b.stride(), shape.size(), norms.data()), vekStatusOk);
    for (int c = 0; c < channels; ++c) ASSERT_EQ(norms[c], distance[c]) << shape << ", channel " << c;
    // The status is not looked at, since a reference of zero may come with a warning.
    relative(a.data(), a.stride(), b.data(), b.stride(), shape.size(), norms.data());
    for (int c = 0; c < channels; ++c)
      if (reference[c] == 0) ASSERT_TRUE(std::isnan(norms[c])) << shape << ", channel " << c;
      else ASSERT_EQ(norms[c], (double)distance[c] / reference[c]) << shape << ", channel " << c;
  }
}

TEST(Norm, PassesOverFloatsThatAreNoNumbersForTheLargest) {
  const kit::MaskedExceptions masked;
  expectLargest<1>(vekiNorm_Inf_32f_C1R, vekiNormDiff_Inf_32f_C1R, vekiNormRel_Inf_32f_C1R);
  expectLargest<3>(vekiNorm_Inf_32f_C3R, vekiNormDiff_Inf_32f_C3R, vekiNormRel_Inf_32f_C3R);
  expectLargest<4>(vekiNorm_Inf_32f_C4R, vekiNormDiff_Inf_32f_C4R, vekiNormRel_Inf_32f_C4R);
}

TEST(Norm, OfNothingButNansIsNan) {
  const kit::MaskedExceptions masked;
  // Enough for 21 pixels of four channels. A stride of 4 bytes lets the second row of {8, 2}
  // overlap the first.
  const std::vector<float> none(4 * 21, NAN), ones(4 * 21, 1);
  const auto expect = [&](int channels, auto of, auto difference, auto relative) {
    for (const VekImageSize size : {VekImageSize{1, 1}, {7, 1}, {8, 2}, {21, 1}}) {
      // The pack takes one image or two, each as a pointer and its stride. The norms start at 0,
      // so a NaN must have been written.
      const auto expectNans = [&](auto norm, const auto&... image) {
        Norms norms = {};
        EXPECT_EQ(norm(image..., size, norms.data()), vekStatusOk);
        for (int c = 0; c < channels; ++c) EXPECT_TRUE(std::isnan(norms[c])) << size.width << ", " << channels;
      };
      expectNans(of, none.data(), 4);
      expectNans(difference, ones.data(), 4, none.data(), 4);
      // The reference is all ones, so the NaN has to come from the differences. Unlike NaNs among
      // numbers, these are not passed over.
      expectNans(relative, none.data(), 4, ones.data(), 4);
    }
  };
  expect(1, vekiNorm_Inf_32f_C1R, vekiNormDiff_Inf_32f_C1R, vekiNormRel_Inf_32f_C1R);
  expect(3, vekiNorm_Inf_32f_C3R, vekiNormDiff_Inf_32f_C3R, vekiNormRel_Inf_32f_C3R);
  expect(4, vekiNorm_Inf_32f_C4R, vekiNormDiff_Inf_32f_C4R, vekiNormRel_Inf_32f_C4R);
}

// A large image is as bright as a small one, also when it is one row.
TEST(Norm, OfLargeImagesOfFloatsIsThatOfSmallOnes) {
  // Long enough for 2000000 pixels of three channels. One float total would near 200000, where
  // neighbouring floats are 1/64 apart and each added 0.1 is rounded badly.
  const std::vector<float> row(3 * 2000000, 0.1f);
  const auto expect = [&](int channels, VekImageSize size, auto l1, auto l2) {
    Norms norms;
    const double count = (double)size.width * size.height;
    EXPECT_EQ(l1(row.data(), 4, size, norms.data(), vekAccuracyDefault), vekStatusOk);
    // Dividing by the expected value makes the tolerance relative, so it suits both sizes.
    for (int c = 0; c < channels; ++c) EXPECT_NEAR(norms[c] / (0.1 * count), 1, 1e-4) << size.width << ", " << channels;
    EXPECT_EQ(l2(row.data(), 4, size, norms.data(), vekAccuracyDefault), vekStatusOk);
    for (int c = 0; c < channels; ++c) EXPECT_NEAR(norms[c] / (0.1 * std::sqrt(count)), 1, 1e-4) << size.width;
  };
  for (const VekImageSize size : {VekImageSize{1920, 1080}, {2000000, 1}}) {
    expect(1, size, vekiNorm_L1_32f_C1R, vekiNorm_L2_32f_C1R);
    expect(3, size, vekiNorm_L1_32f_C3R, vekiNorm_L2_32f_C3R);
  }
}

TEST(Norm, OfLargeImagesOfFloatsDoesNotStandStill) {
  // Adding 1 to a float stops having an effect at 2^24 = 16777216. Each channel here needs
  // 25000000, and the L2 image has 400000000 ones.
  const std::vector<float> ones(40000, 1);
  Norms norms;
  EXPECT_EQ(vekiNorm_L1_32f_C4R(ones.data(), 4, {5000, 5000}, norms.data(), vekAccuracyDefault), vekStatusOk);
  for (int c = 0; c < 4; ++c) EXPECT_EQ(norms[c], 25000000);
  EXPECT_EQ(vekiNorm_L2_32f_C1R(ones.data(), 4, {20000, 20000}, norms.data(), vekAccuracyDefault), vekStatusOk);
  EXPECT_EQ(norms[0], 20000);
}

TEST(Norm, OfFloatsWithSquaresBeyondSinglePrecision) {
  const kit::MaskedExceptions masked;
  // The square of 3e19 is 9e38, above the largest float of about 3.4e38. The squares of the small
  // values fall below the least positive float and become 0.
  const float large[] = {3e19f, 4e19f}, small[] = {1e-23f, 2e-23f}, one[] = {1, 1};
  const VekImageSize size = {2, 1};
  double norm;
  vekiNorm_L2_32f_C1R(large, 8, size, &norm, vekAccuracyDefault);
  EXPECT_EQ(norm, INFINITY);
  vekiNorm_L2_32f_C1R(large, 8, size, &norm, vekAccuracyHigh);
  // In doubles the squares fit, and a 3-4-5 triangle gives the root.
  EXPECT_NEAR(norm, 5e19, 1e13);
  vekiNormDiff_L2_32f_C1R(large, 8, one, 8, size, &norm, vekAccuracyDefault);
  EXPECT_EQ(norm, INFINITY);
  // The reference is not zero, but its squares are in single precision, so the warning appears.
  EXPECT_EQ(vekiNormRel_L2_32f_C1R(one, 8, small, 8, size, &norm, vekAccuracyDefault), vekStatusZeroDenominatorWarning);
  EXPECT_EQ(norm, INFINITY);
}

// --- References of zero, and the checks -----------------------------------------------------------------------------

TEST(NormRel, AReferenceOfZeroGivesAWarning) {
  // One pixel covers three cases: 0 / 0 is NaN, 5 / 0 is infinite, and |3 - 4| / 4 is 0.25 in each
  // norm.
  const uint8_t image[] = {0, 5, 3}, reference[] = {0, 0, 4};
  double norms[3];
  for (auto relative : {vekiNormRel_Inf_8u_C3R, vekiNormRel_L1_8u_C3R, vekiNormRel_L2_8u_C3R}) {
    EXPECT_EQ(relative(image, 3, reference, 3, {1, 1}, norms), vekStatusZeroDenominatorWarning);
    // The sign of the NaN is pinned too; isnan alone would accept either.
    EXPECT_TRUE(std::isnan(norms[0]) && std::signbit(norms[0]));
    EXPECT_EQ(norms[1], INFINITY);
    EXPECT_EQ(norms[2], 0.25);
  }
  const float ones[] = {1, 1, 1}, none[] = {NAN, NAN, NAN};
  const kit::MaskedExceptions masked;
  // What a reference of nothing but NaN gives depends on the function: NaN without a warning for
  // Inf with one channel, but a warning and infinity for L1 and for Inf with three channels.
  EXPECT_EQ(vekiNormRel_Inf_32f_C1R(ones, 4, none, 4, {1, 1}, norms), vekStatusOk);
  EXPECT_TRUE(std::isnan(norms[0]));
  EXPECT_EQ(vekiNormRel_L1_32f_C1R(ones, 4, none, 4, {1, 1}, norms, 0), vekStatusZeroDenominatorWarning);
  EXPECT_EQ(norms[0], INFINITY);
  EXPECT_EQ(vekiNormRel_Inf_32f_C3R(ones, 12, none, 12, {1, 1}, norms), vekStatusZeroDenominatorWarning);
  EXPECT_EQ(norms[2], INFINITY);
}

TEST(Norm, ChecksStridesBeforeSizesFor16uOnly) {
  const uint16_t image[1] = {};
  double norm = untouched;
  EXPECT_EQ(vekiNormDiff_L1_16u_C1R(image, 1, nullptr, 0, {0, 1}, &norm), vekStatusNullPointer);
  // The width and the second stride are both 0. The 16u functions report the stride, while the 16s
  // call with the same faults below reports the size.
  EXPECT_EQ(vekiNormDiff_L1_16u_C1R(image, 2, image, 0, {0, 1}, &norm), vekStatusInvalidStep);
  EXPECT_EQ(vekiNormRel_L1_16u_C1R(image, 2, image, 0, {0, 1}, &norm), vekStatusInvalidStep);
  EXPECT_EQ(vekiNorm_L1_16u_C1R(image, 2, {0, 1}, &norm), vekStatusInvalidSize);
  EXPECT_EQ(vekiNorm_L1_16s_C1R((const int16_t*)image, 0, {0, 1}, &norm), vekStatusInvalidSize);
  EXPECT_EQ(vekiNorm_L1_16s_C1R((const int16_t*)image, 0, {1, 1}, &norm), vekStatusInvalidStep);
  EXPECT_EQ(norm, untouched);
}

}  // namespace
