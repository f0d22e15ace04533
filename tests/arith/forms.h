// What the tests of scaled integer arithmetic share.
#pragma once

#include "kit/forms.h"

namespace arith {

using namespace kit;

// INT32_MIN is included because it cannot be negated in 32 bits.
inline std::vector<int32_t> scaleFactors() {
  std::vector<int32_t> factors = {INT32_MIN, INT32_MIN + 1, -100, 100, INT32_MAX};
  for (int i = -34; i <= 35; ++i) factors.push_back(i);
  return factors;
}

// Every pair of 8-bit values, and pairs of 16-bit values near the limits, zero and halves.
template <class T, class F, class... More>
void expectPairs(F function, const Model<T>& model, More... more) {
  std::vector<T> values;
  std::mt19937 generator(1);
  for (int i = 0; sizeof(T) == 1 && i < 256; ++i) values.push_back((T)i);
  for (int i = 0; sizeof(T) == 2 && i < 50; ++i) values.push_back((T)generator());
  // The cast wraps on purpose: 65533 to 65539 become 65533 to 65535 and 0 to 3, or -3 to 3 if T is
  // signed.
  for (int centre : {0, 16, 181, 1000, 1 << 13, 1 << 14, 1 << 15, 46341, 1 << 16})
    for (int i = -3; sizeof(T) == 2 && i <= 3; ++i) values.push_back((T)(centre + i));

  const int n = (int)values.size(), stride = n * sizeof(T);
  std::vector<T> a, b, dst(n * n);
  for (T x : values)
    for (T y : values) a.push_back(x), b.push_back(y);
  VekStatus expected = vekStatusOk;
  std::vector<T> results;
  for (int i = 0; i < n * n; ++i) results.push_back(model(a[i], b[i], expected));
  // The operands change places: function(b, a) must give model(a, b).
  ASSERT_EQ(function(b.data(), stride, a.data(), stride, dst.data(), stride, {n, n}, more...), expected);
  for (int i = 0; i < n * n; ++i)
    ASSERT_EQ(+dst[i], +results[i]) << +a[i] << " and " << +b[i] << testing::PrintToString(std::tuple(more...));
}

// saturate(round(x * 2^-scaleShift)), halves to even.
template <class T>
T scaled(int64_t x, int32_t scaleShift) {
  // Widened before the negation, which would overflow for INT32_MIN. A factor of 2^20 already
  // takes any nonzero x past the limits of 8 and 16 bits, and a much larger one could overflow
  // int64_t.
  if (scaleShift < 0) x *= int64_t(1) << std::min(-(int64_t)scaleShift, int64_t(20));
  if (scaleShift > 0) {
    const int shift = std::min(scaleShift, 40);
    // The shift rounds down, so the rest is never negative. For x = -5 and shift 1, whole is -3
    // and twiceRest equals one; -3 is odd, so the result is -2, the even neighbour of -2.5.
    const int64_t whole = x >> shift, twiceRest = (x - (whole << shift)) * 2, one = int64_t(1) << shift;
    x = whole + (twiceRest > one || (twiceRest == one && whole % 2 != 0));
  }
  return (T)std::clamp<int64_t>(x, std::numeric_limits<T>::min(), std::numeric_limits<T>::max());
}

}  // namespace arith
