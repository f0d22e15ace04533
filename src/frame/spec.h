// Specs and work buffers: blocks of the caller's memory. A family has a size query, an initialisation that fills the
// spec, and operations that recognise it and only read it:
//
//   struct FilterSpec {                             // the beginning of the spec; its tables follow
//     uint32_t tag;
//     Table<float> weights;
//   };
//
//   FilterSpec& spec = *alignUp<FilterSpec>(caller, 64);            // initialisation
//   Parts parts(sizeof(FilterSpec));
//   spec.weights = parts.take<float>(count);
//   float* weights = spec.weights.in(spec);
//
//   .require(alignUp<const FilterSpec>(caller, 64)->tag == filterTag, vekStatusSpecMismatch)    // operation
//
// Specs hold distances instead of addresses, so they may be moved by multiples of their alignment.
#pragma once

#include <cstddef>
#include <cstdint>
#include <limits>
#include <type_traits>

#include "vek/types.h"

namespace vek {

constexpr int64_t padded(int64_t size, int64_t unit) { return (size + unit - 1) / unit * unit; }

// The first address from `block` on that is a multiple of `alignment`, a power of two.
template <class T>
T* alignUp(const void* block, uintptr_t alignment) {
  return reinterpret_cast<T*>((reinterpret_cast<uintptr_t>(block) + alignment - 1) & ~(alignment - 1));
}

// An array behind the beginning of a spec.
template <class T>
struct Table {
  uint32_t distance;

  template <class Spec>
  auto* in(Spec& spec) const {
    using Element = std::conditional_t<std::is_const_v<Spec>, const T, T>;
    return reinterpret_cast<Element*>(reinterpret_cast<uintptr_t>(&spec) + distance);
  }
};

// Hands out the parts of a block one after another.
class Parts {
 public:
  explicit Parts(size_t start) : end_(start) {}

  template <class T>
  Table<T> take(size_t count, size_t alignment = alignof(T)) {
    const size_t start = (end_ + alignment - 1) & ~(alignment - 1);
    end_ = start + count * sizeof(T);
    return {(uint32_t)start};
  }
  size_t end() const { return end_; }

 private:
  size_t end_;
};

// The same for a work buffer. It keeps nothing between calls, so its parts are addresses.
class WorkBuffer {
 public:
  explicit WorkBuffer(void* start) : next_(reinterpret_cast<uintptr_t>(start)) {}

  template <class T>
  T* take(size_t count, size_t alignment = alignof(T)) {
    const uintptr_t start = (next_ + alignment - 1) & ~(uintptr_t)(alignment - 1);
    next_ = start + count * sizeof(T);
    return reinterpret_cast<T*>(start);
  }

 private:
  uintptr_t next_;
};

// Whether a size query can report so many bytes.
constexpr bool isReportable(int64_t size) { return size <= std::numeric_limits<int32_t>::max(); }

// The end of a size query: nothing is written where the size can't be told.
inline VekStatus report(int64_t size, int32_t* to, VekStatus tooLarge = vekStatusBufferSizeTooLarge) {
  if (!isReportable(size)) return tooLarge;
  *to = (int32_t)size;
  return vekStatusOk;
}

}  // namespace vek
