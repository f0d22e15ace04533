/*
 * Float dot product and sum of squares, gathered in lanes and joined in a fixed order, so that the
 * same row rounds alike.
 */
#include "unexported/row_norms.h"

#include <functional>

namespace vek {

// Sixteen lanes; short rows and what is left of long ones go in pairs.
float dotProdRow32f(const float* src1, const float* src2, int32_t len) {
  Lanes<float, 16> lanes = {};
  int32_t i = 0;
  for (; i + 16 <= len; i += 16) lanes += load<16>(src1 + i) * load<16>(src2 + i);
  float x[16];
  store(x, lanes);
  const auto product = [=](int32_t i) { return loadOne(src1 + i) * loadOne(src2 + i); };
  for (; i + 2 <= len; i += 2) x[0] += product(i), x[1] += product(i + 1);
  // Without a whole block only two lanes are filled. Products p0, p1, p2 of three elements give
  // (p1 + p2) + p0.
  if (len < 16) return (len % 2 != 0 ? x[1] + product(i) : x[1]) + x[0];
  if (len % 2 != 0) x[0] += product(i);
  const auto quarter = [&](int lane) { return (x[lane] + x[lane + 4]) + (x[lane + 8] + x[lane + 12]); };
  return (quarter(0) + quarter(2)) + (quarter(1) + quarter(3));
}

float sumSqrRow32f(const float* src, int32_t len) {
  return reduceRow<std::plus<>>([](const auto& a) { return a * a; }, len, src);
}

}  // namespace vek
