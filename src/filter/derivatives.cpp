// Derivatives with borders: Sobel, Scharr, Prewitt, Roberts.
#include "filter/derivatives.h"

#include "frame/exports.h"
#include "frame/spec.h"
#include "vek/edges.h"

namespace vek {

namespace {

template <class Across>
struct IgnoringCentre {
  VEK_INLINE auto operator()(const auto& a, const auto& b, const auto& c, const auto&) const {
    return Across()(a, b, c);
  }
  VEK_INLINE auto operator()(const auto& a, const auto& b, const auto& c, const auto& d, const auto& e,
                             const auto&) const {
    return Across()(a, b, c, d, e);
  }
};

// A derivative is what is done down the columns of its window, and what along the row with these.
template <class Down, class Across>
struct Separable {
  template <int taps, class T, class D>
  static void run(Image<const T> src, Image<D> dst, VekImageSize roi, const Border& border, void* workBuffer) {
    filterByColumns<C1, taps, Down, IgnoringCentre<Across>>(src, dst, roi, border, workBuffer);
  }
};

struct Subtract {
  VEK_INLINE auto operator()(const auto& a, const auto& b) const { return a - b; }
};

// Each pixel minus its neighbour in the row above, `side` pixels to the right.
template <int side>
struct Roberts {
  template <int, class T, class D>
  static void run(Image<const T> src, Image<D> dst, VekImageSize roi, const Border& border, void* workBuffer) {
    BorderedRows<T> rows(src, roi, 1, {side < 0, 1, side > 0, 0}, border, workBuffer);
    for (int32_t y = 0; y < roi.height; ++y) {
      const T *const above = rows[y - 1], *const row = rows[y];
      mapRow<C1, windowLanes<T>>(OnSums<LimitedTo<Subtract, D>>(), dst.row(y), roi.width, RowSource<T>{row},
                                 RowSource<T>{above + side});
    }
  }
};

using SobelVert = Separable<Smooth, Fall>;
using SobelHoriz = Separable<Rise, Smooth>;
using SobelVertSecond = Separable<Smooth, Bend>;
using SobelHorizSecond = Separable<Bend, Smooth>;
using SobelNegVert = Separable<Smooth, Rise>;
using ScharrVert = Separable<SmoothScharr, Rise>;
using ScharrHoriz = Separable<Rise, SmoothScharr>;
using PrewittVert = Separable<Sum, Fall>;
using PrewittHoriz = Separable<Rise, Sum>;
using RobertsDown = Roberts<-1>;
using RobertsUp = Roberts<1>;

template <class T, class D>
VekStatus check(Image<const T> src, Image<D> dst, VekImageSize roi, bool isMaskValid, VekBorderMode mode,
                const void* workBuffer) {
  const bool isBorderValid =
      isUsualBorder(mode) || isOneOf(Border(mode).kind(), vekBorderMirrorSkipEdge, vekBorderMirrorWithEdge);
  return Check()
      .pointers(src.data, dst.data, workBuffer)
      .size(roi)
      .require(src.stride % (int)sizeof(T) == 0 && dst.stride % (int)sizeof(D) == 0, vekStatusMisalignedStep)
      .require(isMaskValid, vekStatusInvalidMask)
      .require(isBorderValid && (uint32_t)mode <= 0xFF, vekStatusInvalidArgument);
}

template <class Derivative, class T, class D>
VekStatus differentiate(C1, Image<const T> src, Image<D> dst, VekImageSize roi, VekFixedMask mask, VekBorderMode mode,
                        const T* value, void* workBuffer) {
  if (Check failed = check(src, dst, roi, mask == vekMask3x3, mode, workBuffer)) return failed;
  Derivative::template run<3>(src, dst, roi, borderOf<C1>(mode, value), alignUp<void>(workBuffer, 32));
  return vekStatusOk;
}

template <class Derivative, class T, class D>
VekStatus differentiateSobel(C1 layout, Image<const T> src, Image<D> dst, VekImageSize roi, VekFixedMask mask,
                             VekBorderMode mode, const T* value, void* workBuffer) {
  if (mask != vekMask5x5) return differentiate<Derivative>(layout, src, dst, roi, mask, mode, value, workBuffer);
  if (Check failed = check(src, dst, roi, true, mode, workBuffer)) return failed;
  Derivative::template run<5>(src, dst, roi, borderOf<C1>(mode, value), alignUp<void>(workBuffer, 32));
  return vekStatusOk;
}

// --- Work buffer ------------------------------------------------------------------------------------------------

VekStatus sizeWorkBuffer(VekImageSize roi, VekFixedMask mask, VekElementType srcType, VekElementType dstType,
                         int32_t channelCount, int32_t* bufferSize) {
  const bool from8u = srcType == vekElement8u && dstType == vekElement16s;
  const bool from16s = srcType == vekElement16s && dstType == vekElement16s;
  const bool from32f = srcType == vekElement32f && dstType == vekElement32f;
  if (Check check = Check()
                        .pointers(bufferSize)
                        .size(roi)
                        .require(mask == vekMask3x3 || mask == vekMask5x5, vekStatusInvalidMask)
                        .require(from8u || from16s || from32f, vekStatusUnsupportedDataType)
                        .require(channelCount == 1, vekStatusUnsupportedChannelCount))
    return check;
  const int reach = mask == vekMask3x3 ? 1 : 2, rows = mask == vekMask3x3 ? 3 : 7;
  const int64_t longRows = rows * (std::max<int64_t>(roi.width, roi.height) + 2 * reach);
  int64_t size = longRows;
  if (!from8u) {
    const int elementSize = from16s ? 2 : 4;
    size = padded(longRows * elementSize, 32) + 2 * reach * padded((int64_t)4 * roi.width, 32) +
           padded(2 * reach * elementSize * ((int64_t)roi.width + roi.height), 32);
  }
  return report(padded(size, 32) + 32, bufferSize);
}

}  // namespace

}  // namespace vek

using namespace vek;

#define DERIVATIVE(name, Derivative, S, D, types, f)                                                                  \
  VEK_BORDER_FILTER(vekiFilter##name##_##types##_C1R, S, D, C1, f<Derivative>, (VekFixedMask, mask))
#define FROM_8U_AND_32F(name, Derivative, f)                                                                          \
  DERIVATIVE(name, Derivative, uint8_t, int16_t, 8u16s, f)                                                            \
  DERIVATIVE(name, Derivative, float, float, 32f, f)
#define FROM_ALL(name, Derivative, f)                                                                                 \
  FROM_8U_AND_32F(name, Derivative, f) DERIVATIVE(name, Derivative, int16_t, int16_t, 16s, f)

FROM_ALL(SobelVertBorder, SobelVert, differentiateSobel)
FROM_ALL(SobelHorizBorder, SobelHoriz, differentiateSobel)
FROM_8U_AND_32F(SobelVertSecondBorder, SobelVertSecond, differentiateSobel)
FROM_8U_AND_32F(SobelHorizSecondBorder, SobelHorizSecond, differentiateSobel)
FROM_8U_AND_32F(SobelNegVertBorder, SobelNegVert, differentiateSobel)
FROM_ALL(ScharrVertMaskBorder, ScharrVert, differentiate)
FROM_ALL(ScharrHorizMaskBorder, ScharrHoriz, differentiate)
FROM_ALL(PrewittVertBorder, PrewittVert, differentiate)
FROM_ALL(PrewittHorizBorder, PrewittHoriz, differentiate)
FROM_ALL(RobertsDownBorder, RobertsDown, differentiate)
FROM_ALL(RobertsUpBorder, RobertsUp, differentiate)

// The query of a filter that does not take everything refuses the rest before it looks at anything else.
#define SIZE_QUERY(name, isTaken, otherwise)                                                                          \
  VEK_EXPORT vekiFilter##name##GetBufferSize(VekImageSize roi, VekFixedMask mask, VekElementType srcType,             \
                                             VekElementType dstType, int32_t channelCount, int32_t* bufferSize) {     \
    if (!(isTaken)) return otherwise;                                                                                 \
    return sizeWorkBuffer(roi, mask, srcType, dstType, channelCount, bufferSize);                                     \
  }
SIZE_QUERY(SobelVertBorder, true, vekStatusOk)
SIZE_QUERY(SobelHorizBorder, true, vekStatusOk)
SIZE_QUERY(SobelVertSecondBorder, srcType != vekElement16s, vekStatusUnsupportedDataType)
SIZE_QUERY(SobelHorizSecondBorder, srcType != vekElement16s, vekStatusUnsupportedDataType)
SIZE_QUERY(SobelNegVertBorder, srcType != vekElement16s, vekStatusUnsupportedDataType)
SIZE_QUERY(ScharrVertMaskBorder, mask == vekMask3x3, vekStatusInvalidMask)
SIZE_QUERY(ScharrHorizMaskBorder, mask == vekMask3x3, vekStatusInvalidMask)
SIZE_QUERY(PrewittVertBorder, mask == vekMask3x3, vekStatusInvalidMask)
SIZE_QUERY(PrewittHorizBorder, mask == vekMask3x3, vekStatusInvalidMask)
SIZE_QUERY(RobertsDownBorder, mask == vekMask3x3, vekStatusInvalidMask)
SIZE_QUERY(RobertsUpBorder, mask == vekMask3x3, vekStatusInvalidMask)
