// Filters of double-precision images, without borders.
#include "vek/filter64.h"

#include <algorithm>

#include "frame/exports.h"
#include "frame/lanes.h"
#include "frame/memory.h"
#include "frame/spec.h"

namespace vek {

namespace {

// row[i] = f(i) for n elements. f takes the number of lanes as its template argument and works on these from i on.
template <class F>
void writeRow(double* row, size_t n, F f) {
  size_t i = 0;
  for (; i + 8 <= n; i += 8) store(row + i, f.template operator()<8>(i));
  for (; i + 2 <= n; i += 2) store(row + i, f.template operator()<2>(i));
  if (i < n) store(row + i, f.template operator()<1>(i));
}

// --- Convolution ------------------------------------------------------------------------------------------------
// The order of additions is part of the result. tap(i) is the product of the window's pixel i and its coefficient.

template <class Sum>
Sum sumOfRow(int32_t n, auto tap) {
  if (n == 2) return tap(0) + tap(1);
  if (n <= 12 && n % 4 == 0) {
    const auto four = [&](int32_t k) { return (tap(k) + tap(k + 1)) + (tap(k + 2) + tap(k + 3)); };
    Sum sum = four(0);
    for (int32_t k = 4; k < n; k += 4) sum += four(k);
    return sum;
  }
  if (n <= 15 && n % 2 == 1) {
    Sum sum = (tap(0) + tap(2)) + tap(1);
    int32_t k = 3;
    for (; k + 4 <= n; k += 4) sum += (tap(k + 1) + tap(k)) + (tap(k + 3) + tap(k + 2));
    if (k < n) sum += tap(k + 1) + tap(k);
    return sum;
  }
  Sum sum = tap(0);
  int32_t k = 1;
  if (n > 8) {
    Sum part[8] = {sum};
    for (; k + 8 <= n; k += 8) VEK_UNROLL for (int32_t r = 0; r < 8; ++r) part[r] += tap(k + r);
    sum = ((part[0] + part[2]) + (part[4] + part[6])) + ((part[1] + part[3]) + (part[5] + part[7]));
  }
  for (; k < n; ++k) sum += tap(k);
  return sum;
}

template <class Sum>
Sum sumOfColumn(int32_t n, auto tap) {
  Sum sum = tap(0);
  if (n != 3 && n != 5) sum = Sum{} + sum;  // never -0
#pragma GCC unroll 2  // here and below: so few instructions take longer where they lie across cache lines
  for (int32_t k = 1; k < n; ++k) sum += tap(k);
  return sum;
}

// The first columns row by row, then the last 3, 5 or 6 row by row: tap(row, column).
template <class Sum>
Sum sumOfWindow(VekImageSize kernel, auto tap) {
  const int32_t width = kernel.width, rest = width % 4;
  const int32_t last = width <= 6 || rest == 0 ? 0 : rest == 3 ? 3 : rest + 4;
  Sum sum = tap(0, 0);
  if (width == 3 && kernel.height == 3) sum = Sum{} + sum;
  for (int32_t row = 0; row < kernel.height; ++row) {
    if (row > 0) sum += tap(row, 0);
#pragma GCC unroll 2
    for (int32_t column = 1; column < width - last; ++column) sum += tap(row, column);
  }
  if (last == 0) return sum;
  for (int32_t row = 0; row < kernel.height; ++row) {
    if (last == 5) {
      for (int32_t column = width - 5; column < width; ++column) sum += tap(row, column);
    } else {
      for (int32_t column = width - last; column < width; column += 3) {
        sum += tap(row, column);
        sum += tap(row, column + 2);
        sum += tap(row, column + 1);
      }
    }
  }
  return sum;
}

// `src` begins with the window of the first pixel.
[[gnu::flatten]] void convolve(Image<const double> src, Image<double> dst, VekImageSize roi, const double* kernel,
                               VekImageSize size) {
  const double* const last = kernel + (ptrdiff_t)size.width * size.height - 1;
  for (ptrdiff_t y = 0; y < roi.height; ++y)
    writeRow(dst.row(y), roi.width, [&]<int N>(size_t x) {
      // The row that comes under the windows next: among so many, the processor doesn't foresee it.
      prefetchLine(src.from(x, y + size.height).data);
      using Sum = Lanes<double, N>;
      const auto tap = [=, window = src.from(x, y)](ptrdiff_t row, ptrdiff_t column) {
        return load<N>(window.row(row) + column) * loadOne(last - row * size.width - column);
      };
      if (size.width == 1) return sumOfColumn<Sum>(size.height, [&](int32_t row) { return tap(row, 0); });
      if (size.height == 1) return sumOfRow<Sum>(size.width, [&](int32_t column) { return tap(0, column); });
      return sumOfWindow<Sum>(size, tap);
    });
}

// --- Means ------------------------------------------------------------------------------------------------------
// Nothing is ever subtracted, so that an infinity or a large value touches only the means of its own windows. A window
// is the end of one block, as long as the window, and the beginning of the next: in rows, and in columns likewise.
// Callers bring no memory to keep the rows' sums in: these wait in dst, where means will take their place.

void sumRow(const double* row, double* sums, size_t n, size_t width) {
  constexpr size_t piece = 512;  // where blocks begin anew
  for (size_t first = 0; first < n; first += piece) {
    const size_t last = std::min(first + piece, n);
    if (n > piece) prefetch(row + last, piece * sizeof(double));
    if (width <= 16) {
      writeRow(sums + first, last - first, [=, row = row + first]<int N>(size_t i) {
        auto sum = load<N>(row + i);
        for (size_t k = 1; k < width; ++k) sum += load<N>(row + i + k);
        return sum;
      });
      continue;
    }
    for (size_t begin = first; begin < last; begin += width) {
      const size_t end = std::min(begin + width, last);
      double sum = 0;
      for (size_t i = begin + width; i-- > end;) sum += loadOne(row + i);
      for (size_t i = end; i-- > begin;) storeOne(sums + i, sum += loadOne(row + i));
    }
    for (size_t begin = first; begin < last; begin += width) {
      const size_t end = std::min(begin + width, last);
      double sum = 0;
      for (size_t i = begin + 1; i < end; ++i)
        storeOne(sums + i, loadOne(sums + i) + (sum += loadOne(row + i + width - 1)));
    }
  }
}

void filterBox(Image<const double> src, Image<double> dst, VekImageSize roi, VekImageSize mask) {
  const double scale = 1 / ((double)mask.width * mask.height);
  constexpr size_t strip = 4096;  // most rows in one piece: memory takes longer to jump
  double total[strip], beyond[strip];
  for (size_t first = 0; first < (size_t)roi.width; first += strip) {
    const size_t n = std::min(strip, roi.width - first);
    // Rows below the image have no place in dst.
    const auto placeOf = [&](ptrdiff_t y, double* other) { return y < roi.height ? dst.row(y) + first : other; };
    const auto makeSums = [&](ptrdiff_t y) {
      double* const sums = placeOf(y, beyond);
      sumRow(src.row(y) + first, sums, n, mask.width);
      return sums;
    };
    for (ptrdiff_t begin = 0; begin < roi.height; begin += mask.height) {
      const ptrdiff_t last = begin + mask.height - 1;
      std::fill_n(total, n, 0.0);
      const double* below = total;
      for (ptrdiff_t y = last; y >= begin; --y) {
        const bool areMade = begin > 0 && y < last && y < roi.height;  // for the windows of the block above
        const double* const sums = areMade ? dst.row(y) + first : makeSums(y);
        double* const ends = placeOf(y, total);
        const auto sum = [=]<int N>(size_t i) { return load<N>(below + i) + load<N>(sums + i); };
        if (y > begin) {
          writeRow(ends, n, sum);
        } else {
          // Windows from the first row on are the whole block. The 0 shows where flushed numbers leave a -0.
          writeRow(ends, n, [=]<int N>(size_t i) { return (sum.template operator()<N>(i) + 0.0) * scale; });
        }
        below = ends;
      }
      std::fill_n(total, n, 0.0);
      for (ptrdiff_t y = begin + 1; y <= last && y < roi.height; ++y) {
        const double* const sums = makeSums(y + mask.height - 1);
        double* const means = dst.row(y) + first;
        writeRow(means, n, [=, &total]<int N>(size_t i) {
          const auto beginnings = load<N>(total + i) + load<N>(sums + i);
          store(total + i, beginnings);
          return (load<N>(means + i) + beginnings) * scale;
        });
      }
    }
  }
}

Check checkSteps(int32_t srcStride, int32_t dstStride, VekImageSize roi, int32_t maskWidth) {
  return Check().require(srcStride >= 8 * ((int64_t)roi.width + maskWidth - 1) && dstStride >= 8 * (int64_t)roi.width,
                         vekStatusInvalidStep);
}

Image<const double> fromFirstWindow(const double* src, int32_t stride, int64_t left, int64_t above) {
  return Image<const double>{src, stride}.from((ptrdiff_t)-left, (ptrdiff_t)-above);
}

}  // namespace

}  // namespace vek

using namespace vek;

VEK_EXPORT vekiFilterGetBufSize_64f_C1R(VekImageSize kernelSize, int32_t roiWidth, int32_t* bufferSize) {
  if (Check check = Check().pointers(bufferSize).size(kernelSize).require(roiWidth >= 1, vekStatusInvalidSize))
    return check;
  const int64_t width = kernelSize.width, height = kernelSize.height;
  if (width == 1) return report(height > 2 && roiWidth > 15 ? 32 * height : 0, bufferSize, vekStatusInvalidSize);
  const int64_t row = 32 * ((width + 2) / 2) + 4 * width;
  return report(row > INT32_MAX ? row : row * height + 15, bufferSize, vekStatusInvalidSize);
}

VEK_EXPORT vekiFilter_64f_C1R(const double* src, int32_t srcStride, double* dst, int32_t dstStride, VekImageSize roi,
                              const double* kernel, VekImageSize kernelSize, VekImagePoint anchor,
                              uint8_t* workBuffer) {
  if (Check check = Check().pointers(src, dst, kernel).size(roi, kernelSize)) return check;
  if (Check check = checkSteps(srcStride, dstStride, roi, kernelSize.width).pointers(workBuffer)) return check;
  const auto from = fromFirstWindow(src, srcStride, (int64_t)kernelSize.width - 1 - anchor.x,
                                    (int64_t)kernelSize.height - 1 - anchor.y);
  convolve(from, {dst, dstStride}, roi, kernel, kernelSize);
  return vekStatusOk;
}

VEK_EXPORT vekiFilterBox_64f_C1R(const double* src, int32_t srcStride, double* dst, int32_t dstStride, VekImageSize roi,
                                 VekImageSize maskSize, VekImagePoint anchor) {
  if (Check check = Check().pointers(src, dst).size(roi, maskSize)) return check;
  if (Check check = checkSteps(srcStride, dstStride, roi, maskSize.width)) return check;
  filterBox(fromFirstWindow(src, srcStride, anchor.x, anchor.y), {dst, dstStride}, roi, maskSize);
  return vekStatusOk;
}
