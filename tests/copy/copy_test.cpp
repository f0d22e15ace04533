/*
 * Checks image copies against a model. A destination starts with random content, a twin of it is
 * overwritten from the source pixel by pixel, and the two must then be equal, so stray writes that
 * the comparison covers show up as well as missing ones. The argument tests pin which fault is
 * reported first when a call has several.
 */
#include "kit/picture.h"
#include "vek/copy.h"

namespace {

template <class T>
using Copy = VekStatus(VEK_CALL*)(const T*, int32_t, T*, int32_t, VekImageSize);

template <class T>
void expectCopies(Copy<T> copy, int channels) {
  for (const kit::Shape& shape : kit::shapes()) {
    const auto src = kit::Picture<T>::random(shape.beside(), channels, 1);
    auto dst = kit::Picture<T>::random(shape, channels, 2), expected = dst;
    EXPECT_EQ(copy(src.data(), src.stride(), dst.data(), dst.stride(), shape.size()), vekStatusOk);
    expected.forEach([&](int x, int y, int c, T& value) { value = src(x, y, c); });
    ASSERT_EQ(dst, expected) << shape;
  }
}

TEST(Copy, MovesTheRegionAndNothingElse) {
#define EXPECT_COPIES(type, T)           \
  expectCopies<T>(vekiCopy_##type##_C1R, 1); \
  expectCopies<T>(vekiCopy_##type##_C3R, 3); \
  expectCopies<T>(vekiCopy_##type##_C4R, 4);
  EXPECT_COPIES(8u, uint8_t)
  EXPECT_COPIES(16u, uint16_t)
  EXPECT_COPIES(16s, int16_t)
  EXPECT_COPIES(32s, int32_t)
  EXPECT_COPIES(32f, float)
}

TEST(Copy, PointersAreCheckedBeforeTheSizeAndStridesNotAtAll) {
  uint8_t src[] = {1, 2, 3, 4, 5, 6}, dst[6] = {};
  // The size of 0 x 0 is refused too, so the null status shows which check comes first.
  EXPECT_EQ(vekiCopy_8u_C1R(nullptr, 1, dst, 1, {0, 0}), vekStatusNullPointer);
  EXPECT_EQ(vekiCopy_8u_C1R(src, 1, nullptr, 1, {1, 1}), vekStatusNullPointer);
  EXPECT_EQ(vekiCopy_8u_C1R(src, 1, dst, 1, {0, 1}), vekStatusInvalidSize);
  EXPECT_EQ(vekiCopy_8u_C1R(src, 1, dst, 1, {1, -1}), vekStatusInvalidSize);
  // Stride 0 reads 1, 2 for all three rows, and stride -2 writes them at dst[4], dst[2] and
  // dst[0], which leaves 1, 2, 1, 2, 1, 2.
  EXPECT_EQ(vekiCopy_8u_C1R(src, 0, dst + 4, -2, {2, 3}), vekStatusOk);
  for (int i = 0; i < 6; ++i) EXPECT_EQ(dst[i], 1 + i % 2);
}

TEST(CopyManaged, CopiesWhateverTheFlags) {
  for (const int32_t flags : {0, 1, 2, 3, 4, -1})
    for (const kit::Shape& shape : kit::shapes()) {
      const auto src = kit::Picture<uint8_t>::random(shape.beside(), 4, 1);
      auto dst = kit::Picture<uint8_t>::random(shape, 4, 2), expected = dst;
      // The function counts single bytes, so a pixel of four channels is four columns: a width of
      // 5 becomes 20.
      const VekImageSize bytes = {shape.width * 4, shape.height};
      EXPECT_EQ(vekiCopyManaged_8u_C1R(src.data(), src.stride(), dst.data(), dst.stride(), bytes, flags), vekStatusOk);
      expected.forEach([&](int x, int y, int c, uint8_t& value) { value = src(x, y, c); });
      ASSERT_EQ(dst, expected) << shape << ", flags " << flags;
    }
  uint8_t pixel = 0;
  EXPECT_EQ(vekiCopyManaged_8u_C1R(nullptr, 1, &pixel, 1, {0, 1}, 3), vekStatusNullPointer);
  EXPECT_EQ(vekiCopyManaged_8u_C1R(&pixel, 1, &pixel, 1, {0, 1}, 3), vekStatusInvalidSize);
}

}  // namespace
