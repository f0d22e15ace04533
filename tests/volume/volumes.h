// Test volumes: whole blocks against a guard page, which can also be had as arrays of planes.
#pragma once

#include <cstring>
#include <ostream>
#include <random>
#include <span>
#include <vector>

#include "kit/guarded_memory.h"
#include "vek/volume.h"

namespace kit {

// Keeps a three-dimensional block of voxels in one guarded allocation and lets tests fill, read,
// compare and print it. The constructor derives both strides from the size and the gap, and
// address() turns a voxel's place into a byte address with them; reading, setting and forEach()
// all go through it. Values are moved by memcpy because a gap need not be a multiple of sizeof(T).
template <class T>
class TestVolume {
 public:
  // `gap` is the bytes between rows and between planes.
  explicit TestVolume(VekVolumeSize size, int gap = 0, GuardedMemory::Edge edge = GuardedMemory::endsAtGuard)
      : size_(size), edge_(edge), gap_(gap), stride_(size.width * (int)sizeof(T) + gap),
        planeStride_(size.height * stride_ + gap),
        memory_((size_t)planeStride_ * (size.depth - 1) + (size_t)stride_ * (size.height - 1) + size.width * sizeof(T),
                edge) {
    for (int z = 0; z < size.depth; ++z) planes_.push_back(reinterpret_cast<T*>(memory_.begin() + z * planeStride_));
  }
  // Delegating gives the copy memory of its own and a planes_ that points into it; copied pointers
  // would lead into the other volume.
  TestVolume(const TestVolume& other) : TestVolume(other.size_, other.gap_, other.edge_) {
    std::memcpy(memory_.begin(), other.memory_.begin(), memory_.size());
  }

  // Any bits at all; for floats, values from -1000 to 1000.
  static TestVolume random(VekVolumeSize size, unsigned seed, int gap = 0,
                           GuardedMemory::Edge edge = GuardedMemory::endsAtGuard) {
    TestVolume volume(size, gap, edge);
    std::mt19937 generator(seed);
    for (uint8_t& byte : std::span(volume.memory_.begin(), volume.memory_.size())) byte = (uint8_t)generator();
    // Random bits could form NaNs, so float voxels are overwritten; a remainder of 1234567 becomes
    // 234567 / 1000 = 234.567. Gaps keep their random bytes.
    if constexpr (std::is_floating_point_v<T>)
      volume.forEach([&](int, int, int, T& value) { value = ((int)(generator() % 2000001) - 1000000) / T(1000); });
    return volume;
  }

  T* data() const { return planes_[0]; }
  T* const* planes() const { return planes_.data(); }
  int32_t stride() const { return stride_; }
  int32_t planeStride() const { return planeStride_; }
  VekVolumeSize size() const { return size_; }
  VekVolumeBox box() const { return {0, 0, 0, size_.width, size_.height, size_.depth}; }

  T operator()(int x, int y, int z) const {
    T value;
    std::memcpy(&value, address(x, y, z), sizeof(T));
    return value;
  }
  void set(int x, int y, int z, T value) { std::memcpy(address(x, y, z), &value, sizeof(T)); }

  // f(x, y, z, value&) for every voxel.
  template <class F>
  void forEach(F f) {
    for (int z = 0; z < size_.depth; ++z)
      for (int y = 0; y < size_.height; ++y)
        for (int x = 0; x < size_.width; ++x) {
          T value = (*this)(x, y, z);
          f(x, y, z, value);
          set(x, y, z, value);
        }
  }

  // The gaps included.
  bool operator==(const TestVolume& other) const {
    // Floats are compared by their bits, so 0 and -0 differ.
    return memory_.size() == other.memory_.size() &&
           std::memcmp(memory_.begin(), other.memory_.begin(), memory_.size()) == 0;
  }
  friend void PrintTo(const TestVolume& v, std::ostream* out) {
    for (int z = 0; z < v.size_.depth; ++z, *out << "\n")
      for (int y = 0; y < v.size_.height; ++y, *out << "\n")
        for (int x = 0; x < v.size_.width; ++x) *out << " " << +v(x, y, z);
  }

 private:
  uint8_t* address(int x, int y, int z) const {
    // With 4 x 3 x 2 voxels of two bytes and a gap of 2, the strides are 10 and 32, and voxel (3,
    // 2, 1) begins at 32 + 20 + 6 = 58, the last two of 60 bytes.
    return memory_.begin() + (ptrdiff_t)z * planeStride_ + (ptrdiff_t)y * stride_ + x * (ptrdiff_t)sizeof(T);
  }

  VekVolumeSize size_;
  GuardedMemory::Edge edge_;
  int gap_;
  // Must stay before memory_, whose size is computed from both strides.
  int32_t stride_, planeStride_;
  GuardedMemory memory_;
  std::vector<T*> planes_;
};

}  // namespace kit
