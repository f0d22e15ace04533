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
        const double dx = x - (size.width - 1) / 2.0, dy = y - (size.height - 1) / 2.0;
        const double wave = std::sin((dx * dx + dy * dy) * M_PI / (2 * size.height));
        const double value = wave * factor + offset;
        const double expected = std::is_same_v<T, float> ? value : (double)clampTo<T>(std::nearbyint(value));
        const double angleError = (dx * dx + dy * dy) / size.height * 6e-7 * factor;  // single precision
        ASSERT_NEAR(image[y * size.width + x], expected, tolerance + angleError)
            << size.width << " x " << size.height << ", at " << x << " " << y;
        ASSERT_EQ(image[y * size.width + x], image[(size.height - 1 - y) * size.width + size.width - 1 - x]);
      }
  }
  T pixel = 0;
  EXPECT_EQ(draw(nullptr, 0, {0, 0}), vekStatusNullPointer);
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

// Also far from where they begin.
TEST(TestImages, RampsAreAsSteepAlongXAsAlongY) {
  const int length = 100000;
  const float ramps[][2] = {{293, 0.0001f}, {0, 0.1f}, {-5, 0.3f}, {1e6f, -7}};
  for (const auto& [offset, slope] : ramps) {
    const auto expected = ramp(vekiImageRamp_32f_C1R, {1, length}, offset, slope, vekRampAlongY);
    EXPECT_EQ(ramp(vekiImageRamp_32f_C1R, {length, 1}, offset, slope, vekRampAlongX), expected);
    std::vector<float> withAlpha(length * 4);
    EXPECT_EQ(vekiImageRamp_32f_AC4R(withAlpha.data(), 4, {length, 1}, offset, slope, vekRampAlongX), vekStatusOk);
    for (int i = 0; i < length; ++i) ASSERT_EQ(withAlpha[4 * i + 1], expected[i]) << i;
    for (const int i : {0, length / 2, length - 1})
      EXPECT_NEAR(expected[i], (double)offset + (double)slope * i, 1e-7 * (std::abs(offset) + std::abs(slope) * i));
  }
}

TEST(TestImages, RampRowsStartAtExactlyTheStride) {
  int16_t image[6] = {};
  EXPECT_EQ(vekiImageRamp_16s_C1R(image, 5, {1, 3}, 1, 1, vekRampAlongY), vekStatusOk);
  EXPECT_EQ(std::vector(image, image + 6), (std::vector<int16_t>{1, 0, 2 << 8, 0, 0, 3}));
}

}  // namespace
