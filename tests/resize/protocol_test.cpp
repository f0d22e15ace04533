// Sizes, queries, statuses, and what tiles, strides and specs may be.
#include <climits>
#include <cmath>
#include <cstring>

#include "kit/arithmetic.h"
#include "kit/exceptions.h"
#include "resize/resizer.h"

namespace {

using namespace resize;
using kit::GuardedMemory;
using kit::Picture;

constexpr VekImageSize big = {640, 480}, half = {320, 240};

// --- The size query ---

struct SizeCase {
  VekImageSize src, dst;
  VekInterpolationMethod method;
  int antialiasing;
  VekStatus status;
  int specSize = -1, initSize = -1;  // untouched on refusal
};

// The 8u query's type serves for the others as well, as they share its signature. Both outputs
// start at -1, the default of SizeCase, so a refused call that writes to either of them fails.
void expectSizes(std::initializer_list<SizeCase> cases, decltype(vekiResizeGetSize_8u)* getSize) {
  for (const SizeCase& c : cases) {
    int32_t specSize = -1, initSize = -1;
    EXPECT_EQ(getSize(c.src, c.dst, c.method, c.antialiasing, &specSize, &initSize), c.status);
    EXPECT_TRUE(specSize == c.specSize && initSize == c.initSize)
        << specSize << " and " << initSize << " bytes for method " << c.method << ", antialiasing " << c.antialiasing;
  }
}

TEST(ResizeSizes, OfSpecsAndTheirBuffers) {
  // Antialiasing while shrinking needs more of both blocks: for linear the spec grows from 4852 to
  // 20468 bytes and the buffer from 64 to 4672.
  expectSizes({{big, half, vekInterpNearest, 0, vekStatusOk, 2548, 64},
               {big, half, vekInterpLinear, 0, vekStatusOk, 4852, 64},
               {big, half, vekInterpCubic, 0, vekStatusOk, 12276, 2368},
               {big, half, vekInterpLanczos, 0, vekStatusOk, 17268, 2368},
               {big, half, vekInterpSuperSampling, 0, vekStatusOk, 516, 64},
               {big, half, vekInterpLinear, 1, vekStatusOk, 20468, 4672},
               {big, half, vekInterpLanczos, 1, vekStatusOk, 56308, 4672},
               {half, big, vekInterpLinear, 1, vekStatusOk, 16244, 9024},
               {half, big, vekInterpCubic, 1, vekStatusOk, 22644, 9024},
               {{5, 5}, {4, 4}, vekInterpSuperSampling, 0, vekStatusOk, 4 * (8 + 32) * 2 + 244, 64}},
              vekiResizeGetSize_8u);
  // With the flag, enough for both linear initialisations.
  expectSizes({{big, half, vekInterpLinear, 0, vekStatusOk, 7104, 64},
               {big, half, vekInterpLinear, 1, vekStatusOk, 20468, 64},
               {{2, 2}, {1, 1}, vekInterpLinear, 1, vekStatusOk, 960, 64}},
              vekiResizeGetSize_64f);
}

TEST(ResizeSizes, AreTheSameInEveryRoundingMode) {
  // Built before the loop, so the spec stays the same and only the queries run under the changed
  // arithmetic. A size worked out in floating point could otherwise change with the rounding mode.
  const Resizer<uint8_t> super(area, {5482, 1}, {4738, 1}, 1);
  kit::inEachArithmetic([&] {
    expectSizes({{{1879, 452}, {21, 3}, vekInterpLanczos, 1, vekStatusOk, 112436, 576}}, vekiResizeGetSize_8u);
    int32_t size = 0;
    EXPECT_EQ(vekiResizeGetBufferSize_8u(super.spec(), {4617, 1}, 1, &size), vekStatusOk);
    EXPECT_EQ(size, 4 * 5344 + 4 + 4 + 96);
    EXPECT_EQ(vekiResizeFilterGetSize_8u_C1R({1, 7138261}, {1, 3}, 0, &size), vekStatusOk);
    EXPECT_EQ(size, 228424496);
  });
}

TEST(ResizeSizes, AreRefusedInTheOrderOfTheChecks) {
  // Cases combine faults to show which check comes first. A width of 0 counts as empty although
  // the height is negative; a negative height goes before the unknown method 3, and that before
  // its combination with antialiasing. Super-sampling may not enlarge even one side: 241 rows from
  // 240 are refused.
  expectSizes({{{0, -1}, half, 3, 0, vekStatusEmptyRegionWarning},
               {{1, -1}, half, 3, 0, vekStatusInvalidSize},
               {{1, 1}, half, 3, 1, vekStatusUnsupportedInterpolation},
               {{1, 1}, half, vekInterpNearest, 1, vekStatusCombinationNotImplemented},
               {half, big, vekInterpSuperSampling, 1, vekStatusCombinationNotImplemented},
               {{1, 1}, half, 0, 0, vekStatusCombinationNotImplemented},
               {{1, 2}, half, vekInterpLinear, 0, vekStatusInvalidSize},
               {{4, 3}, half, vekInterpCubic, 1, vekStatusInvalidSize},
               {{3, 4}, half, vekInterpLanczos, 0, vekStatusInvalidSize},
               {half, {320, 241}, vekInterpSuperSampling, 0, vekStatusInvalidSize},
               {half, {INT_MAX, 1}, vekInterpNearest, 0, vekStatusInvalidSize},
               {half, {1, INT_MAX}, vekInterpLanczos, 1, vekStatusInvalidSize},
               {{INT_MAX, 4}, {1, 1}, vekInterpLanczos, 1, vekStatusInvalidSize}},
              vekiResizeGetSize_32f);
  // Doubles have neither cubic nor super-sampling. Cubic is refused for that before its 1 x 1
  // source is found too small, whereas super-sampling that enlarges is refused for its size first.
  expectSizes({{{1, 1}, half, vekInterpCubic, 0, vekStatusCombinationNotImplemented},
               {half, big, vekInterpSuperSampling, 0, vekStatusInvalidSize},
               {big, half, vekInterpSuperSampling, 0, vekStatusCombinationNotImplemented},
               {{2, 1}, half, vekInterpLinear, 0, vekStatusInvalidSize},
               {half, {INT_MAX, 1}, vekInterpLinear, 0, vekStatusInvalidSize}},
              vekiResizeGetSize_64f);
  int32_t size;
  // A null output pointer, whichever of the two it is, goes before the empty source.
  EXPECT_EQ(vekiResizeGetSize_8u({0, 0}, half, 1, 0, &size, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiResizeGetSize_8u({0, 0}, half, 1, 0, nullptr, &size), vekStatusNullPointer);
}

// --- Initialisations ---

template <class... More>
void expectInitStatuses(VekStatus (VEK_CALL* init)(VekImageSize, VekImageSize, More...), int least, auto run) {
  // More stands for whatever init takes after the two sizes. The caller's run supplies those
  // arguments, so one list of cases serves initialisers of different signatures. Least is the
  // smallest source side that the method accepts.
  EXPECT_EQ(run(init, VekImageSize{0, -1}, half), vekStatusEmptyRegionWarning);
  EXPECT_EQ(run(init, half, VekImageSize{0, 1}), vekStatusEmptyRegionWarning);
  EXPECT_EQ(run(init, half, VekImageSize{-1, 1}), vekStatusInvalidSize);
  // With least = 1 the width here is 0, which is reported as empty and not as too small.
  EXPECT_EQ(run(init, VekImageSize{least - 1, least}, half),
            least == 1 ? vekStatusEmptyRegionWarning : vekStatusInvalidSize);
  EXPECT_EQ(run(init, VekImageSize{least, least}, VekImageSize{1, 1}), vekStatusOk);
}

TEST(ResizeInit, TestsEverythingBeforeItWrites) {
  alignas(64) uint8_t memory[4096], buffer[512];
  const auto spec = (VekResizeSpec*)memory;
  // The status; a spec may only have changed where that is none.
  const auto checked = [&](auto init, auto... arguments) {
    // The whole block is filled before each call, so that a write shows. The comparison below
    // works both ways: a refusal must leave every byte, and a success must change at least one.
    std::memset(memory, 7, sizeof(memory));
    const VekStatus status = init(arguments...);
    const bool untouched = std::all_of(memory, memory + sizeof(memory), [](uint8_t byte) { return byte == 7; });
    EXPECT_EQ(untouched, status != vekStatusOk);
    return status;
  };
  const auto plain = [&](auto init, VekImageSize src, VekImageSize dst) { return checked(init, src, dst, spec); };
  expectInitStatuses(vekiResizeNearestInit_8u, 1, plain);
  expectInitStatuses(vekiResizeLinearInit_8u, 2, plain);
  expectInitStatuses(vekiResizeLinearInit_32f, 2, plain);
  expectInitStatuses(vekiResizeLinearInit_64f, 2, plain);
  expectInitStatuses(vekiResizeCubicInit_8u, 4, [&](auto init, VekImageSize src, VekImageSize dst) {
    return checked(init, src, dst, 0.0f, 0.5f, spec, buffer);
  });
  // A kernel of n lobes takes 2 * n pixels in each direction, so the smallest source side is 4 for
  // two lobes and 6 for three.
  for (const uint32_t lobes : {2, 3})
    expectInitStatuses(vekiResizeLanczosInit_8u, 2 * lobes, [&](auto init, VekImageSize src, VekImageSize dst) {
      return checked(init, src, dst, lobes, spec, buffer);
    });
  // The lobe count is checked before the size, as a source of 1 x 1 would be too small as well.
  EXPECT_EQ(checked(vekiResizeLanczosInit_8u, VekImageSize{1, 1}, half, 4u, spec, buffer),
            vekStatusCombinationNotImplemented);
  // Null pointers go before the empty source that these four calls also have.
  EXPECT_EQ(vekiResizeNearestInit_16u({0, 0}, half, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiResizeLinearInit_16s({0, 0}, half, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiResizeCubicInit_32f({0, 0}, half, 0, 0, spec, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiResizeLanczosInit_16u({0, 0}, half, 2, nullptr, buffer), vekStatusNullPointer);
}

TEST(ResizeInit, LeavesTheFloatingPointControlAsItWas) {
  const uint32_t before = _mm_getcsr();
  const Resizer<uint8_t> cubicResizer(cubic, big, half, 1), lanczosResizer(lanczos3, big, half, 1);
  // Bits 6 to 15 of the MXCSR register hold the rounding and denormal modes and the exception
  // masks, and bit 4 is the sticky underflow flag. Other flags, such as the one for inexact
  // results, may be raised by an initialisation and are not compared.
  constexpr uint32_t controls = 0xFFC0, underflow = 0x10;
  EXPECT_EQ(_mm_getcsr() & (controls | underflow), before & (controls | underflow));
}

// --- Queries on a spec ---

TEST(ResizeQueries, TellTheWorkSize) {
  // A tile wider than the destination brings a warning and no error, and the size is still told:
  // for INT_MAX columns it is the same 9984 bytes as for 320.
  const auto workSize = [](Method method, VekImageSize tile, int channels, bool antialiasing = false,
                           VekImageSize from = big, VekImageSize to = half) {
    const Resizer<uint8_t> resizer(method, from, to, channels, antialiasing);
    int32_t size = 0;
    EXPECT_EQ(vekiResizeGetBufferSize_8u(resizer.spec(), tile, channels, &size),
              tile.width > to.width ? vekStatusRegionClippedWarning : vekStatusOk);
    return size;
  };
  // From nearest to linear, to cubic and to Lanczos with three lobes, each step adds 7680 bytes,
  // as much as two rows of 320 pixels with three floats each.
  EXPECT_EQ(workSize(nearest, half, 3), 2304);
  EXPECT_EQ(workSize(linear, half, 3), 9984);
  EXPECT_EQ(workSize(cubic, half, 3), 17664);
  EXPECT_EQ(workSize(lanczos3, half, 3), 25344);
  EXPECT_EQ(workSize(linear, {INT_MAX, 240}, 3), 9984);
  EXPECT_EQ(workSize(area, half, 3), 7788);
  // Five rows make three: each is part of up to three.
  EXPECT_EQ(workSize(area, {100, 240}, 3, false, {640, 500}, {320, 300}), 12 * 224 * 3 + 4 * 3 + 4 * 3 * 3 + 96);
  // Antialiasing is told the taps of the positions at the edges, too: of three, and of one.
  EXPECT_EQ(workSize(lanczos3, half, 3, true), 52928);
  EXPECT_EQ(workSize(linear, half, 3, true), 21664);
  int32_t size = 0;
  // The temporary Resizer lives until the end of the full expression, so its spec is still there
  // while the query runs.
  EXPECT_EQ(vekiResizeGetBufferSize_64f(Resizer<double>(linear, big, half, 3).spec(), half, 3, &size), vekStatusOk);
  EXPECT_EQ(size, 18496);
}

TEST(ResizeQueries, PlaceATileInTheSource) {
  const auto expectRegion = [](Method method, VekImageSize src, VekImageSize dst, VekImageRect tile, VekStatus status,
                               VekImageRect expected) {
    const Resizer<uint16_t> resizer(method, src, dst, 1);
    VekImagePoint offset, again;
    VekImageSize size;
    EXPECT_EQ(vekiResizeGetSrcRoi_16u(resizer.spec(), tile, &offset, &size), status);
    // Both queries must agree on the first source pixel of a tile.
    EXPECT_EQ(vekiResizeGetSrcOffset_16u(resizer.spec(), {tile.x, tile.y}, &again), vekStatusOk);
    EXPECT_TRUE(offset.x == expected.x && offset.y == expected.y && again.x == offset.x && again.y == offset.y)
        << offset.x << ", " << offset.y;
    EXPECT_TRUE(size.width == expected.width && size.height == expected.height) << size.width << " x " << size.height;
  };
  // Output 319 lies at 319.5 * 2 - 0.5 = 638.5, so the last index is 638 and the region 639 wide.
  // The neighbour to its right is not counted here; it belongs to the border, which has a query of
  // its own.
  expectRegion(linear, big, half, {0, 0, 320, 240}, vekStatusOk, {0, 0, 639, 479});
  // Columns 100 to 109 lie at 200.5 to 218.5, so indexes 200 to 218 make a width of 19.
  expectRegion(linear, big, half, {100, 50, 10, 1}, vekStatusOk, {200, 100, 19, 1});
  // The width is cut to the 5 columns from x = 2 on, with a warning. Rows 3 to 6 read source rows
  // 1 to 3.
  expectRegion(nearest, {7, 9}, {7, 18}, {2, 3, INT_MAX, 4}, vekStatusRegionClippedWarning, {2, 1, 5, 3});
  // Eight rows from row 7 on reach past the edge, yet bring no warning, as the tile is no larger
  // than the destination. The position at -0.25 has index -1, which leaves a width of 0 at offset
  // 0.
  expectRegion(cubic, {4, 4}, {8, 8}, {0, 7, 1, 8}, vekStatusOk, {0, 3, 0, 1});  // its first position lies at -0.25
  // The ratio is rounded before the product: 49 times 1/49 is just below 1.
  expectRegion(linear, {2, 2}, {98, 98}, {49, 49, 1, 1}, vekStatusOk, {0, 0, 1, 1});

  VekBorderWidths widths;
  EXPECT_EQ(vekiResizeGetBorderSize_8u(Resizer<uint8_t>(lanczos3, big, half, 1).spec(), &widths), vekStatusOk);
  EXPECT_TRUE(widths.left == 3 && widths.top == 3 && widths.right == 3 && widths.bottom == 3);
  EXPECT_EQ(vekiResizeGetBorderSize_8u(Resizer<uint8_t>(nearest, big, half, 1).spec(), &widths), vekStatusOk);
  EXPECT_TRUE(widths.left == 0 && widths.top == 0 && widths.right == 0 && widths.bottom == 0);
}

template <class T>
void expectQueries() {
  const Resizer<T> resizer(linear, {10, 8}, {5, 4}, 1);
  VekBorderWidths widths{};
  VekImagePoint offset{};
  VekImageSize size{};
  EXPECT_EQ(Functions<T>::getBorderSize(resizer.spec(), &widths), vekStatusOk);
  EXPECT_EQ(widths.left + widths.top + widths.right + widths.bottom, 4);
  // Columns 1 to 3 lie at 2.5 to 6.5, so indexes 2 to 6 make a width of 5; row 2 lies at 4.5 and
  // begins at 4.
  EXPECT_EQ(Functions<T>::getSrcRoi(resizer.spec(), {1, 2, 3, 1}, &offset, &size), vekStatusOk);
  EXPECT_TRUE(offset.x == 2 && offset.y == 4 && size.width == 5 && size.height == 1);
}

TEST(ResizeQueries, AnswerForEveryType) {
  expectQueries<uint8_t>();
  expectQueries<uint16_t>();
  expectQueries<int16_t>();
  expectQueries<float>();
  expectQueries<double>();
}

TEST(ResizeQueries, RefuseInTheOrderOfTheirChecks) {
  const Resizer<float> resizer(linear, big, half, 1);
  // Specs of every element type share the type VekResizeSpec, so the compiler accepts this one for
  // doubles in a call for floats, and the mismatch has to be found at run time.
  const Resizer<double> foreign(linear, big, half, 1);
  int32_t size;
  EXPECT_EQ(vekiResizeGetBufferSize_32f(nullptr, {0, 0}, 2, &size), vekStatusNullPointer);
  // From here on the calls drop one fault at a time: the empty width, the foreign spec, the
  // channel count of 2, and at last only the negative height is left.
  EXPECT_EQ(vekiResizeGetBufferSize_32f(foreign.spec(), {0, -1}, 2, &size), vekStatusEmptyRegionWarning);
  EXPECT_EQ(vekiResizeGetBufferSize_32f(foreign.spec(), {1, -1}, 2, &size), vekStatusSpecMismatch);
  EXPECT_EQ(vekiResizeGetBufferSize_32f(resizer.spec(), {1, -1}, 2, &size), vekStatusUnsupportedChannelCount);
  EXPECT_EQ(vekiResizeGetBufferSize_32f(resizer.spec(), {1, -1}, 3, &size), vekStatusInvalidSize);

  VekBorderWidths widths;
  EXPECT_EQ(vekiResizeGetBorderSize_32f(resizer.spec(), nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiResizeGetBorderSize_64f(resizer.spec(), &widths), vekStatusSpecMismatch);

  VekImagePoint offset;
  VekImageSize region;
  EXPECT_EQ(vekiResizeGetSrcOffset_32f(foreign.spec(), {-1, 0}, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiResizeGetSrcOffset_32f(foreign.spec(), {-1, 0}, &offset), vekStatusSpecMismatch);
  // Each point lies just outside one side of the 320 x 240 destination; the last valid column and
  // row are 319 and 239.
  for (const VekImagePoint p : {VekImagePoint{-1, 0}, {0, -1}, {320, 0}, {0, 240}}) {
    EXPECT_EQ(vekiResizeGetSrcOffset_32f(resizer.spec(), p, &offset), vekStatusNotWithinLimits);
    EXPECT_EQ(vekiResizeGetSrcRoi_32f(resizer.spec(), {p.x, p.y, 1, 1}, &offset, &region), vekStatusNotWithinLimits);
  }
  EXPECT_EQ(vekiResizeGetSrcRoi_32f(foreign.spec(), {-1, 0, 0, 1}, &offset, nullptr), vekStatusNullPointer);
  // A tile without width is an invalid size here, while the buffer query above calls it empty. It
  // goes before the foreign spec, which in turn goes before the position outside.
  EXPECT_EQ(vekiResizeGetSrcRoi_32f(foreign.spec(), {-1, 0, 0, 1}, &offset, &region), vekStatusInvalidSize);
  EXPECT_EQ(vekiResizeGetSrcRoi_32f(foreign.spec(), {-1, 0, 1, 1}, &offset, &region), vekStatusSpecMismatch);
}

// --- Operations ---

TEST(ResizeTiles, RefuseInTheOrderOfTheirChecks) {
  const VekImageSize src = {8, 8}, dst = {6, 6};
  // A row of 8 source words takes 16 bytes and one of 6 destination words 12, so the strides of 15
  // and 11 below fall short by a single byte.
  const Resizer<uint16_t> linearSpec(linear, src, dst, 1), cubicSpec(cubic, src, dst, 1);
  const Resizer<uint8_t> byteSpec(linear, src, dst, 1);
  const Resizer<double> foreign(linear, src, dst, 1);
  uint16_t from[64] = {}, to[36] = {};
  uint8_t work[1024];

  struct Call {
    const VekResizeSpec* spec;
    VekImageSize size;
    int srcStride, dstStride;
    VekImagePoint offset;
    VekBorderMode mode;
    VekStatus status;
  };
  // Each call mends the fault that the one before was refused for.
  const Call calls[] = {
      {nullptr, {0, -1}, 15, 12, {6, 0}, 8, vekStatusNullPointer},
      {foreign.spec(), {0, -1}, 15, 12, {6, 0}, 8, vekStatusEmptyRegionWarning},
      {foreign.spec(), {1, -1}, 15, 12, {6, 0}, 8, vekStatusSpecMismatch},
      {cubicSpec.spec(), {1, -1}, 15, 12, {6, 0}, 8, vekStatusInvalidSize},
      {cubicSpec.spec(), {1, 1}, 15, 12, {6, 0}, 8, vekStatusInvalidStep},
      {cubicSpec.spec(), {1, 1}, 16, 11, {6, 0}, 8, vekStatusInvalidStep},
      {cubicSpec.spec(), {1, 1}, 16, 12, {6, 0}, 8, vekStatusNotWithinLimits},
      {cubicSpec.spec(), {1, 1}, 16, 12, {0, -1}, 8, vekStatusNotWithinLimits},
      {cubicSpec.spec(), {1, 1}, 16, 12, {5, 0}, 8, vekStatusCombinationNotImplemented},
      {byteSpec.spec(), {1, 1}, 16, 12, {5, 0}, 8, vekStatusSpecMismatch},
      {linearSpec.spec(), {1, 1}, 16, 12, {5, 0}, 8, vekStatusBadBorderType},
      {linearSpec.spec(), {1, 1}, 16, 12, {5, 0}, 0x101, vekStatusBadBorderType},
      {linearSpec.spec(), {1, 1}, 16, 12, {5, 0}, vekBorderConstant, vekStatusCombinationNotImplemented},
      {linearSpec.spec(), {1, 1}, 16, 12, {5, 0}, vekBorderMirrorWithEdge, vekStatusCombinationNotImplemented},
      {linearSpec.spec(), {1, 1}, 16, 12, {5, 0}, vekBorderReplicate, vekStatusOk}};
  for (const Call& c : calls) {
    EXPECT_EQ(vekiResizeLinear_16u_C1R(from, c.srcStride, to, c.dstStride, c.offset, c.size, c.mode, nullptr, c.spec,
                                       work), c.status);
    // Nearest takes no border mode, so it can share only the refusals that come before that check.
    // The byte spec is left out because it was made for linear, a second fault where nearest is
    // called.
    if (c.mode == 8 && c.status != vekStatusBadBorderType && c.spec != byteSpec.spec()) {
      EXPECT_EQ(vekiResizeNearest_16u_C1R(from, c.srcStride, to, c.dstStride, c.offset, c.size, c.spec, work),
                c.status);
    }
  }
  // A spec serves only the method it was made for, even where size, type and strides all fit.
  EXPECT_EQ(vekiResizeCubic_16u_C1R(from, 16, to, 12, {0, 0}, dst, 1, nullptr, linearSpec.spec(), work),
            vekStatusCombinationNotImplemented);
  EXPECT_EQ(vekiResizeLanczos_16u_C1R(from, 16, to, 12, {0, 0}, dst, 1, nullptr, cubicSpec.spec(), work),
            vekStatusCombinationNotImplemented);
  // The strides of 9 and 7 are long enough for rows of 8 and 6 bytes, so nothing but the element
  // type of the spec is at fault.
  EXPECT_EQ(vekiResizeLinear_8u_C1R((uint8_t*)from, 9, (uint8_t*)to, 7, {0, 0}, dst, 1, nullptr, linearSpec.spec(),
                                    work), vekStatusSpecMismatch);
  for (uint16_t value : to) EXPECT_EQ(value, 0);
}

template <class T>
void expectTilesLikeTheWhole(VekImageSize src) {
  static constexpr VekImageSize dst = {57, 37};
  forEachResize<T>([&](Method method, int channels) {
    const auto from = Picture<T>::random({src.width, src.height, 0, GuardedMemory::endsAtGuard}, channels, 1);
    Picture<T> whole({dst.width, dst.height, 0, GuardedMemory::endsAtGuard}, channels);
    Picture<T> tiled = whole;
    const Resizer<T> resize(method, src, dst, channels);
    EXPECT_EQ(resize(from, whole), vekStatusOk);
    // Steps of 13 columns and 6 rows over 57 x 37 leave a last column of tiles 5 pixels wide and a
    // last row one pixel high, so narrow remainders are covered too.
    for (int y = 36; y >= 0; y -= 6)  // from the bottom: the rows above are still to come
      for (int x = 0; x < dst.width; x += 13) {
        // The last ones reach past the edge; a tile larger than the destination is clipped as well.
        const bool all = x == 52 && y == 36;
        // The source is passed from its first pixel for every tile, but the destination from the
        // tile's own first pixel. The rectangle tells the resizer which part of the whole is
        // meant.
        EXPECT_EQ(resize(from.data(), from.stride(), tiled.data(x, y), tiled.stride(),
                         {x, y, all ? INT_MAX : 13, all ? INT_MAX : 6}),
                  all ? vekStatusRegionClippedWarning : vekStatusOk);
      }
    ASSERT_EQ(tiled, whole) << "method " << method << ", " << channels << " channels";
  });
}

TEST(ResizeTiles, MakeTheSamePixelsAsTheWhole) {
  // The first source grows in both directions; the second shrinks across, from 73 to 57, and grows
  // down, from 9 to 37.
  for (const VekImageSize src : {VekImageSize{41, 23}, {73, 9}}) {
    expectTilesLikeTheWhole<uint8_t>(src);
    expectTilesLikeTheWhole<uint16_t>(src);
    expectTilesLikeTheWhole<float>(src);
    expectTilesLikeTheWhole<double>(src);
  }
}

// Who reads a file tile by tile has the source region with its border, and no more.
template <class T>
void expectTileOfAPart(Method method, int channels, bool antialiasing) {
  constexpr VekImageSize src = {90, 60}, dst = {40, 41};
  constexpr VekImageRect tile = {11, 9, 7, 6};
  const Resizer<T> resize(method, src, dst, channels, antialiasing);
  VekImagePoint from;
  VekImageSize size;
  VekBorderWidths widths;
  EXPECT_EQ(Functions<T>::getSrcRoi(resize.spec(), tile, &from, &size), vekStatusOk);
  EXPECT_EQ(Functions<T>::getBorderSize(resize.spec(), &widths), vekStatusOk);
  // Source position of the part's first pixel. For linear without antialiasing, columns 11 to 17
  // lie at 25.375 to 38.875 and rows 9 to 14 at about 13.4 to 20.7, so the region starts at 25, 13
  // and measures 14 x 8. A border of one pixel on each side makes a part of 16 x 10 from 24, 12.
  const VekImagePoint first{from.x - widths.left, from.y - widths.top};
  const auto whole = Picture<T>::random({src.width, src.height, 0, GuardedMemory::endsAtGuard}, channels, 1);
  Picture<T> expected({tile.width, tile.height, 0, GuardedMemory::endsAtGuard}, channels), result = expected;
  EXPECT_EQ(resize(whole.data(), whole.stride(), expected.data(), expected.stride(), tile), vekStatusOk);
  for (const auto edge : {GuardedMemory::endsAtGuard, GuardedMemory::beginsAtGuard}) {
    Picture<T> part({widths.left + size.width + widths.right, widths.top + size.height + widths.bottom, 0, edge},
                    channels);
    // Copies the region and its border out of the whole, which works because the tile lies far
    // enough inside for the border to consist of real pixels.
    part.forEach([&](int x, int y, int c, T& value) { value = whole(first.x + x, first.y + y, c); });
    // The call expects the address of the source's pixel 0, 0, so the part's address is moved back
    // by its place in the whole. Only the part is in memory; with the guard at its end and then at
    // its start, a read beyond it shows.
    EXPECT_EQ(resize(part.data(-first.x, -first.y), part.stride(), result.data(), result.stride(), tile), vekStatusOk);
    ASSERT_EQ(result, expected) << "method " << method << ", " << channels << " channels, " << antialiasing;
  }
}

TEST(ResizeTiles, NeedNoMoreOfTheSourceThanTheyAreTold) {
  // The argument is passed for its type alone, which spares the call explicit template arguments.
  const auto expectAll = [](auto element) {
    using T = decltype(element);
    forEachResize<T>([](Method method, int channels) {
      expectTileOfAPart<T>(method, channels, false);
      // Nearest is left out because it cannot be combined with antialiasing; the size query
      // refuses the pair.
      if (sizeof(T) < 8 && method != nearest) expectTileOfAPart<T>(method, channels, true);
    });
  };
  expectAll(uint8_t());
  expectAll(uint16_t());
  expectAll(float());
  expectAll(double());
}

TEST(ResizeTiles, MakeDoWithTheBufferForTheWhole) {
  constexpr VekImageSize from{8000, 6000}, to{7999, 5999};
  const Resizer<uint8_t> resizer(area, from, to, 3);
  int32_t size = 0;
  EXPECT_EQ(vekiResizeGetBufferSize_8u(resizer.spec(), to, 3, &size), vekStatusOk);
  // A single row of 7999 pixels with three floats each takes 95988 bytes, so the bound leaves no
  // room for a second one.
  EXPECT_LT(size, 100000);
  const kit::CallerMemory work(size);
  // Three source rows are enough: the tiles lie in destination rows 0 and 1, and row 1 covers the
  // source down to 2 * 6000 / 5999, about 2.0003, which just touches row 2.
  const auto rows = Picture<uint8_t>::random({from.width, 3, 0, GuardedMemory::endsAtGuard}, 3, 1);
  for (const VekImageRect tile : {VekImageRect{0, 0, 7999, 2}, {6000, 0, 1999, 1}, {7990, 1, 9, 1}}) {
    const auto dst = Picture<uint8_t>::random({tile.width, tile.height, 0, GuardedMemory::endsAtGuard}, 3, 2);
    const auto expected = Picture<uint8_t>::random({tile.width, tile.height, 0, GuardedMemory::endsAtGuard}, 3, 3);
    EXPECT_EQ(resizer(rows.data(), rows.stride(), expected.data(), expected.stride(), tile), vekStatusOk);
    const VekImagePoint offset{tile.x, tile.y};
    VekImagePoint at{};
    EXPECT_EQ(vekiResizeGetSrcOffset_8u(resizer.spec(), offset, &at), vekStatusOk);
    // Unlike the resizer above, which gets the start of the source, this function takes the
    // address of the tile's first source pixel, so the offset has to be asked for beforehand. The
    // work buffer is the one sized for the whole destination, used again for each tile.
    EXPECT_EQ(vekiResizeSuper_8u_C3R(rows.data(at.x, at.y), rows.stride(), dst.data(), dst.stride(), offset,
                                     {tile.width, tile.height}, resizer.spec(), work.begin()), vekStatusOk);
    EXPECT_EQ(dst, expected);
  }
}

TEST(ResizeTiles, TakeRowsInAnyDirection) {
  static constexpr VekImageSize src = {9, 12}, dst = {14, 10};
  forEachResize<uint8_t>([&](Method method, int channels) {
    const auto from = Picture<uint8_t>::random({src.width, src.height, 3, GuardedMemory::endsAtGuard}, channels, 1);
    auto turned = from, repeated = from;
    // Rows in reverse order, read upwards from the last one, give the original picture again, so
    // both calls must make the same pixels.
    turned.forEach([&](int x, int y, int c, uint8_t& value) { value = from(x, src.height - 1 - y, c); });
    // Copies row 0 into every row, which is what a stride of 0 makes of the original picture.
    repeated.forEach([&](int x, int, int c, uint8_t& value) { value = from(x, 0, c); });
    Picture<uint8_t> expected({dst.width, dst.height, 0, GuardedMemory::endsAtGuard}, channels), result = expected;
    const Resizer<uint8_t> resize(method, src, dst, channels);
    resize(from, expected);
    // Strides count bytes, and the elements are bytes here, so plain pointer arithmetic reaches
    // row 11. With other types the address would have to be cast first.
    const uint8_t* const lastRow = turned.data() + (src.height - 1) * turned.stride();
    resize(lastRow, -turned.stride(), result.data(), result.stride(), {0, 0, dst.width, dst.height});
    ASSERT_EQ(result, expected) << "bottom up, method " << method;
    resize(repeated, expected);
    resize(from.data(), 0, result.data(), result.stride(), {0, 0, dst.width, dst.height});
    ASSERT_EQ(result, expected) << "one row, method " << method;
  });
}

TEST(ResizeTiles, AreMadeByAMovedSpec) {
  const Resizer<uint8_t> resize(cubic, {9, 9}, {12, 12}, 1);
  const auto from = Picture<uint8_t>::random({9, 9, 0, GuardedMemory::endsAtGuard}, 1, 1);
  Picture<uint8_t> expected({12, 12, 0, GuardedMemory::endsAtGuard}, 1), result = expected;
  resize(from, expected);
  int32_t specSize, initSize, workSize;
  vekiResizeGetSize_8u({9, 9}, {12, 12}, vekInterpCubic, 0, &specSize, &initSize);
  vekiResizeGetBufferSize_8u(resize.spec(), {12, 12}, 1, &workSize);
  const kit::CallerMemory moved(specSize), work(workSize);  // blocks of one size lie alike in their pages
  // The copy must have the same place within a block of 64 bytes as the original. The test
  // therefore shows that a spec can be moved as plain bytes between such addresses, and says
  // nothing about others.
  ASSERT_EQ(((uintptr_t)moved.begin() - (uintptr_t)resize.spec()) % 64, 0u);
  std::memcpy(moved.begin(), resize.spec(), specSize);
  EXPECT_EQ(vekiResizeCubic_8u_C1R(from.data(), from.stride(), result.data(), result.stride(), {0, 0}, {12, 12},
                                   vekBorderReplicate, nullptr, moved.as<VekResizeSpec>(), work.begin()),
            vekStatusOk);
  EXPECT_EQ(result, expected);
}

TEST(ResizeTiles, StoreTheLeastIntegerForWhatIsNone) {
  // On x86, converting a NaN to an integer raises the invalid-operation exception, so the
  // exceptions stay masked for the rest of the test.
  const kit::MaskedExceptions masked;
  const Resizer<int16_t> resizer(cubic, {4, 4}, {3, 3}, 1);
  uint8_t buffer[512];
  // Initialises the resizer's spec a second time, in the same memory, with NaN as the first cubic
  // parameter. That is accepted, and the NaN passes through the weights into each sum of products.
  EXPECT_EQ(vekiResizeCubicInit_16s({4, 4}, {3, 3}, NAN, 0, resizer.spec(), buffer), vekStatusOk);
  const int16_t from[16] = {1, 2, 3};
  int16_t to[9];
  EXPECT_EQ(resizer(from, 8, to, 6, {0, 0, 3, 3}), vekStatusOk);
  // x86 turns a NaN into the least 32-bit integer, which saturates to -32768 in 16 bits.
  for (const int16_t value : to) EXPECT_EQ(value, -32768);
}

TEST(ResizeTiles, BeginAtTheSamePixelInEveryRoundingMode) {
  const Resizer<uint8_t> resize(nearest, {80, 1}, {25, 1}, 1);
  kit::inEachArithmetic([&] {
    VekImagePoint offset{};
    vekiResizeGetSrcOffset_8u(resize.spec(), {10, 0}, &offset);
    // The ratio 80 / 25 = 3.2 has no exact binary form. Rounded down, ten times the ratio would
    // end just below 32 and be cut to 31, so the result must not depend on the caller's rounding
    // mode.
    EXPECT_EQ(offset.x, 32);
  });
}

TEST(ResizeTiles, RoundInTheCallersMode) {
  // Half way between 1 and 2 in both directions; bytes round half up whatever the mode.
  const uint16_t words[] = {1, 2, 1, 2};
  const uint8_t bytes[] = {1, 2, 1, 2};
  const Resizer<uint16_t> resizeWords(linear, {2, 2}, {1, 1}, 1);
  const Resizer<uint8_t> resizeBytes(linear, {2, 2}, {1, 1}, 1);
  uint16_t word;
  uint8_t byte;
  for (const uint32_t mode : {_MM_ROUND_NEAREST, _MM_ROUND_DOWN}) {
    const kit::Arithmetic set(mode);
    // Strides are in bytes: 4 for a row of two words, 2 for a row of two bytes.
    resizeWords(words, 4, &word, 2, {0, 0, 1, 1});
    resizeBytes(bytes, 2, &byte, 1, {0, 0, 1, 1});
    // To nearest, the mean of 1.5 goes to the even neighbour 2; rounding down gives 1.
    EXPECT_EQ(word, mode == _MM_ROUND_DOWN ? 1 : 2);
    EXPECT_EQ(byte, 2);
  }
}

}  // namespace
