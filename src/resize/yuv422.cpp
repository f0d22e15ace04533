// Resize of 4:2:2 images, whose pixels are two bytes: luma, and one of the two chroma bytes that a pair shares.
// Luma is scaled as an image of one channel, and chroma as one of two, with half the width and the same positions.
#include "frame/exports.h"
#include "resize/interleaved_bytes.h"
#include "resize/tile.h"

namespace vek {

namespace {

constexpr uint32_t tag422 = 0x4B61738B;

ResizeSpec& specOf(const VekResizeYuv422Spec* caller) { return *alignUp<ResizeSpec>(caller, 64); }

constexpr bool isAtLeast(VekImageSize size, int32_t width, int32_t height) {
  return size.width >= width && size.height >= height;
}
constexpr VekStatus oddStatus(bool odd) { return odd ? vekStatusRegionClippedWarning : vekStatusOk; }

Check checkSizes422(VekImageSize src, VekImageSize dst) {
  return Check().require(isSized(src) && isSized(dst), vekStatusEmptyRegionWarning)
      .require(isAtLeast(src, 2, 1) && isAtLeast(dst, 2, 1), vekStatusInvalidSize);
}

VekStatus getSize(VekImageSize src, VekImageSize dst, VekInterpolationMethod method, int32_t antialiasing,
                  int32_t* specSize, int32_t* initBufferSize) {
  const bool linear = method == vekInterpLinear, nearest = method == vekInterpNearest;
  const bool known = method == 0 || nearest || linear || method == vekInterpCubic ||
                     method == vekInterpSuperSampling || method == vekInterpLanczos;
  if (Check check = Check().pointers(specSize, initBufferSize)) return check;
  if (Check check = checkSizes422(src, dst)
                        .require(known, vekStatusUnsupportedInterpolation)
                        .require(!antialiasing && (linear || nearest), vekStatusCombinationNotImplemented)
                        .require(!linear || isAtLeast(src, 4, 2), vekStatusInvalidSize))
    return check;
  const int64_t positions = padded(dst.width, 32) + padded(dst.height, 32) + padded(dst.width, 32) / 2;
  const int64_t size = (linear ? 8 : 4) * positions + 168 + 64;
  if (!isReportable(size)) return vekStatusInvalidSize;
  *specSize = (int32_t)size;
  *initBufferSize = 64;
  return oddStatus((src.width | dst.width) & 1);
}

VekStatus initNearest422(VekImageSize src, VekImageSize dst, VekResizeYuv422Spec* caller) {
  if (Check check = Check().pointers(caller)) return check;
  if (Check check = checkSizes422(src, dst)) return check;
  ResizeSpec& spec = specOf(caller);
  fillNearest(spec, src, dst);
  spec.tag = tag422;
  return oddStatus((src.width | dst.width) & 1);
}

VekStatus initLinear422(VekImageSize src, VekImageSize dst, VekResizeYuv422Spec* caller) {
  if (Check check = Check().pointers(caller)) return check;
  if (Check check = checkSizes422(src, dst).require(isAtLeast(src, 4, 2), vekStatusInvalidSize)) return check;
  ResizeSpec& spec = specOf(caller);
  fillLinear(spec, src, dst);
  spec.tag = tag422;
  // The borders of the pairs are those of the first half of the columns, and of the others.
  const int32_t *const x = spec.x.index.in(spec), pairs = dst.width / 2;
  spec.borders = {x[0] < 0 ? 2 : 0, spec.y.lowEdgeCount ? 1 : 0,
                  x[dst.width - 1] >= src.width - 1 && dst.width > pairs ? 2 : 0, spec.y.highEdgeCount ? 1 : 0};
  return oddStatus((src.width | dst.width) & 1);
}

VekStatus tileStatus(const ResizeSpec& spec, VekImageSize tile) {
  return oddStatus((tile.width & 1) || tile.width > spec.x.dstLength || tile.height > spec.y.dstLength);
}

VekStatus getBufferSize(const VekResizeYuv422Spec* caller, VekImageSize tile, int32_t* bufferSize) {
  if (Check check = Check().pointers(caller, bufferSize).require(isSized(tile), vekStatusEmptyRegionWarning))
    return check;
  const ResizeSpec& spec = specOf(caller);
  if (Check check = Check()
                        .require(spec.tag == tag422, vekStatusSpecMismatch)
                        .require(isAtLeast(tile, 2, 1), vekStatusInvalidSize))
    return check;
  const int64_t w = tile.width, h = tile.height, pairs = w / 2;
  int64_t size = 4 * (padded(w, 32) + padded(h, 32) + padded(pairs, 32)) + 64;
  if (spec.interpolation == vekInterpLinear) size += 4 * ((2 * w + 63) & ~31) + 8 * ((2 * pairs + 63) & ~31);
  if (!isReportable(size)) return vekStatusInvalidSize;
  *bufferSize = (int32_t)size;
  return tileStatus(spec, tile);
}

Check checkOffset(const ResizeSpec& spec, VekImagePoint offset) {
  return Check()
      .require(spec.tag == tag422, vekStatusSpecMismatch)
      .require(isInDestination(spec, offset), vekStatusNotWithinLimits)
      .require((offset.x & 1) == 0, vekStatusOffsetNotEven);
}

VekImagePoint pairOffset(const ResizeSpec& spec, VekImagePoint tile) {
  return {srcOffset(spec, spec.x, tile.x) & ~1, srcOffset(spec, spec.y, tile.y)};
}

VekStatus getSrcOffset(const VekResizeYuv422Spec* caller, VekImagePoint dstOffset, VekImagePoint* offset) {
  if (Check check = Check().pointers(caller, offset)) return check;
  const ResizeSpec& spec = specOf(caller);
  if (Check check = checkOffset(spec, dstOffset)) return check;
  *offset = pairOffset(spec, dstOffset);
  return vekStatusOk;
}

struct Tile422 {
  Image<const uint8_t> src;
  Image<uint8_t> dst;
  VekImagePoint offset;
  VekImageSize size;
  const VekResizeYuv422Spec* caller;
  const void* workBuffer;

  const ResizeSpec& spec() const { return specOf(caller); }
  VekImageSize clipped() const {
    return {std::min(size.width, spec().x.dstLength - offset.x) & ~1,
            std::min(size.height, spec().y.dstLength - offset.y)};
  }
  // From its first pixel on.
  Image<const uint8_t> source() const {
    const VekImagePoint start = pairOffset(spec(), offset);
    return {src.row(-(ptrdiff_t)start.y) - 2 * start.x, src.stride};
  }
};

Check checkTile422(const Tile422& t, VekInterpolationMethod method) {
  if (Check check = Check()
                        .require(isSized(t.size), vekStatusEmptyRegionWarning)
                        .require(isAtLeast(t.size, 2, 1), vekStatusInvalidSize)
                        .pointers(t.src.data, t.dst.data, t.caller, t.workBuffer))
    return check;
  if (Check check = Check().require(t.spec().tag == tag422 && t.spec().interpolation == method, vekStatusSpecMismatch))
    return check;
  return checkOffset(t.spec(), t.offset);
}

VekStatus nearest422(const Tile422& t) {
  if (Check check = checkTile422(t, vekInterpNearest)) return check;
  const ResizeSpec& spec = t.spec();
  const VekImageSize size = t.clipped();
  const Image<const uint8_t> src = t.source();
  const int32_t *const columns = spec.x.index.in(spec), *const luma = columns + t.offset.x,
                *const chroma = columns + t.offset.x / 2;
  const int32_t lastPair = spec.x.srcLength / 2 - 1;
  for (int32_t y = 0; y < size.height; ++y) {
    const uint8_t* const from = src.row(spec.y.index.in(spec)[t.offset.y + y]);
    uint8_t* to = t.dst.row(y);
    for (int32_t i = 0; i < size.width / 2; ++i, to += 4) {
      const uint8_t* const pair = from + 4 * std::min(chroma[i], lastPair);
      to[0] = from[2 * luma[2 * i]];
      to[1] = pair[1];
      to[2] = from[2 * luma[2 * i + 1]];
      to[3] = pair[3];
    }
  }
  return tileStatus(spec, t.size);
}

VekStatus linear422(const Tile422& t, VekBorderMode mode, void* workBuffer) {
  if (Check check = checkTile422(t, vekInterpLinear)
                        .require((mode & ~0xF7) == 0, vekStatusBadBorderType)
                        .require(mode == vekBorderReplicate || mode == vekBorderFromMemory,
                                 vekStatusCombinationNotImplemented))
    return check;
  const ResizeSpec& spec = t.spec();
  const VekImageSize size = t.clipped();
  const Image<const uint8_t> src = t.source();
  const bool fromMemory = mode == vekBorderFromMemory;
  const auto part = [&](ResizeAxis axis, int32_t srcLength, int32_t offset, int32_t count) {
    axis.srcLength = srcLength;
    return tilePart(spec, axis, offset, count, sizeof(float), fromMemory, fromMemory);
  };
  const auto rows = part(spec.y, spec.y.srcLength, t.offset.y, size.height);
  const auto scale = [&](const TileMethod& method, const AxisTables& columns) {
    scaleTile(method, {src.data, src.stride}, {t.dst.data, t.dst.stride}, columns, rows, workBuffer);
  };
  if (size.width == 0) return tileStatus(spec, t.size);
  const auto luma = part(spec.x, spec.x.srcLength, t.offset.x, size.width);
  const auto chroma = part(spec.x, spec.x.srcLength / 2, t.offset.x / 2, size.width / 2);
  scale(interleavedBytes<2, lumaByte>, luma);
  scale(interleavedBytes<2, chromaByte>, chroma);
  blendLumaAtEdges<Rounded>(src, t.dst, luma, rows, innerRange(luma, 2), innerRange(chroma, 2), innerRange(rows, 2));
  return tileStatus(spec, t.size);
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
  return getBufferSize(spec, dstSize, bufferSize);
}
VEK_EXPORT vekiResizeYUV422GetBorderSize(const VekResizeYuv422Spec* spec, VekBorderWidths* borderSize) {
  return getBorderSize(tag422, spec, borderSize);
}
VEK_EXPORT vekiResizeYUV422GetSrcOffset(const VekResizeYuv422Spec* spec, VekImagePoint dstOffset,
                                        VekImagePoint* srcOffset) {
  return getSrcOffset(spec, dstOffset, srcOffset);
}
VEK_EXPORT vekiResizeYUV422Nearest_8u_C2R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
                                          VekImagePoint dstOffset, VekImageSize dstSize,
                                          const VekResizeYuv422Spec* spec, uint8_t* workBuffer) {
  return nearest422({{src, srcStride}, {dst, dstStride}, dstOffset, dstSize, spec, workBuffer});
}
VEK_EXPORT vekiResizeYUV422Linear_8u_C2R(const uint8_t* src, int32_t srcStride, uint8_t* dst, int32_t dstStride,
                                         VekImagePoint dstOffset, VekImageSize dstSize, VekBorderMode borderMode,
                                         const uint8_t*, const VekResizeYuv422Spec* spec, uint8_t* workBuffer) {
  return linear422({{src, srcStride}, {dst, dstStride}, dstOffset, dstSize, spec, workBuffer}, borderMode, workBuffer);
}
