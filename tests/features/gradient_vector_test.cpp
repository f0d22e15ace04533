/*
 * Checks the gradient functions, which give the horizontal and vertical derivative, the length and
 * the angle for each pixel, and the Sobel filter, which gives the length alone. A table made by
 * macros passes each operator, pixel type and channel count to expectGradients, which convolves
 * directly in double precision and compares. Further tests cover overflow, floating-point
 * exceptions, the order of argument checks and exact buffer sizes. The filter is then held against
 * the gradient functions and against numbers worked out by hand.
 */
#include "vek/gradient.h"

#include <cmath>

#include "kit/bordered_picture.h"
#include "kit/exceptions.h"
#include "vek/edges.h"

namespace {

using kit::GuardedMemory;

// Ties one library function to what the model needs to imitate it. Each combination of types and
// channels is a type of its own, so code that takes them must be generic.
template <class S, class D, int channelCount>
struct GradientVector {
  static constexpr int channels = channelCount;
  // The border value is passed as a plain pixel for one channel and as a pointer to the channels
  // otherwise, hence the conditional type.
  VekStatus(VEK_CALL* run)(const S*, int32_t, D*, int32_t, D*, int32_t, D*, int32_t, float*, int32_t, VekImageSize,
                           VekFixedMask, VekNormKind, VekBorderMode, std::conditional_t<channels == 1, S, const S*>,
                           uint8_t*);
  VekElementType element;
  VekFixedMask mask;
  // The two-dimensional kernel is the product of these: `smooth` runs along the edge and `rise`
  // across it. Both have as many weights as the mask has rows.
  std::vector<int> smooth, rise;
  // With -1 the horizontal derivative is left minus right, as for Sobel and Prewitt; with 1 it is
  // right minus left, as for Scharr. The vertical one is the lower rows minus the upper in all of
  // them.
  int sign;  // of the horizontal derivative
};

void forEachOperator(auto f) {
// The weights come in as variable arguments because the preprocessor splits {1, 2, 1} at its
// commas; __VA_ARGS__ puts the pieces together again.
#define GRADIENT(Operator, S, D, types, element, ...)                                                                \
  f(GradientVector<S, D, 1>{vekiGradientVector##Operator##_##types##_C1R, element, __VA_ARGS__});                    \
  f(GradientVector<S, D, 3>{vekiGradientVector##Operator##_##types##_C3C1R, element, __VA_ARGS__});
#define GRADIENTS(Operator, ...)                                                                                     \
  GRADIENT(Operator, uint8_t, int16_t, 8u16s, vekElement8u, __VA_ARGS__)                                             \
  GRADIENT(Operator, int16_t, float, 16s32f, vekElement16s, __VA_ARGS__)                                             \
  GRADIENT(Operator, uint16_t, float, 16u32f, vekElement16u, __VA_ARGS__)                                            \
  GRADIENT(Operator, float, float, 32f, vekElement32f, __VA_ARGS__)
  // Four operators, four pixel types and two channel counts make 32 calls of `f`.
  GRADIENTS(Sobel, 33, {1, 2, 1}, {-1, 0, 1}, -1)
  GRADIENTS(Sobel, 55, {1, 4, 6, 4, 1}, {-1, -2, 0, 2, 1}, -1)
  GRADIENTS(Prewitt, 33, {1, 1, 1}, {-1, 0, 1}, -1)
  GRADIENTS(Scharr, 33, {3, 10, 3}, {-1, 0, 1}, 1)
}

kit::CallerMemory workBuffer(VekImageSize roi, VekFixedMask mask, VekElementType element, int channels) {
  int32_t size = 0;
  EXPECT_EQ(vekiGradientVectorGetBufferSize(roi, mask, element, channels, &size), vekStatusOk);
  return kit::CallerMemory(size);
}

// `wanted` is a set of bits: 1 for the horizontal derivative, 2 for the vertical, 4 for the length
// and 8 for the angle. Outputs that are not wanted are passed as null with a stride of 0, and
// their pictures must keep their contents.
template <class S, class D, int channels>
void expectGradients(const GradientVector<S, D, channels>& op, const kit::Shape& shape, VekBorderMode mode,
                     VekNormKind norm, int wanted) {
  const int reach = (int)op.smooth.size() / 2;
  SCOPED_TRACE(testing::Message() << "type " << op.element << ", " << channels << " channels, mask " << op.mask
                                  << ", mode " << mode << ", norm " << norm << ", wanted " << wanted << ", " << shape);
  kit::BorderedPicture<S> src(shape, channels, reach, reach, reach, reach, mode, 1);
  if constexpr (std::is_same_v<S, float>)  // whole numbers, so that the order of additions does not matter
    src.memory.forEach([](int, int, int, S& value) { value = std::trunc(value); });
  const auto work = workBuffer(shape.size(), op.mask, op.element, channels);
  // Each expected picture starts with the same random contents as its output. Only wanted pixels
  // are replaced below, so the comparisons at the end also cover everything that should have been
  // left alone.
  auto gx = kit::Picture<D>::random(shape, 1, 2), gy = gx, mag = gx, expectedX = gx, expectedY = gx, expectedMag = gx;
  auto angle = kit::Picture<float>::random(shape, 1, 2), expectedAngle = angle;
  const auto data = [&](int bit, auto& picture) { return wanted & bit ? picture.data() : nullptr; };
  const auto stride = [&](int bit, auto& picture) { return wanted & bit ? picture.stride() : 0; };
  ASSERT_EQ(op.run(src.data(), src.stride(), data(1, gx), stride(1, gx), data(2, gy), stride(2, gy), data(4, mag),
                   stride(4, mag), data(8, angle), stride(8, angle), shape.size(), op.mask, norm, mode,
                   kit::perChannel<channels>((const S*)src.value), work.begin()),
            vekStatusOk);

  for (int y = 0; y < shape.height; ++y)
    for (int x = 0; x < shape.width; ++x) {
      double bestX = 0, bestY = 0;
      float longest = -1;
      // With several channels the pixel takes both derivatives from the channel whose gradient is
      // longest, not the largest of each. Length and angle follow from that one channel.
      for (int c = 0; c < channels; ++c) {
        double sumX = 0, sumY = 0;
        for (int i = -reach; i <= reach; ++i)
          for (int j = -reach; j <= reach; ++j) {
            sumX += op.sign * op.smooth[i + reach] * op.rise[j + reach] * (double)src(x + j, y + i, c);
            sumY += op.rise[i + reach] * op.smooth[j + reach] * (double)src(x + j, y + i, c);
          }
        // Volatile forces the squares into single precision. For pixels wider than a byte the
        // channels are compared with these rounded lengths, and where two are almost equal the
        // rounding decides which one wins.
        const volatile float x2 = (float)(sumX * sumX), y2 = (float)(sumY * sumY);
        const float length = sizeof(S) == 1 ? 0 : x2 + y2;
        const bool isLonger =
            sizeof(S) == 1 ? sumX * sumX + sumY * sumY > bestX * bestX + bestY * bestY : length > longest;
        // The first channel is always taken, and a later one must be strictly longer, so ties go
        // to the lower channel.
        if (c == 0 || isLonger) longest = length, bestX = sumX, bestY = sumY;
      }
      const double length = norm == vekNormKindL1 ? std::abs(bestX) + std::abs(bestY) : std::hypot(bestX, bestY);
      if (wanted & 1) expectedX.set(x, y, 0, (D)bestX);
      if (wanted & 2) expectedY.set(x, y, 0, (D)bestY);
      if (wanted & 4) {
        if constexpr (std::is_same_v<D, int16_t>) {
          expectedMag.set(x, y, 0, (D)std::lrint(length));
        } else {
          // Floats may differ in the last digits. Once the value has passed, it is copied into the
          // expected picture, so the exact comparison at the end no longer trips over it. A length
          // of 0 has no tolerance.
          ASSERT_NEAR(mag(x, y), length, length * 2e-7);
          expectedMag.set(x, y, 0, mag(x, y));
        }
      }
      if (wanted & 8) {
        // Where both derivatives are 0, atan2 gives 0, and so must the function, within the
        // tolerance.
        ASSERT_NEAR(angle(x, y), std::atan2(bestY, bestX), 1e-5);
        expectedAngle.set(x, y, 0, angle(x, y));
      }
    }
  ASSERT_EQ(gx, expectedX);
  ASSERT_EQ(gy, expectedY);
  ASSERT_EQ(mag, expectedMag);
  ASSERT_EQ(angle, expectedAngle);
}

TEST(GradientVector, GivesWhatIsWanted) {
  const VekBorderMode modes[] = {0x00, 0x01, 0x06, 0x11, 0x20, 0x41, 0x80, 0xF0, 0xF1, 0xB0};
  int i = 0;
  for (int width : {1, 2, 3, 4, 7, 8, 9, 21})
    for (int height : {1, 3, 4, 8})
      forEachOperator([&](const auto& op) {
        // One counter varies all settings at once, as trying each combination would take far too
        // long. Call 100 has no gap, the first border mode, the L2 norm and, as 100 / 7 is 14, all
        // outputs but the horizontal derivative.
        ++i;
        expectGradients(op, {width, height, i % 2 * 4, GuardedMemory::endsAtGuard}, modes[i % 10],
                        i % 3 ? vekNormKindL2 : vekNormKindL1, i / 7 % 16);
      });
  forEachOperator([](const auto& op) {
    // Long rows with all four outputs, which the small sizes above do not reach.
    expectGradients(op, {1600, 2, 0, GuardedMemory::endsAtGuard}, vekBorderReplicate, vekNormKindL2, 15);
  });
}

TEST(GradientVector, TakesTrueRoots) {
  const kit::MaskedExceptions masked;
  const float src[] = {0, 0, 0, 3e25f, 0, 0, 1e-30f, 0, 0};
  float mag[9];
  const auto work = workBuffer({9, 1}, 33, vekElement32f, 1);
  EXPECT_EQ(vekiGradientVectorPrewitt_32f_C1R(src, 36, nullptr, 0, nullptr, 0, mag, 36, nullptr, 0, {9, 1}, 33,
                                              vekNormKindL2, vekBorderReplicate, 0, work.begin()), vekStatusOk);
  // The neighbours of 3e25 have a derivative of 9e25, whose square exceeds the range of a float,
  // so infinity is expected there. Elsewhere 0 must stay 0, where multiplying by a reciprocal root
  // would give 0 times infinity. Pixels 5 and 7, beside the tiny 1e-30, are left open.
  const float expected[] = {0, 0, INFINITY, 0, INFINITY, 0, 0, 0, 0};
  for (int i : {0, 1, 2, 3, 4, 6, 8}) EXPECT_EQ(mag[i], expected[i]) << i;
}

// What the stack held behind the end of a row may be large, or no number at all.
TEST(GradientVector, RaisesNoExceptionsBeyondTheLastPixel) {
  float steep[24], gx[8];
  // Eight pixels of three channels, steep enough for the squares to overflow, which is why the
  // first run needs its exceptions masked.
  for (int i = 0; i < 24; ++i) steep[i] = 1e30f * (float)i;
  const float flat[3] = {}, zero[3] = {};
  const auto work = workBuffer({8, 1}, 33, vekElement32f, 3);
  const auto run = [&](const float* src, int width) {
    vekiGradientVectorSobel_32f_C3C1R(src, width * 12, gx, width * 4, nullptr, 0, nullptr, 0, nullptr, 0, {width, 1},
                                      33, vekNormKindL2, vekBorderReplicate, zero, work.begin());
  };
  {
    const kit::MaskedExceptions masked;
    run(steep, 8);
  }
  // This run must come second and outside the block: the steep one has left its large numbers on
  // the stack, and the masking has ended.
  run(flat, 1);
  EXPECT_EQ(gx[0], 0);
}

TEST(GradientVector, ChecksItsArgumentsInThisOrder) {
  int16_t src[64] = {};
  float dst[64] = {};
  uint8_t work[1024];
  // The bools say whether a pointer is passed or null. The fields do not stand in the order of the
  // parameters; they roughly follow the order of the checks.
  struct Call {
    bool src, work;
    int srcStride, gxStride, gyStride, magStride;
    VekNormKind norm;
    int angleStride;
    VekImageSize roi;
    VekBorderMode mode;
    bool value;
    VekFixedMask mask;
  };
  // Each row mends the error that stopped the one before and keeps the later ones, so the statuses
  // spell out the order of the checks. The mask comes last, though it is passed before the norm. A
  // stride of 3 is odd for 16-bit pixels, and 6 is no multiple of a float's 4 bytes. Mode 6 needs
  // a border value, mode 1 does not.
  const struct { Call call; VekStatus status; } cases[] = {
      {{0, 0, 0, 0, 0, 0, 3, 0, {0, 0}, 3, 0, 55}, vekStatusNullPointer},
      {{1, 0, 0, 0, 0, 0, 3, 0, {0, 0}, 3, 0, 55}, vekStatusInvalidStep},
      {{1, 0, 3, 0, 0, 0, 3, 0, {0, 0}, 3, 0, 55}, vekStatusMisalignedStep},
      {{1, 0, 6, 0, 0, 0, 3, 0, {0, 0}, 3, 0, 55}, vekStatusNullPointer},
      {{1, 1, 6, 6, 0, 0, 3, 0, {0, 0}, 3, 0, 55}, vekStatusMisalignedStep},
      {{1, 1, 6, 4, 0, 0, 3, 0, {0, 0}, 3, 0, 55}, vekStatusInvalidStep},
      {{1, 1, 6, 4, 4, 6, 3, 0, {0, 0}, 3, 0, 55}, vekStatusMisalignedStep},
      {{1, 1, 6, 4, 4, 4, 3, 0, {0, 0}, 3, 0, 55}, vekStatusInvalidArgument},
      {{1, 1, 6, 4, 4, 4, 4, 0, {0, 0}, 3, 0, 55}, vekStatusInvalidStep},
      {{1, 1, 6, 4, 4, 4, 4, 6, {0, 0}, 3, 0, 55}, vekStatusMisalignedStep},
      {{1, 1, 6, 4, 4, 4, 4, 4, {1, 0}, 3, 0, 55}, vekStatusInvalidSize},
      {{1, 1, 6, 4, 4, 4, 4, 4, {1, 1}, 3, 0, 55}, vekStatusInvalidArgument},
      {{1, 1, 6, 4, 4, 4, 4, 4, {1, 1}, 6, 0, 55}, vekStatusNullPointer},
      {{1, 1, 6, 4, 4, 4, 4, 4, {1, 1}, 1, 1, 55}, vekStatusInvalidMask},
      {{1, 1, 6, 4, 4, 4, 4, 4, {1, 1}, 1, 1, 33}, vekStatusOk},
  };
  for (const auto& [c, status] : cases)
    EXPECT_EQ(vekiGradientVectorScharr_16s32f_C3C1R(c.src ? src : nullptr, c.srcStride, dst, c.gxStride, dst + 16,
                                                    c.gyStride, dst + 32, c.magStride, dst + 48, c.angleStride, c.roi,
                                                    c.mask, c.norm, c.mode, c.value ? src : nullptr,
                                                    c.work ? work : nullptr), status);
  // Strides that belong to null outputs are not looked at, nor is the norm when no length is
  // wanted.
  EXPECT_EQ(vekiGradientVectorSobel_16s32f_C1R(src, 2, nullptr, 0, nullptr, -1, nullptr, 3, nullptr, 5, {1, 1}, 33, 0,
                                               vekBorderReplicate, 0, work), vekStatusOk) << "nothing is wanted";
}

TEST(GradientVectorGetBufferSize, TellsTheSize) {
  // These are exact numbers of bytes, so a change in how the buffer is laid out must be carried
  // over here. The size need not grow with the image: 8 columns need less than 7. Keep the last
  // row last, since its 656 is checked again at the end.
  const struct { VekImageSize roi; VekFixedMask mask; VekElementType type; int channels, size; } cases[] = {
      {{640, 480}, 33, vekElement8u, 1, 4486}, {{640, 480}, 55, vekElement32f, 3, 51488},
      {{3, 2}, 33, vekElement8u, 1, 32},       {{480, 640}, 33, vekElement8u, 1, 3846},
      {{1, 1}, 55, vekElement16s, 1, 58},      {{1, 1}, 33, vekElement8u, 1, 13},
      {{2, 100}, 33, vekElement16s, 1, 832},   {{7, 100}, 55, vekElement8u, 1, 1172},
      {{8, 100}, 55, vekElement8u, 1, 656},
  };
  int32_t size = 0;
  for (const auto& c : cases) {
    EXPECT_EQ(vekiGradientVectorGetBufferSize(c.roi, c.mask, c.type, c.channels, &size), vekStatusOk);
    EXPECT_EQ(size, c.size);
  }
  // From here each call fails one check later than the one before: pointer, size, mask, type,
  // channels, then the total. The final comparison shows that none of them wrote to `size`.
  EXPECT_EQ(vekiGradientVectorGetBufferSize({0, 0}, 0, 0, 0, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiGradientVectorGetBufferSize({0, 1}, 0, 0, 0, &size), vekStatusInvalidSize);
  EXPECT_EQ(vekiGradientVectorGetBufferSize({1, 1}, 13, 0, 0, &size), vekStatusInvalidMask);
  EXPECT_EQ(vekiGradientVectorGetBufferSize({1, 1}, 33, vekElement64f, 0, &size), vekStatusUnsupportedDataType);
  EXPECT_EQ(vekiGradientVectorGetBufferSize({1, 1}, 33, vekElement8u, 4, &size), vekStatusUnsupportedChannelCount);
  EXPECT_EQ(vekiGradientVectorGetBufferSize({INT32_MAX, 7}, 55, vekElement32f, 3, &size), vekStatusBufferSizeTooLarge);
  EXPECT_EQ(size, 656);
}

// Both functions get the same source, border and norm, and must agree to the last bit, gaps
// included. The work buffer is sized by the gradient function's query, so the filter has to manage
// with that too.
template <class S, class D>
void expectMagnitudeAlone(auto filter, auto gradientVector) {
  const kit::Shape shape = {21, 6, 4, GuardedMemory::endsAtGuard};
  const auto src = kit::Picture<S>::random(shape, 1, 1);
  const auto dst = kit::Picture<D>::random(shape, 1, 2), expected = dst;
  const auto work = workBuffer(shape.size(), vekMask5x5, kit::elementType<S>, 1);
  EXPECT_EQ(filter(src.data(), src.stride(), dst.data(), dst.stride(), shape.size(), vekMask5x5, vekNormKindL2,
                   vekBorderConstant, 7, work.begin()), vekStatusOk);
  gradientVector(src.data(), src.stride(), nullptr, 0, nullptr, 0, expected.data(), expected.stride(), nullptr, 0,
                 shape.size(), vekMask5x5, vekNormKindL2, vekBorderConstant, 7, work.begin());
  EXPECT_EQ(dst, expected);
}

TEST(FilterSobel, GivesTheMagnitudeOfGradientVectors) {
  expectMagnitudeAlone<uint8_t, int16_t>(vekiFilterSobel_8u16s_C1R, vekiGradientVectorSobel_8u16s_C1R);
  expectMagnitudeAlone<int16_t, float>(vekiFilterSobel_16s32f_C1R, vekiGradientVectorSobel_16s32f_C1R);
  expectMagnitudeAlone<uint16_t, float>(vekiFilterSobel_16u32f_C1R, vekiGradientVectorSobel_16u32f_C1R);
  expectMagnitudeAlone<float, float>(vekiFilterSobel_32f_C1R, vekiGradientVectorSobel_32f_C1R);
}

TEST(FilterSobel, GivesTheMagnitude) {
  const uint8_t src[] = {0, 0, 0, 0, 9, 0, 0, 0, 0};
  int16_t dst[9];
  int32_t size = 0;
  EXPECT_EQ(vekiFilterSobelGetBufferSize({3, 3}, 33, vekNormKindL1, vekElement8u, vekElement16s, 1, &size),
            vekStatusOk);
  const kit::CallerMemory work(size);
  const auto run = [&](int dstStride, VekFixedMask mask, VekNormKind norm, VekBorderMode mode) {
    return vekiFilterSobel_8u16s_C1R(src, 3, dst, dstStride, {3, 3}, mask, norm, mode, 0, work.begin());
  };
  EXPECT_EQ(run(6, 33, vekNormKindL1, vekBorderConstant), vekStatusOk);
  // At a corner both derivatives are 9 in size, and beside the centre one is 2 * 9 and the other
  // 0, so the L1 norm is 18 all round. The centre does not count itself and gets 0.
  for (int i = 0; i < 9; ++i) EXPECT_EQ(dst[i], i == 4 ? 0 : 18) << i;
  EXPECT_EQ(run(6, 33, vekNormKindL2, 0x101), vekStatusOk);
  EXPECT_EQ(dst[0], 13);  // the root of 9 * 9 + 9 * 9
  // Several arguments are wrong at first and are put right one at a time: the stride's alignment,
  // the mask, the norm, then the border mode.
  EXPECT_EQ(run(3, 13, 3, 3), vekStatusMisalignedStep);
  EXPECT_EQ(run(6, 13, 3, 3), vekStatusInvalidMask);
  EXPECT_EQ(run(6, 33, 3, 3), vekStatusInvalidArgument);
  EXPECT_EQ(run(6, 33, vekNormKindL1, vekBorderMirrorSkipEdge), vekStatusInvalidArgument);
  EXPECT_EQ(run(0, 33, vekNormKindL1, vekBorderReplicate), vekStatusInvalidStep);

  // This query looks at the null pointer last, after mask, norm, types and channels, whereas
  // vekiGradientVectorGetBufferSize looks at it first.
  EXPECT_EQ(vekiFilterSobelGetBufferSize({0, 0}, 13, 3, 0, 0, 0, nullptr), vekStatusInvalidMask);
  EXPECT_EQ(vekiFilterSobelGetBufferSize({0, 0}, 33, 3, 0, 0, 0, nullptr), vekStatusInvalidArgument);
  EXPECT_EQ(vekiFilterSobelGetBufferSize({0, 0}, 33, 2, 1, 13, 0, nullptr), vekStatusUnsupportedDataType);
  EXPECT_EQ(vekiFilterSobelGetBufferSize({0, 0}, 33, 2, 5, 13, 0, nullptr), vekStatusUnsupportedChannelCount);
  EXPECT_EQ(vekiFilterSobelGetBufferSize({0, 0}, 33, 2, 5, 13, 1, nullptr), vekStatusNullPointer);
}

}  // namespace
