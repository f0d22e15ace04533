// One operation on lanes for all elements of an array.
#pragma once

#include <algorithm>
#include <cmath>

#include "frame/rows.h"

namespace vek {

template <class D, class Op, class... S>
void mapArray(Op&& op, D* dst, int32_t len, const S*... src) {
  mapRow<C1, lanesFor<D, S...>>(op, dst, (size_t)len, RowSource<S>{src}...);
}

// 2^exponent for results that are scaled: beyond these limits they stay the same.
inline double powerOfTwo(int32_t exponent) { return std::ldexp(1.0, std::clamp(exponent, -100, 100)); }

}  // namespace vek
