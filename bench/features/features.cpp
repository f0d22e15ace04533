/*
 * Registers benchmarks of gradients, local binary patterns and HOG descriptors. The gradients and
 * the LBP modes write to destination<D>, which benchmarks with the same result type share; static
 * work buffers are allocated on the first call. The HOG benchmarks go through describe and differ
 * in the step between windows.
 */
#include <vector>

#include "kit/bench.h"
#include "vek/gradient.h"
#include "vek/hog.h"
#include "vek/lbp.h"

namespace {

constexpr size_t pixels = (size_t)bench::size.width * bench::size.height;

// One element per pixel, so it holds results of one channel. The order in which a variable
// template is initialised is not fixed relative to the constants here, so it can be used inside
// the lambdas but not while registering.
template <class D>
std::vector<D> destination(pixels);

// One result alone: gx, gy and magnitude are written at the cost of a copy each, the angle at more.
#define GRADIENT(types, S, D, element, layout, channels, value)                                                      \
  const bool magnitude##types##layout = bench::add<S>(                                                               \
      "gradient magnitude " #types " " #layout, channels, [](const bench::Images<S>& i) {                            \
        int32_t size = 0;                                                                                            \
        vekiGradientVectorGetBufferSize(bench::size, 33, element, channels, &size);                                  \
        static std::vector<uint8_t> buffer(size);                                                                    \
        vekiGradientVectorSobel_##types##_##layout##R(                                                               \
            i.src1, i.stride, nullptr, 0, nullptr, 0, destination<D>.data(), bench::size.width * (int)sizeof(D),     \
            nullptr, 0, bench::size, 33, vekNormKindL2, vekBorderReplicate, value, buffer.data());                   \
      }, pixels * sizeof(D));
// The last argument is pasted into the lambda, where i is its parameter: C3C1 takes a pointer in
// the place where C1 takes a number.
GRADIENT(8u16s, uint8_t, int16_t, vekElement8u, C1, 1, 0)
GRADIENT(8u16s, uint8_t, int16_t, vekElement8u, C3C1, 3, i.src1)
GRADIENT(16s32f, int16_t, float, vekElement16s, C1, 1, 0)
GRADIENT(32f, float, float, vekElement32f, C1, 1, 0)
GRADIENT(32f, float, float, vekElement32f, C3C1, 3, i.src1)

const bool angle = bench::add("gradient angle 8u C1", 1, [](const bench::Images<uint8_t>& i) {
  static std::vector<uint8_t> buffer(20000);
  // The null pointers with stride 0 leave out gx, gy and the magnitude. The angle is a float even
  // though the gradients are 16s, hence 4 bytes per pixel.
  vekiGradientVectorSobel_8u16s_C1R(i.src1, i.stride, nullptr, 0, nullptr, 0, nullptr, 0, destination<float>.data(),
                                    bench::size.width * 4, bench::size, 33, vekNormKindL2, vekBorderReplicate, 0,
                                    buffer.data());
}, pixels * 4);

// S is the source's type and D the result's, and the stride follows D: 5x5 8u16u writes 2 bytes
// per pixel.
#define LBP(mask, types, S, D)                                                                                       \
  const bool lbp##mask##types = bench::add<S>("lbp " #mask " " #types, 1, [](const bench::Images<S>& i) {            \
    vekiLBPImageMode##mask##_##types##_C1R(i.src1, i.stride, destination<D>.data(),                                  \
                                           bench::size.width * (int)sizeof(D), bench::size,                          \
                                           vekLbpFromLeftClockwise, vekBorderReplicate, 0);                          \
  }, pixels * sizeof(D));
LBP(3x3, 8u, uint8_t, uint8_t)
LBP(3x3, 32f8u, float, uint8_t)
LBP(5x5, 8u, uint8_t, uint8_t)
LBP(5x5, 8u16u, uint8_t, uint16_t)
LBP(5x5, 32f16u, float, uint16_t)

#define CORRELATION(type, T)                                                                                         \
  const bool correlation##type = bench::add<T>("lbp correlation " #type, 1, [](const bench::Images<T>& i) {          \
    vekiLBPImageHorizCorr_##type##_C1R(i.src1, i.stride, i.src2, i.stride, i.dst, i.stride, bench::size, 5,          \
                                       vekBorderReplicate, 0);                                                       \
  });
CORRELATION(8u, uint8_t)
CORRELATION(16u, uint16_t)

// Windows of 64 x 128 pixels in a region of 640 x 480, over copying the region's bytes.
void describe(const bench::Images<uint8_t>& i, int step) {
  constexpr VekImageSize roi = {640, 480};
  const VekHogConfig config = {0, 8, 16, 8, 9, 8, 0.2f, 64, 128};
  static std::vector<uint8_t> spec(4168), buffer(12 * roi.width * roi.height);
  // A window has 7 * 15 blocks of 4 cells with 9 bins, 3780 values. Step 8 gives (640 - 64) / 8 +
  // 1 = 73 by (480 - 128) / 8 + 1 = 45 windows; a smaller step would overrun the vector.
  static std::vector<float> descriptors(3780 * 73 * 45);
  // The spec has to be filled before vekiHOG_8u32f_C1R reads it; this and the list of windows are
  // made anew in each call.
  vekiHOGInit(&config, (VekHogSpec*)spec.data());
  std::vector<VekImagePoint> windows;
  // Windows stay wholly inside the region: a step of 640 leaves one, at (0, 0), and 128 leaves 5 *
  // 3 = 15.
  for (int y = 0; y + 128 <= roi.height; y += step)
    for (int x = 0; x + 64 <= roi.width; x += step) windows.push_back({x, y});
  vekiHOG_8u32f_C1R(i.src1, i.stride, roi, windows.data(), (int)windows.size(), descriptors.data(),
                    (const VekHogSpec*)spec.data(), vekBorderReplicate, 0, buffer.data());
}
const bool hogOne = bench::add("hog 8u C1, one window", 1, [](const auto& i) { describe(i, 640); }, 640 * 480);
const bool hogApart = bench::add("hog 8u C1, windows apart", 1, [](const auto& i) { describe(i, 128); }, 640 * 480);
const bool hogDense = bench::add("hog 8u C1, windows 8 apart", 1, [](const auto& i) { describe(i, 8); }, 640 * 480);

}  // namespace
