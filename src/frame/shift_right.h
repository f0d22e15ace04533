// Division of integers by a power of 2, with a choice of rounding.
#pragma once

#include <bit>
#include <type_traits>

#include "frame/lanes.h"
#include "vek/types.h"

namespace vek {

// How far to shift for a division by a power of 2; -1 for other divisors.
inline int32_t shiftOf(int32_t divisor) {
  return divisor > 0 && std::has_single_bit((uint32_t)divisor) ? std::countr_zero((uint32_t)divisor) : -1;
}

// x / 2^count in lanes of type L, for a count from 1 on: the floor of (|x| + y) / 2^count, with the sign of x, where y
// makes it the rounding asked for.
template <class L, class D>
class ShiftRight {
  using Size = UnsignedOf<L>;

 public:
  static constexpr int32_t maxCount = 8 * sizeof(L) - std::is_signed_v<L>;

  ShiftRight(int32_t count, VekRounding rounding) : count_(count), countLessOne_(count - 1) {
    const Size half = (Size)1 << (count - 1);
    if (rounding == vekRoundNearestEven) always_ = half - 1, ifOdd_ = 1;
    else if (rounding != vekRoundToZero) always_ = half;
  }

  VEK_INLINE auto operator()(const auto& source) const {
    const auto x = saturateTo<L>(source);
    if constexpr (std::is_signed_v<L>) {
      const auto size = magnitude(x);
      return saturateTo<D>(withSignOf(x, (size + added(size)) >> count_));
    } else {
      const auto y = added(x);
      const auto halfSum = (x & y) + ((x ^ y) >> 1);  // the whole sum may need one bit more
      return saturateTo<D>(halfSum >> countLessOne_);
    }
  }

 private:
  VEK_INLINE auto added(const auto& size) const { return ((size >> count_) & ifOdd_) + always_; }

  ShiftCount count_, countLessOne_;
  Size always_ = 0, ifOdd_ = 0;
};

}  // namespace vek
