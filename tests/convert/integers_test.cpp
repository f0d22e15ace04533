/*
 * Checks the conversions between integer types, and from integers to floats, against the same
 * arithmetic done in double and clamped to the target's range. For the plain conversions each
 * function is also called with bad arguments, as families differ in what they refuse and in which
 * order. The scaled ones divide by a power of two and round as asked.
 */
#include "kit/mapped.h"
#include "vek/convert.h"

namespace {

using kit::clampTo;
using kit::expectMapped;

template <class S, class D>
using Convert = VekStatus(VEK_CALL*)(const S*, int32_t, D*, int32_t, VekImageSize);

template <class S, class D>
void expectConverts(kit::Layout layout, Convert<S, D> convert) {
  // A double holds every 32-bit integer exactly, so nothing is lost before the clamping.
  expectMapped<S, D>(layout, convert, [](S value) { return clampTo<D>((double)value); });
}

// What a family refuses, in the order of its checks.
enum Checks { all, anyStride, widthFirst };

template <class S, class D>
void expectRefuses(Checks checks, Convert<S, D> convert) {
  S src[16] = {};
  D dst[16] = {};
  // Some families look at the width even before the pointers. The next call has a good width and a
  // height of 0, and there the pointer comes first in all of them.
  EXPECT_EQ(convert(nullptr, 0, dst, 0, {0, 1}), checks == widthFirst ? vekStatusInvalidSize : vekStatusNullPointer);
  EXPECT_EQ(convert(src, 0, nullptr, 0, {1, 0}), vekStatusNullPointer);
  EXPECT_EQ(convert(src, 0, dst, 0, {1, 0}), vekStatusInvalidSize);
  // A step of 0 is refused unless the family takes any stride; the line below asks the same of a
  // negative one.
  EXPECT_EQ(convert(src, 0, dst, 64, {1, 1}), checks == anyStride ? vekStatusOk : vekStatusInvalidStep);
  EXPECT_EQ(convert(src, 64, dst, -1, {1, 1}), checks == anyStride ? vekStatusOk : vekStatusInvalidStep);
}

// Pastes the name from types, layout and suffix: 8s8u, C1 and Rs give vekiConvert_8s8u_C1Rs. The
// same function is then checked for its values and for what it refuses.
#define EXPECT(S, D, types, layout, suffix, checks)                          \
  expectConverts<S, D>(kit::layout, vekiConvert_##types##_##layout##suffix); \
  expectRefuses<S, D>(checks, vekiConvert_##types##_##layout##suffix);
// One and four channels with alpha spared share their order of checks; three and four full
// channels may have another, as with 8u16u.
#define EXPECT_ALL(S, D, types, checks, colourChecks) \
  EXPECT(S, D, types, C1, R, checks)                  \
  EXPECT(S, D, types, C3, R, colourChecks)            \
  EXPECT(S, D, types, C4, R, colourChecks)            \
  EXPECT(S, D, types, AC4, R, checks)

TEST(ConvertIntegers, KeepTheValueOrItsNearestInRange) {
  EXPECT_ALL(uint8_t, uint16_t, 8u16u, all, widthFirst)
  EXPECT_ALL(uint8_t, int16_t, 8u16s, all, widthFirst)
  EXPECT_ALL(uint8_t, int32_t, 8u32s, all, widthFirst)
  EXPECT_ALL(uint8_t, float, 8u32f, all, widthFirst)
  EXPECT_ALL(int8_t, int32_t, 8s32s, all, all)
  EXPECT_ALL(int8_t, float, 8s32f, all, all)
  EXPECT_ALL(uint16_t, uint8_t, 16u8u, all, all)
  EXPECT_ALL(uint16_t, int32_t, 16u32s, anyStride, anyStride)
  EXPECT_ALL(uint16_t, float, 16u32f, all, all)
  EXPECT_ALL(int16_t, uint8_t, 16s8u, all, widthFirst)
  EXPECT_ALL(int16_t, int32_t, 16s32s, anyStride, anyStride)
  EXPECT_ALL(int16_t, float, 16s32f, all, all)
  EXPECT_ALL(int32_t, uint8_t, 32s8u, all, all)
  EXPECT_ALL(int32_t, int8_t, 32s8s, all, all)
  EXPECT(int8_t, int16_t, 8s16s, C1, R, anyStride)
  EXPECT(uint16_t, uint32_t, 16u32u, C1, R, anyStride)
  EXPECT(uint32_t, float, 32u32f, C1, R, anyStride)
  EXPECT(int32_t, float, 32s32f, C1, R, anyStride)
  EXPECT(int8_t, uint8_t, 8s8u, C1, Rs, anyStride)
  EXPECT(int8_t, uint16_t, 8s16u, C1, Rs, anyStride)
  EXPECT(int8_t, uint32_t, 8s32u, C1, Rs, anyStride)
  EXPECT(int16_t, uint16_t, 16s16u, C1, Rs, anyStride)
  EXPECT(int16_t, uint32_t, 16s32u, C1, Rs, anyStride)
  EXPECT(int32_t, uint32_t, 32s32u, C1, Rs, anyStride)
}

TEST(ConvertIntegers, StridesMayRepeatARowOrWalkUpward) {
  const int8_t src[] = {-1, 2, -3, 4};
  int16_t dst[4] = {};
  // Starts at the second row and steps back 2 bytes, so the rows arrive in reverse. The step of 4
  // bytes in dst is two words.
  EXPECT_EQ(vekiConvert_8s16s_C1R(src + 2, -2, dst, 4, {2, 2}), vekStatusOk);
  EXPECT_EQ(std::vector(dst, dst + 4), (std::vector<int16_t>{-3, 4, -1, 2}));
  // With a step of 0 both rows of the result come from the first row of the source.
  EXPECT_EQ(vekiConvert_8s16s_C1R(src, 0, dst, 4, {2, 2}), vekStatusOk);
  EXPECT_EQ(std::vector(dst, dst + 4), (std::vector<int16_t>{-1, 2, -1, 2}));
}

template <class S, class D>
using ConvertScaled = VekStatus(VEK_CALL*)(const S*, int32_t, D*, int32_t, VekImageSize, VekRounding, int32_t);

template <class S, class D>
void expectScales(ConvertScaled<S, D> convert) {
  // The shifts lie on and around the widths of the types, 8, 16 and 32 bits, and at the ends of
  // their own range, where a plain shift instruction would need care.
  for (int32_t shift : {0, 1, 2, 7, 8, 15, 16, 17, 24, 30, 31, 32, 33, INT32_MAX,
                        -1, -6, -7, -15, -16, -31, -32, INT32_MIN})
    for (VekRounding rounding : {0, 1, 2, -1}) {
      // Without a positive shift the scaled values are whole numbers, so the rounding cannot
      // matter and one is enough.
      if (rounding != 2 && shift <= 0) continue;
      expectMapped<S, D>(
          kit::C1,
          [&](const S* src, int32_t srcStride, D* dst, int32_t dstStride, VekImageSize roi) {
            return convert(src, srcStride, dst, dstStride, roi, rounding, shift);
          },
          [&](S value) {
            // Signed 32-bit sources give 0 from a shift of 32 on, whatever the rounding. By
            // arithmetic alone INT32_MIN / 2^32 = -0.5 would round half away to -1.
            if (std::is_same_v<S, int32_t> && shift > 31) return (D)0;
            // The limits keep INT32_MIN from being negated and lose nothing: at 2^-99 every value
            // rounds to 0, and at 2^99 every one but 0 is out of range.
            const double x = std::ldexp((double)value, -std::clamp(shift, -99, 99));
            return clampTo<D>(rounding == 0 ? std::trunc(x) : rounding == 1 ? std::nearbyint(x) : std::round(x));
          },
          13);
    }
  S src = 0;
  D dst;
  EXPECT_EQ(convert(nullptr, 1, &dst, 1, {0, 0}, 0, 0), vekStatusNullPointer);
  EXPECT_EQ(convert(&src, 1, &dst, 1, {1, 0}, 0, 0), vekStatusInvalidSize);
  // The scaled functions take any step, even 0 or a negative one.
  EXPECT_EQ(convert(&src, -1, &dst, 0, {1, 1}, 0, 0), vekStatusOk);
}

TEST(ConvertIntegers, ScaleAndRound) {
  expectScales<uint8_t, int8_t>(vekiConvert_8u8s_C1RSfs);
  expectScales<uint16_t, int8_t>(vekiConvert_16u8s_C1RSfs);
  expectScales<uint16_t, int16_t>(vekiConvert_16u16s_C1RSfs);
  expectScales<int16_t, int8_t>(vekiConvert_16s8s_C1RSfs);
  expectScales<uint32_t, uint8_t>(vekiConvert_32u8u_C1RSfs);
  expectScales<uint32_t, int8_t>(vekiConvert_32u8s_C1RSfs);
  expectScales<uint32_t, uint16_t>(vekiConvert_32u16u_C1RSfs);
  expectScales<uint32_t, int16_t>(vekiConvert_32u16s_C1RSfs);
  expectScales<uint32_t, int32_t>(vekiConvert_32u32s_C1RSfs);
  expectScales<int32_t, uint16_t>(vekiConvert_32s16u_C1RSfs);
  expectScales<int32_t, int16_t>(vekiConvert_32s16s_C1RSfs);
}

}  // namespace
