// Sums, differences and products of two images, and of an image and a constant for each colour. An operation is written
// once, on lanes: for integers as scale.h asks, for floats as op(a, b), where a is the second image and b the first one
// or the constant.
#pragma once

#include "arith/scale.h"
#include "frame/exports.h"

namespace vek {

// Rows of three and four channels count as longer rows of one, and have their size checked first: 16-bit unsigned
// images both sides of it, the others the width alone.
template <class Layout, class T>
Check checkTwoImages(Image<const T> src1, Image<const T> src2, Image<T> dst, VekImageSize roi) {
  Check check;
  if (Layout::channels > 1 && writesAll<Layout>) {
    if (std::is_same_v<T, uint16_t>) check.size(roi);
    else check.size(VekImageSize{roi.width, 1});
  }
  return check.pointers(src1.data, src2.data, dst.data).size(roi);
}

template <class Op, class Layout, class T>
VekStatus combineImages(Layout, Image<const T> src1, Image<const T> src2, Image<T> dst, VekImageSize roi,
                        int32_t scaleShift) {
  if (Check check = checkTwoImages<Layout>(src1, src2, dst, roi)) return check;
  mapScaled<Op, Layout>(scaleShift, roi, dst, src2, src1);
  return vekStatusOk;
}
template <class Op, class Layout>
VekStatus combineImages(Layout, Image<const float> src1, Image<const float> src2, Image<float> dst, VekImageSize roi) {
  if (Check check = checkTwoImages<Layout>(src1, src2, dst, roi)) return check;
  mapImage<Layout>(Op(), roi, dst, src2, src1);
  return vekStatusOk;
}

template <class Op, class Layout, class T>
VekStatus combineWithConstant(Layout, Image<const T> src, const T* value, Image<T> dst, VekImageSize roi,
                              int32_t scaleShift) {
  if (Check check = Check().pointers(src.data, value, dst.data).size(roi)) return check;
  mapScaled<Op, Layout>(scaleShift, roi, dst, src, perChannel<Layout>(value));
  return vekStatusOk;
}
template <class Op, class Layout>
VekStatus combineWithConstant(Layout, Image<const float> src, const float* value, Image<float> dst, VekImageSize roi) {
  if (Check check = Check().pointers(src.data, value, dst.data).size(roi)) return check;
  mapImage<Layout>(Op(), roi, dst, src, perChannel<Layout>(value));
  return vekStatusOk;
}

// In place, the alpha of floats takes part with a constant that keeps its value: Op::neutral.
template <class Op>
struct NeutralAlpha {
  template <int N>
  VEK_INLINE auto operator()(const Lanes<float, N>& a, const Lanes<float, N>& b) const {
    return Op()(a, eachRegister<float>([](auto x) {
      return _mm_blend_ps((__m128)x, _mm_set1_ps(Op::neutral), 0b1000);
    }, b));
  }
};
template <class Op>
VekStatus combineInPlace(AC4, Image<const float> src1, Image<const float>, Image<float> srcDst, VekImageSize roi) {
  if (Check check = Check().pointers(src1.data, srcDst.data).size(roi)) return check;
  mapImage<C4>(NeutralAlpha<Op>(), roi, srcDst, srcDst, src1);
  return vekStatusOk;
}
template <class Op>
VekStatus combineInPlace(AC4, Image<const float>, const float* value, Image<float> srcDst, VekImageSize roi) {
  if (Check check = Check().pointers(value, srcDst.data).size(roi)) return check;
  mapImage<C4>(Op(), roi, srcDst, srcDst, perChannel<AC4>(value, Op::neutral));
  return vekStatusOk;
}

}  // namespace vek

// All exported functions of an operation: `name` of two images, and `nameC` of an image and constants.
#define VEK_COMBINE(name, Op)                                                          \
  VEK_COMBINE_INTEGERS(name, Op, 8u)                                                   \
  VEK_COMBINE_INTEGERS(name, Op, 16u)                                                  \
  VEK_COMBINE_INTEGERS(name, Op, 16s)                                                  \
  VEK_COMBINE_FLOATS(name, Op, C1)                                                     \
  VEK_COMBINE_FLOATS(name, Op, C3)                                                     \
  VEK_COMBINE_FLOATS(name, Op, C4)                                                     \
  VEK_TWO_IMAGES_R(name, 32f, AC4, , combineImages<Op>)                                \
  VEK_TWO_IMAGES_IR(name, 32f, AC4, , combineInPlace<Op>)                              \
  VEK_IMAGE_AND_CONSTANT_R(name##C, 32f, AC4, , combineWithConstant<Op>)               \
  VEK_IMAGE_AND_CONSTANT_IR(name##C, 32f, AC4, , combineInPlace<Op>)

#define VEK_COMBINE_INTEGERS(name, Op, type)                                           \
  VEK_COMBINE_SCALED(name, Op, type, C1)                                               \
  VEK_COMBINE_SCALED(name, Op, type, C3)                                               \
  VEK_COMBINE_SCALED(name, Op, type, C4)                                               \
  VEK_COMBINE_SCALED(name, Op, type, AC4)
#define VEK_COMBINE_SCALED(name, Op, type, layout)                                     \
  VEK_TWO_IMAGES(name, type, layout, Sfs, combineImages<Op>, (int32_t, scaleShift))    \
  VEK_IMAGE_AND_CONSTANT(name##C, type, layout, Sfs, combineWithConstant<Op>, (int32_t, scaleShift))
#define VEK_COMBINE_FLOATS(name, Op, layout)                                           \
  VEK_TWO_IMAGES(name, 32f, layout, , combineImages<Op>)                               \
  VEK_IMAGE_AND_CONSTANT(name##C, 32f, layout, , combineWithConstant<Op>)
