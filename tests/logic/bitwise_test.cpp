/*
 * Runs And, Or, Xor and Not on images and constants and compares the results with models written
 * as lambdas. The two macros spread one model over the 8u, 16u and 32s types, and for each type
 * they expand FORMS once for two images and once for the constant functions, whose names end in C.
 * The later tests call functions directly, to pin down how strides are used and which status is
 * returned when several arguments are wrong.
 */
#include "kit/forms.h"
#include "vek/logic.h"

using namespace kit;

namespace {

#define EXPECT_EVERY_LAYOUT(name, model, type, T)            \
  FORMS(expectTwoImages, name, type, T, , model)             \
  FORMS(expectConstant, name##C, type, T, , model)
#define EXPECT_EVERY_TYPE(name, model)              \
  EXPECT_EVERY_LAYOUT(name, model, 8u, uint8_t)     \
  EXPECT_EVERY_LAYOUT(name, model, 16u, uint16_t)   \
  EXPECT_EVERY_LAYOUT(name, model, 32s, int32_t)

TEST(Bitwise, CombinesEveryTypeAndLayout) {
  EXPECT_EVERY_TYPE(And, [](auto a, auto b, VekStatus&) { return a & b; })
  EXPECT_EVERY_TYPE(Or, [](auto a, auto b, VekStatus&) { return a | b; })
  EXPECT_EVERY_TYPE(Xor, [](auto a, auto b, VekStatus&) { return a ^ b; })
}

TEST(Bitwise, NotTurnsEveryBit) {
  const auto inverted = [](uint8_t x, int) { return (uint8_t)~x; };
  expectOneImage<uint8_t>(vekiNot_8u_C1R, vekiNot_8u_C1IR, C1, inverted);
  expectOneImage<uint8_t>(vekiNot_8u_C3R, vekiNot_8u_C3IR, C3, inverted);
  expectOneImage<uint8_t>(vekiNot_8u_C4R, vekiNot_8u_C4IR, C4, inverted);
  expectOneImage<uint8_t>(vekiNot_8u_AC4R, vekiNot_8u_AC4IR, AC4, inverted);
}

// One image in two views: each goes by its own stride.
TEST(Bitwise, StridesHoldWhereSourceAndDestinationStartTogether) {
  uint8_t image[] = {1, 2, 3, 4, 5, 6};
  // Row 1 is read at byte 3, where 4 ^ 0x10 = 0x14, and written at byte 1. With the destination's
  // stride for both it would read 2 and give 0x12.
  EXPECT_EQ(vekiXorC_8u_C1R(image, 3, 0x10, image, 1, {1, 2}), vekStatusOk);
  EXPECT_EQ(image[0], 0x11);
  EXPECT_EQ(image[1], 0x14);
}

TEST(Bitwise, PointersAreCheckedBeforeStridesAndTheseBeforeTheSize) {
  uint16_t image[4] = {}, values[4] = {};
  // Each call here keeps faults that a later check would find, such as the zero stride and width,
  // so the status tells which check came first.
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
