/* The definition of exported functions. A family's names come from a list of types and layouts:

     #define ADD(type, layout) VEK_TWO_IMAGES(Add, type, layout, , add)
     VEK_LAYOUTS(ADD, 32f)

   The compiler refuses a definition for which the public header has no prototype with the same arguments. */
#pragma once

#include <type_traits>

#include "frame/checks.h"
#include "frame/image.h"
#include "vek/types.h"

#define VEK_EXPORT extern "C" VekStatus VEK_CALL

#define VEK_LAYOUTS(define, type) define(type, C1) define(type, C3) define(type, C4) define(type, AC4)
// The layouts whose constants come as an array.
#define VEK_COLOUR_LAYOUTS(define, type) define(type, C3) define(type, C4) define(type, AC4)
#define VEK_OPAQUE_LAYOUTS(define, type) define(type, C1) define(type, C3) define(type, C4)

/* The forms of a function of two images, out of place (R) and in place (IR): f(layout, src1, src2, dst, roi), where
   the in-place form passes its image as src2 and dst. `suffix` ends the name. More arguments of the macro are
   parameters after the region, up to eight pairs of type and name, handed on to f:

     VEK_TWO_IMAGES(Add, 8u, C1, Sfs, addScaled, (int32_t, scaleShift)) */
#define VEK_TWO_IMAGES(...) VEK_TWO_IMAGES_R(__VA_ARGS__) VEK_TWO_IMAGES_IR(__VA_ARGS__)

#define VEK_TWO_IMAGES_R(name, type, layout, suffix, f, ...)                                                       \
  VEK_EXPORT veki##name##_##type##_##layout##R##suffix(                                                            \
      const Element##type* src1, int32_t src1Stride, const Element##type* src2, int32_t src2Stride,                \
      Element##type* dst, int32_t dstStride, VekImageSize roi VEK_DECLARED(__VA_ARGS__)) {                         \
    return f(layout(), Image<const Element##type>{src1, src1Stride}, Image<const Element##type>{src2, src2Stride}, \
             Image<Element##type>{dst, dstStride}, roi VEK_PASSED(__VA_ARGS__));                                   \
  }

#define VEK_TWO_IMAGES_IR(name, type, layout, suffix, f, ...)                                                         \
  VEK_EXPORT veki##name##_##type##_##layout##IR##suffix(                                                              \
      const Element##type* src, int32_t srcStride, Element##type* srcDst, int32_t srcDstStride,                       \
      VekImageSize roi VEK_DECLARED(__VA_ARGS__)) {                                                                   \
    return f(layout(), Image<const Element##type>{src, srcStride}, Image<const Element##type>{srcDst, srcDstStride},  \
             Image<Element##type>{srcDst, srcDstStride}, roi VEK_PASSED(__VA_ARGS__));                                \
  }

/* The same for one image: f(layout, src, dst, roi). */
#define VEK_ONE_IMAGE(name, type, layout, suffix, f, ...)                                                             \
  VEK_EXPORT veki##name##_##type##_##layout##R##suffix(                                                               \
      const Element##type* src, int32_t srcStride, Element##type* dst, int32_t dstStride,                             \
      VekImageSize roi VEK_DECLARED(__VA_ARGS__)) {                                                                   \
    return f(layout(), Image<const Element##type>{src, srcStride}, Image<Element##type>{dst, dstStride},              \
             roi VEK_PASSED(__VA_ARGS__));                                                                            \
  }                                                                                                                   \
  VEK_EXPORT veki##name##_##type##_##layout##IR##suffix(Element##type* srcDst, int32_t srcDstStride,                  \
                                                        VekImageSize roi VEK_DECLARED(__VA_ARGS__)) {                 \
    return f(layout(), Image<const Element##type>{srcDst, srcDstStride}, Image<Element##type>{srcDst, srcDstStride},  \
             roi VEK_PASSED(__VA_ARGS__));                                                                            \
  }

/* The same for an image and a constant for each colour: f(layout, src, value, dst, roi). Forms of one channel take the
   constant itself; f gets a pointer in any case. */
#define VEK_IMAGE_AND_CONSTANT(...) VEK_IMAGE_AND_CONSTANT_R(__VA_ARGS__) VEK_IMAGE_AND_CONSTANT_IR(__VA_ARGS__)

#define VEK_IMAGE_AND_CONSTANT_R(name, type, layout, suffix, f, ...)                                                  \
  VEK_EXPORT veki##name##_##type##_##layout##R##suffix(                                                               \
      const Element##type* src, int32_t srcStride, ConstantFor<layout, Element##type> value, Element##type* dst,      \
      int32_t dstStride, VekImageSize roi VEK_DECLARED(__VA_ARGS__)) {                                                \
    return f(layout(), Image<const Element##type>{src, srcStride}, pointerTo<Element##type>(value),                   \
             Image<Element##type>{dst, dstStride}, roi VEK_PASSED(__VA_ARGS__));                                      \
  }

#define VEK_IMAGE_AND_CONSTANT_IR(name, type, layout, suffix, f, ...)                                                 \
  VEK_EXPORT veki##name##_##type##_##layout##IR##suffix(                                                              \
      ConstantFor<layout, Element##type> value, Element##type* srcDst, int32_t srcDstStride,                          \
      VekImageSize roi VEK_DECLARED(__VA_ARGS__)) {                                                                   \
    return f(layout(), Image<const Element##type>{srcDst, srcDstStride}, pointerTo<Element##type>(value),             \
             Image<Element##type>{srcDst, srcDstStride}, roi VEK_PASSED(__VA_ARGS__));                                \
  }

/* A function from an image of type S to one of type D, whose name follows no pattern: f(layout, src, dst, roi). */
#define VEK_IMAGE_TO_IMAGE(name, S, D, layout, f, ...)                                                                \
  VEK_EXPORT name(const S* src, int32_t srcStride, D* dst, int32_t dstStride,                                         \
                  VekImageSize roi VEK_DECLARED(__VA_ARGS__)) {                                                       \
    return f(layout(), Image<const S>{src, srcStride}, Image<D>{dst, dstStride}, roi VEK_PASSED(__VA_ARGS__));        \
  }

/* A function that finds something in an image or draws in it: f(layout, image, roi). T is const where it only reads. */
#define VEK_IN_IMAGE(name, T, layout, f, ...)                                                                         \
  VEK_EXPORT name(T* image, int32_t stride, VekImageSize roi VEK_DECLARED(__VA_ARGS__)) {                             \
    return f(layout(), Image<T>{image, stride}, roi VEK_PASSED(__VA_ARGS__));                                         \
  }

/* A function that finds something in two images: f(layout, src1, src2, roi). */
#define VEK_IN_TWO_IMAGES(name, T, layout, f, ...)                                                                    \
  VEK_EXPORT name(const T* src1, int32_t src1Stride, const T* src2, int32_t src2Stride,                               \
                  VekImageSize roi VEK_DECLARED(__VA_ARGS__)) {                                                       \
    return f(layout(), Image<const T>{src1, src1Stride}, Image<const T>{src2, src2Stride},                            \
             roi VEK_PASSED(__VA_ARGS__));                                                                            \
  }

/* A filter with borders, from type S to type D: f(layout, src, dst, roi, more..., borderMode, borderValue, workBuffer).
   Forms of one channel take the border value itself; f gets a pointer in any case. */
#define VEK_BORDER_FILTER(name, S, D, layout, f, ...)                                                                 \
  VEK_EXPORT name(const S* src, int32_t srcStride, D* dst, int32_t dstStride,                                         \
                  VekImageSize roi VEK_DECLARED(__VA_ARGS__), VekBorderMode borderMode,                               \
                  ConstantFor<layout, S> borderValue, uint8_t* workBuffer) {                                          \
    return f(layout(), Image<const S>{src, srcStride}, Image<D>{dst, dstStride}, roi VEK_PASSED(__VA_ARGS__),         \
             borderMode, pointerTo<S>(borderValue), workBuffer);                                                      \
  }

/* Pairs of type and name, as parameters and as arguments behind others. */
#define VEK_DECLARED(...) VEK_EACH_PAIR(VEK_DECLARE, __VA_ARGS__)
#define VEK_PASSED(...) VEK_EACH_PAIR(VEK_PASS, __VA_ARGS__)
#define VEK_DECLARE(type, name) , type name
#define VEK_PASS(type, name) , name
/* The preprocessor expands no macro within itself: each rescan brings one more pair. */
#define VEK_EACH_PAIR(f, ...) __VA_OPT__(VEK_RESCAN(VEK_PAIRS(f, __VA_ARGS__)))
#define VEK_PAIRS(f, pair, ...) f pair __VA_OPT__(VEK_PAIRS_AGAIN VEK_PARENTHESES (f, __VA_ARGS__))
#define VEK_PAIRS_AGAIN() VEK_PAIRS
#define VEK_PARENTHESES ()
#define VEK_RESCAN(...) VEK_RESCAN_FOUR(VEK_RESCAN_FOUR(__VA_ARGS__))
#define VEK_RESCAN_FOUR(...) VEK_RESCAN_TWO(VEK_RESCAN_TWO(__VA_ARGS__))
#define VEK_RESCAN_TWO(...) VEK_RESCAN_ONE(VEK_RESCAN_ONE(__VA_ARGS__))
#define VEK_RESCAN_ONE(...) __VA_ARGS__

namespace vek {

template <class Layout, class T>
using ConstantFor = std::conditional_t<Layout::channels == 1, T, const T*>;

template <class T>
const T* pointerTo(const T& value) { return &value; }
template <class T>
const T* pointerTo(const T* value) { return value; }

}  // namespace vek
