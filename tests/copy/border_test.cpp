/*
 * Checks the functions that copy an image into a larger one and fill the space around it with a
 * constant, the nearest pixel or the image repeated. cases() lists the geometries, and
 * expectBorders runs them on random pictures, takes the expected pixels from a lambda and, where a
 * form in place is given, holds it to the same expectation. Macros spread this over types and
 * layouts. The last tests call the functions directly for NaNs, refused arguments and equal
 * pointers.
 */
#include <limits>

#include "kit/picture.h"
#include "vek/border.h"

namespace {

// An image in a larger one: its size, and the pixels around it.
struct Case {
  int width, height, left, top, right, bottom;

  VekImageSize inner() const { return {width, height}; }
  kit::Shape innerShape() const { return {width, height, 5, kit::GuardedMemory::endsAtGuard}; }
  kit::Shape outerShape(kit::GuardedMemory::Edge edge) const {
    return {left + width + right, top + height + bottom, 1, edge};
  }
  bool holds(int x, int y) const { return x >= left && x < left + width && y >= top && y < top + height; }
};

std::ostream& operator<<(std::ostream& out, const Case& c) {
  return out << c.width << " x " << c.height << " pixels, borders " << c.left << " " << c.top << " " << c.right << " "
             << c.bottom;
}

std::vector<Case> cases() {
  std::vector<Case> all = {{1, 1, 0, 0, 0, 0}, {1, 1, 3, 2, 40, 1}, {3, 2, 7, 5, 10, 9}, {30, 4, 0, 0, 1, 3}};
  // Left and right add up to 35 each time while the split moves by one pixel. Border 10 gives an
  // image 5 wide with 10 pixels to its left and 25 to its right.
  for (int border = 0; border <= 35; ++border) all.push_back({border % 7 + 2, 3, border, border % 3, 35 - border, 1});
  return all;
}

template <class T>
using BorderInPlace = VekStatus(VEK_CALL*)(T*, int32_t, VekImageSize, VekImageSize, int32_t, int32_t);

// Runs the copy and, where there is one, the form in place; `pixel(case, src, x, y, channel)` is what must stand at a
// place of the larger image.
template <class T, class Copy, class Pixel>
void expectBorders(Copy copy, BorderInPlace<T> inPlace, int channels, int colours, Pixel pixel,
                   const std::vector<Case>& cases = ::cases()) {
  for (const Case& c : cases) {
    for (const auto edge : {kit::GuardedMemory::endsAtGuard, kit::GuardedMemory::beginsAtGuard}) {
      const auto src = kit::Picture<T>::random(c.innerShape(), channels, 1);
      const auto old = kit::Picture<T>::random(c.outerShape(edge), channels, 2);
      // Both start from old, whose alpha is thus expected to survive in layouts with fewer colours
      // than channels.
      auto dst = old, expected = old;
      expected.forEach([&](int x, int y, int channel, T& value) {
        if (channel < colours) value = pixel(c, src, x, y, channel);
      });
      // The offsets go in as top, then left, the reverse of their order in Case.
      EXPECT_EQ(copy(src.data(), src.stride(), c.inner(), dst.data(), dst.stride(), dst.shape().size(), c.top, c.left),
                vekStatusOk);
      ASSERT_EQ(dst, expected) << c << ", " << channels << " channels";

      if (inPlace == nullptr) continue;
      // Only the colours of the inner image are put in place; its alpha stays that of old, so the
      // same expected picture fits.
      auto image = old;
      image.forEach([&](int x, int y, int channel, T& value) {
        if (channel < colours && c.holds(x, y)) value = src(x - c.left, y - c.top, channel);
      });
      T* const first = image.data(c.left, c.top);
      EXPECT_EQ(inPlace(first, image.stride(), c.inner(), image.shape().size(), c.top, c.left), vekStatusOk);
      ASSERT_EQ(image, expected) << c << ", in place, " << channels << " channels";
    }
  }
}

#define FOR_TYPES(run) run(8u, uint8_t) run(16u, uint16_t) run(16s, int16_t) run(32s, int32_t) run(32f, float)
#define FOR_LAYOUTS(run, type, T) \
  run(type, T, C1, 1, 1) run(type, T, C3, 3, 3) run(type, T, C4, 4, 4) run(type, T, AC4, 4, 3)

// Inside the image the clamps change nothing, so this also describes the copied pixels. With left
// 3 and width 1, x = 0 gives -3 and is brought to column 0.
const auto nearest = [](const Case& c, const auto& src, int x, int y, int channel) {
  return src(std::clamp(x - c.left, 0, c.width - 1), std::clamp(y - c.top, 0, c.height - 1), channel);
};

TEST(Border, RepeatsTheNearestPixel) {
#define EXPECT_REPLICATES(type, T, layout, channels, colours)                                                  \
  expectBorders<T>(vekiCopyReplicateBorder_##type##_##layout##R, vekiCopyReplicateBorder_##type##_##layout##IR, \
                   channels, colours, nearest);
#define EXPECT_REPLICATES_ALL(type, T) FOR_LAYOUTS(EXPECT_REPLICATES, type, T)
  FOR_TYPES(EXPECT_REPLICATES_ALL)
}

TEST(Border, IsOfOneValuePerChannel) {
  const auto expectValue = []<class T>(auto copy, const T* value, int channels, int colours) {
    expectBorders<T>(copy, nullptr, channels, colours, [=](const Case& c, const auto& src, int x, int y, int channel) {
      return c.holds(x, y) ? src(x - c.left, y - c.top, channel) : value[channel];
    });
  };
// C1 takes its value directly, the others a pointer to one per channel. The casts wrap in narrow
// types: 70000 becomes 112 in a uint8_t and 4464 in 16 bits.
#define EXPECT_VALUE(type, T)                                                                        \
  {                                                                                                  \
    const T value[4] = {(T)201, (T)70000, (T)-3, (T)44};                                           \
    expectValue([&](auto... a) { return vekiCopyConstBorder_##type##_C1R(a..., value[0]); }, value, 1, 1);  \
    expectValue([&](auto... a) { return vekiCopyConstBorder_##type##_C3R(a..., value); }, value, 3, 3);     \
    expectValue([&](auto... a) { return vekiCopyConstBorder_##type##_C4R(a..., value); }, value, 4, 4);     \
    expectValue([&](auto... a) { return vekiCopyConstBorder_##type##_AC4R(a..., value); }, value, 4, 3);    \
  }
  FOR_TYPES(EXPECT_VALUE)
}

// So large that they go past the caches.
TEST(Border, OfLargeImages) {
  // The larger image is 881 x 1003 pixels of 16 bytes, about 14 MB.
  const std::vector<Case> large = {{873, 1000, 3, 2, 5, 1}};
  expectBorders<float>(vekiCopyReplicateBorder_32f_C4R, nullptr, 4, 4, nearest, large);
  const float value[4] = {1, 2, 3, 4};
  expectBorders<float>([&](auto... a) { return vekiCopyConstBorder_32f_C4R(a..., value); }, nullptr, 4, 4,
                       [=](const Case& c, const auto& src, int x, int y, int channel) {
                         return c.holds(x, y) ? src(x - c.left, y - c.top, channel) : value[channel];
                       }, large);
}

TEST(Border, ContinuesTheImagePeriodically) {
  // The remainder of a negative number is not positive in C++, so 100 widths and heights are added
  // first. With width 2, one pixel left of the image gives (-1 + 200) % 2 = 1, the last column. A
  // border in cases() must therefore not exceed 100 images.
  const auto wrapped = [](const Case& c, const auto& src, int x, int y, int) {
    return src((x - c.left + 100 * c.width) % c.width, (y - c.top + 100 * c.height) % c.height);
  };
  expectBorders<int32_t>(vekiCopyWrapBorder_32s_C1R, vekiCopyWrapBorder_32s_C1IR, 1, 1, wrapped);
  expectBorders<float>(vekiCopyWrapBorder_32f_C1R, vekiCopyWrapBorder_32f_C1IR, 1, 1, wrapped);
}

// Bits of floats go through unchanged: those of a signalling NaN would be quieted by any arithmetic.
TEST(Border, KeepsTheBitsOfNans) {
  const uint32_t bits[] = {0x7F800123, 0xFFC00456};
  uint32_t dst[12] = {};
  EXPECT_EQ(vekiCopyReplicateBorder_32f_C1R(reinterpret_cast<const float*>(bits), 8, {2, 1},
                                            reinterpret_cast<float*>(dst), 16, {4, 3}, 1, 1),
            vekStatusOk);
  // Columns 0 and 1 take the first value, 2 and 3 the second. They are compared as integers, since
  // a NaN equals no float, itself included.
  for (int i = 0; i < 12; ++i) EXPECT_EQ(dst[i], bits[i % 4 / 2]);
}

TEST(Border, ChecksPointersThenStridesThenSizesThenTheValue) {
  const uint8_t src[16] = {};
  uint8_t dst[64] = {};
  const uint8_t* const null = nullptr;
  const int32_t most = std::numeric_limits<int32_t>::max();
  // The value is null in every call, so vekStatusNullPointer with a source means that the other
  // checks were passed. The replicated border takes no value and cannot fail that way, so it is
  // compared only when an earlier check refused.
  const auto check = [&](const uint8_t* src, int32_t srcStride, VekImageSize srcSize, int32_t dstStride,
                         VekImageSize dstSize, int32_t top, int32_t left) {
    const VekStatus status =
        vekiCopyConstBorder_8u_C3R(src, srcStride, srcSize, dst, dstStride, dstSize, top, left, null);
    if (src != nullptr && status != vekStatusNullPointer) {
      EXPECT_EQ(vekiCopyReplicateBorder_8u_C3R(src, srcStride, srcSize, dst, dstStride, dstSize, top, left), status);
    }
    return status;
  };
  EXPECT_EQ(check(null, 0, {0, 0}, 0, {0, 0}, -1, -1), vekStatusNullPointer);
  EXPECT_EQ(check(src, 0, {0, 1}, 12, {4, 4}, 0, 0), vekStatusInvalidStep);
  EXPECT_EQ(check(src, 6, {0, 1}, 0, {4, 4}, 0, 0), vekStatusInvalidStep);
  EXPECT_EQ(check(src, 6, {0, 1}, 12, {4, 4}, 0, 0), vekStatusInvalidSize);
  EXPECT_EQ(check(src, 6, {2, 2}, 12, {0, 4}, 0, 0), vekStatusInvalidSize);
  EXPECT_EQ(check(src, 6, {2, 2}, 12, {4, 4}, -1, 0), vekStatusInvalidSize);
  EXPECT_EQ(check(src, 6, {2, 2}, 12, {4, 4}, 0, -1), vekStatusInvalidSize);
  // Rows 3 and 4 would be needed, but the destination ends at row 3.
  EXPECT_EQ(check(src, 6, {2, 2}, 12, {4, 4}, 3, 0), vekStatusInvalidSize);
  EXPECT_EQ(check(src, 6, {2, 2}, 12, {4, 4}, 0, 3), vekStatusInvalidSize);
  // Adding the width to this offset would overflow an int32_t; it has to be refused all the same.
  EXPECT_EQ(check(src, 6, {2, 2}, 12, {4, 4}, 0, most), vekStatusInvalidSize);
  EXPECT_EQ(check(src, 6, {2, 2}, 12, {4, 4}, most, 0), vekStatusInvalidSize);
  EXPECT_EQ(check(src, 6, {2, 2}, 12, {4, 4}, 1, 1), vekStatusNullPointer);  // only the value is missing
}

// Equal pointers are the form in place: at once for the replicated border, after the other checks for the periodic one.
TEST(Border, BuildsAroundEqualPointers) {
  int32_t image[9] = {0, 0, 0, 0, 5, 0, 0, 0, 0};
  int32_t* const centre = image + 4;
  // The shared pointer is that of the inner pixel, not of the larger image's corner.
  EXPECT_EQ(vekiCopyWrapBorder_32s_C1R(centre, 0, {1, 1}, centre, 12, {3, 3}, 1, 1), vekStatusInvalidStep);
  EXPECT_EQ(vekiCopyReplicateBorder_32s_C1R(centre, 0, {1, 1}, centre, 12, {3, 3}, 1, 1), vekStatusOk);
  for (int32_t value : image) EXPECT_EQ(value, 5);
  *centre = 6;
  EXPECT_EQ(vekiCopyWrapBorder_32s_C1R(centre, 1, {1, 1}, centre, 12, {3, 3}, 1, 1), vekStatusOk);
  for (int32_t value : image) EXPECT_EQ(value, 6);
  // Null is refused even though the two pointers are equal.
  EXPECT_EQ(vekiCopyReplicateBorder_32s_C1R(nullptr, 0, {1, 1}, nullptr, 0, {0, 0}, 1, 1), vekStatusNullPointer);
}

}  // namespace
