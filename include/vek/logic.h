/* Bitwise logic and shifts.

   All refuse, in this order, null pointers, strides below 1 and empty sizes. Constants are one value, or an array with
   one per channel (three of them for AC4). */
#ifndef VEK_LOGIC_H
#define VEK_LOGIC_H

#include "types.h"

/* Each bit of the result is set where both sources have it set. */
VEKAPI(VekStatus) vekiAnd_8u_C1R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* Channels don't mix: a bit of the result depends on the same bit of the same channel in both
   sources. So 0xF0 and 0x3C give 0x30 in whichever channel they meet. */
VEKAPI(VekStatus) vekiAnd_8u_C3R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* The fourth channel is combined like the others. If it holds an opacity, 0xFF and 0x80 leave 0x80
   there; take the AC4 form where that is not wanted. */
VEKAPI(VekStatus) vekiAnd_8u_C4R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* Pixels have four elements, as in C4 images, so rows are as long as there. By the rule for
   constants above, three channels take part; don't count on a combined fourth value in dst. */
VEKAPI(VekStatus) vekiAnd_8u_AC4R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* srcDst is the second source and receives the result, so its old pixels are lost, while src is
   only read. And is symmetric, so it makes no difference to the result which image is named first. */
VEKAPI(VekStatus) vekiAnd_8u_C1IR(const uint8_t* src, int32_t srcStride, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
/* A second call with the same src changes nothing more, because (a & b) & b is a & b. Bits once
   cleared in srcDst stay cleared, whatever images follow. */
VEKAPI(VekStatus) vekiAnd_8u_C3IR(const uint8_t* src, int32_t srcStride, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAnd_8u_C4IR(const uint8_t* src, int32_t srcStride, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAnd_8u_AC4IR(const uint8_t* src, int32_t srcStride, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
/* No bit moves to another place, so there is no carry between the two bytes of an element: 0xFF00
   and 0x0FF0 give 0x0F00. */
VEKAPI(VekStatus) vekiAnd_16u_C1R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi);
/* And, Or and Xor come for 8u, 16u and 32s here. Pixels of 16 signed bits have no form of their
   own, but the 16u ones compute the same bits, as the sign bit is treated like the rest. */
VEKAPI(VekStatus) vekiAnd_16u_C3R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAnd_16u_C4R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAnd_16u_AC4R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAnd_16u_C1IR(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAnd_16u_C3IR(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAnd_16u_C4IR(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAnd_16u_AC4IR(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
/* The sign bit is combined like any other, so a result is negative only where both sources are.
   For instance, -8 and 13 give 8, and -1, which has all bits set, leaves the other source as it
   is. */
VEKAPI(VekStatus) vekiAnd_32s_C1R(const int32_t* src1, int32_t src1Stride, const int32_t* src2,
    int32_t src2Stride, int32_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAnd_32s_C3R(const int32_t* src1, int32_t src1Stride, const int32_t* src2,
    int32_t src2Stride, int32_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAnd_32s_C4R(const int32_t* src1, int32_t src1Stride, const int32_t* src2,
    int32_t src2Stride, int32_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAnd_32s_AC4R(const int32_t* src1, int32_t src1Stride, const int32_t* src2,
    int32_t src2Stride, int32_t* dst, int32_t dstStride, VekImageSize roi);
/* As src is const and srcDst is not, the image to be kept belongs in src. Mixing them up yields
   the same pixels but overwrites the wrong image. */
VEKAPI(VekStatus) vekiAnd_32s_C1IR(const int32_t* src, int32_t srcStride, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAnd_32s_C3IR(const int32_t* src, int32_t srcStride, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAnd_32s_C4IR(const int32_t* src, int32_t srcStride, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAnd_32s_AC4IR(const int32_t* src, int32_t srcStride, int32_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);

/* Each bit of the result is set where one source or both have it set. */
VEKAPI(VekStatus) vekiOr_8u_C1R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* 0xF0 and 0x3C give 0xFC. This is no addition: equal bits don't carry, 0x01 and 0x01 give 0x01,
   so nothing can overflow and nothing needs to saturate. */
VEKAPI(VekStatus) vekiOr_8u_C3R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* A fourth channel that is 0xFF in either source is 0xFF in the result, since a set bit in one of
   them is enough. */
VEKAPI(VekStatus) vekiOr_8u_C4R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* The strides are those of pixels with four elements, though three channels are what the operation
   is about. Use C4 if the fourth must be combined too. */
VEKAPI(VekStatus) vekiOr_8u_AC4R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* Suits the merging of several masks into one: start with zeros in srcDst and call this once per
   mask. The order of the masks doesn't matter, and a mask given twice does no harm. */
VEKAPI(VekStatus) vekiOr_8u_C1IR(const uint8_t* src, int32_t srcStride, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiOr_8u_C3IR(const uint8_t* src, int32_t srcStride, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiOr_8u_C4IR(const uint8_t* src, int32_t srcStride, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiOr_8u_AC4IR(const uint8_t* src, int32_t srcStride, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
/* Joins fields that occupy different bits: 0x1200 and 0x0034 give 0x1234. Where the fields
   overlap, the bits blend and the sources can't be told apart any more. */
VEKAPI(VekStatus) vekiOr_16u_C1R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiOr_16u_C3R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiOr_16u_C4R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiOr_16u_AC4R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiOr_16u_C1IR(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiOr_16u_C3IR(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiOr_16u_C4IR(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiOr_16u_AC4IR(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
/* A result is negative as soon as one source is, because a single set sign bit suffices: -8 and 5
   give -3. With And, both would have to be negative. */
VEKAPI(VekStatus) vekiOr_32s_C1R(const int32_t* src1, int32_t src1Stride, const int32_t* src2,
    int32_t src2Stride, int32_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiOr_32s_C3R(const int32_t* src1, int32_t src1Stride, const int32_t* src2,
    int32_t src2Stride, int32_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiOr_32s_C4R(const int32_t* src1, int32_t src1Stride, const int32_t* src2,
    int32_t src2Stride, int32_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiOr_32s_AC4R(const int32_t* src1, int32_t src1Stride, const int32_t* src2,
    int32_t src2Stride, int32_t* dst, int32_t dstStride, VekImageSize roi);
/* Zeros in src leave srcDst as it was, and -1 turns the element into -1, whatever it held before. */
VEKAPI(VekStatus) vekiOr_32s_C1IR(const int32_t* src, int32_t srcStride, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiOr_32s_C3IR(const int32_t* src, int32_t srcStride, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiOr_32s_C4IR(const int32_t* src, int32_t srcStride, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiOr_32s_AC4IR(const int32_t* src, int32_t srcStride, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);

/* Each bit of the result is set where just one of the sources has it set. */
VEKAPI(VekStatus) vekiXor_8u_C1R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* 0xF0 and 0x3C give 0xCC. Equal elements give 0, so what is not 0 in the result marks where, and
   in which channel, the two images differ. */
VEKAPI(VekStatus) vekiXor_8u_C3R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* For a comparison of images this includes the fourth channel: pixels that look alike but differ
   there don't come out as all zeros. */
VEKAPI(VekStatus) vekiXor_8u_C4R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* A difference in the fourth channel is not to be looked for in this result, as three channels
   take part. C4 covers all of them. */
VEKAPI(VekStatus) vekiXor_8u_AC4R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* A second call with the same src undoes the first: 0x3C with 0xF0 becomes 0xCC, and with 0xF0
   again 0x3C. So, unlike And and Or in place, this one must not be repeated carelessly. */
VEKAPI(VekStatus) vekiXor_8u_C1IR(const uint8_t* src, int32_t srcStride, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiXor_8u_C3IR(const uint8_t* src, int32_t srcStride, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiXor_8u_C4IR(const uint8_t* src, int32_t srcStride, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiXor_8u_AC4IR(const uint8_t* src, int32_t srcStride, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
/* The result shows which bits differ, not by how much: 0x0100 and 0x00FF, though neighbours in
   value, give 0x01FF. */
VEKAPI(VekStatus) vekiXor_16u_C1R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiXor_16u_C3R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiXor_16u_C4R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiXor_16u_AC4R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiXor_16u_C1IR(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiXor_16u_C3IR(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiXor_16u_C4IR(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiXor_16u_AC4IR(const uint16_t* src, int32_t srcStride, uint16_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);
/* A result is negative where the signs of the sources differ, because the sign bit is then set in
   just one: -1 and 5 give -6. Two negative sources give a result of 0 or more. */
VEKAPI(VekStatus) vekiXor_32s_C1R(const int32_t* src1, int32_t src1Stride, const int32_t* src2,
    int32_t src2Stride, int32_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiXor_32s_C3R(const int32_t* src1, int32_t src1Stride, const int32_t* src2,
    int32_t src2Stride, int32_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiXor_32s_C4R(const int32_t* src1, int32_t src1Stride, const int32_t* src2,
    int32_t src2Stride, int32_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiXor_32s_AC4R(const int32_t* src1, int32_t src1Stride, const int32_t* src2,
    int32_t src2Stride, int32_t* dst, int32_t dstStride, VekImageSize roi);
/* No bits are lost, as the old srcDst can be had back from the result and src. That holds only as
   long as src itself is still unchanged. */
VEKAPI(VekStatus) vekiXor_32s_C1IR(const int32_t* src, int32_t srcStride, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiXor_32s_C3IR(const int32_t* src, int32_t srcStride, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiXor_32s_C4IR(const int32_t* src, int32_t srcStride, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiXor_32s_AC4IR(const int32_t* src, int32_t srcStride, int32_t* srcDst,
    int32_t srcDstStride, VekImageSize roi);

/* And, or and exclusive or of an image and constants. */
VEKAPI(VekStatus) vekiAndC_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi);
/* values[c] applies to channel c of each pixel. With 0xFF, 0x00 and 0xF0, the pixel (0x12, 0x34,
   0x56) becomes (0x12, 0x00, 0x50): all ones keep a channel, and zero clears it. */
VEKAPI(VekStatus) vekiAndC_8u_C3R(const uint8_t* src, int32_t srcStride, const uint8_t* values, uint8_t* dst,
    int32_t dstStride, VekImageSize roi);
/* values must have four elements; an array made for C3 or AC4 is one too short. To keep the fourth
   channel as it is, give 0xFF for it. */
VEKAPI(VekStatus) vekiAndC_8u_C4R(const uint8_t* src, int32_t srcStride, const uint8_t* values, uint8_t* dst,
    int32_t dstStride, VekImageSize roi);
/* Three elements are enough here, though pixels have four. A mask for the fourth channel has no
   place in this form; it needs C4. */
VEKAPI(VekStatus) vekiAndC_8u_AC4R(const uint8_t* src, int32_t srcStride, const uint8_t* values, uint8_t* dst,
    int32_t dstStride, VekImageSize roi);
/* In place, the constant comes before the image, not between source and destination. It is passed
   by value, so srcDst is the one pointer that can be refused. With 0xF0, 0xAB becomes 0xA0. */
VEKAPI(VekStatus) vekiAndC_8u_C1IR(uint8_t value, uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi);
/* Both pointers have the same element type, so the compiler doesn't notice if an array that is not
   const is swapped with the image. The constants come first. */
VEKAPI(VekStatus) vekiAndC_8u_C3IR(const uint8_t* values, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAndC_8u_C4IR(const uint8_t* values, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAndC_8u_AC4IR(const uint8_t* values, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
/* The constant has the width of the pixels. A wider one is cut to its low 16 bits by the
   conversion before the call: 0x1FFFF arrives as 0xFFFF and masks nothing. */
VEKAPI(VekStatus) vekiAndC_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t value, uint16_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAndC_16u_C3R(const uint16_t* src, int32_t srcStride, const uint16_t* values,
    uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAndC_16u_C4R(const uint16_t* src, int32_t srcStride, const uint16_t* values,
    uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAndC_16u_AC4R(const uint16_t* src, int32_t srcStride, const uint16_t* values,
    uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAndC_16u_C1IR(uint16_t value, uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAndC_16u_C3IR(const uint16_t* values, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAndC_16u_C4IR(const uint16_t* values, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAndC_16u_AC4IR(const uint16_t* values, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
/* Negative constants make handy masks: -16 has all but the lowest four bits set and so rounds down
   to a multiple of 16. 37 becomes 32, and -5 becomes -16. */
VEKAPI(VekStatus) vekiAndC_32s_C1R(const int32_t* src, int32_t srcStride, int32_t value, int32_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAndC_32s_C3R(const int32_t* src, int32_t srcStride, const int32_t* values, int32_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAndC_32s_C4R(const int32_t* src, int32_t srcStride, const int32_t* values, int32_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAndC_32s_AC4R(const int32_t* src, int32_t srcStride, const int32_t* values, int32_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiAndC_32s_C1IR(int32_t value, int32_t* srcDst, int32_t srcDstStride, VekImageSize roi);
/* Each channel can have its own mask: -1 keeps one whole, including its sign, while 0x7FFFFFFF
   clears the sign bit, which turns -1 into 2147483647 and not into 1. */
VEKAPI(VekStatus) vekiAndC_32s_C3IR(const int32_t* values, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAndC_32s_C4IR(const int32_t* values, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiAndC_32s_AC4IR(const int32_t* values, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiOrC_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi);
/* Zero leaves a channel alone, and 0xFF fills it. With 0, 0 and 0xFF, the pixel (1, 2, 3) becomes
   (1, 2, 255). */
VEKAPI(VekStatus) vekiOrC_8u_C3R(const uint8_t* src, int32_t srcStride, const uint8_t* values, uint8_t* dst,
    int32_t dstStride, VekImageSize roi);
/* With 0, 0, 0 and 0xFF this fills the fourth channel and leaves the colours as they are. AC4
   can't do that, since it has no constant for that channel. */
VEKAPI(VekStatus) vekiOrC_8u_C4R(const uint8_t* src, int32_t srcStride, const uint8_t* values, uint8_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiOrC_8u_AC4R(const uint8_t* src, int32_t srcStride, const uint8_t* values, uint8_t* dst,
    int32_t dstStride, VekImageSize roi);
/* With 0x01 every element becomes odd: 6 turns into 7, and 7 stays. Calling again with the same
   constant has no further effect. */
VEKAPI(VekStatus) vekiOrC_8u_C1IR(uint8_t value, uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiOrC_8u_C3IR(const uint8_t* values, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiOrC_8u_C4IR(const uint8_t* values, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiOrC_8u_AC4IR(const uint8_t* values, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
/* Can set a flag in a bit that the data leave free: 0x8000 turns 0x0123 into 0x8123. AndC with
   0x7FFF takes it away again, provided the bit was clear before. */
VEKAPI(VekStatus) vekiOrC_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t value, uint16_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiOrC_16u_C3R(const uint16_t* src, int32_t srcStride, const uint16_t* values, uint16_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiOrC_16u_C4R(const uint16_t* src, int32_t srcStride, const uint16_t* values, uint16_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiOrC_16u_AC4R(const uint16_t* src, int32_t srcStride, const uint16_t* values,
    uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiOrC_16u_C1IR(uint16_t value, uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiOrC_16u_C3IR(const uint16_t* values, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiOrC_16u_C4IR(const uint16_t* values, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiOrC_16u_AC4IR(const uint16_t* values, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
/* INT32_MIN sets just the sign bit, which doesn't negate the number: 5 becomes -2147483643, not
   -5. A constant of -1 makes every element -1. */
VEKAPI(VekStatus) vekiOrC_32s_C1R(const int32_t* src, int32_t srcStride, int32_t value, int32_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiOrC_32s_C3R(const int32_t* src, int32_t srcStride, const int32_t* values, int32_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiOrC_32s_C4R(const int32_t* src, int32_t srcStride, const int32_t* values, int32_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiOrC_32s_AC4R(const int32_t* src, int32_t srcStride, const int32_t* values, int32_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiOrC_32s_C1IR(int32_t value, int32_t* srcDst, int32_t srcDstStride, VekImageSize roi);
/* Three constants in the type of the pixels, with 0 for a channel that is to stay. A negative
   constant makes its whole channel negative, as it brings the sign bit along. */
VEKAPI(VekStatus) vekiOrC_32s_C3IR(const int32_t* values, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiOrC_32s_C4IR(const int32_t* values, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiOrC_32s_AC4IR(const int32_t* values, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiXorC_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t value, uint8_t* dst,
    int32_t dstStride, VekImageSize roi);
/* All ones invert a channel, and zero leaves it. With 0xFF, 0 and 0, the pixel (10, 20, 30)
   becomes (245, 20, 30). */
VEKAPI(VekStatus) vekiXorC_8u_C3R(const uint8_t* src, int32_t srcStride, const uint8_t* values, uint8_t* dst,
    int32_t dstStride, VekImageSize roi);
/* With 0xFF three times and then 0, the colours are inverted and the fourth channel is explicitly
   kept as it was. */
VEKAPI(VekStatus) vekiXorC_8u_C4R(const uint8_t* src, int32_t srcStride, const uint8_t* values, uint8_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiXorC_8u_AC4R(const uint8_t* src, int32_t srcStride, const uint8_t* values, uint8_t* dst,
    int32_t dstStride, VekImageSize roi);
/* 0x80 flips the top bit, which shifts values by half the range: 200 becomes 72, and a second call
   makes it 200 again. */
VEKAPI(VekStatus) vekiXorC_8u_C1IR(uint8_t value, uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiXorC_8u_C3IR(const uint8_t* values, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiXorC_8u_C4IR(const uint8_t* values, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiXorC_8u_AC4IR(const uint8_t* values, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
/* With 0xFFFF this is the complement, for which Not has no 16-bit form here: 0x00FF becomes
   0xFF00, which is 65535 minus the old value. */
VEKAPI(VekStatus) vekiXorC_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t value, uint16_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiXorC_16u_C3R(const uint16_t* src, int32_t srcStride, const uint16_t* values,
    uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiXorC_16u_C4R(const uint16_t* src, int32_t srcStride, const uint16_t* values,
    uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiXorC_16u_AC4R(const uint16_t* src, int32_t srcStride, const uint16_t* values,
    uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiXorC_16u_C1IR(uint16_t value, uint16_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiXorC_16u_C3IR(const uint16_t* values, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiXorC_16u_C4IR(const uint16_t* values, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiXorC_16u_AC4IR(const uint16_t* values, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
/* A constant of -1 gives the complement, which is not the negative but one less than that: 5
   becomes -6, and 0 becomes -1. */
VEKAPI(VekStatus) vekiXorC_32s_C1R(const int32_t* src, int32_t srcStride, int32_t value, int32_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiXorC_32s_C3R(const int32_t* src, int32_t srcStride, const int32_t* values, int32_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiXorC_32s_C4R(const int32_t* src, int32_t srcStride, const int32_t* values, int32_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiXorC_32s_AC4R(const int32_t* src, int32_t srcStride, const int32_t* values, int32_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiXorC_32s_C1IR(int32_t value, int32_t* srcDst, int32_t srcDstStride, VekImageSize roi);
/* Calling twice with the same constants restores the image, channel by channel, so a toggled bit
   needs no copy of the old pixels. */
VEKAPI(VekStatus) vekiXorC_32s_C3IR(const int32_t* values, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiXorC_32s_C4IR(const int32_t* values, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiXorC_32s_AC4IR(const int32_t* values, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);

/* The complement of every bit. */
VEKAPI(VekStatus) vekiNot_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
/* For unsigned bytes the complement is 255 minus the value, so 10 becomes 245 and a picture turns
   into its negative. */
VEKAPI(VekStatus) vekiNot_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
/* The fourth channel is inverted as well. If it holds an opacity, 255 becomes 0 and opaque pixels
   turn transparent; AC4 is the form for such images. */
VEKAPI(VekStatus) vekiNot_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiNot_8u_AC4R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
/* With no second operand, one pointer and one stride are all there is to check. A second call
   brings the old pixels back. */
VEKAPI(VekStatus) vekiNot_8u_C1IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiNot_8u_C3IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiNot_8u_C4IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiNot_8u_AC4IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi);

/* Shifts to the left. Bits shifted out are lost, and any count will do. */
VEKAPI(VekStatus) vekiLShiftC_8u_C1R(const uint8_t* src, int32_t srcStride, uint32_t count, uint8_t* dst,
    int32_t dstStride, VekImageSize roi);
/* counts are 32-bit numbers whatever the pixels' type, so an array of pixel elements won't do.
   With 1, 0 and 4, a pixel of 0x81 in all channels becomes (0x02, 0x81, 0x10). */
VEKAPI(VekStatus) vekiLShiftC_8u_C3R(const uint8_t* src, int32_t srcStride, const uint32_t* counts,
    uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* Needs four counts; 0 leaves a channel as it is, which is how to spare the fourth here. */
VEKAPI(VekStatus) vekiLShiftC_8u_C4R(const uint8_t* src, int32_t srcStride, const uint32_t* counts,
    uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* Three counts, one for each channel that takes part. The fourth has none, so it can't be shifted
   with this form. */
VEKAPI(VekStatus) vekiLShiftC_8u_AC4R(const uint8_t* src, int32_t srcStride, const uint32_t* counts,
    uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* From a count of 8 on, no bit of a byte is left and the result is 0. In C itself, shifting by the
   operand's width or more is undefined, but callers needn't limit the count here. */
VEKAPI(VekStatus) vekiLShiftC_8u_C1IR(uint32_t count, uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiLShiftC_8u_C3IR(const uint32_t* counts, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiLShiftC_8u_C4IR(const uint32_t* counts, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiLShiftC_8u_AC4IR(const uint32_t* counts, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
/* Multiplies by a power of two, but wraps round instead of stopping at the largest value: 40000
   shifted by 1 gives 14464, which is 80000 - 65536. */
VEKAPI(VekStatus) vekiLShiftC_16u_C1R(const uint16_t* src, int32_t srcStride, uint32_t count, uint16_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiLShiftC_16u_C3R(const uint16_t* src, int32_t srcStride, const uint32_t* counts,
    uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiLShiftC_16u_C4R(const uint16_t* src, int32_t srcStride, const uint32_t* counts,
    uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiLShiftC_16u_AC4R(const uint16_t* src, int32_t srcStride, const uint32_t* counts,
    uint16_t* dst, int32_t dstStride, VekImageSize roi);
/* Shifts in place add up: one by 3 and then one by 2 do the same as a single one by 5. */
VEKAPI(VekStatus) vekiLShiftC_16u_C1IR(uint32_t count, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiLShiftC_16u_C3IR(const uint32_t* counts, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiLShiftC_16u_C4IR(const uint32_t* counts, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiLShiftC_16u_AC4IR(const uint32_t* counts, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
/* The sign can change, as the bit below moves into its place: 0x40000000 shifted by 1 becomes
   INT32_MIN. Small numbers are simply multiplied, so -3 becomes -6. */
VEKAPI(VekStatus) vekiLShiftC_32s_C1R(const int32_t* src, int32_t srcStride, uint32_t count, int32_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiLShiftC_32s_C3R(const int32_t* src, int32_t srcStride, const uint32_t* counts,
    int32_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiLShiftC_32s_C4R(const int32_t* src, int32_t srcStride, const uint32_t* counts,
    int32_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiLShiftC_32s_AC4R(const int32_t* src, int32_t srcStride, const uint32_t* counts,
    int32_t* dst, int32_t dstStride, VekImageSize roi);
/* The count is unsigned, so a negative one doesn't shift the other way: -1 arrives as 4294967295
   and leaves nothing but zeros. */
VEKAPI(VekStatus) vekiLShiftC_32s_C1IR(uint32_t count, int32_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiLShiftC_32s_C3IR(const uint32_t* counts, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiLShiftC_32s_C4IR(const uint32_t* counts, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiLShiftC_32s_AC4IR(const uint32_t* counts, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);

/* Shifts to the right: of signed elements, with copies of the sign coming in. Any count will do. */
VEKAPI(VekStatus) vekiRShiftC_8u_C1R(const uint8_t* src, int32_t srcStride, uint32_t count, uint8_t* dst,
    int32_t dstStride, VekImageSize roi);
/* Divides unsigned elements by powers of two and drops the remainder. With counts of 1, 2 and 3, a
   pixel of 200 in all channels becomes (100, 50, 25), and one of 7 becomes (3, 1, 0). */
VEKAPI(VekStatus) vekiRShiftC_8u_C3R(const uint8_t* src, int32_t srcStride, const uint32_t* counts,
    uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* The fourth channel has its own count and is shifted too; with 0 it keeps its value. */
VEKAPI(VekStatus) vekiRShiftC_8u_C4R(const uint8_t* src, int32_t srcStride, const uint32_t* counts,
    uint8_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiRShiftC_8u_AC4R(const uint8_t* src, int32_t srcStride, const uint32_t* counts,
    uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* The low bits are gone for good, so a shift back to the left doesn't restore the image: 0xAB
   shifted by 4 is 0x0A, and back again 0xA0. */
VEKAPI(VekStatus) vekiRShiftC_8u_C1IR(uint32_t count, uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiRShiftC_8u_C3IR(const uint32_t* counts, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiRShiftC_8u_C4IR(const uint32_t* counts, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiRShiftC_8u_AC4IR(const uint32_t* counts, uint8_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
/* Zeros come in at the top, since the elements have no sign: 0x8000 shifted by 15 gives 1. The
   same bits in the 16s form are -32768 and give -1, so the two are not interchangeable, unlike in
   the logic functions. */
VEKAPI(VekStatus) vekiRShiftC_16u_C1R(const uint16_t* src, int32_t srcStride, uint32_t count, uint16_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiRShiftC_16u_C3R(const uint16_t* src, int32_t srcStride, const uint32_t* counts,
    uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiRShiftC_16u_C4R(const uint16_t* src, int32_t srcStride, const uint32_t* counts,
    uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiRShiftC_16u_AC4R(const uint16_t* src, int32_t srcStride, const uint32_t* counts,
    uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiRShiftC_16u_C1IR(uint32_t count, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiRShiftC_16u_C3IR(const uint32_t* counts, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiRShiftC_16u_C4IR(const uint32_t* counts, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiRShiftC_16u_AC4IR(const uint32_t* counts, uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
/* Rounds towards minus infinity, where division in C rounds towards zero: -5 shifted by 1 gives
   -3, but -5 / 2 is -2. For elements of 0 and up the two agree. */
VEKAPI(VekStatus) vekiRShiftC_16s_C1R(const int16_t* src, int32_t srcStride, uint32_t count, int16_t* dst,
    int32_t dstStride, VekImageSize roi);
/* The counts stay unsigned although the pixels are signed, and each channel can be scaled down by
   a different power of two. */
VEKAPI(VekStatus) vekiRShiftC_16s_C3R(const int16_t* src, int32_t srcStride, const uint32_t* counts,
    int16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiRShiftC_16s_C4R(const int16_t* src, int32_t srcStride, const uint32_t* counts,
    int16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiRShiftC_16s_AC4R(const int16_t* src, int32_t srcStride, const uint32_t* counts,
    int16_t* dst, int32_t dstStride, VekImageSize roi);
/* From 15 on, only copies of the sign are left: negative elements become -1 and the others 0.
   Larger counts give the same. */
VEKAPI(VekStatus) vekiRShiftC_16s_C1IR(uint32_t count, int16_t* srcDst, int32_t srcDstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiRShiftC_16s_C3IR(const uint32_t* counts, int16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiRShiftC_16s_C4IR(const uint32_t* counts, int16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiRShiftC_16s_AC4IR(const uint32_t* counts, int16_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
/* Negative elements never reach 0, however often they are shifted: -256 by 8 gives -1, and that
   stays -1. Code that waits for zeros must allow for this. */
VEKAPI(VekStatus) vekiRShiftC_32s_C1R(const int32_t* src, int32_t srcStride, uint32_t count, int32_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiRShiftC_32s_C3R(const int32_t* src, int32_t srcStride, const uint32_t* counts,
    int32_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiRShiftC_32s_C4R(const int32_t* src, int32_t srcStride, const uint32_t* counts,
    int32_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiRShiftC_32s_AC4R(const int32_t* src, int32_t srcStride, const uint32_t* counts,
    int32_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiRShiftC_32s_C1IR(uint32_t count, int32_t* srcDst, int32_t srcDstStride, VekImageSize roi);
/* The counts come first and the pixels second; both are 32 bits wide but differ in sign, so they
   are separate pointer types. */
VEKAPI(VekStatus) vekiRShiftC_32s_C3IR(const uint32_t* counts, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiRShiftC_32s_C4IR(const uint32_t* counts, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);
/* Takes three counts for pixels of four elements. An array for C4 fits too, but its last count has
   no channel to act on. */
VEKAPI(VekStatus) vekiRShiftC_32s_AC4IR(const uint32_t* counts, int32_t* srcDst, int32_t srcDstStride,
    VekImageSize roi);

#endif
