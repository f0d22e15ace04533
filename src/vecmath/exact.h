// Elementary functions for tables that the compiler computes: 113 bits, so that a table's entries are rounded once.
#pragma once

#include <bit>
#include <cstdint>

namespace vek::exact {

using Real = __float128;

inline constexpr Real ln2 = 0.693147180559945309417232121458176568075500134360Q;
inline constexpr Real pi = 3.14159265358979323846264338327950288419716939937511Q;

// term + term * factor / ((k + 1) ... (k + step)) + ..., the Taylor series of the three functions.
constexpr Real series(Real term, Real factor, int k, int step) {
  Real sum = 0;
  while (sum + term != sum) {
    sum += term;
    term *= factor;
    for (int i = 0; i < step; ++i) term /= ++k;
  }
  return sum;
}
constexpr Real exp(Real x) { return series(1, x, 0, 1); }

// The sine of j / n turns, for n a multiple of 8.
constexpr Real sinOfTurns(int j, int n) {
  if (j >= n) return sinOfTurns(j - n, n);
  if (2 * j > n) return -sinOfTurns(j - n / 2, n);
  if (4 * j > n) return sinOfTurns(n / 2 - j, n);
  const Real x = 2 * pi * (8 * j > n ? n / 4 - j : j) / n;
  return 8 * j > n ? series(1, -x * x, 0, 2) : series(x, -x * x, 1, 2);
}

// x with what a float does not hold cut off.
constexpr float truncate(Real x) {
  const float nearest = (float)x;
  const bool beyond = x < 0 ? nearest < x : nearest > x;
  return beyond ? std::bit_cast<float>(std::bit_cast<uint32_t>(nearest) - 1) : nearest;
}

}  // namespace vek::exact
