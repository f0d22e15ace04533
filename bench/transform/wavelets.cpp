/*
 * Times one level of a wavelet transform forwards and backwards. The forward run splits the inner
 * part of src1 into four bands laid out two by two in dst; the inverse reads the same layout from
 * src1 and writes the joined image to dst. Each benchmark keeps its Memory in a static made on the
 * first run.
 */
#include <vector>

#include "kit/bench.h"
#include "vek/wavelet.h"

namespace {

// The image is the inner part of a larger one, and so are the bands.
constexpr int margin = 16;
// Half the inner image each way, as a band has one value for every second pixel: a width of 1920
// gives (1920 - 32) / 2 = 944.
constexpr VekImageSize band = {(bench::size.width - 2 * margin) / 2, (bench::size.height - 2 * margin) / 2};
// The coefficients add up to about 1, so flat areas keep their level, while those of high add up
// to 0 and leave nothing of them.
constexpr float low[] = {0.027f, -0.016f, -0.078f, 0.267f, 0.603f, 0.267f, -0.078f, -0.016f, 0.027f};
constexpr float high[] = {0.046f, -0.029f, -0.296f, 0.558f, -0.296f, -0.029f, 0.046f};

template <class Spec>
struct Memory {
  std::vector<uint8_t> spec, work;
  Memory(auto query, auto init, int channels) {
    int32_t specSize = 0, workSize = 0;
    // Lengths 9 and 7 and centres 4 and 3 must agree with the arrays above and the init call
    // below. A reach of 4 pixels stays within the margin of 16.
    query(channels, 9, 4, 7, 3, &specSize, &workSize);
    spec.resize(specSize);
    work.resize(workSize);
    init((Spec*)spec.data(), low, 9, 4, high, 7, 3);
  }
};

// b skips margin rows of stride / 4 floats and margin pixels of channels floats. The right bands
// start half - margin * channels floats further on, just where the left ones end: for one channel
// and packed rows of 1920, 960 - 16 = 944. The lower bands start band.height rows down.
#define WAVELET(channels)                                                                                            \
  const bool forward##channels =                                                                                     \
      bench::add<float>("wavelet forward 32f C" #channels, channels, [](const bench::Images<float>& i) {             \
        static Memory<VekWaveletFwdSpec> m(vekiWTFwdGetSize_32f, vekiWTFwdInit_32f_C##channels##R, channels);        \
        float* const b = i.dst + margin * (i.stride / 4 + channels);                                                 \
        const int half = i.stride / 8, lower = band.height * (i.stride / 4);                                         \
        vekiWTFwd_32f_C##channels##R(i.src1 + margin * (i.stride / 4 + channels), i.stride, b, i.stride, b + lower,  \
                                     i.stride, b + half - margin * channels, i.stride,                               \
                                     b + lower + half - margin * channels, i.stride, band,                           \
                                     (const VekWaveletFwdSpec*)m.spec.data(), m.work.data());                        \
      });                                                                                                            \
  const bool inverse##channels =                                                                                     \
      bench::add<float>("wavelet inverse 32f C" #channels, channels, [](const bench::Images<float>& i) {             \
        static Memory<VekWaveletInvSpec> m(vekiWTInvGetSize_32f, vekiWTInvInit_32f_C##channels##R, channels);        \
        const float* const b = i.src1 + margin * (i.stride / 4 + channels);                                          \
        const int half = i.stride / 8, lower = band.height * (i.stride / 4);                                         \
        vekiWTInv_32f_C##channels##R(b, i.stride, b + lower, i.stride, b + half - margin * channels, i.stride,       \
                                     b + lower + half - margin * channels, i.stride, band,                           \
                                     i.dst + margin * (i.stride / 4 + channels), i.stride,                           \
                                     (const VekWaveletInvSpec*)m.spec.data(), m.work.data());                        \
      });
WAVELET(1)
WAVELET(3)

}  // namespace
