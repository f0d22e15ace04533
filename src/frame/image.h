// Images as every family sees them, and the layouts of their pixels.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <type_traits>

#include "vek/types.h"

namespace vek {

// A caller's image. Row y starts at exactly data + y * stride bytes, whatever the stride: odd, zero or negative.
template <class T>
struct Image {
  T* data;
  ptrdiff_t stride;

  T* row(ptrdiff_t y) const {
    return reinterpret_cast<T*>(reinterpret_cast<uintptr_t>(data) + (uintptr_t)(y * stride));
  }
  // From pixel (x, y) on, which may lie before the first. A pixel's size is in elements, of Image<void> in bytes.
  Image from(ptrdiff_t x, ptrdiff_t y, ptrdiff_t pixelSize = 1) const {
    using Element = std::conditional_t<std::is_void_v<T>, char, T>;
    const uintptr_t bytes = (uintptr_t)(x * pixelSize) * sizeof(Element);
    return {reinterpret_cast<T*>(reinterpret_cast<uintptr_t>(row(y)) + bytes), stride};
  }

  // To an image that can't be written, or whose type doesn't matter.
  template <class To>
    requires std::is_convertible_v<T*, To*>
  operator Image<To>() const { return {data, stride}; }
};

// Whether `dst` begins behind the first pixel of `src`, but in one of its rows, and these share columns. Then each row
// is made of results above it, one after the other: running sums, and predictors undone. Rows have so many bytes each.
inline bool buildsOnResults(Image<const void> src, size_t srcBytes, Image<const void> dst, size_t dstBytes,
                            int32_t rowCount) {
  const auto distance = (ptrdiff_t)((uintptr_t)dst.data - (uintptr_t)src.data);
  if (distance == 0 || (distance < 0) != (src.stride < 0)) return false;
  const auto bytes = (size_t)std::abs((int64_t)distance), stride = (size_t)std::abs((int64_t)src.stride);
  if (bytes >= (uint64_t)stride * rowCount) return false;
  const size_t beyond = bytes % stride, column = distance < 0 && beyond > 0 ? stride - beyond : beyond;
  return src.stride != dst.stride || column < srcBytes || column + dstBytes > stride;
}

// Whether a copy may take all rows, which have so many bytes each, as one long row: there are no gaps between them, and
// where both images share rows, nothing is read after it was written. A copy may read up to `again` bytes twice.
inline bool joinInCopy(Image<const void> src, size_t srcBytes, Image<const void> dst, size_t dstBytes, int32_t rowCount,
                       size_t again = 0) {
  if (src.stride != (ptrdiff_t)srcBytes || dst.stride != (ptrdiff_t)dstBytes) return false;
  const size_t ahead = (uintptr_t)dst.data - (uintptr_t)src.data, behind = -ahead;
  return ahead == 0 || (ahead >= srcBytes * rowCount && behind >= again);
}

// The same memory as elements of another type.
template <class To, class From>
auto asImageOf(Image<From> image) {
  using Same = std::conditional_t<std::is_const_v<From>, const To, To>;
  return Image<Same>{reinterpret_cast<Same*>(image.data), image.stride};
}

// A region row by row, in any unit. Rows without gaps between them, in all images, are one long row.
struct JoinedRows {
  size_t length;
  int32_t count;

  JoinedRows(size_t length, int32_t count, bool gapless)
      : length(gapless ? length * count : length), count(gapless ? 1 : count) {}
};

constexpr int64_t areaOf(VekImageSize size) { return (int64_t)size.width * size.height; }

// Rows, columns or other positions from `first` up to `end`.
struct Span {
  int32_t first, end;

  constexpr int32_t size() const { return end - first; }
  constexpr bool isEmpty() const { return end <= first; }
  constexpr bool has(int32_t i) const { return first <= i && i < end; }
  constexpr Span within(Span other) const { return {std::max(first, other.first), std::min(end, other.end)}; }
  bool operator==(const Span&) const = default;
};

// The element types, named as in the exported functions: Element8u is what vekiAdd_8u_... works on.
using Element8u = uint8_t;
using Element8s = int8_t;
using Element16u = uint16_t;
using Element16s = int16_t;
using Element32u = uint32_t;
using Element32s = int32_t;
using Element32f = float;
using Element64f = double;

constexpr int elementSize(VekElementType type) {
  return type == vekElement8u ? 1 : type == vekElement64f ? 8 : type == vekElement32f ? 4 : 2;
}
template <class T>
inline constexpr VekElementType elementType =
    std::is_floating_point_v<T> ? (sizeof(T) == 4 ? vekElement32f : vekElement64f)
    : sizeof(T) == 1            ? vekElement8u
                                : (std::is_signed_v<T> ? vekElement16s : vekElement16u);

template <class T>
constexpr bool isOneOf(const T& value, const auto&... candidates) { return (... || (value == candidates)); }

// Those that most size queries serve.
constexpr bool isUsualElement(VekElementType type) {
  return isOneOf(type, vekElement8u, vekElement16u, vekElement16s, vekElement32f);
}

// The layouts: how many channels a pixel has in memory, and how many of them an operation works on.
struct C1 { static constexpr int channels = 1, colours = 1; };
struct C3 { static constexpr int channels = 3, colours = 3; };
struct C4 { static constexpr int channels = 4, colours = 4; };
struct AC4 { static constexpr int channels = 4, colours = 3; };

// Otherwise there is an alpha that is left alone.
template <class Layout>
inline constexpr bool writesAll = Layout::colours == Layout::channels;

}  // namespace vek
