/*
 * Compares functions that find the extremes of image blocks with results worked out pixel by
 * pixel. The general path hands on a typed function pointer, builds a random source, finds each
 * block's extremes in nested loops and then calls the function with one or both block outputs
 * present. Outputs begin with random contents and are compared as whole pictures, so an output
 * that was not asked for must stay as it was. Further tests pin the results for a NaN, for zeros
 * of both signs and for refused arguments.
 */
#include <algorithm>
#include <cmath>

#include "kit/exceptions.h"
#include "kit/picture.h"
#include "vek/minmax.h"

namespace {

using kit::GuardedMemory;

template <class T>
using BlockMinMax = VekStatus(VEK_CALL*)(const T*, int32_t, VekImageSize, T*, int32_t, T*, int32_t, VekImageSize, T*,
                                         T*);

// Each call passes a pointer of another type, so f has to be generic. The cast fixes T, which
// expectExtremes then deduces from its first argument.
template <class F>
void forEachType(F f) {
  f((BlockMinMax<uint8_t>)vekiBlockMinMax_8u_C1R);
  f((BlockMinMax<uint16_t>)vekiBlockMinMax_16u_C1R);
  f((BlockMinMax<int16_t>)vekiBlockMinMax_16s_C1R);
  f((BlockMinMax<float>)vekiBlockMinMax_32f_C1R);
}

template <class T>
void expectExtremes(BlockMinMax<T> run, const kit::Shape& shape, VekImageSize block) {
  SCOPED_TRACE(testing::Message() << shape << ", blocks of " << block.width << " x " << block.height);
  const auto src = kit::Picture<T>::random(shape, 1, 1);
  // Rounds up without adding the two sizes first, which would overflow for a block of INT32_MAX:
  // 17 pixels in blocks of 16 give 16 / 16 + 1 = 2, and 3100 in blocks of INT32_MAX give 0 + 1 =
  // 1.
  const kit::Shape blocks = {(shape.width - 1) / block.width + 1, (shape.height - 1) / block.height + 1, shape.gap,
                             shape.edge};
  const auto oldSmallest = kit::Picture<T>::random(blocks, 1, 2), oldLargest = kit::Picture<T>::random(blocks, 1, 3);
  auto expectedSmallest = oldSmallest, expectedLargest = oldLargest;
  T overallMin = src(0, 0), overallMax = src(0, 0);
  for (int row = 0; row < blocks.height; ++row)
    for (int column = 0; column < blocks.width; ++column) {
      const int left = column * block.width, top = row * block.height;
      T low = src(left, top), high = low;
      // Blocks at the right and bottom are cut off at the picture's edge. A block of INT32_MAX
      // starts at 0 only, so the sum with top cannot overflow.
      for (int y = top; y < std::min(top + block.height, shape.height); ++y)
        for (int x = left; x < std::min(left + block.width, shape.width); ++x) {
          low = std::min(low, src(x, y));
          high = std::max(high, src(x, y));
        }
      expectedSmallest.set(column, row, 0, low);
      expectedLargest.set(column, row, 0, high);
      overallMin = std::min(overallMin, low);
      overallMax = std::max(overallMax, high);
    }

  for (const bool wantsMin : {false, true})
    for (const bool wantsMax : {false, true}) {
      // Without either output the functions report a null pointer, see Checks.
      if (!wantsMin && !wantsMax) continue;
      const auto smallest = oldSmallest, largest = oldLargest;
      T globalMin = 0, globalMax = 0;
      // An absent output comes with a stride of -1, which must not be refused. The overall
      // extremes are asked for every time.
      EXPECT_EQ(run(src.data(), src.stride(), shape.size(), wantsMin ? smallest.data() : nullptr,
                    wantsMin ? smallest.stride() : -1, wantsMax ? largest.data() : nullptr,
                    wantsMax ? largest.stride() : -1, block, &globalMin, &globalMax), vekStatusOk);
      ASSERT_EQ(smallest, wantsMin ? expectedSmallest : oldSmallest);
      ASSERT_EQ(largest, wantsMax ? expectedLargest : oldLargest);
      ASSERT_EQ(globalMin, overallMin);
      ASSERT_EQ(globalMax, overallMax);
    }
}

TEST(BlockMinMax, FindsTheExtremesOfEachBlockAndOfAll) {
  forEachType([](auto run) {
    int i = 0;
    for (const int width : {1, 5, 16, 17, 33, 100})
      for (const int height : {1, 3, 16, 17})
        for (const VekImageSize block : {VekImageSize{1, 1}, {2, 2}, {16, 16}, {16, 8}, {3, 5}, {17, 1}, {40, 2},
                                         {70, 1}, {1000, 1000}}) {
          // Nine blocks per size is an odd number, so a block meets the other edge at the next
          // size: {1, 1} has i = 1, then 10. A tenth block would tie each one to a single edge.
          const auto edge = ++i % 2 ? GuardedMemory::endsAtGuard : GuardedMemory::beginsAtGuard;
          expectExtremes(run, {width, height, i % 3, edge}, block);
        }
    for (const VekImageSize block : {VekImageSize{700, 2}, {1024, 3}, {1500, 1}, {INT32_MAX, INT32_MAX}, {1, 4}})
      expectExtremes(run, {3100, 4, 0, GuardedMemory::endsAtGuard}, block);
  });
}

TEST(BlockMinMax, PassesOverFloatsThatAreNoNumbers) {
  const kit::MaskedExceptions masked;
  constexpr int width = 70, height = 6;
  for (const VekImageSize block : {VekImageSize{1, 1}, {2, 3}, {16, 1}, {7, 4}, {width, height}})
    for (int bad = 0; bad < width * height; ++bad) {
      float src[width * height], low[width * height], high[width * height], least, most;
      // Since 7 and 31 share no factor, the values run through 0 to 30 in every 31 pixels. Both
      // extremes thus occur many times among the 420 pixels, and one NaN cannot remove them.
      for (int i = 0; i < width * height; ++i) src[i] = i == bad ? NAN : (float)(i * 7 % 31);
      EXPECT_EQ(vekiBlockMinMax_32f_C1R(src, width * 4, {width, height}, low, width * 4, high, width * 4, block, &least,
                                        &most), vekStatusOk);
      EXPECT_EQ(least, 0);
      EXPECT_EQ(most, 30);
      // The corner of the block that holds the NaN: for bad = 100 and blocks of 7 x 4, pixel (30,
      // 1) gives column 28 and row 0.
      const int column = bad % width / block.width * block.width, row = bad / width / block.height * block.height;
      // These remain where the NaN fills a 1 x 1 block, and are the results expected there.
      float expectedLow = INFINITY, expectedHigh = -INFINITY;
      for (int y = row; y < std::min(row + block.height, height); ++y)
        for (int x = column; x < std::min(column + block.width, width); ++x) {
          if (y * width + x == bad) continue;
          expectedLow = std::min(expectedLow, src[y * width + x]);
          expectedHigh = std::max(expectedHigh, src[y * width + x]);
        }
      // The outputs keep a stride of `width` floats however few blocks there are.
      const int i = row / block.height * width + column / block.width;
      ASSERT_EQ(low[i], expectedLow) << bad;
      ASSERT_EQ(high[i], expectedHigh) << bad;
    }
}

TEST(BlockMinMax, KeepsTheLastOfTwoZerosInARow) {
  for (const VekImageSize block : {VekImageSize{2, 1}, {3, 1}, {4, 1}, {6, 1}, {40, 1}, {1500, 1}})
    for (const float zero : {0.0f, -0.0f}) {
      constexpr int width = 1500;
      std::vector<float> src(width, 5), low(width);
      // Both zeros lie in the first block, with the one under test behind its opposite.
      src[0] = -zero, src[block.width / 2] = zero;
      float least;
      EXPECT_EQ(vekiBlockMinMax_32f_C1R(src.data(), width * 4, {width, 1}, low.data(), width * 4, nullptr, 0, block,
                                        &least, nullptr), vekStatusOk);
      // The two zeros compare equal, so only the sign bit tells them apart.
      EXPECT_EQ(std::signbit(low[0]), std::signbit(zero)) << block.width;
      EXPECT_EQ(std::signbit(least), std::signbit(zero)) << block.width;
    }
}

TEST(BlockMinMax, Checks) {
  uint16_t src[8] = {}, low[4] = {9, 9}, high[4] = {9, 9}, global = 9;
  const auto run = [&](const uint16_t* from, VekImageSize roi, int32_t stride, uint16_t* low, int32_t lowStride,
                       uint16_t* high, int32_t highStride, VekImageSize block) {
    return vekiBlockMinMax_16u_C1R(from, stride, roi, low, lowStride, high, highStride, block, &global, &global);
  };
  EXPECT_EQ(run(nullptr, {0, 1}, 0, low, 0, high, 0, {0, 0}), vekStatusNullPointer);
  EXPECT_EQ(run(src, {0, 1}, 0, nullptr, 0, nullptr, 0, {0, 0}), vekStatusNullPointer);
  EXPECT_EQ(run(src, {0, 1}, 0, low, 0, high, 0, {2, 1}), vekStatusInvalidSize);
  EXPECT_EQ(run(src, {4, 1}, 0, low, 0, high, 0, {0, 1}), vekStatusInvalidSize);
  EXPECT_EQ(run(src, {4, 2}, 7, low, 4, high, 4, {2, 1}), vekStatusInvalidStep);
  // Three pixels in blocks of two make two results, or 4 bytes a row, so a stride of 3 is too
  // short.
  EXPECT_EQ(run(src, {3, 2}, 8, low, 3, high, 4, {2, 1}), vekStatusInvalidStep);
  EXPECT_EQ(run(src, {4, 2}, 8, low, 4, high, 3, {2, 1}), vekStatusInvalidStep);
  // This row takes 4294967294 bytes, which 32 bits with a sign cannot hold.
  EXPECT_EQ(run(src, {INT32_MAX, 1}, INT32_MAX, low, 4, high, 4, {INT32_MAX, 1}), vekStatusInvalidStep);
  // Three nines: no refused call has written anything.
  EXPECT_EQ(low[0] + high[0] + global, 27);
  EXPECT_EQ(run(src, {4, 2}, 8, low, 4, high, 4, {2, 1}), vekStatusOk);
}

}  // namespace
