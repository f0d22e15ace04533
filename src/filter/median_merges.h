// Medians under small masks of any size, which share minima and maxima with those above and beside them. A strip of the
// image is worked on from top to bottom: each of its rows is sorted under every window once.
#pragma once

#include <algorithm>
#include <bit>
#include <limits>
#include <type_traits>

#include "copy/copy.h"
#include "filter/median_networks.h"
#include "frame/image.h"
#include "frame/lanes.h"
#include "frame/rows.h"

namespace vek {

// Masks of one column may be long, and those of one row go the same way (MedianStrip::findAlong). Others take code for
// each pixel that they have.
inline constexpr int mostMergedSide = 11, mostMergedLength = 31;
constexpr bool isLine(VekImageSize mask) { return mask.width == 1 || mask.height == 1; }
constexpr bool isLongRow(VekImageSize mask) { return mask.height == 1 && mask.width > mostMergedSide; }

template <class T>
constexpr bool hasMerges(VekImageSize mask) {
  const int longest = std::max(mask.width, mask.height);
  const int64_t pixels = areaOf(mask);
  // Of doubles, two at a time, more are hardly faster than by a sorted tile.
  if (sizeof(T) == 8) return longest <= 9 && pixels <= 35;
  // Of masks with a side of 11, those of three rows or columns: the others would take nearly as much code as all these.
  return longest <= 9 || (isLine(mask) ? longest <= mostMergedLength : longest <= mostMergedSide && pixels <= 33);
}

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
  static constexpr int N = 16 / sizeof(T), mostHeld = mostMergedLength + windowsTogether(mostMergedLength) - 1;
  // Bytes of a list. Lines need few lists, and long ones.
  static constexpr size_t ofLine = 1024, ofOthers = 256;
  static constexpr size_t mostLists = 12 * 9;  // of 9 x 9 pixels: a list for each column, in the rows of four windows
  static constexpr size_t room = std::max(ofLine * mostHeld, ofOthers * mostLists);

 public:
  MedianStrip(VekImageSize mask, int channels)
      : mask_(mask), channels_(channels), pitch_((isLine(mask) ? ofLine : ofOthers) / sizeof(T)),
        merges_(mergesUnder<Key>(isLongRow(mask) ? VekImageSize{1, mask.width} : mask)) {}

  // The elements of a row that go together, whole pixels.
  int capacity() const { return ((int)pitch_ / channels_ - mask_.width + 1) * channels_; }

  // The medians of n elements in each of so many rows. rowAt(i) is the first element of row i under the windows. False
  // where it gives up: there is a network, and floats that show in which order this one compares them.
  template <class Layout>
  bool find(auto rowAt, Image<T> dst, int n, int32_t height) {
    if (isLongRow(mask_)) {
      for (int32_t y = 0; y < height; ++y) findAlong<Layout>(rowAt(y), dst.row(y), n);
      return true;
    }
    const int together = windowsTogether(mask_.height), held = mask_.height + together - 1;
    const int32_t last = height + mask_.height - 2;
    for (int32_t y = 0, sorted = 0; y < height; y += together) {
      // Windows below the last one are not asked for, but find something.
      for (; sorted < y + held; ++sorted)
        if (!sort(rowAt(std::min(sorted, last)), n, listsOf(sorted % held))) return false;
      const Key* rows[mostHeld];
      for (int i = 0; i < held; ++i) rows[i] = listsOf((y + i) % held);
      merges_.find(rows, medians_, pitch_, n);
      for (int i = 0; i < std::min(together, height - y); ++i)
        mapRow<Layout, N>(FromKeys(), dst.row(y + i), n, RowSource<Key>{medians_ + i * pitch_});
    }
    return true;
  }

 private:
  static constexpr Key sign = std::is_signed_v<T> ? Key(1) << (8 * sizeof(T) - 1) : 0;
  struct ToKeys {
    VEK_INLINE auto operator()(const auto& x) const {
      if constexpr (std::is_floating_point_v<T>) return sortKeys(x);
      else return bitsAs<Key>(x) ^ sign;
    }
  };
  struct FromKeys {
    VEK_INLINE auto operator()(const auto& x) const {
      if constexpr (std::is_floating_point_v<T>) return fromSortKeys<T>(x);
      else return bitsAs<T>(x ^ sign);
    }
  };

  // Floats that may be equal to others, or in no order, and yet not the same: negative zeros, denormals, which count as
  // zeros where the caller says so, and all NaNs but the usual one. Comparisons of floats raise the exceptions that a
  // network raises.
  struct FloatsThatShowOrder {
    static constexpr bool mayRepeat = true;
    Mask<T, 2 * N> found = {};

    VEK_INLINE void operator()(auto, int, const Lanes<T, 2 * N>& x) {
      using Limits = std::numeric_limits<T>;
      const auto bits = bitsAs<Key>(x);
      found |= ((magnitude(x) < Limits::min()) & (bits != 0)) |
               ((x != x) & (bits != std::bit_cast<Key>(Limits::quiet_NaN())));
    }
  };

  Key* listsOf(int row) { return lists_ + row * mask_.width * pitch_; }

  bool sort(const T* row, int n, Key* lists) {
    const size_t count = n + (mask_.width - 1) * channels_;
    if constexpr (std::is_floating_point_v<T>)
      if (hasNetwork(mask_)) {
        FloatsThatShowOrder floats;
        scanRow<2 * N, 1>(floats, count, RowSource<T>{row});
        if (anySet(floats.found)) return false;
      }
    mapRow<C1, N>(ToKeys(), pixels_, count, RowSource<T>{row});
    merges_.sort(pixels_, channels_, lists, pitch_, n);
    return true;
  }

  // The pixels of a row are dealt to four others, where windows beside each other lie like windows above each other.
  // There they share most of their work, and the code for columns.
  template <class Layout>
  void findAlong(const T* row, T* dst, int n) {
    const int windows = n / channels_, pixels = windows + mask_.width - 1;
    const auto quarter = [](int count) { return (count + 3) / 4; };
    const ptrdiff_t stride = pitch_ * sizeof(Key);
    mapRow<C1, N>(ToKeys(), pixels_, pixels * channels_, RowSource<T>{row});
    withPixelSize([&]<size_t size>() {
      copyEach<size, 4 * size, size>({pixels_, size}, {lists_, stride}, {quarter(pixels), 4});
    });
    const Key* rows[mostHeld];
    for (int i = 0; i < mask_.width + 3; ++i) rows[i] = lists_ + i % 4 * pitch_ + i / 4 * channels_;
    merges_.find(rows, medians_, pitch_, quarter(windows) * channels_);
    withPixelSize([&]<size_t size>() {
      copyEach<size, size, 4 * size>({medians_, stride}, {pixels_, size}, {quarter(windows), 4});
    });
    mapRow<Layout, N>(FromKeys(), dst, n, RowSource<Key>{pixels_});
  }
  void withPixelSize(auto f) {
    if (channels_ == 1) f.template operator()<sizeof(Key)>();
    else if (channels_ == 3) f.template operator()<3 * sizeof(Key)>();
    else f.template operator()<4 * sizeof(Key)>();
  }

  VekImageSize mask_;
  int channels_;
  const size_t pitch_;
  const MedianMerges<Key>& merges_;
  alignas(16) Key lists_[room / sizeof(Key)], medians_[4 * ofLine / sizeof(Key)];
  alignas(16) Key pixels_[ofLine / sizeof(Key) + 16];  // a register or three pixels more than there are
};

}  // namespace vek
