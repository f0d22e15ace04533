/*
 * Divides complex arrays, and one number by an array, element by element. Each kernel builds an
 * operation, hands it to `mapRow` with the dividend as first source and the divisor as second, and
 * reads the zero flag, if it returns one, only after the map. Complex quotients multiply by the
 * divisor's conjugate and divide by its squared magnitude, so that one real divisor serves both
 * parts.
 */
#include "arith/quotient_kernels.h"

#include "arith/quotient.h"
#include "frame/complex.h"

namespace vek {

namespace {

// n times the conjugate of d, and the square of d's magnitude in both lanes.
template <class T, int N>
VEK_INLINE Lanes<T, N> timesConjugate(const Lanes<T, N>& n, const Lanes<T, N>& d) {
  // For n = 1+2i and d = 3+4i, `straight` is (3, 8) and sums to 11; `crossed` is (4, 6) and gives
  // 6 - 4 = 2 in the imaginary lane. The result is 11+2i.
  const auto straight = n * d, crossed = n * swapPairs(d);
  return complex(straight + swapPairs(straight), crossed - swapPairs(crossed));
}
template <class T, int N>
VEK_INLINE Lanes<T, N> squaredMagnitude(const Lanes<T, N>& d) {
  const auto squares = d * d;
  return squares + swapPairs(squares);
}

// The drivers see a complex number as one element.
struct Quotient16sc {
  double factor;
  SeenInColours<C1, double> zeroDivisor{};

  VEK_INLINE Lanes<int32_t, 4> operator()(const Lanes<int32_t, 4>& n, const Lanes<int32_t, 4>& d) {
    const auto divisor = parts(d), square = squaredMagnitude(divisor);
    const auto zero = square == 0;
    zeroDivisor.note(zero);
    const auto q = timesConjugate(parts(n), divisor) * (broadcast<8>(factor) / square);
    // The limits come before the conversion, since a quotient that is scaled up may not fit an
    // integer. The mask clears the lanes where the divisor was 0, whatever the division left
    // there.
    const auto limited = max(min(q, 32767), -32768);
    return {(Vector<int32_t>)narrow<int16_t>(roundToInt(bitsAs<double>(~zero) & limited)).v};
  }
  VEK_INLINE static Lanes<double, 8> parts(const Lanes<int32_t, 4>& z) {
    return toReal<double>(Lanes<int16_t, 8>{(Vector<int16_t>)z.v});
  }
};

struct Quotient32fc {
  SeenInColours<C1, float> zeroDivisor{};

  VEK_INLINE Lanes<double, 2> operator()(const Lanes<double, 2>& n, const Lanes<double, 2>& d) {
    const auto divisor = parts(d), square = squaredMagnitude(divisor);
    const auto zero = square == 0;
    zeroDivisor.note(zero);
    // All bits set make a NaN, whatever the quotient was. A divisor of 1e-30 is noted as zero too,
    // since 1e-60 underflows in a float.
    return {(Vector<double>)(timesConjugate(parts(n), divisor) / square | bitsAs<float>(zero)).v};
  }
  VEK_INLINE static Lanes<float, 4> parts(const Lanes<double, 2>& z) { return {(Vector<float>)z.v}; }
};

template <class E>
RowSource<E> array(const void* from) { return {static_cast<const E*>(from)}; }

}  // namespace

int32_t divVec16scSfs(const int16_t* src1, const int16_t* src2, int16_t* dst, int32_t len, int32_t scaleShift) {
  Quotient16sc op{std::ldexp(1.0, -scaleShift)};
  // `src1` is the divisor: dst[i] = src2[i] / src1[i] * 2^-scaleShift. A pair travels as one
  // int32_t, so `len` is not doubled.
  mapRow<C1, 4>(op, reinterpret_cast<int32_t*>(dst), (size_t)len, array<int32_t>(src2), array<int32_t>(src1));
  return (bool)op.zeroDivisor;
}

void divCVec16scSfs(const int16_t* src, const int16_t* value, int16_t* dst, int32_t len, int32_t scaleShift) {
  Quotient16sc op{std::ldexp(1.0, -scaleShift)};
  int32_t divisor;
  // Copied because `value` need only be aligned for int16_t, while the map takes both parts as one
  // element.
  std::memcpy(&divisor, value, sizeof(divisor));
  mapRow<C1, 4>(op, reinterpret_cast<int32_t*>(dst), (size_t)len, array<int32_t>(src), perChannel<C1>(&divisor).row(0));
}

int32_t divVec32fc(const Vek32fc* src1, const Vek32fc* src2, Vek32fc* dst, int32_t len) {
  Quotient32fc op;
  mapRow<C1, 2>(op, reinterpret_cast<double*>(dst), (size_t)len, array<double>(src2), array<double>(src1));
  return (bool)op.zeroDivisor;
}

int32_t divConstByVec16u(const uint16_t* src, uint16_t value, uint16_t* dst, int32_t len) {
  SeenInColours<C1, uint16_t> zeroDivisor;
  const auto divide = [&, quotient = Quotient<uint16_t, float>(1)](const auto& n, const auto& d) {
    const auto zero = d == uint16_t(0);
    zeroDivisor.note(zero);
    return quotient(n, d) | bitsAs<uint16_t>(zero);
  };
  mapRow<C1, 8>(divide, dst, (size_t)len, perChannel<C1>(&value).row(0), array<uint16_t>(src));
  return (bool)zeroDivisor;
}

int32_t divConstByVec32f(const float* src, const float* value, float* dst, int32_t len) {
  Noticing<C1, float, FloatQuotient> op{};
  mapRow<C1, 4>(op, dst, (size_t)len, perChannel<C1>(value).row(0), array<float>(src));
  return (bool)op.zeroDivisor;
}

}  // namespace vek
