// Integer results with a scale factor: saturate(round(x * 2^-scaleShift)), halves to the even number, exact for every
// factor. An operation that follows the rule gives, for sources of type T,
//   limited(a, ...)   its result limited to T's range
//   exact(a, ...)     the same, not limited, in lanes of Exact<T>, twice as wide
//   zeroFrom<T>       the first factor for which no result is larger than one half
//   halved(a, ...)    (not all of them) the limited result for a factor of 1, where that takes few steps
#pragma once

#include "frame/rows.h"

namespace vek {

// Divides lanes of W by 2^shift, rounded as above, for shifts from 1 to the bits of W. Signed lanes need room for half
// of 2^shift above their value; unsigned ones hold at most the square of a number of half their bits.
template <class W>
class RoundingShift {
 public:
  explicit RoundingShift(int shift)
      : quartered_(std::is_unsigned_v<W> && shift > 4 * (int)sizeof(W) + 1), count_(quartered_ ? shift - 2 : shift) {
    if (quartered_) shift -= 2;
    parity_ = broadcast<lanes>((W)(uint64_t(1) << shift));
    half_ = broadcast<lanes>((W)(uint64_t(1) << (shift - 1)));
  }

  template <int N>
  VEK_INLINE Lanes<SignedOf<W>, N> operator()(const Lanes<W, N>& x) const {
    if constexpr (std::is_unsigned_v<W>)
      if (quartered_) return rounded((x >> 2) | min(x & W(3), W(1)));
    return rounded(x);
  }

 private:
  static constexpr int lanes = 16 / sizeof(W);

  // Half up, once what lies above an even number is one less.
  template <int N>
  VEK_INLINE Lanes<SignedOf<W>, N> rounded(const Lanes<W, N>& x) const {
    if constexpr (N > lanes) return {rounded(x.lo), rounded(x.hi)};
    else return bitsAs<SignedOf<W>>((x + half_ + bitsAs<W>((x & parity_) == W(0))) >> count_);
  }

  bool quartered_;  // half of 2^shift would not fit above x: shift by two first, and keep whether a bit was lost
  ShiftCount count_;
  Lanes<W, lanes> parity_, half_;
};

template <class Op>
struct Limited {
  VEK_INLINE auto operator()(const auto&... x) const { return Op::limited(x...); }
};

template <class Op, class T>
struct ScaledDown {
  RoundingShift<typename Op::template Exact<T>> shift;

  VEK_INLINE auto operator()(const auto&... x) const { return narrow<T>(shift(Op::exact(x...))); }
};

template <class Op, class T>
struct ScaledUp {
  ShiftCount shiftButOne;

  VEK_INLINE auto operator()(const auto&... x) const {
    // Once it is doubled here, the rest of the shift cannot leave the wide lanes.
    const auto result = Op::limited(x...);
    return narrow<T>(widenSigned(addSaturated(result, result)) << shiftButOne);
  }
};

template <class Op>
struct Halved {
  VEK_INLINE auto operator()(const auto&... x) const { return Op::halved(x...); }
};
template <class Op, class T>
concept Halves = requires(Lanes<T, 8> x) { Op::halved(x, x); };

// dst = op(sources...) * 2^-scaleShift.
template <class Op, class Layout, class T, class... S>
void mapScaled(int32_t scaleShift, VekImageSize roi, Image<T> dst, const S&... source) {
  constexpr int bits = 8 * sizeof(T);
  if constexpr (Halves<Op, T>)
    if (scaleShift == 1) return mapImage<Layout>(Halved<Op>(), roi, dst, source...);
  if (scaleShift == 0) {
    mapImage<Layout>(Limited<Op>(), roi, dst, source...);
  } else if (scaleShift < 0) {
    mapImage<Layout>(ScaledUp<Op, T>{ShiftCount(-std::max(scaleShift, -bits) - 1)}, roi, dst, source...);
  } else if (scaleShift < Op::template zeroFrom<T>) {
    mapImage<Layout>(ScaledDown<Op, T>{RoundingShift<typename Op::template Exact<T>>(scaleShift)}, roi, dst, source...);
  } else {
    const T zeros[4] = {};
    mapImage<Layout>(Unchanged(), roi, dst, perChannel<Layout>(zeros));
  }
}

}  // namespace vek
