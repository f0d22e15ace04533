// Alphas that functions leave alone may be any floats, and raise no exception: every test lets these trap.
#include <cmath>
#include <vector>

#include "kit/picture.h"
#include "vek/add.h"
#include "vek/compare.h"
#include "vek/divide.h"
#include "vek/edges.h"
#include "vek/lut.h"
#include "vek/multiply.h"
#include "vek/statistics.h"
#include "vek/unary.h"
#include "vek/wiener.h"

namespace {

using kit::Picture;

// Wide enough for every loop over a row.
const kit::Shape shape = {23, 2, 5, kit::GuardedMemory::endsAtGuard};
// One for each colour; alpha has no constant.
const float constants[] = {2, 3, 5};

// call(src, dst) for a destination that may be the source or not.
void expectAlphaUntouched(const char* name, auto call) {
  // Each would disturb arithmetic that took alpha along: 0 as a divisor, -1 under a square root,
  // 3e38 when squared, infinity minus itself, and NaN in an ordered comparison.
  for (const float alpha : {0.0f, -1.0f, 3e38f, INFINITY, NAN}) {
    Picture<float> src(shape, 4);
    // Colours run from 1 to 22 + 1 + 2 + 1 = 26, so dividing by them or taking their roots raises
    // neither a division by zero nor an invalid operation.
    src.forEach([&](int x, int y, int c, float& value) { value = c == 3 ? alpha : (float)(x + y + c + 1); });
    // The destination begins as a copy of the source, so the same alpha is expected whether a
    // function works in place or between two images.
    auto dst = src;
    ASSERT_EQ(call(src, dst), vekStatusOk) << name << ", alpha " << alpha;
    // Alpha is compared by its bits because NaN does not equal itself. Colours need only be
    // finite; their exact values are not checked here.
    dst.forEach([&](int x, int y, int c, float& value) {
      if (c < 3) ASSERT_TRUE(std::isfinite(value)) << name;
      else ASSERT_EQ(std::memcmp(&value, &alpha, sizeof(float)), 0) << name << " at " << x << ", " << y;
    });
  }
}

using Image = const Picture<float>&;

TEST(AlphaOfFloats, RaisesNoExceptionInArithmetic) {
// Image is a reference to const, yet data() still gives a pointer that can be written through. The
// first form reads a twice and writes b. In place, b is both a source and the destination; as it
// equals a, the colours become 0 in Sub and 1 in Div either way.
#define EXPECT_TWO_IMAGES(name)                                                                                \
  expectAlphaUntouched(#name, [](Image a, Image b) {                                                           \
    return veki##name##_32f_AC4R(a.data(), a.stride(), a.data(), a.stride(), b.data(), b.stride(), shape.size()); \
  });                                                                                                          \
  expectAlphaUntouched(#name " in place", [](Image a, Image b) {                                               \
    return veki##name##_32f_AC4IR(a.data(), a.stride(), b.data(), b.stride(), shape.size());                   \
  });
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

TEST(AlphaOfFloats, RaisesNoExceptionInComparisons) {
  // One byte for each pixel: two rows of 23 at a stride of 50 fit into 100. Results go here and
  // not to the second image, so the helper's check of alpha passes by itself, and what counts is
  // the status and that nothing traps.
  uint8_t mask[100];
  const int32_t maskStride = 50;
#define EXPECT_COMPARISON(name, how)                                                                           \
  expectAlphaUntouched(#name, [&](Image a, Image b) {                                                          \
    return veki##name##_32f_AC4R(a.data(), a.stride(), b.data(), b.stride(), mask, maskStride, shape.size(), how); \
  });                                                                                                          \
  expectAlphaUntouched(#name " with a constant", [&](Image a, Image) {                                         \
    return veki##name##C_32f_AC4R(a.data(), a.stride(), constants, mask, maskStride, shape.size(), how);       \
  });
  // The last argument is the kind of comparison for one function and the tolerance for the other,
  // so one macro serves both, and their forms with a constant too.
  EXPECT_COMPARISON(Compare, vekCompareLess) EXPECT_COMPARISON(CompareEqualEps, 1)

  float value[3];
  int32_t column[3], row[3];
  expectAlphaUntouched("MinIndx", [&](Image a, Image) {
    return vekiMinIndx_32f_AC4R(a.data(), a.stride(), shape.size(), value, column, row);
  });
  expectAlphaUntouched("MaxIndx", [&](Image a, Image) {
    return vekiMaxIndx_32f_AC4R(a.data(), a.stride(), shape.size(), value, column, row);
  });
}

TEST(AlphaOfFloats, RaisesNoExceptionInFilters) {
// The buffer is sized for the same mask, type and four channels as the call that follows. No
// border value is passed, as replicated edges need none.
#define EXPECT_FILTER(name, mask)                                                                              \
  expectAlphaUntouched(#name " " #mask, [](Image a, Image b) {                                                 \
    int32_t size = 0;                                                                                          \
    vekiFilter##name##BorderGetBufferSize(shape.size(), mask, vekElement32f, vekElement32f, 4, &size);         \
    std::vector<uint8_t> buffer(size);                                                                         \
    return vekiFilter##name##Border_32f_AC4R(a.data(), a.stride(), b.data(), b.stride(), shape.size(), mask,   \
                                             vekBorderReplicate, nullptr, buffer.data());                      \
  });
  // The image has just two rows, so each window of these masks reaches beyond it and the
  // replicated border takes part in each result.
  EXPECT_FILTER(Hipass, vekMask3x3) EXPECT_FILTER(Hipass, vekMask5x5) EXPECT_FILTER(Laplace, vekMask3x3)
  EXPECT_FILTER(Laplace, vekMask5x5) EXPECT_FILTER(Sharpen, vekMask3x3)

  for (const float level : {0.0f, 0.01f})  // the first is estimated
    expectAlphaUntouched("Wiener", [=](Image a, Image b) {
      // There is no border argument here: windows of 2 by 2 for 22 by 1 pixels cover 23 by 2,
      // which is the whole picture and no more.
      const VekImageSize mask = {2, 2}, roi = {shape.width - 1, shape.height - 1};
      int32_t size = 0;
      vekiFilterWienerGetBufferSize(roi, mask, 4, &size);
      std::vector<uint8_t> buffer(size);
      // Made anew for each call, so whatever the filter leaves in it cannot reach the next alpha.
      float noise[] = {level, level, level};
      return vekiFilterWiener_32f_AC4R(a.data(), a.stride(), b.data(), b.stride(), roi, mask, {1, 1}, noise,
                                       buffer.data());
    });
}

TEST(AlphaOfFloats, RaisesNoExceptionInTables) {
  // Serves both as levels and as values, so interpolation gives back about the colour itself; 1 to
  // 26 lie well inside 0 to 100.
  const float line[] = {0, 10, 100};
  const float* const lines[] = {line, line, line};
  const int32_t counts[] = {3, 3, 3};
  int32_t size = 0;
  // The size has to be known before the memory is made, and the table must be initialised there
  // before use. The memory has to outlast the calls below, which get just a pointer into it.
  ASSERT_EQ(vekiLUT_GetSize(vekInterpLinear, vekElement32f, vekChannelsAC4, shape.size(), counts, &size), vekStatusOk);
  std::vector<uint8_t> memory(size);
  auto* const spec = reinterpret_cast<VekLutSpec*>(memory.data());
  ASSERT_EQ(vekiLUT_Init_32f(vekInterpLinear, vekChannelsAC4, shape.size(), lines, lines, counts, spec), vekStatusOk);
  expectAlphaUntouched("LUT", [=](Image a, Image b) {
    return vekiLUT_32f_AC4R(a.data(), a.stride(), b.data(), b.stride(), shape.size(), spec);
  });
}

}  // namespace
