// Images through palettes.
#include <algorithm>

#include "frame/exports.h"
#include "frame/pixels.h"
#include "tables/look_up.h"
#include "vek/lut.h"

namespace vek {

namespace {

using Pixel24u = Pixel<uint8_t, 3>;

template <class D>
VEK_INLINE D read(const D* entry) { return loadOne(entry); }
VEK_INLINE uint32_t read(const Pixel24u* entry) {
  return loadOne(reinterpret_cast<const uint16_t*>(entry)) | (uint32_t)entry->channel[2] << 16;
}

template <class Layout, class S, class D>
VekStatus palette(Image<const S> src, Image<D> dst, VekImageSize roi, const D* const* palettes, int32_t bitSize) {
  const int64_t pixels = (int64_t)roi.width * Layout::channels;
  if (Check check = Check()
                        .pointers(src.data, dst.data, palettes)
                        .planes(palettes, Layout::channels == 1 ? 1 : 0)  // the argument itself
                        .size(roi)
                        .planes(palettes, Layout::colours)
                        .require(1 <= bitSize && bitSize <= 8 * (int)sizeof(S), vekStatusNotWithinLimits)
                        .require(src.stride >= pixels * (int64_t)sizeof(S) && dst.stride >= pixels * (int64_t)sizeof(D),
                                 vekStatusInvalidStep)) return check;
  const int32_t mask = (1 << bitSize) - 1;
  const D* palette[Layout::colours];
  std::copy_n(palettes, Layout::colours, palette);
  lookUp<Layout>(src, dst, roi, [=](int c, S x) __attribute__((always_inline)) {
    return read(palette[c] + (x & mask));
  });
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define PALETTE(name, S, D, layout)                                                                                    \
  VEK_EXPORT vekiLUTPalette_##name##_##layout##R(const S* src, int32_t srcStride, D* dst, int32_t dstStride,           \
                                                 VekImageSize roi, ConstantFor<layout, const D*> palette,              \
                                                 int32_t bitSize) {                                                    \
    return vek::palette<layout>(Image<const S>{src, srcStride}, Image<D>{dst, dstStride}, roi,                         \
                                pointerTo<const D*>(palette), bitSize);                                                \
  }
#define PALETTES(type, layout) PALETTE(type, Pixel##type, Pixel##type, layout)
VEK_LAYOUTS(PALETTES, 8u)
VEK_LAYOUTS(PALETTES, 16u)
PALETTE(8u32u, Pixel8u, Pixel32u, C1)
PALETTE(16u32u, Pixel16u, Pixel32u, C1)
PALETTE(16u8u, Pixel16u, Pixel8u, C1)

#define PALETTE_OF_BYTES(type)                                                                                         \
  VEK_EXPORT vekiLUTPalette_##type##24u_C1R(const Pixel##type* src, int32_t srcStride, uint8_t* dst,                   \
                                            int32_t dstStride, VekImageSize roi, const uint8_t* palette,               \
                                            int32_t bitSize) {                                                         \
    const auto* const entries = reinterpret_cast<const Pixel24u*>(palette);                                            \
    return vek::palette<C1>(Image<const Pixel##type>{src, srcStride},                                                  \
                            Image<Pixel24u>{reinterpret_cast<Pixel24u*>(dst), dstStride}, roi, &entries, bitSize);     \
  }
PALETTE_OF_BYTES(8u)
PALETTE_OF_BYTES(16u)
