// Templates sought in images: by correlation, or by squared distance. Both need the sums of products of the template
// and the pixels under it, which come directly or by way of Fourier transforms, and the sums of these pixels and their
// squares. The template is called `tpl`, as in the public header.
//
// Fixed for callers: the sizes they are told, and last bits: which templates of floats go without transforms (isSmall,
// isForFilter), the order of float additions (float_sums.h), and the rounding and the smallest divisors where there are
// few windows (isSmall).
#include <cmath>

#include "convert/convert.h"
#include "correlation/blocks.h"
#include "correlation/float_sums.h"
#include "correlation/integer_sums.h"
#include "correlation/sums_and_squares.h"
#include "filter/general_kernel.h"
#include "frame/accurate_sums.h"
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

// A template of so many pixels may go to the general filter, if the told blocks have room for its kernel.
constexpr int32_t mostForFilter = 100;

// Better blocks within the told size. What they leave of it lies between.
void improveBlocks(MatchPlan& plan) {
  const VekImageSize tpl = plan.tpl;
  if (areaOf(tpl) <= mostForFilter) return;
  BlockPlan& blocks = plan.blocks;
  const auto told = (int64_t)plan.bufferSize;
  blocks.fitWhole(plan.image, tpl, plan.anchor, plan.result, 1, told);
  blocks.turnNarrow(tpl.width, plan.result.width, told);
  plan.spare = told - blocks.bufferSize(1);
}

// --- From sums to results -------------------------------------------------------------------------------------------
// All take the sum of products of a window, the sum of its pixels and that of their squares.

// 0 where the divisor is.
VEK_INLINE auto quotient(const auto& a, const auto& divisor) {
  const auto isNone = divisor == 0.0f;
  return a / (divisor | where(isNone, 1.0f)) & bitsAs<float>(~isNone);
}

VEK_INLINE auto haveNoGap(const auto& squares) { return squares < squareOfGap; }

// The root of a sum of squares, or 0 where that is too small to divide by.
VEK_INLINE auto normOf(const auto& squares) {
  const auto x = toFloat(squares);
  return squareRoot(x & bitsAs<float>(x >= 0x1p-23f));
}

struct Plain {
  VEK_INLINE auto operator()(const auto& products, const auto&, const auto&) const { return toFloat(products); }
};

struct Normalized {
  double missing;  // what the products lack of the template's mean
  float norm;      // of the template
  template <class P, int N>
  VEK_INLINE auto operator()(const Lanes<P, N>& products, const auto& sum, const auto& squares) const {
    // Direct sums of bytes lack nothing, and have no gaps.
    if constexpr (std::is_integral_v<P>) return quotient(toFloat(products), normOf(squares) * norm);
    else
      return quotient(toFloat(toDouble(products) + sum * missing),
                      normOf(squares & bitsAs<double>(haveNoGap(squares))) * norm);
  }
};

struct Coefficient {
  double missing;   // to a template without any mean
  double perPixel;  // 1 / pixels
  double least;     // smaller squares of deviations, and smaller shares of the sum of squares, are none
  double leastShare;
  float deviation;  // of the template
  VEK_INLINE auto operator()(const auto& products, const auto& sum, const auto& squares) const {
    const auto deviations = squares - sum * sum * perPixel;
    const auto hasPattern = (deviations >= least) & ~(deviations < squares * leastShare) & haveNoGap(squares);
    const auto ofWindow = squareRoot(toFloat(deviations & bitsAs<double>(hasPattern)));
    return quotient(toFloat(toDouble(products) + sum * missing), ofWindow * deviation);
  }
};

// Of squares from which twice what the products lack was taken.
struct Distance {
  double templateSquares;
  template <class P, int N>
  VEK_INLINE auto operator()(const Lanes<P, N>& products, const auto&, const auto& squares) const {
    const auto distance = (squares + templateSquares) - toDouble(products) * 2.0;
    // Rounding may have brought it below 0, and a gap's products anywhere. Those of bytes are exact.
    if constexpr (std::is_integral_v<P>) return toFloat(distance);
    else return toFloat(max(squares & bitsAs<double>(~haveNoGap(squares)), distance));
  }
};

// Of squares as they are.
struct WholeDistance {
  Distance distance;
  double missing;
  template <class P, int N>
  VEK_INLINE auto operator()(const Lanes<P, N>& products, const auto& sum, const auto& squares) const {
    if constexpr (std::is_integral_v<P>) return distance(products, sum, squares);
    else return distance(products, sum, squares - sum * (2 * missing));
  }
};

struct NormalizedDistance {
  WholeDistance distance;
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

// Of floats and of their squares, in doubles.
class BlockSums {
 public:
  VEK_INLINE void operator()(auto, int valid, const Lanes<float, 4>& pixels) {
    const auto x = toDouble(inFirstLanes(valid, pixels));
    sum_ += x;
    squares_ += x * x;
  }
  double sum() const { return total(sum_); }
  double squares() const { return total(squares_); }

 private:
  static double total(const Lanes<double, 4>& lanes) {
    const auto two = lanes.lo + lanes.hi;
    return two.v[0] + two.v[1];
  }

  Lanes<double, 4> sum_ = {}, squares_ = {};
};

template <class T, class D>
class Matching {
 public:
  Matching(const MatchPlan& plan, Image<const T> image, Image<const T> tpl, Image<D> dst, int32_t scaleShift,
           void* workBuffer)
      : plan_(plan), image_{image, plan.image}, tpl_{tpl, plan.tpl}, dst_(dst), scaleShift_(scaleShift),
        blocks_(plan.blocks, workBuffer, plan.spare, plan.bufferSize) {
    SumsAndSquares<T> whole(tpl_, plan.tpl, 0, 0, 1, Wanted(), freeMemory(2));
    whole.nextRow([&](int32_t, int32_t, const double* sum, const double* squares) {
      sum_ = *sum;
      squares_ = *squares < squareOfGap ? *squares : NAN;  // a template with a gap fits nowhere
    });
  }

  // Sums of products come directly, from the general filter or from blocks.
  void run() {
    if (std::is_same_v<T, uint8_t> && (isSmall() || areaOf(plan_.tpl) <= 256)) return matchBytes();
    const Span rows = blocks_.fill(blocks_.kernel(), tpl_, 0, 0, plan_.tpl);
    if (needsDigits()) takeMean();
    if (!isSmall() && !isDirect()) matchBlocks(rows);
    else if (isOnBrightGround()) matchInDoubles();
    else if (!isSmall() && isForFilter()) matchByFilter();
    else matchDirectly();
    if (!plan_.isPlainCorrelation()) compareWaiting();
    else if (hasGaps_) markGaps();
  }

 private:
  static constexpr bool isInteger = std::is_integral_v<T>;
  // Of deviations in a sum of squares: less is nothing but rounding.
  static constexpr double leastShare = isInteger ? 0x1p-50 : 0x1p-42;

  bool wantsCoefficients() const { return normalizationOf(plan_.mode) == vekCorrZeroMean; }
  bool isSmall() const { return !std::is_same_v<T, uint16_t> && plan_.isSmall(); }

  // Whether results are small beside the products of a template with its mean. Normalised correlations are not, but
  // what tells them apart may be, and transforms round all of a block as coarsely as its largest products.
  bool needsDigits() const {
    if (plan_.measure == Measure::distance || wantsCoefficients()) return true;
    return !plan_.isPlain() && (isFaint() || !isDirect());
  }
  // Whether the template is so nearly of one colour that direct sums round away where it fits best. Without its mean,
  // their error shrinks with the root of the share of squares that is left: above a sixteenth nothing is gained. The
  // general filter finds nearly all from 1 / 256 on, and with sums of the pixels it would take a quarter longer.
  bool isFaint() const { return squaresWithoutMean() < squares_ / (isForFilter() ? 256 : 16); }
  double squaresWithoutMean() const { return squares_ - sum_ * sum_ * (1.0 / (double)areaOf(plan_.tpl)); }

  // Whether floats would round away the template's pattern with a bright ground. A template with even less is of one
  // colour.
  bool isOnBrightGround() const {
    const double deviations = squaresWithoutMean();
    return !isInteger && wantsCoefficients() && shapeOf(plan_.mode) == vekShapeValid &&
           deviations < squares_ * 0x1p-25 && deviations > squares_ * leastShare;
  }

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
    if (needsDigits()) takeRestOfMean();
    const double ofTemplate = hasNoise() ? sumsOf(blocks_.kernel(), rowsOfTemplate).squares() : 0;
    blocks_.transformKernel(rowsOfTemplate);
    forEachTile(plan_.result, blocks.tile, [&](int32_t x, int32_t y, VekImageSize tile) {
      const Image<float> products = blocks_.image();
      const int64_t column = (int64_t)x - plan_.anchor.width, row = (int64_t)y - plan_.anchor.height;
      const Span rows = blocks_.fill(products, image_, column, row, blocks.size());
      const BlockSums sums = closeGaps(products, rows);
      const float noise = hasNoise() ? noiseOf(takeGround(products, rows, column, sums) * ofTemplate) : 0;
      blocks_.correlate(rows, {0, tile.height});
      if (std::is_same_v<D, float> || plan_.isPlainCorrelation()) {
        for (int32_t i = 0; i < tile.height; ++i) {
          if constexpr (!isInteger) writeProducts(products.row(i), noise, dst_.row(y + i) + x, tile.width);
          else writeRow(Plain(), products.row(i), nullptr, nullptr, dst_.row(y + i) + x, tile.width);
        }
      } else {
        // One strip, but for tiles of half a million columns.
        const VekImageSize strip = {columnsFor(freeMemory(0), INT32_MAX), tile.height};
        forEachTile(tile, strip, [&](int32_t i, int32_t, VekImageSize part) {
          compare(x + i, y, part, freeMemory(0), [&](int32_t j) { return products.row(j) + i; });
        });
      }
    });
  }

  // In a block of the image that has these rows. Returns its sums, if there can be noise.
  BlockSums closeGaps(Image<float> block, Span rows) {
    BlockSums sums;
    if (hasNoise()) sums = sumsOf(block, rows);
    if (isInteger || (hasNoise() && sums.squares() < squareOfGap)) return sums;
    if (!blocks_.closeGaps(block, rows, leastGap)) return sums;
    hasGaps_ = true;
    return hasNoise() ? sumsOf(block, rows) : sums;
  }

  // A bright ground adds nothing to the products of a template without its mean, but a transform rounds it with the
  // rest. So it is taken from blocks whose windows all lie within the image. Returns the sum of squares that is left.
  double takeGround(Image<float> block, Span rows, int64_t x, const BlockSums& sums) const {
    const VekImageSize size = plan_.blocks.size();
    const Span columns = image_.columnsFrom(x, size.width);
    if (shapeOf(plan_.mode) != vekShapeValid && (rows.size() < size.height || columns.size() < size.width))
      return sums.squares();
    const double level = sums.sum() / ((double)rows.size() * columns.size()), ofGround = sums.sum() * level;
    if (!(ofGround > 0.99 * sums.squares())) return sums.squares();
    for (int32_t r = rows.first; r < rows.end; ++r)
      takeLevel((float)level, block.row(r) + columns.first, columns.size());
    return std::max(sums.squares() - ofGround, 0.0);
  }

  // Where the image is black beside something bright, a tiny norm would make a match of what a transform has rounded.
  // Integers have no norms so small.
  bool hasNoise() const {
    return !isInteger && plan_.measure == Measure::correlation && !plan_.isPlainCorrelation();
  }
  BlockSums sumsOf(Image<float> block, Span rows) const {
    BlockSums sums;
    scanRow<4, 1>(sums, (size_t)rows.size() * plan_.blocks.size().width, RowSource<float>{block.row(rows.first)});
    return sums;
  }
  // Smaller products are nothing but rounding. With less than 300 there are matches of it left.
  float noiseOf(double squares) const {
    return (float)(300 * 0x1p-23 * std::sqrt(squares / (double)plan_.blocks.area()));
  }
  static void writeProducts(const float* products, float noise, float* dst, int32_t n) {
    mapRow<C1, 4>([=](const auto& x) { return x & bitsAs<float>(~(magnitude(x) < noise)); }, dst, n,
                  RowSource<float>{products});
  }

  // Small templates are faster without transforms, which take longest in narrow blocks. One with a gap fits nowhere:
  // transforms spread it.
  bool isDirect() const {
    const bool hasGap = std::isnan(squares_);
    return isForFilter() || (!hasGap && areaOf(plan_.tpl) <= (plan_.tpl.width < 3 ? 200 : 64));
  }
  // Where the image has all pixels that it needs, and its kernel fits in the template's block, the general filter does.
  bool isForFilter() const {
    if (isInteger || shapeOf(plan_.mode) != vekShapeValid || areaOf(plan_.tpl) > mostForFilter) return false;
    return generalFilterSize(plan_.tpl, plan_.result, vekElement32f, vekElement32f, 1).spec <= 4 * plan_.blocks.area();
  }
  void matchByFilter() {
    if constexpr (std::is_same_v<T, float>) {
      const VekImageSize tpl = plan_.tpl;
      float coefficients[mostForFilter];
      for (int32_t y = 0; y < tpl.height; ++y)
        std::copy_n(blocks_.kernel().row(y), tpl.width, coefficients + y * tpl.width);
      GeneralKernel& kernel = *alignUp<GeneralKernel>(blocks_.kernel().data, 64);
      prepareKernel(kernel, coefficients, tpl, vekElement32f, 1, vekRoundNearestEven);
      const Reach reach = reachOf(tpl);
      // Some rows at a time, which are still in the cache when they are filtered.
      forEachTile(plan_.result, {plan_.result.width, 16}, [&](int32_t, int32_t y, VekImageSize part) {
        for (int32_t i = 0; plan_.isPlainCorrelation() && i < part.height + tpl.height - 1; ++i)
          hasGaps_ |= haveGaps(image_.image.row(y + i), plan_.image.width, leastGap);
        // Where no borders are made, the filter needs no memory.
        filterGeneral<C1>(kernel, image_.image.from(reach.left, y + reach.top), dst_.from(0, y), part,
                          Border::inMemory(), nullptr);
      });
    }
  }

  void matchDirectly() {
    if constexpr (sizeof(T) > 1) {
      if constexpr (!isInteger)
        for (int32_t y = 0; plan_.isPlainCorrelation() && y < plan_.image.height; ++y)
          hasGaps_ |= haveGaps(image_.image.row(y), plan_.image.width, leastGap);
      const Overlay<T, float> overlay = {image_, blocks_.kernel(), plan_.tpl, false, false};
      sumProducts<MatchingOrder>(overlay, -plan_.anchor.width, -plan_.anchor.height, plan_.result, dst_);
    }
  }

  // Transforms would not do on a bright ground: there may be something dark beside it.
  void matchInDoubles() {
    if constexpr (std::is_same_v<T, float>) {
      double sums[240];
      forEachTile(plan_.result, {(int32_t)std::size(sums), 1}, [&](int32_t x, int32_t y, VekImageSize part) {
        std::fill_n(sums, part.width, 0.0);
        for (int32_t r = 0; r < plan_.tpl.height; ++r)
          for (int32_t c = 0; c < plan_.tpl.width; ++c) {
            const double factor = blocks_.kernel().row(r)[c] - restOfMean_;
            mapRow<C1, 4>([=](const auto& sum, const auto& pixel) { return sum + toDouble(pixel) * factor; }, sums,
                          part.width, RowSource<double>{sums}, RowSource<float>{image_.image.row(y + r) + x + c});
          }
        mapRow<C1, 4>(ToFloat(), dst_.row(y) + x, part.width, RowSource<double>{sums});
      });
      missingMean_ = 0;
    }
  }

  // A window with a gap has no sum of products.
  void markGaps() {
    if constexpr (std::is_same_v<T, float>)
      vek::markGaps(image_, leastGap, plan_.tpl, -plan_.anchor.width, -plan_.anchor.height, dst_, plan_.result,
                    blocks_.imageMemory());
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

  // Takes the mean from the template in its block. Results get it back, times the sum of a window; coefficients lose
  // what rounding has left of it.
  void takeMean() {
    const double mean = sum_ / (double)areaOf(plan_.tpl);
    const auto rounded = (float)mean;
    restOfMean_ = mean - rounded;
    missingMean_ = wantsCoefficients() ? -restOfMean_ : rounded;
    takeFromTemplate(rounded);
  }
  // For transforms, which would blow it up.
  void takeRestOfMean() {
    takeFromTemplate((float)restOfMean_);
    missingMean_ += restOfMean_;
  }
  void takeFromTemplate(float level) {
    for (int32_t y = 0; y < plan_.tpl.height; ++y) takeLevel(level, blocks_.kernel().row(y), plan_.tpl.width);
  }
  static void takeLevel(float level, float* row, int32_t n) {
    mapRow<C1, 4>([=](const auto& x) { return x - level; }, row, n, RowSource<float>{row});
  }

  // --- Direct sums

  void matchBytes() {
    if constexpr (std::is_same_v<T, uint8_t>) {
      using Sums = SumsOfProducts<int32_t>;
      if (wantsCoefficients()) missingMean_ = -sum_ / (double)areaOf(plan_.tpl);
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

  // --- Results

  // Rows of results from (x, y) on. `products` gives the sums of products of row i.
  template <class F>
  void compare(int32_t x, int32_t y, VekImageSize size, const WorkBuffer& memory, F products) {
    if (plan_.isPlainCorrelation()) {
      for (int32_t i = 0; i < size.height; ++i)
        writeRow(Plain(), products(i), nullptr, nullptr, dst_.row(y + i) + x, size.width);
      return;
    }
    const bool both = wantsCoefficients() || (!plan_.isPlain() && missingMean_ != 0);
    const Wanted wanted = {both, both ? 0 : -2 * missingMean_};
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
    if (plan_.measure == Measure::distance) {
      const WholeDistance distance = {{squares_}, missingMean_};
      if (!plan_.isPlain()) run(NormalizedDistance{distance, norm});
      else if constexpr (isInteger) run(distance);
      else run(distance.distance);
    } else if (!wantsCoefficients()) {
      run(Normalized{missingMean_, norm});
    } else {
      run(coefficient(factor));
    }
  }

  Coefficient coefficient(float factor) const {
    const double perPixel = 1.0 / (double)areaOf(plan_.tpl);
    const auto deviations = (float)std::max(squaresWithoutMean(), 0.0);
    Coefficient result = {missingMean_, perPixel, 0, leastShare, 0};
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
  double sum_, squares_;    // of the template
  double restOfMean_ = 0;   // what is left of it in the template's block
  double missingMean_ = 0;  // what sums of products lack of it
  bool hasGaps_ = false;    // the image, as far as it was asked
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
  improveBlocks(plan);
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
