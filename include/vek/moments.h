/* Moments of an image, up to order 3: how its values are spread over the columns x and rows y.

   The caller allocates a state of the size that vekiMomentGetStateSize_64f reports, initialises it, and fills it from
   an image; then moments can be asked for, per channel. The alpha of AC4 counts for nothing. */
#ifndef VEK_MOMENTS_H
#define VEK_MOMENTS_H

#include "types.h"

typedef struct VekMomentState VekMomentState;

VEKAPI(VekStatus) vekiMomentGetStateSize_64f(VekAccuracyHint hint, int32_t* size);
VEKAPI(VekStatus) vekiMomentInit_64f(VekMomentState* state, VekAccuracyHint hint);

/* Takes the moments of an image; those that the state held are gone. Refuses, in this order, null pointers, a state
   that has not been initialised, strides below 1, empty sizes and strides below the length of a row. */
VEKAPI(VekStatus) vekiMoments64f_16u_AC4R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    VekMomentState* state);
VEKAPI(VekStatus) vekiMoments64f_16u_C1R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    VekMomentState* state);
VEKAPI(VekStatus) vekiMoments64f_16u_C3R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    VekMomentState* state);
VEKAPI(VekStatus) vekiMoments64f_32f_AC4R(const float* src, int32_t srcStride, VekImageSize roi,
    VekMomentState* state);
VEKAPI(VekStatus) vekiMoments64f_32f_C1R(const float* src, int32_t srcStride, VekImageSize roi,
    VekMomentState* state);
VEKAPI(VekStatus) vekiMoments64f_32f_C3R(const float* src, int32_t srcStride, VekImageSize roi,
    VekMomentState* state);
VEKAPI(VekStatus) vekiMoments64f_8u_AC4R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    VekMomentState* state);
VEKAPI(VekStatus) vekiMoments64f_8u_C1R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    VekMomentState* state);
VEKAPI(VekStatus) vekiMoments64f_8u_C3R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    VekMomentState* state);

/* The sum of x to the power of mOrd times y to the power of nOrd times the value; roiOffset is where the image's first
   pixel lies. */
VEKAPI(VekStatus) vekiGetSpatialMoment_64f(const VekMomentState* state, int32_t mOrd, int32_t nOrd,
    int32_t channel, VekImagePoint roiOffset, double* value);

/* The same around the centre of gravity. Like those below, it needs an image whose sum is not 0, nor within 2.2e-16 of
   it. */
VEKAPI(VekStatus) vekiGetCentralMoment_64f(const VekMomentState* state, int32_t mOrd, int32_t nOrd,
    int32_t channel, double* value);

/* Both, in relation to the sum: enlarging the image doesn't change them, making it brighter does. Where the sum is 0,
   vekiGetNormalizedSpatialMoment_64f writes the moment itself and returns vekStatusZeroMoment. */
VEKAPI(VekStatus) vekiGetNormalizedCentralMoment_64f(const VekMomentState* state, int32_t mOrd,
    int32_t nOrd, int32_t channel, double* value);
VEKAPI(VekStatus) vekiGetNormalizedSpatialMoment_64f(const VekMomentState* state, int32_t mOrd,
    int32_t nOrd, int32_t channel, VekImagePoint roiOffset, double* value);

/* Seven numbers that stay when the image is moved, enlarged or turned. The sum must be positive: of a negative one,
   only the first two are numbers. */
VEKAPI(VekStatus) vekiGetHuMoments_64f(const VekMomentState* state, int32_t channel, double* hu);

#endif
