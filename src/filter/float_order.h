// What makes it show in which order floats were compared: negative zeros, NaNs that differ, and denormals that count as
// zeros.
#pragma once

#include <bit>
#include <limits>

#include "frame/fp_control.h"
#include "frame/lanes.h"
#include "frame/rows.h"

namespace vek {

template <class T>
class FloatsSeen {
  static constexpr int N = 32 / sizeof(T);
  using Bits = SignedOf<T>;
  static constexpr T infinity = std::numeric_limits<T>::infinity();

 public:
  void add(const T* from, size_t n) {
    Unusual unusual;
    scanRow<N, 1>(unusual, n, RowSource<T>{from});
    if (anySet(unusual.found)) scanRow<N, 1>(*this, n, RowSource<T>{from});
  }

  bool showOrder() const {
    return (getMxcsr() & denormalsAreZero) != 0 || anySet(negativeZeros_) || (anySet(inAnyNan_) && onlyNan() == 0);
  }
  bool haveInfinity() const { return anySet(infinities_); }
  // The NaN that all of them are, or 0.
  T onlyNan() const {
    Bits any[N], all[N];
    store(any, inAnyNan_), store(all, inAllNans_);
    for (int i = 1; i < N; ++i) any[0] |= any[i], all[0] &= all[i];
    return any[0] == all[0] ? std::bit_cast<T>(any[0]) : 0;
  }

  static constexpr bool mayRepeat = true;
  VEK_INLINE void operator()(auto, int, const Lanes<T, N>& x) {
    const auto bits = bitsAs<Bits>(x), areNans = x != x;
    inAnyNan_ |= bits & areNans;
    inAllNans_ = inAllNans_ & (bits | ~areNans);
    infinities_ |= x == infinity;
    negativeZeros_ |= bits == std::numeric_limits<Bits>::min();
  }

 private:
  // Most rows have nothing of all this.
  struct Unusual {
    static constexpr bool mayRepeat = true;
    Mask<T, N> found = {};
    VEK_INLINE void operator()(auto, int, const Lanes<T, N>& x) {
      const auto bits = bitsAs<Bits>(x);
      found |= ((bits & std::numeric_limits<Bits>::max()) > std::bit_cast<Bits>(std::numeric_limits<T>::max())) |
               (bits == std::numeric_limits<Bits>::min());
    }
  };

  Mask<T, N> inAnyNan_ = {}, inAllNans_ = ~inAnyNan_, infinities_ = {}, negativeZeros_ = {};
};

// Integers show nothing.
template <class T>
  requires std::is_integral_v<T>
class FloatsSeen<T> {
 public:
  void add(const T*, size_t) {}
  bool showOrder() const { return false; }
};

}  // namespace vek
