#include "kit/bench.h"
#include "vek/norms.h"
#include "vek/statistics.h"

namespace {

double results[4];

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

const bool relative = bench::add("norm L2 relative 8u C1", 1, [](const bench::Images<uint8_t>& i) {
  vekiNormRel_L2_8u_C1R(i.src1, i.stride, i.src2, i.stride, bench::size, results);
});

}  // namespace
