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

/* What an operation returns: 0 for success, a negative error (nothing has been written, unless the family says
   otherwise) or a positive warning (the work was done, wholly or in part). */
typedef int32_t VekStatus;
enum {
  vekStatusOk = 0,

  vekStatusInvalidArgument = -5,
  vekStatusInvalidSize = -6,
  vekStatusLowerAboveUpper = -7,
  vekStatusNullPointer = -8,
  vekStatusBadWorkBuffer = -9,
  vekStatusZeroConstantDivisor = -10,
  vekStatusNotWithinLimits = -11,
  vekStatusUnsupportedDataType = -12,
  vekStatusScaleBoundsReversed = -13,
  vekStatusInvalidStep = -14,
  vekStatusTransformOrderTooLarge = -15,
  vekStatusBadScaleFlag = -16,
  vekStatusSpecMismatch = -17,
  vekStatusThresholdsReversed = -18,
  vekStatusZeroMoment = -20,
  vekStatusBadAxis = -21,
  vekStatusUnsupportedInterpolation = -22,
  vekStatusNonPositiveScaleFactor = -23,
  vekStatusInvalidMask = -33,
  vekStatusAnchorOutsideMask = -34,
  vekStatusNegativeEpsilon = -36,
  vekStatusStepTooSmall = -37,
  vekStatusUnsupportedChannel = -47,
  vekStatusBadAlphaMode = -50,
  vekStatusDivisorTooSmall = -51,
  vekStatusUnsupportedChannelCount = -53,
  vekStatusSingularTransform = -56,
  vekStatusBadSourceRect = -57,
  vekStatusDegenerateQuad = -58,
  vekStatusChannelIndexTooLarge = -60,
  vekStatusTooFewLutLevels = -106,
  vekStatusTooFewHistogramLevels = -107,
  vekStatusMisalignedStep = -108,
  vekStatusBadNoiseLevel = -125,
  vekStatusQualityUndefined = -210,
  vekStatusWeightTooSmall = -211,
  vekStatusBadDecimation = -212,
  vekStatusBadRoundMode = -213,
  vekStatusBadBorderType = -225,
  vekStatusOffsetNotEven = -227,
  vekStatusUnknownAlgorithmBits = -228,
  vekStatusUnknownDirection = -231,
  vekStatusBufferSizeTooLarge = -232,
  vekStatusUnknownTransformKind = -233,
  vekStatusCombinationNotImplemented = -9999,

  vekStatusEmptyRegionWarning = 1,
  vekStatusNegativeRootWarning = 3,
  vekStatusZeroDenominatorWarning = 6,
  vekStatusLogOfZeroWarning = 7,
  vekStatusLogOfNegativeWarning = 8,
  vekStatusNotParallelogramWarning = 28,
  vekStatusRoiOutsideImageWarning = 29,
  vekStatusNoDestinationOverlapWarning = 30,
  vekStatusOddSizeWarning = 35,
  vekStatusEvenWeightWarning = 39,
  vekStatusVolumeOutsideWarning = 40,
  vekStatusRegionClippedWarning = 48,
  vekStatusAccuracyHintIgnoredWarning = 52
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

/* What stands for the pixels beyond an image's edge: a mode, and flags for the sides whose pixels are in memory. */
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
