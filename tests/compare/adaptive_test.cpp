/*
 * Compares adaptive thresholding, by box mean and by Gaussian mean, with a plain model computed
 * pixel by pixel. Adaptive hides the differences between the two kinds: it asks for the sizes,
 * allocates, prepares the spec for Gauss and picks the in-place function when source and
 * destination are the same. expectThreshold draws a bordered picture, derives the expected output
 * from isAboveMean or isAboveWeightedMean, and runs the library once into another picture and once
 * in place. The remaining tests call Adaptive or the library directly for large masks, rounding,
 * negative strides, extreme deltas, reported sizes and the order of argument checks.
 */
#include <cmath>
#include <functional>

#include "kit/bordered_picture.h"
#include "kit/exceptions.h"
#include "vek/threshold.h"

namespace {

using kit::GuardedMemory;

constexpr uint8_t greater = 200, lessEqual = 30;

// --- The two kinds, called alike --------------------------------------------------------------------------------

struct Adaptive {
  bool gauss;
  // Read only for Gauss. Zero or less stands for a sigma derived from the side, as in
  // gaussWeights.
  float sigma = 0;

  // Work buffer and spec are exactly as large as the library asks for.
  VekStatus operator()(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride, VekImageSize roi,
                       int32_t side, float delta, VekBorderMode mode, uint8_t value) const {
    const VekImageSize mask = {side, side};
    int32_t size = 0, specSize = 0;
    if (!gauss) {
      EXPECT_EQ(vekiThresholdAdaptiveBoxGetBufferSize(roi, mask, vekElement8u, 1, &size), vekStatusOk);
      const kit::CallerMemory work(size);
      // The in-place functions take a single stride, so srcStride is ignored here.
      if (src == dst)
        return vekiThresholdAdaptiveBox_8u_C1IR(dst, dstStride, roi, mask, delta, greater, lessEqual, mode, value,
                                                work.begin());
      return vekiThresholdAdaptiveBox_8u_C1R(src, srcStride, dst, dstStride, roi, mask, delta, greater, lessEqual, mode,
                                             value, work.begin());
    }
    EXPECT_EQ(vekiThresholdAdaptiveGaussGetBufferSize(roi, mask, vekElement8u, 1, &specSize, &size), vekStatusOk);
    const kit::CallerMemory work(size), spec(specSize), moved(specSize + 3);
    auto* const from = (VekAdaptiveGaussSpec*)spec.begin();
    EXPECT_EQ(vekiThresholdAdaptiveGaussInit(roi, mask, vekElement8u, 1, sigma, from), vekStatusOk);
    // The threshold call gets a copy of the spec, 3 bytes into its block, while the original is
    // zeroed. A spec that pointed into itself or relied on its first address would fail here.
    std::memcpy(moved.begin() + 3, from, specSize);
    std::memset(spec.begin(), 0, specSize);
    const auto* const to = (const VekAdaptiveGaussSpec*)(moved.begin() + 3);
    if (src == dst)
      return vekiThresholdAdaptiveGauss_8u_C1IR(dst, dstStride, roi, delta, greater, lessEqual, mode, value, to,
                                                work.begin());
    return vekiThresholdAdaptiveGauss_8u_C1R(src, srcStride, dst, dstStride, roi, delta, greater, lessEqual, mode,
                                             value, to, work.begin());
  }
};

// --- The model --------------------------------------------------------------------------------------------------

using Picture = kit::BorderedPicture<uint8_t>;

// Compares sums instead of means, so no division rounds. Both sums are integers, so rounding area
// * delta up does not change the outcome: for side 3 and delta 0.3 the product is 2.7, and a pixel
// passes if the window's sum exceeds 9 times the pixel by less than 3. The side must be odd, since
// -side / 2 truncates towards zero: -3 / 2 is -1.
bool isAboveMean(const Picture& src, int side, int x, int y, float delta) {
  int64_t sum = 0;
  for (int i = -side / 2; i <= side / 2; ++i)
    for (int j = -side / 2; j <= side / 2; ++j) sum += src(x + j, y + i, 0);
  return side * side * src(x, y, 0) > sum - (int64_t)std::ceil((float)(side * side) * delta);
}

// Gives weights that add up to about 1. Without a positive sigma, side 3 yields 0.8 and side 5
// yields 1.1. The comparisons are exact, so the precision of each step matters: exp runs in
// double, while the sum and the scaling stay in float.
std::vector<float> gaussWeights(int side, float sigma) {
  if (sigma <= 0) sigma = ((side - 1) * 0.5f - 1) * 0.3f + 0.8f;
  std::vector<float> weights(side);
  float sum = 0;
  for (int i = 0; i < side; ++i) {
    const float x = (float)(i - side / 2);
    sum += weights[i] = (float)std::exp((double)(-(x * x) / (sigma * (sigma + sigma))));
  }
  // Multiplying by the reciprocal can differ in the last bit from dividing by the sum.
  for (float& weight : weights) weight *= 1 / sum;
  return weights;
}

// The pairs around the centre in the order in which they are added.
float weighted(const std::vector<float>& weights, bool ofRow, const std::function<float(int)>& at) {
  const int r = (int)weights.size() / 2;
  // Entry 0 is the outermost pair. Its two values share a weight and are added before the one
  // multiplication.
  const auto pair = [&](int k) { return (at(k - r) + at(r - k)) * weights[k]; };
  const float centre = at(0) * weights[r];
  // Float addition depends on its order, and a side of 5 has its own, which differs between rows
  // and columns. Other sides add the pairs from the outside inwards and the centre last; side 1
  // has no pairs and leaves only the centre.
  if (r == 2) return ofRow ? pair(1) + (centre + pair(0)) : pair(0) + (centre + pair(1));
  float sum = 0;
  for (int k = 0; k < r; ++k) sum += pair(k);
  return centre + sum;
}

// Weights each row of the window first and then the column of row results, which needs 2 * side
// products with weights in one direction at a time instead of a full square of them. Equality
// counts as not above.
bool isAboveWeightedMean(const Picture& src, const std::vector<float>& weights, int x, int y, float delta) {
  const auto ofRow = [&](int i) {
    return weighted(weights, true, [&](int j) { return (float)src(x + j, y + i, 0); });
  };
  return (float)src(x, y, 0) > weighted(weights, false, ofRow) - delta;
}

// Both runs must match the model exactly, so a change in the order of float operations on either
// side can fail here.
void expectThreshold(Adaptive adaptive, const kit::Shape& shape, int side, float delta, VekBorderMode mode) {
  SCOPED_TRACE(testing::Message() << (adaptive.gauss ? "Gauss, " : "box, ") << side << ", delta " << delta << ", mode "
                                  << mode << ", " << shape);
  const int r = side / 2;
  // A border of r pixels on each side is as far as a window centred on an edge pixel reaches.
  Picture src(shape, 1, r, r, r, r, mode, 1);
  // Few values, so that many pixels equal their mean.
  src.memory.forEach([](int, int, int, uint8_t& value) { value = value < 100 ? 80 : 80 + value % 3; });
  auto dst = kit::Picture<uint8_t>::random(shape, 1, 2), expected = dst;
  const auto weights = gaussWeights(side, adaptive.sigma);
  expected.forEach([&](int x, int y, int, uint8_t& value) {
    value = (adaptive.gauss ? isAboveWeightedMean(src, weights, x, y, delta) : isAboveMean(src, side, x, y, delta))
                ? greater : lessEqual;
  });
  const auto run = [&](const uint8_t* from, int32_t stride, const auto& to) {
    return adaptive(from, stride, to.data(), to.stride(), shape.size(), side, delta, mode, src.value[0]);
  };
  ASSERT_EQ(run(src.data(), src.stride(), dst), vekStatusOk);
  ASSERT_EQ(dst, expected);

  // Only the pixels inside the shape are replaced by results; the rest of the copy keeps its
  // source values. In place, results must still come from the original neighbours, although some
  // of those have already been overwritten.
  auto inPlace = src, replaced = src;
  for (int y = 0; y < shape.height; ++y)
    for (int x = 0; x < shape.width; ++x) replaced.set(x, y, 0, expected(x, y));
  ASSERT_EQ(run(inPlace.data(), inPlace.stride(), inPlace), vekStatusOk);
  ASSERT_EQ(inPlace.memory, replaced.memory) << "in place";
}

TEST(ThresholdAdaptive, ComparesWithTheMeanInTheWorkBufferItAskedFor) {
  const float deltas[] = {0, 0.3f, -0.4f, 1};
  int i = 0;
  for (int width : {1, 2, 3, 6, 15, 16, 33})
    for (int height : {1, 2, 3, 9})
      for (int side : {1, 3, 5, 7, 9, 17}) {
        for (bool gauss : {false, true}) {
          // The counter moves on here and then selects edge, delta and mode for the same call, so
          // this line has to come first.
          const auto edge = ++i % 2 ? GuardedMemory::endsAtGuard : GuardedMemory::beginsAtGuard;
          // The low digit of the mode is 0 or 1 and the next hexadecimal digit runs through 0 to
          // 15: i = 1 gives 0x11 and i = 5 gives 0x50.
          expectThreshold({gauss}, {width, height, i % 5, edge}, side, deltas[i % 4], i % 16 * 0x10 + i % 3 % 2);
        }
      }
}

TEST(ThresholdAdaptive, EveryWidth) {
  const int sides[] = {3, 5, 7, 11, 13, 15};
  int i = 0;
  for (const kit::Shape& shape : kit::shapes()) {
    // The box advances the counter and Gauss reuses it, with the modulus 4 limiting Gauss to sides
    // up to 11.
    expectThreshold({false}, shape, sides[++i % 6], 0.1f, vekBorderReplicate);
    expectThreshold({true, 1.3f}, shape, sides[i % 4], 0, vekBorderFromMemory);
  }
}

// Two pixels beside each other, their surroundings replicated.
TEST(ThresholdAdaptive, SumsLargeMasksExactly) {
  for (int side : {13, 15, 17, 127, 129, 2051, 2053})
    for (const auto& [a, b] : {std::pair(0, 255), {100, 101}, {255, 255}})
      for (float delta : {-254.9f, -0.001f, 0.0f, 0.3f, 127.4f, 255.0f}) {
        const uint8_t src[2] = {(uint8_t)a, (uint8_t)b};
        uint8_t dst[2];
        EXPECT_EQ(Adaptive{false}(src, 2, dst, 2, {2, 1}, side, delta, vekBorderReplicate, 0), vekStatusOk);
        // The largest area, 2053 * 2053 = 4214809, is below 2^24, so its conversion to float is
        // exact.
        const int64_t area = (int64_t)side * side, half = side / 2;
        // Replication makes all rows equal, and the left pixel sees its own value in half + 1
        // columns and the other in half. For side 13 with 0 and 255 that gives 13 * 6 * 255 =
        // 19890 on the left and 13 * 7 * 255 = 23205 on the right.
        const int64_t sums[2] = {side * (a * (half + 1) + b * half), side * (a * half + b * (half + 1))};
        for (int i = 0; i < 2; ++i)
          ASSERT_EQ(dst[i] == greater, area * src[i] > sums[i] - (int64_t)std::ceil((float)area * delta))
              << side << ": " << a << " " << b << ", delta " << delta;
      }
}

// Rounding alone decides whether a flat image is above its weighted mean: everywhere alike.
TEST(ThresholdAdaptive, FlatImages) {
  // The box compares integer sums, which are equal on a flat image, so no level is above. For
  // Gauss the weights need not add up to exactly 1, and with side 7 the rounded mean falls below
  // 210 of the 256 levels.
  const struct { bool gauss; int side, levelsAbove; } cases[] = {
      {false, 3, 0}, {false, 7, 0}, {false, 187, 0}, {true, 3, 0}, {true, 7, 210}};
  for (const auto& c : cases) {
    int levelsAbove = 0;
    for (int level = 0; level < 256; ++level) {
      const std::vector<uint8_t> src(17, (uint8_t)level);
      std::vector<uint8_t> dst(17);
      EXPECT_EQ(Adaptive{c.gauss}(src.data(), 17, dst.data(), 17, {17, 1}, c.side, 0, vekBorderReplicate, 0),
                vekStatusOk);
      // Pixels near the ends and in the middle have to round alike; only then may dst[0] speak for
      // the whole row below.
      ASSERT_EQ(dst, std::vector<uint8_t>(17, dst[0])) << c.side << ", level " << level;
      levelsAbove += dst[0] == greater;
    }
    EXPECT_EQ(levelsAbove, c.levelsAbove) << c.side;
  }
}

TEST(ThresholdAdaptive, ImagesFromTheBottomUp) {
  for (bool gauss : {false, true}) {
    const auto src = kit::Picture<uint8_t>::random({30, 20, 0, GuardedMemory::endsAtGuard}, 1, 1);
    std::vector<uint8_t> down(600), up(600);
    const auto run = [&](const uint8_t* from, uint8_t* to, int32_t stride) {
      EXPECT_EQ(Adaptive{gauss}(from, stride, to, stride, {30, 20}, 5, 0, vekBorderReplicate, 0), vekStatusOk);
    };
    run(src.data(), down.data(), 30);
    // Source and destination both start at their last row and step backwards, so each result lands
    // in the same place as before. The window is symmetric, so turning the image over does not
    // change its mean.
    run(src.data(0, 19), up.data() + 19 * 30, -30);
    EXPECT_EQ(down, up);
  }
}

TEST(ThresholdAdaptive, DeltasThatDecideAlone) {
  const kit::MaskedExceptions masked;
  // A mean lies within 0 to 255, so a delta above 255 lets even a 0 pass and -255 stops even a
  // 255. With side 1 the mean is the pixel itself, which is not greater than itself. A comparison
  // with NaN is false and gives lessEqual.
  const struct { int side; float delta; uint8_t expected; } cases[] = {
      {3, 255.0001f, greater}, {3, -255, lessEqual}, {3, NAN, lessEqual},
      {1, 0.5f, greater},      {1, 0, lessEqual},    {1, NAN, lessEqual},
  };
  for (bool gauss : {false, true})
    for (const auto& c : cases) {
      // The 7 lies just behind the two pixels of the image and must survive.
      uint8_t image[3] = {0, 255, 7};
      EXPECT_EQ(Adaptive{gauss}(image, 2, image, 2, {2, 1}, c.side, c.delta, vekBorderConstant, 255), vekStatusOk);
      EXPECT_EQ(image[0], c.expected) << c.side << " " << c.delta;
      EXPECT_EQ(image[1], c.expected) << c.side << " " << c.delta;
      EXPECT_EQ(image[2], 7);
    }
}

TEST(ThresholdAdaptive, TellsItsSizes) {
  // Both kinds report the same work buffer, and Gauss adds a spec of 4 bytes per unit of side plus
  // 32, such as 68 for side 9.
  const struct { VekImageSize roi; int side, size; } cases[] = {
      {{1, 1}, 3, 288},   {{7, 90}, 9, 2144},   {{90, 7}, 9, 6528},   {{9, 40}, 9, 2016},
      {{40, 9}, 9, 3264}, {{100, 50}, 5, 4512}, {{49, 33}, 15, 7168}, {{33, 49}, 15, 6144}};
  for (const auto& c : cases) {
    int32_t size = 0, specSize = 0;
    EXPECT_EQ(vekiThresholdAdaptiveBoxGetBufferSize(c.roi, {c.side, c.side}, vekElement8u, 1, &size), vekStatusOk);
    EXPECT_EQ(size, c.size);
    EXPECT_EQ(vekiThresholdAdaptiveGaussGetBufferSize(c.roi, {c.side, c.side}, vekElement8u, 1, &specSize, &size),
              vekStatusOk);
    EXPECT_EQ(size, c.size);
    EXPECT_EQ(specSize, 4 * c.side + 32);
  }
}

TEST(ThresholdAdaptive, RefusesSizesThatDoNotFit) {
  // Values that are no plausible answer, so that a refused query can be seen to leave both outputs
  // alone.
  int32_t size = 5, specSize = 6;
  const int32_t max = INT32_MAX;
  // 46341 is the smallest number whose square exceeds INT32_MAX.
  const struct { VekImageSize roi; int side; } cases[] = {
      {{40000, 40000}, 12001}, {{1, 1}, 46341}, {{max, max}, max}, {{max, 1}, 3}, {{1, max}, 46339}, {{max, max}, 1}};
  for (const auto& c : cases)
    EXPECT_EQ(vekiThresholdAdaptiveGaussGetBufferSize(c.roi, {c.side, c.side}, vekElement8u, 1, &specSize, &size),
              vekStatusBufferSizeTooLarge) << c.roi.width << " " << c.roi.height << " " << c.side;
  EXPECT_EQ(size, 5);
  EXPECT_EQ(specSize, 6);
}

TEST(ThresholdAdaptive, ChecksInOrder) {
  uint8_t image[9] = {}, work[1000];
  int32_t size = 0;
  alignas(8) uint8_t memory[64] = {};
  auto* const spec = (VekAdaptiveGaussSpec*)memory;
  // Init and the size query have to agree on the status for the same arguments. Calls with several
  // bad arguments show which check comes first: size, mask, data type, then channels.
  const auto query = [&](VekImageSize roi, VekImageSize mask, VekElementType type, int channels) {
    EXPECT_EQ(vekiThresholdAdaptiveGaussInit(roi, mask, type, channels, 0, spec),
              vekiThresholdAdaptiveBoxGetBufferSize(roi, mask, type, channels, &size));
    return vekiThresholdAdaptiveBoxGetBufferSize(roi, mask, type, channels, &size);
  };
  EXPECT_EQ(vekiThresholdAdaptiveBoxGetBufferSize({0, 0}, {0, 0}, 0, 0, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiThresholdAdaptiveGaussGetBufferSize({0, 0}, {0, 0}, 0, 0, nullptr, &size), vekStatusNullPointer);
  EXPECT_EQ(vekiThresholdAdaptiveGaussInit({0, 0}, {0, 0}, 0, 0, 0, nullptr), vekStatusNullPointer);
  EXPECT_EQ(query({1, 0}, {4, 4}, 0, 0), vekStatusInvalidSize);
  for (const VekImageSize mask : {VekImageSize{4, 4}, {3, 5}, {-1, -1}})
    EXPECT_EQ(query({1, 1}, mask, 0, 0), vekStatusInvalidMask);
  EXPECT_EQ(query({1, 1}, {3, 3}, vekElement16u, 0), vekStatusUnsupportedDataType);
  EXPECT_EQ(query({1, 1}, {3, 3}, vekElement8u, 3), vekStatusUnsupportedChannelCount);

  const auto box = [&](uint8_t* buffer, VekImageSize roi, int side, VekBorderMode mode) {
    return vekiThresholdAdaptiveBox_8u_C1IR(image, 3, roi, {side, side}, 0, 1, 0, mode, 0, buffer);
  };
  EXPECT_EQ(box(nullptr, {0, 1}, 2, 2), vekStatusNullPointer);
  EXPECT_EQ(box(work, {0, 1}, 2, 2), vekStatusInvalidSize);
  EXPECT_EQ(box(work, {1, 1}, 2, 2), vekStatusInvalidMask);
  // The low hexadecimal digit must be 0 or 1 among the modes tried: 0xF3 is refused for its 3,
  // while 0x101 passes below.
  for (const VekBorderMode mode : {2, 3, 4, 5, 7, 0xF3, 9})
    EXPECT_EQ(box(work, {1, 1}, 3, mode), vekStatusBadBorderType);
  EXPECT_EQ(box(work, {1, 1}, 3, 0x101), vekStatusOk);

  const auto gauss = [&](const VekAdaptiveGaussSpec* spec, VekImageSize roi, VekBorderMode mode) {
    return vekiThresholdAdaptiveGauss_8u_C1R(image, 3, image + 6, 3, roi, 0, 1, 0, mode, 0, spec, work);
  };
  EXPECT_EQ(gauss(nullptr, {0, 1}, 2), vekStatusNullPointer);
  EXPECT_EQ(gauss(spec, {0, 1}, 2), vekStatusInvalidSize);
  EXPECT_EQ(gauss(spec, {1, 1}, 2), vekStatusBadBorderType);
  // The failed calls of Init above have left no usable spec, so this call is refused until Init
  // succeeds on the next line.
  EXPECT_EQ(gauss(spec, {1, 1}, 1), vekStatusSpecMismatch);
  EXPECT_EQ(vekiThresholdAdaptiveGaussInit({1, 1}, {3, 3}, vekElement8u, 1, 0, spec), vekStatusOk);
  EXPECT_EQ(gauss(spec, {1, 1}, 1), vekStatusOk);
}

}  // namespace
