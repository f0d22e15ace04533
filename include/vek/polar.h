/* Complex images by magnitude and phase. All functions refuse null pointers, empty sizes and strides below 1, in this
   order. */
#ifndef VEK_POLAR_H
#define VEK_POLAR_H

#include "types.h"

/* The root of the sum of both parts' squares in single precision: 0 below about 1e-22, infinite from about 1e19 on. */
VEKAPI(VekStatus) vekiMagnitude_32fc32f_C1R(const Vek32fc* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiMagnitude_32fc32f_C3R(const Vek32fc* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi);

/* The angle in radians, from -pi to pi, with the sign of the imaginary part. */
VEKAPI(VekStatus) vekiPhase_32fc32f_C1R(const Vek32fc* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiPhase_32fc32f_C3R(const Vek32fc* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi);

/* Complex numbers of this magnitude and phase. Both images have the same stride. Sine and cosine are good to 1e-6 for
   angles up to 100,000, but beside its zeros the cosine may have the wrong sign. Larger angles give less exact ones;
   those of 2^25 and more count as 0. */
VEKAPI(VekStatus) vekiPolarToCart_32fc_C1R(const float* magnitude, const float* phase,
    int32_t srcStride, VekImageSize roi, Vek32fc* dst, int32_t dstStride);
VEKAPI(VekStatus) vekiPolarToCart_32fc_C3R(const float* magnitude, const float* phase,
    int32_t srcStride, VekImageSize roi, Vek32fc* dst, int32_t dstStride);

#endif
