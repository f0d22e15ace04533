/*
 * Times the library's box filter for several element types, channel counts and mask sides. Each
 * macro line defines a constant whose initialiser registers a benchmark before main starts; the
 * harness later makes the noise images and calls the stored lambda, once untimed and then in the
 * timed loop, to filter src1 into dst with replicated borders.
 */
#include <vector>

#include "kit/bench.h"
#include "vek/filter.h"

namespace {

// The work buffer is a static of each lambda, so the untimed first call allocates it and later
// calls reuse it. The size query is repeated in every call and belongs to the measured time.
#define BOX(type, T, element, channels, mask)                                                                       \
  const bool box##type##C##channels##_##mask =                                                                      \
      bench::add<T>("box " #type " C" #channels " " #mask "x" #mask, channels, [](const bench::Images<T>& i) {      \
        int32_t size = 0;                                                                                           \
        vekiFilterBoxBorderGetBufferSize(bench::size, {mask, mask}, element, channels, &size);                      \
        static std::vector<uint8_t> buffer(size);                                                                   \
        vekiFilterBoxBorder_##type##_C##channels##R(i.src1, i.stride, i.dst, i.stride, bench::size, {mask, mask},   \
                                                    vekBorderReplicate, nullptr, buffer.data());                    \
      });
#define BOXES(type, T, element, channels)                                                                           \
  BOX(type, T, element, channels, 3) BOX(type, T, element, channels, 5) BOX(type, T, element, channels, 15)
BOXES(8u, uint8_t, vekElement8u, 1)
BOXES(8u, uint8_t, vekElement8u, 3)
BOXES(8u, uint8_t, vekElement8u, 4)
BOXES(16u, uint16_t, vekElement16u, 1)
BOXES(16s, int16_t, vekElement16s, 1)
BOXES(32f, float, vekElement32f, 1)
BOXES(32f, float, vekElement32f, 3)
BOX(16s, int16_t, vekElement16s, 4, 15)
BOX(32f, float, vekElement32f, 4, 15)
BOX(8u, uint8_t, vekElement8u, 1, 101)
BOX(32f, float, vekElement32f, 1, 101)

}  // namespace
