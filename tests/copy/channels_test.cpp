/*
 * Checks copies that move channels: between layouts, from one channel to all, to and from separate
 * planes, and in an order given by indices. Apart from the planes, whole pictures go through
 * expectPixels, which takes one lambda that makes the call and one that says what a destination
 * channel must hold, given its old value. Planes have a checker of their own, which merges back
 * what it has just split. Further tests call the functions directly for strides, null pointers,
 * work in place and the order of checks.
 */
#include <array>
#include <cstring>

#include "kit/picture.h"
#include "vek/channels.h"
#include "vek/copy.h"

// Copies between layouts, and channels in another order.
namespace {

using kit::Picture;

// Runs run(src, dst) over all shapes. Destination channel c of a pixel is expected to hold value(src, x, y, c, old).
template <class T, class Run, class Value>
void expectPixels(const char* name, int srcChannels, int dstChannels, Run run, Value value) {
  for (const kit::Shape& shape : kit::shapes()) {
    // Source and destination start from different seeds, so an element left unwritten shows.
    // expected is copied before the call and supplies the old values.
    const auto src = Picture<T>::random(shape.beside(), srcChannels, 1);
    auto dst = Picture<T>::random(shape, dstChannels, 2), expected = dst;
    EXPECT_EQ(run(src, dst), vekStatusOk);
    expected.forEach([&](int x, int y, int c, T& element) { element = value(src, x, y, c, element); });
    ASSERT_EQ(dst, expected) << name << ", " << shape;
  }
}

// `channels` channels from srcFirst on go to dstFirst and after; the others keep their values.
template <class T>
struct LayoutCopy {
  const char* name;
  VekStatus(VEK_CALL* copy)(const T*, int32_t, T*, int32_t, VekImageSize);
  // srcFirst and dstFirst count elements within a pixel and are added to the pointers, since the
  // functions have no parameter for a channel.
  int srcChannels, dstChannels, srcFirst, dstFirst, channels;
};

template <class T>
void expectCopies(std::initializer_list<LayoutCopy<T>> forms) {
  for (const LayoutCopy<T>& f : forms)
    expectPixels<T>(
        f.name, f.srcChannels, f.dstChannels,
        [&](auto& src, auto& dst) {
          return f.copy(src.data() + f.srcFirst, src.stride(), dst.data() + f.dstFirst, dst.stride(),
                        src.shape().size());
        },
        [&](auto& src, int x, int y, int c, T old) {
          // Negative for channels before dstFirst. With dstFirst 3 and one channel, as for C1C4,
          // only c = 3 gives 0 and reads the source; 0 to 2 keep their old values.
          const int channel = c - f.dstFirst;
          return channel >= 0 && channel < f.channels ? src(x, y, f.srcFirst + channel) : old;
        });
}

#define LAYOUT_COPY(type, layout, ...) {"copy " #type " " #layout, vekiCopy_##type##_##layout##R, __VA_ARGS__}
// The numbers are the last five fields of LayoutCopy: 3, 3, 2, 0, 1 copies channel 2 of a
// three-channel source to channel 0 of a three-channel destination.
#define LAYOUT_COPIES(type)                                                         \
  {                                                                                 \
    LAYOUT_COPY(type, AC4, 4, 4, 0, 0, 3), LAYOUT_COPY(type, C3AC4, 3, 4, 0, 0, 3), \
    LAYOUT_COPY(type, AC4C3, 4, 3, 0, 0, 3),                                        \
    LAYOUT_COPY(type, C3C, 3, 3, 2, 0, 1), LAYOUT_COPY(type, C3C, 3, 3, 1, 2, 1),   \
    LAYOUT_COPY(type, C4C, 4, 4, 3, 0, 1), LAYOUT_COPY(type, C4C, 4, 4, 1, 3, 1),   \
    LAYOUT_COPY(type, C3C1, 3, 1, 0, 0, 1), LAYOUT_COPY(type, C3C1, 3, 1, 2, 0, 1), \
    LAYOUT_COPY(type, C4C1, 4, 1, 0, 0, 1), LAYOUT_COPY(type, C4C1, 4, 1, 3, 0, 1), \
    LAYOUT_COPY(type, C1C3, 1, 3, 0, 0, 1), LAYOUT_COPY(type, C1C3, 1, 3, 0, 2, 1), \
    LAYOUT_COPY(type, C1C4, 1, 4, 0, 0, 1), LAYOUT_COPY(type, C1C4, 1, 4, 0, 3, 1), \
  }

TEST(CopyChannels, MovesItsChannelsAndNothingElse) {
  expectCopies<uint8_t>(LAYOUT_COPIES(8u));
  expectCopies<uint16_t>(LAYOUT_COPIES(16u));
  expectCopies<int16_t>(LAYOUT_COPIES(16s));
  expectCopies<int32_t>(LAYOUT_COPIES(32s));
  expectCopies<float>(LAYOUT_COPIES(32f));
}

TEST(CopyChannels, ChecksPointersBeforeTheSizeAndStridesNotAtAll) {
  uint8_t src[] = {1, 2, 3, 4, 5, 6, 7, 8}, dst[8] = {};
  for (const LayoutCopy<uint8_t>& f : std::initializer_list<LayoutCopy<uint8_t>>LAYOUT_COPIES(8u)) {
    // A null pointer and an empty size meet in the first two calls, so the status tells which is
    // checked first.
    EXPECT_EQ(f.copy(nullptr, 4, dst, 4, {0, 1}), vekStatusNullPointer) << f.name;
    EXPECT_EQ(f.copy(src, 4, nullptr, 4, {1, 0}), vekStatusNullPointer) << f.name;
    EXPECT_EQ(f.copy(src, 4, dst, 4, {0, 1}), vekStatusInvalidSize) << f.name;
    EXPECT_EQ(f.copy(src, 4, dst, 4, {1, 0}), vekStatusInvalidSize) << f.name;
  }
  // The source begins at its last row and steps back 4 bytes, so 5, 6, 7 comes first. The rows of
  // the destination touch, at 3 bytes each, and the last two bytes stay 0.
  EXPECT_EQ(vekiCopy_8u_AC4C3R(src + 4, -4, dst, 3, {1, 2}), vekStatusOk);
  const uint8_t upward[] = {5, 6, 7, 1, 2, 3, 0, 0};
  EXPECT_TRUE(std::equal(dst, dst + 8, upward));
  // A destination stride of 0 puts both rows on dst[0]: the 4 of the first pixel is overwritten by
  // the 8 of the second.
  EXPECT_EQ(vekiCopy_8u_C4C1R(src + 3, 4, dst, 0, {1, 2}), vekStatusOk);
  EXPECT_EQ(dst[0], 8);  // the last row stays
}

TEST(Dup, FillsEveryChannel) {
  const auto first = [](auto& src, int x, int y, int, uint8_t) { return src(x, y); };
  const auto run = [](auto dup) {
    return [=](auto& src, auto& dst) {
      return dup(src.data(), src.stride(), dst.data(), dst.stride(), src.shape().size());
    };
  };
  expectPixels<uint8_t>("dup C1C3", 1, 3, run(vekiDup_8u_C1C3R), first);
  expectPixels<uint8_t>("dup C1C4", 1, 4, run(vekiDup_8u_C1C4R), first);
  uint8_t pixel[4];
  EXPECT_EQ(vekiDup_8u_C1C4R(pixel, 1, nullptr, 4, {0, 0}), vekStatusNullPointer);
  EXPECT_EQ(vekiDup_8u_C1C3R(pixel, 1, pixel, 4, {0, 0}), vekStatusInvalidSize);
}

// --- Planes ---------------------------------------------------------------------------------------------------

template <class T, int channels, class Split, class Merge>
void expectPlanes(const char* name, Split split, Merge merge) {
  for (const kit::Shape& shape : kit::shapes()) {
    const auto pixels = Picture<T>::random(shape.beside(), channels, 1);
    std::vector<Picture<T>> planes;
    for (int c = 0; c < channels; ++c) planes.push_back(Picture<T>::random(shape, 1, 2 + c));
    std::vector<Picture<T>> expected(planes);
    // Pointers are taken once the vector has all its pictures, because growing it may move them.
    std::array<T*, channels> dst;
    for (int c = 0; c < channels; ++c) {
      dst[c] = planes[c].data();
      expected[c].forEach([&](int x, int y, int, T& value) { value = pixels(x, y, c); });
    }
    EXPECT_EQ(split(pixels.data(), pixels.stride(), dst.data(), planes[0].stride(), shape.size()), vekStatusOk);
    ASSERT_EQ(planes, expected) << "split " << name << ", " << shape;

    // Merging reads the planes that the split has filled; the ASSERT above ends the function if
    // they are wrong.
    auto merged = Picture<T>::random(shape.beside(), channels, 9), expectedMerged = merged;
    // Always four entries: with 3 channels the last repeats dst[2], as dst[3] would lie outside
    // the array.
    const std::array<const T*, 4> src = {dst[0], dst[1], dst[2], dst[channels - 1]};
    expectedMerged.forEach([&](int x, int y, int c, T& value) { value = pixels(x, y, c); });
    EXPECT_EQ(merge(src.data(), planes[0].stride(), merged.data(), merged.stride(), shape.size()), vekStatusOk);
    ASSERT_EQ(merged, expectedMerged) << "merge " << name << ", " << shape;
  }
}

TEST(CopyPlanes, SplitsAndMerges) {
#define EXPECT_PLANES(type, T)                                                       \
  expectPlanes<T, 3>(#type " C3", vekiCopy_##type##_C3P3R, vekiCopy_##type##_P3C3R); \
  expectPlanes<T, 4>(#type " C4", vekiCopy_##type##_C4P4R, vekiCopy_##type##_P4C4R);
  EXPECT_PLANES(8u, uint8_t)
  EXPECT_PLANES(16u, uint16_t)
  EXPECT_PLANES(16s, int16_t)
  EXPECT_PLANES(32s, int32_t)
  EXPECT_PLANES(32f, float)
}

// So large that they go past the caches, where every register lies at a multiple of its size.
TEST(CopyPlanes, LargeImages) {
  constexpr int width = 2000, height = 1100, count = width * height;
  // Static, because pixels and merged take about 13 MB each, too much for a usual stack. The 8
  // extra elements are 16 bytes, so every plane starts at a multiple of 16 and still has room for
  // the shift by offset.
  alignas(16) static uint16_t pixels[3 * count], planes[3][count + 8], merged[3 * count + 1];
  // The product is unsigned and wraps, so a large i causes no signed overflow.
  for (int i = 0; i < 3 * count; ++i) pixels[i] = (uint16_t)(i * 2654435761u >> 16);
  for (const int offset : {0, 1}) {
    // Offset 1 moves the last plane, and below the merged image, 2 bytes off the multiple of 16.
    uint16_t* const dst[] = {planes[0], planes[1], planes[2] + offset};
    EXPECT_EQ(vekiCopy_16u_C3P3R(pixels, 6 * width, dst, 2 * width, {width, height}), vekStatusOk);
    // Rows are packed without gaps, so element i belongs to plane i % 3 at place i / 3 throughout
    // the image.
    for (int i = 0; i < 3 * count; ++i) ASSERT_EQ(dst[i % 3][i / 3], pixels[i]) << offset << ", " << i;
    EXPECT_EQ(vekiCopy_16u_P3C3R(dst, 2 * width, merged + offset, 6 * width, {width, height}), vekStatusOk);
    EXPECT_EQ(std::memcmp(merged + offset, pixels, sizeof(pixels)), 0) << offset;
  }
}

TEST(CopyPlanes, RefusesNullPlanesBeforeTheSize) {
  uint8_t pixels[4] = {1, 2, 3, 4}, a = 0;
  // The fourth pointer is null: the forms with 4 planes must refuse it, while C3P3 must succeed
  // with it.
  uint8_t* const dst[] = {&a, &a, &a, nullptr};
  const uint8_t* const src[] = {&a, &a, &a, nullptr};
  EXPECT_EQ(vekiCopy_8u_C4P4R(pixels, 4, dst, 1, {0, 1}), vekStatusNullPointer);
  EXPECT_EQ(vekiCopy_8u_P4C4R(src, 1, pixels, 4, {0, 1}), vekStatusNullPointer);
  EXPECT_EQ(vekiCopy_8u_C3P3R(pixels, 4, nullptr, 1, {0, 1}), vekStatusNullPointer);
  EXPECT_EQ(vekiCopy_8u_P3C3R(nullptr, 1, pixels, 4, {0, 1}), vekStatusNullPointer);
  EXPECT_EQ(vekiCopy_8u_C3P3R(pixels, 4, dst, 1, {1, 0}), vekStatusInvalidSize);
  EXPECT_EQ(a, 0);
  EXPECT_EQ(vekiCopy_8u_C3P3R(pixels, 4, dst, 1, {1, 1}), vekStatusOk);
  // All three planes are the same byte, which keeps the value of the plane written last, the
  // third.
  EXPECT_EQ(a, 3);
}

// --- Channels in another order --------------------------------------------------------------------------------

template <class T, int srcChannels, int dstChannels, class Swap>
void expectSwaps(const char* name, Swap swap, int entries, std::initializer_list<std::array<int32_t, 4>> orders) {
  // entries is how many indices of an order count; channels beyond them, such as the alpha of AC4,
  // keep their values. Orders written with three numbers are filled up with 0.
  for (const auto& order : orders)
    expectPixels<T>(
        name, srcChannels, dstChannels,
        [&](auto& src, auto& dst) {
          return swap(src.data(), src.stride(), dst.data(), dst.stride(), src.shape().size(), order.data());
        },
        [&](auto& src, int x, int y, int c, T old) { return c < entries ? src(x, y, order[c]) : old; });
}

template <class T, class Swap>
void expectFills(const char* name, Swap swap, T fill) {
  // An index below 3 names a source channel, 3 asks for the fill, and anything above leaves the
  // channel alone. {1000, 2, 3, 0} keeps channel 0, copies channel 2 into 1, fills 2 and copies
  // channel 0 into 3.
  for (const std::array<int32_t, 4>& order :
       {std::array{2, 1, 0, 3}, {0, 1, 2, 4}, {3, 1, 0, 3}, {1000, 2, 3, 0}, {3, 3, 3, 3}})
    expectPixels<T>(
        name, 3, 4,
        [&](auto& src, auto& dst) {
          return swap(src.data(), src.stride(), dst.data(), dst.stride(), src.shape().size(), order.data(), fill);
        },
        [&](auto& src, int x, int y, int c, T old) {
          return order[c] < 3 ? src(x, y, order[c]) : order[c] == 3 ? fill : old;
        });
}

TEST(SwapChannels, FollowsTheOrder) {
#define EXPECT_SWAPS(type, T)                                                                                \
  expectSwaps<T, 3, 3>("swap " #type " C3", vekiSwapChannels_##type##_C3R, 3, {{2, 1, 0}, {0, 0, 1}});       \
  expectSwaps<T, 4, 4>("swap " #type " AC4", vekiSwapChannels_##type##_AC4R, 3, {{2, 1, 0}, {1, 1, 2}});     \
  expectSwaps<T, 4, 4>("swap " #type " C4", vekiSwapChannels_##type##_C4R, 4, {{3, 2, 1, 0}, {1, 1, 3, 0}}); \
  expectSwaps<T, 4, 3>("swap " #type " C4C3", vekiSwapChannels_##type##_C4C3R, 3, {{2, 1, 0}, {3, 3, 1}});   \
  expectFills<T>("swap " #type " C3C4", vekiSwapChannels_##type##_C3C4R, (T)-27);
  EXPECT_SWAPS(8u, uint8_t)
  EXPECT_SWAPS(16u, uint16_t)
  EXPECT_SWAPS(16s, int16_t)
  EXPECT_SWAPS(32s, int32_t)
  EXPECT_SWAPS(32f, float)
}

TEST(SwapChannels, WorksInPlace) {
  // The pixel 10, 20, 30, 40 has to become 20, 40, 20, 10, so its old values are needed even after
  // some of their places are written.
  const std::array<int32_t, 4> order = {1, 3, 1, 0};
  for (const kit::Shape& shape : kit::shapes()) {
    const auto three = Picture<uint8_t>::random(shape, 3, 1), four = Picture<uint8_t>::random(shape, 4, 1);
    auto image3 = three, expected3 = three, image4 = four, expected4 = four;
    expected3.forEach([&](int x, int y, int c, uint8_t& value) { value = three(x, y, 2 - c); });
    expected4.forEach([&](int x, int y, int c, uint8_t& value) { value = four(x, y, order[c]); });
    const int32_t reversed[] = {2, 1, 0};
    EXPECT_EQ(vekiSwapChannels_8u_C3IR(image3.data(), image3.stride(), shape.size(), reversed), vekStatusOk);
    ASSERT_EQ(image3, expected3) << shape;
    // Equal pointers mean in place, whatever the source's stride.
    EXPECT_EQ(vekiSwapChannels_8u_C3R(image3.data(), 1, image3.data(), image3.stride(), shape.size(), reversed),
              vekStatusOk);
    ASSERT_EQ(image3, three) << shape;
    EXPECT_EQ(vekiSwapChannels_8u_C4IR(image4.data(), image4.stride(), shape.size(), order.data()), vekStatusOk);
    ASSERT_EQ(image4, expected4) << shape;
  }
}

TEST(SwapChannels, ChecksInTheOrderOfEachForm) {
  uint8_t a[4] = {}, b[4] = {};
  uint16_t c[4] = {}, d[4] = {};
  const int32_t good[] = {0, 1, 2, 3}, four[] = {0, 1, 4, 3}, three[] = {0, 3, 2, 1}, negative[] = {-1, 0, 0, 0};
  // Strides, then the size, then the channel order; the pointers come first everywhere.
  EXPECT_EQ(vekiSwapChannels_16u_C3R(nullptr, 0, d, 8, {0, 1}, nullptr), vekStatusNullPointer);
  // Stride, size and order are all wrong here, so the status names the first of the three checks.
  EXPECT_EQ(vekiSwapChannels_16u_C3R(c, 0, d, 8, {0, 1}, nullptr), vekStatusInvalidStep);
  EXPECT_EQ(vekiSwapChannels_8u_AC4R(a, 4, b, 4, {0, 1}, nullptr), vekStatusInvalidSize);
  EXPECT_EQ(vekiSwapChannels_8u_C4R(a, 4, b, 4, {1, 1}, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiSwapChannels_8u_C3IR(a, 0, {0, 1}, nullptr), vekStatusInvalidStep);
  // The channel order with the other pointers, then the size, then the strides.
  EXPECT_EQ(vekiSwapChannels_8u_C3R(a, 0, b, 4, {0, 1}, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiSwapChannels_8u_C4C3R(a, 0, b, 4, {0, 1}, good), vekStatusInvalidSize);
  EXPECT_EQ(vekiSwapChannels_8u_C3C4R(a, 4, b, 0, {1, 1}, good, 0), vekStatusInvalidStep);
  // The channel order with the pointers, then the stride, then the size.
  EXPECT_EQ(vekiSwapChannels_8u_C4IR(a, 0, {0, 1}, nullptr), vekStatusNullPointer);
  EXPECT_EQ(vekiSwapChannels_8u_C4IR(a, 0, {0, 1}, good), vekStatusInvalidStep);
  // Channels that the source does not have.
  EXPECT_EQ(vekiSwapChannels_8u_C3R(a, 4, b, 4, {1, 1}, three), vekStatusChannelIndexTooLarge);
  // AC4 refuses index 3 even though its pixels have a fourth element.
  EXPECT_EQ(vekiSwapChannels_8u_AC4R(a, 4, b, 4, {1, 1}, three), vekStatusChannelIndexTooLarge);
  EXPECT_EQ(vekiSwapChannels_8u_C4R(a, 4, b, 4, {1, 1}, four), vekStatusChannelIndexTooLarge);
  EXPECT_EQ(vekiSwapChannels_8u_C4C3R(a, 4, b, 4, {1, 1}, four), vekStatusChannelIndexTooLarge);
  // Indices from 3 up are valid for this form, but a negative one is refused, with the status of
  // one too large.
  EXPECT_EQ(vekiSwapChannels_8u_C3C4R(a, 4, b, 4, {1, 1}, negative, 0), vekStatusChannelIndexTooLarge);
}

}  // namespace
