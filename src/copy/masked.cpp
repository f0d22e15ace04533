#include <cstring>
#include <utility>

#include "frame/exports.h"
#include "frame/lane_moves.h"
#include "vek/copy.h"
#include "vek/set.h"

// Pixels are taken sixteen at a time: their mask fills one register, and they as many as a pixel has bytes.

namespace vek {

namespace {

constexpr int block = 16;

// For each byte of sixteen pixels the pixel that it belongs to, and so its byte of the mask; -1 for alpha, which no
// mask selects.
template <size_t pixelSize, size_t written>
struct Owners {
  alignas(16) int8_t pixel[pixelSize][block];

  constexpr Owners() : pixel{} {
    for (size_t i = 0; i < pixelSize * block; ++i)
      pixel[i / block][i % block] = i % pixelSize < written ? i / pixelSize : -1;
  }
};

// The mask of a block as one of the bytes in its j-th register.
template <size_t pixelSize, size_t written>
VEK_INLINE Mask<uint8_t, block> ofBytes(const Mask<uint8_t, block>& mask, size_t j) {
  static constexpr Owners<pixelSize, written> owners;
  if constexpr (pixelSize == 1) {
    return mask;
  } else if constexpr (pixelSize == 2) {
    const auto twice = joined(bitsAs<uint8_t>(mask), mask);
    return {(Vector<int8_t>)(j == 0 ? twice.lo : twice.hi).v};
  } else {
    return shuffleBytes(mask, loadAligned<block>(owners.pixel[j]).v);
  }
}

// Copies the selected ones of n pixels. The source moves on by `srcStep` bytes a pixel, or by 0 where sixteen pixels
// serve for all.
template <size_t pixelSize, size_t written>
VEK_INLINE void copySelected(const uint8_t* src, size_t srcStep, uint8_t* dst, const uint8_t* mask, size_t n) {
  if (n < block) {
    for (size_t i = 0; i < n; ++i)
      if (mask[i] != 0) std::memcpy(dst + i * pixelSize, src + i * srcStep, written);
    return;
  }
  // From pixel i on, the blocks with these numbers, which are 0 and up.
  const auto copyBlocks = [=]<size_t... b>(size_t i, std::index_sequence<b...>) __attribute__((always_inline)) {
    const Mask<uint8_t, block> unselected[] = {load<block>(mask + i + b * block) == 0 ...};
    const auto allAre = [&](uint32_t bits) { return (... && (laneBits(unselected[b]) == bits)); };
    if (allAre(0xFFFF)) return;
    // Here, not in each of the two cases: all addresses would be worked out before these, and registers run out.
    const uint8_t* const from = src + i * srcStep;
    uint8_t* const to = dst + i * pixelSize;
    // result(pixels, place, k, j) for the j-th register of block k
    const auto write = [=](auto result) __attribute__((always_inline)) {
      const auto writeBlock = [=](size_t k) __attribute__((always_inline)) {
        VEK_UNROLL for (size_t j = 0; j < pixelSize; ++j) {
          uint8_t* const place = to + (k * pixelSize + j) * block;
          store(place, result(load<block>(from + k * block * srcStep + j * block), place, k, j));
        }
      };
      (writeBlock(b), ...);
    };
    if (written == pixelSize && allAre(0)) {
      write([](const auto& pixels, auto...) { return pixels; });
    } else {
      write([&](const auto& pixels, const uint8_t* place, size_t k, size_t j) __attribute__((always_inline)) {
        const auto old = load<block>(place);
        // Without an alpha, nothing need be inverted.
        if constexpr (written == pixelSize) return select(ofBytes<pixelSize, written>(unselected[k], j), old, pixels);
        else return select(ofBytes<pixelSize, written>(~unselected[k], j), pixels, old);
      });
    }
  };
  // Fewer than four registers are done too soon to go by themselves.
  constexpr size_t together = (pixelSize + 3) / pixelSize;
  size_t i = 0;
  if constexpr (together > 1)
    for (; i + together * block < n; i += together * block) copyBlocks(i, std::make_index_sequence<together>());
  // The last block may overlap the one before it: copying a pixel twice does no harm.
  for (; i + block < n; i += block) copyBlocks(i, std::index_sequence<0>());
  copyBlocks(n - block, std::index_sequence<0>());
}

template <size_t pixelSize, size_t written>
void copySelected(Image<const uint8_t> src, size_t srcStep, Image<uint8_t> dst, Image<const uint8_t> mask,
                  VekImageSize roi) {
  const ptrdiff_t width = roi.width;
  const bool joins = mask.stride == width &&
                     joinInCopy(src, width * srcStep, dst, width * pixelSize, roi.height, block * pixelSize);
  const JoinedRows rows(width, roi.height, joins);
  for (int32_t y = 0; y < rows.count; ++y)
    copySelected<pixelSize, written>(src.row(y), srcStep, dst.row(y), mask.row(y), rows.length);
}

template <class Layout, class T>
VekStatus copyMasked(Layout, Image<const T> src, Image<T> dst, VekImageSize roi, const uint8_t* mask,
                     ptrdiff_t maskStride) {
  if (Check check = Check().pointers(src.data, dst.data, mask).size(roi)) return check;
  constexpr size_t pixelSize = Layout::channels * sizeof(T), written = Layout::colours * sizeof(T);
  copySelected<pixelSize, written>(asImageOf<uint8_t>(src), pixelSize, asImageOf<uint8_t>(dst), {mask, maskStride},
                                   roi);
  return vekStatusOk;
}

template <class Layout, class T>
VekStatus setMasked(const T* value, Image<T> dst, VekImageSize roi, Image<const uint8_t> mask) {
  if (Check check = Check().pointers(value, dst.data, mask.data).size(roi)) return check;
  constexpr size_t pixelSize = Layout::channels * sizeof(T), written = Layout::colours * sizeof(T);
  uint8_t pixels[block * pixelSize] = {};
  for (size_t i = 0; i < block; ++i) std::memcpy(pixels + i * pixelSize, (const void*)value, written);
  copySelected<pixelSize, written>({pixels, 0}, 0, asImageOf<uint8_t>(dst), mask, roi);
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define COPY_MASKED(type, layout)                                                                      \
  VEK_IMAGE_TO_IMAGE(vekiCopy_##type##_##layout##MR, Element##type, Element##type, layout, copyMasked, \
                     (const uint8_t*, mask), (int32_t, maskStride))
#define SET_MASKED(type, layout)                                                                          \
  VEK_EXPORT vekiSet_##type##_##layout##MR(ConstantFor<layout, Element##type> value, Element##type* dst,  \
                                           int32_t dstStride, VekImageSize roi, const uint8_t* mask,      \
                                           int32_t maskStride) {                                          \
    return setMasked<layout>(pointerTo<Element##type>(value), {dst, dstStride}, roi, {mask, maskStride}); \
  }
#define MASKED(type, layout) COPY_MASKED(type, layout) SET_MASKED(type, layout)
VEK_LAYOUTS(MASKED, 8u)
VEK_LAYOUTS(MASKED, 16u)
VEK_LAYOUTS(MASKED, 16s)
VEK_LAYOUTS(MASKED, 32s)
VEK_LAYOUTS(MASKED, 32f)
