// Volumes as the exported functions get them.
#pragma once

#include "frame/checks.h"
#include "frame/image.h"
#include "vek/volume.h"

namespace vek {

// One block, or an array of planes. Rows and planes lie exactly where the strides say, as in images.
template <class T>
class Volume {
 public:
  Volume(T* block, ptrdiff_t stride, ptrdiff_t planeStride)
      : block_(block), planes_(nullptr), stride_(stride), planeStride_(planeStride) {}
  Volume(T* const* planes, ptrdiff_t stride) : block_(nullptr), planes_(planes), stride_(stride), planeStride_(0) {}

  Image<T> plane(ptrdiff_t z) const {
    return {planes_ ? planes_[z] : Image<T>{block_, planeStride_}.row(z), stride_};
  }
  T* row(ptrdiff_t y, ptrdiff_t z) const { return plane(z).row(y); }
  // What lies so many bytes behind the start of plane z.
  T* behind(ptrdiff_t bytes, ptrdiff_t z) const { return Image<T>{plane(z).data, bytes}.row(1); }

  ptrdiff_t stride() const { return stride_; }
  ptrdiff_t planeStride() const { return planeStride_; }
  bool isBlock() const { return !planes_; }
  bool isNull() const { return !planes_ && !block_; }
  // Whether the planes from `first` on are there; a block has them all.
  bool has(ptrdiff_t first, int64_t count) const {
    for (int64_t i = 0; planes_ && i < count; ++i)
      if (!planes_[first + i]) return false;
    return true;
  }

 private:
  T* block_;
  T* const* planes_;
  ptrdiff_t stride_, planeStride_;
};

constexpr bool isVolume(VekVolumeSize s) { return s.width >= 1 && s.height >= 1 && s.depth >= 1; }
constexpr bool isBox(VekVolumeBox b) {
  return b.x >= 0 && b.y >= 0 && b.z >= 0 && b.width >= 1 && b.height >= 1 && b.depth >= 1;
}
constexpr bool beginsWithin(VekVolumeBox b, VekVolumeSize s) {
  return b.x < s.width && b.y < s.height && b.z < s.depth;
}

// Volumes of one plane are images.
constexpr VekImageSize planeOf(VekVolumeSize s) { return {s.width, s.height}; }
constexpr VekImageRect planeOf(VekVolumeBox b) { return {b.x, b.y, b.width, b.height}; }

constexpr bool isVolumeMethod(VekInterpolationMethod method) {
  return method == vekInterpNearest || method == vekInterpLinear ||
         (method >= vekInterpCubicLagrange && method <= vekInterpCubicB50C30);
}

}  // namespace vek
