/*
 * Registers benchmarks of functions with a single source image: float ones on one or three
 * channels, and integer ones that take a scale shift besides.
 */
#include "kit/bench.h"
#include "vek/unary.h"

namespace {

// The name goes into the benchmark's title and is pasted into the call, so it has to be spelt as
// the library does: UNARY(Sqrt, 3) calls vekiSqrt_32f_C3R.
#define UNARY(name, channels)                                                                             \
  const bool name##C##channels =                                                                          \
      bench::add<float>(#name " 32f C" #channels, channels, [](const bench::Images<float>& i) {           \
        veki##name##_32f_C##channels##R(i.src1, i.stride, i.dst, i.stride, bench::size);                  \
      });
UNARY(Abs, 1)
UNARY(Sqr, 1)
UNARY(Sqrt, 1)
UNARY(Sqrt, 3)
UNARY(Exp, 1)
UNARY(Exp, 3)
UNARY(Ln, 1)
UNARY(Ln, 3)

#define UNARY_SFS(name, type, T, scaleShift)                                                              \
  const bool name##type = bench::add<T>(#name " " #type " C1", 1, [](const bench::Images<T>& i) {         \
    veki##name##_##type##_C1RSfs(i.src1, i.stride, i.dst, i.stride, bench::size, scaleShift);             \
  });
UNARY_SFS(Sqr, 8u, uint8_t, 8)
UNARY_SFS(Sqrt, 8u, uint8_t, -4)
UNARY_SFS(Sqrt, 16s, int16_t, -2)
UNARY_SFS(Exp, 16s, int16_t, 0)
UNARY_SFS(Ln, 8u, uint8_t, -5)
UNARY_SFS(Ln, 16u, uint16_t, -8)

}  // namespace
