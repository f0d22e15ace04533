/* Filling images. Strides are not tested: 0 repeats a row, a negative one walks upward. All refuse null pointers and
   empty sizes. */
#ifndef VEK_SET_H
#define VEK_SET_H

#include "types.h"

/* Sets every pixel to `value`, one element per channel; alpha is left alone where it is not counted (AC4). */
VEKAPI(VekStatus) vekiSet_8u_C1R(uint8_t value, uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* The bound in value[3] is not enforced, since C passes the array as a plain pointer, so the
   caller must supply three readable elements. Values go by position: {1, 2, 3} puts 1 in the first
   channel of a pixel and 3 in the last. */
VEKAPI(VekStatus) vekiSet_8u_C3R(const uint8_t value[3], uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* Alpha counts as a channel here, so the fourth element must be present and overwrites what alpha
   held: {1, 2, 3, 4} leaves a pixel (9, 9, 9, 200) as (1, 2, 3, 4). */
VEKAPI(VekStatus) vekiSet_8u_C4R(const uint8_t value[4], uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* Takes three values though a pixel has four channels: {1, 2, 3} turns (9, 9, 9, 200) into (1, 2,
   3, 200). */
VEKAPI(VekStatus) vekiSet_8u_AC4R(const uint8_t value[3], uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* The argument is converted to the element type at the call, before any check could see it: 70000
   arrives as 4464, which is 70000 - 65536. */
VEKAPI(VekStatus) vekiSet_16u_C1R(uint16_t value, uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSet_16u_C3R(const uint16_t value[3], uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSet_16u_C4R(const uint16_t value[4], uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSet_16u_AC4R(const uint16_t value[3], uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSet_16s_C1R(int16_t value, int16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSet_16s_C3R(const int16_t value[3], int16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSet_16s_C4R(const int16_t value[4], int16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSet_16s_AC4R(const int16_t value[3], int16_t* dst, int32_t dstStride, VekImageSize roi);
/* A 32-bit integer image needs this form for exact values, as the float one would round large
   ones: 16777217 becomes 16777216 as a float. */
VEKAPI(VekStatus) vekiSet_32s_C1R(int32_t value, int32_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSet_32s_C3R(const int32_t value[3], int32_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSet_32s_C4R(const int32_t value[4], int32_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSet_32s_AC4R(const int32_t value[3], int32_t* dst, int32_t dstStride, VekImageSize roi);
/* The value is stored as a float, so fractions such as 0.5 survive here, where the integer forms
   would receive 0. */
VEKAPI(VekStatus) vekiSet_32f_C1R(float value, float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSet_32f_C3R(const float value[3], float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSet_32f_C4R(const float value[4], float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSet_32f_AC4R(const float value[3], float* dst, int32_t dstStride, VekImageSize roi);

/* Sets one channel: `dst` points at the wanted channel of the first pixel. */
VEKAPI(VekStatus) vekiSet_8u_C3CR(uint8_t value, uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* Complements AC4R: with dst moved on by 3 elements it sets alpha and leaves colour alone, so 255
   turns (9, 9, 9, 200) into (9, 9, 9, 255). The pointer alone selects the channel; there is no
   index argument. */
VEKAPI(VekStatus) vekiSet_8u_C4CR(uint8_t value, uint8_t* dst, int32_t dstStride, VekImageSize roi);
/* The value is a single number even though pixels have three channels; setting two channels to
   different values takes two calls, with dst moved by one element between them. */
VEKAPI(VekStatus) vekiSet_16u_C3CR(uint16_t value, uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSet_16u_C4CR(uint16_t value, uint16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSet_16s_C3CR(int16_t value, int16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSet_16s_C4CR(int16_t value, int16_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSet_32s_C3CR(int32_t value, int32_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSet_32s_C4CR(int32_t value, int32_t* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSet_32f_C3CR(float value, float* dst, int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiSet_32f_C4CR(float value, float* dst, int32_t dstStride, VekImageSize roi);

/* Sets the pixels whose byte in the mask is not 0. */
VEKAPI(VekStatus) vekiSet_8u_C1MR(uint8_t value, uint8_t* dst, int32_t dstStride, VekImageSize roi,
    const uint8_t* mask, int32_t maskStride);
/* The mask has one byte per pixel, not per channel, so a byte that is not 0 sets all three
   channels together. It is a switch and not a weight: 1 and 255 have the same effect, and a pixel
   under 0 keeps its old value. */
VEKAPI(VekStatus) vekiSet_8u_C3MR(const uint8_t value[3], uint8_t* dst, int32_t dstStride, VekImageSize roi,
    const uint8_t* mask, int32_t maskStride);
/* Where the mask is not 0 alpha is replaced as well; the AC4 form below keeps it. */
VEKAPI(VekStatus) vekiSet_8u_C4MR(const uint8_t value[4], uint8_t* dst, int32_t dstStride, VekImageSize roi,
    const uint8_t* mask, int32_t maskStride);
/* Two things are kept here: whole pixels where the mask is 0, and alpha everywhere. With {1, 2,
   3}, a pixel (9, 9, 9, 200) becomes (1, 2, 3, 200) under a mask byte of 1 and stays as it was
   under 0. */
VEKAPI(VekStatus) vekiSet_8u_AC4MR(const uint8_t value[3], uint8_t* dst, int32_t dstStride, VekImageSize roi,
    const uint8_t* mask, int32_t maskStride);
/* The mask stays 8-bit whatever the type of the image, so one mask can serve images of several
   types. Its stride is separate from that of the image and has to describe the mask's own rows. */
VEKAPI(VekStatus) vekiSet_16u_C1MR(uint16_t value, uint16_t* dst, int32_t dstStride, VekImageSize roi,
    const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiSet_16u_C3MR(const uint16_t value[3], uint16_t* dst, int32_t dstStride, VekImageSize roi,
    const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiSet_16u_C4MR(const uint16_t value[4], uint16_t* dst, int32_t dstStride, VekImageSize roi,
    const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiSet_16u_AC4MR(const uint16_t value[3], uint16_t* dst, int32_t dstStride, VekImageSize roi,
    const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiSet_16s_C1MR(int16_t value, int16_t* dst, int32_t dstStride, VekImageSize roi,
    const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiSet_16s_C3MR(const int16_t value[3], int16_t* dst, int32_t dstStride, VekImageSize roi,
    const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiSet_16s_C4MR(const int16_t value[4], int16_t* dst, int32_t dstStride, VekImageSize roi,
    const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiSet_16s_AC4MR(const int16_t value[3], int16_t* dst, int32_t dstStride, VekImageSize roi,
    const uint8_t* mask, int32_t maskStride);
/* A maskStride of 0 applies the same mask row to every image row, which makes a pattern of columns
   from a single row of bytes. */
VEKAPI(VekStatus) vekiSet_32s_C1MR(int32_t value, int32_t* dst, int32_t dstStride, VekImageSize roi,
    const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiSet_32s_C3MR(const int32_t value[3], int32_t* dst, int32_t dstStride, VekImageSize roi,
    const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiSet_32s_C4MR(const int32_t value[4], int32_t* dst, int32_t dstStride, VekImageSize roi,
    const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiSet_32s_AC4MR(const int32_t value[3], int32_t* dst, int32_t dstStride, VekImageSize roi,
    const uint8_t* mask, int32_t maskStride);
/* With a negative stride, dst or mask must point at the row to be handled first, the lowest one.
   Turning just one of the two strides round pairs the image with a mask flipped top to bottom. */
VEKAPI(VekStatus) vekiSet_32f_C1MR(float value, float* dst, int32_t dstStride, VekImageSize roi,
    const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiSet_32f_C3MR(const float value[3], float* dst, int32_t dstStride, VekImageSize roi,
    const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiSet_32f_C4MR(const float value[4], float* dst, int32_t dstStride, VekImageSize roi,
    const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiSet_32f_AC4MR(const float value[3], float* dst, int32_t dstStride, VekImageSize roi,
    const uint8_t* mask, int32_t maskStride);

#endif
