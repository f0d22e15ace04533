/*
 * Checks the volume filter, in its forms for one block of memory and for separate planes, against
 * a direct convolution in 64-bit integers. The expected voxel comes from the exact sum, which is
 * then divided in the same manner as the filter does it, because a quotient and a product with the
 * reciprocal can round differently. Flat volumes with chosen coefficients then probe the limits:
 * sums beyond 32 bits, partial sums beyond what doubles hold exactly, and halves. The last test
 * pins the order of the argument checks and that refused calls leave their outputs alone.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "volume/volumes.h"

namespace {

using kit::CallerMemory;
using kit::GuardedMemory;
using Volume = kit::TestVolume<int16_t>;

struct Case {
  VekVolumeSize size, kernelSize;
  // May lie outside the kernel, as {5, -3, 1} does for one of 2 x 2 x 2.
  VekVolumePoint anchor;
  int32_t divisor, largest;  // coefficient
};

std::vector<int32_t> randomKernel(const Case& c) {
  std::vector<int32_t> kernel(c.kernelSize.width * c.kernelSize.height * c.kernelSize.depth);
  // The fixed seed gives a case the same kernel in each run.
  std::mt19937 generator(7);
  for (int32_t& k : kernel) k = (int32_t)(generator() % (2u * c.largest + 1)) - c.largest;
  return kernel;
}

// Kernels of 3 and 5 voxels each way, and others on long rows, multiply by the reciprocal; the rest divide.
int16_t divided(int64_t sum, const Case& c, bool hasLargeCoefficients) {
  const auto [w, h, d] = c.kernelSize;
  const bool isCube = w == h && h == d && (w == 3 || w == 5);
  // Dividing by a power of two just shifts the exponent, so the exact quotient is expected here
  // whichever way the filter takes.
  const bool isPower = c.divisor > 0 && (c.divisor & (c.divisor - 1)) == 0;
  const bool divides = !isCube && (c.size.width < 16 || hasLargeCoefficients || std::min({w, h, d}) < 3);
  // The reciprocal of 27 is already rounded as a float, and so is a sum of more than 24 bits, so
  // the product can fall on the other side of a half than the quotient. The expected value has to
  // make the same errors.
  const double quotient = isPower || divides ? (double)sum / (float)c.divisor : (float)sum * (1.0f / (float)c.divisor);
  // Clamping comes first, since a quotient outside 16 bits can't be converted; nearbyint then
  // sends halves to the even neighbour.
  return (int16_t)std::nearbyint(std::clamp(quotient, -32768.0, 32767.0));
}

// Exactly as large as the query reports, so that the filter has to make do with what it asked for.
CallerMemory workFor(const Case& c) {
  int32_t bytes = 0;
  EXPECT_EQ(vekrFilterGetBufSize(c.size, c.kernelSize, 1, &bytes), vekStatusOk);
  return CallerMemory(bytes);
}

TEST(VolumeFilter, ConvolvesAndReadsNoMoreThanTheKernelReaches) {
  const Case cases[] = {
      {{16, 3, 2}, {3, 3, 3}, {1, 1, 1}, 27, 40},     {{15, 3, 2}, {3, 3, 3}, {1, 1, 1}, 27, 40},
      {{75, 2, 2}, {5, 5, 5}, {2, 2, 2}, -125, 100},  {{7, 2, 2}, {5, 5, 5}, {0, 4, 2}, 64, 100},
      {{137, 2, 2}, {3, 4, 5}, {1, 1, 1}, 100, 50},   {{73, 2, 2}, {4, 3, 3}, {0, 0, 0}, 8, 50},
      {{33, 2, 3}, {1, 1, 1}, {0, 0, 0}, 1, 1},       {{33, 2, 2}, {1, 2, 9}, {0, 0, 0}, 14, 30},
      {{20, 2, 2}, {2, 1, 3}, {1, 0, 2}, 1000, 9999}, {{20, 2, 2}, {3, 3, 3}, {1, 1, 1}, 1 << 20, 70000},
      {{1, 1, 1}, {2, 2, 2}, {5, -3, 1}, 3, 10},      {{24, 2, 2}, {4, 4, 4}, {1, 1, 1}, 1 << 30, 2000000000},
      // Sums that need more than 32 bits: of many rows, of each row, and beside the fewest voxels.
      {{75, 2, 2}, {7, 5, 3}, {1, 1, 1}, 90000, 9000},     {{16, 2, 2}, {5, 5, 5}, {2, 2, 2}, 1 << 16, 1500},
      {{41, 2, 2}, {5, 3, 2}, {1, 1, 1}, 3000001, 3000000}, {{12, 2, 2}, {8, 1, 2}, {3, 0, 1}, 70001, 32767},
      {{6, 2, 2}, {6, 2, 3}, {0, 1, 1}, 100000, 30000},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(testing::Message() << c.size.width << " wide, kernel " << c.kernelSize.width << " x "
                                    << c.kernelSize.height << " x " << c.kernelSize.depth << ", by " << c.divisor);
    const auto [kw, kh, kd] = c.kernelSize;
    const auto kernel = randomKernel(c);
    const CallerMemory work = workFor(c);
    for (const auto edge : {GuardedMemory::endsAtGuard, GuardedMemory::beginsAtGuard}) {
      // Just the voxels that the kernel reaches: 16 wide with a kernel of 3 takes 18. With the
      // guard once behind and once before them, reading too far on either side is caught.
      const auto src = Volume::random({c.size.width + kw - 1, c.size.height + kh - 1, c.size.depth + kd - 1}, 1, 7,
                                      edge);
      auto dst = Volume::random(c.size, 2, 5), planes = dst, expected = dst;
      expected.forEach([&](int x, int y, int z, int16_t& value) {
        // This is a convolution, so the kernel runs backwards: its first coefficient meets the
        // farthest voxel, at x + kw - 1. One product of a coefficient near 2000000000 is already
        // past 32 bits.
        int64_t sum = 0;
        for (int l = 0; l < kd; ++l)
          for (int j = 0; j < kh; ++j)
            for (int i = 0; i < kw; ++i)
              sum += (int64_t)kernel[(l * kh + j) * kw + i] * src(x + kw - 1 - i, y + kh - 1 - j, z + kd - 1 - l);
        // Goes by the bound of the case, not by the coefficients that were drawn.
        value = divided(sum, c, c.largest > 32766);
      });

      // Where the source pointer has to lie so that the kernel's reach begins at voxel 0: with 3
      // voxels and anchor 1, one voxel in. With 2 voxels and anchor 5 it is -4, outside the
      // volume, so the address is worked out in integers, where pointer arithmetic would be
      // undefined.
      const int left = kw - 1 - c.anchor.x, top = kh - 1 - c.anchor.y, before = kd - 1 - c.anchor.z;
      const auto first = reinterpret_cast<const int16_t*>(reinterpret_cast<uintptr_t>(src.data()) + 2 * left +
                                                          top * src.stride() + before * src.planeStride());
      EXPECT_EQ(vekrFilter_16s_C1V(first, src.stride(), src.planeStride(), dst.data(), dst.stride(), dst.planeStride(),
                                   c.size, kernel.data(), c.kernelSize, c.anchor, c.divisor, work.begin()),
                vekStatusOk);
      ASSERT_EQ(dst, expected);

      // The planes get the same offset within each one, while the offset along z moves the start
      // of the list. It stays inside the list, as the anchors of these cases lie within the
      // kernel's depth.
      std::vector<const int16_t*> rows;
      for (int z = 0; z < src.size().depth; ++z)
        rows.push_back(reinterpret_cast<const int16_t*>(reinterpret_cast<uintptr_t>(src.planes()[z]) + 2 * left +
                                                        top * src.stride()));
      EXPECT_EQ(vekrFilter_16s_C1PV(rows.data() + before, src.stride(), planes.planes(), planes.stride(), c.size,
                                    kernel.data(), c.kernelSize, c.anchor, c.divisor, work.begin()),
                vekStatusOk);
      ASSERT_EQ(planes, expected);
    }
  }
}

// One voxel of a flat volume.
int16_t filterFlat(int16_t voxel, int32_t width, VekVolumeSize kernelSize, const std::vector<int32_t>& kernel,
                   int32_t divisor) {
  // Only the sizes matter here, as the case is used for nothing but the buffer.
  const Case c = {{width, 1, 1}, kernelSize, {}, divisor, 0};
  const CallerMemory work = workFor(c);
  Volume src({width + kernelSize.width - 1, kernelSize.height, kernelSize.depth}), dst(c.size);
  src.forEach([&](int, int, int, int16_t& value) { value = voxel; });
  // With the anchor at the kernel's last voxel, the reach begins at the source pointer itself, and
  // no offset is needed.
  const VekVolumePoint anchor = {kernelSize.width - 1, kernelSize.height - 1, kernelSize.depth - 1};
  EXPECT_EQ(vekrFilter_16s_C1V(src.data(), src.stride(), src.planeStride(), dst.data(), dst.stride(), dst.planeStride(),
                               c.size, kernel.data(), kernelSize, anchor, divisor, work.begin()),
            vekStatusOk);
  // The last voxel, so that in long rows it is the end of the row that gets tested.
  return dst(width - 1, 0, 0);
}
int16_t filterFlat(int16_t voxel, int32_t width, VekVolumeSize size, int32_t coefficient, int32_t divisor) {
  return filterFlat(voxel, width, size, std::vector<int32_t>(size.width * size.height * size.depth, coefficient),
                    divisor);
}

TEST(VolumeFilter, SumsBeyond32BitsDontWrap) {
  // A short row and a long one, as the filter may treat them differently. The first sum is 27 *
  // 3000 * 32767 = 2654127000, beyond 2147483647; divided by 81000 it is 32767 again.
  for (const int width : {8, 40}) {
    EXPECT_EQ(filterFlat(32767, width, {3, 3, 3}, 3000, 81000), 32767);
    EXPECT_EQ(filterFlat(32767, width, {3, 3, 3}, 3640, 98280), 32767);
    EXPECT_EQ(filterFlat(-32768, width, {4, 4, 4}, 1 << 20, 1 << 26), -32768);
    EXPECT_EQ(filterFlat(-32768, width, {4, 4, 4}, 1024, 1 << 16), -32768);  // the sum just has 32 bits
    // With the sign turned, the sum is 2^31, one more than 32 bits hold, and the quotient 32768 is
    // clamped.
    EXPECT_EQ(filterFlat(-32768, width, {4, 4, 4}, -1024, 1 << 16), 32767);
    EXPECT_EQ(filterFlat(32767, width, {3, 3, 3}, 3640, -1), -32768);  // the quotient has no 32 bits either
  }
}

TEST(VolumeFilter, SumsBeyondDoublesAreExact) {
  // The first half of the coefficients cancels the second but for the last one, which is 1 less,
  // so they add up to -1 and the result is 32765. On the way, the sum of one half is near 2^54,
  // while doubles hold each integer only up to 2^53.
  std::vector<int32_t> kernel(8 * 8 * 8, 2147483647);
  std::fill_n(kernel.begin(), kernel.size() / 2, -2147483647);
  --kernel.back();
  for (const int width : {7, 40}) EXPECT_EQ(filterFlat(-32765, width, {8, 8, 8}, kernel, 1), 32765);
}

TEST(VolumeFilter, HalvesGoToEven) {
  // The quotients are 0.5, 1.5, -0.5 and -1.5, which become 0, 2, 0 and -2.
  for (const int width : {8, 40})
    for (const int sum : {2, 6, -2, -6})
      EXPECT_EQ(filterFlat((int16_t)sum, width, {1, 1, 1}, 1, 4), std::nearbyint(sum / 4.0)) << sum;
}

TEST(VolumeFilter, ChecksInOrder) {
  int32_t bytes = -1;
  EXPECT_EQ(vekrFilterGetBufSize({100, 1, 1}, {3, 3, 3}, 1, &bytes), vekStatusOk);
  EXPECT_EQ(bytes, 1088);
  EXPECT_EQ(vekrFilterGetBufSize({0, 1, 1}, {3, 3, 3}, 1, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekrFilterGetBufSize({0, 1, 1}, {3, 3, 3}, 3, &bytes), vekStatusInvalidSize);
  EXPECT_EQ(vekrFilterGetBufSize({1, 1, 1}, {3, 3, 3}, 3, &bytes), vekStatusUnsupportedChannelCount);
  // The product of these sides overflows even 64 bits; it must be refused, not wrapped to a small
  // size.
  EXPECT_EQ(vekrFilterGetBufSize({1, 1, 1}, {2000000000, 2000000000, 2000000000}, 1, &bytes), vekStatusInvalidSize);
  EXPECT_EQ(bytes, 1088);

  const int16_t src[8] = {};
  int16_t dst[8] = {1};
  const int32_t one = 1;
  uint8_t work[1024];
  // The first call below is wrong in all four arguments. The others show that the kernel is
  // checked before the width, and the buffer after both width and divisor.
  const auto run = [&](const int32_t* kernel, int32_t width, int32_t divisor, uint8_t* buffer) {
    return vekrFilter_16s_C1V(src, 16, 16, dst, 16, 16, {width, 1, 1}, kernel, {1, 1, 1}, {}, divisor, buffer);
  };
  EXPECT_EQ(run(nullptr, 0, 0, nullptr), vekStatusNullPointer);
  EXPECT_EQ(run(&one, 0, 1, nullptr), vekStatusInvalidSize);
  EXPECT_EQ(run(&one, 8, 0, nullptr), vekStatusInvalidSize);
  EXPECT_EQ(run(&one, 8, 1, nullptr), vekStatusNullPointer);
  // The first plane is there and the second is missing. Filtering the first would write 0 over the
  // 1 in dst, so the last check proves that the planes are looked at before work begins.
  const int16_t* const planes[2] = {src, nullptr};
  int16_t* const to[2] = {dst, dst};
  EXPECT_EQ(vekrFilter_16s_C1PV(planes, 16, to, 16, {8, 1, 2}, &one, {1, 1, 1}, {}, 1, work), vekStatusNullPointer);
  EXPECT_EQ(dst[0], 1);
}

}  // namespace
