// The initialisations of the resize methods.
#include <algorithm>

#include "frame/exports.h"
#include "frame/fp_control.h"
#include "resize/spec.h"
#include "resize/weights.h"

namespace vek {

namespace {

bool isAtLeast(VekImageSize size, int32_t length) { return size.width >= length && size.height >= length; }

// A spec with room for the source position and `weights` values of type T for each destination position.
template <class T>
ResizeSpec& makeSpec(VekResizeSpec* caller, VekInterpolationMethod interpolation, int32_t halfWidth, VekImageSize src,
                     VekImageSize dst, size_t weights = 1, size_t alignment = alignof(T)) {
  ResizeSpec& spec = resizeSpec(caller);
  spec = {};
  spec.tag = resizeTag;
  spec.interpolation = interpolation;
  spec.halfWidthX = spec.halfWidthY = halfWidth;
  spec.borders = {halfWidth, halfWidth, halfWidth, halfWidth};
  spec.y = makeAxis(src.height, dst.height);
  spec.x = makeAxis(src.width, dst.width);
  Parts parts(sizeof(ResizeSpec));
  for (ResizeAxis* const axis : {&spec.y, &spec.x}) axis->index = parts.take<int32_t>(axis->dstLength);
  for (ResizeAxis* const axis : {&spec.y, &spec.x})
    axis->weights = {parts.take<T>(axis->dstLength * weights, alignment).distance};
  return spec;
}

// Fills the tables: the weights of a sample are weigh(how far it lies behind its source position, from 0 to 1). The
// centres of the outermost pixels lie half a pixel from the edges of both images.
template <class T, class F>
void placeSamples(ResizeSpec& spec, F weigh) {
  for (ResizeAxis* const axis : {&spec.y, &spec.x}) {
    int32_t* const index = axis->index.in(spec);
    T* const weights = reinterpret_cast<T*>(axis->weights.in(spec));
    const double step = ratio(*axis), firstHigh = (double)axis->srcLength - spec.halfWidthX;
    for (int32_t i = 0; i < axis->dstLength; ++i) {
      const double at = (i + 0.5) * step - 0.5;
      index[i] = (int32_t)std::floor(at);
      weights[i] = weigh(at - index[i]);
      axis->lowEdgeCount += at < spec.halfWidthX - 1;
      axis->highEdgeCount += at >= firstHigh;
    }
  }
}

VekStatus initNearest(VekImageSize src, VekImageSize dst, VekResizeSpec* caller) {
  if (Check check = checkSizes(src, dst, caller)) return check;
  ResizeSpec& spec = makeSpec<uint8_t>(caller, vekInterpNearest, 0, src, dst, 0);
  for (const ResizeAxis* const axis : {&spec.y, &spec.x}) {
    int32_t* const index = axis->index.in(spec);
    // A sample on the edge between two pixels takes the first.
    const double step = (double)axis->srcLength / axis->dstLength;
    for (int32_t i = 0; i < axis->dstLength; ++i) index[i] = (int32_t)((i + 0.5) * step - 1e-10);
  }
  return vekStatusOk;
}

template <class T>
VekStatus initLinear(VekImageSize src, VekImageSize dst, VekResizeSpec* caller) {
  if (Check check = checkSizes(src, dst, caller).require(isAtLeast(src, 2), vekStatusInvalidSize)) return check;
  ResizeSpec& spec = makeSpec<T>(caller, vekInterpLinear, 1, src, dst);
  if (sizeof(T) == sizeof(double)) spec.tag = resizeTag64f;
  placeSamples<T>(spec, [](double fraction) { return (T)fraction; });
  return vekStatusOk;
}

VekStatus initLinear8u(VekImageSize src, VekImageSize dst, VekResizeSpec* caller) {
  if (Check check = checkSizes(src, dst, caller).require(isAtLeast(src, 2), vekStatusInvalidSize)) return check;
  ResizeSpec& spec = makeSpec<int16_t>(caller, vekInterpLinear, 1, src, dst);
  spec.linearWeights = LinearWeights::fixed;
  placeSamples<int16_t>(spec, [](double fraction) { return fixedWeight((int32_t)(fraction * 16384 + 1e-7)); });
  return vekStatusOk;
}

// Weights too small for a normal number become 0, and raise no flag that the caller would see.
class WeightScope {
 public:
  ~WeightScope() { setMxcsrMasked(previous_, bits | underflowFlag); }

 private:
  static constexpr uint32_t bits = 0x8800, underflowFlag = 0x10;  // flush to zero, no underflow exception
  const uint32_t previous_ = setMxcsrMasked(bits, bits);
};

template <size_t Taps, class F>
[[gnu::noinline]] void initTaps(VekImageSize src, VekImageSize dst, VekResizeSpec* caller,
                                VekInterpolationMethod interpolation, F weigh) {
  ResizeSpec& spec = makeSpec<float>(caller, interpolation, Taps / 2, src, dst, Taps, 16);
  placeSamples<std::array<float, Taps>>(spec, [=](double fraction) { return weigh((float)fraction); });
}

VekStatus initCubic(VekImageSize src, VekImageSize dst, float b, float c, VekResizeSpec* caller, const void* buffer) {
  if (Check check = checkSizes(src, dst, caller, buffer).require(isAtLeast(src, 4), vekStatusInvalidSize)) return check;
  const WeightScope scope;
  initTaps<4>(src, dst, caller, vekInterpCubic, [=](float fraction) { return cubicCoeffs(fraction, b, c); });
  return vekStatusOk;
}

VekStatus initLanczos(VekImageSize src, VekImageSize dst, uint32_t lobes, VekResizeSpec* caller, const void* buffer) {
  if (Check check = checkSizes(src, dst, caller, buffer)
                        .require(lobes == 2 || lobes == 3, vekStatusCombinationNotImplemented)
                        .require(isAtLeast(src, lobes == 2 ? 4 : 6), vekStatusInvalidSize))
    return check;
  const WeightScope scope;
  if (lobes == 2) initTaps<4>(src, dst, caller, vekInterpLanczos, lanczosCoeffs2Lobe);
  else initTaps<6>(src, dst, caller, vekInterpLanczos, lanczosCoeffs3Lobe);
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define INIT(name, init)                                                                         \
  VEK_EXPORT vekiResize##name(VekImageSize srcSize, VekImageSize dstSize, VekResizeSpec* spec) { \
    return init(srcSize, dstSize, spec);                                                         \
  }
INIT(NearestInit_8u, initNearest)
INIT(NearestInit_16u, initNearest)
INIT(NearestInit_16s, initNearest)
INIT(NearestInit_32f, initNearest)
INIT(LinearInit_8u, initLinear8u)
INIT(LinearInit_16u, initLinear<float>)
INIT(LinearInit_16s, initLinear<float>)
INIT(LinearInit_32f, initLinear<float>)
INIT(LinearInit_64f, initLinear<double>)

#define WEIGHTED_INIT(type)                                                                                    \
  VEK_EXPORT vekiResizeCubicInit_##type(VekImageSize srcSize, VekImageSize dstSize, float cubicB, float cubicC, \
                                        VekResizeSpec* spec, uint8_t* initBuffer) {                            \
    return initCubic(srcSize, dstSize, cubicB, cubicC, spec, initBuffer);                                      \
  }                                                                                                            \
  VEK_EXPORT vekiResizeLanczosInit_##type(VekImageSize srcSize, VekImageSize dstSize, uint32_t lobes,          \
                                          VekResizeSpec* spec, uint8_t* initBuffer) {                          \
    return initLanczos(srcSize, dstSize, lobes, spec, initBuffer);                                             \
  }
WEIGHTED_INIT(8u)
WEIGHTED_INIT(16u)
WEIGHTED_INIT(16s)
WEIGHTED_INIT(32f)
