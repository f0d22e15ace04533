/*
 * Checks box filters with borders, for four element types in four layouts each, against means
 * worked out pixel by pixel. Tables pair each function with its rule for rounding, and
 * expectFilters hands the filter, a shape, a mask and a mode on to the model in expectMean. Tests
 * of large images, of rounding modes and of infinities build their own pixels instead, as they
 * need particular sums or neighbours. Work buffers come from workSize, asked with the same roi and
 * mask as the run, except in two tests whose tiny images get a fixed 4096 bytes. The remaining
 * tests pin down which status wins when several arguments are wrong, and the exact buffer sizes.
 */
#include <cmath>

#include "kit/arithmetic.h"
#include "kit/border_filter.h"
#include "vek/filter.h"

namespace {

using kit::GuardedMemory;

// --- The sixteen functions and what sets them apart -------------------------------------------------------------

template <class T>
struct BoxFilter : kit::BorderFilter<T> {
  // The model also compares this pointer with halvesUpFromMinimum to learn whether it must shift
  // the sum, so that function can't be wrapped in another one here.
  float (*round)(float);  // a mean to the nearest whole number
};

// Holds for means from 0 up only, as trunc goes towards zero: 2.5 gives 3, but -2.7 would give -2.
// That is enough for the unsigned types it is paired with.
float halvesUp(float mean) { return std::trunc(mean + 0.5f); }
float halvesAway(float mean) { return std::trunc(mean + std::copysign(0.5f, mean)); }
// Expects a mean that was raised by 32768 and lowers it again after rounding. Halves thus go up
// below zero as well: -3.5 comes in as 32764.5, is cut to 32765 and leaves as -3.
float halvesUpFromMinimum(float mean) { return std::trunc(mean + 0.5f) - 32768; }
// Fills the place in the tables only: the model compares floats within a tolerance and does not
// call it.
float asIs(float mean) { return mean; }

// Places 0 to 3 are C1, C3, C4 and AC4 in each of the four tables, and tests pick filters by
// place, so the order must stay. The rule is part of what is tested: a mean of 2.5 becomes 3 in C1
// and C3 but 2 in the others, where std::rint takes halves to the even number unless another
// rounding mode is set.
const BoxFilter<uint8_t> filters8u[] = {{{vekiFilterBoxBorder_8u_C1R, 1, 1}, halvesUp},
                                        {{vekiFilterBoxBorder_8u_C3R, 3, 3}, halvesUp},
                                        {{vekiFilterBoxBorder_8u_C4R, 4, 4}, std::rint},
                                        {{vekiFilterBoxBorder_8u_AC4R, 4, 3}, std::rint}};
const BoxFilter<uint16_t> filters16u[] = {{{vekiFilterBoxBorder_16u_C1R, 1, 1}, std::rint},
                                          {{vekiFilterBoxBorder_16u_C3R, 3, 3}, halvesUp},
                                          {{vekiFilterBoxBorder_16u_C4R, 4, 4}, halvesUp},
                                          {{vekiFilterBoxBorder_16u_AC4R, 4, 3}, halvesUp}};
const BoxFilter<int16_t> filters16s[] = {{{vekiFilterBoxBorder_16s_C1R, 1, 1}, std::rint},
                                         {{vekiFilterBoxBorder_16s_C3R, 3, 3}, halvesAway},
                                         {{vekiFilterBoxBorder_16s_C4R, 4, 4}, halvesUpFromMinimum},
                                         {{vekiFilterBoxBorder_16s_AC4R, 4, 3}, halvesUpFromMinimum}};
const BoxFilter<float> filters32f[] = {{{vekiFilterBoxBorder_32f_C1R, 1, 1}, asIs},
                                       {{vekiFilterBoxBorder_32f_C3R, 3, 3}, asIs},
                                       {{vekiFilterBoxBorder_32f_C4R, 4, 4}, asIs},
                                       {{vekiFilterBoxBorder_32f_AC4R, 4, 3}, asIs}};

// The tables differ in T, so f is called with four different types and has to be a generic lambda
// or a template.
template <class F>
void forEachFilter(F f) {
  for (const auto& filter : filters8u) f(filter);
  for (const auto& filter : filters16u) f(filter);
  for (const auto& filter : filters16s) f(filter);
  for (const auto& filter : filters32f) f(filter);
}

// Reports a refusal with EXPECT_EQ, because ASSERT_EQ returns without a value and can't stand in a
// function that gives one.
template <class T>
int32_t workSize(const BoxFilter<T>& filter, VekImageSize roi, VekImageSize mask) {
  int32_t size = 0;
  EXPECT_EQ(vekiFilterBoxBorderGetBufferSize(roi, mask, filter.element, filter.channels, &size), vekStatusOk);
  return size;
}

// --- The model --------------------------------------------------------------------------------------------------

template <class T>
void expectMean(const BoxFilter<T>& filter, const kit::BorderedPicture<T>& src, VekImageSize mask, int x, int y, int c,
                T result) {
  // Whole numbers add up without loss in a double, also under the largest masks here, so any
  // rounding in the model comes from the two steps to float further down.
  double sum = 0, largest = 0;
  // An even mask lies one pixel further down and to the right: a height of 4 covers y - 1 to y +
  // 2.
  for (int i = y - (mask.height - 1) / 2; i <= y + mask.height / 2; ++i)
    for (int j = x - (mask.width - 1) / 2; j <= x + mask.width / 2; ++j) {
      sum += src(j, i, c);
      largest = std::max(largest, std::abs((double)src(j, i, c)));
    }
  const int area = mask.width * mask.height;
  if constexpr (std::is_same_v<T, float>) {
    // The step between floats is taken at the largest pixel under the mask and not at the mean,
    // because large pixels of opposite sign can cancel and leave their rounding errors in a small
    // mean. For a largest pixel of 1 the tolerance is about 2.4e-7.
    const double ulp = std::nextafter((float)largest, INFINITY) - (float)largest;
    ASSERT_NEAR(result, sum / area, 2 * ulp);
  } else {
    // Raises each pixel by 32768, so that the mean runs from 0 to 65535 and cutting off its
    // fraction rounds down. The rounding function takes the shift back.
    if (filter.round == halvesUpFromMinimum) sum += 32768.0 * area;
    // A product with the rounded reciprocal, not a division, since the two can fall on different
    // sides of a half. 25 over 10 pixels is 25 * 0.1f, which rounds to 2.5f, and then the filter's
    // rule for halves decides. The volatile variables make each step end in a stored float,
    // without any wider precision in between.
    const volatile float scale = 1.0f / area, mean = (float)sum * scale;
    ASSERT_EQ(result, (T)filter.round(mean)) << "sum " << sum;
  }
}

template <class T>
void expectFilters(const BoxFilter<T>& filter, const kit::Shape& shape, VekImageSize mask, VekBorderMode mode) {
  kit::expectFiltered(filter, shape, mask, kit::reachOf(mask), mode, workSize(filter, shape.size(), mask),
                      [&](const kit::BorderedPicture<T>& src, int x, int y, int c, T result) {
                        expectMean(filter, src, mask, x, y, c, result);
                      });
}

TEST(FilterBoxBorder, AveragesInTheWorkBufferItAskedFor) {
  int i = 0;
  // The mode follows from i, which must be stepped before the call. i = 4 gives 0x41 and i = 5
  // gives 0x50: the upper digit tells which sides are read from memory, the lower one is the kind
  // of border, here 0 or 1.
  const auto nextMode = [&] { return (VekBorderMode)(i % 16 * 0x10 + i % 3 % 2); };
  for (int width : {1, 2, 3, 6, 15})
    for (int height : {1, 2, 3, 9})
      for (int maskWidth : {1, 2, 3, 4, 5, 6, 7, 12})
        for (int maskHeight : {1, 2, 3, 4, 5, 8})
          forEachFilter([&](const auto& filter) {
            const auto edge = ++i % 2 ? GuardedMemory::endsAtGuard : GuardedMemory::beginsAtGuard;
            expectFilters(filter, {width, height, 0, edge}, {maskWidth, maskHeight}, nextMode());
          });
}

TEST(FilterBoxBorder, AveragesEveryWidth) {
  const VekImageSize masks[] = {{3, 3}, {5, 5}, {7, 4}, {4, 1}, {11, 2}};
  // Each shape steps i 16 times, once for each filter, and 16 % 5 is 1. A filter therefore gets
  // the next mask with the next shape, and has met all five after five shapes.
  int i = 0;
  for (const kit::Shape& shape : kit::shapes())
    forEachFilter([&](const auto& filter) { expectFilters(filter, shape, masks[++i % 5], vekBorderReplicate); });
}

TEST(FilterBoxBorder, SumsLargeMasksExactly) {
  forEachFilter([]<class T>(const BoxFilter<T>& filter) {
    for (const VekImageSize mask : {VekImageSize{17, 17}, {40, 90}, {200, 200}, {260, 130}, {1, 1000}, {1000, 1}})
      expectFilters(filter, {4, 2, 0, GuardedMemory::endsAtGuard}, mask, vekBorderReplicate);
    // Only the 16-bit types go on. With the largest unsigned pixel, 65535, a mask of 33000 pixels
    // sums to 2162655000, more than 2 to the power of 31, and one of 66000 to 4325310000, more
    // than 2 to the power of 32.
    if (sizeof(T) != 2) return;
    // Sums that need all of 32 bits, and such that need more.
    for (const VekImageSize mask : {VekImageSize{1, 33000}, {2, 16500}, {3, 11000}, {4, 8200}, {5, 6600}, {33000, 1},
                                    {1, 66000}, {66001, 1}, {33000, 2}, {22000, 3}, {260, 260}})
      expectFilters(filter, {1, mask.width == 260 ? 2 : 1, 0, GuardedMemory::endsAtGuard}, mask, vekBorderReplicate);
  });
  // A sum of bytes beyond 2 to the power of 31.
  uint8_t pixel = 255;
  // The mask covers 8448000 copies of the one pixel, whose sum is 255 * 8448000 = 2154240000,
  // while a signed 32-bit number ends at 2147483647.
  const VekImageSize roi = {1, 1}, mask = {128, 66000};
  const kit::CallerMemory work(workSize(filters8u[0], roi, mask));
  vekiFilterBoxBorder_8u_C1R(&pixel, 1, &pixel, 1, roi, mask, vekBorderReplicate, nullptr, work.begin());
  EXPECT_EQ(pixel, 255);
}

// Large images are summed in pieces, which must not show: here sums of floats depend on their order.
template <class T>
void expectRowsOfSmallImage(const BoxFilter<T>& filter, VekImageSize mask) {
  // The stride is in bytes, the row length in elements. The large image takes as many whole rows
  // as fit into 11 MiB: 7679 for bytes of one channel, whose rows are 1502 bytes long.
  const int width = 1502, top = 12, rowLength = width * filter.channels, stride = rowLength * (int)sizeof(T);
  const VekImageSize large = {width, (11 << 20) / stride}, small = {width, top};
  const auto random = kit::Picture<T>::random({width, 2 * top, 0, GuardedMemory::endsAtGuard}, filter.channels, 1);
  std::vector<T> src(rowLength * large.height), dst(src.size()), expected(rowLength * top);
  // Rows 0 to 23 get random pixels and the rest stay 0. Only the first 12 results are compared, so
  // the mask must reach at most 12 rows further down to see random pixels alone. The copy needs
  // the picture's gap of 0, as the rows in src follow each other directly.
  std::copy_n(random.data(), 2 * rowLength * top, src.data());
  // Floats near 1e15 are 67108864 apart. A small pixel added between 1e15 and -1e15 is lost, one
  // added after the two have cancelled is kept, so another order of summing changes the mean.
  if constexpr (std::is_floating_point_v<T>)
    for (size_t i = 0; i + 5 <= src.size(); i += 5) src[i] = 1e15f, src[i + 1] = -1e15f;

  const auto run = [&](VekImageSize roi, std::vector<T>& to, VekBorderMode mode) {
    const kit::CallerMemory work(workSize(filter, roi, mask));
    filter.run(src.data(), stride, to.data(), stride, roi, mask, mode, nullptr, work.begin());
  };
  run(large, dst, vekBorderReplicate);
  // The small image is the top of the large one in the same memory. With its lower border read
  // from there it sees the very pixels that the large image has below row 11, so the means must
  // agree bit for bit.
  run(small, expected, vekBorderReplicate | vekBorderBottomFromMemory);
  EXPECT_TRUE(std::equal(expected.begin(), expected.end(), dst.begin()))
      << filter.channels << " channels of " << sizeof(T) << " bytes";
}

TEST(FilterBoxBorder, GivesRowsOfLargeImagesTheSameMeans) {
  expectRowsOfSmallImage(filters8u[0], {15, 6});
  expectRowsOfSmallImage(filters16s[2], {8, 1});
  expectRowsOfSmallImage(filters32f[0], {15, 1});
  expectRowsOfSmallImage(filters32f[1], {5, 3});
  expectRowsOfSmallImage(filters32f[2], {15, 6});
}

// In a row whose pixels are x / n, the sums under a mask of n pixels are 0, 1, 2, ... up to 255 n.
void expectEverySumRounded(const BoxFilter<uint8_t>& filter, int n) {
  // For n = 3 the pixels are 0, 0, 0, 1, 1, 1, 2 and so on. A mask that starts at pixel 0 sums to
  // 0, at pixel 1 to 1, at pixel 2 to 2: each step drops one pixel and takes in one that is larger
  // by 1. The last mask covers n pixels of 255.
  const VekImageSize roi = {255 * n + 1, 1}, mask = {n, 1};
  std::vector<uint8_t> src((roi.width + n) * filter.channels), dst(src.size());
  for (size_t i = 0; i < src.size(); ++i) src[i] = (uint8_t)(i / filter.channels / n);
  const kit::CallerMemory work(workSize(filter, roi, mask));
  // Starts (n - 1) / 2 pixels into the row, so that the mask of the first result begins at pixel 0
  // and result x belongs to the sum x. With a single row, a stride of 1 will do.
  filter.run(src.data() + (n - 1) / 2 * filter.channels, 1, dst.data(), 1, roi, mask, vekBorderFromMemory, nullptr,
             work.begin());
  int wrong = 0;
  for (int sum = 0; sum < roi.width; ++sum) {
    // Being volatile, both are computed at run time, under the rounding mode that the calling test
    // has set.
    const volatile float scale = 1.0f / n, mean = sum * scale;
    // When rounding upwards, 765 times 1/3 comes out just above 255 and std::rint makes 256 of it,
    // so the model has to stop at 255. Only the first channel is looked at.
    wrong += dst[sum * filter.channels] != std::min(filter.round(mean), 255.0f);
  }
  EXPECT_EQ(wrong, 0) << n << " pixels, " << filter.channels << " channels";
}

TEST(FilterBoxBorder, RoundsEverySumOfBytes) {
  // One filter for each of the two rules that the table of bytes has, halves up and std::rint.
  for (const auto& filter : {filters8u[0], filters8u[2]}) {
    // Takes n from 2 to 17 one by one, then 19, 23, 27 and on in steps of 4 up to 255.
    for (int n = 2; n <= 258; n += n < 17 ? 1 : n % 4 + 1) expectEverySumRounded(filter, n);
    for (const unsigned rounding : {_MM_ROUND_TOWARD_ZERO, _MM_ROUND_UP}) {
      // Stays in scope around both filter and model, as the products of the model must round in
      // the same direction.
      const kit::Arithmetic set(rounding);
      for (int n = 2; n < 17; ++n) expectEverySumRounded(filter, n);
    }
  }
}

// Whatever rounding a caller has set, one channel of 16 bits is multiplied by the floats nearest to 1/9, which lies
// above it, and to 1/25, which lies below. The other neighbours of these would darken or brighten flat images.
TEST(FilterBoxBorder, LeavesFlatImagesWhereFractionsAreTheNearest) {
  const auto expectFlat = []<class T>(const BoxFilter<T>& filter, int side, unsigned rounding) {
    const kit::Arithmetic set(rounding);
    T image[40], result[40] = {};
    // For a side of 3 the sum is 16200. Times the float just below 1/9 it is 1799.9999, which
    // becomes 1799 when rounding down. For a side of 5 the sum is 45000, and the float just above
    // 1/25 would end at 1801 when rounding up.
    std::fill_n(image, 40, T(1800));
    const kit::CallerMemory work(workSize(filter, {40, 1}, {side, side}));
    filter.run(image, sizeof(image), result, sizeof(result), {40, 1}, {side, side}, vekBorderReplicate, nullptr,
               work.begin());
    EXPECT_TRUE(std::equal(image, image + 40, result)) << side << ": " << result[0];
  };
  for (const unsigned rounding : {_MM_ROUND_DOWN, _MM_ROUND_TOWARD_ZERO}) {
    expectFlat(filters16u[0], 3, rounding);
    expectFlat(filters16s[0], 3, rounding);
  }
  expectFlat(filters16u[0], 5, _MM_ROUND_UP);
  expectFlat(filters16s[0], 5, _MM_ROUND_UP);
}

// The first channel has an infinity, the last one a large value.
TEST(FilterBoxBorder, KeepsWhatIsNotUnderTheMaskOutOfAMean) {
  for (const auto& filter : filters32f)
    for (const VekImageSize mask : {VekImageSize{3, 3}, {5, 2}, {1, 7}, {8, 1}, {11, 10}}) {
      const kit::Shape shape = {40, 30, 0, GuardedMemory::endsAtGuard};
      const int last = filter.colours - 1;
      kit::Picture<float> src(shape, filter.channels), dst = src;
      src.forEach([](int, int, int, float& value) { value = 0.1f; });
      // In C1 the first channel is also the last. The infinity is set second and so replaces the
      // large value there.
      src.set(20, 15, last, 3e38f);
      src.set(20, 15, 0, INFINITY);
      const kit::CallerMemory work(workSize(filter, shape.size(), mask));
      filter.run(src.data(), src.stride(), dst.data(), dst.stride(), shape.size(), mask, vekBorderReplicate, nullptr,
                 work.begin());
      // Pixels off the mask must be exactly 0.1f again. A sum that is carried along the row,
      // adding and later subtracting pixels, would be left with infinity minus infinity, or with
      // what 3e38 swallowed. Under the mask, the largest area of 110 pixels still gives 3e38 /
      // 110, about 2.7e36, which is above the limit of 1e36.
      dst.forEach([&](int x, int y, int c, float& mean) {
        if (c > last) return;
        const int left = x - (mask.width - 1) / 2, top = y - (mask.height - 1) / 2;
        const bool under = left <= 20 && 20 < left + mask.width && top <= 15 && 15 < top + mask.height;
        if (under && (c == 0 || c == last)) EXPECT_GT(mean, 1e36f) << x << ", " << y;
        else EXPECT_EQ(mean, 0.1f) << x << ", " << y;
      });
    }
}

TEST(FilterBoxBorder, ChecksPointersStridesSizesMaskAndBorderInThisOrder) {
  forEachFilter([]<class T>(const BoxFilter<T>& filter) {
    T image[64] = {};
    uint8_t work[4096];
    const auto run = [&](const T* src, int srcStride, int dstStride, VekImageSize roi, VekImageSize mask,
                         VekBorderMode mode, const T* value) {
      return filter.run(src, srcStride, image, dstStride, roi, mask, mode, value, work);
    };
    // Later arguments are wrong as well, so the status tells which check comes first. The calls
    // further down put one argument after another right.
    EXPECT_EQ(run(nullptr, 0, 0, {0, 0}, {0, 0}, 0, nullptr), vekStatusNullPointer);
    EXPECT_EQ(filter.run(image, 1, nullptr, 1, {1, 1}, {1, 1}, 1, image, work), vekStatusNullPointer);
    EXPECT_EQ(filter.run(image, 1, image, 1, {1, 1}, {1, 1}, 1, image, nullptr), vekStatusNullPointer);
    EXPECT_EQ(run(image, 0, 1, {0, 0}, {0, 0}, 0, nullptr), vekStatusInvalidStep);
    EXPECT_EQ(run(image, 1, -1, {0, 0}, {0, 0}, 0, nullptr), vekStatusInvalidStep);
    EXPECT_EQ(run(image, 1, 1, {1, 0}, {0, 0}, 0, nullptr), vekStatusInvalidSize);
    EXPECT_EQ(run(image, 1, 1, {1, 1}, {0, 1}, 0, nullptr), vekStatusInvalidMask);
    // Kind 0 needs a value even if the bits 0xF0 take all four sides from memory.
    EXPECT_EQ(run(image, 1, 1, {1, 1}, {1, 1}, 0xF0, nullptr), vekStatusNullPointer);
    EXPECT_EQ(run(image, 1, 1, {1, 1}, {1, 1}, vekBorderMirrorSkipEdge, nullptr), vekStatusBadBorderType);
    // With all four sides in memory, a kind that was refused one call before is accepted. A stride
    // of 1 also passes for every type, though it is shorter than a float.
    EXPECT_EQ(run(image, 1, 1, {1, 1}, {1, 1}, vekBorderMirrorSkipEdge | 0xF0, nullptr), vekStatusOk);
    EXPECT_EQ(run(image, 1, 1, {1, 1}, {1, 1}, vekBorderFromMemory | vekBorderTopFromMemory, nullptr),
              filter.element == vekElement32f ? vekStatusOk : vekStatusBadBorderType);
  });
}

// Out of place, what needs no border is filtered up to the first side that does. Small images have no middle.
TEST(FilterBoxBorder, RefusesAModeThatMakesNoPixelsAfterTheMiddle) {
  // The four numbers are the margins that stay unfiltered. Sides are taken in the order top,
  // bottom, left, right, and work ends at the first that can't be made. 0x33 has top and bottom in
  // memory, so these margins are 0 and the left one stops it. 0x23 stops at the top, so its lower
  // margin stays too, although that side is in memory. The last mask is as wide as the image, and
  // nothing is filtered.
  const struct { VekBorderMode mode; VekImageSize mask; int left, top, right, bottom; } cases[] = {
      {0x03, {4, 4}, 1, 1, 2, 2}, {0x13, {4, 4}, 1, 0, 2, 2}, {0x23, {4, 4}, 1, 1, 2, 2},
      {0x33, {4, 4}, 1, 0, 2, 0}, {0x74, {4, 4}, 0, 0, 2, 0}, {0xC7, {3, 5}, 1, 2, 1, 2},
      {0x73, {9, 4}, 9, 8, 0, 0}};
  for (const auto& c : cases)
    forEachFilter([&]<class T>(const BoxFilter<T>& filter) {
      const kit::Shape shape = {9, 8, 0, GuardedMemory::endsAtGuard};
      // Borders of 2 are enough for the model: the one wider mask belongs to the case without
      // filtered pixels, where expectMean is not called.
      const kit::BorderedPicture<T> src(shape, filter.channels, 2, 2, 2, 2, c.mode, 1);
      const kit::CallerMemory work(workSize(filter, shape.size(), c.mask));
      const auto before = kit::Picture<T>::random(shape, filter.channels, 2);
      auto dst = before, inPlace = src.memory;
      EXPECT_EQ(filter.run(src.data(), src.stride(), dst.data(), dst.stride(), shape.size(), c.mask, c.mode, src.value,
                           work.begin()), vekStatusBadBorderType);
      for (int y = 0; y < shape.height; ++y)
        for (int x = 0; x < shape.width; ++x) {
          const bool filtered = x >= c.left && x < 9 - c.right && y >= c.top && y < 8 - c.bottom;
          for (int i = 0; i < filter.colours; ++i) {
            if (filtered) expectMean(filter, src, c.mask, x, y, i, dst(x, y, i));
            else ASSERT_EQ(dst(x, y, i), before(x, y, i));
          }
        }
      // In place the refusal has to come before the first write, so not even the middle may
      // change.
      EXPECT_EQ(filter.run(src.data(), src.stride(), src.data(), src.stride(), shape.size(), c.mask, c.mode, src.value,
                           work.begin()), vekStatusBadBorderType);
      ASSERT_EQ(src.memory, inPlace);
    });
}

TEST(FilterBoxBorder, SidesThatTheMaskDoesNotReachNeedABorderInSomeLayouts) {
  forEachFilter([]<class T>(const BoxFilter<T>& filter) {
    // A mask of one pixel reaches no border, yet only the single-channel layouts of 16 and 32 bits
    // then let an unsupported kind pass. In either case the whole image counts as the middle,
    // which is why dst[0] is written even when the call is refused.
    const bool needed = filter.channels > 1 || sizeof(T) == 1;
    T src[32] = {1, 2, 3, 4}, dst[32] = {};
    uint8_t work[4096];
    const int32_t stride = 8 * sizeof(T);
    EXPECT_EQ(filter.run(src, stride, dst, stride, {2, 2}, {1, 1}, vekBorderMirrorSkipEdge, nullptr, work),
              needed ? vekStatusBadBorderType : vekStatusOk);
    EXPECT_EQ(dst[0], 1);
  });
}

TEST(FilterBoxBorderGetBufferSize, TellsTheSize) {
  // A smaller image can need more: under a mask 9 wide, 17 columns take 11530 bytes and 18 take
  // 9552, and under a mask 4 high, 7 rows take more than 8. The size drops where a side reaches
  // twice that of the mask, so a buffer can't be reused for a smaller roi without asking again.
  const struct { VekImageSize roi, mask; VekElementType type; int channels, size; } cases[] = {
      {{100, 100}, {3, 3}, vekElement8u, 1, 5648},   {{640, 480}, {5, 5}, vekElement8u, 1, 58732},
      {{640, 480}, {5, 5}, vekElement32f, 1, 69600}, {{640, 480}, {5, 5}, vekElement16s, 1, 68364},
      {{8, 8}, {5, 5}, vekElement8u, 3, 4156},
      {{101, 83}, {3, 3}, vekElement16u, 1, 5928},
      {{101, 83}, {3, 5}, vekElement16u, 1, 8764},
      {{101, 83}, {5, 3}, vekElement16s, 1, 8120},
      {{101, 83}, {5, 5}, vekElement16s, 3, 31292},
      {{101, 83}, {8, 2}, vekElement32f, 1, 10464},
      {{101, 83}, {8, 2}, vekElement32f, 4, 39972},
      {{17, 83}, {9, 4}, vekElement8u, 1, 11530},
      {{18, 83}, {9, 4}, vekElement8u, 1, 9552},
      {{101, 7}, {9, 4}, vekElement16s, 3, 24316},
      {{101, 8}, {9, 4}, vekElement16s, 3, 19344},
      {{31, 7}, {31, 40}, vekElement32f, 4, 227424},
      {{10000, 14000}, {501, 501}, vekElement8u, 3, 457703148},
      {{100000, 9000}, {5, 501}, vekElement8u, 3, 1878341196},
      {{40000, 40000}, {2000, 2000}, vekElement8u, 1, 2055452092},
      {{30000, 6000}, {501, 501}, vekElement32f, 4, 1008969132},
  };
  for (const auto& c : cases) {
    int32_t size = 0;
    EXPECT_EQ(vekiFilterBoxBorderGetBufferSize(c.roi, c.mask, c.type, c.channels, &size), vekStatusOk);
    EXPECT_EQ(size, c.size);
  }
}

TEST(FilterBoxBorderGetBufferSize, RefusesWhatTheFilterDoesNotTake) {
  // A refused query must leave the caller's variable alone, so the 5 has to be there after all the
  // calls.
  int32_t size = 5;
  const auto query = [&](VekImageSize roi, VekImageSize mask, VekElementType type, int channels) {
    return vekiFilterBoxBorderGetBufferSize(roi, mask, type, channels, &size);
  };
  EXPECT_EQ(vekiFilterBoxBorderGetBufferSize({0, 0}, {0, 0}, 0, 0, nullptr), vekStatusNullPointer);
  EXPECT_EQ(query({1, 0}, {0, 0}, 0, 0), vekStatusInvalidSize);
  EXPECT_EQ(query({1, 1}, {0, 5}, 0, 0), vekStatusInvalidMask);
  EXPECT_EQ(query({1, 1}, {1, 1}, vekElement64f, 0), vekStatusUnsupportedDataType);
  EXPECT_EQ(query({1, 1}, {1, 1}, vekElement8u, 2), vekStatusUnsupportedChannelCount);
  // The first of two sizes beyond int32_t. The second uses the largest arguments, with which a
  // product of sides would overflow even 64 bits once it is multiplied by the size of a pixel.
  EXPECT_EQ(query({20000, 20000}, {4000, 4000}, vekElement32f, 4), vekStatusBufferSizeTooLarge);
  EXPECT_EQ(query({INT32_MAX, INT32_MAX}, {INT32_MAX, INT32_MAX}, vekElement32f, 4), vekStatusBufferSizeTooLarge);
  EXPECT_EQ(size, 5);
}

}  // namespace
