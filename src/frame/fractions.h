// Arithmetic on fractions of a type's full scale, in which 1 is the largest value (1.0 for floats). Fractions<T> has
//   lanes                   how many elements are worked on together
//   widen(a)                elements as the lanes that the others take
//   product(a, b)           a * b
//   product(a, b, c)        a * b * c
//   faded(a, b)             a * (1 - b)
//   sum(a, b)
//   narrow(a, saturated)    back to elements; whether they are limited to their range or lose their upper bits is asked
//                           only of signed integers, since the others are never too large or always limited
#pragma once

#include "frame/lane_moves.h"

namespace vek {

template <class T>
struct Fractions;

// Integers round each product down, and the next product takes what is left.
template <class Scale>
struct IntegerFractions {
  VEK_INLINE static auto product(auto a, auto b, auto c) { return Scale::product(Scale::product(a, b), c); }
  VEK_INLINE static auto faded(auto a, auto b) { return Scale::product(a, Scale::rest(b)); }
  VEK_INLINE static auto sum(auto a, auto b) { return a + b; }
};

template <>
struct Fractions<uint8_t> : IntegerFractions<Fractions<uint8_t>> {
  static constexpr int lanes = 8;
  static constexpr uint8_t one = 0xFF;
  using IntegerFractions::product;

  template <int N>
  VEK_INLINE static auto widen(const Lanes<uint8_t, N>& a) { return bitsAs<int16_t>(vek::widen(a)); }
  // For these products p, p / 255 is exactly (p + 1) * 257 >> 16.
  template <int N>
  VEK_INLINE static Lanes<int16_t, N> product(const Lanes<int16_t, N>& a, const Lanes<int16_t, N>& b) {
    return bitsAs<int16_t>(highProduct(bitsAs<uint16_t>(a * b + 1), broadcast<N>(uint16_t(257))));
  }
  VEK_INLINE static auto rest(auto a) { return broadcast<lanes>((int16_t)one) - a; }
  VEK_INLINE static auto narrow(auto a, bool) { return vek::narrow<uint8_t>(a); }
};

template <>
struct Fractions<uint16_t> : IntegerFractions<Fractions<uint16_t>> {
  static constexpr int lanes = 8;
  static constexpr uint16_t one = 0xFFFF;
  using IntegerFractions::product;

  VEK_INLINE static auto widen(auto a) { return a; }
  // p / 65535 is (p + (p >> 16) + 1) >> 16: the upper half, and one more where both halves together come to 65535.
  template <int N>
  VEK_INLINE static Lanes<uint16_t, N> product(const Lanes<uint16_t, N>& a, const Lanes<uint16_t, N>& b) {
    const auto high = highProduct(a, b);
    return high - bitsAs<uint16_t>(addSaturated(a * b, high) == 65535);
  }
  VEK_INLINE static auto rest(auto a) { return ~a; }
  VEK_INLINE static auto sum(auto a, auto b) { return addSaturated(a, b); }
  VEK_INLINE static auto narrow(auto a, bool) { return a; }
};

template <>
struct Fractions<uint32_t> : IntegerFractions<Fractions<uint32_t>> {
  static constexpr int lanes = 4;
  static constexpr uint32_t one = 0xFFFFFFFF;
  using IntegerFractions::product;

  VEK_INLINE static auto widen(auto a) { return a; }
  template <int N>
  VEK_INLINE static Lanes<uint32_t, N> product(const Lanes<uint32_t, N>& a, const Lanes<uint32_t, N>& b) {
    return upperProduct(a, b, [](__m128i product, __m128i upper) {
      return _mm_add_epi64(_mm_add_epi64(product, upper), _mm_set1_epi64x(1));
    });
  }
  // The upper halves of 64-bit products, each rounded first by round(product, its upper half).
  template <int N>
  VEK_INLINE static Lanes<uint32_t, N> upperProduct(const Lanes<uint32_t, N>& a, const Lanes<uint32_t, N>& b,
                                                    auto round) {
    return eachRegister<uint32_t>([=](auto xt, auto yt) {
      const auto x = (__m128i)xt, y = (__m128i)yt;
      const auto rounded = [=](__m128i x, __m128i y) {
        const auto product = _mm_mul_epu32(x, y);
        return round(product, _mm_srli_epi64(product, 32));
      };
      const auto even = rounded(x, y), odd = rounded(_mm_srli_epi64(x, 32), _mm_srli_epi64(y, 32));
      return _mm_blend_epi16(_mm_srli_epi64(even, 32), odd, 0b11001100);
    }, a, b);
  }
  VEK_INLINE static auto rest(auto a) { return ~a; }
  VEK_INLINE static auto sum(auto a, auto b) { return min(a, ~b) + b; }
  VEK_INLINE static auto narrow(auto a, bool) { return a; }
};

// Signed alphas may be below 0: all steps wrap as written, and a product stays as wide as it is.
template <>
struct Fractions<int16_t> : IntegerFractions<Fractions<int16_t>> {
  static constexpr int lanes = 4;
  static constexpr int16_t one = 0x7FFF;
  using IntegerFractions::product;

  VEK_INLINE static auto widen(auto a) { return vek::widen(a); }
  template <int N>
  VEK_INLINE static Lanes<int32_t, N> product(const Lanes<int32_t, N>& a, const Lanes<int32_t, N>& b) {
    const auto product = a * b;
    return (product + (product >> 15) + 1) >> 15;
  }
  VEK_INLINE static auto rest(auto a) { return broadcast<lanes>((int32_t)one) - a; }
  VEK_INLINE static Lanes<int16_t, 4> narrow(const Lanes<int32_t, 4>& a, bool saturated) {
    if (saturated) return vek::narrow<int16_t>(a);
    const auto lowerHalves = (Vector<int8_t>)_mm_setr_epi8(0, 1, 4, 5, 8, 9, 12, 13, -1, -1, -1, -1, -1, -1, -1, -1);
    return {(Vector<int16_t>)shuffleBytes(a, lowerHalves).v};
  }
};

// With alphas from 0 to 1.
template <>
struct Fractions<int32_t> : IntegerFractions<Fractions<int32_t>> {
  static constexpr int lanes = 4;
  static constexpr int32_t one = 0x7FFFFFFF;
  using IntegerFractions::product;

  VEK_INLINE static auto widen(auto a) { return a; }
  // p / (2^31 - 1) is (p + (p >> 31) + 1) >> 31. With the alpha doubled, this is the upper half of 64 bits.
  template <int N>
  VEK_INLINE static Lanes<int32_t, N> product(const Lanes<int32_t, N>& a, const Lanes<int32_t, N>& alpha) {
    const auto rounded = Fractions<uint32_t>::upperProduct(
        magnitude(a), bitsAs<uint32_t>(alpha + alpha), [](__m128i product, __m128i upper) {
          const auto half = _mm_add_epi64(upper, _mm_set1_epi64x(1));
          return _mm_add_epi64(_mm_add_epi64(product, half), half);
        });
    return withSignOf(a, rounded);
  }
  VEK_INLINE static auto rest(auto a) { return broadcast<lanes>(one) - a; }
  VEK_INLINE static auto sum(auto a, auto b) {
    return max(min(a, broadcast<lanes>(INT32_MAX) - max(b, 0)), broadcast<lanes>(INT32_MIN) - min(b, 0)) + b;
  }
  VEK_INLINE static auto narrow(auto a, bool) { return a; }
};

// 32-bit signed integers with alphas below 0: wide as those of 16 bits.
struct FractionsBelowZero : IntegerFractions<FractionsBelowZero> {
  static constexpr int lanes = 4;
  static constexpr int32_t one = Fractions<int32_t>::one;
  using IntegerFractions::product;
  using Wide = Lanes<int64_t, 4>;

  VEK_INLINE static Wide widen(const Lanes<int32_t, 4>& a) {
    const auto x = (__m128i)a.v;
    return {{(Vector<int64_t>)_mm_cvtepi32_epi64(x)}, {(Vector<int64_t>)_mm_cvtepi32_epi64(_mm_unpackhi_epi64(x, x))}};
  }
  VEK_INLINE static Wide product(const Wide& a, const Wide& b) {
    return eachRegister<int64_t>([](auto x, auto y) { return registerProduct(x, y); }, a, b);
  }
  VEK_INLINE static auto rest(auto a) { return broadcast<lanes>((int64_t)one) - a; }
  VEK_INLINE static Lanes<int32_t, 4> narrow(const Wide& a, bool saturated) {
    Wide x = a;
    if (saturated) {
      const auto least = broadcast<4>((int64_t)INT32_MIN), most = broadcast<4>((int64_t)INT32_MAX);
      x = select(x < least, least, select(x > most, most, x));
    }
    return {(Vector<int32_t>)_mm_shuffle_ps((__m128)x.lo.v, (__m128)x.hi.v, 0x88)};
  }

 private:
  // Rounded toward zero. It is long, and calling it takes but a little more time.
  [[gnu::noinline]] static Vector<int64_t> registerProduct(Vector<int64_t> a, Vector<int64_t> b) {
    const Lanes<int64_t, 2> product{a * b}, sign = product < 0;
    const auto magnitude = bitsAs<uint64_t>((product ^ sign) - sign), next = magnitude + 1;
    if (anySet(bitsAs<int64_t>(next >> 62) > 0)) return farProduct(product.v);
    return ((bitsAs<int64_t>((next + (magnitude >> 31)) >> 31) ^ sign) - sign).v;
  }
  // What alphas below 0 can lead to: here a quotient of either sign has its own rule.
  [[gnu::noinline]] static Vector<int64_t> farProduct(Vector<int64_t> products) {
    for (int i = 0; i < 2; ++i) {
      const int64_t p = products[i];
      products[i] = p < 0 ? p / one : (p + (p >> 31) + 1) >> 31;
    }
    return products;
  }
};

// In double precision: products with an alpha are rounded to single precision, those with 1 - alpha only as part of the
// result, and two alphas are multiplied first.
template <>
struct Fractions<float> {
  static constexpr int lanes = 4;
  static constexpr float one = 1;

  VEK_INLINE static auto widen(auto a) { return toDouble(a); }
  VEK_INLINE static auto product(auto a, auto b) { return toDouble(toFloat(a * b)); }
  VEK_INLINE static auto product(auto a, auto b, auto c) { return product(a, product(b, c)); }
  VEK_INLINE static auto faded(auto a, auto b) { return a * (broadcast<lanes>(1.0) - b); }
  VEK_INLINE static auto sum(auto a, auto b) { return a + b; }
  VEK_INLINE static auto narrow(auto a, bool) { return toFloat(a); }
};

// --- Pixels of four channels, the last of them alpha, in lanes of 16 bits and more ----------------------------

// The colours of one and the alphas of the other.
template <class W, int N>
VEK_INLINE Lanes<W, N> withAlpha(const Lanes<W, N>& colours, const Lanes<W, N>& alphas) {
  const auto blend = []<int mask>(std::integral_constant<int, mask>, auto x, auto y) {
    return (Vector<W>)_mm_blend_epi16((__m128i)x, (__m128i)y, mask);
  };
  if constexpr (sizeof(W) == 2) return {blend(std::integral_constant<int, 0b10001000>(), colours.v, alphas.v)};
  else if constexpr (sizeof(W) == 4) return {blend(std::integral_constant<int, 0b11000000>(), colours.v, alphas.v)};
  else return {colours.lo, {blend(std::integral_constant<int, 0b11110000>(), colours.hi.v, alphas.hi.v)}};
}

// Each pixel's alpha in all of its lanes.
template <class W, int N>
VEK_INLINE Lanes<W, N> alphaOf(const Lanes<W, N>& pixels) {
  if constexpr (sizeof(W) == 2) {
    return shuffleBytes(pixels, (Vector<int8_t>)_mm_setr_epi8(6, 7, 6, 7, 6, 7, 6, 7, 14, 15, 14, 15, 14, 15, 14, 15));
  } else if constexpr (sizeof(W) == 4) {
    return lane<3>(pixels);
  } else {
    const Lanes<W, 2> alpha = {(Vector<W>)_mm_unpackhi_epi64((__m128i)pixels.hi.v, (__m128i)pixels.hi.v)};
    return {alpha, alpha};
  }
}

// The same as a factor for colours, which leaves the alpha's own lane as it is.
template <class T, class W, int N>
VEK_INLINE Lanes<W, N> factorOf(const Lanes<W, N>& alpha) {
  return withAlpha(alpha, broadcast<N>((W)Fractions<T>::one));
}

}  // namespace vek
