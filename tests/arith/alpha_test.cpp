// Alphas that functions leave alone may be any floats, and raise no exception: every test lets these trap.
#include <cmath>

#include "kit/picture.h"
#include "vek/add.h"
#include "vek/compare.h"
#include "vek/divide.h"
#include "vek/edges.h"
#include "vek/multiply.h"
#include "vek/statistics.h"
#include "vek/unary.h"
#include "vek/wiener.h"

namespace {

using kit::Picture;

// Wide enough for every loop over a row.
const kit::Shape shape = {23, 2, 5, kit::GuardedMemory::endsAtGuard};
// One for each colour and none for alpha. None is 0, which DivC refuses as a divisor.
const float constants[] = {2, 3, 5};

// call(src, dst) for a destination that may be the source or not.
void expectAlphaUntouched(const char* name, auto call) {
  // Each alpha would trap in some operation that computed it: 0 / 0 and the root of -1 are
  // invalid, and 3e38 + 3e38 is above the largest float, about 3.4e38. Infinity minus itself is
  // invalid as well.
  for (const float alpha : {0.0f, -1.0f, 3e38f, INFINITY, NAN}) {
    Picture<float> src(shape, 4);
    // Colours are at least 1, so no colour divides by 0 and any exception must come from alpha.
    src.forEach([&](int x, int y, int c, float& value) { value = c == 3 ? alpha : (float)(x + y + c + 1); });
    // The destination starts with the source's alphas, so one expected value serves both kinds of
    // call: with a separate source, and in place.
    auto dst = src;
    ASSERT_EQ(call(src, dst), vekStatusOk) << name << ", alpha " << alpha;
    // Alphas are compared by their bytes, because a NaN is not equal to itself and == does not
    // tell 0 from -0. An ASSERT in here leaves only this call of the lambda, and the walk goes on.
    dst.forEach([&](int x, int y, int c, float& value) {
      if (c < 3) ASSERT_TRUE(std::isfinite(value)) << name;
      else ASSERT_EQ(std::memcmp(&value, &alpha, sizeof(float)), 0) << name << " at " << x << ", " << y;
    });
  }
}

TEST(AlphaOfFloats, RaisesNoException) {
  using Image = const Picture<float>&;
// The first form combines the source with itself, so in alpha Sub would meet infinity - infinity
// and Div 0 / 0. In place, b is both an operand and the destination.
#define EXPECT_TWO_IMAGES(name)                                                                                \
  expectAlphaUntouched(#name, [](Image a, Image b) {                                                           \
    return veki##name##_32f_AC4R(a.data(), a.stride(), a.data(), a.stride(), b.data(), b.stride(), shape.size()); \
  });                                                                                                          \
  expectAlphaUntouched(#name " in place", [](Image a, Image b) {                                               \
    return veki##name##_32f_AC4IR(a.data(), a.stride(), b.data(), b.stride(), shape.size());                   \
  });
// The constants stand after the source in the first form and come first in place, where the source
// is not needed.
#define EXPECT_CONSTANTS(name)                                                                                 \
  expectAlphaUntouched(#name, [](Image a, Image b) {                                                           \
    return veki##name##_32f_AC4R(a.data(), a.stride(), constants, b.data(), b.stride(), shape.size());         \
  });                                                                                                          \
  expectAlphaUntouched(#name " in place", [](Image, Image b) {                                                 \
    return veki##name##_32f_AC4IR(constants, b.data(), b.stride(), shape.size());                              \
  });
#define EXPECT_ONE_IMAGE(name)                                                                                 \
  expectAlphaUntouched(#name, [](Image a, Image b) {                                                           \
    return veki##name##_32f_AC4R(a.data(), a.stride(), b.data(), b.stride(), shape.size());                    \
  });                                                                                                          \
  expectAlphaUntouched(#name " in place", [](Image, Image b) {                                                 \
    return veki##name##_32f_AC4IR(b.data(), b.stride(), shape.size());                                         \
  });
  EXPECT_TWO_IMAGES(Add) EXPECT_TWO_IMAGES(Sub) EXPECT_TWO_IMAGES(Mul) EXPECT_TWO_IMAGES(Div)
  EXPECT_CONSTANTS(AddC) EXPECT_CONSTANTS(SubC) EXPECT_CONSTANTS(MulC) EXPECT_CONSTANTS(DivC)
  EXPECT_ONE_IMAGE(Abs) EXPECT_ONE_IMAGE(Sqr) EXPECT_ONE_IMAGE(Sqrt)
}

// Alphas differ by more than a float holds.
TEST(AlphaOfFloats, RaisesNoExceptionWhereItIsFilteredOrCompared) {
  Picture<float> src(shape, 4), other(shape, 4);
  // Alphas change sign from column to column, so neighbours are 6e38 apart and a filter that
  // summed or subtracted them would overflow.
  src.forEach([](int x, int y, int c, float& value) { value = c < 3 ? (float)(x * y + c) : x % 2 ? 3e38f : -3e38f; });
  // Same colours as in src but the opposite alpha in each pixel, for the comparison below.
  other.forEach([](int x, int y, int c, float& value) { value = c < 3 ? (float)(x * y + c) : x % 2 ? -3e38f : 3e38f; });
  const auto dst = src;
  const kit::CallerMemory work(1 << 16);
  // The three filters have one signature, so a single call serves them all, and they write to the
  // same destination and work memory in turn.
  for (const auto filter : {vekiFilterLaplaceBorder_32f_AC4R, vekiFilterHipassBorder_32f_AC4R,
                            vekiFilterSharpenBorder_32f_AC4R})
    EXPECT_EQ(filter(src.data(), src.stride(), dst.data(), dst.stride(), shape.size(), vekMask3x3, vekBorderReplicate,
                     nullptr, work.begin()), vekStatusOk);
  // One value for each colour, none for alpha.
  float noise[] = {0.1f, 0.1f, 0.1f};
  // Starts at pixel (1, 1) and is one pixel narrower than the picture, so that the region ends at
  // its right edge and leaves the first row and column outside.
  EXPECT_EQ(vekiFilterWiener_32f_AC4R(src.data(1, 1), src.stride(), dst.data(1, 1), dst.stride(), {shape.width - 1, 1},
                                      {2, 2}, {0, 0}, noise, work.begin()), vekStatusOk);
  Picture<uint8_t> mask(shape, 1);
  EXPECT_EQ(vekiCompareEqualEps_32f_AC4R(src.data(), src.stride(), other.data(), other.stride(), mask.data(),
                                         mask.stride(), shape.size(), 0), vekStatusOk);
  // With a tolerance of 0 only equal colours give 255. Had alpha been compared, 3e38 against -3e38
  // would give 0.
  mask.forEach([](int, int, int, uint8_t& value) { EXPECT_EQ(value, 255); });
}

TEST(AlphaOfFloats, RaisesNoExceptionWhereExtremesAreSought) {
  Picture<float> src(shape, 4);
  // An ordered comparison with a NaN raises the invalid exception, so a search that looked at
  // alpha would trap.
  src.forEach([](int x, int y, int c, float& value) { value = c < 3 ? (float)(x * y + c) : NAN; });
  float value[3];
  int32_t column[3], row[3];
  for (const auto find : {vekiMaxIndx_32f_AC4R, vekiMinIndx_32f_AC4R})
    EXPECT_EQ(find(src.data(), src.stride(), shape.size(), value, column, row), vekStatusOk);
  // Both searches write to the same arrays, so this is the minimum, from the second one. It is 2
  // since x * y is 0 in the first row and the last colour adds 2.
  EXPECT_EQ(value[2], 2);
}

}  // namespace
