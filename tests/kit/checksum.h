// One number for many results of which callers know every bit:
//
//   kit::Checksum sum;
//   dst.forEach([&](int, int, int, float& value) { sum.add(value); });
//   EXPECT_EQ(sum, 0x1234abcd);
#pragma once

#include <cstdint>
#include <cstring>
#include <ostream>
#include <type_traits>

namespace kit {

class Checksum {
 public:
  template <class T>
    requires std::is_arithmetic_v<T>
  void add(T number) {
    uint64_t bits = 0;
    std::memcpy(&bits, &number, sizeof(T));
    mix((uint32_t)bits);
    if (sizeof(T) == 8) mix((uint32_t)(bits >> 32));
  }

  friend bool operator==(const Checksum& a, uint32_t b) { return a.sum_ == b; }
  friend std::ostream& operator<<(std::ostream& out, const Checksum& a) {
    return out << "0x" << std::hex << a.sum_ << std::dec;
  }

 private:
  void mix(uint32_t word) {
    sum_ = (sum_ ^ word) * 16777619u;
    sum_ ^= sum_ >> 15;  // or two signs would cancel each other
  }

  uint32_t sum_ = 2166136261u;
};

}  // namespace kit
