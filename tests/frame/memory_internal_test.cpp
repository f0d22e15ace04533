/*
 * Checks copying, pattern fills and repetition in buffers that end at a guard, so that a byte
 * written too far is caught, and then in one very large block. The streaming variants must leave
 * the same bytes as the plain ones.
 */
#include <gtest/gtest.h>

#include <cstring>
#include <vector>

#include "frame/memory.h"
#include "kit/guarded_memory.h"

namespace {

using kit::GuardedMemory;

const size_t lengths[] = {1, 2, 3, 5, 8, 12, 15, 16, 17, 24, 31, 32, 33, 47, 48, 63, 64, 65, 80, 96, 127, 200, 4099};

TEST(Memory, CopiesEveryLengthAtEveryAddress) {
  for (const size_t length : lengths)
    for (size_t offset = 0; offset < 17; ++offset) {
      // The end stays at the guard, so a larger offset moves the beginning of dst down and leaves
      // offset spare bytes that must remain 0.
      GuardedMemory src(length, GuardedMemory::endsAtGuard), dst(length + offset, GuardedMemory::endsAtGuard);
      for (size_t i = 0; i < length; ++i) src.begin()[i] = (uint8_t)(i * 7 + 1);
      std::memset(dst.begin(), 0, dst.size());
      const auto expect = [&] {
        EXPECT_EQ(std::memcmp(dst.begin(), src.begin(), length), 0) << length;
        for (size_t i = length; i < dst.size(); ++i) ASSERT_EQ(dst.begin()[i], 0) << length;
        // Cleared again so that streamBytes cannot pass on what copyBytes wrote.
        std::memset(dst.begin(), 0, dst.size());
      };
      vek::copyBytes(src.begin(), dst.begin(), length);
      expect();
      vek::streamBytes(src.begin(), dst.begin(), length);
      expect();
    }
}

TEST(Memory, FillsAnyNumberOfElementsAtAnyAddress) {
  const uint8_t pixel[16] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16};
  for (const size_t size : {1, 2, 3, 4, 6, 8, 12, 16})
    for (const size_t count : lengths)
      for (size_t offset = 0; offset < 3; ++offset) {
        GuardedMemory dst(size * count + offset, GuardedMemory::endsAtGuard);
        for (const auto fill : {vek::fillPattern, vek::streamPattern}) {
          std::memset(dst.begin(), 0, dst.size());
          // The length is in bytes and a whole number of patterns.
          fill({pixel, size}, dst.begin(), size * count);
          for (size_t i = 0; i < dst.size(); ++i)
            ASSERT_EQ(dst.begin()[i], i < size * count ? pixel[i % size] : 0) << size << " x " << count;
        }
      }
}

TEST(Memory, RepeatsAnyNumberOfBytesAsFarAsWanted) {
  const uint8_t bytes[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24, 25};
  // The last repetition may be cut short: 3 bytes repeated to a length of 5 give 1, 2, 3, 1, 2.
  for (size_t count = 1; count <= sizeof(bytes); ++count)
    for (size_t length = count; length < 100; ++length) {
      GuardedMemory dst(length, GuardedMemory::endsAtGuard);
      vek::repeatBytes(bytes, count, dst.begin(), length);
      for (size_t i = 0; i < length; ++i) ASSERT_EQ(dst.begin()[i], bytes[i % count]) << count << ", " << length;
    }
}

// Larger than any cache, so that the streaming loops run.
TEST(Memory, LargeBlocksAreWhole) {
  const size_t size = (160 << 20) + 5;
  std::vector<uint8_t> src(size + 3), dst(size + 3);
  for (size_t i = 0; i < size; ++i) src[i + 3] = (uint8_t)(i * 2654435761u >> 24);
  // Source and destination begin 3 and 1 bytes into their vectors, so their alignments differ.
  // Bytes 0 and size + 1 of dst lie just outside the copy and must stay 0.
  vek::copyBytes(&src[3], &dst[1], size);
  EXPECT_EQ(std::memcmp(&src[3], &dst[1], size), 0);
  EXPECT_EQ(dst[0], 0);
  EXPECT_EQ(dst[size + 1], 0);
  vek::fillValues32(0x01020304, &dst[1], size / 4);
  // The low byte comes first in memory, so the value reads 4, 3, 2, 1. As size is one more than a
  // multiple of 4, the last byte is not filled.
  for (size_t i = 0; i < size / 4 * 4; ++i) ASSERT_EQ(dst[i + 1], 4 - i % 4) << i;
  EXPECT_EQ(dst[0], 0);
}

}  // namespace
