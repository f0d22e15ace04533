#include <nmmintrin.h>

#include <cstring>

#include "frame/exports.h"
#include "frame/lanes.h"
#include "vek/copy.h"
#include "vek/set.h"

// Pixels are taken sixteen at a time: their mask fills one register, and they as many as a pixel has bytes.

namespace vek {

namespace {

constexpr size_t block = 16;

// For each byte of sixteen pixels the pixel that it belongs to, and so its byte of the mask; 0x80 for alpha, which no
// mask selects.
template <size_t pixelSize, size_t written>
struct Owners {
  alignas(16) uint8_t pixel[pixelSize][registerSize];

  constexpr Owners() : pixel{} {
    for (size_t i = 0; i < pixelSize * registerSize; ++i)
      pixel[i / registerSize][i % registerSize] = i % pixelSize < written ? i / pixelSize : 0x80;
  }
};

// Copies the selected ones of n pixels. The source moves on by `srcStep` bytes a pixel, or by 0 where sixteen pixels
// serve for all.
template <size_t pixelSize, size_t written>
void copySelected(const uint8_t* src, size_t srcStep, uint8_t* dst, const uint8_t* mask, size_t n) {
  static constexpr Owners<pixelSize, written> owners;
  if (n < block) {
    for (size_t i = 0; i < n; ++i)
      if (mask[i] != 0) std::memcpy(dst + i * pixelSize, src + i * srcStep, written);
    return;
  }
  const auto copyBlock = [=](size_t i) {
    const __m128i unselected = _mm_cmpeq_epi8(readRegister(mask + i), _mm_setzero_si128());
    const int bits = _mm_movemask_epi8(unselected);
    if (bits == 0xFFFF) return;
    const __m128i selected = _mm_xor_si128(unselected, _mm_set1_epi8(-1));
    const uint8_t* const from = src + i * srcStep;
    uint8_t* const to = dst + i * pixelSize;
    if (written == pixelSize && bits == 0) {
      VEK_UNROLL for (size_t j = 0; j < pixelSize; ++j)
        writeRegister(to + j * registerSize, readRegister(from + j * registerSize));
      return;
    }
    VEK_UNROLL for (size_t j = 0; j < pixelSize; ++j) {
      uint8_t* const place = to + j * registerSize;
      const __m128i take = pixelSize == 1 ? selected : _mm_shuffle_epi8(selected, readRegister(owners.pixel[j]));
      writeRegister(place, _mm_blendv_epi8(readRegister(place), readRegister(from + j * registerSize), take));
    }
  };
  // The last block may overlap the one before it: copying a pixel twice does no harm.
  for (size_t i = 0; i + block < n; i += block) copyBlock(i);
  copyBlock(n - block);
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
