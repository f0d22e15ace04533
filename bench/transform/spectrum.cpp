/*
 * Times magnitudes, phases, products and conversions of spectra, stored either as complex pixels
 * or packed into a real image. Complex images are the kit's two-channel float images under a cast;
 * a real image beside them has half the bytes per row, hence i.stride / 2.
 */
#include <vector>

#include "kit/bench.h"
#include "vek/polar.h"
#include "vek/spectrum.h"

namespace {

// Bytes of a one-channel float image. Benchmarks that read two channels but write one pass it to
// bench::add as the size of their result.
constexpr size_t floats = (size_t)bench::size.width * bench::size.height * sizeof(float);

// A complex image is one of two channels.
#define MEASURE(title, name)                                                                                    \
  const bool measured##name = bench::add<float>(title " 32f C1", 2, [](const bench::Images<float>& i) {         \
    veki##name##_32fc32f_C1R((const Vek32fc*)i.src1, i.stride, i.dst, i.stride / 2, bench::size);               \
  }, floats);                                                                                                   \
  const bool measuredPacked##name = bench::add<float>(title " packed 32f C1", 1, [](const bench::Images<float>& i) { \
    static std::vector<uint8_t> work(bench::size.width * 8 + 64);                                               \
    veki##name##Pack_32f_C1R(i.src1, i.stride, i.dst, i.stride, bench::size, work.data());                      \
  });
// Each use yields two benchmarks, one from complex pixels and one from packed. The latter needs
// work memory, 8 bytes per column and 64 more, which a static keeps between runs.
MEASURE("magnitude", Magnitude)
MEASURE("phase", Phase)

const bool polar = bench::add<float>("polar to complex 32f C1", 2, [](const bench::Images<float>& i) {
  // Both sources are single planes of floats, so one stride, half the complex one, serves the two.
  vekiPolarToCart_32fc_C1R(i.src1, i.src2, i.stride / 2, bench::size, (Vek32fc*)i.dst, i.stride);
});

#define MUL_PACK(channels)                                                                                           \
  const bool mulPack##channels =                                                                                     \
      bench::add<float>("multiply packed 32f C" #channels, channels, [](const bench::Images<float>& i) {             \
        vekiMulPack_32f_C##channels##R(i.src1, i.stride, i.src2, i.stride, i.dst, i.stride, bench::size);            \
      });
MUL_PACK(1)
MUL_PACK(3)
MUL_PACK(4)

const bool extended = bench::add<float>("packed to complex 32f C1", 2, [](const bench::Images<float>& i) {
  vekiPackToCplxExtend_32f32fc_C1R(i.src1, bench::size, i.stride / 2, (Vek32fc*)i.dst, i.stride);
});
const bool packed = bench::add<float>("complex to packed 32f C1", 2, [](const bench::Images<float>& i) {
  vekiCplxExtendToPack_32fc32f_C1R((const Vek32fc*)i.src1, i.stride, bench::size, i.dst, i.stride / 2);
}, floats);

}  // namespace
