/* One level of a wavelet transform: an image becomes four bands of half its width and height, and these the image
   again.

   1. A size query tells how large the spec and the work buffer are.
   2. An initialisation fills the spec with a low-pass and a high-pass filter. Result r of a filter is the sum of
      taps[j] times sample r + anchor - j; the forward transform keeps the even results, the inverse puts zeros between
      the bands' pixels first. Orthogonal filters whose anchors are both even or both odd are undone by their taps in
      reverse order, with the anchor at length - 1 - anchor.
   3. The spec serves any number of transforms in its direction and layout, also at once; each needs a work buffer of
      its own. It may be moved by multiples of 16 bytes.

   The bands are named by their filters: approx is low-pass both ways, vertDetail high-pass down the columns, horzDetail
   high-pass along the rows, diagDetail both.

   Pixels beyond the edges are read as far as the filters reach, and must be in memory. The forward transform reads, in
   both directions, the larger length - 1 - anchor of both filters before the image and the larger anchor - 1 behind it.
   The inverse reads (length - 1 - anchor) / 2 before each band and (anchor + 1) / 2 behind it, in each direction by the
   filter that the band has there. */
#ifndef VEK_WAVELET_H
#define VEK_WAVELET_H

#include "types.h"

typedef struct VekWaveletFwdSpec VekWaveletFwdSpec;
typedef struct VekWaveletInvSpec VekWaveletInvSpec;

/* Filters have 2 taps or more, and their anchor is one of them. */
VEKAPI(VekStatus) vekiWTFwdGetSize_32f(int32_t channelCount, int32_t lowLength, int32_t lowAnchor,
    int32_t highLength, int32_t highAnchor, int32_t* specSize, int32_t* bufferSize);
VEKAPI(VekStatus) vekiWTInvGetSize_32f(int32_t channelCount, int32_t lowLength, int32_t lowAnchor,
    int32_t highLength, int32_t highAnchor, int32_t* specSize, int32_t* bufferSize);
VEKAPI(VekStatus) vekiWTFwdInit_32f_C1R(VekWaveletFwdSpec* spec, const float* lowTaps,
    int32_t lowLength, int32_t lowAnchor, const float* highTaps, int32_t highLength,
    int32_t highAnchor);
VEKAPI(VekStatus) vekiWTFwdInit_32f_C3R(VekWaveletFwdSpec* spec, const float* lowTaps,
    int32_t lowLength, int32_t lowAnchor, const float* highTaps, int32_t highLength,
    int32_t highAnchor);
VEKAPI(VekStatus) vekiWTInvInit_32f_C1R(VekWaveletInvSpec* spec, const float* lowTaps,
    int32_t lowLength, int32_t lowAnchor, const float* highTaps, int32_t highLength,
    int32_t highAnchor);
VEKAPI(VekStatus) vekiWTInvInit_32f_C3R(VekWaveletInvSpec* spec, const float* lowTaps,
    int32_t lowLength, int32_t lowAnchor, const float* highTaps, int32_t highLength,
    int32_t highAnchor);

/* A spec for another direction or layout is vekStatusSpecMismatch. */
VEKAPI(VekStatus) vekiWTFwd_32f_C1R(const float* src, int32_t srcStride, float* approxBand,
    int32_t approxStride, float* vertDetailBand, int32_t vertDetailStride, float* horzDetailBand,
    int32_t horzDetailStride, float* diagDetailBand, int32_t diagDetailStride,
    VekImageSize bandSize, const VekWaveletFwdSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWTFwd_32f_C3R(const float* src, int32_t srcStride, float* approxBand,
    int32_t approxStride, float* vertDetailBand, int32_t vertDetailStride, float* horzDetailBand,
    int32_t horzDetailStride, float* diagDetailBand, int32_t diagDetailStride,
    VekImageSize bandSize, const VekWaveletFwdSpec* spec, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWTInv_32f_C1R(const float* approxBand, int32_t approxStride,
    const float* vertDetailBand, int32_t vertDetailStride, const float* horzDetailBand,
    int32_t horzDetailStride, const float* diagDetailBand, int32_t diagDetailStride,
    VekImageSize bandSize, float* dst, int32_t dstStride, const VekWaveletInvSpec* spec,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWTInv_32f_C3R(const float* approxBand, int32_t approxStride,
    const float* vertDetailBand, int32_t vertDetailStride, const float* horzDetailBand,
    int32_t horzDetailStride, const float* diagDetailBand, int32_t diagDetailStride,
    VekImageSize bandSize, float* dst, int32_t dstStride, const VekWaveletInvSpec* spec,
    uint8_t* workBuffer);

#endif
