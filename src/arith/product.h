// The product of two integer lanes, also of one with itself, as scale.h wants it.
#pragma once

#include "arith/scale.h"

namespace vek {

struct Product {
  template <class T>
  static constexpr int zeroFrom = 16 * sizeof(T) + (std::is_unsigned_v<T> ? 1 : -1);
  template <class T>
  using Exact = Twice<T>;
  static constexpr float neutral = 1;

  template <class T, int N>
  VEK_INLINE static Lanes<T, N> limited(const Lanes<T, N>& a, const Lanes<T, N>& b) {
    return narrow<T>(widenedProduct(a, b));
  }
  VEK_INLINE static auto exact(auto a, auto b) { return widenedProduct(a, b); }
  VEK_INLINE auto operator()(auto a, auto b) const { return a * b; }
};

}  // namespace vek
