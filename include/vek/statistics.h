/* What an image comes to as a whole: sums and means, extremes and where they lie.

   Results are written per channel, in the order of the channels; the alpha of AC4 counts for nothing. Any stride is
   taken as it is, also one of 0 or below. All functions refuse null pointers, then empty sizes. */
#ifndef VEK_STATISTICS_H
#define VEK_STATISTICS_H

#include "types.h"

/* The sum of each channel, exact for integers. Floats are summed in single precision, no more than a row at a time,
   which may be off by 3e-4 of the sum of magnitudes, or, where the hint is vekAccuracyHigh, in doubles throughout. */
VEKAPI(VekStatus) vekiSum_16s_C1R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    double* sum);
/* `sum` takes three doubles, one for each channel, and not one total over them: the pixels (1, 2,
   3) and (10, 20, 30) give 11, 22 and 33. The parameter has the same type as in the C1 form, so
   the compiler does not notice an array that is too short. */
VEKAPI(VekStatus) vekiSum_16s_C3R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    double* sum);
/* The fourth channel is summed like the others, so `sum` needs room for four. Sums and means have
   no AC4 form; who has an alpha that should not count leaves the fourth result unread. */
VEKAPI(VekStatus) vekiSum_16s_C4R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    double* sum);
/* The result is a double because 32 bits are soon too few: an image of 257 by 256 pixels, all at
   65535, comes to 4311678720, which is above the 4294967295 that a uint32_t can hold. */
VEKAPI(VekStatus) vekiSum_16u_C1R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    double* sum);
VEKAPI(VekStatus) vekiSum_16u_C3R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    double* sum);
VEKAPI(VekStatus) vekiSum_16u_C4R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    double* sum);
/* The bound on the error goes with the magnitudes, not with the sum itself. A million pixels, half
   of them 1 and half of them -1, sum to 0, and yet the single precision result may be off by
   1000000 * 3e-4 = 300. Where values cancel out like this, vekAccuracyHigh is the hint to pass. */
VEKAPI(VekStatus) vekiSum_32f_C1R(const float* src, int32_t srcStride, VekImageSize roi,
    double* sum, VekAccuracyHint hint);
/* One hint holds for the three channels. The bound applies to each by its own magnitudes, so a
   channel of small values is not made worse by a bright one beside it. */
VEKAPI(VekStatus) vekiSum_32f_C3R(const float* src, int32_t srcStride, VekImageSize roi,
    double* sum, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiSum_32f_C4R(const float* src, int32_t srcStride, VekImageSize roi,
    double* sum, VekAccuracyHint hint);
/* Takes no hint, as integer sums are exact anyway: 1920 by 1080 pixels at 255 give 528768000 to
   the last digit. */
VEKAPI(VekStatus) vekiSum_8u_C1R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    double* sum);
VEKAPI(VekStatus) vekiSum_8u_C3R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    double* sum);
VEKAPI(VekStatus) vekiSum_8u_C4R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    double* sum);

/* The mean of each channel, from the same sums. */
VEKAPI(VekStatus) vekiMean_16s_C1R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    double* mean);
/* Each sum is divided by the number of pixels, not by the number of samples: (1, 2, 3) and (4, 6,
   8) have the means 2.5, 4 and 5.5. An empty size is refused beforehand, so there is no division
   by zero. */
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
/* The error of the sum is divided along with it: where the magnitudes average 0.5, the mean may be
   off by 0.5 * 3e-4 = 0.00015, however many pixels there are. With vekAccuracyHigh it is worked
   out in doubles. */
VEKAPI(VekStatus) vekiMean_32f_C1R(const float* src, int32_t srcStride, VekImageSize roi,
    double* mean, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiMean_32f_C3R(const float* src, int32_t srcStride, VekImageSize roi,
    double* mean, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiMean_32f_C4R(const float* src, int32_t srcStride, VekImageSize roi,
    double* mean, VekAccuracyHint hint);
/* The mean keeps its fraction and is not rounded to the type of the source: two pixels of 0 and
   255 give 127.5. Rounding is left to the caller. */
VEKAPI(VekStatus) vekiMean_8u_C1R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    double* mean);
VEKAPI(VekStatus) vekiMean_8u_C3R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    double* mean);
VEKAPI(VekStatus) vekiMean_8u_C4R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    double* mean);

/* The smallest value of each channel, the largest, or both. Floats that are not numbers are passed over; nothing
   above the largest finite number is a minimum, nothing below the lowest a maximum. */
VEKAPI(VekStatus) vekiMax_16s_AC4R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    int16_t* maxOut);
/* The comparison is signed and the result has the type of the source, so an image of -5 and -3 has
   the maximum -3, not 0. */
VEKAPI(VekStatus) vekiMax_16s_C1R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    int16_t* maxOut);
VEKAPI(VekStatus) vekiMax_16s_C3R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    int16_t* maxOut);
VEKAPI(VekStatus) vekiMax_16s_C4R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    int16_t* maxOut);
/* Only the three colours have a maximum here: (10, 20, 30, 65535) and (40, 5, 6, 0) give 40, 20
   and 30, and the 65535 shows up nowhere. Where the fourth channel is data like the rest, the C4
   form is the one to call. */
VEKAPI(VekStatus) vekiMax_16u_AC4R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    uint16_t* maxOut);
VEKAPI(VekStatus) vekiMax_16u_C1R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    uint16_t* maxOut);
VEKAPI(VekStatus) vekiMax_16u_C3R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    uint16_t* maxOut);
VEKAPI(VekStatus) vekiMax_16u_C4R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    uint16_t* maxOut);
VEKAPI(VekStatus) vekiMax_32f_AC4R(const float* src, int32_t srcStride, VekImageSize roi,
    float* maxOut);
/* Among NaN, 3 and -2 the maximum is 3. A channel of nothing but minus infinity does not report
   it, since that lies below the lowest finite number; a test of the result for minus infinity
   therefore does not find such a channel. */
VEKAPI(VekStatus) vekiMax_32f_C1R(const float* src, int32_t srcStride, VekImageSize roi,
    float* maxOut);
VEKAPI(VekStatus) vekiMax_32f_C3R(const float* src, int32_t srcStride, VekImageSize roi,
    float* maxOut);
VEKAPI(VekStatus) vekiMax_32f_C4R(const float* src, int32_t srcStride, VekImageSize roi,
    float* maxOut);
VEKAPI(VekStatus) vekiMax_8u_AC4R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint8_t* maxOut);
VEKAPI(VekStatus) vekiMax_8u_C1R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint8_t* maxOut);
VEKAPI(VekStatus) vekiMax_8u_C3R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint8_t* maxOut);
VEKAPI(VekStatus) vekiMax_8u_C4R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint8_t* maxOut);
/* Both outputs must be given, as a null pointer is refused and not taken for "not wanted". Who
   needs one of the two calls vekiMin or vekiMax instead. */
VEKAPI(VekStatus) vekiMinMax_16s_AC4R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    int16_t* minOut, int16_t* maxOut);
VEKAPI(VekStatus) vekiMinMax_16s_C1R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    int16_t* minOut, int16_t* maxOut);
/* Each channel is searched for itself, so the results need not be the colour of any pixel: (1, 9,
   5) and (4, 2, 7) give the minima (1, 2, 5) and the maxima (4, 9, 7). Both arrays need three
   entries. */
VEKAPI(VekStatus) vekiMinMax_16s_C3R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    int16_t* minOut, int16_t* maxOut);
VEKAPI(VekStatus) vekiMinMax_16s_C4R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    int16_t* minOut, int16_t* maxOut);
VEKAPI(VekStatus) vekiMinMax_16u_AC4R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    uint16_t* minOut, uint16_t* maxOut);
VEKAPI(VekStatus) vekiMinMax_16u_C1R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    uint16_t* minOut, uint16_t* maxOut);
VEKAPI(VekStatus) vekiMinMax_16u_C3R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    uint16_t* minOut, uint16_t* maxOut);
VEKAPI(VekStatus) vekiMinMax_16u_C4R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    uint16_t* minOut, uint16_t* maxOut);
VEKAPI(VekStatus) vekiMinMax_32f_AC4R(const float* src, int32_t srcStride, VekImageSize roi,
    float* minOut, float* maxOut);
/* On a constant image the two results are equal, but not where the constant is infinite: plus
   infinity can be the maximum but not the minimum, and minus infinity the minimum but not the
   maximum. */
VEKAPI(VekStatus) vekiMinMax_32f_C1R(const float* src, int32_t srcStride, VekImageSize roi,
    float* minOut, float* maxOut);
VEKAPI(VekStatus) vekiMinMax_32f_C3R(const float* src, int32_t srcStride, VekImageSize roi,
    float* minOut, float* maxOut);
VEKAPI(VekStatus) vekiMinMax_32f_C4R(const float* src, int32_t srcStride, VekImageSize roi,
    float* minOut, float* maxOut);
VEKAPI(VekStatus) vekiMinMax_8u_AC4R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint8_t* minOut, uint8_t* maxOut);
VEKAPI(VekStatus) vekiMinMax_8u_C1R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint8_t* minOut, uint8_t* maxOut);
VEKAPI(VekStatus) vekiMinMax_8u_C3R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint8_t* minOut, uint8_t* maxOut);
VEKAPI(VekStatus) vekiMinMax_8u_C4R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint8_t* minOut, uint8_t* maxOut);
VEKAPI(VekStatus) vekiMin_16s_AC4R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    int16_t* minOut);
VEKAPI(VekStatus) vekiMin_16s_C1R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    int16_t* minOut);
VEKAPI(VekStatus) vekiMin_16s_C3R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    int16_t* minOut);
VEKAPI(VekStatus) vekiMin_16s_C4R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    int16_t* minOut);
VEKAPI(VekStatus) vekiMin_16u_AC4R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    uint16_t* minOut);
VEKAPI(VekStatus) vekiMin_16u_C1R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    uint16_t* minOut);
VEKAPI(VekStatus) vekiMin_16u_C3R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    uint16_t* minOut);
VEKAPI(VekStatus) vekiMin_16u_C4R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    uint16_t* minOut);
VEKAPI(VekStatus) vekiMin_32f_AC4R(const float* src, int32_t srcStride, VekImageSize roi,
    float* minOut);
/* Mirrors the maximum: a minimum of plus infinity is not reported, while one of minus infinity can
   be. */
VEKAPI(VekStatus) vekiMin_32f_C1R(const float* src, int32_t srcStride, VekImageSize roi,
    float* minOut);
VEKAPI(VekStatus) vekiMin_32f_C3R(const float* src, int32_t srcStride, VekImageSize roi,
    float* minOut);
VEKAPI(VekStatus) vekiMin_32f_C4R(const float* src, int32_t srcStride, VekImageSize roi,
    float* minOut);
VEKAPI(VekStatus) vekiMin_8u_AC4R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint8_t* minOut);
VEKAPI(VekStatus) vekiMin_8u_C1R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint8_t* minOut);
VEKAPI(VekStatus) vekiMin_8u_C3R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint8_t* minOut);
VEKAPI(VekStatus) vekiMin_8u_C4R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint8_t* minOut);

/* The smallest or the largest value of each channel and where it stands first, from the top and then from the left.
   Floats that are not numbers are passed over, but for the first one of a channel that has nothing else. */
VEKAPI(VekStatus) vekiMaxIndx_16s_AC4R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    int16_t* valueOut, int32_t* columnOut, int32_t* rowOut);
/* The row counts before the column when a value occurs more than once. With 1 7 3 above 7 2 7, the
   7 in the middle of the top row is reported, though the one in the lower row stands further left. */
VEKAPI(VekStatus) vekiMaxIndx_16s_C1R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    int16_t* valueOut, int32_t* columnOut, int32_t* rowOut);
/* The three arrays run in parallel, with three entries each: valueOut[1], columnOut[1] and
   rowOut[1] belong together and describe the second channel. The channels may have their maxima in
   different pixels, so one position does not do for all of them. */
VEKAPI(VekStatus) vekiMaxIndx_16s_C3R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    int16_t* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMaxIndx_16s_C4R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    int16_t* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMaxIndx_16u_AC4R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    uint16_t* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMaxIndx_16u_C1R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    uint16_t* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMaxIndx_16u_C3R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    uint16_t* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMaxIndx_16u_C4R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    uint16_t* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMaxIndx_32f_AC4R(const float* src, int32_t srcStride, VekImageSize roi,
    float* valueOut, int32_t* columnOut, int32_t* rowOut);
/* Unlike vekiMax, this lets a caller recognise a channel without any number: the value is then
   itself not a number, and the position is that of the first pixel. If there is a single number
   anywhere, it wins over all that are none. */
VEKAPI(VekStatus) vekiMaxIndx_32f_C1R(const float* src, int32_t srcStride, VekImageSize roi,
    float* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMaxIndx_32f_C3R(const float* src, int32_t srcStride, VekImageSize roi,
    float* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMaxIndx_32f_C4R(const float* src, int32_t srcStride, VekImageSize roi,
    float* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMaxIndx_8u_AC4R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint8_t* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMaxIndx_8u_C1R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint8_t* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMaxIndx_8u_C3R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint8_t* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMaxIndx_8u_C4R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint8_t* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMinIndx_16s_AC4R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    int16_t* valueOut, int32_t* columnOut, int32_t* rowOut);
/* On an image of one value the first pixel of the top row is reported, since later equals do not
   replace it. */
VEKAPI(VekStatus) vekiMinIndx_16s_C1R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    int16_t* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMinIndx_16s_C3R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    int16_t* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMinIndx_16s_C4R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    int16_t* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMinIndx_16u_AC4R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    uint16_t* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMinIndx_16u_C1R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    uint16_t* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMinIndx_16u_C3R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    uint16_t* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMinIndx_16u_C4R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    uint16_t* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMinIndx_32f_AC4R(const float* src, int32_t srcStride, VekImageSize roi,
    float* valueOut, int32_t* columnOut, int32_t* rowOut);
/* For a row of NaN, 4, NaN, 4 the value is 4 and the position that of the second pixel: the NaN
   before it does not hold the place. */
VEKAPI(VekStatus) vekiMinIndx_32f_C1R(const float* src, int32_t srcStride, VekImageSize roi,
    float* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMinIndx_32f_C3R(const float* src, int32_t srcStride, VekImageSize roi,
    float* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMinIndx_32f_C4R(const float* src, int32_t srcStride, VekImageSize roi,
    float* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMinIndx_8u_AC4R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint8_t* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMinIndx_8u_C1R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint8_t* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMinIndx_8u_C3R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint8_t* valueOut, int32_t* columnOut, int32_t* rowOut);
VEKAPI(VekStatus) vekiMinIndx_8u_C4R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    uint8_t* valueOut, int32_t* columnOut, int32_t* rowOut);

/* The universal image quality index of each channel, from -1 to 1: how much of src1 is in src2, or the other way round.
   Needs a work buffer of the size reported, and refuses strides below 1. Where a channel is constant in both images,
   has no mean or differs from it by about 1e18 and more, the index is not a number and the function returns
   vekStatusQualityUndefined; the others are written. */
VEKAPI(VekStatus) vekiQualityIndexGetBufferSize(VekElementType srcType, VekChannelCode channelCount,
    VekImageSize roi, int32_t* bufferSize);
/* The work buffer must be sized by vekiQualityIndexGetBufferSize for the same element type,
   channels and roi. A negative stride, good enough for the sums and extremes above, is refused
   here, so an image stored bottom up must be turned over first. */
VEKAPI(VekStatus) vekiQualityIndex_16u32f_AC4R(const uint16_t* src1, int32_t src1Stride,
    const uint16_t* src2, int32_t src2Stride, VekImageSize roi, float* qualityIndex,
    uint8_t* workBuffer);
/* Swapping the two images does not change the index. By the usual formula, an image compared with
   itself gives 1 if it is neither constant nor of mean 0, and one compared with a constant gives
   0, as the two do not vary together. */
VEKAPI(VekStatus) vekiQualityIndex_16u32f_C1R(const uint16_t* src1, int32_t src1Stride,
    const uint16_t* src2, int32_t src2Stride, VekImageSize roi, float* qualityIndex,
    uint8_t* workBuffer);
/* On vekStatusQualityUndefined the results are still worth reading: if only the second channel is
   constant in both images, qualityIndex[1] is not a number and the other two entries are valid.
   Test each entry rather than drop them all. */
VEKAPI(VekStatus) vekiQualityIndex_16u32f_C3R(const uint16_t* src1, int32_t src1Stride,
    const uint16_t* src2, int32_t src2Stride, VekImageSize roi, float* qualityIndex,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiQualityIndex_32f_AC4R(const float* src1, int32_t src1Stride,
    const float* src2, int32_t src2Stride, VekImageSize roi, float* qualityIndex,
    uint8_t* workBuffer);
/* Floats can run into the case of a missing mean, which integers cannot: one NaN in a channel
   leaves it without a mean, and so without an index. */
VEKAPI(VekStatus) vekiQualityIndex_32f_C1R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, VekImageSize roi, float* qualityIndex, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiQualityIndex_32f_C3R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, VekImageSize roi, float* qualityIndex, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiQualityIndex_8u32f_AC4R(const uint8_t* src1, int32_t src1Stride,
    const uint8_t* src2, int32_t src2Stride, VekImageSize roi, float* qualityIndex,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiQualityIndex_8u32f_C1R(const uint8_t* src1, int32_t src1Stride,
    const uint8_t* src2, int32_t src2Stride, VekImageSize roi, float* qualityIndex,
    uint8_t* workBuffer);
/* The two strides are independent, so images with different padding at the ends of their rows can
   be compared. The roi is shared: both must have at least that many pixels. */
VEKAPI(VekStatus) vekiQualityIndex_8u32f_C3R(const uint8_t* src1, int32_t src1Stride,
    const uint8_t* src2, int32_t src2Stride, VekImageSize roi, float* qualityIndex,
    uint8_t* workBuffer);

#endif
