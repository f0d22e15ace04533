/*
 * Takes the natural logarithm of a float array in lanes. Each value is split into a power of two
 * and a factor near 1, whose logarithm comes from a polynomial; the variant sets its degree. This
 * holds for positive normal numbers only, so isSpecial() picks out the other lanes and mend()
 * overwrites them.
 */
#include <cmath>

#include "vecmath/map_vec.h"

namespace vek {

namespace {

// x = 2^e * (1 + f) with 1 + f from 2/3 to 4/3, both straight from its bits.
template <Variant variant>
struct Logarithm {
  template <int N>
  VEK_INLINE static Lanes<float, N> value(const Lanes<float, N>& x) {
    constexpr int32_t twoThirds = 0x3F2AAAAB;
    // For 1.5 the difference is 0x00955555, so e = 1, and the low 23 bits plus twoThirds give
    // 0.75, so f = -0.25.
    const auto bits = bitsAs<int32_t>(x) - twoThirds;
    const auto e = toFloat(bits >> 23);
    const auto f = bitsAs<float>((bits & broadcast<N>(0x007FFFFF)) + twoThirds) - 1.0f;
    if constexpr (variant == Variant::accurate) {
      const auto p = polynomial(f, -0.12891686f, 0.13984437f, -0.12184261f, 0.1400587f, -0.16680488f, 0.20010406f,
                                -0.24999797f, 0.33333215f, -0.5f);
      // ln 2 is split in two: the larger part has enough trailing zero bits for its product with e
      // to be exact.
      return ((f + p * f * f) + e * 1.4286068e-06f) + e * 0.693145751953125f;
    } else if constexpr (variant == Variant::standard) {
      const auto p = polynomial(f, -0.15177205f, 0.16964881f, -0.16462457f, 0.19822504f, -0.25004664f, 0.33336565f,
                                -0.5f);
      return (f + p * f * f) + e * 0.6931472f;
    } else {
      const auto p = polynomial(f, 0.21988373f, -0.2674026f, 0.33289623f, -0.5f);
      return (f + p * f * f) + e * 0.6931472f;
    }
  }

  // All but the positive normal numbers.
  template <int N>
  VEK_INLINE static Mask<float, N> isSpecial(const Lanes<float, N>& x) {
    // The sum wraps to negative for infinity and NaN, so one signed comparison catches them too.
    return bitsAs<int32_t>(x) + 0x00800000 < 0x01000000;
  }

  template <int N>
  VEK_INLINE static Lanes<int32_t, N> mend(const Lanes<float, N>& x, const Mask<float, N>& mask, Lanes<float, N>& y) {
    constexpr float infinity = std::numeric_limits<float>::infinity();
    const auto zero = x == 0.0f, negative = x < 0.0f, subnormal = (x > 0.0f) & (x < 0x1p-126f);
    auto special = x * x;  // infinity, and a NaN that stays one
    special = select(zero, broadcast<N>(-infinity), special);
    special = select(negative, bitsAs<float>(broadcast<N>((int32_t)0xFFC00000)), special);
    if (anySet(subnormal)) {
      float argument[N], result[N];
      store(argument, x);
      // Runs for all lanes, hence abs() for negative ones; in double a float's subnormal is
      // normal.
      for (int i = 0; i < N; ++i) result[i] = (float)std::log((double)std::abs(argument[i]));
      special = select(subnormal, load<N>(result), special);
    }
    y = select(mask, special, y);
    // Infinity, NaN and subnormals report no code.
    return (zero & broadcast<N>(vecMathErrorSingularity)) | (negative & broadcast<N>(vecMathErrorDomain));
  }
};

}  // namespace

int32_t lnVec32f(const float* src, float* dst, int32_t n) {
  return mapVec<Logarithm<Variant::standard>>(dst, n, src);
}

}  // namespace vek
