/*
 * Holds the elementary functions to exact bits, even where a result is not the nearest number. The
 * kernels come from vecMathTable, where a function has the variants standard, accurate and fast.
 * Single arguments are checked with their status first, then checksums over many random arguments,
 * then rows against single calls. The last two tests call expVec32f and atan2Vec32f for the order
 * of the argument checks and for the control register.
 */
#include "unexported/elementary.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <limits>
#include <tuple>
#include <vector>

#include "frame/fp_control.h"
#include "kit/checksum.h"
#include "vek/types.h"

namespace {

using namespace vek;

constexpr float infinity = std::numeric_limits<float>::infinity();
constexpr float nan = std::numeric_limits<float>::quiet_NaN();
constexpr float defaultNan = -nan;  // what the processor makes of 0 / 0
// The two differ in the quiet bit alone: a kernel has to set it and keep the sign and the payload
// 0x123.
const float signalling = std::bit_cast<float>(0xFF800123), quiet = std::bit_cast<float>(0xFFC00123);
constexpr float smallest = 0x1p-149f, largest = 0x1.fffffep127f;
// Both lie a little above the true values, which is why the sine of pi is expected near -8.7e-8
// and the cosine of halfPi near -4.4e-8.
constexpr float pi = 3.1415927f, halfPi = 1.5707964f;

// Bits tell 0 from -0 and one NaN from another, which == cannot.
template <class T>
auto bitsOf(T x) {
  if constexpr (sizeof(T) == 4) return std::bit_cast<uint32_t>(x);
  else return std::bit_cast<uint64_t>(x);
}

template <class T>
struct Case {
  VecMathKernel<T> function;
  T x, y;
  int32_t status = 0;
};

template <class T>
void check(const std::vector<Case<T>>& cases) {
  for (const auto& c : cases) {
    // No case expects 7, so a kernel that writes nothing fails.
    T y = 7;
    EXPECT_EQ(c.function(&c.x, &y, 1), c.status) << &c - cases.data() << ": " << c.x;
    EXPECT_EQ(bitsOf(y), bitsOf(c.y)) << &c - cases.data() << ": " << c.x << " gives " << y << ", not " << c.y;
  }
}

TEST(VecMath, Exponential) {
  const auto& f = vecMathTable.exp32f;
  // Neighbouring floats mark the limits. 88.72283172607422 still has a finite result, and the next
  // float, tried further down, overflows. -87.33654022216797 gives a normal number and the next
  // float below it a subnormal one, which already counts as underflow. At -103.27893829345703 two
  // variants give 0 while fast still gives the smallest float.
  std::vector<Case<float>> cases = {
      {f.standard, 1, 2.7182817459106445f},
      {f.accurate, 1, 2.7182817459106445f},
      {f.fast, 1, 2.718229293823242f},
      {f.standard, 0.5f, 1.6487213373184204f},
      {f.accurate, 0.5f, 1.6487212181091309f},
      {f.fast, 0.5f, 1.6488721370697021f},
      {f.standard, -1, 0.3678794205188751f},
      {f.accurate, -1, 0.3678794503211975f},
      {f.fast, -1, 0.36787524819374084f},
      {f.standard, 88.72283172607422f, 3.402798519021476e+38f},
      {f.accurate, 88.72283172607422f, 3.402798519021476e+38f},
      {f.fast, 88.72283172607422f, 3.402798924669668e+38f},
      {f.standard, -87.33654022216797f, 1.175499675756452e-38f},
      {f.accurate, -87.33654022216797f, 1.175499675756452e-38f},
      {f.fast, -87.33654022216797f, 1.1755005165355305e-38f},
      {f.standard, -87.3365478515625f, 1.1754907074462803e-38f, vecMathErrorUnderflow},
      {f.accurate, -87.3365478515625f, 1.1754907074462803e-38f, vecMathErrorUnderflow},
      {f.fast, -87.3365478515625f, 1.1754908475761267e-38f, vecMathErrorUnderflow},
      {f.standard, -103.27893829345703f, 0, vecMathErrorUnderflow},
      {f.accurate, -103.27893829345703f, 0, vecMathErrorUnderflow},
      {f.fast, -103.27893829345703f, smallest, vecMathErrorUnderflow},
      {f.fast, -103.97207641601562f, smallest, vecMathErrorUnderflow},
  };
  // The results for infinite arguments are exact, so 0 for -infinity comes without the status that
  // 0 for -104 has. A NaN is no error either.
  for (const auto variant : {f.standard, f.accurate, f.fast}) {
    cases.insert(cases.end(), {
        {variant, -0.0f, 1},
        {variant, 88.72283935546875f, infinity, vecMathErrorOverflow},
        {variant, -104, 0, vecMathErrorUnderflow},
        {variant, infinity, infinity},
        {variant, -infinity, 0},
        {variant, signalling, quiet},
    });
  }
  check(cases);
}

TEST(VecMath, Logarithm) {
  const auto& f = vecMathTable.ln32f;
  std::vector<Case<float>> cases = {
      {f.standard, 10, 2.3025851f},
      {f.accurate, 10, 2.3025851f},
      {f.fast, 10, 2.3025632f},
  };
  // Subnormal arguments must not be taken for zero: the largest of them gives the same as
  // 0x1p-126f, and the smallest gives -149 ln 2 = -103.27893. -0 is a singularity, while the first
  // number below it is a domain error.
  for (const auto variant : {f.standard, f.accurate, f.fast}) {
    cases.insert(cases.end(), {
        {variant, 1, 0},
        {variant, 2, 0.6931472f},
        {variant, 0.5f, -0.6931472f},
        {variant, largest, 88.72284f},
        {variant, 0x1p-126f, -87.33655f},
        {variant, 0x1.fffffcp-127f, -87.33655f},
        {variant, smallest, -103.27893f},
        {variant, infinity, infinity},
        {variant, signalling, quiet},
        {variant, -0.0f, -infinity, vecMathErrorSingularity},
        {variant, -smallest, defaultNan, vecMathErrorDomain},
        {variant, -infinity, defaultNan, vecMathErrorDomain},
    });
  }
  check(cases);
}

TEST(VecMath, SineAndCosine) {
  const auto &s = vecMathTable.sin32f, &c = vecMathTable.cos32f;
  // The fast cosine may exceed 1 and may differ for x and -x: 7803.71630859375 gives 1.00000036,
  // its negative 0.999999642. Both are expected to the bit.
  std::vector<Case<float>> cases = {
      {s.standard, 3.94430453e-31f, 3.94430453e-31f},
      {s.fast, 1e-30f, 9.99885369e-31f},
      {s.fast, 0x1p-126f, 1.17535955e-38f},
      {s.accurate, 1, 0.8414709568023682f},
      {c.accurate, 1, 0.5403023362159729f},
      {s.fast, 1, 0.841541409f},
      {c.fast, 0.5f, 0.877625823f},
      {s.standard, pi, -8.74227766e-8f},
      {s.accurate, pi, -8.742277657347586e-08f},
      {c.standard, halfPi, -4.37113883e-8f},
      {c.accurate, halfPi, -4.371138828673793e-08f},
      {c.fast, halfPi, -4.37063754e-08f},
      {c.fast, 7803.71630859375f, 1.00000036f},
      {c.fast, -7803.71630859375f, 0.999999642f},
      {s.standard, 10000, -0.305614382f},
      {s.accurate, -10000, 0.3056143820285797f},
      {s.fast, 10000, -0.305599004f},
      {c.standard, 10000, -0.952155352f},
      {c.accurate, -10000, -0.952155351638794f},
      {c.fast, 10000, -0.952078819f},
  };
  using Entry = VecMathEntry<VecMathKernel<float>>;
  // Pointers to members pick the same variant from both tables. 10000.0009765625f is the float
  // after 10000: the fast variant has its own results at 10000, but all three must agree here and
  // at the larger arguments listed.
  for (const auto variant : {&Entry::standard, &Entry::accurate, &Entry::fast}) {
    cases.insert(cases.end(), {
        {s.*variant, -0.0f, -0.0f},
        {c.*variant, -0.0f, 1},
        {s.*variant, smallest, smallest},
        {s.*variant, halfPi, 1},
        {c.*variant, pi, -1},
        {s.*variant, 10000.0009765625f, -0.306544095f},
        {c.*variant, 10000.0009765625f, -0.951856434f},
        {s.*variant, 123456.7f, -0.999415934f},
        {c.*variant, 123456.7f, -0.034172792f},
        {s.*variant, 1e10f, -0.48750603199005127f},
        {c.*variant, 1e10f, 0.8731196522712708f},
        {s.*variant, largest, -0.521876514f},
        {s.*variant, -largest, 0.521876514f},
        {c.*variant, -largest, 0.853021026f},
        {s.*variant, 0x1.f37c8ap96f, -3.22953952e-09f},  // next to a half turn as no other is, and to a quarter
        {c.*variant, 0x1.f37c8ap95f, -1.61476976e-09f},
        {s.*variant, -infinity, defaultNan, vecMathErrorDomain},
        {c.*variant, infinity, defaultNan, vecMathErrorDomain},
        {s.*variant, signalling, quiet},
    });
  }
  check(cases);
}

TEST(VecMath, CosineOfDoubles) {
  const auto& f = vecMathTable.cos64f;
  // The last digit counts: the standard cosine of 8388608 ends in 3 and that of -8388608 in 2. The
  // accurate cases include arguments just below and exactly at 90112 and 0x1p17.
  std::vector<Case<double>> cases = {
      {f.standard, 3.141592653589793, -1},
      {f.standard, 6.283185307179586, 1},
      {f.standard, 8388608, -0.9017546737587593},
      {f.standard, -8388608, -0.9017546737587592},
      {f.standard, 1e22, 0.523214785395139},
      {f.standard, -0x1.fffffffffffffp1023, -0.9999876894265599},
      {f.accurate, 1, 0.5403023058681398},
      {f.accurate, 100, 0.8623188722876839},
      {f.accurate, -2.5, -0.8011436155469337},
      {f.accurate, 90111, -0.7661823785195436},
      {f.accurate, 90112, 0.12677866175130226},
      {f.accurate, 131071.99999999999, 0.042090815235757216},
      {f.accurate, 0x1p17, 0.04209081525029623},
      {f.accurate, 1e6, 0.9367521275331447},
      {f.accurate, 0x1p23, -0.9017546737587593},
      {f.accurate, 0x1p30, 0.7867071229411882},
      {f.accurate, -1e22, 0.523214785395139},
      {f.accurate, 1e300, -0.5753861119575491},
      {f.accurate, 0x1p1000, 0.9872460775989135},
      {f.accurate, 0x1.f84fbe7b4053cp929, -0.9705868931290104},
      {f.accurate, 0x1.fffffffffffffp1023, -0.9999876894265599},
      {f.fast, 1, 0.5403023086701383},
      {f.fast, 3, -0.989992496136165},
      {f.fast, 100, 0.8623188680934148},
      {f.fast, 1e6, 0.9367521317468752},
  };
  using Limits = std::numeric_limits<double>;
  // For 0x1.6ac5b262ca1ffp849 the result is near 2^-61, so some 61 leading bits cancel when the
  // quarter turns are taken off, and what is left must still fill a double.
  for (const auto variant : {f.standard, f.accurate, f.fast}) {
    cases.insert(cases.end(), {
        {variant, -0.0, 1},
        {variant, 0x1.6ac5b262ca1ffp849, -4.6871659242546277e-19},  // next to a quarter turn as no other is
        {variant, Limits::infinity(), -Limits::quiet_NaN(), vecMathErrorDomain},
        {variant, Limits::quiet_NaN(), Limits::quiet_NaN()},
    });
  }
  check(cases);
}

TEST(VecMath, Arctangent) {
  const auto& f = vecMathTable.atan2of32f;
  // The cases in standard hold for that variant alone: 1, 1 gives 0.7853981 there, but two
  // infinities give 0.7853982. Those in all hold for each variant: the sign of y, even of a zero,
  // is the sign of the angle; if both are zero, the sign of x chooses between 0 and pi; of two
  // NaNs that of y is returned, made quiet.
  const struct { float y, x, angle; } standard[] = {
      {1, 1, 0.7853981f}, {3, 4, 0.6435011f}, {2, -3, 2.55359f}, {-5, 2, -1.19029f}, {1, -1, 2.3561945f},
  }, all[] = {
      {0, 0, 0}, {-0.0f, 0, -0.0f}, {0, -0.0f, pi}, {-0.0f, -0.0f, -pi}, {0, -1, pi}, {-0.0f, -1, -pi}, {7, 0, halfPi},
      {-0.001f, -0.0f, -halfPi}, {-0.0f, -infinity, -pi}, {infinity, 0, halfPi},
      {1, -infinity, pi}, {2, infinity, 0}, {infinity, infinity, 0.7853982f}, {infinity, -infinity, 2.3561945f},
      {1e30f, 1, halfPi}, {1e-40f, 1, 9.99995e-41f}, {-1e-40f, -1, -pi}, {3e37f, -2, halfPi},
      {1e-38f, 1e-5f, 9.999999e-34f}, {1e-39f, 2e-39f, 0.4636476f}, {1e38f, -3e38f, 2.819842f},
      {signalling, nan, quiet}, {1, signalling, quiet},
  };
  const auto check = [](VecMathKernel2 function, const auto& c) {
    float angle = 7;
    EXPECT_EQ(function(&c.y, &c.x, &angle, 1), 0);
    EXPECT_EQ(bitsOf(angle), bitsOf(c.angle)) << c.y << ", " << c.x << " gives " << angle << ", not " << c.angle;
  };
  for (const auto& c : standard) check(f.standard, c);
  for (const auto& c : all) {
    for (const auto variant : {f.standard, f.accurate, f.fast}) check(variant, c);
  }
  // The others are close to the truth, each as its polynomial allows.
  for (float y = -40; y <= 40; ++y) {
    for (float x = -40; x <= 40; ++x) {
      float accurate, fast;
      f.accurate(&y, &x, &accurate, 1);
      f.fast(&y, &x, &fast, 1);
      EXPECT_NEAR(accurate, std::atan2(y, x), 4e-7) << y << ", " << x;
      EXPECT_NEAR(fast, std::atan2(y, x), 2e-4) << y << ", " << x;
    }
  }
}

// Programs compare images that were made with these. Half of the numbers are of any size.
TEST(VecMath, KeepsEveryBit) {
  // The checksums below hold for this seed and this order of filling: x, then y, then z. One more
  // draw anywhere changes all numbers after it.
  uint32_t state = 1;
  const auto random = [&] { return state = state * 1664525 + 1013904223; };
  std::vector<float> x(20000), y(20000);
  std::vector<double> z(20000);
  // The top bit of one draw decides: either any bits at all, NaNs and infinities possible among
  // them, or a number between -64 and 64, as 2^31 times 2^-25 is 64.
  for (std::vector<float>* const numbers : {&x, &y})
    for (float& number : *numbers)
      number = random() >> 31 ? std::bit_cast<float>(random()) : (int32_t)random() * 0x1p-25f;
  for (double& number : z)
    number = random() >> 31 ? std::bit_cast<double>((uint64_t)random() << 32 | random()) : (int32_t)random() * 0x1p-20;

  // A NaN, the only value unequal to itself, counts as 0, so its sign and payload are free here.
  const auto checksum = [](const auto& results) {
    kit::Checksum sum;
    for (const auto result : results) sum.add(result == result ? bitsOf(result) : 0);
    return sum;
  };
  const auto check = [&](const char* name, const auto& entry, const std::vector<uint32_t>& expected,
                         const auto&... src) {
    int i = 0;
    for (const auto function : {entry.standard, entry.accurate, entry.fast}) {
      // A copy of the first input, made for its type and size; the kernel writes over it.
      auto dst = std::get<0>(std::tie(src...));
      function(src.data()..., dst.data(), (int32_t)dst.size());
      EXPECT_EQ(checksum(dst), expected[i]) << name << ", variant " << i;
      ++i;
    }
  };
  const auto& t = vecMathTable;
  check("sin", t.sin32f, {0xbdcb14d2, 0xda9633ac, 0x7ca749a7}, x);
  check("atan2", t.atan2of32f, {0xb63f5b2f, 0xe7a3c060, 0x0aa8bf37}, y, x);
  check("exp", t.exp32f, {0x2b5da4db, 0x2cc906ba, 0xc1d907cd}, x);
  check("cos of doubles", t.cos64f, {0x614c32db, 0x73db0a61, 0x96707dab}, z);
  check("ln", t.ln32f, {0x5352f2d9, 0x46fbc320, 0x19d7c8df}, x);
  check("cos", t.cos32f, {0x28608306, 0x0fe7453b, 0x762fd08f}, x);
}

TEST(VecMath, NoResultDependsOnItsNeighbours) {
  const std::vector<float> x = {0.5f, 100, -1, nan, 3, -infinity, 12345, 0, 1e-40f, -200, 2, infinity, 7};
  const auto &t = vecMathTable;
  for (const auto function : {t.exp32f.standard, t.exp32f.fast, t.ln32f.standard, t.sin32f.accurate}) {
    // Starts and lengths vary so that the same argument meets different places in a row, with
    // other neighbours behind it.
    for (int first = 0; first < 4; ++first) {
      for (int n = 1; first + n <= (int)x.size(); ++n) {
        std::vector<float> dst(x.begin() + first, x.begin() + first + n);  // in place
        const int32_t status = function(dst.data(), dst.data(), n);
        int32_t last = 0;
        for (int i = 0; i < n; ++i) {
          float y;
          // The status of a row is that of its last element with an error. For the exponential of
          // all thirteen, 100 and 12345 overflow, but -200 comes later, so the row reports
          // underflow.
          if (const int32_t code = function(&x[first + i], &y, 1)) last = code;
          EXPECT_EQ(bitsOf(dst[i]), bitsOf(y)) << x[first + i];
        }
        EXPECT_EQ(status, last);
      }
    }
  }
}

TEST(VecMath, CountIsCheckedBeforePointers) {
  float x = 1;
  // A count of 0 is an error and no empty run, and it is reported even though the pointers are
  // null.
  EXPECT_EQ(expVec32f(nullptr, nullptr, 0), vekStatusInvalidSize);
  EXPECT_EQ(expVec32f(&x, nullptr, 1), vekStatusNullPointer);
  EXPECT_EQ(atan2Vec32f(&x, nullptr, &x, 1), vekStatusNullPointer);
  EXPECT_EQ(atan2Vec32f(nullptr, &x, &x, -1), vekStatusInvalidSize);
}

TEST(VecMath, TheControlRegisterComesBack) {
  // The mask bit of the overflow exception in MXCSR; while it is cleared, an overflow traps.
  constexpr uint32_t overflowMask = 0x400;
  const uint32_t before = getMxcsr();
  restoreMxcsr(before & ~overflowMask);
  float x = 100;
  expVec32f(&x, &x, 1);  // would trap
  // The function may mask the exception while it works, but the caller's cleared bit has to come
  // back.
  EXPECT_EQ(getMxcsr(), before & ~overflowMask);
  restoreMxcsr(before);
  EXPECT_EQ(x, infinity);
}

}  // namespace
