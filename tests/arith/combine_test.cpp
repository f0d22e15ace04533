// Sums, differences and products.
#include <cmath>

#include "arith/forms.h"
#include "vek/add.h"
#include "vek/multiply.h"

using namespace arith;

namespace {

// The operations are generic so that one struct serves both rules: rule calls it with 64-bit
// integers and floats with floats.
struct Sum {
  static auto of(auto a, auto b) { return a + b; }
};
struct Difference {
  static auto of(auto a, auto b) { return a - b; }
};
struct Product {
  static auto of(auto a, auto b) { return a * b; }
};

// Widens before the operation, so that nothing is lost until scaled turns the result into a T.
// 65535 * 65535 = 4294836225 does not fit 32 signed bits, and 3 - 5 stays -2 even for unsigned
// types. The status goes unused, as these operations have nothing to warn of.
template <class Op, class T>
auto rule(int32_t scaleShift) {
  return [=](T a, T b, VekStatus&) { return scaled<T>(Op::of((int64_t)a, (int64_t)b), scaleShift); };
}

// Each form takes another way through the rows for factors of 0 and 1, below and above them.
#define SCALED_FORMS(name, Op, type, T)                                                     \
  for (const int32_t shift : {0, 1, -2, 3, 40}) {                                            \
    SCOPED_TRACE(shift);                                                                    \
    FORMS(expectTwoImages, name, type, T, Sfs, (rule<Op, T>(shift)), shift)                 \
    FORMS(expectConstant, name##C, type, T, Sfs, (rule<Op, T>(shift)), shift)               \
  }

// Has the parameters of the rules for integers, so the same helpers can call it.
template <class Op>
float floats(float a, float b, VekStatus&) { return Op::of(a, b); }

// Makes four tests in a suite called after the function, each covering the forms with two images
// and those with constants, whose names add a C. Floats leave the suffix empty and pass no scale
// factor.
#define ALL_FORMS(name, Op)                                                                 \
  TEST(name, EveryFormOf8u) { SCALED_FORMS(name, Op, 8u, uint8_t) }                         \
  TEST(name, EveryFormOf16u) { SCALED_FORMS(name, Op, 16u, uint16_t) }                      \
  TEST(name, EveryFormOf16s) { SCALED_FORMS(name, Op, 16s, int16_t) }                       \
  TEST(name, EveryFormOf32f) {                                                              \
    FORMS(expectTwoImages, name, 32f, float, , floats<Op>)                                  \
    FORMS(expectConstant, name##C, 32f, float, , floats<Op>)                                \
  }
ALL_FORMS(Add, Sum)
ALL_FORMS(Sub, Difference)
ALL_FORMS(Mul, Product)

TEST(Combine, IsExactForEveryScaleFactor) {
// The scale factor is given twice, to the rule and to the function itself, and the two must agree.
#define EXPECT_RULE(name, Op)                                                               \
  for (const int32_t shift : scaleFactors()) {                                              \
    expectPairs<uint8_t>(veki##name##_8u_C1RSfs, rule<Op, uint8_t>(shift), shift);          \
    expectPairs<uint16_t>(veki##name##_16u_C1RSfs, rule<Op, uint16_t>(shift), shift);       \
    expectPairs<int16_t>(veki##name##_16s_C1RSfs, rule<Op, int16_t>(shift), shift);         \
  }
  EXPECT_RULE(Add, Sum)
  EXPECT_RULE(Sub, Difference)
  EXPECT_RULE(Mul, Product)
}

// Most calls break more than one rule at once, and the status tells which check comes first.
// Families differ, so a change to a shared order would show here.
TEST(Combine, ChecksInEachFamilysOrder) {
  uint8_t a[8] = {}, *none = nullptr;
  uint16_t b[8] = {}, *none16 = nullptr;
  // C1 and AC4 of 8u look at pointers before the size.
  EXPECT_EQ(vekiAdd_8u_C1RSfs(none, 1, a, 1, a, 1, {0, 1}, 0), vekStatusNullPointer);
  EXPECT_EQ(vekiAdd_8u_AC4RSfs(a, 1, a, 1, none, 1, {0, 1}, 0), vekStatusNullPointer);
  EXPECT_EQ(vekiAdd_8u_C1RSfs(a, 1, a, 1, a, 1, {1, 0}, 0), vekStatusInvalidSize);
  // The same mistakes in C3 are reported as a size.
  EXPECT_EQ(vekiAdd_8u_C3RSfs(none, 1, a, 1, a, 1, {0, 1}, 0), vekStatusInvalidSize);
  EXPECT_EQ(vekiMul_8u_C4RSfs(none, 1, a, 1, a, 1, {1, 0}, 0), vekStatusNullPointer);
  // For four channels the order depends on the type: 8u names the null pointer, 16u the empty
  // size.
  EXPECT_EQ(vekiMul_16u_C4RSfs(none16, 1, b, 1, b, 1, {1, 0}, 0), vekStatusInvalidSize);
  EXPECT_EQ(vekiSub_16u_C1IRSfs(b, 1, none16, 1, {0, 0}, 99), vekStatusNullPointer);
  EXPECT_EQ(vekiSubC_8u_C3RSfs(a, 1, none, a, 1, {0, 1}, 0), vekStatusNullPointer);
  EXPECT_EQ(vekiSubC_8u_C3IRSfs(a, a, 1, {0, 1}, 0), vekStatusInvalidSize);
}

// Cuts toward 0: for 8u, 200 * 100 / 255 = 78.4 gives 78, and 255 leaves the other factor as it
// is. The product needs the wide type, as two 16u factors can exceed a signed int.
template <class T>
T fraction(T a, T b, VekStatus&) { return (T)((uint64_t)a * b / std::numeric_limits<T>::max()); }

TEST(MulScale, CutsTheProductOfFractions) {
  FORMS(expectTwoImages, MulScale, 8u, uint8_t, , fraction<uint8_t>)
  FORMS(expectTwoImages, MulScale, 16u, uint16_t, , fraction<uint16_t>)
  FORMS(expectConstant, MulCScale, 8u, uint8_t, , fraction<uint8_t>)
  FORMS(expectConstant, MulCScale, 16u, uint16_t, , fraction<uint16_t>)
  expectPairs<uint8_t>(vekiMulScale_8u_C1R, fraction<uint8_t>);
  expectPairs<uint16_t>(vekiMulScale_16u_C1R, fraction<uint16_t>);
}

TEST(MulScale, ChecksInEachFamilysOrder) {
  uint8_t a[8] = {}, *none = nullptr;
  // C1 checks pointers, then steps, then the size; this call breaks all three.
  EXPECT_EQ(vekiMulScale_8u_C1R(none, 0, a, 1, a, 1, {0, 1}), vekStatusNullPointer);
  EXPECT_EQ(vekiMulScale_8u_C1R(a, 0, a, 1, a, 1, {0, 1}), vekStatusInvalidStep);
  // C3 of two images checks the size first, then pointers ahead of steps. With a constant, below,
  // the step comes before the size.
  EXPECT_EQ(vekiMulScale_8u_C3R(none, 0, a, 1, a, 1, {1, 0}), vekStatusInvalidSize);
  EXPECT_EQ(vekiMulScale_8u_C3R(none, 0, a, 1, a, 1, {1, 1}), vekStatusNullPointer);
  EXPECT_EQ(vekiMulCScale_8u_C3R(a, 1, a, a, 0, {0, 1}), vekStatusInvalidStep);
  EXPECT_EQ(vekiMulCScale_8u_C1IR(1, a, 1, {0, 1}), vekStatusInvalidSize);
}

TEST(Combine, TakesAnyStride) {
  uint8_t row[] = {5, 6};
  // With a stride of 0 all three rows are the same memory, so each value is doubled three times: 5
  // * 8 = 40 and 6 * 8 = 48.
  EXPECT_EQ(vekiMulC_8u_C1IRSfs(2, row, 0, {2, 3}, 0), vekStatusOk);
  EXPECT_EQ(row[0], 40);
  EXPECT_EQ(row[1], 48);
  float rows[] = {1, 2, 3}, dst[3];
  // Strides count bytes, so -4 walks back one float per row from the last value: 3, 2, 1 become 4,
  // 3, 2.
  EXPECT_EQ(vekiAddC_32f_C1R(rows + 2, -4, 1, dst, 4, {1, 3}), vekStatusOk);
  EXPECT_EQ(dst[0], 4);
  EXPECT_EQ(dst[2], 2);
}

TEST(Combine, KeepsFloatAlphaButForTheSignOfZero) {
  // An alpha of 100 in the image would show at once if it were used: 7 would become 107.
  const float image[] = {1, 2, 3, 100}, constants[] = {1, 2, 3};
  for (const float alpha : {-0.0f, 7.0f}) {
    const auto expectSign = [&](float like, auto call) {
      float pixel[] = {4, 5, 6, alpha};
      EXPECT_EQ(call(pixel), vekStatusOk);
      // The sign needs a test of its own, since -0 and 0 compare equal.
      EXPECT_EQ(std::signbit(pixel[3]), std::signbit(like));
      EXPECT_EQ(pixel[3], alpha);
    };
    // In place, Add and AddC add 0 to alpha, which turns -0 into 0 and changes no other value
    // here. The remaining calls keep the sign.
    const float added = alpha + 0.0f;
    const VekImageSize one = {1, 1};
    expectSign(added, [&](float* p) { return vekiAdd_32f_AC4IR(image, 16, p, 16, one); });
    expectSign(added, [&](float* p) { return vekiAddC_32f_AC4IR(constants, p, 16, one); });
    expectSign(alpha, [&](float* p) { return vekiSub_32f_AC4IR(image, 16, p, 16, one); });
    expectSign(alpha, [&](float* p) { return vekiMulC_32f_AC4IR(constants, p, 16, one); });
    // Here p is both the second source and the destination, yet this form keeps -0, unlike the one
    // in place.
    expectSign(alpha, [&](float* p) { return vekiAdd_32f_AC4R(image, 16, p, 16, p, 16, one); });
  }
}

}  // namespace
