/*
 * Compares median filters with plain models that look at one window at a time, and checks the
 * statuses and buffer sizes the library returns. Filters with borders go through forEachFilter,
 * those that read around the image from memory mostly through expectFiltered, which takes the
 * filter and its model as functions. Tests of zeros and ones, planes and NaNs build their own
 * images. Where a test asks for a buffer size, the query comes before the filter and has the same
 * mask, element type and channels.
 */
#include <algorithm>
#include <climits>
#include <cmath>

#include "kit/arithmetic.h"
#include "kit/border_filter.h"
#include "kit/exceptions.h"
#include "vek/median.h"

namespace {

using kit::BorderFilter;
using kit::GuardedMemory;
using kit::Picture;

// Floats in the order of their medians: -0 below +0, NaNs at the ends.
template <class T>
bool isLess(T a, T b) {
  // Negative NaNs rank -1, numbers 0 and positive NaNs 1. Two NaNs of the same sign fall through
  // both tests and are not less in either direction, which keeps this a strict weak order.
  // std::nth_element requires one, and plain < is none once NaNs are among the numbers.
  const auto end = [](T x) { return std::isnan(x) ? std::signbit(x) ? -1 : 1 : 0; };
  if constexpr (std::is_floating_point_v<T>) {
    if (end(a) != end(b)) return end(a) < end(b);
    // Equal numbers are told apart by their signs alone: for -0 and +0 this is 1 > 0, so -0 comes
    // first, while for 2 and 2 it is 0 > 0, false.
    if (a == b) return std::signbit(a) > std::signbit(b);
  }
  return a < b;
}

// Rearranges the caller's window, which must not be empty. Of 15 values the one at index 7 is
// returned, with seven on either side; of an even number it would be the upper of the two in the
// middle.
template <class T>
T medianOf(std::vector<T>& window) {
  const auto middle = window.begin() + window.size() / 2;
  std::nth_element(window.begin(), middle, window.end(), isLess<T>);
  return *middle;
}

// --- With borders -----------------------------------------------------------------------------------------------

const BorderFilter<uint8_t> filters8u[] = {BORDER_FILTERS(vekiFilterMedianBorder_8u)};
const BorderFilter<uint16_t> filters16u[] = {BORDER_FILTERS(vekiFilterMedianBorder_16u)};
const BorderFilter<int16_t> filters16s[] = {BORDER_FILTERS(vekiFilterMedianBorder_16s)};
const BorderFilter<float> filters32f[] = {{vekiFilterMedianBorder_32f_C1R, 1, 1}};

// The callback sees four element types and so has to be generic. An ASSERT in it returns from that
// one call alone, and the loops go on with the next filter.
template <class F>
void forEachFilter(F f) {
  for (const auto& filter : filters8u) f(filter);
  for (const auto& filter : filters16u) f(filter);
  for (const auto& filter : filters16s) f(filter);
  for (const auto& filter : filters32f) f(filter);
}

void expectMedians(const kit::Shape& shape, VekImageSize mask, VekBorderMode mode) {
  forEachFilter([&]<class T>(const BorderFilter<T>& filter) {
    // One-channel filters of wider elements refuse strides that are no multiple of the element, so
    // they get the same shape without its gap. A gap of 3 bytes becomes 0 for uint16_t and stays 3
    // for uint8_t.
    const bool aligned = shape.gap % sizeof(T) == 0;
    const kit::Shape one = {shape.width, shape.height, aligned ? shape.gap : 0, shape.edge};
    int32_t size = 0;
    ASSERT_EQ(vekiFilterMedianBorderGetBufferSize(shape.size(), mask, filter.element, filter.channels, &size),
              vekStatusOk);
    kit::expectChosen<T>(filter, filter.channels == 1 ? one : shape, mask, mode, size, filter.channels == 1,
                         medianOf<T>);
  });
}

TEST(FilterMedianBorder, FindsMediansInTheWorkBufferItAskedFor) {
  int i = 0;
  for (int width : {1, 2, 3, 6, 15})
    for (int height : {1, 2, 3, 9})
      for (int maskWidth : {1, 3, 5, 7, 13})
        for (int maskHeight : {1, 3, 5, 9}) {
          const auto edge = ++i % 2 ? GuardedMemory::endsAtGuard : GuardedMemory::beginsAtGuard;
          // Gap and mode follow from i instead of having loops of their own. The bits 0x10 to 0x80
          // run through their 16 combinations, and as 16 and 3 have no common factor, 48 rounds
          // pair each of them with each gap. Round 22 has a gap of 22 % 3 * 4 = 4 bytes and the
          // mode 6 * 0x10 + 1 = 0x61.
          expectMedians({width, height, i % 3 * 4, edge}, {maskWidth, maskHeight}, i % 16 * 0x10 + i % 3 % 2);
        }
}

TEST(FilterMedianBorder, FindsMediansInEveryWidth) {
  const VekImageSize masks[] = {{1, 3}, {1, 5}, {3, 1}, {5, 1}, {3, 3}, {5, 5}, {7, 7}, {5, 3}, {1, 7}, {9, 1}, {3, 5}};
  int i = 0;
  for (const kit::Shape& shape : kit::shapes()) {
    // 11 is the number of masks and has to change with them. It has no factor in common with 7, so
    // within 77 shapes each mask would meet the border from memory once.
    expectMedians(shape, masks[i % 11], i % 7 == 0 ? vekBorderFromMemory : vekBorderReplicate);
    ++i;
  }
  for (const int side : {3, 5})
    for (const VekBorderMode mode : {0, 1, 0x41, 0x80})
      expectMedians({1030, 2, 0, GuardedMemory::endsAtGuard}, {side, side}, mode);
}

TEST(FilterMedianBorder, FindsMediansUnderLargeMasks) {
  for (const VekImageSize mask : {VekImageSize{7, 7}, {15, 15}, {31, 17}, {99, 3}, {119, 1}})
    expectMedians({21, 40, 0, GuardedMemory::endsAtGuard}, mask, vekBorderReplicate);
  for (const VekImageSize mask : {VekImageSize{1, 31}, {31, 1}, {3, 41}})
    expectMedians({40, 50, 0, GuardedMemory::beginsAtGuard}, mask, vekBorderReplicate);
  expectMedians({2, 530, 0, GuardedMemory::endsAtGuard}, {1, 515}, vekBorderReplicate);
  expectMedians({230, 7, 0, GuardedMemory::endsAtGuard}, {113, 3}, vekBorderReplicate);
  for (const VekImageSize mask : {VekImageSize{15, 15}, {31, 17}, {119, 1}, {1, 31}, {3, 41}})
    expectMedians({9, 12, 0, GuardedMemory::endsAtGuard}, mask, vekBorderFromMemory);
}

// Of a plane, the median is the middle pixel; where edges are repeated, of one that rises from row to row.
template <class T>
void expectMiddleOfPlane(int channels, int colours, VekImageSize roi, VekImageSize mask, bool inMemory, auto filter) {
  const int width = (roi.width + mask.width - 1) * channels, height = roi.height + mask.height - 1;
  const int rowLength = roi.width * channels;
  std::vector<T> src(width * height), dst(rowLength * roi.height);
  // In a plane, a pixel above the middle value of a window has a counterpart opposite that lies as
  // far below. Clamping breaks this symmetry, so with repeated edges the value depends on the row
  // alone, which keeps its order when clamped. Values must not wrap: 582 rows of 560 pixels in
  // four channels end at 581 * 7 + 2239 * 3 = 10784, which int16_t still holds.
  for (int i = 0; i < width * height; ++i) src[i] = (T)(i / width * 7 + (inMemory ? i % width * 3 : 0));
  const T* const first = &src[mask.height / 2 * width + mask.width / 2 * channels];
  ASSERT_EQ(filter(first, width * (int)sizeof(T), dst.data(), rowLength * (int)sizeof(T)), vekStatusOk);
  for (int i = 0; i < (int)dst.size(); ++i) {
    if (i % channels >= colours) continue;
    ASSERT_EQ(dst[i], first[i / rowLength * width + i % rowLength]) << channels << " channels, " << i;
  }
}

TEST(FilterMedian, FindsMediansOfMoreThan16BitsOfPixels) {
  for (const auto& [roi, mask] : {std::pair<VekImageSize, VekImageSize>{{60, 62}, {501, 521}}, {{1, 1}, {481, 483}}}) {
    int32_t size = 0;
    forEachFilter([&]<class T>(const BorderFilter<T>& filter) {
      // Bytes would wrap in such a plane, and the middle pixel would no longer be the median.
      if (sizeof(T) == 1) return;
      vekiFilterMedianBorderGetBufferSize(roi, mask, filter.element, filter.channels, &size);
      const kit::CallerMemory work(size);
      for (const VekBorderMode mode : {vekBorderReplicate, vekBorderFromMemory})
        expectMiddleOfPlane<T>(
            filter.channels, filter.colours, roi, mask, mode == vekBorderFromMemory,
            [&](const T* src, auto... images) {
              return filter.run(src, images..., roi, mask, mode, src, work.begin());
            });
    });
    vekiFilterMedianGetBufferSize_64f(roi, mask, 1, &size);
    const kit::CallerMemory work(size);
    expectMiddleOfPlane<double>(1, 1, roi, mask, true, [&](auto... images) {
      return vekiFilterMedian_64f_C1R(images..., roi, mask, {mask.width / 2, mask.height / 2}, work.begin());
    });
  }
}

// Paints the stack below its caller, or tells how much of it was written since.
[[gnu::noinline]] int writtenStack(bool paints) {
  constexpr uint32_t paint = 0xA5A5A5A5;
  // Both calls need a frame of their own at about the same depth, hence noinline. The array has no
  // initial value, so that the second call finds what the code in between left there, and volatile
  // keeps its loads and stores as written.
  volatile uint32_t below[1 << 15];
  // The empty asm tells the compiler that it writes the array. Without it the content would count
  // as undefined, and the search below could be dropped.
  asm("" : "=m"(below));
  if (paints) for (auto& word : below) word = paint;
  int untouched = 16;  // this call may lie a little deeper than the one that painted
  while (untouched < 1 << 15 && below[untouched] == paint) ++untouched;
  // The stack grows down, so the deepest use is the first changed word from the array's beginning.
  // If words 16 to 7768 still hold the paint and the next doesn't, 131072 - 4 * 7769 = 99996 bytes
  // count as written. With no change at all the result is 0.
  return (int)sizeof(below) - 4 * untouched;
}

// Under this mask a tile lies there, too.
TEST(FilterMedian, TakesLessThan100KBOfStack) {
  const VekImageSize roi = {3, 3}, mask = {17, 17};
  const kit::CallerMemory work(1 << 16, 8);
  const auto expectLittle = [&]<class T>(T, int channels, auto filter) {
    const Picture<T> src({19, 19, 0, GuardedMemory::endsAtGuard}, channels), dst = src;
    writtenStack(true);
    ASSERT_EQ(filter(src.data(8, 8), src.stride(), dst.data(), dst.stride()), vekStatusOk);
    EXPECT_LT(writtenStack(false), 100'000) << channels << " channels of " << sizeof(T) << " bytes";
  };
  forEachFilter([&]<class T>(const BorderFilter<T>& filter) {
    expectLittle(T(), filter.channels, [&](const T* src, auto... images) {
      return filter.run(src, images..., roi, mask, vekBorderReplicate, src, work.begin());
    });
  });
  const auto expectAnchored = [&](auto element, int channels, auto filter) {
    expectLittle(element, channels, [&](auto... images) { return filter(images..., roi, mask, {8, 8}, work.begin()); });
  };
  expectAnchored(float(), 3, vekiFilterMedian_32f_C3R);
  expectAnchored(float(), 4, vekiFilterMedian_32f_C4R);
  expectAnchored(double(), 1, vekiFilterMedian_64f_C1R);
}

// What sorts all rows of zeros and ones sorts everything. A column of a sorted mask is told by the number of its ones.
TEST(FilterMedianBorder, FindsTheMiddleOfAllCombinationsOfColumns) {
  for (const int side : {3, 5}) {
    // Each of side columns can hold 0 to side ones. For 3 these are 4 * 4 * 4 = 64 combinations in
    // 192 pixels, for 5 they are 7776 in 38880.
    const int width = (int)std::pow(side + 1, side) * side;
    std::vector<uint8_t> src(width * side), dst(width * side);
    int32_t size = 0;
    vekiFilterMedianBorderGetBufferSize({width, side}, {side, side}, vekElement8u, 1, &size);
    const kit::CallerMemory work(size);
    std::vector<int> ones(width);
    for (int x = 0; x < width; ++x) {
      // Column x holds digit x % side of the number x / side in base side + 1. For side 3, columns
      // 99 to 101 belong to 33 = 1 + 0 * 4 + 2 * 16 and get 1, 0 and 2 ones. Their sum of 3 is not
      // above 9 / 2 = 4, so the median at column 100 is 0.
      ones[x] = x / side / (int)std::pow(side + 1, x % side) % (side + 1);
      for (int y = 0; y < ones[x]; ++y) src[(y + x) % side * width + x] = 1;
    }
    ASSERT_EQ(vekiFilterMedianBorder_8u_C1R(src.data(), width, dst.data(), width, {width, side}, {side, side},
                                            vekBorderReplicate, 0, work.begin()), vekStatusOk);
    for (int x = side / 2; x < width - side / 2; ++x) {
      int sum = 0;
      // The minus binds before the division, which rounds towards zero: -3 / 2 is -1, not -2.
      for (int i = -side / 2; i <= side / 2; ++i) sum += ones[x + i];
      ASSERT_EQ(dst[side / 2 * width + x], sum > side * side / 2) << side << ", " << x;
    }
  }
}

// The same for all masks that are not much larger: where half of the pixels are ones, most sums are close.
TEST(FilterMedianBorder, FindsWhatMostPixelsAreUnderEverySmallMask) {
  const VekImageSize roi = {700, 31};
  std::vector<uint8_t> src(roi.width * roi.height), dst(src.size());
  uint32_t random = 1;
  for (uint8_t& pixel : src) pixel = (random = random * 1664525 + 1013904223) >> 31;
  for (int width = 1; width <= 33; width += 2)
    for (int height = 1; height <= 33; height += 2) {
      if (std::max(width, height) > 11 && std::min(width, height) > 1) continue;  // but long rows and columns
      int32_t size = 0;
      vekiFilterMedianBorderGetBufferSize(roi, {width, height}, vekElement8u, 1, &size);
      const kit::CallerMemory work(size);
      vekiFilterMedianBorder_8u_C1R(src.data(), roi.width, dst.data(), roi.width, roi, {width, height},
                                    vekBorderReplicate, 0, work.begin());
      // Windows that reach over an edge aren't compared, as the sum below knows nothing of
      // repeated pixels. Under a height of 31, row 15 alone is left.
      for (int y = height / 2; y < roi.height - height / 2; ++y)
        for (int x = width / 2; x < roi.width - width / 2; ++x) {
          int sum = 0;
          for (int i = y - height / 2; i <= y + height / 2; ++i)
            for (int j = x - width / 2; j <= x + width / 2; ++j) sum += src[i * roi.width + j];
          ASSERT_EQ(dst[y * roi.width + x], sum > width * height / 2)
              << width << "x" << height << ", " << x << ", " << y;
        }
    }
}

// A NaN changes no window that it is not in, and -0 is smaller than +0.
TEST(FilterMedianBorder, OrdersNansAndZerosUnderMasksOfOtherSizes) {
  const kit::MaskedExceptions masked;
  for (const VekImageSize mask : {VekImageSize{7, 3}, {1, 9}, {7, 1}, {17, 15}, {121, 25}}) {
    const VekImageSize roi = {40, 30};
    std::vector<float> src(40 * 30), dst(src.size()), window;
    // Pixels 0, 37 and 74 are NaNs, 41 and 82 negative ones, and the rest are zeros, negative
    // where i is a multiple of 3. These differ in nothing but their sign, so an order by < alone
    // could not tell which is the median.
    for (size_t i = 0; i < src.size(); ++i) src[i] = i % 37 == 0 ? NAN : i % 41 == 0 ? -NAN : i % 3 ? 0.0f : -0.0f;
    int32_t size = 0;
    vekiFilterMedianBorderGetBufferSize(roi, mask, vekElement32f, 1, &size);
    const kit::CallerMemory work(size);
    vekiFilterMedianBorder_32f_C1R(src.data(), 160, dst.data(), 160, roi, mask, vekBorderReplicate, 0, work.begin());
    for (int y = 0; y < roi.height; ++y)
      for (int x = 0; x < roi.width; ++x) {
        // Clamping row and column each by itself gives what repeated edges give. Under 121 x 25
        // even the windows in the middle need it, as the image is 40 wide.
        window.clear();
        for (int i = y - mask.height / 2; i <= y + mask.height / 2; ++i)
          for (int j = x - mask.width / 2; j <= x + mask.width / 2; ++j)
            window.push_back(src[std::clamp(i, 0, roi.height - 1) * 40 + std::clamp(j, 0, roi.width - 1)]);
        const float median = medianOf(window);
        // Bits are compared, since == would take -0 for +0 and find a NaN different from itself.
        ASSERT_EQ(std::memcmp(&median, &dst[y * 40 + x], 4), 0) << x << ", " << y;
      }
  }
}

// From none on the left to nothing else on the right, of both signs, and some infinities.
template <class T>
Picture<T> withMoreAndMoreNans(int channels) {
  auto picture = Picture<T>::random({70, 12, 0, GuardedMemory::endsAtGuard}, channels, 1);
  picture.forEach([](int x, int y, int c, T& value) {
    // noise lies between 0 and 69 and turns into a NaN where it is below x, so column 0 has none
    // and column 69 has them wherever noise isn't 69. At x = 10, y = 1, c = 0 it is 471 * 7919 %
    // 70 = 39, which is not below 10 but a multiple of 13, hence INFINITY.
    const int noise = (x * 37 + y * 101 + c * 59) * 7919 % 70;
    if (noise < x) value = noise % 2 ? NAN : -NAN;
    else if (noise % 13 == 0) value = INFINITY;
  });
  return picture;
}

// The windows begin at pixel(x, y, channel).
template <class T>
void expectNansLast(Picture<T>& medians, VekImageSize mask, auto pixel) {
  // Hides the isLess above, which puts negative NaNs first. Here a NaN of either sign is above all
  // numbers, and two NaNs have the same rank, as have the two zeros.
  const auto isLess = [](T a, T b) { return std::isnan(b) ? !std::isnan(a) : a < b; };
  std::vector<T> window;
  medians.forEach([&](int x, int y, int c, T& median) {
    window.clear();
    for (int i = 0; i < mask.height; ++i)
      for (int j = 0; j < mask.width; ++j) window.push_back(pixel(x + j, y + i, c));
    const auto middle = window.begin() + window.size() / 2;
    std::nth_element(window.begin(), middle, window.end(), isLess);
    // The order leaves open which of several NaNs or zeros comes to the middle, so any NaN matches
    // any other, and -0 matches +0.
    ASSERT_TRUE(median == *middle || (std::isnan(median) && std::isnan(*middle)))
        << median << ", not " << *middle << ", at " << x << ", " << y << " under " << kit::nameOf(mask);
  });
}

template <class T>
void expectNansLastAroundAnchor(int channels, VekImageSize mask, auto filter) {
  const auto src = withMoreAndMoreNans<T>(channels);
  // Under the largest mask, 5 x 5, these 66 x 8 pixels need the whole source of 70 x 12. With the
  // anchor {0, 0} a window begins where its pixel lies, which is why src itself can serve as pixel
  // below.
  Picture<T> dst({66, 8, 0, GuardedMemory::endsAtGuard}, channels);
  alignas(8) uint8_t work[3536];
  ASSERT_EQ(filter(src.data(), src.stride(), dst.data(), dst.stride(), dst.shape().size(), mask, {0, 0}, work),
            vekStatusOk);
  expectNansLast(dst, mask, src);
}

TEST(FilterMedian, TakesNansAsTheLargestUnderMasksOfFewPixels) {
  const kit::MaskedExceptions masked;
  for (const VekImageSize mask : {VekImageSize{3, 1}, {5, 1}, {1, 3}, {1, 5}, {3, 3}, {5, 5}}) {
    expectNansLastAroundAnchor<float>(3, mask, vekiFilterMedian_32f_C3R);
    expectNansLastAroundAnchor<float>(4, mask, vekiFilterMedian_32f_C4R);
    expectNansLastAroundAnchor<double>(1, mask, vekiFilterMedian_64f_C1R);

    const Picture<float> sources[] = {withMoreAndMoreNans<float>(1),
                                      Picture<float>::random({70, 12, 0, GuardedMemory::endsAtGuard}, 1, 1)};
    for (const auto& src : sources) {
      const VekImageSize roi = src.shape().size();
      int32_t size = 0;
      vekiFilterMedianBorderGetBufferSize(roi, mask, vekElement32f, 1, &size);
      const kit::CallerMemory work(size);
      for (const bool replicates : {false, true})
        for (const bool inPlace : {false, true}) {
          auto dst = src;
          vekiFilterMedianBorder_32f_C1R(inPlace ? dst.data() : src.data(), src.stride(), dst.data(), dst.stride(), roi,
                                         mask, replicates ? vekBorderReplicate : vekBorderConstant, NAN, work.begin());
          expectNansLast(dst, mask, [&](int x, int y, int) {
            // expectNansLast asks for windows that begin at (x, y), while this filter centres them
            // there, hence the shift by half a mask. With the constant border a pixel outside is
            // NAN: in a corner under 3 x 3 these are 5 of 9, enough to make the median a NaN.
            x -= mask.width / 2, y -= mask.height / 2;
            const int column = std::clamp(x, 0, roi.width - 1), row = std::clamp(y, 0, roi.height - 1);
            return replicates || (x == column && y == row) ? src(column, row) : NAN;
          });
        }
    }
  }
}

// One row goes another way than many, which is only right where the order of comparisons doesn't show. Exceptions that
// trap don't depend on it either.
TEST(FilterMedianBorder, FindsTheSameFloatsRowByRow) {
  const kit::MaskedExceptions masked;
  const int width = 300, height = 21, pitch = width + 4;
  // Three of the sets join values that a comparison can't put in order although their bits differ:
  // both zeros in the second, NaNs of both signs in the fourth, and denormals in the last, which
  // equal zero once denormals are taken for it.
  const float contents[][4] = {{1, 2, 3, -4},           {0.0f, -0.0f, 1, -1},       {NAN, INFINITY, 0, 1},
                               {-NAN, NAN, INFINITY, 0}, {-1e-40f, 1e-40f, 0, 1e-39f}};
  for (const auto& content : contents) {
    std::vector<float> src(pitch * (height + 4)), together(width * height), rowByRow(together.size());
    uint32_t random = 1;
    for (float& pixel : src) pixel = content[(random = random * 1664525 + 1013904223) >> 30];
    // Rows are read from the inside of one source, two pixels away from its sides, which is as far
    // as 5 x 5 reaches. With the border from memory a single row therefore sees the same
    // neighbours as in the call for all 21.
    const auto filter = [&](int first, int rows, std::vector<float>& dst) {
      int32_t size = 0;
      vekiFilterMedianBorderGetBufferSize({width, rows}, {5, 5}, vekElement32f, 1, &size);
      const kit::CallerMemory work(size);
      vekiFilterMedianBorder_32f_C1R(&src[(first + 2) * pitch + 2], 4 * pitch, &dst[first * width], 4 * width,
                                     {width, rows}, {5, 5}, vekBorderFromMemory, 0, work.begin());
    };
    for (const unsigned denormals : {_MM_DENORMALS_ZERO_OFF, _MM_DENORMALS_ZERO_ON}) {
      const kit::Arithmetic arithmetic(denormals);
      // The flags of exceptions are sticky, so they are cleared before either side of the
      // comparison. The 21 calls for single rows then add theirs up without clearing, to match the
      // one call for all rows.
      _mm_setcsr(_mm_getcsr() & ~_MM_EXCEPT_MASK);
      filter(0, height, together);
      const unsigned raised = _mm_getcsr();
      _mm_setcsr(raised & ~_MM_EXCEPT_MASK);
      for (int y = 0; y < height; ++y) filter(y, 1, rowByRow);
      EXPECT_EQ(std::memcmp(together.data(), rowByRow.data(), 4 * together.size()), 0) << "with " << content[0];
      EXPECT_EQ(raised, _mm_getcsr()) << "with " << content[0];
    }
  }
}

// Not even that a result is inexact.
TEST(FilterMedianBorder, RaisesNoExceptionsForIntegers) {
  const VekImageSize roi = {30, 20};
  const std::vector<uint16_t> src(30 * 20, 7);
  std::vector<uint16_t> dst(src.size());
  for (const VekImageSize mask : {VekImageSize{7, 3}, {17, 15}, {131, 3}, {3, 3}}) {
    int32_t size = 0;
    vekiFilterMedianBorderGetBufferSize(roi, mask, vekElement16u, 1, &size);
    const kit::CallerMemory work(size);
    _mm_setcsr(_mm_getcsr() & ~_MM_EXCEPT_MASK);
    vekiFilterMedianBorder_16u_C1R(src.data(), 60, dst.data(), 60, roi, mask, vekBorderReplicate, 0, work.begin());
    // Filters in place, and its flags add to those of the call before.
    vekiFilterMedianBorder_16u_C1R(dst.data(), 60, dst.data(), 60, roi, mask, vekBorderReplicate, 0, work.begin());
    EXPECT_EQ(_mm_getcsr() & _MM_EXCEPT_MASK, 0u) << mask.width;
  }
}

TEST(FilterMedianBorder, TakesImagesUpsideDown) {
  for (const VekImageSize mask : {VekImageSize{3, 3}, {3, 7}})
    forEachFilter([&](const auto& filter) {
      kit::expectSameUpsideDown(filter, mask, vekiFilterMedianBorderGetBufferSize);
    });
}

TEST(FilterMedianBorder, ChecksPointersSizesStridesMaskModeAndValueInThisOrder) {
  forEachFilter([]<class T>(const BorderFilter<T>& filter) {
    T image[16] = {};
    uint8_t work[1024];
    const auto run = [&](const T* src, int32_t stride, VekImageSize roi, VekImageSize mask, VekBorderMode mode,
                         const T* value) {
      return filter.run(src, stride, image, sizeof(image), roi, mask, mode, value, work);
    };
    // The calls have several wrong arguments at a time, and the status tells which is checked
    // first. A null pointer wins over a size of 0, the size over the mask, and the mask over the
    // mode.
    EXPECT_EQ(run(nullptr, 1, {0, 0}, {0, 0}, 2, image), vekStatusNullPointer);
    EXPECT_EQ(filter.run(image, 1, image, 1, {1, 1}, {1, 1}, 1, image, nullptr), vekStatusNullPointer);
    EXPECT_EQ(run(image, 1, {1, 0}, {0, 0}, 2, image), vekStatusInvalidSize);
    EXPECT_EQ(run(image, 1, {1, 1}, {2, 1}, 2, image),
              filter.channels == 1 && sizeof(T) > 1 ? vekStatusMisalignedStep : vekStatusInvalidMask);
    EXPECT_EQ(run(image, 0, {1, 1}, {1, -1}, 2, image), vekStatusInvalidMask);
    for (const VekBorderMode mode : {2, 3, 7, 0x102, 0xF3})
      EXPECT_EQ(run(image, 0, {1, 1}, {1, 1}, mode, image), vekStatusBadBorderType);
    EXPECT_EQ(run(image, 0, {1, 1}, {1, 1}, 0x100, image), vekStatusOk);
    // One-channel functions take the border value itself, as direct calls with 0 and NAN show, so
    // they have no pointer to check. With more channels it is a pointer, needed unless all four
    // edges are read from memory, as with 0xF0.
    if (filter.channels == 1) return;
    EXPECT_EQ(run(image, 0, {1, 1}, {1, 1}, vekBorderTopFromMemory, nullptr), vekStatusNullPointer);
    EXPECT_EQ(run(image, 0, {1, 1}, {1, 1}, 0xF0, nullptr), vekStatusOk);
  });
}

TEST(FilterMedianBorderGetBufferSize, TellsTheSizeOrRefuses) {
  // Where the query refuses, size keeps the 5 it had before the call. The order of checks is size,
  // mask, channels, then type. The case of 112000168 bytes is above 64 MB because a row has
  // (999998 + 3 - 1) * 4 channels * 2 bytes = 8000000, and twice 7 rows make 112000000; 168 are
  // added to that.
  const struct { VekImageSize roi, mask; VekElementType type; int channels, status, size; } cases[] = {
      {{100, 80}, {3, 3}, vekElement8u, 1, vekStatusOk, 1632},
      {{100, 80}, {7, 5}, vekElement16s, 1, vekStatusOk, 6016},
      {{100, 80}, {9, 9}, vekElement32f, 1, vekStatusOk, 45024},
      {{100, 80}, {25, 25}, vekElement32f, 1, vekStatusOk, 90240},
      {{5, 80}, {5, 3}, vekElement8u, 1, vekStatusOk, 832},
      {{100, 80}, {3, 3}, vekElement8u, 3, vekStatusOk, 24608},
      {{100, 80}, {7, 5}, vekElement16u, 4, vekStatusOk, 68984},
      {{100, 80}, {1, 1}, vekElement8u, 1, vekStatusOk, 384},
      {{100, 80}, {1, 1}, vekElement16s, 1, vekStatusOk, 672},
      {{100, 80}, {1, 1}, vekElement16u, 3, vekStatusOk, 47520},
      {{101, 83}, {3, 1}, vekElement32f, 1, vekStatusOk, 2880},
      {{101, 83}, {1, 5}, vekElement32f, 1, vekStatusOk, 8672},
      {{101, 83}, {1, 7}, vekElement32f, 1, vekStatusOk, 12352},
      {{101, 83}, {57, 1}, vekElement32f, 1, vekStatusOk, 72736},
      {{101, 83}, {7, 7}, vekElement32f, 1, vekStatusOk, 15424},
      {{101, 83}, {7, 9}, vekElement32f, 1, vekStatusOk, 44032},
      {{101, 83}, {3, 17}, vekElement32f, 1, vekStatusOk, 57312},
      {{101, 83}, {23, 27}, vekElement32f, 1, vekStatusOk, 94752},
      {{101, 83}, {25, 27}, vekElement32f, 1, vekStatusOk, 95200},
      {{101, 83}, {9, 7}, vekElement8u, 1, vekStatusOk, 4576},
      {{101, 83}, {9, 7}, vekElement8u, 4, vekStatusOk, 37088},
      {{31, 283}, {9, 7}, vekElement16u, 3, vekStatusOk, 67224},
      {{301, 23}, {9, 7}, vekElement16u, 3, vekStatusOk, 53400},
      {{9, 83}, {9, 7}, vekElement8u, 1, vekStatusOk, 1792},
      {{101, 7}, {9, 7}, vekElement16s, 1, vekStatusOk, 3360},
      {{100, 100}, {181, 181}, vekElement16u, 1, vekStatusOk, 418912},
      {{100, 100}, {201, 201}, vekElement16u, 1, vekStatusOk, 503232},
      {{100, 100}, {201, 201}, vekElement16s, 3, vekStatusOk, 863208},
      {{100, 100}, {201, 201}, vekElement32f, 1, vekStatusOk, 712000},
      {{1, 1}, {201, 201}, vekElement32f, 1, vekStatusOk, 513632},
      {{9, 83}, {9, 7}, vekElement8u, 3, vekStatusOk, 4544},
      {{101, 7}, {9, 7}, vekElement16s, 3, vekStatusOk, 9016},
      {{0, 1}, {2, 2}, vekElement8u, 1, vekStatusInvalidSize, 5},
      {{1, 1}, {2, 1}, vekElement8u, 2, vekStatusInvalidMask, 5},
      {{1, 1}, {1, 1}, vekElement32f, 2, vekStatusUnsupportedChannelCount, 5},
      {{1, 1}, {1, 1}, vekElement32f, 3, vekStatusUnsupportedDataType, 5},
      // No more than 64 MB, or twice the rows under the mask.
      {{7016, 9921}, {3, 3}, vekElement8u, 3, vekStatusOk, 64 << 20},
      {{16384, 16384}, {3, 3}, vekElement16u, 4, vekStatusOk, 64 << 20},
      {{999998, 900}, {3, 7}, vekElement16u, 4, vekStatusOk, 112000168},
      {{INT_MAX, 900}, {3, 7}, vekElement16u, 4, vekStatusBufferSizeTooLarge, 5},
  };
  for (const auto& c : cases) {
    int32_t size = 5;
    EXPECT_EQ(vekiFilterMedianBorderGetBufferSize(c.roi, c.mask, c.type, c.channels, &size), c.status);
    EXPECT_EQ(size, c.size) << c.mask.width << " x " << c.mask.height << ", " << c.channels << " channels";
  }
  EXPECT_EQ(vekiFilterMedianBorderGetBufferSize({0, 0}, {0, 0}, 0, 0, nullptr), vekStatusNullPointer);
}

TEST(FilterMedianBorderGetBufferSize, TellsEnoughForEveryTileOfALargeImage) {
  const auto sizeOf = [](VekImageSize roi) {
    int32_t size = 0;
    EXPECT_EQ(vekiFilterMedianBorderGetBufferSize(roi, {301, 301}, vekElement16u, 4, &size), vekStatusOk);
    return size;
  };
  // A buffer for the whole image has to serve its tiles as well, so no smaller roi may ask for
  // more, be it one row shorter, ten columns narrower or a single row.
  const int32_t whole = sizeOf({30000, 302});
  for (const VekImageSize tile : {VekImageSize{30000, 301}, {29990, 302}, {30000, 1}, {301, 302}})
    EXPECT_LE(sizeOf(tile), whole) << tile.width << " x " << tile.height;
}

// --- Around each pixel, from memory -----------------------------------------------------------------------------

std::vector<kit::Shape> someShapes() {
  std::vector<kit::Shape> shapes;
  for (size_t i = 2; i < kit::shapes().size(); i += 3) shapes.push_back(kit::shapes()[i]);
  return shapes;
}

// Runs a filter on many shapes, in whose sources the first window begins at the first pixel. Channels that are not
// filtered stay.
template <class T>
void expectFiltered(int channels, int colours, VekImageSize mask, VekImagePoint anchor, auto filter, auto model,
                    const std::vector<kit::Shape>& shapes = someShapes()) {
  int i = 0;
  for (const kit::Shape& shape : shapes) {
    ++i;
    const auto src = Picture<T>::random({shape.width + mask.width - 1, shape.height + mask.height - 1, shape.gap,
                                         shape.edge}, channels, i);
    // expected begins as a copy of dst and changes in the colours alone, so a filter that writes
    // the fourth channel of an AC4 image fails the comparison.
    auto dst = Picture<T>::random(shape, channels, 2), expected = dst;
    expected.forEach([&](int x, int y, int c, T& value) { if (c < colours) value = model(src, x, y, c); });
    ASSERT_EQ(filter(src.data(anchor.x, anchor.y), src.stride(), dst.data(), dst.stride(), shape.size()), vekStatusOk);
    ASSERT_EQ(dst, expected) << shape << ", mask " << mask.width << " x " << mask.height << ", " << channels;
  }
}

template <class T>
void expectAnchored(auto filter, auto sizeOf, int channels) {
  const auto expectUnder = [&](VekImageSize mask, const std::vector<kit::Shape>& shapes) {
    // Two places of the anchor are tried, the first pixel of the mask and the last of its middle
    // row. expectFiltered moves the source pointer by the same amount, so windows and model don't
    // depend on the choice.
    const VekImagePoint anchor = channels == 3 ? VekImagePoint{0, 0} : VekImagePoint{mask.width - 1, mask.height / 2};
    int32_t size = 0;
    // The size is asked for a roi of one pixel, and the buffer then serves all the shapes, so the
    // answer must not depend on the roi.
    ASSERT_EQ(sizeOf({1, 1}, mask, channels, &size), vekStatusOk);
    const kit::CallerMemory work(size);
    expectFiltered<T>(
        channels, channels, mask, anchor,
        [&](const T* src, int32_t srcStride, T* dst, int32_t dstStride, VekImageSize roi) {
          return filter(src, srcStride, dst, dstStride, roi, mask, anchor, work.begin());
        },
        [&](const Picture<T>& src, int x, int y, int c) {
          std::vector<T> window;
          for (int i = 0; i < mask.height; ++i)
            for (int j = 0; j < mask.width; ++j) window.push_back(src(x + j, y + i, c));
          return medianOf(window);
        }, shapes);
  };
  for (const VekImageSize mask : {VekImageSize{1, 1}, {3, 1}, {5, 1}, {1, 3}, {1, 5}, {3, 3}, {5, 5}, {3, 5}, {1, 9},
                                  {7, 7}, {17, 17}, {3, 23}})
    expectUnder(mask, someShapes());
  // One window is looked at alone; more of them share a sorted tile.
  expectUnder({95, 65}, {{1, 1, 0, GuardedMemory::endsAtGuard}, {5, 3, 0, GuardedMemory::beginsAtGuard}});
}

TEST(FilterMedian, FindsMediansAroundAnAnchor) {
  expectAnchored<float>(vekiFilterMedian_32f_C3R, vekiFilterMedianGetBufferSize_32f, 3);
  expectAnchored<float>(vekiFilterMedian_32f_C4R, vekiFilterMedianGetBufferSize_32f, 4);
  expectAnchored<double>(vekiFilterMedian_64f_C1R, vekiFilterMedianGetBufferSize_64f, 1);
}

TEST(FilterMedian, ChecksItsArgumentsInTheirOrder) {
  float image[64] = {}, dst[64];
  uint8_t work[256];
  const auto run = [&](int32_t stride, VekImageSize roi, VekImageSize mask, VekImagePoint anchor, uint8_t* buffer) {
    return vekiFilterMedian_32f_C3R(image + 32, stride, dst, 64, roi, mask, anchor, buffer);
  };
  EXPECT_EQ(vekiFilterMedian_32f_C3R(nullptr, 0, dst, 0, {0, 0}, {0, 0}, {9, 9}, work), vekStatusNullPointer);
  EXPECT_EQ(run(0, {0, 1}, {2, 1}, {9, 9}, work), vekStatusInvalidSize);
  // The source stride is looked at twice. 0 is refused before the mask; 35 is refused after the
  // anchor, since three pixels of three floats take 36 bytes. This is why a stride of 1 still lets
  // the mask and the anchor be reported.
  EXPECT_EQ(run(0, {1, 1}, {2, 1}, {9, 9}, work), vekStatusInvalidStep);
  EXPECT_EQ(run(1, {1, 1}, {4, 3}, {9, 9}, work), vekStatusInvalidMask);
  EXPECT_EQ(run(1, {1, 1}, {3, 1}, {3, 0}, work), vekStatusAnchorOutsideMask);
  EXPECT_EQ(run(35, {1, 1}, {3, 1}, {2, 0}, work), vekStatusInvalidStep);
  // Floats need no buffer under 3 x 1 and 1 x 1, so null is accepted, but not under 7 x 1. The
  // filter of doubles refuses it even under 3 x 1, and before it looks at the size.
  EXPECT_EQ(run(36, {1, 1}, {3, 1}, {2, 0}, nullptr), vekStatusOk);
  EXPECT_EQ(run(12, {1, 1}, {1, 1}, {0, 0}, nullptr), vekStatusOk);
  EXPECT_EQ(run(36, {1, 1}, {3, 1}, {-1, 0}, nullptr), vekStatusAnchorOutsideMask);
  EXPECT_EQ(run(96, {1, 1}, {7, 1}, {0, 0}, nullptr), vekStatusNullPointer);
  double doubles[3] = {}, median;
  EXPECT_EQ(vekiFilterMedian_64f_C1R(doubles, 8, &median, 8, {0, 0}, {3, 1}, {0, 0}, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiFilterMedian_64f_C1R(doubles, 8, &median, 8, {1, 1}, {3, 1}, {0, 0}, work), vekStatusOk);
}

TEST(FilterMedianGetBufferSize, TellsTheSizeOrRefuses) {
  int32_t size = 5;
  for (const auto query : {vekiFilterMedianGetBufferSize_32f, vekiFilterMedianGetBufferSize_64f}) {
    EXPECT_EQ(query({0, 0}, {2, 2}, 2, nullptr), vekStatusNullPointer);
    EXPECT_EQ(query({0, 0}, {2, 2}, 2, &size), vekStatusInvalidSize);
    EXPECT_EQ(query({1, 1}, {2, 2}, 2, &size), vekStatusInvalidMask);
    EXPECT_EQ(query({1, 1}, {3, 3}, 2, &size), vekStatusUnsupportedChannelCount);
    // 46341 * 46341 = 2147488281 is just above INT_MAX, so even one byte for each pixel would be
    // too much.
    EXPECT_EQ(query({1, 1}, {46341, 46341}, 1, &size), vekStatusBufferSizeTooLarge);
    EXPECT_EQ(size, 5);
  }
  const auto expectSizes = [&](auto query, std::initializer_list<std::pair<int, int>> cases) {
    for (const auto& [side, expected] : cases) {
      EXPECT_EQ(query({1, 1}, {side, side}, 1, &size), vekStatusOk);
      EXPECT_EQ(size, expected) << side;
    }
  };
  // Floats take 4 bytes for each pixel under the mask: 65 * 65 * 4 = 16900. The sizes for doubles
  // are 272 times half the mask's pixels, rounded up: 1, 5 and 13 times.
  expectSizes(vekiFilterMedianGetBufferSize_32f, {{3, 36}, {65, 16900}, {67, 17956}, {20001, 1600160004}});
  expectSizes(vekiFilterMedianGetBufferSize_64f, {{1, 272}, {3, 1360}, {5, 3536}});
}

template <class T>
void expectCross(auto filter, int channels, int colours) {
  for (const int reach : {1, 2}) {
    const int side = 2 * reach + 1;
    expectFiltered<T>(
        channels, colours, {side, side}, {reach, reach},
        [&](const T* src, int32_t srcStride, T* dst, int32_t dstStride, VekImageSize roi) {
          // side * 11 repeats the side as a decimal digit, 33 for 3 x 3 and 55 for 5 x 5, the form
          // in which these filters take their mask.
          return filter(src, srcStride, dst, dstStride, roi, side * 11);
        },
        [&](const Picture<T>& src, int x, int y, int c) {
          // The middle belongs to both arms but counts once: it goes in first, and i == reach is
          // skipped. Under 5 x 5 that makes 1 + 2 * 4 = 9 pixels, an odd number, so the median is
          // one of them with four on either side.
          std::vector<T> window = {src(x + reach, y + reach, c)};
          for (int i = 0; i < side; ++i)
            if (i != reach) window.push_back(src(x + i, y + reach, c)), window.push_back(src(x + reach, y + i, c));
          return medianOf(window);
        });
  }
}

TEST(FilterMedianCross, FindsMediansOfCrosses) {
  expectCross<uint8_t>(vekiFilterMedianCross_8u_C1R, 1, 1);
  expectCross<uint8_t>(vekiFilterMedianCross_8u_C3R, 3, 3);
  expectCross<uint8_t>(vekiFilterMedianCross_8u_AC4R, 4, 3);
  expectCross<uint16_t>(vekiFilterMedianCross_16u_C1R, 1, 1);
  expectCross<uint16_t>(vekiFilterMedianCross_16u_C3R, 3, 3);
  expectCross<uint16_t>(vekiFilterMedianCross_16u_AC4R, 4, 3);
  expectCross<int16_t>(vekiFilterMedianCross_16s_C1R, 1, 1);
  expectCross<int16_t>(vekiFilterMedianCross_16s_C3R, 3, 3);
  expectCross<int16_t>(vekiFilterMedianCross_16s_AC4R, 4, 3);
}

// The corners around a cross need not exist: here it ends and begins with its image.
TEST(FilterMedianCross, ReadsNoCorners) {
  for (const auto edge : {GuardedMemory::endsAtGuard, GuardedMemory::beginsAtGuard}) {
    // The middle of the cross is byte 2 * 7 = 14, its arms reach from 12 to 16, and its ends are
    // bytes 0 and 28 of 31. The upper left corner would lie two bytes before the memory.
    const GuardedMemory memory(5 * 7 - 4, edge);
    std::memset(memory.begin(), 9, memory.size());
    uint8_t median = 0;
    EXPECT_EQ(vekiFilterMedianCross_8u_C1R(memory.begin() + 2 * 7, 7, &median, 1, {1, 1}, vekMask5x5), vekStatusOk);
    EXPECT_EQ(median, 9);
  }
}

// --- Colours ------------------------------------------------------------------------------------------------------

template <class T>
T nearestToAll(const Picture<T>& src, int side, int x, int y, int c) {
  const auto at = [&](int i, int channel) { return src(x + i % side, y + i / side, channel); };
  double least = INFINITY;
  T result{};
  for (int i = 0; i < side * side; ++i) {
    double sum = 0;
    for (int j = 0; j < side * side; ++j)
      for (int k = 0; k < 3; ++k) sum += std::abs(at(i, k) - at(j, k));
    // Only a smaller sum replaces the result, so the first of equally near pixels wins. A sum that
    // is NaN or infinite is passed over, and if none is finite, the result stays 0. The colours of
    // a result belong to one pixel, as the calls for other c find the same i.
    if (sum < least) least = sum, result = at(i, c);
  }
  return result;
}

template <class T>
void expectColour(auto filter, int channels) {
  for (const int side : {3, 5})
    expectFiltered<T>(
        channels, 3, {side, side}, {side / 2, side / 2},
        [&](const T* src, int32_t srcStride, T* dst, int32_t dstStride, VekImageSize roi) {
          return filter(src, srcStride, dst, dstStride, roi, side * 11);
        },
        [&](const Picture<T>& src, int x, int y, int c) { return nearestToAll(src, side, x, y, c); });
}

TEST(FilterMedianColor, FindsTheNearestToAllOthers) {
  expectColour<uint8_t>(vekiFilterMedianColor_8u_C3R, 3);
  expectColour<uint8_t>(vekiFilterMedianColor_8u_AC4R, 4);
  expectColour<int16_t>(vekiFilterMedianColor_16s_C3R, 3);
  expectColour<int16_t>(vekiFilterMedianColor_16s_AC4R, 4);
  expectColour<float>(vekiFilterMedianColor_32f_C3R, 3);
  expectColour<float>(vekiFilterMedianColor_32f_AC4R, 4);
}

// Of colours with few values, many are as near as each other. One that is no number, or too bright, changes no window
// that it is not in.
TEST(FilterMedianColor, TakesTheFirstOfTheNearestAndForgetsWhatIsPast) {
  const kit::MaskedExceptions masked;
  for (const float past : {3e38f, INFINITY, NAN})
    for (const int side : {3, 5}) {
      auto src = Picture<float>::random({70, side, 0, GuardedMemory::endsAtGuard}, 3, 1);
      // The lowest bit leaves 8 colours. Sums are then whole numbers up to 24 * 3 = 72 under 5 x
      // 5, few enough for different colours to share the least one.
      src.forEach([](int, int, int, float& value) { value = (float)((int)value & 1); });
      // Column 0 lies in the window at x = 0 and in no other, and row 1 lies under both masks.
      src.set(0, 1, 0, past);
      Picture<float> dst({70 - side + 1, 1, 0, GuardedMemory::endsAtGuard}, 3);
      ASSERT_EQ(vekiFilterMedianColor_32f_C3R(src.data(side / 2, side / 2), src.stride(), dst.data(), dst.stride(),
                                              dst.shape().size(), side * 11), vekStatusOk);
      dst.forEach([&](int x, int, int c, float& value) {
        // The first window is held to less: next to 3e38 differences of 1 vanish, and with
        // INFINITY or NAN the sums can't be ranked, so it stays open which pixel wins. The past
        // value itself must not: the comparison with 1 yields 0 or 1, which equals the value only
        // if that is 0 or 1 itself, apart from its sign.
        if (x > 0) EXPECT_EQ(value, nearestToAll(src, side, x, 0, c)) << x << " after " << past;
        else EXPECT_EQ(std::abs(value), std::abs(value) == 1) << "a pixel with " << past;
      });
    }
}

// --- The middle pixel counts several times ----------------------------------------------------------------------

TEST(FilterMedianWeightedCenter, CountsTheMiddleSoManyTimes) {
  for (const int weight : {1, 3, 5, 7, 9, 11})
    expectFiltered<uint8_t>(
        1, 1, {3, 3}, {1, 1},
        [&](const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride, VekImageSize roi) {
          std::vector<uint8_t> other(roi.width * roi.height);
          // An even weight returns a warning but filters all the same, with the result of the odd
          // weight below it: 4 counts like 3.
          EXPECT_EQ(vekiFilterMedianWeightedCenter3x3_8u_C1R(src, srcStride, other.data(), roi.width, roi, weight + 1),
                    vekStatusEvenWeightWarning);
          const auto status = vekiFilterMedianWeightedCenter3x3_8u_C1R(src, srcStride, dst, dstStride, roi, weight);
          for (int y = 0; y < roi.height; ++y)
            EXPECT_EQ(std::memcmp(&other[y * roi.width], dst + y * dstStride, roi.width), 0);
          return status;
        },
        [&](const Picture<uint8_t>& src, int x, int y, int) {
          // The nine pixels contain the middle once, so weight - 1 more of it go in first. That
          // makes weight + 8 values, odd for odd weights. From 9 on the middle is the majority, 9
          // of 17, and has to come out unchanged.
          std::vector<uint8_t> window(weight - 1, src(x + 1, y + 1));
          for (int i = 0; i < 9; ++i) window.push_back(src(x + i % 3, y + i / 3));
          return medianOf(window);
        });
}

TEST(FilterMedianFromMemory, ChecksPointersSizesStridesAndMaskInThisOrder) {
  int16_t a[64] = {}, b[64];
  for (const auto f : {vekiFilterMedianCross_16s_C3R, vekiFilterMedianColor_16s_C3R}) {
    EXPECT_EQ(f(a, 0, nullptr, 0, {0, 0}, 0), vekStatusNullPointer);
    EXPECT_EQ(f(a, 0, b, 0, {0, 1}, 0), vekStatusInvalidSize);
    EXPECT_EQ(f(a, 1, b, 0, {1, 1}, 0), vekStatusInvalidStep);
    // Strides of 1 pass here even for elements of two bytes, so the check gets as far as the mask.
    for (const VekFixedMask mask : {13, 31, 35}) EXPECT_EQ(f(a, 1, b, 1, {1, 1}, mask), vekStatusInvalidMask);
  }
  uint8_t c[9] = {}, d;
  EXPECT_EQ(vekiFilterMedianWeightedCenter3x3_8u_C1R(c, 0, nullptr, 0, {0, 0}, 0), vekStatusNullPointer);
  EXPECT_EQ(vekiFilterMedianWeightedCenter3x3_8u_C1R(c, 0, &d, 0, {0, 0}, 0), vekStatusInvalidSize);
  EXPECT_EQ(vekiFilterMedianWeightedCenter3x3_8u_C1R(c, 0, &d, 0, {1, 1}, 0), vekStatusInvalidStep);
  EXPECT_EQ(vekiFilterMedianWeightedCenter3x3_8u_C1R(c + 4, 3, &d, 1, {1, 1}, 0), vekStatusWeightTooSmall);
}

}  // namespace
