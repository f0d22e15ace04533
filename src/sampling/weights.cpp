/*
 * Turns the fraction of a sample position into the weights of the four or six pixels around it.
 * The cubic functions evaluate a polynomial at each pixel's distance and return the values as they
 * are, while the Lanczos ones interpolate in a table and divide by the sum. The kernel functions
 * give one value by formula, and no state is kept between calls.
 */
#include "sampling/weights.h"

#include <cmath>

#include "frame/c_math.h"
#include "sampling/lanczos_table.h"

namespace vek {

namespace {

// For a fraction of 0.25 the distances are 1.25, 0.25, 0.75 and 1.75.
template <class Kernel>
std::array<float, 4> cubic(float fraction, Kernel kernel) {
  std::array<float, 4> weights;
  const float first = -1 - fraction;
  for (int k = 0; k < 4; ++k) weights[k] = kernel(std::fabs(first + (float)k));
  return weights;
}

template <const CubicKernel& kernel>
std::array<float, 4> cubic(float fraction) {
  return cubic(fraction, [](float distance) { return (float)kernel(distance); });
}

}  // namespace

// Computed in double and rounded once, at the end. A distance of 1 takes the outer polynomial: b =
// 1, c = 0 give -1/6 + 1 - 2 + 4/3 = 1/6.
float cubicKernelBC(float distance, float b, float c) {
  const double B = b, C = c, a = distance;
  if (a >= 2) return 0;
  if (a < 1) return (float)(((2 - 1.5 * B - C) * a + (-3 + 2 * B + C)) * a * a + (1 - B * (1.0 / 3)));
  return (float)((((-B * (1.0 / 6) - C) * a + (B + 5 * C)) * a - (2 * B + 8 * C)) * a + (B * (4.0 / 3) + 4 * C));
}

std::array<float, 4> cubicWeightsBC(float fraction, float b, float c) {
  return cubic(fraction, [=](float distance) { return cubicKernelBC(distance, b, c); });
}

std::array<float, 4> cubicWeightsCatmullRom(float fraction) { return cubic<catmullRomKernel>(fraction); }
std::array<float, 4> cubicWeightsBSpline(float fraction) { return cubic<bSplineKernel>(fraction); }
std::array<float, 4> cubicWeightsB05C03(float fraction) { return cubic<b05c03Kernel>(fraction); }
std::array<float, 4> cubicWeightsLagrange(float fraction) { return cubic<lagrangeKernel>(fraction); }

namespace {

constexpr double pi = 3.14159265358979323846;

template <int Lobes, int Steps, bool middleLast = false>
std::array<float, 2 * Lobes> lanczos(float fraction) {
  constexpr auto& table = lanczosTable<Lobes, Steps>;
  std::array<float, 2 * Lobes> weights;
  const float first = (float)(1 - Lobes) - fraction;
  float sum = 0;
  for (int k = 0; k < 2 * Lobes; ++k) {
    const float distance = std::fabs(first + (float)k);
    weights[k] = 0;
    // At fraction 0 the last pixel lies exactly Lobes away: it keeps weight 0, and the table is
    // not read there.
    if (distance < Lobes) {
      // With 100 steps, a distance of 0.125 becomes 12.5, halfway between entries 12 and 13.
      const float at = distance * Steps;
      const int i = (int)at;
      weights[k] = table[i] + (table[i + 1] - table[i]) * (at - (float)i);
    }
    sum += weights[k];
  }
  // Float sums depend on their order, so the last bits of the weights may differ. Needs three
  // lobes, as six weights are read.
  if constexpr (middleLast) sum = ((((weights[0] + weights[1]) + weights[3]) + weights[2]) + weights[4]) + weights[5];
  for (float& weight : weights) weight /= sum;
  return weights;
}

float sinc(float x) { return x == 0 ? 1 : (float)(c_math::sin((double)x) / x); }

}  // namespace

float lanczosKernel(float distance, int lobes) {
  // Negated, so that a NaN gives 0 too.
  if (!(distance < (float)lobes)) return 0;
  if (distance == std::floor(distance)) return distance == 0;  // which the rounded pi would miss
  // Any count of lobes but 2 is taken as 3.
  const float part = lobes == 2 ? 0.5f * distance : distance / 3.0f;
  return sinc((float)(distance * pi)) * sinc((float)(part * pi));
}

std::array<float, 4> lanczosWeights2Lobe(float fraction) { return lanczos<2, 200>(fraction); }
std::array<float, 6> lanczosWeights3Lobe(float fraction) { return lanczos<3, 100>(fraction); }
std::array<float, 6> lanczosWeights3LobeMiddleLast(float fraction) { return lanczos<3, 100, true>(fraction); }

}  // namespace vek
