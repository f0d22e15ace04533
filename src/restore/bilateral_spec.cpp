/*
 * Works out how many bytes a bilateral filter's spec and work buffer take, and fills such a spec
 * with ready-made weights. Both exported functions run the same checks and build the same
 * BilateralSizes, so a spec is filled under the size that is told for the same arguments. fillSpec
 * puts the header first, then the intensity entries, then the spatial weights, and the number of
 * weights it puts must stay within the count made by BilateralSizes.
 */
#include "restore/bilateral_spec.h"

#include <algorithm>

#include "frame/c_math.h"
#include "frame/checks.h"
#include "frame/displaced_spec.h"
#include "frame/exports.h"
#include "frame/fp_control.h"
#include "frame/image.h"

namespace vek {

BilateralSizes::BilateralSizes(VekImageSize roi, int32_t radius, VekElementType type, int32_t channels) {
  constexpr int32_t largestRadius = 13200;  // beyond it no spec has a size that can be told
  // A disc of radius 13200 has about 547 million entries, or 2.19e9 bytes of floats, more than an
  // int32_t can tell. The clamp also keeps the squares in forEachRowOfDisc from overflowing.
  const int64_t r = std::min(radius, largestRadius), w = roi.width, h = roi.height;
  int64_t spatialEntries = r == 1 ? 1 : r == 2 ? 3 : 0;
  // Radius 3 has rows of 1, 5, 5, 7, 5, 5 and 1 pixels, so 29 entries.
  if (r > 2) forEachRowOfDisc((int32_t)r, [&](int32_t, int32_t reach) { spatialEntries += 2 * reach + 1; });
  spec = 8 + (int64_t)sizeof(BilateralHeader) + 4 * (intensityEntries(type, channels) + spatialEntries);

  // More than the rows under the disc. As many are kept there as there is room for.
  const int64_t pixel = channels * elementSize(type);
  // Rounds 8 * w + 7 up to a multiple of 64: a width of 10 gives 128.
  buffer = type == vekElement32f && r < 3 ? (8 * w + 70) / 64 * 64 : 0;
  if (2 * r + 1 > w || 2 * r + 1 > h) buffer += padded(pixel * (w + 2 * r) * (h + 2 * r), 32);
  else buffer += padded(3 * r * pixel * (std::max(w, h) + 2 * r), 32) + 2 * padded(w * r * pixel, 32) +
                 2 * padded(h * r * pixel, 32);
}

namespace {

// NaN fails the comparison and gives 0, which is what 0 * -infinity comes to for a variance of 0.
float weightOf(float exponent) { return exponent > -25 ? (float)c_math::exp((double)exponent) : 0; }

// From the first weight that is next to nothing on, there are none.
void endWeights(float* weights, int32_t count) {
  // Relies on weights that fall as the index grows. For a variance of 1, entry 7 is exp(-24.5),
  // about 2.3e-11, so the zeros start there although weightOf lets it pass.
  float* const end = weights + count;
  std::fill(std::find_if(weights, end, [](float weight) { return weight < 1e-10f; }), end, 0.0f);
}

// put(weight) for each entry of the table.
void makeSpatialWeights(int32_t radius, float factor, bool byGroups, auto put) {
  const auto add = [&](int32_t x, int32_t y) { put(weightOf((float)(x * x + y * y) * factor)); };
  if (radius <= 2) {
    if (radius == 2) add(2, 0), add(1, 1);
    add(1, 0);
  } else if (byGroups) {
    // By symmetry one weight serves (x, y) and its mirror images, so radius 3 puts 3 + 2 + 2 = 7
    // weights, fewer than the 29 counted.
    for (int32_t x = radius; x > 0; --x) put(weightOf(factor * (float)x * (float)x));
    forEachRowOfDisc(radius, [&](int32_t y, int32_t reach) {
      if (-radius < y && y < 0)
        for (int32_t x = reach; x > 0; --x) add(x, y);
    });
  } else {
    forEachRowOfDisc(radius, [&](int32_t y, int32_t reach) {
      for (int32_t x = -reach; x <= reach; ++x) add(x, y);
    });
  }
}

[[gnu::noinline]] void fillSpec(const BilateralHeader& header, ToldSize told, VekBilateralSpec* caller) {
  auto& spec = *placeSpec<BilateralHeader>(caller);
  spec = header;
  // Dividing by -0 would give +infinity and infinite weights; dividing by +0 gives -infinity,
  // which weightOf turns into 0.
  const auto factorOf = [](float variance) { return -1 / (variance == 0 ? 0 : variance + variance); };  // -0 is 0
  const float byIntensity = factorOf(header.intensityVariance), bySpace = factorOf(header.spatialVariance);
  Parts parts = partsBehind<BilateralHeader>(told);
  const auto take = [&](int32_t count) { return parts.take<float>(count).in(spec); };
  const int32_t count = intensityEntries(header.type, header.channels);
  // Must be taken before the spatial weights, since intensity[count] below has to be the first of
  // them.
  float* const intensity = take(count);
  makeSpatialWeights(header.radius, bySpace, header.type == vekElement32f && header.channels == 3,
                     [&](float weight) { *take(1) = weight; });
  if (header.type == vekElement32f) {
    *intensity = byIntensity;
    return;
  }
  for (int32_t d = 0; d < count; ++d) intensity[d] = weightOf((float)(d * d) * byIntensity);
  endWeights(intensity, count);
  if (header.radius == 1) {  // all neighbours have the same spatial weight, which comes in here
    // The product can fall below the limit that both factors passed, hence the second cut.
    for (int32_t d = 0; d < count; ++d) intensity[d] *= intensity[count];
    endWeights(intensity, count);
  }
}

Check checkKind(VekBilateralKind kind, VekImageSize roi, int32_t radius, VekElementType type, int32_t channels,
                VekNormKind distance) {
  return Check()
      .size(roi)
      .require(radius >= 1, vekStatusInvalidMask)
      .require(kind == vekBilateralGaussian && distance == vekNormKindL1, vekStatusCombinationNotImplemented)
      .require(type == vekElement8u || type == vekElement32f, vekStatusUnsupportedDataType)
      .channels(channels, 1, 3);
}

}  // namespace

}  // namespace vek

using namespace vek;

VEK_EXPORT vekiFilterBilateralBorderGetBufferSize(VekBilateralKind filterKind, VekImageSize roi, int32_t radius,
                                                  VekElementType elementType, int32_t channelCount,
                                                  VekNormKind distanceMethod, int32_t* specSize, int32_t* bufferSize) {
  if (Check check = Check().pointers(specSize, bufferSize)) return check;
  if (Check check = checkKind(filterKind, roi, radius, elementType, channelCount, distanceMethod)) return check;
  const BilateralSizes sizes(roi, radius, elementType, channelCount);
  return report({{sizes.spec, specSize}, {sizes.buffer, bufferSize}}, vekStatusInvalidSize);
}

VEK_EXPORT vekiFilterBilateralBorderInit(VekBilateralKind filterKind, VekImageSize roi, int32_t radius,
                                         VekElementType elementType, int32_t channelCount, VekNormKind distanceMethod,
                                         float intensityVariance, float spatialVariance, VekBilateralSpec* spec) {
  if (Check check = Check().pointers(spec)) return check;
  if (Check check = checkKind(filterKind, roi, radius, elementType, channelCount, distanceMethod)) return check;
  const BilateralSizes sizes(roi, radius, elementType, channelCount);
  // Returns before fillSpec, where the square of an unclamped radius could overflow.
  if (!isReportable(sizes.spec) || !isReportable(sizes.buffer)) return vekStatusInvalidSize;

  const HiddenExceptions hidden;
  fillSpec({bilateralTag, filterKind, distanceMethod, elementType, channelCount, radius, intensityVariance,
            spatialVariance}, sizes.spec, spec);
  return vekStatusOk;
}
