/* Vek: image-processing primitives on the caller's own memory.

   Every operation works on a region of interest of one or more images. An image is a pointer to the region's first
   pixel and a stride, the distance in bytes from one row to the next. Names end in the element type and the layout:
     C1, C3, C4   channels per pixel, side by side        AC4   four, of which the last (alpha) is left alone
     P3, P4       one image per channel                    I     in place
     R            on a region of interest                  Sfs   integer result times 2 to the power of -scaleShift
   Functions may be called from any thread; calls on separate memory never disturb each other. Alpha that is left alone,
   and pixels that a mask leaves out, may be written back as they were read. */
#ifndef VEK_H
#define VEK_H

#include "vek/frame.h"

#include "vek/add.h"
#include "vek/alpha.h"
#include "vek/bilateral.h"
#include "vek/border.h"
#include "vek/channels.h"
#include "vek/compare.h"
#include "vek/convert.h"
#include "vek/convolution.h"
#include "vek/copy.h"
#include "vek/dct8x8.h"
#include "vek/deconvolution.h"
#include "vek/divide.h"
#include "vek/dotprod.h"
#include "vek/edges.h"
#include "vek/filter.h"
#include "vek/filter64.h"
#include "vek/fourier.h"
#include "vek/generalfilter.h"
#include "vek/gradient.h"
#include "vek/histogram.h"
#include "vek/hog.h"
#include "vek/lbp.h"
#include "vek/logic.h"
#include "vek/lut.h"
#include "vek/median.h"
#include "vek/minmax.h"
#include "vek/mirror.h"
#include "vek/moments.h"
#include "vek/morphology.h"
#include "vek/multiply.h"
#include "vek/noise.h"
#include "vek/norms.h"
#include "vek/polar.h"
#include "vek/remap.h"
#include "vek/resize.h"
#include "vek/set.h"
#include "vek/spectrum.h"
#include "vek/statistics.h"
#include "vek/testimage.h"
#include "vek/threshold.h"
#include "vek/transpose.h"
#include "vek/unary.h"
#include "vek/video.h"
#include "vek/volume.h"
#include "vek/warp.h"
#include "vek/warpbilinear.h"
#include "vek/wavelet.h"
#include "vek/wiener.h"
#include "vek/window.h"
#include "vek/windowsum.h"

#endif
