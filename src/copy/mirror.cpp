/*
 * Flips images top to bottom, left to right or both ways, and one-channel images about a diagonal
 * too. mirrorImage sends the diagonals to mirrorDiagonally, which transposes, and the rest to
 * mirror. That writes the rows to a destination turned upside down, reverses them, or does both;
 * where source and destination are the same image, it leaves the work to mirrorInPlace, which
 * exchanges pixels in pairs. The arguments are checked before a pixel is written.
 */
#include <algorithm>

#include "copy/pixels.h"
#include "copy/transpose.h"
#include "frame/exports.h"
#include "vek/mirror.h"

namespace vek {

namespace {

// The whole pixels at the beginning of a register, in reverse order at its end; the bytes before them are of no use.
template <int Size>
VEK_INLINE __m128i reversePixels(__m128i pixels) {
  // With pixels of 3 bytes, 5 fit and 1 byte is unused: byte 0 of the result is filler, bytes 1 to
  // 3 take source bytes 12 to 14, and bytes 13 to 15 take source bytes 0 to 2.
  constexpr int count = 16 / Size, unused = 16 - count * Size;
  static constexpr auto order = [] {
    struct { alignas(16) int8_t bytes[16]; } order{};
    for (int i = unused; i < 16; ++i)
      order.bytes[i] = (int8_t)((count - 1 - (i - unused) / Size) * Size + (i - unused) % Size);
    return order;
  }();
  return _mm_shuffle_epi8(pixels, _mm_load_si128((const __m128i*)order.bytes));
}

// Writes a row from its end to its beginning: each store's unused bytes are overwritten by the next.
template <class Pixels>
void reverseRow(const uint8_t* from, uint8_t* to, size_t count) {
  // 7 pixels of 3 bytes: the first store covers bytes 5 to 20, with byte 5 unused, and the 2
  // pixels left go to bytes 0 to 5. Where a store has unused bytes, 16 is no multiple of the size,
  // so pixels are always left to cover them. The two rows must not overlap.
  constexpr int size = Pixels::size, perStore = 16 / size;
#pragma GCC unroll 4
  for (; count * size >= 16; count -= perStore, from += perStore * size)
    Pixels::store(to + count * size - 16, reversePixels<size>(readRegister(from)));
  if (count == 0) return;
  alignas(16) uint8_t rest[16] = {};
  copyBytes(from, rest, count * size);
  _mm_store_si128((__m128i*)rest, reversePixels<size>(_mm_load_si128((const __m128i*)rest)));
  Pixels::copy(rest + 16 - count * size, to, count);
}

// The same past the caches, by way of pieces that stay in the first. They end where cache lines do.
template <class Pixels>
void streamReversedRow(const uint8_t* from, uint8_t* to, size_t count) {
  constexpr size_t size = Pixels::size, piece = 1536 / size;
  alignas(64) uint8_t reversed[piece * size];
  for (size_t n; count > 0; count -= n, from += n * size) {
    // The odd piece comes first, at the row's end, so that the others begin at multiples of 1536
    // bytes. 1000 pixels of 4 bytes go as 232, 384 and 384, to offsets 3072, 1536 and 0.
    n = (count - 1) % piece + 1;
    reverseRow<Pixels>(from, reversed, n);
    streamBytes(reversed, to + (count - n) * size, n * size);
  }
}

// Pixel i of `a` and pixel i of `b`, counted from its end where reversed, change places.
template <class Pixels, bool reversed>
void exchange(uint8_t* a, uint8_t* b, size_t count) {
  constexpr size_t size = Pixels::size, piece = 1536 / size;
  constexpr auto move = reversed ? reverseRow<Pixels> : Pixels::copy;
  alignas(16) uint8_t held[piece * size];
  for (size_t done = 0; done < count;) {
    const size_t n = std::min(piece, count - done);
    uint8_t* const left = a + done * size;
    done += n;
    uint8_t* const right = b + (reversed ? count - done : done - n) * size;
    // The left piece has to be saved before the right one is written over it. `held` takes whole
    // pixels, but `move` may leave alpha alone, and then each alpha stays where it was. `a` and
    // `b` must not overlap.
    copyBytes(left, held, n * size);
    move(right, left, n);
    move(held, right, n);
  }
}

Check checkAxis(Check check, VekImageSize roi, VekFlipAxis axis) {
  // An image one pixel wide can only be flipped top to bottom, and one of a single row only left
  // to right.
  return check.size(roi)
      .require(axis == vekFlipTopBottom || axis == vekFlipLeftRight || axis == vekFlipBoth, vekStatusBadAxis)
      .require(axis == vekFlipLeftRight || roi.height > 1, vekStatusInvalidSize)
      .require(axis == vekFlipTopBottom || roi.width > 1, vekStatusInvalidSize);
}

template <class Pixels>
VekStatus mirrorInPlace(Image<void> image, VekImageSize roi, VekFlipAxis axis) {
  if (Check check = checkAxis(Check().pointers(image.data), roi, axis)) return check;
  const auto row = [=](int32_t y) { return static_cast<uint8_t*>(image.row(y)); };
  // Of 7 pixels, 0 to 2 change places with 4 to 6, and pixel 3 stays.
  const size_t width = roi.width, half = width / 2;
  const auto reverse = [=](uint8_t* row) { exchange<Pixels, true>(row, row + (width - half) * Pixels::size, half); };

  if (axis == vekFlipLeftRight) {
    for (int32_t y = 0; y < roi.height; ++y) reverse(row(y));
    return vekStatusOk;
  }
  const auto exchangeRows = axis == vekFlipBoth ? exchange<Pixels, true> : exchange<Pixels, false>;
  // Of 5 rows, 0 and 4 change places, then 1 and 3. Row 2 has no partner, so a flip both ways must
  // still reverse it by itself.
  for (int32_t y = 0; y < roi.height / 2; ++y) exchangeRows(row(y), row(roi.height - 1 - y), width);
  if (axis == vekFlipBoth && roi.height % 2 == 1) reverse(row(roi.height / 2));
  return vekStatusOk;
}

template <class Pixels>
VekStatus mirror(Image<const void> src, Image<void> dst, VekImageSize roi, VekFlipAxis axis) {
  // reverseRow writes the end of a row before it has read it, so one image cannot be both its
  // source and its destination.
  if (src.data == dst.data && src.stride == dst.stride) return mirrorInPlace<Pixels>(dst, roi, axis);
  if (Check check = checkAxis(Check().pointers(src.data, dst.data), roi, axis)) return check;
  const Image<void> target = axis == vekFlipLeftRight ? dst : upsideDown(dst, roi.height);
  if (axis == vekFlipTopBottom) {
    Pixels::copyImage(src, target, roi);
  } else {
    // Streaming pays for whole lines, and not for three channels.
    const bool wholeLines =
        Pixels::whole && 16 % Pixels::size == 0 && (uintptr_t)dst.data % 64 == 0 && dst.stride % 64 == 0;
    // The cast comes first so that the product is not worked out in 32 bits.
    const bool streaming = wholeLines && streamsCopy((size_t)roi.width * roi.height * Pixels::size);
    const auto reverse = streaming ? streamReversedRow<Pixels> : reverseRow<Pixels>;
    for (int32_t y = 0; y < roi.height; ++y)
      reverse(static_cast<const uint8_t*>(src.row(y)), static_cast<uint8_t*>(target.row(y)), roi.width);
    // Streamed stores are weakly ordered; the fence puts them before whatever the caller stores
    // next.
    if (streaming) _mm_sfence();
  }
  return vekStatusOk;
}

// Whether any row of one image shares a byte with a row of the other. The rows of each lie one after the other.
bool overlap(Image<const void> a, VekImageSize aSize, Image<const void> b, VekImageSize bSize, int32_t pixelSize) {
  const int64_t aLength = (int64_t)aSize.width * pixelSize, bLength = (int64_t)bSize.width * pixelSize;
  const int64_t first = (int64_t)(uintptr_t)b.data, aFirst = (int64_t)(uintptr_t)a.data;
  if (first + (int64_t)(bSize.height - 1) * b.stride + bLength <= aFirst) return false;
  if (aFirst + (int64_t)(aSize.height - 1) * a.stride + aLength <= first) return false;
  for (int32_t y = 0; y < aSize.height; ++y) {
    // Rows of one image may lie in the gaps of the other, so each row is compared. If b's rows are
    // 4 bytes long, 10 apart and begin at 0, then for `begin` 14 the row is (14 - 4) / 10 + 1 = 2,
    // as row 1 ends just at 14.
    const int64_t begin = aFirst + (int64_t)y * a.stride, end = begin + aLength;
    // The first row of b that ends behind `begin`.
    const int64_t row = first + bLength > begin ? 0 : (begin - first - bLength) / b.stride + 1;
    if (row < bSize.height && first + row * b.stride < end) return true;
  }
  return false;
}

// The size is the destination's.
VekStatus mirrorDiagonally(Image<const void> src, Image<void> dst, VekImageSize size, VekFlipAxis axis,
                           int32_t pixelSize) {
  const VekImageSize srcSize = {size.height, size.width};
  if (Check check = Check()
                        .pointers(src.data, dst.data)
                        .strides(src.stride, dst.stride)
                        .require(src.stride % pixelSize == 0 && dst.stride % pixelSize == 0, vekStatusInvalidStep)
                        .size(size))
    return check;
  if (overlap(src, srcSize, dst, size, pixelSize)) return vekStatusCombinationNotImplemented;
  // With both images upside down, the transpose takes the source's bottom right pixel to the
  // destination's top left. This has to follow the overlap test, which counts on later rows lying
  // higher in memory.
  if (axis == vekFlipAntiDiagonal) {
    src = upsideDown(src, srcSize.height);
    dst = upsideDown(dst, size.height);
  }
  transposeImage(src, dst, srcSize, pixelSize);
  return vekStatusOk;
}

template <class Layout, class T>
VekStatus mirrorImage(Layout, Image<const T> src, Image<T> dst, VekImageSize roi, VekFlipAxis axis) {
  // For more channels a diagonal goes on to mirror, where checkAxis refuses it.
  if (Layout::channels == 1 && (axis == vekFlipMainDiagonal || axis == vekFlipAntiDiagonal))
    return mirrorDiagonally(src, dst, roi, axis, sizeof(T));
  return mirror<PixelsOf<Layout, T>>(src, dst, roi, axis);
}

}  // namespace

}  // namespace vek

using namespace vek;

// The in-place functions go straight to mirrorInPlace, so they refuse diagonals for one channel
// too.
#define MIRROR(type, layout)                                                                                 \
  VEK_IMAGE_TO_IMAGE(vekiMirror_##type##_##layout##R, Element##type, Element##type, layout, mirrorImage,     \
                     (VekFlipAxis, flipAxis))                                                                \
  VEK_EXPORT vekiMirror_##type##_##layout##IR(Element##type* srcDst, int32_t srcDstStride, VekImageSize roi, \
                                              VekFlipAxis flipAxis) {                                        \
    return mirrorInPlace<PixelsOf<layout, Element##type>>({srcDst, srcDstStride}, roi, flipAxis);            \
  }
VEK_LAYOUTS(MIRROR, 8u)
VEK_LAYOUTS(MIRROR, 16u)
VEK_LAYOUTS(MIRROR, 16s)
VEK_LAYOUTS(MIRROR, 32s)
VEK_LAYOUTS(MIRROR, 32f)
