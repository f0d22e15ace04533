/*
 * Runs the vector kernels on real, complex and integer inputs and compares them with known
 * results. Many cases go through repeated, which fills a buffer with one value at several counts,
 * and look only at the last result. Complex results are compared part by part in expectComplex,
 * where a tolerance of 0 demands equality. The integer cases pin down scaling, rounding and
 * saturation.
 */
#include "arith/vector_kernels.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

namespace {

using namespace vek;

// One element, and the same among others: results depend neither on the count nor on the place.
template <class D, class S, class F>
std::vector<D> repeated(F f, S value, int count) {
  std::vector<S> src(count, value);
  std::vector<D> dst(count);
  f(src.data(), dst.data(), count);
  return dst;
}

TEST(VectorKernels, RealNumbers) {
  for (int count : {1, 3, 17}) {
    // The result type follows the value, so a kernel that changes the type, like
    // convertVec8sTo32f, needs its own call of repeated.
    const auto last = [=](auto f, auto value) { return repeated<decltype(value)>(f, value, count).back(); };
    EXPECT_FALSE(std::signbit(last(absVec64f, -0.0)));
    EXPECT_EQ(last(absVec64f, -INFINITY * 1.0), INFINITY);
    // The magnitude 2147483648 does not fit an int32_t and saturates.
    EXPECT_EQ(last(absVec32s, INT32_MIN), INT32_MAX);
    EXPECT_EQ(last(absVec32s, -INT32_MAX), INT32_MAX);
    EXPECT_EQ(last(absVec32s, -5), 5);
    EXPECT_EQ(last(sqrVec64f, -3.0), 9);
    EXPECT_EQ(last(sqrtVec64f, 4.0), 2);
    EXPECT_EQ(repeated<float>(convertVec8sTo32f, (int8_t)-128, count).back(), -128);
  }
  // The -1 makes the return value nonzero, yet the 25 behind it is still replaced by 5. The second
  // call starts behind the NaN and so returns 0.
  double roots[] = {1, 9, -1, 25, -0.0};
  EXPECT_NE(sqrtVec64f(roots, roots, 5), 0);
  EXPECT_TRUE(std::isnan(roots[2]));
  EXPECT_EQ(roots[3], 5);
  EXPECT_EQ(sqrtVec64f(roots + 3, roots + 3, 2), 0);

  // The root is divided by 2^shift, rounded with ties to even and saturated: 1.5 and 2.5 both give
  // 2, 1.41421 * 2^14 = 23170.47 gives 23170, and 46340.95 gives 32767.
  const struct { int32_t x, shift; int16_t root; bool negative; } cases[] = {
      {INT32_MAX, 0, 32767, false}, {9, 1, 2, false}, {25, 1, 2, false}, {-5, 0, 0, true}, {2, -14, 23170, false}};
  for (const auto& c : cases) {
    int16_t root;
    EXPECT_EQ(sqrtVec32s16sSfs(&c.x, &root, 1, c.shift) != 0, c.negative) << c.x;
    EXPECT_EQ(root, c.root) << c.x;
  }
}

template <class Z>
void expectComplex(Z z, double re, double im, double tolerance) {
  EXPECT_NEAR(z.re, re, tolerance);
  EXPECT_NEAR(z.im, im, tolerance);
}

TEST(VectorKernels, ComplexNumbers) {
  for (int count : {1, 2, 9}) {
    const auto last = [=](auto f, auto value) { return repeated<decltype(value)>(f, value, count).back(); };
    expectComplex(last(sqrVec32fc, Vek32fc{3, 4}), -7, 24, 0);
    expectComplex(last(sqrVec64fc, Complex64f{-1, -1}), 0, 2, 0);
    // Either zero as imaginary part gives 2i for -4. The squares of 3e30 and 4e30 overflow a
    // float, though the root itself fits easily.
    const struct { double re, im, rootRe, rootIm; } roots[] = {
        {-4, 0, 0, 2}, {-4, -0.0, 0, 2}, {0, -4, M_SQRT2, -M_SQRT2}, {0, 0, 0, 0}, {3, 4, 2, 1}, {3e30, 4e30, 2e15, 1e15}};
    for (const auto& r : roots) {
      expectComplex(last(sqrtVec64fc, Complex64f{r.re, r.im}), r.rootRe, r.rootIm, 1e-15 * (1 + r.rootRe));
      expectComplex(last(sqrtVec32fc, Vek32fc{(float)r.re, (float)r.im}), r.rootRe, r.rootIm, 1e-7 * (1 + r.rootRe));
    }
  }
}

TEST(VectorKernels, ComplexIntegers) {
  // Ties go to even here too: 3+4i at shift 1 turns -3.5 into -4. Twice 32768 squared is 2^31, too
  // large for an int32_t, and must still give 2 at shift 30.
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
