/*
 * Compares the scaling between bytes and wider integers or floats with scalar models written out
 * here. The templates take a layout and a pair of functions, to bytes and back, and hand each
 * function to expectMapped beside a lambda that maps a single value. expectedByte is the model for
 * integers, shared by the layout tests and the one that walks whole ranges. Other tests take float
 * ranges at which plain single-precision arithmetic overflows or loses digits, or check the order
 * in which bad arguments are refused.
 */
#include "kit/exceptions.h"
#include "kit/mapped.h"
#include "vek/convert.h"

namespace {

using kit::clampTo;
using kit::expectMapped;

template <class T>
using ToBytes = VekStatus(VEK_CALL*)(const T*, int32_t, uint8_t*, int32_t, VekImageSize, VekAccuracyHint);
template <class T>
using FromBytes = VekStatus(VEK_CALL*)(const uint8_t*, int32_t, T*, int32_t, VekImageSize);

// The nearest byte, and whether the quicker rule gives one more: between bytes, exactly half the weight of the upper
// byte beyond the lower one.
template <class T>
uint8_t expectedByte(T value, bool accurate) {
  // x is the distance from the type's lowest value, so signed and unsigned types share one rule.
  // For 16 bits perByte is 257: a distance of 128 gives (128 + 128) / 257 = 0, and 129 gives 1.
  // The quicker rule already gives 1 at 128, but rounds up like this in the lower half of the
  // range only.
  const uint64_t range = (1ull << 8 * sizeof(T)) - 1, x = (uint64_t)((int64_t)value - std::numeric_limits<T>::min());
  const uint64_t perByte = range / 255;
  const bool oneMore = !accurate && x % perByte == perByte / 2 && x <= range / 2;
  return (uint8_t)((x + perByte / 2) / perByte + oneMore);
}

template <class T>
void expectScales(kit::Layout layout, ToBytes<T> toBytes, FromBytes<T> fromBytes) {
  // Only hint 2 is held to the accurate rule; 0 and 3 must both follow the quicker one.
  for (VekAccuracyHint hint : {0, 2, 3})
    expectMapped<T, uint8_t>(
        layout,
        [&](const T* src, int32_t srcStride, uint8_t* dst, int32_t dstStride, VekImageSize roi) {
          return toBytes(src, srcStride, dst, dstStride, roi, hint);
        },
        [&](T value) { return expectedByte(value, hint == 2); });
  expectMapped<uint8_t, T>(layout, fromBytes, [](uint8_t value) {
    // Computed in 64 bits, because 255 * 16843009 = 4294967295 fits an int32_t only after the
    // minimum is added, which gives INT32_MAX.
    return (T)(value * (int64_t)(((1ull << 8 * sizeof(T)) - 1) / 255) + std::numeric_limits<T>::min());
  });
  uint8_t byte = 0;
  T wide = 0;
  // Null pointers come before the size, and the size before the strides, which are 0 in the first
  // two calls.
  EXPECT_EQ(toBytes(nullptr, 0, &byte, 0, {0, 0}, 2), vekStatusNullPointer);
  EXPECT_EQ(fromBytes(&byte, 0, &wide, 0, {0, 1}), vekStatusInvalidSize);
  EXPECT_EQ(fromBytes(&byte, 1, &wide, 0, {1, 1}), vekStatusInvalidStep);
}

#define EXPECT_SCALES(T, type)                                                  \
  expectScales<T>(kit::C1, vekiScale_##type##8u_C1R, vekiScale_8u##type##_C1R); \
  expectScales<T>(kit::C3, vekiScale_##type##8u_C3R, vekiScale_8u##type##_C3R); \
  expectScales<T>(kit::C4, vekiScale_##type##8u_C4R, vekiScale_8u##type##_C4R); \
  expectScales<T>(kit::AC4, vekiScale_##type##8u_AC4R, vekiScale_8u##type##_AC4R);

TEST(Scale, WholeRangesOfIntegers) {
  EXPECT_SCALES(uint16_t, 16u)
  EXPECT_SCALES(int16_t, 16s)
  EXPECT_SCALES(int32_t, 32s)
}

TEST(Scale, EveryValueOf16BitsAndTheStepsOf32) {
  std::vector<uint16_t> words(65536);
  std::vector<int32_t> integers;
  std::vector<uint8_t> dst(65536);
  for (int i = 0; i < 65536; ++i) words[i] = (uint16_t)i;
  // Five neighbours are tried around the exact value of each byte and around the point half a step
  // above it, where the two rules part. Clamping keeps the ends in range: step 0 with near -2
  // would lie below INT32_MIN. The 256 * 5 * 2 = 2560 values fit in dst.
  for (int64_t step = 0; step < 256; ++step)
    for (int near = -2; near <= 2; ++near)
      for (int64_t at : {step * 16843009, step * 16843009 + 8421504})
        integers.push_back((int32_t)std::clamp<int64_t>(at + near - (1ll << 31), INT32_MIN, INT32_MAX));
  for (VekAccuracyHint hint : {0, 2}) {
    vekiScale_16u8u_C1R(words.data(), 2 * 65536, dst.data(), 65536, {65536, 1}, hint);
    for (int i = 0; i < 65536; ++i) ASSERT_EQ(dst[i], expectedByte(words[i], hint == 2)) << words[i];
    vekiScale_32s8u_C1R(integers.data(), 1, dst.data(), 1, {(int)integers.size(), 1}, hint);
    for (size_t i = 0; i < integers.size(); ++i) ASSERT_EQ(dst[i], expectedByte(integers[i], hint == 2)) << integers[i];
  }
}

using FloatsToBytes = VekStatus(VEK_CALL*)(const float*, int32_t, uint8_t*, int32_t, VekImageSize, float, float);
using BytesToFloats = VekStatus(VEK_CALL*)(const uint8_t*, int32_t, float*, int32_t, VekImageSize, float, float);

void expectScalesFloats(kit::Layout layout, FloatsToBytes toBytes, BytesToFloats toFloats) {
  const float ranges[][2] = {{0, 255}, {-1, 1}, {-1000, 5000}, {0.1f, 0.7f}};
  for (const auto& [min, max] : ranges) {
    // These stay in single precision, so the model rounds at each step as float code does. For
    // {-1, 1} factor and bias are both 127.5, so 0 maps to 127.5 and goes to the even 128.
    const float factor = 255 / (max - min), bias = -(factor * min), step = (max - min) / 255;
    expectMapped<float, uint8_t>(
        layout,
        [&](const float* src, int32_t srcStride, uint8_t* dst, int32_t dstStride, VekImageSize roi) {
          return toBytes(src, srcStride, dst, dstStride, roi, min, max);
        },
        [&](float x) {
          // A NaN counts as the upper bound; std::clamp alone would hand it through.
          const float clamped = std::isnan(x) ? max : std::clamp(x, min, max);
          return clampTo<uint8_t>(std::nearbyint(clamped * factor + bias));
        });
    expectMapped<uint8_t, float>(
        layout,
        [&](const uint8_t* src, int32_t srcStride, float* dst, int32_t dstStride, VekImageSize roi) {
          return toFloats(src, srcStride, dst, dstStride, roi, min, max);
        },
        [&](uint8_t x) { return x * step + min; });
  }
}

TEST(Scale, RangesOfFloats) {
  const kit::MaskedExceptions masked;
  expectScalesFloats(kit::C1, vekiScale_32f8u_C1R, vekiScale_8u32f_C1R);
  expectScalesFloats(kit::C3, vekiScale_32f8u_C3R, vekiScale_8u32f_C3R);
  expectScalesFloats(kit::C4, vekiScale_32f8u_C4R, vekiScale_8u32f_C4R);
  expectScalesFloats(kit::AC4, vekiScale_32f8u_AC4R, vekiScale_8u32f_AC4R);
}

TEST(Scale, RangesAreCheckedFirstAndANanPasses) {
  const kit::MaskedExceptions masked;
  float floats[2] = {1, 2};
  uint8_t bytes[2] = {1, 2};
  // Equal bounds count as reversed, and are reported even with null pointers and an empty size.
  EXPECT_EQ(vekiScale_32f8u_C1R(nullptr, 0, nullptr, 0, {0, 0}, 1, 1), vekStatusScaleBoundsReversed);
  EXPECT_EQ(vekiScale_8u32f_C1R(nullptr, 0, nullptr, 0, {0, 0}, 1, 0), vekStatusScaleBoundsReversed);
  EXPECT_EQ(vekiScale_8u32f_C1R(nullptr, 0, floats, 0, {0, 0}, 0, 1), vekStatusNullPointer);
  EXPECT_EQ(vekiScale_32f8u_C1R(floats, 0, bytes, 0, {1, 0}, 0, 1), vekStatusInvalidSize);
  EXPECT_EQ(vekiScale_32f8u_C1R(floats, 0, bytes, 1, {1, 1}, 0, 1), vekStatusInvalidStep);
  // Ordered comparisons with a NaN are false, so this bound gets past the check, and both bytes
  // become 0.
  EXPECT_EQ(vekiScale_32f8u_C1R(floats, 8, bytes, 2, {2, 1}, 0, NAN), vekStatusOk);
  EXPECT_EQ(bytes[0] + bytes[1], 0);
}

// The width of this range is no float.
TEST(Scale, TheWidestRange) {
  const kit::MaskedExceptions masked;
  const float max = std::numeric_limits<float>::max(), src[] = {-max, -max / 2, 0, max / 2, max};
  uint8_t bytes[5];
  EXPECT_EQ(vekiScale_32f8u_C1R(src, 20, bytes, 5, {5, 1}, -max, max), vekStatusOk);
  // Before rounding, -max / 2 lies at 63.75, 0 at 127.5, which goes to the even 128, and max / 2
  // at 191.25.
  EXPECT_EQ(std::vector(bytes, bytes + 5), (std::vector<uint8_t>{0, 64, 128, 191, 255}));
  const uint8_t greys[12] = {0, 1, 64, 127, 128, 191, 254, 255, 30, 60, 90, 120};
  const struct { BytesToFloats scale; int channels, colours; } layouts[] = {
      {vekiScale_8u32f_C1R, 1, 1}, {vekiScale_8u32f_C3R, 3, 3}, {vekiScale_8u32f_C4R, 4, 4},
      {vekiScale_8u32f_AC4R, 4, 3}};
  for (const auto& [scale, channels, colours] : layouts) {
    // Zeroed for each layout, so that the untouched alpha of AC4 can be told by its 0.
    float floats[12] = {};
    EXPECT_EQ(scale(greys, 12, floats, 48, {12 / channels, 1}, -max, max), vekStatusOk);
    for (int i = 0; i < 12; ++i)
      EXPECT_NEAR(floats[i] / max, i % channels < colours ? greys[i] / 127.5 - 1 : 0, 1e-6) << i << " of " << channels;
  }
}

// Air pressure, map coordinates and the like: every float there is. Less far from 0, products are rounded.
TEST(Scale, NarrowRangesFarFromZero) {
  const float ranges[][2] = {{101325, 101326}, {-5000010, -5000000}, {4.5e6f, 4.5e6f + 60}, {1, 1.00002f},
                             {1, 1.0001f}};
  for (const auto& [min, max] : ranges) {
    std::vector<float> src;
    for (float x = min; x <= max; x = std::nextafter(x, INFINITY)) src.push_back(x);
    std::vector<uint8_t> dst(src.size());
    EXPECT_EQ(vekiScale_32f8u_C1R(src.data(), 1, dst.data(), 1, {(int)src.size(), 1}, min, max), vekStatusOk);
    const float factor = 255 / (max - min), bias = -(factor * min);
    // With a bound more than 32768 widths away from 0, the result must match the formula in
    // double. For {101325, 101326} the float bias would need 255 * 101325 = 25837875, beyond 2^24,
    // where floats skip odd numbers. Only {1, 1.0001f} stays under the limit, as 32768 widths are
    // about 3.3 there.
    const bool isFar = std::max(-min, max) > 32768 * (max - min);
    for (size_t i = 0; i < src.size(); ++i)
      ASSERT_EQ(dst[i], std::nearbyint(isFar ? ((double)src[i] - min) * 255 / ((double)max - min)
                                             : src[i] * factor + bias)) << src[i] << " of " << min;
  }
}

// 255 over the width of this range is no float.
TEST(Scale, TheNarrowestRanges) {
  const kit::MaskedExceptions masked;
  const float values[] = {-1, -0.5e-38f, 0.1e-38f, 0.5e-38f, 1};
  // 0.1e-38f lies at 1.1 / 2 * 255 = 140.25. The -1 and 1 lie outside the range and are limited to
  // its ends.
  const uint8_t scaled[] = {0, 64, 140, 191, 255};
  const auto expectScaled = [&](kit::Layout layout, auto scale) {
    std::vector<float> src;
    // The 7 marks bytes that must stay as they were, which are the alphas of AC4.
    std::vector<uint8_t> dst(5 * layout.channels, 7), expected;
    for (int i = 0; i < 5; ++i)
      for (int c = 0; c < layout.channels; ++c) {
        src.push_back(values[i]);
        expected.push_back(c < layout.colours ? scaled[i] : 7);
      }
    EXPECT_EQ(scale(src.data(), 20 * layout.channels, dst.data(), 5 * layout.channels, VekImageSize{5, 1}, -1e-38f,
                    1e-38f), vekStatusOk);
    EXPECT_EQ(dst, expected) << layout.channels;
  };
  expectScaled(kit::C1, vekiScale_32f8u_C1R);
  expectScaled(kit::C3, vekiScale_32f8u_C3R);
  expectScaled(kit::C4, vekiScale_32f8u_C4R);
  expectScaled(kit::AC4, vekiScale_32f8u_AC4R);
}

}  // namespace
