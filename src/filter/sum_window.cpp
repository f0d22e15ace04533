// Sums of neighbouring pixels, along columns and rows: whole numbers that are rounded once.
#include <algorithm>

#include "frame/exports.h"
#include "frame/rows.h"
#include "vek/windowsum.h"

namespace vek {

namespace {

// A window of `size` rows or pixels, where `anchor` counts from 0: with size 3 and anchor 1, the
// result at y sums y - 1 to y + 1.
struct Mask {
  int32_t size, anchor;
};

// Columns in strips, whose sums stay in the cache while they go down the image.
template <class Sum, class T>
void sumColumns(Image<const T> src, Image<float> dst, size_t length, int32_t height, Mask mask) {
  constexpr size_t strip = 1024;
  constexpr int N = 16;
  const auto toSum = [](const auto& x) {
    // Whole numbers below 2^53 are exact in a double, so adding a row and later subtracting it
    // leaves no error behind in the sum.
    if constexpr (std::is_same_v<Sum, double>) return toDouble(bitsAs<int32_t>(widen32(x)));
    else return bitsAs<int32_t>(widen32(x));
  };
  alignas(16) Sum sums[strip];
  for (size_t first = 0; first < length; first += strip) {
    const size_t n = std::min(strip, length - first);
    // row(0) is the top row under the mask of the first result. The source must be readable
    // `anchor` rows above the image and size - 1 - anchor rows below it.
    const auto row = [&](ptrdiff_t y) { return RowSource<T>{src.row(y - mask.anchor) + first}; };
    const RowSource<Sum> now = {sums};
    std::fill_n(sums, n, Sum(0));
    for (ptrdiff_t y = 0; y < mask.size; ++y)
      mapRow<C1, N>([=](const auto& sum, const auto& x) { return sum + toSum(x); }, sums, n, now, row(y));
    for (ptrdiff_t y = 0; y < height; ++y) {
      // The sums already hold the window of row 0. With size 3 and anchor 1, y = 1 adds source row
      // 2 and drops source row -1.
      if (y > 0)
        mapRow<C1, N>([=](const auto& sum, const auto& entering, const auto& leaving) {
          // The difference comes first: a full sum of 32768 * 65535 = 2147450880 plus another
          // 65535 would pass INT32_MAX, while the sum after both changes fits.
          return sum + (toSum(entering) - toSum(leaving));
        }, sums, n, now, row(y - 1 + mask.size), row(y - 1));
      mapRow<C1, N>(ToFloat(), dst.row(y) + first, n, now);
    }
  }
}

// Keeps one running sum per channel. The width must be at least 1, as the first pixel is written
// without a test; sumWindow returns before this for empty images.
template <class Sum, int channels, class T>
void sumRow(const T* src, float* dst, int32_t width, Mask mask) {
  const auto at = [src](ptrdiff_t i) { return (int32_t)loadOne(src + i); };
  const ptrdiff_t first = -(ptrdiff_t)mask.anchor * channels, size = (ptrdiff_t)mask.size * channels;
  const auto put = [dst](ptrdiff_t i, Sum sum) { storeOne(dst + i, (float)sum); };
  Sum sums[channels] = {};
  for (ptrdiff_t i = first; i < first + size; i += channels)
    for (int c = 0; c < channels; ++c) sums[c] += at(i + c);
  for (int c = 0; c < channels; ++c) put(c, sums[c]);
  for (ptrdiff_t i = channels; i < (ptrdiff_t)width * channels; i += channels)
    for (int c = 0; c < channels; ++c) {
      // With 3 channels, size 3 and anchor 1, pixel 1 (i = 3) drops the element at -3 and adds the
      // one at 6, which leaves pixels 0 to 2.
      const ptrdiff_t leaving = first + i - channels + c;
      put(i + c, sums[c] += at(leaving + size) - at(leaving));
    }
}

// So many elements of 16 bits have a sum of 32 bits; that of more is a whole double.
constexpr int32_t mostIn32Bits = 32768;

template <bool alongColumns, class Layout, class T>
VekStatus sumWindow(Layout, Image<const T> src, Image<float> dst, VekImageSize roi, int32_t size, int32_t anchor) {
  const Mask mask = {size, anchor};
  // Some forms test the size first, some after the pointers; the others pass over empty images.
  constexpr bool sizeFirst = alongColumns && sizeof(T) == 2 && Layout::channels == 3;
  constexpr bool refusesEmpty = !alongColumns && std::is_same_v<T, uint16_t>;
  Check check;
  if (sizeFirst) check.size(roi);
  check.pointers(src.data, dst.data);
  if (refusesEmpty) check.size(roi);
  check.require(mask.size >= 1, vekStatusInvalidMask)
      .require(mask.anchor >= 0 && mask.anchor < mask.size, vekStatusAnchorOutsideMask);
  // An empty image that no check has refused gives vekStatusOk and writes nothing, but a bad mask
  // is still reported.
  if (check || roi.width < 1 || roi.height < 1) return check;

  constexpr int channels = Layout::channels;
  if constexpr (alongColumns) {
    const size_t length = (size_t)roi.width * channels;
    if (mask.size <= mostIn32Bits) sumColumns<int32_t>(src, dst, length, roi.height, mask);
    else sumColumns<double>(src, dst, length, roi.height, mask);
  } else {
    for (ptrdiff_t y = 0; y < roi.height; ++y) {
      if (mask.size <= mostIn32Bits) sumRow<int32_t, channels>(src.row(y), dst.row(y), roi.width, mask);
      else sumRow<int64_t, channels>(src.row(y), dst.row(y), roi.width, mask);
    }
  }
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

// `direction` only goes into the exported name; `alongColumns` chooses the path in sumWindow, so
// the two must agree.
#define SUM_WINDOW(direction, alongColumns, type, layout)                                                             \
  VEK_IMAGE_TO_IMAGE(vekiSumWindow##direction##_##type##32f_##layout##R, Element##type, float, layout,                \
                     sumWindow<alongColumns>, (int32_t, maskSize), (int32_t, anchor))
#define COLUMNS(type, layout) SUM_WINDOW(Column, true, type, layout)
#define ROWS(type, layout) SUM_WINDOW(Row, false, type, layout)
VEK_OPAQUE_LAYOUTS(COLUMNS, 8u)
VEK_OPAQUE_LAYOUTS(COLUMNS, 16u)
VEK_OPAQUE_LAYOUTS(COLUMNS, 16s)
VEK_OPAQUE_LAYOUTS(ROWS, 8u)
VEK_OPAQUE_LAYOUTS(ROWS, 16u)
VEK_OPAQUE_LAYOUTS(ROWS, 16s)
