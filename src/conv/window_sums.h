// Sums of the pixels under windows and of their squares, in doubles: exact for integers.
#pragma once

#include "conv/windows.h"
#include "frame/spec.h"

namespace vek {

// Goes from one row of windows to the next, with a sum for each column of the image that is under them.
template <class T>
class WindowSums {
 public:
  // How many windows a row can have if `bytes` of memory hold the sums of their columns.
  static constexpr int64_t countFor(int64_t bytes, int32_t width) { return bytes / 64 * 4 - (width - 1); }

  // The first window of each row has its left edge in column x; the first row's top edge is in row y. All may lie
  // outside the image.
  WindowSums(const ZeroBordered<T>& image, VekImageSize size, int32_t x, int32_t y, int32_t count, double* memory)
      : image_(image), size_(size), x_(x), y_(y), count_(count), columns_(count + size.width - 1), sums_(memory),
        squares_(memory + padded(columns_, 4)) {
    std::fill_n(memory, 2 * padded(columns_, 4), 0.0);
    for (int32_t row = 0; row < size.height - 1; ++row) slide(y + row, none);
  }

  // f(i, n, sums, squares) for windows i to i + n - 1 of the row, piece by piece.
  template <class F>
  void nextRow(F f) {
    slide(y_ + size_.height - 1, leaving_);
    leaving_ = y_++;

    double sums[piece], squares[piece], sum = 0, ofSquares = 0;
    for (int32_t i = 0; i < size_.width; ++i) sum += sums_[i], ofSquares += squares_[i];
    for (int32_t first = 0; first < count_; first += piece) {
      const int32_t n = std::min(piece, count_ - first);
      for (int32_t i = 0; i < n; ++i) {
        const int32_t leaving = first + i, entering = leaving + size_.width;
        sums[i] = sum;
        squares[i] = ofSquares;
        if (entering == columns_) break;
        sum += sums_[entering] - sums_[leaving];
        ofSquares += squares_[entering] - squares_[leaving];
      }
      f(first, n, sums, squares);
    }
  }

 private:
  static constexpr int32_t piece = 240;
  static constexpr int32_t none = -1;

  // Rows outside the image are zeros.
  void slide(int32_t entering, int32_t leaving) {
    const auto exists = [&](int32_t row) { return row >= 0 && row < image_.size.height; };
    const bool enters = exists(entering), leaves = exists(leaving);
    if (!enters && !leaves) return;
    float in[piece] = {}, out[piece] = {};
    for (int32_t first = 0; first < columns_; first += piece) {
      const int32_t n = std::min(piece, columns_ - first);
      if (enters) image_.read((int64_t)x_ + first, entering, n, in);
      if (leaves) image_.read((int64_t)x_ + first, leaving, n, out);
      for (int32_t i = 0; i < n; i += 4) {
        const auto a = toDouble(load<4>(in + i)), b = toDouble(load<4>(out + i));
        double *const sum = sums_ + first + i, *const squares = squares_ + first + i;
        store(sum, load<4>(sum) + (a - b));
        store(squares, load<4>(squares) + (a * a - b * b));
      }
    }
  }

  ZeroBordered<T> image_;
  VekImageSize size_;
  int32_t x_, y_, count_, columns_;
  double *sums_, *squares_;
  int32_t leaving_ = none;  // the row above the next windows, if they are not the first
};

}  // namespace vek
