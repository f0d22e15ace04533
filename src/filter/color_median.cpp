// Colour medians: of the pixels in a window, the one with the least sum of differences from all of them. Many windows
// in a row are looked at together, channel by channel.
#include <algorithm>

#include "frame/exports.h"
#include "frame/lanes.h"
#include "vek/median.h"

namespace vek {

namespace {

// Channels in lanes that hold their differences, and sums of these over all pixels of a window.
template <class T>
using Channel = std::conditional_t<std::is_floating_point_v<T>, float, SignedOf<Twice<T>>>;
template <class T>
using Sum = std::conditional_t<std::is_floating_point_v<T>, double, Channel<T>>;

template <int N>
VEK_INLINE Lanes<double, N> distance(const Lanes<float, N> (&a)[3], const Lanes<float, N> (&b)[3]) {
  return toDouble(magnitude(a[0] - b[0])) + toDouble(magnitude(a[1] - b[1])) + toDouble(magnitude(a[2] - b[2]));
}
template <class C, int N>
VEK_INLINE Lanes<C, N> distance(const Lanes<C, N> (&a)[3], const Lanes<C, N> (&b)[3]) {
  const auto difference = [&](int c) { return max(a[c], b[c]) - min(a[c], b[c]); };
  return difference(0) + difference(1) + difference(2);
}

// The windows of up to `capacity` pixels in a row.
template <class T, int Size>
class ColorWindows {
 public:
  static constexpr int capacity = 128;

  // Reads `count` pixels from x on, and those right of them that their windows reach, from the row of the mask's top.
  void read(Image<const T> src, int32_t x, int count, int channels) {
    for (int j = 0; j < Size; ++j) {
      const T* pixel = src.row(j) + (ptrdiff_t)x * channels;
      for (int i = 0; i < count + Size - 1; ++i, pixel += channels)
        for (int c = 0; c < 3; ++c) {
          T value;
          std::memcpy((void*)&value, (const void*)(pixel + c), sizeof(T));
          plane_[j][c][i] = value;
        }
    }
  }

  // places[i] = which pixel of window i is the median, counted row by row, for N windows.
  [[gnu::flatten, gnu::noinline]] void choose(int from, int32_t* places) const {
    Lanes<Sum<T>, N> sums[Size * Size] = {};
    for (int p = 0; p < Size * Size; ++p) {
      Lanes<Channel<T>, N> a[3], b[3];
      get(p, from, a);
      auto sum = sums[p];
      for (int q = p + 1; q < Size * Size; ++q) {
        get(q, from, b);
        const auto d = distance(a, b);
        sum += d;
        sums[q] += d;
      }
      sums[p] = sum;
    }

    auto least = sums[0];
    auto place = broadcast<N>(SignedOf<Sum<T>>(0));
    for (int p = 1; p < Size * Size; ++p) {
      auto isLess = sums[p] < least;
      // Any number is less than a NaN.
      if constexpr (std::is_floating_point_v<T>) isLess |= (least != least) & (sums[p] == sums[p]);
      least = select(isLess, sums[p], least);
      place = select(isLess, broadcast<N>(SignedOf<Sum<T>>(p)), place);
    }
    SignedOf<Sum<T>> result[N];
    store(result, place);
    std::copy_n(result, N, places);
  }

  static constexpr int N = 16 / sizeof(Channel<T>);

 private:
  VEK_INLINE void get(int p, int from, Lanes<Channel<T>, N> (&pixel)[3]) const {
    VEK_UNROLL for (int c = 0; c < 3; ++c) pixel[c] = load<N>(plane_[p / Size][c] + from + p % Size);
  }

  Channel<T> plane_[Size][3][capacity + Size - 1 + N] = {};
};

template <int Size, class T>
void filterColors(Image<const T> src, Image<T> dst, VekImageSize roi, int channels) {
  using Windows = ColorWindows<T, Size>;
  Windows windows;
  int32_t places[Windows::capacity];
  for (int32_t y = 0; y < roi.height; ++y) {
    const Image<const T> top = {src.row(y - Size / 2) - Size / 2 * channels, src.stride};
    for (int32_t x = 0; x < roi.width; x += Windows::capacity) {
      const int count = std::min(Windows::capacity, roi.width - x);
      windows.read(top, x, count, channels);
      for (int i = 0; i < count; i += Windows::N) windows.choose(i, places + i);
      for (int i = 0; i < count; ++i) {
        const T* const median = top.row(places[i] / Size) + (ptrdiff_t)(x + i + places[i] % Size) * channels;
        std::memcpy((void*)(dst.row(y) + (ptrdiff_t)(x + i) * channels), (const void*)median, 3 * sizeof(T));
      }
    }
  }
}

template <class T>
VekStatus filterMedianColor(Image<const T> src, Image<T> dst, VekImageSize roi, VekFixedMask mask, int channels) {
  if (Check check = Check()
                        .pointers(src.data, dst.data)
                        .size(roi)
                        .strides(src.stride, dst.stride)
                        .require(mask == vekMask3x3 || mask == vekMask5x5, vekStatusInvalidMask))
    return check;
  if (mask == vekMask3x3) filterColors<3>(src, dst, roi, channels);
  else filterColors<5>(src, dst, roi, channels);
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define MEDIAN_COLOR(type, layout)                                                                                    \
  VEK_EXPORT vekiFilterMedianColor_##type##_##layout##R(const Pixel##type* src, int32_t srcStride, Pixel##type* dst,  \
                                                        int32_t dstStride, VekImageSize roi, VekFixedMask mask) {     \
    return filterMedianColor<Pixel##type>({src, srcStride}, {dst, dstStride}, roi, mask, layout::channels);           \
  }
MEDIAN_COLOR(8u, C3)
MEDIAN_COLOR(8u, AC4)
MEDIAN_COLOR(16s, C3)
MEDIAN_COLOR(16s, AC4)
MEDIAN_COLOR(32f, C3)
MEDIAN_COLOR(32f, AC4)
