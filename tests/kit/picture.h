// Test images. A family's test runs each function over kit::shapes() and compares the whole destination, gaps between
// the rows included, with a copy that a plain model of the family has worked on:
//
//   for (const kit::Shape& shape : kit::shapes()) {
//     const auto src = kit::Picture<uint8_t>::random(shape, 3, 1);
//     auto dst = kit::Picture<uint8_t>::random(shape, 3, 2), expected = dst;
//     EXPECT_EQ(vekiCopy_8u_C3R(src.data(), src.stride(), dst.data(), dst.stride(), shape.size()), vekStatusOk);
//     expected.forEach([&](int x, int y, int c, uint8_t& value) { value = src(x, y, c); });
//     ASSERT_EQ(dst, expected) << shape;
//   }
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <ostream>
#include <random>
#include <span>
#include <type_traits>
#include <vector>

#include "kit/guarded_memory.h"
#include "vek/types.h"

namespace kit {

// The code of an element's type, as size queries take it.
template <class T>
inline constexpr VekElementType elementType = std::is_same_v<T, uint8_t>    ? vekElement8u
                                              : std::is_same_v<T, uint16_t> ? vekElement16u
                                              : std::is_same_v<T, int16_t>  ? vekElement16s
                                              : std::is_same_v<T, float>    ? vekElement32f
                                                                            : vekElement64f;

// Constants of the channels as exported functions take them: one alone by value, several as an array.
template <int channels, class T>
auto perChannel(const T* constants) {
  if constexpr (channels == 1) return constants[0];
  else return constants;
}

// An image's size and its place in memory. The image lies against a guard page at its end or its beginning, which also
// gives every misalignment; `gap` is the bytes between its rows, odd ones included.
struct Shape {
  int width, height, gap;
  GuardedMemory::Edge edge;

  VekImageSize size() const { return {width, height}; }
  // For a second image of the same size: one of the two may have gaps where the other has none.
  Shape beside() const { return {width, height, edge == GuardedMemory::endsAtGuard ? gap : gap == 0 ? 5 : 0, edge}; }
};

inline std::ostream& operator<<(std::ostream& out, const Shape& s) {
  return out << s.width << " x " << s.height << " pixels, " << s.gap << " bytes between rows, "
             << (s.edge == GuardedMemory::endsAtGuard ? "ends" : "begins") << " at a guard page";
}

// Every width up to a few vectors of the smallest element, and some beyond; from 1 to 4 rows.
const std::vector<Shape>& shapes();

template <class T>
class Picture {
 public:
  Picture(const Shape& shape, int channels)
      : shape_(shape), channels_(channels), stride_(shape.width * channels * (int)sizeof(T) + shape.gap),
        memory_((size_t)stride_ * (shape.height - 1) + (size_t)shape.width * channels * sizeof(T), shape.edge) {}
  Picture(const Picture& other) : Picture(other.shape_, other.channels_) {
    std::memcpy(memory_.begin(), other.memory_.begin(), memory_.size());
  }

  // Any bits at all; for floats, values from -1000 to 1000.
  static Picture random(const Shape& shape, int channels, unsigned seed) {
    Picture picture(shape, channels);
    std::mt19937 generator(seed);
    for (uint8_t& byte : std::span(picture.memory_.begin(), picture.memory_.size())) byte = (uint8_t)generator();
    if constexpr (std::is_floating_point_v<T>)
      picture.forEach([&](int, int, int, T& value) { value = ((int)(generator() % 2000001) - 1000000) / T(1000); });
    return picture;
  }

  T* data(int x = 0, int y = 0) const { return reinterpret_cast<T*>(address(x, y, 0)); }
  int32_t stride() const { return stride_; }
  int channels() const { return channels_; }
  const Shape& shape() const { return shape_; }

  T operator()(int x, int y, int c = 0) const {
    T value;
    std::memcpy(&value, address(x, y, c), sizeof(T));
    return value;
  }
  void set(int x, int y, int c, T value) { std::memcpy(address(x, y, c), &value, sizeof(T)); }

  // f(x, y, channel, value&) for every element, row by row.
  template <class F>
  void forEach(F f) {
    for (int y = 0; y < shape_.height; ++y)
      for (int x = 0; x < shape_.width; ++x)
        for (int c = 0; c < channels_; ++c) {
          T value = (*this)(x, y, c);
          f(x, y, c, value);
          set(x, y, c, value);
        }
  }

  bool operator==(const Picture& other) const {
    return memory_.size() == other.memory_.size() &&
           std::memcmp(memory_.begin(), other.memory_.begin(), memory_.size()) == 0;
  }

  // What a failed comparison prints: the first elements.
  friend void PrintTo(const Picture& p, std::ostream* out) {
    const int shown = std::min(p.shape_.width * p.channels_, 64);
    for (int y = 0; y < p.shape_.height; ++y, *out << "\n")
      for (int i = 0; i < shown; ++i) *out << " " << +p(i / p.channels_, y, i % p.channels_);
  }

 private:
  uint8_t* address(int x, int y, int c) const {
    return memory_.begin() + (ptrdiff_t)y * stride_ + ((ptrdiff_t)x * channels_ + c) * sizeof(T);
  }

  Shape shape_;
  int channels_;
  int32_t stride_;
  GuardedMemory memory_;
};

}  // namespace kit
