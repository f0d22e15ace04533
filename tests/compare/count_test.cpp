/*
 * Checks how many pixels of each channel lie within a pair of bounds, both included. expectCounts
 * compares the library with a simple loop over random pictures in three layouts. The other tests
 * cover very long rows, NaN as a bound and the order in which bad arguments are reported.
 */
#include <cmath>

#include "kit/exceptions.h"
#include "kit/picture.h"
#include "vek/compare.h"

namespace {

template <class T, int channels, int colours>
void expectCounts(auto countInRange) {
  // The second channel accepts the single value 100, which counts only if both bounds are
  // inclusive.
  const T lower[3] = {0, 100, 17}, upper[3] = {55, 100, 255};
  for (const kit::Shape& shape : kit::shapes()) {
    auto src = kit::Picture<T>::random(shape, channels, 1);
    // Slots beyond the counted channels must keep their -1, so writing a count for the fourth
    // channel of AC4 would be noticed.
    int32_t counts[4] = {-1, -1, -1, -1}, expected[4] = {-1, -1, -1, -1};
    std::fill_n(expected, colours, 0);
    src.forEach([&](int, int, int c, T& value) {
      if (c < colours) expected[c] += lower[c] <= value && value <= upper[c];
    });
    EXPECT_EQ(countInRange(src.data(), src.stride(), shape.size(), counts, kit::perChannel<channels>(lower),
                           kit::perChannel<channels>(upper)), vekStatusOk);
    for (int c = 0; c < 4; ++c) ASSERT_EQ(counts[c], expected[c]) << shape << ", channel " << c;
  }
}

TEST(CountInRange, CountsEachChannelAlone) {
  expectCounts<uint8_t, 1, 1>(vekiCountInRange_8u_C1R);
  expectCounts<uint8_t, 3, 3>(vekiCountInRange_8u_C3R);
  expectCounts<uint8_t, 4, 3>(vekiCountInRange_8u_AC4R);
  expectCounts<float, 1, 1>(vekiCountInRange_32f_C1R);
  expectCounts<float, 3, 3>(vekiCountInRange_32f_C3R);
  expectCounts<float, 4, 3>(vekiCountInRange_32f_AC4R);
}

TEST(CountInRange, IsExactForTheLongestRows) {
  // Every pixel matches, so a count reaches 4194304, far more than 8 or 16 bits can hold. The
  // stride of 1 is shorter than a row, which does not matter with one row.
  constexpr int width = 1 << 20;
  const std::vector<uint8_t> image(4 * width, 5);
  const uint8_t bounds[3] = {5, 5, 5};
  int32_t counts[3];
  EXPECT_EQ(vekiCountInRange_8u_C1R(image.data(), 1, {4 * width, 1}, counts, 5, 5), vekStatusOk);
  EXPECT_EQ(counts[0], 4 * width);
  EXPECT_EQ(vekiCountInRange_8u_C3R(image.data(), 1, {width, 1}, counts, bounds, bounds), vekStatusOk);
  for (int32_t count : counts) EXPECT_EQ(count, width);
  EXPECT_EQ(vekiCountInRange_8u_AC4R(image.data(), 1, {width, 1}, counts, bounds, bounds), vekStatusOk);
  for (int32_t count : counts) EXPECT_EQ(count, width);
}

TEST(CountInRange, BoundsThatAreNoNumbers) {
  const kit::MaskedExceptions masked;
  // A NaN as lower bound excludes nothing, so -INFINITY, -1, 0 and 1 count, but neither NaN nor 7.
  // A NaN as upper bound excludes everything.
  const float image[] = {-INFINITY, -1, 0, 1, NAN, 7};
  int32_t count;
  EXPECT_EQ(vekiCountInRange_32f_C1R(image, 24, {6, 1}, &count, NAN, 1), vekStatusOk);
  EXPECT_EQ(count, 4);  // no bound at all
  EXPECT_EQ(vekiCountInRange_32f_C1R(image, 24, {6, 1}, &count, 0, NAN), vekStatusOk);
  EXPECT_EQ(count, 0);
}

TEST(CountInRange, Checks) {
  // Only the third channel has its bounds reversed, and that alone refuses the call and leaves the
  // counts at 7.
  const uint8_t image[3] = {}, lower[3] = {1, 1, 2}, upper[3] = {1, 1, 1};
  int32_t counts[3] = {7, 7, 7};
  EXPECT_EQ(vekiCountInRange_8u_C3R(image, 0, {0, 1}, counts, nullptr, upper), vekStatusNullPointer);
  EXPECT_EQ(vekiCountInRange_8u_C3R(image, 0, {0, 1}, counts, lower, upper), vekStatusInvalidStep);
  EXPECT_EQ(vekiCountInRange_8u_C3R(image, 3, {0, 1}, counts, lower, upper), vekStatusInvalidSize);
  EXPECT_EQ(vekiCountInRange_8u_C3R(image, 3, {1, 1}, counts, lower, upper), vekStatusLowerAboveUpper);
  EXPECT_EQ(counts[0], 7);
}

}  // namespace
