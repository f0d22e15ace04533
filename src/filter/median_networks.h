// The middle one of a few values, by minima and maxima alone: on lanes, and on whatever else has min and max. What a
// caller doesn't use of a sorted array is not computed.
#pragma once

#include "frame/image.h"
#include "frame/lanes.h"

namespace vek {

// Masks whose medians are found by minima and maxima.
constexpr bool hasNetwork(VekImageSize mask) {
  const auto few = [](int32_t n) { return n == 3 || n == 5; };
  return (mask.width == 1 && few(mask.height)) || (mask.height == 1 && few(mask.width)) ||
         (mask.width == mask.height && few(mask.width));
}

// Floats among which some are no numbers: these count as the largest.
template <class T, int N>
struct NansLast : Lanes<T, N> {
  VEK_INLINE friend NansLast min(const NansLast& a, const NansLast& b) {
    return {select<T, N>(b != b, a, min<T, N>(a, b))};
  }
  VEK_INLINE friend NansLast max(const NansLast& a, const NansLast& b) {
    return {select<T, N>(a != a, a, max<T, N>(a, b))};
  }
};
template <bool amongNans, class T, int N>
using Sortable = std::conditional_t<amongNans, NansLast<T, N>, Lanes<T, N>>;

template <class V>
VEK_INLINE void exchange(V& a, V& b) {
  const V smaller = min(a, b);
  b = max(a, b);
  a = smaller;
}

template <class V>
VEK_INLINE void sort(V (&x)[3]) {
  exchange(x[0], x[1]), exchange(x[1], x[2]), exchange(x[0], x[1]);
}

template <class V>
VEK_INLINE void sort(V (&x)[5]) {
  exchange(x[0], x[3]), exchange(x[1], x[4]);
  exchange(x[0], x[2]), exchange(x[1], x[3]);
  exchange(x[0], x[1]), exchange(x[2], x[4]);
  exchange(x[1], x[2]), exchange(x[3], x[4]);
  exchange(x[2], x[3]);
}

template <class V>
VEK_INLINE void sort(V (&x)[8]) {
  exchange(x[0], x[2]), exchange(x[1], x[3]), exchange(x[4], x[6]), exchange(x[5], x[7]);
  exchange(x[0], x[4]), exchange(x[1], x[5]), exchange(x[2], x[6]), exchange(x[3], x[7]);
  exchange(x[0], x[1]), exchange(x[2], x[3]), exchange(x[4], x[5]), exchange(x[6], x[7]);
  exchange(x[2], x[4]), exchange(x[3], x[5]);
  exchange(x[1], x[4]), exchange(x[3], x[6]);
  exchange(x[1], x[2]), exchange(x[3], x[4]), exchange(x[5], x[6]);
}

// Of four values the smallest and the largest are not the median of five.
template <class V>
VEK_INLINE V medianOf(const V& a, const V& b, const V& c, const V& d, const V& e) {
  return medianOf(max(min(a, b), min(c, d)), min(max(a, b), max(c, d)), e);
}

// Of sorted columns. sorted(rank, column) is the value with this rank in its column, from the smallest on. Where all
// columns of a rank are looked at, the result lies between certain ones.
template <class V>
VEK_INLINE V medianOfColumns3(auto sorted) {
  return medianOf(max(max(sorted(0, 0), sorted(0, 1)), sorted(0, 2)),
                  medianOf(sorted(1, 0), sorted(1, 1), sorted(1, 2)),
                  min(min(sorted(2, 0), sorted(2, 1)), sorted(2, 2)));
}

template <class V>
VEK_INLINE V medianOfColumns5(auto sorted) {
  const auto rank = [&](int r, V (&x)[5]) {
    VEK_UNROLL for (int column = 0; column < 5; ++column) x[column] = sorted(r, column);
    sort(x);
  };
  V x[5];
  rank(0, x);
  V low = x[3], a = x[4];
  rank(1, x);
  low = max(low, x[2]);
  V b = x[3], high = x[4];
  rank(2, x);
  low = max(low, x[1]);
  const V c = x[2];
  high = min(high, x[3]);
  rank(3, x);
  low = max(low, x[0]);
  const V d = x[1];
  high = min(high, x[2]);
  rank(4, x);
  high = min(high, x[1]);
  return medianOf(low, medianOf(a, b, c, d, x[0]), high);
}

template <class V>
VEK_INLINE V medianOf(const V& a, const V& b, const V& c, const V& d, const V& e, const V& f, const V& g, const V& h,
                      const V& i) {
  V columns[3][3] = {{a, b, c}, {d, e, f}, {g, h, i}};
  VEK_UNROLL for (auto& column : columns) sort(column);
  return medianOfColumns3<V>([&](int rank, int column) { return columns[column][rank]; });
}

// As an operation on rows.
template <bool amongNans = false>
struct Median {
  template <class... T, int... N>
  VEK_INLINE auto operator()(const Lanes<T, N>&... x) const {
    return medianOf(Sortable<amongNans, T, N>{x}...);
  }
};

}  // namespace vek
