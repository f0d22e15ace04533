// The dot product of each column of a list of rows with a weight for each row. The order of the additions is part of the
// results.
#include "arith/scale_vec.h"
#include "frame/exports.h"
#include "frame/rows.h"
#include "vek/dotprod.h"

namespace vek {

namespace {

// Rows go in threes: the sum of a group is added to that of the groups before it.
template <class T>
void dotProdCol(const T* const* rows, const T* weights, int32_t rowCount, T* dst, int32_t len) {
  int32_t i = 0;
  if (rowCount < 3) {
    scaleVec(rows[0], weights[0], dst, len);
    i = 1;
  }
  for (; i + 3 <= rowCount; i += 3) {
    const T a = weights[i], b = weights[i + 1], c = weights[i + 2];
    const auto group = [=](const auto& x, const auto& y, const auto& z) { return (x * a + y * b) + z * c; };
    const RowSource<T> x{rows[i]}, y{rows[i + 1]}, z{rows[i + 2]};
    if (i == 0) mapRow<C1, 4>(group, dst, (size_t)len, x, y, z);
    else
      mapRow<C1, 4>([=](const auto& sum, const auto&... row) { return sum + group(row...); }, dst, (size_t)len,
                    RowSource<T>{dst}, x, y, z);
  }
  for (; i < rowCount; ++i) addProductVec(rows[i], weights[i], dst, len);
}

template <class T>
VekStatus dotProdColumns(const T* const* srcRows, const T* srcVec, int32_t rowCount, T* dst, int32_t len) {
  if (Check check = Check().pointers(srcRows, srcVec, dst).size(VekImageSize{len, rowCount}).planes(srcRows, rowCount))
    return check;
  dotProdCol(srcRows, srcVec, rowCount, dst, len);
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

VEK_EXPORT vekiDotProdCol_32f_L2(const float* const* srcRows, const float* srcVec, int32_t rowCount, float* dst,
                                 int32_t len) {
  return dotProdColumns(srcRows, srcVec, rowCount, dst, len);
}
VEK_EXPORT vekiDotProdCol_64f_L2(const double* const* srcRows, const double* srcVec, int32_t rowCount, double* dst,
                                 int32_t len) {
  return dotProdColumns(srcRows, srcVec, rowCount, dst, len);
}
