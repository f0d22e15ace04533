// Memory between two pages that may not be touched: one byte read or written beyond it ends the test.
#pragma once

#include <cstddef>
#include <cstdint>

namespace kit {

class GuardedMemory {
 public:
  enum Edge { endsAtGuard, beginsAtGuard };

  GuardedMemory(size_t size, Edge edge);
  ~GuardedMemory();
  GuardedMemory(const GuardedMemory&) = delete;
  GuardedMemory& operator=(const GuardedMemory&) = delete;

  uint8_t* begin() const { return begin_; }
  uint8_t* end() const { return begin_ + size_; }
  size_t size() const { return size_; }

 private:
  size_t size_;
  uint8_t* pages_;
  uint8_t* begin_;
};

// What a caller hands over as a spec, for its initialisation or as a work buffer: exactly as many bytes as the library
// asked for, at an address as odd as callers may choose, and full of signalling NaNs. Whoever takes what it did not
// write for a number causes a floating-point exception.
class CallerMemory {
 public:
  explicit CallerMemory(size_t size, size_t alignment = 1);

  uint8_t* begin() const { return begin_; }
  size_t size() const { return size_; }
  template <class T>
  T* as() const { return reinterpret_cast<T*>(begin_); }

 private:
  size_t size_;
  GuardedMemory memory_;
  uint8_t* begin_;
};

}  // namespace kit
