/*
 * Times per-pixel maxima, a median across planes and the extremes of square blocks. The functions
 * are handed to bench::add while the constants are initialized; they work straight on the kit's
 * images and drop the scalar results.
 */
#include "kit/bench.h"
#include "vek/minmax.h"

namespace {

// The maximum goes back into dst, which is also the second operand. Repeating the run on the same
// images changes nothing more, as max(a, max(a, b)) equals max(a, b).
#define MAX_EVERY(type, T, channels)                                                                                \
  const bool every##type##channels =                                                                                \
      bench::add<T>("max of two " #type " C" #channels, channels, [](const bench::Images<T>& i) {                   \
        vekiMaxEvery_##type##_C##channels##IR(i.src1, i.stride, i.dst, i.stride, bench::size);                      \
      });
MAX_EVERY(8u, uint8_t, 1)
MAX_EVERY(8u, uint8_t, 3)
MAX_EVERY(8u, uint8_t, 4)
MAX_EVERY(16u, uint16_t, 1)
MAX_EVERY(16s, int16_t, 1)
MAX_EVERY(32f, float, 1)
MAX_EVERY(32f, float, 3)
MAX_EVERY(32f, float, 4)

const bool out8u = bench::add("max of two to a third 8u C1", 1, [](const bench::Images<uint8_t>& i) {
  vekiMaxEvery_8u_C1R(i.src1, i.stride, i.src2, i.stride, i.dst, i.stride, bench::size);
});
const bool out32f = bench::add<float>("max of two to a third 32f C1", 1, [](const bench::Images<float>& i) {
  vekiMaxEvery_32f_C1R(i.src1, i.stride, i.src2, i.stride, i.dst, i.stride, bench::size);
});
const bool median = bench::add("median of planes 8u", 1, [](const bench::Images<uint8_t>& i) {
  // src1 fills two of the three places, so the median of each pixel is src1's value: 5, 9 and 5
  // give 5.
  const uint8_t* const planes[3] = {i.src1, i.src2, i.src1};
  vekiMedian_8u_P3C1R(planes, i.stride, i.dst, i.stride, bench::size);
});

// src2 is lent as an output here, because the call writes two planes of results, so its former
// contents are lost. With one value per block, the full image strides leave room to spare.
#define BLOCKS(type, T, side)                                                                                       \
  const bool blocks##type##side =                                                                                   \
      bench::add<T>("block extremes " #side " " #type, 1, [](const bench::Images<T>& i) {                           \
        T low, high;                                                                                                \
        vekiBlockMinMax_##type##_C1R(i.src1, i.stride, bench::size, i.src2, i.stride, i.dst, i.stride, {side, side}, \
                                     &low, &high);                                                                  \
      });
BLOCKS(8u, uint8_t, 2)
BLOCKS(8u, uint8_t, 4)
BLOCKS(8u, uint8_t, 16)
BLOCKS(16u, uint16_t, 16)
BLOCKS(32f, float, 16)

}  // namespace
