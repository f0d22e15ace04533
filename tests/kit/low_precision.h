// Programs that draw often have x87 registers round to 24 bits. No result of the library may show it.
#pragma once

#include <cstdint>

namespace kit {

inline uint16_t x87ControlWord() {
  uint16_t word;
  __asm__ volatile("fnstcw %0" : "=m"(word));
  return word;
}

// Calls f() as such a program does. Returns whether its control word was still there afterwards.
bool inLowPrecision(auto f) {
  const auto set = [](uint16_t word) { __asm__ volatile("fldcw %0" : : "m"(word) : "memory"); };
  const uint16_t previous = x87ControlWord(), low = previous & ~0x0300;
  set(low);
  f();
  const bool isKept = x87ControlWord() == low;
  set(previous);
  return isKept;
}

}  // namespace kit
