#include <algorithm>
#include <cmath>

#include "frame/c_math.h"
#include "frame/exports.h"
#include "frame/lanes.h"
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

// The sums of p, p * x, p * x * x and p * x * x * x over a row. Even and odd pixels have sums of their own, and those
// behind the last whole group join the even ones.
template <int Channels, int group, class T>
void sumRow(const T* row, int32_t width, double (&sums)[4]) {
  Lanes<double, 2> partial[4] = {}, x = {Vector<double>{0, 1}};
  const auto add = [&](Lanes<double, 2> p) {
    VEK_UNROLL for (auto& sum : partial) {
      sum += p;
      p = p * x;
    }
  };
  const auto at = [=](int32_t i) { return (double)loadOne(row + (size_t)i * Channels); };
  const int32_t whole = width / group * group;
  for (int32_t i = 0; i < whole; i += 2) {
    add({Vector<double>{at(i), at(i + 1)}});
    x = x + 2.0;
  }
  for (int32_t i = whole; i < width; ++i) {
    x = {Vector<double>{(double)i, 0}};
    add({Vector<double>{at(i), 0}});
  }
  for (int k = 0; k < 4; ++k) sums[k] = partial[k].v[0] + partial[k].v[1];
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
