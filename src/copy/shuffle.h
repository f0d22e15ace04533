// Pixels whose channels change order or number. Whatever the size of their elements, that is a shuffle of bytes in
// registers.
#pragma once

#include <cstddef>
#include <cstdint>

#include "frame/image.h"

namespace vek {

// What a destination channel holds in place of a source channel.
inline constexpr int32_t fillValue = -1, oldValue = -2;

// Each step reads one register after another, `registers` of them, and writes one. More than one pays where destination
// pixels are far smaller than source pixels; no channel can keep its old value then.
template <int registers = 1>
class PixelShuffle {
 public:
  // Destination channel c gets source channel origin[c], the element at `fill`, or the value it has.
  PixelShuffle(int elementSize, int srcChannels, int dstChannels, const int32_t* origin, const void* fill = nullptr);

  // No byte outside the images is touched. Works in place where source and destination pixels have the same size.
  void apply(Image<const void> src, Image<void> dst, VekImageSize roi) const;

  // How many bytes of a row's last source pixel may be read: not all where the source pointer points at a channel.
  size_t lastPixel;

 private:
  template <bool keepsOld>
  void row(const uint8_t* src, uint8_t* dst, size_t n) const;

  size_t srcPixel_, dstPixel_;  // bytes
  size_t pixels_;               // in a step
  bool keepsOld_;
  alignas(16) uint8_t order_[registers][16], fill_[16], old_[16];
};

}  // namespace vek
