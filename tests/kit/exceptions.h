// Callers may let invalid operations, divisions by zero and overflows trap. So does every test; one whose data holds
// infinities or NaNs, or whose results overflow, says so:
//
//   const kit::MaskedExceptions masked;
#pragma once

#include <nmmintrin.h>

namespace kit {

inline constexpr unsigned trappingExceptions = _MM_MASK_INVALID | _MM_MASK_DIV_ZERO | _MM_MASK_OVERFLOW;

inline void letExceptionsTrap() { _mm_setcsr(_MM_MASK_MASK & ~trappingExceptions); }

class MaskedExceptions {
 public:
  MaskedExceptions() : previous_(_mm_getcsr()) { _mm_setcsr(previous_ | _MM_MASK_MASK); }
  ~MaskedExceptions() { _mm_setcsr(previous_); }
  MaskedExceptions(const MaskedExceptions&) = delete;
  MaskedExceptions& operator=(const MaskedExceptions&) = delete;

 private:
  unsigned previous_;
};

}  // namespace kit
