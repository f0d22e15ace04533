// An image as a filter with borders sees it. Its memory holds the pixels beyond an edge only where the border mode has
// them in memory, so that a guard page stands wherever a filter may not read.
#pragma once

#include "kit/picture.h"

namespace kit {

template <class T>
class BorderedPicture {
 public:
  // A window reaches `left`, `top`, `right` and `bottom` pixels from its own.
  BorderedPicture(const Shape& shape, int channels, int left, int top, int right, int bottom, VekBorderMode mode,
                  unsigned seed)
      : size_(shape.size()), mode_((mode & 15) == vekBorderFromMemory ? mode | 0xF0 : mode),
        left_(mode_ & vekBorderLeftFromMemory ? left : 0), top_(mode_ & vekBorderTopFromMemory ? top : 0),
        memory(Picture<T>::random({left_ + shape.width + (mode_ & vekBorderRightFromMemory ? right : 0),
                                   top_ + shape.height + (mode_ & vekBorderBottomFromMemory ? bottom : 0), shape.gap,
                                   shape.edge}, channels, seed)) {
    for (int c = 0; c < 4; ++c) value[c] = (T)(37 + 50 * c);
  }

  T* data() const {
    return reinterpret_cast<T*>((uint8_t*)memory.data() + (ptrdiff_t)top_ * stride() +
                                (ptrdiff_t)left_ * memory.channels() * sizeof(T));
  }
  int32_t stride() const { return memory.stride(); }
  VekImageSize size() const { return size_; }

  // The pixel at (x, y), also beyond the edges.
  T operator()(int x, int y, int c) const {
    const bool outside = !find(x, size_.width, vekBorderLeftFromMemory, vekBorderRightFromMemory) |
                         !find(y, size_.height, vekBorderTopFromMemory, vekBorderBottomFromMemory);
    return outside ? value[c] : memory(left_ + x, top_ + y, c);
  }
  // A pixel of the image.
  void set(int x, int y, int c, T value) { memory.set(left_ + x, top_ + y, c, value); }

 private:
  // Moves a coordinate to where its pixel is; false where it has none.
  bool find(int& i, int n, int before, int after) const {
    while ((i < 0 && !(mode_ & before)) || (i >= n && !(mode_ & after))) {
      const int mode = mode_ & 15, edge = i < 0 ? 0 : n - 1;
      if (mode == vekBorderConstant) return false;
      if (mode == vekBorderReplicate || (n == 1 && !(mode_ & (before | after)))) i = edge;
      else i = 2 * edge - i + (mode == vekBorderMirrorSkipEdge ? 0 : i < 0 ? -1 : 1);
    }
    return true;
  }

  VekImageSize size_;
  VekBorderMode mode_;
  int left_, top_;

 public:
  Picture<T> memory;
  T value[4];
};

}  // namespace kit
