// Derivatives with borders: Sobel, Scharr, Prewitt, Roberts. Magnitudes (vekiFilterSobel_*) are those of gradient
// vectors, see features/gradient_vector.cpp.
//
// Fixed for callers: the sizes they are told, and the order in which floats are added: columns first (derivatives.h).
#include "filter/derivatives.h"

#include "frame/exports.h"
#include "frame/spec.h"
#include "vek/edges.h"

namespace vek {

namespace {

// Adapter between a row pass that supplies one value more than `Across` takes and `Across` itself.
// The number of arguments picks the overload: four for three taps, six for five. In both, the last
// one is dropped and the others keep their order, on which the sign of a derivative depends.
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

// A derivative is what is done down the columns of its window, and what along the row with these. It has a window of
// 3 x 3 pixels, and may have one of 5 x 5.
template <class Down, class Across, bool also5x5 = false>
struct Separable {
  // `differentiate` reads this twice: to accept or refuse the larger mask, and to decide whether
  // `run<5>` is compiled at all.
  static constexpr bool has5x5 = also5x5;

  // `taps` is the side of the window, 3 or 5, as chosen by `differentiate`, which has checked the
  // arguments by then.
  template <int taps, class T, class D>
  static void run(Image<const T> src, Image<D> dst, VekImageSize roi, const Border& border, WorkBuffer memory) {
    filterByColumns<C1, taps, Down, IgnoringCentre<Across>>(src, dst, roi, border, memory);
  }
};

// The order of operands sets the sign: `Roberts` passes the pixel itself first and its neighbour
// above second.
struct Subtract {
  VEK_INLINE auto operator()(const auto& a, const auto& b) const { return a - b; }
};

// Each pixel minus its neighbour in the row above, `side` pixels to the right.
template <int side>
struct Roberts {
  static constexpr bool has5x5 = false;

  // The number of taps has no name because it changes nothing here; it lets `differentiate` call
  // `run<3>` on every derivative alike.
  template <int, class T, class D>
  static void run(Image<const T> src, Image<D> dst, VekImageSize roi, const Border& border, WorkBuffer memory) {
    // The margins are left, top, right and bottom. One row above is always needed, and one column
    // only on the side that `side` points to: {1, 1, 0, 0} for -1 and {0, 1, 1, 0} for 1.
    BorderedRows<T> rows(src, roi, 1, {side < 0, 1, side > 0, 0}, border, memory);
    for (int32_t y = 0; y < roi.height; ++y) {
      // For y = 0 this is row -1, which exists only because of the top margin asked for above.
      const T *const above = rows[y - 1], *const row = rows[y];
      // With `side` = -1, pixel 0 becomes row[0] - above[-1], which reads the left margin. Bytes
      // differ by at most 255, which int16_t holds, but two int16_t pixels can differ by 65535,
      // hence the limit to D.
      mapRow<C1, lanesAsSums<T>>(OnSums<LimitedTo<Subtract, D>>(), dst.row(y), roi.width, RowSource<T>{row},
                                 RowSource<T>{above + side});
    }
  }
};

using SobelVert = Separable<Smooth, Fall, true>;
using SobelHoriz = Separable<Rise, Smooth, true>;
using SobelVertSecond = Separable<Smooth, Bend, true>;
using SobelHorizSecond = Separable<Bend, Smooth, true>;
using SobelNegVert = Separable<Smooth, Rise, true>;
using ScharrVert = Separable<SmoothScharr, Rise>;
using ScharrHoriz = Separable<Rise, SmoothScharr>;
using PrewittVert = Separable<Sum, Fall>;
using PrewittHoriz = Separable<Rise, Sum>;
using RobertsDown = Roberts<-1>;
using RobertsUp = Roberts<1>;

// --- Work buffer ------------------------------------------------------------------------------------------------

// The size that callers are told.
int64_t workBufferSize(VekImageSize roi, VekFixedMask mask, VekElementType srcType) {
  // Whatever is not 3 x 3 counts as 5 x 5 here, so both callers check the mask first.
  const int reach = mask == vekMask3x3 ? 1 : 2, rows = mask == vekMask3x3 ? 3 : 7;
  // The longer side counts, so 640 x 480 and 480 x 640 give the same: 3 * (640 + 2) = 1926 for 3 x
  // 3, 7 * (640 + 4) = 4508 for 5 x 5. The maximum is taken in 64 bits, so that wide images do not
  // overflow.
  const int64_t longRows = rows * (std::max<int64_t>(roi.width, roi.height) + 2 * reach);
  if (srcType == vekElement8u) return padded(longRows, 32) + 32;
  // For floats, 640 x 480 and 3 x 3, the three parts before padding are 1926 * 4 = 7704, 2 * 2560
  // = 5120 and 2 * 4 * 1120 = 8960 bytes.
  return padded(longRows * elementSize(srcType), 32) + 2 * reach * padded((int64_t)4 * roi.width, 32) +
         padded(2 * reach * elementSize(srcType) * ((int64_t)roi.width + roi.height), 32) + 32;
}

VekStatus reportWorkBuffer(VekImageSize roi, VekFixedMask mask, VekElementType srcType, VekElementType dstType,
                           int32_t channelCount, int32_t* bufferSize) {
  // These three pairs are the ones for which filters are exported below. Not every filter has all
  // of them; SIZE_QUERY refuses the others beforehand.
  const bool from8u = srcType == vekElement8u && dstType == vekElement16s;
  const bool from16s = srcType == vekElement16s && dstType == vekElement16s;
  const bool from32f = srcType == vekElement32f && dstType == vekElement32f;
  if (Check check = Check()
                        .pointers(bufferSize)
                        .size(roi)
                        .require(mask == vekMask3x3 || mask == vekMask5x5, vekStatusInvalidMask)
                        .require(from8u || from16s || from32f, vekStatusUnsupportedDataType)
                        .channels(channelCount, 1))
    return check;
  // The size arrives in 64 bits while callers receive 32, so it is handed to `report` without
  // being narrowed here.
  return report(workBufferSize(roi, mask, srcType), bufferSize);
}

// --- Checks -----------------------------------------------------------------------------------------------------

template <class T, class D>
VekStatus check(Image<const T> src, Image<D> dst, VekImageSize roi, bool isMaskValid, VekBorderMode mode,
                const void* workBuffer) {
  // Compared as unsigned, a negative mode is refused as well: -1 becomes 0xFFFFFFFF, far above
  // 0xFF.
  const bool isBorderValid =
      isUsualBorder(mode) || isOneOf(Border(mode).kind(), vekBorderMirrorSkipEdge, vekBorderMirrorWithEdge);
  return Check()
      .pointers(src.data, dst.data, workBuffer)
      .size(roi)
      .require(src.stride % (int)sizeof(T) == 0 && dst.stride % (int)sizeof(D) == 0, vekStatusMisalignedStep)
      .require(isMaskValid, vekStatusInvalidMask)
      .require(isBorderValid && (uint32_t)mode <= 0xFF, vekStatusInvalidArgument);
}

// Nothing touches the images or the work buffer until `check` has passed. The buffer is then given
// the very size that the query reports for this source type, so a change to `workBufferSize`
// affects both sides.
template <class Derivative, class T, class D>
VekStatus differentiate(C1, Image<const T> src, Image<D> dst, VekImageSize roi, VekFixedMask mask, VekBorderMode mode,
                        const T* value, void* workBuffer) {
  // Without a 5 x 5 form this stays false, so vekMask5x5 matches neither accepted case and ends as
  // vekStatusInvalidMask.
  const bool is5x5 = Derivative::has5x5 && mask == vekMask5x5;
  if (Check failed = check(src, dst, roi, mask == vekMask3x3 || is5x5, mode, workBuffer)) return failed;
  const WorkBuffer memory(workBuffer, workBufferSize(roi, mask, elementType<T>));
  const Border border = borderOf<C1>(mode, value);
  // A plain `if` would still instantiate `run<5>` for derivatives whose steps need only support
  // three taps.
  if constexpr (Derivative::has5x5) {
    if (is5x5) {
      Derivative::template run<5>(src, dst, roi, border, memory);
      return vekStatusOk;
    }
  }
  // Only 3 x 3 gets here: `check` has refused other masks, and 5 x 5 has returned.
  Derivative::template run<3>(src, dst, roi, border, memory);
  return vekStatusOk;
}

}  // namespace

}  // namespace vek

using namespace vek;

// Only the derivative is named; `differentiate` deduces T and D from the images. `types` merely
// forms the exported name and must be kept in step with S and D.
#define DERIVATIVE(name, Derivative, S, D, types)                                                                     \
  VEK_BORDER_FILTER(vekiFilter##name##_##types##_C1R, S, D, C1, differentiate<Derivative>, (VekFixedMask, mask))
#define FROM_8U_AND_32F(name, Derivative)                                                                             \
  DERIVATIVE(name, Derivative, uint8_t, int16_t, 8u16s)                                                               \
  DERIVATIVE(name, Derivative, float, float, 32f)
#define FROM_ALL(name, Derivative)                                                                                    \
  FROM_8U_AND_32F(name, Derivative) DERIVATIVE(name, Derivative, int16_t, int16_t, 16s)

// Each name here needs a SIZE_QUERY below that agrees with it: those without 16s refuse a 16s
// source, and those whose derivative lacks 5 x 5 refuse every mask but 3 x 3.
FROM_ALL(SobelVertBorder, SobelVert)
FROM_ALL(SobelHorizBorder, SobelHoriz)
FROM_8U_AND_32F(SobelVertSecondBorder, SobelVertSecond)
FROM_8U_AND_32F(SobelHorizSecondBorder, SobelHorizSecond)
FROM_8U_AND_32F(SobelNegVertBorder, SobelNegVert)
FROM_ALL(ScharrVertMaskBorder, ScharrVert)
FROM_ALL(ScharrHorizMaskBorder, ScharrHoriz)
FROM_ALL(PrewittVertBorder, PrewittVert)
FROM_ALL(PrewittHorizBorder, PrewittHoriz)
FROM_ALL(RobertsDownBorder, RobertsDown)
FROM_ALL(RobertsUpBorder, RobertsUp)

// The query of a filter that does not take everything refuses the rest before it looks at anything else.
#define SIZE_QUERY(name, isTaken, otherwise)                                                                          \
  VEK_EXPORT vekiFilter##name##GetBufferSize(VekImageSize roi, VekFixedMask mask, VekElementType srcType,             \
                                             VekElementType dstType, int32_t channelCount, int32_t* bufferSize) {     \
    if (!(isTaken)) return otherwise;                                                                                 \
    return reportWorkBuffer(roi, mask, srcType, dstType, channelCount, bufferSize);                                   \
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
