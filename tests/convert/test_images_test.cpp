/*
 * Checks the generators of test images, rings and ramps, in two stages. The one-channel form is
 * compared with a formula worked out per pixel, and the other layouts are then compared with the
 * one-channel form by expectSameInEveryChannel, which also sees that an alpha keeps its old
 * values. For ramps along x whose sums are not exact, addUp models the running sums to the last
 * bit, since the order of additions decides how each sum is rounded.
 */
#include "kit/arithmetic.h"
#include "kit/mapped.h"
#include "vek/testimage.h"

namespace {

using kit::clampTo;

// draw(dst, stride, size) gives every colour of a pixel the value that `drawOne` gives the one-channel image.
template <class T, class Draw, class DrawOne>
void expectSameInEveryChannel(kit::Layout layout, Draw draw, DrawOne drawOne) {
  const auto [channels, colours] = layout;
  for (const kit::Shape& shape : kit::shapes()) {
    std::vector<T> one(shape.width * shape.height);
    drawOne(one.data(), (int)(shape.width * sizeof(T)), shape.size());
    auto dst = kit::Picture<T>::random(shape, channels, 1), expected = dst;
    EXPECT_EQ(draw(dst.data(), dst.stride(), shape.size()), vekStatusOk);
    expected.forEach([&](int x, int y, int c, T& value) { if (c < colours) value = one[y * shape.width + x]; });
    ASSERT_EQ(dst, expected) << colours << " of " << channels << " channels, " << shape;
  }
}

template <class T>
using DrawJaehne = VekStatus(VEK_CALL*)(T*, int32_t, VekImageSize);

template <class T>
void expectRings(DrawJaehne<T> draw, double factor, double offset, double tolerance) {
  for (const VekImageSize size : {VekImageSize{1, 1}, {2, 1}, {1, 3}, {3, 3}, {100, 51}, {1101, 4}}) {
    std::vector<T> image(size.width * size.height);
    EXPECT_EQ(draw(image.data(), size.width * (int)sizeof(T), size), vekStatusOk);
    for (int y = 0; y < size.height; ++y)
      for (int x = 0; x < size.width; ++x) {
        // The centre lies between pixels when a side is even. In the 3 x 3 image of JaehneRings a
        // corner has the squared distance 2, so sin(pi / 3) * 32768 gives 28378, and the middle of
        // an edge has 1, so sin(pi / 6) * 32768 gives 16384.
        const double dx = x - (size.width - 1) / 2.0, dy = y - (size.height - 1) / 2.0;
        const double wave = std::sin((dx * dx + dy * dy) * M_PI / (2 * size.height));
        const double value = wave * factor + offset;
        const double expected = std::is_same_v<T, float> ? value : (double)clampTo<T>(std::nearbyint(value));
        // The allowance grows with the angle, as a large float has fewer digits left after the
        // point. At the ends of the 1101 x 4 image it is about 75626 * 6e-7 = 0.045 of the factor,
        // or 11.6 greys for bytes.
        const double angleError = (dx * dx + dy * dy) / size.height * 6e-7 * factor;  // single precision
        ASSERT_NEAR(image[y * size.width + x], expected, tolerance + angleError)
            << size.width << " x " << size.height << ", at " << x << " " << y;
        // Pixels opposite each other through the centre have the same squares and must agree
        // without any tolerance.
        ASSERT_EQ(image[y * size.width + x], image[(size.height - 1 - y) * size.width + size.width - 1 - x]);
      }
  }
  T pixel = 0;
  EXPECT_EQ(draw(nullptr, 0, {0, 0}), vekStatusNullPointer);
  // The stride is refused before the size: both are 0 here, and the status names the stride.
  EXPECT_EQ(draw(&pixel, 0, {0, 0}), vekStatusInvalidStep);
  EXPECT_EQ(draw(&pixel, 1, {1, 0}), vekStatusInvalidSize);
}

#define EXPECT_RINGS(T, type, factor, offset, tolerance)                                            \
  expectRings<T>(vekiImageJaehne_##type##_C1R, factor, offset, tolerance);                          \
  expectSameInEveryChannel<T>(kit::C1, vekiImageJaehne_##type##_C1R, vekiImageJaehne_##type##_C1R); \
  expectSameInEveryChannel<T>(kit::C3, vekiImageJaehne_##type##_C3R, vekiImageJaehne_##type##_C1R); \
  expectSameInEveryChannel<T>(kit::C4, vekiImageJaehne_##type##_C4R, vekiImageJaehne_##type##_C1R); \
  expectSameInEveryChannel<T>(kit::AC4, vekiImageJaehne_##type##_AC4R, vekiImageJaehne_##type##_C1R);

TEST(TestImages, JaehneRings) {
  // With 255 as both factor and offset the wave runs from 0 to 510, so its upper half is limited
  // to 255.
  EXPECT_RINGS(uint8_t, 8u, 255, 255, 1)
  EXPECT_RINGS(uint16_t, 16u, 32768, 32768, 1)
  EXPECT_RINGS(int16_t, 16s, 32768, 0, 1)
  EXPECT_RINGS(float, 32f, 0.5, 1, 1e-6)
  int16_t image[9];
  EXPECT_EQ(vekiImageJaehne_16s_C1R(image, 6, {3, 3}), vekStatusOk);
  EXPECT_EQ(std::vector(image, image + 5), (std::vector<int16_t>{28378, 16384, 28378, 16384, 0}));
}

TEST(TestImages, JaehneRingsInEachRoundingMode) {
  const auto draw = [] {
    std::vector<uint16_t> image(100 * 100);
    vekiImageJaehne_16u_C1R(image.data(), 200, {100, 100});
    return image;
  };
  const auto nearest = draw();
  kit::inEachArithmetic([&] {
    const auto image = draw();
    for (size_t i = 0; i < image.size(); ++i) ASSERT_NEAR(image[i], nearest[i], 1) << i;
  });
}

template <class T>
using DrawRamp = VekStatus(VEK_CALL*)(T*, int32_t, VekImageSize, float, float, VekRampAxis);

template <class T>
std::vector<T> ramp(DrawRamp<T> draw, VekImageSize size, float offset, float slope, VekRampAxis axis) {
  std::vector<T> image(size.width * size.height, T(77));
  EXPECT_EQ(draw(image.data(), size.width * (int)sizeof(T), size, offset, slope, axis), vekStatusOk);
  return image;
}

template <class T>
void expectRamps(DrawRamp<T> c1, DrawRamp<T> c3, DrawRamp<T> c4, DrawRamp<T> ac4) {
  // The last ones are steeper than integers reach.
  const float ramps[][2] = {{-40000, 64}, {70000, -100}, {-3, 0.25f}, {2.5f, 0}, {300, 1}, {0, -0x1p31f}, {0, 0x1p31f}};
  for (const auto& [offset, slope] : ramps)
    for (VekRampAxis axis : {vekRampAlongX, vekRampAlongY, vekRampAlongXY}) {
      for (const VekImageSize size : {VekImageSize{1500, 5}, {3, 700}}) {
        const auto image = ramp(c1, size, offset, slope, axis);
        for (int y = 0; y < size.height; ++y)
          for (int x = 0; x < size.width; ++x) {
            // Products and sums of these ramps are exact in a float, which is why the comparison
            // below needs no tolerance.
            const double value = offset + slope * (axis == vekRampAlongX ? x : axis == vekRampAlongY ? y : x * y);
            // Sums along x go to the even neighbour.
            const double whole = axis == vekRampAlongX && slope != 0 ? std::nearbyint(value) : std::round(value);
            const double expected = std::is_same_v<T, float> ? value : (double)clampTo<T>(whole);
            ASSERT_EQ(image[y * size.width + x], expected)
                << offset << " " << slope << " " << axis << ", at " << x << " " << y;
          }
      }
      const auto in = [offset = offset, slope = slope, axis](DrawRamp<T> draw) {
        return [=](T* dst, int32_t stride, VekImageSize roi) { return draw(dst, stride, roi, offset, slope, axis); };
      };
      expectSameInEveryChannel<T>(kit::C1, in(c1), in(c1));
      expectSameInEveryChannel<T>(kit::C3, in(c3), in(c1));
      expectSameInEveryChannel<T>(kit::C4, in(c4), in(c1));
      expectSameInEveryChannel<T>(kit::AC4, in(ac4), in(c1));
    }
  // Axis 3 draws nothing: ramp still expects vekStatusOk, and the 77s it filled in must remain.
  EXPECT_EQ(ramp(c1, {3, 1}, 1, 1, 3), std::vector<T>(3, T(77)));
  T pixel = 0;
  EXPECT_EQ(c1(nullptr, 0, {0, 0}, 0, 0, 0), vekStatusNullPointer);
  EXPECT_EQ(c1(&pixel, 0, {0, 0}, 0, 0, 0), vekStatusInvalidStep);
  EXPECT_EQ(c1(&pixel, 1, {1, 0}, 0, 0, 0), vekStatusInvalidSize);
}

TEST(TestImages, Ramps) {
  expectRamps<uint8_t>(vekiImageRamp_8u_C1R, vekiImageRamp_8u_C3R, vekiImageRamp_8u_C4R, vekiImageRamp_8u_AC4R);
  expectRamps<uint16_t>(vekiImageRamp_16u_C1R, vekiImageRamp_16u_C3R, vekiImageRamp_16u_C4R, vekiImageRamp_16u_AC4R);
  expectRamps<int16_t>(vekiImageRamp_16s_C1R, vekiImageRamp_16s_C3R, vekiImageRamp_16s_C4R, vekiImageRamp_16s_AC4R);
  expectRamps<float>(vekiImageRamp_32f_C1R, vekiImageRamp_32f_C3R, vekiImageRamp_32f_C4R, vekiImageRamp_32f_AC4R);
}

// Values along x are running sums: `lead` single ones, then 16 side by side, and the last few from the first of these
// on.
void addUp(std::vector<float>& row, int count, int lead, float start, float slope) {
  // steps holds multiples of slope before start is added, sums the running values. Each lead pixel
  // advances the first four steps by one slope, and the other twelve are built from them only
  // afterwards, so they carry the same rounding. For 607 values without a lead, 37 rounds of 16
  // give 592, and sums[0] alone gives the last 15.
  float steps[16], sums[16];
  for (int i = 0; i < 4; ++i) steps[i] = (float)i * slope;
  for (; lead > 0; --lead, --count) {
    row.push_back(steps[0] + start);
    for (int i = 0; i < 4; ++i) steps[i] += slope;
  }
  for (int i = 4; i < 16; ++i) steps[i] = steps[i - 4] + 4 * slope;
  for (int i = 0; i < 16; ++i) sums[i] = steps[i] + start;
  for (; count >= 16; count -= 16)
    for (float& sum : sums) row.push_back(sum), sum += 16 * slope;
  for (; count > 0; --count) row.push_back(sums[0]), sums[0] += slope;
}

TEST(TestImages, RampsAddUpAlongX) {
  constexpr int width = 607;
  constexpr float offset = 0.3f, slope = 0.1f;
  std::vector<float> expected;
  addUp(expected, width, 0, offset, slope);
  EXPECT_EQ(ramp(vekiImageRamp_32f_C1R, {width, 1}, offset, slope, vekRampAlongX), expected);

  // Beside an alpha, they begin anew every 256 floats.
  expected.clear();
  float start = offset;
  // The parts are 256, 256 and 95 long; start alone carries over from one to the next.
  for (int x = 0; x < width; x += 256, start += 256 * slope)
    addUp(expected, std::min(256, width - x), 0, start, slope);
  std::vector<float> withAlpha(width * 4);
  EXPECT_EQ(vekiImageRamp_32f_AC4R(withAlpha.data(), 4, {width, 1}, offset, slope, vekRampAlongX), vekStatusOk);
  for (int i = 0; i < width; ++i) ASSERT_EQ(withAlpha[4 * i + 1], expected[i]) << i;

  // Those of integers begin behind the pixels that are limited, and run 32768 lower in 16u.
  constexpr int limited = 31;
  expected.clear();
  // Near -32768 floats are 1/512 apart, so the shift has to be part of the sums to reproduce their
  // rounding. It is taken back after nearbyint; being even, it leaves the choice between halves
  // unchanged.
  addUp(expected, width - limited, 1, -3 + limited * slope - 32768, slope);
  const auto integers = ramp(vekiImageRamp_16u_C1R, {width, 1}, -3, slope, vekRampAlongX);
  for (int i = 0; i < width; ++i)
    ASSERT_EQ(integers[i], i < limited ? 0 : 32768 + std::nearbyint(expected[i - limited])) << i;
}

TEST(TestImages, RampRowsStartAtExactlyTheStride) {
  int16_t image[6] = {};
  // A stride of 5 puts rows at bytes 0, 5 and 10. The 2 of the second row therefore starts in the
  // upper byte of image[2], which reads as 2 << 8 in little-endian order, and the 3 fills
  // image[5].
  EXPECT_EQ(vekiImageRamp_16s_C1R(image, 5, {1, 3}, 1, 1, vekRampAlongY), vekStatusOk);
  EXPECT_EQ(std::vector(image, image + 6), (std::vector<int16_t>{1, 0, 2 << 8, 0, 0, 3}));
}

}  // namespace
