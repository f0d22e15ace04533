// Medians of bytes by counting them: each column of the windows keeps how many bytes of each value it has, and a window
// is the sum of its columns. Counts are of values up to one's own, so that the median is found by comparing them all.
#pragma once

#include <algorithm>
#include <limits>

#include "frame/lane_moves.h"
#include "frame/lanes.h"
#include "frame/pixels.h"

namespace vek {

// from[i][j] is 1 from j = i on.
template <class Count>
struct Ones {
  alignas(16) Count from[16][16] = {};
  constexpr Ones() {
    for (int i = 0; i < 16; ++i)
      for (int j = i; j < 16; ++j) from[i][j] = 1;
  }
};
template <class Count>
inline constexpr Ones<Count> ones;

// `Count` holds the number of pixels in a window's column, `Sum` that in a window.
template <class Count, class Sum>
class ColumnCounts {
 public:
  static constexpr int widestMask = 112, columns = 127;  // the windows' columns, up to 64 windows

  static constexpr bool canCount(VekImageSize mask) {
    return mask.width <= widestMask && mask.height <= std::numeric_limits<Count>::max() &&
           areaOf(mask) <= std::numeric_limits<Sum>::max();
  }
  static constexpr int windowsAtOnce(int maskWidth) { return std::min(64, columns - maskWidth + 1); }

  ColumnCounts(int maskWidth, int windowCount, int32_t half)
      : maskWidth_(maskWidth), columnCount_(windowCount + maskWidth - 1), half_((Sum)half) {
    std::memset(column_, 0, columnCount_ * sizeof(Column));
  }

  // Each column gains a byte, and may lose one; they lie `step` bytes apart.
  void add(const uint8_t* entering, int step) {
    for (int i = 0; i < columnCount_; ++i) column_[i].count(entering[i * step], [](auto a, auto b) { return a + b; });
  }
  void exchange(const uint8_t* leaving, const uint8_t* entering, int step) {
    for (int i = 0; i < columnCount_; ++i) {
      column_[i].count(leaving[i * step], [](auto a, auto b) { return a - b; });
      column_[i].count(entering[i * step], [](auto a, auto b) { return a + b; });
    }
  }

  // put(i, median, rank) for each window: `half` of its bytes are before the one that is asked for, `rank` of them with
  // the same value.
  [[gnu::flatten]] void find(auto put) const {
    auto groups = broadcast<16>(Sum(0));
    for (int i = 0; i < maskWidth_; ++i) groups += loadSums(column_[i].groups);
    for (int i = 0;; ++i) {
      alignas(16) Sum before[32];
      const int group = countUpTo(groups, half_);
      store(before + 16, groups);
      before[15] = 0;
      const Sum rank = half_ - before[15 + group];
      auto values = loadSums(column_[i].values[group]);
      for (int j = 1; j < maskWidth_; ++j) values += loadSums(column_[i + j].values[group]);
      const int value = countUpTo(values, rank);
      store(before + 16, values);
      put(i, 16 * group + value, (Sum)(rank - before[15 + value]));
      if (i + maskWidth_ == columnCount_) break;
      groups += loadSums(column_[i + maskWidth_].groups) - loadSums(column_[i].groups);
    }
  }

 private:
  // groups[i] counts the bytes up to 16 * i + 15, values[i][j] those from 16 * i to 16 * i + j.
  struct Column {
    alignas(16) Count groups[16];
    Count values[16][16];

    VEK_INLINE void count(uint8_t value, auto op) {
      Count* const members = values[value >> 4];
      store(groups, op(load<16>(groups), load<16>(ones<Count>.from[value >> 4])));
      store(members, op(load<16>(members), load<16>(ones<Count>.from[value & 15])));
    }
  };

  VEK_INLINE static Lanes<Sum, 16> loadSums(const Count* counts) {
    if constexpr (sizeof(Count) < sizeof(Sum)) return widen(load<16>(counts));
    else return load<16>(counts);
  }

  // How many of 16 ascending counts are not above the limit.
  VEK_INLINE static int countUpTo(const Lanes<Sum, 16>& counts, Sum limit) {
    const auto upTo = byteMask(bitsAs<SignedOf<Sum>>(min(counts, limit) == counts));
    return __builtin_popcount(laneBits(upTo));
  }

  int maskWidth_, columnCount_;
  Sum half_;
  Column column_[columns];
};

}  // namespace vek
