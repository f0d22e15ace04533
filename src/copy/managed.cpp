#include <nmmintrin.h>

#include <algorithm>

#include "copy/copy.h"
#include "frame/exports.h"
#include "frame/lanes.h"
#include "vek/copy.h"

namespace vek {

namespace {

// A copy whose loads pass the caches by, which only aligned loads of 16 bytes do. Memory that is not cached gives a
// whole line of 64 bytes to four of them in a row.
template <bool streamStores>
void copyStreamingLoads(const void* src, void* dst, size_t length) {
  constexpr size_t line = 64;
  const auto* from = static_cast<const uint8_t*>(src);
  auto* to = static_cast<uint8_t*>(dst);
  const size_t head = std::min<size_t>(-(uintptr_t)from % line, length);
  copyBytes(from, to, head);
  size_t i = head;
  for (; i + line <= length; i += line) {
    __m128i x[4];
    VEK_UNROLL for (int j = 0; j < 4; ++j) x[j] = _mm_stream_load_si128((__m128i*)(from + i) + j);
    VEK_UNROLL for (int j = 0; j < 4; ++j) {
      __m128i* const place = (__m128i*)(to + i) + j;
      if (streamStores) _mm_stream_si128(place, x[j]);
      else writeRegister(place, x[j]);
    }
  }
  copyBytes(from + i, to + i, length - i);
}

VekStatus copyManaged(C1, Image<const uint8_t> src, Image<uint8_t> dst, VekImageSize roi, VekCopyFlags flags) {
  if (Check check = Check().pointers(src.data, dst.data).size(roi)) return check;
  const auto [length, rows] = JoinedRows(roi.width, roi.height, src.stride == roi.width && dst.stride == roi.width);
  for (int32_t y = 0; y < rows; ++y) {
    const void* const from = src.row(y);
    void* const to = dst.row(y);
    const bool alike = ((uintptr_t)from - (uintptr_t)to) % 16 == 0;  // both aligned once one is
    if ((flags & vekCopyStreamLoads) == 0) (flags & vekCopyStreamStores ? streamBytes : copyBytes)(from, to, length);
    else if ((flags & vekCopyStreamStores) != 0 && alike) copyStreamingLoads<true>(from, to, length);
    else copyStreamingLoads<false>(from, to, length);
  }
  // Stores and loads that pass the caches by are done before the caller goes on.
  if (flags & vekCopyStreamLoads) _mm_mfence();
  else if (flags & vekCopyStreamStores) _mm_sfence();
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

VEK_IMAGE_TO_IMAGE(vekiCopyManaged_8u_C1R, uint8_t, uint8_t, C1, copyManaged, (VekCopyFlags, flags))
