/*
 * Compares flipped images with models that look up, for a destination pixel, the source pixel it
 * must come from. Left-right, top-bottom and double flips run out of place and in place, while
 * flips about a diagonal run out of place on one channel and exchange width and height. Plain and
 * diagonal flips check their arguments in different orders, so each kind has its own test for
 * that.
 */
#include <algorithm>
#include <array>

#include "kit/picture.h"
#include "vek/frame.h"
#include "vek/mirror.h"

namespace {

template <class T>
using Mirror = VekStatus(VEK_CALL*)(const T*, int32_t, T*, int32_t, VekImageSize, VekFlipAxis);
template <class T>
using MirrorInPlace = VekStatus(VEK_CALL*)(T*, int32_t, VekImageSize, VekFlipAxis);

// What the image becomes; channels from `colours` on stay.
template <class T>
kit::Picture<T> mirrored(const kit::Picture<T>& src, kit::Picture<T> dst, int colours, VekFlipAxis axis) {
  // The last column and row turn an index around: in a width of 5, x = 0 reads column 4 and x = 2
  // reads itself.
  const int right = src.shape().width - 1, bottom = src.shape().height - 1;
  dst.forEach([&](int x, int y, int c, T& value) {
    // dst came by value with the old content, so returning here keeps that content in the channels
    // that take no part, such as the alpha of AC4.
    if (c >= colours) return;
    value = src(axis == vekFlipTopBottom ? x : right - x, axis == vekFlipLeftRight ? y : bottom - y, c);
  });
  return dst;
}

template <class T>
void expectMirrors(Mirror<T> mirror, MirrorInPlace<T> inPlace, int channels, int colours) {
  for (const kit::Shape& shape : kit::shapes()) {
    const auto src = kit::Picture<T>::random(shape, channels, 1), old = kit::Picture<T>::random(shape, channels, 2);
    for (const VekFlipAxis axis : {vekFlipTopBottom, vekFlipLeftRight, vekFlipBoth}) {
      // Each flipped direction needs at least two pixels. An image 1 wide and 5 high can be
      // flipped top to bottom, but left-right and both are refused, and the destination must then
      // keep its old pixels.
      const bool possible =
          (axis == vekFlipLeftRight || shape.height > 1) && (axis == vekFlipTopBottom || shape.width > 1);
      const VekStatus status = possible ? vekStatusOk : vekStatusInvalidSize;
      auto dst = old;
      EXPECT_EQ(mirror(src.data(), src.stride(), dst.data(), dst.stride(), shape.size(), axis), status);
      ASSERT_EQ(dst, possible ? mirrored(src, old, colours, axis) : old) << shape << ", axis " << axis;

      auto image = src;
      EXPECT_EQ(inPlace(image.data(), image.stride(), shape.size(), axis), status);
      ASSERT_EQ(image, possible ? mirrored(src, src, colours, axis) : src) << shape << ", in place, axis " << axis;
    }
  }
}

#define FOR_TYPES(run) run(8u, uint8_t) run(16u, uint16_t) run(16s, int16_t) run(32s, int32_t) run(32f, float)

TEST(Mirror, FlipsRowsAndColumnsAndLeavesAlphaAlone) {
#define EXPECT_MIRRORS(type, T)                                            \
  expectMirrors<T>(vekiMirror_##type##_C1R, vekiMirror_##type##_C1IR, 1, 1); \
  expectMirrors<T>(vekiMirror_##type##_C3R, vekiMirror_##type##_C3IR, 3, 3); \
  expectMirrors<T>(vekiMirror_##type##_C4R, vekiMirror_##type##_C4IR, 4, 4); \
  expectMirrors<T>(vekiMirror_##type##_AC4R, vekiMirror_##type##_AC4IR, 4, 3);
  FOR_TYPES(EXPECT_MIRRORS)
}

TEST(Mirror, LongRowsInPlace) {
  const kit::Shape shape = {5001, 3, 1, kit::GuardedMemory::endsAtGuard};
  // Rows have 5001 * 3 = 15003 bytes. With three rows, the middle one is reversed within itself,
  // and its centre pixel stays.
  const auto old = kit::Picture<uint8_t>::random(shape, 3, 1);
  auto image = old;
  // Equal pointers and strides are the form in place, also in the out-of-place function.
  EXPECT_EQ(vekiMirror_8u_C3R(image.data(), image.stride(), image.data(), image.stride(), shape.size(), vekFlipBoth),
            vekStatusOk);
  EXPECT_EQ(image, mirrored(old, old, 3, vekFlipBoth));
}

// Larger than most caches, so that it is written past them.
template <class T, int channels>
void expectLargeMirror(Mirror<T> mirror) {
  using Pixel = std::array<T, channels>;
  // The width shrinks as the pixel grows, so rows stay near 18000 bytes: 16-byte pixels give 1125
  // columns. Over 2201 rows that is about 40 MB.
  const VekImageSize size = {18003 / (int)sizeof(Pixel), 2201};
  const size_t row = size.width * sizeof(Pixel);
  std::vector<Pixel> src((size_t)size.width * size.height);
  for (size_t i = 0; i < src.size(); ++i)
    for (int c = 0; c < channels; ++c) src[i][c] = (T)((i * channels + c) * 2654435761u >> 15);
  int32_t stride;
  // Allocated as single bytes, hence a width of row. The rows lie stride bytes apart, which may be
  // more than row, so the comparison below steps by stride and looks at row bytes only.
  uint8_t* const dst = vekiMalloc_8u_C1({(int32_t)row, size.height}, &stride);
  EXPECT_EQ(mirror(src[0].data(), (int32_t)row, reinterpret_cast<T*>(dst), stride, size, vekFlipBoth), vekStatusOk);
  // The source has no gaps, so reversing the whole run of pixels flips both axes: index y * w + x
  // becomes (h - 1 - y) * w + (w - 1 - x). Whole arrays move, so channels keep their order. This
  // must follow the call, which reads the source unreversed.
  std::reverse(src.begin(), src.end());
  for (int y = 0; y < size.height; ++y)
    ASSERT_EQ(std::memcmp(dst + y * stride, &src[(size_t)y * size.width], row), 0) << y << ", " << sizeof(Pixel);
  vekiFree(dst);
}

TEST(Mirror, LargeImages) {
  expectLargeMirror<uint8_t, 1>(vekiMirror_8u_C1R);
  expectLargeMirror<uint16_t, 1>(vekiMirror_16u_C1R);
  expectLargeMirror<uint8_t, 4>(vekiMirror_8u_C4R);
  expectLargeMirror<uint16_t, 4>(vekiMirror_16u_C4R);
  expectLargeMirror<int32_t, 4>(vekiMirror_32s_C4R);
}

template <class T>
void expectDiagonals(Mirror<T> mirror) {
  for (const VekImageSize size : {VekImageSize{1, 1}, {5, 17}, {7, 9}, {70, 65}, {3, 100}}) {
    // size describes the destination, and the source has it turned. A gap of sizeof(T) keeps the
    // stride a multiple of the element, which diagonal flips insist on.
    const kit::Shape shape = {size.width, size.height, sizeof(T), kit::GuardedMemory::endsAtGuard};
    const kit::Shape turned = {size.height, size.width, 0, kit::GuardedMemory::beginsAtGuard};
    const auto src = kit::Picture<T>::random(turned, 1, 1);
    auto dst = kit::Picture<T>::random(shape, 1, 2), expected = dst;
    EXPECT_EQ(mirror(src.data(), src.stride(), dst.data(), dst.stride(), size, vekFlipMainDiagonal), vekStatusOk);
    expected.forEach([&](int x, int y, int, T& value) { value = src(y, x); });
    ASSERT_EQ(dst, expected) << shape;
    EXPECT_EQ(mirror(src.data(), src.stride(), dst.data(), dst.stride(), size, vekFlipAntiDiagonal), vekStatusOk);
    // Counts from the far corner: for 5 x 17, pixel (0, 0) comes from src(16, 4), the last one of
    // the source.
    expected.forEach([&](int x, int y, int, T& value) { value = src(size.height - 1 - y, size.width - 1 - x); });
    ASSERT_EQ(dst, expected) << shape;
  }
}

TEST(Mirror, FlipsAboutDiagonals) {
#define EXPECT_DIAGONALS(type, T) expectDiagonals<T>(vekiMirror_##type##_C1R);
  FOR_TYPES(EXPECT_DIAGONALS)
}

TEST(Mirror, ChecksPointersThenSizesThenTheAxis) {
  uint8_t a[64] = {}, b[64] = {};
  const uint8_t* const null = nullptr;
  EXPECT_EQ(vekiMirror_8u_C3R(null, 8, b, 8, {0, 0}, 5), vekStatusNullPointer);
  EXPECT_EQ(vekiMirror_8u_C3R(a, 8, b, 8, {0, 1}, 5), vekStatusInvalidSize);
  // One pixel is large enough for a diagonal, so the status is about the axis: it is refused for
  // three channels, though one channel accepts it.
  EXPECT_EQ(vekiMirror_8u_C3R(a, 8, b, 8, {1, 1}, vekFlipMainDiagonal), vekStatusBadAxis);
  EXPECT_EQ(vekiMirror_8u_C1R(a, 8, b, 8, {1, 1}, -1), vekStatusBadAxis);
  EXPECT_EQ(vekiMirror_8u_C1R(null, 8, nullptr, 8, {2, 2}, vekFlipBoth), vekStatusNullPointer);
  EXPECT_EQ(vekiMirror_8u_C1IR(a, 8, {2, 2}, vekFlipMainDiagonal), vekStatusBadAxis);
}

TEST(Mirror, DiagonalsCheckPointersThenStridesThenSizes) {
  alignas(4) uint8_t a[64] = {}, b[64] = {};
  const auto words = [](uint8_t* p) { return reinterpret_cast<uint16_t*>(p); };
  const auto longs = [](uint8_t* p) { return reinterpret_cast<int32_t*>(p); };
  const VekFlipAxis axis = vekFlipAntiDiagonal;
  EXPECT_EQ(vekiMirror_8u_C1R(nullptr, 0, b, 8, {0, 0}, axis), vekStatusNullPointer);
  EXPECT_EQ(vekiMirror_8u_C1R(a, 0, b, 8, {0, 0}, axis), vekStatusInvalidStep);
  EXPECT_EQ(vekiMirror_8u_C1R(a, 3, b, 3, {0, 1}, axis), vekStatusInvalidSize);
  // A stride must be a multiple of the element size: 5 fails for two bytes and, below, 6 for four,
  // although the single pixel would fit.
  EXPECT_EQ(vekiMirror_16u_C1R(words(a), 4, words(b), 5, {1, 1}, axis), vekStatusInvalidStep);
  EXPECT_EQ(vekiMirror_32s_C1R(longs(a), 6, longs(b), 8, {1, 1}, axis), vekStatusInvalidStep);
}

// Regions of one 8 x 8 image.
TEST(Mirror, DiagonalsRefuseImagesThatOverlap) {
  // The source covers dstSize turned. In the first cross it spans x 0 to 6 and y 3 to 4, the
  // destination x 3 to 4 and y 0 to 6, so they share four pixels. Side by side, the rows alternate
  // in memory without a common pixel, so comparing address ranges alone would refuse a valid call.
  struct { int srcX, srcY, dstX, dstY; VekImageSize dstSize; bool overlap; } const cases[] = {
      {0, 0, 0, 0, {3, 3}, true},   // the same
      {0, 0, 2, 2, {3, 3}, true},   // a common corner
      {2, 2, 0, 0, {3, 3}, true},
      {0, 3, 3, 0, {2, 7}, true},   // a cross: no corner of one lies in the other
      {3, 0, 0, 3, {7, 2}, true},
      {0, 0, 4, 0, {4, 4}, false},  // side by side
      {4, 1, 0, 0, {4, 4}, false},
      {0, 0, 0, 4, {4, 4}, false},  // one below the other
  };
  for (const auto& c : cases) {
    uint8_t image[64];
    for (int i = 0; i < 64; ++i) image[i] = (uint8_t)i;
    EXPECT_EQ(vekiMirror_8u_C1R(image + c.srcY * 8 + c.srcX, 8, image + c.dstY * 8 + c.dstX, 8, c.dstSize,
                                vekFlipMainDiagonal),
              c.overlap ? vekStatusCombinationNotImplemented : vekStatusOk)
        << c.srcX << " " << c.srcY << " " << c.dstX << " " << c.dstY;
    if (c.overlap) {
      for (int i = 0; i < 64; ++i) ASSERT_EQ(image[i], i);
    }
  }
}

}  // namespace
