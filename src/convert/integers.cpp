// Conversions that start from integers.
#include <algorithm>
#include <cmath>

#include "frame/exports.h"
#include "frame/fp_control.h"
#include "frame/memory.h"
#include "frame/rows.h"
#include "frame/shift_right.h"
#include "vek/convert.h"

namespace vek {
namespace {

// Converts integer images to other element types, with or without a scale of 2^-scaleShift.
// Unscaled, each element is just limited to the target's range. Scaled, convertScaled picks by the
// shift and the types among a left shift, a way through floats, right shifts in narrow or wide
// lanes, and plain zeros, and mapImage applies the chosen functor. The enum selects the argument
// tests: the macros at the end pass it for unscaled conversions, while scaled ones use anyStride.
enum Checks { all, anyStride, widthFirst };

template <class S, class D>
Check checkImages(Checks checks, Image<const S> src, Image<D> dst, VekImageSize roi) {
  Check check;
  // Tested ahead of the pointers, unlike in the other modes, where the size comes after them.
  if (checks == widthFirst) check.require(roi.width >= 1, vekStatusInvalidSize);
  check.pointers(src.data, dst.data).size(roi);
  if (checks != anyStride) check.strides(src.stride, dst.stride);
  return check;
}

template <class D>
struct SaturateTo {
  // In uint8_t, 300 becomes 255 and -5 becomes 0.
  VEK_INLINE auto operator()(auto x) const { return saturateTo<D>(x); }
};

template <Checks checks, class Layout, class S, class D>
VekStatus convert(Layout, Image<const S> src, Image<D> dst, VekImageSize roi) {
  if (Check check = checkImages(checks, src, dst, roi)) return check;
  mapImage<Layout>(SaturateTo<D>{}, roi, dst, src);
  return vekStatusOk;
}

// --- With a scale factor --------------------------------------------------------------------------------------

template <class S>
using Wide = std::conditional_t<std::is_signed_v<S>, int32_t, uint32_t>;

// In lanes of 32 bits. Values that would lose bits are limited before the shift; after it, they are still beyond any D.
template <class S, class D>
class ShiftLeft {
 public:
  explicit ShiftLeft(int32_t count) : count_(std::min(count, maxCount)) {}

  VEK_INLINE auto operator()(auto x) const {
    // Shifting uint16_t values by 20, the limit is 4095: 4096 is cut to it, becomes 4293918720 and
    // saturates. Without the limit its only bit would be shifted out and leave 0.
    auto wide = min(saturateTo<Wide<S>>(x), Limits::max() >> count_);
    if constexpr (std::is_signed_v<S>) wide = max(wide, Limits::min() >> count_);
    return saturateTo<D>(wide << count_);
  }

 private:
  using Limits = std::numeric_limits<Wide<S>>;
  // Larger counts add nothing: 1 << 16 is already beyond 16 bits. A signed count of 31 would even
  // do harm, as the limit max >> 31 is 0 and would turn 1 into 0. The bound of 16 is enough for a
  // D of at most 16 bits, hence the assertion.
  static constexpr int32_t maxCount = std::is_signed_v<S> ? 16 : 31;
  static_assert(std::is_unsigned_v<S> || sizeof(D) <= 2);

  int32_t count_;
};

// By way of floats, rounded in the mode of the control register. Their 24 bits hold all that is not limited to D's 16.
template <class D>
struct ShortShiftRight {
  // At a shift of 8, the largest uint16_t result comes from 65535 * 256 = 16776960, just below
  // 2^24, so the float is exact. At 9 it could already be rounded before the scale.
  static constexpr int32_t maxCount = 8;
  static_assert(sizeof(D) == 2);

  float factor;
  VEK_INLINE auto operator()(const auto& x) const { return saturateTo<D>(roundToInt(toFloat(x) * factor)); }
};

template <class S, class D>
VekStatus convertScaled(C1, Image<const S> src, Image<D> dst, VekImageSize roi, VekRounding rounding,
                        int32_t scaleShift) {
  if (Check check = checkImages(anyStride, src, dst, roi)) return check;
  const auto run = [&](auto shift) {
    mapImage<C1>(shift, roi, dst, src);
    return vekStatusOk;
  };
  // The lower bound keeps the negation from overflowing; ShiftLeft cuts the count further where it
  // must. A shift of 0 comes here too and just saturates.
  if (scaleShift <= 0) return run(ShiftLeft<S, D>(-std::max(scaleShift, -31)));
  if constexpr (std::is_same_v<S, int32_t>) {
    // Half away from zero is not a mode of the control register, so it goes on to ShiftRight.
    if (scaleShift <= ShortShiftRight<D>::maxCount && (rounding == vekRoundToZero || rounding == vekRoundNearestEven)) {
      const HiddenExceptions scope(modeFor(rounding));
      return run(ShortShiftRight<D>{std::ldexp(1.0f, -scaleShift)});
    }
  } else if constexpr (sizeof(S) < 4) {
    using Narrow = std::conditional_t<std::is_same_v<S, uint16_t>, uint16_t, int16_t>;
    // uint8_t goes as int16_t, which holds all its values. Shifts too far for these lanes fall
    // through to the wide ones.
    if (scaleShift <= ShiftRight<Narrow, D>::maxCount) return run(ShiftRight<Narrow, D>(scaleShift, rounding));
  }
  if (scaleShift <= ShiftRight<Wide<S>, D>::maxCount) return run(ShiftRight<Wide<S>, D>(scaleShift, rounding));
  // From a shift of 33 on, even the largest 32-bit value is below a half and rounds to 0. The
  // bytes past the roi in each row stay untouched.
  for (int32_t y = 0; y < roi.height; ++y) zeroBytes(dst.row(y), roi.width * sizeof(D));
  return vekStatusOk;
}

}  // namespace
}  // namespace vek

using namespace vek;

#define CONVERT(from, to, layout, suffix, checks) \
  VEK_IMAGE_TO_IMAGE(vekiConvert_##from##to##_##layout##suffix, Element##from, Element##to, layout, convert<checks>)
// C3 and C4 can have other checks than C1 and AC4: from 8u to 16u, they test the width before the
// pointers.
#define CONVERT_ALL(from, to, checks, colourChecks) \
  CONVERT(from, to, C1, R, checks)                  \
  CONVERT(from, to, C3, R, colourChecks)            \
  CONVERT(from, to, C4, R, colourChecks)            \
  CONVERT(from, to, AC4, R, checks)

CONVERT_ALL(8u, 16u, all, widthFirst)
CONVERT_ALL(8u, 16s, all, widthFirst)
CONVERT_ALL(8u, 32s, all, widthFirst)
CONVERT_ALL(8u, 32f, all, widthFirst)
CONVERT_ALL(8s, 32s, all, all)
CONVERT_ALL(8s, 32f, all, all)
CONVERT_ALL(16u, 8u, all, all)
CONVERT_ALL(16u, 32s, anyStride, anyStride)
CONVERT_ALL(16u, 32f, all, all)
CONVERT_ALL(16s, 8u, all, widthFirst)
CONVERT_ALL(16s, 32s, anyStride, anyStride)
CONVERT_ALL(16s, 32f, all, all)
CONVERT_ALL(32s, 8u, all, all)
CONVERT_ALL(32s, 8s, all, all)
CONVERT(8s, 16s, C1, R, anyStride)
CONVERT(16u, 32u, C1, R, anyStride)
CONVERT(32u, 32f, C1, R, anyStride)
CONVERT(32s, 32f, C1, R, anyStride)
CONVERT(8s, 8u, C1, Rs, anyStride)
CONVERT(8s, 16u, C1, Rs, anyStride)
CONVERT(8s, 32u, C1, Rs, anyStride)
CONVERT(16s, 16u, C1, Rs, anyStride)
CONVERT(16s, 32u, C1, Rs, anyStride)
CONVERT(32s, 32u, C1, Rs, anyStride)

#define CONVERT_SCALED(from, to)                                                                     \
  VEK_IMAGE_TO_IMAGE(vekiConvert_##from##to##_C1RSfs, Element##from, Element##to, C1, convertScaled, \
                     (VekRounding, rounding), (int32_t, scaleShift))
CONVERT_SCALED(8u, 8s)
CONVERT_SCALED(16u, 8s)
CONVERT_SCALED(16u, 16s)
CONVERT_SCALED(16s, 8s)
CONVERT_SCALED(32u, 8u)
CONVERT_SCALED(32u, 8s)
CONVERT_SCALED(32u, 16u)
CONVERT_SCALED(32u, 16s)
CONVERT_SCALED(32u, 32s)
CONVERT_SCALED(32s, 16u)
CONVERT_SCALED(32s, 16s)
