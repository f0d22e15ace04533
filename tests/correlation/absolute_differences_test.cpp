/*
 * Slides a template over an image and compares the library's sums of absolute differences with
 * sums added up here pixel by pixel. Overloads of sumDifferences give the four element types one
 * name, so that templates can call them. Integer sums are scaled down by a power of two, rounded
 * and limited to int32_t; float sums are not. Further tests go beyond 32 bits, watch the precision
 * of long float sums and pin the order of the argument checks, with overlapping memory among them.
 */
#include <cmath>
#include <limits>

#include "kit/picture.h"
#include "vek/convolution.h"

namespace {

using kit::GuardedMemory;
using kit::Picture;

// The last parameter has no name because the float function takes no scale; it keeps the signature
// equal to the integer overloads below.
VekStatus sumDifferences(const Picture<float>& image, const Picture<float>& tpl, float* dst, int32_t stride,
                         int32_t) {
  return vekiSAD_32f_C1R(image.data(), image.stride(), image.shape().size(), tpl.data(), tpl.stride(),
                         tpl.shape().size(), dst, stride, vekShapeValid, nullptr);
}
#define DIFFERENCES(T, name)                                                                                        \
  VekStatus sumDifferences(const Picture<T>& image, const Picture<T>& tpl, int32_t* dst, int32_t stride,         \
                           int32_t scaleShift) {                                                                    \
    return name(image.data(), image.stride(), image.shape().size(), tpl.data(), tpl.stride(),                 \
                tpl.shape().size(), dst, stride, vekShapeValid, scaleShift, nullptr);                            \
  }
DIFFERENCES(uint8_t, vekiSAD_8u32s_C1RSfs)
DIFFERENCES(uint16_t, vekiSAD_16u32s_C1RSfs)
DIFFERENCES(int16_t, vekiSAD_16s32s_C1RSfs)

template <class T>
void expectDifferences(kit::Shape imageShape, kit::Shape tplShape, int32_t scaleShift) {
  // Strides must be multiples of the element size, so the gap is rounded down: 7 becomes 4 for
  // float and 6 for uint16_t.
  imageShape.gap = imageShape.gap / (int)sizeof(T) * (int)sizeof(T);
  using D = std::conditional_t<std::is_same_v<T, float>, float, int32_t>;
  const auto image = Picture<T>::random(imageShape, 1, 1), tpl = Picture<T>::random(tplShape, 1, 2);
  auto dst = Picture<D>::random({imageShape.width - tplShape.width + 1, imageShape.height - tplShape.height + 1,
                                 8, imageShape.edge}, 1, 3), expected = dst;
  ASSERT_EQ(sumDifferences(image, tpl, dst.data(), dst.stride(), scaleShift), vekStatusOk);
  expected.forEach([&](int x, int y, int, D& value) {
    using Sum = std::conditional_t<std::is_same_v<T, float>, float, double>;
    // volatile stores each partial sum in its own type, so a float sum cannot gain precision in a
    // wider register. Integer types add in double, where sums of this size are exact.
    volatile Sum sum = 0;
    for (int j = 0; j < tplShape.height; ++j)
      for (int i = 0; i < tplShape.width; ++i)
        sum = sum + std::abs((Sum)image(x + i, y + j) - (Sum)tpl(i, j));
    // A shift of 32 acts like 0 and 33 like 1. In the default rounding mode rint takes halves to
    // the even neighbour: 5 shifted by 1 is 2.5 and becomes 2, 7 is 3.5 and becomes 4.
    if constexpr (std::is_same_v<T, float>) value = sum;
    else value = (int32_t)std::min(std::rint(std::ldexp(sum, -(scaleShift % 32))), (double)INT32_MAX);
  });
  ASSERT_EQ(dst, expected) << sizeof(T) << "-byte pixels, " << imageShape << ", with " << tplShape.width << " x "
                           << tplShape.height << ", scaled by " << scaleShift;
}

TEST(AbsoluteDifferences, SumsUnderEveryWindow) {
  int i = 0;
  for (const kit::Shape& shape : kit::shapes()) {
    const int widths[] = {1, 2, 3, 4, 7, 8, 13, 70};
    // Capped by the image, so at least one sum remains. With 8 widths, 3 heights and 5 shifts in
    // turn, a combination comes back only after 120 shapes.
    const kit::Shape tpl = {std::min(shape.width, widths[i % 8]), std::min(shape.height, 1 + i % 3), 0,
                               GuardedMemory::endsAtGuard};
    const int32_t scaleShifts[] = {0, 1, 4, 32, 33};
    expectDifferences<uint8_t>(shape, tpl, scaleShifts[i % 5]);
    expectDifferences<uint16_t>(shape, tpl, scaleShifts[i % 5]);
    expectDifferences<int16_t>(shape, tpl, scaleShifts[i % 5]);
    expectDifferences<float>(shape, tpl, 0);
    ++i;
  }
  expectDifferences<uint8_t>({1100, 2, 0, GuardedMemory::endsAtGuard}, {80, 2, 0, GuardedMemory::endsAtGuard}, 3);
}

// More pixels than 2 to the power of 32 has room for. Rows begin one pixel after the other, and share their memory.
template <class T>
void expectLargeSum(int width, int height, int difference, int32_t scaleShift) {
  // The negative gap makes the stride one element, so width + height - 1 elements back the whole
  // picture: 529 for 300 x 230. Sharing them works because all pixels of a picture hold the same
  // value.
  const kit::Shape shape = {width, height, (1 - width) * (int)sizeof(T), GuardedMemory::endsAtGuard};
  const Picture<T> image(shape, 1), tpl(shape, 1);
  constexpr T smallest = std::numeric_limits<T>::min();
  for (int i = 0; i < width + height - 1; ++i)
    image.data()[i] = (T)(smallest + difference), tpl.data()[i] = smallest;
  const Picture<int32_t> sum({1, 1, 0, GuardedMemory::endsAtGuard}, 1);
  ASSERT_EQ(sumDifferences(image, tpl, sum.data(), 4, scaleShift), vekStatusOk);
  const double expected = (double)difference * width * height;
  EXPECT_EQ(sum(0, 0), std::min(std::rint(std::ldexp(expected, -scaleShift)), (double)INT32_MAX));
}

TEST(AbsoluteDifferences, NeverWraps) {
  for (const int32_t scaleShift : {0, 1, 16}) {
    // 65535 * 69000 = 4521915000 is more than 2 to the power of 32. Shifts 0 and 1 end at
    // INT32_MAX, and shift 16 gives 68998.95, so 68999.
    expectLargeSum<uint16_t>(300, 230, 65535, scaleShift);
    expectLargeSum<int16_t>(300, 230, 65535, scaleShift);
    expectLargeSum<uint16_t>(300, 230, 1, scaleShift);
  }
  // Halves above and below an even number.
  expectLargeSum<uint16_t>(384, 256, 65535, 16);
  // The call above comes to 98302.5 and must give 98302; this one comes to 163837.5 and must give
  // 163838.
  expectLargeSum<uint16_t>(640, 256, 65535, 16);
  expectLargeSum<uint8_t>(4300, 4000, 255, 16);
}

TEST(AbsoluteDifferences, OfFloatsDoNotStandStill) {
  const kit::Shape shape = {300, 300, 0, GuardedMemory::endsAtGuard};
  Picture<float> image(shape, 1), tpl(shape, 1);
  image.forEach([](int, int, int, float& value) { value = 0.1f; });
  tpl.forEach([](int, int, int, float& value) { value = 0.7f; });
  float sum = 0;
  ASSERT_EQ(sumDifferences(image, tpl, &sum, 4, 0), vekStatusOk);
  // 90000 pixels of 0.6 make 54000. A single running float total moves in steps of 1/256 near the
  // end, so each 0.6 would count as 154/256, about 0.26 percent too much, where the tolerance is
  // 0.01 percent.
  EXPECT_NEAR(sum / 54000, 1, 1e-4);
}

// A caller may let floating-point exceptions trap: the numbers of an earlier call must not come into the sums.
TEST(AbsoluteDifferences, RaiseNoExceptionsOfTheirOwn) {
  const float zero = 0, large[] = {3e38f, 3e38f, 3e38f, 3e38f, 3e38f, 3e38f}, small[] = {1, 2};
  float dst[6];
  vekiSAD_32f_C1R(large, 24, {6, 1}, &zero, 4, {1, 1}, dst, 24, vekShapeValid, nullptr);
  // The sum is |1 - 1| + |2 - 2| = 0. Two leftovers of 3e38 would add up to more than a float can
  // hold.
  vekiSAD_32f_C1R(small, 8, {2, 1}, small, 8, {2, 1}, dst, 4, vekShapeValid, nullptr);
  EXPECT_EQ(dst[0], 0);
}

TEST(AbsoluteDifferences, RefusesWhatItCannotSum) {
  int32_t size = -1;
  EXPECT_EQ(vekiSADGetBufferSize({3, 3}, {0, 3}, 0, 3, 0, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiSADGetBufferSize({3, 3}, {0, 3}, 0, 3, 0, &size), vekStatusInvalidSize);
  EXPECT_EQ(vekiSADGetBufferSize({3, 3}, {9, 3}, vekElement64f, 3, 0, &size), vekStatusUnsupportedDataType);
  EXPECT_EQ(vekiSADGetBufferSize({3, 3}, {9, 3}, vekElement8u, 3, vekShapeValid, &size),
            vekStatusCombinationNotImplemented);
  EXPECT_EQ(vekiSADGetBufferSize({3, 3}, {9, 3}, vekElement8u, 1, 0, &size), vekStatusCombinationNotImplemented);
  EXPECT_EQ(size, -1);
  EXPECT_EQ(vekiSADGetBufferSize({3, 3}, {9, 3}, vekElement8u, 1, vekShapeValid, &size), vekStatusOk);
  EXPECT_EQ(size, 0);

  alignas(4) uint8_t memory[200] = {};
  const auto run = [&](const void* image, int32_t stride, VekImageSize tpl, void* dst, int32_t dstStride,
                       VekAlgorithmMode mode, int32_t scaleShift) {
    return vekiSAD_16u32s_C1RSfs((const uint16_t*)image, stride, {4, 4}, (const uint16_t*)(memory + 48), 8, tpl,
                                 (int32_t*)dst, dstStride, mode, scaleShift, nullptr);
  };
  uint8_t* const dst = memory + 100;
  // Later faults remain in each call, so the status shows which check comes first: pointers,
  // strides, size, then mode and overlap, and last the shift of -1.
  EXPECT_EQ(run(nullptr, 7, {0, 1}, memory, 6, 0, -1), vekStatusNullPointer);
  EXPECT_EQ(run(memory, 7, {0, 1}, memory, 16, 0, -1), vekStatusInvalidStep);
  EXPECT_EQ(run(memory, 8, {0, 1}, memory, 6, 0, -1), vekStatusInvalidStep);
  EXPECT_EQ(run(memory, 8, {0, 1}, memory, 16, 0, -1), vekStatusInvalidSize);
  EXPECT_EQ(run(memory, 8, {2, 2}, memory, 16, 0, -1), vekStatusCombinationNotImplemented);
  // Over the image, over the template, and around the template.
  EXPECT_EQ(run(memory, 8, {2, 2}, memory + 28, 16, vekShapeValid, -1), vekStatusCombinationNotImplemented);
  EXPECT_EQ(run(memory, 8, {2, 2}, memory + 48, 16, vekShapeValid, -1), vekStatusCombinationNotImplemented);
  EXPECT_EQ(run(dst + 40, 8, {1, 1}, memory + 36, 16, vekShapeValid, -1), vekStatusCombinationNotImplemented);
  // Each corner of four sums alone on a corner of the image.
  const struct { int start, stride; } corners[] = {{130, 40}, {96, 80}, {10, 120}, {16, 80}};
  // The image takes bytes 100 to 131. Start 130 puts the first of the four sums on its last pixel,
  // and start 96 puts the second on its first two, bytes 100 to 103.
  for (const auto& c : corners)
    EXPECT_EQ(run(memory + 100, 8, {3, 3}, memory + c.start, c.stride, vekShapeValid, 0),
              vekStatusCombinationNotImplemented) << c.start;
  // A single sum, on the last pixel of a row or behind it.
  for (int row = 0; row < 48; row += 12) {
    // Image rows use 8 of their 12 bytes. A sum at 6 covers bytes 6 to 9 and hits the last pixel;
    // at 8 it just fills the gap and is allowed.
    EXPECT_EQ(run(memory, 12, {4, 4}, memory + row + 6, 4, vekShapeValid, 0), vekStatusCombinationNotImplemented);
    EXPECT_EQ(run(memory, 12, {4, 4}, memory + row + 8, 4, vekShapeValid, 0), vekStatusOk);
  }
  EXPECT_EQ(run(memory, 8, {2, 2}, dst, 16, vekShapeValid, -1), vekStatusInvalidArgument);
  std::memset(dst, 7, 100);
  // A template larger than the image in either direction leaves no position for a sum: the call
  // succeeds and writes nothing.
  EXPECT_EQ(run(memory, 8, {2, 5}, dst, 16, vekShapeValid, 0), vekStatusOk);
  EXPECT_EQ(run(memory, 8, {5, 2}, dst, 16, vekShapeValid, 0), vekStatusOk);
  for (int i = 0; i < 100; ++i) EXPECT_EQ(dst[i], 7);
}

}  // namespace
