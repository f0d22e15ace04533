/*
 * Checks functions that copy, zero, set and reverse arrays with elements of 1 to 16 bytes. The
 * fills and copies run from one table, whose entries tell the element's size, its expected bytes
 * and the call, and one loop compares every byte written.
 */
#include "unexported/arrays.h"

#include <gtest/gtest.h>

#include <numeric>
#include <vector>

#include "kit/guarded_memory.h"

namespace {

using namespace vek;

TEST(Arrays, PointersAreCheckedBeforeCounts) {
  uint8_t byte = 7;
  // The count of 0 is refused as well, so this status shows that the null pointer is found first.
  EXPECT_EQ(copyVec8u(nullptr, &byte, 0), vekStatusNullPointer);
  EXPECT_EQ(copyVec8u(&byte, &byte, 0), vekStatusInvalidSize);
  EXPECT_EQ(zeroVec8u(&byte, -1), vekStatusInvalidSize);
  EXPECT_EQ(reverseVec32(nullptr, nullptr, 0), vekStatusNullPointer);
  EXPECT_EQ(byte, 7);
}

TEST(Arrays, ReverseInPlaceAndNot) {
  for (int n = 1; n < 30; ++n) {
    std::vector<uint32_t> src(n), dst(n);
    std::iota(src.begin(), src.end(), 1);
    const std::vector<uint32_t> expected(src.rbegin(), src.rend());
    // Into another array first, since the reversal in place then overwrites src.
    EXPECT_EQ(reverseVec32(src.data(), dst.data(), n), vekStatusOk);
    EXPECT_EQ(dst, expected);
    EXPECT_EQ(reverseVec32(src.data(), src.data(), n), vekStatusOk);
    EXPECT_EQ(src, expected);
  }
}

// Each fills five elements, and nothing beyond them.
TEST(Arrays, CopiesAndFills) {
  const uint8_t src[40] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20};
  // Expected bytes are in little-endian order: 0x0201 is {1, 2}, and the float pair {1, -2},
  // 0x3F800000 and 0xC0000000, ends in 128, 63 and in 192.
  const struct {
    size_t size;
    std::vector<uint8_t> element;  // none for copies
    VekStatus (*write)(const uint8_t* src, uint8_t* dst);
  } cases[] = {
      {1, {}, [](auto src, auto dst) { return copyVec8u(src, dst, 5); }},
      {2, {}, [](auto src, auto dst) { return copyVec16(src, dst, 5); }},
      {4, {}, [](auto src, auto dst) { return copyVec32(src, dst, 5); }},
      {1, {0}, [](auto, auto dst) { return zeroVec8u(dst, 5); }},
      {4, {0, 0, 0, 0}, [](auto, auto dst) { return zeroVec32(dst, 5); }},
      {8, {0, 0, 0, 0, 0, 0, 0, 0}, [](auto, auto dst) { return zeroVec32fc((Vek32fc*)dst, 5); }},
      {1, {7}, [](auto, auto dst) { return setVec8u(7, dst, 5); }},
      {2, {1, 2}, [](auto, auto dst) { return setVec16(0x0201, dst, 5); }},
      {4, {1, 2, 3, 4}, [](auto, auto dst) { return setVec32(0x04030201, dst, 5); }},
      {8, {1, 2, 3, 4, 5, 6, 7, 8}, [](auto, auto dst) { return setVec64(0x0807060504030201, dst, 5); }},
      {8, {0, 0, 128, 63, 0, 0, 0, 192}, [](auto, auto dst) { return setVec32fc({1, -2}, (Vek32fc*)dst, 5); }},
      {16, {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16}, [](auto, auto dst) -> VekStatus {
         // Takes the low half first and gives no status, so the case supplies one.
         fillValues128(0x0807060504030201, 0x100F0E0D0C0B0A09, dst, 5);
         return vekStatusOk;
       }},
  };
  for (const auto& c : cases) {
    // Exactly five elements long and ending at the guard page, so a write beyond them faults.
    const kit::GuardedMemory dst(5 * c.size, kit::GuardedMemory::endsAtGuard);
    EXPECT_EQ(c.write(src, dst.begin()), vekStatusOk);
    for (size_t i = 0; i < dst.size(); ++i)
      ASSERT_EQ(dst.begin()[i], c.element.empty() ? src[i] : c.element[i % c.size]) << &c - cases << ", " << i;
  }
}

}  // namespace
