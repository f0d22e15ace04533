/*
 * Simple arithmetic on arrays of plain numbers: absolute values, conversions, squares, roots and
 * quotients. Each function hands an operation on lanes to mapArray or mapRow. Where an element can
 * be invalid, the operation notes it and goes on, and the function returns 1 or 0 once the whole
 * array is done.
 */
#include "unexported/numbers.h"

#include "arith/quotient.h"
#include "arith/root.h"
#include "unexported/map_array.h"

namespace vek {

namespace {

struct ScaledRoot32s16s {
  SeenInColours<C1, int32_t> negative;
  double factor;

  template <int N>
  VEK_INLINE auto operator()(const Lanes<int32_t, N>& x) {
    // Noted before max replaces negative numbers by 0, so their root is 0.
    negative.template note<N>(x < 0);
    return narrow<int16_t>(scaledRoot(max(x, 0), factor));
  }
};

}  // namespace

void absVec64f(const double* src, double* dst, int32_t len) {
  mapArray([](const auto& x) { return magnitude(x); }, dst, len, src);
}
void absVec32s(const int32_t* src, int32_t* dst, int32_t len) {
  // The lowest number is its own negative; turning its bits gives the highest.
  const auto absolute = [](const auto& x) {
    const auto positive = max(x, x * -1);
    return positive ^ (positive >> 31);
  };
  mapArray(absolute, dst, len, src);
}
void convertVec8sTo32f(const int8_t* src, float* dst, int32_t len) {
  mapArray(ToFloat(), dst, len, src);
}

void convertVec32sTo64f(const int32_t* src, double* dst, int32_t len) {
  mapArray([](const auto& x) { return toDouble(x); }, dst, len, src);
}

bool isNan64f(const double& x) {
  uint64_t bits;
  std::memcpy(&bits, &x, sizeof(bits));
  // The shift drops the sign. Infinity then equals the limit, and only a NaN is above it. As a
  // test of integers it does not depend on how the compiler treats NaNs.
  return bits << 1 > 0xFFE0000000000000;
}

void sqrVec64f(const double* src, double* dst, int32_t len) {
  mapArray([](const auto& x) { return x * x; }, dst, len, src);
}
int32_t sqrtVec64f(const double* src, double* dst, int32_t len) {
  Root<C1, double> op;
  mapArray(op, dst, len, src);
  return (bool)op.negative;
}
int32_t sqrtVec32s16sSfs(const int32_t* src, int16_t* dst, int32_t len, int32_t scaleShift) {
  ScaledRoot32s16s op;
  // A scaleShift of 1 gives the factor 0.5, so 100 becomes 5.
  op.factor = powerOfTwo(-scaleShift);
  mapArray(op, dst, len, src);
  return (bool)op.negative;
}

void magnitudeL2Vec64f(const double* re, const double* im, double* dst, int32_t len) {
  mapArray([](const auto& x, const auto& y) { return squareRoot(x * x + y * y); }, dst, len, re, im);
}

int32_t divConstByVec16u(const uint16_t* src, uint16_t value, uint16_t* dst, int32_t len) {
  SeenInColours<C1, uint16_t> zeroDivisor;
  const auto divide = [&, quotient = Quotient<uint16_t, float>(1)](const auto& n, const auto& d) {
    const auto zero = d == uint16_t(0);
    zeroDivisor.note(zero);
    // All bits set make 65535 of a division by zero, whatever the quotient gave, even for 0 / 0.
    return quotient(n, d) | bitsAs<uint16_t>(zero);
  };
  // The dividend is one value repeated, not an array, hence mapRow and not mapArray.
  mapRow<C1, 8>(divide, dst, (size_t)len, perChannel<C1>(&value).row(0), RowSource<uint16_t>{src});
  return (bool)zeroDivisor;
}

int32_t divConstByVec32f(const float* src, const float* value, float* dst, int32_t len) {
  Noticing<C1, float, FloatQuotient> op{};
  mapRow<C1, 4>(op, dst, (size_t)len, perChannel<C1>(value).row(0), RowSource<float>{src});
  return (bool)op.zeroDivisor;
}

}  // namespace vek
