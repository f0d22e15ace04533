// The Lanczos kernel as a table.
#pragma once

#include <array>

namespace vek {

// sin(pi x) / (pi x) for x = i / n: exactly 0 at whole numbers.
constexpr double sinc(int i, int n) {
  constexpr double pi = 3.14159265358979323846;
  if (i == 0) return 1;
  const int whole = (i + n / 2) / n;
  const double x = pi * (i - whole * n) / n;  // from -pi/2 to pi/2
  double term = x, sum = x;
  for (int k = 2; k < 24; k += 2) sum += term *= -x * x / (k * (k + 1));
  return (whole % 2 ? -sum : sum) / (pi * i / n);
}

// `Steps` samples for each unit of distance.
template <int Lobes, int Steps>
inline constexpr auto lanczosTable = [] {
  std::array<float, Lobes * Steps + 1> table{};
  for (int i = 0; i <= Lobes * Steps; ++i) table[i] = (float)(sinc(i, Steps) * sinc(i, Lobes * Steps));
  return table;
}();

}  // namespace vek
