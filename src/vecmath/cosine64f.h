// The cosine of doubles.
#pragma once

#include "vecmath/angles.h"

namespace vek {

// --- Large arguments: remainder of whole turns in integers, then a grid of 512 angles ---------------------------

inline constexpr auto angles64f = makeAngles<double, 512, Tail::truncated>();

struct FractionOfTurn {
  uint64_t high, low;
};

// |x| / (2 * pi) without its whole part; products of the lowest bits are cut off. For |x| of 2^22 and more.
inline FractionOfTurn fractionOfTurn(double x) {
  const uint64_t bits = std::bit_cast<uint64_t>(x);
  const uint64_t m = (bits & 0x000FFFFFFFFFFFFF) | 0x0010000000000000;
  const uint32_t last = (uint32_t)(bits >> 52 & 0x7FF) - 885;
  uint64_t column[8] = {};  // sums of 32-bit digits, from the lowest of the product on
  for (int i = 0; i < 2; ++i) {
    for (int j = i == 0 ? 1 : 0; j < 6; ++j) {
      const uint64_t product = (uint64_t)(uint32_t)(m >> (32 * i)) * twoOverPiBits(last - 32 * j);
      if (i + j > 1) column[i + j] += (uint32_t)product;
      column[i + j + 1] += product >> 32;
    }
  }
  for (int i = 2; i < 5; ++i) column[i + 1] += column[i] >> 32;
  return {column[5] << 32 | (uint32_t)column[4], column[3] << 32 | (uint32_t)column[2]};
}

inline double cosOfLarge(double argument) {
  const auto [high, low] = fractionOfTurn(argument);
  const auto [index, remainder, remainderTail] =
      toGrid<512>(broadcast<2>(argument), broadcast<2>(high), broadcast<2>(low));
  const double r = remainder.v[0], tail = remainderTail.v[0];
  const int j = (int)(index.v[0] + 128) % 512;  // a quarter of a turn on, where the sine is the cosine of the angle
  const double sinValue = angles64f.sinValue[j], sinTail = angles64f.sinTail[j];
  const double cosHead = angles64f.cosHead[j], cosTail = angles64f.cosTail[j];

  const double s1 = sinValue + r * cosHead, s2 = cosTail * r + s1;
  const double lost = ((s1 - s2) + cosTail * r) + ((sinValue - s1) + r * cosHead);
  const double r2 = r * r, slope = cosTail + cosHead;
  const double sinPart = ((0.008333322932609515 * r2 + -0.1666666666665455) * r2) * r * slope + lost;
  const double cosPart =
      (((-0.0013888875887985619 * r2 + 0.041666666666651524) * r2 + -0.5) * r2) * sinValue;
  return s2 + ((cosPart + sinPart) + (tail * (slope - r * sinValue) + sinTail));
}

// ---------------------------------------------------------------------------------------------------------------

struct Cosine64f {
  static constexpr double halfPi = 1.5707963267948966, shifter = 6755399441055744.0;

  VEK_INLINE static Doubles value(const Doubles& x) {
    const auto [rest, n, flip] = lessHalfTurns(x);
    const auto r = (rest - n * 1.078060505991553e-14) - n * 6.564007085747001e-22, r2 = r * r;
    const auto series = polynomial(r2, -7.37280909726507e-13, 1.6048055576979365e-10, -2.505187912674299e-08,
                                   2.755731658449074e-06, -0.00019841269824944237, 0.00833333333328519,
                                   -0.16666666666666183);
    return (r + series * r2 * r) ^ flip;
  }

  // cos(x) = (-1)^n * sin(x - (n - 1/2) * pi). `rest` is that angle but for the last digits of pi, `n` less a half.
  struct Remainder {
    Doubles rest, n, flip;
  };
  VEK_INLINE static Remainder lessHalfTurns(const Doubles& x) {
    const auto whole = toWhole<_MM_FROUND_TO_NEAREST_INT>((x + halfPi) * 0.3183098861837907), n = whole - 0.5;
    const auto flip = bitsAs<double>(bitsAs<int64_t>(whole + shifter) << 63);  // by the last bit of `whole`
    return {(x - n * 3.141592502593994) - n * 1.5099578831723193e-07, n, flip};
  }

  VEK_INLINE static Mask<double, 4> isSpecial(const Doubles& x) { return ~(magnitude(x + halfPi) <= 8388608.0); }

  VEK_INLINE static Group<int64_t> mend(const Doubles& x, const Mask<double, 4>& mask, Doubles& y) {
    return mendWith(x, mask, y, cosOfLarge);
  }
  VEK_INLINE static Group<int64_t> mendWith(const Doubles& x, const Mask<double, 4>& mask, Doubles& y,
                                            double (*ofLarge)(double)) {
    const auto infinite = magnitude(x) == std::numeric_limits<double>::infinity(), nan = x != x;
    y = select(infinite | nan, x * 0.0, y);
    forLanes(mask & ~infinite & ~nan, y, ofLarge, x);
    return where(infinite, (int64_t)vecMathErrorDomain);
  }
};

}  // namespace vek
