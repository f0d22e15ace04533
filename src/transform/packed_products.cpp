// Products of packed spectra.
#include "frame/complex.h"
#include "frame/exports.h"
#include "frame/rows.h"
#include "transform/fourier.h"
#include "transform/packed_spectrum.h"
#include "vek/spectrum.h"

namespace vek {

namespace {

// Operand order matters, as the second one is conjugated: 1+2i and 3+4i give 11+2i, and swapped
// they give 11-2i.
struct ConjugateProduct {
  VEK_INLINE auto operator()(const auto& a, const auto& b) const { return multiplyConjugate(a, b); }
};

// One pixel with a lane for each channel.
template <class Layout>
inline constexpr int pixelLanes = Layout::channels == 1 ? 1 : 4;
template <class Layout>
VEK_INLINE auto loadPixel(const float* from) {
  if constexpr (Layout::channels == 3) return loadThree(from);
  else if constexpr (writesAll<Layout>) return load<Layout::channels>(from);
  else return withoutAlpha(load<Layout::channels>(from));
}
// Three channels are stored apart because four lanes would spill into the next pixel, which in
// place may still be unread input.
template <class Layout>
VEK_INLINE void storePixel(float* to, const Lanes<float, pixelLanes<Layout>>& pixel) {
  if constexpr (Layout::channels == 3) storeThree(to, pixel);
  else storePixels<Layout>(to, pixel);
}

template <class Layout, class Op>
VEK_INLINE void multiplyPair(Op op, const float* aRe, const float* aIm, const float* bRe, const float* bIm, float* re,
                             float* im) {
  using Values = Complex<pixelLanes<Layout>>;
  // All four parts are loaded before either store, so dst may be a or b itself.
  const Values a{loadPixel<Layout>(aRe), loadPixel<Layout>(aIm)}, b{loadPixel<Layout>(bRe), loadPixel<Layout>(bIm)};
  const auto product = op(a, b);
  storePixel<Layout>(re, product.re);
  storePixel<Layout>(im, product.im);
}

// The values that a row holds side by side.
template <class Layout, class Op>
void multiplyRow(Op op, const float* a, const float* b, float* dst, int32_t pairs) {
  constexpr int c = Layout::channels;
  if constexpr (c == 1) {
    // The test keeps a negative count from the cast to size_t, where it would become huge.
    if (pairs > 0) mapRow<C1, 8>(op, dst, (size_t)pairs * 2, RowSource<float>{a}, RowSource<float>{b});
  } else {
    // Each step covers a pixel of real parts and then one of imaginary parts: with three channels,
    // floats 0 to 2 and 3 to 5, so 6 in all.
    for (; pairs > 0; --pairs, a += 2 * c, b += 2 * c, dst += 2 * c)
      multiplyPair<Layout>(op, a, a + c, b, b + c, dst, dst + c);
  }
}

// Takes the outer columns, whose complex values span two rows, apart from the pairs within each
// row. Both work on separate columns, so their order within a row doesn't matter.
template <class Layout, class Op>
VekStatus multiplyBy(Op op, Image<const float> a, Image<const float> b, Image<float> dst, VekImageSize roi) {
  if (Check check = Check().pointers(a.data, b.data, dst.data).strides(a.stride, b.stride, dst.stride).size(roi))
    return check;
  constexpr int c = Layout::channels;
  // The columns whose values stand one part below the other.
  const size_t columns[] = {0, (size_t)(roi.width - 1) * c};
  const int columnCount = endsInReal(roi.width) ? 2 : 1;
  for (int32_t y = 0; y < roi.height; ++y) {
    // With a height of 4 that ends in a real row, rows 0 and 3 are real and rows 1 and 2 form one
    // pair. The odd row handles both, so even rows have nothing left to do here. Real values need
    // no op, since conjugation leaves them as they are.
    const bool isReal = y == 0 || (y == roi.height - 1 && endsInReal(roi.height));
    for (int i = 0; i < columnCount; ++i) {
      const size_t x = columns[i];
      if (isReal)
        storePixel<Layout>(dst.row(y) + x, loadPixel<Layout>(a.row(y) + x) * loadPixel<Layout>(b.row(y) + x));
      else if (y % 2 == 1)
        multiplyPair<Layout>(op, a.row(y) + x, a.row(y + 1) + x, b.row(y) + x, b.row(y + 1) + x, dst.row(y) + x,
                             dst.row(y + 1) + x);
    }
    // Runs for real rows too, as only their outer columns are real. Starting at c skips the first
    // column.
    multiplyRow<Layout>(op, a.row(y) + c, b.row(y) + c, dst.row(y) + c, pairsOf(roi.width));
  }
  return vekStatusOk;
}

}  // namespace

template <class Layout>
VekStatus multiplySpectra(Layout, Image<const float> a, Image<const float> b, Image<float> dst, VekImageSize roi) {
  return multiplyBy<Layout>(ComplexProduct(), a, b, dst, roi);
}
template <class Layout>
VekStatus multiplyByConjugate(Layout, Image<const float> a, Image<const float> b, Image<float> dst, VekImageSize roi) {
  return multiplyBy<Layout>(ConjugateProduct(), a, b, dst, roi);
}

#define INSTANCES(type, layout)                                                                                   \
  template VekStatus multiplySpectra(layout, Image<const float>, Image<const float>, Image<float>, VekImageSize); \
  template VekStatus multiplyByConjugate(layout, Image<const float>, Image<const float>, Image<float>, VekImageSize);
// The header only declares these templates, so callers in other source files link against the
// instances made here.
VEK_LAYOUTS(INSTANCES, 32f)

}  // namespace vek

using namespace vek;

#define MUL_PACK(type, layout)                             \
  VEK_TWO_IMAGES(MulPack, type, layout, , multiplySpectra) \
  VEK_TWO_IMAGES(MulPackConj, type, layout, , multiplyByConjugate)
VEK_LAYOUTS(MUL_PACK, 32f)
