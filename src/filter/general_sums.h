// The sums under the general filter's windows, for a row of them.
#pragma once

#include <cstddef>
#include <cstdint>

#include "filter/general_kernel.h"

namespace vek {

// Rows at equal distances, from the first one under a row of windows on. In a ring, the first row of the memory comes
// after the last.
struct KernelRows {
  const uint8_t* first;
  ptrdiff_t pitch;
  uintptr_t end = UINTPTR_MAX;
  size_t ring = 0;

  template <class T>
  const T* below(const T* element, int32_t rows) const {
    const uintptr_t address = reinterpret_cast<uintptr_t>(element) + rows * pitch;
    return reinterpret_cast<const T*>(address >= end ? address - ring : address);
  }
};

// Integers are worked on in rows of another form, in which elements stand for the source's samples: floats, or samples
// together with those above them, which makes 16 bytes of neighbours in a column for each 16 bytes of a kernel's pairs.
template <class T>
struct RowForms {
  static void toFloats(const T* row, void* to, size_t n);
  // `above` is the row before `row`; for the first one, any.
  static void toWords(const T* above, const T* row, void* to, size_t n);
  static void toBytes(const T* above, const T* row, void* to, size_t n);  // for 8u
};

// Which order the additions of a row of floats have. Every order but that of trees goes from left to right; kernels of
// width 5, 9, 13, ... add the last five products of some of their rows another way.
struct AdditionOrder {
  bool byTrees;
  int32_t firstPaired, endPaired;  // rows of the kernel

  // For row `i` of a piece of n rows.
  AdditionOrder(const GeneralKernel& kernel, bool byTrees, int32_t i, int32_t n);
};

// sums[i] = the sum under the window whose first sample is element first + i of the first row, for n of them. Up to 31
// more are written, to a multiple of 32 at most, and their windows read. Neighbours in a row are `channels` elements
// apart.
void sumFloats(const GeneralKernel& kernel, const KernelRows& rows, int32_t channels, AdditionOrder order, size_t first,
               size_t n, float* sums);
void sumBytes(const GeneralKernel& kernel, const KernelRows& rows, int32_t channels, size_t first, size_t n,
              int32_t* sums);
// The same, divided by a power of two up to 256. Only n pixels are written.
void filterBytes(const GeneralKernel& kernel, const KernelRows& rows, int32_t channels, size_t first, size_t n,
                 uint8_t* dst);
void sumWords(const GeneralKernel& kernel, const KernelRows& rows, int32_t channels, size_t first, size_t n,
              int32_t* sums);
void sumDoubles(const GeneralKernel& kernel, const KernelRows& rows, int32_t channels, size_t first, size_t n,
                double* sums);

// The same for images of floats, in the order of additions that their layout has. Nothing else is read or written.
template <int Channels>
void sumImageFloats(const GeneralKernel& kernel, const KernelRows& rows, size_t n, float* dst);

}  // namespace vek
