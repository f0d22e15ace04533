// Templates sought in images: by correlation, or by squared distance. Both need the sums of products of the template
// and the pixels under it, which come directly or by way of Fourier transforms, and the sums of these pixels and their
// squares. The template is called `tpl`, as in the public header.
//
// Fixed for callers: the sizes they are told, and last bits: the thresholds between the methods, the order of float
// additions (float_sums.h), and the rounding and the smallest divisors where there are few windows (isSmall).
#include <cmath>

#include "convert/convert.h"
#include "correlation/blocks.h"
#include "correlation/float_sums.h"
#include "correlation/integer_sums.h"
#include "correlation/sums_and_squares.h"
#include "filter/general_kernel.h"
#include "frame/exports.h"
#include "frame/fp_control.h"
#include "vek/convolution.h"

namespace vek {

namespace {

// --- The plan -----------------------------------------------------------------------------------------------------

enum class Measure { correlation, distance };

struct MatchPlan {
  Measure measure;
  VekAlgorithmMode mode;
  VekImageSize image, tpl, result = {};
  VekImageSize anchor = {};  // the first window lies so far to the left and above the image
  BlockPlan blocks = {};
  int64_t spare = 0;  // memory between that of the transforms and the blocks
  uint64_t bufferSize = 0;

  bool isPlain() const { return normalizationOf(mode) == vekCorrPlain; }
  bool isPlainCorrelation() const { return measure == Measure::correlation && isPlain(); }
  // A few windows, whose coefficients are computed directly, with other thresholds and rounding.
  bool isSmall() const {
    return measure == Measure::correlation && normalizationOf(mode) == vekCorrZeroMean &&
           shapeOf(mode) == vekShapeValid && methodOf(mode) != vekMethodFourier && areaOf(tpl) < 32512 &&
           (result.width <= 27 || (result.width <= 64 && (tpl.width <= 10 || image.width <= 44)));
  }
};

VekStatus makePlan(MatchPlan& plan) {
  const VekImageSize image = plan.image, tpl = plan.tpl;
  const int32_t shape = shapeOf(plan.mode);
  int64_t width = image.width, height = image.height;
  plan.anchor = {tpl.width / 2, tpl.height / 2};
  if (shape == vekShapeFull) {
    plan.anchor = {tpl.width - 1, tpl.height - 1};
    width += plan.anchor.width;
    height += plan.anchor.height;
  } else if (shape == vekShapeValid) {
    plan.anchor = {0, 0};
    width -= tpl.width - 1;
    height -= tpl.height - 1;
  }

  BlockPlan& blocks = plan.blocks;
  const bool isOneWindow = shape == vekShapeValid && width == 1 && height == 1;
  const auto order = [&](int32_t kernel, int64_t result) {
    if (plan.measure == Measure::distance || !isOneWindow) return blockOrder(kernel, result, 7);
    const int32_t ofImage = orderOf(kernel);
    return ofImage < 7 ? ofImage + 1 : ofImage;
  };
  blocks.orderX = order(tpl.width, width);
  blocks.orderY = order(tpl.height, height);
  if (const VekStatus status = blocks.findSizes(); status != vekStatusOk) return status;
  const VekImageSize size = blocks.size();
  if (width > INT32_MAX || height > INT32_MAX) return vekStatusTransformOrderTooLarge;
  plan.result = {(int32_t)width, (int32_t)height};
  blocks.tile = {size.width - tpl.width + 1, size.height - tpl.height + 1};
  if (shape == vekShapeFull && size.width >= width && size.height >= height) blocks.tile = plan.result;

  plan.spare = plan.isPlainCorrelation() ? 0 : padded(4 * areaOf(blocks.tile), 64);
  plan.bufferSize = (uint64_t)blocks.specSize + blocks.initSize + blocks.workSize + plan.spare +
                    2 * (uint64_t)padded(4 * blocks.area(), 64) + 64;
  return plan.bufferSize <= INT32_MAX ? vekStatusOk : vekStatusBufferSizeTooLarge;
}

// --- From sums to results -------------------------------------------------------------------------------------------
// All take the sum of products of a window, the sum of its pixels and that of their squares.

// 0 where the divisor is.
VEK_INLINE auto quotient(const auto& a, const auto& divisor) {
  const auto isNone = divisor == 0.0f;
  return select(isNone, divisor, a / select(isNone, divisor + 1.0f, divisor));
}

// The root of a sum of squares, or 0 where that is too small to divide by.
VEK_INLINE auto normOf(const auto& squares) {
  const auto x = toFloat(squares);
  return squareRoot(x & bitsAs<float>(x >= 0x1p-23f));
}

struct Plain {
  VEK_INLINE auto operator()(const auto& products, const auto&, const auto&) const { return toFloat(products); }
};

// The same where infinities and NaNs were left out of the products: those of a window are in its squares.
struct PlainWithGaps {
  VEK_INLINE auto operator()(const auto& products, const auto&, const auto& squares) const {
    return toFloat(products) + toFloat(squares * 0.0);
  }
};

struct Normalized {
  float norm;  // of the template
  VEK_INLINE auto operator()(const auto& products, const auto&, const auto& squares) const {
    return quotient(toFloat(products), normOf(squares) * norm);
  }
};

struct Coefficient {
  double mean;      // what of the template's mean is still in the products
  double perPixel;  // 1 / pixels
  double least;     // smaller squares of deviations, and smaller shares of the sum of squares, are none
  double leastShare;
  float deviation;  // of the template
  VEK_INLINE auto operator()(const auto& products, const auto& sum, const auto& squares) const {
    const auto deviations = squares - sum * sum * perPixel;
    const auto isFlat = ~(deviations >= least) | (deviations < squares * leastShare);
    const auto ofWindow = squareRoot(toFloat(deviations & ~bitsAs<double>(isFlat)));
    return quotient(toFloat(toDouble(products) - sum * mean), ofWindow * deviation);
  }
};

struct Distance {
  double templateSquares;
  VEK_INLINE auto operator()(const auto& products, const auto&, const auto& squares) const {
    return toFloat((squares + templateSquares) - toDouble(products) * 2.0);
  }
};

struct NormalizedDistance {
  Distance distance;
  float norm;  // of the template
  VEK_INLINE auto operator()(const auto& products, const auto& sum, const auto& squares) const {
    const auto divisor = normOf(squares) * norm;
    return distance(products, sum, squares) / select(divisor == 0.0f, divisor + 0x1p-23f, divisor);
  }
};

// 2 to the power of -126 to 127; other shifts come round again.
float powerOfTwo(int32_t shift) {
  const auto exponent = (int32_t)(std::abs((int64_t)shift) % 128);
  return std::bit_cast<float>(0x3F800000 + (shift > 0 ? exponent : -exponent) * 0x800000);
}

// --- Matching -------------------------------------------------------------------------------------------------------

template <class T, class D>
class Matching {
 public:
  Matching(const MatchPlan& plan, Image<const T> image, Image<const T> tpl, Image<D> dst, int32_t scaleShift,
           void* workBuffer)
      : plan_(plan), image_{image, plan.image}, tpl_{tpl, plan.tpl}, dst_(dst), scaleShift_(scaleShift),
        blocks_(plan.blocks, workBuffer, plan.spare, plan.bufferSize) {
    SumsAndSquares<T> whole(tpl_, plan.tpl, 0, 0, 1, Wanted::both, freeMemory(2));
    whole.nextRow([&](int32_t, int32_t, const double* sum, const double* squares) {
      sum_ = *sum;
      squares_ = *squares;
    });
  }

  // Sums of products come directly, from the general filter or from blocks.
  void run() {
    if (std::is_same_v<T, uint8_t> && (isSmall() || areaOf(plan_.tpl) <= 256)) return matchBytes();
    const Span rows = blocks_.fill(blocks_.kernel(), tpl_, 0, 0, plan_.tpl);
    if (normalizationOf(plan_.mode) == vekCorrZeroMean) takeMean();
    if (std::is_same_v<T, float> && isSmall()) return matchFloats();
    if (!matchByFilter()) matchBlocks(rows);
    if (std::is_same_v<D, float> && (!plan_.isPlainCorrelation() || hasGaps_)) compareWaiting();
  }

 private:
  static constexpr bool isInteger = std::is_integral_v<T>;

  bool isSmall() const { return !std::is_same_v<T, uint16_t> && plan_.isSmall(); }

  // How many windows of a row can be compared at a time, if their sums have this memory.
  int32_t columnsFor(const WorkBuffer& memory, int32_t most) const {
    return (int32_t)std::min<int64_t>(SumsAndSquares<T>::countFor(memory.size(), plan_.tpl), most);
  }
  // What is free between transforms, with so many blocks behind it: the image's, and the template's.
  WorkBuffer freeMemory(int blocks) const {
    return {blocks_.work(), plan_.blocks.workSize + plan_.spare + blocks * 4 * plan_.blocks.area()};
  }

  void matchBlocks(Span rowsOfTemplate) {
    const BlockPlan& blocks = plan_.blocks;
    blocks_.transformKernel(rowsOfTemplate);
    forEachTile(plan_.result, blocks.tile, [&](int32_t x, int32_t y, VekImageSize tile) {
      const int64_t column = (int64_t)x - plan_.anchor.width, row = (int64_t)y - plan_.anchor.height;
      correlate(column, row, tile.height);
      const Image<float> products = blocks_.image();
      if (std::is_same_v<D, float> || plan_.isPlainCorrelation()) {
        for (int32_t i = 0; i < tile.height; ++i)
          writeRow(Plain(), products.row(i), nullptr, nullptr, dst_.row(y + i) + x, tile.width);
      } else {
        // One strip, but for tiles of half a million columns.
        const VekImageSize strip = {columnsFor(freeMemory(0), INT32_MAX), tile.height};
        forEachTile(tile, strip, [&](int32_t i, int32_t, VekImageSize part) {
          compare(x + i, y, part, freeMemory(0), [&](int32_t j) { return products.row(j) + i; });
        });
      }
    });
  }

  // The block of the image from (x, y) on becomes the sums of products of the windows that begin there.
  void correlate(int64_t x, int64_t y, int32_t rowCount, bool closesGaps = false) {
    constexpr bool canHaveGaps = std::is_same_v<T, float>;
    const Image<float> block = blocks_.image();
    const VekImageSize size = plan_.blocks.size();
    const Span rows = blocks_.fill(block, image_, x, y, size);
    if (canHaveGaps && closesGaps)
      for (int32_t i = rows.first; i < rows.end; ++i)
        mapRow<C1, 4>([](const auto& pixel) {
          const auto isFinite = (bitsAs<int32_t>(pixel) & 0x7F800000) < 0x7F800000;
          return pixel & bitsAs<float>(isFinite);
        }, block.row(i), size.width, RowSource<float>{block.row(i)});
    blocks_.correlate(rows, {0, rowCount});
    // An infinity or a NaN has spread over the whole block: once more, with zeros in their place.
    if (canHaveGaps && !closesGaps && !std::isfinite(*block.data)) {
      hasGaps_ = true;
      correlate(x, y, rowCount, true);
    }
  }

  // Small templates are faster by the general filter, where the image has all pixels that it needs. Its kernel takes
  // the place of the template's block. False if it can't be used.
  bool matchByFilter() {
    if constexpr (std::is_same_v<T, float>) {
      const VekImageSize tpl = plan_.tpl;
      if (shapeOf(plan_.mode) != vekShapeValid || areaOf(tpl) > 100) return false;
      const int64_t size = generalFilterSize(tpl, plan_.result, vekElement32f, vekElement32f, 1).spec;
      if (size > 4 * plan_.blocks.area()) return false;
      float coefficients[100];
      for (int32_t y = 0; y < tpl.height; ++y)
        std::copy_n(blocks_.kernel().row(y), tpl.width, coefficients + y * tpl.width);
      GeneralKernel& kernel = *alignUp<GeneralKernel>(blocks_.kernel().data, 64);
      prepareKernel(kernel, coefficients, tpl, vekElement32f, 1, vekRoundNearestEven);
      const Reach reach = reachOf(tpl);
      const Image<const T> src = image_.image.from(reach.left, reach.top);
      // Where no borders are made, the filter needs no memory.
      filterGeneral<C1>(kernel, src, dst_, plan_.result, Border::inMemory(), nullptr);
      return true;
    }
    return false;
  }

  // Products have waited in a destination of floats. They are compared in strips from top to bottom: tile by tile, the
  // sums of windows would begin anew.
  void compareWaiting() {
    if constexpr (std::is_same_v<D, float>) {
      // The buffer of a small template has room for few windows.
      alignas(16) double local[4096];
      const bool isLarger = freeMemory(2).size() >= sizeof(local);
      const WorkBuffer memory = isLarger ? freeMemory(2) : WorkBuffer(local, sizeof(local));
      const VekImageSize strip = {columnsFor(memory, 960), plan_.result.height};
      forEachTile(plan_.result, strip, [&](int32_t x, int32_t, VekImageSize part) {
        compare(x, 0, part, memory, [&](int32_t y) { return dst_.row(y) + x; });
      });
    }
  }

  // Subtracts the mean from the template in its block. What the rounded mean leaves is taken from the results.
  void takeMean() {
    const double mean = sum_ / (double)areaOf(plan_.tpl);
    const auto rounded = (float)mean;
    mean_ = mean - rounded;
    for (int32_t y = 0; y < plan_.tpl.height; ++y) {
      float* const row = blocks_.kernel().row(y);
      mapRow<C1, 4>([=](const auto& x) { return x - rounded; }, row, plan_.tpl.width, RowSource<float>{row});
    }
  }

  // --- Direct sums

  void matchBytes() {
    if constexpr (std::is_same_v<T, uint8_t>) {
      using Sums = SumsOfProducts<int32_t>;
      mean_ = sum_ / (double)areaOf(plan_.tpl);
      const Overlay<T> overlay = {image_, tpl_.image, plan_.tpl, false, false};
      const VekImageSize result = plan_.result;
      forEachTile(result, {columnsFor(freeMemory(2), Sums::elements), result.height},
                  [&](int32_t x, int32_t, VekImageSize part) {
                    Sums sums;
                    compare(x, 0, part, freeMemory(2), [&](int32_t y) {
                      if (y % Sums::rows == 0)
                        sumProducts(overlay, x - plan_.anchor.width, y - plan_.anchor.height,
                                    {part.width, std::min(Sums::rows, result.height - y)}, sums);
                      return sums.row[y % Sums::rows];
                    });
                  });
    }
  }

  // The template stays in its block.
  void matchFloats() {
    if constexpr (std::is_same_v<T, float>) {
      const Overlay<T> overlay = {image_, blocks_.kernel(), plan_.tpl, false, false};
      float sums[64];
      const VekImageSize strip = {columnsFor(freeMemory(1), 64), plan_.result.height};
      forEachTile(plan_.result, strip, [&](int32_t x, int32_t, VekImageSize part) {
        compare(x, 0, part, freeMemory(1), [&](int32_t y) {
          sumProducts<MatchingOrder>(overlay, x, y, part.width, sums);
          return sums;
        });
      });
    }
  }

  // --- Results

  // Rows of results from (x, y) on. `products` gives the sums of products of row i.
  template <class F>
  void compare(int32_t x, int32_t y, VekImageSize size, const WorkBuffer& memory, F products) {
    if (plan_.isPlainCorrelation() && !hasGaps_) {
      for (int32_t i = 0; i < size.height; ++i)
        writeRow(Plain(), products(i), nullptr, nullptr, dst_.row(y + i) + x, size.width);
      return;
    }
    const Wanted wanted = normalizationOf(plan_.mode) == vekCorrZeroMean ? Wanted::both : Wanted::squares;
    SumsAndSquares<T> ofWindows(image_, plan_.tpl, x - plan_.anchor.width, y - plan_.anchor.height, size.width, wanted,
                          memory);
    for (int32_t i = 0; i < size.height; ++i) {
      const auto* const row = products(i);
      ofWindows.nextRow([&](int32_t first, int32_t n, const double* sums, const double* squares) {
        writeNormalized(row + first, sums, squares, dst_.row(y + i) + x + first, n);
      });
    }
  }

  template <class Sum>
  void writeNormalized(const Sum* products, const double* sums, const double* squares, D* dst, int32_t n) {
    const auto run = [=, this](auto operation) { writeRow(operation, products, sums, squares, dst, n); };
    const float factor = std::is_same_v<D, float> ? 1.0f : powerOfTwo(scaleShift_);
    const float norm = factor * (float)std::max(std::sqrt(squares_), 0x1p-23);
    if constexpr (!isInteger)
      if (plan_.isPlainCorrelation()) return run(PlainWithGaps());
    if (plan_.measure == Measure::distance) {
      if (plan_.isPlain()) run(Distance{squares_});
      else run(NormalizedDistance{{squares_}, norm});
    } else if (normalizationOf(plan_.mode) == vekCorrNormalized) {
      run(Normalized{norm});
    } else {
      run(coefficient(factor));
    }
  }

  Coefficient coefficient(float factor) const {
    const double perPixel = 1.0 / (double)areaOf(plan_.tpl);
    const auto deviations = (float)std::max(squares_ - sum_ * sum_ * perPixel, 0.0);
    Coefficient result = {mean_, perPixel, 0, isInteger ? 0x1p-50 : 0x1p-46, 0};
    if (isSmall()) {
      const float deviation = std::sqrt(std::max(deviations, 0x1p-23f));
      result.deviation = factor * deviation;
      result.least = 0x1p-23f * deviation;
    } else {
      const float squared = factor * factor * std::max(deviations, 0x1p-46f);
      result.deviation = std::sqrt(squared);
      result.least = 0x1p-46f * squared;
    }
    // Of whole numbers that are not all the same, it is at least a half.
    if (isInteger) result.least = std::max(result.least, 0.25);
    return result;
  }

  template <class Op, class Sum>
  void writeRow(Op operation, const Sum* products, const double* sums, const double* squares, D* dst, int32_t n) {
    const auto run = [=](float* to, int32_t first, int32_t count) {
      if constexpr (std::is_same_v<Op, Plain>)
        mapRow<C1, 4>(ToFloat(), to, count, RowSource<Sum>{products + first});
      else
        mapRow<C1, 4>(operation, to, count, RowSource<Sum>{products + first}, RowSource<double>{sums + first},
                      RowSource<double>{squares + first});
    };
    if constexpr (std::is_same_v<D, float>) {
      run(dst, 0, n);
    } else {
      float results[240];
      for (int32_t i = 0; i < n; i += 240) {
        const int32_t count = std::min(n - i, 240);
        run(results, i, count);
        convertVec(results, dst + i, count, isSmall() ? vekRoundHalfAway : vekRoundNearestEven,
                   plan_.isPlain() ? scaleShift_ : 0);
      }
    }
  }

  const MatchPlan& plan_;
  ZeroBordered<T> image_, tpl_;
  Image<D> dst_;
  int32_t scaleShift_;
  Blocks<C1> blocks_;
  double sum_, squares_;  // of the template
  double mean_ = 0;       // what of it is still in the sums of products
  bool hasGaps_ = false;  // infinities or NaNs were left out of the products
};

// --- Checks ---------------------------------------------------------------------------------------------------------

bool isKnown(Measure measure, VekAlgorithmMode mode) {
  const int32_t lastNormalization = measure == Measure::correlation ? vekCorrZeroMean : vekCorrNormalized;
  return methodOf(mode) <= vekMethodFourier && shapeOf(mode) <= vekShapeSame &&
         normalizationOf(mode) <= lastNormalization;
}

bool fits(VekImageSize tpl, VekImageSize image) {
  return tpl.width <= image.width && tpl.height <= image.height;
}

VekStatus getBufferSize(Measure measure, VekImageSize image, VekImageSize tpl, VekAlgorithmMode mode,
                        int32_t* size) {
  if (Check check = Check()
                        .pointers(size)
                        .size(image, tpl)
                        .require(fits(tpl, image), vekStatusInvalidSize)
                        .require(isKnown(measure, mode), vekStatusUnknownAlgorithmBits))
    return check;
  MatchPlan plan = {measure, mode, image, tpl};
  const VekStatus status = makePlan(plan);
  *size = (int32_t)plan.bufferSize;  // also where it is too large, or 0 without a plan
  return status;
}

template <class T, class D>
VekStatus match(Measure measure, Image<const T> image, VekImageSize imageSize, Image<const T> tpl,
                VekImageSize tplSize, Image<D> dst, int32_t scaleShift, VekAlgorithmMode mode, uint8_t* workBuffer) {
  if (Check check = Check()
                        .pointers(image.data, tpl.data, dst.data)
                        .size(imageSize, tplSize)
                        .require(fits(tplSize, imageSize), vekStatusInvalidSize)
                        .strides(image.stride, tpl.stride, dst.stride)
                        .pointers(workBuffer)
                        .require(isKnown(measure, mode), vekStatusUnknownAlgorithmBits))
    return check;
  MatchPlan plan = {measure, mode, imageSize, tplSize};
  if (const VekStatus status = makePlan(plan); status != vekStatusOk) return status;
  const auto run = [&]() __attribute__((noinline)) {
    Matching<T, D>(plan, image, tpl, dst, scaleShift, workBuffer).run();
  };
  if constexpr (std::is_integral_v<T>) {
    const HiddenExceptions scope;
    run();
  } else {
    run();
  }
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define MATCHING(name, T, D, measure, scaleShift, ...)                                                                \
  VEK_EXPORT name(const T* src, int32_t srcStride, VekImageSize srcSize, const T* tpl, int32_t tplStride,             \
                  VekImageSize tplSize, D* dst, int32_t dstStride __VA_ARGS__, VekAlgorithmMode algorithmMode,        \
                  uint8_t* workBuffer) {                                                                              \
    return match<T, D>(measure, {src, srcStride}, srcSize, {tpl, tplStride}, tplSize, {dst, dstStride}, scaleShift,   \
                       algorithmMode, workBuffer);                                                                    \
  }
#define MEASURE(name, measure)                                                                                        \
  MATCHING(name##_8u32f_C1R, uint8_t, float, measure, 0)                                                              \
  MATCHING(name##_16u32f_C1R, uint16_t, float, measure, 0)                                                            \
  MATCHING(name##_32f_C1R, float, float, measure, 0)                                                                  \
  MATCHING(name##_8u_C1RSfs, uint8_t, uint8_t, measure, scaleShift, , int32_t scaleShift)                             \
  VEK_EXPORT name##GetBufferSize(VekImageSize srcSize, VekImageSize tplSize, VekAlgorithmMode algorithmMode,          \
                                 int32_t* bufferSize) {                                                               \
    return getBufferSize(measure, srcSize, tplSize, algorithmMode, bufferSize);                                       \
  }
MEASURE(vekiCrossCorrNorm, Measure::correlation)
MEASURE(vekiSqrDistanceNorm, Measure::distance)
