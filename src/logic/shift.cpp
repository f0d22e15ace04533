#include <algorithm>

#include "frame/exports.h"
#include "frame/rows.h"

namespace vek {

namespace {

// Shifts by any count, as the processor has them. It has none for bytes: these are shifted in pairs, so that bits come
// over from the neighbour.
struct Left {
  template <class T>
  static T shift(T x, uint32_t count) { return count < 8 * sizeof(T) ? (T)(x << count) : T(0); }

  template <class T, int N>
  VEK_INLINE static Lanes<T, N> shift(const Lanes<T, N>& a, __m128i count) {
    return eachRegister<T>([=](auto x) {
      return sizeof(T) == 4 ? _mm_sll_epi32((__m128i)x, count) : _mm_sll_epi16((__m128i)x, count);
    }, a);
  }
};
struct Right {
  template <class T>
  static T shift(T x, uint32_t count) { return (T)(x >> std::min<uint32_t>(count, 31)); }

  template <class T, int N>
  VEK_INLINE static Lanes<T, N> shift(const Lanes<T, N>& a, __m128i count) {
    return eachRegister<T>([=](auto x) {
      if constexpr (std::is_unsigned_v<T>) return _mm_srl_epi16((__m128i)x, count);
      else if constexpr (sizeof(T) == 2) return _mm_sra_epi16((__m128i)x, count);
      else return _mm_sra_epi32((__m128i)x, count);
    }, a);
  }
};

// Every lane by the same count; `kept` are the bits that may come out of that.
template <class Direction>
struct Shift {
  __m128i count;
  VEK_INLINE auto operator()(auto x, auto kept) const { return Direction::shift(x, count) & kept; }
};

// All lanes by each channel's count in turn; `own` has all bits set in the lanes of that channel.
template <class Direction>
struct ShiftEach {
  __m128i counts[4];
  VEK_INLINE auto operator()(auto x, const auto&... own) const {
    const __m128i* count = counts;
    auto result = x ^ x;
    ((result |= Direction::shift(x, *count++) & own), ...);
    return result;
  }
};

// Bytes have room for a product instead, which shifts either way.
struct ScaleBytes {
  VEK_INLINE auto operator()(auto x, auto factor) const {
    return narrow<uint8_t>(bitsAs<int16_t>((widen(x) * factor) >> 8));
  }
};

template <class Direction, class Layout, class T>
VekStatus shiftImage(Image<const T> src, const uint32_t* counts, Image<T> dst, VekImageSize roi) {
  if (Check check = Check().pointers(src.data, counts, dst.data).strides(src.stride, dst.stride).size(roi))
    return check;
  constexpr int colours = Layout::colours;
  const auto count = [=](int c) { return _mm_cvtsi32_si128((int)counts[c]); };
  if (std::all_of(counts, counts + colours, [=](uint32_t other) { return other == counts[0]; })) {
    const T kept = Direction::shift((T)-1, counts[0]);
    mapImage<Layout>(Shift<Direction>{count(0)}, roi, dst, src, perChannel<C1>(&kept));
  } else if constexpr (sizeof(T) == 1) {
    uint16_t factors[colours];
    for (int c = 0; c < colours; ++c) factors[c] = Direction::shift((uint16_t)256, counts[c]);
    mapImage<Layout>(ScaleBytes(), roi, dst, src, perChannel<Layout>(factors));
  } else if constexpr (colours > 1) {
    const auto own = [](int channel) {
      T pixel[4] = {};
      pixel[channel] = (T)-1;
      return perChannel<Layout>(pixel);
    };
    if constexpr (colours == 3)
      mapImage<Layout>(ShiftEach<Direction>{{count(0), count(1), count(2)}}, roi, dst, src, own(0), own(1), own(2));
    else
      mapImage<Layout>(ShiftEach<Direction>{{count(0), count(1), count(2), count(3)}}, roi, dst, src, own(0), own(1),
                       own(2), own(3));
  }
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define SHIFT(name, Direction, type, layout)                                                                        \
  VEK_EXPORT veki##name##_##type##_##layout##R(const Pixel##type* src, int32_t srcStride,                           \
                                               ConstantFor<layout, uint32_t> count, Pixel##type* dst,               \
                                               int32_t dstStride, VekImageSize roi) {                               \
    return shiftImage<Direction, layout, Pixel##type>({src, srcStride}, pointerTo<uint32_t>(count),                 \
                                                      {dst, dstStride}, roi);                                       \
  }                                                                                                                 \
  VEK_EXPORT veki##name##_##type##_##layout##IR(ConstantFor<layout, uint32_t> count, Pixel##type* srcDst,           \
                                                int32_t srcDstStride, VekImageSize roi) {                           \
    return shiftImage<Direction, layout, Pixel##type>({srcDst, srcDstStride}, pointerTo<uint32_t>(count),           \
                                                      {srcDst, srcDstStride}, roi);                                 \
  }
#define LEFT(type, layout) SHIFT(LShiftC, Left, type, layout)
#define RIGHT(type, layout) SHIFT(RShiftC, Right, type, layout)
VEK_LAYOUTS(LEFT, 8u)
VEK_LAYOUTS(LEFT, 16u)
VEK_LAYOUTS(LEFT, 32s)
VEK_LAYOUTS(RIGHT, 8u)
VEK_LAYOUTS(RIGHT, 16u)
VEK_LAYOUTS(RIGHT, 16s)
VEK_LAYOUTS(RIGHT, 32s)
