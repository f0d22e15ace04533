/*
 * Reduces one array, or the differences of two, to a single number: a sum of products, magnitudes
 * or squares, or the largest magnitude. reduce() turns elements into values with one functor,
 * joins them lane by lane with another, and leaves it to fold() to bring the lanes down to one.
 * The macros at the end make the public functions out of pairs of such functors. dotProdRow32f has
 * its own loop and its own order. Rounding depends on the order of additions, so changing it
 * changes results.
 */
#include "stats/row_norms.h"

#include "frame/rows.h"
#include "stats/extremes.h"

namespace vek {

namespace {

struct Plus {
  VEK_INLINE auto operator()(const auto& a, const auto& b) const { return a + b; }
};

// The lanes' upper half joins the lower one until one is left.
template <class T, int N>
T fold(const Lanes<T, N>& lanes, auto join) {
  // Eight floats end as ((0+4) + (2+6)) + ((1+5) + (3+7)).
  if constexpr (N * sizeof(T) > 16) {
    return fold(join(lanes.lo, lanes.hi), join);
  } else {
    T x[N];
    store(x, lanes);
    for (int half = N / 2; half > 0; half /= 2)
      for (int i = 0; i < half; ++i) x[i] = join(x[i], x[i + half]);
    return x[0];
  }
}

template <class Join, class T, class... More>
T reduce(auto value, int32_t len, const T* src, const More*... second) {
  constexpr int N = 32 / sizeof(T);
  constexpr Join join;
  // Zero is neutral for sums and for the largest of magnitudes alike; an empty array returns it.
  Lanes<T, N> lanes = {};
  int32_t i = 0;
  for (; i + N <= len; i += N) lanes = join(lanes, value(load<N>(src + i), load<N>(second + i)...));
  if (i < len) {
    const auto rest = [=](const T* row) { return load<N>(RowSource<T>{row + i}.template first<N>(len - i).elements); };
    T x[N], last[N];
    store(x, lanes);
    store(last, value(rest(src), rest(second)...));
    const T* next = last;
    // The bits of len say how the rest is split. Seven floats left over go four to lanes 0 to 3,
    // two to lanes 0 and 1, and one to lane 0.
    for (int part = N / 2; part > 0; part /= 2)
      if (len & part)
        for (int lane = 0; lane < part; ++lane) x[lane] = join(x[lane], *next++);
    lanes = load<N>(x);
  }
  return fold(lanes, join);
}

struct Magnitude {
  VEK_INLINE auto operator()(const auto& a) const { return magnitude(a); }
  VEK_INLINE auto operator()(const auto& a, const auto& b) const { return magnitude(a - b); }
};
struct Square {
  VEK_INLINE auto operator()(const auto& a) const { return a * a; }
  VEK_INLINE auto operator()(const auto& a, const auto& b) const { return (a - b) * (a - b); }
};

}  // namespace

// Sixteen lanes; short rows and what is left of long ones go in pairs.
float dotProdRow32f(const float* src1, const float* src2, int32_t len) {
  Lanes<float, 16> lanes = {};
  int32_t i = 0;
  for (; i + 16 <= len; i += 16) lanes += load<16>(src1 + i) * load<16>(src2 + i);
  float x[16];
  store(x, lanes);
  const auto product = [=](int32_t i) { return loadOne(src1 + i) * loadOne(src2 + i); };
  for (; i + 2 <= len; i += 2) x[0] += product(i), x[1] += product(i + 1);
  // Short rows have used two lanes only. An odd last product joins the second one first: three
  // elements give (p1 + p2) + p0.
  if (len < 16) return (len % 2 != 0 ? x[1] + product(i) : x[1]) + x[0];
  if (len % 2 != 0) x[0] += product(i);
  const auto quarter = [&](int lane) { return (x[lane] + x[lane + 4]) + (x[lane + 8] + x[lane + 12]); };
  return (quarter(0) + quarter(2)) + (quarter(1) + quarter(3));
}

#define ROW_NORM(name, type, T, Join, Value)                                                                           \
  T norm##name##Row##type(const T* src, int32_t len) { return reduce<Join>(Value(), len, src); }                       \
  T normDiff##name##Row##type(const T* a, const T* b, int32_t len) { return reduce<Join>(Value(), len, a, b); }
#define ROW_NORMS(type, T)                                                                                             \
  ROW_NORM(Inf, type, T, Larger, Magnitude)                                                                            \
  ROW_NORM(L1, type, T, Plus, Magnitude)                                                                               \
  T sumSqrRow##type(const T* src, int32_t len) { return reduce<Plus>(Square(), len, src); }                            \
  T sumSqrDiffRow##type(const T* a, const T* b, int32_t len) { return reduce<Plus>(Square(), len, a, b); }
ROW_NORMS(32f, float)
ROW_NORMS(64f, double)

}  // namespace vek
