// Vectors: Lanes<T, N> is N elements of type T in as many 16-byte registers as they need. Widening gives twice the
// registers, narrowing half of them, so an operation written once on Lanes fits every element type.
#pragma once

#include <nmmintrin.h>

#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <limits>
#include <type_traits>

#define VEK_INLINE [[gnu::always_inline]] inline
// Before a loop over a few registers: without it they live in memory.
#define VEK_UNROLL _Pragma("GCC unroll 16")

namespace vek {

template <class T>
struct NativeVector {
  typedef T type __attribute__((vector_size(16)));
};
template <class T>
using Vector = typename NativeVector<T>::type;
template <class T>
struct UnalignedNativeVector {
  typedef T type __attribute__((vector_size(16), aligned(1), may_alias));
};
template <class T>
using UnalignedVector = typename UnalignedNativeVector<T>::type;

template <class T, int N>
struct Lanes {
  Lanes<T, N / 2> lo, hi;
};

// One register, or the low part of one.
template <class T, int N>
  requires(N * sizeof(T) <= 16)
struct Lanes<T, N> {
  Vector<T> v;
};

template <class T, int N>
inline constexpr bool oneRegister = N * sizeof(T) <= 16;

template <class T>
using SignedOf = std::conditional_t<
    sizeof(T) == 1, int8_t,
    std::conditional_t<sizeof(T) == 2, int16_t, std::conditional_t<sizeof(T) == 4, int32_t, int64_t>>>;
template <class T>
using UnsignedOf = std::make_unsigned_t<SignedOf<T>>;

// A comparison's result: all bits of a lane set, or none.
template <class T, int N>
using Mask = Lanes<SignedOf<T>, N>;

// --- Registers as such, at any address, for what moves bytes ------------------------------------------------------

inline constexpr size_t registerSize = 16;

VEK_INLINE __m128i readRegister(const void* from) { return _mm_loadu_si128(static_cast<const __m128i*>(from)); }
VEK_INLINE void writeRegister(void* to, __m128i x) { _mm_storeu_si128(static_cast<__m128i*>(to), x); }
// Asks for the cache line at this address, which may be any. For more than one: memory.h.
VEK_INLINE void prefetchLine(const void* from) { _mm_prefetch(static_cast<const char*>(from), _MM_HINT_T0); }

// --- Application of a function on registers -------------------------------------------------------------------

// R lanes from f(register, ...) on each register of the arguments.
template <class R, int N, class F, class T, class... More>
VEK_INLINE Lanes<R, N> eachRegister(F f, const Lanes<T, N>& a, const Lanes<More, N>&... more) {
  if constexpr (oneRegister<T, N>)
    return {(Vector<R>)f(a.v, more.v...)};
  else
    return {eachRegister<R>(f, a.lo, more.lo...), eachRegister<R>(f, a.hi, more.hi...)};
}

// --- Loading and storing, at any address ----------------------------------------------------------------------

template <int N, class T>
VEK_INLINE Lanes<std::remove_const_t<T>, N> load(T* from) {
  using E = std::remove_const_t<T>;
  if constexpr (N * sizeof(E) > 16) {
    return {load<N / 2>(from), load<N / 2>(from + N / 2)};
  } else if constexpr (N * sizeof(E) == 16) {
    // In the element's own mode: a change from integers to floats may go through memory.
    return {*reinterpret_cast<const UnalignedVector<E>*>(from)};
  } else if constexpr (N * sizeof(E) == 8) {
    return {(Vector<E>)_mm_loadl_epi64((const __m128i*)from)};
  } else {
    static_assert(N * sizeof(E) == 4);
    int32_t bits;
    std::memcpy(&bits, (const void*)from, 4);
    return {(Vector<E>)_mm_cvtsi32_si128(bits)};
  }
}

// From a multiple of 16 bytes, so that the load may be part of an instruction.
template <int N, class T>
VEK_INLINE Lanes<std::remove_const_t<T>, N> loadAligned(T* from) {
  using E = std::remove_const_t<T>;
  if constexpr (oneRegister<E, N>) return {(Vector<E>)_mm_load_si128((const __m128i*)from)};
  else return {loadAligned<N / 2>(from), loadAligned<N / 2>(from + N / 2)};
}

template <class T, int N>
VEK_INLINE void store(T* to, const Lanes<T, N>& a) {
  if constexpr (N * sizeof(T) > 16) {
    store(to, a.lo);
    store(to + N / 2, a.hi);
  } else if constexpr (N * sizeof(T) == 16) {
    *reinterpret_cast<UnalignedVector<T>*>(to) = a.v;
  } else if constexpr (N * sizeof(T) == 8) {
    _mm_storel_epi64((__m128i*)to, (__m128i)a.v);
  } else {
    static_assert(N * sizeof(T) == 4);
    const int32_t bits = _mm_cvtsi128_si32((__m128i)a.v);
    std::memcpy((void*)to, &bits, 4);
  }
}

// Whole registers past the caches, to multiples of 16 bytes. The caller ends a series of these with _mm_sfence().
template <class T, int N>
VEK_INLINE void stream(T* to, const Lanes<T, N>& a) {
  if constexpr (N * sizeof(T) > 16) {
    stream(to, a.lo);
    stream(to + N / 2, a.hi);
  } else {
    static_assert(N * sizeof(T) == 16);
    _mm_stream_si128((__m128i*)to, (__m128i)a.v);
  }
}

// Three floats, and 0 in the fourth lane. No more memory is touched than is theirs.
VEK_INLINE Lanes<float, 4> loadThree(const float* from) {
  return {(Vector<float>)_mm_unpacklo_epi64((__m128i)load<2>(from).v, (__m128i)load<1>(from + 2).v)};
}
VEK_INLINE void storeThree(float* to, const Lanes<float, 4>& x) {
  store(to, Lanes<float, 2>{x.v});
  store(to + 2, Lanes<float, 1>{_mm_movehl_ps(x.v, x.v)});
}

// One element alone.
template <class T>
VEK_INLINE T loadOne(const T* from) {
  T value;
  std::memcpy(&value, (const void*)from, sizeof(T));
  return value;
}
template <class T>
VEK_INLINE void storeOne(T* to, std::type_identity_t<T> value) {
  std::memcpy((void*)to, &value, sizeof(T));
}

template <int N, class T>
VEK_INLINE Lanes<T, N> broadcast(T value) {
  if constexpr (!oneRegister<T, N>)
    return {broadcast<N / 2>(value), broadcast<N / 2>(value)};
  else if constexpr (sizeof(T) == 1)
    return {(Vector<T>)_mm_set1_epi8((char)value)};
  else if constexpr (sizeof(T) == 2)
    return {(Vector<T>)_mm_set1_epi16((int16_t)value)};
  else if constexpr (sizeof(T) == 4)
    return {(Vector<T>)_mm_set1_epi32(std::bit_cast<int32_t>(value))};
  else
    return {(Vector<T>)_mm_set1_epi64x(std::bit_cast<int64_t>(value))};
}

VEK_INLINE Lanes<double, 2> twoLanes(double first, double second) {
  return {(Vector<double>)_mm_setr_pd(first, second)};
}

// The same bits seen as lanes of another type of the same size.
template <class R, class T, int N>
VEK_INLINE Lanes<R, N> bitsAs(const Lanes<T, N>& a) {
  static_assert(sizeof(R) == sizeof(T));
  return eachRegister<R>([](auto x) { return x; }, a);
}

// --- Operators: lane by lane, wrapping for integers -----------------------------------------------------------

#define VEK_LANES_OPERATOR(op)                                                                       \
  template <class T, int N>                                                                          \
  VEK_INLINE Lanes<T, N> operator op(const Lanes<T, N>& a, const Lanes<T, N>& b) {                   \
    return eachRegister<T>([](auto x, auto y) { return x op y; }, a, b);                             \
  }                                                                                                  \
  template <class T, int N>                                                                          \
  VEK_INLINE Lanes<T, N> operator op(const Lanes<T, N>& a, std::type_identity_t<T> b) {              \
    return a op broadcast<N>(b);                                                                     \
  }                                                                                                  \
  template <class T, int N>                                                                          \
  VEK_INLINE Lanes<T, N>& operator op##=(Lanes<T, N>& a, const Lanes<T, N>& b) {                     \
    return a = a op b;                                                                               \
  }
VEK_LANES_OPERATOR(+)
VEK_LANES_OPERATOR(-)
VEK_LANES_OPERATOR(*)
VEK_LANES_OPERATOR(/)
#undef VEK_LANES_OPERATOR

// Bitwise operators work on the bits of floating-point lanes too.
#define VEK_LANES_BITWISE(op)                                                                        \
  template <class T, int N>                                                                          \
  VEK_INLINE Lanes<T, N> operator op(const Lanes<T, N>& a, const Lanes<T, N>& b) {                   \
    return eachRegister<T>([](auto x, auto y) { return (__m128i)x op (__m128i)y; }, a, b);           \
  }                                                                                                  \
  template <class T, int N>                                                                          \
  VEK_INLINE Lanes<T, N> operator op(const Lanes<T, N>& a, std::type_identity_t<T> b) {              \
    return a op broadcast<N>(b);                                                                     \
  }                                                                                                  \
  template <class T, int N>                                                                          \
  VEK_INLINE Lanes<T, N>& operator op##=(Lanes<T, N>& a, const Lanes<T, N>& b) {                     \
    return a = a op b;                                                                               \
  }
VEK_LANES_BITWISE(&)
VEK_LANES_BITWISE(|)
VEK_LANES_BITWISE(^)
#undef VEK_LANES_BITWISE

template <class T, int N>
VEK_INLINE Lanes<T, N> operator~(const Lanes<T, N>& a) {
  return eachRegister<T>([](auto x) { return ~(__m128i)x; }, a);
}

// Shifts by the same count in every lane, 0 to the lane's bits less one; right shifts of signed lanes keep the sign.
template <class T, int N>
VEK_INLINE Lanes<T, N> operator<<(const Lanes<T, N>& a, int count) {
  return eachRegister<T>([=](auto x) { return x << count; }, a);
}
template <class T, int N>
VEK_INLINE Lanes<T, N> operator>>(const Lanes<T, N>& a, int count) {
  return eachRegister<T>([=](auto x) { return x >> count; }, a);
}

// A shift count that is known only at run time, made once before the loop: an int would be moved to a vector register
// in every round when registers run out. It may also shift all bits out.
struct ShiftCount {
  __m128i count;
  explicit ShiftCount(int bits) : count(_mm_cvtsi32_si128(bits)) {}
};
template <class T, int N>
VEK_INLINE Lanes<T, N> operator<<(const Lanes<T, N>& a, const ShiftCount& by) {
  return eachRegister<T>([&](auto x) {
    if constexpr (sizeof(T) == 2) return _mm_sll_epi16((__m128i)x, by.count);
    else { static_assert(sizeof(T) == 4); return _mm_sll_epi32((__m128i)x, by.count); }
  }, a);
}
template <class T, int N>
VEK_INLINE Lanes<T, N> operator>>(const Lanes<T, N>& a, const ShiftCount& by) {
  return eachRegister<T>([&](auto xt) {
    const auto x = (__m128i)xt;
    if constexpr (std::is_same_v<T, uint16_t>) return _mm_srl_epi16(x, by.count);
    else if constexpr (std::is_same_v<T, int16_t>) return _mm_sra_epi16(x, by.count);
    else if constexpr (std::is_same_v<T, uint32_t>) return _mm_srl_epi32(x, by.count);
    else { static_assert(std::is_same_v<T, int32_t>); return _mm_sra_epi32(x, by.count); }
  }, a);
}

// Comparisons of floating-point lanes are ordered: a NaN fails all but !=.
#define VEK_LANES_COMPARISON(op)                                                                     \
  template <class T, int N>                                                                          \
  VEK_INLINE Mask<T, N> operator op(const Lanes<T, N>& a, const Lanes<T, N>& b) {                    \
    return eachRegister<SignedOf<T>>([](auto x, auto y) { return x op y; }, a, b);                   \
  }                                                                                                  \
  template <class T, int N>                                                                          \
  VEK_INLINE Mask<T, N> operator op(const Lanes<T, N>& a, std::type_identity_t<T> b) {               \
    return a op broadcast<N>(b);                                                                     \
  }
VEK_LANES_COMPARISON(==)
VEK_LANES_COMPARISON(!=)
VEK_LANES_COMPARISON(<)
VEK_LANES_COMPARISON(<=)
VEK_LANES_COMPARISON(>)
VEK_LANES_COMPARISON(>=)
#undef VEK_LANES_COMPARISON

// --- What has no operator -------------------------------------------------------------------------------------

// Lanes of `yes` where the mask is set, of `no` elsewhere.
template <class T, int N>
VEK_INLINE Lanes<T, N> select(const Mask<T, N>& mask, const Lanes<T, N>& yes, const Lanes<T, N>& no) {
  return eachRegister<T>(
      [](auto m, auto y, auto n) { return _mm_blendv_epi8((__m128i)n, (__m128i)y, (__m128i)m); }, mask, yes, no);
}

// Whether any bit is.
template <class T, int N>
VEK_INLINE bool anySet(const Lanes<T, N>& a) {
  if constexpr (N * sizeof(T) == 16)
    return !_mm_testz_si128((__m128i)a.v, (__m128i)a.v);
  else
    return anySet(a.lo | a.hi);
}

// Smaller and larger of two; for floats, the second operand where either is a NaN. Where floats may be NaN the result
// of several depends on their order: take sortKeys there.
#define VEK_LANES_MIN_MAX(name, ifLess, ifNot)                                                       \
  template <class T, int N>                                                                          \
  VEK_INLINE Lanes<T, N> name(const Lanes<T, N>& a, const Lanes<T, N>& b) {                          \
    return eachRegister<T>([](auto xt, auto yt) {                                                    \
      const auto x = (__m128i)xt, y = (__m128i)yt;                                                   \
      if constexpr (std::is_same_v<T, float>) return _mm_##name##_ps((__m128)x, (__m128)y);          \
      else if constexpr (std::is_same_v<T, double>) return _mm_##name##_pd((__m128d)x, (__m128d)y);  \
      else if constexpr (std::is_same_v<T, uint8_t>) return _mm_##name##_epu8(x, y);                 \
      else if constexpr (std::is_same_v<T, int8_t>) return _mm_##name##_epi8(x, y);                  \
      else if constexpr (std::is_same_v<T, uint16_t>) return _mm_##name##_epu16(x, y);               \
      else if constexpr (std::is_same_v<T, int16_t>) return _mm_##name##_epi16(x, y);                \
      else if constexpr (std::is_same_v<T, uint32_t>) return _mm_##name##_epu32(x, y);               \
      else if constexpr (sizeof(T) == 4) return _mm_##name##_epi32(x, y);                            \
      else {                                                                                         \
        static_assert(std::is_same_v<T, int64_t>);                                                   \
        return _mm_blendv_epi8(ifNot, ifLess, _mm_cmpgt_epi64(y, x));                                \
      }                                                                                              \
    }, a, b);                                                                                        \
  }                                                                                                  \
  template <class T, int N>                                                                          \
  VEK_INLINE Lanes<T, N> name(const Lanes<T, N>& a, std::type_identity_t<T> b) {                     \
    return name(a, broadcast<N>(b));                                                                 \
  }
VEK_LANES_MIN_MAX(min, x, y)
VEK_LANES_MIN_MAX(max, y, x)
#undef VEK_LANES_MIN_MAX

// The middle one of three, also of what else has min and max.
template <class V>
VEK_INLINE V medianOf(const V& a, const V& b, const V& c) {
  return max(min(a, b), min(max(a, b), c));
}

// Floats as integers in the same order, with -0 below +0 and NaNs at the ends, by their signs; and back. Smallest,
// largest and middle of such keys are the same however they are found.
template <class T, int N>
VEK_INLINE Mask<T, N> sortKeys(const Lanes<T, N>& x) {
  const auto bits = bitsAs<SignedOf<T>>(x);
  return bits ^ ((bits >> (8 * (int)sizeof(T) - 1)) & std::numeric_limits<SignedOf<T>>::max());
}
template <class T, int N>
VEK_INLINE Lanes<T, N> fromSortKeys(const Mask<T, N>& keys) {
  return bitsAs<T>(sortKeys(keys));
}

// `a` where the mask is set, 0 elsewhere.
template <class T, int N>
VEK_INLINE Lanes<T, N> where(const Mask<T, N>& mask, T a) { return bitsAs<T>(mask) & broadcast<N>(a); }

// Floats without their sign, the sign alone, and their roots.
template <class T, int N>
VEK_INLINE Lanes<T, N> magnitude(const Lanes<T, N>& x) { return x & ~broadcast<N>((T)-0.0); }
template <class T, int N>
VEK_INLINE Lanes<T, N> signOf(const Lanes<T, N>& x) { return x & broadcast<N>((T)-0.0); }
template <class T, int N>
VEK_INLINE Lanes<T, N> squareRoot(const Lanes<T, N>& x) {
  return eachRegister<T>([](auto v) {
    if constexpr (std::is_same_v<T, float>) return _mm_sqrt_ps((__m128)v);
    else return _mm_sqrt_pd((__m128d)v);
  }, x);
}

// Signed integers of 16 or 32 bits without their sign, and what was made of these with the signs of `a` again.
template <class T, int N>
  requires std::is_integral_v<T>
VEK_INLINE Lanes<UnsignedOf<T>, N> magnitude(const Lanes<T, N>& a) {
  return eachRegister<UnsignedOf<T>>([](auto x) {
    if constexpr (sizeof(T) == 2) return _mm_abs_epi16((__m128i)x);
    else { static_assert(sizeof(T) == 4); return _mm_abs_epi32((__m128i)x); }
  }, a);
}
template <class T, int N>
VEK_INLINE Lanes<T, N> withSignOf(const Lanes<T, N>& a, const Lanes<UnsignedOf<T>, N>& size) {
  return eachRegister<T>([](auto sign, auto x) {
    if constexpr (sizeof(T) == 2) return _mm_sign_epi16((__m128i)x, (__m128i)sign);
    else { static_assert(sizeof(T) == 4); return _mm_sign_epi32((__m128i)x, (__m128i)sign); }
  }, a, size);
}

// Floats as whole numbers, in a direction of _MM_FROUND_TO_..., whatever the caller's mode.
template <int direction, class T, int N>
VEK_INLINE Lanes<T, N> toWhole(const Lanes<T, N>& x) {
  return eachRegister<T>([](auto v) {
    if constexpr (std::is_same_v<T, float>) return _mm_round_ps((__m128)v, direction | _MM_FROUND_NO_EXC);
    else return _mm_round_pd((__m128d)v, direction | _MM_FROUND_NO_EXC);
  }, x);
}

// The polynomial with these coefficients, the highest first.
template <class T, int N, class... C>
VEK_INLINE Lanes<T, N> polynomial(const Lanes<T, N>& x, T highest, T next, C... rest) {
  auto sum = x * highest + next;
  ((sum = sum * x + rest), ...);
  return sum;
}

// Sum and difference limited to the type's range, for 8- and 16-bit lanes.
#define VEK_LANES_SATURATED(name, operation)                                                         \
  template <class T, int N>                                                                          \
  VEK_INLINE Lanes<T, N> name(const Lanes<T, N>& a, const Lanes<T, N>& b) {                          \
    return eachRegister<T>([](auto xt, auto yt) {                                                    \
      const auto x = (__m128i)xt, y = (__m128i)yt;                                                   \
      if constexpr (std::is_same_v<T, uint8_t>) return _mm_##operation##_epu8(x, y);                 \
      else if constexpr (std::is_same_v<T, int8_t>) return _mm_##operation##_epi8(x, y);             \
      else if constexpr (std::is_same_v<T, uint16_t>) return _mm_##operation##_epu16(x, y);          \
      else { static_assert(std::is_same_v<T, int16_t>); return _mm_##operation##_epi16(x, y); }      \
    }, a, b);                                                                                        \
  }
VEK_LANES_SATURATED(addSaturated, adds)
VEK_LANES_SATURATED(subSaturated, subs)
#undef VEK_LANES_SATURATED

// (a + b + 1) / 2, without overflow, for 8-bit unsigned and 16-bit lanes.
template <class T, int N>
VEK_INLINE Lanes<T, N> average(const Lanes<T, N>& a, const Lanes<T, N>& b) {
  if constexpr (std::is_same_v<T, int16_t>) {
    const auto average = vek::average(bitsAs<uint16_t>(a) ^ 0x8000, bitsAs<uint16_t>(b) ^ 0x8000);
    return bitsAs<int16_t>(average ^ 0x8000);
  } else {
    return eachRegister<T>([](auto x, auto y) {
      if constexpr (std::is_same_v<T, uint8_t>) return _mm_avg_epu8((__m128i)x, (__m128i)y);
      else { static_assert(std::is_same_v<T, uint16_t>); return _mm_avg_epu16((__m128i)x, (__m128i)y); }
    }, a, b);
  }
}

// Bytes of one register in the order given; an index of 128 and above gives a zero byte.
template <class T, int N>
VEK_INLINE Lanes<T, N> shuffleBytes(const Lanes<T, N>& a, Vector<int8_t> order) {
  return eachRegister<T>([=](auto x) { return _mm_shuffle_epi8((__m128i)x, (__m128i)order); }, a);
}

// --- Changing the element type --------------------------------------------------------------------------------

template <class T>
using Twice = std::conditional_t<
    std::is_same_v<T, uint8_t>, uint16_t,
    std::conditional_t<std::is_same_v<T, int8_t>, int16_t,
                       std::conditional_t<std::is_same_v<T, uint16_t>, uint32_t,
                                          std::conditional_t<std::is_same_v<T, int16_t>, int32_t, double>>>>;

// The same integers in lanes of twice the width.
template <class T, int N>
VEK_INLINE Lanes<Twice<T>, N> widen(const Lanes<T, N>& a) {
  using W = Twice<T>;
  if constexpr (!oneRegister<T, N>) {
    return {widen(a.lo), widen(a.hi)};
  } else {
    const auto low = [](__m128i x) {
      if constexpr (std::is_same_v<T, uint8_t>) return _mm_cvtepu8_epi16(x);
      else if constexpr (std::is_same_v<T, int8_t>) return _mm_cvtepi8_epi16(x);
      else if constexpr (std::is_same_v<T, uint16_t>) return _mm_cvtepu16_epi32(x);
      else { static_assert(std::is_same_v<T, int16_t>); return _mm_cvtepi16_epi32(x); }
    };
    const auto x = (__m128i)a.v;
    if constexpr (oneRegister<W, N>)
      return {(Vector<W>)low(x)};
    else if constexpr (std::is_unsigned_v<T>)
      return {{(Vector<W>)low(x)},
              {(Vector<W>)(sizeof(T) == 1 ? _mm_unpackhi_epi8(x, _mm_setzero_si128())
                                          : _mm_unpackhi_epi16(x, _mm_setzero_si128()))}};
    else
      return {{(Vector<W>)low(x)}, {(Vector<W>)low(_mm_unpackhi_epi64(x, x))}};
  }
}

// The same, where signed lanes are wanted.
template <class T, int N>
VEK_INLINE auto widenSigned(const Lanes<T, N>& a) {
  return bitsAs<SignedOf<Twice<T>>>(widen(a));
}

// The upper halves of the products of 16-bit lanes; the lower ones are those of a * b.
template <class T, int N>
VEK_INLINE Lanes<T, N> highProduct(const Lanes<T, N>& a, const Lanes<T, N>& b) {
  static_assert(sizeof(T) == 2);
  return eachRegister<T>([](auto x, auto y) {
    if constexpr (std::is_signed_v<T>) return _mm_mulhi_epi16((__m128i)x, (__m128i)y);
    else return _mm_mulhi_epu16((__m128i)x, (__m128i)y);
  }, a, b);
}

// The products of 16-bit lanes, each summed with its neighbour's: exact, but for two squares of -32768, which wrap.
template <int N>
VEK_INLINE Lanes<int32_t, N / 2> pairProducts(const Lanes<int16_t, N>& a, const Lanes<int16_t, N>& b) {
  if constexpr (N > 8) return {pairProducts(a.lo, b.lo), pairProducts(a.hi, b.hi)};
  else return {(Vector<int32_t>)_mm_madd_epi16((__m128i)a.v, (__m128i)b.v)};
}
// The same of bytes and signed bytes, limited to 16 bits.
template <int N>
VEK_INLINE Lanes<int16_t, N / 2> pairProducts(const Lanes<uint8_t, N>& a, const Lanes<int8_t, N>& b) {
  if constexpr (N > 16) return {pairProducts(a.lo, b.lo), pairProducts(a.hi, b.hi)};
  else return {(Vector<int16_t>)_mm_maddubs_epi16((__m128i)a.v, (__m128i)b.v)};
}

// Lanes from their halves.
template <class T, int N>
VEK_INLINE Lanes<Twice<T>, N> joined(const Lanes<UnsignedOf<T>, N>& low, const Lanes<T, N>& high) {
  using W = Twice<T>;
  if constexpr (!oneRegister<T, N>) {
    return {joined(low.lo, high.lo), joined(low.hi, high.hi)};
  } else {
    const auto l = (__m128i)low.v, h = (__m128i)high.v;
    const auto first = (Vector<W>)(sizeof(T) == 1 ? _mm_unpacklo_epi8(l, h) : _mm_unpacklo_epi16(l, h));
    if constexpr (oneRegister<W, N>) return {first};
    else return {{first}, {(Vector<W>)(sizeof(T) == 1 ? _mm_unpackhi_epi8(l, h) : _mm_unpackhi_epi16(l, h))}};
  }
}

// The whole product, in lanes of twice the width.
template <class T, int N>
VEK_INLINE Lanes<Twice<T>, N> widenedProduct(const Lanes<T, N>& a, const Lanes<T, N>& b) {
  if constexpr (sizeof(T) == 1) return widen(a) * widen(b);
  else return joined(bitsAs<uint16_t>(a * b), highProduct(a, b));
}

// Integers in lanes of half the width, limited to the range of D.
template <class D, class T, int N>
VEK_INLINE Lanes<D, N> narrow(const Lanes<T, N>& a) {
  static_assert(sizeof(D) * 2 == sizeof(T));
  if constexpr (oneRegister<D, N>) {
    Lanes<T, N> x = a;
    if constexpr (std::is_unsigned_v<T>) x = min(x, std::numeric_limits<D>::max());  // packing takes lanes as signed
    const auto pack = [](__m128i low, __m128i high) {
      if constexpr (std::is_same_v<D, uint8_t>) return _mm_packus_epi16(low, high);
      else if constexpr (std::is_same_v<D, int8_t>) return _mm_packs_epi16(low, high);
      else if constexpr (std::is_same_v<D, uint16_t>) return _mm_packus_epi32(low, high);
      else { static_assert(std::is_same_v<D, int16_t>); return _mm_packs_epi32(low, high); }
    };
    if constexpr (oneRegister<T, N>)
      return {(Vector<D>)pack((__m128i)x.v, (__m128i)x.v)};
    else
      return {(Vector<D>)pack((__m128i)x.lo.v, (__m128i)x.hi.v)};
  } else {
    return {narrow<D>(a.lo), narrow<D>(a.hi)};
  }
}

// 8- and 16-bit integers in 32-bit lanes.
template <class T, int N>
VEK_INLINE auto widen32(const Lanes<T, N>& a) {
  if constexpr (sizeof(T) == 2) return widen(a);
  else if constexpr (N > 4) return widen(widen(a));
  else if constexpr (std::is_signed_v<T>) return Lanes<int32_t, N>{(Vector<int32_t>)_mm_cvtepi8_epi32((__m128i)a.v)};
  else return Lanes<uint32_t, N>{(Vector<uint32_t>)_mm_cvtepu8_epi32((__m128i)a.v)};
}

// Integers as floats; those of 32 bits round in the caller's mode.
template <class T, int N>
VEK_INLINE Lanes<float, N> toFloat(const Lanes<T, N>& a) {
  if constexpr (std::is_same_v<T, float>) {
    return a;
  } else if constexpr (sizeof(T) < 4) {
    return toFloat(bitsAs<int32_t>(widen32(a)));
  } else if constexpr (std::is_same_v<T, uint32_t>) {
    // Both halves are exact, so that only their sum rounds.
    return toFloat(bitsAs<int32_t>(a >> 16)) * 65536.0f + toFloat(bitsAs<int32_t>(a & 0xFFFF));
  } else {
    static_assert(std::is_same_v<T, int32_t>);
    return eachRegister<float>([](auto x) { return _mm_cvtepi32_ps((__m128i)x); }, a);
  }
}

// Floats to integers in the caller's rounding mode, or toward zero; INT32_MIN for a NaN and whatever does not fit.
template <int N>
VEK_INLINE Lanes<int32_t, N> roundToInt(const Lanes<float, N>& a) {
  return eachRegister<int32_t>([](auto x) { return _mm_cvtps_epi32((__m128)x); }, a);
}
template <int N>
VEK_INLINE Lanes<int32_t, N> truncateToInt(const Lanes<float, N>& a) {
  return eachRegister<int32_t>([](auto x) { return _mm_cvttps_epi32((__m128)x); }, a);
}

// Floats as integers of type D, rounded in the caller's mode and limited to D's range; a NaN gives D's maximum.
// NaNs raise an exception, and so does what lies below all 32-bit integers, or above them where D is as wide. Who may
// have these limits them first: done here for all, this would make conversions of images half as slow again.
template <class D, int N>
VEK_INLINE Lanes<D, N> saturateTo(const Lanes<float, N>& a) {
  if constexpr (std::is_same_v<D, float>) {
    return a;
  } else if constexpr (std::is_same_v<D, int32_t>) {
    const auto tooLarge = eachRegister<int32_t>(
        [](auto x) { return _mm_castps_si128(_mm_cmpnlt_ps((__m128)x, _mm_set1_ps(2147483648.0f))); }, a);
    return roundToInt(a) ^ tooLarge;  // INT32_MIN with all its bits inverted
  } else if constexpr (std::is_same_v<D, uint32_t>) {
    const auto x = max(broadcast<N>(0.0f), a);
    const auto upperHalf = ~(x < 2147483648.0f);  // a NaN as well
    const auto low = saturateTo<int32_t>(x - (bitsAs<float>(upperHalf) & 2147483648.0f));
    return bitsAs<uint32_t>(low ^ (upperHalf << 31));
  } else {
    const auto whole = roundToInt(min(a, (float)std::numeric_limits<D>::max()));
    if constexpr (sizeof(D) == 2) return narrow<D>(whole);
    else return narrow<D>(narrow<int16_t>(whole));
  }
}

// Integers as elements of type D, limited to its range; as floats by toFloat.
template <class D, class T, int N>
  requires std::is_integral_v<T>
VEK_INLINE Lanes<D, N> saturateTo(const Lanes<T, N>& a) {
  if constexpr (std::is_same_v<D, T>) return a;
  else if constexpr (std::is_same_v<D, float>) return toFloat(a);
  else if constexpr (std::is_signed_v<T> && std::is_unsigned_v<D> && sizeof(D) >= sizeof(T))
    return saturateTo<D>(bitsAs<UnsignedOf<T>>(max(a, 0)));
  else if constexpr (sizeof(D) == 2 * sizeof(T)) return bitsAs<D>(widen(a));
  else if constexpr (sizeof(D) == 4 * sizeof(T)) return bitsAs<D>(widen32(a));
  else if constexpr (sizeof(D) == sizeof(T)) return bitsAs<D>(min(a, (T)std::numeric_limits<D>::max()));
  else if constexpr (sizeof(D) * 2 == sizeof(T)) return narrow<D>(a);
  else return narrow<D>(narrow<std::conditional_t<std::is_signed_v<T>, int16_t, uint16_t>>(a));
}

// Doubles, from 32-bit integers and floats and back to floats.
template <class T, int N>
VEK_INLINE Lanes<double, N> toDouble(const Lanes<T, N>& a) {
  static_assert(std::is_same_v<T, int32_t> || std::is_same_v<T, float>);
  if constexpr (!oneRegister<T, N>) {
    return {toDouble(a.lo), toDouble(a.hi)};
  } else {
    const auto low = [](__m128i x) {
      if constexpr (std::is_same_v<T, float>) return _mm_cvtps_pd((__m128)x);
      else return _mm_cvtepi32_pd(x);
    };
    const auto x = (__m128i)a.v;
    if constexpr (N == 2) return {low(x)};
    else return {{low(x)}, {low(_mm_unpackhi_epi64(x, x))}};
  }
}
template <int N>
VEK_INLINE Lanes<float, N> toFloat(const Lanes<double, N>& a) {
  if constexpr (N > 4) return {toFloat(a.lo), toFloat(a.hi)};
  else if constexpr (N == 4) return {_mm_movelh_ps(_mm_cvtpd_ps(a.lo.v), _mm_cvtpd_ps(a.hi.v))};
  else return {_mm_cvtpd_ps(a.v)};
}

// Doubles to integers in the caller's rounding mode, or toward zero; INT32_MIN for a NaN and whatever does not fit.
template <int N>
VEK_INLINE Lanes<int32_t, N> roundToInt(const Lanes<double, N>& a) {
  const auto round = [](auto x) { return _mm_cvtpd_epi32((__m128d)x); };
  if constexpr (N > 4) return {roundToInt(a.lo), roundToInt(a.hi)};
  else if constexpr (N == 4) return {(Vector<int32_t>)_mm_unpacklo_epi64(round(a.lo.v), round(a.hi.v))};
  else return {(Vector<int32_t>)round(a.v)};
}
template <int N>
VEK_INLINE Lanes<int32_t, N> truncateToInt(const Lanes<double, N>& a) {
  const auto truncate = [](auto x) { return _mm_cvttpd_epi32((__m128d)x); };
  if constexpr (N > 4) return {truncateToInt(a.lo), truncateToInt(a.hi)};
  else if constexpr (N == 4) return {(Vector<int32_t>)_mm_unpacklo_epi64(truncate(a.lo.v), truncate(a.hi.v))};
  else return {(Vector<int32_t>)truncate(a.v)};
}

}  // namespace vek
