/*
 * Splits pixels of three or four channels into planes and merges planes into pixels, with the same
 * code for both: the side whose elements are const is the one that is read. copy checks the
 * arguments and reduces the element types to one for each size. copyPlanes then joins rows without
 * gaps and decides whether to stream, and copyRow goes through each row in blocks of one register
 * a plane.
 */
#include <algorithm>
#include <iterator>

#include "frame/exports.h"
#include "frame/lane_moves.h"
#include "frame/memory.h"
#include "vek/copy.h"

namespace vek {

namespace {

// A row as pixels and as planes. What is constant is read.
template <int channels, class Pixels, class Plane>
struct Row {
  using Element = std::remove_const_t<Plane>;
  // Counted in pixels, which is also the elements of one plane in a register: 8 for 16-bit
  // elements in 16 bytes.
  static constexpr size_t block = registerSize / sizeof(Element);
  static constexpr bool splits = std::is_const_v<Pixels>;

  Pixels* pixels;
  Plane* planes[channels];

  // Moves `block` pixels from pixel i on, which are one register of each plane and `channels`
  // registers in a row of pixels. With three 8-bit channels that is 16 bytes a plane and 48 bytes
  // of pixels.
  template <bool streaming>
  VEK_INLINE void copyBlock(size_t i) const {
    constexpr auto write = streaming ? stream<Element, block> : store<Element, block>;
    Lanes<Element, block> x[channels];
    if constexpr (splits) {
      separate(pixels + i * channels, x);
      VEK_UNROLL for (int c = 0; c < channels; ++c) write(planes[c] + i, x[c]);
    } else {
      VEK_UNROLL for (int c = 0; c < channels; ++c) x[c] = load<block>(planes[c] + i);
      unite(x);
      VEK_UNROLL for (int k = 0; k < channels; ++k) write(pixels + i * channels + k * block, x[k]);
    }
  }
  VEK_INLINE void copyPixel(size_t i) const {
    VEK_UNROLL for (int c = 0; c < channels; ++c) {
      if constexpr (splits) storeOne(planes[c] + i, loadOne(pixels + i * channels + c));
      else storeOne(pixels + i * channels + c, loadOne(planes[c] + i));
    }
  }
};

// Only rows that are not streamed may be shorter than a block. A streamed row must be a whole
// number of blocks, at least one: otherwise n - block would wrap around or put the last store
// between two registers.
template <bool streaming, class Row>
void copyRow(Row row, size_t n) {
  if (!streaming && n < Row::block) {
    for (size_t i = 0; i < n; ++i) row.copyPixel(i);
    return;
  }
  // What is left ends with a whole block, which overlaps the one before it.
  size_t i = 0;
  // With blocks of 16, 40 pixels are copied from 0, 16 and 24. The loop stops short of n even
  // where the blocks fit exactly, because the last one is always done after it.
  if constexpr (std::size(row.planes) == 3) {
    for (; i + Row::block < n; i += Row::block) row.template copyBlock<streaming>(i);
    row.template copyBlock<streaming>(n - Row::block);
  } else {  // that goes through the same loop: in a copy of it, registers run out
    // The inner loop takes the blocks that fit. If pixels are left, i goes back to n - block for
    // one more round; if not, it becomes n and both loops end. For 40 pixels the blocks again
    // begin at 0, 16 and 24.
    for (; i < n; i = i < n ? n - Row::block : n)
      for (; i + Row::block <= n; i += Row::block) row.template copyBlock<streaming>(i);
  }
}

template <bool streaming, int channels, class Pixels, class Plane>
void copyEachRow(Image<Pixels> pixels, const Image<Plane> (&planes)[channels], const JoinedRows& rows) {
  for (int32_t y = 0; y < rows.count; ++y) {
    Row<channels, Pixels, Plane> row{pixels.row(y), {}};
    VEK_UNROLL for (int c = 0; c < channels; ++c) row.planes[c] = planes[c].row(y);
    copyRow<streaming>(row, rows.length);
  }
}

// Splits pixels where they are constant, and merges constant planes.
template <int channels, class Pixels, class Plane>
void copyPlanes(Image<Pixels> pixels, const Image<Plane> (&planes)[channels], VekImageSize roi) {
  const ptrdiff_t planeRow = roi.width * sizeof(Plane);
  // The planes share one stride, so the first answers for all. Rows are joined only if neither
  // side has gaps.
  const JoinedRows rows(roi.width, roi.height, planes[0].stride == planeRow && pixels.stride == planeRow * channels);
  // Only what is written has to be aligned: every plane when splitting, the pixels when merging.
  const auto isAligned = [=](const auto& image) { return hasWholeRegisters(image, planeRow); };
  if (streamsCopy((size_t)planeRow * channels * roi.height) &&
      (std::is_const_v<Pixels> ? std::all_of(planes, planes + channels, isAligned) : isAligned(pixels))) {
    copyEachRow<true>(pixels, planes, rows);
    // Orders the streamed stores before any that the caller makes afterwards.
    _mm_sfence();
  } else {
    copyEachRow<false>(pixels, planes, rows);
  }
}

template <int channels, class P, class Q>
VekStatus copy(P* pixels, int32_t pixelStride, Q* const* planes, int32_t planeStride, VekImageSize roi) {
  if (Check check = Check().pointers(pixels, planes).planes(planes, channels).size(roi)) return check;
  // Elements are only moved: types of one size share the code.
  using T = std::conditional_t<sizeof(P) == 1, uint8_t, std::conditional_t<sizeof(P) == 2, int16_t, float>>;
  // The const of Q has to survive the change of type, as Row tells the direction by it.
  decltype(asImageOf<T>(Image<Q>())) images[channels];
  for (int c = 0; c < channels; ++c) images[c] = asImageOf<T>(Image<Q>{planes[c], planeStride});
  copyPlanes(asImageOf<T>(Image<P>{pixels, pixelStride}), images, roi);
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

// Both functions pass the pixels first and the planes second, so merging hands over its
// destination before its source.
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
