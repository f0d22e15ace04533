// Complex images by magnitude and phase. A complex image is a picture of twice as many floats.
#include "kit/exceptions.h"
#include "vek/polar.h"

#include <cmath>
#include <limits>

#include "kit/arithmetic.h"
#include "kit/checksum.h"
#include "kit/picture.h"

namespace {

using kit::Picture;

const Vek32fc* complex(const Picture<float>& p) { return reinterpret_cast<const Vek32fc*>(p.data()); }

// run(src, srcStride, dst, dstStride, size) against expect(re, im, result), which fails by itself.
template <class Run, class Expect>
void expectMeasured(int channels, Run run, Expect expect) {
  for (const kit::Shape& shape : kit::shapes()) {
    const auto src = Picture<float>::random(shape, 2 * channels, 1);
    // The copy keeps the contents from before the call. Once the results are written over its
    // pixels, it can differ from dst only outside them.
    auto dst = Picture<float>::random(shape, channels, 2), unwritten = dst;
    ASSERT_EQ(run(complex(src), src.stride(), dst.data(), dst.stride(), shape.size()), vekStatusOk);
    unwritten.forEach([&](int x, int y, int c, float& value) {
      value = dst(x, y, c);
      expect(src(x, y, 2 * c), src(x, y, 2 * c + 1), value);
    });
    ASSERT_EQ(dst, unwritten) << shape << ": bytes between the rows have changed";
  }
}

// Each step is rounded to float, as the result is compared exactly. It also overflows and
// underflows like single precision: 2e19 squared is infinite, and 1e-39 squared is 0.
float rootOfSquares(float re, float im) {
  const volatile float re2 = re * re, im2 = im * im, sum = re2 + im2;
  return std::sqrt((float)sum);
}

TEST(Polar, MagnitudeIsTheTrueRoot) {
  const auto expect = [](float re, float im, float result) { ASSERT_EQ(result, rootOfSquares(re, im)); };
  expectMeasured(1, vekiMagnitude_32fc32f_C1R, expect);
  expectMeasured(3, vekiMagnitude_32fc32f_C3R, expect);
}

TEST(Polar, PhaseIsTheAngle) {
  const auto expect = [](float re, float im, float result) { ASSERT_NEAR(result, std::atan2(im, re), 6e-7); };
  expectMeasured(1, vekiPhase_32fc32f_C1R, expect);
  expectMeasured(3, vekiPhase_32fc32f_C3R, expect);
}

TEST(Polar, HoldsForZerosAndExtremesOfEitherSign) {
  // Held for the whole test, since squares below overflow and NaN takes part in the arithmetic.
  const kit::MaskedExceptions masked;
  const float infinity = std::numeric_limits<float>::infinity(), tiny = std::numeric_limits<float>::denorm_min();
  for (const float x : {0.0f, tiny, 3 * tiny, 1e-39f, 1e-20f, 1.0f, 1e19f, 2e19f, 1e38f, 3e38f, infinity, NAN}) {
    for (const float y : {0.0f, tiny, 1e-39f, 1.0f, 1e38f, 3e38f, infinity, NAN}) {
      for (const int signs : {0, 1, 2, 3}) {
        // Bit 0 negates the real part and bit 1 the imaginary one, so zeros of both signs occur as
        // well.
        const Vek32fc z = {signs & 1 ? -x : x, signs & 2 ? -y : y};
        // Neither is a possible result, as a magnitude is not negative and a phase lies within
        // half a turn, so an unwritten value shows.
        float magnitude = -1, phase = -9;
        vekiMagnitude_32fc32f_C1R(&z, 8, &magnitude, 4, {1, 1});
        vekiPhase_32fc32f_C1R(&z, 8, &phase, 4, {1, 1});
        const auto trace = ::testing::Message() << z.re << ", " << z.im;
        // One NaN must make both results NaN, even beside an infinity, where std::hypot would give
        // infinity. The comparisons below cannot be used for it, because NaN equals nothing.
        if (std::isnan(x) || std::isnan(y)) {
          EXPECT_TRUE(std::isnan(phase) && std::isnan(magnitude)) << trace;
          continue;
        }
        EXPECT_EQ(magnitude, rootOfSquares(z.re, z.im)) << trace;
        EXPECT_NEAR(phase, std::atan2(z.im, z.re), 6e-7) << trace;
        // The tolerance above cannot tell -0 from 0, but the phase of (1, -0) has to be -0.
        EXPECT_EQ(std::signbit(phase), std::signbit(z.im)) << trace;
      }
    }
  }
}

TEST(Polar, ComplexNumbersComeFromMagnitudeAndPhase) {
  const auto expectImage = [](int channels, auto run) {
    for (const kit::Shape& shape : kit::shapes()) {
      const auto length = Picture<float>::random(shape, channels, 1);
      auto phase = Picture<float>::random(shape, channels, 2);
      phase.forEach([](int, int, int, float& value) { value /= 100; });
      auto dst = Picture<float>::random(shape, 2 * channels, 3), unwritten = dst;
      // One stride serves both sources, so length and phase must have the same shape and channel
      // count.
      ASSERT_EQ(run(length.data(), phase.data(), length.stride(), shape.size(), (Vek32fc*)dst.data(), dst.stride()),
                vekStatusOk);
      unwritten.forEach([&](int x, int y, int c, float& value) {
        value = dst(x, y, c);
        const double angle = phase(x, y, c / 2);
        ASSERT_NEAR(value, length(x, y, c / 2) * (c % 2 ? std::sin(angle) : std::cos(angle)), 5e-4) << angle;
      });
      ASSERT_EQ(dst, unwritten) << shape << ": bytes between the rows have changed";
    }
  };
  expectImage(1, vekiPolarToCart_32fc_C1R);
  expectImage(3, vekiPolarToCart_32fc_C3R);

  // Results that callers may have stored: the cosine of zero, and one whose sign is that of the nearest half turn.
  const float lengths[] = {1, 2}, phases[] = {0, 1.57079637f};
  Vek32fc z[2];
  vekiPolarToCart_32fc_C1R(lengths, phases, 8, {2, 1}, z, 16);
  // This is the largest float below 1, and it is compared exactly, so a more accurate cosine that
  // returned 1 would fail.
  EXPECT_EQ(z[0].re, 0.99999994f);
  EXPECT_EQ(z[0].im, 0.0f);
  // The float 1.57079637 lies just past the quarter turn, where the true cosine is about -4.37e-8.
  // The nearest half turn is number 0, an even one, so the result is positive, and the length of 2
  // doubles it.
  EXPECT_NEAR(z[1].re, 8.74e-8, 1e-10);
}

TEST(Polar, ChecksPointersThenTheSizeThenStrides) {
  float a[4] = {}, *none = nullptr;
  Vek32fc z[4] = {};
  // The null pointer is reported although width and stride are 0 too, and the next call shows the
  // size going before the stride.
  EXPECT_EQ(vekiMagnitude_32fc32f_C1R(z, 0, none, 4, {0, 1}), vekStatusNullPointer);
  EXPECT_EQ(vekiPhase_32fc32f_C3R(z, 0, a, 4, {1, 0}), vekStatusInvalidSize);
  EXPECT_EQ(vekiPhase_32fc32f_C1R(z, 8, a, 0, {1, 1}), vekStatusInvalidStep);
  EXPECT_EQ(vekiPolarToCart_32fc_C1R(a, none, 0, {0, 1}, z, 8), vekStatusNullPointer);
  EXPECT_EQ(vekiPolarToCart_32fc_C3R(a, a, 0, {0, 1}, z, 8), vekStatusInvalidSize);
  EXPECT_EQ(vekiPolarToCart_32fc_C1R(a, a, 4, {1, 1}, z, -8), vekStatusInvalidStep);
}

// Also beside the zeros of both, where the cosine has the sign of the half turn that single precision finds nearest.
TEST(Polar, SinesAndCosinesAreTrueForManyTurns) {
  // The angles reach about 100000 either way. A step of 7 is odd, so successive values pass
  // through all four quarters of a turn.
  for (int quarter = -63660; quarter <= 63660; quarter += 7)
    for (const double beside : {-0.004, -1e-5, 0.0, 1e-5, 0.004, 0.7}) {
      // Near 100000 floats are 1/128 apart, so small offsets vanish in the rounding. The expected
      // values are therefore taken from the rounded angle.
      const float length = 1, angle = (float)(quarter * (M_PI / 2) + beside);
      Vek32fc z;
      ASSERT_EQ(vekiPolarToCart_32fc_C1R(&length, &angle, 4, {1, 1}, &z, 8), vekStatusOk);
      const double cosine = std::abs(std::cos((double)angle));
      // An odd number of half turns makes the cosine negative: 3.14 * 0.318309873 rounds to 1,
      // giving -|cos|. The product must stay in single precision, as close to a zero its rounding
      // decides the sign.
      ASSERT_NEAR(z.re, std::lrint(angle * 0.318309873f) % 2 ? -cosine : cosine, 1e-6) << angle;
      ASSERT_NEAR(z.im, std::sin((double)angle), 1e-6) << angle;
    }
}

TEST(Polar, SinesAndCosinesAreTrueInEachRoundingMode) {
  kit::inEachArithmetic([] {
    // The sum is rounded by the mode in force, so the angles may differ slightly between modes.
    // Each is compared with the sine and cosine of the angle actually used.
    for (float angle = -20; angle < 20; angle += 0.37f) {
      const float length = 1;
      Vek32fc z;
      vekiPolarToCart_32fc_C1R(&length, &angle, 4, {1, 1}, &z, 8);
      EXPECT_NEAR(z.re, std::cos((double)angle), 2e-6) << angle;
      EXPECT_NEAR(z.im, std::sin((double)angle), 2e-6) << angle;
    }
  });
}

TEST(Polar, TakesAnglesFrom2To25OnAsZero) {
  // The largest float below 2 to the 25, 33554430, must still be computed. Taken as zero, it would
  // give an imaginary part of 0.
  const float length = 1, before = 0x1.fffffep24f;
  Vek32fc last;
  vekiPolarToCart_32fc_C1R(&length, &before, 4, {1, 1}, &last, 8);
  EXPECT_NE(last.im, 0);
  for (const float angle : {0x1p25f, -0x1p25f, 1e8f, -1e9f, 1e10f, 3e38f}) {
    const float lengths[] = {3, -0.5f}, angles[] = {angle, angle}, zeros[] = {0, 0};
    Vek32fc z[2], expected[2];
    vekiPolarToCart_32fc_C1R(lengths, angles, 8, {2, 1}, z, 16);
    vekiPolarToCart_32fc_C1R(lengths, zeros, 8, {2, 1}, expected, 16);
    // Compared with ==, which lets -0 and 0 pass as equal. The negative length makes such zeros
    // possible.
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(z[i].re == expected[i].re && z[i].im == expected[i].im) << angle;
  }
}

// Of angles of many more turns the last digits are lost, but always the same ones.
TEST(Polar, KeepsEveryBitOfLargeAngles) {
  uint32_t state = 1;
  kit::Checksum sum;
  for (int i = 0; i < 20000; ++i) {
    // The unsigned product wraps modulo 2 to the 32, which gives the same sequence everywhere.
    // Read as signed and scaled by 2 to the -20, it yields angles from -2048 to 2048.
    state = state * 1664525 + 1013904223;
    const float length = 1, angle = (float)(int32_t)state * 0x1p-20f;
    Vek32fc z;
    ASSERT_EQ(vekiPolarToCart_32fc_C1R(&length, &angle, 4, {1, 1}, &z, 8), vekStatusOk);
    sum.add(z.re);
    sum.add(z.im);
  }
  // The seed, the constants, the scale and the count all belong to this expected sum, so changing
  // one of them calls for a new value.
  EXPECT_EQ(sum, 0x6b767001);
}

}  // namespace
