#include "arith/scale_vec.h"

#include "frame/checks.h"
#include "frame/rows.h"

namespace vek {

namespace {

template <class T>
VekStatus scaleVec(const T* src, T value, T* dst, int32_t len) {
  if (Check check = Check().pointers(src, dst).size(VekImageSize{len, 1})) return check;
  if (value == 0) zeroBytes(dst, len * sizeof(T));
  else if (value != 1)
    mapRow<C1, 16 / sizeof(T)>([](const auto& x, const auto& factor) { return x * factor; }, dst, (size_t)len,
                               RowSource<T>{src}, perChannel<C1>(&value).row(0));
  else if (src != dst) copyBytes(src, dst, len * sizeof(T));
  return vekStatusOk;
}

}  // namespace

VekStatus scaleVec32f(const float* src, float value, float* dst, int32_t len) { return scaleVec(src, value, dst, len); }
VekStatus scaleVec64f(const double* src, double value, double* dst, int32_t len) {
  return scaleVec(src, value, dst, len);
}

}  // namespace vek
