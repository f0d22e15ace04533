/*
 * Times look-up tables, palettes and histograms. Points makes evenly spaced levels, from which lut
 * and bins build the library's specs; each benchmark keeps its spec in a static, so the first run
 * pays for it and it lasts until the program ends. Palette results go to separate memory, since
 * they can be wider than the source, and their size in bytes is passed to bench::add.
 */
#include <vector>

#include "kit/bench.h"
#include "vek/histogram.h"
#include "vek/lut.h"

namespace {

// The same points for every channel.
template <class P>
struct Points {
  std::vector<P> levels, values;
  // These point into levels and values, all four to the same data, so a copy of the object would
  // still point into the original's vectors.
  const P *allLevels[4], *allValues[4];
  int32_t counts[4];

  Points(int count, P last) {
    for (int k = 0; k < count; ++k) {
      // Multiplying before dividing keeps the last level exact in integers: with 17 points up to
      // 255, k = 1 gives 255 / 16 = 15 and k = 16 gives 255. The count must be at least 2, and the
      // product must fit P, as 65535 * 16 does.
      levels.push_back(last * k / (count - 1));
      // Falling values, so the table inverts the image: level 15 maps to 240.
      values.push_back(last - levels[k]);
    }
    for (int c = 0; c < 4; ++c) {
      allLevels[c] = levels.data();
      allValues[c] = values.data();
      counts[c] = count;
    }
  }
};

template <class P>
const VekLutSpec* lut(VekInterpolationMethod method, VekElementType type, VekChannelCode layout, P last, auto init) {
  const Points<P> points(17, last);
  int32_t size = 0;
  vekiLUT_GetSize(method, type, layout, bench::size, points.counts, &size);
  auto* const spec = (VekLutSpec*)std::malloc(size);
  // The values go before the levels here. Both have the same type, so swapping them would compile
  // unnoticed.
  init(method, layout, bench::size, points.allValues, points.allLevels, points.counts, spec);
  return spec;
}

#define LUT(type, T, P, layout, channels, method, last)                                                             \
  const bool lut##type##layout##method = bench::add<T>("look-up table " #type " " #layout " " #method, channels,    \
                                                       [](const bench::Images<T>& i) {                              \
    static const VekLutSpec* const spec =                                                                           \
        lut<P>(vekInterp##method, vekElement##type, vekChannels##layout, last, vekiLUT_Init_##type);                \
    vekiLUT_##type##_##layout##R(i.src1, i.stride, i.dst, i.stride, bench::size, spec);                             \
  });
LUT(8u, uint8_t, int32_t, C1, 1, Linear, 255)
LUT(8u, uint8_t, int32_t, C3, 3, Linear, 255)
LUT(8u, uint8_t, int32_t, C4, 4, Linear, 255)
LUT(8u, uint8_t, int32_t, AC4, 4, Linear, 255)
LUT(16u, uint16_t, int32_t, C1, 1, Linear, 65535)
LUT(16u, uint16_t, int32_t, C3, 3, Linear, 65535)
LUT(32f, float, float, C1, 1, Nearest, 255)
LUT(32f, float, float, C1, 1, Linear, 255)
LUT(32f, float, float, C3, 3, Linear, 255)
LUT(32f, float, float, C1, 1, Cubic, 255)

#define PALETTE(name, S, D, dstBytes)                                                                               \
  const bool palette##name = bench::add<S>("palette " #name " C1", 1, [](const bench::Images<S>& i) {               \
    static const std::vector<D> entries(65536 * 3, 1), dst(bench::size.width * bench::size.height * 3);             \
    vekiLUTPalette_##name##_C1R(i.src1, i.stride, (D*)dst.data(), bench::size.width * dstBytes, bench::size,        \
                                entries.data(), 8);                                                                 \
  }, (size_t)bench::size.width * bench::size.height * dstBytes);
PALETTE(8u, uint8_t, uint8_t, 1)
PALETTE(8u24u, uint8_t, uint8_t, 3)
PALETTE(8u32u, uint8_t, uint32_t, 4)
PALETTE(16u, uint16_t, uint16_t, 2)

const VekHistogramSpec* bins(VekElementType type, float last, int count) {
  // Bins lie between levels, so 256 bins need 257 of them. Up to 256 they are one apart, and the
  // top value 255 of 8u still falls below the last.
  const Points<float> points(count + 1, last);
  // The size is worked out here, not queried: 48 + 16 * 257 = 4160 bytes for 256 bins. It has to
  // cover whatever vekiHistogramInit writes.
  auto* const spec = (VekHistogramSpec*)std::malloc(48 + 16 * (count + 1));
  vekiHistogramInit(type, points.allLevels, points.counts, 4, spec);
  return spec;
}

// hist is pasted in where all is in scope: a one-channel call takes a single array, all[0], the
// others the array of pointers.
#define HISTOGRAM(type, T, channels, last, count, hist)                                                             \
  const bool histogram##type##channels##count =                                                                     \
      bench::add<T>("histogram " #count " bins " #type " C" #channels, channels, [](const bench::Images<T>& i) {    \
        static const VekHistogramSpec* const spec = bins(vekElement##type, last, count);                            \
        static std::vector<uint8_t> buffer(1048576);                                                                \
        static uint32_t counts[4][count], *all[4] = {counts[0], counts[1], counts[2], counts[3]};                   \
        vekiHistogram_##type##_C##channels##R(i.src1, i.stride, bench::size, hist, spec, buffer.data());            \
      });
HISTOGRAM(8u, uint8_t, 1, 256, 256, all[0])
HISTOGRAM(8u, uint8_t, 3, 256, 256, all)
HISTOGRAM(8u, uint8_t, 4, 256, 256, all)
HISTOGRAM(16u, uint16_t, 1, 65536, 256, all[0])
HISTOGRAM(16u, uint16_t, 1, 65535, 100, all[0])
HISTOGRAM(16u, uint16_t, 3, 65536, 256, all)
HISTOGRAM(32f, float, 1, 256, 256, all[0])
HISTOGRAM(32f, float, 3, 256, 256, all)
HISTOGRAM(32f, float, 1, 256, 3000, all[0])

}  // namespace
