// Fixed thresholds, and the level that Otsu's method finds.
#include "frame/byte_counts.h"
#include "frame/exports.h"
#include "frame/rows.h"
#include "vek/threshold.h"

namespace vek {

namespace {

// --- The rules for a pixel. The comparisons say what becomes of floats that are not numbers. --------------------

struct LimitAbove {
  // With a level of 100, 130 becomes 100 and 70 stays.
  VEK_INLINE auto operator()(auto pixel, auto level) const { return min(pixel, level); }
};
struct LimitBelow {
  VEK_INLINE auto operator()(auto pixel, auto level) const { return max(pixel, level); }
};
struct Replace {
  static constexpr bool needsAllRegisters = true;  // blends take their masks from a single one
};
struct ReplaceAbove : Replace {
  // A pixel equal to the level stays, and so does a NaN, for which the comparison is false. With
  // level 100 and value 0, 100 is kept and 101 becomes 0.
  VEK_INLINE auto operator()(auto pixel, auto level, auto value) const { return select(pixel > level, value, pixel); }
};
struct ReplaceBelow : Replace {
  // Asks which pixels to keep, not which to replace, so a NaN fails the test and takes the value.
  // ReplaceAbove treats it the other way round.
  VEK_INLINE auto operator()(auto pixel, auto level, auto value) const { return select(pixel >= level, pixel, value); }
};
struct ReplaceOutside {
  VEK_INLINE auto operator()(auto pixel, auto lower, auto valueBelow, auto upper, auto valueAbove) const {
    // Both tests look at the original pixel, so a replaced one is not replaced again. With limits
    // 50 and 200, valueBelow 255 and valueAbove 0, a pixel of 10 becomes 255 and stays so, while
    // 220 becomes 0. A NaN is not above the upper limit and gets valueBelow.
    return select(pixel > upper, valueAbove, ReplaceBelow()(pixel, lower, valueBelow));
  }
};

// --- The families -----------------------------------------------------------------------------------------------

bool isOneSided(VekComparison comparison) {
  // Equality and the comparisons that include it have no rule here; limit and replace answer them
  // with vekStatusCombinationNotImplemented.
  return comparison == vekCompareLess || comparison == vekCompareGreater;
}

// The unnamed first argument carries no data; it is there to tell the template its Layout.
template <class Layout, class T>
VekStatus limit(Layout, Image<const T> src, Image<T> dst, VekImageSize roi, ConstantFor<Layout, T> level,
                VekComparison comparison) {
  const T* const l = pointerTo<T>(level);
  // The order of the checks settles which status a call with several wrong arguments gets. It
  // differs from replace, which asks about the comparison first.
  if (Check check = Check()
                        .pointers(src.data, dst.data).size(roi).strides(src.stride, dst.stride).pointers(l)
                        .require(isOneSided(comparison), vekStatusCombinationNotImplemented)) return check;
  // The check has left only two comparisons, so the else branch can only mean vekCompareLess.
  if (comparison == vekCompareGreater) mapImage<Layout>(LimitAbove(), roi, dst, src, perChannel<Layout>(l));
  else mapImage<Layout>(LimitBelow(), roi, dst, src, perChannel<Layout>(l));
  return vekStatusOk;
}

template <class Layout, class T>
VekStatus replace(Layout, Image<const T> src, Image<T> dst, VekImageSize roi, ConstantFor<Layout, T> level,
                  ConstantFor<Layout, T> value, VekComparison comparison) {
  const T *const l = pointerTo<T>(level), *const v = pointerTo<T>(value);
  if (Check check = Check()
                        .require(isOneSided(comparison), vekStatusCombinationNotImplemented)
                        .pointers(src.data, dst.data).size(roi).strides(src.stride, dst.stride).pointers(l, v))
    return check;
  // Reads through l and v, so it must stay below the check of these pointers.
  const auto levels = perChannel<Layout>(l), values = perChannel<Layout>(v);
  if (comparison == vekCompareGreater) mapImage<Layout>(ReplaceAbove(), roi, dst, src, levels, values);
  else mapImage<Layout>(ReplaceBelow(), roi, dst, src, levels, values);
  return vekStatusOk;
}

template <class Layout, class T>
VekStatus replaceOutside(Layout, Image<const T> src, Image<T> dst, VekImageSize roi, ConstantFor<Layout, T> lower,
                         ConstantFor<Layout, T> valueBelow, ConstantFor<Layout, T> upper,
                         ConstantFor<Layout, T> valueAbove) {
  const T *const l = pointerTo<T>(lower), *const below = pointerTo<T>(valueBelow);
  const T *const u = pointerTo<T>(upper), *const above = pointerTo<T>(valueAbove);
  if (Check check = Check()
                        .pointers(src.data, dst.data).size(roi).strides(src.stride, dst.stride)
                        .pointers(l, below, u, above)) return check;
  // As in replace, the limits may be read only once their pointers have been checked.
  const auto lowers = perChannel<Layout>(l), uppers = perChannel<Layout>(u);
  // Equal limits are allowed: with both at 100, only pixels of 100 keep their value. Only the
  // colours are compared, as a constant need not have a value for a fourth channel.
  for (int c = 0; c < Layout::colours; ++c)
    if (uppers.values[c] < lowers.values[c]) return vekStatusThresholdsReversed;
  // The constants go in the order of ReplaceOutside's parameters, each limit followed by its
  // value. They share one type, so a swap would still compile.
  mapImage<Layout>(ReplaceOutside(), roi, dst, src, lowers, perChannel<Layout>(below), uppers,
                   perChannel<Layout>(above));
  return vekStatusOk;
}

// With the comparison in the name.
template <VekComparison comparison>
constexpr auto limitBy = [](auto layout, auto... arguments) { return limit(layout, arguments..., comparison); };
// Both put the comparison behind the other arguments, where limit and replace expect it. Being
// objects, not function templates, they can be handed to a macro by name.
template <VekComparison comparison>
constexpr auto replaceBy = [](auto layout, auto... arguments) { return replace(layout, arguments..., comparison); };

// Needs no body, because CONSTANT names it only inside decltype, where it is never called.
template <class Layout, class T>
ConstantFor<Layout, T> constantOf(Layout, T);

// --- Otsu's method ----------------------------------------------------------------------------------------------

// The first value that parts the pixels, into those up to it and those above, with the largest variance between both.
uint8_t bestLevel(const uint32_t (&counts)[256]) {
  // The precision of a float, though the sums are doubles. It decides below when one side counts
  // as empty.
  constexpr double epsilon = std::numeric_limits<float>::epsilon();
  double total = 0, moment = 0;
  for (int i = 0; i < 256; ++i) {
    total += counts[i];
    // Each value stands for the middle of its step, so 10 weighs as 10.5. Moving all values alike
    // does not change the distance between two means.
    moment += counts[i] * (i + 0.5);
  }
  // At least one count must be nonzero, or the scale would be infinite.
  const double scale = 1 / total, mean = moment * scale;
  double shareBelow = 0, momentBelow = 0, largest = 0;
  uint8_t best = 0;
  for (int i = 0; i < 256; ++i) {
    const double share = scale * counts[i];
    shareBelow += share;
    const double shareAbove = 1 - shareBelow;
    // Nearly all pixels lie on one side here, and the division below would be by almost 0. If all
    // pixels have the same value, every level is skipped and the result is 0.
    if (std::min(shareBelow, shareAbove) < epsilon || std::max(shareBelow, shareAbove) > 1 - epsilon) continue;
    momentBelow += share * (i + 0.5);
    // Equals shareBelow * shareAbove * (mean below - mean above), without dividing for either
    // mean. With half the pixels at 10 and half at 20, level 10 gives 0.5 * 5.25 - (15.5 - 5.25) *
    // 0.5 = -2.5, and so a variance of 6.25 / 0.25 = 25.
    const double distance = shareAbove * momentBelow - (mean - momentBelow) * shareBelow;
    const double variance = distance * distance / (shareAbove * shareBelow);
    // Must stay a strict comparison to keep the first of equal levels: in that example 11 to 19
    // give 25 as well, and 10 remains.
    if (variance > largest) {
      largest = variance;
      best = (uint8_t)i;
    }
  }
  return best;
}

}  // namespace

}  // namespace vek

using namespace vek;

/* A constant's type without a comma in it, for lists of parameters. */
#define CONSTANT(type, layout) decltype(constantOf(layout(), Element##type()))

#define ONE_SIDED(type, layout)                                                                                       \
  VEK_ONE_IMAGE(Threshold_GTVal, type, layout, , replaceBy<vekCompareGreater>, (CONSTANT(type, layout), threshold),   \
                (CONSTANT(type, layout), value))                                                                      \
  VEK_ONE_IMAGE(Threshold_LTVal, type, layout, , replaceBy<vekCompareLess>, (CONSTANT(type, layout), threshold),      \
                (CONSTANT(type, layout), value))

#define ALL_BUT_C4(type, layout)                                                                                      \
  VEK_ONE_IMAGE(Threshold, type, layout, , limit, (CONSTANT(type, layout), threshold), (VekComparison, comparison))   \
  VEK_ONE_IMAGE(Threshold_GT, type, layout, , limitBy<vekCompareGreater>, (CONSTANT(type, layout), threshold))        \
  VEK_ONE_IMAGE(Threshold_LT, type, layout, , limitBy<vekCompareLess>, (CONSTANT(type, layout), threshold))           \
  VEK_ONE_IMAGE(Threshold_Val, type, layout, , replace, (CONSTANT(type, layout), threshold),                          \
                (CONSTANT(type, layout), value), (VekComparison, comparison))                                         \
  VEK_ONE_IMAGE(Threshold_LTValGTVal, type, layout, , replaceOutside, (CONSTANT(type, layout), thresholdLT),          \
                (CONSTANT(type, layout), valueLT), (CONSTANT(type, layout), thresholdGT),                             \
                (CONSTANT(type, layout), valueGT))

#define THRESHOLDS(type) VEK_LAYOUTS(ONE_SIDED, type) ALL_BUT_C4(type, C1) ALL_BUT_C4(type, C3) ALL_BUT_C4(type, AC4)
THRESHOLDS(8u)
THRESHOLDS(16u)
THRESHOLDS(16s)
THRESHOLDS(32f)

VEK_EXPORT vekiComputeThreshold_Otsu_8u_C1R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
                                            uint8_t* threshold) {
  // Stricter than the check of strides in the other functions: a row must fit into its stride,
  // which also rules out negative ones.
  if (Check check = Check().pointers(src, threshold).size(roi)
                        .require(srcStride >= roi.width, vekStatusInvalidStep)) return check;
  // One table per channel, here a single one. It starts unset, so countBytes has to write all 256
  // entries.
  uint32_t counts[1][256];
  countBytes<1>({src, srcStride}, roi, counts);
  *threshold = bestLevel(counts[0]);
  return vekStatusOk;
}
