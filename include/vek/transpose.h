/* Transposition: rows become columns. Strides are not tested. */
#ifndef VEK_TRANSPOSE_H
#define VEK_TRANSPOSE_H

#include "types.h"

/* Writes the transpose of `src`, whose size is `roi`, to `dst`, which is roi.height wide and roi.width high. Refuses
   null pointers and empty sizes. */
VEKAPI(VekStatus) vekiTranspose_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
/* `roi` counts pixels and describes the source, while strides count bytes. For 640 x 480, a source
   row holds 640 * 3 = 1920 bytes but a destination row only 480 * 3 = 1440, so each stride has its
   own lower bound, and the caller must keep it. */
VEKAPI(VekStatus) vekiTranspose_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiTranspose_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
/* Strides stay in bytes although the pointers are to 16-bit elements: 640 pixels need a stride of
   at least 1280. Adding the stride to a `uint16_t*` would advance twice as far as one row. */
VEKAPI(VekStatus) vekiTranspose_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiTranspose_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiTranspose_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi);
/* Transposition only moves elements, so the sign plays no part. The function has its own name
   because `extern "C"` permits no overloads by element type. */
VEKAPI(VekStatus) vekiTranspose_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiTranspose_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiTranspose_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiTranspose_32s_C1R(const int32_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiTranspose_32s_C3R(const int32_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiTranspose_32s_C4R(const int32_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiTranspose_32f_C1R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiTranspose_32f_C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
/* The widest pixel here, 4 * 4 = 16 bytes: for 640 x 480, a source row takes 10240 bytes and a
   destination row 7680. */
VEKAPI(VekStatus) vekiTranspose_32f_C4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);

/* The same in place, for square images only. */
VEKAPI(VekStatus) vekiTranspose_8u_C1IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi);
/* One stride serves before and after because a square image keeps its row length. The pixel at x =
   2, y = 0 trades places with the one at x = 0, y = 2, and the diagonal stays. */
VEKAPI(VekStatus) vekiTranspose_8u_C3IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiTranspose_8u_C4IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiTranspose_16u_C1IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiTranspose_16u_C3IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiTranspose_16u_C4IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiTranspose_16s_C1IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiTranspose_16s_C3IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiTranspose_16s_C4IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiTranspose_32s_C1IR(int32_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiTranspose_32s_C3IR(int32_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiTranspose_32s_C4IR(int32_t* srcDst, int32_t srcDstStride, VekImageSize roi);
/* A second call with the same arguments restores the image. */
VEKAPI(VekStatus) vekiTranspose_32f_C1IR(float* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiTranspose_32f_C3IR(float* srcDst, int32_t srcDstStride, VekImageSize roi);
/* For 512 x 512, `srcDstStride` must be at least 512 * 16 = 8192 bytes. */
VEKAPI(VekStatus) vekiTranspose_32f_C4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi);

#endif
