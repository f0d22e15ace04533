// The cosine of doubles, more accurate and faster than the one that the library uses itself.
#pragma once

#include "vecmath/cosine64f.h"

namespace vek {

// --- Large arguments: remainder of quarter turns in doubles, then a grid of 64 angles -----------------------------

inline constexpr auto coarseAngles64f = makeAngles<double, 128>();

// x less `quarters` of a turn, in two parts; whole turns do not count.
struct QuarterTurns {
  // Counted modulo 4. It may be negative, as the table index made from it is masked.
  int quarters;
  double r, tail;
};

// For |x| from 2^17 to 2^30: pi / 4 in parts whose products with the number of eighths are exact.
inline QuarterTurns quarterTurnsOfMedium(double a) {
  // The eighths are cut off, then raised to an even number, so that the rest lies within pi / 4 of
  // zero on either side. a = 131072 gives 166886.05 eighths: n is 166886, the quarters are 83443 &
  // 3 = 3, and the rest is about 0.042.
  const uint32_t eighths = (uint32_t)(a * 1.2732395447351628), even = eighths + (eighths & 1);
  const double n = even;
  double r, tail;
  // Here n fits 24 bits, so pi / 4 can come in longer pieces. In the other branch n takes up to 31
  // bits, which needs shorter pieces and one more of them.
  if (a < 0x1p23) {
    const double a1 = a - 0.7853981629014015 * n;
    const double p2 = 4.960467904491228e-10 * n, a2 = a1 - p2;
    const double p3 = -6.088525906594782e-19 * n, a3 = a2 - p3;
    // (a1 - a2) - p2 is what rounding took from a2. Regrouping such sums by algebra would turn
    // them into zero.
    tail = (((a1 - a2) - p2) + ((a2 - a3) - p3)) - n * 1.7607799325916e-27;
    r = a3;
  } else {
    const double a1 = a - 0.7853975296020508 * n;
    const double p2 = 6.337954800983425e-07 * n, a2 = a1 - p2;
    const double p3 = -8.256991011063031e-14 * n, a3 = a2 - p3;
    const double lost = ((a1 - a2) - p2) + ((a2 - a3) - p3), a4 = a3 + lost;
    const double p4 = -6.675151087907452e-20 * n, a5 = a4 - p4;
    tail = (((a3 - a4) + lost) + ((a4 - a5) - p4)) - n * 8.223128468162129e-27;
    r = a5;
  }
  // Renews the split: r becomes the rounded total, and the tail what did not fit in it.
  const double sum = r + tail;
  return {(int)(even / 2 & 3), sum, tail + (r - sum)};
}

// 4 / pi in pieces of 25 bits, times 2^200, behind a zero.
struct FourOverPi {
  double piece[48];
};
inline constexpr FourOverPi fourOverPi = [] {
  FourOverPi table{};
  for (int j = 1; j < 48; ++j) {
    // 2^(201 - 25 * j), built from its exponent field. The smallest, for j = 47, is 2^-974, still
    // a normal number.
    const double unit = std::bit_cast<double>((uint64_t)(1023 + 201 - 25 * j) << 52);
    table.piece[j] = (twoOverPiBits(25 * j) & 0x1FFFFFF) * unit;
  }
  return table;
}();

// For |x| of 2^30 and more: the product with 4 / pi, in a sum that keeps what it loses.
inline QuarterTurns quarterTurnsOfLarge(double a) {
  const auto clearLow = [](double x, int bits) {
    return std::bit_cast<double>(std::bit_cast<uint64_t>(x) & ~(((uint64_t)1 << bits) - 1));
  };
  // `exponent` is 1 for 2^30. `first` passes over pieces that give only whole turns. For the
  // largest doubles it is 39, so t[8] is the table's last piece. The argument must not be
  // negative, or its sign bit would end up in the exponent.
  const int exponent = (int)(std::bit_cast<uint64_t>(a) >> 52) - 1052, first = (exponent - 1) / 25;
  const double* const t = fourOverPi.piece + first;
  // `high` has 26 significant bits and `low` at most 27, so the product of either with a piece of
  // 25 bits is exact. 2^-200 cancels the scale of the pieces.
  const double x = a * 0x1p-200, high = clearLow(x, 27), low = x - high;

  // high * t[0] is left out, because it is a multiple of 64 eighths, which is 8 whole turns.
  double sum = t[0] * low, lost = 0;
  const auto add = [&](double term) {
    const double next = sum + term;
    lost = ((sum - next) + term) + lost;
    sum = next;
  };
  add(high * t[1]);
  sum -= clearLow(sum + lost, 38 - (exponent - 25 * first));  // whole turns
  add(t[1] * low);
  add(high * t[2]);
  const uint32_t eighths = (uint32_t)(((sum + lost) + t[2] * low) + high * t[3]);
  sum -= eighths;
  const double rest = lost;
  lost = 0;
  add(rest);
  // An odd number of eighths is measured from the next even one: 5.3 becomes -0.7 with 3 quarters,
  // while 4.3 becomes 0.3 with 2.
  sum += eighths % 2 ? -1.0 : 0.0;
  add(t[2] * low);
  add(high * t[3]);
  add(t[3] * low);
  add(high * t[4]);
  add(t[4] * low);
  add(high * t[5]);
  add(t[5] * low + high * t[6]);
  add(t[6] * low + high * t[7]);
  const double last = low * t[7] + high * t[8], all = sum + last;
  // `head` keeps about half of the bits, so that its product with the short first part of pi / 4
  // is exact below.
  const double split = all * 100663296.0, head = (all + split) - split, tail = ((sum - head) + last) + lost;

  const double b = 3.774894977445941e-08 * (tail + head) + 0.7853981256484985 * tail, c = head * 0.7853981256484985;
  const double r = c + b;
  return {(int)((eighths + 1) / 2 & 3), r, (c - r) + b};
}

template <bool accurate>
double cosOfQuarterTurns(double x) {
  const double a = std::abs(x);
  QuarterTurns turns = {0, x, 0};
  if (a >= 0x1p17) {
    turns = a < 0x1p30 ? quarterTurnsOfMedium(a) : quarterTurnsOfLarge(a);
    if (x < 0) turns = {-turns.quarters, -turns.r, -turns.tail};
  }
  constexpr double shifter = 6755399441055744.0;
  // Adding and subtracting 1.5 * 2^52 rounds to an integer, here the number of steps of 1/64 turn.
  const double n = (turns.r * 10.185916357881302 + shifter) - shifter;
  // 16 steps are a quarter turn, and the last 16 make a cosine of the sine. The mask also wraps
  // negative numbers: -1 quarter with n = 0 gives j = 0, whose sine is 0.
  const int j = ((int)n + 16 * turns.quarters + 16) & 63;
  const double sinValue = coarseAngles64f.sinValue[2 * j], sinTail = coarseAngles64f.sinTail[2 * j];
  const double cosHead = coarseAngles64f.cosHead[2 * j], cosTail = coarseAngles64f.cosTail[2 * j];

  const double p = 3.798187816439979e-12 * n, r1 = turns.r - 0.09817477042088285 * n, r = r1 - p;
  const double rTail = 1.2639164054974691e-22 * n;
  const double w = r * r, slope = cosTail + cosHead;
  // With g the grid angle, sin(g + r) = sin(g) * cos(r) + cos(g) * sin(r). This is cos(g) *
  // (sin(r) - r), and cosPart is sin(g) * (cos(r) - 1). The large terms left over go into u and h.
  const double sinPart =
      ((((2.7557319223985893e-06 * w + -0.0001984126984126984) * w + 0.008333333333333333) * w +
        -0.16666666666666666) * w) * r * slope;
  const double cosPart = ((((2.48015873015873e-05 * w + -0.001388888888888889) * w + 0.041666666666666664) * w +
                           -0.5) * w) * sinValue;
  const double u = cosHead * r + sinValue, h = cosTail * r + u;
  if constexpr (accurate) {
    // What the reduction lost counts by the slope at g + r, to first order slope - r * sinValue.
    const double left = (((r1 - r) - p) - rTail) + turns.tail;
    const double lost1 = (sinValue - u) + cosHead * r, lost2 = cosTail * r + (u - h);
    return h + ((((sinPart + cosPart) + lost2) + (left * (slope - r * sinValue) + sinTail)) + lost1);
  } else {
    const double left = ((r - rTail) - r) + turns.tail;
    double sum = (sinPart + cosPart) + cosHead * r;
    sum = sum + cosTail * r;
    // Adding and subtracting u rounds the sum to the last place of u; it is not a step without
    // effect.
    sum = (sum + u) - u;
    sum = (sum + h) - h;
    sum = sum + left * (slope - r * sinValue);
    return (sum + sinTail) + sinValue;
  }
}

// ---------------------------------------------------------------------------------------------------------------

struct AccurateCosine64f {
  VEK_INLINE static Doubles value(const Doubles& x) {
    const auto sum = x * 20.371832715762604 + Cosine64f::shifter, n = sum - Cosine64f::shifter;
    const auto p = n * 1.8990939082199894e-12, r1 = x - n * 0.049087385210441425, r = r1 - p;
    const auto left = ((r1 - r) - p) - n * 6.319582027487346e-23;
    // The low bits of `sum` hold n, and 32 of the 128 steps are a quarter turn. x = 0 gives j =
    // 32, whose sine is 1.
    const auto j = (bitsAs<int64_t>(sum) + 32) & broadcast<4>((int64_t)127);
    const auto sinValue = lookUp(coarseAngles64f.sinValue, j), sinTail = lookUp(coarseAngles64f.sinTail, j);
    const auto cosHead = lookUp(coarseAngles64f.cosHead, j), cosTail = lookUp(coarseAngles64f.cosTail, j);

    const auto slope = cosHead + cosTail, w = r * r;
    const auto correction = (slope - sinValue * r) * left + sinTail;
    // The steps are half as wide as in cosOfQuarterTurns, |r| being at most about 0.0245, so each
    // series does with one term less.
    const auto sinPart =
        polynomial(w, -0.0001984126984126984, 0.008333333333333333, -0.16666666666666666) * w * r * slope;
    const auto cosPart = polynomial(w, -0.001388888888888889, 0.041666666666666664, -0.5) * w * sinValue;
    const auto u = sinValue + cosHead * r, h = cosTail * r + u;
    const auto lost1 = (sinValue - u) + cosHead * r, lost2 = (u - h) + cosTail * r;
    return ((((lost1 + correction) + lost2) + sinPart) + cosPart) + h;
  }

  // Negating "less than" makes NaN special too.
  VEK_INLINE static Mask<double, 4> isSpecial(const Doubles& x) { return ~(magnitude(x) < 90112.0); }
  VEK_INLINE static Group<int64_t> mend(const Doubles& x, const Mask<double, 4>& mask, Doubles& y) {
    return Cosine64f::mendWith(x, mask, y, cosOfQuarterTurns<true>);
  }
};

// The sine of what is left after half turns, in one short series without a table; `flip` carries
// the sign.
struct FastCosine64f {
  VEK_INLINE static Doubles value(const Doubles& x) {
    const auto [rest, n, flip] = Cosine64f::lessHalfTurns(x);
    const auto r = rest - n * 1.0780605716316238e-14, r2 = r * r;
    const auto series = polynomial(r2, 2.602272538419318e-06, -0.0001980808536178708, 0.008333046645248707,
                                   -0.16666658839437115);
    return (r + series * r2 * r) ^ flip;
  }
  VEK_INLINE static Mask<double, 4> isSpecial(const Doubles& x) { return Cosine64f::isSpecial(x); }
  VEK_INLINE static Group<int64_t> mend(const Doubles& x, const Mask<double, 4>& mask, Doubles& y) {
    return Cosine64f::mendWith(x, mask, y, cosOfQuarterTurns<false>);
  }
};

}  // namespace vek
