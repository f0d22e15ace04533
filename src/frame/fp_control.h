// The floating-point control register (MXCSR) of the calling thread: it belongs to the caller, so whoever changes it
// puts it back.
#pragma once

#include <immintrin.h>

#include <cstdint>

namespace vek {

inline constexpr uint32_t roundToNearest = 0, roundDown = 0x2000, roundUp = 0x4000, roundTowardZero = 0x6000;
inline constexpr uint32_t roundingBits = 0x6000;
inline constexpr uint32_t exceptionMasks = 0x1F80;

inline uint32_t getMxcsr() { return _mm_getcsr(); }
inline void restoreMxcsr(uint32_t previous) { _mm_setcsr(previous); }

// Sets the bits under the mask; returns the whole previous register.
inline uint32_t setMxcsrMasked(uint32_t value, uint32_t mask) {
  const uint32_t previous = _mm_getcsr();
  _mm_setcsr((previous & ~mask) | (value & mask));
  return previous;
}

// The same for the rounding bits, written only where they change.
inline uint32_t setRoundingMode(uint32_t rounding) {
  const uint32_t previous = _mm_getcsr();
  if ((previous & roundingBits) != rounding) _mm_setcsr((previous & ~roundingBits) | rounding);
  return previous;
}

// Holds bits of the register for a scope and then restores all of it. The compiler may move arithmetic across the
// change: do the work in a function that is not inlined into the scope.
class FpScope {
 public:
  FpScope(uint32_t value, uint32_t mask) : previous_(setMxcsrMasked(value, mask)) {}
  explicit FpScope(uint32_t rounding) : previous_(setRoundingMode(rounding)) {}
  ~FpScope() { restoreMxcsr(previous_); }
  FpScope(const FpScope&) = delete;
  FpScope& operator=(const FpScope&) = delete;

 private:
  uint32_t previous_;
};

// For integers that are computed as floats: a caller who lets floating-point exceptions trap gets none from these.
class HiddenExceptions : FpScope {
 public:
  HiddenExceptions() : FpScope(exceptionMasks, exceptionMasks) {}
  explicit HiddenExceptions(uint32_t rounding)
      : FpScope(rounding | exceptionMasks, roundingBits | exceptionMasks) {}
};

// For operations whose status tells of invalid operations and divisions by zero: the flags of these stay the caller's.
class KeptFlags {
 public:
  KeptFlags() : previous_(_mm_getcsr()) {}
  ~KeptFlags() { _mm_setcsr((_mm_getcsr() & ~flags) | (previous_ & flags)); }
  KeptFlags(const KeptFlags&) = delete;
  KeptFlags& operator=(const KeptFlags&) = delete;

 private:
  static constexpr uint32_t flags = _MM_EXCEPT_INVALID | _MM_EXCEPT_DIV_ZERO;
  uint32_t previous_;
};

// These look at the bits alone, so a signalling NaN raises nothing.
inline bool isFinite64f(const double& x) {
  uint64_t bits;
  __builtin_memcpy(&bits, &x, 8);
  return (bits >> 52 & 0x7FF) != 0x7FF;
}
inline bool isNan64f(const double& x) {
  uint64_t bits;
  __builtin_memcpy(&bits, &x, 8);
  return bits << 1 > 0xFFE0000000000000;
}

}  // namespace vek
