/*
 * Times reductions of images to a few numbers: sums, norms, extremes, a quality index and moments,
 * some of them tile by tile. Sums and norms write to the shared results, while the others use
 * locals of each run; nothing here reads the numbers back. The benchmark for positions in a whole
 * image makes two searches, so its time covers the minimum and the maximum together.
 */
#include "kit/bench.h"
#include "vek/moments.h"
#include "vek/norms.h"
#include "vek/statistics.h"

namespace {

// Four places, for the widest case of four channels. The sums and norms all write here, so a value
// lasts only until the next run.
double results[4];

// __VA_OPT__ adds the comma only if an accuracy is given: the 8u call ends in results, the 32f one
// in results, vekAccuracyDefault.
#define SUM(type, T, channels, ...)                                                                                  \
  const bool sum##type##channels =                                                                                   \
      bench::add<T>("sum " #type " C" #channels, channels, [](const bench::Images<T>& i) {                           \
        vekiSum_##type##_C##channels##R(i.src1, i.stride, bench::size, results __VA_OPT__(, ) __VA_ARGS__);          \
      });
SUM(8u, uint8_t, 1)
SUM(8u, uint8_t, 3)
SUM(8u, uint8_t, 4)
SUM(16u, uint16_t, 1)
SUM(16s, int16_t, 1)
SUM(32f, float, 1, vekAccuracyDefault)
SUM(32f, float, 3, vekAccuracyDefault)
SUM(32f, float, 4, vekAccuracyDefault)

const bool accurate1 = bench::add<float>("sum accurately 32f C1", 1, [](const bench::Images<float>& i) {
  vekiSum_32f_C1R(i.src1, i.stride, bench::size, results, vekAccuracyHigh);
});
const bool accurate3 = bench::add<float>("sum accurately 32f C3", 3, [](const bench::Images<float>& i) {
  vekiSum_32f_C3R(i.src1, i.stride, bench::size, results, vekAccuracyHigh);
});

const bool sumOfTiles = bench::add<float>("sum of tiles 32f C1", 1, [](const bench::Images<float>& i) {
  // A tile is a pointer into src1, so its rows are still i.stride apart and only the size changes.
  // The sums are not added up; each call gets the same results.
  bench::forEachTile(i.src1, i.stride, [&](const float* tile) {
    vekiSum_32f_C1R(tile, i.stride, bench::tileSize, results, vekAccuracyDefault);
  });
});
const bool placesInTiles = bench::add("min with position in tiles 8u C1", 1, [](const bench::Images<uint8_t>& i) {
  bench::forEachTile(i.src1, i.stride, [&](const uint8_t* tile) {
    uint8_t value;
    int32_t column, row;
    vekiMinIndx_8u_C1R(tile, i.stride, bench::tileSize, &value, &column, &row);
  });
});

// norm is a parameter, so it is replaced in the constants' names as well: for Inf, 8u and 1 they
// are Inf8u1 and differenceInf8u1. One use thus yields two benchmarks, the norm of src1 and that
// of its difference from src2.
#define NORM(norm, name, type, T, channels, ...)                                                                     \
  const bool norm##type##channels =                                                                                  \
      bench::add<T>("norm " name " " #type " C" #channels, channels, [](const bench::Images<T>& i) {                 \
        vekiNorm_##norm##_##type##_C##channels##R(i.src1, i.stride, bench::size, results __VA_OPT__(, ) __VA_ARGS__); \
      });                                                                                                            \
  const bool difference##norm##type##channels =                                                                      \
      bench::add<T>("norm " name " of difference " #type " C" #channels, channels, [](const bench::Images<T>& i) {   \
        vekiNormDiff_##norm##_##type##_C##channels##R(i.src1, i.stride, i.src2, i.stride, bench::size,               \
                                                      results __VA_OPT__(, ) __VA_ARGS__);                           \
      });
// The infinity norm is called without an accuracy even for floats. For integers __VA_ARGS__ is
// empty and the comma before it does no harm, since NORM's own list may be empty.
#define NORMS(type, T, channels, ...)                \
  NORM(Inf, "inf", type, T, channels)                \
  NORM(L1, "L1", type, T, channels, __VA_ARGS__)     \
  NORM(L2, "L2", type, T, channels, __VA_ARGS__)
NORMS(8u, uint8_t, 1)
NORMS(16u, uint16_t, 1)
NORMS(16s, int16_t, 1)
NORMS(32f, float, 1, vekAccuracyDefault)
NORMS(8u, uint8_t, 3)
NORMS(16u, uint16_t, 3)

#define EXTREMES(type, T)                                                                                            \
  const bool extremes##type = bench::add<T>("min and max " #type " C1", 1, [](const bench::Images<T>& i) {           \
    T low, high;                                                                                                     \
    vekiMinMax_##type##_C1R(i.src1, i.stride, bench::size, &low, &high);                                             \
  });                                                                                                                \
  const bool places##type = bench::add<T>("min and max with position " #type " C1", 1, [](const bench::Images<T>& i) { \
    T value;                                                                                                         \
    int32_t column, row;                                                                                             \
    vekiMinIndx_##type##_C1R(i.src1, i.stride, bench::size, &value, &column, &row);                                  \
    vekiMaxIndx_##type##_C1R(i.src1, i.stride, bench::size, &value, &column, &row);                                  \
  });
EXTREMES(8u, uint8_t)
EXTREMES(16u, uint16_t)
EXTREMES(16s, int16_t)
EXTREMES(32f, float)

const bool quality = bench::add("quality index 8u C1", 1, [](const bench::Images<uint8_t>& i) {
  float index;
  // No image results from this; i.dst is lent to the call as memory to work in.
  vekiQualityIndex_8u32f_C1R(i.src1, i.stride, i.src2, i.stride, bench::size, &index, i.dst);
});
const bool quality3 = bench::add("quality index 8u C3", 3, [](const bench::Images<uint8_t>& i) {
  float index[3];
  vekiQualityIndex_8u32f_C3R(i.src1, i.stride, i.src2, i.stride, bench::size, index, i.dst);
});
const bool moments = bench::add("moments 8u C1", 1, [](const bench::Images<uint8_t>& i) {
  // The size is fixed here, so 400 bytes must be enough for what the library keeps in the state. A
  // plain byte array promises no alignment, hence the alignas.
  alignas(8) uint8_t state[400];
  // The state must be initialized before the call that fills it, and because it is new in each
  // run, this is part of the time.
  vekiMomentInit_64f((VekMomentState*)state, vekAccuracyDefault);
  vekiMoments64f_8u_C1R(i.src1, i.stride, bench::size, (VekMomentState*)state);
});

const bool relative = bench::add("norm L2 relative 8u C1", 1, [](const bench::Images<uint8_t>& i) {
  vekiNormRel_L2_8u_C1R(i.src1, i.stride, i.src2, i.stride, bench::size, results);
});

}  // namespace
