/*
 * Tests constant fills and the masked forms of copy and fill. The expected picture begins as a
 * copy of the destination and is changed pixel by pixel, so whatever is not selected must keep its
 * old content. The helpers take the library call as a function object, macros build its name from
 * element type and layout, and value<T> supplies the constant to both the call and the model.
 * Separate tests cover the bits of NaNs, a large image and the order of the argument checks.
 */
#include "kit/picture.h"
#include "vek/copy.h"
#include "vek/set.h"

// Fills, and what works under a mask.
namespace {

using kit::Picture;

// Four different constants for each type, so exchanged channels are noticed. The casts wrap: as
// uint8_t they are 229, 77, 157 and 135.
template <class T>
constexpr T value[] = {(T)-27, (T)77, (T)-99, (T)1234567};

// Runs set(dst) over all shapes; the first `channels` channels of a pixel are expected to hold value<T>.
template <class T, class Set>
void expectSets(const char* name, int dstChannels, int channels, Set set) {
  for (const kit::Shape& shape : kit::shapes()) {
    auto dst = Picture<T>::random(shape, dstChannels, 1), expected = dst;
    EXPECT_EQ(set(dst.data(), dst.stride(), shape.size()), vekStatusOk);
    expected.forEach([&](int, int, int c, T& element) { element = c < channels ? value<T>[c] : element; });
    ASSERT_EQ(dst, expected) << name << ", " << shape;
  }
}

template <class T, class Set>
void expectSetsChannel(const char* name, int dstChannels, int channel, Set set) {
  for (const kit::Shape& shape : kit::shapes()) {
    auto dst = Picture<T>::random(shape, dstChannels, 1), expected = dst;
    // The pointer starts at the channel itself: with four channels and channel 3, the fill must
    // write elements 3, 7, 11 and so on of a row.
    EXPECT_EQ(set(value<T>[0], dst.data() + channel, dst.stride(), shape.size()), vekStatusOk);
    expected.forEach([&](int, int, int c, T& element) { element = c == channel ? value<T>[0] : element; });
    ASSERT_EQ(dst, expected) << name << ", " << shape;
  }
}

TEST(Set, FillsTheRegionAndNothingElse) {
// value<T> is a constant at namespace scope, so the lambda uses it without a capture. The
// one-channel form takes a number, hence *value<T>, and the others take a pointer.
#define SET(type, T, layout, dstChannels, channels, constant)                                                    \
  expectSets<T>("set " #type " " #layout, dstChannels, channels, [](T* dst, int32_t stride, VekImageSize size) { \
    return vekiSet_##type##_##layout##R(constant, dst, stride, size);                                            \
  });
#define EXPECT_SETS(type, T)                                              \
  SET(type, T, C1, 1, 1, *value<T>)                                       \
  SET(type, T, C3, 3, 3, value<T>)                                        \
  SET(type, T, C4, 4, 4, value<T>)                                        \
  SET(type, T, AC4, 4, 3, value<T>)                                       \
  expectSetsChannel<T>("set " #type " C3C", 3, 2, vekiSet_##type##_C3CR); \
  expectSetsChannel<T>("set " #type " C4C", 4, 1, vekiSet_##type##_C4CR); \
  expectSetsChannel<T>("set " #type " C4C", 4, 3, vekiSet_##type##_C4CR);
  EXPECT_SETS(8u, uint8_t)
  EXPECT_SETS(16u, uint16_t)
  EXPECT_SETS(16s, int16_t)
  EXPECT_SETS(32s, int32_t)
  EXPECT_SETS(32f, float)
}

TEST(Set, KeepsTheBitsOfNans) {
  const uint32_t bits = 0xFFA12345;  // a signalling one with a payload
  float nan, dst[4] = {}, pixels[12] = {};
  // The bits go in and are compared as memory. Comparing floats would fail, as a NaN is unequal to
  // itself, and arithmetic on the value could set the quiet bit and turn 0xFFA12345 into
  // 0xFFE12345.
  std::memcpy(&nan, &bits, 4);
  EXPECT_EQ(vekiSet_32f_C1R(nan, dst, 16, {3, 1}), vekStatusOk);
  EXPECT_EQ(vekiSet_32f_C4CR(nan, pixels, 16, {3, 1}), vekStatusOk);
  EXPECT_EQ(std::memcmp(&dst[2], &bits, 4), 0);
  EXPECT_EQ(std::memcmp(&pixels[8], &bits, 4), 0);
}

TEST(Set, PointersAreCheckedBeforeTheSizeAndStridesNotAtAll) {
  uint8_t dst[] = {1, 2, 3, 4}, pixel[] = {7, 8, 9, 10};
  EXPECT_EQ(vekiSet_8u_C1R(7, nullptr, 1, {0, 0}), vekStatusNullPointer);
  EXPECT_EQ(vekiSet_8u_C3R(nullptr, dst, 3, {0, 0}), vekStatusNullPointer);
  EXPECT_EQ(vekiSet_8u_AC4R(nullptr, dst, 3, {0, 0}), vekStatusNullPointer);
  EXPECT_EQ(vekiSet_8u_C4CR(7, nullptr, 3, {0, 0}), vekStatusNullPointer);
  EXPECT_EQ(vekiSet_8u_C3R(pixel, dst, 3, {1, 0}), vekStatusInvalidSize);
  EXPECT_EQ(vekiSet_8u_AC4R(pixel, dst, 3, {0, 1}), vekStatusInvalidSize);
  // Row 0 is written at dst[3] and row 1 two bytes earlier at dst[1], so the 1 and the 3 remain.
  EXPECT_EQ(vekiSet_8u_C1R(7, dst + 3, -2, {1, 2}), vekStatusOk);
  const uint8_t expected[] = {1, 7, 3, 7};
  EXPECT_TRUE(std::equal(dst, dst + 4, expected));
}

// Larger than any cache, so that the fill passes them by.
TEST(Set, FillsLargeImagesBetweenTheirGaps) {
  const VekImageSize size = {20001, 2800};
  // A row has 60003 bytes and a gap of 5, about 168 MB in all. Both vectors start as zeros, so
  // comparing whole strides also shows that the gaps stayed 0.
  const size_t row = size.width * 3, stride = row + 5;
  std::vector<uint8_t> image(stride * size.height), expected(stride);
  for (size_t i = 0; i < row; ++i) expected[i] = value<uint8_t>[i % 3];
  EXPECT_EQ(vekiSet_8u_C3R(value<uint8_t>, image.data(), stride, size), vekStatusOk);
  for (int y = 0; y < size.height; ++y) ASSERT_EQ(std::memcmp(&image[y * stride], expected.data(), stride), 0) << y;
}

// --- Under a mask ---------------------------------------------------------------------------------------------

// Any value but 0 selects. Runs of both kinds are longer than the blocks that are skipped or taken whole.
Picture<uint8_t> randomMask(const kit::Shape& shape) {
  auto mask = Picture<uint8_t>::random(shape, 1, 7);
  mask.forEach([](int x, int y, int, uint8_t& value) {
    // 1 has only the lowest bit set and 128 only the highest, so code that tests one bit of the
    // mask, or takes it as signed and asks for more than 0, would miss pixels.
    const uint8_t kinds[] = {0, 1, 127, 128, 255};
    // Bands of 40 along the diagonals: x + y = 85 gives 85 / 40 = 2, an even band, where value % 5
    // picks one of the five kinds.
    if ((x + y) / 40 % 2 == 0) value = kinds[value % 5];
    else if (x % 3 == 0) value = (x + y) / 80 % 2 == 0 ? 0 : 128;
  });
  return mask;
}

template <class T, class Copy, class Set>
void expectMasked(const char* name, int pixelChannels, int channels, Copy copy, Set set) {
  for (const kit::Shape& shape : kit::shapes()) {
    const auto mask = randomMask(shape);
    const auto src = Picture<T>::random(shape.beside(), pixelChannels, 1);
    const auto old = Picture<T>::random(shape, pixelChannels, 2);
    auto copied = old, expectedCopy = old, filled = old, expectedFill = old;
    EXPECT_EQ(copy(src.data(), src.stride(), copied.data(), copied.stride(), shape.size(), mask.data(), mask.stride()),
              vekStatusOk);
    EXPECT_EQ(set(filled.data(), filled.stride(), shape.size(), mask.data(), mask.stride()), vekStatusOk);
    // One mask byte decides for a whole pixel, but channels from `channels` on, the alpha of AC4,
    // keep their content even where the mask selects.
    const auto selected = [&](int x, int y, int c) { return c < channels && mask(x, y) != 0; };
    expectedCopy.forEach([&](int x, int y, int c, T& element) { if (selected(x, y, c)) element = src(x, y, c); });
    expectedFill.forEach([&](int x, int y, int c, T& element) { if (selected(x, y, c)) element = value<T>[c]; });
    ASSERT_EQ(copied, expectedCopy) << "copy " << name << ", " << shape;
    ASSERT_EQ(filled, expectedFill) << "set " << name << ", " << shape;
  }
}

TEST(Masked, ChangesTheSelectedPixelsOnly) {
// The generic lambda puts the constant before the five arguments that expectMasked passes, so
// fills that take a number and fills that take a pointer are called alike.
#define MASKED(type, T, layout, pixelChannels, channels, constant)                            \
  expectMasked<T>(#type " " #layout, pixelChannels, channels, vekiCopy_##type##_##layout##MR, \
                  [](auto... args) { return vekiSet_##type##_##layout##MR(constant, args...); });
#define EXPECT_MASKED(type, T)         \
  MASKED(type, T, C1, 1, 1, *value<T>) \
  MASKED(type, T, C3, 3, 3, value<T>)  \
  MASKED(type, T, C4, 4, 4, value<T>)  \
  MASKED(type, T, AC4, 4, 3, value<T>)
  EXPECT_MASKED(8u, uint8_t)
  EXPECT_MASKED(16u, uint16_t)
  EXPECT_MASKED(16s, int16_t)
  EXPECT_MASKED(32s, int32_t)
  EXPECT_MASKED(32f, float)
}

TEST(Masked, PointersAreCheckedBeforeTheSize) {
  uint8_t image[4] = {}, pixel[4] = {}, mask = 1;
  EXPECT_EQ(vekiCopy_8u_C1MR(image, 1, image, 1, {0, 1}, nullptr, 1), vekStatusNullPointer);
  EXPECT_EQ(vekiCopy_8u_C1MR(image, 1, nullptr, 1, {0, 1}, &mask, 1), vekStatusNullPointer);
  EXPECT_EQ(vekiCopy_8u_C1MR(image, 1, image, 1, {1, 0}, &mask, 1), vekStatusInvalidSize);
  EXPECT_EQ(vekiSet_8u_C1MR(1, image, 1, {0, 1}, nullptr, 1), vekStatusNullPointer);
  EXPECT_EQ(vekiSet_8u_C3MR(nullptr, image, 1, {0, 1}, &mask, 1), vekStatusNullPointer);
  EXPECT_EQ(vekiSet_8u_AC4MR(pixel, image, 1, {0, 1}, &mask, 1), vekStatusInvalidSize);
}

}  // namespace
