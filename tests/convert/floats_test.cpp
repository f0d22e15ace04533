/*
 * Checks the conversions from floats to integers, with and without scaling by a power of two,
 * against a model in double precision. The model scales, rounds and clamps, and gets its answer
 * for NaNs from the caller because families differ there. The functions run in changing rounding
 * modes of the processor and must neither depend on the mode nor alter it. Further tests cover
 * large images, exceptions, work in place, and integers that become floats, which do follow the
 * mode.
 */
#include "kit/arithmetic.h"
#include "kit/exceptions.h"
#include "kit/mapped.h"
#include "vek/convert.h"

namespace {

using kit::clampTo;
using kit::expectMapped;

// What becomes of a NaN depends on the family.
double rounded(double x, VekRounding rounding, double nan) {
  // The callers pass 0 or an infinity, which the clamping afterwards turns into a limit of the
  // type.
  if (std::isnan(x)) return nan;
  if (rounding == vekRoundToZero) return std::trunc(x);
  // Every rounding but the first two goes half away from zero: 2.5 becomes 2 to nearest even and 3
  // otherwise. nearbyint follows the processor's mode, so the model has to run outside inSomeMode.
  return rounding == vekRoundNearestEven ? std::nearbyint(x) : std::round(x);
}

// Runs f in one rounding mode of the processor after the other; f must leave the mode as it is.
template <class F>
VekStatus inSomeMode(F f) {
  static const unsigned modes[] = {_MM_ROUND_NEAREST, _MM_ROUND_DOWN, _MM_ROUND_UP, _MM_ROUND_TOWARD_ZERO};
  // Each type F has its own counter, as this is a static of a template, so every lambda starts
  // with rounding to nearest and goes through all four modes in turn.
  static int next = 0;
  const kit::Arithmetic set(modes[next++ % 4] | _MM_FLUSH_ZERO_ON);
  const unsigned before = _mm_getcsr();
  const VekStatus status = f();
  // Exception flags may have been raised meanwhile; every other bit, the rounding mode and
  // flushing to zero among them, must be as before.
  EXPECT_EQ((_mm_getcsr() ^ before) & ~_MM_EXCEPT_MASK, 0u);
  return status;
}

template <class D>
using Convert = VekStatus(VEK_CALL*)(const float*, int32_t, D*, int32_t, VekImageSize, VekRounding);

template <class D>
void expectConverts(kit::Layout layout, Convert<D> convert) {
  // -1 and 100 are no named roundings and must act like 2.
  for (VekRounding rounding : {0, 1, 2, -1, 100}) {
    // rounding & ~1 is 0 for 0 and 1 only. Unsigned words rounded half away turn NaNs into 0,
    // except in the layout that spares alpha; all else gives the largest value.
    const bool zeroNan = std::is_same_v<D, uint16_t> && (rounding & ~1) && layout.colours == layout.channels;
    expectMapped<float, D>(
        layout,
        [&](const float* src, int32_t srcStride, D* dst, int32_t dstStride, VekImageSize roi) {
          return inSomeMode([&] { return convert(src, srcStride, dst, dstStride, roi, rounding); });
        },
        [&](float x) { return clampTo<D>(rounded(x, rounding, zeroNan ? 0 : INFINITY)); }, rounding == 2 ? 1 : 7);
  }
  float src = 1;
  D dst = 2;
  EXPECT_EQ(convert(nullptr, 0, &dst, 0, {0, 0}, 1), vekStatusNullPointer);
  EXPECT_EQ(convert(&src, 0, &dst, 0, {0, 1}, 1), vekStatusInvalidSize);
  EXPECT_EQ(convert(&src, 4, &dst, 0, {1, 1}, 1), vekStatusInvalidStep);
  // None of the refused calls has written.
  EXPECT_EQ(dst, 2);
}

#define EXPECT_CONVERTS(D, type)                           \
  expectConverts<D>(kit::C1, vekiConvert_32f##type##_C1R); \
  expectConverts<D>(kit::C3, vekiConvert_32f##type##_C3R); \
  expectConverts<D>(kit::C4, vekiConvert_32f##type##_C4R); \
  expectConverts<D>(kit::AC4, vekiConvert_32f##type##_AC4R);

TEST(ConvertFloats, RoundAsAskedInAnyModeOfTheProcessor) {
  const kit::MaskedExceptions masked;
  EXPECT_CONVERTS(uint8_t, 8u)
  EXPECT_CONVERTS(int8_t, 8s)
  EXPECT_CONVERTS(uint16_t, 16u)
  EXPECT_CONVERTS(int16_t, 16s)
}

template <class D>
using ConvertScaled = VekStatus(VEK_CALL*)(const float*, int32_t, D*, int32_t, VekImageSize, VekRounding, int32_t);

template <class D>
double nanOf(VekRounding rounding, int32_t shift, bool negative) {
  // True for every rounding other than 0 and 1, negative ones included.
  const bool halfAway = rounding & ~1;
  // Has to come before the general rule below: this type gives 0 only when it truncates with a
  // shift, and its largest value otherwise.
  if (std::is_same_v<D, uint32_t>) return rounding == 0 && shift != 0 ? 0 : INFINITY;
  // The only case where the sign bit of the NaN decides, between the smallest and the largest
  // value.
  if (std::is_same_v<D, int32_t> && halfAway) return negative ? -INFINITY : INFINITY;
  return halfAway && !std::is_same_v<D, uint16_t> ? INFINITY : 0;
}

template <class D>
void expectScales(ConvertScaled<D> convert) {
  // The shifts go past the powers of two that a float can hold: 2^127 is the largest, 2^-126 the
  // smallest normal one and 2^-149 the smallest of all.
  for (int32_t shift : {0, 1, 5, 31, 126, 150, INT32_MAX, -1, -5, -31, -127, -128, -200, INT32_MIN})
    for (VekRounding rounding : {0, 1, 2, -1})
      expectMapped<float, D>(
          kit::C1,
          [&](const float* src, int32_t srcStride, D* dst, int32_t dstStride, VekImageSize roi) {
            return inSomeMode([&] { return convert(src, srcStride, dst, dstStride, roi, rounding, shift); });
          },
          [&](float x) {
            // Clamping first avoids negating INT32_MIN, which overflows. 300 is far enough: the
            // largest float, below 2^128, then vanishes, and the smallest, 2^-149, grows to 2^151,
            // beyond all the integer types.
            const double scaled = std::ldexp((double)x, -std::clamp(shift, -300, 300));
            return clampTo<D>(rounded(scaled, rounding, nanOf<D>(rounding, shift, std::signbit(x))));
          },
          13);
  float src = 1;
  D dst = 2;
  EXPECT_EQ(convert(&src, 0, nullptr, 0, {0, 0}, 1, 0), vekStatusNullPointer);
  EXPECT_EQ(convert(&src, 0, &dst, 0, {0, 1}, 1, 0), vekStatusInvalidSize);
  // Unlike the unscaled family this one accepts steps of 0 and below; with a single row they do
  // not matter.
  EXPECT_EQ(convert(&src, 0, &dst, -4, {1, 1}, 1, 0), vekStatusOk);
  EXPECT_EQ(dst, 1);
}

TEST(ConvertFloats, ScaleAndRound) {
  const kit::MaskedExceptions masked;
  expectScales<uint8_t>(vekiConvert_32f8u_C1RSfs);
  expectScales<int8_t>(vekiConvert_32f8s_C1RSfs);
  expectScales<uint16_t>(vekiConvert_32f16u_C1RSfs);
  expectScales<int16_t>(vekiConvert_32f16s_C1RSfs);
  expectScales<uint32_t>(vekiConvert_32f32u_C1RSfs);
  expectScales<int32_t>(vekiConvert_32f32s_C1RSfs);
}

// They go without care for NaNs and what is beyond 32 bits, up to the first.
TEST(ConvertFloats, LargeImagesBecomeWhatTheirPixelsDo) {
  const kit::MaskedExceptions masked;
  // A pixel is four floats, 16 bytes, in the single row of 5050 pixels as in the 50 rows of 101.
  constexpr int pixels = 5050, stride = 4 * sizeof(float);
  for (float odd : {NAN, 3e9f, -3e9f})
    for (int width : {pixels, 101}) {
      std::vector<float> src(4 * pixels);
      // Runs from -20.5 to 278.5, so it passes both ends of a byte, and every value is a tie for
      // rounding.
      for (size_t i = 0; i < src.size(); ++i) src[i] = (float)(i % 300) - 20.5f;
      // Element 10101 is the second channel of pixel 2525, halfway through the image, so a long
      // stretch of ordinary pixels comes first.
      src[2 * pixels + 1] = odd;
      std::vector<uint8_t> whole(src.size()), single(src.size());
      const VekImageSize size = {width, pixels / width};
      EXPECT_EQ(vekiConvert_32f8u_AC4R(src.data(), width * stride, whole.data(), width * 4, size, 1), vekStatusOk);
      // Converting one pixel at a time gives the reference. Alpha is never written and stays 0 in
      // both results.
      for (size_t i = 0; i < src.size(); i += 4)
        EXPECT_EQ(vekiConvert_32f8u_AC4R(&src[i], stride, &single[i], 4, {1, 1}, 1), vekStatusOk);
      EXPECT_EQ(whole, single) << odd << ", " << width << " wide";
    }
}

// Callers who let invalid operations trap get none from floats beyond all integers.
TEST(ConvertFloats, RaiseNoExceptions) {
  // Even the smaller two are beyond the 32-bit range of about 2.1e9 either way. Unlike the tests
  // around it, this one holds no kit::MaskedExceptions.
  const float src[4] = {-3e9f, 3e9f, -1e30f, 1e30f};
  const auto expectLimits = [&]<class D>(Convert<D> convert, ConvertScaled<D> convertScaled) {
    constexpr std::numeric_limits<D> limits;
    const std::vector<D> expected = {limits.min(), limits.max(), limits.min(), limits.max()};
    for (VekRounding rounding : {vekRoundToZero, vekRoundNearestEven, vekRoundHalfAway}) {
      std::vector<D> dst(4), scaled(4);
      EXPECT_EQ(convert(src, 16, dst.data(), 4 * sizeof(D), {4, 1}, rounding), vekStatusOk);
      // The shift of -1 doubles the values, so they stay out of range.
      EXPECT_EQ(convertScaled(src, 16, scaled.data(), 4 * sizeof(D), {4, 1}, rounding, -1), vekStatusOk);
      EXPECT_EQ(dst, expected) << rounding;
      EXPECT_EQ(scaled, expected) << rounding;
    }
  };
  expectLimits.operator()<uint8_t>(vekiConvert_32f8u_C1R, vekiConvert_32f8u_C1RSfs);
  expectLimits.operator()<int8_t>(vekiConvert_32f8s_C1R, vekiConvert_32f8s_C1RSfs);
  expectLimits.operator()<uint16_t>(vekiConvert_32f16u_C1R, vekiConvert_32f16u_C1RSfs);
  expectLimits.operator()<int16_t>(vekiConvert_32f16s_C1R, vekiConvert_32f16s_C1RSfs);
}

TEST(ConvertFloats, InPlace) {
  const kit::MaskedExceptions masked;
  // Both members take four bytes, so each result replaces its own source. 3e9 fits only an
  // unsigned integer and must come out whole, while 5e9 and -1 end at the limits.
  union { float src; uint32_t dst; } pixels[] = {{2.5f}, {-1}, {5e9f}, {3e9f}};
  EXPECT_EQ(vekiConvert_32f32u_C1IRSfs(&pixels[0].src, 8, {2, 2}, vekRoundHalfAway, 0), vekStatusOk);
  const uint32_t expected[] = {3, 0, UINT32_MAX, 3000000000};
  for (int i = 0; i < 4; ++i) EXPECT_EQ(pixels[i].dst, expected[i]);
}

TEST(ConvertFloats, IntegersOf32BitsRoundInTheCallersMode) {
  // 2^24 + 3 = 16777219 lies midway between the floats 16777218 and 16777220, and the tie goes to
  // the latter, whose mantissa is even. Just below 2^32 floats are 256 apart, so 0xFFFFFFFF goes
  // up to 4294967296 or, toward zero, down to 4294967040.
  const int32_t src = (1 << 24) + 3;
  const uint32_t unsignedSrc = 0xFFFFFFFF;
  float nearest[2], towardZero[2];
  const auto convert = [&](float* dst) {
    vekiConvert_32s32f_C1R(&src, 4, &dst[0], 4, {1, 1});
    vekiConvert_32u32f_C1R(&unsignedSrc, 4, &dst[1], 4, {1, 1});
  };
  convert(nearest);
  {
    const kit::Arithmetic set(_MM_ROUND_TOWARD_ZERO);
    convert(towardZero);
  }
  EXPECT_EQ(nearest[0], 16777220);
  EXPECT_EQ(nearest[1], 4294967296);
  EXPECT_EQ(towardZero[0], 16777218);
  EXPECT_EQ(towardZero[1], 4294967040);
}

}  // namespace
