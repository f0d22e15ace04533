// Pixels between two taps, and sums of four or six, in floating point: their orders, and the filters of a single row
// for every element type and layout.
#pragma once

#include <algorithm>
#include <cstring>
#include <utility>

#include "frame/float_pairs.h"
#include "frame/image.h"
#include "frame/lane_moves.h"
#include "frame/rows.h"
#include "sampling/axis_tables.h"
#include "sampling/rounding.h"

namespace vek {

// Where in the image a pixel lies: beside the bands, whose pixels have taps beyond the source, or in them. The order of
// a sum shows in its last bit, and both have their own.
enum Zone { innerZone, bandZone };

template <Zone zone, int Channels, class V>
VEK_INLINE V sumRow(V t0, V t1, V t2, V t3) {
  if constexpr (zone == innerZone && Channels == 2) return (t0 + t2) + (t1 + t3);
  else if constexpr (zone == innerZone && Channels > 1) return (t1 + t2) + (t0 + t3);
  else return (t0 + t1) + (t2 + t3);
}
template <Zone zone, int Channels, class V>
VEK_INLINE V sumRow(V t0, V t1, V t2, V t3, V t4, V t5) {
  if constexpr (zone == innerZone && Channels == 2) return ((t0 + t2) + t4) + ((t1 + t3) + t5);
  else if constexpr (zone == innerZone && Channels > 1) return ((t0 + t1) + (t2 + t3)) + (t4 + t5);
  else if constexpr (zone == innerZone) return ((t0 + t4) + (t1 + t5)) + (t2 + t3);
  else if constexpr (Channels > 1) return (((t0 + t1) + (t2 + t3)) + t4) + t5;
  else return ((((t0 + t5) + t1) + t4) + t2) + t3;
}
template <Zone zone, class V>
VEK_INLINE V sumColumn(V t0, V t1, V t2, V t3) { return (t0 + t1) + (t2 + t3); }
template <Zone zone, class V>
VEK_INLINE V sumColumn(V t0, V t1, V t2, V t3, V t4, V t5) {
  if constexpr (zone == innerZone) return ((t0 + t1) + (t2 + t3)) + (t4 + t5);
  else return (((t0 + t1) + (t2 + t3)) + t4) + t5;
}

template <class V>
VEK_INLINE V between(const V& a, const V& b, const V& fraction) { return a + (b - a) * fraction; }

// Two taps share one fraction.
constexpr int weightsFor(int taps) { return taps == 2 ? 1 : taps; }

// Neighbouring elements, in the type that sums have.
template <int N, class W, class E>
VEK_INLINE Lanes<W, N> loadAs(const E* from) {
  if constexpr (std::is_same_v<E, W>) return load<N>(from);
  else return toFloat(load<N>(from));
}

// The two elements at each of two places, as floats.
template <class E>
VEK_INLINE __m128 loadPairsAsFloats(const E* a, const E* b) {
  if constexpr (std::is_same_v<E, float>) return loadPairs(a, b);
  else return toFloat(loadPairs(a, b)).v;
}

// One pixel, its channels in the lanes.
template <int Taps, Zone zone, int Channels, class W, class E>
VEK_INLINE Lanes<W, 4> filterPixel(const E* tap, const W* weights) {
  if constexpr (Taps == 2) {
    return between(loadAs<4, W>(tap), loadAs<4, W>(tap + Channels), broadcast<4>(weights[0]));
  } else {
    const auto sum = [=]<int... k>(std::integer_sequence<int, k...>) __attribute__((always_inline)) {
      return sumRow<zone, Channels>(loadAs<4, W>(tap + k * Channels) * broadcast<4>(weights[k])...);
    };
    return sum(std::make_integer_sequence<int, Taps>());
  }
}

// As many neighbouring pixels of one channel as a register holds.
template <int Taps, class E>
VEK_INLINE Lanes<float, 4> filterColumns(const E* row, const int32_t* index, const float* weights) {
  const E *a = row + index[0], *b = row + index[1], *c = row + index[2], *d = row + index[3];
  const auto products = [&](const E* tap, int i) __attribute__((always_inline)) {
    return _mm_mul_ps(loadAs<4, float>(tap).v,
                      Taps == 4 ? _mm_load_ps(weights + i * 4) : _mm_loadu_ps(weights + i * Taps));
  };
  if constexpr (Taps == 2) {
    const Lanes<float, 8> pairs = {{loadPairsAsFloats(a, b)}, {loadPairsAsFloats(c, d)}};
    return between(evenLanes(pairs), oddLanes(pairs), load<4>(weights));
  } else if constexpr (Taps == 4) {
    const __m128 ab = sumPairs(products(a, 0), products(b, 1));
    return {sumPairs(ab, sumPairs(products(c, 2), products(d, 3)))};
  } else {
    // The sums 0 + 4 and 1 + 5 of two columns in one register, and their products 2 and 3 in another.
    const auto two = [&](const E* a, const E* b, int i, __m128& middle) __attribute__((always_inline)) {
      const __m128 first = products(a, i), second = products(b, i + 1);
      const __m128 last =
          _mm_mul_ps(loadPairsAsFloats(a + 4, b + 4), loadPairs(weights + i * 6 + 4, weights + i * 6 + 10));
      middle = _mm_movehl_ps(second, first);
      return _mm_add_ps(_mm_movelh_ps(first, second), last);
    };
    __m128 middleAb, middleCd;
    const __m128 ab = two(a, b, 0, middleAb), cd = two(c, d, 2, middleCd);
    return {_mm_add_ps(sumPairs(ab, cd), sumPairs(middleAb, middleCd))};
  }
}
template <int Taps>
VEK_INLINE Lanes<double, 2> filterColumns(const double* staged, const int32_t* index, const double* weights) {
  const __m128d a = _mm_loadu_pd(staged + index[0]), b = _mm_loadu_pd(staged + index[1]);
  const Lanes<double, 2> first{_mm_unpacklo_pd(a, b)}, second{_mm_unpackhi_pd(a, b)};
  return between(first, second, load<2>(weights));
}

// A pixel and nothing behind it.
template <int Channels, class W>
VEK_INLINE void storeExactly(W* to, const Lanes<W, 4>& pixel) {
  if constexpr (Channels == 4) {
    store(to, pixel);
  } else if constexpr (sizeof(W) == 4) {
    if constexpr (Channels == 3) storeThree(to, pixel);
    else store(to, Lanes<float, Channels>{pixel.v});
  } else if constexpr (Channels == 3) {
    store(to, pixel.lo);
    _mm_storel_pd(to + 2, pixel.hi.v);
  } else {
    static_assert(Channels == 1);
    _mm_storel_pd(to, pixel.lo.v);
  }
}

// Of elements E. Up to three more are read behind the taps.
template <int Taps, Zone zone, int Channels, class W, class E = W>
void filterRow(const void* row, const DstColumns& columns, void* filtered) {
  constexpr int each = weightsFor(Taps), N = 16 / sizeof(W);
  const E* const src = static_cast<const E*>(row);
  const W* const w = static_cast<const W*>(columns.weights);
  const int32_t* const index = columns.index;
  const size_t n = columns.count;
  W* const out = static_cast<W*>(filtered);
  size_t i = 0;
  if constexpr (Channels == 1 && zone == innerZone)
    for (; i + N <= n; i += N) store(out + i, filterColumns<Taps>(src, index + i, w + i * each));
  const auto pixel = [=](size_t i) __attribute__((always_inline)) {
    return filterPixel<Taps, zone, Channels>(src + index[i] * Channels, w + i * each);
  };
  // A store of whole registers goes on into the next pixel.
  if constexpr (Channels > 1)
    for (; i + 1 < n; ++i) store(out + i * Channels, pixel(i));
  for (; i < n; ++i) storeExactly<Channels>(out + i * Channels, pixel(i));
}

// N lanes from at(i), at(i + one register), ...
template <int N, class W, class F>
VEK_INLINE Lanes<W, N> registers(F at, size_t i) {
  if constexpr (oneRegister<W, N>) return at(i);
  else return {registers<N / 2, W>(at, i), registers<N / 2, W>(at, i + N / 2)};
}

// dst[i] = at(i) for n elements. `at` gives a register of W, also where fewer are left.
template <class D, class W, class F>
VEK_INLINE void storeRow(D* dst, size_t n, F at) {
  constexpr int N = 16 / sizeof(D), step = 16 / sizeof(W);
  size_t i = 0;
  for (; i + N <= n; i += N) store(dst + i, toElement<D>(registers<N, W>(at, i)));
  for (; i < n; i += step) {
    const Lanes<D, step> last = toElement<D>(at(i));
    std::memcpy((void*)(dst + i), &last, std::min<size_t>(step, n - i) * sizeof(D));
  }
}

// Where the bands' order of sums is not that of inner pixels.
template <int Taps, int Channels>
inline constexpr Zone rowBands = Taps == 6 || (Taps == 4 && Channels > 1) ? bandZone : innerZone;
template <int Taps>
inline constexpr Zone columnBands = Taps == 6 ? bandZone : innerZone;

}  // namespace vek
