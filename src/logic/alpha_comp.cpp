/*
 * Combines two images by one of twelve operators: six for straight colours, and the same six for
 * premultiplied ones. The exported functions lead to a check of the arguments and then to
 * mapComposition, which turns the operator into a template argument by way of a table and runs the
 * chosen kernel over the rows. A kernel widens its registers, lets compose apply the formula and
 * narrows the result; sums that need no alphas skip this. The check has to come first, since the
 * operator is the index into the table.
 */
#include "frame/exports.h"
#include "frame/fractions.h"
#include "frame/rows.h"
#include "vek/alpha.h"

namespace vek {

namespace {

// Colours a and b with alphas p and q, by a VekCompositeOp. Straight colours are multiplied by aFactor and bFactor
// first.
template <int op, class F, class W>
VEK_INLINE W compose(const W& a, const W& p, const W& aFactor, const W& b, const W& q, const W& bFactor) {
  // The premultiplied operators follow six places after their straight counterparts, so op % 6
  // finds the formula and this flag tells whether colours still have to be multiplied by their
  // alphas.
  constexpr bool straight = op <= vekCompositePlus;
  // As lambdas, these products are worked out only in the cases that ask for them. In and out
  // never ask for b, so their callers may pass any readable colours there.
  const auto fromA = [&] { if constexpr (straight) return F::product(a, aFactor); else return a; };
  const auto fromB = [&] { if constexpr (straight) return F::product(b, bFactor); else return b; };
  const auto aInB = [&] { if constexpr (straight) return F::product(a, aFactor, q); else return F::product(a, q); };
  switch (op % 6) {
    // Straight a = 0.8 with p = 0.5 over b = 0.4 with q = 1 gives 0.8 * 0.5 + 0.4 * 1 * (1 - 0.5)
    // = 0.6. Premultiplied, a is already 0.4 and the result is the same.
    case vekCompositeOver: return F::sum(fromA(), F::faded(fromB(), p));
    case vekCompositeIn: return aInB();
    case vekCompositeOut: return F::faded(fromA(), q);
    case vekCompositeAtop: return F::sum(aInB(), F::faded(fromB(), p));
    case vekCompositeXor: return F::sum(F::faded(fromA(), q), F::faded(fromB(), p));
    default: return F::sum(fromA(), fromB());
  }
}

// Which results of signed integers are limited to their range: of alphas those of plus, of colours all sums. Straight
// ones of 32 bits leave it only where alphas are below 0, and wrap there.
constexpr bool saturatesAlpha(int op) { return op % 6 == vekCompositePlus; }
template <class T>
constexpr bool saturatesColour(int op) {
  const bool isSum = op % 6 != vekCompositeIn && op % 6 != vekCompositeOut;
  // So over is limited for straight colours of 16 bits but not of 32, and for premultiplied
  // colours of both: these may be larger than their alpha, and then even over can leave the range.
  return isSum && (op >= vekCompositePlus || sizeof(T) == 2);
}

// compose(F) with the fractions that suit the alphas.
template <class T>
VEK_INLINE auto inFractions(bool isAlphaBelowZero, auto compose) {
  // Only int32_t has this choice; for other types the flag is ignored, as the top bit of a
  // uint32_t is no sign. Callers combine the alphas of both images with OR, so one test of the
  // signs covers both, and a single negative alpha takes the whole register the other way.
  if constexpr (std::is_same_v<T, int32_t>)
    if (isAlphaBelowZero) [[unlikely]] return compose(FractionsBelowZero());
  return compose(Fractions<T>());
}

// What plus makes of alphas and of premultiplied colours, whatever their alphas.
template <class T, int N>
VEK_INLINE Lanes<T, N> limitedSum(const Lanes<T, N>& a, const Lanes<T, N>& b) {
  // In 8 bits, 200 + 100 ends at 255 without a detour through wider lanes.
  if constexpr (sizeof(T) < 4) return addSaturated(a, b);
  else return Fractions<T>::sum(a, b);
}

// Colours with alphas from elsewhere.
template <int op>
struct ComposeColours {
  template <class T, int N>
  VEK_INLINE Lanes<T, N> operator()(const Lanes<T, N>& a, const Lanes<T, N>& p, const Lanes<T, N>& b,
                                    const Lanes<T, N>& q) const {
    // No alpha is needed here and nothing is widened, which is why mapComposition can give this
    // operator whole registers.
    if constexpr (op == vekCompositePlusPremultiplied) return limitedSum(a, b);
    else return inFractions<T>(laneBits(p | q) != 0, [&]<class F>(F) __attribute__((always_inline)) {
      const auto wideP = F::widen(p), wideQ = F::widen(q);
      return F::narrow(compose<op, F>(F::widen(a), wideP, wideP, F::widen(b), wideQ, wideQ), saturatesColour<T>(op));
    });
  }
};

// Alphas alone: they are composed as premultiplied colours are.
template <int op>
struct ComposeAlphas {
  template <class T, int N>
  VEK_INLINE Lanes<T, N> operator()(const Lanes<T, N>& p, const Lanes<T, N>& q) const {
    // Atop gives p * q + q * (1 - p), which is q whatever p is. Returning it directly also avoids
    // rounding.
    if constexpr (op % 6 == vekCompositeAtop) return q;
    else if constexpr (op % 6 == vekCompositePlus) return limitedSum(p, q);
    else return inFractions<T>(laneBits(p | q) != 0, [&]<class F>(F) __attribute__((always_inline)) {
      const auto wideP = F::widen(p), wideQ = F::widen(q);
      // The premultiplied formula is chosen because the alpha takes the place of the colour: a
      // straight one would multiply p by itself. Over with p = q = 0.5 gives 0.5 + 0.5 * 0.5 =
      // 0.75.
      return F::narrow(compose<op % 6 + 6, F>(wideP, wideP, wideP, wideQ, wideQ, wideQ), saturatesAlpha(op));
    });
  }
};

// Colours and alphas of pixels of four channels.
template <int op>
struct ComposePixels {
  template <class T, int N>
  VEK_INLINE Lanes<T, N> operator()(const Lanes<T, N>& a, const Lanes<T, N>& b) const {
    if constexpr (op == vekCompositePlusPremultiplied) return limitedSum(a, b);
    else return inFractions<T>((laneBits(a | b) & 8) != 0, [&]<class F>(F) __attribute__((always_inline)) {
      const auto wideA = F::widen(a), wideB = F::widen(b), p = alphaOf(wideA), q = alphaOf(wideB);
      // The alpha lane goes through the same formula as the colours. Its factor therefore comes
      // from factorOf and is not simply p, or straight operators would square the alpha.
      const auto wide = compose<op, F>(wideA, p, factorOf<T>(p), wideB, q, factorOf<T>(q));
      const auto result = F::narrow(wide, saturatesColour<T>(op));
      if constexpr (op % 6 == vekCompositeAtop) {
        // Atop keeps the second image's alpha. Bytes get it while still wide; other types take it
        // from b itself, so that no conversion touches it.
        if constexpr (sizeof(T) == 1) return F::narrow(withAlpha(wide, wideB), true);
        else return withAlpha(result, b);
      } else if constexpr (std::is_integral_v<T> && std::is_signed_v<T> &&
                           saturatesColour<T>(op) != saturatesAlpha(op)) {
        // Colours and alpha follow different rules here, so the wide result is narrowed twice and
        // the alpha lane taken from the second. Straight over needs this for 16s, where only
        // colours are limited, but not for 32s, where neither is.
        return withAlpha(result, F::narrow(wide, saturatesAlpha(op)));
      } else {
        return result;
      }
    });
  }
};

// Colours with constant alphas, but for pixels of a that equal the key: these are the second image's.
template <int op>
struct ComposeKeyed {
  template <int N>
  VEK_INLINE Lanes<uint8_t, N> operator()(const Lanes<uint8_t, N>& a, const Lanes<uint8_t, N>& p,
                                          const Lanes<uint8_t, N>& b, const Lanes<uint8_t, N>& q,
                                          const Lanes<uint8_t, N>& key) const {
    // Four bytes are compared as one number, so the fourth channel counts too: a pixel that
    // differs from the key only there is composed as usual.
    const auto samePixel = [](auto x, auto y) { return _mm_cmpeq_epi32((__m128i)x, (__m128i)y); };
    // The composition is worked out for all pixels and then replaced where the key matched. Those
    // pixels get b as it is, not multiplied by its alpha.
    return select(eachRegister<int8_t>(samePixel, a, key), b, ComposeColours<op>()(a, p, b, q));
  }
};

// dst = Composition<op>(sources...).
template <class Layout, template <int> class Composition, int operators = 12, class T>
void mapComposition(VekCompositeOp op, VekImageSize roi, Image<T> dst, const auto&... source) {
  const auto map = [&]<int... candidate, class... S>(std::integer_sequence<int, candidate...>, const S&... source) {
    // Sums alone have room for whole registers.
    constexpr int whole = lanesFor<T>, usual = Fractions<T>::lanes;
    using Work = RowWork<whole, T, RowOf<S>...>;
    // One function for each operator, instantiated at compile time, so no pixel pays for the
    // choice. op must be below `operators`: callers with a table of six pass op % 6 or admit
    // straight operators only.
    static constexpr decltype(Work::onLongRow) works[] = {
        mapLongRow<RowLayout<Layout>, candidate == vekCompositePlusPremultiplied ? whole : usual,
                   Composition<candidate>, T, RowOf<S>...>...};
    char noState;
    const Work work = {works[op], &noState, writesAll<Layout>};
    // Rows are counted in elements, not pixels: 10 pixels of four channels are 40.
    work.onImage((size_t)roi.width * Layout::channels, roi.height, dst, source...);
  };
  map(std::make_integer_sequence<int, operators>(), asSource(source)...);
}

template <class T>
using Planes = T* const*;
template <class T>
Image<T> planeOf(Planes<T> planes, int i, ptrdiff_t stride) { return {planes[i], stride}; }

// The operators are consecutive, so two comparisons are enough to keep the index within the table
// of twelve.
bool isOperator(VekCompositeOp op) { return op >= vekCompositeOver && op <= vekCompositePlusPremultiplied; }

Check checkImages(const void* src1, const void* src2, const void* dst, VekImageSize roi, VekCompositeOp op) {
  return Check().pointers(src1, src2, dst).size(roi).require(isOperator(op), vekStatusBadAlphaMode);
}

// In and out take nothing from the second image's colours, which need not be there.
bool needsSecond(VekCompositeOp op) { return op % 6 != vekCompositeIn && op % 6 != vekCompositeOut; }

template <class T>
VekStatus composeImages(AC4, Image<const T> src1, Image<const T> src2, Image<T> dst, VekImageSize roi,
                        VekCompositeOp op) {
  if (Check check = checkImages(src1.data, src2.data, dst.data, roi, op)) return check;
  // The layout is C4 although the fourth channel is an alpha, because the alpha is a result too
  // and has to be written.
  mapComposition<C4, ComposePixels>(op, roi, dst, src1, src2);
  return vekStatusOk;
}

struct AC1 {};  // nothing but alphas

template <class T>
VekStatus composeImages(AC1, Image<const T> src1, Image<const T> src2, Image<T> dst, VekImageSize roi,
                        VekCompositeOp op) {
  if (Check check = checkImages(src1.data, src2.data, dst.data, roi, op)) return check;
  // Alphas are composed alike for straight and premultiplied colours, so six instances serve all
  // twelve operators. Atop returns its second argument, so src2 is passed twice and src1 is not
  // read.
  mapComposition<C1, ComposeAlphas, 6>(op % 6, roi, dst, op % 6 == vekCompositeAtop ? src2 : src1, src2);
  return vekStatusOk;
}

template <class T>
VekStatus composePlanes(Planes<const T> src1, ptrdiff_t src1Stride, Planes<const T> src2, ptrdiff_t src2Stride,
                        Planes<T> dst, ptrdiff_t dstStride, VekImageSize roi, VekCompositeOp op) {
  if (Check check = Check().pointers(src1, src2, dst).planes(src1, 4).planes(src2, 4).planes(dst, 4).size(roi)
                        .require(isOperator(op), vekStatusBadAlphaMode)) return check;
  const auto p = planeOf(src1, 3, src1Stride), q = planeOf(src2, 3, src2Stride);
  for (int i = 0; i < 3; ++i) {
    // For in and out, a also takes the place of b, whose value does not enter their formulas.
    const auto a = planeOf(src1, i, src1Stride), b = needsSecond(op) ? planeOf(src2, i, src2Stride) : a;
    mapComposition<C1, ComposeColours>(op, roi, planeOf(dst, i, dstStride), a, p, b, q);
  }
  // Last, since it may be one of the alphas above.
  mapComposition<C1, ComposeAlphas, 6>(op % 6, roi, planeOf(dst, 3, dstStride), p, q);
  return vekStatusOk;
}

template <class Layout, class T>
VekStatus composeWithConstants(Image<const T> src1, T alpha1, Image<const T> src2, T alpha2, Image<T> dst,
                               VekImageSize roi, VekCompositeOp op) {
  if (Check check = checkImages(src1.data, src2.data, dst.data, roi, op)) return check;
  // The constants are passed by the addresses of the parameters, which live until the work is
  // done. One value serves all channels of the layout: each is treated as a colour, and no alpha
  // is composed.
  mapComposition<Layout, ComposeColours>(op, roi, dst, src1, perChannel<C1>(&alpha1), needsSecond(op) ? src2 : src1,
                                         perChannel<C1>(&alpha2));
  return vekStatusOk;
}

template <class T>
VekStatus composePlanesWithConstants(Planes<const T> src1, ptrdiff_t src1Stride, T alpha1, Planes<const T> src2,
                                     ptrdiff_t src2Stride, T alpha2, Planes<T> dst, ptrdiff_t dstStride,
                                     VekImageSize roi, VekCompositeOp op) {
  // All four planes are checked, but only the three of colours are worked on: with constant alphas
  // the fourth of dst is left as it was.
  if (Check check = Check().pointers(src1, src2, dst).planes(src1, 4).planes(src2, 4).planes(dst, 4)) return check;
  VekStatus status = vekStatusOk;
  // Size and operator are checked within the call for each plane. They are the same for all three,
  // so a bad one ends the loop at the first plane, before anything is written.
  for (int i = 0; i < 3 && status == vekStatusOk; ++i)
    status = composeWithConstants<C1, T>(planeOf(src1, i, src1Stride), alpha1, planeOf(src2, i, src2Stride), alpha2,
                                         planeOf(dst, i, dstStride), roi, op);
  return status;
}

}  // namespace

}  // namespace vek

using namespace vek;

// An array parameter is just a pointer in C++, so the 4 binds no caller; composePlanes looks at
// the four entries itself.
#define COMPOSE_PLANES(type)                                                                                          \
  VEK_EXPORT vekiAlphaComp_##type##_AP4R(const Element##type* const src1[4], int32_t src1Stride,                      \
                                         const Element##type* const src2[4], int32_t src2Stride,                      \
                                         Element##type* const dst[4], int32_t dstStride, VekImageSize roi,            \
                                         VekCompositeOp op) {                                                         \
    return composePlanes<Element##type>(src1, src1Stride, src2, src2Stride, dst, dstStride, roi, op);                 \
  }
#define COMPOSE_C(type, layout)                                                                                \
  VEK_EXPORT vekiAlphaCompC_##type##_##layout##R(                                                              \
      const Element##type* src1, int32_t src1Stride, Element##type alpha1, const Element##type* src2,          \
      int32_t src2Stride, Element##type alpha2, Element##type* dst, int32_t dstStride, VekImageSize roi,       \
      VekCompositeOp op) {                                                                                     \
    return composeWithConstants<layout, Element##type>({src1, src1Stride}, alpha1, {src2, src2Stride}, alpha2, \
                                                       {dst, dstStride}, roi, op);                             \
  }
#define COMPOSE_PLANES_C(type)                                                                                   \
  VEK_EXPORT vekiAlphaCompC_##type##_AP4R(const Element##type* const src1[4], int32_t src1Stride,                \
                                          Element##type alpha1, const Element##type* const src2[4],              \
                                          int32_t src2Stride, Element##type alpha2, Element##type* const dst[4], \
                                          int32_t dstStride, VekImageSize roi, VekCompositeOp op) {              \
    return composePlanesWithConstants<Element##type>(src1, src1Stride, alpha1, src2, src2Stride, alpha2, dst,    \
                                                     dstStride, roi, op);                                        \
  }

// The layout name also becomes the tag that selects the overload of composeImages: AC4 for whole
// pixels, AC1 for alphas alone.
#define COMPOSE_ALL(type)                                                       \
  VEK_TWO_IMAGES_R(AlphaComp, type, AC4, , composeImages, (VekCompositeOp, op)) \
  VEK_TWO_IMAGES_R(AlphaComp, type, AC1, , composeImages, (VekCompositeOp, op)) \
  COMPOSE_C(type, C1)
// Signed and 32-bit types get only these forms; planes and colour layouts follow for 8u and 16u.
COMPOSE_ALL(8u)
COMPOSE_ALL(16u)
COMPOSE_ALL(16s)
COMPOSE_ALL(32u)
COMPOSE_ALL(32s)
COMPOSE_ALL(32f)

#define COMPOSE_MORE(type)               \
  COMPOSE_PLANES(type)                   \
  VEK_COLOUR_LAYOUTS(COMPOSE_C, type)    \
  COMPOSE_PLANES_C(type)
COMPOSE_MORE(8u)
COMPOSE_MORE(16u)

VEK_EXPORT vekiAlphaCompColorKey_8u_AC4R(const uint8_t* src1, int32_t src1Stride, uint8_t alpha1, const uint8_t* src2,
                                         int32_t src2Stride, uint8_t alpha2, uint8_t* dst, int32_t dstStride,
                                         VekImageSize roi, const uint8_t* colorKey, VekCompositeOp op) {
  // Premultiplied operators are refused here: the table below has six entries, and a higher op
  // would read past its end.
  if (Check check = Check().pointers(src1, src2, dst, colorKey).size(roi)
                        .require(op >= vekCompositeOver && op <= vekCompositePlus, vekStatusBadAlphaMode)) return check;
  // The second image is passed for in and out as well, unlike elsewhere, because pixels that match
  // the key are taken from it under every operator.
  mapComposition<AC4, ComposeKeyed, 6>(op, roi, Image<uint8_t>{dst, dstStride}, Image<const uint8_t>{src1, src1Stride},
                                       perChannel<C1>(&alpha1), Image<const uint8_t>{src2, src2Stride},
                                       perChannel<C1>(&alpha2), perChannel<C4>(colorKey));
  return vekStatusOk;
}
