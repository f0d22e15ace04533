// Direct sums of products of integers under windows.
#pragma once

#include "correlation/overlay.h"

namespace vek {

// Rows of windows side by side are summed together. Not more than these, in whole pixels, since they share the nearest
// cache with what they are made from.
template <class Sum>
struct SumsOfProducts {
  static constexpr int32_t elements = 432, rows = 8;
  alignas(16) Sum row[rows][elements];
};

// sums.row[i][j] = element j of row i of the windows whose first one has its top left pixel at (x, y), which may lie
// outside the image. Columns are taken in pairs, and a pair's two products are added exactly, then one such sum after
// the other, of each row from the top:
//   8u to int32_t   exact for windows of up to largestWindow8u pixels
//   8u to double    exact
//   16s to float    each rounded
//   16s to double   exact for windows of up to 8 million pixels
template <class T, class Sum>
void sumProducts(const Overlay<T>& overlay, int32_t x, int32_t y, VekImageSize count, SumsOfProducts<Sum>& sums);

inline constexpr int32_t largestWindow8u = INT32_MAX / (255 * 255);

// The same for images of one channel with windows that lie within them, in another order: each row has four partial
// sums, which take pairs in turn.
void sumInQuarters(const Overlay<int16_t>& overlay, int32_t x, int32_t y, VekImageSize count,
                   SumsOfProducts<float>& sums);

}  // namespace vek
