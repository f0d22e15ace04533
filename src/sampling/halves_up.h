// Weighted sums as whole numbers. Halves go up in any rounding mode, and so does what rounding has left a little below.
#pragma once

#include "frame/lanes.h"

namespace vek {

inline int32_t halvesUp(float sum) { return (int32_t)(sum + 0.5000001); }
template <int N>
VEK_INLINE Lanes<int32_t, N> halvesUp(const Lanes<float, N>& sum) { return truncateToInt(toDouble(sum) + 0.5000001); }

}  // namespace vek
