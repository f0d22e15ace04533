/*
 * Copies chosen channels between images whose pixels may have different numbers of channels. Each
 * exported function made by the macros at the end hands its images and a move to copy, which
 * checks them and then runs the move once for the whole area. A move is either copyEach, for one
 * run of bytes a pixel, or a PixelShuffle, which takes several pixels at once.
 */
#include "copy/copy.h"
#include "copy/shuffle.h"
#include "frame/exports.h"
#include "vek/channels.h"
#include "vek/copy.h"

namespace vek {

namespace {

// The families differ in how they move pixels only.
template <class Move>
VekStatus copy(Image<const void> src, Image<void> dst, VekImageSize roi, Move move) {
  if (Check check = Check().pointers(src.data, dst.data).size(roi)) return check;
  move(src, dst, roi);
  return vekStatusOk;
}

// To pixels with alpha, which keeps its value.
template <size_t elementSize, int srcChannels>
void copyColours(Image<const void> src, Image<void> dst, VekImageSize roi) {
  // A destination pixel of four 4-byte elements fills a register by itself, so 12 of its 16 bytes
  // are copied and the alpha is not written. Smaller elements go several pixels to a register,
  // with the old alpha read and written back.
  if constexpr (elementSize == 4) {
    copyEach<12, srcChannels * 4, 16>(src, dst, roi);
  } else {
    constexpr int32_t colours[] = {0, 1, 2, oldValue};
    PixelShuffle(elementSize, srcChannels, 4, colours).apply(src, dst, roi);
  }
}

template <size_t elementSize>
void dropAlpha(Image<const void> src, Image<void> dst, VekImageSize roi) {
  constexpr int32_t colours[] = {0, 1, 2};
  PixelShuffle(elementSize, 4, 3, colours).apply(src, dst, roi);
}

template <size_t elementSize, int channels>
void extractChannel(Image<const void> src, Image<void> dst, VekImageSize roi) {
  constexpr int32_t first[] = {0};
  PixelShuffle<channels> shuffle(elementSize, channels, 1, first);
  // src points at the wanted channel, so the row may end right behind its last element: 5 pixels
  // of 3 bytes are read as 4 * 3 + 1 = 13 bytes, not 15.
  shuffle.lastPixel = elementSize;
  shuffle.apply(src, dst, roi);
}

template <int channels>
void repeatChannel(Image<const void> src, Image<void> dst, VekImageSize roi) {
  constexpr int32_t first[] = {0, 0, 0, 0};
  PixelShuffle(1, 1, channels, first).apply(src, dst, roi);
}

}  // namespace

}  // namespace vek

using namespace vek;

// The move is variadic because the commas between its template arguments split it into several
// macro arguments.
#define COPY(name, type, ...)                                                                         \
  VEK_EXPORT name(const Element##type* src, int32_t srcStride, Element##type* dst, int32_t dstStride, \
                  VekImageSize roi) {                                                                 \
    return copy({src, srcStride}, {dst, dstStride}, roi, __VA_ARGS__);                                \
  }
#define COPY_ALL(type, size)                                             \
  COPY(vekiCopy_##type##_AC4R, type, copyColours<size, 4>)               \
  COPY(vekiCopy_##type##_C3AC4R, type, copyColours<size, 3>)             \
  COPY(vekiCopy_##type##_AC4C3R, type, dropAlpha<size>)                  \
  COPY(vekiCopy_##type##_C3C1R, type, extractChannel<size, 3>)           \
  COPY(vekiCopy_##type##_C4C1R, type, extractChannel<size, 4>)           \
  COPY(vekiCopy_##type##_C3CR, type, copyEach<size, 3 * size, 3 * size>) \
  COPY(vekiCopy_##type##_C4CR, type, copyEach<size, 4 * size, 4 * size>) \
  COPY(vekiCopy_##type##_C1C3R, type, copyEach<size, size, 3 * size>)    \
  COPY(vekiCopy_##type##_C1C4R, type, copyEach<size, size, 4 * size>)
COPY_ALL(8u, 1)
COPY_ALL(16u, 2)
COPY_ALL(16s, 2)
COPY_ALL(32s, 4)
COPY_ALL(32f, 4)

COPY(vekiDup_8u_C1C3R, 8u, repeatChannel<3>)
COPY(vekiDup_8u_C1C4R, 8u, repeatChannel<4>)
