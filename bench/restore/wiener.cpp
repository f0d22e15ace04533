/*
 * Times Wiener filters over windows of 3, 5 and 31 pixels, with a noise level that is 0 in the
 * case named estimated. The output shrinks with the window so that each window lies inside the
 * image: a side of 31 takes 30 off the width and the height. Each benchmark has its own static
 * buffer, sized on the first run for its window and channels.
 */
#include <vector>

#include "kit/bench.h"
#include "vek/wiener.h"

namespace {

// Without the rows and columns at the edge, which have no whole window.
#define WIENER(type, T, channels, mask, level, name)                                                                 \
  const bool wiener##type##C##channels##_##mask##name =                                                              \
      bench::add<T>("wiener " #type " C" #channels " " #mask "x" #mask " " #name, channels,                          \
                    [](const bench::Images<T>& i) {                                                                  \
        const VekImageSize roi = {bench::size.width - mask + 1, bench::size.height - mask + 1};                      \
        int32_t size = 0;                                                                                            \
        vekiFilterWienerGetBufferSize(roi, {mask, mask}, channels, &size);                                           \
        static std::vector<uint8_t> buffer(size);                                                                    \
        float noise[] = {level, level, level, level};                                                                \
        vekiFilterWiener_##type##_C##channels##R(i.src1, i.stride, i.dst, i.stride, roi, {mask, mask},               \
                                                 {mask - 1, mask - 1}, noise, buffer.data());                        \
      });
// The noise array is local and filled anew in each run, so a level of 0 is 0 again every time,
// whatever the call leaves there.
WIENER(8u, uint8_t, 1, 3, 0.01f, given)
WIENER(8u, uint8_t, 1, 5, 0.01f, given)
WIENER(8u, uint8_t, 1, 5, 0, estimated)
WIENER(8u, uint8_t, 1, 31, 0.01f, given)
WIENER(8u, uint8_t, 3, 5, 0.01f, given)
WIENER(16s, int16_t, 1, 5, 0.01f, given)
WIENER(32f, float, 1, 3, 0.01f, given)
WIENER(32f, float, 1, 5, 0.01f, given)
WIENER(32f, float, 1, 31, 0.01f, given)
WIENER(32f, float, 3, 5, 0.01f, given)

}  // namespace
