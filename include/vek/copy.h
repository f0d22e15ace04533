/* Moving pixels without changing them. Strides are not tested: 0 repeats a row, a negative one walks upward. All
   refuse null pointers, those in arrays of planes too, and empty sizes. */
#ifndef VEK_COPY_H
#define VEK_COPY_H

#include "types.h"

/* Copies an image. */
VEKAPI(VekStatus) vekiCopy_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
/* The roi counts pixels, not channel values: a row of 100 pixels takes 300 bytes here, so a stride
   of smaller magnitude makes neighbouring rows share bytes. To read an image of 4 rows with a
   stride of 400 bottom up, pass src + 1200 with a srcStride of -400: the rows at 1200, 800, 400
   and 0 are then read in that order. */
VEKAPI(VekStatus) vekiCopy_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
/* The fourth channel is copied like the other three, so the destination's alpha is overwritten.
   Where it has to survive, take the AC4R function of the same type instead. */
VEKAPI(VekStatus) vekiCopy_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
/* Source and destination have the same element type in this and all other functions here, so
   values are neither scaled nor limited on the way. A change of type needs another function than a
   copy. */
VEKAPI(VekStatus) vekiCopy_16u_C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16s_C1R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
/* With a srcStride of 0 the one source row is written to each row of the destination, which fills
   an image from a single prepared row. The source then needs to hold only one row of roi width. */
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
/* The element type fixes how far apart pixels lie: one pixel here is three floats, 12 bytes,
   against 3 bytes for 8u. A pointer cast to another type therefore changes the width that the same
   roi covers. */
VEKAPI(VekStatus) vekiCopy_32f_C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32f_C4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);

/* Copies the colours between images with and without alpha; alpha is neither taken from the source nor changed in the
   destination. */
VEKAPI(VekStatus) vekiCopy_8u_C3AC4R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
/* Both images have four channels, and only the first three of each pixel move: (10, 20, 30, 40)
   copied over (1, 2, 3, 255) leaves (10, 20, 30, 255). In a freshly allocated destination the
   fourth channel stays whatever it was, so set it separately. */
VEKAPI(VekStatus) vekiCopy_8u_AC4R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
/* Pixels get closer together here: four source values are stepped over for each three written, so
   (10, 20, 30, 40) becomes (10, 20, 30). The two strides usually differ for this reason, and one
   cannot stand in for the other. */
VEKAPI(VekStatus) vekiCopy_8u_AC4C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
/* The reverse step, from three values to four, leaves a gap at each fourth value of the
   destination. An image built this way gets its alpha from elsewhere, for example from
   vekiCopy_16u_C1C4R with dst + 3. */
VEKAPI(VekStatus) vekiCopy_16u_C3AC4R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16u_AC4R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16u_AC4C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16s_C3AC4R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16s_AC4R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16s_AC4C3R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32s_C3AC4R(const int32_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32s_AC4R(const int32_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32s_AC4C3R(const int32_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32f_C3AC4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32f_AC4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32f_AC4C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);

/* Copies one channel. A pointer into an image of several channels points at the wanted channel of the first pixel; the
   other channels of the destination are left alone. */
VEKAPI(VekStatus) vekiCopy_8u_C1C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
/* Passing dst + 3 writes a plane into the alpha channel: a source value of 255 turns (1, 2, 3, 0)
   into (1, 2, 3, 255). Calls with dst, dst + 1 and dst + 2 and the same source spread a grey image
   over the colours. */
VEKAPI(VekStatus) vekiCopy_8u_C1C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
/* The two pointers may point at different channels: src + 2 with dst moves the third channel of
   each pixel into the first. One call moves one channel, so swapping two within the same image
   needs a copy of one of them first, or the first call destroys what the second should read. */
VEKAPI(VekStatus) vekiCopy_8u_C3CR(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
/* The destination is packed while the source is stepped over by threes: with src + 1 and a width
   of 10, the values at 1, 4, 7 and so on up to 28 go to 0 to 9. */
VEKAPI(VekStatus) vekiCopy_8u_C3C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_8u_C4CR(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
/* The offset must stay within the first pixel, 0 to 3. With src + 4 the call would start at the
   second pixel and read one pixel beyond the roi in each row. */
VEKAPI(VekStatus) vekiCopy_8u_C4C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16u_C1C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16u_C1C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16u_C3CR(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi);
/* Offsets are added to a typed pointer, so src + 1 is the second channel for 16 bits as for 8,
   though it lies two bytes further on. */
VEKAPI(VekStatus) vekiCopy_16u_C3C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16u_C4CR(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16u_C4C1R(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16s_C1C3R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16s_C1C4R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16s_C3CR(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16s_C3C1R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16s_C4CR(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16s_C4C1R(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32s_C1C3R(const int32_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32s_C1C4R(const int32_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32s_C3CR(const int32_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32s_C3C1R(const int32_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32s_C4CR(const int32_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32s_C4C1R(const int32_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32f_C1C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32f_C1C4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32f_C3CR(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32f_C3C1R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32f_C4CR(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32f_C4C1R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);

/* Copies channel c to plane c, and back. The planes share one stride. */
VEKAPI(VekStatus) vekiCopy_8u_C3P3R(const uint8_t* src, int32_t srcStride, uint8_t* const dst[3],
    int32_t dstStride, VekImageSize roi);
/* The const belongs to the pointers in the array, not to the pixels, which are written. The 4 is
   not enforced: in C and C++ such a parameter is a mere pointer, so an array of three planes
   compiles and its missing fourth entry is read from beyond the end. */
VEKAPI(VekStatus) vekiCopy_8u_C4P4R(const uint8_t* src, int32_t srcStride, uint8_t* const dst[4],
    int32_t dstStride, VekImageSize roi);
/* Source planes are const twice over, pixels and pointers. C++ converts an array of uint8_t* to
   this by itself, but C does not, so C callers declare the array with const uint8_t* entries or
   cast it. */
VEKAPI(VekStatus) vekiCopy_8u_P3C3R(const uint8_t* const src[3], int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi);
/* The fourth plane lands in the fourth channel, so nothing of the old destination pixels remains.
   To fill the colours and keep alpha, call vekiCopy_8u_C1C4R once for each of the three planes. */
VEKAPI(VekStatus) vekiCopy_8u_P4C4R(const uint8_t* const src[4], int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16u_C3P3R(const uint16_t* src, int32_t srcStride, uint16_t* const dst[3],
    int32_t dstStride, VekImageSize roi);
/* Since a null plane is refused, a caller who wants only some of the channels cannot leave entries
   empty. The C4C1R function of the same type takes them out one at a time, and also serves planes
   whose strides differ. */
VEKAPI(VekStatus) vekiCopy_16u_C4P4R(const uint16_t* src, int32_t srcStride, uint16_t* const dst[4],
    int32_t dstStride, VekImageSize roi);
/* The order of the entries decides the order of the channels: passing planes {p2, p1, p0} puts p2
   into channel 0 and p0 into channel 2, which reverses the channels without a further pass. */
VEKAPI(VekStatus) vekiCopy_16u_P3C3R(const uint16_t* const src[3], int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16u_P4C4R(const uint16_t* const src[4], int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16s_C3P3R(const int16_t* src, int32_t srcStride, int16_t* const dst[3],
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16s_C4P4R(const int16_t* src, int32_t srcStride, int16_t* const dst[4],
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16s_P3C3R(const int16_t* const src[3], int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_16s_P4C4R(const int16_t* const src[4], int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32s_C3P3R(const int32_t* src, int32_t srcStride, int32_t* const dst[3],
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32s_C4P4R(const int32_t* src, int32_t srcStride, int32_t* const dst[4],
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32s_P3C3R(const int32_t* const src[3], int32_t srcStride, int32_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32s_P4C4R(const int32_t* const src[4], int32_t srcStride, int32_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32f_C3P3R(const float* src, int32_t srcStride, float* const dst[3],
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32f_C4P4R(const float* src, int32_t srcStride, float* const dst[4],
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32f_P3C3R(const float* const src[3], int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiCopy_32f_P4C4R(const float* const src[4], int32_t srcStride, float* dst,
    int32_t dstStride, VekImageSize roi);

/* Copies the pixels whose byte in the mask is not 0. */
VEKAPI(VekStatus) vekiCopy_8u_C1MR(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, const uint8_t* mask, int32_t maskStride);
/* One mask byte decides for a whole pixel, all three channels together, so the mask is as wide as
   the roi in bytes and not three times that. Where it is 0 the destination keeps its old pixel. */
VEKAPI(VekStatus) vekiCopy_8u_C3MR(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiCopy_8u_C4MR(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, const uint8_t* mask, int32_t maskStride);
/* Two conditions apply together: the mask chooses the pixels, and of those only the three colours
   are copied. Alpha stays as it was, even where the mask is set. */
VEKAPI(VekStatus) vekiCopy_8u_AC4MR(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, const uint8_t* mask, int32_t maskStride);
/* The mask stays 8 bits whatever the image type, hence a stride of its own. It is a switch and no
   weight: 1 and 255 both copy the full value, and nothing is blended. */
VEKAPI(VekStatus) vekiCopy_16u_C1MR(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiCopy_16u_C3MR(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiCopy_16u_C4MR(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiCopy_16u_AC4MR(const uint16_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiCopy_16s_C1MR(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi, const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiCopy_16s_C3MR(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi, const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiCopy_16s_C4MR(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi, const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiCopy_16s_AC4MR(const int16_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi, const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiCopy_32s_C1MR(const int32_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi, const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiCopy_32s_C3MR(const int32_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi, const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiCopy_32s_C4MR(const int32_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi, const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiCopy_32s_AC4MR(const int32_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi, const uint8_t* mask, int32_t maskStride);
/* A null mask is refused like any other null pointer and does not mean that all pixels are wanted;
   for that, call the function without a mask. */
VEKAPI(VekStatus) vekiCopy_32f_C1MR(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi, const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiCopy_32f_C3MR(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi, const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiCopy_32f_C4MR(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi, const uint8_t* mask, int32_t maskStride);
VEKAPI(VekStatus) vekiCopy_32f_AC4MR(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi, const uint8_t* mask, int32_t maskStride);

/* Copies with loads of the source, stores to the destination, both or neither past the caches; for memory that is not
   cached, such as a device's. Other bits of the flags are ignored. */
typedef int32_t VekCopyFlags;
/* The enumeration has no name, and the flags travel as int32_t, because combining enumerators with
   | gives an integer, which C++ would not convert back to an enumeration without a cast. */
enum {
  /* Each flag is one bit, so they combine freely: 0 asks for neither, 1 for stores, 2 for loads, 3
     for both. A value of 5 acts as 1, since the bit of 4 is ignored. */
  vekCopyStreamStores = 1,
  /* A further flag would have to take a bit of its own, 4 being the next. Callers that pass stray
     bits get no error today, so giving such a bit a meaning would change what their calls do. */
  vekCopyStreamLoads = 2
};
/* The flags change how memory is reached, not which pixels arrive. Only single bytes are offered,
   but a copy does not care what they mean: an image of 16u with three channels and 100 pixels a
   row can be passed as 600 bytes a row, with both strides in bytes. */
VEKAPI(VekStatus) vekiCopyManaged_8u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, VekCopyFlags flags);

#endif
