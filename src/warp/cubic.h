// Between the sixteen pixels around a point, with the weights of the two-parameter cubic family.
#pragma once

#include <algorithm>
#include <cmath>

#include "frame/float_pairs.h"
#include "frame/fp_control.h"
#include "frame/lane_moves.h"
#include "frame/rows.h"
#include "warp/sampler.h"

namespace vek {

// W is the type that sums are formed in. The weight of tap k, the pixel k - 1 behind the one before the point, is a
// polynomial of how far the point lies behind that one.
template <class W>
struct CubicWeights {
  // power[i][k] belongs to t^i and tap k, so that one load of power[i] brings the factors of all
  // four taps.
  W power[4][4];     // the factors of 1, t, t^2 and t^3, for each tap
  bool keepsPixels;  // whether a point on a pixel gets this alone
  bool keepsLevels;  // whether the sum of equal integers is what they are, whatever roundings leave

  // Callers know integers, and floats that are not just scaled, with what rounding leaves of the other pixels.
  CubicWeights(double b, double c, bool isForScaledFloats)
      : keepsPixels(isForScaledFloats && b == 0),
        keepsLevels(std::max(std::abs(b), std::abs(c)) <= 2 && (getMxcsr() & roundingBits) == roundToNearest) {
    const double sixth = 0.16666666666666666 * b, slope = 0.5 * b + c;
    const double outer = -0.16666666666666666 * b - c, inner = (-1.5 * b + 2.0) - c;
    // The first row adds up to 1 and each other row to 0 whatever b and c are, so the weights add
    // up to 1 at any t, but for rounding. With b = 0 and c = 0.5 the rows are {0, 1, 0, 0}, {-0.5,
    // 0, 0.5, 0}, {1, -2.5, 2, -0.5} and {-0.5, 1.5, -1.5, 0.5}.
    const double factors[4][4] = {{sixth, -0.3333333333333333 * b + 1.0, sixth, 0},
                                  {-slope, 0, slope, 0},
                                  {c + slope, ((b - 3.0) + b) + c, -((2.5 * b + c) + c) - -3.0, -c},
                                  {outer, inner, -inner, -outer}};
    // The conversion to W comes last, so float factors are rounded from sums formed in double.
    for (int i = 0; i < 4; ++i)
      for (int k = 0; k < 4; ++k) power[i][k] = (W)factors[i][k];
  }

  // With b = 0 and c = 0.5, t = 0.5 gives -0.0625, 0.5625, 0.5625 and -0.0625.
  VEK_INLINE Lanes<W, 4> at(W t) const {
    constexpr W next[4] = {0, 0, 1, 0};
    // A t of 1 comes from places that are limited to high - 2 and from fractions that round up to
    // it. The shortcut holds for b = 0 alone: with another b, the taps beside the pixel keep b / 6
    // each.
    if (t == 1 && keepsPixels) return load<4>(next);  // rounding of the factors may leave the others a little
    const W t2 = t * t, t3 = t * t2;
    const auto factors = [&](int i) { return load<4>(power[i]); };
    return ((factors(0) + factors(1) * t) + factors(2) * t2) + factors(3) * t3;
  }

  // The four weights of each of four points.
  VEK_INLINE void at(const Lanes<float, 4>& t, float (*weights)[4]) const {
    // The terms are added in the same order as for one point. Inner pixels get their weights here
    // and edge pixels from the other at(), so a change of order belongs in both.
    const auto t2 = t * t, t3 = t * t2;
    const auto tap = [&](int k) {
      return ((t * power[1][k] + power[0][k]) + t2 * power[2][k]) + t3 * power[3][k];
    };
    Lanes<float, 4> taps[4] = {tap(0), tap(1), tap(2), tap(3)};
    // Before this, register k holds tap k of all four points; after it, register k holds the four
    // taps of point k.
    transpose(taps);
    VEK_UNROLL for (int k = 0; k < 4; ++k) store(weights[k], taps[k]);
    // Bit k stands for point k. Its row has been stored already and is replaced by {0, 0, 1, 0},
    // which at(1) returns while keepsPixels is set.
    if (const int onNext = laneBits(t == 1); onNext != 0 && keepsPixels) [[unlikely]]
      for (int k = 0; k < 4; ++k)
        if (onNext >> k & 1) store(weights[k], at(1));
  }
};

// The orders in which four products are summed.
template <class V>
VEK_INLINE V inPairs(const V& a, const V& b, const V& c, const V& d) { return (a + b) + (c + d); }
// The order shows in the last bits: the floats 16777216, 1, 1, 1 make 16777216 in turn but
// 16777218 in pairs, when rounding to nearest.
template <class V>
VEK_INLINE V inTurn(const V& a, const V& b, const V& c, const V& d) { return ((a + b) + c) + d; }

// --- One pixel ------------------------------------------------------------------------------------------------

struct TapWeights {
  // Lane k of x weighs column k of the sixteen taps, and lane k of y weighs row k.
  Lanes<float, 4> x, y;
};

// f(row or column, its weight) for each of the four, in the order of `sum`.
#define VEK_FOUR_TAPS(sum, weights, f) \
  sum(f(0) * lane<0>(weights), f(1) * lane<1>(weights), f(2) * lane<2>(weights), f(3) * lane<3>(weights))

// Of one channel: the sums of the columns with their weights, which remain to be summed in pairs. taps(row) gives the
// four pixels of a row.
template <class F>
VEK_INLINE Lanes<float, 4> cubicColumns(const TapWeights& w, F taps) {
  // Adding up the four lanes is left to the caller, who can do it for several points at once.
  return VEK_FOUR_TAPS(inPairs, w.y, taps) * w.x;
}

// Of several channels: tap(column, row) gives a pixel.
template <class F>
VEK_INLINE Lanes<float, 4> cubicColumnsFirst(const TapWeights& w, F tap) {
  // Each column is summed down in turn with the weights of y, then the four columns are added in
  // pairs with those of x.
  const auto column = [&](int k) __attribute__((always_inline)) {
    const auto inRow = [&](int row) __attribute__((always_inline)) { return tap(k, row); };
    return VEK_FOUR_TAPS(inTurn, w.y, inRow);
  };
  return VEK_FOUR_TAPS(inPairs, w.x, column);
}
template <class F>
VEK_INLINE Lanes<float, 4> cubicRowsFirst(const TapWeights& w, F tap) {
  // The mirror of cubicColumnsFirst: along each row in turn, then down in pairs. The two agree but
  // for rounding, so they are not interchangeable where exact bits count.
  const auto row = [&](int k) __attribute__((always_inline)) {
    const auto inColumn = [&](int column) __attribute__((always_inline)) { return tap(column, k); };
    return VEK_FOUR_TAPS(inTurn, w.x, inColumn);
  };
  return VEK_FOUR_TAPS(inPairs, w.y, row);
}

// Of three channels: the same as cubicColumnsFirst, with a row of taps in three registers.
template <class F>
VEK_INLINE Lanes<float, 4> cubicPacked(const TapWeights& w, F part) {
  // Three registers hold the twelve values of four neighbouring pixels, and part(k, row) gives the
  // k-th. Weights of y are the same along a row, so the sums down need no regard for where a pixel
  // begins.
  const auto down = [&](int k) __attribute__((always_inline)) {
    const auto inRow = [&](int row) __attribute__((always_inline)) { return part(k, row); };
    return (__m128i)(VEK_FOUR_TAPS(inTurn, w.y, inRow)).v;
  };
  const auto a = down(0), b = down(1), c = down(2);
  const auto pixel = [&](int k) __attribute__((always_inline)) {
    // Pixel k begins at value 3 * k: pixel 1 is the last value of a and the first two of b, pixel
    // 2 the last two of b and the first of c. The fourth lane holds a value of the next pixel, or
    // zero for the last, and is no part of the result.
    const auto bits = k == 0   ? a
                      : k == 1 ? _mm_alignr_epi8(b, a, 12)
                      : k == 2 ? _mm_alignr_epi8(c, b, 8)
                               : _mm_srli_si128(c, 4);
    return Lanes<float, 4>{(Vector<float>)bits};
  };
  return VEK_FOUR_TAPS(inPairs, w.x, pixel);
}
#undef VEK_FOUR_TAPS

// --- Samplers -------------------------------------------------------------------------------------------------

// Where a block of points lies along one axis: the pixels before them, and the weights of their taps. These come
// before all pixels, as in linear.h.
template <class W>
struct CubicPlaces {
  int32_t index[pointBlock];
  W weights[pointBlock][4];

  // Points are taken by fours, so p is read and index written up to the next multiple of four: a
  // count of 5 touches 8 entries. Both need that room.
  VEK_INLINE CubicPlaces(const CubicWeights<W>& w, const double* p, int count, int32_t low, int32_t high) {
    for (int i = 0; i < count; i += 4) {
      const auto at = load<4>(p + i);
      // Taps run from one before the index to two behind it, so these limits keep them within low
      // and high. With bounds 0 and 9, a point at 8 gets index 7 and a fraction of 1, and its taps
      // are 6 to 9.
      const auto before = limited(truncateToInt(at), low + 1, high - 2);
      store(index + i, before);
      // The difference is formed in double and only then made float, so a large coordinate does
      // not cost the fraction its digits.
      if constexpr (sizeof(W) == 4) w.at(toFloat(at - toDouble(before)), weights + i);
    }
    if constexpr (sizeof(W) == 8)
      for (int i = 0; i < count; ++i) store(weights[i], w.at(p[i] - index[i]));
  }
};

template <class T, int channels>
void sampleCubicInner(const SampledImage& src, const double* x, const double* y, int count, void* dst) {
  constexpr int pixelSize = channels * sizeof(T);
  const Bounds b = src.bounds;
  // src.weights has no type of its own: it must point to CubicWeights<float> here, and to
  // CubicWeights<double> for the 64f samplers.
  const auto& weights = *static_cast<const CubicWeights<float>*>(src.weights);
  const CubicPlaces<float> columns(weights, x, count, b.x0, b.x1), rows(weights, y, count, b.y0, b.y1);
  const Image<const uint8_t> pixels = src.pixels;
  sampleFours<pixelSize>(count, dst, [&](int i, uint8_t* to) __attribute__((always_inline)) {
    const auto pixel = [&](int k) __attribute__((always_inline)) {
      // The index is that of the second tap, so the first lies one column and one row before it.
      const ptrdiff_t column = columns.index[i + k] - 1;
      const uint8_t* const first = pixels.row(rows.index[i + k] - 1) + column * pixelSize;
      const auto part = [&](int e, int r) __attribute__((always_inline)) {
        // Part e is the e-th group of four values in row r. With one channel, group 0 is all four
        // taps; with three, groups 0 to 2 are exactly the twelve values, and nothing behind them
        // is read.
        return toFloat(load<4>(reinterpret_cast<const T*>(first + r * pixels.stride) + 4 * e));
      };
      const TapWeights taps = {load<4>(columns.weights[i + k]), load<4>(rows.weights[i + k])};
      const auto wholeRow = [&](int r) __attribute__((always_inline)) { return part(0, r); };
      // With four channels a group of four values is one pixel, so part(e, r) is already the tap
      // in column e, as cubicRowsFirst asks.
      if constexpr (channels == 1) return cubicColumns(taps, wholeRow);
      else if constexpr (channels == 3) return cubicPacked(taps, part);
      else return cubicRowsFirst(taps, part);
    };
    // Each pixel(k) still has four column sums to be added. Two rounds of pairs do so for four
    // points together, and each lane ends up with one finished pixel.
    if constexpr (channels == 1) {
      const auto pairs = [&](int k) __attribute__((always_inline)) {
        return sumPairs((__m128)pixel(k).v, (__m128)pixel(k + 1).v);
      };
      const auto first = pairs(0), second = pairs(2);
      storeSingles<T>(to, {(Vector<float>)sumPairs(first, second)});
    } else {
      storeRounded<T, channels>(to, {{pixel(0), pixel(1)}, {pixel(2), pixel(3)}});
    }
  });
}

// Where a point lies that has taps beyond the bounds.
template <bool hasBorder>
struct CubicEdge {
  int32_t columns[4], rows[4];  // limited to the bounds
  bool isBeyond[2][4];          // whether they were
  double fx, fy;

  CubicEdge(double x, double y, const Bounds& b, bool takesFloor) {
    // Seven less than the greatest int32_t, so that adding the offsets of the taps, from -1 to 2,
    // cannot overflow for points far away.
    constexpr double farthest = 2147483640;
    const auto at = limited(twoLanes(x, y), -farthest, farthest);
    const auto floor = toWhole<_MM_FROUND_TO_NEG_INF>(at);
    // Both ways agree except on whole numbers. Rounding at - 0.5 to the nearest even leaves 4 at
    // index 4 with fraction 0, but puts 5 at index 4 with fraction 1, since 4.5 goes to 4.
    const auto before = truncateToInt(takesFloor ? floor : toWhole<_MM_FROUND_TO_NEAREST_INT>(at - 0.5));
    const auto fraction = at - toDouble(before);
    fx = fraction.v[0];
    fy = fraction.v[1];
    for (int k = 0; k < 4; ++k) {
      const int32_t column = before.v[0] + k - 1, row = before.v[1] + k - 1;
      // Limiting repeats the outermost pixels. With x0 = 0, a point at -3.5 has columns -5 to -2,
      // which all become 0.
      columns[k] = std::clamp(column, b.x0, b.x1);
      rows[k] = std::clamp(row, b.y0, b.y1);
      // What limiting has moved lay outside. Without a border the flags stay false and the
      // repeated pixel counts.
      isBeyond[0][k] = hasBorder && columns[k] != column;
      isBeyond[1][k] = hasBorder && rows[k] != row;
    }
  }
};

template <class T, int channels, bool hasBorder>
void sampleCubicEdge(const SampledImage& src, const double* x, const double* y, int count, void* dst) {
  constexpr int pixelSize = channels * sizeof(T);
  const auto& weights = *static_cast<const CubicWeights<float>*>(src.weights);
  uint8_t* to = static_cast<uint8_t*>(dst);
  for (int i = 0; i < count; ++i, to += pixelSize) {
    const CubicEdge<hasBorder> edge(x[i], y[i], src.bounds, hasBorder);
    const auto pixel = [&](int column, int row) -> const void* {
      // A tap is the border as soon as its column or its row is outside; the limited position is
      // then not used.
      if (hasBorder && (edge.isBeyond[0][column] || edge.isBeyond[1][row])) return src.border;
      return src.pixels.row(edge.rows[row]) + (ptrdiff_t)edge.columns[column] * pixelSize;
    };
    // Beside the source all columns of taps are the same, and beyond a corner all taps.
    constexpr bool mayBeOne = !hasBorder && std::is_integral_v<T>;
    // Limited columns do not decrease, so if the first equals the last, all four are equal. This
    // also happens in a source one pixel wide.
    const bool isOneColumn = mayBeOne && edge.columns[0] == edge.columns[3];
    // All sixteen taps are one pixel here. Copying it equals the weighted sum only while
    // keepsLevels holds; otherwise the sum is formed in full.
    if (isOneColumn && edge.rows[0] == edge.rows[3] && weights.keepsLevels) {
      std::memcpy(to, pixel(0, 0), pixelSize);
      continue;
    }
    const TapWeights taps = {weights.at((float)edge.fx), weights.at((float)edge.fy)};
    const auto tap = [&](int column, int row) __attribute__((always_inline)) {
      return loadPixel<T, channels>(pixel(column, row));
    };
    if constexpr (channels == 1) {
      // Limiting has left the four columns side by side, so one load can fetch a row. With a
      // border, taps may come from src.border and are gathered singly.
      const bool isTogether = !hasBorder && edge.columns[3] - edge.columns[0] == 3;
      const auto sums = cubicColumns(taps, [&](int row) {
        if (isTogether) return toFloat(load<4>(static_cast<const T*>(pixel(0, row))));
        const auto bits = [&](int column) { return readPixel<pixelSize>(pixel(column, row)); };
        const auto first = bits(0);
        const auto four = isOneColumn ? firstLanes(first, first, first, first)
                                      : firstLanes(first, bits(1), bits(2), bits(3));
        // Float has to be asked for first, as std::is_signed_v is true for it, too. For signed
        // 16-bit pixels the two shifts spread the sign: 0xFFFE becomes 0xFFFE0000 and then -2.
        if constexpr (sizeof(T) == 4) return Lanes<float, 4>{(Vector<float>)four};
        else if constexpr (std::is_signed_v<T>) return toFloat((Lanes<int32_t, 4>{(Vector<int32_t>)four} << 16) >> 16);
        else return toFloat(Lanes<int32_t, 4>{(Vector<int32_t>)four});
      });
      // There is only one point, so it is paired with itself and the first lane is stored.
      const auto pairs = sumPairs((__m128)sums.v, (__m128)sums.v);
      storePixel<T, 1>(to, {(Vector<float>)sumPairs(pairs, pairs)});
    } else if constexpr (channels == 4 && std::is_same_v<T, float>) {
      storePixel<T, channels>(to, cubicRowsFirst(taps, tap));  // the order of inner pixels
    } else {
      const auto make = [&](auto tap) __attribute__((always_inline)) {
        storePixel<T, channels>(to, cubicColumnsFirst(taps, tap));
      };
      if (isOneColumn) {
        // Four loads serve all sixteen taps; the column that make() asks for makes no difference.
        const Lanes<float, 4> four[] = {tap(0, 0), tap(0, 1), tap(0, 2), tap(0, 3)};
        make([&](int, int row) __attribute__((always_inline)) { return four[row]; });
      } else {
        make(tap);
      }
    }
  }
}

// 64f has orders of its own, down a column and then along the row.
template <int channels, class V>
VEK_INLINE V sumDown64f(const V& a, const V& b, const V& c, const V& d) {
  // The inner, edge and grid samplers of 64f share these orders, so that a point gets the same sum
  // whichever of them takes it.
  return channels == 1 ? inPairs(a, b, c, d) : inTurn(a, b, c, d);
}
template <int channels, class V>
VEK_INLINE V sumAlong64f(const V& a, const V& b, const V& c, const V& d) {
  // Up to three channels take (a + c) + (b + d), which is what two-lane registers give: lanes {a,
  // b} + {c, d}, then the lanes added.
  return channels == 4 ? inPairs(a, b, c, d) : inPairs(a, c, b, d);
}

// tap(column, row) gives a pixel, and of one channel the next in the row, too.
template <int channels, class F>
VEK_INLINE void cubicPixel64f(const double* wx, const double* wy, F tap, double* to) {
  // With one channel, column(k) carries columns k and k + 1 in its two lanes, so columns 0 and 2
  // cover all four.
  const auto column = [&](int k) __attribute__((always_inline)) {
    return sumDown64f<channels>(tap(k, 0) * wy[0], tap(k, 1) * wy[1], tap(k, 2) * wy[2], tap(k, 3) * wy[3]);
  };
  if constexpr (channels == 1) {
    const auto halves = column(0) * load<2>(wx) + column(2) * load<2>(wx + 2);
    storeOne(to, halves.v[0] + halves.v[1]);
  } else {
    storePixel64f<channels>(
        to, sumAlong64f<channels>(column(0) * wx[0], column(1) * wx[1], column(2) * wx[2], column(3) * wx[3]));
  }
}

template <int channels>
void sampleCubicInner64f(const SampledImage& src, const double* x, const double* y, int count, void* dst) {
  const Bounds b = src.bounds;
  const auto& weights = *static_cast<const CubicWeights<double>*>(src.weights);
  const CubicPlaces<double> columns(weights, x, count, b.x0, b.x1), rows(weights, y, count, b.y0, b.y1);
  const Image<const uint8_t> pixels = src.pixels;
  double* to = static_cast<double*>(dst);
  for (int i = 0; i < count; ++i, to += channels) {
    // The view begins at the first tap, so rows and columns from 0 to 3 can be asked of it
    // directly.
    const auto taps = pixels.from(columns.index[i] - 1, rows.index[i] - 1, channels * sizeof(double));
    cubicPixel64f<channels>(columns.weights[i], rows.weights[i], [&](int c, int r) __attribute__((always_inline)) {
      const double* const p = reinterpret_cast<const double*>(taps.row(r)) + c * channels;
      if constexpr (channels == 1) return load<2>(p);
      else return loadPixel64f<channels>(p);
    }, to);
  }
}

// Each row of the grid lies between four of the source, which are brought together first.
template <int channels>
void sampleCubicGrid64f(const SampledImage& src, const double* x, int columns, const double* y, int rows,
                        Image<uint8_t> dst) {
  const Bounds b = src.bounds;
  const auto& weights = *static_cast<const CubicWeights<double>*>(src.weights);
  // Must place points as CubicPlaces does. The conversion needs a coordinate that fits an int32_t.
  const auto before = [](double at, int32_t low, int32_t high) { return std::clamp((int32_t)at, low + 1, high - 2); };
  int32_t column[pointBlock];
  double wx[pointBlock][4];
  for (int i = 0; i < columns; ++i) {
    column[i] = before(x[i], b.x0, b.x1);
    store(wx[i], weights.at(x[i] - column[i]));
  }
  // Looks at the two ends alone, so x has to run in one direction, either way, and columns must be
  // at least 1.
  const int32_t first = std::min(column[0], column[columns - 1]), last = std::max(column[0], column[columns - 1]);
  for (int r = 0; r < rows; ++r) {
    const int32_t row = before(y[r], b.y0, b.y1);
    // Holds source columns first - 1 to last + 2, so last - first may be at most pointBlock.
    // Columns 3 to 10 need pixels 2 to 12, which are 10 - 3 + 4 = 11.
    double wy[4], between[(pointBlock + 4) * channels];
    store(wy, weights.at(y[r] - row));
    const auto sourceRow = [&](int k) {
      return RowSource<double>{reinterpret_cast<const double*>(src.pixels.row(row + k - 1)) +
                               (ptrdiff_t)(first - 1) * channels};
    };
    // Weights of y are the same for each value in the row, so channels need no telling apart and
    // the row is summed as plain doubles.
    mapRow<C1, 4>([=](const auto& p, const auto& q, const auto& s, const auto& t) __attribute__((always_inline)) {
      return sumDown64f<channels>(p * wy[0], q * wy[1], s * wy[2], t * wy[3]);
    }, between, (size_t)((last - first + 4) * channels), sourceRow(0), sourceRow(1), sourceRow(2), sourceRow(3));
    double* to = reinterpret_cast<double*>(dst.row(r));
    int i = 0;
    if constexpr (channels == 1) {
      const auto halves = [&](int i) {
        // between[0] is source column first - 1, which makes column[i] - first the place of tap 0.
        const double* const taps = between + (column[i] - first);
        return (load<2>(taps) * load<2>(wx[i]) + load<2>(taps + 2) * load<2>(wx[i] + 2)).v;
      };
      for (; i + 2 <= columns; i += 2, to += 2)
        store(to, Lanes<double, 2>{(Vector<double>)_mm_hadd_pd(halves(i), halves(i + 1))});
    }
    // Finishes an odd last pixel of one channel, as i and to go on from the loop above, and takes
    // all pixels of more channels.
    for (; i < columns; ++i, to += channels) {
      const double* const taps = between + (column[i] - first) * channels;
      for (int c = 0; c < channels; ++c) {
        const auto tap = [&](int k) { return taps[k * channels + c] * wx[i][k]; };
        storeOne(to + c, sumAlong64f<channels>(tap(0), tap(1), tap(2), tap(3)));
      }
    }
  }
}

template <int channels, bool hasBorder>
void sampleCubicEdge64f(const SampledImage& src, const double* x, const double* y, int count, void* dst) {
  const auto& weights = *static_cast<const CubicWeights<double>*>(src.weights);
  double* to = static_cast<double*>(dst);
  for (int i = 0; i < count; ++i, to += channels) {
    // Unlike sampleCubicEdge, this does not take the floor with a border either, so a point on an
    // odd column keeps fraction 1.
    const CubicEdge<hasBorder> edge(x[i], y[i], src.bounds, false);
    const auto pixel = [&](int c, int r) {
      const bool isBorder = hasBorder && (edge.isBeyond[0][c] || edge.isBeyond[1][r]);
      const void* const at =
          isBorder ? src.border : src.pixels.from(edge.columns[c], edge.rows[r], channels * sizeof(double)).data;
      return static_cast<const double*>(at);
    };
    double wx[4], wy[4];
    store(wx, weights.at(edge.fx));
    store(wy, weights.at(edge.fy));
    cubicPixel64f<channels>(wx, wy, [&](int c, int r) {
      // Limited neighbours may be the same pixel, or one may be the border, so the pair is read
      // one by one. Only c = 0 and c = 2 are asked for, which keeps c + 1 within the four.
      if constexpr (channels == 1) return twoLanes(load<1>(pixel(c, r)).v[0], load<1>(pixel(c + 1, r)).v[0]);
      else return loadPixel64f<channels>(pixel(c, r));
    }, to);
  }
}

template <class T, int channels>
constexpr Sampler cubicSampler() {
  // The first function requires all taps within the bounds; the next two limit them, without and
  // with a border. Only 64f has a function for whole grids.
  if constexpr (sizeof(T) == 8)
    return {sampleCubicInner64f<channels>, sampleCubicEdge64f<channels, false>, sampleCubicEdge64f<channels, true>,
            Steps::pairs, Steps::ones, 0, sampleCubicGrid64f<channels>};
  else
    return {sampleCubicInner<T, channels>, sampleCubicEdge<T, channels, false>, sampleCubicEdge<T, channels, true>,
            Steps::pairs, Steps::ones, 0};
}

}  // namespace vek
