// Tests of operations that make each destination element from the source element of another type in its place.
#pragma once

#include <algorithm>
#include <cmath>
#include <limits>

#include "kit/forms.h"

namespace kit {

// Any magnitude is as likely as any other, and both ends of the range occur. Floats are whole and half numbers and what
// lies next to them, infinities and NaNs.
template <class T, class Generator>
T anyValue(Generator& generator) {
  using Limits = std::numeric_limits<T>;
  if (generator() % 16 == 0) return generator() % 2 ? Limits::max() : Limits::lowest();
  if constexpr (std::is_floating_point_v<T>) {
    if (generator() % 16 == 0)
      return std::copysign(generator() % 2 ? Limits::infinity() : Limits::quiet_NaN(), (T)(int32_t)generator());
    const T half = std::round((T)(int32_t)generator() / (T)(1u << generator() % 32)) / 2;
    const int side = generator() % 3;
    return side == 0 ? half : std::nextafter(half, side == 1 ? Limits::lowest() : Limits::max());
  } else {
    const T value = (T)generator();
    return (T)(value >> generator() % (8 * sizeof(T)));
  }
}

template <class D>
D clampTo(double x) {
  return (D)std::clamp<double>(x, std::numeric_limits<D>::lowest(), std::numeric_limits<D>::max());
}

// call(src, srcStride, dst, dstStride, size) against model(value), over shapes. Every `every`th shape is enough where
// the layouts' and types' own tests have been over all.
template <class S, class D, class Call, class Model>
void expectMapped(Layout layout, Call call, Model model, int every = 1) {
  const int channels = layout.channels;
  SCOPED_TRACE(testing::Message() << layout.colours << " of " << channels << " channels");
  std::mt19937 generator(1);
  for (size_t i = 0; i < shapes().size(); i += every) {
    const Shape& shape = shapes()[i];
    Picture<S> src(shape.beside(), channels);
    src.forEach([&](int, int, int, S& value) { value = anyValue<S>(generator); });
    auto dst = Picture<D>::random(shape, channels, 2), expected = dst;
    EXPECT_EQ(call(src.data(), src.stride(), dst.data(), dst.stride(), shape.size()), vekStatusOk);
    expected.forEach([&](int x, int y, int c, D& value) { if (c < layout.colours) value = model(src(x, y, c)); });
    if (dst == expected) continue;
    for (int y = 0; y < shape.height; ++y)
      for (int x = 0; x < shape.width; ++x)
        for (int c = 0; c < channels; ++c) {
          const D is = dst(x, y, c), should = expected(x, y, c);
          ASSERT_EQ(std::memcmp(&is, &should, sizeof(D)), 0)
              << shape << ", at " << x << " " << y << " " << c << ": " << +src(x, y, c) << " gives " << +is << ", not "
              << +should;
        }
    FAIL() << shape << ": bytes between the rows have changed";
  }
}

}  // namespace kit
