/* Vek: image-processing primitives on the caller's own memory.

   Every operation works on a region of interest of one or more images. An image is a pointer to the region's first
   pixel and a stride, the distance in bytes from one row to the next. Functions may be called from any thread; calls on
   separate memory never disturb each other. Alpha that is left alone, and pixels that a mask leaves out, may be written
   back as they were read.

   Names tell what a function takes: vekiConvert_8u32f_C3R makes floats of bytes, in images of three channels.
     8u, 16u, 32u      unsigned integers (8s, ... signed)       32f, 64f      floats
     1u, 24u           bits, three bytes                        32sc, 32fc    complex numbers
     C1, C2, C3, C4    channels per pixel, side by side         AC4, AP4      four, of which the last is alpha
     P2, P3, P4        one image, a plane, for each channel     V, PV         a volume in one block, or in planes
     R                 on a region of interest                  I             in place
     M                 only where a mask is not 0               C             one channel of several
     Sfs               integer result times 2 to the power of -scaleShift
   AC4 functions leave alpha alone unless their header says otherwise. Functions of volumes begin with vekr.

   In place: a destination may be the source where each pixel is made from the one in its place, and both images have
   the same type and layout. Functions that look around say whether they can. Images must never overlap in part, with
   one exception: sums, differences, products, bitwise logic and vekiCopy_* of the same layout go row after
   row from the first. Where the destination begins a row below a source, each row builds on the result above it:
   vekiXor_8u_C1IR(p, s, p + s, s, {w, h - 1}) undoes a vertical predictor, vekiAdd_* makes running sums, and vekiCopy_*
   repeats the first row. Where the destination begins above the source, each row is taken as it was: a picture scrolls
   up by vekiCopy_8u_C1R(p + s, s, p, s, {w, h - 1}).

   Bottom-up bitmaps: a pointer to the row that is shown first, and a negative stride. Copies, fills, mirrors,
   transposes, sums and differences, products, alpha, most statistics, resizes, affine and perspective warps, volumes
   and most filters with borders take them. Nearly all else refuses them: copies with a border, diagonal vekiMirror_*,
   vekiMulScale_*, vekiMulCScale_*, vekiResizeFilter_*, vekiCompColorKey_*, unary maths, quotients, comparisons, fixed
   thresholds, logic, norms, tables, remaps, box and general filters, gradients, transforms, most conversions.
   vekiCopy_* turns them over.

   Filters in tiles: `src` is the tile's first pixel, and the border mode has a flag (vekBorderLeftFromMemory, ...)
   added for each side where the image goes on. There it must go on by as many pixels as the mask reaches, so no tile
   may be smaller than that. Tiles equal the whole, but for the general and the bilateral filter on integers, where
   levels may differ, and the Wiener filter, which looks for the noise, and for the range of floats, in each tile. They
   can't be filtered in place, where each would read what the one before it wrote. Resizes and warps know their whole
   source, and take the plain border for every tile; there only super-sampling may differ in single levels, and warps at
   a few pixels: in single levels, or by the nearest pixel where two are equally near.

   No data: a NaN spreads to all that is made from it, often even where its weight is 0, unless a header says otherwise.
   Marks such as -9999 count as numbers. vekiThreshold_LTVal_32f puts a value in the place of both.

   Work buffers have the size that is told for a region. A smaller region may need a larger one: ask for each size,
   unless the header says that one buffer serves all.

   Calls take up to 100 KB of stack. Who catches an access violation around one must restore the floating-point control
   register (MXCSR), which the library may just have borrowed. */
#ifndef VEK_H
#define VEK_H

#include "vek/frame.h"         /* the library's version; images from its own allocator */

#include "vek/add.h"           /* sums and differences */
#include "vek/alpha.h"         /* composition of images by alphas or a colour key */
#include "vek/bilateral.h"     /* less noise, with edges kept */
#include "vek/border.h"        /* copies with a border around them */
#include "vek/channels.h"      /* channels in another order or number */
#include "vek/compare.h"       /* masks from comparisons; values counted */
#include "vek/convert.h"       /* other element types; bit planes */
#include "vek/convolution.h"   /* convolution; templates sought in images */
#include "vek/copy.h"          /* copies, also of single channels, planes, or by a mask */
#include "vek/dct8x8.h"        /* cosine transforms of blocks, as codecs use them */
#include "vek/deconvolution.h" /* known blurs undone */
#include "vek/divide.h"        /* quotients */
#include "vek/dotprod.h"       /* dot products */
#include "vek/edges.h"         /* Sobel, Prewitt, Scharr, Roberts, Laplace, sharpening */
#include "vek/filter.h"        /* box filter */
#include "vek/filter64.h"      /* filters of double-precision images */
#include "vek/fourier.h"       /* Fourier and cosine transforms of images */
#include "vek/generalfilter.h" /* convolution with a kernel of one's own, for many images */
#include "vek/gradient.h"      /* derivatives with their length and direction */
#include "vek/histogram.h"     /* histograms */
#include "vek/hog.h"           /* histograms of oriented gradients */
#include "vek/lbp.h"           /* local binary patterns */
#include "vek/logic.h"         /* bitwise logic and shifts */
#include "vek/lut.h"           /* curves and palettes */
#include "vek/median.h"        /* median filters */
#include "vek/minmax.h"        /* the smaller or larger of two images; extremes of blocks */
#include "vek/mirror.h"        /* flips, half turns */
#include "vek/moments.h"       /* moments: centre, spread, invariants */
#include "vek/morphology.h"    /* minimum and maximum filters */
#include "vek/multiply.h"      /* products */
#include "vek/noise.h"         /* noise added */
#include "vek/norms.h"         /* norms of images and of their differences */
#include "vek/polar.h"         /* magnitude and phase of complex images */
#include "vek/remap.h"         /* distortions by maps */
#include "vek/resize.h"        /* resizes, also of 4:2:0 and 4:2:2 video */
#include "vek/set.h"           /* images filled, also by a mask */
#include "vek/spectrum.h"      /* products and parts of packed spectra */
#include "vek/statistics.h"    /* sums, means, extremes, quality index */
#include "vek/testimage.h"     /* synthetic images */
#include "vek/threshold.h"     /* fixed, Otsu's and adaptive thresholds */
#include "vek/transpose.h"     /* rows and columns exchanged */
#include "vek/unary.h"         /* absolute value, square, root, exponential, logarithm */
#include "vek/video.h"         /* decimation, deinterlacing */
#include "vek/volume.h"        /* volumes: filter, resize, remap, warp */
#include "vek/warp.h"          /* affine and perspective warps */
#include "vek/warpbilinear.h"  /* bilinear warps */
#include "vek/wavelet.h"       /* one level of a wavelet transform */
#include "vek/wiener.h"        /* noise removed where the picture is smooth */
#include "vek/window.h"        /* windows for transforms */
#include "vek/windowsum.h"     /* sums along rows and columns */

#endif
