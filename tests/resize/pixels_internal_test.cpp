// Every method, type and layout against a model that works out each destination pixel on its own.
#include <cmath>
#include <numeric>

#include "resize/resizer.h"
#include "sampling/weights.h"

namespace {

using namespace resize;
using kit::GuardedMemory;
using kit::Picture;

struct Position {
  int nearest, index;  // the nearest source position, and the one before the sample
  double fraction;
  bool low, high;      // whether taps lie beyond the first or last source position
  std::vector<float> weights;
};

// Nearest and linear fall through to the last line and get weights that go unread, since
// expectedValue returns for both before it looks at them.
std::vector<float> weightsOf(Method method, float fraction) {
  const auto vector = [](auto array) { return std::vector<float>(array.begin(), array.end()); };
  if (method == cubic) return vector(vek::cubicWeightsBC(fraction, cubicB, cubicC));
  if (method == lanczos2) return vector(vek::lanczosWeights2Lobe(fraction));
  return vector(vek::lanczosWeights3Lobe(fraction));
}

std::vector<Position> positions(Method method, int src, int dst) {
  // Half is the number of taps on each side of the sample. The comparison relies on nearest and
  // linear coming before the other methods in the enumeration.
  const int divisor = std::gcd(src, dst), half = method <= linear ? 1 : method == lanczos3 ? 3 : 2;
  std::vector<Position> result;
  for (int i = 0; i < dst; ++i) {
    // The ratio is reduced and divided before the product, as another order could round
    // differently. From 7 to 23, output 0 lies at 0.5 * 7 / 23 - 0.5 = -0.348, which gives index
    // -1 and fraction 0.652.
    const double at = (i + 0.5) * ((double)(src / divisor) / (dst / divisor)) - 0.5;
    // The 1e-10 sends a sample on the boundary of two pixels to the lower one: from 6 to 1, 0.5 *
    // 6 = 3 gives pixel 2.
    const int index = (int)std::floor(at), nearest = (int)((i + 0.5) * ((double)src / dst) - 1e-10);
    const double fraction = at - index;
    // With half = 2 the taps run from index - 1 to index + 2, so one of them lies outside where at
    // < 1 or at >= src - 2.
    result.push_back({nearest, index, fraction, at < half - 1, at >= src - half, weightsOf(method, (float)fraction)});
  }
  return result;
}

// The sum of a row's or a column's products, which rounds in the order of its place.
float sum(const std::vector<float>& t, bool band, bool row, int channels) {
  // Float sums depend on their grouping, so the order in each branch is part of the expected
  // result and must not be simplified. Band marks pixels for which a tap was replaced by an edge
  // pixel.
  if (t.size() == 4 && row && !band && channels > 1) return (t[1] + t[2]) + (t[0] + t[3]);
  if (t.size() == 4) return (t[0] + t[1]) + (t[2] + t[3]);
  if (row && channels == 1)
    return band ? ((((t[0] + t[5]) + t[1]) + t[4]) + t[2]) + t[3] : ((t[0] + t[4]) + (t[1] + t[5])) + (t[2] + t[3]);
  return band ? (((t[0] + t[1]) + (t[2] + t[3])) + t[4]) + t[5] : ((t[0] + t[1]) + (t[2] + t[3])) + (t[4] + t[5]);
}

template <class T>
T toElement(double value) {
  using Limits = std::numeric_limits<T>;
  // nearbyint follows the current rounding mode, which by default sends halves to the even
  // neighbour. The clamp comes before the cast because converting a double outside the range of T
  // is undefined.
  if constexpr (std::is_floating_point_v<T>) return (T)value;
  else return (T)std::clamp<double>(std::nearbyint(value), Limits::min(), Limits::max());
}

template <class T, class F>
T linearValue(const Position& x, const Position& y, bool band, F tap) {
  if constexpr (sizeof(T) == 1) {
    // Weights have 14 fraction bits. For 10, 20 and a fraction of 0.25 the weight is 4096 and the
    // sum 204800, which is 12.5 * 16384. The 1e-7 keeps a fraction that lies a hair below a step
    // from being truncated to the step before.
    const auto between = [](int a, int b, double fraction) {
      const int weight = (int)(fraction * 16384 + 1e-7);
      return a * (16384 - weight) + b * weight;
    };
    // Halves go up, and after an odd whole part so does one unit less than a half: 12.5 gives 13,
    // and both 13.5 and 13.5 - 1/16384 give 14.
    const auto round = [](int sum) { return (sum + (sum >> 14 & 1) + 8192) >> 14; };
    const int above = between(tap(0, 0), tap(1, 0), x.fraction), below = between(tap(0, 1), tap(1, 1), x.fraction);
    // In the band each row is rounded to an integer before the two are blended. Inside, rows keep
    // 6 fraction bits, so that 12.5 stays 800 / 64, and the blend with 20 fraction bits is rounded
    // half up.
    if (band) return (T)round(between(round(above), round(below), y.fraction));
    return (T)((between((above + 128) >> 8, (below + 128) >> 8, y.fraction) + (1 << 19)) >> 20);
  } else {
    using W = std::conditional_t<sizeof(T) == 8, double, float>;
    // The form of this expression matters: a * (1 - f) + b * f could differ in the last bit.
    const auto between = [](W a, W b, double fraction) { return a + (b - a) * (W)fraction; };
    return toElement<T>(
        between(between(tap(0, 0), tap(1, 0), x.fraction), between(tap(0, 1), tap(1, 1), x.fraction), y.fraction));
  }
}

// pixel(column, row) gives the source, also around the image.
template <class T, class F>
T expectedValue(Method method, const Position& x, const Position& y, VekImageSize src, int channels, int flags,
                F pixel) {
  if (method == nearest) return pixel(x.nearest, y.nearest);
  const bool left = !(flags & vekBorderLeftFromMemory), right = !(flags & vekBorderRightFromMemory);
  const bool top = !(flags & vekBorderTopFromMemory), bottom = !(flags & vekBorderBottomFromMemory);
  // A tap beyond the source counts only on a side that is replicated. Where the side is read from
  // memory, the pixel is summed like an inner one.
  const bool band = (x.low && left) || (x.high && right) || (y.low && top) || (y.high && bottom);
  const auto tap = [&](int dx, int dy) {
    // The bound of 9 lies beyond the reach of six taps, which run from -3 to size + 2 at most, so
    // on sides read from memory the clamp changes nothing.
    return pixel(std::clamp(x.index + dx, left ? 0 : -9, right ? src.width - 1 : src.width + 9),
                 std::clamp(y.index + dy, top ? 0 : -9, bottom ? src.height - 1 : src.height + 9));
  };
  if (method == linear) return linearValue<T>(x, y, band, tap);
  const int taps = (int)x.weights.size(), before = taps / 2 - 1;
  std::vector<float> rows(taps), products(taps);
  // Each row is summed and then weighted, and the column comes last, with products and sums in
  // float; swapping the directions could round differently.
  for (int i = 0; i < taps; ++i) {
    for (int j = 0; j < taps; ++j) products[j] = (float)tap(j - before, i - before) * x.weights[j];
    rows[i] = sum(products, band, true, channels) * y.weights[i];
  }
  return toElement<T>(sum(rows, band, false, channels));
}

struct Sizes {
  VekImageSize src, dst;
};
constexpr Sizes sizes[] = {{{6, 6}, {6, 6}},    {{7, 6}, {23, 31}},  {{9, 31}, {70, 7}},
                           {{37, 8}, {11, 17}}, {{100, 9}, {69, 3}}, {{6, 7}, {1, 1}}};
constexpr Sizes wide[] = {{{8400, 6}, {6100, 2}}, {{1537, 6}, {322, 2}}};  // more than is filtered at once

template <class T>
void expectResizes(std::span<const Sizes> sizes, VekBorderMode mode) {
  // vekBorderFromMemory stands for the flags of all four sides, which the model tests one by one.
  const int flags = mode == vekBorderFromMemory ? 0xF0 : mode;
  const int around = mode == vekBorderReplicate ? 0 : 3;  // pixels that lie around the source
  forEachResize<T>([&](Method method, int channels) {
    for (const Sizes& s : sizes) {
      const auto x = positions(method, s.src.width, s.dst.width), y = positions(method, s.src.height, s.dst.height);
      for (const auto edge : {GuardedMemory::endsAtGuard, GuardedMemory::beginsAtGuard}) {
        const kit::Shape shape{s.src.width + 2 * around, s.src.height + 2 * around, 2 * (int)sizeof(T), edge};
        const auto src = Picture<T>::random(shape, channels, 1);
        auto dst = Picture<T>::random({s.dst.width, s.dst.height, (int)sizeof(T), edge}, channels, 2), expected = dst;
        expected.forEach([&](int i, int j, int c, T& value) {
          value = expectedValue<T>(method, x[i], y[j], s.src, channels, flags,
                                   [&](int column, int row) { return src(column + around, row + around, c); });
        });
        // Strides count bytes, so the address is worked out in bytes too: with 3 pixels around and
        // three float channels, the source begins 3 strides and 36 bytes into the picture.
        const auto first = (uintptr_t)src.data() + around * (src.stride() + channels * sizeof(T));
        const Resizer<T> resize(method, s.src, s.dst, channels);
        const VekImageRect all{0, 0, s.dst.width, s.dst.height};
        EXPECT_EQ(resize((const T*)first, src.stride(), dst.data(), dst.stride(), all, mode), vekStatusOk);
        ASSERT_EQ(dst, expected) << shape << " to " << s.dst.width << " x " << s.dst.height << ", method " << method
                                 << ", " << channels << " channels, mode " << mode;
      }
    }
  });
}

TEST(Resize, GivesEachPixelItsValue) {
  expectResizes<uint8_t>(sizes, vekBorderReplicate);
  expectResizes<uint16_t>(sizes, vekBorderReplicate);
  expectResizes<int16_t>(sizes, vekBorderReplicate);
  expectResizes<float>(sizes, vekBorderReplicate);
  expectResizes<double>(sizes, vekBorderReplicate);
}

TEST(Resize, GivesPixelsOfWideRowsTheirValue) {
  expectResizes<uint8_t>(wide, vekBorderReplicate);
}

TEST(Resize, ReadsPixelsAroundTheSourceWhereTheyAreInMemory) {
  // The plus makes an int of the enumerator, since the elements of the list must share one type.
  for (const VekBorderMode mode : {+vekBorderFromMemory, 0xF1, vekBorderReplicate | vekBorderTopFromMemory,
                                   vekBorderReplicate | vekBorderLeftFromMemory | vekBorderBottomFromMemory}) {
    expectResizes<uint8_t>(sizes, mode);
    expectResizes<float>(sizes, mode);
  }
}

void expectNear(std::span<const float> weights, std::initializer_list<double> expected) {
  ASSERT_EQ(weights.size(), expected.size());
  for (size_t i = 0; i < weights.size(); ++i) EXPECT_NEAR(weights[i], expected.begin()[i], 1e-6) << i;
}

TEST(ResizeWeights, FollowTheirKernels) {
  using namespace vek;
  expectNear(cubicWeightsCatmullRom(0.25f), {-0.0703125, 0.8671875, 0.2265625, -0.0234375});
  expectNear(cubicWeightsBSpline(0), {1.0 / 6, 2.0 / 3, 1.0 / 6, 0});
  expectNear(cubicWeightsLagrange(0.25f), {-0.0546875, 0.8203125, 0.2734375, -0.0390625});
  expectNear(lanczosWeights2Lobe(0.25f), {-0.08388, 0.868607, 0.233, -0.017727});
  expectNear(lanczosWeights3Lobe(0.25f), {0.030112, -0.133275, 0.892771, 0.271011, -0.067997, 0.007378});
  // Compared exactly: a sample right on a pixel must give that pixel back, without a trace of its
  // neighbours.
  EXPECT_EQ(cubicWeightsCatmullRom(0), (std::array<float, 4>{0, 1, 0, 0}));
  for (const float fraction : {0.0f, 0.1f, 0.5f, 0.9f, 1.0f}) {
    const auto spline = cubicWeightsBSpline(fraction), mixed = cubicWeightsB05C03(fraction);
    expectNear(cubicWeightsBC(fraction, 1, 0), {spline[0], spline[1], spline[2], spline[3]});
    expectNear(cubicWeightsBC(fraction, 0.5f, 0.3f), {mixed[0], mixed[1], mixed[2], mixed[3]});
  }
}

}  // namespace
