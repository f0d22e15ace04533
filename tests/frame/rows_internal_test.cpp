/*
 * Exercises the functions that carry an operation over whole images: mapImage writes the results
 * of one or two sources, in place or not, and scanImage feeds an object that collects them. Both
 * can take constants by channel and are compared with plain loops over many shapes. Smaller checks
 * cover when rows depend on earlier results, and a size calculation near the limit of 32 bits.
 */
#include "frame/rows.h"

#include "kit/picture.h"

namespace {

using namespace vek;

template <class T>
Image<T> image(const kit::Picture<T>& picture) {
  return {picture.data(), picture.stride()};
}

// Also many rows that are shorter than a register.
const std::vector<kit::Shape>& shapes() {
  static const std::vector<kit::Shape> all = [] {
    std::vector<kit::Shape> shapes = kit::shapes();
    for (int width : {1, 2, 3, 5, 7, 15})
      for (const auto edge : {kit::GuardedMemory::endsAtGuard, kit::GuardedMemory::beginsAtGuard})
        shapes.push_back({width, 613, 7, edge});
    return shapes;
  }();
  return all;
}

// Ten rows in a picture 100 bytes wide. Those side by side need not wait for each other.
TEST(Rows, BuildOnResultsInTheirOwnColumns) {
  // The column where the destination begins, how many rows below, and how many bytes its rows have; those of the
  // source have 5, from column 20 on.
  const struct { int column, rows; size_t bytes; bool expected; } cases[] = {
      {20, 0, 5, false}, {20, 1, 5, true},  {20, 9, 5, true},  {20, 10, 5, false}, {20, -1, 5, false},
      {25, 0, 5, false}, {24, 1, 5, true},  {25, 1, 20, false}, {15, 1, 5, false}, {15, 1, 6, true},
      {70, 2, 50, false}, {70, 2, 51, true},
  };
  static uint8_t picture[3000];
  // The answer is true where a source row is overwritten before its turn. One row further on, 5
  // bytes from column 15 end at 19, just short of the source, while a sixth touches column 20.
  // From column 70, 51 bytes run on into column 20 of the next line. One row back, at the source's
  // own columns, the destination touches just rows already read.
  for (const auto& [column, rows, bytes, expected] : cases)
    for (const int direction : {1, -1}) {  // top-down, and bottom-up
      const Image<const void> src = {picture + 1520, 100 * direction};
      const Image<const void> dst = {picture + 1500 + column + rows * src.stride, src.stride};
      EXPECT_EQ(buildsOnResults(src, 5, dst, bytes, 10), expected)
          << column << ", " << rows << ", " << bytes << " bytes, " << direction;
    }
}

// dst = (src1 - src2) * constant, in lanes of the destination's type.
struct Formula {
  VEK_INLINE auto operator()(auto a, auto b, auto constant) const { return (a - b) * constant; }
};

template <class T, class Layout>
void expectMapped() {
  const T constant[4] = {2, 3, 5, 7};
  for (const kit::Shape& shape : shapes()) {
    const auto src = kit::Picture<T>::random(shape, Layout::channels, 1);
    auto dst = kit::Picture<T>::random(shape, Layout::channels, 2), expected = dst, inPlace = dst;
    expected.forEach([&](int x, int y, int c, T& value) {
      // The difference is cut to T before the product, so that it wraps as in lanes: for uint16_t,
      // 3 - 5 is 65534. Channels from colours on, such as the alpha of AC4, keep their values.
      if (c < Layout::colours) value = (T)((T)(value - src(x, y, c)) * constant[c]);
    });
    mapImage<Layout>(Formula{}, shape.size(), image(inPlace), image(inPlace), image(src), perChannel<Layout>(constant));
    ASSERT_EQ(inPlace, expected) << "in place, " << shape;
    // The first source is a copy of dst, so that no source overlaps the destination; the temporary
    // lives until the call has returned.
    mapImage<Layout>(Formula{}, shape.size(), image(dst), image(kit::Picture(dst)), image(src),
                     perChannel<Layout>(constant));
    ASSERT_EQ(dst, expected) << shape;
  }
}

template <class T>
void expectMappedInEveryLayout() {
  expectMapped<T, C1>();
  expectMapped<T, C3>();
  expectMapped<T, C4>();
  expectMapped<T, AC4>();
}

TEST(Rows, MapsEveryTypeAndLayout) {
  expectMappedInEveryLayout<uint16_t>();
  expectMappedInEveryLayout<int32_t>();
  expectMappedInEveryLayout<float>();
}

TEST(Rows, RoomIsNotLostIn32Bits) {
  // 2^31 * 32 is 2^36, which is 0 in 32 bits, yet the full 65536 must come back.
  EXPECT_EQ(fitting<uint32_t>(65536, 1u << 31, 32), 65536u);
  EXPECT_EQ(fitting<uint32_t>(100, 3, 32), 96u);
}

// A stride of 0 adds up the rows of another image.
TEST(Rows, ThoseThatLieOnEachOtherAreWorkedOnInTurn) {
  for (const kit::Shape& shape : shapes()) {
    auto src = kit::Picture<uint32_t>::random(shape, 1, 1);
    std::vector<uint32_t> sums(shape.width), expected(shape.width);
    src.forEach([&](int x, int, int, uint32_t& value) { expected[x] += value; });
    // With a stride of 0, the rows of the destination are all the same memory, which is the first
    // source as well. Each addition therefore needs the one before it to be finished; rows worked
    // on side by side would lose some of the sums.
    const Image<uint32_t> row = {sums.data(), 0};
    mapImage<C1>([](auto a, auto b) { return a + b; }, shape.size(), row, row, image(src));
    ASSERT_EQ(sums, expected) << shape;
  }
}

struct Widened {
  VEK_INLINE auto operator()(auto a) const { return toFloat(a); }
};

TEST(Rows, MapsToAnotherElementType) {
  for (const kit::Shape& shape : shapes()) {
    const auto src = kit::Picture<uint8_t>::random(shape, 4, 1);
    auto dst = kit::Picture<float>::random(shape, 4, 2), expected = dst;
    // Alpha is not converted and keeps what dst held.
    expected.forEach([&](int x, int y, int c, float& value) { if (c < 3) value = src(x, y, c); });
    mapImage<AC4>(Widened{}, shape.size(), image(dst), image(src));
    ASSERT_EQ(dst, expected) << shape;
  }
}

struct Sum {
  VEK_INLINE auto operator()(auto a, auto b) const { return a + b; }
};

// Larger than any cache: the result goes past it, in pieces.
TEST(Rows, LargeImagesAreWhole) {
  const VekImageSize size = {4099, 4099};
  const uint8_t constant[3] = {1, 2, 3};
  // Each row ends in five bytes of padding, which must keep their 9.
  const size_t stride = size.width * 3 + 5;
  std::vector<uint8_t> src(stride * size.height), dst(src.size(), 9);
  for (size_t i = 0; i < src.size(); ++i) src[i] = (uint8_t)(i * 2654435761u >> 24);
  mapImage<C3>(Sum{}, size, Image<uint8_t>{dst.data(), (ptrdiff_t)stride},
               Image<const uint8_t>{src.data(), (ptrdiff_t)stride}, perChannel<C3>(constant));
  for (int y = 0; y < size.height; ++y)
    for (size_t i = 0; i < stride; ++i) {
      const size_t at = y * stride + i;
      ASSERT_EQ(dst[at], i < stride - 5 ? (uint8_t)(src[at] + constant[i % 3]) : 9) << y << " " << i;
    }
}

// The sums of each channel's values times its constant.
template <int Channels>
struct ChannelSums {
  static constexpr size_t room = 5;
  uint32_t sums[Channels] = {};
  // Nothing needs moving out, as the sums may wrap modulo 2^32, just as the expected ones do.
  void empty() {}
  template <int N>
  void operator()(auto phase, int valid, const Lanes<uint32_t, N>& a, const Lanes<uint32_t, N>& constant) {
    uint32_t values[N];
    store(values, a * constant);
    // phase() * N + j, modulo Channels, is the element's channel: with N = 4, 3 channels and a
    // phase of 1, lane 0 gives 4 % 3 = 1. Lanes from valid on are not counted.
    for (int j = 0; j < valid; ++j) sums[(phase() * N + j) % Channels] += values[j];
  }
};

template <class Layout>
void expectScanned() {
  constexpr int channels = Layout::channels;
  const uint32_t constant[4] = {2, 3, 5, 7};
  for (const kit::Shape& shape : shapes()) {
    auto src = kit::Picture<uint32_t>::random(shape, channels, 1);
    uint32_t expected[channels] = {};
    src.forEach([&](int, int, int c, uint32_t& value) { expected[c] += value * constant[c]; });
    ChannelSums<channels> together, inOrder;
    scanImage<Layout, 4>(together, shape.size(), image(src), perChannel<Layout>(constant));
    // Wrapping sums do not depend on the order of the elements, so this variant must agree with
    // the one above.
    scanImage<Layout, 4, true>(inOrder, shape.size(), image(src), perChannel<Layout>(constant));
    for (int c = 0; c < channels; ++c) {
      ASSERT_EQ(together.sums[c], expected[c]) << shape;
      ASSERT_EQ(inOrder.sums[c], expected[c]) << shape;
    }
  }
}

TEST(Rows, ScansEveryElementOnceWithItsChannelsConstant) {
  expectScanned<C1>();
  expectScanned<C3>();
  expectScanned<C4>();
}

}  // namespace
