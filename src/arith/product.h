// The product of two integer lanes, also of one with itself, as scale.h wants it.
#pragma once

#include "arith/scale.h"

namespace vek {

template <class T, int N>
struct ProductHalves {
  Lanes<uint16_t, N> low;
  Lanes<T, N> high;
};

// RoundingShift for products of 16-bit lanes: as halves they take fewer steps than as 32-bit lanes.
template <class T>
class ShiftOfHalves {
 public:
  explicit ShiftOfHalves(int shift)
      : shift_(shift), count_(shift), parity_(broadcast<8>((uint16_t)(1 << (shift & 15)))),
        half_(broadcast<4>(Twice<T>(1) << (shift - 1))), highShift_(std::max(shift - 16, 1)) {}

  template <int N>
  VEK_INLINE Lanes<T, N> operator()(const ProductHalves<T, N>& x) const {
    // As there: one less above an even number, whose last bit is in either half.
    const auto lowFor = [&](const Lanes<uint16_t, N>& half) { return subSaturated(x.low, min(~half & parity_, 1)); };
    if (shift_ < 16) {
      const auto wide = joined(lowFor(x.low), x.high);
      return narrow<T>(bitsAs<int32_t>(Lanes<Twice<T>, N>{(wide.lo + half_) >> count_, (wide.hi + half_) >> count_}));
    }
    if (shift_ == 16) return x.high + bitsAs<T>(lowFor(bitsAs<uint16_t>(x.high)) >> 15);
    return bitsAs<T>(highShift_(x.high, bitsAs<T>(x.low)));
  }

 private:
  int shift_;
  ShiftCount count_;
  Lanes<uint16_t, 8> parity_;
  Lanes<Twice<T>, 4> half_;
  RoundingShift<T> highShift_;
};

struct Product {
  template <class T>
  static constexpr int zeroFrom = 16 * sizeof(T) + (std::is_unsigned_v<T> ? 1 : -1);
  template <class T>
  using Shift = std::conditional_t<sizeof(T) == 1, RoundingShift<Twice<T>>, ShiftOfHalves<T>>;
  static constexpr float neutral = 1;

  template <class T, int N>
  VEK_INLINE static Lanes<T, N> limited(const Lanes<T, N>& a, const Lanes<T, N>& b) {
    if constexpr (std::is_same_v<T, uint16_t>) return a * b | bitsAs<T>(highProduct(a, b) != 0);
    else return narrow<T>(widenedProduct(a, b));
  }
  template <class T, int N>
  VEK_INLINE static auto exact(const Lanes<T, N>& a, const Lanes<T, N>& b) {
    if constexpr (sizeof(T) == 1) return widenedProduct(a, b);
    else return ProductHalves<T, N>{bitsAs<uint16_t>(a * b), highProduct(a, b)};
  }
  VEK_INLINE auto operator()(auto a, auto b) const { return a * b; }
};

}  // namespace vek
