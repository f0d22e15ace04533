/*
 * Registers copies and one fill that are limited by a mask of one byte per pixel. The function
 * mask draws either of two patterns for the whole image, without padding, so the image's width is
 * the mask's stride.
 */
#include <vector>

#include "kit/bench.h"
#include "vek/copy.h"
#include "vek/set.h"

namespace {

// Discs, as masks of objects are, or noise.
std::vector<uint8_t> mask(bool noise) {
  std::vector<uint8_t> mask((size_t)bench::size.width * bench::size.height);
  for (int y = 0; y < bench::size.height; ++y)
    for (int x = 0; x < bench::size.width; ++x) {
      // Tiles of 400 x 400 have their centre at (200, 200); a radius of 160 leaves 40 pixels to
      // each edge.
      const int dx = x % 400 - 200, dy = y % 400 - 200;
      const bool inDisc = dx * dx + dy * dy < 160 * 160;
      // Bit 3 of the XOR depends on x and y modulo 16: in row 0 it is 1 for x = 1 to 8 and 0 for 9
      // to 16, and row 1 is the inverse.
      mask[(size_t)y * bench::size.width + x] = noise ? (x * 7919 ^ y * 104729) >> 3 & 1 : inDisc;
    }
  return mask;
}

// The masks are static so that just the first call has to build them.
#define MASKED(type, T, channels)                                                                                 \
  const bool copy##type##C##channels = bench::add<T>("copy masked " #type " C" #channels, channels, [](auto& i) { \
    static const std::vector<uint8_t> discs = mask(false);                                                        \
    vekiCopy_##type##_C##channels##MR(i.src1, i.stride, i.dst, i.stride, bench::size, discs.data(),               \
                                      bench::size.width);                                                         \
  });                                                                                                             \
  const bool noise##type##C##channels = bench::add<T>("copy noise " #type " C" #channels, channels, [](auto& i) { \
    static const std::vector<uint8_t> noise = mask(true);                                                         \
    vekiCopy_##type##_C##channels##MR(i.src1, i.stride, i.dst, i.stride, bench::size, noise.data(),               \
                                      bench::size.width);                                                         \
  });
MASKED(8u, uint8_t, 1)
MASKED(8u, uint8_t, 3)
MASKED(8u, uint8_t, 4)
MASKED(16u, uint16_t, 3)
MASKED(32f, float, 1)
MASKED(32f, float, 3)

const bool set8uC3 = bench::add("set masked 8u C3", 3, [](auto& i) {
  static const std::vector<uint8_t> discs = mask(false);
  const uint8_t value[] = {1, 2, 3};
  vekiSet_8u_C3MR(value, i.dst, i.stride, bench::size, discs.data(), bench::size.width);
});

}  // namespace
