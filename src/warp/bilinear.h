// Bilinear warps of images with one channel as exported, for volumes of one plane.
#pragma once

#include "frame/image.h"
#include "vek/warpbilinear.h"

namespace vek {

VekStatus getWarpBufferSize(VekImageSize srcSize, VekImageRect srcRoi, VekImageRect dstRoi,
                            VekTransformDirection direction, const double coeffs[2][4],
                            VekInterpolationMethod interpolation, int32_t* bufferSize);

template <class T>
VekStatus warpBilinear(Image<const T> src, VekImageSize srcSize, VekImageRect srcRoi, Image<T> dst,
                       VekImageRect dstRoi, const double coeffs[2][4], VekInterpolationMethod interpolation,
                       uint8_t* workBuffer);

}  // namespace vek
