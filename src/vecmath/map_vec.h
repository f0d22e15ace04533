// What the elementary functions share: the checks, the control register and the walk over the arrays. A function is a
// type with three static members on groups of four:
//
//   value(x...)          its values
//   isSpecial(x...)      a mask of the lanes for which value() does not hold
//   mend(x..., mask, y)  puts those lanes of y right; returns the code of each lane, 0 where it has none
//
// mend() works on groups too, so that images full of zeros or overflows stay quick.
#pragma once

#include "frame/fp_control.h"
#include "frame/lanes.h"
#include "vecmath/vecmath.h"
#include "vek/types.h"

namespace vek {

template <class T>
using Group = Lanes<T, 4>;
using Floats = Group<float>;
using Doubles = Group<double>;

// --- Vocabulary of the functions ------------------------------------------------------------------------------

// table[index] in each lane.
template <class T, int N>
VEK_INLINE Lanes<T, N> lookUp(const T* table, const Lanes<SignedOf<T>, N>& index) {
  return eachRegister<T>(
      [=](auto i) {
        if constexpr (sizeof(T) == 4) return Vector<T>{table[i[0]], table[i[1]], table[i[2]], table[i[3]]};
        else return Vector<T>{table[i[0]], table[i[1]]};
      },
      index);
}

// y[i] = f(x[i]...) for the lanes of the mask, and for no others: f may be the C library's, whose exceptions on x87
// registers are not masked.
template <class T, class F, class... X>
void forLanes(const Mask<T, 4>& mask, Group<T>& y, F f, const X&... x) {
  SignedOf<T> wanted[4];
  T result[4];
  store(wanted, mask);
  store(result, y);
  const auto lane = [](const Group<T>& a, int i) {
    T values[4];
    store(values, a);
    return values[i];
  };
  for (int i = 0; i < 4; ++i) {
    if (wanted[i]) result[i] = f(lane(x, i)...);
  }
  y = load<4>(result);
}

// --- The walk -------------------------------------------------------------------------------------------------

// HiddenExceptions for the elementary functions: here callers know that no flag but `inexact` is set afterwards, not
// even one that was set before, and none at all of the x87 registers.
class ClearedExceptions {
 public:
  ClearedExceptions() : previous_(getMxcsr()) {
    if (!wereMasked()) restoreMxcsr(previous_ | exceptionMasks);
  }
  ~ClearedExceptions() {
    __asm__ volatile("fnclex");
    if (!wereMasked()) restoreMxcsr(previous_);
    else if (const uint32_t now = getMxcsr(); now & flags) restoreMxcsr(now & ~flags);
  }
  ClearedExceptions(const ClearedExceptions&) = delete;
  ClearedExceptions& operator=(const ClearedExceptions&) = delete;

 private:
  static constexpr uint32_t flags = exceptionFlags & ~0x20;  // without `inexact`
  bool wereMasked() const { return (previous_ & exceptionMasks) == exceptionMasks; }
  uint32_t previous_;
};

// The last code other than 0, or 0.
template <class T>
int32_t lastCode(const Group<T>& codes) {
  T code[4];
  store(code, codes);
  for (int i = 3; i > 0; --i)
    if (code[i] != 0) return (int32_t)code[i];
  return (int32_t)code[0];
}

template <class Fn, class T, class... S>
[[gnu::noinline]] int32_t mapGroups(T* dst, size_t n, const S*... src) {
  Group<SignedOf<T>> codes{};  // of the last group that has any
  const auto mended = [&](auto y, const auto&... x) __attribute__((always_inline)) {
    if (const auto mask = Fn::isSpecial(x...); anySet(mask))
      if (const auto own = Fn::mend(x..., mask, y); anySet(own)) codes = own;
    return y;
  };
  const auto group = [&](const auto&... x) __attribute__((always_inline)) { return mended(Fn::value(x...), x...); };
  size_t i = 0;
  // Where registers reach, two groups side by side: the steps of one wait for each other.
  if constexpr (requires { Fn::value(load<8>(src)...); })
    for (; i + 8 <= n; i += 8) {
      const auto y = Fn::value(load<8>(src + i)...);
      if (anySet(Fn::isSpecial(load<8>(src + i)...))) [[unlikely]] {
        store(dst + i, mended(y.lo, load<4>(src + i)...));
        store(dst + i + 4, mended(y.hi, load<4>(src + i + 4)...));
      } else {
        store(dst + i, y);
      }
    }
  for (; i + 4 <= n; i += 4) store(dst + i, group(load<4>(src + i)...));
  if (i < n) {
    const size_t bytes = (n - i) * sizeof(T);
    struct Padded {
      T values[4] = {0.75, 0.75, 0.75, 0.75};  // special to no function
      Padded(const T* from, size_t bytes) { std::memcpy(values, (const void*)from, bytes); }
    };
    T last[4];
    const int32_t code = mapGroups<Fn>(last, 4, Padded(src + i, bytes).values...);
    std::memcpy((void*)(dst + i), last, bytes);
    if (code != 0) return code;
  }
  return anySet(codes) ? lastCode(codes) : 0;
}

// dst[i] = Fn(src[i]) or Fn(src1[i], src2[i]); the destination may be a source.
template <class Fn, class T>
int32_t mapVec(const T* src, T* dst, int32_t n) {
  if (n < 1) return vekStatusInvalidSize;
  if (!src || !dst) return vekStatusNullPointer;
  const ClearedExceptions scope;
  return mapGroups<Fn>(dst, (size_t)n, src);
}
template <class Fn, class T>
int32_t mapVec(const T* src1, const T* src2, T* dst, int32_t n) {
  if (n < 1) return vekStatusInvalidSize;
  if (!src1 || !src2 || !dst) return vekStatusNullPointer;
  const ClearedExceptions scope;
  return mapGroups<Fn>(dst, (size_t)n, src1, src2);
}

}  // namespace vek
