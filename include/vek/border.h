/* Images with a border around them. The source lies in the destination `topBorderHeight` rows below the first and
   `leftBorderWidth` pixels after the first; the borders on the right and at the bottom follow from the two sizes.

   All refuse null pointers, strides below 1, empty sizes, negative border widths and a destination that does not hold
   the source and its border. The fourth channel of AC4 images is written nowhere.

   The forms in place take the first pixel of an image that already lies in its larger buffer, and write around it:
   above and to the left of the pointer, too. */
#ifndef VEK_BORDER_H
#define VEK_BORDER_H

#include "types.h"

/* A border of one value, given per channel. Around an image that already lies in its buffer, `dst` is the buffer's
   first pixel and `src` the image's own place in it; with equal pointers the picture would be lost. */
VEKAPI(VekStatus) vekiCopyConstBorder_8u_C1R(const uint8_t* src, int32_t srcStride, VekImageSize srcSize,
    uint8_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth,
    uint8_t borderValue);
/* A [3] in a parameter list is only a pointer to the compiler, so the caller must see to it that
   three values can be read there, in the order of the pixel's channels. The one-channel forms take
   the value itself, which leaves no pointer to refuse. */
VEKAPI(VekStatus) vekiCopyConstBorder_8u_C3R(const uint8_t* src, int32_t srcStride, VekImageSize srcSize,
    uint8_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth,
    const uint8_t borderValue[3]);
/* The fourth value goes into the border like the other three, and the picture's own fourth channel
   is copied with its colours. Where that channel is alpha, {0, 0, 0, 255} gives an opaque black
   border. */
VEKAPI(VekStatus) vekiCopyConstBorder_8u_C4R(const uint8_t* src, int32_t srcStride, VekImageSize srcSize,
    uint8_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth,
    const uint8_t borderValue[4]);
/* Takes three values although a pixel is four elements wide. In a fresh buffer the fourth channel
   holds whatever was there before, in the picture as well as in the border, so the caller has to
   fill it separately if it is read later. */
VEKAPI(VekStatus) vekiCopyConstBorder_8u_AC4R(const uint8_t* src, int32_t srcStride, VekImageSize srcSize,
    uint8_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth,
    const uint8_t borderValue[3]);
/* For example, a source 4 wide and 3 high in a destination 8 wide and 6 high, with a top border of
   1 and a left one of 2, gets 8 - 2 - 4 = 2 columns on the right and 6 - 1 - 3 = 2 rows at the
   bottom. A destination only 5 wide is refused, as 2 + 4 columns do not fit. */
VEKAPI(VekStatus) vekiCopyConstBorder_16u_C1R(const uint16_t* src, int32_t srcStride, VekImageSize srcSize,
    uint16_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth,
    uint16_t borderValue);
/* The border widths count pixels, not elements: a left border of 2 takes six uint16_t, or 12
   bytes, of each row here, but only 4 bytes in the one-channel form. */
VEKAPI(VekStatus) vekiCopyConstBorder_16u_C3R(const uint16_t* src, int32_t srcStride, VekImageSize srcSize,
    uint16_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth,
    const uint16_t borderValue[3]);
/* Border widths of 0 are accepted. The picture then starts at the destination's first pixel and
   has a border on the right and at the bottom only; with equal sizes there is no border at all,
   and the call is a plain copy. */
VEKAPI(VekStatus) vekiCopyConstBorder_16u_C4R(const uint16_t* src, int32_t srcStride, VekImageSize srcSize,
    uint16_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth,
    const uint16_t borderValue[4]);
/* The form to choose over C4R when the destination's fourth channel already holds something that
   must survive the call. */
VEKAPI(VekStatus) vekiCopyConstBorder_16u_AC4R(const uint16_t* src, int32_t srcStride, VekImageSize srcSize,
    uint16_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth,
    const uint16_t borderValue[3]);
/* The value has the type of the elements, so it may be negative. A constant out of range is
   converted at the call, before the function can see it: 40000 usually arrives as -25536. */
VEKAPI(VekStatus) vekiCopyConstBorder_16s_C1R(const int16_t* src, int32_t srcStride, VekImageSize srcSize,
    int16_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth,
    int16_t borderValue);
/* For a picture that already lies in its buffer with a top border of 1 and a left one of 2, `src`
   is one row and six int16_t after `dst`. Both strides are then the same, since both describe the
   rows of one buffer. */
VEKAPI(VekStatus) vekiCopyConstBorder_16s_C3R(const int16_t* src, int32_t srcStride, VekImageSize srcSize,
    int16_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth,
    const int16_t borderValue[3]);
VEKAPI(VekStatus) vekiCopyConstBorder_16s_C4R(const int16_t* src, int32_t srcStride, VekImageSize srcSize,
    int16_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth,
    const int16_t borderValue[4]);
VEKAPI(VekStatus) vekiCopyConstBorder_16s_AC4R(const int16_t* src, int32_t srcStride, VekImageSize srcSize,
    int16_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth,
    const int16_t borderValue[3]);
VEKAPI(VekStatus) vekiCopyConstBorder_32s_C1R(const int32_t* src, int32_t srcStride, VekImageSize srcSize,
    int32_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth,
    int32_t borderValue);
VEKAPI(VekStatus) vekiCopyConstBorder_32s_C3R(const int32_t* src, int32_t srcStride, VekImageSize srcSize,
    int32_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth,
    const int32_t borderValue[3]);
VEKAPI(VekStatus) vekiCopyConstBorder_32s_C4R(const int32_t* src, int32_t srcStride, VekImageSize srcSize,
    int32_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth,
    const int32_t borderValue[4]);
VEKAPI(VekStatus) vekiCopyConstBorder_32s_AC4R(const int32_t* src, int32_t srcStride, VekImageSize srcSize,
    int32_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth,
    const int32_t borderValue[3]);
/* An integer argument is converted to float on the way in, which is exact up to 16777216 only:
   16777217 arrives as 16777216. */
VEKAPI(VekStatus) vekiCopyConstBorder_32f_C1R(const float* src, int32_t srcStride, VekImageSize srcSize,
    float* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth,
    float borderValue);
VEKAPI(VekStatus) vekiCopyConstBorder_32f_C3R(const float* src, int32_t srcStride, VekImageSize srcSize,
    float* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth,
    const float borderValue[3]);
VEKAPI(VekStatus) vekiCopyConstBorder_32f_C4R(const float* src, int32_t srcStride, VekImageSize srcSize,
    float* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth,
    const float borderValue[4]);
VEKAPI(VekStatus) vekiCopyConstBorder_32f_AC4R(const float* src, int32_t srcStride, VekImageSize srcSize,
    float* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth,
    const float borderValue[3]);

/* A border that repeats the nearest pixel of the source. With equal source and destination pointers these are the forms
   in place. */
VEKAPI(VekStatus) vekiCopyReplicateBorder_8u_C1R(const uint8_t* src, int32_t srcStride, VekImageSize srcSize,
    uint8_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
/* The three channels of a border pixel come from one and the same source pixel, so the border
   holds no colour that the edge of the picture does not have. */
VEKAPI(VekStatus) vekiCopyReplicateBorder_8u_C3R(const uint8_t* src, int32_t srcStride, VekImageSize srcSize,
    uint8_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_8u_C4R(const uint8_t* src, int32_t srcStride, VekImageSize srcSize,
    uint8_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
/* Only the colours are repeated. A border pixel gets the first three channels of its nearest
   source pixel but keeps its own old fourth one, so the two need not belong together. */
VEKAPI(VekStatus) vekiCopyReplicateBorder_8u_AC4R(const uint8_t* src, int32_t srcStride, VekImageSize srcSize,
    uint8_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
/* A row of 5 6 7 with a left border of 2 and a right one of 1 becomes 5 5 5 6 7 7. The border may
   be wider than the picture, as there is always a nearest pixel. */
VEKAPI(VekStatus) vekiCopyReplicateBorder_16u_C1R(const uint16_t* src, int32_t srcStride, VekImageSize srcSize,
    uint16_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
/* In the corners the nearest pixel is the source's own corner: the whole block above and to the
   left of the picture takes the first pixel's colour. */
VEKAPI(VekStatus) vekiCopyReplicateBorder_16u_C3R(const uint16_t* src, int32_t srcStride, VekImageSize srcSize,
    uint16_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_16u_C4R(const uint16_t* src, int32_t srcStride, VekImageSize srcSize,
    uint16_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_16u_AC4R(const uint16_t* src, int32_t srcStride, VekImageSize srcSize,
    uint16_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
/* Equal pointers change what `dst` means: it is then the picture's first pixel, not the buffer's,
   and the rows above it and the pixels before it must belong to the buffer, too. With top and left
   borders of 0 both readings name the same pixel. */
VEKAPI(VekStatus) vekiCopyReplicateBorder_16s_C1R(const int16_t* src, int32_t srcStride, VekImageSize srcSize,
    int16_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_16s_C3R(const int16_t* src, int32_t srcStride, VekImageSize srcSize,
    int16_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_16s_C4R(const int16_t* src, int32_t srcStride, VekImageSize srcSize,
    int16_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_16s_AC4R(const int16_t* src, int32_t srcStride, VekImageSize srcSize,
    int16_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_32s_C1R(const int32_t* src, int32_t srcStride, VekImageSize srcSize,
    int32_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_32s_C3R(const int32_t* src, int32_t srcStride, VekImageSize srcSize,
    int32_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_32s_C4R(const int32_t* src, int32_t srcStride, VekImageSize srcSize,
    int32_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_32s_AC4R(const int32_t* src, int32_t srcStride, VekImageSize srcSize,
    int32_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_32f_C1R(const float* src, int32_t srcStride, VekImageSize srcSize,
    float* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_32f_C3R(const float* src, int32_t srcStride, VekImageSize srcSize,
    float* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_32f_C4R(const float* src, int32_t srcStride, VekImageSize srcSize,
    float* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_32f_AC4R(const float* src, int32_t srcStride, VekImageSize srcSize,
    float* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
/* `dstSize` is the size of the whole buffer area with its borders, not of what lies right of and
   below `srcDst`. A picture of 4 by 3 in an area of 8 by 6, with a top border of 1 and a left one
   of 2, has rows -1 to 4 and columns -2 to 5 written around it, counted from `srcDst`. Passing the
   buffer's first pixel instead would write in front of the buffer. */
VEKAPI(VekStatus) vekiCopyReplicateBorder_8u_C1IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize srcSize,
    VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
/* With a left border of 2, writing starts six bytes before the picture in each row, as a pixel has
   three elements. */
VEKAPI(VekStatus) vekiCopyReplicateBorder_8u_C3IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize srcSize,
    VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
/* The fourth channel is repeated with the colours, so the border is as opaque as the edge it
   continues, if that channel is alpha. */
VEKAPI(VekStatus) vekiCopyReplicateBorder_8u_C4IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize srcSize,
    VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_8u_AC4IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize srcSize,
    VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
/* The one stride serves picture and border alike. It must span a full row of `dstSize`, not just
   one of `srcSize`, or the side borders of one row would run into the pixels of the next. */
VEKAPI(VekStatus) vekiCopyReplicateBorder_16u_C1IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize srcSize,
    VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_16u_C3IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize srcSize,
    VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_16u_C4IR(uint16_t* srcDst, int32_t srcDstStride, VekImageSize srcSize,
    VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_16u_AC4IR(uint16_t* srcDst, int32_t srcDstStride,
    VekImageSize srcSize, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_16s_C1IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize srcSize,
    VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_16s_C3IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize srcSize,
    VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_16s_C4IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize srcSize,
    VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_16s_AC4IR(int16_t* srcDst, int32_t srcDstStride, VekImageSize srcSize,
    VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
/* The picture's own pixels stay as they are, so the call can be repeated to renew the border after
   the picture has changed. */
VEKAPI(VekStatus) vekiCopyReplicateBorder_32s_C1IR(int32_t* srcDst, int32_t srcDstStride, VekImageSize srcSize,
    VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_32s_C3IR(int32_t* srcDst, int32_t srcDstStride, VekImageSize srcSize,
    VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_32s_C4IR(int32_t* srcDst, int32_t srcDstStride, VekImageSize srcSize,
    VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_32s_AC4IR(int32_t* srcDst, int32_t srcDstStride, VekImageSize srcSize,
    VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_32f_C1IR(float* srcDst, int32_t srcDstStride, VekImageSize srcSize,
    VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_32f_C3IR(float* srcDst, int32_t srcDstStride, VekImageSize srcSize,
    VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_32f_C4IR(float* srcDst, int32_t srcDstStride, VekImageSize srcSize,
    VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
VEKAPI(VekStatus) vekiCopyReplicateBorder_32f_AC4IR(float* srcDst, int32_t srcDstStride, VekImageSize srcSize,
    VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);

/* A border that continues the source as if it were one tile of many. With equal source and destination pointers these
   are the forms in place, too. */
VEKAPI(VekStatus) vekiCopyWrapBorder_32s_C1R(const int32_t* src, int32_t srcStride, VekImageSize srcSize,
    int32_t* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
/* A row of 1 2 3 with borders of 2 on either side becomes 2 3 1 2 3 1 2: each side continues with
   the opposite edge. A border wider than the picture goes round again, so that a left border of 4
   reads 3 1 2 3. */
VEKAPI(VekStatus) vekiCopyWrapBorder_32s_C1IR(int32_t* srcDst, int32_t srcDstStride, VekImageSize srcSize,
    VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
/* Destination column x shows source column x - `leftBorderWidth`, modulo the source's width and
   never negative; rows work alike. With a left border of 2 and a width of 3, column 0 gives -2 and
   so source column 1, where the replicating forms would take column 0. The pixel diagonally before
   the first one is thus the last pixel of the last row. */
VEKAPI(VekStatus) vekiCopyWrapBorder_32f_C1R(const float* src, int32_t srcStride, VekImageSize srcSize,
    float* dst, int32_t dstStride, VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);
/* The border is a copy made at the time of the call. If the picture is written to afterwards, its
   border no longer matches the opposite edge until this is called again. */
VEKAPI(VekStatus) vekiCopyWrapBorder_32f_C1IR(float* srcDst, int32_t srcDstStride, VekImageSize srcSize,
    VekImageSize dstSize, int32_t topBorderHeight, int32_t leftBorderWidth);

#endif
