// The sine of floats.
#pragma once

#include "vecmath/angles.h"

namespace vek {

// The 96 bits of 2 / pi that matter for a float's remainder of whole turns, by its exponent; from 4096 on.
struct BitsByExponent {
  uint32_t high[256], middle[256], low[256];
};
inline constexpr BitsByExponent bitsByExponent = [] {
  BitsByExponent table{};
  for (uint32_t exponent = 139; exponent < 256; ++exponent) {
    table.high[exponent] = twoOverPiBits(exponent - 120);
    table.middle[exponent] = twoOverPiBits(exponent - 88);
    table.low[exponent] = twoOverPiBits(exponent - 56);
  }
  return table;
}();

// The upper halves of the 64-bit products.
VEK_INLINE Group<uint32_t> multiplyHigh(const Group<uint32_t>& a, const Group<uint32_t>& b) {
  const auto x = (__m128i)a.v, y = (__m128i)b.v;
  const auto even = _mm_srli_epi64(_mm_mul_epu32(x, y), 32);
  const auto odd = _mm_mul_epu32(_mm_srli_epi64(x, 32), _mm_srli_epi64(y, 32));
  return {(Vector<uint32_t>)_mm_blend_epi16(even, odd, 0xCC)};
}

// |x| / (2 * pi) without its whole part, a binary fraction of two words. Products of the lowest bits are cut off.
struct FractionsOfTurn {
  Group<uint32_t> high, low;
};
VEK_INLINE FractionsOfTurn fractionsOfTurn(const Floats& x) {
  const auto bits = bitsAs<uint32_t>(x);
  const auto exponent = bitsAs<int32_t>((bits << 1) >> 24);
  const auto m = (bits & broadcast<4>(0x007FFFFFu)) | broadcast<4>(0x00800000u);
  const auto mHigh = m >> 16, mLow = m & broadcast<4>(0xFFFFu);
  const auto middle = lookUp(bitsByExponent.middle, exponent), last = lookUp(bitsByExponent.low, exponent);
  const auto rest = mHigh * (last >> 16) + (mLow * (last >> 16) >> 16) + (mHigh * (last & broadcast<4>(0xFFFFu)) >> 16);
  const auto low = m * middle + rest;
  const auto carry = bitsAs<uint32_t>(low < rest);  // -1 where there is one
  return {m * lookUp(bitsByExponent.high, exponent) + multiplyHigh(m, middle) - carry, low};
}

inline constexpr auto angles32f = makeAngles<float, 256>();

// An angle of the grid and what is left of x, for large x of any size.
VEK_INLINE OnGrid<float, 4> largeOnGrid(const Floats& x) {
  const auto [high, low] = fractionsOfTurn(x);
  return toGrid<256>(x, high, low);
}

VEK_INLINE Floats sinOnGrid(const OnGrid<float, 4>& angle) {
  const auto& [j, r, tail] = angle;
  const auto sinValue = lookUp(angles32f.sinValue, j), sinTail = lookUp(angles32f.sinTail, j);
  const auto cosHead = lookUp(angles32f.cosHead, j), cosTail = lookUp(angles32f.cosTail, j);

  // sinValue + r * cosHead + r * cosTail with what the two sums lose.
  const auto c = r * cosHead, s1 = sinValue + c, lost1 = (sinValue - s1) + c;
  const auto d = cosTail * r, s2 = d + s1, lost2 = (s1 - s2) + d;
  const auto slope = (cosTail + cosHead) - r * sinValue;
  const auto r2 = r * r;
  const auto sinPart = polynomial(r2, 8.33329186e-3f, -0.166666672f) * r2 * r * slope + (lost2 + lost1);
  const auto cosPart = polynomial(r2, 0.0416664928f, -0.5f) * r2 * sinValue;
  return s2 + ((cosPart + (tail * slope + sinTail)) + sinPart);
}

struct Sine {
  VEK_INLINE static Floats value(const Floats& x) {
    const auto argument = magnitude(x);
    const auto [n, flip] = nearestHalfTurns(argument);
    return ofRemainder(argument, n, flip) ^ signOf(x);
  }

  // The multiple of pi nearest to x, and the sign of its cosine.
  struct HalfTurns {
    Floats n, flip;
  };
  VEK_INLINE static HalfTurns nearestHalfTurns(const Floats& x) {
    const auto n = toWhole<_MM_FROUND_TO_NEAREST_INT>(x * 0.318309873f);
    return {n, bitsAs<float>(truncateToInt(n) << 31)};
  }

  // sin(x - n * pi), with the sign of `flip` on top.
  VEK_INLINE static Floats ofRemainder(const Floats& x, const Floats& n, const Floats& flip) {
    const auto r = (((x - n * 3.140625f) - n * 9.67502594e-4f) - n * 1.50990672e-7f) - n * 5.12668814e-12f;
    const auto r2 = r * r, flipped = r ^ flip;
    return polynomial(r2, 2.60578054e-6f, -1.98096022e-4f, 8.33306648e-3f, -0.166666597f) * r2 * flipped + flipped;
  }

  VEK_INLINE static Mask<float, 4> isSpecial(const Floats& x) { return ~(magnitude(x) <= 10000.0f); }

  VEK_INLINE static Group<int32_t> mend(const Floats& x, const Mask<float, 4>& mask, Floats& y) {
    return mendWith(x, mask, y, ofLarge);
  }
  [[gnu::noinline]] static Floats ofLarge(const Floats& x) { return sinOnGrid(largeOnGrid(x)); }

  VEK_INLINE static Group<int32_t> mendWith(const Floats& x, const Mask<float, 4>& mask, Floats& y,
                                            Floats (*ofLarge)(const Floats&)) {
    const auto infinite = magnitude(x) == std::numeric_limits<float>::infinity();
    y = select(mask, ofLarge(x), y);
    y = select(infinite | (x != x), x * 0.0f, y);
    return where(infinite, vecMathErrorDomain);
  }
};

}  // namespace vek
