/*
 * Checks image moments that are first gathered into a state and then read from it one by one. A
 * small wrapper owns that state and must have initialised it before an image is taken; each taking
 * replaces what the state held. Raw moments are compared with sums of powers, central and
 * normalised ones with their definitions, and Hu moments between a shape and its turned copy.
 * Other tests fix the order of additions, the result for an image of zeros, and the errors.
 */
#include "vek/moments.h"

#include <cmath>

#include "kit/arithmetic.h"
#include "kit/picture.h"

namespace {

// At an address that fits no double.
class State {
 public:
  // The size is asserted because the buffer below is fixed: it must hold these 400 bytes and the
  // one skipped in front.
  State() {
    int32_t size;
    EXPECT_EQ(vekiMomentGetStateSize_64f(vekAccuracyDefault, &size), vekStatusOk);
    EXPECT_EQ(size, 400);
    EXPECT_EQ(vekiMomentInit_64f(get(), vekAccuracyDefault), vekStatusOk);
  }
  // The buffer is aligned to 8, so one byte further on is an odd address.
  VekMomentState* get() { return reinterpret_cast<VekMomentState*>(memory_ + 1); }

  double spatial(int m, int n, int channel = 0, VekImagePoint offset = {0, 0}) {
    // If the call fails and writes nothing, NaN makes the comparisons that follow fail too.
    double value = NAN;
    EXPECT_EQ(vekiGetSpatialMoment_64f(get(), m, n, channel, offset, &value), vekStatusOk);
    return value;
  }
  double central(int m, int n, int channel = 0) {
    double value = NAN;
    EXPECT_EQ(vekiGetCentralMoment_64f(get(), m, n, channel, &value), vekStatusOk);
    return value;
  }

 private:
  alignas(8) uint8_t memory_[401] = {};
};

void expectNear(double value, double expected, const kit::Shape& shape) {
  // The absolute part matters where the expected value is zero or small, as it can be when terms
  // with y - 3 cancel. For 1e6 the margin is 1e-4 + 1e-6.
  ASSERT_NEAR(value, expected, 1e-10 * std::fabs(expected) + 1e-6) << shape;
}

template <class T, int channels>
void expectMoments(auto take) {
  for (const kit::Shape& shape : kit::shapes()) {
    auto src = kit::Picture<T>::random(shape, channels, 1);
    State state;
    ASSERT_EQ(take(src.data(), src.stride(), shape.size(), state.get()), vekStatusOk);
    const VekImagePoint offset = {7, -3};
    // Four channels mean AC4 here, which has moments for three.
    for (int c = 0; c < std::min(channels, 3); ++c)
      for (int m = 0; m <= 3; ++m)
        for (int n = 0; m + n <= 3; ++n) {
          double plain = 0, moved = 0;
          src.forEach([&](int x, int y, int channel, T& value) {
            if (channel != c) return;
            // std::pow(0, 0) is 1, so the moment of order 0, 0 is the plain sum of the values.
            plain += std::pow(x, m) * std::pow(y, n) * value;
            moved += std::pow(x + 7, m) * std::pow(y - 3, n) * value;
          });
          expectNear(state.spatial(m, n, c), plain, shape);
          expectNear(state.spatial(m, n, c, offset), moved, shape);
        }
    double value;
    // The first channel that does not exist: 1 for one channel, 3 for the other layouts.
    EXPECT_EQ(vekiGetSpatialMoment_64f(state.get(), 0, 0, std::min(channels, 3), offset, &value),
              vekStatusUnsupportedChannel);
  }
}

TEST(Moments, OfEveryTypeAndLayout) {
  expectMoments<uint8_t, 1>(vekiMoments64f_8u_C1R);
  expectMoments<uint8_t, 3>(vekiMoments64f_8u_C3R);
  expectMoments<uint8_t, 4>(vekiMoments64f_8u_AC4R);
  expectMoments<uint16_t, 1>(vekiMoments64f_16u_C1R);
  expectMoments<uint16_t, 3>(vekiMoments64f_16u_C3R);
  expectMoments<uint16_t, 4>(vekiMoments64f_16u_AC4R);
  expectMoments<float, 1>(vekiMoments64f_32f_C1R);
  expectMoments<float, 3>(vekiMoments64f_32f_C3R);
  expectMoments<float, 4>(vekiMoments64f_32f_AC4R);
}

// In which order values meet shows where one of them is much larger than the others: 1 is lost beside it.
TEST(Moments, OddPixelsHaveASumOfTheirOwn) {
  constexpr float large = 9007199254740992.0f;  // 2^53
  // In the first row the lone 1 is added to 2^53 and rounds away. In the second, columns 1 and 3
  // make 2 on their own before they meet it, and 2^53 + 2 is a double.
  const float behindGroup[5] = {large, 0, 0, 0, 1}, odd[5] = {large, 1, 0, 1, 0};
  State state;
  vekiMoments64f_32f_C1R(behindGroup, 20, {5, 1}, state.get());
  EXPECT_EQ(state.spatial(0, 0), large);
  vekiMoments64f_32f_C1R(odd, 20, {5, 1}, state.get());
  EXPECT_EQ(state.spatial(0, 0), large + 2.0);
  vekiMoments64f_32f_C1R(odd, 8, {2, 1}, state.get());
  EXPECT_EQ(state.spatial(0, 0), large);  // no whole group of four
  const float pairs[12] = {large, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0};
  vekiMoments64f_32f_AC4R(pairs, 48, {3, 1}, state.get());
  EXPECT_EQ(state.spatial(0, 0), large);
}

// Sums of bytes are exact at first, and may be made in any way. In wide rows, each addition rounds.
TEST(Moments, WideRowsOfBytesAreSummedInOrder) {
  // Set before the expected sums are made, so that they round in the same direction as the
  // function's.
  const kit::Arithmetic up(_MM_ROUND_UP);
  const std::vector<uint8_t> row(6001, 255);
  double even = 0, odd = 0;
  // Each of the two sums ends near 4e16, beyond 2^53, so the order of additions shows in the
  // result. Even and odd columns meet only at the end.
  for (int x = 0; x < 6001; ++x) (x % 2 == 0 ? even : odd) += 255.0 * x * x * x;
  State state;
  vekiMoments64f_8u_C1R(row.data(), 6001, {6001, 1}, state.get());
  EXPECT_EQ(state.spatial(3, 0), even + odd);
}

TEST(Moments, CentralAndNormalisedOnes) {
  // An L, and the same moved, twice as large, and turned by a quarter.
  const auto draw = [](State& state, int x0, int y0, int scale, bool turned) {
    uint8_t image[20 * 20] = {};
    const int points[4][2] = {{0, 0}, {0, 1}, {0, 2}, {1, 2}};
    for (const auto& p : points)
      for (int y = 0; y < scale; ++y)
        for (int x = 0; x < scale; ++x) {
          const int px = p[0] * scale + x, py = p[1] * scale + y;
          // Turning sends (px, py) to (x0 - py, y0 + px). At scale 4, py reaches 11, so x0 must be
          // at least 11 to stay in the image.
          image[turned ? (y0 + px) * 20 + x0 - py : (y0 + py) * 20 + x0 + px] = 100;
        }
    EXPECT_EQ(vekiMoments64f_8u_C1R(image, 20, {20, 20}, state.get()), vekStatusOk);
  };
  State state, moved;
  draw(state, 0, 0, 4, false);
  draw(moved, 5, 7, 4, false);
  for (int m = 0; m <= 3; ++m)
    for (int n = 0; m + n <= 3; ++n) {
      // By the definition, from the raw moments of the image whose origin is the centre.
      EXPECT_NEAR(moved.central(m, n), state.central(m, n), 1e-6) << m << " " << n;
      double normalised;
      EXPECT_EQ(vekiGetNormalizedCentralMoment_64f(state.get(), m, n, 0, &normalised), vekStatusOk);
      // Scaling divides by the sum to the power 1 + (m + n) / 2. The sum is 4 * 16 * 100 = 6400,
      // so for m + n = 2 the divisor is 6400 squared.
      EXPECT_NEAR(normalised, state.central(m, n) * std::pow(state.spatial(0, 0), -1 - (m + n) / 2.0), 1e-15);
      EXPECT_EQ(vekiGetNormalizedSpatialMoment_64f(state.get(), m, n, 0, {0, 0}, &normalised), vekStatusOk);
      EXPECT_NEAR(normalised, state.spatial(m, n) * std::pow(state.spatial(0, 0), -1 - (m + n) / 2.0), 1e-15);
    }
  const double sum = state.spatial(0, 0), x = state.spatial(1, 0) / sum, y = state.spatial(0, 1) / sum;
  double skew = 0, mixed = 0;
  const int points[4][2] = {{0, 0}, {0, 1}, {0, 2}, {1, 2}};
  for (const auto& p : points)
    for (int i = 0; i < 16; ++i) {
      // Visits the 16 pixels of each 4 x 4 cell, with distances measured from the centre found
      // above.
      const double dx = p[0] * 4 + i % 4 - x, dy = p[1] * 4 + i / 4 - y;
      skew += 100 * dx * dx * dx, mixed += 100 * dx * dx * dy;
    }
  EXPECT_NEAR(state.central(3, 0), skew, 1e-6);
  EXPECT_NEAR(state.central(2, 1), mixed, 1e-6);

  double hu[7], turned[7];
  EXPECT_EQ(vekiGetHuMoments_64f(state.get(), 0, hu), vekStatusOk);
  draw(moved, 15, 3, 4, true);
  EXPECT_EQ(vekiGetHuMoments_64f(moved.get(), 0, turned), vekStatusOk);
  for (int i = 0; i < 7; ++i) EXPECT_NEAR(hu[i], turned[i], 1e-9 * std::fabs(hu[i])) << i;
  // The seventh moment changes its sign in a mirror image, so it tells turning from mirroring. At
  // zero, the comparison above would show nothing of that.
  EXPECT_NE(hu[6], 0);
}

TEST(Moments, OfAnEmptyImage) {
  const uint8_t image[4] = {};
  State state;
  vekiMoments64f_8u_C1R(image, 4, {4, 1}, state.get());
  // Only the first entry is 7. The central and Hu functions leave it alone, whereas the normalised
  // spatial one writes 0 along with its error.
  double values[7] = {7};
  EXPECT_EQ(vekiGetCentralMoment_64f(state.get(), 0, 0, 0, values), vekStatusZeroMoment);
  EXPECT_EQ(vekiGetNormalizedCentralMoment_64f(state.get(), 0, 0, 0, values), vekStatusZeroMoment);
  EXPECT_EQ(vekiGetHuMoments_64f(state.get(), 0, values), vekStatusZeroMoment);
  EXPECT_EQ(values[0], 7);
  EXPECT_EQ(vekiGetNormalizedSpatialMoment_64f(state.get(), 0, 0, 0, {0, 0}, values), vekStatusZeroMoment);
  EXPECT_EQ(values[0], 0);
}

TEST(Moments, Checks) {
  const uint16_t image[4] = {};
  State state;
  double value = 7;
  // Nothing has been taken yet, so even channel 0 does not exist.
  EXPECT_EQ(vekiGetSpatialMoment_64f(state.get(), 0, 0, 0, {0, 0}, &value), vekStatusUnsupportedChannel);
  EXPECT_EQ(vekiMoments64f_16u_C1R(nullptr, 0, {0, 1}, state.get()), vekStatusNullPointer);
  // A stride of 0 is refused before the size is looked at, but one too short for the row only
  // after it, as the next calls show.
  EXPECT_EQ(vekiMoments64f_16u_C1R(image, 0, {0, 1}, state.get()), vekStatusInvalidStep);
  EXPECT_EQ(vekiMoments64f_16u_C1R(image, 7, {0, 1}, state.get()), vekStatusInvalidSize);
  EXPECT_EQ(vekiMoments64f_16u_C1R(image, 7, {4, 1}, state.get()), vekStatusStepTooSmall);
  // 2^30 pixels of two bytes make 2^31 bytes, one more than int32_t can hold.
  EXPECT_EQ(vekiMoments64f_16u_C1R(image, 7, {1 << 30, 1}, state.get()), vekStatusStepTooSmall);
  EXPECT_EQ(vekiMoments64f_16u_C1R(image, 8, {4, 1}, state.get()), vekStatusOk);
  // Checking the sum of the orders is not enough: 5 and -3 add up to 2, and twice INT32_MAX
  // overflows.
  for (const auto& [m, n] : {std::pair(2, 2), std::pair(-1, 0), std::pair(5, -3), std::pair(INT32_MAX, INT32_MAX)})
    EXPECT_EQ(vekiGetSpatialMoment_64f(state.get(), m, n, 0, {0, 0}, &value), vekStatusInvalidSize);
  // Only these four bytes exist, so the mismatch must be found without reading further.
  const int32_t foreign = 0;
  const auto none = reinterpret_cast<const VekMomentState*>(&foreign);
  EXPECT_EQ(vekiGetHuMoments_64f(none, 0, &value), vekStatusSpecMismatch);
  EXPECT_EQ(vekiGetHuMoments_64f(none, 0, nullptr), vekStatusNullPointer);
  EXPECT_EQ(value, 7);
}

}  // namespace
