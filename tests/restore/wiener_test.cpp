/*
 * Checks the Wiener filters of 8-bit, 16-bit and float pixels, mostly against a plain scalar
 * model. A source is made larger than the destination by the mask less one; a helper then asks for
 * the buffer size, runs the filter and brings back the noise levels. Means and spreads counted
 * window by window give the pixels to expect. The noise array goes both ways: levels above 0 steer
 * the filter, and where one is 0 the estimates are read back from it.
 */
#include "vek/wiener.h"

#include <cmath>
#include <limits>

#include "kit/exceptions.h"
#include "kit/picture.h"

namespace {

template <class T>
using Filter = VekStatus(VEK_CALL*)(const T*, int32_t, T*, int32_t, VekImageSize, VekImageSize, VekImagePoint, float*,
                                    uint8_t*);

// Channels are what a pixel takes up in memory, colours the ones that are filtered and have a
// noise level. They differ in AC4R alone, whose fourth channel must keep what the destination
// held.
template <class T>
struct Form {
  Filter<T> filter;
  int channels, colours;
};
// The order counts, because tests pick forms by index: 0 has one channel, 1 three, 2 four, and 3
// four of which three are filtered.
#define FORMS(type)                                                                                      \
  {{vekiFilterWiener_##type##_C1R, 1, 1}, {vekiFilterWiener_##type##_C3R, 3, 3},                         \
   {vekiFilterWiener_##type##_C4R, 4, 4}, {vekiFilterWiener_##type##_AC4R, 4, 3}}
const Form<uint8_t> forms8u[] = FORMS(8u);
const Form<int16_t> forms16s[] = FORMS(16s);
const Form<float> forms32f[] = FORMS(32f);

struct Mask {
  VekImageSize size;
  VekImagePoint anchor;
};
// The anchors lie in corners, at edges and inside, so windows reach out to different sides of a
// pixel.
const Mask masks[] = {{{2, 2}, {0, 0}}, {{3, 3}, {1, 1}},  {{5, 2}, {4, 0}},
                      {{9, 7}, {2, 6}}, {{64, 2}, {9, 1}}, {{140, 3}, {70, 1}}};

// The source has just the pixels that windows reach beyond the image. Floats are eighths, so that sums are exact.
template <class T>
kit::Picture<T> sourceFor(kit::Shape shape, int channels, const Mask& mask) {
  // A 3 x 3 mask on 10 x 10 pixels reads 12 x 12.
  shape.width += mask.size.width - 1;
  shape.height += mask.size.height - 1;
  auto src = kit::Picture<T>::random(shape, channels, 1);
  if constexpr (std::is_same_v<T, float>)
    src.forEach([](int, int, int, float& value) { value = std::round(value * 8) / 8; });
  return src;
}
template <class T>
T* firstPixel(const kit::Picture<T>& src, const Mask& mask) {
  return src.data(mask.size.width - 1 - mask.anchor.x, mask.size.height - 1 - mask.anchor.y);
}

// Runs the form on a copy of the levels that has room for just form.colours floats, and copies
// them back afterwards, so that the caller's array holds any estimates. The array must therefore
// have at least that many entries.
template <class T>
VekStatus filter(const Form<T>& form, const kit::Picture<T>& src, const kit::Picture<T>& dst, const Mask& mask,
                 float* noise) {
  int32_t size = 0;
  // The size depends on channels, not colours: AC4R asks for 4 though it passes three levels.
  vekiFilterWienerGetBufferSize(dst.shape().size(), mask.size, form.channels, &size);
  const kit::CallerMemory work(size), levels(form.colours * sizeof(float));
  std::memcpy(levels.begin(), noise, levels.size());
  const VekStatus status =
      form.filter(firstPixel(src, mask), src.stride(), dst.data(), dst.stride(), dst.shape().size(), mask.size,
                  mask.anchor, levels.as<float>(), work.begin());
  std::memcpy(noise, levels.begin(), levels.size());
  return status;
}

// The spread is the sum of squared deviations over the window, which is the variance times the
// area. It is not divided, so noise levels have to be multiplied by the area before they are
// compared with it.
struct Statistics {
  float mean, spread;
};
// Here x and y are the destination's coordinates and also the top left of the window in the
// source, since the source starts where the first window does. A 2 x 2 window of 0, 100, 100, 0
// has the sum 200 and the squares 20000, so its spread is 20000 - 40000 / 4 = 10000.
template <class T>
Statistics statistics(const kit::Picture<T>& src, int x, int y, int c, VekImageSize mask) {
  double sum = 0, squares = 0;
  for (int v = 0; v < mask.height; ++v)
    for (int u = 0; u < mask.width; ++u) {
      const double value = src(x + u, y + v, c);
      sum += value;
      squares += value * value;
    }
  const double area = mask.width * mask.height;
  const float inverseArea = 1.0f / (float)area, s = (float)sum;
  // Results are compared for equality, so it matters where rounding happens. Wider types subtract
  // in double and round once; bytes round both sums to float first and subtract there.
  if (sizeof(T) > 1) return {s * inverseArea, (float)(squares - sum * sum * (1 / area))};
  return {s * inverseArea, (float)squares - s * s * inverseArea};
}

// Gives the unit of the noise levels. Integers take the whole range of their type, whatever the
// picture holds; floats take the range found in the source, over all filtered colours together.
// The fourth channel of AC4R is left out.
template <class T>
float squaredRange(const kit::Picture<T>& src, int colours) {
  if (sizeof(T) == 1) return 255.0f * 255;
  if (sizeof(T) == 2) return 65535.0f * 65535;
  float low = INFINITY, high = -INFINITY;
  // forEach hands out values that can be written, so it runs on a copy of the const source.
  kit::Picture<T>(src).forEach([&](int, int, int c, T& value) {
    if (c < colours) low = std::min(low, (float)value), high = std::max(high, (float)value);
  });
  return (high - low) * (high - low);
}

// Rounds before it limits, and limits before it casts, as a float outside the range of an integer
// type has no defined conversion. In the default rounding mode 2.5 becomes 2, and 255.6 becomes
// 256 and then 255. Floats pass unchanged.
template <class T>
T limited(float value) {
  if constexpr (std::is_same_v<T, float>) return value;
  else return (T)std::min<float>(std::max<float>(std::nearbyint(value), std::numeric_limits<T>::min()),
                                 std::numeric_limits<T>::max());
}

template <class T>
void expectFiltered(const Form<T>& form) {
  for (const Mask& mask : masks)
    for (size_t i = 0; i < kit::shapes().size(); i += 7) {
      const kit::Shape& shape = kit::shapes()[i];
      const auto src = sourceFor<T>(shape, form.channels, mask);
      // The expected picture starts as a copy of the random destination, so a filter that writes
      // the unfiltered channel is found out.
      auto dst = kit::Picture<T>::random(shape, form.channels, 2), expected = dst;
      float noise[] = {0.05f, 0.1f, 0.08f, 0.02f};
      ASSERT_EQ(filter(form, src, dst, mask, noise), vekStatusOk);
      const float unit = squaredRange(src, form.colours);
      expected.forEach([&](int x, int y, int c, T& value) {
        if (c >= form.colours) return;
        const auto [mean, spread] = statistics(src, x, y, c, mask.size);
        // A level is a share of the squared range for one pixel, the spread a sum over the window,
        // hence the area. For bytes, a 2 x 2 mask and level 0.05 the power is 0.05 * 65025 * 4 =
        // 13005.
        const float power = noise[c] * unit * (float)mask.size.width * (float)mask.size.height;
        // Where the spread is no more than the power, the factor below becomes 0 and just the mean
        // is left. With a power of 13005 and a spread of 26010 it is one half, and the pixel goes
        // halfway to the mean.
        const float varies = std::max(spread, power);
        const int left = mask.size.width - 1 - mask.anchor.x, above = mask.size.height - 1 - mask.anchor.y;
        const T here = src(x + left, y + above, c);
        value = limited<T>(mean + (varies - power) / varies * ((float)here - mean));
      });
      ASSERT_EQ(dst, expected) << shape << ", mask " << mask.size.width << " x " << mask.size.height;
      // Levels that were given must come back as they were.
      EXPECT_EQ(noise[0], 0.05f);
    }
}

TEST(Wiener, MovesPixelsTowardsTheMeanOfTheirWindow) {
  for (const auto& form : forms8u) expectFiltered(form);
  for (const auto& form : forms16s) expectFiltered(form);
  for (const auto& form : forms32f) expectFiltered(form);
}

// One level of 0 is enough to have all of them estimated: the others go in as 0.5 and must come
// back replaced. The missing one is in the middle, at index 0, 1 or 2 for one, three or four
// colours.
template <class T>
void expectEstimate(const Form<T>& form, int width, const Mask& mask = {{3, 2}, {1, 0}}) {
  const kit::Shape shape = {width, 2, 0, kit::GuardedMemory::endsAtGuard};
  const auto src = sourceFor<T>(shape, form.channels, mask);
  const auto dst = kit::Picture<T>::random(shape, form.channels, 2);
  float noise[] = {0.5f, 0.5f, 0.5f, 0.5f};
  noise[form.colours / 2] = 0;
  ASSERT_EQ(filter(form, src, dst, mask, noise), vekStatusOk);
  for (int c = 0; c < form.colours; ++c) {
    double sum = 0;
    for (int y = 0; y < 2; ++y)
      for (int x = 0; x < width; ++x) sum += statistics(src, x, y, c, mask.size).spread;
    // The estimate is the mean variance of all windows as a share of the squared range: the sum of
    // spreads over the pixels of two rows, then over the mask's area, then over the range.
    const double expected =
        sum / (2 * width) / (mask.size.width * mask.size.height) / squaredRange(src, form.colours);
    EXPECT_NEAR(noise[c], expected, expected * 1e-5) << "channel " << c << " of " << width << " pixels";
  }
}

TEST(Wiener, EstimatesAllLevelsWhereOneIsMissing) {
  for (const int width : {1, 7, 46, 33003}) {
    for (const auto& form : forms8u) expectEstimate(form, width);
    for (const auto& form : forms16s) expectEstimate(form, width);
    for (const auto& form : forms32f) expectEstimate(form, width);
  }
}

// Here all sums are exact, and what is rounded shows: the mean of each row, where there is one channel.
TEST(Wiener, RoundsMeansOfRows) {
  // An area of 4 is a power of two, so dividing by it rounds nothing and cannot hide the rounding
  // of the rows.
  const Mask mask = {{2, 2}, {0, 0}};
  const kit::Shape shape = {7, 5, 0, kit::GuardedMemory::endsAtGuard};
  for (const auto& form : forms8u) {
    const auto src = sourceFor<uint8_t>(shape, form.channels, mask);
    const auto dst = kit::Picture<uint8_t>::random(shape, form.channels, 2);
    float noise[4] = {};
    ASSERT_EQ(filter(form, src, dst, mask, noise), vekStatusOk);
    for (int c = 0; c < form.colours; ++c) {
      double mean = 0;
      for (int y = 0; y < shape.height; ++y) {
        double sum = 0;
        for (int x = 0; x < shape.width; ++x) sum += statistics(src, x, y, c, mask.size).spread;
        // With one channel the mean of each row is rounded to float before it is added. With more
        // it stays in double and is multiplied by the reciprocal of the width, which may differ
        // from a division in the last bit.
        mean += form.channels == 1 ? (float)(sum / shape.width) : sum * (1.0 / shape.width);
      }
      // The factors are multiplied in this order because equality allows no slack: 0.25f divides
      // by the area, 65025 is 255 squared.
      EXPECT_EQ(noise[c], 0.25f * (1 / 65025.0f) * (float)(mean / shape.height)) << c << " of " << form.channels;
    }
  }
}

// In rows of one channel, which are added as floats, the order shows: in blocks, and what is left of the last.
TEST(Wiener, AddsWideRowsInTheirOrder) {
  const Mask mask = {{2, 2}, {0, 0}};
  // Both levels are close to 0.0627. They are written in hexadecimal to fix every bit, as another
  // order of adding may change just the last few.
  const struct { int width; float noise; } cases[] = {{33003, 0x1.00b62ep-4f}, {65541, 0x1.00fbe6p-4f}};
  for (const auto& c : cases) {
    const kit::Shape shape = {c.width, 1, 0, kit::GuardedMemory::endsAtGuard};
    const auto src = sourceFor<uint8_t>(shape, 1, mask);
    const auto dst = kit::Picture<uint8_t>(shape, 1);
    float noise = 0;
    ASSERT_EQ(filter(forms8u[0], src, dst, mask, &noise), vekStatusOk);
    EXPECT_EQ(noise, c.noise) << c.width;
  }
}

// All windows of a chessboard vary as much as the estimate says: nothing is left but their mean.
TEST(Wiener, FiltersWithItsEstimate) {
  const Mask mask = {{2, 2}, {0, 0}};
  const kit::Shape shape = {20, 5, 0, kit::GuardedMemory::endsAtGuard};
  auto src = sourceFor<uint8_t>(shape, 1, mask), dst = kit::Picture<uint8_t>(shape, 1), expected = dst;
  // Each 2 x 2 window holds two pixels of 0 and two of 100, which gives the mean 50 and the
  // variance 2500. The estimate equals this variance everywhere, so no pixel keeps any of its
  // deviation.
  src.forEach([](int x, int y, int, uint8_t& value) { value = (x + y) % 2 * 100; });
  expected.forEach([](int, int, int, uint8_t& value) { value = 50; });
  float noise = 0;
  ASSERT_EQ(filter(forms8u[0], src, dst, mask, &noise), vekStatusOk);
  EXPECT_EQ(dst, expected);
  EXPECT_FLOAT_EQ(noise, 2500 / 65025.0f);
}

// Grain before a ground of this brightness.
template <class T>
kit::Picture<T> grain(const kit::Shape& shape, int channels, const Mask& mask, float base, float contrast) {
  auto src = sourceFor<T>(shape, channels, mask);
  const auto noise = kit::Picture<uint8_t>::random(src.shape(), channels, 5);
  src.forEach([&](int x, int y, int c, T& value) {
    // The grain runs from 0 to 63, and a step of 100 right of column 20 adds an edge with much
    // more variance. With a base of 30000 the largest value is 30163, which still fits 16 signed
    // bits.
    value = (T)(base + contrast * (float)(noise(x, y, c) % 64 + (x > 20 ? 100 : 0)));
  });
  return src;
}

TEST(Wiener, BrightPicturesComeOutAsDarkOnesDo) {
  const Mask mask = {{5, 5}, {2, 2}};
  const kit::Shape shape = {40, 9, 0, kit::GuardedMemory::endsAtGuard};
  // Filters the same grain on a base of 0 and on a high one, and expects results that differ by
  // the base alone. Variance does not depend on the base, but the sums of squares do, and a small
  // difference of large sums loses digits.
  const auto expectSame = [&]<class T>(const Form<T>& form, float base, float level, float tolerance) {
    const auto dark = grain<T>(shape, form.channels, mask, 0, 1);
    const auto bright = grain<T>(shape, form.channels, mask, base, 1);
    kit::Picture<T> dstOfDark(shape, form.channels), dst = dstOfDark;
    float noise[] = {level, level, level, level}, noiseOfDark[] = {level, level, level, level};
    ASSERT_EQ(filter(form, dark, dstOfDark, mask, noiseOfDark), vekStatusOk);
    ASSERT_EQ(filter(form, bright, dst, mask, noise), vekStatusOk);
    dst.forEach([&](int x, int y, int c, T& value) {
      // The fourth channel of AC4R is not written, so it has no base to take off.
      if (c < form.colours) {
        ASSERT_NEAR(value - base, dstOfDark(x, y, c), tolerance) << x << ", " << y;
      }
    });
    EXPECT_NEAR(noise[0], noiseOfDark[0], noiseOfDark[0] * 1e-3f);
  };
  // A level of 0 tries the estimate. The other, 2e-7 of the squared 16-bit range, is a variance of
  // about 859, above the 341 or so of the grain and below that of windows centred on the step.
  for (const float level : {0.0f, 2e-7f})
    for (const auto& form : forms16s) expectSame(form, 30000, level, 1);
  // Near 30000 neighbouring floats are about 0.002 apart, so the tolerance is some ten steps. The
  // level is larger here because floats are measured by the picture's own range, at most 163.
  for (const float level : {0.0f, 0.01f})
    for (const auto& form : forms32f) expectSame(form, 30000, level, 0.02f);
}

TEST(Wiener, PicturesInAnyUnitsAreFilteredAlike) {
  const Mask mask = {{3, 3}, {1, 1}};
  const kit::Shape shape = {40, 9, 0, kit::GuardedMemory::endsAtGuard};
  // Powers of two change just the exponent, so the results must match bit for bit. In float the
  // squares would vanish at 2^-90, and at 2^56 nine squares of 163 units would pass the largest
  // value.
  for (const float unit : {0x1p-90f, 0x1p-30f, 0x1p56f})
    for (const float level : {0.0f, 0.01f}) {
      auto dst = kit::Picture<float>(shape, 1), expected = dst;
      float noise = level, expectedNoise = level;
      ASSERT_EQ(filter(forms32f[0], grain<float>(shape, 1, mask, 0, 1), expected, mask, &expectedNoise), vekStatusOk);
      ASSERT_EQ(filter(forms32f[0], grain<float>(shape, 1, mask, 0, unit), dst, mask, &noise), vekStatusOk);
      expected.forEach([=](int, int, int, float& value) { value *= unit; });
      EXPECT_EQ(dst, expected) << unit;
      EXPECT_EQ(noise, expectedNoise) << unit;
    }
}

TEST(Wiener, AFlatAlphaIsCopiedAndTheColoursAreFiltered) {
  const Mask mask = {{11, 11}, {5, 5}};
  const kit::Shape shape = {40, 9, 0, kit::GuardedMemory::endsAtGuard};
  const auto expectFilteredColours = [&]<class T>(const Form<T>(&forms)[4]) {
    auto src = grain<T>(shape, 4, mask, 0, 1);
    // The cast makes this 0 for integers and 0.7 for floats. Both lie within the grain's limits of
    // 0 and 163.
    src.forEach([](int, int, int c, T& value) { if (c == 3) value = (T)0.7f; });
    kit::Picture<T> dst(shape, 4), expected = dst;
    // The three-colour form leaves the fourth channel alone, so the flat value is put there
    // beforehand. The four-channel form has to produce it by itself.
    expected.forEach([](int, int, int, T& value) { value = (T)0.7f; });
    float noise[4] = {}, noiseOfColours[3] = {};
    ASSERT_EQ(filter(forms[3], src, expected, mask, noiseOfColours), vekStatusOk);
    ASSERT_EQ(filter(forms[2], src, dst, mask, noise), vekStatusOk);
    EXPECT_EQ(dst, expected);
    // Both name the same pixel, as the window reaches 5 to the left and above. If they were equal,
    // the colours might have been copied and not filtered.
    EXPECT_NE(dst(9, 4), src(14, 9));
    EXPECT_EQ(noise[3], 0);
  };
  expectFilteredColours(forms8u);
  expectFilteredColours(forms16s);
  expectFilteredColours(forms32f);
}

TEST(Wiener, FlatImagesStayAsTheyAre) {
  const Mask mask = {{3, 3}, {1, 1}};
  const kit::Shape shape = {13, 4, 0, kit::GuardedMemory::endsAtGuard};
  for (const float level : {0.0f, 0.1f}) {
    auto src = sourceFor<float>(shape, 3, mask), dst = kit::Picture<float>(shape, 3), expected = dst;
    // A flat float picture has range, spread and power 0, where the model's formula would be 0 /
    // 0. Also 0.1 has no exact binary form, so a mean of nine may miss it by a bit, yet the input
    // must come back exactly.
    src.forEach([](int, int, int, float& value) { value = 0.1f; });
    expected.forEach([](int, int, int, float& value) { value = 0.1f; });
    float noise[] = {level, level, level};
    ASSERT_EQ(filter(forms32f[1], src, dst, mask, noise), vekStatusOk);
    EXPECT_EQ(dst, expected);
    // Level 0 is estimated as 0 again, and 0.1 stays as given.
    EXPECT_EQ(noise[2], level);
  }
}

// Large windows, whose sums of squares pass 32 bits.
TEST(Wiener, LargeWindows) {
  // The window has 75000 pixels. Even the fourth channel's 246 gives squares of about 4.54e9 in
  // sum, above 2^32, which is about 4.29e9.
  const Mask mask = {{300, 250}, {299, 249}};
  const kit::Shape shape = {5, 3, 0, kit::GuardedMemory::endsAtGuard};
  for (const auto& form : forms8u) {
    auto src = sourceFor<uint8_t>(shape, form.channels, mask);
    auto dst = kit::Picture<uint8_t>(shape, form.channels), expected = dst;
    src.forEach([](int, int, int c, uint8_t& value) { value = (uint8_t)(255 - 3 * c); });
    expected.forEach([&](int, int, int c, uint8_t& value) { if (c < form.colours) value = (uint8_t)(255 - 3 * c); });
    float noise[] = {0.01f, 0.01f, 0.01f, 0.01f};
    ASSERT_EQ(filter(form, src, dst, mask, noise), vekStatusOk);
    EXPECT_EQ(dst, expected);
    expectEstimate(form, 3, mask);
  }
}

TEST(Wiener, PixelsWithoutAValueSpoilNoOthers) {
  const kit::MaskedExceptions masked;
  const Mask mask = {{3, 3}, {1, 1}};
  const kit::Shape shape = {40, 9, 0, kit::GuardedMemory::endsAtGuard};
  for (const auto& form : forms32f)
    for (const float mark : {NAN, -std::numeric_limits<float>::max(), 1e20f}) {
      auto src = sourceFor<float>(shape, form.channels, mask);
      kit::Picture<float> dst(shape, form.channels), expected = dst;
      float noise[] = {0.01f, 0.01f, 0.01f, 0.01f};
      // The first run has 0 in the marked place and shows what the other pixels should be. They
      // must not change with the mark, though it would stretch the range that float noise is
      // measured by.
      src.set(8, 3, 0, 0);
      ASSERT_EQ(filter(form, src, expected, mask, noise), vekStatusOk);
      src.set(8, 3, 0, mark);
      ASSERT_EQ(filter(form, src, dst, mask, noise), vekStatusOk);
      expected.forEach([&](int x, int y, int c, float& value) {
        // The window of (x, y) covers source columns x to x + 2 and rows y to y + 2, so the mark
        // at (8, 3) is in those of x 6 to 8 and y 1 to 3. NaN makes these NaN; a huge value leaves
        // them as in the source.
        if (c > 0 || x < 6 || x > 8 || y < 1 || y > 3) EXPECT_EQ(dst(x, y, c), value) << x << ", " << y;
        else if (std::isnan(mark)) EXPECT_TRUE(std::isnan(dst(x, y))) << x << ", " << y;
        else EXPECT_EQ(dst(x, y), src(x + 1, y + 1)) << x << ", " << y;
      });
    }
}

TEST(Wiener, EstimatesTheNoiseWhereThereArePixels) {
  const kit::MaskedExceptions masked;
  const Mask mask = {{3, 3}, {1, 1}};
  const kit::Shape shape = {200, 20, 0, kit::GuardedMemory::endsAtGuard};
  for (const auto& form : forms32f) {
    auto src = grain<float>(shape, form.channels, mask, 0, 1);
    const kit::Picture<float> dst(shape, form.channels);
    float expected[4] = {}, noise[4] = {};
    ASSERT_EQ(filter(form, src, dst, mask, expected), vekStatusOk);
    src.forEach([](int x, int, int, float& value) { if (x > 100) value = -1e20f; });
    ASSERT_EQ(filter(form, src, dst, mask, noise), vekStatusOk);
    // The step at column 20 weighs more among the hundred or so columns left than among all 200,
    // so the estimates agree just roughly.
    for (int c = 0; c < form.colours; ++c) EXPECT_NEAR(noise[c] / expected[c], 1, 0.3);
  }
}

TEST(Wiener, BufferSizes) {
  int32_t size = 7;
  const auto query = [&](VekImageSize roi, VekImageSize mask, int channels) {
    return vekiFilterWienerGetBufferSize(roi, mask, channels, &size);
  };
  // Each of the first calls has several faults, and the status shows which is looked for first:
  // the null pointer, then the size, the channel count and the mask.
  EXPECT_EQ(vekiFilterWienerGetBufferSize({0, 1}, {1, 1}, 2, nullptr), vekStatusNullPointer);
  EXPECT_EQ(query({0, 1}, {1, 1}, 2), vekStatusInvalidSize);
  EXPECT_EQ(query({1, 1}, {1, 3}, 2), vekStatusUnsupportedChannelCount);
  EXPECT_EQ(query({1, 1}, {3, 1}, 1), vekStatusInvalidMask);
  EXPECT_EQ(query({1 << 27, 1}, {2, 2}, 1), vekStatusInvalidSize);
  // None of the refused calls may write the size.
  EXPECT_EQ(size, 7);
  const struct { VekImageSize roi, mask; int channels, size; } sizes[] = {
      {{10, 10}, {3, 3}, 1, 271},     {{10, 10}, {3, 3}, 3, 591},     {{10, 10}, {3, 3}, 4, 719},
      {{640, 480}, {5, 5}, 1, 10383}, {{640, 480}, {5, 5}, 3, 30799}, {{640, 480}, {5, 5}, 4, 41039}};
  for (const auto& s : sizes) {
    EXPECT_EQ(query(s.roi, s.mask, s.channels), vekStatusOk);
    EXPECT_EQ(size, s.size);
  }
}

TEST(Wiener, RefusesInOrder) {
  const kit::MaskedExceptions masked;
  // Three rows of three pixels with three channels: 9 bytes a row, just enough for one pixel under
  // a 3 x 3 mask. With anchor (2, 2) its window starts at src itself.
  const uint8_t src[27] = {};
  uint8_t dst[3] = {7, 7, 7}, work[200];
  const auto run = [&](VekImageSize roi, VekImageSize mask, VekImagePoint anchor, int stride, float level,
                       uint8_t* buffer) {
    float noise[] = {0.1f, 0.1f, level};
    const VekStatus status = vekiFilterWiener_8u_C3R(src, 9, dst, stride, roi, mask, anchor, noise, buffer);
    // Levels must not be changed, whatever the status. NaN equals nothing, itself included, so the
    // second half lets it through.
    EXPECT_TRUE(noise[2] == level || level != level);
    return status;
  };
  // From call to call the fault reported last is mended while later ones remain, down to the step
  // of 0, which pins the order of the checks.
  EXPECT_EQ(run({0, 1}, {1, 1}, {3, 0}, 0, 1, nullptr), vekStatusNullPointer);
  EXPECT_EQ(run({0, 1}, {1, 1}, {3, 0}, 0, 1, work), vekStatusInvalidSize);
  EXPECT_EQ(run({1, 1}, {5, 1}, {5, 0}, 0, 1, work), vekStatusInvalidMask);
  EXPECT_EQ(run({1, 1}, {3, 3}, {3, 0}, 0, 1, work), vekStatusAnchorOutsideMask);
  EXPECT_EQ(run({1, 1}, {3, 3}, {0, 3}, 0, 1, work), vekStatusAnchorOutsideMask);
  EXPECT_EQ(run({1, 1}, {3, 3}, {0, -1}, 0, 1, work), vekStatusAnchorOutsideMask);
  EXPECT_EQ(run({1, 1}, {3, 3}, {2, 2}, 0, 1, work), vekStatusInvalidStep);
  // A level of 1 is already too high. The first two channels have valid levels, so the third must
  // be looked at too.
  for (const float level : {1.0f, -0.1f, NAN})
    EXPECT_EQ(run({1, 1}, {3, 3}, {2, 2}, 3, level, work), vekStatusBadNoiseLevel);
  EXPECT_EQ(run({1, 1}, {3, 3}, {2, 2}, 3, 0.1f, reinterpret_cast<uint8_t*>(UINTPTR_MAX)), vekStatusBadWorkBuffer);
  // After all refusals the destination is untouched; only then comes the call that succeeds.
  for (const uint8_t value : dst) EXPECT_EQ(value, 7);
  EXPECT_EQ(run({1, 1}, {3, 3}, {2, 2}, 3, 0.1f, work), vekStatusOk);
}

}  // namespace
