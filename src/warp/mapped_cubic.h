// Cubic samplers for mapped points: between the sixteen pixels around a point, along the rows, then down the column.
#pragma once

#include "frame/float_pairs.h"
#include "warp/cubic.h"

namespace vek {

// The cubic through four pixels, in two forms whose last bits differ. t is how far a point lies behind the second tap,
// on either side of it.
struct LagrangeFactored {
  template <class V>
  VEK_INLINE static void weights(const V& t, V (&w)[4]) {
    constexpr double sixth = 0.16666666666666666, third = 0.3333333333333333;
    // Halfway between the second and third taps, t = 0.5 gives -0.0625, 0.5625, 0.5625 and
    // -0.0625, which add up to 1. The polynomials also hold outside 0 to 1: t = -1 gives the first
    // tap alone and t = 2 the last, up to rounding. MappedTaps relies on this when it moves the
    // taps into the image.
    const V tt = t * t, t6 = t * sixth;
    w[0] = (t6 * -1 + 0.5) * tt - t * third;
    w[1] = (t * 0.5 - 1) * (tt - 1);
    w[2] = (t * 0.5) * (t - tt) + t;
    w[3] = (tt - 1) * t6;
  }
};
struct LagrangePowers {
  template <class V>
  VEK_INLINE static void weights(const V& t, V (&w)[4]) {
    constexpr double sixth = 0.16666666666666666, third = 0.3333333333333333;
    // The same polynomials as in LagrangeFactored, summed by powers of t. Regrouping the terms
    // would change the rounding, so the parentheses are part of the result.
    const V t2 = t * t, t3 = t * t2;
    w[0] = (t3 * -sixth + t2 * 0.5) + t * -third;
    w[1] = (t3 * 0.5 - t2) + (t * -0.5 + 1);
    w[2] = (t3 * -0.5 + t2 * 0.5) + t;
    w[3] = t3 * sixth + t * -sixth;
  }
};
struct CatmullRom {
  template <class V>
  VEK_INLINE static void weights(const V& t, V (&w)[4]) {
    // These weights describe the spline only for t from 0 to 1. At t = 0.25 they are -0.0703125,
    // 0.8671875, 0.2265625 and -0.0234375, but t = -1 gives 2, -3, 3 and -1 instead of the first
    // pixel. Taps moved in from the border therefore don't continue the spline, unlike with the
    // Lagrange forms.
    const V h = t * 0.5, q = t * t, m = t - 1, a = m * h;
    w[0] = m * a * -1;
    w[1] = (q * 3 - t * 5) * h + 1;
    w[2] = h * ((t * 4 - q * 3) + 1);
    w[3] = a * t;
  }
};

// Where `count` points have their taps along one axis: these move into the image as a whole.
template <class Method, class P, int count>
struct MappedTaps {
  // The second to fourth taps follow directly, so one index per point is enough.
  int32_t first[count];
  P weights[count][4];

  VEK_INLINE MappedTaps(const P* p, int32_t last, double lift, int needed = count) {
    constexpr int N = 16 / sizeof(P);
    // Points are handled in whole registers, four floats or two doubles. `needed` is in effect
    // rounded up to a multiple of N, so p must be readable that far and the arrays must have room
    // for it.
    for (int i = 0; i < needed; i += N) {
      const auto at = load<N>(p + i);
      // `last` is the index of the last usable pixel and must be at least 3. With last = 9, a
      // point at 8.25 would start at tap 7, is moved to 6, and gets t = 8.25 - 7 = 1.25. A point
      // at 0.25 starts at 0 with t = -0.75. The lift affects only the choice of taps: with 1e-7 in
      // double, 4.99999995 counts as 5, and its t, taken from the unlifted point, is slightly
      // negative.
      const auto tap = limited(truncateToInt(at + (P)lift) - 1, 0, last - 3);
      store(first + i, tap);
      Lanes<P, N> w[4];
      if constexpr (sizeof(P) == 4) Method::weights(at - toFloat(tap + 1), w);
      else Method::weights(at - toDouble(tap + 1), w);
      // Before this, w[k] holds the weight of tap k for N points; afterwards each point's four
      // weights are adjacent. In double they span two registers, which is why the stores below
      // advance by N values and not by points.
      transpose(w);
      VEK_UNROLL for (int k = 0; k < 4; ++k) store(weights[i] + k * N, w[k]);
    }
  }
};

// The pixel at `from`. Where it is the row's last, nothing behind it is read.
template <class T, int channels, bool isLast>
VEK_INLINE Lanes<float, 4> rowPixel(const uint8_t* from) {
  const T* const p = reinterpret_cast<const T*>(from);
  // With three channels, a load of four also takes one element behind the pixel. For the row's
  // last pixel the load starts one element earlier, and the rotation brings the first channel back
  // to the first lane. The element before it exists because three taps precede this one. The
  // fourth lane then holds a neighbour's value and has no meaning.
  if constexpr (channels == 4 || !isLast) return toFloat(load<4>(p));
  else return rotated(toFloat(load<4>(p - 1)));
}

// isCrosswise: the rows are summed as the first and third, then the second and fourth. One channel always has it so.
template <class T, int channels, class Method, bool isCrosswise = false>
void sampleMappedCubic(const SampledImage& src, const float* x, const float* y, int count, void* dst) {
  constexpr int pixelSize = channels * sizeof(T);
  sampleFours<pixelSize>(count, dst, [&](int i, uint8_t* to) __attribute__((always_inline)) {
    const MappedTaps<Method, float, 4> columns(x + i, src.bounds.x1, src.lift), rows(y + i, src.bounds.y1, src.lift);
    const auto pixel = [&](int k) __attribute__((always_inline)) {
      const uint8_t* const first = src.pixels.row(rows.first[k]) + (ptrdiff_t)columns.first[k] * pixelSize;
      const auto wx = load<4>(columns.weights[k]), wy = load<4>(rows.weights[k]);
      if constexpr (channels == 1) {
        const auto products = [&](int row) __attribute__((always_inline)) {
          return (__m128)(toFloat(load<4>(reinterpret_cast<const T*>(first + row * src.pixels.stride))) * wx).v;
        };
        // Two rounds of pairwise sums turn the sixteen products into one sum per row, in row
        // order. The result is multiplied by wy but not yet added up; that happens for all four
        // points together below.
        const auto high = _mm_hadd_ps(products(0), products(1)), low = _mm_hadd_ps(products(2), products(3));
        return Lanes<float, 4>{(Vector<float>)_mm_hadd_ps(high, low)} * wy;
      } else {
        const auto row = [&](int r) __attribute__((always_inline)) {
          const uint8_t* const p = first + r * src.pixels.stride;
          return inPairs(rowPixel<T, channels, false>(p) * lane<0>(wx),
                         rowPixel<T, channels, false>(p + pixelSize) * lane<1>(wx),
                         rowPixel<T, channels, false>(p + 2 * pixelSize) * lane<2>(wx),
                         rowPixel<T, channels, true>(p + 3 * pixelSize) * lane<3>(wx));
        };
        if constexpr (isCrosswise)
          return (row(0) * lane<0>(wy) + row(2) * lane<2>(wy)) + (row(1) * lane<1>(wy) + row(3) * lane<3>(wy));
        else
          return inPairs(row(0) * lane<0>(wy), row(1) * lane<1>(wy), row(2) * lane<2>(wy), row(3) * lane<3>(wy));
      }
    };
    if constexpr (channels == 1) {
      // Adds the first row to the third and the second to the fourth for two points at once. The
      // last horizontal sum then completes each point, in the crosswise order.
      const auto halves = [&](int k) __attribute__((always_inline)) { return sumHalves(pixel(k).v, pixel(k + 1).v); };
      const auto first = halves(0), second = halves(2);
      storeSingles<T>(to, {(Vector<float>)_mm_hadd_ps(first, second)});
    } else {
      storeRounded<T, channels>(to, {{pixel(0), pixel(1)}, {pixel(2), pixel(3)}});
    }
  });
}

template <int channels, class Method>
void sampleMappedCubic64f(const SampledImage& src, const double* x, const double* y, int count, void* dst) {
  using Taps = MappedTaps<Method, double, pointBlock>;
  // The taps of the whole block are found first, so count may not exceed pointBlock.
  const Taps columns(x, src.bounds.x1, src.lift, count), rows(y, src.bounds.y1, src.lift, count);
  const Image<const uint8_t> pixels = src.pixels;
  double* to = static_cast<double*>(dst);
  for (int i = 0; i < count; ++i, to += channels) {
    const auto taps = pixels.from(columns.first[i], rows.first[i], channels * sizeof(double));
    const double *const wx = columns.weights[i], *const wy = rows.weights[i];
    const auto inRow = [&](int r) __attribute__((always_inline)) {
      const double* const p = reinterpret_cast<const double*>(taps.row(r));
      if constexpr (channels == 1) {
        // Two partial sums stay apart here, taps 0 and 2 in one lane, 1 and 3 in the other.
        // sumPairs joins them later, and the row's weight is applied only then; with several
        // channels it is applied at once.
        return load<2>(p) * load<2>(wx) + load<2>(p + 2) * load<2>(wx + 2);
      } else {
        const auto tap = [&](int k) __attribute__((always_inline)) {
          return loadPixel64f<channels>(p + k * channels) * wx[k];
        };
        return inTurn(tap(0), tap(1), tap(2), tap(3)) * wy[r];
      }
    };
    if constexpr (channels == 1) {
      // Where products are rounded up or down, callers know the first row of this spline as subtracted.
      const auto sign = twoLanes(std::is_same_v<Method, CatmullRom> ? -0.0 : 0.0, 0.0);
      // Flipping the sign of the weight and then of the product changes nothing when rounding to
      // nearest. When rounding upwards, the negated product is rounded up, so the first row's
      // share ends up rounded down. For other methods the sign is 0.0 and both steps do nothing.
      const auto high = (sumPairs(inRow(0), inRow(1)) * (load<2>(wy) ^ sign)) ^ sign;
      const auto sums = high + sumPairs(inRow(2), inRow(3)) * load<2>(wy + 2);
      storeOne(to, sums.v[0] + sums.v[1]);
    } else {
      storePixel64f<channels>(to, inTurn(inRow(0), inRow(1), inRow(2), inRow(3)));
    }
  }
}

// --- 8u in whole numbers: weights have 14 bits ------------------------------------------------------------------

// The weights of the four taps for points in steps of 1/512 from the first to the last.
struct LagrangeWeights {
  // Step j lies j / 512 behind the first tap, so the taps are at 0, 512, 1024 and 1536. The last
  // step needs an entry too, hence the extra one in the array.
  static constexpr int steps = 512, last = 3 * steps;
  int16_t of[last + 1][4];

  constexpr LagrangeWeights() : of() {
    // Rounds to the nearest whole number, halves upwards. Division truncates towards zero, so a
    // negative quotient with a remainder has to go down by one: -4 / 3 gives twice = -5, whole =
    // 0, and then -1.
    const auto rounded = [](int64_t numerator, int64_t denominator) {
      const int64_t twice = 2 * numerator + denominator, whole = twice / (2 * denominator);
      return (int16_t)(twice < 0 && twice % (2 * denominator) != 0 ? whole - 1 : whole);
    };
    for (int64_t j = 0; j <= last; ++j) {
      // The steps' cube contributes 2^27 and the weights' scale is 2^14, which leaves 8192 in the
      // denominator. Halfway, j = 768 gives -50331648 / 49152 = -1024 and 150994944 / 16384 =
      // 9216; with their mirror images they add up to 16384. The last two weights are the first
      // two read from the other end, and the loop over all j fills both.
      of[j][0] = of[last - j][3] = rounded(-(j - steps) * (j - 2 * steps) * (j - last), 6 * 8192);
      of[j][1] = of[last - j][2] = rounded(j * (j - 2 * steps) * (j - last), 2 * 8192);
    }
  }
};
inline constexpr LagrangeWeights lagrangeWeights;

template <int channels>
void sampleMappedLagrange8u(const SampledImage& src, const float* x, const float* y, int count, void* dst) {
  struct Taps {
    int32_t first[4], step[4];

    VEK_INLINE Taps(const float* p, int32_t last) {
      const auto at = load<4>(p);
      const auto tap = limited(truncateToInt(at) - 1, 0, last - 3);
      store(first, tap);
      // Unlike in MappedTaps, the distance is from the first tap. With last = 9, a point at 8.25
      // has its first tap at 6 and the step 2.25 * 512 = 1152. The limits keep the step a valid
      // index of the table, so a point beyond the image takes the weights of its border pixel.
      const auto behind = (at - toFloat(tap)) * (float)LagrangeWeights::steps;
      store(step, limited(roundToInt(behind), 0, LagrangeWeights::last));
    }
  };
  sampleFours<channels>(count, dst, [&](int i, uint8_t* to) __attribute__((always_inline)) {
    const Taps columns(x + i, src.bounds.x1), rows(y + i, src.bounds.y1);
    const ptrdiff_t stride = src.pixels.stride;
    const auto first = [&](int k) { return src.pixels.row(rows.first[k]) + (ptrdiff_t)columns.first[k] * channels; };
    const auto weights = [](int32_t step) { return _mm_loadl_epi64((const __m128i*)lagrangeWeights.of[step]); };
    // Half of the final divisor 2^20, so that the closing shift rounds instead of cutting off.
    const auto half = _mm_set1_epi32(1 << 19);
    if constexpr (channels == 1) {
      // The sums of a point's rows.
      const auto rowSums = [&](int k) __attribute__((always_inline)) {
        const uint8_t* const p = first(k);
        const auto row = [=](int r) __attribute__((always_inline)) { return (__m128i)load<4>(p + r * stride).v; };
        const auto wx = _mm_unpacklo_epi64(weights(columns.step[k]), weights(columns.step[k]));
        const auto high = _mm_madd_epi16(_mm_cvtepu8_epi16(_mm_unpacklo_epi32(row(0), row(1))), wx);
        const auto low = _mm_madd_epi16(_mm_cvtepu8_epi16(_mm_unpacklo_epi32(row(2), row(3))), wx);
        // Row sums carry 14 fractional bits; dropping 8 leaves 6, so that they fit the 16-bit
        // factors of the next step. The column weights add 14, which makes the 20 removed at the
        // end. A flat area of 200 gives 3276800, then 12800, then 209715200, and after rounding
        // 200 again.
        return _mm_srai_epi32(_mm_hadd_epi32(high, low), 8);
      };
      // Handles two points: each has its four row sums next to its four column weights, and the
      // result is two partial sums per point, joined by the horizontal addition below.
      const auto two = [&](int k) __attribute__((always_inline)) {
        return _mm_madd_epi16(_mm_packs_epi32(rowSums(k), rowSums(k + 1)),
                              _mm_unpacklo_epi64(weights(rows.step[k]), weights(rows.step[k + 1])));
      };
      const auto high = two(0), low = two(2);
      const auto sums = _mm_srai_epi32(_mm_add_epi32(_mm_hadd_epi32(high, low), half), 20);
      store(to, narrow<uint8_t>(narrow<int16_t>(Lanes<int32_t, 4>{(Vector<int32_t>)sums})));
    } else {
      const auto pixel = [&](int k) __attribute__((always_inline)) {
        const uint8_t* const p = first(k);
        const auto wx = weights(columns.step[k]), wy = weights(rows.step[k]);
        // Repeats the weights of the first two taps, and of the last two, as pairs in every 32-bit
        // lane. The multiply-add can then weight two neighbouring pixels per channel at once.
        const auto left = _mm_shuffle_epi32(wx, 0), right = _mm_shuffle_epi32(wx, 0x55);
        const auto row = [&](int r) __attribute__((always_inline)) {
          // Each channel of the first two pixels side by side, then of the last two.
          const auto pairs =
              channels == 4 ? _mm_shuffle_epi8(readRegister(p + r * stride),
                                               _mm_setr_epi8(0, 4, 1, 5, 2, 6, 3, 7, 8, 12, 9, 13, 10, 14, 11, 15))
                            : _mm_shuffle_epi8(readPixel<12>(p + r * stride),
                                               _mm_setr_epi8(0, 3, 1, 4, 2, 5, -1, -1, 6, 9, 7, 10, 8, 11, -1, -1));
          // The lower half of the bytes holds taps 0 and 1, the upper half taps 2 and 3. Each lane
          // becomes one channel's sum over the row; with three channels the fourth lane is zero.
          return _mm_add_epi32(_mm_madd_epi16(_mm_cvtepu8_epi16(pairs), left),
                               _mm_madd_epi16(_mm_unpackhi_epi8(pairs, _mm_setzero_si128()), right));
        };
        const auto two = [&](int r) __attribute__((always_inline)) {
          // Packs two rows into one register: the low word of each lane gets bits 8 to 23 of the
          // first row's sum, the high word the same bits of the second's. This equals the shift by
          // 8 used for one channel. The logical shift does no harm to negative sums, as only 16
          // bits are kept.
          return _mm_blend_epi16(_mm_srli_epi32(row(r), 8), _mm_slli_epi32(row(r + 1), 8), 0xAA);
        };
        const auto sums = _mm_add_epi32(_mm_madd_epi16(two(0), _mm_shuffle_epi32(wy, 0)),
                                        _mm_madd_epi16(two(2), _mm_shuffle_epi32(wy, 0x55)));
        return Lanes<int32_t, 4>{(Vector<int32_t>)_mm_srai_epi32(_mm_add_epi32(sums, half), 20)};
      };
      const Lanes<int32_t, 16> pixels = {{pixel(0), pixel(1)}, {pixel(2), pixel(3)}};
      storeElements<uint8_t, channels>(to, narrow<uint8_t>(narrow<int16_t>(pixels)));
    }
  });
}

}  // namespace vek
