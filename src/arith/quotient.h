// Integer quotients of lanes, n * 2^-scaleShift / d. They stand on floating-point division, which gives infinities and
// NaNs for zero divisors; these become the limit of T that has the dividend's sign, and 0 for 0 / 0.
#pragma once

#include <cmath>

#include "frame/rows.h"

namespace vek {

// 2^-scaleShift, where factors with which every result is 0 or at its limit count as the nearest of them.
template <class T>
float quotientFactor(int32_t scaleShift) {
  constexpr int bits = 8 * sizeof(T);
  return std::ldexp(1.0f, -std::clamp<int32_t>(scaleShift, -2 * bits, bits + 1));
}

template <class Real, class T, int N>
VEK_INLINE Lanes<Real, N> toReal(const Lanes<T, N>& x) {
  if constexpr (std::is_same_v<Real, float>) return toFloat(x);
  else if constexpr (sizeof(T) == 4) return toDouble(x);
  else return toDouble(bitsAs<int32_t>(widen32(x)));
}

// The quotient rounded in the mode of the control register, exact for the factors that fitsFloat allows or with Real
// double. With `halfAway` set and rounding toward zero, halves go away from zero.
template <class T, class Real>
class Quotient {
 public:
  static bool fitsFloat(int32_t scaleShift) { return sizeof(T) == 1 || scaleShift >= -6; }

  explicit Quotient(float factor, bool halfAway = false) : factor_(broadcast<lanes>((Real)factor)), halfAway_(halfAway) {}

  // The divisor is T too, or a float that has the factor in it.
  template <class D, int N>
  VEK_INLINE Lanes<T, N> operator()(const Lanes<T, N>& n, const Lanes<D, N>& d) const {
    if constexpr (sizeof(T) == 2) return inSixteenBits<T>(n, d);
    else if constexpr (sizeof(D) == 1) return narrow<T>(inSixteenBits<int16_t>(widenSigned(n), widenSigned(d)));
    else return narrow<T>(inSixteenBits<int16_t>(widenSigned(n), d));
  }

 private:
  static constexpr int lanes = 16 / sizeof(Real);

  // One register of results at a time, as the registers are few.
  template <class W, class D, int N>
  VEK_INLINE Lanes<W, N> inSixteenBits(const Lanes<W, N>& n, const Lanes<D, N>& d) const {
    if constexpr (N > 8) {
      return {inSixteenBits(n.lo, d.lo), inSixteenBits(n.hi, d.hi)};
    } else {
      auto dividend = toReal<Real>(n);
      if constexpr (sizeof(D) == 2)
        dividend = eachRegister<Real>([&](auto x) { return x * factor_.v; }, dividend);
      auto q = dividend / toReal<Real>(d);
      if (halfAway_) q += (q & broadcast<N>(Real(-0.0))) | broadcast<N>(Real(0.5));
      // A NaN passes min as second operand. It becomes INT32_MIN, as does what lies far below the range.
      const auto result = narrow<W>(roundToInt(min(broadcast<N>((Real)std::numeric_limits<T>::max()), q)));
      if constexpr (std::is_signed_v<T>) return result & (n != W(0));
      else return result;
    }
  }

  Lanes<Real, lanes> factor_;
  bool halfAway_;
};

// The quotient of 16-bit unsigned lanes cut to 16 fraction bits, to which 32767 / 65536 is added before they are dropped,
// and 32769 / 65536 where the whole part is odd.
struct FixedPointQuotient {
  double factor;

  template <class D, int N>
  VEK_INLINE Lanes<uint16_t, N> operator()(const Lanes<uint16_t, N>& n, const Lanes<D, N>& d) const {
    const auto q = min(broadcast<N>(65535.0), toReal<double>(n) * factor / toReal<double>(d));
    const auto odd = toDouble(truncateToInt(q) & broadcast<N>(1));
    return narrow<uint16_t>(truncateToInt(q + (odd * (2 / 65536.0) + broadcast<N>(32767 / 65536.0))));
  }
};

}  // namespace vek
