// Square roots that tell whether a number was negative, and scaled ones of integers.
#pragma once

#include "frame/rows.h"

namespace vek {

template <class Layout, class T>
struct Root {
  SeenInColours<Layout, T> negative;

  template <int N>
  VEK_INLINE auto operator()(const Lanes<T, N>& x) {
    negative.template note<N>(x < 0);
    return squareRoot(x);
  }
};

// round(sqrt(x) * factor), for numbers that are not negative. Precision is float or double.
template <class Precision, int N>
VEK_INLINE Lanes<int32_t, N> scaledRoot(const Lanes<int32_t, N>& x, Precision factor) {
  constexpr int nearest = _MM_FROUND_TO_NEAREST_INT;
  if constexpr (std::is_same_v<Precision, float>)
    return truncateToInt(toWhole<nearest>(squareRoot(toFloat(x)) * factor));
  else
    return truncateToInt(min(toWhole<nearest>(squareRoot(toDouble(x)) * factor), INT32_MAX));
}

}  // namespace vek
