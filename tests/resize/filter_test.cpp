// The older resize filter by rows whose taps are known.
#include <climits>
#include <cmath>

#include "kit/checksum.h"
#include "kit/picture.h"
#include "vek/resize.h"

namespace {

using kit::GuardedMemory;
using kit::Picture;

constexpr auto ends = GuardedMemory::endsAtGuard;

// Owns the memory of one spec. The size query runs while memory_ is built, so the constructor's
// body finds the block ready to initialise. Calls pass the pictures' own sizes, not those of the
// constructor, so a test may use a filter on images it was not made for.
class Filter {
 public:
  Filter(VekImageSize src, VekImageSize dst, VekResizeFilterKind kind = vekResizeKernelHannSinc)
      : memory_(size(src, dst, kind)) {
    EXPECT_EQ(vekiResizeFilterInit_8u_C1R(spec(), src, dst, kind), vekStatusOk);
  }
  VekStatus operator()(const Picture<uint8_t>& src, const Picture<uint8_t>& dst) const {
    return vekiResizeFilter_8u_C1R(src.data(), src.stride(), src.shape().size(), dst.data(), dst.stride(),
                                   dst.shape().size(), spec());
  }

 private:
  static int32_t size(VekImageSize src, VekImageSize dst, VekResizeFilterKind kind) {
    int32_t size = 0;
    EXPECT_EQ(vekiResizeFilterGetSize_8u_C1R(src, dst, kind, &size), vekStatusOk);
    return size;
  }
  VekResizeFilterSpec* spec() const { return memory_.as<VekResizeFilterSpec>(); }

  kit::CallerMemory memory_;
};

Picture<uint8_t> picture(int width, int height) { return Picture<uint8_t>::random({width, height, 0, ends}, 1, 1); }

struct Phase {
  int first;  // source pixel of the first tap
  std::vector<int> taps;
};

// One period of a direction: outputs of phase i read from p * srcPeriod + first on.
void expectTaps(bool vertical, VekResizeFilterKind kind, int srcPeriod, int scale, const std::vector<Phase>& phases) {
  const int periods = 16, src = srcPeriod * periods, dst = (int)phases.size() * periods;
  const auto from = vertical ? picture(5, src) : picture(src, 5), to = vertical ? picture(5, dst) : picture(dst, 5);
  EXPECT_EQ(Filter(from.shape().size(), to.shape().size(), kind)(from, to), vekStatusOk);
  for (int i = 0; i < dst; ++i)
    for (int j = 0; j < 5; ++j) {
      const Phase& phase = phases[i % phases.size()];
      // Half the scale rounds the sum to the nearest integer, halves upwards: 256 before a shift
      // by 9, 128 before one by 8.
      int sum = scale / 2;
      for (size_t t = 0; t < phase.taps.size(); ++t) {
        // Indexes beyond the image repeat its edge pixel. With three phases over 4 source pixels,
        // output 7 is phase 1 of period 2, so its taps start at 2 * 4 - 2 = 6.
        const int at = std::clamp(i / (int)phases.size() * srcPeriod + phase.first + (int)t, 0, src - 1);
        sum += phase.taps[t] * (vertical ? from(j, at) : from(at, j));
      }
      // Negative taps let a sum leave the byte range on either side, hence the clamp after the
      // shift.
      ASSERT_EQ(vertical ? to(j, i) : to(i, j), std::clamp(sum >> (scale == 512 ? 9 : 8), 0, 255)) << i << ", " << j;
    }
}

TEST(ResizeFilter, WeighsByItsTaps) {
  // Doubling puts outputs 0 and 1 at -0.25 and 0.25 in the source, equally far from pixel 0, so
  // the two phases mirror each other. In both, the tap 453 falls on pixel 0 and the taps add up to
  // 512.
  expectTaps(true, vekResizeKernelHannSinc, 1, 512,
             {{-4, {0, 1, -24, 132, 453, -58, 8}}, {-3, {0, 8, -58, 453, 132, -24, 1}}});
  expectTaps(true, vekResizeKernelLanczos3, 1, 512,
             {{-4, {0, 4, -35, 139, 457, -68, 15}}, {-3, {0, 15, -68, 457, 139, -35, 4}}});
  // Halving puts output 0 midway between pixels 0 and 1, which take the two taps of 227.
  expectTaps(true, vekResizeKernelHannSinc, 2, 512, {{-6, {0, 0, 4, -12, -29, 66, 227, 227, 66, -29, -12, 4, 0}}});
  expectTaps(true, vekResizeKernelHannSinc, 3, 512,
             {{-8, {0, 1, 2, 0, -12, -21, 0, 63, 137, 172, 137, 63, 0, -21, -12, 0, 2, 1, 0}}});
  // Rows work at a scale of 256 and with fewer taps: 453 and 132 of 512 become 227 and 66.
  expectTaps(false, vekResizeKernelHannSinc, 1, 256,
             {{-3, {0, -12, 66, 227, -29, 4}}, {-2, {4, -29, 227, 66, -12, 0}}});
  expectTaps(false, vekResizeKernelLanczos3, 2, 256, {{-5, {1, 4, -9, -17, 35, 114, 114, 35, -17, -9, 4, 1}}});
  // From 4 pixels to 3 the outputs lie at about 0.17, 1.5 and 2.83, so the middle phase is
  // symmetric and the outer two mirror each other.
  expectTaps(false, vekResizeKernelHannSinc, 4, 256,
             {{-3, {2, -15, 22, 187, 81, -23, 2, 0}},
              {-2, {1, -4, -14, 145, 145, -14, -4, 1}},
              {-1, {0, 2, -23, 81, 187, 22, -15, 2}}});
}

// Rows of some ratios begin with coarser taps.
TEST(ResizeFilter, KeepsEveryBit) {
  constexpr std::pair<VekResizeFilterKind, uint32_t> checksums[] = {{vekResizeKernelHannSinc, 0x61159376},
                                                                    {vekResizeKernelLanczos3, 0x73aaa25e}};
  for (const auto& [kind, checksum] : checksums) {
    // One sum covers all 256 pairs of sizes, so a mismatch tells the kernel but not the ratio.
    kit::Checksum sum;
    for (int src = 1; src <= 16; ++src)
      for (int dst = 1; dst <= 16; ++dst) {
        // Gives more than 33 output pixels at each ratio: 35 for dst 1, 50 for dst 10.
        const int periods = 33 / dst + 2;
        const auto from = picture(src * periods, 3);
        auto to = picture(dst * periods, 3);
        EXPECT_EQ(Filter(from.shape().size(), to.shape().size(), kind)(from, to), vekStatusOk);
        to.forEach([&](int, int, int, uint8_t& value) { sum.add(value); });
      }
    EXPECT_EQ(sum, checksum) << "kernel " << kind;
  }
}

TEST(ResizeFilter, KeepsFlatImagesAndCopiesEqualSizes) {
  constexpr VekImageSize sizes[][2] = {{{20, 9}, {33, 5}}, {{64, 30}, {21, 45}}, {{7, 1}, {7, 4}}, {{99, 3}, {98, 3}}};
  for (const auto& size : sizes) {
    auto src = picture(size[0].width, size[0].height), dst = picture(size[1].width, size[1].height);
    // Exact equality asks that the taps of a position add up to the full scale. In rows, 255 of
    // 256 would already give (177 * 255 + 128) >> 8 = 176.
    src.forEach([](int, int, int, uint8_t& value) { value = 177; });
    EXPECT_EQ(Filter(size[0], size[1])(src, dst), vekStatusOk);
    dst.forEach([](int x, int y, int, uint8_t& value) { ASSERT_EQ(value, 177) << x << ", " << y; });
  }
  const auto src = picture(19, 7), dst = picture(19, 7);
  EXPECT_EQ(Filter({19, 7}, {19, 7})(src, dst), vekStatusOk);
  EXPECT_EQ(dst, src);
}

TEST(ResizeFilter, KeepsFlatRowsFlatAtAnyRatio) {
  for (const int src : {449, 597, 643, 3125})
    for (const int dst : {src * 3 / 2, 856, 595, 497, 429, 101, 11}) {
      auto from = picture(src, 1), to = picture(dst, 1);
      // White reveals taps that add up to too little, while the clamp would hide an excess: with
      // 255 of 256, (255 * 255 + 128) >> 8 is 254.
      from.forEach([](int, int, int, uint8_t& value) { value = 255; });
      EXPECT_EQ(Filter({src, 1}, {dst, 1})(from, to), vekStatusOk);
      int darkest = 255;
      to.forEach([&](int, int, int, uint8_t& value) { darkest = std::min<int>(darkest, value); });
      EXPECT_EQ(darkest, 255) << src << " to " << dst;
    }
}

TEST(ResizeFilter, LeavesWavesWhereTheyAre) {
  constexpr int src = 20011;
  // A full wave spans 64 pixels and stays between 27.5 and 227.5, inside the byte range. It climbs
  // by at most about 9.8 per pixel, so the bound of 2 below is passed by a shift of little more
  // than 0.2 pixels.
  const auto wave = [](double x) { return 127.5 + 100 * std::sin(x * std::acos(-1.0) / 32); };
  auto from = picture(src, 1);
  from.forEach([=](int x, int, int, uint8_t& value) { value = (uint8_t)std::lround(wave(x)); });
  for (const int dst : {19999, 20000, 30000})
    for (const VekResizeFilterKind kind : {vekResizeKernelHannSinc, vekResizeKernelLanczos3}) {
      auto to = picture(dst, 1);
      EXPECT_EQ(Filter({src, 1}, {dst, 1}, kind)(from, to), vekStatusOk);
      double worst = 0;
      to.forEach([&](int x, int, int, uint8_t& value) {
        // Pixel centres correspond, hence the halves. The first and last four outputs are left
        // out, as taps near the edges meet repeated pixels.
        if (x > 3 && x < dst - 4) worst = std::max(worst, std::fabs(value - wave((x + 0.5) * src / dst - 0.5)));
      });
      EXPECT_LT(worst, 2) << dst << ", kernel " << kind;
    }
}

TEST(ResizeFilter, StaysInsideImagesOfOtherSizes) {
  const Filter filter({40, 30}, {20, 60});
  EXPECT_EQ(filter(picture(40, 30), picture(33, 80)), vekStatusOk);
  EXPECT_EQ(filter(picture(3, 2), picture(5, 7)), vekStatusOk);
  // One column more than the 40 the filter was made for is refused, while the smaller source above
  // and the larger destinations are taken.
  EXPECT_EQ(filter(picture(41, 30), picture(20, 60)), vekStatusInvalidSize);
  EXPECT_EQ(Filter({20, 10}, {20, 10})(picture(20, 7), picture(17, 10)), vekStatusOk);
  EXPECT_EQ(Filter({20, 10}, {20, 10})(picture(17, 10), picture(20, 7)), vekStatusOk);
  constexpr VekImageSize tooLarge[][2] = {{{100, INT_MAX}, {100, INT_MAX - 1}}, {{INT_MAX, 1}, {INT_MAX, 1}},
                                          {{1, 357913937}, {1, 1}}, {{1, 400000000}, {1, 1}}};
  for (const auto& [src, dst] : tooLarge) {
    int32_t size = 0;
    EXPECT_EQ(vekiResizeFilterGetSize_8u_C1R(src, dst, 0, &size), vekStatusInvalidSize) << src.height;
    EXPECT_EQ(size, 0);
  }
  // The kind is reported although the pointer is null, so it is checked first.
  EXPECT_EQ(vekiResizeFilterGetSize_8u_C1R({5, 5}, {5, 5}, 2, nullptr), vekStatusCombinationNotImplemented);
}

// Specs of larger images hold no more than their tables and a row.
TEST(ResizeFilter, TakesLittleForLargeImages) {
  constexpr VekImageSize sizes[][2] = {{{50000, 100}, {100, 43000}}, {{8000, 6000}, {7999, 5999}}};
  for (const auto& [src, dst] : sizes) {
    int32_t size = 0;
    EXPECT_EQ(vekiResizeFilterGetSize_8u_C1R(src, dst, 0, &size), vekStatusOk);
    EXPECT_LT(size, 1 << 20);
    const kit::CallerMemory spec(size);
    EXPECT_EQ(vekiResizeFilterInit_8u_C1R(spec.as<VekResizeFilterSpec>(), src, dst, 0), vekStatusOk);
  }
  int32_t size = 0;
  // This plain halving asks for about 60 MB, so the bound of 1 << 20 above does not hold for every
  // ratio.
  EXPECT_EQ(vekiResizeFilterGetSize_8u_C1R({6000, 5000}, {3000, 2500}, 0, &size), vekStatusOk);
  EXPECT_EQ(size, 60185464);
}

}  // namespace
