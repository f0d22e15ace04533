#include <array>

#include "vecmath/exact.h"
#include "vecmath/map_vec.h"

namespace vek {

namespace {

// Adding and subtracting it rounds to an integer, which then stands in the low bits of the sum.
constexpr float shifter = 12582912.0f;

// Beyond this magnitude the power of two may not be a normal number.
constexpr int32_t limitBits = 0x42AEAC50;  // 87.3365478515625

template <int N>
VEK_INLINE Mask<float, N> beyondLimit(const Lanes<float, N>& x) {
  return bitsAs<int32_t>(magnitude(x)) >= limitBits;
}

// What all variants do with the lanes beyond: overflow, underflow, and a NaN that stays one. `large` are the values up
// to the overflow, `small` gives those down to the underflow.
template <int N, class F>
VEK_INLINE Lanes<int32_t, N> mendExponential(const Lanes<float, N>& x, const Mask<float, N>& mask, Lanes<float, N>& y,
                                             const Mask<float, N>& under, const Lanes<float, N>& large, F small) {
  constexpr float infinity = std::numeric_limits<float>::infinity();
  const auto over = x > 88.72283172607422f;
  auto special = select(over, broadcast<N>(infinity), select(under, broadcast<N>(0.0f), large));
  special = select(x != x, x + x, special);
  const auto subnormal = mask & (x < 0.0f) & ~under;
  if (anySet(subnormal)) special = select(subnormal, small(), special);
  y = select(mask, special, y);
  return (over & (x != infinity) & broadcast<N>(vecMathErrorOverflow)) |
         (((under & (x != -infinity)) | subnormal) & broadcast<N>(vecMathErrorUnderflow));
}

// 2^(j/128): rounded for the standard variant; for the accurate one cut off, and what is missing relative to that.
struct Powers {
  float value[128], head[128], tail[128];
};
constexpr Powers powers = [] {
  Powers table{};
  for (int j = 0; j < 128; ++j) {
    const exact::Real power = exact::exp(exact::ln2 * j / 128);
    table.value[j] = (float)power;
    table.head[j] = exact::truncate(power);
    table.tail[j] = (float)(power / table.head[j] - 1);
  }
  return table;
}();

// x = n * ln2 / 128 + r, with the power of two from a table and e^r = 1 + r + r * r / 2.
template <bool accurate>
struct TableExponential {
  // e^x / 2^halvings
  template <int halvings = 0, int N>
  VEK_INLINE static Lanes<float, N> value(const Lanes<float, N>& x) {
    const auto sum = x * 184.6649627685547f + 11534336.0f;
    const auto bits = bitsAs<int32_t>(sum);
    const auto n = sum - 11534336.0f;
    const auto r = (x - n * 0.0054168701171875f) - n * -1.6577690757912933e-06f;
    const auto j = bitsAs<int32_t>(bits & broadcast<N>(127));
    const auto exponent = ((bits >> 7) << 23) - (halvings << 23);
    const auto times2ToN = [&](const auto& a) { return bitsAs<float>(bitsAs<int32_t>(a) + exponent); };
    if constexpr (accurate) {
      const auto head = lookUp(powers.head, j);
      const auto q = (r * r) * 0.5f + (lookUp(powers.tail, j) + r);
      return (q * head + head) * times2ToN(broadcast<N>(1.0f));
    } else {
      return polynomial(r, 0.5f, 1.0f, 1.0f) * times2ToN(lookUp(powers.value, j));
    }
  }
  template <int N>
  VEK_INLINE static Mask<float, N> isSpecial(const Lanes<float, N>& x) { return beyondLimit(x); }

  template <int N>
  VEK_INLINE static Lanes<int32_t, N> mend(const Lanes<float, N>& x, const Mask<float, N>& mask, Lanes<float, N>& y) {
    return mendExponential(x, mask, y, x <= -103.27893829345703f, value<1>(x) * 2.0f, [&] { return subnormal(x); });
  }

  // In double precision, so that the subnormal result is rounded once.
  template <int N>
  VEK_INLINE static Lanes<float, N> subnormal(const Lanes<float, N>& x) {
    constexpr double doubleShifter = 6755399441055744.0;
    const auto t = toDouble(x) * 1.4426950408889634;
    const auto sum = t + doubleShifter;
    const auto f = t - (sum - doubleShifter), f2 = f * f;
    const auto odd = polynomial(f2, 0.0013399931218481776, 0.05550328776967639, 0.69314720573726651);
    const auto even = polynomial(f2, 0.00015345812020122585, 0.0096184889570477237, 0.24022646890634758);
    const auto power = (f * odd + 1.0000000005541663) + f2 * even;
    return toFloat(power * bitsAs<double>((bitsAs<int64_t>(sum) + 1023) << 52));
  }
};

// x = (n + f) * ln2 with a cubic polynomial for 2^f.
struct FastExponential {
  template <int N>
  VEK_INLINE static Lanes<float, N> value(const Lanes<float, N>& x) {
    const auto t = x * 1.4426950216293335f;
    const auto sum = t + shifter;
    const auto f = t - (sum - shifter);
    const auto power = polynomial(f, 0.055504005402326584f, 0.2420288622379303f, 0.6931782960891724f, 1.0f);
    return bitsAs<float>(bitsAs<int32_t>(power) + (bitsAs<int32_t>(sum) << 23));
  }
  template <int N>
  VEK_INLINE static Mask<float, N> isSpecial(const Lanes<float, N>& x) { return beyondLimit(x); }

  template <int N>
  VEK_INLINE static Lanes<int32_t, N> mend(const Lanes<float, N>& x, const Mask<float, N>& mask, Lanes<float, N>& y) {
    const auto sum = x * 1.4426950216293335f + shifter;
    const auto n = sum - shifter;
    const auto r = (x - n * 0.693145751953125f) - n * 1.428606765330187e-06f;
    const auto power = polynomial(r, 0.008381112478673458f, 0.041917525231838226f, 0.166663259267807f,
                                  0.49998870491981506f, 1.0000001192092896f, 1.0000001192092896f);
    // In two steps, since 2^n is not a normal number.
    const auto times2ToN = [&](int first, float second) {
      return power * bitsAs<float>((bitsAs<int32_t>(sum) + (127 + first)) << 23) * second;
    };
    return mendExponential(x, mask, y, x < -103.97207641601562f, times2ToN(-1, 2.0f),
                           [&] { return times2ToN(60, 0x1p-60f); });
  }
};

}  // namespace

int32_t expVec32f(const float* src, float* dst, int32_t n) {
  return mapVec<TableExponential<false>>(dst, n, src);
}

}  // namespace vek
