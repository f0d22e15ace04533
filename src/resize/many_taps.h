// Rows of filters that widen with the reduction: any even number of taps.
#pragma once

#include "sampling/float_rows.h"

namespace vek {

// The sum of a column's products, for as many taps as come. Each zone and layout has its own order.
template <Zone zone, int Channels>
class TapSum {
  using V = Lanes<float, 4>;

 public:
  TapSum() {
    // Adding to -0.0f leaves any number as it is, also -0.0f, which a start of +0.0f would turn
    // into +0.0f. The other cases start from the +0.0f that s_ is initialized with.
    if constexpr (Channels == 1 && zone == innerZone) s_[0] = broadcast<4>(-0.0f);  // the first sum stands as it is
  }

  // A multiple of eight taps.
  VEK_INLINE void add(const float* pixels, const float* weights, int taps) {
    // The pointers are copies, so the caller has to move on by the same number of taps before
    // finish() or lanes(). A number that isn't a multiple of eight would read past the taps here.
    if constexpr (Channels == 1) {
      for (; taps > 0; taps -= 8, pixels += 8, weights += 8) {
        const V low = load<4>(pixels) * load<4>(weights), high = load<4>(pixels + 4) * load<4>(weights + 4);
        // The orders differ in rounding only: the inner zone adds both halves to each other first
        // and keeps one running sum, the bands keep two and join them in finish().
        if constexpr (zone == innerZone) {
          s_[0] += low + high;
        } else {
          s_[0] += low;
          s_[1] += high;
        }
      }
    } else {
      for (; taps > 0; taps -= 4, pixels += 4 * Channels, weights += 4) addFour(pixels, weights);
    }
  }

  // The four sums of one channel that are left to add, with the last taps, fewer than eight.
  VEK_INLINE V lanes(const float* pixels, const float* weights, int taps) const {
    // Only the inner zone with one channel comes here, and there add() has put everything in
    // s_[0].
    V sum = s_[0];
    if (taps >= 4) sum += load<4>(pixels) * load<4>(weights);
    const int end = taps & ~3;
    // With 6 taps, four are added above and these are the two from end = 4 on. An odd last tap
    // would be dropped, so the number must be even.
    if (taps & 2) sum += V{(__m128)load<2>(pixels + end).v} * V{(__m128)load<2>(weights + end).v};
    return sum;
  }

  // The last taps, fewer than eight.
  VEK_INLINE V finish(const float* pixels, const float* weights, int taps) {
    if constexpr (Channels == 1 && zone == innerZone) {
      return reduce(lanes(pixels, weights, taps));
    } else if constexpr (Channels == 1) {
      // The bands join their eight running sums first, then add the remaining products one by one
      // in the lowest lane. Reducing later would round differently.
      V sum = reduce(s_[0] + s_[1]);
      for (int k = 0; k < taps; ++k) sum += V{_mm_set_ss(loadOne(pixels + k) * weights[k])};
      return sum;
    } else {
      // This changes the running sums, so finish() can be called only once for a column. With 6
      // taps left, four go in here, and taps 4 and 5 are added below, after the sums are joined.
      if (taps >= 4) addFour(pixels, weights);
      V sum = s_[0];
      // Four channels in the bands have all in s_[0] already, and s_[1] stays unused.
      if constexpr (Channels == 3) sum = (s_[0] + s_[2]) + (s_[1] + s_[3]);
      else if constexpr (zone == innerZone) sum = s_[0] + s_[1];
      for (int k = taps & ~3; k < taps; ++k) sum += product(pixels, weights, k);
      return sum;
    }
  }

 private:
  // One tap of all channels at once. Four floats are loaded also for three channels, so the float
  // behind the last pixel must be readable; the fourth lane means nothing then.
  VEK_INLINE static V product(const float* pixels, const float* weights, int k) {
    return load<4>(pixels + k * Channels) * broadcast<4>(weights[k]);
  }
  VEK_INLINE static V reduce(const V& s) {
    return {sumOfFour(s.v)};
  }

  VEK_INLINE void addFour(const float* pixels, const float* weights) {
    const V p0 = product(pixels, weights, 0), p1 = product(pixels, weights, 1);
    const V p2 = product(pixels, weights, 2), p3 = product(pixels, weights, 3);
    // With three channels each of the four taps has its own running sum: s_[0] collects taps 0, 4,
    // 8 and so on.
    if constexpr (Channels == 3) {
      s_[0] += p0;
      s_[1] += p1;
      s_[2] += p2;
      s_[3] += p3;
    } else if constexpr (zone == innerZone) {
      s_[0] += p0 + p1;
      s_[1] += p2 + p3;
    } else {
      // Strictly one tap after another, in contrast to the pairs of the inner zone.
      s_[0] = (((s_[0] + p0) + p1) + p2) + p3;
    }
  }

  V s_[Channels == 3 ? 4 : 2] = {};
};

// Taps of a column that has more than tapsInSingle.
template <Zone zone, int Channels>
void filterPiece(const Piece& piece, void* sums, void* filtered) {
  using Total = Lanes<double, 4>;
  static_assert(sizeof(Total) <= pieceSums);
  // The first piece doesn't read `sums`, which may be uninitialized. Later pieces go on from what
  // the one before stored, so they must come in order and with the same buffer.
  Total total = piece.isFirst ? Total{} : load<4>(static_cast<const double*>(sums));
  const float* pixels = static_cast<const float*>(piece.pixels);
  const float* w = static_cast<const float*>(piece.weights);
  // At most tapsInSingle taps are summed in floats, and these partial sums are added in doubles,
  // which keeps rounding errors from growing with the number of taps. Groups are counted from the
  // start of the piece, so where a column is split can change the rounding.
  for (int left = piece.taps; left > 0; left -= tapsInSingle, pixels += tapsInSingle * Channels, w += tapsInSingle) {
    const int taps = std::min(left, tapsInSingle), most = taps & ~7;
    TapSum<zone, Channels> sum;
    sum.add(pixels, w, most);
    total += toDouble(sum.finish(pixels + most * Channels, w + most, taps - most));
  }
  // Only the last piece writes the pixel; the others leave their total in `sums` for the next.
  if (piece.isLast) storeExactly<Channels>(static_cast<float*>(filtered), toFloat(total));
  else store(static_cast<double*>(sums), total);
}

// `Taps` is their number where it is known to the compiler.
template <Zone zone, int Channels, int Taps = 0>
void filterManyTaps(const void* row, const DstColumns& columns, void* filtered) {
  const float* const weights = static_cast<const float*>(columns.weights);
  // With 14 taps, most is 8: add() takes eight and finish() the other six. With 6 taps, most is 0
  // and finish() does it all.
  const int taps = Taps ? Taps : columns.taps, most = taps & ~7;
  size_t i = 0;
  if (taps > tapsInSingle) {
    // Each column is a single piece, first and last at once, so filterPiece() neither reads nor
    // writes this buffer.
    alignas(16) uint8_t sums[pieceSums];
    for (; i < columns.count; ++i)
      filterPiece<zone, Channels>(
          {static_cast<const float*>(row) + columns.index[i] * Channels, weights + i * taps, taps, true, true}, sums,
          static_cast<float*>(filtered) + i * Channels);
    return;
  }
  if constexpr (Channels == 1 && zone == innerZone) {
    // The four partial sums of a column stay apart here, so that four columns can be reduced
    // together below instead of one by one.
    const auto lanes = [=](size_t i) __attribute__((always_inline)) {
      const float *const pixels = static_cast<const float*>(row) + columns.index[i], *const w = weights + i * taps;
      TapSum<zone, Channels> sum;
      sum.add(pixels, w, most);
      return sum.lanes(pixels + most, w + most, taps - most).v;
    };
    // Lanes 0 + 2 and 1 + 3 of two columns in one register.
    const auto two = [=](size_t i) __attribute__((always_inline)) { return sumHalves(lanes(i), lanes(i + 1)); };
    // Of 10 columns, 8 are made here and 2 by the loop below, which continues from the same i.
    for (; i + 4 <= columns.count; i += 4) {
      const __m128 ab = two(i);
      _mm_storeu_ps(static_cast<float*>(filtered) + i, sumPairs(ab, two(i + 2)));
    }
  }
  // What is left of the fours above, or all columns in the bands and with several channels.
  for (; i < columns.count; ++i) {
    const float* const pixels = static_cast<const float*>(row) + columns.index[i] * Channels;
    const float* const w = weights + i * taps;
    TapSum<zone, Channels> sum;
    sum.add(pixels, w, most);
    storeExactly<Channels>(static_cast<float*>(filtered) + i * Channels,
                           sum.finish(pixels + most * Channels, w + most, taps - most));
  }
}

// Two taps with a weight each, of which the inner zone takes the second as the fraction.
template <int Channels>
void filterTwoTaps(const void* row, const DstColumns& columns, void* filtered) {
  const float* const src = static_cast<const float*>(row);
  // Starting at the second weight and moving by two, column 3 reads weight 7, the second of its
  // pair. The first weights are never read.
  const float* const w = static_cast<const float*>(columns.weights) + 1;
  float* const out = static_cast<float*>(filtered);
  for (size_t i = 0; i < columns.count; ++i)
    storeExactly<Channels>(out + i * Channels,
                           filterPixel<2, innerZone, Channels>(src + columns.index[i] * Channels, w + 2 * i));
}
template <class T>
void combineTwoRows(const FilteredRows& rows, const void* weights, size_t elements, void* dst) {
  // As with the columns, only the second row's weight is passed on.
  combineRows<2, innerZone, T, float>(rows, static_cast<const float*>(weights) + 1, elements, dst);
}

// The bands truncate. 1/2048 makes up for weights whose sum is a little less than 1, so that a flat image of bytes
// stays flat. Words are off by one there.
template <class T>
VEK_INLINE Lanes<float, 4> towardZero(const Lanes<float, 4>& a) {
  // A flat area of 200 may sum to 199.9999: with 1/2048, about 0.0005, it truncates to 200,
  // without it to 199.
  const Lanes<float, 4> sum = sizeof(T) == 1 ? a + 1 / 2048.0f : a;
  return {_mm_round_ps(sum.v, _MM_FROUND_TO_ZERO | _MM_FROUND_NO_EXC)};
}

// Any even number of rows.
template <Zone zone, class T>
void combineManyRows(const FilteredRows& rows, const void* weights, size_t elements, void* dst) {
  using V = Lanes<float, 4>;
  // Rows are added one after another in the bands and for floats, but in pairs for integers in the
  // inner zone.
  constexpr bool isAscending = zone == bandZone || std::is_same_v<T, float>;
  // A multiple of four, so the loops below never leave the buffers. They do load whole registers:
  // with 258 elements, the second block has 2 but reads 4 from each row, which must be readable
  // that far.
  constexpr size_t atOnce = 256;
  const float* const w = static_cast<const float*>(weights);
  alignas(16) float sums[atOnce];
  alignas(16) double totals[atOnce];
  for (size_t start = 0; start < elements; start += atOnce) {
    const size_t count = std::min(atOnce, elements - start);
    for (int first = 0; first < rows.taps; first += tapsInSingle) {
      const int end = std::min(first + tapsInSingle, rows.taps);
      for (int k = first; k < end; k += 4) {
        // The number of rows is even, so fewer than four left means two: 6 rows are taken as four
        // and a pair.
        const bool isFirst = k == first, isPair = end - k < 4;
        const float* row[4];
        V weight[4];
        for (int j = 0; j < (isPair ? 2 : 4); ++j) {
          row[j] = static_cast<const float*>(rows[k + j]) + start;
          weight[j] = broadcast<4>(w[k + j]);
        }
        // The first rows of a group start from zero, since `sums` holds nothing yet or the group
        // before.
        const auto add = [&](auto sum) __attribute__((always_inline)) {
          for (size_t i = 0; i < count; i += 4)
            store(sums + i, sum(isFirst ? V{} : load<4>(sums + i),
                                [&](int j) __attribute__((always_inline)) { return load<4>(row[j] + i) * weight[j]; }));
        };
        if constexpr (isAscending) {
          if (isPair) add([](V s, auto p) __attribute__((always_inline)) { return (s + p(0)) + p(1); });
          else add([](V s, auto p) __attribute__((always_inline)) { return (((s + p(0)) + p(1)) + p(2)) + p(3); });
        } else {
          if (isPair) add([](V s, auto p) __attribute__((always_inline)) { return (p(0) + s) + p(1); });
          else add([](V s, auto p) __attribute__((always_inline)) { return ((p(0) + p(1)) + s) + (p(2) + p(3)); });
        }
      }
      // The float sums are final then, and `totals` isn't needed.
      if (rows.taps <= tapsInSingle) break;
      // The first group sets `totals`, later ones add to it, and the last puts the result back
      // into `sums` as floats. So the store below reads `sums` either way.
      for (size_t i = 0; i < count; i += 4) {
        const auto piece = toDouble(load<4>(sums + i)), total = first == 0 ? piece : load<4>(totals + i) + piece;
        if (end < rows.taps) store(totals + i, total);
        else store(sums + i, toFloat(total));
      }
    }
    storeRow<T, float>(static_cast<T*>(dst) + start, count, [&](size_t i) __attribute__((always_inline)) {
      const V sum = load<4>(sums + i);
      if constexpr (zone == bandZone && !std::is_same_v<T, float>) return towardZero<T>(sum);
      else return sum;
    });
  }
}

}  // namespace vek
