// Adaptive thresholds: each pixel against the mean of the pixels around it, plain or weighted by a Gaussian.
//
// Callers rely on the sizes that they were told, and on the order in which weighted pixels are added: on flat ground it
// decides what is above the mean.
#include <algorithm>
#include <cmath>

#include "copy/copy.h"
#include "frame/bordered_rows.h"
#include "frame/c_math.h"
#include "frame/displaced_spec.h"
#include "frame/exports.h"
#include "frame/pixels.h"
#include "frame/rows.h"
#include "frame/spec.h"
#include "frame/window_sums.h"
#include "vek/threshold.h"

namespace vek {

namespace {

struct Values {
  uint8_t greater, lessEqual;

  VEK_INLINE auto operator()(const auto& isGreater) const {
    return select(byteMask(isGreater), broadcast<16>(greater), broadcast<16>(lessEqual));
  }
};

// A threshold's arguments but for the weights. The mask is square, with a side of 3 and more.
struct Work {
  Image<const uint8_t> src;
  Image<uint8_t> dst;
  VekImageSize roi;
  int32_t maskSide;
  float delta;
  Values values;
  Border border;
  WorkBuffer memory;

  int32_t radius() const { return maskSide / 2; }
  size_t borderedWidth() const { return (size_t)roi.width + maskSide - 1; }

  // Row y with its borders comes from rows[y] - radius(). A row that the filter has overwritten is not needed again.
  BorderedRows<uint8_t> rows(WorkBuffer& memory) const {
    return {src, roi, 1, reachOf({maskSide, maskSide}), border, memory, 1};
  }
  // dst = op(pixel, mean) in row y.
  template <class Mean>
  void decide(int32_t y, auto op, const Mean* means) const {
    mapRow<C1, 16>(op, dst.row(y), roi.width, RowSource<uint8_t>{src.row(y)}, RowSource<Mean>{means});
  }
};

// --- The plain mean ---------------------------------------------------------------------------------------------

// area * pixel > sum - area * delta. All but the last term are integers, so that it may be rounded up to one.
template <class Total>
class AboveMean {
 public:
  AboveMean(const Work& work) : values_(work.values) {
    const int64_t area = (int64_t)work.maskSide * work.maskSide;
    const auto offset = (int64_t)std::ceil((float)area * work.delta);
    area_ = (Total)area;
    toPixel_ = (Total)(sizeof(Total) > 2 ? offset : std::max<int64_t>(offset, 0));
    toSum_ = (Total)(sizeof(Total) > 2 ? 0 : std::max<int64_t>(-offset, 0));
  }

  VEK_INLINE auto operator()(const Lanes<uint8_t, 16>& pixel, const Lanes<Total, 16>& sum) const {
    if constexpr (std::is_same_v<Total, uint16_t>) {
      // Only one side is raised. Where it does not fit, it is the larger one in any case.
      return values_(addSaturated(widen(pixel) * area_, broadcast<16>(toPixel_)) >
                     addSaturated(sum, broadcast<16>(toSum_)));
    } else if constexpr (std::is_same_v<Total, int32_t>) {
      return values_(bitsAs<int32_t>(widen32(pixel)) * area_ + toPixel_ > sum);
    } else {
      // A difference keeps its sign as a float.
      return values_(toFloat(toDouble(bitsAs<int32_t>(widen32(pixel))) * area_ + toPixel_ - sum) > 0.0f);
    }
  }

 private:
  Values values_;
  Total area_, toPixel_, toSum_;
};

template <class Sum, class Total>
void thresholdBox(const Work& work) {
  const int32_t radius = work.radius();
  const size_t n = work.roi.width;
  WorkBuffer memory = work.memory;
  // sumWindows reads the pixel before a row, for which this is, and a few behind it, which lie where the sums are.
  memory.take<uint8_t>(16, 16);
  BorderedRows<uint8_t> rows = work.rows(memory);
  SlidingRows<Sum, Total> underMask(memory, n, work.maskSide);
  for (int32_t y = -radius; y < work.roi.height + radius; ++y) {
    sumWindows<1>(rows[y] - radius, underMask.next(), n, work.maskSide);
    const auto sum = underMask.slide();
    sum.moveOn(n);
    if (y >= radius) work.decide(y - radius, AboveMean<Total>(work), sum.total);
  }
}

void thresholdBox(const Work& work) {
  // Totals must have room for twice the area times 255, since `delta` may be as large as a pixel. Those of 16 bits may
  // be full: they add with saturation. Where they are wider than sums, the change from one row to another must fit.
  if (work.maskSide <= 15) thresholdBox<uint16_t, uint16_t>(work);
  else if (work.maskSide <= 128) thresholdBox<uint16_t, int32_t>(work);
  else if (work.maskSide <= 2051) thresholdBox<int32_t, int32_t>(work);
  else thresholdBox<int32_t, double>(work);
}

// --- The mean with Gaussian weights -----------------------------------------------------------------------------

struct AboveWeightedMean {
  float delta;
  Values values;

  VEK_INLINE auto operator()(const Lanes<uint8_t, 16>& pixel, const Lanes<float, 16>& mean) const {
    return values(toFloat(pixel) > mean - delta);
  }
};

// sums[i] = row(0)[i] * weights[0] + row(1)[i] * weights[1] + ... over 2 * radius + 1 rows, with symmetric weights. Of
// 5 rows, the pair `last` is added last.
template <int N>
void addWeighted(auto row, const float* weights, int32_t radius, int32_t last, float* sums, size_t& i, size_t n) {
  for (; i + N <= n; i += N) {
    const auto pair = [=](int32_t k) { return (load<N>(row(k) + i) + load<N>(row(2 * radius - k) + i)) * weights[k]; };
    const auto centre = [=] { return load<N>(row(radius) + i) * weights[radius]; };
    if (radius == 2) {
      store(sums + i, pair(last) + (centre() + pair(1 - last)));
      continue;
    }
    auto sum = pair(0);
    for (int32_t k = 1; k < radius; ++k) sum += pair(k);
    store(sums + i, centre() + sum);
  }
}

void thresholdGauss(const Work& work, const float* callersWeights) {
  const int32_t radius = work.radius();
  const size_t n = padded(work.roi.width, 4), width = work.borderedWidth();
  WorkBuffer memory = work.memory;
  float* const row = memory.take<float>(n + 2 * radius, 16);
  float* const places = memory.take<float>(n * work.maskSide, 16);  // for the weighted sums of the rows under the mask
  float* const weights = memory.take<float>(radius + 1);
  std::memcpy(weights, (const void*)callersWeights, (radius + 1) * sizeof(float));
  std::fill(row + width, row + n + 2 * radius, 0.0f);

  const auto addRows = [=](auto from, int32_t last, float* to) {
    size_t i = 0;
    addWeighted<16>(from, weights, radius, last, to, i, n);
    addWeighted<4>(from, weights, radius, last, to, i, n);
  };
  BorderedRows<uint8_t> rows = work.rows(memory);
  int32_t oldest = 0;  // the place of the row that leaves the mask next
  for (int32_t y = -radius; y < work.roi.height + radius; ++y) {
    mapRow<C1, 16>(ToFloat(), row, width, RowSource<uint8_t>{rows[y] - radius});
    addRows([=](int32_t k) { return row + k; }, 1, places + oldest * n);
    oldest = oldest == 2 * radius ? 0 : oldest + 1;
    if (y < radius) continue;
    addRows([=](int32_t k) {
      const int32_t place = oldest + k;
      return places + (place > 2 * radius ? place - 2 * radius - 1 : place) * n;
    }, 0, row);
    work.decide(y - radius, AboveWeightedMean{work.delta, work.values}, row);
  }
}

// --- The spec of the Gaussian form ------------------------------------------------------------------------------

struct GaussSpec {
  uint32_t tag;
  VekElementType elementType;
  int32_t channelCount, maskSide;
  float sigma;
  Table<float> weights;
};

// The size that callers are told.
int64_t gaussSpecSize(int32_t maskSide) { return 4 * (int64_t)maskSide + 32; }

void initGauss(VekAdaptiveGaussSpec* caller, int32_t maskSide, float sigma) {
  if (!(sigma > 0)) sigma = ((maskSide - 1) * 0.5f - 1) * 0.3f + 0.8f;
  auto* const spec = placeSpec<GaussSpec>(caller);
  *spec = {gaussThresholdTag, vekElement8u, 1, maskSide, sigma,
           partsBehind<GaussSpec>(gaussSpecSize(maskSide)).take<float>(maskSide)};

  float* const weights = spec->weights.in(*spec);
  const float twiceVariance = sigma * (sigma + sigma);
  float sum = 0;
  for (int32_t i = 0; i < maskSide; ++i) {
    const float x = (float)(i - maskSide / 2);
    weights[i] = (float)c_math::exp((double)(-(x * x) / twiceVariance));
    sum += weights[i];
  }
  const float scale = 1 / sum;
  constexpr float least = 0x1p-60f;  // what decides nothing would make denormal products, which take long
  for (int32_t i = 0; i < maskSide; ++i) weights[i] = weights[i] < least ? 0 : weights[i] * scale;
}

// --- Checks and sizes -------------------------------------------------------------------------------------------

bool isOddSquare(VekImageSize mask) { return mask.width == mask.height && mask.width > 0 && mask.width % 2 == 1; }

Check checkKind(VekImageSize roi, VekImageSize mask, VekElementType type, int32_t channels) {
  return Check()
      .size(roi)
      .require(isOddSquare(mask), vekStatusInvalidMask)
      .require(type == vekElement8u, vekStatusUnsupportedDataType)
      .channels(channels, 1);
}

// The size that callers are told.
int64_t workBufferSize(VekImageSize roi, int64_t side) {
  if (side * side > INT32_MAX) return side * side;  // it is never less; from here on no product overflows
  const int64_t width = roi.width, height = roi.height, radius = side / 2;
  const int64_t rows = padded((padded(width + side - 1, 32) + 4) * side + padded(4 * width, 32) * (side + 1), 32);
  if (side > width || side > height) return padded((width + side - 1) * (height + side - 1), 32) + rows;
  return padded((std::max(width, height) + 2 * radius) * 3 * radius, 32) + 2 * padded(radius * width, 32) +
         2 * padded(radius * height, 32) + rows;
}

// Where no window can change the result, none is looked at.
VekStatus threshold(const Work& work, auto run) {
  const auto fill = [&](uint8_t value) {
    fillRows({&value, 1}, work.dst, work.roi.width, work.roi.height);
    return vekStatusOk;
  };
  if (work.delta > 255 || (work.maskSide == 1 && work.delta > 0)) return fill(work.values.greater);
  if (!(work.delta > -255) || work.maskSide == 1) return fill(work.values.lessEqual);  // also for a NaN
  run();
  return vekStatusOk;
}

VekStatus thresholdByBox(C1, Image<const uint8_t> src, Image<uint8_t> dst, VekImageSize roi, VekImageSize mask,
                         float delta, uint8_t greater, uint8_t lessEqual, VekBorderMode mode, uint8_t borderValue,
                         uint8_t* workBuffer) {
  if (Check check = Check()
                        .pointers(src.data, dst.data, workBuffer)
                        .size(roi)
                        .require(isOddSquare(mask), vekStatusInvalidMask)
                        .require(isUsualBorder(mode), vekStatusBadBorderType)) return check;
  const Work work = {src, dst, roi, mask.width, delta, {greater, lessEqual},
                     borderOf<C1>(mode, &borderValue), WorkBuffer(workBuffer, workBufferSize(roi, mask.width))};
  return threshold(work, [&] { thresholdBox(work); });
}

VekStatus thresholdByGauss(C1, Image<const uint8_t> src, Image<uint8_t> dst, VekImageSize roi, float delta,
                           uint8_t greater, uint8_t lessEqual, VekBorderMode mode, uint8_t borderValue,
                           const VekAdaptiveGaussSpec* spec, uint8_t* workBuffer) {
  if (Check check = Check()
                        .pointers(src.data, dst.data, spec, workBuffer)
                        .size(roi)
                        .require(isUsualBorder(mode), vekStatusBadBorderType)) return check;
  const uint8_t* const place = findSpec(spec);
  if (place == nullptr) return vekStatusSpecMismatch;
  const auto found = readSpec<GaussSpec>(place);
  if (found.tag != gaussThresholdTag || found.elementType != vekElement8u || found.channelCount != 1 ||
      !isOddSquare({found.maskSide, found.maskSide})) return vekStatusSpecMismatch;
  const Work work = {src, dst, roi, found.maskSide, delta, {greater, lessEqual},
                     borderOf<C1>(mode, &borderValue), WorkBuffer(workBuffer, workBufferSize(roi, found.maskSide))};
  return threshold(work, [&] { thresholdGauss(work, found.weights.in(*place)); });
}

}  // namespace

}  // namespace vek

using namespace vek;

VEK_ONE_IMAGE(ThresholdAdaptiveBox, 8u, C1, , thresholdByBox, (VekImageSize, maskSize), (float, delta),
              (uint8_t, valueGreater), (uint8_t, valueLessEqual), (VekBorderMode, borderMode), (uint8_t, borderValue),
              (uint8_t*, workBuffer))
VEK_ONE_IMAGE(ThresholdAdaptiveGauss, 8u, C1, , thresholdByGauss, (float, delta), (uint8_t, valueGreater),
              (uint8_t, valueLessEqual), (VekBorderMode, borderMode), (uint8_t, borderValue),
              (const VekAdaptiveGaussSpec*, spec), (uint8_t*, workBuffer))

VEK_EXPORT vekiThresholdAdaptiveBoxGetBufferSize(VekImageSize roi, VekImageSize maskSize, VekElementType elementType,
                                                 int32_t channelCount, int32_t* bufferSize) {
  if (Check check = Check().pointers(bufferSize)) return check;
  if (Check check = checkKind(roi, maskSize, elementType, channelCount)) return check;
  return report(workBufferSize(roi, maskSize.width), bufferSize);
}
VEK_EXPORT vekiThresholdAdaptiveGaussGetBufferSize(VekImageSize roi, VekImageSize maskSize, VekElementType elementType,
                                                   int32_t channelCount, int32_t* specSize, int32_t* bufferSize) {
  if (Check check = Check().pointers(specSize, bufferSize)) return check;
  if (Check check = checkKind(roi, maskSize, elementType, channelCount)) return check;
  return report({{gaussSpecSize(maskSize.width), specSize}, {workBufferSize(roi, maskSize.width), bufferSize}});
}

VEK_EXPORT vekiThresholdAdaptiveGaussInit(VekImageSize roi, VekImageSize maskSize, VekElementType elementType,
                                          int32_t channelCount, float sigma, VekAdaptiveGaussSpec* spec) {
  if (Check check = Check().pointers(spec)) return check;
  if (Check check = checkKind(roi, maskSize, elementType, channelCount)) return check;
  initGauss(spec, maskSize.width, sigma);
  return vekStatusOk;
}
