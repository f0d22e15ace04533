// Sums of the pixels under windows and of their squares, in doubles.
#pragma once

#include "correlation/overlay.h"
#include "frame/combined_rows.h"
#include "frame/spec.h"

namespace vek {

// Both, or one sum for each window, which takes half the time: of the squares and `factor` times the pixels. It comes
// as the sum of squares then, and that of the pixels may be anything. Integers always have both.
struct Wanted {
  bool both = true;
  double factor = 0;
};

// Goes from one row of windows to the next. Integers have a sum for each column of the image that is under the windows,
// which gains a pixel and loses one: that is exact.
template <class T>
class SumsAndSquares {
 public:
  // How many windows a row can have with so much memory.
  static constexpr int64_t countFor(int64_t bytes, VekImageSize size) { return bytes / 64 * 4 - (size.width - 1); }

  // The first window of each row has its left edge in column x; the first row's top edge is in row y. All may lie
  // outside the image.
  SumsAndSquares(const ZeroBordered<T>& image, VekImageSize size, int32_t x, int32_t y, int32_t count, const Wanted&,
                 WorkBuffer memory)
      : image_(image), size_(size), x_(x), y_(y), count_(count), columns_(count + size.width - 1),
        sums_(memory.take<double>(padded(columns_, 4))), squares_(memory.take<double>(padded(columns_, 4))) {
    std::fill_n(sums_, columns_, 0.0);
    std::fill_n(squares_, columns_, 0.0);
    for (int32_t row = 0; row < size.height - 1; ++row) slide(y + row, none);
  }

  // f(i, n, sums, squares) for windows i to i + n - 1 of the row, piece by piece.
  template <class F>
  void nextRow(F f) {
    slide(y_ + size_.height - 1, leaving_);
    leaving_ = y_++;

    double sums[piece], squares[piece], sum = 0, ofSquares = 0;
    for (int32_t i = 0; i < size_.width - 1; ++i) sum += sums_[i], ofSquares += squares_[i];
    for (int32_t first = 0; first < count_; first += piece) {
      const int32_t n = std::min(piece, count_ - first);
      sum = sumWindows(sum, sums_, first, n, sums);
      ofSquares = sumWindows(ofSquares, squares_, first, n, squares);
      f(first, n, sums, squares);
    }
  }

 private:
  static constexpr int32_t piece = 240;
  static constexpr int32_t none = -1;

  // From the sum of the window before the first, or of the columns that it shares with one; returns that of the last.
  // One sum at a time stays in a register.
  [[gnu::noinline]] double sumWindows(double sum, const double* columns, int32_t first, int32_t n, double* to) const {
    double leaving = first > 0 ? columns[first - 1] : 0;
    columns += first;
    for (int32_t i = 0; i < n; ++i) {
      to[i] = sum += columns[i + size_.width - 1] - leaving;
      leaving = columns[i];
    }
    return sum;
  }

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

// Floats are only added: nothing of a large value, an infinity or a NaN stays behind where a window has left it. They
// are summed as if a pixel and its square were two channels, or the square the only one.
template <>
class SumsAndSquares<float> {
 public:
  static constexpr int64_t countFor(int64_t bytes, VekImageSize size) {
    return (bytes / 16 - (size.width + 1)) / ((int64_t)Rows::placesFor(size.height) + 1);
  }

  SumsAndSquares(const ZeroBordered<float>& image, VekImageSize size, int32_t x, int32_t y, int32_t count,
                 const Wanted& wanted, WorkBuffer memory)
      : image_(image), size_(size), x_(x), y_(y), count_(count), columns_(count + size.width - 1), wanted_(wanted),
        terms_(memory.take<double>(2 * ((size_t)columns_ + 2))), rows_(memory, rowLength(), size.height) {
    for (int32_t row = 0; row < size.height - 1; ++row) enter();
  }

  template <class F>
  void nextRow(F f) {
    enter();
    double *const sums = terms_, *const squares = sums + padded(count_, 2);  // the terms are no longer needed
    combine(sums, squares);
    f(0, count_, wanted_.both ? sums : squares, squares);
  }

 private:
  using Rows = CombinedRows<double, Plus>;

  size_t rowLength() const { return wanted_.both ? 2 * (size_t)count_ : padded(count_, 2); }

  void enter() {
    double* const sums = rows_.entering();
    const int32_t row = y_++;
    if (row < 0 || row >= image_.size.height) return (void)std::fill_n(sums, rowLength(), 0.0);
    const bool both = wanted_.both;
    const size_t ofPixel = both ? 2 : 1;  // terms
    const Span inside = image_.columnsFrom(x_, columns_);
    double *const first = terms_ + ofPixel * inside.first, *const end = terms_ + ofPixel * inside.end;
    std::fill(terms_, first, 0.0);
    std::fill(end, terms_ + ofPixel * columns_, 0.0);
    const float* const pixels = image_.image.row(row) + (x_ + inside.first);
    if (both) putBoth(pixels, inside.size(), first);
    else putTerms(pixels, inside.size(), first);
    // The sums reach so far beyond the terms.
    store(terms_ + ofPixel * columns_, Lanes<double, 4>{});
    if (both) sumWindows<2>(terms_, sums, 2 * (size_t)count_, size_.width);
    else sumWindows<1>(terms_, sums, count_, size_.width);
  }

  void combine(double* sums, double* squares) {
    std::visit([=, this](const auto& rows) {
      if (wanted_.both) separate(rows, count_, sums, squares);
      else writeRow<C1>(squares, count_, rows, Unchanged());
    }, rows_.rows());
  }

  void putTerms(const float* pixels, size_t n, double* to) const {
    const double factor = wanted_.factor;
    mapRow<C1, 4>([=](const auto& pixel) {
      const auto x = toDouble(pixel);
      return x * (x + factor);
    }, to, n, RowSource<float>{pixels});
  }
  static void putBoth(const float* pixels, size_t n, double* to) {
    for (const float* const end = pixels + n / 2 * 2; pixels < end; pixels += 2, to += 4) {
      const auto x = toDouble(load<2>(pixels)), square = x * x;
      store(to, Lanes<double, 2>{_mm_unpacklo_pd(x.v, square.v)});
      store(to + 2, Lanes<double, 2>{_mm_unpackhi_pd(x.v, square.v)});
    }
    if (n % 2 == 0) return;
    to[0] = loadOne(pixels);
    to[1] = to[0] * to[0];
  }

  static void separate(const auto& rows, size_t n, double* sums, double* squares) {
    for (size_t i = 0; i + 2 <= n; i += 2) {
      const auto first = rows.template at<2>(2 * i), second = rows.template at<2>(2 * i + 2);
      store(sums + i, Lanes<double, 2>{_mm_unpacklo_pd(first.v, second.v)});
      store(squares + i, Lanes<double, 2>{_mm_unpackhi_pd(first.v, second.v)});
    }
    if (n % 2 == 0) return;
    const auto last = rows.template at<2>(2 * n - 2);
    sums[n - 1] = last.v[0];
    squares[n - 1] = last.v[1];
  }

  ZeroBordered<float> image_;
  VekImageSize size_;
  int32_t x_, y_, count_, columns_;
  Wanted wanted_;
  double* terms_;  // of a row of the image
  Rows rows_;
};

}  // namespace vek
