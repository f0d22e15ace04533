// Runs both forms, out of place and in place, of functions that make each element from those in its place over
// shapes(), and compares them with a model of one element. Functions that change the elements' type: see mapped.h.
#pragma once

#include <functional>

#include "kit/picture.h"

namespace kit {

struct Layout {
  int channels, colours;
};
inline constexpr Layout C1{1, 1}, C3{3, 3}, C4{4, 4}, AC4{4, 3};

// What the sources are: Picture<T>::random, or for example fewValues<T>.
template <class T>
using Pictures = Picture<T> (*)(const Shape&, int channels, unsigned seed);

// Functions of one image, against model(x, channel).
template <class T, Pictures<T> pictures = Picture<T>::random>
void expectOneImage(auto outOfPlace, auto inPlace, Layout layout, auto model, auto... more) {
  for (const Shape& shape : shapes()) {
    const auto src = pictures(shape.beside(), layout.channels, 1);
    auto dst = Picture<T>::random(shape, layout.channels, 2), expected = dst, srcDst = src, replaced = src;
    const auto apply = [&](int x, int y, int c, T& value) {
      if (c < layout.colours) value = model(src(x, y, c), c);
    };
    expected.forEach(apply);
    replaced.forEach(apply);
    ASSERT_EQ(outOfPlace(src.data(), src.stride(), dst.data(), dst.stride(), shape.size(), more...), vekStatusOk)
        << shape;
    ASSERT_EQ(dst, expected) << shape;
    ASSERT_EQ(inPlace(srcDst.data(), srcDst.stride(), shape.size(), more...), vekStatusOk) << shape;
    ASSERT_EQ(srcDst, replaced) << shape << ", in place";
  }
}

// The same for functions that take an argument before the destination.
template <class T>
void expectOneImageWith(auto argument, auto outOfPlace, auto inPlace, Layout layout, auto model) {
  expectOneImage<T>(
      [&](const T* src, int32_t srcStride, T* dst, int32_t dstStride, VekImageSize roi) {
        return outOfPlace(src, srcStride, argument, dst, dstStride, roi);
      },
      [&](T* srcDst, int32_t stride, VekImageSize roi) { return inPlace(argument, srcDst, stride, roi); }, layout,
      model);
}

// Functions of two images, and of an image and constants, against model(a, b, status): a is of the second image and b
// of the first one or the constant. `status` is what the function returns, and the model may set it.
template <class T>
using Model = std::function<T(T a, T b, VekStatus& status)>;

template <class T>
T anyConstant(std::mt19937& generator) {
  if constexpr (std::is_floating_point_v<T>) return ((int)(generator() % 2001) - 1000) / T(4);
  else return (T)generator();
}

// What a call should leave in the destination, and return.
template <class T, class A, class B>
VekStatus apply(Picture<T>& dst, Layout layout, A a, B b, const Model<T>& model) {
  VekStatus status = vekStatusOk;
  dst.forEach([&](int x, int y, int c, T& value) {
    if (c < layout.colours) value = model(a(x, y, c), b(x, y, c), status);
  });
  return status;
}

// `outOfPlace` is nullptr where there is only the form in place.
template <class T, Pictures<T> pictures = Picture<T>::random, class OutOfPlace, class InPlace, class... More>
void expectTwoImages(OutOfPlace outOfPlace, InPlace inPlace, Layout layout, const Model<T>& model, More... more) {
  for (const Shape& shape : shapes()) {
    const auto src1 = pictures(shape.beside(), layout.channels, 1), src2 = pictures(shape, layout.channels, 2);
    if constexpr (!std::is_null_pointer_v<OutOfPlace>) {
      auto dst = Picture<T>::random(shape, layout.channels, 3), expected = dst;
      const VekStatus status = apply(expected, layout, src2, src1, model);
      ASSERT_EQ(outOfPlace(src1.data(), src1.stride(), src2.data(), src2.stride(), dst.data(), dst.stride(),
                           shape.size(), more...), status) << shape;
      ASSERT_EQ(dst, expected) << shape;
    }

    auto srcDst = src2, replaced = src2;
    const VekStatus status = apply(replaced, layout, src2, src1, model);
    ASSERT_EQ(inPlace(src1.data(), src1.stride(), srcDst.data(), srcDst.stride(), shape.size(), more...), status)
        << shape;
    ASSERT_EQ(srcDst, replaced) << shape << ", in place";
  }
}

template <class T, class OutOfPlace, class InPlace, class... More>
void expectConstant(OutOfPlace outOfPlace, InPlace inPlace, Layout layout, const Model<T>& model, More... more) {
  std::mt19937 generator(4);
  for (const Shape& shape : shapes()) {
    std::vector<T> value(layout.colours);
    for (T& v : value) do v = anyConstant<T>(generator); while (v == 0);
    const auto constant = [&](int, int, int c) { return value[c]; };
    const auto argument = [&] {
      if constexpr (std::is_invocable_v<InPlace, T, T*, int32_t, VekImageSize, More...>) return value[0];
      else return (const T*)value.data();
    }();
    const auto src = Picture<T>::random(shape.beside(), layout.channels, 1);
    auto dst = Picture<T>::random(shape, layout.channels, 2), expected = dst;
    VekStatus status = apply(expected, layout, src, constant, model);
    ASSERT_EQ(outOfPlace(src.data(), src.stride(), argument, dst.data(), dst.stride(), shape.size(), more...), status);
    ASSERT_EQ(dst, expected) << shape;

    auto srcDst = src, replaced = src;
    status = apply(replaced, layout, src, constant, model);
    ASSERT_EQ(inPlace(argument, srcDst.data(), srcDst.stride(), shape.size(), more...), status);
    ASSERT_EQ(srcDst, replaced) << shape << ", in place";
  }
}

}  // namespace kit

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
