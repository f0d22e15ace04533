/*
 * Times median filters in three forms: with replicated borders, with an anchored mask inside the
 * image, and across colour channels. The macros define named lambdas where another benchmark needs
 * the same call, so the cases with stripes or NaNs alter src1 first and then go through the
 * identical code. All are registered during static initialisation and run on images the harness
 * makes anew for each benchmark run.
 */
#include <algorithm>
#include <vector>

#include "kit/bench.h"
#include "vek/median.h"

namespace {

// Constants of one channel come by value.
template <int channels, class T>
auto value() {
  // Static, because for several channels a pointer into the array is returned and must outlive the
  // call.
  static const T values[4] = {};
  // The test has to be made at compile time: the two branches return different types, T and const
  // T*, and auto can stand for only one of them in each instantiation.
  if constexpr (channels == 1) return values[0];
  else return &values[0];
}

// Defines the lambda under a name built from its arguments, such as median16uC1_1x41, and then
// registers it. Its static buffer is therefore shared by every benchmark that calls this lambda;
// it fits them all because image size and mask are fixed inside.
#define MEDIAN_UNDER(type, T, channels, width, height)                                                                \
  const auto median##type##C##channels##_##width##x##height = [](const bench::Images<T>& i) {                         \
    const VekImageSize mask = {width, height};                                                                        \
    int32_t size = 0;                                                                                                 \
    vekiFilterMedianBorderGetBufferSize(bench::size, mask, vekElement##type, channels, &size);                        \
    static std::vector<uint8_t> buffer(size);                                                                         \
    vekiFilterMedianBorder_##type##_C##channels##R(i.src1, i.stride, i.dst, i.stride, bench::size, mask,              \
                                                   vekBorderReplicate, value<channels, T>(), buffer.data());          \
  };                                                                                                                  \
  const bool isAdded##type##C##channels##_##width##x##height =                                                        \
      bench::add<T>("median " #type " C" #channels " " #width "x" #height, channels,                                  \
                    median##type##C##channels##_##width##x##height);
#define MEDIAN(type, T, channels, side) MEDIAN_UNDER(type, T, channels, side, side)
// The 7 x 5 mask is the one here with unequal sides, width first.
#define MEDIANS(type, T, channels)                                                                                    \
  MEDIAN(type, T, channels, 3) MEDIAN(type, T, channels, 5) MEDIAN_UNDER(type, T, channels, 7, 5)                     \
  MEDIAN(type, T, channels, 15)
MEDIANS(8u, uint8_t, 1)
MEDIANS(8u, uint8_t, 3)
MEDIANS(8u, uint8_t, 4)
MEDIANS(16u, uint16_t, 1)
MEDIANS(32f, float, 1)
MEDIAN(16u, uint16_t, 3, 3)
MEDIAN_UNDER(16u, uint16_t, 1, 1, 7)
MEDIAN(16s, int16_t, 3, 3)
MEDIAN(16s, int16_t, 4, 9)
MEDIAN(8u, uint8_t, 1, 51)
MEDIAN(16u, uint16_t, 1, 51)
MEDIAN(32f, float, 1, 51)
MEDIAN(8u, uint8_t, 1, 161)
MEDIAN(16u, uint16_t, 1, 161)
MEDIAN(32f, float, 1, 161)
MEDIAN_UNDER(8u, uint8_t, 1, 111, 1)
MEDIAN_UNDER(16u, uint16_t, 1, 3, 511)
MEDIAN_UNDER(32f, float, 1, 3, 511)
MEDIAN_UNDER(16u, uint16_t, 1, 1, 41)

const bool ofStripes = bench::add<uint16_t>("median 16u C1 1x41 of stripes", 1, [](const auto& i) {
  // The fill sets the first pixel to 0, so it happens only once, in the untimed call, and the
  // timed calls pay for one comparison. Even rows become 0 and odd rows 50000, so a mask 1 wide
  // and 41 high sees only these two values. Stepping by width in elements is right because the
  // image has one channel and unpadded rows.
  if (i.src1[0] != 0)
    for (int32_t y = 0; y < bench::size.height; ++y)
      std::fill_n(i.src1 + y * bench::size.width, bench::size.width, y % 2 * 50000);
  median16uC1_1x41(i);
});

// With the anchor at {0, 0} the mask reaches right and down from each pixel, so the region shrinks
// by mask - 1: for 5 it is 1916 x 1076, and the last pixel at x = 1915 reads up to 1919. The
// buffer depends on the mask alone, 136 * 10 = 1360 bytes for side 3.
#define MEDIAN_ANCHORED(type, T, channels, mask)                                                                      \
  const auto anchored##type##C##channels##_##mask = [](const bench::Images<T>& i) {                                   \
    const VekImageSize roi = {bench::size.width - mask + 1, bench::size.height - mask + 1};                           \
    static std::vector<uint8_t> buffer(136 * (mask * mask + 1));                                                      \
    vekiFilterMedian_##type##_C##channels##R(i.src1, i.stride, i.dst, i.stride, roi, {mask, mask}, {0, 0},            \
                                             buffer.data());                                                          \
  };                                                                                                                  \
  const bool isAdded##type##C##channels##_##mask = bench::add<T>(                                                     \
      "median anchored " #type " C" #channels " " #mask "x" #mask, channels, anchored##type##C##channels##_##mask);
MEDIAN_ANCHORED(32f, float, 3, 3)
MEDIAN_ANCHORED(32f, float, 4, 3)
MEDIAN_ANCHORED(32f, float, 3, 5)
MEDIAN_ANCHORED(32f, float, 4, 5)
MEDIAN_ANCHORED(32f, float, 3, 7)
MEDIAN_ANCHORED(64f, double, 1, 3)
MEDIAN_ANCHORED(64f, double, 1, 5)
MEDIAN_ANCHORED(64f, double, 1, 15)

const bool amongNans32f = bench::add<float>("median anchored 32f C3 5x5 with NaNs", 3, [](const auto& i) {
  // Takes effect in the untimed first call; later calls find a NaN in src1[0] and return at once.
  i.strewNans();
  anchored32fC3_5(i);
});
const bool amongNans64f = bench::add<double>("median anchored 64f C1 5x5 with NaNs", 1, [](const auto& i) {
  i.strewNans();
  anchored64fC1_5(i);
});

// Starts two rows down and two pixels in, counted in elements: for 8u that is 2 * (5760 + 3) =
// 11526. With four fewer pixels each way, a margin of two remains on every side, which a 5 x 5
// mask needs; the 3 x 3 mask uses the same region, so both do equal numbers of pixels. The mask is
// passed as the bare number that also ends the constant's name.
#define MEDIAN_COLOR(type, T, mask)                                                                                   \
  const bool color##type##_##mask =                                                                                   \
      bench::add<T>("median color " #type " C3 " #mask, 3, [](const bench::Images<T>& i) {                            \
        const T* const first = i.src1 + 2 * (i.stride / (int)sizeof(T) + 3);                                          \
        vekiFilterMedianColor_##type##_C3R(first, i.stride, i.dst, i.stride, {bench::size.width - 4,                  \
                                           bench::size.height - 4}, mask);                                            \
      });
MEDIAN_COLOR(8u, uint8_t, 33)
MEDIAN_COLOR(8u, uint8_t, 55)
MEDIAN_COLOR(16s, int16_t, 33)
MEDIAN_COLOR(16s, int16_t, 55)
MEDIAN_COLOR(32f, float, 33)
MEDIAN_COLOR(32f, float, 55)

}  // namespace
