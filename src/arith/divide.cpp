// Quotients of two images.
#include "arith/combine.h"
#include "arith/quotient.h"
#include "frame/fp_control.h"
#include "vek/divide.h"

namespace vek {

namespace {

// Here src1 holds the divisors and src2 the dividends. Noticing is called as (n, d), hence the
// swapped order in the call of mapImage: 4 in src1 and 20 in src2 give 5 before scaling.
template <class Layout, class T, class Division>
VekStatus mapQuotients(Division division, Image<const T> src1, Image<const T> src2, Image<T> dst, VekImageSize roi) {
  // Noticing gathers the zeros it meets in its own member, so mapImage must work on this very
  // object, which is asked afterwards. A zero divisor stops nothing: the whole roi is written and
  // the status is a warning.
  Noticing<RowLayout<Layout>, T, Division> operation{division, {}};
  mapImage<Layout>(operation, roi, dst, src2, src1);
  return operation.zeroDivisor ? vekStatusZeroDenominatorWarning : vekStatusOk;
}

template <class T>
Check checkQuotients(Image<const T> src1, Image<const T> src2, Image<T> dst, VekImageSize roi) {
  return Check().pointers(src1.data, src2.data, dst.data).size(roi).strides(src1.stride, src2.stride, dst.stride);
}

template <class Layout, class T>
VekStatus divideImages(Layout, Image<const T> src1, Image<const T> src2, Image<T> dst, VekImageSize roi) {
  if (Check check = checkQuotients(src1, src2, dst, roi)) return check;
  const FpScope scope(exceptionMasks, exceptionMasks, 0);  // the status tells of zero divisors, and so do the flags
  return mapQuotients<Layout>(FloatQuotient(), src1, src2, dst, roi);
}

template <bool HalfAway, class Layout, class T>
VekStatus mapIntegerQuotients(Image<const T> src1, Image<const T> src2, Image<T> dst, VekImageSize roi,
                              int32_t scaleShift) {
  // quotientRounding reads the control register before this scope changes it. HalfAway needs
  // truncation because Quotient adds the signed half itself: 2.5 becomes 3.0 and then 3, and -2.5
  // becomes -3.
  const HiddenExceptions scope(HalfAway ? roundTowardZero : quotientRounding<T>(scaleShift));
  const float factor = quotientFactor<T>(scaleShift);
  // From a scaleShift of -7 down, 16-bit quotients take doubles, which Quotient clamps before
  // converting: at -16, 65535 / 1 gives 4294901760, too large for a 32-bit integer.
  if constexpr (sizeof(T) == 2)
    if (!Quotient<T, float>::fitsFloat(scaleShift))
      return mapQuotients<Layout>(Quotient<T, double, HalfAway>(factor), src1, src2, dst, roi);
  return mapQuotients<Layout>(Quotient<T, float, HalfAway>(factor), src1, src2, dst, roi);
}

template <class Layout, class T>
VekStatus divideImages(Layout, Image<const T> src1, Image<const T> src2, Image<T> dst, VekImageSize roi,
                       int32_t scaleShift) {
  if (Check check = checkQuotients(src1, src2, dst, roi)) return check;
  return mapIntegerQuotients<false, Layout>(src1, src2, dst, roi, scaleShift);
}

// Preferred to the general template for 16u. Only layouts with a channel left unwritten take the
// fixed-point way.
template <class Layout>
VekStatus divideImages(Layout, Image<const uint16_t> src1, Image<const uint16_t> src2, Image<uint16_t> dst,
                       VekImageSize roi, int32_t scaleShift) {
  if (Check check = checkTwoImages<Layout>(src1, src2, dst, roi)) return check;
  if constexpr (!writesAll<Layout>) {
    // Even 65535 / 1 * 2^-17 is just below a half, so other quotients are 0 as well. A zero
    // divisor gives 0 here, not the maximum.
    if (scaleShift > 16) {  // the one case in which zero divisors aren't looked for
      clearImage<Layout>(dst, roi);
      return vekStatusOk;
    }
    // FixedPointQuotient relies on roundToInt giving the nearest integer, so the caller's mode
    // must not be in force.
    const HiddenExceptions scope(roundToNearest);
    const float factor = quotientFactor<uint16_t>(scaleShift);
    return factor > 1 ? mapQuotients<AC4>(FixedPointQuotient<true>(factor), src1, src2, dst, roi)
                      : mapQuotients<AC4>(FixedPointQuotient<false>(factor), src1, src2, dst, roi);
  } else {
    return mapIntegerQuotients<false, Layout>(src1, src2, dst, roi, scaleShift);
  }
}

template <class Layout, class T>
VekStatus divideRounded(Layout, Image<const T> src1, Image<const T> src2, Image<T> dst, VekImageSize roi,
                        VekRounding rounding, int32_t scaleShift) {
  Check check = checkQuotients(src1, src2, dst, roi);
  if (check.require(rounding >= vekRoundToZero && rounding <= vekRoundHalfAway, vekStatusBadRoundMode)) return check;
  // mapIntegerQuotients takes its mode from the control register, so this scope must stay open
  // during the call. For half away it sets truncation itself.
  const FpScope scope(modeFor(rounding));
  return rounding == vekRoundHalfAway ? mapIntegerQuotients<true, Layout>(src1, src2, dst, roi, scaleShift)
                                      : mapIntegerQuotients<false, Layout>(src1, src2, dst, roi, scaleShift);
}

}  // namespace

}  // namespace vek

using namespace vek;

#define DIVIDE(type, layout) VEK_TWO_IMAGES(Div, type, layout, Sfs, divideImages, (int32_t, scaleShift))
VEK_LAYOUTS(DIVIDE, 8u)
VEK_LAYOUTS(DIVIDE, 16u)
VEK_LAYOUTS(DIVIDE, 16s)

#define DIVIDE_FLOATS(type, layout) VEK_TWO_IMAGES(Div, type, layout, , divideImages)
VEK_LAYOUTS(DIVIDE_FLOATS, 32f)

#define DIVIDE_ROUNDED(type, layout) \
  VEK_TWO_IMAGES(Div_Round, type, layout, Sfs, divideRounded, (VekRounding, rounding), (int32_t, scaleShift))
VEK_LAYOUTS(DIVIDE_ROUNDED, 8u)
VEK_LAYOUTS(DIVIDE_ROUNDED, 16u)
VEK_LAYOUTS(DIVIDE_ROUNDED, 16s)
