// Of two images, the smaller or the larger elements; of three planes, their median.
#include "frame/exports.h"
#include "frame/extremes.h"
#include "frame/rows.h"
#include "vek/minmax.h"

namespace vek {

namespace {

// Callers name Op alone; Layout and T follow from the arguments, so that keep<Smaller> serves each
// type and layout below.
template <class Op, class Layout, class T>
VekStatus keep(Layout, Image<const T> src1, Image<const T> src2, Image<T> dst, VekImageSize roi) {
  if (Check check = Check().pointers(src1.data, src2.data, dst.data).size(roi)
                        .strides(src1.stride, src2.stride, dst.stride)) return check;
  // The order of the sources counts for floats: where neither is less or more, as with 0 and -0 or
  // a NaN, the element of src2 is kept.
  mapImage<Layout>(Op(), roi, dst, src1, src2);
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define IN_PLACE(type, layout)                                   \
  VEK_TWO_IMAGES_IR(MinEvery, type, layout, , keep<Smaller>)     \
  VEK_TWO_IMAGES_IR(MaxEvery, type, layout, , keep<Larger>)
// 16s is made in place only; the list out of place leaves it out and has C1 alone.
VEK_LAYOUTS(IN_PLACE, 8u)
VEK_LAYOUTS(IN_PLACE, 16u)
VEK_LAYOUTS(IN_PLACE, 16s)
VEK_LAYOUTS(IN_PLACE, 32f)

#define OUT_OF_PLACE(type)                                       \
  VEK_TWO_IMAGES_R(MinEvery, type, C1, , keep<Smaller>)          \
  VEK_TWO_IMAGES_R(MaxEvery, type, C1, , keep<Larger>)
OUT_OF_PLACE(8u)
OUT_OF_PLACE(16u)
OUT_OF_PLACE(32f)

VEK_EXPORT vekiMedian_8u_P3C1R(const uint8_t* const src[3], int32_t srcStride, uint8_t* dst, int32_t dstStride,
                               VekImageSize roi) {
  // The array of planes is itself checked for null before its three entries are.
  if (Check check = Check().pointers(src, dst).size(roi).planes(src, 3)) return check;
  const auto plane = [=](int i) { return Image<const uint8_t>{src[i], srcStride}; };
  // For 10, 200 and 30 the result is 30, whichever plane holds which.
  const auto median = [](const auto& a, const auto& b, const auto& c) { return medianOf(a, b, c); };
  mapImage<C1>(median, roi, Image<uint8_t>{dst, dstStride}, plane(0), plane(1), plane(2));
  return vekStatusOk;
}
