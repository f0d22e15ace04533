// Products of numbers that stand for fractions of the type's largest value.
#include "frame/exports.h"
#include "frame/fractions.h"
#include "frame/rows.h"
#include "vek/multiply.h"

namespace vek {

namespace {

struct FractionProduct {
  template <class T, int N>
  VEK_INLINE Lanes<T, N> operator()(const Lanes<T, N>& a, const Lanes<T, N>& b) const {
    using F = Fractions<T>;
    // Both factors are widened first, since 255 * 255 needs 16 bits, and the product is brought
    // back to T only at the end.
    return F::narrow(F::product(F::widen(a), F::widen(b)), true);
  }
};

template <class Layout, class T>
VekStatus multiplyImages(Layout, Image<const T> src1, Image<const T> src2, Image<T> dst, VekImageSize roi) {
  Check check;
  // The order of the checks matters when several arguments are bad: layouts of several channels
  // that are all written have the size looked at before the pointers, the others after them.
  if (Layout::channels > 1 && writesAll<Layout>) check.size(roi);
  check.pointers(src1.data, src2.data, dst.data).strides(src1.stride, src2.stride, dst.stride).size(roi);
  if (check) return check;
  mapImage<Layout>(FractionProduct(), roi, dst, src2, src1);
  return vekStatusOk;
}

template <class Layout, class T>
VekStatus multiplyWithConstant(Layout, Image<const T> src, const T* value, Image<T> dst, VekImageSize roi) {
  if (Check check = Check().pointers(src.data, value, dst.data).strides(src.stride, dst.stride).size(roi)) return check;
  // The constants have the type of the pixels and go through the same widening, so they are
  // fractions too. They are read only once the check has passed.
  mapImage<Layout>(FractionProduct(), roi, dst, src, perChannel<Layout>(value));
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define MULTIPLY_SCALE(type, layout)                            \
  VEK_TWO_IMAGES(MulScale, type, layout, , multiplyImages)      \
  VEK_IMAGE_AND_CONSTANT(MulCScale, type, layout, , multiplyWithConstant)
VEK_LAYOUTS(MULTIPLY_SCALE, 8u)
VEK_LAYOUTS(MULTIPLY_SCALE, 16u)
