// Conversions of floats to integers. Whatever the caller's rounding mode, they run to nearest for vekRoundNearestEven
// and toward zero for all else.
#include <algorithm>
#include <bit>
#include <cmath>

#include "convert/convert.h"
#include "frame/exports.h"
#include "frame/fp_control.h"
#include "frame/memory.h"
#include "frame/rows.h"
#include "vek/convert.h"

namespace vek {
namespace {

using Unscaled = Unchanged;

// For shifts whose 2^-scaleShift is a normal float; ScaledFar takes the others.
struct Scaled {
  float factor;
  VEK_INLINE auto operator()(const auto& x) const { return x * factor; }
};

// Times 2^-scaleShift, as two factors neither of which is infinite or zero: 0 stays 0 and an infinity stays one.
class ScaledFar {
 public:
  explicit ScaledFar(int32_t scaleShift) {
    // The clamp comes before the sign change, which the lowest int32_t would not survive. Its ends
    // lose nothing: the smallest float times 2^254 is still 2^105, beyond every integer type here,
    // and the largest times 2^-252 still rounds to 0. A shift of 200 gives the parts -126 and -74.
    const int exponent = -std::clamp(scaleShift, -254, 252), part = std::clamp(exponent, -126, 127);
    first_ = std::ldexp(1.0f, part);
    second_ = std::ldexp(1.0f, exponent - part);
  }
  // From left to right: the product of the two factors alone could be infinite or zero.
  VEK_INLINE auto operator()(const auto& x) const { return x * first_ * second_; }

 private:
  float first_, second_;
};

// In the mode of the control register. A NaN gives D's maximum or 0.
template <class D, bool zeroForNan, class Scale>
struct Round {
  Scale scale;
  VEK_INLINE auto operator()(auto x) const {
    auto y = scale(x);
    // A NaN is the one value that differs from itself, so the mask below clears it to 0 and keeps
    // all others. For unsigned types the maximum does this, and the negative values it also lifts
    // to 0 would end there anyway.
    if constexpr (zeroForNan && std::is_unsigned_v<D>) y = max(y, 0.0f);
    else if constexpr (zeroForNan) y = y & bitsAs<float>(y == y);
    return saturateTo<D>(y);
  }
};

// Halves away from zero: the sum with a half, cut down twice, is never taken over the next integer.
template <class D, bool zeroForNan, class Scale>
struct RoundHalfAway {
  Scale scale;
  VEK_INLINE auto operator()(auto x) const {
    auto y = scale(x);
    // This would wipe out negative values of a signed D, so callers ask for it with uint16_t
    // alone.
    if constexpr (zeroForNan) y = max(y, 0.0f);
    // Needs the control register set toward zero, for the sum as well. The float just below 0.5
    // plus 0.5 then gives 0.99999994 and ends as 0, where a sum to nearest would reach 1.
    if constexpr (std::is_unsigned_v<D>) return saturateTo<D>(y + 0.5f);
    // The half takes the sign of y: -2.5 becomes -3.
    const auto sum = y + (signOf(y) | 0.5f);
    // Truncation gives the lowest int32_t for whatever does not fit. For sums from 2^31 up the
    // comparison is all ones and flips that into the highest, so 3e9 ends as 2147483647. Negative
    // sums compare as negative integers and stay as they are.
    if constexpr (std::is_same_v<D, int32_t>)  // a NaN goes by its sign
      return truncateToInt(sum) ^ (bitsAs<int32_t>(sum) >= std::bit_cast<int32_t>(2147483648.0f));
    else
      return saturateTo<D>(sum);
  }
};

// Rounds piece by piece, without care for NaNs and what lies beyond 32 bits. The piece in which the processor flags one
// is rounded again, and those that follow go with care.
template <class Work, class D>
[[gnu::noinline]] void roundInPieces(const Work& quick, const Work& careful, size_t length, int32_t rows, Image<D> dst,
                                     Image<const float> src) {
  const auto isFlagged = [] { return (getMxcsr() & invalidFlag) != 0; };
  // Up to an eighth of the image and 32768 elements: 640 by 480 floats go 51 rows at a time, while
  // a row longer than a piece is split. Fewer than 32 elements in all would make the piece 0 and
  // the loop over x endless; mapFloats sends no fewer than 16384.
  const size_t piece = std::min<size_t>(length * rows / 32, 8192) * 4;  // whole pixels
  const int32_t rowsAtOnce = (int32_t)std::max<size_t>(piece / length, 1);
  // The flag stays set until cleared, so one left by earlier work would send every piece the
  // careful way.
  setMxcsrMasked(0, invalidFlag);
  for (int32_t y = 0, count; y < rows; y += count) {
    count = std::min(rowsAtOnce, rows - y);
    for (size_t x = 0; x < length; x += piece) {
      const auto run = [&](const Work& work) {
        work.onImage(std::min(piece, length - x), count, dst.from(x, y), asSource(src.from(x, y)));
      };
      // Both may run on the same piece, the second over the first's output, so src must not have
      // been overwritten in between.
      if (!isFlagged()) run(quick);
      if (isFlagged()) run(careful);
    }
  }
}

template <class Layout, class D>
void mapFloats(auto round, VekImageSize roi, Image<D> dst, Image<const float> src) {
  const size_t length = (size_t)roi.width * Layout::channels, count = length * roi.height;
  // In place, a second run over a piece would read results instead of floats, so such images go
  // once, with care from the start.
  if (count < 16384 || src.data == (const void*)dst.data || streams(count * sizeof(D)))
    return mapImage<Layout>(round, roi, dst, src);
  // Goes through int32_t whatever D is. For uint8_t, 300 fits there and is then limited to 255;
  // for uint32_t, 3e9 does not fit, raises the flag and is left to the careful run.
  const auto quick = [=](const auto& x) { return saturateTo<D>(roundToInt(round.scale(x))); };
  const auto work = [](auto& op) { return workOf<Layout, lanesFor<D, float>, D, RowSource<float>>(op); };
  roundInPieces(work(quick), work(round), length, roi.height, dst, src);
}

// Any value other than these two counts as half away from zero.
bool isHalfAway(VekRounding rounding) { return rounding != vekRoundToZero && rounding != vekRoundNearestEven; }

template <class Layout, class D>
VekStatus convert(Layout, Image<const float> src, Image<D> dst, VekImageSize roi, VekRounding rounding) {
  if (Check check = Check().pointers(src.data, dst.data).size(roi).strides(src.stride, dst.stride)) return check;
  constexpr bool zeroForNan = std::is_same_v<D, uint16_t> && writesAll<Layout>;
  // Has to outlive the mapping: the functors round in the mode that is set here.
  const HiddenExceptions scope(modeFor(rounding));
  if (isHalfAway(rounding)) mapImage<Layout>(RoundHalfAway<D, zeroForNan, Unscaled>{}, roi, dst, src);
  else mapFloats<Layout>(Round<D, false, Unscaled>{}, roi, dst, src);
  return vekStatusOk;
}

template <class D, class Scale>
void convertScaled(Image<const float> src, Image<D> dst, VekImageSize roi, VekRounding rounding, Scale scale) {
  const auto run = [&](auto round) { mapFloats<C1>(round, roi, dst, src); };
  if (isHalfAway(rounding))
    return mapImage<C1>(RoundHalfAway<D, std::is_same_v<D, uint16_t>, Scale>{scale}, roi, dst, src);
  // For uint32_t, a NaN is not turned into 0 when rounding to nearest even or without a scale;
  // toward zero with a scale, it is.
  if constexpr (std::is_same_v<D, uint32_t>)
    if (rounding == vekRoundNearestEven || std::is_same_v<Scale, Unscaled>) return run(Round<D, false, Scale>{scale});
  run(Round<D, true, Scale>{scale});
}

template <class D>
VekStatus convertScaled(C1, Image<const float> src, Image<D> dst, VekImageSize roi, VekRounding rounding,
                        int32_t scaleShift) {
  // Strides are not checked, which lets convertVec pass 0 for its single row.
  if (Check check = Check().pointers(src.data, dst.data).size(roi)) return check;
  const HiddenExceptions scope(modeFor(rounding));
  if (scaleShift == 0) convertScaled(src, dst, roi, rounding, Unscaled());
  else if (std::clamp(scaleShift, -127, 126) == scaleShift)
    convertScaled(src, dst, roi, rounding, Scaled{std::ldexp(1.0f, -scaleShift)});
  else convertScaled(src, dst, roi, rounding, ScaledFar(scaleShift));
  return vekStatusOk;
}

}  // namespace

template <class D>
VekStatus convertVec(const float* src, D* dst, int32_t count, VekRounding rounding, int32_t scaleShift) {
  return convertScaled<D>(C1(), {src, 0}, {dst, 0}, {count, 1}, rounding, scaleShift);
}
// The body is visible in this file alone, so a type that is missing here fails to link elsewhere.
template VekStatus convertVec(const float*, uint8_t*, int32_t, VekRounding, int32_t);
template VekStatus convertVec(const float*, int8_t*, int32_t, VekRounding, int32_t);
template VekStatus convertVec(const float*, uint16_t*, int32_t, VekRounding, int32_t);
template VekStatus convertVec(const float*, int16_t*, int32_t, VekRounding, int32_t);
template VekStatus convertVec(const float*, int32_t*, int32_t, VekRounding, int32_t);

}  // namespace vek

using namespace vek;

#define CONVERT(type, layout)                                                                    \
  VEK_IMAGE_TO_IMAGE(vekiConvert_32f##type##_##layout##R, float, Element##type, layout, convert, \
                     (VekRounding, rounding))
VEK_LAYOUTS(CONVERT, 8u)
VEK_LAYOUTS(CONVERT, 8s)
VEK_LAYOUTS(CONVERT, 16u)
VEK_LAYOUTS(CONVERT, 16s)

#define CONVERT_SCALED(type)                                                                  \
  VEK_IMAGE_TO_IMAGE(vekiConvert_32f##type##_C1RSfs, float, Element##type, C1, convertScaled, \
                     (VekRounding, rounding), (int32_t, scaleShift))
CONVERT_SCALED(8u)
CONVERT_SCALED(8s)
CONVERT_SCALED(16u)
CONVERT_SCALED(16s)
CONVERT_SCALED(32u)
CONVERT_SCALED(32s)

VEK_EXPORT vekiConvert_32f32u_C1IRSfs(float* srcDst, int32_t srcDstStride, VekImageSize roi, VekRounding rounding,
                                      int32_t scaleShift) {
  // Both element types take four bytes, so each result replaces its own source.
  return convertScaled<uint32_t>(C1(), {srcDst, srcDstStride}, {reinterpret_cast<uint32_t*>(srcDst), srcDstStride}, roi,
                                 rounding, scaleShift);
}
