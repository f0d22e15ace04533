/* Windows: images become weaker toward their edges, as transforms want it. The work buffer's size comes from the query.
   All functions refuse null pointers, images of fewer than 3 pixels either way, and strides below 1, in this order. */
#ifndef VEK_WINDOW_H
#define VEK_WINDOW_H

#include "types.h"

/* Separable windows: each pixel times a weight for its column and one for its row. Bartlett weights fall in a line from
   1 in the middle to 0 at the edges; Hamming weights follow a cosine, from 1 to 0.08. */
VEKAPI(VekStatus) vekiWinBartlettSep_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWinBartlettSep_8u_C1IR(uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWinBartlettSep_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWinBartlettSep_16u_C1IR(uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWinBartlettSep_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWinBartlettSep_32f_C1IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWinHammingSep_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWinHammingSep_8u_C1IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWinHammingSep_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWinHammingSep_16u_C1IR(uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWinHammingSep_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWinHammingSep_32f_C1IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint8_t* workBuffer);

/* Elliptic windows: the weight falls with the distance from the image's centre, to an ellipse that touches its edges;
   for odd sizes the middle row and column weigh more. Beyond it weights are 0 (Bartlett) or 0.08 (Hamming). */
VEKAPI(VekStatus) vekiWinBartlett_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWinBartlett_8u_C1IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWinBartlett_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWinBartlett_16u_C1IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWinBartlett_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWinBartlett_32f_C1IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWinHamming_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWinHamming_8u_C1IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWinHamming_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWinHamming_16u_C1IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWinHamming_32f_C1R(const float* src, int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiWinHamming_32f_C1IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    uint8_t* workBuffer);

VEKAPI(VekStatus) vekiWinBartlettGetBufferSize(VekElementType elementType, VekImageSize roi,
    int32_t* bufferSize);
VEKAPI(VekStatus) vekiWinBartlettSepGetBufferSize(VekElementType elementType, VekImageSize roi,
    int32_t* bufferSize);
VEKAPI(VekStatus) vekiWinHammingGetBufferSize(VekElementType elementType, VekImageSize roi,
    int32_t* bufferSize);
VEKAPI(VekStatus) vekiWinHammingSepGetBufferSize(VekElementType elementType, VekImageSize roi,
    int32_t* bufferSize);

#endif
