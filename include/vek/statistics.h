/* What an image comes to as a whole: sums and means, extremes and where they lie.

   Results are written per channel, in the order of the channels; the alpha of AC4 counts for nothing. Any stride is
   taken as it is, also one of 0 or below. All functions refuse null pointers, then empty sizes. */
#ifndef VEK_STATISTICS_H
#define VEK_STATISTICS_H

#include "types.h"

/* The sum of each channel, exact for integers. Floats are summed in single precision within each row, or, where the
   hint is vekAccuracyHigh, in doubles throughout. */
VEKAPI(VekStatus) vekiSum_16s_C1R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    double* sum);
VEKAPI(VekStatus) vekiSum_16s_C3R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    double* sum);
VEKAPI(VekStatus) vekiSum_16s_C4R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    double* sum);
VEKAPI(VekStatus) vekiSum_16u_C1R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    double* sum);
VEKAPI(VekStatus) vekiSum_16u_C3R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    double* sum);
VEKAPI(VekStatus) vekiSum_16u_C4R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    double* sum);
VEKAPI(VekStatus) vekiSum_32f_C1R(const float* src, int32_t srcStride, VekImageSize roi,
    double* sum, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiSum_32f_C3R(const float* src, int32_t srcStride, VekImageSize roi,
    double* sum, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiSum_32f_C4R(const float* src, int32_t srcStride, VekImageSize roi,
    double* sum, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiSum_8u_C1R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    double* sum);
VEKAPI(VekStatus) vekiSum_8u_C3R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    double* sum);
VEKAPI(VekStatus) vekiSum_8u_C4R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    double* sum);

/* The mean of each channel, from the same sums. */
VEKAPI(VekStatus) vekiMean_16s_C1R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    double* mean);
VEKAPI(VekStatus) vekiMean_16s_C3R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    double* mean);
VEKAPI(VekStatus) vekiMean_16s_C4R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    double* mean);
VEKAPI(VekStatus) vekiMean_16u_C1R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    double* mean);
VEKAPI(VekStatus) vekiMean_16u_C3R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    double* mean);
VEKAPI(VekStatus) vekiMean_16u_C4R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    double* mean);
VEKAPI(VekStatus) vekiMean_32f_C1R(const float* src, int32_t srcStride, VekImageSize roi,
    double* mean, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiMean_32f_C3R(const float* src, int32_t srcStride, VekImageSize roi,
    double* mean, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiMean_32f_C4R(const float* src, int32_t srcStride, VekImageSize roi,
    double* mean, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiMean_8u_C1R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    double* mean);
VEKAPI(VekStatus) vekiMean_8u_C3R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    double* mean);
VEKAPI(VekStatus) vekiMean_8u_C4R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    double* mean);

#endif
