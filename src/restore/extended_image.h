// An image with the pixels around it that a deconvolution by a square kernel wants, made up from its edge pixels: each
// gets the part of the kernel that reaches it, over the part that reaches the image.
#pragma once

#include <algorithm>
#include <cmath>

#include "frame/image.h"

namespace vek {

class ExtendedImage {
 public:
  // `kernel` has size * size coefficients of one channel. Sums of them below the threshold, and 0, count as 1.
  ExtendedImage(VekImageSize roi, const float* kernel, int32_t size, float threshold)
      : roi_(roi), kernel_(kernel), size_(size), threshold_(threshold) {}

  int32_t before() const { return size_ / 2; }
  int32_t width() const { return roi_.width + size_ - 1; }
  int32_t height() const { return roi_.height + size_ - 1; }

  // put(x, y, value) for every pixel; pixel(x, y) gives those of the image. `memory` has room for 2 * size floats.
  void make(auto pixel, auto put, float* memory) const {
    float* const reaching = memory;
    float* const within = memory + size_;
    Parts rows = {};  // unlike all that there are
    for (int32_t y = 0; y < height(); ++y) {
      const bool isMargin = y < before() || y >= before() + roi_.height;
      const Parts now = partsOfRow(y);
      if (now != rows) {
        addRows(now.reaching, reaching);
        addRows(now.within, within);
        rows = now;
      }
      Parts columns = {};
      float factor = 0, divisor = 1;
      for (int32_t x = 0; x < width(); ++x) {
        const int32_t fromX = std::clamp(x - before(), 0, roi_.width - 1);
        const int32_t fromY = std::clamp(y - before(), 0, roi_.height - 1);
        const float value = pixel(fromX, fromY);
        if (!isMargin && x - before() == fromX) {
          put(x, y, value);
          continue;
        }
        const Parts here = partsOfColumn(x, y);
        if (here != columns) {
          factor = sum(here.reaching, reaching);
          divisor = sum(here.within, within);
          if (threshold_ > std::abs(divisor) || divisor == 0) divisor = 1;
          columns = here;
        }
        put(x, y, factor * value / divisor);
      }
    }
  }

 private:
  struct Parts {
    Span reaching, within;
    bool operator==(const Parts&) const = default;
  };

  int32_t behind() const { return size_ - 1 - before(); }

  // What of the kernel lies in the image while its anchor is on a pixel of it.
  Span inside(int32_t i, int32_t length) const {
    return {std::max(before() - i, 0), std::min(length + behind() - i, size_)};
  }
  Parts partsOfRow(int32_t y) const {
    if (y < before()) return {{size_ - 1 - y, size_}, {behind(), size_}};
    if (y >= before() + roi_.height) return {{0, height() - y}, {0, behind() + 1}};
    const Span rows = inside(y - before(), roi_.height);
    return {rows, rows};
  }
  Parts partsOfColumn(int32_t x, int32_t y) const {
    if (x < before()) return {{size_ - 1 - x, size_}, {behind(), size_}};
    const int32_t beyond = x - before() - roi_.width;
    // Beyond the upper right corner the part grows outward, as callers know it.
    if (beyond >= 0) return {{0, y < before() ? beyond + 1 : width() - x}, {0, behind() + 1}};
    const Span columns = inside(x - before(), roi_.width);  // the part that reaches a pixel lies mirrored
    return {{size_ - columns.end, size_ - columns.first}, columns};
  }

  void addRows(Span rows, float* sums) const {
    std::fill_n(sums, size_, 0.0f);
    for (int32_t row = rows.first; row < rows.end; ++row)
      for (int32_t column = 0; column < size_; ++column) sums[column] += kernel_[(ptrdiff_t)row * size_ + column];
  }
  // By additions alone, so that an empty part is exactly 0.
  static float sum(Span columns, const float* sums) {
    float total = 0;
    for (int32_t column = columns.first; column < columns.end; ++column) total += sums[column];
    return total;
  }

  VekImageSize roi_;
  const float* kernel_;
  int32_t size_;
  float threshold_;
};

}  // namespace vek
