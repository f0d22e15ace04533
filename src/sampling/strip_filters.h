// The filters of strips.h: for every number of taps, element type and layout.
#pragma once

#include <cstring>

#include "frame/lane_moves.h"
#include "sampling/float_rows.h"
#include "sampling/strips.h"

namespace vek {

// --- Bringing rows side by side -------------------------------------------------------------------------------

// By inTurn(four rows from an element on, where to), for a register of elements.
template <class T, class F>
VEK_INLINE void stageFourRows(const void* const* rows, size_t elements, size_t readable, float* staged, F inTurn) {
  constexpr size_t N = 16 / sizeof(T);
  const T *const a = static_cast<const T*>(rows[0]), *const b = static_cast<const T*>(rows[1]);
  const T *const c = static_cast<const T*>(rows[2]), *const d = static_cast<const T*>(rows[3]);
  size_t i = 0;
  for (; i < elements && i + N <= readable; i += N) inTurn(a + i, b + i, c + i, d + i, staged + 4 * i);
  if (i >= elements) return;
  T last[4][N] = {};
  for (int r = 0; r < 4; ++r)
    std::memcpy((void*)last[r], (const void*)(static_cast<const T*>(rows[r]) + i), (readable - i) * sizeof(T));
  inTurn(last[0], last[1], last[2], last[3], staged + 4 * i);
}

template <class T>
void stageFourRows(const void* const* rows, size_t elements, size_t readable, float* staged) {
  stageFourRows<T>(rows, elements, readable, staged, storeInTurn<T>);
}

template <class T>
void convertRow(const void* src, void* floats, size_t elements) {
  if constexpr (std::is_same_v<T, float>) std::memcpy(floats, src, elements * sizeof(float));
  else mapRow<C1, 16>(ToFloat(), static_cast<float*>(floats), elements, RowSource<T>{static_cast<const T*>(src)});
}

// --- Along rows -----------------------------------------------------------------------------------------------

// The taps of a column, of one channel in four rows that lie side by side.
template <int Channels>
struct InFourRows {
  const float* pixels;
  VEK_INLINE Lanes<float, 4> tap(int k) const { return loadAligned<4>(pixels + 4 * Channels * k); }
  VEK_INLINE InFourRows from(int k) const { return {pixels + 4 * Channels * k}; }
};

template <class Sum, Zone zone, int Channels>
void filterFourRows(const StagedRows& staged, const DstColumns& columns, float* const* filtered) {
  constexpr int group = Channels == 4 ? 1 : Channels == 2 ? 2 : 4;  // columns that fill registers
  const int taps = Sum::taps ? Sum::taps : columns.taps, weightsEach = Sum::weights ? Sum::weights : taps;
  const int32_t* index = columns.index;
  const float* weights = static_cast<const float*>(columns.weights);
  float* out[4] = {filtered[0], filtered[1], filtered[2], filtered[3]};
  // The pixels of the next columns, as registers of four elements in each row.
  const auto makeGroup = [&](Lanes<float, 4> (&pixels)[group * Channels], int columns) __attribute__((always_inline)) {
    VEK_UNROLL
    for (int j = 0; j < group; ++j) {
      if (j >= columns) break;
      const float* const from = staged.elements + (ptrdiff_t)(*index++ - staged.firstIndex) * 4 * Channels;
      VEK_UNROLL
      for (int c = 0; c < Channels; ++c)
        pixels[j * Channels + c] =
            Sum::template sum<zone, Channels>(InFourRows<Channels>{from + 4 * c}, weights, taps);
      weights += weightsEach;
    }
    VEK_UNROLL
    for (int k = 0; k < group * Channels; k += 4) transpose(pixels + k);
  };
  size_t left = columns.count;
  for (; left >= group; left -= group) {
    Lanes<float, 4> pixels[group * Channels];
    makeGroup(pixels, group);
    VEK_UNROLL
    for (int r = 0; r < 4; ++r) {
      VEK_UNROLL
      for (int k = 0; k < group * Channels; k += 4) store(out[r] + k, pixels[k + r]);
      out[r] += group * Channels;
    }
  }
  if (left == 0) return;
  Lanes<float, 4> pixels[group * Channels] = {}, row[Channels];
  makeGroup(pixels, (int)left);
  for (int r = 0; r < 4; ++r) {
    for (int k = 0; k < group * Channels; k += 4) row[k / 4] = pixels[k + r];
    std::memcpy((void*)out[r], row, left * Channels * sizeof(float));
  }
}

// --- Down columns ---------------------------------------------------------------------------------------------

// Integers in the bands are truncated. A little is added for weights whose sum is a little less than 1, so that flat
// images stay flat.
template <class T>
VEK_INLINE Lanes<float, 4> towardZero(const Lanes<float, 4>& a) {
  return toWhole<_MM_FROUND_TO_ZERO>(sizeof(T) == 1 ? a + 1 / 2048.0f : a * (1 + 0x1p-19f));
}

template <class T>
void copyRow(const float* row, size_t elements, void* dst) {
  storeRow(static_cast<T*>(dst), elements, [=](size_t i) { return load<4>(row + i); });
}

template <int Weights, class T>
void combineTwoTaps(const float* const* rows, size_t first, const float* weights, int taps, size_t elements,
                    void* dst) {
  if (taps == 1) return copyRow<T>(rows[0] + first, elements, dst);
  const float *const a = rows[0] + first, *const b = rows[1] + first;
  const auto fraction = broadcast<4>(weights[Weights - 1]);
  storeRow<float, 16>(static_cast<T*>(dst), elements, [=](size_t i) __attribute__((always_inline)) {
    return between(load<4>(a + i), load<4>(b + i), fraction);
  });
}

template <int Taps, Zone zone, class T>
void combineFewTaps(const float* const* rows, size_t first, const float* weights, int taps, size_t elements,
                    void* dst) {
  if (taps == 1) return copyRow<T>(rows[0] + first, elements, dst);
  const float* row[Taps];
  Lanes<float, 4> w[Taps];
  for (int k = 0; k < Taps; ++k) {
    row[k] = rows[k] + first;
    w[k] = broadcast<4>(weights[k]);
  }
  constexpr int N = std::max<int>(8, 16 / sizeof(T));
  storeRow<float, N>(static_cast<T*>(dst), elements, [&](size_t i) __attribute__((always_inline)) {
    return [&]<int... k>(std::integer_sequence<int, k...>) __attribute__((always_inline)) {
      return sumColumn<zone>(load<4>(row[k] + i) * w[k]...);
    }(std::make_integer_sequence<int, Taps>());
  });
}

// The sum of those rows that are in `taps`. The first `paired` of all are added in pairs.
template <Zone zone, class D>
void sumRows(const float* const* rows, size_t first, const float* weights, Span taps, int paired, size_t elements,
             D* dst) {
  using V = Lanes<float, 4>;
  const int begin = taps.first, end = taps.end;
  const int pairs = std::max(0, (std::min(paired, end) - (begin + (begin & 1))) / 2);
  V w[tapsInSingle];
  for (int k = begin; k < end; ++k) w[k] = broadcast<4>(weights[k]);
  // N registers of the destination, from element i on.
  const auto sum = [&]<int N>(V (&s)[N], size_t i) __attribute__((always_inline)) {
    const float* const* row = rows + begin;
    const V* weight = w + begin;
    i += first;
    const auto addOne = [&]() __attribute__((always_inline)) {
      const float* const from = *row++ + i;
      const V w = *weight++;
      VEK_UNROLL
      for (int j = 0; j < N; ++j) s[j] += load<4>(from + 4 * j) * w;
    };
    VEK_UNROLL
    for (V& x : s) x = V{};
    if (begin & 1) addOne();  // the other one of its pair has no weight
    for (int left = pairs; left > 0; --left, row += 2, weight += 2) {
      const float *const a = row[0] + i, *const b = row[1] + i;
      const V u = weight[0], v = weight[1];
      VEK_UNROLL
      for (int j = 0; j < N; ++j) s[j] += load<4>(a + 4 * j) * u + load<4>(b + 4 * j) * v;
    }
    while (row != rows + end) addOne();
    if constexpr (zone == bandZone && !std::is_same_v<D, float>) {
      VEK_UNROLL
      for (V& x : s) x = towardZero<D>(x);
    }
  };
  if (elements < 16) {
    storeRow(dst, elements, [&](size_t i) __attribute__((always_inline)) {
      V s[1];
      sum(s, i);
      return s[0];
    });
  } else {
    for (size_t i = 0;; i = std::min(i + 16, elements - 16)) {
      V s[4];
      sum(s, i);
      store(dst + i, toElement<D>(Lanes<float, 16>{{s[0], s[1]}, {s[2], s[3]}}));
      if (i == elements - 16) break;
    }
  }
}

// Any number of taps up to tapsInSingle, in the order that sums of type T have, as type D.
template <Zone zone, class T, class D = T>
void combineAnyTaps(const float* const* rows, size_t first, const float* weights, int taps, size_t elements,
                    void* dst) {
  constexpr float one = 1;
  if (taps == 1) weights = &one;
  const int paired = std::is_same_v<T, float> || zone == bandZone ? 0 : taps & ~3;
  sumRows<zone>(rows, first, weights, weighted(weights, taps), paired, elements, static_cast<D*>(dst));
}

// Floats where they lie. Rows whose distance is a multiple of a high power of two share a few places of the first
// cache. Where these have no room for all, fewer are summed at a time.
inline void combineFloats(const float* const* rows, size_t first, const float* weights, int taps, size_t elements,
                          void* dst) {
  constexpr int ways = 8, placeSize = 4096;
  constexpr size_t atOnce = 1024;
  const ptrdiff_t distance = taps > ways ? (intptr_t)rows[1] - (intptr_t)rows[0] : 0;
  if (taps * (distance & -distance) <= 2 * ways * placeSize)
    return combineAnyTaps<innerZone, float>(rows, first, weights, taps, elements, dst);
  const Span all = weighted(weights, taps);
  for (size_t start = 0; start < elements; start += atOnce) {
    const size_t count = std::min(atOnce, elements - start);
    alignas(16) float sums[2][atOnce];
    const float* some[ways];
    float w[ways];
    int turn = 0;
    for (int k = all.first, n = 0; k < all.end;) {
      for (; n < ways && k < all.end; ++n, ++k) {
        some[n] = rows[k] + first + start;
        w[n] = weights[k];
      }
      float* const sum = k < all.end ? sums[turn ^= 1] : static_cast<float*>(dst) + start;
      sumRows<innerZone>(some, 0, w, {0, n}, 0, count, sum);
      some[0] = sum;  // the first of the next ones
      w[0] = 1;
      n = 1;
    }
  }
}

// --- Methods --------------------------------------------------------------------------------------------------

template <class T, int Channels>
inline constexpr StripMethod stripsOf = {
    .channels = Channels, .elementSize = sizeof(T), .isFloat = std::is_same_v<T, float>,
    .stage = stageFourRows<T>, .convert = convertRow<T>};

// A column's sum of two taps, which share one weight, of four or of six.
template <int Taps>
using SumOf = std::conditional_t<Taps == 2, BetweenTwo<1>, std::conditional_t<Taps == 4, SumOfFour, SumOfSix>>;

// So many taps in both directions.
template <int Taps, class T, class Layout>
inline constexpr StripMethod strips = [] {
  constexpr int C = Layout::channels;
  using Sum = SumOf<Taps>;
  StripMethod method = stripsOf<T, C>;
  method.x = method.y = {Taps, weightsFor(Taps) * (int)sizeof(float)};
  if constexpr (Taps == 2) {
    method.inner = method.bands = {filterFourRows<Sum, innerZone, C>, combineTwoTaps<1, T>, nullptr,
                                   filterRow<Sum, innerZone, C, T>};
  } else {
    method.inner = {filterFourRows<Sum, innerZone, C>, combineFewTaps<Taps, innerZone, T>, nullptr,
                    filterRow<Sum, innerZone, C, T>};
    method.bands = {filterFourRows<Sum, rowBands<Taps, C>, C>, combineFewTaps<Taps, columnBands<Taps>, T>, nullptr,
                    filterRow<Sum, rowBands<Taps, C>, C, T>};
  }
  return method;
}();

}  // namespace vek
