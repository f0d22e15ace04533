/*
 * Computes sine, cosine, exponential, logarithm and arctangent on lanes, each with a standard, a
 * more accurate and a faster kernel, and gathers them in vecMathTable. A variant derives from a
 * standard struct and hides its `value`, the path for ordinary arguments, and sometimes `mend`,
 * which replaces the results of the lanes in a mask; the rest it inherits. The accurate ones carry
 * low parts along or work in doubles, and the fast ones make do with shorter polynomials. The
 * functions at the end call through the table.
 */
#include "unexported/elementary.h"

#include "unexported/cosine64f_variants.h"
#include "vecmath/arctangent.h"
#include "vecmath/exponential.h"
#include "vecmath/logarithm.h"
#include "vecmath/sine32f.h"

namespace vek {

namespace {

// --- Sine and cosine ----------------------------------------------------------------------------------------------
// Variants differ in the sine of x - n * pi, which takes the sign of `flip`.

struct AccurateRemainder {
  // In doubles, with pi in two parts, the remainder keeps enough bits even where x is close to a
  // multiple of pi. The sine is rounded to a float once, at the end.
  VEK_INLINE static Floats ofRemainder(const Floats& x, const Floats& n, const Floats& flip) {
    const auto exactN = toDouble(n);
    const auto r = (toDouble(x) - exactN * 3.1415926535846666) - exactN * 5.126688303189038e-12, r2 = r * r;
    const auto p = polynomial(r2, 2.605780638722852e-06, -0.00019809602902257352, 0.00833306624608569,
                              -0.1666665955042783);
    return toFloat(r + p * r2 * r) ^ flip;
  }
};
struct FastRemainder {
  // Pi comes in three parts, the first so short that its product with a small n is exact. The
  // factor of the linear term is not 1, which spreads the error over the range: x = 0.001 gives
  // about 0.00099989.
  VEK_INLINE static Floats ofRemainder(const Floats& x, const Floats& n, const Floats& flip) {
    const auto r = ((x - n * 3.140625f) - n * 9.67502594e-4f) - n * 1.5099580252808664e-07f;
    const auto r2 = r * r, flipped = r ^ flip;
    const auto p = r2 * polynomial(r2, 0.007576601579785347f, -0.16592049598693848f);
    return flipped * p + flipped * 0.9998853206634521f;
  }
};

template <class Remainder>
struct SineBy : Sine {
  // The sine is odd, so it is taken of |x| and the sign of x put back by its bit, which also keeps
  // -0.
  VEK_INLINE static Floats value(const Floats& x) {
    const auto argument = magnitude(x);
    const auto [n, flip] = nearestHalfTurns(argument);
    return Remainder::ofRemainder(argument, n, flip) ^ signOf(x);
  }
};

template <class Remainder>
struct CosineBy : Sine {
  // cos(x) = sin(x + pi / 2), but the rounded sum serves only to find n. The remainder starts
  // again from x itself, less n - 0.5 half turns. x = 3 gives n = 1 and 3 - 0.5 * pi = 1.4292,
  // whose sine with its sign turned is -0.98999.
  VEK_INLINE static Floats value(const Floats& x) {
    const auto [n, flip] = nearestHalfTurns(x + 1.57079637f);
    return Remainder::ofRemainder(x, n - 0.5f, flip);
  }
  // Large arguments go to a grid of 256 angles per turn. The mask wraps the index: 200 + 64
  // becomes 8.
  VEK_INLINE static Group<int32_t> mend(const Floats& x, const Mask<float, 4>& mask, Floats& y) {
    return mendWith(x, mask, y, [](const Floats& x) {
      auto angle = largeOnGrid(x);
      angle.index = (angle.index + 64) & broadcast<4>(0xFF);  // a quarter of a turn on
      return sinOnGrid(angle);
    });
  }
};

// --- Exponential --------------------------------------------------------------------------------------------------

// 2^(j/128) cut off, and what is missing relative to that.
struct PowersInParts {
  float head[128], tail[128];
};
constexpr PowersInParts powersInParts = [] {
  PowersInParts table{};
  for (int j = 0; j < 128; ++j) {
    // Worked out at compile time. As the head is cut off and not rounded, the tail is never
    // negative.
    const exact::Real power = exact::exp(exact::ln2 * j / 128);
    table.head[j] = exact::truncate(power);
    table.tail[j] = (float)(power / table.head[j] - 1);
  }
  return table;
}();

struct AccurateExponential : Exponential {
  template <int halvings = 0>
  VEK_INLINE static Floats value(const Floats& x) {
    // The result is 2^exponent * 2^(j/128) * e^r. q is e^r - 1 to second order plus the table's
    // tail, and the head is added last, so that the small terms are not lost early.
    const auto [r, j, exponent] = partsOf<halvings>(x);
    const auto head = lookUp(powersInParts.head, j);
    const auto q = r * r * 0.5f + (lookUp(powersInParts.tail, j) + r);
    return (q * head + head) * raised(broadcast<4>(1.0f), exponent);
  }
  VEK_INLINE static Group<int32_t> mend(const Floats& x, const Mask<float, 4>& mask, Floats& y) {
    // Positive arguments here can have results close to the largest float. value<1> computes half
    // the result, and doubling it afterwards avoids a power of two that no float can hold.
    // Negative ones go to `subnormal`.
    return mendWith(x, mask, y, x <= smallestInput, [&] { return select(x < 0.0f, subnormal(x), value<1>(x) * 2.0f); });
  }
};

// x = (n + f) * ln2, and a cubic polynomial for 2^f.
struct FastExponential : Exponential {
  VEK_INLINE static Floats value(const Floats& x) {
    constexpr float shifter = 12582912.0f;
    // Adding 1.5 * 2^23 rounds t to n and leaves n in the low bits of `sum`; the shift by 23 moves
    // it to the exponent and drops the shifter's own bits. x = 1 gives t = 1.4427, n = 1, f =
    // 0.4427, and 1.35911 * 2 = 2.71823.
    const auto t = x * 1.4426950216293335f, sum = t + shifter, f = t - (sum - shifter);
    const auto power = polynomial(f, 0.055504005402326584f, 0.2420288622379303f, 0.6931782960891724f, 1.0f);
    return raised(power, bitsAs<int32_t>(sum) << 23);
  }
  VEK_INLINE static Group<int32_t> mend(const Floats& x, const Mask<float, 4>& mask, Floats& y) {
    return mendBySeries(x, mask, y);
  }
};

// --- Logarithm ----------------------------------------------------------------------------------------------------

struct AccurateLogarithm : Logarithm {
  VEK_INLINE static Floats value(const Floats& x) {
    const auto [e, f] = partsOf(x);
    const auto series = polynomial(f, -0.12891686f, 0.13984437f, -0.12184261f, 0.1400587f, -0.16680488f, 0.20010406f,
                                   -0.24999797f, 0.33333215f, -0.5f);
    // With x = 2^e * (1 + f), ln(2) is split so that its product with e is exact for the larger
    // part. That one is added last, after the small terms.
    return ((f + series * f * f) + e * 1.4286068e-06f) + e * 0.693145751953125f;
  }
};
struct FastLogarithm : Logarithm {
  VEK_INLINE static Floats value(const Floats& x) {
    // The same parts, but a shorter series and ln(2) in one piece.
    const auto [e, f] = partsOf(x);
    return (f + polynomial(f, 0.21988373f, -0.2674026f, 0.33289623f, -0.5f) * f * f) + e * 0.6931472f;
  }
};

// --- Arctangent ---------------------------------------------------------------------------------------------------

// One of five angles, those with the tangents 0, 1/2, 1, 2 and infinity, and the rest from there.
struct AccurateArctangent : Arctangent {
  VEK_INLINE static Floats value(const Floats& y, const Floats& x) {
    static constexpr float tangent[] = {0, 0.5f, 1, 2, 0};
    static constexpr float angleHead[] = {0, 0.46364760398864746f, 0.785398006439209f, 1.1071491241455078f,
                                          1.570796012878418f};
    static constexpr float angleTail[] = {0, 5.01215779991071e-09f, 1.569582082083798e-07f, -4.0635131881572306e-07f,
                                          3.139164164167596e-07f};
    const auto a = magnitude(y), b = magnitude(x);
    const auto steep = a > b * 2.6875f;
    // A true lane is -1, so this counts the limits that a / b reaches, 0 to 4. y = 3 and x = 2
    // reach two: the tangent is 1, t is (3 - 2) / (3 + 2) = 0.2, and 0.7854 + 0.1974 = 0.9828.
    const auto nearest = broadcast<4>(0) -
                         (steep + (a >= b * 1.75f) + (a >= b * 0.7200000286102295f) + (a >= b * 0.375f));
    const auto c = lookUp(tangent, nearest);
    // For steep angles t is -b / a, the way back from pi / 2.
    const auto numerator = select(steep, b ^ broadcast<4>(-0.0f), a - c * b), denominator = select(steep, a, c * a + b);

    const auto t = toDouble(numerator) / toDouble(denominator);
    // Clears 29 bits, so that the head converts to a float exactly; the rest joins the sum below.
    const auto exactHead = bitsAs<double>(bitsAs<uint64_t>(t) & broadcast<4>(0xFFFFFFFFE0000000));
    const auto head = toFloat(exactHead), z = head * head, w = z * z;
    const auto series = (w * -0.13994714617729187f + -0.33333146572113037f) +
                        (w * 0.08499748259782791f + 0.1998681277036667f) * z;
    const auto left = x < 0.0f;
    auto sum = toFloat(t - exactHead) + lookUp(angleTail, nearest);
    sum = sum + where(left, 1.279515686292143e-06f);  // pi is that much less than its head
    sum = head + (sum + z * series * head);
    sum = lookUp(angleHead, nearest) + sum;
    // `sum` is not negative, so setting its sign bit negates it for negative x, and pi's head is
    // added. y = 0 and x = -1 give 3.14159393 - 0.00000128 = pi.
    return ((sum | signOf(x)) + where(left, 3.1415939331054688f)) | signOf(y);
  }
};

struct FastArctangent : Arctangent {
  VEK_INLINE static Floats value(const Floats& y, const Floats& x) {
    const auto a = magnitude(y), b = magnitude(x);
    const auto below = a < b;
    // The quotient stays within 1. If a >= b it is negated and pi / 2 added, since atan(a / b) =
    // pi / 2 - atan(b / a).
    const auto t = (min(a, b) ^ where(~below, -0.0f)) / max(a, b), z = t * t, w = z * z;
    const auto series = polynomial(w, 0.15457193553447723f, 0.999775230884552f) +
                        z * polynomial(w, -0.0435258150100708f, -0.3255053460597992f);
    return toQuadrant(t * series + where(~below, halfPi), y, x);
  }
};

}  // namespace

// Filled by position, so the rows must follow the fields of VecMathTable. Several have the same
// type, and the compiler would not notice a swap. In each row the costs follow the order of the
// kernels.
constexpr VecMathTable vecMathTable = {
    {mapVec<Sine>, mapVec<SineBy<AccurateRemainder>>, mapVec<SineBy<FastRemainder>>, 6.34f, 10.95f, 5.40f},
    {mapVec<Arctangent>, mapVec<AccurateArctangent>, mapVec<FastArctangent>, 12.06f, 28.89f, 11.14f},
    {mapVec<Exponential>, mapVec<AccurateExponential>, mapVec<FastExponential>, 5.92f, 6.42f, 4.55f},
    {mapVec<Cosine64f>, mapVec<AccurateCosine64f>, mapVec<FastCosine64f>, 15.90f, 23.07f, 12.15f},
    {mapVec<Logarithm>, mapVec<AccurateLogarithm>, mapVec<FastLogarithm>, 6.97f, 9.17f, 4.59f},
    {mapVec<CosineBy<Sine>>, mapVec<CosineBy<AccurateRemainder>>, mapVec<CosineBy<FastRemainder>>, 7.19f,
     11.56f, 6.09f},
};

int32_t expVec32f(const float* src, float* dst, int32_t n) { return vecMathTable.exp32f.standard(src, dst, n); }
int32_t lnVec32f(const float* src, float* dst, int32_t n) { return vecMathTable.ln32f.standard(src, dst, n); }
int32_t sinVec32fAccurate(const float* src, float* dst, int32_t n) { return vecMathTable.sin32f.accurate(src, dst, n); }
int32_t cosVec32fAccurate(const float* src, float* dst, int32_t n) { return vecMathTable.cos32f.accurate(src, dst, n); }

}  // namespace vek
