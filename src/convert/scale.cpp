// The whole range of a type, or a range of floats, onto that of another type.
#include <algorithm>
#include <cmath>

#include "frame/exports.h"
#include "frame/fp_control.h"
#include "frame/rows.h"
#include "vek/convert.h"

namespace vek {
namespace {

// Bytes from wider integers: x less its own upper bytes, cut down to one byte. That is the nearest one, but for 128
// values just short of the middle between two; these are negative, and taking 1 from every negative value mends it.
template <class S, bool nearest>
struct ToBytes {
  VEK_INLINE auto operator()(auto source) const {
    using Signed = SignedOf<S>;
    constexpr int bits = 8 * sizeof(S);
    auto x = bitsAs<Signed>(source);
    if constexpr (std::is_unsigned_v<S>) x = x ^ std::numeric_limits<Signed>::min();
    auto share = x - (x >> 8);
    if constexpr (nearest) share += x >> (bits - 1);
    return bitsAs<uint8_t>(saturateTo<int8_t>(share >> (bits - 8))) ^ 0x80;
  }
};

// The byte over and over in the wider integer, which is its product with 257 or 16843009.
template <class D>
struct FromBytes {
  VEK_INLINE auto operator()(auto x) const {
    auto wide = widen(x) * 257;
    if constexpr (sizeof(D) == 4) {
      const auto pair = widen(wide);
      return bitsAs<D>(pair | pair << 16) ^ std::numeric_limits<D>::min();
    } else {
      return bitsAs<D>(wide) ^ std::numeric_limits<D>::min();
    }
  }
};

struct FloatsToBytes {
  float min, max, factor, bias;
  VEK_INLINE auto operator()(auto x) const {
    return saturateTo<uint8_t>(roundToInt(vek::max(vek::min(x, max), min) * factor + bias));
  }
};

// For a narrow range so far from 0 that the products would be off by a level or more: the difference from min is exact.
struct FarFloatsToBytes : FloatsToBytes {
  VEK_INLINE auto operator()(auto x) const {
    return saturateTo<uint8_t>(roundToInt((vek::max(vek::min(x, max), min) - min) * factor));
  }
};

// For a range so narrow that 255 over its width is no float: in units of 2 to the power of -64 all is well.
struct TinyFloatsToBytes : FloatsToBytes {
  static constexpr float unit = 0x1p64f;
  VEK_INLINE auto operator()(auto x) const { return FloatsToBytes::operator()(x * unit); }
};

// Float is double for a range whose width is beyond single precision.
template <class Float>
struct BytesToFloats {
  Float step, min;
  VEK_INLINE auto operator()(auto x) const {
    if constexpr (std::is_same_v<Float, float>) return toFloat(x) * step + min;
    else return toFloat(toDouble(toFloat(x)) * step + min);
  }
};

template <class Layout, class S, class D, class Op>
VekStatus scale(Op op, Image<const S> src, Image<D> dst, VekImageSize roi) {
  if (Check check = Check().pointers(src.data, dst.data).size(roi).strides(src.stride, dst.stride)) return check;
  mapImage<Layout>(op, roi, dst, src);
  return vekStatusOk;
}

template <class Layout, class S>
VekStatus scaleToBytes(Layout, Image<const S> src, Image<uint8_t> dst, VekImageSize roi, VekAccuracyHint hint) {
  return hint == vekAccuracyHigh ? scale<Layout>(ToBytes<S, true>(), src, dst, roi)
                                 : scale<Layout>(ToBytes<S, false>(), src, dst, roi);
}
template <class Layout, class D>
VekStatus scaleFromBytes(Layout, Image<const uint8_t> src, Image<D> dst, VekImageSize roi) {
  return scale<Layout>(FromBytes<D>(), src, dst, roi);
}

// Not inlined: the caller sets the rounding mode.
template <class Layout>
[[gnu::noinline]] void scaleFloats(Image<const float> src, Image<uint8_t> dst, VekImageSize roi, float min, float max) {
  const auto op = [](float min, float max) {
    const float width = max - min;
    const float factor = std::isinf(width) ? (float)(255 / ((double)max - min)) : 255 / width;
    return FloatsToBytes{min, max, factor, -(factor * min)};
  };
  constexpr float unit = TinyFloatsToBytes::unit, farRatio = 0x1p15f;
  if (std::isinf(255 / (max - min))) mapImage<Layout>(TinyFloatsToBytes{op(min * unit, max * unit)}, roi, dst, src);
  else if (std::max(-min, max) > farRatio * (max - min))
    mapImage<Layout>(FarFloatsToBytes{op(min, max)}, roi, dst, src);
  else mapImage<Layout>(op(min, max), roi, dst, src);
}

Check checkRange(float min, float max) { return Check().require(!(max - min <= 0), vekStatusScaleBoundsReversed); }

template <class Layout>
VekStatus scaleFromRange(Layout, Image<const float> src, Image<uint8_t> dst, VekImageSize roi, float min, float max) {
  if (Check check = checkRange(min, max).pointers(src.data, dst.data).size(roi).strides(src.stride, dst.stride))
    return check;
  const FpScope scope(roundToNearest);
  scaleFloats<Layout>(src, dst, roi, min, max);
  return vekStatusOk;
}

template <class Layout>
VekStatus scaleToRange(Layout, Image<const uint8_t> src, Image<float> dst, VekImageSize roi, float min, float max) {
  if (Check check = checkRange(min, max)) return check;
  const float width = max - min;
  if (std::isinf(width)) return scale<Layout>(BytesToFloats<double>{((double)max - min) / 255, min}, src, dst, roi);
  return scale<Layout>(BytesToFloats<float>{width / 255, min}, src, dst, roi);
}

}  // namespace
}  // namespace vek

using namespace vek;

#define SCALE_TO_BYTES(type, layout)                                                                 \
  VEK_IMAGE_TO_IMAGE(vekiScale_##type##8u_##layout##R, Element##type, uint8_t, layout, scaleToBytes, \
                     (VekAccuracyHint, hint))
VEK_LAYOUTS(SCALE_TO_BYTES, 16u)
VEK_LAYOUTS(SCALE_TO_BYTES, 16s)
VEK_LAYOUTS(SCALE_TO_BYTES, 32s)

#define SCALE_FROM_BYTES(type, layout) \
  VEK_IMAGE_TO_IMAGE(vekiScale_8u##type##_##layout##R, uint8_t, Element##type, layout, scaleFromBytes)
VEK_LAYOUTS(SCALE_FROM_BYTES, 16u)
VEK_LAYOUTS(SCALE_FROM_BYTES, 16s)
VEK_LAYOUTS(SCALE_FROM_BYTES, 32s)

#define SCALE_FLOATS(type, layout)                                                                     \
  VEK_IMAGE_TO_IMAGE(vekiScale_##type##8u_##layout##R, Element##type, uint8_t, layout, scaleFromRange, \
                     (float, vMin), (float, vMax))                                                     \
  VEK_IMAGE_TO_IMAGE(vekiScale_8u##type##_##layout##R, uint8_t, Element##type, layout, scaleToRange,   \
                     (float, vMin), (float, vMax))
VEK_LAYOUTS(SCALE_FLOATS, 32f)
