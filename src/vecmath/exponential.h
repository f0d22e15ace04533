// The exponential of floats.
#pragma once

#include "vecmath/exact.h"
#include "vecmath/map_vec.h"

namespace vek {

// 2^(j/128): rounded for the standard variant; for the accurate one cut off, and what is missing relative to that.
struct Powers {
  float value[128], head[128], tail[128];
};
inline constexpr Powers powers = [] {
  Powers table{};
  for (int j = 0; j < 128; ++j) {
    const exact::Real power = exact::exp(exact::ln2 * j / 128);
    table.value[j] = (float)power;
    table.head[j] = exact::truncate(power);
    table.tail[j] = (float)(power / table.head[j] - 1);
  }
  return table;
}();

template <Variant variant>
struct Exponential {
  static constexpr float largestInput = 88.72283172607422f;  // whose result is finite

  // Standard and accurate: x = n * ln2 / 128 + r with a table for the power of two, and e^r = 1 + r + r * r / 2.
  // Gives e^x / 2^halvings, since the largest powers are no floats.
  template <int halvings = 0>
  VEK_INLINE static Floats value(const Floats& x) {
    // Rounds to an integer, which then stands in the low bits of the sum.
    constexpr float shifter = 11534336.0f - 128 * halvings;
    const auto sum = x * 184.6649627685547f + shifter;
    const auto n = sum - shifter;
    const auto r = (x - n * 0.0054168701171875f) - n * -1.6577690757912933e-06f;
    const auto bits = bitsAs<int32_t>(sum), j = bits & broadcast<4>(127);
    const auto exponent = (bits >> 7) << 23;
    const auto scaled = [&](const Floats& a) { return bitsAs<float>(bitsAs<int32_t>(a) + exponent); };
    if constexpr (variant == Variant::accurate) {
      const auto head = lookUp(powers.head, j);
      const auto q = r * r * 0.5f + (lookUp(powers.tail, j) + r);
      return (q * head + head) * scaled(broadcast<4>(1.0f));
    } else {
      return polynomial(r, 0.5f, 1.0f, 1.0f) * scaled(lookUp(powers.value, j));
    }
  }

  VEK_INLINE static Mask<float, 4> isSpecial(const Floats& x) { return ~(magnitude(x) < 87.3365478515625f); }

  VEK_INLINE static Group<int32_t> mend(const Floats& x, const Mask<float, 4>& mask, Floats& y) {
    return mendWith(x, mask, y, x <= -103.27893829345703f,
                    [&] { return select(x < 0.0f, subnormal(x), value<1>(x) * 2.0f); });
  }

  // What the variants have in common: overflow, underflow, and a NaN that stays one. `between` gives the values that
  // are neither; they are few.
  template <class F>
  VEK_INLINE static Group<int32_t> mendWith(const Floats& x, const Mask<float, 4>& mask, Floats& y,
                                            const Mask<float, 4>& under, F between) {
    constexpr float infinity = std::numeric_limits<float>::infinity(), largest = std::numeric_limits<float>::max();
    const auto over = x > largestInput;
    const auto rest = mask & (x <= largestInput) & ~under;
    y = select(mask, x * largest & bitsAs<float>(~under), y);
    if (anySet(rest)) y = select(rest, between(), y);
    return where(over & (x != infinity), vecMathErrorOverflow) |
           where(mask & (x < 0.0f) & (x != -infinity), vecMathErrorUnderflow);
  }

  // In double precision, so that a subnormal result is rounded once.
  VEK_INLINE static Floats subnormal(const Floats& x) {
    constexpr double shifter = 6755399441055744.0;
    const auto t = toDouble(x) * 1.4426950408889634, sum = t + shifter;
    const auto f = t - (sum - shifter), f2 = f * f;
    const auto odd = polynomial(f2, 0.0013399931218481776, 0.05550328776967639, 0.69314720573726651);
    const auto even = polynomial(f2, 0.00015345812020122585, 0.0096184889570477237, 0.24022646890634758);
    const auto power = (f * odd + 1.0000000005541663) + f2 * even;
    return toFloat(power * bitsAs<double>((bitsAs<int64_t>(sum) + 1023) << 52));
  }
};

// x = (n + f) * ln2, and a cubic polynomial for 2^f.
template <>
struct Exponential<Variant::fast> {
  static constexpr float shifter = 12582912.0f;

  VEK_INLINE static Floats value(const Floats& x) {
    const auto t = x * 1.4426950216293335f, sum = t + shifter, f = t - (sum - shifter);
    const auto power = polynomial(f, 0.055504005402326584f, 0.2420288622379303f, 0.6931782960891724f, 1.0f);
    return bitsAs<float>(bitsAs<int32_t>(power) + (bitsAs<int32_t>(sum) << 23));
  }

  VEK_INLINE static Mask<float, 4> isSpecial(const Floats& x) { return Exponential<Variant::standard>::isSpecial(x); }

  VEK_INLINE static Group<int32_t> mend(const Floats& x, const Mask<float, 4>& mask, Floats& y) {
    const auto sum = x * 1.4426950216293335f + shifter, n = sum - shifter;
    const auto r = (x - n * 0.693145751953125f) - n * 1.428606765330187e-06f;
    const auto power = polynomial(r, 0.008381112478673458f, 0.041917525231838226f, 0.166663259267807f,
                                  0.49998870491981506f, 1.0000001192092896f, 1.0000001192092896f);
    // By 2^(n + shift) first, since 2^n itself may be no normal number.
    const auto scaled = [&](int32_t shift, float back) {
      return power * bitsAs<float>((bitsAs<int32_t>(sum) + (127 + shift)) << 23) * back;
    };
    return Exponential<Variant::standard>::mendWith(
        x, mask, y, x < -103.97207641601562f, [&] { return select(x < 0.0f, scaled(60, 0x1p-60f), scaled(-1, 2.0f)); });
  }
};

}  // namespace vek
