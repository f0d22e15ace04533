/* Wiener filter: removes noise where the picture is smooth, and leaves edges and texture. Each pixel moves towards the
   mean of the window around it, all the way where the window varies no more than the noise does. */
#ifndef VEK_WIENER_H
#define VEK_WIENER_H

#include "types.h"

/* The size of the work buffer, for 1, 3 or 4 channels (AC4 has 4). Refuses a null pointer, empty images, other numbers
   of channels, masks below 2 x 2 pixels (vekStatusInvalidMask), and sizes that can't be told
   (vekStatusInvalidSize). */
VEKAPI(VekStatus) vekiFilterWienerGetBufferSize(VekImageSize roi, VekImageSize maskSize,
    int32_t channelCount, int32_t* bufferSize);

/* The window of a pixel has anchor.x columns to its right and anchor.y rows below it, the others of maskSize to its
   left and above. All pixels that windows reach are read, also beyond the region; this does not work in place.
   `noise` is the variance of the noise in each colour, over the square of the range of values: 255 for 8u, 65535 for
   16s, for 32f that of the pixels read. If any level is below 2^-23, such as 0, all are estimated from the image, and
   the estimates written there; so 16s can't be told of noise below 22.6 levels, nor 32f below a 2,900th of the range:
   limit bright pixels first. Colours without noise are copied. Floats from 2^64 on mark pixels without a value: these
   and their neighbours stay as they are. Marks such as -9999 widen the range instead. The range of 32f is that of all
   colours; a picture that is filtered in bands or tiles has another one in each.
   Refuses null pointers, empty images, masks below 2 x 2 pixels (vekStatusInvalidMask), anchors outside the mask,
   strides below 1, and levels below 0, from 1 up or not a number (vekStatusBadNoiseLevel). */
VEKAPI(VekStatus) vekiFilterWiener_16s_AC4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekImagePoint anchor, float* noise,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterWiener_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekImagePoint anchor, float* noise,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterWiener_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekImagePoint anchor, float* noise,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterWiener_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekImagePoint anchor, float* noise,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterWiener_32f_AC4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekImagePoint anchor, float* noise,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterWiener_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekImagePoint anchor, float* noise,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterWiener_32f_C3R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekImagePoint anchor, float* noise,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterWiener_32f_C4R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekImagePoint anchor, float* noise,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterWiener_8u_AC4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekImagePoint anchor, float* noise,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterWiener_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekImagePoint anchor, float* noise,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterWiener_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekImagePoint anchor, float* noise,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiFilterWiener_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekImageSize maskSize, VekImagePoint anchor, float* noise,
    uint8_t* workBuffer);

#endif
