/*
 * Registers benchmarks of thresholds with fixed levels, of Otsu's computed one and of adaptive
 * ones. The fixed ones need no work memory, and those with several channels share the tables
 * levels and values. The adaptive ones query the sizes for their window before they allocate, and
 * the Gaussian also has to initialise its spec before the call that uses it.
 */
#include <vector>

#include "kit/bench.h"
#include "vek/threshold.h"

namespace {

// A table for each pixel type, since the functions take a pointer to T. Four entries serve C4, and
// C3 uses the first three.
template <class T>
constexpr T levels[4] = {100, 110, 120, 130};
template <class T>
constexpr T values[4] = {1, 2, 3, 4};

// The two-sided call gets the same table for both limits, so a value is neither below nor above
// them only if it equals its level, 100 in the first channel.
#define THRESHOLD(type, T)                                                                                        \
  const bool limit##type = bench::add<T>("threshold " #type " C1", 1, [](const bench::Images<T>& i) {             \
    vekiThreshold_GT_##type##_C1R(i.src1, i.stride, i.dst, i.stride, bench::size, 100);                           \
  });                                                                                                             \
  const bool limitC3##type = bench::add<T>("threshold " #type " C3", 3, [](const bench::Images<T>& i) {           \
    vekiThreshold_GT_##type##_C3R(i.src1, i.stride, i.dst, i.stride, bench::size, levels<T>);                     \
  });                                                                                                             \
  const bool replaceC4##type = bench::add<T>("threshold " #type " C4", 4, [](const bench::Images<T>& i) {         \
    vekiThreshold_GTVal_##type##_C4R(i.src1, i.stride, i.dst, i.stride, bench::size, levels<T>, values<T>);       \
  });                                                                                                             \
  const bool outsideC3##type = bench::add<T>("threshold both sides " #type " C3", 3, [](const bench::Images<T>& i) { \
    vekiThreshold_LTValGTVal_##type##_C3R(i.src1, i.stride, i.dst, i.stride, bench::size, levels<T>, values<T>,   \
                                          levels<T>, values<T>);                                                  \
  });
THRESHOLD(8u, uint8_t)
THRESHOLD(16u, uint16_t)
THRESHOLD(16s, int16_t)
THRESHOLD(32f, float)

const bool otsu = bench::add("threshold Otsu 8u C1", 1, [](const bench::Images<uint8_t>& i) {
  // The result is a single number, and dst is not passed.
  uint8_t threshold;
  vekiComputeThreshold_Otsu_8u_C1R(i.src1, i.stride, bench::size, &threshold);
});

// Each expansion has its own static buffers, sized on the first call for its own side and kept for
// later ones; this works because the queries get the same arguments each time. The queries and the
// Gaussian's init run in every call, so they are part of what is measured. The spec lives in plain
// bytes, as its size is known only from the query.
#define ADAPTIVE(side)                                                                                              \
  const bool box##side = bench::add("adaptive threshold mean " #side, 1, [](const bench::Images<uint8_t>& i) {      \
    int32_t size = 0;                                                                                               \
    vekiThresholdAdaptiveBoxGetBufferSize(bench::size, {side, side}, vekElement8u, 1, &size);                       \
    static std::vector<uint8_t> buffer(size);                                                                       \
    vekiThresholdAdaptiveBox_8u_C1R(i.src1, i.stride, i.dst, i.stride, bench::size, {side, side}, 5, 255, 0,        \
                                    vekBorderReplicate, 0, buffer.data());                                          \
  });                                                                                                               \
  const bool gauss##side = bench::add("adaptive threshold Gaussian " #side, 1, [](const bench::Images<uint8_t>& i) { \
    int32_t size = 0, specSize = 0;                                                                                 \
    vekiThresholdAdaptiveGaussGetBufferSize(bench::size, {side, side}, vekElement8u, 1, &specSize, &size);          \
    static std::vector<uint8_t> buffer(size), memory(specSize);                                                     \
    auto* const spec = (VekAdaptiveGaussSpec*)memory.data();                                                        \
    vekiThresholdAdaptiveGaussInit(bench::size, {side, side}, vekElement8u, 1, 0, spec);                            \
    vekiThresholdAdaptiveGauss_8u_C1R(i.src1, i.stride, i.dst, i.stride, bench::size, 5, 255, 0, vekBorderReplicate, \
                                      0, spec, buffer.data());                                                      \
  });
// The side is pasted into the constants' names and must be a bare number. Each line registers a
// box and a Gaussian benchmark.
ADAPTIVE(3)
ADAPTIVE(5)
ADAPTIVE(11)
ADAPTIVE(31)

}  // namespace
