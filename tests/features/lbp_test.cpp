/*
 * Checks local binary patterns and the correlation of two shifted images against models that work
 * pixel by pixel. expectPatterns and expectCorrelation fill bordered pictures, run the function
 * into one copy of a random picture, compute the other copy with the model and compare the two.
 * The functions get the border as given, the pictures get it through replicated(), so that the
 * model reads the sides the functions are meant to see. Running counters spread modes, shifts and
 * borders over the shapes.
 */
#include "vek/lbp.h"

#include <bit>
#include <cmath>

#include "kit/bordered_picture.h"
#include "kit/exceptions.h"

namespace {

using Ring = std::vector<std::pair<int, int>>;

// A neighbour's index decides its bit, so the order matters: clockwise from the upper left.
const Ring ring3 = {{-1, -1}, {0, -1}, {1, -1}, {1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}};
const Ring ring5 = {{-1, -1}, {0, -2}, {1, -1}, {2, 0}, {1, 1}, {0, 2}, {-1, 1}, {-2, 0}};
// Sixteen neighbours for a 16-bit pattern: the 5 by 5 square without its corners, its centre and
// the four pixels next to the centre.
const Ring wideRing5 = {{-2, -1}, {-1, -1}, {-1, -2}, {0, -2}, {1, -2}, {1, -1}, {2, -1}, {2, 0},
                        {2, 1},   {1, 1},   {1, 2},   {0, 2},  {-1, 2}, {-1, 1}, {-2, 1}, {-2, 0}};

// reach is the largest offset in ring, and so the width of the sides that the model needs around
// the picture.
template <class S, class D>
struct Patterns {
  VekStatus(VEK_CALL* run)(const S*, int32_t, D*, int32_t, VekImageSize, VekLbpMode, VekBorderMode, S);
  Ring ring;
  int reach;
};

void forEachPattern(auto f) {
  f(Patterns<uint8_t, uint8_t>{vekiLBPImageMode3x3_8u_C1R, ring3, 1});
  f(Patterns<float, uint8_t>{vekiLBPImageMode3x3_32f8u_C1R, ring3, 1});
  f(Patterns<uint8_t, uint8_t>{vekiLBPImageMode5x5_8u_C1R, ring5, 2});
  f(Patterns<float, uint8_t>{vekiLBPImageMode5x5_32f8u_C1R, ring5, 2});
  f(Patterns<uint8_t, uint16_t>{vekiLBPImageMode5x5_8u16u_C1R, wideRing5, 2});
  f(Patterns<float, uint16_t>{vekiLBPImageMode5x5_32f16u_C1R, wideRing5, 2});
}

// As the functions take it: sides are in memory or replicated.
VekBorderMode replicated(VekBorderMode mode) {
  // The high four bits pass unchanged: 0x51 keeps its 0x50 whatever becomes of the low ones.
  return (mode & 15) == vekBorderFromMemory ? mode : (mode & 0xF0) | vekBorderReplicate;
}

constexpr VekBorderMode borders[] = {0x00, 0x11, 0x23, 0x44, 0x87, 0x06, 0xF0, 0x51, 0xA0};

// Values are reduced modulo 5 because an equal neighbour sets its bit, too: without many ties, a
// function comparing with > could pass.
template <class S, class D>
void expectPatterns(const Patterns<S, D>& patterns, const kit::Shape& shape, VekLbpMode mode, VekBorderMode border) {
  const int r = patterns.reach, size = (int)patterns.ring.size();
  kit::BorderedPicture<S> src(shape, 1, r, r, r, r, replicated(border), 3);
  // Many equal neighbours.
  src.memory.forEach(
      [](int x, int y, int, S& value) { value = (S)((x * x + 3 * y + (int)std::abs((float)value)) % 5); });
  auto dst = kit::Picture<D>::random(shape, 1, 2), expected = dst;
  ASSERT_EQ(patterns.run(src.data(), src.stride(), dst.data(), dst.stride(), shape.size(), mode, border, 0),
            vekStatusOk);
  expected.forEach([&](int x, int y, int, D& value) {
    value = 0;
    for (int k = 0; k < size; ++k) {
      // Bit of neighbour k by the low two bits of mode. With eight neighbours, k = 1 gets bit 7,
      // 1, 6 or 2: modes 0 and 2 count against the ring's order, 1 and 3 along it, and 2 and 3
      // give bit 0 to the last neighbour.
      const int bits[] = {(size - k) % size, k, size - 1 - k, (k + 1) % size};
      const auto [dx, dy] = patterns.ring[k];
      if (src(x + dx, y + dy, 0) >= src(x, y, 0)) value |= (D)(1 << bits[mode & 3]);
    }
  });
  ASSERT_EQ(dst, expected) << shape << ", " << size << " neighbours of " << sizeof(S) << " bytes, mode " << mode
                           << ", border " << border;
}

TEST(LbpImageMode, ComparesEveryPixelWithItsRing) {
  int i = 0;
  forEachPattern([&](const auto& patterns) {
    for (const kit::Shape& shape : kit::shapes()) {
      // Runs from -1 to 5, so modes outside 0 to 3 are tried as well; the model takes -1 as 3 and
      // 4 as 0.
      const int mode = ++i % 7 - 1;
      expectPatterns(patterns, shape, mode, borders[i % std::size(borders)]);
    }
  });
}

TEST(LbpImageMode, TakesNoNumberForNotAbove) {
  const kit::MaskedExceptions masked;
  // Comparisons with NAN are false on either side, so the first pixel gets no bits and the second
  // none from its left. Zeros of both signs are equal, as are infinities.
  const float src[] = {NAN, 1, -0.0f, 0, INFINITY, INFINITY};
  uint8_t dst[6];
  EXPECT_EQ(vekiLBPImageMode3x3_32f8u_C1R(src, 24, dst, 6, {6, 1}, vekLbpFromLeftClockwise, 0, 0), vekStatusOk);
  // Bits 0 to 7 from the left neighbour on, clockwise; the rows above and below are the same.
  const uint8_t expected[] = {0, 0b01000100, 0b11111111, 0b11111111, 0b11111111 & ~0b10000011, 0b11111111};
  for (int i = 0; i < 6; ++i) EXPECT_EQ(dst[i], expected[i]) << i;
}

// The size is wrong in the calls with null pointers, too, so these show which check comes first.
TEST(LbpImageMode, ChecksPointersThenSize) {
  uint8_t pixel = 7;
  EXPECT_EQ(vekiLBPImageMode3x3_8u_C1R(nullptr, 1, &pixel, 1, {0, 1}, 0, 0, 0), vekStatusNullPointer);
  EXPECT_EQ(vekiLBPImageMode3x3_8u_C1R(&pixel, 1, nullptr, 1, {0, 1}, 0, 0, 0), vekStatusNullPointer);
  EXPECT_EQ(vekiLBPImageMode3x3_8u_C1R(&pixel, 1, &pixel, 1, {0, 1}, 0, 0, 0), vekStatusInvalidSize);
  EXPECT_EQ(vekiLBPImageHorizCorr_8u_C1R(&pixel, 1, nullptr, 1, &pixel, 1, {0, 1}, 0, 0, 0), vekStatusNullPointer);
  EXPECT_EQ(vekiLBPImageHorizCorr_8u_C1R(&pixel, 1, &pixel, 1, &pixel, 1, {1, 0}, 0, 0, 0), vekStatusInvalidSize);
  EXPECT_EQ(pixel, 7);
}

template <class T>
using Correlation = VekStatus(VEK_CALL*)(const T*, int32_t, const T*, int32_t, T*, int32_t, VekImageSize, int32_t,
                                         VekBorderMode, T);

template <class T>
void expectCorrelation(Correlation<T> correlate, const kit::Shape& shape, int shift, VekBorderMode border) {
  // The function gets the shift as given, but is expected to treat INT32_MIN like -width. Clamping
  // first also keeps -s below from overflowing.
  const int s = std::clamp(shift, -shape.width, shape.width);
  const VekBorderMode mode = replicated(border);
  const kit::BorderedPicture<T> src1(shape, 1, 2, 2, 2, 2, mode, 1);
  // The side that the shift points to grows by its length: with s = -5 the model reads down to x =
  // -7.
  const kit::BorderedPicture<T> src2(shape, 1, 2 + std::max(-s, 0), 2, 2 + std::max(s, 0), 2, mode, 2);
  auto dst = kit::Picture<T>::random(shape, 1, 2), expected = dst;
  ASSERT_EQ(correlate(src1.data(), src1.stride(), src2.data(), src2.stride(), dst.data(), dst.stride(), shape.size(),
                      shift, border, 0), vekStatusOk);
  expected.forEach([&](int x, int y, int, T& value) {
    // The largest count fits T: 25 pixels differ in at most 200 bits for uint8_t and 400 for
    // uint16_t.
    value = 0;
    for (int dy = -2; dy <= 2; ++dy)
      for (int dx = -2; dx <= 2; ++dx)
        value += (T)std::popcount((T)(src1(x + dx, y + dy, 0) ^ src2(x + dx + s, y + dy, 0)));
  });
  ASSERT_EQ(dst, expected) << shape << ", " << sizeof(T) << " bytes, shift " << shift << ", border " << border;
}

TEST(LbpImageHorizCorr, CountsDifferingBits) {
  // Grows by six per shape, so the small shifts vary: 0 and 0 for the first shape, then 1 and -6,
  // then 2 and -5.
  int i = 0;
  for (const kit::Shape& shape : kit::shapes())
    for (const int shift : {0, i % 5, -i % 7, shape.width, -2 * shape.width - 9, INT32_MIN}) {
      const VekBorderMode border = borders[++i % std::size(borders)];
      expectCorrelation<uint8_t>(vekiLBPImageHorizCorr_8u_C1R, shape, shift, border);
      expectCorrelation<uint16_t>(vekiLBPImageHorizCorr_16u_C1R, shape, shift, border);
    }
  // Long rows with a shift of about half their width, so that pixels are matched both inside the
  // image and beyond its side.
  expectCorrelation<uint8_t>(vekiLBPImageHorizCorr_8u_C1R, {2100, 2, 0, kit::GuardedMemory::endsAtGuard}, 1030, 0);
  expectCorrelation<uint8_t>(vekiLBPImageHorizCorr_8u_C1R, {2100, 2, 0, kit::GuardedMemory::endsAtGuard}, -1030, 0);
  expectCorrelation<uint16_t>(vekiLBPImageHorizCorr_16u_C1R, {2100, 2, 0, kit::GuardedMemory::endsAtGuard}, -1030,
                              0x40);
}

}  // namespace
