// Squares, roots and absolute values of arrays whose element types images do not have: doubles, 32-bit integers and
// complex numbers. They check nothing; source and destination may be the same array.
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

void absVec64f(const double* src, double* dst, int32_t len);
void absVec32s(const int32_t* src, int32_t* dst, int32_t len);  // the lowest number gives the highest
void convertVec8sTo32f(const int8_t* src, float* dst, int32_t len);

void sqrVec64f(const double* src, double* dst, int32_t len);
void sqrVec32fc(const Vek32fc* src, Vek32fc* dst, int32_t len);
void sqrVec64fc(const Complex64f* src, Complex64f* dst, int32_t len);
void sqrVec16scSfs(const Complex16s* src, Complex16s* dst, int32_t len, int32_t scaleShift);

// These two return whether a number was negative.
int32_t sqrtVec64f(const double* src, double* dst, int32_t len);
int32_t sqrtVec32s16sSfs(const int32_t* src, int16_t* dst, int32_t len, int32_t scaleShift);

// The principal root, whose real part is not negative.
void sqrtVec32fc(const Vek32fc* src, Vek32fc* dst, int32_t len);
void sqrtVec64fc(const Complex64f* src, Complex64f* dst, int32_t len);
// Of integers: from a magnitude rounded to an integer, ...
void sqrtVec16sc(const Complex16s* src, Complex16s* dst, int32_t len);
// ... from the exact one, both parts by roots, or the smaller part by division.
void sqrtVec16scSfs(const Complex16s* src, Complex16s* dst, int32_t len, int32_t scaleShift);
void sqrtVec16scSfsDiv(const Complex16s* src, Complex16s* dst, int32_t len, int32_t scaleShift);

}  // namespace vek
