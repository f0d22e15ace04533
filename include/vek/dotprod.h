/* Dot products. */
#ifndef VEK_DOTPROD_H
#define VEK_DOTPROD_H

#include "types.h"

/* For each channel, the sum over all pixels of src1 * src2. `dotProduct` receives one value per channel; AC4 leaves
   alpha out and gives three. The hint changes nothing. Refuses null pointers, and with vekStatusInvalidSize an empty
   size or a stride of 0; a negative stride walks upward. */
VEKAPI(VekStatus) vekiDotProd_8u64f_C1R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, VekImageSize roi, double* dotProduct);
/* The channels are summed apart from one another, so `dotProduct` needs room for three doubles.
   One pixel 1, 2, 3 against one pixel 4, 5, 6 gives 4, 10 and 18, not their total of 32. */
VEKAPI(VekStatus) vekiDotProd_8u64f_C3R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, VekImageSize roi, double* dotProduct);
/* Alpha is summed like the other channels here, so four doubles are written. A full-scale product
   is 255 * 255 = 65025, and 66052 of them exceed an unsigned 32-bit integer; a double holds whole
   numbers exactly up to 2^53. */
VEKAPI(VekStatus) vekiDotProd_8u64f_C4R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, VekImageSize roi, double* dotProduct);
/* The pixels still have four elements in both sources, but an array of three doubles is enough for
   the result. */
VEKAPI(VekStatus) vekiDotProd_8u64f_AC4R(const uint8_t* src1, int32_t src1Stride, const uint8_t* src2,
    int32_t src2Stride, VekImageSize roi, double* dotProduct);
/* The largest product is 65535 * 65535 = 4294836225, so about two million full-scale pixels fit
   before a channel's total can pass 2^53, where a double starts to skip whole numbers. */
VEKAPI(VekStatus) vekiDotProd_16u64f_C1R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, VekImageSize roi, double* dotProduct);
VEKAPI(VekStatus) vekiDotProd_16u64f_C3R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, VekImageSize roi, double* dotProduct);
VEKAPI(VekStatus) vekiDotProd_16u64f_C4R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, VekImageSize roi, double* dotProduct);
VEKAPI(VekStatus) vekiDotProd_16u64f_AC4R(const uint16_t* src1, int32_t src1Stride, const uint16_t* src2,
    int32_t src2Stride, VekImageSize roi, double* dotProduct);
/* Products carry their sign, so pixels can cancel: 3 * -2 and 2 * 3 sum to 0. A result of 0
   therefore does not show that either image is blank. */
VEKAPI(VekStatus) vekiDotProd_16s64f_C1R(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, VekImageSize roi, double* dotProduct);
VEKAPI(VekStatus) vekiDotProd_16s64f_C3R(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, VekImageSize roi, double* dotProduct);
VEKAPI(VekStatus) vekiDotProd_16s64f_C4R(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, VekImageSize roi, double* dotProduct);
VEKAPI(VekStatus) vekiDotProd_16s64f_AC4R(const int16_t* src1, int32_t src1Stride, const int16_t* src2,
    int32_t src2Stride, VekImageSize roi, double* dotProduct);
/* A single product can need 64 bits, more than the 53 of a double. 4294967295 squared is odd and
   far above 2^53, so even a one-pixel result may be rounded; do not compare these totals for exact
   equality. */
VEKAPI(VekStatus) vekiDotProd_32u64f_C1R(const uint32_t* src1, int32_t src1Stride, const uint32_t* src2,
    int32_t src2Stride, VekImageSize roi, double* dotProduct);
VEKAPI(VekStatus) vekiDotProd_32u64f_C3R(const uint32_t* src1, int32_t src1Stride, const uint32_t* src2,
    int32_t src2Stride, VekImageSize roi, double* dotProduct);
VEKAPI(VekStatus) vekiDotProd_32u64f_C4R(const uint32_t* src1, int32_t src1Stride, const uint32_t* src2,
    int32_t src2Stride, VekImageSize roi, double* dotProduct);
VEKAPI(VekStatus) vekiDotProd_32u64f_AC4R(const uint32_t* src1, int32_t src1Stride, const uint32_t* src2,
    int32_t src2Stride, VekImageSize roi, double* dotProduct);
/* Large values are rounded here as well: 2147483647 squared needs 62 bits. */
VEKAPI(VekStatus) vekiDotProd_32s64f_C1R(const int32_t* src1, int32_t src1Stride, const int32_t* src2,
    int32_t src2Stride, VekImageSize roi, double* dotProduct);
VEKAPI(VekStatus) vekiDotProd_32s64f_C3R(const int32_t* src1, int32_t src1Stride, const int32_t* src2,
    int32_t src2Stride, VekImageSize roi, double* dotProduct);
VEKAPI(VekStatus) vekiDotProd_32s64f_C4R(const int32_t* src1, int32_t src1Stride, const int32_t* src2,
    int32_t src2Stride, VekImageSize roi, double* dotProduct);
VEKAPI(VekStatus) vekiDotProd_32s64f_AC4R(const int32_t* src1, int32_t src1Stride, const int32_t* src2,
    int32_t src2Stride, VekImageSize roi, double* dotProduct);
/* The product of two floats has at most 48 significant bits and fits a double, but the sum over
   many pixels can still round. A NaN in either image makes its channel's sum NaN. */
VEKAPI(VekStatus) vekiDotProd_32f64f_C1R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, VekImageSize roi, double* dotProduct, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiDotProd_32f64f_C3R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, VekImageSize roi, double* dotProduct, VekAccuracyHint hint);
VEKAPI(VekStatus) vekiDotProd_32f64f_C4R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, VekImageSize roi, double* dotProduct, VekAccuracyHint hint);
/* A NaN or infinity in alpha does not reach the three results, unlike with the C4 variant. */
VEKAPI(VekStatus) vekiDotProd_32f64f_AC4R(const float* src1, int32_t src1Stride, const float* src2,
    int32_t src2Stride, VekImageSize roi, double* dotProduct, VekAccuracyHint hint);

/* dst[j] = the sum of srcRows[i][j] * srcVec[i] over `rowCount` rows of `len` elements, each step rounded to the
   element type. The destination may be one of the rows. Refuses null pointers, also among the rows, and counts below
   1. */
VEKAPI(VekStatus) vekiDotProdCol_32f_L2(const float* const* srcRows, const float* srcVec, int32_t rowCount,
    float* dst, int32_t len);
/* Rows 1, 2 and 3, 4 with srcVec 10, 1 give 13 and 24. Element j depends on column j alone, which
   is why a row can serve as the destination. The weights in srcVec are needed for all columns, so
   that permission does not extend to srcVec. */
VEKAPI(VekStatus) vekiDotProdCol_64f_L2(const double* const* srcRows, const double* srcVec, int32_t rowCount,
    double* dst, int32_t len);

#endif
