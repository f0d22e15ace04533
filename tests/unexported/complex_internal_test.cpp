/*
 * Checks the kernels for complex numbers against hand-worked results and, for magnitudes, against
 * std::hypot. Several tests repeat a case at different lengths, since a number must give the same
 * result wherever it stands in a row. Where integers are scaled, the shift comes first, then the
 * rounding, then the limits of int16_t.
 */
#include "unexported/complex.h"

#include <gtest/gtest.h>

#include <array>
#include <bit>
#include <cmath>
#include <cstring>
#include <random>
#include <vector>

#include "kit/exceptions.h"
#include "unexported/repeated.h"

using namespace vek;

namespace {

using Pairs = std::vector<int16_t>;
// A number is two neighbouring int16_t, real part first, so the vector needs an even size. An
// insert may move the data, so fetch the pointer after filling.
Complex16s* numbers(Pairs& pairs) { return reinterpret_cast<Complex16s*>(pairs.data()); }

TEST(ComplexNumbers, DivideComplexIntegers) {
  const kit::MaskedExceptions masked;
  // The quotient is multiplied by 2^-scaleShift before it is rounded: (3 + 5i) / 1 with shift 1 is
  // 1.5 + 2.5i and gives 2, 2, as halves go to even. With shift -20 it leaves the range of int16_t
  // and stops at the ends.
  const struct { Pairs n, d; int32_t scaleShift; Pairs q; } cases[] = {
      {{10, 20}, {1, 2}, 0, {10, 0}},
      {{25, 0}, {3, 4}, 0, {3, -4}},
      {{5, 7}, {0, 1}, 0, {7, -5}},
      {{-32768, -32768}, {-32768, -32768}, 0, {1, 0}},
      {{-49, 0}, {-7, -7}, 0, {3, -3}},  // 3.5, but the reciprocal of the squared magnitude was rounded down
      {{3, 5}, {1, 0}, 1, {2, 2}},
      {{1, 1}, {1, -1}, -1, {0, 2}},
      {{1000, -1000}, {1, 0}, -20, {32767, -32768}},
  };
  for (const auto& c : cases)
    for (int len = 1; len <= 9; ++len) {
      Pairs n, d, dst(2 * len), expected;
      for (int i = 0; i < len; ++i) {
        n.insert(n.end(), c.n.begin(), c.n.end());
        d.insert(d.end(), c.d.begin(), c.d.end());
        expected.insert(expected.end(), c.q.begin(), c.q.end());
      }
      // The divisor comes first here, but second in divCVec16scSfs. That next call writes over n,
      // so this one has to read n before it.
      EXPECT_EQ(divVec16scSfs(numbers(d), numbers(n), numbers(dst), len, c.scaleShift), 0);
      EXPECT_EQ(dst, expected);
      divCVec16scSfs(numbers(n), numbers(d), numbers(n), len, c.scaleShift);
      EXPECT_EQ(n, expected);
      // A zero as the last divisor must be noticed at every length. d is the dividend too, so this
      // is 0 / 0, which reports 1 and leaves 0.
      d[2 * len - 2] = d[2 * len - 1] = 0;
      EXPECT_EQ(divVec16scSfs(numbers(d), numbers(d), numbers(dst), len, c.scaleShift), 1);
      EXPECT_EQ(dst[2 * len - 1], 0);
    }
}

TEST(ComplexNumbers, DivideComplexFloats) {
  const kit::MaskedExceptions masked;
  const Vek32fc n[] = {{5, 10}, {1, 1}, {3, 0}}, d[] = {{1, 2}, {0, 0}, {0, 1}};
  Vek32fc q[3];
  EXPECT_EQ(divVec32fc(d, n, q, 3), 1);
  EXPECT_EQ(q[0].re, 5);
  EXPECT_EQ(q[0].im, 0);
  EXPECT_TRUE(std::isnan(q[1].re) && std::isnan(q[1].im));
  EXPECT_EQ(q[2].re, 0);
  EXPECT_EQ(q[2].im, -3);
  EXPECT_EQ(divVec32fc(d, n, q, 1), 0);
}

// Every other number among others, also in place, at an address that no vector has.
template <class Z>
void expectConjugate(void (*conjugate)(const Z*, Z*, int32_t), Z z, Z expected) {
  for (int count = 1; count < 20; ++count) {
    std::vector<Z> memory(count + 2, z);
    conjugate(&memory[1], &memory[1], count);
    for (int i = 0; i < count + 2; ++i) {
      const Z& wanted = i == 0 || i == count + 1 ? z : expected;
      // Bytes are compared since == would take -0 for 0 and would fail for a NaN that is right.
      ASSERT_EQ(std::memcmp(&memory[i], &wanted, sizeof(Z)), 0) << count << ", " << i;
    }
  }
}

TEST(ComplexNumbers, Conjugates) {
  // Conjugation turns the sign bit alone, so the payload 0x123 of a NaN stays. Among integers,
  // -(-32768) does not fit and becomes 32767.
  const float quiet = std::bit_cast<float>(0x7FC00123), turned = std::bit_cast<float>(0xFFC00123);
  expectConjugate<Vek32fc>(conjVec32fc, {-1, 2}, {-1, -2});
  expectConjugate<Vek32fc>(conjVec32fc, {quiet, quiet}, {quiet, turned});
  expectConjugate<Vek32fc>(conjVec32fc, {-0.0f, -0.0f}, {-0.0f, 0});
  expectConjugate<Complex64f>(conjVec64fc, {-1, 0}, {-1, -0.0});
  expectConjugate<Complex16s>(conjVec16sc, {-32768, -32768}, {-32768, 32767});
  expectConjugate<Complex16s>(conjVec16sc, {5, 7}, {5, -7});
}

TEST(ComplexNumbers, Magnitudes) {
  std::mt19937 generator(1);
  std::vector<Complex16s> z(4099, {-32768, -32768});
  // For odd i the imaginary part is short: 20000 and 141 have the length 20000.497, 20000 and 142
  // have 20000.504, so a small error in the root changes the rounded result.
  for (size_t i = 1; i < z.size(); ++i)  // half of them with a length next to a half
    z[i] = {(int16_t)generator(), (int16_t)(i % 2 ? (int)(generator() % 300) - 150 : generator())};
  const auto length = [&](size_t i) { return std::hypot(z[i].re, z[i].im); };
  std::vector<int16_t> scaled(z.size());
  for (int shift = -16; shift <= 18; ++shift) {
    magnitudeVec16scSfs(z.data(), scaled.data(), (int32_t)z.size(), shift);
    for (size_t i = 0; i < z.size(); ++i)
      ASSERT_EQ(scaled[i], std::min(std::rint(std::ldexp(length(i), -shift)), 32767.0)) << i << ", " << shift;
  }
  std::vector<float> floats(z.size());
  magnitudeVec16sc32f(z.data(), floats.data(), (int32_t)z.size());
  for (size_t i = 0; i < z.size(); ++i) ASSERT_FLOAT_EQ(floats[i], length(i)) << i;

  const Complex64f doubles[] = {{3, -4}, {0, 0}, {-1e100, 0}};
  double magnitudes[3];
  magnitudeVec64fc(doubles, magnitudes, 3);
  EXPECT_EQ(std::to_array(magnitudes), (std::array<double, 3>{5, 0, 1e100}));
}

TEST(ComplexNumbers, ProductsInPlace) {
  for (int count : {1, 2, 5}) {
    std::vector<Vek32fc> dst(count, {1, -2});
    const std::vector<Vek32fc> quarterTurn(count, {0, 1});
    EXPECT_EQ(mulVec32fcInPlace(quarterTurn.data(), dst.data(), count), vekStatusOk);
    for (const Vek32fc& z : dst) {
      EXPECT_EQ(z.re, 2);
      EXPECT_EQ(z.im, 1);
    }
  }
  Vek32fc z = {1, 2};
  // Pointers are checked before the count: with both wrong, the null pointer is reported.
  EXPECT_EQ(mulVec32fcInPlace(nullptr, &z, 0), vekStatusNullPointer);
  EXPECT_EQ(mulVec32fcInPlace(&z, &z, 0), vekStatusInvalidSize);
}

template <class Z>
void expectComplex(Z z, double re, double im, double tolerance) {
  EXPECT_NEAR(z.re, re, tolerance);
  EXPECT_NEAR(z.im, im, tolerance);
}

TEST(ComplexNumbers, SquaresAndRoots) {
  for (int count : {1, 2, 9}) {
    const auto last = [=](auto f, auto value) { return repeated<decltype(value)>(f, value, count).back(); };
    expectComplex(last(sqrVec32fc, Vek32fc{3, 4}), -7, 24, 0);
    expectComplex(last(sqrVec64fc, Complex64f{-1, -1}), 0, 2, 0);
    // The root whose real part is not negative is wanted, and -4 gives 2i whichever sign its zero
    // imaginary part has. The squares of 3e30 and 4e30 are beyond a float, yet the float root must
    // come out near 2e15 + 1e15i.
    const struct { double re, im, rootRe, rootIm; } roots[] = {
        {-4, 0, 0, 2}, {-4, -0.0, 0, 2}, {0, -4, M_SQRT2, -M_SQRT2}, {0, 0, 0, 0}, {3, 4, 2, 1},
        {3e30, 4e30, 2e15, 1e15}};
    for (const auto& r : roots) {
      expectComplex(last(sqrtVec64fc, Complex64f{r.re, r.im}), r.rootRe, r.rootIm, 1e-15 * (1 + r.rootRe));
      expectComplex(last(sqrtVec32fc, Vek32fc{(float)r.re, (float)r.im}), r.rootRe, r.rootIm, 1e-7 * (1 + r.rootRe));
    }
  }
}

TEST(ComplexNumbers, SquaresAndRootsOfIntegers) {
  // (3 + 4i) squared is -7 + 24i; with shift 1 that is -3.5 and 12, which gives -4 and 12. The
  // imaginary part for -32768, -32768 is 2^31, one more than int32_t holds, and must become 32767
  // at shift 0 and 2 at shift 30.
  const struct { int re, im, shift, squareRe, squareIm; } squares[] = {
      {3, 4, 0, -7, 24},        {182, 0, 0, 32767, 0},           {0, 182, 0, -32768, 0}, {-32768, -32768, 0, 0, 32767},
      {3, 4, 1, -4, 12},        {1, 2, 1, -2, 2},                {1, 2, 2, -1, 1},       {7, 1, 3, 6, 2},
      {3, 1, 4, 0, 0},          {-32768, -32768, 30, 0, 2},      {-32768, 0, 31, 0, 0},  {-32768, 32767, 31, 0, -1},
      {100, 50, -1, 15000, 20000}, {1, 0, -16, 32767, 0},        {0, 0, -16, 0, 0}};
  for (const auto& s : squares) {
    Complex16s z[3] = {{(int16_t)s.re, (int16_t)s.im}, {1, 1}, {(int16_t)s.re, (int16_t)s.im}};
    sqrVec16scSfs(z, z, 3, s.shift);
    for (int i : {0, 2}) expectComplex(z[i], s.squareRe, s.squareIm, 0);
  }
  // -32768 - 32768i has the length 46340.95, so its root has the parts sqrt((46340.95 - 32768) /
  // 2) = 82.4 and -sqrt((46340.95 + 32768) / 2) = -198.9.
  const struct { int re, im, rootRe, rootIm; } roots[] = {
      {-32768, -32768, 82, -199}, {3, 4, 2, 1}, {-4, 0, 0, 2}, {0, 0, 0, 0}, {21, -20, 5, -2}};
  for (const auto& r : roots) {
    const Complex16s z = {(int16_t)r.re, (int16_t)r.im};
    Complex16s result[3];
    sqrtVec16sc(&z, result, 1);
    sqrtVec16scSfs(&z, result + 1, 1, 0);
    sqrtVec16scSfsDiv(&z, result + 2, 1, 0);
    for (const Complex16s& root : result) expectComplex(root, r.rootRe, r.rootIm, 0);
  }
}

}  // namespace
