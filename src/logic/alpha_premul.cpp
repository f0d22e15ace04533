/*
 * Multiplies the colours of images by an alpha, which is a constant, the fourth channel of each
 * pixel or a fourth plane. Constants and planes go through `premultiply`, where a mask can turn
 * the fourth channel into the alpha itself; interleaved alphas have a functor of their own, which
 * finds them in the pixels it is given. Planar images are done plane by plane, with the alpha
 * plane filled or copied last. The macros at the end wrap these templates in exported functions,
 * and those that work in place pass one image as both source and destination.
 */
#include "copy/copy.h"
#include "frame/exports.h"
#include "frame/fractions.h"
#include "frame/rows.h"
#include "vek/alpha.h"

namespace vek {

namespace {

// Elements times alphas; where `opaque` has all bits set, the alphas themselves.
struct Premultiply {
  // OR with a full mask raises an element to the type's maximum, which counts as 1 in the product,
  // so that the alpha comes out unchanged: for bytes, 255 times an alpha of 100 gives 100. A mask
  // of 0 leaves the element as it was, so one expression serves colours and alpha without a
  // branch.
  template <class T, int N>
  VEK_INLINE Lanes<T, N> operator()(const Lanes<T, N>& a, const Lanes<T, N>& alpha, const Lanes<T, N>& opaque) const {
    using F = Fractions<T>;
    return F::narrow(F::product(F::widen(a | opaque), F::widen(alpha)), true);
  }
};

struct PremultiplyPixels {
  template <class T, int N>
  VEK_INLINE Lanes<T, N> operator()(const Lanes<T, N>& pixels) const {
    using F = Fractions<T>;
    // Widened once, because the wide pixels are needed twice: as the elements to multiply and as
    // the place the alphas are taken from.
    const auto wide = F::widen(pixels);
    return F::narrow(F::product(wide, factorOf<T>(alphaOf(wide))), true);
  }
};

// `alpha` is an image or a constant. With `last` at full scale, the last channel of four becomes the alpha.
template <class Layout, class T>
void premultiply(Image<const T> src, const auto& alpha, Image<T> dst, VekImageSize roi, T last = 0) {
  // With `last` at its default all four masks are 0, so repeating them every four elements does no
  // harm to layouts of one or three channels. A nonzero `last` makes sense only with four
  // channels, as the mask has to fall on every fourth element.
  const T opaque[4] = {0, 0, 0, last};
  mapImageInBlocks<Layout, Fractions<T>::lanes>(Premultiply(), roi, dst, asSource(src), asSource(alpha),
                                                perChannel<C4>(opaque));
}

// A constant alpha is a single value, so it is spread as C1 whatever the layout of the image.
template <class Layout, class T>
VekStatus premultiplyC(Image<const T> src, T alpha, Image<T> dst, VekImageSize roi) {
  if (Check check = Check().pointers(src.data, dst.data).size(roi)) return check;
  // A layout that leaves a channel out is mapped as C4 here, with the mask on. Its fourth channel
  // is therefore written, and takes the constant alpha instead of a product. Layouts that write
  // all their channels multiply each of them, a fourth one included.
  if (!writesAll<Layout>) premultiply<C4>(src, perChannel<C1>(&alpha), dst, roi, Fractions<T>::one);
  else premultiply<Layout>(src, perChannel<C1>(&alpha), dst, roi);
  return vekStatusOk;
}

// The unnamed AC4 parameter only serves overload and macro calls. The mapping itself runs as C4,
// so the fourth element of each pixel is written with what the functor returns for it.
template <class T>
VekStatus premultiplyPixels(AC4, Image<const T> src, Image<T> dst, VekImageSize roi) {
  if (Check check = Check().pointers(src.data, dst.data).size(roi)) return check;
  mapImageInBlocks<C4, Fractions<T>::lanes>(PremultiplyPixels(), roi, dst, asSource(src));
  return vekStatusOk;
}

// The planar form of a constant alpha: three planes of products, and a fourth that holds nothing
// but the alpha. The old contents of the source's fourth plane don't affect the result, though its
// pointer is checked.
template <class T>
VekStatus premultiplyPlanesC(const T* const* src, ptrdiff_t srcStride, T alpha, T* const* dst, ptrdiff_t dstStride,
                             VekImageSize roi) {
  // All four planes are checked before the first is written, so a bad fourth pointer fails the
  // call with the colours still untouched.
  if (Check check = Check().pointers(src, dst).planes(src, 4).planes(dst, 4).size(roi)) return check;
  // Each plane is an image of one channel. The status returned here is dropped, since the check
  // above has already covered the same pointers and size.
  for (int i = 0; i < 3; ++i) premultiplyC<C1, T>({src[i], srcStride}, alpha, {dst[i], dstStride}, roi);
  // The pattern is one element long and the row length is in bytes: a width of 10 in 16 bits fills
  // 20 bytes per row.
  fillRows({&alpha, sizeof(T)}, {dst[3], dstStride}, roi.width * sizeof(T), roi.height);
  return vekStatusOk;
}

// Here the alphas vary by pixel and come from the fourth source plane, which passes to the
// destination unscaled.
template <class T>
VekStatus premultiplyPlanes(const T* const* src, ptrdiff_t srcStride, T* const* dst, ptrdiff_t dstStride,
                            VekImageSize roi) {
  if (Check check = Check().pointers(src, dst).planes(src, 4).planes(dst, 4).size(roi)) return check;
  // All three passes below read this plane, so none of the first three destination planes may
  // share its memory: the passes after it would multiply by products instead of alphas.
  const Image<const T> alpha = {src[3], srcStride};
  for (int i = 0; i < 3; ++i) premultiply<C1, T>({src[i], srcStride}, alpha, {dst[i], dstStride}, roi);
  copyRows({src[3], srcStride}, {dst[3], dstStride}, roi.width * sizeof(T), roi.height);
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

// Pastes type and layout into the names: PREMUL_C(8u, C3) makes vekiAlphaPremulC_8u_C3R and its
// in-place twin ending in IR, which takes the alpha first.
#define PREMUL_C(type, layout)                                                                                        \
  VEK_EXPORT vekiAlphaPremulC_##type##_##layout##R(const Element##type* src, int32_t srcStride, Element##type alpha,  \
                                                   Element##type* dst, int32_t dstStride, VekImageSize roi) {         \
    return premultiplyC<layout, Element##type>({src, srcStride}, alpha, {dst, dstStride}, roi);                       \
  }                                                                                                                   \
  VEK_EXPORT vekiAlphaPremulC_##type##_##layout##IR(Element##type alpha, Element##type* srcDst, int32_t srcDstStride, \
                                                    VekImageSize roi) {                                               \
    return premultiplyC<layout, Element##type>({srcDst, srcDstStride}, alpha, {srcDst, srcDstStride}, roi);           \
  }
#define PREMUL(type)                                                                                                   \
  VEK_LAYOUTS(PREMUL_C, type)                                                                                          \
  VEK_ONE_IMAGE(AlphaPremul, type, AC4, , premultiplyPixels)                                                           \
  VEK_EXPORT vekiAlphaPremulC_##type##_AP4R(const Element##type* const src[4], int32_t srcStride, Element##type alpha, \
                                            Element##type* const dst[4], int32_t dstStride, VekImageSize roi) {        \
    return premultiplyPlanesC<Element##type>(src, srcStride, alpha, dst, dstStride, roi);                              \
  }                                                                                                                    \
  VEK_EXPORT vekiAlphaPremulC_##type##_AP4IR(Element##type alpha, Element##type* const srcDst[4],                      \
                                             int32_t srcDstStride, VekImageSize roi) {                                 \
    return premultiplyPlanesC<Element##type>(srcDst, srcDstStride, alpha, srcDst, srcDstStride, roi);                  \
  }                                                                                                                    \
  VEK_EXPORT vekiAlphaPremul_##type##_AP4R(const Element##type* const src[4], int32_t srcStride,                       \
                                           Element##type* const dst[4], int32_t dstStride, VekImageSize roi) {         \
    return premultiplyPlanes<Element##type>(src, srcStride, dst, dstStride, roi);                                      \
  }                                                                                                                    \
  VEK_EXPORT vekiAlphaPremul_##type##_AP4IR(Element##type* const srcDst[4], int32_t srcDstStride, VekImageSize roi) {  \
    return premultiplyPlanes<Element##type>(srcDst, srcDstStride, srcDst, srcDstStride, roi);                          \
  }
PREMUL(8u)
PREMUL(16u)
