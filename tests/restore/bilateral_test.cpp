/*
 * Checks a bilateral filter, which replaces a pixel by a mean of the disc around it, weighted by
 * distance in space and in colour. One table per element type pairs a filter function with its
 * element and channel count, and the tests loop over these tables. Prepared asks for the buffer
 * sizes, allocates, initialises the spec and then runs the filter, in the order the library needs.
 * Results are compared either with mean(), a plain computation in doubles, or with values that can
 * be worked out by hand. Later tests cover statuses, sizes and the layout of the spec.
 */
#include "vek/bilateral.h"

#include <array>
#include <cmath>

#include "kit/arithmetic.h"
#include "kit/border_filter.h"
#include "kit/low_precision.h"

namespace {

using kit::GuardedMemory;

// One filter function together with the description that its spec must be initialised with.
template <class T>
struct Bilateral {
  VekStatus(VEK_CALL* run)(const T*, int32_t, T*, int32_t, VekImageSize, VekBorderMode, const T*,
                           const VekBilateralSpec*, uint8_t*);
  // These two must describe the function in run: initialisation gets them, and a filter refuses a
  // spec made for another element type or channel count.
  VekElementType element;
  int channels;
};
const Bilateral<uint8_t> filters8u[] = {{vekiFilterBilateralBorder_8u_C1R, vekElement8u, 1},
                                        {vekiFilterBilateralBorder_8u_C3R, vekElement8u, 3}};
const Bilateral<float> filters32f[] = {{vekiFilterBilateralBorder_32f_C1R, vekElement32f, 1},
                                       {vekiFilterBilateralBorder_32f_C3R, vekElement32f, 3}};

// The tables have different element types, so f must be generic. Lambdas that need to name the
// type take a template parameter T.
template <class F>
void forEachFilter(F f) {
  for (const auto& filter : filters8u) f(filter);
  for (const auto& filter : filters32f) f(filter);
}

struct Variances {
  float intensity, spatial;
};

// Owns the spec and the work buffer for one filter, size, radius and pair of variances. It must
// outlive the runs, as these read the spec and use the work buffer.
struct Prepared {
  kit::CallerMemory spec, work;

  template <class T>
  Prepared(const Bilateral<T>& filter, VekImageSize roi, int radius, Variances variances)
      : spec(sizes(filter, roi, radius).width), work(sizes(filter, roi, radius).height) {
    EXPECT_EQ(vekiFilterBilateralBorderInit(vekBilateralGaussian, roi, radius, filter.element, filter.channels,
                                            vekNormKindL1, variances.intensity, variances.spatial,
                                            spec.as<VekBilateralSpec>()), vekStatusOk);
  }
  // Borrows VekImageSize as a pair of byte counts: width is the size of the spec, height that of
  // the work buffer. The constructor calls it once for each member, before it can initialise the
  // spec.
  template <class T>
  static VekImageSize sizes(const Bilateral<T>& filter, VekImageSize roi, int radius) {
    int32_t spec = 0, work = 0;
    EXPECT_EQ(vekiFilterBilateralBorderGetBufferSize(vekBilateralGaussian, roi, radius, filter.element, filter.channels,
                                                     vekNormKindL1, &spec, &work), vekStatusOk);
    return {spec, work};
  }
  template <class T>
  VekStatus run(const Bilateral<T>& filter, const T* src, int32_t srcStride, T* dst, int32_t dstStride,
                VekImageSize roi, VekBorderMode mode, const T* value = nullptr) const {
    return filter.run(src, srcStride, dst, dstStride, roi, mode, value, spec.as<VekBilateralSpec>(), work.begin());
  }
};

// The expected value of channel c at x, y. It asks src for coordinates up to r outside the image,
// so the border mode is applied by the picture and not here. The centre always has weight 1, hence
// the division is by at least 1 when both variances are positive.
template <class T>
double mean(const kit::BorderedPicture<T>& src, int channels, int x, int y, int c, int r, Variances variances) {
  double sum = 0, weights = 0;
  for (int dy = -r; dy <= r; ++dy)
    for (int dx = -r; dx <= r; ++dx) {
      const int square = dx * dx + dy * dy;
      // The rim belongs to the disc: radius 1 takes 5 of the 9 pixels, radius 2 takes 13 of 25.
      if (square > r * r) continue;
      double distance = 0;
      // Differences are added up over the channels before squaring, so all channels of a pixel
      // share one weight.
      for (int i = 0; i < channels; ++i) distance += std::abs((double)src(x + dx, y + dy, i) - src(x, y, i));
      // With variances 5000 and 3, a direct neighbour that differs by 100 has the exponent -10000
      // / 2 / 5000 - 1 / 2 / 3, which is -1 - 1/6, and so a weight of about 0.31.
      const double weight = std::exp(-distance * distance / 2 / variances.intensity - square / 2.0 / variances.spatial);
      sum += weight * src(x + dx, y + dy, c);
      weights += weight;
    }
  return sum / weights;
}

// Runs one filter over a picture from the kit and compares each result it is handed with mean().
// The border is r wide on all four sides, as far as the disc reaches.
template <class T>
void expectFilters(const Bilateral<T>& filter, const kit::Shape& shape, int r, VekBorderMode mode) {
  SCOPED_TRACE(testing::Message() << "radius " << r);
  const Variances variances = {std::is_same_v<T, float> ? 400000.0f : 5000.0f, 3};
  const Prepared prepared(filter, shape.size(), r, variances);
  kit::expectFiltered<T, T>(
      {shape, filter.channels, filter.channels, {r, r, r, r}, mode},
      [&](const T* src, int32_t srcStride, T* dst, int32_t dstStride, const T* value) {
        return prepared.run(filter, src, srcStride, dst, dstStride, shape.size(), mode, value);
      },
      [&](const kit::BorderedPicture<T>& src, int x, int y, int c, T result) {
        // Rounding to a byte moves the mean by up to 0.5, and the rest allows for float
        // arithmetic. Float results are not rounded to integers, so they must be much closer.
        const double tolerance = std::is_same_v<T, float> ? 0.002 : 0.5001;
        ASSERT_NEAR(result, mean(src, filter.channels, x, y, c, r, variances), tolerance);
      });
}

TEST(FilterBilateralBorder, WeighsTheDiscByDistanceAndColour) {
  // Counts calls across all the loops to vary border, edge and the third member of the shape
  // without more nesting. The first call has i = 1: replicated border, memory that begins at the
  // guard, and flag 0x10.
  int i = 0;
  for (int width : {1, 2, 3, 4, 5, 7, 15, 16, 17, 22})
    for (int height : {1, 2, 5, 9})
      for (int radius : {1, 2, 3, 4, 7})
        forEachFilter([&](const auto& filter) {
          // Four filters take turns while the kinds repeat after three, so a filter meets the next
          // kind at its next turn.
          const int kind = std::array{vekBorderConstant, vekBorderReplicate, vekBorderFromMemory}[++i % 3];
          const auto edge = i / 3 % 2 ? GuardedMemory::endsAtGuard : GuardedMemory::beginsAtGuard;
          // Multiplication binds tighter than the bitwise or, so i % 16 fills bits 4 to 7 above
          // the kind.
          expectFilters(filter, {width, height, i % 5, edge}, radius, kind | i % 16 * 0x10);
        });
}

TEST(FilterBilateralBorder, FiltersLargeImages) {
  // In the last case a radius of 9 still leaves 22 by 22 pixels whose discs lie wholly inside the
  // image.
  const struct { int width, height, radius; } cases[] = {
      {1650, 9, 1}, {470, 16, 2}, {150, 30, 3}, {150, 40, 4}, {40, 40, 9}};
  for (const auto& c : cases)
    forEachFilter([&](const auto& filter) {
      expectFilters(filter, {c.width, c.height, 3, GuardedMemory::endsAtGuard}, c.radius, vekBorderReplicate);
    });
}

// Rows whose second difference is 3, and neighbours of half the weight: each mean lies half way to the next integer.
TEST(FilterBilateralBorder, RoundsHalvesUpOnlyAtTheSidesAndInSmallImages) {
  // The member sides is the number of columns at the left and at the right where halves go up; in
  // between they go to the even integer. 20 and 15 cover the whole width.
  const struct { int width, height; VekBorderMode mode; int sides; } cases[] = {
      {20, 10, vekBorderReplicate, 1},
      {20, 10, vekBorderReplicate | vekBorderLeftFromMemory | vekBorderRightFromMemory, 0},
      {20, 10, vekBorderFromMemory, 0},
      {20, 2, vekBorderFromMemory, 0},
      {20, 2, vekBorderReplicate | vekBorderTopFromMemory | vekBorderBottomFromMemory, 20},
      {15, 10, vekBorderFromMemory, 15},
  };
  for (const auto& c : cases)
    for (const auto& filter : filters8u) {
      // One pixel more on each side than the filtered region, so that the modes that read the
      // border from memory find the neighbouring rows and columns there.
      const kit::Shape whole = {c.width + 2, c.height + 2, 0, GuardedMemory::endsAtGuard};
      kit::Picture<uint8_t> src(whole, filter.channels), dst(whole, filter.channels);
      // Rows 0 to 5 hold 0, 0, 3, 9, 18 and 30. The last row used, 11, holds 165, which still fits
      // in a byte.
      src.forEach([](int, int y, int, uint8_t& value) { value = (uint8_t)(3 * y * (y - 1) / 2); });
      const VekImageSize roi = {c.width, c.height};
      // The spatial weight of a direct neighbour is exp(-0.5 / 0.72134752), or one half, and the
      // huge intensity variance makes colour count for nothing. For row 3 the mean is (9 + (9 + 9
      // + 3 + 18) / 2) / 3 = 9.5.
      const Prepared prepared(filter, roi, 1, {1e30f, 0.72134752f});
      prepared.run(filter, src.data(1, 1), src.stride(), dst.data(1, 1), dst.stride(), roi, c.mode);
      const bool topInMemory = c.mode == vekBorderFromMemory || (c.mode & vekBorderTopFromMemory);
      // Without memory above and below, the first and last rows see a replicated row instead of
      // the next one of the pattern, so they are left out here.
      for (int y = topInMemory ? 1 : 2; y <= (topInMemory ? c.height : c.height - 1); ++y)
        for (int x = 0; x < c.width; ++x) {
          const bool atSide = x < c.sides || x >= c.width - c.sides;
          // A mean of 9.5 becomes 10 either way, but 18.5 becomes 19 at the sides and 18
          // elsewhere, so the even rows of the pattern tell the two roundings apart.
          const int value = src(x + 1, y), even = value + value % 2;
          ASSERT_EQ(dst(x + 1, y), atSide ? value + 1 : even) << x << ", " << y << ", mode " << c.mode;
        }
      // The last row has itself below, and its means are 130.5. It has no sides.
      for (int x = 1; x <= c.width && !topInMemory; ++x) ASSERT_EQ(dst(x, c.height), 130) << x;
    }
}

// 31,417 pixels are more than one sum of floats can take.
TEST(FilterBilateralBorder, LargeDiscsKeepFlatImages) {
  for (const auto& filter : filters32f)
    for (const int width : {1, 8}) {
      const kit::Shape shape = {width, 1, 0, GuardedMemory::endsAtGuard};
      kit::Picture<float> src(shape, filter.channels), dst = src;
      // The sum over the disc comes to about 388 million, while floats hold all integers only up
      // to 16,777,216. Adding pixel by pixel to a single float would let the rounding errors pile
      // up.
      src.forEach([](int, int, int c, float& value) { value = 12346.0f - c; });
      // Even at distance 100 these variances leave weights of practically 1, so the whole disc
      // counts.
      const Prepared prepared(filter, shape.size(), 100, {1e12f, 1e12f});
      prepared.run(filter, src.data(), src.stride(), dst.data(), dst.stride(), shape.size(), vekBorderReplicate);
      dst.forEach([&](int x, int, int c, float& value) { ASSERT_NEAR(value, src(x, 0, c), 0.05) << x << ", " << c; });
    }
}

TEST(FilterBilateralBorder, LeavesPixelsThatNoOthersResemble) {
  forEachFilter([]<class T>(const Bilateral<T>& filter) {
    for (int radius : {1, 2, 3})
      for (const Variances variances :
           {Variances{0.001f, 1}, {100, 0.01f}, {0, 1}, {1, 0}, {0, 0}, {-0.0f, 1}, {1, -0.0f}}) {
        const kit::Shape shape = {18, 9, 0, GuardedMemory::endsAtGuard};
        kit::Picture<T> src(shape, filter.channels), dst = src;
        // No two pixels are alike, and the largest value, 17 * 9 + 8 = 161, fits in a byte.
        src.forEach([](int x, int y, int, T& value) { value = (T)(x * 9 + y); });
        const Prepared prepared(filter, shape.size(), radius, variances);
        prepared.run(filter, src.data(), src.stride(), dst.data(), dst.stride(), shape.size(), vekBorderConstant);
        ASSERT_EQ(dst, src) << "radius " << radius << ", variances " << variances.intensity << ", "
                            << variances.spatial;
      }
  });
}

// Pixels of the lowest float must come out exactly, though the sum of just two of them overflows.
// Their difference from 100 overflows when squared, so they must get no weight in the pixels
// around them, rather than yield infinity or NaN.
TEST(FilterBilateralBorder, MarksForNoDataStayAndSpoilNoOthers) {
  constexpr float mark = -std::numeric_limits<float>::max();
  for (const auto& filter : filters32f)
    for (const int radius : {1, 2, 3, 5}) {
      const kit::Shape shape = {20, 9, 0, GuardedMemory::endsAtGuard};
      kit::Picture<float> src(shape, filter.channels), dst = src;
      src.forEach([](int x, int y, int, float& value) { value = x > 6 && x < 15 && y > 1 ? mark : 100; });
      const Prepared prepared(filter, shape.size(), radius, {100, 9});
      prepared.run(filter, src.data(), src.stride(), dst.data(), dst.stride(), shape.size(), vekBorderReplicate);
      dst.forEach([&](int x, int y, int c, float& value) {
        if (src(x, y) == mark) ASSERT_EQ(value, mark) << x << ", " << y << ", radius " << radius;
        else ASSERT_NEAR(value, src(x, y, c), 1e-4) << x << ", " << y << ", radius " << radius;
      });
    }
}

// A variance below 0 favours what differs. Its weights may be as large as floats go.
TEST(FilterBilateralBorder, TakesVariancesBelowZero) {
  const struct { int radius; float exponent; } cases[] = {{1, 50}, {1, 88}, {2, 50}, {3, 50}};
  for (const auto& filter : filters32f)
    for (const auto& [radius, exponent] : cases) {
      const kit::Shape shape = {9, 3, 0, GuardedMemory::endsAtGuard};
      kit::Picture<float> src(shape, filter.channels), dst = src;
      src.forEach([](int x, int, int c, float& value) { value = x == 4 && c == 0 ? 1 : 0; });
      // The variance turns the weight into exp(exponent * d * d), so a difference of 1 weighs
      // exp(exponent). For 88 that is about 1.65e38. At radius 1 the bright column has two unlike
      // neighbours, whose weights add up to 3.3e38, just below the largest float, 3.4e38.
      const Prepared prepared(filter, shape.size(), radius, {-0.5f / exponent, 1e9f});
      prepared.run(filter, src.data(), src.stride(), dst.data(), dst.stride(), shape.size(), vekBorderReplicate);
      // Beside unlike neighbours, those of like colour count for nothing.
      for (int x = 0; x < 9; ++x)
        EXPECT_NEAR(dst(x, 1), x != 4 && std::abs(x - 4) <= radius, 1e-6) << x << ", " << radius << ", " << exponent;
    }
}

// The quotient of the sums may land a little above 255. Rounded up, that would be 256, which a
// byte cannot hold.
TEST(FilterBilateralBorder, KeepsWhiteWhereRoundingGoesUp) {
  for (const auto& filter : filters8u)
    for (const uint32_t mode : {_MM_ROUND_NEAREST, _MM_ROUND_UP}) {
      const kit::Shape shape = {20, 20, 0, GuardedMemory::endsAtGuard};
      kit::Picture<uint8_t> src(shape, filter.channels), dst = src;
      src.forEach([](int, int, int, uint8_t& value) { value = 255; });
      const Prepared prepared(filter, shape.size(), 1, {100, 1});
      // Set after the spec is initialised, so the weights are computed in the usual rounding mode
      // and only the filtering meets this one.
      const kit::Arithmetic set(mode);
      prepared.run(filter, src.data(), src.stride(), dst.data(), dst.stride(), shape.size(), vekBorderReplicate);
      ASSERT_EQ(dst, src);
    }
}

TEST(FilterBilateralBorder, TakesZeroWhereThereIsNoBorderValue) {
  forEachFilter([]<class T>(const Bilateral<T>& filter) {
    T src[3] = {100, 100, 100}, dst[3] = {};
    // The centre weighs 1 and its four neighbours, all outside the image, one half each. With
    // zeros there the mean is 100 / (1 + 4 * 0.5), a third of 100.
    const Prepared prepared(filter, {1, 1}, 1, {1e30f, 0.72134752f});
    prepared.run(filter, src, 16, dst, 16, {1, 1}, vekBorderConstant);
    EXPECT_NEAR(dst[0], 100 / 3.0, 0.5);
  });
}

// Each call also carries the faults that later checks would report, so the status shows which
// check comes first.
TEST(FilterBilateralBorder, ChecksPointersSizeBorderAndSpecInThisOrder) {
  forEachFilter([]<class T>(const Bilateral<T>& filter) {
    T image[64] = {};
    const Prepared prepared(filter, {2, 2}, 1, {1, 1});
    uint8_t* const work = prepared.work.begin();
    // The first byte of a spec is the distance to its header, from 1 to 8. This one passes for
    // such a distance, but only zeros follow where the header should be.
    uint8_t noSpec[300] = {8};
    const auto* const other = (const VekBilateralSpec*)noSpec;
    EXPECT_EQ(filter.run(nullptr, 0, image, 0, {0, 0}, 3, nullptr, other, work), vekStatusNullPointer);
    EXPECT_EQ(filter.run(image, 0, nullptr, 0, {0, 0}, 3, nullptr, other, work), vekStatusNullPointer);
    EXPECT_EQ(filter.run(image, 0, image, 0, {0, 0}, 3, nullptr, nullptr, work), vekStatusNullPointer);
    EXPECT_EQ(filter.run(image, 0, image, 0, {0, 0}, 3, nullptr, other, nullptr), vekStatusNullPointer);
    EXPECT_EQ(filter.run(image, 0, image, 0, {1, 0}, 3, nullptr, other, work), vekStatusInvalidSize);
    for (const VekBorderMode mode : {3, 4, 7, 0xF3})
      EXPECT_EQ(filter.run(image, 0, image, 0, {1, 1}, mode, nullptr, other, work), vekStatusBadBorderType);
    EXPECT_EQ(filter.run(image, 0, image, 0, {1, 1}, 1, nullptr, other, work), vekStatusSpecMismatch);
    // Something else, which is not read any further.
    const GuardedMemory byte(1, GuardedMemory::endsAtGuard);
    for (const uint8_t value : {0, 9, 255}) {
      *byte.begin() = value;
      EXPECT_EQ(filter.run(image, 0, image, 0, {1, 1}, 1, nullptr, (const VekBilateralSpec*)byte.begin(), work),
                vekStatusSpecMismatch);
    }
    // What another element type or number of channels needs.
    forEachFilter([&](const auto& another) {
      const Prepared wrong(another, {2, 2}, 1, {1, 1});
      // Of the 16 pairings only the four of a filter with its own spec fit. These also show that a
      // region smaller than the prepared 2 by 2 is accepted.
      const bool fits = another.element == filter.element && another.channels == filter.channels;
      const auto* const spec = wrong.spec.as<const VekBilateralSpec>();
      EXPECT_EQ(filter.run(image + 8, 8, image + 8, 8, {1, 1}, 0x41, nullptr, spec, work),
                fits ? vekStatusOk : vekStatusSpecMismatch);
    });
  });
}

// The arguments shared by the size query and the initialisation. The defaults are the combination
// that the filters support, so most cases can leave them out.
struct Query {
  VekImageSize roi;
  int radius;
  VekElementType element;
  int channels;
  VekBilateralKind kind = vekBilateralGaussian;
  VekNormKind norm = vekNormKindL1;
};

TEST(FilterBilateralBorderGetBufferSize, TellsTheSizes) {
  // For bytes, the spec takes 8 bytes for alignment, 32 for the header and 4 for each weight:
  // radius 2 has 256 + 3 weights, which makes 40 + 4 * 259 = 1076. Radius 3 has 29 in place of the
  // 3, and three channels have 768 in place of the 256: 40 + 4 * 797 = 3228.
  const struct { Query query; int spec, work; } cases[] = {
      {{{100, 50}, 2, vekElement8u, 1}, 1076, 1344}, {{{100, 50}, 1, vekElement32f, 1}, 48, 3360},
      {{{5, 5}, 3, vekElement8u, 1}, 1180, 128},     {{{5, 5}, 3, vekElement32f, 1}, 160, 512},
      {{{640, 480}, 3, vekElement8u, 3}, 3228, 37632},
      // One pixel less, and the disc is wider or taller than the image.
      {{{7, 40}, 3, vekElement8u, 3}, 3228, 2144},   {{{6, 40}, 3, vekElement8u, 3}, 3228, 1664},
      {{{40, 7}, 3, vekElement32f, 1}, 160, 2816},   {{{40, 6}, 3, vekElement32f, 3}, 160, 6624},
      {{{50, 110}, 2, vekElement32f, 3}, 56, 16416}, {{{57, 100}, 2, vekElement32f, 1}, 56, 5568},
      {{{33, 70}, 1, vekElement8u, 1}, 1068, 544},   {{{90, 20}, 9, vekElement8u, 1}, 2076, 4992}};
  for (const auto& [q, spec, work] : cases) {
    int32_t specSize = 0, workSize = 0;
    EXPECT_EQ(vekiFilterBilateralBorderGetBufferSize(q.kind, q.roi, q.radius, q.element, q.channels, q.norm, &specSize,
                                                     &workSize), vekStatusOk);
    EXPECT_EQ(specSize, spec);
    EXPECT_EQ(workSize, work);
  }
}

TEST(FilterBilateralBorderGetBufferSize, RefusesTheSameAsTheInitialisation) {
  // Up to the unsupported channel count, a case mends what the one before was refused for and
  // mostly leaves later faults in, which fixes the order of the checks. The last two have valid
  // arguments, but sizes too large for an int32_t.
  const struct { Query query; VekStatus status; } cases[] = {
      {{{0, 1}, 0, 0, 0, 0, 0}, vekStatusInvalidSize},
      {{{1, 1}, 0, 0, 0, 0, 0}, vekStatusInvalidMask},
      {{{1, 1}, 1, 0, 0, 101}, vekStatusCombinationNotImplemented},
      {{{1, 1}, 1, 0, 0, vekBilateralGaussian, vekNormKindL2}, vekStatusCombinationNotImplemented},
      {{{1, 1}, 1, vekElement16u, 0}, vekStatusUnsupportedDataType},
      {{{1, 1}, 1, vekElement8u, 4}, vekStatusUnsupportedChannelCount},
      {{{1, 1}, INT32_MAX, vekElement8u, 1}, vekStatusInvalidSize},
      {{{INT32_MAX, INT32_MAX}, 1, vekElement32f, 3}, vekStatusInvalidSize}};
  for (const auto& [q, status] : cases) {
    int32_t specSize = 5, workSize = 5;
    uint8_t spec[8] = {77};
    EXPECT_EQ(vekiFilterBilateralBorderGetBufferSize(q.kind, q.roi, q.radius, q.element, q.channels, q.norm, &specSize,
                                                     &workSize), status);
    // A null pointer is reported before any other fault.
    EXPECT_EQ(vekiFilterBilateralBorderGetBufferSize(q.kind, q.roi, q.radius, q.element, q.channels, q.norm, &specSize,
                                                     nullptr), vekStatusNullPointer);
    EXPECT_EQ(vekiFilterBilateralBorderInit(q.kind, q.roi, q.radius, q.element, q.channels, q.norm, 1, 1,
                                            (VekBilateralSpec*)spec), status);
    EXPECT_EQ(vekiFilterBilateralBorderInit(q.kind, q.roi, q.radius, q.element, q.channels, q.norm, 1, 1, nullptr),
              vekStatusNullPointer);
    // A refused call must leave its outputs as they were.
    EXPECT_EQ(specSize, 5);
    EXPECT_EQ(workSize, 5);
    EXPECT_EQ(spec[0], 77);
  }
}

// The caller's memory need not be aligned: the first byte tells how far the header is from the
// start of the spec. For shifts 0, 3 and 7 it is 8, 5 and 1, so the header always lies at memory +
// 8 and the weights 32 bytes further.
TEST(FilterBilateralBorderInit, PlacesHeaderAndWeightsByTheAddress) {
  alignas(8) uint8_t memory[1100];
  for (int shift : {0, 3, 7}) {
    auto* const spec = memory + shift;
    vekiFilterBilateralBorderInit(vekBilateralGaussian, {1, 1}, 2, vekElement8u, 1, vekNormKindL1, 100, 1,
                                  (VekBilateralSpec*)spec);
    ASSERT_EQ(spec[0], 8 - shift);
    float weights[259];
    std::memcpy(weights, memory + 8 + 32, sizeof(weights));
    EXPECT_EQ(weights[0], 1);
    // With variance 100, a difference of 67 weighs exp(-22.4), about 1.8e-10, and is kept. 68
    // would weigh about 9e-11 and is stored as 0.
    EXPECT_GT(weights[67], 0);
    for (int d = 68; d < 256; ++d) EXPECT_EQ(weights[d], 0);
    // The spatial weights follow the 256 for colour, one for each squared distance in the disc of
    // radius 2, the farthest first: 4, 2 and 1.
    EXPECT_EQ(weights[256], (float)std::exp(-2.0));
    EXPECT_EQ(weights[257], (float)std::exp(-1.0));
    EXPECT_EQ(weights[258], (float)std::exp(-0.5));
  }
}

TEST(FilterBilateralBorderInit, WeighsInFullPrecision) {
  forEachFilter([](const auto& filter) {
    const Prepared prepared(filter, {9, 9}, 5, {2500, 9});
    // A copy, because the second initialisation writes to the same memory. It has to, as the first
    // byte and the place of the header depend on the address.
    const std::vector<uint8_t> expected(prepared.spec.begin(), prepared.spec.begin() + prepared.spec.size());
    kit::inLowPrecision([&] {
      vekiFilterBilateralBorderInit(vekBilateralGaussian, {9, 9}, 5, filter.element, filter.channels, vekNormKindL1,
                                    2500, 9, prepared.spec.template as<VekBilateralSpec>());
    });
    EXPECT_TRUE(std::equal(expected.begin(), expected.end(), prepared.spec.begin()));
  });
}

}  // namespace
