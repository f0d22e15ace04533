#include "vecmath/vecmath.h"

#include "vecmath/arctangent.h"
#include "vecmath/cosine64f.h"
#include "vecmath/exponential.h"
#include "vecmath/logarithm.h"
#include "vecmath/map_vec.h"
#include "vecmath/sine32f.h"

namespace vek {

namespace {

template <template <Variant> class Fn, class Kernel>
constexpr VecMathEntry<Kernel> entry(float standardCost, float accurateCost, float fastCost) {
  return {mapVec<Fn<Variant::standard>>, mapVec<Fn<Variant::accurate>>, mapVec<Fn<Variant::fast>>,
          standardCost, accurateCost, fastCost};
}

}  // namespace

constexpr VecMathTable vecMathTable = {
    entry<Sine, VecMathKernel<float>>(6.34f, 10.95f, 5.40f),
    entry<Arctangent, VecMathKernel2>(12.06f, 28.89f, 11.14f),
    entry<Exponential, VecMathKernel<float>>(5.92f, 6.42f, 4.55f),
    entry<Cosine64f, VecMathKernel<double>>(15.90f, 23.07f, 12.15f),
    entry<Logarithm, VecMathKernel<float>>(6.97f, 9.17f, 4.59f),
    entry<Cosine, VecMathKernel<float>>(7.19f, 11.56f, 6.09f),
};

int32_t sinVec32f(const float* src, float* dst, int32_t n) { return vecMathTable.sin32f.standard(src, dst, n); }
int32_t expVec32f(const float* src, float* dst, int32_t n) { return vecMathTable.exp32f.standard(src, dst, n); }
int32_t lnVec32f(const float* src, float* dst, int32_t n) { return vecMathTable.ln32f.standard(src, dst, n); }
int32_t cosVec64f(const double* src, double* dst, int32_t n) { return vecMathTable.cos64f.standard(src, dst, n); }
int32_t sinVec32fAccurate(const float* src, float* dst, int32_t n) { return vecMathTable.sin32f.accurate(src, dst, n); }
int32_t cosVec32fAccurate(const float* src, float* dst, int32_t n) { return vecMathTable.cos32f.accurate(src, dst, n); }
int32_t atan2Vec32f(const float* src1, const float* src2, float* dst, int32_t n) {
  return vecMathTable.atan2of32f.standard(src1, src2, dst, n);
}

}  // namespace vek
