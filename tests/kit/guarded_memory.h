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

}  // namespace kit
