// Sums, means and extremes of images as exported, for other modules: one value for each colour, and the same checks.
#pragma once

#include "frame/image.h"
#include "vek/statistics.h"

namespace vek {

// The hint is for floats.
template <class Layout, class T>
VekStatus findSums(Layout, Image<const T> src, VekImageSize roi, double* sums,
                   VekAccuracyHint hint = vekAccuracyDefault);
template <class Layout, class T>
VekStatus findMeans(Layout, Image<const T> src, VekImageSize roi, double* means,
                    VekAccuracyHint hint = vekAccuracyDefault);

template <class Layout, class T>
VekStatus findMinMax(Layout, Image<const T> src, VekImageSize roi, T* smallest, T* largest);

}  // namespace vek
