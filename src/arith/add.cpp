/*
 * Addition for the templates of combine.h, exported by the macro at the end.
 */
#include "arith/combine.h"
#include "vek/add.h"

namespace vek {

namespace {

struct Sum {
  // Sums of 8u reach 510, less than half of 2^10, so shifts from 10 on round to 0.
  template <class T>
  static constexpr int zeroFrom = 8 * sizeof(T) + (std::is_unsigned_v<T> ? 2 : 1);
  template <class T>
  using Shift = RoundingShift<SignedOf<Twice<T>>>;
  static constexpr float neutral = 0;

  VEK_INLINE static auto limited(auto a, auto b) { return addSaturated(a, b); }
  VEK_INLINE static auto exact(auto a, auto b) { return widenSigned(a) + widenSigned(b); }
  VEK_INLINE static auto halved(auto a, auto b) {
    const auto up = average(a, b);
    // Ties go to even: 1 and 4 give 3, less 1; 3 and 4 stay at 4.
    return up - ((a ^ b) & up & 1);
  }
  VEK_INLINE auto operator()(auto a, auto b) const { return a + b; }
};

}  // namespace

}  // namespace vek

using namespace vek;

VEK_COMBINE(Add, Sum)
