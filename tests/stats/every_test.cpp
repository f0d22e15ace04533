/*
 * Checks functions that keep the smaller or larger of two images' values, and one that takes the
 * median of three planes. The first kind goes through macros that paste function names together
 * and hand each function to a shared comparison along with a lambda stating the rule; the median
 * is compared with a sort of three samples. The remaining tests fix the order in which bad
 * arguments are reported.
 */
#include <algorithm>

#include "kit/exceptions.h"
#include "kit/few_values.h"
#include "kit/forms.h"
#include "vek/minmax.h"

namespace {

// Floats: the second one wherever neither is less, or more.
constexpr auto smaller = [](auto second, auto first, VekStatus&) { return first < second ? first : second; };
// Strict comparison decides ties and NaNs: with first = NAN and second = 3 the result is 3, with
// the two exchanged it is NAN.
constexpr auto larger = [](auto second, auto first, VekStatus&) { return first > second ? first : second; };

// Expands to two complete statements, so its uses take no semicolon. A nullptr goes in where there
// is no out-of-place function to test.
#define EXPECT_EVERY(T, type, layout, minOutOfPlace, maxOutOfPlace)                                             \
  kit::expectTwoImages<T, kit::fewValues<T>>(minOutOfPlace, vekiMinEvery_##type##_##layout##IR, kit::layout,    \
                                             smaller);                                                          \
  kit::expectTwoImages<T, kit::fewValues<T>>(maxOutOfPlace, vekiMaxEvery_##type##_##layout##IR, kit::layout, larger);
#define EXPECT_EVERY_LAYOUT(T, type, minOutOfPlace, maxOutOfPlace)   \
  EXPECT_EVERY(T, type, C1, minOutOfPlace, maxOutOfPlace)            \
  EXPECT_EVERY(T, type, C3, nullptr, nullptr)                        \
  EXPECT_EVERY(T, type, C4, nullptr, nullptr)                        \
  EXPECT_EVERY(T, type, AC4, nullptr, nullptr)

TEST(MinMaxEvery, KeepsTheSmallerOrLarger) {
  const kit::MaskedExceptions masked;
  EXPECT_EVERY_LAYOUT(uint8_t, 8u, vekiMinEvery_8u_C1R, vekiMaxEvery_8u_C1R)
  EXPECT_EVERY_LAYOUT(uint16_t, 16u, vekiMinEvery_16u_C1R, vekiMaxEvery_16u_C1R)
  EXPECT_EVERY_LAYOUT(int16_t, 16s, nullptr, nullptr)
  EXPECT_EVERY_LAYOUT(float, 32f, vekiMinEvery_32f_C1R, vekiMaxEvery_32f_C1R)
}

TEST(MinMaxEvery, PointersThenTheSizeThenStrides) {
  float a[1] = {1}, b[1] = {2};
  EXPECT_EQ(vekiMinEvery_32f_C1R(a, 0, nullptr, 0, b, 0, {0, 1}), vekStatusNullPointer);
  // Strides of 0 are wrong here too, but the size is reported first.
  EXPECT_EQ(vekiMinEvery_32f_C1R(a, 0, a, 0, b, 0, {0, 1}), vekStatusInvalidSize);
  EXPECT_EQ(vekiMinEvery_32f_C1R(a, 4, a, 0, b, 4, {1, 1}), vekStatusInvalidStep);
  EXPECT_EQ(vekiMinEvery_32f_C1IR(a, 4, b, -4, {1, 1}), vekStatusInvalidStep);
  // A minimum written by mistake would have left 1 here.
  EXPECT_EQ(b[0], 2);
}

TEST(MedianOfPlanes, TakesTheOneBetween) {
  for (const kit::Shape& shape : kit::shapes()) {
    kit::Picture<uint8_t> planes[3] = {kit::fewValues<uint8_t>(shape, 1, 1), kit::Picture<uint8_t>::random(shape, 1, 2),
                                       kit::Picture<uint8_t>::random(shape, 1, 3)};
    auto dst = kit::Picture<uint8_t>::random(shape, 1, 4), expected = dst;
    // Starts from a copy of dst's old contents and replaces the pixels alone. Sorting 9, 2, 5
    // gives 2, 5, 9, so 5 is expected.
    expected.forEach([&](int x, int y, int, uint8_t& value) {
      uint8_t samples[3] = {planes[0](x, y), planes[1](x, y), planes[2](x, y)};
      std::sort(samples, samples + 3);
      value = samples[1];
    });
    const uint8_t* const src[4] = {planes[0].data(), planes[1].data(), planes[2].data()};  // no fourth one is asked for
    EXPECT_EQ(vekiMedian_8u_P3C1R(src, planes[0].stride(), dst.data(), dst.stride(), shape.size()), vekStatusOk);
    ASSERT_EQ(dst, expected) << shape;
  }
}

TEST(MedianOfPlanes, LooksAtThePlanesLast) {
  uint8_t pixel = 0;
  // The same array gives two answers below: a width of 0 is reported before the missing third
  // plane, which is noticed only once the size is valid.
  const uint8_t* const src[3] = {&pixel, &pixel, nullptr};
  EXPECT_EQ(vekiMedian_8u_P3C1R(nullptr, 1, &pixel, 1, {0, 1}), vekStatusNullPointer);
  EXPECT_EQ(vekiMedian_8u_P3C1R(src, 1, &pixel, 1, {0, 1}), vekStatusInvalidSize);
  EXPECT_EQ(vekiMedian_8u_P3C1R(src, 1, &pixel, 1, {1, 1}), vekStatusNullPointer);
}

}  // namespace
