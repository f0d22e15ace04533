/*
 * Checks that allocation rounds strides up to multiples of 64 bytes, knows the pixel size of each
 * type and layout and refuses impossible sizes, and that the version record has the expected
 * contents.
 */
#include <gtest/gtest.h>

#include <cstdint>
#include <cstring>

#include "vek/frame.h"

namespace {

TEST(Allocate, RowsStartAtMultiplesOf64) {
  // Rows of 21 pixels take 63 bytes and fit into 64, while 22 take 66 and need 128.
  const struct { int width, height, stride; } cases[] = {{1, 5, 64}, {21, 5, 64}, {22, 1, 128}, {43, 5, 192}};
  for (const auto& c : cases) {
    int32_t stride = 0;
    uint8_t* const image = vekiMalloc_8u_C3({c.width, c.height}, &stride);
    ASSERT_NE(image, nullptr);
    EXPECT_EQ(stride, c.stride);
    // Writing the padding too shows that all of stride times height belongs to the block.
    std::memset(image, 1, (size_t)stride * c.height);
    vekiFree(image);
  }
  vekiFree(nullptr);
}

TEST(Allocate, KnowsTheSizeOfEveryPixel) {
  // 64 pixels make a multiple of 64 bytes whatever their size, so no rounding hides a wrong pixel
  // size.
  const auto expectStride = [](auto allocate, int pixelSize) {
    int32_t stride = 0;
    vekiFree(allocate({64, 2}, &stride));
    EXPECT_EQ(stride, 64 * pixelSize);
  };
#define EXPECT_STRIDES(type, size)                                                                         \
  expectStride(vekiMalloc_##type##_C1, size), expectStride(vekiMalloc_##type##_C2, 2 * size);              \
  expectStride(vekiMalloc_##type##_C3, 3 * size), expectStride(vekiMalloc_##type##_C4, 4 * size);          \
  expectStride(vekiMalloc_##type##_AC4, 4 * size);
  EXPECT_STRIDES(8u, 1) EXPECT_STRIDES(16u, 2) EXPECT_STRIDES(16s, 2) EXPECT_STRIDES(32s, 4)
  EXPECT_STRIDES(32f, 4) EXPECT_STRIDES(32sc, 8) EXPECT_STRIDES(32fc, 8)
}

TEST(Allocate, RefusesWhatIsEmptyOrDoesNotFit) {
  EXPECT_EQ(vekiMalloc_8u_C1({1, 1}, nullptr), nullptr);
  // Pixels have 32 bytes here: 2^26 of them make a stride of 2^31, one more than int32_t holds,
  // and the last size makes 2^34 + 32, which would wrap to 32 in 32 bits.
  const VekImageSize sizes[] = {{0, 5}, {5, 0}, {-1, 1}, {INT32_MAX, 1}, {1 << 27, 2}, {1 << 26, 1 << 26},
                                {(1 << 29) + 1, 1 << 30}};
  for (const VekImageSize size : sizes) {
    int32_t stride = 7;
    EXPECT_EQ(vekiMalloc_32fc_C4(size, &stride), nullptr);
    // Failure also replaces the caller's stride by 0.
    EXPECT_EQ(stride, 0);
  }
}

TEST(Version, NamesTheBuild) {
  const VekVersionRecord* const version = vekiGetLibVersion();
  EXPECT_EQ(version, vekiGetLibVersion());
  EXPECT_EQ(version->major, 9);
  EXPECT_EQ(version->minor, 0);
  EXPECT_EQ(version->update, 1);
  EXPECT_EQ(version->revision, 49101);
  EXPECT_EQ(std::memcmp(version->cpuTag, "q5\0\0", 4), 0);
}

}  // namespace
