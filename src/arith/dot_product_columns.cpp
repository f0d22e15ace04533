// The dot product of each column of a list of rows with a weight for each row. The order of the additions is part of
// the results.
#include "arith/scale_vec.h"
#include "frame/exports.h"
#include "frame/rows.h"
#include "vek/dotprod.h"

namespace vek {

namespace {

// For the `count` columns from `first` on. Rows go in threes: the sum of a group is added to that of the groups before
// it.
template <class T>
void sumColumns(const T* const* rows, const T* weights, int32_t rowCount, size_t first, int32_t count, T* sums) {
  const auto row = [=](int32_t i) { return RowSource<T>{rows[i] + first}; };
  const auto weight = [=](int32_t i) { return loadOne(weights + i); };
  int32_t i = 0;
  if (rowCount < 3) {
    scaleVec(row(0).data, weight(0), sums, count);
    i = 1;
  }
  for (; i + 3 <= rowCount; i += 3) {
    const T a = weight(i), b = weight(i + 1), c = weight(i + 2);
    const auto group = [=](const auto& x, const auto& y, const auto& z) { return (x * a + y * b) + z * c; };
    if (i == 0) mapRow<C1, 4>(group, sums, (size_t)count, row(0), row(1), row(2));
    else
      mapRow<C1, 4>([=](const auto& sum, const auto&... x) { return sum + group(x...); }, sums, (size_t)count,
                    RowSource<T>{sums}, row(i), row(i + 1), row(i + 2));
  }
  for (; i < rowCount; ++i) addProductVec(row(i).data, weight(i), sums, count);
}

// Where the destination is one of the rows, sums lie beside it until they are complete.
template <class T>
void dotProdCol(const T* const* rows, const T* weights, int32_t rowCount, T* dst, int32_t len) {
  if (std::find(rows, rows + rowCount, dst) == rows + rowCount) {
    sumColumns(rows, weights, rowCount, 0, len, dst);
    return;
  }
  constexpr size_t room = 1024;
  alignas(16) T sums[room];
  for (size_t i = 0; i < (size_t)len; i += room) {
    const size_t count = std::min(room, (size_t)len - i);
    sumColumns(rows, weights, rowCount, i, (int32_t)count, sums);
    copyBytes(sums, dst + i, count * sizeof(T));
  }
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
