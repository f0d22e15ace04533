/*
 * Times the filter with an arbitrary float kernel. While benchmarks are being registered, each one
 * builds its spec and work buffer, and its lambda keeps them through a shared pointer, so the
 * timed loop holds nothing but the filter call. The same filters run with two kernel scales, to
 * compare kernels of exact sixteenths with others.
 */
#include <algorithm>
#include <memory>
#include <vector>

#include "kit/bench.h"
#include "vek/generalfilter.h"

namespace {

// The memory behind one benchmark's calls. The spec is initialised once and then only read, while
// `work` is scratch space written by the calls.
struct Prepared {
  std::vector<uint8_t> specMemory, work;
  const VekFilterBorderSpec* spec() const { return reinterpret_cast<const VekFilterBorderSpec*>(specMemory.data()); }

  // A kernel that falls off from its middle: `unit` times whole numbers.
  Prepared(VekImageSize size, float unit, VekElementType type, int channels) {
    int32_t specSize, workSize;
    // Both sizes depend on the image size as well as the kernel, so a Prepared fits calls on
    // regions of bench::size.
    vekiFilterBorderGetSize(size, bench::size, type, vekElement32f, channels, &specSize, &workSize);
    specMemory.resize(specSize);
    work.resize(workSize);
    std::vector<float> kernel;
    // For 3 x 3 the factors along each axis are 1, 2, 1, giving rows of 1 2 1, 2 4 2 and 1 2 1
    // times `unit`; with 0.0625 these add up to 1. An even side has two middles: 1, 2, 2, 1 for 4.
    for (int y = 0; y < size.height; ++y)
      for (int x = 0; x < size.width; ++x)
        kernel.push_back(unit * std::min(x + 1, size.width - x) * std::min(y + 1, size.height - y));
    vekiFilterBorderInit_32f(kernel.data(), size, type, channels, vekRoundNearestEven,
                             reinterpret_cast<VekFilterBorderSpec*>(specMemory.data()));
  }
};

// Integers have a shorter way for kernels of multiples of a power of two.
#define GENERAL(type, T, layout, channels, width, height, unit, name)                                                \
  bench::add<T>("general " #type " " #layout " " #width "x" #height name, channels,                                  \
                [p = std::make_shared<Prepared>(VekImageSize{width, height}, unit, vekElement##type, channels)](     \
                    const bench::Images<T>& i) {                                                                     \
    const T value[4] = {};                                                                                           \
    vekiFilterBorder_##type##_##layout##R(i.src1, i.stride, i.dst, i.stride, bench::size, vekBorderReplicate, value, \
                                          p->spec(), p->work.data());                                                \
  });
// An empty `name` is allowed: it vanishes from the joined string literals and leaves the plain
// title.
#define GENERALS(type, T, layout, channels, unit, name) \
  GENERAL(type, T, layout, channels, 3, 3, unit, name)  \
  GENERAL(type, T, layout, channels, 4, 4, unit, name)  \
  GENERAL(type, T, layout, channels, 11, 11, unit, name)

// The lambda gives the registration statements a place to run during static initialisation; the
// constant's value carries no information.
const bool registered = [] {
  GENERALS(8u, uint8_t, C1, 1, 0.011f, )
  GENERALS(8u, uint8_t, C3, 3, 0.011f, )
  GENERALS(8u, uint8_t, C4, 4, 0.011f, )
  GENERALS(16u, uint16_t, C1, 1, 0.011f, )
  GENERALS(16s, int16_t, C1, 1, 0.011f, )
  GENERALS(32f, float, C1, 1, 0.011f, )
  GENERALS(32f, float, C3, 3, 0.011f, )
  GENERALS(32f, float, C4, 4, 0.011f, )
  GENERAL(8u, uint8_t, C1, 1, 1, 7, 0.011f, )
  GENERAL(32f, float, C3, 3, 1, 7, 0.011f, )
  GENERAL(32f, float, C4, 4, 9, 1, 0.011f, )
  GENERALS(8u, uint8_t, C1, 1, 0.0625f, " sixteenths")
  GENERALS(8u, uint8_t, C3, 3, 0.0625f, " sixteenths")
  GENERALS(16u, uint16_t, C1, 1, 0.0625f, " sixteenths")
  return true;
}();

}  // namespace
