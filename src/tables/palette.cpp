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
// Takes exactly three bytes, in two loads: a load of four would run past the palette at its last
// entry. Bytes 1, 2 and 3 become 0x030201.
VEK_INLINE uint32_t read(const Pixel24u* entry) {
  return loadOne(reinterpret_cast<const uint16_t*>(entry)) | (uint32_t)entry->channel[2] << 16;
}

template <class Layout, class S, class D>
VekStatus lookUpPalette(Layout, Image<const S> src, Image<D> dst, VekImageSize roi, ConstantFor<Layout, const D*> each,
                        int32_t bitSize) {
  const D* const* const palettes = pointerTo<const D*>(each);
  // Counted in 64 bits, as a width of 2^30 with four channels has no room in 32. Five pixels of
  // three 16-bit channels are 15 values, so their stride must be at least 30 bytes.
  const int64_t pixels = (int64_t)roi.width * Layout::channels;
  if (Check check = Check()
                        .pointers(src.data, dst.data, palettes)
                        .planes(palettes, Layout::channels == 1 ? 1 : 0)  // the argument itself
                        .size(roi)
                        .planes(palettes, Layout::colours)
                        .require(1 <= bitSize && bitSize <= 8 * (int)sizeof(S), vekStatusNotWithinLimits)
                        .require(src.stride >= pixels * (int64_t)sizeof(S) && dst.stride >= pixels * (int64_t)sizeof(D),
                                 vekStatusInvalidStep)) return check;
  // The lambda below captures this array by value, so the caller's array is not read again while
  // pixels are written.
  const D* palette[Layout::colours];
  std::copy_n(palettes, Layout::colours, palette);
  // The mask keeps indices below 2^bitSize: with 4 bits, 0xA7 looks up entry 7. Higher bits are
  // ignored rather than refused, and a palette needs no more than 2^bitSize entries.
  const auto lookUpWith = [=](auto mask) {
    lookUp<Layout>(src, dst, roi, [=](int c, S x) __attribute__((always_inline)) {
      return read(palette[c] + (x & mask));
    });
  };
  constexpr int allBits = 8 * sizeof(S);
  // The full mask is carried by a type, so the lambda is instantiated once for it and once for
  // masks known only at run time.
  if (bitSize == allBits) lookUpWith(std::integral_constant<int32_t, (1 << allBits) - 1>());  // no mask at all
  else lookUpWith((1 << bitSize) - 1);
  return vekStatusOk;
}

// Entries of three bytes.
template <class S>
VekStatus lookUpPixels(C1, Image<const S> src, Image<uint8_t> dst, VekImageSize roi, const uint8_t* palette,
                       int32_t bitSize) {
  // A whole pixel counts as one value of one channel, so the shared checks ask for three
  // destination bytes per pixel.
  return lookUpPalette(C1(), src, asImageOf<Pixel24u>(dst), roi,
                       reinterpret_cast<const Pixel24u*>(palette), bitSize);
}

}  // namespace

}  // namespace vek

using namespace vek;

// `Palette` is the argument's type: a pointer to entries for one channel, but an array of such
// pointers for colours.
#define PALETTE(name, S, D, layout, Palette)                                           \
  VEK_IMAGE_TO_IMAGE(vekiLUTPalette_##name##_##layout##R, S, D, layout, lookUpPalette, \
                     (Palette, palette), (int32_t, bitSize))
#define COLOUR_PALETTES(type, layout) PALETTE(type, Element##type, Element##type, layout, const Element##type* const*)
#define PALETTES(type) \
  PALETTE(type, Element##type, Element##type, C1, const Element##type*) VEK_COLOUR_LAYOUTS(COLOUR_PALETTES, type)
PALETTES(8u)
PALETTES(16u)
PALETTE(8u32u, Element8u, Element32u, C1, const Element32u*)
PALETTE(16u32u, Element16u, Element32u, C1, const Element32u*)
PALETTE(16u8u, Element16u, Element8u, C1, const Element8u*)

#define PALETTE_OF_PIXELS(type)                                                                \
  VEK_IMAGE_TO_IMAGE(vekiLUTPalette_##type##24u_C1R, Element##type, uint8_t, C1, lookUpPixels, \
                     (const uint8_t*, palette), (int32_t, bitSize))
PALETTE_OF_PIXELS(8u)
PALETTE_OF_PIXELS(16u)
