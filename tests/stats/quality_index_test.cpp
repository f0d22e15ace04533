/*
 * Checks the image quality index functions against a direct evaluation in double precision. One
 * helper runs over the kit's shapes for three element types and three layouts: it builds two
 * correlated pictures, asks for the buffer size, calls the function and recomputes the index of
 * each colour from means and deviations. The other tests take inputs where precision or range runs
 * short, and the order in which arguments are rejected. Where a channel has no contrast, or its
 * squares overflow, an undefined quality must be reported and NaN written.
 */
#include <cmath>

#include "kit/exceptions.h"
#include "kit/picture.h"
#include "vek/statistics.h"

namespace {

template <class T, int channels>
void expectIndex(VekElementType type, VekChannelCode code, auto qualityIndex) {
  for (const kit::Shape& shape : kit::shapes()) {
    const auto a = kit::Picture<T>::random(shape, channels, 1);
    auto b = kit::Picture<T>::random(shape, channels, 2);
    // Partly the same, and away from 0.
    auto c = a;
    // The weights 1/2 and 1/8 keep integers in range: bytes reach at most 127 + 31 = 158 and words
    // 32767 + 8191 = 40958, so the cast back to T does not wrap.
    c.forEach([&](int x, int y, int channel, T& value) {
      if constexpr (std::is_integral_v<T>) value = (T)(value / 2 + b(x, y, channel) / 8);
      else value = value / 2 + b(x, y, channel) / 8 + 500;
    });
    int32_t size;
    ASSERT_EQ(vekiQualityIndexGetBufferSize(type, code, shape.size(), &size), vekStatusOk);
    const kit::CallerMemory buffer(size);
    // One entry more than four channels could fill; a 7 that survives marks an entry that was not
    // written.
    float index[5] = {7, 7, 7, 7, 7};
    const VekStatus status =
        qualityIndex(a.data(), a.stride(), c.data(), c.stride(), shape.size(), index, buffer.begin());
    // AC4 pictures have four channels in memory but an index for three only. With a single pixel
    // every deviation is 0 and the index becomes 0 / 0, hence the undefined status.
    const int colours = std::min(channels, 3), count = shape.width * shape.height;
    EXPECT_EQ(status, count > 1 ? vekStatusOk : vekStatusQualityUndefined);
    for (int k = 0; k < colours; ++k) {
      double m1 = 0, m2 = 0, s11 = 0, s22 = 0, s12 = 0;
      const auto each = [&](auto f) {
        for (int y = 0; y < shape.height; ++y) for (int x = 0; x < shape.width; ++x) f(a(x, y, k), c(x, y, k));
      };
      // The means must be complete before the deviations are summed, which takes a second pass
      // over the pixels.
      each([&](double x, double y) { m1 += x / count, m2 += y / count; });
      // These sums stay undivided: a divisor would stand both above and below the fraction line of
      // the index and cancel.
      each([&](double x, double y) {
        s11 += (x - m1) * (x - m1), s22 += (y - m2) * (y - m2), s12 += (x - m1) * (y - m2);
      });
      // For one pixel the sign bit counts too: SSE arithmetic yields a NaN with that bit set for 0
      // / 0, and a positive NAN would fail here.
      if (count > 1) ASSERT_NEAR(index[k], 4 * s12 * m1 * m2 / ((s11 + s22) * (m1 * m1 + m2 * m2)), 1e-4) << shape;
      else ASSERT_TRUE(std::isnan(index[k]) && std::signbit(index[k]));
    }
    // For AC4 this is index[3], where a result for alpha would land.
    EXPECT_EQ(index[colours], 7);
  }
}

TEST(QualityIndex, OfEveryTypeAndLayout) {
  expectIndex<uint8_t, 1>(vekElement8u, vekChannelsC1, vekiQualityIndex_8u32f_C1R);
  expectIndex<uint8_t, 3>(vekElement8u, vekChannelsC3, vekiQualityIndex_8u32f_C3R);
  expectIndex<uint8_t, 4>(vekElement8u, vekChannelsAC4, vekiQualityIndex_8u32f_AC4R);
  expectIndex<uint16_t, 1>(vekElement16u, vekChannelsC1, vekiQualityIndex_16u32f_C1R);
  expectIndex<uint16_t, 3>(vekElement16u, vekChannelsC3, vekiQualityIndex_16u32f_C3R);
  expectIndex<uint16_t, 4>(vekElement16u, vekChannelsAC4, vekiQualityIndex_16u32f_AC4R);
  expectIndex<float, 1>(vekElement32f, vekChannelsC1, vekiQualityIndex_32f_C1R);
  expectIndex<float, 3>(vekElement32f, vekChannelsC3, vekiQualityIndex_32f_C3R);
  expectIndex<float, 4>(vekElement32f, vekChannelsAC4, vekiQualityIndex_32f_AC4R);
}

// Sums of such rows lose the contrast in single precision.
TEST(QualityIndex, BrightFloats) {
  constexpr int width = 1000;
  const auto expect = [](auto qualityIndex, int channels, auto a, auto b, VekStatus status, float expected) {
    std::vector<float> images[2];
    for (int x = 0; x < width; ++x)
      for (int c = 0; c < channels; ++c) images[0].push_back(a(x)), images[1].push_back(b(x));
    const uint32_t alpha = 0x7f800001;  // raises an exception where it is made a double
    // Copied as bytes, since a signalling NaN that passes through a float operation may turn into
    // a quiet one.
    for (int x = 0; x < width && channels == 4; ++x)
      for (auto& image : images) std::memcpy(&image[4 * x + 3], &alpha, sizeof(alpha));
    const int32_t stride = channels * width * 4;
    const kit::CallerMemory buffer(25000);
    float index[3];
    EXPECT_EQ(qualityIndex(images[0].data(), stride, images[1].data(), stride, {width, 1}, index, buffer.begin()),
              status);
    // The expected value is used only with vekStatusOk; otherwise the index just has to be NaN.
    for (int c = 0; c < std::min(channels, 3); ++c)
      if (status == vekStatusOk) EXPECT_NEAR(index[c], expected, 1e-5) << channels;
      else EXPECT_TRUE(std::isnan(index[c])) << channels;
  };
  const auto withEach = [&](auto... arguments) {
    expect(vekiQualityIndex_32f_C1R, 1, arguments...);
    expect(vekiQualityIndex_32f_C3R, 3, arguments...);
    expect(vekiQualityIndex_32f_AC4R, 4, arguments...);
  };
  // Above 1e6, four pixels are 0, 1, 0, 1 in a and 0, 1, 0, 0 in b. Their squared deviations add
  // up to 1 and 0.75, the products to 0.5. The means are nearly equal, so the index is about 2 *
  // 0.5 / 1.75 = 4 / 7.
  withEach([](int x) { return 1e6f + x % 2; }, [](int x) { return 1e6f + (x % 4 == 1); }, vekStatusOk, 4 / 7.0f);
  // Neither value is exact in binary, so sums of their squares get rounded; that rounding must not
  // pass for contrast.
  withEach([](int) { return 293.2f; }, [](int) { return 280.7f; }, vekStatusQualityUndefined, NAN);
}

// Of reflectances at night, say: the same pictures twice as bright or a millionth of it have the same index.
TEST(QualityIndex, DoesNotDependOnTheBrightness) {
  const kit::Shape shape = {100, 100, 0, kit::GuardedMemory::endsAtGuard};
  const kit::CallerMemory buffer(2000);
  const auto indexAt = [&](float brightness) {
    auto a = kit::Picture<float>::random(shape, 1, 1), b = a;
    a.forEach([=](int x, int y, int, float& value) { value = brightness * (float)((x * 7 + y * 5) % 11); });
    b.forEach([=](int x, int y, int, float& value) { value = brightness * (float)((x * 7 + y * 4) % 13); });
    float index = 7;
    EXPECT_EQ(vekiQualityIndex_32f_C1R(a.data(), a.stride(), b.data(), b.stride(), shape.size(), &index,
                                       buffer.begin()), vekStatusOk) << brightness;
    return index;
  };
  // The factors are powers of two, which change only the exponents of the pixels. That is why the
  // indices must be equal and not just near each other.
  for (const float brightness : {0x1p-20f, 0x1p-12f, 0x1p20f}) EXPECT_EQ(indexAt(brightness), indexAt(1));
}

TEST(QualityIndex, TellsWhereSquaresDoNotFit) {
  const kit::MaskedExceptions masked;
  // The square of 1e20 is 1e40, beyond the largest float of about 3.4e38. The overflow raises a
  // floating-point exception, so exceptions are masked for this test.
  const float image[2] = {1e20f, 3e20f}, other[2] = {1, 2};
  const kit::CallerMemory buffer(192);
  float index = 7;
  EXPECT_EQ(vekiQualityIndex_32f_C1R(image, 8, other, 8, {2, 1}, &index, buffer.begin()), vekStatusQualityUndefined);
  EXPECT_TRUE(std::isnan(index));
}

// A few bright pixels, and then so many of little contrast that single precision would pass over some of them.
TEST(QualityIndex, OfAPictureInOneRow) {
  constexpr int width = 1 << 22;
  std::vector<uint8_t> a(width), b(width);
  double squares = 0, product = 0, mean1 = 0, mean2 = 0;
  for (int x = 0; x < width; ++x) {
    // The bright pixels alone give a sum of squares of 8192 * 255 * 255 = 532684800. Floats of
    // that size lie 32 apart, so adding a 1 to such a total changes nothing.
    a[x] = b[x] = x < 8192 ? 255 : 0;
    // Behind them a runs 0, 1, 0, 1 and b runs 0, 0, 1, 1, so that their faint contrast is
    // uncorrelated.
    if (x >= 8192) a[x] += x & 1, b[x] += x >> 1 & 1;
    mean1 += (double)a[x] / width, mean2 += (double)b[x] / width;
  }
  for (int x = 0; x < width; ++x) {
    squares += (a[x] - mean1) * (a[x] - mean1) + (b[x] - mean2) * (b[x] - mean2);
    product += (a[x] - mean1) * (b[x] - mean2);
  }
  int32_t size;
  ASSERT_EQ(vekiQualityIndexGetBufferSize(vekElement8u, vekChannelsC1, {width, 1}, &size), vekStatusOk);
  const kit::CallerMemory buffer(size);
  float index = 7;
  EXPECT_EQ(vekiQualityIndex_8u32f_C1R(a.data(), width, b.data(), width, {width, 1}, &index, buffer.begin()),
            vekStatusOk);
  EXPECT_NEAR(index, 4 * product * mean1 * mean2 / (squares * (mean1 * mean1 + mean2 * mean2)), 1e-5);
}

TEST(QualityIndex, SeesOneDarkerPixelInAWhitePicture) {
  auto white = kit::Picture<uint16_t>::random({1000, 1000, 0, kit::GuardedMemory::endsAtGuard}, 1, 1);
  // The squared deviations of the million pixels add up to just under 1, while the sum of their
  // squares is about 4.3e15. Losing that 1 would make the index undefined.
  white.forEach([](int x, int y, int, uint16_t& value) { value = x == 500 && y == 500 ? 65534 : 65535; });
  const kit::CallerMemory buffer(9000);
  float index = 7;
  EXPECT_EQ(vekiQualityIndex_16u32f_C1R(white.data(), white.stride(), white.data(), white.stride(),
                                        white.shape().size(), &index, buffer.begin()), vekStatusOk);
  EXPECT_NEAR(index, 1, 1e-6);
}

TEST(QualityIndex, AnUndefinedChannelLeavesTheOthers) {
  // Two pixels, (1, 5, 2) and (3, 5, 9): only the middle channel is constant. A picture compared
  // with itself has the index 1 wherever there is contrast.
  const uint8_t image[6] = {1, 5, 2, 3, 5, 9};
  const kit::CallerMemory buffer(496);
  float index[3];
  EXPECT_EQ(vekiQualityIndex_8u32f_C3R(image, 6, image, 6, {2, 1}, index, buffer.begin()), vekStatusQualityUndefined);
  EXPECT_NEAR(index[0], 1, 1e-6);
  EXPECT_TRUE(std::isnan(index[1]));
  EXPECT_NEAR(index[2], 1, 1e-6);
}

TEST(QualityIndex, SizesAndChecks) {
  // A size of -7 means that a failed call left the output alone. With vekChannelsC4 and a width of
  // 0 the size is reported, so it is checked before the channels.
  const struct { VekElementType type; VekChannelCode channels; int width; VekStatus status; int32_t size; } cases[] = {
      {vekElement8u, vekChannelsC1, 1, vekStatusOk, 192},
      {vekElement8u, vekChannelsC3, 1, vekStatusOk, 496},
      {vekElement16u, vekChannelsC3, 1, vekStatusOk, 544},
      {vekElement32f, vekChannelsAC4, 1, vekStatusOk, 448},
      {vekElement8u, vekChannelsAC4, 17, vekStatusOk, 928},
      {vekElement16s, 2, 1, vekStatusUnsupportedDataType, -7},
      {vekElement8u, vekChannelsC4, 1, vekStatusUnsupportedChannel, -7},
      {vekElement8u, vekChannelsC4, 0, vekStatusInvalidSize, -7},
      {vekElement16u, vekChannelsC3, 80000000, vekStatusBufferSizeTooLarge, -7},
  };
  for (const auto& c : cases) {
    int32_t size = -7;
    EXPECT_EQ(vekiQualityIndexGetBufferSize(c.type, c.channels, {c.width, 1}, &size), c.status);
    EXPECT_EQ(size, c.size);
  }
  const float image[1] = {};
  float index;
  uint8_t buffer[192];
  // Each call repairs the fault reported by the one before: first the null buffer, then the width
  // of 0, then the second stride of 0.
  EXPECT_EQ(vekiQualityIndex_32f_C1R(image, 4, image, 0, {0, 1}, &index, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiQualityIndex_32f_C1R(image, 4, image, 0, {0, 1}, &index, buffer), vekStatusInvalidSize);
  EXPECT_EQ(vekiQualityIndex_32f_C1R(image, 4, image, 0, {1, 1}, &index, buffer), vekStatusInvalidStep);
}

}  // namespace
