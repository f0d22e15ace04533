// How large specs and work buffers are, and where a tile lies in the source.
#include <algorithm>

#include "frame/exports.h"
#include "frame/fp_control.h"
#include "resize/spec.h"
#include "sampling/tile.h"

namespace vek {

namespace {

// None is inlined: the compiler could move them out of the scopes below.
[[gnu::noinline]] int32_t scaled(const ResizeAxis& axis, int32_t position) {
  // floor puts the place at or before the exact one: at a ratio of 3:2, position 3 gives 4.5 and
  // so 4. The product is rounded in the current mode, so a result just short of a whole number
  // could land on either side of it; srcOffset fixes the mode before it calls.
  return (int32_t)std::floor(position * ratio(axis));
}
// Rounds up, so that a part of a pixel still counts as a whole one: 2 pixels at 300:200 become 3,
// and at 5:4 they become 2.5 and so 3.
[[gnu::noinline]] int64_t stretched(int32_t pixels, int32_t src, int32_t dst) {
  return (int64_t)std::ceil((double)src / dst * pixels);
}
// In single precision: it is part of a size that callers know.
[[gnu::noinline]] int64_t coveredSpan(const ResizeAxis& axis, int32_t positions) {
  // The 3 is added before the cast drops the fraction. For 5 positions at 3:2 the sum is 7.5 + 3,
  // which gives 10. Computing in double could change the result for large lengths, and with it the
  // work buffer size.
  return (int64_t)((float)axis.srcReduced * (float)positions / (float)axis.dstReduced + 3.0f);
}

}  // namespace

// Super-sampling reads the place from the spec's tables, since its pixels cover a span of the
// source. Other methods compute it from the reduced lengths and leave the index table alone.
// srcLength subtracts this result from the position of a tile's last pixel, so both must count
// source pixels from the same origin.
int32_t srcOffset(const ResizeSpec& spec, const ResizeAxis& axis, int32_t position) {
  if (spec.interpolation == vekInterpSuperSampling) return coverage(spec, axis).first(position);
  const FpScope scope(roundToNearest);
  return scaled(axis, position);
}

// An axis that grows or keeps its length leaves the filter as it is, and the arithmetic scope is
// not entered. When 1000 pixels become 400, 4 pixels widen to 10.
int64_t widened(int32_t pixels, int32_t src, int32_t dst) {
  if (src <= dst) return pixels;
  const DefaultArithmetic scope;
  return stretched(pixels, src, dst);
}

namespace {

// --- Sizes, as callers are told. They stay, whatever specs and operations take of them. ------------------------

constexpr int64_t slack = 64;  // lets a block be used from the next multiple of 64 bytes

// These limits are not the tap counts: Lanczos is sized with 6 weights per position, yet a source
// 4 pixels wide is accepted. Nearest and super-sampling are content with a single pixel.
int leastSource(VekInterpolationMethod method) {
  return method == vekInterpLinear ? 2 : method == vekInterpCubic || method == vekInterpLanczos ? 4 : 1;
}

}  // namespace

// Everything is summed in 64 bits, because large images can pass what the callers' int32_t holds.
// For a 64 x 32 destination there are 96 positions, so linear reports 8 * 96 + 180 + 64 = 1012
// bytes for the spec.
SpecSizes plainSizes(VekImageSize src, VekImageSize dst, VekInterpolationMethod method) {
  const int64_t positions = padded(dst.width, 32) + padded(dst.height, 32), header = 180 + slack;
  // Weights take 4 bytes, with room for 32 * (taps - 1) further ones per axis. With 4 taps, 64
  // columns need 256 + 96 = 352 weights and 32 rows need 128 + 96 = 224, together 2304 bytes.
  const auto weights = [&](int64_t taps) {
    const int64_t spare = 32 * (taps - 1);
    return 4 * (padded(taps * dst.width + spare, 32) + padded(taps * dst.height + spare, 32));
  };
  switch (method) {
    case vekInterpLinear: return {8 * positions + header, slack};
    case vekInterpCubic: return {4 * positions + weights(4) + header, 4 * positions + slack};
    case vekInterpLanczos: return {4 * positions + weights(6) + header, 4 * positions + slack};
    // The size follows the reduced lengths, because the pattern of covered pixels repeats. 1920 to
    // 1280 reduces to 3:2 and stores 2 positions, whereas 1920 to 1279 has no common divisor and
    // stores 1279. A slightly different width can therefore change the size greatly.
    case vekInterpSuperSampling: {
      const int64_t x = periodPairs(makeAxis(src.width, dst.width)), y = periodPairs(makeAxis(src.height, dst.height));
      return {4 * (x + padded(x, 32) + y + padded(y, 32)) + header, slack};
    }
    default: return {4 * positions + header, slack};
  }
}

// Whatever is neither linear nor cubic is counted with 6 taps, so nearest and super-sampling must
// be turned away beforehand, as getSize does.
SpecSizes antialiasingSizes(VekImageSize src, VekImageSize dst, VekInterpolationMethod method) {
  const int taps = method == vekInterpLinear ? 2 : method == vekInterpCubic ? 4 : 6;
  // A shrinking axis gets twice its widened tap count. Linear from 300 to 200 widens 2 to 3, takes
  // 6 weights of 4 bytes per position, and needs 4800 bytes for 200 positions. An axis that does
  // not shrink keeps the plain count. `each` is 64 bits wide so that the product with `to` does
  // not overflow.
  const auto weights = [=](int32_t from, int32_t to) {
    const int64_t each = from > to ? 2 * widened(taps, from, to) : taps;
    return padded(4 * each * to, 32);
  };
  const int64_t positions = padded(dst.width, 32) + padded(dst.height, 32);
  int64_t spec = 4 * positions + weights(src.width, dst.width) + weights(src.height, dst.height) + 180 + slack;
  if (method == vekInterpLinear && src.width <= dst.width) spec += padded(4 * (int64_t)dst.width, 32);
  return {spec, 8 * positions + slack};
}

// Neither the source nor the method matters here: each position, after padding, takes 12 bytes on
// either axis.
SpecSizes sizes64f(VekImageSize dst) {
  return {12 * (padded(dst.width, 32) + padded(dst.height, 32)) + 128 + slack, slack};
}

namespace {

// Validates the request, picks one of the three size formulas and reports both sizes. Nothing is
// computed from lengths that have not passed the checks, so the formulas may divide by them.
VekStatus getSize(uint32_t tag, VekImageSize src, VekImageSize dst, VekInterpolationMethod method,
                  int32_t antialiasing, int32_t* specSize, int32_t* initBufferSize) {
  const bool is64f = tag == resize64fTag, super = method == vekInterpSuperSampling;
  const int least = leastSource(method);
  // The order decides which status is seen when several conditions fail. Code 0 passes
  // isResizeMethod, so it counts as a combination that is not implemented and not as an unknown
  // method. Super-sampling of doubles is let through the earlier combination test and refused in
  // the last one, after the sizes have been judged.
  if (Check check = checkSizes(src, dst, specSize, initBufferSize)
                        .require(isResizeMethod(method), vekStatusUnsupportedInterpolation)
                        .require(!(antialiasing && (method == vekInterpNearest || super)),
                                 vekStatusCombinationNotImplemented)
                        .require(method != 0 && (!is64f || method == vekInterpLinear || super),
                                 vekStatusCombinationNotImplemented)
                        .require(src.width >= least && src.height >= least, vekStatusInvalidSize)
                        .require(!super || (src.width >= dst.width && src.height >= dst.height), vekStatusInvalidSize)
                        .require(!(is64f && super), vekStatusCombinationNotImplemented))
    return check;
  SpecSizes sizes = is64f          ? sizes64f(dst)
                    : antialiasing ? antialiasingSizes(src, dst, method)
                                   : plainSizes(src, dst, method);
  // Doubles have no antialiasing, but whoever asks for it may go on with either initialisation.
  if (is64f && antialiasing) sizes.spec = std::max(sizes.spec, antialiasingSizes(src, dst, method).spec);
  return report({{sizes.spec, specSize}, {sizes.init, initBufferSize}}, vekStatusInvalidSize);
}

// An antialiasing filter keeps, beside its rows, the taps of the positions at the edges.
int64_t antialiasingExtra(const ResizeSpec& spec, int64_t row) {
  // 8 bytes for each half tap are 4 for each whole one. With a half width of 3, a position at the
  // edge takes 24 bytes, and 4 such positions take 96.
  const auto edge = [](int32_t halfWidth, int32_t count) { return padded(8 * (int64_t)halfWidth * count, 32); };
  return padded(8 * (int64_t)spec.halfWidthY + 4, 32) + edge(spec.halfWidthX, spec.x.lowEdgeCount) +
         edge(spec.halfWidthX, spec.x.highEdgeCount) + edge(spec.halfWidthY, spec.y.lowEdgeCount) +
         edge(spec.halfWidthY, spec.y.highEdgeCount) + row;
}

// Gives the larger of a fixed formula and what the rows really take, or the latter alone once the
// formula passes mostKeptSize. The scope covers the float arithmetic of coveredSpan, so the
// caller's floating-point settings do not alter the size.
int64_t superSamplingWorkSize(const ResizeSpec& spec, int32_t width, int32_t channels) {
  const DefaultArithmetic scope;
  // The 3 spare columns can carry the span past the source, hence the limit. A tile 100 wide at
  // 3:2 covers 153 columns of a wide source, but no more than 120 where the source has 120.
  const int64_t columns = std::min<int64_t>(coveredSpan(spec.x, width), spec.x.srcLength), period = spec.y.dstReduced;
  const int64_t known = 4 * channels * padded(columns, 32) * period + 4 * period + 4 * periodPairs(spec.y) + 32 + slack;
  const int64_t used = coveredRowSize(spec.x.srcReduced, spec.x.dstReduced, width, channels);
  // Of very wide images the span may lose more columns than there is room to spare.
  return known > mostKeptSize ? used : std::max(known, used);
}

}  // namespace

// A tile larger than the destination is counted as the destination, since no more than that can be
// written. The tile's offset is unknown here, so the result holds for a tile of this size wherever
// it lies.
int64_t workSize(const ResizeSpec& spec, VekImageSize tile, int32_t channels) {
  const int64_t width = std::min(tile.width, spec.x.dstLength), height = std::min(tile.height, spec.y.dstLength);
  if (spec.tag == resize64fTag)
    return 4 * (padded(height, 32) + padded(width, 32)) + 8 * channels * padded(2 * width + 32, 32) + slack;
  const int64_t positions = padded(4 * height, 32) + padded(4 * width, 32), row = padded(4 * channels * width, 32);
  switch (spec.interpolation) {
    case vekInterpLinear:
    case vekInterpCubic:
    case vekInterpLanczos:
      // Twice the half width is the number of vertical taps, so there is one filtered row of
      // 4-byte elements per tap. A 64 x 32 linear tile with 3 channels and a half width of 1 takes
      // 384 bytes for positions, 2 * 768 for rows and 64 of slack: 1984.
      return positions + 2 * spec.halfWidthY * row + (spec.antialiasing ? antialiasingExtra(spec, row) : 0) + slack;
    case vekInterpSuperSampling: return superSamplingWorkSize(spec, (int32_t)width, channels);
    default: return positions + slack;
  }
}

namespace {

VekStatus getBufferSize(uint32_t tag, const VekResizeSpec* caller, VekImageSize tile, int32_t channels,
                        int32_t* bufferSize) {
  // The pointers come first because the spec is read next. An empty tile is answered before the
  // spec's tag is looked at.
  if (Check check = Check().pointers(caller, bufferSize).require(isSized(tile), vekStatusEmptyRegionWarning))
    return check;
  const ResizeSpec& spec = resizeSpec(caller);
  // The tag must match before workSize relies on the other fields, since it chooses its formula by
  // tag and method.
  if (Check check = Check()
                        .require(spec.tag == tag, vekStatusSpecMismatch)
                        .channels(channels, 1, 3, 4)
                        .size(tile))
    return check;
  // The size is stored before the tile is compared with the destination, so a caller who gets a
  // clipping warning still has a usable size, that of the clipped tile.
  if (Check check = report(workSize(spec, tile, channels), bufferSize, vekStatusInvalidSize)) return check;
  return clippedStatus(spec.dstSize(), tile);
}

// --- Places ----------------------------------------------------------------------------------------------------

VekStatus getSrcOffset(uint32_t tag, const VekResizeSpec* caller, VekImagePoint dstOffset, VekImagePoint* offset) {
  if (Check check = Check().pointers(caller, offset)) return check;
  const ResizeSpec& spec = resizeSpec(caller);
  // The offset has to lie inside the destination, because super-sampling looks it up in tables
  // that have no entries for positions outside.
  if (Check check = Check()
                        .require(spec.tag == tag, vekStatusSpecMismatch)
                        .require(contains(spec.dstSize(), dstOffset), vekStatusNotWithinLimits))
    return check;
  *offset = {srcOffset(spec, spec.x, dstOffset.x), srcOffset(spec, spec.y, dstOffset.y)};
  return vekStatusOk;
}

// Leaves the checks of tag and offset to getSrcOffset, which also stores the offset. If that
// fails, `size` is not written.
VekStatus getSrcRoi(uint32_t tag, const VekResizeSpec* caller, VekImageRect roi, VekImagePoint* offset,
                    VekImageSize* size) {
  if (Check check = Check().pointers(caller, offset, size).size(roi)) return check;
  if (const VekStatus status = getSrcOffset(tag, caller, {roi.x, roi.y}, offset); status != vekStatusOk) return status;
  // The offset is known to be inside by now, so dstLength - roi.x is positive and cannot overflow,
  // as roi.x + roi.width might. With 200 columns, a region 100 wide at 150 is cut to 50, and
  // srcLength then reads the table no further than position 199.
  const ResizeSpec& spec = resizeSpec(caller);
  *size = {srcLength(spec, spec.x, roi.x, std::min(roi.width, spec.x.dstLength - roi.x)),
           srcLength(spec, spec.y, roi.y, std::min(roi.height, spec.y.dstLength - roi.y))};
  return clippedStatus(spec.dstSize(), {roi.width, roi.height});
}

}  // namespace

}  // namespace vek

using namespace vek;

// Defines the five exported queries of one element type. The type goes into the names alone; the
// tag is what reaches the shared functions and tells specs apart.
#define QUERIES(type, tag)                                                                                          \
  VEK_EXPORT vekiResizeGetSize_##type(VekImageSize srcSize, VekImageSize dstSize,                                   \
                                      VekInterpolationMethod interpolation, int32_t antialiasing,                   \
                                      int32_t* specSize, int32_t* initBufferSize) {                                 \
    return getSize(tag, srcSize, dstSize, interpolation, antialiasing, specSize, initBufferSize);                   \
  }                                                                                                                 \
  VEK_EXPORT vekiResizeGetBufferSize_##type(const VekResizeSpec* spec, VekImageSize dstSize, int32_t channelCount,  \
                                            int32_t* bufferSize) {                                                  \
    return getBufferSize(tag, spec, dstSize, channelCount, bufferSize);                                             \
  }                                                                                                                 \
  VEK_EXPORT vekiResizeGetBorderSize_##type(const VekResizeSpec* spec, VekBorderWidths* borderSize) {               \
    return getBorderSize(tag, spec, borderSize);                                                                    \
  }                                                                                                                 \
  VEK_EXPORT vekiResizeGetSrcOffset_##type(const VekResizeSpec* spec, VekImagePoint dstOffset,                      \
                                           VekImagePoint* srcOffset) {                                              \
    return getSrcOffset(tag, spec, dstOffset, srcOffset);                                                           \
  }                                                                                                                 \
  VEK_EXPORT vekiResizeGetSrcRoi_##type(const VekResizeSpec* spec, VekImageRect dstRoi, VekImagePoint* srcOffset,   \
                                        VekImageSize* srcSize) {                                                    \
    return getSrcRoi(tag, spec, dstRoi, srcOffset, srcSize);                                                        \
  }
// Four types share resizeTag, so the tag check accepts a spec of one in the queries of another,
// and their sizes agree. Doubles have a tag of their own because their formulas differ.
QUERIES(8u, resizeTag)
QUERIES(16u, resizeTag)
QUERIES(16s, resizeTag)
QUERIES(32f, resizeTag)
QUERIES(64f, resize64fTag)
