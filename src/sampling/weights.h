// The weights of the source pixels around a sample: `fraction` is how far it lies behind the pixel before it, which has
// the weight [taps / 2 - 1].
#pragma once

#include <array>

namespace vek {

// The two-parameter family of Mitchell and Netravali, and three of its members. These have formulas of their own, whose
// last bit may differ from the general one's.
std::array<float, 4> cubicCoeffsBC(float fraction, float b, float c);
std::array<float, 4> cubicCoeffsCatmullRom(float fraction);
std::array<float, 4> cubicCoeffsBSpline(float fraction);
std::array<float, 4> cubicCoeffsB05C03(float fraction);

// The kernels themselves, at a distance of 0 or more.
float cubicKernelBC(float distance, float b, float c);
float lanczosKernel(float distance, int lobes);

// By the member's own formula where it has one.
inline std::array<float, 4> cubicCoeffs(float fraction, float b, float c) {
  if (b == 0 && c == 0.5f) return cubicCoeffsCatmullRom(fraction);
  if (b == 1 && c == 0) return cubicCoeffsBSpline(fraction);
  if (b == 0.5f && c == 0.3f) return cubicCoeffsB05C03(fraction);
  return cubicCoeffsBC(fraction, b, c);
}

// The cubic polynomial through the four pixels.
std::array<float, 4> cubicWeightsLagrange(float fraction);

std::array<float, 4> lanczosCoeffs2Lobe(float fraction);
std::array<float, 6> lanczosCoeffs3Lobe(float fraction);
// The same with the sum of the weights taken in another order.
std::array<float, 6> lanczosWeights3Lobe(float fraction);

}  // namespace vek
