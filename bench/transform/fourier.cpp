/*
 * Times Fourier and cosine transforms at several image sizes. One initializer loops over the sizes
 * and calls add four times for each, with lambdas that hide the differences between the library's
 * size and init calls. add registers the benchmark at once but leaves the Blocks, spec and work
 * memory, to the first run, so benchmarks that are not run do not allocate them.
 */
#include "vek/fourier.h"

#include <memory>
#include <vector>

#include "kit/bench.h"

namespace {

struct Blocks {
  std::vector<uint8_t> spec, work;

  template <class GetSize, class Init>
  Blocks(GetSize getSize, Init init) {
    int32_t specSize = 0, initSize = 0, workSize = 0;
    getSize(&specSize, &initSize, &workSize);
    spec.resize(specSize);
    work.resize(workSize);
    // The init memory is a temporary that lives until init returns. The extra byte keeps the
    // vector from being empty, when data() may be null.
    init(spec.data(), std::vector<uint8_t>(initSize + 1).data());
  }
};

// Images of any size, in memory for eight floats per pixel of the usual one.
template <class Pixel, class Spec, class Operation, class GetSize, class Init>
void add(const char* name, VekImageSize size, Operation operation, GetSize getSize, Init init) {
  // A unique_ptr captured by itself would make the lambda impossible to copy; with the shared_ptr
  // around it, all copies fill and use the same Blocks.
  const auto blocks = std::make_shared<std::unique_ptr<Blocks>>();  // made when the benchmark runs
  // Rows are packed for this size, not spaced by i.stride, since a width such as 4096 may exceed
  // the usual one. The largest case, 1920x1080 complex pixels, takes 8 bytes per pixel.
  const int32_t stride = size.width * sizeof(Pixel);
  bench::add<float>(name + (" " + std::to_string(size.width)) + "x" + std::to_string(size.height), 8,
                    [=](const bench::Images<float>& i) {
                      if (!*blocks) *blocks = std::make_unique<Blocks>(getSize, init);
                      operation(reinterpret_cast<const Pixel*>(i.src1), stride, reinterpret_cast<Pixel*>(i.dst), stride,
                                reinterpret_cast<const Spec*>((*blocks)->spec.data()), (*blocks)->work.data());
                    },
                    (size_t)stride * size.height);
}

const bool registered = [] {
  // The sizes go from powers of two to awkward ones: 1366 is 2 * 683 and 1031 is prime, so small
  // factors do not suffice.
  constexpr VekTransformScaling scaling = vekScaleInverseByN;
  for (const VekImageSize size :
       {VekImageSize{64, 64}, {1024, 1024}, {4096, 64}, {1920, 1080}, {1366, 768}, {1031, 256}}) {
    const auto complexSize = [=](auto... sizes) { return vekiDFTGetSize_C_32fc(size, scaling, 0, sizes...); };
    const auto complexInit = [=](uint8_t* spec, uint8_t* memory) {
      return vekiDFTInit_C_32fc(size, scaling, 0, reinterpret_cast<VekDftSpec*>(spec), memory);
    };
    add<Vek32fc, VekDftSpec>("complex DFT", size, vekiDFTFwd_CToC_32fc_C1R, complexSize, complexInit);

    const auto realSize = [=](auto... sizes) { return vekiDFTGetSize_R_32f(size, scaling, 0, sizes...); };
    const auto realInit = [=](uint8_t* spec, uint8_t* memory) {
      return vekiDFTInit_R_32f(size, scaling, 0, reinterpret_cast<VekDftSpec*>(spec), memory);
    };
    add<float, VekDftSpec>("real DFT", size, vekiDFTFwd_RToPack_32f_C1R, realSize, realInit);
    add<float, VekDftSpec>("real inverse DFT", size, vekiDFTInv_PackToR_32f_C1R, realSize, realInit);

    add<float, VekDct2DSpec>("DCT", size, vekiDCTFwd_32f_C1R,
                             [=](auto... sizes) { return vekiDCTFwdGetSize_32f(size, sizes...); },
                             [=](uint8_t* spec, uint8_t* memory) {
                               return vekiDCTFwdInit_32f(reinterpret_cast<VekDct2DSpec*>(spec), size, memory);
                             });
  }
  return true;
}();

}  // namespace
