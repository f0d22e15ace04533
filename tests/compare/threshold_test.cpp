/*
 * Checks the threshold functions against scalar rules of one line each, and Otsu's threshold
 * against worked cases. Macros paste the names of the functions together and hand each one's
 * out-of-place and in-place variants to expectThreshold with the rule that predicts the result.
 * The rules index their constants by channel, so a mixed-up channel shows. Further tests pin down
 * floats equal to the level, NaNs, and which of several bad arguments is reported.
 */
#include <cmath>

#include "kit/exceptions.h"
#include "kit/few_values.h"
#include "kit/forms.h"
#include "vek/threshold.h"

namespace {

// --- Fixed thresholds -------------------------------------------------------------------------------------------

// For pictures of few values: constants of the channels, and what becomes of a pixel of channel c.
template <class T>
struct Rules {
  // In every channel lower is at most upper. In channel 1 a pixel of 2 lies above 1 and becomes 0,
  // which is itself below lower; replacing from above and then from below would turn it into 51,
  // so the two replacements must not be chained.
  static constexpr T lower[4] = {0, 1, 1, 0}, below[4] = {50, 51, 52, 53};
  static constexpr T upper[4] = {0, 1, 2, 1}, above[4] = {3, 0, 0, 6};

  // A NaN fails every comparison, so both limits turn it into the level. Swapping the operands or
  // the branches would keep the NaN instead.
  static T limitAbove(T x, int c) { return x < lower[c] ? x : lower[c]; }
  static T limitBelow(T x, int c) { return x > lower[c] ? x : lower[c]; }
  static T replaceAbove(T x, int c) { return x > lower[c] ? above[c] : x; }
  // Asks for x >= lower rather than x < lower, so that a NaN takes the value from below, while
  // replaceAbove keeps it.
  static T replaceBelow(T x, int c) { return x >= lower[c] ? x : below[c]; }
  // The upper level is tested first. A NaN fails both tests and ends as below[c].
  static T replaceOutside(T x, int c) { return x > upper[c] ? above[c] : x >= lower[c] ? x : below[c]; }
};

// Arguments as functions of so many channels take them.
template <int channels, class T>
auto argument(const T* constants) { return kit::perChannel<channels>(constants); }
// Ignores the channel count, which it takes only so that expectThreshold can write
// argument<channels> for a pack that mixes constants and comparisons.
template <int>
auto argument(VekComparison comparison) { return comparison; }

// The arguments must come in the order of the library function's own parameters after the size of
// the image, since they are passed on as they are.
template <class T, int channels, int colours>
void expectThreshold(auto rule, auto outOfPlace, auto inPlace, auto... arguments) {
  kit::expectOneImage<T, kit::fewValues<T>>(outOfPlace, inPlace, {channels, colours}, rule,
                                            argument<channels>(arguments)...);
}

// The name may be empty: with the suffix 8u_C1 it gives vekiThreshold_8u_C1R and
// vekiThreshold_8u_C1IR. The braces give each use its own R, which the rule and the constants name
// in the macros below.
#define EXPECT_THRESHOLD(T, name, suffix, channels, colours, rule, ...)                                       \
  {                                                                                                           \
    using R = Rules<T>;                                                                                       \
    SCOPED_TRACE(#name #suffix);                                                                              \
    expectThreshold<T, channels, colours>(rule, vekiThreshold##name##_##suffix##R,                            \
                                          vekiThreshold##name##_##suffix##IR, __VA_ARGS__);                   \
  }
// What arrives as the variable arguments is suffix, channels and colours, as in 8u_C1, 1, 1; they
// fall into their three places when EXPECT_THRESHOLD is expanded.
#define EXPECT_ONE_SIDED(T, ...)                                                                              \
  EXPECT_THRESHOLD(T, _GTVal, __VA_ARGS__, R::replaceAbove, R::lower, R::above)                               \
  EXPECT_THRESHOLD(T, _LTVal, __VA_ARGS__, R::replaceBelow, R::lower, R::below)
// Functions that take a comparison are run once for each direction, with the same rules as those
// that have the direction in their name. The two-sided function takes each level followed by its
// value, the lower pair first.
#define EXPECT_ALL(T, ...)                                                                                    \
  EXPECT_ONE_SIDED(T, __VA_ARGS__)                                                                            \
  EXPECT_THRESHOLD(T, , __VA_ARGS__, R::limitAbove, R::lower, vekCompareGreater)                              \
  EXPECT_THRESHOLD(T, , __VA_ARGS__, R::limitBelow, R::lower, vekCompareLess)                                 \
  EXPECT_THRESHOLD(T, _GT, __VA_ARGS__, R::limitAbove, R::lower)                                              \
  EXPECT_THRESHOLD(T, _LT, __VA_ARGS__, R::limitBelow, R::lower)                                              \
  EXPECT_THRESHOLD(T, _Val, __VA_ARGS__, R::replaceAbove, R::lower, R::above, vekCompareGreater)              \
  EXPECT_THRESHOLD(T, _Val, __VA_ARGS__, R::replaceBelow, R::lower, R::below, vekCompareLess)                 \
  EXPECT_THRESHOLD(T, _LTValGTVal, __VA_ARGS__, R::replaceOutside, R::lower, R::below, R::upper, R::above)
// AC4 has four channels but three colours. Four full channels are tried with the one-sided
// functions only.
#define EXPECT_EVERY_LAYOUT(T, type)    \
  EXPECT_ALL(T, type##_C1, 1, 1)        \
  EXPECT_ALL(T, type##_C3, 3, 3)        \
  EXPECT_ALL(T, type##_AC4, 4, 3)       \
  EXPECT_ONE_SIDED(T, type##_C4, 4, 4)

TEST(Threshold, Bytes) { EXPECT_EVERY_LAYOUT(uint8_t, 8u) }
TEST(Threshold, UnsignedWords) { EXPECT_EVERY_LAYOUT(uint16_t, 16u) }
TEST(Threshold, SignedWords) { EXPECT_EVERY_LAYOUT(int16_t, 16s) }
TEST(Threshold, Floats) {
  // Has to live until the end of the test, because ordered comparisons with a NaN raise the
  // invalid-operation exception.
  const kit::MaskedExceptions masked;
  EXPECT_EVERY_LAYOUT(float, 32f)
}

TEST(Threshold, FloatsThatEqualTheLevelOrAreNoNumbers) {
  const kit::MaskedExceptions masked;
  // Results are compared by their bits: as floats, -0.0f would equal 0 and a NaN would not even
  // equal itself.
  const auto bits = [](float x) { return std::bit_cast<uint32_t>(x); };
  const float pixels[4] = {-0.0f, NAN, -2, 3};
  // Runs a single row of four floats, hence the steps of 16 bytes.
  const auto expect = [&](auto run, const float (&expected)[4], auto... arguments) {
    float result[4];
    EXPECT_EQ(run(pixels, 16, result, 16, {4, 1}, arguments...), vekStatusOk);
    for (int i = 0; i < 4; ++i) EXPECT_EQ(bits(result[i]), bits(expected[i])) << i;
  };
  // -0.0f is not less than 0, so the level itself is written and the sign is lost; the NaN becomes
  // the level in the same way.
  expect(vekiThreshold_GT_32f_C1R, {0, 0, -2, 0}, 0.0f);
  expect(vekiThreshold_LT_32f_C1R, {0, 0, 0, 3}, 0.0f);
  // Replacing leaves a pixel that equals the level untouched, down to the sign of its zero. The
  // NaN is not above the level and stays.
  expect(vekiThreshold_GTVal_32f_C1R, {-0.0f, NAN, -2, 7}, 0.0f, 7.0f);
  // Here the NaN counts as below and becomes 7, like -2.
  expect(vekiThreshold_LTVal_32f_C1R, {-0.0f, 7, 7, 3}, 0.0f, 7.0f);
  expect(vekiThreshold_LTValGTVal_32f_C1R, {-0.0f, 7, 7, 8}, 0.0f, 7.0f, 0.0f, 8.0f);
  // A level that is no number.
  expect(vekiThreshold_GT_32f_C1R, {NAN, NAN, NAN, NAN}, NAN);
  // No pixel compares with a NaN level, so in both directions the level is what comes out.
  expect(vekiThreshold_LT_32f_C1R, {NAN, NAN, NAN, NAN}, NAN);
  // Nothing is above a NaN, so all pixels stay; in the next call nothing reaches it, so all are
  // replaced.
  expect(vekiThreshold_GTVal_32f_C1R, {-0.0f, NAN, -2, 3}, NAN, 7.0f);
  expect(vekiThreshold_LTVal_32f_C1R, {7, 7, 7, 7}, NAN, 7.0f);
  // With a NaN as the lower level, 3 still exceeds the upper level 0 and becomes 8, as that test
  // comes first. A NaN at either level does not count as reversed.
  expect(vekiThreshold_LTValGTVal_32f_C1R, {7, 7, 7, 8}, NAN, 7.0f, 0.0f, 8.0f);
  expect(vekiThreshold_LTValGTVal_32f_C1R, {-0.0f, 7, 7, 3}, 0.0f, 7.0f, NAN, 8.0f);
}

// The calls start with several bad arguments at once, and each next one mends what was just
// reported, so the statuses spell out the order of the checks.
TEST(Threshold, ChecksInEachFamilysOrder) {
  int16_t image[4] = {1, 2, 3, 4};
  // lower falls short of levels in its third element only, so one channel is enough to make a pair
  // of levels reversed.
  const int16_t levels[3] = {5, 5, 5}, lower[3] = {5, 5, 4};
  const VekImageSize none = {0, 1}, one = {1, 1};
  const auto limit = [&](int16_t* dst, VekImageSize roi, int32_t stride, const int16_t* level) {
    // The source and its step of 6 bytes, one pixel of three words, are valid throughout; only the
    // other arguments vary.
    return vekiThreshold_16s_C3R(image, 6, dst, stride, roi, level, vekCompareEqual);
  };
  EXPECT_EQ(limit(nullptr, none, 0, nullptr), vekStatusNullPointer);
  EXPECT_EQ(limit(image, none, 0, nullptr), vekStatusInvalidSize);
  EXPECT_EQ(limit(image, one, 0, nullptr), vekStatusInvalidStep);
  EXPECT_EQ(limit(image, one, 6, nullptr), vekStatusNullPointer);
  // The comparison is looked at last here, after the levels.
  EXPECT_EQ(limit(image, one, 6, levels), vekStatusCombinationNotImplemented);

  const auto replace = [&](VekComparison comparison, int16_t* srcDst, VekImageSize roi, int32_t stride,
                           const int16_t* value) {
    return vekiThreshold_Val_16s_AC4IR(srcDst, stride, roi, levels, value, comparison);
  };
  // This family looks at the comparison first, even before the pointers.
  EXPECT_EQ(replace(vekCompareEqual, nullptr, none, 0, nullptr), vekStatusCombinationNotImplemented);
  EXPECT_EQ(replace(vekCompareLess, nullptr, none, 0, nullptr), vekStatusNullPointer);
  EXPECT_EQ(replace(vekCompareLess, image, none, 0, nullptr), vekStatusInvalidSize);
  EXPECT_EQ(replace(vekCompareLess, image, one, 0, nullptr), vekStatusInvalidStep);
  // A step of 8 bytes holds the one pixel of four words, so the missing value is all that is left
  // to report.
  EXPECT_EQ(replace(vekCompareLess, image, one, 8, nullptr), vekStatusNullPointer);

  const auto outside = [&](const int16_t* lower, const int16_t* upper, const int16_t* value) {
    return vekiThreshold_LTValGTVal_16s_C3IR(image, 6, one, lower, value, upper, value);
  };
  EXPECT_EQ(outside(levels, lower, nullptr), vekStatusNullPointer);
  // Passes levels as the lower and lower as the upper level, so channel 2 has 5 above 4.
  EXPECT_EQ(outside(levels, lower, levels), vekStatusThresholdsReversed);
  // A pixel of 1 is below the level 5 and would have become 5, so the refused call wrote nothing.
  EXPECT_EQ(image[0], 1);
  // Equal levels are not reversed.
  EXPECT_EQ(outside(levels, levels, levels), vekStatusOk);
}

// --- Otsu's method ----------------------------------------------------------------------------------------------

TEST(ComputeThresholdOtsu, PartsThePixels) {
  // The result is the highest value of the lower class. In the last case parting after 60 gives 2
  // * 3 * (110 - 30)^2 = 38400, just ahead of 1 * 4 * 97.5^2 = 38025 for parting after 0. Every
  // level from 60 to 99 does as well as 60, and the first is taken.
  const struct { std::vector<uint8_t> pixels; int expected; } cases[] = {
      {{9}, 0},
      {{200, 200, 200, 200, 200}, 0},  // there are no two classes
      {{0, 255, 0, 255}, 0},
      {{17, 90, 90, 17, 17, 17, 90}, 17},  // the first of several that part them as well
      {{10, 12, 11, 240, 12, 10, 250, 11, 245}, 12},
      {{0, 60, 100, 110, 120}, 0 + 60},
  };
  for (const auto& c : cases) {
    const int width = (int)c.pixels.size();
    // If the five bytes of padding counted, the picture of nines would have two classes, 9 and 77,
    // and the threshold would no longer be 0.
    std::vector<uint8_t> image(3 * (width + 5), 77);  // what lies between the rows does not count
    for (int y = 0; y < 3; ++y) std::copy(c.pixels.begin(), c.pixels.end(), image.begin() + y * (width + 5));
    // 99 is none of the expected results, so a threshold that was not written is noticed.
    uint8_t threshold = 99;
    EXPECT_EQ(vekiComputeThreshold_Otsu_8u_C1R(image.data(), width + 5, {width, 3}, &threshold), vekStatusOk);
    EXPECT_EQ(threshold, c.expected) << testing::PrintToString(c.pixels);
  }
}

TEST(ComputeThresholdOtsu, Checks) {
  const uint8_t image[8] = {};
  uint8_t threshold = 99;
  EXPECT_EQ(vekiComputeThreshold_Otsu_8u_C1R(image, 0, {0, 1}, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiComputeThreshold_Otsu_8u_C1R(image, 0, {0, 1}, &threshold), vekStatusInvalidSize);
  // A step of 3 bytes is too short for rows of 4; the last call shows that exactly 4 will do.
  EXPECT_EQ(vekiComputeThreshold_Otsu_8u_C1R(image, 3, {4, 2}, &threshold), vekStatusInvalidStep);
  EXPECT_EQ(threshold, 99);
  EXPECT_EQ(vekiComputeThreshold_Otsu_8u_C1R(image, 4, {4, 2}, &threshold), vekStatusOk);
}

}  // namespace
