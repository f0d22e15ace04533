/* Two images at once: one convolved with the other, or a small one, the template, sought in a larger one.

   Fourier transforms of floats overflow where both images reach about 1e15, or 1e13 if the smaller one has 1000 x 1000
   pixels: scale such pictures first. */
#ifndef VEK_CONVOLUTION_H
#define VEK_CONVOLUTION_H

#include "types.h"

/* What to compute and how: one value of each group, added up. */
typedef int32_t VekAlgorithmMode;
enum {
  /* The method: left to the function, sums of products, or by way of Fourier transforms. Templates are matched as suits
     them: only vekMethodFourier is heeded, and only for vekCorrZeroMean with vekShapeValid. */
  vekMethodAuto = 0,
  vekMethodDirect = 1,
  vekMethodFourier = 2,

  /* How a template is compared: by plain sums, by sums over both norms, or by those of both less their means. */
  vekCorrPlain = 0,
  vekCorrNormalized = 0x100,
  vekCorrZeroMean = 0x200,

  /* The positions of the smaller image: all at which it meets the larger one, those at which it lies within, or those
     at which its middle does, which is pixel (w / 2, h / 2). For images of W x H and w x h pixels the result has
     (W + w - 1) x (H + h - 1), (W - w + 1) x (H - h + 1) or W x H. Pixels beyond the larger image count as 0. */
  vekShapeFull = 0,
  vekShapeValid = 0x10000,
  vekShapeSame = 0x20000
};

/* Convolution: the sum of src1(x - i, y - j) * src2(i, j) over all i and j, channel by channel, for vekShapeFull and
   vekShapeValid. Sums of integers are multiplied by 1 / divisor, rounded to the nearest and limited to the range of the
   type. Those of 16s are summed as floats: before the division they may be off by two millionths of what the magnitudes
   of their products add up to, which is much where these cancel out. Either image may be the larger one. By way of
   Fourier transforms, all sums may be off by as much of the largest such total around, and pixels that are no numbers,
   or from 2^96 on, make a NaN of each sum that they are part of.

   The work buffer has the size that vekiConvGetBufferSize tells for the same type and mode and the same sizes in the
   same order: for the other order it may tell less. dst must not overlap the sources. Refuse null pointers of images,
   empty images, strides below 1, a null work buffer, a divisor of 0, unknown modes, a valid shape of nothing, and
   images that no work buffer could serve. */
VEKAPI(VekStatus) vekiConvGetBufferSize(VekImageSize src1Size, VekImageSize src2Size,
    VekElementType elementType, int32_t channelCount, VekAlgorithmMode algorithmMode,
    int32_t* bufferSize);
VEKAPI(VekStatus) vekiConv_16s_C1R(const int16_t* src1, int32_t src1Stride, VekImageSize src1Size,
    const int16_t* src2, int32_t src2Stride, VekImageSize src2Size, int16_t* dst, int32_t dstStride,
    int32_t divisor, VekAlgorithmMode algorithmMode, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiConv_16s_C3R(const int16_t* src1, int32_t src1Stride, VekImageSize src1Size,
    const int16_t* src2, int32_t src2Stride, VekImageSize src2Size, int16_t* dst, int32_t dstStride,
    int32_t divisor, VekAlgorithmMode algorithmMode, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiConv_16s_C4R(const int16_t* src1, int32_t src1Stride, VekImageSize src1Size,
    const int16_t* src2, int32_t src2Stride, VekImageSize src2Size, int16_t* dst, int32_t dstStride,
    int32_t divisor, VekAlgorithmMode algorithmMode, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiConv_32f_C1R(const float* src1, int32_t src1Stride, VekImageSize src1Size,
    const float* src2, int32_t src2Stride, VekImageSize src2Size, float* dst, int32_t dstStride,
    VekAlgorithmMode algorithmMode, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiConv_32f_C3R(const float* src1, int32_t src1Stride, VekImageSize src1Size,
    const float* src2, int32_t src2Stride, VekImageSize src2Size, float* dst, int32_t dstStride,
    VekAlgorithmMode algorithmMode, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiConv_32f_C4R(const float* src1, int32_t src1Stride, VekImageSize src1Size,
    const float* src2, int32_t src2Stride, VekImageSize src2Size, float* dst, int32_t dstStride,
    VekAlgorithmMode algorithmMode, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiConv_8u_C1R(const uint8_t* src1, int32_t src1Stride, VekImageSize src1Size,
    const uint8_t* src2, int32_t src2Stride, VekImageSize src2Size, uint8_t* dst, int32_t dstStride,
    int32_t divisor, VekAlgorithmMode algorithmMode, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiConv_8u_C3R(const uint8_t* src1, int32_t src1Stride, VekImageSize src1Size,
    const uint8_t* src2, int32_t src2Stride, VekImageSize src2Size, uint8_t* dst, int32_t dstStride,
    int32_t divisor, VekAlgorithmMode algorithmMode, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiConv_8u_C4R(const uint8_t* src1, int32_t src1Stride, VekImageSize src1Size,
    const uint8_t* src2, int32_t src2Stride, VekImageSize src2Size, uint8_t* dst, int32_t dstStride,
    int32_t divisor, VekAlgorithmMode algorithmMode, uint8_t* workBuffer);

/* Correlation with a template: the sum of products of its pixels and those under it. vekCorrNormalized divides it by
   the roots of both sums of squares, and gives 0 where that of a window is below 2^-23: very small numbers want to be
   scaled first. vekCorrZeroMean takes the means away first, which gives 1 where the template fits but for brightness
   and contrast, and 0 for a window of one colour, or with less than 2^-23 of the template's contrast: both should have
   the same units. Floats with vekShapeValid and results up to 64 columns wide may have another limit: 0 where the
   squares of the window, without its mean, sum to less than 2^-23 of the root of the template's. So scale faint
   pictures first. Where the template's squares, without its mean, sum to less than 2^-23, coefficients may be too
   small, down to 0. Floats that are no numbers, or from 2^64 on, count as missing: a window with one gives NaN, or 0
   where it is divided. Marks such as 1e6 count as numbers and disturb windows near them, too: make them NaN first.
   Results that are divided need values below about 1e16, and are NaN above. Results of 8u are multiplied by 2 to the
   power of -scaleShift.

   One size of work buffer serves all types. dst must not overlap the others. Refuse null pointers of images, empty
   images, templates wider or taller than the image, strides below 1, a null work buffer, unknown modes, and images that
   no work buffer could serve. */
VEKAPI(VekStatus) vekiCrossCorrNormGetBufferSize(VekImageSize srcSize, VekImageSize tplSize,
    VekAlgorithmMode algorithmMode, int32_t* bufferSize);
VEKAPI(VekStatus) vekiCrossCorrNorm_16u32f_C1R(const uint16_t* src, int32_t srcStride,
    VekImageSize srcSize, const uint16_t* tpl, int32_t tplStride, VekImageSize tplSize, float* dst,
    int32_t dstStride, VekAlgorithmMode algorithmMode, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiCrossCorrNorm_32f_C1R(const float* src, int32_t srcStride,
    VekImageSize srcSize, const float* tpl, int32_t tplStride, VekImageSize tplSize, float* dst,
    int32_t dstStride, VekAlgorithmMode algorithmMode, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiCrossCorrNorm_8u32f_C1R(const uint8_t* src, int32_t srcStride,
    VekImageSize srcSize, const uint8_t* tpl, int32_t tplStride, VekImageSize tplSize, float* dst,
    int32_t dstStride, VekAlgorithmMode algorithmMode, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiCrossCorrNorm_8u_C1RSfs(const uint8_t* src, int32_t srcStride,
    VekImageSize srcSize, const uint8_t* tpl, int32_t tplStride, VekImageSize tplSize, uint8_t* dst,
    int32_t dstStride, int32_t scaleShift, VekAlgorithmMode algorithmMode, uint8_t* workBuffer);

/* The sum of squared differences between a template and the pixels under it; vekCorrNormalized divides it by the roots
   of both sums of squares, which gives huge values for windows of nearly 0. There is no vekCorrZeroMean. Where a large
   template fits exactly, rounding may leave a little more than 0: look for the least value. A window with a missing
   pixel gives infinity or a NaN. All else is as for the correlation. */
VEKAPI(VekStatus) vekiSqrDistanceNormGetBufferSize(VekImageSize srcSize, VekImageSize tplSize,
    VekAlgorithmMode algorithmMode, int32_t* bufferSize);
VEKAPI(VekStatus) vekiSqrDistanceNorm_16u32f_C1R(const uint16_t* src, int32_t srcStride,
    VekImageSize srcSize, const uint16_t* tpl, int32_t tplStride, VekImageSize tplSize, float* dst,
    int32_t dstStride, VekAlgorithmMode algorithmMode, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiSqrDistanceNorm_32f_C1R(const float* src, int32_t srcStride,
    VekImageSize srcSize, const float* tpl, int32_t tplStride, VekImageSize tplSize, float* dst,
    int32_t dstStride, VekAlgorithmMode algorithmMode, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiSqrDistanceNorm_8u32f_C1R(const uint8_t* src, int32_t srcStride,
    VekImageSize srcSize, const uint8_t* tpl, int32_t tplStride, VekImageSize tplSize, float* dst,
    int32_t dstStride, VekAlgorithmMode algorithmMode, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiSqrDistanceNorm_8u_C1RSfs(const uint8_t* src, int32_t srcStride,
    VekImageSize srcSize, const uint8_t* tpl, int32_t tplStride, VekImageSize tplSize, uint8_t* dst,
    int32_t dstStride, int32_t scaleShift, VekAlgorithmMode algorithmMode, uint8_t* workBuffer);

/* The sum of absolute differences between a template and the pixels under it, for vekShapeValid alone. Integer results
   are multiplied by 2 to the power of -scaleShift, of which the low five bits count, rounded to the nearest, halves to
   even, and limited to the range of the type. These functions take the mode before the scale shift, where those above
   take it after. No work buffer is needed: its size is 0, and it may be null. A template larger than the image has no
   position, and nothing is written.

   Refuse null pointers of images; strides below 1 or that are no multiple of the element size; empty images; any other
   mode; a dst that begins or ends within an image; and negative scale shifts. */
VEKAPI(VekStatus) vekiSADGetBufferSize(VekImageSize srcSize, VekImageSize tplSize,
    VekElementType elementType, int32_t channelCount, VekAlgorithmMode algorithmMode,
    int32_t* bufferSize);
VEKAPI(VekStatus) vekiSAD_16s32s_C1RSfs(const int16_t* src, int32_t srcStride, VekImageSize srcSize,
    const int16_t* tpl, int32_t tplStride, VekImageSize tplSize, int32_t* dst, int32_t dstStride,
    VekAlgorithmMode algorithmMode, int32_t scaleShift, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiSAD_16u32s_C1RSfs(const uint16_t* src, int32_t srcStride,
    VekImageSize srcSize, const uint16_t* tpl, int32_t tplStride, VekImageSize tplSize,
    int32_t* dst, int32_t dstStride, VekAlgorithmMode algorithmMode, int32_t scaleShift,
    uint8_t* workBuffer);
VEKAPI(VekStatus) vekiSAD_32f_C1R(const float* src, int32_t srcStride, VekImageSize srcSize,
    const float* tpl, int32_t tplStride, VekImageSize tplSize, float* dst, int32_t dstStride,
    VekAlgorithmMode algorithmMode, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiSAD_8u32s_C1RSfs(const uint8_t* src, int32_t srcStride, VekImageSize srcSize,
    const uint8_t* tpl, int32_t tplStride, VekImageSize tplSize, int32_t* dst, int32_t dstStride,
    VekAlgorithmMode algorithmMode, int32_t scaleShift, uint8_t* workBuffer);

#endif
