/*
 * Reorders the channels of three- and four-channel pixels, between images or in place. Each export
 * first checks its arguments, then calls reorder, which turns the caller's channelOrder into a
 * table of origins and lets PixelShuffle move the bytes. The table is complete before the first
 * pixel is written, so a bad entry leaves the destination as it was.
 */
#include "copy/shuffle.h"
#include "frame/exports.h"
#include "vek/channels.h"

namespace vek {

namespace {

// The forms differ in their checks' order. The entries of channelOrder are looked into last.
Check checkStridesFirst(Image<const void> src, Image<void> dst, VekImageSize roi, const int32_t* channelOrder) {
  const bool walks = src.stride != 0 && dst.stride != 0;
  return Check().pointers(src.data, dst.data).require(walks, vekStatusInvalidStep).size(roi).pointers(channelOrder);
}
Check checkSizeFirst(Image<const void> src, Image<void> dst, VekImageSize roi, const int32_t* channelOrder) {
  const bool walks = src.stride != 0 && dst.stride != 0;
  return Check().pointers(src.data, dst.data, channelOrder).size(roi).require(walks, vekStatusInvalidStep);
}

template <class Src, class Dst>
VekStatus reorder(Image<const void> src, Image<void> dst, VekImageSize roi, const int32_t* channelOrder,
                  size_t elementSize, const void* fill = nullptr) {
  constexpr bool adds = Dst::channels > Src::channels;  // then there are entries that name no source channel
  // Channels from Dst::colours on have no entry in channelOrder; they stay at oldValue and so keep
  // what the destination holds.
  int32_t origin[] = {oldValue, oldValue, oldValue, oldValue};
  for (int c = 0; c < Dst::colours; ++c) {
    const int32_t from = channelOrder[c];
    if (from < 0 || (from >= Src::colours && !adds)) return vekStatusChannelIndexTooLarge;
    // From C3 to C4, the order {2, 1, 0, 3} gives {2, 1, 0, fillValue}, while a last entry of 4 or
    // more leaves the fourth channel alone. Where no channel is added, the check above lets only
    // the first case through.
    origin[c] = from < Src::colours ? from : from == Src::colours ? fillValue : oldValue;
  }
  // `fill` may be null where no channel is added, as fillValue is then never in the table.
  PixelShuffle(elementSize, Src::channels, Dst::channels, origin, fill).apply(src, dst, roi);
  return vekStatusOk;
}

template <class Dst, class Src, class T>
VekStatus swapChannels(Src, Image<const T> src, Image<T> dst, VekImageSize roi, const int32_t* channelOrder,
                       T fill = {}) {
  constexpr auto check = std::is_same_v<Src, Dst> ? checkStridesFirst : checkSizeFirst;
  if (Check failed = check(src, dst, roi, channelOrder)) return failed;
  return reorder<Src, Dst>(src, dst, roi, channelOrder, sizeof(T), &fill);
}

}  // namespace

}  // namespace vek

using namespace vek;

#define SWAP(type, layout, Src, Dst, ...)                                                                         \
  VEK_IMAGE_TO_IMAGE(vekiSwapChannels_##type##_##layout##R, Element##type, Element##type, Src, swapChannels<Dst>, \
                     (const int32_t*, channelOrder) __VA_OPT__(,) __VA_ARGS__)
#define SWAP_ALL(type)      \
  SWAP(type, AC4, AC4, AC4) \
  SWAP(type, C4, C4, C4)    \
  SWAP(type, C4C3, C4, C3)  \
  SWAP(type, C3C4, C3, C4, (Element##type, fill))
SWAP_ALL(8u)
SWAP_ALL(16u)
SWAP_ALL(16s)
SWAP_ALL(32s)
SWAP_ALL(32f)
SWAP(16u, C3, C3, C3)
SWAP(16s, C3, C3, C3)
SWAP(32s, C3, C3, C3)
SWAP(32f, C3, C3, C3)

// In place wherever the pointers are equal: the destination's stride then holds for both.
VEK_EXPORT vekiSwapChannels_8u_C3R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
                                   VekImageSize roi, const int32_t* channelOrder) {
  if (Check failed = checkSizeFirst({src, srcStride}, {dst, dstStride}, roi, channelOrder)) return failed;
  // With srcStride 300 and dstStride 320, equal pointers make both images step by 320; srcStride
  // still had to pass the check for zero.
  return reorder<C3, C3>({src, src == dst ? dstStride : srcStride}, {dst, dstStride}, roi, channelOrder, 1);
}

VEK_EXPORT vekiSwapChannels_8u_C3IR(uint8_t* image, int32_t stride, VekImageSize roi, const int32_t* channelOrder) {
  if (Check failed = checkStridesFirst({image, stride}, {image, stride}, roi, channelOrder)) return failed;
  return reorder<C3, C3>({image, stride}, {image, stride}, roi, channelOrder, 1);
}

VEK_EXPORT vekiSwapChannels_8u_C4IR(uint8_t* image, int32_t stride, VekImageSize roi, const int32_t* channelOrder) {
  // Here channelOrder is tested for null ahead of stride and size, unlike in the three-channel
  // form.
  if (Check failed = Check().pointers(image, channelOrder).require(stride != 0, vekStatusInvalidStep).size(roi))
    return failed;
  return reorder<C4, C4>({image, stride}, {image, stride}, roi, channelOrder, 1);
}
