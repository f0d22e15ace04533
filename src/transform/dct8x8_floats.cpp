// The cosine transform of blocks of 8 x 8 floats, orthonormal. Each direction is a few steps on the rows and then on
// the columns, which leave each frequency on a scale of its own; one factor for each puts that right.
#include "transform/dct8x8_floats.h"

#include "frame/exports.h"
#include "frame/lane_moves.h"
#include "vek/dct8x8.h"

namespace vek {

namespace {

// Eight numbers of each of four rows or columns.
struct Four {
  // Element k holds position or frequency k of four sequences, one to a lane, so each step below
  // works on four transforms at once.
  Lanes<float, 4> x[8];
};

constexpr float tan8 = 0.414213568f, root2 = 1.41421354f;

VEK_INLINE Four forward(const Four& in) {
  const auto& x = in.x;
  // The even frequencies come from the sums of positions i and 7 - i alone, the odd ones from
  // their differences alone.
  const auto s07 = x[0] + x[7], s16 = x[1] + x[6], s25 = x[2] + x[5], s34 = x[3] + x[4];
  const auto d07 = x[0] - x[7], d16 = x[1] - x[6], d25 = x[2] - x[5], d34 = x[3] - x[4];

  const auto e0 = s07 + s34, e1 = s16 + s25, e2 = s16 - s25, e3 = s07 - s34, m = (e2 + e3) * 0.707106769f;
  const auto o1 = d34 + d25, o2 = d25 + d16, o3 = d16 + d07;
  const auto q = o2 * 0.765366852f, r = d07 * 1.08239222f, a = q + r, b = r - q;
  const auto p1 = o1 * tan8 + o3, p2 = o1 - o3 * tan8;
  // A lone 1 at position 0 gives a = b = 1.0824 and p1 = 1, so frequency 1 comes out as 2.0824.
  // That is sqrt(2) * cos(pi / 16) = 1.3870 times 1.5013, its entry in the scales.
  return {e0 + e1, p1 + a, e3 + m, b - p2, e0 - e1, p2 + b, e3 - m, a - p1};
}

// From frequencies 0 and 4 as their sum and difference.
VEK_INLINE Four inverse(const Four& w) {
  const auto &sum = w.x[0], &difference = w.x[4];
  const auto es = w.x[2] + w.x[6], ed = (w.x[2] - w.x[6]) * root2 - es;
  const auto e0 = sum + es, e3 = sum - es, e1 = ed + difference, e2 = difference - ed;

  const auto z1 = w.x[3] + w.x[5], z2 = w.x[1] + w.x[7], z4 = w.x[1] - w.x[7], z5 = w.x[3] - w.x[5], z6 = z2 - z1;
  const auto k = (z1 + z2) * 0.541196108f, g2 = z5 * tan8 + z4, g1 = z4 * tan8 - z5;
  const auto h1 = g2 - k, h2 = z6 * 0.765366852f - h1, h3 = g1 - h2;
  // Positions i and 7 - i share their even and odd parts, which are added for one and subtracted
  // for the other.
  return {k + e0, h1 + e1, h2 + e2, h3 + e3, e3 - h3, e2 - h2, e1 - h1, e0 - k};
}

// --- Factors ------------------------------------------------------------------------------------------------------

// By rows or by columns: they are symmetric.
struct Factors {
  alignas(16) float of[64];
};
// The first row is divided out behind the forward steps, the second multiplied in ahead of the
// inverse ones. Frequencies 0 and 4 have 1 in both, on which dctInverse relies.
constexpr double scales[2][8] = {
    // What the steps multiply frequency k by, forward and inverse.
    {1, 1.5013211100714612, 1.3065629648763766, 1.272758580572834, 1, 0.8504300947672566, 0.5411961001461971,
     0.29863133620137056},
    {1, 2.5629154477415064, 1.3065629648763766, 2.17273480370925, 1, 1.451774981702302, 0.5411961001461971,
     0.5097955791041593}};
constexpr Factors forwardFactors = [] {
  Factors factors{};
  // The 8 is sqrt(8) for the rows times sqrt(8) for the columns. A block of ones adds up to 64 and
  // so gets 64 / 8 = 8 at frequency 0, 0.
  for (int i = 0; i < 64; ++i) factors.of[i] = (float)(1 / (8 * scales[0][i / 8] * scales[0][i % 8]));
  return factors;
}();
constexpr Factors inverseFactors = [] {
  Factors factors{};
  for (int i = 0; i < 64; ++i) factors.of[i] = (float)(scales[1][i / 8] * scales[1][i % 8] / 8);
  return factors;
}();

// --- Blocks -------------------------------------------------------------------------------------------------------

// Four rows of eight floats as eight columns, and back.
VEK_INLINE Four transposed(const float* rows) {
  Four columns;
  VEK_UNROLL
  for (int half = 0; half < 2; ++half) {
    // Half 0 covers columns 0 to 3 of the four rows and half 1 columns 4 to 7. Each square of 4 x
    // 4 is transposed by itself.
    auto* const x = columns.x + 4 * half;
    VEK_UNROLL
    for (int i = 0; i < 4; ++i) x[i] = load<4>(rows + 8 * i + 4 * half);
    transpose(x);
  }
  return columns;
}
VEK_INLINE void storeTransposed(float* rows, Four columns) {
  VEK_UNROLL
  for (int half = 0; half < 2; ++half) {
    auto* const x = columns.x + 4 * half;
    transpose(x);
    VEK_UNROLL
    for (int i = 0; i < 4; ++i) store(rows + 8 * i + 4 * half, x[i]);
  }
}

// Has to run once before each call of inverse, which takes elements 0 and 4 in this form.
VEK_INLINE void join0And4(Four& w) {
  const auto sum = w.x[0] + w.x[4], difference = w.x[0] - w.x[4];
  w.x[0] = sum, w.x[4] = difference;
}

}  // namespace

// The first loop has read the whole block into `rows` before the second writes to dst, so src and
// dst may be the same. The factors of both passes are applied together at the end, with one
// multiplication for each number.
void dctForward(const float* src, float* dst) {
  alignas(16) float rows[64];
  for (int i = 0; i < 64; i += 32) storeTransposed(rows + i, forward(transposed(src + i)));
  for (int i = 0; i < 8; i += 4) {
    Four columns;
    VEK_UNROLL
    for (int k = 0; k < 8; ++k) columns.x[k] = load<4>(rows + 8 * k + i);
    columns = forward(columns);
    VEK_UNROLL
    for (int k = 0; k < 8; ++k) store(dst + 8 * k + i, columns.x[k] * load<4>(forwardFactors.of + 8 * k + i));
  }
}

void dctInverse(const float* src, float* dst) {
  alignas(16) float rows[64];
  for (int i = 0; i < 64; i += 32) {
    Four frequencies = transposed(src + i);
    // Joining ahead of the factors is right only because those of frequencies 0 and 4 are equal.
    join0And4(frequencies);
    // Lanes are rows here: i / 8 is 0 or 4, the first of the four rows. The table is read with row
    // and column exchanged, which its symmetry allows.
    VEK_UNROLL
    for (int k = 0; k < 8; ++k) frequencies.x[k] = frequencies.x[k] * load<4>(inverseFactors.of + 8 * k + i / 8);
    storeTransposed(rows + i, inverse(frequencies));
  }
  for (int i = 0; i < 8; i += 4) {
    Four columns;
    VEK_UNROLL
    for (int k = 0; k < 8; ++k) columns.x[k] = load<4>(rows + 8 * k + i);
    // The factors for this pass are already in the values, but frequencies 0 and 4 down the
    // columns still have to be joined.
    join0And4(columns);
    columns = inverse(columns);
    VEK_UNROLL
    for (int k = 0; k < 8; ++k) store(dst + 8 * k + i, columns.x[k]);
  }
}

}  // namespace vek

using namespace vek;

#define DCT8X8(name, f)                                                    \
  VEK_EXPORT vekiDCT8x8##name##_32f_C1(const float* src, float* dst) {     \
    if (Check check = Check().pointers(src, dst)) return check;            \
    f(src, dst);                                                           \
    return vekStatusOk;                                                    \
  }                                                                        \
  VEK_EXPORT vekiDCT8x8##name##_32f_C1I(float* srcDst) {                   \
    if (Check check = Check().pointers(srcDst)) return check;              \
    f(srcDst, srcDst);                                                     \
    return vekStatusOk;                                                    \
  }
DCT8X8(Fwd, dctForward)
DCT8X8(Inv, dctInverse)
