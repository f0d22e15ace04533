// Runs the forms of functions of two images, and of an image and constants, over kit::shapes() and compares them with a
// model of one element: model(a, b, status), where a is of the second image and b of the first one or the constant.
#pragma once

#include <functional>

#include "kit/picture.h"

namespace arith {

struct Layout {
  int channels, colours;
};
inline constexpr Layout C1{1, 1}, C3{3, 3}, C4{4, 4}, AC4{4, 3};

// `status` is what the function returns, and the model may set it.
template <class T>
using Model = std::function<T(T a, T b, VekStatus& status)>;

template <class T>
T anyValue(std::mt19937& generator) {
  if constexpr (std::is_floating_point_v<T>) return ((int)(generator() % 2001) - 1000) / T(4);
  else return (T)generator();
}

// What a call should leave in the destination, and return.
template <class T, class A, class B>
VekStatus apply(kit::Picture<T>& dst, Layout layout, A a, B b, const Model<T>& model) {
  VekStatus status = vekStatusOk;
  dst.forEach([&](int x, int y, int c, T& value) {
    if (c < layout.colours) value = model(a(x, y, c), b(x, y, c), status);
  });
  return status;
}

template <class T, class OutOfPlace, class InPlace, class... More>
void expectTwoImages(OutOfPlace outOfPlace, InPlace inPlace, Layout layout, const Model<T>& model, More... more) {
  for (const kit::Shape& shape : kit::shapes()) {
    const auto src1 = kit::Picture<T>::random(shape, layout.channels, 1);
    const auto src2 = kit::Picture<T>::random(shape, layout.channels, 2);
    auto dst = kit::Picture<T>::random(shape, layout.channels, 3), expected = dst;
    VekStatus status = apply(expected, layout, src2, src1, model);
    ASSERT_EQ(outOfPlace(src1.data(), src1.stride(), src2.data(), src2.stride(), dst.data(), dst.stride(), shape.size(),
                         more...), status) << shape;
    ASSERT_EQ(dst, expected) << shape;

    auto srcDst = src2, replaced = src2;
    status = apply(replaced, layout, src2, src1, model);
    ASSERT_EQ(inPlace(src1.data(), src1.stride(), srcDst.data(), srcDst.stride(), shape.size(), more...), status)
        << shape;
    ASSERT_EQ(srcDst, replaced) << shape << ", in place";
  }
}

template <class T, class OutOfPlace, class InPlace, class... More>
void expectConstant(OutOfPlace outOfPlace, InPlace inPlace, Layout layout, const Model<T>& model, More... more) {
  std::mt19937 generator(4);
  for (const kit::Shape& shape : kit::shapes()) {
    T value[4];
    for (T& v : value) do v = anyValue<T>(generator); while (v == 0);
    const auto constant = [&](int, int, int c) { return value[c]; };
    const auto argument = [&] {
      if constexpr (std::is_invocable_v<InPlace, T, T*, int32_t, VekImageSize, More...>) return value[0];
      else return (const T*)value;
    }();
    const auto src = kit::Picture<T>::random(shape, layout.channels, 1);
    auto dst = kit::Picture<T>::random(shape, layout.channels, 2), expected = dst;
    VekStatus status = apply(expected, layout, src, constant, model);
    ASSERT_EQ(outOfPlace(src.data(), src.stride(), argument, dst.data(), dst.stride(), shape.size(), more...), status);
    ASSERT_EQ(dst, expected) << shape;

    auto srcDst = src, replaced = src;
    status = apply(replaced, layout, src, constant, model);
    ASSERT_EQ(inPlace(argument, srcDst.data(), srcDst.stride(), shape.size(), more...), status);
    ASSERT_EQ(srcDst, replaced) << shape << ", in place";
  }
}

inline std::vector<int32_t> scaleFactors() {
  std::vector<int32_t> factors = {INT32_MIN, INT32_MIN + 1, -100, 100, INT32_MAX};
  for (int i = -34; i <= 35; ++i) factors.push_back(i);
  return factors;
}

// Every pair of 8-bit values, and pairs of 16-bit values near the limits, zero and halves.
template <class T, class F, class... More>
void expectPairs(F function, const Model<T>& model, More... more) {
  std::vector<T> values;
  std::mt19937 generator(1);
  for (int i = 0; sizeof(T) == 1 && i < 256; ++i) values.push_back((T)i);
  for (int i = 0; sizeof(T) == 2 && i < 50; ++i) values.push_back((T)generator());
  for (int centre : {0, 16, 181, 1000, 1 << 13, 1 << 14, 1 << 15, 46341, 1 << 16})
    for (int i = -3; sizeof(T) == 2 && i <= 3; ++i) values.push_back((T)(centre + i));

  const int n = (int)values.size(), stride = n * sizeof(T);
  std::vector<T> a, b, dst(n * n);
  for (T x : values)
    for (T y : values) a.push_back(x), b.push_back(y);
  VekStatus expected = vekStatusOk;
  std::vector<T> results;
  for (int i = 0; i < n * n; ++i) results.push_back(model(a[i], b[i], expected));
  ASSERT_EQ(function(b.data(), stride, a.data(), stride, dst.data(), stride, {n, n}, more...), expected);
  for (int i = 0; i < n * n; ++i)
    ASSERT_EQ(+dst[i], +results[i]) << +a[i] << " and " << +b[i] << testing::PrintToString(std::tuple(more...));
}

// saturate(round(x * 2^-scaleShift)), halves to even.
template <class T>
T scaled(int64_t x, int32_t scaleShift) {
  if (scaleShift < 0) x *= int64_t(1) << std::min(-(int64_t)scaleShift, int64_t(20));
  if (scaleShift > 0) {
    const int shift = std::min(scaleShift, 40);
    const int64_t whole = x >> shift, twiceRest = (x - (whole << shift)) * 2, one = int64_t(1) << shift;
    x = whole + (twiceRest > one || (twiceRest == one && whole % 2 != 0));
  }
  return (T)std::clamp<int64_t>(x, std::numeric_limits<T>::min(), std::numeric_limits<T>::max());
}

}  // namespace arith

#define FORMS_IN_LAYOUT(expect, name, type, T, layout, suffix, ...)                                                 \
  {                                                                                                                 \
    SCOPED_TRACE(#name "_" #type "_" #layout);                                                                      \
    expect<T>(veki##name##_##type##_##layout##R##suffix, veki##name##_##type##_##layout##IR##suffix, layout,        \
              __VA_ARGS__);                                                                                         \
  }
#define FORMS(expect, name, type, T, suffix, ...)                        \
  FORMS_IN_LAYOUT(expect, name, type, T, C1, suffix, __VA_ARGS__)        \
  FORMS_IN_LAYOUT(expect, name, type, T, C3, suffix, __VA_ARGS__)        \
  FORMS_IN_LAYOUT(expect, name, type, T, C4, suffix, __VA_ARGS__)        \
  FORMS_IN_LAYOUT(expect, name, type, T, AC4, suffix, __VA_ARGS__)
