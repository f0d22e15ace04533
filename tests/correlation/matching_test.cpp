/*
 * Checks template matching, by correlation and by squared distance, on bytes, words and floats.
 * The helpers at the top ask the library for a work buffer size, run one function with a buffer of
 * that size and fail if anything but the result's pixels has changed. A slow model in double
 * precision works out every window from scratch, and expectMatch holds the two against each other
 * on random pictures. Later tests turn to rounding into bytes, flat windows, bad pixels and pieces
 * that must be found where they were cut out. The last ones pin down buffer sizes and the order in
 * which arguments are refused.
 */
#include <cfloat>
#include <cmath>
#include <vector>

#include "kit/exceptions.h"
#include "kit/picture.h"
#include "vek/convolution.h"
#include "vek/fourier.h"

namespace {

using kit::GuardedMemory;
using kit::Picture;

// These fill the last field of a kit::Shape, after width, height and gap.
constexpr auto ends = GuardedMemory::endsAtGuard, begins = GuardedMemory::beginsAtGuard;

// --- The eight functions ------------------------------------------------------------------------------------------

template <class T, class D>
using Run = VekStatus(VEK_CALL*)(const T*, int32_t, VekImageSize, const T*, int32_t, VekImageSize, D*, int32_t,
                                 VekAlgorithmMode, uint8_t*);
using Query = VekStatus(VEK_CALL*)(VekImageSize, VekImageSize, VekAlgorithmMode, int32_t*);

// Holds the functions of one measure, so that a test can loop over both measures. Other code tells
// the two apart by address, as in &family == &distance, so pass references or pointers to the two
// constants below: a copy would be taken for correlation.
struct Family {
  Query query;
  Run<uint8_t, float> run8u;
  Run<uint16_t, float> run16u;
  Run<float, float> run32f;
  // The extra int32_t before the mode is the scale shift: results are multiplied by 2 to the power
  // of its negative, then rounded and held within a byte.
  VekStatus(VEK_CALL* toBytes)(const uint8_t*, int32_t, VekImageSize, const uint8_t*, int32_t, VekImageSize, uint8_t*,
                               int32_t, int32_t, VekAlgorithmMode, uint8_t*);
};
const Family correlation = {vekiCrossCorrNormGetBufferSize, vekiCrossCorrNorm_8u32f_C1R, vekiCrossCorrNorm_16u32f_C1R,
                            vekiCrossCorrNorm_32f_C1R, vekiCrossCorrNorm_8u_C1RSfs};
const Family distance = {vekiSqrDistanceNormGetBufferSize, vekiSqrDistanceNorm_8u32f_C1R,
                         vekiSqrDistanceNorm_16u32f_C1R, vekiSqrDistanceNorm_32f_C1R, vekiSqrDistanceNorm_8u_C1RSfs};

// The unnamed second parameter only selects the overload: the caller passes T() to get the
// function for its pixel type.
Run<uint8_t, float> runOf(const Family& family, uint8_t) { return family.run8u; }
Run<uint16_t, float> runOf(const Family& family, uint16_t) { return family.run16u; }
Run<float, float> runOf(const Family& family, float) { return family.run32f; }

// A template of width 3 on an image of width 10 gives 8 valid positions, 10 for the same shape and
// 12 for the full one. Full is what remains when neither of the other bits is set.
VekImageSize resultSize(VekImageSize image, VekImageSize tpl, VekAlgorithmMode mode) {
  const int more = mode & vekShapeValid ? -1 : mode & vekShapeSame ? 0 : 1;
  return {image.width + more * (tpl.width - 1), image.height + more * (tpl.height - 1)};
}

// The type D of the results cannot be deduced and must be named by the caller; naming it also
// keeps the calls below from picking the overloads that take a Family. The function under test
// arrives as `run`, which gets only what is made here: the destination, its stride and the work
// buffer.
template <class T, class D, class F>
Picture<D> match(Query query, const Picture<T>& image, const Picture<T>& tpl, VekAlgorithmMode mode, F run) {
  const VekImageSize size = resultSize(image.shape().size(), tpl.shape().size(), mode);
  // The destination takes over the image's gap and edge, so rows with padding are tried on the
  // output as well. It starts with random contents, which make stray writes visible.
  const auto before = Picture<D>::random({size.width, size.height, image.shape().gap, image.shape().edge}, 1, 3);
  auto dst = before, gaps = before;
  int32_t workSize = 0;
  EXPECT_EQ(query(image.shape().size(), tpl.shape().size(), mode, &workSize), vekStatusOk);
  const kit::CallerMemory work(workSize);
  EXPECT_EQ(run(dst.data(), dst.stride(), work.begin()), vekStatusOk);
  // Once `gaps` has taken over each pixel of the result, the two pictures can differ only outside
  // the pixels, where `gaps` still has the old contents.
  gaps.forEach([&](int x, int y, int c, D& value) { value = dst(x, y, c); });
  EXPECT_EQ(gaps, dst) << "something else was written";
  return dst;
}

template <class T>
Picture<float> match(const Family& family, const Picture<T>& image, const Picture<T>& tpl, VekAlgorithmMode mode) {
  return match<T, float>(family.query, image, tpl, mode, [&](float* dst, int32_t stride, uint8_t* work) {
    return runOf(family, T())(image.data(), image.stride(), image.shape().size(), tpl.data(), tpl.stride(),
                              tpl.shape().size(), dst, stride, mode, work);
  });
}

// A negative shift enlarges: -7 turns a coefficient of 1 into 128, while 13 divides a plain sum by
// 8192.
Picture<uint8_t> matchToBytes(const Family& family, const Picture<uint8_t>& image, const Picture<uint8_t>& tpl,
                              int32_t scaleShift, VekAlgorithmMode mode) {
  return match<uint8_t, uint8_t>(family.query, image, tpl, mode, [&](uint8_t* dst, int32_t stride, uint8_t* work) {
    return family.toBytes(image.data(), image.stride(), image.shape().size(), tpl.data(), tpl.stride(),
                          tpl.shape().size(), dst, stride, scaleShift, mode, work);
  });
}

// --- The model ----------------------------------------------------------------------------------------------------

// A window and the template: sums of products and squares, as they are and less the means.
struct Sums {
  double products = 0, window = 0, ofTemplate = 0, products0 = 0, window0 = 0, template0 = 0;
};

// Takes x and y as a position in the result, not in the image. The work grows with the template's
// area for every result pixel, so the pictures in these tests stay small.
template <class T>
Sums sumsAt(const Picture<T>& image, const Picture<T>& tpl, VekAlgorithmMode mode, int x, int y) {
  const int w = tpl.shape().width, h = tpl.shape().height;
  // Moves from the result's position to the window's top left corner in the image. With a template
  // 4 wide, result column 0 means image column -3 for the full shape, -2 for the same shape and 0
  // for the valid one.
  if (!(mode & vekShapeValid)) x -= mode & vekShapeSame ? w / 2 : w - 1, y -= mode & vekShapeSame ? h / 2 : h - 1;
  // Pixels outside the image count as zeros. They enter the mean too, which is always taken over w
  // * h pixels, even where the window hangs over the edge.
  const auto at = [&](int i, int j) {
    const bool isInside = x + i >= 0 && x + i < image.shape().width && y + j >= 0 && y + j < image.shape().height;
    return isInside ? (double)image(x + i, y + j) : 0;
  };
  // The means need a pass of their own, since the second pass subtracts them from each pixel
  // before multiplying. Correcting the finished sums instead would take the difference of two
  // large numbers and lose digits on bright pictures.
  double meanOfWindow = 0, meanOfTemplate = 0;
  for (int j = 0; j < h; ++j)
    for (int i = 0; i < w; ++i) meanOfWindow += at(i, j) / (w * h), meanOfTemplate += (double)tpl(i, j) / (w * h);
  Sums sums;
  for (int j = 0; j < h; ++j)
    for (int i = 0; i < w; ++i) {
      const double s = at(i, j), t = tpl(i, j), s0 = s - meanOfWindow, t0 = t - meanOfTemplate;
      sums.products += s * t;
      sums.window += s * s;
      sums.ofTemplate += t * t;
      sums.products0 += s0 * t0;
      sums.window0 += s0 * s0;
      sums.template0 += t0 * t0;
    }
  return sums;
}

// Turns the sums of one window into the value the library should give. Of the mode only the
// normalization bits matter, so callers may pass it with the shape or, for plain sums, as 0.
double resultOf(const Family& family, const Sums& sums, VekAlgorithmMode mode) {
  const double norms = std::sqrt(sums.window) * std::sqrt(sums.ofTemplate);
  // This is the sum of (s - t) squared, multiplied out.
  const double distance = sums.window - 2 * sums.products + sums.ofTemplate;
  // The local variable hides the constant of the same name, hence the leading colons.
  if (&family == &::distance) {
    if (!(mode & vekCorrNormalized)) return distance;
    // Without a divisor the distance is multiplied by 2 to the power of 23. An empty window under
    // nine template pixels of 1 has the distance 9 and gives 9 * 8388608, the number
    // GuardsItsDivisors asks for.
    return norms > 0 ? distance / norms : distance * 8388608;
  }
  if (mode & vekCorrNormalized) return norms > 0 ? sums.products / norms : 0;
  if (!(mode & vekCorrZeroMean)) return sums.products;
  // A window counts as flat, and gives 0, when its squares less the mean come to no more than a
  // billionth of its plain squares. The limit is relative because the rounding left over in
  // window0 grows with brightness. The template gets no such check, so one of a single colour must
  // not meet a window that has a pattern.
  return sums.window0 > 1e-9 * sums.window ? sums.products0 / std::sqrt(sums.window0 * sums.template0) : 0;
}

// Compares each result pixel with the model, in two passes: the tolerance depends on the largest
// window of the whole picture, which is known only after all sums are made.
template <class T>
void expectMatch(const Family& family, const kit::Shape& imageShape, const kit::Shape& tplShape,
                 VekAlgorithmMode mode) {
  SCOPED_TRACE(testing::Message() << (&family == &distance ? "distance" : "correlation") << " of " << sizeof(T)
                                  << "-byte pixels, " << imageShape << ", with " << tplShape.width << " x "
                                  << tplShape.height << ", mode " << std::hex << mode);
  const auto image = Picture<T>::random(imageShape, 1, 1), tpl = Picture<T>::random(tplShape, 1, 2);
  const auto dst = match(family, image, tpl, mode);
  std::vector<Sums> all;
  // The largest product of norms sets the scale of the errors, as a transform spreads the rounding
  // of bright windows over dark ones.
  double largest = 0;
  for (int y = 0; y < dst.shape().height; ++y)
    for (int x = 0; x < dst.shape().width; ++x) {
      all.push_back(sumsAt(image, tpl, mode, x, y));
      largest = std::max(largest, std::sqrt(all.back().window * all.back().ofTemplate));
    }
  for (int y = 0; y < dst.shape().height; ++y)
    for (int x = 0; x < dst.shape().width; ++x) {
      // The sums were pushed row by row, so the index follows the same order.
      const Sums& sums = all[(size_t)y * dst.shape().width + x];
      const double expected = resultOf(family, sums, mode);
      // The allowance starts in the units of a plain sum and is then divided by what the result
      // was divided by. With a largest norm product of 1e6 a plain correlation may be off by about
      // 0.95, and a normalized one, in a window whose product is 5e5, by about 1.9e-6. The lower
      // bound of 1e-7 keeps empty and flat windows from dividing by zero. The relative part is
      // added once more in the assertion, since the division has shrunk it here.
      double error = largest * 0x1p-20 * (&family == &distance ? 2 : 1) + std::abs(expected) * 1e-6;
      if (mode & vekCorrNormalized) error /= std::max(std::sqrt(sums.window * sums.ofTemplate), 1e-7);
      if (mode & vekCorrZeroMean) error /= std::max(std::sqrt(sums.window0 * sums.template0), 1e-7);
      ASSERT_NEAR(dst(x, y), expected, error + 1e-6 * std::abs(expected)) << "at " << x << ", " << y;
    }
}

TEST(Matching, ComparesWithEveryWindow) {
  // The pairs range from a single pixel over rows and columns to a template as large as its image,
  // which leaves one valid window. Some have gaps between rows, and the guard changes sides.
  const std::pair<kit::Shape, kit::Shape> pairs[] = {
      {{1, 1, 0, ends}, {1, 1, 0, ends}},     {{10, 10, 1, begins}, {3, 3, 0, ends}},
      {{30, 7, 3, ends}, {4, 5, 0, begins}},  {{70, 20, 0, begins}, {16, 16, 0, ends}},
      {{34, 28, 0, ends}, {20, 17, 0, ends}}, {{100, 1, 0, ends}, {70, 1, 0, ends}},
      {{21, 20, 5, ends}, {21, 20, 1, ends}}, {{130, 9, 0, ends}, {2, 3, 0, ends}},
      {{65, 4, 0, ends}, {2, 2, 0, ends}},    {{1200, 1, 0, ends}, {257, 1, 0, ends}},
      {{9, 600, 0, ends}, {1, 257, 0, ends}}};
  for (const auto& [image, tpl] : pairs)
    for (const int32_t shape : {vekShapeFull, vekShapeValid, vekShapeSame})
      for (const Family* family : {&correlation, &distance}) {
        // The copies named in the capture are needed because C++17 does not let a lambda capture
        // structured bindings.
        const auto expect = [&, image = image, tpl = tpl](int32_t mode) {
          expectMatch<uint8_t>(*family, image, tpl, shape | mode);
          expectMatch<uint16_t>(*family, image, tpl, shape | mode);
          expectMatch<float>(*family, image, tpl, shape | mode);
        };
        expect(vekCorrPlain);
        expect(vekCorrNormalized);
        // A single pixel has no deviation.
        if (family == &distance || tpl.width == 1) continue;
        expect(vekCorrZeroMean);
        // Only correlation gets this far: the distance functions refuse the zero mean bit, as
        // RefusesWhatItCannotMatch shows.
        if (shape == vekShapeValid) expect(vekCorrZeroMean | vekMethodFourier);
      }
}

// --- Bytes --------------------------------------------------------------------------------------------------------

TEST(Matching, ScalesBytes) {
  const auto image = Picture<uint8_t>::random({90, 12, 1, ends}, 1, 1);
  Picture<uint8_t> tpl({6, 5, 0, ends}, 1);
  // Cutting the template out at (7, 2) makes that window a perfect match, which the coefficient
  // checks at the end rely on.
  tpl.forEach([&](int x, int y, int, uint8_t& value) { value = image(x + 7, y + 2); });
  // Sums of products and squared differences are whole numbers here.
  for (const Family* family : {&correlation, &distance})
    for (const int32_t scaleShift : {0, 9, 13, 17}) {
      // The shifts range from heavy clipping to small numbers. The largest possible sum is 30 *
      // 255 * 255 = 1950750, which is cut off at 255 after a shift of 0 or 9, gives 238 after 13
      // and 15 after 17.
      const auto dst = matchToBytes(*family, image, tpl, scaleShift, vekShapeValid);
      auto expected = dst;
      expected.forEach([&](int x, int y, int, uint8_t& value) {
        const double result = resultOf(*family, sumsAt(image, tpl, vekShapeValid, x, y), 0);
        // Only the upper end needs a limit, as neither measure can be negative on bytes. Halves go
        // to the even number under the default rounding mode.
        value = (uint8_t)std::min(std::rint(std::ldexp(result, -scaleShift)), 255.0);
      });
      ASSERT_EQ(dst, expected) << scaleShift;
    }
  // A coefficient of 1 times 128 is 128, and the distance of the perfect match stays 0. The `| 0`
  // gives all entries the type int, as a braced list must have a single type.
  for (const int32_t mode : {vekCorrNormalized | 0, vekCorrZeroMean | 0, vekCorrZeroMean | vekMethodFourier})
    EXPECT_EQ(matchToBytes(correlation, image, tpl, -7, vekShapeValid | mode)(7, 2), 128) << mode;
  EXPECT_EQ(matchToBytes(distance, image, tpl, -7, vekShapeValid | vekCorrNormalized)(7, 2), 0);
}

// Takes the float function's own results as the reference, not the model, so the bytes can be
// compared without a tolerance: both must round from the same values.
TEST(Matching, GivesBytesAsItGivesFloats) {
  const std::pair<kit::Shape, kit::Shape> pairs[] = {{{90, 12, 0, ends}, {6, 5, 0, ends}},
                                                     {{100, 50, 0, ends}, {20, 17, 0, ends}},
                                                     {{1200, 1, 0, ends}, {257, 1, 0, ends}},
                                                     {{9, 600, 0, ends}, {1, 257, 0, ends}}};
  for (const auto& [imageShape, tplShape] : pairs) {
    const auto image = Picture<uint8_t>::random(imageShape, 1, 1), tpl = Picture<uint8_t>::random(tplShape, 1, 2);
    for (const Family* family : {&correlation, &distance})
      for (const int32_t normalization : {vekCorrPlain, vekCorrNormalized, vekCorrZeroMean}) {
        if (family == &distance && normalization == vekCorrZeroMean) continue;
        const VekAlgorithmMode mode = vekShapeValid | normalization;
        // Plain sums are divided by 32768 and coefficients multiplied by 512. A coefficient of
        // 0.25 becomes 128, while those near 0.5 and above are cut off at 255 and negative ones at
        // 0, so both limits come into play.
        const int32_t scaleShift = normalization == vekCorrPlain ? 15 : -9;
        const auto floats = match(*family, image, tpl, mode);
        const auto dst = matchToBytes(*family, image, tpl, scaleShift, mode);
        auto expected = dst;
        expected.forEach([&](int x, int y, int, uint8_t& value) {
          value = (uint8_t)std::clamp(std::rint(std::ldexp(floats(x, y), -scaleShift)), 0.0f, 255.0f);
        });
        ASSERT_EQ(dst, expected) << tplShape.width << ", mode " << std::hex << mode;
      }
  }
}

// Halves go up where there are few windows, and to the even number elsewhere.
TEST(Matching, RoundsCoefficients) {
  // Dark and light columns alternate. The template widths are all even, so a window that starts on
  // an even column correlates with 1 and one that starts on an odd column with -1, whatever the
  // brightness.
  const auto stripes = [](VekImageSize size, uint8_t light) {
    Picture<uint8_t> picture({size.width, size.height, 0, ends}, 1);
    picture.forEach([=](int x, int, int, uint8_t& value) { value = x % 2 ? light : 0; });
    return picture;
  };
  // The image is as high as the template, so the windows form one row: 65 - 2 + 1 = 64 of them in
  // the first case and 65 in the second. Their number alone does not decide: 50 windows are few
  // for the 10 x 10 template but not for the 12 x 3 one.
  const struct { int width; VekImageSize tpl; bool areFew; } cases[] = {
      {65, {2, 2}, true},  {66, {2, 2}, false},  {59, {10, 10}, true}, {61, {12, 3}, false},
      {44, {12, 3}, true}, {45, {12, 3}, false}, {46, {20, 5}, true},  {47, {20, 5}, false}};
  for (const auto& c : cases) {
    const auto dst = matchToBytes(correlation, stripes({c.width, c.tpl.height}, 100), stripes(c.tpl, 200), 1,
                                  vekShapeValid | vekCorrZeroMean);
    // A shift of 1 halves the coefficient of 1 to exactly 0.5, which becomes 1 when halves go up
    // and 0 when they go to the even number. In the next column -0.5 gives 0 either way.
    EXPECT_EQ(dst(0, 0), c.areFew) << c.width << ", " << c.tpl.width;
    EXPECT_EQ(dst(1, 0), 0);
  }
}

// --- Windows without a pattern ------------------------------------------------------------------------------------

template <class T>
void expectNoneOnFlat(double brightness, int32_t method) {
  for (const int size : {7, 40}) {
    Picture<T> image({size * 5, size * 2, 0, ends}, 1);
    image.forEach([&](int x, int, int, T& value) {
      // The left two fifths have a pattern. With size 7 the image is 35 x 14 and flat from column
      // 14 on, so windows that start there or further right see a single colour.
      value = (T)(x < size * 2 ? brightness * (x % 7) / 7 : brightness);
    });
    Picture<T> tpl({size, size, 0, ends}, 1);  // of low contrast
    tpl.forEach([&](int x, int y, int, T& value) {
      // Every third diagonal is darker by an eightieth: 255 becomes 251.8, stored as 251 in a
      // byte. Without this the template would be flat itself and prove nothing.
      value = (T)(brightness - ((x + y) % 3 == 0 ? brightness / 80 : 0));
    });
    const auto dst = match(correlation, image, tpl, vekShapeValid | vekCorrZeroMean | method);
    for (int x = size * 2; x < size * 4; ++x)
      for (int y = 0; y <= size; ++y) ASSERT_EQ(dst(x, y), 0) << size << ", at " << x << ", " << y << ", " << sizeof(T);
  }
}

TEST(Matching, FindsNothingInOneColour) {
  for (const int32_t method : {vekMethodAuto, vekMethodFourier}) {
    // These are the largest values of the integer types. For floats, 0.1 has no exact binary form,
    // so its sums of squares round and a flat window is not flat by itself.
    expectNoneOnFlat<uint8_t>(255, method);
    expectNoneOnFlat<uint16_t>(65535, method);
    expectNoneOnFlat<float>(255, method);
    expectNoneOnFlat<float>(0.1, method);
  }
}

TEST(Matching, GuardsItsDivisors) {
  Picture<float> zero({9, 9, 0, ends}, 1), one({3, 3, 0, ends}, 1);
  zero.forEach([](int, int, int, float& value) { value = 0; });
  one.forEach([](int, int, int, float& value) { value = 1; });
  const Picture<float> tpl({3, 3, 0, ends}, 1);
  for (const int32_t shape : {vekShapeFull, vekShapeValid, vekShapeSame}) {
    EXPECT_EQ(match(correlation, zero, one, shape | vekCorrNormalized)(1, 1), 0);
    EXPECT_EQ(match(correlation, zero, one, shape | vekCorrZeroMean)(1, 1), 0);
    // All 9 template pixels differ by 1 from the empty window, in any shape, since pixels outside
    // the image are zeros as well.
    EXPECT_EQ(match(distance, zero, one, shape | vekCorrNormalized)(1, 1), 9 * 8388608.0f);
  }
}

// What counts as a pattern depends on the template's contrast.
TEST(Matching, FindsTheFaintestPatterns) {
  const auto stripes = [](float height) {
    Picture<float> picture({2, 2, 0, ends}, 1);
    picture.forEach([=](int x, int, int, float& value) { value = x % 2 ? height : -height; });
    return picture;
  };
  for (const int32_t method : {vekMethodAuto, vekMethodFourier})
    for (const float height : {0.5f, 0.4999f}) {
      // Image and template have the same size, so there is one window. At height 0.5 its squares
      // add up to 1 and the template's to 2 to the power of 46, with the roots 1 and 2 to the
      // power of 23. That ratio must still count as a pattern and give 1, while a height of 0.4999
      // must give 0.
      const auto dst = match(correlation, stripes(height), stripes(0x1p22f), vekShapeValid | vekCorrZeroMean | method);
      EXPECT_FLOAT_EQ(dst(0, 0), height == 0.5f) << height << ", method " << method;
    }
}

// --- Missing pixels -----------------------------------------------------------------------------------------------

TEST(Matching, BadPixelsSpoilOnlyTheirWindows) {
  const kit::MaskedExceptions masked;
  const std::pair<const Family*, int32_t> forms[] = {{&correlation, vekCorrPlain}, {&correlation, vekCorrNormalized},
                                                     {&correlation, vekCorrZeroMean}, {&distance, vekCorrPlain},
                                                     {&distance, vekCorrNormalized}};
  const struct { int width, height, side; VekImagePoint bad; } cases[] = {
      {600, 8, 8, {0, 0}}, {600, 40, 8, {320, 20}}, {50, 60, 12, {20, 9}}, {300, 60, 20, {100, 21}}};
  for (const auto& c : cases)
    for (const float bad : {NAN, INFINITY, -FLT_MAX, 1e20f, 1e9f}) {
      // A Fourier transform rounds all of a block as coarsely as its largest pixel.
      const int block = bad == 1e9f ? 128 : 0;
      for (const auto& [family, normalization] : forms) {
        const VekAlgorithmMode mode = vekShapeValid | normalization;
        SCOPED_TRACE(testing::Message() << (family == &distance ? "distance" : "correlation") << ", mode " << std::hex
                                        << mode << ", " << bad << std::dec << " in " << c.width << " x " << c.height);
        auto image = Picture<float>::random({c.width, c.height, 0, ends}, 1, 1);
        Picture<float> tpl({c.side, c.side, 0, ends}, 1);
        const int x0 = c.width / 2, y0 = c.height - c.side;
        // The template is cut out before the bad pixel is set, so it stays free of it.
        tpl.forEach([&](int x, int y, int, float& value) { value = image(x0 + x, y0 + y); });
        image.set(c.bad.x, c.bad.y, 0, 0);
        const auto expected = match(*family, image, tpl, mode);
        image.set(c.bad.x, c.bad.y, 0, bad);
        auto dst = match(*family, image, tpl, mode);
        dst.forEach([&](int x, int y, int, float& value) {
          // With side 12 and the bad pixel at (20, 9), this holds for columns 9 to 20 and rows 0
          // to 9.
          const bool isUnder = x <= c.bad.x && x + c.side > c.bad.x && y <= c.bad.y && y + c.side > c.bad.y;
          // When `block` is 0 the second condition is true everywhere. For 1e9 only windows at
          // least 128 columns away are compared and the rest are passed over, so in the image 50
          // wide nothing is compared at all.
          if (!isUnder && std::abs(x - c.bad.x) >= block) {
            ASSERT_EQ(value, expected(x, y)) << x << ", " << y;
          } else if (block > 0) {
            return;
          } else if (family == &distance) {
            ASSERT_FALSE(std::isfinite(value)) << x << ", " << y;
          } else if (normalization == vekCorrPlain) {
            ASSERT_TRUE(std::isnan(value)) << x << ", " << y;
          } else {
            ASSERT_EQ(value, 0) << x << ", " << y;
          }
        });
      }
    }
}

// --- Pieces cut out of a picture ----------------------------------------------------------------------------------

// Smooth, with a little noise, and nowhere the same.
Picture<float> scene(VekImageSize size, float base, float contrast) {
  auto picture = Picture<float>::random({size.width, size.height, 0, ends}, 1, 7);
  picture.forEach([=](int x, int y, int, float& value) {
    const double waves = std::sin(x * 0.31 + y * 0.07) + std::cos(y * 0.23 - x * 0.11) + std::sin(x * y * 0.004);
    value = (float)(base + contrast * (waves / 3 + value / 5000));
  });
  return picture;
}

template <class T>
Picture<T> cut(const Picture<T>& from, VekImagePoint at, VekImageSize size) {
  Picture<T> piece({size.width, size.height, 0, ends}, 1);
  piece.forEach([&](int x, int y, int, T& value) { value = from(at.x + x, at.y + y); });
  return piece;
}

// The best match for a piece is where it was cut out.
template <class T>
void expectFound(const Picture<T>& image, VekImageSize size, const Family& family, VekAlgorithmMode normalization,
                 double allowed = 1e-3, VekImagePoint at = {77, 58}) {
  auto dst = match(family, image, cut(image, at, size), vekShapeValid | normalization);
  const float sign = &family == &distance ? -1 : 1;
  VekImagePoint best = {0, 0};
  dst.forEach([&](int x, int y, int, float& value) {
    // The sign turns the smallest distance into the largest value, so one search serves both
    // measures. Comparisons with NAN are false, so spoiled windows never win, but the window at
    // (0, 0), where the search starts, must not be one of them. Among equals the first stays.
    if (sign * value > sign * dst(best.x, best.y)) best = {x, y};
  });
  EXPECT_TRUE(best.x == at.x && best.y == at.y)
      << (&family == &distance ? "distance" : "correlation") << " of " << sizeof(T) << "-byte pixels, mode " << std::hex
      << normalization << std::dec << ", " << size.width << " x " << size.height << ": " << dst(best.x, best.y)
      << " at " << best.x << ", " << best.y << ", and " << dst(at.x, at.y) << " at the right place";
  // A distance may miss 0 at the right place, but rounding must not push it below.
  if (&family == &correlation) EXPECT_NEAR(dst(best.x, best.y), 1, allowed);
  else EXPECT_GE(dst(best.x, best.y), 0);
}

// Dark on the left; on the right lies a lamp, or pixels that are missing, marked in one way or another.
TEST(Matching, FindsPiecesBesideLampsAndMissingPixels) {
  const kit::MaskedExceptions masked;
  for (const float mark : {1e6f, -9999.0f, NAN, -FLT_MAX}) {
    SCOPED_TRACE(mark);
    auto image = scene({200, 150}, 1, 1);
    image.forEach([&](int x, int y, int, float& value) {
      if (x < 40) value = 0;
      // The patch covers columns 110 to 139 and rows 20 to 49, clear of the piece, which starts at
      // (77, 58) and is at most 31 wide. The black columns add windows whose norm is 0.
      if (x >= 110 && x < 140 && y >= 20 && y < 50) value = mark;
    });
    // Transforms round a block as coarsely as the lamp's products.
    const double allowed = mark == 1e6f ? 0.03 : 1e-3;
    for (const int side : {8, 16, 31}) {
      expectFound(image, {side, side}, correlation, vekCorrNormalized, allowed);
      expectFound(image, {side, side}, correlation, vekCorrZeroMean, allowed);
      if (mark != 1e6f) expectFound(image, {side, side}, distance, vekCorrPlain);
      if (mark != 1e6f) expectFound(image, {side, side}, distance, vekCorrNormalized);
    }
  }
}

TEST(Matching, FindsPiecesOfLittleContrastOnABrightGround) {
  // Over 31 x 31 pixels the squares add up to about 8.6e11, where neighbouring floats are 65536
  // apart. The distances that tell windows apart are of a similar size, so subtracting such sums
  // in single precision would blur the best place.
  const auto floats = scene({200, 150}, 30000, 17);
  Picture<uint16_t> words(floats.shape(), 1);
  words.forEach([&](int x, int y, int, uint16_t& value) { value = (uint16_t)floats(x, y); });
  for (const int side : {8, 16, 31})
    for (const VekAlgorithmMode normalization : {vekCorrPlain, vekCorrNormalized}) {
      expectFound(floats, {side, side}, distance, normalization);
      expectFound(words, {side, side}, distance, normalization);
    }
}

// Direct sums and transforms round the ground with the rest.
TEST(Matching, CorrelatesFaintPatternsOnABrightGround) {
  // Near 1e6 floats are 0.0625 apart, so the pattern itself survives in the pixels; it is the sums
  // of products that can lose it.
  const auto image = scene({200, 150}, 1e6f, 5);
  for (const int side : {8, 11, 16, 31}) expectFound(image, {side, side}, correlation, vekCorrZeroMean);
  // This image of 50 x 40 is too small for the default place, so the piece comes from (17, 8),
  // where even one of 30 x 30 fits.
  auto few = cut(image, {60, 50}, {50, 40});
  for (const int side : {8, 30}) expectFound(few, {side, side}, correlation, vekCorrZeroMean, 1e-3, {17, 8});
  // Also beside something dark.
  few.forEach([](int x, int, int, float& value) { value *= x >= 15; });
  for (const int side : {4, 8, 30}) expectFound(few, {side, side}, correlation, vekCorrZeroMean, 1e-3, {17, 8});
}

// Where there are few windows, they need more contrast.
TEST(Matching, FindsPiecesInOtherUnits) {
  for (const int width : {50, 100}) {
    const auto image = scene({width, 40}, 0.5f, 0.001f);
    auto tpl = cut(image, {17, 8}, {8, 8});
    // A coefficient does not change when the template is scaled, so the piece should still give 1.
    // It does in the image 100 wide; in the one 50 wide, the window's contrast is too small beside
    // that of the enlarged template and the result is 0.
    tpl.forEach([](int, int, int, float& value) { value *= 65535; });
    EXPECT_NEAR(match(correlation, image, tpl, vekShapeValid | vekCorrZeroMean)(17, 8), width > 50, 1e-3) << width;
  }
}

// Windows of a faint picture are so much alike that single precision loses what tells them apart, unless it works on
// what is left without the template's mean.
template <class T>
void expectFaintPiecesFound(VekImageSize size, uint32_t contrast) {
  Picture<T> image({200, 150, 0, ends}, 1);
  uint32_t noise = 1;
  image.forEach([&](int, int, int, T& value) {
    // The generator wraps around at 32 bits, which is defined for unsigned numbers, and only its
    // upper half is used, as the low bits of such a sequence repeat quickly. The fixed start gives
    // the same picture in each run.
    noise = noise * 1664525 + 1013904223;
    value = (T)(40000 + (noise >> 16) % contrast);
  });
  // With a contrast of 141 the coefficients of unrelated windows lie only about 1e-6 below 1, a
  // few steps of a float. Hence the tight 2e-7. The lowest place, row 50, just leaves room for
  // pieces 100 high.
  for (const VekImagePoint at : {VekImagePoint{0, 0}, {17, 31}, {64, 5}, {80, 42}, {101, 13}, {133, 27}, {160, 50}})
    expectFound(image, size, correlation, vekCorrNormalized, 2e-7, at);
}

TEST(Matching, FindsPiecesOfFaintPictures) {
  for (const VekImageSize size : {VekImageSize{2, 100}, {2, 60}, {4, 4}}) {
    expectFaintPiecesFound<uint16_t>(size, 141);
    expectFaintPiecesFound<uint16_t>(size, 20000);
    expectFaintPiecesFound<float>(size, 141);
  }
  expectFaintPiecesFound<float>({2, 100}, 20000);
}

// --- Sizes and statuses -------------------------------------------------------------------------------------------

TEST(Matching, TellsSizes) {
  const auto sizeOf = [](Query query, VekImageSize image, VekImageSize tpl, VekAlgorithmMode mode) {
    int32_t size = 0;
    EXPECT_EQ(query(image, tpl, mode, &size), vekStatusOk);
    return size;
  };
  // `spare` holds a float for each pixel of a tile.
  const auto sizeWith = [](int32_t orderX, int32_t orderY, int32_t spare) {
    int32_t spec, init, work;
    vekiFFTGetSize_R_32f(orderX, orderY, vekScaleInverseByN, 0, &spec, &init, &work);
    return spec + init + work + (spare * 4 + 63) / 64 * 64 + 2 * std::max(4 << orderX << orderY, 64) + 64;
  };
  // A transform of 64 yields 64 - 10 + 1 = 55 valid positions for a template of 10, hence the
  // spare tile of 55 x 55. In the next two cases the whole result, 24 or 32 wide, fits into a
  // single transform of 32.
  EXPECT_EQ(sizeOf(distance.query, {100, 100}, {10, 10}, vekShapeValid), sizeWith(6, 6, 55 * 55));
  EXPECT_EQ(sizeOf(distance.query, {20, 20}, {5, 5}, vekShapeFull), sizeWith(5, 5, 24 * 24));
  EXPECT_EQ(sizeOf(distance.query, {28, 28}, {5, 5}, vekShapeFull), sizeWith(5, 5, 32 * 32));
  EXPECT_EQ(sizeOf(distance.query, {90, 9}, {90, 9}, vekShapeValid), sizeWith(8, 5, (256 - 89) * (32 - 8)));
  // The choice of method does not change the size, so one buffer does for each of them.
  for (const int32_t method : {0, 1, 2}) {
    EXPECT_EQ(sizeOf(correlation.query, {10, 10}, {3, 3}, vekShapeValid | method), sizeWith(3, 3, 0));
    EXPECT_EQ(sizeOf(correlation.query, {10, 10}, {3, 3}, vekShapeSame | vekCorrZeroMean | method),
              sizeWith(4, 4, 14 * 14));
    EXPECT_EQ(sizeOf(correlation.query, {90, 9}, {90, 9}, vekShapeValid | method), sizeWith(7, 5, 0));
    EXPECT_EQ(sizeOf(correlation.query, {1, 1}, {1, 1}, vekShapeValid | method), sizeWith(2, 2, 0));
    EXPECT_EQ(sizeOf(correlation.query, {1, 1}, {1, 1}, vekShapeFull | method), sizeWith(1, 1, 0));
  }
  EXPECT_EQ(sizeOf(correlation.query, {900, 900}, {33, 1}, vekShapeValid), sizeWith(7, 2, 0));
  EXPECT_EQ(sizeOf(correlation.query, {900, 900}, {700, 700}, vekShapeValid), sizeWith(11, 11, 0));
  // The image's length hardly matters, as the work is done in tiles. These two would show an
  // overflow in computing the number of positions.
  EXPECT_EQ(sizeOf(correlation.query, {1, INT32_MAX}, {1, 1}, vekShapeValid), sizeWith(1, 2, 0));
  EXPECT_EQ(sizeOf(correlation.query, {INT32_MAX, 1}, {1, 1}, vekShapeValid), sizeWith(2, 1, 0));
}

// Most calls carry several errors at once, so the expected status also fixes which check comes
// first.
TEST(Matching, RefusesWhatItCannotMatch) {
  const uint8_t image[9] = {};
  float dst[25] = {};
  uint8_t work[1];
  for (const Family* family : {&correlation, &distance}) {
    int32_t size = -1;
    EXPECT_EQ(family->query({3, 3}, {4, 3}, 3, nullptr), vekStatusNullPointer);
    EXPECT_EQ(family->query({3, 3}, {4, 3}, 3, &size), vekStatusInvalidSize);
    EXPECT_EQ(family->query({3, 3}, {0, 3}, 3, &size), vekStatusInvalidSize);
    for (const int32_t mode : {3, 0x300, 0x30000, 0xFF, family == &distance ? vekCorrZeroMean : 0xFF00})
      EXPECT_EQ(family->query({3, 3}, {3, 3}, mode, &size), vekStatusUnknownAlgorithmBits);
    // None of the refused queries may touch the output. This has to come before the accepted query
    // below, which writes to it.
    EXPECT_EQ(size, -1);
    EXPECT_EQ(family->query({40000, 40000}, {15000, 9000}, 0, &size), vekStatusBufferSizeTooLarge);
    EXPECT_EQ(family->query({INT32_MAX, 3}, {2, 2}, vekShapeFull, &size), vekStatusTransformOrderTooLarge);
    EXPECT_EQ(family->query({3, INT32_MAX}, {2, 2}, vekShapeFull, &size), vekStatusTransformOrderTooLarge);
    // Unknown bits this high are ignored, unlike those in the list above.
    EXPECT_EQ(family->query({3, 3}, {3, 3}, 0x7F000000, &size), vekStatusOk);

    const auto run = [&](const uint8_t* src, VekImageSize size, int32_t stride, VekAlgorithmMode mode, uint8_t* work) {
      return family->run8u(src, stride, {3, 3}, image, 3, size, dst, 20, mode, work);
    };
    // Each call mends the error that stopped the one before: the missing image, a template wider
    // than the image, the stride, the missing work buffer. The mode is wrong to the end, so
    // nothing is computed and one byte of work memory is enough.
    EXPECT_EQ(run(nullptr, {4, 3}, 0, 3, nullptr), vekStatusNullPointer);
    EXPECT_EQ(run(image, {4, 3}, 0, 3, nullptr), vekStatusInvalidSize);
    EXPECT_EQ(run(image, {3, 3}, 0, 3, nullptr), vekStatusInvalidStep);
    EXPECT_EQ(run(image, {3, 3}, 3, 3, nullptr), vekStatusNullPointer);
    EXPECT_EQ(run(image, {3, 3}, 3, 3, work), vekStatusUnknownAlgorithmBits);
  }
}

}  // namespace
