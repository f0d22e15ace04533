#include "copy/transpose.h"

#include <algorithm>

#include "copy/pixels.h"
#include "frame/exports.h"
#include "frame/lane_moves.h"
#include "vek/transpose.h"

namespace vek {

namespace {

// --- Blocks: a few pixels, transposed in registers ------------------------------------------------------------

__m128i readHalf(const uint8_t* p) { return _mm_loadl_epi64((const __m128i*)p); }

// Twelve bytes: four pixels of three, or two of six.
VEK_INLINE __m128i read12(const uint8_t* p) { return (__m128i)loadThree((const float*)p).v; }
VEK_INLINE void write12(uint8_t* p, __m128i x) { storeThree((float*)p, {(Vector<float>)x}); }

struct Pair { __m128i low, high; };

// Elements of Size bytes of `a` and `b` in turn.
template <int Size>
VEK_INLINE Pair interleave(__m128i a, __m128i b) {
  if constexpr (Size == 1) return {_mm_unpacklo_epi8(a, b), _mm_unpackhi_epi8(a, b)};
  else if constexpr (Size == 2) return {_mm_unpacklo_epi16(a, b), _mm_unpackhi_epi16(a, b)};
  else if constexpr (Size == 4) return {_mm_unpacklo_epi32(a, b), _mm_unpackhi_epi32(a, b)};
  else return {_mm_unpacklo_epi64(a, b), _mm_unpackhi_epi64(a, b)};
}

// The next row but one. The compiler cannot take this apart: an offset for each row of a block would not fit in the
// registers.
template <class Byte>
VEK_INLINE void skipTwoRows(Byte*& p, ptrdiff_t stride) {
  p += 2 * stride;
  asm("" : "+r"(p));
}

template <int Size>
VEK_INLINE __m128i twoRows(const uint8_t*& from, ptrdiff_t stride) {
  const __m128i pixels = interleave<Size>(readHalf(from), readHalf(from + stride)).low;
  skipTwoRows(from, stride);
  return pixels;
}

// Eight bytes of eight rows, column after column.
struct Columns { Pair left, right; };

template <int Size>
VEK_INLINE Columns eightRows(const uint8_t* from, ptrdiff_t stride) {
  const __m128i rows01 = twoRows<Size>(from, stride), rows23 = twoRows<Size>(from, stride);
  const __m128i rows45 = twoRows<Size>(from, stride), rows67 = twoRows<Size>(from, stride);
  const Pair top = interleave<2 * Size>(rows01, rows23), bottom = interleave<2 * Size>(rows45, rows67);
  return {interleave<4 * Size>(top.low, bottom.low), interleave<4 * Size>(top.high, bottom.high)};
}

template <int Size>
struct Block;

template <>
struct Block<1> {
  static constexpr int rows = 8, columns = 8;

  VEK_INLINE static void transpose(const uint8_t* from, ptrdiff_t stride, uint8_t* to, ptrdiff_t toStride) {
    const auto writeTwo = [&](__m128i columns) {
      _mm_storel_epi64((__m128i*)to, columns);
      _mm_storeh_pi((__m64*)(to + toStride), (__m128)columns);
      skipTwoRows(to, toStride);
    };
    const Columns columns = eightRows<1>(from, stride);
    writeTwo(columns.left.low);
    writeTwo(columns.left.high);
    writeTwo(columns.right.low);
    writeTwo(columns.right.high);
  }
};

template <>
struct Block<2> {
  static constexpr int rows = 8, columns = 4;

  VEK_INLINE static void transpose(const uint8_t* from, ptrdiff_t stride, uint8_t* to, ptrdiff_t toStride) {
    const Columns columns = eightRows<2>(from, stride);
    writeRegister(to, columns.left.low);
    writeRegister(to + toStride, columns.left.high);
    skipTwoRows(to, toStride);
    writeRegister(to, columns.right.low);
    writeRegister(to + toStride, columns.right.high);
  }
};

template <>
struct Block<4> {
  static constexpr int rows = 4, columns = 4;

  // `read` gives four pixels in four bytes each, `write` takes them.
  VEK_INLINE static void transpose(const uint8_t* from, ptrdiff_t stride, uint8_t* to, ptrdiff_t toStride,
                                   auto read, auto write) {
    __m128i pixels[4] = {read(from), read(from + stride), read(from + 2 * stride), read(from + 3 * stride)};
    vek::transpose(pixels);
    VEK_UNROLL for (int i = 0; i < 4; ++i) write(to + i * toStride, pixels[i]);
  }
  VEK_INLINE static void transpose(const uint8_t* from, ptrdiff_t stride, uint8_t* to, ptrdiff_t toStride) {
    transpose(from, stride, to, toStride, readRegister, writeRegister);
  }
};

template <>
struct Block<3> {
  static constexpr int rows = 4, columns = 4;

  VEK_INLINE static void transpose(const uint8_t* from, ptrdiff_t stride, uint8_t* to, ptrdiff_t toStride) {
    Block<4>::transpose(
        from, stride, to, toStride, [](const uint8_t* p) { return threeToFourBytes(read12(p)); },
        [](uint8_t* p, __m128i pixels) { write12(p, fourToThreeBytes(pixels)); });
  }
};

template <>
struct Block<8> {
  static constexpr int rows = 2, columns = 2;

  VEK_INLINE static void transpose(const uint8_t* from, ptrdiff_t stride, uint8_t* to, ptrdiff_t toStride) {
    const Pair pixels = interleave<8>(readRegister(from), readRegister(from + stride));
    writeRegister(to, pixels.low);
    writeRegister(to + toStride, pixels.high);
  }
};

template <>
struct Block<6> {
  static constexpr int rows = 8, columns = 2;

  VEK_INLINE static void transpose(const uint8_t* from, ptrdiff_t stride, uint8_t* to, ptrdiff_t toStride) {
    // Two rows give 12 bytes for each column, and four times 12 bytes fill three registers.
    const auto twoRows = [&]() __attribute__((always_inline)) {
      const __m128i a = read12(from), b = read12(from + stride);
      skipTwoRows(from, stride);
      return Pair{_mm_blend_epi16(a, _mm_slli_si128(b, 6), 0b11111000),
                  _mm_blend_epi16(_mm_srli_si128(a, 6), b, 0b11111000)};
    };
    const auto write = [&](int at, auto together, const Pair& a, const Pair& b) __attribute__((always_inline)) {
      writeRegister(to + at, together(a.low, b.low));
      writeRegister(to + toStride + at, together(a.high, b.high));
    };
    const Pair a = twoRows(), b = twoRows();
    write(0, [](auto a, auto b) { return _mm_blend_epi16(a, _mm_slli_si128(b, 12), 0b11000000); }, a, b);
    const Pair c = twoRows();
    write(16, [](auto b, auto c) { return _mm_unpacklo_epi64(_mm_srli_si128(b, 4), c); }, b, c);
    const Pair d = twoRows();
    write(32, [](auto c, auto d) { return _mm_alignr_epi8(d, _mm_slli_si128(c, 4), 12); }, c, d);
  }
};

template <>
struct Block<12> {
  static constexpr int rows = 4, columns = 1;

  VEK_INLINE static void transpose(const uint8_t* from, ptrdiff_t stride, uint8_t* to, ptrdiff_t) {
    const auto halves = [](__m128i a, __m128i b) { return _mm_unpacklo_epi64(a, b); };
    const auto quarters = [](const uint8_t* a, const uint8_t* b) {
      return _mm_unpacklo_epi32((__m128i)load<4>(a).v, (__m128i)load<4>(b).v);
    };
    const uint8_t *const a = from, *const b = a + stride, *const c = b + stride, *const d = c + stride;
    writeRegister(to, halves(readHalf(a), quarters(a + 8, b)));
    writeRegister(to + 16, halves(readHalf(b + 4), readHalf(c)));
    writeRegister(to + 32, halves(quarters(c + 8, d), readHalf(d + 4)));
  }
};

template <>
struct Block<16> {
  static constexpr int rows = 4, columns = 1;

  VEK_INLINE static void transpose(const uint8_t* from, ptrdiff_t stride, uint8_t* to, ptrdiff_t) {
    VEK_UNROLL for (int i = 0; i < 4; ++i) writeRegister(to + 16 * i, readRegister(from + i * stride));
  }
};

// --- Images ---------------------------------------------------------------------------------------------------

// f(start) for pieces of `step` that cover `length`; the last one overlaps the one before it where it has to.
template <class F>
VEK_INLINE void forPieces(int32_t length, int32_t step, F f) {
  for (int32_t left = length; left > 0; left -= step) f(length - std::max(left, step));
}

// Columns that are transposed together: whole cache lines of a row, but not too many rows.
template <int Size>
constexpr int32_t groupWidth = std::min((Size % 3 == 0 ? 192 : 128) / Size, 64);

// Every column becomes a row from its start to its end, so that no line of it has to come back later. The width is a
// multiple of the block's.
template <int Size>
void transposeGroup(Image<const void> src, Image<void> dst, VekImageSize size) {
  using Block = vek::Block<Size>;
  // What comes next is asked for here: the processor does not foresee so many rows.
  forPieces(size.height, Block::rows, [=](int32_t y) {
    const auto* from = static_cast<const uint8_t*>(src.row(y));
    auto* to = static_cast<uint8_t*>(dst.data) + y * Size;
    for (int32_t row = 8; row < 8 + Block::rows; ++row)
      for (int i = 0; i < groupWidth<Size> * Size; i += 64) prefetchLine(from + row * src.stride + i);
    for (int32_t x = 0; x < size.width; x += Block::columns) {
      for (int i = 0; Size > 4 && i < Block::columns; ++i) prefetchLine(to + i * dst.stride + 128);
      Block::transpose(from, src.stride, to, dst.stride);
      from += Block::columns * Size;
      to += Block::columns * dst.stride;
    }
  });
}

// The same by way of a buffer, for strides with which the destination's rows push each other out of the cache.
template <int Size>
constexpr int32_t tileHeight = 192 / Size;
template <int Size>
void transposeGroupByTiles(Image<const void> src, Image<void> dst, VekImageSize size) {
  constexpr int32_t height = tileHeight<Size>;
  forPieces(size.height, height, [=](int32_t y) {
    alignas(16) uint8_t tile[groupWidth<Size>][height * Size + 16];
    transposeGroup<Size>(src.from(0, y), {tile, sizeof(tile[0])}, {size.width, height});
    copyRows({tile, sizeof(tile[0])}, dst.from(y, 0, Size), height * Size, size.width);
  });
}

// Whether so many rows push each other out of the first cache, where lines 4096 bytes apart share some 8 places.
bool compete(ptrdiff_t stride, int32_t rows) {
  uint8_t lines[64] = {};
  for (int32_t i = 0; i < rows; ++i)
    if (++lines[i * stride >> 6 & 63] > 8) return true;
  return false;
}

// The images must not overlap.
template <int Size>
void transpose(Image<const void> src, Image<void> dst, VekImageSize size) {
  using Block = vek::Block<Size>;
  if (size.width < Block::columns || size.height < Block::rows) {
    for (int32_t x = 0; x < size.width; ++x)
      for (int32_t y = 0; y < size.height; ++y)
        std::memcpy(dst.from(y, x, Size).data, src.from(x, y, Size).data, Size);
    return;
  }
  const auto blocks = [&](int32_t columns) { return std::min(size.width, columns) / Block::columns * Block::columns; };
  int32_t width = blocks(groupWidth<Size>);
  auto group = transposeGroup<Size>;
  if (size.height >= tileHeight<Size> && compete(dst.stride, width)) {
    // Half a group goes faster than tiles, also where it is only half a cache line.
    const int32_t half = blocks(groupWidth<Size> / 2);
    if (!compete(dst.stride, half)) width = half;
    else group = transposeGroupByTiles<Size>;
  }
  forPieces(size.width, width, [=](int32_t x) {
    group(src.from(x, 0, Size), dst.from(0, x), {width, size.height});
  });
}

// Each piece changes places with its mirror image, by way of two buffers.
template <int Size>
void transposeInPlace(Image<void> image, int32_t side) {
  constexpr int32_t step = Size <= 4 ? 64 : 32;
  constexpr ptrdiff_t stride = step * Size;
  alignas(16) uint8_t right[step * stride], left[step * stride];
  for (int32_t y = 0; y < side; y += step) {
    const int32_t rows = std::min(side - y, step);
    for (int32_t x = y; x < side; x += step) {
      const int32_t columns = std::min(side - x, step);
      const Image<void> above = image.from(x, y, Size), below = image.from(y, x, Size);
      transpose<Size>(above, {right, stride}, {columns, rows});
      if (x > y) {
        transpose<Size>(below, {left, stride}, {rows, columns});
        copyRows({left, stride}, above, columns * Size, rows);
      }
      copyRows({right, stride}, below, rows * Size, columns);
    }
  }
}

template <class Layout, class T>
VekStatus transposeImage(Layout, Image<const T> src, Image<T> dst, VekImageSize roi) {
  constexpr int pixelSize = Layout::channels * sizeof(T);
  const bool inPlace = src.data == dst.data && src.stride == dst.stride;
  if (Check check = Check()
                        .pointers(src.data, dst.data).size(roi)
                        .require(!inPlace || roi.width == roi.height, vekStatusInvalidSize)) return check;
  if (inPlace) transposeInPlace<pixelSize>(dst, roi.width);
  else transpose<pixelSize>(src, dst, roi);
  return vekStatusOk;
}

}  // namespace

void transposeImage(Image<const void> src, Image<void> dst, VekImageSize size, size_t pixelSize) {
  const auto transposeBySize = pixelSize == 1 ? transpose<1> : pixelSize == 2 ? transpose<2> : transpose<4>;
  transposeBySize(src, dst, size);
}

}  // namespace vek

using namespace vek;

#define TRANSPOSE(type, layout) VEK_ONE_IMAGE(Transpose, type, layout, , transposeImage)
VEK_OPAQUE_LAYOUTS(TRANSPOSE, 8u)
VEK_OPAQUE_LAYOUTS(TRANSPOSE, 16u)
VEK_OPAQUE_LAYOUTS(TRANSPOSE, 16s)
VEK_OPAQUE_LAYOUTS(TRANSPOSE, 32s)
VEK_OPAQUE_LAYOUTS(TRANSPOSE, 32f)
