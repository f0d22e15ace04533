// Raw memory: copies and fills that check nothing, and the rule for streaming stores.
#pragma once

#include <cstddef>
#include <cstdint>

#include "frame/image.h"

namespace vek {

// Whether `bytes` written in one go should pass the caches by: they would not fit the largest, which the core library
// is asked for once. Streaming shows in no result.
bool streams(size_t bytes);
inline constexpr size_t leastStreamed = 1 << 20;  // less never does

// The same for copies, also of planes and mirrored ones. They gain from 12 MB on whatever the caches hold: the source
// wants room there too, other processors share it, and virtual machines report more than there is.
bool streamsCopy(size_t bytes);
// And for results that take few instructions, with what is read for them.
bool streamsQuickResults(size_t written, size_t read);

// Whether an image's rows of so many bytes are whole registers at multiples of 16 bytes, as stream() writes them.
inline bool hasWholeRegisters(Image<const void> image, size_t rowBytes) {
  return ((uintptr_t)image.data | image.stride | rowBytes) % 16 == 0;
}

// Asks for memory that is needed soon. That pays for images from this size on, which caches do not hold.
inline constexpr size_t leastPrefetched = 10 << 20;
void prefetch(const void* from, size_t length);

// The blocks must not overlap. Copies and fills stream by the rules above; streamBytes and streamPattern always do, and
// the caller ends a series of calls with _mm_sfence().
void copyBytes(const void* src, void* dst, size_t length);
void streamBytes(const void* src, void* dst, size_t length);
void zeroBytes(void* dst, size_t length);
void fillBytes(uint8_t value, void* dst, size_t length);

// Copies rows of `rowBytes` bytes, top row first. Source and destination may be the same image, or the destination may
// begin in a later row of the source.
void copyRows(Image<const void> src, Image<void> dst, size_t rowBytes, int32_t rows);

// `count` elements at any address.
void fillValues32(uint32_t value, void* dst, size_t count);

// A pixel over and over: 48 bytes hold a whole number of pixels of any size that divides 48 (1, 2, 3, 4, 6, 8, 12 and
// 16 bytes among them), and 16 more let a vector be read at any phase.
struct PixelPattern {
  static constexpr size_t period = 48;
  alignas(16) uint8_t bytes[period + 16];

  PixelPattern(const void* pixel, size_t pixelSize);
};

void fillPattern(const PixelPattern& pattern, void* dst, size_t length);
void streamPattern(const PixelPattern& pattern, void* dst, size_t length);

// The same for a few pixels, which are no work to prepare.
void repeatBytes(const void* pixel, size_t pixelSize, void* dst, size_t length);
inline void repeatPixel(const void* pixel, size_t pixelSize, void* dst, size_t count) {
  repeatBytes(pixel, pixelSize, dst, count * pixelSize);
}

}  // namespace vek
