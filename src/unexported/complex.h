// Arrays of complex numbers. But for mulVec32fcInPlace, the functions check nothing. Source and destination may be the
// same array.
#pragma once

#include <cstdint>

#include "vek/types.h"

namespace vek {

struct Complex16s {
  int16_t re, im;
};
struct Complex64f {
  double re, im;
};

// With the imaginary part's sign inverted; of integers, -32768 gives 32767.
void conjVec32fc(const Vek32fc* src, Vek32fc* dst, int32_t len);
void conjVec64fc(const Complex64f* src, Complex64f* dst, int32_t len);
void conjVec16sc(const Complex16s* src, Complex16s* dst, int32_t len);

// Integers are exact up to the root. With a scale, what it gives is rounded to the nearest one, at most 32767.
void magnitudeVec64fc(const Complex64f* src, double* dst, int32_t len);
void magnitudeVec16sc32f(const Complex16s* src, float* dst, int32_t len);
void magnitudeVec16scSfs(const Complex16s* src, int16_t* dst, int32_t len, int32_t scaleShift);

// srcDst[i] *= src[i]: four rounded products, then one rounded difference and one rounded sum. Checks as in arrays.h.
VekStatus mulVec32fcInPlace(const Vek32fc* src, Vek32fc* srcDst, int32_t len);

void sqrVec32fc(const Vek32fc* src, Vek32fc* dst, int32_t len);
void sqrVec64fc(const Complex64f* src, Complex64f* dst, int32_t len);
void sqrVec16scSfs(const Complex16s* src, Complex16s* dst, int32_t len, int32_t scaleShift);

// The principal root, whose real part is not negative.
void sqrtVec32fc(const Vek32fc* src, Vek32fc* dst, int32_t len);
void sqrtVec64fc(const Complex64f* src, Complex64f* dst, int32_t len);
// Of integers: from a magnitude rounded to an integer, ...
void sqrtVec16sc(const Complex16s* src, Complex16s* dst, int32_t len);
// ... from the exact one, both parts by roots, or the smaller part by division.
void sqrtVec16scSfs(const Complex16s* src, Complex16s* dst, int32_t len, int32_t scaleShift);
void sqrtVec16scSfsDiv(const Complex16s* src, Complex16s* dst, int32_t len, int32_t scaleShift);

// src2 / src1, or src / value. A zero divisor gives 0 for integers. For floats it gives NaNs, and so does one whose
// square vanishes. Those that return a number return whether there was one.
int32_t divVec16scSfs(const Complex16s* src1, const Complex16s* src2, Complex16s* dst, int32_t len, int32_t scaleShift);
void divCVec16scSfs(const Complex16s* src, const Complex16s* value, Complex16s* dst, int32_t len, int32_t scaleShift);
int32_t divVec32fc(const Vek32fc* src1, const Vek32fc* src2, Vek32fc* dst, int32_t len);

}  // namespace vek
