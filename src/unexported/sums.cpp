/*
 * Each row norm hands reduceRow what an element contributes, its magnitude or square, and how
 * contributions join, by the larger or by sum; macros write these out for float and double. Sums
 * of 16-bit squares run in a plain integer loop instead. The colour functions wrap pointer and
 * stride in an Image and leave checks and arithmetic to findSums and findMeans, with AC4 choosing
 * the layout.
 */
#include "unexported/sums.h"

#include <functional>

#include "frame/exports.h"
#include "frame/extremes.h"
#include "stats/statistics.h"
#include "unexported/row_norms.h"

namespace vek {

namespace {

// One row gives |a|, two give |a - b|: the number of rows passed to reduceRow selects the
// overload.
struct Magnitude {
  VEK_INLINE auto operator()(const auto& a) const { return magnitude(a); }
  VEK_INLINE auto operator()(const auto& a, const auto& b) const { return magnitude(a - b); }
};
struct Square {
  VEK_INLINE auto operator()(const auto& a) const { return a * a; }
  VEK_INLINE auto operator()(const auto& a, const auto& b) const { return (a - b) * (a - b); }
};

}  // namespace

// The lanes start at zero, which changes neither a sum nor the largest magnitude, so an empty row
// gives 0.
#define ROW_NORM(name, type, T, Join)                                                                                  \
  T norm##name##Row##type(const T* src, int32_t len) { return reduceRow<Join>(Magnitude(), len, src); }                \
  T normDiff##name##Row##type(const T* a, const T* b, int32_t len) { return reduceRow<Join>(Magnitude(), len, a, b); }
#define ROW_NORMS(type, T)                                                                                             \
  ROW_NORM(Inf, type, T, Larger)                                                                                       \
  ROW_NORM(L1, type, T, std::plus<>)                                                                                   \
  T sumSqrDiffRow##type(const T* a, const T* b, int32_t len) { return reduceRow<std::plus<>>(Square(), len, a, b); }
ROW_NORMS(32f, float)
ROW_NORMS(64f, double)
double sumSqrRow64f(const double* src, int32_t len) { return reduceRow<std::plus<>>(Square(), len, src); }

uint64_t sumSqrDiffRow16s(const int16_t* src1, const int16_t* src2, int32_t len) {
  uint64_t sum = 0;
  for (int32_t i = 0; i < len; ++i) {
    // Widened before squaring: -32768 and 32767 differ by 65535, whose square 4294836225 does not
    // fit a signed 32-bit integer. Even 2^31 - 1 such squares stay below 2^63, so the sum cannot
    // overflow.
    const int64_t difference = loadOne(src1 + i) - loadOne(src2 + i);
    sum += (uint64_t)(difference * difference);
  }
  return sum;
}

// The optional argument is a type and name in brackets, which joins the signature and is passed
// on; only the float functions have one.
#define OF_COLOURS(type, ...)                                                                                         \
  VekStatus sumImage##type##AC4(const Element##type* src, int32_t srcStride, int32_t width, int32_t height,           \
                                double* sum VEK_DECLARED(__VA_ARGS__)) {                                              \
    return findSums(AC4(), Image<const Element##type>{src, srcStride}, {width, height}, sum VEK_PASSED(__VA_ARGS__)); \
  }                                                                                                                   \
  VekStatus meanImage##type##AC4(const Element##type* src, int32_t srcStride, int32_t width, int32_t height,          \
                                 double* mean VEK_DECLARED(__VA_ARGS__)) {                                            \
    return findMeans(AC4(), Image<const Element##type>{src, srcStride}, {width, height},                              \
                     mean VEK_PASSED(__VA_ARGS__));                                                                   \
  }
OF_COLOURS(8u)
OF_COLOURS(16u)
OF_COLOURS(16s)
OF_COLOURS(32f, (VekAccuracyHint, hint))

}  // namespace vek
