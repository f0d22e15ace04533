// What rows come to, in their own precision. The order is fixed: two registers of lanes, of which the first ones take
// what is left behind the last whole block.
#pragma once

#include "frame/rows.h"

namespace vek {

// The lanes' upper half joins the lower one until one is left.
template <class T, int N>
T fold(const Lanes<T, N>& lanes, auto join) {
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

// The values of all elements, or of those of several rows, joined: value(lanes...).
template <class Join, class T, class... More>
T reduceRow(auto value, int32_t len, const T* src, const More*... second) {
  constexpr int N = 32 / sizeof(T);
  constexpr Join join;
  Lanes<T, N> lanes = {};
  int32_t i = 0;
  for (; i + N <= len; i += N) lanes = join(lanes, value(load<N>(src + i), load<N>(second + i)...));
  if (i < len) {
    const auto rest = [=](const T* row) { return load<N>(RowSource<T>{row + i}.template first<N>(len - i).elements); };
    T x[N], last[N];
    store(x, lanes);
    store(last, value(rest(src), rest(second)...));
    const T* next = last;
    for (int part = N / 2; part > 0; part /= 2)
      if (len & part)
        for (int lane = 0; lane < part; ++lane) x[lane] = join(x[lane], *next++);
    lanes = load<N>(x);
  }
  return fold(lanes, join);
}

float dotProdRow32f(const float* src1, const float* src2, int32_t len);
float sumSqrRow32f(const float* src, int32_t len);

}  // namespace vek
