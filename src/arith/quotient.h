// Integer quotients of lanes, n * 2^-scaleShift / d. They stand on floating-point division, which gives infinities and
// NaNs for zero divisors; these become the limit of T that has the dividend's sign, and 0 for 0 / 0.
#pragma once

#include <cmath>

#include "frame/fp_control.h"
#include "frame/rows.h"

namespace vek {

// 2^-scaleShift, where factors with which every result is 0 or at its limit count as the nearest of them.
template <class T>
float quotientFactor(int32_t scaleShift) {
  constexpr int bits = 8 * sizeof(T);
  return std::ldexp(1.0f, -std::clamp<int32_t>(scaleShift, -2 * bits, bits + 1));
}

// The rounding is the caller's, but where no quotient is larger than one half: all of these are 0.
template <class T>
uint32_t quotientRounding(int32_t scaleShift) {
  return scaleShift > std::numeric_limits<T>::digits ? roundToNearest : getMxcsr() & roundingBits;
}

template <class Real, class T, int N>
VEK_INLINE Lanes<Real, N> toReal(const Lanes<T, N>& x) {
  if constexpr (std::is_same_v<Real, float>) return toFloat(x);
  else if constexpr (sizeof(T) == 4) return toDouble(x);
  else return toDouble(bitsAs<int32_t>(widen32(x)));
}

// 16-bit lanes times a power of two as floats, in fewer steps than by converting and multiplying: set behind the upper
// half of the float 2^23 * factor, a number adds itself times the factor.
template <class W>
class ScaledFloats {
 public:
  explicit ScaledFloats(float factor)
      : upperHalf_(_mm_set1_epi16((int16_t)(std::bit_cast<uint32_t>(0x1p23f * factor) >> 16))),
        offset_(_mm_set1_ps((0x1p23f + (std::is_signed_v<W> ? 0x8000 : 0)) * factor)) {}

  VEK_INLINE Lanes<float, 8> operator()(const Lanes<W, 8>& x) const {
    const auto positive = (__m128i)(std::is_signed_v<W> ? x ^ W(0x8000) : x).v;
    return {{_mm_sub_ps((__m128)_mm_unpacklo_epi16(positive, upperHalf_), offset_)},
            {_mm_sub_ps((__m128)_mm_unpackhi_epi16(positive, upperHalf_), offset_)}};
  }

 private:
  __m128i upperHalf_;
  __m128 offset_;
};

template <class W>
class ScaledDoubles {
 public:
  explicit ScaledDoubles(double factor) : factor_(broadcast<2>(factor)) {}

  VEK_INLINE Lanes<double, 8> operator()(const Lanes<W, 8>& x) const {
    return eachRegister<double>([&](auto v) { return v * factor_.v; }, toReal<double>(x));
  }

 private:
  Lanes<double, 2> factor_;
};

// The quotient rounded in the mode of the control register. With HalfAway and rounding toward zero, halves go away from
// zero. Real is float, or double for factors that fitsFloat refuses.
template <class T, class Real, bool HalfAway = false>
class Quotient {
 public:
  // Whether floats find the exact result, and stay within 32-bit integers.
  static bool fitsFloat(int32_t scaleShift) { return sizeof(T) == 1 || scaleShift >= -6; }

  explicit Quotient(float factor) : scaled_(factor) {}

  // The divisor is T too, or a float that is not zero.
  template <class D, int N>
  VEK_INLINE Lanes<T, N> operator()(const Lanes<T, N>& n, const Lanes<D, N>& d) const {
    const auto q = limited(n, d);
    if constexpr (clamps) return q & bitsAs<T>(~(n == T(0)));
    else if constexpr (std::is_same_v<D, float>) return q;
    else return q | bitsAs<T>((d == T(0)) & ~(n == T(0)));
  }

 private:
  using Wide = std::conditional_t<sizeof(T) == 1, uint16_t, T>;

  // What does not fit 32-bit integers becomes INT32_MIN. This is right for negative numbers; large positive ones and
  // infinities must be clamped before, but for unsigned quotients of floats, where only zero divisors give any.
  static constexpr bool clamps = std::is_signed_v<T> || std::is_same_v<Real, double>;

  // 0 / 0 gives anything, and where nothing is clamped any number / 0 gives 0.
  template <class D, int N>
  VEK_INLINE Lanes<T, N> limited(const Lanes<T, N>& n, const Lanes<D, N>& d) const {
    if constexpr (sizeof(T) == 2) return inSixteenBits<T>(n, d);
    else if constexpr (sizeof(D) == 1) return narrow<T>(inSixteenBits<int16_t>(widen(n), widen(d)));
    else return narrow<T>(inSixteenBits<int16_t>(widen(n), d));
  }

  // One register of results at a time, as the registers are few.
  template <class R, class D, int N>
  VEK_INLINE Lanes<R, N> inSixteenBits(const Lanes<Wide, N>& n, const Lanes<D, N>& d) const {
    if constexpr (N > 8) {
      return {inSixteenBits<R>(n.lo, d.lo), inSixteenBits<R>(n.hi, d.hi)};
    } else {
      auto q = scaled_(n) / toReal<Real>(d);
      if constexpr (HalfAway) q += signOf(q) | Real(0.5);
      if constexpr (clamps) q = min(q, (Real)std::numeric_limits<T>::max());
      return narrow<R>(roundToInt(q));
    }
  }

  std::conditional_t<std::is_same_v<Real, float>, ScaledFloats<Wide>, ScaledDoubles<Wide>> scaled_;
};

// The quotient of 16-bit unsigned lanes cut to 16 fraction bits, to which 32767 / 65536 is added before they are
// dropped, and 32769 / 65536 where the whole part is odd. For rounding to nearest in the control register.
template <bool isFactorAboveOne>
class FixedPointQuotient {
 public:
  explicit FixedPointQuotient(float factor)
      : scaled_(factor), factor_(factor), toLargest_(factor <= 64 ? 0x02000000 : 0x01FFFFFF) {}

  template <class D>
  VEK_INLINE Lanes<uint16_t, 8> operator()(const Lanes<uint16_t, 8>& n, const Lanes<D, 8>& d) const {
    // This is the nearest integer, and the even one of two, but for what lies close to a half. Without a factor above 1
    // only quotients around 0.5 and 1.5 come so close, and floats know the halves themselves up to a factor of 64.
    const auto q = min(broadcast<8>(65535.0f), scaled_(n) / toFloat(d));
    const auto nearest = roundToInt(q);
    const auto rest = isFactorAboveOne ? q - toFloat(nearest) : q - broadcast<8>(1.0f);
    // Doubled, the bits of floats have no sign. Those of floats just below 0.5 become the largest integers.
    const auto bits = bitsAs<int32_t>(rest), closeness = (bits + bits) + toLargest_;
    if (anySet(max(closeness.lo, closeness.hi) > 0x7FFFF000)) [[unlikely]] return {exact(n.v, toFloat(d))};
    return narrow<uint16_t>(nearest);
  }

 private:
  [[gnu::noinline]] Vector<uint16_t> exact(Vector<uint16_t> n, const Lanes<float, 8>& d) const {
    const auto q = min(broadcast<8>(65535.0), toReal<double>(Lanes<uint16_t, 8>{n}) * factor_ / toDouble(d));
    const auto odd = toDouble(truncateToInt(q) & 1);
    return narrow<uint16_t>(truncateToInt(q + (odd * (2 / 65536.0) + broadcast<8>(32767 / 65536.0)))).v;
  }

  ScaledFloats<uint16_t> scaled_;
  double factor_;
  int32_t toLargest_;  // a half itself is one of them, or just beyond
};

struct FloatQuotient {
  VEK_INLINE auto operator()(const auto& n, const auto& d) const { return n / d; }
};

// Division that notices zero divisors.
template <class Layout, class T, class Division>
struct Noticing {
  Division division;
  SeenInColours<Layout, T> zeroDivisor;

  VEK_INLINE auto operator()(const auto& n, const auto& d) {
    const auto zero = d == T(0);
    zeroDivisor.note(zero);
    if constexpr (std::is_same_v<T, float>) return division(n, bitsAs<float>(~zero) & d);  // a zero has no sign
    else return division(n, d);
  }
};

}  // namespace vek
