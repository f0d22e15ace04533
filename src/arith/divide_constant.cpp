// Quotients of an image and a constant for each colour. Types and layouts have three ways to round a quotient that is a
// half, or very near to one, and callers rely on them.
#include "arith/quotient.h"
#include "frame/exports.h"
#include "frame/fp_control.h"
#include "vek/divide.h"

namespace vek {

namespace {

// A quotient as a product with the rounded reciprocal of the divisor.
struct Reciprocal {
  template <class T, int N>
  VEK_INLINE Lanes<T, N> operator()(const Lanes<T, N>& x, const Lanes<float, N>& factor) const {
    return saturateTo<T>(toFloat(x) * factor);
  }
};

// The same for divisors so small that their reciprocals are infinite: these have the factor 1, others the divisor 1.
struct TrueQuotient {
  VEK_INLINE auto operator()(auto x, auto factor, auto divisor) const { return x * factor / divisor; }
};

// The constants of an operation that has them checked.
template <class Layout, class T>
struct Divisors {
  T value[4] = {};
  Check check;

  Divisors(Image<const T> src, const T* from, Image<T> dst, VekImageSize roi) {
    check.pointers(src.data, from, dst.data).size(roi);
    if (!std::is_same_v<T, uint16_t>) check.strides(src.stride, dst.stride);
    if (check) return;
    std::memcpy((void*)value, (const void*)from, Layout::colours * sizeof(T));
    for (int c = 0; c < Layout::colours; ++c) check.require(value[c] != 0, vekStatusZeroConstantDivisor);
  }
  bool allEqual() const {
    return std::all_of(value, value + Layout::colours, [&](T v) { return v == *value; });
  }
};

template <class Layout, class T>
VekStatus divideByConstant(Layout, Image<const T> src, const T* value, Image<T> dst, VekImageSize roi) {
  const Divisors<Layout, T> d(src, value, dst, roi);
  if (d.check) return d.check;
  float reciprocal[4], divisor[4];
  bool areFinite = true;
  for (int c = 0; c < Layout::colours; ++c) {
    const bool isFinite = std::abs(d.value[c]) > 0x1p-128f;
    areFinite &= isFinite;
    reciprocal[c] = isFinite ? 1 / d.value[c] : 1;
    divisor[c] = isFinite ? 1 : d.value[c];
  }
  if (areFinite) mapImage<Layout>(Reciprocal(), roi, dst, src, perChannel<Layout>(reciprocal));
  else mapImage<Layout>(TrueQuotient(), roi, dst, src, perChannel<Layout>(reciprocal), perChannel<Layout>(divisor, 1));
  return vekStatusOk;
}

template <class Layout, class T>
VekStatus divideByConstant(Layout, Image<const T> src, const T* value, Image<T> dst, VekImageSize roi,
                           int32_t scaleShift) {
  const Divisors<Layout, T> d(src, value, dst, roi);
  if (d.check) return d.check;
  const bool isShift = std::is_same_v<T, uint16_t> && d.allEqual() && *d.value == 1;
  const HiddenExceptions hidden(isShift ? roundToNearest : quotientRounding<T>(scaleShift));
  const float factor = quotientFactor<T>(scaleShift);
  float reciprocal[4], divisor[4];
  for (int c = 0; c < Layout::colours; ++c) reciprocal[c] = factor / d.value[c], divisor[c] = d.value[c];

  const auto divide = [&](auto quotient) {
    mapImage<Layout>(quotient, roi, dst, src, perChannel<Layout>(divisor, 1));
    return vekStatusOk;
  };
  if constexpr (sizeof(T) == 2 && writesAll<Layout>) {
    if (Layout::channels == 1 || (std::is_unsigned_v<T> && d.allEqual())) {
      mapImage<Layout>(Reciprocal(), roi, dst, src, perChannel<Layout>(reciprocal));
      return vekStatusOk;
    }
  }
  if constexpr (std::is_same_v<T, uint16_t>) {
    const FpScope scope(roundToNearest);
    return factor > 1 ? divide(FixedPointQuotient<true>(factor)) : divide(FixedPointQuotient<false>(factor));
  } else {
    if constexpr (std::is_same_v<T, int16_t>)
      if (!Quotient<T, float>::fitsFloat(scaleShift)) return divide(Quotient<T, double>(factor));
    return divide(Quotient<T, float>(factor));
  }
}

}  // namespace

}  // namespace vek

using namespace vek;

#define DIVIDE(type, layout) VEK_IMAGE_AND_CONSTANT(DivC, type, layout, Sfs, divideByConstant, (int32_t, scaleShift))
VEK_LAYOUTS(DIVIDE, 8u)
VEK_LAYOUTS(DIVIDE, 16u)
VEK_LAYOUTS(DIVIDE, 16s)

#define DIVIDE_FLOATS(type, layout) VEK_IMAGE_AND_CONSTANT(DivC, type, layout, , divideByConstant)
VEK_LAYOUTS(DIVIDE_FLOATS, 32f)
