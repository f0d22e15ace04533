// Integer results with a scale factor: saturate(round(x * 2^-scaleShift)), halves to the even number, exact for every
// factor. An operation that follows the rule gives, for sources of type T,
//   limited(a, ...)   its result limited to T's range
//   exact(a, ...)     the same, not limited, as Shift<T> takes it: most often RoundingShift for lanes twice as wide
//   zeroFrom<T>       the first factor for which no result is larger than one half
//   halved(a, ...)    (not all of them) the limited result for a factor of 1, where that takes few steps
#pragma once

#include "frame/rows.h"

namespace vek {

// Divides lanes of W by 2^shift, rounded as above, for shifts from 1 to the bits of W. Signed lanes need room for half
// of 2^shift above their value; unsigned ones come from products, none of which has its highest bit alone. `below` is
// not 0 where more bits stood below the last one of x.
template <class W>
class RoundingShift {
 public:
  explicit RoundingShift(int shift)
      : count_(std::is_signed_v<W> ? shift : shift - 1),
        parity_(broadcast<lanes>((W)(uint64_t(1) << shift))),
        half_(broadcast<lanes>((W)(uint64_t(1) << (shift - 1)))) {}

  // Half up, once what lies above an even number is one less.
  template <int N>
  VEK_INLINE Lanes<SignedOf<W>, N> operator()(const Lanes<W, N>& x, const Lanes<W, N>& below = Lanes<W, N>{}) const {
    if constexpr (N > lanes) {
      return {(*this)(x.lo, below.lo), (*this)(x.hi, below.hi)};
    } else if constexpr (std::is_signed_v<W>) {
      return (x + half_ + (((x & parity_) | below) == 0)) >> count_;
    } else {
      const auto isEven = subSaturated(min(~x & parity_, 1), below);
      return bitsAs<SignedOf<W>>(average(subSaturated(x, isEven) >> count_, broadcast<N>(W(0))));
    }
  }

 private:
  static constexpr int lanes = 16 / sizeof(W);

  ShiftCount count_;
  Lanes<W, lanes> parity_, half_;
};

template <class Op>
struct Limited {
  VEK_INLINE auto operator()(const auto&... x) const { return Op::limited(x...); }
};

template <class Op, class T>
struct ScaledDown {
  typename Op::template Shift<T> shift;

  VEK_INLINE auto operator()(const auto&... x) const { return saturateTo<T>(shift(Op::exact(x...))); }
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

template <class Layout, class T>
void clearImage(Image<T> dst, VekImageSize roi) {
  const T zeros[4] = {};
  mapImage<Layout>(Unchanged(), roi, dst, perChannel<Layout>(zeros));
}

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
    mapImage<Layout>(ScaledDown<Op, T>{typename Op::template Shift<T>(scaleShift)}, roi, dst, source...);
  } else {
    clearImage<Layout>(dst, roi);
  }
}

}  // namespace vek
