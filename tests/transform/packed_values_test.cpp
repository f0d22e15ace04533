// Packed spectra as whole ones, and what is measured of their values. A complex image is a picture of twice as many
// floats.
#include <vector>

#include "kit/picture.h"
#include "transform/packed_spectrum.h"
#include "vek/polar.h"
#include "vek/spectrum.h"

namespace {

using kit::GuardedMemory;
using kit::Picture;

Vek32fc* complex(const Picture<float>& p) { return reinterpret_cast<Vek32fc*>(p.data()); }

// Every parity of both sides, and the small cases: shapes() has few rows.
std::vector<kit::Shape> spectra() {
  // Odd widths get memory that ends at the guard and even ones memory that begins at it. The third
  // member varies too, from 0 to 6.
  std::vector<kit::Shape> all;
  for (int width = 1; width <= 9; ++width)
    for (int height = 1; height <= 9; ++height)
      all.push_back({width, height, width * height % 7, width % 2 ? GuardedMemory::endsAtGuard
                                                                  : GuardedMemory::beginsAtGuard});
  return all;
}

TEST(PackedSpectrum, HasAValueForEveryFrequency) {
  for (const kit::Shape& shape : spectra()) {
    const auto packed = Picture<float>::random(shape, 1, 1);
    // Both start from the same random contents, so a value that the function leaves unwritten
    // differs from the expected one.
    auto whole = Picture<float>::random(shape, 2, 2), expected = whole;
    ASSERT_EQ(vekiPackToCplxExtend_32f32fc_C1R(packed.data(), shape.size(), packed.stride(), complex(whole),
                                               whole.stride()), vekStatusOk);
    expected.forEach([&](int x, int y, int c, float& value) {
      // Frequencies in the right half come from their mirror image: with width 4 and height 3, (3,
      // 1) is the conjugate of (1, 2), which is stored in columns 1 and 2 of row 2.
      const auto z = packedValue(packed, x, y, 0);
      value = c == 0 ? z.real() : z.imag();
    });
    ASSERT_EQ(whole, expected) << shape;
  }
}

TEST(PackedSpectrum, IsPackedFromHalfOfTheValues) {
  const auto expectPacked = [](int channels, auto run) {
    for (const kit::Shape& shape : spectra()) {
      const auto packed = Picture<float>::random(shape, channels, 1);
      // What is not read is no conjugate here.
      auto whole = Picture<float>::random(shape, 2 * channels, 2), dst = Picture<float>::random(shape, channels, 3);
      const auto [width, height] = shape.size();
      whole.forEach([&](int x, int y, int c, float& value) {
        const bool alone = x == 0 || 2 * x == width;
        // These values stay random, so a function that read them, say to average both halves,
        // would fail. With width and height 4 they are column 3, row 3 of columns 0 and 2, and the
        // imaginary parts in rows 0 and 2 of those columns.
        if (2 * x > width || (alone && 2 * y > height) || (alone && c % 2 && (y == 0 || 2 * y == height))) return;
        const auto z = packedValue(packed, x, y, c / 2);
        value = c % 2 == 0 ? z.real() : z.imag();
      });
      auto expected = dst;
      // Written over a copy of dst instead of comparing with packed itself, so that what lies
      // outside the values is expected to be dst's own.
      expected.forEach([&](int x, int y, int c, float& value) { value = packed(x, y, c); });
      ASSERT_EQ(run(complex(whole), whole.stride(), shape.size(), dst.data(), dst.stride()), vekStatusOk);
      ASSERT_EQ(dst, expected) << shape;
    }
  };
  expectPacked(1, vekiCplxExtendToPack_32fc32f_C1R);
  expectPacked(3, vekiCplxExtendToPack_32fc32f_C3R);
}

// The packed functions must agree exactly, not just closely, with the plain ones applied to the
// expanded spectrum.
TEST(PackedSpectrum, IsMeasuredLikeItsWholeValues) {
  const auto expectMeasured = [](int channels, auto query, auto run, auto measure) {
    for (const kit::Shape& shape : spectra()) {
      const auto packed = Picture<float>::random(shape, channels, 1);
      auto dst = Picture<float>::random(shape, channels, 2), expected = dst;
      Picture<float> whole(shape, 2 * channels);
      whole.forEach([&](int x, int y, int c, float& value) {
        const auto z = packedValue(packed, x, y, c / 2);
        value = c % 2 == 0 ? z.real() : z.imag();
      });
      int32_t size = 0;
      ASSERT_EQ(query(channels, shape.size(), &size), vekStatusOk);
      // Room for one row of complex values at 8 bytes each, and 64 bytes more: width 9 with 3
      // channels needs 280. The height has no part in it.
      ASSERT_EQ(size, shape.width * channels * 8 + 64);
      const kit::CallerMemory work(size);
      ASSERT_EQ(run(packed.data(), packed.stride(), dst.data(), dst.stride(), shape.size(), work.begin()),
                vekStatusOk);
      measure(complex(whole), whole.stride(), expected.data(), expected.stride(), shape.size());
      ASSERT_EQ(dst, expected) << shape;
    }
  };
  expectMeasured(1, vekiMagnitudePackGetBufferSize_32f, vekiMagnitudePack_32f_C1R, vekiMagnitude_32fc32f_C1R);
  expectMeasured(3, vekiMagnitudePackGetBufferSize_32f, vekiMagnitudePack_32f_C3R, vekiMagnitude_32fc32f_C3R);
  expectMeasured(1, vekiPhasePackGetBufferSize_32f, vekiPhasePack_32f_C1R, vekiPhase_32fc32f_C1R);
  expectMeasured(3, vekiPhasePackGetBufferSize_32f, vekiPhasePack_32f_C3R, vekiPhase_32fc32f_C3R);
}

TEST(PackedSpectrum, RefusesWhatItCannotDo) {
  float a[4] = {};
  Vek32fc z[4] = {};
  uint8_t work[128];
  int32_t size = -1;
  // Here the size is checked before the strides: this call breaks all three rules, and the next
  // one has both a width and a stride of 0.
  EXPECT_EQ(vekiPackToCplxExtend_32f32fc_C1R(a, {0, 1}, 0, nullptr, 8), vekStatusNullPointer);
  EXPECT_EQ(vekiPackToCplxExtend_32f32fc_C1R(a, {0, 1}, 0, z, 8), vekStatusInvalidSize);
  EXPECT_EQ(vekiCplxExtendToPack_32fc32f_C3R(z, 0, {1, 1}, a, 4), vekStatusInvalidStep);
  EXPECT_EQ(vekiMagnitudePack_32f_C1R(a, 4, a, 4, {1, 1}, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiPhasePack_32f_C3R(a, 4, a, 0, {1, 1}, work), vekStatusInvalidStep);

  // The width is checked before the channel count, as 4 channels are refused too. The next call
  // has a valid width and reports the channels.
  EXPECT_EQ(vekiMagnitudePackGetBufferSize_32f(4, {0, 1}, &size), vekStatusInvalidSize);
  EXPECT_EQ(vekiPhasePackGetBufferSize_32f(4, {1, 0}, &size), vekStatusUnsupportedChannelCount);
  // 268435448 * 8 + 64 is 2147483648, one more than an int32_t holds.
  EXPECT_EQ(vekiMagnitudePackGetBufferSize_32f(1, {268435448, 1}, &size), vekStatusInvalidSize);
  // With 24 bytes a pixel this would need 2147483656, again too many. One pixel less gives
  // 2147483632, which fits and is accepted below, even with a height of 0.
  EXPECT_EQ(vekiMagnitudePackGetBufferSize_32f(3, {89478483, 1}, &size), vekStatusInvalidSize);
  // None of the refused queries may have written to size.
  EXPECT_EQ(size, -1);
  EXPECT_EQ(vekiMagnitudePackGetBufferSize_32f(3, {89478482, 0}, &size), vekStatusOk);
  EXPECT_EQ(size, 2147483632);
}

}  // namespace
