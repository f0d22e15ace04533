// Pixels between two taps, and sums of any number, in floating point: their orders, and the filters of a single row for
// every element type and layout.
#pragma once

#include <algorithm>
#include <cstring>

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

// The taps of a column, with all channels, in a row of elements T.
template <int Channels, class T, class W>
struct InOneRow {
  const T* pixels;
  VEK_INLINE Lanes<W, 4> tap(int k) const { return loadAs<4, W>(pixels + Channels * k); }
  VEK_INLINE InOneRow from(int k) const { return {pixels + Channels * k}; }
};

// The product of tap k and its weight, one of four.
template <int k>
VEK_INLINE Lanes<float, 4> product(const auto& column, const Lanes<float, 4>& weights) {
  return lane<k % 4>(weights) * column.tap(k);
}

// Two taps with one weight or two, of which the last is the fraction.
template <int Weights>
struct BetweenTwo {
  static constexpr int taps = 2, weights = Weights;
  template <Zone, int Channels>
  VEK_INLINE static auto sum(const auto& column, const auto* weights, int) {
    return between(column.tap(0), column.tap(1), broadcast<4>(weights[Weights - 1]));
  }
};

struct SumOfFour {
  static constexpr int taps = 4, weights = 4;
  template <Zone zone, int Channels>
  VEK_INLINE static Lanes<float, 4> sum(const auto& column, const float* weights, int) {
    const auto w = load<4>(weights);
    return sumRow<zone, Channels>(product<0>(column, w), product<1>(column, w), product<2>(column, w),
                                  product<3>(column, w));
  }
};

struct SumOfSix {
  static constexpr int taps = 6, weights = 6;
  template <Zone zone, int Channels>
  VEK_INLINE static Lanes<float, 4> sum(const auto& column, const float* weights, int) {
    const auto w = load<4>(weights);
    return sumRow<zone, Channels>(product<0>(column, w), product<1>(column, w), product<2>(column, w),
                                  product<3>(column, w), column.tap(4) * broadcast<4>(weights[4]),
                                  column.tap(5) * broadcast<4>(weights[5]));
  }
};

// Any even number of taps. Each zone and layout has its own order.
struct SumOfMany {
  static constexpr int taps = 0, weights = 0;
  using V = Lanes<float, 4>;

  template <Zone zone, int Channels>
  VEK_INLINE static V sum(auto column, const float* weights, int taps) {
    const auto skip = [&](int taken) __attribute__((always_inline)) {
      column = column.from(taken);
      weights += taken;
      taps -= taken;
    };
    V sum;
    if constexpr (Channels == 1 && zone == innerZone) {
      const V start = broadcast<4>(-0.0f);  // the first sum stands as it is
      V s[] = {start, start, start, start};
      for (; taps >= 8; skip(8)) {
        const V w = load<4>(weights), x = load<4>(weights + 4);
        s[0] += product<0>(column, w) + product<4>(column, x);
        s[1] += product<1>(column, w) + product<5>(column, x);
        s[2] += product<2>(column, w) + product<6>(column, x);
        s[3] += product<3>(column, w) + product<7>(column, x);
      }
      if (taps >= 4) {
        addFour(s, column, load<4>(weights));
        skip(4);
      }
      if (taps > 0) {
        const V w{(Vector<float>)load<2>(weights).v};
        s[0] += product<0>(column, w);
        s[1] += product<1>(column, w);
      }
      return (s[0] + s[2]) + (s[1] + s[3]);
    } else if constexpr (Channels == 1) {
      V s[4] = {}, t[4] = {};
      for (; taps >= 8; skip(8)) {
        addFour(s, column, load<4>(weights));
        addFour(t, column.from(4), load<4>(weights + 4));
      }
      sum = ((s[0] + t[0]) + (s[2] + t[2])) + ((s[1] + t[1]) + (s[3] + t[3]));
    } else if constexpr (Channels == 3) {
      V s[4] = {};
      for (; taps >= 4; skip(4)) addFour(s, column, load<4>(weights));
      sum = (s[0] + s[2]) + (s[1] + s[3]);
    } else {
      V s[2] = {};
      for (; taps >= 4; skip(4)) {
        const V w = load<4>(weights);
        const V a = product<0>(column, w), b = product<1>(column, w);
        const V c = product<2>(column, w), d = product<3>(column, w);
        if constexpr (zone == innerZone) {
          s[0] += a + b;
          s[1] += c + d;
        } else {
          s[0] = (((s[0] + a) + b) + c) + d;
        }
      }
      sum = zone == innerZone ? s[0] + s[1] : s[0];
    }
    for (; taps > 0; skip(1)) sum += column.tap(0) * broadcast<4>(*weights);
    return sum;
  }

 private:
  VEK_INLINE static void addFour(V* s, const auto& column, const V& weights) {
    s[0] += product<0>(column, weights);
    s[1] += product<1>(column, weights);
    s[2] += product<2>(column, weights);
    s[3] += product<3>(column, weights);
  }
};

// More taps than single precision bears, in pieces whose sums are added as doubles.
struct SumOfPieces {
  static constexpr int taps = 0, weights = 0;
  template <Zone zone, int Channels>
  VEK_INLINE static Lanes<float, 4> sum(auto column, const float* weights, int taps) {
    Lanes<double, 4> sum = {};
    for (; taps > 0; taps -= tapsInSingle, weights += tapsInSingle, column = column.from(tapsInSingle))
      sum += toDouble(SumOfMany::sum<zone, Channels>(column, weights, std::min(taps, tapsInSingle)));
    return toFloat(sum);
  }
};

// As many neighbouring pixels of one channel as a register holds.
template <class Sum, class T>
VEK_INLINE Lanes<float, 4> filterColumns(const T* row, const int32_t* index, const float* weights) {
  constexpr int Taps = Sum::taps;
  const T *a = row + index[0], *b = row + index[1], *c = row + index[2], *d = row + index[3];
  const auto products = [&](const T* tap, int i) __attribute__((always_inline)) {
    return _mm_mul_ps(loadAs<4, float>(tap).v,
                      Taps == 4 ? _mm_load_ps(weights + i * 4) : _mm_loadu_ps(weights + i * Taps));
  };
  if constexpr (Taps == 2) {
    const Lanes<float, 8> pairs = {{loadPairsAsFloats(a, b)}, {loadPairsAsFloats(c, d)}};
    const auto fractions = Sum::weights == 1 ? load<4>(weights) : oddLanes(load<8>(weights));
    return between(evenLanes(pairs), oddLanes(pairs), fractions);
  } else if constexpr (Taps == 4) {
    const __m128 ab = sumPairs(products(a, 0), products(b, 1));
    return {sumPairs(ab, sumPairs(products(c, 2), products(d, 3)))};
  } else {
    // The sums 0 + 4 and 1 + 5 of two columns in one register, and their products 2 and 3 in another.
    const auto two = [&](const T* a, const T* b, int i, __m128& middle) __attribute__((always_inline)) {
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
template <class Sum>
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

// A pixel for each column of a row of elements T. Up to three more of them are read behind the taps.
template <class Sum, Zone zone, int Channels, class T, class W = float>
void filterRow(const void* row, const DstColumns& columns, void* filtered) {
  constexpr int N = 16 / sizeof(W);
  const int taps = Sum::taps ? Sum::taps : columns.taps, weightsEach = Sum::weights ? Sum::weights : taps;
  const T* const src = static_cast<const T*>(row);
  const int32_t *index = columns.index, *const end = index + columns.count;
  const W* weights = static_cast<const W*>(columns.weights);
  W* out = static_cast<W*>(filtered);
  const auto skip = [&](size_t count) __attribute__((always_inline)) {
    index += count;
    weights += count * weightsEach;
    out += count * Channels;
  };
  size_t done = 0;
  if constexpr (Channels == 1 && zone == innerZone && Sum::taps > 0)
    for (; done + N <= columns.count; done += N)
      store(out + done, filterColumns<Sum>(src, index + done, weights + done * weightsEach));
  skip(done);
  const auto pixel = [&]() __attribute__((always_inline)) {
    const InOneRow<Channels, T, W> column{src + (ptrdiff_t)*index * Channels};
    return Sum::template sum<zone, Channels>(column, weights, taps);
  };
  // A store of whole registers goes on into the next pixel.
  if constexpr (Channels > 1)
    for (; index + 1 < end; skip(1)) store(out, pixel());
  for (; index != end; skip(1)) storeExactly<Channels>(out, pixel());
}

// N lanes from at(i), at(i + one register), ...
template <int N, class W, class F>
VEK_INLINE Lanes<W, N> registers(F at, size_t i) {
  if constexpr (oneRegister<W, N>) return at(i);
  else return {registers<N / 2, W>(at, i), registers<N / 2, W>(at, i + N / 2)};
}

// dst[i] = at(i) for so many elements, N at a time, or as many as fill a register. `at` gives a register of W, also
// where there are fewer. The last one goes back to where it is whole.
template <class W = float, int N = 0, class D, class F>
VEK_INLINE void storeRow(D* dst, size_t elements, F at) {
  constexpr size_t step = 16 / sizeof(W), atOnce = N ? N : 16 / sizeof(D);
  size_t i = 0;
  for (; i + atOnce <= elements; i += atOnce) store(dst + i, toElement<D>(registers<atOnce, W>(at, i)));
  for (; i + step <= elements; i += step) store(dst + i, toElement<D>(at(i)));
  if (i >= elements) return;
  if (elements >= step) return store(dst + elements - step, toElement<D>(at(elements - step)));
  const Lanes<D, step> few = toElement<D>(at(0));
  std::memcpy((void*)dst, &few, elements * sizeof(D));
}

// Where the bands' order of sums is not that of inner pixels.
template <int Taps, int Channels>
inline constexpr Zone rowBands = Taps == 6 || (Taps == 4 && Channels > 1) ? bandZone : innerZone;
template <int Taps>
inline constexpr Zone columnBands = Taps == 6 ? bandZone : innerZone;

}  // namespace vek
