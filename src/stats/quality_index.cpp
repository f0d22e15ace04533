// How much of one image is in another: 1 for the same, less for noise, blur and other contrast.
#include <cmath>
#include <limits>

#include "frame/exports.h"
#include "frame/rows.h"
#include "frame/spec.h"
#include "stats/statistics.h"

namespace vek {

namespace {

// What the deviations of two images from their means come to.
template <int Channels>
struct Deviations {
  static constexpr int N = 4, phases = phasesOf<Channels>;
  static constexpr size_t room = 256;  // longer sums would lose contrast in single precision
  static constexpr bool needsAllRegisters = true;
  using Register = Lanes<float, N>;

  Register mean1[phases], mean2[phases], products[phases] = {}, squares[phases] = {};
  double product[Channels] = {}, square[Channels] = {};

  // From rows of constants.
  Deviations(const auto& means1, const auto& means2) {
    for (int i = 0; i < phases; ++i)
      mean1[i] = means1.template block<N>(0, i), mean2[i] = means2.template block<N>(0, i);
  }
  VEK_INLINE void operator()(auto phase, int valid, const auto& x1, const auto& x2) {
    const auto a = inFirstLanes(valid, toFloat(x1) - mean1[phase()]);
    const auto b = inFirstLanes(valid, toFloat(x2) - mean2[phase()]);
    products[phase()] += a * b;
    squares[phase()] += a * a + b * b;
  }
  [[gnu::noinline]] void empty() {
    forEachLane<Channels>(products, [&](int c, float x) { product[c] += x; });
    forEachLane<Channels>(squares, [&](int c, float x) { square[c] += x; });
    for (int i = 0; i < phases; ++i) products[i] = squares[i] = Register{};
  }
};

// The size that callers are told. None of it is used.
int64_t workBufferSize(VekImageSize roi, VekElementType type, bool hasColours) {
  const int perPixel = !hasColours ? 8 : type == vekElement8u ? 27 : type == vekElement16u ? 30 : 24;
  return 64 + padded(roi.width, 16) * perPixel;
}

// The index of each channel. There is none where squares don't reach the least, or where they don't fit.
VekStatus compare(int channels, const double* mean1, const double* mean2, const double* products, const double* squares,
                  double least, float* index) {
  VekStatus status = vekStatusOk;
  for (int c = 0; c < channels; ++c) {
    const double m1 = mean1[c], m2 = mean2[c], ofMeans = m1 * m1 + m2 * m2, denominator = squares[c] * ofMeans;
    if (denominator > least * ofMeans * ofMeans && denominator < HUGE_VAL) {
      index[c] = (float)(4 * products[c] * m1 * m2 / denominator);
    } else {
      index[c] = -std::numeric_limits<float>::quiet_NaN();
      status = vekStatusQualityUndefined;
    }
  }
  return status;
}

template <class Layout, class T>
VekStatus qualityIndex(Layout layout, Image<const T> src1, Image<const T> src2, VekImageSize roi, float* index,
                       uint8_t* workBuffer) {
  if (Check check = Check().pointers(src1.data, src2.data, index, workBuffer).size(roi)
                        .strides(src1.stride, src2.stride)) return check;
  double mean1[Layout::colours], mean2[Layout::colours];
  findMeans(layout, src1, roi, mean1, vekAccuracyHigh);
  findMeans(layout, src2, roi, mean2, vekAccuracyHigh);

  const auto rounded = [](const double* means) {
    float floats[Layout::colours];
    std::copy_n(means, Layout::colours, floats);
    return perChannel<Layout>(floats);
  };
  Deviations<Layout::channels> deviations(rounded(mean1).row(0), rounded(mean2).row(0));
  scanImage<Layout, deviations.N, true>(deviations, roi, src1, src2);

  // Smaller deviations of floats may be nothing but the rounding of their means. Flat pictures of integers have none.
  const double least = std::is_integral_v<T> ? 0 : 0x1p-48 * roi.width * roi.height;
  return compare(Layout::colours, mean1, mean2, deviations.product, deviations.square, least, index);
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
