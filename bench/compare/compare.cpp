/*
 * Registers benchmarks that compare an image with another or with a constant, and that count the
 * pixels in a range. The comparisons write a mask into the memory of the destination image and
 * pass its size, maskBytes, which does not depend on the pixel type. The counts go to local
 * variables.
 */
#include "kit/bench.h"
#include "vek/compare.h"

namespace {

// The cast comes first so that the product is formed in size_t and not in int.
constexpr size_t maskBytes = (size_t)bench::size.width * bench::size.height;
// One byte per pixel and no padding, so the width is also the stride in bytes.
constexpr int32_t maskStride = bench::size.width;

// The mask has one channel even for C3 and C4, so maskStride is the same for each layout.
#define COMPARE(type, T, layout, channels)                                                                         \
  const bool images##type##layout =                                                                                \
      bench::add<T>("compare " #type " " #layout, channels, [](const bench::Images<T>& i) {                        \
        vekiCompare_##type##_##layout##R(i.src1, i.stride, i.src2, i.stride, (uint8_t*)i.dst, maskStride,          \
                                         bench::size, vekCompareLess);                                             \
      }, maskBytes);
COMPARE(8u, uint8_t, C1, 1)
COMPARE(8u, uint8_t, C3, 3)
COMPARE(8u, uint8_t, C4, 4)
COMPARE(16u, uint16_t, C1, 1)
COMPARE(32f, float, C1, 1)
COMPARE(32f, float, C3, 3)
COMPARE(32f, float, C4, 4)

#define COMPARE_C(type, T)                                                                                         \
  const bool constant##type =                                                                                      \
      bench::add<T>("compare constant " #type " C1", 1, [](const bench::Images<T>& i) {                            \
        vekiCompareC_##type##_C1R(i.src1, i.stride, 100, (uint8_t*)i.dst, maskStride, bench::size, vekCompareLess); \
      }, maskBytes);
COMPARE_C(8u, uint8_t)
COMPARE_C(16u, uint16_t)
COMPARE_C(32f, float)

const bool count8u = bench::add("count in range 8u C1", 1, [](const bench::Images<uint8_t>& i) {
  int32_t count;
  vekiCountInRange_8u_C1R(i.src1, i.stride, bench::size, &count, 50, 100);
});
// A pair of bounds for each channel: 50 and 100 for the first, 70 and 120 for the third.
const uint8_t lower[3] = {50, 60, 70}, upper[3] = {100, 110, 120};
const bool count8uC3 = bench::add("count in range 8u C3", 3, [](const bench::Images<uint8_t>& i) {
  int32_t counts[3];
  vekiCountInRange_8u_C3R(i.src1, i.stride, bench::size, counts, lower, upper);
});

}  // namespace
