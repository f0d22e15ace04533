// The smaller and the larger of two, as lanes or alone. Where no float is less or more, the second one is kept: to pass
// over those that are no numbers, what was found so far comes second. `nothing` is the number that gives way to any
// other.
#pragma once

#include <limits>
#include <type_traits>

#include "frame/lanes.h"

namespace vek {

struct Smaller {
  template <class T>
  static constexpr T nothing = std::numeric_limits<T>::max();
  template <class V>
  VEK_INLINE V operator()(const V& a, const V& b) const {
    if constexpr (std::is_arithmetic_v<V>) return a < b ? a : b;
    else return min(a, b);
  }
};
struct Larger {
  template <class T>
  static constexpr T nothing = std::numeric_limits<T>::lowest();
  template <class V>
  VEK_INLINE V operator()(const V& a, const V& b) const {
    if constexpr (std::is_arithmetic_v<V>) return a > b ? a : b;
    else return max(a, b);
  }
};

// What gives way to this, too: for floats, infinity.
template <class Keep, class T>
constexpr T weakest = !std::is_floating_point_v<T> ? Keep::template nothing<T> :
                      std::is_same_v<Keep, Smaller> ? std::numeric_limits<T>::infinity()
                                                    : -std::numeric_limits<T>::infinity();

}  // namespace vek
