/*
 * Registers benchmarks of plain copies of the whole image from src1 to dst, in several types and
 * channel counts.
 */
#include "kit/bench.h"
#include "vek/copy.h"

namespace {

// type picks the function and T the images, so the two must agree.
#define COPY(type, T, channels)                                                                          \
  const bool copy##type##C##channels =                                                                   \
      bench::add<T>("copy " #type " C" #channels, channels, [](const bench::Images<T>& i) {              \
        vekiCopy_##type##_C##channels##R(i.src1, i.stride, i.dst, i.stride, bench::size);                \
      });
COPY(8u, uint8_t, 1)
COPY(8u, uint8_t, 3)
COPY(8u, uint8_t, 4)
COPY(16u, uint16_t, 1)
COPY(32f, float, 1)
COPY(32f, float, 3)

}  // namespace
