// The calling thread's floating-point control register (MXCSR). It belongs to the caller: rounding mode, exceptions
// that trap, and the flags of those that were raised. An operation that needs it otherwise borrows it for a scope.
#pragma once

#include <nmmintrin.h>

#include <cstdint>
#include <type_traits>
#include <utility>

#include "vek/types.h"

namespace vek {

inline constexpr uint32_t roundToNearest = 0, roundDown = 0x2000, roundUp = 0x4000, roundTowardZero = 0x6000;
inline constexpr uint32_t roundingBits = 0x6000;
inline constexpr uint32_t exceptionMasks = 0x1F80;
inline constexpr uint32_t exceptionFlags = 0x003F;
inline constexpr uint32_t invalidFlag = 0x0001, zeroDivideFlag = 0x0004, underflowFlag = 0x0010;
inline constexpr uint32_t underflowMask = 0x0800, flushToZero = 0x8000;
inline constexpr uint32_t denormalsAreZero = 0x0040;

// The mode for a caller's choice. Where halves go away from 0, that is the operation's work.
constexpr uint32_t modeFor(VekRounding rounding) {
  return rounding == vekRoundNearestEven ? roundToNearest : roundTowardZero;
}

inline uint32_t getMxcsr() { return _mm_getcsr(); }
inline void restoreMxcsr(uint32_t previous) { _mm_setcsr(previous); }

// Sets the bits under the mask, written only where they change; returns the whole previous register.
inline uint32_t setMxcsrMasked(uint32_t value, uint32_t mask) {
  const uint32_t previous = _mm_getcsr();
  if (((previous ^ value) & mask) != 0) _mm_setcsr((previous & ~mask) | (value & mask));
  return previous;
}

// Holds the bits under the mask. At its end the caller has these back, and the flags that it hides: what raised them
// was none of the caller's business. The compiler may move arithmetic across the change: do the work in a function that
// is not inlined into the scope.
class FpScope {
 public:
  FpScope(uint32_t value, uint32_t mask, uint32_t hiddenFlags = exceptionFlags)
      : previous_(setMxcsrMasked(value, mask)), restored_(mask | hiddenFlags) {}
  explicit FpScope(uint32_t rounding) : FpScope(rounding, roundingBits) {}
  // Always written: behind a branch, the compiler would put calls whose results are used after the scope.
  ~FpScope() { restoreMxcsr((getMxcsr() & ~restored_) | (previous_ & restored_)); }
  FpScope(const FpScope&) = delete;
  FpScope& operator=(const FpScope&) = delete;

 private:
  uint32_t previous_, restored_;
};

// For integers that are computed as floats: a caller who lets floating-point exceptions trap gets none from these, and
// finds the flags as they were.
struct HiddenExceptions : FpScope {
  HiddenExceptions() : FpScope(exceptionMasks, exceptionMasks) {}
  explicit HiddenExceptions(uint32_t rounding) : FpScope(rounding | exceptionMasks, roundingBits | exceptionMasks) {}
};

// For the weights of source pixels: those too small for a normal number are 0, and raise no exception.
struct TinyIsZero : FpScope {
  TinyIsZero() : FpScope(flushToZero | underflowMask, flushToZero | underflowMask, underflowFlag) {}
};

// For what must be the same whatever the caller has set, such as a size that is told now and needed later.
struct DefaultArithmetic : FpScope {
  DefaultArithmetic()
      : FpScope(roundToNearest | exceptionMasks, roundingBits | exceptionMasks | flushToZero | denormalsAreZero) {}
};

// Runs minima and maxima of elements of type T, one row after another: as run(std::false_type()), or where these meet a
// float that is no number, as run(std::true_type()), which may take longer and order equal floats in another way. What
// one row had is expected of the next; where that was wrong, it is run again. The loops need not look for such floats:
// the processor flags them as invalid operations. They are in functions that are not inlined; the caller's flags are
// kept.
template <class T>
class CareForNans {
 public:
  void operator()(auto run) {
    if constexpr (std::is_integral_v<T>) {
      run(std::false_type());
    } else {
      const bool wasFlagged = (getMxcsr() & invalidFlag) != 0;
      if (wasFlagged) setMxcsrMasked(0, invalidFlag);
      const auto runAsExpected = [&] { areExpected_ ? run(std::true_type()) : run(std::false_type()); };
      runAsExpected();
      const bool areThere = (getMxcsr() & invalidFlag) != 0;
      if (areThere != std::exchange(areExpected_, areThere)) runAsExpected();
      if (wasFlagged) setMxcsrMasked(invalidFlag, invalidFlag);
    }
  }

 private:
  bool areExpected_ = false;
};

}  // namespace vek
