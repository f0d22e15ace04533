// The filters of strips.h: for every number of taps, element type and layout.
#pragma once

#include <cstring>

#include "frame/lane_moves.h"
#include "sampling/float_rows.h"
#include "sampling/strips.h"

namespace vek {

// --- Bringing rows side by side -------------------------------------------------------------------------------

template <class T>
void stageFourRows(const void* const* rows, size_t elements, size_t readable, float* staged) {
  constexpr size_t N = 16 / sizeof(T);
  const T *const a = static_cast<const T*>(rows[0]), *const b = static_cast<const T*>(rows[1]);
  const T *const c = static_cast<const T*>(rows[2]), *const d = static_cast<const T*>(rows[3]);
  size_t i = 0;
  for (; i < elements && i + N <= readable; i += N) storeInTurn(a + i, b + i, c + i, d + i, staged + 4 * i);
  if (i >= elements) return;
  T last[4][N] = {};
  for (int r = 0; r < 4; ++r)
    std::memcpy((void*)last[r], (const void*)(static_cast<const T*>(rows[r]) + i), (readable - i) * sizeof(T));
  storeInTurn(last[0], last[1], last[2], last[3], staged + 4 * i);
}

// --- Along rows -----------------------------------------------------------------------------------------------

// The product of a column's tap k, for four rows. Taps lie `Channels` elements apart.
template <int Channels>
struct Products {
  const float* pixels;

  template <int k>
  VEK_INLINE Lanes<float, 4> at(const Lanes<float, 4>& weights) const {
    return lane<k % 4>(weights) * loadAligned<4>(pixels + 4 * Channels * k);
  }
};

// Two taps with one weight or two, of which the last is the fraction.
template <int Weights>
struct BetweenTwo {
  static constexpr int taps = 2, weights = Weights;
  template <Zone, int Channels>
  VEK_INLINE static Lanes<float, 4> sum(const float* pixels, const float* weights, int) {
    return between(loadAligned<4>(pixels), loadAligned<4>(pixels + 4 * Channels), broadcast<4>(weights[Weights - 1]));
  }
};

struct SumOfFour {
  static constexpr int taps = 4, weights = 4;
  template <Zone zone, int Channels>
  VEK_INLINE static Lanes<float, 4> sum(const float* pixels, const float* weights, int) {
    const Products<Channels> product{pixels};
    const auto w = load<4>(weights);
    return sumRow<zone, Channels>(product.template at<0>(w), product.template at<1>(w), product.template at<2>(w),
                                  product.template at<3>(w));
  }
};

struct SumOfSix {
  static constexpr int taps = 6, weights = 6;
  template <Zone zone, int Channels>
  VEK_INLINE static Lanes<float, 4> sum(const float* pixels, const float* weights, int) {
    const Products<Channels> product{pixels};
    const auto w = load<4>(weights);
    const Lanes<float, 4> last{(Vector<float>)load<2>(weights + 4).v};
    return sumRow<zone, Channels>(product.template at<0>(w), product.template at<1>(w), product.template at<2>(w),
                                  product.template at<3>(w), product.template at<4>(last),
                                  product.template at<5>(last));
  }
};

// Any even number of taps. Each zone and layout has its own order.
struct SumOfMany {
  static constexpr int taps = 0, weights = 0;
  using V = Lanes<float, 4>;

  template <Zone zone, int Channels>
  VEK_INLINE static V sum(const float* pixels, const float* weights, int taps) {
    constexpr int next = 4 * Channels;  // floats from one tap to the next
    const auto skip = [&](int taken) __attribute__((always_inline)) {
      pixels += next * taken;
      weights += taken;
      taps -= taken;
    };
    V sum;
    if constexpr (Channels == 1 && zone == innerZone) {
      const V start = broadcast<4>(-0.0f);  // the first sum stands as it is
      V s[] = {start, start, start, start};
      for (; taps >= 8; skip(8)) {
        const Products<1> product{pixels};
        const V w = load<4>(weights), x = load<4>(weights + 4);
        s[0] += product.at<0>(w) + product.at<4>(x);
        s[1] += product.at<1>(w) + product.at<5>(x);
        s[2] += product.at<2>(w) + product.at<6>(x);
        s[3] += product.at<3>(w) + product.at<7>(x);
      }
      if (taps >= 4) {
        addFour<1>(s, pixels, load<4>(weights));
        skip(4);
      }
      if (taps > 0) {
        const V w{(Vector<float>)load<2>(weights).v};
        s[0] += Products<1>{pixels}.at<0>(w);
        s[1] += Products<1>{pixels}.at<1>(w);
      }
      return (s[0] + s[2]) + (s[1] + s[3]);
    } else if constexpr (Channels == 1) {
      V s[4] = {}, t[4] = {};
      for (; taps >= 8; skip(8)) {
        addFour<1>(s, pixels, load<4>(weights));
        addFour<1>(t, pixels + 16, load<4>(weights + 4));
      }
      sum = ((s[0] + t[0]) + (s[2] + t[2])) + ((s[1] + t[1]) + (s[3] + t[3]));
    } else if constexpr (Channels == 3) {
      V s[4] = {};
      for (; taps >= 4; skip(4)) addFour<3>(s, pixels, load<4>(weights));
      sum = (s[0] + s[2]) + (s[1] + s[3]);
    } else {
      V s[2] = {};
      for (; taps >= 4; skip(4)) {
        const Products<Channels> product{pixels};
        const V w = load<4>(weights);
        const V a = product.template at<0>(w), b = product.template at<1>(w);
        const V c = product.template at<2>(w), d = product.template at<3>(w);
        if constexpr (zone == innerZone) {
          s[0] += a + b;
          s[1] += c + d;
        } else {
          s[0] = (((s[0] + a) + b) + c) + d;
        }
      }
      sum = zone == innerZone ? s[0] + s[1] : s[0];
    }
    for (; taps > 0; skip(1)) sum += loadAligned<4>(pixels) * broadcast<4>(*weights);
    return sum;
  }

 private:
  template <int Channels>
  VEK_INLINE static void addFour(V* s, const float* pixels, const V& weights) {
    const Products<Channels> product{pixels};
    s[0] += product.template at<0>(weights);
    s[1] += product.template at<1>(weights);
    s[2] += product.template at<2>(weights);
    s[3] += product.template at<3>(weights);
  }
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
        pixels[j * Channels + c] = Sum::template sum<zone, Channels>(from + 4 * c, weights, taps);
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

// dst[i] = at(i) for `elements`, by registers. The last one goes back to where it is whole.
template <class T, class F>
VEK_INLINE void storeWhole(T* dst, size_t elements, F at) {
  constexpr int N = 16 / sizeof(T);
  size_t i = 0;
  for (; i + N <= elements; i += N) store(dst + i, toElement<T>(registers<N, float>(at, i)));
  for (; i + 4 <= elements; i += 4) store(dst + i, toElement<T>(at(i)));
  if (i >= elements) return;
  if (elements >= 4) return store(dst + elements - 4, toElement<T>(at(elements - 4)));
  const Lanes<T, 4> few = toElement<T>(at(0));
  std::memcpy((void*)dst, &few, elements * sizeof(T));
}

template <class T>
void copyRow(const float* row, size_t elements, void* dst) {
  storeWhole(static_cast<T*>(dst), elements, [=](size_t i) { return load<4>(row + i); });
}

template <int Weights, class T>
void combineTwoTaps(const float* const* rows, const float* weights, int taps, size_t elements, void* dst) {
  if (taps == 1) return copyRow<T>(rows[0], elements, dst);
  const float *const a = rows[0], *const b = rows[1];
  const auto fraction = broadcast<4>(weights[Weights - 1]);
  storeWhole(static_cast<T*>(dst), elements, [=](size_t i) __attribute__((always_inline)) {
    return between(load<4>(a + i), load<4>(b + i), fraction);
  });
}

template <int Taps, Zone zone, class T>
void combineFewTaps(const float* const* rows, const float* weights, int taps, size_t elements, void* dst) {
  if (taps == 1) return copyRow<T>(rows[0], elements, dst);
  const float* row[Taps];
  Lanes<float, 4> w[Taps];
  for (int k = 0; k < Taps; ++k) {
    row[k] = rows[k];
    w[k] = broadcast<4>(weights[k]);
  }
  storeWhole(static_cast<T*>(dst), elements, [&](size_t i) __attribute__((always_inline)) {
    return [&]<int... k>(std::integer_sequence<int, k...>) __attribute__((always_inline)) {
      return sumColumn<zone>(load<4>(row[k] + i) * w[k]...);
    }(std::make_integer_sequence<int, Taps>());
  });
}

// Any number of taps up to tapsInSingle, in the order that sums of type T have, as type D.
template <Zone zone, class T, class D = T>
void combineAnyTaps(const float* const* rows, const float* weights, int taps, size_t elements, void* dst) {
  using V = Lanes<float, 4>;
  const int paired = std::is_same_v<T, float> || zone == bandZone ? 0 : taps & ~3;
  V w[tapsInSingle];
  for (int k = 0; k < taps; ++k) w[k] = broadcast<4>(taps == 1 ? 1 : weights[k]);
  // Many filters end with taps that have no weight.
  int first = 0, end = taps;
  while (end > 1 && weights[end - 1] == 0) --end;
  while (first < end - 1 && weights[first] == 0) ++first;
  const int pairs = std::max(0, (std::min(paired, end) - (first + (first & 1))) / 2);
  const float* const* const firstRow = rows + first;
  const V* const firstWeight = w + first;
  // N registers from element i on.
  const auto sum = [&]<int N>(V (&s)[N], size_t i) __attribute__((always_inline)) {
    const float* const* row = firstRow;
    const V* weight = firstWeight;
    const auto addOne = [&]() __attribute__((always_inline)) {
      const float* const from = *row++ + i;
      const V w = *weight++;
      VEK_UNROLL
      for (int j = 0; j < N; ++j) s[j] += load<4>(from + 4 * j) * w;
    };
    VEK_UNROLL
    for (V& x : s) x = V{};
    if (first & 1) addOne();  // the other one of its pair has no weight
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
  D* const out = static_cast<D*>(dst);
  if (elements < 16) {
    storeWhole(out, elements, [&](size_t i) __attribute__((always_inline)) {
      V s[1];
      sum(s, i);
      return s[0];
    });
  } else {
    for (size_t i = 0;; i = std::min(i + 16, elements - 16)) {
      V s[4];
      sum(s, i);
      store(out + i, toElement<D>(Lanes<float, 16>{{s[0], s[1]}, {s[2], s[3]}}));
      if (i == elements - 16) break;
    }
  }
}

// --- Methods --------------------------------------------------------------------------------------------------

template <class T, int Channels>
inline constexpr StripMethod stripsOf = {
    .channels = Channels, .elementSize = sizeof(T), .isFloat = std::is_same_v<T, float>,
    .stage = stageFourRows<T>, .convert = stageRow<T, float>};

// Two, four or six taps in both directions. Two share one weight.
template <int Taps, class T, class Layout>
inline constexpr StripMethod strips = [] {
  constexpr int C = Layout::channels;
  using Sum = std::conditional_t<Taps == 2, BetweenTwo<1>, std::conditional_t<Taps == 4, SumOfFour, SumOfSix>>;
  StripMethod method = stripsOf<T, C>;
  method.x = method.y = {Taps, weightsFor(Taps) * (int)sizeof(float)};
  if constexpr (Taps == 2) {
    method.inner = method.bands = {filterFourRows<Sum, innerZone, C>, combineTwoTaps<1, T>, nullptr,
                                   filterRow<Taps, innerZone, C, float, T>};
  } else {
    method.inner = {filterFourRows<Sum, innerZone, C>, combineFewTaps<Taps, innerZone, T>, nullptr,
                    filterRow<Taps, innerZone, C, float, T>};
    method.bands = {filterFourRows<Sum, rowBands<Taps, C>, C>, combineFewTaps<Taps, columnBands<Taps>, T>, nullptr,
                    filterRow<Taps, rowBands<Taps, C>, C, float, T>};
  }
  return method;
}();

}  // namespace vek
