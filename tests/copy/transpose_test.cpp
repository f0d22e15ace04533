/*
 * Checks that rows become columns, out of place and in place, with a model that reads source pixel
 * (y, x) for destination pixel (x, y). The size passed to the library is that of the source, while
 * the destination picture has width and height exchanged. In place only squares are accepted, and
 * equal pointers and strides count as in place in the other function too.
 */
#include "kit/picture.h"
#include "vek/transpose.h"

namespace {

template <class T>
using Transpose = VekStatus(VEK_CALL*)(const T*, int32_t, T*, int32_t, VekImageSize);
template <class T>
using TransposeInPlace = VekStatus(VEK_CALL*)(T*, int32_t, VekImageSize);

template <class T>
void expectTransposed(Transpose<T> transpose, int channels, const kit::Shape& shape, int dstGap = 3) {
  // The default gap of 3 bytes gives strides that are no multiple of a two- or four-byte element,
  // and these must be accepted. From a source 2 wide and 3 high, destination pixel (2, 1) is
  // src(1, 2).
  const kit::Shape turned = {shape.height, shape.width, dstGap, kit::GuardedMemory::beginsAtGuard};
  const auto src = kit::Picture<T>::random(shape, channels, 1);
  auto dst = kit::Picture<T>::random(turned, channels, 2), expected = dst;
  EXPECT_EQ(transpose(src.data(), src.stride(), dst.data(), dst.stride(), shape.size()), vekStatusOk);
  expected.forEach([&](int x, int y, int c, T& value) { value = src(y, x, c); });
  ASSERT_EQ(dst, expected) << shape << ", " << channels << " channels";
}

template <class T>
void expectTransposes(Transpose<T> transpose, TransposeInPlace<T> inPlace, int channels) {
  const auto edge = kit::GuardedMemory::endsAtGuard;
  for (int width : {1, 2, 3, 5, 8, 13, 64, 71})
    for (int height : {1, 2, 3, 7, 8, 17, 65, 130}) expectTransposed(transpose, channels, {width, height, 1, edge});
  // Destination rows that compete for places in the cache.
  const int pixelSize = channels * (int)sizeof(T);
  // The gap fills a destination row up to 8192 bytes: 201 pixels of 16 bytes take 3216 and leave
  // 4976. Rows a large power of two apart tend to fall on the same cache sets.
  for (int width : {5, 131})
    for (int height : {11, 201})
      expectTransposed(transpose, channels, {width, height, 1, edge}, 8192 - height * pixelSize);

  for (int side : {1, 2, 5, 8, 33, 64, 65, 100, 131}) {
    const kit::Shape shape = {side, side, 1, edge};
    const auto old = kit::Picture<T>::random(shape, channels, 1);
    auto image = old, expected = old;
    EXPECT_EQ(inPlace(image.data(), image.stride(), shape.size()), vekStatusOk);
    expected.forEach([&](int x, int y, int c, T& value) { value = old(y, x, c); });
    ASSERT_EQ(image, expected) << shape << ", in place, " << channels << " channels";
  }
}

TEST(Transpose, MakesColumnsOfRows) {
#define EXPECT_TRANSPOSES(type, T)                                                 \
  expectTransposes<T>(vekiTranspose_##type##_C1R, vekiTranspose_##type##_C1IR, 1); \
  expectTransposes<T>(vekiTranspose_##type##_C3R, vekiTranspose_##type##_C3IR, 3); \
  expectTransposes<T>(vekiTranspose_##type##_C4R, vekiTranspose_##type##_C4IR, 4);
  EXPECT_TRANSPOSES(8u, uint8_t)
  EXPECT_TRANSPOSES(16u, uint16_t)
  EXPECT_TRANSPOSES(16s, int16_t)
  EXPECT_TRANSPOSES(32s, int32_t)
  EXPECT_TRANSPOSES(32f, float)
}

TEST(Transpose, WorksFromTheLastRowUp) {
  const kit::Shape shape = {21, 35, 0, kit::GuardedMemory::endsAtGuard};
  const auto src = kit::Picture<uint8_t>::random(shape, 3, 1);
  kit::Picture<uint8_t> dst({35, 21, 0, kit::GuardedMemory::endsAtGuard}, 3), expected = dst;
  // Row r of the call is row 34 - r of the picture and becomes column r. The result is the picture
  // turned clockwise by a quarter, with the bottom left pixel first.
  EXPECT_EQ(vekiTranspose_8u_C3R(src.data() + 34 * src.stride(), -src.stride(), dst.data(), dst.stride(), shape.size()),
            vekStatusOk);
  expected.forEach([&](int x, int y, int c, uint8_t& value) { value = src(y, 34 - x, c); });
  EXPECT_EQ(dst, expected);
}

TEST(Transpose, ChecksPointersThenSizes) {
  uint8_t a[16] = {1, 2, 3, 4}, b[16] = {};
  const uint8_t* const null = nullptr;
  EXPECT_EQ(vekiTranspose_8u_C1R(null, 4, b, 4, {0, 1}), vekStatusNullPointer);
  EXPECT_EQ(vekiTranspose_8u_C1R(null, 4, nullptr, 4, {1, 1}), vekStatusNullPointer);
  EXPECT_EQ(vekiTranspose_8u_C1R(a, 4, b, 4, {0, 1}), vekStatusInvalidSize);
  EXPECT_EQ(vekiTranspose_8u_C1IR(a, 2, {2, 1}), vekStatusInvalidSize);
  // 2 x 1 is no square, so it is refused as in the function above. The 2 x 2 call then turns 1, 2,
  // 3, 4 into 1, 3, 2, 4.
  EXPECT_EQ(vekiTranspose_8u_C1R(a, 2, a, 2, {2, 1}), vekStatusInvalidSize);
  EXPECT_EQ(vekiTranspose_8u_C1R(a, 2, a, 2, {2, 2}), vekStatusOk);
  EXPECT_EQ(a[1], 3);
}

}  // namespace
