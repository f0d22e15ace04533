/*
 * Checks window sums along columns and along rows against a plain loop, for three element types in
 * three layouts. A random picture with just the margin that the windows need shows whether each
 * window begins at the right pixel. Further tests take a total above the signed 32-bit range and
 * the order in which bad arguments are refused.
 */
#include "kit/picture.h"
#include "vek/windowsum.h"

namespace {

template <class T>
using Sum = VekStatus(VEK_CALL*)(const T*, int32_t, float*, int32_t, VekImageSize, int32_t, int32_t);

struct Mask {
  int size, anchor;
};

// The source has just the pixels that windows reach beyond the image.
template <class T>
void expectSums(Sum<T> sum, int channels, bool alongColumns, const kit::Shape& shape, Mask mask) {
  // A window of mask.size pixels reaches size - 1 beyond the image in total: anchor before it and
  // the rest after.
  kit::Shape whole = shape;
  (alongColumns ? whole.height : whole.width) += mask.size - 1;
  const auto src = kit::Picture<T>::random(whole, channels, 1);
  auto dst = kit::Picture<float>::random(shape, channels, 2), expected = dst;
  // Skipping anchor pixels makes the window of pixel 0 begin at pixel 0 of src: with size 9 and
  // anchor 4, -4 to 4 from here are 0 to 8 there.
  const T* const first = alongColumns ? src.data(0, mask.anchor) : src.data(mask.anchor, 0);
  ASSERT_EQ(sum(first, src.stride(), dst.data(), dst.stride(), shape.size(), mask.size, mask.anchor), vekStatusOk);
  expected.forEach([&](int x, int y, int c, float& value) {
    int64_t total = 0;
    for (int k = 0; k < mask.size; ++k) total += alongColumns ? src(x, y + k, c) : src(x + k, y, c);
    value = (float)total;
  });
  ASSERT_EQ(dst, expected) << shape << ", " << mask.size << " pixels from " << mask.anchor;
}

template <class T>
void expectSums(Sum<T> sum, int channels, bool alongColumns) {
  for (const Mask mask : {Mask{1, 0}, {2, 1}, {5, 0}, {9, 4}, {300, 299}})
    for (size_t i = 0; i < kit::shapes().size(); i += 5)
      expectSums(sum, channels, alongColumns, kit::shapes()[i], mask);
  expectSums(sum, channels, alongColumns, {3, 2, 0, kit::GuardedMemory::endsAtGuard}, {33000, 2});
}

TEST(SumWindow, AddsThePixelsAroundEachOne) {
#define EXPECT_SUMS(type, T, layout, channels)                                      \
  expectSums<T>(vekiSumWindowColumn_##type##32f_##layout##R, channels, true);       \
  expectSums<T>(vekiSumWindowRow_##type##32f_##layout##R, channels, false);
#define EXPECT_ALL_SUMS(type, T) \
  EXPECT_SUMS(type, T, C1, 1) EXPECT_SUMS(type, T, C3, 3) EXPECT_SUMS(type, T, C4, 4)
  EXPECT_ALL_SUMS(8u, uint8_t)
  EXPECT_ALL_SUMS(16u, uint16_t)
  EXPECT_ALL_SUMS(16s, int16_t)
}

// Their sum does not fit 32 bits.
TEST(SumWindow, AddsLargePixelsUnderLongMasks) {
  // Two windows of 40000 pixels need 40001. Each total, 2621400000, exceeds the largest int32_t,
  // and the nearest float is 2621400064.
  const int n = 40001;
  const std::vector<uint16_t> src(n, 65535);
  float dst[2];
  EXPECT_EQ(vekiSumWindowRow_16u32f_C1R(src.data(), 2 * n, dst, 8, {2, 1}, n - 1, 0), vekStatusOk);
  EXPECT_EQ(dst[1], 65535.0f * 40000);
  // Strides count bytes, so a source stride of 2 reads the same array as a column.
  EXPECT_EQ(vekiSumWindowColumn_16u32f_C1R(src.data(), 2, dst, 4, {1, 2}, n - 1, 0), vekStatusOk);
  EXPECT_EQ(dst[1], 65535.0f * 40000);
}

// Calls with several bad arguments show which is found first, and this differs between functions:
// a null pointer counts before an empty size in the C1 column sum but after it in C3.
TEST(SumWindow, RefusesInOrder) {
  const int16_t words[4] = {};
  const uint16_t unsignedWords[4] = {};
  float dst[4] = {7, 7, 7, 7};
  EXPECT_EQ(vekiSumWindowColumn_16s32f_C3R(nullptr, 8, dst, 16, {0, 1}, 0, 0), vekStatusInvalidSize);
  EXPECT_EQ(vekiSumWindowColumn_16s32f_C1R(nullptr, 8, dst, 16, {0, 1}, 0, 0), vekStatusNullPointer);
  EXPECT_EQ(vekiSumWindowRow_16u32f_C1R(unsignedWords, 8, dst, 16, {1, 0}, 0, 0), vekStatusInvalidSize);
  EXPECT_EQ(vekiSumWindowRow_16s32f_C1R(words, 8, dst, 16, {1, 0}, 0, 0), vekStatusInvalidMask);
  EXPECT_EQ(vekiSumWindowRow_16s32f_C1R(words, 8, dst, 16, {1, 1}, 2, 2), vekStatusAnchorOutsideMask);
  // A height of 0 is accepted here and leaves dst alone.
  EXPECT_EQ(vekiSumWindowRow_16s32f_C1R(words, 8, dst, 16, {1, 0}, 2, 1), vekStatusOk);
  for (const float value : dst) EXPECT_EQ(value, 7);
}

}  // namespace
