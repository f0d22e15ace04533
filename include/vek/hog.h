/* Histograms of oriented gradients: descriptors of windows in an image. A window is covered by blocks of 2 x 2 cells
   that may overlap; each cell has a histogram of the directions of its pixels' gradients, weighted by their lengths. A
   descriptor is the normalised histograms of all blocks, in each of them those of the cells at the top left, bottom
   left, top right and bottom right.

   Direction i of a histogram is centred at (i + 0.5) * 180 / binCount degrees, from the right downwards; a gradient is
   shared linearly between the two on either side of it. In each cell of a block it counts by (1 - dx) * (1 - dy), where
   dx and dy are its distances from the cell's centre, in cells; from 1 on, not at all. So near the block's edges some
   of it is lost. */
#ifndef VEK_HOG_H
#define VEK_HOG_H

#include "types.h"

typedef struct VekHogConfig {
  int32_t columnMajorBlocks; /* 0: a descriptor has one row of blocks after another; otherwise columns */
  int32_t cellSide;          /* in pixels, 2 to 16 */
  int32_t blockSide;         /* 2 * cellSide */
  int32_t blockStep;         /* from block to block, across and down: a multiple of cellSide */
  int32_t binCount;          /* directions in a histogram, 2 to 16, over half a turn */
  float gaussSigma;          /* how fast a pixel's weight falls from the block's centre, in pixels; above 0 */
  float clipLimit;           /* where a block's components are cut off, between two normalisations; above 0 */
  int32_t windowWidth;       /* blockSide and any number of steps */
  int32_t windowHeight;
} VekHogConfig;

/* Filled by vekiHOGInit; may be copied, moved, and used by many threads. */
typedef struct VekHogSpec VekHogSpec;

/* All sizes are in bytes: of the spec, of one window's descriptor, and of the work buffer for a region. */
VEKAPI(VekStatus) vekiHOGGetSize(const VekHogConfig* config, int32_t* specSize);
VEKAPI(VekStatus) vekiHOGInit(const VekHogConfig* config, VekHogSpec* spec);
VEKAPI(VekStatus) vekiHOGGetDescriptorSize(const VekHogSpec* spec, int32_t* descriptorSize);
VEKAPI(VekStatus) vekiHOGGetBufferSize(const VekHogSpec* spec, VekImageSize roi,
    int32_t* bufferSize);

/* Writes the descriptors of the windows whose top left pixels are given, one after another. A window is passed over if
   it does not lie in the region, as far as whole steps of blocks cover that: the next descriptor takes its place, and
   nothing tells which it was. Where these steps end the border begins: pixels of the region beyond don't count.
   Contrasts in pictures of floats should reach about 0.1: where they are fainter, clipLimit cuts off too little.
   locations may be null for a single window at (0, 0), with a locationCount of 1. C3 forms take, of each pixel, the
   channel with the longest gradient.

   Border modes are vekBorderConstant, vekBorderReplicate, vekBorderMirrorSkipEdge and vekBorderFromMemory, and flags.
   borderValue is for the first alone, but C3 forms refuse to miss it in any mode. */
VEKAPI(VekStatus) vekiHOG_16s32f_C1R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    const VekImagePoint* locations, int32_t locationCount, float* dst, const VekHogSpec* spec,
    VekBorderMode borderMode, int16_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiHOG_16s32f_C3R(const int16_t* src, int32_t srcStride, VekImageSize roi,
    const VekImagePoint* locations, int32_t locationCount, float* dst, const VekHogSpec* spec,
    VekBorderMode borderMode, const int16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiHOG_16u32f_C1R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    const VekImagePoint* locations, int32_t locationCount, float* dst, const VekHogSpec* spec,
    VekBorderMode borderMode, uint16_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiHOG_16u32f_C3R(const uint16_t* src, int32_t srcStride, VekImageSize roi,
    const VekImagePoint* locations, int32_t locationCount, float* dst, const VekHogSpec* spec,
    VekBorderMode borderMode, const uint16_t* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiHOG_32f_C1R(const float* src, int32_t srcStride, VekImageSize roi,
    const VekImagePoint* locations, int32_t locationCount, float* dst, const VekHogSpec* spec,
    VekBorderMode borderMode, float borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiHOG_32f_C3R(const float* src, int32_t srcStride, VekImageSize roi,
    const VekImagePoint* locations, int32_t locationCount, float* dst, const VekHogSpec* spec,
    VekBorderMode borderMode, const float* borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiHOG_8u32f_C1R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    const VekImagePoint* locations, int32_t locationCount, float* dst, const VekHogSpec* spec,
    VekBorderMode borderMode, uint8_t borderValue, uint8_t* workBuffer);
VEKAPI(VekStatus) vekiHOG_8u32f_C3R(const uint8_t* src, int32_t srcStride, VekImageSize roi,
    const VekImagePoint* locations, int32_t locationCount, float* dst, const VekHogSpec* spec,
    VekBorderMode borderMode, const uint8_t* borderValue, uint8_t* workBuffer);

#endif
