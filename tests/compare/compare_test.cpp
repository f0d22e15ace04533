/*
 * Checks the comparisons that turn two images, or an image and a constant, into a mask of 255 and
 * 0. expectMasks computes each expected mask with an ordinary predicate and holds both library
 * functions, for images and for constants, against it. The macros apply it to five relations in
 * four layouts, and the tolerance tests reuse it with a bound in place of the relation. Separate
 * tests cover unusual floats, a mask written over its source, unknown relations and the order of
 * argument checks.
 */
#include <cmath>
#include <functional>

#include "kit/exceptions.h"
#include "kit/few_values.h"
#include "vek/compare.h"

namespace {

// Not for kit/forms.h: an element of the mask stands for all channels of a pixel.
template <class T, int channels, int colours>
void expectMasks(auto passes, auto how, auto images, auto constant) {
  // The third channel gets a constant of its own, so that mixing up the channels can show.
  const T constants[4] = {0, 0, 1, 0};
  for (const kit::Shape& shape : kit::shapes()) {
    const auto src1 = kit::fewValues<T>(shape, channels, 1), src2 = kit::fewValues<T>(shape, channels, 2);
    // The operand is anything callable with x, y and a channel: the second picture, or a lambda
    // that ignores the position and returns the constant. The mask and its expectation start from
    // the same random content.
    const auto expect = [&](auto operand, auto run) {
      auto mask = kit::Picture<uint8_t>::random(shape, 1, 3), expected = mask;
      expected.forEach([&](int x, int y, int, uint8_t& value) {
        value = 255;
        // One failing channel clears the whole pixel. For AC4, channels is 4 but colours is 3, so
        // the fourth channel is stepped over and never affects the mask.
        for (int c = 0; c < colours; ++c) if (!passes(src1(x, y, c), operand(x, y, c))) value = 0;
      });
      EXPECT_EQ(run(mask), vekStatusOk);
      ASSERT_EQ(mask, expected) << shape;
    };
    expect(src2, [&](const auto& mask) {
      return images(src1.data(), src1.stride(), src2.data(), src2.stride(), mask.data(), mask.stride(), shape.size(),
                    how);
    });
    expect([&](int, int, int c) { return constants[c]; }, [&](const auto& mask) {
      return constant(src1.data(), src1.stride(), kit::perChannel<channels>(constants), mask.data(), mask.stride(),
                      shape.size(), how);
    });
  }
}

// Pastes type and layout into the function names, so 8u and C1 give vekiCompare_8u_C1R and
// vekiCompareC_8u_C1R. Each standard functor must stand beside the library constant of the same
// relation, since the functor alone decides what is expected.
#define EXPECT_COMPARED(T, type, layout, channels, colours)                                                       \
  expectMasks<T, channels, colours>(std::less<T>(), vekCompareLess, vekiCompare_##type##_##layout##R,             \
                                    vekiCompareC_##type##_##layout##R);                                           \
  expectMasks<T, channels, colours>(std::less_equal<T>(), vekCompareLessEqual, vekiCompare_##type##_##layout##R,  \
                                    vekiCompareC_##type##_##layout##R);                                           \
  expectMasks<T, channels, colours>(std::equal_to<T>(), vekCompareEqual, vekiCompare_##type##_##layout##R,        \
                                    vekiCompareC_##type##_##layout##R);                                           \
  expectMasks<T, channels, colours>(std::greater_equal<T>(), vekCompareGreaterEqual,                              \
                                    vekiCompare_##type##_##layout##R, vekiCompareC_##type##_##layout##R);         \
  expectMasks<T, channels, colours>(std::greater<T>(), vekCompareGreater, vekiCompare_##type##_##layout##R,       \
                                    vekiCompareC_##type##_##layout##R);
// Channels are how many elements a pixel takes in memory, colours how many of them are compared;
// they differ only for AC4.
#define EXPECT_COMPARED_IN_EVERY_LAYOUT(T, type) \
  EXPECT_COMPARED(T, type, C1, 1, 1)             \
  EXPECT_COMPARED(T, type, C3, 3, 3)             \
  EXPECT_COMPARED(T, type, C4, 4, 4)             \
  EXPECT_COMPARED(T, type, AC4, 4, 3)

TEST(Compare, MarksPixelsWhereEveryChannelPasses) {
  const kit::MaskedExceptions masked;
  EXPECT_COMPARED_IN_EVERY_LAYOUT(uint8_t, 8u)
  EXPECT_COMPARED_IN_EVERY_LAYOUT(uint16_t, 16u)
  EXPECT_COMPARED_IN_EVERY_LAYOUT(int16_t, 16s)
  EXPECT_COMPARED_IN_EVERY_LAYOUT(float, 32f)
}

TEST(Compare, ToleranceIncludesItsBound) {
  const kit::MaskedExceptions masked;
  const auto within = [](float a, float b) { return std::fabs(a - b) <= 1; };
  // The tolerance travels in the parameter that otherwise carries the relation, as both are the
  // last argument of the library functions. It has to equal the 1 in the predicate.
  expectMasks<float, 1, 1>(within, 1.0f, vekiCompareEqualEps_32f_C1R, vekiCompareEqualEpsC_32f_C1R);
  expectMasks<float, 3, 3>(within, 1.0f, vekiCompareEqualEps_32f_C3R, vekiCompareEqualEpsC_32f_C3R);
  expectMasks<float, 4, 4>(within, 1.0f, vekiCompareEqualEps_32f_C4R, vekiCompareEqualEpsC_32f_C4R);
  expectMasks<float, 4, 3>(within, 1.0f, vekiCompareEqualEps_32f_AC4R, vekiCompareEqualEpsC_32f_AC4R);
}

TEST(Compare, ToleranceOfUnusualNumbers) {
  const kit::MaskedExceptions masked;
  // A tolerance of -0.0 is not negative and lets equal numbers pass, while a NaN tolerance is
  // accepted but passes nothing. In the last case the true difference 16777217 has no float of its
  // own and becomes 16777216.
  const struct { float a, b, eps; uint8_t expected; } cases[] = {
      {0.0f, -0.0f, -0.0f, 255},
      {1, 1, NAN, 0},
      {INFINITY, INFINITY, INFINITY, 0},  // their difference is no number
      {INFINITY, 0, INFINITY, 255},
      {16777216, -1, 16777216, 255},  // the difference rounds to the tolerance
  };
  for (const auto& c : cases) {
    // Neither 0 nor 255, so a mask that was not written would fail in each case.
    uint8_t mask = 9;
    EXPECT_EQ(vekiCompareEqualEps_32f_C1R(&c.a, 4, &c.b, 4, &mask, 1, {1, 1}, c.eps), vekStatusOk);
    EXPECT_EQ(mask, c.expected) << c.a << " " << c.b << " " << c.eps;
  }
}

TEST(Compare, MaskMayTakeTheImagesPlace) {
  std::vector<uint8_t> image(3 * 50);
  for (size_t i = 0; i < image.size(); ++i) image[i] = (uint8_t)i;
  // Pixel x starts with the value 3 * x, which is below 60 up to x = 19. The other two channels
  // stay below 200, as the largest value is 149, so the first alone decides. Mask byte x never
  // lies beyond pixel x, which starts at 3 * x, so a pass from left to right overwrites only what
  // it has read.
  const uint8_t bounds[3] = {60, 200, 200};
  EXPECT_EQ(vekiCompareC_8u_C3R(image.data(), 150, bounds, image.data(), 150, {50, 1}, vekCompareLess), vekStatusOk);
  for (int x = 0; x < 50; ++x) ASSERT_EQ(image[x], x < 20 ? 255 : 0) << x;
}

TEST(Compare, AnUnknownComparisonLeavesTheMask) {
  const uint8_t image[4] = {};
  // The values just outside the five relations are no error: the call returns Ok and writes
  // nothing.
  for (VekComparison unknown : {-1, 5}) {
    uint8_t mask = 9;
    EXPECT_EQ(vekiCompare_8u_AC4R(image, 4, image, 4, &mask, 1, {1, 1}, unknown), vekStatusOk);
    EXPECT_EQ(vekiCompareC_8u_C4R(image, 4, image, &mask, 1, {1, 1}, unknown), vekStatusOk);
    EXPECT_EQ(mask, 9);
  }
}

TEST(Compare, PointersThenStridesThenTheSizeThenTheRest) {
  const float image[4] = {};
  uint8_t mask[4] = {};
  // Each call mends one argument of the call before, so the status moves on to the next check:
  // pointer, stride, size, tolerance.
  EXPECT_EQ(vekiCompareEqualEpsC_32f_C4R(image, 0, nullptr, mask, 1, {0, 1}, -1), vekStatusNullPointer);
  EXPECT_EQ(vekiCompareEqualEpsC_32f_C4R(image, 0, image, mask, 1, {0, 1}, -1), vekStatusInvalidStep);
  EXPECT_EQ(vekiCompareEqualEpsC_32f_C4R(image, 16, image, mask, 1, {0, 1}, -1), vekStatusInvalidSize);
  EXPECT_EQ(vekiCompareEqualEpsC_32f_C4R(image, 16, image, mask, 1, {1, 1}, -1), vekStatusNegativeEpsilon);
  EXPECT_EQ(vekiCompare_32f_C1R(image, 4, image, 4, mask, 0, {0, 1}, 9), vekStatusInvalidStep);
  EXPECT_EQ(vekiCompare_32f_C1R(image, 4, image, 4, mask, 1, {0, 1}, 9), vekStatusInvalidSize);
}

}  // namespace
