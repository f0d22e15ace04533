// Rows of pixels that are moved as bits: all that matters of a type and a layout is the pixel's size, and whether its
// alpha stays behind.
#pragma once

#include <type_traits>

#include "copy/copy.h"
#include "frame/lanes.h"
#include "frame/memory.h"
#include "frame/rows.h"

namespace vek {

template <int Size>
struct WholePixels {
  static constexpr int size = Size;
  static constexpr bool whole = true;

  VEK_INLINE static void store(uint8_t* to, __m128i pixels) { writeRegister(to, pixels); }
  static void copy(const uint8_t* from, uint8_t* to, size_t count) { copyBytes(from, to, count * Size); }
  static void copyImage(Image<const void> src, Image<void> dst, VekImageSize roi) {
    copyRows(src, dst, (size_t)roi.width * Size, roi.height);
  }
};

// Pixels of four channels of T, whose fourth is left alone in the destination.
template <class T>
struct ColoursOfPixels {
  static constexpr int size = 4 * sizeof(T);
  static constexpr bool whole = false;

  VEK_INLINE static void store(uint8_t* to, __m128i pixels) {
    storeColours((T*)to, Lanes<T, 16 / sizeof(T)>{(Vector<T>)pixels});
  }
  static void copy(const uint8_t* from, uint8_t* to, size_t count) {
    copyImage({from, 0}, {to, 0}, {(int32_t)count, 1});
  }
  static void copyImage(Image<const void> src, Image<void> dst, VekImageSize roi) {
    mapImage<AC4>(Unchanged(), roi, asImageOf<T>(dst), asImageOf<T>(src));
  }
};

template <class Layout, class T>
using PixelsOf = std::conditional_t<writesAll<Layout>, WholePixels<Layout::channels * sizeof(T)>,
                                    ColoursOfPixels<UnsignedOf<T>>>;

// The image from its last row to its first.
template <class T>
Image<T> upsideDown(Image<T> image, int32_t height) {
  return {image.row(height - 1), -image.stride};
}

}  // namespace vek
