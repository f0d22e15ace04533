// The weights of the source pixels around a sample: `fraction` is how far it lies behind the pixel before it, which has
// the weight [taps / 2 - 1].
#pragma once

#include <array>

namespace vek {

// A cubic kernel at a distance of 0 or more: one polynomial below 1, and another from there to 2.
struct CubicKernel {
  double (*inner)(double distance), (*outer)(double distance);

  constexpr double operator()(double distance) const {
    return distance >= 2 ? 0 : distance < 1 ? inner(distance) : outer(distance);
  }
};

// That of the polynomial through the four pixels.
inline constexpr CubicKernel lagrangeKernel = {
    [](double a) { return (0.5 * a * a - a - 0.5) * a + 1; },
    [](double a) { return (1 - a) * (a - 2) * (a - 3) * (1.0 / 6); }};  // exactly 0 at whole distances

// Three members of the two-parameter family, whose last bit may differ from what the general formula gives.
inline constexpr CubicKernel bSplineKernel = {  // B = 1, C = 0
    [](double a) { return (0.5 * a * a - a) * a + 2.0 / 3; },
    [](double a) { return (-1.0 / 6 * a * a + a) * a + (4.0 / 3 - a - a); }};
inline constexpr CubicKernel catmullRomKernel = {  // B = 0, C = 1/2
    [](double a) { return (1.5 * a - 2.5) * a * a + 1; },
    [](double a) { return ((-0.5 * a + 2.5) * a - 4) * a + 2; }};
inline constexpr CubicKernel b05c03Kernel = {  // B = 1/2, C = 3/10
    [](double a) { return (0.95 * a - 1.7) * a * a + 5.0 / 6; },
    [](double a) { return ((-0.38333333333333336 * a + 2) * a - 3.4) * a + 1.8666666666666667; }};

// The two-parameter family of Mitchell and Netravali, and its three members.
std::array<float, 4> cubicWeightsBC(float fraction, float b, float c);
std::array<float, 4> cubicWeightsCatmullRom(float fraction);
std::array<float, 4> cubicWeightsBSpline(float fraction);
std::array<float, 4> cubicWeightsB05C03(float fraction);

// The kernels themselves, at a distance of 0 or more.
float cubicKernelBC(float distance, float b, float c);
float lanczosKernel(float distance, int lobes);

// By the member's own formula where it has one.
inline std::array<float, 4> cubicWeights(float fraction, float b, float c) {
  if (b == 0 && c == 0.5f) return cubicWeightsCatmullRom(fraction);
  if (b == 1 && c == 0) return cubicWeightsBSpline(fraction);
  if (b == 0.5f && c == 0.3f) return cubicWeightsB05C03(fraction);
  return cubicWeightsBC(fraction, b, c);
}

// The cubic polynomial through the four pixels.
std::array<float, 4> cubicWeightsLagrange(float fraction);

std::array<float, 4> lanczosWeights2Lobe(float fraction);
std::array<float, 6> lanczosWeights3Lobe(float fraction);
// The same with the sum of the weights taken in another order.
std::array<float, 6> lanczosWeights3LobeMiddleLast(float fraction);

}  // namespace vek
