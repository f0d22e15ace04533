/* Mirror images, flipped about an axis or, with one channel, about a diagonal. Pixels move whole; of AC4 images all but
   the alpha, which stays where it is. */
#ifndef VEK_MIRROR_H
#define VEK_MIRROR_H

#include "types.h"

typedef int32_t VekFlipAxis;
enum {
  vekFlipTopBottom = 0,    /* the order of the rows reversed */
  vekFlipLeftRight = 1,    /* the order of the pixels in each row reversed */
  vekFlipBoth = 2,         /* a half turn */
  vekFlipMainDiagonal = 3, /* the first source row becomes the first column */
  vekFlipAntiDiagonal = 4  /* the first source row becomes the last column, upside down */
};

/* Writes the mirror image of `src` to `dst`. For the two diagonals, which only C1 images have, `roi` is the size of the
   destination, and the images may not overlap (vekStatusCombinationNotImplemented). Refuses null pointers, empty sizes,
   unknown axes (vekStatusBadAxis), and images of one row where rows change places, or of one column where columns do;
   for the diagonals also strides that are not positive multiples of the element's size. */
VEKAPI(VekStatus) vekiMirror_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_8u_AC4R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_16u_AC4R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi, VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi, VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi, VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_16s_AC4R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi, VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_32s_C1R(const int32_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi, VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_32s_C3R(const int32_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi, VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_32s_C4R(const int32_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi, VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_32s_AC4R(const int32_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi, VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_32f_C1R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi, VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_32f_C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi, VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_32f_C4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi, VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_32f_AC4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi, VekFlipAxis flipAxis);

/* The same in place, without the diagonals. */
VEKAPI(VekStatus) vekiMirror_8u_C1IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_8u_C3IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_8u_C4IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_8u_AC4IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_16u_C1IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_16u_C3IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_16u_C4IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_16u_AC4IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_16s_C1IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_16s_C3IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_16s_C4IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_16s_AC4IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_32s_C1IR(int32_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_32s_C3IR(int32_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_32s_C4IR(int32_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_32s_AC4IR(int32_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_32f_C1IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_32f_C3IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_32f_C4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    VekFlipAxis flipAxis);
VEKAPI(VekStatus) vekiMirror_32f_AC4IR(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    VekFlipAxis flipAxis);

#endif
