/*
 * Registers a benchmark of the dot product for several pixel types and channel counts while its
 * constants are initialised; the results stay in a local array.
 */
#include "kit/bench.h"
#include "vek/dotprod.h"

namespace {

// The tail must bring its own leading comma: with ", vekAccuracyDefault" as __VA_ARGS__, the float
// calls gain an argument after sums.
#define DOT_PROD(type, T, channels, ...)                                                                       \
  const bool dotProd##type##C##channels =                                                                      \
      bench::add<T>("dot product " #type " C" #channels, channels, [](const bench::Images<T>& i) {             \
        double sums[4];                                                                                        \
        vekiDotProd_##type##64f_C##channels##R(i.src1, i.stride, i.src2, i.stride, bench::size, sums __VA_ARGS__); \
      });
DOT_PROD(8u, uint8_t, 1)
DOT_PROD(8u, uint8_t, 3)
DOT_PROD(16u, uint16_t, 1)
DOT_PROD(16s, int16_t, 4)
DOT_PROD(32s, int32_t, 1)
DOT_PROD(32f, float, 1, , vekAccuracyDefault)
DOT_PROD(32f, float, 3, , vekAccuracyDefault)

}  // namespace
