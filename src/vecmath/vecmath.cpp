/*
 * Forwards each array function to mapVec with its own operation as the template argument, so that
 * pointers, count and returned status pass through unchanged.
 */
#include "vecmath/vecmath.h"

#include "vecmath/arctangent.h"
#include "vecmath/cosine64f.h"
#include "vecmath/map_vec.h"
#include "vecmath/sine32f.h"

namespace vek {

int32_t sinVec32f(const float* src, float* dst, int32_t n) { return mapVec<Sine>(src, dst, n); }
int32_t cosVec64f(const double* src, double* dst, int32_t n) { return mapVec<Cosine64f>(src, dst, n); }
int32_t atan2Vec32f(const float* src1, const float* src2, float* dst, int32_t n) {
  return mapVec<Arctangent>(src1, src2, dst, n);
}

}  // namespace vek
