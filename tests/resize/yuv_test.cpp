// 4:2:0 and 4:2:2 images against the plain resize of their planes.
#include <array>
#include <cmath>

#include "kit/checksum.h"
#include "resize/resizer.h"

namespace {

using kit::CallerMemory;
using kit::GuardedMemory;
using kit::Picture;

// Checks the resizes of subsampled images against results made in another way: planes resized one
// by one with Resizer, formulas written out in the tests, or fixed sizes and checksums. The 4:2:0
// and 4:2:2 functions go through a spec: sizes are asked for, memory is allocated, the spec is
// initialised, and a tile then needs its source offset and a work buffer. The YCbCr422 functions
// have no spec and take image, region and method in one call. Most comparisons of pixels run
// through expectClose, which forgives a few differences of one.
constexpr auto ends = GuardedMemory::endsAtGuard;

// A channel of an image by the resize of images with one, in elements of type T.
template <class T>
Picture<uint8_t> resizedAs(resize::Method method, const Picture<uint8_t>& src, VekImageSize to, int channel) {
  const VekImageSize from = src.shape().size();
  // The random content is overwritten by the channel in the next step. Widening it to T lets the
  // resize round in T rather than in bytes.
  auto plane = Picture<T>::random({from.width, from.height, 0, ends}, 1, 1);
  plane.forEach([&](int x, int y, int, T& value) { value = src(x, y, channel); });
  const auto result = Picture<T>::random({to.width, to.height, 0, ends}, 1, 1);
  EXPECT_EQ(resize::Resizer<T>(method, from, to, 1)(plane, result), vekStatusOk);
  auto dst = Picture<uint8_t>::random({to.width, to.height, 0, ends}, 1, 1);
  // The narrowing loses nothing: uint16_t is used for linear alone, whose results are means of
  // bytes and stay within 0 to 255, and the other methods run in bytes.
  dst.forEach([&](int x, int y, int, uint8_t& value) { value = (uint8_t)result(x, y); });
  return dst;
}

// No lobes are super-sampling, one is linear.
Picture<uint8_t> resizedAlone(const Picture<uint8_t>& src, VekImageSize to, int channel, int lobes) {
  if (lobes == 1) return resizedAs<uint16_t>(resize::linear, src, to, channel);  // that of bytes rounds in its own way
  // Any count of lobes but 0, 1 and 2 is taken as three.
  return resizedAs<uint8_t>(lobes == 0 ? resize::area : lobes == 2 ? resize::lanczos2 : resize::lanczos3, src, to,
                            channel);
}

// Sums of different orders may round apart where they lie near a half.
template <class F>
void expectClose(const Picture<uint8_t>& dst, F expected) {
  int apart = 0, far = 0;
  auto copy = dst;
  copy.forEach([&](int x, int y, int c, uint8_t& value) {
    // Works in int, so the difference keeps its sign before abs: 200 against 201 is apart, 200
    // against 202 is far.
    const int difference = std::abs(value - expected(x, y, c));
    apart += difference == 1;
    far += difference > 1;
  });
  const auto& shape = dst.shape();
  EXPECT_EQ(far, 0) << shape;
  // Allows one sample in 200 and two more, so that small pictures have some room: 44 x 26 with one
  // channel gives 2 + 1144 / 200 = 7. A difference above one is not forgiven anywhere.
  EXPECT_LE(apart, 2 + shape.width * shape.height * dst.channels() / 200) << shape;
}

// f(offset, size) for four tiles that begin at multiples of two columns and so many rows.
template <class F>
void forEachTile(VekImageSize image, int rows, F f) {
  // The division binds before the mask, and -rows is a mask only if rows is a power of two. For 44
  // x 26 and 2 rows, x is 22 and y is 13 & -2 = 12; with 1 row, -1 keeps every bit.
  const int x = image.width / 2 & ~1, y = image.height / 2 & -rows;
  // The four tiles cover the image without overlap, and the right and lower ones take the odd
  // rest. If y is 0, as for a height of 2 with 2 rows, the upper two have no rows and are passed
  // over.
  for (const VekImageRect tile : {VekImageRect{0, 0, x, y}, {x, 0, image.width - x, y}, {0, y, x, image.height - y},
                                  {x, y, image.width - x, image.height - y}})
    if (tile.height > 0) f(VekImagePoint{tile.x, tile.y}, VekImageSize{tile.width, tile.height});
}

// Owns an initialised 4:2:0 spec; lobes of 0 mean super-sampling and others Lanczos. The public
// constructor first asks for the sizes and hands them to the private one, because the spec's
// memory can be allocated only when its size is known.
struct Resize420 {
  CallerMemory spec;

  Resize420(VekImageSize from, VekImageSize to, int lobes) : Resize420(from, to, lobes, sizes(from, to, lobes)) {}

 private:
  struct Sizes { int32_t spec = 0, init = 0; };

  Resize420(VekImageSize from, VekImageSize to, int lobes, Sizes sizes) : spec(sizes.spec) {
    const CallerMemory buffer(sizes.init);
    // Warnings pass. The super-sampling initialisation takes no buffer, so the one above serves
    // Lanczos.
    EXPECT_GE(lobes ? vekiResizeYUV420LanczosInit(from, to, lobes, spec.as<VekResizeYuv420Spec>(), buffer.begin())
                    : vekiResizeYUV420SuperInit(from, to, spec.as<VekResizeYuv420Spec>()), vekStatusOk);
  }
  // Static, because it runs before the object has any members to use.
  static Sizes sizes(VekImageSize from, VekImageSize to, int lobes) {
    Sizes s;
    EXPECT_GE(vekiResizeYUV420GetSize(from, to, lobes ? vekInterpLanczos : vekInterpSuperSampling, 0, &s.spec, &s.init),
              vekStatusOk);
    return s;
  }
};

// In four tiles, which begin between chroma pixels.
void expectBothPlanes(VekImageSize from, VekImageSize to, int lobes) {
  // Resizes the two planes tile by tile into one pair of pictures, then compares these as a whole
  // with planes resized alone, so a seam between tiles would show up as well. Sizes must be even
  // in both directions, as the chroma plane is made with half of each.
  const Resize420 resize(from, to, lobes);
  const auto srcY = Picture<uint8_t>::random({from.width, from.height, 1, ends}, 1, 1);
  const auto srcUv = Picture<uint8_t>::random({from.width / 2, from.height / 2, 1, ends}, 2, 2);
  // The destination starts with random bytes, so samples that no tile writes are likely to fail
  // the comparison.
  auto dstY = Picture<uint8_t>::random({to.width, to.height, 0, ends}, 1, 3);
  auto dstUv = Picture<uint8_t>::random({to.width / 2, to.height / 2, 0, ends}, 2, 4);
  const auto* const spec = resize.spec.as<const VekResizeYuv420Spec>();
  // Two rows share a row of chroma, so tiles have to begin at even rows as well as even columns.
  forEachTile(to, 2, [&](VekImagePoint offset, VekImageSize size) {
    VekImagePoint at{};
    int32_t workSize = 0;
    EXPECT_EQ(vekiResizeYUV420GetSrcOffset(spec, offset, &at), vekStatusOk);
    EXPECT_EQ(vekiResizeYUV420GetBufferSize(spec, size, &workSize), vekStatusOk);
    const CallerMemory work(workSize);
    uint8_t *const toY = dstY.data(offset.x, offset.y), *const toUv = dstUv.data(offset.x / 2, offset.y / 2);
    // The library gives the offset in luma pixels; half of it is the chroma pixel, which is exact
    // only for even offsets.
    const uint8_t *const y = srcY.data(at.x, at.y), *const uv = srcUv.data(at.x / 2, at.y / 2);
    EXPECT_EQ(lobes ? vekiResizeYUV420Lanczos_8u_P2R(y, srcY.stride(), uv, srcUv.stride(), toY, dstY.stride(), toUv,
                                                     dstUv.stride(), offset, size, vekBorderReplicate, nullptr, spec,
                                                     work.begin())
                    : vekiResizeYUV420Super_8u_P2R(y, srcY.stride(), uv, srcUv.stride(), toY, dstY.stride(), toUv,
                                                   dstUv.stride(), offset, size, spec, work.begin()), vekStatusOk);
  });
  const auto luma = resizedAlone(srcY, to, 0, lobes);
  expectClose(dstY, [&](int x, int y, int) { return luma(x, y); });
  // Both planes shrink or grow by the same ratio, so a plain resize of half the source to half the
  // destination gives the chroma.
  const VekImageSize half{to.width / 2, to.height / 2};
  const Picture<uint8_t> chroma[] = {resizedAlone(srcUv, half, 0, lobes), resizedAlone(srcUv, half, 1, lobes)};
  expectClose(dstUv, [&](int x, int y, int c) { return chroma[c](x, y); });
}

TEST(Yuv420, ResizesBothPlanes) {
  constexpr VekImageSize sizes[][2] = {{{32, 24}, {16, 12}}, {{60, 40}, {44, 26}}, {{12, 14}, {12, 14}},
                                       {{16, 12}, {50, 40}}, {{34, 26}, {24, 20}}, {{100, 12}, {50, 6}}};
  // Super-sampling is skipped where the width grows, which leaves out 16 x 12 to 50 x 40: 17 runs
  // of the 18.
  for (const int lobes : {0, 2, 3})
    for (const auto& [from, to] : sizes)
      if (lobes > 0 || to.width <= from.width) expectBothPlanes(from, to, lobes);
}

// Rows of many ratios are summed in ways of their own.
TEST(Yuv420, AveragesAreasOfEveryRatio) {
  constexpr int ratios[][2] = {{2, 1}, {3, 1}, {4, 1}, {3, 2}, {5, 2},  {7, 2}, {4, 3},  {5, 3},  {7, 3},
                               {8, 3}, {5, 4}, {9, 4}, {6, 5}, {10, 7}, {9, 8}, {11, 8}, {150, 1}};
  // The factor 14 keeps the widths even and gives the chroma 7 whole periods of the ratio: 10 to 7
  // makes 140 to 98 columns of luma and 70 to 49 of chroma. The rows stay at 3 to 2.
  for (const auto& [src, dst] : ratios) expectBothPlanes({14 * src, 18}, {14 * dst, 12}, 0);
}

TEST(Yuv420, MakesAnyTileInTheBufferForTheWhole) {
  constexpr VekImageSize from{8000, 6000}, to{7998, 5998};
  const Resize420 resize(from, to, 0);
  const auto* const spec = resize.spec.as<const VekResizeYuv420Spec>();
  int32_t size = 0;
  EXPECT_EQ(vekiResizeYUV420GetBufferSize(spec, to, &size), vekStatusOk);
  // Far less than an image: 40000 bytes are five rows of 8000, against 48 million pixels of luma.
  EXPECT_LT(size, 40000);
  const CallerMemory work(size);
  // Just the rows that the first two destination rows need exist. At 6000 / 5998 these cover
  // 2.0007 source rows, hence 3, and their single chroma row covers 1.0003, hence 2.
  const auto y = Picture<uint8_t>::random({from.width, 3, 0, ends}, 1, 1);
  const auto uv = Picture<uint8_t>::random({from.width / 2, 2, 0, ends}, 2, 1);
  // The same buffer, sized for the whole image, has to do for narrower tiles too. They lie at the
  // right end, 1000 columns beginning at 6998 and 2 at 7996.
  for (const int width : {to.width, 1000, 2}) {
    const auto dstY = Picture<uint8_t>::random({width, 2, 0, ends}, 1, 1);
    const auto dstUv = Picture<uint8_t>::random({width / 2, 1, 0, ends}, 2, 1);
    const VekImagePoint offset{to.width - width, 0};
    VekImagePoint at{};
    EXPECT_EQ(vekiResizeYUV420GetSrcOffset(spec, offset, &at), vekStatusOk);
    // No pixels are compared. at.y is left out of the addresses because the tiles begin at row 0.
    EXPECT_EQ(vekiResizeYUV420Super_8u_P2R(y.data(at.x), y.stride(), uv.data(at.x / 2), uv.stride(), dstY.data(),
                                           dstY.stride(), dstUv.data(), dstUv.stride(), offset, {width, 2}, spec,
                                           work.begin()), vekStatusOk);
  }
}

TEST(Yuv420, RefusesSpecsOfTheOtherMethodAndOddOffsets) {
  const Resize420 lanczos({16, 16}, {16, 16}, 2);
  const auto* const spec = lanczos.spec.as<const VekResizeYuv420Spec>();
  // One block stands in for images and work buffer, as the call is expected to be refused for its
  // spec.
  uint8_t bytes[1024];
  EXPECT_EQ(vekiResizeYUV420Super_8u_P2R(bytes, 16, bytes, 16, bytes, 16, bytes, 16, {0, 0}, {2, 2}, spec, bytes),
            vekStatusSpecMismatch);
  VekImagePoint offset;
  // Only y is odd here, so an even x must not be enough.
  EXPECT_EQ(vekiResizeYUV420GetSrcOffset(spec, {4, 3}, &offset), vekStatusOffsetNotEven);
  // Width and height are odd and the pointers are null: the size must be judged before the
  // pointers to give this status.
  EXPECT_EQ(vekiResizeYUV420Super_8u_P2R(nullptr, 0, nullptr, 0, nullptr, 0, nullptr, 0, {0, 0}, {1, 5}, nullptr,
                                         nullptr), vekStatusInvalidSize);
}

TEST(Yuv420, TellsSizesBordersAndOffsets) {
  const auto borders = [](VekImageSize from, VekImageSize to, int lobes) {
    VekBorderWidths b{};
    const Resize420 resize(from, to, lobes);
    EXPECT_EQ(vekiResizeYUV420GetBorderSize(resize.spec.as<VekResizeYuv420Spec>(), &b), vekStatusOk);
    // The order is left, top, right, bottom, as in the expectations below.
    return std::array{b.left, b.top, b.right, b.bottom};
  };
  // The first sample lies at 0.5 * 0.5 - 0.5 = -0.25, so its four taps are -2 to 1. The last lies
  // at 7.25 with taps 6 to 9, two of them beyond column 7.
  EXPECT_EQ(borders({8, 8}, {16, 16}, 2), (std::array{2, 2, 2, 2}));
  // With a ratio of 4 the first sample lies at 1.5 and takes pixels 0 to 3, the last at 13.5 and
  // takes 12 to 15, so nothing outside is needed.
  EXPECT_EQ(borders({16, 16}, {4, 4}, 2), (std::array{0, 0, 0, 0}));
  // Six taps around 1.5 run from -1 to 4, so here a border is needed.
  EXPECT_EQ(borders({16, 16}, {4, 4}, 3), (std::array{3, 3, 3, 3}));

  constexpr VekImageSize from{120, 90}, to{70, 54};
  int32_t specSize = 0, initSize = 0, size = 0;
  EXPECT_EQ(vekiResizeYUV420GetSize(from, to, vekInterpLanczos, 0, &specSize, &initSize), vekStatusOk);
  // The sizes are compared exactly, so a change in the layout of the spec that alters them fails
  // here. Both are printed, since the condition alone does not tell which one differs.
  EXPECT_TRUE(specSize == 5184 && initSize == 704) << specSize << ", " << initSize;
  EXPECT_EQ(vekiResizeYUV420GetSize(from, to, vekInterpSuperSampling, 0, &specSize, &initSize), vekStatusOk);
  EXPECT_TRUE(specSize == 1080 && initSize == 64) << specSize << ", " << initSize;
  // Indexed by lobes, then by whole image or 22 x 6 tile. The row for one lobe is empty because
  // the loop does not visit it.
  constexpr int32_t workSizes[][2] = {{3184, 1648}, {}, {2240, 1088}, {3136, 1600}};
  for (const int lobes : {0, 2, 3}) {
    const Resize420 resize(from, to, lobes);
    for (const int i : {0, 1}) {
      EXPECT_EQ(vekiResizeYUV420GetBufferSize(resize.spec.as<VekResizeYuv420Spec>(), i ? VekImageSize{22, 6} : to,
                                              &size), vekStatusOk);
      EXPECT_EQ(size, workSizes[lobes][i]) << lobes;
    }
  }

  const Resize420 resize({400, 300}, {300, 200}, 3);
  const auto* const spec = resize.spec.as<const VekResizeYuv420Spec>();
  VekImagePoint offset{};
  // The offset agrees with the chroma: its column 2 has its centre at 2.5 * 4 / 3 - 0.5 = 2.83, in
  // source column 2, which is luma column 4. Row 1 lies at 1.5 * 1.5 - 0.5 = 1.75, in chroma row
  // 1, which is luma row 2.
  EXPECT_EQ(vekiResizeYUV420GetSrcOffset(spec, {4, 2}, &offset), vekStatusOk);
  EXPECT_EQ(offset.x, 4);
  EXPECT_EQ(offset.y, 2);
  // The odd width of 65 brings a warning, but the size is still filled in, as the next check
  // relies on it.
  EXPECT_EQ(vekiResizeYUV420GetBufferSize(spec, {65, 8}, &size), vekStatusRegionClippedWarning);
  EXPECT_EQ(size, 4 * (32 + 64) + 4 * 544 + 64);
  // Both results go to one variable because only the status matters here.
  EXPECT_EQ(vekiResizeYUV420GetSize({17, 13}, {9, 9}, vekInterpLanczos, 0, &size, &size),
            vekStatusRegionClippedWarning);
  EXPECT_EQ(vekiResizeYUV420GetSize({16, 16}, {8, 8}, vekInterpLinear, 0, &size, &size),
            vekStatusCombinationNotImplemented);
}

TEST(Yuv422, ScalesLumaAndChromaOnTheirOwn) {
  constexpr VekImageSize sizes[][2] = {{{32, 6}, {16, 3}}, {{8, 5}, {33, 9}}, {{4, 2}, {9, 7}}, {{41, 4}, {40, 4}},
                                       {{13, 9}, {60, 20}}};
  for (const bool linear : {false, true})
    for (const auto& size : sizes) {
      const VekImageSize from = size[0], to = size[1];
      // The lowest bit of the combined widths is set if either is odd. Odd heights do not count,
      // as 4:2:2 keeps chroma for each row.
      const bool odd = (from.width | to.width) & 1;
      const VekStatus expectedStatus = odd ? vekStatusRegionClippedWarning : vekStatusOk;
      int32_t specSize = 0, initSize = 0, workSize = 0;
      EXPECT_EQ(vekiResizeYUV422GetSize(from, to, linear ? vekInterpLinear : vekInterpNearest, 0, &specSize, &initSize),
                expectedStatus);
      const CallerMemory memory(specSize);
      auto* const spec = memory.as<VekResizeYuv422Spec>();
      EXPECT_EQ(linear ? vekiResizeYUV422LinearInit(from, to, spec) : vekiResizeYUV422NearestInit(from, to, spec),
                expectedStatus);
      const auto src = Picture<uint8_t>::random({from.width, from.height, 0, ends}, 2, 1);
      auto dst = Picture<uint8_t>::random({to.width, to.height, 0, ends}, 2, 2);
      // Kept to prove that the last column of an odd width is left as it was.
      const auto before = dst;
      forEachTile(to, 1, [&](VekImagePoint offset, VekImageSize tile) {
        // The left tiles have even widths, so just the right ones can warn: 33 columns split into
        // 16 and 17.
        const VekStatus clipped = tile.width & 1 ? vekStatusRegionClippedWarning : vekStatusOk;
        VekImagePoint at{};
        EXPECT_EQ(vekiResizeYUV422GetSrcOffset(spec, offset, &at), vekStatusOk);
        EXPECT_EQ(vekiResizeYUV422GetBufSize(spec, tile, &workSize), clipped);
        const CallerMemory work(workSize);
        const uint8_t* const first = src.data(at.x, at.y);
        uint8_t* const made = dst.data(offset.x, offset.y);
        EXPECT_EQ(linear ? vekiResizeYUV422Linear_8u_C2R(first, src.stride(), made, dst.stride(), offset, tile,
                                                         vekBorderReplicate, nullptr, spec, work.begin())
                         : vekiResizeYUV422Nearest_8u_C2R(first, src.stride(), made, dst.stride(), offset, tile, spec,
                                                          work.begin()), clipped);
      });
      // Maps a pixel's centre to the source and cuts off the fraction. The small amount taken away
      // sends exact boundaries to the lower pixel: from 32 to 16, pixel 0 lands on 0.5 * 2 = 1 and
      // takes pixel 0.
      const auto position = [](int i, int src, int dst) { return (int)((i + 0.5) * ((double)src / dst) - 1e-10); };
      // The half pair at the end of an odd width is not counted: 41 columns have 20 pairs.
      const int pairs = from.width / 2;
      if (!linear) {
        expectClose(dst, [&](int x, int y, int c) {
          // True for the last column of an odd width alone: 33 & ~1 is 32, while an even width
          // gives itself, which x never reaches.
          if (x == (to.width & ~1)) return before(x, y, c);
          const int row = position(y, from.height, to.height);
          if (c == 0) return src(position(x, from.width, to.width), row, 0);
          // Pairs are scaled by the ratio of the full widths, so they can run past the last whole
          // pair: from 13 to 60, pair 29 lands on 29.5 * 13 / 60 = 6.39 and is held at 5. x % 2
          // then picks the byte of the pair.
          return src(2 * std::min(position(x / 2, from.width, to.width), pairs - 1) + x % 2, row, 1);
        });
        continue;
      }
      const auto luma = resizedAlone(src, to, 0, 1);
      const double ratioX = (double)from.width / to.width, ratioY = (double)from.height / to.height;
      expectClose(dst, [&](int x, int y, int c) {
        if (x == (to.width & ~1)) return before(x, y, c);
        if (c == 0) return luma(x, y);
        // Positions are relative to pixel centres and can be negative: from 13 to 60, the first
        // pair lies at -0.39. floor gives -1 there, where a plain cast would give 0 and a wrong
        // fraction.
        const double atX = (x / 2 + 0.5) * ratioX - 0.5, atY = (y + 0.5) * ratioY - 0.5;
        const int column = (int)std::floor(atX), row = (int)std::floor(atY);
        const auto tap = [&](int i, int j) -> double {
          // Taps outside are moved to the nearest whole pair or row, which matches the replicated
          // border asked for above.
          return src(2 * std::clamp(column + i, 0, pairs - 1) + x % 2, std::clamp(row + j, 0, from.height - 1), 1);
        };
        const double f = atX - column, above = tap(0, 0) + (tap(1, 0) - tap(0, 0)) * f,
                     below = tap(0, 1) + (tap(1, 1) - tap(0, 1)) * f;
        // With the default rounding mode halves go to the even number. The value is a mean of
        // bytes, so it fits the cast.
        return (uint8_t)std::nearbyint(above + (below - above) * (atY - row));
      });
    }
}

TEST(Yuv422, TellsSizes) {
  constexpr VekImageSize from{206, 140}, to{103, 70};
  for (const bool linear : {false, true}) {
    int32_t specSize = 0, initSize = 0, size = 0;
    EXPECT_EQ(vekiResizeYUV422GetSize(from, to, linear ? vekInterpLinear : vekInterpNearest, 0, &specSize, &initSize),
              vekStatusRegionClippedWarning);
    // Exact sizes again; the linear spec is the larger one, while the size for the initialisation
    // is the same for both.
    EXPECT_TRUE(specSize == (linear ? 2536 : 1384) && initSize == 64) << specSize << ", " << initSize;
    const CallerMemory memory(specSize);
    auto* const spec = memory.as<VekResizeYuv422Spec>();
    (linear ? vekiResizeYUV422LinearInit : vekiResizeYUV422NearestInit)(from, to, spec);
    EXPECT_EQ(vekiResizeYUV422GetBufSize(spec, to, &size), vekStatusRegionClippedWarning);
    EXPECT_EQ(size, linear ? 3520 : 1216);
    // The tile's even width gives no warning, although the spec was made for an odd destination.
    EXPECT_EQ(vekiResizeYUV422GetBufSize(spec, {30, 70}, &size), vekStatusOk);
    EXPECT_EQ(size, linear ? 1600 : 704);
  }
}

// Makes the whole destination as one tile, so the source needs no offset. `to` must have an even
// width, since the buffer query and the resize have to return vekStatusOk. The source may be odd,
// which the first two calls let pass as a warning.
Picture<uint8_t> resizedLinear422(const Picture<uint8_t>& src, VekImageSize to, VekBorderMode mode, int borderWidths) {
  const VekImageSize from = src.shape().size();
  int32_t specSize = 0, initSize = 0, workSize = 0;
  EXPECT_GE(vekiResizeYUV422GetSize(from, to, vekInterpLinear, 0, &specSize, &initSize), vekStatusOk);
  const CallerMemory memory(specSize);
  auto* const spec = memory.as<VekResizeYuv422Spec>();
  EXPECT_GE(vekiResizeYUV422LinearInit(from, to, spec), vekStatusOk);
  VekBorderWidths border{};
  EXPECT_EQ(vekiResizeYUV422GetBorderSize(spec, &border), vekStatusOk);
  // The caller states the sum of the four border widths; 0 means that the image alone is enough.
  EXPECT_EQ(border.left + border.top + border.right + border.bottom, borderWidths);
  EXPECT_EQ(vekiResizeYUV422GetBufSize(spec, to, &workSize), vekStatusOk);
  const CallerMemory work(workSize);
  auto dst = Picture<uint8_t>::random({to.width, to.height, 0, ends}, 2, 2);
  EXPECT_EQ(vekiResizeYUV422Linear_8u_C2R(src.data(), src.stride(), dst.data(), dst.stride(), {0, 0}, to, mode, nullptr,
                                          spec, work.begin()), vekStatusOk);
  return dst;
}

// Of two sizes, each one alone is looked at.
TEST(SubsampledImages, HoldAPairInEachDirection) {
  struct Case {
    VekImageSize size;
    VekStatus of420, of422;
  };
  // A zero counts before a negative number, so {0, -1} is empty and not invalid. A width of 1
  // holds no pair in either format. One row is too few for 4:2:0, whose chroma spans two, but
  // enough for 4:2:2.
  constexpr Case cases[] = {{{0, -1}, vekStatusEmptyRegionWarning, vekStatusEmptyRegionWarning},
                            {{8, 0}, vekStatusEmptyRegionWarning, vekStatusEmptyRegionWarning},
                            {{1, 8}, vekStatusInvalidSize, vekStatusInvalidSize},
                            {{8, 1}, vekStatusInvalidSize, vekStatusOk}};
  constexpr VekImageSize other{8, 8};
  alignas(64) uint8_t spec[2048];
  int32_t size = 0;
  for (const auto& [wrong, of420, of422] : cases)
    for (const bool isSource : {false, true}) {
      // Puts the odd one out first in the destination, then in the source, next to a size that is
      // fine.
      const VekImageSize from = isSource ? wrong : other, to = isSource ? other : wrong;
      EXPECT_EQ(vekiResizeYUV420GetSize(from, to, vekInterpLanczos, 0, &size, &size), of420);
      // The block can be spec and buffer at once because none of the 4:2:0 cases expects
      // vekStatusOk.
      EXPECT_EQ(vekiResizeYUV420LanczosInit(from, to, 2, (VekResizeYuv420Spec*)spec, spec), of420);
      EXPECT_EQ(vekiResizeYUV422GetSize(from, to, vekInterpNearest, 0, &size, &size), of422);
      EXPECT_EQ(vekiResizeYUV422NearestInit(from, to, (VekResizeYuv422Spec*)spec), of422);
    }
}

// An odd width ends in half a pair. Where the query tells of no pixels around the image, none are read.
TEST(Yuv422, KeepsToTheImageWhereItHasNoBorder) {
  for (const VekImageSize from : {VekImageSize{5, 2}, {9, 4}, {41, 6}}) {
    // From 5 x 2 to 4 x 1, the second chroma pair lies at 1.5 * 1.25 - 0.5 = 1.375 and would take
    // pairs 1 and 2. Pair 2 is the half one, whose second byte would lie beyond the row. So
    // reading from memory must give the same as replicating.
    const VekImageSize to{from.width - 1, from.height / 2};
    const auto src = Picture<uint8_t>::random({from.width, from.height, 0, ends}, 2, 1);
    const auto repeated = resizedLinear422(src, to, vekBorderReplicate, 0);
    expectClose(resizedLinear422(src, to, vekBorderFromMemory, 0),
                [&](int x, int y, int c) { return repeated(x, y, c); });
  }
}

// Resizes a region to fill `dst` in one call. The buffer query may warn, as odd sizes are allowed,
// but the resize has to return exactly `expected`.
void resizeRegion(VekInterpolationMethod method, const Picture<uint8_t>& src, VekImageRect roi,
                  const Picture<uint8_t>& dst, VekStatus expected = vekStatusOk) {
  const VekImageSize from = src.shape().size(), to = dst.shape().size();
  int32_t workSize = 0;
  EXPECT_GE(vekiResizeYCbCr422GetBufSize(roi, to, method, &workSize), vekStatusOk);
  const CallerMemory work(workSize);
  EXPECT_EQ(vekiResizeYCbCr422_8u_C2R(src.data(), from, src.stride(), roi, dst.data(), dst.stride(), to, method,
                                      work.begin()), expected);
}

TEST(YCbCr422, ScalesARegionInOneCall) {
  constexpr VekImageSize sizes[][2] = {{{32, 16}, {20, 11}}, {{16, 12}, {50, 31}}, {{60, 40}, {24, 10}}};
  for (const auto& size : sizes)
    for (const int lobes : {1, 3}) {
      const VekImageSize from = size[0], to = size[1];
      const VekInterpolationMethod method = lobes == 1 ? vekInterpLinear : vekInterpLanczos;
      const auto src = Picture<uint8_t>::random({from.width, from.height, 1, ends}, 2, 1);
      auto dst = Picture<uint8_t>::random({to.width, to.height, 1, ends}, 2, 2);
      resizeRegion(method, src, {0, 0, from.width, from.height}, dst);
      auto pairs = Picture<uint8_t>::random({from.width / 2, from.height, 0, ends}, 2, 1);
      // Gathers the second bytes of columns 2x and 2x + 1 into one pixel with two channels, so the
      // chroma can be resized as a plane of half the width.
      pairs.forEach([&](int x, int y, int c, uint8_t& value) { value = src(2 * x + c, y, 1); });
      // Only the width is halved; the chroma has as many rows as the luma.
      const VekImageSize half{to.width / 2, to.height};
      const Picture<uint8_t> luma = resizedAlone(src, to, 0, lobes),
                             chroma[] = {resizedAlone(pairs, half, 0, lobes), resizedAlone(pairs, half, 1, lobes)};
      // Undoes the gathering: even columns hold the first chroma channel and odd ones the second.
      expectClose(dst, [&](int x, int y, int c) { return c == 0 ? luma(x, y) : chroma[x % 2](x / 2, y); });
    }
}

// A sample between two pixels: its taps from `first` on, of which those outside the image take its outermost pixels.
struct Sample {
  int first;
  std::vector<double> weights;

  Sample(VekInterpolationMethod method, double at, int length) {
    // Half the number of taps: linear has 2, Lanczos 6 and both cubics 4.
    const int half = method == vekInterpLinear ? 1 : method == vekInterpLanczos ? 3 : 2;
    const double whole = std::floor(at);
    // Only the start is held near the image, so a sample far outside still has taps around the
    // edge; the weights below use the true fraction. first can be negative, and the reader of the
    // pixels has to clamp. For linear at 3.25 it is 3, with weights 0.75 and 0.25.
    first = std::clamp((int)whole, -1, length - 1) - half + 1;
    double sum = 0;
    for (int k = 1 - half; k <= half; ++k) sum += weights.emplace_back(kernel(method, std::fabs(k - (at - whole))));
    // The sampled Lanczos weights do not add up to exactly 1, so without this a flat area would
    // change its value.
    for (double& weight : weights) weight /= sum;
  }

 private:
  static double kernel(VekInterpolationMethod method, double d) {
    // The case of 0 avoids 0 / 0 where a tap lies right on the sample.
    const auto sinc = [](double x) { return x == 0 ? 1 : std::sin(x) / x; };
    const double pi = std::acos(-1.0);
    if (method == vekInterpLinear) return 1 - d;
    if (method == vekInterpLanczos) return sinc(pi * d) * sinc(pi * d / 3);
    if (method == vekInterpCubic)
      return d < 1 ? (1.5 * d - 2.5) * d * d + 1 : ((-0.5 * d + 2.5) * d - 4) * d + 2;
    // What is left is the Lagrange cubic. At a fraction of 0.5 its weights are -0.0625, 0.5625,
    // 0.5625, -0.0625, the same as those of the cubic above; at a distance of 0.25 they differ,
    // 0.82 against 0.87. Nearest does not get here, as the test answers it before making a Sample.
    return d < 1 ? (1 - d * d) * (1 - d / 2) : (1 - d) * (1 - d / 2) * (1 - d / 3);
  }
};

// Wherever the region lies, nothing outside the image is read.
TEST(YCbCr422, TakesRegionsAcrossTheEdges) {
  constexpr VekImageSize from{27, 15}, to{47, 11};
  const auto src = Picture<uint8_t>::random({from.width, from.height, 0, ends}, 2, 1);
  // The regions start outside and end inside, run past the far corner, sit in that corner, and
  // cover the whole image.
  for (const VekInterpolationMethod method : {vekInterpNearest, vekInterpLinear, vekInterpCubicLagrange, vekInterpCubic,
                                              vekInterpLanczos})
    for (const VekImageRect roi : {VekImageRect{-40, -30, 66, 43}, {11, 7, 50, 50}, {25, 14, 2, 1}, {0, 0, 27, 15}}) {
      auto dst = Picture<uint8_t>::random({to.width, to.height, 0, ends}, 2, 2);
      const auto before = dst;
      resizeRegion(method, src, roi, dst, vekStatusOddSizeWarning);
      // The region is cut at the right and lower edges but not at the left and upper ones: {11, 7,
      // 50, 50} becomes 16 x 8, while {-40, -30, 66, 43} keeps its size and scale.
      const int width = std::min(roi.width, from.width - roi.x), height = std::min(roi.height, from.height - roi.y);
      expectClose(dst, [&](int x, int y, int c) -> int {
        // Column 46 has no partner in a width of 47, so it must keep its old bytes.
        if (x == to.width - 1) return before(x, y, c);
        // A chroma byte is that of a pair.
        const int column = c == 0 ? x : x / 2, columns = c == 0 ? from.width : from.width / 2;
        // A region begins at a whole pair: from x = 11, luma starts at column 10 and chroma at
        // pair 5.
        const int start = c == 0 ? roi.x & ~1 : roi.x / 2;
        const auto pixel = [&](int i, int j) {
          i = std::clamp(i, 0, columns - 1);
          return src(c == 0 ? i : 2 * i + x % 2, std::clamp(j, 0, from.height - 1), c);
        };
        if (method == vekInterpNearest)
          return pixel(start + (int)((column + 0.5) * width / to.width - 1e-10),
                       roi.y + (int)((y + 0.5) * height / to.height - 1e-10));
        // The filters scale by even widths, 26 / 46 for the whole image, whereas nearest above
        // uses 27 / 47. Chroma positions count pairs, but the ratio is the same.
        const Sample across(method, start - 0.5 + (column + 0.5) * (width & ~1) / (to.width & ~1), columns);
        const Sample down(method, roi.y - 0.5 + (y + 0.5) * height / to.height, from.height);
        double sum = 0;
        for (size_t j = 0; j < down.weights.size(); ++j)
          for (size_t i = 0; i < across.weights.size(); ++i)
            sum += down.weights[j] * across.weights[i] * pixel(across.first + (int)i, down.first + (int)j);
        // The cubic and Lanczos weights are partly negative, so a sum can leave the range of a
        // byte and has to be clamped.
        return (int)std::nearbyint(std::clamp(sum, 0.0, 255.0));
      });
    }
}

// Where tenths are weights, the order of sums decides how halves are rounded.
TEST(YCbCr422, KeepsEveryBit) {
  const auto checksum = [](Picture<uint8_t> picture) {
    kit::Checksum sum;
    picture.forEach([&](int, int, int, uint8_t& value) { sum.add(value); });
    return sum;
  };
  const auto src = Picture<uint8_t>::random({140, 700, 0, ends}, 2, 1);
  constexpr VekImageSize to{200, 1000};
  // Unlike expectClose, a checksum forgives no difference, so another order of sums that moves a
  // single rounding fails here. The 6 is the sum of the border widths.
  EXPECT_EQ(checksum(resizedLinear422(src, to, vekBorderReplicate, 6)), 0x14a9b37e);
  // Nearest is missing because it copies pixels and rounds no sums.
  constexpr std::pair<VekInterpolationMethod, uint32_t> cases[] = {
      {vekInterpLinear, 0x31f29075}, {vekInterpCubicLagrange, 0x231bdedf},
      {vekInterpCubic, 0xd01c0ca4}, {vekInterpLanczos, 0xe50d25c0}};
  for (const auto& [method, expected] : cases) {
    auto dst = Picture<uint8_t>::random({to.width, to.height, 0, ends}, 2, 2);
    resizeRegion(method, src, {0, 0, 140, 700}, dst);
    EXPECT_EQ(checksum(dst), expected) << "method " << method;
  }
}

TEST(YCbCr422, TellsSizes) {
  constexpr std::pair<VekInterpolationMethod, int32_t> sizes[] = {
      {vekInterpNearest, 1088}, {vekInterpLinear, 4160}, {vekInterpCubicLagrange, 10816}, {vekInterpCubic, 10816},
      {vekInterpLanczos, 15552}};
  // The destination's odd width of 103 brings the warning, and the size must be given
  // nevertheless.
  for (const auto& [method, expected] : sizes) {
    int32_t size = 0;
    EXPECT_EQ(vekiResizeYCbCr422GetBufSize({0, 0, 8, 8}, {103, 70}, method, &size), vekStatusOddSizeWarning);
    EXPECT_EQ(size, expected) << method;
  }
}

// Halves go up where taps lie outside the image, and to the even number elsewhere. Every byte but the outermost is one.
TEST(YCbCr422, RoundsHalvesByTheirPlace) {
  // One direction shrinks by exactly 2, so its samples lie midway between two pixels, and the
  // other grows from 24 to 44, so its ends have taps outside.
  constexpr VekImageSize from{24, 24}, wide{44, 12}, high{12, 44};
  // How many pairs or rows at either end have taps outside. Position (i + 0.5) * 24 / 44 - 0.5 is
  // below 0 for i = 0 alone, which is the linear case, and below 1 for i = 0, 1 and 2, which is
  // the cubic one.
  constexpr std::pair<VekInterpolationMethod, int> bands[] = {{vekInterpLinear, 1}, {vekInterpCubicLagrange, 3},
                                                              {vekInterpCubic, 3}};
  for (const auto& [method, band] : bands)
    for (const VekImageSize to : {wide, high}) {
      const bool isWide = to.width > to.height;
      auto src = Picture<uint8_t>::random({from.width, from.height, 0, ends}, 2, 1);
      // Zeros and ones alternate along the shrinking direction. Midway between them the cubic
      // weights give -0.0625 + 0.5625 = 0.5 exactly, a half that shows its rounding. Chroma
      // alternates by pair, as it is scaled by pairs.
      src.forEach([=](int x, int y, int c, uint8_t& value) { value = (isWide ? y : c == 0 ? x : x / 2) % 2; });
      auto dst = Picture<uint8_t>::random({to.width, to.height, 0, ends}, 2, 2);
      resizeRegion(method, src, {0, 0, from.width, from.height}, dst);
      int wrong = 0;
      dst.forEach([&](int x, int y, int, uint8_t& value) {
        const int along = isWide ? x / 2 : y, length = isWide ? to.width / 2 : to.height, across = isWide ? y : x / 2;
        // At the outermost places a repeated edge pixel breaks the alternation: cubic taps 0, 0,
        // 1, 0 give 0.5625, which is no half.
        if (across == 0 || across == (isWide ? to.height : to.width / 2) - 1) return;
        // A half rounds up to 1 inside the bands and to the even 0 between them. Luma is counted
        // by its pair as well, since along is x / 2 for wide pictures.
        wrong += value != (along < band || along >= length - band);
      });
      EXPECT_EQ(wrong, 0) << "method " << method << ", " << to.width << " x " << to.height;
    }
}

TEST(YCbCr422, TakesImagesOfAPair) {
  const uint8_t src[] = {10, 20, 30, 40};
  uint8_t dst[4] = {}, work[2048];
  // Image, region and destination vary while the memory stays the same and valid, so a refusal
  // comes from the sizes.
  const auto resized = [&](VekImageSize from, VekImageRect roi, VekImageSize to) {
    return vekiResizeYCbCr422_8u_C2R(src, from, 4, roi, dst, 4, to, vekInterpLinear, work);
  };
  EXPECT_EQ(resized({1, 1}, {0, 0, 2, 1}, {2, 1}), vekStatusInvalidSize);
  EXPECT_EQ(resized({2, 0}, {0, 0, 2, 1}, {2, 1}), vekStatusInvalidSize);
  EXPECT_EQ(resized({2, 1}, {0, 0, 1, 1}, {2, 1}), vekStatusInvalidSize);
  EXPECT_EQ(resized({2, 1}, {0, 0, 2, 0}, {2, 1}), vekStatusInvalidSize);
  EXPECT_EQ(resized({2, 1}, {0, 0, 2, 1}, {1, 1}), vekStatusInvalidSize);
  EXPECT_EQ(resized({2, 1}, {0, 0, 2, 1}, {2, 0}), vekStatusInvalidSize);
  // A pair in one row is the smallest image that is taken. Nothing is scaled, so the four bytes
  // must come out unchanged.
  EXPECT_EQ(resized({2, 1}, {0, 0, 2, 1}, {2, 1}), vekStatusOk);
  EXPECT_TRUE(std::equal(src, src + 4, dst));
}

TEST(YCbCr422, RefusesRegionsBesideTheImage) {
  const auto src = Picture<uint8_t>::random({16, 4, 0, ends}, 2, 1);
  uint8_t dst[32], work[4096];
  const auto resized = [&](VekImageRect roi) {
    return vekiResizeYCbCr422_8u_C2R(src.data(), {16, 4}, src.stride(), roi, dst, 8, {4, 4}, vekInterpLinear, work);
  };
  // These regions touch the image without sharing a pixel: columns are 0 to 15, so one from 16 on,
  // or from -4 to -1, has none of them.
  for (const VekImageRect roi : {VekImageRect{16, 0, 4, 4}, {-4, 0, 4, 4}, {0, 4, 4, 4}, {0, -4, 4, 4}})
    EXPECT_EQ(resized(roi), vekStatusRoiOutsideImageWarning) << roi.x << ", " << roi.y;
  // Moved by a pair or a row, they share columns 14 and 15, columns 0 and 1, row 3 or row 0, which
  // is enough to be resized.
  for (const VekImageRect roi : {VekImageRect{14, 0, 4, 4}, {-4, 0, 6, 4}, {0, 3, 4, 4}, {0, -4, 4, 5}})
    EXPECT_EQ(resized(roi), vekStatusOk) << roi.x << ", " << roi.y;
}

}  // namespace
