/* Channels in another order or number. */
#ifndef VEK_CHANNELS_H
#define VEK_CHANNELS_H

#include "types.h"

/* Destination channel c receives source channel channelOrder[c]. Refuses channels that the source does not have, null
   pointers, empty sizes and strides of 0. Alpha is left alone where it is not counted (AC4). */
VEKAPI(VekStatus) vekiSwapChannels_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const int32_t channelOrder[3]);
/* All four channels count here, so channelOrder needs four entries from 0 to 3: {2, 1, 0, 3} turns
   (10, 20, 30, 40) into (30, 20, 10, 40). C passes the array as a bare pointer, so a shorter one
   would be read past its end. */
VEKAPI(VekStatus) vekiSwapChannels_8u_C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const int32_t channelOrder[4]);
/* The source has a channel 3, so alpha may be moved into a colour: {3, 3, 3} gives a grey picture
   of the alpha. A source pixel takes four elements and a destination pixel three, so tightly
   packed images need different strides. */
VEKAPI(VekStatus) vekiSwapChannels_8u_C4C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const int32_t channelOrder[3]);
/* Pixels have four elements but channelOrder has three entries. The destination's alpha keeps what
   was there before, so a fresh buffer needs its alpha filled separately. */
VEKAPI(VekStatus) vekiSwapChannels_8u_AC4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const int32_t channelOrder[3]);
/* The new channels are defined by the pixel's old values: {1, 2, 0} turns (10, 20, 30) into (20,
   30, 10). A second call starts from that result and gives (30, 10, 20), while {2, 1, 0} called
   twice restores the image. */
VEKAPI(VekStatus) vekiSwapChannels_8u_C3IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const int32_t channelOrder[3]);
/* An order is undone by its inverse, not always by itself: {3, 0, 1, 2} turns (10, 20, 30, 40)
   into (40, 10, 20, 30), and {1, 2, 3, 0} brings it back. */
VEKAPI(VekStatus) vekiSwapChannels_8u_C4IR(uint8_t* srcDst, int32_t srcDstStride, VekImageSize roi,
    const int32_t channelOrder[4]);
VEKAPI(VekStatus) vekiSwapChannels_16u_C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const int32_t channelOrder[3]);
VEKAPI(VekStatus) vekiSwapChannels_16u_C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const int32_t channelOrder[4]);
VEKAPI(VekStatus) vekiSwapChannels_16u_C4C3R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const int32_t channelOrder[3]);
VEKAPI(VekStatus) vekiSwapChannels_16u_AC4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const int32_t channelOrder[3]);
VEKAPI(VekStatus) vekiSwapChannels_16s_C3R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const int32_t channelOrder[3]);
VEKAPI(VekStatus) vekiSwapChannels_16s_C4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const int32_t channelOrder[4]);
VEKAPI(VekStatus) vekiSwapChannels_16s_C4C3R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const int32_t channelOrder[3]);
VEKAPI(VekStatus) vekiSwapChannels_16s_AC4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const int32_t channelOrder[3]);
VEKAPI(VekStatus) vekiSwapChannels_32s_C3R(const int32_t* src, int32_t srcStride, int32_t* dst,
    int32_t dstStride, VekImageSize roi, const int32_t channelOrder[3]);
VEKAPI(VekStatus) vekiSwapChannels_32s_C4R(const int32_t* src, int32_t srcStride, int32_t* dst,
    int32_t dstStride, VekImageSize roi, const int32_t channelOrder[4]);
VEKAPI(VekStatus) vekiSwapChannels_32s_C4C3R(const int32_t* src, int32_t srcStride, int32_t* dst,
    int32_t dstStride, VekImageSize roi, const int32_t channelOrder[3]);
VEKAPI(VekStatus) vekiSwapChannels_32s_AC4R(const int32_t* src, int32_t srcStride, int32_t* dst,
    int32_t dstStride, VekImageSize roi, const int32_t channelOrder[3]);
VEKAPI(VekStatus) vekiSwapChannels_32f_C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi, const int32_t channelOrder[3]);
VEKAPI(VekStatus) vekiSwapChannels_32f_C4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi, const int32_t channelOrder[4]);
VEKAPI(VekStatus) vekiSwapChannels_32f_C4C3R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi, const int32_t channelOrder[3]);
VEKAPI(VekStatus) vekiSwapChannels_32f_AC4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi, const int32_t channelOrder[3]);

/* From three channels to four: 3 in channelOrder stands for the fill value, and 4 or more leaves the channel alone. It
   is written back as it was read, so no other thread may write to it meanwhile; vekiCopy_*_C1C4R touches its own
   channel only. */
VEKAPI(VekStatus) vekiSwapChannels_8u_C3C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, const int32_t channelOrder[4], uint8_t fillValue);
/* fillValue has the destination's type, so full alpha is 65535 here, not 255. With {2, 1, 0, 3}
   and 65535, (10, 20, 30) becomes (30, 20, 10, 65535). */
VEKAPI(VekStatus) vekiSwapChannels_16u_C3C4R(const uint16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, const int32_t channelOrder[4], uint16_t fillValue);
VEKAPI(VekStatus) vekiSwapChannels_16s_C3C4R(const int16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, const int32_t channelOrder[4], int16_t fillValue);
/* {4, 4, 4, 3} sets the alpha to fillValue and keeps the colours; {0, 1, 2, 4} does the reverse,
   copying the colours and keeping the alpha. */
VEKAPI(VekStatus) vekiSwapChannels_32s_C3C4R(const int32_t* src, int32_t srcStride, int32_t* dst,
    int32_t dstStride, VekImageSize roi, const int32_t channelOrder[4], int32_t fillValue);
VEKAPI(VekStatus) vekiSwapChannels_32f_C3C4R(const float* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi, const int32_t channelOrder[4], float fillValue);

/* Copies a channel to every channel. Refuses null pointers and empty sizes. */
VEKAPI(VekStatus) vekiDup_8u_C1C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
/* The fourth channel gets the copy too: 7 becomes (7, 7, 7, 7), so black pixels end with an alpha
   of 0. Where alpha must be constant, vekiSwapChannels_8u_C3C4R can set it. */
VEKAPI(VekStatus) vekiDup_8u_C1C4R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);

#endif
