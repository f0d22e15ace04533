// From weighted sums to elements.
#pragma once

#include "frame/lanes.h"

namespace vek {

// Rounded in the caller's mode; what is no integer becomes the smallest. Sums of 16 bits are whole already.
template <class D, class W, int N>
VEK_INLINE Lanes<D, N> toElement(const Lanes<W, N>& a) {
  if constexpr (std::is_same_v<D, W>) return a;
  else if constexpr (sizeof(W) == 2) return narrow<D>(a);
  else if constexpr (sizeof(D) == 2) return narrow<D>(roundToInt(a));
  else return narrow<D>(narrow<int16_t>(roundToInt(a)));
}

// Whole numbers. Halves go up in any rounding mode, and so does what rounding has left a little below.
inline int32_t halvesUp(float sum) { return (int32_t)(sum + 0.5000001); }
template <int N>
VEK_INLINE Lanes<int32_t, N> halvesUp(const Lanes<float, N>& sum) { return truncateToInt(toDouble(sum) + 0.5000001); }

}  // namespace vek
