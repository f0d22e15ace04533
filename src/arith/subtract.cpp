/*
 * Defines a - b in the forms that scaled integer results need, and hands them to `VEK_COMBINE`.
 */
#include "arith/combine.h"
#include "vek/add.h"

namespace vek {

namespace {

struct Difference {
  // Differences of 8 bits reach 255, and 255 / 2^9 is below one half.
  template <class T>
  static constexpr int zeroFrom = 8 * sizeof(T) + 1;
  template <class T>
  using Shift = RoundingShift<SignedOf<Twice<T>>>;
  static constexpr float neutral = 0;

  VEK_INLINE static auto limited(auto a, auto b) { return subSaturated(a, b); }
  VEK_INLINE static auto exact(auto a, auto b) { return widenSigned(a) - widenSigned(b); }
  template <class T, int N>
  VEK_INLINE static Lanes<T, N> halved(const Lanes<T, N>& a, const Lanes<T, N>& b) {
    if constexpr (std::is_signed_v<T>) {
      // `down` is (a - b) / 2 rounded down. Where a half was dropped and `down` is odd, one is
      // added: 3 - 0 gives 1, then 2.
      const auto down = average(a, ~b);
      return addSaturated(down, (a ^ b) & down & 1);
    } else {
      // `up` rounds up instead: 5 gives 3, which is odd and goes back to 2.
      const auto difference = subSaturated(a, b), up = average(difference, broadcast<N>(T(0)));
      return up - (difference & up & 1);
    }
  }
  VEK_INLINE auto operator()(auto a, auto b) const { return a - b; }
};

}  // namespace

}  // namespace vek

using namespace vek;

VEK_COMBINE(Sub, Difference)
