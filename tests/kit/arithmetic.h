// What callers may set in the floating-point control register beside exceptions: how results are rounded, and whether
// tiny ones become 0.
//
//   const kit::Arithmetic up(_MM_ROUND_UP);  // until the end of the block
#pragma once

#include <pmmintrin.h>

namespace kit {

class Arithmetic {
 public:
  explicit Arithmetic(unsigned bits) : previous_(_mm_getcsr()) { _mm_setcsr((previous_ & ~_MM_ROUND_MASK) | bits); }
  ~Arithmetic() { _mm_setcsr(previous_); }
  Arithmetic(const Arithmetic&) = delete;
  Arithmetic& operator=(const Arithmetic&) = delete;

 private:
  unsigned previous_;
};

// f() under each of the settings that are not the usual one.
template <class F>
void inEachArithmetic(F f) {
  for (const unsigned bits : {_MM_ROUND_UP, _MM_ROUND_DOWN, _MM_ROUND_TOWARD_ZERO,
                              _MM_FLUSH_ZERO_ON | _MM_DENORMALS_ZERO_ON}) {
    const Arithmetic set(bits);
    f();
  }
}

}  // namespace kit
