// Runs transforms over the rows and the columns of an image, as many sequences at a time as the work buffer holds.
#pragma once

#include <algorithm>

#include "transform/axis.h"

namespace vek {

// Memory for sequences along one axis: the caller's, or this object for short ones. There may be room for two groups of
// four lanes, for one group, for one lane alone where sequences are long, and for long rows of complex values none.
class SequenceMemory {
 public:
  SequenceMemory(const Axis& axis, float* workBuffer, int64_t size)
      : takesTwo(axis.takesTwo()), isQuickAlone(axis.plan().isConvolution()), memory_(workBuffer) {
    if (axis.memorySize(4) > size && isShort(axis)) {
      memory_ = small_;
      size = sizeof(small_);
    }
    const auto fits = [&](int lanes) { return axis.memorySize(lanes) <= size; };
    lanes = fits(8) ? 8 : fits(4) ? 4 : fits(1) ? 1 : 0;
    groups = fits(8) ? 2 : fits(4) ? 1 : 0;
    if (takesTwo) {
      rows = 2;
    } else {
      const int64_t near = std::min<int64_t>(size, 16384);  // in the nearest cache
      while (rows < Passes::mostRows && axis.rowMemorySize(rows + 1) <= near) ++rows;
    }
  }
  operator float*() const { return memory_; }
  static bool isShort(const Axis& axis) { return axis.memorySize(4) <= (int64_t)sizeof(small_); }

  bool takesTwo;      // real sequences for each lane
  bool isQuickAlone;  // four sequences together take as long as one after the other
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

// A transform of one value is that value: images of one column need none along their rows, unless there is but one.
constexpr bool hasRows(int32_t width, int32_t height) { return width > 1 || height == 1; }

// f(src, dst, count) for a few rows at a time, which the images begin with.
template <class F>
void forRows(Image<const float> src, Image<float> dst, Span rows, int most, F f) {
  for (int32_t y = rows.first; y < rows.end; y += most)
    f(src.from(0, y), dst.from(0, y), std::min<int32_t>(most, rows.end - y));
}

// f(src, dst, memory) for rows that are a few columns `apart` floats from each other, one by one: themselves where they
// have no gaps, or else copies. Values are one float, or two.
template <int floats, class F>
void forColumnsAsRows(Image<const float> src, Image<float> dst, int32_t count, int32_t apart, int32_t length,
                      float* memory, F f) {
  const auto isRow = [](ptrdiff_t stride) { return stride == (ptrdiff_t)sizeof(float) * floats; };
  for (int32_t i = 0; i < count; ++i, src.data += apart, dst.data += apart) {
    if (isRow(src.stride) && isRow(dst.stride)) {
      f(src, dst, memory);
      continue;
    }
    const Image<float> row = {memory, 0};
    for (int32_t y = 0; y < length; ++y) store(memory + (size_t)floats * y, load<floats>(src.row(y)));
    f(row, row, memory + (size_t)floats * length);
    for (int32_t y = 0; y < length; ++y) store(dst.row(y), load<floats>(memory + (size_t)floats * y));
  }
}

// Lines of an image: rows, or columns. Pixels of a line lie `next` bytes apart, and the lines `apart`. Four of one
// channel are taken together as `Four`.
template <class Layout, template <class> class Four, class T>
struct Lines {
  T* start;
  ptrdiff_t apart, next;
  int32_t count;

  OneSequence<T> one(int32_t i, int channel) const { return {moved(start, i * apart) + channel, next, 2 * next}; }
  // Line i and those that follow at such a distance. The last stands for missing ones.
  auto four(int32_t i, int32_t distance) const {
    if constexpr (Layout::channels > 1) {
      return PixelFloats<T, Layout::colours>{moved(start, i * apart), next, 2 * next};
    } else {
      const auto line = [&](int k) { return moved(start, std::min(i + k * distance, count - 1) * apart); };
      return Four<T>{FourSequences<T>{{line(0), line(1), line(2), line(3)}, next, 2 * next}};
    }
  }
};

// f(sequences of src, sequences of dst) for the real values of all lines. Where the axis takes two, these are lines 2k
// and 2k + 1 in every layout; the last of an odd number is alone.
template <class Layout, template <class> class Four, class F>
void forLines(const Lines<Layout, Four, const float>& src, const Lines<Layout, Four, float>& dst,
              const SequenceMemory& memory, F f) {
  const int distance = memory.takesTwo ? 2 : 1;
  const auto run = [&](int32_t i, const auto& sequence) {
    const auto two = [&](const auto& lines) {
      const bool isAlone = i + 1 == lines.count;
      return AsParts{sequence(lines, i), sequence(lines, isAlone ? i : i + 1), isAlone};
    };
    if (memory.takesTwo) f(two(src), two(dst));
    else f(sequence(src, i), sequence(dst, i));
  };
  const int together = distance * (Layout::channels > 1 ? 1 : 4);
  const bool areFull = Layout::channels == 1 && memory.isQuickAlone;  // or lines would be missing for some lanes
  const int32_t end = memory.lanes <= 1 ? 0 : areFull ? src.count / together * together : src.count;
  int32_t i = 0;
  for (; i < end; i += together) run(i, [=](const auto& lines, int32_t i) { return lines.four(i, distance); });
  for (; i < src.count; i += distance)
    for (int c = 0; c < Layout::colours; ++c) run(i, [=](const auto& lines, int32_t i) { return lines.one(i, c); });
}

// For rows; and for columns, the first and those `distance` apart from there on.
template <class Layout, class F>
void forRealRows(Image<const float> src, Image<float> dst, Span rows, const SequenceMemory& memory, F f) {
  const auto lines = [&]<class T>(Image<T> image) {
    return Lines<Layout, FourOfPairs, T>{image.row(rows.first), image.stride, 4 * Layout::channels,
                                         rows.end - rows.first};
  };
  forLines(lines(src), lines(dst), memory, f);
}

// Columns of one channel that can be rows go to row(src, dst, memory) instead.
template <class Layout, class F, class Row>
void forRealColumns(const Axis& axis, Image<const float> src, Image<float> dst, int32_t count, int32_t distance,
                    const SequenceMemory& memory, F f, Row row) {
  if (Layout::channels == 1 && axis.takesRows() && !axis.takesTwo())
    return forColumnsAsRows<1>(src, dst, count, distance, axis.length(), memory, row);
  const auto lines = [&]<class T>(Image<T> image) {
    return Lines<Layout, FourSequences, T>{image.data, (ptrdiff_t)4 * distance * Layout::channels, image.stride, count};
  };
  forLines(lines(src), lines(dst), memory, f);
}

// For all columns of an image. Four of one channel lie side by side as the channels of a pixel do, and eight as four of
// complex values.
template <class Layout, class F, class Row>
void forAllRealColumns(const Axis& axis, Image<const float> src, Image<float> dst, int32_t width,
                       const SequenceMemory& memory, F f, Row row) {
  int32_t x = 0;
  if constexpr (Layout::channels == 1) {
    const int count = memory.takesTwo ? 8 : 4;
    for (; memory.lanes >= 4 && x + count <= width; x += count) {
      const float* const from = src.data + x;
      float* const to = dst.data + x;
      if (memory.takesTwo) f(FourColumns<const float>{from, src.stride}, FourColumns<float>{to, dst.stride});
      else f(PixelFloats<const float, 4>{from, src.stride, 2 * src.stride},
             PixelFloats<float, 4>{to, dst.stride, 2 * dst.stride});
    }
  }
  forRealColumns<Layout>(axis, src.from(x, 0), dst.from(x, 0), width - x, 1, memory, f, row);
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
  const bool areQuickAsRows = count < 3 || memory.lanes == 1 || memory.isQuickAlone;
  if (Layout::channels == 1 && axis.takesRows() && areQuickAsRows) {
    forColumnsAsRows<2>({src.data + first, src.stride}, {dst.data + first, dst.stride}, count, 2, axis.length(), memory,
                        [&](Image<const float> in, Image<float> out, float* memory) {
                          axis.plan().transformRows<inverse>(in, out, 1, factor, memory);
                        });
  } else if (memory.lanes == 1) {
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
