// Gradient vectors: both derivatives of each pixel, their magnitude and their angle, in one pass.
//
// Fixed for callers: the sizes they are told, and the order in which floats are added: columns first, as the operators
// have it.
#include "features/channels.h"
#include "features/magnitude.h"
#include "filter/derivatives.h"
#include "frame/exports.h"
#include "frame/spec.h"
#include "vecmath/vecmath.h"
#include "vek/edges.h"
#include "vek/gradient.h"

namespace vek {

namespace {

// --- Operators: how each smooths, and in which direction its horizontal derivative goes --------------------------

// Smooth in the order in which floats of three channels are added.
struct SmoothByPairs : Smooth {
  using Smooth::operator();
  // Equals a + 2b + c, but floats round after each addition, so the grouping can change the last
  // bits of a result. The using-declaration keeps the base's other overloads visible, which a new
  // operator() would otherwise hide.
  VEK_INLINE auto operator()(auto a, auto b, auto c) const { return (a + b) + (b + c); }
};

// findGradients reads each operator through the same three members. Across shapes only the
// horizontal derivative; the vertical one is made with Rise for every operator.
struct Sobel {
  // Only the pair of a floating-point type and three channels picks the other order: <float, 3>
  // gives SmoothByPairs, while <float, 1> and <uint8_t, 3> give Smooth. Sums of integers don't
  // depend on the order.
  template <class T, int channels>
  using Smoothing = std::conditional_t<std::is_floating_point_v<T> && channels == 3, SmoothByPairs, Smooth>;
  using Across = Fall;
  // Read twice: at run time to refuse the mask, and at compile time to decide whether the variant
  // with five taps is instantiated at all.
  static constexpr bool has5x5 = true;
};
struct Scharr {
  // The parameters are ignored, but must be there because findGradients names Smoothing with a
  // type and a channel count for any operator.
  template <class, int>
  using Smoothing = SmoothScharr;
  using Across = Rise;
  static constexpr bool has5x5 = false;
};
struct Prewitt {
  template <class, int>
  using Smoothing = Sum;
  using Across = Fall;
  static constexpr bool has5x5 = false;
};

// --- Rows -------------------------------------------------------------------------------------------------------

// The type of derivatives and magnitudes.
template <class T>
using Component = std::conditional_t<sizeof(T) == 1, int16_t, float>;

// What the caller wants: images without data are not written.
template <class D>
struct Gradients {
  Image<D> x, y, magnitude;
  // Matters only if magnitude has data; it isn't checked otherwise.
  VekNormKind norm;
  Image<float> angle;

  // Compares start addresses only. A null source would match any image that is not wanted, so the
  // source must have been checked before.
  bool isWritten(const void* image) const {
    return image == x.data || image == y.data || image == magnitude.data || image == angle.data;
  }

  // n gradients of row `row`, from pixel `first` on.
  void put(const D* gx, const D* gy, size_t n, int32_t row, size_t first) const {
    // The gradients are copied out because the caller's arrays are filled anew for the next piece.
    if (x.data) copyBytes(gx, x.row(row) + first, n * sizeof(D));
    if (y.data) copyBytes(gy, y.row(row) + first, n * sizeof(D));
    if (magnitude.data) {
      D* const to = magnitude.row(row) + first;
      constexpr int N = 16 / sizeof(D);
      // Whatever is not L1 is taken as L2 here, so gradientVector lets no other norm through when
      // a magnitude is wanted.
      if (norm == vekNormKindL1) mapRow<C1, N>(MagnitudeL1(), to, n, RowSource<D>{gx}, RowSource<D>{gy});
      else mapRow<C1, N>(MagnitudeL2(), to, n, RowSource<D>{gx}, RowSource<D>{gy});
    }
    // Angles come from the components as type D holds them, after limiting, so they agree with the
    // x and y that are written.
    if (angle.data) putAngles(gx, gy, angle.row(row) + first, n);
  }

 private:
  // The vertical component goes first, as with atan2.
  static void putAngles(const float* gx, const float* gy, float* to, size_t n) { atan2Vec32f(gy, gx, to, (int32_t)n); }
  // Converts to floats in pieces on the stack, then calls the overload above. With n = 600 the
  // pieces have 256, 256 and 88 values.
  static void putAngles(const int16_t* gx, const int16_t* gy, float* to, size_t n) {
    constexpr size_t piece = 256;
    float x[piece], y[piece];
    for (size_t i = 0; i < n; i += piece) {
      const size_t count = std::min(piece, n - i);
      mapRow<C1, 8>(ToFloat(), x, count, RowSource<int16_t>{gx + i});
      mapRow<C1, 8>(ToFloat(), y, count, RowSource<int16_t>{gy + i});
      putAngles(x, y, to + i, count);
    }
  }
};

// The masks are separable. For each piece of a row, the columns are first combined vertically in
// two ways, smoothed and differenced; each result is then combined horizontally in the other way.
// The arguments must have been checked already.
template <class Operator, int taps, class Layout, class T>
void findGradients(Image<const T> src, const Gradients<Component<T>>& dst, VekImageSize roi,
                   const Border& border, WorkBuffer memory) {
  using D = Component<T>;
  constexpr int channels = Layout::channels;
  using Smoothing = typename Operator::template Smoothing<T, channels>;
  // The last argument tells whether the source is also a destination. It matters because the rows
  // around y + 1 include row y, whose results have been written by then.
  RowsAround<T, taps, channels> rows(src, roi, border, memory, dst.isWritten(src.data));
  // Both combinations read the same rows, so these are fetched once for the two derivatives.
  CombinedColumns<Smoothing, T, taps, channels> smoothed(rows);
  CombinedColumns<Rise, T, taps, channels> differences(rows);
  constexpr int32_t piece = smoothed.piece;
  // takeLongest works in whole registers. What it finds beyond the row must not raise exceptions, as old values might.
  constexpr size_t room = (piece + 16 / sizeof(D)) * channels;
  D gx[room] = {}, gy[room] = {};

  for (int32_t y = 0; y < roi.height; ++y) {
    // Must come before both calls of combine for this row, which read the rows that it selects.
    rows.moveTo(y);
    for (int32_t x = 0; x < roi.width; x += piece) {
      const int32_t count = std::min(piece, roi.width - x);
      smoothed.combine(rows, x, count);
      differences.combine(rows, x, count);
      // gx is smoothed down the columns and differenced along the row; gy below is the reverse.
      // Both are brought to type D before the longest gradient is chosen, so lengths are compared
      // on the limited values.
      smoothed.template map<C1>(LimitedTo<typename Operator::Across, D>(), gx, count);
      differences.template map<C1>(LimitedTo<Smoothing, D>(), gy, count);
      // Working in place is possible because writing never overtakes reading: with four lanes, the
      // step at i = 4 reads elements 12 to 23 and writes 4 to 7. Afterwards only the first count
      // elements are results.
      if constexpr (channels == 3) takeLongest(gx, gy, gx, gy, count);
      dst.put(gx, gy, count, y, x);
    }
  }
}

// --- Work buffer ------------------------------------------------------------------------------------------------

// The size that callers are told.
int64_t workBufferSize(VekImageSize roi, VekFixedMask mask, VekElementType type, int32_t channels) {
  const int border = mask == vekMask3x3 ? 2 : 4;  // pixels on both sides together
  const int64_t shorter = std::min(roi.width, roi.height), longer = std::max(roi.width, roi.height);
  // The added border applies to both cases of the condition. For a 3x3 mask, a shorter side of 480
  // gives 1 + 2 = 3 rows, but one of 3 is below 4 and gives 3 + 2 = 5.
  const int64_t rows = (shorter < 2 * border ? shorter : border / 2) + border;
  // For 640 x 480 pixels of one 8-bit channel and a 3x3 mask this is 642 * 3 + 640 * 4 = 4486
  // bytes. The first term is the same if width and height are swapped; the second follows the
  // width alone.
  return elementSize(type) * channels * (longer + border) * rows +
         (int64_t)roi.width * (type == vekElement8u ? 4 : 8);
}

// The operator is not known here, so a 5x5 mask gets a size even though gradientVector refuses it
// for Scharr and Prewitt.
VekStatus reportWorkBuffer(VekImageSize roi, VekFixedMask mask, VekElementType type, int32_t channels, int32_t* size) {
  if (Check check = Check()
                        .pointers(size)
                        .size(roi)
                        .require(mask == vekMask3x3 || mask == vekMask5x5, vekStatusInvalidMask)
                        .require(isUsualElement(type), vekStatusUnsupportedDataType)
                        .channels(channels, 1, 3))
    return check;
  return report(workBufferSize(roi, mask, type, channels), size);
}

// --- Checks -----------------------------------------------------------------------------------------------------

// Strides of images that are not wanted may be anything.
template <class D>
Check& strides(Check& check, Image<D> wanted) {
  // Returning the check unchanged lets calls be nested or chained whether or not the image is
  // wanted.
  if (wanted.data == nullptr) return check;
  return check.strides(wanted.stride).require(wanted.stride % (int)sizeof(D) == 0, vekStatusMisalignedStep);
}

// Runs all checks before anything is read or written, then turns the mask into a number of taps at
// compile time. Images of the result may be null, each by itself; source, border value and work
// buffer may not.
template <class Operator, class Layout, class T>
VekStatus gradientVector(Image<const T> src, const Gradients<Component<T>>& dst, VekImageSize roi, VekFixedMask mask,
                         VekBorderMode mode, const T* value, void* workBuffer) {
  Check check;
  strides(check.pointers(src.data), src).pointers(workBuffer);
  // The norm is tested only together with a wanted magnitude.
  strides(strides(strides(check, dst.x), dst.y), dst.magnitude)
      .require(!dst.magnitude.data || dst.norm == vekNormKindL1 || dst.norm == vekNormKindL2, vekStatusInvalidArgument);
  strides(check, dst.angle)
      .size(roi)
      .require(isUsualBorder(mode), vekStatusInvalidArgument)
      .pointers(value)
      .require(mask == vekMask3x3 || (mask == vekMask5x5 && Operator::has5x5), vekStatusInvalidMask);
  if (check) return check;

  const Border border = borderOf<Layout>(mode, value);
  // The same formula as in reportWorkBuffer, so a buffer of the reported size is just what is
  // assumed here. Change both together or not at all.
  const WorkBuffer memory(workBuffer, workBufferSize(roi, mask, elementType<T>, Layout::channels));
  // Without this, five taps would be instantiated for operators that have no such mask. For those,
  // the check above has already refused 5x5, so only 3x3 gets past this block.
  if constexpr (Operator::has5x5) {
    if (mask == vekMask5x5) {
      findGradients<Operator, 5, Layout>(src, dst, roi, border, memory);
      return vekStatusOk;
    }
  }
  findGradients<Operator, 3, Layout>(src, dst, roi, border, memory);
  return vekStatusOk;
}

// The magnitude alone.
template <class T>
VekStatus filterSobel(Image<const T> src, Image<Component<T>> dst, VekImageSize roi, VekFixedMask mask,
                      VekNormKind norm, VekBorderMode mode, const T* value, void* workBuffer) {
  // The destination must be tested here: gradientVector takes a null magnitude for one that is not
  // wanted, and would return success without writing anything.
  if (Check check = Check()
                        .pointers(src.data, dst.data, workBuffer)
                        .size(roi)
                        .require(src.stride % (int)sizeof(T) == 0 && dst.stride % (int)sizeof(Component<T>) == 0,
                                 vekStatusMisalignedStep)
                        .require(mask == vekMask3x3 || mask == vekMask5x5, vekStatusInvalidMask)
                        .require(norm == vekNormKindL1 || norm == vekNormKindL2, vekStatusInvalidArgument)
                        .require(isUsualBorder(mode), vekStatusInvalidArgument))
    return check;
  // The empty images are x, y and angle, which are therefore skipped.
  return gradientVector<Sobel, C1>(src, {{}, {}, dst, norm, {}}, roi, mask, mode, value, workBuffer);
}

}  // namespace

}  // namespace vek

using namespace vek;

VEK_EXPORT vekiGradientVectorGetBufferSize(VekImageSize roi, VekFixedMask mask, VekElementType elementType,
                                           int32_t channelCount, int32_t* bufferSize) {
  return reportWorkBuffer(roi, mask, elementType, channelCount, bufferSize);
}

// Sobel with 8u16s and C1R, for example, becomes vekiGradientVectorSobel_8u16s_C1R. D has to be
// Component<S>, or the images don't fit the Gradients that gradientVector expects.
#define GRADIENT_VECTOR(Operator, S, D, types, layout, suffix)                                                        \
  VEK_EXPORT vekiGradientVector##Operator##_##types##_##suffix(                                                       \
      const S* src, int32_t srcStride, D* gx, int32_t gxStride, D* gy, int32_t gyStride, D* mag, int32_t magStride,   \
      float* angle, int32_t angleStride, VekImageSize roi, VekFixedMask mask, VekNormKind norm,                       \
      VekBorderMode borderMode, ConstantFor<layout, S> borderValue, uint8_t* workBuffer) {                            \
    return gradientVector<Operator, layout, S>(                                                                       \
        {src, srcStride}, {{gx, gxStride}, {gy, gyStride}, {mag, magStride}, norm, {angle, angleStride}}, roi, mask,  \
        borderMode, pointerTo<S>(borderValue), workBuffer);                                                           \
  }
// Three channels come in but one gradient per pixel goes out, hence the suffix C3C1R.
#define GRADIENT_VECTORS(Operator, S, D, types)                                                                       \
  GRADIENT_VECTOR(Operator, S, D, types, C1, C1R) GRADIENT_VECTOR(Operator, S, D, types, C3, C3C1R)
// Four source types in two layouts make eight functions for each operator.
#define GRADIENT_OPERATOR(Operator)                                                                                   \
  GRADIENT_VECTORS(Operator, uint8_t, int16_t, 8u16s) GRADIENT_VECTORS(Operator, int16_t, float, 16s32f)              \
  GRADIENT_VECTORS(Operator, uint16_t, float, 16u32f) GRADIENT_VECTORS(Operator, float, float, 32f)
GRADIENT_OPERATOR(Sobel)
GRADIENT_OPERATOR(Scharr)
GRADIENT_OPERATOR(Prewitt)

#define FILTER_SOBEL(S, D, types)                                                                                     \
  VEK_EXPORT vekiFilterSobel_##types##_C1R(const S* src, int32_t srcStride, D* dst, int32_t dstStride,                \
                                           VekImageSize roi, VekFixedMask mask, VekNormKind norm,                     \
                                           VekBorderMode borderMode, S borderValue, uint8_t* workBuffer) {            \
    return filterSobel<S>({src, srcStride}, {dst, dstStride}, roi, mask, norm, borderMode, &borderValue, workBuffer); \
  }
FILTER_SOBEL(uint8_t, int16_t, 8u16s)
FILTER_SOBEL(int16_t, float, 16s32f)
FILTER_SOBEL(uint16_t, float, 16u32f)
FILTER_SOBEL(float, float, 32f)

VEK_EXPORT vekiFilterSobelGetBufferSize(VekImageSize roi, VekFixedMask mask, VekNormKind norm, VekElementType srcType,
                                        VekElementType dstType, int32_t channelCount, int32_t* bufferSize) {
  // These pairs mirror the FILTER_SOBEL lines above, and both have to change together. The
  // destination type serves only this test, since the source type alone determines it.
  const bool isTaken = (srcType == vekElement8u && dstType == vekElement16s) ||
                       ((srcType == vekElement16s || srcType == vekElement16u || srcType == vekElement32f) &&
                        dstType == vekElement32f);
  // The norm has no influence on the size, but a bad one is refused here just as filterSobel does.
  if (Check check = Check()
                        .require(mask == vekMask3x3 || mask == vekMask5x5, vekStatusInvalidMask)
                        .require(norm == vekNormKindL1 || norm == vekNormKindL2, vekStatusInvalidArgument)
                        .require(isTaken, vekStatusUnsupportedDataType)
                        .channels(channelCount, 1))
    return check;
  // One channel, because filterSobel runs gradientVector with C1 and the same buffer.
  return reportWorkBuffer(roi, mask, srcType, 1, bufferSize);
}
