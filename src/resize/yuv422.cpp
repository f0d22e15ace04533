// Resize of 4:2:2 images, whose pixels are two bytes: luma, and one of the two chroma bytes that a pair shares.
// Luma is scaled as an image of one channel, and chroma as one of two, with half the width and the same positions.
#include "frame/exports.h"
#include "resize/interleaved_bytes.h"
#include "resize/subsampled.h"

namespace vek {

namespace {

// Its tag is written into specs by the init functions, and getBorderSize is given it to recognise
// them.
constexpr Subsampling yuv422{resizeYuv422Tag, 1};

// What linear resize needs.
constexpr bool isAtLeast4x2(VekImageSize size) { return size.width >= 4 && size.height >= 2; }

// The spec, as callers are told.
int64_t toldSize(VekImageSize dst, VekInterpolationMethod method) {
  const int64_t positions = padded(dst.width, 32) + padded(dst.height, 32) + padded(dst.width, 32) / 2;
  return (method == vekInterpLinear ? 8 : 4) * positions + 168 + 64;
}

VekStatus getSize(VekImageSize src, VekImageSize dst, VekInterpolationMethod method, int32_t antialiasing,
                  int32_t* specSize, int32_t* initBufferSize) {
  const bool linear = method == vekInterpLinear;
  if (Check check = Check().pointers(specSize, initBufferSize)) return check;
  // Nearest and linear are accepted, both without antialiasing. The minimum of 4x2 holds for
  // linear alone, so nearest can take smaller sources.
  if (Check check = yuv422.checkMethod(src, dst, method, !antialiasing && (linear || method == vekInterpNearest))
                        .require(!linear || isAtLeast4x2(src), vekStatusInvalidSize))
    return check;
  // The init size is 64 for both methods, whatever the images measure.
  if (Check check = report({{toldSize(dst, method), specSize}, {64, initBufferSize}}, vekStatusInvalidSize))
    return check;
  return yuv422.sizesStatus(src, dst);
}

VekStatus initNearest422(VekImageSize src, VekImageSize dst, VekResizeYuv422Spec* caller) {
  if (Check check = Check().pointers(caller)) return check;
  if (Check check = yuv422.checkSizes(src, dst)) return check;
  ResizeSpec& spec = resizeSpec(caller);
  // The fill gets the size from the same function that getSize uses, so both agree on how long the
  // spec is. The tag follows the fill and marks the spec as one for 4:2:2.
  fillNearest(spec, src, dst, toldSize(dst, vekInterpNearest));
  spec.tag = yuv422.tag;
  return yuv422.sizesStatus(src, dst);
}

// Unlike nearest it repeats the check for 4x2, since a caller may come here without having asked
// getSize.
VekStatus initLinear422(VekImageSize src, VekImageSize dst, VekResizeYuv422Spec* caller) {
  if (Check check = Check().pointers(caller)) return check;
  if (Check check = yuv422.checkSizes(src, dst).require(isAtLeast4x2(src), vekStatusInvalidSize)) return check;
  ResizeSpec& spec = resizeSpec(caller);
  fillLinear(spec, src, dst, toldSize(dst, vekInterpLinear));
  spec.tag = yuv422.tag;
  // The borders of the pairs are those of the first half of the columns, and of the others.
  const int32_t *const x = spec.x.index.in(spec), pairs = dst.width / 2;
  // Horizontal borders are 2 because pixels come in pairs; vertical ones are 1. With 8 source
  // columns, a last index of 7 has its second tap at column 8, outside, and gives 2. An index of 6
  // gives 0.
  spec.borders = {x[0] < 0 ? 2 : 0, spec.y.lowEdgeCount ? 1 : 0,
                  x[dst.width - 1] >= src.width - 1 && dst.width > pairs ? 2 : 0, spec.y.highEdgeCount ? 1 : 0};
  return yuv422.sizesStatus(src, dst);
}

// The work buffer, as callers are told.
int64_t workSize(const ResizeSpec& spec, VekImageSize tile) {
  const int64_t w = tile.width, h = tile.height, pairs = w / 2;
  const int64_t size = 4 * (padded(w, 32) + padded(h, 32) + padded(pairs, 32)) + 64;
  // Linear adds room for a row of luma and one of chroma, whose two channels double the bytes. For
  // w = 10, 83 and 73 both go down to 64, so it adds 4 * 64 + 8 * 64 = 768.
  return spec.interpolation == vekInterpLinear ? size + 4 * ((2 * w + 63) & ~31) + 8 * ((2 * pairs + 63) & ~31) : size;
}

using Tile422 = Tile<VekResizeYuv422Spec>;

// From its first pixel on.
Image<const uint8_t> sourceOf(const Tile422& tile) {
  const VekImagePoint start = yuv422.srcOffsetOf(resizeSpec(tile.spec), tile.offset);
  return asImageOf<uint8_t>(tile.src).from(-start.x, -start.y, 2);
}

VekStatus nearest422(const Tile422& t) {
  if (Check check = yuv422.checkTile(t, vekInterpNearest)) return check;
  const ResizeSpec& spec = resizeSpec(t.spec);
  const VekImageSize size = yuv422.clipped(t);
  const Image<const uint8_t> src = sourceOf(t);
  // One table serves both, since pairs have the same positions as pixels. For a tile at column 8,
  // luma starts at entry 8, and chroma at entry 4, which then names a source pair.
  const int32_t *const columns = spec.x.index.in(spec), *const luma = columns + t.offset.x,
                *const chroma = columns + t.offset.x / 2;
  // An odd last column has no whole pair: 9 columns give 4 pairs, and 3 is the last that may be
  // taken.
  const int32_t lastPair = spec.x.srcLength / 2 - 1;
  for (int32_t y = 0; y < size.height; ++y)
    takePairs(src.row(spec.y.index.in(spec)[t.offset.y + y]), luma, chroma, size.width / 2, lastPair,
              static_cast<uint8_t*>(t.dst.row(y)));
  return yuv422.tileStatus(spec, t.size);
}

// Scales luma and chroma in two passes with the same row table, and then reworks luma at the edges
// where borders are replicated. Both passes write into the same interleaved rows.
VekStatus linear422(const Tile422& t, VekBorderMode mode) {
  if (Check check = yuv422.checkTile(t, vekInterpLinear)) return check;
  if (Check check = yuv422.checkBorder(mode)) return check;
  const ResizeSpec& spec = resizeSpec(t.spec);
  const VekImageSize size = yuv422.clipped(t);
  const Image<const uint8_t> src = sourceOf(t);
  const bool fromMemory = mode == vekBorderFromMemory;
  // The axis is a copy, so that chroma can have half the length without changing the spec. Weights
  // are one float each, the fraction between two taps.
  const auto part = [&](ResizeAxis axis, int32_t srcLength, int32_t offset, int32_t count, bool highFromMemory) {
    axis.srcLength = srcLength;
    return tilePart(spec, axis, offset, count, sizeof(float), fromMemory, highFromMemory);
  };
  const auto rows = part(spec.y, spec.y.srcLength, t.offset.y, size.height, fromMemory);
  const auto scale = [&](const StripMethod& method, const AxisTables& columns) {
    // The work buffer is wrapped anew for each pass, so chroma reuses the room of luma. Its size
    // comes from the tile before clipping, as the caller was told.
    scaleStrips(method, src, t.dst, columns, rows, WorkBuffer(t.workBuffer, workSize(spec, t.size)));
  };
  // Clipping can leave no columns; the status is then all there is to give.
  if (size.width == 0) return yuv422.tileStatus(spec, t.size);
  const auto luma = part(spec.x, spec.x.srcLength, t.offset.x, size.width, fromMemory);
  // The last pixel of an odd width has half a pair, which is whole only where pixels lie to the right.
  const auto chroma = part(spec.x, spec.x.srcLength / 2, t.offset.x / 2, size.width / 2,
                           fromMemory && spec.borders.right > 0);
  scale(interleavedBytes<2, lumaByte>, luma);
  scale(interleavedBytes<2, chromaByte>, chroma);
  // Borders in memory give the edges real pixels on both sides, so this step is for replicated
  // ones. It needs the destination of both passes, and the inner ranges of luma, chroma and rows
  // to tell where the edges begin.
  if (!fromMemory)
    blendLumaAtEdges<Rounded>(src, asImageOf<uint8_t>(t.dst), luma, rows, innerRange(luma, 2), innerRange(chroma, 2),
                              innerRange(rows, 2));
  return yuv422.tileStatus(spec, t.size);
}

}  // namespace

}  // namespace vek

using namespace vek;

VEK_EXPORT vekiResizeYUV422GetSize(VekImageSize srcSize, VekImageSize dstSize, VekInterpolationMethod interpolation,
                                   int32_t antialiasing, int32_t* specSize, int32_t* initBufferSize) {
  return getSize(srcSize, dstSize, interpolation, antialiasing, specSize, initBufferSize);
}
VEK_EXPORT vekiResizeYUV422NearestInit(VekImageSize srcSize, VekImageSize dstSize, VekResizeYuv422Spec* spec) {
  return initNearest422(srcSize, dstSize, spec);
}
VEK_EXPORT vekiResizeYUV422LinearInit(VekImageSize srcSize, VekImageSize dstSize, VekResizeYuv422Spec* spec) {
  return initLinear422(srcSize, dstSize, spec);
}
VEK_EXPORT vekiResizeYUV422GetBufSize(const VekResizeYuv422Spec* spec, VekImageSize dstSize, int32_t* bufferSize) {
  // Uses the same workSize as linear422, so the two have to change together.
  return yuv422.getBufferSize(spec, dstSize, bufferSize,
                              [=](const ResizeSpec& spec) { return workSize(spec, dstSize); });
}
VEK_EXPORT vekiResizeYUV422GetBorderSize(const VekResizeYuv422Spec* spec, VekBorderWidths* borderSize) {
  return getBorderSize(yuv422.tag, spec, borderSize);
}
VEK_EXPORT vekiResizeYUV422GetSrcOffset(const VekResizeYuv422Spec* spec, VekImagePoint dstOffset,
                                        VekImagePoint* srcOffset) {
  return yuv422.getSrcOffset(spec, dstOffset, srcOffset);
}
// The work buffer goes into the tile like the other arguments, though nearest422 takes no tables
// from it.
VEK_EXPORT vekiResizeYUV422Nearest_8u_C2R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
                                          VekImagePoint dstOffset, VekImageSize dstSize,
                                          const VekResizeYuv422Spec* spec, uint8_t* workBuffer) {
  return nearest422({{src, srcStride}, {dst, dstStride}, dstOffset, dstSize, spec, workBuffer});
}
// The unnamed pointer after borderMode isn't read, so the mode alone decides what lies beyond the
// edges.
VEK_EXPORT vekiResizeYUV422Linear_8u_C2R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
                                         VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode,
                                         const uint8_t*, const VekResizeYuv422Spec* spec, uint8_t* workBuffer) {
  return linear422({{src, srcStride}, {dst, dstStride}, dstOffset, dstSize, spec, workBuffer}, borderMode);
}
