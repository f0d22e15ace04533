// The smaller and the larger of two, as lanes or alone. Where no float is less or more, the second one is kept, so that
// one that is no number yields to the next.
#pragma once

#include "frame/lanes.h"

namespace vek {

struct Smaller {
  template <class T, int N>
  VEK_INLINE Lanes<T, N> operator()(const Lanes<T, N>& a, const Lanes<T, N>& b) const { return min(a, b); }
  template <class T>
  VEK_INLINE T operator()(T a, T b) const { return a < b ? a : b; }
};
struct Larger {
  template <class T, int N>
  VEK_INLINE Lanes<T, N> operator()(const Lanes<T, N>& a, const Lanes<T, N>& b) const { return max(a, b); }
  template <class T>
  VEK_INLINE T operator()(T a, T b) const { return a > b ? a : b; }
};

}  // namespace vek
