// Specs and work buffers: blocks of the caller's memory. A family has a size query, an initialisation that fills the
// spec, and operations that recognise it and only read it:
//
//   struct FilterSpec {                             // the beginning of the spec; its tables follow
//     uint32_t tag;
//     Table<float> weights;
//   };
//
//   FilterSpec& spec = *alignUp<FilterSpec>(caller, 64);            // initialisation
//   Parts parts(sizeof(FilterSpec), specSize(count), 64);           // what the size query reports
//   spec = {filterTag, parts.take<float>(count)};
//   float* weights = spec.weights.in(spec);
//
//   if (Check check = Check().pointers(src, dst, caller).size(roi)) return check;                // operation
//   const auto& spec = *alignUp<const FilterSpec>(caller, 64);
//   if (spec.tag != filterTag) return vekStatusSpecMismatch;
//
// Specs hold distances instead of addresses, so they may be moved by multiples of their alignment.
#pragma once

#include <algorithm>
#include <cmath>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <initializer_list>
#include <limits>
#include <type_traits>

#include "frame/assert.h"
#include "vek/types.h"

namespace vek {

// The first word of every kind of spec, by which operations know it. Programs may keep specs: a kind keeps its value.
#define VEK_SPEC_TAGS(tag)                                                                    \
  tag(complexFft, 25) tag(realFft, 26) tag(complexDft, 27) tag(realDft, 28)                   \
  tag(forwardDct, 31) tag(inverseDct, 32) tag(moment, 33)                                     \
  tag(forwardWaveletC1, 48) tag(inverseWaveletC1, 49)                                         \
  tag(forwardWaveletC3, 50) tag(inverseWaveletC3, 51)                                         \
  tag(firstLut, 0x1234567) tag(lastLut, 0x1234596) /* one for each method, type and layout */ \
  tag(hannFilter, 0x4B617378) tag(lanczosFilter, 0x4B617379)                                  \
  tag(resize, 0x4B617389) tag(resizeYuv420, 0x4B61738A) tag(resizeYuv422, 0x4B61738B)         \
  tag(resize64f, 0x4B61738C) tag(bilateral, 0x4B61738D) tag(gaussThreshold, 0x4B61738E)       \
  tag(hog, 0x4B61738F) tag(generalFilter, 0x4B617390)                                         \
  tag(fftDeconvolutionC1, 0x4B617391) tag(fftDeconvolutionC3, 0x4B617393)                     \
  tag(lucyRichardsonC1, 0x4B6173A1) tag(lucyRichardsonC3, 0x4B6173A3)                         \
  tag(histogram, 0x74736968)

enum SpecTag : uint32_t {
#define VEK_DEFINE_TAG(name, value) name##Tag = value,
  VEK_SPEC_TAGS(VEK_DEFINE_TAG)
#undef VEK_DEFINE_TAG
};

// Never called: two kinds with one value do not compile.
constexpr void distinguishTags(uint32_t tag) {
  switch (tag) {
#define VEK_TELL_TAG(name, value) case value:
    VEK_SPEC_TAGS(VEK_TELL_TAG)
#undef VEK_TELL_TAG
    default: break;
  }
}

constexpr int64_t padded(int64_t size, int64_t unit) { return (size + unit - 1) / unit * unit; }
// The same for products that may overflow.
inline double padded(std::same_as<double> auto size, int unit) { return std::ceil(size / unit) * unit; }

// The first address from `block` on that is a multiple of `alignment`, a power of two.
template <class T>
T* alignUp(const void* block, uintptr_t alignment) {
  return reinterpret_cast<T*>((reinterpret_cast<uintptr_t>(block) + alignment - 1) & ~(alignment - 1));
}

// The beginning of a spec that may lie at any address, as a copy: the block is never read or written in place.
template <class Spec>
Spec readSpec(const void* caller) {
  Spec spec;
  std::memcpy((void*)&spec, caller, sizeof(Spec));
  return spec;
}
template <class Spec>
void writeSpec(void* caller, const Spec& spec) { std::memcpy(caller, (const void*)&spec, sizeof(Spec)); }
inline uint32_t tagOf(const void* caller) { return readSpec<uint32_t>(caller); }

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

// The size of a caller's block, as the size query told it. Where products may overflow, it is worked out in double
// precision.
struct ToldSize {
  int64_t bytes;

  constexpr ToldSize(std::integral auto size) : bytes((int64_t)size) {}
  constexpr ToldSize(double size) : bytes((int64_t)std::min(size, 1e18)) {}
};

// Up to here callers keep the sizes that they know, even where these are far more than is used. Larger ones follow the
// use; what is told for a whole image still serves each of its tiles.
inline constexpr int64_t mostKeptSize = 64 << 20;

// A work buffer for which callers know a size, where `used` bytes are enough.
struct WorkSize {
  double known, used;

  constexpr ToldSize told() const { return std::min(known, std::max<double>(mostKeptSize, used)); }
  // What operations may take: small images, too, show whether `used` is enough.
  constexpr ToldSize taken() const { return std::min(known, used); }
};

// Hands out the parts of a spec one after another, the first `start` bytes from its beginning. All must lie within the
// caller's block, wherever that is: the spec begins at the next multiple of `alignment`.
class Parts {
 public:
  Parts(size_t start, ToldSize told, int64_t alignment) : end_(start), room_(told.bytes - (alignment - 1)) {}

  template <class T>
  Table<T> take(size_t count, size_t alignment = alignof(T)) {
    const size_t start = (end_ + alignment - 1) & ~(alignment - 1);
    end_ = start + count * sizeof(T);
    VEK_ASSERT((int64_t)end_ <= room_);
    return {(uint32_t)start};
  }

 private:
  size_t end_;
  int64_t room_;
};

// The same for a work buffer. It keeps nothing between calls, so its parts are addresses.
class WorkBuffer {
 public:
  WorkBuffer(const void* start, ToldSize told)
      : next_(reinterpret_cast<uintptr_t>(start)), end_((int64_t)next_ + told.bytes) {}

  template <class T>
  T* take(size_t count, size_t alignment = alignof(T)) {
    const uintptr_t start = (next_ + alignment - 1) & ~(uintptr_t)(alignment - 1);
    next_ = start + count * sizeof(T);
    VEK_ASSERT((int64_t)next_ <= end_);
    return reinterpret_cast<T*>(start);
  }
  // What is left, for those who take as much as there is.
  size_t size() const { return (size_t)(end_ - (int64_t)next_); }

 private:
  uintptr_t next_;
  int64_t end_;
};

// Whether a size query can report so many bytes.
constexpr bool isReportable(ToldSize size) {
  return size.bytes >= 0 && size.bytes <= std::numeric_limits<int32_t>::max();
}

// The end of a size query: writes all its sizes, or none where one can't be told.
struct Report {
  ToldSize size;
  int32_t* to;
};
inline VekStatus report(std::initializer_list<Report> reports, VekStatus tooLarge = vekStatusBufferSizeTooLarge) {
  for (const Report& r : reports) if (!isReportable(r.size)) return tooLarge;
  for (const Report& r : reports) *r.to = (int32_t)r.size.bytes;
  return vekStatusOk;
}
inline VekStatus report(ToldSize size, int32_t* to, VekStatus tooLarge = vekStatusBufferSizeTooLarge) {
  return report({{size, to}}, tooLarge);
}

}  // namespace vek
