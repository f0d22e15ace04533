/* Moving pixels without changing them. Strides are not tested: 0 repeats a row, a negative one walks upward. */
#ifndef VEK_COPY_H
#define VEK_COPY_H

#include "types.h"

/* Copies an image. Refuses null pointers and empty sizes. */
VEKAPI(VekStatus) vekiCopy_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32s_C1R(const int32_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32s_C3R(const int32_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32s_C4R(const int32_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32f_C1R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32f_C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32f_C4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);

#endif
