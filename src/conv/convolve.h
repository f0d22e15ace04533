// Convolution for the library's own use: as exported, and for AC4, whose fourth channel keeps its value.
#pragma once

#include "frame/image.h"
#include "vek/convolution.h"

namespace vek {

// The divisor is for integers; with floats it is 1.
template <class Layout, class T>
VekStatus convolve(Image<const T> src1, VekImageSize size1, Image<const T> src2, VekImageSize size2, Image<T> dst,
                   int32_t divisor, VekAlgorithmMode mode, uint8_t* workBuffer);

}  // namespace vek
