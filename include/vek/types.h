/* Types, codes and statuses that all families share. */
#ifndef VEK_TYPES_H
#define VEK_TYPES_H

#include <stdint.h>

/* VEKAPI(type) declares an exported function that returns `type`. */
#if defined(_WIN32)
#define VEK_CALL __stdcall
#if defined(VEK_BUILDING_LIBRARY)
#define VEK_VISIBLE __declspec(dllexport)
#else
#define VEK_VISIBLE
#endif
#else
#define VEK_CALL
#define VEK_VISIBLE __attribute__((visibility("default")))
#endif

#if defined(__cplusplus)
#define VEKAPI(type) extern "C" VEK_VISIBLE type VEK_CALL
#else
#define VEKAPI(type) extern VEK_VISIBLE type VEK_CALL
#endif

/* What an operation returns: 0 for success, a negative error (no image has been written, unless the family says
   otherwise; some size queries have written some of their numbers) or a positive warning, which may also tell that
   there was nothing to do. */
typedef int32_t VekStatus;
enum {
  vekStatusOk = 0,

  vekStatusInvalidArgument = -5,              /* an argument out of its range; of tables, a spec of another kind */
  vekStatusInvalidSize = -6,                  /* an image, mask or kernel that is empty, too small or too large */
  vekStatusLowerAboveUpper = -7,              /* bounds or levels in the wrong order */
  vekStatusNullPointer = -8,
  vekStatusBadWorkBuffer = -9,                /* a work buffer at the end of the address space */
  vekStatusZeroConstantDivisor = -10,
  vekStatusNotWithinLimits = -11,             /* a tile that begins outside the destination; other limits */
  vekStatusUnsupportedDataType = -12,         /* an element type that the family has not */
  vekStatusScaleBoundsReversed = -13,         /* vMax not above vMin */
  vekStatusInvalidStep = -14,                 /* a stride below 1, shorter than a row, or no multiple of the element */
  vekStatusTransformOrderTooLarge = -15,      /* an image too large for its Fourier transform */
  vekStatusBadScaleFlag = -16,                /* no VekTransformScaling */
  vekStatusSpecMismatch = -17,                /* a spec not initialised, or for another operation, type or layout */
  vekStatusThresholdsReversed = -18,
  vekStatusZeroMoment = -20,                  /* an image whose sum is 0 has no such moment */
  vekStatusBadAxis = -21,                     /* an axis that the family has not */
  vekStatusUnsupportedInterpolation = -22,    /* a method that the family has not */
  vekStatusNonPositiveScaleFactor = -23,
  vekStatusInvalidMask = -33,                 /* a mask that is empty, even where it must be odd, or unknown */
  vekStatusAnchorOutsideMask = -34,
  vekStatusNegativeEpsilon = -36,
  vekStatusStepTooSmall = -37,                /* a stride shorter than what is read of a row */
  vekStatusUnsupportedChannel = -47,          /* a channel or layout that there is not */
  vekStatusBadAlphaMode = -50,                /* an operator of composition that the function has not */
  vekStatusDivisorTooSmall = -51,             /* a divisor of 0 */
  vekStatusUnsupportedChannelCount = -53,
  vekStatusSingularTransform = -56,           /* a transform that flattens or folds the picture */
  vekStatusBadSourceRect = -57,               /* a region beside the source, or one that is a single row or column */
  vekStatusDegenerateQuad = -58,              /* a quadrangle that is not convex */
  vekStatusChannelIndexTooLarge = -60,        /* a channel that the source has not */
  vekStatusTooFewLutLevels = -106,            /* fewer than 2 */
  vekStatusTooFewHistogramLevels = -107,      /* fewer than 2 */
  vekStatusMisalignedStep = -108,             /* a stride that is no multiple of the element's size */
  vekStatusBadNoiseLevel = -125,              /* below 0, or 1 and above */
  vekStatusQualityUndefined = -210,           /* a channel has no quality index; the others are written */
  vekStatusWeightTooSmall = -211,             /* below 1 */
  vekStatusBadDecimation = -212,              /* no VekDecimationRatio */
  vekStatusBadRoundMode = -213,               /* no VekRounding */
  vekStatusBadBorderType = -225,              /* no border mode of this family; derivatives return -5, resizes -9999 */
  vekStatusOffsetNotEven = -227,              /* a tile that would part pixels which share their chroma */
  vekStatusUnknownAlgorithmBits = -228,       /* no sum of VekAlgorithmMode values */
  vekStatusUnknownDirection = -231,           /* no VekTransformDirection */
  vekStatusBufferSizeTooLarge = -232,         /* more than 2 GiB of memory */
  vekStatusUnknownTransformKind = -233,       /* no VekWarpKind */
  vekStatusCombinationNotImplemented = -9999, /* values that do not go together; a spec for another resize method */

  vekStatusEmptyRegionWarning = 1,           /* nothing done: a width or height of 0, or nothing left of a volume */
  vekStatusNegativeRootWarning = 3,          /* done, with 0 or NaN for roots of negative numbers */
  vekStatusZeroDenominatorWarning = 6,       /* done, with limits, infinities or NaNs for quotients by 0 */
  vekStatusLogOfZeroWarning = 7,             /* done, with the lowest value for logarithms of 0 */
  vekStatusLogOfNegativeWarning = 8,         /* done, with the lowest value or NaN for logarithms of negative numbers */
  vekStatusNotParallelogramWarning = 28,     /* done, without regard to the fourth corner */
  vekStatusRoiOutsideImageWarning = 29,      /* nothing done: the region lies outside the image */
  vekStatusNoDestinationOverlapWarning = 30, /* nothing to write: no pixel of the destination has a source */
  vekStatusOddSizeWarning = 35,              /* done, in whole pairs of pixels */
  vekStatusEvenWeightWarning = 39,           /* done, with a weight that is one less */
  vekStatusVolumeOutsideWarning = 40,        /* nothing done: the box begins outside the volume */
  vekStatusRegionClippedWarning = 48,        /* done, for the part that exists; of a histogram, levels too close */
  vekStatusAccuracyHintIgnoredWarning = 52   /* done, without vekRoundAccurateFlag */
};

/* Width and height in pixels. */
typedef struct VekImageSize {
  int32_t width;
  int32_t height;
} VekImageSize;

/* How much accuracy an operation may trade for speed. */
typedef int32_t VekAccuracyHint;
enum { vekAccuracyDefault = 0, vekAccuracyHigh = 2 };

/* How a result becomes an integer: cut off, or the nearest one with halves to the even one or away from zero. */
typedef int32_t VekRounding;
enum { vekRoundToZero = 0, vekRoundNearestEven = 1, vekRoundHalfAway = 2 };

/* How one value must relate to another. */
typedef int32_t VekComparison;
enum {
  vekCompareLess = 0,
  vekCompareLessEqual = 1,
  vekCompareEqual = 2,
  vekCompareGreaterEqual = 3,
  vekCompareGreater = 4
};

/* A position in pixels, from an image's first pixel. */
typedef struct VekImagePoint {
  int32_t x;
  int32_t y;
} VekImagePoint;

typedef struct VekImageRect {
  int32_t x;
  int32_t y;
  int32_t width;
  int32_t height;
} VekImageRect;

/* How many pixels an operation reads beyond each side of a region. */
typedef struct VekBorderWidths {
  int32_t left;
  int32_t top;
  int32_t right;
  int32_t bottom;
} VekBorderWidths;

/* What stands for the pixels beyond an image's edge: a mode, and flags for the sides whose pixels are in memory. Leave
   other bits 0. */
typedef int32_t VekBorderMode;
enum {
  vekBorderConstant = 0,       /* a value */
  vekBorderReplicate = 1,      /* the nearest pixel */
  vekBorderMirrorSkipEdge = 3, /* the image mirrored at the centre of its edge pixel */
  vekBorderMirrorWithEdge = 4, /* the image mirrored at its edge, so that the edge pixel comes twice */
  vekBorderFromMemory = 6,     /* all sides are in memory */
  vekBorderUnchanged = 7,      /* no value: pixels that need one are not written */

  vekBorderTopFromMemory = 0x10,
  vekBorderBottomFromMemory = 0x20,
  vekBorderLeftFromMemory = 0x40,
  vekBorderRightFromMemory = 0x80
};

/* Masks of fixed sizes: two digits, their width and their height. */
typedef int32_t VekFixedMask;
enum {
  vekMask1x3 = 13,
  vekMask1x5 = 15,
  vekMask3x1 = 31,
  vekMask3x3 = 33,
  vekMask5x1 = 51,
  vekMask5x5 = 55
};

/* How the length of a vector is measured: the sum of its components' magnitudes, or the root of their squares' sum. */
typedef int32_t VekNormKind;
enum { vekNormKindL1 = 2, vekNormKindL2 = 4 };

/* The types of elements, for queries that take one. */
typedef int32_t VekElementType;
enum {
  vekElement8u = 1,
  vekElement16u = 5,
  vekElement16s = 7,
  vekElement32f = 13,
  vekElement64f = 19
};

/* The layouts of pixels, for queries that tell alpha from a fourth channel. */
typedef int32_t VekChannelCode;
enum { vekChannelsC1 = 1, vekChannelsC3 = 3, vekChannelsC4 = 4, vekChannelsAC4 = 9 };

/* How a pixel between pixels gets its value. */
typedef int32_t VekInterpolationMethod;
enum {
  vekInterpNearest = 1,
  vekInterpLinear = 2,
  vekInterpCubicLagrange = 4,
  vekInterpCubicBSpline = 5,
  vekInterpCubic = 6,
  vekInterpCubicB50C30 = 7,
  vekInterpSuperSampling = 8,
  vekInterpLanczos = 16,
  vekInterpSmoothEdgeFlag = -2147483647 - 1 /* added to a method of remapping and the bilinear warps */
};

/* Complex numbers, as elements of images with one complex value per channel. */
typedef struct Vek32sc {
  int32_t re;
  int32_t im;
} Vek32sc;

typedef struct Vek32fc {
  float re;
  float im;
} Vek32fc;

#endif
