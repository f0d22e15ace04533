/*
 * Checks convolution of three colours against that of all four channels, the division of sums
 * against listed pixels, and unscaled filter sums against a direct loop over the coefficients.
 */
#include "unexported/filters.h"

#include <vector>

#include "kit/arithmetic.h"
#include "kit/bordered_picture.h"

namespace {

using namespace vek;
using kit::GuardedMemory;
using kit::Picture;

// Alpha stays as it was; the colours are those of four channels.
template <class T, class... Divisor>
void expectColours(auto convolveColours, auto convolve, VekAlgorithmMode mode, Divisor... divisor) {
  const auto image = Picture<T>::random({30, 6, 1, GuardedMemory::endsAtGuard}, 4, 1);
  const auto kernel = Picture<T>::random({5, 3, 0, GuardedMemory::endsAtGuard}, 4, 2);
  const bool isFull = !(mode & vekShapeValid);
  // A full convolution has 30 + 5 - 1 = 34 columns and 6 + 3 - 1 = 8 rows, a valid one 30 - 5 + 1
  // = 26 and 6 - 3 + 1 = 4.
  const auto before = Picture<T>::random({isFull ? 34 : 26, isFull ? 8 : 4, 3, GuardedMemory::endsAtGuard}, 4, 3);
  // Both begin with the same random content, so the old alpha can be put back into expected and
  // then compared along with the colours.
  auto dst = before, expected = before;
  int32_t workSize = 0;
  ASSERT_EQ(vekiConvGetBufferSize(image.shape().size(), kernel.shape().size(), elementType<T>, 4, mode, &workSize),
            vekStatusOk);
  const kit::CallerMemory work(workSize);
  const auto run = [&](auto f, Picture<T>& to) {
    return f(image.data(), image.stride(), image.shape().size(), kernel.data(), kernel.stride(), kernel.shape().size(),
             to.data(), to.stride(), divisor..., mode, work.begin());
  };
  ASSERT_EQ(run(convolve, expected), vekStatusOk);
  expected.forEach([&](int x, int y, int c, T& value) { value = c == 3 ? before(x, y, c) : value; });
  ASSERT_EQ(run(convolveColours, dst), vekStatusOk);
  EXPECT_EQ(dst, expected) << sizeof(T) << "-byte elements, mode " << mode;
}

TEST(Filters, ConvolveColoursAndLeaveAlphaAlone) {
  for (const int32_t method : {vekMethodDirect, vekMethodFourier})
    for (const int32_t shape : {vekShapeFull, vekShapeValid}) {
      expectColours<uint8_t>(convolve8uAC4, vekiConv_8u_C4R, method | shape, 1000);
      expectColours<int16_t>(convolve16sAC4, vekiConv_16s_C4R, method | shape, 1000);
      expectColours<float>(convolve32fAC4, vekiConv_32f_C4R, method | shape);
    }
}

TEST(Filters, DivideSumsInTheModeInForce) {
  // Divisors 2 and 4 round to nearest with halves to even although the mode is toward zero: 6 / 4
  // = 1.5 gives 2, and so does 10 / 4 = 2.5. With 25 the mode counts: the quotient for 25 comes
  // out just below 1, so toward zero gives 0 and to nearest gives 1. Negative quotients stop at 0,
  // large ones at 255.
  const struct {
    int32_t divisor;
    unsigned rounding;
    std::vector<int32_t> sums;
    std::vector<uint8_t> pixels;
  } cases[] = {
      {1, _MM_ROUND_NEAREST, {-1, 0, 255, 256, INT32_MAX}, {0, 0, 255, 255, 255}},
      {2, _MM_ROUND_TOWARD_ZERO, {1, 3, 5}, {0, 2, 2}},
      {4, _MM_ROUND_TOWARD_ZERO, {6, 10, 14, -6, 1022}, {2, 2, 4, 0, 255}},
      {25, _MM_ROUND_TOWARD_ZERO, {25, 50, 6375}, {0, 1, 254}},
      {25, _MM_ROUND_NEAREST, {25, 50, 6375}, {1, 2, 255}},
      {-3, _MM_ROUND_NEAREST, {-10, 10}, {3, 0}},
  };
  for (const auto& c : cases) {
    std::vector<uint8_t> pixels(c.sums.size());
    const kit::Arithmetic set(c.rounding);
    divideSums(c.sums.data(), pixels.data(), (int32_t)pixels.size(), c.divisor);
    EXPECT_EQ(pixels, c.pixels) << "divisor " << c.divisor;
  }
}

TEST(Filters, GiveTheSumsThemselves) {
  const VekImageSize size = {4, 3}, roi = {37, 5};
  for (const int32_t channels : {1, 3}) {
    std::vector<int16_t> coefficients(12);
    // i * 7 % 12 takes the values 0 to 11 in mixed order. The largest product, 29700 at i = 5,
    // becomes -300, so one coefficient is negative and all fit int16_t.
    for (int i = 0; i < 12; ++i) coefficients[i] = (int16_t)(i * 7 % 12 * 2700 - (i == 5 ? 30000 : 0));
    const GuardedMemory memory((37 + 3) * channels * 3, GuardedMemory::endsAtGuard);
    const kit::Shape shape = {roi.width, roi.height, 0, GuardedMemory::endsAtGuard};
    const kit::BorderedPicture<uint8_t> src(shape, channels, 1, 1, 2, 1, vekBorderReplicate, 1);
    Picture<int32_t> sums(shape, channels), expected(shape, channels);
    sumFiltered8u(coefficients.data(), size, {src.data(), src.stride()}, channels, {sums.data(), sums.stride()}, roi,
                  Border(vekBorderReplicate), memory.begin());
    expected.forEach([&](int x, int y, int c, int32_t& sum) {
      sum = 0;
      // Coefficients run row by row and are not mirrored. With the anchor at 1, 1 a sum reaches
      // from x - 1 to x + 2 and from y - 1 to y + 1.
      for (int i = 0; i < 12; ++i) sum += coefficients[i] * src(x + i % 4 - 1, y + i / 4 - 1, c);
    });
    ASSERT_EQ(sums, expected) << channels;
  }
}

}  // namespace
