// Super-sampling and antialiasing against the exact sums of their weights.
#include <array>
#include <cfloat>
#include <cmath>
#include <type_traits>
#include <vector>

#include "kit/arithmetic.h"
#include "kit/checksum.h"
#include "kit/exceptions.h"
#include "resize/resizer.h"

namespace {

using namespace resize;
using kit::GuardedMemory;
using kit::Picture;

// Super-sampling, or antialiasing by any other method.
template <class T>
Resizer<T> reducer(Method method, VekImageSize from, VekImageSize to, int channels) {
  return {method, from, to, channels, method != area};
}

// Takes d as a distance of 0 or more, already divided by the stretch of the filter; position
// passes it through fabs. The result isn't normalised, which position does afterwards.
double kernel(Method method, double d) {
  const double pi = std::acos(-1.0), B = cubicB, C = cubicC;
  // How far the filter reaches to either side: 1 for linear, 3 for lanczos3, and 2 for cubic and
  // lanczos2.
  const int width = method == linear ? 1 : method == lanczos3 ? 3 : 2;
  if (d >= width) return 0;
  if (method == linear) return 1 - d;
  // The two pieces of the cubic meet at d = 1, where both come to B / 6, and the second ends in 0
  // at d = 2.
  if (method == cubic && d < 1)
    return ((12 - 9 * B - 6 * C) * d * d * d + (-18 + 12 * B + 6 * C) * d * d + (6 - 2 * B)) / 6;
  if (method == cubic)
    return ((-B - 6 * C) * d * d * d + (6 * B + 30 * C) * d * d + (-12 * B - 48 * C) * d + (8 * B + 24 * C)) / 6;
  // A sinc within a wider sinc. The centre needs its own case, as the quotients would be 0 / 0. At
  // whole distances sin gives about 1e-16 instead of 0, so comparisons with 0 need a threshold.
  return d == 0 ? 1 : std::sin(pi * d) / (pi * d) * std::sin(pi * d / width) / (pi * d / width);
}

// The weights of the source pixels of a destination position, from `first` on. They may lie outside.
struct Position {
  int first;
  std::vector<double> weights;
};

// Gives the weights along one axis, which add up to 1; a pixel's weight in the picture is the
// product of those of its column and its row. For area they are overlaps counted in whole numbers:
// with src 3, dst 2 and i 1, the span is 3 to 6, first is 1, and the source pixels 1 and 2 get 1/3
// and 2/3.
Position position(Method method, int src, int dst, int i) {
  const double ratio = (double)src / dst;
  Position p;
  if (method == area) {
    // A source pixel is dst parts long and a destination pixel src parts, so both begin and end on
    // whole parts and the overlaps carry no rounding until the division by src.
    const int64_t from = (int64_t)i * src, to = from + src;  // in parts of a source pixel
    p.first = (int)(from / dst);
    for (int64_t x = p.first; x * dst < to; ++x)
      p.weights.push_back((double)(std::min(to, (x + 1) * dst) - std::max(from, x * dst)) / src);
    return p;
  }
  const int width = method == linear ? 1 : method == lanczos3 ? 3 : 2;
  // The filter widens with the ratio when reducing but never gets narrower than it is when
  // enlarging. Centres of source pixels lie at whole numbers: from 24 to 12, pixel 0 has its
  // centre at 0.5.
  const double stretch = std::max(ratio, 1.0), at = (i + 0.5) * ratio - 0.5;
  const int half = (int)std::ceil(width * stretch);
  // The taps run from floor(at) - half + 1 to floor(at) + half, which takes in each pixel nearer
  // than half. For linear from 24 to 12, pixel 0 gets the taps -1 to 2, with 0.25, 0.75, 0.75 and
  // 0.25, and after division by their sum 0.125, 0.375, 0.375 and 0.125.
  p.first = (int)std::floor(at) - half + 1;
  double sum = 0;
  for (int k = 0; k < 2 * half; ++k)
    sum += p.weights.emplace_back(kernel(method, std::fabs(p.first + k - at) / stretch));
  // Samples of a filter seldom add up to exactly 1. Without this division a flat picture would
  // change its level.
  for (double& weight : p.weights) weight /= sum;
  return p;
}

// Reduces a random picture and compares each pixel of the tile with the weighted sum in double
// precision, built from position for its column and its row. The tile is given in coordinates of
// the whole destination.
template <class T>
void expectReduced(Method method, VekImageSize from, VekImageSize to, int channels, VekImageRect tile) {
  const auto src = Picture<T>::random({from.width, from.height, 2 * (int)sizeof(T), GuardedMemory::endsAtGuard},
                                      channels, 1);
  // The picture is only as large as the tile, and its first pixel is that of the tile, so dst(i,
  // j) stands for the destination pixel (tile.x + i, tile.y + j). It starts out random, so that a
  // pixel left unwritten is likely to show.
  auto dst = Picture<T>::random({tile.width, tile.height, 0, GuardedMemory::endsAtGuard}, channels, 2);
  const auto reduce = reducer<T>(method, from, to, channels);
  EXPECT_EQ(reduce(src.data(), src.stride(), dst.data(), dst.stride(), tile), vekStatusOk);
  int wrong = 0;
  double worst = 0;
  // The columns have the same weights in each row, so they are worked out once, while those of a
  // row are made as it comes.
  std::vector<Position> columns;
  for (int i = 0; i < tile.width; ++i) columns.push_back(position(method, from.width, to.width, tile.x + i));
  for (int j = 0; j < tile.height; ++j) {
    const Position y = position(method, from.height, to.height, tile.y + j);
    for (int i = 0; i < tile.width; ++i) {
      const Position& x = columns[i];
      const auto beyond = [](const Position& p, int length) {
        return p.first < 0 || p.first + (int)p.weights.size() > length;
      };
      // Integers are expected to be rounded to the nearest, except by the filters where a tap lies
      // outside the source in either direction: there the fraction is dropped.
      const bool truncates = method != area && (beyond(x, from.width) || beyond(y, from.height));
      for (int channel = 0; channel < channels; ++channel) {
        // Magnitude adds up absolute values, since negative weights cancel in the sum but their
        // rounding errors don't. It begins with 1 so that the tolerance doesn't vanish where the
        // sum is near 0.
        double sum = 0, magnitude = 1;
        for (size_t v = 0; v < y.weights.size(); ++v)
          for (size_t u = 0; u < x.weights.size(); ++u) {
            // Taps outside the source take the nearest pixel of its edge, so an edge pixel may be
            // counted several times, each time with the weight of another tap.
            const double pixel = src(std::clamp(x.first + (int)u, 0, from.width - 1),
                                     std::clamp(y.first + (int)v, 0, from.height - 1), channel);
            const double weighted = pixel * x.weights[u] * y.weights[v];
            sum += weighted;
            magnitude += std::fabs(weighted);
          }
        // Weights of super-sampling follow from each other in single precision.
        const double tolerance = magnitude * (method == area ? 4e-7 * (50 + to.width + to.height) : 4e-6);
        // By how much the pixel misses what is allowed; only a value above 0 counts as wrong.
        double error;
        if constexpr (std::is_floating_point_v<T>) {
          error = std::fabs(dst(i, j, channel) - sum) - tolerance;
        } else {
          const double low = std::numeric_limits<T>::min(), high = std::numeric_limits<T>::max();
          // Negative weights can carry a sum past the range of T, and the pixel is then expected
          // at the limit.
          const double limited = std::clamp(sum, low, high), value = dst(i, j, channel);
          // The middle of the sums that lead to this value. When fractions are dropped, 7 stands
          // for 7 to 8, so its middle is 7.5 and a sum of 7.9 is 0.4 away, within the half
          // allowed. Negative values mirror this, as they are cut towards 0.
          const double middle = !truncates ? value : limited > 0 ? value + 0.5 : limited < 0 ? value - 0.5 : value;
          // Sums just below a whole number may still come out as that number. For bytes, 7.9996
          // may give 8: the middle 8.5 is 0.5004 away, and the 0.0004 too much is less than 1 /
          // 2048.
          const double added = sizeof(T) == 1 ? 1 / 2048.0 : std::fabs(limited) * 0x1p-19;
          error = std::fabs(middle - limited) - 0.5 - tolerance - (truncates ? added : 0);
          // The highest value is judged without the allowance of `added`: the sum itself must come
          // within the tolerance of it.
          if (truncates && value == high) error = high - limited - tolerance;
        }
        // Counted instead of asserted at each pixel, so that a failing case gives one message with
        // its sizes and its worst error.
        wrong += error > 0;
        worst = std::max(worst, error);
      }
    }
  }
  EXPECT_EQ(wrong, 0) << "method " << method << ", " << from.width << " x " << from.height << " to " << to.width
                      << " x " << to.height << ", " << channels << " channels of " << sizeof(T) << " bytes; worst "
                      << worst;
}

// Takes the whole destination as the tile, for each number of channels.
template <class T>
void expectReductions(Method method, VekImageSize from, VekImageSize to) {
  for (const int channels : {1, 3, 4}) expectReduced<T>(method, from, to, channels, {0, 0, to.width, to.height});
}

// Source to destination lengths in lowest terms. SuperSampling.AveragesTheSourceArea picks entries
// by index, and KeepsEveryBitOfFloats feeds all of them, in this order, into its checksums, so a
// change here needs new checksums there.
constexpr int ratios[][2] = {{1, 1}, {2, 1}, {3, 1}, {4, 1}, {5, 1}, {8, 1}, {13, 1}, {3, 2}, {5, 2}, {7, 2}, {9, 2},
                             {4, 3}, {5, 3}, {7, 3}, {8, 3}, {10, 3}, {5, 4}, {9, 4}, {6, 5}, {7, 6}, {10, 7},
                             {9, 8}, {96, 35}, {127, 15}};

TEST(SuperSampling, AveragesTheSourceArea) {
  // The columns go through every ratio, the rows through 1:1, 2:1 and 9:2.
  for (const auto& x : ratios)
    for (const auto& y : {ratios[0], ratios[1], ratios[10]}) {
      // Division comes before the bitwise or, which sets the three lowest bits: 19 / 1 | 7 is 23,
      // 19 / 2 | 7 is 15, and from 3 on it is 7. So after groups of four there remain a pair and a
      // single period.
      const int periods = 19 / x[1] | 7;  // by fours, a pair, and one
      const VekImageSize from{x[0] * periods, y[0] * 3}, to{x[1] * periods, y[1] * 3};
      expectReductions<uint8_t>(area, from, to);
      expectReductions<uint16_t>(area, from, to);
      expectReductions<int16_t>(area, from, to);
      expectReductions<float>(area, from, to);
      // Begins a third of the way across and in the second row, which with rows of 9:2 is in the
      // middle of a period.
      const VekImageRect tile{to.width / 3, 1, to.width / 2 + 1, to.height - 1};
      for (const int channels : {1, 3, 4}) expectReduced<uint8_t>(area, from, to, channels, tile);
    }
}

// Half the width and height is made in another way, but where bytes are not rounded to the nearest.
TEST(SuperSampling, HalvesInEveryRoundingMode) {
  const auto src = Picture<uint8_t>::random({94, 6, 0, GuardedMemory::endsAtGuard}, 1, 1);
  const auto reduce = reducer<uint8_t>(area, {94, 6}, {47, 3}, 1);
  for (const unsigned mode : {_MM_ROUND_NEAREST, _MM_ROUND_DOWN, _MM_ROUND_UP}) {
    auto dst = Picture<uint8_t>::random({47, 3, 0, GuardedMemory::endsAtGuard}, 1, 2);
    // Must stay in place until the comparison is done, because the expected value is rounded in
    // the same mode as the pixels.
    const kit::Arithmetic set(mode);
    EXPECT_EQ(reduce(src, dst), vekStatusOk);
    dst.forEach([&](int x, int y, int, uint8_t& value) {
      const double mean = (src(2 * x, 2 * y) + src(2 * x + 1, 2 * y) + src(2 * x, 2 * y + 1) +
                           src(2 * x + 1, 2 * y + 1)) / 4.0;
      // Rounds by the mode in force. A mean of 1.25 gives 1, 1 and 2 for nearest, down and up, and
      // the tie 2.5 gives 2 for nearest, as that is even.
      ASSERT_EQ(value, _mm_cvtsd_si32(_mm_set_sd(mean)));
    });
  }
}

// A tile larger than the destination draws a warning, but not from a copy.
TEST(SuperSampling, WarnsOfLargeTilesWhereItScales) {
  const auto src = Picture<uint8_t>::random({4, 4, 0, GuardedMemory::endsAtGuard}, 1, 1);
  for (const int height : {2, 4}) {
    auto dst = Picture<uint8_t>::random({4, height, 0, GuardedMemory::endsAtGuard}, 1, 2);
    const auto reduce = reducer<uint8_t>(area, {4, 4}, {4, height}, 1);
    // The tile is 9 rows high while dst has 2 or 4, so rows that weren't clipped would be written
    // past the end of the picture.
    EXPECT_EQ(reduce(src.data(), src.stride(), dst.data(), dst.stride(), {0, 0, 4, 9}),
              height == 4 ? vekStatusOk : vekStatusRegionClippedWarning);
    if (height == 4) {
      EXPECT_EQ(dst, src);
    }
  }
}

template <class T>
void expectSameWithSpecOfBytes() {
  constexpr VekImageSize from{15, 8}, to{9, 6};
  const auto src = Picture<T>::random({from.width, from.height, 0, GuardedMemory::endsAtGuard}, 3, 1);
  const auto expected = Picture<T>::random({to.width, to.height, 0, GuardedMemory::endsAtGuard}, 3, 2);
  const auto result = Picture<T>::random({to.width, to.height, 0, GuardedMemory::endsAtGuard}, 3, 3);
  const auto reduce = reducer<T>(area, from, to, 3);
  EXPECT_EQ(reduce(src, expected), vekStatusOk);
  // Overwrites the spec that reduce holds for T with one made for bytes. It has to come between
  // the two runs: the first gives the expected picture, the second must match it bit for bit or
  // value for value.
  EXPECT_EQ(vekiResizeSuperInit_8u(from, to, reduce.spec()), vekStatusOk);
  EXPECT_EQ(reduce(src, result), vekStatusOk);
  EXPECT_EQ(result, expected);
}

TEST(SuperSampling, TakesTheSpecOfAnyType) {
  expectSameWithSpecOfBytes<uint16_t>();
  expectSameWithSpecOfBytes<int16_t>();
  expectSameWithSpecOfBytes<float>();
}

// Positions of long periods lie where the weights say.
TEST(SuperSampling, CoversLongPeriods) {
  // Width is the source length and height the destination length. The two have no common divisor,
  // so the period is the whole destination and a position that drifts has no chance to start
  // again.
  constexpr VekImageSize ratios[] = {{3228, 3227}, {4096, 4095}, {8000, 7649}, {5923, 5921}, {4504, 3347}};
  for (const VekImageSize lengths : ratios) {
    // The long axis is first the width and then the height, while the other goes from 2 to 1.
    expectReduced<uint8_t>(area, {lengths.width, 2}, {lengths.height, 1}, 1, {0, 0, lengths.height, 1});
    expectReduced<uint8_t>(area, {2, lengths.width}, {1, lengths.height}, 1, {0, 0, 1, lengths.height});
  }
}

TEST(Antialiasing, WeighsThePixelsUnderTheWidenedFilter) {
  // Besides reductions these hold a height that stays 9, a width that grows from 9 to 20, a height
  // that grows from 8 to 12, and a destination of a single pixel.
  constexpr VekImageSize sizes[][2] = {{{24, 20}, {12, 10}}, {{31, 9}, {17, 9}}, {{50, 40}, {11, 7}},
                                       {{9, 11}, {20, 3}},   {{6, 7}, {1, 1}},   {{100, 8}, {9, 12}}};
  for (const Method method : {linear, cubic, lanczos2, lanczos3})
    for (const auto& size : sizes) {
      expectReductions<uint8_t>(method, size[0], size[1]);
      expectReductions<uint16_t>(method, size[0], size[1]);
      expectReductions<int16_t>(method, size[0], size[1]);
      expectReductions<float>(method, size[0], size[1]);
    }
}

// With the outermost pixels repeated in memory, only the rounding at the edges differs.
TEST(Antialiasing, ReadsPixelsAroundTheSourceWhereTheyAreInMemory) {
  // Enough for lanczos3 here: from 40 to 13 it has 20 taps, of which the first of pixel 0 is at
  // -8, and from 30 to 20 the first is at -4.
  constexpr int around = 12;
  constexpr VekImageSize from{40, 30}, to{13, 20};
  const auto src = Picture<uint16_t>::random({from.width, from.height, 0, GuardedMemory::endsAtGuard}, 3, 1);
  const kit::Shape shape{from.width + 2 * around, from.height + 2 * around, 0, GuardedMemory::endsAtGuard};
  auto wide = Picture<uint16_t>::random(shape, 3, 1);
  wide.forEach([&](int x, int y, int channel, uint16_t& value) {
    value = src(std::clamp(x - around, 0, from.width - 1), std::clamp(y - around, 0, from.height - 1), channel);
  });
  const auto reduce = reducer<uint16_t>(lanczos3, from, to, 3);
  // Start is the offset of the source's first pixel within the picture, so that in the wide one
  // there are real pixels on all sides of it.
  const auto resized = [&](const Picture<uint16_t>& picture, int start, VekBorderMode mode) {
    auto dst = Picture<uint16_t>::random({to.width, to.height, 0, GuardedMemory::endsAtGuard}, 3, 2);
    EXPECT_EQ(reduce(picture.data(start, start), picture.stride(), dst.data(), dst.stride(),
                     {0, 0, to.width, to.height}, mode), vekStatusOk);
    return dst;
  };
  const auto repeated = resized(src, 0, vekBorderReplicate);
  auto inMemory = resized(wide, around, vekBorderFromMemory);
  // Replication with 0xF0 added must give the same picture as the mode that reads all borders from
  // memory.
  EXPECT_EQ(resized(wide, around, 0xF0 | vekBorderReplicate), inMemory);
  inMemory.forEach([&](int x, int y, int channel, uint16_t& value) {
    const int difference = value - repeated(x, y, channel);
    // Columns 3 to 9 and rows 3 to 16 have all their taps inside: column 3 begins at source pixel
    // 1, but column 2 at -2. Only beyond these does the replicated picture drop fractions, which
    // makes it lower by at most 1.
    EXPECT_TRUE(difference == 0 || (difference == 1 && (x < 3 || x > 9 || y < 3 || y > 16))) << x << ", " << y;
  });
}

// Rows of floats that are combined before they are filtered fill the work buffer to the last one.
TEST(Antialiasing, MakesWideImagesInStrips) {
  // The tile takes columns 7 to 232 of 325. There are 68 taps across and 36 down.
  expectReduced<float>(lanczos3, {3617, 137}, {325, 23}, 1, {7, 0, 226, 23});
}

TEST(Antialiasing, TakesAnyNumberOfTaps) {
  for (const int channels : {1, 3, 4}) {
    // In this case 3274 taps, and 2668 and 2048 in the next two. The other axis keeps its size, so
    // the long filter works along one axis at a time.
    expectReduced<float>(lanczos3, {6000, 4}, {11, 4}, channels, {0, 0, 11, 4});
    expectReduced<uint16_t>(linear, {4, 4000}, {4, 3}, channels, {0, 0, 4, 3});
    expectReduced<float>(linear, {5120, 4}, {5, 4}, channels, {0, 0, 5, 4});  // in whole pieces
  }
}

// Since weights add up to 1, a picture of one value must give that value again.
template <class T>
void expectFlat(Method method, VekImageSize from, VekImageSize to, T value) {
  for (const int channels : {1, 3, 4}) {
    auto src = Picture<T>::random({from.width, from.height, 0, GuardedMemory::endsAtGuard}, channels, 1);
    src.forEach([&](int, int, int, T& pixel) { pixel = value; });
    auto dst = Picture<T>::random({to.width, to.height, 0, GuardedMemory::endsAtGuard}, channels, 2);
    EXPECT_EQ(reducer<T>(method, from, to, channels)(src, dst), vekStatusOk);
    // Integers must match exactly. The bound for floating point is absolute, which suits the value
    // of 1 that the test passes.
    const double tolerance = std::is_floating_point_v<T> ? 3e-6 : 0;
    double worst = 0;
    dst.forEach([&](int, int, int, T& pixel) { worst = std::max(worst, std::fabs((double)pixel - value)); });
    EXPECT_LE(worst, tolerance) << "method " << method << ", " << from.width << " x " << from.height << " to "
                                << to.width << " x " << to.height << ", " << channels << " channels of " << sizeof(T)
                                << " bytes";
  }
}

TEST(Reduction, KeepsFlatImagesFlat) {
  for (const Method method : {area, linear, cubic, lanczos2, lanczos3})
    for (const int length : {7, 50, 266, 1335})
      for (const int reduced : {1, 4, length * 2 / 3})
        for (const bool turned : {false, true}) {
          const VekImageSize from = turned ? VekImageSize{5, length} : VekImageSize{length, 5};
          const VekImageSize to = turned ? VekImageSize{4, reduced} : VekImageSize{reduced, 4};
          // With 255 and 65535 a sum that falls short shows, while one that is too large would be
          // clipped. The -32767 below is one off the lowest value, so an error of 1 either way
          // shows.
          expectFlat<uint8_t>(method, from, to, 255);
          expectFlat<uint16_t>(method, from, to, 65535);
          expectFlat<int16_t>(method, from, to, -32767);
          expectFlat<float>(method, from, to, 1);
        }
  // What roundings drop over these periods would show.
  expectFlat<uint16_t>(area, {81, 784}, {73, 279}, 65535);
  // The value 50000 is well inside the range, so errors upwards aren't hidden by clipping.
  expectFlat<uint16_t>(area, {8000, 2}, {7999, 1}, 50000);
  // So would what long sums lose besides. The last pixel is enough, of a picture whose rows are all one.
  const std::vector<uint16_t> white(3 * 5771, 65535);
  std::array<uint16_t, 3> last;
  const auto reduce = reducer<uint16_t>(area, {5771, 1215}, {82, 658}, 3);
  // A stride of 0 reads the one row of `white` for all 1215 rows. It does for the destination too,
  // as the tile is one pixel.
  EXPECT_EQ(reduce(white.data(), 0, last.data(), 0, {81, 657, 1, 1}), vekStatusOk);
  EXPECT_EQ(last, (std::array<uint16_t, 3>{65535, 65535, 65535}));
}

// What lies in other rows, or columns, doesn't matter, even if it is not a number.
template <class T>
void expectAnAxisLeftAlone(Method method, bool antialiasing) {
  // Rows 9 to 12 are marked when the width is resized, columns 9 to 12 when the height is. The
  // picture made before the marks must come back outside them.
  constexpr int length = 24, first = 9, end = 13;  // marked
  for (const int resized : {17, 24, 35})
    for (const bool turned : {false, true}) {
      const VekImageSize from{length, length}, to = turned ? VekImageSize{length, resized}
                                                           : VekImageSize{resized, length};
      const Resizer<T> resize(method, from, to, 1, antialiasing);
      // With B = 0 the cubic is 1 at distance 0 and 0 at distance 1, so an axis of unchanged size
      // takes single pixels. With another B the neighbours would weigh B / 6, and NaNs would
      // spread to the lines beside them.
      if (method == cubic) {  // with weights that leave pixels as they are
        uint8_t buffer[1024];
        EXPECT_EQ((antialiasing ? vekiResizeAntialiasingCubicInit : vekiResizeCubicInit_32f)(
                      from, to, 0, 0.5f, resize.spec(), buffer), vekStatusOk);
      }
      auto src = Picture<T>::random({length, length, 0, GuardedMemory::endsAtGuard}, 1, 1);
      // Reads src as it is at the time of the call, so `expected` has to be made before the NaNs
      // are written.
      const auto made = [&] {
        Picture<T> dst({to.width, to.height, 0, GuardedMemory::endsAtGuard}, 1);
        EXPECT_EQ(resize(src, dst), vekStatusOk);
        return dst;
      };
      const auto isMarked = [=](int x, int y) {
        const int line = turned ? x : y;
        return line >= first && line < end;
      };
      const auto expected = made();
      const kit::MaskedExceptions masked;
      src.forEach([&](int x, int y, int, T& value) { if (isMarked(x, y)) value = NAN; });
      int wrong = 0;
      // A NaN differs from everything, so one that strays out of the marked lines counts as wrong.
      made().forEach([&](int x, int y, int, T& value) { wrong += !isMarked(x, y) && value != expected(x, y); });
      EXPECT_EQ(wrong, 0) << "method " << method << ", antialiasing " << antialiasing << ", " << sizeof(T)
                          << " bytes, to " << to.width << " x " << to.height;
    }
}

TEST(Resize, LeavesAnAxisThatKeepsItsSizeAlone) {
  for (const Method method : {linear, cubic, lanczos2, lanczos3})
    for (const bool antialiasing : {false, true}) expectAnAxisLeftAlone<float>(method, antialiasing);
  expectAnAxisLeftAlone<double>(linear, false);
}

// A destination pixel whose centre is that of a source pixel takes it as it is, whatever rounding makes of the place,
// and though all others are marks, beside which ordinary numbers vanish.
template <class T>
void expectPixelsAmongMarks(VekImageSize from, VekImageSize to, bool antialiasing) {
  // Floats near the mark are about 2e31 apart, so even a stray weight of 1e-30 would put -3.4e8 in
  // place of 1594.
  constexpr T mark = -3.4e38f, value = 1594;
  // Whether the centre of pixel i, one of so many, is that of a pixel where there are `others` in the same length.
  const auto isShared = [](int i, int count, int others) {
    // The centre of pixel i lies at (2i + 1) / (2 count) of the length, and must equal that of
    // some pixel k among the others. For i = 3 of 7 against 25, 7 * 25 - 7 = 168 is 12 times 14,
    // so it shares its centre with pixel 12.
    return ((2 * i + 1) * others - count) % (2 * count) == 0;
  };
  for (const int channels : {1, 3, 4}) {
    Picture<T> src({from.width, from.height, 0, GuardedMemory::endsAtGuard}, channels);
    Picture<T> dst({to.width, to.height, 0, GuardedMemory::endsAtGuard}, channels);
    src.forEach([&](int x, int y, int, T& pixel) {
      pixel = isShared(x, from.width, to.width) && isShared(y, from.height, to.height) ? value : mark;
    });
    const Resizer<T> resize(linear, from, to, channels, antialiasing);
    const int left = to.width / 3, top = to.height / 3;
    // The three tiles cover the destination once: the left third in full height, then the top of
    // the rest, then what is below it.
    for (const VekImageRect tile : {VekImageRect{0, 0, left, to.height}, {left, 0, to.width - left, top},
                                    {left, top, to.width - left, to.height - top}})
      EXPECT_EQ(resize(src.data(), src.stride(), dst.data(tile.x, tile.y), dst.stride(), tile), vekStatusOk);
    int count = 0, wrong = 0;
    dst.forEach([&](int x, int y, int, T& pixel) {
      // Only pixels whose centre is shared in both directions are judged. The count must not be 0,
      // or the test would pass without looking at anything.
      if (isShared(x, to.width, from.width) && isShared(y, to.height, from.height)) ++count, wrong += pixel != value;
    });
    EXPECT_TRUE(count > 0 && wrong == 0) << wrong << " of " << count << ", " << from.width << " to " << to.width << ", "
                                         << channels << " channels of " << sizeof(T) << " bytes";
  }
}

TEST(Resize, TakesPixelsAsTheyAreAmongMarks) {
  const kit::MaskedExceptions masked;
  expectPixelsAmongMarks<float>({12, 12}, {44, 44}, true);
  // Reduced to lowest terms both lengths must be odd, as in 7:25, 27:25 and 49:45, or no centres
  // coincide.
  for (const auto& [from, to] : {std::pair<VekImageSize, VekImageSize>{{7, 7}, {25, 25}}, {{1080, 49}, {1000, 45}}}) {
    expectPixelsAmongMarks<float>(from, to, false);
    expectPixelsAmongMarks<double>(from, to, false);
  }
}

// What a mark reaches, and no other pixel: distances at which a filter is 0 may be rounded.
TEST(Antialiasing, KeepsMarksFromPixelsThatTheyDoNotReach) {
  constexpr float mark = -FLT_MAX, value = 1594;
  for (const Method method : {linear, lanczos2, lanczos3})
    for (const auto& [from, to] : {std::pair{49, 35}, {45, 27}, {63, 49}, {49, 21}, {1100, 7}})
      for (int marked = 0; marked < from; marked += from / 40) {
        const auto reduce = reducer<float>(method, {from, 4}, {to, 4}, 1);
        Picture<float> src({from, 4, 0, GuardedMemory::endsAtGuard}, 1), dst({to, 4, 0, GuardedMemory::endsAtGuard}, 1);
        src.forEach([&](int x, int, int, float& pixel) { pixel = x == marked ? mark : value; });
        EXPECT_EQ(reduce(src, dst), vekStatusOk);
        for (int i = 0; i < to; ++i) {
          const Position p = position(method, from, to, i);
          double weight = 0;
          // A marked edge pixel also stands for the taps beyond the edge, so the weights of all
          // taps that land on it are added.
          for (int k = 0; k < (int)p.weights.size(); ++k)
            if (std::clamp(p.first + k, 0, from - 1) == marked) weight += p.weights[k];
          // The pixel must keep its value exactly when the mark has no weight. The bound of 1e-12
          // takes the rounding of sin at the filter's zeros for none, and just above it the mark
          // would still contribute about 3e26.
          ASSERT_EQ(std::fabs(dst(i, 0) - value) < 1, std::fabs(weight) < 1e-12)
              << "method " << method << ", " << from << " to " << to << ", pixel " << i << ", mark " << marked;
        }
      }
}

// Areas of the largest number there is, in tiles, against the same picture of smaller numbers.
void expectAreasOfMarks(Method method, bool antialiasing, VekImageSize from, VekImageSize to, int channels) {
  // A power of two, so scaling leaves the digits as they are, while sums of the smaller picture
  // stay far from overflow.
  constexpr float factor = 0x1p-20f;
  auto src = Picture<float>::random({from.width, from.height, 0, GuardedMemory::endsAtGuard}, channels, 1);
  // Marks the left half and a band of rows across the rest, which gives the marked area edges in
  // both directions.
  src.forEach([&](int x, int y, int, float& pixel) {
    if (x < from.width / 2 || (y > from.height / 3 && y < from.height / 2)) pixel = -FLT_MAX;
  });
  auto smaller = src;
  smaller.forEach([&](int, int, int, float& pixel) { pixel *= factor; });
  Picture<float> dst({to.width, to.height, 0, GuardedMemory::endsAtGuard}, channels), expected = dst;
  const Resizer<float> resize(method, from, to, channels, antialiasing);
  EXPECT_EQ(resize(smaller, expected), vekStatusOk);
  // The tiles meet at a third of the width, inside the marked half.
  const int left = to.width / 3;
  const unsigned control = _mm_getcsr();  // overflows trap
  for (const VekImageRect tile : {VekImageRect{0, 0, left, to.height}, {left, 0, to.width - left, to.height}})
    EXPECT_EQ(resize(src.data(), src.stride(), dst.data(tile.x), dst.stride(), tile), vekStatusOk);
  // The control bits and all flags but that for inexact results must be as before, so no overflow
  // may be left behind either.
  EXPECT_EQ((_mm_getcsr() ^ control) & ~_MM_EXCEPT_INEXACT, 0u);
  int wrong = 0;
  dst.forEach([&](int x, int y, int channel, float& pixel) {
    // Scaled back, sums that overshoot pass the largest float and are limited to it, as the
    // resized picture should be.
    const double value = std::clamp<double>(expected(x, y, channel) / (double)factor, -FLT_MAX, FLT_MAX);
    const double size = std::fabs(value);
    // Next to the limit the pixel must be exactly FLT_MAX with its sign. Elsewhere the tolerance
    // is 0.004 for ordinary values and 4e-6 of FLT_MAX for large ones, in a comparison that also
    // counts a NaN as wrong.
    if (size > FLT_MAX * (1 - 1e-6)) wrong += pixel != std::copysign(FLT_MAX, (float)value);  // programs compare them
    else wrong += !(std::fabs(pixel - value) <= (size < 1e30 ? 1000 : FLT_MAX) * 4e-6);
  });
  EXPECT_EQ(wrong, 0) << "method " << method << ", antialiasing " << antialiasing << ", " << from.width << " x "
                      << from.height << " to " << to.width << " x " << to.height << ", " << channels << " channels";
}

TEST(Resize, KeepsAreasOfMarks) {
  constexpr VekImageSize sizes[][2] = {{{60, 50}, {30, 25}}, {{60, 63}, {40, 63}}, {{60, 63}, {60, 41}},
                                       {{130, 90}, {47, 80}}, {{900, 40}, {3, 7}}, {{200, 50}, {150, 25}}};
  for (const auto& [from, to] : sizes)
    for (const int channels : {1, 3, 4}) {
      expectAreasOfMarks(area, false, from, to, channels);
      for (const Method method : {linear, cubic, lanczos2, lanczos3})
        for (const bool antialiasing : {false, true}) expectAreasOfMarks(method, antialiasing, from, to, channels);
    }
}

// Beside marks, whose sums overflow, a NaN spreads as it does alone: also by taps without weight, as a third has them.
TEST(Antialiasing, KeepsNansInTheirPlaceBesideMarks) {
  const kit::MaskedExceptions masked;
  const VekImageSize from = {60, 60}, to = {20, 20};
  Picture<float> src({60, 60, 0, GuardedMemory::endsAtGuard}, 1), dst({20, 20, 0, GuardedMemory::endsAtGuard}, 1);
  for (const Method method : {linear, cubic, lanczos2, lanczos3}) {
    const Resizer<float> resize(method, from, to, 1, true);
    // Tells which destination pixels are NaN when the columns left of 20 hold `level`. With
    // lanczos3, destination column 7 has the taps 14 to 31 and so meets both the level and the NaN
    // in column 30.
    const auto nansBeside = [&](float level) {
      src.forEach([=](int x, int y, int, float& pixel) { pixel = x == 30 && y == 31 ? NAN : x < 20 ? level : 1; });
      EXPECT_EQ(resize(src, dst), vekStatusOk);
      std::vector<bool> nans;
      dst.forEach([&](int, int, int, float& pixel) { nans.push_back(std::isnan(pixel)); });
      return nans;
    };
    EXPECT_EQ(nansBeside(-FLT_MAX), nansBeside(1)) << "method " << method;
  }
}

TEST(Resize, KeepsTheFlagsOfItsCaller) {
  const kit::MaskedExceptions masked;
  Picture<float> src({8, 8, 0, GuardedMemory::endsAtGuard}, 1), dst({6, 6, 0, GuardedMemory::endsAtGuard}, 1);
  // Infinities of both signs under one filter give an invalid operation, whose flag is expected
  // below.
  src.forEach([](int x, int, int, float& pixel) { pixel = x % 2 ? INFINITY : -INFINITY; });
  const Resizer<float> resize(cubic, {8, 8}, {6, 6}, 1);
  // Everything is masked, and the overflow flag is already up before the call. It must still be up
  // afterwards, with only the invalid flag added, inexact aside.
  _mm_setcsr(_MM_MASK_MASK | _MM_EXCEPT_OVERFLOW);
  EXPECT_EQ(resize(src, dst), vekStatusOk);
  EXPECT_EQ(_mm_getcsr() & ~_MM_EXCEPT_INEXACT, _MM_MASK_MASK | _MM_EXCEPT_OVERFLOW | _MM_EXCEPT_INVALID);
}

// The source has so many pixels around it.
template <class T>
void expectTheSameAtAnOddAddress(Method method, VekImageSize from, VekImageSize to, int around = 0) {
  const VekBorderMode mode = around > 0 ? 0xE0 | vekBorderReplicate : vekBorderReplicate;
  for (const int channels : {1, 3, 4}) {
    const kit::Shape shape{from.width + 2 * around, from.height + 2 * around, 0, GuardedMemory::endsAtGuard};
    const auto src = Picture<T>::random(shape, channels, 1);
    Picture<T> expected({to.width, to.height, 0, GuardedMemory::endsAtGuard}, channels), result = expected;
    // Holds the same bytes with the same stride, so that only the address differs between the two
    // runs.
    const kit::CallerMemory odd((size_t)src.stride() * shape.height);
    std::memcpy(odd.begin(), (const void*)src.data(), odd.size());
    const auto reduce = reducer<T>(method, from, to, channels);
    const auto run = [&](uint8_t* image, const Picture<T>& dst) {
      // Strides are in bytes, so this skips `around` rows and then `around` pixels to reach the
      // first pixel of the source.
      const auto* const first = reinterpret_cast<const T*>(image + around * (src.stride() + channels * sizeof(T)));
      reduce(first, src.stride(), dst.data(), dst.stride(), {0, 0, to.width, to.height}, mode);
    };
    run((uint8_t*)src.data(), expected);
    run(odd.begin(), result);
    EXPECT_EQ(result, expected) << "method " << method << ", " << channels << " channels of " << sizeof(T) << " bytes";
  }
}

TEST(Reduction, TakesImagesAtOddAddresses) {
  expectTheSameAtAnOddAddress<uint16_t>(area, {3, 4}, {2, 3});
  expectTheSameAtAnOddAddress<uint16_t>(area, {6, 4}, {3, 2});
  expectTheSameAtAnOddAddress<float>(area, {3, 4}, {2, 3});
  // The filter reaches 8 columns and at most 6 rows outside the source, within the 15 that are
  // there.
  expectTheSameAtAnOddAddress<float>(linear, {43, 11}, {3, 1}, 15);
}

// Rows that share their places in the cache are summed a few at a time.
TEST(Antialiasing, TakesRowsAtAnyDistance) {
  constexpr VekImageSize from = {600, 200}, to = {300, 10};
  for (const int channels : {1, 3}) {
    const auto content = Picture<float>::random({from.width, from.height, 0, GuardedMemory::endsAtGuard}, channels, 1);
    const auto reduced = [&](int gap) {
      Picture<float> src({from.width, from.height, gap, GuardedMemory::endsAtGuard}, channels);
      src.forEach([&](int x, int y, int c, float& value) { value = content(x, y, c); });
      Picture<float> dst({to.width, to.height, 0, GuardedMemory::endsAtGuard}, channels);
      EXPECT_EQ(reducer<float>(lanczos3, from, to, channels)(src, dst), vekStatusOk);
      return dst;
    };
    // The gap makes the stride exactly 8192 bytes, for one channel 2400 + 5792. The pictures must
    // be equal to the last bit, so the way rows are grouped may not change the order of sums.
    EXPECT_EQ(reduced(8192 - from.width * channels * (int)sizeof(float)), reduced(0)) << channels << " channels";
  }
}

// Taps without weight make NaNs of infinite pixels, but for those at the filter's ends. Here each tap meets one.
TEST(Antialiasing, SpreadsInfinitePixelsAtAnyDistanceOfRows) {
  constexpr VekImageSize from = {72, 72}, to = {72, 24};
  const kit::MaskedExceptions masked;
  const auto reduced = [&](int stride) {
    Picture<float> src({from.width, from.height, stride - from.width * (int)sizeof(float), GuardedMemory::endsAtGuard},
                       1);
    // Each column has its one infinity in another row. From 72 to 24 rows the filter is stretched
    // by 3, so taps 3 and 6 rows from the centre fall on its zeros.
    src.forEach([](int x, int y, int, float& value) { value = x == y ? INFINITY : 1; });
    Picture<float> dst({to.width, to.height, 0, GuardedMemory::endsAtGuard}, 1);
    EXPECT_EQ(reducer<float>(lanczos3, from, to, 1)(src, dst), vekStatusOk);
    return dst;
  };
  EXPECT_EQ(reduced(4096), reduced(4160));
}

// The order of sums shows in the last bit, which callers know, and what they begin with in the sign of 0.
TEST(Reduction, KeepsEveryBitOfFloats) {
  // A method with the checksums of all its pictures. Sizes and pixels enter one sum in order, so
  // adding, removing or moving a size changes the numbers.
  struct Case {
    Method method;
    uint32_t checksums[3];  // of one, three and four channels
  };
  constexpr Case cases[] = {{area, {0xc1569a90, 0x678ab350, 0xc007f32b}},
                            {linear, {0xe3fdaa34, 0xc43deb95, 0x7782d9ed}},
                            {cubic, {0xa4115a95, 0x82c6944b, 0x0b3bf3b0}}};
  std::vector<std::array<VekImageSize, 2>> areas, filtered;
  for (const auto& [src, dst] : ratios)
    for (const int height : {4, 6}) areas.push_back({VekImageSize{17 * src, 6}, {17 * dst, height}});
  // Covers enlarging, an unchanged size and reductions down to an eighth.
  for (const int length : {30, 24, 12, 9, 8, 5, 3}) filtered.push_back({VekImageSize{24, 24}, {length, length}});
  filtered.push_back({VekImageSize{24, 24}, {6, 12}});
  filtered.push_back({VekImageSize{90, 24}, {9, 22}});
  filtered.push_back({VekImageSize{2200, 4}, {7, 4}});
  filtered.push_back({VekImageSize{4, 200}, {4, 3}});
  for (const auto& [method, checksums] : cases)
    for (int i = 0; i < 3; ++i) {
      const int channels = i == 0 ? 1 : i + 2;
      kit::Checksum sum;
      for (const auto& [from, to] : method == area ? areas : filtered) {
        auto src = Picture<float>::random({from.width, from.height, 0, GuardedMemory::endsAtGuard}, channels, 1);
        // A sum that begins with +0 turns these into +0, while one that begins with the first
        // product can keep -0. The sign changes the bits but not a comparison.
        src.forEach([&](int x, int y, int, float& value) {
          if (x < from.width / 2 && y < from.height / 2) value = -0.0f;
        });
        // For area the tile leaves out one pixel on each side; the filters make the whole
        // destination.
        const int cut = method == area;  // so that tiles begin and end within periods
        const VekImageRect tile{cut, cut, to.width - 2 * cut, to.height - 2 * cut};
        auto dst = Picture<float>::random({tile.width, tile.height, 0, GuardedMemory::endsAtGuard}, channels, 2);
        EXPECT_EQ(reducer<float>(method, from, to, channels)(src.data(), src.stride(), dst.data(), dst.stride(), tile),
                  vekStatusOk);
        dst.forEach([&](int, int, int, float& value) { sum.add(value); });
      }
      EXPECT_EQ(sum, checksums[i]) << "method " << method << ", " << channels << " channels";
    }
}

}  // namespace
