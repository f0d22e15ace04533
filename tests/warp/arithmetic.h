// What callers may set in the floating-point control register beside exceptions: how results are rounded, and whether
// tiny ones become 0.
#pragma once

#include <pmmintrin.h>

namespace warp {

// f() under each of the settings that are not the usual one.
template <class F>
void inEachArithmetic(F f) {
  for (const unsigned bits : {_MM_ROUND_UP, _MM_ROUND_DOWN, _MM_ROUND_TOWARD_ZERO,
                              _MM_FLUSH_ZERO_ON | _MM_DENORMALS_ZERO_ON}) {
    const unsigned before = _mm_getcsr();
    _mm_setcsr(before | bits);
    f();
    _mm_setcsr(before);
  }
}

}  // namespace warp
