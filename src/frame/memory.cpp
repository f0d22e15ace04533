/*
 * Copies and fills image memory with SSE registers, choosing by size between ordinary writes and
 * streaming ones that bypass the caches. Short lengths are covered by two moves that may overlap;
 * longer ones align the destination, run through whole registers and finish with one that ends
 * exactly at the last byte. Streaming writes are weakly ordered, so a store fence must follow
 * them: copyBytes, copyRows and fillPattern issue it themselves, while streamBytes and
 * streamPattern leave it to their caller. The cache size that steers the choice is asked for once
 * and then shared by all threads.
 */
#include "frame/memory.h"

#include <nmmintrin.h>

#include <algorithm>
#include <atomic>
#include <cstring>

#include "core/vekcore.h"
#include "frame/assert.h"
#include "frame/lanes.h"

namespace vek {

namespace {

// The address must be a multiple of 16, or the instruction faults.
void writeStreaming(uint8_t* p, __m128i x) { _mm_stream_si128((__m128i*)p, x); }

// n bytes as two moves that may overlap, each of at least half of them.
template <int size>
VEK_INLINE void copyEnds(const uint8_t* from, uint8_t* to, size_t n) {
  // Needs size <= n <= 2 * size. With size 8 and n 13, the moves cover bytes 0 to 7 and 5 to 12.
  // Both are loaded before either is stored.
  const auto head = load<size>(from), tail = load<size>(from + n - size);
  store(to, head);
  store(to + n - size, tail);
}
template <>
VEK_INLINE void copyEnds<1>(const uint8_t* from, uint8_t* to, size_t n) {  // of up to three
  // The indexes are 0, 0, 0 for one byte, 0, 1, 1 for two and 0, 1, 2 for three, so no branch on n
  // is needed.
  const uint8_t first = from[0], middle = from[n / 2], last = from[n - 1];
  to[0] = first, to[n / 2] = middle, to[n - 1] = last;
}

// Up to 16 bytes.
void copyShort(const uint8_t* from, uint8_t* to, size_t n) {
  if (n >= 8) copyEnds<8>(from, to, n);
  else if (n >= 4) copyEnds<4>(from, to, n);
  else if (n > 0) copyEnds<1>(from, to, n);
}

template <int size>
void copyShortRows(const uint8_t* from, ptrdiff_t fromStride, uint8_t* to, ptrdiff_t toStride, size_t n, int32_t rows) {
  for (; rows > 0; --rows, from += fromStride, to += toStride) copyEnds<size>(from, to, n);
}

// The bytes up to the next multiple of 16, 0 to 15.
size_t toBoundary(const uint8_t* p) { return -(uintptr_t)p & 15; }

// 64 bytes.
template <auto store>
VEK_INLINE void copyLine(const uint8_t* from, uint8_t* to) {
  const __m128i a = readRegister(from), b = readRegister(from + 16);
  const __m128i c = readRegister(from + 32), d = readRegister(from + 48);
  store(to, a);
  store(to + 16, b);
  store(to + 32, c);
  store(to + 48, d);
}

}  // namespace

bool streams(size_t bytes) {
  if (bytes < leastStreamed) return false;
  // Zero means not asked yet. A failed query is kept as INT32_MAX, which makes the answer no for
  // every size and saves asking again. Relaxed order is enough because no other data depends on
  // this value.
  static std::atomic<int32_t> cacheSize{0};
  int32_t size = cacheSize.load(std::memory_order_relaxed);
  if (size == 0) {
    if (vekGetMaxCacheSizeB(&size) != vekStatusOk || size <= 0) size = INT32_MAX;
    cacheSize.store(size, std::memory_order_relaxed);
  }
  return size != INT32_MAX && bytes >= (size_t)size;
}

// The fixed limit holds even where the cache size is unknown or larger; below it, streams decides.
bool streamsCopy(size_t bytes) { return bytes >= 12'000'000 || streams(bytes); }
bool streamsQuickResults(size_t written, size_t read) { return written + read >= 30'000'000 || streams(written); }

void prefetch(const void* from, size_t length) {
  const auto* const start = static_cast<const char*>(from);
  for (size_t i = 0; i < length; i += 64) _mm_prefetch(start + i, _MM_HINT_T0);
}

void copyBytes(const void* src, void* dst, size_t length) {
  const auto* from = static_cast<const uint8_t*>(src);
  auto* to = static_cast<uint8_t*>(dst);
  if (length <= 16) return copyShort(from, to, length);
  if (streamsCopy(length)) {
    streamBytes(src, dst, length);
    return _mm_sfence();
  }
  // This register covers what the loops leave, at most 16 bytes. For 40 bytes to an address 4 past
  // a boundary, the writes cover 0 to 15, 12 to 27 and finally 24 to 39.
  const __m128i last = readRegister(from + length - 16);
  uint8_t* const lastTo = to + length - 16;
  writeRegister(to, readRegister(from));
  // From 1 to 16, never 0: an aligned destination moves on by the whole register just written.
  const size_t head = 16 - ((uintptr_t)to & 15);
  from += head;
  to += head;
  for (; lastTo - to >= 64; from += 64, to += 64) copyLine<writeRegister>(from, to);
  for (; to < lastTo; from += 16, to += 16) writeRegister(to, readRegister(from));
  writeRegister(lastTo, last);
}

void copyRows(Image<const void> src, Image<void> dst, size_t rowBytes, int32_t rows) {
  if (src.data == dst.data && src.stride == dst.stride) return;
  if (rows == 1 || joinInCopy(src, rowBytes, dst, rowBytes, rows, 16))
    return copyBytes(src.data, dst.data, rowBytes * rows);
  if (rowBytes <= 64) {
    // The size is chosen once for all rows, such that a row has between one and two times as many
    // bytes.
    const auto copy = rowBytes >= 32   ? copyShortRows<32>
                      : rowBytes >= 16 ? copyShortRows<16>
                      : rowBytes >= 8  ? copyShortRows<8>
                      : rowBytes >= 4  ? copyShortRows<4>
                                       : copyShortRows<1>;
    return copy((const uint8_t*)src.data, src.stride, (uint8_t*)dst.data, dst.stride, rowBytes, rows);
  }
  // The total decides, not the row, so many small rows can stream too, with a single fence after
  // the last.
  const bool streaming = streamsCopy(rowBytes * rows);
  for (int32_t y = 0; y < rows; ++y) (streaming ? streamBytes : copyBytes)(src.row(y), dst.row(y), rowBytes);
  if (streaming) _mm_sfence();
}

void streamBytes(const void* src, void* dst, size_t length) {
  const auto* const from = static_cast<const uint8_t*>(src);
  // Afterwards to + i is a multiple of 64, as the streaming writes need, unless length ran out
  // first.
  auto* const to = static_cast<uint8_t*>(dst);
  // What doesn't fill a cache line goes through the caches, where the rest of the line joins it.
  size_t i = std::min<size_t>(-(uintptr_t)to & 63, length);
  copyBytes(from, to, i);
  for (; i + 64 <= length; i += 64) copyLine<writeStreaming>(from + i, to + i);
  copyBytes(from + i, to + i, length - i);
}

PixelPattern::PixelPattern(const void* pixel, size_t pixelSize) {
  std::memcpy(bytes, pixel, pixelSize);
  // Reads bytes written earlier in this same loop, so the pixel repeats to the end of the array.
  // pixelSize must be at least 1 and fit the array.
  for (size_t i = pixelSize; i < sizeof(bytes); ++i) bytes[i] = bytes[i - pixelSize];
}

namespace {

template <auto store>
void fill(const PixelPattern& pattern, void* dst, size_t length) {
  constexpr size_t period = PixelPattern::period;
  const uint8_t* const bytes = pattern.bytes;
  auto* const to = static_cast<uint8_t*>(dst);
  if (length <= 16) return copyShort(bytes, to, length);

  writeRegister(to, readRegister(bytes));
  size_t i = toBoundary(to);
  // Each byte at offset k of the destination gets pattern byte k modulo the period, so these
  // registers start i bytes into the pattern. They stay right in every round because i grows by
  // whole periods, which the pixel size must divide.
  const __m128i a = readRegister(bytes + i), b = readRegister(bytes + i + 16);
  const __m128i c = readRegister(bytes + (i + 32) % period);
  for (; i + period <= length; i += period) {
    store(to + i, a);
    store(to + i + 16, b);
    store(to + i + 32, c);
  }
  if (i + 16 <= length) writeRegister(to + i, a);
  if (i + 32 <= length) writeRegister(to + i + 16, b);
  // Ends at the last byte and may overlap earlier writes. With a period of 48 and a length of 100,
  // it writes bytes 84 to 99 from pattern offset 36.
  writeRegister(to + length - 16, readRegister(bytes + (length - 16) % period));
}

}  // namespace

void fillPattern(const PixelPattern& pattern, void* dst, size_t length) {
  if (!streams(length)) return fill<writeRegister>(pattern, dst, length);
  streamPattern(pattern, dst, length);
  _mm_sfence();
}

void streamPattern(const PixelPattern& pattern, void* dst, size_t length) {
  fill<writeStreaming>(pattern, dst, length);
}

namespace {

// A pixel of up to 16 bytes is read as two halves that may overlap. This finds its bytes there, over and over.
struct RepeatedBytes {
  // Row `size` gives, for each output byte, its place in the register from readHalves. The 32
  // columns let 16 be read from any start below 16.
  int8_t order[17][32] = {};
  constexpr RepeatedBytes() {
    for (int size = 1; size <= 16; ++size)
      for (int i = 0; i < 32; ++i) {
        // With 11 bytes, the second half holds bytes 3 to 10 in places 8 to 15, so byte 8 is found
        // at 16 - 11 + 8 = 13.
        const int byte = i % size, half = size >= 8 ? 8 : 4;
        order[size][i] = (int8_t)(size < 4 || byte < half ? byte : 2 * half - size + byte);
      }
  }
};
constexpr RepeatedBytes repeatedBytes;

// Reads nothing outside the pixel, which may end where readable memory does.
__m128i readHalves(const uint8_t* pixel, size_t size) {
  if (size >= 8) return _mm_unpacklo_epi64((__m128i)load<8>(pixel).v, (__m128i)load<8>(pixel + size - 8).v);
  if (size >= 4) return _mm_unpacklo_epi32((__m128i)load<4>(pixel).v, (__m128i)load<4>(pixel + size - 4).v);
  return _mm_cvtsi32_si128(pixel[0] | pixel[size / 2] << 8 | pixel[size - 1] << 16);
}

// The 16 bytes from `at` on of more than 16 that come again and again.
__m128i readAround(const uint8_t* bytes, size_t count, size_t at) {
  constexpr int8_t o = -128;  // gives 0
  alignas(16) static constexpr int8_t shift[] = {o, o, o, o, o, o, o, o, o, o, o,  o,  o,  o,  o,  o,
                                                 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15,
                                                 o, o, o, o, o, o, o, o, o, o, o,  o,  o,  o,  o,  o};
  if (at + 16 <= count) return readRegister(bytes + at);
  // The window wraps. With 5 bytes left, the first shuffle moves the last 5 to the front and
  // zeroes the rest; the second puts the first 11 behind them. `at` must be below count.
  const size_t left = count - at;
  return _mm_or_si128(_mm_shuffle_epi8(readRegister(bytes + count - 16), readRegister(shift + 32 - left)),
                      _mm_shuffle_epi8(readRegister(bytes), readRegister(shift + 16 - left)));
}

}  // namespace

// By whole registers side by side: what reads these next need not wait until they are in the cache.
void repeatBytes(const void* pixel, size_t pixelSize, void* dst, size_t length) {
  VEK_ASSERT(pixelSize > 0);
  const auto* const from = static_cast<const uint8_t*>(pixel);
  auto* const to = static_cast<uint8_t*>(dst);
  if (length == pixelSize) return copyBytes(from, to, length);
  const auto fill = [=](size_t step, auto bytesFrom) {
    size_t i = 0, at = 0;
    for (; i + 16 <= length; i += 16) {
      writeRegister(to + i, bytesFrom(at));
      // `at` is the offset in the pixel where the next register starts. Since step is below
      // pixelSize, one subtraction brings it back into range.
      at += step;
      if (at >= pixelSize) at -= pixelSize;
    }
    if (i == length) return;
    // The rest goes through a local register so that nothing is written past length, which need
    // not be a multiple of pixelSize.
    alignas(16) uint8_t last[16];
    writeRegister(last, bytesFrom(at));
    copyShort(last, to + i, length - i);
  };
  if (pixelSize > 16) return fill(16, [=](size_t at) { return readAround(from, pixelSize, at); });
  const __m128i bytes = readHalves(from, pixelSize);
  const int8_t* const order = repeatedBytes.order[pixelSize];
  // With 3-byte pixels, each register starts 16 % 3 = 1 byte further on. Up to 16 bytes take at
  // most one register from offset 0, so the division is skipped.
  fill(length > 16 ? 16 % pixelSize : 0, [=](size_t at) { return _mm_shuffle_epi8(bytes, readRegister(order + at)); });
}

void zeroBytes(void* dst, size_t length) { fillBytes(0, dst, length); }
void fillBytes(uint8_t value, void* dst, size_t length) { fillPattern({&value, 1}, dst, length); }
// count is in values, not bytes. Each value is laid down in its memory byte order.
void fillValues32(uint32_t value, void* dst, size_t count) { fillPattern({&value, 4}, dst, count * 4); }

}  // namespace vek
