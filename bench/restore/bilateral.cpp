/*
 * Times bilateral filters that replicate the border, for windows of 3, 5 and 9 pixels.
 * Initializing each constant hands bench::add a function, which makes its own static Prepared on
 * the first run and reuses it afterwards, so the setup is paid once. Spec and buffer are shared by
 * those runs, which therefore must not overlap.
 */
#include <vector>

#include "kit/bench.h"
#include "vek/bilateral.h"

namespace {

struct Prepared {
  std::vector<uint8_t> memory, buffer;
  // Points into memory, so memory must keep its size after the constructor, and a copy of this
  // object would still point into the original.
  VekBilateralSpec* spec;

  Prepared(VekElementType type, int channels, int radius) {
    int32_t specSize = 0, bufferSize = 0;
    vekiFilterBilateralBorderGetBufferSize(vekBilateralGaussian, bench::size, radius, type, channels, vekNormKindL1,
                                           &specSize, &bufferSize);
    memory.resize(specSize);
    buffer.resize(bufferSize);
    spec = reinterpret_cast<VekBilateralSpec*>(memory.data());
    vekiFilterBilateralBorderInit(vekBilateralGaussian, bench::size, radius, type, channels, vekNormKindL1, 2500, 9,
                                  spec);
  }
};

// Integer division turns the side into the radius: 3, 5 and 9 give 1, 2 and 4.
#define BILATERAL(type, T, channels, mask)                                                                          \
  const bool bilateral##type##C##channels##_##mask =                                                                \
      bench::add<T>("bilateral " #type " C" #channels " " #mask "x" #mask, channels, [](const bench::Images<T>& i) {\
        static Prepared prepared(vekElement##type, channels, mask / 2);                                             \
        vekiFilterBilateralBorder_##type##_C##channels##R(i.src1, i.stride, i.dst, i.stride, bench::size,           \
                                                          vekBorderReplicate, nullptr, prepared.spec,               \
                                                          prepared.buffer.data());                                  \
      });
#define BILATERALS(type, T, channels)                                                                               \
  BILATERAL(type, T, channels, 3) BILATERAL(type, T, channels, 5) BILATERAL(type, T, channels, 9)
BILATERALS(8u, uint8_t, 1)
BILATERALS(8u, uint8_t, 3)
BILATERALS(32f, float, 1)
BILATERALS(32f, float, 3)

}  // namespace
