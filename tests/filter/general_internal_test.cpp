/*
 * Calls two inner steps of the general filter directly: divideSums, which turns 32-bit sums into
 * bytes, and sumGeneral, which makes such sums from an image. The first is held against a table,
 * the second against a plain loop over the window.
 */
#include <cfenv>
#include <vector>

#include "filter/general_kernel.h"
#include "kit/bordered_picture.h"

namespace {

using namespace vek;

TEST(GeneralFilter, DividesSumsInTheModeInForce) {
  // A power of two rounds halves to even in either mode: 6, 10 and 14 over 4 give 2, 2 and 4. Over
  // 25 the mode shows, since the float nearest to 1 / 25 is too small: towards zero, 25 gives 0
  // and 6375 gives 254.
  const struct {
    int32_t divisor;
    int rounding;
    std::vector<int32_t> sums;
    std::vector<uint8_t> pixels;
  } cases[] = {
      {1, FE_TONEAREST, {-1, 0, 255, 256, INT32_MAX}, {0, 0, 255, 255, 255}},
      {2, FE_TOWARDZERO, {1, 3, 5}, {0, 2, 2}},
      {4, FE_TOWARDZERO, {6, 10, 14, -6, 1022}, {2, 2, 4, 0, 255}},
      {25, FE_TOWARDZERO, {25, 50, 6375}, {0, 1, 254}},
      {25, FE_TONEAREST, {25, 50, 6375}, {1, 2, 255}},
      {-3, FE_TONEAREST, {-10, 10}, {3, 0}},
  };
  for (const auto& c : cases) {
    std::vector<uint8_t> pixels(c.sums.size());
    std::fesetround(c.rounding);
    divideSums(c.sums.data(), pixels.data(), (int32_t)pixels.size(), c.divisor);
    // Restored before the check, so that nothing later runs in the case's mode.
    std::fesetround(FE_TONEAREST);
    EXPECT_EQ(pixels, c.pixels) << "divisor " << c.divisor;
  }
}

TEST(GeneralFilter, GivesTheSumsThemselves) {
  for (const int16_t largest : {3, 100, 30000}) {
    const VekImageSize size = {4, 3}, roi = {37, 5};
    std::vector<int16_t> coefficients(12);
    // i * 7 % 12 takes each value from 0 to 11 once. i = 5 gets 11 and so the largest, which is
    // then taken away to leave a 0.
    for (int i = 0; i < 12; ++i) coefficients[i] = (int16_t)(i * 7 % 12 * largest / 11 - (i == 5 ? largest : 0));
    const GeneralFilterSize bytes = generalFilterSize(size, roi, vekElement8u, vekElement16s, 1);
    const kit::GuardedMemory spec(bytes.spec, kit::GuardedMemory::endsAtGuard);
    const kit::GuardedMemory work(bytes.work, kit::GuardedMemory::endsAtGuard);
    // The kernel starts at a multiple of 64, so the size told for the spec has to include room for
    // this shift.
    GeneralKernel& kernel = *alignUp<GeneralKernel>(spec.begin(), 64);
    prepareKernel(kernel, coefficients.data(), size, 1, vekElement8u, 1, vekRoundToZero);

    const kit::Shape shape = {roi.width, roi.height, 0, kit::GuardedMemory::endsAtGuard};
    // Four columns reach 1 to the left and 2 to the right of the pixel, three rows 1 up and 1
    // down.
    const kit::BorderedPicture<uint8_t> src(shape, 1, 1, 1, 2, 1, vekBorderReplicate, 1);
    kit::Picture<int32_t> sums(shape, 1), expected(shape, 1);
    sumGeneral<C1>(kernel, {src.data(), src.stride()}, {sums.data(), sums.stride()}, roi, Border(vekBorderReplicate),
                   work.begin());
    expected.forEach([&](int x, int y, int, int32_t& sum) {
      sum = 0;
      for (int i = 0; i < 12; ++i) sum += coefficients[i] * src(x + i % 4 - 1, y + i / 4 - 1, 0);
    });
    ASSERT_EQ(sums, expected) << largest;
  }
}

}  // namespace
