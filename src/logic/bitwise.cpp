/*
 * Combines two images, or an image and one constant per channel, by AND, OR or XOR, and inverts
 * images of bytes. Each operation is a small functor that the row mapping applies to the elements.
 * The templates check their arguments, then hand the functor and the images to `mapImage`, and the
 * macros make an exported function for each operation, type and layout.
 */
#include "frame/exports.h"
#include "frame/rows.h"
#include "vek/logic.h"

namespace vek {

namespace {

struct And {
  VEK_INLINE auto operator()(auto a, auto b) const { return a & b; }
};
struct Or {
  VEK_INLINE auto operator()(auto a, auto b) const { return a | b; }
};
struct Xor {
  VEK_INLINE auto operator()(auto a, auto b) const { return a ^ b; }
};
struct Not {
  VEK_INLINE auto operator()(auto a) const { return ~a; }
};

// `Op` comes first because the macros name it explicitly, as in combineImages<And>; layout and
// element type are then deduced from the arguments.
template <class Op, class Layout, class T>
VekStatus combineImages(Layout, Image<const T> src1, Image<const T> src2, Image<T> dst, VekImageSize roi) {
  if (Check check = Check().pointers(src1.data, src2.data, dst.data)
                        .strides(src1.stride, src2.stride, dst.stride).size(roi)) return check;
  mapImage<Layout>(Op(), roi, dst, src1, src2);
  return vekStatusOk;
}

// `values` needs one entry per channel of the layout. The pointer is checked with the images,
// before any entry is read.
template <class Op, class Layout, class T>
VekStatus combineWithConstant(Layout, Image<const T> src, const T* values, Image<T> dst, VekImageSize roi) {
  if (Check check = Check().pointers(src.data, values, dst.data).strides(src.stride, dst.stride).size(roi))
    return check;
  mapImage<Layout>(Op(), roi, dst, src, perChannel<Layout>(values));
  return vekStatusOk;
}

template <class Layout>
VekStatus invert(Layout, Image<const uint8_t> src, Image<uint8_t> dst, VekImageSize roi) {
  if (Check check = Check().pointers(src.data, dst.data).strides(src.stride, dst.stride).size(roi)) return check;
  mapImage<Layout>(Not(), roi, dst, src);
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

// `name` is both the functor and part of the function's name, so renaming a functor renames
// exports. The forms with a constant get a C after it, such as AndC.
#define BITWISE(name, type, layout)                                       \
  VEK_TWO_IMAGES(name, type, layout, , combineImages<name>)               \
  VEK_IMAGE_AND_CONSTANT(name##C, type, layout, , combineWithConstant<name>)
#define BITWISE_ALL(type, layout) BITWISE(And, type, layout) BITWISE(Or, type, layout) BITWISE(Xor, type, layout)
VEK_LAYOUTS(BITWISE_ALL, 8u)
VEK_LAYOUTS(BITWISE_ALL, 16u)
VEK_LAYOUTS(BITWISE_ALL, 32s)

#define NOT(type, layout) VEK_ONE_IMAGE(Not, type, layout, , invert)
VEK_LAYOUTS(NOT, 8u)
