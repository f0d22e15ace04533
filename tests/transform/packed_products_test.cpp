// Products of packed spectra.
#include <complex>

#include "kit/forms.h"
#include "vek/spectrum.h"

namespace {

using kit::Picture;
using Complex = std::complex<float>;

// Each part by its own rounded steps.
Complex times(Complex a, Complex b) {
  // The expected images are compared for exact equality, so each product must be rounded to float
  // before it is added. The volatile keeps the compiler from fusing a product and the sum into one
  // step with a single rounding.
  const volatile float rr = a.real() * b.real(), ii = a.imag() * b.imag(), ri = a.real() * b.imag(),
                       ir = a.imag() * b.real();
  return {rr - ii, ri + ir};
}
// Only the second factor is conjugated, so the order of arguments matters: (1, 2) and (3, 4) give
// (11, 2), but swapped they give (11, -2).
Complex timesConjugate(Complex a, Complex b) { return times(a, std::conj(b)); }

// Where the parts of the value at a place stand: the imaginary one nowhere for a real value.
struct Place {
  int x, y;
  bool exists = true;
};
struct Places {
  Place re, im;
};
// Pairs lie side by side in the inner columns and one above the other in the columns that stand
// alone. With width 4 and height 5, place (2, y) gives the pair (1, y), (2, y), while (3, 4) gives
// (3, 3), (3, 4).
Places valueAt(int x, int y, int width, int height) {
  const bool alone = x == 0 || (x == width - 1 && width % 2 == 0);
  if (!alone) return {{(x - 1) / 2 * 2 + 1, y}, {(x - 1) / 2 * 2 + 2, y}};
  // Real values stand in row 0 and in the last row of an even height. With height 4, rows 1 and 2
  // form the one pair between them.
  if (y == 0 || (y == height - 1 && height % 2 == 0)) return {{x, y}, {x, y, false}};
  return {{x, (y - 1) / 2 * 2 + 1}, {x, (y - 1) / 2 * 2 + 2}};
}

Picture<float> product(const Picture<float>& a, const Picture<float>& b, Picture<float> dst, int colours,
                       Complex (*multiply)(Complex, Complex)) {
  dst.forEach([&](int x, int y, int c, float& value) {
    if (c >= colours) return;
    const auto [re, im] = valueAt(x, y, a.shape().width, a.shape().height);
    const auto read = [&](const Picture<float>& p) {
      return Complex(p(re.x, re.y, c), im.exists ? p(im.x, im.y, c) : 0.0f);
    };
    // This case has to come first, since a real value gives im the same coordinates as re.
    if (!im.exists) value = a(x, y, c) * b(x, y, c);
    else if (x == re.x && y == re.y) value = multiply(read(a), read(b)).real();
    else value = multiply(read(a), read(b)).imag();
  });
  return dst;
}

// With more rows than shapes() have.
std::vector<kit::Shape> spectra() {
  std::vector<kit::Shape> all = kit::shapes();
  for (int height = 5; height <= 8; ++height) all.push_back({height + 2, height, 3, kit::GuardedMemory::endsAtGuard});
  return all;
}

// Alphas that are left alone are too large to be multiplied.
Picture<float> randomFactor(const kit::Shape& shape, kit::Layout layout, unsigned seed) {
  auto factor = Picture<float>::random(shape, layout.channels, seed);
  factor.forEach([&](int, int, int c, float& value) { if (c >= layout.colours) value = 3e38f; });
  return factor;
}

template <class OutOfPlace, class InPlace>
void expectProducts(OutOfPlace outOfPlace, InPlace inPlace, kit::Layout layout,
                    Complex (*multiply)(Complex, Complex)) {
  for (const kit::Shape& shape : spectra()) {
    const auto a = randomFactor(shape, layout, 1), b = randomFactor(shape, layout, 2);
    auto dst = Picture<float>::random(shape, layout.channels, 3);
    // Computed before the call overwrites dst, because the channels from layout.colours on are
    // expected to keep dst's first contents.
    const auto expected = product(a, b, dst, layout.colours, multiply);
    const auto run = [&](const Picture<float>& a, const Picture<float>& b, const Picture<float>& dst) {
      return outOfPlace(a.data(), a.stride(), b.data(), b.stride(), dst.data(), dst.stride(), shape.size());
    };
    ASSERT_EQ(run(a, b, dst), vekStatusOk);
    ASSERT_EQ(dst, expected) << shape;

    auto first = a, second = b, replaced = b, both = a;
    // Each result needs both parts of its factors, so a function that stored the real part before
    // reading the imaginary one would fail here.
    run(first, b, first);
    ASSERT_EQ(first, product(a, b, a, layout.colours, multiply)) << shape << ", destination is the first factor";
    run(a, second, second);
    ASSERT_EQ(second, product(a, b, b, layout.colours, multiply)) << shape << ", destination is the second factor";
    // The in-place form has its destination as second factor, so the conjugate variant gives a
    // times the conjugate of what replaced held.
    ASSERT_EQ(inPlace(a.data(), a.stride(), replaced.data(), replaced.stride(), shape.size()), vekStatusOk);
    ASSERT_EQ(replaced, product(a, b, b, layout.colours, multiply)) << shape << ", in place";
    inPlace(both.data(), both.stride(), both.data(), both.stride(), shape.size());
    ASSERT_EQ(both, product(a, a, a, layout.colours, multiply)) << shape << ", all are one image";
  }
}

TEST(MulPack, MultipliesEachFrequency) {
#define EXPECT_PRODUCTS(layout)                                                                                 \
  expectProducts(vekiMulPack_32f_##layout##R, vekiMulPack_32f_##layout##IR, kit::layout, times);                \
  expectProducts(vekiMulPackConj_32f_##layout##R, vekiMulPackConj_32f_##layout##IR, kit::layout, timesConjugate);
  EXPECT_PRODUCTS(C1)
  EXPECT_PRODUCTS(C3)
  EXPECT_PRODUCTS(C4)
  EXPECT_PRODUCTS(AC4)
}

// The first call breaks all three rules and the second breaks two, so the status shows which check
// comes first.
TEST(MulPack, ChecksPointersThenStridesThenTheSize) {
  float a[4] = {1, 2, 3, 4}, *none = nullptr;
  EXPECT_EQ(vekiMulPack_32f_C1R(a, 0, a, 4, none, 4, {0, 1}), vekStatusNullPointer);
  EXPECT_EQ(vekiMulPackConj_32f_C3R(a, 12, a, 0, a, 12, {0, 1}), vekStatusInvalidStep);
  EXPECT_EQ(vekiMulPackConj_32f_C4IR(a, 16, a, 16, {1, 0}), vekStatusInvalidSize);
  EXPECT_EQ(a[0], 1);
}

}  // namespace
