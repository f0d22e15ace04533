// The initialisations of the resize methods.
#include "frame/exports.h"
#include "frame/fp_control.h"
#include "frame/rows.h"
#include "resize/spec.h"
#include "sampling/axis_tables.h"
#include "sampling/between_bytes.h"
#include "sampling/positions.h"
#include "sampling/weights.h"

namespace vek {

namespace {

// A spec without its tables.
void beginSpec(ResizeSpec& spec, VekInterpolationMethod interpolation, int32_t halfWidthX, int32_t halfWidthY,
               VekImageSize src, VekImageSize dst) {
  // Clearing comes first because placeSamples adds to the edge counts: a spec that is initialised
  // a second time in the same memory would otherwise count on from the old values.
  spec = {};
  spec.tag = resizeTag;
  spec.interpolation = interpolation;
  spec.halfWidthX = halfWidthX;
  spec.halfWidthY = halfWidthY;
  // Horizontal and vertical take turns here, so the sides of one axis are the first and third
  // value, or the second and fourth.
  spec.borders = {halfWidthX, halfWidthY, halfWidthX, halfWidthY};
  spec.y = makeAxis(src.height, dst.height);
  spec.x = makeAxis(src.width, dst.width);
}

// Places tables with so many elements for the vertical and the horizontal axis.
struct TableSizes {
  // The vertical axis comes first, so braces have to be filled as {height, width}. beginSpec takes
  // its half widths the other way round.
  size_t y, x;
};
template <class T>
void placeTables(ResizeSpec& spec, TableSizes index, TableSizes weights, size_t alignment, ToldSize told) {
  // The tables lie behind the spec in the same block of memory, so the parts begin at
  // sizeof(ResizeSpec).
  Parts parts(sizeof(ResizeSpec), told, 64);
  spec.y.index = parts.take<int32_t>(index.y);
  spec.x.index = parts.take<int32_t>(index.x);
  // Only the distance is kept, not the type T. Whoever reads the weights has to cast to the type
  // that the spec was made with.
  spec.y.weights = {parts.take<T>(weights.y, alignment).distance};
  spec.x.weights = {parts.take<T>(weights.x, alignment).distance};
}

// A spec with room for the source position and `weights` values of type T for each destination position.
template <class T>
void makeSpec(ResizeSpec& spec, VekInterpolationMethod interpolation, int32_t halfWidth, VekImageSize src,
              VekImageSize dst, ToldSize told, size_t weights = 1, size_t alignment = alignof(T)) {
  // Both axes get the same half width, on which the placeSamples for two axes relies.
  beginSpec(spec, interpolation, halfWidth, halfWidth, src, dst);
  const size_t height = dst.height, width = dst.width;
  // The products are taken in size_t, to which height and width were converted above. With
  // `weights` 0 there is an index table but no element of weights.
  placeTables<T>(spec, {height, width}, {height * weights, width * weights}, alignment, told);
}

// Every sample goes to weigh(destination position, how far it lies behind its source position, from 0 to 1).
template <class F>
void placeSamples(ResizeSpec& spec, ResizeAxis& axis, int32_t halfWidth, F weigh) {
  int32_t* const index = axis.index.in(spec);
  // The taps of a sample run from before - halfWidth + 1 to before + halfWidth. From position
  // srcLength - halfWidth on, the last of them lies behind the image.
  const double step = ratio(axis), firstHigh = (double)axis.srcLength - halfWidth;
  // Linear filters take a position beside a pixel for that pixel: next to marks such as -3.4e38, even what rounding
  // leaves of a neighbour's weight would spoil it.
  const double beside = spec.interpolation == vekInterpLinear ? hair : 0;
  for (int32_t i = 0; i < axis.dstLength; ++i) {
    // Adding `beside` before the floor lifts a position just below a pixel onto that pixel. Its
    // fraction is then slightly negative, and the next use of it turns that into 0, as it does for
    // a position just above the pixel. For other filters `beside` is 0 and the fraction stays as
    // it is.
    const double at = samplePosition(i, step), before = std::floor(at + beside), fraction = at - before;
    index[i] = (int32_t)before;
    weigh(i, fraction < beside ? 0 : fraction);
    // Each comparison adds 0 or 1. With halfWidth 2 and srcLength 10, position 0.5 has taps -1 to
    // 2 and counts as low, and position 8 has taps 7 to 10 and counts as high. Where the filter is
    // wider than the image, one position can count at both ends: with halfWidth 4 and srcLength 3,
    // position 1 is below 3 and not below -1.
    axis.lowEdgeCount += at < halfWidth - 1;
    axis.highEdgeCount += at >= firstHigh;
  }
}

// Fills the tables with the weights that weigh(fraction) gives.
template <class T, class F>
void placeSamples(ResizeSpec& spec, F weigh) {
  for (ResizeAxis* const axis : {&spec.y, &spec.x}) {
    // T is all that belongs to one destination position: a single number for linear filters, an
    // array of taps for the others.
    T* const weights = reinterpret_cast<T*>(axis->weights.in(spec));
    placeSamples(spec, *axis, spec.halfWidthX, [=](int32_t i, double fraction) { weights[i] = weigh(fraction); });
  }
}

// Nothing is written before the check has passed. One source pixel is enough here, as no neighbour
// is needed, so there is no further demand on the size.
VekStatus initNearest(VekImageSize src, VekImageSize dst, VekResizeSpec* caller) {
  if (Check check = checkSizes(src, dst, caller)) return check;
  fillNearest(resizeSpec(caller), src, dst, plainSizes(src, dst, vekInterpNearest).spec);
  return vekStatusOk;
}

// Stores one number for each position, the fraction, which is the share of the second of two
// neighbours; the first gets the rest. Hence the demand for a source of at least 2.
template <class T>
VekStatus initLinear(VekImageSize src, VekImageSize dst, VekResizeSpec* caller) {
  if (Check check = checkSizes(src, dst, caller).require(isAtLeast(src, 2), vekStatusInvalidSize)) return check;
  constexpr bool is64f = std::is_same_v<T, double>;
  ResizeSpec& spec = resizeSpec(caller);
  makeSpec<T>(spec, vekInterpLinear, 1, src, dst, (is64f ? sizes64f(dst) : plainSizes(src, dst, vekInterpLinear)).spec);
  // This has to follow makeSpec, which clears the spec and sets the common tag.
  if (is64f) spec.tag = resize64fTag;
  placeSamples<T>(spec, [](double fraction) { return (T)fraction; });
  return vekStatusOk;
}

// Bytes get int16_t weights from byteWeight in place of float fractions. fillLinear makes the spec
// with float weights instead.
VekStatus initLinear8u(VekImageSize src, VekImageSize dst, VekResizeSpec* caller) {
  if (Check check = checkSizes(src, dst, caller).require(isAtLeast(src, 2), vekStatusInvalidSize)) return check;
  ResizeSpec& spec = resizeSpec(caller);
  makeSpec<int16_t>(spec, vekInterpLinear, 1, src, dst, plainSizes(src, dst, vekInterpLinear).spec);
  // Tells the two kinds of weights apart, since the table itself carries no type. Set before
  // makeSpec, it would be cleared again.
  spec.linearWeights = LinearWeights::fixed;
  placeSamples<int16_t>(spec, byteWeight);
  return vekStatusOk;
}

// Expects sizes that are already checked. The half width is Taps / 2, so 4 taps reach 2 pixels to
// either side. The table is made as Taps floats for each position and filled as one array for
// each, which comes to the same layout. With an alignment of 16, each group of 4 taps starts at a
// multiple of 16 bytes; of 6 taps, 24 bytes long, only every second group is sure to.
template <size_t Taps, class F>
[[gnu::noinline]] void initTaps(VekImageSize src, VekImageSize dst, ResizeSpec& spec,
                                VekInterpolationMethod interpolation, ToldSize told, F weigh) {
  makeSpec<float>(spec, interpolation, Taps / 2, src, dst, told, Taps, 16);
  placeSamples<std::array<float, Taps>>(spec, [=](double fraction) { return weigh((float)fraction); });
}

// The four taps need a source of at least 4. The buffer goes into the check and is not used for
// the computation.
VekStatus initCubic(VekImageSize src, VekImageSize dst, float b, float c, VekResizeSpec* caller, const void* buffer) {
  if (Check check = checkSizes(src, dst, caller, buffer).require(isAtLeast(src, 4), vekStatusInvalidSize)) return check;
  ResizeSpec& spec = resizeSpec(caller);
  // Acts until the function returns, so it has to stand before the weights are computed.
  const TinyIsZero scope;
  initTaps<4>(src, dst, spec, vekInterpCubic, plainSizes(src, dst, vekInterpCubic).spec,
              [=](float fraction) { return cubicWeights(fraction, b, c); });
  return vekStatusOk;
}

// The source has to hold all taps, 2 * lobes: 4 for two lobes and 6 for three. fillLanczos tells
// only 2 from the rest, so other numbers have to be stopped here.
VekStatus initLanczos(VekImageSize src, VekImageSize dst, uint32_t lobes, VekResizeSpec* caller, const void* buffer) {
  if (Check check = checkSizes(src, dst, caller, buffer)
                        .require(lobes == 2 || lobes == 3, vekStatusCombinationNotImplemented)
                        .require(isAtLeast(src, lobes == 2 ? 4 : 6), vekStatusInvalidSize))
    return check;
  fillLanczos(resizeSpec(caller), src, dst, (int32_t)lobes, plainSizes(src, dst, vekInterpLanczos).spec);
  return vekStatusOk;
}

// A filter that is stretched over the source pixels of a destination pixel where the image shrinks.
struct WideAxis {
  // Counted in source pixels, after widening; the filter has twice as many taps.
  int32_t halfWidth;
  double scale;  // 1 where it does not shrink

  // `halfWidth` of the filter as it is.
  WideAxis(int32_t src, int32_t dst, int halfWidth)
      : halfWidth((int32_t)widened(halfWidth, src, dst)), scale(src > dst ? (double)dst / src : 1) {}

  // The weights of the taps, 2 * halfWidth, around a sample. The sums of a linear filter are taken in four lanes.
  template <class F>
  void weigh(double fraction, F kernel, bool inLanes, float* weights) const {
    // With 6 taps in lanes, 4 go through the groups and 2 through the loop for the rest. Without
    // lanes, that loop takes them all.
    const int taps = 2 * halfWidth, grouped = inLanes ? taps & ~3 : 0;
    float distance[4], sums[4] = {};
    // Distance of the first tap from the sample. With halfWidth 2 and fraction 0.25 the four start
    // at -1.25, -0.25, 0.75 and 1.75.
    distance[0] = (float)(1 - halfWidth - fraction);
    for (int j = 1; j < 4; ++j) distance[j] = distance[j - 1] + 1;
    // The scale turns source pixels into units of the filter. Shrinking 8 to 4 gives 0.5: a pixel
    // at distance 1.5 is looked up at 0.75, where the linear kernel gives 0.25, and weighs 0.125
    // before the division by the sum.
    const auto weight = [&](float distance) {
      return (float)(kernel((float)std::fabs(distance * scale)) * scale);
    };
    for (int k = 0; k < grouped; k += 4)
      for (int j = 0; j < 4; ++j) {
        sums[j] += weights[k + j] = weight(distance[j]);
        distance[j] += 4;
      }
    // The order of these additions decides the last bit of the sum, and so of the weights.
    // distance[0] has moved on by 4 for each group and now belongs to tap `grouped`, where the
    // next loop begins.
    float sum = (sums[0] + sums[2]) + (sums[1] + sums[3]), rest = distance[0];
    for (int k = grouped; k < taps; ++k, ++rest) sum += weights[k] = weight(rest);
    // Over many taps the rounding of single precision adds up. The start value 0.0 makes
    // accumulate add in double, and the result replaces the sum from above.
    if (taps > tapsInSingle) sum = (float)std::accumulate(weights, weights + taps, 0.0);
    // Makes the weights add up to 1, save for rounding, so that even areas keep their value.
    for (int k = 0; k < taps; ++k) weights[k] /= sum;
  }

  // Where distances are rounded, little is left of a 0. It would spoil pixels beside marks such as -3.4e38.
  void clearRests(float* weights, size_t count) const {
    // The limit shrinks with the scale because the weights do: at scale 0.5 it is 1.5e-7. It
    // applies to the magnitude, so the negative weights of a filter stay. The comparison gives a
    // mask of bits, which either keeps a weight or makes it 0.
    const auto least = (float)(3e-7 * scale);
    const auto clear = [=](const auto& w) { return w & bitsAs<float>(magnitude(w) >= least); };
    mapRow<C1, 8>(clear, weights, count, RowSource<float>{weights});
  }
};

// Shared by the three antialiasing filters, which check the arguments first. The kernel gets
// distances that are not negative, in units of the filter that is not widened.
template <class F>
[[gnu::noinline]] void initWide(VekImageSize src, VekImageSize dst, VekResizeSpec* caller,
                                VekInterpolationMethod interpolation, int halfWidth, ToldSize told, F kernel) {
  // The axes shrink by different ratios, so each has its own half width and number of taps.
  const WideAxis y(src.height, dst.height, halfWidth), x(src.width, dst.width, halfWidth);
  ResizeSpec& spec = resizeSpec(caller);
  beginSpec(spec, interpolation, x.halfWidth, y.halfWidth, src, dst);
  // Has to follow beginSpec, which clears the spec.
  spec.antialiasing = 1;
  const size_t height = dst.height, width = dst.width;
  placeTables<float>(spec, {height, width}, {height * 2 * y.halfWidth, width * 2 * x.halfWidth}, 32, told);
  // The placeSamples for both axes would use halfWidthX for the vertical one too, so each axis is
  // filled with its own.
  const auto fill = [&](ResizeAxis& axis, const WideAxis& wide) {
    float* const weights = reinterpret_cast<float*>(axis.weights.in(spec));
    placeSamples(spec, axis, wide.halfWidth, [&](int32_t i, double fraction) {
      // The cast comes first so that the offset is computed in size_t; in 32 bits it could
      // overflow for large images with many taps.
      wide.weigh(fraction, kernel, interpolation == vekInterpLinear, weights + (size_t)i * 2 * wide.halfWidth);
    });
    // Runs after all weights have been divided by their sums, as the limit is meant for finished
    // weights. They are not divided again.
    wide.clearRests(weights, (size_t)axis.dstLength * 2 * wide.halfWidth);
  };
  fill(spec.y, y);
  fill(spec.x, x);
}

// A tent of half width 1 before widening. Unlike initLinear, it sets no least size for the source.
VekStatus initWideLinear(VekImageSize src, VekImageSize dst, VekResizeSpec* caller, const void* buffer) {
  if (Check check = checkSizes(src, dst, caller, buffer)) return check;
  const TinyIsZero scope;
  initWide(src, dst, caller, vekInterpLinear, 1, antialiasingSizes(src, dst, vekInterpLinear).spec,
           [](float d) { return d < 1 ? 1 - d : 0.0f; });
  return vekStatusOk;
}

// Half width 2 before widening; b and c shape the kernel and are taken as they come.
VekStatus initWideCubic(VekImageSize src, VekImageSize dst, float b, float c, VekResizeSpec* caller,
                        const void* buffer) {
  if (Check check = checkSizes(src, dst, caller, buffer)) return check;
  const TinyIsZero scope;
  initWide(src, dst, caller, vekInterpCubic, 2, antialiasingSizes(src, dst, vekInterpCubic).spec,
           [=](float d) { return cubicKernelBC(d, b, c); });
  return vekStatusOk;
}

// The number of lobes is also the half width before widening. It is signed here, and the check
// turns negative numbers away as well.
VekStatus initWideLanczos(VekImageSize src, VekImageSize dst, int32_t lobes, VekResizeSpec* caller,
                          const void* buffer) {
  if (Check check = checkSizes(src, dst, caller, buffer)
                        .require(lobes == 2 || lobes == 3, vekStatusCombinationNotImplemented))
    return check;
  const TinyIsZero scope;
  initWide(src, dst, caller, vekInterpLanczos, lobes, antialiasingSizes(src, dst, vekInterpLanczos).spec,
           [=](float d) { return lanczosKernel(d, lobes); });
  return vekStatusOk;
}

// Each side may shrink or stay as it is. An image that grows in just one direction is refused.
VekStatus initSuper(VekImageSize src, VekImageSize dst, VekResizeSpec* caller) {
  if (Check check = checkSizes(src, dst, caller)
                        .require(src.width >= dst.width && src.height >= dst.height, vekStatusInvalidSize))
    return check;
  fillSuper(resizeSpec(caller), src, dst, plainSizes(src, dst, vekInterpSuperSampling).spec);
  return vekStatusOk;
}

}  // namespace

// Checks nothing: any number of lobes but 2 is taken as 3. It opens its own scope for the
// floating-point mode, which is why initLanczos has none.
void fillLanczos(ResizeSpec& spec, VekImageSize src, VekImageSize dst, int32_t lobes, ToldSize told) {
  const TinyIsZero scope;
  if (lobes == 2) initTaps<4>(src, dst, spec, vekInterpLanczos, told, lanczosWeights2Lobe);
  else initTaps<6>(src, dst, spec, vekInterpLanczos, told, lanczosWeights3Lobe);
}

// Fills a spec without checking sizes, and leaves linearWeights as beginSpec cleared it, even if
// the pixels are bytes.
void fillLinear(ResizeSpec& spec, VekImageSize src, VekImageSize dst, ToldSize told) {
  makeSpec<float>(spec, vekInterpLinear, 1, src, dst, told);
  placeSamples<float>(spec, [](double fraction) { return (float)fraction; });
}

// Half width and number of weights are 0, so there are no borders and the index table alone
// describes the resize. The edge counts stay 0, as placeSamples is not called.
void fillNearest(ResizeSpec& spec, VekImageSize src, VekImageSize dst, ToldSize told) {
  makeSpec<uint8_t>(spec, vekInterpNearest, 0, src, dst, told, 0);
  for (const ResizeAxis* const axis : {&spec.y, &spec.x}) {
    int32_t* const index = axis->index.in(spec);
    const double step = ratio(*axis);
    for (int32_t i = 0; i < axis->dstLength; ++i) index[i] = (int32_t)nearestPosition(i, step);
  }
}

// beginSpec has to come first, since periodPairs reads the axes it makes. The tables are sized by
// periodPairs rather than by the destination, with as many weights as indices.
void fillSuper(ResizeSpec& spec, VekImageSize src, VekImageSize dst, ToldSize told) {
  beginSpec(spec, vekInterpSuperSampling, 0, 0, src, dst);
  const TableSizes sizes{(size_t)periodPairs(spec.y), (size_t)periodPairs(spec.x)};
  placeTables<float>(spec, sizes, sizes, alignof(float), told);
  for (const ResizeAxis* const axis : {&spec.y, &spec.x})
    fillCoverage((int32_t)axis->srcReduced, (int32_t)axis->dstReduced, axis->index.in(spec),
                 reinterpret_cast<float*>(axis->weights.in(spec)));
}

}  // namespace vek

using namespace vek;

#define INIT(name, init)                                                                         \
  VEK_EXPORT vekiResize##name(VekImageSize srcSize, VekImageSize dstSize, VekResizeSpec* spec) { \
    return init(srcSize, dstSize, spec);                                                         \
  }
// The type in a name matters only for linear: bytes have fixed weights, 64f has doubles and its
// own tag, and the others share float weights. Nearest and super sampling use one function for all
// their types.
INIT(NearestInit_8u, initNearest)
INIT(NearestInit_16u, initNearest)
INIT(NearestInit_16s, initNearest)
INIT(NearestInit_32f, initNearest)
INIT(LinearInit_8u, initLinear8u)
INIT(LinearInit_16u, initLinear<float>)
INIT(LinearInit_16s, initLinear<float>)
INIT(LinearInit_32f, initLinear<float>)
INIT(LinearInit_64f, initLinear<double>)
INIT(SuperInit_8u, initSuper)
INIT(SuperInit_16u, initSuper)
INIT(SuperInit_16s, initSuper)
INIT(SuperInit_32f, initSuper)

#define WEIGHTED_INIT(type)                                                                                     \
  VEK_EXPORT vekiResizeCubicInit_##type(VekImageSize srcSize, VekImageSize dstSize, float cubicB, float cubicC, \
                                        VekResizeSpec* spec, uint8_t* initBuffer) {                             \
    return initCubic(srcSize, dstSize, cubicB, cubicC, spec, initBuffer);                                       \
  }                                                                                                             \
  VEK_EXPORT vekiResizeLanczosInit_##type(VekImageSize srcSize, VekImageSize dstSize, uint32_t lobes,           \
                                          VekResizeSpec* spec, uint8_t* initBuffer) {                           \
    return initLanczos(srcSize, dstSize, lobes, spec, initBuffer);                                              \
  }
WEIGHTED_INIT(8u)
WEIGHTED_INIT(16u)
WEIGHTED_INIT(16s)
WEIGHTED_INIT(32f)

VEK_EXPORT vekiResizeAntialiasingLinearInit(VekImageSize srcSize, VekImageSize dstSize, VekResizeSpec* spec,
                                            uint8_t* initBuffer) {
  // The antialiasing names carry no element type, as the weights are float in every case.
  return initWideLinear(srcSize, dstSize, spec, initBuffer);
}
VEK_EXPORT vekiResizeAntialiasingCubicInit(VekImageSize srcSize, VekImageSize dstSize, float valueB, float valueC,
                                           VekResizeSpec* spec, uint8_t* initBuffer) {
  return initWideCubic(srcSize, dstSize, valueB, valueC, spec, initBuffer);
}
VEK_EXPORT vekiResizeAntialiasingLanczosInit(VekImageSize srcSize, VekImageSize dstSize, int32_t lobes,
                                             VekResizeSpec* spec, uint8_t* initBuffer) {
  return initWideLanczos(srcSize, dstSize, lobes, spec, initBuffer);
}
