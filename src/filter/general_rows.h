#pragma once

#include <cstddef>
#include <cstdint>

namespace vek {

// Rows at equal distances, which the general filter's windows lie over. In a ring, the first row of the memory comes
// after the last.
struct KernelRows {
  ptrdiff_t pitch;
  uintptr_t end = UINTPTR_MAX;
  size_t ring = 0;

  template <class T>
  const T* below(const T* element, int32_t rows) const {
    const uintptr_t address = reinterpret_cast<uintptr_t>(element) + rows * pitch;
    return reinterpret_cast<const T*>(address >= end ? address - ring : address);
  }
};

}  // namespace vek
