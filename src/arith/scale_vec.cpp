/*
 * Multiplies float or double arrays by one number, either into `dst` or onto what it holds, once
 * the arguments have passed their checks.
 */
#include "arith/scale_vec.h"

#include "frame/checks.h"
#include "frame/rows.h"

namespace vek {

template <class T>
VekStatus scaleVec(const T* src, T value, T* dst, int32_t len) {
  if (Check check = Check().pointers(src, dst).size(VekImageSize{len, 1})) return check;
  // -0.0 takes this branch too and gives +0.0. A NaN equals neither 0 nor 1, so it is multiplied.
  if (value == 0) zeroBytes(dst, len * sizeof(T));
  else if (value != 1)
    mapRow<C1, 4>([](const auto& x, const auto& factor) { return x * factor; }, dst, (size_t)len, RowSource<T>{src},
                  perChannel<C1>(&value).row(0));
  else if (src != dst) copyBytes(src, dst, len * sizeof(T));
  return vekStatusOk;
}

template <class T>
VekStatus addProductVec(const T* src, T value, T* dst, int32_t len) {
  if (Check check = Check().pointers(src, dst).size(VekImageSize{len, 1})) return check;
  mapRow<C1, 4>([](const auto& sum, const auto& x, const auto& factor) { return sum + x * factor; }, dst, (size_t)len,
                RowSource<T>{dst}, RowSource<T>{src}, perChannel<C1>(&value).row(0));
  return vekStatusOk;
}

// The templates are defined in a source file, so others can link only to the types instantiated
// here.
template VekStatus scaleVec(const float*, float, float*, int32_t);
template VekStatus scaleVec(const double*, double, double*, int32_t);
template VekStatus addProductVec(const float*, float, float*, int32_t);
template VekStatus addProductVec(const double*, double, double*, int32_t);

}  // namespace vek
