/*
 * Registers benchmarks of correlation, squared distance, convolution and absolute differences,
 * most of them over several template sizes. The initialiser of registered makes the calls; they
 * reach bench::add mostly through the template add, whose lambda asks size for the work memory,
 * fetches both buffers from memory and starts run. As benchmarks share these buffers, none may
 * keep a pointer to them for later or run at the same time as another.
 */
#include <vector>

#include "kit/bench.h"
#include "vek/convolution.h"

namespace {

// Memory that all share, since so many results and work buffers would not fit.
void* memory(int which, size_t size) {
  // Index 0 is for results and 1 for work memory, as a run needs both at once. The buffers grow
  // and never shrink; growing may move them, so a pointer from an earlier call with the same index
  // may no longer be valid.
  static std::vector<uint8_t> memories[2];
  if (memories[which].size() < size) memories[which].resize(size);
  return memories[which].data();
}

// A piece of the second image is the kernel or the template. The result is not larger than an image.
template <class T, class D, class Size, class Run>
void add(const std::string& name, int32_t side, int channels, Size size, Run run) {
  const size_t dstBytes = (size_t)bench::size.width * bench::size.height * channels * sizeof(D);
  bench::add<T>(name + " " + std::to_string(side), channels, [=](const bench::Images<T>& i) {
    const VekImageSize small = {side, side};
    // Stays 0 if size does nothing, as in DIFFERENCES.
    int32_t workSize = 0;
    size(bench::size, small, &workSize);
    // The result's rows are packed and sized by D, not by i.stride: 8u sources with float results
    // need four times the bytes.
    run(i, small, static_cast<D*>(memory(0, dstBytes)), bench::size.width * channels * (int32_t)sizeof(D),
        static_cast<uint8_t*>(memory(1, workSize)));
  }, dstBytes);
}

// vekShapeValid is in each mode: the result covers the positions where the template lies wholly
// inside the image, so a side of 32 on a width of 100 gives 69 columns.
constexpr VekAlgorithmMode plain = vekShapeValid, normalized = vekShapeValid | vekCorrNormalized,
                           zeroMean = vekShapeValid | vekCorrZeroMean;

// query and run have to belong together and get the same mode, since the one sizes the memory that
// the other uses.
template <class T, class Run>
void addMatching(const std::string& name, VekAlgorithmMode mode, decltype(&vekiCrossCorrNormGetBufferSize) query,
                 Run run) {
  for (const int32_t side : {2, 9, 32, 128})
    add<T, float>(name + ", template", side, 1,
                  [=](VekImageSize image, VekImageSize tpl, int32_t* size) { query(image, tpl, mode, size); },
                  [=](const bench::Images<T>& i, VekImageSize tpl, float* dst, int32_t stride, uint8_t* work) {
                    run(i.src1, i.stride, bench::size, i.src2, i.stride, tpl, dst, stride, mode, work);
                  });
}

// The tail ends with its own comma: "30000," puts an argument before plain in the integer calls,
// and an empty tail leaves the float call without it.
#define CONVOLUTION(type, T, element, channels, ...)                                                                  \
  for (const int32_t side : {3, 7, 15, 31})                                                                           \
    add<T, T>("convolution " #type " C" #channels ", kernel", side, channels,                                         \
              [](VekImageSize image, VekImageSize kernel, int32_t* size) {                                            \
                vekiConvGetBufferSize(image, kernel, element, channels, plain, size);                                 \
              },                                                                                                      \
              [](const bench::Images<T>& i, VekImageSize kernel, T* dst, int32_t stride, uint8_t* work) {             \
                vekiConv_##type##_C##channels##R(i.src1, i.stride, bench::size, i.src2, i.stride, kernel, dst,        \
                                                 stride, __VA_ARGS__ plain, work);                                    \
              });

// Here the tail begins with the comma. These functions get no work memory, so size does nothing
// and nullptr is passed.
#define DIFFERENCES(name, T, D, ...)                                                                                  \
  for (const int32_t side : {8, 32})                                                                                  \
    add<T, D>("absolute differences " #name ", template", side, 1, [](auto...) {},                                    \
              [](const bench::Images<T>& i, VekImageSize tpl, D* dst, int32_t stride, uint8_t*) {                  \
                vekiSAD_##name(i.src1, i.stride, bench::size, i.src2, i.stride, tpl, dst, stride,                  \
                               vekShapeValid __VA_ARGS__, nullptr);                                                   \
              });

// A lambda called on the spot, because loops and functions returning void cannot initialise a
// constant themselves.
const bool registered = [] {
  addMatching<uint8_t>("correlation 8u C1", plain, vekiCrossCorrNormGetBufferSize, vekiCrossCorrNorm_8u32f_C1R);
  addMatching<float>("correlation 32f C1", plain, vekiCrossCorrNormGetBufferSize, vekiCrossCorrNorm_32f_C1R);
  addMatching<float>("normalised correlation 32f C1", normalized, vekiCrossCorrNormGetBufferSize,
                     vekiCrossCorrNorm_32f_C1R);
  addMatching<uint8_t>("coefficient 8u C1", zeroMean, vekiCrossCorrNormGetBufferSize, vekiCrossCorrNorm_8u32f_C1R);
  addMatching<float>("coefficient 32f C1", zeroMean, vekiCrossCorrNormGetBufferSize, vekiCrossCorrNorm_32f_C1R);
  addMatching<uint8_t>("squared distance 8u C1", plain, vekiSqrDistanceNormGetBufferSize,
                       vekiSqrDistanceNorm_8u32f_C1R);
  addMatching<float>("squared distance 32f C1", plain, vekiSqrDistanceNormGetBufferSize, vekiSqrDistanceNorm_32f_C1R);
  CONVOLUTION(8u, uint8_t, vekElement8u, 1, 30000, )
  CONVOLUTION(8u, uint8_t, vekElement8u, 3, 30000, )
  CONVOLUTION(16s, int16_t, vekElement16s, 1, 30000, )
  CONVOLUTION(16s, int16_t, vekElement16s, 3, 30000, )
  CONVOLUTION(32f, float, vekElement32f, 1)
  CONVOLUTION(32f, float, vekElement32f, 3)
  bench::add("convolution 8u C1, a strip with 3x127", 1, [](const bench::Images<uint8_t>& i) {
    // Strip and kernel are both 3 wide, so the result is one column of height - 126 bytes, the
    // number passed at the end. The template add does not fit, as it works with the whole image
    // and square kernels.
    const VekImageSize strip = {3, bench::size.height}, kernel = {3, 127};
    int32_t workSize = 0;
    vekiConvGetBufferSize(strip, kernel, vekElement8u, 1, plain, &workSize);
    vekiConv_8u_C1R(i.src1, i.stride, strip, i.src2, i.stride, kernel, i.dst, i.stride, 30000, plain,
                    static_cast<uint8_t*>(memory(1, workSize)));
  }, bench::size.height - 126);
  DIFFERENCES(8u32s_C1RSfs, uint8_t, int32_t, , 0)
  DIFFERENCES(16u32s_C1RSfs, uint16_t, int32_t, , 0)
  DIFFERENCES(32f_C1R, float, float)
  return true;
}();

}  // namespace
