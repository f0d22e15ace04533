/*
 * Checks derivative and sharpening filters, whose masks are 3 x 3 or 5 x 5 and written as 33 or
 * 55, against sums over small tables of whole weights. forEachDerivative and forEachSharpening
 * list the functions, each with its size query, divisor, mask and kernel, and call a generic
 * function with one Filter after another. expectFilters asks for the work buffer and passes
 * expectPixel on as the model. Separate tests fix the order in which floats are added, since the
 * tolerance of the model would hide it. The rest covers strides, buffer sizes and the order of the
 * checks.
 */
#include "vek/edges.h"

#include <cmath>

#include "kit/border_filter.h"
#include "kit/exceptions.h"

namespace {

using kit::GuardedMemory;

// --- Kernels ------------------------------------------------------------------------------------------------------

// Weights around a pixel, up to two rows and columns away.
struct Kernel {
  // Rows come first and the middle is at [2][2], so at(1, -1) is weight[1][3]. Places that are not
  // set stay 0, which lets a 3 x 3 kernel live in the same table with an empty outer ring.
  int weight[5][5] = {};

  int& at(int dx, int dy) { return weight[dy + 2][dx + 2]; }
  int operator()(int dx, int dy) const { return weight[dy + 2][dx + 2]; }
};

using Weights = std::vector<int>;  // three or five

// down runs from top to bottom and across from left to right. Both must have the same odd length,
// as the reach is taken from down alone. With smooth3 and fall3 the pixel to the left gets 2 * 1 =
// 2 and the one to the right 2 * -1 = -2.
Kernel separable(const Weights& down, const Weights& across) {
  Kernel kernel;
  const int reach = (int)down.size() / 2;
  for (int y = -reach; y <= reach; ++y)
    for (int x = -reach; x <= reach; ++x) kernel.at(x, y) = down[y + reach] * across[x + reach];
  return kernel;
}

// The pixel minus its upper neighbour on one side, -1 for left and 1 for right. No row below is
// read.
Kernel roberts(int side) {
  Kernel kernel;
  kernel.at(0, 0) = 1;
  kernel.at(side, -1) = -1;
  return kernel;
}

// Gives every neighbour the weight -1. A centre of 8 for reach 1, or 24 for reach 2, brings the
// sum of weights to 0, so flat images become 0. Sharpen takes 16, whose sum of 8 its divisor turns
// into 1, so flat images stay as they are. Weights needs round brackets here: braces would make a
// list of two numbers.
Kernel againstNeighbours(int reach, int centre) {
  Kernel kernel = separable(Weights(2 * reach + 1, 1), Weights(2 * reach + 1, -1));
  kernel.at(0, 0) = centre;
  return kernel;
}

const Weights smooth3 = {1, 2, 1}, smooth5 = {1, 4, 6, 4, 1}, scharr = {3, 10, 3}, ones = {1, 1, 1};
// rise counts the far end as positive, the lower row or the right column, and fall is the same
// with its signs turned.
const Weights rise3 = {-1, 0, 1}, rise5 = {-1, -2, 0, 2, 1}, fall3 = {1, 0, -1}, fall5 = {1, 2, 0, -2, -1};
const Weights bend3 = {1, -2, 1}, bend5 = {1, 0, -2, 0, 1};
// The rows sum to -12, 0, 24, 0 and -12, so this kernel too gives 0 on flat images.
const Kernel laplace5 = {{{-1, -3, -4, -3, -1}, {-3, 0, 6, 0, -3}, {-4, 6, 20, 6, -4}, {-3, 0, 6, 0, -3},
                          {-1, -3, -4, -3, -1}}};

// --- The filters --------------------------------------------------------------------------------------------------

using Query = VekStatus(VEK_CALL*)(VekImageSize, VekFixedMask, VekElementType, VekElementType, int32_t, int32_t*);

template <class S, class D>
struct Filter : kit::BorderFilter<S, D, VekFixedMask> {
  Query query;
  // 8 for Sharpen and 1 for all others, so only Sharpen has fractions to round when its pixels are
  // whole numbers.
  int divisor;
  VekFixedMask mask;
  Kernel kernel;
  // Half the side of the mask: 33 / 20 is 1 and 55 / 20 is 2. It is the last member so that a list
  // may leave it out, and only the Roberts filters give it, as 0.
  int rowsBelow = mask / 20;  // that it reads
};

template <class F>
void forEachDerivative(F f) {
// What follows the types fills mask, kernel and, if given, rowsBelow. The divisor of 1 is fixed
// here, unlike in the sharpening macros below, where the lists give it.
#define DERIVATIVE(name, S, D, types, ...)                                                                           \
  f(Filter<S, D>{{vekiFilter##name##Border_##types##_C1R, 1, 1}, vekiFilter##name##BorderGetBufferSize, 1,           \
                 __VA_ARGS__});
// Bytes turn into 16-bit results because the sums are signed and leave the range of a byte: a 3 x
// 3 Sobel filter reaches from -4 * 255 = -1020 to 1020.
#define FLOATS_AND_BYTES(name, ...)                                                                                  \
  DERIVATIVE(name, uint8_t, int16_t, 8u16s, __VA_ARGS__) DERIVATIVE(name, float, float, 32f, __VA_ARGS__)
#define ALL_TYPES(name, ...) FLOATS_AND_BYTES(name, __VA_ARGS__) DERIVATIVE(name, int16_t, int16_t, 16s, __VA_ARGS__)
  // Signs are not the same throughout. SobelVert and PrewittVert take the left side minus the
  // right, SobelNegVert and ScharrVertMask the right minus the left. The Horiz filters take the
  // lower side minus the upper.
  ALL_TYPES(SobelVert, 33, separable(smooth3, fall3))
  ALL_TYPES(SobelVert, 55, separable(smooth5, fall5))
  ALL_TYPES(SobelHoriz, 33, separable(rise3, smooth3))
  ALL_TYPES(SobelHoriz, 55, separable(rise5, smooth5))
  ALL_TYPES(ScharrVertMask, 33, separable(scharr, rise3))
  ALL_TYPES(ScharrHorizMask, 33, separable(rise3, scharr))
  ALL_TYPES(PrewittVert, 33, separable(ones, fall3))
  ALL_TYPES(PrewittHoriz, 33, separable(rise3, ones))
  ALL_TYPES(RobertsDown, 33, roberts(-1), 0)
  ALL_TYPES(RobertsUp, 33, roberts(1), 0)
  FLOATS_AND_BYTES(SobelVertSecond, 33, separable(smooth3, bend3))
  FLOATS_AND_BYTES(SobelVertSecond, 55, separable(smooth5, bend5))
  FLOATS_AND_BYTES(SobelHorizSecond, 33, separable(bend3, smooth3))
  FLOATS_AND_BYTES(SobelHorizSecond, 55, separable(bend5, smooth5))
  FLOATS_AND_BYTES(SobelNegVert, 33, separable(smooth3, rise3))
  FLOATS_AND_BYTES(SobelNegVert, 55, separable(smooth5, rise5))
}

template <class F>
void forEachSharpening(F f) {
// The arguments after the layout start with the divisor, followed by mask and kernel. Source and
// result have the same type T.
#define SHARPENING(name, T, type, layout, channels, colours, ...)                                                    \
  f(Filter<T, T>{{vekiFilter##name##Border_##type##_##layout##R, channels, colours},                                 \
                 vekiFilter##name##BorderGetBufferSize, __VA_ARGS__});
#define ALL_LAYOUTS(name, T, type, ...)                                                                              \
  SHARPENING(name, T, type, C1, 1, 1, __VA_ARGS__) SHARPENING(name, T, type, C3, 3, 3, __VA_ARGS__)                  \
  SHARPENING(name, T, type, C4, 4, 4, __VA_ARGS__) SHARPENING(name, T, type, AC4, 4, 3, __VA_ARGS__)
#define SHARPENINGS(name, ...)                                                                                       \
  ALL_LAYOUTS(name, uint8_t, 8u, __VA_ARGS__) ALL_LAYOUTS(name, int16_t, 16s, __VA_ARGS__)                           \
  ALL_LAYOUTS(name, float, 32f, __VA_ARGS__)
  // Laplace and Hipass share their kernel at 33 and differ only at 55. Sharpen is listed with 33
  // alone, as its size query refuses 55.
  SHARPENINGS(Laplace, 1, 33, againstNeighbours(1, 8))
  SHARPENINGS(Laplace, 1, 55, laplace5)
  SHARPENINGS(Hipass, 1, 33, againstNeighbours(1, 8))
  SHARPENINGS(Hipass, 1, 55, againstNeighbours(2, 24))
  SHARPENINGS(Sharpen, 8, 33, againstNeighbours(1, 16))
}

// --- The model ----------------------------------------------------------------------------------------------------

template <class S, class D>
void expectPixel(const Filter<S, D>& filter, const kit::BorderedPicture<S>& src, int x, int y, int c, D result) {
  // magnitudes adds up the terms without their signs. The tolerance for floats follows from it and
  // not from the sum, which may cancel to nearly 0 while the rounding errors keep the size of its
  // terms.
  double sum = 0, magnitudes = 0;
  // Visits all 25 places but reads only pixels with a weight. The picture holds no more border
  // than the filter needs, so under a 3 x 3 mask the outer ring may not exist.
  for (int dy = -2; dy <= 2; ++dy)
    for (int dx = -2; dx <= 2; ++dx)
      if (const int weight = filter.kernel(dx, dy)) {
        sum += (double)weight * src(x + dx, y + dy, c);
        magnitudes += std::abs((double)weight * src(x + dx, y + dy, c));
      }
  // Whole results take halves to the even number and then stop at the limits of D. Sharpen turns a
  // sum of 20 into 2.5 and then 2, and one of 28 into 3.5 and then 4. 4080, from a pixel of 255
  // among zeros, would be 510 and becomes 255 in bytes.
  const double expected = sum / filter.divisor;
  if constexpr (std::is_same_v<D, float>)
    ASSERT_NEAR(result, expected, magnitudes * 1e-6);
  else
    ASSERT_EQ(result,
              std::clamp<double>(std::rint(expected), std::numeric_limits<D>::min(), std::numeric_limits<D>::max()));
}

template <class S, class D>
void expectFilters(const Filter<S, D>& filter, const kit::Shape& shape, VekBorderMode mode) {
  // The picture gets this many border pixels above, left and right, while the number below can be
  // 0 for the Roberts filters. The lower four bits of a mode are its kind, those above tell which
  // sides lie in memory.
  const int reach = filter.mask / 20;
  // An image of one row may find its upper neighbour below.
  const int below = (mode & 15) == vekBorderMirrorSkipEdge ? reach : filter.rowsBelow;
  // Strides are multiples of the elements' size.
  const kit::Shape evenShape = {shape.width, shape.height, shape.gap / 4 * 4, shape.edge};
  int32_t size = 0;
  // Source and result types are both asked for, since the derivatives of bytes differ in them. A
  // refusal ends the test here, before a run with a buffer of no use.
  ASSERT_EQ(filter.query(shape.size(), filter.mask, filter.element, kit::BorderFilter<D>::element, filter.channels,
                         &size), vekStatusOk);
  kit::expectFiltered(filter, evenShape, filter.mask, {reach, reach, reach, below}, mode, size,
                      [&](const kit::BorderedPicture<S>& src, int x, int y, int c, D result) {
                        expectPixel(filter, src, x, y, c, result);
                      });
}

void expectFiltersWithBorders(auto forEach, const std::vector<VekBorderMode>& kinds) {
  // One counter chooses everything. With the five kinds of the derivatives, i = 7 gives an image
  // that ends at the guard, a gap of 4, the kind kinds[2] = 3 and the sides 7 / 3 = 2, so the mode
  // is 0x23. The sides change only every third step, which lets each of them meet the gaps 0, 4
  // and 8.
  int i = 0;
  for (int width : {1, 2, 3, 4, 5, 9, 18})
    for (int height : {1, 2, 3, 4, 5, 7})
      forEach([&](const auto& filter) {
        const auto edge = ++i % 2 ? GuardedMemory::endsAtGuard : GuardedMemory::beginsAtGuard;
        const VekBorderMode kind = kinds[i % kinds.size()];
        expectFilters(filter, {width, height, i % 3 * 4, edge}, kind | (i / 3 % 16 * 0x10));
      });
}

TEST(Derivatives, AreTakenWithEveryBorderAndSize) {
  expectFiltersWithBorders([](auto f) { forEachDerivative(f); }, {0, 1, 3, 4, 6});
}
TEST(Sharpening, IsDoneWithEveryBorderAndSize) {
  // Kinds 3 and 4 are missing because these filters refuse them, as the test of their arguments
  // shows.
  expectFiltersWithBorders([](auto f) { forEachSharpening(f); }, {0, 1, 6});
}

// Rows are worked on in pieces; borders may come from the one before the last.
TEST(Derivatives, AreTakenOfLongRows) {
  // With 769 columns the mirrored border to the right of column 768 is column 767. If a piece ends
  // after 768 columns, that pixel belongs to the piece before.
  for (const int width : {767, 769, 770, 1700})
    forEachDerivative([=](const auto& filter) {
      expectFilters(filter, {width, 3, 0, GuardedMemory::endsAtGuard}, vekBorderMirrorSkipEdge);
    });
}
TEST(Sharpening, IsDoneOnLongRows) {
  // One pixel more than 768 elements for rows of four, three and one channels: 192 * 4, 256 * 3
  // and 768 * 1.
  for (const int width : {193, 257, 769})
    forEachSharpening([=](const auto& filter) {
      expectFilters(filter, {width, 3, 0, GuardedMemory::endsAtGuard}, vekBorderReplicate);
    });
}

// What a filter of floats asks for.
kit::CallerMemory workFor(Query query, VekImageSize roi, VekFixedMask mask, int channels) {
  int32_t size = 0;
  EXPECT_EQ(query(roi, mask, vekElement32f, vekElement32f, channels, &size), vekStatusOk);
  return kit::CallerMemory(size);
}

// Sums of floats round in the order of the columns, whatever the place in the row and also in place.
TEST(Derivatives, AddTheColumnsOfFloatsFirst) {
  constexpr int width = 21;
  const float big = 16777216;  // to which 1 can't be added
  // Each column is big, 1, 0 or big, 0, 0 from top to bottom.
  for (const bool inPlace : {false, true}) {
    float src[3][width] = {}, dst[width] = {};
    // Ones and zeros come in pairs, so the columns to the left and right of an inner pixel always
    // differ in their middle row. Added from top to bottom, both columns round to big and their
    // difference is 0. Taking differences along the rows first would keep that 1 and give 1 or -1.
    for (int x = 0; x < width; ++x) src[0][x] = big, src[1][x] = x % 4 < 2;
    const VekImageSize roi = {width, 1};
    const kit::CallerMemory work = workFor(vekiFilterPrewittVertBorderGetBufferSize, roi, 33, 1);
    // In place the results replace the middle row only. The rows above and below lie outside the
    // roi and are read as borders from memory, for which the mode has 0x30.
    float* const to = inPlace ? src[1] : dst;
    EXPECT_EQ(vekiFilterPrewittVertBorder_32f_C1R(src[1], sizeof(src[0]), to, sizeof(src[0]), roi, 33,
                                                  vekBorderReplicate | 0x30, 0, work.begin()), vekStatusOk);
    for (int x = 0; x < width; ++x) EXPECT_EQ(to[x], 0) << x << (inPlace ? " in place" : "");
  }
}

TEST(Sharpening, RoundsFloatsInTheOrderOfTheLayout) {
  // The upper neighbours and the pixel itself; all other neighbours are 0.
  const auto laplace = [&](auto filter, int channels, float left, float middle, float right, float centre) {
    // Three rows of three pixels with up to four channels make 36 floats. The pixel is number 4,
    // in the middle, and only the first channel is filled and returned.
    float src[36] = {}, dst[4];
    src[0] = left, src[channels] = middle, src[2 * channels] = right, src[4 * channels] = centre;
    const VekImageSize roi = {1, 1};
    // The empty braces suit both kinds of signature: they are the number 0 for C1, which takes the
    // border's value itself, and a null pointer for the other layouts.
    filter(src + 4 * channels, 3 * channels * (int)sizeof(float), dst, 16, roi, 33, vekBorderFromMemory, {},
           workFor(vekiFilterLaplaceBorderGetBufferSize, roi, 33, channels).begin());
    return dst[0];
  };
  const float big = 16777216;  // to which 1 can't be added, and 9 not to twice as much
// In the formulas below x is nine times the pixel, and left, middle and right are sums of columns,
// the middle one with the pixel in it. In the second case the pixel's 1 is lost beside 2 * big in
// its column. C3 and C4 cancel the columns first and keep the 9, while C1 and AC4 add 9 to 2 *
// big, which rounds to 8 more, and end at 8.
#define EXPECT_ORDER(layout, channels, first, second)                                                                \
  EXPECT_EQ(laplace(vekiFilterLaplaceBorder_32f_##layout##R, channels, 1, big, -big, 0), first) << #layout;          \
  EXPECT_EQ(laplace(vekiFilterLaplaceBorder_32f_##layout##R, channels, -2 * big, 2 * big, 0, 1), second) << #layout;
  EXPECT_ORDER(C1, 1, 0, 8)     // ((x - left) - middle) - right
  EXPECT_ORDER(C3, 3, 0, 9)     // (x - (left + middle)) - right
  EXPECT_ORDER(C4, 4, -1, 9)    // x - (left + (middle + right))
  EXPECT_ORDER(AC4, 4, -1, 8)   // (x - left) - (middle + right)
}

TEST(Sharpening, KeepsWhatIsNotUnderTheMaskOut) {
  const kit::MaskedExceptions masked;
  const kit::Shape shape = {30, 20, 0, GuardedMemory::endsAtGuard};
  kit::Picture<float> src(shape, 1), dst = src;
  src.forEach([](int, int, int, float& value) { value = 0; });
  src.set(9, 8, 0, INFINITY);
  const kit::CallerMemory work = workFor(vekiFilterHipassBorderGetBufferSize, shape.size(), 55, 1);
  EXPECT_EQ(vekiFilterHipassBorder_32f_C1R(src.data(), src.stride(), dst.data(), dst.stride(), shape.size(), 55,
                                           vekBorderReplicate, 0, work.begin()), vekStatusOk);
  // Infinity and NaN both differ from 0, so either may stand in the 25 pixels under the mask.
  // Elsewhere a NaN, left by a sum that was carried past the infinity, counts as wrong.
  dst.forEach([](int x, int y, int, float& value) {
    const bool isUnderMask = std::abs(x - 9) <= 2 && std::abs(y - 8) <= 2;
    EXPECT_EQ(isUnderMask, value != 0) << x << ", " << y;
  });
}

// --- Checks -------------------------------------------------------------------------------------------------------

TEST(Derivatives, CheckTheirArgumentsInThisOrder) {
  int16_t image[16] = {};
  uint8_t work[1024];
  const auto run = [&](int16_t* dst, VekImageSize roi, int srcStride, int dstStride, VekFixedMask mask,
                       VekBorderMode mode) {
    return vekiFilterSobelVertBorder_16s_C1R(image, srcStride, dst, dstStride, roi, mask, mode, 0, work);
  };
  // Each call puts one more argument right and leaves the later ones wrong, so the status names
  // the check that comes first. 3 is an odd stride for 16-bit pixels, 13 no mask and 5 no kind of
  // border.
  EXPECT_EQ(run(nullptr, {0, 0}, 3, 2, 13, 5), vekStatusNullPointer);
  EXPECT_EQ(run(image, {0, 1}, 3, 2, 13, 5), vekStatusInvalidSize);
  EXPECT_EQ(run(image, {1, 1}, 3, 2, 13, 5), vekStatusMisalignedStep);
  EXPECT_EQ(run(image, {1, 1}, 2, 3, 13, 5), vekStatusMisalignedStep);
  EXPECT_EQ(run(image, {1, 1}, 2, 2, 13, 5), vekStatusInvalidMask);
  for (const VekBorderMode mode : {2, 5, 7, 0x106, -1, -10})
    EXPECT_EQ(run(image, {1, 1}, 2, 2, 55, mode), vekStatusInvalidArgument);
  const uint8_t pixel = 0;
  // The same odd stride is accepted for a source of bytes, because it is measured against the size
  // of its own elements.
  EXPECT_EQ(vekiFilterSobelVertBorder_8u16s_C1R(&pixel, 3, image, 2, {1, 1}, 33, 1, 0, work), vekStatusOk);
  // Scharr filters exist for 33 only, though 55 is a mask that others take.
  EXPECT_EQ(vekiFilterScharrVertMaskBorder_16s_C1R(image, 2, image, 2, {1, 1}, 55, 1, 0, work), vekStatusInvalidMask);
  EXPECT_EQ(vekiFilterSobelVertBorder_16s_C1R(image, 2, image, 2, {1, 1}, 33, 1, 0, nullptr), vekStatusNullPointer);
}

TEST(Sharpening, ChecksItsArgumentsInThisOrder) {
  int16_t image[16] = {};
  uint8_t work[1024];
  const auto run = [&](int16_t* dst, VekImageSize roi, VekFixedMask mask, VekBorderMode mode, const int16_t* value) {
    // The stride of 3 bytes is no multiple of a 16-bit element and is accepted all the same,
    // unlike in the derivatives. A wrong mode also has another status here,
    // vekStatusBadBorderType.
    return vekiFilterSharpenBorder_16s_C3R(image, 3, dst, 3, roi, mask, mode, value, work);
  };
  EXPECT_EQ(run(nullptr, {0, 0}, 55, 3, nullptr), vekStatusNullPointer);
  EXPECT_EQ(run(image, {1, 0}, 55, 3, nullptr), vekStatusInvalidSize);
  EXPECT_EQ(run(image, {1, 1}, 55, 3, nullptr), vekStatusInvalidMask);
  for (const VekBorderMode mode : {3, 4, 5, 7, 0x106, -1, -10, 0x100})
    EXPECT_EQ(run(image, {1, 1}, 33, mode, nullptr), vekStatusBadBorderType);
  // Kind 0 needs a value, and its pointer is checked only after mask and mode. Replicating needs
  // none, so the last call succeeds without it.
  EXPECT_EQ(run(image, {1, 1}, 33, 0x70, nullptr), vekStatusNullPointer);
  EXPECT_EQ(run(image, {1, 1}, 33, vekBorderReplicate, nullptr), vekStatusOk);
}

// Images with their last row first, or one row over and over.
TEST(Sharpening, TakesAnyStride) {
  const uint8_t src[] = {0, 0, 0, 0, 9, 0, 0, 0, 0};
  uint8_t dst[9], reversed[9], repeated[9], work[1024];
  const auto run = [&](const uint8_t* from, int srcStride, uint8_t* to) {
    EXPECT_EQ(vekiFilterLaplaceBorder_8u_C1R(from, srcStride, to, 3, {3, 3}, 33, vekBorderReplicate, 0, work),
              vekStatusOk);
  };
  run(src, 3, dst);
  // Begins at the last row and steps upwards. The image is the same from either end, so the
  // results match without turning them over.
  run(src + 6, -3, reversed);
  EXPECT_TRUE(std::equal(dst, dst + 9, reversed));
  // With a stride of 0 each row reads 0, 9, 0. In the middle column this gives 8 * 9 - 2 * 9 = 54,
  // and in the outer ones -3 * 9 = -27, which a byte holds as 0.
  run(src + 3, 0, repeated);
  for (int i = 0; i < 9; ++i) EXPECT_EQ(repeated[i], i % 3 == 1 ? 54 : 0);
}

TEST(EdgeFilters, TellTheSizeOfTheirWorkBuffer) {
  // Sizes are compared to the byte, so a change in how the filters divide their buffer shows here
  // even if the results stay right. An image of one pixel needs a buffer too.
  const struct {
    Query query;
    VekImageSize roi;
    VekFixedMask mask;
    VekElementType src, dst;
    int channels, size;
  } cases[] = {
      {vekiFilterSobelVertBorderGetBufferSize, {100, 50}, 33, 7, 7, 1, 2112},
      {vekiFilterSobelHorizBorderGetBufferSize, {100, 50}, 55, 7, 7, 1, 4384},
      {vekiFilterScharrVertMaskBorderGetBufferSize, {100, 50}, 33, 13, 13, 1, 3328},
      {vekiFilterSobelNegVertBorderGetBufferSize, {100, 50}, 55, 1, 7, 1, 768},
      {vekiFilterRobertsUpBorderGetBufferSize, {1, 1}, 33, 7, 7, 1, 160},
      {vekiFilterSobelVertSecondBorderGetBufferSize, {640, 480}, 55, 13, 13, 1, 46240},
      {vekiFilterLaplaceBorderGetBufferSize, {100, 50}, 33, 1, 1, 1, 576},
      {vekiFilterLaplaceBorderGetBufferSize, {100, 50}, 55, 1, 1, 1, 3360},
      {vekiFilterSharpenBorderGetBufferSize, {100, 50}, 33, 7, 7, 3, 3136},
      {vekiFilterLaplaceBorderGetBufferSize, {320, 240}, 55, 13, 13, 4, 92576},
      {vekiFilterHipassBorderGetBufferSize, {3, 100}, 33, 1, 1, 1, 576},
      {vekiFilterHipassBorderGetBufferSize, {100, 50}, 55, 13, 13, 4, 11680},
      {vekiFilterHipassBorderGetBufferSize, {5, 5}, 55, 1, 1, 1, 160},
  };
  int32_t size = 0;
  for (const auto& c : cases) {
    EXPECT_EQ(c.query(c.roi, c.mask, c.src, c.dst, c.channels, &size), vekStatusOk);
    EXPECT_EQ(size, c.size);
  }
}

TEST(EdgeFilters, RefuseSizesInThisOrder) {
  int32_t size = 5;
  for (const Query query : {vekiFilterSobelVertBorderGetBufferSize, vekiFilterLaplaceBorderGetBufferSize}) {
    // As in the tests of the filters, each call keeps the faults that are checked later: pointer,
    // size, mask, types, channels and last the size of the buffer.
    EXPECT_EQ(query({0, 0}, 13, 2, 2, 2, nullptr), vekStatusNullPointer);
    EXPECT_EQ(query({0, 1}, 13, 2, 2, 2, &size), vekStatusInvalidSize);
    EXPECT_EQ(query({1, 1}, 13, 2, 2, 2, &size), vekStatusInvalidMask);
    EXPECT_EQ(query({1, 1}, 55, 13, 1, 2, &size), vekStatusUnsupportedDataType);
    EXPECT_EQ(query({1, 1}, 55, 13, 13, 2, &size), vekStatusUnsupportedChannelCount);
    EXPECT_EQ(query({INT32_MAX, INT32_MAX}, 55, 13, 13, 1, &size), vekStatusBufferSizeTooLarge);
  }
  // A single row can already be too much: 16000000 pixels of four floats are 256000000 bytes, and
  // the buffer has to fit an int32_t.
  EXPECT_EQ(vekiFilterLaplaceBorderGetBufferSize({16000000, 1}, 55, 13, 13, 4, &size), vekStatusBufferSizeTooLarge);
  const struct { VekElementType src, dst; } types[] = {{1, 1}, {1, 13}, {7, 13}, {13, 7}, {5, 7}};
  for (const auto& [src, dst] : types)
    EXPECT_EQ(vekiFilterSobelVertBorderGetBufferSize({1, 1}, 33, src, dst, 1, &size), vekStatusUnsupportedDataType);
  // What a filter does not take comes before everything else.
  for (const Query query : {vekiFilterPrewittVertBorderGetBufferSize, vekiFilterSharpenBorderGetBufferSize})
    EXPECT_EQ(query({0, 0}, 55, 0, 0, 0, nullptr), vekStatusInvalidMask);
  // Even a null pointer and an empty image are reported after a mask that the filter lacks. For
  // the second derivatives, which have no 16-bit version, the source type comes first in the same
  // way, here before a mask of 0.
  EXPECT_EQ(vekiFilterHipassBorderGetBufferSize({0, 0}, 13, 0, 0, 0, nullptr), vekStatusInvalidMask);
  EXPECT_EQ(vekiFilterSobelHorizSecondBorderGetBufferSize({0, 0}, 0, 7, 0, 0, nullptr), vekStatusUnsupportedDataType);
  // None of the refusals above may have written to size.
  EXPECT_EQ(size, 5);
}

}  // namespace
