// Images of one bit per pixel, to and from grey values.
#include "frame/exports.h"
#include "frame/lane_moves.h"
#include "vek/convert.h"

namespace vek {
namespace {

// Turns packed bits into one of two values per pixel, and values into bits that tell which of them
// exceed a threshold. Both directions pass their arguments through one check, then walk each row
// with eachByte, which hands over the ragged ends pixel by pixel and the rest eight at a time.
// Pixels go from a byte's lowest bit up. The bit offset counts modulo 8 from the start of each
// row.
Check checkBitPlane(Image<const void> src, Image<const void> dst, VekImageSize roi, int32_t bitOffset) {
  Check check = Check().pointers(src.data, dst.data).size(roi).strides(src.stride, dst.stride);
  // A negative offset would leave a remainder that eachByte takes for a start at bit 0.
  return check.require(bitOffset >= 0, vekStatusInvalidSize);
}

// A row's `width` pixels from bit `offset` on: single(i, byte, bit) for those that share a byte with others' bits or
// end in the middle of one, eight(i, byte) for each whole byte; i is the first pixel's index.
void eachByte(int offset, int width, auto single, auto eight) {
  int i = 0, byte = 0;
  // With offset 3 and width 20, bits 3 to 7 of byte 0 are pixels 0 to 4, byte 1 is 5 to 12, and 13
  // to 19 are left for the last loop.
  if (offset > 0) {
    for (int bit = offset; bit < 8 && i < width; ++bit) single(i++, 0, bit);
    byte = 1;
  }
  for (; i + 8 <= width; i += 8) eight(i, byte++);
  // If the last pixel ends a byte, nothing is left here and the byte after it is not touched.
  for (int bit = 0; i < width; ++bit) single(i++, byte, bit);
}

template <class T>
VekStatus toGrey(Image<const uint8_t> src, int32_t bitOffset, Image<T> dst, VekImageSize roi, T zeroValue, T oneValue) {
  using Bits = UnsignedOf<T>;
  if (Check check = checkBitPlane(src, dst, roi, bitOffset)) return check;
  // Chosen as bit patterns, so a float value arrives unchanged.
  const auto ones = broadcast<8>(std::bit_cast<Bits>(oneValue)), zeros = broadcast<8>(std::bit_cast<Bits>(zeroValue));
  static constexpr Bits bits[] = {1, 2, 4, 8, 16, 32, 64, 128};
  const auto bitOfLane = load<8>(bits);
  for (int32_t y = 0; y < roi.height; ++y) {
    const uint8_t* const from = src.row(y);
    Bits* const to = asImageOf<Bits>(dst).row(y);
    eachByte(
        bitOffset % 8, roi.width,
        [=](int i, int byte, int bit) {
          storeOne(to + i, std::bit_cast<Bits>(from[byte] >> bit & 1 ? oneValue : zeroValue));
        },
        [=](int i, int byte) {
          // Each lane keeps its own bit of the byte: 5 leaves 1 in lane 0 and 4 in lane 2, which
          // take oneValue, and 0 in the others.
          const auto set = (broadcast<8>((Bits)from[byte]) & bitOfLane) == bitOfLane;
          store(to + i, select(set, ones, zeros));
        });
  }
  return vekStatusOk;
}

// A pixel equal to the threshold gives 0, and so does a NaN.
template <class T>
VekStatus toBits(Image<const T> src, Image<uint8_t> dst, int32_t bitOffset, VekImageSize roi, T threshold) {
  if (Check check = checkBitPlane(src, dst, roi, bitOffset)) return check;
  for (int32_t y = 0; y < roi.height; ++y) {
    const T* const from = src.row(y);
    uint8_t* const to = dst.row(y);
    eachByte(
        bitOffset % 8, roi.width,
        [=](int i, int byte, int bit) {
          // The byte's other bits may belong to pixels outside the roi, so they are put back as
          // they were.
          to[byte] = (uint8_t)((to[byte] & ~(1 << bit)) | (loadOne(from + i) > threshold) << bit);
        },
        [=](int i, int byte) {
          to[byte] = (uint8_t)laneBits(load<8>(from + i) > threshold);
        });
  }
  return vekStatusOk;
}

}  // namespace
}  // namespace vek

using namespace vek;

#define BIT_PLANE(type)                                                                                       \
  VEK_EXPORT vekiBinToGray_1u##type##_C1R(const uint8_t* src, int32_t srcStride, int32_t srcBitOffset,        \
                                          Element##type* dst, int32_t dstStride, VekImageSize roi,            \
                                          Element##type zeroValue, Element##type oneValue) {                  \
    return toGrey<Element##type>({src, srcStride}, srcBitOffset, {dst, dstStride}, roi, zeroValue, oneValue); \
  }                                                                                                           \
  VEK_EXPORT vekiGrayToBin_##type##1u_C1R(const Element##type* src, int32_t srcStride, uint8_t* dst,          \
                                          int32_t dstStride, int32_t dstBitOffset, VekImageSize roi,          \
                                          Element##type threshold) {                                          \
    return toBits<Element##type>({src, srcStride}, {dst, dstStride}, dstBitOffset, roi, threshold);           \
  }
BIT_PLANE(8u)
BIT_PLANE(16u)
BIT_PLANE(16s)
BIT_PLANE(32f)
