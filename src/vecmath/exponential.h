// The exponential of floats.
#pragma once

#include "vecmath/exact.h"
#include "vecmath/map_vec.h"

namespace vek {

// 2^(j/128).
struct Powers {
  float value[128];
};
inline constexpr Powers powers = [] {
  Powers table{};
  for (int j = 0; j < 128; ++j) table.value[j] = (float)exact::exp(exact::ln2 * j / 128);
  return table;
}();

struct Exponential {
  static constexpr float largestInput = 88.72283172607422f;     // whose result is finite
  static constexpr float smallestInput = -103.27893829345703f;  // from here down it is 0

  // Gives e^x / 2^halvings, since the largest powers are no floats: a power of two from the table, another by its
  // exponent, and e^r = 1 + r + r * r / 2.
  template <int halvings = 0>
  VEK_INLINE static Floats value(const Floats& x) {
    const auto [r, j, exponent] = partsOf<halvings>(x);
    return polynomial(r, 0.5f, 1.0f, 1.0f) * raised(lookUp(powers.value, j), exponent);
  }

  // x = (j / 128 + a whole number) * ln2 + r
  struct Parts {
    Floats r;
    Group<int32_t> j, exponent;
  };
  template <int halvings>
  VEK_INLINE static Parts partsOf(const Floats& x) {
    // Rounds to an integer, which then stands in the low bits of the sum.
    constexpr float shifter = 11534336.0f - 128 * halvings;
    const auto sum = x * 184.6649627685547f + shifter, n = sum - shifter;
    const auto bits = bitsAs<int32_t>(sum);
    return {(x - n * 0.0054168701171875f) - n * -1.6577690757912933e-06f, bits & broadcast<4>(127), (bits >> 7) << 23};
  }
  VEK_INLINE static Floats raised(const Floats& a, const Group<int32_t>& exponent) {
    return bitsAs<float>(bitsAs<int32_t>(a) + exponent);
  }

  VEK_INLINE static Mask<float, 4> isSpecial(const Floats& x) { return ~(magnitude(x) < 87.3365478515625f); }

  VEK_INLINE static Group<int32_t> mend(const Floats& x, const Mask<float, 4>& mask, Floats& y) {
    return mendWith(x, mask, y, x <= smallestInput, [&] { return select(x < 0.0f, subnormal(x), value<1>(x) * 2.0f); });
  }

  // The same in single precision throughout.
  VEK_INLINE static Group<int32_t> mendBySeries(const Floats& x, const Mask<float, 4>& mask, Floats& y) {
    constexpr float shifter = 12582912.0f;
    const auto sum = x * 1.4426950216293335f + shifter, n = sum - shifter;
    const auto r = (x - n * 0.693145751953125f) - n * 1.428606765330187e-06f;
    const auto power = polynomial(r, 0.008381112478673458f, 0.041917525231838226f, 0.166663259267807f,
                                  0.49998870491981506f, 1.0000001192092896f, 1.0000001192092896f);
    // By 2^(n + shift) first, since 2^n itself may be no normal number.
    const auto scaled = [&](int32_t shift, float back) {
      return power * bitsAs<float>((bitsAs<int32_t>(sum) + (127 + shift)) << 23) * back;
    };
    return mendWith(x, mask, y, x < -103.97207641601562f,
                    [&] { return select(x < 0.0f, scaled(60, 0x1p-60f), scaled(-1, 2.0f)); });
  }

  // Overflow, underflow, and a NaN that stays one. `between` gives the values that are neither; they are few.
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

}  // namespace vek
