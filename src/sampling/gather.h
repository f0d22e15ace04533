// Pixels of a row taken by their numbers, which grow.
#pragma once

#include <algorithm>
#include <cstring>

#include "frame/lane_moves.h"
#include "frame/spec.h"

namespace vek {

// Copies the pixels of a row. The first `wide` columns have so many pixels behind them in the row that loads of
// `loadSize` bytes stay inside.
template <int PixelSize>
class Gather {
 public:
  // The ratio is that of the source's size to the destination's. Of `orders`, `pitch` bytes are the gather's for each
  // column, PixelSize at least. They may be those of the indices from the second on.
  Gather(const int32_t* index, int32_t width, double ratio, void* orders, int32_t pitch)
      : index_(index), width_(width) {
    VEK_ASSERT(std::is_sorted(index, index + width));
    constexpr int pixels = (loadSize + PixelSize - 1) / PixelSize;
    wide_ = (int32_t)(std::upper_bound(index, index + width, index[width - 1] + 1 - pixels) - index);
    if (PixelSize > 2 || ratio > 2) return;
    const int32_t group = (ratio <= 1 ? 16 : 8) / PixelSize;
    for (int32_t i = 0; i + group <= wide_; i += group)
      if (index[i + group - 1] - index[i] >= pixels) return;  // by rounding
    group_ = group;
    step_ = group * pitch;
    orders_ = static_cast<uint8_t*>(orders);
    for (int32_t i = 0; i + group <= wide_; i += group) {
      uint8_t order[16];
      for (int32_t k = 0; k < group; ++k)
        for (int b = 0; b < PixelSize; ++b)
          order[k * PixelSize + b] = (uint8_t)((index[i + k] - index[i]) * PixelSize + b);
      std::memcpy(orders_ + i * pitch, order, group * PixelSize);
    }
  }

  void row(const uint8_t* src, uint8_t* dst) const {
    const auto from = [=, this](int32_t i) { return src + index_[i] * PixelSize; };
    const auto to = [=](int32_t i) { return dst + i * PixelSize; };
    int32_t i = 0;
    if constexpr (PixelSize <= 2) {
      const uint8_t* order = orders_;
      if (group_ == 16 / PixelSize)
        for (; i + group_ <= wide_; i += group_, order += step_)
          store(to(i), shuffleBytes(load<16>(from(i)), at(order)));
      else if (group_ > 0)
        for (; i + group_ <= wide_; i += group_, order += step_)
          _mm_storel_epi64((__m128i*)to(i), (__m128i)shuffleBytes(load<16>(from(i)), atHalf(order)).v);
    } else if constexpr (PixelSize == 4) {
      const auto pixel = [=](int32_t i) { return (__m128i)load<4>(from(i)).v; };
      for (; i + 4 <= width_; i += 4)
        writeRegister(to(i), firstLanes(pixel(i), pixel(i + 1), pixel(i + 2), pixel(i + 3)));
    } else if constexpr (loadSize > PixelSize) {
#pragma GCC unroll 4
      for (const int32_t end = std::min(wide_, width_ - 1); i < end; ++i) store(to(i), load<loadSize>(from(i)));
    }
#pragma GCC unroll 4
    for (; i < width_; ++i) std::memcpy(to(i), from(i), PixelSize);
  }

 private:
  static constexpr int loadSize = PixelSize <= 2 ? 16 : PixelSize % 3 ? PixelSize : PixelSize / 3 * 4;

  static Vector<int8_t> at(const uint8_t* order) { return (Vector<int8_t>)load<16>(order).v; }
  static Vector<int8_t> atHalf(const uint8_t* order) { return (Vector<int8_t>)load<8>(order).v; }

  const int32_t* index_;
  int32_t width_, wide_;
  int32_t group_ = 0, step_ = 0;  // so many columns come from one load, where the image shrinks by no more than two
  uint8_t* orders_ = nullptr;     // for each group, the bytes to take from a load at its first column
};

}  // namespace vek
