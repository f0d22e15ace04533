// The filter of a caller's own kernel, as other modules use it: without the checks of the exported functions.
//
//   const GeneralFilterSize size = generalFilterSize({kw, kh}, roi, vekElement32f, vekElement32f, 1);
//   GeneralKernel& kernel = *alignUp<GeneralKernel>(spec, 64);                  // in a block of size.spec bytes
//   prepareKernel(kernel, coefficients, {kw, kh}, vekElement32f, 1, vekRoundNearestEven);
//   filterGeneral<C1>(kernel, src, dst, roi, Border::inMemory(), workBuffer);             // of size.work bytes
//
// dst(x, y) becomes the sum of coefficient (c, r) * src(x + c - left, y + r - top) over the kernel, which reaches as
// reachOf(kernel.size) says. Source and destination must not overlap.
#pragma once

#include <cstdint>

#include "frame/border.h"
#include "frame/image.h"
#include "frame/spec.h"

namespace vek {

struct GeneralKernel {
  static constexpr int32_t inFloats = -1;

  uint32_t tag;
  VekElementType type;          // of the images it was made for
  VekElementType coefficients;  // vekElement16s with a divisor, or vekElement32f
  VekImageSize size;
  VekRounding rounding;
  int32_t sums;                 // their kind for images of `type` (general_sums.h), or inFloats, as for other images
  int32_t divisor, shift;       // of sums of integers; a divisor that is no power of 2 has the shift -1
  float reciprocal;
  int32_t start;                // of sums of integers: makes up for samples of 16u, which are taken as signed
  int32_t hasFastQuotient;      // in rows that are long enough
  float sumOfMagnitudes;        // which decides the order of additions for 16-bit images
  Table<float> weights;         // each four times
  Table<int32_t> pairs;         // 16 bytes for the coefficients of two neighbours in a column
};

// The sizes that callers know, those of other modules among them, and what is used of the work buffer.
struct GeneralFilterSize {
  int64_t spec, work;
  double used;

  WorkSize workSize() const { return {(double)work, used}; }
};

// `coefficients` is vekElement16s or vekElement32f.
GeneralFilterSize generalFilterSize(VekImageSize kernelSize, VekImageSize roi, VekElementType type,
                                    VekElementType coefficients, int32_t channels);

// `rounding` may have vekRoundAccurateFlag. The first form divides its sums by `divisor`, which must not be 0.
void prepareKernel(GeneralKernel& kernel, const int16_t* coefficients, VekImageSize size, int32_t divisor,
                   VekElementType type, int32_t channels, VekRounding rounding);
void prepareKernel(GeneralKernel& kernel, const float* coefficients, VekImageSize size, VekElementType type,
                   int32_t channels, VekRounding rounding);

// For the layouts C1, C3 and C4 and the pixel types of the exported functions. Images of floats with all borders in
// memory need no work buffer.
template <class Layout, class T>
void filterGeneral(const GeneralKernel& kernel, Image<const T> src, Image<T> dst, VekImageSize roi, Border border,
                   void* workBuffer);

}  // namespace vek
