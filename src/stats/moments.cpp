#include <algorithm>
#include <cmath>

#include "frame/c_math.h"
#include "frame/exports.h"
#include "frame/lane_moves.h"
#include "frame/spec.h"
#include "vek/moments.h"

namespace vek {

namespace {

// In the caller's memory, at any address.
struct Head {
  uint32_t tag;
  VekAccuracyHint hint;
  int32_t channels;
};
struct State {
  Head head;
  int32_t unused;
  double moments[3][16];  // M(m, n) at m + 4 * n
};
static_assert(sizeof(State) == 400);

// --- Taking moments --------------------------------------------------------------------------------------------------

// Of p, p * x, p * x * x and p * x * x * x. Even and odd pixels have sums of their own.
using Sums = Lanes<double, 2>[4];

// For sums of bytes: of the powers of x = 8 * g + place the differences of each order at g = 0. A power is their sum,
// each as often as one can take so many from g (Newton's formula).
struct Differences {
  static constexpr int places[] = {0, 2, 1, 3, 4, 6, 5, 7};  // neighbours are both even or both odd
  alignas(16) int16_t of[4][4][8];

  constexpr Differences() : of{} {
    for (int power = 0; power < 4; ++power)
      for (int i = 0; i < 8; ++i) {
        const auto at = [=](int g) {
          int result = 1;
          for (int n = 0; n < power; ++n) result *= 8 * g + places[i];
          return result;
        };
        of[power][0][i] = at(0);
        of[power][1][i] = at(1) - at(0);
        of[power][2][i] = at(2) - 2 * at(1) + at(0);
        of[power][3][i] = at(3) - 3 * at(2) + 3 * at(1) - at(0);
      }
  }
};

// One channel of eight pixels. What lies behind it is not read.
template <int Channels>
VEK_INLINE Lanes<int16_t, 8> loadEight(const uint8_t* from) {
  if constexpr (Channels == 1) {
    return widenSigned(load<8>(from));
  } else {
    constexpr int C = Channels, second = 7 * C - 15, at = 4 * C - second;
    constexpr Vector<int8_t> low = {0, -1, C, -1, 2 * C, -1, 3 * C, -1, -1, -1, -1, -1, -1, -1, -1, -1};
    constexpr Vector<int8_t> high = {-1, -1, -1, -1, -1, -1, -1, -1, at, -1, at + C, -1, at + 2 * C, -1, 15, -1};
    const auto pixels = shuffleBytes(load<16>(from), low) | shuffleBytes(load<16>(from + second), high);
    return {(Vector<int16_t>)pixels.v};
  }
}

// Adds the whole groups of eight among the first 4,096 pixels of a row, and returns how many these were. So far, every
// sum is a whole number that a double holds, however it is made.
template <int Channels>
int32_t addBytes(const uint8_t* row, int32_t width, Sums& sums) {
  static constexpr Differences differences;
  const int32_t end = std::min(width, 4096) / 8 * 8;
  for (int32_t i = 0; i < end; i += 64) {
    // From the last group to the first, each sum runs over the one before it: running[k] has the pixels of group g as
    // often as one can take k from g.
    Lanes<int16_t, 8> running[4] = {};
#pragma GCC unroll 8
    for (int32_t group = std::min(i + 64, end) - 8; group >= i; group -= 8) {
      VEK_UNROLL for (int k = 3; k > 0; --k) running[k] += running[k - 1];
      running[0] += loadEight<Channels>(row + (size_t)group * Channels);
    }
    constexpr Vector<int8_t> order = {0, 1, 4, 5, 2, 3, 6, 7, 8, 9, 12, 13, 10, 11, 14, 15};  // Differences::places
    VEK_UNROLL for (auto& sum : running) sum = shuffleBytes(sum, order);
    Sums block;
    VEK_UNROLL for (int power = 0; power < 4; ++power) {
      Lanes<int32_t, 4> sum = {};
      VEK_UNROLL for (int k = 0; k <= power; ++k)
        sum += pairProducts(running[k], loadAligned<8>(differences.of[power][k]));
      block[power] = toDouble(Lanes<int32_t, 2>{(sum + lanesFrom<2>(sum, sum)).v});
    }
    // There, x was counted from the block's beginning.
    if (i > 0) VEK_UNROLL for (int first = 1; first < 4; ++first)
      VEK_UNROLL for (int power = 3; power >= first; --power) block[power] += block[power - 1] * (double)i;
    VEK_UNROLL for (int power = 0; power < 4; ++power) sums[power] += block[power];
  }
  return end;
}

// The sums over a row. Pixels behind the last whole group join the even ones.
template <int Channels, int group, class T>
void sumRow(const T* row, int32_t width, double (&total)[4]) {
  Sums sums = {};
  const auto add = [&](Lanes<double, 2> p, Lanes<double, 2> x) {
    VEK_UNROLL for (auto& sum : sums) {
      sum += p;
      p = p * x;
    }
  };
  const auto at = [=](int32_t i) { return (double)loadOne(row + (size_t)i * Channels); };
  const int32_t whole = width / group * group;
  int32_t i = 0;
  if constexpr (sizeof(T) == 1)
    if (width >= 16) i = addBytes<Channels>(row, width, sums);  // fewer take no less time by it
  for (Lanes<double, 2> x = {Vector<double>{(double)i, (double)i + 1}}; i < whole; i += 2, x = x + 2.0)
    add({Vector<double>{at(i), at(i + 1)}}, x);
  for (; i < width; ++i) add({Vector<double>{at(i), 0}}, {Vector<double>{(double)i, 0}});
  for (int k = 0; k < 4; ++k) total[k] = sums[k].v[0] + sums[k].v[1];
}

template <class Layout, class T>
VekStatus takeMoments(Layout, Image<const T> src, VekImageSize roi, VekMomentState* state) {
  constexpr int channels = Layout::channels, group = std::is_same_v<T, float> && channels == 4 ? 2 : 4;
  if (Check check = Check().pointers(src.data, state)) return check;
  if (Check check = Check().require(tagOf(state) == momentTag, vekStatusSpecMismatch).strides(src.stride).size(roi)
                        .require(src.stride >= (int64_t)roi.width * channels * (int)sizeof(T), vekStatusStepTooSmall))
    return check;
  State taken = {readSpec<Head>(state), 0, {}};
  taken.head.channels = Layout::colours;
  for (int32_t row = 0; row < roi.height; ++row)
    for (int c = 0; c < Layout::colours; ++c) {
      double s[4];
      sumRow<channels, group>(src.row(row) + c, roi.width, s);
      double* const m = taken.moments[c];
      const double y = row, t = s[0] * y, u = s[1] * y;
      m[0] += s[0], m[1] += s[1], m[2] += s[2], m[3] += s[3];
      m[4] += t, m[8] += t * y, m[12] += t * y * y;
      m[5] += u, m[9] += u * y;
      m[6] += s[2] * y;
    }
  writeSpec(state, taken);
  return vekStatusOk;
}

// --- What is asked of them -------------------------------------------------------------------------------------------

// One channel's moments, by their orders in x and y.
struct Moments {
  double values[16];
  double operator()(int m, int n) const { return values[m + 4 * n]; }
  bool haveSum() const { return std::fabs(values[0]) > 2.220446049250313e-16; }
};

// Hands one channel's moments to `answer`, which writes to `result`.
VekStatus answerFrom(const VekMomentState* state, int32_t mOrd, int32_t nOrd, int32_t channel, const double* result,
                     auto answer) {
  const bool known = mOrd >= 0 && nOrd >= 0 && (int64_t)mOrd + nOrd <= 3;
  if (Check check = Check().pointers(state, result)) return check;
  if (Check check = Check().require(tagOf(state) == momentTag, vekStatusSpecMismatch)
                        .require(known, vekStatusInvalidSize)) return check;
  const auto read = readSpec<State>(state);
  if (channel < 0 || channel >= read.head.channels) return vekStatusUnsupportedChannel;
  Moments moments;
  std::copy_n(read.moments[channel], 16, moments.values);
  return answer(moments);
}

// With the coordinates x0 + x and y0 + y.
double spatial(const Moments& M, int mOrd, int nOrd, double x0, double y0) {
  switch (mOrd + 4 * nOrd) {
    case 1: return x0 * M(0, 0) + M(1, 0);
    case 4: return y0 * M(0, 0) + M(0, 1);
    case 2: return (2 * x0 * M(1, 0) + M(2, 0)) + x0 * x0 * M(0, 0);
    case 5: return (y0 * M(0, 0) + M(0, 1)) * x0 + (y0 * M(1, 0) + M(1, 1));
    case 8: return (2 * y0 * M(0, 1) + M(0, 2)) + y0 * y0 * M(0, 0);
    case 3: return (3 * (x0 * M(1, 0) + M(2, 0)) + x0 * x0 * M(0, 0)) * x0 + M(3, 0);
    case 6: return ((2 * x0 * M(1, 0) + M(2, 0)) + x0 * x0 * M(0, 0)) * y0 +
                   ((2 * x0 * M(1, 1) + M(2, 1)) + x0 * x0 * M(0, 1));
    case 9: return ((x0 * M(0, 0) + M(1, 0)) * y0 + 2 * x0 * M(0, 1)) * y0 +
                   ((x0 * M(0, 2) + M(1, 2)) + 2 * y0 * M(1, 1));
    case 12: return (3 * (y0 * M(0, 1) + M(0, 2)) + y0 * y0 * M(0, 0)) * y0 + M(0, 3);
    default: return M(0, 0);
  }
}

double central(const Moments& M, int mOrd, int nOrd) {
  const double r = 1 / M(0, 0), x = M(1, 0) * r, y = M(0, 1) * r;
  switch (mOrd + 4 * nOrd) {
    case 1: case 4: return 0;
    case 2: return M(2, 0) - x * M(1, 0);
    case 5: return M(1, 1) - x * M(0, 1);
    case 8: return M(0, 2) - y * M(0, 1);
    case 3: return (2 * x * M(1, 0) - 3 * M(2, 0)) * x + M(3, 0);
    case 6: return (x * M(0, 1) - M(1, 1)) * (2 * x) + (M(2, 1) - y * M(2, 0));
    case 9: return (y * M(1, 0) - M(1, 1)) * (2 * y) + (M(1, 2) - x * M(0, 2));
    case 12: return (2 * y * M(0, 1) - 3 * M(0, 2)) * y + M(0, 3);
    default: return M(0, 0);
  }
}

double normalisation(const Moments& M, int mOrd, int nOrd) { return c_math::pow(M(0, 0), -0.5 * (mOrd + nOrd + 2)); }

}  // namespace

}  // namespace vek

using namespace vek;

VEK_EXPORT vekiMomentGetStateSize_64f(VekAccuracyHint, int32_t* size) {
  if (Check check = Check().pointers(size)) return check;
  return report(sizeof(State), size);
}

VEK_EXPORT vekiMomentInit_64f(VekMomentState* state, VekAccuracyHint hint) {
  if (Check check = Check().pointers(state)) return check;
  writeSpec(state, Head{momentTag, hint, -1});
  return vekStatusOk;
}

#define MOMENTS(type, layout) \
  VEK_IN_IMAGE(vekiMoments64f_##type##_##layout##R, const Element##type, layout, takeMoments, (VekMomentState*, state))
#define MOMENTS_OF(type) MOMENTS(type, C1) MOMENTS(type, C3) MOMENTS(type, AC4)
MOMENTS_OF(8u)
MOMENTS_OF(16u)
MOMENTS_OF(32f)

VEK_EXPORT vekiGetSpatialMoment_64f(const VekMomentState* state, int32_t mOrd, int32_t nOrd, int32_t channel,
                                    VekImagePoint roiOffset, double* value) {
  return answerFrom(state, mOrd, nOrd, channel, value, [=](const Moments& moments) {
    *value = spatial(moments, mOrd, nOrd, roiOffset.x, roiOffset.y);
    return vekStatusOk;
  });
}

VEK_EXPORT vekiGetNormalizedSpatialMoment_64f(const VekMomentState* state, int32_t mOrd, int32_t nOrd, int32_t channel,
                                              VekImagePoint roiOffset, double* value) {
  return answerFrom(state, mOrd, nOrd, channel, value, [=](const Moments& moments) {
    *value = spatial(moments, mOrd, nOrd, roiOffset.x, roiOffset.y);
    if (!moments.haveSum()) return vekStatusZeroMoment;  // with the moment itself as the result
    *value *= normalisation(moments, mOrd, nOrd);
    return vekStatusOk;
  });
}

VEK_EXPORT vekiGetCentralMoment_64f(const VekMomentState* state, int32_t mOrd, int32_t nOrd, int32_t channel,
                                    double* value) {
  return answerFrom(state, mOrd, nOrd, channel, value, [=](const Moments& moments) {
    if (!moments.haveSum()) return vekStatusZeroMoment;
    *value = central(moments, mOrd, nOrd);
    return vekStatusOk;
  });
}

VEK_EXPORT vekiGetNormalizedCentralMoment_64f(const VekMomentState* state, int32_t mOrd, int32_t nOrd, int32_t channel,
                                              double* value) {
  return answerFrom(state, mOrd, nOrd, channel, value, [=](const Moments& moments) {
    if (!moments.haveSum()) return vekStatusZeroMoment;
    *value = central(moments, mOrd, nOrd) * normalisation(moments, mOrd, nOrd);
    return vekStatusOk;
  });
}

VEK_EXPORT vekiGetHuMoments_64f(const VekMomentState* state, int32_t channel, double* hu) {
  return answerFrom(state, 0, 0, channel, hu, [=](const Moments& moments) {
    if (!moments.haveSum()) return vekStatusZeroMoment;
    const auto eta = [&](int m, int n) { return central(moments, m, n) * normalisation(moments, m, n); };
    const double n20 = eta(2, 0), n11 = eta(1, 1), n02 = eta(0, 2);
    const double n30 = eta(3, 0), n21 = eta(2, 1), n12 = eta(1, 2), n03 = eta(0, 3);
    const double a = n30 + n12, b = n21 + n03, c = n30 - 3 * n12, d = 3 * n21 - n03;
    hu[0] = n20 + n02;
    hu[1] = n11 * (4 * n11) + (n20 - n02) * (n20 - n02);
    hu[2] = c * c + d * d;
    hu[3] = a * a + b * b;
    hu[4] = c * a * (a * a - 3 * b * b) + d * b * (3 * a * a - b * b);
    hu[5] = (n20 - n02) * (a * a - b * b) + 4 * n11 * a * b;
    hu[6] = d * a * (a * a - 3 * b * b) - c * b * (3 * a * a - b * b);
    return vekStatusOk;
  });
}
