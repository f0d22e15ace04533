// Medians under small masks of any size, which share minima and maxima with those above and beside them. A strip of the
// image is worked on from top to bottom: each of its rows is sorted under every window once.
#pragma once

#include <algorithm>
#include <limits>
#include <type_traits>

#include "filter/float_order.h"
#include "frame/image.h"
#include "frame/lanes.h"
#include "frame/rows.h"

namespace vek {

inline constexpr int mostMergedSide = 9;
// Of doubles, two at a time, more are hardly faster than by a sorted tile.
template <class T>
inline constexpr int mostMergedPixels = sizeof(T) == 8 ? 35 : mostMergedSide * mostMergedSide;

// Windows above each other that are found at once.
constexpr int windowsTogether(int maskHeight) { return maskHeight >= 4 ? 4 : maskHeight >= 2 ? 2 : 1; }

// On rows whose elements are read and written in whole registers. Lists and medians lie `pitch` elements apart.
template <class Key>
struct MedianMerges {
  // Sorts the pixels from each element on, as many as the mask is wide.
  void (*sort)(const Key* pixels, size_t channels, Key* lists, size_t pitch, size_t n);
  // The medians of windowsTogether() from the sorted rows under them.
  void (*find)(const Key* const* rows, Key* medians, size_t pitch, size_t n);
};
template <class Key>
const MedianMerges<Key>& mergesUnder(VekImageSize mask);

template <class T>
class MedianStrip {
  // What has a sign goes as numbers in the same order: the fewer types, the less code.
  using Key = std::conditional_t<std::is_floating_point_v<T>, SignedOf<T>, UnsignedOf<T>>;
  static constexpr int N = 16 / sizeof(T), mostHeld = mostMergedSide + windowsTogether(mostMergedSide) - 1;
  static constexpr size_t pitch = 256 / sizeof(T);

 public:
  static constexpr bool canFind(VekImageSize mask) {
    return mask.width <= mostMergedSide && mask.height <= mostMergedSide && areaOf(mask) <= mostMergedPixels<T>;
  }

  // Finds medians as a network does, or floats in the order of their keys.
  MedianStrip(VekImageSize mask, int channels, bool asByNetwork)
      : mask_(mask), channels_(channels), asByNetwork_(asByNetwork), merges_(mergesUnder<Key>(mask)) {}

  // The elements of a row that go together, whole pixels.
  int capacity() const { return ((int)pitch / channels_ - mask_.width + 1) * channels_; }

  // The medians of n elements in each of so many rows. rowAt(i) is the first element of row i under the windows. Tells
  // how many rows it has found: it ends before those that show a network's order.
  template <class Layout>
  int32_t find(auto rowAt, Image<T> dst, int n, int32_t height) {
    FloatsSeen<T> seen;
    const int together = windowsTogether(mask_.height), held = mask_.height + together - 1;
    const int32_t last = height + mask_.height - 2;
    for (int32_t y = 0, sorted = 0; y < height; y += together) {
      // Windows below the last one are not asked for, but find something.
      for (; sorted < y + held; ++sorted) {
        const T* const row = rowAt(std::min(sorted, last));
        if (asByNetwork_) seen.add(row, n + (mask_.width - 1) * channels_);
        sort(row, n, lists_[sorted % held]);
      }
      if (asByNetwork_ && seen.showOrder()) return y;
      const Key* rows[mostHeld];
      for (int i = 0; i < held; ++i) rows[i] = lists_[(y + i) % held][0];
      merges_.find(rows, medians_[0], pitch, n);
      for (int i = 0; i < std::min(together, height - y); ++i)
        mapRow<Layout, N>(FromKeys{less()}, dst.row(y + i), n, RowSource<Key>{medians_[i]});
    }
    return height;
  }

 private:
  static constexpr Key sign = std::is_signed_v<T> ? Key(1) << (8 * sizeof(T) - 1) : 0;
  // NaNs with a sign have the lowest keys. Less so many, these go round to the highest.
  static constexpr Key negativeNans = (Key(1) << (std::numeric_limits<T>::digits - 1)) - 1;
  struct ToKeys {
    Key less;
    VEK_INLINE auto operator()(const auto& x) const {
      if constexpr (std::is_floating_point_v<T>) return sortKeys(x) - less;
      else return bitsAs<Key>(x) ^ sign;
    }
  };
  struct FromKeys {
    Key less;
    VEK_INLINE auto operator()(const auto& x) const {
      if constexpr (std::is_floating_point_v<T>) return fromSortKeys<T>(x + less);
      else return bitsAs<T>(x ^ sign);
    }
  };

  Key less() const { return asByNetwork_ ? negativeNans : 0; }

  void sort(const T* row, int n, Key (*lists)[pitch]) {
    mapRow<C1, N>(ToKeys{less()}, pixels_, n + (mask_.width - 1) * channels_, RowSource<T>{row});
    merges_.sort(pixels_, channels_, lists[0], pitch, n);
  }

  VekImageSize mask_;
  int channels_;
  bool asByNetwork_;
  const MedianMerges<Key>& merges_;
  alignas(16) Key lists_[mostHeld][mostMergedSide][pitch], medians_[4][pitch], pixels_[pitch + N];
};

}  // namespace vek
