/*
 * Compares the shifts by constants with a model that moves a value one bit at a time.
 * EXPECT_SHIFTED picks the out-of-place and in-place functions of a type for four layouts, and
 * expectShifted runs each pair with six sets of counts, handing the model to the kit. The last
 * test pins down the order of the argument checks.
 */
#include "kit/forms.h"
#include "vek/logic.h"

namespace {

// A shift by many bits is that of one bit many times over.
struct Left {
  // The unsigned factor keeps int32_t clear of signed overflow, and the cast drops the bit that
  // leaves the type: 0x81 as uint8_t becomes 0x102, then 0x02.
  template <class T>
  static T once(T x) { return (T)(x * 2u); }
};
struct Right {
  // A negative value keeps its sign bit, so repeated steps end at -1 and not at 0.
  template <class T>
  static T once(T x) { return (T)(x >> 1); }
};

template <class Direction, class T, int channels, int colours>
void expectShifted(auto outOfPlace, auto inPlace) {
  constexpr uint32_t bits = 8 * sizeof(T);
  for (const auto& counts : std::vector<std::array<uint32_t, 4>>{
           {1, 1, 1, 1}, {0, 0, 0, 0}, {3, 1, 5, 2}, {0, bits - 1, bits, UINT32_MAX},
           {bits - 1, bits - 1, bits - 1, bits - 1}, {bits, bits, bits, bits}}) {
    SCOPED_TRACE("by " + testing::PrintToString(counts));
    kit::expectOneImageWith<T>(kit::perChannel<channels>(counts.data()), outOfPlace, inPlace, {channels, colours},
                               [&](T x, int c) {
                                 // After as many steps as the type has bits, a value changes no
                                 // more, so the cap gives the result for UINT32_MAX without four
                                 // billion turns.
                                 for (uint32_t i = 0; i < std::min(counts[c], bits); ++i) x = Direction::once(x);
                                 return x;
                               });
  }
}

#define EXPECT_SHIFTED(Direction, name, type, T)                                                 \
  expectShifted<Direction, T, 1, 1>(veki##name##_##type##_C1R, veki##name##_##type##_C1IR);      \
  expectShifted<Direction, T, 3, 3>(veki##name##_##type##_C3R, veki##name##_##type##_C3IR);      \
  expectShifted<Direction, T, 4, 4>(veki##name##_##type##_C4R, veki##name##_##type##_C4IR);      \
  expectShifted<Direction, T, 4, 3>(veki##name##_##type##_AC4R, veki##name##_##type##_AC4IR);

TEST(Shift, MovesEachChannelByItsCount) {
  EXPECT_SHIFTED(Left, LShiftC, 8u, uint8_t)
  EXPECT_SHIFTED(Left, LShiftC, 16u, uint16_t)
  EXPECT_SHIFTED(Left, LShiftC, 32s, int32_t)
  EXPECT_SHIFTED(Right, RShiftC, 8u, uint8_t)
  EXPECT_SHIFTED(Right, RShiftC, 16u, uint16_t)
  EXPECT_SHIFTED(Right, RShiftC, 16s, int16_t)
  EXPECT_SHIFTED(Right, RShiftC, 32s, int32_t)
}

TEST(Shift, PointersAreCheckedBeforeStridesAndTheseBeforeTheSize) {
  uint8_t image[4] = {};
  const uint32_t counts[3] = {};
  EXPECT_EQ(vekiLShiftC_8u_C3R(image, 0, nullptr, image, 0, {0, 0}), vekStatusNullPointer);
  EXPECT_EQ(vekiLShiftC_8u_C3R(image, 0, counts, image, 3, {0, 0}), vekStatusInvalidStep);
  EXPECT_EQ(vekiLShiftC_8u_C3R(image, 3, counts, image, 3, {0, 0}), vekStatusInvalidSize);
  EXPECT_EQ(vekiRShiftC_8u_C1IR(0, image, -1, {1, 1}), vekStatusInvalidStep);
}

}  // namespace
