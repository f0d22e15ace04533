#pragma once

#include "filter/general_kernel.h"

namespace vek {

// The general filter for images of integers by the kernels whose sums FewSums<Sum> hold.
template <class Sum, class T>
void filterByFew(const GeneralKernel& kernel, int32_t channels, Image<const T> src, Image<T> dst, VekImageSize roi,
                 const Border& border, WorkBuffer work);

}  // namespace vek
