// The horizontal half of super-sampling: a row of pixels becomes the row of the sums that destination pixels cover.
#pragma once

#include "frame/lane_moves.h"
#include "resize/coverage.h"
#include "sampling/float_rows.h"

namespace vek {

// The periods of a ratio are summed by constants where it has some, in orders of their own. The last bit of a sum shows
// when the average lies between two integers.
inline constexpr float third = 0x1.555554p-2f, twoThirds = 0x1.555554p-1f;  // just below 1/3 and 2/3

// Where the lanes of a register are periods or channels that differ in their order: those in `second` take b. A single
// value is the lane `lane`.
template <int second>
VEK_INLINE Lanes<float, 4> choose(int, const Lanes<float, 4>& a, const Lanes<float, 4>& b) {
  return {_mm_blend_ps(a.v, b.v, second)};
}
template <int second>
VEK_INLINE float choose(int lane, float a, float b) { return second >> lane & 1 ? b : a; }

// What a whole period of Src pixels gives: d[0] to d[Dst - 1] from a[0] to a[Src - 1]. Rows of one channel take several
// periods at a time, and those that are left alone.
template <int Src, int Dst, int Channels, bool alone, class V>
VEK_INLINE void sumPeriod(const V* a, V* d, int lane) {
  constexpr bool C1 = Channels == 1, C3 = Channels == 3, C4 = Channels == 4;
  constexpr int ratio = Src * 100 + Dst;
  if constexpr (ratio == 201) {
    d[0] = a[0] + a[1];
  } else if constexpr (ratio == 301) {
    d[0] = (a[0] + a[1]) + a[2];
  } else if constexpr (ratio == 401) {
    d[0] = alone ? ((a[0] + a[1]) + a[2]) + a[3] : (a[0] + a[1]) + (a[2] + a[3]);
  } else if constexpr (ratio == 801) {
    d[0] = alone ? ((a[0] + a[1]) + (a[2] + a[3])) + ((a[4] + a[5]) + (a[6] + a[7]))
                 : choose<12>(lane, ((a[0] + a[4]) + (a[2] + a[6])) + ((a[1] + a[5]) + (a[3] + a[7])),
                              ((a[0] + a[2]) + (a[4] + a[6])) + ((a[1] + a[3]) + (a[5] + a[7])));
  } else if constexpr (ratio == 302) {
    const V half = a[1] * 0.5f;
    d[0] = a[0] + half;
    d[1] = half + a[2];
  } else if constexpr (ratio == 502) {
    const V half = a[2] * 0.5f;
    d[0] = (a[0] + a[1]) + half;
    d[1] = (a[3] + a[4]) + half;
    if constexpr (C3) d[1] = choose<14>(lane, d[1], (half + a[3]) + a[4]);
  } else if constexpr (ratio == 702) {
    const V half = a[3] * 0.5f;
    d[0] = C1 && !alone ? (a[0] + a[1]) + (a[2] + half) : ((a[0] + a[1]) + a[2]) + half;
    d[1] = C4 ? ((a[4] + a[5]) + a[6]) + half
           : alone ? ((a[5] + a[6]) + a[4]) + half : (a[4] + a[5]) + (a[6] + half);
  } else if constexpr (ratio == 403) {
    d[0] = a[0] + a[1] * third;
    d[1] = alone ? (a[1] + a[2]) * twoThirds : a[1] * twoThirds + a[2] * twoThirds;
    d[2] = a[2] * third + a[3];
  } else if constexpr (ratio == 504) {
    d[0] = a[0] + a[1] * 0.25f;
    d[1] = a[1] * 0.75f + a[2] * 0.5f;
    d[2] = a[2] * 0.5f + a[3] * 0.75f;
    d[3] = a[3] * 0.25f + a[4];
  } else if constexpr (ratio == 605) {
    const V p = a[1] * 0.2f, q = a[2] * 0.4f, r = a[3] * 0.4f, s = a[4] * 0.2f;
    d[0] = a[0] + p;
    d[1] = (C4 ? a[1] - p : a[1] * 0.8f) + q;
    d[2] = C4 ? (a[2] - q) + (a[3] - r) : alone ? (a[2] + a[3]) * 0.6f : a[2] * 0.6f + a[3] * 0.6f;
    d[3] = r + (C4 ? a[4] - s : a[4] * 0.8f);
    d[4] = s + a[5];
  } else if constexpr (ratio == 908) {
    d[0] = a[0] + a[1] * 0.125f;
    d[1] = a[1] * 0.875f + a[2] * 0.25f;
    d[2] = a[2] * 0.75f + a[3] * 0.375f;
    d[3] = (C4 ? a[3] - a[3] * 0.375f : a[3] * 0.625f) + a[4] * 0.5f;
    d[4] = a[4] * 0.5f + (C4 ? a[5] - a[5] * 0.375f : a[5] * 0.625f);
    d[5] = a[5] * 0.375f + a[6] * 0.75f;
    d[6] = a[6] * 0.25f + a[7] * 0.875f;
    d[7] = a[7] * 0.125f + a[8];
  } else if constexpr (ratio == 503) {
    const V p = a[1] * third, q = a[3] * third;
    d[0] = (C4 ? a[1] - p : a[1] * twoThirds) + a[0];
    d[1] = C4 ? (p + q) + a[2] : alone ? (a[1] + a[3]) * third + a[2] : (a[2] + p) + q;
    d[2] = (C4 ? a[3] - q : a[3] * twoThirds) + a[4];
  } else if constexpr (ratio == 703) {
    const V p = a[2] * third, q = a[4] * third;
    d[0] = (a[0] + a[1]) + p;
    d[1] = C4 ? ((a[2] - p) + a[3]) + (a[4] - q)
           : alone ? (a[2] + a[4]) * twoThirds + a[3] : (a[2] * twoThirds + a[3]) + a[4] * twoThirds;
    d[2] = C4 || alone ? (a[5] + a[6]) + q : (q + a[5]) + a[6];
  } else if constexpr (ratio == 904) {
    const V p = a[2] * 0.25f, half = a[4] * 0.5f, q = a[6] * 0.25f;
    d[0] = (a[0] + a[1]) + p;
    d[1] = (a[2] * 0.75f + a[3]) + half;
    d[2] = C4 || alone ? (a[6] * 0.75f + a[5]) + half : (half + a[5]) + a[6] * 0.75f;
    d[3] = C4 || alone ? (a[7] + a[8]) + q : (q + a[7]) + a[8];
  } else if constexpr (ratio == 1007) {
    constexpr float s1 = 1 / 7.0f, s2 = 2 / 7.0f, s3 = 3 / 7.0f, s4 = 4 / 7.0f, s5 = 5 / 7.0f, s6 = 6 / 7.0f;
    d[0] = a[0] + a[1] * s3;
    d[1] = (C4 ? a[1] - a[1] * s3 : a[1] * s4) + a[2] * s6;
    d[2] = C4 ? ((a[2] - a[2] * s6) + a[3]) + a[4] * s2 : (a[2] * s1 + a[4] * s2) + a[3];
    d[3] = C4 ? (a[4] - a[4] * s2) + (a[5] - a[5] * s2) : a[4] * s5 + a[5] * s5;
    d[4] = C4 ? (a[5] * s2 + a[6]) + (a[7] - a[7] * s6) : (a[5] * s2 + a[7] * s1) + a[6];
    d[5] = a[7] * s6 + (C4 ? a[8] - a[8] * s3 : a[8] * s4);
    d[6] = a[8] * s3 + a[9];
  } else {
    static_assert(ratio == 803);
    const V p = a[2] * twoThirds, q = a[5] * twoThirds;
    d[0] = (a[0] + a[1]) + p;
    if constexpr (C4) {
      d[1] = ((a[3] + a[4]) + (a[2] - p)) + (a[5] - q);
      d[2] = (a[6] + a[7]) + q;
    } else if constexpr (alone) {
      d[1] = (a[3] + a[4]) + (a[2] + a[5]) * third;
      d[2] = (a[6] + a[7]) + q;
    } else {  // the periods of a pair differ
      const V r = a[2] * third, s = a[5] * third;
      d[1] = choose<10>(lane, (a[3] + a[4]) + (r + s), (r + a[3]) + (a[4] + s));
      d[2] = choose<10>(lane, (a[6] + a[7]) + q, (q + a[6]) + a[7]);
    }
  }
}

// How many periods are taken at a time, where those that are left have sums of their own.
constexpr int periodsAtOnce(int src, int dst, int channels) {
  const int ratio = src * 100 + dst;
  if (channels > 1) return ratio == 401 ? 2 : 1;
  if (ratio == 403 || ratio == 401) return 4;
  return ratio == 605 || ratio == 503 || ratio == 703 || ratio == 904 || ratio == 702 || ratio == 803 || ratio == 801
             ? 2 : 1;
}

// The sums of `count` whole periods; they may take the place of the pixels.
template <int Src, int Dst, int Channels>
void sumPeriods(const float* pixels, size_t count, float* sums) {
  constexpr int atOnce = periodsAtOnce(Src, Dst, Channels);
  const size_t together = count / atOnce * atOnce;
  size_t i = 0;
  if constexpr (Channels > 1) {
    const auto period = [&]<bool alone>() {
      Lanes<float, 4> a[Src], d[Dst];
      VEK_UNROLL for (int k = 0; k < Src; ++k) a[k] = load<4>(pixels + (i * Src + k) * Channels);
      sumPeriod<Src, Dst, Channels, alone>(a, d, 0);
      VEK_UNROLL for (int k = 0; k < Dst; ++k) storeExactly<Channels>(sums + (i * Dst + k) * Channels, d[k]);
    };
    for (; i < together; ++i) period.template operator()<false>();
    if constexpr (atOnce > 1)
      for (; i < count; ++i) period.template operator()<true>();
  } else {
    // A period in each lane. A register that crosses into the next period is written before that one.
    for (; i + 4 <= together; i += 4) {
      constexpr int read = (Src + 3) / 4 * 4, written = (Dst + 3) / 4 * 4;
      Lanes<float, 4> a[read], d[written] = {};
      VEK_UNROLL for (int k = 0; k < read; k += 4) {
        VEK_UNROLL for (int p = 0; p < 4; ++p) a[k + p] = load<4>(pixels + (i + p) * Src + k);
        transpose(a + k);
      }
      sumPeriod<Src, Dst, 1, false>(a, d, 0);
      if constexpr (Dst == 1) {
        store(sums + i, d[0]);
      } else {
        VEK_UNROLL for (int k = 0; k < written; k += 4) transpose(d + k);
        VEK_UNROLL for (int p = 0; p < 4; ++p)
          VEK_UNROLL for (int k = 0; k < written; k += 4) store(sums + (i + p) * Dst + k, d[k + p]);
      }
    }
    const auto period = [&]<bool alone>(int lane) {
      float a[Src], d[Dst];
      std::copy_n(pixels + i * Src, Src, a);
      sumPeriod<Src, Dst, 1, alone>(a, d, lane);
      std::copy_n(d, Dst, sums + i * Dst);
    };
    // Of eight to one, two that are left have the order of the last two of four.
    if constexpr (atOnce < 4)
      for (int lane = Src == 8 && Dst == 1 ? 2 : 0; i < together; ++i) period.template operator()<false>(lane++);
    if constexpr (atOnce > 1)
      for (; i < count; ++i) period.template operator()<true>(0);
  }
}

using SumPeriods = void (*)(const float* pixels, size_t count, float* sums);

// Null where the weights of the table rule.
template <int Channels>
SumPeriods periodSums(const Coverage& x) {
  switch (x.srcPeriod * 100 + x.dstPeriod) {
    case 201: return sumPeriods<2, 1, Channels>;
    case 301: return sumPeriods<3, 1, Channels>;
    case 401: return sumPeriods<4, 1, Channels>;
    case 302: return sumPeriods<3, 2, Channels>;
    case 502: return sumPeriods<5, 2, Channels>;
    case 403: return sumPeriods<4, 3, Channels>;
    case 504: return sumPeriods<5, 4, Channels>;
    case 605: return sumPeriods<6, 5, Channels>;
    case 908: return sumPeriods<9, 8, Channels>;
    case 503: return sumPeriods<5, 3, Channels>;
    case 703: return sumPeriods<7, 3, Channels>;
  }
  if constexpr (Channels != 3) {
    switch (x.srcPeriod * 100 + x.dstPeriod) {
      case 702: return sumPeriods<7, 2, Channels>;
      case 904: return sumPeriods<9, 4, Channels>;
      case 1007: return sumPeriods<10, 7, Channels>;
      case 803: return sumPeriods<8, 3, Channels>;
    }
  }
  if constexpr (Channels == 1)
    if (x.srcPeriod == 8 && x.dstPeriod == 1) return sumPeriods<8, 1, 1>;
  return nullptr;
}

}  // namespace vek
