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

// The floor of (x + y) / 2^count, for a count from 1 on, where y makes it the rounding asked for. In lanes of 32 bits.
template <class S, class D>
class ShiftRight {
  using Wide = std::conditional_t<std::is_signed_v<S>, int32_t, uint32_t>;

 public:
  static constexpr int32_t maxCount = std::is_signed_v<S> ? 31 : 32;

  ShiftRight(int32_t count, VekRounding rounding) : countLessOne_(count - 1) {
    const Wide half = (Wide)1 << countLessOne_;
    if (rounding == vekRoundToZero) ifNegative_ = half - 1 + half;
    else if (rounding == vekRoundNearestEven) always_ = half - 1, ifOdd_ = 1;
    else always_ = half, ifNegative_ = -1;
  }

  VEK_INLINE auto operator()(auto source) const {
    const auto x = saturateTo<Wide>(source);
    auto y = ((x >> countLessOne_ >> 1) & ifOdd_) + always_;
    if constexpr (std::is_signed_v<S>) y += (x >> 31) & ifNegative_;
    const auto halfSum = (x & y) + ((x ^ y) >> 1);  // the whole sum may need a 33rd bit
    return saturateTo<D>(halfSum >> countLessOne_);
  }

 private:
  int32_t countLessOne_;
  Wide always_ = 0, ifNegative_ = 0, ifOdd_ = 0;
};

}  // namespace vek
