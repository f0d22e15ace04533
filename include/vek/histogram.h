/* Histograms: how many pixels lie from each level up to the next.

   A channel with n levels has n - 1 counts. Pixels below the first level, from the last one up, and floats that are not
   numbers are not counted.

   Ask for the sizes, initialise the spec with the levels, and use it in any number of histograms, also at the same
   time. It may start at any address, be copied and be moved. */
#ifndef VEK_HISTOGRAM_H
#define VEK_HISTOGRAM_H

#include "types.h"

typedef struct VekHistogramSpec VekHistogramSpec;

/* Refuses, in this order: null pointers, empty sizes, channel counts other than 1, 3 and 4, fewer than two levels,
   specs of more than INT32_MAX bytes (vekStatusBufferSizeTooLarge) and types other than 8u, 16u, 16s and 32f. For
   these, too, specSize is written, and bufferSize gets 0. The sizes hold for regions of any size. `reserved` is not
   read. */
VEKAPI(VekStatus) vekiHistogramGetBufferSize(VekElementType elementType, VekImageSize roi,
    const int32_t* levelCounts, int32_t channelCount, int32_t reserved, int32_t* specSize,
    int32_t* bufferSize);

/* Levels that the caller gives, or that are evenly spaced between the first and the last. For integer types, levels
   lose their fraction, and those beyond 32 bits become the nearest integer there is.

   Refuse, in this order: other types, null pointers, other channel counts, and channel by channel null pointers, fewer
   than two levels, and levels that don't increase or are not numbers (vekStatusLowerAboveUpper). The spec is then left
   as it was. Evenly spaced levels less than 1 apart give vekStatusRegionClippedWarning for integer types. */
VEKAPI(VekStatus) vekiHistogramInit(VekElementType elementType, const float* const levels[],
    const int32_t* levelCounts, int32_t channelCount, VekHistogramSpec* spec);
VEKAPI(VekStatus) vekiHistogramUniformInit(VekElementType elementType, const float* lowerLevels,
    const float* upperLevels, const int32_t* levelCounts, int32_t channelCount,
    VekHistogramSpec* spec);

/* The levels in use; levels[c] has room for those of channel c. */
VEKAPI(VekStatus) vekiHistogramGetLevels(const VekHistogramSpec* spec, float* const levels[]);

/* Refuse, in this order: null pointers, empty sizes, strides shorter than a row, and specs that have not been
   initialised, have fewer channels, or are for floats where the pixels are integers or the reverse
   (vekStatusInvalidArgument). A spec for one type of integers serves the others as well, but the work buffer must be
   the one for the image's own type. Floats need none. */
VEKAPI(VekStatus) vekiHistogram_8u_C1R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint32_t* hist, const VekHistogramSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiHistogram_8u_C3R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint32_t* const hist[3], const VekHistogramSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiHistogram_8u_C4R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint32_t* const hist[4], const VekHistogramSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiHistogram_16u_C1R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    uint32_t* hist, const VekHistogramSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiHistogram_16u_C3R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    uint32_t* const hist[3], const VekHistogramSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiHistogram_16u_C4R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    uint32_t* const hist[4], const VekHistogramSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiHistogram_16s_C1R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    uint32_t* hist, const VekHistogramSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiHistogram_16s_C3R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    uint32_t* const hist[3], const VekHistogramSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiHistogram_16s_C4R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    uint32_t* const hist[4], const VekHistogramSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiHistogram_32f_C1R(const float* src, int32_t srcStride, VekImageSize roi,
    uint32_t* hist, const VekHistogramSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiHistogram_32f_C3R(const float* src, int32_t srcStride, VekImageSize roi,
    uint32_t* const hist[3], const VekHistogramSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiHistogram_32f_C4R(const float* src, int32_t srcStride, VekImageSize roi,
    uint32_t* const hist[4], const VekHistogramSpec* spec, uint8_t* workBuffer);

#endif
