// Images of complex numbers and their polar form.
#include "transform/polar.h"

#include "frame/exports.h"
#include "frame/rows.h"
#include "vek/polar.h"

namespace vek {

namespace {

// The unnamed Layout argument serves only to deduce the type, so that POLAR can pass
// measure<Magnitude> with just Op given.
template <class Op, class Layout>
VekStatus measure(Layout, Image<const Vek32fc> src, Image<float> dst, VekImageSize roi) {
  // A failed check converts to true and is returned as the status, before any pixel is touched.
  if (Check check = Check().pointers(src.data, dst.data).size(roi).strides(src.stride, dst.stride)) return check;
  mapImage<Layout>(Op(), roi, dst, complexImage(src.data, src.stride));
  return vekStatusOk;
}

// Only the stride of length is checked, so callers must give phase the same one, as POLAR does by
// passing srcStride for both.
template <class Layout>
VekStatus polarToCart(Image<const float> length, Image<const float> phase, Image<Complex32f> dst, VekImageSize roi) {
  if (Check check =
          Check().pointers(length.data, phase.data, dst.data).size(roi).strides(length.stride, dst.stride))
    return check;
  mapImage<Layout>(FromPolar(), roi, dst, length, phase);
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

// The layout is both pasted into the exported names and used as a type: POLAR(C1) yields
// vekiPolarToCart_32fc_C1R, which calls polarToCart<C1>.
#define POLAR(layout)                                                                                          \
  VEK_IMAGE_TO_IMAGE(vekiMagnitude_32fc32f_##layout##R, Vek32fc, float, layout, measure<Magnitude>)            \
  VEK_IMAGE_TO_IMAGE(vekiPhase_32fc32f_##layout##R, Vek32fc, float, layout, measure<Phase>)                    \
  VEK_EXPORT vekiPolarToCart_32fc_##layout##R(const float* magnitude, const float* phase, int32_t srcStride,   \
                                              VekImageSize roi, Vek32fc* dst, int32_t dstStride) {             \
    return polarToCart<layout>({magnitude, srcStride}, {phase, srcStride}, complexImage(dst, dstStride), roi); \
  }
POLAR(C1)
POLAR(C3)
