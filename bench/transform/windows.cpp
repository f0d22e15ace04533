/*
 * Times Hamming and Bartlett windows applied to whole images. Each benchmark's work memory is a
 * static, allocated on the first run and reused.
 */
#include <vector>

#include "kit/bench.h"
#include "vek/window.h"

namespace {

// The work size, 4 bytes per row and column and 128 more, is the same for all the functions, so it
// must suffice for the neediest.
#define WINDOW(title, name, type, T)                                                                            \
  const bool name##type = bench::add<T>(title " " #type " C1", 1, [](const bench::Images<T>& i) {               \
    static std::vector<uint8_t> work((bench::size.width + bench::size.height) * 4 + 128);                       \
    veki##name##_##type##_C1R(i.src1, i.stride, i.dst, i.stride, bench::size, work.data());                     \
  });
WINDOW("window hamming separable", WinHammingSep, 8u, uint8_t)
WINDOW("window hamming separable", WinHammingSep, 32f, float)
WINDOW("window hamming", WinHamming, 8u, uint8_t)
WINDOW("window hamming", WinHamming, 32f, float)
WINDOW("window bartlett", WinBartlett, 32f, float)

}  // namespace
