// Filters with borders: runs them as callers might, and has a model check every element of the result. The model sees
// the source as the filter does, with what lies beyond the edges:
//
//   const kit::BorderFilter<uint8_t> filter = {vekiFilterMaxBorder_8u_C3R, 3, 3};
//   kit::expectFiltered(filter, shape, mask, kit::reachOf(mask), mode, workSize,
//                       [&](const auto& src, int x, int y, int c, uint8_t result) { ASSERT_EQ(result, ...); });
//
// Guard pages stand wherever the filter may not read. It must write nothing but its pixels' colours, and do the same in
// place.
#pragma once

#include <functional>
#include <string>
#include <type_traits>

#include "kit/bordered_picture.h"

namespace kit {

// How far a filter's window reaches from its pixel.
struct Reach {
  int left, top, right, bottom;
};
inline Reach reachOf(VekImageSize mask) {
  return {(mask.width - 1) / 2, (mask.height - 1) / 2, mask.width / 2, mask.height / 2};
}

// Checks an element: (src, x, y, channel, result), with ASSERT_...
template <class S, class D>
using ExpectElement = std::function<void(const BorderedPicture<S>&, int, int, int, D)>;

struct FilterCase {
  Shape shape;
  int channels, colours;
  Reach reach;
  VekBorderMode mode;
  bool inPlace = true;  // whether a filter whose elements keep their type may write into its source
};

// run(src, srcStride, dst, dstStride, the border's value).
template <class S, class D>
void expectFiltered(const FilterCase& test,
                    const std::function<VekStatus(const S*, int32_t, D*, int32_t, const S*)>& run,
                    const ExpectElement<S, D>& expectElement) {
  const auto& [shape, channels, colours, reach, mode, inPlace] = test;
  SCOPED_TRACE(testing::Message() << colours << " of " << channels << " channels of " << sizeof(S) << " bytes, mode "
                                  << mode << ", " << shape);
  const BorderedPicture<S> src(shape, channels, reach.left, reach.top, reach.right, reach.bottom, mode,
                               shape.width + 100 * shape.height);
  const GuardedMemory memory(colours * sizeof(S), GuardedMemory::endsAtGuard);
  std::memcpy(memory.begin(), src.value, memory.size());
  const S* const value = reinterpret_cast<const S*>(memory.begin());

  auto dst = Picture<D>::random(shape, channels, 2), expected = dst;
  ASSERT_EQ(run(src.data(), src.stride(), dst.data(), dst.stride(), value), vekStatusOk);
  auto filtered = src;
  for (int y = 0; y < shape.height; ++y)
    for (int x = 0; x < shape.width; ++x)
      for (int c = 0; c < colours; ++c) {
        const D result = dst(x, y, c);
        expectElement(src, x, y, c, result);
        if (testing::Test::HasFatalFailure()) FAIL() << "at " << x << ", " << y << ", channel " << c;
        expected.set(x, y, c, result);
        if constexpr (std::is_same_v<S, D>) filtered.set(x, y, c, result);
      }
  ASSERT_EQ(dst, expected) << "something else was written";

  if constexpr (std::is_same_v<S, D>) {
    if (!inPlace) return;
    const auto srcDst = src;
    ASSERT_EQ(run(srcDst.data(), srcDst.stride(), srcDst.data(), srcDst.stride(), value), vekStatusOk);
    ASSERT_EQ(srcDst.memory, filtered.memory) << "in place";
  }
}

// An exported filter of the usual form. `Mask` is a size or one of the fixed masks.
template <class S, class D = S, class Mask = VekImageSize>
struct BorderFilter {
  // The border's value comes as an array, whatever the exported function takes.
  std::function<VekStatus(const S* src, int32_t srcStride, D* dst, int32_t dstStride, VekImageSize roi, Mask mask,
                          VekBorderMode mode, const S* value, uint8_t* workBuffer)> run;
  int channels, colours;

  template <class Value>
  BorderFilter(VekStatus(VEK_CALL* filter)(const S*, int32_t, D*, int32_t, VekImageSize, Mask, VekBorderMode, Value,
                                           uint8_t*), int channels, int colours)
      : channels(channels), colours(colours) {
    run = [filter](const S* src, int32_t srcStride, D* dst, int32_t dstStride, VekImageSize roi, Mask mask,
                   VekBorderMode mode, const S* value, uint8_t* workBuffer) {
      if constexpr (std::is_pointer_v<Value>)
        return filter(src, srcStride, dst, dstStride, roi, mask, mode, value, workBuffer);
      else
        return filter(src, srcStride, dst, dstStride, roi, mask, mode, *value, workBuffer);
    };
  }

  static constexpr VekElementType element = elementType<S>;
};

// The filters of one type in all layouts:
//   const kit::BorderFilter<uint8_t> filters[] = {BORDER_FILTERS(vekiFilterMaxBorder_8u)};
#define BORDER_FILTERS(name) {name##_C1R, 1, 1}, {name##_C3R, 3, 3}, {name##_C4R, 4, 4}, {name##_AC4R, 4, 3}

inline std::string nameOf(VekFixedMask mask) { return std::to_string(mask); }
inline std::string nameOf(VekImageSize mask) { return nameOf(mask.width) + " x " + nameOf(mask.height); }

// With a work buffer of exactly the size that the library asks for.
template <class S, class D, class Mask>
void expectFiltered(const BorderFilter<S, D, Mask>& filter, const Shape& shape, std::type_identity_t<Mask> mask,
                    const Reach& reach, VekBorderMode mode, int32_t workSize,
                    const std::type_identity_t<ExpectElement<S, D>>& expectElement, bool inPlace = true) {
  SCOPED_TRACE(testing::Message() << "mask " << nameOf(mask));
  const CallerMemory work(workSize);
  const auto run = [&](const S* src, int32_t srcStride, D* dst, int32_t dstStride, const S* value) {
    return filter.run(src, srcStride, dst, dstStride, shape.size(), mask, mode, value, work.begin());
  };
  expectFiltered<S, D>({shape, filter.channels, filter.colours, reach, mode, inPlace}, run, expectElement);
}

// A filter that chooses one of the pixels under its mask: choose(these).
template <class T>
void expectChosen(const BorderFilter<T>& filter, const Shape& shape, VekImageSize mask, VekBorderMode mode,
                  int32_t workSize, bool inPlace, const std::function<T(std::vector<T>&)>& choose) {
  const Reach reach = reachOf(mask);
  std::vector<T> window;
  expectFiltered(filter, shape, mask, reach, mode, workSize,
                 [&](const BorderedPicture<T>& src, int x, int y, int c, T result) {
                   window.clear();
                   for (int i = -reach.top; i <= reach.bottom; ++i)
                     for (int j = -reach.left; j <= reach.right; ++j) window.push_back(src(x + j, y + i, c));
                   ASSERT_EQ(result, choose(window));
                 }, inPlace);
}

using BufferSizeQuery = VekStatus(VEK_CALL*)(VekImageSize roi, VekImageSize mask, VekElementType, int32_t channels,
                                             int32_t* size);

// An image whose rows lie from the bottom to the top gives the same as any other.
template <class T>
void expectSameUpsideDown(const BorderFilter<T>& filter, VekImageSize mask, BufferSizeQuery query) {
  const Shape shape = {20, 9, 0, GuardedMemory::endsAtGuard};
  const auto src = Picture<T>::random(shape, filter.channels, 1);
  auto flipped = src, dst = src, flippedDst = src;
  flipped.forEach([&](int x, int y, int c, T& value) { value = src(x, 8 - y, c); });
  int32_t workSize = 0;
  ASSERT_EQ(query(shape.size(), mask, filter.element, filter.channels, &workSize), vekStatusOk);
  const CallerMemory work(workSize);
  const T value[4] = {1, 2, 3, 4};
  filter.run(src.data(), src.stride(), dst.data(), dst.stride(), shape.size(), mask, 0, value, work.begin());
  ASSERT_EQ(filter.run(flipped.data(0, 8), -src.stride(), flippedDst.data(0, 8), -src.stride(), shape.size(), mask, 0,
                       value, work.begin()), vekStatusOk);
  dst.forEach([&](int x, int y, int c, T& pixel) {
    if (c >= filter.colours) return;
    EXPECT_EQ(pixel, flippedDst(x, 8 - y, c)) << x << ", " << y;
  });
}

}  // namespace kit
