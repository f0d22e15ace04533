// Filters with borders that choose one of the pixels under their mask, against a model that is given these.
#pragma once

#include <functional>

#include "kit/bordered_picture.h"

// Constants of one channel come by value in the library, and as an array here.
#define BORDER_FILTER(name, type, T, layout, channels, colours)                                                        \
  BorderFilter<T> {                                                                                                    \
    [](const T* src, int32_t srcStride, T* dst, int32_t dstStride, VekImageSize roi, VekImageSize mask,                \
       VekBorderMode mode, const T* value, uint8_t* work) {                                                            \
      return vekiFilter##name##Border_##type##_##layout##R(src, srcStride, dst, dstStride, roi, mask, mode,            \
                                                           kit::perChannel<channels>(value), work);                    \
    },                                                                                                                 \
        vekElement##type, channels, colours                                                                            \
  }
// The last two numbers are channels and colours. They differ only for AC4, whose pixels are four
// elements apart while three of them are filtered.
#define BORDER_FILTERS(name, type, T)                                                                                  \
  BORDER_FILTER(name, type, T, C1, 1, 1), BORDER_FILTER(name, type, T, C3, 3, 3),                                      \
      BORDER_FILTER(name, type, T, C4, 4, 4), BORDER_FILTER(name, type, T, AC4, 4, 3)

// One layout of a filter, behind a signature that is the same for the four layouts of a type. The
// tests can thus take the step between pixels and the elements to compare from the data instead of
// being written once for each layout.
template <class T>
struct BorderFilter {
  VekStatus (*run)(const T*, int32_t, T*, int32_t, VekImageSize, VekImageSize, VekBorderMode, const T*, uint8_t*);
  VekElementType element;
  // Elements from c = colours up to channels are not filtered, and the tests leave them out when
  // they work out or compare pixels.
  int channels, colours;
};

using SizeQuery = VekStatus(VEK_CALL*)(VekImageSize, VekImageSize, VekElementType, int32_t, int32_t*);

// Filters one picture into another with a work buffer of exactly the size that the library asks for; in place, too, if
// the filter can.
template <class T>
void expectChosen(const BorderFilter<T>& filter, SizeQuery sizeOf, const kit::Shape& shape, VekImageSize mask,
                  VekBorderMode mode, bool inPlace, const std::function<T(std::vector<T>&)>& choose) {
  SCOPED_TRACE(testing::Message() << "type " << filter.element << ", " << filter.channels << " channels, mask "
                                  << mask.width << " x " << mask.height << ", mode " << mode << ", " << shape);
  // A mask of even size reaches one pixel less to the left and to the top: 4 gives 1 to the left
  // and 2 to the right, 5 gives 2 both ways. The picture's borders and the window below must use
  // the same split.
  const int left = (mask.width - 1) / 2, top = (mask.height - 1) / 2;
  const kit::BorderedPicture<T> src(shape, filter.channels, left, top, mask.width / 2, mask.height / 2, mode, 1);
  int32_t size = 0;
  ASSERT_EQ(sizeOf(shape.size(), mask, filter.element, filter.channels, &size), vekStatusOk);
  const kit::CallerMemory work(size);
  // Holds just one element for each colour, so that a filter which reads a fourth value for AC4
  // goes past what it was given.
  const kit::GuardedMemory value(filter.colours * sizeof(T), kit::GuardedMemory::endsAtGuard);
  std::memcpy(value.begin(), src.value, value.size());
  const auto run = [&](const T* from, int32_t fromStride, T* to, int32_t toStride) {
    return filter.run(from, fromStride, to, toStride, shape.size(), mask, mode, (const T*)value.begin(), work.begin());
  };

  // Both start from the same random pixels, so comparing the whole pictures also shows a write to
  // the fourth channel of AC4.
  auto dst = kit::Picture<T>::random(shape, filter.channels, 2), expected = dst;
  std::vector<T> window;
  // The window is built anew for each pixel, row by row from the top, because choose gets it by
  // reference and may reorder it.
  expected.forEach([&](int x, int y, int c, T& result) {
    if (c >= filter.colours) return;
    window.clear();
    for (int i = 0; i < mask.height; ++i)
      for (int j = 0; j < mask.width; ++j) window.push_back(src(x - left + j, y - top + i, c));
    result = choose(window);
  });
  ASSERT_EQ(run(src.data(), src.stride(), dst.data(), dst.stride()), vekStatusOk);
  ASSERT_EQ(dst, expected);
  if (!inPlace) return;
  auto filtered = src;
  expected.forEach([&](int x, int y, int c, T& result) { filtered.set(x, y, c, result); });
  ASSERT_EQ(run(src.data(), src.stride(), src.data(), src.stride()), vekStatusOk);
  ASSERT_EQ(src.memory, filtered.memory) << "in place";
}

// An image whose rows lie from the bottom to the top gives the same as any other.
template <class T>
void expectSameUpsideDown(const BorderFilter<T>& filter, VekImageSize mask) {
  // With 9 rows, row y has its mirror image in row 8 - y, the number used throughout below.
  const kit::Shape shape = {20, 9, 0, kit::GuardedMemory::endsAtGuard};
  const auto src = kit::Picture<T>::random(shape, filter.channels, 1);
  auto flipped = src, dst = src, flippedDst = src;
  flipped.forEach([&](int x, int y, int c, T& value) { value = src(x, 8 - y, c); });
  // A fixed 65536 bytes, not a size asked from the library, so a mask passed here must not need
  // more.
  std::vector<uint8_t> work(1 << 16);
  const T value[4] = {1, 2, 3, 4};
  filter.run(src.data(), src.stride(), dst.data(), dst.stride(), shape.size(), mask, 0, value, work.data());
  // Starts at row 8, which holds a copy of row 0 of src, and steps back from there. Both runs
  // therefore see the same image, and what the first writes to row 2 the second writes to row 6.
  ASSERT_EQ(filter.run(flipped.data(0, 8), -src.stride(), flippedDst.data(0, 8), -src.stride(), shape.size(), mask, 0,
                       value, work.data()), vekStatusOk);
  dst.forEach([&](int x, int y, int c, T& pixel) {
    if (c >= filter.colours) return;
    EXPECT_EQ(pixel, flippedDst(x, 8 - y, c)) << x << ", " << y;
  });
}
