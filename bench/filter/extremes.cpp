/*
 * Times the maximum filter over a range of mask sides and a 3x3 dilation of doubles, with and
 * without NaNs in the source. Static initialisers register the lambdas, and the harness calls them
 * on fresh noise images. The dilation is a named lambda so that both of its benchmarks time the
 * same call.
 */
#include <vector>

#include "kit/bench.h"
#include "vek/morphology.h"

namespace {

// Each expansion has its own static buffer, allocated in the untimed first call and reused from
// then on.
#define MAXIMUM(type, T, channels, mask, value)                                                                       \
  const bool maximum##type##C##channels##_##mask =                                                                    \
      bench::add<T>("maximum " #type " C" #channels " " #mask "x" #mask, channels, [](const bench::Images<T>& i) {    \
        int32_t size = 0;                                                                                             \
        vekiFilterMaxBorderGetBufferSize(bench::size, {mask, mask}, vekElement##type, channels, &size);               \
        static std::vector<uint8_t> buffer(size);                                                                     \
        vekiFilterMaxBorder_##type##_C##channels##R(i.src1, i.stride, i.dst, i.stride, bench::size, {mask, mask},     \
                                                    vekBorderReplicate, value, buffer.data());                        \
      });
#define MAXIMA(type, T, channels, value)                                                                              \
  MAXIMUM(type, T, channels, 3, value) MAXIMUM(type, T, channels, 5, value) MAXIMUM(type, T, channels, 7, value)      \
  MAXIMUM(type, T, channels, 101, value)
MAXIMA(8u, uint8_t, 1, 0)
MAXIMA(8u, uint8_t, 3, nullptr)
MAXIMA(8u, uint8_t, 4, nullptr)
MAXIMA(16u, uint16_t, 1, 0)
MAXIMA(16s, int16_t, 1, 0)
MAXIMA(32f, float, 1, 0)
MAXIMA(32f, float, 3, nullptr)
MAXIMA(32f, float, 4, nullptr)

const auto dilate = [](const bench::Images<double>& i) {
  // This call handles no borders, so it starts one row down and one pixel in, at element 15360 / 8
  // + 1 = 1921. The region is two smaller each way, which keeps every 3x3 neighbourhood inside the
  // image.
  vekiDilate3x3_64f_C1R(i.src1 + i.stride / 8 + 1, i.stride, i.dst, i.stride,
                        {bench::size.width - 2, bench::size.height - 2});
};
const bool dilates = bench::add<double>("dilate 64f C1", 1, dilate);
const bool dilatesNans = bench::add<double>("dilate 64f C1 with NaNs", 1, [](const auto& i) {
  // Only the first, untimed call writes the NaNs; afterwards src1[0] is a NaN and this returns
  // after one comparison.
  i.strewNans();
  dilate(i);
});

}  // namespace
