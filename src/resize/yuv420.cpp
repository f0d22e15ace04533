// Resize of 4:2:0 images: a plane of luma, and one of chroma pairs with half the width and height. The positions of the
// luma plane are those of the chroma plane too, which has half of them.
#include "frame/exports.h"
#include "resize/area_average.h"
#include "resize/subsampled.h"
#include "sampling/strip_filters.h"

namespace vek {

namespace {

constexpr Subsampling yuv420{resizeYuv420Tag, 2};

// Stands beside C1 as a layout of two interleaved channels, so that the same templates can make
// the chroma plane.
struct ChromaPair { static constexpr int channels = 2; };

// One smaller direction is enough: 10x4 is smaller than 8x8. Super-sampling requires the opposite
// of the source, that neither direction is enlarged; equal sizes pass.
constexpr bool isSmaller(VekImageSize a, VekImageSize b) { return a.width < b.width || a.height < b.height; }

// Of images that end between chroma pixels, as callers are told.
SpecSizes specSizes(VekImageSize src, VekImageSize dst, VekInterpolationMethod method) {
  const int64_t positions = padded(dst.width, 32) + padded(dst.height, 32);
  if (method == vekInterpSuperSampling) {
    // The tables of super-sampling follow the period of the ratio as well as the lengths, so the
    // axes have to be made just to learn the size.
    const int64_t x = periodPairs(makeAxis(src.width, dst.width)), y = periodPairs(makeAxis(src.height, dst.height));
    return {4 * (positions + padded(x, 32) + x + y + padded(y, 32)) + 64, 64};
  }
  // Counts floats, not bytes: for length 100, 6 * 100 + 193 is 793, which goes down to 768. The
  // same room is given for two lobes and for three, as lobes aren't known yet.
  const auto weights = [](int64_t length) { return (6 * length + 193) & ~31; };
  return {4 * (positions + weights(dst.width) + weights(dst.height)) + 64, 4 * positions + 64};
}

VekStatus getSize(VekImageSize src, VekImageSize dst, VekInterpolationMethod method, int32_t antialiasing,
                  int32_t* specSize, int32_t* initBufferSize) {
  const bool super = method == vekInterpSuperSampling;
  if (Check check = Check().pointers(specSize, initBufferSize)) return check;
  // Super-sampling and Lanczos are accepted, both without antialiasing. The lower bound of 8 is
  // that of two lobes; three lobes need 12, which initLanczos420 checks once it is told the lobes.
  if (Check check = yuv420.checkMethod(src, dst, method, !antialiasing && (super || method == vekInterpLanczos))
                        .require(super ? !isSmaller(src, dst) : isAtLeast(src, 8), vekStatusInvalidSize))
    return check;
  // Sizes are computed from yuv420.whole of both images, as the init functions do, so that the
  // spec fits the room told here.
  const SpecSizes sizes = specSizes(yuv420.whole(src), yuv420.whole(dst), method);
  if (Check check = report({{sizes.spec, specSize}, {sizes.init, initBufferSize}}, vekStatusInvalidSize)) return check;
  return yuv420.sizesStatus(src, dst);
}

// Fills a spec for the luma plane; chroma later reads the same tables. The caller's spec must have
// the size that getSize told, because the tables are stored behind it.
VekStatus initLanczos420(VekImageSize src, VekImageSize dst, int32_t lobes, VekResizeYuv420Spec* caller,
                         const void* buffer) {
  if (Check check = Check().pointers(caller, buffer)) return check;
  if (Check check = yuv420.checkSizes(src, dst)
                        .require(lobes == 2 || lobes == 3, vekStatusCombinationNotImplemented)
                        .require(isAtLeast(src, lobes == 2 ? 8 : 12), vekStatusInvalidSize))
    return check;
  ResizeSpec& spec = resizeSpec(caller);
  const VekImageSize from = yuv420.whole(src), to = yuv420.whole(dst);
  fillLanczos(spec, from, to, lobes, specSizes(from, to, vekInterpLanczos).spec);
  // The tag is set after the fill, and marks the spec as one for this format.
  spec.tag = yuv420.tag;
  // A side needs its full border as soon as one position reaches past it: with three lobes, one
  // such position or five both give 3, and none gives 0.
  const auto border = [=](int32_t count) { return count ? lobes : 0; };
  spec.borders = {border(spec.x.lowEdgeCount), border(spec.y.lowEdgeCount), border(spec.x.highEdgeCount),
                  border(spec.y.highEdgeCount)};
  return yuv420.sizesStatus(src, dst);
}

// Like initLanczos420, but it needs no init buffer. The source must be at least as large as the
// destination in both directions.
VekStatus initSuper420(VekImageSize src, VekImageSize dst, VekResizeYuv420Spec* caller) {
  if (Check check = Check().pointers(caller)) return check;
  if (Check check = yuv420.checkSizes(src, dst).require(!isSmaller(src, dst), vekStatusInvalidSize)) return check;
  ResizeSpec& spec = resizeSpec(caller);
  const VekImageSize from = yuv420.whole(src), to = yuv420.whole(dst);
  fillSuper(spec, from, to, specSizes(from, to, vekInterpSuperSampling).spec);
  spec.tag = yuv420.tag;
  return yuv420.sizesStatus(src, dst);
}

// The work buffer, as callers are told.
int64_t workSize(const ResizeSpec& spec, VekImageSize tile) {
  // A tile larger than the image is counted as the image, so it asks for no more room than a full
  // one.
  const int64_t w = std::min(spec.x.dstLength, tile.width), h = std::min(spec.y.dstLength, tile.height);
  if (spec.interpolation == vekInterpSuperSampling) {
    const int64_t period = spec.y.dstReduced, rest = w % spec.x.dstReduced;
    // Counts source columns by whole periods, and by at most two more for the rest. With 3 source
    // columns to 2 destination columns and w = 7, there are 3 periods and a rest of 1, so 3 * (3 +
    // 1) = 12.
    const int64_t columns = spec.x.srcReduced * (w / spec.x.dstReduced + std::min<int64_t>(rest, 2));
    const int64_t known = 64 + 4 * period + 4 * periodPairs(spec.y) +
                          8 * period * padded(std::min<int64_t>(columns, spec.x.srcLength), 32);
    // Of both planes, chroma needs a little more.
    return known > mostKeptSize ? coveredRowSize(spec.x.srcReduced, spec.x.dstReduced, w / 2, 2) : known;
  }
  // Six taps need more floats than four: for w = 100 they take 791 rounded down to 768, and four
  // take 527 rounded down to 512.
  const int64_t row = spec.halfWidthX == 3 ? (6 * w + 191) & ~31 : (4 * w + 127) & ~31;
  return 64 + 4 * (padded(h, 32) + padded(w, 32) + row);
}

// Of luma; that of chroma has half the size.
struct Tile420 : Tile<VekResizeYuv420Spec> {
  Image<const void> srcUv;
  Image<void> dstUv;

  Check check(VekInterpolationMethod method) const { return yuv420.checkTile(*this, method, srcUv.data, dstUv.data); }
  WorkBuffer work() const { return WorkBuffer(workBuffer, workSize(resizeSpec(spec), yuv420.whole(size))); }
};

// f(layout, source from its first pixel on, destination, offset, size, lumaPixels) for both planes: a pixel stands for
// so many of luma in each direction.
template <class F>
VekStatus forBothPlanes(const Tile420& tile, F f) {
  const ResizeSpec& spec = resizeSpec(tile.spec);
  const VekImageSize size = yuv420.clipped(tile);
  const VekImagePoint offset = tile.offset, start = yuv420.srcOffsetOf(spec, offset);
  // The planes are made one after the other. A luma tile at 8, 4 of 16x8 pixels becomes a chroma
  // tile at 4, 2 of 8x4 pairs, whose source steps back by half of start in pixels of 2 bytes.
  f(C1(), asImageOf<uint8_t>(tile.src).from(-start.x, -start.y), asImageOf<uint8_t>(tile.dst), offset, size, 1);
  f(ChromaPair(), asImageOf<uint8_t>(tile.srcUv).from(-start.x / 2, -start.y / 2, 2), asImageOf<uint8_t>(tile.dstUv),
    VekImagePoint{offset.x / 2, offset.y / 2}, VekImageSize{size.width / 2, size.height / 2}, 2);
  return yuv420.tileStatus(spec, tile.size);
}

VekStatus lanczos420(const Tile420& tile, VekBorderMode mode) {
  if (Check check = tile.check(vekInterpLanczos)) return check;
  if (Check check = yuv420.checkBorder(mode)) return check;
  const ResizeSpec& spec = resizeSpec(tile.spec);
  const auto plane = [&]<class Layout>(Layout, Image<const uint8_t> src, Image<uint8_t> dst, VekImagePoint offset,
                                       VekImageSize size, int lumaPixels) {
    // The half width in x picks the filter for both directions: 3 means six taps, and otherwise
    // there are four.
    const StripMethod& method = spec.halfWidthX == 3 ? strips<6, uint8_t, Layout> : strips<4, uint8_t, Layout>;
    // The axis is a copy, so the spec keeps its own length. Of 100 luma columns chroma has 50, and
    // its taps are held at 49; with the luma length they would run past the chroma plane.
    const auto part = [&](ResizeAxis axis, int32_t offset, int32_t count) {
      axis.srcLength /= lumaPixels;
      return tilePart(spec, axis, offset, count, method.x.weightSize, mode != vekBorderReplicate,
                      mode != vekBorderReplicate);
    };
    scaleStrips(method, src, dst, part(spec.x, offset.x, size.width), part(spec.y, offset.y, size.height), tile.work());
  };
  return forBothPlanes(tile, plane);
}

VekStatus super420(const Tile420& tile) {
  if (Check check = tile.check(vekInterpSuperSampling)) return check;
  const ResizeSpec& spec = resizeSpec(tile.spec);
  const auto plane = [&]<class Layout>(Layout, Image<const uint8_t> src, Image<uint8_t> dst, VekImagePoint offset,
                                       VekImageSize size, int) {
    // Both planes use the coverage of luma, because 100 to 50 and 50 to 25 are the same ratio.
    // Just the offset, the size and the channels differ.
    averageAreas<uint8_t, Layout::channels>(src, dst, coverage(spec, spec.x), coverage(spec, spec.y), offset, size,
                                            tile.work());
  };
  return forBothPlanes(tile, plane);
}

}  // namespace

}  // namespace vek

using namespace vek;

VEK_EXPORT vekiResizeYUV420GetSize(VekImageSize srcSize, VekImageSize dstSize, VekInterpolationMethod interpolation,
                                   int32_t antialiasing, int32_t* specSize, int32_t* initBufferSize) {
  return getSize(srcSize, dstSize, interpolation, antialiasing, specSize, initBufferSize);
}
VEK_EXPORT vekiResizeYUV420LanczosInit(VekImageSize srcSize, VekImageSize dstSize, int32_t lobes,
                                       VekResizeYuv420Spec* spec, uint8_t* initBuffer) {
  return initLanczos420(srcSize, dstSize, lobes, spec, initBuffer);
}
VEK_EXPORT vekiResizeYUV420SuperInit(VekImageSize srcSize, VekImageSize dstSize, VekResizeYuv420Spec* spec) {
  return initSuper420(srcSize, dstSize, spec);
}
VEK_EXPORT vekiResizeYUV420GetBufferSize(const VekResizeYuv420Spec* spec, VekImageSize dstSize, int32_t* bufferSize) {
  // This must agree with Tile420::work, which also takes yuv420.whole of the size, or the scalers
  // would count on more or less room than the caller was told.
  return yuv420.getBufferSize(spec, dstSize, bufferSize, [=](const ResizeSpec& spec) {
    return workSize(spec, yuv420.whole(dstSize));
  });
}
VEK_EXPORT vekiResizeYUV420GetBorderSize(const VekResizeYuv420Spec* spec, VekBorderWidths* borderSize) {
  return getBorderSize(yuv420.tag, spec, borderSize);
}
VEK_EXPORT vekiResizeYUV420GetSrcOffset(const VekResizeYuv420Spec* spec, VekImagePoint dstOffset,
                                        VekImagePoint* srcOffset) {
  return yuv420.getSrcOffset(spec, dstOffset, srcOffset);
}
// The inner braces fill the luma tile and the outer ones add the chroma planes. The pointer after
// borderMode has no name and isn't read.
VEK_EXPORT vekiResizeYUV420Lanczos_8u_P2R(const uint8_t* srcY, int32_t srcYStride, const uint8_t* srcUV,
                                          int32_t srcUVStride, uint8_t* dstY, int32_t dstYStride, uint8_t* dstUV,
                                          int32_t dstUVStride, VekImagePoint dstOffset, VekImageSize dstSize,
                                          VekBorderMode borderMode, const uint8_t*, const VekResizeYuv420Spec* spec,
                                          uint8_t* workBuffer) {
  return lanczos420({{{srcY, srcYStride}, {dstY, dstYStride}, dstOffset, dstSize, spec, workBuffer},
                     {srcUV, srcUVStride}, {dstUV, dstUVStride}}, borderMode);
}
VEK_EXPORT vekiResizeYUV420Super_8u_P2R(const uint8_t* srcY, int32_t srcYStride, const uint8_t* srcUV,
                                        int32_t srcUVStride, uint8_t* dstY, int32_t dstYStride, uint8_t* dstUV,
                                        int32_t dstUVStride, VekImagePoint dstOffset, VekImageSize dstSize,
                                        const VekResizeYuv420Spec* spec, uint8_t* workBuffer) {
  return super420({{{srcY, srcYStride}, {dstY, dstYStride}, dstOffset, dstSize, spec, workBuffer},
                   {srcUV, srcUVStride}, {dstUV, dstUVStride}});
}
