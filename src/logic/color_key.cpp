/*
 * Copies the first image, but takes the pixel of the second wherever the first matches a colour
 * key. A pixel matches only as a whole, with every channel equal. Pixels of one or four channels
 * fit an integer and need one comparison each; those of three go through a functor that gathers
 * the equality of separate channels. Both ways start from the checks in `replaceKeyed`.
 */
#include "frame/exports.h"
#include "frame/pixels.h"
#include "vek/alpha.h"

namespace vek {

namespace {

// The second image where the first equals the key.
struct Replace {
  VEK_INLINE auto operator()(auto a, auto b, auto key) const { return select(a == key, b, a); }
};

// Works on 48 elements at a time, which are 16 whole pixels in three loads. Since 16 isn't a
// multiple of 3, pixels straddle the loads: pixel 5 has elements 15, 16 and 17.
struct ReplacePixels {
  template <class T>
  VEK_INLINE auto operator()(const T* a, const T* b, const T* key) const {
    // XOR leaves 0 only where the bits agree, and a pixel counts as equal if all its channels are
    // 0. With key 1, 2, 3 the pixel 1, 2, 4 gives 0, 0, 7 and stays.
    const auto equal = zeroPixels<3>([=](int i) { return byteMask(load<16>(a + i * 16) ^ load<16>(key + i * 16)); });
    Pixels<T, 3> result;
    for (int i = 0; i < 3; ++i)
      result.part[i] = select(elementMask<T>(equal, i), load<16>(b + i * 16), load<16>(a + i * 16));
    return result;
  }
};

// Pixels of one and four channels are compared as one number each.
template <class Layout, class T>
using Whole = std::conditional_t<Layout::channels == 1, T, std::conditional_t<sizeof(T) == 1, uint32_t, uint64_t>>;

// In four channels the fourth takes part in the comparison, so a pixel with the key's colours but
// another alpha is kept.
template <class Layout, class T>
VekStatus replaceKeyed(Image<const T> src1, Image<const T> src2, Image<T> dst, VekImageSize roi, const T* key) {
  if (Check check = Check().pointers(src1.data, src2.data, dst.data, key).size(roi)
                        .strides(src1.stride, src2.stride, dst.stride)) return check;
  if constexpr (Layout::channels == 3) {
    // The whole key becomes one element of a three-channel pixel type, repeated pixel by pixel,
    // hence C1.
    const auto pixels = perChannel<C1>(reinterpret_cast<const Pixel<T, 3>*>(key));
    mapPixels(ReplacePixels(), roi, asPixels<3>(dst), asPixels<3>(src1), asPixels<3>(src2), pixels);
  } else {
    using P = Whole<Layout, T>;
    mapImage<C1>(Replace(), roi, asImageOf<P>(dst), asImageOf<P>(src1), asImageOf<P>(src2),
                 perChannel<C1>(reinterpret_cast<const P*>(key)));
  }
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

// Equality is that of bits, so that signed images go as unsigned ones.
#define COLOR_KEY(type, layout)                                                                                      \
  VEK_EXPORT vekiCompColorKey_##type##_##layout##R(                                                                  \
      const Element##type* src1, int32_t src1Stride, const Element##type* src2, int32_t src2Stride,                  \
      Element##type* dst, int32_t dstStride, VekImageSize roi, ConstantFor<layout, Element##type> colorKey) {        \
    using T = std::make_unsigned_t<Element##type>;                                                                   \
    return replaceKeyed<layout, T>({(const T*)src1, src1Stride}, {(const T*)src2, src2Stride}, {(T*)dst, dstStride}, \
                                   roi, (const T*)pointerTo<Element##type>(colorKey));                               \
  }
#define COLOR_KEY_ALL(type) COLOR_KEY(type, C1) COLOR_KEY(type, C3) COLOR_KEY(type, C4)
COLOR_KEY_ALL(8u)
COLOR_KEY_ALL(16u)
COLOR_KEY_ALL(16s)
