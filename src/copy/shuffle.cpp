/*
 * Rearranges the channels of pixels with byte shuffles. The constructor turns the origin of each
 * destination channel into tables: a shuffle order for each source register, bytes to fill in, and
 * a mask of bytes to keep. apply joins rows where it can and calls row for each, which works in
 * whole registers while they fit and finishes with reads and writes that stay within the row. A
 * caller may change lastPixel between construction and apply.
 */
#include "copy/shuffle.h"

#include <nmmintrin.h>

#include <algorithm>
#include <cstring>

#include "frame/assert.h"
#include "frame/lanes.h"
#include "frame/memory.h"

namespace vek {

namespace {

// A register at the end of a row, of which n bytes are left; they may also be 16 and more, or none.
__m128i readLast(const uint8_t* p, ptrdiff_t n, const uint8_t* row) {
  if (n >= (ptrdiff_t)registerSize) return readRegister(p);
  if (n <= 0) return _mm_setzero_si128();
  // For n = 5 the register ending with the row is read, and its bytes 11 to 15 move down to 0 to
  // 4. The bytes behind them are copies of its first byte, not zeros.
  if (p + n - row >= (ptrdiff_t)registerSize) {  // read what is before them too, and move them down
    alignas(16) static constexpr uint8_t order[] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15,
                                                    0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
    return _mm_shuffle_epi8(readRegister(p + n - registerSize), readRegister(order + registerSize - n));
  }
  // The row itself is shorter than a register, so its bytes go by way of a buffer.
  alignas(16) uint8_t bytes[registerSize] = {};
  copyBytes(p, bytes, n);
  return readRegister(bytes);
}
void writeLast(uint8_t* p, __m128i x, size_t n) {
  alignas(16) uint8_t bytes[registerSize];
  writeRegister(bytes, x);
  copyBytes(bytes, p, std::min(n, registerSize));
}

}  // namespace

// A step takes as many pixels as fit both sides: from 4 to 3 one-byte channels with one register,
// min(16 / 3, 16 / 4) = 4. srcPixel_ keeps the full pixel size even if lastPixel is changed later.
template <int registers>
PixelShuffle<registers>::PixelShuffle(int elementSize, int srcChannels, int dstChannels, const int32_t* origin,
                                      const void* fill)
    : lastPixel(srcChannels * elementSize), srcPixel_(lastPixel), dstPixel_(dstChannels * elementSize),
      pixels_(std::min(registerSize / dstPixel_, registers * registerSize / srcPixel_)), keepsOld_(false), fill_{},
      old_{} {
  std::memset(order_, 0x80, sizeof(order_));  // gives zero bytes
  size_t k = 0;
  for (size_t pixel = 0; pixel < pixels_; ++pixel)
    for (int c = 0; c < dstChannels; ++c)
      for (int byte = 0; byte < elementSize; ++byte, ++k) {
        if (origin[c] == oldValue) {
          VEK_ASSERT(registers == 1);
          old_[k] = 0xFF;
          keepsOld_ = true;
        } else if (origin[c] == fillValue) {
          fill_[k] = static_cast<const uint8_t*>(fill)[byte];
        } else {
          // Each byte is taken from one register and is zero in the shuffles of the others, so row
          // can join them with OR. For the first of 3 one-byte channels, pixel 6 begins at byte
          // 18, which is byte 2 of register 1.
          const size_t from = pixel * srcPixel_ + origin[c] * elementSize + byte;
          order_[from / registerSize][k] = from % registerSize;
        }
      }
  // The next step writes the bytes after the last whole pixel again, but in place it reads them first.
  for (; k < registerSize; ++k) order_[0][k] = k;
}

template <int registers>
template <bool keepsOld>
void PixelShuffle<registers>::row(const uint8_t* src, uint8_t* dst, size_t n) const {
  // n must be at least 1, or n - 1 wraps around.
  const size_t srcBytes = (n - 1) * srcPixel_ + lastPixel, dstBytes = n * dstPixel_;
  const size_t srcStep = pixels_ * srcPixel_, dstStep = pixels_ * dstPixel_;
  __m128i order[registers];
  VEK_UNROLL for (int i = 0; i < registers; ++i) order[i] = readRegister(order_[i]);
  const __m128i fill = readRegister(fill_), old = readRegister(old_);

  const auto next = [&](auto read) {
    __m128i pixels = fill;
    VEK_UNROLL for (int i = 0; i < registers; ++i)
      pixels = _mm_or_si128(pixels, _mm_shuffle_epi8(read(src + i * registerSize), order[i]));
    src += srcStep;
    return pixels;
  };
  const auto put = [&](__m128i pixels) {
    if (keepsOld) pixels = _mm_blendv_epi8(pixels, readRegister(dst), old);
    writeRegister(dst, pixels);
    dst += dstStep;
  };

  const uint8_t *const srcRow = src, *const srcEnd = src + srcBytes;
  uint8_t *const dstRow = dst, *const dstEnd = dst + dstBytes;
  constexpr size_t srcTouched = registers * registerSize, dstTouched = registerSize;
  if (srcBytes >= srcTouched && dstBytes >= dstTouched) {
    // Counts the steps after the first whose full registers still lie within both rows. With one
    // register, 20 pixels from 4 to 3 bytes give min((80 - 16) / 16, (60 - 16) / 12) = 3, so 4
    // steps move 16 pixels and the loop below does the last 4.
    size_t count = std::min((srcBytes - srcTouched) / srcStep, (dstBytes - dstTouched) / dstStep);
    // Each step reads before the one ahead of it writes: in place, reading what was written just now is slow.
    const auto whole = [](const uint8_t* p) { return readRegister(p); };
    __m128i ready = next(whole);
#pragma GCC unroll 4  // so few instructions take longer where they lie badly
    for (; count > 0; --count) {
      const __m128i following = next(whole);
      put(ready);
      ready = following;
    }
    put(ready);
  }
  // Does short rows and what the whole registers left over. Source registers may begin behind the
  // row's end here, which readLast answers with zeros, and writeLast cuts the result at the end of
  // the destination row.
  while (dst < dstEnd) {
    __m128i pixels = next([&](const uint8_t* p) { return readLast(p, srcEnd - p, srcRow); });
    if (keepsOld) pixels = _mm_blendv_epi8(pixels, readLast(dst, dstEnd - dst, dstRow), old);
    writeLast(dst, pixels, dstEnd - dst);
    dst += dstStep;
  }
}

template <int registers>
void PixelShuffle<registers>::apply(Image<const void> src, Image<void> dst, VekImageSize roi) const {
  const bool joins = joinInCopy(src, roi.width * srcPixel_, dst, roi.width * dstPixel_, roi.height);
  const auto [width, height] = JoinedRows(roi.width, roi.height, joins);
  auto move = &PixelShuffle::row<false>;
  // Old bytes are kept with one register only, as the constructor asserts, so the blending row is
  // not built for the others.
  if constexpr (registers == 1)
    if (keepsOld_) move = &PixelShuffle::row<true>;
  for (int32_t y = 0; y < height; ++y)
    (this->*move)(static_cast<const uint8_t*>(src.row(y)), static_cast<uint8_t*>(dst.row(y)), width);
}

// The members are defined here and not in the header, so another number of registers needs its own
// line.
template class PixelShuffle<1>;
template class PixelShuffle<3>;
template class PixelShuffle<4>;

}  // namespace vek
