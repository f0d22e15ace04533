#include "kit/forms.h"
#include "vek/logic.h"

namespace {

constexpr int64_t constants64[4] = {0x5A3C0FF0, 0x13579BDF, 0x7F00FF01, 0x2468ACE0};

template <class T, int channels, int colours>
void expectBitwise(auto model, auto images, auto imageInPlace, auto constant, auto constantInPlace) {
  T constants[colours];
  for (int c = 0; c < colours; ++c) constants[c] = (T)constants64[c];
  for (const kit::Shape& shape : kit::shapes()) {
    const auto src1 = kit::Picture<T>::random(shape, channels, 1), src2 = kit::Picture<T>::random(shape, channels, 2);
    const auto expect = [&](auto before, auto operand, auto run) {
      auto dst = before, expected = before;
      expected.forEach([&](int x, int y, int c, T& value) {
        if (c < colours) value = (T)model(src1(x, y, c), operand(x, y, c));
      });
      EXPECT_EQ(run(dst.data(), dst.stride()), vekStatusOk);
      ASSERT_EQ(dst, expected) << shape;
    };
    const auto other = kit::Picture<T>::random(shape, channels, 3);
    const auto perChannel = [&](int, int, int c) { return constants[c]; };
    expect(other, src2, [&](T* dst, int32_t stride) {
      return images(src1.data(), src1.stride(), src2.data(), src2.stride(), dst, stride, shape.size());
    });
    expect(src2, src2, [&](T* srcDst, int32_t stride) {
      return imageInPlace(src1.data(), src1.stride(), srcDst, stride, shape.size());
    });
    expect(other, perChannel, [&](T* dst, int32_t stride) {
      return constant(src1.data(), src1.stride(), kit::perChannel<channels>(constants), dst, stride, shape.size());
    });
    expect(src1, perChannel, [&](T* srcDst, int32_t stride) {
      return constantInPlace(kit::perChannel<channels>(constants), srcDst, stride, shape.size());
    });
  }
}

#define EXPECT_BITWISE(name, model, type, layout, T, channels, colours)                                            \
  expectBitwise<T, channels, colours>(model, veki##name##_##type##_##layout##R, veki##name##_##type##_##layout##IR, \
                                      veki##name##C_##type##_##layout##R, veki##name##C_##type##_##layout##IR);
#define EXPECT_EVERY_LAYOUT(name, model, type, T)       \
  EXPECT_BITWISE(name, model, type, C1, T, 1, 1)        \
  EXPECT_BITWISE(name, model, type, C3, T, 3, 3)        \
  EXPECT_BITWISE(name, model, type, C4, T, 4, 4)        \
  EXPECT_BITWISE(name, model, type, AC4, T, 4, 3)
#define EXPECT_EVERY_TYPE(name, model)              \
  EXPECT_EVERY_LAYOUT(name, model, 8u, uint8_t)     \
  EXPECT_EVERY_LAYOUT(name, model, 16u, uint16_t)   \
  EXPECT_EVERY_LAYOUT(name, model, 32s, int32_t)

TEST(Bitwise, CombinesEveryTypeAndLayout) {
  EXPECT_EVERY_TYPE(And, std::bit_and())
  EXPECT_EVERY_TYPE(Or, std::bit_or())
  EXPECT_EVERY_TYPE(Xor, std::bit_xor())
}

TEST(Bitwise, NotTurnsEveryBit) {
  const auto inverted = [](uint8_t x, int) { return (uint8_t)~x; };
  kit::expectOneImage<uint8_t>(vekiNot_8u_C1R, vekiNot_8u_C1IR, kit::C1, inverted);
  kit::expectOneImage<uint8_t>(vekiNot_8u_C3R, vekiNot_8u_C3IR, kit::C3, inverted);
  kit::expectOneImage<uint8_t>(vekiNot_8u_C4R, vekiNot_8u_C4IR, kit::C4, inverted);
  kit::expectOneImage<uint8_t>(vekiNot_8u_AC4R, vekiNot_8u_AC4IR, kit::AC4, inverted);
}

// One image in two views: each goes by its own stride.
TEST(Bitwise, StridesHoldWhereSourceAndDestinationStartTogether) {
  uint8_t image[] = {1, 2, 3, 4, 5, 6};
  EXPECT_EQ(vekiXorC_8u_C1R(image, 3, 0x10, image, 1, {1, 2}), vekStatusOk);
  EXPECT_EQ(image[0], 0x11);
  EXPECT_EQ(image[1], 0x14);
}

TEST(Bitwise, PointersAreCheckedBeforeStridesAndTheseBeforeTheSize) {
  uint16_t image[4] = {}, values[4] = {};
  EXPECT_EQ(vekiAnd_16u_C1R(image, 2, nullptr, 0, image, 2, {0, 1}), vekStatusNullPointer);
  EXPECT_EQ(vekiAnd_16u_C1R(image, 2, image, 0, image, 2, {0, 1}), vekStatusInvalidStep);
  EXPECT_EQ(vekiAnd_16u_C1R(image, 2, image, 2, image, 2, {0, 1}), vekStatusInvalidSize);
  EXPECT_EQ(vekiOr_16u_AC4IR(image, 2, image, -8, {1, 1}), vekStatusInvalidStep);
  EXPECT_EQ(vekiOrC_16u_C3R(image, 2, nullptr, image, 0, {1, 0}), vekStatusNullPointer);
  EXPECT_EQ(vekiOrC_16u_C3IR(values, image, 0, {1, 0}), vekStatusInvalidStep);
  EXPECT_EQ(vekiOrC_16u_C3IR(values, image, 6, {1, 0}), vekStatusInvalidSize);
  EXPECT_EQ(vekiNot_8u_C1IR(nullptr, 0, {0, 0}), vekStatusNullPointer);
}

}  // namespace
