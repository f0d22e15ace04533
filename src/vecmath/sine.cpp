// Sine and cosine of floats: one function, a quarter of a turn apart.
#include "vecmath/exact.h"
#include "vecmath/map_vec.h"
#include "vecmath/two_over_pi.h"

namespace vek {

namespace {

template <int N>
VEK_INLINE Lanes<float, N> signOf(const Lanes<float, N>& x) { return x & broadcast<N>(-0.0f); }

// --- Arguments up to 10000: remainder of half turns, then one odd polynomial ---------------------------------

// (-1)^n * sin(x - n * pi), where `flip` has the sign of (-1)^n.
template <Variant variant, int N>
VEK_INLINE Lanes<float, N> sinOfRemainder(const Lanes<float, N>& x, const Lanes<float, N>& n, const Lanes<float, N>& flip) {
  if constexpr (variant == Variant::accurate) {
    const auto halfTurns = toDouble(n);
    const auto r = (toDouble(x) - halfTurns * 3.1415926535846666) - halfTurns * 5.126688303189038e-12;
    const auto r2 = r * r;
    const auto p = polynomial(r2, 2.605780638722852e-06, -0.00019809602902257352, 0.00833306624608569,
                              -0.1666665955042783);
    return toFloat(r + p * r2 * r) ^ flip;
  } else if constexpr (variant == Variant::standard) {
    const auto r = (((x - n * 3.140625f) - n * 9.67502594e-4f) - n * 1.50990672e-7f) - n * 5.12668814e-12f;
    const auto r2 = r * r, signedR = r ^ flip;
    const auto p = polynomial(r2, 2.60578054e-6f, -1.98096022e-4f, 8.33306648e-3f, -0.166666597f);
    return p * r2 * signedR + signedR;
  } else {
    const auto r = ((x - n * 3.140625f) - n * 9.67502594e-4f) - n * 1.5099580252808664e-07f;
    const auto r2 = r * r, signedR = r ^ flip;
    return signedR * (r2 * polynomial(r2, 0.007576601579785347f, -0.16592049598693848f)) + signedR * 0.9998853206634521f;
  }
}

// --- Larger ones: the remainder of whole turns in integers, then a grid of 256 angles ------------------------

// Sine and cosine of j / 256 turns, each with a tail; the cosine's head is a power of two, so that its products are
// exact.
struct Grid {
  float sinValue[256], sinTail[256], cosHead[256], cosTail[256];
};
constexpr Grid grid = [] {
  Grid table{};
  for (int j = 0; j < 256; ++j) {
    const exact::Real sine = exact::sinOfTurns(j, 256), cosine = exact::cosOfTurns(j, 256);
    float head = cosine < 0 ? -1 : 1;
    while (2 * cosine * cosine < head * head) head /= 2;
    if (cosine == 0) head = 0;
    table.sinValue[j] = (float)sine;
    table.sinTail[j] = (float)(sine - table.sinValue[j]);
    table.cosHead[j] = head;
    table.cosTail[j] = (float)(cosine - head);
  }
  return table;
}();

// The fraction of |x| / (2 * pi), in turns of 2^64. The products of the lowest bits are cut off.
inline uint64_t fractionOfTurns(uint32_t bits) {
  const int exponent = (int)(bits >> 23 & 0xFF) - 56;
  const uint32_t m = (bits & 0x007FFFFF) | 0x00800000, high = m >> 16, low = m & 0xFFFF;
  const uint32_t last = twoOverPiBits(exponent), lastHigh = last >> 16, lastLow = last & 0xFFFF;
  return ((uint64_t)(m * twoOverPiBits(exponent - 64)) << 32) + (uint64_t)m * twoOverPiBits(exponent - 32) +
         (high * lastHigh + (low * lastHigh >> 16) + (high * lastLow >> 16));
}

// The sine of x plus `quarters` of a turn, for the lanes of the mask.
template <int N>
Lanes<float, N> sinOfLarge(const Lanes<float, N>& x, const Mask<float, N>& mask, int quarters) {
  uint32_t argument[N], upper[N] = {}, lower[N] = {};
  int32_t wanted[N];
  store(argument, bitsAs<uint32_t>(x));
  store(wanted, mask);
  for (int i = 0; i < N; ++i) {
    if (!wanted[i]) continue;
    const uint64_t fraction = fractionOfTurns(argument[i]);
    upper[i] = (uint32_t)(fraction >> 32);
    lower[i] = (uint32_t)fraction;
  }
  const auto a = load<N>(upper), b = load<N>(lower);

  // Three floats with the sign of x and 23, 23 and 18 bits of the fraction; of the first, what is beyond the grid.
  const auto part = [&](const Lanes<uint32_t, N>& bits, float unit) {
    return bitsAs<float>(bits) | broadcast<N>(unit) | signOf(x);
  };
  const auto minusUnit = [&](const Lanes<float, N>& value, float unit) { return value - (broadcast<N>(unit) | signOf(x)); };
  const auto turns = part(a >> 9, 1.0f), onGrid = turns + 49152.0f;
  const auto f1 = turns - (onGrid - 49152.0f);
  const auto f2 = minusUnit(part((a & broadcast<N>(0x1FFu)) << 14 | b >> 18, 0x1p-23f), 0x1p-23f);
  const auto f3 = minusUnit(part((b & broadcast<N>(0x3FFFFu)) << 5, 0x1p-46f), 0x1p-46f);

  // Their sum in radians, r + rTail.
  const auto sum = f1 + f2;
  const auto sumHead = bitsAs<float>(bitsAs<uint32_t>(sum) & broadcast<N>(0xFFFFF000)), sumTail = sum - sumHead;
  const auto rest = (f2 + (f1 - sum)) + f3;
  constexpr float twoPi = 6.28318548f, twoPiHead = 6.283203125f, twoPiTail = -1.78178198e-5f;
  const auto p = sumHead * twoPiHead;
  const auto q = (sumTail * twoPiHead + sumHead * twoPiTail) + (rest * twoPi + sumTail * twoPiTail);
  const auto r = p + q, rTail = (p - r) + q;

  const auto j = (bitsAs<int32_t>(onGrid) + 64 * quarters) & broadcast<N>(0xFF);
  const auto sinValue = lookUp(grid.sinValue, j), sinTail = lookUp(grid.sinTail, j);
  const auto cosHead = lookUp(grid.cosHead, j), cosTail = lookUp(grid.cosTail, j);
  const auto r2 = r * r;
  const auto c = r * cosHead, s1 = sinValue + c, e1 = (sinValue - s1) + c;
  const auto d = cosTail * r, s2 = d + s1, e2 = (s1 - s2) + d;
  const auto slope = (cosTail + cosHead) - r * sinValue;
  const auto sinPart = polynomial(r2, 8.33329186e-3f, -0.166666672f) * r2 * r * slope + (e2 + e1);
  const auto cosPart = polynomial(r2, 0.0416664928f, -0.5f) * r2 * sinValue;
  return s2 + ((cosPart + (rTail * slope + sinTail)) + sinPart);
}

// ---------------------------------------------------------------------------------------------------------------

template <Variant variant, bool cosine>
struct Sine {
  template <int N>
  VEK_INLINE static Lanes<float, N> value(const Lanes<float, N>& x) {
    constexpr float perPi = 0.318309873f, shifter = 12582912.0f;
    const auto argument = cosine ? x : magnitude(x);
    const auto sum = (cosine ? x + 1.57079637f : argument) * perPi + shifter;  // its last bit is that of n
    const auto n = sum - shifter;
    const auto flip = bitsAs<float>(bitsAs<int32_t>(sum) << 31);
    if constexpr (cosine) return sinOfRemainder<variant>(x, n - 0.5f, flip);
    else return sinOfRemainder<variant>(argument, n, flip) ^ signOf(x);
  }

  template <int N>
  VEK_INLINE static Mask<float, N> isSpecial(const Lanes<float, N>& x) { return ~(magnitude(x) <= 10000.0f); }

  template <int N>
  VEK_INLINE static Lanes<int32_t, N> mend(const Lanes<float, N>& x, const Mask<float, N>& mask, Lanes<float, N>& y) {
    constexpr float infinity = std::numeric_limits<float>::infinity();
    const auto infinite = magnitude(x) == infinity;
    y = select(mask, sinOfLarge(x, mask, cosine), y);
    y = select(infinite | (x != x), x * 0.0f, y);
    return infinite & broadcast<N>(vecMathErrorDomain);
  }
};

}  // namespace

int32_t sinVec32f(const float* src, float* dst, int32_t n) {
  return mapVec<Sine<Variant::standard, false>>(dst, n, src);
}

}  // namespace vek
