/*
 * Times derivative and sharpening filters, whose results may have another element type than their
 * source. Static initialisers register one lambda per filter, type, layout and mask. When run, a
 * lambda reads the harness's noise image but writes to a vector shared by all benchmarks of the
 * same destination type, and the harness is told the real number of destination bytes.
 */
#include <vector>

#include "kit/bench.h"
#include "vek/edges.h"

namespace {

constexpr size_t pixels = (size_t)bench::size.width * bench::size.height;

// Four elements per pixel leave room for the one and three channels used below. The images' own
// dst has the source's type, so for 8u to 16s it would hold only half the bytes needed.
template <class D>
std::vector<D> destination(4 * pixels);

// The destination stride is computed from D, not taken from the images: for 8u16s C1 it is 1920 *
// 1 * 2 = 3840 bytes against a source stride of 1920. The last argument of add likewise replaces
// its default, which would count bytes of S. `value` is 0 for one channel and nullptr for three,
// as the two kinds of call differ in that parameter.
#define FILTER(name, filter, layout, type, S, D, channels, srcType, dstType, mask, value)                            \
  const bool filter##type##layout##mask = bench::add<S>(                                                             \
      name " " #layout, channels, [](const bench::Images<S>& i) {                                                    \
        int32_t size = 0;                                                                                            \
        vekiFilter##filter##BorderGetBufferSize(bench::size, mask, srcType, dstType, channels, &size);               \
        static std::vector<uint8_t> buffer(size);                                                                    \
        vekiFilter##filter##Border_##type##_##layout##R(i.src1, i.stride, destination<D>.data(),                     \
            bench::size.width * channels * (int)sizeof(D), bench::size, mask, vekBorderReplicate, value,             \
            buffer.data());                                                                                          \
      }, pixels * channels * sizeof(D));
#define DERIVATIVE(name, filter, mask)                                                                               \
  FILTER(name " 8u", filter, C1, 8u16s, uint8_t, int16_t, 1, vekElement8u, vekElement16s, mask, 0)                   \
  FILTER(name " 32f", filter, C1, 32f, float, float, 1, vekElement32f, vekElement32f, mask, 0)
DERIVATIVE("sobel 3x3", SobelVert, 33)
DERIVATIVE("sobel 5x5", SobelVert, 55)
DERIVATIVE("sobel horizontal 3x3", SobelHoriz, 33)
DERIVATIVE("scharr", ScharrVertMask, 33)
DERIVATIVE("roberts", RobertsDown, 33)
FILTER("sobel 3x3 16s", SobelVert, C1, 16s, int16_t, int16_t, 1, vekElement16s, vekElement16s, 33, 0)

#define SHARPEN(name, filter, mask)                                                                                  \
  FILTER(name " 8u", filter, C1, 8u, uint8_t, uint8_t, 1, vekElement8u, vekElement8u, mask, 0)                       \
  FILTER(name " 8u", filter, C3, 8u, uint8_t, uint8_t, 3, vekElement8u, vekElement8u, mask, nullptr)                 \
  FILTER(name " 16s", filter, C1, 16s, int16_t, int16_t, 1, vekElement16s, vekElement16s, mask, 0)                   \
  FILTER(name " 32f", filter, C1, 32f, float, float, 1, vekElement32f, vekElement32f, mask, 0)
SHARPEN("laplace 3x3", Laplace, 33)
SHARPEN("laplace 5x5", Laplace, 55)
SHARPEN("highpass 5x5", Hipass, 55)
SHARPEN("sharpen", Sharpen, 33)

}  // namespace
