// The general filter's sums of floats. A few products are added for all windows in a row, and then the next few: their
// coefficients stay in registers, and what is read for one window serves its neighbours.
//
// An order says how the products p(0), p(1), ... of some columns join the sum a of those before:
//
//   struct PairLast {
//     VEK_INLINE auto operator()(auto a, auto p) const { return a + p(0) + (p(1) + p(2)); }
//   };
//   addColumns<channels, 3, PairLast>(weights, samples, step, earlier, to, n);
#pragma once

#include "filter/general_kernel.h"
#include "filter/general_rows.h"
#include "frame/lane_moves.h"

namespace vek {

// A coefficient in all lanes, as a kernel keeps it.
using Weight = Lanes<float, 4>;
inline const Weight* weightsOf(const GeneralKernel& kernel) {
  return reinterpret_cast<const Weight*>(kernel.weights.in(kernel));
}

// --- Windows ----------------------------------------------------------------------------------------------------

// The samples under N windows side by side, `offset` elements on.
template <int N>
struct Samples {
  const float* samples;
  VEK_INLINE Lanes<float, N> operator[](ptrdiff_t offset) const { return load<N>(samples + offset); }
};

// The same with fewer loads, which take most of the time: what lies under four windows and under the next four serves
// offsets up to four, and then the next four.
template <int Step>
struct SharedSamples {
  const float* samples;
  Lanes<float, 4> here, next;

  VEK_INLINE Lanes<float, 4> operator[](ptrdiff_t offset) const {
    if (offset == 0) return here;
    if (offset == 2) return lanesFrom<2>(here, next);
    // Of one channel both offsets are used, and a second move would take longer than the load.
    if (offset == 3 && Step > 1) return lanesFrom<3>(here, next);
    if (offset == 4) return next;
    return load<4>(samples + offset);
  }
};

// From one of a kernel's columns to the next it is `Step` elements, as many as there are channels; or 0 where columns
// lie apart, as far as is told.
//
// f(i, product) for n windows, some at a time: product(c) is what column c of a row adds to those from window i on.
template <int Step, int Columns>
VEK_INLINE void forEachWindow(const Weight* weights, const float* samples, ptrdiff_t told, size_t n, auto f) {
  Vector<float> held[Columns];
  VEK_UNROLL for (int c = 0; c < Columns; ++c) held[c] = weights[c].v;
  // What colours share takes registers, too: they have the fifth coefficient and those after it in memory.
  const auto run = [&](size_t i, const auto& windows) {
    f(i, [&](int c) {
      return decltype(windows[0]){windows[c * (Step > 0 ? Step : told)].v *
                                  (Step < 2 || c < 4 ? held[c] : weights[c].v)};
    });
  };
  size_t i = 0;
  if constexpr (Step == 0) {
    for (; i + 8 <= n; i += 8) run(i, Samples<4>{samples + i}), run(i + 4, Samples<4>{samples + i + 4});
  } else if (n >= 12) {
    using Shared = SharedSamples<Step>;
    auto here = load<4>(samples);
    for (; i + 12 <= n; i += 8) {
      const auto next = load<4>(samples + i + 4);
      run(i, Shared{samples + i, here, next});
      here = load<4>(samples + i + 8);
      run(i + 4, Shared{samples + i + 4, next, here});
    }
  }
  for (; i + 4 <= n; i += 4) run(i, Samples<4>{samples + i});
  for (; i < n; ++i) run(i, Samples<1>{samples + i});
}

// --- Earlier sums -----------------------------------------------------------------------------------------------

// The sum of earlier products at one place, in aligned memory so that it may be an operand there; or none.
struct EarlierSum {
  const float* sum;

  template <int N>
  VEK_INLINE friend Lanes<float, N> operator+(EarlierSum a, const Lanes<float, N>& x) {
    if constexpr (N == 4) return {x.v + *reinterpret_cast<const Vector<float>*>(a.sum)};
    else return load<N>(a.sum) + x;
  }
};
struct NoSum {
  VEK_INLINE friend auto operator+(NoSum, const auto& x) { return x; }
};

// f(at), where at(i) is the earlier sum of window i.
VEK_INLINE void withEarlier(const float* sums, auto f) {
  if (sums == nullptr) f([](size_t) { return NoSum(); });
  else f([=](size_t i) { return EarlierSum{sums + i}; });
}

// --- Sums -------------------------------------------------------------------------------------------------------

// to = n sums of `earlier` ones, if there are any, and the products of some columns of a row.
template <int Step, int Columns, class Order>
[[gnu::noinline, gnu::flatten]] void addColumns(const Weight* weights, const float* samples, ptrdiff_t step,
                                                const float* earlier, float* to, size_t n) {
  withEarlier(earlier, [=](auto at) {
    forEachWindow<Step, Columns>(weights, samples, step, n, [=](size_t i, auto product) {
      store(to + i, Order()(at(i), product));
    });
  });
}

// The same for products from any places, one after another.
struct ProductFrom {
  const Weight* weight;
  const float* samples;
};
template <int Count>
[[gnu::noinline, gnu::flatten]] void addProducts(const ProductFrom* products, const float* earlier, float* to,
                                                 size_t n) {
  const float* from[Count];
  Vector<float> held[Count];
  VEK_UNROLL for (int k = 0; k < Count; ++k) from[k] = products[k].samples, held[k] = products[k].weight->v;
  withEarlier(earlier, [=](auto at) {
    const auto add = [=]<int N>(std::integral_constant<int, N>, size_t i) {
      const auto product = [=](int k) { return Lanes<float, N>{load<N>(from[k] + i).v * held[k]}; };
      auto sum = at(i) + product(0);
      VEK_UNROLL for (int k = 1; k < Count; ++k) sum += product(k);
      store(to + i, sum);
    };
    size_t i = 0;
#pragma GCC unroll 2
    for (; i + 4 <= n; i += 4) add(std::integral_constant<int, 4>(), i);
    for (; i < n; ++i) add(std::integral_constant<int, 1>(), i);
  });
}

// Some rows and columns of a kernel, and the samples under them in the first of a row of windows.
struct KernelPart {
  VekImageSize size;
  const Weight* weights;
  int32_t pitch;  // from one row of these to the next
  const float* samples;
  KernelRows rows;
  ptrdiff_t step;  // from one column to the next

  KernelPart from(int32_t x, int32_t y, VekImageSize size) const {
    const float* const first = rows.below(samples, y) + x * step;
    return {size, weights + (size_t)y * pitch + x, pitch, first, rows, step};
  }
};

// dst = n sums of `earlier` ones and all products, row after row from left to right. Kernels of one or two columns have
// this order in all images; there, the products of some rows together are worth the registers. `memory` is aligned, and
// has room for the sums.
inline void addInTurn(const KernelPart& kernel, const float* earlier, size_t n, float* memory, float* dst) {
  constexpr int32_t most = 5;
  static constexpr decltype(&addProducts<1>) add[] = {nullptr,        addProducts<1>, addProducts<2>,
                                                      addProducts<3>, addProducts<4>, addProducts<5>};
  ProductFrom row = {kernel.weights, kernel.samples};
  int32_t c = 0;
  for (int32_t left = kernel.size.width * kernel.size.height, count; left > 0; left -= count, earlier = memory) {
    count = left <= most ? left : left < 2 * most ? (left + 1) / 2 : most;
    ProductFrom products[most];
    for (int32_t k = 0; k < count; ++k) {
      products[k] = {row.weight + c, row.samples + c * kernel.step};
      if (++c == kernel.size.width) c = 0, row = {row.weight + kernel.pitch, kernel.rows.below(row.samples, 1)};
    }
    add[count](products, earlier, left == count ? dst : memory, n);
  }
}

}  // namespace vek
