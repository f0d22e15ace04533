#pragma once

#include <vector>

// One element, and the same among others: results depend neither on the count nor on the place.
template <class D, class S, class F>
std::vector<D> repeated(F f, S value, int count) {
  std::vector<S> src(count, value);
  std::vector<D> dst(count);
  f(src.data(), dst.data(), count);
  return dst;
}
