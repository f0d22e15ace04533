// Arrays of numbers: other types, magnitudes, squares, roots and quotients that images have no function for. But for
// convertVec32fTo..., they check nothing. Source and destination may be the same array where their types are.
#pragma once

#include <cstdint>

#include "vek/types.h"

namespace vek {

void convertVec8sTo32f(const int8_t* src, float* dst, int32_t len);
void convertVec32sTo64f(const int32_t* src, double* dst, int32_t len);

// As convert/convert.h has them for other types.
VekStatus convertVec32fTo8s(const float* src, int8_t* dst, int32_t len, VekRounding rounding, int32_t scaleShift);
VekStatus convertVec32fTo32s(const float* src, int32_t* dst, int32_t len, VekRounding rounding, int32_t scaleShift);

// By its bits, so that a signalling NaN raises nothing.
bool isNan64f(const double& x);

void absVec64f(const double* src, double* dst, int32_t len);
void absVec32s(const int32_t* src, int32_t* dst, int32_t len);  // the lowest number gives the highest
void sqrVec64f(const double* src, double* dst, int32_t len);

// These two return whether a number was negative.
int32_t sqrtVec64f(const double* src, double* dst, int32_t len);
int32_t sqrtVec32s16sSfs(const int32_t* src, int16_t* dst, int32_t len, int32_t scaleShift);

// The root of the sum of two squares.
void magnitudeL2Vec64f(const double* src1, const double* src2, double* dst, int32_t len);

// value / src; a zero divisor gives the largest integer, or an infinity of the value's sign. They return whether there
// was one.
int32_t divConstByVec16u(const uint16_t* src, uint16_t value, uint16_t* dst, int32_t len);
int32_t divConstByVec32f(const float* src, const float* value, float* dst, int32_t len);

}  // namespace vek
