/*
 * Shifts the elements of an image left or right, by one count per colour. `shiftImage` picks the
 * cheapest of three ways: one shift with a mask if all counts agree, a multiplication for bytes
 * with differing counts, and one masked shift per colour for wider elements. `Left` and `Right`
 * supply the direction, both for single values, from which masks and factors are made, and for
 * whole registers.
 */
#include <algorithm>

#include "frame/exports.h"
#include "frame/rows.h"
#include "vek/logic.h"

namespace vek {

namespace {

struct Left {
  // C++ doesn't define a shift by the full width or more, so such counts give 0 directly.
  // Otherwise the cast drops what leaves the type: the byte 0xFF by 4 is 0xFF0, then 0xF0.
  template <class T>
  static T shift(T x, uint32_t count) { return count < 8 * sizeof(T) ? (T)(x << count) : T(0); }
  VEK_INLINE static auto shift(const auto& x, const ShiftCount& count) { return x << count; }
};
struct Right {
  // Limiting the count to 31 keeps the shift defined and still moves out every bit that matters:
  // unsigned bytes and 16-bit values end at 0, negative numbers at -1.
  template <class T>
  static T shift(T x, uint32_t count) { return (T)(x >> std::min<uint32_t>(count, 31)); }
  VEK_INLINE static auto shift(const auto& x, const ShiftCount& count) { return x >> count; }
};

// Every lane by the same count; `kept` are the bits that may come out of that. Bytes are shifted in pairs, so that bits
// come over from the neighbour.
template <class Direction>
struct Shift {
  ShiftCount count;
  template <class T, int N>
  VEK_INLINE auto operator()(const Lanes<T, N>& x, const Lanes<T, N>& kept) const {
    if constexpr (sizeof(T) == 1) {
      // For example, the bytes 0x12 and 0x34 form 0x3412, which shifted left by 4 is 0x4120. The
      // bytes are now 0x20 and 0x41, and the mask 0xF0 removes the neighbour's 1 to leave 0x20 and
      // 0x40.
      const Lanes<uint16_t, N / 2> pairs = {(Vector<uint16_t>)x.v};
      return Lanes<T, N>{(Vector<T>)Direction::shift(pairs, count).v} & kept;
    } else {
      return Direction::shift(x, count) & kept;
    }
  }
};

// All lanes by each channel's count in turn; `own` has all bits set in the lanes of that channel.
template <class Direction, int colours>
struct ShiftEach {
  ShiftCount counts[colours];
  VEK_INLINE auto operator()(auto x, const auto&... own) const {
    const ShiftCount* count = counts;
    // Zero in the type of `x`. The fold below runs from left to right, so the counts advance in
    // step with the masks, and lanes that no mask covers stay 0.
    auto result = x ^ x;
    ((result |= Direction::shift(x, *count++) & own), ...);
    return result;
  }
};

// Bytes have room for a product instead, which shifts either way.
struct ScaleBytes {
  // The factor is 256 shifted by the count, and the upper byte of the 16-bit product is the
  // result. 200 right by 3 is 200 * 32 = 6400, whose upper byte is 25; left by 3 it is 200 * 2048,
  // which wraps to 16384 and gives 64. No result exceeds 255, so narrowing from signed numbers
  // loses nothing.
  VEK_INLINE auto operator()(auto x, auto factor) const {
    return narrow<uint8_t>(bitsAs<int16_t>((widen(x) * factor) >> 8));
  }
};

template <class Direction, class Layout, class T>
VekStatus shiftImage(Image<const T> src, const uint32_t* counts, Image<T> dst, VekImageSize roi) {
  if (Check check = Check().pointers(src.data, counts, dst.data).strides(src.stride, dst.stride).size(roi))
    return check;
  constexpr int colours = Layout::colours;
  const auto count = [=](int c) { return ShiftCount((int)counts[c]); };
  // With a single colour this is true at once, which is why the other branches need compiling only
  // for several.
  if (std::all_of(counts, counts + colours, [=](uint32_t other) { return other == counts[0]; })) {
    // Shifting all ones shows which bits can be set afterwards: bytes right by 3 keep 0x1F. For
    // negative numbers the sign fills in, so a signed right shift keeps all bits.
    const T kept = Direction::shift((T)-1, counts[0]);
    mapImage<Layout>(Shift<Direction>{count(0)}, roi, dst, src, perChannel<C1>(&kept));
  } else if constexpr (colours > 1 && sizeof(T) == 1) {
    uint16_t factors[colours];
    // Counts from 9 to the right, or 8 to the left, make the factor 0 in 16 bits, and the bytes
    // with it.
    for (int c = 0; c < colours; ++c) factors[c] = Direction::shift((uint16_t)256, counts[c]);
    mapImage<Layout>(ScaleBytes(), roi, dst, src, perChannel<Layout>(factors));
  } else if constexpr (colours > 1) {
    // For channel 1 of three the pattern is 0, all ones, 0.
    const auto own = [](int channel) {
      T pixel[4] = {};
      pixel[channel] = (T)-1;
      return perChannel<Layout>(pixel);
    };
    // The index pack expands twice, into the counts and into the masks, so both have the same
    // order and length.
    const auto map = [&]<int... c>(std::integer_sequence<int, c...>) {
      mapImage<Layout>(ShiftEach<Direction, colours>{{count(c)...}}, roi, dst, src, own(c)...);
    };
    map(std::make_integer_sequence<int, colours>());
  }
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

#define SHIFT(name, Direction, type, layout)                                                                \
  VEK_EXPORT veki##name##_##type##_##layout##R(const Element##type* src, int32_t srcStride,                 \
                                               ConstantFor<layout, uint32_t> count, Element##type* dst,     \
                                               int32_t dstStride, VekImageSize roi) {                       \
    return shiftImage<Direction, layout, Element##type>({src, srcStride}, pointerTo<uint32_t>(count),       \
                                                        {dst, dstStride}, roi);                             \
  }                                                                                                         \
  VEK_EXPORT veki##name##_##type##_##layout##IR(ConstantFor<layout, uint32_t> count, Element##type* srcDst, \
                                                int32_t srcDstStride, VekImageSize roi) {                   \
    return shiftImage<Direction, layout, Element##type>({srcDst, srcDstStride}, pointerTo<uint32_t>(count), \
                                                        {srcDst, srcDstStride}, roi);                       \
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
