/*
 * Puts an image into a larger one and fills the frame around it with one constant pixel, with the
 * nearest edge pixels, or with the image itself repeated like tiles. The exported functions pack
 * their sizes into a BorderGeometry, which is checked before surround, replicate or wrap writes
 * anything. These count from the inner image's first pixel, so what lies above or left of it has
 * negative coordinates. Replicate and wrap fill the rows above and below last, because they copy
 * whole finished rows, corners included.
 */
#include "copy/border.h"

#include <algorithm>

#include "copy/pixels.h"
#include "frame/exports.h"
#include "frame/lane_moves.h"
#include "vek/border.h"

namespace vek {

namespace {

// --- One pixel, over and over ---------------------------------------------------------------------------------

template <class Pixels>
class Repeated;

// Two registers prepared once serve runs of any length: one starts with a pixel's first byte, the
// other ends with a pixel's last byte.
template <int Size>
class Repeated<WholePixels<Size>> {
 public:
  // The phase of last_ puts the pixel's last byte at byte 15. For 3 bytes it is 3 - 1 - 0 = 2, and
  // (15 + 2) % 3 = 2; for 12 bytes it is 12 - 1 - 3 = 8, and (15 + 8) % 12 = 11.
  explicit Repeated(const uint8_t* pixel)
      : first_(spread<0>(readPixel<Size>(pixel))), last_(spread<Size - 1 - 15 % Size>(readPixel<Size>(pixel))) {}

  // Writes exactly count * Size bytes, and nothing for a count of 0. Shorter runs are covered by
  // one piece from the front and one from the back, which may overlap since both hold the same
  // bytes there.
  VEK_INLINE void write(uint8_t* to, size_t count) const {
    const size_t length = count * Size;
    uint8_t* const end = to + length;
    if (length >= 16) {
      // The step is the whole pixels in 16 bytes, 15 bytes for a Size of 3, so that first_ is in
      // phase at every stop.
      for (; to + 16 < end; to += 16 / Size * Size) writeRegister(to, first_);
      // Seven pixels of 3 bytes make 21: the loop writes bytes 0 to 15, and this one bytes 5 to
      // 20, starting with the last byte of the second pixel.
      writeRegister(end - 16, last_);
    } else if (length >= 8) {
      _mm_storel_epi64((__m128i*)to, first_);
      _mm_storeh_pi((__m64*)(end - 8), (__m128)last_);
    } else if (length >= 4) {
      writeBoth<uint32_t>(to, end);
    } else if (length >= 2) {
      writeBoth<uint16_t>(to, end);
    } else if (length == 1) {
      *to = (uint8_t)_mm_cvtsi128_si32(first_);
    }
  }

 private:
  template <class T>
  VEK_INLINE void writeBoth(uint8_t* to, uint8_t* end) const {
    // The tail is the topmost bytes of last_. For two bytes the shift is 16, and the cast drops
    // the copies of the sign that it brings in.
    const T head = (T)_mm_cvtsi128_si32(first_), tail = (T)(_mm_extract_epi32(last_, 3) >> (32 - 8 * sizeof(T)));
    std::memcpy(to, &head, sizeof(T));
    std::memcpy(end - sizeof(T), &tail, sizeof(T));
  }

  // 16 bytes of the repeated pixel, from its byte `phase` on.
  template <int phase>
  VEK_INLINE static __m128i spread(__m128i pixel) {
    // Size 3 and phase 2 give 2, 0, 1, 2, 0 and so on. No index reaches Size, so the register's
    // bytes behind the pixel have no effect.
    static constexpr auto order = [] {
      struct { alignas(16) int8_t bytes[16]; } order{};
      for (int i = 0; i < 16; ++i) order.bytes[i] = (int8_t)((i + phase) % Size);
      return order;
    }();
    return _mm_shuffle_epi8(pixel, _mm_load_si128((const __m128i*)order.bytes));
  }

  __m128i first_, last_;  // the first and the last 16 bytes of a long run
};

// For pixels whose alphas stay as they are in the target. Plain overlapping stores would overwrite
// these, so the row mapping for AC4 does the writing.
template <class T>
class Repeated<ColoursOfPixels<T>> {
 public:
  explicit Repeated(const uint8_t* pixel) : pixel_(perChannel<AC4>((const T*)pixel)) {}

  void write(uint8_t* to, size_t count) const {
    // The length is in values, four to a pixel, with the alpha counted too.
    mapRow<AC4, 16 / sizeof(T)>(Unchanged(), (T*)to, count * 4, pixel_.row(0));
  }

 private:
  Constants<T, 1> pixel_;
};

// --- Borders --------------------------------------------------------------------------------------------------

// Whether copied rows go past the caches. Pixels that keep their alphas don't: their cache lines are read anyway.
template <class Pixels>
bool streamsRows(Image<const void> src, Image<void> inner, const BorderGeometry& g) {
  // In place there are no rows to copy. The size that decides is that of the whole outer image,
  // and the cast comes first so that the product isn't computed in 32 bits.
  return Pixels::whole && src.data != inner.data && streamsCopy((size_t)g.outer.width * g.outer.height * Pixels::size);
}

// Brings one source row to its place and returns where it starts there, from which callers reach
// the borders on both sides. In place it only returns the address.
template <class Pixels>
uint8_t* copyRow(Image<const void> src, Image<void> inner, int32_t y, int32_t width, bool streaming = false) {
  const auto* const from = static_cast<const uint8_t*>(src.row(y));
  auto* const to = static_cast<uint8_t*>(inner.row(y));
  if (streaming) streamBytes(from, to, (size_t)width * Pixels::size);
  else if (src.data != inner.data) Pixels::copy(from, to, width);
  return to;
}

template <class Pixels>
void replicate(Image<const void> src, Image<void> inner, const BorderGeometry& g) {
  constexpr int size = Pixels::size;
  const int32_t length = g.inner.width * size;
  const bool streaming = streamsRows<Pixels>(src, inner, g);
  for (int32_t y = 0; y < g.inner.height; ++y) {
    uint8_t* const row = copyRow<Pixels>(src, inner, y, g.inner.width, streaming);
    const auto* const from = static_cast<const uint8_t*>(src.row(y));  // in the caches, which the copy may not be
    // Each row's borders come from its own first and last pixel; the latter begins one pixel
    // before the end of the row.
    Repeated<Pixels>(from).write(row - g.left * size, g.left);
    Repeated<Pixels>(from + length - size).write(row + length, g.right());
  }
  // Streamed stores are weakly ordered; the fence makes them visible to other threads before any
  // store that follows.
  if (streaming) _mm_sfence();
  // From here on rows begin at the outer image's left edge, while row 0 is still the first inner
  // one. Their sides must be finished by now, as the corners are copied with them.
  const Image<void> rows = inner.from(-g.left, 0, size);
  const auto repeatRow = [&](int32_t from, int32_t first, int32_t end) {
    for (int32_t y = first; y < end; ++y)
      Pixels::copy(static_cast<uint8_t*>(rows.row(from)), static_cast<uint8_t*>(rows.row(y)), g.outer.width);
  };
  // With 2 rows above, 5 inside and 3 below, rows -2 and -1 become copies of row 0, and rows 5 to
  // 7 copies of row 4.
  repeatRow(0, -g.top, 0);
  repeatRow(g.inner.height - 1, g.inner.height, g.inner.height + g.bottom());
}

template <class Pixels>
void surround(Image<const void> src, Image<void> inner, const BorderGeometry& g, const void* value) {
  constexpr int size = Pixels::size;
  const Repeated<Pixels> pixel(static_cast<const uint8_t*>(value));
  const bool streaming = streamsRows<Pixels>(src, inner, g);
  // Rows above and below are constant over the full outer width, corners included, so here the
  // rows don't depend on each other.
  for (int32_t y = -g.top; y < g.inner.height + g.bottom(); ++y) {
    if (y < 0 || y >= g.inner.height) {
      pixel.write(static_cast<uint8_t*>(inner.row(y)) - g.left * size, g.outer.width);
    } else {
      uint8_t* const row = copyRow<Pixels>(src, inner, y, g.inner.width, streaming);
      pixel.write(row - g.left * size, g.left);
      pixel.write(row + g.inner.width * size, g.right());
    }
  }
  if (streaming) _mm_sfence();
}

// Every pixel comes from the one that lies a whole source farther in and is final already: borders may be larger than
// the source.
void wrap(Image<const void> src, Image<void> inner, const BorderGeometry& g) {
  // Four bytes fit the 32s and 32f images of one channel, the ones that WRAP is used for.
  constexpr int size = 4;
  const int32_t width = g.inner.width, height = g.inner.height;
  for (int32_t y = 0; y < height; ++y) {
    uint8_t* const row = copyRow<WholePixels<size>>(src, inner, y, width);
    // Goes outwards from the image. For a width of 3 and 7 pixels on the left, n is 3, 3 and 1:
    // pixels -3 to -1 come from 0 to 2, -6 to -4 from -3 to -1, and -7 from -4. As n is at most
    // the width, source and target of a copy don't overlap.
    for (int32_t x = 0, n; x > -g.left; x -= n) {
      n = std::min(width, g.left + x);
      copyBytes(row + (x - n + width) * size, row + (x - n) * size, n * size);
    }
    for (int32_t x = width, n; x < width + g.right(); x += n) {
      n = std::min(width, width + g.right() - x);
      copyBytes(row + (x - width) * size, row + x * size, n * size);
    }
  }
  const Image<void> rows = inner.from(-g.left, 0, size);
  const size_t length = (size_t)g.outer.width * size;
  // Downwards here and upwards in the next loop, so that the row read is already written. With 2
  // rows inside and 3 above, row -1 comes from 1, -2 from 0, and -3 from -1.
  for (int32_t y = height; y < height + g.bottom(); ++y) copyBytes(rows.row(y - height), rows.row(y), length);
  for (int32_t y = -1; y >= -g.top; --y) copyBytes(rows.row(y + height), rows.row(y), length);
}

// --- Checks ---------------------------------------------------------------------------------------------------

Check checkBorder(Image<const void> src, Image<const void> dst, const BorderGeometry& geometry) {
  // A valid geometry has at least one inner pixel, whose edges can be repeated, and no negative
  // right() or bottom(). A negative count would turn into a huge size_t in Repeated::write.
  return Check()
      .pointers(src.data, dst.data)
      .strides(src.stride, dst.stride)
      .require(geometry.isValid(), vekStatusInvalidSize);
}

Image<void> innerImage(Image<void> outer, const BorderGeometry& geometry, int pixelSize) {
  return outer.from(geometry.left, geometry.top, pixelSize);
}

template <class Pixels>
VekStatus copyConstBorder(Image<const void> src, Image<void> dst, const BorderGeometry& geometry, const void* value) {
  if (Check check = checkBorder(src, dst, geometry).pointers(value)) return check;
  surround<Pixels>(src, innerImage(dst, geometry, Pixels::size), geometry, value);
  return vekStatusOk;
}

// The image's data is the first inner pixel, not the outer image's corner: the caller must own the
// memory of the borders before and after it. Source and target being the same, only borders are
// written.
template <class Pixels>
VekStatus replicateInPlace(Image<void> image, const BorderGeometry& geometry) {
  if (Check check = checkBorder(image, image, geometry)) return check;
  replicate<Pixels>(image, image, geometry);
  return vekStatusOk;
}

template <class Pixels>
VekStatus copyReplicateBorder(Image<const void> src, Image<void> dst, const BorderGeometry& geometry) {
  // Equal pointers mean in place, and then dst too is taken to start at the inner image instead of
  // the outer corner. The checks are still made, in replicateInPlace.
  if (src.data == dst.data) return replicateInPlace<Pixels>(dst, geometry);
  if (Check check = checkBorder(src, dst, geometry)) return check;
  replicate<Pixels>(src, innerImage(dst, geometry, Pixels::size), geometry);
  return vekStatusOk;
}

VekStatus wrapInPlace(Image<void> image, const BorderGeometry& geometry) {
  if (Check check = checkBorder(image, image, geometry)) return check;
  wrap(image, image, geometry);
  return vekStatusOk;
}

VekStatus copyWrapBorder(Image<const void> src, Image<void> dst, const BorderGeometry& geometry) {
  if (Check check = checkBorder(src, dst, geometry)) return check;
  // As for replication, dst now stands for the inner image, and its stride is used for reading as
  // well.
  if (src.data == dst.data) return wrapInPlace(dst, geometry);
  wrap(src, innerImage(dst, geometry, 4), geometry);
  return vekStatusOk;
}

}  // namespace

// The explicit template argument selects the template above; without it the call would come back
// to this overload.
VekStatus copyReplicateBorder(Image<const uint8_t> src, Image<uint8_t> dst, const BorderGeometry& geometry) {
  return copyReplicateBorder<WholePixels<1>>(src, dst, geometry);
}
VekStatus copyConstBorder(Image<const uint8_t> src, Image<uint8_t> dst, const BorderGeometry& geometry, uint8_t value) {
  return copyConstBorder<WholePixels<1>>(src, dst, geometry, &value);
}

}  // namespace vek

using namespace vek;

#define CONSTANT(type, layout)                                                                                    \
  VEK_EXPORT vekiCopyConstBorder_##type##_##layout##R(                                                            \
      const Element##type* src, int32_t srcStride, VekImageSize srcSize, Element##type* dst, int32_t dstStride,   \
      VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth,                                     \
      ConstantFor<layout, Element##type> borderValue) {                                                           \
    return copyConstBorder<PixelsOf<layout, Element##type>>({src, srcStride}, {dst, dstStride},                   \
                                                            {srcSize, dstSize, topBorderHeight, leftBorderWidth}, \
                                                            pointerTo<Element##type>(borderValue));               \
  }

// Two functions for each type and layout: R takes the outer image's corner as dst, IR the first
// inner pixel as srcDst.
#define REPLICATE(type, layout)                                                                                     \
  VEK_EXPORT vekiCopyReplicateBorder_##type##_##layout##R(                                                          \
      const Element##type* src, int32_t srcStride, VekImageSize srcSize, Element##type* dst, int32_t dstStride,     \
      VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth) {                                     \
    return copyReplicateBorder<PixelsOf<layout, Element##type>>(                                                    \
        {src, srcStride}, {dst, dstStride}, {srcSize, dstSize, topBorderHeight, leftBorderWidth});                  \
  }                                                                                                                 \
  VEK_EXPORT vekiCopyReplicateBorder_##type##_##layout##IR(Element##type* srcDst, int32_t srcDstStride,             \
                                                           VekImageSize srcSize, VekImageSize dstSize,              \
                                                           int32_t topBorderHeight, int32_t leftBorderWidth) {      \
    return replicateInPlace<PixelsOf<layout, Element##type>>({srcDst, srcDstStride},                                \
                                                             {srcSize, dstSize, topBorderHeight, leftBorderWidth}); \
  }

// The element type must have 4 bytes, since wrap counts in pixels of that size whatever the type.
#define WRAP(type)                                                                                                   \
  VEK_EXPORT vekiCopyWrapBorder_##type##_C1R(const Element##type* src, int32_t srcStride, VekImageSize srcSize,      \
                                             Element##type* dst, int32_t dstStride, VekImageSize dstSize,            \
                                             int32_t topBorderHeight, int32_t leftBorderWidth) {                     \
    return copyWrapBorder({src, srcStride}, {dst, dstStride}, {srcSize, dstSize, topBorderHeight, leftBorderWidth}); \
  }                                                                                                                  \
  VEK_EXPORT vekiCopyWrapBorder_##type##_C1IR(Element##type* srcDst, int32_t srcDstStride, VekImageSize srcSize,     \
                                              VekImageSize dstSize, int32_t topBorderHeight,                         \
                                              int32_t leftBorderWidth) {                                             \
    return wrapInPlace({srcDst, srcDstStride}, {srcSize, dstSize, topBorderHeight, leftBorderWidth});                \
  }

#define BORDERS(type)                                                                                                \
  VEK_LAYOUTS(CONSTANT, type)                                                                                        \
  VEK_LAYOUTS(REPLICATE, type)
BORDERS(8u)
BORDERS(16u)
BORDERS(16s)
BORDERS(32s)
BORDERS(32f)
WRAP(32s)
WRAP(32f)
