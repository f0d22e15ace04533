// Runs transforms over the rows and the columns of an image, as many sequences at a time as the work buffer holds.
#pragma once

#include <algorithm>

#include "transform/axis.h"

namespace vek {

// Memory for sequences along one axis: the caller's, or this object for short ones. There may be room for two groups of
// four lanes, for one group, for one lane alone where sequences are long, and for long rows of complex values none.
class SequenceMemory {
 public:
  SequenceMemory(const Axis& axis, float* workBuffer, int64_t size) : memory_(workBuffer) {
    if (axis.memorySize(4) > size && isShort(axis)) {
      memory_ = small_;
      size = sizeof(small_);
    }
    const auto fits = [&](int lanes) { return axis.memorySize(lanes) <= size; };
    lanes = axis.lanes(fits(8) ? 8 : fits(4) ? 4 : fits(1) ? 1 : 0);
    groups = fits(8) ? 2 : fits(4) ? 1 : 0;
    if (lanes == 2) {
      rows = 2;
    } else {
      const int64_t near = std::min<int64_t>(size, 16384);  // in the nearest cache
      while (rows < Passes::mostRows && axis.rowMemorySize(rows + 1) <= near) ++rows;
    }
  }
  operator float*() const { return memory_; }
  static bool isShort(const Axis& axis) { return axis.memorySize(4) <= (int64_t)sizeof(small_); }

  int lanes;
  int groups;    // of four columns that the plan takes at a time
  int rows = 1;  // that it takes

 private:
  alignas(16) float small_[4 * 2 * 50];
  float* memory_;
};

// f(memory for rows). Where the work buffer has room for a single one, the stack has some for four, of up to 2048
// complex values. A function of its own has the large frame, and f should not be inlined into both.
constexpr int64_t stackMemory = 65536;

template <class F>
[[gnu::noinline]] void withStackMemory(const Axis& axis, const F& f) {
  alignas(16) float memory[stackMemory / sizeof(float)];
  f(SequenceMemory(axis, memory, stackMemory));
}

template <class F>
void withRowMemory(const Axis& axis, float* workBuffer, int64_t size, const F& f) {
  const int64_t needed = axis.takesRows() || SequenceMemory::isShort(axis) ? 0 : axis.memorySize(4);
  if (needed > size && needed <= stackMemory) withStackMemory(axis, f);
  else f(SequenceMemory(axis, workBuffer, size));
}

// f(src, dst, count) for a few rows at a time, which the images begin with.
template <class F>
void forRows(Image<const float> src, Image<float> dst, Span rows, int most, F f) {
  for (int32_t y = rows.first; y < rows.end; y += most)
    f(src.from(0, y), dst.from(0, y), std::min<int32_t>(most, rows.end - y));
}

// f(sequence of src, sequence of dst) for each channel of one row or column after the other, or of two at a time.
template <class Layout, class In, class Out, class F>
void inTurn(Span which, int lanes, const In& in, const Out& out, F f) {
  for (int32_t i = which.first; i < which.end; i += lanes)
    for (int c = 0; c < Layout::colours; ++c) {
      if (lanes == 2 && i + 1 < which.end)
        f(TwoSequences{in(i, c), in(i + 1, c)}, TwoSequences{out(i, c), out(i + 1, c)});
      else
        f(in(i, c), out(i, c));
    }
}

// f(sequences of src, sequences of dst) for the real values of each row and channel.
template <class Layout, class F>
void forRealRows(Image<const float> src, Image<float> dst, Span rows, int lanes, F f) {
  constexpr ptrdiff_t next = 4 * Layout::channels;
  if (lanes <= 2) {
    const auto row = [](auto image) {
      return [=](int32_t y, int c) { return OneSequence{image.row(y) + c, next, 2 * next}; };
    };
    inTurn<Layout>(rows, lanes, row(src), row(dst), f);
  } else if constexpr (Layout::channels == 1) {
    for (int32_t y = rows.first; y < rows.end; y += 4) {
      const auto four = [&](auto image) {
        const auto row = [&](int32_t i) { return image.row(std::min(y + i, rows.end - 1)); };
        return FourOfPairs<std::remove_pointer_t<decltype(image.data)>>{{{row(0), row(1), row(2), row(3)}, 4, 8}};
      };
      f(four(src), four(dst));
    }
  } else {
    for (int32_t y = rows.first; y < rows.end; ++y)
      f(PixelFloats<const float, Layout::colours>{src.row(y), next, 2 * next},
        PixelFloats<float, Layout::colours>{dst.row(y), next, 2 * next});
  }
}

// The same for columns of real values: the first and those `distance` apart from there on.
template <class Layout, class F>
void forRealColumns(Image<const float> src, Image<float> dst, int32_t count, int32_t distance, int lanes, F f) {
  const ptrdiff_t next = (ptrdiff_t)distance * Layout::channels;
  if (lanes <= 2) {
    const auto column = [=](auto image) {
      return [=](int32_t i, int c) { return OneSequence{image.data + i * next + c, image.stride, 2 * image.stride}; };
    };
    inTurn<Layout>({0, count}, lanes, column(src), column(dst), f);
  } else if constexpr (Layout::channels == 1) {
    for (int32_t i = 0; i < count; i += 4) {
      const auto four = [&](auto image) {
        const auto column = [&](int32_t lane) { return image.data + next * std::min(i + lane, count - 1); };
        return FourSequences<std::remove_pointer_t<decltype(image.data)>>{
            {column(0), column(1), column(2), column(3)}, image.stride, 2 * image.stride};
      };
      f(four(src), four(dst));
    }
  } else {
    for (int32_t i = 0; i < count; ++i)
      f(PixelFloats<const float, Layout::colours>{src.data + i * next, src.stride, 2 * src.stride},
        PixelFloats<float, Layout::colours>{dst.data + i * next, dst.stride, 2 * dst.stride});
  }
}

// The same for all columns of an image. Four of one channel lie side by side as the channels of a pixel do.
template <class Layout, class F>
void forAllRealColumns(Image<const float> src, Image<float> dst, int32_t width, int lanes, F f) {
  int32_t x = 0;
  if constexpr (Layout::channels == 1)
    for (; lanes >= 4 && x + 4 <= width; x += 4)
      f(PixelFloats<const float, 4>{src.data + x, src.stride, 2 * src.stride},
        PixelFloats<float, 4>{dst.data + x, dst.stride, 2 * dst.stride});
  forRealColumns<Layout>(src.from(x, 0), dst.from(x, 0), width - x, 1, lanes, f);
}

// Transforms columns of complex values, whose parts are in neighbouring columns of the image, from column `first` on.
template <class Layout, bool inverse>
void transformComplexColumns(const Axis& axis, Image<const float> src, Image<float> dst, int32_t first, int32_t count,
                             float factor, const SequenceMemory& memory) {
  constexpr ptrdiff_t next = 4 * Layout::channels;
  if constexpr (Layout::channels == 1) {
    // Two groups fill a cache line.
    for (int groups; count >= 4 && memory.groups > 0; count -= 4 * groups, first += 8 * groups) {
      groups = count >= 8 ? memory.groups : 1;
      const float* const from = src.data + first;
      float* const to = dst.data + first;
      const FourColumns<const float> in[] = {{from, src.stride}, {from + 8, src.stride}};
      const FourColumns<float> out[] = {{to, dst.stride}, {to + 8, dst.stride}};
      axis.transformColumns<inverse>(in, out, groups, factor, memory);
    }
  }
  if (memory.lanes == 1) {
    for (int32_t i = 0; i < count; ++i)
      for (int c = 0; c < Layout::colours; ++c) {
        const ptrdiff_t at = (first + (ptrdiff_t)2 * i) * Layout::channels + c;
        const OneSequence<const float> in = {src.data + at, next, src.stride};
        const OneSequence<float> out = {dst.data + at, next, dst.stride};
        axis.transformComplex<inverse>(in, out, factor, memory);
      }
  } else if constexpr (Layout::channels == 1) {
    if (count == 0) return;
    const auto four = [&](auto image) {
      const auto column = [&](int32_t i) { return image.data + first + 2 * std::min(i, count - 1); };
      return FourOfPairs<std::remove_pointer_t<decltype(image.data)>>{
          {{column(0), column(1), column(2), column(3)}, 4, image.stride}};
    };
    axis.transformComplex<inverse>(four(src), four(dst), factor, memory);
  } else {
    for (int32_t i = 0; i < count; ++i) {
      const ptrdiff_t at = (first + (ptrdiff_t)2 * i) * Layout::channels;
      const PixelFloats<const float, Layout::colours> in = {src.data + at, next, src.stride};
      const PixelFloats<float, Layout::colours> out = {dst.data + at, next, dst.stride};
      axis.transformComplex<inverse>(in, out, factor, memory);
    }
  }
}

}  // namespace vek
