/* Changing what pixels are made of: conversion between element types, scaling into a range, bit planes.

   A result beyond its type's range becomes the nearer end of it. Null pointers and empty sizes are refused; strides
   below 1 are too, except by the families that say so. */
#ifndef VEK_CONVERT_H
#define VEK_CONVERT_H

#include "types.h"

/* Integers to a type that holds every value of theirs, and to floats: 32-bit integers are rounded in the processor's
   current mode. The conversions of 16s and 16u to 32-bit integers take any stride, as do those of one channel from 32s,
   from 32u, from 16u to 32u and from 8s to 16s. */
VEKAPI(VekStatus) vekiConvert_8u16u_C1R(const uint8_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi);
/* The number is kept, not spread over the wider range: 200 stays 200, a dark value in 16 bits.
   vekiScale_8u16u_C3R makes it 51400. */
VEKAPI(VekStatus) vekiConvert_8u16u_C3R(const uint8_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_8u16u_C4R(const uint8_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_8u16u_AC4R(const uint8_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi);
/* The largest source value, 255, is far below 32767, so nothing is clipped and the sign bit stays
   clear. */
VEKAPI(VekStatus) vekiConvert_8u16s_C1R(const uint8_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_8u16s_C3R(const uint8_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_8u16s_C4R(const uint8_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_8u16s_AC4R(const uint8_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_8u32s_C1R(const uint8_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_8u32s_C3R(const uint8_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_8u32s_C4R(const uint8_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_8u32s_AC4R(const uint8_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
/* The result is not normalised: 255 becomes 255.0. For values from 0 to 1, use vekiScale_8u32f_C1R
   with vMin 0 and vMax 1. Every 8-bit integer is exact as a float, so no rounding takes place. */
VEKAPI(VekStatus) vekiConvert_8u32f_C1R(const uint8_t* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_8u32f_C3R(const uint8_t* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_8u32f_C4R(const uint8_t* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_8u32f_AC4R(const uint8_t* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
/* The sign is kept: -1 stays -1, where vekiConvert_8s16u_C1Rs makes it 0. This one takes any
   stride, but the conversions from 8s to 32s and 32f below refuse strides under 1. */
VEKAPI(VekStatus) vekiConvert_8s16s_C1R(const int8_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_8s32s_C1R(const int8_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_8s32s_C3R(const int8_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_8s32s_C4R(const int8_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_8s32s_AC4R(const int8_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_8s32f_C1R(const int8_t* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_8s32f_C3R(const int8_t* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_8s32f_C4R(const int8_t* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_8s32f_AC4R(const int8_t* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
/* Since strides are not checked here, a wrong one brings no error status. The caller has to make
   sure that the rows it leads to lie inside the buffers. */
VEKAPI(VekStatus) vekiConvert_16u32u_C1R(const uint16_t* src, int32_t srcStride, uint32_t* dst,
    int32_t dstStride, VekImageSize roi);
/* An int32_t holds all 16-bit values, so 65535 stays 65535 and does not turn negative. */
VEKAPI(VekStatus) vekiConvert_16u32s_C1R(const uint16_t* src, int32_t srcStride, int32_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_16u32s_C3R(const uint16_t* src, int32_t srcStride, int32_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_16u32s_C4R(const uint16_t* src, int32_t srcStride, int32_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_16u32s_AC4R(const uint16_t* src, int32_t srcStride, int32_t* dst,
    int32_t dstStride, VekImageSize roi);
/* Strides below 1 are refused again, because the target is no integer type. The results are exact:
   a float holds all whole numbers up to 16777216, far above 65535. */
VEKAPI(VekStatus) vekiConvert_16u32f_C1R(const uint16_t* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_16u32f_C3R(const uint16_t* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_16u32f_C4R(const uint16_t* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_16u32f_AC4R(const uint16_t* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_16s32s_C1R(const int16_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_16s32s_C3R(const int16_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_16s32s_C4R(const int16_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_16s32s_AC4R(const int16_t* src, int32_t srcStride, int32_t* dst,
    int32_t dstStride, VekImageSize roi);
/* The sign and the value are both kept exactly, from -32768.0 to 32767.0, so converting back to
   16s returns the source. */
VEKAPI(VekStatus) vekiConvert_16s32f_C1R(const int16_t* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_16s32f_C3R(const int16_t* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_16s32f_C4R(const int16_t* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_16s32f_AC4R(const int16_t* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
/* A float has 24 significant bits, so larger integers may change: rounded to nearest, 16777217
   becomes 16777216.0 and 4294967295 becomes 4294967296.0, which is more than a uint32_t holds. As
   the processor's rounding mode decides, code that changes the mode changes these results too. */
VEKAPI(VekStatus) vekiConvert_32u32f_C1R(const uint32_t* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);
/* Precision is lost beyond 16777216 on both sides of zero. Rounded to nearest, 2147483647 becomes
   2147483648.0, so a way back to 32s relies on the clip at the end of the range. */
VEKAPI(VekStatus) vekiConvert_32s32f_C1R(const int32_t* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi);

/* Integers to a type that does not hold all of their values. */
VEKAPI(VekStatus) vekiConvert_16u8u_C1R(const uint16_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
/* Values are clipped, not scaled: 300 becomes 255, and so does everything above. As each channel
   is clipped alone, (100, 300, 600) becomes (100, 255, 255), which changes the colour and not just
   the brightness. vekiScale_16u8u_C3R keeps the proportions. */
VEKAPI(VekStatus) vekiConvert_16u8u_C3R(const uint16_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_16u8u_C4R(const uint16_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_16u8u_AC4R(const uint16_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi);
/* Both ends can clip: -5 becomes 0, 300 becomes 255, and only 0 to 255 pass unchanged. */
VEKAPI(VekStatus) vekiConvert_16s8u_C1R(const int16_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_16s8u_C3R(const int16_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_16s8u_C4R(const int16_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_16s8u_AC4R(const int16_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
/* Clipping looks at the whole 32-bit value, not at its low byte: 256 becomes 255, where a cast in
   C would give 0. */
VEKAPI(VekStatus) vekiConvert_32s8u_C1R(const int32_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_32s8u_C3R(const int32_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_32s8u_C4R(const int32_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_32s8u_AC4R(const int32_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
/* The range is signed: 200 becomes 127 and -200 becomes -128. An 8-bit grey value above 127 held
   in 32s therefore loses its detail here. */
VEKAPI(VekStatus) vekiConvert_32s8s_C1R(const int32_t* src, int32_t srcStride, int8_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_32s8s_C3R(const int32_t* src, int32_t srcStride, int8_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_32s8s_C4R(const int32_t* src, int32_t srcStride, int8_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_32s8s_AC4R(const int32_t* src, int32_t srcStride, int8_t* dst, int32_t dstStride,
    VekImageSize roi);

/* Signed integers to unsigned ones of the same size or larger; negative values become 0. Any stride is taken. */
VEKAPI(VekStatus) vekiConvert_8s8u_C1Rs(const int8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi);
/* -1 becomes 0, where a cast in C would give 65535. Values from 0 to 127 stay as they are. */
VEKAPI(VekStatus) vekiConvert_8s16u_C1Rs(const int8_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_8s32u_C1Rs(const int8_t* src, int32_t srcStride, uint32_t* dst, int32_t dstStride,
    VekImageSize roi);
/* Only negative values change. The largest source value, 32767, lies below the target's 65535, so
   there is no clipping at the upper end. */
VEKAPI(VekStatus) vekiConvert_16s16u_C1Rs(const int16_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi);
VEKAPI(VekStatus) vekiConvert_16s32u_C1Rs(const int16_t* src, int32_t srcStride, uint32_t* dst,
    int32_t dstStride, VekImageSize roi);
/* Negative values are lost for good: -1 and -2147483648 both become 0. To keep the whole range,
   shift the values before the conversion. */
VEKAPI(VekStatus) vekiConvert_32s32u_C1Rs(const int32_t* src, int32_t srcStride, uint32_t* dst,
    int32_t dstStride, VekImageSize roi);

/* Floats to integers; any rounding other than the three is vekRoundHalfAway. A NaN becomes the type's largest value,
   but 0 in 16u with vekRoundHalfAway, unless the layout is AC4. */
VEKAPI(VekStatus) vekiConvert_32f8u_C1R(const float* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, VekRounding rounding);
/* Rounding and clipping work on each channel alone. With vekRoundHalfAway, (2.5, 300.7, -3.2)
   becomes (3, 255, 0). Floats from 0 to 1 would end up as just 0 or 1; vekiScale_32f8u_C3R spreads
   them over 0 to 255. */
VEKAPI(VekStatus) vekiConvert_32f8u_C3R(const float* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, VekRounding rounding);
VEKAPI(VekStatus) vekiConvert_32f8u_C4R(const float* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, VekRounding rounding);
VEKAPI(VekStatus) vekiConvert_32f8u_AC4R(const float* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, VekRounding rounding);
/* Half away from zero works on both sides: 2.5 becomes 3 and -2.5 becomes -3. A NaN becomes 127,
   which cannot be told from a bright pixel. */
VEKAPI(VekStatus) vekiConvert_32f8s_C1R(const float* src, int32_t srcStride, int8_t* dst, int32_t dstStride,
    VekImageSize roi, VekRounding rounding);
VEKAPI(VekStatus) vekiConvert_32f8s_C3R(const float* src, int32_t srcStride, int8_t* dst, int32_t dstStride,
    VekImageSize roi, VekRounding rounding);
VEKAPI(VekStatus) vekiConvert_32f8s_C4R(const float* src, int32_t srcStride, int8_t* dst, int32_t dstStride,
    VekImageSize roi, VekRounding rounding);
VEKAPI(VekStatus) vekiConvert_32f8s_AC4R(const float* src, int32_t srcStride, int8_t* dst, int32_t dstStride,
    VekImageSize roi, VekRounding rounding);
/* The rounding also decides what a NaN becomes: 0 with vekRoundHalfAway, 65535 with the others.
   Changing the rounding can thus turn bad pixels from white to black. */
VEKAPI(VekStatus) vekiConvert_32f16u_C1R(const float* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, VekRounding rounding);
VEKAPI(VekStatus) vekiConvert_32f16u_C3R(const float* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, VekRounding rounding);
VEKAPI(VekStatus) vekiConvert_32f16u_C4R(const float* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, VekRounding rounding);
/* In this layout a NaN becomes 65535 with vekRoundHalfAway as well, unlike in C1R, C3R and C4R.
   Moving a caller from C4R to AC4R can therefore change more than the handling of alpha. */
VEKAPI(VekStatus) vekiConvert_32f16u_AC4R(const float* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi, VekRounding rounding);
/* 40000.0 becomes 32767 and -40000.0 becomes -32768. A NaN becomes 32767 whatever the rounding. */
VEKAPI(VekStatus) vekiConvert_32f16s_C1R(const float* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi, VekRounding rounding);
VEKAPI(VekStatus) vekiConvert_32f16s_C3R(const float* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi, VekRounding rounding);
VEKAPI(VekStatus) vekiConvert_32f16s_C4R(const float* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi, VekRounding rounding);
VEKAPI(VekStatus) vekiConvert_32f16s_AC4R(const float* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi, VekRounding rounding);

/* The same with a scale factor: src * 2^-scaleShift, rounded. Any stride is taken. A NaN becomes 0, but with
   vekRoundHalfAway what it becomes above, and in 32s the end of the range that its sign tells. In 32u it becomes the
   largest value, but 0 where it is scaled and cut off. The form in place leaves unsigned integers where floats were. */
VEKAPI(VekStatus) vekiConvert_32f8u_C1RSfs(const float* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, VekRounding rounding, int32_t scaleShift);
/* A positive scaleShift divides, a negative one multiplies: 100.0 with 3 is 12.5, which
   vekRoundHalfAway makes 13, and 10.0 with -2 is 40. The clip follows the scaling, so 1000.0 fits
   with a shift of 3, as 125. A NaN becomes 127 with vekRoundHalfAway, else 0. */
VEKAPI(VekStatus) vekiConvert_32f8s_C1RSfs(const float* src, int32_t srcStride, int8_t* dst, int32_t dstStride,
    VekImageSize roi, VekRounding rounding, int32_t scaleShift);
/* A NaN becomes 0 with every rounding here, since 0 is also what vekRoundHalfAway gives for 16u.
   The form without a scale factor gives 65535 with the other roundings, so a scaleShift of 0 does
   not make the two the same. */
VEKAPI(VekStatus) vekiConvert_32f16u_C1RSfs(const float* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);
/* A NaN becomes 32767 with vekRoundHalfAway and 0 otherwise. Scaling up reaches the limit soon:
   5000.0 with a scaleShift of -3 is 40000, which is clipped to 32767. */
VEKAPI(VekStatus) vekiConvert_32f16s_C1RSfs(const float* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);
/* Floats from 8388608 up are whole numbers, so for them the rounding matters only after scaling
   down. 24.0 with a scaleShift of 4 is 1.5, which becomes 2 with vekRoundHalfAway and 1 when cut
   off. */
VEKAPI(VekStatus) vekiConvert_32f32u_C1RSfs(const float* src, int32_t srcStride, uint32_t* dst,
    int32_t dstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);
/* This works in place because both types take four bytes. Afterwards the buffer must be read as
   uint32_t: the integer 1 seen as a float is about 1.4e-45. A second call would take those
   integers for floats, so call it once per image. */
VEKAPI(VekStatus) vekiConvert_32f32u_C1IRSfs(float* srcDst, int32_t srcDstStride, VekImageSize roi,
    VekRounding rounding, int32_t scaleShift);
/* The sign bit of a NaN picks -2147483648 or 2147483647. Scaling comes before the clip: 3e9 is cut
   to 2147483647 with a scaleShift of 0, but becomes 1500000000 with 1. */
VEKAPI(VekStatus) vekiConvert_32f32s_C1RSfs(const float* src, int32_t srcStride, int32_t* dst,
    int32_t dstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);

/* Integers with a scale factor: src * 2^-scaleShift, rounded. Any stride is taken. */
VEKAPI(VekStatus) vekiConvert_8u8s_C1RSfs(const uint8_t* src, int32_t srcStride, int8_t* dst, int32_t dstStride,
    VekImageSize roi, VekRounding rounding, int32_t scaleShift);
/* Without a shift, everything above 127 is clipped. A scaleShift of 9 fits the whole source range:
   65535 / 512 is just under 128 and ends at 127, if need be by the clip. */
VEKAPI(VekStatus) vekiConvert_16u8s_C1RSfs(const uint16_t* src, int32_t srcStride, int8_t* dst,
    int32_t dstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);
/* A scaleShift of 1 halves the values so that the range fits: 5 is 2.5 and becomes 3 with
   vekRoundHalfAway. 65535 is 32767.5, which rounds to 32768 and is then clipped to 32767, so the
   clip still matters. */
VEKAPI(VekStatus) vekiConvert_16u16s_C1RSfs(const uint16_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);
/* With a scaleShift of 8, -32768 becomes exactly -128, while 32767 is 127.996, which may round up
   to 128 and is clipped to 127. */
VEKAPI(VekStatus) vekiConvert_16s8s_C1RSfs(const int16_t* src, int32_t srcStride, int8_t* dst,
    int32_t dstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);
/* A scaleShift of 24 keeps the top byte when the rest is cut off. With vekRoundHalfAway the
   neighbouring value may be nearer: 25165824 is 1.5 and becomes 2, where the top byte is 1. */
VEKAPI(VekStatus) vekiConvert_32u8u_C1RSfs(const uint32_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);
VEKAPI(VekStatus) vekiConvert_32u8s_C1RSfs(const uint32_t* src, int32_t srcStride, int8_t* dst,
    int32_t dstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);
/* Shifted by 16, 98304 is 1.5 and becomes 2 with vekRoundHalfAway. With no shift, everything above
   65535 becomes 65535. */
VEKAPI(VekStatus) vekiConvert_32u16u_C1RSfs(const uint32_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);
VEKAPI(VekStatus) vekiConvert_32u16s_C1RSfs(const uint32_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);
/* The types have the same size but not the same range: with a scaleShift of 0, values above
   2147483647 are clipped to it. A shift of 1 keeps the upper half apart, at the cost of the lowest
   bit. */
VEKAPI(VekStatus) vekiConvert_32u32s_C1RSfs(const uint32_t* src, int32_t srcStride, int32_t* dst,
    int32_t dstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);
/* No scaleShift rescues negative values, as they stay negative when scaled: -70000 with 1 is
   -35000 and becomes 0. */
VEKAPI(VekStatus) vekiConvert_32s16u_C1RSfs(const int32_t* src, int32_t srcStride, uint16_t* dst,
    int32_t dstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);
/* The scaling is not a plain >> in C, since the rounding applies to the true quotient. 5 with a
   scaleShift of 1 is 2.5 and becomes 3 with vekRoundHalfAway, where 5 >> 1 is 2. */
VEKAPI(VekStatus) vekiConvert_32s16s_C1RSfs(const int32_t* src, int32_t srcStride, int16_t* dst,
    int32_t dstStride, VekImageSize roi, VekRounding rounding, int32_t scaleShift);

/* Scaling: the whole range of one integer type onto that of another. With vekAccuracyHigh the result is the nearest
   integer; otherwise it may be one higher. */
VEKAPI(VekStatus) vekiScale_16u8u_C1R(const uint16_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, VekAccuracyHint hint);
/* Mapping 65535 to 255 means dividing by 257: 1000 is 3.89 and becomes 4, where
   vekiConvert_16u8u_C3R clips it to 255. 384 is 1.49, so it gives 1 with vekAccuracyHigh but may
   give 2 without; tests that compare exact pixels need the former. */
VEKAPI(VekStatus) vekiScale_16u8u_C3R(const uint16_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiScale_16u8u_C4R(const uint16_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiScale_16u8u_AC4R(const uint16_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, VekAccuracyHint hint);
/* The lowest source value is black, not 0: -32768 becomes 0 and 32767 becomes 255. A source value
   of 0 lies just above the middle, at 127.502, and becomes 128. Images that hold only values from
   0 up therefore come out in the brighter half. */
VEKAPI(VekStatus) vekiScale_16s8u_C1R(const int16_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiScale_16s8u_C3R(const int16_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiScale_16s8u_C4R(const int16_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiScale_16s8u_AC4R(const int16_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, VekAccuracyHint hint);
/* The range is the full one of int32_t, so small numbers all land in the middle: 0 and 1000 both
   become 128 with vekAccuracyHigh. Data that fills just a part of the range needs another way to
   be scaled. */
VEKAPI(VekStatus) vekiScale_32s8u_C1R(const int32_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiScale_32s8u_C3R(const int32_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiScale_32s8u_C4R(const int32_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiScale_32s8u_AC4R(const int32_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, VekAccuracyHint hint);
/* There is no hint because the factor is a whole number: 65535 / 255 is 257. 128 becomes 32896 and
   255 becomes 65535, with nothing to round, and vekiScale_16u8u_C1R with vekAccuracyHigh returns
   the source. */
VEKAPI(VekStatus) vekiScale_8u16u_C1R(const uint8_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiScale_8u16u_C3R(const uint8_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiScale_8u16u_C4R(const uint8_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiScale_8u16u_AC4R(const uint8_t* src, int32_t srcStride, uint16_t* dst, int32_t dstStride,
    VekImageSize roi);
/* The range moves as well as widens, as value * 257 - 32768: 0 becomes -32768, 128 becomes 128 and
   255 becomes 32767. Code that expects black at 0 needs vekiConvert_8u16s_C1R or an offset. */
VEKAPI(VekStatus) vekiScale_8u16s_C1R(const uint8_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiScale_8u16s_C3R(const uint8_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiScale_8u16s_C4R(const uint8_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiScale_8u16s_AC4R(const uint8_t* src, int32_t srcStride, int16_t* dst, int32_t dstStride,
    VekImageSize roi);
/* The factor is again whole, 4294967295 / 255 = 16843009, and 2147483648 is taken off: 0 becomes
   -2147483648, 128 becomes 8421504 and 255 becomes 2147483647. The product alone can be larger
   than an int32_t. */
VEKAPI(VekStatus) vekiScale_8u32s_C1R(const uint8_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiScale_8u32s_C3R(const uint8_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiScale_8u32s_C4R(const uint8_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);
VEKAPI(VekStatus) vekiScale_8u32s_AC4R(const uint8_t* src, int32_t srcStride, int32_t* dst, int32_t dstStride,
    VekImageSize roi);

/* vMin to vMax onto 0 to 255, rounded to the nearest, halves to the even integer, where a NaN becomes 255; and back.
   vMin must be less than vMax. */
VEKAPI(VekStatus) vekiScale_32f8u_C1R(const float* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, float vMin, float vMax);
/* One pair of limits serves all channels. With vMin -1 and vMax 1, 0.0 is 127.5 and becomes 128,
   the even neighbour; 2.0 is clipped to 255 and -3.0 to 0. */
VEKAPI(VekStatus) vekiScale_32f8u_C3R(const float* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, float vMin, float vMax);
/* The alpha is scaled by the same limits as the colours. With vMin 0 and vMax 10, an alpha of 1.0
   is 25.5 and becomes 26, so a range chosen for the colours can make an opaque image nearly
   transparent. */
VEKAPI(VekStatus) vekiScale_32f8u_C4R(const float* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, float vMin, float vMax);
VEKAPI(VekStatus) vekiScale_32f8u_AC4R(const float* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    VekImageSize roi, float vMin, float vMax);
/* 0 becomes vMin and 255 becomes vMax, in steps of (vMax - vMin) / 255: with 0 and 1, 51 becomes
   0.2. Going back through vekiScale_32f8u_C1R needs the same two limits. */
VEKAPI(VekStatus) vekiScale_8u32f_C1R(const uint8_t* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi, float vMin, float vMax);
VEKAPI(VekStatus) vekiScale_8u32f_C3R(const uint8_t* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi, float vMin, float vMax);
/* Here too the alpha follows the limits of the colours: with vMin -1 and vMax 1, an alpha of 0
   becomes -1.0, which code that blends may not expect. */
VEKAPI(VekStatus) vekiScale_8u32f_C4R(const uint8_t* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi, float vMin, float vMax);
VEKAPI(VekStatus) vekiScale_8u32f_AC4R(const uint8_t* src, int32_t srcStride, float* dst, int32_t dstStride,
    VekImageSize roi, float vMin, float vMax);

/* Images of one bit per pixel. Bit 0 of a byte is the first of its eight pixels, where 1-bit bitmaps have bit 7. A row
   begins in the byte that its pointer gives, at the bit offset modulo 8; negative offsets are refused as an invalid
   size.
   Bits to grey values: zeroValue or oneValue. */
VEKAPI(VekStatus) vekiBinToGray_1u8u_C1R(const uint8_t* src, int32_t srcStride, int32_t srcBitOffset,
    uint8_t* dst, int32_t dstStride, VekImageSize roi, uint8_t zeroValue, uint8_t oneValue);
/* The offset never moves the pointer: 11 acts like 3 in the same byte, so to start at column 11
   the caller must advance src by one byte itself. From bit 3, ten columns take bits 3 to 7 and
   then bits 0 to 4 of the next byte. */
VEKAPI(VekStatus) vekiBinToGray_1u16u_C1R(const uint8_t* src, int32_t srcStride, int32_t srcBitOffset,
    uint16_t* dst, int32_t dstStride, VekImageSize roi, uint16_t zeroValue, uint16_t oneValue);
/* Nothing asks for zeroValue to be below oneValue, so swapping them inverts the picture. The byte
   5 at offset 0 gives oneValue, zeroValue, oneValue and then five times zeroValue, as bit 0 comes
   first. */
VEKAPI(VekStatus) vekiBinToGray_1u16s_C1R(const uint8_t* src, int32_t srcStride, int32_t srcBitOffset,
    int16_t* dst, int32_t dstStride, VekImageSize roi, int16_t zeroValue, int16_t oneValue);
/* Bitmaps that keep their first pixel in bit 7 come out with each group of eight columns mirrored,
   so their bytes must be reversed bit by bit beforehand. */
VEKAPI(VekStatus) vekiBinToGray_1u32f_C1R(const uint8_t* src, int32_t srcStride, int32_t srcBitOffset,
    float* dst, int32_t dstStride, VekImageSize roi, float zeroValue, float oneValue);

/* Grey values to bits: 1 where a pixel is greater than the threshold. Other bits of the destination stay, but are
   written back: threads that fill one image must meet at multiples of 8 columns. */
VEKAPI(VekStatus) vekiGrayToBin_8u1u_C1R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    int32_t dstBitOffset, VekImageSize roi, uint8_t threshold);
/* A pixel equal to the threshold gives 0: with 100, the pixels 50, 200, 100 and 101 give 0, 1, 0
   and 1, which at offset 0 sets bits 1 and 3. A threshold of 65535 gives no 1 at all, and with 0
   only pixels of 0 give 0. */
VEKAPI(VekStatus) vekiGrayToBin_16u1u_C1R(const uint16_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, int32_t dstBitOffset, VekImageSize roi, uint16_t threshold);
/* The comparison is signed, so a threshold of -1 gives 1 for 0 and above. Where two threads share
   a byte, one can write back old bits over the other's new ones. With a dstBitOffset of 3 the
   first byte holds only columns 0 to 4, so there the byte border comes after five columns. */
VEKAPI(VekStatus) vekiGrayToBin_16s1u_C1R(const int16_t* src, int32_t srcStride, uint8_t* dst,
    int32_t dstStride, int32_t dstBitOffset, VekImageSize roi, int16_t threshold);
/* Only one bit per pixel is left. An image of 0.0 and 1.0 survives the round trip with a threshold
   of 0.5 here and vekiBinToGray_1u32f_C1R with the same offset, a zeroValue of 0 and a oneValue of
   1. */
VEKAPI(VekStatus) vekiGrayToBin_32f1u_C1R(const float* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
    int32_t dstBitOffset, VekImageSize roi, float threshold);

#endif
