/* Noise that is added to an image in place, from a generator that starts with *seed; the next call's seed is written
   back. The same seed gives the same noise. It repeats after some thousand calls: don't make one for each pixel. From
   call to call, carry the seed on: rows whose seeds are counted up show a pattern. Sums of integers beyond the type's
   range become the nearer end of it.
   Refused: null pointers, empty sizes, strides below 1. */
#ifndef VEK_NOISE_H
#define VEK_NOISE_H

#include "types.h"

/* Evenly spread between low and high; of integers, both end values come half as often as the others. */
VEKAPI(VekStatus) vekiAddRandUniform_8u_C1IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint8_t low, uint8_t high, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandUniform_8u_C3IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint8_t low, uint8_t high, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandUniform_8u_C4IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint8_t low, uint8_t high, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandUniform_8u_AC4IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint8_t low, uint8_t high, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandUniform_16u_C1IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint16_t low, uint16_t high, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandUniform_16u_C3IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint16_t low, uint16_t high, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandUniform_16u_C4IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint16_t low, uint16_t high, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandUniform_16u_AC4IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint16_t low, uint16_t high, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandUniform_16s_C1IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int16_t low, int16_t high, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandUniform_16s_C3IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int16_t low, int16_t high, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandUniform_16s_C4IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int16_t low, int16_t high, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandUniform_16s_AC4IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int16_t low, int16_t high, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandUniform_32f_C1IR(float* srcDst, int32_t srcDstStride, VekImageSize roi, float low,
    float high, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandUniform_32f_C3IR(float* srcDst, int32_t srcDstStride, VekImageSize roi, float low,
    float high, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandUniform_32f_C4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi, float low,
    float high, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandUniform_32f_AC4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi, float low,
    float high, uint32_t* seed);

/* Normally distributed. */
VEKAPI(VekStatus) vekiAddRandGauss_8u_C1IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint8_t mean, uint8_t stdDev, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandGauss_8u_C3IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint8_t mean, uint8_t stdDev, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandGauss_8u_C4IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint8_t mean, uint8_t stdDev, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandGauss_8u_AC4IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint8_t mean, uint8_t stdDev, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandGauss_16u_C1IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint16_t mean, uint16_t stdDev, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandGauss_16u_C3IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint16_t mean, uint16_t stdDev, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandGauss_16u_C4IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint16_t mean, uint16_t stdDev, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandGauss_16u_AC4IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint16_t mean, uint16_t stdDev, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandGauss_16s_C1IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int16_t mean, int16_t stdDev, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandGauss_16s_C3IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int16_t mean, int16_t stdDev, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandGauss_16s_C4IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int16_t mean, int16_t stdDev, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandGauss_16s_AC4IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    int16_t mean, int16_t stdDev, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandGauss_32f_C1IR(float* srcDst, int32_t srcDstStride, VekImageSize roi, float mean,
    float stdDev, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandGauss_32f_C3IR(float* srcDst, int32_t srcDstStride, VekImageSize roi, float mean,
    float stdDev, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandGauss_32f_C4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi, float mean,
    float stdDev, uint32_t* seed);
VEKAPI(VekStatus) vekiAddRandGauss_32f_AC4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi, float mean,
    float stdDev, uint32_t* seed);

#endif
