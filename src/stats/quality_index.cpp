// How much of one image is in another: 1 for the same, less for noise, blur and other contrast.
#include <cmath>
#include <limits>

#include "frame/exports.h"
#include "frame/rows.h"
#include "frame/spec.h"
#include "stats/row_norms.h"
#include "stats/statistics.h"

namespace vek {

namespace {

// One channel of a row, less its mean.
template <int Channels, class T>
void takeDeviations(const T* row, int32_t width, float mean, float* deviations) {
  if constexpr (Channels == 1) {
    const auto op = [mean](const auto& x) { return toFloat(x) - mean; };
    mapRow<C1, 16>(op, deviations, width, RowSource<T>{row});
  } else {
    for (int32_t x = 0; x < width; ++x) deviations[x] = (float)loadOne(row + (size_t)x * Channels) - mean;
  }
}

// With the root's rounding, which callers see.
float squaredNorm(const float* row, int32_t width) {
  const float norm = std::sqrt(sumSqrRow32f(row, width));
  return norm * norm;
}

// The size that callers are told. Two rows of floats are used of it.
int64_t workBufferSize(VekImageSize roi, VekElementType type, bool hasColours) {
  const int perPixel = !hasColours ? 8 : type == vekElement8u ? 27 : type == vekElement16u ? 30 : 24;
  return 64 + padded(roi.width, 16) * perPixel;
}

template <class Layout, class T>
VekStatus qualityIndex(Layout layout, Image<const T> src1, Image<const T> src2, VekImageSize roi, float* index,
                       uint8_t* workBuffer) {
  if (Check check = Check().pointers(src1.data, src2.data, index, workBuffer).size(roi)
                        .strides(src1.stride, src2.stride)) return check;
  double mean1[Layout::colours], mean2[Layout::colours];
  findMeans(layout, src1, roi, mean1, vekAccuracyHigh);
  findMeans(layout, src2, roi, mean2, vekAccuracyHigh);

  WorkBuffer buffer(workBuffer, workBufferSize(roi, elementType<T>, Layout::colours > 1));
  float* const a = buffer.take<float>(roi.width, 64);
  float* const b = buffer.take<float>(roi.width, 16);
  float products[Layout::colours] = {}, squares1[Layout::colours] = {}, squares2[Layout::colours] = {};
  for (int32_t y = 0; y < roi.height; ++y)
    for (int c = 0; c < Layout::colours; ++c) {
      takeDeviations<Layout::channels>(src1.row(y) + c, roi.width, (float)mean1[c], a);
      takeDeviations<Layout::channels>(src2.row(y) + c, roi.width, (float)mean2[c], b);
      products[c] += dotProdRow32f(a, b, roi.width);
      squares1[c] += squaredNorm(a, roi.width);
      squares2[c] += squaredNorm(b, roi.width);
    }

  // Smaller deviations of floats may be nothing but the rounding of their means. Flat pictures of integers have none.
  const double least = std::is_integral_v<T> ? 0 : 0x1p-48 * roi.width * roi.height;
  VekStatus status = vekStatusOk;
  for (int c = 0; c < Layout::colours; ++c) {
    const double m1 = mean1[c], m2 = mean2[c], product = products[c];
    const double ofMeans = m1 * m1 + m2 * m2, denominator = (double)(squares1[c] + squares2[c]) * ofMeans;
    if (denominator > least * ofMeans * ofMeans) {
      const double numerator = Layout::channels == 1 ? m1 * m2 * (4 * product) : product * 4 * m1 * m2;
      index[c] = (float)(numerator / denominator);
    } else {
      index[c] = -std::numeric_limits<float>::quiet_NaN();
      status = vekStatusQualityUndefined;
    }
  }
  return status;
}

}  // namespace

}  // namespace vek

using namespace vek;

VEK_EXPORT vekiQualityIndexGetBufferSize(VekElementType srcType, VekChannelCode channelCount, VekImageSize roi,
                                         int32_t* bufferSize) {
  const bool isInteger = srcType == vekElement8u || srcType == vekElement16u;
  const bool hasColours = channelCount == vekChannelsC3 || channelCount == vekChannelsAC4;
  if (Check check = Check().pointers(bufferSize).size(roi)
                        .require(isInteger || srcType == vekElement32f, vekStatusUnsupportedDataType)
                        .require(hasColours || channelCount == vekChannelsC1, vekStatusUnsupportedChannel))
    return check;
  return report(workBufferSize(roi, srcType, hasColours), bufferSize);
}

#define QUALITY_INDEX(type, codes, layout)                                                                        \
  VEK_IN_TWO_IMAGES(vekiQualityIndex_##codes##_##layout##R, Element##type, layout, qualityIndex, (float*, index), \
                    (uint8_t*, workBuffer))
#define QUALITY_INDEX_OF(type, codes) \
  QUALITY_INDEX(type, codes, C1) QUALITY_INDEX(type, codes, C3) QUALITY_INDEX(type, codes, AC4)
QUALITY_INDEX_OF(8u, 8u32f)
QUALITY_INDEX_OF(16u, 16u32f)
QUALITY_INDEX_OF(32f, 32f)
