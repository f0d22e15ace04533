// Marks for no data, such as -3.4028235e38 in elevation models. Sums of several overflow before they are scaled or meet
// their negative weights. The processor flags that, and only then pixels that aren't finite are made again, from
// smaller ones. What lies beside a mark by no more than roundings leave becomes it, also in tiles that only begin with
// one.
#pragma once

#include <cfloat>
#include <cmath>

#include "frame/fp_control.h"
#include "frame/image.h"
#include "frame/lanes.h"
#include "frame/rows.h"

namespace vek {

// A factor that leaves room for the sum of any picture.
inline constexpr float muchSmaller = 0x1p-64f;

template <int N>
VEK_INLINE auto isFinite(const Lanes<float, N>& pixels) { return magnitude(pixels) <= FLT_MAX; }

inline bool areFinite(const float* row, size_t count) {
  size_t i = 0;
  for (; i + 4 <= count; i += 4) if (anySet(~isFinite(load<4>(row + i)))) return false;
  for (; i < count; ++i) if (!std::isfinite(loadOne(row + i))) return false;
  return true;
}

// What isn't finite takes what smaller pixels gave, if that is.
struct TakeFinite {
  VEK_INLINE auto operator()(const auto& pixels, const auto& smaller) const {
    const auto made = signOf(smaller) | min(magnitude(smaller) * (1 / muchSmaller), FLT_MAX);
    return select(~isFinite(pixels) & isFinite(smaller), made, pixels);
  }
};

// What lies beside the largest float by what rounding leaves is a mark. Programs look for exactly that.
inline constexpr float nearMark = FLT_MAX * (1 - 0x1p-18f);
struct TakeMarks {
  VEK_INLINE auto operator()(const auto& pixels) const {
    return select(isFinite(pixels) & (magnitude(pixels) >= nearMark), signOf(pixels) | FLT_MAX, pixels);
  }
};

// Makes pixels that aren't finite again, if smaller ones give some that are: make(dst, offset, size, true) makes a part
// of the tile from pixels that are so much smaller.
template <class F>
[[gnu::noinline]] void makeFinite(Image<float> dst, VekImagePoint offset, VekImageSize size, int channels,
                                  const F& make) {
  constexpr int32_t room = 1536;
  alignas(16) float smaller[room];
  const int32_t width = std::min(64, size.width), height = room / (width * channels);
  for (int32_t y = 0; y < size.height; y += height)
    for (int32_t x = 0; x < size.width; x += width) {
      const int32_t columns = std::min(width, size.width - x);
      const size_t length = (size_t)columns * channels;
      const auto row = [=](int32_t i) { return dst.from(x, i, channels).data; };
      Span rows = {y, std::min(y + height, size.height)};
      while (!rows.isEmpty() && areFinite(row(rows.first), length)) ++rows.first;
      if (rows.isEmpty()) continue;
      make(Image<void>{smaller, (ptrdiff_t)(length * sizeof(float))}, {offset.x + x, offset.y + rows.first},
           {columns, rows.size()}, true);
      for (int32_t i = rows.first; i < rows.end; ++i)
        mapRow<C1, 4>(TakeFinite(), row(i), length, RowSource<float>{row(i)},
                      RowSource<float>{smaller + (size_t)(i - rows.first) * length});
    }
}

// Makes a tile by make(dst, offset, size, false), and what overflows by makeFinite(). The sums are in functions that
// are not inlined: the compiler could move them past the look at the flag. Callers who let exceptions trap get none.
// Most have them masked and no flag set: then, where there are no marks, the register is only read.
template <class F>
void makeAmongMarks(Image<void> dst, VekImagePoint offset, VekImageSize size, int channels, const F& make) {
  constexpr uint32_t overflow = 0x0008;
  const uint32_t previous = getMxcsr(), watched = (previous | exceptionMasks) & ~overflow;
  if (watched != previous) restoreMxcsr(watched);
  make(dst, offset, size, false);
  const uint32_t raised = getMxcsr();
  const auto pixels = asImageOf<float>(dst);
  if (raised & overflow) makeFinite(pixels, offset, size, channels, make);
  // In an area of marks all sums may be a little less, and none overflow. The first pixel tells.
  const float first = std::fabs(*pixels.data);
  const bool beginsWithMark = std::isgreaterequal(first, nearMark) && std::islessequal(first, FLT_MAX);
  if ((raised & overflow) || beginsWithMark) {
    mapImage<C1>(TakeMarks(), {size.width * channels, size.height}, pixels, asImageOf<const float>(pixels));
    restoreMxcsr(previous);
  } else if (watched != previous) {
    restoreMxcsr(previous | (raised & exceptionFlags));
  }
}

}  // namespace vek
