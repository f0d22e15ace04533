// Arrays of numbers: other types, magnitudes, squares, roots and quotients that images have no function for. They check
// nothing. Source and destination may be the same array where their types are.
#pragma once

#include <cstdint>

#include "arith/scale_vec.h"
#include "convert/convert.h"
#include "vek/types.h"

namespace vek {

void convertVec8sTo32f(const int8_t* src, float* dst, int32_t len);
void convertVec32sTo64f(const int32_t* src, double* dst, int32_t len);

// Functions of modules, by the names that programs know. These do check.
inline constexpr auto& scaleVec32f = scaleVec<float>;
inline constexpr auto& scaleVec64f = scaleVec<double>;
inline constexpr auto& addProductVec32f = addProductVec<float>;
inline constexpr auto& convertVec32fTo8u = convertVec<uint8_t>;
inline constexpr auto& convertVec32fTo8s = convertVec<int8_t>;
inline constexpr auto& convertVec32fTo16u = convertVec<uint16_t>;
inline constexpr auto& convertVec32fTo16s = convertVec<int16_t>;
inline constexpr auto& convertVec32fTo32s = convertVec<int32_t>;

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
