/*
 * Describes split arrays to the axis by a real pointer, the byte distance to the imaginary part
 * and a step of one float.
 */
#include "unexported/transform.h"

namespace vek {

void transformParts(const Axis& axis, const float* srcRe, const float* srcIm, float* dstRe, float* dstIm, bool inverse,
                    float* memory) {
  // Subtracted as integers, because pointers into different arrays have no defined difference;
  // negative where im lies before re.
  const auto distance = [](const float* re, const float* im) {
    return (ptrdiff_t)(reinterpret_cast<uintptr_t>(im) - reinterpret_cast<uintptr_t>(re));
  };
  const OneSequence<const float> in{srcRe, distance(srcRe, srcIm), sizeof(float)};
  const OneSequence<float> out{dstRe, distance(dstRe, dstIm), sizeof(float)};
  if (inverse) axis.transformComplex<true>(in, out, 1, memory);
  else axis.transformComplex<false>(in, out, 1, memory);
}

}  // namespace vek
