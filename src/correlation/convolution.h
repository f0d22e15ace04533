// Convolution as exported, for other modules.
#pragma once

#include "frame/image.h"
#include "vek/convolution.h"

namespace vek {

// For the layouts C1, C3 and C4 and the pixel types of the exported functions. Floats have the divisor 1.
template <class Layout, class T>
VekStatus convolve(Image<const T> src1, VekImageSize size1, Image<const T> src2, VekImageSize size2, Image<T> dst,
                   int32_t divisor, VekAlgorithmMode mode, uint8_t* workBuffer);

}  // namespace vek
