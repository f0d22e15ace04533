/*
 * Checks the vekiHOG functions against a slow model in double precision, and their size queries,
 * specs and status codes against fixed values. A configuration goes into Spec, which asks for the
 * size, allocates and initialises; expectDescriptors then runs one typed function on a bordered
 * picture and compares its floats with those of describe, which builds a window from per-pixel
 * gradients. The other tests call the functions directly to pin down skipped windows, unusual
 * float input, the layout of a spec and the order of argument checks. A spec has to be initialised
 * before it can tell descriptor or buffer sizes.
 */
#include "vek/hog.h"

#include <cmath>
#include <cstring>

#include "kit/bordered_picture.h"
#include "kit/exceptions.h"
#include "kit/low_precision.h"

namespace {

using kit::GuardedMemory;

// Ties a function pointer to its pixel type and channel count, so that generic code can deduce
// both. The border value is a plain T for one channel and a pointer to T for more, hence the
// conditional type.
template <class T, int channelCount>
struct Hog {
  static constexpr int channels = channelCount;
  VekStatus(VEK_CALL* run)(const T*, int32_t, VekImageSize, const VekImagePoint*, int32_t, float*, const VekHogSpec*,
                           VekBorderMode, std::conditional_t<channels == 1, T, const T*>, uint8_t*);
};

void forEachType(auto f) {
  f(Hog<uint8_t, 1>{vekiHOG_8u32f_C1R});
  f(Hog<uint8_t, 3>{vekiHOG_8u32f_C3R});
  f(Hog<int16_t, 1>{vekiHOG_16s32f_C1R});
  f(Hog<int16_t, 3>{vekiHOG_16s32f_C3R});
  f(Hog<uint16_t, 1>{vekiHOG_16u32f_C1R});
  f(Hog<uint16_t, 3>{vekiHOG_16u32f_C3R});
  f(Hog<float, 1>{vekiHOG_32f_C1R});
  f(Hog<float, 3>{vekiHOG_32f_C3R});
}

//                              order, cell, block, step, bins, sigma, clip, window
constexpr VekHogConfig people = {0, 8, 16, 8, 9, 8, 0.2f, 64, 128};

// Owns an initialised spec. The static size() sizes memory before the constructor body runs, so
// vekiHOGInit finds its room ready; the body then takes the descriptor size in bytes and keeps it
// in floats, 15120 / 4 = 3780 for people.
struct Spec {
  kit::CallerMemory memory;
  int descriptorLength;  // in floats

  explicit Spec(const VekHogConfig& config) : memory(size(config)) {
    EXPECT_EQ(vekiHOGInit(&config, get()), vekStatusOk);
    int32_t bytes = 0;
    EXPECT_EQ(vekiHOGGetDescriptorSize(get(), &bytes), vekStatusOk);
    descriptorLength = bytes / 4;
  }
  VekHogSpec* get() const { return memory.as<VekHogSpec>(); }
  // The size depends on the region too, so a buffer taken for a small roi does not do for a larger
  // one.
  kit::CallerMemory workBuffer(VekImageSize roi) const {
    int32_t bytes = 0;
    EXPECT_EQ(vekiHOGGetBufferSize(get(), roi, &bytes), vekStatusOk);
    return kit::CallerMemory(bytes);
  }

 private:
  static int32_t size(const VekHogConfig& config) {
    int32_t bytes = 0;
    EXPECT_EQ(vekiHOGGetSize(&config, &bytes), vekStatusOk);
    return bytes;
  }
};

// --- The model: one window at a time ------------------------------------------------------------------------------

double direction(double x, double y) {
  // Angle from 0 to 2 pi by a rational approximation, not atan2: for (1, 1) the quotient is 1 /
  // 1.28 = 0.78125, where pi / 4 is 0.7854. The tiny last term of the divisor turns a zero
  // gradient into angle 0 rather than NaN.
  const double pi = M_PI, quotient = x * y / (std::max(x * x, y * y) + 0.28 * std::min(x * x, y * y) + 0x1p-52);
  // The quotient is measured from the nearer axis, x here and y below, and the offset moves it
  // into its quadrant: (1, -1) gives 2 pi - 0.78125.
  if (x * x >= y * y) return quotient + (x < 0 ? pi : y >= 0 ? 0 : 2 * pi);
  return (y >= 0 ? pi / 2 : 1.5 * pi) - quotient;
}

// Model of one window: blocks, in each block four cells, in each cell its bins. For people, across
// is (64 - 16) / 8 + 1 = 7 and down is 15, which makes 7 * 15 * 4 * 9 = 3780 values.
std::vector<double> describe(const VekHogConfig& c, VekImagePoint window, auto gradient) {
  const int across = (c.windowWidth - c.blockSide) / c.blockStep + 1,
            down = (c.windowHeight - c.blockSide) / c.blockStep + 1;
  std::vector<double> result(across * down * 4 * c.binCount);
  for (int row = 0; row < down; ++row)
    for (int column = 0; column < across; ++column) {
      // With 7 blocks across and 15 down, the block at column 1, row 0 is number 15 in
      // column-major order and number 1 otherwise.
      double* const block =
          &result[(c.columnMajorBlocks ? column * down + row : row * across + column) * 4 * c.binCount];
      for (int y = 0; y < c.blockSide; ++y)
        for (int x = 0; x < c.blockSide; ++x) {
          const auto [gx, gy] = gradient(window.x + column * c.blockStep + x, window.y + row * c.blockStep + y);
          // Bin centres lie half a bin in, hence the -0.5; adding binCount keeps the position
          // positive, so that the cast rounds down. With 9 bins, angle 0 gives 8.5: half the vote
          // goes to bin 8, half to bin 0. As pi is worth exactly binCount, the remainders below
          // fold opposite directions together.
          const double position = direction(gx, gy) * c.binCount / M_PI - 0.5 + c.binCount, length = std::hypot(gx, gy);
          const int bin = (int)position;
          const double half = c.blockSide / 2, dx = x + 0.5 - half, dy = y + 0.5 - half;
          const double gauss = std::exp(-(dx * dx + dy * dy) / (2 * c.gaussSigma * c.gaussSigma));
          // cell / 2 is the column and cell % 2 the row, so cells are stored column by column
          // whatever the block order. With cells of 8, pixel x = 0 has dx = -7.5: it is 3.5 / 8 =
          // 0.4375 from the left centre and weighs 0.5625 there, but 1.4375 from the right one,
          // which max cuts to 0.
          for (int cell = 0; cell < 4; ++cell) {
            // Distances from the cell's centre.
            const double toX = std::abs(dx - (cell / 2 - 0.5) * c.cellSide) / c.cellSide;
            const double toY = std::abs(dy - (cell % 2 - 0.5) * c.cellSide) / c.cellSide;
            const double weight = std::max(0.0, 1 - toX) * std::max(0.0, 1 - toY) * gauss * length;
            block[cell * c.binCount + bin % c.binCount] += weight * (1 - (position - bin));
            block[cell * c.binCount + (bin + 1) % c.binCount] += weight * (position - bin);
          }
        }
      // The first round normalises and clips, the second normalises the clipped values again
      // without a limit. The sum starts above zero so that a block without gradients stays at 0
      // instead of dividing by zero.
      for (const double limit : {(double)c.clipLimit, (double)INFINITY}) {
        double squares = 0x1p-23;
        for (int i = 0; i < 4 * c.binCount; ++i) squares += block[i] * block[i];
        for (int i = 0; i < 4 * c.binCount; ++i) block[i] = std::min(block[i] / std::sqrt(squares), limit);
      }
    }
  return result;
}

// Runs one function on one picture and compares its descriptors with the model. Windows that stick
// out are expected to leave no gap: the descriptors of the others follow one another in the order
// of the list.
template <class T, int channels>
void expectDescriptors(const Hog<T, channels>& hog, const VekHogConfig& config, VekImageSize roi, VekBorderMode mode,
                       const std::vector<VekImagePoint>& locations) {
  SCOPED_TRACE(testing::Message() << sizeof(T) << " bytes, " << channels << " channels, cells of " << config.cellSide
                                  << ", mode " << mode);
  const Spec spec(config);
  // The extent that whole block steps reach: length 7 with blocks of 4 and step 4 gives 7 - 3 % 4
  // = 4.
  const auto covered = [&](int length) { return length - (length - config.blockSide) % config.blockStep; };
  const kit::Shape shape = {covered(roi.width), covered(roi.height), 0, GuardedMemory::endsAtGuard};
  kit::BorderedPicture<T> src(shape, channels, 1, 1, 1, 1, mode, 5);
  // Beyond what blocks cover the image goes on, unseen but for sides in memory: here it ends, too.
  const auto work = spec.workBuffer(shape.size());

  const auto gradient = [&](int x, int y) {
    std::pair<float, float> longest;
    // Starting below zero lets the first channel win even with a zero gradient; the strict
    // comparison further down keeps the earlier of two equally long ones.
    float most = -1;
    for (int c = 0; c < channels; ++c) {
      const float gx = (float)src(x + 1, y, c) - (float)src(x - 1, y, c);
      const float gy = (float)src(x, y + 1, c) - (float)src(x, y - 1, c);
      // volatile has both products rounded to float before they are added, so that a fused
      // multiply-add cannot tip the choice between nearly equal channels.
      const volatile float x2 = gx * gx, y2 = gy * gy;
      const float length = x2 + y2;
      if (length > most) most = length, longest = {gx, gy};
    }
    return longest;
  };
  std::vector<double> expected;
  for (const VekImagePoint& at : locations) {
    // Subtracting from the image size, rather than adding to the location, keeps x = INT32_MAX
    // from overflowing.
    if (at.x < 0 || at.y < 0 || at.x > shape.width - config.windowWidth || at.y > shape.height - config.windowHeight)
      continue;
    const auto descriptor = describe(config, at, gradient);
    expected.insert(expected.end(), descriptor.begin(), descriptor.end());
  }
  const kit::CallerMemory dst(expected.size() * sizeof(float));
  ASSERT_EQ(hog.run(src.data(), src.stride(), shape.size(), locations.data(), (int)locations.size(), dst.as<float>(),
                    spec.get(), mode, kit::perChannel<channels>((const T*)src.value), work.begin()),
            vekStatusOk);
  std::vector<float> result(expected.size());
  std::memcpy(result.data(), dst.begin(), dst.size());
  for (size_t i = 0; i < expected.size(); ++i)
    ASSERT_NEAR(result[i], expected[i], 2e-5) << "in descriptor " << i / spec.descriptorLength << ", value "
                                              << i % spec.descriptorLength;
}

TEST(Hog, DescribesWindowsInAnyOrder) {
  // small overlaps its blocks and stores them column by column; the blocks of odd only touch, as
  // their step equals their side.
  const VekHogConfig small = {1, 2, 4, 2, 4, 3, 0.3f, 8, 6}, odd = {0, 3, 6, 6, 5, 2, 0.2f, 12, 18};
  // Windows of small fit up to (12, 10) in 20 by 16 pixels, so {0, 12} is skipped there; with odd,
  // 30 - 18 = 12 is the last row that fits.
  std::vector<VekImagePoint> grid,
      scattered = {{5, 3}, {-1, 0}, {1, 1}, {100, 0}, {3, 5}, {0, 12}, {INT32_MAX, 0}, {0, 0}};
  for (int y = 0; y < 12; y += 2)
    for (int x = -2; x < 14; x += 2) grid.push_back({x, y});
  int i = 0;
  for (const VekBorderMode mode : {0x00, 0x01, 0x03, 0x06, 0x51, 0xA0, 0x93})
    forEachType([&](const auto& hog) {
      // The counter moves once for both calls, so the two configurations take different lists.
      expectDescriptors(hog, small, {20, 16}, mode, ++i % 2 ? grid : scattered);
      expectDescriptors(hog, odd, {24, 30}, mode, i % 2 ? scattered : grid);
    });
  std::reverse(grid.begin(), grid.end());
  // 600 - 8 = 592 is the last column where a window of small fits.
  grid.push_back({592, 0});
  for (const VekBorderMode mode : {vekBorderReplicate, vekBorderConstant})
    forEachType([&](const auto& hog) {
      expectDescriptors(hog, small, {600, 16}, mode, grid);
      expectDescriptors(hog, small, {600, 16}, mode, {{301, 5}});
    });
}

// The window at x = 1 needs column 4, which blocks reach with neither step, so just the one at the
// origin is written: 4 cells * 2 bins = 8 floats, and the ninth must keep its -1. A null list with
// a count of 1 has to give the same window.
TEST(Hog, SkipsWhatBlocksDoNotCover) {
  uint8_t src[7 * 7] = {}, work[12 * 49];
  for (int i = 0; i < 49; ++i) src[i] = (uint8_t)(i * i);
  const VekImagePoint locations[] = {{1, 0}, {0, 0}};
  // Of seven columns, blocks cover four.
  for (const int step : {4, 6}) {
    const Spec spec({0, 2, 4, step, 2, 1, 1, 4, 4});
    float dst[9], alone[8];
    std::fill_n(dst, 9, -1.0f);
    std::fill_n(alone, 8, -1.0f);
    EXPECT_EQ(vekiHOG_8u32f_C1R(src, 7, {7, 7}, locations, 2, dst, spec.get(), vekBorderReplicate, 0, work),
              vekStatusOk);
    EXPECT_EQ(vekiHOG_8u32f_C1R(src, 7, {7, 7}, nullptr, 1, alone, spec.get(), vekBorderReplicate, 0, work),
              vekStatusOk);
    EXPECT_TRUE(std::equal(alone, alone + 8, dst)) << step;
    EXPECT_NE(dst[0], -1) << step;
    EXPECT_EQ(dst[8], -1) << step;
  }
}

TEST(Hog, VotesForExistingBinsWhateverTheGradient) {
  const kit::MaskedExceptions masked;
  for (const int bins : {2, 16}) {
    const Spec spec({0, 2, 4, 2, bins, 1, 0.2f, 8, 8});
    // Three by three blocks of 4 * 16 values fill dst at the larger bin count.
    float src[8 * 8], dst[9 * 64];
    uint8_t work[12 * 64];
    const float values[] = {NAN, INFINITY, -INFINITY, 3e38f, -3e38f, 1e-40f, 0, 1};
    // The index comes to i * 3 % 8, so a row holds all eight values once, beginning NAN, 3e38, 0,
    // INFINITY.
    for (int i = 0; i < 64; ++i) src[i] = values[i * 7 % 64 * 5 % 8];
    EXPECT_EQ(vekiHOG_32f_C1R(src, 32, {8, 8}, nullptr, 1, dst, spec.get(), vekBorderConstant, NAN, work), vekStatusOk);
  }
}

TEST(Hog, TellsSizes) {
  const Spec spec(people);
  EXPECT_EQ(spec.memory.size(), 4168u);
  EXPECT_EQ(spec.descriptorLength, 3780);
  int32_t size = 5;
  EXPECT_EQ(vekiHOGGetBufferSize(spec.get(), {64, 128}, &size), vekStatusOk);
  EXPECT_EQ(size, 98304);
  EXPECT_EQ(vekiHOGGetBufferSize(spec.get(), {640, 480}, &size), vekStatusOk);
  EXPECT_EQ(size, 3686400);
  EXPECT_EQ(vekiHOGGetBufferSize(spec.get(), {63, 480}, &size), vekStatusInvalidSize);
  EXPECT_EQ(vekiHOGGetBufferSize(spec.get(), {20000, 20000}, &size), vekStatusBufferSizeTooLarge);
  EXPECT_EQ(vekiHOGGetBufferSize(spec.get(), {INT32_MAX, INT32_MAX}, &size), vekStatusBufferSizeTooLarge);
  // Failed queries must leave the last good answer in place.
  EXPECT_EQ(size, 3686400);
  const uint8_t other[64] = {};
  EXPECT_EQ(vekiHOGGetBufferSize((const VekHogSpec*)other, {640, 480}, &size), vekStatusSpecMismatch);
  EXPECT_EQ(vekiHOGGetDescriptorSize((const VekHogSpec*)other, &size), vekStatusSpecMismatch);
  EXPECT_EQ(vekiHOGGetSize(nullptr, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiHOGGetSize(nullptr, &size), vekStatusNullPointer);
}

// Programs keep specs from one version to the next.
TEST(Hog, BeginsSpecsWithTheSameWords) {
  // Compared byte by byte, so the order and width of the members count. The last two are lengths
  // in floats: 2 * 2 * 9 = 36 and 7 * 15 * 36 = 3780.
  const struct { uint32_t tag; VekHogConfig config; int32_t cellsAcross, cellsDown, blockLength, descriptorLength; }
      expected = {0x4B61738F, people, 2, 2, 36, 3780};
  EXPECT_EQ(std::memcmp(Spec(people).get(), &expected, sizeof(expected)), 0);
}

TEST(Hog, WeighsInFullPrecision) {
  const Spec spec(people);
  // A copy, since the second vekiHOGInit writes over the same memory.
  const std::vector<uint8_t> expected(spec.memory.begin(), spec.memory.begin() + spec.memory.size());
  kit::inLowPrecision([&] { vekiHOGInit(&people, spec.get()); });
  EXPECT_TRUE(std::equal(expected.begin(), expected.end(), spec.memory.begin()));
}

// A case wrong in two ways also fixes the order of checks: one bin with width 70 must report the
// combination, not the size. Step 24 is a multiple of the cell side but misses the window's
// height, as (128 - 16) % 24 = 16.
TEST(Hog, RefusesConfigurationsAndWritesNothing) {
  const struct { VekHogConfig config; VekStatus status; } cases[] = {
      {{0, 1, 2, 1, 9, 8, 0.2f, 64, 128}, vekStatusCombinationNotImplemented},
      {{0, 17, 34, 17, 9, 8, 0.2f, 68, 68}, vekStatusCombinationNotImplemented},
      {{0, 4, 16, 8, 9, 8, 0.2f, 64, 128}, vekStatusCombinationNotImplemented},
      {{0, 8, 16, 12, 9, 8, 0.2f, 64, 128}, vekStatusCombinationNotImplemented},
      {{0, 8, 16, 0, 9, 8, 0.2f, 64, 128}, vekStatusCombinationNotImplemented},
      {{0, 8, 16, -8, 9, 8, 0.2f, 64, 128}, vekStatusCombinationNotImplemented},
      {{0, 8, 16, 8, 1, 8, 0.2f, 70, 128}, vekStatusCombinationNotImplemented},
      {{0, 8, 16, 8, 17, 8, 0.2f, 64, 128}, vekStatusCombinationNotImplemented},
      {{0, 8, 16, 8, 9, 0, 0.2f, 64, 128}, vekStatusCombinationNotImplemented},
      {{0, 8, 16, 8, 9, 8, -1, 64, 128}, vekStatusCombinationNotImplemented},
      {{0, 8, 16, 8, 9, 8, 0.2f, 70, 128}, vekStatusInvalidSize},
      {{0, 8, 16, 8, 9, 8, 0.2f, 64, 8}, vekStatusInvalidSize},
      {{0, 8, 16, 24, 9, 8, 0.2f, 64, 128}, vekStatusInvalidSize},
      {{0, 2, 4, 2, 16, 8, 0.2f, 2000000000, 2000000000}, vekStatusBufferSizeTooLarge},
  };
  for (const auto& c : cases) {
    uint8_t spec[4168] = {};
    EXPECT_EQ(vekiHOGInit(&c.config, (VekHogSpec*)spec), c.status);
    EXPECT_TRUE(std::all_of(std::begin(spec), std::end(spec), [](uint8_t byte) { return byte == 0; }));
  }
}

// Calls carry several faults at once, and the status shows which check comes first: null spec or
// value, foreign spec, step, size, count, locations, border.
TEST(Hog, ChecksItsArgumentsInThisOrder) {
  const Spec spec({0, 2, 4, 2, 2, 1, 1, 4, 4});
  const uint8_t other[64] = {};
  int16_t src[16] = {};
  float dst[8] = {-1};
  uint8_t work[12 * 16];
  const auto run = [&](const void* s, int stride, VekImageSize roi, int count, VekBorderMode mode,
                       const int16_t* value) {
    return vekiHOG_16s32f_C3R(src, stride, roi, nullptr, count, dst, (const VekHogSpec*)s, mode, value, work);
  };
  EXPECT_EQ(run(nullptr, 0, {0, 0}, 0, 2, src), vekStatusNullPointer);
  EXPECT_EQ(run(spec.get(), 0, {0, 0}, 0, vekBorderReplicate, nullptr), vekStatusNullPointer);
  EXPECT_EQ(run(other, 0, {0, 0}, 0, 2, src), vekStatusSpecMismatch);
  EXPECT_EQ(run(spec.get(), 0, {0, 0}, 0, 2, src), vekStatusInvalidStep);
  EXPECT_EQ(run(spec.get(), 3, {0, 0}, 0, 2, src), vekStatusMisalignedStep);
  EXPECT_EQ(run(spec.get(), 8, {3, 4}, 0, 2, src), vekStatusInvalidSize);
  EXPECT_EQ(run(spec.get(), 8, {4, 4}, 0, 2, src), vekStatusInvalidArgument);
  // A null list is refused for two locations but passes for one, as the calls below get as far as
  // the border check.
  EXPECT_EQ(run(spec.get(), 8, {4, 4}, 2, 2, src), vekStatusNullPointer);
  for (const VekBorderMode mode : {2, 4, 7})
    EXPECT_EQ(run(spec.get(), 8, {4, 4}, 1, mode, src), vekStatusBadBorderType);
  EXPECT_EQ(dst[0], -1);
}

}  // namespace
