// What lies beyond the edges of an image. Filters make it once of what their caller says, after their checks:
//
//   const Border border = borderOf<Layout>(borderMode, borderValue);
//
// Each side's pixels are in memory, or made: copies of others, or one pixel over and over.
#pragma once

#include <cstdint>
#include <cstring>
#include <type_traits>

#include "frame/assert.h"
#include "frame/image.h"

namespace vek {

// How many pixels a window reaches from its own.
struct Reach {
  int32_t left, top, right, bottom;
};

// A mask lies around its pixel; one of an even size reaches a pixel further to the right or down.
inline Reach reachOf(VekImageSize mask) {
  return {(mask.width - 1) / 2, (mask.height - 1) / 2, mask.width / 2, mask.height / 2};
}

// What is neither in memory nor a copy of what is there.
inline constexpr int32_t noSource = INT32_MIN;

class Border {
 public:
  static constexpr int32_t allSides = 0xF0;  // vekBorderTopFromMemory and so on

  // Without a value, the border's pixel is 0.
  explicit Border(VekBorderMode mode, const void* value = nullptr, size_t valueSize = 0)
      : kind_(mode & 15), inMemory_(kind_ == vekBorderFromMemory ? allSides : mode & allSides) {
    VEK_ASSERT(valueSize <= sizeof(pixel_));
    if (value != nullptr) std::memcpy(pixel_, value, valueSize);
  }
  static Border inMemory() { return Border(vekBorderFromMemory); }
  // The same with more sides in memory.
  Border with(int32_t sides) const {
    Border border = *this;
    border.inMemory_ |= sides;
    return border;
  }

  int32_t kind() const { return kind_; }  // the mode without its sides
  bool replicates() const { return kind_ == vekBorderReplicate; }
  bool isInMemory(int32_t sides = allSides) const { return (inMemory_ & sides) == sides; }

  // For the rows and columns that have noSource.
  template <class T>
  const T* pixel() const { return reinterpret_cast<const T*>(pixel_); }

  // The row or column of an image where this one is found, or noSource. Modes that mirror are for windows that reach as
  // far to both sides.
  int32_t row(int32_t y, int32_t height) const {
    if (0 <= y && y < height) return y;
    return find(y, height, isInMemory(vekBorderTopFromMemory), isInMemory(vekBorderBottomFromMemory));
  }
  int32_t column(int32_t x, int32_t width) const {
    if (0 <= x && x < width) return x;
    return find(x, width, isInMemory(vekBorderLeftFromMemory), isInMemory(vekBorderRightFromMemory));
  }

  // For rows of what a filter made of an image's columns: the `wanted` ones that were not `found` get what lies there.
  // `row` begins with the first that is wanted; `made` is what the border's pixel came to.
  template <class T>
  void fillColumns(T* row, Span wanted, Span found, int32_t width, int32_t channels,
                   const std::type_identity_t<T>* made) const {
    const auto at = [=](int32_t x) { return row + (ptrdiff_t)(x - wanted.first) * channels; };
    const auto fill = [&](int32_t x) {
      const int32_t source = column(x, width);
      for (int32_t c = 0; c < channels; ++c) at(x)[c] = source == noSource ? made[c] : at(source)[c];
    };
    for (int32_t x = wanted.first; x < found.first; ++x) fill(x);
    for (int32_t x = found.end; x < wanted.end; ++x) fill(x);
  }

 private:
  int32_t find(int32_t i, int32_t n, bool inMemoryBefore, bool inMemoryAfter) const;

  int32_t kind_, inMemory_;
  alignas(float) uint8_t pixel_[16] = {};
};

// The modes that most filters know.
inline bool isUsualBorder(VekBorderMode mode) {
  return isOneOf(Border(mode).kind(), vekBorderConstant, vekBorderReplicate, vekBorderFromMemory);
}
// Whether the caller's value counts. Otherwise it is not looked at.
inline bool needsValue(VekBorderMode mode) {
  const Border border(mode);
  return border.kind() == vekBorderConstant && !border.isInMemory();
}

// Alpha that is left alone has no value, and counts as 0.
template <class Layout, class T>
Border borderOf(VekBorderMode mode, const T* value) {
  return Border(mode, needsValue(mode) ? value : nullptr, Layout::colours * sizeof(T));
}

}  // namespace vek
