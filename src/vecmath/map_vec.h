// What the elementary functions share: the checks, the control register and the walk over the arrays. A function is a
// type with three static members on lanes:
//
//   value(x...)          its values
//   isSpecial(x...)      a mask of the lanes for which value() does not hold
//   mend(x..., mask, y)  puts those lanes of y right; returns the code of each lane, 0 where it has none
//
// mend() gets whole groups too, so that images full of zeros or overflows stay quick.
#pragma once

#include <algorithm>

#include "frame/fp_control.h"
#include "frame/lanes.h"
#include "vecmath/vecmath.h"
#include "vek/types.h"

namespace vek {

// Masks all floating-point exceptions. What the functions raise does not reach the caller.
class MaskedExceptions {
 public:
  MaskedExceptions() : previous_(getMxcsr()) {
    if (!wereMasked()) restoreMxcsr(previous_ | masks);
  }
  ~MaskedExceptions() {
    __asm__ volatile("fnclex");
    if (!wereMasked()) restoreMxcsr(previous_);
    else if (const uint32_t now = getMxcsr(); now & flags) restoreMxcsr(now & ~flags);
  }
  MaskedExceptions(const MaskedExceptions&) = delete;
  MaskedExceptions& operator=(const MaskedExceptions&) = delete;

 private:
  static constexpr uint32_t masks = 0x1F80, flags = 0x1F;  // all flags but precision
  bool wereMasked() const { return (previous_ & masks) == masks; }
  uint32_t previous_;
};

// The rare way out of a group; returns the status after it.
template <class Fn, class T, int N, class... X>
[[gnu::noinline]] int32_t mendLanes(int32_t status, Lanes<T, N>& y, const Mask<T, N>& mask, const X&... x) {
  SignedOf<T> codes[N];
  store(codes, Fn::mend(x..., mask, y));
  for (const auto code : codes) {
    if (code != 0) status = (int32_t)code;
  }
  return status;
}

template <class Fn, int N, class T, class... S>
[[gnu::noinline]] int32_t mapGroups(T* dst, size_t n, const S*... src) {
  int32_t status = 0;
  const auto group = [&](const auto&... x) __attribute__((always_inline)) {
    const auto y = Fn::value(x...);
    const auto mask = Fn::isSpecial(x...);
    if (!anySet(mask)) [[likely]] return y;
    auto mended = y;
    status = mendLanes<Fn>(status, mended, mask, x...);
    return mended;
  };
  size_t i = 0;
  for (; i + N <= n; i += N) store(dst + i, group(load<N>(src + i)...));
  if (i < n) {
    const size_t bytes = (n - i) * sizeof(T);
    const auto rest = [=](const T* from) {
      auto x = broadcast<N>((T)0.75);  // special to no function
      std::memcpy((void*)&x, (const void*)from, bytes);
      return x;
    };
    const auto y = group(rest(src + i)...);
    std::memcpy((void*)(dst + i), &y, bytes);
  }
  return status;
}

// dst[i] = Fn(src[i]...), N lanes at a time; src may be dst.
template <class Fn, int N = 4, class T, class... S>
int32_t mapVec(T* dst, int32_t n, const S*... src) {
  if (n < 1) return vekStatusInvalidSize;
  if ((... || !src) || !dst) return vekStatusNullPointer;
  const MaskedExceptions scope;
  return mapGroups<Fn, N>(dst, (size_t)n, src...);
}

// table[index] in each lane.
template <int N>
VEK_INLINE Lanes<float, N> lookUp(const float* table, const Lanes<int32_t, N>& index) {
  return eachRegister<float>(
      [=](auto i) { return Vector<float>{table[i[0]], table[i[1]], table[i[2]], table[i[3]]}; }, index);
}

// The polynomial with these coefficients, the highest first.
template <class T, int N, class... C>
VEK_INLINE Lanes<T, N> polynomial(const Lanes<T, N>& x, T highest, T next, C... rest) {
  auto sum = x * highest + next;
  ((sum = sum * x + rest), ...);
  return sum;
}

template <int N>
VEK_INLINE Lanes<float, N> magnitude(const Lanes<float, N>& x) {
  return bitsAs<float>(bitsAs<int32_t>(x) & broadcast<N>(0x7FFFFFFF));
}

}  // namespace vek
