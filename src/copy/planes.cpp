#include <nmmintrin.h>

#include <cstring>

#include "frame/exports.h"
#include "frame/lane_moves.h"
#include "vek/copy.h"

// Pixels and planes meet in blocks of 16 bytes of each plane. A block is four groups of pixels with four bytes of every
// channel: a shuffle brings a group's channels together, and a transposition of 4-byte words does the rest.

namespace vek {

namespace {

constexpr size_t channelBytes = 4;

// Where the bytes of a group stand, among pixels and with the channels one after the other.
template <size_t elementSize, int channels>
struct GroupOrder {
  alignas(16) uint8_t together[16], apart[16];

  constexpr GroupOrder() : together{}, apart{} {
    for (size_t i = 0; i < registerSize; ++i) together[i] = apart[i] = 0x80;  // gives a zero byte
    for (size_t c = 0; c < channels; ++c)
      for (size_t k = 0; k < channelBytes; ++k) {
        const size_t amongPixels = (k / elementSize * channels + c) * elementSize + k % elementSize;
        together[c * channelBytes + k] = amongPixels;
        apart[amongPixels] = c * channelBytes + k;
      }
  }
};

// A row as pixels and as planes, in bytes.
template <size_t elementSize, int channels, class Pixels, class Plane>
struct Row {
  static constexpr size_t group = channels * channelBytes, block = registerSize / elementSize;
  static constexpr GroupOrder<elementSize, channels> order{};

  Pixels* pixels;
  Plane* planes[channels];

  // The last group of a block is read and written as the block's last 16 bytes, so that nothing beyond is touched.
  VEK_INLINE void splitBlock(size_t i) const {
    Pixels* const from = pixels + i * channels * elementSize;
    __m128i x[4] = {readRegister(from), readRegister(from + group), readRegister(from + 2 * group),
                    _mm_srli_si128(readRegister(from + 4 * group - registerSize), registerSize - group)};
    VEK_UNROLL for (__m128i& pixels : x) pixels = _mm_shuffle_epi8(pixels, readRegister(order.together));
    transpose(x);
    VEK_UNROLL for (int c = 0; c < channels; ++c) writeRegister(planes[c] + i * elementSize, x[c]);
  }
  VEK_INLINE void mergeBlock(size_t i) const {
    Pixels* const to = pixels + i * channels * elementSize;
    __m128i x[4];
    VEK_UNROLL for (int c = 0; c < 4; ++c) x[c] = readRegister(planes[c % channels] + i * elementSize);
    transpose(x);
    VEK_UNROLL for (__m128i& pixels : x) pixels = _mm_shuffle_epi8(pixels, readRegister(order.apart));
    VEK_UNROLL for (int g = 0; g < 3; ++g) writeRegister(to + g * group, x[g]);
    const __m128i before = _mm_slli_si128(x[2], registerSize - group);
    writeRegister(to + 4 * group - registerSize, _mm_alignr_epi8(x[3], before, group));
  }

  VEK_INLINE void copyBlock(size_t i) const {
    if constexpr (std::is_const_v<Pixels>) splitBlock(i);
    else mergeBlock(i);
  }
  VEK_INLINE void copyPixel(size_t i) const {
    VEK_UNROLL for (int c = 0; c < channels; ++c) {
      Pixels* const inPixel = pixels + (i * channels + c) * elementSize;
      Plane* const inPlane = planes[c] + i * elementSize;
      if constexpr (std::is_const_v<Pixels>) std::memcpy(inPlane, inPixel, elementSize);
      else std::memcpy(inPixel, inPlane, elementSize);
    }
  }
};

template <class Row>
void copyRow(Row row, size_t n) {
  if (n < Row::block) {
    for (size_t i = 0; i < n; ++i) row.copyPixel(i);
    return;
  }
  for (size_t i = 0; i + Row::block < n; i += Row::block) row.copyBlock(i);
  row.copyBlock(n - Row::block);
}

// Splits pixels where they are constant, and merges constant planes.
template <size_t elementSize, int channels, class Pixels, class Plane>
void copyPlanes(Image<Pixels> pixels, const Image<Plane> (&planes)[channels], VekImageSize roi) {
  const ptrdiff_t planeRow = roi.width * elementSize;
  const JoinedRows rows(roi.width, roi.height, planes[0].stride == planeRow && pixels.stride == planeRow * channels);
  for (int32_t y = 0; y < rows.count; ++y) {
    Row<elementSize, channels, Pixels, Plane> row{pixels.row(y), {}};
    VEK_UNROLL for (int c = 0; c < channels; ++c) row.planes[c] = planes[c].row(y);
    copyRow(row, rows.length);
  }
}

template <int channels, class P, class Q>
VekStatus copy(P* pixels, int32_t pixelStride, Q* const* planes, int32_t planeStride, VekImageSize roi) {
  if (Check check = Check().pointers(pixels, planes).planes(planes, channels).size(roi)) return check;
  using Pixels = std::conditional_t<std::is_const_v<P>, const uint8_t, uint8_t>;
  using Plane = std::conditional_t<std::is_const_v<Q>, const uint8_t, uint8_t>;
  Image<Plane> images[channels];
  for (int c = 0; c < channels; ++c) images[c] = {reinterpret_cast<Plane*>(planes[c]), planeStride};
  copyPlanes<sizeof(P), channels, Pixels, Plane>({reinterpret_cast<Pixels*>(pixels), pixelStride}, images, roi);
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define COPY_PLANES(type, n)                                                                                         \
  VEK_EXPORT vekiCopy_##type##_C##n##P##n##R(const Element##type* src, int32_t srcStride, Element##type* const* dst, \
                                             int32_t dstStride, VekImageSize roi) {                                  \
    return copy<n>(src, srcStride, dst, dstStride, roi);                                                             \
  }                                                                                                                  \
  VEK_EXPORT vekiCopy_##type##_P##n##C##n##R(const Element##type* const* src, int32_t srcStride, Element##type* dst, \
                                             int32_t dstStride, VekImageSize roi) {                                  \
    return copy<n>(dst, dstStride, src, srcStride, roi);                                                             \
  }
#define COPY_PLANES_ALL(type) COPY_PLANES(type, 3) COPY_PLANES(type, 4)
COPY_PLANES_ALL(8u)
COPY_PLANES_ALL(16u)
COPY_PLANES_ALL(16s)
COPY_PLANES_ALL(32s)
COPY_PLANES_ALL(32f)
