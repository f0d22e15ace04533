/*
 * Counts, separately for each colour channel, the elements that lie between a lower and an upper
 * bound, both included. countInRange checks the arguments and has scanImage feed the rows to
 * CountInRange, which counts in narrow lanes and moves them to its totals in empty. That has to
 * happen before a lane can overflow, and once more before the totals are read.
 */
#include "frame/exports.h"
#include "frame/rows.h"
#include "vek/compare.h"

namespace vek {

namespace {

// How many elements of each channel lie in its range.
template <class T, int Channels>
struct CountInRange {
  static constexpr int N = 16 / sizeof(T);
  // Every lane counts its own passes. Those of bytes are full after 255 blocks.
  static constexpr size_t room = sizeof(T) == 1 ? 255 : INT32_MAX;

  // Sixteen bytes are no whole number of three-channel pixels: successive blocks start at channels
  // 0, 1 and 2, so each phase keeps its own lanes.
  Mask<T, N> passed[phasesOf<Channels>] = {};
  int32_t total[Channels] = {};

  VEK_INLINE void operator()(auto phase, int valid, const Lanes<T, N>& x, const Lanes<T, N>& lower,
                             const Lanes<T, N>& upper) {
    // A NaN gets past the first test but fails the second, so it is not counted.
    auto passes = ~(x < lower) & (x <= upper);
    if (valid < N) passes &= maskOfFirst<T, N>(valid);
    // A lane that passes is all ones, which is -1, so subtracting it adds one.
    passed[phase()] -= passes;
  }

  void empty() {
    // The lanes are signed: without the cast, a byte count of 200 would be added as -56.
    forEachLane<Channels>(passed, [this](int c, auto count) { total[c] += (UnsignedOf<T>)count; });
    for (auto& lanes : passed) lanes = Mask<T, N>{};
  }
};

template <class Layout, class T>
VekStatus countInRange(Image<const T> src, VekImageSize roi, int32_t* counts, const T* lower, const T* upper) {
  if (Check check = Check().pointers(src.data, counts, lower, upper).strides(src.stride).size(roi)) return check;
  const auto low = perChannel<Layout>(lower), high = perChannel<Layout>(upper);
  // Equal bounds are allowed and count a single value. The counts are still untouched when this
  // returns.
  for (int c = 0; c < Layout::colours; ++c)
    if (low.values[c] > high.values[c]) return vekStatusLowerAboveUpper;

  CountInRange<T, Layout::channels> count;
  scanImage<Layout, count.N>(count, roi, src, low, high);
  std::copy_n(count.total, Layout::colours, counts);
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define COUNT_IN_RANGE(type, layout)                                                                              \
  VEK_EXPORT vekiCountInRange_##type##_##layout##R(const Element##type* src, int32_t srcStride, VekImageSize roi, \
                                                   int32_t* counts, ConstantFor<layout, Element##type> lower,     \
                                                   ConstantFor<layout, Element##type> upper) {                    \
    return countInRange<layout, Element##type>({src, srcStride}, roi, counts, pointerTo<Element##type>(lower),    \
                                               pointerTo<Element##type>(upper));                                  \
  }
#define COUNT_IN_RANGE_ALL(type) COUNT_IN_RANGE(type, C1) COUNT_IN_RANGE(type, C3) COUNT_IN_RANGE(type, AC4)
COUNT_IN_RANGE_ALL(8u)
COUNT_IN_RANGE_ALL(32f)
