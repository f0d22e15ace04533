/*
 * Checks the conversions between packed bits and grey pixels, in both directions, against loops
 * that handle one bit at a time. For each shape the bits start at another offset within their
 * first byte. Bits become one of two grey values; grey pixels above a threshold become ones, and
 * the bits around them must survive.
 */
#include "kit/exceptions.h"
#include "kit/mapped.h"
#include "vek/convert.h"

namespace {

using kit::anyValue;

template <class T>
using BitsToGrey = VekStatus(VEK_CALL*)(const uint8_t*, int32_t, int32_t, T*, int32_t, VekImageSize, T, T);
template <class T>
using GreyToBits = VekStatus(VEK_CALL*)(const T*, int32_t, uint8_t*, int32_t, int32_t, VekImageSize, T);

// The lowest bit of a byte is its leftmost pixel: x = 10 is bit 2 of byte 1.
bool bit(const kit::Picture<uint8_t>& bits, int x, int y) { return bits(x / 8, y) >> x % 8 & 1; }

template <class T>
void expectBitPlanes(BitsToGrey<T> toGrey, GreyToBits<T> toBits) {
  std::mt19937 generator(1);
  int offset = 0;
  for (const kit::Shape& shape : kit::shapes()) {
    // As 5 and 24 have no common factor, the offsets 5, 10, 15, 20, 1 and so on repeat only after
    // 24 shapes, and many exceed 7.
    offset = (offset + 5) % 24;
    kit::Shape plane = shape;
    // Counts the bytes that a row touches: 4 pixels from bit 5 on need (5 + 4 + 7) / 8 = 2.
    plane.width = (offset % 8 + shape.width + 7) / 8;

    const auto bits = kit::Picture<uint8_t>::random(plane, 1, 1);
    auto grey = kit::Picture<T>::random(shape, 1, 2), expectedGrey = grey;
    const T zero = anyValue<T>(generator), one = anyValue<T>(generator);
    EXPECT_EQ(toGrey(bits.data(), bits.stride(), offset, grey.data(), grey.stride(), shape.size(), zero, one),
              vekStatusOk);
    // Only the offset within a byte counts: 13 starts at bit 5 of the first byte, not of the
    // second.
    expectedGrey.forEach([&](int x, int y, int, T& value) { value = bit(bits, offset % 8 + x, y) ? one : zero; });
    ASSERT_EQ(grey, expectedGrey) << shape << ", offset " << offset;

    // The grey picture holds just two values by now, so it is filled anew for the way back.
    grey.forEach([&](int, int, int, T& value) { value = anyValue<T>(generator); });
    // Taking the threshold from the picture makes at least one pixel equal to it, which must give
    // a 0.
    const T threshold = grey(shape.width / 2, 0);
    // Starts from the random bits, so a changed bit before or after the row's pixels is noticed.
    auto written = bits, expected = bits;
    EXPECT_EQ(toBits(grey.data(), grey.stride(), written.data(), written.stride(), offset, shape.size(), threshold),
              vekStatusOk);
    for (int y = 0; y < shape.height; ++y)
      for (int x = 0; x < shape.width; ++x) {
        const int at = offset % 8 + x, mask = 1 << at % 8, old = expected(at / 8, y);
        expected.set(at / 8, y, 0, (uint8_t)(grey(x, y) > threshold ? old | mask : old & ~mask));
      }
    ASSERT_EQ(written, expected) << shape << ", offset " << offset;
  }
  uint8_t byte = 0;
  T pixel = 0;
  EXPECT_EQ(toGrey(nullptr, 0, -1, &pixel, 0, {0, 0}, 0, 0), vekStatusNullPointer);
  // A negative offset is an invalid size, but here the step is reported before it.
  EXPECT_EQ(toGrey(&byte, 1, -1, &pixel, 0, {1, 1}, 0, 0), vekStatusInvalidStep);
  EXPECT_EQ(toGrey(&byte, 1, -1, &pixel, 1, {1, 1}, 0, 0), vekStatusInvalidSize);
  // In this direction the size is reported before the step of 0.
  EXPECT_EQ(toBits(&pixel, 0, &byte, 1, -1, {1, 0}, 0), vekStatusInvalidSize);
  EXPECT_EQ(toBits(&pixel, 1, &byte, 1, -1, {1, 1}, 0), vekStatusInvalidSize);
}

TEST(BitPlanes, ToGreyValuesAndBack) {
  const kit::MaskedExceptions masked;
  expectBitPlanes<uint8_t>(vekiBinToGray_1u8u_C1R, vekiGrayToBin_8u1u_C1R);
  expectBitPlanes<uint16_t>(vekiBinToGray_1u16u_C1R, vekiGrayToBin_16u1u_C1R);
  expectBitPlanes<int16_t>(vekiBinToGray_1u16s_C1R, vekiGrayToBin_16s1u_C1R);
  expectBitPlanes<float>(vekiBinToGray_1u32f_C1R, vekiGrayToBin_32f1u_C1R);
}

}  // namespace
