// The Fourier transform of one sequence of complex values whose real and imaginary parts lie in two arrays, not scaled:
//
//   Axis axis(AxisKind::complex, length, nullptr);                     // of any length
//   std::vector<float> tables(axis.tableSize()), memory(axis.memorySize(1) / sizeof(float));
//   axis.fill(tables.data());
//   transformParts(Axis(AxisKind::complex, length, tables.data()), re, im, toRe, toIm, false, memory.data());
#pragma once

#include "transform/axis.h"

namespace vek {

// The results are those that values with their parts side by side have. Sources may be destinations.
void transformParts(const Axis& axis, const float* srcRe, const float* srcIm, float* dstRe, float* dstIm, bool inverse,
                    float* memory);

}  // namespace vek
