// Absolute value, square and square root of images.
#include "arith/unary.h"

#include <cmath>

#include "arith/product.h"
#include "arith/root.h"
#include "frame/fp_control.h"
#include "vek/unary.h"

namespace vek {

namespace {

struct Absolute {
  template <class T, int N>
  VEK_INLINE auto operator()(const Lanes<T, N>& x) const {
    if constexpr (std::is_same_v<T, float>) return magnitude(x);
    else return max(x, subSaturated(broadcast<N>(T(0)), x));
  }
};

template <class Layout, class T>
VekStatus absImage(Layout, Image<const T> src, Image<T> dst, VekImageSize roi) {
  if (Check check = checkUnary(src, dst, roi)) return check;
  mapImage<Layout>(Absolute{}, roi, dst, src);
  return vekStatusOk;
}

// `mapScaled` also needs `zeroFrom` and `Shift`, which come from `Product`. The forms with one
// argument hide those with two, since a map over one image passes one.
struct Square : Product {
  VEK_INLINE static auto limited(auto x) { return Product::limited(x, x); }
  VEK_INLINE static auto exact(auto x) { return Product::exact(x, x); }
  VEK_INLINE auto operator()(auto x) const { return x * x; }
};

template <class Layout, class T>
VekStatus sqrImage(Layout, Image<const T> src, Image<T> dst, VekImageSize roi) {
  if (Check check = checkUnary(src, dst, roi)) return check;
  mapImage<Layout>(Square{}, roi, dst, src);
  return vekStatusOk;
}
template <class Layout, class T>
VekStatus sqrImage(Layout, Image<const T> src, Image<T> dst, VekImageSize roi, int32_t scaleShift) {
  if (Check check = checkUnary(src, dst, roi)) return check;
  // With 8 bits, 20 squares to 400: a scaleShift of 0 limits that to 255, while one of 2 divides
  // the exact square and gives 100.
  mapScaled<Square, Layout>(scaleShift, roi, dst, src);
  return vekStatusOk;
}

// 0 for negative numbers. Single precision finds the exact result where the root is not scaled up far; Precision is
// float or double.
template <class Layout, class T, class Precision>
struct ScaledRoot {
  SeenInColours<Layout, T> negative;
  Precision factor;

  template <int N>
  VEK_INLINE auto operator()(const Lanes<T, N>& x) {
    // Noted here because the `max` below hides the sign. Unsigned numbers cannot be negative, so
    // for them the test is not compiled.
    if constexpr (std::is_signed_v<T>) negative.template note<N>(x < T(0));
    return saturateTo<T>(scaledRoot(bitsAs<int32_t>(widen32(max(x, T(0)))), factor));
  }
};

VekStatus statusOf(const auto& root) { return root.negative ? vekStatusNegativeRootWarning : vekStatusOk; }

template <class Layout, class T>
VekStatus sqrtImage(Layout, Image<const T> src, Image<T> dst, VekImageSize roi) {
  if (Check check = checkUnary(src, dst, roi)) return check;
  const FpScope scope(exceptionMasks, exceptionMasks, invalidFlag | zeroDivideFlag);  // the status tells of these
  // The map notes negatives in this very object, so the status must be read from it, and only
  // after the map. -0.0 and NaNs are not below 0 and give no warning.
  Root<Layout, T> root;
  mapImage<Layout>(root, roi, dst, src);
  return statusOf(root);
}

template <class Layout, class T>
VekStatus sqrtImage(Layout, Image<const T> src, Image<T> dst, VekImageSize roi, int32_t scaleShift) {
  if (Check check = checkUnary(src, dst, roi)) return check;
  const HiddenExceptions scope(roundToNearest);
  // `root` is the operation in either precision. With a scaleShift of 1 its factor is 0.5, so 9
  // gives 3 * 0.5 = 1.5, which rounds to 2.
  const auto run = [&](auto root) {
    // From 2^16 on every root but 0 gives the maximum, and from 2^-16 on all are 0.
    root.factor = std::ldexp(1.0, -std::clamp(scaleShift, -16, 16));
    mapImage<Layout>(root, roi, dst, src);
    return statusOf(root);
  };
  // Numbers of 16 bits need doubles once the factor is above 2^3 = 8; those of 8 bits stay with
  // floats for every factor.
  if (sizeof(T) == 1 || scaleShift >= -3) return run(ScaledRoot<Layout, T, float>());
  else return run(ScaledRoot<Layout, T, double>());
}

}  // namespace

}  // namespace vek

using namespace vek;

// An empty fourth argument stands for a function without a factor. `Sfs`, together with the extra
// `scaleShift` parameter, selects the overload that scales.
#define ABS(type, layout) VEK_ONE_IMAGE(Abs, type, layout, , absImage)
VEK_LAYOUTS(ABS, 16s)
VEK_LAYOUTS(ABS, 32f)

#define SQR(type, layout) VEK_ONE_IMAGE(Sqr, type, layout, , sqrImage)
#define SQR_SFS(type, layout) VEK_ONE_IMAGE(Sqr, type, layout, Sfs, sqrImage, (int32_t, scaleShift))
VEK_LAYOUTS(SQR_SFS, 8u)
VEK_LAYOUTS(SQR_SFS, 16u)
VEK_LAYOUTS(SQR_SFS, 16s)
VEK_LAYOUTS(SQR, 32f)

#define SQRT_SFS(type)                                                 \
  VEK_ONE_IMAGE(Sqrt, type, C1, Sfs, sqrtImage, (int32_t, scaleShift)) \
  VEK_ONE_IMAGE(Sqrt, type, C3, Sfs, sqrtImage, (int32_t, scaleShift)) \
  VEK_ONE_IMAGE(Sqrt, type, AC4, Sfs, sqrtImage, (int32_t, scaleShift))
SQRT_SFS(8u)
SQRT_SFS(16u)
SQRT_SFS(16s)
VEK_ONE_IMAGE(Sqrt, 32f, C1, , sqrtImage)
VEK_ONE_IMAGE(Sqrt, 32f, C3, , sqrtImage)
VEK_ONE_IMAGE(Sqrt, 32f, AC4, , sqrtImage)
VEK_EXPORT vekiSqrt_32f_C4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi) {
  // Works in place, so one pointer and one stride describe both images.
  return sqrtImage(C4(), Image<const float>{srcDst, srcDstStride}, Image<float>{srcDst, srcDstStride}, roi);
}
