/*
 * Adds up each channel of an image, and divides the sums by the number of pixels for the means.
 * findSums has exact totals for integers and three ways for floats: doubles throughout if high
 * accuracy is asked for, otherwise single precision within a row, through addRow for one channel
 * and scanImage for more. findMeans builds on findSums and passes on its failures before it writes
 * a mean.
 */
#include "stats/statistics.h"

#include "frame/exports.h"
#include "frame/rows.h"
#include "stats/sums.h"

namespace vek {

namespace {

// Signed values are summed from the lowest one up.
template <class T, int Channels>
struct IntegerSums : Sums<UnsignedOf<T>, Channels> {
  static constexpr int N = lanesAtOnce<T, Channels>;
  static constexpr int64_t lowest = std::numeric_limits<T>::min();

  VEK_INLINE void operator()(auto phase, int valid, const auto& x) {
    // Flipping the top bit adds 32768 to a signed 16-bit element: -32768 becomes 0 and -1 becomes
    // 32767. Unsigned elements have a lowest value of 0 and stay as they are.
    const auto above = bitsAs<UnsignedOf<T>>(x) ^ (UnsignedOf<T>)lowest;
    // Lanes are masked after the shift; masked before it, each unused one would add 32768.
    this->add(phase(), inFirstLanes(valid, above));
  }
};

template <class Layout>
void sumAccurately(Image<const float> src, VekImageSize roi, double* sum) {
  constexpr bool byColumns = Layout::channels == 1;
  double sums[byColumns ? 2 : Layout::colours] = {};
  for (ptrdiff_t y = 0; y < roi.height; ++y) {
    const auto value = [row = src.row(y)](size_t i) { return (double)loadOne(row + i); };
    if constexpr (byColumns) addColumns(sums, roi.width, value);
    else addInEights<Layout::channels>(sums, roi.width, value);
  }
  if constexpr (byColumns) sum[0] = sums[1] + sums[0];
  else std::copy_n(sums, Layout::colours, sum);
}

}  // namespace

template <class Layout, class T>
VekStatus findSums(Layout, Image<const T> src, VekImageSize roi, double* sum, VekAccuracyHint hint) {
  if (Check check = Check().pointers(src.data, sum).size(roi)) return check;
  if constexpr (!std::is_same_v<T, float>) {
    IntegerSums<T, Layout::channels> sums;
    scanImage<Layout, sums.N>(sums, roi, src);
    // Takes back the shift of each pixel, in 64 bits. Four pixels of -1 were summed as 4 * 32767 =
    // 131068; the offset of -131072 leaves -4.
    const int64_t offset = sums.lowest * roi.width * roi.height;
    for (int c = 0; c < Layout::colours; ++c) sum[c] = (double)((int64_t)sums[c] + offset);
  } else if (hint == vekAccuracyHigh) {
    sumAccurately<Layout>(src, roi, sum);
  } else if constexpr (Layout::channels == 1) {
    double total = 0;
    for (ptrdiff_t y = 0; y < roi.height; ++y) total = addRow(total, src.row(y), roi.width);
    *sum = total;
  } else {
    SumsOfFloats<Layout::channels> sums;
    // Each row is a scan of its own, so that single precision doesn't run on from one row into the
    // next.
    for (ptrdiff_t y = 0; y < roi.height; ++y) scanImage<Layout, sums.N, true>(sums, {roi.width, 1}, src.from(0, y));
    std::copy_n(sums.totals, Layout::colours, sum);
  }
  return vekStatusOk;
}

template <class Layout, class T>
VekStatus findMeans(Layout layout, Image<const T> src, VekImageSize roi, double* mean, VekAccuracyHint hint) {
  // findSums gets the local array and can't check this pointer; it checks the rest.
  if (Check check = Check().pointers(mean)) return check;
  double sums[Layout::colours];
  if (Check check = findSums(layout, src, roi, sums, hint)) return check;
  // Converted before multiplying, as the area may exceed an int32_t.
  const double count = (double)roi.width * roi.height;
  // The quotient and the product differ in the last bit.
  for (int c = 0; c < Layout::colours; ++c) mean[c] = Layout::channels == 1 ? sums[c] / count : sums[c] * (1 / count);
  return vekStatusOk;
}

#define INSTANCES(type, layout)                                                                                   \
  template VekStatus findSums(layout, Image<const Element##type>, VekImageSize, double*, VekAccuracyHint);        \
  template VekStatus findMeans(layout, Image<const Element##type>, VekImageSize, double*, VekAccuracyHint);
VEK_LAYOUTS(INSTANCES, 8u)
VEK_LAYOUTS(INSTANCES, 16u)
VEK_LAYOUTS(INSTANCES, 16s)
VEK_LAYOUTS(INSTANCES, 32f)

}  // namespace vek

using namespace vek;

#define SUM_AND_MEAN(type, layout, ...)                                                               \
  VEK_IN_IMAGE(vekiSum_##type##_##layout##R, const Element##type, layout, findSums, (double*, sum)    \
               __VA_OPT__(,) __VA_ARGS__)                                                             \
  VEK_IN_IMAGE(vekiMean_##type##_##layout##R, const Element##type, layout, findMeans, (double*, mean) \
               __VA_OPT__(,) __VA_ARGS__)
VEK_OPAQUE_LAYOUTS(SUM_AND_MEAN, 8u)
VEK_OPAQUE_LAYOUTS(SUM_AND_MEAN, 16u)
VEK_OPAQUE_LAYOUTS(SUM_AND_MEAN, 16s)
SUM_AND_MEAN(32f, C1, (VekAccuracyHint, hint))
SUM_AND_MEAN(32f, C3, (VekAccuracyHint, hint))
SUM_AND_MEAN(32f, C4, (VekAccuracyHint, hint))
